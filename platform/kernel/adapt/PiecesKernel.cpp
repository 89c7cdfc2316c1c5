#include "PiecesKernel.h"

#include <BRepTools_ReShape.hxx>
#include <TopoDS_Iterator.hxx>

#include "Cells.h"
#include "KernelBasics.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

inline namespace kernel {

double DistanceFrom(const TopoDS_Face& face, const Handle(Geom_Surface) & surface) {
  const Sheet sheet(surface);
  const auto distance = [&](const gp_Pnt2d& at) { return std::abs(sheet.FootOf(PointAt(face, at), at).distance); };
  double farthest = distance(InnerParameter(face));
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    for (const double fraction : {0., 0.3, 0.7})
      farthest = std::max(farthest, distance(ParameterOn(face, edge, ParameterAt(edge, fraction))));
  }
  return farthest;
}

namespace {

// Edges with a piece on both sides.
std::vector<TopoDS_Edge> SeamsOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& pieces) {
  const std::set<int> own = NumbersOf(graph, pieces);
  std::vector<TopoDS_Edge> seams;
  for (const FaceGraph::Link& link : graph.Links())
    if (link.first != link.second && own.contains(link.first) && own.contains(link.second)) seams.push_back(link.edge);
  return seams;
}

}  // namespace

std::vector<gp_Pnt> CornersOf(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals) {
  const FaceGraph graph(solid);
  std::vector<gp_Pnt> corners;
  for (const FaceRenewal& renewal : renewals)
    for (const TopoDS_Edge& seam : SeamsOf(graph, renewal.pieces))
      for (TopoDS_Iterator end(seam); end.More(); end.Next())
        corners.push_back(BRep_Tool::Pnt(TopoDS::Vertex(end.Value())));
  return corners;
}

std::vector<TopoDS_Vertex> LoneCorners(const FaceGraph& graph, const TopoDS_Shape& solid,
                                       const std::vector<gp_Pnt>& corners, const PieceTolerance& within) {
  std::vector<TopoDS_Vertex> lone;
  const TopTools_IndexedMapOfShape vertices = CellsIn(solid, TopAbs_VERTEX);
  for (int i = 1; i <= vertices.Extent(); i++) {
    const TopoDS_Vertex& vertex = TopoDS::Vertex(vertices(i));
    const auto isThere = [&](const gp_Pnt& corner) {
      return corner.Distance(BRep_Tool::Pnt(vertex)) < within.distance;
    };
    if (std::ranges::any_of(corners, isThere) && graph.LinksAt(vertex).size() == 2) lone.push_back(vertex);
  }
  return lone;
}

namespace {

using Corner = std::vector<TopoDS_Vertex>;  // that become one

bool Holds(const Corner& corner, const TopoDS_Shape& vertex) {
  return HasCell(corner, vertex);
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
  BRep_Builder().MakeVertex(joined, middle, 1.01 * tolerance);
  return joined;
}

}  // namespace

KernelResult WithoutShortEdges(const TopoDS_Shape& solid, const std::vector<TopoDS_Edge>& edges) {
  BRepTools_ReShape exchange;
  for (const TopoDS_Edge& edge : edges) exchange.Remove(edge);
  for (const Corner& corner : CornersOf(edges)) {
    const TopoDS_Vertex joined = Joined(corner);
    for (const TopoDS_Vertex& vertex : corner) exchange.Replace(vertex.Oriented(TopAbs_FORWARD), joined);
  }
  return StepOf(solid, exchange);
}

}  // namespace kernel
