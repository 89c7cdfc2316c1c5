#pragma once
#include <optional>

#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"
#include "ZavRiloShapeThicknessOptions.h"
#include "ZavfynThicknessFaceContext.h"

// Offsets faces of whole bodies, hollows or thickens these: an edit of one domain does each domain that is concerned.
class ZavRiloShapeThicknessFaceImpl : public ZavRiloShapeInputsImpl, public ZavfynThicknessFaceContext::Receiver {
 public:
  ZavRiloShapeThicknessFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces);

  void SetThicknessValue(double value);
  double GetThicknessValue() const { return _Offsets.GetValueOfFaceList(GetInputFacesToModify()); }
  void AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value) override;
  void SetUpToSurface(ZavBody* skin);
  bool GetUpToSurfaceSuccess() const;
  ZavRiloShapeThicknessOptions options;

  int GetNbInput() const override;
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;
  void ForgetImages() override {
    _Offsets.ForgetImages();
    options.imagesOfSkin.clear();
  }

  struct Inputs {
    static constexpr short Newest = 8;
    ZavListPtrZavFace faces;  // given at creation
    double value = 0;         // of these; later records give the offsets instead
    ZavRiloShapeThicknessOptions options;
    std::vector<ZavfynThicknessFaceInputData::Data> offsets;
    ZavRiloShapeModifyFaceInputs others;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  const char* GetReasonWithoutInputs() const override {
    return options.ChangesWholeDomain() ? nullptr : "There is no face to offset.";
  }
  void AddSelectedCellsInSpecificInputData(const ZavListPtrZavCell& cells) override;
  void FillSpecificInputDataWithCellManifoldData() override;
  void CleanInputParams() override { _Offsets.ResetValueSetFlags(); }

  void GetInputCells(int i, ZavListPtrZavCell& cells) const override;
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override;
  void HandOverFromBehind(int i, const ZavListPtrZavCell& walls, ZavRiloShapeOperator& son) override;
  void HandOverOptions(ZavRiloShapeOperator& son) override;
  bool TakesWallsAlong() const override { return !options.ChangesWholeDomain(); }
  std::unique_ptr<ZavRiloShapeOperator> CreateTheAllDomainsOperatorSpecificPart(const ZavTopData& data) override;
  bool EditsPartsWithoutCells() const override { return options.ChangesWholeDomain() && GetFacesToModify().IsEmpty(); }

 private:
  bool ReplicateUpToSurface(const ZavRiloShapeHyperNavigator& navigator, const ZavListPtrZavCell& cells,
                            const ZavListPtrZavFace& images);
  std::optional<ZavMathTransformation> ComputeOneEquivalentMove(const ZavFace* face, const ZavBody& body) const;

  const ZavListPtrZavFace _FacesGivenAtCreation;
  ZavfynThicknessFaceContext _Offsets;
};
