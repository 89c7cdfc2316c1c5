#pragma once
#include <memory>

#include "OperatorIdentifiers.h"
#include "ZavHoxnull.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeModifyFaceOperator.h"
#include "ZavfynTrace.h"

// What the public direct edits have in common: how a front finds its implementation, and how both are made in one step,
// on a plain body or on a body of a larger edit. Null, with a note, when one of the given objects is missing.
template <class Impl>
Impl* ZavImplementationOf(const ZavRiloShapeModifyFaceOperator& front) {
  auto* implementation = static_cast<Impl*>(front.RequireExtensible());
  if (!implementation) ZavHoxnull();
  return implementation;
}

template <class Front, class Impl, class... Arguments>
std::unique_ptr<Front> ZavCreateRiloShapeMulti(int traceNumber, ZavGeoFactory* factory, const ZavTopData* data,
                                               ZavBody* body, const Arguments&... arguments) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  FYNTraceLevel1or2(traceNumber, 0);
  auto front = std::make_unique<Front>(
      factory, *data,
      std::make_unique<Impl>(factory, ZavListPtrZavBody{body}, data->GetSoftwareConfiguration(), arguments...));
  FYNTraceLevel1or2(traceNumber, 1);
  return front;
}

template <class Front, class Impl, class... Arguments>
std::unique_ptr<Front> ZavCreateRiloShapeMulti(int traceNumber, ZavGeoFactory* factory, const ZavTopData* data,
                                               ZavPersistentBody* body, ZavRiloInfra& infra,
                                               const Arguments&... arguments) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  FYNTraceLevel1or2(traceNumber, 0);
  auto front = std::make_unique<Front>(factory, *data,
                                       std::make_unique<Impl>(factory, ZavListPtrZavPersistentBody{body},
                                                              data->GetSoftwareConfiguration(), infra, arguments...));
  FYNTraceLevel1or2(traceNumber, 1);
  return front;
}
