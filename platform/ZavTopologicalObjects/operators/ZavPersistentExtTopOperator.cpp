/*
 * Frames the work that derived classes do in RunPersistentOperator: it clears what the last run
 * left, catches errors and stops, and then settles result, journal, messages and leftover bodies.
 * An operator that owns its infrastructure also checks its inputs, watches for interruption, words
 * errors for the caller and removes bodies. A son leaves all this to the edit around it. The
 * result is a persistent body with a journal, and the infrastructure turns it into a plain body
 * when asked.
 */
#include "ZavPersistentExtTopOperator.h"

#include <optional>

#include "EditEffort.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavGivenValues.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavTopOpInError.h"
#include "ZavfynContext.h"

ZavPersistentExtTopOperator::ZavPersistentExtTopOperator(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                                         ZavSoftwareConfiguration* configuration,
                                                         std::unique_ptr<ZavPersistentCellInfra> ownInfra)
    : ZavExtTopOperator(factory, configuration), _OwnInfra(std::move(ownInfra)), _IsSonRun(false) {
  if (!_OwnInfra) _OwnInfra = std::make_unique<ZavPersistentCellInfra>(factory, configuration);
  // Methods work through this pointer whether the infrastructure is owned or not; only _OwnInfra
  // tells the two cases apart.
  _Infra = _OwnInfra.get();
  _NumOperatorId = _Infra->GetNewNumOperatorId();
  // Goes through _Infra, which must be set by now. A body that is given twice becomes one input.
  for (ZavBody* body : bodies) AppendInputBody(body);
}

ZavPersistentExtTopOperator::ZavPersistentExtTopOperator(ZavGeoFactory* factory,
                                                         const ZavListPtrZavPersistentBody& bodies,
                                                         ZavSoftwareConfiguration* configuration,
                                                         ZavPersistentCellInfra* infra)
    : ZavExtTopOperator(factory, configuration), _Infra(infra), _IsSonRun(true) {
  if (!_Infra) ZAV_THROW(InvalidInternalData);
  _NumOperatorId = _Infra->GetNewNumOperatorId();
  for (ZavPersistentBody* body : bodies) AppendInputPersistentBody(body);
}

ZavPersistentExtTopOperator::~ZavPersistentExtTopOperator() {
  // The context can hold a best result among the bodies that are removed next, so it goes first.
  _Context.reset();
  if (OwnsInfra()) _Infra->RemoveIntermediateBodies({}, _HandedOut);
}

namespace {

// Callers see only the bodies that they gave. Whatever a message names on one that was made on the way is told as what
// it came from, or grew out of; else as the sides around it.
class CellsOfInputs {
 public:
  // Lists the factory's bodies once, so an object of this class serves only while no bodies are
  // added or removed.
  explicit CellsOfInputs(ZavPersistentCellInfra& infra) : _Infra(infra) { infra.GetFactory()->GetBodies(_Bodies); }

  ZavListPtrZavCell From(const ZavListPtrZavCell& cells) const {
    ZavListPtrZavCell origins;
    for (ZavCell* cell : cells) {
      ZavPersistentBody* const holder = FindHolder(*cell);
      if (holder)
        AppendOrigins(*cell, *holder, origins);
      else
        origins.AppendIfAbsent(cell);  // of a body that this edit has not made
    }
    return origins;
  }

 private:
  bool IsOfInput(const ZavCell& cell) const {
    const auto& inputs = _Infra.GetInputPersistentBodies();
    return std::any_of(inputs.begin(), inputs.end(), [&](const auto* input) { return input->Contains(&cell); });
  }

  // Null for a cell of an input, which From then keeps as it is. The search starts at the last
  // body, and one that has the cell but is unknown to the infrastructure does not end it.
  ZavPersistentBody* FindHolder(const ZavCell& cell) const {
    if (IsOfInput(cell)) return nullptr;
    for (int i = _Bodies.Size(); i > 0; --i)
      if (_Bodies[i]->Contains(&cell))
        if (ZavPersistentBody* holder = _Infra.GetPersistentBodyFromBody(_Bodies[i])) return holder;
    return nullptr;
  }

  // Tries three ways, each only if those before found nothing: images of the cell in the inputs,
  // then the input cells of its persistent parents, then the cells that it bounds. The last is for
  // dimensions 0 and 1 only, which ends the recursion: an edge can lead to its faces, but a face
  // leads no further. A cell may thus add nothing.
  void AppendOrigins(ZavCell& cell, ZavPersistentBody& holder, ZavListPtrZavCell& origins) const {
    ZavListPtrZavCell found, around;
    for (ZavPersistentBody* input : _Infra.GetInputPersistentBodies())
      _Infra.GetCellImages(&cell, &holder, input, found);
    if (found.IsEmpty()) {
      ZavListPtrZavPersistentCell itself, parents;
      std::vector<int> infos;
      _Infra.GetListOfPersistentCellsInContainer({&cell}, &holder, itself);
      for (const ZavPersistentCell* each : itself)
        _Infra.GetParentPersistentCellsInContainers(each, _Infra.GetInputPersistentBodies(), parents, infos);
      for (ZavPersistentBody* input : _Infra.GetInputPersistentBodies())
        _Infra.GetListOfPersistentCellsRepresentation(parents, input, found);
    }
    if (found.IsEmpty() && cell.GetDimension() < 2) holder.GetBody()->GetBoundedCells(&cell, around);
    for (ZavCell* side : around)
      if (IsOfInput(*side))
        found.AppendIfAbsent(side);
      else
        AppendOrigins(*side, holder, found);
    origins.AppendIfAbsent(found);
  }

  ZavPersistentCellInfra& _Infra;
  ZavListPtrZavBody _Bodies;
};

void NameCellsOfInputs(ZavPersistentCellInfra& infra) {
  if (!infra.GetLastError() && !infra.GetLastWarning()) return;
  const CellsOfInputs given(infra);
  const auto about = [](const ZavError& message, const ZavListPtrZavCell& cells) {
    std::unique_ptr<ZavError> copy = message.Clone();
    // Only this kind of message holds cells itself. For others they stand just beside the message
    // in the infrastructure.
    if (auto* known = dynamic_cast<ZavTopOpInError*>(copy.get())) known->SetCells(cells);
    return copy;
  };
  if (const ZavError* error = infra.GetLastError()) {
    const ZavListPtrZavCell cells = given.From(infra.GetLastErrorCells());
    // The clone is made before the call, while the message that it is copied from is still the
    // current one.
    infra.SetLastError(about(*error, cells), cells);
  }
  if (const ZavError* warning = infra.GetLastWarning()) {
    const ZavListPtrZavCell cells = given.From(infra.GetLastWarningCells());
    infra.SetLastWarning(about(*warning, cells), cells);
  }
}

}  // namespace

// Gives 0 for a result, else the status of the run or, before that, the answer of the interrupt
// check. Errors other than a stop or a passed deadline are thrown on after tidying up.
int ZavPersistentExtTopOperator::RunOperator() {
  ++_NumberOfRun;
  if (_NumberOfRun > 1) {
    // The result must go before the bodies do: GetPersistentBodiesNecessaryForNextRun would name
    // the old one as needed. What the caller was handed is still spared through _HandedOut.
    CleanResultForMultiRun();
    DropIntermediateBodies();
    ModifyValueForIncrementalMultiRun();
  }
  // A stop of the previous run would otherwise still count as one of this run.
  if (_Context) _Context->SetInterruptionRequested(false);
  ZavHoxJournalList* const journal = GetTopData().GetJournal();
  // Marks where the reports of this run begin, so that only they are replaced at the end.
  const std::int64_t start = journal ? journal->GetLastNumber() : 0;
  // The steps of a run may take long. While the kernel searches, the caller sees that it goes on, and can stop it.
  std::optional<EditEffort::Watch> watch;
  if (OwnsInfra() && _Context)
    watch.emplace([this] {
      // Moves on by a hundredth of what is left, from 0 to 1 for example, so the watch alone never
      // gets to 100.
      _Context->SetProgress(_Context->GetProgress() + (100 - _Context->GetProgress()) / 100);
      return _Context->IsInterrupted(false, -1);
    });
  const EditEffort::Deadline deadline;
  int status = 0;
  try {
    // Inside the try block, so that a refused input is recorded and worded like any other error.
    if (OwnsInfra()) CheckGivenValues();
    JustBeforeRunPersistentOperator();
    status = RunPersistentOperator();
  } catch (const ZavError& error) {
    if (!error.IsInterruption() && !deadline.HasPassed()) {
      if (OwnsInfra()) {
        // An error that was set deeper down stays, as it was there first.
        if (!_Infra->GetLastError()) _Infra->SetLastError(error.Clone());
        // Looks cells up in bodies made on the way, so it has to come before these are dropped.
        NameCellsOfInputs(*_Infra);
      }
      CleanResultForMultiRun();
      DropIntermediateBodies();
      throw;
    }
    status = TakeOverBestResult();
  }
  if (deadline.HasPassed()) {  // a faster machine might have found more
    // Drops even a best result that was taken over just now, or one that was finished too late.
    CleanResultForMultiRun();
    status = 1;
  }
  const int interrupted = JustAfterRunSpecialInterruptCheck();
  // The status is not asked, so this hook also follows a run that failed, and overrides cannot
  // count on a result.
  if (interrupted == 0) JustAfterRunPersistentOperator();
  if (OwnsInfra()) NameCellsOfInputs(*_Infra);
  CleanMemoryAfterRunPersistentOperator();
  // The journal that callers read is the one of the top data. What was reported there on the way is told as a whole.
  if (_LastJournal && journal && journal != _LastJournal.get()) {
    // Earlier reports stay, since they tell of work before this run.
    journal->RemoveReports({start, journal->GetLastNumber()});
    _LastJournal->Duplicate(journal);
  }
  // A failed run drops its bodies at once. After a good one they stay until the next run or the
  // destructor.
  if (interrupted || status) DropIntermediateBodies();
  if ((interrupted || status) && OwnsInfra() && GetInterruptionRequested())
    _Infra->SetLastError(ZavfynCreateInterruptError(__FILE__, __LINE__));
  if (deadline.HasPassed() && OwnsInfra()) {
    ZavTopOpInError error("TopOpIntBadTopology");
    // Set after the interruption error, so a run that was stopped and late as well ends with this
    // one.
    error.AddReason(ZavRefusal::TakesTooLong);
    _Infra->SetLastError(error.Clone());
  }
  // The list grows from run to run, so results of earlier runs outlive later ones too.
  if (OwnsInfra()) GetBodiesToHandOut(_HandedOut);
  return interrupted ? interrupted : status;
}

// Inside a larger edit the infrastructure keeps the configuration of that.
void ZavPersistentExtTopOperator::SetSoftwareConfiguration(ZavSoftwareConfiguration* configuration) {
  ZavExtTopOperator::SetSoftwareConfiguration(configuration);
  if (_OwnInfra) _OwnInfra->SetSoftwareConfiguration(configuration);
}

// What a run that was stopped leaves; nothing when it had got nowhere.
int ZavPersistentExtTopOperator::TakeOverBestResult() {
  if (!_Context) return 1;
  // Sets the request even if the stop came as an exception, so that RunOperator reports an
  // interruption when there is no best result.
  _Context->SetInterruptionRequested(true);
  ZavPersistentBody* best = _Context->IsBestResultRequired() ? _Context->GetBestResultPersistentBody() : nullptr;
  // Without a best result this clears body and journal, so nothing half done is left. The journal
  // is copied because the context still refers to it.
  SetPersistentBodyResultAndLastJournalResult(best, best ? _Context->GetJournalForBestResult() : nullptr, true);
  return best ? 0 : 1;
}

void ZavPersistentExtTopOperator::DropIntermediateBodies() {
  if (!OwnsInfra()) return;  // the edit that this run is a part of decides
  ZavListPtrZavPersistentBody needed;
  GetPersistentBodiesNecessaryForNextRun(needed);
  _Infra->RemoveIntermediateBodies(needed, _HandedOut);
}

void ZavPersistentExtTopOperator::GetBodiesToHandOut(ZavListPtrZavBody& bodies) {
  if (ZavBody* result = GetResult()) bodies.AppendIfAbsent(result);
}

void ZavPersistentExtTopOperator::CleanResultForMultiRun() {
  // GetResult looks at the plain result first; one left here would hide that of the next run.
  SetResult(nullptr);
  _ResultBody = nullptr;
  _LastJournal.reset();
}

ZavBody* ZavPersistentExtTopOperator::GetInputBody(int i) const {
  return _Infra->GetBodyFromPersistentBody(GetInputPersistentBody(i));
}

ZavBody* ZavPersistentExtTopOperator::GetInputBodyWithCheck() const {
  ZavBody* body = GetInputBody();
  if (!body) ZAV_THROW(InvalidInputData);
  return body;
}

void ZavPersistentExtTopOperator::GetRefInputBodies(ZavListPtrZavBody& bodies) const {
  // Inputs without a body are skipped, so positions here can differ from those in _Inputs.
  for (ZavPersistentBody* input : _Inputs)
    if (ZavBody* body = _Infra->GetBodyFromPersistentBody(input)) bodies.Append(body);
}

// Takes every input as replaced and leaves the second list untouched; an operator that only reads
// some of them has to override this.
void ZavPersistentExtTopOperator::GetInputBodies(ZavListPtrZavBody& replaced, ZavListPtrZavBody&) const {
  GetRefInputBodies(replaced);
}

ZavPersistentBody* ZavPersistentExtTopOperator::GetInputPersistentBody(int i) const {
  return i >= 1 && i <= _Inputs.Size() ? _Inputs[i] : nullptr;
}

ZavPersistentBody* ZavPersistentExtTopOperator::AppendInputBody(ZavBody* body, int) {
  ZavPersistentBody* input = _Infra->AppendInputBody(body);
  if (!input || _Inputs.Contains(input)) return nullptr;
  _Inputs.Append(input);
  return input;
}

void ZavPersistentExtTopOperator::AppendInputPersistentBody(ZavPersistentBody* body) {
  if (body) _Inputs.AppendIfAbsent(body);
}

// Moves the body, or inserts it when it is no input yet. From A, B, C, position 1 with C gives C,
// A, B; position 2 with A gives B, A, C. A position outside the list puts it last.
void ZavPersistentExtTopOperator::ReplaceInputPersistentBodyOrder(int position, ZavPersistentBody* body) {
  ZavListPtrZavPersistentBody reordered;
  for (ZavPersistentBody* input : _Inputs) {
    if (reordered.Size() + 1 == position) reordered.Append(body);
    if (input != body) reordered.Append(input);
  }
  reordered.AppendIfAbsent(body);
  _Inputs = reordered;
}

void ZavPersistentExtTopOperator::ReplaceInputPersistentBody(int position, ZavPersistentBody* body) {
  ZavListPtrZavPersistentBody replaced;
  // A body that is an input already is not listed twice, so the list can shrink: A, B, C with C at
  // position 1 becomes C, B.
  for (int i = 1; i <= _Inputs.Size(); ++i) replaced.AppendIfAbsent(i == position ? body : _Inputs[i]);
  _Inputs = replaced;
}

ZavLiveBody* ZavPersistentExtTopOperator::GetLiveBodyHox(const ZavBody* body) const {
  const ZavBody* asked = body ? body : GetInputBody();
  return asked ? asked->GetLiveBody() : nullptr;
}

ZavBody* ZavPersistentExtTopOperator::GetResult() {
  if (ZavBody* plain = ZavExtTopOperator::GetResult()) return plain;
  return _Infra->GetBodyFromPersistentBody(_ResultBody);
}

void ZavPersistentExtTopOperator::SetJournalForLastResult(ZavHoxJournalList* journal, bool copy) {
  // Taking over the journal that is already held would delete it in the move below and keep a
  // pointer to freed memory.
  if (journal && journal == _LastJournal.get()) return;
  std::unique_ptr<ZavHoxJournalList> kept;
  if (journal && copy) {
    kept = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
    journal->Duplicate(kept.get());
  } else {
    kept.reset(journal);
  }
  _LastJournal = std::move(kept);
}

void ZavPersistentExtTopOperator::InsertJournalForLastResult(ZavHoxJournalList* journal, bool copy) {
  // Null changes nothing here, whereas SetJournalForLastResult would drop the journal.
  if (!journal) return;
  if (!_LastJournal) return SetJournalForLastResult(journal, copy);
  if (copy)
    journal->Duplicate(_LastJournal.get());
  else
    _LastJournal->InsertJournal(journal);
}

bool ZavPersistentExtTopOperator::SetPersistentBodyResultAndLastJournalResult(ZavPersistentBody* body,
                                                                              ZavHoxJournalList* journal, bool copy) {
  SetPersistentResultBody(body);
  SetJournalForLastResult(journal, copy);
  return true;
}

void ZavPersistentExtTopOperator::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  for (ZavPersistentBody* input : _Inputs) bodies.AppendIfAbsent(input);
  if (_ResultBody) bodies.AppendIfAbsent(_ResultBody);
}

bool ZavPersistentExtTopOperator::IsBodyToBeKeptForNextRuns(const ZavPersistentBody* body) const {
  ZavListPtrZavPersistentBody kept;
  // Asks the virtual list, so an override of that one is enough to change this answer too.
  GetPersistentBodiesNecessaryForNextRun(kept);
  return kept.Contains(body);
}

bool ZavPersistentExtTopOperator::GetInterruptionRequested(bool) const {
  // Without a context there is nobody to ask for a stop, so the answer is false.
  return _Context && _Context->GetInterruptionRequested();
}

void ZavPersistentExtTopOperator::ReplacePersistentContext(std::unique_ptr<ZavfynPersistentContext> context) {
  _Context = std::move(context);
  // The new context must learn whom it serves; null just removes the old one.
  if (_Context) _Context->SetOperator(this);
}

void ZavPersistentExtTopOperator::TransfertInterruptionToOtherContext(ZavfynPersistentContext* other) const {
  // Only passes a request on. Without one here, the other context keeps whatever it has.
  if (other && GetInterruptionRequested()) other->SetInterruptionRequested(true);
}

void ZavPersistentExtTopOperator::RefuseForeignCells(const ZavListPtrZavCell& cells) const {
  ZavRefuseInput("a selected cell belongs to none of the edited bodies", cells);
}
