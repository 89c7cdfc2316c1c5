#pragma once
#include <optional>
#include <vector>

#include "FaceGraph.h"
#include "ResultKernel.h"

inline namespace kernel {

// What can be done beside a ball must not depend on where its poles lie, which nobody sees. Balls that meet their
// neighbours in sharp borders, and those that end at a circle with a pole on it, get them in the middle of the largest
// one; a solid that has none to turn is returned as it is.
KernelResult WithUprightBalls(const TopoDS_Shape& solid);

// Where pieces on one ball have its pole in the middle of their largest border, and all borders stay off both poles.
// None for a piece that was cut out of a ball, which has no way up.
std::optional<gp_Dir> PoleAmidBorders(const FaceGraph& solid, const std::vector<TopoDS_Face>& pieces,
                                      const gp_Sphere& ball);

}  // namespace kernel
