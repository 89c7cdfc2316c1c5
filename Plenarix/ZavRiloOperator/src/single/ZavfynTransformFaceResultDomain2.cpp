/*
 * Drafts the faces next to given neutral faces by running a single draft operator in the context's
 * infrastructure. Null comes back when there is nothing to draft or no operator could be created,
 * so the caller has to keep its own body; a missing context, factory or geometry throws instead.
 * When the live operator holds base service definitions, its services go to the draft before it
 * runs.
 */
#include "ZavfynTransformFaceResultDomain2.h"

#include <cmath>

#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeSingleDraftFaceOpe.h"
#include "ZavTolerance.h"
#include "ZavWumBaseServices.h"
#include "ZavfynXTrimUtil.h"

using Domain = ZavfynTransformFaceResultDomain2;

ZavfynTransformFaceContext& Domain::GetTFContextWithCheck() const {
  if (!GetTFContext()) ZAV_THROW(InvalidInternalData);
  return *GetTFContext();
}

// Null, with a note, without any operator.
ZavRiloShapeExtTopOperator* Domain::GetLiveOperator() const {
  ZavPersistentExtTopOperator* op = GetTFContextWithCheck().GetPersistentExtTopOperator();
  if (!op) ZavHoxnull();
  return op ? op->CastToZavRiloShapeExtTopOperator() : nullptr;
}

ZavPersistentBody* Domain::DraftAdjacentFaces(ZavPersistentBody* body, const ZavListPtrZavFace& neutralFaces,
                                              double angle, const ZavMathVector& pulling, ZavHoxJournalList* journal) {
  if (!body || neutralFaces.IsEmpty()) return nullptr;
  ZavfynTransformFaceContext& context = GetTFContextWithCheck();
  ZavGeoFactory* factory = context.GetFactory();
  if (!factory) ZAV_THROW(InvalidInternalData);
  // The size alone counts, so negative angles go on; an angle of 0 gives null, not the unchanged
  // body.
  if (std::abs(angle) < factory->GetTolerance()->GetEpsilonAngle()) return nullptr;

  // What the body knows of its faces lets the draft find the features on them.
  ZavPersistentBody* origin = context.GetInputWorkPersistentBody();
  if (origin && origin->GetBody() && origin->GetBody()->GetLiveBody())
    context.RunCreateManifolds(body, nullptr, {origin});
  ZavPersistentCellInfra& infra = *context.GetPersistentCellInfra();
  const ZavBody* geometry = infra.GetBodyFromPersistentBody(body);
  if (!geometry || !infra.GetAsRiloInfra()) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavFace sides;
  ZavfynXTrimUtil::FindAdjacentFacesToListOfFaces(geometry, neutralFaces, sides);
  if (sides.IsEmpty()) return nullptr;

  // The draft gets a journal of its own, so that the caller's receives entries only after status
  // 0. Journal and data are declared before the draft and thus outlive it.
  ZavHoxJournalList made(context.GetSoftwareConfiguration());
  const ZavTopData data(context.GetSoftwareConfiguration(), &made);
  const auto draft = ZavCreateRiloShapeSingleDraftFaceOpe(factory, &data, body, infra.GetAsRiloInfra());
  if (!draft) return nullptr;
  if (HasBaseServicesData()) TransferWumBaseServices(draft.get());
  draft->AppendInputDomain({sides, ZavMathDirection(pulling), angle, neutralFaces});
  ZavPersistentBody* result = nullptr;
  if (infra.RunSameInfraOperator(draft.get(), result, &context) == 0 && journal) made.Duplicate(journal);
  return result;
}

bool Domain::HasBaseServicesData() const {
  const ZavPersistentBody* whole = GetTFContextWithCheck().GetInputPersistentBodyWithRibbons();
  // The line above has already thrown if there is no context, so it can be used directly here.
  if (!whole || !GetTFContext()->GetLiveBodyHox(whole->GetBody())) return false;
  const ZavRiloShapeExtTopOperator* live = GetLiveOperator();
  return live && live->GetWumBaseServices() && !live->GetWumBaseServices()->GetDefinitions().empty();
}

void Domain::TransferWumBaseServices(ZavPersistentOperator* op) const {
  if (!op) return;
  const ZavRiloShapeExtTopOperator* live = GetLiveOperator();
  // An operator of another kind gives null here and is left as it is, without an error.
  auto* son = dynamic_cast<ZavRiloShapeOperator*>(op);
  if (live && son) son->SetWumBaseServices(live->GetWumBaseServices());
}
