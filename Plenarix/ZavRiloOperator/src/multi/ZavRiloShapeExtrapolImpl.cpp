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
    : ZavRiloShapeInputsImpl(factory, bodies, configuration),
      _Extension(Context::RequireSkinOrWire(GetInputBody()), this, configuration) {
  SetAllowRemoveRedoFeature(false);
}

// --- Inputs -----------------------------------------------------------------------------------------------------

void Impl::Select(const ZavListPtrZavCell& cells) {
  ZavListPtrZavEdge edges;
  ZavListPtrZavVertex vertices;
  ZavRiloShapeUtilities::GetEdges(cells, edges);
  ZavRiloShapeUtilities::GetVertices(cells, vertices);
  AddInputEdgesToModify(edges.Difference(GetInputEdgesToModify()));
  AddInputVerticesToModify(vertices.Difference(GetInputVerticesToModify()));
}

void Impl::AppendCells(const ZavListPtrZavCell& cells, double length, int type) {
  if (cells.IsEmpty()) return;
  Select(cells);
  _Extension.AppendInputData(cells, length, type);
}

void Impl::AppendEdgesUpToTarget(const ZavListPtrZavEdge& edges, ZavBody* target) {
  if (!target) ZAV_THROW(InvalidInternalData);
  if (edges.IsEmpty()) return;
  Select(ZavListPtrZavCell(edges));
  if (_Extension.AppendUpToTargetInputData(ZavListPtrZavCell(edges), target))
    SetFullyDefinedForInputAndOutputObjects(false);
}

// A target belongs to the place that it was given for.
bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  const Input::Data source = _Extension.GetInputData(i)->data;
  if (source.type == Input::EdgesUpToTarget) return false;
  const ZavListPtrZavCell images = GetImages(navigator, source.cells);
  if (images.IsEmpty() || !_Extension.AppendInputData(images, source.value, source.type, nullptr, false)) return false;
  StoreImagesOnOtherBodies(images);
  return true;
}

void Impl::GetToolBodies(ZavListPtrZavBody& bodies) const {
  for (int i = 1; i <= GetNbInput(); ++i)
    if (ZavBody* target = _Extension.GetInputData(i)->data.target) bodies.AppendIfAbsent(target);
}

// --- One extension for each domain ------------------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  const ZavTopData data = CreateTopDataForSon();
  return ZavCreateRiloShapeSingleExtrapolOpe(GetFactory(), &data, part, &GetLiveInfra());
}

void Impl::HandOverOptions(ZavRiloShapeOperator& son) {
  static_cast<ZavRiloShapeSingleExtrapolOpe&>(son).SetContextualInput(_Extension);
}

void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& op) {
  auto& son = static_cast<ZavRiloShapeSingleExtrapolOpe&>(op);
  const Input::Data& input = _Extension.GetInputData(i)->data;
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
    std::vector<ZavListPtrZavCell> cells(record.Count(0, ""));
    for (ZavListPtrZavCell& each : cells) record.Objects(each);
    std::vector<double> lengths;
    record.Any(lengths);
  }
  record.Before(7) ? options.ExchangeOld(record, 6) : options.Exchange(record);
  if (record.IsReading() && record.GetVersion() == 3) others.Exchange(record);
  Context::ExchangeInputs(record, inputs, 5);
  if (record.Since(4)) others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeInputsImpl::WriteInput(stream);
  ZavWriteInputs(stream,
                 Inputs{_Extension.options, _Extension.GetInputsToRecord<Context::Recorded>(),
                        ZavRiloShapeModifyFaceInputs(*this)},
                 isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "");
  _Extension.Dump(output);
  ZavRiloShapeInputsImpl::Dump(output);
}
