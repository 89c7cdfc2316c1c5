#pragma once
#include <vector>

#include "OwnedBodySystems.h"
#include "SharedPtr.h"
#include "ZavHoxReplay.h"
#include "ZavHoxVirtualItf.h"
#include "ZavRiloShapeExtVectorialOperator.h"
#include "ZavRiloShapeInputs.h"

// Runs operators one after the other, follows the bodies through all of them, and dispatches the last results.
class ZavRiloShapeRunnerImpl : public ZavRiloShapeExtVectorialOperator {
 public:
  using Operators = ZavListPtr<ZavRiloShapeOperator>;
  using Systems = ZavListPtrZavRiloShapeBodySystem;
  struct Inputs {
    static constexpr short Newest = 1;
    bool isPreview = false;  // of which nothing else is recorded
    bool absorption = false, checkIfTouchedPattern = false, variationalMode = false;
    std::vector<ZavMathStream> operators;  // a record of each
    OwnedBodySystems systems;
    ZavRiloShapeInputs others;
    void Exchange(ZavOperatorRecord& record);
  };

  ZavRiloShapeRunnerImpl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, const Operators& operators,
                         const Systems& systems, bool absorption, bool preview);
  ~ZavRiloShapeRunnerImpl() override;

  void SetAllBodySystemsInSession(const Systems& systems) {
    _Session = systems;
    _InputSession = OwnedBodySystems(systems);
  }
  void SetCheckIfTouchedPattern(bool check) { _CheckIfTouchedPattern = check; }
  void SetVariationalMode() { _VariationalMode = true; }
  // Of a record: they go with this operator.
  void Own(std::vector<std::unique_ptr<ZavHoxReplay>> operators, const OwnedBodySystems& systems);
  void Own(std::unique_ptr<ZavRiloShapeOperator> op) { _OfProgram.push_back(std::move(op)); }
  void Hold(ZavHoxVirtualItf* op) { _Held.emplace_back(op); }  // as long as this operator
  const Operators& GetOperators() const { return _Operators; }
  static SharedPtr<ZavExtHoxReplay> CreateSession(ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration);

  int RunPersistentOperator() override;
  bool IsLastRun() const override { return !GetPreviewMode(); }
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 private:
  // Bodies of one system that the operators have made something of so far.
  struct Edit {
    ZavRiloShapeBodySystem* system;
    ZavListPtrZavPersistentBody copied, notCopied;  // what it began with: to be replaced, and only used
    ZavPersistentBody* newest;
    std::unique_ptr<ZavHoxJournalList> journal;  // from the beginning to the newest body
  };
  void CheckInputData() const;
  int RunTheOperators();
  int RunTheVariationalOperator();
  int RunOneOperator(ZavRiloShapeOperator& given, int index);
  void TellSession(ZavRiloShapeOperator& op) const;
  std::unique_ptr<ZavHoxReplay> RepeatOnImages(ZavRiloShapeOperator& given) const;
  void Prepare(ZavRiloShapeOperator& op) const;
  int RunStoppable(ZavRiloShapeOperator& op) const;
  bool IsChanged(const ZavBody* body) const;
  ZavBody* GetBodyOfSystems(ZavBody* body) const;
  void FindImages(ZavGeometry& object, ZavListPtrZavGeometry& images) const;
  void FindCellImages(ZavCell& cell, ZavListPtrZavCell& images) const;
  ZavListPtrZavBody GetBodiesInSessionNow() const;

  void CollectResults(ZavRiloShapeOperator& op, int index);
  void CollectResult(ZavRiloShapeOperator& op, int index, const ZavListPtrZavBody& inputs, ZavBody* result);
  ZavRiloShapeBodySystem* FindBodySystem(int index, const ZavListPtrZavBody& bodies) const;
  void RunDispatchBody();
  void ForgetIntermediateResults();

  std::vector<SharedPtr<ZavHoxVirtualItf>> _Held;  // goes last
  std::vector<std::unique_ptr<ZavRiloShapeOperator>> _OfProgram;
  Operators _Operators;
  Systems _Systems, _Session;
  OwnedBodySystems _InputSystems, _InputSession;  // as they were given: runs change the originals
  bool _Absorption, _CheckIfTouchedPattern = false, _VariationalMode = false;
  std::vector<Edit> _Edits;
  ZavListPtrZavBody _Gone;  // of which nothing is left
  std::vector<std::unique_ptr<ZavHoxReplay>> _Repeated, _Owned;
  OwnedBodySystems _OwnedSystems;
};
