#pragma once
#include "ZavBody.h"
#include "ZavHoxJournalList.h"
#include "ZavRiloShapeExtTopOperator.h"

class ZavRiloShapeDRepDependencyUpdaterImpl : public ZavRiloShapeExtTopOperator {
 public:
  ZavRiloShapeDRepDependencyUpdaterImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                        ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& movingFaces);

  void AppendIntermediateBody(ZavBody* body, const ZavHoxJournalList* journal);
  void SetAllowRemovePattern(bool allow) { _AllowRemovePattern = allow; }

  int RunPersistentOperator() override;
  bool IsOutdatedBody(const ZavBody* body) const override { return body && !body->GetLiveBody(); }
  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const override;
  const ZavString* GetOperatorId() const override;
  void Dump(ZavHoxOutput& output) override;

 private:
  bool RunRemove();
  ZavPersistentBody* RunRedo();
  void SetResultWithJournal(ZavPersistentBody* result);

  ZavPersistentBody* _Bared = nullptr;  // after the first run
  ZavBody* _Intermediate = nullptr;
  ZavHoxJournalList _Journal;  // from the input or the bared body to it
  bool _AllowRemovePattern = true;
};
