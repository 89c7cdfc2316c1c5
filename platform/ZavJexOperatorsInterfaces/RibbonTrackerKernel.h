#pragma once
// How the operators that build ribbons tell a tracker which faces each of them made.

#include "OperatorKernel.h"
#include "ZavHoxJournalList.h"
#include "ZavRibbonsReorderTracker.h"
#include "ZavTopOperator.h"

template <class Ribbon>
void ZavTellTracker(ZavRibbonsReorderTracker* tracker, const ZavTopOperator& op, const ZavBody& result,
                    const KernelResult& made, const std::vector<Ribbon>& ribbons) {
  if (!tracker) return;
  ZavGeoFactory& factory = *op.GetFactory();
  for (const Ribbon& ribbon : ribbons) {
    ZavListPtrZavFace faces;
    const auto take = [&](ZavGeometry* object) {
      ZavCell* cell = ZavCast<ZavCell>(object);
      if (cell && cell->GetAsFace() && result.Contains(cell)) faces.AppendIfAbsent(cell->GetAsFace());
    };
    for (const TopoDS_Edge& edge : ribbon.edges) {
      for (const TopoDS_Shape& face : made.history->Generated(edge)) take(ZavCellOf(factory, face));
      // Some faces are made anew while the result is brought into its form.
      ZavListPtr<ZavHoxJournalItem> items;
      if (faces.IsEmpty() && op.GetJournal()) op.GetJournal()->SearchReportsAbout(ZavCellOf(factory, edge), items);
      for (const ZavHoxJournalItem* item : items)
        for (ZavGeometry* last : item->GetLastObjs()) take(last);
    }
    tracker->AppendRibbon(faces);
  }
}
