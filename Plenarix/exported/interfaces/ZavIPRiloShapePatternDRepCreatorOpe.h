#pragma once
#include "ZavIPJexTopOperator.h"

// Declares a pattern that the caller has built; see ZavRiloShapePatternDRepCreatorOpe.h.
#define ZavIPRiloShapePatternDRepCreatorOpeMethods(METHOD)
ZAV_INTERFACE(ZavIPRiloShapePatternDRepCreatorOpe, ZavIPJexTopOperator);
