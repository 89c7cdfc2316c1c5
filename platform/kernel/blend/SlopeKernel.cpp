/*
 * Turns a wall into a ruled surface that leans by one angle all over. WallLines describes the old
 * wall by lines that run up and by heights on them, and HeightsIn or HeightsOn tells where the
 * hinge crosses a line. LeaningLines tilts each line about that place, with the normal from
 * SlopeNormal. SurfaceThrough samples the tilted lines into a spline surface whose parameters are
 * the line and the height above the hinge. LeaningWall runs these steps and adds the function that
 * carries points from the old wall to the new one.
 */
#include "SlopeKernel.h"

#include <Bnd_Box.hxx>
#include <GeomLib.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Plane.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColgp_Array2OfPnt.hxx>

#include "CrossingKernel.h"
#include "FaceBorderKernel.h"
#include "FaceRange.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// A wall as lines that run up and down: each has a number, and places on it have heights, in whatever measure the
// surface has for them.
class WallLines {
 public:
  WallLines(const TopoDS_Face& wall, const gp_Dir& up) : _Sheet(SurfaceWithLines(wall, up)) {
    _Inside = _Sheet.FootOf(InnerPoint(wall), InnerParameter(wall)).parameter;
    gp_Pnt point;
    gp_Vec by[2];
    _Sheet.Surface()->D1(_Inside.X(), _Inside.Y(), point, by[0], by[1]);
    const auto steepness = [&](const gp_Vec& slope) {
      return slope.Magnitude() < 1e-12 ? 0 : std::abs(slope.Normalized().Dot(up));
    };
    // The parameter whose slope is nearer to the direction tells heights, the other one numbers
    // the lines. On an upright cylinder that is V, so the limits come from bounds[2] and
    // bounds[3].
    _Up = steepness(by[0]) > steepness(by[1]) ? 1 : 2;
    double bounds[4];
    _Sheet.Surface()->Bounds(bounds[0], bounds[1], bounds[2], bounds[3]);
    _Low = bounds[2 * _Up - 2], _High = bounds[2 * _Up - 1];
  }

  struct Place {
    gp_Pnt point;
    gp_Vec along, up;  // slopes of the surface
  };
  // The lines go on straight beyond the ends of the surface.
  Place At(double line, double height) const {
    const double inner = std::clamp(height, _Low, _High);
    Place place;
    gp_Vec by[2];
    _Sheet.Surface()->D1(_Up == 1 ? inner : line, _Up == 1 ? line : inner, place.point, by[0], by[1]);
    place.along = by[2 - _Up], place.up = by[_Up - 1];
    // With heights from 0 to 10, a height of 12 takes the point at 10 and goes on by twice the
    // slope there.
    place.point.Translate(place.up * (height - inner));
    return place;
  }
  // Line and height of a point, as near as possible to known ones.
  std::array<double, 2> Find(const gp_Pnt& point, const std::array<double, 2>& near) const {
    const gp_Pnt2d hint(near[_Up == 1], near[_Up != 1]), at = _Sheet.Near(_Sheet.FootOf(point, hint).parameter, hint);
    return {at.Coord(3 - _Up), at.Coord(_Up)};
  }
  std::array<double, 2> Inside() const { return {_Inside.Coord(3 - _Up), _Inside.Coord(_Up)}; }
  bool LinesRunAlongU() const { return _Up == 1; }

 private:
  // The axes of a plane may be turned any way, so it gets a new frame in which X is level and Y
  // climbs as steeply as the plane allows: V is the height then. The cross product needs a normal
  // that is not parallel to `up`, which LeaningWall makes sure of by calling IsWall first.
  static Handle(Geom_Surface) SurfaceWithLines(const TopoDS_Face& wall, const gp_Dir& up) {
    const SurfaceForm form = FormOf(wall);
    if (form.kind != SurfaceKind::Plane) return WholeSurfaceOf(wall);
    const gp_Dir normal = form.frame.Direction();
    return new Geom_Plane(gp_Ax3(form.frame.Location(), normal, up.Crossed(normal)));
  }

  Sheet _Sheet;
  gp_Pnt2d _Inside;
  int _Up = 2;  // the parameter that tells heights
  double _Low = 0, _High = 0;
};

// The height at which each line stays where it is.
struct HingeHeights {
  double from = 0, to = 0;  // the first and last line
  std::function<double(double)> at;
};

HingeHeights HeightsIn(const gp_Pln& plane, const TopoDS_Face& wall, const WallLines& lines) {
  const FaceRange range(wall);
  const bool alongU = !lines.LinesRunAlongU();
  // Newton's method, starting at the inner height: where the plane is 3 away along its normal and
  // the line gains 1.5 per height, the height grows by 2. The function holds copies of what it
  // uses, as it outlives this call.
  const auto at = [=](double line) {
    double height = lines.Inside()[1];
    for (int step = 0; step < 50; step++) {
      const WallLines::Place place = lines.At(line, height);
      const gp_Dir& normal = plane.Axis().Direction();
      const double off = gp_Vec(place.point, plane.Location()).Dot(normal), rise = place.up.Dot(normal);
      // A line that runs along the plane does not get to it, and the division would give a huge
      // step.
      if (std::abs(rise) < 1e-9 * place.up.Magnitude()) break;
      height += off / rise;
      if (std::abs(off) < 1e-10) return height;
    }
    throw KernelFailure("the face cannot be drafted about this plane", {wall});
  };
  return {alongU ? range.u1 : range.v1, alongU ? range.u2 : range.v2, at};
}

// Edges that hang together.
HingeHeights HeightsOn(const std::vector<TopoDS_Edge>& edges, const WallLines& lines) {
  constexpr int PLACES = 64;
  struct Place {
    std::array<double, 2> at;  // line and height
    Handle(Geom_Curve) curve;
    double parameter;
  };
  std::vector<std::vector<Place>> pieces;
  for (const TopoDS_Edge& edge : edges) {
    double from = 0, to = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, from, to);
    std::vector<Place>& piece = pieces.emplace_back();
    for (int i = 0; i <= PLACES; i++) {
      const double t = from + (to - from) * i / PLACES;
      piece.push_back({lines.Find(curve->Value(t), piece.empty() ? lines.Inside() : piece.back().at), curve, t});
    }
    // Line numbers have to grow along the whole list, whichever way an edge runs, for the binary
    // search below.
    if (piece.back().at[0] < piece.front().at[0]) std::reverse(piece.begin(), piece.end());
  }
  std::ranges::sort(pieces, [](auto& a, auto& b) { return a[0].at[0] < b[0].at[0]; });
  std::vector<Place> places;
  for (const auto& piece : pieces) places.insert(places.end(), piece.begin(), piece.end());
  const auto at = [=](double line) {
    // The search leaves out the first and the last place, so that `next` has one before it, and
    // lines beyond the ends fall into the outermost intervals.
    const auto next = std::upper_bound(places.begin() + 1, places.end() - 1, line,
                                       [](double wanted, const Place& place) { return wanted < place.at[0]; });
    Place low = *(next - 1), high = *next;
    if (low.curve != high.curve) return low.at[1];
    // Halves the piece of curve until it is down to one parameter. Parameters fall from low to
    // high where the edge was reversed, hence the absolute difference.
    for (int step = 0; step < 60 && std::abs(high.parameter - low.parameter) > 1e-12; step++) {
      Place middle{{}, low.curve, (low.parameter + high.parameter) / 2};
      middle.at = lines.Find(low.curve->Value(middle.parameter), low.at);
      (middle.at[0] <= line ? low : high) = middle;
    }
    return low.at[1];
  };
  return {places.front().at[0], places.back().at[0], at};
}

// The lines of a wall as they lean. Heights count from the hinge on, so that what runs along it on the new surface is
// one of the surface's own lines.
class LeaningLines {
 public:
  LeaningLines(const TopoDS_Face& wall, const SlopeHinge& hinge, const gp_Dir& direction, double angle)
      : _Lines(wall, direction),
        _Hinge(hinge.edges.empty() ? HeightsIn(hinge.plane, wall, _Lines) : HeightsOn(hinge.edges, _Lines)),
        _Up(direction),
        _Angle(angle) {
    const auto [line, height] = _Lines.Inside();
    const WallLines::Place inside = _Lines.At(line, height);
    // Notes whether the crossed slopes point into the solid, so that Lean can turn them round.
    _Turned = inside.along.Crossed(inside.up).Dot(OutwardNormal(wall, InnerParameter(wall))) < 0;
  }

  struct Line {
    gp_Pnt foot;
    gp_Vec rise;  // for one more in height
    gp_Pnt At(double height) const { return foot.Translated(rise * height); }
  };
  // Tilts a line about its place on the hinge. The rise is the steepest way up within the new
  // surface, scaled so that one more in height climbs as far as on the old wall at the hinge.
  // Where the old slope is upright and of length 1, an angle of 10 degrees makes it 1.015 long.
  Line Lean(double line) const {
    const WallLines::Place place = _Lines.At(line, _Hinge.at(line));
    const gp_Vec outward = place.along.Crossed(place.up) * (_Turned ? -1 : 1);
    const gp_Vec normal = SlopeNormal(HingeAt(line), outward, _Up, _Angle), rise = _Up - normal * _Up.Dot(normal);
    return {place.point, rise * (place.up.Dot(_Up) / rise.Dot(_Up))};
  }
  double At(double share) const { return _Hinge.from + share * (_Hinge.to - _Hinge.from); }
  // Line and height of a place on the old wall.
  std::array<double, 2> Find(const gp_Pnt& point) const {
    const auto [line, height] = _Lines.Find(point, _Lines.Inside());
    return {line, height - _Hinge.at(line)};
  }
  // As deep and as high as a box, and a little more: far off, the surface may run into itself.
  std::array<double, 2> HeightsFor(const Bnd_Box& box) const {
    const gp_Pnt least = box.CornerMin(), most = box.CornerMax();
    // Both start at 0, so the hinge is always within the range. Heights from -5 to 15 become -9 to
    // 19 with the margin.
    double low = 0, high = 0;
    for (int i = 0; i <= 16; i++) {
      const Line line = Lean(At(i / 16.));
      for (int corner = 0; corner < 8; corner++) {
        const gp_Pnt at((corner & 1 ? most : least).X(), (corner & 2 ? most : least).Y(),
                        (corner & 4 ? most : least).Z());
        const double height = gp_Vec(line.foot, at).Dot(_Up) / line.rise.Dot(_Up);
        low = std::min(low, height), high = std::max(high, height);
      }
    }
    const double more = 0.2 * (high - low);
    return {low - more, high + more};
  }

 private:
  gp_Vec HingeAt(double line) const {
    const auto foot = [&](double other) { return _Lines.At(other, _Hinge.at(other)).point; };
    const double step = 1e-4 * (_Hinge.to - _Hinge.from);
    if (line > _Hinge.from + step && line < _Hinge.to - step) return gp_Vec(foot(line - step), foot(line + step));
    // At an end there are places on one side only. Four times the first difference less the second
    // one cancels the curvature and leaves the slope over two steps, like the difference above.
    // The last factor is 1 or -1 and makes it point towards growing lines.
    const double inwards = line < At(0.5) ? step : -step;
    const gp_Pnt here = foot(line);
    return (gp_Vec(here, foot(line + inwards)) * 4 - gp_Vec(here, foot(line + 2 * inwards))) * (inwards / step);
  }

  // Has to stand before `_Hinge`, whose initialiser uses it.
  WallLines _Lines;
  HingeHeights _Hinge;
  gp_Vec _Up;
  double _Angle;
  bool _Turned = false;
};

Handle(Geom_BSplineSurface)
    Ruled(const Handle(Geom_BSplineCurve) & low, const Handle(Geom_BSplineCurve) & high, double from, double to) {
  // Both curves need the same knots and degree, since those of `low` serve for both rows. Degree 1
  // between the knots `from` and `to` makes the second parameter the height itself.
  TColgp_Array2OfPnt poles(1, low->NbPoles(), 1, 2);
  for (int i = 1; i <= low->NbPoles(); i++) poles(i, 1) = low->Pole(i), poles(i, 2) = high->Pole(i);
  TColStd_Array1OfReal heights(1, 2);
  heights(1) = from, heights(2) = to;
  TColStd_Array1OfInteger ends(1, 2);
  ends.Init(2);
  return new Geom_BSplineSurface(poles, low->Knots(), heights, low->Multiplicities(), ends, low->Degree(), 1);
}

Handle(Geom_BoundedSurface) SurfaceThrough(const LeaningLines& lines, double low, double high) {
  constexpr double EXACT = 2e-7;
  constexpr int MOST = 513;
  // The counts are 33, 65, 129, 257 and 513; each keeps the stations and adds those midway, where
  // the deviation was measured. The last one is taken whatever its deviation.
  for (int count = 33;; count = 2 * count - 1) {
    std::vector<gp_Pnt> lower, upper;
    std::vector<double> stations;
    for (int i = 0; i < count; i++) {
      stations.push_back(lines.At(double(i) / (count - 1)));
      const LeaningLines::Line line = lines.Lean(stations.back());
      lower.push_back(line.At(low)), upper.push_back(line.At(high));
    }
    const Handle(Geom_BSplineCurve) rows[] = {SplineThrough(lower, stations), SplineThrough(upper, stations)};
    if (rows[0].IsNull() || rows[1].IsNull()) throw KernelFailure("no surface runs through the hinge of a wall");
    double worst = 0;
    for (int i = 0; i + 1 < count; i++) {
      const double between = (stations[i] + stations[i + 1]) / 2;
      const LeaningLines::Line line = lines.Lean(between);
      worst = std::max(
          {worst, rows[0]->Value(between).Distance(line.At(low)), rows[1]->Value(between).Distance(line.At(high))});
    }
    if (worst < EXACT || 2 * count - 1 > MOST) return Ruled(rows[0], rows[1], low, high);
  }
}

}  // namespace

// Looks at nine places, a little inside the borders. The limit keeps the normal at least about 46
// degrees away from the direction and its reverse.
bool IsWall(const TopoDS_Face& face, const gp_Dir& direction) {
  constexpr double STEEP = 0.7;
  const FaceRange range(face);
  for (const double i : {0.05, 0.5, 0.95})
    for (const double j : {0.05, 0.5, 0.95})
      if (std::abs(OutwardNormal(face, range.At(i, j)).Dot(direction)) > STEEP) return false;
  return true;
}

gp_Dir SlopeNormal(const gp_Vec& hinge, const gp_Vec& outward, const gp_Dir& direction, double angle) {
  const gp_Vec along = hinge.Normalized(), up = direction, across = up - along * up.Dot(along);
  // Only `across` contributes to the rise of the normal, so its share grows as the hinge gets
  // steeper. For a hinge that climbs at 60 degrees it is 0.5 long: an angle of 10 degrees needs a
  // share of 0.35, and one of 30 degrees a share of 1, which is refused.
  const double share = std::sin(angle) / across.Magnitude();
  // Negated so that NaN is refused as well, which an upright hinge gives with an angle of 0.
  if (!(std::abs(share) < 1)) throw KernelFailure("the wall would have to be steeper than its hinge allows");
  gp_Vec side = along.Crossed(across.Normalized());
  if (side.Dot(outward) < 0) side.Reverse();
  return across.Normalized() * share + side * std::sqrt(1 - share * share);
}

SurfaceChange LeaningWall(const TopoDS_Face& wall, const SlopeHinge& hinge, const gp_Dir& direction, double angle) {
  if (!IsWall(wall, direction)) throw KernelFailure("the face is no wall that could be drafted", {wall});
  const LeaningLines lines(wall, hinge, direction, angle);
  const Bnd_Box box = BoxOf(wall);
  const auto [low, high] = lines.HeightsFor(box);
  Handle(Geom_BoundedSurface) surface = SurfaceThrough(lines, low, high);
  // HeightsFor has left room above and below; here the surface gets longer at both ends of the
  // hinge, by the diagonal of the wall's box.
  for (const bool after : {false, true})
    GeomLib::ExtendSurfByLength(surface, std::sqrt(box.SquareExtent()), 1, true, after);
  // A point keeps its line and its height above the hinge, so one on the hinge stays in place to
  // within the accuracy of the spline.
  const auto carry = [lines, surface](const gp_Pnt& point) {
    const auto [line, height] = lines.Find(point);
    return surface->Value(line, height);
  };
  return {wall, surface, false, carry};
}

}  // namespace kernel
