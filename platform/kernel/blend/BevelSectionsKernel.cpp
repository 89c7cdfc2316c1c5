/*
 * Works out where a bevel along a chain of edges meets the faces on either side, and the triangle
 * across the edge that encloses it. A ribbon's lengths or angle become a left and a right width;
 * StretchesOf then splits the chain where the bevel changes over to another face, and each Stretch
 * answers for points, rails and sections at a position from 0 to 1. SlopeUnder gives such
 * stretches for a leaning side pushed square, with the transformation that leads back. Left and
 * right follow from the direction in which an edge runs, so its orientation matters throughout.
 */
#include "BevelSectionsKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <GC_MakeArcOfCircle.hxx>

#include "Cells.h"
#include "CrossingKernel.h"
#include "GainKernel.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

int MeasuredFace(const FaceGraph& graph, const ChamferRibbon& ribbon, int link) {
  const auto [first, second] = std::pair(graph.Links()[link].first, graph.Links()[link].second);
  const auto isMeasured = [&](int face) { return HasCell(ribbon.faces, graph.Face(face)); };
  return isMeasured(second) && !isMeasured(first) ? second : first;
}

std::optional<Widths> WidthsBeside(const FaceGraph& graph, const ChamferRibbon& ribbon, const TopoDS_Edge& edge) {
  const int link = graph.FindLink(edge);
  double other = ribbon.otherLength > 0 ? ribbon.otherLength : ribbon.length;
  if (ribbon.otherLength <= 0 && ribbon.angle > 0) {
    const double bend = std::abs(BendAt(graph, link));
    const auto isSame = [&](double end) { return std::abs(std::abs(BendAt(graph, link, end)) - bend) < SmoothAngle; };
    // The bevel and its widths on both faces form a triangle, whose angle at the other face is the
    // bend less the ribbon's angle. Where that comes near 0, the bevel would not meet the other
    // face.
    if (bend - ribbon.angle < SmoothAngle || !isSame(0) || !isSame(1)) return {};
    // By the law of sines: with a bend of 90 degrees, an angle of 30 and a length of 10, this is
    // 10 * 0.5 / 0.866, or about 5.77.
    other *= std::sin(ribbon.angle) / std::sin(bend - ribbon.angle);
  }
  const bool isLeft = SidesOf(graph, edge)[0].IsSame(graph.Face(MeasuredFace(graph, ribbon, link)));
  return isLeft ? Widths{ribbon.length, other} : Widths{other, ribbon.length};
}

std::optional<Widths> WidthsAlong(const FaceGraph& graph, const ChamferRibbon& ribbon,
                                  const std::vector<TopoDS_Edge>& chain) {
  const std::optional<Widths> first = WidthsBeside(graph, ribbon, chain[0]);
  const auto isSame = [&](const TopoDS_Edge& edge) {
    const std::optional<Widths> widths = WidthsBeside(graph, ribbon, edge);
    return widths && widths->IsSame(*first);
  };
  return first && std::ranges::all_of(chain, isSame) ? first : std::nullopt;
}

Stretch::Stretch(const TopoDS_Edge& edge, const Sides& sides, const Widths& widths, double from, double to)
    : _Edge(edge), _Curve(edge), _Sides(sides), _Widths(widths), _From(from), _To(to) {
  for (const TopoDS_Face& side : _Sides) {
    const Sheet& sheet = _Sheets.emplace_back(WholeSurfaceOf(side));
    const double middle = ParameterAt(edge, 0.5);
    const gp_Pnt2d at = ParameterOn(side, edge, middle);
    _IsTurned.push_back(sheet.FootOf(_Curve.Value(middle), at).normal.Dot(OutwardNormal(side, at)) < 0);
  }
}

double Stretch::ShareAt(double at) const {
  const double share = _From + at * (_To - _From);
  // On a reversed edge the curve runs the other way: a stretch from 0.2 to 0.6 starts at share 0.8
  // of the curve and ends at 0.4.
  return _Edge.Orientation() == TopAbs_REVERSED ? 1 - share : share;
}

// Finds the point step by step: goes the width off the edge, drops onto the side's surface, and
// takes the direction to the foot, made square to the edge, for the next try. On a flat side the
// first direction is right already. On a curved one it is refined until it changes by less than
// 1e-10 or the rounds are used up.
gp_Pnt Stretch::RailAt(int side, double at) const {
  const double parameter = Parameter(at);
  const gp_Pnt point = _Curve.Value(parameter);
  const gp_Vec along = Along(at);
  // The stretch may lie beyond its edge, but the edge has a place on the face only along itself,
  // so the starting guess is held within it.
  const gp_Pnt2d hint = ParameterOn(_Sides[side], _Edge, ParameterAt(_Edge, std::clamp(ShareAt(at), 0., 1.)));
  Sheet::Foot foot = _Sheets[side].FootOf(point, hint);
  gp_Vec normal = foot.normal;
  if (_IsTurned[side]) normal.Reverse();
  gp_Vec way = normal.Crossed(along) * (side == 0 ? 1 : -1);
  const double width = _Widths.On(side);
  constexpr int Most = 50;
  for (int i = 0; i < Most; i++) {
    foot = _Sheets[side].FootOf(point.Translated(way.Normalized() * width), foot.parameter);
    gp_Vec next(point, foot.point);
    next -= along * next.Dot(along);
    const double change = (next.Normalized() - way.Normalized()).Magnitude();
    way = next;
    if (change < 1e-10) break;
  }
  return point.Translated(way.Normalized() * width);
}

Section Stretch::SectionAt(double at) const {
  constexpr double Beyond = 0.03, Behind = 0.01;  // of the bevel's width; behind the edge the wall may be thin
  const gp_Pnt one = RailAt(0, at), other = RailAt(1, at), point = _Curve.Value(Parameter(at));
  const gp_Vec across(one, other);
  gp_Vec up = across.Crossed(Along(at)).Normalized();
  const gp_Vec height(one, point);
  if (up.Dot(height) < 0) up.Reverse();
  const double high = height.Dot(up);
  // Base and height grow by the same share, so the flanks keep their slope and move outwards. With
  // widths of 10 at a square corner the edge is 7.07 above the bevel, and the tip lies (7.07 +
  // 0.1) * 1.06 - 7.07, or about 0.53, beyond the edge.
  const gp_Pnt tip = point.Translated(up * ((high + Behind * _Widths.Least()) * (1 + 2 * Beyond) - high));
  return {one.Translated(across * -Beyond), other.Translated(across * Beyond), tip};
}

// Compares how far a rail gets with how far the edge gets. Along an arc of radius 10 on a flat
// side, a width of 4 inwards leaves 0.6 of the way, one of 10 leaves nothing, and a larger one
// runs backwards.
bool Stretch::IsPinched() const {
  constexpr double Least = 0.01;  // of the edge's own way
  const gp_Vec way(PointAt(0), PointAt(1));
  return std::ranges::any_of(std::array{0, 1}, [&](int side) {
    return gp_Vec(RailAt(side, 0), RailAt(side, 1)).Dot(way) < Least * way.SquareMagnitude();
  });
}

std::optional<gp_Ax1> Stretch::Axis() const {
  const CurveForm form = FormOf(_Edge);
  if (form.kind != CurveKind::Circle) return {};
  const gp_Pnt& centre = form.frame.Location();
  const auto across = [&](double at, int corner) {  // how far out, and how high
    const gp_Vec out = gp_Vec(centre, PointAt(at)).Normalized(), way(centre, SectionAt(at)[corner]);
    return gp_Pnt2d(way.Dot(out), way.Dot(form.frame.Direction()));
  };
  // The bevel's two corners at the middle and at the end are compared with those at the start.
  // Told as distances outwards and upwards from the centre, they stay the same if the section just
  // turns, and differ if a side changes its slope on the way.
  for (const int corner : {0, 1})
    for (const double at : {0.5, 1.})
      if (across(0, corner).Distance(across(at, corner)) > LengthTolerance / 10) return {};
  return form.frame.Axis();
}

std::optional<gp_Ax1> Stretch::AxisWithin() const {
  constexpr double Almost = 0.1;  // of the width
  const std::optional<gp_Ax1> axis = Axis();
  if (!axis) return {};
  const gp_Vec out = gp_Vec(axis->Location(), PointAt(0)).Normalized();
  const Section section = SectionAt(0);
  const bool reaches = std::ranges::any_of(std::array{0, 1}, [&](int corner) {
    return gp_Vec(axis->Location(), section[corner]).Dot(out) < Almost * _Widths.Most();
  });
  return reaches ? axis : std::nullopt;
}

Stretch::Sides SidesOf(const FaceGraph& graph, const TopoDS_Edge& edge) {
  const int at = graph.FindLink(edge);
  const FaceGraph::Link& link = graph.Links()[at];
  // The border of a face runs with the face on its left, so the face on which the edge has the
  // given orientation is the left one. The same edge reversed gets its sides swapped.
  const bool isFirst = graph.EdgeOn(at, link.first).Orientation() == edge.Orientation();
  return {graph.Face(isFirst ? link.first : link.second), graph.Face(isFirst ? link.second : link.first)};
}

// What walls run along, if they all do; one of them is round.
static std::optional<gp_Dir> DirectionOf(const std::vector<TopoDS_Face>& walls) {
  const auto round =
      std::ranges::find_if(walls, [](const TopoDS_Face& wall) { return FormOf(wall).kind == SurfaceKind::Cylinder; });
  if (round == walls.end()) return {};
  const gp_Dir along = FormOf(*round).frame.Direction();
  const auto runsAlong = [&](const TopoDS_Face& wall) { return IsUpright(wall, along, 1e-6); };
  return std::ranges::all_of(walls, runsAlong) ? std::optional(along) : std::nullopt;
}

std::optional<Slope> SlopeUnder(const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain, const Widths& widths) {
  constexpr double MostLean = 0.17;  // there the width is off by a hundredth and a half
  std::vector<Stretch::Sides> sides;
  for (const TopoDS_Edge& edge : chain) sides.push_back(SidesOf(graph, edge));
  for (const int flat : {0, 1}) {
    std::vector<TopoDS_Face> walls;
    for (const Stretch::Sides& each : sides) walls.push_back(each[1 - flat]);
    const std::optional<gp_Dir> along = DirectionOf(walls);
    if (!along || !IsFlat(sides[0][flat]) || !std::ranges::all_of(sides, [&](const Stretch::Sides& each) {
          return OnSameSurface(each[flat], sides[0][flat]);
        }))
      continue;
    const gp_Pln plane = PlaneNear(sides[0][flat]);
    const gp_Dir &normal = plane.Axis().Direction(), up = along->Dot(normal) < 0 ? along->Reversed() : *along;
    if (up.Angle(normal) > MostLean) return {};
    const gp_Pnt& origin = plane.Location();
    // Slides a point along the walls. With up along z and a side that rises by 0.1 for each unit
    // of x, the corner (10, 0, 1) goes to (10, 0, 0). The matrix below is the inverse of this and
    // brings the 1 back.
    const auto push = [&](const gp_Pnt& point) {
      const gp_Vec way(origin, point);
      return point.Translated(gp_Vec(up) * (way.Dot(normal) / up.Dot(normal) - way.Dot(up)));
    };
    gp_Mat back;
    for (int row = 1; row <= 3; row++)
      for (int column = 1; column <= 3; column++)
        back(row, column) =
            (row == column) + up.Coord(row) * (up.Coord(column) - normal.Coord(column) / up.Dot(normal));
    Slope slope{{}, gp_GTrsf(back, origin.XYZ() - origin.XYZ().Multiplied(back))};
    const TopoDS_Face square = BRepBuilderAPI_MakeFace(gp_Pln(origin, up)).Face();
    for (size_t i = 0; i < chain.size(); i++) {
      const gp_Pnt from = push(BRep_Tool::Pnt(TopExp::FirstVertex(chain[i], true))), over = push(MiddlePoint(chain[i])),
                   to = push(BRep_Tool::Pnt(TopExp::LastVertex(chain[i], true)));
      // A cylinder cut square to its axis gives a circle, so the pushed start, middle and end
      // determine the arc.
      const TopoDS_Edge edge = FormOf(walls[i]).kind == SurfaceKind::Plane
                                   ? BRepBuilderAPI_MakeEdge(from, to).Edge()
                                   : BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, over, to).Value()).Edge();
      sides[i][flat] = square;
      slope.upright.emplace_back(edge, sides[i], widths);
    }
    return slope;
  }
  return {};
}

bool EndsAtItsStart(const std::vector<TopoDS_Edge>& chain) {
  return TopExp::LastVertex(chain.back(), true).IsSame(TopExp::FirstVertex(chain.front(), true));
}

bool IsRing(const std::vector<TopoDS_Edge>& chain) {
  const auto along = [](const TopoDS_Edge& edge, bool atEnd) {
    return TangentAt(edge, ParameterAt(edge, atEnd != (edge.Orientation() == TopAbs_REVERSED)));
  };
  return EndsAtItsStart(chain) && along(chain.back(), true).Angle(along(chain.front(), false)) < SmoothAngle;
}

std::vector<Stretch> StretchesOf(const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain, const Widths& widths) {
  const int count = int(chain.size());
  const bool isRing = IsRing(chain);
  const auto isOn = [&](const Stretch& stretch, int side, double at) {
    return LocateInFace(stretch.Beside()[side], stretch.RailAt(side, at), 1e-2 * LengthTolerance) <= 0;
  };
  std::vector<Stretch> stretches;
  for (int i = 0; i < count; i++) {
    const Stretch::Sides own = SidesOf(graph, chain[i]);
    const Stretch whole(chain[i], own, widths);
    std::array<std::array<double, 2>, 2> limits{{{0, 1}, {0, 1}}};  // of the own side, left and right
    std::array<Stretch::Sides, 2> others{own, own};                 // before and after those
    std::set<double> cuts{0, 1};
    for (const int end : {0, 1}) {
      const int next = i + (end ? 1 : -1);
      if (!isRing && (next < 0 || next == count)) continue;
      others[end] = SidesOf(graph, chain[(next + count) % count]);
      for (const int side : {0, 1}) {
        // A neighbour's face comes in only if the rail is off the own face at that end, is on it
        // in the middle, and does lie on the neighbour's face there. Otherwise the own side is
        // kept up to the end.
        if (others[end][side].IsSame(own[side]) || isOn(whole, side, end) || !isOn(whole, side, 0.5) ||
            !isOn(Stretch(chain[i], others[end], widths), side, end))
          continue;
        double off = end, on = 0.5;
        while (std::abs(on - off) > 1e-9) (isOn(whole, side, (on + off) / 2) ? on : off) = (on + off) / 2;
        cuts.insert(limits[side][end] = on);
      }
    }
    // If the left rail leaves its face at 0.8, the cuts are 0, 0.8 and 1: the first piece keeps
    // its own sides, the last one takes the left face of the next edge. The middle of a piece
    // decides, as its ends lie on the limits themselves.
    for (auto to = std::next(cuts.begin()); to != cuts.end(); ++to) {
      const double from = *std::prev(to), middle = (from + *to) / 2;
      Stretch::Sides sides = own;
      for (const int side : {0, 1})
        for (const int end : {0, 1})
          if (end ? middle > limits[side][1] : middle < limits[side][0]) sides[side] = others[end][side];
      stretches.emplace_back(chain[i], sides, widths, from, *to);
    }
  }
  return stretches;
}

}  // namespace kernel
