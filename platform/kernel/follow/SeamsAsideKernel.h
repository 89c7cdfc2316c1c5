#pragma once
#include <optional>

#include "ChangeKernel.h"
#include "ResultKernel.h"

inline namespace kernel {

// A round surface is divided somewhere, as it would close on itself otherwise. Holes and branches that stand on such a
// seam can neither slide off it nor get another size there. Divides the surfaces below changed faces where nothing of
// that kind stands. Flat neighbours on one plane become one face, as a change would drag the edge between them over
// what stands there. Nothing when there is no such seam, or no such place. `atCorners`: also below what stands across
// an edge, where a seam ends in a corner with it.
std::optional<KernelResult> WithSeamsAside(const FaceChanges& changes, const TopoDS_Shape& solid, bool atCorners);

// The same for round surfaces that are divided right at a corner. Nothing when there are none.
std::optional<KernelResult> WithSeamsAwayFrom(const TopoDS_Shape& solid, const FaceGraph& graph,
                                              const std::vector<TopoDS_Vertex>& corners);

// Divides a face where one of its parameters, 0 or 1, has a value, or lies half a turn from there.
void DivideRound(KernelResult& result, const TopoDS_Face& face, int parameter, double at);

// Whether something on a ball does: what became of that may look in order without being sound.
bool StandsOnSeamOfBall(const FaceChanges& changes);

// The pole of a sphere can lie where it meets a flat face, as in half a ball. When that face moves away, the sphere has
// to go on beyond its pole, which its parameters do not allow. Gives such neighbours of changed faces a sphere with
// other poles, in two pieces where one would not do. Nothing when there are none.
std::optional<KernelResult> WithPolesAside(const FaceChanges& changes, const TopoDS_Shape& solid);

}  // namespace kernel
