#pragma once
// How the operators that build ribbons tell a tracker which faces each of them made.

#include "OperatorKernel.h"
#include "ZavRibbonsReorderTracker.h"

template <class Ribbon>
void ZavTellTracker(ZavRibbonsReorderTracker* tracker, ZavGeoFactory& factory, const KernelResult& made,
                    const std::vector<Ribbon>& ribbons) {
  if (!tracker) return;
  for (const Ribbon& ribbon : ribbons) {
    ZavListPtrZavFace faces;
    for (const TopoDS_Edge& edge : ribbon.edges)
      for (const TopoDS_Shape& face : made.history->Generated(edge))
        if (ZavCell* cell = ZavCellOf(factory, face); cell && cell->GetAsFace())
          faces.AppendIfAbsent(cell->GetAsFace());
    tracker->AppendRibbon(faces);
  }
}
