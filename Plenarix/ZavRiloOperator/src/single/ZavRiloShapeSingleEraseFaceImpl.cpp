#include "ZavRiloShapeSingleEraseFaceImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavGeoFactory.h"
#include "ZavOperatorInputs.h"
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

void ZavRiloShapeSingleEraseFaceImpl::Inputs::Exchange(ZavOperatorRecord& record) {
  bool unused = false;
  ExchangeFaces(record, record.Before(8));
  ExchangeClosure(record, record.GetVersion() == 5, record.Since(6));
  if (record.Since(2)) record.Flag(fromNonManifoldLump, "FromNonManifoldLump");
  if (record.Since(3)) record.Flag(unused, "NoRemoveFeature");
  if (record.Since(4)) record.CountedObjects(edges, "NbEdges", "EdgeTag");
  if (record.Since(7)) record.Objects(vertices);
  ExchangeOptions(record, 0);
}

void ZavRiloShapeSingleEraseFaceImpl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleModifyFaceImpl::WriteInput(stream);
  Inputs inputs(options);
  inputs.faces = _InputFacesForReplay, inputs.edges = _InputEdgesForReplay, inputs.vertices = _InputVerticesForReplay;
  inputs.fromNonManifoldLump = fromNonManifoldLump;
  ZavWriteInputs(stream, inputs);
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
