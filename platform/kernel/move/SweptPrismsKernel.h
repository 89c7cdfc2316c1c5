#pragma once
// The space that changed faces sweep over: prisms along walls, and what lies between walls that lean or are round.

#include <TopTools_DataMapOfShapeShape.hxx>

#include "ChangeKernel.h"
#include "CombineKernel.h"

inline namespace kernel {

struct SweptSpace {
  TopoDS_Shape region;
  BooleanKind kind;  // whether it is added or taken away
};

// Flat faces that move along the walls around them, or with them, sweep over prisms, whatever they run into on their
// way; what stands on them may lean. One prism for each changed face, to be added or taken away in this order: what
// follows behind counts last. Empty when some faces do anything else.
struct SweptPrism {
  SweptSpace space;
  TopTools_DataMapOfShapeShape next;  // where the face and its edges get to
  std::vector<TopoDS_Edge> seams;     // that part what continues one wall
};
std::vector<SweptPrism> SweptPrisms(FaceChanges& changes, const TopoDS_Shape& solid);
// Leaves out what was there before between the ways of opposite faces: a pocket that passes over a hole does not fill
// it.
void SparePassed(std::vector<SweptPrism>& prisms, const TopoDS_Shape& solid);

}  // namespace kernel
