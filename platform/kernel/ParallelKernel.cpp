/*
 * Builds a wire that runs beside a given one on a surface. Along follows each edge in the
 * direction of the wire, finds points beside it and puts a curve through them. Join then moves the
 * ends of two neighbouring curves to their common corner and gives both the same vertex. Edges are
 * made last, once all corners are settled, because joining still changes the ranges.
 */
#include "ParallelKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <ElCLib.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopoDS_Wire.hxx>
#include <cmath>

#include "SheetKernel.h"

namespace {

constexpr double SAME_POINT = 1e-6;

// The piece runs in the direction of the wire, whatever the orientation of the edge. Its vertices
// stay null until the corners are settled.
struct Beside {
  TopoDS_Edge edge;
  CurvePiece piece;
  TopoDS_Vertex start = {}, end = {};
};

gp_Pnt StartOf(const CurvePiece& piece) {
  return piece.curve->Value(piece.first);
}
gp_Pnt EndOf(const CurvePiece& piece) {
  return piece.curve->Value(piece.last);
}

class Parallel {
 public:
  // The sign of the distance goes into _Turn and picks the side; only the size is used as a
  // length.
  Parallel(const TopoDS_Face& support, double distance)
      : _Sheet(BRep_Tool::Surface(support)), _Turn(distance < 0 ? -1 : 1), _Distance(std::abs(distance)) {}

  CurvePiece Along(const TopoDS_Edge& edge) const {
    const BRepAdaptor_Curve curve(edge);
    const bool back = edge.Orientation() == TopAbs_REVERSED;
    const double from = back ? curve.LastParameter() : curve.FirstParameter();
    const double length = curve.LastParameter() - curve.FirstParameter();
    // Here s goes from 0 to 1 along the wire: on a reversed edge with the range 2 to 5, s = 0 is
    // parameter 5 and s = 1 is parameter 2.
    const auto at = [&](double s) {
      gp_Pnt on;
      gp_Vec tangent;
      curve.D1(from + (back ? -s : s) * length, on, tangent);
      return PointBeside(on, gp_Dir(back ? -tangent : tangent), edge);
    };
    for (int i = 0; i < 8; i++) {  // inside a narrow bend it would run backwards
      gp_Pnt on;
      gp_Vec tangent;
      curve.D1(from + (back ? -1 : 1) * (i + .5) / 8 * length, on, tangent);
      if (gp_Vec(at(i / 8.), at((i + 1) / 8.)).Dot(back ? -tangent : tangent) <= 0) throw NoRoom(edge);
    }
    return CurveThrough(at);
  }

  // Lets two neighbours end where they meet.
  void Join(Beside& before, Beside& after) const {
    gp_Pnt corner = EndOf(before.piece);
    if (corner.Distance(StartOf(after.piece)) > SAME_POINT) {
      const gp_Pnt between = corner.Translated(gp_Vec(corner, StartOf(after.piece)) / 2);
      const auto meeting = MeetingPoint(between, {{&_Sheet, {}}}, {&before.piece, &after.piece});
      if (!meeting) throw NoRoom(before.edge);
      corner = *meeting;
      // The old end of the range tells ParameterOf which turn of a circle is meant. The range may
      // grow or shrink here.
      before.piece.last = ParameterOf(before, corner, before.piece.last);
      after.piece.first = ParameterOf(after, corner, after.piece.first);
    }
    BRep_Builder().MakeVertex(before.end, corner, SAME_POINT);
    after.start = before.end;
  }

  static KernelFailure NoRoom(const TopoDS_Edge& edge) {
    return KernelFailure("there is no room for a parallel curve", {edge});
  }

 private:
  gp_Pnt PointBeside(const gp_Pnt& on, const gp_Dir& along, const TopoDS_Edge& edge) const {
    Sheet::Foot foot = _Sheet.FootOf(on, {});
    if (std::abs(foot.distance) > 1e-3) throw KernelFailure("the wire does not lie on its support", {edge});
    gp_Vec aside = gp_Vec(foot.normal).Crossed(along) * _Turn;
    // Steps out from the edge by the distance, drops onto the surface and corrects the direction
    // by the foot. It ends when the guess already lies on the surface, for then the distance
    // through space is right as well.
    for (int step = 0; step < 100; step++) {
      if (aside.Magnitude() < 1e-9) break;
      const gp_Pnt guess = on.Translated(aside.Normalized() * _Distance);
      foot = _Sheet.FootOf(guess, foot.parameter);
      if (guess.Distance(foot.point) < 1e-10) return foot.point;
      aside = gp_Vec(on, foot.point);
      // Without the share along the edge the point stays beside its origin and does not slide
      // ahead.
      aside -= gp_Vec(along) * aside.Dot(along);
    }
    throw NoRoom(edge);
  }

  static double ParameterOf(const Beside& of, const gp_Pnt& point, double near) {
    const Handle(Geom_Curve)& curve = of.piece.curve;
    if (auto line = Handle(Geom_Line)::DownCast(curve)) return ElCLib::Parameter(line->Lin(), point);
    if (auto circle = Handle(Geom_Circle)::DownCast(curve)) {
      const double found = ElCLib::Parameter(circle->Circ(), point), period = curve->Period();
      // Picks the turn next to `near`: with a period of 6.283, found 0.2 and near 6.5 give one
      // full turn more, 6.483.
      return found + period * std::round((near - found) / period);
    }
    const GeomAPI_ProjectPointOnCurve foot(point, curve);
    if (!foot.NbPoints() || foot.LowerDistance() > SAME_POINT) throw NoRoom(of.edge);
    return foot.LowerDistanceParameter();
  }

  Sheet _Sheet;
  double _Turn, _Distance;
};

}  // namespace

KernelResult ParallelWire(const std::vector<TopoDS_Edge>& wire, const TopoDS_Face& support, double distance) {
  if (wire.empty()) throw KernelFailure("there is no wire");
  // Written as a negation so that a distance that is not a number is refused too.
  if (!(std::abs(distance) > SAME_POINT)) throw KernelFailure("the distance is zero", {wire.front()});
  try {
    const Parallel parallel(support, distance);
    std::vector<Beside> sides;
    for (const TopoDS_Edge& edge : wire) sides.push_back({edge, parallel.Along(edge)});
    for (size_t i = 1; i < sides.size(); i++) parallel.Join(sides[i - 1], sides[i]);
    Beside &first = sides.front(), &last = sides.back();
    // A closed wire has one more corner, between its last edge and its first; an open one gets two
    // free ends.
    if (TopExp::LastVertex(wire.back(), true).IsSame(TopExp::FirstVertex(wire.front(), true))) {
      parallel.Join(last, first);
    } else {
      BRep_Builder().MakeVertex(first.start, StartOf(first.piece), SAME_POINT);
      BRep_Builder().MakeVertex(last.end, EndOf(last.piece), SAME_POINT);
    }
    KernelResult result;
    TopoDS_Wire beside;
    BRep_Builder().MakeWire(beside);
    for (const Beside& side : sides) {
      // Joining may have moved the ends past each other, for example where a short edge lies on
      // the inside of two corners.
      if (side.piece.last - side.piece.first < SAME_POINT) throw Parallel::NoRoom(side.edge);
      BRepBuilderAPI_MakeEdge made(side.piece.curve, side.start, side.end, side.piece.first, side.piece.last);
      if (!made.IsDone()) throw Parallel::NoRoom(side.edge);
      BRep_Builder().Add(beside, made.Edge());
      result.history->AddGenerated(side.edge, made.Edge());
    }
    result.shape = beside;
    return result;
  } catch (const Standard_Failure&) {
    throw KernelFailure("there is no parallel curve on this support", {wire.begin(), wire.end()});
  }
}
