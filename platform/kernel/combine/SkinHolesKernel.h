#pragma once
// Closes what is open in the middle of a skin.

#include <TopoDS_Edge.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// A skin on one ball, or one on a cylinder or cone that has more borders than its two ends, goes all around: longer at
// both ends by the length, but never beyond a tip. It is divided where the old one was. Null for any other skin.
KernelResult WholeTurnOf(const TopoDS_Shape& skin, double longer);

// Holes whose border edges are all among these are closed; without edges, all holes.
KernelResult WithoutHoles(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& border);

}  // namespace kernel
