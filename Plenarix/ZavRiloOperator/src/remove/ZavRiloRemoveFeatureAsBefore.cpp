// How features came off at first. Models keep the configuration that they were made with, and their records replay with
// it.

#include "ZavDRepBehavior.h"
#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRemoveFeature.h"
#include "ZavRiloRemoveSpecificFeatureOpe.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

bool ZavRiloRemoveFeature::RemovesInOnePass() const {
  return settings.GetInOnePass() ||
         GetHoxLevel(GetSoftwareConfiguration(), "RemoveFeature_Cleaning") < ZavHoxVersionLevel_RiloShapeLevelJ;
}

// Whether fillets come off one after the other, or all in one go.
bool ZavRiloRemoveFeature::IsSequentialRemoval() const {
  static const bool isForced = ZavMathDebug::integerGetEnv("K3R_AlgoSequentialRemoval") != 0;
  if (isForced && settings.GetMorvanexMode()) return true;
  if (GetHoxLevel(GetSoftwareConfiguration()) < ZavHoxVersionLevel_LiveFillet_SequentialRemoval)
    return IsSequentialRemovalByDRep();
  return !settings.GetSimulationMode() && !HasActivatedParameterOnSelection();
}

// At first only simplifications did so.
bool ZavRiloRemoveFeature::IsSequentialRemovalByDRep() const {
  if (settings.GetSimulationMode() || GetDRepApplication() != ZavDRepBehavior::Defeaturing) return false;
  const int level = GetHoxLevel(GetSoftwareConfiguration(), "SEQUENTIAL_RemoveFeature");
  if (level < ZavHoxVersionLevel_RiloShapeLevelD) return false;
  return level < ZavHoxVersionLevel_RiloShapeLevelJ || !settings.GetFollowersCreation();
}

bool ZavRiloRemoveFeature::PeelsFilletsAsBefore() const {
  return !settings.GetFollowersCreation() &&
         GetHoxLevel(GetSoftwareConfiguration()) < ZavHoxVersionLevel_RemoveFeature_001;
}

// What was found at the start goes, one kind after the other, and all fillets at once. When a kind cannot go, even with
// what holds it, all stay: the edit is left to work around them.
bool ZavRiloRemoveFeature::RunSinglePassRemoval(ZavListPtrZavManifold remaining, ZavPersistentBody*& result) {
  ZavPersistentBody* current = GetInputPersistentBodyWithCheck();
  while (!remaining.IsEmpty()) {
    ZavListPtrZavManifold pass;
    const ZavRiloFeatureKind kind = ChooseBuiltLast(remaining, pass);
    ZavPersistentBody* bared = nullptr;
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    if (kind != ZavRiloFeatureKind::None &&
        !RunSpecificRemover(*CreateSpecificRemover(kind, pass, current, journal), 7002008, bared))
      return false;
    if (bared) {
      remaining.Remove(pass);
      remaining = ZavPersistentUtilities::FollowManifoldList(remaining, current, bared);
      FollowDataToNewBody(current, bared);
      current = bared;
    } else if (kind == ZavRiloFeatureKind::None || !ExtendRemainingAfterFailedPass(remaining, pass, {}, current)) {
      SetErrorsOnUnremovedManifolds(remaining, current);
      return false;
    }
  }
  result = current;
  return true;
}

// Whatever cannot go is dropped from the list with all that hangs together with it.
bool ZavRiloRemoveFeature::DoSequentialRemoval(const Features& fillets, ZavPersistentBody* body,
                                               ZavPersistentBody*& result) {
  constexpr int MostPasses = 1000;
  ZavPersistentBody* current = body;
  Features remaining = fillets;
  for (int i = 0; i < MostPasses && !remaining.IsEmpty(); ++i) {
    FYNTraceMessage1Run("RiloRemoveFeature FilletNumPass = " + std::to_string(++_NbFilletPasses));
    bool boss = false;
    const Features pass = NextSetOfFilletDMToRemove(remaining, current->GetBody(), boss);
    if (pass.IsEmpty()) break;
    ZavPersistentBody* bared = nullptr;
    Features failed;
    if (!RunFilletRemovalPass(current, pass, bared, failed)) return false;
    DumpFilletPass(current, bared, remaining, pass, failed);
    if (!bared) {
      remaining.Remove(GetHangingTogether(*current->GetBody()->GetLiveBody(), pass, remaining));
      continue;
    }
    remaining = ZavPersistentUtilities::FollowDeclarativeManifoldsList(remaining, current, bared);
    MoveOn(current, bared, body);
  }
  if (current != body) result = current;
  return true;
}
