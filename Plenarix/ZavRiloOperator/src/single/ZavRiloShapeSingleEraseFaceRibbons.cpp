// Fillets and chamfers that an erase meets: selected ones come off as features, those beside an open gap make the run
// start over. And what an erase changes of a pattern.

#include <algorithm>
#include <numeric>

#include "RibbonCorners.h"
#include "RibbonJudge.h"
#include "TopologicalBasic.h"
#include "ZavCellManifoldPatternNavigator.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHashTable.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloDraftUtilities.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloRemoveFeatureOpe.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavRiloShapeSingleEraseFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynFaceUtil.h"
#include "ZavfynLiveContext.h"

// A whole pocket or boss: the gap that it leaves closes without taking anything off before.
static bool IsWholeForm(const ZavBody* body, const ZavListPtrZavFace& faces) {
  using Mode = ZavRiloShapeSelectFacePropagateMode;
  for (const Mode mode : {Mode::Depression, Mode::Protrusion}) {
    ZavListPtrZavFace reached;
    if (ZavRiloShapeSelectFaces(body, faces, mode, reached) == S_OK && reached.Size() == faces.Size()) return true;
  }
  return false;
}

// Whether some faces are those of a notch or groove in one of the bevels around them.
static bool IsCutInto(const ZavLiveBody& live, const ZavListPtrZavFace& bevels, const ZavListPtrZavFace& faces) {
  return std::any_of(bevels.begin(), bevels.end(), [&](ZavFace* bevel) {
    ZavListPtrZavCellManifold supports[2];
    ZavRiloBoneUtilities::GetSupports(live.GetDeclarativeManifold(bevel), supports[0], supports[1]);
    ZavListPtrZavFace sides = ZavfynFaceUtil::FacesOf(supports[0]);
    sides.Append(ZavfynFaceUtil::FacesOf(supports[1]));
    const auto isOtherPiece = [&](const ZavFace* other) {
      return other != bevel && other->GetSurface()->IsPlane() && other->GetSurface()->IsSameAs(bevel->GetSurface());
    };
    return sides.Intersection(faces).IsEmpty() || std::any_of(bevels.begin(), bevels.end(), isOtherPiece);
  });
}

// The bevels at the foot of a boss or the mouth of a pocket that is selected but for them: left alone they would run on
// until they meet, as the slopes around the one face of a tip do.
static ZavListPtrZavFace GetBevelsAround(const ZavBody& body, const ZavListPtrZavFace& selected) {
  const ZavLiveBody* live = body.GetLiveBody();
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(selected), &body, around);
  around.Remove(selected);
  const auto isBevel = [&](const ZavFace* face) {
    const ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(face);
    return feature && feature->IsATypeOf(ZavTypeId_BoneChamfer);
  };
  if (!live || selected.Size() < 2 || around.IsEmpty() || !std::all_of(around.begin(), around.end(), isBevel))
    return {};
  ZavListPtrZavFace whole = selected;
  whole.Append(around);
  return IsWholeForm(&body, whole) && !IsCutInto(*live, around, selected) ? around : ZavListPtrZavFace();
}

// The top of a boss that loses its walls, where another boss stands on it: that comes down, instead of going as well. A
// round or bevel around the top is no wall.
static ZavListPtrZavFace GetLedges(const ZavBody& body, const ZavListPtrZavFace& selected) {
  const ZavLiveBody* live = body.GetLiveBody();
  ZavListPtrZavFace beside, ledges;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(selected), &body, beside);
  for (ZavFace* face : beside.Difference(selected)) {
    if (face->GetNbLoops() < 2) continue;
    ZavListPtrZavEdge all, outline;
    ZavRiloShapeUtilities::GetEdgesFromFaces({face}, all);
    ZavRiloShapeUtilities::GetEdgeFromOuterLoop(face, outline);
    const auto isSelectedWall = [&](const ZavEdge* edge) {
      ZavFace* wall = body.GetAdjacentFace(face, edge);
      ZavMathVector up, out;
      if (!selected.Contains(wall) || TopologicalBasic::GetGlobalSharpness(edge, &body).IsSmooth()) return false;
      if (live && ZavRiloBoneUtilities::IsRibbon(live->GetDeclarativeManifold(wall))) return false;
      return body.GetOutwardNormal(face, face->GetInnerParam(), up) &&
             body.GetOutwardNormal(wall, wall->GetInnerParam(), out) && std::abs(up.Dot(out)) < 0.5;
    };
    const auto isFoot = [&](const ZavEdge* edge) {
      return TopologicalBasic::GetGlobalSharpness(edge, &body).GetConvexity() < 0;
    };
    const ZavListPtrZavEdge inner = all.Difference(outline);
    if (std::ranges::all_of(outline, isSelectedWall) && std::ranges::all_of(inner, isFoot)) ledges.Append(face);
  }
  return ledges;
}

// The selected ribbons wait for the erase, which knows which of them go with other faces. On a body that nobody has
// described, and beside a mirror, a face still takes along what continues it.
void ZavRiloShapeSingleEraseFaceImpl::TreatmentBeforeRemoveFeature() {
  if (GetInputBody()->IsVolumic()) {
    ZavfynFaceUtil::AppendOtherHalves(*GetInputBody(), _FacesToModify);
    _FacesToModify.Append(GetLedges(*GetInputBody(), _FacesToModify));
    _FacesToModify.Append(GetBevelsAround(*GetInputBody(), _FacesToModify));
  }
  if (!GetLiveBodyHox() || HasWumMirror())
    ZavRiloShapeSelectFaces(GetInputBody(), Faces(GetFacesToModify()), ZavRiloShapeSelectFacePropagateMode::SameSurface,
                            _FacesToModify);
  if (GetLiveBodyHox()) RepeatOnPatterns();
  SetKeepAllSelectedFeatures(true);
  SetAllowPatternRemoveRedo(false);
  if (options.closureMode == ZavRiloShapeEraseOptions::NoClosure) SetAllowRemoveRedoFeature(false);
  if (options.straightRemoval) SetAllowFilletChamferRemoveRedo(false);
  if (!GetLiveBodyHox()) return;
  ZavListPtrZavDeclarativeManifold leaning;  // rounds that get upright with their draft, and keep their sizes there
  for (const ZavManifold* manifold : options.manifolds)
    if (const auto* draft = ZavCast<ZavDraftManifold>(manifold))
      ZavRiloDraftUtilities::GetRoundsDraftedWith(draft, GetInputBody(), leaning);
  AppendIgnoredManifoldsToRFSettings(ZavListPtrZavManifold(leaning));
}

// A drafted face is to vanish, not to stand upright.
ZavfynRemoveFeatureSettings ZavRiloShapeSingleEraseFaceImpl::GetRibbonSettings(const ZavPersistentBody& body,
                                                                               bool straight) {
  ZavfynRemoveFeatureSettings settings(GetNumOperatorId(), &GetLiveContextWithCheck());
  settings.SetMainOptions(false, false, true, false);
  settings.ForbidGroupToRemove(ZavCellManifoldGroupLayerCatalog::GetCellManifoldAdvancedStampLayer());
  settings.SetStraightRemoval(straight);
  settings.SetInOnePass(GetRemoveFeatureSettings().GetInOnePass());
  ZavListPtrZavDeclarativeManifold features, drafts;
  if (const ZavLiveBody* live = body.GetBody()->GetLiveBody()) live->GetDeclarativeManifolds(features);
  ZavRiloShapeUtilities::GetDraftsManifold(features, drafts);
  settings.AppendIgnoredManifoldsToRemove(drafts);
  return settings;
}

// The ribbons that would come off for these faces.
ZavRiloShapeSingleEraseFaceImpl::Faces ZavRiloShapeSingleEraseFaceImpl::SimulateRemoval(ZavPersistentBody* body,
                                                                                        const Faces& faces,
                                                                                        bool straight) {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavListPtrZavPersistentFace identities;
  infra.GetListOfPersistentFacesInContainer(faces, body, identities);
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto remover =
      ZavCreateRiloRemoveFeatureOpe(GetFactory(), &data, body, identities, &infra, GetRibbonSettings(*body, straight));
  Faces ribbons;
  if (!remover) return ribbons;
  remover->SetSimulationMode();
  infra.TransfertDRepBehavior(remover.get());
  ZavPersistentBody* unchanged = nullptr;
  infra.RunSameInfraOperator(remover.get(), unchanged, &GetLiveContextWithCheck());
  remover->GetListOfPropagatedFacesToRemove(ribbons);
  return ribbons;
}

// A corner comes back with its ribbons. Without them it can only go like other faces.
static bool IsLoneCorner(const ZavLiveBody& live, const ZavFace* face, const ZavListPtrZavFace& selected) {
  ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
  const ZavJointFillet* corner = feature ? feature->GetAsJointFillet() : nullptr;
  if (!corner) return false;
  ZavListPtrZavCellManifold ribbons;
  std::vector<int> types;
  corner->GetAdjacentBones(ribbons, types);
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* ribbon : ribbons) ribbon->GetFaces(faces);
  return faces.Intersection(selected).IsEmpty();
}

void ZavRiloShapeSingleEraseFaceImpl::FindSelectedRibbons(ZavPersistentBody* body) {
  const Faces faces = Represent(_FacesToErase, body);
  Faces ribbons;
  if (!Reaches("EraseFace", ZavRiloEraseLevel_Simulation))
    ribbons = ZavRiloBoneUtilities::GetRibbons(body->GetBody()->GetLiveBody(), faces);
  else if (!faces.IsEmpty())
    ribbons = SimulateRemoval(body, faces, true);
  for (ZavFace* face : Faces(ribbons))
    if (IsLoneCorner(*body->GetBody()->GetLiveBody(), face, faces)) ribbons.Remove(face);
  const Faces others = faces.Difference(ribbons);
  if (GetNumOfIterationInThisRun() == 1 && !ribbons.IsEmpty() && !others.IsEmpty()) {
    // Ribbons that lean on the other faces go with them.
    const Faces leaning = SimulateRemoval(body, others, false);
    std::vector<Faces> groups;
    ZavRiloShapeUtilities::GetGroupsOfConnexFaces(ribbons, groups);
    for (const Faces& group : groups)
      if (group.Difference(leaning).IsEmpty()) ribbons.Remove(group);
    groups.clear();
    ZavRiloShapeUtilities::GetGroupsOfConnexFaces(faces, groups);
    for (const Faces& group : groups) {
      const Faces own = group.Intersection(ribbons);
      if (!own.IsEmpty() && own.Size() < group.Size() && IsWholeForm(body->GetBody(), group)) ribbons.Remove(group);
    }
  }
  _OnlyRibbons = !ribbons.IsEmpty() && others.IsEmpty();
  if (_OnlyRibbons || !IsStraight())
    GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(ribbons, body, _RibbonFaces);
}

// Groups go with all that only they hold. A draft that is named goes as a draft: its faces stay, and stand upright.
// Null when it cannot; a group is left to the closure then.
ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::RemoveNamedFeatures(ZavPersistentBody* body) {
  ZavRiloInfra& infra = GetLiveInfra();
  if (options.manifolds.IsEmpty() || !infra.IsPersistentBodyAlreadyLive(body)) return body;
  ZavListPtrZavDeclarativeManifold features, drafts;
  ZavListPtrZavCellManifoldGroup groups;
  ZavRiloShapeUtilities::SortManifolds(
      ZavPersistentUtilities::FollowManifoldList(options.manifolds, GetInputPersistentBody(), body), features, groups);
  ZavRiloShapeUtilities::GetDraftsManifold(features, drafts);
  const auto remove = [&](const ZavListPtrZavManifold& named) -> ZavPersistentBody* {
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    const ZavTopData data(GetSoftwareConfiguration(), &journal);
    ZavfynRemoveFeatureSettings settings(0, &GetLiveContextWithCheck());
    settings.SetFollowersCreation(false);
    const auto op = ZavCreateRiloRemoveFeatureOpe(GetFactory(), &data, body, named, &infra, settings);
    infra.TransfertDRepBehavior(op.get());
    ZavPersistentBody* result = nullptr;
    return infra.RunSameInfraOperator(op.get(), result, &GetLiveContextWithCheck()) == 0 ? result : nullptr;
  };
  if (!groups.IsEmpty())
    if (ZavPersistentBody* bared = remove(groups)) body = bared;
  if (drafts.IsEmpty()) return body;
  Faces drafted;
  ZavListPtrZavPersistentFace identities;
  for (const ZavDeclarativeManifold* draft : drafts) draft->GetFaces(drafted);
  infra.GetListOfPersistentFacesInContainer(drafted, body, identities);
  _FacesToErase.Remove(identities);
  return remove(drafts);
}

// Ribbons that have to come off with them return after the erase. What cannot come off as a feature is left to the
// closure.
ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::RemoveSelectedRibbons(ZavPersistentBody* body) {
  ForgetFollowers(_FollowersOfThisPass);
  if (!GetLiveInfra().IsPersistentBodyAlreadyLive(body)) return body;
  if (FollowsInPlace() && AddCorners(body)) return RemoveUppermost(body);
  FindSelectedRibbons(body);
  if (_RibbonFaces.IsEmpty()) return body;
  const ZavRiloInfra::Followers before = GetRibbonFollowers();
  ZavPersistentBody* bared = GetLiveInfra().RemoveFeature(body, _RibbonFaces, GetRibbonSettings(*body, IsStraight()));
  _FollowersOfThisPass = GetRibbonFollowers().Difference(before);
  return bared ? bared : body;
}

void ZavRiloShapeSingleEraseFaceImpl::ForgetFollowers(const ZavRiloInfra::Followers& followers) {
  GetLiveInfra().CleanRibbonFollowers(followers);
  _FollowersOfThisPass.Remove(followers);
}

// Whichever removal took them off: what was selected does not return.
void ZavRiloShapeSingleEraseFaceImpl::ForgetErasedRibbons() {
  ZavRiloInfra::Followers erased;
  for (auto* follower : GetRibbonFollowers()) {
    ZavListPtrZavDeclarativeManifold ribbons;
    follower->GetAsBoneFollower()->GetDeclarativeManifoldsInInputBody(ribbons);
    Faces faces;
    for (const ZavDeclarativeManifold* ribbon : ribbons) ribbon->GetFaces(faces);
    const Faces selected =
        Represent(GetPersistentFacesToModify(), follower->GetInitialPersistentBodyWithContextualFeature());
    if (!faces.Intersection(selected).IsEmpty()) erased.Append(follower);
  }
  GetLiveInfra().EraseRibbons(erased);
}

// Also under another name.
static bool IsStillThere(ZavFace& face, const ZavListPtrZavFace& there) {
  return std::any_of(there.begin(), there.end(), [&](const ZavFace* other) {
    return other->GetSurface()->IsSameAs(face.GetSurface()) && other->Locate(face.GetInnerPoint()) < 0;
  });
}

// A ribbon can come back although it was not asked to: those that it was built with run on over its edge. Nothing was
// erased then.
bool ZavRiloShapeSingleEraseFaceImpl::HaveRibbonsComeBack(ZavPersistentBody* result) const {
  if (!nonManifoldFaces.IsEmpty()) return false;
  Faces selected = Faces(GetFacesToModify()).Difference(GetNotErasedFaces()), there;
  for (ZavManifold* manifold : options.manifolds)  // the faces of a draft stay
    if (const auto* draft = ZavCast<ZavDraftManifold>(manifold)) {
      Faces faces;
      draft->GetFaces(faces);
      selected.Remove(faces);
    }
  ZavListPtrZavPersistentFace identities;
  CreatePersistentFacesList(selected, identities);
  if (!Represent(identities, result).IsEmpty()) return true;
  result->GetBody()->GetAllFaces(there);
  const ZavLiveBody* live = GetInputBody()->GetLiveBody();
  return std::any_of(selected.begin(), selected.end(), [&](ZavFace* face) {
    const ZavDeclarativeManifold* feature = live ? live->GetDeclarativeManifold(face) : nullptr;
    return feature && feature->IsATypeOf(ZavTypeId_BoneFillet) && IsStillThere(*face, there);
  });
}

static double AreaOf(const ZavListPtrZavFace& faces) {
  return std::accumulate(faces.begin(), faces.end(), 0., [](double sum, auto* face) { return sum + face->GetArea(); });
}

// Rounds and bevels hold nothing: the pocket that they lie in stays without them, also where its walls are all round.
// Small things on them may go.
static ZavListPtrZavFace FindLostSides(const ZavLiveBody* live, const ZavListPtrZavFace& selected,
                                       const ZavListPtrZavFace& gone) {
  if (selected.IsEmpty() || ZavRiloBoneUtilities::GetRibbons(live, selected).Size() != selected.Size()) return {};
  const ZavListPtrZavFace sides = gone.Difference(ZavRiloBoneUtilities::GetRibbons(live, gone));
  if (sides.IsEmpty()) return {};
  ZavListPtrZavFace others = gone.Difference(selected);
  for (ZavFace* face : selected) {
    ZavListPtrZavFace whole;
    live->GetDeclarativeManifold(face)->GetFaces(whole);
    others.Remove(whole);
  }
  return AreaOf(others) <= AreaOf(selected) ? ZavListPtrZavFace() : sides;
}

// Who erases one small round does not mean the whole outline that it belongs to. Empty when no more went than that.
ZavRiloShapeSingleEraseFaceImpl::Faces ZavRiloShapeSingleEraseFaceImpl::FindTooMuchLoss(
    const ChangeReport& change) const {
  constexpr double Most = 3;  // times what was selected
  const Faces selected = Represent(GetPersistentFacesToModify(), GetInputPersistentBody());
  const Faces others = change.GetGone().Difference(selected);
  return AreaOf(others) <= Most * AreaOf(selected) ? Faces() : others;
}

// Fillets that come off together, as they did at first, may close without a warning what lies between them.
static bool TakesFilletsOffAtOnce(const ZavSoftwareConfiguration* configuration) {
  return GetHoxLevel(configuration) < ZavHoxVersionLevel_LiveFillet_SequentialRemoval ||
         GetHoxLevel(configuration, "RemoveFeature_Cleaning") < ZavHoxVersionLevel_RiloShapeLevelJ;
}

// Whether there are some: the gap closes over them and the selected ribbons at once.
bool ZavRiloShapeSingleEraseFaceImpl::AddCorners(ZavPersistentBody* body) {
  Faces corners;
  const ZavLiveBody& live = *body->GetBody()->GetLiveBody();
  const Faces faces = RibbonCorners::WithWholeRibbons(live, Represent(_FacesToErase, body));
  if (!RibbonCorners::Find(live, faces, corners)) return false;
  for (const ZavFace* face : faces)
    if (const ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
        feature && feature->IsATypeOf(ZavTypeId_BoneFillet))
      corners.AppendIfAbsent(ZavRiloOffsetUtilities::GetRestAtOpening(*feature, *body->GetBody()));
  if (corners.IsEmpty()) return false;
  _OnlyRibbons = ZavRiloBoneUtilities::GetRibbons(&live, faces).Size() == faces.Size();
  corners.Append(faces);
  _FacesToErase.RemoveAll();
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(corners, body, _FacesToErase);
  return true;
}

// Ribbons that others lie on leave a gap with too many sides when all go at once. What was made last goes first.
ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::RemoveUppermost(ZavPersistentBody* body) {
  const ZavLiveBody& live = *body->GetBody()->GetLiveBody();
  Faces faces = RibbonCorners::GetUppermost(live, Represent(GetPersistentFacesToModify(), body)), corners;
  if (faces.IsEmpty() || !RibbonCorners::Find(live, faces, corners)) return body;
  faces.AppendIfAbsent(corners);
  ZavListPtrZavPersistentFace uppermost;
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(faces, body, uppermost);
  const ZavListPtrZavPersistentFace all = std::exchange(_FacesToErase, uppermost);
  Faces open;
  Closure closure = Closure::Done;
  ZavPersistentBody* rest = CloseGap(body, open, closure);
  _FacesToErase = all;
  return open.IsEmpty() ? rest : body;
}

// Ribbons that lie on the erased faces come off with them and return. All others may as well stay where they are, which
// is quicker.
std::vector<EditWay> ZavRiloShapeSingleEraseFaceImpl::GetWays() const {
  std::vector<EditWay> ways = ZavRiloShapeSingleModifyFaceImpl::GetWays();
  const ZavLiveBody* live = GetInputBody()->GetLiveBody();
  if (ways.front() == &EditWays::EditInZone || options.straightRemoval || !live || SomePatternToRedo() ||
      options.closureMode == ZavRiloShapeEraseOptions::NoClosure)
    return ways;
  Faces corners;
  if (RibbonCorners::Find(*live, RibbonCorners::WithWholeRibbons(*live, GetFacesToModify()), corners))
    return {&EditWays::FollowInPlace, &EditWays::TakeFeaturesOff, &EditWays::TakeNeighboursOff};
  return {&EditWays::TakeFeaturesOff, &EditWays::TakeNeighboursOff, &EditWays::FollowInPlace};
}

// Ribbons that came off take away what they alone held, such as the floor of a round groove elsewhere; what hangs on
// the erased faces goes with them.
void ZavRiloShapeSingleEraseFaceImpl::JudgeFurther(ZavPersistentBody& result, const ChangeReport& change,
                                                   EditFaults& faults) {
  const auto refuse = [&](const char* why, const Faces& culprits) {
    faults.wrong = why, faults.refusal = CannotErase, faults.culprits = ZavListPtrZavCell(culprits);
  };
  if (HaveRibbonsComeBack(&result)) return refuse("What was erased came back.", GetFacesToModify());
  const bool hasHole = GetDimensionChanged() && options.closureMode != ZavRiloShapeEraseOptions::NoClosure;
  faults.leftOver = hasHole ? GetFacesToModify().Size() : GetNotErasedFaces().Size();
  Faces selected = Represent(GetPersistentFacesToModify(), GetInputPersistentBody()).Difference(GetNotErasedFaces());
  ZavListPtrZavCell borders = GetInputEdgesToModify();
  borders.Append(GetInputVerticesToModify());
  if (!borders.IsEmpty()) {  // the faces around go with them
    Faces around;
    ZavRiloShapeUtilities::GetAdjacentFaces(borders, GetInputBody(), around);
    selected.AppendIfAbsent(around);
  }
  if (const ZavLiveBody* live = GetInputBody()->GetLiveBody(); live && FollowsInPlace())
    RibbonCorners::VisitRibbonsOn(selected, *live, [&](ZavFace* piece, const ZavFace*) {  // nothing holds it any longer
      ZavListPtrZavPersistentFace identity;
      CreatePersistentFacesList({piece}, identity);
      ZavDeclarativeManifold* ribbon = live->GetDeclarativeManifold(piece);
      if (ribbon && RibbonChange(*ribbon, change).IsRimOfAStep(selected, change)) return;
      if (!Represent(identity, &result).IsEmpty()) faults.altered.AppendIfAbsent(piece);
    });
  const Faces slopes = GetStayingBevels();  // may stay without the face that they ran along
  faults.resized.Remove(slopes), faults.altered.Remove(slopes);
  faults.gone.RemoveAll();
  if (const Faces sides = FindLostSides(GetInputBody()->GetLiveBody(), selected, change.GetGone()); !sides.IsEmpty())
    return refuse("Far more would go than was selected.", sides);
  std::vector<Faces> groups;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(change.GetGone(), groups);
  for (const Faces& group : groups)
    if (group.Intersection(selected).IsEmpty()) faults.lost.AppendIfAbsent(group);
  if (faults.lost.IsEmpty() && !TakesFilletsOffAtOnce(GetSoftwareConfiguration())) return;
  if (const Faces lost = FindTooMuchLoss(change); !FollowsInPlace() && !lost.IsEmpty())
    return refuse("Far more would go than was selected.", lost);
  // A ribbon goes as a whole, by whichever part of it was picked.
  ZavListPtrZavDeclarativeManifold features;
  if (ZavLiveBody* live = GetInputBody()->GetLiveBody())
    ZavRiloShapeUtilities::GetDeclManifolds(selected, live, features);
  for (const ZavDeclarativeManifold* feature : features) {
    Faces whole;
    feature->GetFaces(whole);
    faults.lost.Remove(whole);
  }
}

// True when there are some: the run then takes them off and erases again.
bool ZavRiloShapeSingleEraseFaceImpl::AskForRibbonsBeside() {
  ZavPersistentBody* body = GetInputPersistentBodyAfterRemove();
  const ZavLiveBody* live = body->GetBody()->GetLiveBody();
  if (!live) return false;
  Faces around, ribbons;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(Represent(_FacesToErase, body)), body->GetBody(), around);
  for (ZavFace* face : around) {
    const ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(face);
    if (feature && feature->IsContextual()) ribbons.Append(face);
  }
  if (ribbons.IsEmpty()) return false;
  ZavListPtrZavPersistentFace identities;
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(ribbons, body, identities);
  SetPersistentFacesForNextRemoveFeature(identities);
  return true;
}

// 1 when all edges are outer ones, -1 when all are inner ones, else 0.
static int GetCommonConvexity(const ZavListPtrZavEdge& edges, const ZavBody* body) {
  int common = 0;
  for (const ZavEdge* edge : edges) {
    const int own = TopologicalBasic::GetGlobalSharpness(edge, body).GetConvexity();
    if (own == 0 || own == -common) return 0;
    common = own;
  }
  return common;
}

// True when nothing but ribbons would be left of the instance, or faces that hold on to nothing else. The narrow end of
// a stepped hole does: it begins in the wide one as that does in the body, and goes on to there.
static bool IsWholeInstance(const ZavBody* body, const ZavCellManifoldPatternNavigator& pattern, short instance,
                            const ZavListPtrZavCell& selected) {
  ZavListPtrZavCell cells;
  pattern.GetInstanceCells(instance, cells);
  const auto isRibbon = [&](const ZavCell* face) {  // a drafted side is none
    return ZavRiloBoneUtilities::IsRibbon(body->GetLiveBody()->GetDeclarativeManifold(face));
  };
  ZavListPtrZavFace left, beside;
  for (ZavCell* cell : cells.Difference(selected)) left.Append(cell->GetAsFace());
  if (left.IsEmpty()) return true;
  const ZavListPtrZavCell gone = cells.Intersection(selected);
  if (std::all_of(gone.begin(), gone.end(), isRibbon)) return false;
  ZavRiloShapeUtilities::GetAdjacentFaces(gone, body, beside);
  for (ZavFace* face : beside)
    if (isRibbon(face)) left.Remove(face);  // leans on what goes
  ZavListPtrZavFace own;
  ZavListPtrZavEdge mouth;
  ZavRiloShapeUtilities::GetFaces(cells, own);
  ZavRiloShapeUtilities::GetBorders(own, mouth);
  const int opening = GetCommonConvexity(mouth, body);
  std::vector<ZavListPtrZavFace> pieces;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(left, pieces);
  return std::none_of(pieces.begin(), pieces.end(), [&](const ZavListPtrZavFace& piece) {
    if (std::all_of(piece.begin(), piece.end(), isRibbon)) return false;
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(piece), body, around);
    if (!ZavListPtrZavCell(around).Difference(cells).IsEmpty()) return true;
    ZavListPtrZavEdge begins;
    ZavRiloShapeUtilities::GetBorders(piece, begins);
    return opening != 0 && GetCommonConvexity(begins, body) == opening;
  });
}

// A whole instance can go by itself; a part of one goes from all of them.
void ZavRiloShapeSingleEraseFaceImpl::RepeatOnPatterns() {
  const Faces selected = GetFacesToModify();
  for (const auto& pattern : ZavDRepNavigator(GetLiveBodyHox()).GetCellManifoldPatternNavigators()) {
    Faces parts;
    for (ZavFace* face : selected)
      if (const short own = ZavRiloPatternUtilities::GetInstanceOf(*pattern, *face);
          own >= 0 && !IsWholeInstance(GetInputBody(), *pattern, own, selected))
        parts.Append(face);
    _FacesToModify.AppendIfAbsent(ZavRiloPatternUtilities::GetImageFacesEverywhere(*pattern, parts));
  }
}

// Edges and vertices do not repeat themselves.
void ZavRiloShapeSingleEraseFaceImpl::ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern,
                                                             ZavListPtrZavCell& cells, std::vector<short>& instances) {
  ZavListPtrZavCell selected = GetInputEdgesToModify();
  selected.Append(GetInputVerticesToModify());
  for (ZavCell* cell : selected) {
    const short instance = pattern.GetInstanceOf(cell);
    if (instance < 0 || IsWholeInstance(GetInputBody(), pattern, instance, GetFacesToModify())) continue;
    const auto repeats = [&](ZavCell* other) {
      ZavListPtrZavEdge images;
      if (pattern.GetInstanceOf(other) != instance)
        ZavRiloPatternUtilities::GetImageEdgesFromEdge(pattern, other->GetAsEdge(), instance, images);
      return images.Contains(cell->GetAsEdge());
    };
    if (std::any_of(cells.begin(), cells.end(), repeats)) continue;  // goes with the other one
    cells.AppendIfAbsent(cell);
    if (std::find(instances.begin(), instances.end(), instance) == instances.end()) instances.push_back(instance);
  }
}

// The same erase on what the instance repeats. Null when nothing selected belongs to it.
void ZavRiloShapeSingleEraseFaceImpl::ComputeTheNewReference(
    ZavPersistentBody* reference, ZavHoxJournalList* oldToNewReference, ZavCellManifoldPatternNavigator& pattern,
    int touchedInstance, bool, std::unique_ptr<ZavRiloShapeOperator>& op, const ZavTopData& data, int,
    const ZavListPtrZavCellManifold&, short) {
  if (!reference) ZAV_THROW(InvalidInternalData);
  Faces faces;
  ZavListPtrZavEdge edges;
  ZavListPtrZavVertex vertices;
  for (const ZavFace* face : GetFacesToModify())
    if (pattern.GetInstanceOf(face) == touchedInstance)
      ZavRiloPatternUtilities::GetReferenceFaces(pattern, face, oldToNewReference, faces);
  for (const ZavEdge* edge : GetInputEdgesToModify())
    if (ZavEdge* same = ZavRiloPatternUtilities::GetReferenceEdgeFromEdge(pattern, edge, oldToNewReference)) {
      edges.AppendIfAbsent(same);
    } else if (pattern.GetInstanceOf(edge) == touchedInstance) {
      ZavListPtrZavFace there;
      reference->GetBody()->GetAllFaces(there);
      GetLiveInfra().SetLastError("TopOpInDirectEditEraseOpe_ERR_8437", ZavListPtrZavCell(there));
    }
  ZavListPtrZavVertex there;
  reference->GetBody()->GetAllVertices(there);
  const double resolution = GetFactory()->GetTolerance()->GetResolution();
  for (const ZavVertex* vertex : GetInputVerticesToModify())
    for (ZavVertex* same : there)
      if (pattern.GetInstanceOf(vertex) == touchedInstance &&
          same->GetPoint().DistanceTo(vertex->GetPoint()) < resolution)
        vertices.AppendIfAbsent(same);
  op.reset();
  if (faces.IsEmpty() && edges.IsEmpty() && vertices.IsEmpty()) return;
  auto erase = ZavCreateRiloShapeSingleEraseFaceOpe(GetFactory(), &data, reference, faces, &GetLiveInfra());
  if (!erase) ZAV_THROW(InvalidInternalData);
  erase->SetOptions(options);
  erase->SetEdgeToEraseList(edges);
  erase->SetVertexToEraseList(vertices);
  op = std::move(erase);
}
