#pragma once
// Rounds for which the kernel's builder would search without end, or follow edges that are not there.

#include "BlendKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// Where a side is too narrow for the ball, this rolls over its far border. The builder never finds its way past a joint
// of two such faces, or of two edges of one: it gives up, or follows an edge or a face that is not there.
void RefuseLostAtJoint(const FaceGraph& graph, const FilletRibbon& ribbon);

// Around a corner that is rounded at 3, a round of 3 is a piece of a sphere. The builder knows that of planes,
// cylinders and cones; on other surfaces it searches without end for a place where the way of the ball has a length.
void RefuseEndless(const FaceGraph& graph, const FilletRibbon& ribbon);

}  // namespace kernel
