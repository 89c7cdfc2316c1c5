/*
 * Takes off the features that depend on faces about to move, and puts them back once the caller
 * has changed the body. The first run leaves a bared body. The caller then hands in the body it
 * made, with the journal that leads there, and a further run does the redo. Both runs need the
 * same operator, since the bared body and the journal are kept in it.
 */
#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavHoxJournalList.h"
#include "ZavRiloShapeExtTopOperator.h"

class ZavOperatorRecord;

class ZavRiloShapeDRepDependencyUpdaterImpl : public ZavRiloShapeExtTopOperator {
 public:
  ZavRiloShapeDRepDependencyUpdaterImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                        ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& movingFaces);

  void AppendIntermediateBody(ZavBody* body, const ZavHoxJournalList* journal);
  void SetAllowRemovePattern(bool allow) { _AllowRemovePattern = allow; }

  struct Inputs {
    static constexpr short Newest = 2;
    ZavListPtrZavFace faces;
    bool allowRemovePattern = true;
    ZavBody* intermediate = nullptr;
    std::shared_ptr<const ZavHoxJournalList> journal;
    void Exchange(ZavOperatorRecord& record);
  };

  int RunPersistentOperator() override;
  // Null is not outdated; a body that has no live body is.
  bool IsOutdatedBody(const ZavBody* body) const override { return body && !body->GetLiveBody(); }
  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const override;
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 private:
  bool RunRemove();
  std::unique_ptr<ZavHoxJournalList> GetJournalFromBared() const;
  ZavPersistentBody* RunRedo();
  void SetResultWithJournal(ZavPersistentBody* result);
  // The journal may start at the input or at the bared body, and the redo has to know which.
  bool BeganOnBared() const;

  ZavPersistentBody* _Bared = nullptr;  // after the first run
  ZavBody* _Intermediate = nullptr;
  ZavHoxJournalList _Journal;  // from the input or the bared body to it
  bool _AllowRemovePattern = true;
};
