#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// Makes solids of open skins; see ZavRiloShapeCloseOperator.h.
// clang-format off
#define ZavIPRiloShapeCloseOperatorMethods(METHOD)                                        \
  METHOD(HRESULT, Append, (ZavBody* body, const ZavListPtrZavDomain& skins), body, skins) \
  METHOD(HRESULT, Append, (ZavBody* body, ZavDomain* skin), body, skin)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeCloseOperator, ZavIPRiloShapeModifyFaceOperator);
