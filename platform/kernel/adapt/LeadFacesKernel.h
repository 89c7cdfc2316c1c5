#pragma once
// Faces led by the edges and corners around them, and skins by those at their border.

#include <gp_Pnt.hxx>
#include <gp_Trsf.hxx>
#include <vector>

#include "ReintersectKernel.h"

inline namespace kernel {

struct LedCell {
  TopoDS_Shape cell;       // a vertex or an edge
  std::vector<gp_Pnt> to;  // where it gets to; of an edge the start, the middle and the end of its curve
};
LedCell Led(const TopoDS_Shape& cell, const gp_Trsf& motion);

// The planes that faces need so that the cells get where they are sent. A flat face turns about what it keeps farthest
// away; one that a cell only slides along stays. Refused for curved faces and for cells that would bend a flat one.
// Faces to leave out have their own new surfaces.
std::vector<SurfaceChange> SurfacesLedBy(const TopoDS_Shape& solid, const std::vector<LedCell>& cells,
                                         const std::vector<TopoDS_Face>& leaveOut = {});

// The same where there are no faces: the straight edges of wires follow their points. Refused for curved ones.
KernelResult MovePointsOfWires(const TopoDS_Shape& wires, const std::vector<LedCell>& cells);

struct BorderMove {
  TopoDS_Shape cell;  // a free edge, or a corner between two of them
  gp_Trsf motion;
};

// Whether it stays on the surfaces of the faces that it bounds.
bool StaysOnSkin(const TopoDS_Shape& skin, const BorderMove& move);

// The faces of a skin grow or shrink where they are, so that its border gets there. The edges beside a moved one follow
// their own curves; those at a moved corner lean.
KernelResult MoveBorder(const TopoDS_Shape& skin, const std::vector<BorderMove>& moves);

}  // namespace kernel
