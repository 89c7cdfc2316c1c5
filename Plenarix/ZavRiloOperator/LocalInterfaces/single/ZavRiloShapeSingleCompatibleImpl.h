#pragma once
#include "ZavRiloShapeSingleCombineImpl.h"

// Cuts bodies by each other and keeps all pieces in one body.
class ZavRiloShapeSingleCompatibleImpl : public ZavRiloShapeSingleCombineImpl {
 public:
  using ZavRiloShapeSingleCombineImpl::ZavRiloShapeSingleCombineImpl;
  ZavRiloShapeSingleCompatibleImpl* CastToLiveSingleCompatibleImpl() override { return this; }
  void KeepAll() { _KeepsAll = true; }  // also what lies outside the volumes. Default: only volumes where there are any

  struct Inputs {
    static constexpr short Newest = 1;
    bool isFromReference = false;
    void Exchange(ZavOperatorRecord& record) { record.Flag(isFromReference, "FromReferenceEdition"); }
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 protected:
  void CheckBeforeRemoveFeature() override;
  int RunAllPassZavRiloShapeOperator() override;

 private:
  void RefuseCutWalls(const ZavHoxJournalList& journal) const;

  bool _KeepsAll = false;
};
