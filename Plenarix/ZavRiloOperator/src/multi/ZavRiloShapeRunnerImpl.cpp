/*
 * Runs operators one after another and brings their results into body systems. Each operator is
 * repeated on images if earlier ones have changed its input, and each result becomes an edit that
 * ties the newest body to those it was first made from. Later operators find their images through
 * these edits, so the edits have to be collected before the next operator starts. When all have
 * succeeded, a dispatch operator brings the edits into the systems, and bodies that are gone are
 * taken out. The intermediate state is dropped at the end, also after a ZavError.
 */
#include "ZavRiloShapeRunnerImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "RepeatedOnImages.h"
#include "SystemInputs.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeDispatchBodyOpe.h"
#include "ZavRiloShapeVariationalTransformCellOpe.h"
#include "ZavSessionReplay.h"
#include "ZavfynDispatchBodyInputData.h"
#include "ZavfynJournalUtil.h"
#include "ZavfynLiveContext.h"

using Impl = ZavRiloShapeRunnerImpl;

// The systems are kept twice: _Systems is what the run works on, _InputSystems what a later run
// starts from and what gets recorded.
Impl::ZavRiloShapeRunnerImpl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration,
                             const Operators& operators, const Systems& systems, bool absorption, bool preview)
    : ZavRiloShapeExtVectorialOperator(factory, ZavListPtrZavBody(), configuration),
      _Operators(operators),
      _Systems(systems),
      _InputSystems(systems),
      _Absorption(absorption) {
  SetPreviewMode(preview);
}

Impl::~ZavRiloShapeRunnerImpl() = default;

// The runner keeps these replays alive; _Operators itself holds plain pointers.
void Impl::Own(std::vector<std::unique_ptr<ZavHoxReplay>> operators, const OwnedBodySystems& systems) {
  _Owned = std::move(operators);
  _OwnedSystems = systems;
}

// --- The run ----------------------------------------------------------------------------------------------------

int Impl::RunPersistentOperator() {
  // Comes first, so that wrong input throws before earlier results are cleaned away.
  CheckInputData();
  CleanVectorialResults();
  _Edits.clear(), _Repeated.clear(), _Gone.RemoveAll();
  // Only a repeated run has changes of an earlier one to undo.
  if (GetNumberOfRun() > 1) _InputSystems.RestoreTo(_Systems);  // from which the operators start again
  int status = 1;
  try {
    status = RunTheOperators();
    // Each step needs the success of the one before. The runner changes the systems in
    // RunDispatchBody only, so it leaves them alone after a failed operator.
    if (status == 0 && _VariationalMode) status = RunTheVariationalOperator();
    if (status == 0) RunDispatchBody();
  } catch (const ZavError&) {
    // The call behind the try block isn't reached when the error is thrown on, so the state is
    // dropped here too.
    ForgetIntermediateResults();
    throw;
  }
  ForgetIntermediateResults();
  return status;
}

void Impl::CheckInputData() const {
  if (_Systems.IsEmpty() && _Session.IsEmpty()) ZAV_THROW(InvalidInputData);
  // An empty list is allowed in variational mode, where the variational operator can run alone.
  if (_Operators.IsEmpty() && !_VariationalMode) ZAV_THROW(InvalidInputData);
  if (_Operators.Contains(nullptr)) ZAV_THROW(InvalidInternalData);
}

int Impl::RunTheOperators() {
  // The first status other than 0 ends the loop. The index goes along because it also picks the
  // system at the operator's place.
  for (int i = 1; i <= _Operators.Size(); ++i)
    if (const int status = RunOneOperator(*_Operators[i], i)) return status;
  return 0;
}

// What the last body is constrained to follows; the cells that were moved stay where they are.
int Impl::RunTheVariationalOperator() {
  // At most one operator may go before, as the last edit is taken for its result.
  if (_Operators.Size() > 1) ZAV_THROW(InvalidInternalData);
  ZavBody* body = _Edits.empty() ? ZavfynBodySystemUtil::GetBodyForOperatorConstructor(_Session, _Systems)
                                 : _Edits.back().newest->GetBody();
  ZavListPtrZavCell made, moved;
  if (!_Edits.empty()) ZavfynJournalUtil::ResultCellListFromCreationOrModification(_Edits.back().journal.get(), made);
  // The journal may also name cells that aren't in the newest body; those can't be held in place.
  for (ZavCell* cell : made)
    if (body->Contains(cell)) moved.Append(cell);
  // May be local: CollectResult takes over what the edit needs from the operator's journal before
  // this method returns.
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto follow = ZavCreateRiloShapeVariationalTransformCellOpe(GetFactory(), &data, body, moved, false);
  if (!follow) ZAV_THROW(InvalidInternalData);
  const Systems& known = _Session.IsEmpty() ? _Systems : _Session;
  follow->SetAllBodySystemsInSession(known);
  // Counts as the place behind the operators: 2 after one operator, 1 when it runs alone.
  return RunOneOperator(*follow, _Operators.Size() + 1);
}

// The bodies that the caller gave it.
static ZavListPtrZavBody InputsOf(const ZavRiloShapeOperator& op) {
  // Edited bodies come first, then those that are only read.
  ZavListPtrZavBody inputs, onlyRead;
  op.GetInputBodies(inputs, onlyRead);
  inputs.AppendIfAbsent(onlyRead);
  return inputs;
}

// The operator once more on what earlier ones made of anything that it works on: bodies, blades, targets, cells. Null
// when none of that has changed.
std::unique_ptr<ZavHoxReplay> Impl::RepeatOnImages(ZavRiloShapeOperator& given) const {
  const auto imagesOf = [&](ZavGeometry& object) {
    ZavListPtrZavGeometry images;
    FindImages(object, images);
    return images;
  };
  // Asked before the check for edits, so an operator of this kind can be repeated even as the
  // first of the run.
  if (auto* live = dynamic_cast<RepeatedOnImages*>(given.GetLiveImplementation()))
    if (auto again = live->RepeatOn(imagesOf))
      return std::make_unique<ZavHoxReplay>(SharedPtr<ZavExtHoxReplay>(), std::move(again));
  // Without edits nothing has changed, and null lets the caller run the given operator itself.
  if (_Edits.empty()) return nullptr;
  bool isAnyChanged = false;
  const auto session = SharedPtr<ZavSessionReplay>::Take(new ZavSessionReplay(
      *GetFactory(), GetSoftwareConfiguration(), [&](ZavGeometry& object, ZavListPtrZavGeometry& images) {
        // Notes whether any object asked for has become something else. If A was made into B, the
        // images of A are B and the flag is set; an untouched body has only itself.
        FindImages(object, images);
        isAnyChanged |= images != ZavListPtrZavGeometry{&object};
      }));
  std::unique_ptr<ZavHoxReplay> repeated = session->Repeat(given);
  // A repetition without changed input is thrown away, and the given operator runs instead.
  if (repeated) return isAnyChanged ? std::move(repeated) : nullptr;
  const ZavListPtrZavBody inputs = InputsOf(given);  // of a program's own operator, which has no record
  // An operator that can't be repeated may run as it is only while none of its bodies has been
  // changed by an earlier one.
  if (std::any_of(inputs.begin(), inputs.end(), [&](const ZavBody* body) { return IsChanged(body); }))
    ZAV_THROW(InvalidInputData);
  return nullptr;
}

// As the record of an operator names them: what became of them is found when it runs.
void Impl::TellSession(ZavRiloShapeOperator& op) const {
  // Uses the session as it was given, not as it is now; Prepare later sets the present bodies on
  // the operator that really runs.
  if (_Session.IsEmpty()) return;
  if (_Session.Contains(nullptr)) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavBody bodies;
  ZavfynBodySystemUtil::GetBodyList(_InputSession.Get(), bodies);
  op.SetBodiesInSession(bodies);
}

int Impl::RunOneOperator(ZavRiloShapeOperator& given, int index) {
  // Has to come before the repetition, which is made from the operator's record.
  TellSession(given);
  ZavRiloShapeOperator* op = &given;
  if (std::unique_ptr<ZavHoxReplay> repeated = RepeatOnImages(given)) {
    op = GetIPJexRunnerOperator(repeated->GetReplayDefinition());
    if (!op) ZAV_THROW(InvalidInputData);
    // The repeated operator is a new object, so the run options of the given one are carried over.
    if (const auto* implementation = given.GetLiveImplementation()) op->SetRunOptions(implementation->GetRunOptions());
    // Kept until the end of the run, since op points into it and later operators work on its
    // results.
    _Repeated.push_back(std::move(repeated));
  }
  Prepare(*op);
  const int status = RunStoppable(*op);
  // Taken over before the status is looked at, so it is known after a failure as well;
  // RunDispatchBody reads it too.
  SetInterruptLevel(static_cast<ZavRiloShapeInterruptLevel>(op->GetInterruptLevel()));
  if (status != 0) {
    // Cloned, because the operator may be gone before the caller asks for the error. Whatever the
    // status was, the runner answers 1.
    if (const ZavError* reason = op->GetLastError())
      GetPersistentCellInfra()->SetLastError(reason->Clone(), op->GetLastErrorCells());
    return 1;
  }
  if (const ZavError* warning = op->GetLastWarning())
    GetPersistentCellInfra()->SetLastWarning(warning->Clone(), op->GetLastWarningCells());
  CollectResults(*op, index);
  return 0;
}

void Impl::Prepare(ZavRiloShapeOperator& op) const {
  // Passes on only what the runner itself has; otherwise the operator keeps its own settings.
  if (GetWumBaseServices()) op.SetWumBaseServices(GetWumBaseServices());
  if (GetDRepBehavior()) op.SetDRepBehavior(GetDRepBehavior());
  if (!_Session.IsEmpty()) op.SetBodiesInSession(GetBodiesInSessionNow());
}

// Whoever may stop the runner may stop its operators, as long as it runs.
int Impl::RunStoppable(ZavRiloShapeOperator& op) const {
  const auto* implementation = op.GetLiveImplementation();
  const auto& stop = GetPersistentContext()->GetInterruptCallback();
  // With no callback to lend, or no implementation to take it, the operator just runs.
  if (!implementation || !stop) return op.Run();
  // A copy, as the next line overwrites the callback; it is put back after the run because the
  // operator belongs to somebody else.
  const auto own = implementation->GetPersistentContext()->GetInterruptCallback();
  implementation->GetPersistentContext()->SetInterruptCallback(stop);
  const int status = op.Run();
  implementation->GetPersistentContext()->SetInterruptCallback(own);
  return status;
}

ZavListPtrZavBody Impl::GetBodiesInSessionNow() const {
  if (_Session.Contains(nullptr)) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavBody bodies, now;
  ZavfynBodySystemUtil::GetBodyList(_Session, bodies);
  for (ZavBody* body : bodies) {
    ZavListPtrZavGeometry images;
    // An unchanged body is its own image. Two bodies joined into one both lead to that one, which
    // is listed once.
    FindImages(*body, images);
    for (ZavGeometry* image : images) now.AppendIfAbsent(ZavCast<ZavBody>(image));
  }
  return now;
}

// --- What earlier operators made of the input -------------------------------------------------------------------

bool Impl::IsChanged(const ZavBody* body) const {
  // Looks only at copied bodies: one that an operator merely read stands in notCopied and counts
  // as unchanged.
  return std::any_of(_Edits.begin(), _Edits.end(), [&](const Edit& edit) {
    return std::any_of(edit.copied.begin(), edit.copied.end(),
                       [&](const ZavPersistentBody* each) { return each->GetBody() == body; });
  });
}

// The body of a system, for a copy that knows its features and shares all cells.
ZavBody* Impl::GetBodyOfSystems(ZavBody* body) const {
  ZavListPtrZavBody known;
  ZavListPtrZavFace faces;
  // The bodies of _Systems are listed before those of the session, so they are preferred if both
  // have the same faces.
  ZavfynBodySystemUtil::GetBodyList(_Systems, known);
  ZavfynBodySystemUtil::GetBodyList(_Session, known);
  body->GetAllFaces(faces);
  const auto isSame = [&](const ZavBody* each) {
    ZavListPtrZavFace own;
    // Asking for the first face spares the full list for most bodies. A body without faces never
    // matches here.
    if (!faces.IsEmpty() && each->Contains(faces[1])) each->GetAllFaces(own);
    return !own.IsEmpty() && own == faces;
  };
  const auto found = std::ranges::find_if(known, isSame);
  // A body known to the systems stands for itself, even if another one with the same faces comes
  // earlier in the list.
  return known.Contains(body) || found == known.end() ? body : *found;
}

void Impl::FindImages(ZavGeometry& object, ZavListPtrZavGeometry& images) const {
  if (ZavBody* given = ZavCast<ZavBody>(&object)) {
    ZavBody* const body = GetBodyOfSystems(given);
    // One step is enough, since a continued edit keeps its first bodies: A made into B and B into
    // C is one edit from A to C. The first edit that has copied the body decides.
    for (const Edit& edit : _Edits)
      for (const ZavPersistentBody* each : edit.copied)
        if (each->GetBody() == body) return void(images.Append(edit.newest->GetBody()));
    return void(images.Append(body));
  }
  ZavListPtrZavCell cells;
  if (ZavCell* cell = ZavCast<ZavCell>(&object)) {
    FindCellImages(*cell, cells);
    return images.Append(ZavListPtrZavGeometry(cells));
  }
  const auto* manifold = ZavCast<ZavCellManifold>(&object);
  // Anything other than a body, a cell or a manifold is passed on unchanged.
  if (!manifold) return void(images.Append(&object));
  for (ZavCell* cell : manifold->GetCells()) FindCellImages(*cell, cells);
  bool isChanged = false;
  // The images of the cells are known; now the manifold that holds them in a newest body is looked
  // for. Several cells may lead to the same one, which is listed once.
  for (const Edit& edit : _Edits)
    for (ZavCell* cell : cells) {
      const ZavLiveBody* live = edit.newest->GetBody()->GetLiveBody();
      if (!live || !edit.newest->GetBody()->Contains(cell)) continue;
      isChanged = true;
      if (ZavCellManifold* image = live->GetCellManifold(cell)) images.AppendIfAbsent(image);
    }
  // A manifold whose cells are in no newest body stands for itself. If its cells have no images at
  // all, or a newest body holds them without a manifold, the list stays empty.
  if (!isChanged && !cells.IsEmpty()) images.Append(&object);
}

void Impl::FindCellImages(ZavCell& cell, ZavListPtrZavCell& images) const {
  // The first edit with a copied body that contains the cell decides, and the images are traced
  // from that body straight to the newest one. A cell that no edit concerns is its own image.
  for (const Edit& edit : _Edits)
    for (ZavPersistentBody* from : edit.copied)
      if (from->GetBody()->Contains(&cell))
        return GetPersistentCellInfra()->GetCellImages(&cell, from, edit.newest, images);
  images.Append(&cell);
}

// --- Results ----------------------------------------------------------------------------------------------------

void Impl::CollectResults(ZavRiloShapeOperator& op, int index) {
  auto* several = dynamic_cast<ZavRiloShapeVectorialOperator*>(&op);
  ZavHoxJournalList* bodyJournal = several ? several->GetBodyJournal() : nullptr;
  const ZavListPtrZavBody inputs = InputsOf(op);
  AddVectorialBodyInputs(inputs);
  // Without a body journal there is one result, which counts as made from all inputs.
  if (!bodyJournal) return CollectResult(op, index, inputs, op.GetResult());
  ZavListPtrZavBody results;
  several->GetBodyResults(results);
  bool anyKept = false;
  for (ZavBody* result : results) {
    ZavListPtrZavGeometry origins;
    bodyJournal->FindFirsts(result, origins);
    ZavListPtrZavBody from;
    for (ZavGeometry* origin : origins)
      if (ZavBody* body = ZavCast<ZavBody>(origin)) from.AppendIfAbsent(body);
    // With inputs A and B, a result C without origins counts as made from both. An input that
    // comes out without an entry keeps an empty list instead.
    if (from.IsEmpty() && !inputs.Contains(result)) from = inputs;  // new, beside all of them
    // Kept are results that come from themselves alone, and those still without origins. They make
    // no edit; the body journal is reported for them instead.
    const bool isKept = from.IsEmpty() || from == ZavListPtrZavBody{result};
    anyKept |= isKept;
    if (!isKept) CollectResult(op, index, from, result);
  }
  if (anyKept) AddCreateBodyJournalReport(bodyJournal);
  // An entry without last objects tells of bodies that ended in nothing. They are only noted here,
  // and RunDispatchBody takes them out of the systems.
  for (const ZavHoxJournalItem* item = bodyJournal->Next(nullptr); item; item = bodyJournal->Next(item))
    if (item->GetLastObjs().IsEmpty())
      for (ZavGeometry* first : item->GetFirstObjs())
        if (ZavBody* body = ZavCast<ZavBody>(first)) _Gone.AppendIfAbsent(body);
}

void Impl::CollectResult(ZavRiloShapeOperator& op, int index, const ZavListPtrZavBody& inputs, ZavBody* result) {
  // No result means no edit, so the inputs keep the images they had.
  if (!result) return;
  AddVectorialBodyInputs(inputs);
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  const ZavRiloShapeExtTopOperator* run = op.GetLastLiveRun();
  ZavListPtrZavBody replaced, onlyRead;
  op.GetInputBodies(replaced, onlyRead);

  // An edit of what an earlier operator made goes on with that one's beginning; one that only read it stands beside.
  Edit edit{
      FindBodySystem(index, inputs), {}, {}, nullptr, std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration())};
  // Sources are what the result was made from directly, origins what stood before all edits. If A
  // was made into B and this operator makes C from B and D, the sources are B, D and the origins
  // A, D. The system was looked up above, as FindBodySystem needs the earlier edits that the loop
  // may erase.
  ZavListPtrZavPersistentBody sources, origins;
  bool isContinued = false;
  for (ZavBody* input : inputs) {
    ZavListPtrZavPersistentBody& own = onlyRead.Contains(input) ? edit.notCopied : edit.copied;
    const auto earlier =
        std::find_if(_Edits.begin(), _Edits.end(), [&](const Edit& each) { return each.newest->GetBody() == input; });
    // No earlier operator made this body, so it is source and origin at once.
    if (earlier == _Edits.end()) {
      ZavPersistentBody* persistent = infra.AppendInputBody(input);
      sources.AppendIfAbsent(persistent), origins.AppendIfAbsent(persistent), own.AppendIfAbsent(persistent);
      continue;
    }
    isContinued = true;
    sources.Append(earlier->newest), origins.AppendIfAbsent(earlier->copied);
    // Merely reading a body doesn't continue its edit: that one stays in the list, and its newest
    // body is noted as not copied.
    if (&own == &edit.notCopied) {
      own.AppendIfAbsent(earlier->newest);
      continue;
    }
    // The earlier edit is merged into this one and erased, so its intermediate result is no longer
    // the end of an edit. The iterator must not be used after this.
    own.AppendIfAbsent(earlier->copied), edit.notCopied.AppendIfAbsent(earlier->notCopied);
    _Edits.erase(earlier);
  }
  const ZavHoxJournalList* journal = run ? run->GetJournalForLastResult() : nullptr;
  edit.newest = infra.CreatePersistentBodyFromJournal(result, sources, journal);
  // The operator's own journal begins at the intermediate body, so for a continued edit the
  // journal is filled anew from the origins. Otherwise a duplicate of it will do.
  if (isContinued)
    infra.FillHoxJournal(edit.newest, edit.journal.get(), origins);
  else if (journal)
    journal->Duplicate(edit.journal.get());
  _Edits.push_back(std::move(edit));
}

// A null system holds nothing, so callers may pass empty places of the list.
static bool Holds(const ZavRiloShapeBodySystem* system, ZavBody* body) {
  ZavListPtrZavBody own;
  if (system) system->AppendBodies(own);
  return own.Contains(body);
}

// The one that holds the first input that any does, or held what that was made from; the one at the operator's place
// before others.
ZavRiloShapeBodySystem* Impl::FindBodySystem(int index, const ZavListPtrZavBody& bodies) const {
  // Places count from 1; with two systems the third operator has no place of its own.
  ZavRiloShapeBodySystem* atPlace = index <= _Systems.Size() ? _Systems[index] : nullptr;
  for (ZavBody* body : bodies) {
    // Looked at first, because an intermediate result isn't in any system before the dispatch, and
    // only its edit knows where it belongs.
    for (const Edit& earlier : _Edits)
      if (earlier.newest->GetBody() == body) return earlier.system;
    if (Holds(atPlace, body)) return atPlace;
    for (const Systems* systems : {&_Systems, &_Session})
      for (ZavRiloShapeBodySystem* system : *systems)
        if (Holds(system, body)) return system;
  }
  // What is made from nothing goes where the caller wants it; a foreign body only where it takes nobody's place.
  if (atPlace && (bodies.IsEmpty() || !atPlace->GetLastBody())) return atPlace;
  // A single body may also go to the only system if that has no last body, even for an operator
  // that isn't the first.
  if (bodies.Size() == 1 && _Systems.Size() == 1 && _Systems[1] && !_Systems[1]->GetBody(_Systems[1]->GetNbBodies()))
    return _Systems[1];
  // The reason is stored in the infra before the throw, so that the caller can read which body was
  // meant. Without inputs there is none to name, and only the error is thrown.
  if (!bodies.IsEmpty()) {
    const std::string reason = "The body tag:" + std::to_string(bodies[1]->GetTag()) + " is not in Session";
    ZavHoxOutput::GetOut() << "Error Runner From Input : " << reason << "\n";
    ZavHoxInputError error("TopOpIntInvalidInput");
    error.AddParameter(reason);
    GetPersistentCellInfra()->SetLastError(error.Clone());
  }
  ZAV_THROW(InvalidInputData);
}

void Impl::RunDispatchBody() {
  ZavListPtrZavfynDispatchBodyInputData entries;
  // The entries are plain pointers, so this vector has to outlive the run of the dispatch
  // operator.
  std::vector<std::unique_ptr<ZavfynDispatchBodyInputData>> owned;
  Systems systems;
  const auto plain = [](const ZavListPtrZavPersistentBody& persistent) {
    ZavListPtrZavBody bodies;
    for (const ZavPersistentBody* body : persistent) bodies.Append(body->GetBody());
    return bodies;
  };
  for (Edit& edit : _Edits) {
    // Takes the journal out of the edit, which must not be asked for it afterwards; the edits are
    // cleared soon after.
    owned.push_back(std::make_unique<ZavfynDispatchBodyInputData>(plain(edit.copied), plain(edit.notCopied),
                                                                  edit.newest->GetBody(), std::move(edit.journal)));
    entries.Append(owned.back().get());
    // Entries and systems belong together by position, so both get one element for each edit.
    systems.Append(edit.system);
    // What a result took in from another system leaves that one.
    for (const ZavPersistentBody* body : edit.copied)
      if (_Absorption && !GetPreviewMode() && !Holds(edit.system, body->GetBody()))
        _Gone.AppendIfAbsent(body->GetBody());
  }
  // Holds what CollectResults reported for kept results. It is null if nothing was, and is then
  // created only when there is something to add.
  std::unique_ptr<ZavHoxJournalList> bodies = TakeCreateBodyJournal();
  if (!entries.IsEmpty()) {
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    const ZavTopData data(GetSoftwareConfiguration(), &journal);
    const auto dispatch =
        ZavCreateRiloShapeDispatchBodyOpe(GetFactory(), &data, entries, systems, _Absorption, GetPreviewMode());
    if (!dispatch) ZAV_THROW(InvalidInternalData);
    // Once an operator has reported an interruption, the result is no longer dispatched by
    // domains.
    if (GetInterruptLevel() > ZavRiloShapeInterruptLevel_None) dispatch->DisableDomainDispatch();
    TransfertDataToSonOperator(dispatch.get());
    if (GetDRepBehavior()) dispatch->SetDRepBehavior(GetDRepBehavior());
    if (dispatch->Run() != 0) {
      // The error is stored before the throw; RunPersistentOperator then drops the intermediate
      // state and passes it on.
      if (const ZavError* reason = dispatch->GetLastError())
        GetPersistentCellInfra()->SetLastError(reason->Clone(), dispatch->GetLastErrorCells());
      ZAV_THROW(InternalOperator);
    }
    if (!bodies) bodies = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
    if (dispatch->GetBodyJournal()) dispatch->GetBodyJournal()->Duplicate(bodies.get());
    if (const ZavError* warning = dispatch->GetLastWarning())
      GetPersistentCellInfra()->SetLastWarning(warning->Clone(), dispatch->GetLastWarningCells());
    // The journal is local to this block, so its content has to be taken over here.
    FillInWorkCMJournal(&journal);
  }
  // Runs even without entries, as an operator may have done nothing but remove bodies. Each of
  // them leaves all systems and the session, and is reported with nothing in its place.
  for (ZavBody* body : _Gone) {
    for (const Systems* known : {&_Systems, &_Session})
      for (ZavRiloShapeBodySystem* system : *known)
        if (system) system->RemoveBody(body);
    if (!bodies) bodies = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
    bodies->Report(ZavJournal_Absorption, {body}, {});
  }
  // With release, the ownership passes on to the last result.
  if (std::unique_ptr<ZavHoxJournalList> cells = TakeWorkCMJournal()) SetJournalForLastResult(cells.release(), false);
  if (bodies) SetVectorialBodyJournal(bodies.get());
}

// Bodies that went into others are gone after the run; nobody shall find them in the operators that made them.
void Impl::ForgetIntermediateResults() {
  ZavListPtrZavBody kept;
  // What the runner itself hands out after the run is the measure for the results of its
  // operators.
  GetBodyResults(kept);
  for (ZavRiloShapeOperator* op : _Operators) {
    ZavRiloShapeExtTopOperator* run = op->GetLastLiveRun();
    ZavListPtrZavBody results;
    if (run && run->GetNumberOfRun()) run->GetBodiesToHandOut(results);
    // If run is null, results is empty and the condition false, so the pointer isn't used. One
    // result that the runner doesn't hand out is enough to clean the operator.
    if (!results.Difference(kept).IsEmpty()) run->CleanResultForMultiRun();
  }
  // Destroys the repeated operators as well, so nothing may point to them from here on.
  _Edits.clear(), _Repeated.clear();
}

// --- Records and dumps ------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeRunner;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  ZavListPtrZavBody bodies;
  // Takes the systems as they were given, since the record has to start from the state before the
  // run.
  ZavfynBodySystemUtil::GetBodyList(_InputSystems.Get(), bodies);
  for (ZavBody* body : bodies) AddInputBody(body, 33);
  for (ZavRiloShapeOperator* op : _Operators)  // values are those of features that only a copy may have
    if (op && dynamic_cast<RepeatedOnImages*>(op->GetLiveImplementation()))
      AddInputBody(op->GetLiveImplementation()->GetInputBody(), 33);
  ZavRiloShapeExtVectorialOperator::RequireDefinitionOfInputAndOutputObjects();
}

// The operators are recorded without bodies of their own: they work on those of the runner.
SharedPtr<ZavExtHoxReplay> Impl::CreateSession(ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration) {
  // Made without a function for images, unlike the session in RepeatOnImages: objects are recorded
  // as they are.
  return SharedPtr<ZavExtHoxReplay>::Take(new ZavSessionReplay(factory, configuration));
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  // With isPreview set nothing is written at all, so a reader that finds the stream at its end
  // leaves the defaults in place.
  if (record.IsReading() ? record.GetStream().IsAtEnd() : isPreview) return;
  bool reserved = false;
  record.Flag(absorption, "");
  record.Flag(checkIfTouchedPattern, "");
  record.Flag(variationalMode, "");
  // Holds a place in the layout; a value that is read here is dropped.
  record.Flag(reserved, "");
  // On writing, the count is the present size and nothing changes. On reading, this makes room for
  // the streams that follow.
  operators.resize(record.Count(static_cast<int>(operators.size()), "NbOperator"));
  for (ZavMathStream& op : operators)
    record.IsReading() ? void(op = record.GetStream().ReadStream()) : record.GetStream().WriteStream(op);
  systems.Exchange(record);
  others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeExtVectorialOperator::WriteInput(stream);
  // One record for each operator, null ones included: theirs stays empty, so the numbering is
  // kept. Operators count from 1, records from 0.
  std::vector<ZavMathStream> records(_Operators.Size());
  const auto session = CreateSession(*GetFactory(), GetSoftwareConfiguration());
  for (int i = 1; i <= _Operators.Size(); ++i) {
    records[i - 1].SetReplay(session.get());
    if (!_Operators[i]) continue;
    // Tells the operator the bodies of the given session before it is saved, so that its record
    // can name them.
    TellSession(*_Operators[i]);
    ZavSaveHoxReplay(*_Operators[i], records[i - 1]);  // some are never recorded
  }
  // The first value lands in isPreview, so Exchange writes nothing for a run that isn't the last.
  WriteSystemInputs(stream, Inputs{!IsLastRun(), _Absorption, _CheckIfTouchedPattern, _VariationalMode,
                                   std::move(records), _InputSystems, ZavRiloShapeInputs(*this)});
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator::Dump(output);
  const std::string line = "# -----------------------------\n";
  output << line << "#     Runner            \n"
         << line << "\n  AbsorptionMode = " << (_Absorption ? "TRUE" : "FALSE")
         << "\n  PreviewMode    = " << (GetPreviewMode() ? "TRUE" : "FALSE")
         << "\n\n_InputZavIPJexToOperatorList.Size() = " << _Operators.Size() << "\n";
  // Operators that are null or have no id are left out, but the others keep their numbers.
  for (int i = 1; i <= _Operators.Size(); ++i)
    if (_Operators[i] && _Operators[i]->GetOperatorId())
      output << "- Operator#" << i << " : " << _Operators[i]->GetOperatorId()->ToStdString() << "\n";
  ZavRiloShapeExtVectorialOperator::Dump(output);
}
