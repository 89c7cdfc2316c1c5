/*
 * Compares body systems before and after a change and reports where bodies clash or have split. A
 * run pairs the two lists by position, compares the four body slots of each pair, and has a
 * separate operator compare the bodies with the journal items that concern them. Pairs with
 * nothing to tell leave no trace in the result. Inputs come from a caller or from a recorded
 * stream, and both ways meet in Create. The result is a shared object that each successful run
 * replaces.
 */
#include "ZavRiloShapeClashStatusOpe.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "OwnedBodySystems.h"
#include "RecordedClashStatus.h"
#include "SystemInputs.h"
#include "TraceNumbers.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeComputeClashOpe.h"
#include "ZavfynAnalysisImpl.h"
#include "ZavfynBodyClashUtil.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynSystemClashStatus.h"

namespace {

// Holds what one analysis compares. Copies share the journal through its pointer. Exchange serves
// both directions, so its order is the layout of the record.
struct SystemInputs {
  static constexpr short Newest = 1;
  OwnedBodySystems previous, current;
  std::shared_ptr<ZavHoxJournalList> journal;

  void Exchange(ZavOperatorRecord& record) {
    previous.Exchange(record);
    current.Exchange(record);
    // Records older than version 1 end after the two lists. The journal then stays null, which the
    // comparison takes as no journal given.
    if (!record.Since(1)) return;
    if (record.IsReading())
      journal = ZavfynBodyUtil::UnStreamJournal(record.GetStream(), record.GetFactory(), nullptr);
    else
      ZavfynBodyUtil::StreamJournal(record.GetStream(), journal.get());
  }
};

ZavListPtrZavDomain DomainsOf(const ZavListPtrZavRiloShapeBodySystem& systems) {
  ZavListPtrZavBody bodies;
  ZavfynBodySystemUtil::GetBodyList(systems, bodies);
  ZavListPtrZavDomain domains;
  for (const ZavBody* body : bodies) body->GetDomains(0, 3, domains);
  return domains;
}

// A null body has no domains, so an empty slot counts as 0 in HasSplit.
ZavListPtrZavDomain DomainsOf(const ZavBody* body) {
  ZavListPtrZavDomain domains;
  if (body) body->GetDomains(0, 3, domains);
  return domains;
}

}  // namespace

// Runs the comparison on its own copy of the inputs, so the structure passed to the constructor
// need not outlive the call.
class ZavRiloShapeClashStatusImpl : public ZavfynAnalysisImpl {
 public:
  using Findings = RecordedClashStatus<ZavRiloShapeClashStatus>;
  ZavRiloShapeClashStatusImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body, SystemInputs& given)
      : ZavfynAnalysisImpl(factory, data, body), _Inputs(given) {}

  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RiloShapeClashStatus; }
  int RunPersistentOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override { result->Dump(output); }
  void WriteFindings(ZavMathStream& stream) const override { WriteSystemInputs(stream, Findings{result}); }
  bool HasFindingsOf(ZavMathStream& recorded, ZavHoxOutput& differences, int) const override {
    return Findings::IsSame(result.get(), recorded, *GetFactory(), differences);
  }

  // Starts as an empty status rather than null, so dumping or asking for it before a run works and
  // shows no clash.
  std::shared_ptr<ZavRiloShapeClashStatus> result = std::make_shared<ZavRiloShapeClashStatus>();

 private:
  const char* GetTitle() const override { return "|                Clash Status               |"; }
  int GetTraceNumber() const override { return TraceNumbers::ClashStatus; }
  std::unique_ptr<ZavfynSystemClashStatus> CompareSystems(const ZavRiloShapeBodySystem& previous,
                                                          const ZavRiloShapeBodySystem& current) const;
  std::unique_ptr<ZavfynBodyClashStatus> CompareBodies(ZavBody* previous, ZavBody* current,
                                                       std::shared_ptr<ZavRiloShapeBodySystem> system) const;
  std::unique_ptr<ZavHoxJournalList> JournalBetween(const ZavBody* previous, const ZavBody* current) const;
  bool HaveSameDomains() const;

  SystemInputs _Inputs;
};

int ZavRiloShapeClashStatusImpl::RunPersistentOperator() {
  const auto &previous = _Inputs.previous.Get(), &current = _Inputs.current.Get();
  // Systems are matched by position, so lists of different length cannot be compared.
  if (previous.Size() != current.Size()) ZAV_THROW(InvalidInputData);
  if (previous.Contains(nullptr) || current.Contains(nullptr)) ZAV_THROW(InvalidInternalData);
  // The new status replaces the old one after the loop. If a comparison throws, the former result
  // stays in place.
  auto found = std::make_shared<ZavRiloShapeClashStatus>();
  // The lists count from 1. CompareSystems gives null for a pair with nothing to tell and the
  // append drops it, so three pairs with one clash leave one entry.
  for (int i = 1; i <= current.Size(); ++i) found->AppendSystemClashStatus(CompareSystems(*previous[i], *current[i]));
  result = found;
  return 0;
}

// Nothing but a part that came loose: it may go into a system of its own.
static bool HasSplit(const ZavRiloShapeBodySystem& previous, const ZavRiloShapeBodySystem& current, int slot) {
  if (!ZavfynBodyClashUtil::CompareSizes(previous.GetBody(slot), current.GetBody(slot))) return false;
  // No slot may have fewer domains than before. If slot 1 gained a domain that slot 2 lost, slot 2
  // goes from 1 to 0 and this is a move, not a split.
  for (int i = 1; i <= 4; ++i)
    if (DomainsOf(current.GetBody(i)).Size() < DomainsOf(previous.GetBody(i)).Size()) return false;
  // The former domains of this slot must still be there. Going from A to A and B passes; going
  // from A to B and C does not, as A is gone.
  return DomainsOf(previous.GetBody(slot)).Difference(DomainsOf(current.GetBody(slot))).IsEmpty();
}

// Returns null when no slot of the pair is worth telling, which keeps the system out of the
// result.
std::unique_ptr<ZavfynSystemClashStatus> ZavRiloShapeClashStatusImpl::CompareSystems(
    const ZavRiloShapeBodySystem& previous, const ZavRiloShapeBodySystem& current) const {
  auto found = std::make_unique<ZavfynSystemClashStatus>();
  // One clone of the current system is shared by the comparisons of its slots, so the input system
  // itself is not handed to them.
  const std::shared_ptr<ZavRiloShapeBodySystem> system = current.Clone();
  bool isWorthTelling = false;
  for (int slot = 1; slot <= 4; ++slot) {
    ZavBody *before = previous.GetBody(slot), *now = current.GetBody(slot);
    // A slot with no current body is skipped, but one with no previous body is still compared.
    if (!now || !current.IsClashStatusAllowed(slot)) continue;
    auto status = CompareBodies(before, now, system);
    if (status->ClashDetected()) {
      // What only changed its place among the systems needs no further ones.
      if (HaveSameDomains())
        for (const int option : {ZavClashSolver_CreateOneSystem, ZavClashSolver_CreateSeveralSystems})
          status->SetOptionAvailability(option, false);
    } else if (HasSplit(previous, current, slot)) {
      // There is no clash here, yet the status is kept so that the loose part can be offered this
      // option.
      status->SetOptionAvailability(ZavClashSolver_CreateOneSystem, true, 1);
    } else if (!status->HasOptionWithBodiesToCreate()) {
      // No clash, no split and no option that would create bodies: the status is dropped and the
      // next slot is looked at.
      continue;
    }
    isWorthTelling = true;
    found->Append(std::move(status));
  }
  return isWorthTelling ? std::move(found) : nullptr;
}

std::unique_ptr<ZavfynBodyClashStatus> ZavRiloShapeClashStatusImpl::CompareBodies(
    ZavBody* previous, ZavBody* current, std::shared_ptr<ZavRiloShapeBodySystem> system) const {
  const ZavTopData data(GetSoftwareConfiguration());
  // Kept in a local variable declared before the operator, which gets just a raw pointer to it;
  // the operator is then destroyed first.
  const auto journal = JournalBetween(previous, current);
  const auto compare =
      ZavCreateRiloShapeComputeClashOpe(GetFactory(), &data, previous, current, std::move(system), journal.get());
  // A failed comparison throws, so it cannot be taken for a pair of bodies without a clash.
  if (!compare || compare->Run() != 0) ZAV_THROW(InvalidInternalData);
  return compare->TakeClashStatus();
}

// What the journal tells of these two bodies; null without a journal.
std::unique_ptr<ZavHoxJournalList> ZavRiloShapeClashStatusImpl::JournalBetween(const ZavBody* previous,
                                                                               const ZavBody* current) const {
  if (!_Inputs.journal) return nullptr;
  // True if at least one object is a cell of the body. Objects that are not cells are passed over,
  // and a null body matches nothing.
  const auto anyIn = [](const ZavListPtrZavGeometry& objects, const ZavBody* body) {
    return body && std::any_of(objects.begin(), objects.end(), [&](const ZavGeometry* object) {
             const ZavCell* cell = ZavCast<ZavCell>(object);
             return cell && body->Contains(cell);
           });
  };
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  const ZavHoxJournalList& all = *_Inputs.journal;
  // An item is kept whole if its first objects touch the previous body or its last objects touch
  // the current one. One side is enough, so an item with no first objects is still found by what
  // it led to.
  for (const ZavHoxJournalItem* item = all.Next(nullptr); item; item = all.Next(item))
    if (anyIn(item->GetFirstObjs(), previous) || anyIn(item->GetLastObjs(), current))
      journal->Report(item->GetType(), item->GetFirstObjs(), item->GetLastObjs(), item->GetInfo());
  return journal;
}

// Looks at the domains of all systems together, not of one slot. If A moves from system 1 to
// system 2, both sides still hold A and the answer is true. The sizes must agree as well, because
// going from A to A and B leaves no difference in this direction.
bool ZavRiloShapeClashStatusImpl::HaveSameDomains() const {
  const ZavListPtrZavDomain before = DomainsOf(_Inputs.previous.Get()), now = DomainsOf(_Inputs.current.Get());
  return before.Size() == now.Size() && before.Difference(now).IsEmpty();
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void ZavRiloShapeClashStatusImpl::RequireDefinitionOfInputAndOutputObjects() {
  // The constructor takes a single body, so the bodies of both lists are added as inputs here,
  // ahead of the base class's own step.
  ZavListPtrZavBody bodies;
  ZavfynBodySystemUtil::GetBodyList(_Inputs.previous.Get(), bodies);
  ZavfynBodySystemUtil::GetBodyList(_Inputs.current.Get(), bodies);
  for (ZavBody* body : bodies) AddInputBody(body, 33);
  ZavfynAnalysisImpl::RequireDefinitionOfInputAndOutputObjects();
}

void ZavRiloShapeClashStatusImpl::WriteInput(ZavMathStream& stream) {
  // The base inputs come first in the record, followed by the two lists and the journal.
  ZavfynAnalysisImpl::WriteInput(stream);
  WriteSystemInputs(stream, _Inputs);
}

void ZavRiloShapeClashStatusImpl::Dump(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator::Dump(output);
  const std::string line = "# -----------------------------\n";
  output << line << "#     ClashStatus            \n" << line << "\n# Previous System List\n# --------------------\n";
  ZavfynBodySystemUtil::DumpList(_Inputs.previous.Get(), output);
  output << "\n# Current System List\n# --------------------\n";
  ZavfynBodySystemUtil::DumpList(_Inputs.current.Get(), output);
  output << "\n  _JournalBetweenSystems         = ";
  // Without a journal the dump ends here; the cast lets a void function return the output
  // expression.
  if (!_Inputs.journal) return void(output << " NULL\n");
  output << "\n";
  _Inputs.journal->Dump(output);
}

// --- Front ------------------------------------------------------------------------------------------------------

using Front = ZavRiloShapeClashStatusOpe;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeClashStatus;
}
// The caller shares ownership. A status taken before another run stays valid and keeps the old
// findings, since the run puts a new object in its place.
std::shared_ptr<ZavRiloShapeClashStatus> Front::GetClashStatus() const {
  return Implementation().result;
}

// Both direct creation and loading end here. The analysis needs one body to be constructed, taken
// from either list, and throws if they yield none.
static std::unique_ptr<Front> Create(ZavGeoFactory* factory, const ZavTopData& data, SystemInputs& inputs) {
  ZavBody* body = ZavfynBodySystemUtil::GetBodyForOperatorConstructor(inputs.previous.Get(), inputs.current.Get());
  if (!body) ZAV_THROW(InvalidInputData);
  return CreateAnalysis<Front, ZavRiloShapeClashStatusImpl>(factory, data, *body, inputs);
}

std::unique_ptr<Front> ZavCreateRiloShapeClashStatusOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                        const ZavListPtrZavRiloShapeBodySystem& previous,
                                                        const ZavListPtrZavRiloShapeBodySystem& current,
                                                        const ZavHoxJournalList* journal) {
  if (!factory || !data) return ZavHoxnull(), nullptr;
  SystemInputs inputs{OwnedBodySystems(previous), OwnedBodySystems(current), nullptr};
  // The journal is duplicated into one the inputs own, so the caller's pointer is not kept after
  // this call.
  if (journal) {
    inputs.journal = std::make_shared<ZavHoxJournalList>(data->GetSoftwareConfiguration());
    journal->Duplicate(inputs.journal.get());
  }
  return Create(factory, *data, inputs);
}

std::unique_ptr<Front> ZavLoadRiloShapeClashStatus(ZavMathStream& stream) {
  // Recorded inputs go through the same Create as those of a caller and must pass the same test
  // for a body. The scale is fixed at 1.
  return ZavLoadOperator<Front, SystemInputs>(
      stream, 1, [](auto& recorded, SystemInputs& inputs) { return Create(recorded.factory, recorded.data, inputs); });
}
ZAV_REPLAY_LOADER(RiloShapeClashStatus)
