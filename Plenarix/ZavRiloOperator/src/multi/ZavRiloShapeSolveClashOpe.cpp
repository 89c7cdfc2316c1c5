/*
 * Solves the clashes held in a shared clash status by running one son operator for each body clash
 * status, then wraps the bodies that the sons took out in new body systems. A run goes in a fixed
 * order: restore the input systems, drop the systems created before, build the sons, run them,
 * collect their bodies. The run changes the body systems of the status in place, so their state is
 * saved at construction and put back for repeated runs and for records. The front reads the
 * created systems straight from the implementation, and the replay loader goes through the same
 * create function as other callers.
 */
#include "ZavRiloShapeSolveClashOpe.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "OwnedBodySystems.h"
#include "SystemInputs.h"
#include "TraceNumbers.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavLiveBodyValidityServices.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeExtVectorialOperator.h"
#include "ZavRiloShapeFrame.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSolveBodyClashOpe.h"

namespace {

using Status = std::shared_ptr<ZavRiloShapeClashStatus>;

// Exchange serves reading and writing alike, so the order of its steps is the layout of the
// record: the status first, then the other inputs. A record older than version 1 leaves the other
// inputs as constructed.
struct ClashInputs {
  static constexpr short Newest = 1;
  Status status;
  ZavRiloShapeInputs others;
  void Exchange(ZavOperatorRecord& record) {
    // Reading fills a fresh status, whatever was there before. Writing needs one that is already
    // set, as it is used without a check.
    if (record.IsReading()) {
      status = std::make_shared<ZavRiloShapeClashStatus>();
      status->UnStream(record.GetStream(), *record.GetFactory(), nullptr);
    } else {
      status->Stream(record.GetStream());
    }
    if (record.Since(1)) others.Exchange(record);
  }
};

class SolveClashImpl : public ZavRiloShapeExtVectorialOperator {
 public:
  SolveClashImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies, ZavSoftwareConfiguration* configuration,
                 const Status& status)
      : ZavRiloShapeExtVectorialOperator(factory, bodies, configuration), _Status(status) {
    ZavListPtrZavBody all;
    _Status->GetBodyList(all);
    for (ZavBody* body : all) GetPersistentCellInfra()->AppendInputBody(body);  // they stay the caller's
    // Comes after the loop because the status builds its data on the infra that its bodies have
    // just been appended to.
    _Status->CreatePersistentData(GetPersistentCellInfra());
    // Taken before a run can mark the systems as solved. RunPersistentOperator and WriteInput both
    // go back to this state.
    _InputSystems = OwnedBodySystems(GetSystems());
  }
  ~SolveClashImpl() override { CleanDataForRunner(); }  // before the status that the sons work on

  int RunPersistentOperator() override;
  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const override {
    _Status->GetPersistentBodiesNecessaryForNextRun(bodies);
    ZavRiloShapeExtVectorialOperator::GetPersistentBodiesNecessaryForNextRun(bodies);
  }
  void GetBodiesToHandOut(ZavListPtrZavBody& bodies) override {
    ZavfynBodySystemUtil::GetBodyList(created.Get(), bodies);
    ZavRiloShapeExtVectorialOperator::GetBodiesToHandOut(bodies);
  }
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RiloShapeSolveClash; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

  // Owns the systems made by the last run and is public because the front reads it. The next run
  // replaces it, so pointers taken from it should not be kept across runs.
  OwnedBodySystems created;

 private:
  void TransfertBodyValidityStatus() override;
  ZavListPtrZavRiloShapeBodySystem GetSystems() const;
  void PrepareRunnerData();
  void CreateBodySystems();
  Status _Status;
  OwnedBodySystems _InputSystems;  // those of the status change with the run
};

// Entries follow the order of the body clash statuses. One can be null where a status has no
// system, which PrepareRunnerData refuses later.
ZavListPtrZavRiloShapeBodySystem SolveClashImpl::GetSystems() const {
  std::vector<ZavfynBodyClashStatus*> statuses;
  _Status->GetAllBodyClashStatus(statuses);
  ZavListPtrZavRiloShapeBodySystem systems;
  for (const ZavfynBodyClashStatus* status : statuses) systems.Append(status->GetBodySystem().get());
  return systems;
}

int SolveClashImpl::RunPersistentOperator() {
  // An earlier run has set the solved mark on the systems, so a repeated run starts from the saved
  // state. The first run has nothing to undo.
  if (GetNumberOfRun() > 1) _InputSystems.RestoreTo(GetSystems());
  // CreateBodySystems appends, so without this reset the systems of earlier runs would pile up.
  created = OwnedBodySystems();
  PrepareRunnerData();
  RunLiveShapeRunner();
  CreateBodySystems();
  return 0;
}

// What an interrupted edit left behind is no sounder when its clashes are solved.
void SolveClashImpl::TransfertBodyValidityStatus() {
  // Stops at the first body with a nonzero status: with 0, 2 and 5 in this order, 2 is recorded
  // and the third body is not looked at. The bodies for comparing come from the same call but are
  // not tested.
  ZavListPtrZavBody toTest, forComparing;
  _Status->GetBodyList(toTest, forComparing);
  for (const ZavBody* body : toTest)
    if (const int status = ZavLiveBodyValidityServices::GetStatus(body))
      return GetPersistentCellInfra()->SetInvalidBodyDetected(status);
}

void SolveClashImpl::PrepareRunnerData() {
  // Sons of an earlier run have to go first, or they would run again beside the new ones.
  CleanDataForRunner();
  std::vector<ZavfynBodyClashStatus*> statuses;
  _Status->GetAllBodyClashStatus(statuses);
  const auto isChosen = [](const ZavfynBodyClashStatus* status) {
    return status->GetSelectedClashOption() != ZavClashSolver_Unknown && status->GetBodySystem();
  };
  // Checked for the whole list before the loop below changes anything: if one of three statuses
  // has no option chosen or no system, no system is marked and no son is added. An empty list
  // passes and gives no sons.
  if (!std::all_of(statuses.begin(), statuses.end(), isChosen)) ZAV_THROW(InvalidInternalData);
  for (ZavfynBodyClashStatus* status : statuses) {
    // A journal for each son alone. The son's data holds a plain pointer to it, so both are handed
    // to the runner together.
    auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
    const ZavTopData data(GetSoftwareConfiguration(), journal.get());
    auto son = ZavCreateRiloShapeSolveBodyClashOpe(GetFactory(), &data, *status, status->GetPersistentBodyToTest(),
                                                   &GetLiveInfra());
    if (!son) ZAV_THROW(InvalidInternalData);
    status->GetBodySystem()->SetClashSolved(true);
    AddDataForRunner(status->GetBodySystem().get(), std::move(son), std::move(journal));
  }
}

// One for each body that was taken out, in the slot of its dimension.
void SolveClashImpl::CreateBodySystems() {
  ZavListPtr<ZavRiloShapeOperator> sons;
  GetOperatorListForRunner(sons);
  ZavListPtrZavBody bodies;
  // The cast holds because PrepareRunnerData adds no other kind of son.
  for (const ZavRiloShapeOperator* son : sons)
    static_cast<const ZavRiloShapeSolveBodyClashOpe*>(son)->GetBodiesForNewSystems(bodies);
  for (ZavBody* body : bodies) {
    auto system = std::make_unique<ZavRiloShapeBodySystem>(nullptr, nullptr, nullptr, nullptr);
    // A dimension below 0 falls into slot 0, so -1 gives 0 while 3 stays 3.
    system->SetBodyOfDimension(body, std::max(body->GetHighestDimension(), 0));
    created.Append(std::move(system));
  }
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void SolveClashImpl::RequireDefinitionOfInputAndOutputObjects() {
  ZavListPtrZavBody all, toTest, forComparing;
  _Status->GetBodyList(toTest, forComparing);
  _Status->GetBodyList(all);
  for (ZavBody* body : forComparing) AddInputBody(body, 34);
  // The difference keeps a body for comparing from being added a second time with 33.
  for (ZavBody* body : all.Difference(forComparing)) AddInputBody(body, 33);
  ZavRiloShapeExtVectorialOperator::RequireDefinitionOfInputAndOutputObjects();
}

void SolveClashImpl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeExtVectorialOperator::WriteInput(stream);
  // The status is written together with its systems, which a run may have changed. So the present
  // state is saved, the input state is put back for the writing, and the present state returns
  // afterwards; the order of these four steps matters.
  const OwnedBodySystems now(GetSystems());
  _InputSystems.RestoreTo(GetSystems());
  WriteSystemInputs(stream, ClashInputs{_Status, ZavRiloShapeInputs(*this)});
  now.RestoreTo(GetSystems());
}

void SolveClashImpl::Dump(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator::Dump(output);
  const std::string line = "# -----------------------------\n";
  output << line << "#        SolveClash            \n" << line << "\n";
  _Status->Dump(output);
  ZavRiloShapeExtVectorialOperator::Dump(output);
}

void SolveClashImpl::DumpOutput(ZavHoxOutput& output) {
  ZavRiloShapeExtVectorialOperator::DumpOutput(output);
  if (created.Get().IsEmpty()) return;
  output << "------------------------------\n  _CreatedBodySystemList\n";
  ZavfynBodySystemUtil::DumpList(created.Get(), output);
}

}  // namespace

// --- Front ------------------------------------------------------------------------------------------------------

using Front = ZavRiloShapeSolveClashOpe;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeSolveClashOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSolveClash;
}
void Front::GetCreatedBodySystemList(ZavListPtrZavRiloShapeBodySystem& systems) const {
  // The cast relies on fronts being built with a SolveClashImpl, as the create function below
  // does. Systems are added to what the list already holds, and before a run there are none.
  if (const auto* implementation = static_cast<SolveClashImpl*>(RequireExtensible()))
    systems.Append(implementation->created.Get());
}

std::unique_ptr<Front> ZavCreateRiloShapeSolveClashOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                       std::shared_ptr<ZavRiloShapeClashStatus> status) {
  // A missing status gives a null result after the call to ZavHoxnull, while a status that has no
  // body for the constructor throws.
  if (!status) return ZavHoxnull(), nullptr;
  ZavBody* body = status->GetBodyForOperatorConstructor();
  if (!body) ZAV_THROW(InvalidInputData);
  constexpr int TraceNumber = TraceNumbers::SolveClash;
  return ZavCreateRiloShape<Front, SolveClashImpl>(TraceNumber, factory, data, body, status);
}

std::unique_ptr<Front> ZavLoadRiloShapeSolveClash(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, ClashInputs>(stream, scale, [](auto& recorded, ClashInputs& in) {
    // The front gets the recorded status itself, not a copy, and the other inputs follow once
    // there is a front to take them.
    auto front = ZavCreateRiloShapeSolveClashOpe(recorded.factory, &recorded.data, in.status);
    if (front) in.others.GiveTo(*front);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSolveClash)
