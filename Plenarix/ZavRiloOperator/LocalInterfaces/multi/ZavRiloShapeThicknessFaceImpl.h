#pragma once
#include <optional>

#include "ZavCarriedInputs.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"
#include "ZavRiloShapeThicknessOptions.h"
#include "ZavfynThicknessFaceContext.h"

// Offsets faces of whole bodies, hollows or thickens these: an edit of one domain does each domain that is concerned.
class ZavRiloShapeThicknessFaceImpl : public ZavRiloShapeInputsImpl {
 public:
  ZavRiloShapeThicknessFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces);

  struct Offset : ZavfynThicknessFaceInputData::Data {
    ZavBody* skin = nullptr;       // that the faces go up to
    ZavListPtrZavCell whole = {};  // what gets a wall where no face is selected
    void Carry(ZavCarried& way);
  };
  void SetThicknessValue(double value, bool ofAll);  // or of the faces given at creation
  double GetThicknessValue() const;
  void AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value);
  void SetUpToSurface(ZavBody* skin);
  bool GetUpToSurfaceSuccess() const;
  ZavRiloShapeThicknessOptions options;

  const ZavCarriedList* GetCarriedInputs() const override { return &_Offsets; }
  void JustBeforeRunPersistentOperator() override;

  struct Inputs {
    static constexpr short Newest = 8;
    ZavListPtrZavFace faces;  // given at creation
    double value = 0;         // of these; later records give the offsets instead
    ZavRiloShapeThicknessOptions options;
    std::vector<Offset> offsets;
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
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override;
  void HandOverFromBehind(int i, const ZavListPtrZavCell& walls, ZavRiloShapeOperator& son) override;
  void HandOverOptions(ZavRiloShapeOperator& son) override;
  bool TakesWallsAlong() const override { return !options.ChangesWholeDomain(); }
  std::unique_ptr<ZavRiloShapeOperator> CreateTheAllDomainsOperatorSpecificPart(const ZavTopData& data) override;
  bool EditsPartsWithoutCells() const override { return options.ChangesWholeDomain() && !HasOpenings(); }

 private:
  bool HasOpenings() const;
  std::optional<ZavMathTransformation> ComputeOneEquivalentMove(const ZavFace* face, const ZavBody& body) const;

  const ZavListPtrZavFace _FacesGivenAtCreation;
  ZavCarriedInputs<Offset> _Offsets;
};
