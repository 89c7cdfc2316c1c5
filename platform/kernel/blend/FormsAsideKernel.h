#pragma once
// Changes a solid while what stands on its bevels and rounds, or is cut into them, is off. Pins and holes that lead
// from the wall beyond into a round keep their stub there, so that they need not come off as a whole:
// FormsInRoundsKernel.h.

#include <TopoDS_Face.hxx>
#include <functional>
#include <optional>

#include "ReintersectKernel.h"

inline namespace kernel {

// Posts, slots, bores and letters on the bevels and rounds beside some faces stand in their way when these sink past
// their ends: then they meet other faces than before. Without them the strips follow plainly; afterwards each is there
// again, as far as the solid now leaves room for it. `way` is that of the faces; `change` gets the solid without the
// forms, `plainly` changes it as it is. That comes first, and is the result where faces stay arranged as they were, or
// the forms cannot be put aside.
KernelResult ChangeWithFormsAside(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                  const std::vector<BevelToKeep>& bevels, const gp_Vec& way,
                                  const std::function<KernelResult(const KernelResult&)>& change,
                                  const std::function<KernelResult()>& plainly);

// Moves the walls of a slot off the round or bevel that they stand on, where the next side is missing: the strip alone
// would go on beyond that. The slot is cut elsewhere instead. Nothing for all other faces.
std::optional<KernelResult> MoveOffStrips(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls,
                                          const gp_Vec& way);

}  // namespace kernel
