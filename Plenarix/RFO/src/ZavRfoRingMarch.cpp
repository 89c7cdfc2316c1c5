/*
 * Follows a ring profile of two valleys with a top between them, one stride at a time. Follow
 * adjusts the stride, lets Step move the state machine, then notes the faces beside the bottom;
 * TakeLowest records the joint of the current valley, and GetLowestJoints returns those that are
 * not doubtful. FindLowestBetween is independent of this state and judges a whole list of strides
 * at once.
 */
#include "ZavRfoRingMarch.h"

#include <algorithm>
#include <cmath>

#include "ZavCell.h"
#include "ZavHoxOutput.h"
#include "ZavRfoBoss.h"
#include "ZavRfoLists.h"
#include "ZavRibBone.h"
#include "ZavRibJoin.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"

bool ZavRfoRingMarch::Follow(const ZavRfoStride& stride) {
  ZavRfoStride step = stride;
  // On the way down, +2 is read as -2 and so can mark a bottom, unless the joint has three or more
  // bones of the largest type.
  if (_KnowsInflexions && step.variation == 2 && _State == Down && (!step.joint || step.joint->GetNbMaxTypeBones() < 3))
    step.variation = -2;
  if (!Step(step)) return false;
  // Read after Step, which may just have moved on to the second valley.
  Valley& valley = _Valleys[_Current];
  // Overwritten by each descending bone, so it ends as the last face before the bottom, whereas up
  // keeps the first face of the climb.
  if (step.bone && _State == Down) valley.down = step.inside;
  if (step.bone && _State == Up && !_OverTop && !valley.up) valley.up = step.inside;
  return true;
}

bool ZavRfoRingMarch::Step(const ZavRfoStride& step) {
  // _State still says Up while the top is crossed, so this flag has to be tested before the
  // switch.
  if (_OverTop) {
    if (step.joint || !step.bone || (_Generation >= 2 && step.variation == 0) || std::abs(step.variation) == 2)
      return true;
    if (step.variation != -1) return false;
    _OverTop = false;
    _Current = 1;
    return Goes(Down);
  }
  switch (_State) {
    case Beside:
      return IsBossSide(step.outside) || (step.variation == -1 && Goes(Down));
    case Down:
      return AcceptDown(step);
    case Lowest:
      return AcceptLowest(step);
    case TurningUp:
      return AcceptTurningUp(step);
    case Up:
      return AcceptUp(step);
  }
  return false;
}

bool ZavRfoRingMarch::TakeLowest(ZavRfoJoin* joint, State next, bool doubtful) {
  Valley& valley = _Valleys[_Current];
  // The same joint may be taken again, but a valley cannot have two different ones.
  if (!joint || (valley.joint && valley.joint != joint)) return false;
  valley.joint = joint, valley.doubtful = doubtful;
  return Goes(next);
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
      // A rise straight after the descent needs a corner between the two bones to act as the
      // bottom.
      return !_Valleys[_Current].joint && TakeLowest(FindCornerBefore(step), Up);
    default:
      break;
  }
  if (_Current == 1 && step.bone && step.variation == 0) return Goes(Up);
  // The old joint is cleared first, as TakeLowest would otherwise refuse a different one. Being
  // marked doubtful, the new one steers the march but is left out of the result.
  if (_Refined && step.joint && step.joint->GetNbMaxTypeBones() > 2)
    return _Valleys[_Current].joint = nullptr, TakeLowest(step.joint, Lowest, true);
  // In the first valley a flat edge is passed over if it is short enough.
  return _Current == 0 && _Generation >= 3 && step.variation == 0 && step.edge->GetLength() < _ShortEdge;
}

bool ZavRfoRingMarch::AcceptLowest(const ZavRfoStride& step) {
  if (step.joint && step.joint != _Valleys[_Current].joint) return false;
  if (step.bone) return step.variation == 1 && Goes(Up);
  // The bottom touches the boss fillet again, so the first valley is forgotten and the march
  // restarts beside the boss.
  if (_Current == 0 && step.joint && _Generation >= 1 && _Boss.IsFilletFace(step.outside)) {
    _Valleys[0] = {};
    return Goes(Beside);
  }
  return true;
}

bool ZavRfoRingMarch::AcceptTurningUp(const ZavRfoStride& step) {
  Valley& valley = _Valleys[_Current];
  // The first valley allows no further joint stride here: the very next one must be a bone with
  // -2.
  if (_Current == 0) return step.bone && step.variation == -2 && Goes(Up);
  if (step.joint && step.joint != valley.joint) return false;
  if (!step.bone) return true;
  // An assignment, not a comparison: a flat bone marks the valley as doubtful, is accepted and
  // leaves the state unchanged.
  if (step.variation == 0) return valley.doubtful = true;
  return step.variation == 1 && Goes(Up);
}

bool ZavRfoRingMarch::AcceptUp(const ZavRfoStride& step) {
  if (_Current == 1) return step.variation == 0 || step.variation == 1;
  if (step.bone) return step.variation == 1;
  // A joint ends the first climb and starts the crossing of the top.
  if (step.joint) _OverTop = true;
  return true;
}

ZavListPtrZavRfoJoin ZavRfoRingMarch::GetLowestJoints() const {
  ZavListPtrZavRfoJoin joints;
  const auto isDoubtful = [&](const Valley& valley) {
    const int nbMain = valley.joint->GetNbMaxTypeBones(), nbAll = valley.joint->GetNbBoneFillets();
    // When refined, 3 main bones out of 4 fillets are doubtful and 3 out of 3 are not; 2 out of 4
    // are doubtful and 2 out of 3 are not.
    return valley.doubtful || (_Refined && ((nbMain > 2 && nbMain != nbAll) || (nbMain == 2 && nbAll > 3)));
  };
  for (const Valley& valley : _Valleys)
    if (valley.joint && !isDoubtful(valley)) joints.AppendIfAbsent(valley.joint);
  return joints;
}

void ZavRfoRingMarch::TraceOutcome(ZavHoxOutput& output) const {
  const auto tag = [](const ZavTopRfoFac* face) { return face ? face->GetCell()->GetTag() : 0ul; };
  const auto tagOf = [](const ZavRfoJoin* joint) { return joint ? joint->GetTag() : 0ul; };
  output << "\nRFac_ExtDec = " << tag(_Valleys[0].down) << "\nRJoinMin1   = " << tagOf(_Valleys[0].joint)
         << "\nRFac_IntInc = " << tag(_Valleys[0].up) << "\nRFac_IntDec = " << tag(_Valleys[1].down)
         << "\nRJoinMin2   = " << tagOf(_Valleys[1].joint) << "\nRFac_ExtInc = " << tag(_Valleys[1].up);
}

// An empty list means either that no bottom was found or that some stride broke the pattern. A
// crossing, -1, -2 on joint J, a bone with +1 and another crossing yield J.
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
          // Going flat or rising without a bottom is no failure; strides are ignored until the
          // next crossing.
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
        // A joint that is not a crossing ends the climb, and the search waits for one that is.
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
