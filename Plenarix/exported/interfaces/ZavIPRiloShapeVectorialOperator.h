#pragma once
#include "ZavIPRiloShapeOperator.h"

// Live operators that work on several bodies; see ZavRiloShapeOperator.h.
// clang-format off
#define ZavIPRiloShapeVectorialOperatorMethods(METHOD)              \
  METHOD(void, GetBodyResults, (ZavListPtrZavBody& bodies), bodies) \
  METHOD(void, GetBodyInputs, (ZavListPtrZavBody& bodies), bodies)  \
  METHOD(ZavHoxJournalList*, GetBodyJournal, ())
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeVectorialOperator, ZavIPRiloShapeOperator);
