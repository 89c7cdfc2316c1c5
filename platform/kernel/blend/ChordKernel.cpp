#include "ChordKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <GCPnts_AbscissaPoint.hxx>
#include <TopExp.hxx>
#include <algorithm>
#include <cmath>

namespace {

double ChordAt(const FilletRibbon& ribbon, double share) {
  if (ribbon.radii.empty()) return ribbon.radius;
  const auto next = std::find_if(ribbon.radii.begin(), ribbon.radii.end(), [&](auto& at) { return at.first >= share; });
  if (next == ribbon.radii.end()) return ribbon.radii.back().second;
  if (next == ribbon.radii.begin()) return next->second;
  const auto& [from, first] = *std::prev(next);
  return first + (next->second - first) * (share - from) / (next->first - from);
}

double RadiusFor(double chord, const FaceGraph& graph, const FaceGraph::Link& link, double fraction) {
  const TopoDS_Face sides[] = {graph.Face(link.first), graph.Face(link.second)};
  const double parameter = ParameterAt(link.edge, fraction);
  const double halfBend = std::abs(BendAt(link.edge, sides[0], sides[1], parameter)) / 2;
  if (halfBend < SmoothAngle) throw KernelFailure("the sides run on smoothly: there is nothing to round", {link.edge});
  const double radius = chord / (2 * std::sin(halfBend)), reach = radius * std::tan(halfBend);
  for (const TopoDS_Face& side : sides) {
    const SurfacePoint at = EvaluateFace(side, ParameterOn(side, link.edge, parameter));
    const double bow = at.CurvatureAlong(at.normal.Crossed(TangentAt(link.edge, parameter))) * reach * reach / 2;
    if (std::abs(bow) > LengthTolerance)
      throw KernelFailure("a fillet beside a curved face cannot be given by its width", {link.edge});
  }
  return radius;
}

// Where the chain of edges begins.
TopoDS_Vertex StartOf(const std::vector<TopoDS_Edge>& edges) {
  TopoDS_Vertex shared;
  if (edges.size() < 2 || !TopExp::CommonVertex(edges[0], edges[1], shared))
    return TopExp::FirstVertex(edges[0], Standard_True);
  const TopoDS_Vertex first = TopExp::FirstVertex(edges[0]);
  return first.IsSame(shared) ? TopExp::LastVertex(edges[0]) : first;
}

}  // namespace

FilletRibbon WithRadiiOfChords(const FaceGraph& graph, const FilletRibbon& ribbon) {
  constexpr int Steps = 8;  // along each edge
  const auto lengthOf = [](const TopoDS_Edge& edge) { return GCPnts_AbscissaPoint::Length(BRepAdaptor_Curve(edge)); };
  double total = 0, before = 0;
  for (const TopoDS_Edge& edge : ribbon.edges) total += lengthOf(edge);
  FilletRibbon result{ribbon.edges, 0, {}};
  TopoDS_Vertex at = StartOf(ribbon.edges);
  for (const TopoDS_Edge& edge : ribbon.edges) {
    const int index = graph.FindLink(edge);
    if (index < 0 || graph.Links()[index].second < 0) throw KernelFailure("the edge lies on one face only", {edge});
    const bool along = TopExp::FirstVertex(edge).IsSame(at);
    const double length = lengthOf(edge);
    for (int step = 0; step <= Steps; ++step) {
      const double part = double(step) / Steps, share = (before + part * length) / total;
      result.radii.emplace_back(
          share, RadiusFor(ChordAt(ribbon, share), graph, graph.Links()[index], along ? part : 1 - part));
    }
    before += length;
    at = along ? TopExp::LastVertex(edge) : TopExp::FirstVertex(edge);
  }
  const auto [least, most] = std::minmax_element(result.radii.begin(), result.radii.end(),
                                                 [](const auto& a, const auto& b) { return a.second < b.second; });
  result.radius = most->second;
  if (most->second - least->second < LengthTolerance / 10) result.radii.clear();
  return result;
}
