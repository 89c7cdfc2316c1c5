#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// One solid of several that share faces, cut by skins one after the other. Those that do not cut right through are left
// out. The solids beside it get the new borders on common faces, and are not cut themselves. Borders of the skins that
// end no further than `slack` beside the walls of the solid are laid on these.
KernelResult CutOneSolid(const TopoDS_Shape& solids, const TopoDS_Shape& solid, const std::vector<TopoDS_Shape>& skins,
                         double slack = 0);

}  // namespace kernel
