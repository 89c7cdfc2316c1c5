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

  double GetRibbonMinCrossingEdgesLengthRatio() const { return ribbonMinCrossingEdgesLengthRatio; }
  double GetRibbonMinLimitingEdgesLengthRatio() const { return ribbonMinLimitingEdgesLengthRatio; }
  double GetRibbonMaxDivergenceGrade() const { return ribbonMaxDivergenceGrade; }
  double GetStartTargetMaxDivergenceGrade() const { return startTargetMaxDivergenceGrade; }
  double GetQualityGrade() const { return qualityGrade; }
  double GetSmallestConstraintSuperEdgeLength() const { return smallestConstraintSuperEdgeLength; }
  const ZavfynAPSuperEdge* GetSmallestConstraintSuperEdge() const {  // null when there is none
    return smallestConstraintSuperEdge.GetEdges().IsEmpty() ? nullptr : &smallestConstraintSuperEdge;
  }
  std::vector<ZavfynAPLimitingSuperEdges>& GetRibbonEntries() { return ribbonEntries; }
  void SetRibbonMinCrossingEdgesLengthRatio(double ratio) { ribbonMinCrossingEdgesLengthRatio = ratio; }
  void SetRibbonMinLimitingEdgesLengthRatio(double ratio) { ribbonMinLimitingEdgesLengthRatio = ratio; }
  void SetRibbonMaxDivergenceGrade(double grade) { ribbonMaxDivergenceGrade = grade; }
  void SetRibbonMaxDivergenceVertex(ZavVertex* vertex) { ribbonMaxDivergenceVertex = vertex; }
  void SetStartTargetMaxDivergenceGrade(double grade) { startTargetMaxDivergenceGrade = grade; }
  void SetStartTargetMaxDivergenceVertex(ZavVertex* vertex) { startTargetMaxDivergenceVertex = vertex; }
  void SetQualityGrade(double grade) { qualityGrade = grade; }
  void SetSmallestConstraintSuperEdgeLength(double length) { smallestConstraintSuperEdgeLength = length; }
  void SetSmallestConstraintSuperEdge(const ZavfynAPSuperEdge* superEdge) {  // null for none
    smallestConstraintSuperEdge = superEdge ? *superEdge : ZavfynAPSuperEdge();
  }
  // Each group of edges becomes one super-edge.
  using EdgeGroups = std::vector<ZavListPtrZavEdge>;
  void AddRibbonEntry(const ZavfynSweepableElementSide* side, const EdgeGroups& first, const EdgeGroups& second,
                      const EdgeGroups& crossing);

  ZavListPtrZavEdge GetLimitingEdgesAtVertex(const ZavVertex* vertex) const;
  ZavListPtrZavVertex GetCrossingExtremityVertices() const;

  void Dump(ZavHoxOutput& output) const;
  void GetQualityReport(ZavListValZavUnicodeString& lines) const;
  void Exchange(ZavOperatorRecord& record);
};
