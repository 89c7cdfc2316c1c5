#pragma once
#include "ZavIPRiloShapeVectorialOperator.h"

// The direct edits; see ZavRiloShapeModifyFaceOperator.h.
// clang-format off
#define ZavIPRiloShapeModifyFaceOperatorMethods(METHOD) \
  METHOD(void, AddSelectedCellsFromBody, (const ZavListPtrZavCell& cells, ZavBody* body), cells, body)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeModifyFaceOperator, ZavIPRiloShapeVectorialOperator);
