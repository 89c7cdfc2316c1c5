#pragma once
#include "ZavPersistentOperator.h"
#include "ZavRiloRedoFeature.h"

// Front of the redo of features. The result is the input body itself when nothing waits to come back.
//
//   auto op = ZavCreateRiloRedoFeatureOpe(factory, &data, edited, infra, {original}, number);
//   op->SetSelectedPersistentFaces(moved);
//   infra->RunSameInfraOperator(op.get(), result, context);
class ZavRiloRedoFeatureOpe : public ZavPersistentOperator {
 public:
  using ZavPersistentOperator::ZavPersistentOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString* GetDefaultOperatorId();
  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;

  // Nothing is rebuilt on these. Default: none.
  void SetPersistentFacesToKeep(const ZavListPtrZavPersistentFace& faces) { Get().facesToKeep = faces; }
  // What the user picked for the edit. Default: none.
  void SetSelectedPersistentFaces(const ZavListPtrZavPersistentFace& faces) { Get().selectedFaces = faces; }
  void SetRunOptions(ZavRiloShapeRunOptions* options) {
    Get().SetRunOptions(options);
  }  // stay the caller's; may be null
  // False after a run that threw because a pattern, stamp or draft waits, which nothing here can rebuild.
  bool GetRedoOutputIsOk() const { return Get().IsOutputOk(); }

 private:
  ZavRiloRedoFeature& Get() const { return static_cast<ZavRiloRedoFeature&>(*GetPersistentOperatorImpl()); }
};

// Null, and noted, when something is missing. The carrier stays the caller's and may be null.
std::unique_ptr<ZavRiloRedoFeatureOpe> ZavCreateRiloRedoFeatureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   ZavPersistentBody* body, ZavRiloInfra* infra,
                                                                   const ZavListPtrZavPersistentBody& initialBodies,
                                                                   int numOperatorId,
                                                                   ZavfynAgentInputDataCarrier* carrier = nullptr);

// Makes a recorded operator again; null for a record without body or of an unknown version.
extern "C" ZavTopOperator* ZavLoadRiloRedoFeature(ZavMathStream& stream);
