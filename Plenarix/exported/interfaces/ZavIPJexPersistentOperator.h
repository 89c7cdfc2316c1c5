#pragma once
#include "ZavIPJexTopOperator.h"

// An operator that can run inside a larger edit.
#define ZavIPJexPersistentOperatorMethods(METHOD)
ZAV_INTERFACE(ZavIPJexPersistentOperator, ZavIPJexTopOperator);
