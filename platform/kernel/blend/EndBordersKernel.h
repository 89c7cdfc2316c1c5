#pragma once
// The borders of faces on which fillets and chamfers end. The kernel's builder makes them longer or shorter, and fails
// where it gets beyond the beginning of a circle or the end of a spline. What is written into the edges here, an
// InputGuard puts back.

#include <vector>

#include "FaceGraph.h"
#include "ResurfaceKernel.h"

inline namespace kernel {

// Links that are not among the edges and have an end within reach of their corners, as the way there runs along links.
std::vector<int> BordersBeside(const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges, double reach);

// Lets the circles of arcs begin on their far side.
void TurnArcs(const FaceGraph& graph, const std::vector<int>& borders);

// Lets splines run on where their faces meet, by so much at each end. False: there is none.
bool LengthenSplines(const FaceGraph& graph, const std::vector<int>& borders, double length);

// Beside a wall that leans, a round ends on a plane in an ellipse that begins just where the round touches the wall. By
// a rounding error, as solids from files have them, it begins a little earlier, and the builder looks for it a whole
// turn farther on. These are the planes without such errors.
std::vector<SurfaceChange> ExactEnds(const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges);

}  // namespace kernel
