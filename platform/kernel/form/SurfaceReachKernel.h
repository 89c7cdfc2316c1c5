#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// A face that gets longer may reach beyond the end of its free-form surface, which goes on there as it ends. The
// kernel's checks pass that, but its booleans lose such a face: a drill would leave the solid as it is. These faces get
// a surface of the same form that reaches as far as they do. Looks at the faces that `before` does not hold, and at
// others only where they lie on the same surface.
KernelResult WithSurfacesThatReach(const TopoDS_Shape& shape, const TopoDS_Shape& before);

// The sides of threads, twisted bars and other screws may end where their surface does. They get one that winds on
// beyond both ends, as far again, but no more than one turn: so the screw goes on exactly when a solid gets longer.
KernelResult WithScrewsThatGoOn(const TopoDS_Shape& solid);

}  // namespace kernel
