#include "ZavRiloShapeOperator.h"

#include "ZavDeclOpFactory.h"
#include "ZavError.h"
#include "ZavHoxnull.h"
#include "ZavMessageCatalogue.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeExtVectorialOperator.h"
#include "ZavTopOpInError.h"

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

int ZavRiloShapeOperator::RunOperator() {
  const ZavPersistentExtTopOperator* implementation = GetPersistentOperatorImpl();
  if (!implementation || !implementation->OwnsInfra()) return ZavPersistentOperator::RunOperator();
  ZavPersistentCellInfra& infra = *implementation->GetPersistentCellInfra();
  infra.CleanLastError();
  infra.SetLastWarning(std::unique_ptr<ZavError>());
  int status = 1;
  try {
    status = ZavPersistentOperator::RunOperator();
    if (status != 0 && !infra.GetLastError()) infra.SetLastError("InternalOperator");
  } catch (const ZavError& error) {
    // What was noted on the way says more than the error that ended the run.
    if (!infra.GetLastError()) infra.SetLastError(error.Clone());
  }
  if (status == 0) infra.CleanLastError();  // of ways that were tried in vain
  return status;
}

static const ZavPersistentCellInfra* InfraOf(const ZavRiloShapeOperator& op) {
  const ZavPersistentExtTopOperator* implementation = op.GetPersistentOperatorImpl();
  return implementation ? implementation->GetPersistentCellInfra() : nullptr;
}
static const ZavListPtrZavCell NoCells;

const ZavError* ZavRiloShapeOperator::GetLastError() const {
  const auto* infra = InfraOf(*this);
  return infra ? infra->GetLastError() : nullptr;
}
std::string ZavRiloShapeOperator::GetLastErrorText() const {
  return GetLastError() ? ZavMessageText(*GetLastError()) : std::string();
}
const ZavListPtrZavCell& ZavRiloShapeOperator::GetLastErrorCells() const {
  const auto* infra = InfraOf(*this);
  return infra ? infra->GetLastErrorCells() : NoCells;
}
const ZavError* ZavRiloShapeOperator::GetLastWarning() const {
  const auto* infra = InfraOf(*this);
  return infra ? infra->GetLastWarning() : nullptr;
}
std::string ZavRiloShapeOperator::GetLastWarningText() const {
  return GetLastWarning() ? ZavMessageText(*GetLastWarning()) : std::string();
}
const ZavListPtrZavCell& ZavRiloShapeOperator::GetLastWarningCells() const {
  const auto* infra = InfraOf(*this);
  return infra ? infra->GetLastWarningCells() : NoCells;
}
bool ZavRiloShapeOperator::HasConsistentResult(const ZavError*& reason) const {
  const bool consistent = ZavPersistentOperator::HasConsistentResult(reason);
  reason = GetLastError();
  return consistent && !reason;
}
std::unique_ptr<ZavTopOpInError> ZavRiloShapeOperator::GetWarning() const {
  std::unique_ptr<ZavTopOpInError> diagnosed = ZavPersistentOperator::GetWarning();
  const ZavError* last = GetLastWarning();
  if (!last) return diagnosed;
  const auto* known = dynamic_cast<const ZavTopOpInError*>(last);
  auto warning = known ? std::make_unique<ZavTopOpInError>(*known)
                       : std::make_unique<ZavTopOpInError>(last->GetKey(), last->GetCatalogue());
  if (!known) warning->SetCells(GetLastWarningCells());
  if (diagnosed)
    for (const auto& diagnosis : diagnosed->GetDiagnoses()) warning->AppendDiagnosis(diagnosis);
  return warning;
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
