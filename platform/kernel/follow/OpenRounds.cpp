#include "OpenRounds.h"

#include "ContactKernel.h"
#include "DriftKernel.h"
#include "PartedRounds.h"
#include "ShapeBasics.h"

inline namespace kernel {

namespace {

// By how much a flat face shifts, if it does nothing else.
std::optional<gp_Vec> WayOf(FaceChanges& changes, int face) {
  const FaceChange* change = changes.Of(face);
  if (!change || !changes.IsFlat(face)) return {};
  if (change->motion)
    return change->IsShift() ? std::optional<gp_Vec>(change->motion->TranslationPart()) : std::nullopt;
  const Sheet& now = changes.SheetOf(face);
  if (now.Type() != GeomAbs_Plane) return {};
  const gp_Pln before = changes.OldSheetOf(face).Adaptor().Plane(), after = now.Adaptor().Plane();
  const gp_Vec normal(before.Axis().Direction());
  if (!before.Axis().IsParallel(after.Axis(), SameDirection)) return {};
  return normal * normal.Dot(gp_Vec(before.Location(), after.Location()));
}

// What goes with the faces that share one shift.
class OpenRounds {
 public:
  OpenRounds(FaceChanges& changes, const gp_Vec& way) : _Changes(changes), _Way(way), _Motion(ShiftBy(way)) {}
  std::set<int> Find();

 private:
  bool Leads(int face) const {
    const std::optional<gp_Vec> way = WayOf(_Changes, face);
    return way && (*way - _Way).Magnitude() < TOUCHES;
  }
  bool StaysAlong(int face) const { return !_Changes.Of(face) && RunsAlong(_Changes.OldSheetOf(face), _Motion); }
  bool IsRingBeside(int ring, int round, int link);
  bool GoesAlong(int round);
  bool HasOtherSide(int round);
  bool HasFreeEnds(int round);
  bool IsWallEnd(int face);
  bool IsCutOffBy(int round, int link);

  FaceChanges& _Changes;
  const gp_Vec _Way;
  const gp_Trsf _Motion;
  std::set<int> _Rounds;
};

// Whether a ring leads on from a round, or runs along its border as the rounded foot of an upright does: it follows.
bool OpenRounds::IsRingBeside(int ring, int round, int link) {
  const Sheet& sheet = _Changes.OldSheetOf(ring);
  return sheet.Type() == GeomAbs_Torus &&
         (ContactOf(_Changes, link, 0.5).joint || IsSameAxis(*AxisOf(sheet), *AxisOf(_Changes.OldSheetOf(round))));
}

// Whether it runs on into nothing that would send it elsewhere.
bool OpenRounds::GoesAlong(int round) {
  if (round < 0 || _Changes.Of(round) || _Changes.bevels.contains(round)) return false;
  const Sheet& sheet = _Changes.OldSheetOf(round);
  if (sheet.Type() != GeomAbs_Cylinder || RunsAlong(sheet, _Motion) || OtherPieceOfRound(_Changes.graph, round) >= 0)
    return false;
  return std::ranges::all_of(_Changes.graph.LinksOf(round), [&](int link) {
    const int next = _Changes.graph.Across(link, round);
    return next < 0 || !(_Changes.IsSmooth(link) || _Changes.IsNearlySmooth(link)) || Leads(next) || StaysAlong(next) ||
           IsRingBeside(next, round, link);
  });
}

bool OpenRounds::HasOtherSide(int round) {
  return std::ranges::any_of(_Changes.graph.LinksOf(round), [&](int link) {
    const int next = _Changes.graph.Across(link, round);
    return next >= 0 && _Changes.IsSmooth(link) && !Leads(next) && StaysAlong(next);
  });
}

// Whether a face ends a wall between an outer and an inner round that go along, and borders on nothing that stays.
bool OpenRounds::IsWallEnd(int face) {
  if (face < 0 || !_Changes.IsFlat(face) || _Changes.Of(face)) return false;
  bool has[2] = {false, false};
  for (const auto [link, next] : _Changes.Around(face)) {
    if (next < 0) return false;
    if (_Rounds.contains(next))
      has[BulgesOut(_Changes.graph.Face(next))] = true;
    else if (!_Changes.IsSmooth(link) && !Leads(next) && !StaysAlong(next))
      return false;
  }
  return has[0] && has[1];
}

// Whether the round gets farther beyond a face that cuts it off and stays, or leaves it by less than what is missing of
// it there.
bool OpenRounds::IsCutOffBy(int round, int link) {
  const int end = _Changes.graph.Across(link, round);
  if (_Changes.Of(end) || !_Changes.IsFlat(end)) return false;
  const gp_Pnt place = _Changes.OldPoint(link, 0.5);
  const gp_Vec out = OutwardNormal(_Changes.graph.Face(end), place);
  const gp_Vec missing(AxisOf(_Changes.OldSheetOf(round))->Location(), place);
  return _Way.Dot(out) > 0 || missing.Dot(_Way) > _Way.SquareMagnitude();
}

// The other side of a bent sheet has to come along, too: else that gets thicker there.
bool OpenRounds::HasFreeEnds(int round) {
  const gp_Ax1 axis = *AxisOf(_Changes.OldSheetOf(round));
  const auto isOtherSide = [&](int face) {
    return face >= 0 && face != round && _Changes.OldSheetOf(face).Type() == GeomAbs_Cylinder &&
           IsSameAxis(axis, *AxisOf(_Changes.OldSheetOf(face))) &&
           BulgesOut(_Changes.graph.Face(face)) != BulgesOut(_Changes.graph.Face(round));
  };
  return std::ranges::all_of(_Changes.graph.LinksOf(round), [&](int link) {
    const int end = _Changes.graph.Across(link, round);
    if (end < 0 || _Changes.IsSmooth(link)) return true;
    if (!Leads(end) && !StaysAlong(end) && !IsWallEnd(end) && !IsCutOffBy(round, link)) return false;
    return std::ranges::none_of(_Changes.graph.NeighboursOf(end),
                                [&](int face) { return isOtherSide(face) && !_Rounds.contains(face); });
  });
}

std::set<int> OpenRounds::Find() {
  for (const auto& [face, change] : _Changes.All())
    if (Leads(face))
      for (const auto [link, round] : _Changes.Around(face))
        if (_Changes.IsSmooth(link) && GoesAlong(round)) _Rounds.insert(round);
  while (std::erase_if(_Rounds, [&](int round) { return !HasFreeEnds(round); })) {
  }
  std::set<int> found;
  for (const int round : _Rounds) {
    if (!HasOtherSide(round)) found.insert(round);
    for (const int end : _Changes.graph.NeighboursOf(round))
      if (IsWallEnd(end)) found.insert({round, end});
  }
  return found;
}

}  // namespace

void TakeOpenRoundsAlong(FaceChanges& changes) {
  std::vector<gp_Vec> ways;
  for (const auto& [face, change] : changes.All())
    if (const std::optional<gp_Vec> way = WayOf(changes, face); way && way->Magnitude() > TOUCHES)
      if (std::ranges::none_of(ways, [&](const gp_Vec& known) { return (known - *way).Magnitude() < TOUCHES; }))
        ways.push_back(*way);
  for (const gp_Vec& way : ways) {
    const auto motion = std::make_shared<const gp_Trsf>(ShiftBy(way));
    for (const int face : OpenRounds(changes, way).Find()) {
      changes.Set(face, Moved(changes.OldSheetOf(face), motion));
      for (const int link : changes.graph.LinksOf(face))
        if (changes.Link(link).second < 0) changes.TakeBorderAlong(link);
    }
  }
}

}  // namespace kernel
