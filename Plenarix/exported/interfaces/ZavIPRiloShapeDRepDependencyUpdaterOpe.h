#pragma once
#include "ZavIPRiloShapeOperator.h"

// Takes features off for an edit of the caller's, and puts them back; see ZavRiloShapeDRepDependencyUpdaterOpe.h.
// clang-format off
#define ZavIPRiloShapeDRepDependencyUpdaterOpeMethods(METHOD) \
  METHOD(void, SetAllowRemovePattern, (bool allow), allow)    \
  METHOD(void, AppendIntermediateBody, (ZavBody* body, ZavHoxJournalList* journal), body, journal)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeDRepDependencyUpdaterOpe, ZavIPRiloShapeOperator);
