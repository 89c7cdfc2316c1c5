#pragma once
#include "ZavRiloShapeDraftOptions.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavfynDraftContext.h"

struct FYNDraftDomain;

// Leans faces of one domain. Fillets and chamfers beside them are taken off and put back.
class ZavRiloShapeSingleDraftFaceImpl : public ZavRiloShapeSingleModifyFaceImpl, public ZavfynDraftContext::Receiver {
 public:
  ZavRiloShapeSingleDraftFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                  ZavSoftwareConfiguration* configuration);
  ZavRiloShapeSingleDraftFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                  ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);
  bool IsSingleDraftFaceImpl() const override { return true; }
  void AppendInputDomain(const ZavfynDraftInputData::Data& domain) override;
  ZavRiloShapeDraftOptions options;

  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  struct Inputs {
    static constexpr short Newest = 4;
    std::vector<ZavfynDraftInputData::Data> drafts;
    ZavRiloShapeDraftOptions options;
    void Exchange(ZavOperatorRecord& record);
    void ReadFirstDraft(ZavOperatorRecord& record);
  };
  void Dump(ZavHoxOutput& output) override;
  void GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas) override;

 protected:
  void CheckBeforeRemoveFeature() override;
  void TreatmentBeforeRemoveFeature() override;
  int RunFirstPassSpecificPart() override { return 0; }
  bool MayLeaveFeaturesInPlace() const override;
  int RunAllPassZavRiloShapeOperator() override;
  void RunOnlyMovingFacesForBestResult() override { RunWithoutFeaturesForBestResult(); }
  void RepeatOnOtherInstances(ZavPersistentBody*& body) override;
  ZavPersistentBody* EndAtLimits(ZavPersistentBody& before, ZavPersistentBody& after);
  // Rounds that return where a side bends have neat ends there. Where they cannot, whole sides lean with all that
  // stands on them, and end at last.
  bool EndsAtLast() const { return FollowsInPlace() || IsOn(&EditWays::TakeNeighboursOff); }
  void ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern, ZavListPtrZavCell& cells,
                              std::vector<short>& instances) override;

 private:
  void RepeatDraftsOnPatterns();
  void LeanRoundsAlong();
  void RememberOldLeans(ZavPersistentBody* before, const FYNDraftDomain& domain, ZavPersistentBody* after);
  void WarnOfMergedDrafts(ZavPersistentBody* before, const ZavListPtrZavFace& drafted, ZavPersistentBody* after);

  ZavfynDraftContext _Drafts;
};
