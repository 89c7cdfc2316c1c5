#pragma once
#include <TopoDS_Face.hxx>
#include <TopoDS_Shape.hxx>
#include <functional>
#include <vector>

#include "ResurfaceKernel.h"
#include "SheetKernel.h"

inline namespace kernel {

// Gives flat faces planes and straight edges lines, where an algorithm left them as free forms. Works on the shape
// itself, which must be new; what it shares with `before` stays as it is.
void MakeFormsPlain(const TopoDS_Shape& fresh, const TopoDS_Shape& before);
// The same for arcs, which get circles.
void MakeArcsRound(const TopoDS_Shape& fresh, const TopoDS_Shape& before);
// Gives an edge another curve, with images on the faces around it. False where it would not lie on them.
bool LeadAlong(const CurvePiece& piece, const TopoDS_Edge& edge, const TopTools_ListOfShape& faces);

// Many systems write planes, cylinders, cones, balls and tori as free forms. Where these are exact, they become what
// they are, and so do the lines and arcs between them; every border stays where it is. A solid that needs nothing is
// returned as it is.
KernelResult WithExactForms(const TopoDS_Shape& solid);
// The same for some faces, among which only those count that the kernel has swept, as it turns arcs into rings.
KernelResult WithExactSweeps(const TopoDS_Shape& shape, std::vector<TopoDS_Face> faces);

// Whether a surface is none of the simple kinds, or says so.
bool IsFree(const TopoDS_Face& face);

// The simple surfaces that free forms among the faces are, each within its tolerance. Halves of one surface stay on
// one.
std::vector<SurfaceChange> SimpleSurfacesOf(const std::vector<TopoDS_Face>& faces,
                                            const std::function<double(const TopoDS_Face&)>& toleranceOf);

// The solid with these surfaces below its edges, which stay where they are, and with plain lines and arcs where it
// bears them; as it is where it does not bear the surfaces. They may lie as far beside the edges as `allowed`.
KernelResult WithSurfacesBelowEdges(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes,
                                    double allowed);
// The same with those that it bears, where it does not bear all; with the faces that keep their surface.
KernelResult WithFittingSurfaces(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, double allowed,
                                 std::vector<TopoDS_Face>* left = nullptr);

}  // namespace kernel
