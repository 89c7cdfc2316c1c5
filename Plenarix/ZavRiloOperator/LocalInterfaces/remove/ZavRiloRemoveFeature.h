#pragma once
#include "ZavRemoveFeatureResultData.h"
#include "ZavRiloInterFeatureOrderOpe.h"
#include "ZavRiloRemoveSpecificFeature.h"
#include "ZavfynRemoveFeatureSettings.h"

class ZavRiloRemoveSpecificFeatureOpe;

// Takes the features off a body that selected faces belong to or carry, in passes:
//
//   selection      groups and ribbons that must go, and what stays although it is selected
//   every pass     the kind of feature that was built last; of the fillets, those that were built last
//                  its remover takes them off, the rest is followed to the new body
//
// When a pass cannot take its features off, it is tried again with the ribbons around them; then they stay, where the
// settings allow a removal in part, or the run fails and names them.
class ZavRiloRemoveFeature : public ZavRiloRemoveRedoOperator {
 public:
  // On a plain body that has a declarative representation; or on a body of a larger edit, by faces or by features.
  ZavRiloRemoveFeature(ZavGeoFactory* factory, ZavBody* body, const ZavListPtrZavFace& faces,
                       ZavSoftwareConfiguration* configuration, const ZavfynRemoveFeatureSettings& settings);
  ZavRiloRemoveFeature(const ZavTopData& data, ZavPersistentBody* body, const ZavListPtrZavPersistentFace& faces,
                       ZavRiloInfra& infra, const ZavfynRemoveFeatureSettings& settings);
  ZavRiloRemoveFeature(const ZavTopData& data, ZavPersistentBody* body, const ZavListPtrZavManifold& features,
                       ZavRiloInfra& infra, const ZavfynRemoveFeatureSettings& settings);
  ~ZavRiloRemoveFeature() override;

  int RunPersistentOperator() override;

  // --- Options --------------------------------------------------------------------------------------------------
  ZavfynRemoveFeatureSettings settings;
  ZavListPtrZavDeclarativeManifold sensitiveManifolds;  // go too when the others cannot go without them
  ZavListPtrZavPersistentBody
      limitingBodies;                 // what closes the gaps of fillets may come from them; removers add theirs
  bool filletStoppedOnJoint = false;  // at a corner that had to stay: a redo does not run beyond it
  ZavRemoveFeatureResultData* resultData = nullptr;  // the caller's; filled by a run that succeeds

  // --- After the run --------------------------------------------------------------------------------------------
  ZavRiloFeatureFollowers TakeContextualFeatureFollowers() { return std::move(_Followers); }
  const ZavRiloFeatureFollowers& GetContextualFeatureFollowers() const { return _Followers; }
  const ZavListPtrZavFace& GetListOfPropagatedFacesToRemove() const { return _RemovedFaces; }
  // Some followers are of patterns and offsets that stayed: the edit changes them where they are.
  bool GetEditNoRemoveRedoPattern() const { return _EditNoRemoveRedoPattern; }

  // --- Records and dumps ----------------------------------------------------------------------------------------
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 private:
  using Features = ZavListPtrZavDeclarativeManifold;

  void KeepSelection(const ZavListPtrZavFace& faces);
  int GetDRepApplication() const;  // -1 without behaviour
  bool IsInterruptedAt(int checkpoint) const;

  // Selection.
  void CollectGroupsToRemove(ZavListPtrZavManifold& groups) const;
  ZavCellManifoldGroup* GetGroupOfCellManifold(ZavCellManifold* manifold) const;
  HRESULT ComputeOffsetFollowers();
  void CreateEditedPatternFollowers(ZavListPtrZavManifold& groups);
  void ComputeManifoldsToRemove(Features& features);
  void RunRibbonPropagation(Features& toRemove, Features& heavy);
  void GetFeaturesAcrossWall(const ZavDeclarativeManifold& feature, double maxThickness, Features& features) const;
  void AddChamfersAcrossThinWalls(Features& features) const;
  void AddFilletsAcrossThinWalls(Features& features) const;
  void KeepThoseThatStopMidway(Features& toRemove) const;
  void GetRibbonsRestingOnDrafts(const Features& drafts, Features& ribbons, Features& heavy);
  void ForceManifoldTypes(Features& features);
  void FilterManifoldsBySimulatingGroups(const ZavListPtrZavManifold& groups, Features& features);
  bool HasActivatedParameterOnSelection() const;

  // Passes.
  bool RunPasses(ZavListPtrZavManifold remaining, ZavPersistentBody*& result);
  ZavRiloFeatureKind ChooseBuiltLast(const ZavListPtrZavManifold& remaining, ZavListPtrZavManifold& pass) const;
  ZavRiloFeatureKind ChooseNextPass(const ZavListPtrZavManifold& remaining, ZavListPtrZavManifold& pass) const;
  void LetHeavyOnesWait(ZavListPtrZavManifold& pass) const;
  bool RemovePass(ZavRiloFeatureKind kind, const ZavListPtrZavManifold& pass, ZavPersistentBody* body,
                  ZavPersistentBody*& result);
  std::unique_ptr<ZavRiloRemoveSpecificFeatureOpe> CreateSpecificRemover(ZavRiloFeatureKind kind,
                                                                         const ZavListPtrZavManifold& pass,
                                                                         ZavPersistentBody* body,
                                                                         ZavHoxJournalList& journal) const;
  bool RunSpecificRemover(ZavRiloRemoveSpecificFeatureOpe& remover, int checkpoint, ZavPersistentBody*& result);
  bool ExtendRemainingAfterFailedPass(ZavListPtrZavManifold& remaining, const ZavListPtrZavManifold& pass,
                                      const ZavListPtrZavManifold& postponed, ZavPersistentBody* body);
  void FollowDataToNewBody(ZavPersistentBody* from, ZavPersistentBody* to);
  void UpdateParameterSecondaryDMs(ZavPersistentBody* from, ZavPersistentBody* to);
  void ForgetSecondaryDMs();
  void ReportProgress(int left) const;  // features
  void SetErrorsOnUnremovedManifolds(const ZavListPtrZavManifold& pass, ZavPersistentBody* body) const;

  // As the configuration has it.
  bool IsSequentialRemoval() const;
  bool IsSequentialRemovalByDRep() const;  // features go for good from a body that is being simplified
  bool RemovesInOnePass() const;
  bool RunSinglePassRemoval(ZavListPtrZavManifold remaining, ZavPersistentBody*& result);
  bool PropagatesAsBefore() const;
  void ComputeManifoldsToRemoveByPropagation(Features& toRemove, Features& heavy) const;
  bool PeelsFilletsAsBefore() const;
  bool DoSequentialRemoval(const Features& fillets, ZavPersistentBody* body, ZavPersistentBody*& result);

  // Fillets, one set after the other.
  bool DoSequentialRemoval_V2(const Features& fillets, ZavPersistentBody* body, ZavPersistentBody*& result);
  bool PeelFillets(Features& fillets, const ZavPersistentBody* first, ZavPersistentBody*& current);
  Features NextSetOfFilletDMToRemove(const Features& fillets, ZavBody* body, bool& boss) const;
  bool RunFilletRemovalPass(ZavPersistentBody* body, const Features& fillets, ZavPersistentBody*& result,
                            Features& failed);
  static Features GetHangingTogether(const ZavLiveBody& live, const Features& features, const Features& others);
  void MoveOn(ZavPersistentBody*& current, ZavPersistentBody* next, const ZavPersistentBody* first);
  void SetAside(const Features& unremovable, const ZavLiveBody& live, Features& remaining) const;

  // For whoever listens to the traces.
  void DumpBeforeRun() const;
  void DumpPass(const ZavPersistentBody* body, const ZavListPtrZavManifold& remaining,
                const ZavListPtrZavManifold& pass) const;
  void DumpFilletPass(const ZavPersistentBody* body, const ZavPersistentBody* result, const Features& remaining,
                      const Features& pass, const Features& failed) const;
  void DumpFilletPassFailures(const Features& failed, const Features& failedWith, const Features& remaining) const;
  void DumpStatus(bool succeeded, const ZavPersistentBody* result) const;
  void DumpInput(ZavHoxOutput& output) const;
  void DumpFollowers(ZavHoxOutput& output) const;
  ZavListPtrZavBody GetLimitingBodies() const;

  ZavListPtrZavPersistentFace _PersistentFaces;
  ZavListPtrZavFace _SelectedFaces;  // of the input body
  Features _AskedFeatures;           // by name: these go whatever they are
  ZavListPtrZavCellManifoldGroup _AskedGroups;
  ZavRiloFeatureFollowers _Followers;
  ZavManifoldForceTypes _ForceTypes;
  Features _HeavyManifolds;  // come off alone, after the others
  ZavListPtrZavFace _RemovedFaces;
  std::unique_ptr<ZavRemoveFeatureResultData> _OwnResultData;
  bool _EditNoRemoveRedoPattern = false;
  int _NbManifoldPasses = 0, _NbFilletPasses = 0, _NbToRemove = 0;
  int _NbWaiting = 0;  // for the current pass
  // What stood for edited features before the run.
  std::vector<std::pair<const ZavDeclarativeManifold*, ZavDeclarativeManifold*>> _SecondaryDMs;
};
