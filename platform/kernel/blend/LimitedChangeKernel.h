#pragma once
// Changes of solids that end at a skin.

#include "BlendKernel.h"
#include "FaceGraph.h"
#include "SplitKernel.h"

inline namespace kernel {

// The solid changes on one side of the skin only; on the other one it stays as it was, and a step lies between them.
struct ChangeLimit {
  TopoDS_Shape skin;  // goes right through the solid
  KeptSide changing;
};

// With several limits, only what lies on the changing side of each changes. The history leads from the solid, and from
// what it has changed to.
KernelResult ChangeUpTo(const TopoDS_Shape& solid, const KernelResult& changed, const std::vector<ChangeLimit>& limits);

// A fillet that ends at faces across its way, or where their surfaces go on: beyond them the edges stay sharp. Faces
// that it does not pass change nothing.
KernelResult FilletUpTo(const TopoDS_Shape& solid, const FilletRibbon& ribbon, const std::vector<TopoDS_Face>& stops,
                        bool safe = true);

// Whether a bevel that does not run on has to end where its edges go on smoothly. Edges between the same surfaces are
// one: the halves of a rim.
bool EndsOnTheWay(const FaceGraph& graph, const ChamferRibbon& ribbon);
// Such a bevel, with an upright end at each of these places.
KernelResult ChamferUpToEnds(const TopoDS_Shape& solid, const FaceGraph& graph, const ChamferRibbon& ribbon);

}  // namespace kernel
