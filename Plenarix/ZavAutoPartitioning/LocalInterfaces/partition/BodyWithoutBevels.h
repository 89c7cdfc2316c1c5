#pragma once
#include "ZavfynAnalysisImpl.h"

// As far as they go. Null when it has none, or keeps them. Stays the caller's.
ZavBody* MakeBodyWithoutBevels(ZavfynAnalysisImpl& run, ZavBody& body);
