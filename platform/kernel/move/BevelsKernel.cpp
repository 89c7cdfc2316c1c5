#include "BevelsKernel.h"

#include <BRep_Tool.hxx>
#include <Eigen/Dense>
#include <Geom_Plane.hxx>
#include <algorithm>
#include <gp_Quaternion.hxx>
#include <set>

#include "BevelSurfaceKernel.h"
#include "EditEffort.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "MappedFormsKernel.h"
#include "OrNoneKernel.h"
#include "SlidingBevelKernel.h"
#include "SurfaceFormKernel.h"
#include "TangencyKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr double SETTLED = 1e-10;
constexpr double FITS = LengthTolerance / 100;
constexpr int MOST_STEPS = 200;  // bevels that rest on each other creep to their place

class Bevels {
 public:
  Bevels(FaceChanges& changes, const std::vector<BevelToKeep>& bevels);
  std::set<int> ThoseToCome() const;  // as their sides change, or rest on others that come
  bool Settle();
  bool HaveRoundsBeside();

 private:
  // Where a bevel runs between its sides.
  struct Place {
    int link;  // one of its borders
    int sides[2];
    double fraction = 0.5;
    int across = -1;  // the border on the other side
    double fractionAcross = 0.5;
  };
  struct Strip {  // one face of a bevel
    int face, bevel;
    std::set<int> sides[2];
    const BevelToKeep& as;
    int leader = -1;           // the strip that it continues on the same plane
    bool hasFollowed = false;  // what is found once, then
    std::vector<Place> places = {};
  };

  bool IsFreeForm(int face) { return _Changes.OldSheetOf(face).Type() >= GeomAbs_BezierSurface; }
  bool IsRough(int face);
  bool IsFlat(int face) const { return FormOf(_Changes.graph.Face(face)).kind == SurfaceKind::Plane; }
  void Add(Strip strip);
  bool IsGiven(int face) const;
  bool GoesWithEnd(const BevelToKeep& bevel) const;
  SheetNear Before(int face, const Place& place);
  SheetNear After(int face, const Place& place);
  static bool IsResized(const Strip& strip) { return strip.as.growth[0] != 1 || strip.as.growth[1] != 1; }
  bool HasToChange(const Strip& strip) const;
  bool Stays(int face);
  std::vector<BevelBorder> BordersOf(const Strip& strip);
  std::vector<BevelBorder> WholeBordersOf(const Strip& strip);
  bool LookAcross(const std::vector<BevelBorder>& borders, int side, Place& place);
  void FindPlaces(Strip& strip);
  FaceChange AlongWithEnd(const Strip& strip);
  struct Sections {
    BevelSection before, now;
  };
  Sections SectionsAt(const Strip& strip, const Place& place, const gp_Pnt& near);
  gp_Pnt PointOf(const Place& place) { return _Changes.OldPoint(place.link, place.fraction); }
  Sections SectionsAt(const Strip& strip, const Place& place) { return SectionsAt(strip, place, PointOf(place)); }
  gp_Pnt Carried(const Strip& strip, const Place& place, const gp_Pnt& point);
  bool Slides(const Strip& strip);
  FaceChange WithItsSide(const Strip& strip);
  std::optional<gp_Vec> ShiftOf(int face);
  bool SlidesTo(const Strip& strip, const gp_Vec& shift);
  std::vector<int> ChainOf(const Strip& strip);
  std::optional<FaceChange> AlongItsWalls(const Strip& strip);
  FaceChange AsOnePiece(const Strip& strip, const gp_Vec& shift);
  FaceChange OfItsForm(const Strip& strip);
  FaceChange AsItWas(const Strip& strip);
  Handle(Geom_Surface) SurfaceBetweenSides(const Strip& strip);
  FaceChange Shaped(const Strip& strip);
  bool IsBesideChange(const Strip& strip) const;
  std::set<int> LeadersOf(const Strip& strip);
  std::optional<FaceChange> Slid(const Strip& strip, const std::set<int>& leaders = {});
  std::optional<FaceChange> SlidPlane(const Strip& strip);
  std::optional<FaceChange> WithNextPiece(const Strip& strip, const FaceChange& alone);
  FaceChange WithParametersKept(int face, const Handle(Geom_Surface) & next);
  using Form = FaceChange (Bevels::*)(const Strip&);
  double ExactnessOf(const Strip& strip) const;
  std::optional<FaceChange> Find(const Strip& strip, std::initializer_list<Form> forms, double within = FITS);
  bool Fits(const Strip& strip, const Sheet& next, double within = FITS);
  bool IsContinued(int link, int face, int next);
  void FindContinuations(int leader);
  bool TakeCrumbsAlong(const Strip& strip);
  bool Follow(int strip);
  bool AreHalves(const Strip& one, const Strip& other) const;
  FaceChange OnSurfaceOf(int other, int face);
  bool IsCorner(int face);
  std::set<int> CornersBesideChanges();
  std::optional<gp_Vec> ShiftOfAllAround(int face);
  std::vector<gp_Pnt> VerticesOf(int face);
  void PlaceCorner(int face);
  bool Set(int face, FaceChange change);

  FaceChanges& _Changes;
  std::vector<Strip> _Strips;
  std::map<int, int> _StripOf;                        // a face
  std::set<int> _Rough;                               // bevels whose free-form sides are too rough to tell their widths
  std::set<int> _Tips;                                // cones between two strips above a round as wide as they are
  std::vector<std::shared_ptr<const gp_Trsf>> _Ways;  // along walls, shared by the strips that go there together
};

Bevels::Bevels(FaceChanges& changes, const std::vector<BevelToKeep>& bevels) : _Changes(changes) {
  const FaceGraph& graph = changes.graph;
  for (size_t i = 0; i < bevels.size(); i++)
    for (const TopoDS_Face& face : bevels[i].faces) {
      const int index = graph.FindFace(face);
      if (index < 0 || IsGiven(index) || (_StripOf.contains(index) && GoesWithEnd(bevels[i]))) continue;
      // A cone up to its tip goes with the strips that it joins. One around the end of a nut has three borders, too,
      // where it just touches the sides.
      if (graph.LinksOf(index).size() < 4 && !bevels[i].isTurned && !IsFlat(index)) {
        _Tips.insert(index);
        continue;
      }
      Strip strip{index, int(i), {}, bevels[i]};
      for (int side : {0, 1})
        for (const TopoDS_Face& support : bevels[i].sides[side])
          if (const int found = graph.FindFace(support); found >= 0) strip.sides[side].insert(found);
      Add(std::move(strip));
    }
}

// The surfaces of some files miss each other where they should run on smoothly, and more so beyond their ends, where
// the sides of a bevel would meet.
bool Bevels::IsRough(int face) {
  constexpr double ROUGH = LengthTolerance / 10;
  return IsFreeForm(face) && std::ranges::any_of(_Changes.graph.LinksOf(face), [&](int link) {
           const int beside = _Changes.graph.Across(link, face);
           return beside >= 0 && !_Changes.IsSmooth(link) && BRep_Tool::Tolerance(_Changes.Link(link).edge) > ROUGH;
         });
}

void Bevels::Add(Strip strip) {
  if (IsRough(strip.face)) _Rough.insert(strip.bevel);
  _Changes.bevels.insert(strip.face);
  _StripOf[strip.face] = int(_Strips.size());
  _Strips.push_back(std::move(strip));
}

// The mouth of a hole may pass for a turned end as well. Where that moves, both go the same way, but for the last
// digits.
bool Bevels::GoesWithEnd(const BevelToKeep& bevel) const {
  return bevel.isTurned && std::ranges::any_of(bevel.sides[0], [&](const TopoDS_Face& end) {
           const int index = _Changes.graph.FindFace(end);
           return index >= 0 && IsGiven(index);
         });
}

// It goes where its own change leads.
bool Bevels::IsGiven(int face) const {
  return _Changes.Of(face) && !_Changes.bevels.contains(face);
}

// Free forms that start from somewhere else may find another foot.
SheetNear Bevels::Before(int face, const Place& place) {
  const Sheet& sheet = _Changes.OldSheetOf(face);
  if (_Changes.Bounds(place.link, face)) return {&sheet, _Changes.OldParameter(place.link, face, place.fraction)};
  if (place.across < 0 || !_Changes.Bounds(place.across, face)) return {&sheet, {}};
  return {&sheet, _Changes.OldParameter(place.across, face, place.fractionAcross)};
}

SheetNear Bevels::After(int face, const Place& place) {
  const Sheet& sheet = _Changes.SheetOf(face);
  if (_Changes.Bounds(place.link, face)) return {&sheet, _Changes.HintFor(place.link, face, place.fraction)};
  if (place.across < 0 || !_Changes.Bounds(place.across, face)) return {&sheet, {}};
  return {&sheet, _Changes.HintFor(place.across, face, place.fractionAcross)};
}

bool Bevels::HasToChange(const Strip& strip) const {
  const auto changes = [&](int face) { return _Changes.Of(face) != nullptr; };
  if (strip.leader >= 0) return changes(_Strips[strip.leader].face);
  if (IsResized(strip)) return true;
  return std::any_of(strip.sides[0].begin(), strip.sides[0].end(), changes) ||
         std::any_of(strip.sides[1].begin(), strip.sides[1].end(), changes);
}

std::set<int> Bevels::ThoseToCome() const {
  std::set<int> coming;
  const auto comes = [&](const Strip& strip) {
    return HasToChange(strip) || std::ranges::any_of(strip.sides, [&](const std::set<int>& side) {
             return std::ranges::any_of(side, [&](int face) { return coming.contains(face); });
           });
  };
  for (size_t before = SIZE_MAX; before != coming.size();) {
    before = coming.size();
    for (const Strip& strip : _Strips)
      if (comes(strip)) coming.insert(strip.face);
  }
  return coming;
}

// Where a bevel touches its sides. One may begin behind a round along the border.
std::vector<BevelBorder> Bevels::BordersOf(const Strip& strip) {
  std::vector<BevelBorder> borders;
  const auto sideOf = [&](int face) {
    return strip.sides[0].contains(face) ? 0 : strip.sides[1].contains(face) ? 1 : -1;
  };
  for (int link : _Changes.graph.LinksOf(strip.face)) {
    const int beside = _Changes.graph.Across(link, strip.face);
    if (beside < 0) continue;
    if (const int side = sideOf(beside); side >= 0) {
      borders.push_back({link, side, beside});
      continue;
    }
    if (IsFlat(beside) || _Tips.contains(beside) || _Changes.bevels.contains(beside) || !_Changes.IsSmooth(link))
      continue;
    for (int next : _Changes.graph.LinksOf(beside))
      if (const int behind = _Changes.graph.Across(next, beside); behind >= 0 && sideOf(behind) >= 0) {
        borders.push_back({link, sideOf(behind), behind});
        break;
      }
  }
  return borders;
}

// At a mitre a free-form strip may no longer reach one of its sides. What cuts it off there takes the place of that
// border: each section still keeps its distance from the side.
std::vector<BevelBorder> Bevels::WholeBordersOf(const Strip& strip) {
  std::vector<BevelBorder> borders = BordersOf(strip);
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
  // Around a mouth that leans, a cone is as wide as it should be only here and there.
  const std::vector<double> fractions = IsFlat(strip.face) ? std::vector{0.5} : std::vector{0.5, 0.1, 0.9};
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
  if (wall.Type() == GeomAbs_Cylinder)
    along = wall.Adaptor().Cylinder().Axis().Direction();
  else if (wall.Type() != GeomAbs_Cone)
    along = StraightAlong(wall, other.sheet->FootOf(from, other.hint).normal);
  else if (const gp_Vec up(from, wall.Adaptor().Cone().Apex()); up.Magnitude() > LengthTolerance)
    along = gp_Dir(up);
  gp_Pnt place = from;
  for (int turn = 0; along && turn < MOST_TURNS; turn++) {
    const Sheet::Foot foot = other.sheet->FootOf(place, other.hint);
    const double slope = foot.normal.Dot(*along);
    if (std::abs(slope) < STEEP) return from;
    place.Translate(gp_Vec(*along) * (-foot.distance / slope));
    if (std::abs(foot.distance) < SETTLED) break;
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

// Whether a rough chain slides a little on its way beside a wall that leans. Its borders say too little to tell.
bool Bevels::Slides(const Strip& strip) {
  const auto leans = [&](int side) {
    return !_Changes.Of(side) && std::ranges::any_of(strip.places.front().sides, [&](int other) {
      const FaceChange* change = _Changes.Of(other);
      return change && change->motion && !RunsAlong(_Changes.OldSheetOf(side), *change->motion);
    });
  };
  return _Rough.contains(strip.bevel) && std::ranges::any_of(strip.places.front().sides, leans);
}

// Between walls that run along the way of a side, a chain of bevels goes with that as one piece.
FaceChange Bevels::WithItsSide(const Strip& strip) {
  std::shared_ptr<const gp_Trsf> motion;
  for (const int side : strip.places.front().sides)
    if (const FaceChange* change = _Changes.Of(side)) {
      if (!change->motion || (motion && motion != change->motion)) return {};
      motion = change->motion;
    }
  if (!motion) return {};
  const Handle(Geom_Surface)& old = _Changes.OldSheetOf(strip.face).Surface();
  const auto carry = [motion](const gp_Pnt& point) { return point.Transformed(*motion); };
  return {{Handle(Geom_Surface)::DownCast(old->Transformed(*motion)), {}}, carry, true, motion};
}

// Where a face goes as it is. Nothing: in some other way.
std::optional<gp_Vec> Bevels::ShiftOf(int face) {
  if (!_Changes.Of(face)) return gp_Vec();
  std::optional<gp_Vec> shift;
  for (const int link : _Changes.graph.LinksOf(face))
    for (const double fraction : {0., 0.5}) {
      const gp_Pnt point = _Changes.OldPoint(link, fraction);
      const gp_Vec here(point, _Changes.Carry(face, point));
      if (shift && (here - *shift).Magnitude() > SETTLED) return {};
      shift = here;
    }
  return shift;
}

// Whether a bevel lies between its sides as before once it has gone this way as it is.
bool Bevels::SlidesTo(const Strip& strip, const gp_Vec& shift) {
  return std::ranges::all_of(strip.places, [&](const Place& place) {
    const gp_Pnt point = PointOf(place), next = point.Translated(shift);
    return std::ranges::all_of(place.sides, [&](int side) {
      const SheetNear was = Before(side, place), is = After(side, place);
      return std::abs(is.sheet->FootOf(next, is.hint).distance - was.sheet->FootOf(point, was.hint).distance) < FITS;
    });
  });
}

// The free-form pieces that one runs on into smoothly, itself first: where a rough chain slides, all do or none.
std::vector<int> Bevels::ChainOf(const Strip& strip) {
  std::vector<int> chain = {_StripOf.at(strip.face)};
  for (size_t i = 0; i < chain.size(); i++) {
    const int face = _Strips[chain[i]].face;
    for (const int link : _Changes.graph.LinksOf(face)) {
      const int next = _Changes.graph.Across(link, face);
      const auto found = _StripOf.find(next);
      if (found != _StripOf.end() && IsFreeForm(next) && _Changes.IsSmooth(link) &&
          std::ranges::find(chain, found->second) == chain.end())
        chain.push_back(found->second);
    }
  }
  return chain;
}

// Around walls that lean beside a flat side, a chain goes as it is, too, while these all run one way: it slides along
// them. A round wall tells that way, or else the next piece of the chain, as it may go anywhere along flat ones.
std::optional<FaceChange> Bevels::AlongItsWalls(const Strip& strip) {
  const std::vector<int> chain = Slides(strip) ? ChainOf(strip) : std::vector{_StripOf.at(strip.face)};
  const auto fits = [&](const gp_Vec& shift) {
    return std::ranges::all_of(
        chain, [&](int piece) { return !_Strips[piece].places.empty() && SlidesTo(_Strips[piece], shift); });
  };
  for (const int side : {0, 1}) {
    const int flat = strip.places.front().sides[1 - side];
    const std::optional<gp_Vec> push = IsFlat(flat) ? ShiftOf(flat) : std::nullopt;
    if (!push) continue;
    const gp_Vec normal = PlaneNear(_Changes.graph.Face(flat)).Axis().Direction();
    for (const int wall : strip.sides[side]) {
      const Sheet& sheet = _Changes.OldSheetOf(wall);
      const std::optional<gp_Dir> along = sheet.Type() == GeomAbs_Cylinder
                                              ? sheet.Adaptor().Cylinder().Axis().Direction()
                                              : StraightAlong(sheet, normal);
      const std::optional<gp_Vec> own = ShiftOf(wall);
      if (IsFlat(wall) || !along || !own || std::abs(normal.Dot(*along)) < SmoothAngle) continue;
      const gp_Vec shift = *own + gp_Vec(*along) * (normal.Dot(*push - *own) / normal.Dot(*along));
      if (fits(shift)) return AsOnePiece(strip, shift);
    }
  }
  for (const int link : _Changes.graph.LinksOf(strip.face)) {
    const int next = _Changes.graph.Across(link, strip.face);
    const FaceChange* change = _StripOf.contains(next) && _Changes.IsSmooth(link) ? _Changes.Of(next) : nullptr;
    if (!change || !change->motion || !change->motion->GetRotation().IsEqual(gp_Quaternion())) continue;
    const gp_Vec shift(change->motion->TranslationPart());
    if (fits(shift)) return AsOnePiece(strip, shift);
  }
  return {};
}

FaceChange Bevels::AsOnePiece(const Strip& strip, const gp_Vec& shift) {
  for (const int side : strip.places.front().sides)
    if (const FaceChange* change = _Changes.Of(side); change && change->motion) _Ways.push_back(change->motion);
  const auto isSame = [&](const auto& way) {
    return way->GetRotation().IsEqual(gp_Quaternion()) &&
           (gp_Vec(way->TranslationPart()) - shift).Magnitude() < SETTLED;
  };
  auto known = std::ranges::find_if(_Ways, isSame);
  if (known == _Ways.end()) {
    gp_Trsf way;
    way.SetTranslation(shift);
    known = _Ways.insert(_Ways.end(), std::make_shared<const gp_Trsf>(way));
  }
  const auto carry = [way = *known](const gp_Pnt& point) { return point.Transformed(*way); };
  const Handle(Geom_Surface)& old = _Changes.OldSheetOf(strip.face).Surface();
  return {{Handle(Geom_Surface)::DownCast(old->Transformed(**known)), {}}, carry, true, *known};
}

// A plane stays one, and a cone.
FaceChange Bevels::OfItsForm(const Strip& strip) {
  const Sheet old = _Changes.OldSheetOf(strip.face);
  const Place& place = strip.places.front();
  const auto [was, now] = SectionsAt(strip, place);
  FaceChange change;
  if (!IsFlat(strip.face)) {
    change.support.surface = ConeOfBevel(old, was, now, {After(place.sides[0], place), After(place.sides[1], place)});
    if (change.support.surface.IsNull()) return change;
    const Sheet next(change.support.surface);
    change.carry = [old, next](const gp_Pnt& point) {  // all around it goes elsewhere
      const gp_Pnt2d at = old.FootOf(point, {}).parameter;
      return next.Surface()->Value(at.X(), at.Y());
    };
    return change;
  }
  change.support.surface = PlaneOfBevel(old, was, now);
  change.sameParameters = old.Type() == GeomAbs_Plane;
  const Sheet next(change.support.surface);
  change.carry = [next, shift = gp_Vec(was.ridge, now.ridge)](const gp_Pnt& point) {
    return next.FootOf(point.Translated(shift), {}).point;
  };
  return change;
}

// Free forms between sides that all go the same way.
FaceChange Bevels::AsItWas(const Strip& strip) {
  const auto [was, now] = SectionsAt(strip, strip.places.front());
  const gp_Vec shift(was.ridge, now.ridge);
  const auto moved = Handle(Geom_Surface)::DownCast(_Changes.OldSheetOf(strip.face).Surface()->Translated(shift));
  return {{moved, {}}, [shift](const gp_Pnt& point) { return point.Translated(shift); }, true, {}, true};
}

// Between the rough sides of some files a bevel lay no better than its borders tell, and need not do so now.
double Bevels::ExactnessOf(const Strip& strip) const {
  double rough = 0;
  for (const Place& place : strip.places) rough = std::max(rough, BRep_Tool::Tolerance(_Changes.Link(place.link).edge));
  return std::clamp(rough / 2, FITS, LengthTolerance / 2);
}

// Each of its sections goes where the sides lead it.
Handle(Geom_Surface) Bevels::SurfaceBetweenSides(const Strip& strip) {
  constexpr int MOST_KNOTS = 40;  // more would be needed only where the sides do not hang together
  const Handle(Geom_Surface)& old = _Changes.OldSheetOf(strip.face).Surface();
  const auto shift = [&](double u, double v) {
    EditEffort::RefuseWhenSpent();
    const gp_Pnt point = old->Value(u, v);
    const auto off = [&](const Place& place) { return point.SquareDistance(PointOf(place)); };
    return gp_Vec(point, Carried(strip, *std::ranges::min_element(strip.places, {}, off), point));
  };
  const FaceRange range(_Changes.graph.Face(strip.face));
  return ShiftedSurface(old, shift, ExactnessOf(strip) / 10, {range.u1, range.u2, range.v1, range.v2}, MOST_KNOTS);
}

// Others of its chain, and further ways of the edit, ask for it again and again between the same sides.
FaceChange Bevels::Shaped(const Strip& strip) {
  constexpr size_t MOST = 60;
  WorkTask task("ShapedBevel");
  task << _Changes.graph.Face(strip.face) << strip.as.growth[0] << strip.as.growth[1] << strip.as.keepsAngle;
  for (const Place& place : strip.places)
    for (const int side : place.sides) {
      const Sheet& sheet = _Changes.SheetOf(side);
      if (sheet.Type() != GeomAbs_Plane) {
        task << sheet.Surface();
        continue;
      }
      const gp_Ax3 frame = sheet.Adaptor().Plane().Position();  // of a surface that each way makes anew
      for (const gp_XYZ& at : {frame.Location().XYZ(), frame.Direction().XYZ()}) task << at.X() << at.Y() << at.Z();
    }
  auto shaped = std::static_pointer_cast<Handle(Geom_Surface)>(task.Kept());
  if (!shaped) task.Keep(shaped = std::make_shared<Handle(Geom_Surface)>(SurfaceBetweenSides(strip)), MOST);
  return shaped->IsNull() ? FaceChange() : WithParametersKept(strip.face, *shaped);
}

FaceChange Bevels::WithParametersKept(int face, const Handle(Geom_Surface) & next) {
  const auto carry = [old = _Changes.OldSheetOf(face), next,
                      known = BorderPlaces(_Changes, face)](const gp_Pnt& point) {
    const gp_Pnt2d at = old.FootOf(point, known.Nearest(point)).parameter;
    return next->Value(at.X(), at.Y());
  };
  return {{next, {}}, carry, true, {}, true};
}

bool Bevels::IsBesideChange(const Strip& strip) const {
  return std::ranges::any_of(strip.places, [&](const Place& place) {
    return std::ranges::any_of(place.sides, [&](int side) { return _Changes.Of(side) != nullptr; });
  });
}

// A chain that was swept along a bend turns a little before it gets there. Where the bend goes, the turn goes with it:
// the strip before it follows the ones beyond, though its own sides stay.
std::set<int> Bevels::LeadersOf(const Strip& strip) {
  constexpr double Misses = LengthTolerance / 20;
  std::set<int> leaders;
  if (!IsFreeForm(strip.face) || IsBesideChange(strip)) return leaders;
  for (const int link : _Changes.graph.LinksOf(strip.face)) {
    const int next = _Changes.graph.Across(link, strip.face);
    const auto found = _StripOf.find(next);
    if (found == _StripOf.end() || !_Changes.Of(next) || !_Changes.IsSmooth(link)) continue;
    const auto misses = [&](double fraction) {
      const gp_Pnt2d near = _Changes.OldParameter(link, strip.face, fraction);
      const gp_Pnt now = _Changes.CarriedPoint(link, next, fraction);
      return std::abs(_Changes.OldSheetOf(strip.face).FootNear(now, near).distance) > Misses;
    };
    if (IsBesideChange(_Strips[found->second]) && std::ranges::any_of(std::array{0., 0.5, 1.}, misses))
      leaders.insert(next);
  }
  return leaders;
}

std::optional<FaceChange> Bevels::Slid(const Strip& strip, const std::set<int>& leaders) {
  constexpr int MOST_KNOTS = 100;  // rough bevels wave
  return OrNone([&]() -> std::optional<FaceChange> {
    SlidingBevel bevel(_Changes, strip.face, WholeBordersOf(strip), leaders);
    const Handle(Geom_Surface)& old = _Changes.OldSheetOf(strip.face).Surface();
    const FaceRange range(_Changes.graph.Face(strip.face));
    const auto shift = [&](double u, double v) { return bevel.ShiftAt({u, v}); };
    const auto staysAt = [&](double share) {
      return shift(std::lerp(range.u1, range.u2, share), std::lerp(range.v1, range.v2, share)).Magnitude() < FITS / 100;
    };
    // One far along the chain would only get another border where the file was rough.
    if (std::ranges::all_of(std::array{0., 0.25, 0.5, 0.75, 1.}, staysAt)) return WithParametersKept(strip.face, old);
    const Handle(Geom_Surface) slid =
        ShiftedSurface(old, shift, ExactnessOf(strip) / 4, {range.u1, range.u2, range.v1, range.v2}, MOST_KNOTS);
    return slid.IsNull() ? std::nullopt : std::optional(WithParametersKept(strip.face, slid));
  });
}

// In a chain of which other pieces slide, a plane beside a round wall does so, too: as wide as it was, it would lean a
// little more or less than the next piece.
std::optional<FaceChange> Bevels::SlidPlane(const Strip& strip) {
  const auto isRound = [&](int side) { return _Changes.OldSheetOf(side).Type() != GeomAbs_Plane; };
  if (!_Rough.contains(strip.bevel) || _Changes.OldSheetOf(strip.face).Type() != GeomAbs_Plane || IsResized(strip) ||
      std::ranges::none_of(strip.places.front().sides, isRound))
    return {};
  return OrNone([&]() -> std::optional<FaceChange> {
    SlidingBevel bevel(_Changes, strip.face, WholeBordersOf(strip));
    const gp_Vec normal(_Changes.OldSheetOf(strip.face).Adaptor().Plane().Axis().Direction());
    const auto shiftAt = [&](double fraction) {
      return bevel.ShiftAt(_Changes.OldParameter(strip.places.front().link, strip.face, fraction));
    };
    const gp_Vec shift = shiftAt(0.5);
    const auto isSame = [&](double fraction) { return std::abs(normal.Dot(shiftAt(fraction) - shift)) < FITS; };
    return isSame(0) && isSame(1) ? std::optional(AsOnePiece(strip, shift)) : std::nullopt;
  });
}

// Between a side and a wall along its way a piece could lie anywhere. Where the chain bends, it hangs together with the
// next piece, which the bend takes along.
std::optional<FaceChange> Bevels::WithNextPiece(const Strip& strip, const FaceChange& alone) {
  const Sheet& old = _Changes.OldSheetOf(strip.face);
  const auto misses = [&](const Sheet& sheet, int link, const gp_Pnt& point) {
    return std::abs(sheet.FootNear(point, _Changes.OldParameter(link, strip.face, 0.5)).distance) > FITS;
  };
  for (const int link : _Changes.graph.LinksOf(strip.face)) {
    const int next = _Changes.graph.Across(link, strip.face);
    if (!_StripOf.contains(next) || !_Changes.Of(next) || _Changes.Of(next)->motion || !_Changes.IsSmooth(link))
      continue;
    const gp_Pnt point = _Changes.OldPoint(link, 0.5), now = _Changes.CarriedPoint(link, next, 0.5);
    const gp_Vec shift(point, now);
    if (misses(old, link, point) || !misses(Sheet(alone.support.surface), link, now)) continue;
    if (SlidesTo(strip, shift)) return AsOnePiece(strip, shift);
  }
  return {};
}

// The simplest surface on which it is as wide as it was all along, of some forms.
std::optional<FaceChange> Bevels::Find(const Strip& strip, std::initializer_list<Form> forms, double within) {
  for (const Form form : forms) {
    FaceChange change = (this->*form)(strip);
    if (!change.support.surface.IsNull() && Fits(strip, Sheet(change.support.surface), within)) return change;
  }
  return {};
}

// It stays when the end leans.
FaceChange Bevels::AlongWithEnd(const Strip& strip) {
  gp_Vec shift;
  for (const int end : strip.sides[0]) {
    const Sheet &before = _Changes.OldSheetOf(end), &after = _Changes.SheetOf(end);
    if (before.Type() != GeomAbs_Plane || after.Type() != GeomAbs_Plane) continue;
    const gp_Pln was = before.Adaptor().Plane(), is = after.Adaptor().Plane();
    const gp_Vec along(was.Axis().Direction());
    if (along.IsParallel(is.Axis().Direction(), 1e-9)) shift = along * along.Dot(gp_Vec(was.Location(), is.Location()));
  }
  const auto moved = Handle(Geom_Surface)::DownCast(_Changes.OldSheetOf(strip.face).Surface()->Translated(shift));
  return {{moved, {}}, [shift](const gp_Pnt& point) { return point.Translated(shift); }, true, {}};
}

bool Bevels::Fits(const Strip& strip, const Sheet& next, double within) {
  return std::ranges::all_of(strip.places, [&](const Place& place) {
    const gp_Pnt2d near = _Changes.OldParameter(place.link, strip.face, place.fraction);
    return std::abs(next.FootOf(Carried(strip, place, PointOf(place)), near).distance) <
           within + 2 * BRep_Tool::Tolerance(_Changes.Link(place.link).edge);  // it lay no better
  });
}

// Whether that is something new.
bool Bevels::Set(int face, FaceChange change) {
  const Sheet &last = _Changes.SheetOf(face), next(change.support.surface);
  bool isNew = false;
  for (int link : _Changes.graph.LinksOf(face))
    for (double fraction : {0., 0.5, 1.}) {
      const gp_Pnt point = change.carry(_Changes.OldPoint(link, fraction));
      const gp_Pnt2d near = _Changes.OldParameter(link, face, fraction);
      // Borders of files lie a little beside their faces, and are carried so.
      isNew |= std::abs(last.FootOf(point, near).distance - next.FootOf(point, near).distance) > SETTLED;
    }
  if (isNew || _Changes.Of(face)) _Changes.Set(face, std::move(change));
  return isNew;
}

// Whether that is something new.
bool Bevels::Stays(int face) {
  const bool isNew = _Changes.Of(face) != nullptr;
  if (isNew) _Changes.Drop(face);
  return isNew;
}

bool Bevels::AreHalves(const Strip& one, const Strip& other) const {
  constexpr double Same = 1e-6;
  return one.bevel == other.bevel &&
         OnSameSurface(_Changes.graph.Face(one.face), _Changes.graph.Face(other.face), Same);
}

// Both lie on one surface and stay so. In files, each face may have its own copy of it, which begins elsewhere or looks
// the other way.
FaceChange Bevels::OnSurfaceOf(int other, int face) {
  FaceChange same = *_Changes.Of(other);
  same.sameParameters &=
      BRep_Tool::Surface(_Changes.graph.Face(face)) == BRep_Tool::Surface(_Changes.graph.Face(other));
  const int link = _Changes.graph.LinksOf(face).front();
  const gp_Pnt point = _Changes.OldPoint(link, 0.5);
  const gp_Dir was = _Changes.OldSheetOf(face).FootOf(point, _Changes.OldParameter(link, face, 0.5)).normal;
  const gp_Dir is = Sheet(same.support.surface).FootOf(same.carry(point), {}).normal;
  if (was.Dot(is) < 0) same.support.surface = same.support.surface->UReversed();
  return same;
}

// Pieces of its plane that were cut off by what lies beside it.
void Bevels::FindContinuations(int leader) {
  const int face = _Strips[leader].face;
  for (int link : _Changes.graph.LinksOf(face)) {
    const int next = _Changes.graph.Across(link, face);
    if (next < 0 || IsGiven(next) || _StripOf.contains(next) || !IsContinued(link, face, next)) continue;
    Add({next, _Strips[leader].bevel, {}, _Strips[leader].as, leader});
  }
}

// Crumbs that bevels have cut off a flat face, as the bridge between two sinks, go along with the rest.
bool Bevels::TakeCrumbsAlong(const Strip& strip) {
  constexpr double Small = 0.05;  // more would be a face of its own, such as the other half beside a groove
  const auto isCrumbOf = [&](int piece, int whole) {
    const TopoDS_Face &one = _Changes.graph.Face(piece), &other = _Changes.graph.Face(whole);
    return OnSameSurface(one, other) && AreaOf(one) < Small * AreaOf(other);
  };
  std::map<int, FaceChange> taken;
  for (const auto& [whole, change] : _Changes.All())
    for (const std::set<int>& side : strip.sides)
      for (const int piece : side) {
        if (_Changes.Of(piece) || !change.motion || !IsFlat(whole) || !isCrumbOf(piece, whole)) continue;
        const Handle(Geom_Surface)& old = _Changes.OldSheetOf(piece).Surface();
        taken[piece] = change;
        taken[piece].support = {Handle(Geom_Surface)::DownCast(old->Transformed(*change.motion)), {}};
      }
  for (const auto& [piece, change] : taken) _Changes.Set(piece, change);
  return !taken.empty();
}

bool Bevels::Follow(int index) {
  if (!_Strips[index].hasFollowed) {
    _Strips[index].hasFollowed = true;
    if (_Strips[index].leader < 0 && !_Strips[index].as.isTurned) FindPlaces(_Strips[index]);
    FindContinuations(index);
  }
  const Strip& strip = _Strips[index];
  if (strip.leader >= 0) {
    const int leader = _Strips[strip.leader].face;
    return _Changes.Of(leader) && Set(strip.face, OnSurfaceOf(leader, strip.face));
  }
  // Halves of one surface stay on one.
  for (const Strip& other : _Strips) {
    if (&other == &strip) break;
    if (AreHalves(strip, other) && _Changes.Of(other.face) && Fits(strip, _Changes.SheetOf(other.face)))
      return Set(strip.face, OnSurfaceOf(other.face, strip.face));
  }
  if (strip.as.isTurned) return Set(strip.face, AlongWithEnd(strip));
  const std::set<int> leaders = LeadersOf(strip);
  if (leaders.empty() && !IsBesideChange(strip) && !IsResized(strip))
    return Stays(strip.face);  // others of its chain go
  const bool slides = Slides(strip);
  std::optional<FaceChange> change = IsFreeForm(strip.face) ? AlongItsWalls(strip) : std::nullopt;
  if (!change && !slides) change = Find(strip, {&Bevels::WithItsSide});
  if (change && !slides && IsFreeForm(strip.face))
    if (auto together = WithNextPiece(strip, *change)) change = together;
  if (!change) change = SlidPlane(strip);
  if (!change && !leaders.empty()) change = Slid(strip, leaders);
  const bool isRough = _Rough.contains(strip.bevel) && ExactnessOf(strip) > FITS;  // one end of a chain may be exact
  if (!change && IsFreeForm(strip.face) && isRough) change = Slid(strip);          // also flat pieces
  if (!change) change = Find(strip, {&Bevels::OfItsForm});
  if (!change && !IsFlat(strip.face)) change = Find(strip, {&Bevels::AsItWas});
  if (!change && TakeCrumbsAlong(strip)) return true;
  // Beside a free form that is nearly flat no plane fits any better.
  if (!change)
    change = IsFlat(strip.face) ? Find(strip, {&Bevels::OfItsForm}, LengthTolerance / 3)
                                : OrNone([&] { return Find(strip, {&Bevels::Shaped}, ExactnessOf(strip)); });
  if (!change && IsFreeForm(strip.face)) change = Slid(strip);
  if (!change && slides) change = Find(strip, {&Bevels::WithItsSide});
  if (!change) throw KernelFailure("A bevel would get another width.", {_Changes.graph.Face(strip.face)});
  return Set(strip.face, std::move(*change));
}

// What bevels leave between them where they meet: it touches nothing else, and none of them rests on it. Between bevels
// of different widths it is a free form, which may touch their sides as well. A cone up to its tip is one where all
// moves the same way; else it follows the strips as rounds do.
bool Bevels::IsCorner(int face) {
  std::set<int> strips, sides, others;
  for (int link : _Changes.graph.LinksOf(face)) {
    const int beside = _Changes.graph.Across(link, face);
    const auto found = _StripOf.find(beside);
    if (found == _StripOf.end()) {
      others.insert(beside);
      continue;
    }
    strips.insert(beside);
    for (const std::set<int>& side : _Strips[found->second].sides) sides.insert(side.begin(), side.end());
  }
  if (_Tips.contains(face)) return !others.contains(-1) && ShiftOfAllAround(face);
  const auto isConvex = [&](int link) { return KindOfEdge(_Changes.graph, link) == EdgeKind::Convex; };  // no post's
  if (IsFlat(face) && strips.size() == 2 && !others.empty())
    return std::ranges::none_of(others, [&](int other) { return other < 0 || sides.contains(other); }) &&
           std::ranges::all_of(_Changes.graph.LinksOf(face), isConvex) && ShiftOfAllAround(face);
  if (strips.size() < 3 || others.empty()) return strips.size() > 2;
  return std::includes(sides.begin(), sides.end(), others.begin(), others.end()) && !IsFlat(face) &&
         ShiftOfAllAround(face);
}

std::set<int> Bevels::CornersBesideChanges() {
  std::set<int> corners, sides;
  for (const Strip& strip : _Strips)
    for (const std::set<int>& side : strip.sides) sides.insert(side.begin(), side.end());
  for (const Strip& strip : _Strips) {
    if (!_Changes.Of(strip.face)) continue;
    for (int end : _Changes.graph.LinksOf(strip.face)) {
      const int beside = _Changes.graph.Across(end, strip.face);
      if (beside < 0 || sides.contains(beside) || corners.contains(beside)) continue;
      if (!_StripOf.contains(beside) && !IsGiven(beside) && IsCorner(beside)) corners.insert(beside);
    }
  }
  return corners;
}

// As a rule all that meets at a corner moves the same way.
std::optional<gp_Vec> Bevels::ShiftOfAllAround(int face) {
  constexpr int MOST_TURNS = 4;  // flat faces tell at once, round ones lead there from where they went themselves
  const std::vector<int>& links = _Changes.graph.LinksOf(face);
  const std::array<double, 3> places{0, 0.5, 1};
  Eigen::MatrixX3d normals(places.size() * links.size(), 3);
  Eigen::VectorXd gaps(normals.rows());
  const auto measure = [&](const gp_Vec& shift) {
    int row = 0;
    for (int link : links)
      for (double fraction : places) {
        const int beside = _Changes.graph.Across(link, face);
        const gp_Pnt point = _Changes.OldPoint(link, fraction);
        const double before =
            _Changes.OldSheetOf(beside).FootOf(point, _Changes.OldParameter(link, beside, fraction)).distance;
        const Sheet::Foot foot =
            _Changes.SheetOf(beside).FootOf(point.Translated(shift), _Changes.HintFor(link, beside, fraction));
        normals.row(row) << foot.normal.X(), foot.normal.Y(), foot.normal.Z();
        gaps(row++) = before - foot.distance;
      }
  };
  gp_Vec shift;
  for (int link : links)
    if (const int beside = _Changes.graph.Across(link, face); !IsFlat(beside))
      shift = gp_Vec(_Changes.OldPoint(link, 0.5), _Changes.CarriedPoint(link, beside, 0.5));
  measure(shift);
  for (int turn = 0; turn < MOST_TURNS && gaps.cwiseAbs().maxCoeff() > SETTLED; turn++) {
    const Eigen::Vector3d move = normals.completeOrthogonalDecomposition().solve(gaps);
    shift += gp_Vec(move.x(), move.y(), move.z());
    measure(shift);
  }
  if (gaps.cwiseAbs().maxCoeff() > FITS) return {};
  return shift;
}

// Where the other faces at each of its vertices meet now.
std::vector<gp_Pnt> Bevels::VerticesOf(int face) {
  std::vector<gp_Pnt> vertices;
  for (int link : _Changes.graph.LinksOf(face))
    for (const TopoDS_Vertex& vertex : _Changes.EndsOf(link)) {
      std::map<int, SheetNear> around;
      for (int other : _Changes.graph.LinksAt(vertex))
        for (int side : {_Changes.Link(other).first, _Changes.Link(other).second})
          if (side != face && side >= 0)
            around.insert({side, {&_Changes.SheetOf(side), _Changes.HintAt(side, vertex)}});
      std::vector<SheetNear> sheets;
      for (const auto& [side, near] : around) sheets.push_back(near);
      const auto point = MeetingPoint(BRep_Tool::Pnt(vertex), sheets, {});
      if (sheets.size() < 3 || !point) return {};
      const auto isSame = [&](const gp_Pnt& known) { return known.Distance(*point) < FITS; };
      if (std::none_of(vertices.begin(), vertices.end(), isSame)) vertices.push_back(*point);
    }
  return vertices;
}

void Bevels::PlaceCorner(int face) {
  const Sheet old = _Changes.OldSheetOf(face);
  if (const std::optional<gp_Vec> shift = ShiftOfAllAround(face)) {
    if (shift->Magnitude() < SETTLED) return _Changes.Drop(face);
    const auto moved = Handle(Geom_Surface)::DownCast(old.Surface()->Translated(*shift));
    const auto carry = [by = *shift](const gp_Pnt& point) { return point.Translated(by); };
    return _Changes.Set(face, {{moved, {}}, carry, true, {}});
  }

  const KernelFailure refusal("The corner between bevels cannot follow them.", {_Changes.graph.Face(face)});
  const std::vector<gp_Pnt> vertices = VerticesOf(face);
  if (old.Type() != GeomAbs_Plane || vertices.size() < 3) throw refusal;
  const gp_Vec across = gp_Vec(vertices[0], vertices[1]).Crossed(gp_Vec(vertices[0], vertices[2]));
  if (across.Magnitude() < 1e-9) throw refusal;
  const gp_Ax3 frame = old.Adaptor().Plane().Position();
  gp_Ax3 next = frame.Transformed(TurnOf(frame.Direction(), across.Dot(frame.Direction()) < 0 ? -across : across));
  next.SetLocation(vertices[0]);
  const Sheet plane(new Geom_Plane(next));
  for (const gp_Pnt& vertex : vertices)
    if (std::abs(plane.FootOf(vertex, {}).distance) > FITS) throw refusal;
  const auto carry = [plane](const gp_Pnt& point) { return plane.FootOf(point, {}).point; };
  _Changes.Set(face, {{plane.Surface(), {}}, carry, false, {}});
}

// Finds the places of all bevels for those that their sides have now. Whether any moved.
bool Bevels::Settle() {
  bool any = false;
  for (int step = 0; step < MOST_STEPS; step++) {
    EditEffort::RefuseWhenSpent();
    bool moved = false;
    for (size_t i = 0; i < _Strips.size(); i++)  // it may grow meanwhile
      if (HasToChange(_Strips[i])) {
        moved |= Follow(int(i));
      } else {
        moved |= Stays(_Strips[i].face);
      }
    any |= moved;
    if (moved) continue;
    for (int corner : CornersBesideChanges()) {
      _Changes.bevels.insert(corner);
      PlaceCorner(corner);
    }
    return any;
  }
  throw KernelFailure("The bevels beside the faces find no place.");
}

bool Bevels::HaveRoundsBeside() {
  return std::any_of(_Strips.begin(), _Strips.end(), [&](const Strip& strip) {
    const std::vector<int>& links = _Changes.graph.LinksOf(strip.face);
    return _Changes.Of(strip.face) && std::any_of(links.begin(), links.end(), [&](int link) {
             return _Changes.IsSmooth(link) && !_Changes.bevels.contains(_Changes.graph.Across(link, strip.face));
           });
  });
}

}  // namespace

void LetNeighboursFollow(FaceChanges& changes, const std::vector<BevelToKeep>& bevels) {
  constexpr int MOST_ROUNDS = 8;
  Bevels following(changes, bevels);
  std::set<int> before;
  for (const auto& [face, change] : changes.All()) before.insert(face);
  for (int round = 0; round < MOST_ROUNDS; round++) {
    changes.bevelsToCome = following.ThoseToCome();
    LetSmoothNeighboursFollow(changes);
    if (!following.Settle() || !following.HaveRoundsBeside()) return;
    // What is round may rest on bevels, and bevels on what is round.
    std::set<int> rounds;
    for (const auto& [face, change] : changes.All())
      if (!before.contains(face) && !changes.bevels.contains(face)) rounds.insert(face);
    for (int face : rounds) changes.Drop(face);
  }
  throw KernelFailure("The rounds and bevels beside the faces find no place.");
}

}  // namespace kernel
