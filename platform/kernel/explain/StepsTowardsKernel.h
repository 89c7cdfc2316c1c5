#pragma once
// Takes a solid, which is nearly right, to another one: by features that were found already, or by new ones.

#include <optional>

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

// A piece that one solid has and the other has not, as turned about an axis, a part of the way or all around. With
// those faces of the solid that belong to it. Nothing unless the turned feature has nearly the whole piece and, apart
// from it, leaves the solid as it is: what it `adds` lies within, what it takes away beside it.
struct TurnedPiece {
  Revolution turn;
  double left = 0;  // volume of the piece that it has not
};
std::optional<TurnedPiece> TurnedPieceOf(const TopoDS_Shape& piece, bool adds, const TopoDS_Shape& solid,
                                         const FaceGraph& graph);

}  // namespace kernel
