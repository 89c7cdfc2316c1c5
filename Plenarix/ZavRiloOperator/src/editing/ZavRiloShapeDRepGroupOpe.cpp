#include "ZavRiloShapeDRepGroupOpe.h"

#include "OperatorIdentifiers.h"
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

static constexpr int TraceNumber = 56;

std::unique_ptr<Front> ZavCreateRiloShapeDRepGroupOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}
