#pragma once
#include "ZavfynAnalysisOpe.h"
#include "ZavfynClashStatus.h"

class ZavRiloShapeComputeClashImpl;

// Compares one body of a system with what it was before an edit: whether a domain that the edit changed clashes with
// another one now, and what can be done about it. Domains that touch as they did before are no clash.
//
//   auto compute = ZavCreateRiloShapeComputeClashOpe(&factory, &data, before, after, system, journal);
//   if (compute->Run() == 0 && compute->GetClashStatus()->ClashDetected()) ...
class ZavRiloShapeComputeClashOpe : public ZavfynAnalysisFront<ZavRiloShapeComputeClashImpl> {
 public:
  using ZavfynAnalysisFront::ZavfynAnalysisFront;
  static const ZavString& GetDefaultOperatorId();

  const ZavfynBodyClashStatus* GetClashStatus() const;  // null before a run
  std::unique_ptr<ZavfynBodyClashStatus> TakeClashStatus();
};

// The system is the one that the status will be about. Without a previous body every domain counts as changed. The
// journal, which may be null, leads from the previous body to the current one.
std::unique_ptr<ZavRiloShapeComputeClashOpe> ZavCreateRiloShapeComputeClashOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* previous, ZavBody* current,
    std::shared_ptr<ZavRiloShapeBodySystem> system, const ZavHoxJournalList* journalBetweenBodies = nullptr);

std::unique_ptr<ZavRiloShapeComputeClashOpe> ZavLoadRiloShapeComputeClash(ZavMathStream& stream);
