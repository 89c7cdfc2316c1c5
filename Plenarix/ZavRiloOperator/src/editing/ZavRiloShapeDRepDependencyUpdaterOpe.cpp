#include "ZavRiloShapeDRepDependencyUpdaterOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavHoxnull.h"
#include "ZavRiloShapeDRepDependencyUpdaterImpl.h"

using Front = ZavRiloShapeDRepDependencyUpdaterOpe;
using Impl = ZavRiloShapeDRepDependencyUpdaterImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeDRepDependencyUpdaterOpe",
                                          &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeDRepDependencyUpdater;
}

void Front::AppendIntermediateBody(ZavBody* body, const ZavHoxJournalList* journal) {
  static_cast<Impl&>(*RequireExtensible()).AppendIntermediateBody(body, journal);
}

void Front::SetAllowRemovePattern(bool allow) {
  static_cast<Impl&>(*RequireExtensible()).SetAllowRemovePattern(allow);
}

std::unique_ptr<Front> ZavCreateRiloShapeDRepDependencyUpdaterOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                  ZavBody* body, const ZavListPtrZavFace& movingFaces) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data,
      std::make_unique<Impl>(factory, ZavListPtrZavBody{body}, data->GetSoftwareConfiguration(), movingFaces));
}
