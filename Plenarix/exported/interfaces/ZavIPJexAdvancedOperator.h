#pragma once
#include "ZavIPJexTopOperator.h"

// An operator that looks at bodies instead of editing them.
#define ZavIPJexAdvancedOperatorMethods(METHOD)
ZAV_INTERFACE(ZavIPJexAdvancedOperator, ZavIPJexTopOperator);
