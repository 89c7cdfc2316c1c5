/*
 * Extends a body at edges or vertices, by a length or up to a target body, through
 * single-extrapolation operators for its parts. The Append methods check a request, keep it in
 * _Extensions and select its cells. CreateSon makes the operator for a part, HandOverOptions gives
 * it the shared options, and HandOver the cells passed for it. WriteInput and Dump go through the
 * same list of given extensions.
 */
#include "ZavRiloShapeExtrapolImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSingleExtrapolOpe.h"
#include "ZavRiloShapeUtilities.h"

using Impl = ZavRiloShapeExtrapolImpl;
using Input = ZavfynLiveCellsInputData;

Impl::ZavRiloShapeExtrapolImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                               ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration) {
  Context::RequireSkinOrWire(GetInputBody());
  SetAllowRemoveRedoFeature(false);
}

// --- Inputs -----------------------------------------------------------------------------------------------------

void Impl::Extension::Carry(ZavCarried& way) {
  way.Edited(cells);
  way.Tool(target);
}

void Impl::AppendCells(const ZavListPtrZavCell& cells, double length, int type) {
  // An empty list ends the call before the type is checked and leaves no extension behind.
  // EdgesUpToTarget is refused below because it needs a target body, which AppendEdgesUpToTarget
  // takes.
  if (cells.IsEmpty()) return;
  if (type != Input::Vertices && type != Input::Edges) ZAV_THROW(InvalidInternalData);
  _Extensions.Give({{{cells, length, type}}});
  Select(cells);
}

void Impl::AppendEdgesUpToTarget(const ZavListPtrZavEdge& edges, ZavBody* target) {
  if (!target) ZAV_THROW(InvalidInternalData);
  if (edges.IsEmpty()) return;
  // The length is 0 because the target sets how far these edges go; HandOver passes on the target
  // and not the length for this type.
  _Extensions.Give({{{ZavListPtrZavCell(edges), 0, Input::EdgesUpToTarget, target}}});
  Select(ZavListPtrZavCell(edges));
  SetFullyDefinedForInputAndOutputObjects(false);
}

void Impl::GetToolBodies(ZavListPtrZavBody& bodies) const {
  for (const Extension& extension : _Extensions.GetGiven())
    if (extension.target) bodies.AppendIfAbsent(extension.target);
}

// --- One extension for each domain ------------------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  const ZavTopData data = CreateTopDataForSon();
  return ZavCreateRiloShapeSingleExtrapolOpe(GetFactory(), &data, part, &GetLiveInfra());
}

void Impl::HandOverOptions(ZavRiloShapeOperator& son) {
  static_cast<ZavRiloShapeSingleExtrapolOpe&>(son).GetImpl()->SetOptions(_Options);
}

void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& op) {
  auto& son = static_cast<ZavRiloShapeSingleExtrapolOpe&>(op);
  // The index gives the type, value and target, while the cells come from the caller and stand in
  // for the extension's own list.
  const Input::Data& input = _Extensions[i];
  if (input.type == Input::Vertices) son.AppendVertices(cells, input.value);
  if (input.type == Input::Edges) son.AppendEdges(cells, input.value);
  if (input.type == Input::EdgesUpToTarget) son.AppendEdges(cells, input.target);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeExtrapol;
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  if (record.IsFirst() && record.Before(7)) {  // what the first record had been given, which follows anyway
    // Both lists are read into locals and dropped, just to bring the stream to what follows.
    std::vector<ZavListPtrZavCell> cells(record.Count(0, ""));
    for (ZavListPtrZavCell& each : cells) record.Objects(each);
    std::vector<double> lengths;
    record.Any(lengths);
  }
  record.Before(7) ? options.ExchangeOld(record, 6) : options.Exchange(record);
  // Where the other inputs stand depends on the version: 3 has them before the extensions, 4 and
  // later after them, and 1 and 2 have none. Version 3 is handled in reading alone.
  if (record.IsReading() && record.GetVersion() == 3) others.Exchange(record);
  Context::ExchangeInputs(record, inputs, 5);
  if (record.Since(4)) others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeInputsImpl::WriteInput(stream);
  Inputs inputs{_Options, {}, ZavRiloShapeModifyFaceInputs(*this)};
  for (const Extension& extension : _Extensions.GetGiven()) inputs.inputs.push_back(extension);
  ZavWriteInputs(stream, std::move(inputs), isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "");
  Context all(*GetInputBodyWithCheck(), this, GetSoftwareConfiguration());
  all.options = _Options;
  for (const Extension& each : _Extensions.GetGiven())
    each.target ? all.AppendUpToTargetInputData(each.cells, each.target)
                : all.AppendInputData(each.cells, each.value, each.type);
  all.Dump(output);
  ZavRiloShapeInputsImpl::Dump(output);
}
