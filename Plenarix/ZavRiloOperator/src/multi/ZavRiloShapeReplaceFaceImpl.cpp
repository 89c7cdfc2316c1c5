#include "ZavRiloShapeReplaceFaceImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyUtil.h"

using Impl = ZavRiloShapeReplaceFaceImpl;

Impl::ZavRiloShapeReplaceFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                  ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration),
      _FacesGivenAtCreation(faces),
      _Skins(*GetInputBodyWithCheck(), this, configuration) {
  SetInputFacesToModify(faces);
  SetKeepAllSelectedRibbons(true);
}

Impl::ZavRiloShapeReplaceFaceImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                                  ZavRiloInfra& infra, const ZavListPtrZavFace& faces)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration, infra),
      _FacesGivenAtCreation(faces),
      _Skins(*GetInputBodyWithCheck(), this, configuration) {
  SetInputFacesToModify(faces);
  SetKeepAllSelectedRibbons(true);
}

// --- Inputs -----------------------------------------------------------------------------------------------------

bool Impl::AppendSkin(const ZavListPtrZavFace& faces, ZavPersistentBody* skin, const ZavListPtrZavFace* skinFaces,
                      const ZavHoxJournalList* journal) {
  if (!skin || faces.IsEmpty()) return false;
  _Skins.ResetProcessedFlags();  // so that the last skin counts
  if (!_Skins.AppendReplaceFaceInputData(faces, GetPersistentCellInfra(), {skin, skinFaces, journal, false}))
    return false;
  AddInputFacesToModify(faces.Difference(GetInputFacesToModify()));
  _FacesToModify.AppendIfAbsent(faces);
  SetFullyDefinedForInputAndOutputObjects(false);
  return true;
}

void Impl::AppendReplaceFaceInputData(const ZavListPtrZavFace& faces, ZavBody* skin, const ZavListPtrZavFace* skinFaces,
                                      const ZavHoxJournalList* journal) {
  AppendSkin(faces, skin ? GetPersistentCellInfra()->AppendInputBody(skin) : nullptr, skinFaces, journal);
}

void Impl::GetInputCells(int i, ZavListPtrZavCell& cells) const {
  cells = ZavListPtrZavCell(_Skins.GetInputFaces(i));
}

void Impl::RepeatFirstInputOn(ZavPersistentBody*, const ZavListPtrZavCell& cells) {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  _Skins.AppendReplaceFaceInputData(
      faces, GetPersistentCellInfra(),
      {_Skins.GetSubstituteBody(1), _Skins.GetInputFaceList(1), _Skins.GetInputJournal(1), true, true});
}

// The image of the faces gets a copy of the skin, as it looks from there.
bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  ZavListPtrZavCell cells;
  GetInputCells(i, cells);
  ZavListPtrZavFace faces, images;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  navigator.ReplicateCells(faces, images);
  images.Remove(GetFacesToModify().Difference(GetReplicatedFaces()));
  if (images.IsEmpty()) return false;

  ZavHoxJournalList copies(GetSoftwareConfiguration());
  ZavPersistentBody* image = navigator.ReplicateSkin(_Skins.GetSubstituteBody(i), faces, &copies);
  ZavListPtrZavFace skinFaces;
  if (const ZavListPtrZavFace* given = _Skins.GetInputFaceList(i))
    ZavRiloShapeUtilities::GetLastFaces(*given, &copies, skinFaces);
  if (!image ||
      !_Skins.AppendReplaceFaceInputData(images, GetPersistentCellInfra(), {image, &skinFaces, nullptr, true}))
    return false;
  _FacesToModify.AppendIfAbsent(images);
  StoreImagesOnOtherBodies(ZavListPtrZavCell(images));
  return true;
}

void Impl::GetPersistentBodiesNecessaryForNextRun(Bodies& bodies) const {
  _Skins.GetAllSubstituteBodies(bodies);
  ZavRiloShapeInputsImpl::GetPersistentBodiesNecessaryForNextRun(bodies);
}

// --- One transformation for each domain -------------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  const ZavTopData data = CreateTopDataForSon();
  auto son = ZavCreateRiloShapeSingleTransformFaceOpe(GetFactory(), &data, part, {}, {}, &GetLiveInfra());
  // All instances are edited at once: none has to come off.
  son->GetLiveImplementation()->CastToZavRiloShapeSingleModifyFaceImpl()->SetAllowPatternRemoveRedo(false);
  return son;
}

void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  const ZavListPtrZavFace* skinFaces = _Skins.GetInputFaceList(i);
  son.CastToSingleTransformFaceOpe()->AppendSkinResult(
      faces, _Skins.GetSubstituteBody(i), skinFaces ? *skinFaces : ZavListPtrZavFace(), _Skins.GetInputJournal(i));
}

void Impl::HandOverOptions(ZavRiloShapeOperator& op) {
  ZavRiloShapeSingleTransformFaceOpe& son = *op.CastToSingleTransformFaceOpe();
  son.SetNeedLaydownInitMode(_NeedLaydownInit);
  son.SetTrustMatterSideMode(_Skins.GetTrustMatterSideMode());
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeReplaceFace;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  for (int i = 1; i <= GetNbInput(); ++i)
    AddInputBody(_Skins.GetSubstituteBody(i)->GetBody(), _Skins.GetInputJournal(i) ? 34 : 33);
  RequireDefinitionOfOtherInputBodies();
  ZavRiloShapeInputsImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.CountedObjects(faces, "NbFacesToReplace", "FaceToModifyTag");
  if (record.Before(5)) {  // one skin for all of them
    ZavfynReplaceFaceInputData::Data only{faces, nullptr, nullptr, {}};
    record.Object(only.skin, "SubstituteSkinBodyTag");
    if (record.Since(3))
      only.journal = ZavfynBodyUtil::UnStreamJournal(record.GetStream(), record.GetFactory(), nullptr);
    if (only.skin) skins.push_back(only);
  }
  if (record.Since(4)) {
    std::vector<ZavfynReplaceFaceInputData::Data> further = skins;
    const auto items = [&] { record.Items(further, "NbReplaceFaceInputData"); };
    if (record.Section(2, items) >= 2) record.Flag(trustMatterSide, "TrustMatterSideMode");
    if (record.IsReading()) skins.insert(skins.end(), further.begin(), further.end());
  }
  if (record.Since(2)) others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeInputsImpl::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_FacesGivenAtCreation, _Skins.GetInputsToRecord(), _Skins.GetTrustMatterSideMode(),
                                ZavRiloShapeModifyFaceInputs(*this)});
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "ReplaceFace");
  output << "\n";
  ZavDumpSelectedFaces(output, GetInputFacesToModify());
  output << "\n";
  _Skins.Dump(output);
  ZavRiloShapeInputsImpl::Dump(output);
}
