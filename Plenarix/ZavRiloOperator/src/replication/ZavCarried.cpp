/*
 * Carries the inputs of an edit over to another place through _There; without it, Edit and the
 * methods that change a value in place work on what they are given. Edit collects the original
 * cells in _Source, and the later calls for planes, moves, offsets, tools and skins use them as
 * reference, so Edit has to come first.
 */
#include "ZavCarried.h"

#include "ZavHoxJournalList.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"

ZavCarried::Cells ZavCarried::Edit(const Cells& cells) {
  if (cells.IsEmpty()) return {};
  _Source.Append(cells);
  Cells there = cells;
  // The list is emptied first so that only images reach _Choice, not the originals.
  if (_There) there.RemoveAll(), _There->ReplicateCells(cells, there);
  const Cells chosen = _Choice(there);
  _Edited.Append(chosen);
  return chosen;
}

ZavCarried::Cells ZavCarried::Refer(const Cells& cells) const {
  Cells there;
  for (ZavCell* cell : cells) {
    Cells images;
    // A cell with no image stands for itself, so no input is dropped.
    if (_There->IsOffsetNavigator() || !_There->ReplicateCells(Cells{cell}, images) || images.IsEmpty())
      images = {cell};
    there.AppendIfAbsent(images);
  }
  return there;
}

void ZavCarried::Direction(ZavMathDirection& direction) const {
  if (_There) direction = GetWay() * direction;
}

void ZavCarried::Plane(ZavMathPlane& plane) const {
  if (_There) plane = _There->ReplicateMathPlane(plane, _Source);
}

void ZavCarried::Move(ZavMathTransformation& move) {
  const ZavMathTransformation here = move;
  if (_There && !_There->ReplicateTransformation(here, _Source, move)) Refuse();
}

void ZavCarried::Offset(double& value) const {
  // Only the first source cell is looked at; if it is not a face, the value stays as it is.
  ZavFace* face = _There && !_Source.IsEmpty() ? _Source[1]->GetAsFace() : nullptr;
  if (face) value = _There->ReplicateThicknessValue(face, value);
}

void ZavCarried::Tool(ZavPersistentBody*& body) {
  if (!_There || !body) return;
  body = _There->ReplicatePersistentBody(body, _Source);
  if (!body) Refuse();
}

void ZavCarried::Tool(ZavBody*& body) {
  ZavPersistentBody* copy = _There && body ? _Infra->AppendInputBody(body) : nullptr;
  if (!copy) return;
  Tool(copy);
  // After a refusal copy is null and the caller keeps its own body.
  if (copy) body = copy->GetBody();
}

void ZavCarried::Skin(ZavBody*& skin, ZavListPtrZavFace* faces) {
  if (!_There || !skin) return;
  ZavListPtrZavFace replaced;
  ZavRiloShapeUtilities::GetFaces(_Source, replaced);
  ZavHoxJournalList copies(_Infra->GetSoftwareConfiguration());
  const ZavPersistentBody* copy = _There->ReplicateSkin(_Infra->AppendInputBody(skin), replaced, &copies);
  if (!copy) return Refuse();
  skin = copy->GetBody();
  if (!faces) return;
  // The list is both input and output, so it is copied before being cleared; the journal then
  // leads from the given faces to those of the copy.
  const ZavListPtrZavFace given = *faces;
  faces->RemoveAll();
  ZavRiloShapeUtilities::GetLastFaces(given, &copies, *faces);
}
