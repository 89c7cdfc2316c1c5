// What has to come off for the selected faces.

#include <algorithm>

#include "TopologicalBasic.h"
#include "TraceNumbers.h"
#include "ZavCellManifoldGroup.h"
#include "ZavDRepBehavior.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavJexSpecInfra.h"
#include "ZavManifoldRibbonPropagationOpe.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloDraftUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloPatternFollower.h"
#include "ZavRiloRemoveFeature.h"
#include "ZavRiloShapeDebugUtilities.h"
#include "ZavRiloShapeDeclarativePatternUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavWallFacesSelector.h"
#include "ZavfynLiveContext.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

// --- Groups -----------------------------------------------------------------------------------------------------

void ZavRiloRemoveFeature::CollectGroupsToRemove(ZavListPtrZavManifold& groups) const {
  // Gathers the groups that go as a whole, on the layers that the settings allow. A selected
  // manifold brings its own group, or, when it has none, the groups that navigation reaches from
  // it.
  ZavfynRemoveFeatureSettings::Layers layers;
  settings.GetAllowedGroupToRemove(layers);
  ZavLiveBody* live = GetInputLiveBodyWithCheck();
  // Groups asked for directly come first, so they are in the list even when the body has no group
  // on an allowed layer.
  groups.Append(_AskedGroups);
  ZavListPtrZavCellManifoldGroup present;
  for (const ZavCellManifoldGroupLayer* layer : layers) live->GetCellManifoldGroups(layer, nullptr, present);
  if (present.IsEmpty()) return;

  ZavListPtrZavCellManifold selected;
  live->GetCellManifolds(_SelectedFaces, selected);
  ZavListPtrZavManifold covered;
  for (ZavCellManifold* manifold : selected) {
    if (ZavCellManifoldGroup* group = GetGroupOfCellManifold(manifold)) {
      // Either reason is enough: a group goes when the selection covers it entirely, or when it is
      // editable and just touched. With 2 of its 5 manifolds selected, an editable group goes and
      // another one stays.
      const bool whole = ZavDRepNavigator::IsGroupFullyCoveredByCells(group, selected);
      bool editable = ZavDRepNavigator::IsGroupEditable(group);
      // A stamp only goes when somebody edits its values; its rounds can come off alone.
      if (editable && settings.GetNumOperatorID() != 0 &&
          group->GetLayer() == ZavCellManifoldGroupLayerCatalog::GetCellManifoldAdvancedStampLayer()) {
        ZavListPtrZavManifoldParameter edited;
        GetPersistentCellInfra()->GetParameterList(manifold->GetDeclarativeManifold(), settings.GetNumOperatorID(),
                                                   edited);
        // Without an edited value for this operator, or when the selected manifold is itself a
        // ribbon, the stamp no longer counts as editable. It then goes only if the selection
        // covers it.
        editable = !edited.IsEmpty() && !ZavRiloBoneUtilities::IsRibbon(manifold->GetDeclarativeManifold());
      }
      if (whole) covered.AppendIfAbsent(group);
      if (whole || editable) groups.AppendIfAbsent(group);
    } else if (!settings.GetStraightRemoval() && !settings.GetMinimumPropagation()) {
      // Also reached when the manifold lies in groups that merely overlap, since
      // GetGroupOfCellManifold answers null for these too.
      ZavDRepNavigator navigator(GetTopData(), live);
      navigator.SetCellManifold(manifold);
      ZavListPtrZavCellManifold reached;
      navigator.Navigate(reached);
      for (ZavCellManifold* other : reached)
        if (ZavCellManifoldGroup* around = GetGroupOfCellManifold(other)) groups.AppendIfAbsent(around);
    }
  }
  // Taken out after the loop, because navigation from a later manifold could bring a covered group
  // back in.
  if (settings.GetKeepAllSelectedFeatures()) groups.Remove(covered);
  groups.Remove(settings.GetIgnoredManifoldsToRemove());
}

// The one that holds all the others; the first of equal ones. Null when two only overlap.
static ZavCellManifoldGroup* GetEnglobingGroup(const ZavListPtrZavCellManifoldGroup& groups) {
  const auto membersOf = [](const ZavCellManifoldGroup* group) {
    ZavListPtrZavCellManifold members;
    group->GetAllCellManifolds(members);
    return members;
  };
  // Takes the largest group first and then checks that it holds the others. Members {1,2,3,4} and
  // {2,3} give the first group; {1,2,3} and {3,4} give null, as 4 is missing from the larger one.
  ZavCellManifoldGroup* best = nullptr;
  ZavListPtrZavCellManifold all;
  for (ZavCellManifoldGroup* group : groups)
    if (const ZavListPtrZavCellManifold members = membersOf(group); members.Size() > all.Size())
      best = group, all = members;
  for (const ZavCellManifoldGroup* group : groups)
    if (!membersOf(group).Difference(all).IsEmpty()) return nullptr;
  return best;
}

ZavCellManifoldGroup* ZavRiloRemoveFeature::GetGroupOfCellManifold(ZavCellManifold* manifold) const {
  ZavfynRemoveFeatureSettings::Layers layers;
  settings.GetAllowedGroupToRemove(layers);
  ZavDRepNavigator navigator(GetTopData(), GetInputLiveBodyWithCheck());
  navigator.SetCellManifold(manifold);
  ZavListPtrZavCellManifoldGroup groups;
  navigator.GetCellManifoldGroupsFromCellManifold(layers, groups);
  if (groups.IsEmpty()) return nullptr;
  ZavCellManifoldGroup* whole = GetEnglobingGroup(groups);
  // No group at all is an ordinary answer, but groups of which none holds the others are reported
  // as errors. Both cases return null.
  if (!whole) SetErrorsOnUnremovedManifolds(groups, GetInputPersistentBodyWithCheck());
  return whole;
}

// --- What stays on the body and follows the edit ----------------------------------------------------------------

HRESULT ZavRiloRemoveFeature::ComputeOffsetFollowers() {
  std::vector<std::unique_ptr<ZavRiloOffsetFollower>> offsets;
  const HRESULT status = ZavRiloOffsetUtilities::ComputeOffsetFollowersForRemoveFeature(
      GetInputPersistentBodyWithCheck(), _PersistentFaces, offsets);
  // A failure leaves before _Followers and the edit flag are touched.
  if (status < 0) return status;
  // Added to the flag, not assigned, as followers of patterns can have set it already.
  _EditNoRemoveRedoPattern |= !offsets.empty();
  for (auto& follower : offsets) {
    // Has to come before the move, which leaves this pointer empty.
    follower->SetNumOperatorIdForFollowers(settings.GetNumOperatorID());
    _Followers.push_back(std::move(follower));
  }
  return status;
}

// Takes the patterns out of the groups whose instances all move with an edit.
void ZavRiloRemoveFeature::CreateEditedPatternFollowers(ZavListPtrZavManifold& groups) {
  if (groups.IsEmpty()) return;
  for (auto& each : ZavDRepNavigator(GetTopData(), GetInputLiveBodyWithCheck()).GetCellManifoldPatternNavigators()) {
    // Shared, because one navigator goes into a call that can make several followers.
    const std::shared_ptr<ZavCellManifoldPatternNavigator> pattern = std::move(each);
    ZavManifold* group = pattern->GetNetworkGroup();
    if (pattern->GetPatternBuildingType() != ZavPatternBuilding_Iso || !groups.Contains(group)) continue;
    // Out of the list from here on, whether or not a follower comes of it. A second pattern with
    // the same group fails the test above and is skipped.
    groups.Remove({group});
    if (GetFYNProjectLevel(64) == 0) continue;
    for (auto& follower : ZavRiloShapeDeclarativePatternUtilities::CreatePatternFollowers(
             pattern, GetInputPersistentBody(), settings.GetNumOperatorID())) {
      _Followers.push_back(std::move(follower));
      _EditNoRemoveRedoPattern = true;
    }
  }
}

// What goes with the groups need not go by itself.
void ZavRiloRemoveFeature::FilterManifoldsBySimulatingGroups(const ZavListPtrZavManifold& groups, Features& features) {
  if (groups.IsEmpty() || features.IsEmpty()) return;
  const bool simulation = settings.GetSimulationMode();
  // Runs the groups through the same passes as a real removal, with the settings switched to
  // simulation for that time. The faces recorded as removed then tell which features would go
  // along.
  settings.SetSimulationMode(true);
  ZavPersistentBody* unchanged = nullptr;
  RunPasses(groups, unchanged);
  settings.SetSimulationMode(simulation);
  Features taken;
  ZavRiloShapeUtilities::GetDeclManifolds(_RemovedFaces, GetInputLiveBodyWithCheck(), taken);
  // Emptied again, so that the real run does not start with the faces of the trial.
  _RemovedFaces.RemoveAll();
  features.Remove(taken);
}

// --- Ribbons ----------------------------------------------------------------------------------------------------

static bool HasDraft(const ZavListPtrZavDeclarativeManifold& features) {
  return std::any_of(features.begin(), features.end(),
                     [](ZavDeclarativeManifold* feature) { return feature->GetAsDraftManifold() != nullptr; });
}

// For who follows an edit step by step.
static void ShowFeaturesToRemove(const ZavListPtrZavDeclarativeManifold& features, const ZavLiveBody* live,
                                 ZavGeoFactory& factory) {
  if (GetFYNTraceOuput(5, TraceNumbers::RemoveFeature))
    ZavRiloShapeDebugUtilities(factory).ShowCellPacks(features, live, 15, 0, 0, true, "ManifoldsToRemove");
}

void ZavRiloRemoveFeature::ComputeManifoldsToRemove(Features& features) {
  // Finds the ribbons and drafts that go one by one. Straight removal takes the features of the
  // selected faces as they are; otherwise propagation decides. Features asked for, forced types
  // and heavy manifolds are worked in afterwards, for both ways.
  if (!settings.GetAllowFilletChamferRemoveRedo()) return;
  Features heavy;
  if (settings.GetStraightRemoval()) {
    ZavRiloShapeUtilities::GetDeclManifolds(_SelectedFaces, GetInputLiveBodyWithCheck(), features);
    Features notMandatory;
    ZavListPtrZavCellManifoldGroup groups;
    ZavRiloShapeUtilities::SortManifolds(settings.GetNotMandatoryManifoldsToRemove(), notMandatory, groups);
    // Propagation takes these out in RunRibbonPropagation; the straight way does not pass through
    // it for its own features and does so here.
    features.Remove(notMandatory);
    if (HasDraft(features)) {
      Features resting;
      GetRibbonsRestingOnDrafts(features, resting, heavy);
      // A draft cannot stand up and return below the fillets that run out of it. For good, it can try.
      for (ZavDeclarativeManifold* ribbon : resting)
        if (settings.GetFollowersCreation() || ribbon->GetAsBoneChamfer()) features.AppendIfAbsent(ribbon);
    }
  } else {
    RunRibbonPropagation(features, heavy);
    // In this mode propagation is told not to pass through walls, so ribbons on the far side are
    // looked for here.
    if (GetDRepApplication() == ZavDRepBehavior::Defeaturing && !settings.GetMinimumPropagation()) {
      AddChamfersAcrossThinWalls(features);
      AddFilletsAcrossThinWalls(features);
    }
  }
  for (ZavDeclarativeManifold* asked : _AskedFeatures)
    if (const ZavDraftManifold* draft = asked->GetAsDraftManifold()) {
      Features along;  // they get upright with it
      ZavRiloDraftUtilities::GetRoundsDraftedWith(draft, GetInputBody(), along);
      // The rounds leave both lists, because heavy is appended to features further down and would
      // bring them back.
      features.Remove(along), heavy.Remove(along);
      features.AppendIfAbsent(asked);
    }
  ForceManifoldTypes(features);
  ForceManifoldTypes(heavy);
  features.AppendIfAbsent(heavy);
  ShowFeaturesToRemove(features, GetInputLiveBodyWithCheck(), *GetFactory());
  // Kept as a list of its own as well, after the types were sorted, so that heavy manifolds can
  // still be told from the rest.
  _HeavyManifolds.AppendIfAbsent(heavy);
}

// Without the rounds that lean with them.
void ZavRiloRemoveFeature::GetRibbonsRestingOnDrafts(const Features& drafts, Features& ribbons, Features& heavy) {
  // Propagation starts from the selected faces; the drafts serve to find the rounds to leave out.
  RunRibbonPropagation(ribbons, heavy);
  for (ZavDeclarativeManifold* feature : drafts)
    if (const ZavDraftManifold* draft = feature->GetAsDraftManifold()) {
      Features along;
      ZavRiloDraftUtilities::GetRoundsDraftedWith(draft, GetInputBody(), along);
      ribbons.Remove(along);
    }
}

void ZavRiloRemoveFeature::RunRibbonPropagation(Features& toRemove, Features& heavy) {
  Features notMandatory;
  ZavListPtrZavCellManifoldGroup groups;
  ZavRiloShapeUtilities::SortManifolds(settings.GetNotMandatoryManifoldsToRemove(), notMandatory, groups);
  // The older way knows nothing of manifolds that need not go, so they are subtracted from its
  // lists. The operator further down is told of them before it runs.
  if (PropagatesAsBefore()) {
    ComputeManifoldsToRemoveByPropagation(toRemove, heavy);
    toRemove.Remove(notMandatory), heavy.Remove(notMandatory);
    if (settings.GetFollowersCreation() && !settings.GetMinimumPropagation()) KeepThoseThatStopMidway(toRemove);
    return;
  }
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  const ZavTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<ZavManifoldRibbonPropagationOpe> propagation(ZavCreateManifoldRibbonPropagationOpe(
      infra.GetFactory(), &data, GetInputPersistentBody(), _PersistentFaces, &infra, settings.GetNumOperatorID()));
  if (!propagation) ZAV_THROW(InvalidInternalData);
  propagation->SetKeepAllSelectedRibbons(settings.GetKeepAllSelectedFeatures());
  // Any one of the three conditions is enough to stop at walls. When defeaturing, thin walls are
  // left to AddChamfersAcrossThinWalls and AddFilletsAcrossThinWalls.
  propagation->SetPropagateThroughWall(!settings.GetMinimumPropagation() && !settings.GetStopsAtWalls() &&
                                       GetDRepApplication() != ZavDRepBehavior::Defeaturing);
  propagation->SetNotMandatoryDeclarativeManifoldsToRemove(notMandatory);
  infra.TransfertDRepBehavior(propagation.get());
  if (settings.GetMinimumPropagation()) {
    propagation->SetDefeatureMode(settings.GetDefeatureModePropagation());
    // Erasing is on when neither defeature propagation nor followers are asked for. With followers
    // and without defeature propagation, both modes are off.
    propagation->SetEraseMode(!settings.GetDefeatureModePropagation() && !settings.GetFollowersCreation());
  }
  // When the run fails, both lists stay as they came in and the flag for joints is not touched.
  if (infra.RunTopOperatorWithoutResult(propagation.get(), GetPersistentContext()) != 0) return;
  propagation->GetManifoldsToRemove(toRemove);
  propagation->GetHeavyManifoldsToRemove(heavy);
  if (settings.GetFollowersCreation() && !settings.GetMinimumPropagation()) KeepThoseThatStopMidway(toRemove);
  // A flag that was set before stays set, whatever this propagation reports.
  filletStoppedOnJoint |= propagation->GetPropagationStoppedOnJoint();
}

// --- Ribbons on the other side of a thin wall -------------------------------------------------------------------

// Without them a sharp corner on one side would run through the ribbon on the other one.

void ZavRiloRemoveFeature::GetFeaturesAcrossWall(const ZavDeclarativeManifold& feature, double maxThickness,
                                                 Features& features) const {
  // Adds whatever features own the faces on the far side, of any kind; callers pick those that
  // fit. Without a selector, or after a failed run, no faces are found.
  const ZavLiveBody* live = GetInputLiveBodyWithCheck();
  ZavListPtrZavFace faces, opposite;
  feature.GetFaces(faces);
  const auto selector = ZavCreateWallFacesSelector(live->GetBody(), faces);
  if (!selector) return;
  selector->SetMaxThickness(maxThickness);
  if (selector->Run() == 0) selector->GetFacesOnOtherWallSide(opposite);
  ZavRiloShapeUtilities::GetDeclManifolds(opposite, live, features);
}

void ZavRiloRemoveFeature::AddChamfersAcrossThinWalls(Features& features) const {
  const ZavJexSpecInfra* spec = GetPersistentCellInfra()->GetSpecInfra();
  // Gathered apart because features is being walked, and so that the search does not go on from
  // what it has just found.
  Features added;
  for (ZavDeclarativeManifold* feature : features) {
    const ZavBoneChamfer* chamfer = feature->GetAsBoneChamfer();
    double reach = 0;
    if (!chamfer ||
        ZavRiloChamferUtilities::GetChamferMaxDistance(chamfer, settings.GetNumOperatorID(), spec, reach) != S_OK)
      continue;
    Features across;
    // The largest distance of the chamfer bounds the wall: one of 3 looks through a wall of up to
    // 3. A chamfer whose distance cannot be found is skipped.
    GetFeaturesAcrossWall(*chamfer, reach, across);
    for (ZavDeclarativeManifold* other : across)
      if (other->GetAsBoneChamfer() && other->GetAsBoneChamfer()->GetDefinition().type == chamfer->GetDefinition().type)
        added.AppendIfAbsent(other);
  }
  features.AppendIfAbsent(added);
}

void ZavRiloRemoveFeature::AddFilletsAcrossThinWalls(Features& features) const {
  const ZavLiveBody* live = GetInputLiveBodyWithCheck();
  const double resolution = GetFactory()->GetResolution();
  const auto radiusOf = [&](const ZavBoneFillet* bone) {
    return ZavRiloFilletUtilities::GetTargetRadius(bone, settings.GetNumOperatorID(),
                                                   GetPersistentCellInfra()->GetSpecInfra());
  };
  Features added;
  ZavListPtrZavJointFillet corners, cornersAcross;
  for (ZavDeclarativeManifold* feature : features) {
    const ZavBoneFillet* fillet = feature->GetAsBoneFillet();
    // Radii are compared as single numbers below, which makes sense for constant fillets alone.
    if (!fillet || !fillet->IsConstant()) continue;
    Features across;
    // The radius serves as the greatest wall thickness, and a fillet beyond it joins when it is
    // larger by more than the resolution. With a resolution of 0.001, a fillet of radius 2 brings
    // in one of 4 across the wall, but not one of 2.0005.
    GetFeaturesAcrossWall(*fillet, radiusOf(fillet), across);
    for (ZavDeclarativeManifold* other : across)
      if (const ZavBoneFillet* bone = other->GetAsBoneFillet();
          bone && bone->IsConstant() && radiusOf(bone) > radiusOf(fillet) + resolution)
        added.AppendIfAbsent(other);
  }
  // Corners across the wall matter only once a fillet there has been added.
  if (added.IsEmpty()) return;
  features.AppendIfAbsent(added);
  // A corner goes with two of its fillets at least.
  ZavRiloFilletUtilities::GetJointFillets(features, corners);
  for (const ZavJointFillet* corner : corners) {
    Features across;
    // No limit on the thickness here: the count of fillets below decides instead.
    GetFeaturesAcrossWall(*corner, std::numeric_limits<double>::infinity(), across);
    ZavRiloFilletUtilities::GetJointFillets(across, cornersAcross);
  }
  // The count runs over features with the added fillets in it. A corner of three fillets joins
  // when two of them are in the list, and stays when there is just one.
  for (ZavJointFillet* corner : cornersAcross) {
    ZavListPtrZavBoneFillet bones;
    ZavRiloFilletUtilities::GetBones(corner, live, bones);
    if (Features(bones).Intersection(features).Size() > 1) features.AppendIfAbsent(corner);
  }
}

// --- What stays all the same ------------------------------------------------------------------------------------

// Whether a part of a ribbon of an open skin lacks its second side, or the ribbon ends on another round that does.
// Built again, it would run on around that, into the border.
static bool RunsIntoOpenRound(const ZavLiveBody& live, const ZavDeclarativeManifold* ribbon) {
  const ZavBody* body = live.GetBody();
  // A closed volume has no free border for a ribbon to run into.
  if (body->IsVolumic()) return false;
  ZavListPtrZavCellManifold supports[2], beyond;
  ZavRiloBoneUtilities::GetSupports(ribbon, supports[0], supports[1]);
  ZavRiloBoneUtilities::GetRelimitingCellManifolds(&live, ribbon, beyond);
  const auto facesOf = [](const ZavListPtrZavCellManifold& manifolds) {
    ZavListPtrZavFace faces;
    for (const ZavCellManifold* each : manifolds) each->GetFaces(faces);
    return faces;
  };
  const ZavListPtrZavFace sides[2] = {facesOf(supports[0]), facesOf(supports[1])};
  // True when a smooth edge joins the face to that side, as a round runs out tangentially into its
  // support.
  const auto runsOnInto = [&](ZavFace* face, const ZavListPtrZavFace& side) {
    ZavListPtrZavEdge common;
    ZavRiloShapeUtilities::GetCommonBoundingEdges({face}, side, common);
    return std::any_of(common.begin(), common.end(), [&](const ZavEdge* edge) {
      return TopologicalBasic::GetGlobalSharpness(edge, body).IsSmooth();
    });
  };
  // The face must touch the free border and run smoothly into exactly one side. Smooth into both,
  // or into neither, does not count.
  const auto isOpen = [&](ZavFace* face) {
    return ZavRiloShapeUtilities::IsFreeBorderFaces({face}, body) &&
           runsOnInto(face, sides[0]) != runsOnInto(face, sides[1]);
  };
  ZavListPtrZavFace rounds = facesOf(beyond);
  // Adds the ribbon's own faces to those beyond it, so one test covers both cases.
  ribbon->GetFaces(rounds);
  return std::any_of(rounds.begin(), rounds.end(), isOpen);
}

// Nothing could put them back. They follow the edit as faces like any other.
void ZavRiloRemoveFeature::KeepThoseThatStopMidway(Features& toRemove) const {
  const ZavLiveBody& live = *GetInputLiveBodyWithCheck();
  // Two reasons to stay are kept apart: kept has the ribbons with cap faces, atRounds those that
  // meet an open round. Only the second reason spreads to neighbours.
  Features kept, atRounds;
  for (ZavDeclarativeManifold* ribbon : toRemove) {
    ZavListPtrZavFace caps;
    if (!ribbon->GetAsBoneFillet() && !ribbon->GetAsBoneChamfer()) continue;
    ZavRiloBoneUtilities::GetCapFaces(live, ribbon, {}, caps);
    if (!caps.IsEmpty()) kept.Append(ribbon);
    if (RunsIntoOpenRound(live, ribbon)) atRounds.Append(ribbon);
  }
  // The list grows while it is walked, and its indices start at 1. If A ends on B and B on C, then
  // A brings in B and B brings in C. It comes to an end because nothing enters twice and newcomers
  // have to be in toRemove.
  for (int i = 1; i <= atRounds.Size(); ++i) {  // those that end on each other stay together
    ZavListPtrZavCellManifold beyond;
    ZavRiloBoneUtilities::GetRelimitingCellManifolds(&live, atRounds[i], beyond);
    for (const ZavCellManifold* each : beyond)
      if (toRemove.Contains(each->GetDeclarativeManifold())) atRounds.AppendIfAbsent(each->GetDeclarativeManifold());
  }
  // Removed only now, since the loop above still needs the full list to follow chains through
  // ribbons with caps.
  toRemove.Remove(kept);
  toRemove.Remove(atRounds);
}

// Only ribbons and drafts go, and faces that the edit redeclares as ribbons.
void ZavRiloRemoveFeature::ForceManifoldTypes(Features& features) {
  // Ribbons and drafts pass as they are. Any other feature needs a redeclaration for this operator
  // with one of these values: 4 puts it with the fillets, just as 3 does, 5 with the chamfers, and
  // 1 drops it.
  enum Redeclared : int { Fillet = 3, VariableFillet = 4, Chamfer = 5 };
  const ZavJexSpecInfra* spec = GetPersistentCellInfra()->GetSpecInfra();
  Features kept;
  ZavListPtrZavManifold fillets, chamfers;
  for (ZavDeclarativeManifold* feature : features) {
    const ZavRiloFeatureKind kind = ZavRiloGetFeatureKind(feature);
    if (kind != ZavRiloFeatureKind::Fillet && kind != ZavRiloFeatureKind::Chamfer &&
        kind != ZavRiloFeatureKind::Draft) {
      const auto* wish =
          spec ? spec->FindParameter(feature, ZavManifoldParameter::Redeclaration, settings.GetNumOperatorID())
               : nullptr;
      const auto* target = wish ? wish->GetAs<ZavManifoldIntValue>() : nullptr;
      // A missing infrastructure, parameter or integer value ends up as 0, which matches none of
      // the accepted values.
      const int asked = target ? target->GetValue() : 0;
      if (asked != Fillet && asked != VariableFillet && asked != Chamfer) continue;
      (asked == Chamfer ? chamfers : fillets).Append(feature);
    }
    kept.Append(feature);
  }
  features = kept;
  // Entries are added to those of earlier calls, as ComputeManifoldsToRemove comes here once for
  // features and once for heavy. Empty lists leave no entry.
  if (!chamfers.IsEmpty()) _ForceTypes.push_back({chamfers, ZavManifoldForceTypeData::Chamfer});
  if (!fillets.IsEmpty()) _ForceTypes.push_back({fillets, ZavManifoldForceTypeData::Fillet});
}

// Looks for a parameter of this operator that is switched on for a selected feature; the first one
// found settles it. Operator number 0 means that there is nothing to look up.
bool ZavRiloRemoveFeature::HasActivatedParameterOnSelection() const {
  const ZavJexSpecInfra* spec = GetPersistentCellInfra()->GetSpecInfra();
  if (!spec || settings.GetNumOperatorID() == 0) return false;
  Features selected;
  ZavRiloShapeUtilities::GetDeclManifolds(_SelectedFaces, GetInputLiveBodyWithCheck(), selected);
  for (const ZavDeclarativeManifold* feature : selected)
    for (const int key : {ZavManifoldParameter::Redeclaration, ZavManifoldParameter::ButtonRemoval}) {
      const ZavManifoldParameter* parameter = spec->FindParameter(feature, key, settings.GetNumOperatorID());
      // The value is tried as a number and as a flag, as either key may hold either. A
      // redeclaration with value 0 exists but does not count as active.
      const auto* number = parameter ? parameter->GetAs<ZavManifoldIntValue>() : nullptr;
      const auto* flag = parameter ? parameter->GetAs<ZavManifoldBooleanValue>() : nullptr;
      if ((number && number->GetValue() != 0) || (flag && flag->GetValue())) return true;
    }
  return false;
}
