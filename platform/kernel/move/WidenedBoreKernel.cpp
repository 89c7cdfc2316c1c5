/*
 * Widens a cylindrical bore by cutting a ring out of the solid instead of moving its faces.
 * WidenByCutting takes a single offset with a negative distance, BoreOf checks that its faces form
 * a full bore between two square planes, and Widen subtracts the ring and builds a history from
 * the old bore faces to the new walls. Whatever does not fit, and failures of the modelling once a
 * bore is found, end in an empty result, so the caller has to be ready for none.
 */
#include "WidenedBoreKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <Standard_Failure.hxx>
#include <algorithm>
#include <numbers>
#include <set>

#include "CombineKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

struct Bore {
  gp_Ax2 axis;  // begins at its lower end
  double radius, length;
  // Indices in the graph of the solid, by which Widen recognises the old walls again.
  std::set<int> faces;
  bool opensAt[2];  // below and above; else there is a floor
};

// Its faces go all around, and end at planes that are square to it.
std::optional<Bore> BoreOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  if (faces.empty() || BRepAdaptor_Surface(faces.front(), false).GetType() != GeomAbs_Cylinder) return {};
  const gp_Cylinder cylinder = BRepAdaptor_Surface(faces.front(), false).Cylinder();
  const gp_Dir up = cylinder.Axis().Direction();
  Bore bore{cylinder.Position().Ax2(), cylinder.Radius(), 0, {}, {}};
  double around = 0, low = RealLast(), high = RealFirst();
  for (const TopoDS_Face& face : faces) {
    const int index = graph.FindFace(face);
    if (index < 0 || !OnSameSurface(face, faces.front()) || !bore.faces.insert(index).second) return {};
    const gp_Pnt inside = PointAt(graph.Face(index), InnerParameter(graph.Face(index)));
    // The outward normal of a bore points towards its axis, against the way from the axis to the
    // wall.
    if (gp_Vec(cylinder.Location(), inside).Dot(OutwardNormal(graph.Face(index), inside)) > 0) return {};  // a shaft
    const FaceRange range(face);
    around += range.u2 - range.u1;
  }
  // The faces may split the bore: two halves of pi each add up to a full turn, a lone half is
  // turned down.
  if (around < 2 * std::numbers::pi - SmoothAngle) return {};
  const auto heightOf = [&](const gp_Pnt& point) { return gp_Vec(cylinder.Location(), point).Dot(up); };
  // A convex edge between bore and plane means a mouth, any other kind counts as a floor.
  std::vector<std::pair<double, bool>> ends;  // heights of square planes, and whether the bore opens there
  for (const int face : bore.faces)
    for (const int link : graph.LinksOf(face)) {
      for (const int corner : {graph.Links()[link].start, graph.Links()[link].end}) {
        const double height = heightOf(graph.PointOf(corner));
        low = std::min(low, height), high = std::max(high, height);
      }
      const int beside = graph.Across(link, face);
      if (beside < 0) return {};
      const BRepAdaptor_Surface surface(graph.Face(beside), false);
      if (surface.GetType() == GeomAbs_Plane && surface.Plane().Axis().Direction().IsParallel(up, SmoothAngle))
        ends.emplace_back(heightOf(surface.Plane().Location()), KindOfEdge(graph, link) == EdgeKind::Convex);
    }
  // Planes in between, as of a step or slot, are passed over; only those at the lowest and highest
  // corner count, and both must exist.
  for (const int side : {0, 1}) {
    const auto end = std::ranges::find_if(
        ends, [&](const auto& each) { return std::abs(each.first - (side == 0 ? low : high)) < LengthTolerance; });
    if (end == ends.end()) return {};
    bore.opensAt[side] = end->second;
  }
  bore.axis = gp_Ax2(cylinder.Location().Translated(gp_Vec(up) * low), up);
  bore.length = high - low;
  return bore;
}

// What a wider bore takes away. Whatever stands within the bore stays.
KernelResult RingAround(const Bore& bore, double radius) {
  // The inner cylinder stays a little short of the old wall, so that the two do not coincide: for
  // a radius of 5 it has 4.995.
  constexpr double CLEAR = 0.999;
  return Boolean(BooleanKind::Difference, BRepPrimAPI_MakeCylinder(bore.axis, radius, bore.length).Solid(),
                 BRepPrimAPI_MakeCylinder(bore.axis, CLEAR * bore.radius, bore.length).Solid());
}

std::optional<KernelResult> Widen(const TopoDS_Shape& solid, const FaceGraph& graph, const Bore& bore, double radius) {
  const TopoDS_Shape ring = RingAround(bore, radius).shape;
  const KernelResult cut = Boolean(BooleanKind::Difference, solid, ring);
  const TopoDS_Shape shape = OnlySolidOf(cut.shape);
  // Images of the ring's faces count only if they are still on the solid that was picked from the
  // cut.
  TopTools_IndexedMapOfShape left;
  TopExp::MapShapes(shape, TopAbs_FACE, left);
  TopTools_ListOfShape walls;
  for (const TopoDS_Face& face : FacesIn(ring)) {
    const BRepAdaptor_Surface surface(face, false);
    const bool isWall = surface.GetType() == GeomAbs_Cylinder;
    const double height =
        isWall ? 0 : gp_Vec(bore.axis.Location(), surface.Plane().Location()).Dot(bore.axis.Direction());
    for (const TopoDS_Shape& image : ImagesOf(std::vector<TopoDS_Shape>{face}, *cut.history)) {
      if (!left.Contains(image)) continue;
      if (isWall)
        walls.Append(image);
      else if (bore.opensAt[height > bore.length / 2])
        return {};  // a roof over the mouth
    }
  }
  if (shape.IsNull() || walls.IsEmpty() || !ChangeIsSound(solid, shape)) return {};
  const TopTools_ListOfShape none;
  return OutcomeOf({solid}, shape,
                   {[&](const TopoDS_Shape& cell) {
                      // The cut takes the old walls away, so its own history would not lead from
                      // them to the new ones; each old bore face is given all the new walls
                      // instead.
                      return bore.faces.contains(graph.FindFace(cell)) ? walls : cut.history->Modified(cell);
                    },
                    [&](const TopoDS_Shape&) { return none; }});
}

}  // namespace

std::optional<KernelResult> WidenByCutting(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets) {
  if (offsets.size() != 1 || offsets.front().distance >= 0) return {};
  const FaceGraph graph(solid);
  const std::optional<Bore> bore = BoreOf(graph, offsets.front().faces);
  if (bore) try {
      // The distance is negative, so subtracting it widens: radius 5 and distance -1 give 6.
      return Widen(solid, graph, *bore, bore->radius - offsets.front().distance);
    } catch (const KernelFailure&) {  // the reason why it could not simply grow counts
    } catch (const Standard_Failure&) {
    }
  return {};
}

}  // namespace kernel
