#pragma once
#include "FaceGraph.h"

inline namespace kernel {

// Edges that hang together at their corners, as one border each. Edges are told by their links in the graph.
std::vector<std::vector<int>> BorderLoops(const FaceGraph& graph, const std::vector<int>& links);

}  // namespace kernel
