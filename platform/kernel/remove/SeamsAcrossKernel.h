#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// A full round is two halves, with seams between them. Where such a seam ends at a gap and the round goes on in one
// piece on the gap's other side, as behind a groove between two ribs, that piece is divided along the seam's course:
// else no face could take up what lies between. A solid that needs nothing is returned as it is.
KernelResult WithSeamsAcross(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& gap);

}  // namespace kernel
