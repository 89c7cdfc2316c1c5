/*
 * Treats a chain of connected edges as one long edge with a length, ends and inner vertices. These
 * are worked out from the edge list at each call, so nothing has to be kept in step with it. Only
 * splitting a closed chain needs memory, because one vertex is not enough to cut a loop in two.
 */
#include "ZavfynAPSuperEdge.h"

#include "ZavGeoFactory.h"
#include "ZavJexTopoUtilities.h"
#include "ZavOperatorRecord.h"

using Utilities = ZavRiloShapeUtilities;

ZavListPtrZavVertex ZavfynAPSuperEdge::GetExtremities() const {
  ZavListPtrZavVertex ends;
  Utilities::GetExtremities(_Edges, ends);
  return ends;
}

ZavEdge* ZavfynAPSuperEdge::GetExtremityEdge(const ZavVertex* vertex) const {
  ZavListPtrZavVertex ends;
  ZavListPtrZavEdge endEdges;
  Utilities::GetExtremities(_Edges, ends, &endEdges);
  // Locate counts from 1, so 0 stands for both a null vertex and one that is no end.
  const int at = vertex ? ends.Locate(vertex) : 0;
  return at ? endEdges[at] : nullptr;
}

ZavListPtrZavVertex ZavfynAPSuperEdge::GetInnerVertices() const {
  ZavListPtrZavVertex vertices;
  Utilities::GetVerticesFromEdges(_Edges, vertices);
  return vertices.Difference(GetExtremities());
}

double ZavfynAPSuperEdge::GetLength() const {
  double length = 0;
  for (const ZavEdge* edge : _Edges) length += edge->GetLength();
  return length;
}

bool ZavfynAPSuperEdge::IsContainedIn(const ZavEdgeHashTable& edges) const {
  // An empty chain counts as contained in any table.
  return std::all_of(_Edges.begin(), _Edges.end(), [&](const ZavEdge* edge) { return edges.Contains(edge); });
}

bool ZavfynAPSuperEdge::SplitAtVertex(ZavVertex* vertex, ZavfynAPSuperEdge& first, ZavfynAPSuperEdge& second) {
  const ZavListPtrZavVertex ends = GetExtremities();
  const auto touches = [](const ZavEdge* edge, const ZavVertex* at) {
    return at == edge->GetStartVertex() || at == edge->GetEndVertex();
  };
  const auto start = std::find_if(_Edges.begin(), _Edges.end(), [&](auto* edge) { return touches(edge, vertex); });
  // No ends means a closed chain, two an open one; other counts are refused, as is a vertex off
  // the chain or at its end.
  if (start == _Edges.end() || ends.Contains(vertex) || (!ends.IsEmpty() && ends.Size() != 2)) return false;
  ZavListPtrZavVertex places{vertex};
  if (ends.IsEmpty()) {
    // The first vertex on a loop is only remembered and gives false; the call with a second one
    // splits.
    _SplitVertices.AppendIfAbsent(vertex);
    places = _SplitVertices;
    if (places.Size() != 2) return false;
  }

  ZavListPtrZavEdge ordered, parts[2];
  if (!ZavJexTopoUtilities::FastEdgeOrdering(_Edges, *start, ordered)) return false;
  int part = 0;
  const ZavVertex* behind = nullptr;  // where the walk left the edge before
  for (int i = 1; i <= ordered.Size(); ++i) {
    const ZavEdge* edge = ordered[i];
    parts[part].Append(ordered[i]);
    if (i == ordered.Size()) break;
    const ZavVertex *from = edge->GetStartVertex(), *to = edge->GetEndVertex();
    // An edge may be stored against the walk, so the far end is the one that the next edge shares
    // and the walk has not just left.
    if (!touches(ordered[i + 1], to) || to == behind) std::swap(from, to);
    // Loop A-B-C-D cut at A and C, walked as BC, CD, DA, AB: BC goes to part 0, CD and DA to part
    // 1, and AB to part 0 again.
    if (places.Contains(to)) part = 1 - part;
    behind = to;
  }
  if (parts[0].IsEmpty() || parts[1].IsEmpty()) return false;
  // The outputs are written only here, so a refused split leaves them as they were.
  first = ZavfynAPSuperEdge(parts[0]), second = ZavfynAPSuperEdge(parts[1]);
  return true;
}

std::string ZavfynAPSuperEdge::ToText() const {
  std::string text = " [ ";
  for (const ZavEdge* edge : _Edges) text += "E_" + std::to_string(edge->GetTag()) + " ";
  return text + "] ";
}

void ZavfynAPSuperEdge::Exchange(ZavOperatorRecord& record) {
  record.Objects(_Edges);
}
