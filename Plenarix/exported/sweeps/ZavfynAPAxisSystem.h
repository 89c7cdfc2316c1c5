#pragma once
#include "ZavMathPoint.h"

// An origin and three directions. A direction may be null, where nothing tells one side from the other.
struct ZavfynAPAxisSystem {
  ZavMathPoint origin;
  ZavMathVector directions[3];
};
