#pragma once
#include "ZavHoxnull.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRemoveSpecificFeature.h"
#include "ZavRiloShapeOperator.h"
#include "ZavfynTrace.h"

// Front of the removers. Every kind has one of its own, which adds its options and its identity.
//
//   auto remover = ZavCreateRiloRemoveFilletOpe(factory, &data, body, fillets, infra, numOperatorId);
//   remover->SetPartialRemoveAllowed(true);
//   infra->RunSameInfraOperator(remover.get(), bared, context);
//   remover->GetListOfManifoldsFailedToRemove(stillThere);
class ZavRiloRemoveSpecificFeatureOpe : public ZavRiloShapeOperator {
 public:
  ZavRiloRemoveSpecificFeatureOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                  std::unique_ptr<ZavRiloRemoveSpecificFeature> implementation)
      : ZavRiloShapeOperator(factory, data, std::move(implementation)) {}
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }

  void SetSimulationMode(bool simulate) {
    Tell([&](auto& remover) { remover.SetSimulationMode(simulate); });
  }
  void SetPartialRemoveAllowed(bool allow) {
    Tell([&](auto& remover) { remover.SetPartialRemoveAllowed(allow); });
  }
  void SetFollowersCreation(bool create) {
    Tell([&](auto& remover) { remover.SetFollowersCreation(create); });
  }
  void SetPersistentLimitingBodies(const ZavListPtrZavPersistentBody& bodies) {
    Tell([&](auto& remover) { remover.SetPersistentLimitingBodies(bodies); });
  }

  ZavPersistentBody* GetInputPersistentBody() const;  // null without implementation
  // These append to the caller's list.
  void GetAllFacesToRemove(ZavListPtrZavFace& faces) const {
    Tell([&](auto& remover) { faces.Append(remover.GetAllFacesToRemove()); });
  }
  void GetListOfManifoldsFailedToRemove(ZavListPtrZavManifold& manifolds) const {
    Tell([&](auto& remover) { manifolds.Append(remover.GetListOfManifoldsFailedToRemove()); });
  }
  void GetPersistentLimitingBodies(ZavListPtrZavPersistentBody& bodies) const {
    Tell([&](auto& remover) { remover.GetPersistentLimitingBodies(bodies); });
  }
  ZavRiloFeatureFollowers TakeFeatureFollowers();  // the caller's from now on; once

 protected:
  ZavRiloRemoveSpecificFeature* GetRemover() const {  // null, and noted, without implementation
    return static_cast<ZavRiloRemoveSpecificFeature*>(GetLiveImplementation());
  }
  template <class Call>
  void Tell(Call call) const {
    if (ZavRiloRemoveSpecificFeature* remover = GetRemover()) call(*remover);
  }
};

// What the creator of every kind does. Null, and noted, when something is missing.
template <class Front, class Implementation, class Features>
std::unique_ptr<Front> ZavCreateRiloRemoveSpecificOpe(int traceNumber, ZavGeoFactory* factory, const ZavTopData* data,
                                                      ZavPersistentBody* body, const Features& features,
                                                      ZavRiloInfra* infra, int numOperatorId) {
  if (!factory || !data || !infra || !infra->GetBodyFromPersistentBody(body)) return ZavHoxnull(), nullptr;
  FYNTraceLevel1or2(traceNumber, 0);
  auto front = std::make_unique<Front>(factory, *data,
                                       std::make_unique<Implementation>(*data, body, features, *infra, numOperatorId));
  FYNTraceLevel1or2(traceNumber, 1);
  return front;
}
