#pragma once
// Edges that a shallow groove has divided.

#include "BlendKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// A round that is built along one piece of such an edge runs on over the groove and the other piece. Built along both
// at once, it would leave a lip in the groove. So the other pieces come in a group of their own, for what then still
// has an edge. One group where there are none.
std::vector<std::vector<FilletRibbon>> GroupsOverGrooves(const TopoDS_Shape& solid, const FaceGraph& graph,
                                                         const std::vector<FilletRibbon>& ribbons);

}  // namespace kernel
