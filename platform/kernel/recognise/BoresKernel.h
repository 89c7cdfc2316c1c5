#pragma once
// Recognises round holes that no closed border inside a face tells.

#include "FormFeaturesKernel.h"

inline namespace kernel {

// Holes that are drilled over an edge of the body, and those that cross others as wide as they are: each piece is one.
// Their walls go all around, with a sharp border at either end, or a bottom; or at least half around, where a side of
// the body or another hole cuts into them. Leaves out what `forms` has as a hole, unless that ends at a step of one
// that it has not: then the whole is here.
std::vector<FormFeature> RecogniseBores(const FaceGraph& graph, const std::vector<FormFeature>& forms);

// These, and the holes among `forms` in which nothing stands: around the hub of a wheel is none that can be filled.
std::vector<FormFeature> RoundHoles(const FaceGraph& graph, const std::vector<FormFeature>& forms);

// Edges that hang together at their corners, as one border each. Edges are told by their links in the graph.
std::vector<std::vector<int>> BorderLoops(const FaceGraph& graph, const std::vector<int>& links);

}  // namespace kernel
