// Where the ring around a boss was built last. Its border along the boss is walked edge by edge: it runs down to a
// corner and up again, over the top, and down and up once more. The ring opens at these lowest corners.
#include <algorithm>
#include <cmath>

#include "ZavHoxnull.h"
#include "ZavRfoBFil.h"
#include "ZavRfoBone.h"
#include "ZavRfoBoss.h"
#include "ZavRfoCtxt.h"
#include "ZavRfoJoin.h"
#include "ZavTopRfoEdg.h"
#include "ZavTopRfoFac.h"
#include "ZavTopRfoSki.h"
#include "ZavTopRfoVtx.h"
#include "ZavTopRfoWir.h"

namespace {

struct Stride {
  ZavTopRfoEdg* edge;
  int variation;  // of the height: see ZavTopRfoEdg::GetAxialBehaviour, in the sense of the walk
  const ZavTopRfoFac* outside;
  ZavRfoBone* bone;  // beside the edge, or else
  ZavRfoJoin* joint;
};

// Around the wire from one of its edges on.
std::vector<Stride> Walk(const ZavTopRfoWir& wire, int first, const ZavMathLine& axis,
                         const double* tolerance = nullptr) {
  std::vector<Stride> steps;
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

// Follows the heights around a ring.
class RingMarch {
 public:
  RingMarch(const ZavRfoBoss& boss, bool capTouches, int generation, double resolution)
      : _Boss(boss), _CapTouches(capTouches), _Generation(generation), _ShortEdge(50 * resolution) {}

  bool IsBossSide(const ZavTopRfoFac* face) const {
    return _CapTouches ? face == _Boss.GetCap() : _Boss.IsFilletFace(face);
  }
  bool Accept(Stride step);  // false when no such ring looks like this
  ZavListPtrZavRfoJoin GetLowestJoints() const;

 private:
  enum State { Beside, Down, Lowest, TurningUp, Up };
  struct Valley {
    ZavRfoJoin* joint = nullptr;
    bool doubtful = false;
  };
  bool Goes(State state) { return _State = state, true; }
  bool TakeLowest(ZavRfoJoin* joint, State next, bool doubtful = false);
  bool AcceptDown(const Stride& step);
  bool AcceptLowest(const Stride& step);
  bool AcceptTurningUp(const Stride& step);
  bool AcceptUp(const Stride& step);
  ZavRfoJoin* FindCornerBefore(const Stride& step) const;

  const ZavRfoBoss& _Boss;
  bool _CapTouches;
  int _Generation;
  double _ShortEdge;
  State _State = Beside;
  bool _OverTop = false;  // between the two valleys
  int _Current = 0;       // valley
  Valley _Valleys[2];
  ZavRfoBone* _BoneBefore = nullptr;
};

bool RingMarch::Accept(Stride step) {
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

bool RingMarch::TakeLowest(ZavRfoJoin* joint, State next, bool doubtful) {
  Valley& valley = _Valleys[_Current];
  if (!joint || (valley.joint && valley.joint != joint)) return false;
  valley = {joint, doubtful};
  return Goes(next);
}

// The corner between this ribbon and the one before, when it lies on the boss.
ZavRfoJoin* RingMarch::FindCornerBefore(const Stride& step) const {
  if (!step.bone || !_BoneBefore || step.bone == _BoneBefore || step.bone->CountCommonJoins(_BoneBefore) != 1)
    return nullptr;
  ZavRfoJoin* corner = step.bone->GetCommonJoin(_BoneBefore);
  return _Boss.TouchesRibbon(corner) ? corner : nullptr;
}

bool RingMarch::AcceptDown(const Stride& step) {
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

bool RingMarch::AcceptLowest(const Stride& step) {
  if (step.joint && step.joint != _Valleys[_Current].joint) return false;
  if (step.bone) return step.variation == 1 && Goes(Up);
  if (_Current == 0 && step.joint && _Generation >= 1 && _Boss.IsFilletFace(step.outside)) {
    _Valleys[0] = {};
    return Goes(Beside);
  }
  return true;
}

bool RingMarch::AcceptTurningUp(const Stride& step) {
  Valley& valley = _Valleys[_Current];
  if (_Current == 0) return step.bone && step.variation == -2 && Goes(Up);
  if (step.joint && step.joint != valley.joint) return false;
  if (!step.bone) return true;
  if (step.variation == 0) return valley.doubtful = true;
  return step.variation == 1 && Goes(Up);
}

bool RingMarch::AcceptUp(const Stride& step) {
  if (_Current == 1) return step.variation == 0 || step.variation == 1;
  if (step.bone) return step.variation == 1;
  if (step.joint) _OverTop = true;
  return true;
}

ZavListPtrZavRfoJoin RingMarch::GetLowestJoints() const {
  ZavListPtrZavRfoJoin joints;
  for (const Valley& valley : _Valleys) {
    if (!valley.joint || valley.doubtful) continue;
    const int nbMain = valley.joint->GetNbMaxTypeBones(), nbAll = valley.joint->GetNbBoneFillets();
    if ((nbMain <= 2 || nbMain == nbAll) && (nbMain != 2 || nbAll <= 3)) joints.AppendIfAbsent(valley.joint);
  }
  return joints;
}

// The corners that lie lowest between the stiffeners that cross a ring; none when it looks otherwise.
ZavListPtrZavRfoJoin FindLowestBetween(const std::vector<Stride>& steps, const ZavListPtrZavRfoJoin& crossings) {
  enum { AtCrossing, Down, Lowest, Up, Elsewhere } state = AtCrossing;
  ZavListPtrZavRfoJoin lowest;
  for (const Stride& step : steps) {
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

}  // namespace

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
  RingMarch march(*_Boss, wire.HasFaceAtVertex(_Boss->GetCap()), GetContext().GetBossMode(), GetResolution());
  int start = 1;
  while (start <= wire.GetNbEdges() && !march.IsBossSide(wire.GetOutsideFace(wire.GetEdge(start)))) ++start;
  if (start > wire.GetNbEdges()) return {};
  for (const Stride& step : Walk(wire, start, _Boss->GetAxisLine()))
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
  return FindLowestBetween(Walk(wire, start, axis, &tolerance), _Boss->GetCrossJoints());
}
