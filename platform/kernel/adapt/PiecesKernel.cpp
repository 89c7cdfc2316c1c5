#include "PiecesKernel.h"

#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <set>

#include "FaceGraph.h"
#include "InputGuard.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceMerger.h"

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

// Merges across some edges; of the corners only those at their ends may go.
KernelResult MergeAcross(const TopoDS_Shape& solid, const TopTools_MapOfShape& open, bool faces,
                         const PieceTolerance& within) {
  InputGuard guard(solid);
  SurfaceMerger unify(solid, faces);
  unify.SetLinearTolerance(within.distance);
  unify.SetAngularTolerance(within.angle);
  for (TopAbs_ShapeEnum type : {TopAbs_EDGE, TopAbs_VERTEX})
    for (TopExp_Explorer it(solid, type); it.More(); it.Next())
      if (!open.Contains(it.Current())) unify.KeepShape(it.Current());
  unify.Build();
  KernelResult merged;
  merged.shape = unify.Shape();
  merged.history = unify.History();
  return guard.Separated(merged);
}

bool AreMerged(const FaceRenewal& renewal, const KernelResult& result) {
  return ImagesOf(renewal.pieces, *result.history).size() == 1;
}

KernelResult MergeAll(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals,
                      const PieceTolerance& within) {
  const FaceGraph graph(solid);
  TopTools_MapOfShape open;
  for (const FaceRenewal& renewal : renewals)
    for (const TopoDS_Edge& seam : SeamsOf(graph, renewal.pieces)) {
      open.Add(seam);
      for (TopoDS_Iterator end(seam); end.More(); end.Next()) open.Add(end.Value());
    }
  return MergeAcross(solid, open, true, within);
}

// One after the other, as one that the kernel cannot merge spoils all. It may stay in pieces where these are right.
KernelResult MergeEach(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals,
                       const PieceTolerance& within) {
  KernelResult result;
  result.shape = solid;
  for (const FaceRenewal& renewal : renewals) {
    const FaceRenewal next = {ImagesOf(renewal.pieces, *result.history), renewal.surface};
    const bool isRight = std::all_of(renewal.pieces.begin(), renewal.pieces.end(), [&](const TopoDS_Face& piece) {
      return DistanceFrom(piece, renewal.surface) <= LengthTolerance;
    });
    try {
      const KernelResult merged = MergeAll(result.shape, {next}, within);
      if (AreMerged(next, merged) && (!isRight || ChangeIsSound(result.shape, merged.shape))) {
        result.Then(merged);
        continue;
      }
    } catch (const Standard_Failure&) {
    }
    if (!isRight)
      throw KernelFailure("The pieces do not become one face.", {renewal.pieces.begin(), renewal.pieces.end()});
  }
  return result;
}

}  // namespace

KernelResult MergePieces(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals,
                         const PieceTolerance& within) {
  std::vector<FaceRenewal> inPieces;
  for (const FaceRenewal& renewal : renewals)
    if (renewal.pieces.size() > 1) inPieces.push_back(renewal);
  if (inPieces.size() > 1) try {
      const KernelResult result = MergeAll(solid, inPieces, within);
      const auto isMerged = [&](const FaceRenewal& each) { return AreMerged(each, result); };
      if (std::all_of(inPieces.begin(), inPieces.end(), isMerged) && ChangeIsSound(solid, result.shape)) return result;
    } catch (const Standard_Failure&) {
    }
  return MergeEach(solid, inPieces, within);
}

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

KernelResult WithoutLoneCorners(const TopoDS_Shape& solid, const std::vector<gp_Pnt>& corners,
                                const PieceTolerance& within) {
  const FaceGraph graph(solid);
  TopTools_MapOfShape open;
  for (const TopoDS_Vertex& vertex : LoneCorners(graph, solid, corners, within)) {
    open.Add(vertex);
    for (const int link : graph.LinksAt(vertex)) open.Add(graph.Links()[link].edge);
  }
  KernelResult result;
  result.shape = solid;
  return open.IsEmpty() ? result : MergeAcross(solid, open, false, {LengthTolerance, SmoothAngle});
}

}  // namespace kernel
