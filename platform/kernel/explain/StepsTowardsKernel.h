#pragma once
// Takes a solid, which is nearly right, to another one: by features that were found already, or by new ones.

#include <optional>

#include "PrismKernel.h"
#include "RevolutionsKernel.h"

inline namespace kernel {

// What a feature puts on or takes away.
struct SolidStep {
  TopoDS_Shape solid;
  bool adds = false;
};

// Cuts that leave `solid` as it is, and pads that lie within it: such steps fit into any tree. Few of them, those that
// do most first, and none that does only what the others do. Told by their places.
std::vector<std::size_t> StepsTowards(const TopoDS_Shape& solid, const TopoDS_Shape& made,
                                      const std::vector<SolidStep>& steps);

// How much of a shape lies within a solid, by places all over it: far sooner than a boolean would tell.
double RoughVolumeWithin(const TopoDS_Shape& shape, const TopoDS_Shape& solid);

// A piece that one solid has and the other has not, as turned about an axis, a part of the way or all around. With
// those faces of the solid that belong to it. Nothing unless the turned feature has nearly the whole piece and, apart
// from it, leaves the solid as it is: what it `adds` lies within, what it takes away beside it.
struct TurnedPiece {
  Revolution turn;
  double left = 0;  // volume of the piece that it has not
};
std::optional<TurnedPiece> TurnedPieceOf(const TopoDS_Shape& piece, bool adds, const TopoDS_Shape& solid,
                                         const FaceGraph& graph);

// One prism that has a whole piece and nothing of the solid beside it, whatever the ends of the piece look like: such
// as what two bevels leave between them in a corner. Where the piece lies on no face of the solid, the prism reaches on
// a little. Nothing when there is none.
std::optional<Prism> PrismAround(const TopoDS_Shape& piece, const TopoDS_Shape& solid);

}  // namespace kernel
