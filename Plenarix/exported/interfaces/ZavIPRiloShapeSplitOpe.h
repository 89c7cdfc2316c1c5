#pragma once
#include "ZavDynSplitType.h"
#include "ZavIPRiloShapeModifyFaceOperator.h"

// Cuts a body with skins; see ZavRiloShapeSplitOpe.h.
// clang-format off
#define ZavIPRiloShapeSplitOpeMethods(METHOD)                                                                \
  METHOD(void, SetSplitInputData,                                                                            \
         (ZavDynSplitType type, ZavDynSelectionMode selection, ZavDynExtrapolationMode extrapolation), type, \
         selection, extrapolation)                                                                           \
  METHOD(void, GetPositiveDomainList, (ZavListPtrZavDomain& domains), domains)                               \
  METHOD(void, GetNegativeDomainList, (ZavListPtrZavDomain& domains), domains)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeSplitOpe, ZavIPRiloShapeModifyFaceOperator);
