/*
 * Gives callers the operator for corners, and passes their vertices and radii on to the
 * implementation. Loading a record and updating a live operator both go through Set, which adds
 * the recorded groups the way AppendVertices adds new ones.
 */
#include "ZavRiloShapeCornerFaceOpe.h"

#include "ZavHoxReplay.h"
#include "ZavRiloShapeCornerFaceImpl.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeMultiFrame.h"

using Front = ZavRiloShapeCornerFaceOpe;
using Impl = ZavRiloShapeCornerFaceImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeCornerFace;
}

void Front::AppendVertex(const ZavListPtrZavVertex& vertices, double radius) {
  ZavListPtrZavCell corners(vertices);
  // Nulls are taken out before the implementation sees the list. A list of nothing but nulls
  // becomes empty, and AppendVertices ignores it.
  corners.RemoveNulls();
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->AppendVertices(corners, radius);
}
void Front::AppendVertex(ZavVertex* vertex, double radius) {
  // The list form does the work, so a null vertex is dropped there and adds no corner.
  AppendVertex(ZavListPtrZavVertex{vertex}, radius);
}

std::unique_ptr<Front> ZavCreateRiloShapeCornerFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(0, factory, data, body);
}

// Adds the recorded groups in their order. It clears nothing itself, so it builds on whatever the
// front holds when it is called.
static void Set(Front& front, const Impl::Inputs& inputs) {
  Impl* implementation = ZavImplementationOf<Impl>(front);
  for (const auto& each : inputs.corners)
    if (implementation) implementation->AppendVertices(each.cells, each.value);
}

std::unique_ptr<Front> ZavLoadRiloShapeCornerFace(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeCornerFaceOpe(recorded.factory, &recorded.data, recorded.GetBody());
    if (front) Set(*front, inputs);
    return front;
  });
}

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  // The comma makes the callback report true once Set is done, whatever the number of corners.
  return ZavUpdateLiveOperator<Impl::Inputs>(stream, *this, [&](auto& inputs) { return Set(*this, inputs), true; });
}
ZAV_REPLAY_LOADER(RiloShapeCornerFace)
