#pragma once
#include "ReintersectKernel.h"

// Puts surfaces under faces and leaves the edges where they are, with tolerances that reach both sides; no farther than
// allowed, or half as far again as before. Names the face that would lie farther off.
KernelResult PutUnder(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, double allowed);

// The plane, cylinder, cone, ball or torus that a free-form face is; null for others.
Handle(Geom_Surface) SimpleSurfaceOf(const TopoDS_Face& face);
