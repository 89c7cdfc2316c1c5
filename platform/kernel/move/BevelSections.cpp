// Where bevels touch their sides, and where their sections lie before and after the change.

#include "Bevels.h"
#include "Cells.h"
#include "EditEffort.h"
#include "FreeBevelsKernel.h"
#include "ShapeBasics.h"

inline namespace kernel {

// Where a bevel touches its sides. One may begin behind a round along the border, or over a narrow ledge.
std::vector<BevelBorder> Bevels::BordersOf(const Strip& strip) {
  std::vector<BevelBorder> borders;
  const auto sideOf = [&](int face) {
    return strip.sides[0].contains(face) ? 0 : strip.sides[1].contains(face) ? 1 : -1;
  };
  for (const auto [link, beside] : _Changes.Around(strip.face)) {
    if (beside < 0) continue;
    if (const int side = sideOf(beside); side >= 0) {
      borders.push_back({link, side, beside});
      continue;
    }
    if (const auto over = FindSideOverLedge(_Changes.graph, strip.face, link); over && sideOf(over->side) >= 0) {
      borders.push_back({link, sideOf(over->side), over->side});
      _Ledges[over->ledge] = {over->side, strip.face};
      continue;
    }
    if (IsFlat(beside) || _Tips.contains(beside) || _Changes.bevels.contains(beside) || !_Changes.IsSmooth(link))
      continue;
    for (int behind : _Changes.graph.NeighboursOf(beside))
      if (sideOf(behind) >= 0) {
        borders.push_back({link, sideOf(behind), behind});
        break;
      }
  }
  // Where a chain comes around to its other end, that touches one of its sides there.
  const std::vector<BevelBorder> all = borders;
  std::erase_if(borders, [&](const BevelBorder& border) { return EndsAt(border, all); });
  return borders;
}

// Whether a border runs across a strip that has others on the same side.
bool Bevels::EndsAt(const BevelBorder& border, const std::vector<BevelBorder>& all) {
  constexpr double Along = 0.7;  // the cosine of the angle to the lost edge
  const auto isBeside = [&](const BevelBorder& other) {
    return other.side == border.side && other.face != border.face;
  };
  Place place{border.link, {}};
  place.sides[border.side] = border.face;
  if (std::ranges::none_of(all, isBeside) || !LookAcross(all, border.side, place)) return false;
  const gp_Pnt point = PointOf(place);
  gp_Vec normals[2];
  for (const int side : {0, 1}) {
    const SheetNear near = Before(place.sides[side], place);
    normals[side] = near.sheet->FootOf(point, near.hint).normal;
  }
  const gp_Vec ridge = normals[0].Crossed(normals[1]);
  const gp_Vec way(_Changes.OldPoint(border.link, 0.45), _Changes.OldPoint(border.link, 0.55));
  return std::abs(way.Dot(ridge)) < Along * way.Magnitude() * ridge.Magnitude();
}

// At a mitre a free-form strip may no longer reach one of its sides, or not all along. What cuts it off there takes the
// place of that border: each section still keeps its distance from the side.
std::vector<BevelBorder> Bevels::WholeBordersOf(const Strip& strip) {
  std::vector<BevelBorder> borders = BordersOf(strip);
  const auto touches = [&](int link, const BevelBorder& border) {
    return std::ranges::any_of(_Changes.EndsOf(link),
                               [&](const TopoDS_Vertex& end) { return HasCell(_Changes.EndsOf(border.link), end); });
  };
  for (const BevelBorder& border : std::vector(borders))
    for (const int link : _Changes.graph.LinksOf(strip.face)) {
      const auto goesOn = [&](const BevelBorder& other) {
        return other.link == link || (other.side != border.side && touches(link, other));
      };
      if (!_Changes.IsSmooth(link) && touches(link, border) && std::ranges::none_of(borders, goesOn))
        borders.push_back({link, border.side, border.face});
    }
  for (const int side : {0, 1}) {
    const auto isOnSide = [&](const BevelBorder& border) { return border.side == side; };
    if (strip.sides[side].size() != 1 || std::ranges::any_of(borders, isOnSide)) continue;
    for (const int link : _Changes.graph.LinksOf(strip.face))
      if (!_Changes.IsSmooth(link) &&
          std::ranges::none_of(borders, [&](const BevelBorder& border) { return border.link == link; }))
        borders.push_back({link, side, *strip.sides[side].begin()});
  }
  return borders;
}

// Where the border on the other side is nearest. False: there is none.
bool Bevels::LookAcross(const std::vector<BevelBorder>& borders, int side, Place& place) {
  const gp_Pnt point = PointOf(place);
  double nearest = RealLast();
  for (const BevelBorder& other : borders) {
    if (other.side == side) continue;
    for (double fraction : {0., 0.25, 0.5, 0.75, 1.})
      if (const double distance = point.Distance(_Changes.OldPoint(other.link, fraction)); distance < nearest) {
        nearest = distance;
        place.sides[1 - side] = other.face, place.across = other.link, place.fractionAcross = fraction;
      }
  }
  return nearest < RealLast();
}

void Bevels::FindPlaces(Strip& strip) {
  const std::vector<BevelBorder> borders = BordersOf(strip);
  // Around a mouth that leans, a cone is as wide as it should be only here and there; so is a plane beside a side that
  // has got another form.
  const auto hasBent = [&](int side) {
    const GeomAbs_SurfaceType now = _Changes.SheetOf(side).Type();
    return now != GeomAbs_Plane && now != _Changes.OldSheetOf(side).Type();
  };
  const bool staysFlat = IsFlat(strip.face) && std::ranges::none_of(strip.sides[0], hasBent) &&
                         std::ranges::none_of(strip.sides[1], hasBent);
  const std::vector<double> fractions = staysFlat ? std::vector{0.5} : std::vector{0.5, 0.1, 0.9};
  for (const double fraction : fractions)
    for (const BevelBorder& border : borders) {
      Place place{border.link, {}, fraction};
      place.sides[border.side] = border.face;
      if (LookAcross(borders, border.side, place)) strip.places.push_back(place);
    }
  if (!strip.places.empty()) return;
  const std::vector<int>& links = _Changes.graph.LinksOf(strip.face);
  for (size_t i = 0; i < _Strips.size(); i++) {
    const Strip& other = _Strips[i];
    if (&other == &strip || other.bevel != strip.bevel || other.leader >= 0) continue;
    const auto goesOn = [&](int link) { return IsContinued(link, strip.face, other.face); };
    if (std::ranges::any_of(links, goesOn) || AreHalves(strip, other)) strip.leader = int(i);
  }
  if (strip.leader >= 0) return;
  // Later bevels lie between it and what it rests on.
  if (strip.sides[0].empty() || strip.sides[1].empty())
    throw KernelFailure("A bevel has lost its sides.", {_Changes.graph.Face(strip.face)});
  Place place{links.front(), {*strip.sides[0].begin(), *strip.sides[1].begin()}};
  if (!borders.empty()) place.link = borders.front().link, place.sides[borders.front().side] = borders.front().face;
  strip.places.push_back(place);
}

bool Bevels::IsContinued(int link, int face, int next) {
  return next >= 0 && _Changes.graph.Across(link, face) == next && _Changes.IsSmooth(link) && IsFlat(face) &&
         IsFlat(next);
}

// Where the straight line on a round wall that leads through a point meets another surface: borders between walls run
// there, too.
static gp_Pnt SlidAlong(const Sheet& wall, const SheetNear& other, const gp_Pnt& from) {
  constexpr int MOST_TURNS = 5;  // one does for a flat face
  constexpr double STEEP = 0.1;
  std::optional<gp_Dir> along;
  if (wall.Type() != GeomAbs_Cone)
    along = StraightAlong(wall, other.sheet->FootOf(from, other.hint).normal);
  else if (const gp_Vec up(from, wall.Adaptor().Cone().Apex()); up.Magnitude() > LengthTolerance)
    along = gp_Dir(up);
  gp_Pnt place = from;
  for (int turn = 0; along && turn < MOST_TURNS; turn++) {
    const Sheet::Foot foot = other.sheet->FootOf(place, other.hint);
    const double slope = foot.normal.Dot(*along);
    if (std::abs(slope) < STEEP) return from;
    place.Translate(gp_Vec(*along) * (-foot.distance / slope));
    if (std::abs(foot.distance) < Bevels::SETTLED) break;
  }
  return place;
}

// Where a bevel lies at a place, before and after the change.
Bevels::Sections Bevels::SectionsAt(const Strip& strip, const Place& place, const gp_Pnt& near) {
  const KernelFailure refusal("A bevel cannot follow the faces beside it.", {_Changes.graph.Face(strip.face)});
  const SheetNear before[2] = {Before(place.sides[0], place), Before(place.sides[1], place)};
  const SheetNear after[2] = {After(place.sides[0], place), After(place.sides[1], place)};
  const auto was = SectionOf(Before(strip.face, place), before, near);
  if (!was) throw refusal;
  gp_Pnt ridge = was->ridge;  // what is round says where it went along the ridge
  for (int side : {0, 1}) {
    if (before[side].sheet->Type() == GeomAbs_Plane) continue;
    ridge = SlidAlong(*after[side].sheet, after[1 - side], _Changes.Carry(place.sides[side], was->ridge));
  }
  BevelSection wanted = *was;
  for (int side : {0, 1})
    wanted.ends[side] = was->ridge.Translated(gp_Vec(was->ridge, was->ends[side]) * strip.as.growth[side]);
  const auto now = SectionBetween(after, ridge, wanted, strip.as.keepsAngle);
  if (!now) throw refusal;
  return {*was, *now};
}

// Where a point of a bevel goes with its section there.
gp_Pnt Bevels::Carried(const Strip& strip, const Place& place, const gp_Pnt& point) {
  constexpr double Work = 1e-4;
  EditEffort::Spend(Work);
  const auto [was, now] = SectionsAt(strip, place, point);
  const gp_Vec across(was.ends[0], was.ends[1]), next(now.ends[0], now.ends[1]), from(was.ends[0], point);
  const double share = from.Dot(across) / across.SquareMagnitude();
  return now.ends[0].Translated(next * share + from - across * share);
}

// The same on a cone above a round wall. Below an edge that leans, a section whose end has come straight along the
// wall, as the borders between walls do, lies a little ahead.
gp_Pnt Bevels::CarriedAlongWall(const Strip& strip, const Place& place, const gp_Pnt& point) {
  constexpr int MOST_STEPS = 6;
  const auto isRound = [&](int side) { return _Changes.SheetOf(place.sides[side]).Type() == GeomAbs_Cylinder; };
  const int side = isRound(1);
  if (isRound(0) == isRound(1)) return Carried(strip, place, point);
  const gp_Vec along = _Changes.SheetOf(place.sides[side]).Adaptor().Cylinder().Axis().Direction();
  const BevelSection was = SectionsAt(strip, place, point).before;
  const gp_Pnt& foot = was.ends[side];
  const gp_Pnt wanted = _Changes.Carry(place.sides[side], foot);
  gp_Vec ahead;
  for (int step = 0; step < MOST_STEPS; step++) {
    gp_Vec off(wanted, SectionsAt(strip, place, foot.Translated(ahead)).now.ends[side]);
    off -= along * off.Dot(along);
    if (off.Magnitude() < SETTLED) break;
    ahead -= off;
  }
  const double share = point.Distance(was.ends[1 - side]) / foot.Distance(was.ends[1 - side]);
  const BevelSection now = SectionsAt(strip, place, foot.Translated(ahead * share)).now;
  return now.ends[1 - side].Translated(gp_Vec(now.ends[1 - side], now.ends[side]) * share);
}

}  // namespace kernel
