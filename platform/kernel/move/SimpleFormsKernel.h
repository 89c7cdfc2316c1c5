#pragma once
#include <TopoDS_Face.hxx>
#include <vector>

#include "ResultKernel.h"
#include "ResurfaceKernel.h"

inline namespace kernel {

// Free forms that are planes, cylinders and so on in truth end where their faces do, and bevels and rounds beside them
// follow badly. Describes these faces and as many rings around them as what they are; all others stay the same objects.
// Where the solid does not bear it, it stays as it is.
KernelResult WithSimpleForms(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, int rings = 2);

// The same with surfaces that the caller knows. What runs smoothly into these faces stays on its own.
KernelResult WithSurfaces(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes);

// Whether a flat face is stored as a free form: the system that wrote it does so with most faces.
bool IsFlatSpline(const TopoDS_Face& face);
// Describes all faces of a solid that has such ones as what they are; any other solid is returned as it is.
KernelResult WithoutFlatSplines(const TopoDS_Shape& solid);

}  // namespace kernel
