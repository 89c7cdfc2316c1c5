/*
 * Rebuilds chamfers on the edges found for them after an edit. OrderEdgesToFillet turns the places
 * into entries of one edge each, without repeats. CreateSpecificRibbon takes such entries and has
 * CreateRibbons pair each edge with the face on which its first value is measured. The ribbons
 * then go to the live shape operator or, below a configured level, to the advanced chamfer
 * operator. GetTarget supplies the values both for spotting repeats and for building.
 */
#include "ZavRiloRedoChamfer.h"

#include <algorithm>
#include <cmath>

#include "ZavGeoFactory.h"
#include "ZavIPJexDynAdvancedChamfer.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavSoftwareConfiguration.h"

// What became of one side of a ribbon.
static ZavListPtrZavFace GetSupportFaces(const ZavListPtrZavCellManifold& support, const ZavRiloBoneFollower& follower,
                                         ZavPersistentBody& body) {
  // The manifolds belong to the body that still carried the ribbon, so their faces are followed
  // from there to the body at hand. An empty result means that nothing of this side is left.
  ZavListPtrZavFace before, now;
  for (const ZavCellManifold* manifold : support) manifold->GetFaces(before);
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(
      before, follower.GetInitialPersistentBodyWithContextualFeature(), &body, now);
  return now;
}

// Pieces that a groove had parted may lie on one edge now: it is bevelled once.
void ZavRiloRedoChamfer::OrderEdgesToFillet(ZavPersistentBody&, const RibbonPlaces& places, RibbonPlaces& ordered) {
  for (const RibbonPlace& place : places)
    for (ZavEdge* edge : place.edges) {
      // A repeat needs both the same edge and matching target values. With places A {e1, e2} and B
      // {e2} of matching values, the outcome is A with e1 and A with e2; B adds nothing. With
      // differing values, e2 stays in the list twice.
      const auto isSame = [&](const RibbonPlace& other) {
        return other.edges.Contains(edge) &&
               HaveSameTargetValues(place.follower->GetBoneManifold(), other.follower->GetBoneManifold());
      };
      if (std::none_of(ordered.begin(), ordered.end(), isSame)) ordered.push_back({place.follower, {edge}});
    }
}

ZavRiloRedoChamfer::Target ZavRiloRedoChamfer::GetTarget(const ZavBoneChamfer* bone) const {
  // The wanted values are passed along with the operator number, so the result may differ from
  // what the bone itself records.
  Target target;
  ZavRiloChamferUtilities::GetTargetChamferValues(bone, target.first, target.second, target.type, target.swapped,
                                                  GetNumOperatorId(), GetWantedValues());
  return target;
}

bool ZavRiloRedoChamfer::HaveSameTargetValues(const ZavDeclarativeManifold* one,
                                              const ZavDeclarativeManifold* other) const {
  const ZavBoneChamfer *a = ZavCast<const ZavBoneChamfer>(one), *b = ZavCast<const ZavBoneChamfer>(other);
  // Without two chamfers there are no values to tell the places apart, so the shared edge alone
  // decides.
  if (!a || !b) return true;
  const Target first = GetTarget(a), second = GetTarget(b);
  const auto same = [&](double x, double y) { return std::abs(x - y) <= GetFactory()->GetResolution(); };
  return first.type == second.type && first.swapped == second.swapped &&
         (same(first.first, second.first) || same(first.second, second.second));
}

// The first value of each is measured on the first side, or on whatever took its place. Empty when one of them has lost
// its sides.
std::vector<ZavDynChamferRibbon> ZavRiloRedoChamfer::CreateRibbons(const RibbonPlaces& ordered, ZavPersistentBody& body,
                                                                   bool& approximate) const {
  std::vector<ZavDynChamferRibbon> ribbons;
  for (const RibbonPlace& place : ordered) {
    const ZavBoneChamfer* bone = place.follower->GetBoneManifold()->GetAsBoneChamfer();
    if (!bone) continue;
    const Target target = GetTarget(bone);
    constexpr int Approximate = 8;
    approximate = target.type == Approximate;
    // The approximate type is not passed on as a ribbon type: 8 becomes two lengths and is
    // reported through the flag, while a type below 8 goes through unchanged.
    const int type = target.type < Approximate ? target.type : ZavDynChamfer_TwoLengths;
    ZavListPtrZavCellManifold supports[2];
    // Index 0 must hold the side that the first value is measured on. When swapped is true, the
    // bone's first support lands in slot 1 and its second in slot 0.
    bone->GetSupports(supports[target.swapped], supports[!target.swapped]);
    const ZavListPtrZavFace firstSide = GetSupportFaces(supports[0], *place.follower, body),
                            secondSide = GetSupportFaces(supports[1], *place.follower, body);
    for (ZavEdge* edge : place.edges) {
      ZavListPtrZavFace sides;
      body.GetBody()->GetBnddFaces(edge, sides);
      ZavListPtrZavFace measured = firstSide.Intersection(sides);
      // The first side is gone from this edge, so the face that took its place is whichever
      // neighbour is not the second side. For an edge between a new face N and second side S, that
      // is N.
      if (measured.IsEmpty()) measured = sides.Difference(secondSide);
      // One edge without a usable side drops the ribbons collected so far as well;
      // CreateSpecificRibbon then returns null.
      if (measured.IsEmpty()) return {};
      ribbons.push_back(ZavDynChamferRibbon({edge}, {measured[1]}, static_cast<ZavDynTypeChamfer>(type), target.first,
                                            target.second, place.follower->IsPropagationManual() ? 0 : 1));
    }
  }
  return ribbons;
}

ZavPersistentBody* ZavRiloRedoChamfer::CreateSpecificRibbon(const RibbonPlaces& ordered, ZavPersistentBody& body,
                                                            ZavHoxJournalList& journal) {
  bool approximate = false;
  const std::vector<ZavDynChamferRibbon> ribbons = CreateRibbons(ordered, body, approximate);
  // Also reached when none of the followers holds a chamfer bone.
  if (ribbons.empty()) return nullptr;
  if (GetHoxLevel(GetSoftwareConfiguration(), "LiveChamfer_In_RedoFeature") >= ZavHoxVersionLevel_RiloShapeLevelC) {
    const ZavTopData data(GetSoftwareConfiguration());
    const auto op = ZavCreateRiloShapeChamferOpe(GetFactory(), &data, &body, GetLiveInfra());
    if (!AppendCopies(ribbons, *op)) return nullptr;
    op->SetRedoFeatureMode();
    if (approximate) op->SetApproxChamferMode();
    return RunLiveOperator(*op, body, journal);
  }
  // The journal travels inside the data here, whereas the live path hands it to RunLiveOperator.
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto op = ZavPJexCreateDynAdvancedChamfer(GetFactory(), &data, body.GetBody());
  if (!op) return nullptr;
  op->SetApproximate(approximate);
  op->SetFillGrooves();
  for (const ZavDynChamferRibbon& ribbon : ribbons) op->Append(ribbon);
  return GetLiveInfra().RunTopOperatorRethrowingError(op.get(), {&body}, GetPersistentContext());
}
