#include "BevelsKernel.h"

#include <BRep_Tool.hxx>
#include <Eigen/Dense>
#include <Geom_ConicalSurface.hxx>
#include <Geom_Plane.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Quaternion.hxx>
#include <set>

#include "TangencyKernel.h"

namespace {

constexpr double SETTLED = 1e-10;
constexpr double FITS = LengthTolerance / 100;
constexpr int MOST_STEPS = 200;  // bevels that rest on each other creep to their place

// Two sheets where they meet, cut across: the lost edge of a bevel.
struct Ridge {
  gp_Pnt at;
  gp_Dir along, normals[2];
  gp_Vec Away(int side, double sign) const { return gp_Vec(along).Crossed(normals[side]) * sign; }
};

std::optional<Ridge> RidgeNear(const gp_Pnt& from, const SheetNear (&sides)[2]) {
  const std::optional<gp_Pnt> at = MeetingPoint(from, {sides[0], sides[1]}, {});
  if (!at) return {};
  Ridge ridge{*at, {}, {}};
  for (int side : {0, 1}) ridge.normals[side] = sides[side].sheet->FootOf(*at, sides[side].hint).normal;
  const gp_Vec along = gp_Vec(ridge.normals[0]).Crossed(ridge.normals[1]);
  if (along.Magnitude() < 1e-3) return {};
  ridge.along = along;
  return ridge;
}

// The place on a side at a straight distance from the ridge.
gp_Pnt PlaceOn(const SheetNear& side, const gp_Pnt& ridge, gp_Vec away, double width) {
  for (int step = 0; step < 50; step++) {
    const gp_Pnt start = ridge.Translated(away.Normalized() * width);
    const gp_Pnt foot = side.sheet->FootOf(start, side.hint).point;
    if (foot.Distance(start) < SETTLED / 100 || foot.Distance(ridge) < width / 10) return start;
    away = gp_Vec(ridge, foot);
  }
  return ridge.Translated(away.Normalized() * width);
}

std::optional<gp_Lin> AxisOf(const Sheet& sheet) {
  const GeomAdaptor_Surface& surface = sheet.Adaptor();
  if (sheet.Type() == GeomAbs_Cylinder) return gp_Lin(surface.Cylinder().Axis());
  if (sheet.Type() == GeomAbs_Cone) return gp_Lin(surface.Cone().Axis());
  if (sheet.Type() == GeomAbs_Torus) return gp_Lin(surface.Torus().Axis());
  return {};
}

gp_Trsf TurnOf(const gp_Dir& from, const gp_Dir& to) {
  gp_Trsf turn;
  if (!from.IsEqual(to, 1e-12)) turn.SetRotation(gp_Quaternion(gp_Vec(from), gp_Vec(to)));
  return turn;
}

// The line across a bevel, from one side to the other.
struct Span {
  gp_Pnt ends[2];
};

Handle(Geom_Surface)
    FlatBevel(const Sheet& old, const Span& before, const Span& now, const gp_Dir& oldAlong, const gp_Dir& along) {
  const Sheet::Foot foot = old.FootOf(before.ends[0], {});
  const gp_Ax3 frame =  // other systems write planes as free forms
      old.Type() == GeomAbs_Plane ? old.Adaptor().Plane().Position() : gp_Ax3(foot.point, foot.normal);
  const gp_Vec wasNormal = gp_Vec(oldAlong).Crossed(gp_Vec(before.ends[0], before.ends[1]));
  const gp_Vec normal = gp_Vec(along).Crossed(gp_Vec(now.ends[0], now.ends[1]));
  const bool isTurned = wasNormal.Dot(frame.Direction()) < 0;  // a left-handed frame stays one
  gp_Ax3 next = frame.Transformed(TurnOf(frame.Direction(), isTurned ? -normal : normal));
  // Only across: along itself a plane goes nowhere.
  const gp_Vec out(next.Direction());
  next.Translate(out * gp_Vec(next.Location(), now.ends[0]).Dot(out));
  return new Geom_Plane(next);
}

Handle(Geom_Surface) RoundBevel(const Sheet& old, const Span& before, const Span& now, const gp_Lin& axis) {
  const gp_Cone cone = old.Adaptor().Cone();
  const gp_Dir was = cone.Axis().Direction();
  const gp_Dir direction = axis.Direction().Dot(was) < 0 ? axis.Direction().Reversed() : axis.Direction();
  const auto height = [&](const gp_Pnt& point) { return gp_Vec(axis.Location(), point).Dot(direction); };
  const double rise = height(now.ends[1]) - height(now.ends[0]),
               growth = axis.Distance(now.ends[1]) - axis.Distance(now.ends[0]);
  const double angle = std::atan(growth / rise);
  if (std::abs(rise) < 1e-9 || std::abs(angle) < 1e-6) throw KernelFailure("A round bevel would lose its slope.");
  // Points keep their parameters, as far as the radius allows.
  const double along = gp_Vec(cone.Location(), before.ends[0]).Dot(was) / std::cos(cone.SemiAngle());
  const double radius = std::max(0., axis.Distance(now.ends[0]) - along * std::sin(angle));
  const double start = height(now.ends[0]) - (axis.Distance(now.ends[0]) - radius) / std::tan(angle);
  gp_Ax3 frame = cone.Position().Transformed(TurnOf(was, direction));
  frame.SetLocation(axis.Location().Translated(gp_Vec(direction) * start));
  return new Geom_ConicalSurface(frame, angle, radius);
}

class Bevels {
 public:
  Bevels(FaceChanges& changes, const std::vector<BevelToKeep>& bevels);
  bool Settle();
  bool HaveRoundsBeside();

 private:
  // Where a bevel runs between its sides.
  struct Place {
    int link;  // one of its borders, taken in the middle
    int sides[2];
  };
  struct Strip {  // one face of a bevel
    int face, bevel;
    std::set<int> sides[2];
    bool keepsAngle;
    int leader = -1;           // the strip that it continues on the same plane
    bool hasFollowed = false;  // what is found once, then
    std::vector<Place> places = {};
  };

  bool IsFlat(int face) const { return FormOf(_Changes.graph.Face(face)).kind == SurfaceKind::Plane; }
  SheetNear Before(int face, int link);
  SheetNear After(int face, int link);
  bool RestsOnChange(const Strip& strip) const;
  struct Border {
    int link, side, face;  // side 0 or 1, and what lies there
  };
  std::vector<Border> BordersOf(const Strip& strip);
  void FindPlaces(Strip& strip);
  std::pair<Span, FaceChange> Find(const Strip& strip, const Place& place);
  bool Fits(const Strip& strip, const Sheet& next);
  bool IsContinued(int link, int face, int next);
  void FindContinuations(int leader);
  bool Follow(int strip);
  bool AreHalves(const Strip& one, const Strip& other) const;
  std::set<int> CornersBesideChanges() const;
  void PlaceCorner(int face);
  bool Set(int face, FaceChange change);

  FaceChanges& _Changes;
  std::vector<Strip> _Strips;
  std::set<int> _Corners;
};

Bevels::Bevels(FaceChanges& changes, const std::vector<BevelToKeep>& bevels) : _Changes(changes) {
  const FaceGraph& graph = changes.graph;
  for (size_t i = 0; i < bevels.size(); i++)
    for (const TopoDS_Face& face : bevels[i].faces) {
      const int index = graph.FindFace(face);
      if (index < 0 || (changes.Of(index) && !changes.bevels.contains(index))) continue;
      // A cone up to its tip, in an inner corner: it goes with the strips that it joins, as rounds do.
      if (graph.LinksOf(index).size() < 4) continue;
      changes.bevels.insert(index);
      Strip strip{index, int(i), {}, bevels[i].keepsAngle};
      for (int side : {0, 1})
        for (const TopoDS_Face& support : bevels[i].sides[side])
          if (const int found = graph.FindFace(support); found >= 0) strip.sides[side].insert(found);
      _Strips.push_back(std::move(strip));
    }
}

SheetNear Bevels::Before(int face, int link) {
  return {&_Changes.OldSheetOf(face),
          _Changes.Bounds(link, face) ? _Changes.OldParameter(link, face, 0.5) : gp_Pnt2d()};
}

SheetNear Bevels::After(int face, int link) {
  return {&_Changes.SheetOf(face), _Changes.Bounds(link, face) ? _Changes.HintFor(link, face, 0.5) : gp_Pnt2d()};
}

bool Bevels::RestsOnChange(const Strip& strip) const {
  const auto changes = [&](int face) { return _Changes.Of(face) != nullptr; };
  if (strip.leader >= 0) return changes(_Strips[strip.leader].face);
  return std::any_of(strip.sides[0].begin(), strip.sides[0].end(), changes) ||
         std::any_of(strip.sides[1].begin(), strip.sides[1].end(), changes);
}

// Where a bevel touches its sides. One may begin behind a round along the border.
std::vector<Bevels::Border> Bevels::BordersOf(const Strip& strip) {
  std::vector<Border> borders;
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
    if (IsFlat(beside) || _Changes.bevels.contains(beside) || !_Changes.IsSmooth(link)) continue;
    for (int next : _Changes.graph.LinksOf(beside))
      if (const int behind = _Changes.graph.Across(next, beside); behind >= 0 && sideOf(behind) >= 0) {
        borders.push_back({link, sideOf(behind), behind});
        break;
      }
  }
  return borders;
}

void Bevels::FindPlaces(Strip& strip) {
  const std::vector<Border> borders = BordersOf(strip);
  for (const Border& border : borders) {
    const gp_Pnt middle = _Changes.OldPoint(border.link, 0.5);
    const Border* across = nullptr;
    double nearest = 0;
    for (const Border& other : borders) {
      if (other.side == border.side) continue;
      for (double fraction : {0., 0.25, 0.5, 0.75, 1.})
        if (const double distance = middle.Distance(_Changes.OldPoint(other.link, fraction));
            !across || distance < nearest)
          across = &other, nearest = distance;
    }
    if (!across) continue;
    Place place{border.link, {}};
    place.sides[border.side] = border.face, place.sides[across->side] = across->face;
    strip.places.push_back(place);
  }
  if (!strip.places.empty()) return;
  for (int link : _Changes.graph.LinksOf(strip.face))
    for (size_t i = 0; i < _Strips.size(); i++)
      if (_Strips[i].bevel == strip.bevel && _Strips[i].leader < 0 && IsContinued(link, strip.face, _Strips[i].face))
        strip.leader = int(i);
  if (strip.leader >= 0) return;
  // Later bevels lie between it and what it rests on.
  if (strip.sides[0].empty() || strip.sides[1].empty())
    throw KernelFailure("A bevel has lost its sides.", {_Changes.graph.Face(strip.face)});
  const int link = borders.empty() ? _Changes.graph.LinksOf(strip.face).front() : borders.front().link;
  strip.places.push_back({link, {*strip.sides[0].begin(), *strip.sides[1].begin()}});
}

bool Bevels::IsContinued(int link, int face, int next) {
  return next >= 0 && _Changes.graph.Across(link, face) == next && _Changes.IsSmooth(link) && IsFlat(face) &&
         IsFlat(next);
}

// The line across the bevel at a place, and the surface that it spans.
std::pair<Span, FaceChange> Bevels::Find(const Strip& strip, const Place& place) {
  const KernelFailure refusal("A bevel cannot follow the faces beside it.", {_Changes.graph.Face(strip.face)});
  const Sheet old = _Changes.OldSheetOf(strip.face);
  const SheetNear before[2] = {Before(place.sides[0], place.link), Before(place.sides[1], place.link)};
  const SheetNear after[2] = {After(place.sides[0], place.link), After(place.sides[1], place.link)};
  const std::optional<Ridge> was = RidgeNear(_Changes.OldPoint(place.link, 0.5), before);
  if (!was) throw refusal;
  const Sheet cut(new Geom_Plane(was->at, was->along));
  Span span;
  double widths[2], signs[2];
  for (int side : {0, 1}) {
    const auto end = MeetingPoint(
        was->at, {before[side], {&old, _Changes.OldParameter(place.link, strip.face, 0.5)}, {&cut, {}}}, {});
    if (!end) throw refusal;
    span.ends[side] = *end;
    widths[side] = was->at.Distance(*end);
    if (widths[side] < 1e-6) throw refusal;
    signs[side] = gp_Vec(was->at, *end).Dot(was->Away(side, 1)) < 0 ? -1 : 1;
  }

  // What is round says where it went along the ridge.
  gp_Pnt from = was->at;
  for (int side : {0, 1})
    if (before[side].sheet->Type() != GeomAbs_Plane) from = _Changes.Carry(place.sides[side], was->at);
  const std::optional<Ridge> is = RidgeNear(from, after);
  if (!is) throw refusal;
  Span now;
  for (int side : {0, 1}) now.ends[side] = PlaceOn(after[side], is->at, is->Away(side, signs[side]), widths[side]);
  if (strip.keepsAngle) {
    // As it leaned from the first side, seen along the ridge.
    const gp_Vec across(span.ends[0], span.ends[1]);
    const double back = across.Dot(was->Away(0, signs[0])), up = across.Dot(was->normals[0]);
    now.ends[1] = now.ends[0].Translated(is->Away(0, signs[0]) * back + gp_Vec(is->normals[0]) * up);
  }

  FaceChange change;
  if (IsFlat(strip.face)) {
    change.sameParameters = old.Type() == GeomAbs_Plane;
    change.support.surface = FlatBevel(old, span, now, was->along, is->along);
  } else if (old.Type() == GeomAbs_Cone) {
    std::optional<gp_Lin> axis = AxisOf(*after[0].sheet);
    if (!axis) axis = AxisOf(*after[1].sheet);
    if (!axis) throw refusal;
    change.support.surface = RoundBevel(old, span, now, *axis);
  } else {
    throw refusal;
  }
  const Sheet next(change.support.surface);
  const gp_Vec shift(was->at, is->at);
  change.carry = [next, shift](const gp_Pnt& point) { return next.FootOf(point.Translated(shift), {}).point; };
  return {now, change};
}

bool Bevels::Fits(const Strip& strip, const Sheet& next) {
  return std::all_of(strip.places.begin(), strip.places.end(), [&](const Place& place) {
    const Span span = Find(strip, place).first;
    return std::all_of(std::begin(span.ends), std::end(span.ends), [&](const gp_Pnt& end) {
      return std::abs(next.FootOf(end, _Changes.OldParameter(place.link, strip.face, 0.5)).distance) < FITS;
    });
  });
}

// Whether that is something new.
bool Bevels::Set(int face, FaceChange change) {
  const Sheet& last = _Changes.SheetOf(face);
  bool isNew = false;
  for (int link : _Changes.graph.LinksOf(face))
    for (double fraction : {0., 0.5, 1.}) {
      const gp_Pnt point = change.carry(_Changes.OldPoint(link, fraction));
      isNew |= std::abs(last.FootOf(point, _Changes.OldParameter(link, face, fraction)).distance) > SETTLED;
    }
  if (isNew || _Changes.Of(face)) _Changes.Set(face, std::move(change));
  return isNew;
}

bool Bevels::AreHalves(const Strip& one, const Strip& other) const {
  return one.bevel == other.bevel &&
         BRep_Tool::Surface(_Changes.graph.Face(one.face)) == BRep_Tool::Surface(_Changes.graph.Face(other.face));
}

// Pieces of its plane that were cut off by what lies beside it.
void Bevels::FindContinuations(int leader) {
  const int face = _Strips[leader].face;
  for (int link : _Changes.graph.LinksOf(face)) {
    const int next = _Changes.graph.Across(link, face);
    if (next < 0 || _Changes.Of(next) || _Changes.bevels.contains(next) || !IsContinued(link, face, next)) continue;
    _Changes.bevels.insert(next);
    _Strips.push_back({next, _Strips[leader].bevel, {}, false, leader});
  }
}

bool Bevels::Follow(int index) {
  if (!_Strips[index].hasFollowed) {
    _Strips[index].hasFollowed = true;
    if (_Strips[index].leader < 0) FindPlaces(_Strips[index]);
    FindContinuations(index);
  }
  const Strip& strip = _Strips[index];
  if (strip.leader >= 0) {
    const FaceChange* change = _Changes.Of(_Strips[strip.leader].face);
    return change && Set(strip.face, FaceChange(*change));
  }
  // Halves of one surface stay on one.
  for (const Strip& other : _Strips) {
    if (&other == &strip) break;
    const FaceChange* change = AreHalves(strip, other) ? _Changes.Of(other.face) : nullptr;
    if (change && Fits(strip, _Changes.SheetOf(other.face))) return Set(strip.face, FaceChange(*change));
  }
  FaceChange change = Find(strip, strip.places.front()).second;
  if (!Fits(strip, Sheet(change.support.surface)))
    throw KernelFailure("A bevel would get another width.", {_Changes.graph.Face(strip.face)});
  return Set(strip.face, std::move(change));
}

// What bevels leave between them where they meet: it touches nothing else, and none of them rests on it.
std::set<int> Bevels::CornersBesideChanges() const {
  std::set<int> corners, sides;
  for (const Strip& strip : _Strips)
    for (const std::set<int>& side : strip.sides) sides.insert(side.begin(), side.end());
  for (const Strip& strip : _Strips) {
    if (!_Changes.Of(strip.face)) continue;
    for (int end : _Changes.graph.LinksOf(strip.face)) {
      const int corner = _Changes.graph.Across(end, strip.face);
      if (corner < 0 || sides.contains(corner) ||
          (_Changes.bevels.contains(corner) ? !_Corners.contains(corner) : _Changes.Of(corner) != nullptr))
        continue;
      std::set<int> around;
      for (int link : _Changes.graph.LinksOf(corner)) around.insert(_Changes.graph.Across(link, corner));
      const auto isBevel = [&](int face) { return _Changes.bevels.contains(face); };
      if (around.size() > 2 && std::all_of(around.begin(), around.end(), isBevel)) corners.insert(corner);
    }
  }
  return corners;
}

// As a rule all that meets there moves the same way; else the corners of the face lead its plane.
void Bevels::PlaceCorner(int face) {
  struct Demand {
    int bevel;
    gp_Pnt point;
    gp_Pnt2d hint;
  };
  std::vector<Demand> demands;
  for (int link : _Changes.graph.LinksOf(face)) {
    const int bevel = _Changes.graph.Across(link, face);
    for (double fraction : {0., 0.5, 1.})
      demands.push_back({bevel, _Changes.OldPoint(link, fraction), _Changes.HintFor(link, bevel, fraction)});
  }
  gp_Vec shift;
  double worst = 0;
  for (int step = 0; step < 2; step++) {
    Eigen::MatrixX3d normals(demands.size(), 3);
    Eigen::VectorXd gaps(demands.size());
    for (size_t i = 0; i < demands.size(); i++) {
      const Sheet::Foot foot =
          _Changes.SheetOf(demands[i].bevel).FootOf(demands[i].point.Translated(shift), demands[i].hint);
      normals.row(i) << foot.normal.X(), foot.normal.Y(), foot.normal.Z();
      gaps(i) = -foot.distance;
    }
    worst = gaps.cwiseAbs().maxCoeff();
    if (step > 0) break;
    const Eigen::Vector3d move = normals.completeOrthogonalDecomposition().solve(gaps);
    shift = gp_Vec(move.x(), move.y(), move.z());
  }
  if (shift.Magnitude() < SETTLED && worst < FITS) return _Changes.Drop(face);
  const Sheet old = _Changes.OldSheetOf(face);
  if (worst < FITS) {
    const auto moved = Handle(Geom_Surface)::DownCast(old.Surface()->Translated(shift));
    return _Changes.Set(face,
                        {{moved, {}}, [shift](const gp_Pnt& point) { return point.Translated(shift); }, true, {}});
  }

  const KernelFailure refusal("The corner between bevels cannot follow them.", {_Changes.graph.Face(face)});
  if (old.Type() != GeomAbs_Plane) throw refusal;
  std::vector<gp_Pnt> corners;
  for (int link : _Changes.graph.LinksOf(face))
    for (const TopoDS_Vertex& vertex : _Changes.EndsOf(link)) {
      std::map<int, SheetNear> around;
      for (int other : _Changes.graph.LinksAt(vertex))
        for (int side : {_Changes.Link(other).first, _Changes.Link(other).second})
          if (side != face && side >= 0)
            around.insert({side, {&_Changes.SheetOf(side), _Changes.HintAt(side, vertex)}});
      std::vector<SheetNear> sheets;
      for (const auto& [side, near] : around) sheets.push_back(near);
      const auto corner = MeetingPoint(BRep_Tool::Pnt(vertex).Translated(shift), sheets, {});
      if (sheets.size() < 3 || !corner) throw refusal;
      const auto isSame = [&](const gp_Pnt& known) { return known.Distance(*corner) < FITS; };
      if (std::none_of(corners.begin(), corners.end(), isSame)) corners.push_back(*corner);
    }
  if (corners.size() < 3) throw refusal;
  const gp_Vec across = gp_Vec(corners[0], corners[1]).Crossed(gp_Vec(corners[0], corners[2]));
  if (across.Magnitude() < 1e-9) throw refusal;
  const gp_Ax3 frame = old.Adaptor().Plane().Position();
  gp_Ax3 next = frame.Transformed(TurnOf(frame.Direction(), across.Dot(frame.Direction()) < 0 ? -across : across));
  next.SetLocation(corners[0]);
  const Sheet plane(new Geom_Plane(next));
  for (const gp_Pnt& corner : corners)
    if (std::abs(plane.FootOf(corner, {}).distance) > FITS) throw refusal;
  const auto carry = [plane, shift](const gp_Pnt& point) { return plane.FootOf(point.Translated(shift), {}).point; };
  _Changes.Set(face, {{plane.Surface(), {}}, carry, false, {}});
}

// Finds the places of all bevels for those that their sides have now. Whether any moved.
bool Bevels::Settle() {
  bool any = false;
  for (int step = 0; step < MOST_STEPS; step++) {
    bool moved = false;
    for (size_t i = 0; i < _Strips.size(); i++)  // it may grow meanwhile
      if (RestsOnChange(_Strips[i])) {
        moved |= Follow(int(i));
      } else if (_Changes.Of(_Strips[i].face)) {
        _Changes.Drop(_Strips[i].face);
        moved = true;
      }
    any |= moved;
    if (moved) continue;
    for (int corner : CornersBesideChanges()) {
      _Corners.insert(corner);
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
