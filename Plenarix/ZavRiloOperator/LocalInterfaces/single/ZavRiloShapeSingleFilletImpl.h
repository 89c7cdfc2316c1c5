#pragma once
#include "HRESULT.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSingleRibbonsImpl.h"
#include "ZavVertexRibbonOrder.h"
#include "ZavfynRibbonRecord.h"

// Rounds edges of one domain.
class ZavRiloShapeSingleFilletImpl : public ZavRiloShapeSingleRibbonsImpl {
 public:
  using ZavRiloShapeSingleRibbonsImpl::ZavRiloShapeSingleRibbonsImpl;
  bool IsSingleFilletImpl() const override { return true; }

  // A ribbon runs on over edges that continue it, except in redo-feature mode. E_FAIL for one that is no fillet, lies
  // elsewhere or is there already; it stays the caller's.
  HRESULT AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner);
  void SetMultiRibbonSafeMode(bool safe) { _Inputs.safeMode = safe; }
  void SetVertexRibbonOrderList(const ZavListPtrZavDynFilletVertexRibbonOrder& orders) { _Inputs.SetOrders(orders); }

  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

  // The part that the records of all fillet operators share, and the settings in it.
  struct Inputs {
    static constexpr short Newest = 6;
    bool safeMode = true;
    std::vector<std::unique_ptr<ZavVertexRibbonOrder>> orders;
    ZavListPtrZavEdge edges;
    ZavfynRibbonRecord<ZavDynEdgeFilletRibbon> ribbons;
    ZavRiloShapeInputs others;

    void SetOrders(const ZavListPtrZavDynFilletVertexRibbonOrder& given);  // keeps copies
    ZavListPtrZavDynFilletVertexRibbonOrder GetOrders() const;
    void Exchange(ZavOperatorRecord& record);
    void Dump(ZavHoxOutput& output, const ZavBody* body, const ZavListPtrZavEdge& givenEdges,
              const ZavListPtrZavDynFilletRibbon& givenRibbons) const;

   protected:
    void ExchangeFillets(ZavOperatorRecord& record);
  };

 protected:
  ZavListPtrZavDynFilletRibbon GetRibbons() const override;
  bool CheckRibbon(const ZavDynFilletRibbon& ribbon) override;
  std::vector<std::shared_ptr<ZavDynFilletRibbon>> GetPieces(ZavDynFilletRibbon* ribbon) const override;
  std::unique_ptr<ZavTopOperator> CreateRibbonOperator(const ZavTopData& data, ZavPersistentBody& body, Jobs& jobs,
                                                       ZavRibbonsReorderTracker& tracker) override;
  std::unique_ptr<ZavDynFilletRibbon> CreateRibbonOf(ZavDeclarativeManifold& bone,
                                                     const ZavListPtrZavEdge& edges) const override;
  std::shared_ptr<ZavDeclarativeManifold> CreateBone(const ZavDynFilletRibbon& ribbon, const Sides& sides) override;
  std::unique_ptr<ZavDeclarativeManifoldAgent> CreateAgent(
      const ZavListPtr<ZavRiloContextualFeatureFollower>& followers) const override;
  ZavBoneFollowerPersistentFaceStructure& GetFollowerStructure() const override;
  void Repeat(const ZavDynFilletRibbon& ribbon, const ZavListPtrZavEdge& edges, const ZavListPtrZavFace& supports,
              const Reference& reference) override;
  void RunOnlyMovingFacesForBestResult() override;
  void ThrowIfBelongsToOffsetGroup() override;

 private:
  Inputs _Inputs;  // without edges and ribbons, which the context holds
};
