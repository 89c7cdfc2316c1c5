/*
 * Keeps the inputs, outputs and body journal of an edit that may yield several bodies, and merges
 * the outputs into one result on demand. Son operators are queued with AddDataForRunner and run
 * together by RunLiveShapeRunner, which passes the runner's journal to SetVectorialBodyJournal.
 * That method is the centre: it derives the outputs from the journal, extends the inputs and
 * checks what came out. GetResult then reads the outputs and builds a merged body when there is
 * more than one. Bodies made on the way are held in _TemporaryBodies until the destructor removes
 * them, unless they become outputs or another operator takes them over.
 */
#include "ZavRiloShapeExtVectorialOperator.h"

#include <algorithm>

#include "LibrarySwitches.h"
#include "TraceNumbers.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetChecker.h"
#include "ZavRiloPatternChecker.h"
#include "ZavRiloShapeRunnerOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyJournalUtil.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynLiveContext.h"
#include "ZavfynTrace.h"

ZavRiloShapeExtVectorialOperator::ZavRiloShapeExtVectorialOperator(ZavGeoFactory* factory,
                                                                   const ZavListPtrZavBody& bodies,
                                                                   ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeExtTopOperator(factory, bodies, configuration) {
  AddVectorialBodyInputs(bodies);
}

ZavRiloShapeExtVectorialOperator::ZavRiloShapeExtVectorialOperator(ZavGeoFactory* factory,
                                                                   const ZavListPtrZavPersistentBody& bodies,
                                                                   ZavSoftwareConfiguration* configuration,
                                                                   ZavRiloInfra& infra)
    : ZavRiloShapeExtTopOperator(factory, bodies, configuration, infra) {
  for (const ZavPersistentBody* body : bodies) AddOneVectorialBodyInput(infra.GetBodyFromPersistentBody(body));
}

ZavRiloShapeExtVectorialOperator::~ZavRiloShapeExtVectorialOperator() {
  _RunnerData.clear();  // the sons run in this operator's infrastructure
  // Whatever is still listed here leaves the factory with this operator, so a body that must live
  // longer has to be an output or be handed over with TakeTemporaryBody first.
  for (ZavBody* body : _TemporaryBodies) GetFactory()->Remove(body);
}

void ZavRiloShapeExtVectorialOperator::AddOneVectorialBodyInput(ZavBody* body) {
  if (body) _VectorialInputBodyList.AppendIfAbsent(body);
}

void ZavRiloShapeExtVectorialOperator::AddVectorialBodyInputs(const ZavListPtrZavBody& bodies) {
  for (ZavBody* body : bodies) AddOneVectorialBodyInput(body);
}

void ZavRiloShapeExtVectorialOperator::GetInputBodies(ZavListPtrZavBody& replaced, ZavListPtrZavBody& onlyRead) const {
  for (ZavBody* input : _VectorialInputBodyList) (OnlyReads(input) ? onlyRead : replaced).AppendIfAbsent(input);
}

void ZavRiloShapeExtVectorialOperator::AddTemporaryBody(ZavBody* body) {
  if (body) _TemporaryBodies.AppendIfAbsent(body);
}

// Moves the duty to remove the body from one operator to the other, so that only one of them
// removes it. False means that the other operator did not hold it, and nothing has changed.
bool ZavRiloShapeExtVectorialOperator::TakeTemporaryBody(ZavBody* body, ZavRiloShapeExtVectorialOperator& from) {
  if (!from._TemporaryBodies.Contains(body)) return false;
  from._TemporaryBodies.Remove(body);
  AddTemporaryBody(body);
  return true;
}

ZavBody* ZavRiloShapeExtVectorialOperator::GetUpToBody() const {
  return GetPersistentCellInfra()->GetBodyFromPersistentBody(_UpToPersistentBody);
}

void ZavRiloShapeExtVectorialOperator::SetVectorialBodyJournal(const ZavHoxJournalList* journal) {
  std::unique_ptr<ZavHoxJournalList> copy;
  _VectorialOutputBodyList.RemoveAll();
  if (journal) {
    copy = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
    // The copy is finished before the old journal is replaced, so a caller may even pass the
    // journal that this operator already holds.
    journal->Duplicate(copy.get());
    copy->Tass();
    ZavListPtrZavBody inputs;
    ZavfynBodyJournalUtil::GetResultBodies(copy.get(), _VectorialOutputBodyList);
    ZavfynBodyJournalUtil::GetInputBodies(copy.get(), inputs);
    AddVectorialBodyInputs(inputs);
    // Results must outlive this operator, so the destructor may no longer remove them. This comes
    // before the next line: a body that is both a result and an input of the journal then stays
    // among the inputs.
    _TemporaryBodies.Remove(_VectorialOutputBodyList);
    // The journal may name intermediate bodies as inputs. They are this operator's own and not
    // something the caller gave.
    _VectorialInputBodyList.Remove(_TemporaryBodies);
  }
  // Stored before the checks, because CheckResultsAreLive looks up the origins of each result in
  // this member.
  _VectorialBodyJournal = std::move(copy);
  if (!journal || GetInterruptionRequested()) return;
  CheckResultsAreLive();
  if (OwnsInfra()) CheckOffsets();  // on the way of a larger edit walls may be open
  if (IsLastRun()) CheckLastResults();
}

// Who gives a body that knows its features gets one back.
void ZavRiloShapeExtVectorialOperator::CheckResultsAreLive() const {
  for (ZavBody* body : _VectorialOutputBodyList) {
    ZavListPtrZavGeometry origins;
    _VectorialBodyJournal->FindFirsts(body, origins);
    const bool wasLive = std::any_of(origins.begin(), origins.end(), [](const ZavGeometry* origin) {
      const ZavBody* from = ZavCast<ZavBody>(origin);
      return from && from->GetLiveBody();
    });
    // One live origin is enough to demand a live result. A plain result made from plain bodies
    // alone passes, and origins that are not bodies are ignored.
    if (body->GetLiveBody() || !wasLive) continue;
    ZavHoxOutput::GetOut() << "*** Big Error : The Result is Not Live. (SetVectorialBodyResults) ***\n";
    ZAV_THROW(InvalidInternalData);
  }
}

void ZavRiloShapeExtVectorialOperator::RefuseResult(const char* key, const char* what,
                                                    const ZavListPtrZavFace& faces) const {
  GetPersistentCellInfra()->SetLastError(key, ZavListPtrZavCell(faces));
  ZavHoxOutput::GetOut() << "*** Big Error : " << what << " is not valid ***\n";
  ZAV_THROW(InvalidInternalData);
}

// What a caller keeps must not hold patterns that the next edit cannot rely on.
int ZavRiloShapeExtVectorialOperator::FindWrongPattern() const {
  for (const ZavBody* body : _VectorialOutputBodyList) {
    ZavLiveBody* live = body->GetLiveBody();
    // Zero means that nothing is wrong, and a plain body counts as zero. The first other answer
    // ends the search, and CheckLastResults picks the error key from it.
    if (const int answer = live ? ZavRiloPatternChecker(*live).Run() : 0) return answer;
  }
  return 0;
}

void ZavRiloShapeExtVectorialOperator::CheckLastResults() const {
  if (const int answer = FindWrongPattern())
    RefuseResult(answer == ZavRiloPatternChecker::WrongNumberOfInstances
                     ? "TopOpInLivePatternInstancesNumberKOLiveOpe_ERR_8441"
                     : "TopOpInDirectEditOpeInvalidPattern_ERR_8430",
                 "Pattern", {});
}

// Walls of constant thickness stay so in previews, too: a thin place is hard to see.
void ZavRiloShapeExtVectorialOperator::CheckOffsets() const {
  for (ZavBody* body : _VectorialOutputBodyList) {
    if (!body->GetLiveBody()) continue;
    ZavRiloOffsetChecker walls(*body->GetLiveBody());
    if (walls.Run() != 0) RefuseResult("TopOpInDirectEditOpeInvalidPattern_ERR_8430", "Offset", walls.GetBrokenFaces());
  }
}

void ZavRiloShapeExtVectorialOperator::CleanVectorialResults() {
  // A null journal empties the outputs and the journal and returns before any check. The temporary
  // bodies and the queued sons stay.
  SetVectorialBodyJournal(nullptr);
  _VectorialInputBodyList.RemoveAll();
}

void ZavRiloShapeExtVectorialOperator::AddCreateBodyJournalReport(const ZavHoxJournalList* journal) {
  if (!journal) return;
  auto creations = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  journal->Duplicate(creations.get());
  ZavfynBodyJournalUtil::KeepOnlyCreations(creations.get());
  if (!_BodyJournal) _BodyJournal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  _BodyJournal->InsertJournal(std::move(creations));
  _BodyJournal->Tass();
}

void ZavRiloShapeExtVectorialOperator::FillInWorkCMJournal(const ZavHoxJournalList* journal,
                                                           const ZavListPtrZavBody& bodies) {
  // Created even when no journal is given, so _WorkCMJournal is never null after this call.
  if (!_WorkCMJournal) _WorkCMJournal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  if (!journal) return;
  auto copy = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  journal->Duplicate(copy.get());
  if (!bodies.IsEmpty()) ZavfynBodyJournalUtil::SplitSubdivisionsByBody(copy.get(), bodies);
  _WorkCMJournal->InsertJournal(std::move(copy));
  _WorkCMJournal->Tass();
}

// --- Sons that run as one ---------------------------------------------------------------------------------------

void ZavRiloShapeExtVectorialOperator::AddDataForRunner(ZavRiloShapeBodySystem* system,
                                                        std::unique_ptr<ZavRiloShapeOperator> son,
                                                        std::unique_ptr<ZavHoxJournalList> journal) {
  if (!system || !son) ZAV_THROW(InvalidInternalData);
  // The son and its journal now belong to this operator, but the system is only pointed at and
  // must still exist when the runner starts. The journal may be null, the other two may not.
  _RunnerData.push_back({std::move(journal), std::move(son), system});
}

ZavRiloShapeOperator* ZavRiloShapeExtVectorialOperator::GetIPJexRunnerOperator(ZavTopOperator* op) {
  return dynamic_cast<ZavRiloShapeOperator*>(op);
}

void ZavRiloShapeExtVectorialOperator::GetOperatorListForRunner(ZavListPtr<ZavRiloShapeOperator>& sons) const {
  for (const RunnerData& data : _RunnerData) sons.Append(data.son.get());
}

void ZavRiloShapeExtVectorialOperator::CleanDataForRunner() {
  _RunnerData.clear();
}

void ZavRiloShapeExtVectorialOperator::RunLiveShapeRunner(bool checkIfTouchedPattern) {
  if (_RunnerData.empty()) return;
  ZavListPtr<ZavRiloShapeOperator> sons;
  ZavListPtrZavRiloShapeBodySystem systems;
  // Both lists are filled in the same pass, so each son stands at the same place as its system.
  for (const RunnerData& data : _RunnerData) sons.Append(data.son.get()), systems.Append(data.system);
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto runner = ZavCreateRiloShapeRunnerOpe(GetFactory(), &data, sons, systems, true, false);
  if (!runner) ZAV_THROW(InvalidInternalData);
  TransfertDataToSonOperator(runner.get());
  if (GetDRepBehavior()) runner->SetDRepBehavior(GetDRepBehavior());
  if (checkIfTouchedPattern) runner->SetCheckIfTouchedPattern(true);
  // On failure the results of an earlier run are dropped, so that they cannot be taken for this
  // one's. The runner's error is cloned because the runner ends with this method, and it does not
  // replace an error already set.
  if (runner->Run() != 0) {
    CleanVectorialResults();
    // Sons in this operator's infrastructure have told their reason there.
    if (const ZavError* reason = runner->GetLastError(); reason && !GetPersistentCellInfra()->GetLastError())
      GetPersistentCellInfra()->SetLastError(reason->Clone(), runner->GetLastErrorCells());
    ZAV_THROW(InternalOperator);
  }
  if (const ZavError* warning = runner->GetLastWarning())
    GetPersistentCellInfra()->SetLastWarning(warning->Clone(), runner->GetLastWarningCells());
  ZavListPtrZavBody inputs;
  runner->GetBodyInputs(inputs);
  // Added before the journal is set, because SetVectorialBodyJournal takes the temporary bodies
  // out of the input list again.
  AddVectorialBodyInputs(inputs);
  SetVectorialBodyJournal(runner->GetBodyJournal());
  // The sons stay queued after a run; CleanDataForRunner has to empty the queue before a different
  // set is run.
  SetJournalForLastResult(&journal, true);
}

// Where one body knows its features, those of the others are looked for; else whoever edits the result does that.
ZavBody* ZavRiloShapeExtVectorialOperator::Merge(const ZavListPtrZavBody& bodies) {
  if (std::any_of(bodies.begin(), bodies.end(), ZavLiveBody::GetLiveBody)) {
    ZavListPtrZavBody described;
    for (ZavBody* body : bodies) described.Append(Described(body));
    return ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList(described);
  }
  ZavListPtrZavDomain domains;
  for (const ZavBody* body : bodies) body->GetDomains(0, 3, domains);
  return ZavfynBodyUtil::CreateBodyWithDomains(domains, GetFactory());
}

// As it is where that cannot be done.
ZavBody* ZavRiloShapeExtVectorialOperator::Described(ZavBody* body) {
  if (ZavLiveBody::GetLiveBody(body)) return body;
  const ZavTopData data(GetSoftwareConfiguration());
  const std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(GetFactory(), &data, body));
  if (op->Run() != 0) return body;
  // The operator may hand back the body it was given, which is not this operator's to remove. Only
  // a new body is listed as temporary.
  if (op->GetResult() != body) _TemporaryBodies.AppendIfAbsent(op->GetResult());
  return op->GetResult();
}

// Also where the input is another body than the session's, as one whose features were looked for.
static bool IsAmong(const ZavListPtrZavBody& inputs, const ZavBody* body) {
  ZavListPtrZavFace faces;
  body->GetAllFaces(faces);
  return std::any_of(inputs.begin(), inputs.end(), [&](const ZavBody* input) {
    // The test for emptiness is needed because all_of is true for an empty list: a body without
    // faces, such as a wire, would otherwise match whichever input came first.
    return input == body || (!faces.IsEmpty() && std::all_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
             return input->Contains(face);
           }));
  });
}

ZavBody* ZavRiloShapeExtVectorialOperator::GetResult() {
  if (LibrarySwitches::NoResultForWumReplay) return nullptr;
  if (ZavBody* result = ZavRiloShapeExtTopOperator::GetResult()) return result;
  constexpr int TraceNumber = TraceNumbers::VectorialOperator;
  FYNTraceLevelN(TraceNumber, 2,
                 GetInterruptionRequested() ? "GetResult after Interruption" : "GetResult without Interruption");
  // A copy, because bodies of the session may be added below and must not end up among the
  // outputs.
  ZavListPtrZavBody bodies = _VectorialOutputBodyList;
  if (bodies.IsEmpty()) return nullptr;
  if (bodies.Size() == 1) return bodies[1];
  // This merge is not stored with SetResult, so another call after an interruption merges again.
  if (GetInterruptionRequested()) return Merge(bodies);
  // One result for several bodies of a session stands for all of them, also for those that the edit left alone.
  if (GetNbBodiesInSession() >= 2) {
    // With A, B and C in the session, and A and B edited into A1 and B1, the result holds A1, B1
    // and C. The up-to body is left out. A single output never gets here, as it was returned
    // above.
    for (ZavBody* body : *GetBodiesInSession())
      if (body != GetUpToBody() && !IsAmong(_VectorialInputBodyList, body)) bodies.AppendIfAbsent(body);
  }
  SetResult(Merge(bodies));
  return ZavRiloShapeExtTopOperator::GetResult();
}

void ZavRiloShapeExtVectorialOperator::GetBodiesToHandOut(ZavListPtrZavBody& bodies) {
  // Asks the base class directly, since this class's own GetResult could start a merge.
  if (ZavBody* result = ZavRiloShapeExtTopOperator::GetResult()) bodies.AppendIfAbsent(result);
  bodies.AppendIfAbsent(_VectorialOutputBodyList);
}

void ZavRiloShapeExtVectorialOperator::DumpLiveOutput(ZavHoxOutput& output) {
  output << " ----- ----- Vectorial Body Journal ----- -----\n\n";
  if (_VectorialBodyJournal)
    _VectorialBodyJournal->Dump(output);
  else
    output << " _VectorialBodyJournal = NULL\n";
  const auto dump = [&](const char* title, const char* name, const ZavListPtrZavBody& bodies) {
    output << "\n ----- ----- " << title << " ----- -----\n\n" << name << " (" << bodies.Size() << ")";
    for (const ZavBody* body : bodies) output << " " << body->GetTag();
    output << "\n";
  };
  dump("Vectorial Output Body List", "VectorialOutputBodyList", _VectorialOutputBodyList);
  dump("Vectorial Input Body List", "VectorialInputBodyList", _VectorialInputBodyList);
}

// --- Previews ---------------------------------------------------------------------------------------------------

void ZavRiloShapeExtVectorialOperator::CleanResultForMultiRun() {
  // Unlike CleanVectorialResults this keeps the input bodies, so the next run starts from the same
  // ones.
  _VectorialOutputBodyList.RemoveAll();
  _VectorialBodyJournal.reset();
  ZavRiloShapeExtTopOperator::CleanResultForMultiRun();
}

bool ZavRiloShapeExtVectorialOperator::ResultFromPreviousResult() {
  // Patterns are checked for a new journal only in the last run, so the result of a preview may
  // still hold a wrong one. Here that gives false instead of an error, and the earlier result is
  // not reused.
  return ZavRiloShapeExtTopOperator::ResultFromPreviousResult() && FindWrongPattern() == 0;
}
