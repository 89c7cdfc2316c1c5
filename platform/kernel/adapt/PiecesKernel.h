#pragma once
// Pieces that are to be one face.

#include <Geom_Surface.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Vertex.hxx>
#include <gp_Pnt.hxx>
#include <vector>

#include "FaceGraph.h"
#include "ResultKernel.h"

inline namespace kernel {

// Pieces that are to be one face, or a single face; and the surface it gets.
struct FaceRenewal {
  std::vector<TopoDS_Face> pieces;
  Handle(Geom_Surface) surface;
};

// How far pieces of one face may lie apart, and by what angle (in radians) they may lean against each other.
struct PieceTolerance {
  double distance, angle;
};

// How far a face lies off a surface, at most.
double DistanceFrom(const TopoDS_Face& face, const Handle(Geom_Surface) & surface);

// Where pieces of one face meet its neighbours.
std::vector<gp_Pnt> CornersOf(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals);
// Those that are left in the middle of an edge, as it was too rough to be seen as one before.
std::vector<TopoDS_Vertex> LoneCorners(const FaceGraph& graph, const TopoDS_Shape& solid,
                                       const std::vector<gp_Pnt>& corners, const PieceTolerance& within);

// The solid without edges that are too short to be meant: the ends of each become one corner. The edges around it stay
// where they were, with tolerances that reach it, until their faces are made to meet anew.
KernelResult WithoutShortEdges(const TopoDS_Shape& solid, const std::vector<TopoDS_Edge>& edges);

}  // namespace kernel
