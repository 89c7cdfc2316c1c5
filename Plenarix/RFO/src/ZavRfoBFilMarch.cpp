// How the ring of fillets around a boss is opened where it was built last.
#include <cmath>

#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavRfoBFil.h"
#include "ZavRfoBoss.h"
#include "ZavRfoLists.h"
#include "ZavRfoPairedMarch.h"
#include "ZavRfoRingMarch.h"
#include "ZavRibCtxt.h"
#include "ZavRibJoin.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibSki.h"
#include "ZavTopRibWir.h"
#include "ZavfynProjectPilot.h"

// Governs the written trace only; the march gives the same result with it or without it.
static bool IsTraced() {
  return ZavMathDebug::integerGetEnv("ZavRFO_DbgBari") != 0;
}

// Chooses the way to open the ring. Four crossings have a march of their own. Otherwise the paired
// march follows only if MarchRing opened nothing and the ring still holds one pair of joints.
void ZavRfoBFil::MarchBoss() {
  if (!_Boss) return ZavHoxnull();
  if (!_Valid || IsEmpty()) ThrowInvalidInput();
  constexpr int FullCrossing = 4;
  if (GetContext().GetMultiStifMode() && _Boss->ComputeCrossCount() == FullCrossing) return MarchCrossJoints();
  ZavRfoJoin* paired;
  if (MarchRing() == 0 && FindPairedJoin(paired)) MarchPairedJoints();
}

// A ring that looks otherwise than expected. One that closes in a point gets a second chance.
void ZavRfoBFil::MissMarch() {
  // The flag says whether a miss is final. For a ring that closes in a point MarchRing clears it,
  // so a first miss only sets it again and the bundle stays valid; a miss in MarchPairedJoints
  // then makes it invalid.
  AddAnomaly();
  if (_MarchFirstMiss) _Valid = false;
  _MarchFirstMiss = true;
}

// Taking the lowest joints out is what opens the ring. The skin is then out of date, unless the
// list was empty.
int ZavRfoBFil::Open(const ZavListPtrZavRfoJoin& lowest) {
  _RJoins.Remove(lowest);
  _SkinUpToDate = _SkinUpToDate && lowest.IsEmpty();
  return lowest.Size();
}

ZavTopRfoWir* ZavRfoBFil::FindBossWire() {
  UpdateSkin();
  const bool isRing = _Skin->GetNbWires() == 2;
  const bool first = isRing && _Skin->GetWire(1)->HasFace(_Boss->GetFirstFace());
  const bool second = isRing && _Skin->GetWire(2)->HasFace(_Boss->GetFirstFace());
  // The two differ only if exactly one of two wires holds the boss's first face. Any other number
  // of wires, or the face on both or neither, makes the bundle invalid.
  if (first != second) return _Skin->GetWire(first ? 1 : 2);
  AddAnomaly();
  _Valid = false;
  return nullptr;
}

// False when the border along the boss has no place to start, or looks otherwise.
static bool Follow(ZavRfoMarch& march, const ZavTopRfoWir& wire, const ZavMathLine& axis, int nbMore, bool finely) {
  // The walk has to begin at an edge with the boss on its outer side. If there is none, start ends
  // one past the last edge.
  int start = 1;
  while (start <= wire.GetNbEdges() && !march.IsBossSide(wire.GetOutsideFace(wire.GetEdge(start)))) ++start;
  if (start > wire.GetNbEdges()) return false;
  const std::vector<ZavRfoStride> strides = ZavRfoMarch::Walk(wire, start, axis, nullptr, nbMore, finely);
  if (IsTraced()) ZavRfoMarch::Trace(strides, ZavHoxOutput::GetOut());
  // Strides are handed over in walking order, and the first one refused ends the march.
  for (const ZavRfoStride& step : strides)
    if (!march.Accept(step)) return false;
  if (IsTraced()) march.TraceOutcome(ZavHoxOutput::GetOut());
  return true;
}

// Returns the number of joints opened. Zero from a ring that closes in a point lets MarchBoss go
// on to MarchPairedJoints.
int ZavRfoBFil::MarchRing() {
  UpdateSkin();
  ZavRfoJoin* paired;
  const bool closesInPoint = FindPairedJoin(paired);
  if (closesInPoint) {
    _MarchFirstMiss = false;
    const ZavRfoJoin* other = paired->GetPairedJoin();
    if (paired->GetNbFaces() != 1 && other->GetNbFaces() != 1) return 0;
    // Where the ring touches itself its two borders run together as one wire. They are split at
    // the paired corners because FindBossWire needs two.
    if (_Skin->GetNbWires() == 1) _Skin->SplitWire(paired->GetRfoFacs()[1], other->GetRfoFacs()[1], _Boss);
  }
  ZavTopRfoWir* wire = FindBossWire();
  if (!wire) return 0;
  const bool refined = GetContext().GetBossMarch();
  ZavRfoRingMarch march(*_Boss, wire->HasFaceAtVertex(_Boss->GetCap()), GetContext().GetBossMode(), refined,
                        GetResolution());
  if (!Follow(march, *wire, _Boss->GetAxisLine(), refined ? 0 : 1, false)) return MissMarch(), 0;
  _MarchFirstMiss = true;
  const int nbOpened = Open(march.GetLowestJoints());
  // A ring that closes in a point is spared here, since the paired march still has its turn.
  if (nbOpened == 0 && !closesInPoint) _Valid = false;
  return nbOpened;
}

void ZavRfoBFil::MarchPairedJoints() {
  // This is the last attempt, so a miss must count as final.
  _MarchFirstMiss = true;
  ZavTopRfoWir* wire = FindBossWire();
  if (!wire) return;
  ZavRfoPairedMarch march(*_Boss, wire->HasFaceAtVertex(_Boss->GetCap()));
  if (!Follow(march, *wire, _Boss->GetAxisLine(), 1, true)) return MissMarch();
  if (Open(march.GetLowestJoints()) == 0) _Valid = false;
}

void ZavRfoBFil::MarchCrossJoints() {
  const ZavTopRfoWir* wire = FindBossWire();
  if (!wire) return;
  const ZavMathLine& axis = _Boss->GetAxisLine();
  // Begins at the crossing that is nearest to the cap.
  const ZavTopRfoFac* highest = nullptr;
  // The sign is dropped, so of parameters 3 and -2 along the axis the second is the nearer one.
  const auto depth = [&](const ZavTopRfoFac* face) { return std::abs(axis.GetParam(face->GetInnerPoint())); };
  // Only crossings with a single face can serve as the start.
  for (const ZavRfoJoin* join : _Boss->GetCrossJoints())
    if (join->GetNbFaces() == 1 && (!highest || depth(join->GetRfoFacs()[1]) < depth(highest)))
      highest = join->GetRfoFacs()[1];
  int start = 1;
  while (start <= wire->GetNbEdges() && wire->GetInsideFace(wire->GetEdge(start)) != highest) ++start;
  if (start > wire->GetNbEdges()) return MissMarch();
  const double tolerance = 100 * GetResolution();
  const std::vector<ZavRfoStride> strides = ZavRfoMarch::Walk(*wire, start, axis, &tolerance);
  const ZavListPtrZavRfoJoin lowest = ZavRfoRingMarch::FindLowestBetween(strides, _Boss->GetCrossJoints());
  if (IsTraced()) {
    ZavRfoMarch::Trace(strides, ZavHoxOutput::GetOut());
    for (const ZavRfoJoin* joint : lowest) ZavHoxOutput::GetOut() << "\nRJoinMin   = " << joint->GetTag();
  }
  // Finding nothing to open is treated like a border that looks wrong.
  if (Open(lowest) == 0) MissMarch();
}
