/*
 * Declares the combine step for a part and one tool on top of the general single-domain
 * combination. The option is fixed at construction, while keepUntouchedDomains stays open to
 * change on the finished object. Inputs holds the values that go into a record.
 */
#pragma once
#include "ZavClashSolverOption.h"
#include "ZavRiloShapeSingleCombineImpl.h"

// Combines a part with a tool. Where a volume of the part that the tool does not reach shares walls with others, it is
// left out and put back.
class ZavRiloShapeSingleBooleanImpl : public ZavRiloShapeSingleCombineImpl {
 public:
  ZavRiloShapeSingleBooleanImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                ZavSoftwareConfiguration* configuration, int option)
      : ZavRiloShapeSingleCombineImpl(factory, bodies, configuration), _Option(option) {}
  ZavRiloShapeSingleBooleanImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra, int option)
      : ZavRiloShapeSingleCombineImpl(factory, bodies, configuration, infra), _Option(option) {}
  // Gives code that holds a base pointer this class without a cast.
  ZavRiloShapeSingleBooleanImpl* IsSingleBooleanImpl() override { return this; }
  bool keepUntouchedDomains = false;

  // Has its own copy of keepUntouchedDomains, so setting the member of the operator does not
  // change this one, nor the reverse.
  struct Inputs {
    static constexpr short Newest = 2;
    int option = ZavClashSolver_Unknown;
    bool isFromReference = false, keepUntouchedDomains = false;
    void Exchange(ZavOperatorRecord& record) {
      record.Long(option, "ClashSolverOption");
      record.Flag(isFromReference, "FromReferenceEdition");
      // Guarded by version: where Since(2) is false, as for a record of version 1, the field is
      // skipped and keeps its default, false.
      if (record.Since(2)) record.Flag(keepUntouchedDomains, "KeepUntouchedDomains");
    }
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 protected:
  void CheckBeforeRun() override;
  int RunAllPassZavRiloShapeOperator() override;
  Expectation GetExpectation() const override;

 private:
  // The tool is known only by its position among the input bodies, so their order matters.
  ZavPersistentBody* GetTool() const { return GetInputPersistentBody(2); }
  ZavPersistentBody* Combine(ZavPersistentBody* part);
  ZavPersistentBody* CombineSkins(ZavPersistentBody* part);
  bool IsReached(ZavPersistentBody* piece) const;

  const int _Option;
};
