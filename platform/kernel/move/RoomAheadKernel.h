#pragma once
#include "ReintersectKernel.h"

inline namespace kernel {

// Whether a flat face would get beyond the line where the leaning walls on two of its sides meet, as the top of a rib
// that is made too high: then nothing is left of it, whatever else comes off the solid for the edit. False in doubt.
bool HasNoRoomAhead(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion,
                    const std::vector<BevelToKeep>& bevels);

}  // namespace kernel
