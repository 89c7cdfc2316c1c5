/*
 * Turns radii given at shares of a chain's length into a radius law for each edge of a fillet
 * contour. The chain is first laid out as stretches with their start vertex and share range, and a
 * chain that returns to its start gets radii at both ends of the loop. Then the contour is walked
 * in the builder's own order, which may run against the chain or contain further edges. The edges
 * must come in chain order, and edges and radii must not be empty.
 */
#include "FilletRadiiKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <GCPnts_AbscissaPoint.hxx>
#include <TColgp_Array1OfPnt2d.hxx>
#include <TopExp.hxx>
#include <algorithm>
#include <utility>

#include "BlendKernel.h"

inline namespace kernel {

namespace {

using Radii = std::vector<std::pair<double, double>>;

double LengthOf(const TopoDS_Edge& edge) {
  return GCPnts_AbscissaPoint::Length(BRepAdaptor_Curve(edge));
}

// Interpolates linearly between neighbouring points and holds the first and last radius beyond
// them, so the radii must be sorted by share. With (0, 2) and (0.5, 4), share 0.25 gives 3 and
// share 0.9 gives 4.
double RadiusAt(const Radii& radii, double share) {
  if (share <= radii.front().first) return radii.front().second;
  for (size_t i = 1; i < radii.size(); i++) {
    const auto& [from, r1] = radii[i - 1];
    const auto& [to, r2] = radii[i];
    if (share <= to) return to > from ? r1 + (r2 - r1) * (share - from) / (to - from) : r2;
  }
  return radii.back().second;
}

TopoDS_Vertex OtherEnd(const TopoDS_Edge& edge, const TopoDS_Vertex& end) {
  const TopoDS_Vertex first = TopExp::FirstVertex(edge);
  return first.IsSame(end) ? TopExp::LastVertex(edge) : first;
}

// The vertex where a chain of edges begins.
TopoDS_Vertex StartOf(const std::vector<TopoDS_Edge>& edges) {
  TopoDS_Vertex shared;
  if (edges.size() > 1 && TopExp::CommonVertex(edges[0], edges[1], shared)) return OtherEnd(edges[0], shared);
  return TopExp::FirstVertex(edges[0], Standard_True);
}

// Where an edge of the chain lies on it, in shares of its length, from the vertex where the chain reaches it.
struct Stretch {
  TopoDS_Edge edge;
  TopoDS_Vertex start;
  double from, to;
};

// Edges of length 1 and 3 get the shares 0 to 0.25 and 0.25 to 1.
std::vector<Stretch> StretchesOf(const std::vector<TopoDS_Edge>& edges) {
  double total = 0, run = 0;
  for (const TopoDS_Edge& edge : edges) total += LengthOf(edge);
  std::vector<Stretch> stretches;
  TopoDS_Vertex at = StartOf(edges);
  for (const TopoDS_Edge& edge : edges) {
    const double length = LengthOf(edge);
    stretches.push_back({edge, at, run / total, (run + length) / total});
    run += length;
    at = OtherEnd(edge, at);
  }
  return stretches;
}

// Along a loop the last radius changes into the first one.
Radii CloseRadii(const Radii& radii) {
  const double ahead = radii.front().first, behind = 1 - radii.back().first, way = ahead + behind;
  const double r1 = radii.back().second, r2 = radii.front().second;
  // With radius 1 at 0.2 and 3 at 0.8, both ways to the seam are 0.2, so it gets 3 + (1 - 3) * 0.2
  // / 0.4 = 2.
  const double seam = way > 1e-9 ? r1 + (r2 - r1) * behind / way : r2;
  Radii closed = radii;
  if (ahead > 1e-9) closed.insert(closed.begin(), {0, seam});
  if (behind > 1e-9) closed.push_back({1, seam});
  return closed;
}

}  // namespace

void SetRadii(BRepFilletAPI_MakeFillet& maker, int contour, const FilletRibbon& given) {
  const std::vector<Stretch> stretches = StretchesOf(given.edges);
  FilletRibbon ribbon = given;
  if (OtherEnd(stretches.back().edge, stretches.back().start).IsSame(stretches.front().start))
    ribbon.radii = CloseRadii(given.radii);
  TopoDS_Vertex at = maker.FirstVertex(contour);
  // Negative until an edge has got its radius.
  double last = -1;
  for (int i = 1; i <= maker.NbEdges(contour); i++) {
    const TopoDS_Edge edge = maker.Edge(contour, i);
    const auto found = std::find_if(stretches.begin(), stretches.end(), [&](auto& s) { return s.edge.IsSame(edge); });
    if (found == stretches.end()) {
      if (last < 0) {
        const bool start = at.IsSame(stretches.back().start) || OtherEnd(edge, at).IsSame(stretches.front().start);
        last = start ? ribbon.radii.front().second : ribbon.radii.back().second;
      }
      maker.SetRadius(last, contour, i);
    } else {
      const bool along = found->start.IsSame(at);
      Radii points = {{0, RadiusAt(ribbon.radii, along ? found->from : found->to)}};
      Radii inner;
      for (const auto& [share, radius] : ribbon.radii)
        if (share > found->from + 1e-9 && share < found->to - 1e-9) {
          // On a stretch from 0.25 to 0.75, share 0.35 becomes 0.2, or 0.8 where the contour runs
          // against the chain.
          const double local = (share - found->from) / (found->to - found->from);
          inner.push_back({along ? local : 1 - local, radius});
        }
      // Mirrored shares come out falling, but the law needs them rising from 0 to 1.
      if (!along) std::reverse(inner.begin(), inner.end());
      points.insert(points.end(), inner.begin(), inner.end());
      points.push_back({1, RadiusAt(ribbon.radii, along ? found->to : found->from)});
      TColgp_Array1OfPnt2d law(1, int(points.size()));
      for (size_t k = 0; k < points.size(); k++) law(int(k) + 1) = gp_Pnt2d(points[k].first, points[k].second);
      maker.SetRadius(law, contour, i);
      last = points.back().second;
    }
    // Edges outside the chain must move this on too, as the next edge's direction is judged by it.
    at = OtherEnd(edge, at);
  }
}

}  // namespace kernel
