/*
 * Decides what lies inside a face by counting where its border crosses a line of constant u.
 * BorderOf turns the edges into lines and arcs in the parameters of the surface, from the curves
 * in space for a plane and from the curves on the surface otherwise, and gives up as a whole when
 * one edge does not fit. CrossingsAt serves InnerParameterBetweenLines and IsBetweenLines, while
 * OuterWireOf tells an outline from a hole by the signed area. An empty optional means undecided,
 * not outside.
 */
#include "InsideKernel.h"

#include <ElCLib.hxx>
#include <ElSLib.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <IntTools_Tools.hxx>
#include <numbers>

#include "GainKernel.h"
#include "ShapeBasics.h"

inline namespace kernel {

namespace {

constexpr double CLOSE = 1e-6;

// A piece of the border in the parameters of the surface: a line, or an arc of a circle.
struct Piece {
  gp_Pnt2d start, end;
  double radius = 0;  // 0: a line
  gp_Pnt2d centre = {};
  double from = 0, turn = 0;                   // counterclockwise
  bool isLeftTurn = true, isReversed = false;  // from start to end; the border runs the other way

  // The angle is first brought into the turn that begins at `from`. With from = 3 and turn = 1,
  // the angle -3 becomes 3.283 and is held, as it is below 4.
  bool Holds(double angle) const { return ElCLib::InPeriod(angle, from, from + 2 * std::numbers::pi) <= from + turn; }
};

std::optional<Piece> PieceOnPlane(const gp_Pln& plane, const TopoDS_Edge& edge) {
  TopLoc_Location location;
  double first = 0, last = 0;
  Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, location, first, last);
  while (const auto trimmed = Handle(Geom_TrimmedCurve)::DownCast(curve)) curve = trimmed->BasisCurve();
  if (curve.IsNull()) return {};
  // The curve comes without the location of its edge, which has to be applied to its points and
  // its axis alike.
  const gp_Trsf& place = location.Transformation();
  const auto on = [&](const gp_Pnt& point) {
    double u = 0, v = 0;
    ElSLib::Parameters(plane, point.Transformed(place), u, v);
    return gp_Pnt2d(u, v);
  };
  Piece piece{on(curve->Value(first)), on(curve->Value(last))};
  if (curve->DynamicType() == STANDARD_TYPE(Geom_Line)) return piece;
  if (curve->DynamicType() != STANDARD_TYPE(Geom_Circle)) return {};
  const gp_Circ& circle = Handle(Geom_Circle)::DownCast(curve)->Circ();
  const gp_Dir axis = circle.Axis().Direction().Transformed(place);
  // Taken from the two directions, not from the axis of the plane, so that it also fits a
  // left-handed frame: around it, u turns towards v.
  const gp_Dir normal = plane.Position().XDirection().Crossed(plane.Position().YDirection());
  constexpr double SQUARE = 1e-9;
  if (!axis.IsParallel(normal, SQUARE)) return {};
  piece.radius = circle.Radius();
  piece.centre = on(circle.Location());
  piece.isLeftTurn = axis * normal > 0;
  // The angles of an arc are kept counterclockwise. One that runs clockwise from 90 to 0 degrees
  // is therefore measured from its end, with from = 0 and a quarter turn.
  const gp_Pnt2d& begin = piece.isLeftTurn ? piece.start : piece.end;
  piece.from = std::atan2(begin.Y() - piece.centre.Y(), begin.X() - piece.centre.X());
  piece.turn = last - first;
  return piece;
}

std::optional<Piece> PieceOnSurface(const TopoDS_Face& face, const TopoDS_Edge& edge) {
  double first = 0, last = 0;
  const auto line = Handle(Geom2d_Line)::DownCast(BRep_Tool::CurveOnSurface(edge, face, first, last));
  if (line.IsNull()) return {};
  return Piece{line->Value(first), line->Value(last)};
}

std::optional<std::vector<Piece>> BorderOf(const TopoDS_Face& face) {
  TopLoc_Location location;
  const Handle(Geom_Surface)& surface = BRep_Tool::Surface(face, location);
  const auto flat = Handle(Geom_Plane)::DownCast(surface);
  const gp_Pln plane = flat.IsNull() ? gp_Pln() : flat->Pln().Transformed(location.Transformation());
  std::vector<Piece> border;
  for (const TopoDS_Shape& wire : EachPart(face))
    for (const TopoDS_Shape& each : EachPart(wire)) {
      // Internal and external edges do not part inside from outside, so counting crossings would
      // go wrong with them.
      if (each.ShapeType() != TopAbs_EDGE || each.Orientation() > TopAbs_REVERSED) return {};
      const TopoDS_Edge& edge = TopoDS::Edge(each);
      const std::optional<Piece> piece = flat.IsNull() ? PieceOnSurface(face, edge) : PieceOnPlane(plane, edge);
      if (!piece) return {};
      border.push_back(*piece);
      border.back().isReversed = edge.Orientation() == TopAbs_REVERSED;
    }
  return border;
}

std::pair<double, double> RangeOf(const std::vector<Piece>& border) {
  std::pair<double, double> range{RealLast(), RealFirst()};
  const auto add = [&](double u) { range = {std::min(range.first, u), std::max(range.second, u)}; };
  for (const Piece& piece : border) {
    add(piece.start.X()), add(piece.end.X());
    // An arc can reach beyond its ends: half a circle of radius 5 from -90 to 90 degrees has both
    // ends at the u of its centre, but reaches 5 further.
    if (piece.radius > 0 && piece.Holds(0)) add(piece.centre.X() + piece.radius);
    if (piece.radius > 0 && piece.Holds(std::numbers::pi)) add(piece.centre.X() - piece.radius);
  }
  return range;
}

// Where the border crosses the line along the second parameter. Nothing when it touches that, or has a corner there.
std::optional<std::vector<double>> CrossingsAt(double u, const std::vector<Piece>& border) {
  std::vector<double> crossings;
  for (const Piece& piece : border) {
    const double start = piece.start.X() - u, end = piece.end.X() - u, beside = u - piece.centre.X();
    // Rounding could count a corner on the line twice or not at all, as two pieces share it.
    if (std::min(std::abs(start), std::abs(end)) < CLOSE) return {};
    if (piece.radius == 0) {
      if ((start < 0) != (end < 0))
        crossings.push_back(std::lerp(piece.start.Y(), piece.end.Y(), start / (start - end)));
      continue;
    }
    if (std::abs(std::abs(beside) - piece.radius) < CLOSE) return {};
    if (std::abs(beside) > piece.radius) continue;
    const double height = std::sqrt((piece.radius - beside) * (piece.radius + beside));
    for (const double v : {-height, height})
      if (piece.Holds(std::atan2(v, beside))) crossings.push_back(piece.centre.Y() + v);
  }
  return crossings;
}

// What a closed border encloses: more than nothing where it has that on its left.
double AreaWithin(const std::vector<Piece>& border) {
  double area = 0;
  for (const Piece& piece : border) {
    // Twice the area between the arc and its chord. For a full circle of radius 1 the start is the
    // end, so only this counts: 2 pi, halved to pi.
    const double bulge = piece.radius * piece.radius * (piece.turn - std::sin(piece.turn));
    const double own = piece.start.XY().Crossed(piece.end.XY()) + (piece.isLeftTurn ? bulge : -bulge);
    area += piece.isReversed ? -own / 2 : own / 2;
  }
  return area;
}

}  // namespace

TopoDS_Wire OuterWireOf(const TopoDS_Face& face) {
  constexpr int Few = 3;
  const TopoDS_Iterator first(face.Oriented(TopAbs_FORWARD));
  if (face.NbChildren() > Few && IsFlat(face) && first.Value().ShapeType() == TopAbs_WIRE) {
    // A copy with the first wire alone, both facing forward, so that the orientation of the face
    // does not come into the sign of the area. A hole runs the other way round and leads to the
    // full search below.
    TopoDS_Shape alone = face.EmptyCopied().Oriented(TopAbs_FORWARD);
    BRep_Builder().Add(alone, first.Value());
    const std::optional<std::vector<Piece>> border = BorderOf(TopoDS::Face(alone));
    if (border && AreaWithin(*border) > CLOSE) return TopoDS::Wire(first.Value().Composed(face.Orientation()));
  }
  return BRepTools::OuterWire(face);
}

std::optional<gp_Pnt2d> InnerParameterBetweenLines(const TopoDS_Face& face) {
  const std::optional<std::vector<Piece>> border = BorderOf(face);
  if (!border || border->empty()) return {};
  const auto [low, high] = RangeOf(*border);
  const double u = IntTools_Tools::IntermediatePoint(low, high);
  std::optional<std::vector<double>> crossings = CrossingsAt(u, *border);
  // A closed border is crossed an even number of times. The first crossing leads into the face and
  // the second out of it, so what lies between them is inside.
  if (!crossings || crossings->size() < 2 || crossings->size() % 2 > 0) return {};
  std::ranges::sort(*crossings);
  const double first = (*crossings)[0], second = (*crossings)[1];
  if (second - first < CLOSE) return {};
  return gp_Pnt2d(u, IntTools_Tools::IntermediatePoint(first, second));
}

std::optional<bool> IsBetweenLines(const TopoDS_Face& face, const gp_Pnt2d& at) {
  const std::optional<std::vector<Piece>> border = BorderOf(face);
  const std::optional<std::vector<double>> crossings = border ? CrossingsAt(at.X(), *border) : std::nullopt;
  if (!crossings || border->empty() || crossings->size() % 2 > 0) return {};
  const auto isAt = [&](double v) { return std::abs(v - at.Y()) < CLOSE; };
  if (std::ranges::any_of(*crossings, isAt)) return {};
  // With crossings at 0, 2, 5 and 9, a point at 6 has three below it and is inside, while one at 3
  // has two and lies in a gap.
  return std::ranges::count_if(*crossings, [&](double v) { return v < at.Y(); }) % 2 > 0;
}

}  // namespace kernel
