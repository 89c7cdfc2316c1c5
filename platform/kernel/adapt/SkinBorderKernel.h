#pragma once
#include <gp_Trsf.hxx>

#include "ResultKernel.h"

inline namespace kernel {

struct BorderMove {
  TopoDS_Shape cell;  // a free edge, or a corner between two of them
  gp_Trsf motion;
};

// Whether it stays on the surfaces of the faces that it bounds.
bool StaysOnSkin(const TopoDS_Shape& skin, const BorderMove& move);

// The faces of a skin grow or shrink where they are, so that its border gets there. The edges beside a moved one follow
// their own curves; those at a moved corner lean.
KernelResult MoveBorder(const TopoDS_Shape& skin, const std::vector<BorderMove>& moves);

}  // namespace kernel
