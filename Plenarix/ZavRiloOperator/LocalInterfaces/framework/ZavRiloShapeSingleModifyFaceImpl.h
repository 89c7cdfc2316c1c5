#pragma once
#include <optional>

#include "EditWays.h"
#include "Expectation.h"
#include "PatternEditing.h"
#include "RunInterruption.h"
#include "ZavDeclarativeManifoldAgent.h"
#include "ZavManifold.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavfynRemoveFeatureSettings.h"

class ZavCellManifoldPatternNavigator;
class ZavfynLocalBuildServices;
class ZavfynSingleModifyFaceContext;

// Which part of the body a run works on.
enum ZavfynLocalBuildStatus : int {
  ZavfynLocalBuildStatus_Global = 0,
  ZavfynLocalBuildStatus_Local = 1,       // a zone around the edited faces
  ZavfynLocalBuildStatus_Undeclared = 2,  // a zone is at hand; at level 18 it waits until it is declared
};

// Implementation base of every live operator that edits one domain. A run tries the ways in which the edit can be
// carried out (`EditWays`) until one gives a result that lacks nothing (`EditChoice`, `EditJudge`). Most ways take off
// the features that stand in the way, let the derived operator do its own modification of the bared body, and put the
// features back:
//
//   first pass     EditWays::PrepareEdit                    RunFirstPassSpecificPart (derived)
//   every pass     RunAllPassZavRiloShapeOperator (derived)  -> SetResultBeforeRedoFeature
//                  EditWays::ReturnFeatures
//
// A derived operator provides the two functions marked pure and replaces the hooks that concern it; all hooks do
// nothing unless said otherwise.
class ZavRiloShapeSingleModifyFaceImpl : public ZavRiloShapeExtTopOperator {
 public:
  // On plain bodies, in an infrastructure of its own; or on bodies of a larger edit. The selection is given afterwards.
  ZavRiloShapeSingleModifyFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                   ZavSoftwareConfiguration* configuration);
  ZavRiloShapeSingleModifyFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                   ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);
  ~ZavRiloShapeSingleModifyFaceImpl() override;
  ZavRiloShapeSingleModifyFaceImpl* CastToZavRiloShapeSingleModifyFaceImpl() override { return this; }

  // --- Options --------------------------------------------------------------------------------------------------
  // Off: the body is edited with its features as they stand. Default: on.
  void SetAllowRemoveRedoFeature(bool allow) { _AllowRemoveRedoFeature = allow; }
  ZavfynRemoveFeatureSettings& GetRemoveFeatureSettings() { return _RemoveFeatureSettings; }
  void SetKeepAllSelectedFeatures(bool keep) { _RemoveFeatureSettings.SetKeepAllSelectedFeatures(keep); }
  void SetAllowFilletChamferRemoveRedo(bool allow) { _RemoveFeatureSettings.SetAllowFilletChamferRemoveRedo(allow); }
  void SetAllowPatternRemoveRedo(bool allow) { _RemoveFeatureSettings.SetAllowPatternRemoveRedo(allow); }
  void AppendIgnoredManifoldsToRFSettings(const ZavListPtrZavManifold& manifolds) {
    _RemoveFeatureSettings.AppendIgnoredManifoldsToRemove(manifolds);
  }
  // The selected faces take their smooth neighbours along. Default: off.
  void SetTangencyPropagationOnInputFaces(bool propagate) { _TangencyPropagationOnInputFaces = propagate; }
  // Fillets between selected faces are left to the removal instead of being edited. Default: off.
  void SetRemoveRedoInternalRibbonOfUserSelection(bool remove) { _RemoveRedoInternalRibbonOfUserSelection = remove; }
  // New skins take the place of whole faces, instead of bending these. Default: off.
  void SetForceReplaceFaceForSewing(bool force) { _ForceReplaceFaceForSewing = force; }
  // Joins the agents that describe the edited body, in place of one with the same priority.
  void SetOptionalDMAgent(std::unique_ptr<ZavDeclarativeManifoldAgent> agent);
  // -1 leaves the references of patterns alone in the next run.
  void SetDealWithPatternReference(int mode) { _Patterns.SetDealWithPatternReference(mode); }
  // The operator repeats the edit of another one, which has dealt with patterns already.
  void SetInADuplicatedOperator(bool duplicated) { _InADuplicatedOperator = duplicated; }

  // --- Run ------------------------------------------------------------------------------------------------------
  int RunPersistentOperator() override;
  int RunFirstPassBeforeRegularRun() { return _Ways.PrepareEdit(); }
  int GetNumOfIterationInThisRun() const { return _Ways.Now().iterations; }
  // The edit cannot work unless the features of these faces go too: the run starts over with them.
  void SetPersistentFacesForNextRemoveFeature(const ZavListPtrZavPersistentFace& faces) {
    _Ways.AskForFurtherRemoval(faces);
  }

  // --- Bodies on the way ----------------------------------------------------------------------------------------
  // Null before the removal, as its journal is.
  ZavPersistentBody* GetInputPersistentBodyAfterRemove() const { return _Ways.Now().bared; }
  void SetInputPersistentBodyAfterRemove(ZavPersistentBody* body, const ZavHoxJournalList* journal) {
    _Ways.SetBaredBody(body, journal);
  }
  ZavPersistentBody* GetResultBeforeRedoFeature() const { return _Ways.Now().edited; }
  void SetResultBeforeRedoFeature(ZavPersistentBody* body) { _Ways.Now().edited = body; }
  ZavPersistentBody* GetResultAfterRedoFeature() const { return _Ways.Now().complete; }
  const ZavHoxJournalList* GetRemoveFeatureLiveJournal() const { return _Ways.Now().removal.get(); }
  const ZavListPtrZavPersistentFace& GetPersistentFacesToModify() const { return _PersistentFacesToModify; }
  ZavListPtrZavPersistentFace GetPersistentFacesMeant();  // also those that change without having been selected
  virtual ZavListPtrZavFace GetFacesTakenAway() const { return {}; }  // of the input, on purpose, in this run
  const ZavListPtrZavPersistentEdge& GetPersistentEdgesToModify() const { return _PersistentEdgesToModify; }
  const ZavListPtrZavPersistentVertex& GetPersistentVerticesToModify() const { return _PersistentVerticesToModify; }

  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const override;
  void CleanResultForMultiRun() override;
  void FillInInputFaceListWithTangency(ZavListPtrZavFace& faces, std::vector<ZavListPtrZavFace>* groups) override;

  // --- Local build: editing a zone of the body instead of all of it ---------------------------------------------
  ZavfynLocalBuildStatus GetLocalBuild() const { return _LocalBuild; }
  void SetLocalBuild(ZavfynLocalBuildStatus status) { _LocalBuild = status; }
  bool IsLocalBuild() const { return _LocalBuild != ZavfynLocalBuildStatus_Global; }
  bool IsActivatedLocalBuild() const { return _LocalBuild == ZavfynLocalBuildStatus_Local; }
  // The next runs edit a zone: these faces, or the one at hand. They fall back on the whole body where that fails.
  void DeclareRunAsLocal(const ZavListPtrZavPersistentFace* faces = nullptr);
  void UnDeclareRunAsLocal() { _LocalBuild = ZavfynLocalBuildStatus_Undeclared; }
  ZavfynLocalBuildServices& GetLocalBuildServices();  // made when missing
  ZavfynLocalBuildServices* GetIfExistLocalBuildServices() const { return _LocalBuildServices.get(); }
  // Until the zone is part of the whole again, it is all there is.
  void GetLocalInputPersistentBodyList(ZavListPtrZavPersistentBody& bodies) const override;
  bool ThisRunIsLocal() const override { return IsLocalBuild(); }

  // --- Which operator it is -------------------------------------------------------------------------------------
  virtual class ZavSingleManifoldEditorImpl* CastToSingleManifoldEditorImpl() { return nullptr; }
  virtual class ZavRiloShapeSingleEraseFaceImpl* CastSingleEraseFaceImpl() { return nullptr; }
  virtual class ZavRiloShapeSingleTransformFaceImpl* CastSingleTransformFaceImpl() { return nullptr; }
  virtual class ZavRiloShapeSingleCompatibleImpl* CastToLiveSingleCompatibleImpl() { return nullptr; }
  virtual class ZavRiloShapeSingleBooleanImpl* IsSingleBooleanImpl() { return nullptr; }
  virtual bool IsSingleFilletImpl() const { return false; }
  virtual bool IsSingleSplitImpl() const { return false; }
  virtual bool IsSingleDraftFaceImpl() const { return false; }

  // --- Whether the operator has work of its own here; if not, features are only taken off and put back ----------
  bool GetSpecificWorkForChildClass() const { return _SpecificWorkForChildClass; }
  void SetSpecificWorkForChildClass(bool work) { _SpecificWorkForChildClass = work; }
  // After the removal. Only an edit that moved to the reference of a pattern can lose its work.
  virtual void ComputeSpecificWorkForChildClass();

  // --- Patterns -------------------------------------------------------------------------------------------------
  bool GetComputeWithReferenceEdition() const { return _Patterns.GetComputeWithReferenceEdition(); }
  // The same edit as an operator on the pattern's moved reference; replaces the one there.
  virtual void ComputeTheNewReference(ZavPersistentBody* reference, ZavHoxJournalList* oldToNewReference,
                                      ZavCellManifoldPatternNavigator& navigator, int touchedInstance,
                                      bool referenceBuilt, std::unique_ptr<ZavRiloShapeOperator>& op,
                                      const ZavTopData& data, int selectionMode,
                                      const ZavListPtrZavCellManifold& manifolds, short modelInstance) {}
  virtual bool NeedPatternReplicator() const { return false; }  // may touch several instances of one pattern
  virtual bool NeverDealWithPatternReference() const { return false; }
  virtual bool GetDuplicateMode() const { return false; }                   // moves copies; the body may stay as it is
  bool SomePatternToRedo() const { return _Patterns.SomePatternToRedo(); }  // the edit touches one
  // What is to bring the instances of removed patterns back counts them anew.
  void UpdatePatternFollower();
  bool NeedToComputePatternFollowers() const { return !_Ways.Now().isPrepared; }
  // What the edit changes of a pattern: the faces to modify that lie in it, unless the operator knows better.
  virtual void ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern, ZavListPtrZavCell& cells,
                                      std::vector<short>& instances);
  ZavfynLiveContext& GetLiveContextWithCheck() const;

 protected:
  // --- What a derived operator does -----------------------------------------------------------------------------
  virtual int RunFirstPassSpecificPart() = 0;        // prepares on the bared body, once; 0 on success
  virtual int RunAllPassZavRiloShapeOperator() = 0;  // edits it and calls SetResultBeforeRedoFeature; 0 on success

  // --- Hooks, in the order of a run -----------------------------------------------------------------------------
  virtual void CheckBeforeRun() {}
  virtual void TreatmentBeforeRun() {}
  virtual void CleanForInternalSecondRun() {}  // the run starts over
  virtual void CreateOptionalDMAgents() {}
  // Wires and points have no features to take off.
  void AddIntelligenceFromInputs();
  // Completes the selection, adjusts the settings of the removal; left out when a run starts over.
  virtual void TreatmentBeforeRemoveFeature() {}
  virtual void CheckBeforeRemoveFeature() {}
  virtual void PrepareLocalBuild() {}  // may take a zone out
  virtual void ComputePersistentFacesForRemoveFeature(ZavListPtrZavPersistentFace& faces) {
    faces = _PersistentFacesToModify;
  }
  virtual void ComputeNeedBorderFacesCreation() {}
  virtual void ComputeAdditionalPFaceListForCreateBorderFaces(ZavListPtrZavPersistentFace& faces) {}
  virtual void TreatmentAfterRemoveFeature() {}
  virtual void CleanInputParams() {}  // in place of the own modification, when there is no specific work
  // Whether features around the edited faces can also stay and follow them.
  virtual bool MayLeaveFeaturesInPlace() const { return false; }
  // In which ways the edit can be done, the best one first. By default features follow where they may, and come off
  // where they cannot.
  virtual std::vector<EditWay> GetWays() const;
  bool IsOnWay(EditWay way) const { return _Ways.IsOn(way); }
  ZavListPtrZavRiloContextualFeatureFollower GetRibbonFollowers() const;  // of fillets and chamfers that are off now
  // What the edit means to change: every result is judged by it.
  virtual Expectation GetExpectation() const { return {}; }
  // What the operator knows better than the comparison of features.
  virtual void JudgeFurther(ZavPersistentBody& result, const ChangeReport& change, EditFaults& faults) {}
  // Faces that the edit deforms on purpose: that their features no longer fit is no reason to start over.
  virtual void GetSpecificPersistentFacesToModify(ZavListPtrZavPersistentFace& faces) { faces.RemoveAll(); }
  // An instance that changed alone would break its pattern. Null when the others cannot follow.
  virtual void RepeatOnOtherInstances(ZavPersistentBody*& body) { _Patterns.RepeatOnOtherInstances(body); }
  virtual bool RunCreatePattern(ZavPersistentBody*& body) { return false; }  // true when it declared one
  virtual bool IsFullDomainMove(ZavMathTransformation& transformation) const { return false; }
  // The bodies that the edited body takes its features from; true when the removed ones are missing there.
  virtual bool GetInputPersistentBodiesForResultBeforeRedoFeature(ZavListPtrZavPersistentBody& bodies) const;
  virtual void TreatmentBeforeRedoFeature() {}
  virtual void CheckAfterRedoFeature() {}
  virtual void TreatmentAfterRedoFeature() {}
  virtual void CleanAfterRedoFeature() {}
  virtual void CheckKnowledgeConsistencyWithNaming(const ZavListPtrZavBody& inputs, ZavLiveBody* result) {}
  // For an interrupted run that shall leave something: gives the live context a result in which only these faces moved.
  virtual void RunOnlyMovingFacesForBestResult() { SetInterruptLevel(ZavRiloShapeInterruptLevel_NoBestResult); }
  // The same for edits that are quick themselves: the edited body as it is before its features return.
  void RunWithoutFeaturesForBestResult();
  // Whether features that another edit added must be cleaned and taken off again in this further run.
  virtual bool CleanAddRemoveDraftSecondaryDMs() { return false; }

  // --- Patterns and offsets that the edit touches ---------------------------------------------------------------
  // A second body of the edit; patterns of skins may be edited when it is a solid.
  virtual ZavBody* GetFixedBodyForRebuildLimitation() { return nullptr; }
  // For operators that would tear the sides of a thin wall apart.
  virtual void ThrowIfBelongsToOffsetGroup();
  void RefuseOnOffsets(const ZavListPtrZavCell& cells) const;  // throws when one of them belongs to an offset

  // --- Operators that make new skins instead of editing the body: deformed faces, circular shapes ---------------
  // In place of the faces that they stand for; after the own modification. 1 for null, which makes the run fail.
  int AppendPersistentBodyToSewOnResult(ZavPersistentBody* skin);
  ZavPersistentBody* RunPreProSewBody(const ZavListPtrZavFace& faces, ZavPersistentBody* skin);
  virtual bool AllowMirrorBodySewing() const { return true; }
  // Skins are edited with faces around them, as if they were solids.
  void SetNeedBorderFacesCreation(bool need, ZavBody* bodyForThickDirection = nullptr) {
    _NeedBorderFacesCreation = need, _BorderFacesSkinBody = bodyForThickDirection;
  }

  // --- For derived operators ------------------------------------------------------------------------------------
  // What became of erased faces on the way that is tried, and in the end on the best one.
  EditTry::Erasure& GetErasure() { return _Ways.Now().erasure; }
  const EditTry::Erasure& GetErasure() const { return _Ways.Now().erasure; }
  bool LeavesFeatures() const { return _Ways.LeavesFeatures(); }  // none has come off
  bool IsOn(EditWay way) const { return _Ways.IsOn(way); }
  bool FollowsInPlace() const { return IsOn(&EditWays::FollowInPlace); }
  void LeaveLocalBuild();  // the next pass starts over, on the whole body
  bool EditsZone() const;
  ZavPersistentBody* GetBodyToEdit() const;  // without the removed features
  void CreatePersistentFacesList(const ZavListPtrZavFace& faces, ZavListPtrZavPersistentFace& persistentFaces) const;
  void CreatePersistentFacesToModify();
  void CreatePersistentEdgesAndVerticesToModify();
  ZavfynSingleModifyFaceContext& GetSingleModifyContext() const { return *_SingleModifyContext; }

 private:
  friend class EditChoice;
  friend class EditForesight;
  friend class EditJudge;
  friend class EditWays;
  friend class RibbonJudge;
  friend class RunInterruption;
  using Bodies = ZavListPtrZavPersistentBody;

  int RunSingleModifiy();
  bool MayHaveCrossingRibbons() const;
  ZavListPtrZavFace GetSelectedFaces() const;
  ZavListPtrZavFace GetRibbonsBeside() const;
  ZavListPtrZavFace GetRibbonsInReach() const;
  ZavListPtrZavFace GetRibbonsAround() const;
  bool HasWholeRibbons() const;
  bool JoinWithRest(ZavPersistentBody*& result);
  void StoreAfterRemoveImpactedPFaceListForLocalBuild();
  ZavPersistentBody* RunSewListOfPBodies();
  void CheckPatternRebuildLimitation();
  void TreatmentToRemoveInternalRibbon();

  EditWays _Ways{*this};
  RunInterruption _Interruption{*this};
  bool _RemoveRedoInternalRibbonOfUserSelection = false, _TangencyPropagationOnInputFaces = false;
  bool _AllowRemoveRedoFeature = true, _ForceReplaceFaceForSewing = false;
  bool _InADuplicatedOperator = false, _SpecificWorkForChildClass = true;
  bool _NeedBorderFacesCreation = false;
  ZavBody* _BorderFacesSkinBody = nullptr;
  ZavfynLocalBuildStatus _LocalBuild = ZavfynLocalBuildStatus_Global;
  ZavfynRemoveFeatureSettings _RemoveFeatureSettings;
  std::unique_ptr<ZavfynSingleModifyFaceContext> _SingleModifyContext;
  PatternEditing _Patterns;
  std::unique_ptr<ZavfynLocalBuildServices> _LocalBuildServices;
  std::vector<std::unique_ptr<ZavDeclarativeManifoldAgent>> _OptionalDMAgents;

  ZavListPtrZavPersistentFace _PersistentFacesToModify;
  ZavListPtrZavPersistentEdge _PersistentEdgesToModify;
  ZavListPtrZavPersistentVertex _PersistentVerticesToModify;

  Bodies _PersistentBodiesToSewOnResult;
};
