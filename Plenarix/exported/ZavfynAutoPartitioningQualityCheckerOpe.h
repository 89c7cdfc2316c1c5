#pragma once
#include "ZavfynAnalysisOpe.h"
#include "ZavfynAutoPartitioningQualityStatus.h"

class ZavfynAutoPartitioningQualityCheckerImpl;

// Measures what makes a body hard to mesh: sharp angles and short edges, of all its faces or of some and what touches
// them.
//
//   auto checker = ZavCreatefynAutoPartitioningQualityCheckerOpe(&factory, topData, *body);
//   checker->Run();
//   checker->GetResultQualityStatus()->GetMinEdgeSize(length, edges);
class ZavfynAutoPartitioningQualityCheckerOpe : public ZavfynAnalysisFront<ZavfynAutoPartitioningQualityCheckerImpl> {
 public:
  using ZavfynAnalysisFront::ZavfynAnalysisFront;
  ZAV_META_CLASS(ZavfynAutoPartitioningQualityCheckerOpe, ZavTopOperator)
  static const ZavString& GetDefaultOperatorId();

  void SetFaces(const ZavListPtrZavFace& faces);  // default: all of the body

  std::unique_ptr<ZavfynAutoPartitioningQualityStatus> GetResultQualityStatus() const;  // a copy; null before a run
};

std::unique_ptr<ZavfynAutoPartitioningQualityCheckerOpe> ZavCreatefynAutoPartitioningQualityCheckerOpe(
    ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body, const ZavListPtrZavFace& faces = {});
std::unique_ptr<ZavfynAutoPartitioningQualityCheckerOpe> ZavLoadfynAutoPartitioningQualityChecker(
    ZavMathStream& stream);
