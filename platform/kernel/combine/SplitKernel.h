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

// One solid of several that share faces, cut by skins one after the other. Those that do not cut right through are left
// out. The solids beside it get the new borders on common faces, and are not cut themselves. Borders of the skins that
// end no further than `slack` beside the walls of the solid are laid on these.
KernelResult CutOneSolid(const TopoDS_Shape& solids, const TopoDS_Shape& solid, const std::vector<TopoDS_Shape>& skins,
                         double slack = 0);

}  // namespace kernel
