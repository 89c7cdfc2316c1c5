#pragma once
// Makes skins longer than they are.

#include <TopoDS_Edge.hxx>

#include "ResultKernel.h"

inline namespace kernel {

struct SkinGrowth {
  double length = 0;  // negative: the skin gets shorter
  std::vector<double> lengths =
      {};                   // of each named edge of a skin that gets shorter, where they differ: up to `length`
  int continuity = 1;       // how free-form surfaces go on beyond their end: 1 tangent, 2 with the same curvature
  bool propagates = true;   // border edges that run on smoothly from a named one move with it
  bool endsSquare = false;  // what is gained ends square to the old border, not along the edges beside it
  // The skin grows into its own holes until they are closed; one on a cylinder, cone or ball goes all around.
  bool closesHoles = false;
};

// Moves free edges of a skin outwards on the surfaces of their faces; without edges, its whole border. The faces stay
// the same faces, edges between them grow along, and corners stay sharp. Edges that are not named only get longer where
// their neighbours leave them; where they do not lead along, a new edge does, square to the old border. Refused where a
// surface ends or turns back before that length.
KernelResult ExtendSkin(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& border, const SkinGrowth& growth);

// Moves free edges outwards until the skin meets a solid or another skin, and ends there. The growth's length is found.
// Refused where the target does not stop all of the border that moves.
KernelResult ExtendSkinUpTo(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& border,
                            const TopoDS_Shape& target, const SkinGrowth& growth = {});

// The same, but the skin runs on a little behind the target.
KernelResult ExtendSkinThrough(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& border,
                               const TopoDS_Shape& target, const SkinGrowth& growth = {});

}  // namespace kernel
