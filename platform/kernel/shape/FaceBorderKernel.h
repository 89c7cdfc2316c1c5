#pragma once
// Gives faces new borders on the surface that they have.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>
#include <functional>
#include <vector>

class gp_Pnt;
class gp_Pnt2d;

inline namespace kernel {

using RunningEdges =
    std::vector<TopoDS_Edge>;  // a closed wire in running order, material on the left seen from outside

// Empty when the wire does not run through all its edges.
RunningEdges RunningEdgesOf(const TopoDS_Face& face, const TopoDS_Wire& wire);

// A face on the surface of another one. `kept` are wires of faces on that surface, as those faces hold them. New edges
// get their images on the surface, each continuing the one before; `hint` gives parameters near a point, for borders
// without any known edge. Null when an edge does not lie on the surface.
TopoDS_Face FaceWithBorders(const TopoDS_Face& like, const std::vector<TopoDS_Shape>& kept,
                            const std::vector<RunningEdges>& borders,
                            const std::function<gp_Pnt2d(const gp_Pnt&)>& hint);

}  // namespace kernel
