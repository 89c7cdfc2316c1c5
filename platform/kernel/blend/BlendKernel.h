#pragma once
// Rounds and bevels edges of a solid or an open skin.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// One fillet along a chain of edges, continued over edges that follow on smoothly.
struct FilletRibbon {
  std::vector<TopoDS_Edge> edges;
  double radius = 0;
  // For a radius that varies: (share of the chain's length from the start of its first edge, radius), in rising order.
  // Empty means constant.
  std::vector<std::pair<double, double>> radii = {};
};

// One chamfer. `length` is measured on whichever of `faces` an edge bounds (none: either side); the other side is given
// by `otherLength` or, where that is zero, by `angle` in radians against that face. Neither means twice the same
// length.
struct ChamferRibbon {
  std::vector<TopoDS_Edge> edges;
  double length = 0;
  double otherLength = 0;
  double angle = 0;
  std::vector<TopoDS_Face> faces = {};
  bool runsOn = true;  // over edges that follow on smoothly; else it ends where its own edges do
};

// Ribbons that meet get a corner between them. The history generates the new faces from the edges they replace, and
// corners from their vertices. A refusal names the edges whose ribbon cannot be built.
// Fillets that cannot be built in one go are built one by one, unless `safe` is off.
KernelResult Fillet(const TopoDS_Shape& solid, const std::vector<FilletRibbon>& ribbons, bool safe = true);
KernelResult Chamfer(const TopoDS_Shape& solid, const std::vector<ChamferRibbon>& ribbons);
// Groups of ribbons one after the other, each running over those before it.
KernelResult FilletInOrder(const TopoDS_Shape& solid, const std::vector<std::vector<FilletRibbon>>& groups,
                           bool safe = true);

}  // namespace kernel
