#pragma once
#include "HRESULT.h"
#include "ZavRiloShapeSingleRibbonsImpl.h"

class ZavDynChamferRibbon;

// Breaks edges of one domain.
class ZavRiloShapeSingleChamferImpl : public ZavRiloShapeSingleRibbonsImpl {
 public:
  using ZavRiloShapeSingleRibbonsImpl::ZavRiloShapeSingleRibbonsImpl;

  // E_INVALIDARG for one that exceeds the industry's limits, which the last error tells, E_FAIL for a second one on the
  // same edges and for other ribbons; it stays the caller's.
  HRESULT AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner);
  // Allows chamfers that only come near the asked values. Those that can be built are exact.
  void SetApproxChamferMode(bool approx) { _ApproxChamferMode = approx; }

  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream&) override {}  // recorded by the operator that runs it
  void Dump(ZavHoxOutput&) override {}

 protected:
  ZavListPtrZavDynFilletRibbon GetRibbons() const override;
  bool CheckRibbon(const ZavDynFilletRibbon& ribbon) override;
  std::unique_ptr<ZavTopOperator> CreateRibbonOperator(const ZavTopData& data, ZavPersistentBody& body, Jobs& jobs,
                                                       ZavRibbonsReorderTracker& tracker) override;
  std::shared_ptr<ZavDeclarativeManifold> CreateBone(const ZavDynFilletRibbon& ribbon, const Sides& sides) override;
  std::unique_ptr<ZavDeclarativeManifoldAgent> CreateAgent(
      const ZavListPtr<ZavRiloContextualFeatureFollower>& followers) const override;
  ZavBoneFollowerPersistentFaceStructure& GetFollowerStructure() const override;
  void Repeat(const ZavDynFilletRibbon& ribbon, const ZavListPtrZavEdge& edges, const ZavListPtrZavFace& supports,
              const Reference& reference) override;

 private:
  bool RunsOnOverWhatCameOff(const ZavDynChamferRibbon& chamfer, ZavPersistentBody& body) const;

  bool _ApproxChamferMode = false;
};
