/*
 * Estimates in seconds how long work on shapes takes, from the types of their surfaces and curves,
 * their poles and their edges, without doing any of that work. CostOfStep averages over the pairs
 * of faces that can meet, while the others give a figure for one piece of work. Several
 * comparisons rely on the order of the GeomAbs enumerations, where the simple forms come first.
 */
#include "WorkCosts.h"

#include <GeomAdaptor_Curve.hxx>
#include <GeomAdaptor_Surface.hxx>

#include "KernelBasics.h"

inline namespace kernel {

namespace {

enum Form { Flat, Round, Spline, Swept, Forms };
using Count = std::array<double, Forms>;

struct FacesByForm {
  explicit FacesByForm(const TopoDS_Shape& shape) {
    TopTools_IndexedMapOfShape faces;
    TopExp::MapShapes(shape, TopAbs_FACE, faces);
    for (int i = 1; i <= faces.Extent(); i++) {
      const BRepAdaptor_Surface surface(TopoDS::Face(faces(i)), false);
      const GeomAbs_SurfaceType type = surface.GetType();
      // GeomAbs lists cylinder, cone, sphere and torus after the plane, then Bezier and B-spline.
      // Revolved, extruded, offset and other surfaces end up as Swept.
      count[type == GeomAbs_Plane            ? Flat
            : type <= GeomAbs_Torus          ? Round
            : type <= GeomAbs_BSplineSurface ? Spline
                                             : Swept]++;
      if (type == GeomAbs_BSplineSurface) poles += surface.NbUPoles() * surface.NbVPoles();
    }
  }
  Count count{};
  double poles = 0;
};

}  // namespace

// Two flat faces are soon done; what takes time is where two others meet, and free forms the more the more poles they
// have. Fitted to a thousand combinations.
double CostOfStep(const TopTools_ListOfShape& given) {
  Count all{};
  double within[Forms][Forms] = {}, poles = 0;  // pairs of one shape, which do not meet
  for (const TopoDS_Shape& shape : given) {
    const FacesByForm faces(shape);
    poles += faces.poles;
    for (int a = 0; a < Forms; a++) {
      all[a] += faces.count[a];
      // A single shape has nothing else to meet, so there its own pairs do count.
      for (int b = 0; b < Forms && given.Extent() > 1; b++) within[a][b] += faces.count[a] * faces.count[b];
    }
  }
  // Two boxes have 12 flat faces together: (144 - 72) / 2 = 36 pairs, which is 6 times 6.
  const auto pairs = [&](int a, int b) { return (all[a] * all[b] - within[a][b]) / (a == b ? 2 : 1); };
  double sum = 0;
  for (int a = 0; a < Forms; a++)
    for (int b = a; b < Forms; b++) sum += pairs(a, b);
  // Without any pair the average below would divide by zero.
  if (sum <= 0) return 1e-5;
  const double work = 8e-6 * pairs(Flat, Round) + 3e-5 * pairs(Round, Round) + 6e-5 * pairs(Flat, Spline) +
                      3.5e-6 * poles / std::max(1., all[Spline]) * (pairs(Round, Spline) + pairs(Spline, Spline)) +
                      8e-5 * (pairs(Flat, Swept) + pairs(Round, Swept)) +
                      7e-4 * (pairs(Spline, Swept) + pairs(Swept, Swept));
  // For a box and a cylinder with two flat ends there are 12 flat pairs and 6 of flat with round:
  // 5e-6 + 6 * 8e-6 / 18, about 7.7e-6.
  return 5e-6 + work / sum;
}

static bool IsSimple(const Handle(Geom_Surface) & surface) {
  return GeomAdaptor_Surface(surface).GetType() < GeomAbs_Torus;
}

static double NbPolesOf(const Handle(Geom_Surface) & spline) {
  const GeomAdaptor_Surface form(spline);
  return double(form.NbUPoles()) * form.NbVPoles();
}

double CostOfCrossing(const Handle(Geom_Curve) & curve, const Handle(Geom_Surface) & surface) {
  if (IsSimple(surface)) return 3e-6;
  const GeomAdaptor_Surface form(surface);
  const GeomAbs_CurveType type = GeomAdaptor_Curve(curve).GetType();
  if (form.GetType() == GeomAbs_Torus && (type <= GeomAbs_Ellipse || type == GeomAbs_BSplineCurve)) return 1e-5;
  const bool isQuick = type <= GeomAbs_Ellipse || type == GeomAbs_BSplineCurve;
  if (!isQuick || form.GetType() != GeomAbs_BSplineSurface) return 8e-3;
  constexpr double Usual = 7e-4, PerPole = 8.5e-6;  // the kernel samples every span of the surface anew
  // 10 by 10 poles give 8.5e-4; up to 82 poles the usual figure holds.
  return std::max(Usual, PerPole * NbPolesOf(surface));
}

double CostOfCrossing(const Handle(Geom_Surface) & one, const Handle(Geom_Surface) & other) {
  // Sorted by type, so that each combination has to be looked at one way round only.
  const auto [first, second] = std::minmax({GeomAdaptor_Surface(one).GetType(), GeomAdaptor_Surface(other).GetType()});
  if (first == GeomAbs_BSplineSurface && second == first) {
    constexpr double Usual = 1e-2, PerPair = 3e-6;  // it compares the spans of both
    return std::max(Usual, PerPair * NbPolesOf(one) * NbPolesOf(other));
  }
  if (second > GeomAbs_Sphere) return first == GeomAbs_Plane ? 4e-3 : 1e-2;
  if (first == GeomAbs_Plane) return second == GeomAbs_Plane ? 1e-5 : 5e-5;
  const bool isCone = first == GeomAbs_Cone || second == GeomAbs_Cone;
  // Only cylinder, cone and sphere are left here, and a sphere decides before a cone does.
  return second == GeomAbs_Sphere ? 5e-4 : isCone ? 1e-2 : 1.5e-3;
}

double CostOfPassing(const Handle(Geom_Curve) & one, const Handle(Geom_Curve) & other) {
  const auto isLine = [](const Handle(Geom_Curve) & curve) {
    return GeomAdaptor_Curve(curve).GetType() == GeomAbs_Line;
  };
  return isLine(one) || isLine(other) ? 5e-6 : 7e-4;
}

// The explorer comes to an edge once for each face that has it, so a box gives 24, not 12.
static int CountEdges(const TopoDS_Shape& shape) {
  int edges = 0;
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next()) edges++;
  return edges;
}

double CostOfCheck(const TopoDS_Shape& face) {
  return 1e-4 + 1.2e-5 * CountEdges(face);
}

// Each edge is seen from two faces, and looked at before and after, too.
double CostOfRibbons(const TopoDS_Shape& solid) {
  return 0.01 + 4e-5 * CountEdges(solid);
}

}  // namespace kernel
