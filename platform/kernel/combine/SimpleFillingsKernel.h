#pragma once
// Fillings that need no free form.

#include "FillWireKernel.h"

inline namespace kernel {

// The wire on the one surface that it continues all around. Null when there are several, or a free-form one.
TopoDS_Shape FillOnCommonSurface(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts);

// A part of a ball over a circle, which the faces around meet smoothly, all at one angle. Null for other wires.
TopoDS_Shape DomeOver(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts);

}  // namespace kernel
