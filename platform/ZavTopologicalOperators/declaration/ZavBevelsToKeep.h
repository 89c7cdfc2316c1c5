#pragma once
#include <vector>

#include "ReintersectKernel.h"

class ZavBody;

// The chamfers that the body's features know, and the cones around its ends, for changes that they are to follow. None
// without features. Where chamfers come off and return, the cones still go along.
std::vector<BevelToKeep> ZavBevelsToKeep(const ZavBody& body, bool chamfersFollow = true);
