#pragma once
#include <TopoDS_Shape.hxx>

inline namespace kernel {

// The way back from normal form, for solids that leave: round faces and edges that close on themselves become whole
// again. What cannot be joined soundly stays in pieces.
TopoDS_Shape WholeFaces(const TopoDS_Shape& solid);

}  // namespace kernel
