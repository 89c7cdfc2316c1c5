#pragma once
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeRibbonsImpl.h"
#include "ZavfynRibbonRecord.h"

// Breaks edges of whole bodies: each part of one domain gets the ribbons that lie on it, cut to its edges.
class ZavRiloShapeChamferImpl : public ZavRiloShapeRibbonsImpl {
 public:
  using ZavRiloShapeRibbonsImpl::ZavRiloShapeRibbonsImpl;

  HRESULT AppendRibbon(ZavDynChamferRibbon* ribbon, ZavRiloShapeExtTopOperator* owner);
  void SetApproxChamferMode(bool approx) { _ApproxChamferMode = approx; }
  struct Inputs {
    static constexpr short Newest = 3;
    ZavListPtrZavEdge edges;
    ZavListPtrZavFace supports;
    // Those of the only chamfer that older records know; without effect on a run.
    ZavDynTypeChamfer type = ZavDynChamfer_LengthAngle;
    double left = 0, right = 0;
    int propagation = 1;
    ZavfynRibbonRecord<ZavDynChamferRibbon> ribbons;
    ZavRiloShapeInputs others;
    bool approximates = false, redoFeatureMode = false;
    void Exchange(ZavOperatorRecord& record);
  };
  void SetValues(ZavDynTypeChamfer type, double left, double right, int propagation);

  void CheckGivenValues() override;
  const ZavCarriedList* GetCarriedInputs() const override { return &_Bevels; }
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(int part, const ZavListPtrZavEdge& edges) override;
  void HandOver(int part, ZavRiloShapeOperator& son) override;

 private:
  ZavDynTypeChamfer _Type = ZavDynChamfer_LengthAngle;
  double _Left = 0, _Right = 0;
  int _Propagation = 1;
  ZavListPtrZavFace _Supports;  // of all ribbons
  bool _ApproxChamferMode = false;
  ZavCarriedInputs<ZavCarriedRibbon<ZavDynChamferRibbon>> _Bevels;
};
