/*
 * Goes through the draft features of the live body and records those whose faces are picked, or
 * all of them if the run options say so, unless they are frozen or the filters turn them down.
 * Walls are paired before that loop, because the wall criterion later asks for the pairs made
 * there. A recorded draft carries its neutral faces and pulling direction along with the faces to
 * remove. The other methods answer the filters: they look at the draft's angle and pull, at the
 * far side of a thin wall, and at fillets that rest on the draft.
 */
#include "ZavfynDftrDraftRecognizer.h"

#include <algorithm>
#include <limits>

#include "ZavDefeatureRunOptions.h"
#include "ZavMathConstants.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynDftrPairingManifolds.h"

using Context = ZavfynDefeatureContext;

void ZavfynDftrDraftRecognizer::Recognize() {
  GetDefeatureContext().CheckInterruption(22304001);
  ZavListPtrZavDeclarativeManifold features;
  GetWorkBody().GetLiveBody()->GetDeclarativeManifolds(features);
  if (NeedsWalls()) PairAcrossWalls(features);
  for (ZavDeclarativeManifold* feature : features) {
    const ZavDraftManifold* draft = feature->GetAsDraftManifold();
    Faces faces, neutral;
    if (draft) draft->GetFaces(faces);
    const bool isWanted = GetRunOptions().SelectAllFacesFromDraft || IsPicked(faces);
    // For a feature that is no draft, faces is still empty, so this leaves before IsRejected
    // dereferences the null pointer. That test has to stay ahead of IsRejected.
    if (faces.IsEmpty() || !isWanted || IsFrozen(faces) || IsRejected(*draft)) continue;
    for (const ZavCellManifold* manifold : draft->GetNeutralCellManifolds()) manifold->GetFaces(neutral);
    if (neutral.IsEmpty()) continue;  // nothing tells where they stood
    ZavfynDftrRecognizedFeature::Draft definition{{}, draft->GetPullingDirection()};
    GetDefeatureContext().GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(
        neutral, GetWorkBody().GetPersistentBody(), definition.neutral);
    Record(faces)->SetDraft(definition);
  }
}

// A wall that leans outwards was pulled the other way.
ZavMathDirection ZavfynDftrDraftRecognizer::GetPull(const ZavDraftManifold& draft) const {
  // With the setting at 4, a draft angle of -3 degrees turns the direction round; with the setting
  // at 3 the same draft keeps the direction it has.
  const bool isReversed =
      draft.GetDraftAngle() < 0 && GetDefeatureContext().GetSettings()[ZavfynDefeatureSettings::DraftFiltering] >= 4;
  return isReversed ? -draft.GetPullingDirection() : draft.GetPullingDirection();
}

// Behind a thin wall whose sides lean alike. They were pulled in opposite directions, but turn about the same faces:
// with just one of them upright, the wall would not keep its thickness.
std::vector<const ZavDraftManifold*> ZavfynDftrDraftRecognizer::GetOtherSides(const ZavDraftManifold& draft) const {
  Faces own;
  draft.GetFaces(own);
  // Only Offset pairs count here, and one face of the draft with one of the given faces opposite
  // is enough.
  const auto isBehind = [&](const Faces& faces) {
    return std::any_of(own.begin(), own.end(), [&](const ZavFace* face) {
      return std::ranges::any_of(GetWorkBody().GetWalls().GetOppositeFaces(face), [&](const auto& wall) {
        return wall.pairing == ZavFacePairing::Offset && faces.Contains(wall.face);
      });
    });
  };
  ZavListPtrZavDeclarativeManifold features;
  GetWorkBody().GetLiveBody()->GetDeclarativeManifolds(features);
  std::vector<const ZavDraftManifold*> sides;
  for (ZavDeclarativeManifold* feature : features) {
    const ZavDraftManifold* other = feature->GetAsDraftManifold();
    // Angles are signed, so the two sides of such a wall cancel out: +2 and -2 degrees add up to
    // 0. This also keeps the draft itself out unless its angle is nearly zero, as 2 and 2 make 4.
    if (!other || std::abs(other->GetDraftAngle() + draft.GetDraftAngle()) > Context::AngleTolerance ||
        other->GetNeutralCellManifolds().Intersection(draft.GetNeutralCellManifolds()).IsEmpty())
      continue;
    Faces faces;
    other->GetFaces(faces);
    if (isBehind(faces)) sides.push_back(other);
  }
  return sides;
}

bool ZavfynDftrDraftRecognizer::IsRejected(const ZavDraftManifold& draft) const {
  // The filters work in degrees and without sign: -0.0524 radians is compared as 3. Tolerances
  // held in radians are converted in the same way.
  const double angle = std::abs(draft.GetDraftAngle()) / ZavDegreeToRadian;
  return !PassesFilters<ZavDefeatureDraftSelectionFilter>([&](const ZavDefeatureDraftSelectionFilter& filter) {
    ZavMathDirection wanted;
    double tolerance = 0;
    if (!filter.angle.Holds(angle, angle, Context::AngleTolerance / ZavDegreeToRadian)) return false;
    if (filter.pulling.Get(wanted, tolerance)) {
      const auto isAlong = [&](const ZavDraftManifold* each) {
        return GetPull(*each).GetAngleTo(wanted) <= tolerance * ZavDegreeToRadian + Context::AngleTolerance;
      };
      // The other sides are searched only if the draft's own pull does not match, since that
      // search walks through all features again. One matching side is enough.
      if (!isAlong(&draft) && std::ranges::none_of(GetOtherSides(draft), isAlong)) return false;
    }
    return !filter.walls.IsOn() ||
           (!IsOnWall(draft, filter.walls) && !GetWorkBody().IsRimOfWall(draft) && !IsHeldByFillet(draft));
  });
}

// The sides of a wall, whether they lean the same way or against each other.
bool ZavfynDftrDraftRecognizer::MayPair(ZavDeclarativeManifold& a, ZavDeclarativeManifold& b,
                                        ZavFacePairing pairing) const {
  // Quasi-offset pairs need this setting; offset and draft pairs count without it.
  const bool alsoNearly = GetDefeatureContext().GetSettings()[ZavfynDefeatureSettings::FilterThinWallDrafts];
  return a.GetAsDraftManifold() && b.GetAsDraftManifold() && pairing != ZavFacePairing::None &&
         (alsoNearly || pairing != ZavFacePairing::QuasiOffset);
}

static bool RestsOn(const ZavBoneFillet& fillet, const ZavDeclarativeManifold* side) {
  ZavListPtrZavCellManifold first, second;
  fillet.GetSupports(first, second);
  first.Append(second);
  return std::any_of(first.begin(), first.end(),
                     [&](const ZavCellManifold* each) { return each->GetDeclarativeManifold() == side; });
}

// Whether a fillet on it stays because it has a twin on the other side of the wall; unless that twin rests on a draft
// that leans against this one.
bool ZavfynDftrDraftRecognizer::IsHeldByFillet(const ZavDraftManifold& draft) const {
  const ZavLiveBody& live = *GetWorkBody().GetLiveBody();
  // One shared face is enough. The list is that of the moment, so a fillet recorded before this
  // draft is checked already counts as going and holds nothing.
  const auto isToGo = [&](const ZavDeclarativeManifold& feature) {
    Faces faces;
    feature.GetFaces(faces);
    return !faces.Intersection(GetFacesToGo()).IsEmpty();
  };
  Faces own, around;
  draft.GetFaces(own);
  // An opposite face without a feature can put a null in this list, which is why side is tested
  // below.
  ZavListPtrZavDeclarativeManifold leaning;
  for (const ZavFace* face : own)
    for (const ZavWallAnalyzer::Opposite& wall : GetWorkBody().GetWalls().GetOppositeFaces(face))
      if (wall.pairing == ZavFacePairing::Draft) leaning.AppendIfAbsent(live.GetDeclarativeManifold(wall.face));
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(own), GetWorkBody().GetBody(), around);
  return std::any_of(around.begin(), around.end(), [&](const ZavFace* face) {
    ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
    const ZavBoneFillet* fillet = feature ? feature->GetAsBoneFillet() : nullptr;
    if (!fillet || !RestsOn(*fillet, &draft) || isToGo(*fillet)) return false;
    // The infinite bound lets a twin count however thick the wall between is.
    const auto twins = ZavfynDftrPairingManifolds::GetPairedManifolds(GetDefeatureContext(), *fillet,
                                                                      std::numeric_limits<double>::infinity());
    return !twins.IsEmpty() && std::none_of(twins.begin(), twins.end(), [&](ZavDeclarativeManifold* twin) {
      return std::any_of(leaning.begin(), leaning.end(), [&](const ZavDeclarativeManifold* side) {
        return side && twin->GetAsBoneFillet() && RestsOn(*twin->GetAsBoneFillet(), side);
      });
    });
  });
}
