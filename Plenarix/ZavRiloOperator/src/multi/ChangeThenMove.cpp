/*
 * Gives features of a body new values and then moves cells of the outcome. The manifold editor
 * works first, and the cells to move are followed through its result before the mover is created.
 * Both inner operators go through the same helper, which runs them in the infrastructure of this
 * operator and throws if they give no body. Without moves, the changed body is the result.
 */
#include "ChangeThenMove.h"

#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavRiloInfra.h"

// The base class is initialised before the members, so edit.infra is read before edit is moved
// from.
ChangeThenMove::ChangeThenMove(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavPersistentBody* body,
                               Edit edit, const Changes& changes, const std::vector<CellMove>& moves)
    : ZavRiloShapeSingleCombineImpl(factory, ZavListPtrZavPersistentBody{body}, configuration, edit.infra),
      _Edit(std::move(edit)),
      _Changes(changes),
      _Moves(moves) {}

int ChangeThenMove::RunAllPassZavRiloShapeOperator() {
  ZavPersistentBody *before = GetInputPersistentBody(), *changed = GiveValues(before);
  if (_Moves.empty()) return SetResultBeforeRedoFeature(changed), 0;
  std::vector<CellMove> moves = _Moves;
  // The moves name cells of the input body, while the mover works on the changed one. A cell that
  // was split brings in its several images.
  for (CellMove& move : moves) {
    ZavListPtrZavCell images;
    for (ZavCell* cell : move.cells) GetPersistentCellInfra()->GetCellImages(cell, before, changed, images);
    move.cells = images;
  }
  const auto mover = _Edit.createMover(changed, moves);
  SetResultBeforeRedoFeature(RunInside(*mover));
  return 0;
}

ZavPersistentBody* ChangeThenMove::RunInside(ZavRiloShapeOperator& op) {
  _Edit.handOver(op);
  ZavPersistentBody* result = nullptr;
  if (GetLiveInfra().RunSameInfraOperator(&op, result, GetPersistentContext()) != 0 || !result)
    ZAV_THROW(InternalOperator);
  return result;
}

ZavListPtrZavFace ChangeThenMove::FacesOf(const ZavManifoldModification& change) {
  ZavListPtrZavFace faces;
  if (change.GetManifold()) change.GetManifold()->GetFaces(faces);
  return faces;
}

ZavPersistentBody* ChangeThenMove::GiveValues(ZavPersistentBody* body) {
  ZavListPtrZavCellManifold selected;
  for (const auto& change : _Changes)
    body->GetBody()->GetLiveBody()->GetCellManifolds(ZavListPtrZavCell(FacesOf(*change)), selected);
  // Two changes may concern the same feature, for instance two of its parameters.
  selected.RemoveDuplicates();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto editor = ZavCreateManifoldEditor(GetFactory(), &data, body, GetLiveInfra());
  if (!editor || editor->RetrieveManifoldUpdaters(selected) != S_OK) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  bool anyNew = false;
  for (const auto& change : _Changes) {
    HRESULT given = E_FAIL;
    for (ZavManifoldParameter* parameter : parameters) {
      ZavListPtrZavFace faces;
      if (parameter->GetDeclaration()) parameter->GetDeclaration()->GetFaces(faces);
      // Key and identifier alone do not tell two features of the same kind apart, so the faces
      // must agree too, in whatever order.
      if (parameter->GetKey() == change->GetWanted()->GetKey() && parameter->GetId() == change->GetWanted()->GetId() &&
          faces.IsSameSet(FacesOf(*change)))
        given = change->GiveTo(*parameter);
    }
    // Reached when no parameter matches as well as when the matching one refuses the value.
    if (given == E_FAIL) {
      ZavHoxInputError error("TopOpIntInvalidInput");
      error.AddParameter("the feature cannot get this value");
      GetPersistentCellInfra()->SetLastError(error.Clone(), ZavListPtrZavCell(FacesOf(*change)));
      ZAV_THROW(InternalOperator);
    }
    // Success codes other than S_OK are accepted but do not count as new. If nothing is new, the
    // editor is not run and the body itself is returned.
    anyNew |= given == S_OK;
  }
  return anyNew ? RunInside(*editor) : body;
}
