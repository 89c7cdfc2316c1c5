#include "ZavRiloShapeOperator.h"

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
#include "ZavTopOpInError.h"
#include "ZavWaysTaken.h"

ZavHoxVirtualMetaClass& ZavRiloShapeOperator::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeOperator", &ZavPersistentOperator::StaticMetaClass());
  return metaClass;
}
ZavHoxVirtualMetaClass& ZavRiloShapeVectorialOperator::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeVectorialOperator", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}

ZavRiloShapeExtTopOperator* ZavRiloShapeOperator::GetLiveImplementation() const {
  ZavPersistentExtTopOperator* implementation = GetPersistentOperatorImpl();
  if (!implementation) ZavHoxnull();
  return implementation ? implementation->CastToZavRiloShapeExtTopOperator() : nullptr;
}

// --- Refusals ---------------------------------------------------------------------------------------------------

// A refusal that names no cells is about the selection as a whole.
static void ShowSelection(ZavRiloShapeExtTopOperator& run) {
  ZavPersistentCellInfra& infra = *run.GetPersistentCellInfra();
  const ZavError* error = infra.GetLastError();
  if (!error || error->IsInterruption() || !infra.GetLastErrorCells().IsEmpty()) return;
  ZavListPtrZavCell selected(run.GetInputFacesToModify());
  selected.Append(run.GetInputEdgesToModify());
  selected.Append(run.GetInputVerticesToModify());
  selected.RemoveNulls();
  infra.SetLastError(error->Clone(), selected);
}

int ZavRiloShapeOperator::RunOperator() {
  const EditEffort effort;  // of all ways and domains together
  const WorkOnce once;
  const MeasuredOnce faces;
  const int status = RunOrRefuse();
  ZavPersistentExtTopOperator* implementation = GetPersistentOperatorImpl();
  if (!implementation || !implementation->OwnsInfra()) return status;
  ZavTellWork();
  if (status == 0) {
    if (const ZavBody* result = ZavAreWaysWanted() ? GetResult() : nullptr) ZavTellWays(*result);
    return status;
  }
  if (auto* live = implementation->CastToZavRiloShapeExtTopOperator()) ShowSelection(*live);
  return status;
}

// --- Options and answers ----------------------------------------------------------------------------------------

void ZavRiloShapeOperator::SetRunOptions(ZavRiloShapeRunOptions* options) {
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
  const auto* implementation = GetLiveImplementation();
  return !implementation || implementation->GetAllowPreviousBodyResult();
}
ZavHoxJournalList* ZavRiloShapeOperator::GetCMJournal() const {
  const auto* implementation = GetPersistentOperatorImpl();
  return implementation ? implementation->GetJournalForLastResult() : nullptr;
}
int ZavRiloShapeOperator::GetInterruptLevel() const {
  const auto* implementation = GetLiveImplementation();
  return implementation ? implementation->GetInterruptLevel() : ZavRiloShapeInterruptLevel_Unknown;
}
void ZavRiloShapeOperator::GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas) const {
  if (auto* implementation = GetLiveImplementation()) implementation->GetListOfMovingCellAreaOnInput(areas);
}
ZavPersistentBody* ZavRiloShapeOperator::ComputeAndRunBrotherOperator(const ZavListPtrZavCell& cells) {
  auto* implementation = GetLiveImplementation();
  return implementation ? implementation->ComputeAndRunBrotherOperator(cells) : nullptr;
}
HRESULT ZavRiloShapeOperator::AppendTransfo(const ZavListPtrZavCell&, const ZavMathTransformation&) {
  return E_NOTIMPL;
}

ZavExtHoxReplay* ZavRiloShapeOperator::IsRecordable(short& first, short& second) {
  first = 1;
  second = GetRecordingKind();
  return new ZavDeclOpFactory;
}

// --- Several bodies ---------------------------------------------------------------------------------------------

static ZavRiloShapeExtVectorialOperator* VectorialOf(const ZavRiloShapeOperator& op) {
  return dynamic_cast<ZavRiloShapeExtVectorialOperator*>(op.GetLiveImplementation());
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
