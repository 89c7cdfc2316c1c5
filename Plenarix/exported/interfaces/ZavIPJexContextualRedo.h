#pragma once
#include "ZavIPJexFeature.h"
#include "ZavIPJexTopOperator.h"

// Tells where a feature that was taken off sits on another body; see ZavContextualRedoOpe.h.
// clang-format off
#define ZavIPJexContextualRedoMethods(METHOD)        \
  METHOD(ZavIPJexFeature*, GetContextualFeature, ()) \
  METHOD(ZavBody*, GetContextualLocation, ())
// clang-format on
ZAV_INTERFACE(ZavIPJexContextualRedo, ZavIPJexTopOperator);
