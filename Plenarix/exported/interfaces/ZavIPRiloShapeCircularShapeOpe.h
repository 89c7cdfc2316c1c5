#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// Bulges faces with a round border; see ZavRiloShapeCircularShapeOpe.h.
// clang-format off
#define ZavIPRiloShapeCircularShapeOpeMethods(METHOD)   \
  METHOD(void, SetRadiusValue, (double radius), radius) \
  METHOD(void, SetHeightValue, (double height), height) \
  METHOD(double, GetRadiusValue, () const)              \
  METHOD(double, GetHeightValue, () const)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeCircularShapeOpe, ZavIPRiloShapeModifyFaceOperator);
