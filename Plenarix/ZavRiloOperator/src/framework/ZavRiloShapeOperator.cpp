/*
 * Runs a shape operator either directly or through a worker, which is a repeat of it made in a
 * separate session. RunOperator decides which; with a worker, RunWorker keeps the last result
 * where it can and otherwise has MakeWorker build a new one. The shared state is _Worker: while it
 * is set, answers such as the journal come from the worker's implementation, otherwise from the
 * operator's own. Options go to the operator's own implementation in both cases. The vectorial
 * operator answers for several bodies through a cast of the last run.
 */
#include "ZavRiloShapeOperator.h"

#include <algorithm>

#include "EditEffort.h"
#include "MeasuredOnce.h"
#include "WorkOnce.h"
#include "ZavDeclOpFactory.h"
#include "ZavError.h"
#include "ZavHoxnull.h"
#include "ZavMessageCatalogue.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeExtVectorialOperator.h"
#include "ZavSessionReplay.h"
#include "ZavTopOpInError.h"
#include "ZavWaysTaken.h"

ZavHoxVirtualMetaClass& ZavRiloShapeOperator::StaticMetaClass() {
  // Built on the first call. The parent is fetched by a call too, so it exists before the child
  // whatever the order in which translation units start.
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeOperator", &ZavPersistentOperator::StaticMetaClass());
  return metaClass;
}
ZavHoxVirtualMetaClass& ZavRiloShapeVectorialOperator::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeVectorialOperator", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}

// The implementation of this operator itself, even while a worker exists. A missing one is
// reported through ZavHoxnull and gives null, so callers have to test the result.
ZavRiloShapeExtTopOperator* ZavRiloShapeOperator::GetLiveImplementation() const {
  ZavPersistentExtTopOperator* implementation = GetPersistentOperatorImpl();
  if (!implementation) ZavHoxnull();
  return implementation ? implementation->CastToZavRiloShapeExtTopOperator() : nullptr;
}

ZavRiloShapeExtTopOperator* ZavRiloShapeOperator::GetLastLiveRun() const {
  ZavPersistentExtTopOperator* run = GetLastRun();
  if (!run) ZavHoxnull();
  return run ? run->CastToZavRiloShapeExtTopOperator() : nullptr;
}

ZavPersistentExtTopOperator* ZavRiloShapeOperator::GetLastRun() const {
  // The worker's definition is an operator of the same class, and its implementation holds the
  // outcome. Without a worker this operator ran itself.
  return _Worker ? static_cast<ZavRiloShapeOperator*>(_Worker->GetReplayDefinition())->GetPersistentOperatorImpl()
                 : GetPersistentOperatorImpl();
}

// --- Runs -------------------------------------------------------------------------------------------------------

// Made from what would be recorded, in the session where it belongs. False, with a reason, when that is refused.
bool ZavRiloShapeOperator::MakeWorker() {
  ZavRiloShapeExtTopOperator& request = *GetLiveImplementation();
  // Moving the old worker out leaves _Worker empty, so after a refusal the answers come from the
  // request again. It stays alive until the end of this method because lastRun points into it and
  // Serve still needs that.
  const std::unique_ptr<ZavHoxReplay> before = std::move(_Worker);
  ZavRiloShapeExtTopOperator* const lastRun =
      before ? static_cast<ZavRiloShapeOperator*>(before->GetReplayDefinition())->GetLiveImplementation() : nullptr;
  ZavPersistentCellInfra& infra = *request.GetPersistentCellInfra();
  infra.CleanLastError();
  try {
    // The qualified name calls this class's own check and bypasses an override in a derived class.
    request.ZavRiloShapeExtTopOperator::CheckGivenValues();
    const auto session = SharedPtr<ZavSessionReplay>::Take(
        new ZavSessionReplay(*request.GetFactory(), request.GetSoftwareConfiguration()));
    _Worker = session->Repeat(*this);
    if (!_Worker) ZAV_THROW(InvalidInternalData);
  } catch (const ZavError& error) {
    // The error goes to the request's infra, since no worker is left that could be asked for it.
    // RunOperator finds it there through GetLastLiveRun.
    infra.SetLastError(error.Clone());
    return false;
  }
  // GetLastLiveRun now means the new worker, while lastRun is the one it replaces, or null on the
  // first run.
  GetLastLiveRun()->Serve(request, lastRun);
  return true;
}

// Records name objects by tags, which mean others in another factory. What is pasted may come from there. A run may
// have put a copy in the place of a body: here that counts which the caller gave.
static bool IsOfOneFactory(const ZavPersistentExtTopOperator& request) {
  ZavListPtrZavBody bodies, onlyRead;
  request.GetInputBodies(bodies, onlyRead);
  bodies.Append(onlyRead);
  return std::ranges::all_of(bodies, [&](const ZavBody* each) { return each->GetFactory() == request.GetFactory(); });
}

int ZavRiloShapeOperator::RunWorker() {
  // When the worker can derive its answer from the previous result, nothing is run again. Its
  // journal is still copied into the caller's, because the caller may have passed a new one.
  if (_Worker && GetLastLiveRun()->ResultFromPreviousResult()) {
    if (GetJournal()) GetCMJournal()->Duplicate(GetJournal());
    return 0;
  }
  // A worker that could not be made counts as status 1, the same as a failed run.
  return MakeWorker() ? static_cast<ZavRiloShapeOperator*>(_Worker->GetReplayDefinition())->RunOrRefuse() : 1;
}

// --- Refusals ---------------------------------------------------------------------------------------------------

// A refusal that names no cells is about the selection as a whole.
static void ShowSelection(ZavRiloShapeExtTopOperator& run) {
  ZavPersistentCellInfra& infra = *run.GetPersistentCellInfra();
  const ZavError* error = infra.GetLastError();
  // Interruptions are left as they are, and so is an error that already names cells, since those
  // are more precise than the whole selection.
  if (!error || error->IsInterruption() || !infra.GetLastErrorCells().IsEmpty()) return;
  ZavListPtrZavCell selected(run.GetInputFacesToModify());
  selected.Append(run.GetInputEdgesToModify());
  selected.Append(run.GetInputVerticesToModify());
  selected.RemoveNulls();
  // The error is cloned because the one at hand belongs to the infra whose last error is being
  // replaced.
  infra.SetLastError(error->Clone(), selected);
}

int ZavRiloShapeOperator::RunOperator() {
  // These three objects last until the method returns, so they also cover a worker's run that is
  // started from here.
  const EditEffort effort;  // of all ways and domains together
  const WorkOnce once;
  const MeasuredOnce faces;
  const ZavPersistentExtTopOperator* implementation = GetPersistentOperatorImpl();
  const bool ownsInfra = implementation && implementation->OwnsInfra();
  // A worker is made only for an operator that owns its infra and whose input bodies all come from
  // its own factory. With no input bodies the factory test holds.
  const bool hasWorker = ownsInfra && HasWorkers() && IsOfOneFactory(*implementation);
  // An old worker has to go before a direct run, or the getters would go on answering from it.
  if (!hasWorker) _Worker.reset();
  const int status = hasWorker ? RunWorker() : RunOrRefuse();
  // An operator on a borrowed infra stops here: neither the telling of work nor the naming of the
  // selection is done for it.
  if (!ownsInfra) return status;
  ZavTellWork();
  if (status == 0) {
    if (const ZavBody* result = ZavAreWaysWanted() ? GetResult() : nullptr) ZavTellWays(*result);
    return status;
  }
  if (auto* live = GetLastLiveRun()) ShowSelection(*live);
  return status;
}

// --- Options and answers ----------------------------------------------------------------------------------------

void ZavRiloShapeOperator::SetRunOptions(ZavRiloShapeRunOptions* options) {
  // This reaches the request only. A worker that already exists is not told, which holds for the
  // setters below as well.
  if (auto* implementation = GetLiveImplementation()) implementation->SetRunOptions(options);
}
void ZavRiloShapeOperator::SetPreviewMode(bool preview) {
  if (auto* implementation = GetLiveImplementation()) implementation->SetPreviewMode(preview);
}
void ZavRiloShapeOperator::SetDirectEditingMode() {
  if (auto* implementation = GetLiveImplementation()) implementation->SetDirectEditingMode();
}
void ZavRiloShapeOperator::SetBodiesInSession(const ZavListPtrZavBody& bodies) {
  if (auto* implementation = GetLiveImplementation()) implementation->SetBodiesInSession(bodies);
}
void ZavRiloShapeOperator::SetWumBaseServices(ZavWumBaseServices* services) {
  if (auto* implementation = GetLiveImplementation()) implementation->SetWumBaseServices(services);
}
bool ZavRiloShapeOperator::GetAllowPreviousBodyResult() const {
  const auto* implementation = GetLastLiveRun();
  // Without an implementation nothing speaks against the previous result, so the answer is true.
  return !implementation || implementation->GetAllowPreviousBodyResult();
}
ZavHoxJournalList* ZavRiloShapeOperator::GetCMJournal() const {
  // GetLastRun is enough here, as the journal is known to the persistent base. It also avoids the
  // ZavHoxnull report when there is no run.
  const auto* run = GetLastRun();
  return run ? run->GetJournalForLastResult() : nullptr;
}
int ZavRiloShapeOperator::GetInterruptLevel() const {
  const auto* implementation = GetLastLiveRun();
  return implementation ? implementation->GetInterruptLevel() : ZavRiloShapeInterruptLevel_Unknown;
}
void ZavRiloShapeOperator::GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas) const {
  if (auto* run = GetLastLiveRun()) run->GetListOfMovingCellAreaOnInput(areas);
}

void ZavRiloShapeOperator::GetListOfMovingCellAreaOnInput(ZavListPtrListPOfZavCell& areas) const {
  std::vector<ZavListPtrZavCell> found;
  GetListOfMovingCellAreaOnInput(found);
  // Each area is copied to the heap because found ends with this method. Nothing here deletes the
  // copies.
  for (const ZavListPtrZavCell& area : found) areas.Append(new ZavListPtrZavCell(area));
}
ZavPersistentBody* ZavRiloShapeOperator::ComputeAndRunBrotherOperator(const ZavListPtrZavCell& cells) {
  auto* run = GetLastLiveRun();
  return run ? run->ComputeAndRunBrotherOperator(cells) : nullptr;
}
HRESULT ZavRiloShapeOperator::AppendTransfo(const ZavListPtrZavCell&, const ZavMathTransformation&) {
  // Both arguments are ignored, and a caller always gets the refusal.
  return E_NOTIMPL;
}

ZavExtHoxReplay* ZavRiloShapeOperator::IsRecordable(short& first, short& second) {
  first = 1;
  second = GetRecordingKind();
  // Each call makes a new factory object and hands it out without keeping a pointer to it.
  return new ZavDeclOpFactory;
}

// --- Several bodies ---------------------------------------------------------------------------------------------

static ZavRiloShapeExtVectorialOperator* VectorialOf(const ZavRiloShapeOperator& op) {
  // A run that is not vectorial gives null, as does a missing one. The list getters below then
  // leave the caller's list untouched.
  return dynamic_cast<ZavRiloShapeExtVectorialOperator*>(op.GetLastLiveRun());
}

void ZavRiloShapeVectorialOperator::GetBodyInputs(ZavListPtrZavBody& bodies) const {
  if (const auto* implementation = VectorialOf(*this)) implementation->GetBodyInputs(bodies);
}
void ZavRiloShapeVectorialOperator::GetBodyResults(ZavListPtrZavBody& bodies) const {
  if (const auto* implementation = VectorialOf(*this)) implementation->GetBodyResults(bodies);
}
ZavHoxJournalList* ZavRiloShapeVectorialOperator::GetBodyJournal() const {
  const auto* implementation = VectorialOf(*this);
  return implementation ? implementation->GetBodyJournal() : nullptr;
}
