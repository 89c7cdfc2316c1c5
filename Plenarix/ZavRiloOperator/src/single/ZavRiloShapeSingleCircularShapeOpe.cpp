/*
 * Connects the circular-shape front object to its implementation and builds that pair either for a
 * persistent body with an infra or for a plain body. The replay loader uses the plain-body
 * factory, then feeds the recorded shapes back one by one, in recorded order, through the same
 * append call that a client uses.
 */
#include "ZavRiloShapeSingleCircularShapeOpe.h"

#include "TraceNumbers.h"
#include "ZavHoxReplay.h"
#include "ZavRiloShapeInputs.h"

using Front = ZavRiloShapeSingleCircularShapeOpe;
using Impl = ZavRiloShapeSingleCircularShapeImpl;

void Front::AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, int mode) {
  // Without an implementation the data is dropped in silence.
  if (Impl* implementation = GetImpl()) implementation->AppendCircularShapeInputData(faces, value, mode);
}

static constexpr int TraceNumber = TraceNumbers::CircularShape;

std::unique_ptr<Front> ZavCreateRiloShapeSingleCircularShapeOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavPersistentBody* body, ZavRiloInfra* infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, infra);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleCircularShapeOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleCircularShape(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeSingleCircularShapeOpe(recorded.factory, &recorded.data, recorded.GetBody());
    // The factory may return an empty front; the loop then does nothing and the empty front is
    // returned.
    for (const auto& each : inputs.shapes)
      if (front) front->AppendCircularShapeInputData(each.faces, each.value, each.mode);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSingleCircularShape)
