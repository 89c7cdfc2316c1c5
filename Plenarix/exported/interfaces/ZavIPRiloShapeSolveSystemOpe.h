#pragma once
#include "ZavIPRiloShapeVectorialOperator.h"

// Lets the bodies of a system share their cells; see ZavRiloShapeSolveSystemOpe.h.
// clang-format off
#define ZavIPRiloShapeSolveSystemOpeMethods(METHOD) \
  METHOD(void, DisableDrawClosure, ())
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeSolveSystemOpe, ZavIPRiloShapeVectorialOperator);
