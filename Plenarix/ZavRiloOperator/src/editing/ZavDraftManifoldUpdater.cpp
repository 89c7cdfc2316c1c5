#include "ZavDraftManifoldUpdater.h"

#include "ZavLiveBody.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleDraftFaceOpe.h"

ZavPersistentBody* ZavDraftManifoldUpdater::ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  ZavListPtrZavDeclarativeManifold changed;
  for (const ZavManifoldParameter* parameter : GetChangedParameters())
    changed.AppendIfAbsent(parameter->GetDeclaration());
  if (changed.IsEmpty()) return body;
  ZavRiloInfra& infra = GetInfra();
  if (!body->GetBody()->GetLiveBody() && infra.CreateManifolds(body, nullptr, context, {GetBody()}) == E_FAIL)
    return nullptr;
  const ZavTopData data(infra.GetSoftwareConfiguration());
  const auto op = ZavCreateRiloShapeSingleDraftFaceOpe(infra.GetFactory(), &data, body, &infra);
  op->GetImpl()->SetAllowRemoveRedoFeature(false);  // what would be in the way is off already
  for (const ZavDeclarativeManifold* feature : changed) {
    const auto& draft = static_cast<const ZavDraftManifold&>(*feature);
    ZavfynDraftInputData::Data wanted;
    wanted.pullingDirection = draft.GetPullingDirection();
    for (const auto& parameter : _Parameters) {
      if (parameter->GetDeclaration() != feature) continue;
      if (const auto* angle = parameter->GetAs<ZavManifoldValue>()) wanted.angle = angle->GetValue();
      if (const auto* pulling = parameter->GetAs<ZavManifoldVector>()) wanted.pullingDirection = pulling->GetValue();
    }
    ZavListPtrZavFace faces, neutral;
    draft.GetFaces(faces);
    for (const ZavCellManifold* manifold : draft.GetNeutralCellManifolds()) manifold->GetFaces(neutral);
    wanted.faces = GetFacesNow(faces, body);
    wanted.neutralFaces = GetFacesNow(neutral, body);
    op->AppendInputDomain(wanted);
  }
  ZavPersistentBody* result = nullptr;
  return infra.RunSameInfraOperator(op.get(), result, context) == 0 ? result : nullptr;
}
