#pragma once
// Whether faces came off a solid rightly. What holds for every change is asked in SoundKernel.h.

#include <TopoDS_Face.hxx>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// For removers that make neighbours longer until they meet somewhere: whether they fill no more than the gap, and do
// not just cover the removed faces again.
bool FillsGap(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& removed, const TopoDS_Shape& after);
// Whether they met far out, or took other faces along, turned them over or cross them.
bool SpoilsOthers(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& removed, const KernelResult& outcome);

// Whether the whole is still a solid whose faces keep their places and do not cross. `forNow` allows the latter.
bool RemovalIsSound(const TopoDS_Shape& before, const KernelResult& outcome, bool forNow);

}  // namespace kernel
