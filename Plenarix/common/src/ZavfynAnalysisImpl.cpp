/*
 * Runs an operator on one body through ZavPersistentExtTopOperator, and adds trace marks, a title
 * for dumps and a test for interruption. Both constructors replace the base's context with a
 * ZavfynPersistentContext. RunInside passes that context to a nested operator and brings an
 * interruption back into it, where IsStopped looks for it.
 */
#include "ZavfynAnalysisImpl.h"

#include "ZavGeoFactory.h"
#include "ZavHoxIsUnderXJW.h"
#include "ZavHoxOutput.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentOperator.h"
#include "ZavfynContext.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

ZavfynAnalysisImpl::ZavfynAnalysisImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body)
    : ZavPersistentExtTopOperator(factory, ZavListPtrZavBody{&body}, data.GetSoftwareConfiguration()) {
  ReplacePersistentContext(std::make_unique<ZavfynPersistentContext>(factory, this, GetSoftwareConfiguration()));
}

ZavfynAnalysisImpl::ZavfynAnalysisImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavPersistentBody& body,
                                       ZavPersistentCellInfra& infra)
    : ZavPersistentExtTopOperator(factory, ZavListPtrZavPersistentBody{&body}, data.GetSoftwareConfiguration(),
                                  &infra) {
  ReplacePersistentContext(std::make_unique<ZavfynPersistentContext>(factory, this, GetSoftwareConfiguration()));
}

int ZavfynAnalysisImpl::RunOperator() {
  constexpr int Begins = 4, Ends = 5;
  // Number 0, the default, means no trace; any other gets mark 4 before the base run and 5 after
  // it.
  if (GetTraceNumber()) FYNTraceLevel1or2(GetTraceNumber(), Begins);
  const int status = ZavPersistentExtTopOperator::RunOperator();
  if (GetTraceNumber()) FYNTraceLevel1or2(GetTraceNumber(), Ends);
  return status;
}

int ZavfynAnalysisImpl::RunInside(ZavPersistentOperator& op) {
  ZavPersistentBody* unused;
  const int status = GetPersistentCellInfra()->RunSameInfraOperator(&op, unused, GetPersistentContext());
  // Done whatever the status is, so that IsStopped of this operator also learns of an interruption
  // inside the nested one.
  op.GetPersistentOperatorImpl()->TransfertInterruptionToOtherContext(GetPersistentContext());
  return status;
}

bool ZavfynAnalysisImpl::IsStopped() const {
  return GetPersistentContext()->IsInterrupted(false, -1);
}

bool ZavfynAnalysisImpl::IsWatched() {
  return ZavMathDebug::integerGetEnv("AUTO_PARTITIONING_DEBUG_MODE") != 0 && !ZavHoxIsUnderXJW::IsUnderXJW();
}

const ZavTolerance& ZavfynAnalysisImpl::GetTolerance() const {
  // Without a factory the default tolerance stands in.
  return GetFactory() ? *GetFactory()->GetTolerance() : ZavGetDefaultTolerance();
}

void ZavfynAnalysisImpl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavPersistentExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void ZavfynAnalysisImpl::Dump(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator::Dump(output);
  // The title is declared first because the rule takes its length from it: 5 characters give 5
  // signs.
  const std::string title = GetTitle(), line(title.size(), '=');
  output << line << "\n" << title << "\n" << line << "\n";
}
