// Operators that make new skins instead of editing the body: how those get into it.

#include <algorithm>

#include "ZavDynTrimSew.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopFaceReplaceSurface.h"
#include "ZavTopSmartProject.h"
#include "ZavTopSplitShell.h"
#include "ZavfynModifyFaceUtil.h"
#include "ZavfynSingleModifyFaceContext.h"

static ZavListPtrZavFace FacesOf(const ZavBody& body) {
  ZavListPtrZavFace faces;
  body.GetAllFaces(faces);
  return faces;
}

int ZavRiloShapeSingleModifyFaceImpl::AppendPersistentBodyToSewOnResult(ZavPersistentBody* skin) {
  SetAllowPreviousBodyResult(false);
  _PersistentBodiesToSewOnResult.Append(skin);
  return skin ? 0 : 1;
}

ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunSewListOfPBodies() {
  const Bodies& skins = _PersistentBodiesToSewOnResult;
  if (skins.IsEmpty()) return nullptr;
  if (!IsSingleDeformEdgeImpl() && !IsSingleDeformNurbsImpl() && !IsSingleDeformFaceImpl() &&
      !IsSingleCircularShapeImpl()) {
    ZavHoxOutput::GetOut() << "\n!!! The General Sew methode is not coded !!!\n\n";
    return nullptr;
  }
  // Skins behind planes of symmetry would have to follow.
  if (AllowMirrorBodySewing() && HasWumMirror()) throw ZavInternalError("TopOpIntNotImplemented");
  if (skins.Contains(nullptr)) return ZavHoxnull(), nullptr;

  ZavPersistentBody* body = _InputPersistentBodyAfterRemove;
  if (skins.Size() > 1) {
    ZavPersistentBody* result = RunFaceReplaceSurface();
    return result ? result : RunMultiFlexTrimSew();
  }
  if (FacesOf(*body->GetBody()).Size() == _PersistentFacesToModify.Size()) return ReplaceWholeSkin(skins[1]);
  ZavPersistentBody* result =
      _ForceReplaceFaceForSewing ? nullptr : RunFlexTrimSew(body, skins[1], _PersistentFacesToModify);
  return result ? result : RunFaceReplaceSurface();
}

ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunPreProSewBody(const ZavListPtrZavFace& faces,
                                                                      ZavPersistentBody* skin) {
  ZavListPtrZavPersistentFace toReplace;
  CreatePersistentFacesList(faces, toReplace);
  return RunFlexTrimSew(_InputPersistentBodyAfterRemove, skin, toReplace);
}

ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunMultiFlexTrimSew() {
  ZavPersistentBody* result = _InputPersistentBodyAfterRemove;
  for (ZavPersistentBody* skin : _PersistentBodiesToSewOnResult) {
    ZavListPtrZavPersistentFace toReplace;
    GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(FacesOf(*skin->GetBody()), skin, toReplace);
    result = RunFlexTrimSew(result, skin, toReplace);
    if (!result) return nullptr;
  }
  return ZavfynModifyFaceUtil::CheckResultWithAutoCheck(result, _InputPersistentBodyAfterRemove) ? result : nullptr;
}

// Faces that run on smoothly into their neighbours cannot be bent alone.
static bool HaveSharpBorder(const ZavListPtrZavFace& faces, const ZavBody* body) {
  ZavListPtrZavEdge border, sharp;
  ZavRiloShapeUtilities::GetBorders(faces, border);
  ZavRiloShapeUtilities::GetSharpBorders(faces, body, sharp);
  return border.Size() == sharp.Size();
}

// One skin in the place of some faces: these take its surface where that is possible, else body and skin are trimmed
// and joined.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunFlexTrimSew(ZavPersistentBody* body, ZavPersistentBody* skin,
                                                                    const ZavListPtrZavPersistentFace& toReplace) {
  if (!body || !skin || !body->GetBody() || !skin->GetBody()) return ZavHoxnull(), nullptr;
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavListPtrZavFace faces;
  infra.GetListOfPersistentFacesRepresentation(toReplace, body, faces);
  if (faces.IsEmpty()) return ZavHoxnull(), nullptr;

  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const ZavListPtrZavFace skinFaces = FacesOf(*skin->GetBody());
  const bool onOneSurface = std::all_of(
      faces.begin(), faces.end(), [&](ZavFace* face) { return face->GetSurface()->IsSameAs(faces[1]->GetSurface()); });
  if (skinFaces.Size() == 1 && onOneSurface && HaveSharpBorder(faces, body->GetBody())) {
    const auto bend = ZavCreateFlexibleBRepOperator(GetFactory(), &data, body->GetBody());
    for (ZavFace* face : faces) bend->Append(face, skinFaces[1]->GetSurface());
    if (ZavPersistentBody* result = infra.RunTopOperator(bend.get(), {body}, _SingleModifyContext.get())) return result;
    journal.RemoveAll();
  }
  const auto trim = ZavCreateDynTrimSew(GetFactory(), &data, body->GetBody());
  trim->SetReplacement(faces, skin->GetBody());
  return infra.RunTopOperator(trim.get(), {body}, _SingleModifyContext.get());
}

// Every face that a skin's face stands for takes its surface. Null when a skin stands for nothing.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunFaceReplaceSurface() {
  ZavPersistentBody* body = _InputPersistentBodyAfterRemove;
  if (!body || !body->GetBody()) ZAV_THROW(InvalidInternalData);
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto op = ZavCreateFaceReplaceSurfaceOperator(GetFactory(), &data, body->GetBody());
  ZavListPtrZavFace replaced;
  for (ZavPersistentBody* skin : _PersistentBodiesToSewOnResult) {
    const int before = replaced.Size();
    for (ZavFace* face : FacesOf(*skin->GetBody())) {
      ZavListPtrZavPersistentFace own;
      infra.GetListOfPersistentFacesInContainer({face}, skin, own);
      ZavListPtrZavFace inBody;
      infra.GetListOfPersistentFacesRepresentationByModificationAndCreationAncestors(own, body, inBody);
      for (ZavFace* each : inBody)
        if (replaced.AppendIfAbsent(each) && !each->GetSurface()->IsSameAs(face->GetSurface()))
          op->Append(each, face->GetSurface());
    }
    if (replaced.Size() == before) return nullptr;
  }
  return infra.RunTopOperator(op.get(), {body}, _SingleModifyContext.get());
}

// --- Bodies that are replaced as a whole ------------------------------------------------------------------------

// A closed skin is the result itself, or bounds it; an open one is cut along the old border.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::ReplaceWholeSkin(ZavPersistentBody* skin) {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavPersistentBody* border =
      ZavfynModifyFaceUtil::ComputeBoundingWires(_InputPersistentBodyAfterRemove, _SingleModifyContext.get());
  if (!border && _InputPersistentBodyAfterRemove->GetBody()->IsVolumic())
    return ZavfynModifyFaceUtil::CallCloseOperator(skin, _SingleModifyContext.get());
  if (!border) return skin;
  if (ZavBody* transferred = RunTransfertGeometry(skin->GetBody()))
    return infra.CreatePersistentBodyFromJournal(transferred, {skin, _InputPersistentBodyAfterRemove}, nullptr);
  if (border->GetBody()->GetNbDomains() > 1) throw ZavInternalError("TopOpIntNotImplemented");
  const ZavTopData data(GetSoftwareConfiguration());
  const auto projection =
      ZavCreateTopSmartProject(GetFactory(), &data, border->GetBody(), skin->GetBody(), GetDirectionOfDeformation());
  ZavBody* cutter = infra.RunTopOperatorWithoutCreatePersistentBody(projection.get(), _SingleModifyContext.get());
  infra.RemoveBody(border);
  if (!cutter) return nullptr;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData journaled(GetSoftwareConfiguration(), &journal);
  const auto split =
      ZavCreateTopSplitShell(GetFactory(), &journaled, skin->GetBody(), cutter, ZavHybSelectionMode::SecondSide);
  ZavPersistentBody* result = infra.RunTopOperator(split.get(), {skin}, _SingleModifyContext.get());
  GetFactory()->Remove(cutter);
  return result;
}

// --- Around the edit --------------------------------------------------------------------------------------------

void ZavRiloShapeSingleModifyFaceImpl::RunCreateBorderFaces() {
  ZavListPtrZavPersistentFace others;
  ComputeAdditionalPFaceListForCreateBorderFaces(others);
  ZavPersistentBody* bordered =
      GetLiveInfra().CreateBorderFaces(_InputPersistentBodyAfterRemove, GetNumOperatorId(), _PersistentFacesToModify,
                                       others, _BorderFacesSkinBody, &GetLiveContextWithCheck());
  if (bordered) SetInputPersistentBodyAfterRemove(bordered, nullptr);
}

// Fillets and chamfers within the selection come off and return instead of being edited.
void ZavRiloShapeSingleModifyFaceImpl::TreatmentToRemoveInternalRibbon() {
  const ZavLiveBody* live = GetLiveBodyHox();
  if (!_RemoveRedoInternalRibbonOfUserSelection || !live) return;
  for (int i = _FacesToModify.Size(); i > 0; --i) {
    const ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(_FacesToModify[i]);
    if (feature && feature->IsContextual()) _FacesToModify.RemoveAt(i);
  }
}
