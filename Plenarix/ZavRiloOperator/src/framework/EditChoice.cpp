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
  now.faults = EditJudge(_Op).FindFaults(*now.result, hasOthers);
  if (now.faults.IsWrong()) Refuse(now);
}

void EditChoice::Refuse(EditTry& now) const {
  now.status = 1;
  now.result = nullptr;
  _Op.SetPersistentBodyResultAndLastJournalResult(nullptr, nullptr);
  ZavRiloInfra& infra = _Op.GetLiveInfra();
  if (!now.faults.refusal.empty()) return infra.SetLastError(now.faults.refusal, now.faults.culprits);
  ZavTopOpInError error("TopOpIntBadTopology");
  error.AddParameter(now.faults.wrong);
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

static bool WasRefusedAs(const EditTry& tried, const char* reason) {
  if (tried.status == 0 || !tried.error) return false;
  const auto& reasons = tried.error->GetParameters();
  return std::find(reasons.begin(), reasons.end(), reason) != reasons.end();
}

// Where features cannot come off and return, it helps little to take more of them; nor where the edit itself could not
// be done, with others off, for the same reason. What the judge refuses may depend on how they return.
static bool IsHopelessWithout(const EditTry& tried, const ZavError* refusedBefore) {
  if (tried.status == 0 || !tried.error) return false;
  return tried.error->GetKey() == "TopOpInRemoveFeatureErrorLiveOpe_ERR_8418" ||
         WasRefusedAs(tried, ZavFallsIntoPieces) ||
         (refusedBefore && !tried.faults.IsWrong() && !tried.error->GetParameters().empty() &&
          tried.error->GetParameters() == refusedBefore->GetParameters());
}

// Whether fillets or chamfers went without a trace, as where a pocket is opened at the side and its corners get beyond.
bool EditChoice::HaveRibbonsGone(const EditTry& tried) const {
  const ZavLiveBody* live = _Op.GetInputBody()->GetLiveBody();
  return live && std::any_of(tried.faults.gone.begin(), tried.faults.gone.end(), [&](const ZavFace* face) {
           return ZavRiloBoneUtilities::IsRibbon(live->GetDeclarativeManifold(face));
         });
}

// Each way leaves time for the next one.
void EditChoice::Run(EditWay way, bool isLast) const {
  const EditEffort share(isLast ? EditEffort::Enough : EditEffort::Left(EditEffort::Enough) / 2);
  _Ways.Run(way);
}

int EditChoice::Run() {
  std::vector<EditWay> ways = _Op.GetWays();
  // What a further run goes on with comes first.
  const auto last = std::find_if(ways.begin(), ways.end(), [&](EditWay way) { return _Ways.IsOn(way); });
  if (last != ways.end() && _Ways.Now().isPrepared) std::rotate(ways.begin(), last, last + 1);

  _Ways.ForgetFormerTries();
  std::optional<EditTry> best;
  EditWay bestWay = nullptr;
  bool hasToLeaveFeatures = false, isEndlessWithout = false;
  std::unique_ptr<ZavError> refusedWithout;
  for (const EditWay way : ways) {
    if (best && EditEffort::IsSpent()) break;
    if (hasToLeaveFeatures && !EditWays::LeavesFeatures(way)) continue;
    if (isEndlessWithout && way == &EditWays::StayInPlace) continue;  // nor with more faces to sort out
    Run(way, way == ways.back());
    EditTry& now = _Ways.Now();
    if (_Op.GetInterruptionRequested()) {
      if (now.thrown) std::rethrow_exception(now.thrown);
      return now.status;
    }
    const bool isForeseen = now.faults.IsWrong();
    if (isForeseen) Refuse(now);
    Judge(now, ways.size() > 1 || _Op.MayLeaveFeaturesInPlace());
    if (now.status == 0 && now.faults.AreNone()) {
      WarnOf(now.faults);
      return 0;
    }
    if (isForeseen) break;
    if (ways.size() == 1) break;
    EditTry tried = _Ways.Take();
    const bool isCertain = WasRefusedAs(tried, ZavNothingIsLeft) || WasRefusedAs(tried, ZavNoRoomAhead);
    if (isCertain && way != &EditWays::EditInZone) {  // whether the features are on the body or not
      if (!best || best->status != 0) best = std::move(tried), bestWay = way;
      break;
    }
    if (!EditWays::LeavesFeatures(way)) {
      hasToLeaveFeatures |= IsHopelessWithout(tried, refusedWithout.get());
      isEndlessWithout |= WasRefusedAs(tried, ZavCrossingHasNoEnd) || WasRefusedAs(tried, ZavOnTheWrongSide);
      if (tried.status != 0 && tried.error) refusedWithout = tried.error->Clone();
    }
    if (best && Agree(tried, *best)) {
      if (!HaveRibbonsGone(tried)) break;
      hasToLeaveFeatures = true;  // on the body they may be cut off rather than go
    }
    if (!best || IsBetter(tried, *best)) best = std::move(tried), bestWay = way;
  }
  if (best) _Ways.PutBack(std::move(*best), bestWay);
  const EditTry& chosen = _Ways.Now();
  if (chosen.status != 0 && chosen.thrown) std::rethrow_exception(chosen.thrown);
  if (chosen.status == 0) WarnOf(chosen.faults);
  return chosen.status;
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
