#pragma once
// Borders that files lead past a seam, or the wrong way round a pole.

#include "ResultKernel.h"

inline namespace kernel {

// Files that write few digits lead the borders of a closed face a little past its seam, so that they cross it; such a
// face falls to pieces when it is divided. Their images meet exactly at the seam afterwards. A shape without such faces
// is returned as it is.
KernelResult WithSeamsMet(const TopoDS_Shape& shape);

// Some files lead the border of a face that was turned about an axis the long way round its poles. The face then covers
// all of the surface but its own part, and folds back on its neighbours. Such borders go the short way afterwards; a
// shape without them is returned as it is.
KernelResult WithBordersRoundPoles(const TopoDS_Shape& shape);

}  // namespace kernel
