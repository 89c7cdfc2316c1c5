// Records and dumps of moved faces.

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavGlobalDRepModification.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeSingleFrame.h"
#include "ZavRiloShapeSingleTransformFaceImpl.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavfynBodyUtil.h"

using FaceList = ZavfynTransformFaceInputFaceList;
using CellList = ZavfynTransformFaceInputCellList;
using Front = ZavRiloShapeSingleTransformFaceOpe;
using Impl = ZavRiloShapeSingleTransformFaceImpl;

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleTransformFace;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), _Context->options.cloningMode ? 32 : 33);
  AddInputBody(GetFixedBodyForRebuildLimitation(), 33);
  for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetFaceLists(), list));)
    AddInputBody(list->skin, 33);
  ZavRiloShapeSingleModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

// --- Writing ----------------------------------------------------------------------------------------------------

static void WriteFaces(ZavMathStream& stream, const FaceList& list) {
  stream.Write(list.transformation, "Transfo");
  stream.WriteObjects(list.faces, "");
  stream.WriteObject(list.skin, "");
  ZavfynBodyUtil::StreamJournal(stream, list.journal.get());
  stream.WriteObject(list.surface, "");
  if (list.surface) {
    double limits[4];
    list.limits.GetExtremities(limits[0], limits[1], limits[2], limits[3]);
    stream.Write(ZavListValDouble{limits[0], limits[1], limits[2], limits[3]}, "SurLimits");
    stream.WriteLong(list.orientation, "SurfOrientation");
  }
  list.revolPrism.Write(stream);
  if (!list.skin) return;
  stream.WriteBoolean(!list.skinFaces.IsEmpty(), "");
  if (!list.skinFaces.IsEmpty()) stream.WriteObjects(list.skinFaces, "");
}

static void WriteCells(ZavMathStream& stream, const CellList& list, int dimension) {
  stream.Write(list.transformation, "Transfo");
  stream.WriteObjects(list.cells, "");
  if (dimension == 0) {
    stream.WriteBoolean(list.point.has_value(), "MathPointType");
    if (list.point) stream.Write(*list.point, "MathPoint");
    return;
  }
  stream.WriteObject(list.curve, "");
  if (!list.curve) return;
  stream.Write(ZavListValDouble{list.limits.GetLow(), list.limits.GetHigh()}, "CrvLimits");
  stream.WriteLong(list.orientation, "ECOrientation");
}

static void WriteModifications(ZavMathStream& stream, const ZavGlobalDRepModification* wishes) {
  stream.WriteBoolean(wishes != nullptr, "GlobalDRepModificationExists");
  if (!wishes) return;
  stream.WriteLong(wishes->Size(), "NbModifications");
  for (int i = 1; i <= wishes->Size(); ++i) {
    const ZavOneDRepModification& wish = *wishes->Get(i);
    stream.WriteObject(wish.GetBody(), "");
    stream.WriteObject(wish.GetManifold(), "");
    stream.WriteLong(wish.GetParameterId(), "ParameterId");
    stream.WriteLong(wish.GetValue(), "Value");
  }
}

void Impl::WriteInput(ZavMathStream& stream) {
  const auto& options = _Context->options;
  const bool first = FirstWriteInput(stream);
  if (first) ZavRiloShapeSingleModifyFaceImpl::WriteInput(stream);
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(CurrentRecord, "iVersion");
  if (first) stream.WriteObjects(_InputFacesForReplay, "");
  stream.Write(options.faceTransformation, "FaceTransformation");
  stream.WriteBoolean(options.duplicateMode, "DuplicateMode");
  const bool givenInstances = options.pasteMode && options.duplicateMode;
  const int instances = givenInstances ? static_cast<int>(options.instanceTransformations.size()) : options.nbInstances;
  stream.WriteLong(instances, "NbInstances");
  stream.WriteBoolean(options.pasteMode, "PasteMode");
  stream.WriteObject(options.fixedBody ? options.fixedBody->GetBody() : nullptr, "");
  stream.WriteLong(options.pasteType, "");
  stream.WriteBoolean(options.tryToCloseForPasteMode, "GetTryToCloseForPasteMode");
  for (int i = 0; givenInstances && i < instances; ++i) {
    stream.WriteShort(static_cast<short>(options.instanceNumbers[i]), "");
    stream.Write(options.instanceTransformations[i], "");
  }
  stream.WriteBoolean(options.drepPattern, "DrepPattern");
  stream.WriteBoolean(options.isoTopologicalBuildOnly, "IsoTopologicalBuildOnly");
  stream.WriteBoolean(options.powerClosedMode, "powerClosedMode");

  ZavListPtr<const FaceList> lists;  // those that repeat others on a pattern come back by themselves
  for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetFaceLists(), list));)
    if (!list->repeats) lists.Append(list);
  stream.WriteLong(lists.Size(), "NbOtherFacesList");
  for (const FaceList* list : lists) WriteFaces(stream, *list);
  for (const int dimension : {1, 0}) {
    const ZavfynChainMaster* chain = dimension ? _Context->GetEdgeLists() : _Context->GetVertexLists();
    stream.WriteLong(chain->GetNbElts(), dimension ? "NbOtherEdgesList" : "NbOtherVertexList");
    for (const CellList* list = nullptr; (list = ZavfynAlgoElt::Next(chain, list));)
      WriteCells(stream, *list, dimension);
  }
  stream.WriteBoolean(options.patternPowerClosedMode, "patternPowerClosedMode");
  WriteModifications(stream, GetGlobalDRepModification());
  stream.WriteBoolean(options.cloningMode, "CloningMode");
  stream.WriteBoolean(options.trustMatterSideMode, "trustMatterSideMode");
  stream.CloseWriteStreamHeader();
}

// --- Reading: lengths grow with the replay's scale --------------------------------------------------------------

void Impl::ReadFaces(ZavMathStream& stream, short version) {
  const ZavGeoFactory& factory = *GetFactory();
  ZavMathTransformation transformation;
  ZavListPtrZavFace faces;
  stream.Read(transformation, "Transfo");
  ZavXScale(transformation, GetScaleRatio());
  stream.ReadObjects(factory, faces, "");
  if (faces.Contains(nullptr)) ZAV_THROW(InvalidInputData);
  auto* skin = stream.ReadObject<ZavBody>(factory, "");
  auto journal = ZavfynBodyUtil::UnStreamJournal(stream, &factory, GetSoftwareConfiguration());
  auto* surface = stream.ReadObject<ZavSurface>(factory, "");
  ZavListValDouble limits;
  std::int32_t orientation = 1;
  if (surface) {
    stream.Read(limits, "SurLimits");
    stream.ReadLong(orientation, "SurfOrientation");
    if (limits.Size() != 4) ZAV_THROW(InvalidInputData);
  }
  ZavfynRevolPrismData filling;
  if (version >= 11)
    filling.Read(stream, GetScaleRatio());
  else
    filling.ReadMode(stream);
  if (version == 10) stream.ReadDouble(filling.angle, "RevolModeAngle");
  ZavListPtrZavFace skinFaces;
  bool follow = false;
  if (skin && version >= 12 && stream.ReadBoolean(follow, "") && follow) stream.ReadObjects(factory, skinFaces, "");

  const bool moves = !transformation.IsIdentity();
  const FaceList::Kind kind = skin       ? FaceList::Skin
                              : !surface ? FaceList::Transformation
                              : moves    ? FaceList::SurfaceAndTransformation
                                         : FaceList::Surface;
  FaceList& list = _Context->RecordFaces(faces, kind);
  list.transformation = transformation;
  list.revolPrism = filling;
  list.skin = skin, list.skinFaces = skinFaces, list.journal = std::move(journal);
  list.surface = surface, list.orientation = static_cast<short>(orientation);
  if (surface) list.limits = ZavSurLimits(limits[1], limits[2], limits[3], limits[4]);
  if (kind == FaceList::Transformation) AddInputFacesToModify(faces);
}

void Impl::ReadCells(ZavMathStream& stream, int dimension) {
  const ZavGeoFactory& factory = *GetFactory();
  ZavMathTransformation transformation;
  ZavListPtrZavCell cells;
  stream.Read(transformation, "Transfo");
  ZavXScale(transformation, GetScaleRatio());
  stream.ReadObjects(factory, cells, "");
  for (const ZavCell* cell : cells)
    if (!cell || cell->GetDimension() != dimension) ZAV_THROW(InvalidInputData);
  CellList& list = _Context->RecordCells(cells, dimension);
  list.transformation = transformation;
  if (dimension == 0) {
    ZavMathPoint point;
    bool follows = false;
    if (!stream.ReadBoolean(follows, "MathPointType") || !follows) return;
    stream.Read(point, "MathPoint");
    list.kind = CellList::Result;
    list.point = ZavMathTransformation(ZavMathPoint(), GetScaleRatio()) * point;
    return;
  }
  list.curve = stream.ReadObject<ZavCurve>(factory, "");
  if (!list.curve) return;
  ZavListValDouble limits;
  std::int32_t orientation = 1;
  stream.Read(limits, "CrvLimits");
  stream.ReadLong(orientation, "ECOrientation");
  if (limits.Size() != 2) ZAV_THROW(InvalidInputData);
  list.kind = CellList::Result;
  list.limits = ZavCrvLimits(limits[1], limits[2]);
  list.orientation = static_cast<short>(orientation);
}

void Impl::ReadModifications(ZavMathStream& stream) {
  bool follow = false;
  if (!stream.ReadBoolean(follow, "GlobalDRepModificationExists") || !follow) return;
  for (int left = stream.ReadCount("NbModifications"); left > 0; --left) {
    auto* body = stream.ReadObject<ZavBody>(*GetFactory(), "");
    auto* manifold = stream.ReadObject<ZavManifold>(*GetFactory(), "");
    std::int32_t parameter = 0, value = 0;
    stream.ReadLong(parameter, "ParameterId");
    stream.ReadLong(value, "Value");
    if (!body || !manifold) ZAV_THROW(InvalidInputData);
    const auto wish =
        SharedPtr<ZavOneDRepModification>::Take(new ZavOneDRepModification(body, manifold, parameter, value));
    AppendDRepModification(wish.get());
  }
}

void Impl::ReadInput(ZavMathStream& stream, short version) {
  auto& options = _Context->options;
  for (int left = stream.ReadCount("NbOtherFacesList"); left > 0; --left) ReadFaces(stream, version);
  for (int left = stream.ReadCount("NbOtherEdgesList"); left > 0; --left) ReadCells(stream, 1);
  for (int left = stream.ReadCount("NbOtherVertexList"); left > 0; --left) ReadCells(stream, 0);
  if (version >= 13) stream.ReadBoolean(options.patternPowerClosedMode, "patternPowerClosedMode");
  options.powerClosedMode |= options.patternPowerClosedMode;
  if (version >= 14) ReadModifications(stream);
  if (version >= 15) stream.ReadBoolean(options.cloningMode, "CloningMode");
  if (version >= 16) stream.ReadBoolean(options.trustMatterSideMode, "trustMatterSideMode");
}

namespace {

// What every record of a stream tells before its lists.
struct Values {
  ZavfynTransformFaceContext::Options options;
  std::int32_t instances = 0, pasteType = 0;
  ZavBody* fixedBody = nullptr;
  ZavfynRevolPrismData filling;

  void Read(ZavMathStream& stream, const ZavRecordedOperator& record);
  void Apply(Front& front) const;
};

}  // namespace

void Values::Read(ZavMathStream& stream, const ZavRecordedOperator& record) {
  stream.Read(options.faceTransformation, "FaceTransformation");
  ZavXScale(options.faceTransformation, record.scale);
  stream.ReadBoolean(options.duplicateMode, "DuplicateMode");
  stream.ReadLong(instances, "NbInstances");
  stream.ReadBoolean(options.pasteMode, "PasteMode");
  fixedBody = stream.ReadObject<ZavBody>(*record.inputs.factory, "");
  stream.ReadLong(pasteType, "");
  stream.ReadBoolean(options.tryToCloseForPasteMode, "GetTryToCloseForPasteMode");
  for (int i = 0; options.pasteMode && options.duplicateMode && i < instances; ++i) {
    short number = 0;
    ZavMathTransformation place;
    if (!stream.ReadShort(number, "") || !stream.Read(place, "")) ZAV_THROW(InvalidInputData);
    ZavXScale(place, record.scale);
    options.instanceNumbers.push_back(number);
    options.instanceTransformations.push_back(place);
  }
  stream.ReadBoolean(options.drepPattern, "DrepPattern");
  stream.ReadBoolean(options.isoTopologicalBuildOnly, "IsoTopologicalBuildOnly");
  stream.ReadBoolean(options.powerClosedMode, "powerClosedMode");
  if (record.version > 10) return;
  filling.ReadMode(stream);
  stream.ReadDouble(filling.angle, "RevolAngle");
}

void Values::Apply(Front& front) const {
  front.SetTryToCloseForPasteMode(options.tryToCloseForPasteMode);
  front.SetInputForInstances(options.instanceTransformations, options.instanceNumbers);
  if (options.duplicateMode) front.SetNbDuplicatedInstances(instances, options.drepPattern);
  front.SetIsoTopologicalBuildOnly(options.isoTopologicalBuildOnly);
  front.SetPowerClosedMode(options.powerClosedMode);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleTransformFace(ZavMathStream& stream, double scale) {
  ZavRecordedOperator record;
  if (!record.Open(stream, Impl::CurrentRecord, scale)) return nullptr;
  ZavListPtrZavFace faces;
  Values values;
  stream.ReadObjects(*record.inputs.factory, faces, "");
  if (faces.Contains(nullptr)) ZAV_THROW(InvalidInputData);
  values.Read(stream, record);
  ZavBody* body = record.inputs.GetBody();
  const ZavMathTransformation& move = values.options.faceTransformation;
  auto front = values.options.pasteMode
                   ? ZavCreateRiloShapeSingleTransformFaceOpe(record.inputs.factory, &record.inputs.data, body,
                                                              values.fixedBody, move, values.pasteType)
                   : ZavCreateRiloShapeSingleTransformFaceOpe(record.inputs.factory, &record.inputs.data, body, faces,
                                                              move, values.filling);
  if (!front) return nullptr;
  front->SetHoxXJWScaleManager(new ZavHoxXJWScaleManager(scale));
  front->GetImpl()->SetReadHoxReplayMode(true);
  values.Apply(*front);
  front->GetImpl()->ReadInput(stream, record.version);
  stream.CloseReadStreamHeader();
  return front;
}
ZAV_REPLAY_LOADER(RiloShapeSingleTransformFace)

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  ZavRecordedOperator record;
  if (!record.OpenNext(stream, Impl::CurrentRecord, *this)) return false;
  Values values;
  values.Read(stream, record);
  SetMathTransformation(values.options.faceTransformation, values.filling);
  values.Apply(*this);
  GetImpl()->ReadInput(stream, record.version);
  stream.CloseReadStreamHeader();
  return true;
}

// --- Dumps ------------------------------------------------------------------------------------------------------

static constexpr const char* Dashes = "# -----------------------------\n";

template <class Cells>
static void DumpCells(ZavHoxOutput& output, const char* name, const Cells& cells) {
  output << "  " << name << ".Size = " << cells.Size() << "\n" << Dashes;
  for (int i = 1; i <= cells.Size(); ++i) output << "  " << name << "[" << i << "] = " << cells[i]->GetTag() << "\n";
  output << "\n";
}

static void DumpMove(ZavHoxOutput& output, const ZavMathTransformation& transformation) {
  output << "  Other Transformation      ";
  transformation.Dump(output);
  output << "\n";
}

static void DumpFaces(ZavHoxOutput& output, const FaceList& list) {
  output << "  Other inputFaceList          \n" << Dashes;
  DumpCells(output, "InputFacesToModify", list.faces);
  if (list.kind == FaceList::Transformation || list.kind == FaceList::SurfaceAndTransformation)
    DumpMove(output, list.transformation);
  if (list.skin) {
    output << "  Other ResultSkinBody      " << list.skin->GetTag() << "\n\n  JournalFromInputBodyToSkinBody      \n";
    if (list.journal) list.journal->Dump(output);
  }
  if (list.surface) output << "  Other Surface      " << list.surface->GetTag() << "\n";
  list.revolPrism.Dump(output);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleModifyFaceImpl::Dump(output);
  _Context->Dump(output);
  DumpCells(output, "_InputFacesToModify", GetInputFacesToModify());
  for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetFaceLists(), list));)
    DumpFaces(output, *list);
  for (const CellList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetEdgeLists(), list));) {
    output << "  Other inputEdgeList          \n" << Dashes;
    DumpCells(output, "InputEdgesToModify", list->cells);
    if (list->kind == CellList::Transformation) DumpMove(output, list->transformation);
    if (list->curve) output << "  EdgeCurve " << list->curve->GetTag() << "\n";
  }
  for (const CellList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetVertexLists(), list));) {
    DumpCells(output, "InputVerticesToModify", list->cells);
    if (list->kind == CellList::Transformation) DumpMove(output, list->transformation);
    if (list->point)
      output << "  MathPoint " << list->point->GetX() << " " << list->point->GetY() << " " << list->point->GetZ()
             << "\n";
  }
}

void Impl::DumpOutput(ZavHoxOutput& output) {
  static constexpr const char* line = "------------------------------\n";
  ZavRiloShapeSingleModifyFaceImpl::DumpOutput(output);
  const auto& options = _Context->options;
  if (!options.pasteMode && !options.duplicateMode) return;
  output << line << "\n";
  if (options.pasteMode) {
    ZavListPtrZavDomain domains;
    ComputeTransformedDomainList(domains);
    output << "tranformedDomainList";
    for (const ZavDomain* domain : domains) output << " " << domain->GetTag();
    output << "\n\n";
  }
  output << line;
}
