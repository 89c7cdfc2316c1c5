#include "ZavRiloShapeSingleTransformFaceImpl.h"

#include <algorithm>

#include "MoveTraces.h"
#include "ZavDeclarativeContext.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavGlobalDRepModification.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRecognizers.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavfynLiveContext.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTransformFaceEngine.h"

using FaceList = ZavfynTransformFaceInputFaceList;
using CellList = ZavfynTransformFaceInputCellList;

// --- Construction and inputs ------------------------------------------------------------------------------------

ZavRiloShapeSingleTransformFaceImpl::ZavRiloShapeSingleTransformFaceImpl(
    ZavGeoFactory* factory, const ZavListPtrZavBody& bodies, ZavSoftwareConfiguration* configuration,
    const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation, const ZavfynRevolPrismData& data)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration) {
  Start(faces, transformation, data);
}

ZavRiloShapeSingleTransformFaceImpl::ZavRiloShapeSingleTransformFaceImpl(
    ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies, ZavSoftwareConfiguration* configuration,
    ZavRiloInfra& infra, const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
    const ZavfynRevolPrismData& data)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration, infra) {
  Start(faces, transformation, data);
}

ZavRiloShapeSingleTransformFaceImpl::~ZavRiloShapeSingleTransformFaceImpl() = default;

void ZavRiloShapeSingleTransformFaceImpl::Start(const ZavListPtrZavFace& faces,
                                                const ZavMathTransformation& transformation,
                                                const ZavfynRevolPrismData& data) {
  _Context = std::make_unique<ZavfynTransformFaceContext2>(*GetInputBodyWithCheck(), this);
  SetInputFacesToModify(faces);
  SetMathTransformation(transformation, data);
}

void ZavRiloShapeSingleTransformFaceImpl::SetMathTransformation(const ZavMathTransformation& transformation,
                                                                const ZavfynRevolPrismData& data) {
  _Context->options.faceTransformation = transformation;
  MoveTraces::Move(transformation);
  if (GetInputFacesToModify().IsEmpty()) return;
  // The list of the main move is the first one, whatever was added to it since.
  FaceList* first = _Context->GetFaceLists().At(1);
  FaceList& list = first && first->kind == FaceList::Transformation
                       ? *first
                       : _Context->RecordFaces(GetInputFacesToModify(), FaceList::Transformation);
  list.transformation = transformation;
  list.revolPrism = data;
}

// --- The run ----------------------------------------------------------------------------------------------------

// The limits of an industry are lengths in millimetres: they mean nothing in a model of another scale. A pasted body
// remembers what it was made for.
void ZavRiloShapeSingleTransformFaceImpl::CheckIndustryOfPaste() {
  const ZavDeclarativeContext* context = GetDeclarativeContext();
  if (!context) return;
  if (context->IsCompatibleWith(GetFactory()) != 0) {
    GetPersistentCellInfra()->SetLastError("TopOpInInvalidTargetDesignRange_ERR_8428");
    ZAV_THROW(InternalOperator);
  }
  ZavBody* pasted = GetInputBodyWithCheck();
  if (!ZavDeclarativeContext::HasCopyPasteAttribut(pasted) &&
      context->AttachContextForCopy(pasted, GetSoftwareConfiguration()) < 0)
    ZAV_THROW(InternalOperator);
}

// A skin that takes the place of faces may have fillets and chamfers that nobody has declared.
void ZavRiloShapeSingleTransformFaceImpl::CreateOptionalDMAgents() {
  bool hasSkins = false;
  for (const FaceList& list : _Context->GetFaceLists()) hasSkins |= list.kind == FaceList::Skin;
  if (!hasSkins) return;
  SetOptionalDMAgent(ZavCreateFilletAdvancedRecognizer());
  SetOptionalDMAgent(ZavCreateChamferAdvancedRecognizer());
}

void ZavRiloShapeSingleTransformFaceImpl::TreatmentBeforeRemoveFeature() {
  const auto& options = _Context->options;
  if (options.pasteMode && !options.duplicateMode) CheckIndustryOfPaste();
  if (options.pasteMode && GetInputFacesToModify().IsEmpty()) {
    ZavListPtrZavFace faces;
    GetInputBodyWithCheck()->GetAllFaces(faces);
    _Context->RecordFaces(faces, FaceList::Transformation).transformation = options.faceTransformation;
    SetAllowRemoveRedoFeature(false);  // what is pasted comes with its features
  }
  if (!options.pasteMode) _Context->ExtendInputFaceListToInvariant(GetInputBodyWithCheck());
  if (options.CopyFaces()) {
    _Context->ExtendInputFaceListToRibbons(GetInputBodyWithCheck()->GetLiveBody());
    SetAllowRemoveRedoFeature(false);  // they are copied as they stand
  }
  RefuseMovesOfFeaturesAlone();
  if (!options.pasteMode && !options.CopyFaces()) LeaveSlantedFeaturesToFollow();
  if (options.hasToReplicate && !options.pasteMode && !options.CopyFaces()) RepeatMovesOnPatterns();
  if (options.duplicateMode && !options.pasteMode) WarnOfCopiedInstances();
  _Context->GetAllInputFacesList(_FacesToModify);
  FillInTheFacesToModifyWithCellManifoldData();
  if (GetLiveBodyHox() && (options.duplicateMode || _Context->HasRevolPrism() || _Context->HasScaling()))
    ThrowIfBelongsToOffsetGroup();
}

void ZavRiloShapeSingleTransformFaceImpl::GetSelectedCells(ZavListPtrZavCell& cells) const {
  ZavListPtrZavFace faces;
  _Context->GetAllInputFacesList(faces);
  cells.Append(faces);
  for (const auto& lists : {_Context->GetEdgeLists(), _Context->GetVertexLists()})
    for (const CellList& list : lists) cells.Append(list.cells);
}

// A fillet or a chamfer has no place of its own: it goes where its neighbours are. Only the round back of a wall can
// slide between parallel sides.
static bool HasNoPlaceOfItsOwn(const ZavFace* face, const ZavLiveBody& live) {
  ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
  ZavBoneFillet* fillet = feature ? feature->GetAsBoneFillet() : nullptr;
  if (ZavRiloFilletUtilities::IsBackOfWall(fillet)) return ZavRiloFilletUtilities::IsBackOfTaperedWall(fillet);
  return fillet || (feature && feature->IsATypeOf(ZavTypeId_BoneChamfer));
}

// Of the features in the list, those that no other moved face leads, be it over further ones.
static ZavListPtrZavFace NotLedBy(ZavListPtrZavFace leading, ZavListPtrZavFace features, const ZavLiveBody& live) {
  for (ZavListPtrZavFace known = leading; !features.IsEmpty() && !leading.IsEmpty(); known.Append(leading)) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(leading), live.GetBody(), around);
    leading.RemoveAll();
    for (ZavFace* face : around) {
      if (known.Contains(face) || !HasNoPlaceOfItsOwn(face, live)) continue;
      ZavListPtrZavFace pieces;  // also beyond a notch
      live.GetDeclarativeManifold(face)->GetFaces(pieces);
      for (ZavFace* piece : pieces)
        if (!known.Contains(piece)) leading.AppendIfAbsent(piece);
    }
    features.Remove(leading);
  }
  return features;
}

// Beside other faces that make the same move, fillets and chamfers just follow them.
void ZavRiloShapeSingleTransformFaceImpl::RefuseMovesOfFeaturesAlone() {
  const ZavLiveBody* live = GetInputBody()->GetLiveBody();
  if (!live) return;
  const auto isFeature = [&](const ZavFace* face) { return HasNoPlaceOfItsOwn(face, *live); };
  const auto refuse = [&](const ZavListPtrZavCell& cells) {
    GetPersistentCellInfra()->SetLastError("TopOpInNoContextualMoveLiveOpe_ERR_8414", cells);
    ZAV_THROW(InternalOperator);
  };
  // Their edges and corners go when they come off.
  for (const auto& cellLists : {_Context->GetEdgeLists(), _Context->GetVertexLists()})
    for (const CellList& list : cellLists) {
      ZavListPtrZavFace around;
      ZavRiloShapeUtilities::GetAdjacentFaces(list.cells, GetInputBody(), around);
      if (std::any_of(around.begin(), around.end(), isFeature)) refuse(list.cells);
    }
  std::vector<const FaceList*> lists;
  for (const FaceList& list : _Context->GetFaceLists()) lists.push_back(&list);
  for (const FaceList* list : lists) {
    if (list->kind == FaceList::Transformation ? list->transformation.IsIdentity() : lists.size() > 1) continue;
    if (list->faces.IsEmpty() || !std::all_of(list->faces.begin(), list->faces.end(), isFeature)) continue;
    if (std::any_of(lists.begin(), lists.end(), [&](const FaceList* other) {
          return other != list && other->kind == FaceList::Transformation &&
                 other->transformation.IsSameAs(list->transformation) &&
                 !std::all_of(other->faces.begin(), other->faces.end(), isFeature);
        }))
      continue;
    refuse(ZavListPtrZavCell(list->faces));
  }
  // Others would stay where they are.
  ZavListPtrZavFace features, leading;
  for (const FaceList* list : lists)
    if (list->kind != FaceList::Transformation || !list->transformation.IsIdentity())
      for (ZavFace* face : list->faces) (isFeature(face) ? features : leading).Append(face);
  const ZavListPtrZavFace left = NotLedBy(leading, features, *live);
  if (!left.IsEmpty()) refuse(ZavListPtrZavCell(left));
}

// How far a surface lies from where it was along a way that begins where it is nearest to a place.
static double OffAlong(const ZavSurface& surface, const ZavMathPoint& place, const ZavMathVector& way) {
  ZavSurParam at;
  if (!surface.GetParamOfPoint(place, at)) return 0;
  const ZavMathPoint there = surface.EvalPoint(at) + way;
  return surface.GetParamOfPoint(there, at) ? surface.EvalPoint(at).DistanceTo(there) : 0;
}

// Those that lead from moved faces to others which stay and slant or bend under the way follow both: the same move
// would part them from these, or take these along, as the rounded mouth of a hole that slides along a roof.
void ZavRiloShapeSingleTransformFaceImpl::LeaveSlantedFeaturesToFollow() {
  const ZavLiveBody* live = GetInputBody()->GetLiveBody();
  if (!live) return;
  for (FaceList& list : _Context->GetFaceLists()) {
    if (list.kind != FaceList::Transformation || !list.transformation.IsTranslation()) continue;
    const auto slants = [&](const ZavFace* side, const ZavFace* feature) {
      if (list.faces.Contains(side)) return false;
      constexpr double Slanted = 0.7;  // others stand across the way, and are met head-on
      const ZavMathVector& way = list.transformation.GetTranslation();
      const double off = OffAlong(*side->GetSurface(), feature->GetInnerPoint(), way);
      return off > ZavResolution && off < Slanted * way.Norm();
    };
    const auto follows = [&](const ZavFace* face) {
      const ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(face);
      if (!ZavRiloBoneUtilities::IsRibbon(feature)) return false;
      ZavListPtrZavCellManifold sides, others;
      ZavRiloBoneUtilities::GetSupports(feature, sides, others);
      sides.Append(others);
      return std::any_of(sides.begin(), sides.end(), [&](const ZavCellManifold* side) {
        ZavListPtrZavFace faces;
        side->GetFaces(faces);
        return std::any_of(faces.begin(), faces.end(), [&](const ZavFace* each) { return slants(each, face); });
      });
    };
    ZavListPtrZavFace following;
    for (ZavFace* face : list.faces)
      if (follows(face)) following.Append(face);
    if (following.Size() < list.faces.Size()) list.faces.Remove(following);
  }
}

void ZavRiloShapeSingleTransformFaceImpl::ComputePersistentFacesForRemoveFeature(ZavListPtrZavPersistentFace& faces) {
  ZavListPtrZavFace moving;
  _Context->GetAllInputFacesList(moving);
  // Moved edges and vertices lead the faces around them.
  for (const auto& lists : {_Context->GetEdgeLists(), _Context->GetVertexLists()})
    for (const CellList& list : lists)
      ZavRiloShapeUtilities::GetAdjacentFaces(list.cells, GetInputBodyWithCheck(), moving);
  AddFacesThatVanish(moving);
  moving.RemoveDuplicates();
  CreatePersistentFacesList(moving, faces);
  KeepDraftsOfMovedFaces();
  KeepMovedStamps(moving);
}

// Those faces of a skin that the body has itself: a face shall get the place of another one.
static ZavListPtrZavFace GetFacesOfBodyInSkin(const FaceList& list, const ZavBody& body) {
  ZavListPtrZavFace faces = list.skinFaces, shared;
  if (list.kind == FaceList::Skin && list.skin && faces.IsEmpty()) list.skin->GetAllFaces(faces);
  for (ZavFace* face : faces)
    if (body.Contains(face)) shared.Append(face);
  return shared;
}

// What lies between a face and the one whose place it gets vanishes, and so do the ribbons on it.
void ZavRiloShapeSingleTransformFaceImpl::AddFacesThatVanish(ZavListPtrZavFace& faces) const {
  const ZavBody& body = *GetInputBody();
  for (const FaceList& list : _Context->GetFaceLists())
    if (const ZavListPtrZavFace shared = GetFacesOfBodyInSkin(list, body); !shared.IsEmpty())
      ZavRiloShapeUtilities::GetPathFaceListThrowRibbons(list.faces, shared, body.GetLiveBody(), faces);
}

// On an open skin nothing says where a new face shall end, unless walls stand on its border meanwhile.
static bool NeedsBorderFaces(const FaceList& list, const ZavBody& body) {
  return !body.IsVolumic() && list.kind == FaceList::Skin &&
         ZavRiloShapeUtilities::IsFreeBorderFaces(list.faces, &body);
}

void ZavRiloShapeSingleTransformFaceImpl::ComputeNeedBorderFacesCreation() {
  const FaceList* open =
      _Context->GetFaceLists().Find([&](const FaceList& list) { return NeedsBorderFaces(list, *GetInputBody()); });
  SetNeedBorderFacesCreation(open, open ? open->skin : nullptr);
}

void ZavRiloShapeSingleTransformFaceImpl::ComputeAdditionalPFaceListForCreateBorderFaces(
    ZavListPtrZavPersistentFace& faces) {
  for (const FaceList& list : _Context->GetFaceLists())
    if (NeedsBorderFaces(list, *GetInputBody()))
      CreatePersistentFacesList(GetFacesOfBodyInSkin(list, *GetInputBody()), faces);
}

static ZavListPtrZavManifold GetDrafts(const ZavListPtrZavFace& faces, const ZavLiveBody& live) {
  ZavListPtrZavManifold drafts;
  for (const ZavFace* face : faces) {
    ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
    if (feature && feature->IsATypeOf(ZavTypeId_DraftManifold)) drafts.AppendIfAbsent(feature);
  }
  return drafts;
}

// Models from before all drafts stayed: only flat ones that are pulled one way and move without anything else.
static ZavListPtrZavManifold GetDraftsKeptBefore(const ZavListPtrZavFace& faces, const ZavLiveBody& live) {
  const ZavListPtrZavManifold drafts = GetDrafts(faces, live);
  ZavListPtrZavManifold kept;
  ZavListPtrZavFace drafted;
  for (ZavManifold* each : drafts) {
    const auto& draft = static_cast<const ZavDraftManifold&>(*each);
    const auto& first = static_cast<const ZavDraftManifold&>(*drafts[1]);
    if (!draft.GetPullingDirection().IsParallel(first.GetPullingDirection())) return {};
    ZavListPtrZavFace own;
    draft.GetFaces(own);
    if (own.Size() == 1 && own[1]->GetSurface()->IsPlane()) kept.Append(each);
    drafted.Append(own);
  }
  return faces.Difference(drafted).IsEmpty() ? kept : ZavListPtrZavManifold();
}

// A drafted face takes its draft along instead of losing and regaining it.
void ZavRiloShapeSingleTransformFaceImpl::KeepDraftsOfMovedFaces() {
  const ZavLiveBody* live = GetInputBody()->GetLiveBody();
  if (!live || !GetFYNProjectStatus(84) || GetFYNProjectLevel(84) == 0) return;
  const bool all = GetHoxLevel(GetSoftwareConfiguration(), "LSSingleTransformFace") >=
                   ZavHoxVersionLevel_RiloShape_NewNeutralDraftMove;
  ZavListPtrZavManifold drafts;
  for (const FaceList& list : _Context->GetFaceLists()) {
    if (list.kind != FaceList::Transformation || list.transformation.IsIdentity() || list.transformation.IsScaling())
      continue;
    drafts.AppendIfAbsent(all ? GetDrafts(list.faces, *live) : GetDraftsKeptBefore(list.faces, *live));
  }
  if (!drafts.IsEmpty()) AppendIgnoredManifoldsToRFSettings(drafts);
}

// One that moves as a whole does so as its faces do. Taken off, it would leave nothing to move.
void ZavRiloShapeSingleTransformFaceImpl::KeepMovedStamps(const ZavListPtrZavFace& moving) {
  const ZavLiveBody* live = GetInputBody()->GetLiveBody();
  if (!live || GetGlobalDRepModification()) return;
  ZavListPtrZavCellManifoldGroup stamps;
  live->GetCellManifoldGroups(ZavCellManifoldGroupLayerCatalog::GetCellManifoldAdvancedStampLayer(), nullptr, stamps);
  for (ZavCellManifoldGroup* stamp : stamps) {
    ZavListPtrZavFace own;
    stamp->GetFaces(own);
    if (own.Difference(moving).IsEmpty()) AppendIgnoredManifoldsToRFSettings({stamp});
  }
}

void ZavRiloShapeSingleTransformFaceImpl::GetLocalInputPersistentBodyList(ZavListPtrZavPersistentBody& bodies) const {
  ZavRiloShapeSingleModifyFaceImpl::GetLocalInputPersistentBodyList(bodies);
  if (_Context && _Context->options.fixedBody) bodies.AppendIfAbsent(_Context->options.fixedBody);
}

ZavBody* ZavRiloShapeSingleTransformFaceImpl::GetFixedBodyForRebuildLimitation() {
  return _Context->options.fixedBody ? _Context->options.fixedBody->GetBody() : nullptr;
}

void ZavRiloShapeSingleTransformFaceImpl::ComputeTransformedDomainList(ZavListPtrZavDomain& domains) const {
  if (!_Engine) return ZavHoxnull();
  ZavPersistentBody* result = GetResultBeforeRedoFeature();
  _Engine->ComputeTransformedDomainList(result && result->GetBody() ? result : GetResultPersistentBody(), domains);
}

static ZavListPtrZavDeclarativeManifold RibbonsOf(ZavRiloContextualFeatureFollower& follower) {
  ZavListPtrZavDeclarativeManifold ribbons;
  follower.GetAsBoneFollower()->GetDeclarativeManifoldsInInputBody(ribbons);
  return ribbons;
}

// A ribbon may get lost where there is no place for it, but not one that the caller wants to be changed.
void ZavRiloShapeSingleTransformFaceImpl::MarkRibbonsToChange() const {
  const ZavGlobalDRepModification* wishes = GetGlobalDRepModification();
  for (int i = 1; wishes && i <= wishes->Size(); ++i)
    for (auto* follower : GetRibbonFollowers())
      if (RibbonsOf(*follower).Contains(ZavCast<ZavDeclarativeManifold>(wishes->Get(i)->GetManifold())))
        follower->SetMarked(true);
}

// A plain face that went with the features around it stays behind.
void ZavRiloShapeSingleTransformFaceImpl::WarnOfFacesThatWent() const {
  const ZavLiveBody* live = GetInputBody()->GetLiveBody();
  const auto& options = _Context->options;
  ZavPersistentBody* bared = GetInputPersistentBodyAfterRemove();
  if (!live || !bared || (options.duplicateMode && !options.pasteMode)) return;
  ZavListPtrZavCell gone;
  for (ZavFace* face : GetInputFacesToModify()) {
    ZavListPtrZavFace now;
    ZavListPtrZavDeclarativeManifold resting;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({face}, GetInputPersistentBody(), bared, now);
    if (!now.IsEmpty() || ZavRiloPatternUtilities::AtLeastOneFaceBelongToPattern({face}, live)) continue;
    ZavRiloShapeUtilities::GetContManifolds({live->GetCellManifold(face)}, resting);
    if (resting.IsEmpty()) gone.Append(face);
  }
  if (!gone.IsEmpty()) GetLiveInfra().SetLastWarning("TopOpInWarningPatternRestrictionLiveOpe_WNG_8435", gone);
}

int ZavRiloShapeSingleTransformFaceImpl::RunFirstPassSpecificPart() {
  MarkRibbonsToChange();
  WarnOfFacesThatWent();
  if (_Context->options.cloningMode) SetCreationModeForJournal(true);
  _Context->SetInputWorkPersistentBody(GetInputPersistentBodyAfterRemove());
  _Context->SetInputPersistentBodyWithRibbons(GetInputPersistentBody());
  if (!_Engine) _Engine = std::make_unique<ZavfynTransformFaceEngine>(*_Context);
  return 0;
}

int ZavRiloShapeSingleTransformFaceImpl::RunAllPassZavRiloShapeOperator() {
  if (!_Engine) ZAV_THROW(InvalidInternalData);
  auto& options = _Context->options;
  options.runOptions = GetRunOptions();
  options.copiesArePattern = false;
  options.onlyOrderly = FollowsInPlace();  // else it would be slower than taking them off
  options.bevelsFollow = FollowsInPlace();
  _Context->SetInputWorkPersistentBody(GetBodyToEdit());
  _Context->UpdateRepeatedFaces();
  if (!options.duplicateMode || !options.pasteMode) {
    // A mirror image of a feature cannot be an instance of it, but a moved one may start a pattern.
    if (options.faceTransformation.IsMirroring())
      options.noDRepPattern = false;
    else if (!options.facesInPattern)
      options.noDRepPattern = true;
  }
  ZavPersistentBody* result = nullptr;
  const int status = _Engine->RunAllPassZavRiloShapeOperator(result);
  if (status && !_Engine->GetPersistentFacesForNextRemoveFeature().IsEmpty())
    SetPersistentFacesForNextRemoveFeature(_Engine->GetPersistentFacesForNextRemoveFeature());
  SetResultBeforeRedoFeature(result);
  return status;
}

static bool LiesOnOneSurface(const ZavBody& skin) {
  ZavListPtrZavFace faces;
  skin.GetAllFaces(faces);
  return std::all_of(faces.begin(), faces.end(),
                     [&](const ZavFace* face) { return face->GetSurface()->IsSameAs(faces[1]->GetSurface()); });
}

std::vector<EditWay> ZavRiloShapeSingleTransformFaceImpl::GetWays() const {
  std::vector<EditWay> ways = ZavRiloShapeSingleModifyFaceImpl::GetWays();
  // A skin that tells the material's side cuts the body as it is: nothing follows it.
  const auto cuts = [&](const FaceList& list) { return list.kind == FaceList::Skin && !list.journal; };
  if (_Context->options.trustMatterSideMode && _Context->GetFaceLists().Find(cuts))
    std::erase(ways, &EditWays::FollowInPlace);
  // Sides that lean beside moved edges turn about sharp corners, which are there once the features are off.
  if (_Context->GetEdgeLists().Size() || _Context->GetVertexLists().Size())
    std::ranges::stable_partition(ways, [](const EditWay way) { return way != &EditWays::FollowInPlace; });
  if (MayLeaveFeaturesInPlace()) ways.push_back(&EditWays::StayInPlace);
  return ways;
}

bool ZavRiloShapeSingleTransformFaceImpl::MayLeaveFeaturesInPlace() const {
  const auto& options = _Context->options;
  if (options.pasteMode || options.CopyFaces() || options.isoTopologicalBuildOnly || _Context->HasRevolPrism() ||
      GetGlobalDRepModification())
    return false;
  return !_Context->GetFaceLists().Find([&](const FaceList& list) {
    return list.kind == FaceList::Skin &&
           (!list.skin || !LiesOnOneSurface(*list.skin) || NeedsBorderFaces(list, *GetInputBody()));
  });
}

// Where a plain move or a skin leads is known beforehand; of all others, that they leave a sound solid.
Expectation ZavRiloShapeSingleTransformFaceImpl::GetExpectation() const {
  Expectation expected;
  const auto& options = _Context->options;
  expected.mayCut = options.pasteMode || options.CopyFaces() || _Context->HasRevolPrism();
  for (const FaceList& list : _Context->GetFaceLists())
    if (list.kind == FaceList::Transformation)
      expected.moves.push_back({list.faces, list.transformation});
    else if (list.skin)
      expected.replacements.push_back({list.faces, list.skin});
  const bool onlyFaces = !_Context->GetEdgeLists().Size() && !_Context->GetVertexLists().Size();
  expected.knowsAll = expected.replacements.empty() ? onlyFaces && MayLeaveFeaturesInPlace() && !_Context->HasScaling()
                                                    : expected.moves.empty();
  return expected;
}

// Faces beside moved edges and vertices lean or grow with them.
void ZavRiloShapeSingleTransformFaceImpl::GetSpecificPersistentFacesToModify(ZavListPtrZavPersistentFace& faces) {
  ZavListPtrZavFace beside;
  const ZavBody& body = *GetInputBody();
  const auto append = [&](ZavCell* cell) {
    ZavListPtrZavFace own;
    body.GetBnddFaces(ZavCast<ZavEdge>(cell), own);
    beside.AppendIfAbsent(own);
  };
  for (const CellList& list : _Context->GetEdgeLists())
    for (ZavCell* edge : list.cells) append(edge);
  for (const CellList& list : _Context->GetVertexLists())
    for (ZavCell* vertex : list.cells) {
      ZavListPtrZavEdge edges;
      body.GetEdgesAround(ZavCast<ZavVertex>(vertex), edges);
      for (ZavEdge* edge : edges) append(edge);
    }
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(beside, GetInputPersistentBody(), faces);
}

bool ZavRiloShapeSingleTransformFaceImpl::IsFullDomainMove(ZavMathTransformation& transformation) const {
  return _Engine && _Engine->IsFullDomainMove(transformation);
}

// What is moved already, but for its features, is better than the moved faces alone.
void ZavRiloShapeSingleTransformFaceImpl::RunOnlyMovingFacesForBestResult() {
  if (GetResultBeforeRedoFeature())
    return GetLiveContextWithCheck().SetBestResultPersistentBody(GetResultBeforeRedoFeature(), nullptr);
  if (!_Engine) {
    _Context->SetInputWorkPersistentBody(GetInputPersistentBody());
    _Context->SetInputPersistentBodyWithRibbons(GetInputPersistentBody());
    _Engine = std::make_unique<ZavfynTransformFaceEngine>(*_Context);
  }
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  ZavPersistentBody* moved = _Engine->RunOnlyMovingFacesForBestResult(&journal);
  if (!moved) return SetInterruptLevel(ZavRiloShapeInterruptLevel_NoBestResult);
  SetPersistentBodyResultAndLastJournalResult(moved, &journal, true);
  GetLiveContextWithCheck().SetBestResultPersistentBody(moved, &journal);
  SetInterruptLevel(ZavRiloShapeInterruptLevel_AllMovingFaces);
}

void ZavRiloShapeSingleTransformFaceImpl::CheckAfterRedoFeature() {
  ZavListPtrZavFace lost;
  for (auto* follower : GetRibbonFollowers())
    if (follower->IsMarked() && !follower->GetRedoStatus())
      for (const ZavDeclarativeManifold* ribbon : RibbonsOf(*follower)) ribbon->GetFaces(lost);
  if (!lost.IsEmpty()) {
    GetPersistentCellInfra()->SetLastError("TopOpInDirectFeatureEditingLimitation_ERR_8814", ZavListPtrZavCell(lost));
    ZAV_THROW(InternalOperator);
  }
  if (!_Context->options.isoTopologicalBuildOnly) return;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  GetPersistentCellInfra()->FillHoxJournal(GetResultBeforeRedoFeature(), &journal, GetInputPersistentBodies());
  for (const ZavHoxJournalItem* item = journal.Next(nullptr); item; item = journal.Next(item))
    if (item->GetType() != ZavJournal_Modification || item->GetFirstObjs().Size() != 1 ||
        item->GetLastObjs().Size() != 1)
      ZAV_THROW(InvalidInternalData);
}

// The input of a copied domain is still there: what the journal calls its new form is a copy.
void ZavRiloShapeSingleTransformFaceImpl::ActiveJournalForLastResult() {
  ZavRiloShapeSingleModifyFaceImpl::ActiveJournalForLastResult();
  const auto& options = _Context->options;
  if (!options.cloningMode || !GetCreationModeForJournal()) return;
  ZavMathTransformation move;
  if (options.pasteMode ? !options.fixedBody : IsFullDomainMove(move)) NameResultsAsCopies();
}

std::unique_ptr<ZavRiloShapeOperator> ZavRiloShapeSingleTransformFaceImpl::ComputeBrotherOperator(
    const ZavListPtrZavCell& cells, std::unique_ptr<ZavHoxJournalList>& journal) {
  ZavListPtrZavFace faces;
  for (ZavFace* face : GetInputFacesToModify())
    if (cells.Contains(face)) faces.Append(face);
  if (faces.IsEmpty()) return nullptr;
  ZavPersistentBody* extract = GetPersistentCellInfra()->CreateExtractPersistentBody(GetInputPersistentBody(), cells);
  journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), journal.get());
  return ZavCreateRiloShapeSingleTransformFaceOpe(GetFactory(), &data, extract, faces,
                                                  _Context->options.faceTransformation, &GetLiveInfra());
}

void ZavRiloShapeSingleTransformFaceImpl::GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas) {
  for (const FaceList& list : _Context->GetFaceLists()) areas.push_back(ZavListPtrZavCell(list.faces));
}
