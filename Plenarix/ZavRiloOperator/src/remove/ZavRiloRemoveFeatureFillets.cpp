// Fillets were built one after the other; one that rests on another comes off before it.

#include <algorithm>

#include "ZavError.h"
#include "ZavIntraFeatureOrder.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRemoveFeature.h"
#include "ZavRiloRemoveSpecificRibbonsOpe.h"
#include "ZavRiloShapeUtilities.h"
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

Features ZavRiloRemoveFeature::NextSetOfFilletDMToRemove(const Features& fillets, ZavBody* body, bool& boss) const {
  const ZavTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<ZavIntraFeatureOrder> order(ZavCreateIntraFeatureOrder(GetFactory(), &data, body));
  if (!order) ZAV_THROW(InvalidInternalData);
  order->SetContext(ZavIntraFeatureOrder::RemoveFeature);
  order->AddInputDeclarativeManifolds(fillets);
  Features next;
  if (order->RunAndCatch() != 0) return next;
  order->GetResultDeclarativeManifolds(next);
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

// The fillets that must stay because some could not go: unless those stand alone, all that hang together with them.
Features ZavRiloRemoveFeature::GetFailedWith(const ZavListPtrZavManifold& failed, const Features& remaining,
                                             const ZavLiveBody& live, bool alone) const {
  Features with;
  ZavListPtrZavFace faces, among, reached;
  ZavRiloShapeUtilities::GetFaces(failed, faces);
  if (!alone) {
    ZavRiloShapeUtilities::GetFaces(remaining, among);
    ZavRiloShapeUtilities::PropagateFacesAmongFaces(faces, among, reached);
    faces.AppendIfAbsent(reached);
  }
  ZavRiloShapeUtilities::GetDeclManifolds(faces, &live, with);
  PropagateFailedDeclarativeManifolds(live, remaining, with);
  FilterOutReusableJointFillets(remaining, with);
  return with;
}

// False when the run was stopped. Without a result none of them went; otherwise those that could.
bool ZavRiloRemoveFeature::DoSequentialRemoval(const Features& fillets, ZavPersistentBody* body,
                                               ZavPersistentBody*& result) {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavPersistentBody* current = body;
  Features remaining = fillets;
  for (int left = 10 * fillets.Size(); left > 0 && !remaining.IsEmpty(); --left) {
    FYNTraceMessage1Run("RiloRemoveFeature FilletNumPass = " + std::to_string(++_NbFilletPasses));
    bool boss = false;
    const Features next = NextSetOfFilletDMToRemove(remaining, current->GetBody(), boss);
    if (next.IsEmpty()) break;

    ZavHoxJournalList journal(GetSoftwareConfiguration());
    const auto remover = CreateSpecificRemover(ZavRiloFeatureKind::Fillet, next, current, journal);
    ZavPersistentBody* bared = nullptr;
    if (!RunSpecificRemover(*remover, 7002003, bared)) return false;
    ZavListPtrZavManifold failed;
    remover->GetListOfManifoldsFailedToRemove(failed);

    if (!bared) {
      const int before = remaining.Size();
      const bool unnamed = failed.IsEmpty();
      remaining.Remove(
          GetFailedWith(unnamed ? next : failed, remaining, *current->GetBody()->GetLiveBody(), unnamed || boss));
      if (remaining.Size() == before) remaining.Remove(next);
      continue;
    }
    remaining = ZavPersistentUtilities::FollowDeclarativeManifoldsList(remaining, current, bared);
    failed = ZavPersistentUtilities::FollowManifoldList(failed, current, bared);
    if (!failed.IsEmpty()) remaining.Remove(GetFailedWith(failed, remaining, *bared->GetBody()->GetLiveBody(), boss));
    // Followers refer to the bodies on the way.
    if (current != body && IsSimplification() && !settings.GetMorvanexMode()) infra.RemoveBody(current, true);
    current = bared;
  }
  if (current != body) result = current;
  return true;
}
