#pragma once
// Pieces that are to be one face.

#include <Geom_Surface.hxx>
#include <TopoDS_Face.hxx>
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
// How far its edges reach beside it.
double ReachOf(const TopoDS_Face& face);

}  // namespace kernel
