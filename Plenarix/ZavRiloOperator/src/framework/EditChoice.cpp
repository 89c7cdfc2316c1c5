#include "EditChoice.h"

#include <algorithm>
#include <cmath>
#include <iostream>
#include <optional>

#include "EditEffort.h"
#include "EditJudge.h"
#include "ZavRefusals.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavTopOpInError.h"
#include "ZavVoids.h"
#include "ZavWaysTaken.h"

// A result that cannot be right is none: better another way, or a refusal.
void EditChoice::Judge(EditTry& now, bool hasOthers) const {
  if (now.status != 0 || !now.result || !now.result->GetBody()) return;
  // With one way alone this tells of moves only. Faces that fill their way, or are copied, may get where nothing of the
  // rest tells what is right, and new rounds and bevels change those that they meet.
  const Expectation expected = _Op.GetExpectation();
  now.faults = EditJudge(_Op, *now.result).FindFaults(hasOthers || (expected.MovesFaces() && !expected.mayCut));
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

namespace {

// Once there is a result, no further way begins when those since then have taken half as much again, and none goes on
// for much longer: what leads to a better one takes no more than the first did. `MayKeepMore` tells the exception.
class TimeToCompare {
 public:
  void Begin() { _FirstResult = std::min(_FirstResult, EditEffort::Worked()); }
  bool IsOver() const { return EditEffort::IsSpent() || EditEffort::Worked() > _FirstResult + Share(); }
  double LeftForNext() const { return std::max(0., _FirstResult + 2 * Share() - EditEffort::Worked()); }

 private:
  double Share() const {
    constexpr double Least = 1;  // of work, which counts round faces high: most further ways take some tenths of it
    return std::max(Least, (_FirstResult - _Start) / 2);
  }

  const double _Start = EditEffort::Worked();
  double _FirstResult = HUGE_VAL;
};

}  // namespace

static bool WasRefusedAs(const EditTry& tried, ZavRefusal kind) {
  return tried.status != 0 && tried.error && tried.error->GetRefusal() == kind;
}

// No other way comes to anything else, whether the features are on the body or not.
static bool IsRefusedForGood(const EditTry& tried) {
  return WasRefusedAs(tried, ZavRefusal::NothingIsLeft) || WasRefusedAs(tried, ZavRefusal::NoRoomAhead);
}

static bool IsBetter(const EditTry& one, const EditTry& other) {
  if (one.status != 0) return other.status != 0 && IsRefusedForGood(one);  // the reason that tells most
  return other.status != 0 || one.faults.AreLessThan(other.faults);
}

// What stays on the body cannot fail to return. Where features that came off did, this way has its turn, however long
// the others took: it works soon or not at all.
static bool MayKeepMore(EditWay way, const EditTry& best) {
  return way == &EditWays::StayInPlace && best.status == 0 && best.faults.isIncomplete && !best.faults.lost.IsEmpty();
}

static const char* NameOf(EditWay way) {
  if (way == &EditWays::FollowInPlace) return "features follow in place";
  if (way == &EditWays::StayInPlace) return "features stay in place";
  if (way == &EditWays::TakeFeaturesOff) return "features come off";
  if (way == &EditWays::TakeNearSideOff) return "features of the near side come off";
  if (way == &EditWays::TakeNeighboursOff) return "features come off with their neighbours";
  if (way == &EditWays::TakeAllAroundOff) return "features come off with all around";
  if (way == &EditWays::BuildTogether) return "new ones and those that came off are built together";
  return "features in a zone come off";
}

// For developers: why a way was not taken at once, where the environment asks for it.
static void TellOutcome(EditWay way, const EditTry& tried) {
  if (!ZavAreWaysWanted()) return;
  std::cerr << "tried: " << NameOf(way) << " (work " << EditEffort::Worked() << "): ";
  if (tried.status != 0) {
    std::cerr << "refused: " << (tried.error ? tried.error->what() : "");
  } else {
    const EditFaults& faults = tried.faults;
    const std::pair<const char*, ZavListPtrZavFace> lists[] = {{"rounded edges", faults.roundedEdges},
                                                               {"resized", faults.resized},
                                                               {"altered", faults.altered},
                                                               {"lost", faults.lost},
                                                               {"displaced", faults.displaced},
                                                               {"gone", faults.gone.Difference(faults.swept)}};
    std::cerr << "a solid with faults:" << (faults.isIncomplete ? " incomplete" : "");
    for (const auto& [name, faces] : lists) {
      if (!faces.IsEmpty()) std::cerr << " " << name << " " << faces.Size();
      for (const ZavFace* face : faces) {
        const ZavMathPoint place = face->GetInnerPoint();
        std::cerr << " (" << place.GetX() << " " << place.GetY() << " " << place.GetZ() << ")";
      }
    }
  }
  std::cerr << "\n";
}

// Each way leaves some effort for the next one.
void EditChoice::Run(EditWay way, bool isLast, double most) const {
  const EditEffort share(std::min(most, isLast ? EditEffort::Enough : EditEffort::Left(EditEffort::Enough) / 2));
  _Ways.Run(way);
  if (const ZavPersistentBody* result = _Ways.Now().result) ZavNoteWay(NameOf(way), *result->GetBody());
}

int EditChoice::Run() {
  const std::vector<EditWay> ways = _Op.GetWays();
  _Ways.BeginRun();
  std::optional<EditTry> best;
  EditWay bestWay = nullptr;
  TimeToCompare time;
  for (const EditWay way : ways) {
    const bool mayKeepMore = best && MayKeepMore(way, *best);
    if (best && (mayKeepMore ? EditEffort::IsSpent() : time.IsOver())) continue;
    Run(way, way == ways.back(), mayKeepMore ? EditEffort::Enough : time.LeftForNext());
    EditTry& now = _Ways.Now();
    if (now.faults.IsWrong()) {  // as was foreseen
      Refuse(now);
      return Answer();
    }
    if (_Op.GetInterruptionRequested() && (now.status != 0 || _Op._Interruption.MayLeavePart())) return Answer();
    Judge(now, ways.size() > 1 || _Op.MayLeaveFeaturesInPlace());
    if (_Op.GetInterruptionRequested()) {  // though it has come to an end, something may have been left out
      if (now.status == 0 && !now.faults.AreNone()) ZAV_THROW(Interrupt);
      return Answer();
    }
    if (ways.size() == 1 || (now.status == 0 && now.faults.AreNone())) return Answer();

    EditTry tried = _Ways.Take();
    TellOutcome(way, tried);
    const bool isLast = IsRefusedForGood(tried);
    if (tried.status == 0) time.Begin();
    if (!best || IsBetter(tried, *best)) best = std::move(tried), bestWay = way;
    if (isLast) break;
  }
  _Ways.PutBack(std::move(*best), bestWay);
  return Answer();
}

// What the run comes to with the current try.
int EditChoice::Answer() const {
  const EditTry& now = _Ways.Now();
  if (now.status != 0 && now.thrown) std::rethrow_exception(now.thrown);
  if (now.status == 0) WarnOf(now.faults);
  return now.status;
}

constexpr char RibbonsLost[] = "TopOpInWarningRedoFeatureLost_WNG_8807";

void EditChoice::WarnOf(const EditFaults& faults) const {
  ZavListPtrZavCell named(faults.lost);
  named.AppendIfAbsent(ZavListPtrZavCell(faults.resized.Difference(faults.hardlyResized)));
  named.AppendIfAbsent(ZavListPtrZavCell(faults.altered));
  ZavRiloInfra& infra = _Op.GetLiveInfra();
  if (const ZavError* warning = infra.GetLastWarning(); warning && warning->GetKey() == RibbonsLost) {
    // Others went for the same reason, such as those at both ends of a wall that has turned over.
    const ZavLiveBody* live = _Op.GetInputBody()->GetLiveBody();
    named.AppendIfAbsent(ZavListPtrZavCell(ZavRiloBoneUtilities::GetRibbons(live, faults.gone)));
    named.AppendIfAbsent(infra.GetLastWarningCells());
    infra.SetLastWarning(RibbonsLost, named);
  } else if (!warning && !named.IsEmpty()) {
    ZavTopOpInError changed(RibbonsLost);
    if (faults.lost.IsEmpty()) changed.AddReason("some fillets or chamfers have another size now, or end elsewhere");
    infra.SetLastWarning(changed.Clone(), named);
  }
  if (!faults.vanished.IsEmpty() && !infra.GetLastWarning())
    infra.SetLastWarning("TopOpInWarningFacesWithoutRoom", ZavListPtrZavCell(faults.vanished));
  // Faces that move may cover what was open, as a groove: nothing tells whether that is meant.
  const ZavPersistentBody* result = _Ways.Now().result;
  if (!infra.GetLastWarning() && result && ZavCountVoids(*result->GetBody()) > ZavCountVoids(*_Op.GetInputBody()) &&
      _Op.GetExpectation().knowsAll)
    infra.SetLastWarning("TopOpInWarningClosedVoid", ZavListPtrZavCell());
  if (!faults.leftBehind.IsEmpty() && !infra.GetLastWarning())
    infra.SetLastWarning("TopOpInWarningFacesLeftBehind", ZavListPtrZavCell(faults.leftBehind));
}
