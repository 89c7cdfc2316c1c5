#pragma once
#include "ZavIPRiloShapeOperator.h"

// Makes one valid body of several; see ZavRiloShapeValidateOpe.h.
// clang-format off
#define ZavIPRiloShapeValidateOpeMethods(METHOD) \
  METHOD(void, DisableDrawClosure, ())
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeValidateOpe, ZavIPRiloShapeOperator);
