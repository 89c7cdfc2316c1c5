/*
 * Puts removed fillets back on a body, with the radii and types that an edit asks for or else
 * their old ones. OrderEdgesToFillet shares the edges out among the fillets and cuts them into
 * chains. CreateSpecificRibbon takes ordered places, lets CreateRibbons make ribbons of them and
 * runs a fillet operator with these. A place normally becomes a ribbon of its own; fillets that
 * would run over each other on a smooth chain are merged into one where that is possible. The
 * methods at the end compare fillets and find the joints between them on the initial body.
 */
#include "ZavRiloRedoFillet.h"

#include <algorithm>
#include <cmath>

#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavIPJexDynAdvancedFillet.h"
#include "ZavJexSpecInfra.h"
#include "ZavLiveBody.h"
#include "ZavManifoldLocalRadius.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSoftwareConfiguration.h"

using Edges = ZavListPtrZavEdge;
using Utilities = ZavRiloShapeUtilities;

static constexpr char Merged[] = "TopOpInWarningLiveFilletMergedRibbons_WNG_8815";

// --- Which fillet gets which edge -------------------------------------------------------------------------------

void ZavRiloRedoFillet::OrderEdgesToFillet(ZavPersistentBody&, const RibbonPlaces& places, RibbonPlaces& ordered) {
  const double resolution = GetFactory()->GetResolution();
  Edges taken;
  // An edge goes to the first place that names it. If one place has e1 and e2 and the next has e2
  // and e3, the second gets e3 alone.
  for (const RibbonPlace& place : places) {
    const Edges free = place.edges.Difference(taken);
    taken.Append(free);
    std::vector<Edges> chains;
    Utilities::GetGroupsOfConnexEdges(free, chains);
    // A fillet whose free edges fall apart gets one entry for each connected chain, so a follower
    // can stand in the result several times. A chain that cannot be put in order is kept as it
    // came.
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
    // There is no owner when the place had no edges to begin with. When the owner is the same
    // follower, there is nothing to merge.
    if (owner == ordered.end() || owner->follower == place.follower) continue;
    ZavRiloBoneFollower *first = owner->follower, *second = place.follower;
    const ZavBoneFillet *one = first->GetBoneManifold()->GetAsBoneFillet(),
                        *other = second->GetBoneManifold()->GetAsBoneFillet();
    // Of two constant radii the smaller one wins, and the edges in question are reported. With 5
    // in place and 3 coming, the entries of the first follower go over to the second, which then
    // takes the first one in. Fillets that vary, or whose radii agree, are merged into the owner
    // without a warning.
    if (one->IsConstant() && other->IsConstant() && std::abs(one->GetRadius() - other->GetRadius()) > resolution) {
      GetLiveInfra().SetLastWarning(Merged, owner->edges.Intersection(place.edges));
      if (other->GetRadius() < one->GetRadius()) {
        for (RibbonPlace& each : ordered)
          if (each.follower == first) each.follower = second;
        std::swap(first, second);
      }
    }
    first->Merge(*second);
  }
}

// --- One ribbon for each fillet ---------------------------------------------------------------------------------

namespace {

using Radii = std::vector<std::unique_ptr<ZavDynFilletRadius>>;

// Along a chain of edges each keeps its own radii, also where the others get longer. Null when the place's edge has no
// image among those that stand for the chain now.
std::unique_ptr<ZavDynFilletRadius> FollowEdge(double radius, const ZavHVertex* place,
                                               const ZavRiloBoneFollower& follower, const Edges& edges,
                                               ZavPersistentBody& body) {
  ZavPersistentCellInfra& infra = *follower.GetPersistentInfra();
  ZavPersistentBody* bared = follower.GetInitialPersistentBodyWithoutContextualFeature();
  Edges before;
  if (bared) infra.GetListOfPersistentEdgesRepresentation(follower.GetEdgesToFillet(), bared, before);
  ZavCell* cell = nullptr;
  double ratio = 0;
  // A single edge, or a chain whose number of edges has changed, is left to the projection in
  // ProjectHVertex. The test on the size comes first because it also covers a missing bared body,
  // for which the list stays empty.
  if (before.Size() < 2 || before.Size() != edges.Size() ||
      ZavRiloFilletUtilities::SolveHVertexOnEdges(place, bared->GetBody(), before, cell, ratio) != S_OK)
    return nullptr;
  const auto imageOf = [&](ZavCell* of) -> ZavCell* {
    ZavListPtrZavPersistentCell identity;
    ZavListPtrZavCell images;
    infra.GetListOfPersistentCellsInContainer({of}, bared, identity);
    infra.GetListOfPersistentCellsRepresentation(identity, &body, images);
    // With several images it would be open which of them carries the radius, so only a single one
    // counts.
    return images.Size() == 1 ? images[1] : nullptr;
  };
  ZavCell* image = imageOf(cell);
  // The cell can be an edge or a vertex. Its image must belong to the chain that is filleted now,
  // else the radius would lie beside the ribbon.
  if (!image || std::none_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
        return edge == image || edge->GetStartVertex() == image || edge->GetEndVertex() == image;
      }))
    return nullptr;
  if (const ZavEdge* edge = image->GetAsEdge())
    if (imageOf(cell->GetAsEdge()->GetStartVertex()) != edge->GetStartVertex()) ratio = 1 - ratio;
  auto at = std::make_unique<ZavDynFilletRadius>(radius, image);
  at->SetRatio(ratio);
  return at;
}

// A radius at a place of the removed fillet, on the edges that stand for it now. Null when the place is not on them.
std::unique_ptr<ZavDynFilletRadius> ProjectHVertex(double radius, const ZavHVertex* place,
                                                   const ZavRiloBoneFollower& follower, const Edges& edges,
                                                   ZavPersistentBody& body) {
  // Following the edge comes first, since it keeps a radius on its own edge when other edges of
  // the chain change their length. The projection works from the body that still has the fillet
  // and serves where the edges cannot be followed.
  if (auto at = FollowEdge(radius, place, follower, edges, body)) return at;
  const auto now = ZavRiloFilletUtilities::Project(
      follower.GetPersistentInfra(), follower.GetInitialPersistentBodyWithContextualFeature(), &body, place);
  ZavCell* cell = nullptr;
  double ratio = 0;
  if (!now || ZavRiloFilletUtilities::SolveHVertexOnEdges(now.get(), body.GetBody(), edges, cell, ratio) != S_OK)
    return nullptr;
  auto at = std::make_unique<ZavDynFilletRadius>(radius, cell);
  at->SetRatio(ratio);
  return at;
}

// Where the edit wants a local radius to be, else where it was.
SharedPtr<ZavHVertex> GetTargetPlace(const ZavBoneFillet& bone, const ZavManifoldLocalRadius& local,
                                     const ZavListPtrZavManifoldParameter& edited) {
  // Works on a clone, so the location stored in the fillet stays where it is. If several
  // parameters apply, the last one decides.
  auto place = local.GetLocation()->Clone();
  for (ZavManifoldParameter* parameter : edited) {
    const ZavManifoldValue* value = parameter->GetAsValue();
    const bool isRatio = parameter->GetKey() == ZavManifoldParameter::FilletLocalRatio;
    // Of share and length the one counts that was asked for; the other one has followed it.
    if (!value || !value->GetActive() || value->GetHasChangedSystem() || value->GetId() != local.GetSpecId() ||
        (!isRatio && value->GetKey() != ZavManifoldParameter::FilletLocalDistance))
      continue;
    // The cast has no check, so the location of a local radius must be a measured one whenever
    // such a parameter applies to it.
    ZavHEdge* along = static_cast<const ZavMeasuredHVertex&>(*place).GetHEdge();
    Edges track, other;
    ZavRiloBoneUtilities::GetBoneTracks(&bone, track, other);
    // The whole track is measured because GetPointAlong wants a share. A distance of 10 on a track
    // of 40 gives 0.25, the same point as a ratio of 0.25.
    double length = 0;
    for (const ZavEdge* edge : track) length += edge->GetLength();
    if (isRatio)
      place = SharedPtr<ZavHVertex>::Take(new ZavRatioHVertex(along, value->GetValue(), 1, nullptr));
    else
      place = SharedPtr<ZavHVertex>::Take(new ZavDistanceHVertex(along, value->GetValue(), 1, nullptr));
    const ZavMathPoint start = bone.GetDefinition().localRadii.front().at;
    place->SetPosition(
        ZavRiloFilletUtilities::GetPointAlong(track, start, isRatio ? value->GetValue() : value->GetValue() / length));
  }
  return place;
}

void ReportUnknownPlaces(const ZavBoneFillet& bone, const ZavListPtrZavManifoldParameter& edited) {
  // The ids of local radii count from 1, so with three radii 1 to 3 are valid. An id outside is
  // reported and the work goes on; it matches no radius.
  const size_t nbRadii = bone.GetDefinition().localRadii.size();
  for (const ZavManifoldParameter* parameter : edited)
    if ((parameter->GetKey() == ZavManifoldParameter::FilletLocalRatio ||
         parameter->GetKey() == ZavManifoldParameter::FilletLocalDistance) &&
        (parameter->GetId() < 1 || parameter->GetId() > nbRadii))
      ZavHoxOutput::GetOut() << "ZavRiloRedoFillet::CreateNewRibbon: Error. HVertex missing.\n";
}

// The radii of a fillet that varies, at the places where they belong now.
Radii GetLocalRadii(ZavRiloBoneFollower& follower, const ZavBoneFillet& bone, const Edges& edges,
                    ZavPersistentBody& body, const ZavJexSpecInfra* wanted) {
  // Without wanted values this list stays empty, and the fillet gets its old radii at their old
  // places.
  ZavListPtrZavManifoldParameter edited;
  if (wanted) wanted->GetParameterList(&bone, follower.GetNumOperatorIdForFollowers(), edited);
  ReportUnknownPlaces(bone, edited);
  Radii radii;
  const auto append = [&](double radius, const ZavHVertex* place) {
    if (auto at = ProjectHVertex(radius, place, follower, edges, body)) radii.push_back(std::move(at));
  };
  ZavListPtrZavManifoldParameter known;
  for (const auto& local : ZavRiloFilletUtilities::GetLocalRadii(&bone)) {
    // Edited values find their radius by id. An active one replaces the old radius and an inactive
    // one drops it. Both are noted as known, so that the loop below does not take them for new
    // radii.
    const ZavManifoldHValue* value = nullptr;
    for (ZavManifoldParameter* parameter : edited)
      if (parameter->GetAsHValue() && parameter->GetId() == local->GetSpecId())
        value = parameter->GetAsHValue(), known.Append(parameter);
    if (!value || value->GetActive())
      append(value ? value->GetValue() : local->GetRadius(), GetTargetPlace(bone, *local, edited).get());
  }
  // What matched no existing radius is one that the edit adds. It needs a place of its own and
  // must be active.
  for (ZavManifoldParameter* parameter : edited)
    if (const ZavManifoldHValue* added = known.Contains(parameter) ? nullptr : parameter->GetAsHValue())
      if (added->GetActive() && added->GetHVertex()) append(added->GetValue(), added->GetHVertex());
  return radii;
}

// The place on a loop that is farthest from one radius.
std::unique_ptr<ZavDynFilletRadius> Opposite(const ZavDynFilletRadius& other, const Edges& loop, double radius) {
  // A ribbon without radii, used just to measure positions along the loop, which run from 0 to 1.
  // The far side of 0.7 is 1.2, brought back to 0.2.
  const ZavDynEdgeFilletRibbon ribbon(loop, {});
  const double wanted = std::fmod(ribbon.GetPosition(other) + 0.5, 1);
  for (ZavEdge* edge : loop) {
    auto at = std::make_unique<ZavDynFilletRadius>(radius, edge);
    at->SetRatio(0);
    const double from = ribbon.GetPosition(*at);
    at->SetRatio(1);
    // Positions at both ends of the edge give the ratio in between. For an edge from 0.5 to 0.75
    // and a wanted 0.6 the ratio is 0.4. Outside 0 to 1 the place lies on another edge, and the
    // search goes on.
    const double ratio = (wanted - from) / (ribbon.GetPosition(*at) - from);
    at->SetRatio(ratio);
    if (ratio >= 0 && ratio <= 1) return at;
  }
  return nullptr;
}

// A fillet of one radius that gets others on its way keeps that one at its ends; a closed one that gets a single other
// radius keeps it on the far side.
void CompleteEnds(Radii& radii, const Edges& edges, double radius) {
  ZavListPtrZavVertex ends;
  Utilities::GetExtremities(edges, ends);
  // A loop has no extremities, so the loop over the ends below does nothing for it. With a single
  // radius the fillet would be constant again; a second one on the far side lets it vary. Two or
  // more radii on a loop are left alone.
  if (ends.IsEmpty() && radii.size() == 1)
    if (auto opposite = Opposite(*radii[0], edges, radius)) radii.push_back(std::move(opposite));
  for (ZavVertex* end : ends)
    if (std::none_of(radii.begin(), radii.end(), [&](const auto& each) { return each->GetLocation() == end; }))
      radii.push_back(std::make_unique<ZavDynFilletRadius>(radius, end));
}

// Gives the edited value if there is one for this fillet and operator number, and it is an
// integer; else the value passed in.
int GetTarget(const ZavBoneFillet& bone, int key, int value, int numOperatorId, const ZavJexSpecInfra* edited) {
  const ZavManifoldParameter* parameter = edited ? edited->FindParameter(&bone, key, numOperatorId) : nullptr;
  const auto* asked = parameter ? parameter->GetAs<ZavManifoldIntValue>() : nullptr;
  return asked ? asked->GetValue() : value;
}

}  // namespace

void ZavRiloRedoFillet::SetTypes(const ZavBoneFillet& bone, ZavDynEdgeFilletRibbon& ribbon) const {
  const ZavJexSpecInfra* edited = GetWantedValues();
  const ZavBoneFillet::Definition& fillet = bone.GetDefinition();
  ribbon.SetFilletRadiusType(
      GetTarget(bone, ZavManifoldParameter::FilletRadiusType, fillet.radiusType, GetNumOperatorId(), edited));
  constexpr double Parabola = 0.5;  // for one that was round so far
  ribbon.SetFilletSectionType(
      GetTarget(bone, ZavManifoldParameter::FilletSectionType, fillet.sectionType, GetNumOperatorId(), edited),
      fillet.sectionParameter > 0 ? fillet.sectionParameter : Parabola);
}

double ZavRiloRedoFillet::GetTargetRadius(const ZavBoneFillet* bone) const {
  return ZavRiloFilletUtilities::GetTargetRadius(bone, GetNumOperatorId(), GetWantedValues());
}

// A fillet whose removal ended at a corner that had to stay must not run beyond it.
ZavDynEdgeFilletRibbon::Propagation ZavRiloRedoFillet::GetPropagation(const ZavRiloBoneFollower& follower) const {
  // A propagation chosen by hand comes before the question of the corner: such a fillet stays on
  // the edges that it was given.
  if (follower.IsPropagationManual()) return ZavDynEdgeFilletRibbon::None;
  return GetStructure()->GetRemoveFilletStoppedOnJoint() ? ZavDynEdgeFilletRibbon::Limited
                                                         : ZavDynEdgeFilletRibbon::Tangent;
}

ZavDynEdgeFilletRibbon ZavRiloRedoFillet::CreateNewRibbon(const RibbonPlace& place, ZavPersistentBody& body) const {
  const ZavBoneFillet& bone = *place.follower->GetBoneManifold()->GetAsBoneFillet();
  // Just a message; the ribbon is built all the same.
  if (bone.GetKind() != 1)
    ZavHoxOutput::GetOut() << "ZavRiloRedoFillet::Error: this fillet type is not supported yet.\n";
  Radii radii = GetLocalRadii(*place.follower, bone, place.edges, body, GetWantedValues());
  // A constant fillet has local radii here only through places that could be found on the edges.
  // It then needs its own radius at the ends, or the new values would rule the whole chain.
  if (!radii.empty() && bone.IsConstant()) CompleteEnds(radii, place.edges, GetTargetRadius(&bone));
  // No local radius at all, or none whose place was found: one radius without a place holds for
  // the whole ribbon.
  if (radii.empty()) radii.push_back(std::make_unique<ZavDynFilletRadius>(GetTargetRadius(&bone)));
  ZavListPtrZavDynFilletRadius given;
  for (const auto& radius : radii) given.Append(radius.get());
  ZavDynEdgeFilletRibbon ribbon(place.edges, given, GetPropagation(*place.follower));
  SetTypes(bone, ribbon);
  return ribbon;
}

// --- One ribbon for several fillets -----------------------------------------------------------------------------

// Whether two fillets of different radii lie on one smooth chain, where each would run over the other.
bool ZavRiloRedoFillet::RunIntoEachOther(const RibbonPlace& one, const RibbonPlace& other,
                                         ZavPersistentBody& body) const {
  const ZavBoneFillet *a = one.follower->GetBoneManifold()->GetAsBoneFillet(),
                      *b = other.follower->GetBoneManifold()->GetAsBoneFillet();
  // Two chains of one fillet stay two ribbons.
  if (one.follower == other.follower) return false;
  const ZavBoneFillet::Definition &first = a->GetDefinition(), &second = b->GetDefinition();
  // MergeFollowers sets the types of the first fillet on the common ribbon, so the types have to
  // agree.
  const bool sameTypes = first.radiusType == second.radiusType && first.sectionType == second.sectionType &&
                         first.sectionParameter == second.sectionParameter;
  // Two constant fillets with the same target radius can stand next to each other as separate
  // ribbons and need no merging.
  if (!sameTypes || (HaveSameTargetValues(a, b) && a->IsConstant() && b->IsConstant())) return false;
  Edges chain;
  Utilities::PropagateEdge(one.edges, body.GetBody(), chain);
  // The other fillet must lie completely on the smooth chain that starts at the first one. Sharing
  // a part of it is not enough.
  return other.edges.Difference(chain).IsEmpty();
}

// Each fillet keeps its radius on its own edges, where others lie between them, as the end of a round that they both
// run around. Fillets that touch have it at their own end of the chain only, and change from one to the next. Nothing
// for a chain without ends.
std::optional<ZavDynEdgeFilletRibbon> ZavRiloRedoFillet::MergeFollowers(const RibbonPlaces& group,
                                                                        ZavPersistentBody& body) const {
  Edges edges, chain;
  // Starting from the first place is enough: the others joined the group because their edges lie
  // on its chain.
  Utilities::PropagateEdge(group[0].edges, body.GetBody(), edges);
  ZavVertex* ends[] = {nullptr, nullptr};
  // A closed or unorderable chain has no two ends to hold radii. The empty result tells
  // CreateRibbons to build the places one by one.
  if (!Utilities::OrderPseudoWireEdges(edges, chain, &ends[0], &ends[1]) || !ends[0] || !ends[1]) return {};
  std::vector<ZavListPtrZavVertex> extremities(group.size());
  for (size_t i = 0; i < group.size(); ++i) Utilities::GetExtremities(group[i].edges, extremities[i]);
  // One shared end vertex anywhere in the group settles it for the whole group. The comparison of
  // addresses keeps a place from touching itself.
  const bool touch = std::ranges::any_of(extremities, [&](const ZavListPtrZavVertex& own) {
    return std::ranges::any_of(
        extremities, [&](const auto& other) { return &own != &other && Utilities::HaveCommonElements(own, other); });
  });
  Radii radii;
  for (size_t i = 0; i < group.size(); ++i) {
    const RibbonPlace& place = group[i];
    const ZavBoneFillet& bone = *place.follower->GetBoneManifold()->GetAsBoneFillet();
    for (std::unique_ptr<ZavDynFilletRadius>& local :
         GetLocalRadii(*place.follower, bone, place.edges, body, GetWantedValues()))
      radii.push_back(std::move(local));
    // A fillet that varies brings its own local radii, added just above, and gets none at its
    // ends.
    if (!bone.IsConstant()) continue;
    for (ZavVertex* end : extremities[i])
      if (!touch || end == ends[0] || end == ends[1])
        radii.push_back(std::make_unique<ZavDynFilletRadius>(GetTargetRadius(&bone), end));
  }
  ZavListPtrZavDynFilletRadius given;
  for (const auto& radius : radii) given.Append(radius.get());
  ZavDynEdgeFilletRibbon ribbon(chain, given);
  SetTypes(*group[0].follower->GetBoneManifold()->GetAsBoneFillet(), ribbon);
  GetLiveInfra().SetLastWarning(Merged, edges);
  return ribbon;
}

// --- Building ---------------------------------------------------------------------------------------------------

std::vector<ZavDynEdgeFilletRibbon> ZavRiloRedoFillet::CreateRibbons(const RibbonPlaces& ordered,
                                                                     ZavPersistentBody& body) const {
  std::vector<ZavDynEdgeFilletRibbon> ribbons;
  std::vector<bool> consumed(ordered.size(), false);
  for (size_t i = 0; i < ordered.size(); ++i) {
    // This place already went into the ribbon of an earlier one.
    if (consumed[i]) continue;
    RibbonPlaces group{ordered[i]};
    std::vector<size_t> members;
    // Candidates are compared with the place at i and not with each other, which fits
    // MergeFollowers: it spreads the chain from the first of the group.
    for (size_t k = i + 1; k < ordered.size(); ++k)
      if (!consumed[k] && RunIntoEachOther(ordered[i], ordered[k], body))
        group.push_back(ordered[k]), members.push_back(k);
    const std::optional<ZavDynEdgeFilletRibbon> merged =
        group.size() > 1 ? MergeFollowers(group, body) : std::optional<ZavDynEdgeFilletRibbon>();
    ribbons.push_back(merged ? *merged : CreateNewRibbon(ordered[i], body));
    // Members count as used only after the merge has worked. If it gave nothing, they stay in the
    // list and get ribbons of their own when their turn comes.
    if (merged)
      for (const size_t member : members) consumed[member] = true;
  }
  // The rounds across come after the ribbons of the fillets, with one constant radius each. One
  // whose edges have no representation on this body is left out.
  for (const RibbonPlace& place : ordered)
    for (const ZavRiloBoneFollower::RoundAcross& round : place.follower->GetRoundsAcross()) {
      Edges edges;
      GetLiveInfra().GetListOfPersistentEdgesRepresentation(round.edges, &body, edges);
      ZavDynFilletRadius radius(round.radius);
      if (!edges.IsEmpty()) ribbons.emplace_back(edges, ZavListPtrZavDynFilletRadius{&radius});
    }
  return ribbons;
}

ZavPersistentBody* ZavRiloRedoFillet::CreateSpecificRibbon(const RibbonPlaces& ordered, ZavPersistentBody& body,
                                                           ZavHoxJournalList& journal) {
  // This vector lives until the end of the method, so the ribbons outlast the operator on either
  // path.
  const std::vector<ZavDynEdgeFilletRibbon> ribbons = CreateRibbons(ordered, body);
  if (GetHoxLevel(GetSoftwareConfiguration(), "LiveFillet_In_RedoFeature") >= ZavHoxVersionLevel_RiloShapeLevelA) {
    const ZavTopData data(GetSoftwareConfiguration());
    const auto op = ZavCreateRiloShapeFilletOpe(GetFactory(), &data, &body, GetLiveInfra());
    // Null tells the caller that no body was built because a ribbon could not be handed over.
    if (!AppendCopies(ribbons, *op)) return nullptr;
    // Has to be set before the operator runs.
    op->SetRedoFeatureMode(true);
    return RunLiveOperator(*op, body, journal);
  }
  // On this path the journal reaches the operator through its data, while on the other one it is
  // passed to RunLiveOperator. The result becomes a persistent body through infra, which also
  // rethrows an error of the operator.
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto op = ZavPJexCreateDynAdvancedFillet(GetFactory(), &data, body.GetBody());
  if (!op) return nullptr;
  op->SetRibbonsReorderTracker(GetStructure()->GetRedoFeatureRibbonsReorderTracker());
  for (const ZavDynEdgeFilletRibbon& ribbon : ribbons) op->Append(ribbon);
  return GetLiveInfra().RunTopOperatorRethrowingError(op.get(), {&body}, GetPersistentContext());
}

// --- Fillets before and after -----------------------------------------------------------------------------------

bool ZavRiloRedoFillet::HaveSameTargetValues(const ZavDeclarativeManifold* one,
                                             const ZavDeclarativeManifold* other) const {
  const ZavBoneFillet *a = ZavCast<const ZavBoneFillet>(one), *b = ZavCast<const ZavBoneFillet>(other);
  // Anything that is not a pair of fillets is not for this class to tell apart and counts as the
  // same.
  if (!a || !b) return true;
  const double first = GetTargetRadius(a), second = GetTargetRadius(b);
  // A radius of 0 does not count as equal, not even to another 0.
  return first != 0 && second != 0 && std::abs(first - second) <= GetFactory()->GetResolution();
}

// Goes from a joint on the result back to the initial body: from the ribbons that meet at it to
// their faces, to the images of these before the edit, and to the features that own them there.
// What joins those features is the answer.
void ZavRiloRedoFillet::GetJointsOfResultJoint(const ZavDeclarativeManifold& feature, Joints& joints) const {
  const auto* joint = ZavCast<const ZavJointFillet>(&feature);
  // Here and when the numbers differ at the end, joints stays as the caller passed it in.
  if (!joint) return;
  ZavPersistentBody& initial = GetInitialBodyWithAllFeatures();
  ZavListPtrZavCellManifold ribbons;
  std::vector<int> types;
  joint->GetAdjacentBones(ribbons, types);
  ZavListPtrZavFace now, before;
  for (const ZavCellManifold* ribbon : ribbons) ribbon->GetFaces(now);
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(now, GetRedoResult(), &initial, before);
  ZavListPtrZavDeclarativeManifold features;
  Utilities::GetDeclManifolds(before, initial.GetBody()->GetLiveBody(), features);
  // If two ribbons of the result come from one old feature, or one from several, the numbers
  // differ and no clear match exists.
  if (features.Size() == ribbons.Size()) GetCommonJointsOfManifolds(features, joints);
}

void ZavRiloRedoFillet::GetCommonJointsOfManifolds(const ZavListPtrZavDeclarativeManifold& features,
                                                   Joints& joints) const {
  // Emptied before anything else, so a feature that is not a fillet leaves an empty list and not
  // an old one.
  joints.RemoveAll();
  ZavListPtrZavBoneFillet bones;
  ZavRiloFilletUtilities::GetBoneFillets(features, bones);
  if (bones.Size() != features.Size()) return;
  const ZavLiveBody* live = GetInitialBodyWithAllFeatures().GetBody()->GetLiveBody();
  Joints common;
  ZavRiloFilletUtilities::GetCommonJoints(bones, live, common);
  for (ZavJointFillet* joint : common) {
    ZavListPtrZavBoneFillet meeting;
    ZavRiloFilletUtilities::GetBones(joint, live, meeting);
    // A joint counts only if no further fillet takes part in it. Asked for A and B, a joint where
    // A, B and C meet leaves C over and is passed by.
    if (meeting.Difference(bones).IsEmpty()) joints.AppendIfAbsent(joint);
  }
}
