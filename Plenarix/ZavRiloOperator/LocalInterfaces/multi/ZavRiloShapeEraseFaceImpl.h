/*
 * Erases a selection of faces through sons, one operator for a part of the bodies, and sums up
 * after the run what they report. The selection grows into _Replicable, which is what counts as
 * input for replication. GetExpectation tells from the options, the selection and the outcome
 * whether an empty or a joined result is acceptable.
 */
#pragma once
#include "ZavRiloShapeEraseOptions.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeModifyFaceImpl.h"

class ZavRiloShapeSingleEraseFaceOpe;

// Erases faces of whole bodies: an erase of one domain does each domain that holds something selected.
class ZavRiloShapeEraseFaceImpl : public ZavRiloShapeModifyFaceImpl {
 public:
  ZavRiloShapeEraseFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                            ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces);
  ZavRiloShapeEraseFaceImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                            ZavRiloInfra& infra, const ZavListPtrZavFace& faces);

  ZavRiloShapeEraseOptions options;
  void CheckGivenValues() override;
  int GetNbInput() const override { return _Replicable.Size(); }
  bool NeedPatternReplicator() const override;
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;

  // --- After a run: of all domains; before it nothing has failed or changed -------------------------------------
  bool GetClosureSuccess() const;
  bool GetDimensionChanged() const;
  ZavListPtrZavFace GetNotErasedFaces() const;

  // The inherited constructors keep it from being an aggregate, so it is built through those of
  // its base, and others is filled in afterwards.
  struct Inputs : ZavRiloShapeEraseInputs {
    static constexpr short Newest = 11;
    using ZavRiloShapeEraseInputs::ZavRiloShapeEraseInputs;
    ZavRiloShapeModifyFaceInputs others;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 protected:
  void FillSpecificInputDataWithCellManifoldData() override;
  void CreateSingleOperators() override;

 private:
  ZavListPtr<ZavRiloShapeSingleEraseFaceOpe> GetSons() const;
  std::unique_ptr<ZavRiloShapeSingleEraseFaceOpe> CreateSon(int i);
  bool ErasesWallsAlone() const;
  // Needs both: with allowDimensionChange set but an outer face selected along with a wall,
  // ErasesWallsAlone is meant to fail and no volumes may join.
  bool MayJoinVolumes() const { return options.allowDimensionChange && ErasesWallsAlone(); }
  bool ErasesVolumes() const;
  // Before a run GetDimensionChanged is false, so mayEmpty then rests on ErasesVolumes alone;
  // afterwards a change of dimension allows an empty result too. The answer can thus differ
  // between two calls and should not be kept across a run.
  Expectation GetExpectation() const override {
    return {.mayEmpty = ErasesVolumes() || GetDimensionChanged(), .mayJoin = MayJoinVolumes()};
  }

  ZavListPtrZavCell _Replicable;  // the selection, with what goes along elsewhere
  bool _JoinsVolumes = false;
};
