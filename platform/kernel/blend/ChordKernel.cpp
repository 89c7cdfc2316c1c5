/*
 * Turns a fillet given by its width, the straight distance between its borders, into one given by
 * radii. The chain of edges is walked from its start, and at even steps along each edge the wanted
 * width is interpolated and handed to a Newton iteration, which looks for the ball of that width
 * between the two sides. The radii are stored against their share of the chain's whole length, so
 * the edges must come in chain order. A missing second side, sides that run on smoothly or an
 * iteration that finds no ball end in a KernelFailure.
 */
#include "ChordKernel.h"

#include <Eigen/Dense>
#include <GCPnts_AbscissaPoint.hxx>

#include "CrossingKernel.h"
#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

inline namespace kernel {

namespace {

// Widths run linearly between two entries, and the first and last hold beyond their ends, so the
// entries must be sorted by share. With 2 at share 0 and 4 at share 1, share 0.25 gives 2 + 2 *
// 0.25 = 2.5.
double ChordAt(const FilletRibbon& ribbon, double share) {
  if (ribbon.radii.empty()) return ribbon.radius;
  const auto next = std::find_if(ribbon.radii.begin(), ribbon.radii.end(), [&](auto& at) { return at.first >= share; });
  if (next == ribbon.radii.end()) return ribbon.radii.back().second;
  if (next == ribbon.radii.begin()) return next->second;
  const auto& [from, first] = *std::prev(next);
  return first + (next->second - first) * (share - from) / (next->first - from);
}

// The ball that touches both sides in a section across the edge, with its two places so far apart. Newton's steps from
// the ball that fits the flat sides which the true ones begin as.
double RadiusFor(double chord, const FaceGraph& graph, const FaceGraph::Link& link, double fraction) {
  const TopoDS_Face sides[] = {graph.Face(link.first), graph.Face(link.second)};
  const double parameter = ParameterAt(link.edge, fraction);
  const double bend = BendAt(link.edge, sides[0], sides[1], parameter), halfBend = std::abs(bend) / 2;
  if (halfBend < SmoothAngle) throw KernelFailure("the sides run on smoothly: there is nothing to round", {link.edge});
  const gp_Pnt edge = BRepAdaptor_Curve(link.edge).Value(parameter);
  const gp_Vec normals[] = {OutwardNormal(sides[0], edge), OutwardNormal(sides[1], edge)};
  const gp_Dir across = normals[0].XYZ() + normals[1].XYZ(),
               aside = gp_Dir(TangentAt(link.edge, parameter)).Crossed(across);
  const Sheet sheets[] = {Sheet(WholeSurfaceOf(sides[0])), Sheet(WholeSurfaceOf(sides[1]))};
  const gp_Pnt2d hints[] = {ParameterOn(sides[0], link.edge, parameter), ParameterOn(sides[1], link.edge, parameter)};

  // Where flat sides meet at a right angle, halfBend is 45 degrees: a chord of 10 gives a radius
  // of 7.07 and a centre 10 from the edge. A positive bend puts the centre against the outward
  // normals.
  const double flat = chord / (2 * std::sin(halfBend));
  Eigen::Vector3d at((bend > 0 ? -1 : 1) * flat / std::cos(halfBend), 0, flat);  // centre in the section, radius
  const auto misfit = [&](const Eigen::Vector3d& ball) {
    const gp_Pnt centre = edge.Translated(gp_Vec(across) * ball(0) + gp_Vec(aside) * ball(1));
    const gp_Pnt first = sheets[0].FootNear(centre, hints[0]).point,
                 second = sheets[1].FootNear(centre, hints[1]).point;
    // Three conditions for three unknowns: both feet lie one radius from the centre, and one chord
    // from each other.
    return Eigen::Vector3d(centre.Distance(first) - ball(2), centre.Distance(second) - ball(2),
                           first.Distance(second) - chord);
  };
  for (int step = 0; step < 30; ++step) {
    const Eigen::Vector3d off = misfit(at);
    if (off.norm() < LengthTolerance / 100) return at(2);
    const double reach = 1e-6 * flat;
    Eigen::Matrix3d slopes;
    for (int i = 0; i < 3; ++i) slopes.col(i) = (misfit(at + reach * Eigen::Vector3d::Unit(i)) - off) / reach;
    at -= slopes.fullPivLu().solve(off);
    // Written as a negation so that a NaN ends the search too.
    if (!(at(2) > 0) || at(2) > 100 * flat) break;
  }
  throw KernelFailure("no fillet between these sides has this width", {link.edge});
}

// Where the chain of edges begins.
TopoDS_Vertex StartOf(const std::vector<TopoDS_Edge>& edges) {
  TopoDS_Vertex shared;
  if (edges.size() < 2 || !TopExp::CommonVertex(edges[0], edges[1], shared))
    return TopExp::FirstVertex(edges[0], Standard_True);
  const TopoDS_Vertex first = TopExp::FirstVertex(edges[0]);
  return first.IsSame(shared) ? TopExp::LastVertex(edges[0]) : first;
}

}  // namespace

FilletRibbon WithRadiiOfChords(const FaceGraph& graph, const FilletRibbon& ribbon) {
  constexpr int Steps = 8;  // along each edge
  const auto lengthOf = [](const TopoDS_Edge& edge) { return GCPnts_AbscissaPoint::Length(BRepAdaptor_Curve(edge)); };
  double total = 0, before = 0;
  for (const TopoDS_Edge& edge : ribbon.edges) total += lengthOf(edge);
  FilletRibbon result{ribbon.edges, 0, {}};
  TopoDS_Vertex at = StartOf(ribbon.edges);
  for (const TopoDS_Edge& edge : ribbon.edges) {
    const int index = graph.FindLink(edge);
    if (index < 0 || graph.Links()[index].second < 0) throw KernelFailure("the edge lies on one face only", {edge});
    const bool along = TopExp::FirstVertex(edge).IsSame(at);
    const double length = lengthOf(edge);
    for (int step = 0; step <= Steps; ++step) {
      const double part = double(step) / Steps, share = (before + part * length) / total;
      // Shares follow the chain, but the fraction follows the edge, so it is turned round where
      // the edge runs against the chain. After 30 of length, halfway along a last edge of 10 is
      // share 35 / 40 = 0.875.
      result.radii.emplace_back(
          share, RadiusFor(ChordAt(ribbon, share), graph, graph.Links()[index], along ? part : 1 - part));
    }
    before += length;
    at = along ? TopExp::LastVertex(edge) : TopExp::FirstVertex(edge);
  }
  const auto [least, most] = std::minmax_element(result.radii.begin(), result.radii.end(),
                                                 [](const auto& a, const auto& b) { return a.second < b.second; });
  result.radius = most->second;
  // Radii that hardly differ become one constant radius, which an empty list stands for, as in
  // ChordAt.
  if (most->second - least->second < LengthTolerance / 10) result.radii.clear();
  return result;
}

}  // namespace kernel
