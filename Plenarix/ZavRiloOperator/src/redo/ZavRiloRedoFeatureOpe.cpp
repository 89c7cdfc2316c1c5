#include "ZavRiloRedoFeatureOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavHoxnull.h"
#include "ZavRiloInfra.h"
#include "ZavfynTrace.h"

ZavHoxVirtualMetaClass& ZavRiloRedoFeatureOpe::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloRedoFeatureOpe", &ZavPersistentOperator::StaticMetaClass());
  return metaClass;
}

const ZavString* ZavRiloRedoFeatureOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::RiloRedoFeature;
}

std::unique_ptr<ZavRiloRedoFeatureOpe> ZavCreateRiloRedoFeatureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   ZavPersistentBody* body, ZavRiloInfra* infra,
                                                                   const ZavListPtrZavPersistentBody& initialBodies,
                                                                   int numOperatorId,
                                                                   ZavfynAgentInputDataCarrier* carrier) {
  if (!factory || !data || !infra || !infra->GetBodyFromPersistentBody(body)) return ZavHoxnull(), nullptr;
  constexpr int TraceNumber = 15;
  FYNTraceLevel1or2(TraceNumber, 0);
  auto op = std::make_unique<ZavRiloRedoFeatureOpe>(
      factory, *data, std::make_unique<ZavRiloRedoFeature>(*data, body, *infra, initialBodies, numOperatorId, carrier));
  FYNTraceLevel1or2(TraceNumber, 1);
  return op;
}
