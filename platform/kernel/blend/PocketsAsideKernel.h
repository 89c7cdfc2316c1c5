#pragma once
#include <functional>
#include <optional>

#include "BlendKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// Where a hole or pocket reaches into the strip that a round takes of a flat side, as the inner corner of a tray does,
// the kernel's builder leads the round around it, and where it just touches the strip, it refuses. Fills such holes as
// deep as the round is, lets `round` do its work, and opens them again. Nothing where there are none.
std::optional<KernelResult> FilletOverPockets(
    const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<FilletRibbon>& ribbons,
    const std::function<KernelResult(const TopoDS_Shape&, const std::vector<FilletRibbon>&)>& round);

}  // namespace kernel
