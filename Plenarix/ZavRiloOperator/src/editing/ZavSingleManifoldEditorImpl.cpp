#include "ZavSingleManifoldEditorImpl.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "EditWays.h"
#include "EditedReferences.h"
#include "OperatorIdentifiers.h"
#include "RibbonsInPlace.h"
#include "Same.h"
#include "ZavBodyChecker.h"
#include "ZavButtonManifoldUpdater.h"
#include "ZavCanonicUpdater.h"
#include "ZavDRepNavigator.h"
#include "ZavDatumUpdater.h"
#include "ZavDraftManifoldUpdater.h"
#include "ZavError.h"
#include "ZavFilletUpdater.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavJexSpecInfra.h"
#include "ZavKeepTopUpdater.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavMathConstants.h"
#include "ZavOffsetUpdater.h"
#include "ZavOperatorInputs.h"
#include "ZavPatternUpdater.h"
#include "ZavPersistentUtilities.h"
#include "ZavRecognizers.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloDraftUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavWallRibbonUpdater.h"
#include "ZavfynInputs.h"
#include "ZavfynLiveContext.h"
#include "ZavfynProjectPilot.h"

using Impl = ZavSingleManifoldEditorImpl;
using Features = ZavListPtrZavDeclarativeManifold;

Impl::ZavSingleManifoldEditorImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                  ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration) {}

Impl::ZavSingleManifoldEditorImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                  ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration, infra) {}

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::SingleManifoldEditor;
}

// --- Values -----------------------------------------------------------------------------------------------------

HRESULT Impl::RetrieveManifoldUpdaters(const ZavListPtrZavCellManifold& selected, bool create) {
  const ZavLiveBody* live = GetLiveBodyHox();
  if (!live) return E_FAIL;
  ZavPersistentBody* body = GetInputPersistentBody();
  auto buttons = ZavCreateButtonManifoldUpdater(body, Features());
  Features canonic, drafts, fillets, others, seen;
  for (const ZavCellManifold* manifold : selected) {
    if (!manifold || !live->Contains(manifold)) return E_FAIL;
    ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();  // free forms have none
    if (!create || !feature || !seen.AppendIfAbsent(feature) || buttons->Take(feature)) continue;
    Features& kind = feature->IsATypeOf(ZavTypeId_CanonicManifold) ? canonic
                     : feature->GetAsDraftManifold()               ? drafts
                     : feature->GetAsBoneFillet()                  ? fillets
                                                                   : others;
    kind.Append(feature);
  }
  if (!create) return S_OK;
  Features ribbons = fillets;
  ribbons.Append(others);
  _Selected = selected;
  std::move(_Updaters.begin(), _Updaters.end(), std::back_inserter(_FormerUpdaters));
  _Updaters.clear();
  if (!fillets.IsEmpty()) _Updaters.push_back(std::make_unique<ZavFilletUpdater>(body, fillets));
  if (!others.IsEmpty()) _Updaters.push_back(ZavCreateDatumUpdater(body, others));
  if (!canonic.IsEmpty()) _Updaters.push_back(ZavCreateCanonicUpdater(body, canonic));
  if (buttons->HasButtons()) _Updaters.push_back(std::move(buttons));
  if (!drafts.IsEmpty()) _Updaters.push_back(std::make_unique<ZavDraftManifoldUpdater>(body, drafts));
  _KeepTop = nullptr;
  Features ofStamps = fillets;
  ofStamps.Append(drafts);
  if (!ofStamps.IsEmpty() && GetFYNProjectLevel(89) != 0) {
    auto keeper = std::make_unique<ZavKeepTopUpdater>(body, ofStamps, GetNumOperatorId());
    _KeepTop = keeper.get();
    _Updaters.push_back(std::move(keeper));
  }
  CreateGroupUpdaters(selected, ribbons);
  for (const auto& updater : _Updaters) updater->ComputeParameters();
  LockPublishedValues();
  return S_OK;
}

// For the patterns and walls that the selected features belong to.
void Impl::CreateGroupUpdaters(const ZavListPtrZavCellManifold& selected, const Features& ribbons) {
  ZavPersistentBody* body = GetInputPersistentBody();
  const ZavDRepNavigator navigator(GetLiveBodyHox());
  ZavListPtrZavCellManifoldGroup patterns, walls;
  for (const auto& pattern : navigator.GetCellManifoldPatternNavigators())
    if (std::ranges::any_of(selected, [&](const auto* manifold) { return pattern->BelongsToPattern(manifold); }))
      patterns.Append(pattern->GetNetworkGroup());
  _Patterns = nullptr;
  if (!patterns.IsEmpty()) {
    auto updater = std::make_unique<ZavPatternUpdater>(body, patterns, selected, GetNumOperatorId());
    _Patterns = updater.get();
    _Updaters.push_back(std::move(updater));
  }
  for (const auto& offset : navigator.GetCellManifoldOffsetNavigators())
    if (std::ranges::any_of(selected, [&](const auto* manifold) { return offset->BelongsToOffsetGroup(manifold); }))
      walls.Append(offset->GetNetworkGroup());
  if (!walls.IsEmpty()) _Updaters.push_back(std::make_unique<ZavOffsetUpdater>(body, walls));
  if (navigator.LiveBodyHasOffsets())
    _Updaters.push_back(std::make_unique<ZavWallRibbonUpdater>(body, ribbons, GetNumOperatorId()));
}

// Values that programs gave names to are theirs.
void Impl::LockPublishedValues() {
  const ZavJexDRepLabelUtilities labels(GetSoftwareConfiguration());
  ZavListPtrZavManifoldParameter parameters;
  GetManifoldParameters(parameters);
  for (ZavManifoldParameter* parameter : parameters) {
    const ZavManifold* owner = parameter->GetDeclaration();
    if (!owner) owner = parameter->GetDeclarationCMG();
    std::vector<int> keys;
    if (!labels.IsPublishedManifold(GetLiveBodyHox(), owner, &keys)) continue;
    // A fillet with a name must not begin to vary either, and a place has one name, however it is given.
    const int key = parameter->GetKey() == ZavManifoldParameter::FilletLocalDistance
                        ? ZavManifoldParameter::FilletLocalRatio
                        : parameter->GetKey();
    if (key == ZavManifoldParameter::FilletLocalRadius || std::find(keys.begin(), keys.end(), key) != keys.end())
      parameter->SetEditable(false);
  }
}

void Impl::GetManifoldParameters(ZavListPtrZavManifoldParameter& parameters) const {
  for (const auto& updater : _Updaters)
    for (const auto& parameter : updater->GetParameters()) parameters.Append(parameter.get());
  for (const auto& parameter : _Appended) parameters.Append(parameter.get());
}

HRESULT Impl::UpdateParameters(const ZavManifoldParameter& parameter) {
  HRESULT taken = E_FAIL;
  for (const auto& updater : _Updaters)
    if (updater->UpdateParameters(parameter) == S_OK) taken = S_OK;
  return taken;
}

void Impl::SetMirrors(const std::vector<ZavRiloShapeHyperNavigator>& mirrors) {
  if (_Patterns) _Patterns->SetMirrors(mirrors);
}

void Impl::PropagateParameterChanges() {
  for (const auto& updater : _Updaters) updater->PropagateParameterChanges();
}

void Impl::AppendParameter(ZavManifoldParameter& parameter) {
  if (UpdateParameters(parameter) != S_OK) _Appended.emplace_back(&parameter);
}

void Impl::ShareParameter(ZavManifoldParameter& parameter) {
  const auto takes = [&](const auto& updater) { return updater->ShareParameter(parameter); };
  if (std::ranges::none_of(_Updaters, takes)) _Appended.emplace_back(&parameter);
}

bool Impl::IsSelectionFullyCovered(const ZavListPtrZavCellManifold& selected) {
  Features features;
  for (const ZavCellManifold* manifold : selected) features.AppendIfAbsent(manifold->GetDeclarativeManifold());
  return std::all_of(features.begin(), features.end(), [&](ZavDeclarativeManifold* feature) {
    const ZavJointFillet* corner = feature ? feature->GetAsJointFillet() : nullptr;
    if (!corner) return true;
    ZavListPtrZavCellManifold bones;
    std::vector<int> types;
    corner->GetAdjacentBones(bones, types);
    return std::any_of(bones.begin(), bones.end(),
                       [&](const ZavCellManifold* bone) { return features.Contains(bone->GetDeclarativeManifold()); });
  });
}

ZavListPtrZavManifoldParameter Impl::GetChangedParameters() const {
  ZavListPtrZavManifoldParameter all, changed;
  GetManifoldParameters(all);
  for (ZavManifoldParameter* parameter : all)
    if (parameter->GetHasChanged()) changed.Append(parameter);
  return changed;
}

// --- The run ----------------------------------------------------------------------------------------------------

// Values count as they are now. Whoever builds features again reads them from the infrastructure.
void Impl::TreatmentBeforeRun() {
  PropagateParameterChanges();
  ZavRiloInfra& infra = GetLiveInfra();
  if (!infra.GetSpecInfra()) infra.SetSpecInfra(std::make_unique<ZavJexSpecInfra>());
  infra.GetSpecInfra()->CleanParameters(GetNumOperatorId());
  ZavListPtrZavFace faces;
  for (ZavManifoldParameter* parameter : GetChangedParameters()) {
    infra.GetSpecInfra()->AppendParameter(GetNumOperatorId(), parameter);
    if (const ZavDeclarativeManifold* feature = parameter->GetDeclaration()) feature->GetFaces(faces);
  }
  if (_KeepTop)
    for (const ZavDeclarativeManifold* wall : _KeepTop->GetWalls()) wall->GetFaces(faces);
  faces.RemoveDuplicates();
  SetInputFacesToModify(faces);
}

// Fillets and chamfers of a wall grow and shrink with it, so that they have to be found again.
void Impl::CreateOptionalDMAgents() {
  if (GetFacesOfWalls().IsEmpty()) return;
  SetOptionalDMAgent(ZavCreateFilletAdvancedRecognizer());
  SetOptionalDMAgent(ZavCreateChamferAdvancedRecognizer());
}

void Impl::GetSpecificPersistentFacesToModify(ZavListPtrZavPersistentFace& faces) {
  faces.RemoveAll();
  CreatePersistentFacesList(GetFacesOfWalls(), faces);
}

// Those that get another thickness.
ZavListPtrZavFace Impl::GetFacesOfWalls() const {
  ZavListPtrZavFace faces;
  for (const ZavManifoldParameter* parameter : GetChangedParameters())
    if (parameter->GetKey() == ZavManifoldParameter::OffsetThickness) parameter->GetDeclarationCMG()->GetFaces(faces);
  return faces;
}

// Patterns are edited with all that stands on them, and never come off.
void Impl::TreatmentBeforeRemoveFeature() {
  RefuseVaryingBesidePatterns();
  ThrowIfBelongsToOffsetGroup();
  SetAllowPatternRemoveRedo(false);
  if (_KeepTop) AppendIgnoredManifoldsToRFSettings(ZavListPtrZavManifold(_KeepTop->GetWalls()));
  AppendIgnoredManifoldsToRFSettings(ZavListPtrZavManifold(GetRoundsLeaningAlong()));
}

// Rounds that belong to a draft get its new angle with it: built again, they would have the radii that they had.
Features Impl::GetRoundsLeaningAlong() const {
  Features rounds;
  for (const ZavManifoldParameter* parameter : GetChangedParameters()) {
    const auto* draft = ZavCast<ZavDraftManifold>(parameter->GetDeclaration());
    ZavMathDirection pulling;
    double angle = 0;
    if (!ZavRiloDraftUtilities::GetTargetDraftValues(draft, pulling, angle, GetNumOperatorId(),
                                                     GetLiveInfra().GetSpecInfra()))
      continue;
    ZavListPtrZavFace sides;
    draft->GetFaces(sides);
    ZavRiloDraftUtilities::GetRoundsLeaningBetween(sides, pulling, GetInputBody(), rounds);
  }
  return rounds;
}

// A fillet that runs along instances of a pattern would differ from one to the next.
void Impl::RefuseVaryingBesidePatterns() {
  const ZavLiveBody* live = GetLiveBodyHox();
  if (!live) return;
  const auto patterns = ZavDRepNavigator(GetLiveBodyHox()).GetCellManifoldPatternNavigators();
  for (const ZavManifoldParameter* parameter : GetChangedParameters()) {
    if (parameter->GetKey() != ZavManifoldParameter::FilletLocalRadius || !parameter->GetActive()) continue;
    const ZavListPtrZavCellManifold& own = parameter->GetDeclaration()->GetCellManifolds();
    ZavListPtrZavCellManifold around;
    live->GetCellManifoldsNeighbourhood(own, around);
    for (const auto& pattern : patterns) {
      ZavListPtrZavCellManifold members;
      pattern->GetAllCellManifolds(members);
      if (!members.Intersection(own).IsEmpty() || members.Intersection(around).IsEmpty()) continue;
      ZavListPtrZavFace faces;
      parameter->GetDeclaration()->GetFaces(faces);
      GetPersistentCellInfra()->SetLastError("TopOpInDirectEditManifoldEditorOpe_ERR_8424", ZavListPtrZavCell(faces));
      ZAV_THROW(InvalidInternalData);
    }
  }
}

// The sides of a wall keep their distance only where the other side can follow: with round, constant fillets.
void Impl::ThrowIfBelongsToOffsetGroup() {
  if (!GetLiveBodyHox()) return;
  for (const ZavManifoldParameter* parameter : GetChangedParameters()) {
    const auto* kind = parameter->GetAs<ZavManifoldIntValue>();
    const bool isKind = parameter->GetKey() == ZavManifoldParameter::FilletRadiusType ||
                        parameter->GetKey() == ZavManifoldParameter::FilletSectionType;
    const bool varies = parameter->GetKey() == ZavManifoldParameter::FilletLocalRadius && parameter->GetActive();
    if (!varies && !(isKind && kind && kind->GetValue() != 0)) continue;
    ZavListPtrZavFace faces;
    parameter->GetDeclaration()->GetFaces(faces);
    RefuseOnOffsets(ZavListPtrZavCell(faces));
  }
}

// Another feature than last time: other ones stand in its way.
bool Impl::CleanAddRemoveDraftSecondaryDMs() {
  if (GetInputFacesToModify().IsSameSet(_FacesOfLastRun) && GetVanished().IsSameSet(_VanishedInLastRun)) return false;
  GetLiveInfra().CleanFollowersForOperator(GetNumOperatorId());
  return true;
}

static ZavRiloInfra::Followers GetFollowers(const Impl& op) {
  ZavRiloInfra::Followers followers;
  op.GetLiveInfra().GetAllFollowerList(op.GetNumOperatorId(), followers);
  return followers;
}

// Rounds and bevels on the far side of a wall that the near ones have left nothing of.
Features Impl::GetVanished() const {
  Features vanished;
  for (ZavManifoldParameter* parameter : GetChangedParameters()) {
    const int key = parameter->GetKey();
    if ((key == ZavManifoldParameter::FilletRadius || key == ZavManifoldParameter::ChamferFirst) &&
        parameter->GetHasChangedSimilar() && parameter->GetAsValue()->GetValue() == 0)
      vanished.Append(parameter->GetDeclaration());
  }
  return vanished;
}

// The ones of the input that a follower stands for, also where it came off after others.
static Features GetFeaturesBefore(const Impl& op, ZavRiloContextualFeatureFollower& follower) {
  Features own, before;
  if (const ZavRiloBoneFollower* ribbon = follower.GetAsBoneFollower()) ribbon->GetDeclarativeManifoldsInInputBody(own);
  ZavPersistentBody *input = op.GetInputPersistentBody(),
                    *with = follower.GetInitialPersistentBodyWithContextualFeature();
  if (with == input) return own;
  ZavListPtrZavFace faces, images;
  for (const ZavDeclarativeManifold* feature : own) feature->GetFaces(faces);
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, with, input, images);
  ZavRiloShapeUtilities::GetDeclManifolds(images, op.GetLiveBodyHox(), before);
  return before;
}

// No feature may get lost for another one's new value.
void Impl::TreatmentAfterRemoveFeature() {
  _FacesOfLastRun = GetInputFacesToModify();
  _VanishedInLastRun = GetVanished();
  _TakenOff.RemoveAll();
  ZavRiloInfra::Followers erased;
  for (ZavRiloContextualFeatureFollower* follower : GetFollowers(*this)) {
    follower->SetMarked(true);
    const Features own = GetFeaturesBefore(*this, *follower);
    const bool isErased = !own.IsEmpty() && own.Difference(_VanishedInLastRun).IsEmpty();
    isErased ? erased.Append(follower) : _TakenOff.Append(own);
  }
  GetLiveInfra().EraseRibbons(erased);
}

int Impl::RunAllPassZavRiloShapeOperator() {
  ZavPersistentBody* body = GetBodyToEdit();
  if (body && FollowsInPlace()) body = RibbonsInPlace::Resize(body, GetChangedParameters(), GetPersistentContext());
  for (const auto& updater : _Updaters)
    if (body) body = updater->ModifyBRep(body, GetPersistentContext());
  SetResultBeforeRedoFeature(body);
  return body ? 0 : 1;
}

void Impl::RepeatOnOtherInstances(ZavPersistentBody*& body) {
  ZavRiloShapeSingleModifyFaceImpl::RepeatOnOtherInstances(body);
  for (const auto& updater : _Updaters)
    if (body) body = updater->ModifyWithFeatures(body, GetPersistentContext());
}

// Of other features too little is left to look at.
void Impl::RunOnlyMovingFacesForBestResult() {
  for (const auto& updater : _Updaters)
    if (ZavPersistentBody* shown = updater->ShowInstances()) {
      GetLiveContextWithCheck().SetBestResultPersistentBody(shown, nullptr);
      return SetInterruptLevel(ZavRiloShapeInterruptLevel_AllMovingFaces);
    }
  SetInterruptLevel(ZavRiloShapeInterruptLevel_NoBestResult);
}

static bool IsRadiusOfRoundFace(const ZavManifoldParameter& parameter) {
  return parameter.GetKey() == ZavManifoldParameter::CylinderRadius ||
         parameter.GetKey() == ZavManifoldParameter::SphereRadius;
}

// The removal of drafts only knows neutral faces. About a plane a side can lean by another angle as it is.
static bool IsDraftOnPlane(const ZavDeclarativeManifold* feature) {
  const auto* draft = ZavCast<ZavDraftManifold>(feature);
  return draft && draft->GetNeutralPlane();
}

// Planes and holes take what stands on them along. Fillets, chamfers and drafts of a wall do not stay: its other side
// has to follow. A bevel would take the way of a side that moves at the same time for a part of its new width.
bool Impl::MayLeaveFeaturesInPlace() const {
  const ZavListPtrZavManifoldParameter changed = GetChangedParameters();
  const auto isOfBevel = [](const auto* each) {
    return each->GetDeclaration() && each->GetDeclaration()->GetAsBoneChamfer();
  };
  const auto isOfSide = [](const auto* each) { return !ZavRiloBoneUtilities::IsRibbon(each->GetDeclaration()); };
  if (std::any_of(changed.begin(), changed.end(), isOfBevel) && std::any_of(changed.begin(), changed.end(), isOfSide))
    return false;
  return std::all_of(changed.begin(), changed.end(), [&](const ZavManifoldParameter* parameter) {
    return parameter->GetKey() == ZavManifoldParameter::PlaneOffset || IsRadiusOfRoundFace(*parameter) ||
           parameter->GetKey() == ZavManifoldParameter::ButtonRemoval ||
           (!HasDRepOffset() && (IsDraftOnPlane(parameter->GetDeclaration()) ||
                                 RibbonsInPlace::CanTake(*parameter, changed, *GetInputBody())));
  });
}

// Beside the opening of a hollow solid nothing could take the place of a round that comes off.
bool Impl::ChangesRoundsAtOpenings() const {
  const ZavListPtrZavManifoldParameter changed = GetChangedParameters();
  return HasDRepOffset() && std::all_of(changed.begin(), changed.end(), [&](const ZavManifoldParameter* parameter) {
           return parameter->GetKey() == ZavManifoldParameter::FilletRadius &&
                  RibbonsInPlace::CanTake(*parameter, changed, *GetInputBody()) &&
                  !ZavRiloOffsetUtilities::GetRestAtOpening(*parameter->GetDeclaration(), *GetInputBody()).IsEmpty();
         });
}

Features Impl::GetChangedRibbons() const {
  Features ribbons;
  for (const ZavManifoldParameter* parameter : GetChangedParameters())
    if (ZavRiloBoneUtilities::IsRibbon(parameter->GetDeclaration()))
      ribbons.AppendIfAbsent(parameter->GetDeclaration());
  return ribbons;
}

// Ribbons that come off return on edges that grooves across them may have divided: better they stay. Where others meet
// them in corners, these are better built again.
std::vector<EditWay> Impl::GetWays() const {
  std::vector<EditWay> ways = ZavRiloShapeSingleModifyFaceImpl::GetWays();
  const Features ribbons = GetChangedRibbons();
  const bool standAlone = std::all_of(ribbons.begin(), ribbons.end(), [&](const auto* ribbon) {
    return RibbonsInPlace::StandsAlone(ribbon, *GetInputBody());
  });
  if (!standAlone) std::erase(ways, &EditWays::FollowInPlace);
  // Some never come off, as where a bend of a sheet ends in a free form. Without any beside them, this comes last.
  const bool mayStay = standAlone && !ribbons.IsEmpty() && !IsLocalBuild() && !SomePatternToRedo();
  if (mayStay && MayLeaveFeaturesInPlace() && std::ranges::count(ways, &EditWays::FollowInPlace) == 0)
    ways.push_back(&EditWays::FollowInPlace);
  if (mayStay && ChangesRoundsAtOpenings()) ways.insert(ways.begin(), &EditWays::FollowInPlace);
  return ways;
}

void Impl::CleanAfterRedoFeature() {
  if (!GetResultPersistentBody() || !GetResultPersistentBody()->GetBody()) return;
  if (!GetResultPersistentBody()->GetBody()->GetLiveBody()) return;
  if (FollowsInPlace())
    RibbonsInPlace::Declare(GetChangedParameters(), GetInputPersistentBody(), GetResultPersistentBody());
  const ZavListPtrZavManifoldParameter changed = GetChangedParameters();
  ZavListPtrZavFace edited = GetInputFacesToModify();
  for (const ZavManifoldParameter* each : changed)
    if (each->GetDeclarationCMG()) each->GetDeclarationCMG()->GetFaces(edited);
  EditedReferences(*this).NameThoseLeftBehind(edited);
  if (std::none_of(changed.begin(), changed.end(), [](const auto* each) { return each->GetDeclarationCMG(); }))
    EditedReferences(*this).NameLostInstances();
  for (const auto& updater : _Updaters) updater->UpdateDeclaration(GetResultPersistentBody());
}

// Faces may live on in the side that they were merged into.
static bool HasRibbon(const ZavLiveBody& live, const ZavListPtrZavFace& faces) {
  return !ZavRiloBoneUtilities::GetRibbons(&live, faces).IsEmpty();
}

// Whether a ribbon got a new size and has its old one all the same: nothing has changed it, or it was built again as it
// was, whether or not anybody takes it for a ribbon still.
static bool HasKeptItsSize(const ZavManifoldParameter& wanted, bool isRadius, const ZavLiveBody& live,
                           const ZavListPtrZavFace& before, const ZavListPtrZavFace& now) {
  const auto isAsLarge = [&](const ZavFace* face) {
    return std::any_of(before.begin(), before.end(), [&](const ZavFace* old) {
      return std::abs(old->GetArea() - face->GetArea()) <= 1e-6 * old->GetArea();
    });
  };
  return !now.IsEmpty() && std::all_of(now.begin(), now.end(), [&](const ZavFace* face) {
    ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
    const ZavBoneFillet* fillet = feature ? feature->GetAsBoneFillet() : nullptr;
    if (!fillet || !fillet->IsConstant() || !isRadius) return isAsLarge(face);
    const double asked = wanted.GetAs<ZavManifoldValue>()->GetValue();
    return std::abs(fillet->GetRadius() - asked) > SameMeasuredSize * asked;
  });
}

// Whether a hole, shaft or ball is still there, round, and as large as asked.
static bool HasItsRadius(const ZavManifoldParameter& wanted, const ZavLiveBody& live, const ZavListPtrZavFace& now) {
  const double asked = wanted.GetAs<ZavManifoldValue>()->GetValue();
  const auto isSpeck = [&](const ZavFace* face) { return face->GetArea() < ZavResolution * asked; };
  if (std::all_of(now.begin(), now.end(), isSpeck)) return false;  // it has cut off the wall that it was in
  return std::all_of(now.begin(), now.end(), [&](const ZavFace* face) {
    const ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
    const auto* round = ZavCast<ZavCanonicManifold>(feature);
    const bool isOther = feature && !round;  // a fillet, as the end of a slot is
    return isOther || (round && std::abs(round->GetRadius() - asked) <= 1e-2 * asked);
  });
}

// Whether the solid has lost more than planes can have passed over, from where they were to where they are, or lost
// something although all of them moved outwards, or the other way round.
static bool ChangesAgainstItsPlanes(const ZavListPtrZavManifoldParameter& changed, ZavPersistentBody* before,
                                    ZavPersistentBody* after) {
  ZavListPtrZavFace faces, now;
  double inwards = 0, outwards = 0;
  for (const ZavManifoldParameter* parameter : changed) {
    if (parameter->GetKey() != ZavManifoldParameter::PlaneOffset || !parameter->GetDeclaration()) return false;
    parameter->GetDeclaration()->GetFaces(faces);
    const double way = parameter->GetAs<ZavManifoldValue>()->GetValue();
    inwards = std::max(inwards, -way), outwards = std::max(outwards, way);
  }
  if (faces.IsEmpty() || inwards + outwards == 0) return false;
  for (int i = 0; i < faces.Size();) {  // what runs on smoothly goes along, as all of a bent strip
    i = faces.Size();
    ZavListPtrZavFace smooth;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(faces, before->GetBody(), smooth);
    faces.AppendIfAbsent(smooth);
  }
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, before, after, now);
  now.Append(faces);
  ZavMathBox passed = now[1]->GetBoundingBox();
  for (const ZavFace* face : now) passed.AddInside(face->GetBoundingBox());
  passed.Inflate(std::max(inwards, outwards));  // some may have gone
  const double whole = before->GetBody()->GetVolume(), lost = whole - after->GetBody()->GetVolume();
  constexpr double Inexact = 1e-4, Rounds = 0.01;  // that return may take a little more, too
  return lost > passed.Volume() + Rounds * whole || (inwards == 0 && lost > Inexact * whole) ||
         (outwards == 0 && lost < -Inexact * whole);
}

// As where its neighbours meet beyond its other end.
static bool HasTurnedInsideOut(const ZavFace* round, const ZavBody& before, const ZavListPtrZavFace& now,
                               const ZavBody& after) {
  const short side = ZavRiloFilletUtilities::GetFilletFaceConvexity(round, &before);
  return std::any_of(now.begin(), now.end(), [&](const ZavFace* face) {
    return ZavRiloFilletUtilities::GetFilletFaceConvexity(face, &after) != side;
  });
}

// The first round face that would not get the size that it should.
static ZavListPtrZavFace FindWrongRadius(const ZavListPtrZavManifoldParameter& changed, const ZavLiveBody& live,
                                         ZavPersistentBody* before, ZavPersistentBody* after) {
  for (const ZavManifoldParameter* parameter : changed) {
    if (!IsRadiusOfRoundFace(*parameter)) continue;
    ZavListPtrZavFace faces, now;
    parameter->GetDeclaration()->GetFaces(faces);
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, before, after, now);
    if (!HasItsRadius(*parameter, live, now) ||
        HasTurnedInsideOut(faces[1], *before->GetBody(), now, *after->GetBody()))
      return faces;
  }
  return {};
}

static bool ChangesPattern(const ZavManifoldParameter* parameter) {
  return parameter->GetKey() >= ZavManifoldParameter::PatternCount &&
         parameter->GetKey() <= ZavManifoldParameter::PatternReference;
}

ZavListPtrZavFace Impl::GetFacesTakenAway() const {
  return _Patterns ? _Patterns->GetFacesThatLeft() : ZavListPtrZavFace();
}

void Impl::JudgeFurther(ZavPersistentBody& result, const ChangeReport& change, EditFaults& faults) {
  ZavPersistentBody* before = GetInputPersistentBody();
  const ZavLiveBody* live = result.GetBody()->GetLiveBody();
  if (!live) return;
  ZavListPtrZavManifoldParameter changed;
  for (ZavManifoldParameter* parameter : GetChangedParameters())
    if (!_Patterns || !parameter->GetDeclaration() || !_Patterns->HasLeft(*parameter->GetDeclaration()))
      changed.Append(parameter);
  const bool isPattern = std::any_of(changed.begin(), changed.end(), ChangesPattern);
  // Instances that grow into each other can leave a shell that is turned inside out in part.
  if (isPattern && !ZavBodyChecker::HasSoundCells(result.GetBody()) &&
      ZavBodyChecker::HasSoundCells(before->GetBody())) {
    faults.wrong = "The instances of the pattern would leave no sound solid.";
    return;
  }
  if (ChangesAgainstItsPlanes(changed, before, &result)) {
    faults.wrong = "The solid would change where the faces do not pass.";
    return;
  }
  if (const ZavListPtrZavFace round = FindWrongRadius(changed, *live, before, &result); !round.IsEmpty()) {
    faults.wrong = "A round face would not get the size that it should.";
    faults.culprits = ZavListPtrZavCell(round);
    return;
  }
  if (!faults.gone.IsEmpty() && !GetLiveInfra().GetLastWarning() &&
      std::any_of(changed.begin(), changed.end(), [](const auto* each) { return IsRadiusOfRoundFace(*each); }))
    GetLiveInfra().SetLastWarning("TopOpInWarningFacesWithoutRoom", ZavListPtrZavCell(faults.gone));
  const bool changesOthers = !faults.resized.IsEmpty() || !faults.altered.IsEmpty() || !faults.lost.IsEmpty();
  if (FollowsInPlace() && changesOthers && !GetChangedRibbons().IsEmpty()) {
    faults.wrong = "Rounds or bevels beside it would get another size.";
    faults.culprits = ZavListPtrZavCell(faults.resized);
    return;
  }
  const ZavListPtrZavFace lost = FindLostRibbons(result, *live);
  if (lost.IsEmpty()) return;
  if (isPattern) {  // instances may run into each other, or into what is beside them
    faults.lost.AppendIfAbsent(lost);
    return;
  }
  faults.wrong = "A feature would be lost.";
  faults.refusal = "TopOpInDirectFeatureEditingLimitation_ERR_8814";
  faults.culprits = ZavListPtrZavCell(lost);
}

// Rounds can also be told by their width.
bool Impl::IsToldByRadius(const ZavManifoldParameter& size) const {
  if (size.GetKey() != ZavManifoldParameter::FilletRadius) return false;
  const ZavListPtrZavManifoldParameter changed = GetChangedParameters();
  const auto type = std::ranges::find_if(changed, [&](const ZavManifoldParameter* each) {
    return each->GetKey() == ZavManifoldParameter::FilletRadiusType && each->GetDeclaration() == size.GetDeclaration();
  });
  if (type != changed.end()) return (*type)->GetAs<ZavManifoldIntValue>()->GetValue() == 0;
  const ZavBoneFillet* fillet = size.GetDeclaration()->GetAsBoneFillet();
  return !fillet || fillet->GetDefinition().radiusType == 0;
}

// Faces of rounds and bevels that did not come back, or kept the size that they should lose. Some are built again as
// faces that nobody takes for the old ones: then there are as many as before.
ZavListPtrZavFace Impl::FindLostRibbons(ZavPersistentBody& result, const ZavLiveBody& live) {
  ZavPersistentBody* before = GetInputPersistentBody();
  Features ribbons = _TakenOff;
  std::map<const ZavDeclarativeManifold*, const ZavManifoldParameter*> resized;
  for (ZavManifoldParameter* parameter : GetChangedParameters()) {
    if (!ZavRiloBoneUtilities::IsRibbon(parameter->GetDeclaration()) ||
        _VanishedInLastRun.Contains(parameter->GetDeclaration()))
      continue;
    ribbons.AppendIfAbsent(parameter->GetDeclaration());
    const auto* size = parameter->GetAs<ZavManifoldTypedValue<double>>();  // local radii, too
    if (size && parameter->GetActive() && std::abs(size->GetValue() - size->GetInitialValue()) > 1e-9)
      resized.emplace(parameter->GetDeclaration(), parameter);
  }
  Features failed;  // as the redo says itself
  for (ZavRiloContextualFeatureFollower* follower : GetFollowers(*this))
    if (!follower->GetRedoStatus()) failed.AppendIfAbsent(GetFeaturesBefore(*this, *follower));
  bool isCertain = result.GetBody()->GetNbCells(2) < before->GetBody()->GetNbCells(2);
  ZavListPtrZavFace lost;
  for (const ZavDeclarativeManifold* ribbon : ribbons) {
    if (_Patterns && _Patterns->HasLeft(*ribbon)) continue;
    ZavListPtrZavFace faces, now;
    ribbon->GetFaces(faces);
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, before, &result, now);
    const auto size = resized.find(ribbon);
    const bool stays =
        size != resized.end() && HasKeptItsSize(*size->second, IsToldByRadius(*size->second), live, faces, now);
    if (!stays && HasRibbon(live, now)) continue;
    lost.Append(faces);
    isCertain |= stays || failed.Contains(ribbon);
  }
  return isCertain ? lost : ZavListPtrZavFace();
}

// Replication has given all instances the same values: they are edited at once, and no reference has to be.
void Impl::ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator&, ZavListPtrZavCell&, std::vector<short>&) {}

// --- Records ----------------------------------------------------------------------------------------------------

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavRiloShapeSingleModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.Flag(noTopologicalBuild, "NoTopologicalBuild");
  record.CountedObjects(selected, "NbCMsToEdit", "CMToModifyTag");
  ZavfynManifoldEditorUtilities::RecordParameters(record, changed);
  others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleModifyFaceImpl::WriteInput(stream);
  Inputs inputs{!_TopologicalBuild, _Selected, {}, ZavRiloShapeInputs(*this)};
  for (ZavManifoldParameter* parameter : GetChangedParameters()) inputs.changed.emplace_back(parameter);
  ZavWriteInputs(stream, std::move(inputs));
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleModifyFaceImpl::Dump(output);
  ZavDumpBanner(output, 32, "#     Single Manifold Editor      ");
  output << "\n  _TopologicalBuild  = " << (_TopologicalBuild ? 1 : 0)
         << "\n  _SelectionList.Size = " << _Selected.Size() << "\n# -----------------------------\n";
  for (int i = 1; i <= _Selected.Size(); ++i)
    output << "  _SelectionList[" << i << "] = " << _Selected[i]->GetTag() << "\n";
  output << "\n";
  for (const ZavManifoldParameter* parameter : GetChangedParameters()) parameter->Dump(output);
}
