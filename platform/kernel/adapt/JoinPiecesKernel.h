#pragma once
#include "PiecesKernel.h"

inline namespace kernel {

// Makes one face of the pieces of each, on the surface that it gets; two halves where it closes on itself. What lay
// between them is gone: edges, and corners in the middle of an edge. Where only flat faces meet, edges and corners go
// where their planes do, if that is no farther than `within`; all others stay, with tolerances that reach the new
// surfaces. Pieces that make no sound face stay as they are: `left` gets them.
KernelResult JoinPieces(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& faces, double within,
                        std::vector<TopoDS_Face>& left);

// The solid without corners in the middle of an edge, but for those that it had before.
KernelResult WithoutLoneCorners(const TopoDS_Shape& solid, const TopoDS_Shape& before, double within);

}  // namespace kernel
