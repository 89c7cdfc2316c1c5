#pragma once
// Makes wires longer than they are, or shorter.

#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// Extends an open wire beyond one of its end vertices, smoothly; a negative length cuts it back.
KernelResult ExtendWire(const TopoDS_Wire& wire, const TopoDS_Vertex& end, double length, int continuity = 2);

}  // namespace kernel
