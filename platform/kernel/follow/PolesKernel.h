#pragma once
#include <optional>

#include "ChangeKernel.h"
#include "ResultKernel.h"

inline namespace kernel {

// The pole of a sphere can lie where it meets a flat face, as in half a ball. When that face moves away, the sphere has
// to go on beyond its pole, which its parameters do not allow. Gives such neighbours of changed faces a sphere with
// other poles, in two pieces where one would not do. Nothing when there are none.
std::optional<KernelResult> WithPolesAside(const FaceChanges& changes, const TopoDS_Shape& solid);

}  // namespace kernel
