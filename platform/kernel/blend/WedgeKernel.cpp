#include "WedgeKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <set>

#include "CombineKernel.h"
#include "OutcomeKernel.h"

namespace {

// From the edge into a flat face, square to the edge.
gp_Dir Into(const FaceGraph& graph, int link, int face) {
  const TopoDS_Edge edge = graph.EdgeOn(link, face);
  return OutwardNormal(graph.Face(face), MiddlePoint(edge)).Crossed(TangentAt(edge, ParameterAt(edge, 0.5)));
}

// Whether the borders of both faces leave the edge at right angles.
bool EndsSquare(const FaceGraph& graph, int link, const gp_Dir& along) {
  const FaceGraph::Link& edge = graph.Links()[link];
  for (const int face : {edge.first, edge.second})
    for (const int other : graph.LinksOf(face)) {
      const FaceGraph::Link& border = graph.Links()[other];
      if (other == link) continue;
      for (const int end : {edge.start, edge.end}) {
        if (border.start != end && border.end != end) continue;
        const gp_Dir direction = TangentAt(border.edge, ParameterAt(border.edge, border.start == end ? 0 : 1));
        if (std::abs(direction.Dot(along)) > SmoothAngle) return false;
      }
    }
  return true;
}

// How far the wedge has to run on beyond an end of an outer edge: past the bevels and rounds that close the corner
// there. 0 at a plain end.
double RunBeyond(const FaceGraph& graph, int link, const TopoDS_Vertex& end, const gp_Dir& outwards) {
  const FaceGraph::Link& edge = graph.Links()[link];
  std::set<int> closing;
  for (const int other : graph.LinksAt(end)) {
    if (graph.Links()[other].second < 0 || BendAt(graph, other) < -SmoothAngle) return 0;
    closing.insert({graph.Links()[other].first, graph.Links()[other].second});
  }
  closing.erase(edge.first);
  closing.erase(edge.second);
  if (closing.size() < 2) return 0;
  double least = 1e100;
  for (const int face : closing) {
    double reach = 0;
    for (TopExp_Explorer it(graph.Face(face), TopAbs_VERTEX); it.More(); it.Next())
      reach = std::max(reach, gp_Vec(BRep_Tool::Pnt(end), BRep_Tool::Pnt(TopoDS::Vertex(it.Current()))) * outwards);
    least = std::min(least, reach);
  }
  return least;
}

}  // namespace

std::optional<KernelResult> ChamferByWedge(const TopoDS_Shape& solid, const FaceGraph& graph, const TopoDS_Edge& edge,
                                           const ChamferRibbon& values) {
  const int at = graph.FindLink(edge);
  if (at < 0 || FormOf(edge).kind != CurveKind::Line) return {};
  const FaceGraph::Link& link = graph.Links()[at];
  if (link.second < 0 || link.crowded) return {};
  const EdgeKind kind = KindOfEdge(graph, at);
  const bool isFlat = FormOf(graph.Face(link.first)).kind == SurfaceKind::Plane &&
                      FormOf(graph.Face(link.second)).kind == SurfaceKind::Plane;
  if (!isFlat || (kind != EdgeKind::Convex && kind != EdgeKind::Concave)) return {};

  const auto isMeasured = [&](int face) {
    return std::any_of(values.faces.begin(), values.faces.end(),
                       [&](const TopoDS_Face& each) { return each.IsSame(graph.Face(face)); });
  };
  const bool swapped = isMeasured(link.second) && !isMeasured(link.first);
  const gp_Dir first = Into(graph, at, swapped ? link.second : link.first),
               second = Into(graph, at, swapped ? link.first : link.second);
  double other = values.otherLength > 0 ? values.otherLength : values.length;
  if (values.otherLength <= 0 && values.angle > 0) {  // the third angle of the triangle closes it
    const double corner = first.Angle(second), last = std::numbers::pi - corner - values.angle;
    if (last < SmoothAngle) return {};
    other = values.length * std::sin(values.angle) / std::sin(last);
  }

  gp_Pnt from = BRep_Tool::Pnt(TopExp::FirstVertex(edge)), to = BRep_Tool::Pnt(TopExp::LastVertex(edge));
  const gp_Dir along(gp_Vec(from, to));
  if (!EndsSquare(graph, at, along)) return {};
  if (kind == EdgeKind::Convex) {
    from.Translate(gp_Vec(along) * -RunBeyond(graph, at, TopExp::FirstVertex(edge), along.Reversed()));
    to.Translate(gp_Vec(along) * RunBeyond(graph, at, TopExp::LastVertex(edge), along));
  }
  try {
    OCC_CATCH_SIGNALS
    const gp_Pnt onFirst = from.Translated(gp_Vec(first) * values.length),
                 onSecond = from.Translated(gp_Vec(second) * other);
    BRepBuilderAPI_MakePolygon triangle(from, onFirst, onSecond, Standard_True);
    BRepPrimAPI_MakePrism wedge(BRepBuilderAPI_MakeFace(triangle.Wire()).Face(), gp_Vec(from, to));
    TopoDS_Shape bevel;
    for (TopExp_Explorer face(wedge.Shape(), TopAbs_FACE); face.More(); face.Next()) {
      const gp_Pnt middle = onFirst.Translated(gp_Vec(onFirst, onSecond) * 0.5 + gp_Vec(from, to) * 0.5);
      if (LocateInFace(TopoDS::Face(face.Current()), middle) == -1) bevel = face.Current();
    }
    const KernelResult result =
        Boolean(kind == EdgeKind::Convex ? BooleanKind::Difference : BooleanKind::Union, solid, wedge.Shape());
    const TopoDS_Shape shape = OnlySolidOf(result.shape);
    if (shape.IsNull() || !ChangeIsSound(solid, shape)) return {};
    TopTools_ListOfShape bevels = result.history->Modified(bevel);
    if (bevels.IsEmpty()) bevels.Append(bevel);
    const TopTools_ListOfShape none;
    return OutcomeOf({solid}, shape,
                     {[&](const TopoDS_Shape& cell) { return result.history->Modified(cell); },
                      [&](const TopoDS_Shape& cell) { return cell.IsSame(edge) ? bevels : none; }});
  } catch (const Standard_Failure&) {
  } catch (const KernelFailure&) {
  }
  return {};
}
