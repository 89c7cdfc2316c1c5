#pragma once
// Rounds and bevels for which the kernel's builder would search without end, or follow edges that are not there, and
// bevels that it gets wrong without a word.

#include "BlendKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// The edges to work on with all that they run on to smoothly, each of them once.
std::vector<std::vector<TopoDS_Edge>> ChainsOf(const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges);

// Refuses edges that are none of the solid's, or do not lie between two of its faces.
void CheckEdges(const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges);

// Where a side is too narrow for the ball, this rolls over its far border. The builder never finds its way past a joint
// of two such faces, or of two edges of one: it gives up, or follows an edge or a face that is not there.
void RefuseLostAtJoint(const FaceGraph& graph, const FilletRibbon& ribbon);

// A ball that touches the flat sides of an edge farther away than the solid reaches: the builder follows faces there
// that are none.
void RefuseTooLarge(const FaceGraph& graph, const FilletRibbon& ribbon);

// Around a corner that is rounded at 3, a round of 3 is a piece of a sphere. The builder knows that of planes,
// cylinders and cones; on other surfaces it searches without end for a place where the way of the ball has a length.
void RefuseEndless(const FaceGraph& graph, const FilletRibbon& ribbon);

// Where a round beside an end of the edge is smaller by a hair, as in a file that keeps few digits, the builder
// searches for the piece between them for a minute, and finds none. The radius to take instead: that of the other
// round.
double RadiusBesideRounds(const FaceGraph& graph, const FilletRibbon& ribbon);

// Whether the round or bevel would end just in a corner of a side, as above a slot that is cut up to there. The builder
// takes such a corner for the start of either edge that meets there, and one of the two ends the process.
bool EndsInCorner(const FaceGraph& graph, const FilletRibbon& ribbon);
bool EndsInCorner(const FaceGraph& graph, const ChamferRibbon& ribbon);

bool IsSymmetric(const ChamferRibbon& ribbon);  // as wide on both sides

// Whether an arc is bent as tightly as the bevel is wide, so that this ends in a tip there, which the builder refuses.
// Throws where an edge is as tight that is no true arc, nor one on a slope: there is no surface for the bevel, and to
// try takes long.
bool HasTip(const FaceGraph& graph, const ChamferRibbon& ribbon);

// Where other bevels close the corner at the end of an edge, the builder stops at them and leaves a ledge.
bool LeavesLedge(const TopoDS_Shape& before, const KernelResult& result, const std::vector<ChamferRibbon>& ribbons);

// Between round faces that meet at a small angle, or change it, the builder may take more from one side than from the
// other. Compares with what was asked for; whether an edit kept the widths of features is asked where these are known.
// `within` is a share of the width.
bool KeepsWidths(const TopoDS_Shape& before, const FaceGraph& graph, const std::vector<ChamferRibbon>& ribbons,
                 const KernelResult& result, double within);

// Whether a round or bevel goes on beyond an end of a straight edge, which is wrong where something stands on the face
// that ends it there, and elsewhere if it gets as `far`: where the edge stands out by less than the ribbon is wide from
// a longer one beside it, the builder takes all of that corner off, too. Beyond a shallow groove it may go on along the
// same line.
bool RunsOnBesideItsEdge(const FaceGraph& graph, const KernelResult& result, const std::vector<TopoDS_Edge>& edges,
                         double far);

// Whether the solid lost or gained more than there can be between its new faces and the edges, which lie no deeper than
// `reach`: borders that should have stayed have moved.
bool TakesTooMuch(const TopoDS_Shape& before, const KernelResult& result, double reach);

}  // namespace kernel
