#pragma once
// Rounds that the kernel's builder refuses in one go, made one by one.

#include "BlendKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// Nothing where they are a single one, or where some of them would run on over edges that nobody named.
std::optional<KernelResult> FilletOneByOne(const TopoDS_Shape& solid, const FaceGraph& graph,
                                           const std::vector<FilletRibbon>& ribbons);

}  // namespace kernel
