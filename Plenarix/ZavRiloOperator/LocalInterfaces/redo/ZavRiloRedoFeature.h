#pragma once
#include <optional>
#include <vector>

#include "RibbonOrder.h"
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
  // What ribbons came off: the body before, and after.
  struct Removal {
    ZavPersistentBody *with, *without;
    bool operator==(const Removal&) const = default;
  };
  std::vector<Removal> GetRemovals() const;  // the first one first
  RibbonPasses GetPasses() const;            // with those that were erased
  RibbonPasses GetPassesInOrder();
  RibbonOrder GetOrder();
  const ZavListPtrZavPersistentCell& GetLostAnyway();
  bool AreLostAnyway(const RibbonPasses& passes);  // some of what these have lost
  ZavPersistentBody* RunFeatureStages(ZavPersistentBody* body);
  template <class Stage>
  ZavPersistentBody* RunFeatureStage(ZavBoneFollowerPersistentFaceStructure& structure, ZavPersistentBody* body,
                                     bool mustReturn);
  // With the values that the edit wants, or as they were.
  ZavPersistentBody* RunPasses(RibbonPasses& passes, ZavPersistentBody* body, bool asTheyWere = false);
  ZavPersistentBody* RunPassesInOtherOrder(RibbonPasses& passes, ZavPersistentBody* body);
  ZavPersistentBody* RunPassesInRightOrder(RibbonPasses& passes, ZavPersistentBody* body);
  void RemoveErased(RibbonPasses& passes) const;
  std::unique_ptr<ZavRiloRedoSpecificRibbons> CreateStage(const RibbonPass& pass, ZavPersistentBody* body) const;
  ZavPersistentBody* RunStage(RibbonPass& pass, ZavPersistentBody* body, bool asTheyWere);
  void WarnOfLost(const ZavListPtrZavPersistentCell& lost, ZavPersistentBody* result) const;
  bool PassesCheck(const ZavPersistentBody* result) const;

  ZavListPtrZavPersistentBody _InitialBodies;
  ZavfynAgentInputDataCarrier* _Carrier;
  bool _OutputIsOk = true;
  std::optional<ZavListPtrZavPersistentCell> _LostAnyway;  // once somebody has asked
  bool _HasNoRightOrder = false;                           // as the search for it showed
};
