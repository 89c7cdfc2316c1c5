#pragma once
// Drafts that end at a skin.

#include "DraftKernel.h"
#include "SplitKernel.h"

inline namespace kernel {

// The solid leans on one side of the skin only; on the other one it stays as it was, and a step lies between them.
struct DraftLimit {
  TopoDS_Shape skin;  // goes right through the solid
  KeptSide leaning;
};

// With several limits, only what lies on the leaning side of each leans.
KernelResult DraftUpTo(const TopoDS_Shape& solid, const std::vector<FaceDraft>& drafts,
                       const std::vector<DraftLimit>& limits);

}  // namespace kernel
