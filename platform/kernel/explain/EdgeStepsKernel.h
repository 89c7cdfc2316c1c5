#pragma once
// Explains rounded and bevelled edges as features of their own.

#include "RevolutionsKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

// What each round or bevel took off its edge, or put into its corner: extruded along straight edges, turned part of the
// way about the axis of others. Whole circles belong to what was turned. Of corner patches those of a ball are turned,
// too; others belong to no edge.
struct EdgeSteps {
  std::vector<Extrusion> straight;
  std::vector<Revolution> turned;
};
EdgeSteps StepsAtEdges(const FaceGraph& graph);
std::vector<TopoDS_Face> FacesOfEdgeSteps(const FaceGraph& graph);  // the rounds and bevels that these explain

}  // namespace kernel
