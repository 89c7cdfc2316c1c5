#pragma once
#include "ZavIPJexTopOperator.h"

// Recognises the features of a plain body; see ZavBRepToDRepOperator.h.
#define ZavIPJexBRepToDRepOperatorMethods(METHOD)
ZAV_INTERFACE(ZavIPJexBRepToDRepOperator, ZavIPJexTopOperator);
