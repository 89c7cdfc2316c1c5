/*
 * Creates groups of cell manifolds on a body and removes existing ones. Callers fill both lists
 * before the run. Afterwards the outputs tell through a journal what became of the groups, so that
 * a holder of an old group can be led to the new one.
 */
#pragma once
#include <memory>

#include "ZavCellManifoldGroup.h"
#include "ZavHoxJournalList.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeModifyFaceImpl.h"

// Works on the whole body at once, without sons.
class ZavRiloShapeDRepGroupImpl : public ZavRiloShapeModifyFaceImpl {
 public:
  using ZavRiloShapeModifyFaceImpl::ZavRiloShapeModifyFaceImpl;

  struct Group {
    ZavListPtrZavCellManifold manifolds, contextual;
    std::vector<short> contextualFlags;
    SharedPtr<ZavManifoldAttribute> attribute;
    void Exchange(ZavOperatorRecord& record);
  };
  std::vector<Group> toCreate;
  ZavListPtrZavCellManifoldGroup toRemove;

  struct Inputs {
    static constexpr short Newest = 2;
    std::vector<Group> toCreate;
    ZavListPtrZavCellManifoldGroup toRemove;
    ZavRiloShapeInputs others;
    void Exchange(ZavOperatorRecord& record);
  };

  struct Outputs {
    static constexpr short Newest = 2;
    std::shared_ptr<const ZavHoxJournalList> groups;  // what became of them; null in old records
    void Exchange(ZavOperatorRecord& record);
  };
  // Shares the journal instead of copying it, so it lives on with whoever holds the outputs. Null
  // until a run has set it.
  Outputs GetOutputs() const { return {_GroupJournal}; }

  int RunPersistentOperator() override;
  // Only groups to remove count here: with two to create and three to remove this gives 3.
  int GetNbInput() const override { return toRemove.Size(); }
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;
  bool NeedPatternReplicator() const override { return true; }
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 private:
  void CreateSingleOperators() override {}

  std::shared_ptr<const ZavHoxJournalList> _GroupJournal;  // of the last run
};
