#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// Faces that do not pass the kernel's check. Very large shapes are not looked at.
std::vector<TopoDS_Shape> FaultyFaces(const TopoDS_Shape& shape);

// Borders that cross themselves by a little, as files have them where short edges meet: their ends take in what lies
// between. No face or edge comes or goes. A shape that has none, or that cannot be mended so, is returned as it is.
KernelResult WithBordersMended(const TopoDS_Shape& shape, const std::vector<TopoDS_Shape>& faulty);

// Corners that reach far around though all edges end right there, as builders of fillets leave them: every face that
// gets new borders there would pass for damaged. They reach as far as their edges need.
KernelResult WithCornersInReach(const TopoDS_Shape& shape);

}  // namespace kernel
