#pragma once
#include "Expectation.h"

// The first moved face that is not where it should be; null without one.
const ZavFace* FindAstrayFace(const Expectation& expected, const ChangeReport& change);
