#include "TangencyKernel.h"

#include "AxialPlaces.h"
#include "Cells.h"
#include "EndsKernel.h"
#include "FaceRange.h"
#include "Followers.h"
#include "GainKernel.h"
#include "OpenRounds.h"
#include "OrNoneKernel.h"
#include "PartedRounds.h"
#include "PatchKernel.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double FARTHEST = 4;  // times its misfit that a follower may go
constexpr double ASTRAY = 2.2;  // times the first misfit; the halves of a rim set out from each other, to twice that
constexpr size_t MOST_PATCHES = 40;

// Radii that keep their value keep it exactly.
double Clean(double change) {
  return std::abs(change) < 1e-10 ? 0 : change;
}

}  // namespace

// A bent side that runs on from a changed face and from nothing else is no fillet. Shifted, it would leave a wall
// thicker here and thinner there: it grows evenly.
bool Followers::Grow(int face, int link) {
  const Sheet& old = _Changes.OldSheetOf(face);
  const int flat = _Changes.graph.Across(link, face);
  const FaceChange* leader = _Changes.Of(flat);
  if (_Changes.IsFlat(face) || !leader || !_Changes.IsFlat(flat) || !leader->IsShift()) return false;
  for (const auto [other, next] : _Changes.Around(face)) {
    if (next < 0) return false;                        // it may have run on from what is missing there
    if (_Changes.bevels.contains(next)) return false;  // it leads on to that
    if (const FaceChange* beside = _Changes.Of(next);
        (_Changes.IsNearlySmooth(other) || _Changes.IsFolded(other)) && (!beside || beside->motion != leader->motion))
      return false;
  }
  const gp_Pnt2d at = _Changes.OldParameter(link, face, 0.5);
  const double growth =
      gp_Vec(old.FootNear(_Changes.OldPoint(link, 0.5), at).normal).Dot(leader->motion->TranslationPart());
  const BorderPlaces known(_Changes, face);
  const auto carry = [old, growth, known](const gp_Pnt& point) {
    return point.Translated(gp_Vec(old.FootNear(point, known.Nearest(point)).normal) * growth);
  };
  _Changes.Set(face, {{GrownSurface(old.Surface(), growth, at), {}}, carry, true, {}});
  _Grown.insert(face);
  return true;
}

// The changed piece of a flat side that a rib below its round has parted: all pieces go together. Those beside a groove
// do not. Else -1.
int Followers::OtherPieceOf(int face) const {
  if (!_Changes.IsFlat(face)) return -1;
  const auto outOf = [&](int side) { return PlaneNear(_Changes.graph.Face(side)).Axis().Direction(); };
  const auto endsAtRib = [&](int side) {
    return std::ranges::any_of(_Changes.graph.LinksOf(side), [&](int link) {
      return _Changes.Link(link).second >= 0 && BendAt(_Changes.graph, link) < -SmoothAngle;
    });
  };
  for (const auto& [piece, change] : _Changes.All())
    if (change.motion && !_Drifts.contains(piece) && _Changes.IsFlat(piece) &&
        OnSameSurface(_Changes.graph.Face(piece), _Changes.graph.Face(face)) && outOf(piece).Dot(outOf(face)) > 0 &&
        endsAtRib(piece) && endsAtRib(face))
      return piece;
  return -1;
}

// A new follower starts out the way its neighbour went; from there the rest is found.
void Followers::Add(int face, int link) {
  if (_Changes.Of(face)) return;
  const int otherPiece = OtherPieceOfRound(_Changes.graph, face);
  const bool isParted = otherPiece >= 0 && !_Changes.Of(otherPiece);
  if (!isParted && Grow(face, link)) return;
  if (const int piece = OtherPieceOf(face); piece >= 0) {
    _Changes.Set(face, FaceChange(*_Changes.Of(piece)));
    _Grown.insert(face);
    return;
  }
  if (_Freedom == Freedom::Ends && IsEnd(face)) return Turn(face);
  const int neighbour = _Changes.graph.Across(link, face);
  const gp_Pnt point = _Changes.OldPoint(link, 0.5);
  Drift& drift = _Drifts[face];
  drift.shift = gp_Vec(point, _Changes.Carry(neighbour, point));
  const Contact contact = ContactOf(_Changes, link, 0.5);
  const bool slides = _Changes.IsFlat(neighbour);
  // What somebody shifts may have others shifted the same way. Else only how far it pushes counts.
  const FaceChange* leader = _Drifts.contains(neighbour) ? nullptr : _Changes.Of(neighbour);
  const bool isShifted = leader && leader->motion && leader->motion->Form() == gp_Translation;
  // A free form between rounds goes with them as one piece, but slides around a ring.
  const bool isPiece = _Drifts.contains(neighbour) && _Changes.OldSheetOf(neighbour).Type() != GeomAbs_Torus &&
                       _Changes.IsFreeForm(face);
  if (!isShifted && !isPiece && (slides || (contact.tube == neighbour && !contact.joint))) {
    const gp_Vec normal = OutwardNormal(_Changes.graph.Face(neighbour), point);
    drift.shift = normal * normal.Dot(drift.shift);
  }
  drift.shift = Across(_Changes.OldSheetOf(face), drift.shift);
  if (_Freedom >= Freedom::Widening && !isShifted) WidenWith(neighbour, face, point);
  _Changes.Set(face, Drifted(_Changes.OldSheetOf(face), drift));
  if (!isParted) return;
  _Pieces[otherPiece] = face;
  _Changes.Set(otherPiece, Drifted(_Changes.OldSheetOf(otherPiece), _Drifts[otherPiece] = Drift(drift)));
}

// A ring starts out wider or narrower, not aside, where its neighbour still turns about the same axis.
void Followers::WidenWith(int neighbour, int ring, const gp_Pnt& point) {
  const Sheet& sheet = _Changes.OldSheetOf(ring);
  const auto axis = AxisOf(sheet), other = AxisOf(_Changes.OldSheetOf(neighbour)),
             now = AxisOf(_Changes.SheetOf(neighbour));
  if (sheet.Type() != GeomAbs_Torus || !other || !now || !IsSameAxis(*axis, *other) || !IsSameAxis(*axis, *now)) return;
  const gp_Vec along(axis->Direction()), away(axis->Location(), point), out = away - along * away.Dot(along);
  Drift& drift = _Drifts[ring];
  drift.widening = drift.shift.Dot(out) / out.Magnitude();
  drift.shift -= out * (drift.widening / out.Magnitude());
}

bool Followers::MayFollow(int face, int other, bool continues) const {
  if (_Changes.Of(face) || _Changes.bevels.contains(face)) return false;
  if (continues) return true;
  if (_Changes.IsFlat(face)) return OtherPieceOf(face) >= 0;
  const bool besideChange = _Changes.Of(other) && !_Drifts.contains(other);
  return besideChange || _Freedom >= Freedom::Supports;
}

std::set<int> Followers::PiecesOf(int face) const {
  return NumbersOf(_Changes.graph, ContinuedFace(_Changes.graph, _Changes.graph.Face(face)));
}

// How far a cylinder turns between those that it touches, with all its pieces.
double Followers::TurnOf(int face) {
  std::vector<gp_Dir> normals;
  const std::set<int> pieces = PiecesOf(face);
  for (int piece : pieces)
    for (int link : _Changes.graph.LinksOf(piece))
      if (_Changes.IsSmooth(link) && !pieces.contains(_Changes.graph.Across(link, piece)))
        normals.push_back(OutwardNormal(_Changes.graph.Face(piece), _Changes.OldParameter(link, piece, 0.5)));
  double turn = 0;
  for (const gp_Dir& one : normals)
    for (const gp_Dir& other : normals) turn = std::max(turn, one.Angle(other));
  return turn;
}

// How far a cylinder or a cone runs around its axis, with all its pieces.
double Followers::SweepOf(int face) {
  constexpr int STEPS = 72;
  const gp_Ax1 axis = *AxisOf(_Changes.OldSheetOf(face));
  const gp_Ax2 frame(axis.Location(), axis.Direction());
  std::set<int> around;
  for (int piece : PiecesOf(face)) {
    const FaceRange range(_Changes.graph.Face(piece));
    for (double share = 0.5 / STEPS; share < 1; share += 1. / STEPS) {
      const double angle = AngleAbout(frame, PointAt(_Changes.graph.Face(piece), range.At(share, 0.5)));
      around.insert(int(std::floor(angle / (2 * std::numbers::pi) * STEPS)));
    }
  }
  return 2 * std::numbers::pi * double(around.size()) / STEPS;
}

bool Followers::IsEnd(int face) {
  constexpr double OPPOSITE = 5 * std::numbers::pi / 6;  // at least
  const GeomAbs_SurfaceType type = _Changes.OldSheetOf(face).Type();
  if (type == GeomAbs_Cylinder && TurnOf(face) > OPPOSITE) return true;
  if (type != GeomAbs_Cylinder && type != GeomAbs_Cone) return false;
  const double sweep = SweepOf(face);
  return sweep > OPPOSITE && sweep < 2 * std::numbers::pi - SmoothAngle;
}

// Takes together what runs on smoothly around one axis, so that a groove in a round end keeps its profile.
void Followers::Turn(int lead) {
  const gp_Ax1 axis = *AxisOf(_Changes.OldSheetOf(lead));
  std::vector<int> found = {lead};
  for (size_t i = 0; i < found.size(); i++) {
    const int face = found[i];
    _Leads[face] = lead, _Drifts[face] = {};
    _Changes.Set(face, Drifted(_Changes.OldSheetOf(face), {}));
    for (const auto [link, next] : _Changes.Around(face)) {
      if (!_Changes.IsSmooth(link) || std::ranges::find(found, next) != found.end() || _Leads.contains(next) ||
          (_Changes.Of(next) && !_Drifts.contains(next)))
        continue;
      if (const auto other = AxisOf(_Changes.OldSheetOf(next)); other && IsSameAxis(axis, *other))
        found.push_back(next);
    }
  }
}

// A shallow round between two sides, or the fillet along it.
bool Followers::IsBend(int face) {
  constexpr double SHALLOW = std::numbers::pi / 18;
  const Sheet& sheet = _Changes.OldSheetOf(face);
  if (sheet.Type() == GeomAbs_Cylinder) {
    const double turn = TurnOf(face);
    return turn > SmoothAngle && turn < SHALLOW;
  }
  return sheet.Type() == GeomAbs_Torus && std::ranges::any_of(_Changes.graph.LinksOf(face), [&](int link) {
           const int other = _Changes.graph.Across(link, face);
           return _Changes.IsSmooth(link) && _Changes.OldSheetOf(other).Type() == GeomAbs_Cylinder &&
                  IsSameAxis(*AxisOf(sheet), *AxisOf(_Changes.OldSheetOf(other))) && IsBend(other);
         });
}

// Fillets that lead from a face that moves to one that stays.
bool Followers::Bend(const std::vector<Row>& rows, const std::vector<double>& rest, double least) {
  if (!_Changes.rules.shapesBends) return false;
  const size_t before = _Bent.size();
  for (size_t i = 0; i < rows.size(); i++)
    for (const auto& [face, slope] : rows[i].slopes)
      if (std::abs(rest[i]) > least && _Changes.OldSheetOf(face).Type() == GeomAbs_Torus && !_Leads.contains(face))
        _Bent.insert(face);
  for (int face : _Bent)
    if (_Drifts.erase(face)) _Changes.Drop(face);
  return _Bent.size() > before;
}

// A free-form face that runs on smoothly into several others. A wall that stands along a move stays as it is.
bool Followers::IsPatch(int face) {
  if (!_WithPatches || face < 0 || _Changes.Of(face)) return false;
  if (_Changes.rules.shapesBends && (_Bent.contains(face) || IsBend(face))) return true;
  const Sheet& sheet = _Changes.OldSheetOf(face);
  if (!_Changes.IsFreeForm(face)) return false;
  const auto isPushed = [&](int link) {
    const int other = _Changes.graph.Across(link, face);
    const FaceChange* beside = _Changes.Of(other);
    if (!beside || !_Changes.IsSmooth(link)) return false;
    const bool slides =
        _Drifts.contains(other) && (_Changes.OldSheetOf(other).Type() == GeomAbs_Sphere || IsOverLedge(other));
    return !slides && !(beside->motion && RunsAlong(sheet, *beside->motion));
  };
  if (!StraightWaysOf(sheet).empty() && std::ranges::none_of(_Changes.graph.LinksOf(face), isPushed)) return false;
  std::set<int> beside;
  for (int link : _Changes.graph.LinksOf(face))
    if (_Changes.IsSmooth(link) || _Changes.IsNearlySmooth(link)) beside.insert(_Changes.graph.Across(link, face));
  return beside.size() > 1;
}

// Those beside a changed face; where they alone can't get smooth, the next ones as well.
bool Followers::FitPatches() {
  std::set<int> patches;
  const auto addBeside = [&](int face) {
    for (const auto [link, other] : _Changes.Around(face))
      if (_Changes.IsSmooth(link) && IsPatch(other)) patches.insert(other);
  };
  for (const auto& [face, change] : _Changes.All()) addBeside(face);
  if (patches.empty()) return true;
  if (_Changes.rules.shapesBends)
    for (int face : std::set(patches)) addBeside(face);
  constexpr int MOST_RINGS = 3;
  size_t before = 0;
  for (int ring = 0; ring < MOST_RINGS && before < patches.size() && patches.size() < MOST_PATCHES; ring++) {
    if (ShapePatches(_Changes, patches)) return true;
    before = patches.size();
    for (int face : std::set(patches)) addBeside(face);
  }
  _HasUnfitPatches = true;
  return false;
}

// A round at the foot of a step may run on into the one at its head, with nothing of the wall left between them. When
// the foot moves away from the head, the wall has to come back: the rounds alone would cut in below it.
bool Followers::PartFromRounds() {
  const auto leavesWall = [&](int round, int link, const gp_Dir& out, double way) {
    const int head = _Changes.graph.Across(link, round);
    if (head < 0 || _Changes.Of(head) || !_Changes.IsSmooth(link)) return false;
    const gp_Pnt point = _Changes.OldPoint(link, 0.5);
    const Tube below = TubeAt(_Changes.OldSheetOf(round), point), above = TubeAt(_Changes.OldSheetOf(head), point);
    const gp_Vec toBelow(point, below.centre), toAbove(point, above.centre);
    if (!below.radius || !above.radius || toBelow.Dot(toAbove) > -0.99 * below.radius * above.radius) return false;
    if (above.along.Magnitude() > 0.5 && above.along.IsParallel(out, SmoothAngle)) return false;  // the wall of a hole
    const bool isUpright = std::abs(toBelow.Dot(out)) < 1e-3 * below.radius;
    const TopoDS_Face& face = _Changes.graph.Face(round);
    return isUpright && way * gp_Vec(point, InnerPoint(face)).Dot(out) > 0;
  };
  for (const auto& [round, drift] : _Drifts)
    for (const auto [foot, ground] : _Changes.Around(round)) {
      if (ground < 0 || _Drifts.contains(ground) || !_Changes.Of(ground) || !_Changes.IsSmooth(foot) ||
          !_Changes.IsFlat(ground))
        continue;
      const gp_Pnt point = _Changes.OldPoint(foot, 0.5);
      const gp_Dir out = OutwardNormal(_Changes.graph.Face(ground), point);
      const double way = gp_Vec(point, _Changes.Carry(ground, point)).Dot(out);
      for (int link : _Changes.graph.LinksOf(round))
        if (std::abs(way) > TOUCHES && leavesWall(round, link, out, way)) return true;
    }
  return false;
}

// Times its misfit that a follower may go by itself. A round between two sides that hardly bend slides far along them.
double Followers::FarthestOf(int face) {
  constexpr double SHALLOW = std::numbers::pi / 6;
  const Sheet& sheet = _Changes.OldSheetOf(face);
  if (sheet.Type() == GeomAbs_Cone) return FARTHEST / SlantOf(sheet);  // the flatter, the farther ramps go beside it
  if (sheet.Type() != GeomAbs_Cylinder) return FARTHEST;
  const double turn = TurnOf(face);
  return turn > SHALLOW ? FARTHEST : FARTHEST / std::max(2 * std::sin(turn), SmoothAngle);
}

// Whether something has come along that only free forms lead to, as a bore does whose mouth is rounded. It stays, where
// the mouth can be shaped anew.
bool Followers::PullThroughFreeForms() const {
  std::set<int> reached;
  std::vector<int> open;
  for (const auto& [face, change] : _Changes.All())
    if (!_Drifts.contains(face)) open.push_back(face), reached.insert(face);
  while (!open.empty()) {
    const int face = open.back();
    open.pop_back();
    for (int next : _Changes.graph.NeighboursOf(face))
      if (_Drifts.contains(next) && !_Changes.IsFreeForm(next) && reached.insert(next).second) open.push_back(next);
  }
  return std::ranges::any_of(_Drifts, [&](const auto& each) {
    return _Changes.Of(each.first) && !_Changes.IsFreeForm(each.first) && !reached.contains(each.first);
  });
}

bool Followers::Finish(double misfit) {
  if (PartFromRounds()) return false;
  // Both ends of a slot touch its sides, which now lean a little, where these are as far apart as before: in one place.
  const auto ranOff = [&](const auto& each) {
    const double way = each.second.shift.Magnitude() - TOUCHES;
    const std::vector<int>& borders = _Changes.graph.LinksOf(each.first);
    return way > FarthestOf(each.first) * misfit && std::ranges::none_of(borders, [&](int link) {  // nor taken along
             const int other = _Changes.graph.Across(link, each.first);
             return _Changes.IsSmooth(link) && _Drifts.contains(other) && way < FarthestOf(other) * misfit;
           });
  };
  if (std::ranges::any_of(_Drifts, ranOff)) return false;
  for (const auto& [face, drift] : _Drifts)
    if (drift.shift.Magnitude() + std::abs(drift.widening) + std::abs(drift.thickening) < TOUCHES) _Changes.Drop(face);
  if (!_WithPatches && !_MayPull && PullThroughFreeForms()) return !(_HavePulled = true);
  KeepHalvesAlike();
  TakePiecesAlong();
  return _Done = !_WithPatches || FitPatches();
}

// The halves of a round around a rim have found the same place, up to the last digits: they are one surface still.
void Followers::KeepHalvesAlike() {
  const auto positionOf = [&](int face) { return _Changes.OldSheetOf(face).Adaptor().Torus().Position(); };
  for (const auto& [face, drift] : _Drifts)
    for (const auto [link, other] : _Changes.Around(face)) {
      const auto half = _Drifts.find(other);
      if (other <= face || half == _Drifts.end() || !_Changes.Of(face) || !_Changes.Of(other) ||
          _Changes.OldSheetOf(face).Type() != GeomAbs_Torus || _Changes.OldSheetOf(other).Type() != GeomAbs_Torus)
        continue;
      const gp_Ax3 one = positionOf(face), two = positionOf(other);
      const bool isHalf =
          one.Location().Distance(two.Location()) < TOUCHES && one.Direction().IsEqual(two.Direction(), TOUCHES) &&
          one.XDirection().IsEqual(two.XDirection(), TOUCHES) && one.Direct() == two.Direct() &&
          (drift.shift - half->second.shift).Magnitude() + std::abs(drift.widening - half->second.widening) +
                  std::abs(drift.thickening - half->second.thickening) <
              TOUCHES;
      if (!isHalf) continue;
      half->second = drift;
      FaceChange change = Drifted(_Changes.OldSheetOf(other), drift);
      const Support& support = _Changes.SupportOf(face);  // a copy of its own: one shared by both would have a seam
      change.support = {Handle(Geom_Surface)::DownCast(support.surface->Copy()), support.location};
      _Changes.Set(other, change);
    }
}

// What stands on a round may cut a piece off it that touches only one of the walls which they run along: it is still
// one round, also where that wall moves.
void Followers::TakePiecesAlong() {
  std::map<int, Drift> pieces;
  const auto smoothNeighbours = [&](int face) {
    std::set<int> neighbours;
    for (int link : _Changes.graph.LinksOf(face))
      if (_Changes.IsSmooth(link)) neighbours.insert(_Changes.graph.Across(link, face));
    return neighbours;
  };
  for (const auto& [face, drift] : _Drifts) {
    if (!_Changes.Of(face) || _Changes.OldSheetOf(face).Type() != GeomAbs_Cylinder) continue;
    const std::set<int> beside = smoothNeighbours(face);
    // A slot may cut the wall, too.
    const auto isOnWall = [&](int other) {
      return !_Changes.Of(other) && std::ranges::any_of(beside, [&](int wall) {
        return !_Changes.Of(wall) && OnSameSurface(_Changes.graph.Face(wall), _Changes.graph.Face(other));
      });
    };
    for (int piece = 0; piece < _Changes.graph.NbFaces(); piece++)
      if (!_Drifts.contains(piece) && (!_Changes.Of(piece) || _Grown.contains(piece)) &&
          OnSameSurface(_Changes.graph.Face(piece), _Changes.graph.Face(face)))
        if (const std::set<int> walls = smoothNeighbours(piece);
            walls.size() == 1 && std::ranges::all_of(walls, isOnWall))
          pieces[piece] = drift;
    for (int wall : beside)
      if (!_Drifts.contains(wall))
        for (int piece : smoothNeighbours(wall))
          if ((_Changes.Of(wall) ? _Grown.contains(piece) : !_Changes.Of(piece)) &&
              OnSameSurface(_Changes.graph.Face(piece), _Changes.graph.Face(face)) &&
              std::ranges::includes(beside, smoothNeighbours(piece)))
            pieces[piece] = drift;
  }
  for (const auto& [piece, drift] : pieces) _Changes.Set(piece, Drifted(_Changes.OldSheetOf(piece), drift));
  _Drifts.merge(pieces);
}

// What cannot be satisfied needs another face to move: first those that continue a follower.
bool Followers::AddFor(const std::vector<Row>& rows, const std::vector<double>& rest, double least) {
  bool added = false;
  for (bool continues : {true, false}) {
    for (size_t i = 0; i < rows.size(); i++) {
      if (rows[i].continues != continues || std::abs(rest[i]) < least) continue;
      const FaceGraph::Link& edge = _Changes.graph.Links()[rows[i].link];
      const bool first = MayFollow(edge.first, edge.second, continues),
                 second = MayFollow(edge.second, edge.first, continues);
      if (first) Add(edge.first, rows[i].link);
      if (second) Add(edge.second, rows[i].link);
      added = added || first || second;
    }
    if (added) break;
  }
  return added;
}

// As far as the equations tell each of them.
void Followers::GoOn(std::map<int, Unknowns>& moves) {
  for (auto& [face, drift] : _Drifts) {
    const Unknowns& move = moves[LeadOf(face)];
    drift.shift += gp_Vec(move(0), move(1), move(2));
    const bool isTurned = _Leads.contains(face) && _Changes.OldSheetOf(face).Type() != GeomAbs_Torus;
    (isTurned ? drift.thickening : drift.widening) +=
        Clean(move(3)) * (isTurned ? SlantOf(_Changes.OldSheetOf(face)) : 1);
    drift.thickening += Clean(move(4));
    _Changes.Set(face, Drifted(_Changes.OldSheetOf(face), drift));
  }
}

bool Followers::Find() {
  const double rough = _WithPatches ? LengthTolerance / 10 : 0;  // long chains of fillets do not close any better
  const double hopeless = _WithPatches                    ? 0.5
                          : _Freedom == Freedom::Widening ? 0.2
                                                          : 0.02;  // the share of misfits that a step leaves
  double first = 0;                                                // what the followers have to make good
  AddRoundsOverLedges();
  if (_WithPatches) AddBallsInCorners();
  for (int step = 0; step < 60; step++) {
    const std::vector<Row> rows = Rows();
    double worst = 0;
    for (const Row& row : rows) worst = std::max(worst, std::abs(row.misfit));
    if (step == 0) first = worst;
    if (worst < TOUCHES * 1e-2) return Finish(first);  // also without any smooth edge
    if (worst > ASTRAY * first) return false;          // ever more faces would go ever farther
    // Sides that nobody touched don't go along for what their rounds lack beside free forms.
    const double least = _Freedom >= Freedom::Supports ? std::min(1e-3 * first, LengthTolerance / 10)
                                                       : std::min(1e-4 * first, LengthTolerance / 20);
    // Wider tori may close what shifts alone leave open.
    const bool mayFitBetter = _Freedom < Freedom::Widening && std::ranges::any_of(_Drifts, [&](const auto& each) {
                                return _Changes.OldSheetOf(each.first).Type() == GeomAbs_Torus;
                              });
    const auto isSmall = [&](const Row& row) {
      return std::abs(row.misfit) < least + ToleranceAt(_Changes, row.link) + (mayFitBetter ? 0 : rough);
    };
    const auto isGiven = [&](const Row& row) {  // both faces are where they shall be
      const auto isPlaced = [&](int face) { return _Changes.Of(face) && !_Drifts.contains(face); };
      return isPlaced(_Changes.Link(row.link).first) && isPlaced(_Changes.Link(row.link).second);
    };
    if (step == 0)
      _AreHopeless = std::ranges::any_of(rows, [&](const Row& row) { return isGiven(row) && !isSmall(row); });
    if (_AreHopeless) return false;

    std::vector<double> rest;
    std::map<int, Unknowns> moves;
    Solve(rows, moves, rest);
    const double worstRest = std::abs(
        *std::max_element(rest.begin(), rest.end(), [](double a, double b) { return std::abs(a) < std::abs(b); }));

    if (worstRest > hopeless * worst && std::ranges::all_of(rows, isSmall)) return Finish(first);
    if (worstRest > std::max(hopeless * worst, rough)) {
      if (AddFor(rows, rest, 1e-3 * worst) || Bend(rows, rest, 0.5 * worstRest)) continue;
      // Rough rounds run on into each other no better, whoever else comes along.
      if (_Freedom < Freedom::Supports || worstRest > least) return false;
    }
    GoOn(moves);
  }
  return false;
}

// An undercut fills all the width between a collar and what lies opposite, and so do the two rounds of a plate whose
// edge is round all over.
static bool BordersOnHalfRing(FaceChanges& changes, int side) {
  const auto outOf = [&](int face) { return PlaneNear(changes.graph.Face(face)).Axis().Direction(); };
  const auto isRing = [&](int face) { return face >= 0 && changes.OldSheetOf(face).Type() == GeomAbs_Torus; };
  const auto endsOpposite = [&](int ring) {
    return std::ranges::any_of(changes.graph.LinksOf(ring), [&](int link) {
      const int other = changes.graph.Across(link, ring);
      return other >= 0 && changes.IsSmooth(link) && changes.IsFlat(other) &&
             outOf(other).IsOpposite(outOf(side), SmoothAngle);
    });
  };
  const auto hasRing = [&](int face, const auto& is) {
    return std::ranges::any_of(changes.graph.LinksOf(face), [&](int link) {
      const int ring = changes.graph.Across(link, face);
      return isRing(ring) && changes.IsSmooth(link) && is(ring);
    });
  };
  return hasRing(side, [&](int ring) { return endsOpposite(ring) || hasRing(ring, endsOpposite); });
}

// A round beside a flat side keeps its radius, whatever becomes of that. Bevels around a round end are none.
static bool MayGetThicker(FaceChanges& changes) {
  const auto runsOnIntoBevels = [&](int face) {
    return std::ranges::all_of(changes.graph.LinksOf(face), [&](int link) {
      const int next = changes.graph.Across(link, face);
      return next < 0 || changes.Of(next) || !changes.IsSmooth(link) || changes.OldSheetOf(next).Type() == GeomAbs_Cone;
    });
  };
  const auto& all = changes.All();
  const auto isFree = [&](int face) { return !changes.IsFlat(face) || BordersOnHalfRing(changes, face); };
  return std::ranges::any_of(all, [&](const auto& each) { return isFree(each.first); }) ||
         std::ranges::all_of(all, [&](const auto& each) { return runsOnIntoBevels(each.first); });
}

void LetSmoothNeighboursFollow(FaceChanges& changes) {
  TakeOpenRoundsAlong(changes);
  if (RollRoundsOfLeaningSides(changes)) return;
  OldContacts contacts(changes);
  bool areHopeless = false, havePulled = false;
  const auto succeeds = [&](Freedom freedom, bool withPatches, bool mayPull) {
    return OrNone([&] {  // where a radius runs out, the next try may leave it alone
      Followers followers(changes, contacts, freedom, withPatches, mayPull);
      const bool found = followers.Find();
      areHopeless = followers.AreHopeless();
      havePulled = havePulled || followers.HavePulled();
      return found || (followers.HaveUnfitPatches() && !changes.rules.shapesBends && !havePulled);
    });
  };
  using enum Freedom;
  const std::vector<Freedom> few = {Fillets, Ends};
  std::vector<Freedom> all = {Fillets, Widening, Supports, Ends};
  if (MayGetThicker(changes)) all.push_back(Radii);
  const int skipped = changes.foundIn ? 0 : changes.rules.triesToSkip;
  int tries = 0;
  for (const auto& [withPatches, mayPull] : {std::pair{false, false}, {true, false}, {false, true}}) {
    if (mayPull && !havePulled) break;
    areHopeless = false;
    for (const Freedom freedom : changes.rules.shapesBends ? few : all) {
      if (tries++ < skipped || areHopeless || (!withPatches && changes.rules.shapesBends) ||
          !succeeds(freedom, withPatches, mayPull))
        continue;
      if (!changes.foundIn) changes.foundIn = tries - 1;
      return;
    }
  }
  if (!changes.foundIn) changes.foundIn = 0;
  TaperRoundEnds(changes);
  LeanSidesBetweenRounds(changes);
}

}  // namespace kernel
