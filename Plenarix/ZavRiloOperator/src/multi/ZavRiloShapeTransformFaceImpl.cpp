/*
 * Moves, copies or pastes faces of a body, or gives them new skins, through one mover for all
 * domains or one operator per domain. The change asked for the creation faces is kept apart in
 * _Options, _RevolPrism and _SkinOfFirstFaces, while changes of other faces go into _Moves. Just
 * before the run the former becomes the first entry of _Moves, and the later steps rely on that
 * place. Paste mode takes another path: it has no such entry, and the fixed body and
 * transformation go to the sons directly. CreateSingleOperators makes the sons, and HandOverMoves
 * then gives them their share.
 */
#include "ZavRiloShapeTransformFaceImpl.h"

#include <algorithm>

#include "MoveTraces.h"
#include "TraceNumbers.h"
#include "ZavCX_AuthorizedAnomaliesForHoxOperator.h"
#include "ZavError.h"
#include "ZavGivenValues.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSelectFacesThroughOperator.h"
#include "ZavRiloShapeSingleTransformFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavRiloShapeVariationalTransformCellOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynInputs.h"
#include "ZavfynTrace.h"

ZavRiloShapeTransformFaceImpl::ZavRiloShapeTransformFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                                             ZavSoftwareConfiguration* configuration,
                                                             const ZavListPtrZavFace& faces,
                                                             const ZavMathTransformation& transformation,
                                                             ZavRiloShapeRevolPrismMode mode)
    : ZavRiloShapeModifyFaceImpl(factory, bodies, configuration) {
  Start(faces, transformation, mode);
}

ZavRiloShapeTransformFaceImpl::ZavRiloShapeTransformFaceImpl(ZavGeoFactory* factory, const Bodies& bodies,
                                                             ZavSoftwareConfiguration* configuration,
                                                             ZavRiloInfra& infra, const ZavListPtrZavFace& faces,
                                                             const ZavMathTransformation& transformation,
                                                             ZavRiloShapeRevolPrismMode mode)
    : ZavRiloShapeModifyFaceImpl(factory, bodies, configuration, infra) {
  Start(faces, transformation, mode);
}

void ZavRiloShapeTransformFaceImpl::Start(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
                                          ZavRiloShapeRevolPrismMode mode) {
  // The transformation waits in the options and enters _Moves just before the run, so it can still
  // be replaced until then.
  _Options.faceTransformation = transformation;
  MoveTraces::Move(transformation);
  _RevolPrism.mode = mode;
  FYNTraceLevelN(TraceNumbers::TransformFace, 3, "RevolPrismMode");
  SetInputFacesToModify(faces);
}

void ZavRiloShapeTransformFaceImpl::Move::Carry(ZavCarried& way) {
  way.Edited(faces);
  way.Move(transformation);
  // The filling has geometry of its own and has to follow the same way as the faces, or the two
  // would no longer fit.
  filling = filling.MovedBy(way.GetWay());
  way.Tool(upTo);
  way.Skin(skin);
}

void ZavRiloShapeTransformFaceImpl::AppendOtherTransformation(const ZavListPtrZavFace& faces,
                                                              const ZavMathTransformation& transformation) {
  // The order of the faces doesn't matter. After creation with A and B, a call with B and A
  // replaces the first change, while a call with A alone is a separate move.
  if (!faces.IsSameSet(GetInputFacesToModify())) return _Moves.Give({faces, transformation});
  // An earlier entry for these faces has to go, because their change is kept outside _Moves until
  // the run.
  _Moves.Forget(ZavListPtrZavCell(faces));
  _Options.faceTransformation = transformation, _SkinOfFirstFaces = nullptr;
}

void ZavRiloShapeTransformFaceImpl::SetUpToBody(const ZavMathTransformation& transformation, ZavBody* body) {
  // This is tested first, so that a refused body leaves the former change as it was.
  if (body && !_RevolPrism.AllowsUpToBody()) ZAV_THROW(InternalOperator);
  _SkinOfFirstFaces = nullptr;  // the newest change counts
  _Options.faceTransformation = transformation;
  MoveTraces::Move(transformation);
  // Null takes the limit away while the new transformation stays.
  SetUpToPersistentBody(body ? AppendInputBodyInPersistentCellInfra(body) : nullptr);
  if (body && !GetUpToPersistentBody()) ZAV_THROW(InvalidInternalData);
  SetFullyDefinedForInputAndOutputObjects(false);
}

void ZavRiloShapeTransformFaceImpl::AppendSkinResult(const ZavListPtrZavFace& faces, ZavBody* skin) {
  if (!skin) ZAV_THROW(InvalidInputData);
  // The entry has a skin and no transformation to apply; HandOverMoves looks at the skin first.
  if (!faces.IsSameSet(GetInputFacesToModify())) return _Moves.Give({faces, {}, {}, nullptr, skin});
  _Moves.Forget(ZavListPtrZavCell(faces));
  _SkinOfFirstFaces = skin;
}

// A body goes onto the fixed one as a whole, however many domains it has.
void ZavRiloShapeTransformFaceImpl::SetFixedBodyForPasteMode(ZavBody* body) {
  // Paste mode stays on even with a null body, which just takes the fixed body away.
  _Options.pasteMode = true;
  if (_FixedInput > 0) ReplaceInputPersistentBody(_FixedInput, GetInputPersistentBody());  // the former one is none now
  _FixedInput = 0;
  SetNoSplitInDomains();
  if (body) {
    if (!AppendInputBodyInPersistentCellInfra(body)) ZAV_THROW(InvalidInputData);  // onto itself
    // The body was just appended, so the size is its place, counted from 1, and 0 can stand for
    // none. With one input before it, the fixed body has place 2.
    _FixedInput = GetInputPersistentBodies().Size();
  }
  SetFullyDefinedForInputAndOutputObjects(false);
  FYNTraceLevelN(TraceNumbers::TransformFace, 3,
                 "Paste Mode : Fixed Body " + (body ? std::to_string(body->GetTag()) : std::string("NULL")));
}

ZavBody* ZavRiloShapeTransformFaceImpl::GetFixedBody() const {
  return GetFixedPersistentBody() ? GetGivenBody(GetFixedPersistentBody()->GetBody()) : nullptr;
}

void ZavRiloShapeTransformFaceImpl::SetCloningMode(bool cloning) {
  _Options.cloningMode = cloning;
  MoveTraces::Cloning(cloning);
}

bool ZavRiloShapeTransformFaceImpl::OnlyReads(const ZavBody* input) const {
  // Cloning leaves the inputs as they are, so each of them counts as read only.
  return _Options.cloningMode || ZavRiloShapeModifyFaceImpl::OnlyReads(input);
}

void ZavRiloShapeTransformFaceImpl::CheckGivenValues() {
  ZavRiloShapeModifyFaceImpl::CheckGivenValues();
  constexpr int MostCopies = 10000;
  const Options& options = _Options;
  // Exactly 10000 copies pass and 10001 are refused. The number counts in duplicate mode alone.
  if (options.duplicateMode && options.nbInstances > MostCopies)
    ZavRefuseInput("There are more copies than any body holds.", ZavListPtrZavCell(GetInputFacesToModify()));
  ZavListPtrZavCell selected;
  GetSelectedCells(selected);
  // Pasting moves the body as a whole and therefore needs no selected faces.
  if (selected.IsEmpty() && GetInputFacesToModify().IsEmpty() && !options.pasteMode)
    ZavRefuseInput("There is no face to move.", {});
  if (HasWumMirror() && !options.duplicateMode && !options.pasteMode) RefuseToLeaveMirrors();
}

// What stands on both sides of a plane of symmetry can go along it only. Whole bodies go anywhere.
void ZavRiloShapeTransformFaceImpl::RefuseToLeaveMirrors() {
  const ZavListPtrZavFace& moved = GetInputFacesToModify();
  const ZavMathTransformation& way = _Options.faceTransformation;
  ZavMathTransformation back;
  ZavListPtrZavFace all;
  GetInputBodyWithCheck()->GetAllFaces(all);
  // With no face left behind, the whole body moves and no symmetry within it can be torn. The
  // check also ends here when the transformation has no inverse.
  if (all.Difference(moved).IsEmpty() || way.GetInverse(back) != S_OK) return;
  for (const ZavMathPlane* plane : GetWumBaseServices()->GetMirrorPlanes()) {
    const ZavRiloShapeHyperNavigator navigator(GetMirrorUtil(), *plane);
    // This is the identity when moving and mirroring give the same result in either order. For the
    // mirror plane x = 0, a move by 3 along y gives the identity, while a move by 3 along x leaves
    // a shift of -6 along x.
    const ZavMathTransformation mirror(*plane), apart = back * mirror * way * mirror;
    const auto leaves = [&](ZavFace* face) {
      ZavListPtrZavFace images;
      // A face counts if its mirror image moves too and its surface ends up elsewhere. Surfaces
      // are compared, not transformations, because a plane that slides within itself stays
      // symmetric.
      return navigator.ReplicateCells(ZavListPtrZavFace{face}, images) && !images.Intersection(moved).IsEmpty() &&
             !face->GetSurface()->IsSameAs(face->GetSurface(), apart);
    };
    if (std::any_of(moved.begin(), moved.end(), leaves))
      ZavRefuseInput("The faces stand on both sides of a plane of symmetry and would leave it.",
                     ZavListPtrZavCell(moved));
  }
}

// The faces given at creation come first, with what was asked for them last.
void ZavRiloShapeTransformFaceImpl::JustBeforeRunPersistentOperator() {
  ZavRiloShapeModifyFaceImpl::JustBeforeRunPersistentOperator();
  if (_Options.pasteMode) return;
  // CreateTheAllDomainsOperatorSpecificPart takes entry 1 as the main move, so this one has to
  // stand in front of those given later.
  _Moves.GiveFirst(
      {GetInputFacesToModify(), _Options.faceTransformation, _RevolPrism, GetUpToPersistentBody(), _SkinOfFirstFaces});
}

void ZavRiloShapeTransformFaceImpl::GetSelectedCells(ZavListPtrZavCell& cells) const {
  // The creation faces are added on their own because _Moves may not hold them yet, for instance
  // while the given values are checked.
  cells.Append(GetInputFacesToModify());
  for (const Move& move : _Moves.GetGiven()) cells.AppendIfAbsent(ZavListPtrZavCell(move.faces));
}

// A drilled hole takes its tip along when it moves aside. Along its axis there is nothing to move but the tip itself.
ZavListPtrZavCell ZavRiloShapeTransformFaceImpl::GetWholeCells(const ZavListPtrZavCell& cells) const {
  ZavListPtrZavCell whole = ZavRiloShapeModifyFaceImpl::GetWholeCells(cells);
  for (const Move& move : _Moves.GetGiven()) {
    // Drawn-out faces and new skins take no tip along, and a move that shares no face with the
    // given cells has no say here.
    if (move.filling.IsOn() || move.skin || cells.Intersection(ZavListPtrZavCell(move.faces)).IsEmpty()) continue;
    ZavListPtrZavFace aside;
    // A surface that the move maps onto itself isn't going aside. For a hole along z, a move by 5
    // along x changes the cylinder and takes the tip along, while a move by 5 along z does not.
    for (ZavCell* cell : whole)
      if (ZavFace* face = cell->GetAsFace())
        if (!face->GetSurface()->IsSameAs(face->GetSurface(), move.transformation)) aside.Append(face);
    // The ends join the list before the next move is looked at, so a later move sees them as well.
    whole.AppendIfAbsent(ZavListPtrZavCell(ZavRoundEndsOf(GetInputBodyWithCheck(), aside, true)));
  }
  return whole;
}

void ZavRiloShapeTransformFaceImpl::CheckOnlyOneInstanceIsTouched(bool* touchesPattern) {
  // In duplicate mode touchesPattern keeps the value the caller gave it.
  if (!_Options.duplicateMode) ZavRiloShapeModifyFaceImpl::CheckOnlyOneInstanceIsTouched(touchesPattern);
}

void ZavRiloShapeTransformFaceImpl::JustAfterRunPersistentOperator() {
  if (_Options.cloningMode) NameResultsAsCopies();
  ZavRiloShapeModifyFaceImpl::JustAfterRunPersistentOperator();
}

// A preview may show what would not pass as a result: copies that run into each other, solids that are still open.
void ZavRiloShapeTransformFaceImpl::GetParametersForDynFilteringOfAnomalies(
    ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) {
  ZavRiloShapeModifyFaceImpl::GetParametersForDynFilteringOfAnomalies(anomalies);
  // Faces drawn out to one side can leave a solid open in a preview although a volume is required
  // in the end.
  const bool opensSolid = _RevolPrism.IsOn() && !_RevolPrism.bothSides && _RevolPrism.requireVolumicResult;
  if (!anomalies || (!_Options.duplicateMode && !opensSolid)) return;
  anomalies->AllowPreviewAnomalies();
}

void ZavRiloShapeTransformFaceImpl::GetFurtherSourcesOfResult(Bodies& sources) const {
  if (GetFixedPersistentBody()) sources.AppendIfAbsent(GetFixedPersistentBody());
}

// Copies and what faces are drawn out to leave the sides themselves where they are.
bool ZavRiloShapeTransformFaceImpl::TakesWallsAlong() const {
  const Options& options = _Options;
  return !options.pasteMode && !options.duplicateMode && !options.cloningMode && !_RevolPrism.IsOn();
}

// What was pasted onto the fixed body goes on with it, in its place.
void ZavRiloShapeTransformFaceImpl::ReportFurtherBodies(ZavHoxJournalList& bodies) const {
  if (GetFixedBody() && GetResultPersistentBody())
    bodies.ReportModification(GetFixedBody(), GetResultPersistentBody()->GetBody());
}

// Copies are instances already. One after the other, the sides of a wall would meet on the way.
bool ZavRiloShapeTransformFaceImpl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  // This comes before the other cases, so a navigator that forbids it replicates nothing in
  // duplicate mode.
  if (_Options.duplicateMode && navigator.ForbidReplicateForDuplication()) return false;
  if (!navigator.IsOffsetNavigator()) return ZavRiloShapeModifyFaceImpl::ReplicateParam(navigator, i);
  ZavListPtrZavFace images;
  if (_Moves[i].skin || !navigator.ReplicateCells(_Moves[i].faces, images)) return false;
  // The images join the same entry instead of forming one of their own, so both sides of the wall
  // go in one step. A new skin has no such counterpart and is turned down above.
  return _Moves.Extend(i, ZavListPtrZavCell(images));
}

// --- One mover for all domains ----------------------------------------------------------------------------------

// Copies, scalings and new skins are no moves of cells.
std::unique_ptr<ZavRiloShapeOperator> ZavRiloShapeTransformFaceImpl::CreateTheAllDomainsOperatorSpecificPart(
    const ZavTopData& data) {
  // The common mover takes its first faces and transformation without a limiting body, so a limit
  // on entry 1 rules it out. Further entries can bring one along. The size is tested before entry
  // 1 is read.
  if (_Options.pasteMode || _Options.duplicateMode || _Moves.Size() == 0 || _Moves[1].upTo) return nullptr;
  // A single unsuitable entry is enough to give up the common mover for all of them.
  for (int i = 1; i <= _Moves.Size(); ++i)
    if (_Moves[i].skin || _Moves[i].faces.IsEmpty() || _Moves[i].transformation.IsScaling()) return nullptr;
  const Move& main = _Moves[1];
  auto mover =
      ZavCreateRiloShapeVariationalTransformCellOpe(GetFactory(), &data, GetInputPersistentBody(),
                                                    ZavListPtrZavCell(main.faces), main.transformation, GetLiveInfra());
  // The first filling has to be set separately, while the further moves take theirs as an
  // argument. The loop therefore starts with entry 2.
  mover->SetRevolPrismData(main.filling);
  for (int i = 2; i <= _Moves.Size(); ++i)
    mover->AppendOtherTransformation(_Moves[i].faces, _Moves[i].transformation, _Moves[i].filling, _Moves[i].upTo);
  return mover;
}

// --- One mover for each domain ----------------------------------------------------------------------------------

ZavListPtrZavFace ZavRiloShapeTransformFaceImpl::GetLocalFaces(ZavPersistentBody* part,
                                                               const ZavListPtrZavFace& faces) const {
  ZavListPtrZavFace local;
  GetLocalListOfFacesToModify(part, local, &faces);
  return local;
}

std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> ZavRiloShapeTransformFaceImpl::CreateSon(ZavPersistentBody* part) {
  const Options& options = _Options;
  const ZavTopData data = CreateTopDataForSon();
  // The son starts with no faces, as HandOverMoves supplies them later. For pasting there are no
  // moves to supply, so the fixed body and the transformation go in at once.
  if (!options.pasteMode)
    return ZavCreateRiloShapeSingleTransformFaceOpe(GetFactory(), &data, part, ZavListPtrZavFace(),
                                                    ZavMathTransformation(), &GetLiveInfra(), _RevolPrism);
  return ZavCreateRiloShapeSingleTransformFaceOpe(GetFactory(), &data, part, GetFixedPersistentBody(),
                                                  options.faceTransformation, &GetLiveInfra(), options.pasteType);
}

void ZavRiloShapeTransformFaceImpl::CreateSingleOperators() {
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    // Pasting concerns each part, even though there are no moves to search for its faces.
    bool any = _Options.pasteMode;
    for (int k = 1; k <= _Moves.Size(); ++k)
      any |= !GetLocalFaces(GetSingleInputPBodyWithoutLiveCheck(i), _Moves[k].faces).IsEmpty();
    if (!any) {
      // A part without moved faces still gets an entry, with a null operator, so that operators
      // and parts keep the same index. GetSon relies on this.
      AppendInteface(nullptr, GetSingleInputPBodyWithoutLiveCheck(i));
      continue;
    }
    // The part is asked for with the live check once it is certain to be worked on; the search
    // above does without it.
    ZavPersistentBody* part = GetSingleInputPBodyWithLiveCheck(i);
    auto son = CreateSon(part);
    if (son && IsFromNonManifoldLump(i)) son->SetFromNonManifoldLump(true);
    if (son) son->SetHasToReplicate();
    TransfertDataToSonOperator(son.get());
    // The son is given away here, so whatever it needs must be set before.
    AppendInteface(std::move(son), part);
  }
  // The moves are handed over by index, so the list of operators has to be complete first.
  HandOverMoves();
}

ZavRiloShapeSingleTransformFaceOpe* ZavRiloShapeTransformFaceImpl::GetSon(int i) const {
  ZavRiloShapeOperator* op = GetSingleOperator(i);
  // Null means that the part has no operator, and callers have to test for it.
  return op ? op->CastToSingleTransformFaceOpe() : nullptr;
}

void ZavRiloShapeTransformFaceImpl::HandOverMoves() {
  const Options& options = _Options;
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    ZavRiloShapeSingleTransformFaceOpe* son = GetSon(i);
    if (!son) continue;
    // The reference leads into the son's own context, so the assignment below changes the son
    // directly.
    ZavfynTransformFaceContext::SharedOptions& shared = son->GetImpl()->GetTransformContext().options;
    shared = options;
    // The fixed body is set after the options are copied, as the copy would overwrite it.
    if (options.pasteMode) shared.fixedBody = GetFixedPersistentBody();
    son->SetMathTransformation(options.faceTransformation);
    for (int k = 1; k <= _Moves.Size(); ++k) {
      const Move& move = _Moves[k];
      // Each son gets the faces that lie in its own part. A move of faces A in part 1 and B in
      // part 2 reaches the first son with A and the second with B.
      const ZavListPtrZavFace faces = GetLocalFaces(GetSingleInputPBodyWithoutLiveCheck(i), move.faces);
      if (faces.IsEmpty()) continue;
      // A skin takes precedence: the transformation, filling and limit of such an entry are not
      // passed on.
      if (move.skin)
        son->AppendSkinResult(faces, move.skin);
      else
        son->AppendOtherTransformation(faces, move.transformation, move.filling, move.upTo);
    }
  }
}

void ZavRiloShapeTransformFaceImpl::ComputeTransformedDomainList(ZavListPtrZavDomain& domains) const {
  // Parts without an operator add nothing to the list.
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i)
    if (const auto* son = GetSon(i)) son->ComputeTransformedDomainList(domains);
}

ZavRiloShapeDRepPatternLevel ZavRiloShapeTransformFaceImpl::GetDRepPatternLevel() const {
  ZavRiloShapeDRepPatternLevel level = ZavRiloShapeDRepPatternLevel_Unknown;
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    if (!GetSon(i)) continue;
    const ZavRiloShapeDRepPatternLevel own = GetSon(i)->GetSingleDRepPatternLevel();
    // A son that reports Possible while the level is still below that counts as Partial for the
    // whole body. From the starting level, one such son thus gives Partial. In other cases the
    // higher level wins, and Unknown is the answer when no part has an operator.
    const bool first = own == ZavRiloShapeDRepPatternLevel_Possible && level < ZavRiloShapeDRepPatternLevel_Possible;
    level = first ? ZavRiloShapeDRepPatternLevel_Partial : std::max(level, own);
  }
  return level;
}
