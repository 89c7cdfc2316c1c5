#pragma once
#include "ZavIPJexFeatureTree.h"
#include "ZavIPJexTopOperator.h"

// Works out how a plain solid could have been built; see ZavRefeatureOpe.h.
// clang-format off
#define ZavIPJexRefeatureOpeMethods(METHOD) \
  METHOD(ZavIPJexFeatureTree*, GetFeatureTree, ())
// clang-format on
ZAV_INTERFACE(ZavIPJexRefeatureOpe, ZavIPJexTopOperator);
