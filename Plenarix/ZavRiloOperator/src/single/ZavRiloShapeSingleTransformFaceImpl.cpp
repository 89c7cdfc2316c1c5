#include "ZavRiloShapeSingleTransformFaceImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavGlobalDRepModification.h"
#include "ZavHoxOutput.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavfynLiveContext.h"
#include "ZavfynTransformFaceEngine.h"

#include <algorithm>

using FaceList = ZavfynTransformFaceInputFaceList;
using CellList = ZavfynTransformFaceInputCellList;

// --- Construction and inputs ------------------------------------------------------------------------------------------------------

ZavRiloShapeSingleTransformFaceImpl::ZavRiloShapeSingleTransformFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                                                         ZavSoftwareConfiguration* configuration,
                                                                         const ZavListPtrZavFace& faces,
                                                                         const ZavMathTransformation& transformation,
                                                                         const ZavfynRevolPrismData& data)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration) {
  Start(faces, transformation, data);
}

ZavRiloShapeSingleTransformFaceImpl::ZavRiloShapeSingleTransformFaceImpl(
    ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies, ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
    const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation, const ZavfynRevolPrismData& data)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration, infra) {
  Start(faces, transformation, data);
}

ZavRiloShapeSingleTransformFaceImpl::~ZavRiloShapeSingleTransformFaceImpl() = default;

void ZavRiloShapeSingleTransformFaceImpl::Start(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
                                                const ZavfynRevolPrismData& data) {
  _Context = std::make_unique<ZavfynTransformFaceContext>(*GetInputBodyWithCheck(), this);
  SetInputFacesToModify(faces);
  SetMathTransformation(transformation, data);
}

void ZavRiloShapeSingleTransformFaceImpl::SetMathTransformation(const ZavMathTransformation& transformation,
                                                                const ZavfynRevolPrismData& data) {
  _Context->options.faceTransformation = transformation;
  if (GetInputFacesToModify().IsEmpty()) return;
  // The list of the main move is the first one, whatever was added to it since.
  FaceList* first = ZavfynAlgoElt::Next<FaceList>(_Context->GetFaceLists(), nullptr);
  FaceList& list = first && first->kind == FaceList::Transformation
                       ? *first
                       : _Context->RecordFaces(GetInputFacesToModify(), FaceList::Transformation);
  list.transformation = transformation;
  list.revolPrism = data;
}

// --- The run ----------------------------------------------------------------------------------------------------------------------

void ZavRiloShapeSingleTransformFaceImpl::TreatmentBeforeRemoveFeature() {
  const auto& options = _Context->options;
  if (!options.pasteMode && !options.duplicateMode) _Context->ExtendInputFaceListToInvariant(GetInputBodyWithCheck());
  RefuseMovesOfFeaturesAlone();
  _Context->GetAllInputFacesList(_FacesToModify);
  FillInTheFacesToModifyWithCellManifoldData();
  if (GetLiveBodyHox() && (options.duplicateMode || _Context->HasRevolPrism())) ThrowIfBelongsToOffsetGroup();
}

// A fillet or a chamfer has no place of its own: it goes where its neighbours are.
void ZavRiloShapeSingleTransformFaceImpl::RefuseMovesOfFeaturesAlone() {
  const ZavLiveBody* live = GetInputBody()->GetLiveBody();
  if (!live || _Context->GetFaceLists()->GetNbElts() != 1) return;
  const FaceList* list = ZavfynAlgoElt::Next<FaceList>(_Context->GetFaceLists(), nullptr);
  if (list->kind == FaceList::Transformation && list->transformation.IsIdentity()) return;
  const auto isFeature = [&](const ZavFace* face) {
    const ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(face);
    return feature && (feature->IsATypeOf(ZavTypeId_BoneFillet) || feature->IsATypeOf(ZavTypeId_BoneChamfer));
  };
  const ZavListPtrZavFace& faces = GetInputFacesToModify();
  if (faces.IsEmpty() || !std::all_of(faces.begin(), faces.end(), isFeature)) return;
  GetPersistentCellInfra()->SetLastError("TopOpInNoContextualMoveLiveOpe_ERR_8414", ZavListPtrZavCell(faces));
  ZAV_THROW(InternalOperator);
}

void ZavRiloShapeSingleTransformFaceImpl::ComputePersistentFacesForRemoveFeature(ZavListPtrZavPersistentFace& faces) {
  ZavListPtrZavFace moving;
  _Context->GetAllInputFacesList(moving);
  CreatePersistentFacesList(moving, faces);
}

int ZavRiloShapeSingleTransformFaceImpl::RunFirstPassSpecificPart() {
  if (_Context->options.cloningMode) SetCreationModeForJournal(true);
  _Context->SetInputWorkPersistentBody(GetInputPersistentBodyAfterRemove());
  _Context->SetInputPersistentBodyWithRibbons(GetInputPersistentBody());
  if (!_Engine) _Engine = std::make_unique<ZavfynTransformFaceEngine>(*_Context);
  return 0;
}

int ZavRiloShapeSingleTransformFaceImpl::RunAllPassZavRiloShapeOperator() {
  if (!_Engine) ZAV_THROW(InvalidInternalData);
  _Context->options.runOptions = GetRunOptions();
  ZavPersistentBody* result = nullptr;
  const int status = _Engine->RunAllPassZavRiloShapeOperator(result);
  if (status && !_Engine->GetPersistentFacesForNextRemoveFeature().IsEmpty())
    SetPersistentFacesForNextRemoveFeature(_Engine->GetPersistentFacesForNextRemoveFeature());
  SetResultBeforeRedoFeature(result);
  return status;
}

bool ZavRiloShapeSingleTransformFaceImpl::IsFullDomainMove(ZavMathTransformation& transformation) const {
  return _Engine && _Engine->IsFullDomainMove(transformation);
}

void ZavRiloShapeSingleTransformFaceImpl::RunOnlyMovingFacesForBestResult() {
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
  if (!_Context->options.isoTopologicalBuildOnly) return;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  GetPersistentCellInfra()->FillHoxJournal(GetResultBeforeRedoFeature(), &journal, GetInputPersistentBodies());
  for (const ZavHoxJournalItem* item = journal.Next(nullptr); item; item = journal.Next(item))
    if (item->GetType() != ZavJournal_Modification || item->GetFirstObjs().Size() != 1 || item->GetLastObjs().Size() != 1)
      ZAV_THROW(InvalidInternalData);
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
  return ZavCreateRiloShapeSingleTransformFaceOpe(GetFactory(), &data, extract, faces, _Context->options.faceTransformation,
                                                  &GetLiveInfra());
}

void ZavRiloShapeSingleTransformFaceImpl::GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas) {
  for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetFaceLists(), list));)
    areas.push_back(ZavListPtrZavCell(list->faces));
}

// --- Records ------------------------------------------------------------------------------------------------------------------------

const ZavString* ZavRiloShapeSingleTransformFaceImpl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleTransformFace;
}

void ZavRiloShapeSingleTransformFaceImpl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), _Context->options.cloningMode ? 32 : 33);
  for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetFaceLists(), list));) AddInputBody(list->skin, 33);
  ZavRiloShapeSingleModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

static constexpr short CurrentRecord = 16;

void ZavRiloShapeSingleTransformFaceImpl::WriteInput(ZavMathStream& stream) {
  const auto& options = _Context->options;
  ZavRiloShapeSingleModifyFaceImpl::WriteInput(stream);
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(CurrentRecord, "iVersion");
  stream.WriteObjects(_InputFacesForReplay, "");
  stream.Write(options.faceTransformation, "FaceTransformation");
  stream.WriteBoolean(options.duplicateMode, "DuplicateMode");
  stream.WriteLong(options.nbInstances, "NbInstances");
  stream.WriteBoolean(options.drepPattern, "DrepPattern");
  stream.WriteBoolean(options.isoTopologicalBuildOnly, "IsoTopologicalBuildOnly");
  stream.WriteBoolean(options.powerClosedMode, "powerClosedMode");

  stream.WriteLong(_Context->GetFaceLists()->GetNbElts(), "NbOtherFacesList");
  for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetFaceLists(), list));) {
    stream.WriteShort(list->kind, "Kind");
    stream.Write(list->transformation, "Transfo");
    stream.WriteObjects(list->faces, "");
    stream.WriteObject(list->skin, "");
    stream.WriteObject(list->surface, "");
    stream.WriteShort(list->orientation, "SurfOrientation");
    list->revolPrism.Write(stream);
  }
  for (ZavfynChainMaster* chain : {_Context->GetEdgeLists(), _Context->GetVertexLists()}) {
    stream.WriteLong(chain->GetNbElts(), "NbOtherCellsList");
    for (const CellList* list = nullptr; (list = ZavfynAlgoElt::Next(chain, list));) {
      stream.Write(list->transformation, "Transfo");
      stream.WriteObjects(list->cells, "");
    }
  }
  stream.WriteBoolean(options.patternPowerClosedMode, "patternPowerClosedMode");
  stream.WriteBoolean(options.cloningMode, "CloningMode");
  stream.WriteBoolean(options.trustMatterSideMode, "trustMatterSideMode");
  stream.CloseWriteStreamHeader();
}

// What follows the options that the creation needs. Lengths grow with the replay's scale.
void ZavRiloShapeSingleTransformFaceImpl::ReadInput(ZavMathStream& stream, short) {
  auto& options = _Context->options;
  const ZavGeoFactory& factory = *GetFactory();
  for (int left = stream.ReadCount("NbOtherFacesList"); left > 0; --left) {
    short kind = FaceList::Transformation;
    ZavMathTransformation transformation;
    ZavListPtrZavFace faces;
    stream.ReadShort(kind, "Kind");
    stream.Read(transformation, "Transfo");
    ZavXScale(transformation, GetScaleRatio());
    stream.ReadObjects(factory, faces, "");
    if (kind < FaceList::Skin || kind > FaceList::SurfaceAndTransformation || faces.Contains(nullptr)) ZAV_THROW(InvalidInputData);
    FaceList& list = _Context->RecordFaces(faces, static_cast<FaceList::Kind>(kind));
    list.transformation = transformation;
    list.skin = stream.ReadObject<ZavBody>(factory, "");
    list.surface = stream.ReadObject<ZavSurface>(factory, "");
    stream.ReadShort(list.orientation, "SurfOrientation");
    list.revolPrism.Read(stream, GetScaleRatio());
    if (kind == FaceList::Transformation) AddInputFacesToModify(faces);
  }
  for (const int dimension : {1, 0})
    for (int left = stream.ReadCount("NbOtherCellsList"); left > 0; --left) {
      ZavMathTransformation transformation;
      ZavListPtrZavCell cells;
      stream.Read(transformation, "Transfo");
      ZavXScale(transformation, GetScaleRatio());
      stream.ReadObjects(factory, cells, "");
      _Context->RecordCells(cells, dimension).transformation = transformation;
    }
  stream.ReadBoolean(options.patternPowerClosedMode, "patternPowerClosedMode");
  options.powerClosedMode |= options.patternPowerClosedMode;
  stream.ReadBoolean(options.cloningMode, "CloningMode");
  stream.ReadBoolean(options.trustMatterSideMode, "trustMatterSideMode");
}

void ZavRiloShapeSingleTransformFaceImpl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleModifyFaceImpl::Dump(output);
  _Context->Dump(output);
  const ZavListPtrZavFace& faces = GetInputFacesToModify();
  output << "  _InputFacesToModify.Size = " << faces.Size() << "\n# -----------------------------\n";
  for (int i = 1; i <= faces.Size(); ++i) output << "  _InputFacesToModify[" << i << "] = " << faces[i]->GetTag() << "\n";
  output << "\n";
}
