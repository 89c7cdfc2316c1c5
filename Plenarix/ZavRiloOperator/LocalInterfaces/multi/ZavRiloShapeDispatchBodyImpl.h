/*
 * Puts the results named by a list of entries into a parallel list of body systems.
 * RunPersistentOperator is overridden as a whole, and its private steps work on a Pair, which ties
 * an entry to the system to change and to the state before. Absorption, the making of volumes and
 * the dispatch of domains are switches to set before the run.
 */
#pragma once
#include <optional>

#include "OwnedBodySystems.h"
#include "ZavRiloShapeExtVectorialOperator.h"
#include "ZavRiloShapeInputs.h"

// Brings results back into body systems, phase by phase. Systems of a single body get the result as it is.
class ZavRiloShapeDispatchBodyImpl : public ZavRiloShapeExtVectorialOperator {
 public:
  using Entries = ZavListPtrZavfynDispatchBodyInputData;
  using Systems = ZavListPtrZavRiloShapeBodySystem;
  struct Inputs {
    static constexpr short Newest = 3;
    Entries entries;
    OwnedBodySystems systems;
    bool absorption = false, preview = false, createVolumes = true;
    ZavRiloShapeInputs others;
    void Exchange(ZavOperatorRecord& record);
  };

  ZavRiloShapeDispatchBodyImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                               ZavSoftwareConfiguration* configuration, const Entries& entries, const Systems& systems,
                               bool absorption, bool preview);
  ~ZavRiloShapeDispatchBodyImpl() override;
  // Moves the inputs in, so that the systems read from a record live at least as long as this
  // object holds them.
  void OwnInputs(Inputs read) { _Read = std::move(read); }  // of a record
  void SetCreateVolumeMode(bool create) { _CreateVolumes = create; }
  void DisableDomainDispatch() { _DispatchDomains = false; }

  int RunPersistentOperator() override;
  bool IsLastRun() const override { return !GetPreviewMode(); }
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 private:
  // Holds references, so a Pair must not outlive the entry and the systems that it names. As
  // before is const, a step can compare with it but not put bodies into it.
  struct Pair {
    ZavfynDispatchBodyInputData& entry;
    ZavRiloShapeBodySystem& system;
    const ZavRiloShapeBodySystem& before;
  };
  void RunNoCopyAbsorption(Pair& pair);
  void RunLogicalAbsorption(Pair& pair);
  void RunSolveDimensionDecrease(Pair& pair);
  void InsertCurrentResultBodies(Pair& pair);
  void CreateVectorialResult(const std::vector<Pair>& pairs);

  Entries _Entries;
  Systems _Systems;
  // Copies to go back to, matched with _Systems by index: RestoreTo walks both lists with one
  // number, so they must keep the same order and length.
  OwnedBodySystems _InputSystems;
  bool _Absorption, _CreateVolumes = true, _DispatchDomains = true;
  std::optional<Inputs> _Read;
};
