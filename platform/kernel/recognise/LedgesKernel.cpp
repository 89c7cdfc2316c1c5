/*
 * Looks past a sliver of a face at a bevel's border for the side behind it. It steps over the
 * border to the ledge, then over the ledge's other edges, and returns the first face that is near
 * enough and leans as a bevel may.
 */
#include "LedgesKernel.h"

#include <algorithm>

#include "FreeBevelsKernel.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

std::optional<SideOverLedge> FindSideOverLedge(const FaceGraph& graph, int bevel, int border) {
  constexpr double Narrow = 0.03;  // a share of the bevel's width
  const int ledge = graph.Across(border, bevel);
  if (ledge < 0 || graph.Links()[border].crowded || BendAt(graph, border) > -SmoothAngle) return {};
  const gp_Pnt middle = MiddlePoint(graph.Links()[border].edge);
  const gp_Vec own(OutwardNormal(graph.Face(bevel), middle));
  const gp_Vec along(TangentAt(graph.EdgeOn(border, bevel), ParameterAt(graph.Links()[border].edge, 0.5)));
  double width = 0;
  for (const int link : graph.LinksOf(bevel))
    width = std::max(width, gp_Vec(MiddlePoint(graph.Links()[link].edge), middle) * own.Crossed(-along));
  // A hole may come as near to the border in a wide face.
  const double most = Narrow * width, length = MeasureLength(graph.Links()[border].edge).amount;
  // Twice the height allowed below, as a rough first test: for a bevel 10 wide and a border 20
  // long, most is 0.3 and the area may reach 12.
  if (MeasureArea(graph.Face(ledge)).amount > 2 * most * length) return {};
  for (const int link : graph.LinksOf(ledge)) {
    const int side = graph.Across(link, ledge);
    if (link == border || side < 0 || side == bevel || BendAt(graph, link) < SmoothAngle) continue;
    const EdgeFoot foot = ProjectOnEdge(graph.Links()[link].edge, middle);
    const gp_Vec normal(OutwardNormal(graph.Face(side), foot.point));
    // Angle() has no sign. The cross product points out of the bevel over the border, so the bend
    // is positive where the side's normal leans that way.
    const double bend = own.Angle(normal) * (normal * own.Crossed(-along) > 0 ? 1 : -1);
    const double height = foot.point.Distance(middle);
    if (height < most && bend > 0 && IsBendOfBevel(bend)) return SideOverLedge{ledge, side, bend, height};
  }
  return {};
}

}  // namespace kernel
