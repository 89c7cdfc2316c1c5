#pragma once
#include "ZavIPRiloShapeVectorialOperator.h"

// Solves clashes between bodies; see ZavRiloShapeSolveClashOpe.h.
// clang-format off
#define ZavIPRiloShapeSolveClashOpeMethods(METHOD) \
  METHOD(void, GetCreatedBodySystemList, (ZavListPtrZavRiloShapeBodySystem& systems), systems)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeSolveClashOpe, ZavIPRiloShapeVectorialOperator);
