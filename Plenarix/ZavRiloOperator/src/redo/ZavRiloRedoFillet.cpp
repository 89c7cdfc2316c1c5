#include "ZavRiloRedoFillet.h"

#include <cmath>

#include "ZavGeoFactory.h"
#include "ZavIPJexDynAdvancedFillet.h"
#include "ZavJexSpecInfra.h"
#include "ZavManifoldLocalRadius.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"

using Edges = ZavListPtrZavEdge;
using Utilities = ZavRiloShapeUtilities;

// --- Which fillet gets which edge -------------------------------------------------------------------------------

void ZavRiloRedoFillet::OrderEdgesToFillet(ZavPersistentBody&, const RibbonPlaces& places, RibbonPlaces& ordered) {
  const double resolution = GetFactory()->GetResolution();
  Edges taken;
  for (const RibbonPlace& place : places) {
    const Edges free = place.edges.Difference(taken);
    taken.Append(free);
    std::vector<Edges> chains;
    Utilities::GetGroupsOfConnexEdges(free, chains);
    for (const Edges& chain : chains) {
      Edges inOrder;
      Utilities::OrderPseudoWireEdges(chain, inOrder);
      ordered.push_back({place.follower, inOrder.IsEmpty() ? chain : inOrder});
    }
    if (!free.IsEmpty()) continue;

    // Somebody else has them all: from now on one fillet stands for both.
    const auto owner = std::find_if(ordered.begin(), ordered.end(), [&](const RibbonPlace& other) {
      return Utilities::HaveCommonElements(other.edges, place.edges);
    });
    if (owner == ordered.end() || owner->follower == place.follower) continue;
    ZavRiloBoneFollower *first = owner->follower, *second = place.follower;
    const ZavBoneFillet *one = first->GetBoneManifold()->GetAsBoneFillet(),
                        *other = second->GetBoneManifold()->GetAsBoneFillet();
    if (one->IsConstant() && other->IsConstant() && std::abs(one->GetRadius() - other->GetRadius()) > resolution) {
      GetLiveInfra().SetLastWarning("TopOpInWarningLiveFilletMergedRibbons_WNG_8815",
                                    owner->edges.Intersection(place.edges));
      if (other->GetRadius() < one->GetRadius()) {
        for (RibbonPlace& each : ordered)
          if (each.follower == first) each.follower = second;
        std::swap(first, second);
      }
    }
    first->Merge(*second);
  }
}

// --- Radii ------------------------------------------------------------------------------------------------------

namespace {

using Radii = std::vector<std::unique_ptr<ZavDynFilletRadius>>;

// Null when the place is not on the edges any more.
std::unique_ptr<ZavDynFilletRadius> RadiusAt(double radius, const ZavHVertex* place, const ZavBody* body,
                                             const Edges& edges) {
  ZavCell* cell = nullptr;
  double ratio = 0;
  if (ZavRiloFilletUtilities::SolveHVertexOnEdges(place, body, edges, cell, ratio) != S_OK) return nullptr;
  auto at = std::make_unique<ZavDynFilletRadius>(radius, cell);
  at->SetRatio(ratio);
  return at;
}

// The radii of a fillet that varies, at the places where they belong now.
Radii GetLocalRadii(ZavRiloBoneFollower& follower, const ZavBoneFillet& bone, const Edges& edges,
                    ZavPersistentBody& body) {
  ZavPersistentCellInfra& infra = *follower.GetPersistentInfra();
  ZavListPtrZavManifoldParameter edited;
  infra.GetParameterList(&bone, follower.GetNumOperatorIdForFollowers(), edited);
  const auto project = [&](double radius, const ZavHVertex* place) {
    const auto now =
        ZavRiloFilletUtilities::Project(&infra, follower.GetInitialPersistentBodyWithContextualFeature(), &body, place);
    return now ? RadiusAt(radius, now.get(), body.GetBody(), edges) : nullptr;
  };
  Radii radii;
  const auto append = [&](std::unique_ptr<ZavDynFilletRadius> radius) {
    if (radius) radii.push_back(std::move(radius));
  };
  ZavListPtrZavManifoldParameter known;
  for (const auto& local : ZavRiloFilletUtilities::GetLocalRadii(&bone)) {
    const ZavManifoldHValue* value = nullptr;
    for (ZavManifoldParameter* parameter : edited)
      if (parameter->GetAsHValue() && parameter->GetId() == local->GetSpecId())
        value = parameter->GetAsHValue(), known.Append(parameter);
    if (!value || value->GetActive())
      append(project(value ? value->GetValue() : local->GetRadius(), local->GetLocation()));
  }
  for (ZavManifoldParameter* parameter : edited)
    if (const ZavManifoldHValue* added = known.Contains(parameter) ? nullptr : parameter->GetAsHValue())
      if (added->GetActive() && added->GetHVertex()) append(project(added->GetValue(), added->GetHVertex()));
  return radii;
}

void SetTypes(ZavDynEdgeFilletRibbon& ribbon, const ZavBoneFillet& bone, int numOperatorId,
              const ZavJexSpecInfra* edited) {
  const auto target = [&](int key, int value) {
    const ZavManifoldParameter* parameter = edited ? edited->FindParameter(&bone, key, numOperatorId) : nullptr;
    const auto* asked = parameter ? parameter->GetAs<ZavManifoldIntValue>() : nullptr;
    return asked ? asked->GetValue() : value;
  };
  const ZavBoneFillet::Definition& fillet = bone.GetDefinition();
  ribbon.SetFilletRadiusType(target(ZavManifoldParameter::FilletRadiusType, fillet.radiusType));
  ribbon.SetFilletSectionType(target(ZavManifoldParameter::FilletSectionType, fillet.sectionType),
                              fillet.sectionParameter);
}

}  // namespace

ZavPersistentBody* ZavRiloRedoFillet::CreateSpecificRibbon(const RibbonPlaces& ordered, ZavPersistentBody& body,
                                                           ZavHoxJournalList& journal) {
  ZavRiloInfra& infra = GetLiveInfra();
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto op = ZavPJexCreateDynAdvancedFillet(GetFactory(), &data, body.GetBody());
  if (!op) return nullptr;
  op->SetRibbonsReorderTracker(GetStructure()->GetRedoFeatureRibbonsReorderTracker());
  for (const RibbonPlace& place : ordered) {
    const ZavBoneFillet* bone = place.follower->GetBoneManifold()->GetAsBoneFillet();
    if (!bone) continue;
    Radii radii = GetLocalRadii(*place.follower, *bone, place.edges, body);
    if (radii.empty())
      radii.push_back(std::make_unique<ZavDynFilletRadius>(
          ZavRiloFilletUtilities::GetTargetRadius(bone, GetNumOperatorId(), infra.GetSpecInfra())));
    ZavListPtrZavDynFilletRadius given;
    for (const auto& radius : radii) given.Append(radius.get());
    ZavDynEdgeFilletRibbon ribbon(
        place.edges, given,
        place.follower->IsPropagationManual() ? ZavDynEdgeFilletRibbon::None : ZavDynEdgeFilletRibbon::Tangent);
    SetTypes(ribbon, *bone, GetNumOperatorId(), infra.GetSpecInfra());
    op->Append(ribbon);
  }
  return infra.RunTopOperatorRethrowingError(op.get(), {&body}, GetPersistentContext());
}
