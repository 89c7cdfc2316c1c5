#pragma once
// Bevels along any edge, where the kernel's builder finds none, or a lopsided one.
// Solids to cut bevels with.

#include <optional>

#include "BevelSectionsKernel.h"
#include "FaceGraph.h"
#include "ResultKernel.h"

inline namespace kernel {

struct SweptWedge {
  KernelResult whole;               // its history leads here from the bevels
  std::vector<TopoDS_Face> bevels;  // one for each stretch
};

// What a bevel takes off, or fills: its sections all along the stretches, and `beyond` so many widths both ends where
// these are open. Refused where an edge that is no arc is bent tighter than the bevel is wide.
SweptWedge WedgeAlong(const std::vector<Stretch>& stretches, bool isRing, const Widths& widths, double beyond);
// The same on a leaning side, where corners that are no true arcs may be as tight.
SweptWedge WedgeAlong(const Slope& slope, bool isRing, const Widths& widths, double beyond);

// Takes a wedge off all along the ribbon's first edge and those that follow on smoothly, or fills the corner where they
// are inner edges. The bevel meets each side as far from the edge as asked, whatever the angle there. Nothing where the sides are
// too small or too tightly bent for that, or where the edges end in a corner that tells no end. `upToGround`: that of
// an outer edge may run into what its sides stand on.
std::optional<KernelResult> BevelAlong(const TopoDS_Shape& solid, const FaceGraph& graph, const ChamferRibbon& ribbon,
                                       bool upToGround = false);

}  // namespace kernel
