#include "ZavRiloShapeSingleEraseFaceImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavGeoFactory.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavfynUtilDebug.h"

ZavRiloShapeSingleEraseFaceImpl::ZavRiloShapeSingleEraseFaceImpl(ZavGeoFactory* factory,
                                                                 const ZavListPtrZavBody& bodies,
                                                                 ZavSoftwareConfiguration* configuration,
                                                                 const ZavListPtrZavFace& faces)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration), options(*factory) {
  SetInputFacesToModify(faces);
}

ZavRiloShapeSingleEraseFaceImpl::ZavRiloShapeSingleEraseFaceImpl(ZavGeoFactory* factory,
                                                                 const ZavListPtrZavPersistentBody& bodies,
                                                                 ZavSoftwareConfiguration* configuration,
                                                                 ZavRiloInfra& infra, const ZavListPtrZavFace& faces)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration, infra), options(*factory) {
  SetInputFacesToModify(faces);
}

const ZavString* ZavRiloShapeSingleEraseFaceImpl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleEraseFace;
}

void ZavRiloShapeSingleEraseFaceImpl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavRiloShapeSingleModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

void ZavRiloShapeSingleEraseFaceImpl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleModifyFaceImpl::WriteInput(stream);
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(13, "iVersion");
  stream.WriteObjects(_InputFacesForReplay);
  options.WriteFirstPart(stream);
  stream.WriteBoolean(fromNonManifoldLump, "FromNonManifoldLump");
  stream.WriteBoolean(false, "NoRemoveFeature");
  stream.WriteLong(_InputEdgesForReplay.Size(), "NbEdges");
  for (const ZavEdge* edge : _InputEdgesForReplay) stream.WriteObject(edge, "EdgeTag");
  stream.WriteObjects(_InputVerticesForReplay);
  options.WriteLastPart(stream);
  stream.CloseWriteStreamHeader();
}

void ZavRiloShapeSingleEraseFaceImpl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleModifyFaceImpl::Dump(output);
  output << "# -----------------------------\n#     SingleEraseFace          \n# -----------------------------\n\n";
  options.Dump(output);
  output << "  _FromNonManifoldLump  = " << (fromNonManifoldLump ? "TRUE\n" : "FALSE\n");
  if (!GetInputFacesToModify().IsEmpty())
    ZavfynUtilDebug::DumpList(GetInputFacesToModify(), "_InputFacesToModify", output);
  ZavfynUtilDebug::DumpList(GetInputEdgesToModify(), "EdgeToEraseList", output);
  ZavfynUtilDebug::DumpList(GetInputVerticesToModify(), "VertexToEraseList", output);
  ZavfynUtilDebug::DumpList(options.manifolds, "_InputManifoldList", output);
  output << "\n";
}

void ZavRiloShapeSingleEraseFaceImpl::DumpOutput(ZavHoxOutput& output) {
  options.DumpOutcome(_ClosureSuccess, _DimensionChanged, _NotErasedFaces, output);
  ZavRiloShapeSingleModifyFaceImpl::DumpOutput(output);
}
