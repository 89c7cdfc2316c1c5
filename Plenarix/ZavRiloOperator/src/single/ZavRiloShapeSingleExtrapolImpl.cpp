#include "ZavRiloShapeSingleExtrapolImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavBodyChecker.h"
#include "ZavError.h"
#include "ZavFuzzyExtrapolOpe.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopExtrapolWireOpe.h"
#include "ZavTopOpIntError.h"

using Impl = ZavRiloShapeSingleExtrapolImpl;

Impl::ZavRiloShapeSingleExtrapolImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                     ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeSingleSkinImpl(factory, bodies, configuration),
      _Extension(Context::RequireSkinOrWire(GetInputBody()), this, configuration) {}

Impl::ZavRiloShapeSingleExtrapolImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                     ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeSingleSkinImpl(factory, bodies, configuration, infra),
      _Extension(Context::RequireSkinOrWire(GetInputBody()), this, configuration) {}

// --- Inputs -----------------------------------------------------------------------------------------------------

void Impl::AppendCells(const ZavListPtrZavCell& cells, double length, int type) {
  if (!cells.IsEmpty()) _Extension.AppendInputData(cells, length, type);
}

void Impl::AppendEdgesUpToTarget(const ZavListPtrZavEdge& edges, ZavBody* target) {
  if (!edges.IsEmpty()) _Extension.AppendUpToTargetInputData(ZavListPtrZavCell(edges), target);
}

std::vector<const Impl::Input*> Impl::GetInputs(bool vertices) const {
  std::vector<const Input*> inputs;
  for (int i = 1; i <= _Extension.GetNbInputData(); ++i)
    if ((_Extension.GetInputData(i)->data.type == Input::Vertices) == vertices)
      inputs.push_back(_Extension.GetInputData(i));
  return inputs;
}

// The other side of a thin wall would stay as it is.
void Impl::ThrowIfBelongsToOffsetGroup() {
  if (!GetLiveBodyHox()) return;
  for (int i = 1; i <= _Extension.GetNbInputData(); ++i) RefuseOnOffsets(_Extension.GetInputData(i)->data.cells);
}

// --- The run ----------------------------------------------------------------------------------------------------

std::unique_ptr<ZavTopOperator> Impl::CreateSkinExtension(const ZavTopData& data, ZavBody* skin) const {
  const Context::Options& options = _Extension.options;
  const auto hasTarget = [](const Input* input) { return input->data.target != nullptr; };
  const std::vector<const Input*> inputs = GetInputs(false);
  if (options.targetBodiesTrimmingMode != 0 && std::any_of(inputs.begin(), inputs.end(), hasTarget))
    throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
  auto op = ZavCreateFuzzyExtrapolOpe(GetFactory(), &data, skin);
  op->SetTrimAtTargets(true);
  op->SetExtremitiesMode(options.normalExtrapolation != 0 ? 1 : 0);
  op->SetPropagationMode(options.propagationMode != 0);
  op->SetContinuityMode(options.continuityMode);
  for (const Input* input : inputs) {
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetEdges(input->data.cells, edges);
    if (input->data.target)
      op->Append(edges, input->data.target);
    else if (input->data.value != 0)
      op->Append(edges, input->data.value);
  }
  return op;
}

// First all that gets longer, then what is cut back.
std::unique_ptr<ZavTopOperator> Impl::CreateWireExtension(const ZavTopData& data, ZavBody* wire) const {
  auto op = ZavCreateTopExtrapolWireOpe(GetFactory(), &data, wire);
  op->SetContinuityMode(_Extension.options.continuityMode);
  for (const bool longer : {true, false})
    for (const Input* input : GetInputs(true))
      for (ZavCell* end : input->data.cells)
        if (input->data.value != 0 && (input->data.value > 0) == longer)
          op->Append(end->GetAsVertex(), input->data.value);
  return op;
}

int Impl::RunAllPassZavRiloShapeOperator() {
  ZavPersistentBody* input = GetInputPersistentBody();
  const bool isWire = input->GetBody()->GetHighestDimension() == 1;
  ZavListPtrZavCell border;
  for (const Input* each : GetInputs(isWire)) border.Append(each->data.cells);
  if (border.IsEmpty()) return 1;
  ZavPersistentBody* result = RunStep(input, border, [&](const ZavTopData& data, ZavBody* body) {
    return isWire ? CreateWireExtension(data, body) : CreateSkinExtension(data, body);
  });
  if (!result) return 1;
  if ((IsLastRun() || _Extension.options.manageAutoIntersections) &&
      !ZavBodyChecker::IsValid(result->GetBody(), input->GetBody())) {
    GetLiveInfra().SetLastError("TopOpInAutoIntersectionErrorLiveOpe_ERR_8419", border);
    return 1;
  }
  SetResultBeforeRedoFeature(result);
  return 0;
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleExtrapol;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody());
  for (const Input* input : GetInputs(false))
    if (input->data.target) AddInputBody(input->data.target);
  ZavRiloShapeSingleSkinImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.Before(5) ? options.ExchangeOld(record, 4) : options.Exchange(record);
  Context::ExchangeInputs(record, inputs, 3);
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleSkinImpl::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_Extension.options, _Extension.GetInputsToRecord<Context::Recorded>()});
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleSkinImpl::Dump(output);
  ZavDumpBanner(output, 29, "#     SingleExtrapol           ");
  _Extension.Dump(output);
}
