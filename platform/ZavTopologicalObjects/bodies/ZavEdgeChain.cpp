/*
 * Puts a set of edges into walking order, with 1 or -1 for the sense in which each is passed.
 * Order does the work; when it fails, the constructor restores the given order with all senses 1
 * and no ends.
 */
#include "ZavEdgeChain.h"

#include <unordered_map>

// Order fills the other members while _IsChain is being initialised, so they must be declared
// before it.
ZavEdgeChain::ZavEdgeChain(const ZavListPtrZavEdge& edges, short senseOfFirst) : _IsChain(Order(edges, senseOfFirst)) {
  if (_IsChain) return;
  _Edges = edges;
  _Orientations.assign(edges.Size(), 1);
  _Start = _End = nullptr;
}

bool ZavEdgeChain::Order(const ZavListPtrZavEdge& edges, short senseOfFirst) {
  if (edges.IsEmpty()) return false;
  std::unordered_map<const ZavVertex*, ZavListPtrZavEdge> around;
  for (ZavEdge* edge : edges)
    for (const ZavVertex* vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      around[vertex].Append(edge);
      // A third edge at a vertex means a branch.
      if (around[vertex].Size() > 2) return false;
    }
  const auto otherEnd = [](const ZavEdge* edge, const ZavVertex* from) {
    return from == edge->GetStartVertex() ? edge->GetEndVertex() : edge->GetStartVertex();
  };
  const auto across = [&](const ZavVertex* vertex, const ZavEdge* from) -> ZavEdge* {
    for (ZavEdge* edge : around[vertex])
      if (edge != from) return edge;
    return nullptr;
  };
  ZavEdge* first = edges[1];
  ZavVertex* const startOfFirst = senseOfFirst == -1 ? first->GetEndVertex() : first->GetStartVertex();
  ZavVertex* start = startOfFirst;
  ZavEdge* before = nullptr;
  // Walks back to the free end: from b-c, c-d, a-b it goes from b-c to a-b and starts at a.
  while ((before = across(start, first)) && before != edges[1]) {
    first = before;
    start = otherEnd(before, start);
  }
  if (before) first = edges[1], start = startOfFirst;  // round
  _Start = _End = start;
  for (ZavEdge* edge = first; edge; edge = across(_End, edge)) {
    if (edge == first && !_Edges.IsEmpty()) break;  // round
    _Edges.Append(edge);
    _Orientations.push_back(_End == edge->GetStartVertex() ? 1 : -1);
    _End = otherEnd(edge, _End);
  }
  // Edges left over lie beyond a gap.
  if (_Edges.Size() < edges.Size()) return _Edges.RemoveAll(), _Orientations.clear(), false;
  if (_Start == _End) _Start = _End = nullptr;
  return true;
}
