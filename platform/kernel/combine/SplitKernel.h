#pragma once
// Cuts solids and skins apart and keeps a side.

#include "ResultKernel.h"

inline namespace kernel {

enum class KeptSide { Both, First, Second };  // the first one is where the cutter's normals point to

struct Blade {
  TopoDS_Shape skin;
  KeptSide keep = KeptSide::Both;
};

// What remains. Solids and skins that no blade cuts right through stay whole, on no side. Pieces that a blade parts
// share no cells: each can be edited without the other.
struct SplitOutcome {
  struct Sides {  // pieces that touch a blade from here and from there
    std::vector<TopoDS_Shape> first, second;
  };
  KernelResult result;       // a compound unless one piece is left
  std::vector<Sides> sides;  // for each blade; empty where it has no effect
};

// All blades cut solids, or a skin, at once; then each piece is judged by the blades that it touches. One that lies on
// the kept side of some and on the dropped side of others stays only when nothing else would.
SplitOutcome SplitByBlades(const TopoDS_Shape& body, const std::vector<Blade>& blades);

}  // namespace kernel
