#pragma once
#include <vector>

#include "ZavCell.h"

// Edges in walking order. The first edge of the set is walked in the given sense; an open chain begins at its free end,
// a closed one with that edge. A set that branches or has gaps is no chain and keeps its order.
class ZavEdgeChain {
 public:
  explicit ZavEdgeChain(const ZavListPtrZavEdge& edges, short senseOfFirst = 1);

  bool IsChain() const { return _IsChain; }
  const ZavListPtrZavEdge& GetEdges() const { return _Edges; }
  short GetOrientation(int i) const { return _Orientations[i - 1]; }  // 1 walked from start to end, -1 back; from 1
  ZavVertex* GetStart() const { return _Start; }                      // null for a closed chain
  ZavVertex* GetEnd() const { return _End; }

 private:
  bool Order(const ZavListPtrZavEdge& edges, short senseOfFirst);

  ZavListPtrZavEdge _Edges;
  std::vector<short> _Orientations;
  ZavVertex *_Start = nullptr, *_End = nullptr;
  bool _IsChain;
};
