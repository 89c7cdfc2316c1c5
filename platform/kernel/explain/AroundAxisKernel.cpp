/*
 * Finds what was turned about the round axes of a solid, and what flat sides along them enclose.
 * For one axis at a time, faces become lines in two drawings: a half-plane of the axis, with
 * distance and height, and the view along the axis. These lines cut both drawings into cells, and
 * rays along the axis tell which cells hold material. Chosen cells are joined into borders, which
 * become revolutions in the first drawing and extrusions in the second. The steps share the
 * members of one AxisForms and must keep this order, as later ones read the lines, cells and
 * counts of earlier ones.
 */
#include "AroundAxisKernel.h"

#include <BRepBuilderAPI_MakePolygon.hxx>
#include <gp_XY.hxx>

#include "EditEffort.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "RaysKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr std::size_t MostAxes = 5;  // a solid with more stands around none of them
// Beyond these limits an axis is given up and adds nothing to the result. MostLines is tested
// before FindLines adds its own dividing lines, so somewhat more than 30 may reach CellsBetween.
constexpr std::size_t MostSides = 40, MostLines = 30, MostCells = 1500, MostLooks = 20000;

// A line in a plane: where normal * place is the distance. The normal has length 1.
struct FlatLine {
  gp_XY normal;
  double distance;
  double Beside(const gp_XY& place) const { return normal * place - distance; }
};
// A line and its reverse count as the same, whichever way the face looks: normal (1, 0) at 5 and
// normal (-1, 0) at -5 are both x = 5. The first one added stays.
void AddLine(std::vector<FlatLine>& lines, FlatLine line) {
  const auto isSame = [&](const FlatLine& other) {
    const double side = other.normal * line.normal < 0 ? -1 : 1;
    return std::abs(other.normal ^ line.normal) <= SmoothAngle &&
           std::abs(other.distance - side * line.distance) <= LengthTolerance;
  };
  if (std::ranges::none_of(lines, isSame)) lines.push_back(line);
}

using Polygon = std::vector<gp_XY>;  // counterclockwise
// Signed: positive when counterclockwise, negative when clockwise. This is how AddTurned and
// AddOutlines tell outer borders from those around gaps.
double AreaOf(const Polygon& polygon) {
  double area = 0;
  for (std::size_t i = 0; i < polygon.size(); ++i) area += polygon[i] ^ polygon[(i + 1) % polygon.size()];
  return area / 2;
}
// The mean of the corners, not the centre of area. For the convex cells that CellsBetween cuts
// from a rectangle it lies within. The polygon must not be empty.
gp_XY MiddleOf(const Polygon& polygon) {
  gp_XY sum;
  for (const gp_XY& corner : polygon) sum += corner;
  return sum / double(polygon.size());
}
// Counts the sides that a ray from the place towards +X crosses; an odd count means inside. Level
// sides are skipped, as both their ends give the same answer to Y() > 0.
bool Encloses(const Polygon& border, const gp_XY& place) {
  bool isIn = false;
  for (std::size_t i = 0; i < border.size(); ++i) {
    const gp_XY from = border[i] - place, to = border[(i + 1) % border.size()] - place;
    if ((from.Y() > 0) != (to.Y() > 0) && (from ^ to) * (to.Y() - from.Y()) > 0) isIn = !isIn;
  }
  return isIn;
}

// What lines divide a room into. Each runs through all of it, so that neighbours share whole sides.
std::vector<Polygon> CellsBetween(const std::vector<FlatLine>& lines, const Polygon& room) {
  // A corner closer to the line than this goes to both parts, so that a line through a corner does
  // not add a second one beside it.
  constexpr double OnLine = 1e-7;
  std::vector<Polygon> cells{room};
  for (const FlatLine& line : lines) {
    std::vector<Polygon> next;
    for (const Polygon& cell : cells) {
      Polygon left, right;
      for (std::size_t i = 0; i < cell.size(); ++i) {
        const gp_XY &from = cell[i], &to = cell[(i + 1) % cell.size()];
        const double start = line.Beside(from), end = line.Beside(to);
        if (start > -OnLine) left.push_back(from);
        if (start < OnLine) right.push_back(from);
        if (std::min(start, end) >= -OnLine || std::max(start, end) <= OnLine) continue;
        // The signs of start and end differ here, so the divisor is not zero. With start 3 and end
        // -1 the crossing lies 3 / 4 of the way along the side.
        const gp_XY between = from + (to - from) * (start / (start - end));
        left.push_back(between), right.push_back(between);
      }
      // A line that runs along a side of the cell leaves a part with two corners or hardly any
      // area, which is dropped.
      for (Polygon* part : {&left, &right})
        if (part->size() > 2 && AreaOf(*part) > OnLine) next.push_back(std::move(*part));
    }
    cells = std::move(next);
    // LookAlong takes the empty result as a sign to give up.
    if (cells.size() > MostCells) return {};
  }
  return cells;
}

// The borders around some cells together: counterclockwise outside, clockwise around what is missing within.
class Borders {
 public:
  // Counterclockwise neighbours run along a shared side in opposite directions, so the second one
  // erases the entry of the first. What stays are sides with a chosen cell on one side alone: two
  // squares side by side have 8 sides, the shared pair cancels, and 6 remain. Needs one entry in
  // areIn for each cell.
  Borders(const std::vector<Polygon>& cells, const std::vector<bool>& areIn) {
    std::map<std::pair<int, int>, int> sides;
    for (std::size_t cell = 0; cell < cells.size(); ++cell)
      for (std::size_t i = 0; i < cells[cell].size() && areIn[cell]; ++i) {
        const int from = PlaceOf(cells[cell][i]), to = PlaceOf(cells[cell][(i + 1) % cells[cell].size()]);
        if (from != to && sides.erase({to, from}) == 0) sides[{from, to}] = 1;
      }
    while (!sides.empty()) found.push_back(FollowFrom(sides));
    std::erase_if(found, [](const Polygon& border) { return border.size() < 3; });
  }
  std::vector<Polygon> found;

 private:
  // Corners computed in different cells differ by rounding. They must get the same number here, or
  // shared sides would not cancel. The first place seen stands for those within Same of it.
  int PlaceOf(const gp_XY& place) {
    constexpr double Same = 1e-5;
    const auto known =
        std::ranges::find_if(_Places, [&](const gp_XY& other) { return (other - place).Modulus() <= Same; });
    if (known != _Places.end()) return static_cast<int>(known - _Places.begin());
    _Places.push_back(place);
    return static_cast<int>(_Places.size()) - 1;
  }
  // Where several sides go on from a corner, the one that stays with the same cell: so borders touch themselves
  // nowhere.
  Polygon FollowFrom(std::map<std::pair<int, int>, int>& sides) const {
    // Each side followed is taken out of the map, so the loop in the constructor comes to an end.
    auto side = sides.begin()->first;
    const int start = side.first;
    std::vector<int> corners;
    for (bool goesOn = true; goesOn;) {
      sides.erase(side);
      corners.push_back(side.first);
      const gp_XY way = _Places[side.second] - _Places[side.first];
      // Turns to the left are positive and run up to pi, so -10 is below any of them. The cells
      // lie on the left, so the sharpest turn to the left wins. Back at the first corner the
      // border is closed, and other sides that leave from there stay for another border.
      double most = -10;
      goesOn = false;
      std::pair<int, int> next;
      for (auto it = sides.lower_bound({side.second, 0}); it != sides.end() && it->first.first == side.second; ++it) {
        const gp_XY other = _Places[it->first.second] - _Places[it->first.first];
        if (const double turn = std::atan2(way ^ other, way * other); turn > most)
          most = turn, next = it->first, goesOn = side.second != start;
      }
      side = goesOn ? next : side;
    }
    Polygon border;
    for (std::size_t i = 0; i < corners.size(); ++i) {  // without corners on straight sides
      const gp_XY &before = _Places[corners[(i + corners.size() - 1) % corners.size()]], &at = _Places[corners[i]],
                  &after = _Places[corners[(i + 1) % corners.size()]];
      // Divided by both lengths, the cross product is the sine of the turn, so the test does not
      // depend on how long the sides are.
      if (std::abs((at - before) ^ (after - at)) > 1e-7 * (at - before).Modulus() * (after - at).Modulus())
        border.push_back(at);
    }
    return border;
  }
  std::vector<gp_XY> _Places;
};

// Made for one axis and one call of Find, as the members are filled but not cleared. Graph and
// forms are kept by reference and must outlive it.
class AxisForms {
 public:
  AxisForms(const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<SurfaceForm>& forms,
            const gp_Ax1& axis)
      : _Graph(graph), _Forms(forms), _Frame(axis.Location(), axis.Direction()), _Rays(RaysThrough(solid)) {}

  void Find(AroundAxis& found) {
    if (!FindLines()) return;
    if (!LookAlong()) return;
    // Three choices of cells may be rings: wholly solid ones, those with any material, and solid
    // ones near the sides. Where these choices agree, the same ring is added more than once.
    std::vector<bool> areFull, haveSome;
    for (std::size_t cell = 0; cell < _Cells.size(); ++cell)
      areFull.push_back(IsFull(cell)), haveSome.push_back(!IsEmpty(cell));
    for (const std::vector<bool>& cells : {areFull, haveSome, BesideSides(&AxisForms::IsFull, false)})
      AddTurned(cells, true, found);
    AddTurned(BesideSides(&AxisForms::IsEmpty, true), false, found);
    AddOutlines(found);
  }

 private:
  gp_XY SectionOf(const gp_Pnt& place) const {  // distance from the axis, and height
    const gp_Vec arm(_Frame.Location(), place);
    return {gp_Lin(_Frame.Axis()).Distance(place), arm.Dot(gp_Vec(_Frame.Direction()))};
  }
  gp_XY PlanOf(const gp_Vec& arm) const {  // seen along the axis
    return {arm.Dot(gp_Vec(_Frame.XDirection())), arm.Dot(gp_Vec(_Frame.YDirection()))};
  }
  // Goes back from PlanOf with a height. For a place in the half-plane of SectionOf, pass
  // {distance, 0} as the plan.
  gp_Pnt PlaceAt(const gp_XY& plan, double height) const {
    return _Frame.Location().XYZ() + _Frame.XDirection().XYZ() * plan.X() + _Frame.YDirection().XYZ() * plan.Y() +
           _Frame.Direction().XYZ() * height;
  }
  // Other kinds of faces do not count as turned even when centred on the axis, and IsSide may then
  // take them for sides.
  bool Turns(int face) const {
    const SurfaceForm& form = _Forms[face];
    return (form.kind == SurfaceKind::Cylinder || form.kind == SurfaceKind::Cone) &&
           AreOneAxis(_Frame.Axis(), form.frame.Axis());
  }
  // Takes -1 for a link without a second face. Turns and IsAlong index _Forms directly and need a
  // real face.
  bool IsSide(int face) const { return face >= 0 && !Turns(face) && !IsAcross(_Forms[face], _Frame.Direction()); }
  bool IsAlong(int face) const {  // a flat side
    return _Forms[face].kind == SurfaceKind::Plane &&
           _Forms[face].frame.Direction().IsNormal(_Frame.Direction(), SmoothAngle);
  }

  // Of all faces, seen from the side and along the axis. False where no sides cut off what was turned.
  bool FindLines() {
    double widest = 0, nearest = 1e100;  // what turns, and a side
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      const SurfaceForm& form = _Forms[face];
      const gp_XY at = SectionOf(form.frame.Location());
      if (Turns(face)) {
        // Along the line of a cone the radius grows with the height by the tangent of the half
        // angle, and the other way round if its axis is reversed. For radius 10 at height 0 and 45
        // degrees, the normal is (0.707, -0.707) and the distance 7.07; radius 15 at height 5
        // gives 0.707 * (15 - 5), the same.
        const double lean = form.kind == SurfaceKind::Cone ? form.halfAngle : 0;
        const bool isAlong = form.frame.Direction().Dot(_Frame.Direction()) > 0;
        const gp_XY normal(std::cos(lean), isAlong ? -std::sin(lean) : std::sin(lean));
        AddLine(_Sections, {normal, normal * gp_XY(form.radius, at.Y())});
      } else if (IsAcross(form, _Frame.Direction())) {
        AddLine(_Sections, {gp_XY(0, 1), at.Y()});
      } else if (IsAlong(face)) {
        const gp_XY normal = PlanOf(gp_Vec(form.frame.Direction()));
        AddLine(_Sides, {normal, normal * PlanOf(gp_Vec(_Frame.Location(), form.frame.Location()))});
      }
    }
    if (_Sides.size() > MostSides || _Sections.size() > MostLines) return false;
    for (const FaceGraph::Link& link : _Graph.Links())
      for (const double fraction : {0., 0.5, 1.}) {
        const gp_Pnt place = PointAt(link.edge, fraction);
        const gp_XY section = SectionOf(place), plan = PlanOf(gp_Vec(_Frame.Location(), place));
        _Low = std::min(_Low, section.Y()), _High = std::max(_High, section.Y());
        _Far = std::max(_Far, section.X());
        // The middle of an edge is no corner, and a place on the axis has no angle.
        if (fraction != 0.5 && section.X() > LengthTolerance)
          _Corners.push_back(section.X()), _Turns.push_back(std::atan2(plan.Y(), plan.X()));
        if (IsSide(link.first) || IsSide(link.second))
          _SideReach = std::max(_SideReach, section.X()), nearest = std::min(nearest, section.X());
        if (Turns(link.first) || (link.second >= 0 && Turns(link.second))) widest = std::max(widest, section.X());
      }
    // Whether a turned face looks away from the axis, like a shaft and unlike a bore: its outward
    // normal and the arm to it then point the same way.
    const auto isRing = [&](int face) {
      const gp_Pnt2d inner = InnerParameter(_Graph.Face(face));
      const gp_Pnt place = PointAt(_Graph.Face(face), inner);
      return Turns(face) &&
             PlanOf(gp_Vec(_Frame.Location(), place)) * PlanOf(gp_Vec(OutwardNormal(_Graph.Face(face), inner))) > 0;
    };
    bool standsOut = false;  // something round, as in a groove
    for (int face = 0; face < _Graph.NbFaces() && !standsOut; ++face) standsOut = isRing(face);
    if (_Sides.empty() && nearest > 1e99) return false;
    // Plain bores in a block are not worth taking apart: with bores out to 4 and sides no nearer
    // than 10, no side cuts off anything round. A ring that looks outwards still makes the axis
    // count.
    if (nearest > widest - LengthTolerance && !standsOut) return false;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (Turns(face) && std::ranges::any_of(_Graph.NeighboursOf(face), [&](int beside) { return IsSide(beside); }))
        _CutOff.push_back(SectionOf(InnerPoint(_Graph.Face(face))));
    // Divides the cells at the reach of the sides, so that the middle of a cell tells BesideSides
    // on which side of it the whole cell lies.
    AddLine(_Sections, {gp_XY(1, 0), _SideReach});
    // Rings in a hole with sides end between these and those around.
    std::vector<std::pair<double, double>> sides;
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (!IsSide(face)) continue;
      std::pair<double, double> reach(1e100, 0);
      for (const int link : _Graph.LinksOf(face))
        for (const double fraction : {0., 0.5, 1.}) {
          const TopoDS_Edge& edge = _Graph.Edge(link);
          const double radius = SectionOf(PointAt(edge, fraction)).X();
          reach = {std::min(reach.first, radius), std::max(reach.second, radius)};
        }
      sides.push_back(reach);
    }
    // Sorted by their nearest radius, the reaches show their gaps in one pass. Sides from 3 to 5
    // and from 9 to 12 leave a gap, which a line at 7 divides.
    std::ranges::sort(sides);
    double end = sides.empty() ? 0 : sides[0].second;
    for (const auto& [nearest, farthest] : sides) {
      if (nearest > end + LengthTolerance) AddLine(_Sections, {gp_XY(1, 0), (end + nearest) / 2});
      end = std::max(end, farthest);
    }
    if (_Far > _SideReach + LengthTolerance) AddLine(_Sections, {gp_XY(1, 0), (_SideReach + _Far) / 2});
    return true;
  }

  // Lines along the axis, between all radii and angles at which anything changes.
  bool LookAlong() {
    const double wide = 2 * _Far;
    _Cells = CellsBetween(_Sections, {{0, _Low}, {wide, _Low}, {wide, _High}, {0, _High}});
    // The square reaches 1.3 times as far as the solid, so the circle of radius _Far fits in with
    // room to spare.
    const double half = 1.3 * _Far;
    _Plan = CellsBetween(_Sides, {{-half, -half}, {half, -half}, {half, half}, {-half, half}});
    std::vector<double> radii = _Corners, turns;
    // After sorting, each value is compared with the last one kept: of 1, 1.4 and 1.8 with least
    // 0.5, 1 and 1.8 stay.
    const auto keepApart = [](std::vector<double>& all, double least) {
      std::ranges::sort(all);
      all.erase(std::unique(all.begin(), all.end(), [&](double a, double b) { return b - a < least; }), all.end());
    };
    for (const Polygon& cell : _Cells)
      for (const gp_XY& corner : cell) radii.push_back(corner.X());
    for (const FlatLine& side : _Sides) radii.push_back(std::abs(side.distance));
    keepApart(radii, LengthTolerance), keepApart(_Turns, 1e-5);
    for (std::size_t i = 0; i < _Turns.size(); ++i) {
      // Two angles for each stretch between corners: just past the first corner, and halfway to
      // the next. The last stretch wraps round by a full turn. For the corners of a square these
      // are 1e-6 past a corner and the middle of a side.
      const double next = i + 1 < _Turns.size() ? _Turns[i + 1] : _Turns[0] + 2 * ZavMathPI;
      turns.push_back(_Turns[i] + 1e-6), turns.push_back((_Turns[i] + next) / 2);
    }
    // Needed before the first look, which counts into both.
    _Held.resize(_Cells.size()), _All.resize(_Cells.size());
    if (_Cells.empty() || _Plan.empty() || radii.size() * turns.size() > MostLooks) return false;
    // Sends a line along the axis and lets it count for the section cells it passes, at half the
    // height each has at that radius. The range goes 1 beyond _Low and _High, so that end faces
    // lie inside it.
    const auto look = [&](const gp_XY& plan) {
      _Lines.push_back({plan, _Rays->Cross(gp_Lin(PlaceAt(plan, 0), _Frame.Direction()), _Low - 1, _High + 1)});
      for (std::size_t cell = 0; cell < _Cells.size(); ++cell)
        if (const auto [low, high] = HeightsAt(_Cells[cell], plan.Modulus()); high - low > LengthTolerance)
          ++_All[cell], _Held[cell] += _Lines.back().Holds((low + high) / 2);
    };
    for (std::size_t i = 0; i + 1 < radii.size() && radii[i] < _Far - LengthTolerance; ++i)
      for (const double turn : turns) {
        // Returning false here makes Find stop, so counts from only some of the looks are not
        // used.
        if (EditEffort::IsSpent()) return false;
        look(gp_XY(std::cos(turn), std::sin(turn)) * (radii[i] + radii[i + 1]) / 2);
      }
    // Looks at set radii and angles can miss a small cell of the plan, so its middle gets a line
    // too.
    for (const Polygon& cell : _Plan)
      if (const gp_XY middle = MiddleOf(cell); middle.Modulus() < _Far) look(middle);
    // Elsewhere, below shafts and bores, the outline may run as it likes: through the middle, to keep ribs together.
    _Made.resize(_Plan.size());
    double nearest = 1e100;
    // Only partly filled section cells count, as the sides make no difference in the others. A
    // line that finds material over 10 and a gap over 4 adds 10 - 4 = 6 to its cell of the plan.
    for (const Line& line : _Lines) {
      const auto own = std::ranges::find_if(_Plan, [&](const Polygon& cell) { return Encloses(cell, line.plan); });
      for (std::size_t cell = 0; cell < _Cells.size() && own != _Plan.end(); ++cell)
        if (const auto [low, high] = HeightsAt(_Cells[cell], line.plan.Modulus());
            IsPart(cell) && high - low > LengthTolerance) {
          _Made[static_cast<std::size_t>(own - _Plan.begin())] +=
              line.Holds((low + high) / 2) ? high - low : low - high;
          nearest = std::min(nearest, line.plan.Modulus());
        }
    }
    for (std::size_t cell = 0; cell < _Plan.size(); ++cell)
      _IsMiddle.push_back(_Made[cell] == 0 && MiddleOf(_Plan[cell]).Modulus() < nearest);
    return true;
  }
  // The crossing of the cell with one radius. A side from (0, 2) to (10, 7) meets radius 4 at
  // height 2 + 5 * 4 / 10 = 4. Upright sides are skipped, which also avoids dividing by zero.
  // Where the radius misses the cell, low stays above high, and the callers' test for a positive
  // height fails.
  static std::pair<double, double> HeightsAt(const Polygon& cell, double radius) {
    double low = 1e100, high = -1e100;
    for (std::size_t i = 0; i < cell.size(); ++i) {
      const gp_XY &from = cell[i], &to = cell[(i + 1) % cell.size()];
      if ((from.X() - radius) * (to.X() - radius) >= 0) continue;
      const double height = from.Y() + (to.Y() - from.Y()) * (radius - from.X()) / (to.X() - from.X());
      low = std::min(low, height), high = std::max(high, height);
    }
    return {low, high};
  }

  // How the solid has the circles of a cell.
  bool IsFull(std::size_t cell) const { return _All[cell] > 0 && _Held[cell] == _All[cell]; }
  // A cell that no line passed counts as empty, with both counts 0; IsFull asks for _All > 0 so
  // that it is not full as well.
  bool IsEmpty(std::size_t cell) const { return _Held[cell] == 0; }
  bool IsPart(std::size_t cell) const { return !IsFull(cell) && !IsEmpty(cell); }
  // Of such cells, those as far from the axis as sides are, and what lies outwards of them: all, or only the next ones,
  // so that rings in holes end within the wall around.
  std::vector<bool> BesideSides(bool (AxisForms::*isSuch)(std::size_t) const, bool goesOn) const {
    std::vector<bool> areIn;
    for (std::size_t cell = 0; cell < _Cells.size(); ++cell)
      areIn.push_back((this->*isSuch)(cell) &&
                      (MiddleOf(_Cells[cell]).X() < _SideReach ||
                       std::ranges::any_of(_CutOff, [&](const gp_XY& place) { return LiesOn(_Cells[cell], place); })));
    // Without goesOn there is one pass; with it, passes go on until one adds nothing. Comparing
    // with the cells from before the pass lets it move outwards by one cell at a time.
    for (bool grows = true; grows; grows = grows && goesOn) {
      grows = false;
      const std::vector<bool> before = areIn;
      for (std::size_t cell = 0; cell < _Cells.size(); ++cell) {
        if (before[cell] || !(this->*isSuch)(cell)) continue;
        for (std::size_t other = 0; other < _Cells.size() && !areIn[cell]; ++other)
          if (before[other] && LiesOutwards(_Cells[cell], _Cells[other])) areIn[cell] = grows = true;
      }
    }
    return areIn;
  }
  // The two must share some height at the innermost radius of the cell. If the other has no corner
  // there, its heights stay at 1e100 and -1e100, and the overlap comes out negative.
  static bool LiesOutwards(const Polygon& cell, const Polygon& other) {
    const double radius = std::ranges::min(cell, {}, &gp_XY::X).X();
    const auto heights = [&](const Polygon& own) {
      double low = 1e100, high = -1e100;
      for (const gp_XY& corner : own)
        if (std::abs(corner.X() - radius) <= LengthTolerance)
          low = std::min(low, corner.Y()), high = std::max(high, corner.Y());
      return std::pair(low, high);
    };
    const auto [low, high] = heights(cell);
    const auto [from, to] = heights(other);
    return MiddleOf(other).X() < radius && std::min(high, to) - std::max(low, from) > LengthTolerance;
  }

  void AddTurned(const std::vector<bool>& areIn, bool adds, AroundAxis& found) const {
    for (const Polygon& border : Borders(_Cells, areIn).found) {
      // Clockwise borders surround what is missing and give no ring of their own.
      if (AreaOf(border) <= 0) continue;
      Revolution turn;
      turn.axis = _Frame.Axis(), turn.start = _Frame.XDirection();
      turn.angle = 2 * ZavMathPI;
      turn.adds = adds;
      for (int face = 0; face < _Graph.NbFaces(); ++face)
        if (const bool turns = Turns(face); turns || IsAcross(_Forms[face], _Frame.Direction()))
          if (LiesOn(border, SectionOf(InnerPoint(_Graph.Face(face)))))
            (turns ? turn.faces : turn.caps).push_back(_Graph.Face(face));
      // Such a border follows only dividing lines, sides or flat ends, so nothing shows that it
      // was turned.
      if (turn.faces.empty()) continue;
      BRepBuilderAPI_MakePolygon profile;
      // Drawn in the half-plane through XDirection, the same that turn.start names.
      for (const gp_XY& corner : border) profile.Add(PlaceAt({corner.X(), 0}, corner.Y()));
      profile.Close();
      if (!profile.IsDone()) continue;
      turn.profile = profile.Wire();
      if (!SoundFaceIn(turn.profile).IsNull()) found.turned.push_back(std::move(turn));
    }
  }
  // Needs a place strictly between the ends of a side: one at a corner would not tell which of the
  // two sides it belongs to.
  static bool LiesOn(const Polygon& border, const gp_XY& place) {
    for (std::size_t i = 0; i < border.size(); ++i) {
      const gp_XY way = border[(i + 1) % border.size()] - border[i], to = place - border[i];
      const double along = (way * to) / way.Modulus();
      if (std::abs((way ^ to) / way.Modulus()) <= LengthTolerance && along > 0 && along < way.Modulus()) return true;
    }
    return false;
  }

  // Around what the sides have, and around what they leave out.
  void AddOutlines(AroundAxis& found) const {
    // The sign of _Made sorts the cells of the plan into material and gaps. Those at 0 go to
    // neither, except that middle cells join the material.
    for (const bool adds : {true, false}) {
      std::vector<bool> areIn;
      for (std::size_t cell = 0; cell < _Plan.size(); ++cell)
        areIn.push_back(adds ? _Made[cell] > 0 || _IsMiddle[cell] : _Made[cell] < 0);
      for (const Polygon& border : Borders(_Plan, areIn).found) {
        if (AreaOf(border) <= 0) continue;
        std::vector<TopoDS_Face> walls;
        for (int face = 0; face < _Graph.NbFaces(); ++face)
          if (IsAlong(face) && LiesOn(border, PlanOf(gp_Vec(_Frame.Location(), InnerPoint(_Graph.Face(face))))))
            walls.push_back(_Graph.Face(face));
        if (walls.size() < 2) continue;
        // The walls themselves give the first height range. If rays within the border show that
        // the material or gap goes on, a second outline with the longer range is added beside the
        // first.
        const auto [low, high] = ExtentOf(walls, _Frame.Location(), _Frame.Direction());
        AddOutline(border, low, high, adds, found);
        // Where rings hide the ends of the sides, it may go on below them.
        const auto [from, to] = ReachWithin(border, low, high, adds);
        if (low - from > LengthTolerance || to - high > LengthTolerance) AddOutline(border, from, to, adds, found);
      }
    }
  }
  void AddOutline(const Polygon& border, double low, double high, bool adds, AroundAxis& found) const {
    BRepBuilderAPI_MakePolygon outline;
    for (const gp_XY& corner : border) outline.Add(PlaceAt(corner, low));
    outline.Close();
    const TopoDS_Face profile = outline.IsDone() ? SoundFaceIn(outline.Wire()) : TopoDS_Face();
    if (!profile.IsNull())
      found.outlines.push_back(ExtrusionOf(Prism{profile, _Frame.Direction(), high - low}, adds, _Graph));
  }
  // How far material, or a gap, goes on from between two heights.
  std::pair<double, double> ReachWithin(const Polygon& border, double low, double high, bool adds) const {
    // Each line is walked from _Low upwards, changing between gap and material at each crossing.
    // For material between 3 and 6 and crossings at 0 and 10, the stretch from 0 to 10 overlaps
    // it, so the range becomes 0 to 10. Overlap is tested against the heights passed in, so one
    // stretch does not lead on to the next.
    double from = low, to = high;
    for (const Line& line : _Lines) {
      if (!Encloses(border, line.plan)) continue;
      double start = _Low;
      bool holds = false;
      for (std::size_t i = 0; i <= line.crossings.size(); ++i, holds = !holds) {
        const double end = i < line.crossings.size() ? line.crossings[i] : _High;
        if (holds == adds && std::min(end, high) - std::max(start, low) > LengthTolerance)
          from = std::min(from, start), to = std::max(to, end);
        start = end;
      }
    }
    return {std::max(from, _Low), std::min(to, _High)};
  }

  struct Line {  // along the axis
    gp_XY plan;
    std::vector<double> crossings;  // heights
    // An odd number of crossings below means material. With crossings at 0, 4, 6 and 10, height 5
    // has two below it, a gap, and height 7 has three. The crossings must be in ascending order.
    bool Holds(double height) const { return (std::ranges::lower_bound(crossings, height) - crossings.begin()) % 2; }
  };

  const FaceGraph& _Graph;
  const std::vector<SurfaceForm>& _Forms;
  const gp_Ax3 _Frame;
  const std::shared_ptr<Rays> _Rays;
  std::vector<FlatLine> _Sections, _Sides;  // of faces in a half-plane of the axis, and of sides seen along it
  std::vector<double> _Corners, _Turns;     // how far all corners are from the axis, and their angles
  std::vector<gp_XY> _CutOff;               // places in turned faces that sides cut off
  // _Low and _High start the wrong way round, so that the first place sets both.
  double _Low = 1e100, _High = -1e100, _Far = 0, _SideReach = 0;
  std::vector<Polygon> _Cells, _Plan;  // between them
  std::vector<Line> _Lines;
  std::vector<int> _Held, _All;  // lines that found material in a cell, and all
  std::vector<bool> _IsMiddle;   // cells of the plan of which sides have nothing
  std::vector<double> _Made;     // what sides have of each cell of the plan, less what they have not
};

}  // namespace

// The graph must be that of the solid, as rays go through the one and faces come from the other.
// With too many axes the result is empty; once the effort is spent, it holds what earlier axes
// gave.
AroundAxis FormsAroundAxes(const TopoDS_Shape& solid, const FaceGraph& graph) {
  AroundAxis found;
  const std::vector<SurfaceForm> forms = FormsOf(graph);
  const std::vector<gp_Ax1> axes = RoundAxesOf(forms);
  if (axes.size() > MostAxes) return found;
  for (const gp_Ax1& axis : axes)
    if (!EditEffort::IsSpent()) AxisForms(solid, graph, forms, axis).Find(found);
  return found;
}

}  // namespace kernel
