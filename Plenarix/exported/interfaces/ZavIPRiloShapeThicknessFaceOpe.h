#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// Offsets faces, hollows bodies, makes solids of skins; see ZavRiloShapeThicknessFaceOpe.h.
// clang-format off
#define ZavIPRiloShapeThicknessFaceOpeMethods(METHOD)                                                             \
  METHOD(void, SetThicknessValue, (double value), value)                                                          \
  METHOD(double, GetThicknessValue, () const)                                                                     \
  METHOD(void, SetUpToSurface, (ZavBody* skin), skin)                                                             \
  METHOD(bool, GetUpToSurfaceSuccess, () const)                                                                   \
  METHOD(void, SetShellValues, (double value1, double value2), value1, value2)                                    \
  METHOD(void, SetThickSurfaceValues, (double value1, double value2, unsigned char smoothRibbon), value1, value2, \
         smoothRibbon)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeThicknessFaceOpe, ZavIPRiloShapeModifyFaceOperator);
