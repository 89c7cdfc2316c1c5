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

using FaceList = ZavfynTransformFaceInputFaceList;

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
  _Context = GetInputBody() ? std::make_unique<ZavfynTransformFaceContext>(*GetInputBody(), this)
                            : std::make_unique<ZavfynTransformFaceContext>(*this);
  _Context->options.faceTransformation = transformation;
  MoveTraces::Move(transformation);
  _RevolPrism.mode = mode;
  FYNTraceLevelN(TraceNumbers::TransformFace, 3, "RevolPrismMode");
  SetInputFacesToModify(faces);
}

void ZavRiloShapeTransformFaceImpl::AppendOtherTransformation(const ZavListPtrZavFace& faces,
                                                              const ZavMathTransformation& transformation) {
  if (faces.IsSameSet(GetInputFacesToModify())) _Context->options.faceTransformation = transformation;
  _Context->RecordFaces(faces, FaceList::Transformation).transformation = transformation;
}

void ZavRiloShapeTransformFaceImpl::SetUpToBody(const ZavMathTransformation& transformation, ZavBody* body) {
  if (body && !_RevolPrism.AllowsUpToBody()) ZAV_THROW(InternalOperator);
  if (_Context->HasSkinFor(GetInputFacesToModify()))  // the newest change counts
    _Context->RecordFaces(GetInputFacesToModify(), FaceList::Transformation);
  _Context->options.faceTransformation = transformation;
  MoveTraces::Move(transformation);
  SetUpToPersistentBody(body ? AppendInputBodyInPersistentCellInfra(body) : nullptr);
  if (body && !GetUpToPersistentBody()) ZAV_THROW(InvalidInternalData);
  SetFullyDefinedForInputAndOutputObjects(false);
}

void ZavRiloShapeTransformFaceImpl::AppendSkinResult(const ZavListPtrZavFace& faces, ZavBody* skin) {
  if (!skin) ZAV_THROW(InvalidInputData);
  _Context->RecordFaces(faces, FaceList::Skin).skin = skin;
}

// A body goes onto the fixed one as a whole, however many domains it has.
void ZavRiloShapeTransformFaceImpl::SetFixedBodyForPasteMode(ZavBody* body) {
  _Context->options.pasteMode = true;
  if (_FixedInput > 0) ReplaceInputPersistentBody(_FixedInput, GetInputPersistentBody());  // the former one is none now
  _FixedInput = 0;
  SetNoSplitInDomains();
  if (body) {
    if (!AppendInputBodyInPersistentCellInfra(body)) ZAV_THROW(InvalidInputData);  // onto itself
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
  _Context->options.cloningMode = cloning;
  MoveTraces::Cloning(cloning);
}

bool ZavRiloShapeTransformFaceImpl::OnlyReads(const ZavBody* input) const {
  return _Context->options.cloningMode || ZavRiloShapeModifyFaceImpl::OnlyReads(input);
}

void ZavRiloShapeTransformFaceImpl::CheckGivenValues() {
  ZavRiloShapeModifyFaceImpl::CheckGivenValues();
  constexpr int MostCopies = 10000;
  const auto& options = _Context->options;
  if (options.duplicateMode && options.nbInstances > MostCopies)
    ZavRefuseInput("There are more copies than any body holds.", ZavListPtrZavCell(GetInputFacesToModify()));
  ZavListPtrZavCell selected;
  GetSelectedCells(selected);
  if (selected.IsEmpty() && GetInputFacesToModify().IsEmpty() && !options.pasteMode)
    ZavRefuseInput("There is no face to move.", {});
  if (HasWumMirror() && !options.duplicateMode && !options.pasteMode) RefuseToLeaveMirrors();
}

// What stands on both sides of a plane of symmetry can go along it only. Whole bodies go anywhere.
void ZavRiloShapeTransformFaceImpl::RefuseToLeaveMirrors() {
  const ZavListPtrZavFace& moved = GetInputFacesToModify();
  const ZavMathTransformation& way = _Context->options.faceTransformation;
  ZavMathTransformation back;
  ZavListPtrZavFace all;
  GetInputBodyWithCheck()->GetAllFaces(all);
  if (all.Difference(moved).IsEmpty() || way.GetInverse(back) != S_OK) return;
  for (const ZavMathPlane* plane : GetWumBaseServices()->GetMirrorPlanes()) {
    const ZavRiloShapeHyperNavigator navigator(GetMirrorUtil(), *plane);
    const ZavMathTransformation mirror(*plane), apart = back * mirror * way * mirror;
    const auto leaves = [&](ZavFace* face) {
      ZavListPtrZavFace images;
      return navigator.ReplicateCells(ZavListPtrZavFace{face}, images) && !images.Intersection(moved).IsEmpty() &&
             !face->GetSurface()->IsSameAs(face->GetSurface(), apart);
    };
    if (std::any_of(moved.begin(), moved.end(), leaves))
      ZavRefuseInput("The faces stand on both sides of a plane of symmetry and would leave it.",
                     ZavListPtrZavCell(moved));
  }
}

// The main move is one list among the others; a further run takes its new value.
void ZavRiloShapeTransformFaceImpl::JustBeforeRunPersistentOperator() {
  ZavRiloShapeModifyFaceImpl::JustBeforeRunPersistentOperator();
  if (_Context->options.pasteMode || _Context->HasSkinFor(GetInputFacesToModify())) return;
  FaceList& main = _Context->RecordFaces(GetInputFacesToModify(), FaceList::Transformation);
  main.transformation = _Context->options.faceTransformation;
  main.revolPrism = _RevolPrism;
  main.upToBody = GetUpToPersistentBody();
  for (const FaceList& list : _Context->GetFaceLists())  // what some of the faces got later
    if (&list != &main && !list.repeats) main.faces.Remove(list.given);
  // Faces of other bodies go the same way.
  const ZavListPtrZavFace others = GetFacesToModify().Difference(GetInputFacesToModify());
  if (GetNumberOfRun() == 1 && !others.IsEmpty()) _Context->RepeatFaces(others, main, ZavMathTransformation());
}

// Forms that are edited as a whole go along.
void ZavRiloShapeTransformFaceImpl::FillSpecificInputDataWithCellManifoldData() {
  if (_Context->options.pasteMode || _Context->HasSkinFor(GetInputFacesToModify())) return;
  FaceList& main = _Context->RecordFaces(GetInputFacesToModify(), FaceList::Transformation);
  main.faces.AppendIfAbsent(ZavFurtherFacesOfForms(GetSoftwareConfiguration(), GetInputBodyWithCheck(), main.given));
}

void ZavRiloShapeTransformFaceImpl::GetSelectedCells(ZavListPtrZavCell& cells) const {
  ZavListPtrZavFace faces;
  _Context->GetAllInputFacesList(faces);
  cells.Append(faces);
}

void ZavRiloShapeTransformFaceImpl::CheckOnlyOneInstanceIsTouched(bool* touchesPattern) {
  if (_Context->options.duplicateMode) return;
  bool touches = false;
  ZavRiloShapeModifyFaceImpl::CheckOnlyOneInstanceIsTouched(&touches);
  if (touchesPattern) *touchesPattern = touches;
  if (!touches || !GetUpToPersistentBody()) return;
  GetPersistentCellInfra()->SetLastError("TopOpInDirectEditPatternInstancesLimitation_ERR_8417");
  ZAV_THROW(InternalOperator);
}

void ZavRiloShapeTransformFaceImpl::JustAfterRunPersistentOperator() {
  if (_Context->options.cloningMode) NameResultsAsCopies();
  ZavRiloShapeModifyFaceImpl::JustAfterRunPersistentOperator();
}

// A preview may show what would not pass as a result: copies that run into each other, solids that are still open.
void ZavRiloShapeTransformFaceImpl::GetParametersForDynFilteringOfAnomalies(
    ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) {
  ZavRiloShapeModifyFaceImpl::GetParametersForDynFilteringOfAnomalies(anomalies);
  const bool opensSolid = _RevolPrism.IsOn() && !_RevolPrism.bothSides && _RevolPrism.requireVolumicResult;
  if (!anomalies || (!_Context->options.duplicateMode && !opensSolid)) return;
  anomalies->AllowPreviewAnomalies();
}

void ZavRiloShapeTransformFaceImpl::GetFurtherSourcesOfResult(Bodies& sources) const {
  if (GetFixedPersistentBody()) sources.AppendIfAbsent(GetFixedPersistentBody());
}

// Copies and what faces are drawn out to leave the sides themselves where they are.
bool ZavRiloShapeTransformFaceImpl::TakesWallsAlong() const {
  const auto& options = _Context->options;
  return !options.pasteMode && !options.duplicateMode && !options.cloningMode && !_RevolPrism.IsOn();
}

// What was pasted onto the fixed body goes on with it, in its place.
void ZavRiloShapeTransformFaceImpl::ReportFurtherBodies(ZavHoxJournalList& bodies) const {
  if (GetFixedBody() && GetResultPersistentBody())
    bodies.ReportModification(GetFixedBody(), GetResultPersistentBody()->GetBody());
}

// Later runs take the newest value of the move along.
bool ZavRiloShapeTransformFaceImpl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  if (_Context->options.duplicateMode && navigator.ForbidReplicateForDuplication()) return false;
  FaceList* list = _Context->GetFaceLists().At(i);
  const bool hasSkin = list && list->kind == FaceList::Skin && !navigator.IsOffsetNavigator();
  if (!list || (list->kind != FaceList::Transformation && !hasSkin) || list->faces.IsEmpty()) return false;
  ZavListPtrZavFace moved, images;
  _Context->GetAllInputFacesList(moved);
  if (!navigator.ReplicateCells(list->faces, images)) return false;
  images.Remove(moved);
  if (images.IsEmpty()) return false;
  if (navigator.IsOffsetNavigator()) {  // one after the other, the sides of a wall would meet on the way
    list->faces.Append(images);
    return true;
  }
  StoreImagesOnOtherBodies(ZavListPtrZavCell(images));
  _Context->RepeatFaces(images, *list, navigator.GetTransformation(ZavListPtrZavCell(list->faces)));
  return true;
}

void ZavRiloShapeTransformFaceImpl::ForgetImages() {
  ZavDropInputs(_Context->GetFaceLists(), [&](const FaceList& list) {
    return list.repeats && !list.faces.IsEmpty() && list.faces.Difference(GetReplicatedFaces()).IsEmpty();
  });
}

// --- One mover for all domains ----------------------------------------------------------------------------------

// Copies, scalings and new skins are no moves of cells.
std::unique_ptr<ZavRiloShapeOperator> ZavRiloShapeTransformFaceImpl::CreateTheAllDomainsOperatorSpecificPart(
    const ZavTopData& data) {
  _Context->UpdateRepeatedFaces();
  const auto isMove = [](const FaceList& list) {
    return list.kind == FaceList::Transformation && !list.faces.IsEmpty() && !list.transformation.IsScaling();
  };
  const auto& lists = _Context->GetFaceLists();
  const FaceList* main = lists.At(1);
  if (_Context->options.pasteMode || _Context->options.duplicateMode || !main || main->upToBody ||
      lists.Find([&](const FaceList& list) { return !isMove(list); }))
    return nullptr;
  auto mover = ZavCreateRiloShapeVariationalTransformCellOpe(GetFactory(), &data, GetInputPersistentBody(),
                                                             ZavListPtrZavCell(main->faces), main->transformation,
                                                             GetLiveInfra());
  mover->SetRevolPrismData(main->revolPrism);
  for (const FaceList& list : lists)
    if (&list != main)
      mover->AppendOtherTransformation(list.faces, list.transformation, list.revolPrism, list.upToBody);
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
  const auto& options = _Context->options;
  const ZavTopData data = CreateTopDataForSon();
  if (!options.pasteMode)
    return ZavCreateRiloShapeSingleTransformFaceOpe(GetFactory(), &data, part, ZavListPtrZavFace(),
                                                    ZavMathTransformation(), &GetLiveInfra(), _RevolPrism);
  return ZavCreateRiloShapeSingleTransformFaceOpe(GetFactory(), &data, part, GetFixedPersistentBody(),
                                                  options.faceTransformation, &GetLiveInfra(), options.pasteType);
}

void ZavRiloShapeTransformFaceImpl::CreateSingleOperators() {
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    bool any = _Context->options.pasteMode;
    for (const FaceList& list : _Context->GetFaceLists())
      any |= !GetLocalFaces(GetSingleInputPBodyWithoutLiveCheck(i), list.faces).IsEmpty();
    if (!any) {
      AppendInteface(nullptr, GetSingleInputPBodyWithoutLiveCheck(i));
      continue;
    }
    ZavPersistentBody* part = GetSingleInputPBodyWithLiveCheck(i);
    auto son = CreateSon(part);
    if (son && IsFromNonManifoldLump(i)) son->SetFromNonManifoldLump(true);
    if (son) son->SetHasToReplicate();
    TransfertDataToSonOperator(son.get());
    AppendInteface(std::move(son), part);
  }
  TransfertInputToSingleOperators();
}

ZavRiloShapeSingleTransformFaceOpe* ZavRiloShapeTransformFaceImpl::GetSon(int i) const {
  ZavRiloShapeOperator* op = GetSingleOperator(i);
  return op ? op->CastToSingleTransformFaceOpe() : nullptr;
}

void ZavRiloShapeTransformFaceImpl::TransfertInputToSingleOperators() {
  _Context->UpdateRepeatedFaces();
  const auto& options = _Context->options;
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    ZavRiloShapeSingleTransformFaceOpe* son = GetSon(i);
    if (!son) continue;
    ZavfynTransformFaceContext::SharedOptions& shared = son->GetImpl()->GetTransformContext().options;
    shared = options;
    if (options.pasteMode) shared.fixedBody = GetFixedPersistentBody();
    son->SetMathTransformation(options.faceTransformation);
    for (const FaceList& list : _Context->GetFaceLists()) {
      const ZavListPtrZavFace faces = GetLocalFaces(GetSingleInputPBodyWithoutLiveCheck(i), list.faces);
      if (faces.IsEmpty()) continue;
      if (list.kind == FaceList::Skin)
        son->AppendSkinResult(faces, list.skin);
      else
        son->AppendOtherTransformation(faces, list.transformation, list.revolPrism, list.upToBody);
    }
  }
}

void ZavRiloShapeTransformFaceImpl::ComputeTransformedDomainList(ZavListPtrZavDomain& domains) const {
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i)
    if (const auto* son = GetSon(i)) son->ComputeTransformedDomainList(domains);
}

ZavRiloShapeDRepPatternLevel ZavRiloShapeTransformFaceImpl::GetDRepPatternLevel() const {
  ZavRiloShapeDRepPatternLevel level = ZavRiloShapeDRepPatternLevel_Unknown;
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    if (!GetSon(i)) continue;
    const ZavRiloShapeDRepPatternLevel own = GetSon(i)->GetSingleDRepPatternLevel();
    const bool first = own == ZavRiloShapeDRepPatternLevel_Possible && level < ZavRiloShapeDRepPatternLevel_Possible;
    level = first ? ZavRiloShapeDRepPatternLevel_Partial : std::max(level, own);
  }
  return level;
}
