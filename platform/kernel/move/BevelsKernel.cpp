#include "BevelsKernel.h"

#include "Bevels.h"
#include "EditEffort.h"
#include "GainKernel.h"
#include "KernelBasics.h"
#include "OrNoneKernel.h"
#include "TangencyKernel.h"

inline namespace kernel {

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
SheetNear Bevels::Near(int face, const Place& place, bool isBefore) {
  const auto hint = [&](int link, double fraction) {
    return isBefore ? _Changes.OldParameter(link, face, fraction) : _Changes.HintFor(link, face, fraction);
  };
  const Sheet& sheet = isBefore ? _Changes.OldSheetOf(face) : _Changes.SheetOf(face);
  if (_Changes.Bounds(place.link, face)) return {&sheet, hint(place.link, place.fraction)};
  const bool isAcross = place.across >= 0 && _Changes.Bounds(place.across, face);
  return {&sheet, isAcross ? hint(place.across, place.fractionAcross) : gp_Pnt2d()};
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
  for (const auto [link, next] : _Changes.Around(face)) {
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
        taken[piece] = Moved(_Changes.OldSheetOf(piece), change.motion);
      }
  for (const auto& [piece, change] : taken) {
    _Changes.Set(piece, change);
    _Crumbs.insert(piece);
  }
  return !taken.empty();
}

// Whether a side has another surface now, instead of having moved: sections that slide there get wider or narrower.
bool Bevels::HasOtherSides(const Strip& strip) const {
  return std::ranges::any_of(strip.places, [&](const Place& place) {
    return std::ranges::any_of(place.sides, [&](int side) {
      const FaceChange* change = _Changes.Of(side);
      return change && !change->motion && !change->sameParameters;
    });
  });
}

bool Bevels::Follow(int index) {
  constexpr double Wider = LengthTolerance * 10;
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
  if (!change && IsFreeForm(strip.face))
    if (auto slid = Slid(strip); slid && (!HasOtherSides(strip) || Fits(strip, Sheet(slid->support.surface), Wider)))
      change = slid;
  if (!change && slides) change = Find(strip, {&Bevels::WithItsSide});
  if (!change) throw KernelFailure("A bevel would get another width.", {_Changes.graph.Face(strip.face)});
  return Set(strip.face, std::move(*change));
}

// Finds the places of all bevels for those that their sides have now. Whether any moved.
bool Bevels::Settle() {
  constexpr int MOST_STEPS = 200;  // bevels that rest on each other creep to their place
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
    PlaceWhatLiesBetween();
    return any;
  }
  throw KernelFailure("The bevels beside the faces find no place.");
}

bool Bevels::HaveRoundsBeside() {
  return std::ranges::any_of(_Strips, [&](const Strip& strip) {
    const std::vector<int>& links = _Changes.graph.LinksOf(strip.face);
    return _Changes.Of(strip.face) && std::ranges::any_of(links, [&](int link) {
             return _Changes.IsSmooth(link) && !_Changes.bevels.contains(_Changes.graph.Across(link, strip.face));
           });
  });
}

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
      if (!before.contains(face) && !changes.bevels.contains(face) && !following.HasCrumb(face)) rounds.insert(face);
    for (int face : rounds) changes.Drop(face);
  }
  throw KernelFailure("The rounds and bevels beside the faces find no place.");
}

}  // namespace kernel
