/*
 * Offers the extrapolation operator to callers: the methods pass their arguments on to the
 * implementation and do nothing when there is none. The creators build the front and its
 * implementation together, either for a persistent body with its infra or for a plain body. The
 * loader creates an operator from a record and then gives it the recorded options and inputs.
 */
#include "ZavRiloShapeSingleExtrapolOpe.h"

#include "TraceNumbers.h"
#include "ZavHoxReplay.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeUtilities.h"

using Front = ZavRiloShapeSingleExtrapolOpe;
using Impl = ZavRiloShapeSingleExtrapolImpl;

void Front::AppendEdges(const ZavListPtrZavCell& edges, double length) {
  if (Impl* implementation = GetImpl()) implementation->AppendCells(edges, length, ZavfynLiveCellsInputData::Edges);
}
// The cells are turned into edges first. If they yield none, the call has no effect, since
// AppendEdgesUpToTarget drops an empty list.
void Front::AppendEdges(const ZavListPtrZavCell& cells, ZavBody* target) {
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetEdges(cells, edges);
  if (Impl* implementation = GetImpl()) implementation->AppendEdgesUpToTarget(edges, target);
}
void Front::AppendVertices(const ZavListPtrZavCell& vertices, double length) {
  if (Impl* implementation = GetImpl())
    implementation->AppendCells(vertices, length, ZavfynLiveCellsInputData::Vertices);
}
// Takes only the options from the context; edges, vertices and targets have to come through the
// Append methods.
void Front::SetContextualInput(const ZavfynLiveExtrapolContext& context) {
  if (Impl* implementation = GetImpl()) implementation->SetOptions(context.options);
}

static constexpr int TraceNumber = TraceNumbers::SingleExtrapol;

std::unique_ptr<Front> ZavCreateRiloShapeSingleExtrapolOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                           ZavPersistentBody* body, ZavRiloInfra* infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, infra);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleExtrapolOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                           ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleExtrapol(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& in) {
    auto front = ZavCreateRiloShapeSingleExtrapolOpe(recorded.factory, &recorded.data, recorded.GetBody());
    Impl* implementation = front ? front->GetImpl() : nullptr;
    // A null front, or one without an implementation, is returned as it is, before the options and
    // inputs are handed over.
    if (!implementation) return front;
    implementation->SetOptions(in.options);
    for (const auto& each : in.inputs) each.AppendTo(*implementation);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSingleExtrapol)
