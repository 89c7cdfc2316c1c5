#include "ZavRiloShapeTransformFaceImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"

using FaceList = ZavfynTransformFaceInputFaceList;

ZavRiloShapeTransformFaceImpl::ZavRiloShapeTransformFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                                             ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces,
                                                             const ZavMathTransformation& transformation,
                                                             ZavRiloShapeRevolPrismMode mode)
    : ZavRiloShapeModifyFaceImpl(factory, bodies, configuration) {
  Start(faces, transformation, mode);
}

ZavRiloShapeTransformFaceImpl::ZavRiloShapeTransformFaceImpl(ZavGeoFactory* factory, const Bodies& bodies,
                                                             ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
                                                             const ZavListPtrZavFace& faces,
                                                             const ZavMathTransformation& transformation,
                                                             ZavRiloShapeRevolPrismMode mode)
    : ZavRiloShapeModifyFaceImpl(factory, bodies, configuration, infra) {
  Start(faces, transformation, mode);
}

void ZavRiloShapeTransformFaceImpl::Start(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
                                          ZavRiloShapeRevolPrismMode mode) {
  _Context = std::make_unique<ZavfynTransformFaceContext>(*GetInputBodyWithCheck(), this);
  _Context->options.faceTransformation = transformation;
  _RevolPrism.mode = mode;
  SetInputFacesToModify(faces);
}

void ZavRiloShapeTransformFaceImpl::AppendOtherTransformation(const ZavListPtrZavFace& faces,
                                                              const ZavMathTransformation& transformation) {
  _Context->RecordFaces(faces, FaceList::Transformation).transformation = transformation;
}

void ZavRiloShapeTransformFaceImpl::SetUpToBody(const ZavMathTransformation& transformation, ZavBody* body) {
  if (body && !_RevolPrism.AllowsUpToBody()) ZAV_THROW(InternalOperator);
  _Context->options.faceTransformation = transformation;
  SetUpToPersistentBody(body ? AppendInputBodyInPersistentCellInfra(body) : nullptr);
  if (body && !GetUpToPersistentBody()) ZAV_THROW(InvalidInternalData);
  SetFullyDefinedForInputAndOutputObjects(false);
}

// The main move is one list among the others; a further run takes its new value.
bool ZavRiloShapeTransformFaceImpl::JustBeforeRunPersistentOperator() {
  if (!ZavRiloShapeModifyFaceImpl::JustBeforeRunPersistentOperator()) return false;
  FaceList& main = _Context->RecordFaces(GetInputFacesToModify(), FaceList::Transformation);
  main.transformation = _Context->options.faceTransformation;
  main.revolPrism = _RevolPrism;
  main.upToBody = GetUpToPersistentBody();
  return true;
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

// --- One mover for each domain ------------------------------------------------------------------------------------------------------

ZavListPtrZavFace ZavRiloShapeTransformFaceImpl::GetLocalFaces(ZavPersistentBody* part, const ZavListPtrZavFace& faces) const {
  ZavListPtrZavFace local;
  GetLocalListOfFacesToModify(part, local, &faces);
  return local;
}

void ZavRiloShapeTransformFaceImpl::CreateSingleOperators() {
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    bool any = false;
    for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetFaceLists(), list));)
      any |= !GetLocalFaces(GetSingleInputPBodyWithoutLiveCheck(i), list->faces).IsEmpty();
    if (!any) {
      AppendInteface(nullptr, GetSingleInputPBodyWithoutLiveCheck(i));
      continue;
    }
    ZavPersistentBody* part = GetSingleInputPBodyWithLiveCheck(i);
    const ZavTopData data = CreateTopDataForSon();
    auto son = ZavCreateRiloShapeSingleTransformFaceOpe(GetFactory(), &data, part, ZavListPtrZavFace(), ZavMathTransformation(),
                                                        &GetLiveInfra(), _RevolPrism);
    if (son && _Context->options.duplicateMode)
      son->SetNbDuplicatedInstances(_Context->options.nbInstances, _Context->options.drepPattern);
    if (son && IsFromNonManifoldLump(i)) son->SetFromNonManifoldLump(true);
    if (son) son->SetHasToReplicate();
    TransfertDataToSonOperator(son.get());
    AppendInteface(std::move(son), part);
  }
  TransfertInputToSingleOperators();
}

void ZavRiloShapeTransformFaceImpl::TransfertInputToSingleOperators() {
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    ZavRiloShapeOperator* op = GetSingleOperator(i);
    ZavRiloShapeSingleTransformFaceOpe* son = op ? op->CastToSingleTransformFaceOpe() : nullptr;
    if (!son) continue;
    for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetFaceLists(), list));) {
      const ZavListPtrZavFace faces = GetLocalFaces(GetSingleInputPBodyWithoutLiveCheck(i), list->faces);
      if (!faces.IsEmpty()) son->AppendOtherTransformation(faces, list->transformation, list->revolPrism, list->upToBody);
    }
  }
}

// --- Records ------------------------------------------------------------------------------------------------------------------------

const ZavString* ZavRiloShapeTransformFaceImpl::GetOperatorId() const { return &OperatorIdentifiers::RiloShapeTransformFace; }

void ZavRiloShapeTransformFaceImpl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  AddInputBody(GetUpToBody(), 34);
  RequireDefinitionOfOtherInputBodies();
  ZavRiloShapeModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

void ZavRiloShapeTransformFaceImpl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeModifyFaceImpl::WriteInput(stream);
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(10, "iVersion");
  stream.WriteObjects(_InputFacesForReplay, "FacesToTransform");
  stream.Write(_Context->options.faceTransformation, "FaceTransformation");
  stream.WriteBoolean(_Context->options.duplicateMode, "DuplicateMode");
  stream.WriteLong(_Context->options.nbInstances, "NbInstances");
  stream.WriteBoolean(_Context->options.drepPattern, "DrepPattern");
  _RevolPrism.Write(stream);
  stream.WriteObject(GetUpToBody(), "UpToBody");
  ZavListPtr<const FaceList> others;
  for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetFaceLists(), list));)
    if (!list->HasSameList(GetInputFacesToModify())) others.Append(list);
  stream.WriteLong(others.Size(), "NbOtherTransformations");
  for (const FaceList* list : others) {
    stream.WriteObjects(list->faces, "");
    stream.Write(list->transformation, "Transfo");
  }
  WriteModifyFaceInput(stream);
  stream.CloseWriteStreamHeader();
}

void ZavRiloShapeTransformFaceImpl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "ZavRiloShapeTransformFaceOpe");
  if (const ZavBody* upTo = GetUpToBody()) output << "_pUpToBody = tag" << upTo->GetTag() << "\n\n";
  if (_Context->options.duplicateMode)
    output << "  _DuplicateMode  = TRUE\n  _NbInstances    = " << _Context->options.nbInstances
           << "\n  _DRepPattern    = " << _Context->options.drepPattern << "\n\n";
  _RevolPrism.Dump(output);
  output << "  _Transformation = ";
  _Context->options.faceTransformation.Dump(output);
  const ZavListPtrZavFace& faces = GetInputFacesToModify();
  output << "\n\n  _InputFacesToModify.Size = " << faces.Size() << "\n# -----------------------------\n";
  for (int i = 1; i <= faces.Size() && faces.Size() < 100; ++i)
    output << "  _InputFacesToModify[" << i << "] = " << faces[i]->GetTag() << "\n";
  output << "\n";
  ZavRiloShapeModifyFaceImpl::Dump(output);
}
