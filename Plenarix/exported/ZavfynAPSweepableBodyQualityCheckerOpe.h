#pragma once
#include "ZavHashTable.h"
#include "ZavfynAPSweepableBody.h"
#include "ZavfynAnalysisOpe.h"

class ZavfynAPSweepableBodyQualityCheckerImpl;

// Grades every direction in which a volume can be swept, from 0 to 1: by the lengths of opposite edges, by how far
// corners are from a right angle, and 0 where a border shrinks to nothing.
//
//   auto checker = ZavCreatefynAPSweepableBodyQualityCheckerOpe(&factory, topData, *body, &sweepableBody);
//   checker->Run();
//   double best;
//   checker->GetOutputSweepableBody()->GetBestQualityGrade(best);
class ZavfynAPSweepableBodyQualityCheckerOpe : public ZavfynAnalysisFront<ZavfynAPSweepableBodyQualityCheckerImpl> {
 public:
  using ZavfynAnalysisFront::ZavfynAnalysisFront;
  ZAV_META_CLASS(ZavfynAPSweepableBodyQualityCheckerOpe, ZavTopOperator)
  static const ZavString& GetDefaultOperatorId();

  // Stays the caller's and as it is. Without it there is nothing to grade.
  void SetSweepableBody(const ZavfynAPSweepableBody* body);
  void SetToIgnoreEdgeHT(const ZavEdgeHashTable& edges);  // a short border made of these alone does no harm

  const ZavfynAPSweepableBody* GetOutputSweepableBody() const;  // null before a run
  std::unique_ptr<ZavfynAPSweepableBody> GetOutputSweepableBodyCopy() const;
};

std::unique_ptr<ZavfynAPSweepableBodyQualityCheckerOpe> ZavCreatefynAPSweepableBodyQualityCheckerOpe(
    ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body,
    const ZavfynAPSweepableBody* sweepableBody = nullptr);
std::unique_ptr<ZavfynAPSweepableBodyQualityCheckerOpe> ZavLoadfynAPSweepableBodyQualityChecker(ZavMathStream& stream);
