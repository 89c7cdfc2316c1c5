/*
 * Connects a persistent context to the live operator that runs it, found by a dynamic cast of the
 * context's operator. Run options of that operator decide whether a best result is wanted, which
 * in turn affects how interruptions are reported and whether a best result body is stored.
 */
#include "ZavfynLiveContext.h"

#include "ZavError.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavfynLiveOperator.h"

static const ZavfynLiveOperator* LiveOperatorOf(const ZavfynPersistentContext& context) {
  return dynamic_cast<const ZavfynLiveOperator*>(context.GetPersistentExtTopOperator());
}

ZavfynLiveContext::ZavfynLiveContext(ZavBody& body, ZavPersistentExtTopOperator* op,
                                     ZavSoftwareConfiguration* configuration)
    : ZavfynPersistentContext(&body, op, configuration) {}

ZavfynLiveContext::ZavfynLiveContext(ZavGeoFactory& factory, ZavPersistentExtTopOperator& op,
                                     ZavSoftwareConfiguration* configuration)
    : ZavfynPersistentContext(&factory, &op, configuration) {}

ZavWumBaseServices* ZavfynLiveContext::GetWumBaseServices() const {
  const ZavfynLiveOperator* op = LiveOperatorOf(*this);
  return op ? op->GetWumBaseServices() : nullptr;
}

// Throws where GetWumBaseServices would return null, so callers can use the reference without a
// test.
ZavRiloInfra& ZavfynLiveContext::GetLiveInfra() const {
  ZavPersistentCellInfra* infra = GetPersistentCellInfra();
  ZavRiloInfra* live = infra ? infra->GetAsRiloInfra() : nullptr;
  if (!live) ZAV_THROW(InvalidInternalData);
  return *live;
}

bool ZavfynLiveContext::IsInterrupted(bool report, int checkpoint, const char* file) {
  const bool isInterrupted = ZavfynPersistentContext::IsInterrupted(report, checkpoint, file);
  // An interruption at checkpoint -1 is held back if a best result is wanted. The operator is
  // tested first because IsBestResultWanted throws without a live one.
  return isInterrupted && !(checkpoint == -1 && LiveOperatorOf(*this) && IsBestResultWanted(*this, false));
}

bool ZavfynLiveContext::IsBestResultWanted(const ZavfynPersistentContext& context, bool otherwise) {
  const ZavfynLiveOperator* op = LiveOperatorOf(context);
  if (!op) ZAV_THROW(InvalidInternalData);
  const ZavRiloShapeRunOptions* options = op->GetRunOptions();
  // The fallback counts only when the operator has no run options.
  return options ? options->IsBestResultAsked() : otherwise;
}

void ZavfynLiveContext::SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal) {
  if (IsBestResultWanted(*this, IsBestResultRequired())) SetBestResultPersistentBodyForLive(body, journal);
}
