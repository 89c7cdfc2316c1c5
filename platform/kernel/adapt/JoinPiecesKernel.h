#pragma once
#include "PiecesKernel.h"

inline namespace kernel {

// Makes one face of the pieces of each, on the surface that it gets. What lay between them is gone: edges, and corners
// in the middle of an edge. Where only flat faces meet, edges and corners go where their planes do, if that is no
// farther than `within`; all others stay, with tolerances that reach the new surfaces. No face may close on itself.
KernelResult JoinPieces(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& faces, double within);

}  // namespace kernel
