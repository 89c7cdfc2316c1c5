/*
 * Hands faces, values and options on to the implementation that offsets faces, and creates the
 * operator for a persistent or a plain body. Without an implementation, the setters do nothing and
 * the query returns false. Options and offsets are given after creation and before the run. The
 * loader replays a record in the same way, with one call for each recorded offset.
 */
#include "ZavRiloShapeSingleThicknessFaceOpe.h"

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavHoxReplay.h"
#include "ZavRiloShapeInputs.h"

using Front = ZavRiloShapeSingleThicknessFaceOpe;
using Impl = ZavRiloShapeSingleThicknessFaceImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSingleThicknessFace;
}

void Front::AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value) {
  if (Impl* implementation = GetImpl()) implementation->AppendThicknessFaceInputData(faces, value);
}
void Front::SetOptions(const ZavRiloShapeThicknessOptions& options) {
  if (Impl* implementation = GetImpl()) implementation->SetOptions(options);
}
bool Front::GetUpToSurfaceSuccess() const {
  const Impl* implementation = GetImpl();
  // True only if the skin was put in place in the last pass. A run without a skin leaves it false,
  // as each pass that has a body to work on clears it first.
  return implementation && implementation->GetUpToSurfaceSuccess();
}

static constexpr int TraceNumber = TraceNumbers::ThicknessFace;

std::unique_ptr<Front> ZavCreateRiloShapeSingleThicknessFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavPersistentBody* body, ZavRiloInfra* infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, infra);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleThicknessFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleThicknessFace(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeSingleThicknessFaceOpe(recorded.factory, &recorded.data, recorded.GetBody());
    // Unlike the loop over blades in the split loader, this leaves at once, because the options
    // are set through the pointer as well.
    if (!front) return front;
    front->SetOptions(inputs.options);
    for (const auto& offset : inputs.offsets) front->AppendThicknessFaceInputData(offset.faces, offset.value);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSingleThicknessFace)
