#pragma once
#include "JoinPiecesKernel.h"

inline namespace kernel {

// Makes one face of neighbours on one plane. That they lie a little off it has two reasons. A solid of triangles is
// nowhere exact: its numbers were rounded when it was written, or measured. How much that is, it tells itself by the
// neighbours that surely belong together. And pieces of one face may lie apart, as far as their common edge reaches,
// but no farther than `within` says; where flat faces run side by side farther apart, nobody can tell which place was
// meant, and it refuses.
//
// Edges and corners around them go where the planes meet. `among`: other faces stay in pieces. `left` gets those that
// would have belonged together, but make no sound face, and those that may belong together but lie too far off.
KernelResult JoinFlatFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& among,
                           const PieceTolerance& within, std::vector<TopoDS_Face>& left);

}  // namespace kernel
