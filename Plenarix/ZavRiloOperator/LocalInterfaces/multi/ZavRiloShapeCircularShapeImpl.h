/*
 * Collects faces with a value and a mode and passes them on to operators made for parts of the
 * bodies. Faces given at creation wait in a list of their own, others come in through
 * AppendCircularShapeInputData. CreateSon makes the operator of a part; HandOver and
 * HandOverFromBehind then give it what input i means there.
 */
#pragma once
#include "ZavCarriedInputs.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"
#include "ZavfynCircularShapeContext.h"

// Gives faces with a round border the form of a cap, on whole bodies.
class ZavRiloShapeCircularShapeImpl : public ZavRiloShapeInputsImpl {
 public:
  ZavRiloShapeCircularShapeImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces = {});
  ZavRiloShapeCircularShapeImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                                ZavRiloInfra& infra, const ZavListPtrZavFace& faces = {});

  // Carry names the faces alone; a further list of cells added to a shape would go unreported
  // until Carry names it too.
  struct Shape : ZavfynCircularShapeInputData::Data {
    void Carry(ZavCarried& way) { way.Edited(faces); }
  };
  // Of the faces given at creation, until a run; then of all.
  void SetValue(double value, int mode, bool ofAll);
  double GetValue(int mode) const;
  void AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, int mode);

  const ZavCarriedList* GetCarriedInputs() const override { return &_Shapes; }

  struct Inputs {
    static constexpr short Newest = 1;
    std::vector<Shape> shapes;
    ZavRiloShapeModifyFaceInputs others;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  const char* GetReasonWithoutInputs() const override { return "There is no face to bulge."; }
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override;
  bool HasTwoSides() const override { return true; }
  void HandOverFromBehind(int i, const ZavListPtrZavCell& walls, ZavRiloShapeOperator& son) override;

 private:
  // Kept apart from _Shapes because the constructors take these faces without a value; SetValue
  // supplies it later.
  ZavListPtrZavFace _FacesGivenAtCreation;
  ZavCarriedInputs<Shape> _Shapes;
};
