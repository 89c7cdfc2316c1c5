#pragma once
#include "ZavIPRiloShapeVectorialOperator.h"

// Runs several operators as one; see ZavRiloShapeRunnerOpe.h.
// clang-format off
#define ZavIPRiloShapeRunnerOpeMethods(METHOD)                                                         \
  METHOD(void, SetAllBodySystemsInSession, (const ZavListPtrZavRiloShapeBodySystem& systems), systems) \
  METHOD(void, SetVariationalMode, ())
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeRunnerOpe, ZavIPRiloShapeVectorialOperator);
