#pragma once
#include "ZavHoxOutput.h"
#include "ZavManifoldUpdater.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"

class ZavKeepTopUpdater;
class ZavPatternUpdater;
class ZavRiloShapeHyperNavigator;

// Changes the values of features of one domain. Those that rest on others come off and return with their new values;
// updaters do the rest on the bared body, one after the other.
class ZavSingleManifoldEditorImpl : public ZavRiloShapeSingleModifyFaceImpl {
 public:
  ZavSingleManifoldEditorImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                              ZavSoftwareConfiguration* configuration);
  ZavSingleManifoldEditorImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                              ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);
  ZavSingleManifoldEditorImpl* CastToSingleManifoldEditorImpl() override { return this; }

  // Makes the values of the features and patterns that the manifolds belong to, unless `create` is off. E_FAIL for
  // manifolds of another body. Values that were handed out before stay alive.
  HRESULT RetrieveManifoldUpdaters(const ZavListPtrZavCellManifold& selected, bool create);
  void GetManifoldParameters(ZavListPtrZavManifoldParameter& parameters) const;  // appends them
  HRESULT UpdateParameters(const ZavManifoldParameter& parameter);               // E_FAIL when it is unknown
  void PropagateParameterChanges();
  void AppendParameter(ZavManifoldParameter& parameter);  // one that was made elsewhere; shares it when it is new
  void ShareParameter(ZavManifoldParameter& parameter);   // the same, in place of its own
  // Planes of symmetry that patterns may stand across: these stay symmetrical.
  void SetMirrors(const std::vector<ZavRiloShapeHyperNavigator>& mirrors);
  // A corner of fillets counts only when one of them is selected, too.
  static bool IsSelectionFullyCovered(const ZavListPtrZavCellManifold& selected);
  void SetNoTopologicalBuild() {
    _TopologicalBuild = false;
    SetAllowRemoveRedoFeature(false);
  }

  struct Inputs {
    static constexpr short Newest = 2, Written = 1;  // with the same fields
    bool noTopologicalBuild = false;                 // features around the edited ones stay as they are
    ZavListPtrZavCellManifold selected;
    ZavManifoldUpdater::Parameters changed;
    ZavRiloShapeInputs others;
    void Exchange(ZavOperatorRecord& record);
  };

  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  void TreatmentBeforeRun() override;
  bool CleanAddRemoveDraftSecondaryDMs() override;
  void TreatmentBeforeRemoveFeature() override;
  void TreatmentAfterRemoveFeature() override;
  void ThrowIfBelongsToOffsetGroup() override;
  void CreateOptionalDMAgents() override;
  void GetSpecificPersistentFacesToModify(ZavListPtrZavPersistentFace& faces) override;
  int RunFirstPassSpecificPart() override { return 0; }
  int RunAllPassZavRiloShapeOperator() override;
  void RepeatOnOtherInstances(ZavPersistentBody*& body) override;
  ZavListPtrZavFace GetFacesTakenAway() const override;
  void JudgeFurther(ZavPersistentBody& result, const ChangeReport& change, EditFaults& faults) override;
  void CleanAfterRedoFeature() override;
  void RunOnlyMovingFacesForBestResult() override;
  bool MayLeaveFeaturesInPlace() const override;
  std::vector<EditWay> GetWays() const override;
  void ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern, ZavListPtrZavCell& cells,
                              std::vector<short>& instances) override;

 private:
  ZavListPtrZavManifoldParameter GetChangedParameters() const;
  ZavListPtrZavFace GetFacesOfWalls() const;
  ZavListPtrZavDeclarativeManifold GetVanished() const;
  bool ChangesRoundsAtOpenings() const;
  ZavListPtrZavDeclarativeManifold GetChangedRibbons() const;
  ZavListPtrZavDeclarativeManifold GetRoundsLeaningAlong() const;
  bool IsToldByRadius(const ZavManifoldParameter& size) const;
  ZavListPtrZavFace FindLostRibbons(ZavPersistentBody& result, const ZavLiveBody& live);
  void CreateGroupUpdaters(const ZavListPtrZavCellManifold& selected, const ZavListPtrZavDeclarativeManifold& ribbons);
  void LockPublishedValues();
  void RefuseVaryingBesidePatterns();

  ZavListPtrZavCellManifold _Selected;
  std::vector<std::unique_ptr<ZavManifoldUpdater>> _Updaters, _FormerUpdaters;
  ZavKeepTopUpdater* _KeepTop = nullptr;   // one of the updaters
  ZavPatternUpdater* _Patterns = nullptr;  // another one
  ZavManifoldUpdater::Parameters _Appended;
  ZavListPtrZavFace _FacesOfLastRun;
  ZavListPtrZavDeclarativeManifold _TakenOff;  // ribbons, for this run
  ZavListPtrZavDeclarativeManifold _VanishedInLastRun;
  bool _TopologicalBuild = true;
};

// Gives an editor, of one domain or of whole bodies, the values of a record.
template <class Editor>
void ZavTakeRecordedParameters(Editor& editor, const ZavManifoldUpdater::Parameters& recorded) {
  for (const auto& parameter : recorded) {
    if (editor.UpdateParameters(*parameter) == S_OK) continue;
    editor.AppendParameter(*parameter);
    ZavHoxOutput::GetOut() << "Streamed parameter not created by RetrieveUpdater method\n";
  }
}
