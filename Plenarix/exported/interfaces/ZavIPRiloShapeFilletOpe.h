/*
 * Rounds edges along ribbons that are added one at a time. Both methods return an HRESULT, so a
 * caller can check each ribbon and the safe mode separately.
 */
#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// Names the type of the owner that accompanies a ribbon.
class ZavRiloShapeExtTopOperator;

// Rounds edges; see ZavRiloShapeFilletOpe.h.
// clang-format off
#define ZavIPRiloShapeFilletOpeMethods(METHOD)                                                                  \
  METHOD(HRESULT, AppendRibbon, (ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner), ribbon, owner) \
  METHOD(HRESULT, SetMultiRibbonSafeMode, (bool safe), safe)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeFilletOpe, ZavIPRiloShapeModifyFaceOperator);
