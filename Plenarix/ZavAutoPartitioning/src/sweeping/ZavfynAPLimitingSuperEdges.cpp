#include "ZavfynAPLimitingSuperEdges.h"

#include "ModelRecord.h"

double ZavfynAPLimitingSuperEdges::GetLength(const std::vector<ZavfynAPSuperEdge>& superEdges) {
  double length = 0;
  for (const ZavfynAPSuperEdge& superEdge : superEdges) length += superEdge.GetLength();
  return length;
}

ZavListPtrZavEdge ZavfynAPLimitingSuperEdges::GetLimitingEdgesAtVertex(const ZavVertex* vertex) const {
  ZavListPtrZavEdge edges;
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

void ZavfynAPLimitingSuperEdges::Stream(ZavMathStream& stream) const {
  stream.WriteObjects(ribbonSide);
  for (const auto* superEdges : {&first, &second, &crossing}) ZavfynAPSuperEdge::StreamList(*superEdges, stream);
  for (const double number : {limitingRatio, crossingRatio, maxAngleDivergence, grade}) stream.WriteDouble(number);
}

void ZavfynAPLimitingSuperEdges::UnStream(ZavMathStream& stream, const ZavGeoFactory& factory) {
  ribbonSide = ReadCells<ZavFace>(stream, factory);
  for (auto* superEdges : {&first, &second, &crossing}) *superEdges = ZavfynAPSuperEdge::UnStreamList(stream, factory);
  for (double* number : {&limitingRatio, &crossingRatio, &maxAngleDivergence, &grade}) stream.ReadDouble(*number);
}
