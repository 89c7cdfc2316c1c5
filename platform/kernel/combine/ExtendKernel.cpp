/*
 * Moves free edges of a skin outwards, or inwards for a negative length, and rebuilds the faces
 * beside them. A SkinExtension serves one run: it settles the length of the moving edges, then the
 * curves they move to, then the corners, and only then makes edges and faces, because curves and
 * edges are cached when first asked for. ExtendSkin runs it for a given length, after joining
 * faces whose common edges would disturb the border. ExtendSkinUpTo and ExtendSkinThrough share a
 * search that tries lengths until the target cuts off all of the moved border.
 */
#include "ExtendKernel.h"

#include <BRepAlgoAPI_Section.hxx>
#include <BRepLib.hxx>
#include <Geom_Plane.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopTools_MapOfShape.hxx>
#include <tuple>

#include "BorderGrowthKernel.h"
#include "CrossingKernel.h"
#include "FaceBorderKernel.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SimplifyKernel.h"
#include "SkinHolesKernel.h"
#include "SkinsKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

gp_Dir TangentAtEnd(const TopoDS_Edge& edge, const TopoDS_Shape& end) {
  // LastVertex is asked without regard to the edge's orientation, so that it fits the end of the
  // curve's range. On a closed edge both ends are one vertex, and the last parameter is taken.
  const BRepAdaptor_Curve curve(edge);
  const bool last = TopExp::LastVertex(edge).IsSame(end);
  return TangentAt(edge, last ? curve.LastParameter() : curve.FirstParameter());
}

class SkinExtension {
 public:
  SkinExtension(const TopoDS_Shape& skin, const SkinGrowth& growth)
      : _Skin(skin), _Graph(skin), _Growth(growth), _Length(growth.length), _Border(_Graph, growth) {}

  KernelResult Run(const std::vector<TopoDS_Edge>& border) {
    // Growing and drawing back part ways here. In growth a failed advance ends the run. When
    // drawing back, an edge without an advance goes to _Vanished, and the run goes on with the
    // others, as long as one is left.
    _Lengths = LengthsOf(border);
    for (const auto& [link, length] : _Lengths) {
      const auto advance = [&, edge = link, by = length] {
        return _Border.AdvanceOf(_Graph.Edge(edge), _Graph.Links()[edge].first, by);
      };
      if (_Length > 0)
        _Advances[link] = advance();
      else if (const auto way = OrNone([&] { return std::optional(advance()); }))
        _Advances[link] = *way;
      else
        _Vanished.insert(link);
    }
    if (_Advances.empty())
      throw KernelFailure(_Vanished.empty() ? "the skin has no free edge there" : "the face is shorter than that",
                          {_Skin});
    // Two moving edges can share a vertex, and _Seen lets its corner be worked out once. This loop
    // needs _Advances and _Vanished complete, for a corner depends on what both of its edges do.
    for (const auto& [link, advance] : _Advances)
      for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(_Graph.Edge(link)))
        if (_Seen.Add(end)) MoveCorner(end);
    if (_Length > 0) return Rebuilt();
    try {
      // A border with vanished edges cannot be closed by rebuilding, so the failure is thrown on
      // purpose to reach CutBack below. If that finds nothing either, the first failure is the one
      // passed on.
      OCC_CATCH_SIGNALS
      if (!_Vanished.empty()) throw KernelFailure("the border closes before that length", {_Skin});
      return Rebuilt();
    } catch (const KernelFailure&) {
      const KernelResult cut = CutBack();
      if (cut.shape.IsNull()) throw;
      return cut;
    }
  }

  // What the moved edges have become.
  std::vector<TopoDS_Edge> MovedEdges() {
    // To be called after Run: EdgeNow reads the advances and corners found there, and hands out
    // the same edges that the new faces were built with.
    std::vector<TopoDS_Edge> moved;
    for (const auto& [link, advance] : _Advances) moved.push_back(EdgeNow(link));
    return moved;
  }

 private:
  // How far each border edge moves that does.
  std::map<int, double> LengthsOf(const std::vector<TopoDS_Edge>& border) const {
    // An empty border stands for all free edges. Otherwise `lengths`, if given, runs parallel to
    // `border`, and an edge that comes twice keeps the later length.
    std::map<int, double> moving;
    for (size_t i = 0; i < border.size(); i++) {
      const TopoDS_Edge& edge = border[i];
      const int link = _Graph.FindLink(edge);
      if (link < 0) throw KernelFailure("an edge is not on the skin", {edge});
      if (_Graph.Links()[link].second >= 0) throw KernelFailure("only a free edge can move outwards", {edge});
      moving[link] = _Growth.lengths.empty() ? _Length : _Growth.lengths[i];
    }
    for (int link = 0; link < int(_Graph.Links().size()) && border.empty(); link++)
      if (_Graph.Links()[link].second < 0) moving[link] = _Length;
    // Spreads the movement along smooth joints. A follower takes the length of the edge it was
    // reached from, but try_emplace does not overwrite one that is set: if the neighbour of an
    // edge moving by 2 was given 1, it keeps 1. The same test ends the walk on a closed border.
    std::vector<int> toFollow;
    for (const auto& [link, length] : moving) toFollow.push_back(link);
    while (_Growth.propagates && !toFollow.empty()) {
      const int link = toFollow.back();
      toFollow.pop_back();
      for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(_Graph.Edge(link)))
        for (const int next : _Graph.LinksAt(end))
          if (_Graph.Links()[next].second < 0 && RunsOn(link, next, end) &&
              moving.try_emplace(next, moving.at(link)).second)
            toFollow.push_back(next);
    }
    return moving;
  }

  // Whether two border edges meet at a vertex without a corner.
  bool RunsOn(int a, int b, const TopoDS_Vertex& vertex) const {
    // IsParallel also accepts opposite directions, which is needed because two edges that follow
    // each other on the border may be directed against each other.
    return a != b && TangentOf(a, vertex).IsParallel(TangentOf(b, vertex), SmoothAngle);
  }

  gp_Dir TangentOf(int link, const TopoDS_Vertex& vertex) const { return TangentAtEnd(_Graph.Edge(link), vertex); }

  // ---- Corners

  static TopoDS_Vertex VertexAt(const gp_Pnt& point, double size = VertexSize) {
    TopoDS_Vertex vertex;
    BRep_Builder().MakeVertex(vertex, point, size);
    return vertex;
  }

  // As large as two curves miss it that run on smoothly there.
  TopoDS_Vertex VertexBetween(const gp_Pnt& point, int a, int b, const TopoDS_Vertex& old) {
    // A curve that passes at a distance d asks for a vertex of size 1.1 d, so that both edges end
    // inside it. The limit of 1e100 admits points however far away, which is why the parameter is
    // used without a test here and elsewhere; calls with a real tolerance do test it.
    double size = VertexSize;
    for (const int link : {a, b}) {
      const Handle(Geom_Curve)& curve = CurveOf(link);
      size = std::max(size, 1.1 * curve->Value(*ParameterOn(curve, point, 1e100)).Distance(point));
    }
    if (size > LengthTolerance) throw KernelFailure("the border does not close any more", {old});
    return VertexAt(point, size);
  }

  // The curve that an edge runs on now. Free-form ones that stay go on beyond their ends: along the border on their
  // surface, between two faces where these meet.
  const Handle(Geom_Curve) & CurveOf(int link) {
    // Worked out once per link. Callers hold on to the returned reference while other curves are
    // added, which a std::map allows. A moved edge has the border of its advance, any other its
    // old curve, and free-form ones are made longer only in growth, since drawn back ends stay
    // within the old range.
    const auto [found, isNew] = _Curves.try_emplace(link);
    Handle(Geom_Curve)& curve = found->second;
    if (!isNew) return curve;
    const FaceGraph::Link& at = _Graph.Links()[link];
    const auto advance = _Advances.find(link);
    if (advance != _Advances.end()) return curve = advance->second.border;
    if (_Length > 0) curve = SimpleCurveOf(at.edge);
    if (curve.IsNull()) curve = WholeCurveOf(at.edge);
    if (!IsFree(curve) || _Length < 0) return curve;
    const BRepAdaptor_Curve range(at.edge);
    Handle(Geom_Curve) longer;
    if (at.second < 0) {
      longer = _Border.GoneOn({curve, range.FirstParameter(), range.LastParameter()}, _Border.GroundOf(at.first));
    } else {
      const std::vector<gp_Pnt> through{range.Value(range.FirstParameter()), MiddlePoint(at.edge),
                                        range.Value(range.LastParameter())};
      longer = _Border.CurveOver(
          through, CrossingsOf(WholeSurfaceOf(_Border.GroundOf(at.first)), WholeSurfaceOf(_Border.GroundOf(at.second)),
                               _Border.RegionAround(through)));
    }
    // Where no longer curve is found, the old one has to do; a corner beyond its end then fails to
    // be found later.
    return longer.IsNull() ? curve : curve = longer;
  }

  // The part of a curve around the point where it passes another one.
  CurvePiece PieceNear(const Handle(Geom_Curve) & curve, const gp_Pnt& point) const {
    // The reach is eight lengths, turned into parameters by the speed of the curve. For a length
    // of 5 on a circle of radius 10 with angles as parameters that is 8 * 5 / 10 = 4 to either
    // side. The 1e-9 guards against a point where the speed is zero, and free-form curves are
    // clipped to the range they have.
    const double at = *ParameterOn(curve, point, 1e100);
    gp_Pnt on;
    gp_Vec along;
    curve->D1(at, on, along);
    const double reach = 8 * std::abs(_Length) / std::max(along.Magnitude(), 1e-9);
    if (!IsFree(curve)) return {curve, at - reach, at + reach};
    return {curve, std::max(at - reach, curve->FirstParameter()), std::min(at + reach, curve->LastParameter())};
  }

  // How far an edge may lie off its surfaces, as imported ones do.
  double SizeOf(int link) const { return std::max(VertexSize, BRep_Tool::Tolerance(_Graph.Edge(link))); }

  // Where a free edge, moved or not, meets the neighbour that it had a corner with.
  std::optional<gp_Pnt> Crossing(int link, int neighbour, const TopoDS_Vertex& vertex) {
    const gp_Pnt old = BRep_Tool::Pnt(vertex);
    const auto advance = _Advances.find(link);
    // A free edge that stays still meets its neighbour at the old vertex.
    if (advance == _Advances.end()) return old;
    const Handle(Geom_Curve)& curve = CurveOf(neighbour);
    const CurvePiece moved = PieceNear(advance->second.border, old), other = PieceNear(curve, old);
    // Two that ran side by side there may meet before the corner and after it, and both far from it.
    const bool ranOn = RunsOn(link, neighbour, vertex);
    // Points to where the corner should go. If the neighbour leads away along +x, a length of 5
    // gives -5x, past its old end, and a length of -5 gives +5x, back along it.
    const gp_Vec ahead = gp_Vec(TangentOf(neighbour, vertex)) * (-RunsFrom(neighbour, vertex) * _Length);
    // The piece spans sixteen lengths unless it was clipped, so a sixteenth of it is a step of one
    // length. The search starts at the old corner and then tries 1, 3 and 6 lengths to either
    // side.
    const double at = *ParameterOn(curve, old, 1e100), reach = (other.last - other.first) / 16;
    // Free-form curves are traced on their surface, each a little beside it.
    const double size = IsFree(curve) || IsFree(advance->second.border)
                            ? LengthTolerance / 10
                            : std::min(SizeOf(neighbour), LengthTolerance / 2);
    std::optional<gp_Pnt> behind;
    for (const double step : {0., 1., -1., 3., -3., 6., -6.}) {
      const gp_Pnt start = step == 0 ? old : curve->Value(std::clamp(at + step * reach, other.first, other.last));
      const auto corner = MeetingPoint(start, {}, {&moved, &other}, size);
      // The meeting point is checked against both curves again, because a start in a bad place can
      // lead to a point that lies on neither.
      if (!corner || !ParameterOn(moved.curve, *corner, 1e-5 + size) || !ParameterOn(curve, *corner, 1e-5 + size))
        continue;
      // At a real corner the first hit counts. On a smooth joint a hit on the wrong side is only
      // kept in reserve, in case that no start leads to one ahead.
      if (!ranOn || gp_Vec(old, *corner).Dot(ahead) > 0) return corner;
      if (!behind) behind = corner;
    }
    return behind;
  }

  // A moved edge ends square to its old end: a new edge leads there across the surface, from the end of its neighbour
  // where that has moved less far.
  void StepAside(int link, const TopoDS_Vertex& vertex, const TopoDS_Vertex& start) {
    // Finds the tip by crossing the moved border with a plane that stands square to the old edge
    // at its end. Leaves the tip in _Ends and the connecting edge, from `start` to the tip, in
    // _Steps.
    const int face = _Graph.Links()[link].first;
    const gp_Pnt old = BRep_Tool::Pnt(vertex);
    const gp_Dir along = TangentOf(link, vertex);
    const Handle(Geom_Surface) surface = WholeSurfaceOf(_Border.GroundOf(face));
    // The tangent crossed with the outward normal leads out of the face, so a negative length
    // walks back into it. The point reached serves only as the place to look for the tip.
    const gp_Pnt reached =
        _Border.Walked(FormOf(_Graph.Face(face)), Sheet(surface), old,
                       gp_Vec(along).Crossed(OutwardNormal(_Graph.Face(face), old)), _Lengths.at(link));
    const CurvePiece moved = PieceNear(_Advances.at(link).border, reached);
    for (const Handle(Geom_Curve) & way :
         CrossingsOf(surface, new Geom_Plane(old, along), _Border.RegionAround({old, reached}))) {
      // The plane can meet the surface more than once. On a cylinder of radius 10 it cuts out the
      // lines at x = 10 and x = -10 for a corner at (10, 0, 0), and only the first passes through
      // that corner.
      if (!ParameterOn(way, old, LengthTolerance)) continue;
      const CurvePiece side = PieceNear(way, reached);
      const auto tip = MeetingPoint(reached, {}, {&moved, &side}, VertexSize);
      if (!tip || !ParameterOn(moved.curve, *tip, 1e-5) || !ParameterOn(way, *tip, 1e-5)) continue;
      const std::pair end{link, IndexOf(link, vertex)};
      _Ends[end] = VertexAt(*tip);
      _Steps[end] = EdgeBetween(way, start, _Ends[end], MiddleOf(BRep_Tool::Pnt(start), *tip));
      return;
    }
    throw KernelFailure("the border does not close any more", {vertex});
  }

  static gp_Pnt MiddleOf(const gp_Pnt& a, const gp_Pnt& b) { return a.Translated(gp_Vec(a, b) / 2); }

  // Whether a neighbour that stays lies beside what a moved edge gains, not in its way.
  bool LeavesRoom(int moved, int neighbour, const TopoDS_Vertex& vertex) const {
    // Compares the way the neighbour leaves the vertex with the way the border moves. At the outer
    // corner of a rectangle the product is -1 and there is room; at the inner corner of an L it is
    // 1 and the neighbour is in the way. The sine lets a smooth continuation, near 0, count as
    // room.
    const gp_Pnt old = BRep_Tool::Pnt(vertex);
    const gp_Vec out = TangentOf(moved, vertex).Crossed(OutwardNormal(_Graph.Face(_Graph.Links()[moved].first), old));
    const gp_Vec away = gp_Vec(TangentOf(neighbour, vertex)) * RunsFrom(neighbour, vertex);
    return away.Dot(out) < std::sin(SmoothAngle);
  }

  // 1 when the edge's direction leads away from the vertex.
  int RunsFrom(int link, const TopoDS_Vertex& vertex) const {
    // Here the orientation of the edge does count, unlike in IndexOf.
    return TopExp::FirstVertex(_Graph.Edge(link), true).IsSame(vertex) ? 1 : -1;
  }

  // Finds out where the border runs now instead of through this vertex.
  void MoveCorner(const TopoDS_Vertex& vertex) {
    // Sorts the edges at the vertex and takes the cases in a fixed order: a vanished neighbour, a
    // square end, a smooth joint with two different lengths, a plain corner, and last a corner
    // where an edge between faces arrives. The outcome goes to _Ends, _Steps and _Spurs, from
    // which EdgeNow and BorderNow read it.
    std::vector<int> free, inner;
    for (int link : _Graph.LinksAt(vertex)) (_Graph.Links()[link].second < 0 ? free : inner).push_back(link);
    const bool isCrowded = inner.size() == 1 && _Graph.Links()[inner[0]].crowded;  // where a skin stands on another one
    if (inner.size() > 1 || (free.size() != 2 && !isCrowded))
      throw KernelFailure("too many edges meet at the border", {vertex});
    const gp_Pnt old = BRep_Tool::Pnt(vertex);
    if (free.size() == 2 && (_Vanished.contains(free[0]) || _Vanished.contains(free[1])))
      return EndBesideVanished(free, vertex);
    const bool firstMoves = _Advances.contains(free[0]),
               onlyOneMoves = free.size() == 2 && firstMoves != _Advances.contains(free[1]);
    const int mover = free[firstMoves ? 0 : 1], other = free[firstMoves ? 1 : 0];
    // Where only one edge moves, a square end is made on demand in growth, if the neighbour leaves
    // room for it. Otherwise it is made only on a smooth joint, because there the moved curve runs
    // beside the neighbour and does not cross it.
    if (onlyOneMoves && (_Growth.endsSquare && _Length > 0 ? LeavesRoom(mover, other, vertex)
                                                           : inner.empty() && RunsOn(mover, other, vertex)))
      return StepAside(mover, vertex, vertex);
    if (inner.empty() && !onlyOneMoves && RunsOn(free[0], free[1], vertex) &&
        _Lengths.at(free[0]) != _Lengths.at(free[1])) {
      // Both edges move here, by different lengths, which leaves a step between them. With 2 and
      // 5, the nearer one gets its tip at 2, and its own step is dropped again. The step of the
      // farther one then runs from 2 to 5 instead of from the old vertex.
      const bool firstIsNear = std::abs(_Lengths.at(free[0])) < std::abs(_Lengths.at(free[1]));
      const int near = free[firstIsNear ? 0 : 1];
      const std::pair end{near, IndexOf(near, vertex)};
      StepAside(near, vertex, vertex);
      _Steps.erase(end);
      return StepAside(free[firstIsNear ? 1 : 0], vertex, _Ends[end]);
    }
    if (inner.empty()) {
      const auto point = CornerOf(free[0], free[1], old, vertex);
      if (!point && onlyOneMoves) return StepAside(mover, vertex, vertex);
      if (!point) throw KernelFailure("the border does not close any more", {vertex});
      // Both edges get the same vertex, which keeps the border closed, also when one of them has
      // only become longer or shorter.
      const TopoDS_Vertex corner = VertexBetween(*point, free[0], free[1], vertex);
      for (int link : free) _Ends[{link, IndexOf(link, vertex)}] = corner;
      return;
    }
    // The edge between faces goes as far as all do; what reaches farther has a piece of it for itself.
    std::vector<gp_Pnt> reached;
    for (const int link : free) {
      const auto point = Crossing(link, inner[0], vertex);
      // A border that does not come to that edge ends beside it, and leaves it to the others.
      if (!point) StepAside(link, vertex, vertex);
      reached.push_back(point.value_or(old));
    }
    // The sign makes the common vertex the one that all borders leave in the skin. For crossings 3
    // and 5 away from the old vertex, growth takes 3 as common and 5 as tip. Drawing back compares
    // -3 and -5 and takes 5 as common. Either way a piece of 2 is left over for one side.
    const auto away = [&](const gp_Pnt& point) { return (_Length > 0 ? 1 : -1) * point.Distance(old); };
    const auto [near, far] = std::ranges::minmax_element(reached, {}, away);
    const double apart = near->Distance(*far),
                 size = apart < LengthTolerance ? std::max(VertexSize, 1.1 * apart) : VertexSize;
    // The old vertex is kept where nothing moved, because EdgeNow recognises an unchanged edge by
    // it.
    const auto vertexAt = [&](const gp_Pnt& point) {
      return point.Distance(old) < LengthTolerance ? vertex : VertexAt(point, size);
    };
    const TopoDS_Vertex common = vertexAt(*near), tip = apart < LengthTolerance ? common : vertexAt(*far);
    const int end = IndexOf(inner[0], vertex);
    _Ends[{inner[0], end}] = common;
    const TopoDS_Edge rest =
        tip.IsSame(common) ? TopoDS_Edge() : EdgeBetween(CurveOf(inner[0]), common, tip, MiddleOf(*near, *far));
    for (size_t i = 0; i < free.size(); i++) {
      // There is room for two places only. With crossings at 3, 4 and 5 the middle one fits
      // neither the common vertex nor the tip, and the corner is refused.
      const bool isNear = reached[i].Distance(*near) <= reached[i].Distance(*far);
      if (reached[i].Distance(isNear ? *near : *far) > LengthTolerance)
        throw KernelFailure("too many edges meet at the border", {vertex});
      // An end that StepAside has set before is left as it is by try_emplace.
      _Ends.try_emplace({free[i], IndexOf(free[i], vertex)}, isNear ? common : tip);
      if (!isNear && !rest.IsNull()) _Spurs[{_Graph.Links()[free[i]].first, inner[0], end}] = rest;
    }
  }

  // Beside a round corner that is gone, the border passes where its end has moved to.
  void EndBesideVanished(const std::vector<int>& free, const TopoDS_Vertex& vertex) {
    // With both edges gone there is no border left to end here. Otherwise the remaining edge gets
    // its new end, which CutBack needs, since Run does not rebuild a skin with vanished edges.
    const int left = free[_Vanished.contains(free[0]) ? 1 : 0];
    if (_Vanished.contains(left)) return;
    const bool isSmooth = _Advances.contains(left) && RunsOn(free[0], free[1], vertex);
    const auto point = isSmooth ? CornerOf(free[0], free[1], BRep_Tool::Pnt(vertex), vertex) : std::nullopt;
    if (!point) throw KernelFailure("the border does not close any more", {vertex});
    _Ends[{left, IndexOf(left, vertex)}] = VertexAt(*point);
  }

  std::optional<gp_Pnt> CornerOf(int a, int b, const gp_Pnt& old, const TopoDS_Vertex& vertex) {
    // Edges with a real corner are made to cross. On a smooth joint the curves hardly cross at
    // all, so the old vertex is shifted straight out by the length and dropped onto the moved
    // curve. If that is farther off than the length itself, there is no corner.
    const bool movesA = _Advances.contains(a);
    const int moved = movesA ? a : b, other = movesA ? b : a;
    if (!RunsOn(a, b, vertex)) return Crossing(moved, other, vertex);
    const Handle(Geom_Curve) curve = CurveOf(moved);
    const gp_Vec out = TangentOf(moved, vertex).Crossed(OutwardNormal(_Graph.Face(_Graph.Links()[moved].first), old));
    const double length = _Lengths.at(moved);
    const auto t = ParameterOn(curve, old.Translated(out * length), std::abs(length));
    return t ? std::optional(curve->Value(*t)) : std::nullopt;
  }

  int IndexOf(int link, const TopoDS_Vertex& vertex) const {
    // Counts the ends along the curve, however the edge is oriented: 0 at its start, 1 at its end.
    // The keys of _Ends, _Steps and _Spurs depend on this, and BorderNow swaps the two for edges
    // used in reverse.
    return TopExp::FirstVertex(_Graph.Edge(link)).IsSame(vertex) ? 0 : 1;
  }

  // ---- New edges and faces

  // An edge that runs from one vertex to the other, past a point.
  static TopoDS_Edge EdgeBetween(const Handle(Geom_Curve) & on, const TopoDS_Vertex& from, const TopoDS_Vertex& to,
                                 const gp_Pnt& past) {
    // On a closed curve two vertices leave two ways to go, and `past` decides. In degrees, take
    // `from` at 300, `to` at 60 and `past` at 180: `to` becomes 420 and `past` 540, which is not
    // before 420. So the edge runs backwards, `from` becomes 660, and the range is 420 to 660,
    // with 540 inside.
    const Handle(Geom_Curve) curve = BegunOpposite(on, *ParameterOn(on, past, 1e100));
    double a = *ParameterOn(curve, BRep_Tool::Pnt(from), 1e100), b = *ParameterOn(curve, BRep_Tool::Pnt(to), 1e100);
    bool forward = a < b;
    if (const double period = PeriodOf(curve); period > 0) {
      double over = *ParameterOn(curve, past, 1e100);
      while (b < a) b += period;
      while (over < a) over += period;
      forward = over < b;
      if (!forward) a += period;
    }
    const BRep_Builder builder;
    TopoDS_Edge edge;
    builder.MakeEdge(edge, curve, VertexSize);
    // The vertex at the lower parameter has to be the forward one. An edge that runs against its
    // curve is built along it and then reversed, so that its own direction still leads from `from`
    // to `to`.
    builder.Add(edge, (forward ? from : to).Oriented(TopAbs_FORWARD));
    builder.Add(edge, (forward ? to : from).Oriented(TopAbs_REVERSED));
    builder.Range(edge, std::min(a, b), std::max(a, b));
    return forward ? edge : TopoDS::Edge(edge.Reversed());
  }

  static gp_Vec ChordBetween(const TopoDS_Vertex& from, const TopoDS_Vertex& to) {
    return gp_Vec(BRep_Tool::Pnt(from), BRep_Tool::Pnt(to));
  }

  // A point between the new ends of a moved edge, which runs as the old one did. Of an arc that its neighbours cut off,
  // not even the middle need be left.
  static gp_Pnt OnTheWay(const TopoDS_Edge& old, const Advance& advance, const TopoDS_Vertex& from,
                         const TopoDS_Vertex& to) {
    const double period = PeriodOf(advance.border);
    // On an open or free-form curve there is one way between two points, and the point reached by
    // the advance will do.
    if (period == 0 || IsFree(advance.border)) return advance.reached;
    const auto parameterOf = [&](const gp_Pnt& point) { return *ParameterOn(advance.border, point, 1e100); };
    const BRepAdaptor_Curve range(old);
    gp_Pnt point;
    gp_Vec along;
    advance.border->D1(parameterOf(advance.reached), point, along);
    // The direction of the old edge tells which of the two arcs is meant. From 350 to 20 degrees
    // going forward, the end becomes 380 and the middle 365, that is 5; without the turn it would
    // be 185, on the far side.
    const bool forward = along.Dot(TangentAt(old, (range.FirstParameter() + range.LastParameter()) / 2)) > 0;
    const double start = parameterOf(BRep_Tool::Pnt(from));
    double end = parameterOf(BRep_Tool::Pnt(to));
    if (forward && end < start) end += period;
    if (!forward && end > start) end -= period;
    return advance.border->Value((start + end) / 2);
  }

  // The middle of an edge that stays on its closed curve while its ends move along it, by about the growth's length:
  // not by a turn more or less.
  gp_Pnt MiddleAlong(int link, const TopoDS_Edge& old, const std::array<TopoDS_Vertex, 2>& ends) {
    const Handle(Geom_Curve) curve = CurveOf(link);
    const double period = PeriodOf(curve);
    gp_Pnt middle;
    gp_Vec along;
    curve->D1(*ParameterOn(curve, MiddlePoint(old), 1e100), middle, along);
    // Multiplied by `way`, parameters rise along the old edge, so that the first end lies below
    // the second whichever way the curve runs.
    const int way = along.Dot(TangentAt(old, ParameterAt(old, 0.5))) > 0 ? 1 : -1;
    std::array<double, 2> before, now;
    for (const int i : {0, 1}) {
      const TopoDS_Vertex vertex = i == 0 ? TopExp::FirstVertex(old) : TopExp::LastVertex(old);
      before[i] = way * *ParameterOn(curve, BRep_Tool::Pnt(vertex), 1e100);
      if (i == 1 && before[1] <= before[0]) before[1] += period;
      now[i] = before[i];
      if (ends[i].IsSame(vertex)) continue;
      // Turns the length into parameters. A moving neighbour replaces it by its own length,
      // counted as a loss where its border comes towards this edge instead of going beyond its
      // end.
      double growth = _Length / along.Magnitude();
      for (const int other : _Graph.LinksAt(vertex))
        if (_Advances.contains(other))
          growth = (LeavesRoom(other, link, vertex) ? 1 : -1) * _Lengths.at(other) / along.Magnitude();
      // Picks the turn nearest to the expected place. In degrees, an edge from 10 to 350 whose end
      // grows by 15 is expected to end at 365; the vertex is found at 5 and becomes 365, so the
      // edge spans 355. With a growth of 20 it would span 360 and be refused below.
      const double expected = before[i] + (i == 0 ? -growth : growth);
      now[i] = way * *ParameterOn(curve, BRep_Tool::Pnt(ends[i]), 1e100);
      now[i] += period * std::round((expected - now[i]) / period);
    }
    const double least = LengthTolerance / along.Magnitude();
    if (now[1] - now[0] < least) throw KernelFailure("the face is shorter than that", {old});
    if (now[1] - now[0] > period - least) throw KernelFailure("the skin would run into itself", {old});
    return curve->Value(way * (now[0] + now[1]) / 2);
  }

  // What stands for an edge now, in its own direction.
  const TopoDS_Edge& EdgeNow(int link) {
    // The entry is made before the edge is, so a failure further down leaves an empty edge behind,
    // which CutBack relies on. The cache also gives both faces at a link the very same edge,
    // without which the skin would come apart there.
    const auto [found, isNew] = _Edges.try_emplace(link);
    TopoDS_Edge& now = found->second;
    if (!isNew) return now;
    const TopoDS_Edge old = TopoDS::Edge(_Graph.Edge(link).Oriented(TopAbs_FORWARD));
    const auto end = [&](int index) {
      const auto moved = _Ends.find({link, index});
      return moved != _Ends.end() ? moved->second : index == 0 ? TopExp::FirstVertex(old) : TopExp::LastVertex(old);
    };
    const auto advance = _Advances.find(link);
    // Handing back the old edge itself lets Rebuilt see that nothing changed, and faces with only
    // such edges stay as they are.
    if (advance == _Advances.end() && end(0).IsSame(TopExp::FirstVertex(old)) && end(1).IsSame(TopExp::LastVertex(old)))
      return now = old;
    const bool goesRound = advance == _Advances.end() && PeriodOf(CurveOf(link)) > 0 && !IsFree(CurveOf(link));
    // When drawn back too far, the ends pass each other: an old chord of (10, 0, 0) and a new one
    // of (-2, 0, 0) give -20. Arcs on closed curves are left out, since their chord can turn
    // around rightly; MiddleAlong does the check for them.
    if (_Length < 0 && !goesRound &&
        ChordBetween(end(0), end(1)).Dot(ChordBetween(TopExp::FirstVertex(old), TopExp::LastVertex(old))) <= 0)
      throw KernelFailure("the face is shorter than that", {old});
    const gp_Pnt past = goesRound                    ? MiddleAlong(link, old, {end(0), end(1)})
                        : advance == _Advances.end() ? MiddlePoint(old)
                                                     : OnTheWay(old, advance->second, end(0), end(1));
    now = EdgeBetween(CurveOf(link), end(0), end(1), past);
    // The new edge inherits the tolerance of the old one, and its vertices have to be at least as
    // large as that to remain valid.
    BRep_Builder().UpdateEdge(now, SizeOf(link));
    for (const TopoDS_Vertex& tip : EachPart<TopoDS_Vertex>(now)) BRep_Builder().UpdateVertex(tip, SizeOf(link));
    return now;
  }

  RunningEdges BorderNow(int face, const TopoDS_Wire& wire) {
    RunningEdges border;
    for (const TopoDS_Edge& old : RunningEdgesOf(_Graph.Face(face), wire)) {
      const int link = _Graph.FindLink(old);
      if (link < 0) {
        border.push_back(old);  // a pole
        continue;
      }
      // EdgeNow answers in the direction of the curve, so both the edge and its end numbers are
      // turned where the wire uses it in reverse.
      TopoDS_Edge now = EdgeNow(link);
      if (old.Orientation() == TopAbs_REVERSED) now.Reverse();
      const int start = old.Orientation() == TopAbs_REVERSED ? 1 : 0;
      const auto before = _Spurs.find({face, link, start}), after = _Spurs.find({face, link, 1 - start});
      const auto stepUp = _Steps.find({link, start}), stepDown = _Steps.find({link, 1 - start});
      // The order makes a closed chain. Steps lead from the old place to the new end, hence
      // forward before the edge and reversed after it. Spurs lead from the common vertex to the
      // tip, hence the other way round.
      if (stepUp != _Steps.end()) border.push_back(stepUp->second);
      if (before != _Spurs.end()) border.push_back(TopoDS::Edge(before->second.Reversed()));  // back from its tip
      border.push_back(now);
      if (after != _Spurs.end()) border.push_back(after->second);
      if (stepDown != _Steps.end()) border.push_back(TopoDS::Edge(stepDown->second.Reversed()));
    }
    return border;
  }

  KernelResult Rebuilt() {
    // Holds only the faces whose border has changed; Assembled takes the others over from the old
    // skin.
    std::map<int, TopoDS_Face> faces;
    for (int face = 0; face < _Graph.NbFaces(); face++) {
      std::vector<RunningEdges> borders;
      bool changed = false;
      const auto isNew = [&](const TopoDS_Edge& edge) {
        return _Graph.FindLink(edge) < 0 && !BRep_Tool::Degenerated(edge);  // poles have no link, old ones neither
      };
      for (const TopoDS_Wire& wire : EachPart<TopoDS_Wire>(_Graph.Face(face).Oriented(TopAbs_FORWARD))) {
        borders.push_back(BorderNow(face, wire));
        changed |= std::ranges::any_of(borders.back(), isNew);
      }
      if (!changed) continue;
      // Gives a place on the old face near a point, from which the new borders can be located on
      // the surface.
      const auto hint = [&](const gp_Pnt& point) { return ProjectOnSurface(_Graph.Face(face), point).parameter; };
      faces[face] = FaceWithBorders(_Border.GroundOf(face), {}, borders, hint);
      // On free forms borders lie a little beside their surface.
      if (!faces[face].IsNull()) BRepLib::SameParameter(faces[face], VertexSize, true);
      // When drawing back, a failure here makes Run turn to CutBack.
      if (faces[face].IsNull() || !IsSound(faces[face], [](auto&) { return false; }) ||
          MeasureArea(faces[face]).amount <= 0)
        throw KernelFailure("the face cannot grow that far", {_Graph.Face(face)});
    }
    // Feeds the history. Steps and spurs stem from no old edge, so they do not appear here as the
    // image of one.
    const auto modified = [&](const TopoDS_Shape& cell) {
      TopTools_ListOfShape images;
      if (const auto face = faces.find(_Graph.FindFace(cell)); face != faces.end()) images.Append(face->second);
      if (const int link = _Graph.FindLink(cell); link >= 0) images.Append(EdgeNow(link));
      return images;
    };
    return OutcomeOf({_Skin}, Assembled(_Skin, faces), {modified, {}});
  }

  // Whether an edge that moves about its face's axis goes by more than that face.
  bool ComesBackAround(int link) const {
    const TopoDS_Face& face = _Graph.Face(_Graph.Links()[link].first);
    const BRepAdaptor_Surface surface(face);
    if (!surface.IsUPeriodic()) return false;
    const gp_Pnt middle = MiddlePoint(_Graph.Edge(link));
    const gp_Pnt2d at = ProjectOnSurface(face, middle).parameter;
    gp_Pnt point;
    gp_Vec around, along;
    surface.D1(at.X(), at.Y(), point, around, along);
    double first = 0, last = 0, low = 0, high = 0;
    BRepTools::UVBounds(face, first, last, low, high);
    // The width of the face around its axis at the edge: a half cylinder of radius 10 has 10 *
    // 3.14 = 31.4. An edge that runs around the axis itself moves along it and cannot come back,
    // which the angle test sorts out.
    const double turned = around.Magnitude() * (last - first);
    return std::abs(_Lengths.at(link)) > turned &&
           !around.IsParallel(TangentAt(_Graph.Edge(link), ParameterAt(_Graph.Edge(link), 0.5)), 1);
  }

  // Holes and notches are in the way of the new border, or a short piece of it vanishes between others: it cuts the
  // skin as it is. Null where it does not cut off the old one.
  KernelResult CutBack() {
    // Edges from the failed rebuild are dropped, empty ones included, so that they are made
    // afresh. Those that fail again are simply missing among the cutters.
    _Edges.clear();
    std::vector<TopoDS_Shape> cutters;
    std::vector<gp_Pnt> cutOff;
    for (const auto& [link, advance] : _Advances) {
      if (ComesBackAround(link)) return {};
      cutOff.push_back(MiddlePoint(_Graph.Edge(link)));
      if (const TopoDS_Edge now = OrNone([&] { return EdgeNow(link); }); !now.IsNull()) cutters.push_back(now);
    }
    // Vanished edges have nothing to cut with, but their old place has to be cut off all the same.
    for (const int link : _Vanished) cutOff.push_back(MiddlePoint(_Graph.Edge(link)));
    for (const auto& [at, spur] : _Spurs) cutters.push_back(spur);
    for (const auto& [at, step] : _Steps) cutters.push_back(step);
    KernelResult cut = CutSkinAround(_Skin, cutters, cutOff, true);
    if (cut.shape.IsNull()) return {};
    const FaceGraph graph(cut.shape);
    for (const auto& [link, advance] : _Advances) {
      // EdgeNow returns the empty edge here, without throwing, where it failed above.
      if (EdgeNow(link).IsNull()) continue;
      for (const TopoDS_Edge& now : ImagesOf(std::vector{EdgeNow(link)}, *cut.history)) {
        if (!IsOnSameSide(graph, now, link)) return {};
        // The cut knows the new border only as a cutter, so the history is told by hand which old
        // edge it stands for.
        cut.history->AddModified(_Graph.Edge(link), now);
      }
    }
    return cut;
  }

  // Whether a new border has the skin where the old one had it, or square to that, as where a fold is reached.
  bool IsOnSameSide(const FaceGraph& graph, const TopoDS_Edge& now, int link) const {
    // The normal crossed with the running direction points into the face. A product above -0.5
    // admits directions less than 120 degrees apart: a fold at 90 passes, while a skin on the
    // opposite side gives -1. An edge that is not in the cut skin has no side to compare.
    const int at = graph.FindLink(now), before = _Graph.Links()[link].first;
    if (at < 0) return true;
    const auto into = [](const FaceGraph& on, int edge, int face) {
      const TopoDS_Edge running = on.EdgeOn(edge, face);
      return OutwardNormal(on.Face(face), MiddlePoint(running)).Crossed(TangentAt(running, ParameterAt(running, 0.5)));
    };
    return into(graph, at, graph.Links()[at].first).Dot(into(_Graph, link, before)) > -0.5;
  }

  TopoDS_Shape Assembled(const TopoDS_Shape& old, const std::map<int, TopoDS_Face>& faces) const {
    // Goes down through the containers and swaps faces on the way. The copy is filled while it is
    // forward, because Add would turn the parts once more in a reversed one.
    if (old.ShapeType() == TopAbs_FACE) {
      const auto face = faces.find(_Graph.FindFace(old));
      return face == faces.end() ? old : face->second;
    }
    TopoDS_Shape now = old.EmptyCopied().Oriented(TopAbs_FORWARD);
    for (const TopoDS_Shape& part : EachPart(old)) BRep_Builder().Add(now, Assembled(part, faces));
    return now;
  }

  TopoDS_Shape _Skin;
  FaceGraph _Graph;
  SkinGrowth _Growth;
  // Its sign decides between growing and drawing back, also where the edges have lengths of their
  // own.
  double _Length;
  std::map<int, double> _Lengths;  // by link
  // Set up from _Graph, so it has to be declared after it.
  BorderGrowth _Border;
  std::map<int, Advance> _Advances;                    // by link
  std::set<int> _Vanished;                             // links that are too short to move
  std::map<int, Handle(Geom_Curve)> _Curves;           // by link
  std::map<std::pair<int, int>, TopoDS_Vertex> _Ends;  // by link and end, where it moved
  // By link; an empty edge marks one that could not be made.
  std::map<int, TopoDS_Edge> _Edges;                   // by link
  // By face, the link between two faces and its end: the piece from the new common vertex to the face's tip.
  std::map<std::tuple<int, int, int>, TopoDS_Edge> _Spurs;
  std::map<std::pair<int, int>, TopoDS_Edge> _Steps;  // by link and end: from the old vertex to the new one
  // Vertices whose corner has been dealt with.
  TopTools_MapOfShape _Seen;
};

// Holes do not grow smaller, they go at once.
KernelResult ExtendOverHoles(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& border,
                             const SkinGrowth& growth) {
  if (const KernelResult whole = WholeTurnOf(skin, growth.length); !whole.shape.IsNull()) return whole;
  KernelResult closed = WithoutHoles(skin, border);
  const std::vector<TopoDS_Edge> left = ImagesOf(border, *closed.history);
  // If closing the holes used up the whole given border, nothing is left to move. This has to be
  // caught, since an empty border would tell Run to move all free edges.
  if (left.empty() && !border.empty()) return closed;
  closed.Then(SkinExtension(closed.shape, growth).Run(left));
  return closed;
}

// Edges between faces on one surface, where one ends at a corner of the border or so near that it may pass it: that one
// would lead the border astray.
std::vector<TopoDS_Edge> EdgesIntoCorners(const TopoDS_Shape& skin, double length) {
  // With a length of 5, an end counts as near a corner when one of the two border edges there is
  // shorter than 20.
  constexpr double Near = 4;  // lengths
  const FaceGraph graph(skin);
  const auto endsInCorner = [&](const TopoDS_Edge& edge) {
    for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(edge)) {
      std::vector<gp_Dir> along;
      double room = RealLast();
      for (const int link : graph.LinksAt(end)) {
        const TopoDS_Edge& border = graph.Edge(link);
        if (graph.Links()[link].second >= 0) continue;
        along.push_back(TangentAtEnd(border, end));
        room = std::min(room, MeasureLength(border).amount);
      }
      // Exactly two free edges make a plain point of the border, with one on either side of the
      // inner edge; other ends are not judged.
      if (along.size() == 2 && (room < Near * std::abs(length) || !along[0].IsParallel(along[1], SmoothAngle)))
        return true;
    }
    return false;
  };
  std::vector<TopoDS_Edge> edges;
  for (const FaceGraph::Link& link : graph.Links())
    if (PartsOneSurface(graph, link) && !IsFree(WholeCurveOf(link.edge))) edges.push_back(link.edge);
  // It is all or none: one edge that ends badly has all edges of this kind joined away, and
  // without one the skin keeps its faces.
  return std::ranges::any_of(edges, endsInCorner) ? edges : std::vector<TopoDS_Edge>();
}

}  // namespace

KernelResult ExtendSkin(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& border, const SkinGrowth& growth) {
  CheckGiven({skin});
  if (growth.length == 0) throw KernelFailure("the length is zero", {skin});
  // Works on the skin as it is or with faces joined, in which case the border has other edges.
  // These are looked up in the history, so `whole` has to bring one.
  const auto extend = [&](const KernelResult& whole) {
    if (growth.closesHoles && growth.length > 0)
      return ExtendOverHoles(whole.shape, ImagesOf(border, *whole.history), growth);
    SkinGrowth now = growth;
    // Built anew along with `moving`, so that both stay parallel: an edge of length 3 with two
    // images gives 3 twice, and one without an image drops out with its length.
    now.lengths.clear();
    std::vector<TopoDS_Edge> moving;
    for (size_t i = 0; i < border.size(); i++)
      for (const TopoDS_Edge& image : ImagesOf(std::vector{border[i]}, *whole.history)) {
        moving.push_back(image);
        if (!growth.lengths.empty()) now.lengths.push_back(growth.lengths[i]);
      }
    return SkinExtension(whole.shape, now).Run(moving);
  };
  return Guarded("the skin cannot be extended", {skin}, [&] {
    const std::vector<TopoDS_Edge> inner = EdgesIntoCorners(skin, growth.length);
    return inner.empty() ? extend({skin}) : ChangeAsOneFace(skin, inner, extend);
  });
}

namespace {

// What stops the border. Where the target runs through the old skin, too, this stays whole: only what lies beyond it
// counts.
std::vector<TopoDS_Shape> StopsAt(const TopoDS_Shape& target, const TopoDS_Shape& skin, const TopoDS_Shape& grown) {
  // A target clear of the old skin can be used whole.
  if (NearestPoints(skin, target).distance > LengthTolerance) return {target};
  const std::vector<TopoDS_Face> faces = FacesIn(skin);
  const auto isOld = [&](const gp_Pnt& point) {
    return std::ranges::any_of(faces, [&](const TopoDS_Face& face) { return LocateInFace(face, point) < 0; });
  };
  std::vector<TopoDS_Shape> beyond;
  bool meetsOld = false;
  BRepAlgoAPI_Section crossing(grown, target);
  for (const TopoDS_Edge& edge : EachEdge(crossing.Shape())) {
    // Three places tell where a crossing edge lies: none on the old skin means beyond it, three
    // means within it, and one or two that it runs over the old border, which is refused. The
    // outer places keep a little off the ends, which may just touch that border.
    constexpr std::array Places{0.05, 0.5, 0.95};
    const auto nbOld = std::ranges::count_if(Places, [&](double place) { return isOld(PointAt(edge, place)); });
    if (nbOld == 0) beyond.push_back(edge);
    meetsOld |= nbOld > 0;
    if (nbOld == 1 || nbOld == 2) throw KernelFailure("the target cuts the skin", {skin});
  }
  return meetsOld ? beyond : std::vector{target};
}

// Nothing where some of the moved border is still before the target.
std::optional<KernelResult> CutAtTarget(const TopoDS_Shape& skin, KernelResult grown,
                                        const std::vector<TopoDS_Edge>& moved, const TopoDS_Shape& target) {
  // One point inside each old face marks what has to stay.
  std::vector<gp_Pnt> inside;
  for (const TopoDS_Face& face : EachFace(skin)) inside.push_back(InnerPoint(face));
  const std::vector<TopoDS_Shape> stops = StopsAt(target, skin, grown.shape);
  if (stops.empty()) return {};
  const KernelResult cut = CutSkinAround(grown.shape, stops, inside);
  if (cut.shape.IsNull()) return {};
  TopTools_IndexedMapOfShape left;
  TopExp::MapShapes(cut.shape, TopAbs_EDGE, left);
  // If a piece of a moved edge survives the cut, the border has not passed the target there, so
  // the length was too short.
  const auto isLeft = [&](const TopoDS_Shape& edge) { return left.Contains(edge); };
  for (const TopoDS_Edge& edge : moved)
    if (std::ranges::any_of(ImagesOf({edge}, *cut.history), isLeft)) return {};
  // Less area than before means that the target took away some of the old skin.
  if (MeasureArea(cut.shape).amount < MeasureArea(skin).amount) throw KernelFailure("the target cuts the skin", {skin});
  // `grown` is a copy, so the caller still has the uncut skin.
  grown.Then(cut);
  return grown;
}

// A skin that is bent, or whose sides run together, can grow only so far: the way to the target lies between what is
// too short and what is refused.
KernelResult ExtendTo(const TopoDS_Shape& target, bool endsThere, const TopoDS_Shape& skin,
                      const std::vector<TopoDS_Edge>& border, const SkinGrowth& growth) {
  CheckGiven({skin, target});
  Bnd_Box both = BoxOf(skin);
  both.Add(BoxOf(target));
  // Lengths are doubled until one is refused, then halved in between. With a common box of
  // diagonal 50, `most` is 100. A gap of 10 starts at 15, then come 30 and 60; if 60 is refused,
  // 45 follows. It ends when the bounds are 0.01 apart or the length reaches 100.
  const double most = 2 * std::sqrt(both.SquareExtent());
  double tooShort = 0, tooFar = most;
  KernelFailure refusal("the skin does not end at the target", {skin});
  SkinGrowth tried = growth;
  tried.length = std::max(1.5 * NearestPoints(skin, target).distance, most / 64);
  while (tried.length < most && tooFar - tooShort > most / 10000) {
    // A new object for each try, since its curves, corners and edges belong to one length.
    SkinExtension extension(skin, tried);
    KernelResult grown;
    try {
      OCC_CATCH_SIGNALS
      grown = extension.Run(border);
    } catch (const KernelFailure& failure) {
      // Kept so that the caller learns why the last refused length did not work. The failures that
      // CutAtTarget throws lie outside this block and end the search at once.
      refusal = failure;
    } catch (const Standard_Failure& failure) {
      Heed(failure);
    }
    if (!grown.shape.IsNull())
      if (const auto cut = CutAtTarget(skin, grown, extension.MovedEdges(), target)) return endsThere ? *cut : grown;
    (grown.shape.IsNull() ? tooFar : tooShort) = tried.length;
    tried.length = tooFar < most ? (tooShort + tooFar) / 2 : 2 * tried.length;
  }
  throw refusal;
}

}  // namespace

KernelResult ExtendSkinUpTo(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& border,
                            const TopoDS_Shape& target, const SkinGrowth& growth) {
  // Ends at the target: what lies beyond it is cut off.
  return ExtendTo(target, true, skin, border, growth);
}

KernelResult ExtendSkinThrough(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& border,
                               const TopoDS_Shape& target, const SkinGrowth& growth) {
  // Keeps what lies beyond the target; the cut only proves that the border has passed it
  // everywhere.
  return ExtendTo(target, false, skin, border, growth);
}

}  // namespace kernel
