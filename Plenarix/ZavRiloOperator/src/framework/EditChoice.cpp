#include "EditChoice.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "EditEffort.h"
#include "EditJudge.h"
#include "ZavLiveBody.h"
#include "ZavRefusals.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavTopOpInError.h"

// A result that cannot be right is none: better another way, or a refusal.
void EditChoice::Judge(EditTry& now, bool hasOthers) const {
  if (now.status != 0 || !now.result || !now.result->GetBody()) return;
  now.faults = EditJudge(_Op, *now.result).FindFaults(hasOthers);
  if (now.faults.IsWrong()) Refuse(now);
}

void EditChoice::Refuse(EditTry& now) const {
  now.status = 1;
  now.result = nullptr;
  _Op.SetPersistentBodyResultAndLastJournalResult(nullptr, nullptr);
  ZavRiloInfra& infra = _Op.GetLiveInfra();
  if (!now.faults.refusal.empty()) return infra.SetLastError(now.faults.refusal, now.faults.culprits);
  ZavTopOpInError error("TopOpIntBadTopology");
  error.AddReason(now.faults.wrong);
  infra.SetLastError(error.Clone(), now.faults.culprits);
}

static bool IsBetter(const EditTry& one, const EditTry& other) {
  if (one.status != 0 || other.status != 0) return one.status == 0 && other.status != 0;
  return one.faults.AreLessThan(other.faults);
}

// Two ways that come to the same solid leave little doubt.
static bool Agree(const EditTry& one, const EditTry& other) {
  if (one.status != 0 || other.status != 0 || !one.faults.MayBeMeant() || !other.faults.MayBeMeant()) return false;
  const ZavBody &first = *one.result->GetBody(), &second = *other.result->GetBody();
  return std::abs(first.GetVolume() - second.GetVolume()) < 1e-9 * std::abs(first.GetVolume()) &&
         std::abs(first.GetArea() - second.GetArea()) < 1e-9 * first.GetArea();
}

static bool WasRefusedAs(const EditTry& tried, ZavRefusal kind) {
  return tried.status != 0 && tried.error && tried.error->GetRefusal() == kind;
}

namespace {

// What the ways that were tried tell of those that are left.
class Outlook {
 public:
  bool IsHopeless(EditWay way) const {
    return (_MustLeaveFeatures && !EditWays::LeavesFeatures(way)) ||
           ((_NeedNotStay || (_WasWrong && !_HasResult)) && way == &EditWays::StayInPlace) ||
           (_MustLeaveNeighbours && way == &EditWays::TakeNeighboursOff) || HasTriedLongEnough();
  }
  // Where features that stay on the body better a result, they soon do.
  double GetEffortFor(EditWay way) const {
    constexpr double Soon = 0.3;
    return _FirstResult < HUGE_VAL && way == &EditWays::StayInPlace ? Soon : EditEffort::Enough;
  }
  // No other way comes to anything else, whether the features are on the body or not.
  static bool IsSettled(EditWay way, const EditTry& tried) {
    return way != &EditWays::EditInZone &&
           (WasRefusedAs(tried, ZavRefusal::NothingIsLeft) || WasRefusedAs(tried, ZavRefusal::NoRoomAhead));
  }
  void LearnFrom(EditWay way, const EditTry& tried);
  void LeaveFeatures() { _MustLeaveFeatures = true; }
  void LeaveNeighbours() { _MustLeaveNeighbours = true; }

 private:
  bool HasTriedLongEnough() const;
  bool IsHopelessWithoutMore(const EditTry& tried) const;

  const double _Start = EditEffort::Worked();
  double _FirstResult = HUGE_VAL;  // when it was there
  bool _MustLeaveFeatures = false, _MustLeaveNeighbours = false;
  bool _NeedNotStay = false;                   // or cannot
  bool _HasResult = false, _WasWrong = false;  // with features off
  std::unique_ptr<ZavError> _RefusedBefore;    // with features off
};

void Outlook::LearnFrom(EditWay way, const EditTry& tried) {
  if (tried.status == 0) _FirstResult = std::min(_FirstResult, EditEffort::Worked());
  if (EditWays::LeavesFeatures(way)) return;
  _MustLeaveFeatures |= IsHopelessWithoutMore(tried);
  // Sorting out all faces has no end with the features on the body either, which are more faces. And where all of these
  // are there, if at another width, none has to be spared.
  EditFaults others = tried.faults;
  others.resized.RemoveAll(), others.altered.RemoveAll();
  _NeedNotStay |= WasRefusedAs(tried, ZavRefusal::CrossingHasNoEnd) ||
                  WasRefusedAs(tried, ZavRefusal::OnTheWrongSide) || (tried.status == 0 && others.AreNone());
  // What got there only to be wrong would run through the same with the features on the body. But these may keep a size
  // then that they could not get back.
  _HasResult |= tried.status == 0;
  _WasWrong |= tried.faults.IsWrong() && tried.faults.resized.IsEmpty();
  if (tried.status != 0 && tried.error) _RefusedBefore = tried.error->Clone();
}

// Once there is a result, no further way begins when those since then have taken half as much again.
bool Outlook::HasTriedLongEnough() const {
  constexpr double Least = 0.4;  // what nobody minds
  return EditEffort::Worked() - _FirstResult > std::max(Least, (_FirstResult - _Start) / 2);
}

// Where features cannot come off and return, it helps little to take more of them; nor where the edit itself could not
// be done, with others off, for the same reason. What the judge refuses may depend on how they return.
bool Outlook::IsHopelessWithoutMore(const EditTry& tried) const {
  if (tried.status == 0 || !tried.error) return false;
  return tried.error->GetKey() == "TopOpInRemoveFeatureErrorLiveOpe_ERR_8418" ||
         WasRefusedAs(tried, ZavRefusal::FallsIntoPieces) ||
         (_RefusedBefore && !tried.faults.IsWrong() && !tried.error->GetParameters().empty() &&
          tried.error->GetParameters() == _RefusedBefore->GetParameters());
}

}  // namespace

// Whether fillets or chamfers went without a trace, as where a pocket is opened at the side and its corners get beyond.
bool EditChoice::HaveRibbonsGone(const EditTry& tried) const {
  const ZavLiveBody* live = _Op.GetInputBody()->GetLiveBody();
  return live && std::any_of(tried.faults.gone.begin(), tried.faults.gone.end(), [&](const ZavFace* face) {
           return ZavRiloBoneUtilities::IsRibbon(live->GetDeclarativeManifold(face));
         });
}

// Each way leaves some effort for the next one.
void EditChoice::Run(EditWay way, bool isLast) const {
  const EditEffort share(isLast ? EditEffort::Enough : EditEffort::Left(EditEffort::Enough) / 2);
  _Ways.Run(way);
}

int EditChoice::Run() {
  const std::vector<EditWay> ways = _Op.GetWays();
  _Ways.BeginRun();
  Outlook outlook;
  std::optional<EditTry> best;
  EditWay bestWay = nullptr;
  for (const EditWay way : ways) {
    if (best && EditEffort::IsSpent()) break;
    if (outlook.IsHopeless(way)) continue;
    {
      const EditEffort own(outlook.GetEffortFor(way));
      Run(way, way == ways.back());
    }
    EditTry& now = _Ways.Now();
    if (_Op.GetInterruptionRequested()) return Answer();
    if (now.faults.IsWrong()) {  // as was known beforehand
      Refuse(now);
      break;
    }
    Judge(now, ways.size() > 1 || _Op.MayLeaveFeaturesInPlace());
    if (now.status == 0 && now.faults.AreNone()) return Answer();
    if (ways.size() == 1) break;

    EditTry tried = _Ways.Take();
    const bool isSettled = Outlook::IsSettled(way, tried);
    const bool isConfirmed = best && Agree(tried, *best);
    const bool isCertain = isSettled || (isConfirmed && !HaveRibbonsGone(tried));
    if (isConfirmed) outlook.LeaveFeatures();  // on the body they may be cut off rather than go
    outlook.LearnFrom(way, tried);
    // Rounds beside a moved face were not in its way then; those beside an erased one may run on where it was.
    if (tried.status == 0 && !tried.faults.lost.IsEmpty() && !_Op.GetExpectation().removes) outlook.LeaveNeighbours();
    if (!best || IsBetter(tried, *best) || (isSettled && best->status != 0)) best = std::move(tried), bestWay = way;
    if (isCertain) break;
  }
  if (best) _Ways.PutBack(std::move(*best), bestWay);
  return Answer();
}

// What the run comes to with the current try.
int EditChoice::Answer() const {
  const EditTry& now = _Ways.Now();
  if (now.status != 0 && now.thrown) std::rethrow_exception(now.thrown);
  if (now.status == 0) WarnOf(now.faults);
  return now.status;
}

void EditChoice::WarnOf(const EditFaults& faults) const {
  ZavListPtrZavCell named(faults.lost);
  named.AppendIfAbsent(ZavListPtrZavCell(faults.resized));
  named.AppendIfAbsent(ZavListPtrZavCell(faults.altered));
  ZavRiloInfra& infra = _Op.GetLiveInfra();
  if (!named.IsEmpty() && !infra.GetLastWarning())
    infra.SetLastWarning("TopOpInWarningRedoFeatureLost_WNG_8807", named);
  if (!faults.vanished.IsEmpty() && !infra.GetLastWarning())
    infra.SetLastWarning("TopOpInWarningFacesWithoutRoom", ZavListPtrZavCell(faults.vanished));
}
