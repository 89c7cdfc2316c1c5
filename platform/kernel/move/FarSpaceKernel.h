#pragma once
// What stays as it is beyond the space that faces sweep over, and what goes on through it.

#include "ChangeKernel.h"
#include "SweptPrismsKernel.h"

inline namespace kernel {

// Flat faces that get wider on their way inwards may take away what lies beyond a gap: a bevel that sinks through its
// tooth reached the next ones, an end that sank past its bevelled corners those of the leads beside it. This is the
// loss without that: what hangs on the faces, and what they run right into. On their way outwards they may come out of
// a wall: the side of a six-sided hole filled the holes beside it, and more outside of the plate than it had ever been
// wide. What lies beyond the wall gains as much as the face is wide. Nothing when that is all. `swept` is the space
// that was added or taken away to get the result, where that is known: only that shows the gaps.
std::optional<SweptPrism> SpaceNearby(FaceChanges& changes, const TopoDS_Shape& solid, const KernelResult& after,
                                      const TopoDS_Shape& swept);

// The space that a solid gets on top of faces that do not change, without what lies over the mouths of holes and
// pockets that lead outside there: these go on through it, as wide as their mouths are. Without changes: on top of any.
KernelResult WithMouthsOpen(const TopoDS_Shape& space, const TopoDS_Shape& solid, const FaceChanges* changes = nullptr);

// Whether nothing of the solid is in the way out of a mouth: across a pocket, a hole ends where it did.
bool IsWayOut(const TopoDS_Shape& column, const TopoDS_Shape& solid);

}  // namespace kernel
