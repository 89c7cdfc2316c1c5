/*
 * Follows a cell of a result back through the journal to the cells it came from, which needs Init
 * first: without a result no origins are given.
 */
#include "ZavHoxCellTracker.h"

#include "ZavHoxJournalList.h"

void ZavHoxCellTracker::GetOrigins(ZavCell* cell, ZavListPtrZavCell& origins) const {
  if (!cell || !_Result || !_Result->Contains(cell)) return;
  ZavListPtr<ZavHoxJournalItem> items;
  if (_Journal) _Journal->SearchReportsAbout(cell, items);
  bool made = false;
  // A report may name the cell as a source only; unless one lists it as an outcome, the cell is
  // its own origin.
  for (const ZavHoxJournalItem* item : items) made |= item->GetLastObjs().Contains(cell);
  if (!made) return origins.Append(cell);
  ZavListPtrZavGeometry firsts;
  _Journal->FindFirsts(cell, firsts);
  for (ZavGeometry* first : firsts)
    if (ZavCell* origin = ZavCast<ZavCell>(first)) origins.Append(origin);
}

std::unique_ptr<ZavHoxCellTracker> ZavCreateCellTracker(const ZavSoftwareConfiguration*) {
  return std::make_unique<ZavHoxCellTracker>();
}
