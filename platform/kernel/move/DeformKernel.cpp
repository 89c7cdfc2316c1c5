/*
 * Moves a body through any map of points and reports the outcome. The map is first probed for
 * being linear over the box of the body; if it is, one transformation does the whole work.
 * Otherwise a modifier walks the body and asks the modification here for new geometry, which
 * refits surfaces and curves as cubic splines over their old parameters, with more spans until
 * they are close enough. Because the parameters stay, the curves on the surfaces can be reused.
 * Both ways end in the same check of validity, and failures leave as KernelFailure.
 */
#include "DeformKernel.h"

#include <BRepBuilderAPI_GTransform.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib.hxx>
#include <BRepTools.hxx>
#include <BRepTools_Modification.hxx>
#include <BRepTools_Modifier.hxx>
#include <BRep_Tool.hxx>
#include <BSplCLib.hxx>
#include <BSplSLib.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"

namespace {

using Map = std::function<gp_Pnt(const gp_Pnt&)>;
// The spans double from 1 to 64 in each direction of a surface, which then has 67 by 67 poles;
// curves may go on to 256.
constexpr int Degree = 3, MostSpans = 64;

// Knots in even steps, and the parameters at which a spline on them is held.
struct Steps {
  // From 0 to 10 in 2 spans, the knots are 0, 5, 10 with multiplicities 4, 1, 4. The flat knots
  // repeat them accordingly, nine in all, and the spline is held at five parameters: 0, 5/3, 5,
  // 25/3 and 10. There are as many of these as poles, as interpolation needs.
  Steps(double from, double to, int spans)
      : knots(1, spans + 1), multiplicities(1, spans + 1), flat(1, spans + 2 * Degree + 1), held(1, spans + Degree) {
    for (int i = 1; i <= spans + 1; i++) {
      knots(i) = from + (to - from) * (i - 1) / spans;
      multiplicities(i) = i == 1 || i == spans + 1 ? Degree + 1 : 1;
    }
    for (int i = 1; i <= flat.Length(); i++) flat(i) = knots(std::clamp(i - Degree, 1, spans + 1));
    BSplCLib::BuildSchoenbergPoints(Degree, flat, held);
  }
  // Valid for i from 1 to one less than the number of held parameters.
  double Between(int i) const { return (held(i) + held(i + 1)) / 2; }

  TColStd_Array1OfReal knots;
  TColStd_Array1OfInteger multiplicities;
  TColStd_Array1OfReal flat, held;
};

// The same parameters lead to the same points as before, moved by the map: curves on the surface keep their places.
Handle(Geom_Surface)
    Moved(const Handle(Geom_Surface) & surface, const Map& map, double tolerance, const double (&box)[4]) {
  const auto at = [&](double u, double v) { return map(surface->Value(u, v)); };
  for (int spans = 1; spans <= MostSpans; spans *= 2) {
    const Steps u(box[0], box[1], spans), v(box[2], box[3], spans);
    // Filled with points of the moved surface at first; the interpolation replaces them in place
    // by the poles of the spline through them.
    TColgp_Array2OfPnt poles(1, u.held.Length(), 1, v.held.Length());
    for (int i = 1; i <= u.held.Length(); i++)
      for (int j = 1; j <= v.held.Length(); j++) poles(i, j) = at(u.held(i), v.held(j));
    int problem = 0;
    BSplSLib::Interpolate(Degree, Degree, u.flat, v.flat, u.held, v.held, poles, problem);
    if (problem) break;
    Handle(Geom_Surface) moved =
        new Geom_BSplineSurface(poles, u.knots, v.knots, u.multiplicities, v.multiplicities, Degree, Degree);
    // At the held parameters the spline fits by construction, so the error is measured halfway
    // between them.
    double error = 0;
    for (int i = 1; i < u.held.Length(); i++)
      for (int j = 1; j < v.held.Length(); j++)
        error = std::max(error, moved->Value(u.Between(i), v.Between(j)).Distance(at(u.Between(i), v.Between(j))));
    if (error < tolerance) return moved;
  }
  // Null tells the caller that even the finest spline strayed too far, or that the interpolation
  // failed.
  return nullptr;
}

// The same method along one parameter. The range must be that of the edge, so that its ends still
// fall on the vertices.
Handle(Geom_Curve) Moved(const Handle(Geom_Curve) & curve, const Map& map, double tolerance, double from, double to) {
  for (int spans = 1; spans <= 4 * MostSpans; spans *= 2) {
    const Steps t(from, to, spans);
    TColgp_Array1OfPnt poles(1, t.held.Length());
    TColStd_Array1OfInteger contacts(1, t.held.Length());
    // Zero marks each entry as a point to pass through, not as a derivative.
    contacts.Init(0);
    for (int i = 1; i <= t.held.Length(); i++) poles(i) = map(curve->Value(t.held(i)));
    int problem = 0;
    BSplCLib::Interpolate(Degree, t.flat, t.held, contacts, poles, problem);
    if (problem) break;
    Handle(Geom_Curve) moved = new Geom_BSplineCurve(poles, t.knots, t.multiplicities, Degree);
    double error = 0;
    for (int i = 1; i < t.held.Length(); i++)
      error = std::max(error, moved->Value(t.Between(i)).Distance(map(curve->Value(t.Between(i)))));
    if (error < tolerance) return moved;
  }
  return nullptr;
}

// Answers the modifier for each face, edge and vertex: true hands over new geometry, false keeps
// the old. With a tolerance of 0.01, the splines fit within 0.0001 and the cells get tolerances of
// at least 0.001, or keep their own where it is larger.
class Deformation : public BRepTools_Modification {
 public:
  // Each surface and curve keeps well within the tolerance, so that they still meet within it.
  Deformation(const Map& map, double tolerance) : _Map(map), _Fit(tolerance / 100), _Tolerance(tolerance / 10) {}

  bool NewSurface(const TopoDS_Face& face, Handle(Geom_Surface) & surface, TopLoc_Location& location, double& tolerance,
                  bool& turnsWires, bool& turnsFace) override {
    double box[4];
    // Only the part of the surface that the face uses is fitted; a plane has no end of its own.
    BRepTools::UVBounds(face, box[0], box[1], box[2], box[3]);
    surface = Moved(BRep_Tool::Surface(face), _Map, _Fit, box);
    if (surface.IsNull()) throw KernelFailure("a face cannot follow the map closely enough", {face});
    // The surface was fetched with the location of the face already applied, so keeping that
    // location would move it twice.
    location = TopLoc_Location(), tolerance = std::max(BRep_Tool::Tolerance(face), _Tolerance),
    turnsWires = turnsFace = false;
    return true;
  }
  bool NewCurve(const TopoDS_Edge& edge, Handle(Geom_Curve) & curve, TopLoc_Location& location,
                double& tolerance) override {
    double from = 0, to = 0;
    const Handle(Geom_Curve) old = BRep_Tool::Curve(edge, from, to);
    if (old.IsNull()) return false;  // at a pole
    curve = Moved(old, _Map, _Fit, from, to);
    if (curve.IsNull()) throw KernelFailure("an edge cannot follow the map closely enough", {edge});
    location = TopLoc_Location(), tolerance = std::max(BRep_Tool::Tolerance(edge), _Tolerance);
    return true;
  }
  bool NewPoint(const TopoDS_Vertex& vertex, gp_Pnt& point, double& tolerance) override {
    point = _Map(BRep_Tool::Pnt(vertex)), tolerance = std::max(BRep_Tool::Tolerance(vertex), _Tolerance);
    return true;
  }
  bool NewCurve2d(const TopoDS_Edge& edge, const TopoDS_Face& face, const TopoDS_Edge&, const TopoDS_Face&,
                  Handle(Geom2d_Curve) & curve, double& tolerance) override {
    double from = 0, to = 0;
    // The surface keeps its parameters, so a plain copy of the old curve still lies in the right
    // place on it.
    const Handle(Geom2d_Curve) old = BRep_Tool::CurveOnSurface(edge, face, from, to);
    if (old.IsNull()) return false;
    curve = Handle(Geom2d_Curve)::DownCast(old->Copy()), tolerance = std::max(BRep_Tool::Tolerance(edge), _Tolerance);
    return true;
  }
  // Vertices keep their parameters on the edges, since the refitted curves run over the same
  // range.
  bool NewParameter(const TopoDS_Vertex&, const TopoDS_Edge&, double&, double&) override { return false; }
  GeomAbs_Shape Continuity(const TopoDS_Edge& edge, const TopoDS_Face& a, const TopoDS_Face& b, const TopoDS_Edge&,
                           const TopoDS_Face&, const TopoDS_Face&) override {
    return BRep_Tool::Continuity(edge, a, b);
  }

 private:
  // Held by reference, so the map must outlive the modification.
  const Map& _Map;
  double _Fit, _Tolerance;
};

// The linear map that agrees with this one all over a box; false when there is none.
bool IsAffine(const Map& map, const Bnd_Box& box, gp_GTrsf& linear) {
  const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
  const gp_XYZ size = high.XYZ() - low.XYZ(), start = map(low).XYZ();
  gp_XYZ columns[3];
  for (int i = 0; i < 3; i++) {
    // A box that is flat in one direction still gets a step of 1 there, which avoids a division by
    // zero.
    const double length = std::max(size.Coord(i + 1), 1.0);
    gp_XYZ along = low.XYZ();
    along.SetCoord(i + 1, along.Coord(i + 1) + length);
    columns[i] = (map(gp_Pnt(along)).XYZ() - start) / length;
  }
  gp_XYZ shift = start;
  // Takes the linear part of the low corner off its image. For x to 2x + 3 with the corner at 5,
  // the image is 13, the column 2 and the shift 13 - 10 = 3.
  for (int i = 0; i < 3; i++) shift -= columns[i] * low.Coord(i + 1);
  const auto apply = [&](const gp_XYZ& p) {
    return columns[0] * p.X() + columns[1] * p.Y() + columns[2] * p.Z() + shift;
  };
  constexpr int Tests = 4;
  // Grows with the size of the numbers, as rounding does: an image 99 from the origin and a
  // diagonal of 900 allow 1e-6.
  const double close = 1e-9 * (1 + start.Modulus() + size.Modulus());
  // Compares map and linear form on a grid of 5 by 5 by 5 points, corners included; one mismatch
  // sends the body the way of the splines.
  for (int i = 0; i <= Tests; i++)
    for (int j = 0; j <= Tests; j++)
      for (int k = 0; k <= Tests; k++) {
        const gp_XYZ at = low.XYZ() + gp_XYZ(size.X() * i / Tests, size.Y() * j / Tests, size.Z() * k / Tests);
        if ((map(gp_Pnt(at)).XYZ() - apply(at)).Modulus() > close) return false;
      }
  for (int column = 1; column <= 3; column++)
    for (int row = 1; row <= 3; row++) linear.SetValue(row, column, columns[column - 1].Coord(row));
  linear.SetTranslationPart(shift);
  return true;
}

}  // namespace

KernelResult Deform(const TopoDS_Shape& shape, const Map& map, double tolerance) {
  try {
    OCC_CATCH_SIGNALS
    gp_GTrsf linear;
    KernelResult result;
    if (IsAffine(map, BoxOf(shape), linear)) {
      // The determinant is the factor by which volume changes, near zero for a projection. Its
      // absolute value lets mirrored bodies pass.
      if (std::abs(linear.VectorialPart().Determinant()) < 1e-12) throw KernelFailure("the map flattens the body");
      BRepBuilderAPI_GTransform transform(shape, linear, true);
      result = OutcomeOf({shape}, transform);
    } else {
      BRepTools_Modifier modifier(shape, new Deformation(map, tolerance));
      if (!modifier.IsDone()) throw KernelFailure("the body cannot follow the map");
      const TopoDS_Shape moved = modifier.ModifiedShape(shape);
      // Curves in space and surfaces were refitted separately; this brings each edge and its
      // curves on the faces back to common parameters, within its tolerance.
      BRepLib::SameParameter(moved, tolerance);
      // The modifier replaces cells one for one, so each has a list with a single image.
      const auto imageOf = [&](const TopoDS_Shape& cell) {
        TopTools_ListOfShape images;
        images.Append(modifier.ModifiedShape(cell));
        return images;
      };
      result = OutcomeOf({shape}, moved, {imageOf, [](const TopoDS_Shape&) { return TopTools_ListOfShape(); }});
    }
    // A map may fit closely everywhere and still make the body run through itself or turn over,
    // which shows only in the finished shape.
    if (!BRepCheck_Analyzer(result.shape).IsValid()) throw KernelFailure("the map folds the body");
    return result;
  } catch (const Standard_Failure&) {
    throw KernelFailure("the body cannot follow the map");
  }
}
