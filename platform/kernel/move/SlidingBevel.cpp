// Where the sections of rough bevels shift to.

#include <Eigen/Dense>

#include "Bevels.h"
#include "FaceRange.h"

inline namespace kernel {

SlidingBevel::SlidingBevel(FaceChanges& changes, int face, const std::vector<BevelBorder>& borders,
                           std::set<int> leaders)
    : _Changes(changes), _Face(face), _Leaders(std::move(leaders)) {
  const FaceRange range(changes.graph.Face(face));
  double alongU = 0, alongV = 0;
  for (const BevelBorder& border : borders) {
    const gp_Vec2d way(changes.OldParameter(border.link, face, 0), changes.OldParameter(border.link, face, 1));
    alongU += std::abs(way.X()) / (range.u2 - range.u1), alongV += std::abs(way.Y()) / (range.v2 - range.v1);
  }
  _RunsAlongU = alongU > alongV;
  for (const BevelBorder& border : borders) {
    Track track{border};
    for (const int end : {0, 1}) track.range[end] = Along(changes.OldParameter(border.link, face, end));
    if (std::abs(track.range[1] - track.range[0]) > Precision::PConfusion()) _Tracks[border.side].push_back(track);
  }
  if (_Tracks[0].empty() || _Tracks[1].empty())
    throw KernelFailure("A bevel has lost its sides.", {changes.graph.Face(face)});
  for (std::vector<Track>& tracks : _Tracks)
    for (Track& track : tracks) {
      track.slides = {SlideAt(track, 0), SlideAt(track, 1)};
      FindBalls(track);
    }
}

// The place on the borders of one side that is as far along the bevel.
SlidingBevel::End SlidingBevel::EndAt(int side, double along) {
  constexpr int STEPS = 8;
  const auto offOf = [&](const Track& track) {
    const auto [first, last] = std::minmax(track.range[0], track.range[1]);
    return std::max({first - along, along - last, 0.});
  };
  const Track* const nearest = &*std::ranges::min_element(_Tracks[side], {}, offOf);
  const auto [from, to] = nearest->range;
  const auto isBorder = [&](double value) { return std::abs(value - along) < Precision::PConfusion(); };
  if (isBorder(from) || isBorder(to)) return {nearest, isBorder(from) ? 0. : 1.};
  double fraction = std::clamp((along - from) / (to - from), 0., 1.);
  for (int step = 0; step < STEPS; step++) {  // a border may run unevenly
    const double off = along - Along(_Changes.OldParameter(nearest->border.link, _Face, fraction));
    if (std::abs(off) < Precision::PConfusion()) break;
    fraction = std::clamp(fraction + off / (to - from), 0., 1.);
  }
  return {nearest, fraction};
}

// With a way given, only its length is looked for; else how far it goes along the bevel is known.
gp_Vec SlidingBevel::Shift(const End (&ends)[2], const gp_Vec* way, double slide) {
  constexpr int MOST_STEPS = 30;
  constexpr double SETTLED = 1e-12, PARALLEL = 0.05;
  const KernelFailure refusal("A bevel cannot follow the faces beside it.", {_Changes.graph.Face(_Face)});
  gp_Pnt points[2];
  gp_Pnt2d hints[2];
  double beside[2];
  for (const int side : {0, 1}) {
    const auto& [track, fraction] = ends[side];
    const auto [link, own, face] = track->border;
    points[side] = _Changes.OldPoint(link, fraction);
    const bool isThere = _Changes.Bounds(link, face);
    const Sheet& old = _Changes.OldSheetOf(face);
    beside[side] = (isThere ? old.FootNear(points[side], _Changes.OldParameter(link, face, fraction))
                            : old.FootOf(points[side], {}))
                       .distance;
    hints[side] =
        isThere ? _Changes.HintFor(link, face, fraction) : _Changes.SheetOf(face).FootOf(points[side], {}).parameter;
  }
  gp_Vec shift;
  for (int step = 0; step < MOST_STEPS; step++) {
    Eigen::Matrix3d directions;
    Eigen::Vector3d gaps;
    gp_Vec normals[2];
    for (const int side : {0, 1}) {
      const Sheet::Foot foot =
          _Changes.SheetOf(ends[side].track->border.face).FootNear(points[side].Translated(shift), hints[side]);
      hints[side] = foot.parameter, normals[side] = foot.normal;
      directions.row(side) << foot.normal.X(), foot.normal.Y(), foot.normal.Z();
      gaps(side) = beside[side] - foot.distance;
    }
    const gp_Vec along = normals[0].Crossed(normals[1]);
    if (along.Magnitude() < PARALLEL) throw refusal;
    gp_Vec move;
    if (way) {
      const int steep = std::abs(normals[0].Dot(*way)) > std::abs(normals[1].Dot(*way)) ? 0 : 1;
      if (std::abs(normals[steep].Dot(*way)) < PARALLEL) return {};
      move = *way * (gaps(steep) / normals[steep].Dot(*way));
    } else {
      const gp_Dir on(along);
      directions.row(2) << on.X(), on.Y(), on.Z();
      gaps(2) = slide - shift.Dot(on);
      const Eigen::Vector3d solution = directions.partialPivLu().solve(gaps);
      move = gp_Vec(solution.x(), solution.y(), solution.z());
    }
    shift += move;
    if (move.Magnitude() < SETTLED) return shift;
  }
  throw refusal;
}

// How far a shift leads along the bevel, between its sides as they are now.
double SlidingBevel::SlideOf(const gp_Vec& shift, const End (&ends)[2]) {
  gp_Vec normals[2];
  for (const int side : {0, 1}) {
    const auto [at, onSide, face] = ends[side].track->border;
    const Sheet& sheet = _Changes.SheetOf(face);
    const gp_Pnt point = _Changes.OldPoint(at, ends[side].fraction).Translated(shift);
    normals[side] = _Changes.Bounds(at, face)
                        ? sheet.FootNear(point, _Changes.HintFor(at, face, ends[side].fraction)).normal
                        : sheet.FootOf(point, {}).normal;
  }
  return shift.Dot(gp_Dir(normals[0].Crossed(normals[1])));
}

// How far the corner at the end of a border goes along the bevel, when it follows a leader, or the border between the
// sides there.
double SlidingBevel::SlideAt(const Track& track, int end) {
  const int link = track.border.link;
  const TopoDS_Vertex corner = _Changes.EndsOf(link)[end];
  const End own{&track, double(end)}, other = EndAt(1 - track.border.side, track.range[end]);
  const End ends[2] = {track.border.side == 0 ? own : other, track.border.side == 0 ? other : own};
  for (const int seam : _Changes.graph.LinksAt(corner)) {
    const int next = _Changes.Bounds(seam, _Face) ? _Changes.graph.Across(seam, _Face) : -1;
    if (!_Leaders.contains(next)) continue;
    const double fraction = _Changes.EndAt(seam, corner);
    return SlideOf(gp_Vec(_Changes.OldPoint(seam, fraction), _Changes.CarriedPoint(seam, next, fraction)), ends);
  }
  for (const int seam : _Changes.graph.LinksAt(corner)) {
    const auto [first, second] = _Changes.SidesOf(seam);
    const auto isSide = [&](int face) {
      return !FaceChanges::IsWall(face) && face != _Face && !_Changes.bevels.contains(face);
    };
    if (!isSide(first) || !isSide(second)) continue;
    const int start = _Changes.EndAt(seam, corner);
    if (!_Changes.Of(first) && !_Changes.Of(second)) {
      const CurvePiece& curve = _Changes.OldCurve(seam);
      const gp_Vec way = curve.curve->DN(start == 0 ? curve.first : curve.last, 1).Normalized();
      return SlideOf(Shift(ends, &way, 0), ends);
    }
    const int round = HasGone(first) ? first : second;
    if (HasGone(round) && _Changes.IsSmooth(seam))
      return SlideOf(ShiftOnSeam(seam, start, round, 1 - track.border.side), ends);
  }
  return 0;
}

// Whether it is a round, or another side that bends, which knows where its borders go.
bool SlidingBevel::HasGone(int side) {
  return _Changes.Of(side) && !_Changes.IsFlat(side);
}

// A round that has gone along runs on into the next side elsewhere now: there the corner goes, as far beside the other
// side of the bevel as before.
gp_Vec SlidingBevel::ShiftOnSeam(int seam, int end, int round, int otherSide) {
  constexpr int STEPS = 5;
  constexpr double BESIDE = 0.02, PARALLEL = 0.05;
  const int other = _Tracks[otherSide].front().border.face;
  const gp_Pnt old = _Changes.OldPoint(seam, end);
  const double off = _Changes.OldSheetOf(other).FootOf(old, {}).distance;
  gp_Pnt next = _Changes.CarriedPoint(seam, round, end);
  const gp_Dir way = gp_Vec(next, _Changes.CarriedPoint(seam, round, std::abs(end - BESIDE)));
  for (int step = 0; step < STEPS; step++) {
    const Sheet::Foot foot = _Changes.SheetOf(other).FootOf(next, {});
    const double steep = foot.normal.Dot(way);
    if (std::abs(steep) < PARALLEL) break;
    next.Translate(gp_Vec(way) * ((off - foot.distance) / steep));
  }
  return {old, next};
}

// Around such a round all sections go with its ball, which has gone the way of the corners at both its sides. So do
// those around a round that stays, where something has cut the bevel off before it gets to one of these corners.
void SlidingBevel::FindBalls(Track& track) {
  const int round = track.border.face;
  const bool stays = !_Changes.Of(round) && _Changes.IsFreeForm(round);
  const bool isCutOff = std::ranges::any_of(_Tracks[track.border.side], [&](const Track& other) {
    return other.border.face == round && !_Changes.Bounds(other.border.link, round);
  });
  if (!HasGone(round) && !(stays && isCutOff)) return;
  for (const int seam : _Changes.graph.LinksOf(round)) {
    if (!_Changes.IsSmooth(seam)) continue;
    for (const int end : {0, 1})
      if (std::ranges::any_of(_Changes.graph.FacesAt(_Changes.EndsOf(seam)[end]),
                              [&](int face) { return _Changes.bevels.contains(face); }))
        track.balls.emplace_back(_Changes.OldPoint(seam, end), ShiftOnSeam(seam, end, round, 1 - track.border.side));
  }
}

std::optional<double> SlidingBevel::SlideWithBall(int side, const End (&ends)[2]) {
  const auto& [track, fraction] = ends[side];
  if (track->balls.size() < 2) return {};
  const gp_Pnt point = _Changes.OldPoint(track->border.link, fraction);
  std::vector<std::pair<double, gp_Vec>> near;
  for (const auto& [place, shift] : track->balls) near.emplace_back(point.Distance(place), shift);
  std::ranges::partial_sort(near, near.begin() + 2, {}, [](const auto& each) { return each.first; });
  const double share = near[0].first / (near[0].first + near[1].first);
  return SlideOf(near[0].second * (1 - share) + near[1].second * share, ends);
}

gp_Vec SlidingBevel::ShiftAt(const gp_Pnt2d& at) {
  const auto known = _Shifts.find(Along(at));  // a surface is asked for at many places of each section
  return known != _Shifts.end() ? known->second : _Shifts[Along(at)] = ShiftOfSection(at);
}

gp_Vec SlidingBevel::ShiftOfSection(const gp_Pnt2d& at) {
  const End ends[2] = {EndAt(0, Along(at)), EndAt(1, Along(at))};
  const auto slideOf = [&](int side) {
    const auto& [track, fraction] = ends[side];
    return SlideWithBall(side, ends).value_or(std::lerp(track->slides[0], track->slides[1], fraction));
  };
  const double slides[2] = {slideOf(0), slideOf(1)};
  return Shift(ends, nullptr, std::abs(slides[0]) > std::abs(slides[1]) ? slides[0] : slides[1]);
}

}  // namespace kernel
