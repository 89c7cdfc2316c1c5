#pragma once
// Gaps that close without a search, any number of them in one pass. On a plate with dozens of holes and rounds, a
// search for each would build the same large faces again and again. Each step takes groups of connected faces off the
// net, and tells which of them went so; the others are left alone.

#include <BRepTools_History.hxx>
#include <vector>

#include "FaceNet.h"

inline namespace kernel {

// Holes, pockets and bosses that stand in the middle of the faces around them: when they go, these faces only lose
// borders.
std::vector<bool> DropInnerBorders(FaceNet& net, const std::vector<std::vector<int>>& groups,
                                   BRepTools_History& history);

// Rounds and bevels whose sides meet in a line or conic, with a plain end on either side of them. Where the sides would
// run through other faces, a ribbon stays for those who look closer, unless it returns (`forNow`). `onlyFlat` becomes
// false when other faces than flat ones have changed.
std::vector<bool> DropPlainRibbons(FaceNet& net, const std::vector<std::vector<int>>& groups, bool forNow,
                                   BRepTools_History& history, bool& onlyFlat);

}  // namespace kernel
