#include "PiecesKernel.h"

#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <set>

#include "FaceGraph.h"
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
  std::set<int> own;
  for (const TopoDS_Face& piece : pieces) own.insert(graph.FindFace(piece));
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
  TopTools_IndexedMapOfShape vertices;
  TopExp::MapShapes(solid, TopAbs_VERTEX, vertices);
  for (int i = 1; i <= vertices.Extent(); i++) {
    const TopoDS_Vertex& vertex = TopoDS::Vertex(vertices(i));
    const auto isThere = [&](const gp_Pnt& corner) {
      return corner.Distance(BRep_Tool::Pnt(vertex)) < within.distance;
    };
    if (std::any_of(corners.begin(), corners.end(), isThere) && graph.LinksAt(vertex).size() == 2)
      lone.push_back(vertex);
  }
  return lone;
}

}  // namespace kernel
