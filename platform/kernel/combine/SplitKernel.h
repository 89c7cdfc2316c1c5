#pragma once
// Cuts solids and skins apart and keeps a side.

#include "ResultKernel.h"

inline namespace kernel {

enum class KeptSide { Both, First, Second };  // the first one is where the cutter's normals point to

// What remains. Solids that the cutter does not cut right through stay whole, on no side; so does a skin that lies on
// one side of it. Pieces on different sides share no cells: each can be edited without the other.
struct SplitSides {
  KernelResult result;  // a compound unless one piece is left
  std::vector<TopoDS_Shape> first, second;
};
SplitSides SplitSolids(const TopoDS_Shape& solids, const TopoDS_Shape& cutter, KeptSide keep);
SplitSides SplitSkin(const TopoDS_Shape& skin, const TopoDS_Shape& cutter, KeptSide keep);

}  // namespace kernel
