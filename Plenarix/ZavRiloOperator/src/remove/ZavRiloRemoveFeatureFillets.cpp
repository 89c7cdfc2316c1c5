// Fillets were built one after the other; one that rests on another comes off before it.

#include <algorithm>
#include <utility>

#include "ZavError.h"
#include "ZavIntraFeatureOrder.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRemoveFeature.h"
#include "ZavRiloRemoveSpecificRibbonsOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

using Features = ZavListPtrZavDeclarativeManifold;

// The ring around a boss opens at corners that other ribbons share. They come back as they were only with all of these.
static void AddThroughCorners(const Features& fillets, Features& next) {
  for (int before = 0; before < next.Size();) {
    before = next.Size();
    for (ZavDeclarativeManifold* fillet : fillets) {
      const ZavJointFillet* corner = fillet->GetAsJointFillet();
      if (!corner) continue;
      ZavListPtrZavCellManifold bones;
      std::vector<int> types;
      corner->GetAdjacentBones(bones, types);
      Features meeting{fillet};
      for (const ZavCellManifold* bone : bones) meeting.Append(bone->GetDeclarativeManifold());
      if (!meeting.Intersection(next).IsEmpty()) next.AppendIfAbsent(meeting.Intersection(fillets));
    }
  }
}

// Ribbons that meet in a patch come off together: those whose partners have to wait do so, too.
static Features KeepCornersTogether(const Features& set, const Features& remaining, const ZavLiveBody& live) {
  const auto partnersOf = [&](const ZavDeclarativeManifold* fillet) {
    Features partners;
    if (ZavCast<ZavBoneFillet>(fillet)) ZavRiloBoneUtilities::GetRibbonsAtPatches(live, fillet, partners);
    return partners.Intersection(remaining);
  };
  Features ready = set, before;
  while (ready.Size() != before.Size()) {
    before = ready;
    for (ZavDeclarativeManifold* fillet : before)
      if (!partnersOf(fillet).Difference(before).IsEmpty()) ready.Remove({fillet});
  }
  if (!ready.IsEmpty()) return ready;
  ready = set;
  for (int i = 1; i <= ready.Size(); ++i) ready.AppendIfAbsent(partnersOf(ready[i]));
  return ready;
}

Features ZavRiloRemoveFeature::NextSetOfFilletDMToRemove(const Features& fillets, ZavBody* body, bool& boss) const {
  const ZavTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<ZavIntraFeatureOrder> order(ZavCreateIntraFeatureOrder(GetFactory(), &data, body));
  if (!order) ZAV_THROW(InvalidInternalData);
  order->SetContext(ZavIntraFeatureOrder::RemoveFeature);
  order->AddInputDeclarativeManifolds(fillets);
  Features next;
  if (order->RunAndCatch() != 0) return next;
  order->GetResultDeclarativeManifolds(next);
  next = KeepCornersTogether(next, fillets, *body->GetLiveBody());
  boss = order->GetBossFlag();
  if (boss) AddThroughCorners(fillets, next);
  return next;
}

// A corner patch that others can keep although one of its ribbons is gone: several ribbons hold it equally, and the
// first that was a removed fillet does not fail with it.
static void FilterOutReusableJointFillets(const Features& removed, Features& candidates) {
  Features reusable;
  for (ZavDeclarativeManifold* candidate : candidates) {
    const ZavJointFillet* joint = candidate->GetAsJointFillet();
    if (!joint) continue;
    ZavListPtrZavCellManifold bones;
    std::vector<int> levels;
    joint->GetAdjacentBones(bones, levels);
    if (levels.empty() || static_cast<int>(levels.size()) != bones.Size()) continue;
    const int highest = *std::max_element(levels.begin(), levels.end());
    if (std::count(levels.begin(), levels.end(), highest) < 2) continue;
    for (int i = 1; i <= bones.Size(); ++i) {
      ZavDeclarativeManifold* bone = bones[i]->GetDeclarativeManifold();
      if (levels[i - 1] != highest || !bone || !removed.Contains(bone) || candidates.Contains(bone)) continue;
      reusable.Append(candidate);
      break;
    }
  }
  if (!ZavRiloShapeUtilities::AreSameLists(reusable, candidates)) candidates.Remove(reusable);
}

static bool IsTritangent(ZavDeclarativeManifold* feature) {
  return feature->GetAsBoneFillet() && feature->GetAsBoneFillet()->GetKind() == 2;
}

// Tritangent fillets beside failed ones fail too, and hand it on through the corners that they share.
static void PropagateFailedDeclarativeManifolds(const ZavLiveBody& live, const Features& allowed, Features& failed) {
  Features spreading;
  for (const ZavDeclarativeManifold* each : failed) {
    ZavListPtrZavCellManifold around;
    live.GetCellManifoldsNeighbourhood(each->GetCellManifolds(), around);
    for (const ZavCellManifold* neighbour : around)
      if (ZavDeclarativeManifold* feature = neighbour->GetDeclarativeManifold())
        if (IsTritangent(feature) && !failed.Contains(feature)) spreading.AppendIfAbsent(feature);
  }
  failed.AppendIfAbsent(spreading);
  for (int i = 1; i <= spreading.Size(); ++i) {
    ZavBoneFillet* bone = spreading[i]->GetAsBoneFillet();
    ZavListPtrZavJointFillet ends[2];
    ZavRiloFilletUtilities::GetJoints(bone, &live, ends[0], ends[1]);
    for (const ZavListPtrZavJointFillet& joints : ends) {
      if (joints.Size() != 1) continue;
      std::vector<ZavListPtrZavBoneFillet> groups;
      ZavRiloFilletUtilities::GetGroupsOfBones(joints[1], &live, groups);
      for (const ZavListPtrZavBoneFillet& group : groups) {
        if (!group.Contains(bone)) continue;
        for (ZavBoneFillet* other : group) {
          if (other == bone || !IsTritangent(other) || !allowed.Contains(other)) continue;
          failed.AppendIfAbsent(joints[1]);
          failed.AppendIfAbsent(other);
          spreading.AppendIfAbsent(other);
        }
      }
    }
  }
}

// What hangs together with these, over faces of the others.
Features ZavRiloRemoveFeature::GetHangingTogether(const ZavLiveBody& live, const Features& features,
                                                  const Features& others) {
  ZavListPtrZavFace faces, among, reached;
  Features connected;
  ZavRiloShapeUtilities::GetFaces(features, faces);
  ZavRiloShapeUtilities::GetFaces(others, among);
  ZavRiloShapeUtilities::PropagateFacesAmongFaces(faces, among, reached);
  faces.AppendIfAbsent(reached);
  ZavRiloShapeUtilities::GetDeclManifolds(faces, &live, connected);
  return connected;
}

bool ZavRiloRemoveFeature::RunFilletRemovalPass(ZavPersistentBody* body, const Features& fillets,
                                                ZavPersistentBody*& result, Features& failed) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const auto remover = CreateSpecificRemover(ZavRiloFeatureKind::Fillet, fillets, body, journal);
  if (!RunSpecificRemover(*remover, 7002003, result)) return false;
  ZavListPtrZavManifold manifolds;
  ZavListPtrZavCellManifoldGroup none;
  remover->GetListOfManifoldsFailedToRemove(manifolds);
  ZavRiloShapeUtilities::SortManifolds(manifolds, failed, none);
  return true;
}

// False when the run was stopped. Without a result none of them went; otherwise those that could. What failed may be
// tried again once others are gone.
bool ZavRiloRemoveFeature::DoSequentialRemoval_V2(const Features& fillets, ZavPersistentBody* body,
                                                  ZavPersistentBody*& result) {
  const int nbPasses = ZavMathDebug::integerGetEnv("ZavRiloRemoveFeature_SequentialRemoval_NbPass");
  ZavPersistentBody* current = body;
  Features left = fillets;
  for (int pass = 1; !left.IsEmpty(); ++pass) {
    const ZavPersistentBody* const before = current;
    if (!PeelFillets(left, body, current)) return false;
    if (pass > 1 && left.IsEmpty()) GetLiveInfra().SetLastError(std::unique_ptr<ZavError>());  // made good
    if (pass >= nbPasses || current == before) break;
  }
  if (current != body) result = current;
  return true;
}

// Goes on from the current body, and leaves in the list what could not go.
bool ZavRiloRemoveFeature::PeelFillets(Features& fillets, const ZavPersistentBody* first, ZavPersistentBody*& current) {
  Features remaining = std::exchange(fillets, {});
  Features together;  // could not go one after the other
  for (int left = 10 * remaining.Size(); left > 0 && !remaining.IsEmpty(); --left) {
    FYNTraceMessage1Run("RiloRemoveFeature FilletNumPass = " + std::to_string(++_NbFilletPasses));
    const bool isLastTry = !together.IsEmpty();
    bool boss = false;
    const Features pass =
        isLastTry ? std::exchange(together, {}) : NextSetOfFilletDMToRemove(remaining, current->GetBody(), boss);
    if (pass.IsEmpty()) break;
    ZavPersistentBody* bared = nullptr;
    Features failed;
    if (!RunFilletRemovalPass(current, pass, bared, failed)) return false;
    DumpFilletPass(current, bared, remaining, pass, failed);

    const bool alone = boss || (!bared && failed.IsEmpty());
    if (!bared && alone) failed = pass;
    if (bared) {
      if (isLastTry && failed.IsEmpty()) GetLiveInfra().SetLastError(std::unique_ptr<ZavError>());  // made good
      for (Features* features : {&remaining, &failed, &fillets})
        *features = ZavPersistentUtilities::FollowDeclarativeManifoldsList(*features, current, bared);
      MoveOn(current, bared, first);
      ReportProgress(_NbWaiting + remaining.Size());
    }
    const ZavLiveBody& live = *current->GetBody()->GetLiveBody();
    const Features hanging = alone ? failed : GetHangingTogether(live, failed, remaining);
    if (!bared && !isLastTry && !hanging.Intersection(remaining).Difference(pass).IsEmpty()) {
      together = hanging.Intersection(remaining);
      continue;
    }
    const Features before = remaining;
    SetAside(hanging, live, remaining);
    if (!bared && remaining.Size() == before.Size()) remaining.Remove(pass);
    fillets.AppendIfAbsent(before.Difference(remaining));
  }
  fillets.AppendIfAbsent(remaining);
  return true;
}

// Followers refer to the bodies on the way; without them these are not needed any more.
void ZavRiloRemoveFeature::MoveOn(ZavPersistentBody*& current, ZavPersistentBody* next,
                                  const ZavPersistentBody* first) {
  UpdateParameterSecondaryDMs(current, next);
  if (current != first && IsSequentialRemovalByDRep() && !settings.GetFollowersCreation() &&
      !settings.GetMorvanexMode())
    GetLiveInfra().RemoveBody(current, true);
  current = next;
}

// They stay, with whatever cannot go without them.
void ZavRiloRemoveFeature::SetAside(const Features& unremovable, const ZavLiveBody& live, Features& remaining) const {
  if (unremovable.IsEmpty()) return;
  Features failedWith = unremovable;
  PropagateFailedDeclarativeManifolds(live, remaining, failedWith);
  FilterOutReusableJointFillets(remaining, failedWith);
  remaining.Remove(failedWith);
  DumpFilletPassFailures(unremovable, failedWith, remaining);
}
