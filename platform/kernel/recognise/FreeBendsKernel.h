#pragma once
#include "SweptFeaturesKernel.h"

// Parts of rings between two flat ends whose free-form sides do not tell how they turn: the ends do.
std::vector<Revolution> FreeBends(const FaceGraph& graph);
