#pragma once
// Makes clean faces of pieces that lie a little off each other, as solids from converted meshes have them.

#include <TopoDS_Edge.hxx>

#include "JoinPiecesKernel.h"

inline namespace kernel {

// Edges between the pieces go, and corners that only they had. Faces that are not named stay on their surfaces; they do
// not follow. Where round faces miss touching their neighbours, the edges between them stay where they were, with
// tolerances that reach both; no farther than `gap`, or half as far again as before. Edges that are too short to be
// meant go on request. Names the face that would lie too far off. `left` gets the faces of the result that stay in
// pieces, as they would make no sound face.
KernelResult RenewFaces(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals,
                        const PieceTolerance& within, double gap, const std::vector<TopoDS_Edge>& shortEdges,
                        std::vector<TopoDS_Face>& left);

}  // namespace kernel
