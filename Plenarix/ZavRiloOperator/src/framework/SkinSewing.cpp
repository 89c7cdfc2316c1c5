/*
 * Puts skins, which are bodies made to replace faces, into the place of those faces in _Body. Run
 * picks the way: a single skin is bent or trimmed in, or takes over the whole body, while several
 * skins first try a plain exchange of surfaces and then are trimmed in one after the other. A null
 * result means that a way failed, and Run uses it to fall back to the next. Which faces a skin
 * stands for is read from the descent between persistent bodies, so that link must exist
 * beforehand. AppendMirrorImages adds skins for symmetric faces to the same list.
 */
#include "SkinSewing.h"

#include <algorithm>
#include <map>

#include "ZavDynTrimSew.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavMathTransformation.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopFaceReplaceSurface.h"
#include "ZavTopSmartProject.h"
#include "ZavTopSplitShell.h"
#include "ZavWumBaseServices.h"
#include "ZavfynLiveContext.h"
#include "ZavfynModifyFaceUtil.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

static ZavListPtrZavFace FacesOf(const ZavPersistentBody& body) {
  ZavListPtrZavFace faces;
  body.GetBody()->GetAllFaces(faces);
  return faces;
}

ZavPersistentBody* SkinSewing::Run(const Skins& skins, const Faces& edited) {
  if (skins.Size() > 1) {
    ZavPersistentBody* result = RunFaceReplaceSurface(skins);
    return result ? result : RunMultiFlexTrimSew(skins);
  }
  // Only the counts are compared, so edited has to hold distinct faces of _Body: 6 edited out of 6
  // replaces the whole body, 5 out of 6 goes on below. Lists count from 1, so skins[1] is the only
  // skin here.
  if (FacesOf(*_Body).Size() == edited.Size()) return ReplaceWholeSkin(skins[1]);
  const bool onlySurfaces = _ForceReplaceFace || GetFYNProjectStatus(52);
  ZavPersistentBody* result = onlySurfaces ? nullptr : RunFlexTrimSew(skins[1], edited);
  return result ? result : RunFaceReplaceSurface(skins);
}

ZavPersistentBody* SkinSewing::RunMultiFlexTrimSew(const Skins& skins) {
  // Works on a copy, so that _Body can move on from skin to skin while this object keeps the body
  // it started from. That one is still needed for the check at the end, and stays in place when a
  // skin fails.
  SkinSewing next = *this;
  for (ZavPersistentBody* skin : skins) {
    Faces toReplace;
    skin->GetInfra()->GetListOfPersistentFacesInContainer(FacesOf(*skin), skin, toReplace);
    next._Body = next.RunFlexTrimSew(skin, toReplace);
    if (!next._Body) return nullptr;
  }
  return ZavfynModifyFaceUtil::CheckResultWithAutoCheck(next._Body, _Body) ? next._Body : nullptr;
}

ZavPersistentBody* SkinSewing::RunFlexTrimSew(ZavPersistentBody* skin, const Faces& toReplace) {
  if (!_Body || !skin || !_Body->GetBody() || !skin->GetBody()) return ZavHoxnull(), nullptr;
  ZavListPtrZavFace faces;
  // The faces to replace may belong to an earlier state of the body, as RunMultiFlexTrimSew puts a
  // new _Body in after each skin. They are therefore looked up in the present one, and finding
  // none is a failure.
  _Context.GetLiveInfra().GetListOfPersistentFacesRepresentation(toReplace, _Body, faces);
  if (faces.IsEmpty()) return ZavHoxnull(), nullptr;
  const bool onOneSurface = std::all_of(
      faces.begin(), faces.end(), [&](ZavFace* face) { return face->GetSurface()->IsSameAs(faces[1]->GetSurface()); });
  // With "0" nothing is bent, with "2" a failed bend is final, and with any other value or none a
  // failed bend falls through to the trim. Bending needs old faces on one surface and a skin of
  // one face; without these even "2" goes to the trim.
  const char* value = ZavMathDebug::stringGetEnv("ZavFlexibleForDeform");
  const std::string asked = value ? value : "";
  if (asked != "0" && onOneSurface && FacesOf(*skin).Size() == 1) {
    ZavHoxOutput::GetOut() << "\nRunFlexTrimSew - switch vers RunFlexible\n";
    ZavPersistentBody* bent = RunFlexible(skin, faces);
    if (bent || asked == "2") return bent;
  }
  ZavHoxOutput::GetOut() << "\nRunFlexTrimSew - switch vers RunTrimSew\n";
  return RunTrimSew(skin, faces);
}

// Faces that run on smoothly into their neighbours cannot be bent alone.
static bool HaveSharpBorder(const ZavListPtrZavFace& faces, const ZavBody* body) {
  ZavListPtrZavEdge border, sharp;
  ZavRiloShapeUtilities::GetBorders(faces, border);
  ZavRiloShapeUtilities::GetSharpBorders(faces, body, sharp);
  // Both lists come from the same faces, so equal counts mean that every border edge is sharp.
  // With 4 border edges of which 3 are sharp, the bend is refused.
  return border.Size() == sharp.Size();
}

// Bends the faces onto the one face of the skin.
ZavPersistentBody* SkinSewing::RunFlexible(ZavPersistentBody* skin, const ZavListPtrZavFace& faces) {
  ZavHoxOutput& output = ZavHoxOutput::GetOut();
  if (!HaveSharpBorder(faces, _Body->GetBody())) {
    output << "RunFlexible rend NULL - Filtre par IsSmoothEdge\n";
    return nullptr;
  }
  ZavHoxJournalList journal(_Context.GetSoftwareConfiguration());
  const ZavTopData data(_Context.GetSoftwareConfiguration(), &journal);
  const auto bend = ZavCreateFlexibleBRepOperator(_Context.GetFactory(), &data, _Body->GetBody());
  // Every face gets the surface of the skin's first face, which is enough only because
  // RunFlexTrimSew lets no skin with more faces in.
  for (ZavFace* face : faces) bend->Append(face, FacesOf(*skin)[1]->GetSurface());
  ZavPersistentBody* result = _Context.GetLiveInfra().RunTopOperator(bend.get(), {_Body}, &_Context);
  output << "\nFlexBRep " << (result ? "OK" : "KO") << "\n";
  return result;
}

ZavPersistentBody* SkinSewing::RunTrimSew(ZavPersistentBody* skin, const ZavListPtrZavFace& faces) {
  ZavHoxJournalList journal(_Context.GetSoftwareConfiguration());
  const ZavTopData data(_Context.GetSoftwareConfiguration(), &journal);
  const auto trim = ZavCreateDynTrimSew(_Context.GetFactory(), &data, _Body->GetBody());
  trim->SetReplacement(faces, skin->GetBody());
  ZavPersistentBody* result = _Context.GetLiveInfra().RunTopOperator(trim.get(), {_Body}, &_Context);
  return result && ZavfynModifyFaceUtil::CheckResultWithAutoCheck(result, _Body) ? result : nullptr;
}

// --- Skins for whole faces --------------------------------------------------------------------------------------

// The faces of a body in whose place a face of a skin was made.
static ZavListPtrZavFace StandsFor(ZavFace* face, ZavPersistentBody* skin, ZavPersistentBody* body) {
  return ZavPersistentUtilities::FollowFacesWithDescendants({face}, skin, body);
}

// Takes the faces out that the skins stand for, and closes the body on the skins.
ZavPersistentBody* SkinSewing::RunReplaceFaces(const Skins& skins) {
  ZavRiloInfra& infra = _Context.GetLiveInfra();
  const ZavTopData data(_Context.GetSoftwareConfiguration());
  const auto op =
      ZavCreateRiloShapeSingleTransformFaceOpe(_Context.GetFactory(), &data, _Body, ZavListPtrZavFace(), {}, &infra);
  for (ZavPersistentBody* skin : skins) {
    ZavListPtrZavFace faces;
    for (ZavFace* face : FacesOf(*skin)) faces.AppendIfAbsent(StandsFor(face, skin, _Body));
    ZavHoxJournalList toSkin(_Context.GetSoftwareConfiguration());
    infra.FillHoxJournal(skin, &toSkin, {_Body});
    op->AppendSkinResult(faces, skin, {}, &toSkin);
  }
  ZavPersistentBody* result = nullptr;
  // The operator reports success as 0; with any other code the result is not used.
  return infra.RunSameInfraOperator(op.get(), result, &_Context) == 0 ? result : nullptr;
}

// Every face that a skin's face stands for takes its surface. Null when a skin stands for nothing, and when it has
// several surfaces for one face.
ZavPersistentBody* SkinSewing::RunFaceReplaceSurface(const Skins& skins) {
  if (!_Body || !_Body->GetBody()) ZAV_THROW(InvalidInternalData);
  if (_ForceReplaceFace) return RunReplaceFaces(skins);
  ZavHoxJournalList journal(_Context.GetSoftwareConfiguration());
  const ZavTopData data(_Context.GetSoftwareConfiguration(), &journal);
  const auto op = ZavCreateFaceReplaceSurfaceOperator(_Context.GetFactory(), &data, _Body->GetBody());
  ZavHoxOutput* trace = GetFYNTraceOuput(4, 2);
  if (trace) *trace << "\n--- RunFaceReplaceSurface\n";
  // Shared by all skins, so that a clash between two of them is found as well as one within a
  // skin. A second face on the same surface is accepted and changes nothing.
  std::map<const ZavFace*, const ZavSurface*> replaced;
  for (ZavPersistentBody* skin : skins) {
    const size_t before = replaced.size();
    for (ZavFace* face : FacesOf(*skin))
      for (ZavFace* each : StandsFor(face, skin, _Body)) {
        const auto [taken, isNew] = replaced.try_emplace(each, face->GetSurface());
        if (!isNew && !taken->second->IsSameAs(face->GetSurface())) return nullptr;
        // A face that already lies on the surface needs no operation, but it stays in the map and
        // so counts for its skin below.
        if (isNew && !each->GetSurface()->IsSameAs(face->GetSurface())) op->Append(each, face->GetSurface());
      }
    // Each skin must add at least one face of its own. If the first skin brings the map to 3 and
    // the second leaves it at 3, because its faces are already taken, the whole exchange fails.
    if (replaced.size() > before) continue;
    if (trace)
      *trace << "---- ERROR Nb Replace Surfaces (= " << static_cast<int>(replaced.size())
             << ") < Nb Body to replace (= " << skins.Size() << ") !!\n";
    return nullptr;
  }
  return _Context.GetLiveInfra().RunTopOperator(op.get(), {_Body}, &_Context);
}

// --- Bodies that are replaced as a whole ------------------------------------------------------------------------

// A closed skin is the result itself, or bounds it; an open one is cut along the old border.
ZavPersistentBody* SkinSewing::ReplaceWholeSkin(ZavPersistentBody* skin) {
  ZavRiloInfra& infra = _Context.GetLiveInfra();
  ZavPersistentBody* border = ZavfynModifyFaceUtil::ComputeBoundingWires(_Body, &_Context);
  // Without bounding wires there is nothing to cut along. For a body that is not volumic the skin
  // itself is handed back, not a copy, so the caller must not remove it as a leftover.
  if (!border) return _Body->GetBody()->IsVolumic() ? ZavfynModifyFaceUtil::CallCloseOperator(skin, &_Context) : skin;
  ZavHoxJournalList journal(_Context.GetSoftwareConfiguration());
  ZavBody* result = nullptr;
  // The split fills the journal, which is then used to tie the new body to both the skin and
  // _Body. The projected wires and the border are only helpers and are removed whether or not the
  // split succeeds.
  if (ZavBody* cutter = ProjOnSurfaceFace(border->GetBody(), skin->GetBody())) {
    result = RunSplitBody(skin->GetBody(), cutter, journal);
    _Context.Remove(cutter);
  }
  infra.RemoveBody(border);
  return result ? infra.CreatePersistentBodyFromJournal(result, {skin, _Body}, &journal) : nullptr;
}

// The wires as they fall on a skin; null when they miss it.
ZavBody* SkinSewing::ProjOnSurfaceFace(ZavBody* wires, ZavBody* support) {
  const ZavTopData data(_Context.GetSoftwareConfiguration());
  const auto projection = ZavCreateTopSmartProject(_Context.GetFactory(), &data, wires, support, {});
  // No persistent body is made for the wires, so the caller has to remove them, as
  // ReplaceWholeSkin does.
  return _Context.GetLiveInfra().RunTopOperatorWithoutCreatePersistentBody(projection.get(), &_Context);
}

// The part of a skin within closed wires that lie on it; null when they cut out several.
ZavBody* SkinSewing::RunSplitBody(ZavBody* skin, ZavBody* cutter, ZavHoxJournalList& journal) {
  const ZavTopData data(_Context.GetSoftwareConfiguration(), &journal);
  const auto split =
      ZavCreateTopSplitShell(_Context.GetFactory(), &data, skin, cutter, ZavHybSelectionMode::SecondSide);
  ZavBody* result = _Context.GetLiveInfra().RunTopOperatorWithoutCreatePersistentBody(split.get(), &_Context);
  if (result && cutter->GetNbDomains() == 1)
    ZavHoxOutput::GetOut() << split->GetNbDroppedFaces() << " cells to remove , " << result->GetNbCells(2)
                           << " cells to keep \n";
  if (!result || result->GetNbDomains() == 1) {
    // A changed number of faces is only traced: a skin of 5 faces cut down to 3 is still returned.
    if (const int faces = skin->GetNbCells(2); result && result->GetNbCells(2) != faces)
      ZavHoxOutput::GetOut() << "Attention le nombre de face apres split = " << result->GetNbCells(2)
                             << "  differe du nombre de face initial= " << faces << "\n";
    return result;
  }
  // With several domains it is not clear which one is meant, so the body is removed here, as the
  // caller gets no pointer to it.
  ZavHoxOutput::GetOut() << "!!! Wrong Split : " << result->GetNbDomains() << " Domaines resultats !\n";
  _Context.Remove(result);
  return nullptr;
}

// --- Skins beyond planes of symmetry ----------------------------------------------------------------------------

// A skin's image, known as what takes the place of the faces on the other side. Null when there are none, or when
// another skin replaces them already.
static ZavPersistentBody* MirrorSkin(ZavPersistentBody* skin, const ZavMathPlane& plane, ZavPersistentBody* input,
                                     const ZavRiloMirrorUtilities& mirror, ZavListPtrZavFace& covered) {
  // One entry for each face of the skin, with the faces its image will replace. The faces are
  // gathered before anything is created, so the early returns leave no body behind.
  std::vector<std::pair<ZavFace*, ZavListPtrZavGeometry>> replaces;
  ZavListPtrZavFace beyond;
  for (ZavFace* face : FacesOf(*skin)) {
    replaces.push_back({face, {}});
    for (const ZavFace* each : StandsFor(face, skin, input)) {
      ZavCell* image = mirror.GetSymmetricCell(each, plane);
      if (!image || covered.Contains(image->GetAsFace())) return nullptr;
      beyond.AppendIfAbsent(image->GetAsFace());
      replaces.back().second.Append(image);
    }
  }
  if (beyond.IsEmpty()) return nullptr;
  ZavPersistentCellInfra& infra = *input->GetInfra();
  ZavHoxJournalList toImage, inPlace;
  ZavPersistentBody* mirrored = infra.CreatePersistentBodyFromTransfo(skin, ZavMathTransformation(plane), &toImage);
  if (!mirrored) return nullptr;
  for (const auto& [face, olds] : replaces) {
    ZavListPtrZavGeometry images;
    toImage.FindLasts(face, images);
    // Records the faces beyond the plane as modified into the mirrored ones. The rematch with the
    // input then lets StandsFor follow the image back to them, just as for a skin that was there
    // from the start.
    if (!olds.IsEmpty()) inPlace.Report(ZavJournal_Modification, olds, images);
  }
  infra.RematchPersistentCellsInPersistentBody(mirrored, &inPlace, {input});
  // Marked only once the image exists, so a failed one does not block these faces for another skin
  // or plane.
  covered.Append(beyond);
  return mirrored;
}

// Appends the images to skins and returns the input faces that only they replace, without those
// the given skins stood for. Empty when there are no planes or no input body.
ZavListPtrZavFace SkinSewing::AppendMirrorImages(Skins& skins, ZavfynLiveContext& context) {
  const ZavWumBaseServices* services = context.GetWumBaseServices();
  ZavPersistentBody* input = context.GetInputPersistentBody();
  if (!services || services->GetMirrorPlanes().empty() || !input) return {};
  ZavListPtrZavFace covered;
  for (ZavPersistentBody* skin : skins)
    for (ZavFace* face : FacesOf(*skin)) covered.AppendIfAbsent(StandsFor(face, skin, input));
  const ZavListPtrZavFace picked = covered;
  const ZavRiloMirrorUtilities mirror({input->GetBody()});
  // The size is read anew each round, as the list grows. With one skin for face A and two crossing
  // planes, A gives B and C, B gives D, and C and D find their images covered, so it ends at 4
  // skins and returns B, C and D. It must end, since each image needs faces not yet covered.
  for (int i = 1; i <= skins.Size(); ++i)  // images have images of their own
    for (const ZavMathPlane* plane : services->GetMirrorPlanes())
      if (ZavPersistentBody* image = MirrorSkin(skins[i], *plane, input, mirror, covered)) skins.Append(image);
  return covered.Difference(picked);
}
