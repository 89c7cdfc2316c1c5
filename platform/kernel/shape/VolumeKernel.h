#pragma once
// What the faces of a solid enclose, and how large they are; right also for free forms.

#include <GProp_GProps.hxx>
#include <TopoDS_Shape.hxx>

#include "GainKernel.h"

inline namespace kernel {

// Volume, centre and inertia. The kernel's own measure takes a free-form face as one smooth piece and can be a
// hundredth off; its adaptive one can run without end. This one looks at each piece between knots and stops at a fixed
// depth.
GProp_GProps EnclosedBy(const TopoDS_Shape& shape);
// How much more of it one solid has than another, from the faces that only one of them has: as exact, and far quicker
// where they share most.
double VolumeGained(const FacesOfTwo& exchanged);

// Area, centre and inertia of the faces themselves. The kernel's own measure takes 20 ms for a free-form round, and is
// as far off there.
GProp_GProps MeasuredSkin(const TopoDS_Shape& shape);

}  // namespace kernel
