#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// Rounds corners of skins; see ZavRiloShapeCornerFaceOpe.h.
// clang-format off
#define ZavIPRiloShapeCornerFaceOpeMethods(METHOD)                                                   \
  METHOD(void, AppendVertex, (const ZavListPtrZavVertex& vertices, double radius), vertices, radius) \
  METHOD(void, AppendVertex, (ZavVertex* vertex, double radius), vertex, radius)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeCornerFaceOpe, ZavIPRiloShapeModifyFaceOperator);
