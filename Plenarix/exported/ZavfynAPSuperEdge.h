#pragma once
#include <string>

#include "ZavCell.h"
#include "ZavHashTable.h"

class ZavOperatorRecord;

// A chain of edges that counts as one curve: the border between two sides, or what lies between two corners of it.
class ZavfynAPSuperEdge {
 public:
  explicit ZavfynAPSuperEdge(const ZavListPtrZavEdge& edges = {}) : _Edges(edges) {}

  const ZavListPtrZavEdge& GetEdges() const { return _Edges; }
  ZavListPtrZavVertex GetExtremities() const;                // none when it is closed
  ZavEdge* GetExtremityEdge(const ZavVertex* vertex) const;  // the one that ends there; null elsewhere
  ZavListPtrZavVertex GetInnerVertices() const;
  double GetLength() const;
  bool IsContainedIn(const ZavEdgeHashTable& edges) const;

  // The two parts on both sides of an inner vertex. A closed chain needs two places: the first call only notes one, and
  // a third place is refused.
  bool SplitAtVertex(ZavVertex* vertex, ZavfynAPSuperEdge& first, ZavfynAPSuperEdge& second);

  std::string ToText() const;  // " [ E_12 E_15 ] "
  void Exchange(ZavOperatorRecord& record);

 private:
  ZavListPtrZavEdge _Edges;
  ZavListPtrZavVertex _SplitVertices;  // of a closed chain
};
