#pragma once
// Windows, slots and notches that lead right through removed rounds or bevels, as in the bend of a sheet. They would go
// along with these, so they are closed meanwhile, and cut again afterwards.

#include "SkinRemovalKernel.h"

inline namespace kernel {

// Lists faces that stay in `left`, or refuses them without it. What cannot be closed keeps its rounds.
KernelResult RemoveBesideOpenings(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                  std::vector<TopoDS_Face>* left, const RemoveFromSolid& remove);

}  // namespace kernel
