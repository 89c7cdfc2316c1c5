/*
 * Moves rounds along with flat sides that have turned, by finding anew where a ball of the same
 * radius touches these sides. RollRoundsOfLeaningSides lets this start if the changed faces are
 * all flat and at least one has tilted. Roll first collects the rounds with the sides that they
 * touch, and the free forms between them. Then it places a round once its sides have their places,
 * because CentreBeside reads the new surfaces; the patches come last. Changes are entered on the
 * way, and the destructor drops those of the placed rounds unless Roll got to its end.
 */
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <numbers>

#include "BevelSurfaceKernel.h"
#include "ContactKernel.h"
#include "FaceRange.h"
#include "PatchKernel.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"
#include "TangencyKernel.h"

inline namespace kernel {

namespace {

// An angle in radians, which tells a plane that has turned from one that merely shifted.
constexpr double LEVEL = 1e-9;
constexpr double SAME = 1e-3;  // of a radius: as exact as a ball touches what lies beside it

class LeaningRounds {
 public:
  explicit LeaningRounds(FaceChanges& changes) : _Changes(changes) {}
  ~LeaningRounds() {
    if (_IsDone) return;
    for (const int face : _Placed) _Changes.Drop(face);
  }
  bool Roll();

 private:
  // What a ball touches on its way, and how far its centre lies from that.
  struct Side {
    int face;
    // Where on the face the search for its nearest point begins: at the middle of one of its
    // edges.
    gp_Pnt2d hint;
    // The sign tells on which side of the face the centre lies. Zero for free-form rounds, where
    // the face alone matters.
    double beside;
  };
  using Sides = std::vector<Side>;

  double RadiusOf(int face);
  // Has a change or is to get one, so that a round touching it has to go along.
  bool HasGone(int face) const { return _Changes.Of(face) || _Rounds.contains(face) || _Patches.contains(face); }
  bool EndsAt(int link, int round);
  Sides SidesOf(int round);
  void AppendTouched(const gp_Pnt& centre, double radius, int link, int face, Sides& sides);
  Sides SidesOfBall(int ball);
  bool FindRounds();
  bool AddBeside(int face);
  std::optional<gp_Pnt> CentreBeside(const Sides& sides, const gp_Pnt& centre);
  bool Place(int round);
  gp_Ax3 FrameOfBall(const gp_Sphere& old, const Sides& sides, const gp_Pnt& centre);
  bool PlaceBall(int round, const Sides& sides);
  bool PlaceCylinder(int round, const Sides& sides);
  bool PlaceRing(int round, const Sides& sides);
  void Set(int round, const Handle(Geom_Surface) & next, const gp_Ax3& from, const gp_Ax3& to);

  FaceChanges& _Changes;
  std::map<int, Sides> _Rounds;  // that have to go along
  // The placed ones are kept both for the order in Roll and for the destructor.
  std::set<int> _Patches, _Placed;
  bool _IsDone = false;
};

// Zero stands for not round: for cones, and for free forms in which RadiusOfRound finds no radius.
double LeaningRounds::RadiusOf(int face) {
  const TopoDS_Face& round = _Changes.graph.Face(face);
  if (_Changes.IsFreeForm(face)) return RadiusOfRound(_Changes, face).value_or(0);
  return _Changes.OldSheetOf(face).Type() == GeomAbs_Cone ? 0
                                                          : TubeAt(_Changes.OldSheetOf(face), InnerPoint(round)).radius;
}

// Adds a face once, if the ball touches it. With a radius of 5 and a measured distance of -5.002,
// the difference of 0.002 is within 0.005, and -5 is stored: the sign as measured, the radius
// exact.
void LeaningRounds::AppendTouched(const gp_Pnt& centre, double radius, int link, int face, Sides& sides) {
  const gp_Pnt2d hint = _Changes.OldParameter(link, face, 0.5);
  const double beside = _Changes.OldSheetOf(face).FootNear(centre, hint).distance;
  const auto isKnown = [&](const Side& side) { return side.face == face; };
  if (std::abs(std::abs(beside) - radius) < std::max(SAME * radius, LengthTolerance / 10) &&
      std::ranges::none_of(sides, isKnown))
    sides.push_back({face, hint, std::copysign(radius, beside)});
}

// Whether a round ends at an edge, instead of touching one of its sides there.
bool LeaningRounds::EndsAt(int link, int round) {
  // The edge is taken as straight between 0.49 and 0.51 of its length. STEEP is a cosine, at about
  // 45 degrees: below it the edge runs across the tube, and so the round ends there.
  constexpr double STEEP = 0.7, BESIDE = 0.01;
  const Sheet& sheet = _Changes.OldSheetOf(round);
  // A ball has no direction to run in, so its edges all count as ends.
  if (sheet.Type() == GeomAbs_Sphere) return true;
  const gp_Dir edge(gp_Vec(_Changes.OldPoint(link, 0.5 - BESIDE), _Changes.OldPoint(link, 0.5 + BESIDE)));
  if (!_Changes.IsFreeForm(round)) return std::abs(TubeAt(sheet, _Changes.OldPoint(link, 0.5)).along.Dot(edge)) < STEEP;
  // A free form has no axis to ask. Of its two main curvatures, the one nearer to 1 / radius is
  // that of the ball, so an edge in this direction goes across the round.
  const SurfacePoint at = EvaluateFace(_Changes.graph.Face(round), _Changes.OldParameter(link, round, 0.5));
  const double bend = 1 / RadiusOf(round);
  const auto off = [&](int i) { return std::abs(std::abs(at.curvature[i]) - bend); };
  return std::abs(at.direction[off(1) < off(0)].Dot(edge)) > STEEP;
}

LeaningRounds::Sides LeaningRounds::SidesOf(int round) {
  if (_Changes.OldSheetOf(round).Type() == GeomAbs_Sphere) return SidesOfBall(round);
  Sides sides;
  const double radius = RadiusOf(round);
  for (const auto [link, next] : _Changes.Around(round)) {
    if (next < 0 || !_Changes.IsSmooth(link) || EndsAt(link, round)) continue;
    // Radii are compared only if one of the two is a free form; 0 skips the test. To a free-form
    // round of radius 3, neighbours of 2 or 3 are no sides, but one of 5 is.
    const double other = _Changes.IsFreeForm(round) || _Changes.IsFreeForm(next) ? RadiusOf(next) : 0;
    if (other && other < (1 + SAME) * radius) continue;  // the smaller ball rolls along the larger one
    if (_Changes.IsFreeForm(round)) {
      // Needs no hint or distance, as RollAlongSides is given just the round and its radius.
      sides.push_back({next, {}, 0});
      continue;
    }
    // Of two simple forms, the neighbour is a side only where this round is the tube of their
    // contact.
    const Contact contact = ContactOf(_Changes, link, 0.5);
    if (contact.joint || contact.tube != round || !contact.side) continue;
    AppendTouched(TubeAt(_Changes.OldSheetOf(round), _Changes.OldPoint(link, 0.5)).centre, radius, link, next, sides);
  }
  return sides;
}

// A ball between rounds touches what these run along.
LeaningRounds::Sides LeaningRounds::SidesOfBall(int ball) {
  // What the ball touches may meet it at a mere corner, without a common edge. So this goes from
  // the corners of the ball along the edges there to the faces on both sides of them.
  const gp_Sphere sphere = _Changes.OldSheetOf(ball).Adaptor().Sphere();
  Sides sides;
  for (const int border : _Changes.graph.LinksOf(ball))
    for (const TopoDS_Vertex& corner : _Changes.EndsOf(border))
      for (const int link : _Changes.graph.LinksAt(corner))
        for (const int face : {_Changes.Link(link).first, _Changes.Link(link).second}) {
          if (face < 0 || face == ball || !_Changes.Bounds(link, face)) continue;
          const double radius = RadiusOf(face);
          // Rounds of the same radius would pass the distance test as well, but they roll the same
          // ball and do not tell where it stops.
          if (radius && std::abs(radius - sphere.Radius()) < SAME * radius) continue;
          AppendTouched(sphere.Location(), sphere.Radius(), link, face, sides);
        }
  return sides;
}

// Takes in the smooth neighbours of one moved face. A round joins when at least one side that it
// touches has gone. One that is refused now is asked again in the next pass of FindRounds, when
// more may have gone.
bool LeaningRounds::AddBeside(int face) {
  bool hasAdded = false;
  for (const auto [link, next] : _Changes.Around(face)) {
    if (next < 0 || HasGone(next) || !_Changes.IsSmooth(link)) continue;
    const bool isRound = RadiusOf(next) > 0;
    if (!isRound && !_Changes.IsFreeForm(next)) continue;
    if (!isRound) {
      // Beside a round, a patch joins only where the round ends; beside other faces it joins
      // anyway. The insertion stands before hasAdded, so that it also happens when something was
      // added earlier.
      hasAdded = ((!_Rounds.contains(face) || EndsAt(link, face)) && _Patches.insert(next).second) || hasAdded;
      continue;
    }
    const Sides sides = SidesOf(next);
    if (std::ranges::none_of(sides, [&](const Side& side) { return HasGone(side.face); })) continue;
    _Rounds.emplace(next, sides);
    hasAdded = true;
  }
  return hasAdded;
}

// Spreads from the changed faces until a pass adds nothing. Faces that have gone are not added
// again, so this comes to an end; with more than 200 rounds it gives up.
bool LeaningRounds::FindRounds() {
  constexpr size_t MOST = 200;
  std::set<int> known;
  for (const auto& [face, change] : _Changes.All()) known.insert(face);
  for (bool goesOn = true; goesOn;) {
    goesOn = false;
    for (const int face : std::set(known)) goesOn = AddBeside(face) || goesOn;
    for (const auto& [round, sides] : _Rounds) known.insert(round);
    known.insert(_Patches.begin(), _Patches.end());
    if (_Rounds.size() > MOST) return false;
  }
  return !_Rounds.empty();
}

// Looks, from the old centre, for a point at the signed distance from each side. It asks for the
// new surfaces, so sides that are rounds themselves must have been placed before.
std::optional<gp_Pnt> LeaningRounds::CentreBeside(const Sides& sides, const gp_Pnt& centre) {
  std::vector<SheetNear> sheets;
  for (const auto& [face, hint, beside] : sides) sheets.push_back({&_Changes.SheetOf(face), hint, beside});
  return MeetingPoint(centre, sheets, {}, TOUCHES);
}

// Points of the face are carried by the rigid move from one frame to the other, so both frames
// have to sit at matching places of the old and the new round.
void LeaningRounds::Set(int round, const Handle(Geom_Surface) & next, const gp_Ax3& from, const gp_Ax3& to) {
  gp_Trsf way;
  way.SetDisplacement(from, to);
  _Changes.Set(round,
               {{next, {}}, [way](const gp_Pnt& point) { return point.Transformed(way); }, false, {}, false, true});
}

// With its poles and its seam where they were between the places that it touches: a pole on a corner has to stay there.
gp_Ax3 LeaningRounds::FrameOfBall(const gp_Sphere& old, const Sides& sides, const gp_Pnt& centre) {
  // Reads the first three sides; PlaceBall makes sure that there are as many.
  constexpr double FLAT = 1e-3;
  gp_Mat before, now;
  for (int i = 1; i <= 3; i++) {
    const auto& [face, hint, beside] = sides[i - 1];
    const auto towards = [&](const Sheet& sheet, const gp_Pnt& from) {
      return gp_Vec(from, sheet.FootNear(from, hint).point).XYZ() / old.Radius();
    };
    before.SetCol(i, towards(_Changes.OldSheetOf(face), old.Location()));
    now.SetCol(i, towards(_Changes.SheetOf(face), centre));
  }
  gp_Ax3 frame = old.Position();
  frame.SetLocation(centre);
  // Three directions almost in one plane have a determinant near zero and give no usable inverse.
  // The frame is then shifted without a turn.
  if (std::abs(before.Determinant()) < FLAT || std::abs(now.Determinant()) < FLAT) return frame;
  // Takes the three old directions to the new ones. If the angles between the sides have changed,
  // this is no pure turn, but gp_Ax3 makes the axes square again.
  const gp_Mat turn = now * before.Inverted();
  gp_Ax3 turned(centre, frame.Direction().XYZ() * turn, frame.XDirection().XYZ() * turn);
  // The constructor gives a right-handed frame, so a left-handed one has to be turned back into
  // such.
  if (!frame.Direct()) turned.YReverse();
  return turned;
}

bool LeaningRounds::PlaceBall(int round, const Sides& sides) {
  const gp_Sphere old = _Changes.OldSheetOf(round).Adaptor().Sphere();
  // It takes three distances to fix a centre; with fewer it could slide.
  const auto centre = sides.size() < 3 ? std::nullopt : CentreBeside(sides, old.Location());
  if (!centre) return false;
  const gp_Ax3 position = FrameOfBall(old, sides, *centre);
  Set(round, new Geom_SphericalSurface(position, old.Radius()), old.Position(), position);
  return true;
}

// Turned with its edge, where that is still straight.
bool LeaningRounds::PlaceCylinder(int round, const Sides& sides) {
  const gp_Cylinder old = _Changes.OldSheetOf(round).Adaptor().Cylinder();
  const FaceRange range(_Changes.graph.Face(round));
  const gp_Vec along = old.Axis().Direction();
  // V is the length along the axis from its location: with a face from 2 to 10, the searches begin
  // at 2, 6 and 10.
  const auto centreAt = [&](double share) {
    return CentreBeside(sides, old.Location().Translated(along * (range.v1 + share * (range.v2 - range.v1))));
  };
  const auto first = centreAt(0), middle = centreAt(0.5), last = centreAt(1);
  if (!first || !middle || !last) return false;
  const gp_Vec way(*first, *last);
  // The middle centre has to lie on the line between the others. If the path is bent or runs
  // backwards, Place goes on to RollAlongSides.
  if (way.Magnitude() < LengthTolerance || way.Dot(along) < 0 ||
      gp_Vec(*first, *middle).Crossed(way.Normalized()).Magnitude() > TOUCHES)
    return false;
  gp_Ax3 from = old.Position(), to = from.Transformed(TurnOf(along, way));
  // Both frames sit halfway along the round, so that its points are carried relative to the
  // middle.
  from.SetLocation(old.Location().Translated(along * (range.v1 + range.v2) / 2)), to.SetLocation(*middle);
  Set(round, new Geom_CylindricalSurface(to, old.Radius()), from, to);
  return true;
}

// Around a round upright that still stands square to the other side.
bool LeaningRounds::PlaceRing(int round, const Sides& sides) {
  const gp_Torus old = _Changes.OldSheetOf(round).Adaptor().Torus();
  const FaceRange range(_Changes.graph.Face(round));
  const gp_Ax3 from = old.Position();
  // Five places on the circle in the middle of the tube, evenly over what the face covers: for a
  // quarter from 0 to 90 degrees, at 0, 22.5, 45, 67.5 and 90. The ball is settled anew from each.
  std::vector<gp_Pnt> before, now;
  for (const double share : {0., 0.25, 0.5, 0.75, 1.}) {
    const double turn = range.u1 + share * (range.u2 - range.u1);
    before.push_back(from.Location().Translated(
        (gp_Vec(from.XDirection()) * std::cos(turn) + gp_Vec(from.YDirection()) * std::sin(turn)) * old.MajorRadius()));
    const auto centre = CentreBeside(sides, before.back());
    if (!centre) return false;
    now.push_back(*centre);
  }
  const gp_Vec first(now[2], now[0]), last(now[2], now[4]), up = first.Crossed(last);
  if (up.Magnitude() < TOUCHES) return false;
  const gp_Vec middle = (last.Crossed(up) * first.SquareMagnitude() + up.Crossed(first) * last.SquareMagnitude()) /
                        (-2 * up.SquareMagnitude());
  const gp_Pnt location = now[2].Translated(middle);
  gp_Dir axis(up);
  // Keeps the axis pointing to its old side, so that U runs the same way around.
  if (axis.Dot(from.Direction()) < 0) axis.Reverse();
  const auto isOnRing = [&](const gp_Pnt& centre) {
    const gp_Vec out(location, centre);
    return std::abs(out.Magnitude() - old.MajorRadius()) < TOUCHES && std::abs(out.Dot(axis)) < TOUCHES;
  };
  if (!std::ranges::all_of(now, isOnRing)) return false;
  gp_Ax3 to = from.Transformed(TurnOf(from.Direction(), axis));
  to.SetLocation(location);
  Set(round, new Geom_ToroidalSurface(to, old.MajorRadius(), old.MinorRadius()), from, to);
  return true;
}

// A refusal here ends the whole Roll and not just the work on this round.
bool LeaningRounds::Place(int round) {
  constexpr double OPPOSITE = 5 * std::numbers::pi / 6;  // between such sides it would get wider
  const Sides& sides = _Rounds.at(round);
  for (const Side& one : sides)
    for (const Side& other : sides) {
      const Sheet &first = _Changes.SheetOf(one.face), &second = _Changes.SheetOf(other.face);
      if (_Changes.IsFreeForm(round) || first.Type() != GeomAbs_Plane || second.Type() != GeomAbs_Plane) continue;
      // The sign of beside makes the normals comparable, whichever way the planes were built. More
      // than 150 degrees apart, the two sides face each other.
      const gp_Vec out = gp_Vec(first.Adaptor().Plane().Axis().Direction()) * std::copysign(1, one.beside),
                   next = gp_Vec(second.Adaptor().Plane().Axis().Direction()) * std::copysign(1, other.beside);
      if (out.Angle(next) > OPPOSITE) return false;
    }
  if (sides.size() < 2) return false;
  const GeomAbs_SurfaceType type = _Changes.OldSheetOf(round).Type();
  // A ball has no second way, while a cylinder or a ring that cannot stay one is rolled along its
  // sides instead.
  if (type == GeomAbs_Sphere) return PlaceBall(round, sides);
  if (type == GeomAbs_Cylinder && PlaceCylinder(round, sides)) return true;
  if (type == GeomAbs_Torus && PlaceRing(round, sides)) return true;
  return RollAlongSides(_Changes, round, RadiusOf(round));
}

bool LeaningRounds::Roll() {
  if (!FindRounds()) return false;
  const auto isSettled = [&](const Side& side) { return !_Rounds.contains(side.face) || _Placed.contains(side.face); };
  // Each pass places rounds whose sides are settled, so one that runs along another comes after
  // it. Rounds that wait for each other are not reached; then the counts below differ and the
  // whole fails.
  for (bool goesOn = true; goesOn;) {
    goesOn = false;
    for (const auto& [round, sides] : _Rounds) {
      if (_Placed.contains(round) || !std::ranges::all_of(sides, isSettled)) continue;
      if (!Place(round)) return false;
      _Placed.insert(round);
      goesOn = true;
    }
  }
  return _IsDone = _Placed.size() == _Rounds.size() && (_Patches.empty() || ShapePatches(_Changes, _Patches));
}

}  // namespace

bool RollRoundsOfLeaningSides(FaceChanges& changes) {
  const auto& all = changes.All();
  const auto isFlat = [&](const auto& each) {  // a draft takes all walls of a slot along instead
    return (each.second.motion || changes.bevels.contains(each.first)) && changes.IsFlat(each.first) &&
           changes.SheetOf(each.first).Type() == GeomAbs_Plane;
  };
  const auto leans = [&](const auto& each) {
    const auto directionOf = [](const Sheet& flat) { return flat.Adaptor().Plane().Axis().Direction(); };
    // Opposite normals are parallel too, so a plane that is merely flipped does not lean.
    return !directionOf(changes.SheetOf(each.first)).IsParallel(directionOf(changes.OldSheetOf(each.first)), LEVEL);
  };
  // Where planes have only shifted, this ends before a round is touched.
  return std::ranges::all_of(all, isFlat) && std::ranges::any_of(all, leans) && LeaningRounds(changes).Roll();
}

}  // namespace kernel
