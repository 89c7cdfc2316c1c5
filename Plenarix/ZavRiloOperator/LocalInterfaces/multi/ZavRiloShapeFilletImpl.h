/*
 * Keeps the ribbons asked for on edges of several bodies and spreads them over sons, one for each
 * part with edges to change. CreateSingleOperators of the base class goes through the parts, calls
 * CreateSon and then HandOver, and throws when an edge lies on no part. The number that both
 * methods get is that of the part, not of a ribbon.
 */
#pragma once
#include "ZavRiloShapeRibbonsImpl.h"
#include "ZavRiloShapeSingleFilletImpl.h"

// Rounds edges of whole bodies: each part of one domain gets the ribbons that lie on it.
class ZavRiloShapeFilletImpl : public ZavRiloShapeRibbonsImpl {
 public:
  ZavRiloShapeFilletImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                         ZavSoftwareConfiguration* configuration, const ZavListPtrZavEdge& edges = {});
  ZavRiloShapeFilletImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                         ZavRiloInfra& infra);

  struct Inputs : ZavRiloShapeSingleFilletImpl::Inputs {
    static constexpr short Newest = 7;
    // Separate from _RedoFeatureMode of the base class, which SetRedoFeatureMode sets and
    // GetNbInput reads; a change here alone does not alter how inputs are counted.
    bool redoFeatureMode = false;
    void Exchange(ZavOperatorRecord& record);
  };

  HRESULT AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner);
  // The caller gives the ribbon away with the call, also when the result is a failure.
  HRESULT AppendOrUpdateRibbon(std::unique_ptr<ZavDynFilletRibbon> ribbon);  // as a further record tells
  HRESULT UpdateRibbon(ZavDynFilletRibbon* ribbon);
  void SetMultiRibbonSafeMode(bool safe) { _Inputs.safeMode = safe; }
  void SetVertexRibbonOrderList(const ZavListPtrZavDynFilletVertexRibbonOrder& orders) { _Inputs.SetOrders(orders); }

  const ZavCarriedList* GetCarriedInputs() const override { return &_Rounds; }
  // With three ribbons this gives 3, but 0 in redo mode. CreateSingleOperators loops over
  // GetCarriedInputs() instead and still meets all three.
  int GetNbInput() const override { return _RedoFeatureMode ? 0 : _Rounds.Size(); }
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  // Reached only with edges to work on; a part without any gets no new son.
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(int part, const ZavListPtrZavEdge& edges) override;
  void HandOver(int part, ZavRiloShapeOperator& son) override;
  int RunAllPassSpecificPart() override;

 private:
  ZavListPtrZavDynFilletRibbon GetRibbons() const;
  ZavListPtrZavDynFilletVertexRibbonOrder GetLocalOrders(int part) const;
  void CarryOrders(const ZavRiloShapeHyperNavigator& there, const ZavListPtrZavEdge& rounded);

  Inputs _Inputs;  // without edges and ribbons, which the context holds
  std::vector<std::unique_ptr<ZavVertexRibbonOrder>> _CarriedOrders;  // where else the caller's hold
  // Carry puts a new ribbon into the entry when the edges differ and leaves the old one as it was,
  // so a ribbon of the caller keeps its edges.
  ZavCarriedInputs<ZavCarriedRibbon<ZavDynEdgeFilletRibbon>> _Rounds;
};
