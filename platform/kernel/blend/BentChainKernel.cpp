/*
 * Gathers a run of edges across slight corners and swaps the planes beside such runs for splines
 * of the same shape. The second step calls the first for every ribbon edge and compares the result
 * with the smooth chain, so only runs that really bend lead to a change.
 */
#include "BentChainKernel.h"

#include <GeomConvert.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <TopExp.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <set>

#include "CrossingKernel.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "ResurfaceKernel.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

std::vector<TopoDS_Edge> BentChain(const FaceGraph& graph, const TopoDS_Edge& edge) {
  constexpr double MostBend = 0.12;  // radians; the kernel's builder runs on as far
  const EdgeKind kind = KindOfEdge(graph, graph.FindLink(edge));
  std::vector<TopoDS_Edge> chain{edge};
  const auto isIn = [&](int link) {
    return std::ranges::any_of(chain, [&](auto& each) { return graph.FindLink(each) == link; });
  };
  // Points away from the corner, whichever way the link runs. Edges that go straight on thus point
  // opposite ways there, so one is reversed before the angle is taken.
  const auto directionFrom = [&](int link, int corner) {
    const bool isStart = graph.Links()[link].start == corner;
    const TopoDS_Edge along = TopoDS::Edge(graph.Links()[link].edge.Oriented(TopAbs_FORWARD));
    const gp_Dir way = TangentAt(along, ParameterAt(along, isStart ? 0 : 1));
    return isStart ? way : way.Reversed();
  };
  // The chain grows while it is walked, so this goes by index. Each link enters once, which also
  // ends the walk on a ring.
  for (size_t i = 0; i < chain.size(); i++) {
    const int own = graph.FindLink(chain[i]);
    for (const TopoDS_Vertex& end : {TopExp::FirstVertex(chain[i]), TopExp::LastVertex(chain[i])}) {
      const int corner = graph.Vertices().FindIndex(end) - 1;
      // Each corner is judged by itself: 5 degrees (0.087) passes, 10 degrees (0.175) does not,
      // but ten corners of 5 may turn the chain by 50.
      for (const int next : graph.LinksAt(end))
        if (!isIn(next) && graph.Links()[next].second >= 0 && KindOfEdge(graph, next) == kind &&
            directionFrom(next, corner).Angle(directionFrom(own, corner).Reversed()) < MostBend)
          chain.push_back(graph.Links()[next].edge);
    }
  }
  return chain;
}

std::optional<KernelResult> WithFreeSides(const TopoDS_Shape& solid, const FaceGraph& graph,
                                          const std::vector<FilletRibbon>& ribbons) {
  // A set, as neighbouring edges share faces and each should change once.
  std::set<int> sides;
  for (const FilletRibbon& ribbon : ribbons)
    for (const TopoDS_Edge& edge : ribbon.edges)
      if (const std::vector<TopoDS_Edge> chain = BentChain(graph, edge); chain.size() > SmoothChain(graph, edge).size())
        for (const TopoDS_Edge& each : chain)
          for (const int side : {graph.Links()[graph.FindLink(each)].first, graph.Links()[graph.FindLink(each)].second})
            sides.insert(side);
  std::vector<SurfaceChange> changes;
  for (const int side : sides) {
    const TopoDS_Face& face = graph.Face(side);
    if (!IsFlat(face)) continue;
    const FaceRange range(face);
    const gp_Pnt2d from = range.At(-1, -1), to = range.At(2, 2);  // a ball may touch it beyond its border
    // A plane has no bounds, and only a bounded piece converts to a spline.
    changes.push_back({face, GeomConvert::SurfaceToBSplineSurface(new Geom_RectangularTrimmedSurface(
                                 WholeSurfaceOf(face), from.X(), to.X(), from.Y(), to.Y()))});
  }
  // Also where a chain bends but has no flat face beside it.
  if (changes.empty()) return {};
  return PutUnder(solid, changes, LengthTolerance);
}

}  // namespace kernel
