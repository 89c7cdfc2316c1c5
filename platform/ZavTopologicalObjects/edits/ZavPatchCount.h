#pragma once
#include "ZavBody.h"

// How much there is to work through on faces that are neither planes nor cylinders: their smooth patches, between
// knots. Algorithms look at each of them. 0 where there are no such faces.
int ZavCountPatches(const ZavBody& body);
