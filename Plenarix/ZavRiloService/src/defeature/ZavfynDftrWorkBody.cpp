#include "ZavfynDftrWorkBody.h"

#include <algorithm>

#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeUtilities.h"

ZavWallAnalyzer& ZavfynDftrWorkBody::GetWalls() {
  if (!_Walls) _Walls = std::make_unique<ZavWallAnalyzer>(*GetBody());
  return *_Walls;
}

ZavfynDftrWorkBody* ZavfynDftrWorkBody::Erase(const ZavListPtrZavFace& faces) {
  if (faces.IsEmpty()) return nullptr;
  ZavPersistentCellInfra& infra = *GetDefeatureContext().GetPersistentCellInfra();
  for (const bool straight : {false, true}) {
    ZavPersistentBody* erased = RunErase(faces, straight);
    if (erased && !HasLostOthers(faces, erased)) return new ZavfynDftrWorkBody(GetDefeatureContext(), erased);
    if (erased) infra.RemoveBody(erased);
  }
  return nullptr;
}

ZavPersistentBody* ZavfynDftrWorkBody::RunErase(const ZavListPtrZavFace& faces, bool straight) const {
  ZavfynDefeatureContext& context = GetDefeatureContext();
  ZavPersistentCellInfra& infra = *context.GetPersistentCellInfra();
  ZavHoxJournalList journal(context.GetSoftwareConfiguration());
  const ZavTopData data(context.GetSoftwareConfiguration(), &journal);
  const auto op = ZavCreateRiloShapeEraseFaceOpe(context.GetFactory(), &data, GetBody(), faces);
  if (!op) ZAV_THROW(InvalidInternalData);
  op->SetDRepBehavior(context.GetBehaviourManager().GetEditingBehaviour());
  op->SetAllowDimensionChange(false);
  op->SetClosureMode(2);
  op->SetAllowPartialErase(true);
  op->SetStraightRemoval(straight);
  if (ZavfynPersistentContext* own = op->GetPersistentOperatorImpl()->GetPersistentContext())
    own->SetInterruptCallback(context.GetInterruptCallback());
  ZavPersistentBody* erased = nullptr;
  try {
    erased = infra.RunTopOperatorRethrowingError(op.get(), {_Body}, &context);
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
  }
  if (erased == _Body) return nullptr;
  if (erased && (!op->GetClosureSuccess() || op->GetDimensionChanged())) infra.RemoveBody(erased);
  return erased;
}

// Faces that lay between the erased ones go with them.
bool ZavfynDftrWorkBody::HasLostOthers(const ZavListPtrZavFace& faces, ZavPersistentBody* after) const {
  const ZavPersistentCellInfra& infra = *GetDefeatureContext().GetPersistentCellInfra();
  ZavListPtrZavFace before, lost;
  GetBody()->GetAllFaces(before);
  for (ZavFace* face : before.Difference(faces)) {
    ZavListPtrZavCell images;
    if (!after->Contains(face)) infra.GetCellImages(face, _Body, after, images);
    if (!after->Contains(face) && images.IsEmpty()) lost.Append(face);
  }
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(lost), GetBody(), around);
  return !around.Difference(faces).IsEmpty();
}
