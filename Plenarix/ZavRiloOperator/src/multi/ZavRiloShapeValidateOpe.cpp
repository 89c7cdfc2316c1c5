#include "ZavRiloShapeValidateOpe.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavRiloDrawClosureOpe.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSingleCombineImpl.h"
#include "ZavRiloShapeSingleCompatibleImpl.h"
#include "ZavRiloShapeSingleCompatibleOpe.h"
#include "ZavfynContext.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynUtilDebug.h"

namespace {

struct ValidateInputs {
  static constexpr short Newest = 1;
  bool drawClosure = true;
  ZavBody* drawBody = nullptr;
  void Exchange(ZavOperatorRecord& record) {
    record.Flag(drawClosure, "DrawClosure");
    record.Object(drawBody);
  }
};

class ValidateImpl : public ZavRiloShapeSingleCombineImpl {
 public:
  using Bodies = ZavListPtrZavPersistentBody;
  using ZavRiloShapeSingleCombineImpl::ZavRiloShapeSingleCombineImpl;

  void SetDrawBody(ZavBody* body);
  void DisableDrawClosure() { _DrawClosure = false; }

  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RiloShapeValidate; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 protected:
  int RunAllPassZavRiloShapeOperator() override;

 private:
  ZavPersistentBody* MakeCompatible(const Bodies& bodies);
  Bodies DrawClosure(ZavPersistentBody* body);
  ZavPersistentBody* RunDrawClosure(ZavPersistentBody* body, ZavPersistentBody* wire);

  ZavPersistentBody* _DrawBody = nullptr;
  bool _DrawClosure = !GetLiveShapeDisableDrawClosure();
};

void ValidateImpl::SetDrawBody(ZavBody* body) {
  AppendInputBody(body);  // nothing to do when it is one already
  _DrawBody = GetPersistentCellInfra()->GetPersistentBodyFromBody(body);
  if (body->GetNbDomains() == 0 || body->GetHighestDimension() > 2) ZAV_THROW(InvalidInternalData);
}

int ValidateImpl::RunAllPassZavRiloShapeOperator() {
  const Bodies& inputs = GetInputPersistentBodies();
  const bool hasWires = std::any_of(inputs.begin(), inputs.end(),
                                    [](const auto* input) { return input->GetBody()->GetHighestDimension() == 1; });
  ZavPersistentBody* result = MakeCompatible(inputs);
  Bodies closures;
  if (result && _DrawClosure && hasWires) closures = DrawClosure(result);
  if (!closures.IsEmpty()) {
    closures.Append(_DrawBody ? _DrawBody : result);
    result = MakeCompatible(closures);
  } else if (_DrawBody) {
    result = nullptr;
  }
  SetResultBeforeRedoFeature(result);
  if (!result && !GetPersistentCellInfra()->GetLastError())
    GetPersistentCellInfra()->SetLastError("TopOpIntInvalidInput");
  return result ? 0 : 1;
}

// Runs a part of the work in the same infrastructure; what it refuses has no result.
static ZavPersistentBody* RunInside(ZavRiloShapeExtTopOperator& op, ZavPersistentOperator* son) {
  ZavPersistentBody* result = nullptr;
  if (!son) ZAV_THROW(InvalidInternalData);
  try {
    const int status = op.GetLiveInfra().RunSameInfraOperator(son, result, op.GetPersistentContext());
    return status == 0 ? result : nullptr;
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    return nullptr;
  }
}

ZavPersistentBody* ValidateImpl::MakeCompatible(const Bodies& bodies) {
  if (bodies.Size() < 2) return nullptr;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto together = ZavCreateRiloShapeSingleCompatibleOpe(GetFactory(), &data, &GetLiveInfra(), bodies);
  if (together) static_cast<ZavRiloShapeSingleCompatibleImpl*>(together->RequireExtensible())->KeepAll();
  return RunInside(*this, together.get());
}

// --- Wires that close with the others ---------------------------------------------------------------------------

// It meets edges of the others at two places at least.
static bool MayClose(const ZavDomain& wire, const ZavBody& body) {
  ZavListPtrZavCell vertices;
  wire.GetCells(vertices, 0);
  int meetings = 0;
  for (ZavCell* vertex : vertices) {
    ZavListPtrZavEdge edges;
    body.GetEdgesAround(vertex->GetAsVertex(), edges);
    meetings += edges.Size() > 2;
  }
  return meetings >= 2;
}

// The later wires may also close along the earlier ones.
ValidateImpl::Bodies ValidateImpl::DrawClosure(ZavPersistentBody* body) {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavListPtrZavDomain all, wires;
  body->GetBody()->GetDomains(0, 3, all);
  body->GetBody()->GetDomains(1, 1, wires);
  ZavListPtrZavDomain together = all.Difference(wires);
  Bodies closures;
  for (ZavDomain* wire : wires) {
    if (!MayClose(*wire, *body->GetBody())) continue;
    together.Append(wire);
    ZavPersistentBody* support = infra.CreateNewPersistentBodyWithDomainList(together, {body});
    ZavPersistentBody* alone = infra.CreateNewPersistentBodyWithDomainList({wire}, {body});
    if (ZavPersistentBody* closure = RunDrawClosure(support, alone)) closures.Append(closure);
  }
  return closures;
}

ZavPersistentBody* ValidateImpl::RunDrawClosure(ZavPersistentBody* body, ZavPersistentBody* wire) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  return RunInside(*this, ZavCreateRiloDrawClosureOpe(GetFactory(), &data, body, wire, &GetLiveInfra()).get());
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void ValidateImpl::RequireDefinitionOfInputAndOutputObjects() {
  for (const ZavPersistentBody* input : GetInputPersistentBodies()) AddInputBody(input->GetBody(), 33);
  ZavRiloShapeSingleCombineImpl::RequireDefinitionOfInputAndOutputObjects();
}

void ValidateImpl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleCombineImpl::WriteInput(stream);
  ZavWriteLiveInputs(stream, ValidateInputs{_DrawClosure, _DrawBody ? _DrawBody->GetBody() : nullptr}, *this);
}

void ValidateImpl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleCombineImpl::Dump(output);
  const std::string line = "# -----------------------------\n";
  output << line << "#     LiveShapeValidate        \n" << line;
  if (_DrawBody) output << "  Special POSTDRAW Mode : [InputDrawBody=tag" << _DrawBody->GetBody()->GetTag() << "]\n";
  output << "  _DrawClosureON = " << (_DrawClosure ? "TRUE" : "FALSE") << "\n\n";
  output << " ---------- LiveValidate Input Body List -----------\n";
  ZavfynUtilDebug::DumpList(GetAllInputBodies(), "ValidateInputBodyList", output);
  output << "#--------------------------------------------------#\n";
}

void ValidateImpl::DumpOutput(ZavHoxOutput& output) {
  ZavRiloShapeSingleCombineImpl::DumpOutput(output);
  output << "  _DrawClosureON = " << (_DrawClosure ? "TRUE" : "FALSE")
         << "\n\n <----+----- LiveValidate OutputBody ----+----->\n\nValidateOutputBodyList";
  if (GetResult()) output << " " << GetResult()->GetTag();
  output << "\n";
}

}  // namespace

// --- Front ------------------------------------------------------------------------------------------------------

using Front = ZavRiloShapeValidateOpe;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeValidateOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeValidate;
}
void Front::DisableDrawClosure() {
  auto* implementation = static_cast<ValidateImpl*>(RequireExtensible());
  implementation ? implementation->DisableDrawClosure() : ZavHoxnull();
}

std::unique_ptr<Front> ZavCreateRiloShapeValidate(ZavGeoFactory* factory, const ZavTopData* data,
                                                  const ZavListPtrZavBody& bodies) {
  if (!factory || !data || bodies.IsEmpty() || bodies.Contains(nullptr)) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(factory, *data,
                                 std::make_unique<ValidateImpl>(factory, bodies, data->GetSoftwareConfiguration()));
}

std::unique_ptr<Front> ZavCreateRiloShapeValidate(ZavGeoFactory* factory, const ZavTopData* data,
                                                  const ZavListPtrZavPersistentBody& bodies, ZavRiloInfra* infra) {
  if (!factory || !data || !infra || bodies.IsEmpty() || bodies.Contains(nullptr)) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data, std::make_unique<ValidateImpl>(factory, bodies, data->GetSoftwareConfiguration(), *infra));
}

std::unique_ptr<Front> ZavCreateRiloShapeValidateForDraw(ZavGeoFactory* factory, const ZavTopData* data,
                                                         const ZavListPtrZavBody& bodies, ZavBody* drawBody) {
  if (!drawBody) return ZavHoxnull(), nullptr;
  auto front = ZavCreateRiloShapeValidate(factory, data, bodies);
  if (front) static_cast<ValidateImpl*>(front->RequireExtensible())->SetDrawBody(drawBody);
  return front;
}

std::unique_ptr<Front> ZavLoadRiloShapeValidate(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, ValidateInputs>(stream, scale, [](auto& recorded, ValidateInputs& in) {
    ZavListPtrZavBody bodies;
    for (ZavGeometry* object : recorded.inputs)
      if (ZavBody* body = ZavCast<ZavBody>(object)) bodies.Append(body);
    auto front = in.drawBody ? ZavCreateRiloShapeValidateForDraw(recorded.factory, &recorded.data, bodies, in.drawBody)
                             : ZavCreateRiloShapeValidate(recorded.factory, &recorded.data, bodies);
    if (front && !in.drawClosure) front->DisableDrawClosure();
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeValidate)
