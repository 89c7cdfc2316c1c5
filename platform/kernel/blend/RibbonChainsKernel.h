#pragma once
// Chains of edges as the kernel's builder of fillets and bevels needs them.

#include "BlendKernel.h"
#include "FaceGraph.h"
#include "KernelBasics.h"

inline namespace kernel {

// The edge and those that run on from it with hardly a bend, as the corner of a moulded part does below its parting
// line: a round or bevel takes them along. Just the edge where none does.
std::vector<TopoDS_Edge> BentChain(const FaceGraph& graph, const TopoDS_Edge& edge);

// The solid with free forms below the faces beside chains that bend. Between planes the kernel's builder lays a
// cylinder for each edge of such a chain, and these miss each other; between free forms it rolls a ball. Nothing where
// no chain bends.
std::optional<KernelResult> WithFreeSides(const TopoDS_Shape& solid, const FaceGraph& graph,
                                          const std::vector<FilletRibbon>& ribbons);

// A round that is built along one piece of such an edge runs on over the groove and the other piece. Built along both
// at once, it would leave a lip in the groove. So the other pieces come in a group of their own, for what then still
// has an edge. One group where there are none.
std::vector<std::vector<FilletRibbon>> GroupsOverGrooves(const TopoDS_Shape& solid, const FaceGraph& graph,
                                                         const std::vector<FilletRibbon>& ribbons);

// The builder of chamfers measures across a curve that it makes of all edges of a chain, and between two arcs of one
// ellipse it gets that wrong: the chamfer becomes narrower there, by up to a thirtieth. Arcs of one spline it joins
// exactly. Writes into the edges of the chain; an InputGuard puts them back.
void MakeGuideSmooth(const std::vector<TopoDS_Edge>& chain);

}  // namespace kernel
