#pragma once
#include <Geom_Surface.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// A face that gets longer may reach beyond the end of its free-form surface, which goes on there as it ends. The
// kernel's checks pass that, but its booleans lose such a face: a drill would leave the solid as it is. These faces get
// a surface of the same form that reaches as far as they do. Looks at the faces that `before` does not hold, and at
// others only where they lie on the same surface.
KernelResult WithSurfacesThatReach(const TopoDS_Shape& shape, const TopoDS_Shape& before);

// A piece of a surface between parameters.
struct SurfacePiece {
  Handle(Geom_Surface) surface;
  double left, right, below, above;
};

// The surface itself, or one with the same parameters that goes on as it ends and reaches as far as the piece. The
// kernel's booleans fail at edges that lie beyond the ends of their curves.
Handle(Geom_Surface) SurfaceThatReaches(const SurfacePiece& piece);

// The sides of threads, twisted bars and other screws may end where their surface does. They get one that winds on
// beyond both ends, as far again, but no more than one turn: so the screw goes on exactly when a solid gets longer.
KernelResult WithScrewsThatGoOn(const TopoDS_Shape& solid);

}  // namespace kernel
