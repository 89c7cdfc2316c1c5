/*
 * Builds and changes wires: chains loose edges, spaces points along an edge, moves a free end, and
 * lays a parallel of a wire on the surfaces that carry it. For the parallel, ParallelOf makes a
 * curve beside each edge, Joined trims neighbours to where they meet and drops sides without room,
 * and ParallelWire builds edges on the vertices they then share. The sides run in the direction of
 * the wire throughout, so a negative length means that the corners of a side have passed each
 * other. What cannot be built throws a KernelFailure.
 */
#include "WiresKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <ElCLib.hxx>
#include <GCPnts_AbscissaPoint.hxx>
#include <GCPnts_UniformAbscissa.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <GeomLib.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeExtend_WireData.hxx>
#include <ShapeFix_Wire.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>

#include "CompoundKernel.h"
#include "CrossingKernel.h"
#include "ExtendKernel.h"
#include "GuardedKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

inline namespace kernel {

KernelResult JoinWires(const std::vector<TopoDS_Shape>& pieces, double tolerance) {
  Handle(ShapeExtend_WireData) chain = new ShapeExtend_WireData;
  for (const TopoDS_Shape& piece : pieces)
    for (const TopoDS_Edge& edge : EachEdge(piece)) chain->Add(edge);
  if (chain->NbEdges() == 0) throw KernelFailure("there is nothing to join");

  Handle(ShapeBuild_ReShape) changes = new ShapeBuild_ReShape;
  ShapeFix_Wire fix;
  fix.SetContext(changes);
  fix.Load(chain);
  fix.SetPrecision(tolerance);
  // Order comes first, since FixConnected only joins edges that are neighbours in the chain.
  fix.FixReorder();
  fix.FixConnected(tolerance);
  // The fixes work on this same chain, so the test sees their result. Each edge must start at the
  // very vertex where the one before it ended; the last is not compared with the first, so open
  // chains pass too.
  for (int i = 2; i <= chain->NbEdges(); ++i)
    if (!TopExp::LastVertex(chain->Edge(i - 1), true).IsSame(TopExp::FirstVertex(chain->Edge(i), true)))
      throw KernelFailure("the pieces do not make one chain", pieces);
  return OutcomeOf(pieces, fix.Wire(), {[&](const TopoDS_Shape& cell) { return ListOf({changes->Apply(cell)}); }, {}});
}

std::vector<gp_Pnt> PointsAlong(const TopoDS_Edge& edge, double sag, double step) {
  constexpr int Most = 1'000'000;
  const BRepAdaptor_Curve curve(edge);
  const double length = GCPnts_AbscissaPoint::Length(curve);
  // The small factor forgives rounding: a length of 10.000000001 in steps of 5 stays at 2 pieces
  // and does not become 3.
  for (double pieces = std::max(1., std::ceil(length / step * (1 - 1e-9)));;) {
    if (!(pieces < Most)) throw KernelFailure("the edge needs too many points", {edge});
    const GCPnts_UniformAbscissa places(curve, static_cast<int>(pieces) + 1, curve.FirstParameter(),
                                        curve.LastParameter());
    if (!places.IsDone()) throw KernelFailure("the edge cannot be measured", {edge});
    std::vector<gp_Pnt> points;
    double farthest = 0;
    for (int i = 1; i <= places.NbPoints(); ++i) {
      points.push_back(curve.Value(places.Parameter(i)));
      if (i == 1) continue;
      const gp_Pnt &from = points[i - 2], &to = points[i - 1];
      const gp_Vec chord(from, to);
      for (double fraction : {0.25, 0.5, 0.75}) {  // an S crosses its chord in the middle
        const double at = places.Parameter(i - 1) + fraction * (places.Parameter(i) - places.Parameter(i - 1));
        const gp_Vec between(from, curve.Value(at));
        farthest = std::max(farthest, chord.Magnitude() > 0 ? between.Crossed(chord).Magnitude() / chord.Magnitude()
                                                            : between.Magnitude());
      }
    }
    if (farthest <= sag) return points;
    // The distance falls with the square of the number of pieces.
    pieces = std::ceil(pieces * std::clamp(std::sqrt(farthest / sag), 1.1, 16.));
  }
}

// Takes the last edge off, and what is left of the length from the one before it.
static KernelResult CutBackBeyond(const TopoDS_Wire& wire, const TopoDS_Edge& last, const TopoDS_Vertex& end,
                                  double rest) {
  // Reached when the cut uses up the last edge: taking 5 off an edge of 3 arrives here with a rest
  // of -2. ExtendWire then takes those 2 off the neighbour, which may lead back here, one edge
  // each time.
  TopoDS_Shape shorter = wire.EmptyCopied();
  for (TopoDS_Iterator it(wire, Standard_False); it.More(); it.Next())
    if (!it.Value().IsSame(last)) BRep_Builder().Add(shorter, it.Value());
  if (shorter.NbChildren() == 0) throw KernelFailure("the wire is shorter than that", {wire});
  const auto none = [](auto&) { return TopTools_ListOfShape(); };
  KernelResult result = OutcomeOf({wire}, shorter, {none, none});
  const TopoDS_Vertex start = TopExp::FirstVertex(last);
  if (rest < -LengthTolerance)
    result.Then(ExtendWire(TopoDS::Wire(result.shape), start.IsSame(end) ? TopExp::LastVertex(last) : start, rest));
  return result;
}

KernelResult ExtendWire(const TopoDS_Wire& wire, const TopoDS_Vertex& end, double length, int continuity) {
  if (wire.IsNull() || end.IsNull()) throw KernelFailure("a wire or its end is missing");
  TopTools_IndexedDataMapOfShapeListOfShape edges;
  TopExp::MapShapesAndAncestors(wire, TopAbs_VERTEX, TopAbs_EDGE, edges);
  // A free end belongs to exactly one edge, so an inner vertex is refused here, and so is a length
  // of zero.
  if (!edges.Contains(end) || edges.FindFromKey(end).Extent() != 1 || length == 0)
    throw KernelFailure("only the free end of a wire can be moved", {end});
  // Taken forward, the first vertex and the first parameter belong together. The orientation
  // within the wire comes back when the new edge is put in its place.
  const TopoDS_Edge last = TopoDS::Edge(edges.FindFromKey(end).First().Oriented(TopAbs_FORWARD));
  const bool atStart = TopExp::FirstVertex(last).IsSame(end);
  double range[2];
  Handle(Geom_Curve) curve = BRep_Tool::Curve(last, range[0], range[1]);
  const int moved = atStart ? 0 : 1;
  if (const double rest = length + MeasureLength(last).amount; length < 0 && rest < LengthTolerance)
    return CutBackBeyond(wire, last, end, rest);
  if (length > 0 && IsFree(WholeCurveOf(last))) {
    gp_Pnt point;
    gp_Vec tangent;
    curve->D1(range[moved], point, tangent);
    Handle(Geom_BoundedCurve) longer = new Geom_TrimmedCurve(curve, range[0], range[1]);
    GeomLib::ExtendCurveToPoint(longer, point.Translated(tangent.Normalized() * (atStart ? -length : length)),
                                continuity, !atStart);
    curve = longer;
    range[0] = longer->FirstParameter();
    range[1] = longer->LastParameter();
  } else {
    curve = WholeCurveOf(last);
    // The way is measured along the curve from the end that moves. On a line from 0 to 10 a length
    // of -3 gives 7 at the end, or 3 at the start.
    const GCPnts_AbscissaPoint reached(GeomAdaptor_Curve(curve), atStart ? -length : length, range[moved]);
    range[moved] = reached.Parameter();
  }

  const BRep_Builder builder;
  TopoDS_Edge edge;
  builder.MakeEdge(edge, curve, BRep_Tool::Tolerance(last));
  TopoDS_Vertex tip;
  builder.MakeVertex(tip, curve->Value(range[moved]), BRep_Tool::Tolerance(end));
  // The vertex that stays is used again and not copied, or the wire would come apart there.
  builder.Add(edge, (atStart ? tip : TopExp::FirstVertex(last)).Oriented(TopAbs_FORWARD));
  builder.Add(edge, (atStart ? TopExp::LastVertex(last) : tip).Oriented(TopAbs_REVERSED));
  builder.Range(edge, range[0], range[1]);
  TopoDS_Shape result = wire.EmptyCopied();
  for (TopoDS_Iterator it(wire, Standard_False); it.More(); it.Next())
    builder.Add(result, it.Value().IsSame(last) ? edge.Oriented(it.Value().Orientation()) : it.Value());
  return OutcomeOf({wire}, result,
                   {[&](const TopoDS_Shape& cell) {
                      TopTools_ListOfShape images;
                      if (cell.IsSame(last)) images.Append(edge);
                      if (cell.IsSame(end)) images.Append(tip);
                      return images;
                    },
                    [](auto&) { return TopTools_ListOfShape(); }});
}

namespace {

constexpr double SAME_POINT = 1e-6;

// The parallel of one edge.
struct Beside {
  TopoDS_Edge edge;
  Sheet sheet;
  CurvePiece piece;
  // Null until Join sets them; the two outer ones of an open wire are set in ParallelWire.
  TopoDS_Vertex start = {}, end = {};
};

gp_Pnt StartOf(const CurvePiece& piece) {
  return piece.curve->Value(piece.first);
}
gp_Pnt EndOf(const CurvePiece& piece) {
  return piece.curve->Value(piece.last);
}

KernelFailure NoRoom(const TopoDS_Edge& edge) {
  return KernelFailure("there is no room for a parallel curve", {edge});
}

// The point at this distance from a point of the edge, across it.
gp_Pnt PointBeside(const Sheet& sheet, const gp_Pnt& on, const gp_Dir& along, const EdgeOnSupport& of) {
  // On a flat support with its normal along z and an edge along x, a positive distance leads to +y
  // and a negative one to -y. On a curved support each guess is dropped onto the surface and the
  // direction taken anew from its foot, until both agree. The distance is therefore the straight
  // one, not the way over the surface.
  Sheet::Foot foot = sheet.FootOf(on, {});
  if (std::abs(foot.distance) > 1e-3) throw KernelFailure("the wire does not lie on its support", {of.edge});
  gp_Vec aside = gp_Vec(foot.normal).Crossed(along) * (of.distance < 0 ? -1 : 1);
  // There may be no such point, as at 25 on a ball of diameter 20, so the search is bounded.
  for (int step = 0; step < 100 && aside.Magnitude() > 1e-9; step++) {
    const gp_Pnt guess = on.Translated(aside.Normalized() * std::abs(of.distance));
    foot = sheet.FootOf(guess, foot.parameter);
    if (guess.Distance(foot.point) < 1e-10) return foot.point;
    aside = gp_Vec(on, foot.point);
    aside -= gp_Vec(along) * aside.Dot(along);
  }
  throw NoRoom(of.edge);
}

// Nothing for a bend that is narrower than the distance.
std::optional<Beside> ParallelOf(const EdgeOnSupport& of) {
  if (!(std::abs(of.distance) > SAME_POINT)) throw KernelFailure("the distance is zero", {of.edge});
  // Only the surface goes in, so the orientation of the support face does not change the side.
  const Sheet sheet(BRep_Tool::Surface(of.support));
  const BRepAdaptor_Curve curve(of.edge);
  const bool back = of.edge.Orientation() == TopAbs_REVERSED;
  // A reversed edge is walked from its far end: with parameters from 0 to 10, a quarter of the way
  // is 7.5. So 0 to 1 follows the wire for either orientation.
  const double from = back ? curve.LastParameter() : curve.FirstParameter();
  const double length = (back ? -1 : 1) * (curve.LastParameter() - curve.FirstParameter());
  gp_Pnt on;
  gp_Vec tangent;
  const auto at = [&](double s) {
    curve.D1(from + s * length, on, tangent);
    return PointBeside(sheet, on, gp_Dir(back ? -tangent : tangent), of);
  };
  constexpr int Pieces = 8;
  int backwards = 0;
  // Where a bend is tighter than the distance, the parallel runs against the edge: radius 3 at
  // distance 5 to the inside gives an arc of radius 2 on the far side. If all eight pieces do so,
  // the side can be left out and its neighbours meet; if only some do, it folds back on itself and
  // is refused.
  for (int i = 0; i < Pieces; i++) {
    const gp_Vec run(at(double(i) / Pieces), at(double(i + 1) / Pieces));
    curve.D1(from + (i + .5) / Pieces * length, on, tangent);
    if (run.Dot(back ? -tangent : tangent) <= 0) backwards++;
  }
  if (backwards == Pieces) return {};
  if (backwards > 0) throw NoRoom(of.edge);
  return Beside{of.edge, sheet, CurveThrough(at)};
}

// Negative for a side that would run backwards.
double LengthOf(const Beside& side) {
  const auto& [curve, first, last] = side.piece;
  return std::copysign(LengthBetween(curve, first, last), last - first);
}

double ParameterOf(const Beside& of, const gp_Pnt& point, double near) {
  const Handle(Geom_Curve)& curve = of.piece.curve;
  if (auto line = Handle(Geom_Line)::DownCast(curve)) return ElCLib::Parameter(line->Lin(), point);
  if (auto circle = Handle(Geom_Circle)::DownCast(curve)) {
    const double found = ElCLib::Parameter(circle->Circ(), point), period = curve->Period();
    // The angle found lies within the first turn and is moved to the turn nearest the old end: 0.1
    // near 6.2 becomes 6.383. Otherwise the piece would run round the wrong way.
    return found + period * std::round((near - found) / period);
  }
  const GeomAPI_ProjectPointOnCurve foot(point, curve);
  if (!foot.NbPoints() || foot.LowerDistance() > SAME_POINT) throw NoRoom(of.edge);
  return foot.LowerDistanceParameter();
}

// Lets two neighbours end where they meet; false when they don't, or when the second one leads back over the first.
bool Join(Beside& before, Beside& after) {
  gp_Pnt corner = EndOf(before.piece);
  const gp_Vec gap(corner, StartOf(after.piece));
  if (gap.Magnitude() > SAME_POINT) {
    const auto meeting = MeetingPoint(corner.Translated(gap / 2), {{&before.sheet, {}}, {&after.sheet, {}}},
                                      {&before.piece, &after.piece});
    if (!meeting) return false;
    corner = *meeting;
    // The end may move either way, even past the start of its piece, which LengthOf then reports
    // as negative.
    before.piece.last = ParameterOf(before, corner, before.piece.last);
    after.piece.first = ParameterOf(after, corner, after.piece.first);
  }
  gp_Vec in, out;
  before.piece.curve->D1(before.piece.last, corner, in);
  after.piece.curve->D1(after.piece.first, corner, out);
  if (in.IsOpposite(out, SAME_POINT)) return false;
  BRep_Builder().MakeVertex(before.end, corner, SAME_POINT);
  after.start = before.end;
  return true;
}

// Lets all neighbours end where they meet. Sides without room fall out, as those of a narrow tab or notch, and the ones
// before and behind them meet.
std::vector<Beside> Joined(std::vector<Beside> sides, bool isClosed) {
  for (;;) {
    // Each round starts again from the untrimmed sides, since a side that falls out gives its
    // neighbours another one to meet.
    std::vector<Beside> joined = sides;
    std::optional<size_t> out;
    // In a closed wire the first side also meets the last; a single closed edge meets itself.
    for (size_t i = isClosed ? 0 : 1; i < sides.size() && !out; i++) {
      const size_t before = (i == 0 ? sides.size() : i) - 1;
      if (!Join(joined[before], joined[i])) out = LengthOf(sides[i]) < LengthOf(sides[before]) ? i : before;
    }
    if (!out) {
      const auto shortest = std::ranges::min_element(joined, {}, LengthOf);
      // The bottom of a notch 4 wide at a distance of 3 comes to 4 - 3 - 3 = -2, so it falls out
      // although its corners were found.
      if (LengthOf(*shortest) > SAME_POINT) return joined;
      out = shortest - joined.begin();
    }
    const bool isEnd = !isClosed && (*out == 0 || *out + 1 == sides.size());
    if (isEnd || sides.size() == 1) throw NoRoom(sides[*out].edge);
    sides.erase(sides.begin() + static_cast<std::ptrdiff_t>(*out));
  }
}

}  // namespace

gp_Pnt MeetingOfParallels(const EdgeOnSupport& before, const EdgeOnSupport& after) {
  std::vector<Beside> sides;
  for (const EdgeOnSupport& each : {before, after}) {
    const std::optional<Beside> side = ParallelOf(each);
    if (!side) throw NoRoom(each.edge);
    sides.push_back(*side);
  }
  // Neither of two open sides may fall out, so the end of the first is their common corner.
  return BRep_Tool::Pnt(Joined(std::move(sides), false).front().end);
}

KernelResult ParallelWire(const std::vector<EdgeOnSupport>& wire) {
  if (wire.empty()) throw KernelFailure("there is no wire");
  return Guarded("there is no parallel curve on this support", {wire.front().edge}, [&] {
    const bool isClosed =
        TopExp::LastVertex(wire.back().edge, true).IsSame(TopExp::FirstVertex(wire.front().edge, true));
    std::vector<Beside> sides;
    // Collected to measure at the end how near the parallel comes to any edge, not just its own.
    // The distance of the first edge is the measure, with 1e-4 to spare.
    TopoDS_Compound edges;
    BRep_Builder().MakeCompound(edges);
    for (const EdgeOnSupport& each : wire) {
      BRep_Builder().Add(edges, each.edge);
      const bool isEnd = !isClosed && (&each == &wire.front() || &each == &wire.back());
      if (std::optional<Beside> side = ParallelOf(each))
        sides.push_back(*side);
      else if (isEnd)
        throw NoRoom(each.edge);
    }
    if (sides.empty()) throw NoRoom(wire.front().edge);
    sides = Joined(std::move(sides), isClosed);
    if (!isClosed) {
      BRep_Builder().MakeVertex(sides.front().start, StartOf(sides.front().piece), SAME_POINT);
      BRep_Builder().MakeVertex(sides.back().end, EndOf(sides.back().piece), SAME_POINT);
    }
    KernelResult result;
    TopoDS_Wire beside;
    BRep_Builder().MakeWire(beside);
    for (const Beside& side : sides) {
      BRepBuilderAPI_MakeEdge made(side.piece.curve, side.start, side.end, side.piece.first, side.piece.last);
      if (!made.IsDone()) throw NoRoom(side.edge);
      BRep_Builder().Add(beside, made.Edge());
      // An edge whose side fell out gets no entry in the history.
      result.history->AddGenerated(side.edge, made.Edge());
    }
    // Round a waist that is too narrow, it would cross itself.
    if (NearestPoints(edges, beside).distance < std::abs(wire.front().distance) - 1e-4) throw NoRoom(wire.front().edge);
    result.shape = beside;
    return result;
  });
}

}  // namespace kernel
