/*
 * Thins out _Candidates where several features describe the same geometry: one block padded in
 * different directions, or an external pad and a revolution that explain the same faces. The
 * pruning passes compare candidates in pairs, gather the losers in a local list and hand it to
 * Drop after the loops, so _Candidates is not changed while it is being walked. Faces serve as
 * evidence between pads and revolutions, while volume, corners and direction serve between pads.
 */
#include <algorithm>
#include <cmath>
#include <tuple>

#include "QelWireProfile.h"
#include "ZavMathConstants.h"
#include "ZavRefeatureOrder.h"
#include "ZavRefeatureRecognition.h"
#include "ZavfynProjectPilot.h"

namespace {

// A failed query counts as having no sides, just like an empty list.
bool HasSides(const QelCADFeature& candidate) {
  ZavListPtrZavFace sides;
  return candidate.GetFeatureLateralBrepFaces(sides) == S_OK && !sides.IsEmpty();
}

// A block can be extruded in three directions.
bool IsSameBlock(const QelDigitizationExtrude& first, const QelDigitizationExtrude& second) {
  // Parallel directions are turned away, so a pad never matches itself here.
  if (std::abs(first.getExtrudeDirection().dot(second.getExtrudeDirection())) > 1 - 1e-6) return false;
  const double volume = ZavVolumeOf(first);
  if (std::abs(volume - ZavVolumeOf(second)) > 1e-6 * volume) return false;
  const QelCADSketch& profile = *first.getProfile();
  const auto [along, against] = first.getExtrudeLengths();
  // With equal volumes, it is enough that second covers the corners of first at both ends. The end
  // against the direction needs the negative height.
  for (const Eigen::Vector2d& corner : profile.getSegments().at(0)->getPoints())
    for (const double height : {along, -against})
      if (!second.coversPoint(profile.getPlane()->unprojectPoint(corner) + height * first.getExtrudeDirection(),
                              ZavResolution))
        return false;
  return true;
}

}  // namespace

ZavListPtrZavFace ZavRefeatureRecognition::GetFacesOf(const QelCADFeature& candidate) {
  ZavListPtrZavFace faces;
  candidate.GetFeatureBrepFaces(faces);
  return faces;
}

// From either end, a solid is the same.
bool ZavRefeatureRecognition::IsSameSolid(const QelDigitizationExtrude& first, const QelDigitizationExtrude& second) {
  constexpr double Same = 1e-6;
  const auto measure = [](const QelDigitizationExtrude& extrude) {
    const auto [along, against] = extrude.getExtrudeLengths();
    const QelCADSketch& profile = *extrude.getProfile();
    // The shift leads halfway between the two ends: lengths 8 and 2 give 3 along the direction,
    // within a total of 10.
    const Eigen::Vector3d middle =
        profile.getPlane()->unprojectPoint({0, 0}) + extrude.getExtrudeDirection() * ((along - against) / 2);
    // The sign depends on which way round the outline runs, so only the size is compared.
    return std::tuple(middle, along + against, std::abs(QelTurnOf(profile.getSegments().at(0)->getPoints())));
  };
  const auto [middle, length, area] = measure(first);
  const auto [otherMiddle, otherLength, otherArea] = measure(second);
  return std::abs(first.getExtrudeDirection().dot(second.getExtrudeDirection())) > 1 - Same &&
         std::abs(length - otherLength) < ZavResolution && std::abs(area - otherArea) < Same * area &&
         second.containsPoint(middle, ZavResolution);
}

void ZavRefeatureRecognition::KeepOneOfEqualPads() {
  using Extrude = QelDigitizationExtrude;
  std::vector<Extrude*> cuts;  // closed ones: what is open at a side may run along either of two directions
  for (const auto& candidate : _Candidates)
    if (auto* cut = dynamic_cast<Extrude*>(candidate.get()); cut && cut->getActionType() == Remove && !HasSides(*cut))
      cuts.push_back(cut);
  // The lower rank wins: first the pad with more closed cuts parallel to it, then the shorter one.
  // With two such cuts and length 10, (-2, 10) beats (-1, 5). On equal ranks neither is less, so
  // both pads stay.
  const auto rank = [&](const Extrude& pad) {
    const auto isAlong = [&](const Extrude* cut) {
      return std::abs(cut->getExtrudeDirection().dot(pad.getExtrudeDirection())) > 1 - 1e-6;
    };
    const auto [along, against] = pad.getExtrudeLengths();
    return std::pair(-std::count_if(cuts.begin(), cuts.end(), isAlong), along + against);
  };
  QelCandidateList dropped;
  for (const auto& one : _Candidates)
    for (const auto& other : _Candidates) {
      const auto *pad = dynamic_cast<const Extrude*>(one.get()), *better = dynamic_cast<const Extrude*>(other.get());
      if (pad && better && pad->getActionType() == Add && better->getActionType() == Add &&
          IsSameBlock(*pad, *better) && rank(*better) < rank(*pad))
        dropped.push_back(one);
    }
  Drop(dropped);
}

// Without a type, the faces of every candidate are gathered; a face shared by several is listed
// once.
ZavListPtrZavFace ZavRefeatureRecognition::GetExplainedFaces(
    std::optional<QelDigitizationProfileShape::ActionType> type) const {
  ZavListPtrZavFace faces;
  for (const auto& candidate : _Candidates)
    if (!type || candidate->getActionType() == *type)
      faces.AppendIfAbsent(GetFacesOf(candidate->getCADProfileSurface()));
  return faces;
}

// Visitors must not change _Candidates. They may see the same pad or revolution several times,
// once for each partner.
template <class Visit>
void ZavRefeatureRecognition::ForPadsAndRevolutions(const Visit& visit) const {
  for (const auto& turned : _Candidates)
    for (const auto& pad : _Candidates) {
      const auto* revolve = dynamic_cast<const QelDigitizationRevolve*>(turned.get());
      const auto* extrude = dynamic_cast<const QelDigitizationExtrude*>(pad.get());
      if (revolve && extrude && extrude->isExternalPad()) visit(pad, *extrude, turned, *revolve);
    }
}

void ZavRefeatureRecognition::UpdateFeaturesListBasedOnPreference(bool preferExtrude) {
  const auto isWhole = [](const QelDigitizationRevolve& revolve) {
    return revolve.isRevolve360() && !HasSides(revolve);
  };
  // Either all that they explain is compared, or the walls alone, which have to be the same.
  const bool comparesWalls = ZavGetEnvInteger("K3R_UseActualExtrudeRevolveFaceToCompare") != 0;
  QelCandidateList dropped;
  ForPadsAndRevolutions([&](const auto& pad, const auto& extrude, const auto& turned, const auto& revolve) {
    if (!isWhole(revolve)) return;
    const ZavListPtrZavFace extrudeFaces = GetFacesOf(extrude), revolveFaces = GetFacesOf(revolve);
    const ZavListPtrZavFace &less = preferExtrude ? revolveFaces : extrudeFaces,
                            &more = preferExtrude ? extrudeFaces : revolveFaces;
    // The less preferred feature goes only if the other explains all its faces. If the pad has {a,
    // b} and the revolution {a, b, c}, the pad is dropped when revolutions are preferred, but both
    // stay when extrusions are. An empty list would pass as a subset, hence the check.
    const bool isSame = comparesWalls ? HaveSameWalls(less, more) : !less.IsEmpty() && less.Difference(more).IsEmpty();
    if (isSame) dropped.push_back(preferExtrude ? turned : pad);
  });
  Drop(dropped);
  // Moving empties the list, so this has to follow Drop. When extrusions are preferred, the
  // earlier content stays.
  if (!preferExtrude) _NotPreferredPads = std::move(dropped);
}

// Unlike the choice by preference, this one lets the revolution be partial, but it must add
// material and explain the pad's decoration faces as well as its own. Pads without decoration are
// left alone.
void ZavRefeatureRecognition::RemoveRedundantExternalPadsWithDeco() {
  QelCandidateList dropped;
  ForPadsAndRevolutions([&](const auto& pad, const auto& extrude, const auto& turned, const auto& revolve) {
    ZavListPtrZavFace all = GetFacesOf(extrude), decoration;
    extrude.GetFeatureDecoBrepFaces(decoration);
    all.Append(decoration);
    if (!decoration.IsEmpty() && turned->getActionType() == Add && all.Difference(GetFacesOf(revolve)).IsEmpty())
      dropped.push_back(pad);
  });
  Drop(dropped);
}

// Faces outside _Walls are ignored, so {w, a} and {w, b} match if only w is a wall. Two features
// without walls do not match.
bool ZavRefeatureRecognition::HaveSameWalls(const ZavListPtrZavFace& first, const ZavListPtrZavFace& second) const {
  const ZavListPtrZavFace walls = first.Intersection(_Walls);
  return !walls.IsEmpty() && walls.IsSameSet(second.Intersection(_Walls));
}

// Duplicates in the list do no harm, as it is only searched.
void ZavRefeatureRecognition::Drop(const QelCandidateList& dropped) {
  std::erase_if(_Candidates, [&](const auto& candidate) {
    return std::find(dropped.begin(), dropped.end(), candidate) != dropped.end();
  });
}
