/*
 * Runs the move of a body's faces, from the lists in the context to a persistent body. A move of
 * the whole body is done as a plain transformation; otherwise the lists fill one ZavTopMoveFaces,
 * which the infrastructure runs. When that fails, the faces it names are searched for features
 * whose removal might help. A separate path moves the faces alone, without their neighbours, for a
 * run that is cut short.
 */
#include "ZavfynTransformFaceEngine.h"

#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavTopMoveFaces.h"
#include "ZavfynBodyUtil.h"

using FaceList = ZavfynTransformFaceInputFaceList;

// The inputs belong to the body as it was given; features may have gone since.
ZavListPtrZavFace ZavfynTransformFaceEngine::FacesInWorkBody(const ZavListPtrZavFace& faces) const {
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  ZavListPtrZavPersistentFace identities;
  // Faces of the input body are turned into identities and these into faces of the work body, so
  // the result can be shorter than the input, or empty.
  infra.GetListOfPersistentFacesInContainer(faces, _Context.GetInputPersistentBodyWithRibbons(), identities);
  ZavListPtrZavFace found;
  infra.GetListOfPersistentFacesRepresentation(identities, _Context.GetInputWorkPersistentBody(), found);
  return found;
}

bool ZavfynTransformFaceEngine::IsFullDomainMove(ZavMathTransformation& transformation) const {
  const ZavBody* work = _Context.GetPersistentCellInfra()->GetBodyFromPersistentBody(_Context.GetInputWorkPersistentBody());
  const auto* list = ZavfynAlgoElt::Next<FaceList>(_Context.GetFaceLists(), nullptr);
  // One list and no second: two lists with the same move are not taken as a whole and go the
  // longer way.
  if (!work || !list || list->kind != FaceList::Transformation || ZavfynAlgoElt::Next(_Context.GetFaceLists(), list)) return false;
  // On a box of six faces a list of five fails here, and transformation is left as it was.
  if (FacesInWorkBody(list->faces).Size() != work->GetNbCells(2)) return false;
  transformation = list->transformation;
  return true;
}

int ZavfynTransformFaceEngine::RunAllPassZavRiloShapeOperator(ZavPersistentBody*& result) {
  result = nullptr;
  _InTheWay.RemoveAll();
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  ZavPersistentBody* work = _Context.GetInputWorkPersistentBody();
  ZavBody* body = infra.GetBodyFromPersistentBody(work);
  if (!body) ZAV_THROW(InvalidInternalData);
  if (_Context.options.duplicateMode || _Context.options.pasteMode || _Context.HasRevolPrism() ||
      _Context.GetEdgeLists()->GetNbElts() + _Context.GetVertexLists()->GetNbElts() > 0)
    throw ZavInternalError("TopOpIntNotImplemented");

  if (ZavMathTransformation whole; IsFullDomainMove(whole)) {
    result = infra.CreatePersistentBodyFromTransfo(work, whole);
    return result ? 0 : 1;
  }

  ZavHoxJournalList journal(_Context.GetSoftwareConfiguration());
  const ZavTopData data(_Context.GetSoftwareConfiguration(), &journal);
  const std::unique_ptr<ZavTopMoveFaces> op = ZavCreateTopMoveFaces(_Context.GetFactory(), &data, body);
  bool any = false;
  for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context.GetFaceLists(), list));) {
    if (list->kind == FaceList::Skin) throw ZavInternalError("TopOpIntNotImplemented");
    const ZavListPtrZavFace faces = FacesInWorkBody(list->faces);
    // A Surface list has no move, and an identity is not worth a step. A list that is neither
    // Surface nor Transformation can give both a move and a new surface.
    const bool moves = list->kind != FaceList::Surface && !list->transformation.IsIdentity();
    if (moves && !faces.IsEmpty()) op->Append(faces, list->transformation), any = true;
    if (list->kind != FaceList::Transformation)
      for (ZavFace* face : faces) op->Append(face, list->surface), any = true;
  }
  if (!any) {
    // Nothing to do: the caller gets the work body itself, not a copy.
    result = work;
    return 0;
  }
  result = infra.RunTopOperator(op.get(), {work}, &_Context);
  if (result) return 0;
  // Must follow the failed run directly, as it reads the cells of the infrastructure's last error.
  FindFeaturesInTheWay();
  return 1;
}

// The refusal names faces; those that belong to fillets or other features could be taken off before another try.
void ZavfynTransformFaceEngine::FindFeaturesInTheWay() {
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  ZavPersistentBody* work = _Context.GetInputWorkPersistentBody();
  const ZavLiveBody* live = work->GetBody()->GetLiveBody();
  if (!live) return;
  ZavListPtrZavFace features;
  for (ZavCell* cell : infra.GetLastErrorCells()) {
    const ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(cell);
    if (feature && feature->IsContextual() && cell->GetAsFace()) features.Append(cell->GetAsFace());
  }
  infra.GetListOfPersistentFacesInContainer(features, work, _InTheWay);
}

ZavPersistentBody* ZavfynTransformFaceEngine::RunOnlyMovingFacesForBestResult(ZavHoxJournalList* journal) {
  ZavPersistentCellInfra& infra = *_Context.GetPersistentCellInfra();
  ZavListPtrZavPersistentBody moved;
  for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context.GetFaceLists(), list));) {
    ZavListPtrZavCell cells;
    cells.Append(FacesInWorkBody(list->faces));
    ZavPersistentBody* skin = infra.CreateExtractPersistentBody(_Context.GetInputWorkPersistentBody(), cells);
    if (!skin) continue;
    if (ZavPersistentBody* there = infra.CreatePersistentBodyFromTransfo(skin, list->transformation, journal)) moved.Append(there);
    // The skin was only a step on the way; the moved body made from it is what stays.
    infra.RemoveBody(skin);
  }
  // Lists count from one. No moved body gives null, a single one is returned as it is, and more
  // are merged.
  return moved.Size() == 1 ? moved[1] : moved.IsEmpty() ? nullptr : infra.CreateNewPersistentBodyByMergingPersistentBodyList(moved);
}
