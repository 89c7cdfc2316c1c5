#include "CompanionsKernel.h"

#include <numbers>

#include "GainKernel.h"
#include "PartedRounds.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

std::shared_ptr<const gp_Trsf> ShiftOf(const FaceChanges& changes) {
  const auto& all = changes.All();
  if (all.empty() || !all.begin()->second.IsShift()) return {};
  const std::shared_ptr<const gp_Trsf> motion = all.begin()->second.motion;
  return std::ranges::all_of(all, [&](const auto& each) { return each.second.motion == motion; }) ? motion : nullptr;
}

namespace {

// Free forms run on into their neighbours no better than their makers needed.
bool RunsOn(FaceChanges& changes, int link) {
  const auto [first, second] = changes.SidesOf(link);
  const auto fills = [&](int face) {
    return face >= 0 && changes.graph.LinksOf(face).size() == 3 && FillsCorner(changes, face);
  };
  return changes.IsSmooth(link) ||
         ((changes.IsFreeForm(first) || changes.IsFreeForm(second)) && changes.IsNearlySmooth(link)) || fills(first) ||
         fills(second);
}

// Chains of bevels go round a bent border in pieces that turn by a few degrees.
bool TurnsALittle(FaceChanges& changes, int link) {
  constexpr double LITTLE = 6 * std::numbers::pi / 180;
  return changes.Link(link).second >= 0 && std::abs(BendAt(changes.graph, link)) < LITTLE;
}

// What fills the corner between rounds: it runs on smoothly all around, into three or more.
bool IsCorner(FaceChanges& changes, int face) {
  constexpr size_t LEAST = 3;
  const GeomAbs_SurfaceType type = changes.OldSheetOf(face).Type();
  if (type != GeomAbs_Sphere && type != GeomAbs_Torus && !changes.IsFreeForm(face)) return false;
  std::set<int> beside;
  for (int link : changes.graph.LinksOf(face)) {
    if (!RunsOn(changes, link)) return false;
    beside.insert(changes.graph.Across(link, face));
  }
  return beside.size() >= LEAST;
}

// Whether bevels meet in a face; one that they run along is none.
bool IsBetween(FaceChanges& changes, int face, const BevelSides& bevels) {
  const auto across = changes.graph.NeighboursOf(face);
  return std::ranges::count_if(std::set<int>(across.begin(), across.end()), [&](int other) {
           const auto bevel = bevels.find(other);
           return bevel != bevels.end() && !bevel->second.contains(face);
         }) > 1;
}

// What bevels leave in a corner where three of them meet: they are all that it borders on.
bool IsFacet(FaceChanges& changes, int face, const BevelSides& bevels) {
  return changes.IsFlat(face) && std::ranges::all_of(changes.graph.NeighboursOf(face), [&](int beside) {
           const auto bevel = bevels.find(beside);
           return bevel != bevels.end() && !bevel->second.contains(face);
         });
}

// Flat faces may slide along themselves, so that they go along walls that lean: the ways that such walls give.
std::vector<std::shared_ptr<const gp_Trsf>> WaysOf(FaceChanges& changes, const BevelSides& bevels) {
  const std::shared_ptr<const gp_Trsf> motion = ShiftOf(changes);
  if (!motion) return {};
  std::vector<std::shared_ptr<const gp_Trsf>> ways{motion};
  const int first = changes.All().begin()->first;
  const auto normalOf = [&](int face) -> gp_Vec {
    return changes.OldSheetOf(face).Adaptor().Plane().Axis().Direction();
  };
  for (const auto& [face, change] : changes.All())
    if (!changes.IsFlat(face) || !normalOf(face).IsParallel(normalOf(first), SameDirection)) return ways;
  const gp_Vec normal = normalOf(first), shift = motion->TranslationPart();
  const auto add = [&](int wall) {
    const Sheet& sheet = changes.OldSheetOf(wall);
    const std::optional<gp_Dir> along = StraightAlong(sheet, normal);
    if (!along || std::abs(normal.Dot(*along)) < SmoothAngle || RunsAlong(sheet, *ways.back())) return;
    const gp_Trsf way = ShiftBy(gp_Vec(*along) * (normal.Dot(shift) / normal.Dot(*along)));
    ways.push_back(std::make_shared<const gp_Trsf>(way));
  };
  for (const auto& [face, change] : changes.All())
    for (int beside : changes.graph.NeighboursOf(face)) {
      if (beside < 0) return ways;
      if (!bevels.contains(beside))
        add(beside);
      else
        for (int behind : changes.graph.NeighboursOf(beside))
          if (behind >= 0 && !bevels.contains(behind)) add(behind);
    }
  return ways;
}

// Builders of rounds let those beside a free-form wall waver a little, and rough files let any wall lean by less than
// its borders lie beside it: as far as the way leads, these still run along it.
bool NearlyRunsAlong(FaceChanges& changes, int wall, int border, const gp_Trsf& way) {
  constexpr double WAVERS = LengthTolerance / 4, SLANTS = 2e-3, ROUGH = LengthTolerance / 10;
  if (!changes.IsFreeForm(wall) && BRep_Tool::Tolerance(changes.Link(border).edge) < ROUGH) return false;
  const Sheet& sheet = changes.OldSheetOf(wall);
  const gp_Vec shift = way.TranslationPart();
  return std::ranges::all_of(std::array{0., 0.25, 0.5, 0.75, 1.}, [&](double fraction) {
    const gp_Pnt point = changes.OldPoint(border, fraction);
    const gp_Pnt2d at = changes.OldParameter(border, wall, fraction);
    const double beside = sheet.FootNear(point, at).distance;
    const auto offAt = [&](double share) {
      return std::abs(sheet.FootNear(point.Translated(shift * share), at).distance - beside);
    };
    return std::abs(sheet.FootNear(point, at).normal.Dot(gp_Dir(shift))) < SLANTS &&
           std::min(offAt(1), offAt(-1)) < WAVERS;  // the wall may end there
  });
}

// Whether it rounds the edge of a wall along the way.
bool LeadsToWall(FaceChanges& changes, int round, const gp_Trsf& way) {
  return std::ranges::any_of(changes.graph.LinksOf(round), [&](int link) {
    const int beside = changes.graph.Across(link, round);
    return beside >= 0 && !changes.Of(beside) && RunsOn(changes, link) &&
           (RunsAlong(changes.OldSheetOf(beside), way) || NearlyRunsAlong(changes, beside, link, way));
  });
}

// Gathers what goes with the changed faces on one way, from neighbour to neighbour.
class Gathering {
 public:
  Gathering(FaceChanges& changes, const BevelSides& bevels, const gp_Trsf& motion, bool needsPatches,
            const std::set<int>& left = {})
      : _Changes(changes), _Bevels(bevels), _Motion(motion), _Left(left), _HasPatches(!needsPatches) {
    for (const auto& [face, change] : changes.All()) _Group.push_back(face);
    _Given = _Group.size();
    AddPiecesOfPlanes();
    _Moving = _Group.size();
  }
  std::vector<int> Run();
  int Stuck() const { return _Stuck; }                   // who runs on into something that cannot come along, else -1
  bool HasLinkPieces() const { return _HasLinkPieces; }  // of chains, which nobody has recognised as bevels

 private:
  bool IsGathered(int face) const { return std::ranges::find(_Group, face) != _Group.end(); }
  bool RestsOnGiven(int bevel) const;
  bool BreaksGathered(int bevel) const;
  double DepthOf(int face);
  bool GoesOn(int from, int link, int next);
  bool FillsBetweenBevels(int face);
  bool Look(size_t place, int link);
  bool CutsInto(int piece, int link);
  bool StaysBeside(int strip, int link, int next);
  bool RoundsStrip(int face);
  bool ClosesRim(int face);
  bool LiesOnRim(int face) const;
  bool EndsWalls(int face);
  bool IsOtherSide(int face) const;
  void AddPiecesOfPlanes();

  FaceChanges& _Changes;
  const BevelSides& _Bevels;
  const gp_Trsf& _Motion;
  const std::set<int>& _Left;  // what follows in its own way
  int _Stuck = -1;
  std::vector<int> _Group;
  size_t _Given, _Moving;         // the changed faces, which come first, and what else lies on their planes
  std::map<int, double> _Depths;  // of bevels and patches between them, also for what goes on from these
  std::set<int> _Strips;          // bevels, and what goes on with them
  std::set<int> _Needed;          // beside these: without them there is no group
  bool _HasPatches, _HasLinkPieces = false;
};

// Whether a bevel breaks an edge of a face that moves. Those that stand square to that only belong to the same chain.
bool Gathering::RestsOnGiven(int bevel) const {
  const auto found = _Bevels.find(bevel);
  const auto given = _Group.begin() + std::ptrdiff_t(_Given);
  const auto isSquareTo = [&](int face) {
    const Sheet& sheet = _Changes.OldSheetOf(face);
    if (sheet.Type() != GeomAbs_Plane) return false;
    const gp_Trsf out = ShiftBy(sheet.Adaptor().Plane().Axis().Direction());
    return RunsAlong(_Changes.OldSheetOf(bevel), out);
  };
  return found != _Bevels.end() && std::any_of(_Group.begin(), given, [&](int face) {
           return found->second.contains(face) && !isSquareTo(face);
         });
}

// A bevel stays between sides that stay.
bool Gathering::BreaksGathered(int bevel) const {
  const auto found = _Bevels.find(bevel);
  return found != _Bevels.end() && std::ranges::any_of(found->second, [&](int side) { return IsGathered(side); });
}

// How far a face reaches away from the flat face that moves; nothing to compare with where that is not flat.
double Gathering::DepthOf(int face) {
  const Sheet& top = _Changes.OldSheetOf(_Group[0]);
  if (top.Type() != GeomAbs_Plane) return RealLast();
  double deepest = 0;
  for (int link : _Changes.graph.LinksOf(face))
    for (double fraction : {0., 0.5, 1.})
      deepest = std::max(deepest, std::abs(top.FootOf(_Changes.OldPoint(link, fraction), {}).distance));
  return deepest;
}

// Whether a chain of bevels goes on with a face, as around a corner that is rounded first or narrower than they are. A
// round that leads from there into the wall may reach as deep as it likes.
bool Gathering::GoesOn(int from, int link, int next) {
  constexpr double DEEPER = 2;  // more is a side of its own
  const auto depth = _Depths.find(from);
  const auto bevel = _Bevels.find(from);
  if (bevel != _Bevels.end() && bevel->second.contains(next)) return false;
  if (depth == _Depths.end() || !(RunsOn(_Changes, link) || TurnsALittle(_Changes, link))) return false;
  const bool isRound = _Changes.OldSheetOf(next).Type() != GeomAbs_Plane && LeadsToWall(_Changes, next, _Motion);
  const double deep = DepthOf(next);
  if (!isRound && deep >= DEEPER * depth->second) return false;
  _Depths[next] = isRound ? std::max(deep, depth->second) : depth->second;  // for the patches at its ends
  return true;
}

// Whether a face closes the corner in which bevels meet. The flank of a thread meets two as well, and goes on far
// below the one that comes along.
bool Gathering::FillsBetweenBevels(int face) {
  constexpr double DEEPER = 2;
  if (_Bevels.contains(face) && !BreaksGathered(face)) return false;  // between sides of its own, as at the bottom
  if (_Changes.IsFreeForm(face) ? !IsBetween(_Changes, face, _Bevels) : !IsFacet(_Changes, face, _Bevels)) return false;
  double deepest = 0;
  for (int beside : _Changes.graph.NeighboursOf(face))
    if (BreaksGathered(beside)) deepest = std::max(deepest, DepthOf(beside));
  return DepthOf(face) <= DEEPER * deepest;
}

// Whether something cuts into a piece of a chain, as the floor of a groove does: there the solid bends the other way
// than between the piece and the side that moves.
bool Gathering::CutsInto(int piece, int link) {
  const double bend = BendAt(_Changes.graph, link);
  return std::ranges::any_of(_Changes.graph.LinksOf(piece), [&](int border) {
    const auto moving = std::ranges::find(_Group, _Changes.graph.Across(border, piece));
    return moving < _Group.begin() + std::ptrdiff_t(_Moving) && BendAt(_Changes.graph, border) * bend < 0;
  });
}

// A bevel keeps its width only on walls along the way. What else cuts it off stays, but for rounds at its ends.
bool Gathering::StaysBeside(int strip, int link, int next) {
  const auto bevel = _Bevels.find(strip);
  if (bevel != _Bevels.end() && bevel->second.contains(next)) return false;
  if ((bevel == _Bevels.end() && !CutsInto(strip, link)) || RunsOn(_Changes, link)) _Needed.insert(next);
  return true;
}

// Files may store the pieces of one plane on planes that differ in the last digits.
void Gathering::AddPiecesOfPlanes() {
  for (size_t i = 0; i < _Group.size(); i++)
    for (const auto [link, next] : _Changes.Around(_Group[i]))
      if (next >= 0 && _Changes.IsSmooth(link) && _Changes.IsFlat(next) && !IsGathered(next) &&
          OnSameSurface(_Changes.graph.Face(next), _Changes.graph.Face(_Group[i])))
        _Group.push_back(next);
}

// Whether it is a bevel, or a round that runs on from a face that moves. Where nobody tells the bevels, all may be
// some.
bool Gathering::LiesOnRim(int face) const {
  return _Bevels.empty() || _Bevels.contains(face) || std::ranges::any_of(_Changes.graph.LinksOf(face), [&](int link) {
           const auto moving = std::ranges::find(_Group, _Changes.graph.Across(link, face));
           return moving < _Group.begin() + std::ptrdiff_t(_Moving) && RunsOn(_Changes, link);
         });
}

// Where a round around a face runs out into a sharp edge, it is a free form that runs on into the walls below and no
// longer into the face. It goes with the walls' ends, unless it reaches deeper than the rounds and bevels do.
bool Gathering::EndsWalls(int face) {
  constexpr double DEEPER = 1.1;
  if (!_Changes.IsFreeForm(face)) return false;
  double deepest = 0;
  bool hasWall = false;  // a dome on the face has none, and stays
  std::set<int> others;
  for (const auto [link, beside] : _Changes.Around(face)) {
    if (beside < 0) return false;
    const bool comes = IsGathered(beside), isWall = RunsAlong(_Changes.OldSheetOf(beside), _Motion);
    if (comes || (!isWall && LiesOnRim(beside)))
      deepest = std::max(deepest, DepthOf(beside));
    else if (!RunsOn(_Changes, link))
      return false;
    if (!comes && !isWall) others.insert(beside);
    hasWall = hasWall || (!comes && isWall);
  }
  if (!hasWall || DepthOf(face) > DEEPER * deepest) return false;
  _Needed.merge(others);
  return true;
}

// Whether it rounds the edge of a bevel that goes along.
bool Gathering::RoundsStrip(int face) {
  return _Changes.OldSheetOf(face).Type() == GeomAbs_Cylinder &&
         std::ranges::any_of(_Changes.graph.LinksOf(face), [&](int link) {
           const int beside = _Changes.graph.Across(link, face);
           return _Bevels.contains(beside) && _Changes.IsSmooth(link) &&
                  !RunsAlong(_Changes.OldSheetOf(beside), _Motion);
         });
}

// Whether a free form leads on between rounds where bevels meet that are older than these: it ends sharply at those.
bool Gathering::ClosesRim(int face) {
  if (!_Changes.IsFreeForm(face)) return false;
  std::set<int> rounds;
  for (const auto [link, beside] : _Changes.Around(face)) {
    if (beside >= 0 && RunsOn(_Changes, link))
      rounds.insert(beside);
    else if (beside < 0 || !_Bevels.contains(beside))
      return false;
  }
  return rounds.size() > 1;
}

// What looks the other way than the flat face that moves never goes along, nor does the ground that it stands on: the
// solid would move as a whole.
bool Gathering::IsOtherSide(int face) const {
  if (!_Changes.IsFlat(face) || !_Changes.IsFlat(_Group[0])) return false;
  const gp_Pln top = PlaneNear(_Changes.graph.Face(_Group[0])), other = PlaneNear(_Changes.graph.Face(face));
  const gp_Dir out = top.Axis().Direction(), otherOut = other.Axis().Direction();
  const bool isGround = otherOut.IsEqual(out, SmoothAngle) && gp_Vec(top.Location(), other.Location()).Dot(out) < 0 &&
                        AreaOf(_Changes.graph.Face(face)) > AreaOf(_Changes.graph.Face(_Group[0]));
  return isGround || otherOut.IsOpposite(out, SmoothAngle);
}

// Takes the face beyond a border where it belongs to the group. False: it runs on from there, but cannot come along.
bool Gathering::Look(size_t place, int link) {
  const int face = _Group[place], next = _Changes.graph.Across(link, face);
  if (next < 0) return false;
  const Sheet& sheet = _Changes.OldSheetOf(next);
  if (RestsOnGiven(next) && RunsAlong(sheet, _Motion)) return false;  // it has to come along itself
  if (IsGathered(next) || RunsAlong(sheet, _Motion) || NearlyRunsAlong(_Changes, next, link, _Motion)) return true;
  if (_Left.contains(next)) {
    const auto bevel = _Bevels.find(face);
    return bevel == _Bevels.end() || !bevel->second.contains(next);
  }
  if (IsOtherSide(next)) return !RunsOn(_Changes, link);
  const bool isFree = _Changes.IsFreeForm(next), isBevel = BreaksGathered(next);
  const bool goesOn = !isBevel && GoesOn(face, link, next);
  if (isBevel || goesOn) _Strips.insert(next);
  if (!goesOn && (isBevel || FillsBetweenBevels(next))) _Depths[next] = DepthOf(next);
  if (!_Depths.contains(next)) {
    if (_Strips.contains(face)) return StaysBeside(face, link, next);
    const bool isBeside = place < _Moving, runsOn = RunsOn(_Changes, link);
    if (!runsOn) {
      if (!isBeside || !EndsWalls(next)) return true;
      _Depths[next] = DepthOf(next);
    }
    const bool isRound = isBeside && sheet.Type() != GeomAbs_Plane && (!isFree || LeadsToWall(_Changes, next, _Motion));
    if ((runsOn && !isRound && !IsCorner(_Changes, next) && !RoundsStrip(next) && !ClosesRim(next)) ||
        _Changes.bevels.contains(next))
      return false;
  }
  _HasPatches = _HasPatches || isFree || goesOn;
  _HasLinkPieces = _HasLinkPieces || (goesOn && !isFree);
  _Group.push_back(next);
  if (const int piece = OtherPieceOfRound(_Changes.graph, next); piece >= 0 && !IsGathered(piece))
    _Group.push_back(piece);
  return true;
}

std::vector<int> Gathering::Run() {
  for (size_t place = 0; place < _Group.size(); place++)
    for (int link : _Changes.graph.LinksOf(_Group[place]))
      if (!Look(place, link)) {
        _Stuck = place < _Moving ? _Changes.graph.Across(link, _Group[place]) : _Group[place];
        return {};
      }
  const auto comes = [&](int face) { return IsGathered(face) || _Left.contains(face); };
  if (!_HasPatches || !std::ranges::all_of(_Needed, comes)) return {};
  return {_Group.begin() + std::ptrdiff_t(_Given), _Group.end()};
}

}  // namespace

bool FillsCorner(FaceChanges& changes, int face) {
  constexpr double ROUGHLY = 6 * std::numbers::pi / 180;
  return changes.IsFreeForm(face) && std::ranges::all_of(changes.graph.LinksOf(face), [&](int link) {
           return changes.Link(link).second >= 0 && std::abs(BendAt(changes.graph, link)) < ROUGHLY;
         });
}

Companions CompanionsOf(FaceChanges& changes, const BevelSides& bevels, bool needsPatches) {
  for (const auto& way : WaysOf(changes, bevels))
    if (const auto faces = Gathering(changes, bevels, *way, needsPatches).Run(); !faces.empty()) return {faces, way};
  return {};
}

// Whether a group holds one half of a round only. Bevels find the same place in either way.
static bool PartsRound(const FaceGraph& solid, const BevelSides& bevels, const std::vector<int>& group,
                       const std::set<int>& left) {
  return std::ranges::any_of(group, [&](int face) {
    if (bevels.contains(face) || FormOf(solid.Face(face)).kind == SurfaceKind::Plane) return false;
    return std::ranges::any_of(solid.NeighboursOf(face), [&](int beside) {
      return left.contains(beside) && OnSameSurface(solid.Face(face), solid.Face(beside));
    });
  });
}

Companions SomeCompanionsOf(FaceChanges& changes, const BevelSides& bevels) {
  constexpr size_t MOST_LEFT = 30;
  const std::shared_ptr<const gp_Trsf> way = bevels.empty() ? nullptr : ShiftOf(changes);
  std::set<int> left;
  while (way && left.size() < MOST_LEFT) {
    Gathering group(changes, bevels, *way, false, left);
    const std::vector<int> faces = group.Run();
    if (group.Stuck() < 0) {
      const bool isWanted = !left.empty() && group.HasLinkPieces() &&
                            std::ranges::any_of(faces, [&](int face) { return bevels.contains(face); }) &&
                            !PartsRound(changes.graph, bevels, faces, left);
      return isWanted ? Companions{faces, way} : Companions();
    }
    if (!left.insert(group.Stuck()).second) break;
  }
  return {};
}

void TakeAlong(FaceChanges& changes, const Companions& companions) {
  std::vector<int> all = companions.faces;
  for (const auto& [face, change] : changes.All()) all.push_back(face);
  for (const int face : all) changes.Set(face, Moved(changes.OldSheetOf(face), companions.way));
}

}  // namespace kernel
