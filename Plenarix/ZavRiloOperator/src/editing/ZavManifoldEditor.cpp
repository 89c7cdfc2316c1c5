#include "ZavManifoldEditor.h"

#include "OperatorIdentifiers.h"
#include "ZavManifoldEditorImpl.h"
#include "ZavRiloShapeMultiFrame.h"

using Front = ZavManifoldEditor;
using Impl = ZavManifoldEditorImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::ManifoldEditor;
}

HRESULT Front::RetrieveManifoldUpdaters(const ZavListPtrZavCellManifold& selected, bool create) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->RetrieveManifoldUpdaters(selected, create) : E_FAIL;
}

void Front::SetInputListOfCellManifold(const ZavListPtrZavCellManifold& selected) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetInputListOfCellManifold(selected);
}

void Front::GetManifoldParameters(ZavListPtrZavManifoldParameter& parameters) const {
  if (const Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->GetManifoldParameters(parameters);
}

HRESULT Front::UpdateParameters(const ZavManifoldParameter* parameter) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation && parameter ? implementation->UpdateParameters(*parameter) : E_FAIL;
}

void Front::UpdateParameters() {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->UpdateParameters();
}

void Front::AppendParameter(ZavManifoldParameter* parameter) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (implementation && parameter) implementation->AppendParameter(*parameter);
}

HRESULT Front::IsSelectionFullyCovered(const ZavListPtrZavCellManifold& selected, bool& covered) const {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->IsSelectionFullyCovered(selected, covered) : E_FAIL;
}

void Front::SetNoTopologicalBuild() {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetNoTopologicalBuild();
}

static constexpr int TraceNumber = 16;

std::unique_ptr<Front> ZavCreateManifoldEditor(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavCreateManifoldEditor(ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body,
                                               ZavRiloInfra& infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, &infra);
}
