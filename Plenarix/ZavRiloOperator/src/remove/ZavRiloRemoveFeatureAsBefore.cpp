// How features came off at first. Models keep the configuration that they were made with, and their records replay with
// it.

#include <string>
#include <vector>

#include "TopologicalBasic.h"
#include "ZavDRepBehavior.h"
#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRemoveFeature.h"
#include "ZavRiloRemoveSpecificFeatureOpe.h"
#include "ZavRiloShapeUtilities.h"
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

// --- Which ribbons come off -------------------------------------------------------------------------------------

bool ZavRiloRemoveFeature::PropagatesAsBefore() const {
  return RemovesInOnePass() && !HasActivatedParameterOnSelection() &&
         GetHoxLevel(GetSoftwareConfiguration(), "MANIFOLD_PROPAGATION") < ZavHoxVersionLevel_RemoveFillet_UsePropagOpe;
}

namespace {

// From ribbons that lean on the faces to all that hang together with them. A corner comes off as a whole.
class RibbonWalk {
 public:
  using Features = ZavListPtrZavDeclarativeManifold;
  explicit RibbonWalk(const ZavLiveBody& live) : _Live(live) {}

  // Those among the faces, unless all that they lean on is selected, too; and those beside them.
  Features GetSeeds(const ZavListPtrZavFace& faces, bool keepSelected) const {
    ZavListPtrZavCellManifold selected, around;
    Features seeds;
    _Live.GetCellManifolds(faces, selected);
    _Live.GetCellManifoldsNeighbourhood(selected, around);
    for (const ZavCellManifold* manifold : keepSelected ? ZavListPtrZavCellManifold() : selected)
      if (ZavDeclarativeManifold* ribbon = GetRibbon(manifold))
        if (!ContextOf(*ribbon).Difference(selected).IsEmpty()) seeds.AppendIfAbsent(ribbon);
    for (int i = 1; i <= around.Size(); ++i) {
      ZavDeclarativeManifold* ribbon = selected.Contains(around[i]) ? nullptr : GetRibbon(around[i]);
      if (!ribbon) continue;
      const ZavListPtrZavCellManifold context = ContextOf(*ribbon);
      around.AppendIfAbsent(context.Difference(selected));
      for (const ZavCellManifold* support : context.Intersection(selected))
        if (ribbon->GetAsBoneChamfer() || !GetRibbon(support)) seeds.AppendIfAbsent(ribbon);
    }
    return seeds;
  }

  void PropagateFromSeeds(const Features& seeds) {
    toRemove = seeds;
    for (int i = 1; i <= toRemove.Size(); ++i) {
      ZavDeclarativeManifold* ribbon = toRemove[i];
      if (const ZavJointFillet* joint = ribbon->GetAsJointFillet()) PropagateThroughJoint(*joint);
      ZavListPtrZavCellManifold around;
      _Live.GetCellManifoldsNeighbourhood(ribbon->GetCellManifolds(), around);
      for (const ZavCellManifold* manifold : around) {
        ZavDeclarativeManifold* next = GetRibbon(manifold);
        if (!next || ContextOf(*next).Intersection(ribbon->GetCellManifolds()).IsEmpty()) continue;
        toRemove.AppendIfAbsent(next);
        if (ribbon->GetAsBoneFillet() && next->GetAsBoneFillet() && AreSmooth(*ribbon, *next))
          heavy.AppendIfAbsent(ribbon);
      }
      if (!ribbon->GetAsJointFillet()) toRemove.AppendIfAbsent(GetBuiltTogether(*ribbon));
    }
  }

  Features toRemove, heavy;  // of these, the heavy ones wait until those that run over them are off

 private:
  static ZavDeclarativeManifold* GetRibbon(const ZavCellManifold* manifold) {
    ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
    return ZavRiloBoneUtilities::IsRibbon(feature) && !ZavRiloFilletUtilities::IsBackOfWall(feature->GetAsBoneFillet())
               ? feature
               : nullptr;
  }
  static ZavListPtrZavCellManifold ContextOf(const ZavDeclarativeManifold& ribbon) {
    ZavListPtrZavCellManifold context;
    ribbon.GetContextCellManifolds(context);
    return context;
  }
  bool AreSmooth(const ZavDeclarativeManifold& a, const ZavDeclarativeManifold& b) const {
    ZavListPtrZavFace one, other;
    a.GetFaces(one), b.GetFaces(other);
    return ZavRiloShapeUtilities::GetFrontierContinuity(one, other, _Live.GetBody()) == 2;
  }
  void PropagateThroughJoint(const ZavJointFillet& joint) {
    ZavListPtrZavBoneFillet bones;
    ZavRiloFilletUtilities::GetBones(&joint, &_Live, bones);
    for (ZavBoneFillet* bone : bones)
      if (!ZavRiloFilletUtilities::IsBackOfWall(bone)) toRemove.AppendIfAbsent(bone);
  }

  // Ribbons that end on each other in a sharp edge or a patch: left there, one would grow into the place of the other.
  Features GetBuiltTogether(const ZavDeclarativeManifold& bone) const {
    Features together;
    std::vector<ZavListPtrZavEdge> ends;
    ZavRiloBoneUtilities::GetRibbonsAtPatches(_Live, &bone, together);
    ZavRiloBoneUtilities::GetBoneEnds(&bone, ends);
    for (const ZavListPtrZavEdge& end : ends)
      for (const ZavEdge* edge : end) {
        ZavListPtrZavFace sides;
        _Live.GetBody()->GetBnddFaces(edge, sides);
        if (TopologicalBasic::GetGlobalSharpness(edge, _Live.GetBody()).IsSmooth()) continue;
        for (const ZavFace* side : sides)
          if (ZavDeclarativeManifold* other = GetRibbon(_Live.GetCellManifold(side)); other && other != &bone)
            together.AppendIfAbsent(other);
      }
    return together;
  }

  const ZavLiveBody& _Live;
};

}  // namespace

void ZavRiloRemoveFeature::ComputeManifoldsToRemoveByPropagation(Features& toRemove, Features& heavy) const {
  RibbonWalk walk(*GetInputLiveBodyWithCheck());
  walk.PropagateFromSeeds(walk.GetSeeds(_SelectedFaces, settings.GetKeepAllSelectedFeatures()));
  heavy.AppendIfAbsent(walk.heavy);
  toRemove.AppendIfAbsent(walk.toRemove.Difference(walk.heavy));
}

// --- How they come off ------------------------------------------------------------------------------------------

// What was found at the start goes, one kind after the other, and all fillets at once unless they go for good. When a
// kind cannot go, even with what holds it, all stay: the edit is left to work around them.
bool ZavRiloRemoveFeature::RunSinglePassRemoval(ZavListPtrZavManifold remaining, ZavPersistentBody*& result) {
  ZavPersistentBody* current = GetInputPersistentBodyWithCheck();
  while (!remaining.IsEmpty()) {
    ZavListPtrZavManifold pass;
    const ZavRiloFeatureKind kind = ChooseBuiltLast(remaining, pass);
    ZavPersistentBody* bared = nullptr;
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    const bool peels = kind == ZavRiloFeatureKind::Fillet && IsSequentialRemovalByDRep();
    if (kind != ZavRiloFeatureKind::None &&
        !(peels ? RemovePass(kind, pass, current, bared)
                : RunSpecificRemover(*CreateSpecificRemover(kind, pass, current, journal), 7002008, bared)))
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
