#pragma once
#include "ZavRiloShapeRibbonsImpl.h"

// Breaks edges of whole bodies: each part of one domain gets the ribbons that lie on it, cut to its edges.
class ZavRiloShapeChamferImpl : public ZavRiloShapeRibbonsImpl {
 public:
  using ZavRiloShapeRibbonsImpl::ZavRiloShapeRibbonsImpl;

  HRESULT AppendRibbon(ZavDynChamferRibbon* ribbon, ZavRiloShapeExtTopOperator* owner);
  void SetApproxChamferMode(bool approx) { _ApproxChamferMode = approx; }
  // What a record names beside the ribbons; without effect on a run.
  struct Values {
    ZavDynTypeChamfer type = ZavDynChamfer_LengthAngle;
    double left = 0, right = 0;
    int propagation = 1;
  };
  void SetValues(const Values& values) { _Values = values; }

  int GetNbInput() const override;
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(int part, const ZavListPtrZavEdge& edges) override;
  void HandOver(int part, ZavRiloShapeOperator& son) override;

 private:
  Values _Values;
  ZavListPtrZavFace _Supports;  // of all ribbons
  bool _ApproxChamferMode = false;
};
