#pragma once
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavfynTransformFaceContext2.h"

class ZavfynTransformFaceEngine;

// Moves faces of one domain: takes the features around them off, hands them to the engine, puts the features back.
class ZavRiloShapeSingleTransformFaceImpl : public ZavRiloShapeSingleModifyFaceImpl {
 public:
  ZavRiloShapeSingleTransformFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                      ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces,
                                      const ZavMathTransformation& transformation, const ZavfynRevolPrismData& data);
  ZavRiloShapeSingleTransformFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                      ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
                                      const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
                                      const ZavfynRevolPrismData& data);
  ~ZavRiloShapeSingleTransformFaceImpl() override;
  ZavRiloShapeSingleTransformFaceImpl* CastSingleTransformFaceImpl() override { return this; }

  void SetMathTransformation(const ZavMathTransformation& transformation, const ZavfynRevolPrismData& data);
  ZavfynTransformFaceContext& GetTransformContext() const { return *_Context; }
  bool GetDuplicateMode() const override { return _Context->options.duplicateMode; }

  void GetLocalInputPersistentBodyList(ZavListPtrZavPersistentBody& bodies) const override;
  void ActiveJournalForLastResult() override;
  void ComputeTransformedDomainList(ZavListPtrZavDomain& domains) const;

  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  ZavfynTransformFaceContext& GetContext() { return *_Context; }  // into which a record is read
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;
  void GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas) override;

 protected:
  void GetSelectedCells(ZavListPtrZavCell& cells) const override;
  void CheckBeforeRun() override;
  void CreateOptionalDMAgents() override;
  void TreatmentBeforeRemoveFeature() override;
  void PrepareLocalBuild() override;
  void TreatmentAfterRemoveFeature() override;
  void ComputePersistentFacesForRemoveFeature(ZavListPtrZavPersistentFace& faces) override;
  void ComputeNeedBorderFacesCreation() override;
  void ComputeAdditionalPFaceListForCreateBorderFaces(ZavListPtrZavPersistentFace& faces) override;
  int RunFirstPassSpecificPart() override;
  int RunAllPassZavRiloShapeOperator() override;
  std::vector<EditWay> GetWays() const override;
  bool MayLeaveFeaturesInPlace() const override;
  Expectation GetExpectation() const override;
  void GetSpecificPersistentFacesToModify(ZavListPtrZavPersistentFace& faces) override;
  bool IsFullDomainMove(ZavMathTransformation& transformation) const override;
  void RunOnlyMovingFacesForBestResult() override;
  ZavBody* GetFixedBodyForRebuildLimitation() override;
  void CheckAfterRedoFeature() override;
  void TreatmentAfterRedoFeature() override;
  void CleanAfterRedoFeature() override;
  bool RunCreatePattern(ZavPersistentBody*& result) override;
  void ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern, ZavListPtrZavCell& cells,
                              std::vector<short>& instances) override;
  std::unique_ptr<ZavRiloShapeOperator> ComputeBrotherOperator(const ZavListPtrZavCell& cells,
                                                               std::unique_ptr<ZavHoxJournalList>& journal) override;

 private:
  void Start(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
             const ZavfynRevolPrismData& data);
  void CheckIndustryOfPaste();
  void RefuseMovesOfFeaturesAlone();
  void LeaveSlantedFeaturesToFollow();
  void MarkRibbonsToChange() const;
  void WarnOfFacesThatWent() const;
  bool AllowsLocalBuild() const;
  bool StaysNearItsFaces() const;
  void AddFacesThatVanish(ZavListPtrZavFace& faces) const;
  void KeepDraftsOfMovedFaces();
  void KeepMovedStamps(const ZavListPtrZavFace& moving);
  void RefuseOtherMoves(const ZavListPtrZavFace& images, const struct ZavfynTransformFaceInputFaceList& like,
                        const ZavMathTransformation& place) const;
  void RepeatMovesOnPatterns();
  bool MoveApart(const ZavCellManifoldPatternNavigator& pattern);
  void WarnOfMissingCopies(ZavLiveBody& live);  // those that lie beyond the solid
  void WarnOfCopiedInstances();

  struct MovedPattern {
    std::vector<ZavListPtrZavFace> instances;  // in the input
    SharedPtr<ZavPatternManifoldSpecificationAttribute> specification;
  };

  std::unique_ptr<ZavfynTransformFaceContext> _Context;
  std::unique_ptr<ZavfynTransformFaceEngine> _Engine;
  std::vector<MovedPattern> _MovedPatterns;  // whose instances stand at other places afterwards
};
