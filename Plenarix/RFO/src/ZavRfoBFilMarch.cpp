#include <cmath>

#include "ZavHoxnull.h"
#include "ZavRfoBFil.h"
#include "ZavRfoBoss.h"
#include "ZavRfoCtxt.h"
#include "ZavRfoJoin.h"
#include "ZavRfoRingMarch.h"
#include "ZavTopRfoFac.h"
#include "ZavTopRfoSki.h"
#include "ZavTopRfoWir.h"

void ZavRfoBFil::MarchBoss() {
  if (!_Boss) return ZavHoxnull();
  if (!_Valid || IsEmpty()) ThrowInvalidInput();
  UpdateSkin();
  const bool first = _Skin->GetNbWires() == 2 && _Skin->GetWire(1)->HasFace(_Boss->GetFirstFace());
  const bool second = _Skin->GetNbWires() == 2 && _Skin->GetWire(2)->HasFace(_Boss->GetFirstFace());
  ZavListPtrZavRfoJoin lowest;
  if (first != second) {
    ZavTopRfoWir& wire = *_Skin->GetWire(first ? 1 : 2);
    constexpr int FullCrossing = 4;
    const bool crossed = GetContext().GetMultiStifMode() && _Boss->GetCrossJoints().Size() == FullCrossing;
    lowest = crossed ? MarchCrossJoints(wire) : MarchRing(wire);
  }
  if (lowest.IsEmpty()) {
    AddAnomaly();
    _Valid = false;
  }
  _RJoins.Remove(lowest);
  _SkinUpToDate = false;
}

ZavListPtrZavRfoJoin ZavRfoBFil::MarchRing(ZavTopRfoWir& wire) {
  ZavRfoRingMarch march(*_Boss, wire.HasFaceAtVertex(_Boss->GetCap()), GetContext().GetBossMode(), GetResolution());
  int start = 1;
  while (start <= wire.GetNbEdges() && !march.IsBossSide(wire.GetOutsideFace(wire.GetEdge(start)))) ++start;
  if (start > wire.GetNbEdges()) return {};
  for (const ZavRfoStride& step : ZavRfoRingMarch::Walk(wire, start, _Boss->GetAxisLine()))
    if (!march.Accept(step)) return {};
  return march.GetLowestJoints();
}

ZavListPtrZavRfoJoin ZavRfoBFil::MarchCrossJoints(ZavTopRfoWir& wire) {
  const ZavMathLine& axis = _Boss->GetAxisLine();
  // Begins at the crossing that is nearest to the cap.
  const ZavTopRfoFac* highest = nullptr;
  const auto depth = [&](const ZavTopRfoFac* face) { return std::abs(axis.GetParam(face->GetInnerPoint())); };
  for (const ZavRfoJoin* join : _Boss->GetCrossJoints())
    if (join->GetNbFaces() == 1 && (!highest || depth(join->GetRfoFacs()[1]) < depth(highest)))
      highest = join->GetRfoFacs()[1];
  int start = 1;
  while (start <= wire.GetNbEdges() && wire.GetInsideFace(wire.GetEdge(start)) != highest) ++start;
  if (start > wire.GetNbEdges()) return {};
  const double tolerance = 100 * GetResolution();
  return ZavRfoRingMarch::FindLowestBetween(ZavRfoRingMarch::Walk(wire, start, axis, &tolerance),
                                            _Boss->GetCrossJoints());
}
