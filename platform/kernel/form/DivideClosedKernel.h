#pragma once
// Divides faces and edges that close on themselves.

#include <TopoDS_Edge.hxx>

#include "ResultKernel.h"

class ShapeUpgrade_ShapeDivide;

inline namespace kernel {

bool HasClosedFace(const TopoDS_Shape& shape);  // with an edge that lies on it twice
bool HasClosedEdge(const TopoDS_Shape& shape);

// One split point each: a full round becomes two halves.
KernelResult DivideFaces(const TopoDS_Shape& shape);
KernelResult DivideEdges(const TopoDS_Shape& shape);
// Runs another of the kernel's dividing tools and mends what these leave behind.
KernelResult DivideBy(ShapeUpgrade_ShapeDivide& divider, const TopoDS_Shape& shape);

// Pieces of a divided surface come on trimmed copies. They are to know the whole of it, but each keeps its own copy:
// the kernel takes an edge between two pieces of one surface for a seam. Faces of the input can lie on such a surface,
// too, and share edges with the pieces: those keep their images there.
void UntrimSurfaces(const TopoDS_Shape& before, const TopoDS_Shape& after);

// The kernel's tools leave new edges without the marks that others have, approximate their images too roughly, and let
// pieces of an approximated edge stray further than their tolerances, and those of their ends, say.
void CompleteEdges(const TopoDS_Shape& before, const TopoDS_Shape& after);

// How far the images of an edge stray from its curve.
double DeviationOf(const TopoDS_Edge& edge);

// Takes all images of an edge away, also those on surfaces that it has left: they would stray from a new curve.
void DropImages(const TopoDS_Edge& edge);

}  // namespace kernel
