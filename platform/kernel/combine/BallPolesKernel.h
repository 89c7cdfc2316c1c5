#pragma once
#include <TopoDS_Shape.hxx>
#include <functional>
#include <vector>

#include "CombineKernel.h"

inline namespace kernel {

// The kernel may lose the curve in which a ball meets another body, and would leave it in or out as a whole. False when
// points on the balls of two solids tell so.
bool BallsAreCombined(BooleanKind kind, const TopoDS_Shape& a, const TopoDS_Shape& b, const TopoDS_Shape& outcome);
// The same for what solids consist of once they have cut each other.
bool BallsPartCells(const std::vector<TopoDS_Shape>& solids, const TopoDS_Shape& cells);

// Combines shapes. Where that fails, whole balls among them are tried with their poles elsewhere.
KernelResult WithBallsTurned(const std::vector<TopoDS_Shape>& shapes,
                             const std::function<KernelResult(const std::vector<TopoDS_Shape>&)>& combine);

}  // namespace kernel
