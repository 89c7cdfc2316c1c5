/*
 * Computes the surface of a round by rolling a ball of its radius along the two faces beside it.
 * Rolling finds out which parameter runs with the ball, sorts the edges into sides, ends and cuts,
 * settles where the ends lie, and solves for the centre of the ball at a row of stations. The arcs
 * between the touching points are then interpolated into one B-spline. Run has to keep this order,
 * since the steps leave their findings in members that later ones read. ShiftedAsRolled rolls
 * twice, with old and new neighbours, and moves the old surface by the difference.
 */
#include "RolledRoundKernel.h"

#include <BSplCLib.hxx>
#include <Eigen/Dense>
#include <TColStd_Array1OfInteger.hxx>

#include "ContactKernel.h"
#include "FaceRange.h"
#include "KernelBasics.h"
#include "MappedFormsKernel.h"

inline namespace kernel {

namespace {

constexpr int STATIONS = 25;  // along the way
constexpr int DEGREE = 3;
// With a radius of 5, centres may differ by 0.1 under this tolerance, by 0.5 under ASKEW and by 1
// under AHEAD.
constexpr double SAME_CENTRE = 0.02;  // of the radius
constexpr double AHEAD = 0.2;         // one side may run ahead of the other
constexpr double ASKEW = 0.1;         // between its ends a surface may have its parameters a little across

// One side of the round: the edges on it, by their share of the way.
struct Track {
  // Shares of the way at the start and end of the link. A link that runs against the ball goes
  // from 1 to 0, so the place 0.25 is at its fraction 0.75.
  double from, to;
  int link, other;
};

enum class Sides { Now, OfRoughNow, OfRoughBefore };  // of a round that bends unevenly

class Rolling {
 public:
  Rolling(FaceChanges& changes, int face, const Handle(Geom_BSplineSurface) & rough, double radius,
          Sides sides = Sides::Now)
      : _Changes(changes),
        _Face(face),
        _Rough(rough),
        _Radius(radius),
        _IsBefore(sides == Sides::OfRoughBefore),
        _IsRough(sides != Sides::Now) {
    BRepTools::UVBounds(changes.graph.Face(face), _First[0], _Last[0], _First[1], _Last[1]);
  }
  Handle(Geom_BSplineSurface) Run();

 private:
  using Tracks = std::array<std::vector<Track>, 2>;
  struct Section {
    gp_Pnt centre;
    std::array<gp_Pnt, 2> touched;
  };
  // Across the surface: from side to side, over the corner where its tangents meet.
  struct Arc {
    std::array<gp_Pnt, 3> poles;
    double weight = 0;  // of the corner
  };
  // A face that the ball touches in a place, and on which side of it that is: -1 or 1.
  struct Touched {
    const Sheet* sheet;
    gp_Pnt2d hint;
    double facing;
  };

  gp_Pnt2d Parameter(double along, double across) const {
    std::array<double, 2> at;
    at[_Along] = _First[_Along] + along * (_Last[_Along] - _First[_Along]);
    at[1 - _Along] = _First[1 - _Along] + across * (_Last[1 - _Along] - _First[1 - _Along]);
    return {at[0], at[1]};
  }
  const Sheet& SheetOf(int face) const { return _IsBefore ? _Changes.OldSheetOf(face) : _Changes.SheetOf(face); }
  gp_Pnt2d HintFor(int link, int face, double fraction) const {
    return _IsBefore ? _Changes.OldParameter(link, face, fraction) : _Changes.HintFor(link, face, fraction);
  }
  gp_Pnt CentreAt(const Handle(Geom_Surface) & surface, double along, int side) const;
  bool FindWay();
  std::optional<Tracks> FindTracks();
  std::optional<int> BorderAt(const Tracks& tracks, int side, int end) const;
  std::optional<Section> SectionAt(const Tracks& tracks, double along, const Touched* stop = nullptr, double ahead = 0);
  std::optional<Arc> ArcAt(const Tracks& tracks, double along);
  std::optional<Arc> OnBall(const Tracks& tracks, double along, Arc arc);
  std::optional<Touched> FindStop(int end);
  void StopAt(const Tracks& tracks, int end);
  void MeetBorders(const Tracks& tracks, int end, int ahead = 0);
  Handle(Geom_BSplineSurface) Through(const std::vector<Arc>& arcs, double from, double to) const;

  FaceChanges& _Changes;
  int _Face;
  Handle(Geom_BSplineSurface) _Rough;
  double _Radius;  // negative where the ball lies against the normals of the surface
  const bool _IsBefore, _IsRough;
  std::array<double, 2> _First, _Last;
  int _Along = 0;                                  // the parameter that runs with the ball: 0 or 1
  bool _IsAskew = false;                           // one side runs a little ahead of the other
  std::array<std::vector<int>, 2> _Next;           // faces at both ends
  std::array<bool, 2> _IsCutOff = {false, false};  // by a face at an angle, which may reach farther than before
  std::array<double, 2> _Leading = {0.5, 0.5};     // the side, 0 to 1, that says where each end lies
  // Indexed by end, then side, whereas the shifts below go by leading side, then end.
  std::array<std::array<std::optional<int>, 2>, 2> _Borders;  // that run into an end, on each side
  std::array<std::array<gp_Vec, 2>, 2> _Shifts;  // from where the rough surface ends to where the ball stops
};

gp_Pnt Rolling::CentreAt(const Handle(Geom_Surface) & surface, double along, int side) const {
  const gp_Pnt2d at = Parameter(along, side);
  gp_Pnt point;
  gp_Vec u, v;
  surface->D1(at.X(), at.Y(), point, u, v);
  return point.Translated(u.Crossed(v).Normalized() * _Radius);
}

// Across the way, both sides of the old surface have the ball in one place.
bool Rolling::FindWay() {
  const Handle(Geom_Surface)& old = _Changes.OldSheetOf(_Face).Surface();
  const auto isAll = [](std::initializer_list<double> shares, const auto& is) {
    return std::ranges::all_of(shares, is);
  };
  for (const int along : {0, 1})
    for (const double turned : {1., -1.}) {
      // The sign carries over from one try to the next: a radius of 5 is tried as 5 and -5 along
      // u, then as -5 and 5 along v. The try that succeeds leaves its direction and sign in the
      // members for the later steps.
      _Along = along, _Radius *= turned;
      const double same = SAME_CENTRE * std::abs(_Radius), askew = ASKEW * std::abs(_Radius);
      const gp_Vec way(CentreAt(old, 0, 0), CentreAt(old, 1, 0));
      // Across the round the ball stays in place, so a direction in which its centre hardly moves
      // is the wrong one.
      if (way.Magnitude() <= same) continue;
      const auto apart = [&](double share) { return gp_Vec(CentreAt(old, share, 0), CentreAt(old, share, 1)); };
      const auto areSame = [&](double share) { return apart(share).Magnitude() < same; };
      const auto areNear = [&](double share) { return apart(share).Magnitude() < askew; };
      if (isAll({0.1, 0.5, 0.9}, areSame) || (isAll({0, 1}, areSame) && isAll({0.1, 0.5, 0.9}, areNear))) return true;
      const auto areBehind = [&](double share) {
        constexpr double STEP = 0.02;
        const gp_Vec on(CentreAt(old, std::max(0., share - STEP), 0), CentreAt(old, std::min(1., share + STEP), 0));
        // The lag may be a fifth of the radius in total, but its part square to the way has to
        // stay within the strict tolerance.
        return apart(share).Magnitude() < AHEAD * std::abs(_Radius) &&
               apart(share).Crossed(on.Normalized()).Magnitude() < same;
      };
      if (isAll({0, 0.5, 1}, areBehind)) return _IsAskew = true;
    }
  return false;
}

std::optional<Rolling::Tracks> Rolling::FindTracks() {
  constexpr double NEAR_END = 0.01, SLANT = 0.1;
  Tracks tracks;
  for (const int link : _Changes.graph.LinksOf(_Face)) {
    const double straight = StrayAllowed(_Changes, link, _Face);
    std::array<double, 3> along, across;
    for (const int i : {0, 1, 2}) {
      // Three places on the edge decide, as shares of the range of the face. At an end the share
      // along is near 0 or 1 in all three; on a side the share across is.
      const gp_Pnt2d at = _Changes.OldParameter(link, _Face, i / 2.);
      const std::array<double, 2> place = {at.X(), at.Y()};
      along[i] = (place[_Along] - _First[_Along]) / (_Last[_Along] - _First[_Along]);
      across[i] = (place[1 - _Along] - _First[1 - _Along]) / (_Last[1 - _Along] - _First[1 - _Along]);
    }
    const auto isAll = [straight](const auto& shares, double value) {
      return std::ranges::all_of(shares, [&](double share) { return std::abs(share - value) < straight; });
    };
    const auto isEnd = [&](int end) {  // those of rough ones slant a little
      const bool spans = std::abs(across[2] - across[0]) > 1 - straight;
      return isAll(along, end) || (_IsRough && spans && _Changes.IsNearlySmooth(link) &&
                                   std::ranges::all_of(along, [&](double at) { return std::abs(at - end) < SLANT; }));
    };
    if (const bool isFirst = isEnd(0); isFirst || isEnd(1)) {
      _Next[isFirst ? 0 : 1].push_back(_Changes.graph.Across(link, _Face));
      continue;
    }
    // A sharp edge that is no end cuts the round. If it comes within 0.01 of an end, that end
    // counts as cut off and Run carries the surface beyond it; otherwise the edge has no say in
    // the shape.
    if (!_Changes.IsNearlySmooth(link)) {  // in its middle a bore may open
      if (std::ranges::min(along) < NEAR_END) _IsCutOff[0] = true;
      if (std::ranges::max(along) > 1 - NEAR_END) _IsCutOff[1] = true;
      continue;
    }
    const int side = isAll(across, 0) ? 0 : 1;
    if (!isAll(across, side)) return {};
    tracks[side].push_back({along[0], along[2], link, _Changes.graph.Across(link, _Face)});
  }
  if (tracks[0].empty() || tracks[1].empty()) return {};
  for (const int end : {0, 1}) {
    if (_IsCutOff[end]) continue;
    for (const int side : {0, 1}) _Borders[end][side] = BorderAt(tracks, side, end);
    const bool first = _Borders[end][0].has_value(), second = _Borders[end][1].has_value();
    // With a border on one side alone, that side says where the end lies; with two or none, the
    // place halfway between the sides does.
    _Leading[end] = first == second ? 0.5 : second ? 1 : 0;
  }
  return tracks;
}

// The border between two other faces that runs into an end of the round on that side.
std::optional<int> Rolling::BorderAt(const Tracks& tracks, int side, int end) const {
  const auto off = [&](const Track& track) { return std::min(std::abs(track.from - end), std::abs(track.to - end)); };
  const Track& last = *std::ranges::min_element(tracks[side], {}, off);
  const bool isStart = std::abs(last.from - end) < std::abs(last.to - end);
  const std::vector<int> borders = _Changes.graph.LinksAt(_Changes.EndsOf(last.link)[isStart ? 0 : 1]);
  const auto found = std::ranges::find_if(borders, [&](int border) {
    // Edges of the round and of the faces at its end can meet in the same vertex. The one sought
    // bounds the neighbour but none of those.
    return _Changes.Bounds(border, last.other) && !_Changes.Bounds(border, _Face) &&
           std::ranges::none_of(_Next[end], [&](int next) { return _Changes.Bounds(border, next); });
  });
  return found == borders.end() ? std::nullopt : std::optional(*found);
}

// At a round corner the ball has run into a third face: it touches that where the corner has its tip.
std::optional<Rolling::Touched> Rolling::FindStop(int end) {
  constexpr double TOUCHES = 1e-3;  // of the radius
  const FaceGraph& graph = _Changes.graph;
  // The contact is looked for in the geometry before the change, where the ball still touches. The
  // face found is then handed over as SheetOf has it, old or new.
  const gp_Pnt centre = CentreAt(_Changes.OldSheetOf(_Face).Surface(), end, 0);

  for (const int corner : _Next[end])
    for (const int border : corner < 0 ? std::vector<int>() : graph.LinksOf(corner))
      for (const TopoDS_Vertex& tip : _Changes.EndsOf(border)) {
        const std::vector<int> links = graph.LinksAt(tip);
        // Where the round touches its neighbours, its own vertices are a radius from the centre
        // too, so tips on the round are left out.
        if (std::abs(centre.Distance(BRep_Tool::Pnt(tip)) - std::abs(_Radius)) > TOUCHES * std::abs(_Radius) ||
            std::ranges::any_of(links, [&](int link) { return _Changes.Bounds(link, _Face); }))
          continue;
        for (const int link : links)
          for (const int face : {_Changes.Link(link).first, _Changes.Link(link).second}) {
            if (face < 0 || face == corner || std::ranges::count(graph.NeighboursOf(face), corner)) continue;
            const double fraction = _Changes.EndAt(link, tip);
            const double distance =
                _Changes.OldSheetOf(face).FootNear(centre, _Changes.OldParameter(link, face, fraction)).distance;
            if (std::abs(std::abs(distance) - std::abs(_Radius)) < TOUCHES * std::abs(_Radius))
              return Touched{&SheetOf(face), HintFor(link, face, fraction), distance < 0 ? -1. : 1.};
          }
      }
  return {};
}

void Rolling::StopAt(const Tracks& tracks, int end) {
  if (_IsCutOff[end]) return;
  if (_IsAskew) {
    for (const int side : {0, 1}) MeetBorders(tracks, end, side);
    return;
  }
  const std::optional<Touched> stop = FindStop(end);
  if (!stop) return MeetBorders(tracks, end);
  // Both solutions begin at the same rough place, but the second has the stop as its third
  // condition. The way between their centres becomes the shift, which SectionAt spreads along the
  // round.
  const std::optional<Section> rough = SectionAt(tracks, end), exact = SectionAt(tracks, end, &*stop);
  if (rough && exact) _Shifts[0][end] = gp_Vec(rough->centre, exact->centre);
}

// Elsewhere the round ends where other borders run into it, which say so more exactly than the rough surface.
void Rolling::MeetBorders(const Tracks& tracks, int end, int ahead) {
  constexpr int MOST_STEPS = 10;
  constexpr double THERE = 1e-7;
  std::array<std::optional<CurvePiece>, 2> borders;
  for (const int side : {0, 1}) try {
      const std::optional<int> border = _IsAskew && side != ahead ? std::nullopt : _Borders[end][side];
      if (border) borders[side] = _IsBefore ? _Changes.OldCurve(*border) : TouchingCurve(_Changes, *border);
    } catch (const KernelFailure&) {  // it finds no place yet
    }
  gp_Vec total;
  double before = 0, moved = 0;  // in a bend the ball may go a short way while the place where it touches goes far
  for (int step = 0; step < MOST_STEPS; step++) {
    const std::optional<Section> section = SectionAt(tracks, end, nullptr, ahead);
    if (!section) break;
    const gp_Vec way =
        gp_Vec(section->centre, section->touched[0]).Crossed({section->centre, section->touched[1]}).Normalized();
    double left = 0;
    int count = 0;
    for (const int side : {0, 1}) {
      if (!borders[side]) continue;
      const gp_Pnt& touched = section->touched[side];
      const gp_Vec off(touched, borders[side]->curve->Value(NearestParameter(*borders[side], touched)));
      const double along = off.Dot(way);
      // The nearest place on a slanting border is not the one the ball will reach. With an offset
      // of 0.6 at 60 degrees to the way, the part along it is 0.3 and the distance to go is 0.36 /
      // 0.3 = 1.2. An offset nearly square to the way adds nothing, as the quotient would become
      // huge.
      if (std::abs(along) > 0.1 * off.Magnitude() && off.Magnitude() > THERE) left += off.SquareMagnitude() / along;
      count++;
    }
    if (count == 0 || std::abs(left) < THERE * count) return;
    left /= count;
    // This is a secant step: if a move of 1 brought the rest from 1 down to 0.5, the slope is 0.5
    // and the next move is 0.5 / 0.5 = 1.
    const double slope = step == 0 || before == left ? 1 : (before - left) / moved;
    before = left, moved = left / slope;
    total += way * moved;
    if (total.Magnitude() > std::abs(_Radius)) break;
    _Shifts[ahead][end] = total;
  }
  // A shift of more than a radius is given up, and the end goes back to where the rough surface
  // has it.
  if (total.Magnitude() > std::abs(_Radius)) _Shifts[ahead][end] = {};
}

// Without a stop the ball stays where it is along its way.
std::optional<Rolling::Section> Rolling::SectionAt(const Tracks& tracks, double along, const Touched* stop,
                                                   double ahead) {
  constexpr double EXACT = 1e-9;
  Section section{CentreAt(_Rough, along, 0), {}};
  std::array<const Sheet*, 2> sides;
  std::array<gp_Pnt2d, 2> hints;
  std::array<double, 2> facing;
  std::array<gp_Pnt, 2> centres;
  for (const int side : {0, 1}) {
    const auto off = [&](const Track& track) {
      // This is zero within the stretch of a track, so one that covers the place wins. In a gap or
      // beyond the ends the nearest track stands in, with its fraction clamped.
      return std::max({std::min(track.from, track.to) - along, along - std::max(track.from, track.to), 0.});
    };
    const Track& track = *std::ranges::min_element(tracks[side], {}, off);
    const double fraction = std::clamp((along - track.from) / (track.to - track.from), 0., 1.);
    sides[side] = &SheetOf(track.other);
    hints[side] = HintFor(track.link, track.other, fraction);
    // The sign keeps the ball on its present side of the face, whichever way the normal of that
    // face points.
    facing[side] = sides[side]->FootNear(section.centre, hints[side]).distance < 0 ? -1 : 1;
    const gp_Pnt2d at = Parameter(along, side);
    const Sheet::Foot foot = sides[side]->FootNear(_Rough->Value(at.X(), at.Y()), hints[side]);
    centres[side] = foot.point.Translated(gp_Vec(foot.normal) * (facing[side] * std::abs(_Radius)));
  }
  const auto shift = [&](int end) { return _Shifts[0][end] * (1 - ahead) + _Shifts[1][end] * ahead; };
  const double leading = _IsAskew ? ahead : _Leading[0] + along * (_Leading[1] - _Leading[0]);
  // The guesses from both sides are mixed by the leading side, and the shifts of the ends are
  // added in proportion. At along 0 the shift of the other end has no weight, so StopAt can settle
  // the ends one after the other.
  const gp_Pnt start =
      centres[0].Translated(gp_Vec(centres[0], centres[1]) * leading + shift(0) * (1 - along) + shift(1) * along);
  section.centre = start;
  for (int step = 0; step < 20; step++) {
    // Newton's method finds the centre. Two conditions put it a radius away from either face, and
    // the normals at the feet are the slopes of these distances. The third keeps it in the plane
    // through the start square to the way, or a radius away from the stop.
    Eigen::Matrix3d slopes;
    Eigen::Vector3d gaps;
    std::array<gp_Vec, 2> normals;
    for (const int side : {0, 1}) {
      const Sheet::Foot foot = sides[side]->FootNear(section.centre, hints[side]);
      section.touched[side] = foot.point;
      gaps(side) = facing[side] * std::abs(_Radius) - foot.distance;
      slopes.row(side) << foot.normal.X(), foot.normal.Y(), foot.normal.Z();
      normals[side] = foot.normal;
    }
    gp_Vec way = normals[0].Crossed(normals[1]);
    gaps(2) = gp_Vec(section.centre, start).Dot(way);
    if (stop) {
      const Sheet::Foot foot = stop->sheet->FootNear(section.centre, stop->hint);
      way = foot.normal, gaps(2) = stop->facing * std::abs(_Radius) - foot.distance;
    }
    slopes.row(2) << way.X(), way.Y(), way.Z();
    if (gaps.norm() < EXACT) return section;
    const Eigen::Vector3d move = slopes.colPivHouseholderQr().solve(gaps);
    // Written as a negation so that a step that is not a number fails too, like one of a radius or
    // more.
    if (!(move.norm() < std::abs(_Radius))) return {};
    section.centre.Translate({move(0), move(1), move(2)});
  }
  return {};
}

// In a bend, the middle of an arc that one end leads would lie a little off the ball: its weight mends that.
std::optional<Rolling::Arc> Rolling::OnBall(const Tracks& tracks, double along, Arc arc) {
  const std::optional<Section> section = SectionAt(tracks, along, nullptr, 0.5);
  if (!section) return {};
  const gp_XYZ chord = (arc.poles[0].XYZ() + arc.poles[2].XYZ()) / 2, bulge = arc.poles[1].XYZ() - chord;
  const gp_Vec way =
      gp_Vec(section->centre, section->touched[0]).Crossed({section->centre, section->touched[1]}).Normalized();
  for (int step = 0; step < 3; step++) {
    const gp_Vec out(section->centre, gp_Pnt(chord + bulge * (arc.weight / (1 + arc.weight))));
    const gp_Vec across = out - way * out.Dot(way);
    const double slope = gp_Vec(bulge).Dot(across.Normalized());
    if (std::abs(slope) < 1e-6 * std::abs(_Radius)) break;
    // The middle of the arc is chord + bulge * w / (1 + w), so its slope by the weight is bulge /
    // (1 + w)^2, by which the missing distance is divided. For w = 0.5 the middle lies a third of
    // the way from the chord to the corner.
    arc.weight += (std::abs(_Radius) - across.Magnitude()) * (1 + arc.weight) * (1 + arc.weight) / slope;
  }
  return arc.weight > 0.05 && arc.weight <= 1 ? std::optional(arc) : std::nullopt;
}

std::optional<Rolling::Arc> Rolling::ArcAt(const Tracks& tracks, double along) {
  const std::optional<Section> start = SectionAt(tracks, along, nullptr, 0),
                               end = _IsAskew ? SectionAt(tracks, along, nullptr, 1) : start;
  if (!start || !end) return {};
  const gp_Pnt &from = start->touched[0], &to = end->touched[1];
  const gp_Dir first(gp_Vec(start->centre, from)), second(gp_Vec(end->centre, to));
  // This is the weight of a circular arc. A quarter circle has cos 45 degrees = 0.707, and with a
  // radius of 5 its corner is 5 / 0.707 = 7.07 from the centre. Below 0.05, at about 174 degrees,
  // the corner would be too far off.
  const double weight = std::cos(first.Angle(second) / 2);
  if (weight < 0.05) return {};
  const gp_Pnt centre = start->centre.Translated(gp_Vec(start->centre, end->centre) / 2);
  const gp_Pnt rough =
      centre.Translated(gp_Vec(first.XYZ() + second.XYZ()).Normalized() * (std::abs(_Radius) / weight));
  // Where both tangents can reach it.
  const double cosine = first.Dot(second), sine = 1 - cosine * cosine;
  const double off = gp_Vec(rough, from).Dot(first), otherOff = gp_Vec(rough, to).Dot(second);
  // Moves the corner by a mix of both normals into the two tangent planes. The determinant of
  // these two equations is the squared sine, which is what the variable holds. Parallel tangents
  // have no single corner and get no move. With one ball for both sides the corner lies in both
  // planes already.
  const gp_Vec mend = sine < 1e-12 ? gp_Vec()
                                   : gp_Vec(first) * ((off - cosine * otherOff) / sine) +
                                         gp_Vec(second) * ((otherOff - cosine * off) / sine);
  const Arc arc{{from, rough.Translated(mend), to}, weight};
  return _IsAskew ? OnBall(tracks, along, arc) : arc;
}

// Arcs across, splines along.
Handle(Geom_BSplineSurface) Rolling::Through(const std::vector<Arc>& arcs, double from, double to) const {
  constexpr int ROWS = 3, SIZE = 4 * ROWS;
  // For 25 stations there are 21 inner knots, at the stations 3 to 23. Leaving out the second and
  // the last but one makes the poles as many as the stations: with fourfold end knots there are 21
  // + 8 = 29 = 25 + 3 + 1 flat knots.
  const int count = int(arcs.size()), inner = count - DEGREE - 1;
  TColStd_Array1OfReal places(1, count), values(1, count * SIZE), flat(1, count + DEGREE + 1);
  TColStd_Array1OfInteger orders(1, count);
  for (int i = 0; i < count; i++) {
    // Stations lie in the parameter range of the face, so places on the old surface keep their
    // parameters. For a range of 0 to 10 and a start of -0.1, the first station is at -1.
    places(i + 1) = _First[_Along] + (_Last[_Along] - _First[_Along]) * (from + (to - from) * i / (count - 1));
    orders(i + 1) = 0;
    for (int row = 0; row < ROWS; row++) {
      const gp_Pnt& pole = arcs[i].poles[row];
      const double share = row == 1 ? arcs[i].weight : 1;
      // Poles are interpolated multiplied by their weights, with the weight as fourth coordinate,
      // because the surface is rational and its weights change along the way. The division follows
      // once the spline is solved.
      for (const int axis : {0, 1, 2}) values(i * SIZE + 4 * row + axis + 1) = share * pole.Coord(axis + 1);
      values(i * SIZE + 4 * row + 4) = share;
    }
  }
  TColStd_Array1OfReal knots(1, inner + 2);
  TColStd_Array1OfInteger multiplicities(1, inner + 2);
  for (int i = 0; i < inner + 2; i++) {
    const bool isEnd = i == 0 || i == inner + 1;
    knots(i + 1) = i == 0 ? places(1) : isEnd ? places(count) : places(i + 2);
    multiplicities(i + 1) = isEnd ? DEGREE + 1 : 1;
  }
  BSplCLib::KnotSequence(knots, multiplicities, flat);
  int problem = 0;
  // The solver overwrites the values at the stations with the poles of the spline.
  BSplCLib::Interpolate(DEGREE, flat, places, orders, SIZE, values(1), problem);
  if (problem) return {};
  TColgp_Array2OfPnt poles(1, count, 1, ROWS);
  TColStd_Array2OfReal weights(1, count, 1, ROWS);
  for (int i = 0; i < count; i++)
    for (int row = 0; row < ROWS; row++) {
      const int at = i * SIZE + 4 * row + 1;
      weights(i + 1, row + 1) = values(at + 3);
      poles(i + 1, row + 1) = gp_Pnt(gp_XYZ(values(at), values(at + 1), values(at + 2)) / values(at + 3));
    }
  TColStd_Array1OfReal ends(1, 2);
  TColStd_Array1OfInteger twice(1, 2);
  ends(1) = _First[1 - _Along], ends(2) = _Last[1 - _Along], twice.Init(ROWS);
  const Handle(Geom_BSplineSurface) surface =
      new Geom_BSplineSurface(poles, weights, knots, ends, multiplicities, twice, DEGREE, ROWS - 1);
  if (_Along == 1) surface->ExchangeUV();
  return surface;
}

Handle(Geom_BSplineSurface) Rolling::Run() {
  if (!FindWay()) return {};
  const std::optional<Tracks> tracks = FindTracks();
  if (!tracks) return {};
  for (const int end : {0, 1}) StopAt(*tracks, end);
  constexpr double MARGIN = 0.1;
  // A face that cuts the round may now lie farther out, so the surface goes on for a tenth of its
  // length at that end.
  const double from = _IsCutOff[0] ? -MARGIN : 0, to = _IsCutOff[1] ? 1 + MARGIN : 1;
  std::vector<Arc> arcs;
  for (int i = 0; i < STATIONS; i++) {
    const std::optional<Arc> arc = ArcAt(*tracks, from + (to - from) * i / (STATIONS - 1));
    if (!arc) return {};
    arcs.push_back(*arc);
  }
  return Through(arcs, from, to);
}

}  // namespace

double StrayAllowed(FaceChanges& changes, int link, int round) {
  constexpr double ROUGH = 1e-3, EXACT = 1e-6;
  const int next = changes.graph.Across(link, round);
  const bool isFlat = next >= 0 && changes.OldSheetOf(next).Type() == GeomAbs_Plane;
  // A flat face that meets the round at an angle has to follow the end to a millionth of the
  // range. If it slants more, FindTracks takes it for a cut and the round goes on past it. Other
  // borders may stray by a thousandth.
  return isFlat && !changes.IsNearlySmooth(link) ? EXACT : ROUGH;
}

Handle(Geom_BSplineSurface)
    RolledAgain(FaceChanges& changes, int face, const Handle(Geom_BSplineSurface) & rough, double radius) {
  return Rolling(changes, face, rough, radius).Run();
}

Handle(Geom_BSplineSurface) ShiftedAsRolled(FaceChanges& changes, int face, const Handle(Geom_BSplineSurface) & old,
                                            const Handle(Geom_BSplineSurface) & rough, double radius) {
  constexpr double EXACT = LengthTolerance / 100;
  constexpr int MOST_KNOTS = 100;
  const Handle(Geom_BSplineSurface) before = Rolling(changes, face, old, radius, Sides::OfRoughBefore).Run();
  const Handle(Geom_BSplineSurface) after =
      before.IsNull() ? before : Rolling(changes, face, rough, radius, Sides::OfRoughNow).Run();
  if (after.IsNull()) return {};
  // Both surfaces take their way, tracks and cut ends from the old state, so they span the same
  // parameters and equal u and v mean the same place on the round. The old surface thus keeps its
  // uneven bend and takes over just the movement of the ball.
  const auto shift = [&](double u, double v) { return gp_Vec(before->Value(u, v), after->Value(u, v)); };
  const FaceRange range(changes.graph.Face(face));
  return Handle(Geom_BSplineSurface)::DownCast(
      ShiftedSurface(old, shift, EXACT, {range.u1, range.u2, range.v1, range.v2}, MOST_KNOTS));
}

}  // namespace kernel
