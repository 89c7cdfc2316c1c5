#pragma once
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Edge.hxx>
#include <functional>
#include <numbers>

#include "ResultKernel.h"

inline namespace kernel {

// The form in which the platform layer keeps every solid: no face and no edge closes on itself. A full circle is two
// arcs, a full cylinder or cone side two faces, a torus four, and no edge lies twice on one face. Equal solids come out
// with equal counts of faces; what is fine already stays the same object, and a solid that needs nothing is returned as
// it is. Two faces of one surface that meet at one of the edges to keep stay two.
KernelResult ToNormalForm(const TopoDS_Shape& shape, const TopTools_MapOfShape& edgesToKeep = {});

// The same for shapes from outside: throws KernelFailure where a sound solid would come out damaged, as one that
// touches itself along a line.
KernelResult ToNormalFormSoundly(const TopoDS_Shape& shape);

// Faces that reach round more than half of their surface become three: else what closes a gap in the ring that they
// make would have to close on itself, or to join two pieces that meet on its other side already.
KernelResult DivideWideFaces(const TopoDS_Shape& shape);

// Merges pieces of one surface across the edges between them, where the kernel can. What closes to a ring becomes two
// halves, and nothing reaches farther round its surface than `farthest`.
KernelResult WithoutSeams(const TopoDS_Shape& shape, const std::vector<TopoDS_Edge>& seams,
                          double farthest = std::numbers::pi);

// Merges pieces of one surface across all these edges, wherever that leaves sound faces.
KernelResult JoinedAcross(const TopoDS_Shape& shape, const std::vector<TopoDS_Edge>& seams);

// Edges between pieces of one plane, as a parting line leaves them.
std::vector<TopoDS_Edge> FlatSeamsOf(const TopoDS_Shape& shape);

// Brings a shape from outside into order before it enters: the solid out of a compound, closed shells made solids,
// material on the inner side, tolerances that fit the geometry; then the normal form.
// Throws KernelFailure when it holds no closed solid.
KernelResult ToSolid(const TopoDS_Shape& shape);

// Solids whose own orientation is reversed, and those that are told to be inside out, with their shells turned instead:
// who takes the solid or its faces by themselves must not find the material on the wrong side.
TopoDS_Shape WithTurnedShells(const TopoDS_Shape& shape,
                              const std::function<bool(const TopoDS_Shape&)>& isInsideOut = {});

// Raises the tolerances of a new edge and its ends to what its images on the faces need. Refuses when that is more than
// the length tolerance, the edge's own one or what the edge in whose place it comes may stray.
void AdmitDeviation(const TopoDS_Edge& edge, double allowed = 0);

}  // namespace kernel
