#pragma once
#include "ZavRiloShapeSingleSkinImpl.h"
#include "ZavfynLiveExtrapolContext.h"

// Moves borders of one skin, or ends of one wire, by a length or up to a target.
class ZavRiloShapeSingleExtrapolImpl : public ZavRiloShapeSingleSkinImpl, public ZavfynLiveExtrapolContext::Receiver {
 public:
  using Context = ZavfynLiveExtrapolContext;
  ZavRiloShapeSingleExtrapolImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                 ZavSoftwareConfiguration* configuration);
  ZavRiloShapeSingleExtrapolImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                 ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);

  void AppendCells(const ZavListPtrZavCell& cells, double length, int type) override;
  void AppendEdgesUpToTarget(const ZavListPtrZavEdge& edges, ZavBody* target) override;
  void SetOptions(const Context::Options& options) { _Extension.Take(options); }

  struct Inputs {
    static constexpr short Newest = 5;
    Context::Options options;
    std::vector<Context::Recorded> inputs;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  void CheckBeforeRemoveFeature() override { ThrowIfBelongsToOffsetGroup(); }
  void ThrowIfBelongsToOffsetGroup() override;
  int RunAllPassZavRiloShapeOperator() override;

 private:
  using Input = ZavfynLiveCellsInputData;
  std::vector<const Input*> GetInputs(bool vertices) const;
  std::unique_ptr<ZavTopOperator> CreateSkinExtension(const ZavTopData& data, ZavBody* skin, bool beyondTargets) const;
  std::unique_ptr<ZavTopOperator> CreateWireExtension(const ZavTopData& data, ZavBody* wire) const;
  ZavPersistentBody* TrimTarget(ZavBody* target, ZavPersistentBody* cutter);
  ZavPersistentBody* TrimTargets(ZavPersistentBody* extended);
  ZavPersistentBody* CutAtCrossings(ZavPersistentBody* extended);

  Context _Extension;
};
