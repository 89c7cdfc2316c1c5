/*
 * Builds, records and reloads an operator that runs a list of other operators as one. The creation
 * functions wrap the list and the body systems in an implementation object and give it to the
 * front, whose methods look it up again and forward to it. Where the list comes as interfaces,
 * operators written as programs first get an adapter, and the implementation then takes over the
 * adapters and holds the interfaces. On loading, the operators are replayed one by one from
 * records nested in the runner's own, and the settings are applied once the runner stands.
 */
#include "ZavRiloShapeRunnerOpe.h"

#include "AskFor.h"
#include "OperatorIdentifiers.h"
#include "ProgramRunnerOpe.h"
#include "ZavError.h"
#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeRunnerImpl.h"

using Front = ZavRiloShapeRunnerOpe;
using Impl = ZavRiloShapeRunnerImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeRunnerOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeRunner;
}

// The static cast relies on the creation functions below, which build the front with an Impl. A
// missing implementation is reported through ZavHoxnull, and the setters test the pointer once
// more before they use it.
static Impl* ImplOf(const Front& front) {
  auto* implementation = static_cast<Impl*>(front.RequireExtensible());
  if (!implementation) ZavHoxnull();
  return implementation;
}

void Front::SetAllBodySystemsInSession(const ZavListPtrZavRiloShapeBodySystem& systems) {
  if (Impl* implementation = ImplOf(*this)) implementation->SetAllBodySystemsInSession(systems);
}
void Front::SetCheckIfTouchedPattern(bool check) {
  if (Impl* implementation = ImplOf(*this)) implementation->SetCheckIfTouchedPattern(check);
}
void Front::SetVariationalMode() {
  if (Impl* implementation = ImplOf(*this)) implementation->SetVariationalMode();
}

// Previews are not worth a record, but for those of erasing. All operators must be in it.
ZavExtHoxReplay* Front::IsRecordable(short& first, short& second) {
  const Impl* implementation = ImplOf(*this);
  if (!implementation) return nullptr;
  const auto& operators = implementation->GetOperators();
  // The inner replays only serve as a yes or no, so Take holds each just for the test. One null
  // entry or one refusal makes the whole run unrecordable.
  for (ZavRiloShapeOperator* op : operators)
    if (!op || !SharedPtr<ZavExtHoxReplay>::Take(op->IsRecordable(first, second))) return nullptr;
  // Lists count from 1, so operators[1] is the first one. The size is tested before it is read.
  const bool onlyErases = operators.Size() == 1 && operators[1] && operators[1]->GetKindIdentifier() &&
                          *operators[1]->GetKindIdentifier() == OperatorIdentifiers::RiloShapeEraseFace;
  return implementation->IsLastRun() || onlyErases ? ZavRiloShapeVectorialOperator::IsRecordable(first, second)
                                                   : nullptr;
}

std::unique_ptr<Front> ZavCreateRiloShapeRunnerOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                   const ZavListPtr<ZavRiloShapeOperator>& operators,
                                                   const ZavListPtrZavRiloShapeBodySystem& systems, bool absorption,
                                                   bool preview) {
  if (!factory || !data) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data,
      std::make_unique<Impl>(factory, data->GetSoftwareConfiguration(), operators, systems, absorption, preview));
}

std::unique_ptr<Front> ZavCreateRiloShapeRunnerOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                   const ZavListPtr<ZavHoxVirtualItf>& operators,
                                                   const ZavListPtrZavRiloShapeBodySystem& systems, bool absorption,
                                                   bool preview) {
  if (!factory || !data) return ZavHoxnull(), nullptr;
  ZavListPtr<ZavRiloShapeOperator> behind;
  std::vector<std::unique_ptr<ZavRiloShapeOperator>> ofProgram;
  for (ZavHoxVirtualItf* op : operators) {
    // An entry is appended even when the cast fails, so that behind keeps the order and length of
    // operators; the null is replaced below if the operator turns out to be a program.
    behind.Append(op ? dynamic_cast<ZavRiloShapeOperator*>(op->GetInternalData().GetObject()) : nullptr);
    if (!op || behind[behind.Size()]) continue;
    const auto runner = AskFor<ZavIPJexRunnerOperator>(*op, IID_ZavIPJexRunnerOperator);
    if (!runner) continue;
    ofProgram.push_back(CreateProgramRunnerOpe(*factory, *data, runner));
    behind[behind.Size()] = ofProgram.back().get();
  }
  auto front = ZavCreateRiloShapeRunnerOpe(factory, data, behind, systems, absorption, preview);
  // Until here ofProgram alone keeps the adapters alive, since behind has plain pointers to them.
  // The front cannot be null, as factory and data were checked above.
  for (auto& op : ofProgram) ImplOf(*front)->Own(std::move(op));
  for (ZavHoxVirtualItf* op : operators)
    if (op) ImplOf(*front)->Hold(op);
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeRunnerOpe(ZavGeoFactory*, const ZavTopData*,
                                                   const ZavListPtr<ZavHoxVirtualItf>&,
                                                   const ZavListPtrZavRiloShapeBodySystem&, bool, ZavRiloInfra&, bool) {
  ZAV_THROW(InvalidInternalData);
}

// An operator that cannot be made again would leave the others in the wrong places: there is no runner then.
std::unique_ptr<Front> ZavLoadRiloShapeRunner(ZavMathStream& stream, double scale) {
  if (scale != 1) return ZavHoxnull(), nullptr;  // the operators' own lengths would stay
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& in) -> std::unique_ptr<Front> {
    const auto session = Impl::CreateSession(*recorded.factory, recorded.data.GetSoftwareConfiguration());
    std::vector<std::unique_ptr<ZavHoxReplay>> replays;
    ZavListPtr<ZavRiloShapeOperator> operators;
    for (ZavMathStream& record : in.operators) {
      // The session has to be set on the record before the replay is rebound from it.
      record.SetReplay(session.get());
      replays.push_back(ZavRebindOnLoadHoxReplay(record));
      operators.Append(replays.back() ? Impl::GetIPJexRunnerOperator(replays.back()->GetReplayDefinition()) : nullptr);
    }
    if (operators.Contains(nullptr)) return nullptr;
    // Only a runner that is no preview is made from a record, hence the fixed false.
    auto front = ZavCreateRiloShapeRunnerOpe(recorded.factory, &recorded.data, operators, in.systems.Get(),
                                             in.absorption, false);
    front->SetCheckIfTouchedPattern(in.checkIfTouchedPattern);
    if (in.variationalMode) front->SetVariationalMode();
    in.others.GiveTo(*front);
    // The operators were obtained from the replays, so the runner takes these over; otherwise they
    // would go at the end of this function.
    ImplOf(*front)->Own(std::move(replays), in.systems);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeRunner)
