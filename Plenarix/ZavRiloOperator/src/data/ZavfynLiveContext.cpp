#include "ZavfynLiveContext.h"

#include "ZavError.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeRunOptions.h"

static ZavRiloShapeExtTopOperator* LiveOperatorOf(const ZavfynPersistentContext& context) {
  ZavPersistentExtTopOperator* op = context.GetPersistentExtTopOperator();
  return op ? op->CastToZavRiloShapeExtTopOperator() : nullptr;
}

ZavfynLiveContext::ZavfynLiveContext(ZavBody& body, ZavRiloShapeExtTopOperator* op,
                                     ZavSoftwareConfiguration* configuration)
    : ZavfynPersistentContext(&body, op, configuration) {}

ZavfynLiveContext::ZavfynLiveContext(ZavGeoFactory& factory, ZavRiloShapeExtTopOperator& op,
                                     ZavSoftwareConfiguration* configuration)
    : ZavfynPersistentContext(&factory, &op, configuration) {}

ZavWumBaseServices* ZavfynLiveContext::GetWumBaseServices() const {
  const ZavRiloShapeExtTopOperator* op = LiveOperatorOf(*this);
  return op ? op->GetWumBaseServices() : nullptr;
}

ZavRiloInfra& ZavfynLiveContext::GetLiveInfra() const {
  ZavPersistentCellInfra* infra = GetPersistentCellInfra();
  ZavRiloInfra* live = infra ? infra->GetAsRiloInfra() : nullptr;
  if (!live) ZAV_THROW(InvalidInternalData);
  return *live;
}

bool ZavfynLiveContext::IsBestResultWanted(const ZavfynPersistentContext& context, bool otherwise) {
  const ZavRiloShapeExtTopOperator* op = LiveOperatorOf(context);
  if (!op) ZAV_THROW(InvalidInternalData);
  const ZavRiloShapeRunOptions* options = op->GetRunOptions();
  return options ? options->IsBestResultAsked() : otherwise;
}

void ZavfynLiveContext::SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal) {
  if (IsBestResultWanted(*this, IsBestResultRequired())) SetBestResultPersistentBodyForLive(body, journal);
}
