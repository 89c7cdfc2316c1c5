#pragma once
// Small steps, as measured or translated solids have them: the faces on both sides nearly continue each other.

#include <TopoDS_Face.hxx>
#include <optional>

#include "ResultKernel.h"

inline namespace kernel {

// Takes faces off whose neighbours would never meet, but lie within `deviation` of one surface: the smaller ones go
// over to the surface of the largest. Nothing when there is no such step, or when the faces stay in spite of it.
std::optional<KernelResult> RemoveStep(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces,
                                       double deviation);

}  // namespace kernel
