/*
 * Collects the ribbons along which edges are chamfered. Only the single AppendRibbon takes an
 * owner and returns an HRESULT; AppendRibbons reports nothing, and GetRibbons fills a list that
 * the caller supplies.
 */
#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// Used as a pointer in AppendRibbon, so the name is enough.
class ZavRiloShapeExtTopOperator;

// Breaks edges by chamfers; see ZavRiloShapeChamferOpe.h.
// clang-format off
#define ZavIPRiloShapeChamferOpeMethods(METHOD)                                                                    \
  METHOD(HRESULT, AppendRibbon, (ZavDynChamferRibbon* ribbon, ZavRiloShapeExtTopOperator* owner), ribbon, owner)   \
  METHOD(void, AppendRibbons, (const ZavListPtrZavDynChamferRibbon& ribbons), ribbons)                             \
  METHOD(void, GetRibbons, (ZavListPtrZavDynChamferRibbon& ribbons), ribbons)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeChamferOpe, ZavIPRiloShapeModifyFaceOperator);
