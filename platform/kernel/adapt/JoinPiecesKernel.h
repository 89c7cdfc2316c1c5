#pragma once
// Pieces that are to be one face.

#include <Geom_Surface.hxx>
#include <TopoDS_Face.hxx>
#include <optional>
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

// Makes one face of the pieces of each, on the surface that it gets; two halves where it closes on itself. What lay
// between them is gone: edges, and corners in the middle of an edge. Where only flat faces meet, edges and corners go
// where their planes do, if that is no farther than `within`; all others stay, with tolerances that reach the new
// surfaces. Pieces that make no sound face stay as they are: `left` gets them.
KernelResult JoinPieces(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& faces, double within,
                        std::vector<TopoDS_Face>& left);

// The same for one of them, also where it is a single face or keeps its halves. Nothing where it makes no sound face.
std::optional<KernelResult> JoinedOn(const TopoDS_Shape& solid, const FaceRenewal& face, double within);

// The solid without corners in the middle of an edge, but for those that it had before.
KernelResult WithoutLoneCorners(const TopoDS_Shape& solid, const TopoDS_Shape& before, double within);

}  // namespace kernel
