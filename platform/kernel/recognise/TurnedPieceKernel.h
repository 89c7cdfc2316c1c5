#pragma once
// Explains a piece that one solid has and another has not as turned about an axis, a part of the way or all around.

#include <optional>

#include "RevolutionsKernel.h"

inline namespace kernel {

// With those faces of the solid that belong to it. Nothing unless the turned feature has the whole piece and, apart
// from it, leaves the solid as it is: what it `adds` lies within, what it takes away beside it.
std::optional<Revolution> TurnedPieceOf(const TopoDS_Shape& piece, bool adds, const TopoDS_Shape& solid,
                                        const FaceGraph& graph);

}  // namespace kernel
