/*
 * Public side of the operator that extends a body at edges or vertices. The setters write to the
 * Impl and have no effect without one. Recorded input comes back in three ways:
 * ZavLoadRiloShapeExtrapol builds a new operator, while CreateOrUpdate and ReadInput work on an
 * existing one. All three use Set, which puts in the options, then the extensions, then the other
 * inputs.
 */
#include "ZavRiloShapeExtrapolOpe.h"

#include "TraceNumbers.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeExtrapolImpl.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeUtilities.h"

using Front = ZavRiloShapeExtrapolOpe;
using Impl = ZavRiloShapeExtrapolImpl;
using Input = ZavfynLiveCellsInputData;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeExtrapol;
}

// --- Inputs -----------------------------------------------------------------------------------------------------

void Front::AppendCell(const ZavListPtrZavCell& cells, double length) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation) return;
  // A mixed list is split, since the implementation takes edges and vertices as separate
  // extensions. Two edges and a vertex with length 5 become one extension of each kind, both of
  // length 5. AppendCells drops an empty half.
  ZavListPtrZavEdge edges;
  ZavListPtrZavVertex vertices;
  ZavRiloShapeUtilities::GetEdges(cells, edges);
  ZavRiloShapeUtilities::GetVertices(cells, vertices);
  implementation->AppendCells(ZavListPtrZavCell(edges), length, Input::Edges);
  implementation->AppendCells(ZavListPtrZavCell(vertices), length, Input::Vertices);
}
void Front::AppendCell(ZavCell* cell, double length) {
  if (cell) AppendCell(ZavListPtrZavCell{cell}, length);
}
void Front::AppendEdge(const ZavListPtrZavEdge& edges, ZavBody* target) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->AppendEdgesUpToTarget(edges, target);
}
void Front::AppendEdge(ZavEdge* edge, ZavBody* target) {
  // Ignores a null edge or target, whereas the list version above hands a null target to the
  // implementation, which throws.
  if (edge && target) AppendEdge(ZavListPtrZavEdge{edge}, target);
}

// --- Options ----------------------------------------------------------------------------------------------------

void Front::SetPropagationMode(short mode) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->GetOptions().propagationMode = mode;
}
void Front::SetContinuityMode(short mode) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  // Other modes than 1 and 2 are ignored and the earlier value stays: after a call with 2, one
  // with 3 still leaves 2.
  if (implementation && (mode == 1 || mode == 2)) implementation->GetOptions().continuityMode = mode;
}
void Front::SolveAutoIntersections(bool solve) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this))
    implementation->GetOptions().manageAutoIntersections = solve;
}
void Front::SetNormalExtrapolation(short mode) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->GetOptions().normalExtrapolation = mode;
}
void Front::SetTargetBodiesTrimmingMode(short mode) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this))
    implementation->GetOptions().targetBodiesTrimmingMode = mode;
}

// --- Creation ---------------------------------------------------------------------------------------------------

std::unique_ptr<Front> ZavCreateRiloShapeExtrapolOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  constexpr int TraceNumber = TraceNumbers::Extrapol;
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

// The options are overwritten as a whole, whereas the extensions go in one by one through
// AppendTo, in the order of the record.
static void Set(Front& front, Impl::Inputs& inputs) {
  Impl* implementation = ZavImplementationOf<Impl>(front);
  if (!implementation) return;
  implementation->GetOptions() = inputs.options;
  for (const auto& each : inputs.inputs) each.AppendTo(*implementation);
  inputs.others.GiveTo(front);
}

void Front::ReadInput(ZavMathStream& stream, int, short) {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation) return;
  ZavOperatorRecord record(stream, *GetFactory(), implementation->GetScaleRatio());
  const short version = record.Version(Impl::Inputs::Newest);
  // Checked before the inputs are read, because Inputs::Exchange chooses the layout by the
  // version. The int and short parameters play no part.
  if (version < 1 || version > Impl::Inputs::Newest) ZAV_THROW(InternalOperator);
  Impl::Inputs inputs;
  inputs.Exchange(record);
  Set(*this, inputs);
}

std::unique_ptr<Front> ZavLoadRiloShapeExtrapol(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeExtrapolOpe(recorded.factory, &recorded.data, recorded.GetBody());
    if (front) Set(*front, inputs);
    return front;
  });
}

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  // The comma expression applies the inputs first and then reports true in any case.
  return ZavUpdateOperator<Impl::Inputs>(stream, *this, [&](auto& inputs) { return Set(*this, inputs), true; });
}
ZAV_REPLAY_LOADER(RiloShapeExtrapol)
