/*
 * Runs an operator through an implementation that works in an infrastructure, and tells afterwards
 * why a run failed or what it could not keep. RunOperator clears the infrastructure's last error
 * and warning, runs the base and notes a failure there. The getters below read them back through
 * GetLastRun, which subclasses may redirect. This clearing and noting takes place only when the
 * implementation owns its infrastructure; within a larger edit the notes stay as they are and
 * errors pass to the caller.
 */
#include "ZavPersistentOperator.h"

#include "ZavError.h"
#include "ZavHoxnull.h"
#include "ZavMessageCatalogue.h"
#include "ZavPersistentCellInfra.h"
#include "ZavTopOpInError.h"
#include "ZavfynContext.h"

ZavPersistentOperator::ZavPersistentOperator(ZavGeoFactory* factory, const ZavTopData& data,
                                             std::unique_ptr<ZavPersistentExtTopOperator> implementation)
    : ZavTopOperator(factory, data, std::move(implementation)) {}

ZavHoxVirtualMetaClass& ZavPersistentOperator::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavPersistentOperator", &ZavTopOperator::StaticMetaClass());
  return metaClass;
}

// The cast is unchecked. It holds because the constructor takes no other kind of implementation,
// so whatever RequireExtensible gives in a subclass must be of this kind too.
ZavPersistentExtTopOperator* ZavPersistentOperator::GetPersistentOperatorImpl() const {
  return static_cast<ZavPersistentExtTopOperator*>(RequireExtensible());
}

// Without a last run the base answers, which asks the operator's own implementation and reports
// the null condition if there is none.
ZavBody* ZavPersistentOperator::GetResult() {
  ZavPersistentExtTopOperator* run = GetLastRun();
  return run ? run->GetResult() : ZavTopOperator::GetResult();
}
void ZavPersistentOperator::DumpOutput(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator* run = GetLastRun();
  run ? run->DumpOutput(output) : ZavTopOperator::DumpOutput(output);
}
int ZavPersistentOperator::CheckOutput(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator* run = GetLastRun();
  return run ? run->CheckOutput(output) : ZavTopOperator::CheckOutput(output);
}
ZavPersistentBody* ZavPersistentOperator::GetResultPersistentBody() const {
  const ZavPersistentExtTopOperator* run = GetLastRun();
  if (!run) ZavHoxnull();
  return run ? run->GetResultPersistentBody() : nullptr;
}

void ZavPersistentOperator::EnableInterrupt(InterruptCheck check) {
  const ZavPersistentExtTopOperator* implementation = GetPersistentOperatorImpl();
  ZavfynPersistentContext* context = implementation ? implementation->GetPersistentContext() : nullptr;
  if (!context) return ZavHoxnull();
  // An empty check has to be passed on as an empty callback. Wrapped in the lambda below it would
  // look like a set one and fail when called.
  if (!check) return context->SetInterruptCallback({});
  // The context adds its own progress to the checkpoint, cast to int. The lambda holds a plain
  // pointer, so it does not keep the context alive.
  context->SetInterruptCallback([context, check = std::move(check)](int checkpoint) {
    return check(checkpoint, static_cast<int>(context->GetProgress()));
  });
}

void ZavPersistentOperator::ReadInputBodies(ZavListPtrZavBody& toCopy, ZavListPtrZavBody& notToCopy) const {
  const ZavPersistentExtTopOperator* implementation = GetPersistentOperatorImpl();
  if (!implementation) return ZavHoxnull();
  implementation->GetInputBodies(toCopy, notToCopy);
}

// --- Refusals ---------------------------------------------------------------------------------------------------

int ZavPersistentOperator::RunOperator() {
  ZavPersistentExtTopOperator* implementation = GetPersistentOperatorImpl();
  // An infrastructure that belongs to a larger edit may hold notes of earlier steps, so they are
  // not cleared here.
  if (!implementation || !implementation->OwnsInfra()) return ZavTopOperator::RunOperator();
  // Nothing is run when the previous result still serves: its journal is copied to the caller's,
  // if there is one, and the last error and warning stay as they were.
  if (implementation->ResultFromPreviousResult()) {
    if (GetJournal()) implementation->GetJournalForLastResult()->Duplicate(GetJournal());
    return 0;
  }
  ZavPersistentCellInfra& infra = *implementation->GetPersistentCellInfra();
  // Cleared before the run, so that what the getters find later stems from this run.
  infra.CleanLastError();
  infra.SetLastWarning(std::unique_ptr<ZavError>());
  try {
    const int status = ZavTopOperator::RunOperator();
    if (status == 0)
      infra.CleanLastError();  // of ways that were tried in vain
    else if (!infra.GetLastError())
      infra.SetLastError("InternalOperator");
    // A status other than 0 comes with a last error here, at least "InternalOperator", so callers
    // can rely on GetLastError after a failure.
    return status;
  } catch (const ZavError& error) {
    // What was noted on the way says more than the error that ended the run.
    if (!infra.GetLastError()) infra.SetLastError(error.Clone());
    // The infrastructure keeps a clone, because the caught error ends with its handling.
    // RunOrRefuse turns the rethrown error into a status.
    throw;
  }
}

int ZavPersistentOperator::RunOrRefuse() {
  const ZavPersistentExtTopOperator* implementation = GetPersistentOperatorImpl();
  try {
    // The qualified call bypasses overrides. An override of RunOperator that calls RunOrRefuse
    // would otherwise call itself without end.
    return ZavPersistentOperator::RunOperator();
  } catch (const ZavError&) {
    // Without an own infrastructure RunOperator has noted nothing, so a bare 1 would lose the
    // reason.
    if (!implementation || !implementation->OwnsInfra()) throw;
    return 1;  // the last error tells
  }
}

static const ZavPersistentCellInfra* InfraOf(const ZavPersistentOperator& op) {
  const ZavPersistentExtTopOperator* run = op.GetLastRun();
  return run ? run->GetPersistentCellInfra() : nullptr;
}
// Gives the getters of cells something to refer to when there is no infrastructure.
static const ZavListPtrZavCell NoCells;

const ZavError* ZavPersistentOperator::GetLastError() const {
  const auto* infra = InfraOf(*this);
  return infra ? infra->GetLastError() : nullptr;
}
std::string ZavPersistentOperator::GetLastErrorText() const {
  return GetLastError() ? ZavMessageText(*GetLastError()) : std::string();
}
const ZavListPtrZavCell& ZavPersistentOperator::GetLastErrorCells() const {
  const auto* infra = InfraOf(*this);
  return infra ? infra->GetLastErrorCells() : NoCells;
}
const ZavError* ZavPersistentOperator::GetLastWarning() const {
  const auto* infra = InfraOf(*this);
  return infra ? infra->GetLastWarning() : nullptr;
}
std::string ZavPersistentOperator::GetLastWarningText() const {
  return GetLastWarning() ? ZavMessageText(*GetLastWarning()) : std::string();
}
const ZavListPtrZavCell& ZavPersistentOperator::GetLastWarningCells() const {
  const auto* infra = InfraOf(*this);
  return infra ? infra->GetLastWarningCells() : NoCells;
}
// A last error makes the answer false even if the base finds result and journal in order. The
// answer can also be false with a null reason, when the result is missing but no error was noted.
bool ZavPersistentOperator::HasConsistentResult(const ZavError*& reason) const {
  const bool consistent = ZavTopOperator::HasConsistentResult(reason);
  reason = GetLastError();
  return consistent && !reason;
}
// Joins the last warning with the diagnoses of the implementation. With a last warning W and
// diagnoses A and B the answer is W, with A and B appended.
std::unique_ptr<ZavTopOpInError> ZavPersistentOperator::GetWarning() const {
  std::unique_ptr<ZavTopOpInError> diagnosed = ZavTopOperator::GetWarning();
  const ZavError* last = GetLastWarning();
  if (!last) return diagnosed;
  const auto* known = dynamic_cast<const ZavTopOpInError*>(last);
  // A copy is made because diagnoses are appended to it and the infrastructure's own warning must
  // not change. A ZavTopOpInError brings its cells along; for other kinds only key and catalogue
  // carry over, and the cells come from the infrastructure.
  auto warning = known ? std::make_unique<ZavTopOpInError>(*known)
                       : std::make_unique<ZavTopOpInError>(last->GetKey(), last->GetCatalogue());
  if (!known) warning->SetCells(GetLastWarningCells());
  if (diagnosed)
    for (const auto& diagnosis : diagnosed->GetDiagnoses()) warning->AppendDiagnosis(diagnosis);
  return warning;
}
