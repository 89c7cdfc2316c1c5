#pragma once
#include <string>

#include "ZavPersistentExtTopOperator.h"
#include "ZavTopOperator.h"

// Front of the operators that can run inside the infrastructure of a larger edit.
class ZavPersistentOperator : public ZavTopOperator {
 public:
  ZavPersistentOperator(ZavGeoFactory* factory, const ZavTopData& data,
                        std::unique_ptr<ZavPersistentExtTopOperator> implementation);
  static ZavHoxVirtualMetaClass& StaticMetaClass();

  ZavPersistentExtTopOperator* GetPersistentOperatorImpl() const;
  // Who answers what is asked about the last run: another one where each run has its own.
  virtual ZavPersistentExtTopOperator* GetLastRun() const { return GetPersistentOperatorImpl(); }
  using ZavTopOperator::GetResult;
  ZavBody* GetResult() override;
  void DumpOutput(ZavHoxOutput& output) override;
  int CheckOutput(ZavHoxOutput& output) override;
  ZavPersistentBody* GetResultPersistentBody() const;
  virtual ZavPersistentOperator* GetAsPersistentOperator() { return this; }
  void EnableInterrupt(InterruptCheck check) override;
  void ReadInputBodies(ZavListPtrZavBody& toCopy, ZavListPtrZavBody& notToCopy) const override;
  int RunOperator() override;

  // --- Why a run did not give what was asked for ----------------------------------------------------------------
  const ZavError* GetLastError() const;                // null after a success
  std::string GetLastErrorText() const;                // for users; empty after a success
  const ZavListPtrZavCell& GetLastErrorCells() const;  // at fault: of the bodies that were given
  // What a successful run could not keep, and its cells, of the bodies that were given; none when all is well.
  const ZavError* GetLastWarning() const;
  std::string GetLastWarningText() const;
  const ZavListPtrZavCell& GetLastWarningCells() const;
  bool HasConsistentResult(const ZavError*& reason) const override;
  std::unique_ptr<ZavTopOpInError> GetWarning() const override;  // the last warning, with all diagnoses

 protected:
  // A run that refuses in one form, whatever caused it: it answers another number than 0, there is no result, and the
  // above tell why. Only within a larger edit errors pass.
  int RunOrRefuse();
};
