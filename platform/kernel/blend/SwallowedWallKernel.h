#pragma once
// Walls that others have left nothing of: a ledge is just as high as the rounds at its foot and its head, or a bevel
// reaches down into the round.

#include "KernelBasics.h"
#include "ResultKernel.h"

inline namespace kernel {

// Takes rounds off that end so. The wall comes back, and reaches as far as the removed one did; otherwise what stays
// would run on in its place, another round until it turns back. `faces` keeps those that are still to go, as they
// are then. Nothing, and the same faces, where there is no such round.
std::optional<KernelResult> RemoveRoundsBeforeWall(const TopoDS_Shape& solid, std::vector<TopoDS_Face>& faces);

// Changes a solid with the walls standing that bevels have swallowed above the rounds beside some faces, as below a
// floor that goes deeper, or where the bevel is taken off. `change` gets the solid without these rounds; they return
// afterwards. Nothing where there are none, or no room for them.
std::optional<KernelResult> ChangeWithWalls(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                            const std::function<KernelResult(const KernelResult&)>& change);

}  // namespace kernel
