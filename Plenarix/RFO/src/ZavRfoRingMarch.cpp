#include "ZavRfoRingMarch.h"

#include <algorithm>
#include <cmath>

#include "ZavRfoBone.h"
#include "ZavRfoBoss.h"
#include "ZavRfoJoin.h"
#include "ZavTopRfoEdg.h"
#include "ZavTopRfoFac.h"
#include "ZavTopRfoWir.h"

std::vector<ZavRfoStride> ZavRfoRingMarch::Walk(const ZavTopRfoWir& wire, int first, const ZavMathLine& axis,
                                                const double* tolerance) {
  std::vector<ZavRfoStride> steps;
  const int size = wire.GetNbEdges();
  const ZavTopRfoEdg *start = wire.GetEdge(first), *second = wire.GetEdge(first % size + 1);
  const auto endsAt = [&](const ZavTopRfoVtx* vertex) {
    return second->GetStVertex() == vertex || second->GetEnVertex() == vertex;
  };
  const ZavTopRfoVtx* entry = endsAt(start->GetEnVertex()) ? start->GetStVertex() : start->GetEnVertex();
  for (int k = 0; k < size; ++k) {
    ZavTopRfoEdg* edge = wire.GetEdge((first - 1 + k) % size + 1);
    double low, high;
    const int variation = edge->GetAxialBehaviour(&axis, low, high, tolerance);
    const bool forwards = entry == edge->GetStVertex();
    entry = edge->GetOtherVertex(entry);
    ZavRfoRibbon* ribbon = wire.GetInsideFace(edge)->GetRibbon();
    steps.push_back({edge, forwards ? variation : -variation, wire.GetOutsideFace(edge), ribbon->CastToBone(),
                     ribbon->CastToJoin()});
  }
  return steps;
}

bool ZavRfoRingMarch::IsBossSide(const ZavTopRfoFac* face) const {
  return _CapTouches ? face == _Boss.GetCap() : _Boss.IsFilletFace(face);
}

bool ZavRfoRingMarch::Accept(ZavRfoStride step) {
  if (step.variation == 2 && _State == Down && (!step.joint || step.joint->GetNbMaxTypeBones() < 3))
    step.variation = -2;
  bool accepted = false;
  if (_OverTop)
    accepted = step.joint || !step.bone || (_Generation >= 2 && step.variation == 0) || std::abs(step.variation) == 2 ||
               step.variation == -1;
  if (_OverTop && step.bone && step.variation == -1) {
    _OverTop = false;
    _Current = 1;
    _State = Down;
  } else if (!_OverTop) {
    switch (_State) {
      case Beside:
        accepted = IsBossSide(step.outside) || (step.variation == -1 && Goes(Down));
        break;
      case Down:
        accepted = AcceptDown(step);
        break;
      case Lowest:
        accepted = AcceptLowest(step);
        break;
      case TurningUp:
        accepted = AcceptTurningUp(step);
        break;
      case Up:
        accepted = AcceptUp(step);
        break;
    }
  }
  _BoneBefore = step.bone;
  return accepted;
}

bool ZavRfoRingMarch::TakeLowest(ZavRfoJoin* joint, State next, bool doubtful) {
  Valley& valley = _Valleys[_Current];
  if (!joint || (valley.joint && valley.joint != joint)) return false;
  valley = {joint, doubtful};
  return Goes(next);
}

// The corner between this ribbon and the one before, when it lies on the boss.
ZavRfoJoin* ZavRfoRingMarch::FindCornerBefore(const ZavRfoStride& step) const {
  if (!step.bone || !_BoneBefore || step.bone == _BoneBefore || step.bone->CountCommonJoins(_BoneBefore) != 1)
    return nullptr;
  ZavRfoJoin* corner = step.bone->GetCommonJoin(_BoneBefore);
  return _Boss.TouchesRibbon(corner) ? corner : nullptr;
}

bool ZavRfoRingMarch::AcceptDown(const ZavRfoStride& step) {
  switch (step.variation) {
    case -1:
      return true;
    case -2:
      return TakeLowest(step.joint, Lowest);
    case -3:
      return TakeLowest(step.joint, TurningUp);
    case 1:
      return !_Valleys[_Current].joint && TakeLowest(FindCornerBefore(step), Up);
    default:
      break;
  }
  if (_Current == 1 && step.bone && step.variation == 0) return Goes(Up);
  if (step.joint && step.joint->GetNbMaxTypeBones() > 2)
    return _Valleys[_Current].joint = nullptr, TakeLowest(step.joint, Lowest, true);
  return _Current == 0 && _Generation >= 3 && step.variation == 0 && step.edge->GetLength() < _ShortEdge;
}

bool ZavRfoRingMarch::AcceptLowest(const ZavRfoStride& step) {
  if (step.joint && step.joint != _Valleys[_Current].joint) return false;
  if (step.bone) return step.variation == 1 && Goes(Up);
  if (_Current == 0 && step.joint && _Generation >= 1 && _Boss.IsFilletFace(step.outside)) {
    _Valleys[0] = {};
    return Goes(Beside);
  }
  return true;
}

bool ZavRfoRingMarch::AcceptTurningUp(const ZavRfoStride& step) {
  Valley& valley = _Valleys[_Current];
  if (_Current == 0) return step.bone && step.variation == -2 && Goes(Up);
  if (step.joint && step.joint != valley.joint) return false;
  if (!step.bone) return true;
  if (step.variation == 0) return valley.doubtful = true;
  return step.variation == 1 && Goes(Up);
}

bool ZavRfoRingMarch::AcceptUp(const ZavRfoStride& step) {
  if (_Current == 1) return step.variation == 0 || step.variation == 1;
  if (step.bone) return step.variation == 1;
  if (step.joint) _OverTop = true;
  return true;
}

ZavListPtrZavRfoJoin ZavRfoRingMarch::GetLowestJoints() const {
  ZavListPtrZavRfoJoin joints;
  for (const Valley& valley : _Valleys) {
    if (!valley.joint || valley.doubtful) continue;
    const int nbMain = valley.joint->GetNbMaxTypeBones(), nbAll = valley.joint->GetNbBoneFillets();
    if ((nbMain <= 2 || nbMain == nbAll) && (nbMain != 2 || nbAll <= 3)) joints.AppendIfAbsent(valley.joint);
  }
  return joints;
}

ZavListPtrZavRfoJoin ZavRfoRingMarch::FindLowestBetween(const std::vector<ZavRfoStride>& steps,
                                                        const ZavListPtrZavRfoJoin& crossings) {
  enum { AtCrossing, Down, Lowest, Up, Elsewhere } state = AtCrossing;
  ZavListPtrZavRfoJoin lowest;
  for (const ZavRfoStride& step : steps) {
    const bool crosses = step.joint && crossings.Contains(step.joint);
    bool accepted = true;
    switch (state) {
      case AtCrossing:
        if (crosses) break;
        accepted = step.variation == -1;
        state = Down;
        break;
      case Down:
        if (step.variation == -1) break;
        if (step.variation == 0 || step.variation == 1) {
          state = Elsewhere;
          break;
        }
        accepted = step.variation == -2 && step.joint;
        if (accepted) lowest.AppendIfAbsent(step.joint);
        state = Lowest;
        break;
      case Lowest:
        accepted = step.joint ? lowest.Contains(step.joint) : !step.bone || step.variation == 1;
        if (step.bone) state = Up;
        break;
      case Up:
        accepted = !step.bone || step.variation == 1;
        if (step.joint) state = crosses ? AtCrossing : Elsewhere;
        break;
      case Elsewhere:
        if (crosses) state = AtCrossing;
        break;
    }
    if (!accepted) return {};
  }
  return lowest;
}
