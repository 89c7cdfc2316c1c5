#pragma once
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeThicknessOptions.h"
#include "ZavfynThicknessFaceContext.h"

class ZavTopOperator;

// Offsets faces of one domain, hollows it or thickens it. Fillets and chamfers beside offset faces are taken off and
// put back; a hollowed domain keeps them, inside and outside, but where they are smaller than the wall.
class ZavRiloShapeSingleThicknessFaceImpl : public ZavRiloShapeSingleModifyFaceImpl,
                                            public ZavfynThicknessFaceContext::Receiver {
 public:
  ZavRiloShapeSingleThicknessFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                      ZavSoftwareConfiguration* configuration);
  ZavRiloShapeSingleThicknessFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                      ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);
  void AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value) override;
  void SetOptions(const ZavRiloShapeThicknessOptions& options);
  const ZavRiloShapeThicknessOptions& GetOptions() const { return _Options; }
  bool GetUpToSurfaceSuccess() const { return _UpToSurfaceSuccess; }  // of the last run

  struct Inputs {
    static constexpr short Newest = 6;
    ZavListPtrZavFace faces;
    double value = 0;  // of these; later records give the offsets instead
    ZavRiloShapeThicknessOptions options;
    std::vector<ZavfynThicknessFaceInputData::Data> offsets;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  void CheckBeforeRun() override;
  void TreatmentBeforeRemoveFeature() override;
  void CheckBeforeRemoveFeature() override;
  bool MayLeaveFeaturesInPlace() const override;
  std::vector<EditWay> GetWays() const override;
  Expectation GetExpectation() const override;
  void JudgeFurther(ZavPersistentBody& result, const ChangeReport& change, EditFaults& faults) override;
  int RunFirstPassSpecificPart() override { return 0; }
  int RunAllPassZavRiloShapeOperator() override;
  void RunOnlyMovingFacesForBestResult() override;
  void CheckKnowledgeConsistencyWithNaming(const ZavListPtrZavBody& inputs, ZavLiveBody* result) override;
  void ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern, ZavListPtrZavCell& cells,
                              std::vector<short>& instances) override {}  // all instances are edited at once

 private:
  ZavListPtrZavFace GetFacesToOffset(int input) const;
  ZavListPtrZavFace GetFacesToOffset(int input, ZavPersistentBody* body) const;
  ZavPersistentBody* RunThickness(ZavPersistentBody* body);
  bool GivesSizes(int input) const;
  ZavPersistentBody* GiveSizes(ZavPersistentBody* body);
  ZavPersistentBody* MoveFaces(ZavPersistentBody* body);
  ZavPersistentBody* RunSizesAndMoves(ZavPersistentBody* body);
  ZavPersistentBody* RunShell(ZavPersistentBody* body);
  void RecordOffset(ZavPersistentBody* solid, double from, double to);
  ZavPersistentBody* RunThickSurface(ZavPersistentBody* body);
  ZavPersistentBody* RunUpToSurface(ZavPersistentBody* body);
  ZavPersistentBody* PutSkin(ZavPersistentBody* body, const ZavListPtrZavFace& replaced, ZavBody* skin);

  ZavRiloShapeThicknessOptions _Options;
  ZavfynThicknessFaceContext _Offsets;
  bool _UpToSurfaceSuccess = false;
  bool _GivesSizes = false, _MovesFaces = false;  // in this run
};
