#pragma once
#include "OperatorIdentifiers.h"
#include "ZavHoxnull.h"
#include "ZavRiloShapeFrame.h"
#include "ZavRiloShapeModifyFaceOperator.h"

// How the fronts of the public direct edits find their implementation.
template <class Impl>
Impl* ZavImplementationOf(const ZavRiloShapeModifyFaceOperator& front) {
  auto* implementation = static_cast<Impl*>(front.RequireExtensible());
  if (!implementation) ZavHoxnull();
  return implementation;
}
// The one that answers questions on the last run.
template <class Impl>
const Impl* ZavLastRunOf(const ZavRiloShapeModifyFaceOperator& front) {
  const auto* run = static_cast<const Impl*>(front.GetLastRun());
  if (!run) ZavHoxnull();
  return run;
}

// Operators that get their bodies with their inputs.
template <class Front, class Impl>
std::unique_ptr<Front> ZavCreateRiloShapeWithoutBody(ZavGeoFactory* factory, const ZavTopData* data) {
  if (!factory || !data) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(factory, *data, std::make_unique<Impl>(factory, data->GetSoftwareConfiguration()));
}
