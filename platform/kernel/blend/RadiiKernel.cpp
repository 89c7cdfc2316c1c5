/*
 * Gives the kernel's fillet builder its radii along a chain of edges. SetRadii walks the builder's
 * contour, which may run against the given chain or hold more edges, and turns radii given at
 * shares of the chain's length into a law for each edge. WithRadiiOfChords serves fillets told by
 * their width: it finds the radius at places along each edge and returns a ribbon with radii, as
 * SetRadii takes it. Both rely on StretchesOf, so the edges have to come in the order of the
 * chain.
 */
#include "RadiiKernel.h"

#include <Eigen/Dense>
#include <GCPnts_AbscissaPoint.hxx>
#include <Law_Interpol.hxx>
#include <TColgp_Array1OfPnt2d.hxx>

#include "CrossingKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

inline namespace kernel {

namespace {

using Radii = std::vector<std::pair<double, double>>;

double LengthOf(const TopoDS_Edge& edge) {
  return GCPnts_AbscissaPoint::Length(BRepAdaptor_Curve(edge));
}

// Where one edge ends and a separate one begins, each may have a radius of its own: `ahead` asks for the second one.
double RadiusAt(const Radii& radii, double share, bool ahead = false) {
  if (share < radii.front().first) return radii.front().second;
  for (size_t i = 1; i < radii.size(); i++) {
    const auto& [from, r1] = radii[i - 1];
    const auto& [to, r2] = radii[i];
    if (ahead ? share < to : share <= to) return to > from ? r1 + (r2 - r1) * (share - from) / (to - from) : r2;
  }
  return radii.back().second;
}

// For a closed edge both ends are the same vertex, which is then returned.
TopoDS_Vertex OtherEnd(const TopoDS_Edge& edge, const TopoDS_Vertex& end) {
  const TopoDS_Vertex first = TopExp::FirstVertex(edge);
  return first.IsSame(end) ? TopExp::LastVertex(edge) : first;
}

// The vertex where a chain of edges begins.
TopoDS_Vertex StartOf(const std::vector<TopoDS_Edge>& edges) {
  TopoDS_Vertex shared;
  // The first edge begins at the end that it does not share with the second. A lone edge has no
  // neighbour to tell, so its orientation decides.
  if (edges.size() > 1 && TopExp::CommonVertex(edges[0], edges[1], shared)) return OtherEnd(edges[0], shared);
  return TopExp::FirstVertex(edges[0], Standard_True);
}

// Where an edge of the chain lies on it, in shares of its length, from the vertex where the chain reaches it.
struct Stretch {
  TopoDS_Edge edge;
  TopoDS_Vertex start;
  double from, to;
};

// Edges of lengths 2 and 6 lie at 0 to 0.25 and 0.25 to 1. Each start is the far end of the edge
// before, whichever way the edge itself runs.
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
  // The radius at the seam, by its place on the way from the last entry over the seam to the
  // first. With radius 4 at share 0.7 and 2 at 0.1, behind is 0.3 and way 0.4, so the seam gets 4
  // - 2 * 0.3 / 0.4 = 2.5, entered at both 0 and 1.
  const double seam = way > 1e-9 ? r1 + (r2 - r1) * behind / way : r2;
  Radii closed = radii;
  if (ahead > 1e-9) closed.insert(closed.begin(), {0, seam});
  if (behind > 1e-9) closed.push_back({1, seam});
  return closed;
}

// The kernel's law swings beyond the given radii where these change soon after each other: further ones on a curve
// without swings hold it.
std::map<double, double> WithoutSwings(const std::map<double, double>& given) {
  constexpr int Steps = 8;
  constexpr double MostBeyond = 0.01;
  std::vector<gp_Pnt2d> points;
  for (const auto& [share, radius] : given) points.emplace_back(share, radius);
  const auto slopeTo = [&](size_t i) {
    return (points[i].Y() - points[i - 1].Y()) / (points[i].X() - points[i - 1].X());
  };
  // The harmonic mean of the slopes on both sides: 2 and 6 give 3. Where the radius turns round or
  // stays level it is 0, so that the curve does not overshoot there; this also avoids dividing by
  // 0. At the first and last point both slopes are the same one. Needs two points or more.
  const auto slopeAt = [&](size_t i) {
    const double before = slopeTo(std::max<size_t>(i, 1)), after = slopeTo(std::min(i + 1, points.size() - 1));
    return before * after > 0 ? 2 * before * after / (before + after) : 0;
  };
  Law_Interpol law;
  law.Set(TColgp_Array1OfPnt2d(points[0], 1, int(points.size())), false);
  std::map<double, double> held = given;
  bool swings = false;
  for (size_t i = 1; i < points.size(); i++) {
    const double from = points[i - 1].X(), way = points[i].X() - from;
    const auto [least, most] = std::minmax({points[i - 1].Y(), points[i].Y()});
    for (int step = 1; step < Steps; step++) {
      const double s = double(step) / Steps, radius = law.Value(from + s * way);
      // Up to one percent beyond the two neighbours is accepted: between radii 2 and 3, anything
      // from 1.98 to 3.03.
      swings = swings || radius > most * (1 + MostBeyond) || radius < least * (1 - MostBeyond);
      const double bend = s * s * (3 - 2 * s);
      // A cubic through both points with the slopes from slopeAt. It adds seven points to each
      // span, which are used only if the law has swung somewhere.
      held[from + s * way] = points[i - 1].Y() * (1 - bend) + points[i].Y() * bend +
                             way * s * (1 - s) * ((1 - s) * slopeAt(i - 1) - s * slopeAt(i));
    }
  }
  return swings ? held : given;
}

// The ball that touches both sides in a section across the edge, with its two places so far apart. Newton's steps from
// the ball that fits the flat sides which the true ones begin as.
double RadiusFor(double chord, const FaceGraph& graph, const FaceGraph::Link& link, double fraction) {
  const TopoDS_Face sides[] = {graph.Face(link.first), graph.Face(link.second)};
  const double parameter = ParameterAt(link.edge, fraction);
  const double bend = BendAt(link.edge, sides[0], sides[1], parameter), halfBend = std::abs(bend) / 2;
  // Without a bend the sine below would be near 0 and the first guess would grow without bounds.
  if (halfBend < SmoothAngle) throw KernelFailure("the sides run on smoothly: there is nothing to round", {link.edge});
  const gp_Pnt edge = BRepAdaptor_Curve(link.edge).Value(parameter);
  const gp_Vec normals[] = {OutwardNormal(sides[0], edge), OutwardNormal(sides[1], edge)};
  // The section has two axes: `across` halves the angle between the outward normals, `aside` is
  // upright to it and to the edge.
  const gp_Dir across = normals[0].XYZ() + normals[1].XYZ(),
               aside = gp_Dir(TangentAt(link.edge, parameter)).Crossed(across);
  const Sheet sheets[] = {Sheet(WholeSurfaceOf(sides[0])), Sheet(WholeSurfaceOf(sides[1]))};
  // The feet are sought near the place of the edge on each surface, as a curved surface may have
  // several feet for one centre.
  const gp_Pnt2d hints[] = {ParameterOn(sides[0], link.edge, parameter), ParameterOn(sides[1], link.edge, parameter)};

  // The exact answer for flat sides. At a right angle, chord 2 gives radius 2 / (2 * 0.707) =
  // 1.414 and a centre 2 away from the edge: inwards at an outer edge, outwards at an inner one.
  const double flat = chord / (2 * std::sin(halfBend));
  Eigen::Vector3d at((bend > 0 ? -1 : 1) * flat / std::cos(halfBend), 0, flat);  // centre in the section, radius
  const auto misfit = [&](const Eigen::Vector3d& ball) {
    const gp_Pnt centre = edge.Translated(gp_Vec(across) * ball(0) + gp_Vec(aside) * ball(1));
    const gp_Pnt first = sheets[0].FootNear(centre, hints[0]).point,
                 second = sheets[1].FootNear(centre, hints[1]).point;
    // Three conditions for three unknowns: each side is one radius away from the centre, and the
    // touching places are one chord apart.
    return Eigen::Vector3d(centre.Distance(first) - ball(2), centre.Distance(second) - ball(2),
                           first.Distance(second) - chord);
  };
  for (int step = 0; step < 30; ++step) {
    const Eigen::Vector3d off = misfit(at);
    if (off.norm() < LengthTolerance / 100) return at(2);
    const double reach = 1e-6 * flat;
    Eigen::Matrix3d slopes;
    // Slopes by small differences, with a step in proportion to the first guess so that it suits
    // large and small fillets alike.
    for (int i = 0; i < 3; ++i) slopes.col(i) = (misfit(at + reach * Eigen::Vector3d::Unit(i)) - off) / reach;
    at -= slopes.fullPivLu().solve(off);
    // Written as a negation so that a radius that is not a number ends the search, too.
    if (!(at(2) > 0) || at(2) > 100 * flat) break;
  }
  throw KernelFailure("no fillet between these sides has this width", {link.edge});
}

}  // namespace

// Needs at least one entry in `given.radii`, even for a constant radius. `at` is the vertex where
// the contour reaches the current edge, and tells whether the contour runs along the chain or
// against it.
void SetRadii(BRepFilletAPI_MakeFillet& maker, int contour, const FilletRibbon& given) {
  const std::vector<Stretch> stretches = StretchesOf(given.edges);
  FilletRibbon ribbon = given;
  if (OtherEnd(stretches.back().edge, stretches.back().start).IsSame(stretches.front().start))
    ribbon.radii = CloseRadii(given.radii);
  TopoDS_Vertex at = maker.FirstVertex(contour);
  double last = -1;
  for (int i = 1; i <= maker.NbEdges(contour); i++) {
    const TopoDS_Edge edge = maker.Edge(contour, i);
    const auto found = std::find_if(stretches.begin(), stretches.end(), [&](auto& s) { return s.edge.IsSame(edge); });
    if (found == stretches.end()) {
      // Edges that the contour has beyond the ribbon get a constant radius: the one reached last
      // or, if none has been set yet, one from an end of the ribbon.
      if (last < 0) {
        const bool start = at.IsSame(stretches.back().start) || OtherEnd(edge, at).IsSame(stretches.front().start);
        last = start ? ribbon.radii.front().second : ribbon.radii.back().second;
      }
      maker.SetRadius(last, contour, i);
    } else {
      const bool along = found->start.IsSame(at);
      // Shares at which the contour enters and leaves the edge; against the chain, start is the
      // larger one. `ahead` is asked for at the end that comes first on the chain, so that each
      // edge gets its own radius at a joint.
      const double start = along ? found->from : found->to, end = along ? found->to : found->from;
      std::map<double, double> points{{0, RadiusAt(ribbon.radii, start, along)},
                                      {1, RadiusAt(ribbon.radii, end, !along)}};
      for (const auto& [share, radius] : ribbon.radii)
        if (share > found->from + 1e-9 && share < found->to - 1e-9) points[(share - start) / (end - start)] = radius;
      points = WithoutSwings(points);
      TColgp_Array1OfPnt2d law(1, int(points.size()));
      int place = 0;
      for (const auto& [share, radius] : points) law(++place) = gp_Pnt2d(share, radius);
      maker.SetRadius(law, contour, i);
      last = points.rbegin()->second;
    }
    at = OtherEnd(edge, at);
  }
}

// Takes `radius` or `radii` of the ribbon as widths and returns true radii. A joint between two
// edges gets two entries with the same share, one measured on each edge; RadiusAt tells them
// apart.
FilletRibbon WithRadiiOfChords(const FaceGraph& graph, const FilletRibbon& ribbon) {
  constexpr int Steps = 8;  // along each edge
  FilletRibbon result{ribbon.edges, 0, {}};
  for (const auto& [edge, start, from, to] : StretchesOf(ribbon.edges)) {
    const int index = graph.FindLink(edge);
    if (index < 0 || graph.Links()[index].second < 0) throw KernelFailure("the edge lies on one face only", {edge});
    const bool along = TopExp::FirstVertex(edge).IsSame(start);
    for (int step = 0; step <= Steps; ++step) {
      const double part = double(step) / Steps, share = from + part * (to - from);
      const double chord = ribbon.radii.empty() ? ribbon.radius : RadiusAt(ribbon.radii, share);
      // `part` runs along the chain, but the fraction follows the edge's own direction, so it is
      // turned round where the edge runs against the chain.
      result.radii.emplace_back(share, RadiusFor(chord, graph, graph.Links()[index], along ? part : 1 - part));
    }
  }
  const auto [least, most] = std::ranges::minmax_element(result.radii, {}, &std::pair<double, double>::second);
  result.radius = most->second;
  // Where the radii hardly differ the list is dropped, and the single `radius`, the largest one,
  // stands for the whole ribbon.
  if (most->second - least->second < LengthTolerance / 10) result.radii.clear();
  return result;
}

}  // namespace kernel
