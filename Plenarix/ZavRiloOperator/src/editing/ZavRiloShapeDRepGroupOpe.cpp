#include "ZavRiloShapeDRepGroupOpe.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeDRepGroupImpl.h"
#include "ZavRiloShapeMultiFrame.h"

using Front = ZavRiloShapeDRepGroupOpe;
using Impl = ZavRiloShapeDRepGroupImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeDRepGroupOpe",
                                          &ZavRiloShapeModifyFaceOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeDRepGroupOpe;
}

HRESULT Front::AppendGroup(const ZavListPtrZavCellManifold& manifolds, const ZavListPtrZavCellManifold& contextual,
                           const std::vector<short>& contextualFlags, ZavManifoldAttribute* attribute) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation || manifolds.IsEmpty() || manifolds.Contains(nullptr)) return E_FAIL;
  implementation->toCreate.push_back(
      {manifolds, contextual, contextualFlags, SharedPtr<ZavManifoldAttribute>(attribute)});
  return S_OK;
}

HRESULT Front::RemoveGroup(ZavCellManifoldGroup* group) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation && group && implementation->toRemove.AppendIfAbsent(group) ? S_OK : E_FAIL;
}

HRESULT Front::RemoveGroup(const ZavListPtrZavCellManifoldGroup& groups) {
  return std::all_of(groups.begin(), groups.end(), [&](auto* group) { return RemoveGroup(group) == S_OK; }) ? S_OK
                                                                                                            : E_FAIL;
}

static constexpr int TraceNumber = 56;

std::unique_ptr<Front> ZavCreateRiloShapeDRepGroupOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavLoadRiloShapeDRepGroupOpe(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeDRepGroupOpe(recorded.factory, &recorded.data, recorded.GetBody());
    if (!front) return front;
    Impl& implementation = *ZavImplementationOf<Impl>(*front);
    implementation.toCreate = std::move(inputs.toCreate);
    inputs.toRemove.RemoveNulls();
    implementation.toRemove = inputs.toRemove;
    inputs.others.GiveTo(*front);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeDRepGroupOpe)
