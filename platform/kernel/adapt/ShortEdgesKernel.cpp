/*
 * Shrinks edges to points: groups the ends of edges that hang together, makes one vertex for each
 * group and puts it in place of the old ones. Removals and replacements gather in one exchange,
 * which goes to StepOf only when it is complete.
 */
#include "ShortEdgesKernel.h"

#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "OutcomeKernel.h"

inline namespace kernel {

namespace {

using Corner = std::vector<TopoDS_Vertex>;  // that become one

bool Holds(const Corner& corner, const TopoDS_Shape& vertex) {
  return std::any_of(corner.begin(), corner.end(), [&](const TopoDS_Vertex& each) { return each.IsSame(vertex); });
}

std::vector<Corner> CornersOf(const std::vector<TopoDS_Edge>& edges) {
  std::vector<Corner> corners;
  for (const TopoDS_Edge& edge : edges) {
    Corner joined = {TopExp::FirstVertex(edge), TopExp::LastVertex(edge)};
    for (auto other = corners.begin(); other != corners.end();) {
      if (!Holds(*other, joined[0]) && !Holds(*other, joined[1])) {
        ++other;
        continue;
      }
      // An edge can link corners found before: after AB and CD, BC takes in both and leaves one
      // corner of four vertices.
      for (const TopoDS_Vertex& vertex : *other)
        if (!Holds(joined, vertex)) joined.push_back(vertex);
      other = corners.erase(other);
    }
    corners.push_back(joined);
  }
  return corners;
}

TopoDS_Vertex Joined(const Corner& corner) {
  gp_XYZ sum;
  for (const TopoDS_Vertex& vertex : corner) sum += BRep_Tool::Pnt(vertex).XYZ();
  const gp_Pnt middle(sum / static_cast<double>(corner.size()));
  double tolerance = 0;
  for (const TopoDS_Vertex& vertex : corner)
    tolerance = std::max(tolerance, middle.Distance(BRep_Tool::Pnt(vertex)) + BRep_Tool::Tolerance(vertex));
  TopoDS_Vertex joined;
  // Reaches around the old vertices with their tolerances, so that edges which ended there still
  // do: two that are 0.02 apart with 0.001 each need 0.011, and get 1% more.
  BRep_Builder().MakeVertex(joined, middle, 1.01 * tolerance);
  return joined;
}

}  // namespace

KernelResult WithoutShortEdges(const TopoDS_Shape& solid, const std::vector<TopoDS_Edge>& edges) {
  BRepTools_ReShape exchange;
  for (const TopoDS_Edge& edge : edges) exchange.Remove(edge);
  for (const Corner& corner : CornersOf(edges)) {
    const TopoDS_Vertex joined = Joined(corner);
    // The last vertex of an edge usually comes reversed; recorded like that, it would turn the new
    // one around as well.
    for (const TopoDS_Vertex& vertex : corner) exchange.Replace(vertex.Oriented(TopAbs_FORWARD), joined);
  }
  return StepOf(solid, exchange);
}

}  // namespace kernel
