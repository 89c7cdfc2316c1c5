#pragma once
#include <vector>

#include "ReintersectKernel.h"

class ZavBody;

// The chamfers that the body's features know, for changes that they are to follow. None without features.
std::vector<BevelToKeep> ZavBevelsToKeep(const ZavBody& body);
