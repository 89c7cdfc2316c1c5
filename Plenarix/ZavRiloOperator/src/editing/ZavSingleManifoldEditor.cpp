#include "ZavSingleManifoldEditor.h"

using Front = ZavSingleManifoldEditor;
using Impl = ZavSingleManifoldEditorImpl;

static constexpr int TraceNumber = 16;

std::unique_ptr<Front> ZavCreateSingleManifoldEditor(ZavGeoFactory* factory, const ZavTopData* data,
                                                     ZavPersistentBody* body, ZavRiloInfra* infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, infra);
}

std::unique_ptr<Front> ZavCreateSingleManifoldEditor(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}
