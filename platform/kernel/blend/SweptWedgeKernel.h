#pragma once
// Solids to cut bevels with.

#include "BevelSectionsKernel.h"
#include "ResultKernel.h"

inline namespace kernel {

struct SweptWedge {
  KernelResult whole;               // its history leads here from the bevels
  std::vector<TopoDS_Face> bevels;  // one for each stretch
};

// What a bevel takes off, or fills: its sections all along the stretches, and `beyond` so many widths both ends where
// these are open. Refused where an edge that is no arc is bent tighter than the bevel is wide.
SweptWedge WedgeAlong(const std::vector<Stretch>& stretches, bool isRing, double length, double beyond);
// The same on a leaning side, where corners that are no true arcs may be as tight.
SweptWedge WedgeAlong(const Slope& slope, bool isRing, double length, double beyond);

}  // namespace kernel
