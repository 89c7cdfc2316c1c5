/*
 * Bevels a ring of edges that grooves have cut into arcs, with one wedge swept around the whole
 * circle or ellipse and then taken off the solid or added to it. BevelPartedRing first checks that
 * the edges are of one kind. RingOf then puts them in running order, HasRoom and IsGroove test the
 * arcs and the gaps between them, and only after that does Bevelled touch the solid. Positions
 * around the ring are told as shares of an arc, which may lie before 0 or beyond 1. A ring that
 * does not pass, or a cut that fails, gives nothing.
 */
#include "BevelRingKernel.h"

#include <BRep_Tool.hxx>
#include <ElCLib.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>

#include "CombineKernel.h"
#include "GuardedKernel.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"
#include "SweptWedgeKernel.h"

inline namespace kernel {

namespace {

// An arc as it runs around the ring, with the same surface on its left as all others.
class Arc {
 public:
  static constexpr double Precise = 1e-9;  // of a turn, or of itself

  Arc(const TopoDS_Edge& edge, const Stretch::Sides& sides) : _Edge(edge), _Curve(edge), _Sides(sides) {}

  const TopoDS_Edge& Edge() const { return _Edge; }
  const Stretch::Sides& Sides() const { return _Sides; }
  bool IsBent() const { return _Curve.GetType() == GeomAbs_Circle || _Curve.GetType() == GeomAbs_Ellipse; }
  gp_Pnt EndAt(bool last) const {
    return BRep_Tool::Pnt(last ? TopExp::LastVertex(_Edge, true) : TopExp::FirstVertex(_Edge, true));
  }
  // Needs a circle or an ellipse, as ParameterOf has no answer for other curves. RingOf therefore
  // tests IsBent before it comes here.
  bool RunsThrough(const gp_Pnt& point) const {
    return _Curve.Value(ParameterOf(point)).Distance(point) < LengthTolerance;
  }
  // How far the ring goes on from one of its ends to a point, as a share of the arc.
  double WayTo(const gp_Pnt& point, bool fromLast) const {
    // A reversed edge runs against its curve, so its running end is the curve's first parameter,
    // and the way on from there counts downwards.
    const bool runsBack = fromLast == (_Edge.Orientation() == TopAbs_REVERSED);
    const double at = ParameterOf(point), way = runsBack ? _Curve.FirstParameter() - at : at - _Curve.LastParameter(),
                 turn = 2 * std::numbers::pi;
    // The way is brought into one turn, but Precise lets a tiny negative one stay near 0 instead
    // of becoming almost a full turn. For an arc from 0 to a quarter turn, a point at half a turn
    // lies a quarter turn past the end, which is a share of 1.
    return (way - turn * std::floor(way / turn + Precise)) / (_Curve.LastParameter() - _Curve.FirstParameter());
  }
  // In the middle of the arc.
  bool HasRoom(double length) const {
    const auto rails = RailsOf(length);
    return LocateInFace(_Sides[0], rails[0]) <= 0 && LocateInFace(_Sides[1], rails[1]) <= 0;
  }
  gp_Pnt MiddleOfBevel(double length) const {
    const auto rails = RailsOf(length);
    return gp_Pnt((rails[0].XYZ() + rails[1].XYZ()) / 2);
  }

 private:
  std::array<gp_Pnt, 2> RailsOf(double length) const {
    const Stretch stretch(_Edge, _Sides, length);
    return {stretch.RailAt(0, 0.5), stretch.RailAt(1, 0.5)};
  }
  double ParameterOf(const gp_Pnt& point) const {
    return _Curve.GetType() == GeomAbs_Circle ? ElCLib::Parameter(_Curve.Circle(), point)
                                              : ElCLib::Parameter(_Curve.Ellipse(), point);
  }

  TopoDS_Edge _Edge;
  BRepAdaptor_Curve _Curve;
  Stretch::Sides _Sides;
};

// In running order. Empty when they are no ring.
std::vector<Arc> RingOf(const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges) {
  std::vector<Arc> left, ring;
  for (TopoDS_Edge edge : edges) {
    Stretch::Sides sides = SidesOf(graph, edge);
    // Reversing an edge swaps its sides as well, so both are done together. Arcs with the same
    // surface on their left then run the same way around.
    if (!left.empty() && !OnSameSurface(sides[0], left[0].Sides()[0])) std::swap(sides[0], sides[1]), edge.Reverse();
    left.emplace_back(edge, sides);
    for (const int side : {0, 1})
      if (!left.back().IsBent() || !OnSameSurface(sides[side], left[0].Sides()[side])) return {};
    // Start, middle and end must lie on the first arc's curve, because the same two surfaces can
    // meet in more than one circle.
    for (const double at : {0., 0.5, 1.})
      if (!left[0].RunsThrough(BRepAdaptor_Curve(edge).Value(ParameterAt(edge, at)))) return {};
  }
  ring.push_back(left[0]);
  for (left.erase(left.begin()); !left.empty();) {
    // The next arc is the one whose start comes soonest after the end of the last one placed, so
    // the edges may be given in any order.
    const auto wayTo = [&](const Arc& next) { return ring.back().WayTo(next.EndAt(false), true); };
    const auto next = std::ranges::min_element(left, {}, wayTo);
    ring.push_back(*next);
    left.erase(next);
  }
  return ring;
}

// Whether nothing of the bevel's sides goes on between an arc and the next one. A shallow flat leaves some of them.
bool IsGroove(const TopoDS_Shape& solid, bool isOuter, const Arc& arc, const Arc& next, double length) {
  constexpr double Almost = 0.95;  // of the bevel's width: it may end where two grooves meet
  const double gap = arc.WayTo(next.EndAt(false), true);
  if (gap < Arc::Precise) return true;
  // The arc's own curve goes on past its end: from 1 to 1 + gap the stretch covers just the gap,
  // and 0.5 is the middle of it.
  const Stretch between(arc.Edge(), arc.Sides(), length, 1, 1 + gap);
  const gp_Pnt edge = between.PointAt(0.5);
  return std::ranges::all_of(std::array{0, 1}, [&](int side) {
    const gp_Pnt near = edge.Translated(gp_Vec(edge, between.RailAt(side, 0.5)) * Almost);
    // In the gap of an outer ring there must be no material where the side of the bevel would be;
    // in that of an inner ring there must be some.
    return LocateInSolid(solid, near) == (isOuter ? 1 : -1);
  });
}

// Two halves, from the middle of one gap to that of another one.
std::vector<Stretch> StretchesAround(const std::vector<Arc>& ring, double length) {
  const Arc &first = ring.front(), &last = ring.back(), &turn = ring[ring.size() / 2 - 1],
            &back = ring[ring.size() / 2];
  const auto reach = [](const Arc& start, const Arc& before, const Arc& end, const Arc& after) {
    const double gap = start.WayTo(before.EndAt(true), false);
    // Shares of the start arc, reaching halfway into the gap at both ends. With four arcs of 60
    // degrees and gaps of 30, a gap is 0.5, so the first half goes from -0.25 to 1 + (1.5 + 2) / 2
    // = 2.75. That is three arc lengths, or half a turn.
    return std::pair(-gap / 2, 1 + (start.WayTo(end.EndAt(true), true) + start.WayTo(after.EndAt(false), true)) / 2);
  };
  const auto [from, to] = reach(first, last, turn, back);
  const auto [on, end] = reach(back, turn, last, first);
  return {{first.Edge(), first.Sides(), length, from, to}, {back.Edge(), back.Sides(), length, on, end}};
}

KernelResult Bevelled(const TopoDS_Shape& solid, bool isOuter, const std::vector<Arc>& ring, double length) {
  const SweptWedge wedge = WedgeAlong(StretchesAround(ring, length), true, length, 0);
  const KernelResult cut = Boolean(isOuter ? BooleanKind::Difference : BooleanKind::Union, solid, wedge.whole.shape);
  const TopoDS_Shape shape = OnlySolidOf(cut.shape);
  if (shape.IsNull() || !ChangeIsSound(solid, shape)) throw KernelFailure("the ring cannot be bevelled", {solid});
  const auto imagesOf = [&](const TopoDS_Face& face, const KernelResult& steps) {
    return ImagesOf(std::vector<TopoDS_Face>{face}, *steps.history);
  };
  // What stands in a groove would be cut, too.
  for (const TopoDS_Face& face : FacesIn(solid))
    if (imagesOf(face, cut).empty()) throw KernelFailure("something lies between the arcs", {face});
  // The bevels are followed through the making of the wedge first and through the cut after that,
  // so the two histories have to be joined in this order.
  KernelResult steps = wedge.whole;
  steps.Then(cut);
  std::vector<std::pair<TopoDS_Edge, TopoDS_Face>> bevels;
  for (const TopoDS_Face& half : wedge.bevels)
    for (const TopoDS_Face& bevel : imagesOf(half, steps)) {
      // A face of the bevel has to hold the middle of some arc's bevel. Without one it is let
      // through only as a sliver, with no more area than the tolerance times the length.
      const size_t known = bevels.size();
      for (const Arc& arc : ring)
        if (LocateInFace(bevel, arc.MiddleOfBevel(length)) < 0) bevels.emplace_back(arc.Edge(), bevel);
      if (bevels.size() == known && MeasureArea(bevel).amount > LengthTolerance * length)
        throw KernelFailure("something lies between the arcs", {bevel});
    }
  if (bevels.size() != ring.size()) throw KernelFailure("the bevel is not there all around", {solid});
  const auto generated = [&](const TopoDS_Shape& cell) {
    TopTools_ListOfShape faces;
    for (const auto& [edge, bevel] : bevels)
      if (cell.IsSame(edge)) faces.Append(bevel);
    return faces;
  };
  return OutcomeOf({solid}, shape, {[&](const TopoDS_Shape& cell) { return cut.history->Modified(cell); }, generated});
}

}  // namespace

std::optional<KernelResult> BevelPartedRing(const TopoDS_Shape& solid, const FaceGraph& graph,
                                            const std::vector<TopoDS_Edge>& arcs, double length) {
  const EdgeKind kind = KindOfEdge(graph, graph.FindLink(arcs[0]));
  const auto isAlike = [&](const TopoDS_Edge& arc) { return KindOfEdge(graph, graph.FindLink(arc)) == kind; };
  if ((kind != EdgeKind::Convex && kind != EdgeKind::Concave) || !std::ranges::all_of(arcs, isAlike)) return {};
  try {
    OCC_CATCH_SIGNALS
    const std::vector<Arc> ring = RingOf(graph, arcs);
    const bool isOuter = kind == EdgeKind::Convex;
    if (ring.empty() || !std::ranges::all_of(ring, [&](const Arc& arc) { return arc.HasRoom(length); })) return {};
    for (size_t i = 0; i < ring.size(); i++)
      if (!IsGroove(solid, isOuter, ring[i], ring[(i + 1) % ring.size()], length)) return {};
    return Bevelled(solid, isOuter, ring, length);
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  } catch (const KernelFailure&) {
  }
  return {};
}

}  // namespace kernel
