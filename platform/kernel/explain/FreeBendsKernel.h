#pragma once
#include "RevolutionsKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

// Parts of rings between two flat ends whose free-form sides do not tell how they turn: the ends do.
std::vector<Revolution> FreeBends(const FaceGraph& graph);

}  // namespace kernel
