#pragma once
#include "ReintersectKernel.h"

inline namespace kernel {

// A flat face may pass the floor of a pocket or the top of a boss in its middle, a bore may get wider than its
// counterbore. Such steps go along from there on and vanish; left where they are, they would turn over and stand out.
// Gives what they have to be offset by beforehand. Nothing for steps that the faces do not get beyond.
std::vector<FacesToOffset> StepsPassed(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets);
// The same for a shift.
std::vector<FacesToOffset> StepsPassed(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                       const gp_Trsf& motion);

}  // namespace kernel
