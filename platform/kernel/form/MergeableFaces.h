#pragma once
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Shape.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// Pieces of cylinders, cones and rings that are to be merged, but were drawn on surfaces of their own, get a common one
// that begins beside all of them. Where a piece gets to the beginning of its surface, and that of another one begins
// elsewhere, the kernel would look for the next border without end. Pieces all around an axis stay as they are, unless
// they may close to a ring; so do those parted by edges in `kept`.
KernelResult OnCommonSurfaces(const TopoDS_Shape& shape, const TopTools_MapOfShape& kept, bool mayClose = false);

// Finds faces of one round surface that are no piece of it together, as where a solid runs through itself. Merging
// them, the kernel loses its way around them, and crashes or never ends: their edges join those to keep. True when
// there were any. Faces whose borders nearly meet, but not quite, are kept apart for the same reason.
// `isCombined`: the faces come from several bodies, or from a file, and each drew its surface for itself. Then pieces
// are kept apart, too, whose surfaces begin at odd angles to each other.
bool KeepWhatMakesNoFace(const TopoDS_Shape& shape, TopTools_MapOfShape& kept, bool isCombined = false);

}  // namespace kernel
