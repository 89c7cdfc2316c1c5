#pragma once
#include "RevolutionsKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

// Of a round hole, which may have no straight wall.
Extrusion ExtrusionOfHole(const FormFeature& hole);

// A round hole as a designer draws it: drilled in one go through all walls and through the holes that cross it. It
// begins and ends on flat faces across it, at the highest place of round ones, and in the middle of another hole.
struct DrilledHole {
  FormFeature form;     // with all its pieces
  Extrusion extrusion;  // its profile is a circle; of one with steps the half-section, which turns about the axis
  gp_Ax1 axis;          // from the middle of its mouth inwards
};
std::vector<DrilledHole> DrilledHoles(const FaceGraph& graph, const std::vector<FormFeature>& forms);

// A hole as a table lists it: from the place where its axis runs in, to where it comes out or to the deepest one. What
// is drilled at a slant, or into a round side, reaches farther than that beside the axis.
struct HoleSpan {
  gp_Ax1 axis;  // inwards
  double depth;
};
HoleSpan SpanOnAxis(const FormFeature& hole, const HoleSpan& whole);

// A shaft as it was before holes were drilled along its axis.
Revolution WithoutHoles(const Revolution& shaft, const std::vector<DrilledHole>& holes);

}  // namespace kernel
