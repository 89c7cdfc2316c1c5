/*
 * Follows a profile that goes down and up twice, with a top in between, as a state machine fed one
 * stride at a time. _Current tells which valley is being crossed, and _Lowest keeps the joint
 * found at the bottom of each.
 */
#include "ZavRfoPairedMarch.h"

#include <cmath>
#include <utility>

#include "ZavHoxOutput.h"
#include "ZavRfoLists.h"
#include "ZavRibJoin.h"

bool ZavRfoPairedMarch::Follow(const ZavRfoStride& step) {
  const int v = step.variation;
  switch (_State) {
    case Beside:
      return IsBossSide(step.outside) || ((v == -1 || (v == 0 && step.joint)) && Goes(Down));
    case Down:
      return AcceptDown(step);
    case Turning:
      return AcceptTurning(step);
    case Lowest:
      return step.joint ? step.joint == _Lowest[_Current] : v == 1 && Goes(Up);
    case Up:
      // On the second climb joints no longer matter; flat or rising strides pass.
      if (_Current == 1) return v == 0 || v == 1;
      return step.joint ? Goes(OverTop) : v == 1;
    case OverTop:
      if (step.joint || std::abs(v) == 2) return true;
      // Switched before going down, so that the second descent fills its own entry of _Lowest.
      _Current = 1;
      return v == -1 && Goes(Down);
  }
  return false;
}

bool ZavRfoPairedMarch::AcceptDown(const ZavRfoStride& step) {
  const int v = step.variation;
  ZavRfoJoin*& lowest = _Lowest[_Current];
  if (std::abs(v) == 2) {
    if (!step.joint || (lowest && lowest != step.joint)) return false;
    lowest = step.joint;
    return Goes(Lowest);
  }
  if (step.joint && (std::abs(v) == 1 || _Current == 1)) {
    // This joint may be the bottom or a mere bend. It is held until a stride off the joint
    // decides: +1 makes it the lowest, -1 drops it and the descent goes on.
    _Turning = step.joint;
    return Goes(Turning);
  }
  if (v == -1) return true;
  // The profile rises with no joint stride in between, so the corner shared by the two bones
  // serves as the bottom; without one the stride is refused.
  if (v == 1 && !lowest) return (lowest = FindCornerBefore(step)) && Goes(Up);
  return _Current == 1 && v == 0 && step.bone && Goes(Up);
}

bool ZavRfoPairedMarch::AcceptTurning(const ZavRfoStride& step) {
  if (step.joint) return step.joint == _Turning;
  ZavRfoJoin* turned = std::exchange(_Turning, nullptr);
  if (step.variation == -1) return Goes(Down);
  if (step.variation != 1) return false;
  _Lowest[_Current] = turned;
  return Goes(Up);
}

ZavListPtrZavRfoJoin ZavRfoPairedMarch::GetLowestJoints() const {
  ZavListPtrZavRfoJoin joints;
  for (ZavRfoJoin* joint : _Lowest)
    if (joint) joints.AppendIfAbsent(joint);
  return joints;
}

void ZavRfoPairedMarch::TraceOutcome(ZavHoxOutput& output) const {
  const auto tag = [](const ZavRfoJoin* joint) { return joint ? joint->GetTag() : 0ul; };
  output << "\nRJoinMin1   = " << tag(_Lowest[0]) << "\nRJoinMin2   = " << tag(_Lowest[1]);
}
