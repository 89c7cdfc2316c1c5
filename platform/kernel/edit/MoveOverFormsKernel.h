#pragma once
// The ways to move faces for which something has to come off first, or is taken along: forms in the rounds and bevels
// beside them, walls that these have swallowed, grooves behind bevels. The ways without are in ReintersectKernel.h.

#include <functional>

#include "ReintersectKernel.h"
#include "SwallowedWallKernel.h"
#include "SweepFacesKernel.h"

inline namespace kernel {

// One group after the other, each once its new place is free. `following` go along with their sides; `all` are those
// that the solid has, asked for only when something has moved.
KernelResult MoveOverForms(const TopoDS_Shape& solid, const std::vector<FacesToMove>& groups,
                           const std::vector<BevelToKeep>& following,
                           const std::function<std::vector<BevelToKeep>()>& all, bool onlyOrderly = false,
                           const std::vector<UsedUpSide>& usedUp = {});

// A mirror turns surfaces inside out. Those that are symmetric themselves get to the same place without that, and
// go on looking about where they did. Other forms keep the mirror: they have to move as a whole.
gp_Trsf WithoutMirror(const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion);

}  // namespace kernel
