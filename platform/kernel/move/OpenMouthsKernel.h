#pragma once
// Keeps holes and pockets open that added space would cover.

#include "ChangeKernel.h"

inline namespace kernel {

// The space that a solid gets on top of faces that do not change, without what lies over the mouths of holes and
// pockets that lead outside there: these go on through it, as if they had been cut last. Only upright ones with sharp
// rims can.
KernelResult WithMouthsOpen(const TopoDS_Shape& space, const TopoDS_Shape& solid, const FaceChanges& changes);

}  // namespace kernel
