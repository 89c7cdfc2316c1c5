#pragma once
// Holes, pockets and bosses that stand in the middle of the faces around them: when they go, these faces only lose
// borders. Any number of them closes in one pass.

#include <BRepTools_History.hxx>
#include <vector>

#include "FaceNet.h"

inline namespace kernel {

// For each group of connected faces whether it went so; the others are left alone.
std::vector<bool> DropInnerBorders(FaceNet& net, const std::vector<std::vector<int>>& groups,
                                   BRepTools_History& history);

}  // namespace kernel
