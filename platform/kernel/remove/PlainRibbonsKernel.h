#pragma once
// Rounds and bevels between two flat sides, with a plain end on either side of them, leave a straight edge. On a plate
// with dozens of them, a search for each would build the same large faces again and again.

#include <BRepTools_History.hxx>
#include <vector>

#include "FaceNet.h"

inline namespace kernel {

// Takes all groups of removed faces off the net that are such a ribbon, in one step, and tells which those are. Where
// the sides would run through other faces, a ribbon stays for those who look closer, unless it returns (`forNow`).
// `onlyFlat` becomes false when other faces than flat ones have changed.
std::vector<bool> DropPlainRibbons(FaceNet& net, const std::vector<std::vector<int>>& groups, bool forNow,
                                   BRepTools_History& history, bool& onlyFlat);

}  // namespace kernel
