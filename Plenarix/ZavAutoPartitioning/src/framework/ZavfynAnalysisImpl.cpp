/*
 * Sets up an analysis run on a single body, plain or persistent, and answers what the run asks
 * about interruption and tolerance. Both constructors replace the persistent context with a
 * ZavfynPersistentContext, and IsStopped later asks the context held by the operator.
 */
#include "ZavfynAnalysisImpl.h"

#include "ZavGeoFactory.h"
#include "ZavPersistentCellInfra.h"
#include "ZavfynContext.h"

ZavfynAnalysisImpl::ZavfynAnalysisImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body)
    : ZavPersistentExtTopOperator(factory, ZavListPtrZavBody{&body}, data.GetSoftwareConfiguration()) {
  // Done in the body because the context takes this operator and its configuration, which needs
  // the base class to be constructed.
  ReplacePersistentContext(std::make_unique<ZavfynPersistentContext>(factory, this, GetSoftwareConfiguration()));
}

ZavfynAnalysisImpl::ZavfynAnalysisImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavPersistentBody& body,
                                       ZavPersistentCellInfra& infra)
    : ZavPersistentExtTopOperator(factory, ZavListPtrZavPersistentBody{&body}, data.GetSoftwareConfiguration(),
                                  &infra) {
  ReplacePersistentContext(std::make_unique<ZavfynPersistentContext>(factory, this, GetSoftwareConfiguration()));
}

bool ZavfynAnalysisImpl::IsStopped() const {
  return GetPersistentContext()->IsInterrupted(false, -1);
}

const ZavTolerance& ZavfynAnalysisImpl::GetTolerance() const {
  // A run without a factory falls back on the default tolerance.
  return GetFactory() ? *GetFactory()->GetTolerance() : ZavGetDefaultTolerance();
}
