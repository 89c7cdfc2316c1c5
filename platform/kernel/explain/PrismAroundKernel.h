#pragma once
#include "PrismKernel.h"

inline namespace kernel {

// One prism that has a whole piece and nothing of the solid beside it, whatever the ends of the piece look like: such
// as what two bevels leave between them in a corner. Where the piece lies on no face of the solid, the prism reaches on
// a little. Nothing when there is none.
std::optional<Prism> PrismAround(const TopoDS_Shape& piece, const TopoDS_Shape& solid);

}  // namespace kernel
