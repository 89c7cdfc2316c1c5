#pragma once
#include "ZavManifoldUpdater.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"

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
  void AppendParameter(const SharedPtr<ZavManifoldParameter>& parameter);  // one that was made elsewhere
  // A corner of fillets counts only when one of them is selected, too.
  static bool IsSelectionFullyCovered(const ZavListPtrZavCellManifold& selected);
  void SetNoTopologicalBuild() { SetAllowRemoveRedoFeature(false); }

  const ZavString* GetOperatorId() const override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  void TreatmentBeforeRun() override;
  bool CleanAddRemoveDraftSecondaryDMs() override;
  void TreatmentBeforeRemoveFeature() override;
  void TreatmentAfterRemoveFeature() override;
  int RunFirstPassSpecificPart() override { return 0; }
  int RunAllPassZavRiloShapeOperator() override;
  void RepeatOnOtherInstances(ZavPersistentBody*& body) override;
  void CleanAfterRedoFeature() override;
  bool MayLeaveFeaturesInPlace() const override;
  void ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern, ZavListPtrZavCell& cells,
                              std::vector<short>& instances) override;

 private:
  ZavListPtrZavManifoldParameter GetChangedParameters() const;
  void RefuseLostFeatures();

  std::vector<std::unique_ptr<ZavManifoldUpdater>> _Updaters, _FormerUpdaters;
  ZavManifoldUpdater::Parameters _Appended;
  ZavListPtrZavFace _FacesOfLastRun;
};
