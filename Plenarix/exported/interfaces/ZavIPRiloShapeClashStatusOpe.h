#pragma once
#include <memory>

#include "ZavIPJexAdvancedOperator.h"

class ZavRiloShapeClashStatus;

// Finds the clashes that an edit caused; see ZavRiloShapeClashStatusOpe.h.
// clang-format off
#define ZavIPRiloShapeClashStatusOpeMethods(METHOD) \
  METHOD(std::shared_ptr<ZavRiloShapeClashStatus>, GetClashStatus, () const)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeClashStatusOpe, ZavIPJexAdvancedOperator);
