#pragma once
#include <vector>

#include "ZavBoneFollowerPersistentFaceStructure.h"
#include "ZavRiloRemoveRedoOperator.h"

class ZavRiloRedoSpecificRibbons;
class ZavfynAgentInputDataCarrier;

// Puts the features back on an edited body that a removal with the same number took off: those first that were built
// first, so that each finds what it ran over. What cannot come back stays off, and a warning names its edges.
class ZavRiloRedoFeature : public ZavRiloRemoveRedoOperator {
 public:
  // `initialBodies` are the bodies before the removal. The carrier stays the caller's and may be null.
  ZavRiloRedoFeature(const ZavTopData& data, ZavPersistentBody* body, ZavRiloInfra& infra,
                     const ZavListPtrZavPersistentBody& initialBodies, int numOperatorId,
                     ZavfynAgentInputDataCarrier* carrier);

  const ZavString* GetOperatorId() const override;
  int RunPersistentOperator() override;
  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

  ZavListPtrZavPersistentFace facesToKeep, selectedFaces;
  // False when a feature could not return that an edit must not lose: there is no result.
  bool IsOutputOk() const { return _OutputIsOk; }

 private:
  using Followers = ZavListPtrZavRiloContextualFeatureFollower;
  // Ribbons of one kind that came off the same body together.
  struct Pass {
    ZavPersistentBody* withRibbons;
    ZavBoneFollowerPersistentFaceStructure* structure;
    Followers followers;
    ZavListPtrZavPersistentCell lost;  // edges whose ribbons could not come back
  };
  using Passes = std::vector<Pass>;
  // What ribbons came off: the body before, and after.
  struct Removal {
    ZavPersistentBody *with, *without;
    bool operator==(const Removal&) const = default;
  };
  std::vector<Removal> GetRemovals() const;  // the first one first
  Passes GetPasses() const;
  ZavPersistentBody* RunFeatureStages(ZavPersistentBody* body);
  template <class Stage>
  ZavPersistentBody* RunFeatureStage(ZavBoneFollowerPersistentFaceStructure& structure, ZavPersistentBody* body,
                                     bool mustReturn);
  ZavPersistentBody* RunPasses(Passes& passes, ZavPersistentBody* body);
  ZavPersistentBody* RunPassesInOtherOrder(Passes& passes, ZavPersistentBody* body);
  void FindOrder(Passes& passes);
  std::unique_ptr<ZavRiloRedoSpecificRibbons> CreateStage(const Pass& pass, ZavPersistentBody* body) const;
  ZavPersistentBody* RunStage(Pass& pass, ZavPersistentBody* body);
  void WarnOfLost(const ZavListPtrZavPersistentCell& lost, ZavPersistentBody* result) const;
  bool PassesCheck(const ZavPersistentBody* result) const;

  ZavListPtrZavPersistentBody _InitialBodies;
  ZavfynAgentInputDataCarrier* _Carrier;
  bool _OutputIsOk = true;
};
