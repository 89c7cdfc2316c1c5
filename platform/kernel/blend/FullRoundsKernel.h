#pragma once
// Rounds along both edges of a rim that are half as wide as that: nothing is left between them.

#include <functional>
#include <optional>

#include "BlendKernel.h"
#include "FaceGraph.h"
#include "PocketsAsideKernel.h"

inline namespace kernel {

// Sides of the solid that two strips fill from one border to the other. The kernel's builder has no border for either
// round there, and may search without end.
std::vector<TopoDS_Face> SidesFilledBy(const FaceGraph& graph, const std::vector<StripBeside>& strips);
// The same by one strip that reaches right to the far border.
std::vector<TopoDS_Face> SidesFilledByOne(const FaceGraph& graph, const std::vector<StripBeside>& strips);

// `build` gets rounds that are a hair smaller; what they leave of such sides goes afterwards, and they get their own
// radii. Nothing where more is left of a side.
std::optional<KernelResult> FilletWholeRims(
    const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<FilletRibbon>& ribbons,
    const std::vector<TopoDS_Face>& filled,
    const std::function<std::optional<KernelResult>(const std::vector<FilletRibbon>&)>& build);

// The same for one bevel, as wide on both sides, that reaches right to the far border of one.
std::optional<KernelResult> ChamferWholeSide(
    const TopoDS_Shape& solid, const FaceGraph& graph, const ChamferRibbon& ribbon,
    const std::function<std::optional<KernelResult>(const ChamferRibbon&)>& build);

}  // namespace kernel
