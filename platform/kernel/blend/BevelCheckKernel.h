#pragma once
// What the kernel's builder of bevels gets wrong without a word.

#include "BlendKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

bool IsSymmetric(const ChamferRibbon& ribbon);  // as wide on both sides

// Whether an arc is bent as tightly as the bevel is wide, so that this ends in a tip there, which the builder refuses.
// Throws where an edge is as tight that is no true arc, nor one on a slope: there is no surface for the bevel, and to
// try takes long.
bool HasTip(const FaceGraph& graph, const ChamferRibbon& ribbon);

// Where other bevels close the corner at the end of an edge, the builder stops at them and leaves a ledge.
bool LeavesLedge(const TopoDS_Shape& before, const KernelResult& result, const std::vector<ChamferRibbon>& ribbons);

// Between round faces that meet at a small angle, or change it, the builder may take more from one side than from the
// other. Compares with what was asked for; whether an edit kept the widths of features is asked where these are known.
// `within` is a share of the width.
bool KeepsWidths(const TopoDS_Shape& before, const FaceGraph& graph, const std::vector<ChamferRibbon>& ribbons,
                 const KernelResult& result, double within);

// Whether the solid lost or gained more than there can be between its new faces and the edges, which lie no deeper than
// `reach`: borders that should have stayed have moved.
bool TakesTooMuch(const TopoDS_Shape& before, const KernelResult& result, double reach);

}  // namespace kernel
