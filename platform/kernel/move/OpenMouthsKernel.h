#pragma once
// Keeps holes and pockets open that added space would cover.

#include "ChangeKernel.h"

inline namespace kernel {

// The space that a solid gets on top of faces that do not change, without what lies over the mouths of holes and
// pockets that lead outside there: these go on through it, as wide as their mouths are.
KernelResult WithMouthsOpen(const TopoDS_Shape& space, const TopoDS_Shape& solid, const FaceChanges& changes);

// Whether nothing of the solid is in the way out of a mouth: across a pocket, a hole ends where it did.
bool IsWayOut(const TopoDS_Shape& column, const TopoDS_Shape& solid);

}  // namespace kernel
