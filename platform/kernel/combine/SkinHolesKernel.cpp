/*
 * Closes openings in a skin in two ways. Where the faces lie on one sphere, cylinder or cone, a
 * new surface that goes all around takes their place, sized from samples along the old edges;
 * otherwise inner wires are taken out of their faces so that the surface shows through. Both ways
 * work on a graph in which an edge with no second face is a border, and both return a history
 * along with the shape.
 */
#include "SkinHolesKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepTools_ReShape.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <TopoDS_Wire.hxx>

#include "Cells.h"
#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// The axis' frame, turned so that the surface begins at an edge that runs along it: one between two faces, if any.
gp_Ax3 BegunAtEdge(const FaceGraph& graph, const SurfaceForm& form) {
  // A border edge along the axis serves only until an edge between two faces turns up, which
  // replaces it and ends the search. With neither, the frame stays as it was.
  gp_Ax3 frame = form.frame;
  if (form.kind != SurfaceKind::Cylinder && form.kind != SurfaceKind::Cone) return frame;
  bool isFound = false;
  for (const FaceGraph::Link& link : graph.Links()) {
    if (FormOf(link.edge).kind != CurveKind::Line || (isFound && link.second < 0)) continue;
    const gp_Vec out(frame.Location(), MiddlePoint(link.edge));
    // Without its share along the axis, the vector points from the axis straight to the edge. As
    // the new X direction it puts the start of the turn, and so the seam, on that edge.
    const gp_Vec across = out - gp_Vec(frame.Direction()) * out.Dot(frame.Direction());
    if (across.Magnitude() < LengthTolerance) continue;
    frame = gp_Ax3(frame.Location(), frame.Direction(), across);
    isFound = true;
    if (link.second >= 0) break;
  }
  return frame;
}

// Whether a border runs otherwise than around the axis: the skin has a hole or a gap, or ends askew.
bool IsOpenBetweenEnds(const FaceGraph& graph, const SurfaceForm& form) {
  return std::ranges::any_of(graph.Links(), [&](const FaceGraph::Link& link) {
    const CurveForm border = FormOf(link.edge);
    return link.second < 0 && (border.kind != CurveKind::Circle ||
                               !border.frame.Direction().IsParallel(form.frame.Direction(), SmoothAngle));
  });
}

// From where to where a skin reaches along an axis.
std::pair<double, double> ReachAlong(const FaceGraph& graph, const gp_Ax3& frame) {
  // Edges are sampled at 17 points, both ends included, because a curved edge can reach farther
  // along the axis than its ends do.
  constexpr int Steps = 16;
  double low = 1e100, high = -1e100;
  for (const FaceGraph::Link& link : graph.Links())
    for (int i = 0; i <= Steps; i++) {
      const gp_Pnt point = PointAt(link.edge, double(i) / Steps);
      const double at = HeightOver(frame, point);
      low = std::min(low, at), high = std::max(high, at);
    }
  return {low, high};
}

TopoDS_Face AllAround(const FaceGraph& graph, const SurfaceForm& form, double longer) {
  constexpr double Turn = 2 * M_PI;
  const gp_Ax3 frame = BegunAtEdge(graph, form);
  if (form.kind == SurfaceKind::Sphere)
    return BRepBuilderAPI_MakeFace(new Geom_SphericalSurface(frame, form.radius), LengthTolerance).Face();
  auto [low, high] = ReachAlong(graph, frame);
  low -= longer, high += longer;
  if (form.kind == SurfaceKind::Cylinder)
    return BRepBuilderAPI_MakeFace(new Geom_CylindricalSurface(frame, form.radius), 0, Turn, low, high, LengthTolerance)
        .Face();
  // The surface counts its second parameter along the slope, so heights are divided by the cosine.
  // With radius 10 and half angle 45 degrees the tip is at height -10: a low end of -15 is held at
  // -10 and becomes -14.14 along the slope. A negative half angle puts the tip above, where it
  // limits the high end.
  const double tip = -form.radius / std::tan(form.halfAngle), slope = std::cos(form.halfAngle);
  (form.halfAngle > 0 ? low : high) = form.halfAngle > 0 ? std::max(low, tip) : std::min(high, tip);
  return BRepBuilderAPI_MakeFace(new Geom_ConicalSurface(frame, form.halfAngle, form.radius), 0, Turn, low / slope,
                                 high / slope, LengthTolerance)
      .Face();
}

}  // namespace

KernelResult WholeTurnOf(const TopoDS_Shape& skin, double longer) {
  const FaceGraph graph(skin);
  const TopoDS_Face& first = graph.Face(0);
  const SurfaceForm form = FormOf(first);
  const bool isTurned = form.kind == SurfaceKind::Cylinder || form.kind == SurfaceKind::Cone;
  // A cylinder or cone whose borders are all circles around the axis has nothing to close and
  // gives an empty result, as does any other kind of surface but a sphere.
  if (isTurned ? !IsOpenBetweenEnds(graph, form) : form.kind != SurfaceKind::Sphere) return {};
  for (int face = 1; face < graph.NbFaces(); face++)
    if (!OnSameSurface(first, graph.Face(face))) return {};
  TopoDS_Shape whole = AllAround(graph, form, longer);
  const gp_Pnt inside = InnerPoint(first);
  // The new surface may face the other way. The normals are compared at a point of the old skin,
  // so that inside and outside stay as they were.
  if (OutwardNormal(first, inside).Dot(OutwardNormal(TopoDS::Face(whole), inside)) < 0) whole.Reverse();
  whole = ToNormalForm(whole).shape;
  // Each old face is said to have become all the new ones; edges and vertices are given no image.
  const auto modified = [&](const TopoDS_Shape& cell) {
    return cell.ShapeType() == TopAbs_FACE ? ListOf(FacesIn(whole)) : TopTools_ListOfShape();
  };
  return StepOf({skin}, whole, {modified, {}});
}

KernelResult WithoutHoles(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& border) {
  const FaceGraph graph(skin);
  BRepTools_ReShape closed;
  const auto isOpen = [&](const TopoDS_Shape& edge) {
    const bool isNamed = border.empty() || HasCell(border, edge);
    return isNamed && graph.Links()[graph.FindLink(edge)].second < 0;
  };
  for (int face = 0; face < graph.NbFaces(); face++) {
    const TopoDS_Wire outer = BRepTools::OuterWire(graph.Face(face));
    for (const TopoDS_Shape& wire : EachPart(graph.Face(face))) {
      if (wire.IsSame(outer)) continue;
      bool isHole = true;
      // One edge that has a face beyond it, or that is not among the named ones, is enough to
      // leave the whole wire in place.
      for (TopoDS_Iterator edge(wire); edge.More() && isHole; edge.Next()) isHole = isOpen(edge.Value());
      if (!isHole) continue;
      closed.Remove(wire);
      for (const TopoDS_Shape& edge : EachPart(wire)) closed.Remove(edge);
    }
  }
  return StepOf(skin, closed);
}

}  // namespace kernel
