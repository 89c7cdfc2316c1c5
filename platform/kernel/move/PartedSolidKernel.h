#pragma once
// Cuts a solid at a plane, so that one part can change without the other, and puts both together again.

#include "FaceGraph.h"
#include "KernelBasics.h"
#include "ReintersectKernel.h"

inline namespace kernel {

// Neighbours that a face runs on into.
std::set<int> SmoothlyBeside(const FaceGraph& graph, int face);
// Further pieces of flat sides, on the other side of rounds that run along both.
std::set<int> PiecesBehindRounds(const FaceGraph& graph, const std::set<int>& sides);

// All space above a plane that a solid can reach.
TopoDS_Shape SpaceAbove(const gp_Pln& plane, const TopoDS_Shape& solid);

// Whether others would go along: without what is off by now, all faces on one plane may have become one.
bool AreOneWithOthers(const FaceGraph& graph, const std::set<int>& moving, const BRepTools_History& steps);

// Flat faces that cannot move in the whole solid may do so in a part of it, to which the rest is joined again. Empty
// where none of this is in their way:
// - Grooves part a flat side, but not the rounds beside it, so that no round can follow one piece alone. What lies
//   beyond the walls of the grooves stays; these grow, and part the rounds, too.
// - A hinge stands flush with its wall, so that its round side touches that along a line and turns back. When the wall
//   moves inwards, nothing leads from there to its new place: what stands on it stays and gets a foot as high as the
//   way.
// - A parallel side lies a little higher or lower. Once the face gets past it, the step between them looks the other
// way.
std::optional<KernelResult> MoveInPart(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                       const gp_Trsf& motion, const std::vector<BevelToKeep>& bevels);

// The last resort where a free form runs on from a moved side and touches it in a part of their border only, such as a
// rounded case that ends in a round neck: it can neither follow nor stay in touch. It stays, and a step is left, while
// the rounds beside the side follow.
std::optional<KernelResult> MoveUpToFreeForms(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                              const gp_Trsf& motion, const std::vector<BevelToKeep>& bevels);

}  // namespace kernel
