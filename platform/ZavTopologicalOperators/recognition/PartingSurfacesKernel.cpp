/*
 * Ranks endless cuts by how many faces of the solid remain on their fuller side. Each face is
 * stood for by points along its edges, taken once and then measured against every surface. The
 * counts are an estimate, as a bulge between these points goes unseen.
 */
#include "PartingSurfacesKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <gp_Lin.hxx>

#include "FaceGraph.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

using Points = std::vector<gp_Pnt>;

static Points PointsAround(const TopoDS_Face& face) {
  Points points;
  // Four points at 0, 1/4, 1/2 and 3/4 of the parameter range. Edges without a curve in space, as
  // at the pole of a sphere, have no points to give.
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
    const BRepAdaptor_Curve curve(TopoDS::Edge(edge.Current()));
    if (!curve.Is3DCurve()) continue;
    const double from = curve.FirstParameter(), step = (curve.LastParameter() - from) / 4;
    for (int i = 0; i < 4; ++i) points.push_back(curve.Value(from + i * step));
  }
  return points;
}

// Negative behind a plane or inside a cylinder: 5 from the axis with radius 3 gives 2.
static double HeightAbove(const CutSurface& surface, const gp_Pnt& point) {
  const gp_Ax1& axis = surface.frame.Axis();
  return surface.kind == SurfaceKind::Plane ? gp_Vec(axis.Location(), point).Dot(axis.Direction())
                                            : gp_Lin(axis).Distance(point) - surface.radius;
}

// On the side that has more of them, with those that it cuts.
static int CountTogether(const CutSurface& surface, const std::vector<Points>& faces) {
  // A face that is cut counts on both sides, one that lies in the surface on neither. With 4
  // below, 3 above and 3 cut the result is 7.
  int below = 0, above = 0;
  for (const Points& points : faces) {
    below += std::ranges::any_of(points, [&](const gp_Pnt& at) { return HeightAbove(surface, at) < -ShortestEdge; });
    above += std::ranges::any_of(points, [&](const gp_Pnt& at) { return HeightAbove(surface, at) > ShortestEdge; });
  }
  return std::max(below, above);
}

std::vector<CutSurface> SortByParting(const std::vector<CutSurface>& surfaces, const TopoDS_Shape& solid) {
  std::vector<Points> faces;
  for (const TopoDS_Face& face : FacesIn(solid)) faces.push_back(PointsAround(face));
  std::vector<std::pair<int, CutSurface>> counted;
  // Surfaces with an outline or a part are dropped, not put last.
  for (const CutSurface& surface : surfaces)
    if (surface.outline.IsNull() && surface.part.IsNull()) counted.emplace_back(CountTogether(surface, faces), surface);
  // Stable, so that equal counts keep the order given.
  std::ranges::stable_sort(counted, {}, &std::pair<int, CutSurface>::first);
  std::vector<CutSurface> sorted;
  for (const auto& [count, surface] : counted) sorted.push_back(surface);
  return sorted;
}

}  // namespace kernel
