/*
 * Builds the operator, forwards two settings to its implementation and restores it from a recorded
 * stream. The loader goes through the same creation function as a caller does, then applies the
 * volume mode and the remaining inputs, and at last gives the record itself to the implementation.
 */
#include "ZavRiloShapeDispatchBodyOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeDispatchBodyImpl.h"
#include "ZavRiloShapeFrame.h"

using Front = ZavRiloShapeDispatchBodyOpe;
using Impl = ZavRiloShapeDispatchBodyImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeDispatchBodyOpe",
                                          &ZavRiloShapeVectorialOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeDispatchBody;
}

// The static cast relies on the implementation behind this front being an Impl, which is what the
// creation function below pairs it with. Without an implementation the call does nothing.
void Front::SetCreateVolumeMode(bool create) {
  if (auto* implementation = static_cast<Impl*>(RequireExtensible())) implementation->SetCreateVolumeMode(create);
}
void Front::DisableDomainDispatch() {
  if (auto* implementation = static_cast<Impl*>(RequireExtensible())) implementation->DisableDomainDispatch();
}

std::unique_ptr<Front> ZavCreateRiloShapeDispatchBodyOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                         const ZavListPtrZavfynDispatchBodyInputData& entries,
                                                         const ZavListPtrZavRiloShapeBodySystem& systems,
                                                         bool absorption, bool preview) {
  return ZavCreateRiloShape<Front, Impl>(0, factory, data, ZavfynBodySystemUtil::GetBodyForOperatorConstructor(entries),
                                         entries, systems, absorption, preview);
}

std::unique_ptr<Front> ZavLoadRiloShapeDispatchBody(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, Impl::Inputs& in) {
    auto front = ZavCreateRiloShapeDispatchBodyOpe(recorded.factory, &recorded.data, in.entries, in.systems.Get(),
                                                   in.absorption, in.preview);
    // A failed creation is passed on as null, since the steps below dereference the front.
    if (!front) return front;
    front->SetCreateVolumeMode(in.createVolumes);
    in.others.GiveTo(*front);
    // The record is moved away last, because every step before this one still reads from it.
    static_cast<Impl*>(front->RequireExtensible())->OwnInputs(std::move(in));
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeDispatchBody)
