/*
 * Builds the wire that runs beside a given one, edge by edge. ParallelOf steps along an edge, has
 * PointBeside find the point across it on the support surface, and lays a curve through these
 * points. Join then moves the ends of two neighbouring curves to their meeting point and gives
 * them one common vertex. New edges are made only after the last join, as each join may move an
 * end of either piece.
 */
#include "ParallelKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <ElCLib.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <TopoDS_Wire.hxx>

#include "GuardedKernel.h"
#include "KernelBasics.h"
#include "SheetKernel.h"

inline namespace kernel {

namespace {

constexpr double SAME_POINT = 1e-6;

// The parallel of one edge.
struct Beside {
  TopoDS_Edge edge;
  Sheet sheet;
  // Runs along the wire even where the edge is reversed; Join moves its first and last.
  CurvePiece piece;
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
  Sheet::Foot foot = sheet.FootOf(on, {});
  if (std::abs(foot.distance) > 1e-3) throw KernelFailure("the wire does not lie on its support", {of.edge});
  gp_Vec aside = gp_Vec(foot.normal).Crossed(along) * (of.distance < 0 ? -1 : 1);
  // Each step goes the full distance from `on` in a straight line, drops to the surface, and takes
  // the way to that foot, less its part along the edge, as the next direction. Once guess and foot
  // coincide, the point lies on the surface, square to the edge and at the right distance.
  for (int step = 0; step < 100 && aside.Magnitude() > 1e-9; step++) {
    const gp_Pnt guess = on.Translated(aside.Normalized() * std::abs(of.distance));
    foot = sheet.FootOf(guess, foot.parameter);
    if (guess.Distance(foot.point) < 1e-10) return foot.point;
    aside = gp_Vec(on, foot.point);
    aside -= gp_Vec(along) * aside.Dot(along);
  }
  throw NoRoom(of.edge);
}

Beside ParallelOf(const EdgeOnSupport& of) {
  // Written as a negation so that NaN is refused as well.
  if (!(std::abs(of.distance) > SAME_POINT)) throw KernelFailure("the distance is zero", {of.edge});
  const Sheet sheet(BRep_Tool::Surface(of.support));
  const BRepAdaptor_Curve curve(of.edge);
  const bool back = of.edge.Orientation() == TopAbs_REVERSED;
  const double from = back ? curve.LastParameter() : curve.FirstParameter();
  // For a reversed edge with parameters 2 to 5, from is 5 and length -3, so s = 0 gives 5 and s =
  // 1 gives 2.
  const double length = (back ? -1 : 1) * (curve.LastParameter() - curve.FirstParameter());
  gp_Pnt on;
  gp_Vec tangent;
  const auto at = [&](double s) {
    curve.D1(from + s * length, on, tangent);
    return PointBeside(sheet, on, gp_Dir(back ? -tangent : tangent), of);
  };
  // Six inside a flat circle of radius five, the points lie beyond the centre and each chord runs
  // against the tangent.
  for (int i = 0; i < 8; i++) {  // inside a narrow bend it would run backwards
    const gp_Vec run(at(i / 8.), at((i + 1) / 8.));
    curve.D1(from + (i + .5) / 8 * length, on, tangent);
    if (run.Dot(back ? -tangent : tangent) <= 0) throw NoRoom(of.edge);
  }
  return {of.edge, sheet, CurveThrough(at)};
}

double ParameterOf(const Beside& of, const gp_Pnt& point, double near) {
  const Handle(Geom_Curve)& curve = of.piece.curve;
  if (auto line = Handle(Geom_Line)::DownCast(curve)) return ElCLib::Parameter(line->Lin(), point);
  if (auto circle = Handle(Geom_Circle)::DownCast(curve)) {
    const double found = ElCLib::Parameter(circle->Circ(), point), period = curve->Period();
    // Brings the angle to the turn nearest to the old end: with 0.1 found and 6.3 near, one period
    // is added, giving 6.38.
    return found + period * std::round((near - found) / period);
  }
  const GeomAPI_ProjectPointOnCurve foot(point, curve);
  if (!foot.NbPoints() || foot.LowerDistance() > SAME_POINT) throw NoRoom(of.edge);
  return foot.LowerDistanceParameter();
}

// Lets two neighbours end where they meet.
void Join(Beside& before, Beside& after) {
  gp_Pnt corner = EndOf(before.piece);
  const gp_Vec gap(corner, StartOf(after.piece));
  if (gap.Magnitude() > SAME_POINT) {
    const auto meeting = MeetingPoint(corner.Translated(gap / 2), {{&before.sheet, {}}, {&after.sheet, {}}},
                                      {&before.piece, &after.piece});
    if (!meeting) throw NoRoom(before.edge);
    corner = *meeting;
    before.piece.last = ParameterOf(before, corner, before.piece.last);
    after.piece.first = ParameterOf(after, corner, after.piece.first);
  }
  BRep_Builder().MakeVertex(before.end, corner, SAME_POINT);
  after.start = before.end;
}

}  // namespace

KernelResult ParallelWire(const std::vector<EdgeOnSupport>& wire) {
  if (wire.empty()) throw KernelFailure("there is no wire");
  return Guarded("there is no parallel curve on this support", {wire.front().edge}, [&] {
    std::vector<Beside> sides;
    for (const EdgeOnSupport& each : wire) sides.push_back(ParallelOf(each));
    for (size_t i = 1; i < sides.size(); i++) Join(sides[i - 1], sides[i]);
    Beside &first = sides.front(), &last = sides.back();
    // A closed wire has one more corner, between its last and first edge. With a single edge both
    // arguments are the same object.
    if (TopExp::LastVertex(last.edge, true).IsSame(TopExp::FirstVertex(first.edge, true))) {
      Join(last, first);
    } else {
      BRep_Builder().MakeVertex(first.start, StartOf(first.piece), SAME_POINT);
      BRep_Builder().MakeVertex(last.end, EndOf(last.piece), SAME_POINT);
    }
    KernelResult result;
    TopoDS_Wire beside;
    BRep_Builder().MakeWire(beside);
    for (const Beside& side : sides) {
      // Joins can cut off more than there is: 3 inside a rectangle of 10 by 4, the short sides
      // would be left with 4 - 6 = -2.
      if (side.piece.last - side.piece.first < SAME_POINT) throw NoRoom(side.edge);
      BRepBuilderAPI_MakeEdge made(side.piece.curve, side.start, side.end, side.piece.first, side.piece.last);
      if (!made.IsDone()) throw NoRoom(side.edge);
      BRep_Builder().Add(beside, made.Edge());
      result.history->AddGenerated(side.edge, made.Edge());
    }
    result.shape = beside;
    return result;
  });
}

}  // namespace kernel
