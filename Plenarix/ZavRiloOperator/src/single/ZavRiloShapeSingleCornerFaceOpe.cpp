/*
 * Passes vertices and their radius to the corner-face implementation and builds the pair of front
 * and implementation for a persistent body with an infra or for a plain body. Replay takes the
 * plain-body way and appends each recorded group of vertices with its own radius.
 */
#include "ZavRiloShapeSingleCornerFaceOpe.h"

#include "ZavHoxReplay.h"
#include "ZavRiloShapeInputs.h"

using Front = ZavRiloShapeSingleCornerFaceOpe;
using Impl = ZavRiloShapeSingleCornerFaceImpl;

void Front::AppendVertices(const ZavListPtrZavCell& vertices, double radius) {
  if (Impl* implementation = GetImpl()) implementation->AppendVertices(vertices, radius);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleCornerFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                             ZavPersistentBody* body, ZavRiloInfra* infra) {
  // Passes 0 where the circular-shape factories pass their trace number.
  return ZavCreateRiloShape<Front, Impl>(0, factory, data, body, infra);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleCornerFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                             ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(0, factory, data, body);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleCornerFace(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeSingleCornerFaceOpe(recorded.factory, &recorded.data, recorded.GetBody());
    // Keeps the recorded order, which matters because each corner is rounded on the result of the
    // one before.
    for (const auto& each : inputs.corners)
      if (front) front->AppendVertices(each.cells, each.value);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSingleCornerFace)
