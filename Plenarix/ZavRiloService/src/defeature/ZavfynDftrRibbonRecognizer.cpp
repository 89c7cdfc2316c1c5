#include "ZavfynDftrRibbonRecognizer.h"

#include <algorithm>

#include "RibbonCorners.h"
#include "ZavDefeatureRunOptions.h"
#include "ZavError.h"
#include "ZavHoxJournalList.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavManifoldRibbonPropagationOpe.h"
#include "ZavRiloAdvancedFilletUtilities.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloRemoveFeatureOpe.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynDftrUnknownRounds.h"

using Context = ZavfynDefeatureContext;

void ZavfynDftrRibbonRecognizer::Recognize() {
  Context& context = GetDefeatureContext();
  context.CheckInterruption(22306001);
  Faces accepted;
  for (const ZavDeclarativeManifold* ribbon : GetAcceptedRibbons()) ribbon->GetFaces(accepted);
  const Faces start = IsSelectAll() ? accepted : accepted.Intersection(GetPickedFaces());
  if (start.IsEmpty()) return;
  context.CheckInterruption(22306002);
  // What the filters refuse stays, though it meets the others in a corner.
  Faces ribbons = Propagate(start, accepted).Intersection(accepted);
  const Faces ends = TakeKept(ribbons, [&](const auto&feature) { return IsRoundEnd(feature); }),
              bends = TakeKept(ribbons, [&](const auto&feature) { return IsInsideOfBend(feature, ribbons); });
  ribbons.Append(ZavfynDftrUnknownRounds::FindBeyondEnds(GetWorkBody(), ribbons));
  ribbons.Append(GetCornersBetween(ribbons));
  std::vector<Faces> groups;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(ribbons, groups);
  for (const Faces& group : groups) Record(group);
  Keep(ends, "It is a round end: the sides beside it would meet far away.");
  Keep(bends, "It is the inside of a bend: its corner would cut through the outside.");
}

void ZavfynDftrRibbonRecognizer::Keep(const Faces& ribbons, const char* reason) {
  std::vector<Faces> groups;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(ribbons, groups);
  for (const Faces& group : groups)
    if (ZavfynDftrRecognizedFeature* feature = Record(group)) feature->Keep(reason);
}

// They are asked for and stay, unless somebody picked them.
ZavfynDftrRibbonRecognizer::Faces ZavfynDftrRibbonRecognizer::TakeKept(
    Faces& ribbons, const std::function<bool(const ZavDeclarativeManifold&)>& isKept) const {
  ZavListPtrZavDeclarativeManifold features;
  ZavRiloShapeUtilities::GetDeclManifolds(ribbons, GetWorkBody().GetLiveBody(), features);
  Faces kept;
  for (const ZavDeclarativeManifold* feature : features) {
    Faces own;
    feature->GetFaces(own);
    if (!IsPicked(own) && isKept(*feature)) kept.Append(own);
  }
  ribbons.Remove(kept);
  return kept;
}

// Corners belong to their ribbons. What has a frozen face stays whole.
ZavListPtrZavDeclarativeManifold ZavfynDftrRibbonRecognizer::GetAcceptedRibbons() {
  const ZavLiveBody& live = *GetWorkBody().GetLiveBody();
  ZavListPtrZavDeclarativeManifold features, own, accepted;
  live.GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* feature : features)
    if (IsOwnKind(*feature)) own.Append(feature);
  if (NeedsWalls()) PairAcrossWalls(own);
  const auto isFrozen = [&](const ZavDeclarativeManifold& feature) {
    Faces faces;
    feature.GetFaces(faces);
    return IsFrozen(faces);
  };
  for (ZavDeclarativeManifold* ribbon : own)
    if (!IsRejected(*ribbon) && !isFrozen(*ribbon)) accepted.Append(ribbon);
  ZavListPtrZavDeclarativeManifold corners;
  for (ZavDeclarativeManifold* feature : features) {
    const ZavJointFillet* corner = feature->GetAsJointFillet();
    ZavListPtrZavBoneFillet ribbons;
    if (corner && !isFrozen(*feature)) ZavRiloFilletUtilities::GetBones(corner, &live, ribbons);
    if (std::any_of(ribbons.begin(), ribbons.end(), [&](auto* ribbon) { return accepted.Contains(ribbon); }))
      corners.Append(feature);
  }
  accepted.Append(corners);
  return accepted;
}

// Where the chamfer of an outer edge meets that of an inner one beside it, a free form leads both on. The borders where
// they end there have a corner in common.
static bool LeadsToInnerEdge(const ZavLiveBody& live, const ZavFace* face) {
  if (face->GetSurface()->GetCanonicalType() != 0 || live.GetDeclarativeManifold(face)) return false;
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetEdgesFromFaces({const_cast<ZavFace*>(face)}, borders);
  std::vector<const ZavEdge*> ends;
  int convexity = 0;
  for (const ZavEdge* border : borders) {
    ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(live.GetBody()->GetAdjacentFace(face, border));
    if (!feature || !feature->GetAsBoneChamfer()) continue;
    ends.push_back(border);
    convexity += feature->GetAsBoneChamfer()->GetDefinition().convexity;
  }
  const auto touches = [&](const ZavVertex* corner) {
    return ends[1]->GetStartVertex() == corner || ends[1]->GetEndVertex() == corner;
  };
  return borders.Size() == 4 && ends.size() == 2 && convexity == 0 &&
         (touches(ends[0]->GetStartVertex()) || touches(ends[0]->GetEndVertex()));
}

// Small faces between these ribbons and no others, as the one in which three chamfers meet. They are no features. Those
// between three chamfers at most go with any of them: the others need none.
ZavfynDftrRibbonRecognizer::Faces ZavfynDftrRibbonRecognizer::GetCornersBetween(const Faces& ribbons) const {
  const ZavLiveBody& live = *GetWorkBody().GetLiveBody();
  ZavListPtrZavDeclarativeManifold features;
  ZavRiloShapeUtilities::GetDeclManifolds(ribbons, &live, features);
  Faces patches, beside, corners;
  ZavRiloBoneUtilities::GetPatches(live, features, patches);
  const auto isChamfer = [&](const ZavFace* face) {
    return live.GetDeclarativeManifold(face)->GetAsBoneChamfer() != nullptr;
  };
  for (ZavFace* patch : patches) {
    Faces around;
    ZavRiloShapeUtilities::GetAdjacentFaces(patch, live.GetBody(), around);
    const Faces meeting = ZavRiloBoneUtilities::GetRibbons(&live, around);
    if (meeting.Difference(ribbons).IsEmpty() || (meeting.Size() <= 3 && std::ranges::all_of(meeting, isChamfer)))
      corners.Append(patch);
  }
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbons), live.GetBody(), beside);
  for (ZavFace* face : beside.Difference(ribbons))
    if (RibbonCorners::IsBluntFacet(live, face) || LeadsToInnerEdge(live, face)) corners.AppendIfAbsent(face);
  for (ZavFace* corner : Faces(corners))
    if (IsFrozen({corner})) corners.Remove(corner);
  return corners;
}

// All that was built in one go with these ribbons, but nothing that lies on a frozen face. A test switch says who finds
// it out; a selection of faces spreads over the ribbons that may go.
ZavfynDftrRibbonRecognizer::Faces ZavfynDftrRibbonRecognizer::Propagate(const Faces& faces,
                                                                        const Faces& accepted) const {
  Context& context = GetDefeatureContext();
  enum Propagator { Default, RemovalInSimulation, RibbonPropagation, FaceSelection };
  const ZavfynDefeatureSettings& settings = context.GetSettings();
  int propagator = settings[ZavfynDefeatureSettings::RibbonPropagator];
  if (propagator == Default)
    propagator = settings[ZavfynDefeatureSettings::RibbonPropagation] ? RibbonPropagation : RemovalInSimulation;
  if (propagator == RemovalInSimulation) return SimulateRemoval(faces);
  if (propagator == FaceSelection) {
    Faces reached;
    ZavRiloShapeSelectFaces(GetWorkBody().GetBody(), faces, ZavRiloShapeSelectFacePropagateMode::TangentAmong, reached,
                            &accepted);
    return reached;
  }
  if (propagator != RibbonPropagation) {
    ZavHoxOutput::GetOut()
        << "ZavfynDftrRibbonRecognizer::PropagateRibbonFaces() : ERROR. Undefined propagator choice\n";
    return {};
  }
  const ZavTopData data(context.GetSoftwareConfiguration());
  const std::unique_ptr<ZavManifoldRibbonPropagationOpe> op(
      ZavCreateManifoldRibbonPropagationOpe(context.GetFactory(), &data, GetWorkBody().GetBody(), faces));
  if (!op) ZAV_THROW(InvalidInternalData);
  op->SetDefeatureMode();
  op->SetUserRestrictionFaces(GetFrozenFaces());
  Faces reached;
  if (op->Run() != 0) return reached;
  op->GetPropagatedFacesToRemove(reached);
  reached.AppendIfAbsent(faces.Difference(GetFrozenFaces()));
  return reached;
}

ZavfynDftrRibbonRecognizer::Faces ZavfynDftrRibbonRecognizer::SimulateRemoval(const Faces& faces) const {
  Context& context = GetDefeatureContext();
  ZavfynRemoveFeatureSettings settings;
  settings.SetMainOptions(true, false, true, true);
  settings.SetDefeatureModePropagation(true);
  ZavHoxJournalList journal(context.GetSoftwareConfiguration());
  const ZavTopData data(context.GetSoftwareConfiguration(), &journal);
  const auto op = ZavCreateRiloRemoveFeatureOpe(context.GetFactory(), &data, GetWorkBody().GetBody(), faces, settings);
  if (!op) ZAV_THROW(InvalidInternalData);
  op->SetSimulationMode();
  op->SetDRepBehavior(context.GetBehaviourManager().GetEditingBehaviour());
  Faces reached;
  if (op->Run() == 0) op->GetListOfPropagatedFacesToRemove(reached);
  reached.AppendIfAbsent(faces);
  return reached;
}

// --- Fillets ----------------------------------------------------------------------------------------------------

void ZavfynDftrFilletRecognizer::Recognize() {
  ZavfynDftrRibbonRecognizer::Recognize();
  if (!IsSelectAll()) return;
  Faces conics;
  for (ZavFace* face : ZavfynDftrUnknownRounds::Find(GetWorkBody()).Difference(GetFacesToGo()))
    if (face->GetSurface()->GetCanonicalType() == 0) conics.Append(face);
  std::vector<Faces> groups;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(conics, groups);
  for (const Faces& group : groups) Record(group);
}

bool ZavfynDftrFilletRecognizer::IsSelectAll() const {
  return GetRunOptions().SelectAllFilletFaces;
}

bool ZavfynDftrFilletRecognizer::IsOwnKind(ZavDeclarativeManifold& ribbon) const {
  return ribbon.GetAsBoneFillet() != nullptr;
}

// Such rounds of cast parts follow a wall that was thickened.
static bool LiesOnWrappedSurface(const ZavDeclarativeManifold& ribbon) {
  ZavListPtrZavFace faces;
  ribbon.GetFaces(faces);
  return std::any_of(faces.begin(), faces.end(),
                     [](const ZavFace* face) { return face->GetSurface()->GetType() == ZavTypeId_WrappingSurface; });
}

// Whether a round face lies between two rounds that bend the other way and led to it: a pillar that stands half in a
// wall or a corner. A block's own rounded edge looks so, too, where the rounds beside it turn by a right angle.
static bool IsPillar(const ZavDeclarativeManifold& ribbon, const ZavLiveBody& live) {
  ZavListPtrZavCellManifold sides[2];
  ZavRiloBoneUtilities::GetSupports(&ribbon, sides[0], sides[1]);
  const int convexity = const_cast<ZavDeclarativeManifold&>(ribbon).GetAsBoneFillet()->GetDefinition().convexity;
  const auto leadsHere = [&](ZavCellManifold* side) {
    ZavListPtrZavFace faces;
    side->GetFaces(faces);
    ZavDeclarativeManifold* feature = faces.IsEmpty() ? nullptr : live.GetDeclarativeManifold(faces[1]);
    const ZavBoneFillet* round = feature ? feature->GetAsBoneFillet() : nullptr;
    ZavRiloAdvancedFilletUtilities::Dimensions size;
    return round && round->GetDefinition().convexity * convexity < 0 &&
           SUCCEEDED(ZavRiloAdvancedFilletUtilities::EvaluateDimensions(*round, size)) &&
           std::abs(size.greatestAngle - ZavMathPI / 2) > Context::AngleTolerance;
  };
  return std::ranges::all_of(sides, [&](const ZavListPtrZavCellManifold& side) {
    return !side.IsEmpty() && std::ranges::all_of(side, leadsHere);
  });
}

bool ZavfynDftrFilletRecognizer::IsRejected(ZavDeclarativeManifold& ribbon) const {
  Faces faces;
  ribbon.GetFaces(faces);
  if (!IsPicked(faces) && IsPillar(ribbon, *GetWorkBody().GetLiveBody())) return true;
  const ZavDefeatureRunOptions& options = GetRunOptions();
  ZavRiloAdvancedFilletUtilities::Dimensions size;
  const bool hasAngle = SUCCEEDED(ZavRiloAdvancedFilletUtilities::EvaluateDimensions(*ribbon.GetAsBoneFillet(), size));
  if (GetDefeatureContext().GetSettings()[ZavfynDefeatureSettings::SpecializedFiltersForCastedParts] && NeedsWalls() &&
      LiesOnWrappedSurface(ribbon))
    return true;
  if (options.HasMaxRadius && size.greatestRadius > options.FilletMaxRadius + Context::LengthTolerance) return true;
  return !PassesFilters<ZavDefeatureFilletSelectionFilter>([&](const ZavDefeatureFilletSelectionFilter& filter) {
    return !IsOnWall(ribbon, filter.walls) &&
           filter.radius.Holds(size.leastRadius, size.greatestRadius, Context::LengthTolerance) &&
           filter.length.Holds(size.length, size.length, Context::LengthTolerance) &&
           (hasAngle ? filter.angle.Holds(size.leastAngle, size.greatestAngle, Context::AngleTolerance)
                     : !filter.angle.IsOn());
  });
}

// Sides that lean by less than 15 degrees each meet four radii behind the round, or farther.
bool ZavfynDftrFilletRecognizer::IsRoundEnd(const ZavDeclarativeManifold& ribbon) const {
  constexpr double Least = 150 * ZavDegreeToRadian;
  const ZavBoneFillet* fillet = const_cast<ZavDeclarativeManifold&>(ribbon).GetAsBoneFillet();
  ZavRiloAdvancedFilletUtilities::Dimensions size;
  return fillet && SUCCEEDED(ZavRiloAdvancedFilletUtilities::EvaluateDimensions(*fillet, size)) &&
         size.leastAngle > Least;
}

// Whether the outside of the bend stays, and lies nearer to this round than the corner that it would leave.
bool ZavfynDftrFilletRecognizer::IsInsideOfBend(const ZavDeclarativeManifold& ribbon, const Faces& going) const {
  const ZavBoneFillet* fillet = const_cast<ZavDeclarativeManifold&>(ribbon).GetAsBoneFillet();
  ZavRiloAdvancedFilletUtilities::Dimensions size;
  if (!fillet || fillet->GetDefinition().convexity >= 0 ||
      FAILED(ZavRiloAdvancedFilletUtilities::EvaluateDimensions(*fillet, size)))
    return false;
  const double depth = size.leastRadius * (1 / std::cos(size.leastAngle / 2) - 1);
  Faces faces;
  ribbon.GetFaces(faces);
  return std::any_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
    return std::ranges::any_of(GetWorkBody().GetWalls().GetOppositeFaces(face), [&](const auto& wall) {
      return wall.pairing == ZavFacePairing::Offset && wall.thickness < depth && !going.Contains(wall.face);
    });
  });
}

// The two rounds of a bent wall: one bulges, the other fills a corner. The other may be too large for a fillet.
bool ZavfynDftrFilletRecognizer::MayPair(ZavDeclarativeManifold& a, ZavDeclarativeManifold& b,
                                         ZavFacePairing pairing) const {
  const ZavBoneFillet *one = a.GetAsBoneFillet(), *other = b.GetAsBoneFillet();
  if (!one) return false;
  if (!other) return pairing == ZavFacePairing::Offset;
  return pairing != ZavFacePairing::None && one->GetKind() == other->GetKind() &&
         one->GetDefinition().convexity * other->GetDefinition().convexity <= 0;
}

// --- Chamfers ---------------------------------------------------------------------------------------------------

void ZavfynDftrChamferRecognizer::Recognize() {
  _WidestPicked = MeasureWidestPicked();
  ZavfynDftrRibbonRecognizer::Recognize();
  const Faces known = GetFacesToGo();
  for (const auto& [faces, length, width] : ZavRiloChamferUtilities::FindTurnedCorners(*GetWorkBody().GetBody())) {
    const bool isAskedFor = IsSelectAll() ? known.Intersection(faces).IsEmpty() : IsPicked(faces);
    const auto passes = [width = width](const ZavDefeatureChamferSelectionFilter& filter) {
      return !filter.chordLength.IsOn() || filter.chordLength.Holds(width, width, Context::LengthTolerance);
    };
    if (isAskedFor && !IsFrozen(faces) && PassesFilters<ZavDefeatureChamferSelectionFilter>(passes)) Record(faces);
  }
}

bool ZavfynDftrChamferRecognizer::IsSelectAll() const {
  return GetRunOptions().SelectAllChamferFaces;
}

bool ZavfynDftrChamferRecognizer::IsOwnKind(ZavDeclarativeManifold& ribbon) const {
  return ribbon.GetAsBoneChamfer() != nullptr;
}

static double WidthOf(const ZavBoneChamfer& chamfer) {
  double least = 0, greatest = 0;
  return SUCCEEDED(ZavRiloAdvancedFilletUtilities::EvaluateDimensions(chamfer, least, greatest)) ? greatest : 0;
}

double ZavfynDftrChamferRecognizer::MeasureWidestPicked() const {
  ZavListPtrZavDeclarativeManifold features;
  ZavRiloShapeUtilities::GetDeclManifolds(GetPickedFaces(), GetWorkBody().GetLiveBody(), features);
  double widest = 0;
  for (ZavDeclarativeManifold* feature : features)
    if (const ZavBoneChamfer* chamfer = feature->GetAsBoneChamfer()) widest = std::max(widest, WidthOf(*chamfer));
  return widest;
}

// Small chamfers take others along that they meet, but none that is many times as wide: it may be a side of the outline.
bool ZavfynDftrChamferRecognizer::IsTooWideToGoAlong(const ZavBoneChamfer& chamfer) const {
  constexpr double Many = 5;
  return !IsSelectAll() && _WidestPicked > 0 && WidthOf(chamfer) > Many * _WidestPicked;
}

// Whether a chamfer that fills a corner is the side of a web, as those that hold the core of a profile: the wall behind
// it is so thin that its corner, made sharp, would break through, or run into a sharp one there. Where a bent wall is
// chamfered on both sides, both are chamfers.
bool ZavfynDftrChamferRecognizer::IsSideOfWeb(const ZavDeclarativeManifold& ribbon) const {
  const auto chamferOf = [](const ZavDeclarativeManifold* feature) {
    return feature ? const_cast<ZavDeclarativeManifold*>(feature)->GetAsBoneChamfer() : nullptr;
  };
  const auto fills = [](const ZavBoneChamfer* chamfer) { return chamfer && chamfer->GetDefinition().convexity < 0; };
  const auto depthOf = [&](const ZavBoneChamfer* chamfer) {
    double least = 0, greatest = 0;
    const bool isKnown =
        fills(chamfer) && SUCCEEDED(ZavRiloAdvancedFilletUtilities::EvaluateDimensions(*chamfer, least, greatest));
    return isKnown ? least / 2 : 0;
  };
  const double depth = depthOf(chamferOf(&ribbon));
  if (depth == 0) return false;
  Faces faces;
  ribbon.GetFaces(faces);
  const auto isWeb = [&](const ZavWallAnalyzer::Opposite& wall) {
    const ZavBoneChamfer* other = chamferOf(GetWorkBody().GetLiveBody()->GetDeclarativeManifold(wall.face));
    return wall.pairing == ZavFacePairing::Offset && (!other || fills(other)) &&
           wall.thickness < depth + depthOf(other);
  };
  return std::any_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
    return std::ranges::any_of(GetWorkBody().GetWalls().GetOppositeFaces(face), isWeb);
  });
}

bool ZavfynDftrChamferRecognizer::IsRejected(ZavDeclarativeManifold& ribbon) const {
  Faces faces;
  ribbon.GetFaces(faces);
  if (!IsPicked(faces) && (IsSideOfWeb(ribbon) || IsTooWideToGoAlong(*ribbon.GetAsBoneChamfer()))) return true;
  // The width of a corner doesn't matter: it goes with what meets there.
  if (IsSelectAll() && faces.Size() == 1 && RibbonCorners::IsBluntFacet(*GetWorkBody().GetLiveBody(), faces[1]))
    return true;
  return !PassesFilters<ZavDefeatureChamferSelectionFilter>([&](const ZavDefeatureChamferSelectionFilter& filter) {
    double least = 0, greatest = 0;
    return !filter.chordLength.IsOn() || (SUCCEEDED(ZavRiloAdvancedFilletUtilities::EvaluateDimensions(
                                              *ribbon.GetAsBoneChamfer(), least, greatest)) &&
                                          filter.chordLength.Holds(least, greatest, Context::LengthTolerance));
  });
}
