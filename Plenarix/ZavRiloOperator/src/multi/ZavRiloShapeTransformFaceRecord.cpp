// Records and dumps of moved faces of whole bodies.

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeSingleFrame.h"
#include "ZavRiloShapeTransformFaceImpl.h"
#include "ZavRiloShapeTransformFaceOpe.h"

using FaceList = ZavfynTransformFaceInputFaceList;
using Context = ZavfynTransformFaceContext;
using Front = ZavRiloShapeTransformFaceOpe;
using Impl = ZavRiloShapeTransformFaceImpl;

static constexpr short CurrentRecord = 11;

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeTransformFace;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), _Context->options.cloningMode ? 32 : 33);
  AddInputBody(GetFixedBody(), 33);
  AddInputBody(GetUpToBody(), 34);
  RequireDefinitionOfOtherInputBodies();
  ZavRiloShapeModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::WriteInput(ZavMathStream& stream) {
  const auto& options = _Context->options;
  const bool first = FirstWriteInput(stream);
  if (first) ZavRiloShapeModifyFaceImpl::WriteInput(stream);
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(CurrentRecord, "iVersion");
  if (first) stream.WriteLong(_InputFacesForReplay.Size(), "NbFacesToTransform");
  if (first)
    for (const ZavFace* face : _InputFacesForReplay) stream.WriteObject(face, "");
  stream.Write(options.faceTransformation, "FaceTransformation");
  stream.WriteBoolean(options.duplicateMode, "DuplicateMode");
  stream.WriteLong(options.nbInstances, "NbInstances");
  stream.WriteBoolean(options.pasteMode, "PasteMode");
  stream.WriteObject(GetFixedBody(), "");
  stream.WriteLong(options.pasteType, "");
  stream.WriteBoolean(options.tryToCloseForPasteMode, "GetTryToCloseForPasteMode");
  stream.WriteBoolean(options.drepPattern, "DrepPattern");
  _RevolPrism.Write(stream);
  stream.WriteBoolean(options.cloningMode, "CloningMode");
  stream.WriteObject(GetUpToBody(), "");

  ZavListPtr<const FaceList> others;
  for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetFaceLists(), list));)
    if (!list->repeats && (list->kind == FaceList::Skin || !list->HasSameList(GetInputFacesToModify())))
      others.Append(list);
  stream.WriteLong(others.Size(), "NbOtherTransformations");
  for (const FaceList* list : others) {
    stream.WriteObjects(list->faces, "");
    stream.Write(list->transformation, "Transfo");
    stream.WriteObject(list->skin, "");
  }
  WriteModifyFaceInput(stream);
  stream.CloseWriteStreamHeader();
}

// Before their tags were written, the faces were the objects that follow the body.
static void ReadFaces(ZavMathStream& stream, const ZavRecordedOperator& record, ZavListPtrZavFace& faces) {
  const int count = record.version >= 2 ? stream.ReadCount("NbFacesToTransform") : 0;
  for (int i = 0; i < count; ++i) faces.Append(stream.ReadObject<ZavFace>(*record.inputs.factory, ""));
  if (record.version >= 2) return;
  std::int32_t old = 0;
  stream.ReadLong(old, "NbFacesToTransform");
  if (old < 0 || old >= record.inputs.inputs.Size()) ZAV_THROW(InvalidInputData);
  for (int i = 1; i <= old; ++i) faces.Append(ZavCast<ZavFace>(record.inputs.inputs[i + 1]));
}

namespace {

// What every record of a stream tells.
struct Values {
  Context::Options options;
  std::int32_t instances = 0, pasteType = 0;
  ZavBody *fixedBody = nullptr, *upTo = nullptr;
  ZavfynRevolPrismData filling;

  void Read(ZavMathStream& stream, const ZavRecordedOperator& record);
  void Apply(Front& front, ZavMathStream& stream, const ZavRecordedOperator& record) const;
};

}  // namespace

void Values::Read(ZavMathStream& stream, const ZavRecordedOperator& record) {
  const ZavGeoFactory& factory = *record.inputs.factory;
  const short version = record.version;
  stream.Read(options.faceTransformation, "FaceTransformation");
  ZavXScale(options.faceTransformation, record.scale);
  stream.ReadBoolean(options.duplicateMode, "DuplicateMode");
  stream.ReadLong(instances, "NbInstances");
  if (version >= 2) {
    stream.ReadBoolean(options.pasteMode, "PasteMode");
    fixedBody = stream.ReadObject<ZavBody>(factory, "");
    stream.ReadLong(pasteType, "");
  }
  if (version >= 3) stream.ReadBoolean(options.tryToCloseForPasteMode, "GetTryToCloseForPasteMode");
  if (version >= 4) stream.ReadBoolean(options.drepPattern, "DrepPattern");
  if (version >= 8) filling.Read(stream, record.scale);
  if (version == 6 || version == 7) filling.ReadMode(stream);
  if (version == 7) stream.ReadDouble(filling.angle, "RevolAngle");
  if (version >= 9) stream.ReadBoolean(options.cloningMode, "CloningMode");
  if (version >= 10) upTo = stream.ReadObject<ZavBody>(factory, "");
}

void Values::Apply(Front& front, ZavMathStream& stream, const ZavRecordedOperator& record) const {
  const ZavGeoFactory& factory = *record.inputs.factory;
  Impl& implementation = *ZavImplementationOf<Impl>(front);
  implementation.SetCloningMode(options.cloningMode);
  implementation.GetRevolPrismData() = filling;
  if (options.pasteMode)
    front.SetTryToCloseForPasteMode(options.tryToCloseForPasteMode);
  else if (options.duplicateMode)
    front.SetNbDuplicatedInstances(instances, options.drepPattern);
  if (upTo) front.SetUpToBody(options.faceTransformation, upTo);
  for (int left = record.version >= 11 ? stream.ReadCount("NbOtherTransformations") : 0; left > 0; --left) {
    ZavListPtrZavFace others;
    ZavMathTransformation other;
    stream.ReadObjects(factory, others, "");
    stream.Read(other, "Transfo");
    ZavXScale(other, record.scale);
    if (auto* skin = stream.ReadObject<ZavBody>(factory, ""))
      front.AppendSkinResult(others, skin);
    else
      front.AppendOtherTransformation(others, other);
  }
  if (record.version >= 5) Impl::ReadModifyFaceInput(front, stream, factory);
  stream.CloseReadStreamHeader();
}

std::unique_ptr<Front> ZavLoadRiloShapeTransformFace(ZavMathStream& stream, double scale) {
  ZavRecordedOperator record;
  if (!record.Open(stream, CurrentRecord, scale)) return nullptr;
  ZavListPtrZavFace faces;
  Values values;
  ReadFaces(stream, record, faces);
  faces.RemoveNulls();
  values.Read(stream, record);
  ZavBody* body = record.inputs.GetBody();
  const ZavMathTransformation& move = values.options.faceTransformation;
  auto front = values.options.pasteMode
                   ? ZavCreateRiloShapeTransformFaceOpe(record.inputs.factory, &record.inputs.data, body,
                                                        values.fixedBody, move, values.pasteType)
                   : ZavCreateRiloShapeTransformFaceOpe(record.inputs.factory, &record.inputs.data, body, faces, move,
                                                        values.filling.mode);
  if (!front) return nullptr;
  front->SetHoxXJWScaleManager(new ZavHoxXJWScaleManager(scale));
  values.Apply(*front, stream, record);
  return front;
}
ZAV_REPLAY_LOADER(RiloShapeTransformFace)

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  ZavRecordedOperator record;
  if (!record.OpenNext(stream, CurrentRecord, *this)) return false;
  Values values;
  values.Read(stream, record);
  SetMathTransformation(values.options.faceTransformation);
  values.Apply(*this, stream, record);
  return true;
}

// --- Dumps ------------------------------------------------------------------------------------------------------

static const char* YesNo(bool value) {
  return value ? "TRUE" : "FALSE";
}

void Impl::Dump(ZavHoxOutput& output) {
  const auto& options = _Context->options;
  DumpOperatorName(output, "ZavRiloShapeTransformFaceOpe");
  if (const ZavBody* upTo = GetUpToBody()) output << "_pUpToBody = tag" << upTo->GetTag() << "\n\n";
  if (options.duplicateMode)
    output << "  _DuplicateMode  = TRUE\n  _NbInstances    = " << options.nbInstances
           << "\n  _DRepPattern    = " << YesNo(options.drepPattern) << "\n\n";
  if (options.cloningMode) output << "  _CloningMode   =  TRUE\n";
  if (options.pasteMode) {
    static const char* const types[] = {"0 : automatic recognition", "1 : depression", "2 : protrusion",
                                        "3 : fullDomain (no sewing)"};
    const bool known = options.pasteType >= Context::Automatic && options.pasteType <= Context::FullDomain;
    output << "  _PasteMode      =  TRUE\n  _FixedBodyForPasteMode = "
           << (GetFixedBody() ? GetFixedBody()->GetTag() : 0)
           << "\n  _ExplicitConfigurationTypeForPasteMode = " << (known ? types[options.pasteType] : "input error")
           << "\n  _TryToCloseForPasteMode = " << YesNo(options.tryToCloseForPasteMode) << "\n\n";
  }
  _RevolPrism.Dump(output);
  output << "  _Transformation = ";
  options.faceTransformation.Dump(output);
  const ZavListPtrZavFace& faces = GetInputFacesToModify();
  output << "\n\n  _InputFacesToModify.Size = " << faces.Size() << "\n# -----------------------------\n";
  for (int i = 1; i <= faces.Size() && faces.Size() < 100; ++i)
    output << "  _InputFacesToModify[" << i << "] = " << faces[i]->GetTag() << "\n";
  output << "\n";
  ZavRiloShapeModifyFaceImpl::Dump(output);
}

void Impl::DumpOutput(ZavHoxOutput& output) {
  static constexpr const char* line = "------------------------------\n";
  ZavRiloShapeModifyFaceImpl::DumpOutput(output);
  const auto& options = _Context->options;
  if (options.pasteMode) {
    ZavListPtrZavDomain domains;
    ComputeTransformedDomainList(domains);
    output << line << "\ntranformedDomainList";
    for (const ZavDomain* domain : domains) output << " " << domain->GetTag();
    output << "\n" << line;
  } else if (options.duplicateMode) {
    output << line << "Level of pattern : " << static_cast<int>(GetDRepPatternLevel()) << "\n" << line;
  }
}
