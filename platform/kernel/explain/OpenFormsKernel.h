#pragma once
// Recognises what is open at a side and so has no closed border of its own: slots, steps, bevels.

#include "RevolutionsKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

// The solid is taken as a block, or as one of its own outer pads, that lost connected pieces. Each piece is explained
// as one or more prisms that lie wholly inside it; one that cannot be explained exactly is left out, and so are holes
// and pockets, which RecogniseForms finds.
struct OpenForms {
  std::vector<Extrusion> stock;  // the block, unless a single face of the body tells it
  std::vector<Extrusion> cuts;
};
// A body that a single pad explains, such as a rail, lost nothing, unless grooves and steps in its outline count.
OpenForms RecogniseOpenForms(const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<FormFeature>& forms,
                             bool countsOutline = false);
// Such a cut goes through the whole block, also where that is higher than the body beside the cut, as above a plate
// with pads. This is the part of it between the ends of its own walls, down to its floor.
Extrusion WithinItsWalls(Extrusion cut, const FaceGraph& graph);

// What takes another solid, which is nearly this one, to it: to cut away and to put on, piece by piece.
struct Differences {
  std::vector<Extrusion> straight;
  std::vector<Revolution> turned;
};
Differences DifferencesBetween(const TopoDS_Shape& other, const TopoDS_Shape& solid, const FaceGraph& graph);

}  // namespace kernel
