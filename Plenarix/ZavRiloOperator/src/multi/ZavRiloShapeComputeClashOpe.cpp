/*
 * Finds out whether the domains that an edit changed now meet each other or the domains it left
 * alone, and marks the ways of solving this that can be offered. A run first sorts the domains of
 * the current body and gives each a temporary body, then compares these in pairs. Mere contact
 * that existed before the edit does not count. The findings go into a status object that callers
 * can look at or take over, and the temporary bodies are removed at the end of the run.
 */
#include "ZavRiloShapeComputeClashOpe.h"

#include <algorithm>
#include <vector>

#include "OperatorIdentifiers.h"
#include "RecordedClashStatus.h"
#include "SystemInputs.h"
#include "TraceNumbers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"
#include "ZavfynAnalysisImpl.h"
#include "ZavfynBodyClashUtil.h"
#include "ZavfynBodySystemUtil.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"
#include "ZavfynProjectPilot.h"

namespace {

// previous and journal may be null; current must not be, because the implementation dereferences
// it.
struct ClashInputs {
  static constexpr short Newest = 1;
  ZavBody *previous = nullptr, *current = nullptr;
  std::shared_ptr<ZavRiloShapeBodySystem> system;
  std::shared_ptr<ZavHoxJournalList> journal;

  void Exchange(ZavOperatorRecord& record) {
    record.Object(previous);
    record.Object(current);
    ZavMathStream& stream = record.GetStream();
    if (!record.IsReading()) {
      ZavfynBodySystemUtil::StreamSystem(system.get(), stream);
      // Writing ends here. The journal is always written, while the reading branch below expects
      // it only from version 1 on.
      return ZavfynBodyUtil::StreamJournal(stream, journal.get());
    }
    system = ZavfynBodySystemUtil::UnStreamSystem(stream, *record.GetFactory());
    if (record.Since(1)) journal = ZavfynBodyUtil::UnStreamJournal(stream, record.GetFactory(), nullptr);
  }
};

// What two bodies have in common.
enum class Meeting { None, Thin, Faces, Overlap, Unknown };

ZavListPtrZavDomain DomainsOf(const ZavBody* body) {
  ZavListPtrZavDomain domains;
  // A null body gives an empty list, which lets SortDomains work without a previous body.
  if (body) body->GetDomains(0, 3, domains);
  return domains;
}

bool HaveSameCells(const ZavDomain& a, const ZavDomain& b) {
  ZavListPtrZavCell cells, others;
  // The cells are compared as sets, so their order in the two domains does not matter.
  a.GetCells(cells), b.GetCells(others);
  return cells.IsSameSet(others);
}

}  // namespace

class ZavRiloShapeComputeClashImpl : public ZavfynAnalysisImpl {
 public:
  using Findings = RecordedClashStatus<ZavfynBodyClashStatus>;
  // given.current is dereferenced for the base class before anything else, so it has to be checked
  // by whoever creates this object, as the creation function below does.
  ZavRiloShapeComputeClashImpl(ZavGeoFactory* factory, const ZavTopData& data, ClashInputs& given)
      : ZavfynAnalysisImpl(factory, data, *given.current), inputs(given) {}

  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RiloShapeComputeClash; }
  int RunPersistentOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;
  void WriteFindings(ZavMathStream& stream) const override {
    // A shared_ptr built from an empty owner and a raw pointer deletes nothing. An ordinary one
    // would free the status a second time, after the unique_ptr that owns it.
    WriteSystemInputs(stream, Findings{{std::shared_ptr<void>(), status.get()}});  // it stays the operator's
  }
  bool HasFindingsOf(ZavMathStream& recorded, ZavHoxOutput& differences, int) const override {
    return Findings::IsSame(status.get(), recorded, *GetFactory(), differences);
  }

  ClashInputs inputs;
  // Null before the first run and again after TakeClashStatus, so readers have to test it.
  std::unique_ptr<ZavfynBodyClashStatus> status;

 private:
  const char* GetTitle() const override { return "|               Compute Clash               |"; }
  int GetTraceNumber() const override { return TraceNumbers::ComputeClash; }
  void SortDomains();
  ZavListPtrZavBody BodiesOf(const ZavListPtrZavDomain& domains);
  ZavListPtrZavBody FormerOf(const ZavDomain* modified) const;
  Meeting Compare(ZavBody* a, ZavBody* b) const;
  Meeting CompareWithBefore(ZavBody* a, const ZavListPtrZavBody& aBefore, ZavBody* b,
                            const ZavListPtrZavBody& bBefore) const;
  void OfferWaysOut();

  // One body for each domain. What the edit changed, with what that was before.
  struct Changed {
    ZavBody* body;
    ZavListPtrZavBody before;
  };
  std::vector<Changed> _Changed;
  // These bodies are temporary. After a run they are gone from the factory, and the lists are of
  // use again only once SortDomains has refilled them.
  ZavListPtrZavBody _Untouched, _Former;
  // Domains of the current body itself, not of the temporary bodies; the count by pattern needs
  // them together with that body.
  ZavListPtrZavDomain _Modified;
  ZavListPtrZavBody _Made;
};

int ZavRiloShapeComputeClashImpl::RunPersistentOperator() {
  // Each run starts with a new status, so options set by an earlier run do not linger.
  status =
      std::make_unique<ZavfynBodyClashStatus>(inputs.current, inputs.previous, inputs.system, inputs.journal.get());
  SortDomains();
  OfferWaysOut();
  // The bodies can go only now, because the comparisons in OfferWaysOut still use them.
  for (ZavBody* body : _Made) GetFactory()->Remove(body);
  _Made.RemoveAll();
  return 0;
}

ZavListPtrZavBody ZavRiloShapeComputeClashImpl::BodiesOf(const ZavListPtrZavDomain& domains) {
  ZavListPtrZavBody bodies;
  ZavfynBodyClashUtil::CreateBodyPerDomain(domains, bodies, GetPersistentContext());
  // Noting the new bodies here is what lets the run remove them later.
  _Made.Append(bodies);
  return bodies;
}

// Splits the current body into untouched and changed domains and finds what the changed ones were.
// If previous holds A, B and C and the edit turns C into D, then A and B are untouched, _Former
// gets a body for C, and _Changed gets one for D with C as its past. Without a previous body all
// domains count as modified and there is no past.
void ZavRiloShapeComputeClashImpl::SortDomains() {
  ZavListPtrZavDomain untouched;
  _Modified.RemoveAll(), _Changed.clear();
  if (inputs.previous)
    ZavfynBodyClashUtil::SortDomainsByCells(inputs.previous, inputs.current, inputs.journal.get(), untouched,
                                            _Modified);
  else
    _Modified = DomainsOf(inputs.current);
  _Untouched = BodiesOf(untouched);
  ZavListPtrZavDomain former;  // a domain that stayed has the same cells in another object
  for (ZavDomain* domain : DomainsOf(inputs.previous))
    if (std::none_of(untouched.begin(), untouched.end(),
                     [&](const ZavDomain* kept) { return HaveSameCells(*domain, *kept); }))
      former.Append(domain);
  _Former = BodiesOf(former);
  // FormerOf searches _Former, so that list must be complete before this loop. One domain goes in
  // at a time, which makes [1] its body.
  for (ZavDomain* domain : _Modified) _Changed.push_back({BodiesOf({domain})[1], FormerOf(domain)});
}

// What a domain was before the edit; any of those that are gone when the journal does not tell.
ZavListPtrZavBody ZavRiloShapeComputeClashImpl::FormerOf(const ZavDomain* modified) const {
  ZavListPtrZavCell cells;
  ZavListPtrZavGeometry origins;
  modified->GetCells(cells);
  // Without a journal origins stays empty, no former body is picked, and the fallback at the end
  // applies.
  if (inputs.journal)
    for (ZavCell* cell : cells) inputs.journal->FindFirsts(cell, origins);
  ZavListPtrZavBody former;
  for (ZavBody* body : _Former)
    if (std::any_of(origins.begin(), origins.end(), [&](ZavGeometry* origin) {
          // An origin can be a geometry that is no cell; the cast then gives null and it is passed
          // over.
          const ZavCell* cell = ZavCast<ZavCell>(origin);
          return cell && body->Contains(cell);
        }))
      former.Append(body);
  // If C and D are gone and the origins lie in C alone, the answer is C. If they lie in neither,
  // it is both.
  return former.IsEmpty() ? _Former : former;
}

// --- How bodies meet --------------------------------------------------------------------------------------------

Meeting ZavRiloShapeComputeClashImpl::Compare(ZavBody* a, ZavBody* b) const {
  ZavBody* common = nullptr;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  if (!ZavfynBodyClashUtil::ComputeClash(a, b, GetPersistentContext(), &common, &journal)) return Meeting::None;
  // A clash without a common body cannot be graded. Unknown is not forgiven by CompareWithBefore
  // and counts as a clash.
  if (!common) return Meeting::Unknown;
  const int dimension = common->GetHighestDimension();
  // Two boxes that share a side have a common body of dimension 2, which gives Faces. If they
  // share just an edge the dimension is 1, which gives Thin. This grade holds only when both
  // bodies are volumes; otherwise the next step replaces it.
  Meeting meeting = dimension == 3 ? Meeting::Overlap : dimension == 2 ? Meeting::Faces : Meeting::Thin;
  // Skins and wires that meet anywhere but along their own edges and corners cross each other.
  if (!a->IsVolumic() || !b->IsVolumic()) {
    ZavListPtrZavCell cells;
    // This reads both the common body and the journal of the same computation, so the common body
    // must not be removed earlier.
    ZavfynBodyClashUtil::GetInputCellsAtClash(common, &journal, cells);
    meeting = cells.IsEmpty() ? Meeting::Overlap : Meeting::Thin;
  }
  // The common body served only to answer the question and would otherwise stay in the factory.
  GetFactory()->Remove(common);
  return meeting;
}

// Domains that only touch, and touched before, are none of the edit's business.
Meeting ZavRiloShapeComputeClashImpl::CompareWithBefore(ZavBody* a, const ZavListPtrZavBody& aBefore, ZavBody* b,
                                                        const ZavListPtrZavBody& bBefore) const {
  const Meeting meeting = Compare(a, b);
  // Overlap and Unknown are reported whatever the past was. Only the two kinds of contact are
  // checked against it.
  if (meeting != Meeting::Thin && meeting != Meeting::Faces) return meeting;
  for (ZavBody* formerA : aBefore)
    for (ZavBody* formerB : bBefore)
      if (formerA != formerB && Compare(formerA, formerB) != Meeting::None) return Meeting::None;
  return meeting;
}

// --- Ways out ---------------------------------------------------------------------------------------------------

void ZavRiloShapeComputeClashImpl::OfferWaysOut() {
  const auto offer = [&](std::initializer_list<int> options) {
    for (const int option : options) status->SetOptionAvailability(option, true);
  };
  const auto offerSystems = [&](int option) {
    // One system needs a count of 1. For several systems the number comes from how the modified
    // domains group by pattern.
    const int count = option == ZavClashSolver_CreateOneSystem
                          ? 1
                          : ZavfynBodyClashUtil::CountDomainsByPattern(inputs.current, _Modified);
    status->SetOptionAvailability(option, true, count);
  };

  // Changed domains are compared with each other first, each pair once: for three of them 0-1, 0-2
  // and 1-2. The first meeting settles the matter, and the untouched domains are then not looked
  // at.
  for (std::size_t i = 0; i < _Changed.size(); ++i)
    for (std::size_t j = i + 1; j < _Changed.size(); ++j) {
      const Changed &a = _Changed[i], &b = _Changed[j];
      if (CompareWithBefore(a.body, a.before, b.body, b.before) == Meeting::None) continue;
      status->SetClashDetected(true);
      offerSystems(ZavClashSolver_CreateSeveralSystems);
      return offer({ZavClashSolver_Union});
    }

  // std::max relies on the order of the values in Meeting. Thin with one body and Overlap with
  // another gives Overlap, and Unknown outranks them all. Putting the enumerators in another order
  // would change what is offered.
  Meeting most = Meeting::None;
  // An untouched body is its own past, so its list of former bodies holds just itself.
  for (const Changed& changed : _Changed)
    for (ZavBody* untouched : _Untouched)
      most = std::max(most, CompareWithBefore(changed.body, changed.before, untouched, {untouched}));
  if (most == Meeting::None) {
    // Without a clash there is normally nothing to offer. With a level other than 0 and some
    // modified domain both system options are offered, still without reporting a clash.
    if (GetFYNProjectLevel(57) == 0 || _Modified.IsEmpty()) return;
    offerSystems(ZavClashSolver_CreateSeveralSystems);
    return offerSystems(ZavClashSolver_CreateOneSystem);
  }

  status->SetClashDetected(true);
  offerSystems(ZavClashSolver_CreateOneSystem);
  const bool isVolumic = ZavfynBodyUtil::IsVolumic(inputs.current);
  // The two contact cases for volumes are tested first, so a volume reaches the third branch only
  // with Overlap or Unknown. Surfaces take that branch however they meet. Everything else gets no
  // difference.
  if (isVolumic && most == Meeting::Faces)
    offer({ZavClashSolver_Union});
  else if (isVolumic && most == Meeting::Thin)
    offer({ZavClashSolver_Difference});  // a union would hang together at an edge or a point only
  else if (isVolumic || ZavfynBodyUtil::IsSurfacic(inputs.current))
    offer({ZavClashSolver_Union, ZavClashSolver_Difference, ZavClashSolver_Intersection});
  else
    offer({ZavClashSolver_Union, ZavClashSolver_Intersection});
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void ZavRiloShapeComputeClashImpl::RequireDefinitionOfInputAndOutputObjects() {
  // The base class was constructed with current alone, so previous is declared here.
  AddInputBody(inputs.previous, 33);
  ZavfynAnalysisImpl::RequireDefinitionOfInputAndOutputObjects();
}

void ZavRiloShapeComputeClashImpl::WriteInput(ZavMathStream& stream) {
  ZavfynAnalysisImpl::WriteInput(stream);
  WriteSystemInputs(stream, inputs);
}

void ZavRiloShapeComputeClashImpl::Dump(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator::Dump(output);
  const std::string line = "# -----------------------------\n";
  // A missing previous body is printed as tag0.
  const auto tagOf = [](const ZavBody* body) { return body ? body->GetTag() : 0; };
  output << line << "#     ComputeClash            \n"
         << line << "\n  _PreviousBody = tag" << tagOf(inputs.previous) << "\n  _CurrentBody  = tag"
         << tagOf(inputs.current) << "\n\n  _JournalBetweenBodies         = ";
  if (!inputs.journal) return void(output << " NULL\n");
  output << "\n";
  inputs.journal->Dump(output);
}

void ZavRiloShapeComputeClashImpl::DumpOutput(ZavHoxOutput& output) {
  if (status) status->Dump(output);
}

// --- Front ------------------------------------------------------------------------------------------------------

using Front = ZavRiloShapeComputeClashOpe;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeComputeClash;
}
const ZavfynBodyClashStatus* Front::GetClashStatus() const {
  // The status still belongs to the operator; the pointer is no longer valid once another run
  // replaces it.
  return Implementation().status.get();
}
std::unique_ptr<ZavfynBodyClashStatus> Front::TakeClashStatus() {
  // Ownership passes to the caller. After this GetClashStatus returns null and DumpOutput prints
  // nothing until the next run.
  return std::move(Implementation().status);
}

std::unique_ptr<Front> ZavCreateRiloShapeComputeClashOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                         ZavBody* previous, ZavBody* current,
                                                         std::shared_ptr<ZavRiloShapeBodySystem> system,
                                                         const ZavHoxJournalList* journal) {
  // previous, system and journal may be null, but not these three. The comma calls ZavHoxnull
  // first and then returns null.
  if (!factory || !data || !current) return ZavHoxnull(), nullptr;
  ClashInputs inputs{previous, current, std::move(system), nullptr};
  if (journal) {
    inputs.journal = std::make_shared<ZavHoxJournalList>(data->GetSoftwareConfiguration());
    // The operator keeps its own duplicate, so it does not depend on how long the caller's journal
    // lives.
    journal->Duplicate(inputs.journal.get());
  }
  return CreateAnalysis<Front, ZavRiloShapeComputeClashImpl>(factory, *data, inputs);
}

std::unique_ptr<Front> ZavLoadRiloShapeComputeClash(ZavMathStream& stream) {
  return ZavLoadOperator<Front, ClashInputs>(stream, 1, [](auto& recorded, ClashInputs& inputs) {
    // Replay goes through the ordinary creation function, so the same null checks apply and the
    // journal read from the stream is duplicated as well.
    return ZavCreateRiloShapeComputeClashOpe(recorded.factory, &recorded.data, inputs.previous, inputs.current,
                                             inputs.system, inputs.journal.get());
  });
}
ZAV_REPLAY_LOADER(RiloShapeComputeClash)
