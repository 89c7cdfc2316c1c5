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
