// Operators that make new skins instead of editing the body: how those get into it.

#include <algorithm>
#include <map>

#include "ZavDynTrimSew.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathTransformation.h"
#include "ZavRiloInfra.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopFaceReplaceSurface.h"
#include "ZavTopSmartProject.h"
#include "ZavTopSplitShell.h"
#include "ZavWumBaseServices.h"
#include "ZavfynModifyFaceUtil.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynSingleModifyFaceContext.h"
#include "ZavfynTrace.h"

// Gets skins, which are bodies of their own, into the body that is left after removal. Skins are
// queued first; RunSewListOfPBodies then adds their mirror images where these are allowed and
// picks a way in: take the skin for the whole body, give the old faces the skin's surfaces, or
// bend, trim and join. The ways share the queue and _InputPersistentBodyAfterRemove, so the mirror
// step, which lengthens the queue and can end in a removal, has to come before the sewing. Which
// old faces a skin face stands for is mostly read from persistent ancestry through StandsFor. A
// way that fails gives null, and the caller then tries the next one or passes the null on.
static ZavListPtrZavFace FacesOf(const ZavBody& body) {
  ZavListPtrZavFace faces;
  body.GetAllFaces(faces);
  return faces;
}

// A null skin is queued as well and told apart only by the return value 1. It then spoils the
// whole run, because RunSewForDeformFace refuses a queue that contains null.
int ZavRiloShapeSingleModifyFaceImpl::AppendPersistentBodyToSewOnResult(ZavPersistentBody* skin) {
  SetAllowPreviousBodyResult(false);
  _PersistentBodiesToSewOnResult.Append(skin);
  return skin ? 0 : 1;
}

// Null has several meanings here: an empty queue, a kind of operator that has no sewing, or a
// sewing that failed. Only the second is announced by the message below.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunSewListOfPBodies() {
  if (_PersistentBodiesToSewOnResult.IsEmpty()) return nullptr;
  if (!IsSingleDeformEdgeImpl() && !IsSingleDeformNurbsImpl() && !IsSingleDeformFaceImpl() &&
      !IsSingleCircularShapeImpl()) {
    ZavHoxOutput::GetOut() << "\n!!! The General Sew methode is not coded !!!\n\n";
    return nullptr;
  }
  // Images have to be queued before the way in is chosen, since that choice depends on the number
  // of skins: one picked skin with one image counts as two and is handled as several.
  if (AllowMirrorBodySewing()) RunMirrorSewForDeformFace();
  return RunSewForDeformFace();
}

// The order of attempts differs with the number of skins. Several skins try a change of surfaces
// first and trimming after it; a single skin tries trimming first and falls back on its surfaces.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunSewForDeformFace() {
  const Bodies& skins = _PersistentBodiesToSewOnResult;
  if (skins.Contains(nullptr)) return ZavHoxnull(), nullptr;
  ZavPersistentBody* body = _InputPersistentBodyAfterRemove;
  if (skins.Size() > 1) {
    ZavPersistentBody* result = RunFaceReplaceSurface();
    return result ? result : RunMultiFlexTrimSew();
  }
  // With as many faces to modify as the body has, say 6 of 6, no face is left to sew the skin
  // onto, so the skin takes the place of the body.
  if (FacesOf(*body->GetBody()).Size() == _PersistentFacesToModify.Size()) return ReplaceWholeSkin(skins[1]);
  // Either switch rules out trimming for a single skin: result stays null and the last line goes
  // straight to the surfaces.
  const bool onlySurfaces = _ForceReplaceFaceForSewing || GetFYNProjectStatus(52);
  ZavPersistentBody* result = onlySurfaces ? nullptr : RunFlexTrimSew(body, skins[1], _PersistentFacesToModify);
  return result ? result : RunFaceReplaceSurface();
}

// Starts from plain faces instead of the stored selection, so they are turned into persistent ones
// first, the form in which RunFlexTrimSew looks them up in a body.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunPreProSewBody(const ZavListPtrZavFace& faces,
                                                                      ZavPersistentBody* skin) {
  ZavListPtrZavPersistentFace toReplace;
  CreatePersistentFacesList(faces, toReplace);
  return RunFlexTrimSew(_InputPersistentBodyAfterRemove, skin, toReplace);
}

// Skins go in one after the other, each into the result of the one before: the third of three
// meets a body that already holds two. One failure gives up the whole chain, and the check against
// the starting body comes once, at the end.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunMultiFlexTrimSew() {
  ZavPersistentBody* result = _InputPersistentBodyAfterRemove;
  for (ZavPersistentBody* skin : _PersistentBodiesToSewOnResult) {
    ZavListPtrZavPersistentFace toReplace;
    // What a skin replaces is named by the skin's own persistent faces. RunFlexTrimSew looks these
    // up in the body reached so far, and returns null when none is found there.
    GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(FacesOf(*skin->GetBody()), skin, toReplace);
    result = RunFlexTrimSew(result, skin, toReplace);
    if (!result) return nullptr;
  }
  return ZavfynModifyFaceUtil::CheckResultWithAutoCheck(result, _InputPersistentBodyAfterRemove) ? result : nullptr;
}

// One skin in the place of some faces: these take its surface where that is possible, else body and skin are trimmed
// and joined.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunFlexTrimSew(ZavPersistentBody* body, ZavPersistentBody* skin,
                                                                    const ZavListPtrZavPersistentFace& toReplace) {
  if (!body || !skin || !body->GetBody() || !skin->GetBody()) return ZavHoxnull(), nullptr;
  ZavListPtrZavFace faces;
  // The lookup uses the body passed in, which in a chain of skins is the latest result and not the
  // starting body.
  GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(toReplace, body, faces);
  if (faces.IsEmpty()) return ZavHoxnull(), nullptr;
  // Lists count from 1, so faces[1] is the first face; the test for an empty list above must stay
  // ahead of this access.
  const bool onOneSurface = std::all_of(
      faces.begin(), faces.end(), [&](ZavFace* face) { return face->GetSurface()->IsSameAs(faces[1]->GetSurface()); });
  const char* value = ZavMathDebug::stringGetEnv("ZavFlexibleForDeform");
  // An unset variable acts like any value other than 0 and 2: bending is tried where it applies,
  // and trimming follows if it gives null. The value 0 skips bending, and 2 makes the outcome of
  // bending final, even a null.
  const std::string asked = value ? value : "";
  if (asked != "0" && onOneSurface && FacesOf(*skin->GetBody()).Size() == 1) {
    ZavHoxOutput::GetOut() << "\nRunFlexTrimSew - switch vers RunFlexible\n";
    ZavPersistentBody* bent = RunFlexible(body, skin, faces);
    if (bent || asked == "2") return bent;
  }
  ZavHoxOutput::GetOut() << "\nRunFlexTrimSew - switch vers RunTrimSew\n";
  return RunTrimSew(body, skin, faces);
}

// Faces that run on smoothly into their neighbours cannot be bent alone.
static bool HaveSharpBorder(const ZavListPtrZavFace& faces, const ZavBody* body) {
  // Only the numbers are compared: four border edges of which three are sharp give 4 against 3, so
  // the answer is no.
  ZavListPtrZavEdge border, sharp;
  ZavRiloShapeUtilities::GetBorders(faces, border);
  ZavRiloShapeUtilities::GetSharpBorders(faces, body, sharp);
  return border.Size() == sharp.Size();
}

// Bends the faces onto the one face of the skin.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunFlexible(ZavPersistentBody* body, ZavPersistentBody* skin,
                                                                 const ZavListPtrZavFace& faces) {
  ZavHoxOutput& output = ZavHoxOutput::GetOut();
  if (!HaveSharpBorder(faces, body->GetBody())) {
    output << "RunFlexible rend NULL - Filtre par IsSmoothEdge\n";
    return nullptr;
  }
  // The journal and data are handed on by address. Declared before the operator, they are
  // destroyed after it.
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto bend = ZavCreateFlexibleBRepOperator(GetFactory(), &data, body->GetBody());
  // All the faces get the surface of the skin's first face. RunFlexTrimSew lets only skins with a
  // single face come here, so no other surface is lost.
  for (ZavFace* face : faces) bend->Append(face, FacesOf(*skin->GetBody())[1]->GetSurface());
  ZavPersistentBody* result = GetPersistentCellInfra()->RunTopOperator(bend.get(), {body}, _SingleModifyContext.get());
  output << "\nFlexBRep " << (result ? "OK" : "KO") << "\n";
  return result;
}

// The faces are handed over together with the whole skin, so this way, unlike bending, sets no
// condition on the number of skin faces or on the old faces sharing a surface.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunTrimSew(ZavPersistentBody* body, ZavPersistentBody* skin,
                                                                const ZavListPtrZavFace& faces) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto trim = ZavCreateDynTrimSew(GetFactory(), &data, body->GetBody());
  trim->SetReplacement(faces, skin->GetBody());
  return GetPersistentCellInfra()->RunTopOperator(trim.get(), {body}, _SingleModifyContext.get());
}

// The faces of a body in whose place a face of a skin was made.
static ZavListPtrZavFace StandsFor(ZavFace* face, ZavPersistentBody* skin, ZavPersistentBody* body) {
  // Goes from the skin's face to its persistent faces, and from these through modification and
  // creation ancestors to faces of the given body. The answer can be empty or hold several faces,
  // and it depends on the body asked: sewing asks the one after removal, mirroring the input.
  ZavListPtrZavPersistentFace own;
  ZavListPtrZavFace inBody;
  skin->GetInfra()->GetListOfPersistentFacesInContainer({face}, skin, own);
  skin->GetInfra()->GetListOfPersistentFacesRepresentationByModificationAndCreationAncestors(own, body, inBody);
  return inBody;
}

// Takes the faces out that the skins stand for, and closes the body on the skins.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunReplaceFaces() {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavPersistentBody* body = _InputPersistentBodyAfterRemove;
  const ZavTopData data(GetSoftwareConfiguration());
  // The operator starts with no faces and no skins; the loop below adds both, one call for each
  // skin.
  const auto op = ZavCreateRiloShapeSingleTransformFaceOpe(GetFactory(), &data, body, ZavListPtrZavFace(), {}, &infra);
  for (ZavPersistentBody* skin : _PersistentBodiesToSewOnResult) {
    ZavListPtrZavFace faces;
    // Two faces of a skin may stand for the same old face, for instance when that one was split,
    // and it must be listed only once.
    for (ZavFace* face : FacesOf(*skin->GetBody())) faces.AppendIfAbsent(StandsFor(face, skin, body));
    ZavHoxJournalList toSkin(GetSoftwareConfiguration());
    infra.FillHoxJournal(skin, &toSkin, {body});
    op->AppendSkinResult(faces, skin, {}, &toSkin);
  }
  ZavPersistentBody* result = nullptr;
  // Success is the status 0, and the body comes back through the second argument; any other status
  // is turned into null for the callers.
  return infra.RunSameInfraOperator(op.get(), result, _SingleModifyContext.get()) == 0 ? result : nullptr;
}

// Every face that a skin's face stands for takes its surface. Null when a skin stands for nothing, and when it has
// several surfaces for one face.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunFaceReplaceSurface() {
  ZavPersistentBody* body = _InputPersistentBodyAfterRemove;
  if (!body || !body->GetBody()) ZAV_THROW(InvalidInternalData);
  // Checked only after the body was tested, since RunReplaceFaces uses the same body without a
  // test of its own.
  if (_ForceReplaceFaceForSewing) return RunReplaceFaces();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto op = ZavCreateFaceReplaceSurfaceOperator(GetFactory(), &data, body->GetBody());
  ZavHoxOutput* trace = GetFYNTraceOuput(4, 2);
  if (trace) *trace << "\n--- RunFaceReplaceSurface\n";
  // Holds the surface claimed for each old face across all the skins, so that a conflict between
  // two skins is found as well as one within a skin.
  std::map<const ZavFace*, const ZavSurface*> replaced;
  for (ZavPersistentBody* skin : _PersistentBodiesToSewOnResult) {
    // Each skin has to add at least one face to the map. If two skins both stand for one face
    // only, the same one, the first raises the size from 0 to 1, the second leaves it at 1, and
    // the run ends with null.
    const size_t before = replaced.size();
    for (ZavFace* face : FacesOf(*skin->GetBody()))
      for (ZavFace* each : StandsFor(face, skin, body)) {
        // try_emplace leaves an existing entry as it is, so taken->second is the first surface
        // claimed whenever isNew is false.
        const auto [taken, isNew] = replaced.try_emplace(each, face->GetSurface());
        if (!isNew && !taken->second->IsSameAs(face->GetSurface())) return nullptr;
        // A face that already lies on the surface is left out of the operator, but it stays in the
        // map and so still counts for its skin.
        if (isNew && !each->GetSurface()->IsSameAs(face->GetSurface())) op->Append(each, face->GetSurface());
      }
    if (replaced.size() > before) continue;
    if (trace)
      *trace << "---- ERROR Nb Replace Surfaces (= " << static_cast<int>(replaced.size())
             << ") < Nb Body to replace (= " << _PersistentBodiesToSewOnResult.Size() << ") !!\n";
    return nullptr;
  }
  return GetPersistentCellInfra()->RunTopOperator(op.get(), {body}, _SingleModifyContext.get());
}

// --- Skins beyond planes of symmetry ----------------------------------------------------------------------------

// A skin's image, known as what takes the place of the faces on the other side. Null when there are none, or when
// another skin replaces them already.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::MirrorSkin(ZavPersistentBody* skin, const ZavMathPlane& plane,
                                                                const ZavRiloMirrorUtilities& body,
                                                                ZavListPtrZavFace& covered) {
  // Ancestors are looked up in the input body, in step with RunMirrorSewForDeformFace, which fills
  // covered from that body too.
  ZavPersistentBody* input = GetInputPersistentBody();
  std::vector<std::pair<ZavFace*, ZavListPtrZavGeometry>> replaces;
  ZavListPtrZavFace beyond;
  for (ZavFace* face : FacesOf(*skin->GetBody())) {
    replaces.push_back({face, {}});
    for (const ZavFace* each : StandsFor(face, skin, input)) {
      ZavCell* image = body.GetSymmetricCell(each, plane);
      // A single face without a free image gives up the whole skin. This also stops a face that is
      // its own image, because the faces of the skins at hand are in covered from the start.
      if (!image || covered.Contains(image->GetAsFace())) return nullptr;
      beyond.AppendIfAbsent(image->GetAsFace());
      replaces.back().second.Append(image);
    }
  }
  if (beyond.IsEmpty()) return nullptr;
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  // toImage leads from the skin's faces to their mirrored copies. inPlace is built from it and
  // leads from the input faces on the other side to the same copies.
  ZavHoxJournalList toImage(GetSoftwareConfiguration()), inPlace(GetSoftwareConfiguration());
  ZavPersistentBody* mirrored = infra.CreatePersistentBodyFromTransfo(skin, ZavMathTransformation(plane), &toImage);
  if (!mirrored) return nullptr;
  for (const auto& [face, olds] : replaces) {
    ZavListPtrZavGeometry images;
    toImage.FindLasts(face, images);
    if (!olds.IsEmpty()) inPlace.Report(ZavJournal_Modification, olds, images);
  }
  // Ties the copies to the input faces beyond the plane, the ancestry that StandsFor reads when
  // the image is sewn or mirrored in its turn.
  infra.RematchPersistentCellsInPersistentBody(mirrored, &inPlace, {input});
  // Recorded only once the image exists, so the early returns leave covered untouched.
  covered.Append(beyond);
  return mirrored;
}

// Completes the skins with their images, and bares the faces that these replace.
void ZavRiloShapeSingleModifyFaceImpl::RunMirrorSewForDeformFace() {
  if (!HasWumMirror() || !_InputPersistentBodyAfterRemove) return;
  Bodies& skins = _PersistentBodiesToSewOnResult;
  ZavListPtrZavFace covered;
  // The faces of the picked skins go in first, which keeps an image from being mirrored back onto
  // them.
  for (ZavPersistentBody* skin : skins) {
    if (!skin || !skin->GetBody()) ZAV_THROW(InvalidInternalData);
    for (ZavFace* face : FacesOf(*skin->GetBody()))
      covered.AppendIfAbsent(StandsFor(face, skin, GetInputPersistentBody()));
  }
  // Marks where the picked faces end. With 3 picked faces and two images of 3 faces each, covered
  // grows to 9, and entries 4 to 9 are the ones to bare.
  const int picked = covered.Size();
  const ZavRiloMirrorUtilities body({GetInputBodyWithCheck()});
  // The size is read anew on each turn, so appended images are visited too. One skin near the
  // corner of two planes gives images 2 and 3, image 2 gives 4 across the second plane, and all
  // further images meet covered faces. The loop ends because each image must cover faces that were
  // still free.
  for (int i = 1; i <= skins.Size(); ++i)  // images have images of their own
    for (const ZavMathPlane* plane : GetWumBaseServices()->GetMirrorPlanes())
      if (ZavPersistentBody* mirrored = MirrorSkin(skins[i], *plane, body, covered)) skins.Append(mirrored);
  ZavListPtrZavFace beyond;
  for (int i = picked + 1; i <= covered.Size(); ++i) beyond.Append(covered[i]);
  if (beyond.IsEmpty()) return;
  CreatePersistentFacesList(beyond, _PersistentFacesForNextRemoveFeature);
  RunRemoveFeature();
}

// --- Bodies that are replaced as a whole ------------------------------------------------------------------------

// A closed skin is the result itself, or bounds it; an open one is cut along the old border.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::ReplaceWholeSkin(ZavPersistentBody* skin) {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  // Wires are found only where the old body is open, so a null border stands for a closed one in
  // the two cases that follow.
  ZavPersistentBody* border =
      ZavfynModifyFaceUtil::ComputeBoundingWires(_InputPersistentBodyAfterRemove, _SingleModifyContext.get());
  if (!border && _InputPersistentBodyAfterRemove->GetBody()->IsVolumic())
    return ZavfynModifyFaceUtil::CallCloseOperator(skin, _SingleModifyContext.get());
  if (!border) return skin;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  // The transfer of geometry is tried first; projecting the border and splitting the skin along it
  // is the fallback.
  ZavBody* result = RunTransfertGeometry(skin->GetBody());
  if (!result)
    if (ZavBody* cutter = ProjOnSurfaceFace(border->GetBody(), skin->GetBody(), GetDirectionOfDeformation())) {
      // The projected wires serve for this cut only and are taken out of the factory whether or
      // not it succeeds.
      result = RunSplitBody(skin->GetBody(), cutter, journal);
      GetFactory()->Remove(cutter);
    }
  infra.RemoveBody(border);
  return result ? infra.CreatePersistentBodyFromJournal(result, {skin, _InputPersistentBodyAfterRemove}, &journal)
                : nullptr;
}

// The wires as they fall on a skin; null when they miss it.
ZavBody* ZavRiloShapeSingleModifyFaceImpl::ProjOnSurfaceFace(ZavBody* wires, ZavBody* support,
                                                             std::optional<ZavMathDirection> direction) {
  // The result is a plain body without a persistent one, so the caller has to remove it from the
  // factory, as ReplaceWholeSkin does with its cutter.
  const ZavTopData data(GetSoftwareConfiguration());
  const auto projection = ZavCreateTopSmartProject(GetFactory(), &data, wires, support, direction);
  return GetPersistentCellInfra()->RunTopOperatorWithoutCreatePersistentBody(projection.get(),
                                                                             _SingleModifyContext.get());
}

// The part of a skin within closed wires that lie on it; null when they cut out several.
ZavBody* ZavRiloShapeSingleModifyFaceImpl::RunSplitBody(ZavBody* skin, ZavBody* cutter, ZavHoxJournalList& journal) {
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto split = ZavCreateTopSplitShell(GetFactory(), &data, skin, cutter, ZavHybSelectionMode::SecondSide);
  ZavBody* result =
      GetPersistentCellInfra()->RunTopOperatorWithoutCreatePersistentBody(split.get(), _SingleModifyContext.get());
  // Null goes through unchanged. A split into two or more domains is refused, because nothing here
  // tells which of them to keep, and the refused body is removed from the factory before null is
  // returned.
  if (!result || result->GetNbDomains() == 1) return result;
  ZavHoxOutput::GetOut() << "!!! Wrong Split : " << result->GetNbDomains() << " Domaines resultats !\n";
  GetFactory()->Remove(result);
  return nullptr;
}

// --- Around the edit --------------------------------------------------------------------------------------------

void ZavRiloShapeSingleModifyFaceImpl::RunCreateBorderFaces() {
  ZavListPtrZavPersistentFace others;
  ComputeAdditionalPFaceListForCreateBorderFaces(others);
  ZavPersistentBody* bordered =
      GetLiveInfra().CreateBorderFaces(_InputPersistentBodyAfterRemove, GetNumOperatorId(), _PersistentFacesToModify,
                                       others, _BorderFacesSkinBody, &GetLiveContextWithCheck());
  if (!bordered) return;
  // The journal of cells has to be filled first, as the one of cell manifolds is derived from it;
  // only the second goes along with the new input body. When no bordered body was made, the input
  // stays as it was.
  ZavHoxJournalList cells(GetSoftwareConfiguration()), manifolds(GetSoftwareConfiguration());
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  infra.FillHoxJournal(bordered, &cells, {_InputPersistentBodyAfterRemove});
  infra.CreateJournalOfCellManifoldsFromJournalOfCells(&cells, {_InputPersistentBodyAfterRemove}, bordered, &manifolds);
  SetInputPersistentBodyAfterRemove(bordered, &manifolds);
}

// Undoes RunCreateBorderFaces on the result and passes the same operator number. Whatever comes
// back, null included, replaces the stored result.
void ZavRiloShapeSingleModifyFaceImpl::RunRemoveBorderFaces() {
  if (!_ResultBeforeRedoFeature) return;
  _ResultBeforeRedoFeature = GetLiveInfra().RemoveBorderFaces(_ResultBeforeRedoFeature, GetInputPersistentBodies(),
                                                              GetNumOperatorId(), &GetLiveContextWithCheck());
}

// Fillets and chamfers within the selection come off and return instead of being edited.
void ZavRiloShapeSingleModifyFaceImpl::TreatmentToRemoveInternalRibbon() {
  const ZavLiveBody* live = GetLiveBodyHox();
  if (!_RemoveRedoInternalRibbonOfUserSelection || !live) return;
  // Runs from the end because RemoveAt shifts what follows: with entry 3 of 5 removed, the former
  // 4 becomes 3, and it was already looked at.
  for (int i = _FacesToModify.Size(); i > 0; --i) {
    const ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(_FacesToModify[i]);
    if (feature && feature->IsContextual()) _FacesToModify.RemoveAt(i);
  }
}
