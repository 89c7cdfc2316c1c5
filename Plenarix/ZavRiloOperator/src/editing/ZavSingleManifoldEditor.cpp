/*
 * Creates manifold editors for persistent or plain bodies, and builds one again from a recorded
 * stream. Loading follows a fixed order: create the editor, give it the general inputs, retrieve
 * the updaters for the recorded selection, then put in the changed values.
 */
#include "ZavSingleManifoldEditor.h"

#include "TraceNumbers.h"
#include "ZavHoxReplay.h"

using Front = ZavSingleManifoldEditor;
using Impl = ZavSingleManifoldEditorImpl;

static constexpr int TraceNumber = TraceNumbers::ManifoldEditor;

std::unique_ptr<Front> ZavCreateSingleManifoldEditor(ZavGeoFactory* factory, const ZavTopData* data,
                                                     ZavPersistentBody* body, ZavRiloInfra* infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, infra);
}

std::unique_ptr<Front> ZavCreateSingleManifoldEditor(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavLoadSingleManifoldEditor(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(
      stream, scale, [](auto& recorded, auto& inputs) -> std::unique_ptr<Front> {
        auto front = ZavCreateSingleManifoldEditor(recorded.factory, &recorded.data, recorded.GetBody());
        if (!front) return nullptr;
        inputs.others.GiveTo(*front);
        // RetrieveManifoldUpdaters fails on a single null, so nulls are dropped first.
        inputs.selected.RemoveNulls();
        if (front->GetImpl()->RetrieveManifoldUpdaters(inputs.selected, true) != S_OK) return ZavHoxnull(), nullptr;
        if (inputs.noTopologicalBuild) front->GetImpl()->SetNoTopologicalBuild();
        // Comes last, because the parameters that can take the recorded values exist only once the
        // updaters have been made.
        ZavTakeRecordedParameters(*front->GetImpl(), inputs.changed);
        return front;
      });
}
ZAV_REPLAY_LOADER(SingleManifoldEditor)
