#pragma once
#include <TopoDS_Edge.hxx>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// The solid without edges that are too short to be meant: the ends of each become one corner. The edges around it stay
// where they were, with tolerances that reach it, until their faces are made to meet anew.
KernelResult WithoutShortEdges(const TopoDS_Shape& solid, const std::vector<TopoDS_Edge>& edges);

}  // namespace kernel
