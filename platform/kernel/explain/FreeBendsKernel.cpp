/*
 * Finds parts of rings by pairing flat faces that have the same neighbours. EndAt gathers the
 * candidates, BendBetween lays an axis where the planes of two of them meet and measures the angle
 * between them, and Turns samples whether the first border, turned about that axis, follows the
 * sides and arrives at the second face. Only a pair that passes becomes a Revolution, with the
 * first face's outer border as its profile.
 */
#include "FreeBendsKernel.h"

#include <TopoDS_Wire.hxx>
#include <numbers>

#include "GroupsKernel.h"
#include "KernelBasics.h"
#include "RevolutionsKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// A flat face with the faces around it, of which one at least is free-form.
struct End {
  int face;
  std::vector<int> sides;
};

// Gives up as soon as an edge of the outer border has no face across it. Turns relies on this: it
// looks up the side of each edge without checking again.
std::optional<End> EndAt(const FaceGraph& graph, int face) {
  if (FormOf(graph.Face(face)).kind != SurfaceKind::Plane) return {};
  End end{face, {}};
  for (TopExp_Explorer it(BRepTools::OuterWire(graph.Face(face)), TopAbs_EDGE); it.More(); it.Next()) {
    const int link = graph.FindLink(it.Current()), side = link < 0 ? -1 : graph.Across(link, face);
    if (side < 0) return {};
    AddOnce(end.sides, side);
  }
  // BendBetween compares the lists of two ends element by element, so both need the same order.
  std::ranges::sort(end.sides);
  const auto isFree = [&](int side) { return FormOf(graph.Face(side)).kind == SurfaceKind::Free; };
  return std::ranges::any_of(end.sides, isFree) ? std::optional(end) : std::nullopt;
}

// Whether the sides hold the border of the first end when it has turned half the way, and the other end holds it then.
bool Turns(const FaceGraph& graph, const End& from, const End& to, const gp_Ax1& axis, double angle) {
  const auto turned = [&](const gp_Pnt& point, double part) { return point.Rotated(axis, part * angle); };
  for (TopExp_Explorer it(BRepTools::OuterWire(graph.Face(from.face)), TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    const TopoDS_Face& side = graph.Face(graph.Across(graph.FindLink(edge), from.face));
    for (double fraction : {0.0, 0.3, 0.7}) {
      const gp_Pnt point = BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction));
      if (LocateInFace(graph.Face(to.face), turned(point, 1)) != 0) return false;
      if (ProjectOnSurface(side, turned(point, 0.5)).distance > LengthTolerance) return false;
    }
  }
  return true;
}

std::optional<Revolution> BendBetween(const FaceGraph& graph, const End& from, const End& to) {
  const gp_Ax3 start = FormOf(graph.Face(from.face)).frame, end = FormOf(graph.Face(to.face)).frame;
  if (from.sides != to.sides || start.Direction().IsParallel(end.Direction(), SmoothAngle)) return {};
  // About the line in which both ends would meet.
  const gp_Vec along = gp_Vec(start.Direction()).Crossed(gp_Vec(end.Direction()));
  const gp_Vec within = along.Crossed(gp_Vec(start.Direction()));
  // Walks in the first plane, square to the axis, until it meets the second. With normals Z at the
  // origin and X at (5, 0, 0), along is Y, within is X and way is 5, so the foot is (5, 0, 0).
  // Parallel planes, which would make the divisor zero, have left above.
  const double way =
      gp_Vec(start.Location(), end.Location()).Dot(gp_Vec(end.Direction())) / within.Dot(gp_Vec(end.Direction()));
  const gp_Pnt foot = start.Location().Translated(within * way);
  Revolution bend;
  const gp_Pnt inside = PointAt(graph.Face(from.face), InnerParameter(graph.Face(from.face)));
  // So that the turn leads into the material.
  bend.axis = gp_Ax1(foot, along);
  const auto armAt = [&](const gp_Pnt& point) {
    const gp_Vec arm(foot, point);
    return gp_Dir(arm - arm.Dot(gp_Vec(bend.axis.Direction())) * gp_Vec(bend.axis.Direction()));
  };
  bend.start = armAt(inside);
  // Axis crossed with arm is the way the face first moves; where that agrees with its outward
  // normal, the axis is reversed. This has to precede the angle, whose sign depends on the axis.
  if (gp_Vec(bend.axis.Direction().Crossed(bend.start)).Dot(gp_Vec(OutwardNormal(graph.Face(from.face), inside))) > 0)
    bend.axis.Reverse();
  const gp_Pnt beyond = PointAt(graph.Face(to.face), InnerParameter(graph.Face(to.face)));
  bend.angle = bend.start.AngleWithRef(armAt(beyond), bend.axis.Direction());
  // AngleWithRef stays within half a turn either way, so a bend of 270 degrees arrives as -90.
  if (bend.angle < 0) bend.angle += 2 * std::numbers::pi;
  if (!Turns(graph, from, to, bend.axis, bend.angle)) return {};
  bend.adds = bend.isPart = true;
  for (int side : from.sides) bend.faces.push_back(graph.Face(side));
  bend.ends = {graph.Face(from.face), graph.Face(to.face)};
  bend.profile = BRepTools::OuterWire(graph.Face(from.face));
  return bend;
}

}  // namespace

std::vector<Revolution> FreeBends(const FaceGraph& graph) {
  std::vector<End> ends;
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (std::optional<End> end = EndAt(graph, face)) ends.push_back(std::move(*end));
  std::vector<Revolution> bends;
  for (std::size_t i = 0; i < ends.size(); ++i)
    for (std::size_t k = i + 1; k < ends.size(); ++k)
      if (std::optional<Revolution> bend = BendBetween(graph, ends[i], ends[k])) bends.push_back(std::move(*bend));
  return bends;
}

}  // namespace kernel
