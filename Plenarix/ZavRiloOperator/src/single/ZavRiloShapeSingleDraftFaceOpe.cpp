/*
 * Passes draft domains and options from the front to its implementation, creates the pair over a
 * persistent or a plain body, and rebuilds it from a recorded stream. The setters do nothing when
 * GetImpl() gives null. Replay takes the path of an ordinary caller: create, append the domains,
 * set the options.
 */
#include "ZavRiloShapeSingleDraftFaceOpe.h"

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavHoxReplay.h"
#include "ZavRiloShapeInputs.h"

using Front = ZavRiloShapeSingleDraftFaceOpe;
using Impl = ZavRiloShapeSingleDraftFaceImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSingleDraftFace;
}

void Front::AppendInputDomain(const ZavfynDraftInputData::Data& domain) {
  if (Impl* implementation = GetImpl()) implementation->AppendInputDomain(domain);
}

void Front::SetOptions(const ZavRiloShapeDraftOptions& options) {
  if (Impl* implementation = GetImpl()) implementation->options = options;
}

static constexpr int TraceNumber = TraceNumbers::DraftFace;

std::unique_ptr<Front> ZavCreateRiloShapeSingleDraftFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavPersistentBody* body, ZavRiloInfra* infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, infra);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleDraftFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleDraftFace(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeSingleDraftFaceOpe(recorded.factory, &recorded.data, recorded.GetBody());
    // AppendInputDomain takes a single domain, so the recorded ones go in one by one, in their
    // order. A null front skips these calls and is handed back to ZavLoadLiveOperator as it is.
    for (const auto& draft : inputs.drafts)
      if (front) front->AppendInputDomain(draft);
    if (front) front->SetOptions(inputs.options);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSingleDraftFace)
