#pragma once
// Makes edges and faces from curves, and gives faces new borders on the surface that they have.

#include <Geom_BSplineCurve.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>
#include <functional>
#include <vector>

#include "SheetKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

TopoDS_Edge EdgeAlong(const CurvePiece& piece, const TopoDS_Vertex& from, const TopoDS_Vertex& to,
                      double tolerance = VertexSize);
// The spline that has each point at its parameter; null where there is none. With one parameter more than points, it
// comes back to the first one there.
Handle(Geom_BSplineCurve) SplineThrough(const std::vector<gp_Pnt>& points, const std::vector<double>& parameters);
// The flat face between a corner and an arc beside it: what a round leaves of a sharp edge, cut across.
TopoDS_Face FaceBeyondArc(const gp_Pnt& corner, const gp_Pnt& from, const gp_Pnt& over, const gp_Pnt& to);

using RunningEdges =
    std::vector<TopoDS_Edge>;  // a closed wire in running order, material on the left seen from outside

// A face with other borders, each as it runs around the forward face. They know the surface already.
TopoDS_Face WithWires(const TopoDS_Face& face, const std::vector<TopoDS_Shape>& wires);

// Empty when the wire does not run through all its edges.
RunningEdges RunningEdgesOf(const TopoDS_Face& face, const TopoDS_Wire& wire);

// A face on the surface of another one. `kept` are wires of faces on that surface, as those faces hold them. New edges
// get their images on the surface, each continuing the one before; `hint` gives parameters near a point, for borders
// without any known edge: if not told otherwise, those that the old border has there. Null when an edge does not lie on
// the surface.
TopoDS_Face FaceWithBorders(const TopoDS_Face& like, const std::vector<TopoDS_Shape>& kept,
                            const std::vector<RunningEdges>& borders,
                            const std::function<gp_Pnt2d(const gp_Pnt&)>& hint = {});

}  // namespace kernel
