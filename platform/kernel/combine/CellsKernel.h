#pragma once
#include <TopoDS_Shape.hxx>

inline namespace kernel {

// Cells that were cut by each other, as bodies are made of them: the solids, beside them skins of the faces on none of
// these, then wires of the edges on no face, then points. What runs into a solid without dividing it is one of the
// latter. Cells that all belong together already come back as they are.
TopoDS_Shape ArrangeCells(const TopoDS_Shape& cells);

}  // namespace kernel
