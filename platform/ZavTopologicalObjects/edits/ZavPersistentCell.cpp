#include "ZavPersistentCell.h"

#include "PersistentCellWalk.h"

bool ZavPersistentCell::IsAUnionPersistentCell() const {
  const auto came = _Body->_CameFrom.find(_Cell);
  return came != _Body->_CameFrom.end() && came->second.size() > 1 && CarriesIdentity(came->second.front().type);
}

bool ZavPersistentBody::Contains(const ZavCell* cell) const {
  return _Body ? _Body->Contains(cell) : _CellsOfRemovedBody.count(cell) > 0;
}

void ZavPersistentBody::GetAllCells(int dimension, ZavListPtrZavPersistentCell& cells) const {
  ZavListPtrZavCell plain;
  if (_Body) _Body->GetAllCells(dimension, plain);
  std::unordered_set<const ZavPersistentCell*> seen;
  for (ZavCell* cell : plain) {
    ZavPersistentCell* identity = _Infra->Identify(const_cast<ZavPersistentBody*>(this), cell);
    if (identity && seen.insert(identity).second) cells.Append(identity);
  }
}

void ZavPersistentBody::GetAllFaces(ZavListPtrZavPersistentFace& faces) const {
  ZavListPtrZavPersistentCell cells;
  GetAllCells(2, cells);
  for (ZavPersistentCell* cell : cells) faces.Append(static_cast<ZavPersistentFace*>(cell));
}

void ZavPersistentBody::ComputeIntersectionListWithAllCells(const ZavListPtrZavPersistentCell& cells,
                                                            ZavListPtrZavPersistentCell& common) const {
  for (ZavPersistentCell* cell : cells) {
    ZavListPtrZavCell here;
    _Infra->Follow(cell, this, false, false, here);
    if (here.Size() > 0) common.AppendIfAbsent(cell);
  }
}
