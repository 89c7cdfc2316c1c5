#pragma once
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Pnt2d.hxx>
#include <optional>

inline namespace kernel {

// Where the kernel, too, would look for a point inside a face, but much sooner: half of all the time of a small move
// went there. Nothing where the border does not run in lines and arcs on the surface, or where its corners are close.
std::optional<gp_Pnt2d> InnerParameterBetweenLines(const TopoDS_Face& face);
// Whether a point that is not on the border lies inside it. Nothing in the same cases.
std::optional<bool> IsBetweenLines(const TopoDS_Face& face, const gp_Pnt2d& at);
// What `BRepTools::OuterWire` finds, but soon where a flat face has a thousand holes and lists its outline first.
TopoDS_Wire OuterWireOf(const TopoDS_Face& face);

}  // namespace kernel
