#pragma once
#include <optional>
#include <vector>

#include "BlendKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// The edge and those that run on from it with hardly a bend, as the corner of a moulded part does below its parting
// line: a round or bevel takes them along. Just the edge where none does.
std::vector<TopoDS_Edge> BentChain(const FaceGraph& graph, const TopoDS_Edge& edge);

// The solid with free forms below the faces beside chains that bend. Between planes the kernel's builder lays a
// cylinder for each edge of such a chain, and these miss each other; between free forms it rolls a ball. Nothing where
// no chain bends.
std::optional<KernelResult> WithFreeSides(const TopoDS_Shape& solid, const FaceGraph& graph,
                                          const std::vector<FilletRibbon>& ribbons);

}  // namespace kernel
