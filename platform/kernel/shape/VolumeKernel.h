#pragma once
// What the faces of a solid enclose, right also under free-form faces.

#include <GProp_GProps.hxx>
#include <TopoDS_Shape.hxx>

inline namespace kernel {

// Volume, centre and inertia. The kernel's own measure takes a free-form face as one smooth piece and can be a hundredth
// off; its adaptive one can run without end. This one looks at each piece between knots and stops at a fixed depth.
GProp_GProps EnclosedBy(const TopoDS_Shape& shape);

}  // namespace kernel
