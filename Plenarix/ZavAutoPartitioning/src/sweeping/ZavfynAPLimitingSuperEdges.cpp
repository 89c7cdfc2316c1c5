/*
 * Groups the super edges that bound and cross one ribbon side, with figures measured on them, and
 * answers queries by asking one super edge after another. The measuring is left to
 * ZavfynAPSuperEdge. Exchange runs the same steps in both directions, so their order is the layout
 * of the record.
 */
#include "ZavfynAPLimitingSuperEdges.h"

#include "ZavGeoFactory.h"
#include "ZavOperatorRecord.h"
#include "ZavfynSweepableElementSide.h"

void ZavfynAPLimitingSuperEdges::SetRibbonSide(const ZavfynSweepableElementSide* side) {
  ribbonSide = side ? side->GetFaces() : ZavListPtrZavFace();
}

double ZavfynAPLimitingSuperEdges::GetLength(const std::vector<ZavfynAPSuperEdge>& superEdges) {
  double length = 0;
  for (const ZavfynAPSuperEdge& superEdge : superEdges) length += superEdge.GetLength();
  return length;
}

ZavListPtrZavEdge ZavfynAPLimitingSuperEdges::GetLimitingEdgesAtVertex(const ZavVertex* vertex) const {
  ZavListPtrZavEdge edges;
  // Crossing super edges are left out: only the two limiting groups count here.
  for (const auto* superEdges : {&first, &second})
    for (const ZavfynAPSuperEdge& superEdge : *superEdges)
      if (ZavEdge* edge = superEdge.GetExtremityEdge(vertex)) edges.Append(edge);
  return edges;
}

ZavListPtrZavVertex ZavfynAPLimitingSuperEdges::GetCrossingExtremities() const {
  ZavListPtrZavVertex vertices;
  for (const ZavfynAPSuperEdge& superEdge : crossing) vertices.Append(superEdge.GetExtremities());
  return vertices;
}

void ZavfynAPLimitingSuperEdges::Exchange(ZavOperatorRecord& record) {
  for (auto* superEdges : {&first, &second, &crossing}) record.Items(*superEdges, "");
  // The flag goes ahead of the faces, so that a reader knows whether a side follows.
  bool hasSide = !ribbonSide.IsEmpty();
  record.Flag(hasSide, "");
  if (hasSide) ZavfynSweepableElementSide::Exchange(record, ribbonSide);
  for (double* number : {&limitingRatio, &crossingRatio, &maxAngleDivergence, &grade}) record.Double(*number, "");
}
