/*
 * Removes whole groups of cell manifolds from a body and creates the followers that stand for what
 * went. RunPersistentOperator gathers the manifolds of the groups, lets
 * ComputeAdditionalCellsToRemove adjust them, adds the manifolds they enclose and turns the lot
 * into faces. Those faces are then removed, or replaced by an empty body when nothing else would
 * remain. Followers come last, because they need both the input body and a finished result; the
 * pattern and advanced stamp variants each build their own kind.
 */
#include "ZavRiloRemoveGroup.h"

#include <algorithm>

#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavFormManifoldAttribute.h"
#include "ZavGeoFactory.h"
#include "ZavJexAdvancedStampFollower.h"
#include "ZavJexSpecInfra.h"
#include "ZavLiveBody.h"
#include "ZavRiloInfra.h"
#include "ZavRiloKeepTopFollower.h"
#include "ZavRiloPatternFollower.h"
#include "ZavRiloShapeDeclarativePatternUtilities.h"
#include "ZavRiloShapeUtilities.h"

// With what touches nothing but the manifolds.
static ZavListPtrZavFace GetFacesWithin(const ZavLiveBody& live, ZavListPtrZavCellManifold manifolds) {
  // A neighbour counts as enclosed when its whole neighbourhood lies in the set. With A and B
  // going, C that touches only A and B goes too, while D that touches A and a staying E remains.
  ZavListPtrZavCellManifold beside, enclosed;
  live.GetCellManifoldsNeighbourhood(manifolds, beside);
  for (ZavCellManifold* manifold : beside) {
    ZavListPtrZavCellManifold around;
    live.GetCellManifoldsNeighbourhood({manifold}, around);
    if (around.Difference(manifolds).IsEmpty()) enclosed.Append(manifold);
  }
  // Added only after the loop, so that every neighbour is judged against the set as it was passed
  // in and the outcome does not depend on the order of the list.
  manifolds.AppendIfAbsent(enclosed);
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(manifolds, faces);
  return faces;
}

// Does not go through ComputeAdditionalCellsToRemove, so the faces are those of the groups and
// what they enclose, without the adjustments of a variant.
ZavListPtrZavFace ZavRiloRemoveGroup::GetFacesOfGroups(const ZavLiveBody& live, const Groups& groups) {
  ZavListPtrZavCellManifold manifolds;
  for (const ZavCellManifoldGroup* group : groups) group->GetAllCellManifolds(manifolds);
  manifolds.RemoveDuplicates();
  return GetFacesWithin(live, manifolds);
}

// The body has to be completed before it is wrapped as a persistent one.
ZavPersistentBody* ZavRiloRemoveGroup::CreateEmptyBody() {
  ZavBody* empty = GetFactory()->CreateBody();
  empty->Completed();
  return GetLiveInfra().CreatePersistentBodyWithNoInfo(empty);
}

int ZavRiloRemoveGroup::RunPersistentOperator() {
  ZavPersistentBody* const input = GetInputPersistentBodyWithCheck();
  // Without groups the input itself is the result. Otherwise the result is cleared first, so a
  // simulation leaves none behind.
  SetPersistentResultBody(_Groups.IsEmpty() ? input : nullptr);
  if (_Groups.IsEmpty()) return 0;
  ZavListPtrZavCellManifold manifolds;
  for (const ZavCellManifoldGroup* group : _Groups) group->GetAllCellManifolds(manifolds);
  // May take manifolds out as well as add them, so it has to run before the faces are computed.
  ComputeAdditionalCellsToRemove(manifolds);
  manifolds.RemoveDuplicates();
  // Stored ahead of the simulation exit: a simulation delivers these faces and nothing more.
  SetAllFacesToRemove(GetFacesWithin(*GetInputLiveBodyWithCheck(), manifolds));
  if (GetSimulationMode()) return 0;

  ZavHoxJournalList journal(GetSoftwareConfiguration());
  ZavListPtrZavFace left;
  // Compares counts of faces: if a body has six and all six are to go, no neighbour is left to
  // close the gap, so removal is not attempted.
  const bool leavesNothing = GetAllFacesToRemove().Size() == input->GetBody()->GetNbCells(2);
  ZavPersistentBody* result =
      leavesNothing ? CreateEmptyBody() : RemoveFaces(input, GetAllFacesToRemove(), journal, left);
  SetPersistentResultBody(result);
  // One face left over is enough to report all groups as failed, not just the group it belongs to.
  if (!left.IsEmpty()) SetListOfManifoldsFailedToRemove(_Groups);
  DeleteFeatureFollowers();
  // A failed removal or an unchanged body has nothing to follow.
  if (!result || result == input || !GetFollowersCreation()) return 0;
  CreateFeatureFollowers();
  for (const auto& follower : GetFeatureFollowers()) follower->SetInitialBodyWithoutContextualFeature(result);
  return 0;
}

// Groups that the navigator does not recognise as a pattern get no follower; one pattern may yield
// several.
void ZavRiloRemovePattern::CreateFeatureFollowers() {
  const ZavDRepNavigator navigator(GetTopData(), GetInputLiveBodyWithCheck());
  for (const ZavCellManifoldGroup* group : GetGroups())
    if (const std::shared_ptr<ZavCellManifoldPatternNavigator> pattern = navigator.LocatePatternGroup(group))
      for (auto& follower : ZavRiloShapeDeclarativePatternUtilities::CreatePatternFollowers(
               pattern, GetInputPersistentBodyWithCheck(), GetNumOperatorIdForFollowers()))
        AddFeatureFollower(std::move(follower));
}

// Whether the edit wants the top or the bottom of a stamp to stay where it is.
static bool KeepsAnEnd(const ZavJexSpecInfra* spec, const ZavListPtrZavCellManifold& manifolds, int numOperatorId) {
  // A missing parameter, or one of another type, counts as not kept.
  const auto isOn = [&](const ZavCellManifold* manifold, int key) {
    const ZavManifoldParameter* parameter = spec->FindParameter(manifold->GetDeclarativeManifold(), key, numOperatorId);
    const auto* keep = parameter ? parameter->GetAs<ZavManifoldKeepTopValueImpl>() : nullptr;
    return keep && keep->GetValue();
  };
  return spec && std::any_of(manifolds.begin(), manifolds.end(), [&](const ZavCellManifold* manifold) {
           return isOn(manifold, ZavManifoldParameter::KeepStampTop) ||
                  isOn(manifold, ZavManifoldParameter::KeepStampBottom);
         });
}

void ZavRiloRemoveAdvancedStamp::CreateFeatureFollowers() {
  ZavPersistentBody* const input = GetInputPersistentBodyWithCheck();
  ZavRiloInfra& infra = GetLiveInfra();
  for (ZavCellManifoldGroup* group : GetGroups()) {
    ZavListPtrZavCellManifold manifolds, top, fillets, drafts;
    group->GetAllCellManifolds(manifolds);
    // One kept end decides for the whole group: it gets a follower on its faces and skips the
    // sorting below.
    if (KeepsAnEnd(infra.GetSpecInfra(), manifolds, GetNumOperatorIdForFollowers())) {
      ZavListPtrZavPersistentFace faces;
      infra.GetListOfPersistentFacesInContainer(GetFacesOfGroups(*GetInputLiveBodyWithCheck(), {group}), input, faces);
      AddFeatureFollower(std::make_unique<ZavRiloKeepTopFollower>(nullptr, input, &infra, faces));
      continue;
    }
    for (ZavCellManifold* manifold : manifolds) {
      ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
      // Whatever is neither fillet nor draft ends up in top, including manifolds without a
      // declarative feature.
      const bool isFillet = feature && (feature->GetAsBoneFillet() || feature->GetAsJointFillet());
      (isFillet ? fillets : feature && feature->GetAsDraftManifold() ? drafts : top).Append(manifold);
    }
    auto follower = std::make_unique<ZavJexAdvancedStampFollower>(group, input, &infra);
    follower->SetAdvancedStampNavigator(std::make_shared<ZavAdvancedStampNavigator>(top, fillets, drafts));
    AddFeatureFollower(std::move(follower));
  }
}

// Walls and ends that also belong to an extrusion outside the selection are held back. If a, b and
// c are to go and a staying extrusion has walls c and d, then a and b remain in the list.
void ZavRiloRemoveExtrusion::ComputeAdditionalCellsToRemove(ZavListPtrZavCellManifold& manifolds) const {
  ZavListPtrZavCellManifoldGroup extrusions;
  GetInputLiveBodyWithCheck()->GetCellManifoldGroups(ZavCellManifoldGroupLayerCatalog::GetCellManifoldExtrusionLayer(),
                                                     nullptr, extrusions);
  ZavListPtrZavCellManifold kept;
  for (const ZavCellManifoldGroup* other : extrusions)
    if (const auto* form = other->GetManifoldAttribute<ZavFormManifoldAttribute>();
        form && !GetGroups().Contains(other))
      kept.Append(form->GetForm().walls), kept.Append(form->GetForm().ends);
  manifolds.Remove(kept);
}
