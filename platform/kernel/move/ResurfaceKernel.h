#pragma once
#include "ReintersectKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

// Puts surfaces under faces and leaves the edges where they are, with tolerances that reach both sides; no farther than
// allowed, or half as far again as before. Names the face that would lie farther off.
KernelResult PutUnder(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, double allowed);

// Where the surface of a round form begins on the far side of its axis, so that the face does not lie across its seam.
gp_Ax3 FrameBehind(const SurfaceForm& form, const TopoDS_Face& face);
Handle(Geom_Surface) SurfaceOf(const SurfaceForm& form, const gp_Ax3& frame);  // null for free forms

// The plane, cylinder, cone, ball or torus that a free-form face is; null for others.
Handle(Geom_Surface) SimpleSurfaceOf(const TopoDS_Face& face);

}  // namespace kernel
