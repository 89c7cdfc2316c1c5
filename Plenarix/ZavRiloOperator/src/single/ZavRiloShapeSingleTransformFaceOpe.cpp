#include "ZavRiloShapeSingleTransformFaceOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeSingleFrame.h"
#include "ZavRiloShapeSingleTransformFaceImpl.h"

using Front = ZavRiloShapeSingleTransformFaceOpe;
using Impl = ZavRiloShapeSingleTransformFaceImpl;
using FaceList = ZavfynTransformFaceInputFaceList;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeSingleTransformFaceOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}

const ZavString& Front::GetDefaultOperatorId() { return OperatorIdentifiers::RiloShapeSingleTransformFace; }

Impl* Front::GetImpl() const {
  auto* implementation = static_cast<Impl*>(RequireExtensible());
  if (!implementation) ZavHoxnull();
  return implementation;
}

// The options of the operator; those of nobody without implementation.
static ZavfynTransformFaceContext::Options& OptionsOf(const Front& front) {
  static thread_local ZavfynTransformFaceContext::Options nobody;
  Impl* implementation = front.GetImpl();
  return implementation ? implementation->GetTransformContext().options : nobody;
}

void Front::SetMathTransformation(const ZavMathTransformation& transformation, const ZavfynRevolPrismData& data) {
  if (Impl* implementation = GetImpl()) implementation->SetMathTransformation(transformation, data);
}

void Front::AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
                                      const ZavfynRevolPrismData& data, ZavPersistentBody* upToBody) {
  Impl* implementation = GetImpl();
  if (!implementation) return;
  FaceList& list = implementation->GetTransformContext().RecordFaces(faces, FaceList::Transformation);
  list.transformation = transformation;
  list.revolPrism = data;
  list.upToBody = upToBody;
  implementation->AddInputFacesToModify(faces);
}

void Front::AppendOtherTransformation(const ZavListPtrZavEdge& edges, const ZavMathTransformation& transformation,
                                      const ZavfynRevolPrismData& data) {
  Impl* implementation = GetImpl();
  if (!implementation) return;
  auto& list = implementation->GetTransformContext().RecordCells(ZavListPtrZavCell(edges), 1);
  list.transformation = transformation, list.revolPrism = data;
  implementation->AddInputEdgesToModify(edges);
}

void Front::AppendOtherTransformation(const ZavListPtrZavVertex& vertices, const ZavMathTransformation& transformation,
                                      const ZavfynRevolPrismData& data) {
  Impl* implementation = GetImpl();
  if (!implementation) return;
  auto& list = implementation->GetTransformContext().RecordCells(ZavListPtrZavCell(vertices), 0);
  list.transformation = transformation, list.revolPrism = data;
  implementation->AddInputVerticesToModify(vertices);
}

void Front::AppendSurfaceResult(const ZavListPtrZavFace& faces, ZavSurface* surface, const ZavSurLimits& limits, short orientation) {
  Impl* implementation = GetImpl();
  if (!implementation || !surface) return;
  FaceList& list = implementation->GetTransformContext().RecordFaces(faces, FaceList::Surface);
  list.surface = surface, list.limits = limits, list.orientation = orientation;
}

void Front::AppendSkinResult(const ZavListPtrZavFace& faces, ZavBody* skin) {
  if (Impl* implementation = GetImpl()) implementation->GetTransformContext().RecordFaces(faces, FaceList::Skin).skin = skin;
}

void Front::AppendAdditionalData(const ZavListPtrZavFace& faces, const std::vector<int>& data) {
  Impl* implementation = GetImpl();
  if (!implementation) return;
  for (FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(implementation->GetTransformContext().GetFaceLists(), list));)
    if (list->HasSameList(faces)) list->additionalData = data;
}

void Front::SetNbDuplicatedInstances(int count, bool drepPattern) {
  auto& options = OptionsOf(*this);
  options.duplicateMode = true, options.nbInstances = count, options.drepPattern = drepPattern;
}
void Front::SetCloningMode(bool cloning) { OptionsOf(*this).cloningMode = cloning; }
void Front::SetIsoTopologicalBuildOnly(bool only) { OptionsOf(*this).isoTopologicalBuildOnly = only; }
void Front::SetPowerClosedMode(bool closed) { OptionsOf(*this).powerClosedMode = closed; }
void Front::SetPatternPowerClosedMode(bool closed) {
  auto& options = OptionsOf(*this);
  options.patternPowerClosedMode = closed;
  options.powerClosedMode |= closed;
}
void Front::SetIntersectionSolving(bool solve) { OptionsOf(*this).intersectionSolving = solve; }
void Front::SetTrustMatterSideMode(bool trust) { OptionsOf(*this).trustMatterSideMode = trust; }
void Front::SetAlwaysWallForSmoothContact(bool wall) { OptionsOf(*this).alwaysWallForSmoothContact = wall; }
void Front::SetNeedLaydownInitMode(bool need) { OptionsOf(*this).needLaydownInitMode = need; }
void Front::SetFromNonManifoldLump(bool from) { OptionsOf(*this).fromNonManifoldLump = from; }
void Front::SetHasToReplicate() { OptionsOf(*this).hasToReplicate = true; }

// --- Creation -----------------------------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = 4;

std::unique_ptr<Front> ZavCreateRiloShapeSingleTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body,
                                                                const ZavListPtrZavFace& faces,
                                                                const ZavMathTransformation& transformation, ZavRiloInfra* infra,
                                                                const ZavfynRevolPrismData& revolPrism) {
  return ZavCreateRiloShapeSingle<Front, Impl>(TraceNumber, factory, data, body, infra, faces, transformation, revolPrism);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                                const ZavListPtrZavFace& faces,
                                                                const ZavMathTransformation& transformation,
                                                                const ZavfynRevolPrismData& revolPrism) {
  return ZavCreateRiloShapeSingle<Front, Impl>(TraceNumber, factory, data, body, faces, transformation, revolPrism);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleTransformFace(ZavMathStream& stream, double scale) {
  ZavRecordedOperator record;
  if (!record.Open(stream, 16, scale)) return nullptr;
  ZavListPtrZavFace faces;
  ZavMathTransformation transformation;
  bool duplicate = false, drepPattern = false, isoTopological = false, powerClosed = false;
  std::int32_t instances = 0;
  stream.ReadObjects(*record.inputs.factory, faces, "");
  stream.Read(transformation, "FaceTransformation");
  ZavXScale(transformation, scale);
  stream.ReadBoolean(duplicate, "DuplicateMode");
  stream.ReadLong(instances, "NbInstances");
  stream.ReadBoolean(drepPattern, "DrepPattern");
  stream.ReadBoolean(isoTopological, "IsoTopologicalBuildOnly");
  stream.ReadBoolean(powerClosed, "powerClosedMode");
  auto front = ZavCreateRiloShapeSingleTransformFaceOpe(record.inputs.factory, &record.inputs.data, record.inputs.GetBody(), faces,
                                                        transformation);
  if (!front) return nullptr;
  front->SetHoxXJWScaleManager(new ZavHoxXJWScaleManager(scale));
  front->GetImpl()->SetReadHoxReplayMode(true);
  if (duplicate) front->SetNbDuplicatedInstances(instances, drepPattern);
  front->SetIsoTopologicalBuildOnly(isoTopological);
  front->SetPowerClosedMode(powerClosed);
  front->GetImpl()->ReadInput(stream, record.version);
  stream.CloseReadStreamHeader();
  return front;
}
