/*
 * Finds what hangs together in sets of faces or edges, and orders or extends chains of edges. The
 * propagations among a set first build a table from each shared edge or vertex to its users, then
 * let Reach walk from the seeds through it. PropagateEdge asks the body for the next edges
 * instead, so it can leave the given set. Ordering is left to ZavEdgeChain.
 */
#include "ZavConnectedCells.h"

#include "CellSets.h"
#include "TopologicalBasic.h"
#include "ZavCellLists.h"
#include "ZavEdgeChain.h"
#include "ZavFaceSetBorders.h"
#include "ZavTopSharpness.h"

using namespace CellSets;

namespace {

using VertexUses = ZavHoxHashTableWithAssoc<ZavVertex, ZavListPtrZavEdge>;
// Lists the edges at each vertex. An edge given twice counts once, but one that starts and ends at
// the same vertex is entered there twice, so GetExtremities does not take that vertex for a free
// end.
VertexUses UsesOf(const ZavListPtrZavEdge& edges) {
  VertexUses uses;
  ZavEdgeHashTable seen;
  for (ZavEdge* edge : edges) {
    if (!edge || !seen.Insert(edge)) continue;
    for (ZavVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()})
      if (end) uses[end].Append(edge);
  }
  return uses;
}

}  // namespace

bool ZavConnectedCells::AreConnected(const ZavCell* a, const ZavCell* b) {
  if (!a || !b || a == b) return false;
  // The cell itself is in the list next to its boundary, so a face and one of its own edges have
  // that edge in common.
  const auto withBoundary = [](const ZavCell* cell) {
    ZavListPtrZavCell cells{const_cast<ZavCell*>(cell)};
    for (int dimension = cell->GetDimension() - 1; dimension >= 0; --dimension) cell->GetCells(dimension, cells);
    return cells;
  };
  return ZavCellLists::HaveCommonElements(withBoundary(a), withBoundary(b));
}

bool ZavConnectedCells::AreConnected(const ZavFace* face, const ZavListPtrZavFace& faces) {
  ZavListPtrZavEdge edges;
  // The face is taken out of the others first; otherwise it would share its edges with itself.
  ZavFaceSetBorders::GetCommonBoundingEdges({const_cast<ZavFace*>(face)},
                                            faces.Difference({const_cast<ZavFace*>(face)}), edges);
  return !edges.IsEmpty();
}

void ZavConnectedCells::PropagateFacesAmongFaces(const ZavListPtrZavFace& seeds, const ZavListPtrZavFace& among,
                                                 ZavListPtrZavFace& reached, const ZavListPtrZavEdge& barriers) {
  // The table knows only faces of the set, so the walk cannot step onto a face outside it, even
  // from a seed that lies outside.
  const EdgeUses uses = UsesOf(among);
  // A barrier closes one edge, not the face behind it, which can still be reached over another
  // edge.
  const ZavEdgeHashTable closed(barriers);
  AppendOnce<ZavFace>(reached, Reach<ZavFace>(seeds, [&](ZavFace* face, auto& append) {
                        for (const ZavEdge* edge : EdgesOf(face))
                          if (const ZavListPtrZavFace* next = uses.Find(edge); next && !closed.Contains(edge))
                            append(*next);
                      }));
}

void ZavConnectedCells::PropagateEdgesAmongEdges(const ZavListPtrZavEdge& seeds, const ZavListPtrZavEdge& among,
                                                 ZavListPtrZavEdge& reached) {
  const VertexUses uses = UsesOf(among);
  AppendOnce<ZavEdge>(reached, Reach<ZavEdge>(seeds, [&](ZavEdge* edge, auto& append) {
                        for (const ZavVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()})
                          if (const ZavListPtrZavEdge* next = uses.Find(end)) append(*next);
                      }));
}

void ZavConnectedCells::GetGroupsOfConnexFaces(const ZavListPtrZavFace& faces, std::vector<ZavListPtrZavFace>& groups) {
  for (auto& group : GroupsOf(faces)) groups.push_back(std::move(group));
}

void ZavConnectedCells::GetGroupsOfConnexEdges(const ZavListPtrZavEdge& edges, std::vector<ZavListPtrZavEdge>& groups) {
  for (auto& group : GroupsOf(edges)) groups.push_back(std::move(group));
}

bool ZavConnectedCells::AreAllEdgesConnected(const ZavListPtrZavEdge& edges) {
  // Exactly one group is asked for, so a set that yields no group gives false too.
  return GroupsOf(edges).size() == 1;
}

bool ZavConnectedCells::OrderPseudoWireEdges(const ZavListPtrZavEdge& edges, ZavListPtrZavEdge& ordered,
                                             ZavVertex** first, ZavVertex** last) {
  const ZavEdgeChain chain(edges);
  // The edges are handed over even when they form no chain. Both ends are then null, as they are
  // for a loop, so only the return value tells the two apart.
  ordered.Append(chain.GetEdges());
  if (first) *first = chain.GetStart();
  if (last) *last = chain.GetEnd();
  return chain.IsChain();
}

void ZavConnectedCells::GetExtremities(const ZavListPtrZavEdge& edges, ZavListPtrZavVertex& vertices,
                                       ZavListPtrZavEdge* endEdges) {
  // For edges a-b and b-c, a and c have one use and b has two, so a and c are reported.
  for (const auto& [vertex, uses] : UsesOf(edges)) {
    if (uses.Size() != 1) continue;
    vertices.Append(vertex);
    if (endEdges) endEdges->Append(uses[1]);
  }
}

void ZavConnectedCells::PropagateEdge(const ZavListPtrZavEdge& edges, const ZavBody* body, ZavListPtrZavEdge& chain,
                                      const ZavListPtrZavEdge& limits) {
  // Without a body not even the given edges are added to the chain.
  if (!body) return;
  const auto runsOn = [&](const ZavEdge* edge, const ZavEdge* next) {  // an inner edge ends where an outer one begins
    // The next edge must be sharp, and its convexity must not have the opposite sign: 1 and -1
    // give -1 and stop the walk, while a zero on either side lets it go on.
    const ZavTopSharpness there = TopologicalBasic::GetGlobalSharpness(next, body);
    return there.GetKind() == ZavTopSharpness::Sharp &&
           there.GetConvexity() * TopologicalBasic::GetGlobalSharpness(edge, body).GetConvexity() >= 0;
  };
  AppendOnce<ZavEdge>(chain, Reach<ZavEdge>(edges, [&](ZavEdge* edge, auto& append) {
                        for (const ZavVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
                          ZavListPtrZavEdge around;
                          body->GetEdgesAround(end, around);
                          // The body also returns the edge that the walk comes from, hence the
                          // first test. Limits are checked for next edges only, so a given edge
                          // that is a limit still starts a walk.
                          for (ZavEdge* next : around)
                            if (next != edge && !limits.Contains(next) &&
                                TopologicalBasic::CheckTangencyContinuity(edge, next, end) == 2 && runsOn(edge, next))
                              append(next);
                        }
                      }));
}
