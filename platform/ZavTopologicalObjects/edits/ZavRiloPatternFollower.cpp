/*
 * Keeps split cells and the pieces of each in two parallel lists, which must grow and shrink
 * together.
 */
#include "ZavRiloPatternFollower.h"

void ZavRiloPatternFollower::RemovePersistentCell(const ZavPersistentCell* cell) {
  ZavRiloContextualFeatureFollower::RemovePersistentCell(cell);
  for (ZavListPtrZavPersistentCell& pieces : _Pieces) pieces.Remove(cell);
  // Locate counts from 1 and gives 0 for an absent cell: one found at 3 has its pieces at index 2.
  if (const int at = _Subdivided.Locate(cell)) {
    _Subdivided.RemoveAt(at);
    _Pieces.erase(_Pieces.begin() + at - 1);
  }
}

void ZavRiloPatternFollower::StoreRepBeforeDeletePCellView(ZavPersistentCell* cell,
                                                           const ZavListPtrZavPersistentCell& pieces) {
  // A cell that is already known keeps its entry and gains only new pieces.
  if (_Subdivided.AppendIfAbsent(cell)) _Pieces.emplace_back();
  _Pieces[_Subdivided.Locate(cell) - 1].AppendIfAbsent(pieces);
}

void ZavRiloPatternFollower::GetSubdividedPCellsDatas(ZavListPtrZavPersistentCell& cells,
                                                      std::vector<ZavListPtrZavPersistentCell>& pieces) const {
  cells = _Subdivided;
  pieces = _Pieces;
}
