#pragma once
#include "ZavListVal.h"
#include "ZavUnicodeString.h"
#include "ZavfynAPLimitingSuperEdges.h"

class ZavHoxOutput;

// How good the elements of a sweep will be. Grades go from 0 to 1, the best; ratios are shortest over longest, and
// infinite where nothing could be compared.
struct ZavfynAPSweepDirectionQualityData {
  std::vector<ZavfynAPLimitingSuperEdges> ribbonEntries;  // one for each wall
  double ribbonMinCrossingEdgesLengthRatio = 1;
  double ribbonMinLimitingEdgesLengthRatio = 1;
  double ribbonMaxDivergenceGrade = 1;  // corners of the walls against a right angle, and the worst one
  ZavVertex* ribbonMaxDivergenceVertex = nullptr;
  double startTargetMaxDivergenceGrade = 1;  // corners of start and target
  ZavVertex* startTargetMaxDivergenceVertex = nullptr;
  double qualityGrade = 1;
  ZavfynAPSuperEdge smallestConstraintSuperEdge;
  double smallestConstraintSuperEdgeLength = -1;  // not computed

  ZavListPtrZavEdge GetLimitingEdgesAtVertex(const ZavVertex* vertex) const;
  ZavListPtrZavVertex GetCrossingExtremityVertices() const;

  void Dump(ZavHoxOutput& output) const;
  void GetQualityReport(ZavListValZavUnicodeString& lines) const;
  void Exchange(ZavOperatorRecord& record);
};
