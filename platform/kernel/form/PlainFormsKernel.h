#pragma once
#include <TopoDS_Shape.hxx>

inline namespace kernel {

// Gives flat faces planes and straight edges lines, where an algorithm left them as free forms. Works on the shape
// itself, which must be new; what it shares with `before` stays as it is.
void MakeFormsPlain(const TopoDS_Shape& fresh, const TopoDS_Shape& before);
// The same for arcs, which get circles.
void MakeArcsRound(const TopoDS_Shape& fresh, const TopoDS_Shape& before);

}  // namespace kernel
