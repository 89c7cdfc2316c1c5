/*
 * Holds what a run shares: factory, configuration, declarative behaviour, and one last error and
 * one last warning, each with its cells. Errors and warnings given by key are wrapped in a
 * ZavHoxInputError and passed to the overload that takes ownership, where the new one replaces the
 * former.
 */
#include "ZavJexBaseInfra.h"

#include "ZavJexSpecInfra.h"
#include "ZavTopOpInError.h"
#include "ZavTopOperator.h"

ZavJexBaseInfra::ZavJexBaseInfra(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration)
    : _Factory(factory), _Configuration(configuration) {}
// Defined where ZavJexSpecInfra.h is included, because destroying the owned object needs its
// complete type.
ZavJexBaseInfra::~ZavJexBaseInfra() = default;

void ZavJexBaseInfra::TransfertDRepBehavior(ZavTopOperator* op) const {
  if (op) op->SetDRepBehavior(_DRepBehavior);
}

void ZavJexBaseInfra::SetLastError(const std::string& key, const ZavListPtrZavCell& cells, const std::string& catalogue,
                                   int level) {
  SetLastError(std::make_unique<ZavHoxInputError>(key, catalogue), cells, level);
}

void ZavJexBaseInfra::SetLastError(std::unique_ptr<ZavError> error, const ZavListPtrZavCell& cells, int) {
  // Must come before the move, which leaves error null. Cells given by the caller win; those of
  // the error itself are used only when none are given.
  const auto* known = dynamic_cast<const ZavTopOpInError*>(error.get());
  _LastErrorCells = known && cells.IsEmpty() ? known->GetCells() : cells;
  _LastError = std::move(error);
}

bool ZavJexBaseInfra::LastErrorContains(const std::string& key) const {
  return _LastError && _LastError->GetKey() == key;
}

void ZavJexBaseInfra::CleanLastError() {
  // The typed null selects the overload for errors, as a bare nullptr could also be taken for a
  // key. Afterwards LastErrorContains is false for every key; the warning stays.
  SetLastError(std::unique_ptr<ZavError>());
}

void ZavJexBaseInfra::SetLastWarning(const std::string& key, const ZavListPtrZavCell& cells) {
  SetLastWarning(std::make_unique<ZavHoxInputError>(key), cells);
}

void ZavJexBaseInfra::SetLastWarning(std::unique_ptr<ZavError> warning, const ZavListPtrZavCell& cells) {
  _LastWarning = std::move(warning);
  _LastWarningCells = cells;
}

void ZavJexBaseInfra::SetSpecInfra(std::unique_ptr<ZavJexSpecInfra> specInfra) {
  _SpecInfra = std::move(specInfra);
}

void ZavJexBaseInfra::GetParameterList(int numOperatorId, ZavListPtrZavManifoldParameter& parameters) const {
  // Until SetSpecInfra has supplied an object, the list stays as the caller passed it.
  if (_SpecInfra) _SpecInfra->GetParameterList(numOperatorId, parameters);
}

void ZavJexBaseInfra::GetParameterList(const ZavManifold* owner, int numOperatorId,
                                       ZavListPtrZavManifoldParameter& parameters) const {
  if (_SpecInfra) _SpecInfra->GetParameterList(owner, numOperatorId, parameters);
}
