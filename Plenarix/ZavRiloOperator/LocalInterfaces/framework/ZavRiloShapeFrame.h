#pragma once
#include <memory>

#include "ZavHoxnull.h"
#include "ZavRiloInfra.h"
#include "ZavTopData.h"
#include "ZavfynTrace.h"

// Creates implementation and front in one step: on a body of a running edit when an infrastructure is given with it,
// else on a plain body. Null, with a note, when one of the given objects is missing.
template <class Front, class Impl, class... Arguments>
std::unique_ptr<Front> ZavCreateRiloShape(int traceNumber, ZavGeoFactory* factory, const ZavTopData* data,
                                          ZavPersistentBody* body, ZavRiloInfra* infra, const Arguments&... arguments) {
  if (!factory || !data || !body || !infra) return ZavHoxnull(), nullptr;
  if (traceNumber) FYNTraceLevel1or2(traceNumber, 0);
  auto front = std::make_unique<Front>(factory, *data,
                                       std::make_unique<Impl>(factory, ZavListPtrZavPersistentBody{body},
                                                              data->GetSoftwareConfiguration(), *infra, arguments...));
  if (traceNumber) FYNTraceLevel1or2(traceNumber, 1);
  return front;
}

template <class Front, class Impl, class... Arguments>
std::unique_ptr<Front> ZavCreateRiloShape(int traceNumber, ZavGeoFactory* factory, const ZavTopData* data,
                                          ZavBody* body, const Arguments&... arguments) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  if (traceNumber) FYNTraceLevel1or2(traceNumber, 0);
  auto front = std::make_unique<Front>(
      factory, *data,
      std::make_unique<Impl>(factory, ZavListPtrZavBody{body}, data->GetSoftwareConfiguration(), arguments...));
  if (traceNumber) FYNTraceLevel1or2(traceNumber, 1);
  return front;
}
