#include "ZavRiloShapeSingleEraseFaceOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxReplay.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeUtilities.h"

using Front = ZavRiloShapeSingleEraseFaceOpe;
using Impl = ZavRiloShapeSingleEraseFaceImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSingleEraseFace;
}

void Front::SetEdgeToEraseList(const ZavListPtrZavEdge& edges) {
  if (Impl* implementation = GetImpl()) implementation->SetInputEdgesToModify(edges);
}
void Front::SetVertexToEraseList(const ZavListPtrZavVertex& vertices) {
  if (Impl* implementation = GetImpl()) implementation->SetInputVerticesToModify(vertices);
}
void Front::SetFromNonManifoldLump(bool from) {
  if (Impl* implementation = GetImpl()) implementation->fromNonManifoldLump = from;
}
void Front::AppendNonManifoldFaces(const ZavListPtrZavPersistentFace& faces) {
  if (Impl* implementation = GetImpl()) implementation->nonManifoldFaces.Append(faces);
}

bool Front::GetClosureSuccess() const {
  const Impl* implementation = GetImpl();
  return implementation && implementation->GetClosureSuccess();
}
bool Front::GetDimensionChanged() const {
  const Impl* implementation = GetImpl();
  return implementation && implementation->GetDimensionChanged();
}
void Front::GetNotErasedFaces(ZavListPtrZavFace& faces) const {
  if (const Impl* implementation = GetImpl()) faces.Append(implementation->GetNotErasedFaces());
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = 9;

std::unique_ptr<Front> ZavCreateRiloShapeSingleEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavPersistentBody* body,
                                                            const ZavListPtrZavManifold& manifolds,
                                                            ZavRiloInfra* infra) {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(manifolds, faces);
  auto front = ZavCreateRiloShapeSingleEraseFaceOpe(factory, data, body, faces, infra);
  if (front) front->AppendManifoldListToErase(manifolds);
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavPersistentBody* body, const ZavListPtrZavFace& faces,
                                                            ZavRiloInfra* infra) {
  return ZavCreateRiloShapeSingle<Front, Impl>(TraceNumber, factory, data, body, infra, faces);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavBody* body, const ZavListPtrZavFace& faces) {
  return ZavCreateRiloShapeSingle<Front, Impl>(TraceNumber, factory, data, body, faces);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleEraseFace(ZavMathStream& stream, double scale) {
  ZavRecordedOperator record;
  if (!record.Open(stream, 13, scale)) return nullptr;
  const ZavGeoFactory& factory = *record.inputs.factory;
  const short version = record.version;
  ZavRiloShapeEraseOptions options(factory);
  const ZavListPtrZavFace faces = ZavRiloShapeEraseOptions::ReadFaces(stream, record.inputs, version);
  ZavListPtrZavEdge edges;
  ZavListPtrZavVertex vertices;
  bool fromNonManifoldLump = false, noRemoveFeature = false;
  options.ReadFirstPart(stream, version == 5, version >= 6);
  if (version >= 2) stream.ReadBoolean(fromNonManifoldLump, "FromNonManifoldLump");
  if (version >= 3) stream.ReadBoolean(noRemoveFeature, "NoRemoveFeature");
  if (version >= 4)
    for (int left = stream.ReadCount("NbEdges"); left > 0; --left)
      edges.Append(stream.ReadObject<ZavEdge>(factory, "EdgeTag"));
  if (version >= 7) stream.ReadObjects(factory, vertices);
  options.ReadLastPart(stream, factory, version, scale);
  stream.CloseReadStreamHeader();
  edges.RemoveNulls(), vertices.RemoveNulls();

  auto front =
      ZavCreateRiloShapeSingleEraseFaceOpe(record.inputs.factory, &record.inputs.data, record.inputs.GetBody(), faces);
  if (!front) return nullptr;
  front->SetOptions(options);
  front->SetFromNonManifoldLump(fromNonManifoldLump);
  front->SetEdgeToEraseList(edges);
  front->SetVertexToEraseList(vertices);
  front->SetHoxXJWScaleManager(new ZavHoxXJWScaleManager(scale));
  return front;
}
ZAV_REPLAY_LOADER(RiloShapeSingleEraseFace)
