/*
 * Offers extra radii along a fillet and keeps its values in agreement with each other. Computing
 * the parameters adds inactive local radii at fixed places, each with the size the fillet has
 * there already. Propagating changes first matches places given as a share with those given as a
 * length, then settles whether the single radius or the radii at the ends are active. All of this
 * works on the shared parameter list and depends on the changed, active and propagated state of
 * its entries.
 */
#include "ZavFilletUpdater.h"

#include <cmath>
#include <utility>
#include <vector>

#include "ZavBody.h"
#include "ZavHVertex.h"
#include "ZavLiveBody.h"
#include "ZavManifoldLocalRadius.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynProjectPilot.h"

using Key = ZavManifoldParameter::Key;
using Utilities = ZavRiloFilletUtilities;

// Each with its share of the way from the start.
using Places = std::vector<std::pair<SharedPtr<ZavHVertex>, double>>;

// The ends, the quarters, and a tenth of the length from either end. The quarters alone along a closed fillet.
static Places GetPlacesAlong(const ZavLiveBody& live, const ZavBoneFillet& fillet) {
  ZavListPtrZavCellManifold first, second, relimiting;
  fillet.GetSupports(first, second);
  Utilities::GetFilletBoneRelimitingCellManifolds(&live, &fillet, relimiting);
  const SharedPtr<ZavHEdge> along = Utilities::CreateHEdge(&live, first, second, relimiting);
  ZavListPtrZavEdge track, other;
  ZavRiloBoneUtilities::GetBoneTracks(&fillet, track, other);
  ZavListPtrZavVertex ends;
  ZavRiloShapeUtilities::GetExtremities(track, ends);
  Places places;
  const bool isClosed = ends.IsEmpty();
  // An empty list means that no radii are offered. That is so without a path along the fillet,
  // without a track, or when an open track does not have exactly two ends.
  if (!along || track.IsEmpty() || (!isClosed && ends.Size() != 2)) return places;
  ZavMathPoint start = isClosed ? track[1]->GetStartVertex()->GetPoint() : ends[1]->GetPoint();
  if (!fillet.IsConstant()) {
    const ZavBoneFillet::LocalRadius& first = fillet.GetDefinition().localRadii.front();
    // Shares are counted from the first local radius, which works only if that one sits at
    // position 0.
    if (first.position != 0) return places;  // nobody knows where the way begins
    start = first.at;
  }
  const auto add = [&](SharedPtr<ZavHVertex> place, double share) {
    if (!place) return;
    // A place that could not be made has been skipped by now. The others get their point on the
    // track, measured from the same start as the share stored with them.
    place->SetPosition(Utilities::GetPointAlong(track, start, share));
    places.emplace_back(std::move(place), share);
  };
  const auto addAtRatio = [&](double ratio) {
    add(SharedPtr<ZavHVertex>(Utilities::CreateRatioHVertex(&live, along.get(), ratio, 1).get()), ratio);
  };
  // The order here sets the order of the ids in ComputeParameters: quarters, then tenths, then the
  // ends.
  for (const double ratio : {0.25, 0.5, 0.75}) addAtRatio(ratio);
  const double tenth = Utilities::ComputeLength(&fillet) / 10;
  // The same distance is measured from both ends. On a fillet of length 50 it is 5, which gives
  // the shares 0.1 and 0.9.
  for (const int direction : {1, -1})
    add(SharedPtr<ZavHVertex>(Utilities::CreateDistanceHVertex(&live, along.get(), tenth, direction).get()),
        direction > 0 ? 0.1 : 0.9);
  addAtRatio(0);
  if (!isClosed) addAtRatio(1);
  return places;
}

// What a fillet measures somewhere, as far as its own radii tell. False where it has one of them.
static bool GetRadiusAt(const ZavBoneFillet& fillet, double share, double& radius) {
  radius = fillet.GetRadius();
  const auto& radii = fillet.GetDefinition().localRadii;
  for (size_t i = 0; i < radii.size(); ++i) {
    // A radius within a hundredth of the way counts as being at this place. This also guards the
    // division below: between two equal positions the share would equal both and be caught here.
    if (std::abs(radii[i].position - share) < 1e-2) return false;
    if (i == 0 || radii[i].position < share || radii[i - 1].position > share) continue;
    // Linear between the two neighbours. With radius 2 at 0 and 6 at 1, the share 0.25 gives 2 +
    // 0.25 * 4 = 3. Outside of such a pair the fillet's own radius stands.
    const double part = (share - radii[i - 1].position) / (radii[i].position - radii[i - 1].position);
    radius = radii[i - 1].radius + part * (radii[i].radius - radii[i - 1].radius);
  }
  return true;
}

void ZavFilletUpdater::ComputeParameters() {
  ZavManifoldUpdater::ComputeParameters();
  // Setting the variable to 0 turns the extra radii off; if it is not set, they are offered.
  const char* wished = ZavGetEnv("MANIFOLD_RATIOHVERTEX");
  if (wished && ZavGetEnvInteger("MANIFOLD_RATIOHVERTEX") == 0) return;
  for (ZavDeclarativeManifold* feature : GetFeatures()) {
    const ZavBoneFillet* fillet = feature->GetAsBoneFillet();
    if (!fillet || Utilities::IsBackOfWall(fillet)) continue;
    unsigned id = ZavManifoldLocalSpec::GetNewId(fillet);
    for (const auto& [place, share] : GetPlacesAlong(*GetBody()->GetBody()->GetLiveBody(), *fillet)) {
      double value = 0;
      // A place that has its own radius is passed over before an id is used, so the ids that are
      // given out have no gaps.
      if (!GetRadiusAt(*fillet, share, value)) continue;
      const auto radius = SharedPtr<ZavManifoldParameter>::Take(
          new ZavManifoldHValue(Key::FilletLocalRadius, feature, value, place.get()));
      radius->SetId(id++);
      // Inactive at first, so the fillet keeps its shape until someone switches a radius on.
      radius->StartInactive();
      _Parameters.push_back(radius);
    }
  }
}

bool ZavFilletUpdater::IsAtEnd(const ZavManifoldParameter& parameter) const {
  const auto* radius = parameter.GetAs<ZavManifoldHValue>();
  if (!radius) return false;
  ZavListPtrZavEdge track, other;
  ZavListPtrZavVertex ends;
  ZavRiloBoneUtilities::GetBoneTracks(parameter.GetDeclaration(), track, other);
  ZavRiloShapeUtilities::GetExtremities(track, ends);
  int situation = 0;
  // A closed fillet has no ends, so none of its radii is ever at one.
  return !ends.IsEmpty() &&
         Utilities::CheckBoundingStatus(GetBody()->GetBody()->GetLiveBody(), radius->GetHVertex(),
                                        parameter.GetDeclaration()->GetAsBoneFillet(), situation) == S_OK &&
         situation == 1;
}

// A radius has one place, which may be given as a share of the way or as a length.
void ZavFilletUpdater::MatchPlaces() {
  for (const auto& share : _Parameters) {
    if (share->GetKey() != Key::FilletLocalRatio) continue;
    // Computed when a conversion asks for it. On a fillet of length 40, the share 0.25 and the
    // distance 10 are the same place.
    const auto length = [&] { return Utilities::ComputeLength(share->GetDeclaration()->GetAsBoneFillet()); };
    for (const auto& distance : _Parameters)
      if (distance->GetKey() == Key::FilletLocalDistance && distance->GetDeclaration() == share->GetDeclaration() &&
          distance->GetId() == share->GetId())
        Match(
            *share->GetAsValue(), *distance->GetAsValue(), [&](double part) { return part * length(); },
            [&](double way) { return way / length(); });
  }
}

// A single radius that was switched on again switches those off at the ends.
void ZavFilletUpdater::MatchEnds() {
  for (const auto& single : _Parameters) {
    if (single->GetKey() != Key::FilletRadius || !single->GetHasChanged() || !single->GetActive()) continue;
    // Radii whose change has not been propagated yet are left alone here. The loop in
    // PropagateParameterChanges deals with them, and there a newly activated end wins over the
    // single radius.
    for (const auto& each : _Parameters)
      if (each->GetDeclaration() == single->GetDeclaration() && each->GetActive() && each->GetPropagated() &&
          IsAtEnd(*each))
        each->SetActive(false, ZavManifoldParameter::BySystem);
  }
}

void ZavFilletUpdater::PropagateParameterChanges() {
  constexpr int BySystem = ZavManifoldParameter::BySystem;
  // Both steps come before the loop, which relies on places that agree and on ends that an older
  // change has left active being off again.
  MatchPlaces();
  MatchEnds();
  for (const auto& changed : _Parameters) {
    if (!changed->GetHasChanged() || changed->GetPropagated() || !IsAtEnd(*changed)) continue;
    ZavManifoldValue* single = nullptr;
    std::vector<ZavManifoldHValue*> others;  // at the ends
    for (const auto& each : _Parameters) {
      if (each == changed || each->GetDeclaration() != changed->GetDeclaration()) continue;
      if (each->GetKey() == Key::FilletRadius) single = each->GetAsValue();
      if (IsAtEnd(*each)) others.push_back(each->GetAsHValue());
    }
    if (changed->GetActive() && single && single->GetActive()) {
      single->SetActive(false, BySystem);
      for (ZavManifoldHValue* other : others) {
        // An end that nobody has touched takes over the single radius. With a single radius of 5
        // and one end set to 8, the other end becomes active with 5, so the fillet keeps its size
        // there.
        if (!other->GetActive() && !other->GetHasChanged()) other->SetValue(single->GetValue(), BySystem);
        other->SetActive(true, BySystem);
      }
    } else if (!changed->GetActive() && single && !single->GetActive()) {
      // The way back: one end was switched off, so the single radius takes over from the other
      // end. With ends of 5 and 8 and the 8 switched off, it becomes 5, unless the user has given
      // it a value.
      const bool isGiven = single->GetHasChanged() && !single->GetHasChangedSystem();  // after it was switched off
      for (ZavManifoldHValue* other : others) {
        if (!isGiven) single->SetValue(other->GetValue(), BySystem);
        other->SetActive(false, BySystem);
      }
      single->SetActive(true, BySystem);
    }
    // Propagation runs repeatedly during an edit; the mark keeps a change from being applied a
    // second time and undoing later ones.
    changed->SetPropagated(true);
  }
}
