#include "ZavCarried.h"

#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"

ZavCarried::Cells ZavCarried::Edit(const Cells& cells) {
  if (cells.IsEmpty()) return {};
  _Source.Append(cells);
  Cells there = cells;
  if (_There) there.RemoveAll(), _There->ReplicateCells(cells, there);
  const Cells chosen = _Choice(there);
  _Edited.Append(chosen);
  return chosen;
}

ZavCarried::Cells ZavCarried::Refer(const Cells& cells) const {
  Cells there;
  for (ZavCell* cell : cells) {
    Cells images;
    if (_There->IsOffsetNavigator() || !_There->ReplicateCells(Cells{cell}, images) || images.IsEmpty())
      images = {cell};
    there.AppendIfAbsent(images);
  }
  return there;
}

void ZavCarried::Direction(ZavMathDirection& direction) const {
  if (_There) direction = _There->GetTransformation(_Source) * direction;
}

void ZavCarried::Plane(ZavMathPlane& plane) const {
  if (_There) plane = _There->ReplicateMathPlane(plane, _Source);
}

void ZavCarried::Move(ZavMathTransformation& move) {
  const ZavMathTransformation here = move;
  if (_There && !_There->ReplicateTransformation(here, _Source, move)) Refuse();
}

void ZavCarried::Offset(double& value) const {
  ZavFace* face = _There && !_Source.IsEmpty() ? _Source[1]->GetAsFace() : nullptr;
  if (face) value = _There->ReplicateThicknessValue(face, value);
}

void ZavCarried::Tool(ZavBody*& body) {
  if (!_There || !body) return;
  const ZavPersistentBody* copy = _There->ReplicatePersistentBody(_Infra->AppendInputBody(body), _Source);
  copy ? void(body = copy->GetBody()) : Refuse();
}

void ZavCarried::Skin(ZavBody*& skin) {
  if (!_There || !skin) return;
  ZavListPtrZavFace replaced;
  ZavRiloShapeUtilities::GetFaces(_Source, replaced);
  const ZavPersistentBody* copy = _There->ReplicateSkin(_Infra->AppendInputBody(skin), replaced);
  copy ? void(skin = copy->GetBody()) : Refuse();
}
