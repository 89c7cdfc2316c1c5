#pragma once
// Changes the border of a skin where several of its faces lie on one surface.

#include <TopoDS_Edge.hxx>
#include <functional>

#include "ResultKernel.h"

inline namespace kernel {

// An edge that runs on beyond one of its ends, as it is oriented, where its curve does. Free forms stay.
TopoDS_Edge Lengthened(const TopoDS_Edge& edge, bool atStart, double length);

// The faces beside these edges change as if they were one, and are parted again afterwards: the edges end where the new
// border is. Refused where they don't part it.
KernelResult ChangeAsOneFace(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& between,
                             const std::function<KernelResult(const KernelResult& whole)>& change);

}  // namespace kernel
