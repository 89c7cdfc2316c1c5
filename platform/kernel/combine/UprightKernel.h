#pragma once
#include <functional>

#include "ResultKernel.h"

inline namespace kernel {

// Does work that puts all of a solid in a new place on a copy that lies along the axes, as far as its largest flat face
// does. The boxes around faces are tight there: the kernel looks at fewer pairs of them, so that the same effort leads
// as far however the solid lies. `work` gets the way there, and answers with the way on from its shape.
//
//   return WorkUpright(solid, [&](const KernelResult& upright) {
//     return Inset(upright.shape, ImagesOf(openings, *upright.history));
//   });
KernelResult WorkUpright(const TopoDS_Shape& solid, const std::function<KernelResult(const KernelResult&)>& work);

}  // namespace kernel
