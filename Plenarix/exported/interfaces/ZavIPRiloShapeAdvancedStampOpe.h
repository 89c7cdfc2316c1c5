#pragma once
#include "ZavIPRiloShapeOperator.h"

// Builds a stamp from its top; see ZavRiloShapeAdvancedStampOpe.h.
#define ZavIPRiloShapeAdvancedStampOpeMethods(METHOD)
ZAV_INTERFACE(ZavIPRiloShapeAdvancedStampOpe, ZavIPRiloShapeOperator);
