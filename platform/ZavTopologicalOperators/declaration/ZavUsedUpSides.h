#pragma once
#include <vector>

#include "SwallowedWallKernel.h"

class ZavBody;

// Where two rounds or bevels meet that the body's features know to lack the side between them. None without features.
std::vector<UsedUpSide> ZavUsedUpSides(const ZavBody& body);
