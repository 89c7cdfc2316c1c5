#pragma once
// Chamfers and rounds where others reach into their strip.

#include <optional>

#include "BlendKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// Cuts a straight edge between flat faces off with a wedge, or fills the corner where it is an inner edge. Notches may
// have parted it into pieces: the bevel goes on behind them. Nothing for other edges, and for those that don't end
// square.
std::optional<KernelResult> ChamferByWedge(const TopoDS_Shape& solid, const FaceGraph& graph,
                                           const std::vector<TopoDS_Edge>& pieces, const ChamferRibbon& values);
// The same for a chain of such edges that bends a little at each corner, as at a parting line, with one length on all
// sides.
std::optional<KernelResult> ChamferOverBends(const TopoDS_Shape& solid, const FaceGraph& graph,
                                             const std::vector<TopoDS_Edge>& chain, double length);
// The same with a round.
std::optional<KernelResult> RoundOverBends(const TopoDS_Shape& solid, const FaceGraph& graph,
                                           const std::vector<TopoDS_Edge>& chain, double radius);
// One edge with a round, which may end exactly where another one begins.
std::optional<KernelResult> FilletByWedge(const TopoDS_Shape& solid, const FaceGraph& graph, const TopoDS_Edge& edge,
                                          double radius);

}  // namespace kernel
