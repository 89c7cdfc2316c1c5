#pragma once
#include <TopoDS_Shape.hxx>

inline namespace kernel {

// Whether a shape from a file can be walked over at all: parts lie in wholes of a higher kind, have an orientation that
// there is, and faces, edges and corners have their geometry. The kernel's reader builds whatever the file says, and its
// algorithms follow it. Says nothing about whether the shape is sound.
bool IsWellFormed(const TopoDS_Shape& shape);

}  // namespace kernel
