#include "VanishedForms.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "RibbonJudge.h"
#include "TopologicalBasic.h"
#include "ZavCellLists.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTolerance.h"

VanishedForms::Faces VanishedForms::GetSidesAround(const ZavFace* face, const ZavBody& body) {
  const ZavLiveBody* live = body.GetLiveBody();
  ZavListPtrZavEdge outline;  // holes go with a floor that gets out of the solid
  Faces sides, beyond, smooth;
  ZavCellLists::GetEdgeFromOuterLoop(face, outline);
  for (const ZavEdge* edge : outline) body.GetBnddFaces(edge, sides);
  const Faces ribbons = ZavRiloBoneUtilities::GetRibbons(live, sides);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbons), &body, beyond);
  sides.AppendIfAbsent(beyond.Difference(ZavRiloBoneUtilities::GetRibbons(live, beyond)));
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces({const_cast<ZavFace*>(face)}, &body, smooth);
  sides.Remove(ribbons), sides.Remove(smooth);
  return sides;
}

static VanishedForms::Faces GetBesideInnerEdges(ZavFace* face, const ZavBody& body) {
  ZavListPtrZavEdge edges;
  VanishedForms::Faces beside;
  ZavRiloShapeUtilities::GetEdgesFromFaces({face}, edges);
  for (const ZavEdge* edge : edges)
    if (TopologicalBasic::GetGlobalSharpness(edge, &body).GetConvexity() < 0) body.GetBnddFaces(edge, beside);
  beside.Remove(VanishedForms::Faces{face});
  return beside;
}

bool VanishedForms::MayOpenGroove(ZavFace* face, const ZavBody& body) {
  constexpr double Opposite = -0.999;
  const std::optional<ZavMathVector> ahead = JudgedEdit::DirectionOf(face, body);
  if (!ahead) return false;
  const auto heightOf = [&](const ZavMathPoint& point) { return ahead->Dot(point - face->GetInnerPoint()); };
  const auto looksBack = [&](const ZavFace* other) {
    const std::optional<ZavMathVector> back = JudgedEdit::DirectionOf(other, body);
    return back && ahead->Dot(*back) < Opposite;
  };
  const Faces floors = GetBesideInnerEdges(face, body);
  Faces ends = GetSidesAround(face, body).Difference(floors);
  ends.Remove(Faces{face});
  const bool isGroove = std::ranges::any_of(floors, [&](const ZavFace* floor) {
    const Faces walls = GetSidesAround(floor, body);
    return std::ranges::any_of(walls,
                               [&](auto* wall) { return looksBack(wall) && heightOf(wall->GetInnerPoint()) > 0; });
  });
  if (!isGroove || std::ranges::any_of(ends, [&](ZavFace* end) {
        return !GetBesideInnerEdges(end, body).Intersection(floors).IsEmpty();
      }))
    return false;
  Faces all;
  body.GetAllFaces(all);
  return std::ranges::any_of(all, [&](ZavFace* back) {
    if (!looksBack(back) || heightOf(back->GetInnerPoint()) > 0) return false;
    ZavListPtrZavVertex corners;
    ZavCellLists::GetVerticesFromFace(back, corners);
    const auto isBehind = [&](const ZavVertex* corner) {
      return face->Locate(corner->GetPoint() - *ahead * heightOf(corner->GetPoint())) <= 0;
    };
    return std::ranges::any_of(corners, isBehind) && !std::ranges::all_of(corners, isBehind);
  });
}

namespace {

struct Extent {
  double from = 0, to = 0;
  double GetMiddle() const { return (from + to) / 2; }
};

// How far a face reaches along a direction, as seen from a point.
Extent ExtentAlong(const ZavMathVector& direction, const ZavFace* face, const ZavMathPoint& point) {
  Extent extent;
  face->GetExtentAlong(direction, extent.from, extent.to);
  const double start = direction.Dot(point - ZavMathPoint());
  return {extent.from - start, extent.to - start};
}

// A box that lies as a face does, so that a turned solid gives the same answers.
class RoomAround {
 public:
  explicit RoomAround(const ZavFace& face) {
    const ZavMathAxis axes = face.GetAxes();
    _Sides = {{{axes.GetFirstDirection()}, {axes.GetSecondDirection()}, {axes.GetThirdDirection()}}};
  }

  void Add(const ZavFace& face, const ZavMathTransformation& way = {}) {
    for (Side& side : _Sides) {
      const ZavMathVector before = way.GetMatrix().GetTransposed() * side.direction;
      const Extent extent = ExtentAlong(before.Normalized(), &face, {});
      const double scale = before.Norm(), shift = side.direction.Dot(way.GetTranslation());
      side.low = std::min(side.low, scale * extent.from + shift);
      side.high = std::max(side.high, scale * extent.to + shift);
    }
  }
  bool IsTouching(const ZavFace& face) const {
    constexpr double Slack = 1e-6;
    return std::all_of(_Sides.begin(), _Sides.end(), [&](const Side& side) {
      const Extent extent = ExtentAlong(side.direction, &face, {});
      return extent.from < side.high + Slack && extent.to > side.low - Slack;
    });
  }

 private:
  struct Side {
    ZavMathVector direction;
    double low = HUGE_VAL, high = -HUGE_VAL;
  };
  std::array<Side, 3> _Sides;
};

}  // namespace

// Whether a flat face has gone through the whole wall behind it, so that nothing is left of that: neither the face, or
// else none of the sides that it had there. The top of a boss that sinks into its block is in no wall.
bool VanishedForms::HaveWallsVanished(const Faces& gone) const {
  return std::any_of(_Edit.meant.begin(), _Edit.meant.end(), [&](ZavFace* moved) {
    const std::optional<ZavMathVector> way = JudgedEdit::DirectionOf(moved, _Edit.before);
    if (!way) return false;
    const Faces sides = GetSidesAround(moved, _Edit.before).Difference(_Edit.meant);
    const auto hasGone = [&](ZavFace* side) {
      return gone.Contains(side) && ExtentAlong(*way, side, moved->GetInnerPoint()).GetMiddle() < 0;
    };
    if (std::none_of(sides.begin(), sides.end(), hasGone) || MayOpenGroove(moved, _Edit.before)) return false;
    const auto isWithin = [&](const ZavMathPoint& point) { return _Edit.before.Locate(point) < 0; };
    const std::optional<ZavMathVector> shift = _Edit.expected.ShiftOf(moved);
    if (shift && isWithin(moved->GetInnerPoint() + *shift)) return false;
    const Faces now = _Edit.change.ImagesOf(moved);
    // A flange may be wider than the block that it goes into.
    if (std::any_of(now.begin(), now.end(), [&](ZavFace* image) { return isWithin(image->GetInnerPoint()); }))
      return false;
    return std::all_of(sides.begin(), sides.end(), hasGone) ||
           std::none_of(now.begin(), now.end(), [&](const ZavFace* image) {
             const std::optional<ZavMathVector> arrived = JudgedEdit::DirectionOf(image, _Edit.after);
             return arrived && way->Dot(*arrived) > 0;
           });
  });
}

// Whether a flat face has passed the other side of its wall, so that both are gone, but not the rounds around them.
bool VanishedForms::HaveRoundsOutlivedAWall() const {
  const ZavBody& body = _Edit.before;
  Faces all;
  body.GetAllFaces(all);
  return std::any_of(_Edit.meant.begin(), _Edit.meant.end(), [&](ZavFace* moved) {
    const std::optional<JudgedEdit::FlatMove> move = _Edit.FlatMoveOf(moved);
    if (!move || move->way >= 0 || !_Edit.change.ImagesOf(moved).IsEmpty()) return false;
    const ZavMathPoint from = moved->GetSurface()->EvalPoint({0, 0});
    const auto isPassed = [&](ZavFace* face) {
      constexpr double Opposite = -0.999;
      const std::optional<ZavMathVector> normal = JudgedEdit::DirectionOf(face, body);
      const double height = move->normal.Dot(face->GetInnerPoint() - from);
      return normal && move->normal.Dot(*normal) < Opposite && height < 0 && height > move->way &&
             _Edit.change.ImagesOf(face).IsEmpty();
    };
    Faces sides{moved}, rounds;
    for (ZavFace* face : all)
      if (isPassed(face)) sides.Append(face);
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(sides, &body, rounds);
    return sides.Size() > 1 && !_Edit.change.ImagesOf(rounds).IsEmpty();
  });
}

// Whether two rounds that ran smoothly into a wall have used it up and cut each other: there is no room for both, and
// the solid would end in a crease further in.
bool VanishedForms::HaveRoundsMetOverAWall(const Faces& gone) const {
  const auto isRound = [&](const ZavFace* face) {
    ZavDeclarativeManifold* feature = _Edit.live->GetDeclarativeManifold(face);
    return feature && feature->GetAsBoneFillet();
  };
  return std::any_of(gone.begin(), gone.end(), [&](ZavFace* wall) {
    Faces beside, rounds;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({wall}, &_Edit.before, beside);
    for (ZavFace* face : beside)
      if (isRound(face) && !_Edit.change.ImagesOf(face).IsEmpty()) rounds.Append(face);
    return std::any_of(rounds.begin(), rounds.end(), [&](ZavFace* one) {
      return std::any_of(rounds.begin(), rounds.end(), [&](ZavFace* other) {
        return one != other && !ZavRiloShapeUtilities::AreConnected(one, Faces{other}) &&
               RibbonJudge::IsEdgeThere(_Edit.change.ImagesOf(one), _Edit.change.ImagesOf(other), &_Edit.after);
      });
    });
  });
}

VanishedForms::Faces VanishedForms::GetBevelsBeside(const Faces& faces) const {
  Faces around, bevels;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), &_Edit.before, around);
  for (ZavFace* face : around)
    if (ZavDeclarativeManifold* feature = _Edit.live->GetDeclarativeManifold(face);
        feature && feature->GetAsBoneChamfer())
      bevels.Append(face);
  return bevels;
}

// Whether forms have vanished that lie apart from all edited faces, before and after. The top of a post goes with its
// wall, however wide the round between them is. What a face has swept over may also lie beside the rounds and bevels in
// which it ends.
bool VanishedForms::AreFarOff(const Faces& gone) const {
  Faces edited = _Edit.meant, rounds;
  edited.AppendIfAbsent(_Edit.change.ImagesOf(_Edit.meant));
  if (gone.IsEmpty() || edited.IsEmpty()) return false;
  RoomAround reached(*edited[1]);
  for (const ZavFace* face : edited) reached.Add(*face);
  for (const ZavFace* face : _Edit.meant)  // some run into others where they belong, and vanish
    if (const std::optional<ZavMathTransformation> way = _Edit.expected.WayOf(face)) reached.Add(*face, *way);
  RoomAround withRounds = reached;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(_Edit.meant, &_Edit.before, rounds);
  rounds = ZavRiloBoneUtilities::GetRibbons(_Edit.live, rounds);
  rounds.AppendIfAbsent(GetBevelsBeside(_Edit.meant));
  for (const ZavFace* round : rounds) withRounds.Add(*round);
  const Faces swept = rounds.IsEmpty() ? Faces() : GetSwept(gone);
  Faces beside;
  if (_Edit.expected.removes)
    for (const ZavFace* face : _Edit.meant)
      beside.AppendIfAbsent(GetSidesAround(face, _Edit.before).Difference(_Edit.meant));
  std::vector<Faces> forms;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(gone, forms);
  return std::any_of(forms.begin(), forms.end(), [&](const Faces& form) {
    return std::all_of(form.begin(), form.end(), [&](const ZavFace* face) {
      return !beside.Contains(face) && !(swept.Contains(face) ? withRounds : reached).IsTouching(*face);
    });
  });
}

// Whether some round or bevel lies apart from all edited faces and those beside them, before and after: it has room as
// ever.
bool VanishedForms::AreOutOfReach(const Faces& ribbons) const {
  if (ribbons.IsEmpty() || _Edit.meant.IsEmpty()) return false;
  Faces around;
  ZavRiloShapeUtilities::GetAdjacentFaces(_Edit.meant, &_Edit.before, around);
  RoomAround reached(*_Edit.meant[1]);
  for (const ZavFace* face : _Edit.change.ImagesOf(_Edit.meant)) reached.Add(*face);
  for (const ZavFace* face : _Edit.meant) {
    const ZavMathTransformation way = _Edit.expected.WayOf(face).value_or(ZavMathTransformation());
    reached.Add(*face), reached.Add(*face, way);
    for (const ZavFace* ribbon : ZavRiloBoneUtilities::GetRibbons(_Edit.live, around))
      reached.Add(*ribbon), reached.Add(*ribbon, way);
  }
  return std::any_of(ribbons.begin(), ribbons.end(),
                     [&](const ZavFace* ribbon) { return !reached.IsTouching(*ribbon); });
}

// Whether rounds along its borders have left nothing of a wall: its corners stand out, or are still corners.
bool VanishedForms::HaveRoundsFilled(const ZavFace* wall) const {
  ZavListPtrZavEdge borders, now;
  ZavRiloShapeUtilities::GetEdgesFromFaces({const_cast<ZavFace*>(wall)}, borders);
  _Edit.after.GetAllEdges(now);
  return std::any_of(borders.begin(), borders.end(), [&](const ZavEdge* border) {
    const ZavMathPoint corner = border->GetStartVertex()->GetPoint();
    return _Edit.after.Locate(corner) > 0 || std::any_of(now.begin(), now.end(), [&](const ZavEdge* edge) {
             return edge->GetStartVertex()->GetPoint().DistanceTo(corner) < ZavResolution ||
                    edge->GetEndVertex()->GetPoint().DistanceTo(corner) < ZavResolution;
           });
  });
}

// Whether a hole or a pin has gone in new material, although no flat face has passed the middle of its wall.
bool VanishedForms::AreBuriedBeside(const Faces& gone) const {
  std::vector<std::pair<JudgedEdit::FlatMove, ZavMathPoint>> moves;
  for (ZavFace* moved : _Edit.meant) {
    const std::optional<JudgedEdit::FlatMove> move = _Edit.FlatMoveOf(moved);
    if (!move) return false;
    moves.emplace_back(*move, moved->GetInnerPoint());
  }
  return std::ranges::any_of(gone, [&](const ZavFace* face) {
    if (face->GetSurface()->IsPlane()) return false;
    const ZavMathPoint middle = face->GetInnerPoint();
    const auto hasPassed = [&](const auto& each) {
      const auto& [move, from] = each;
      const double height = move.normal.Dot(middle - from);
      return height > std::min(move.way, 0.) - ZavResolution && height < std::max(move.way, 0.) + ZavResolution;
    };
    return std::ranges::none_of(moves, hasPassed) && _Edit.after.Locate(middle) < 0 &&
           !(moves.empty() && HaveRoundsFilled(face));
  });
}

// Whether a face has vanished that lies wholly behind where a flat one came to rest, or before where it began: it can
// only have taken away, or covered, what lies between.
bool VanishedForms::IsBeyondReach(const Faces& gone) const {
  if (!gone.IsEmpty() && AreBuriedBeside(gone)) return true;
  if (gone.IsEmpty() || _Edit.meant.Size() != 1) return false;
  const std::optional<JudgedEdit::FlatMove> move = _Edit.FlatMoveOf(_Edit.meant[1]);
  return move && std::any_of(gone.begin(), gone.end(), [&](const ZavFace* face) {
           const Extent height = ExtentAlong(move->normal, face, _Edit.meant[1]->GetInnerPoint());
           const double slack = 0.05 * std::abs(move->way);
           return height.from > std::max(move->way, 0.) + slack || height.to < std::min(move->way, 0.) - slack;
         });
}

// Whether a face leads on beyond one of its corners, as the wall between two tops that cross there, and is left there.
bool VanishedForms::LeadsOnAtCorner(ZavFace* face) const {
  ZavListPtrZavEdge borders, around;
  ZavRiloShapeUtilities::GetEdgesFromFaces({face}, borders);
  for (const ZavEdge* border : borders) _Edit.before.GetEdgesAround(border->GetStartVertex(), around);
  for (const ZavEdge* border : borders) _Edit.before.GetEdgesAround(border->GetEndVertex(), around);
  return std::any_of(around.begin(), around.end(), [&](const ZavEdge* edge) {
    Faces sides;
    _Edit.before.GetBnddFaces(edge, sides);
    return std::any_of(sides.begin(), sides.end(), [&](ZavFace* other) {
      return other != face && other->GetSurface()->IsSameAs(face->GetSurface()) &&
             !_Edit.change.ImagesOf({other}).IsEmpty();
    });
  });
}

// Whether something has vanished that stood on a bevel, or was cut into one, although a flat side took the bevel
// inwards. That only takes material away, and what stands before the bevel was never in its way.
bool VanishedForms::HaveBevelsTakenOthers(const Faces& gone) const {
  if (gone.IsEmpty()) return false;
  Faces bevels;
  for (ZavFace* moved : _Edit.meant) {
    const std::optional<JudgedEdit::FlatMove> move = _Edit.FlatMoveOf(moved);
    if (!move) continue;
    if (move->way > ZavResolution) return false;  // and fills something, perhaps
    bevels.AppendIfAbsent(GetBevelsBeside({moved}).Difference(_Edit.meant));
  }
  return std::any_of(bevels.begin(), bevels.end(), [&](ZavFace* bevel) {
    Faces around;
    ZavRiloShapeUtilities::GetAdjacentFaces({bevel}, &_Edit.before, around);
    const Faces lost = gone.Intersection(around);
    return std::any_of(lost.begin(), lost.end(), [&](ZavFace* face) {
      ZavListPtrZavEdge edges;
      ZavRiloShapeUtilities::GetCommonBoundingEdges({bevel}, {face}, edges);
      if (edges.IsEmpty() || LeadsOnAtCorner(face)) return false;
      const short bend = TopologicalBasic::GetGlobalSharpness(edges[1], &_Edit.before).GetConvexity();
      if (bend < 0) return _Edit.after.Locate(face->GetInnerPoint()) > 0;  // in the open
      ZavListPtrZavEdge borders;
      ZavRiloShapeUtilities::GetEdgesFromFaces({face}, borders);
      return bend > 0 && std::any_of(borders.begin(), borders.end(), [&](const ZavEdge* border) {
               return _Edit.after.Locate(border->GetStartVertex()->GetPoint()) < 0 ||
                      _Edit.after.Locate(border->GetEndVertex()->GetPoint()) < 0;  // in the material
             });
    });
  });
}

namespace {

// A flat face by its outward normal and how high it lies along that.
struct Level {
  ZavMathVector normal;
  double height;

  static std::optional<Level> Of(const ZavFace* face, const ZavBody& body) {
    const std::optional<ZavMathVector> normal = JudgedEdit::DirectionOf(face, body);
    if (!normal) return {};
    return Level{*normal, normal->Dot(face->GetSurface()->EvalPoint({0, 0}) - ZavMathPoint())};
  }
  // 1 when a face lies above, -1 when it lies below, 0 when it is on both sides.
  int SideOf(const ZavFace* face) const {
    constexpr double Slack = 1e-5;
    double low = 0, high = 0;
    if (!face->GetExtentAlong(normal, low, high)) return 0;
    return low > height - Slack ? 1 : high < height + Slack ? -1 : 0;
  }
};

}  // namespace

// Of the faces that have gone, those that flat faces have passed on their way, and that lie in the new material or in
// the open now: no other way would keep them.
VanishedForms::Faces VanishedForms::GetSwept(const Faces& gone) const {
  Faces swept;
  for (ZavFace* moved : _Edit.meant) {
    const std::optional<Level> before = Level::Of(moved, _Edit.before);
    std::optional<Level> after = before;
    if (const std::optional<JudgedEdit::FlatMove> move = _Edit.FlatMoveOf(moved))
      after->height += move->way;
    else if (const Faces now = _Edit.change.ImagesOf(moved); !now.IsEmpty())
      after = Level::Of(now[1], _Edit.after);
    if (!before || !after) continue;
    Faces passed[2];  // on its way out, and in
    for (ZavFace* face : gone)
      if (const int side = before->SideOf(face); side != 0 && after->SideOf(face) == -side)
        passed[side < 0].Append(face);
    for (const int inwards : {0, 1}) {
      std::vector<Faces> forms;  // each lies on one side: to ask for every face takes long
      ZavRiloShapeUtilities::GetGroupsOfConnexFaces(passed[inwards], forms);
      for (const Faces& form : forms)
        if (_Edit.after.Locate(form[1]->GetInnerPoint()) == (inwards ? 1 : -1)) swept.AppendIfAbsent(form);
    }
  }
  return swept;
}

// What lies around the rounds beside a moved face.
struct VanishedForms::AroundRounds {
  const Faces& rounds;
  const Faces &sides, &sidesNow;  // that they run on into
  const Faces& besideNow;
};

// Whether the wall hardly bends below a strip no higher than the way, or the round now runs on smoothly there: then it
// rests on the next part of the wall.
bool VanishedForms::IsPassedStrip(ZavFace* strip, const ZavFace* moved, const JudgedEdit::FlatMove& move,
                                  const AroundRounds& around) const {
  constexpr double HardlyBent = 0.9985, ALittle = 0.985;  // cosines
  const Extent height = ExtentAlong(move.normal, strip, moved->GetInnerPoint());
  const std::optional<ZavMathVector> own = JudgedEdit::DirectionOf(strip, _Edit.before);
  if (!own || height.to - height.from > std::abs(move.way)) return false;
  const auto goesOn = [&](ZavFace* next) {
    const std::optional<ZavMathVector> below = JudgedEdit::DirectionOf(next, _Edit.before);
    const Faces now = _Edit.change.ImagesOf(next);
    return below && !now.IsEmpty() &&
           own->Dot(*below) > (now.Intersection(around.sidesNow).IsEmpty() ? HardlyBent : ALittle);
  };
  // The slot that ended the strip, behind which its side goes on.
  const auto isReachedNow = [&](ZavFace* next) {
    Faces behind;
    ZavRiloShapeUtilities::GetAdjacentFaces({next}, &_Edit.before, behind);
    behind.Append(around.sides);
    const auto isOfOneSide = [&](ZavFace* face) {
      return face != strip && face->GetSurface()->IsSameAs(strip->GetSurface()) &&
             !_Edit.change.ImagesOf(face).IsEmpty();
    };
    return move.way < 0 && !ZavRiloShapeUtilities::AreConnected(next, around.rounds) &&
           !_Edit.change.ImagesOf(next).Intersection(around.besideNow).IsEmpty() &&
           std::any_of(behind.begin(), behind.end(), isOfOneSide);
  };
  Faces neighbours;
  ZavRiloShapeUtilities::GetAdjacentFaces({strip}, &_Edit.before, neighbours);
  return std::any_of(neighbours.begin(), neighbours.end(),
                     [&](ZavFace* next) { return goesOn(next) || isReachedNow(next); });
}

// The same for what only the rounds beside them have passed, such as the narrow strip between a round and the lead
// below it. What a round rests on is no such thing: without that there is no room for it.
VanishedForms::Faces VanishedForms::GetPassedByRounds(const Faces& gone) const {
  Faces passed;
  if (gone.IsEmpty()) return passed;
  for (ZavFace* moved : _Edit.meant) {
    const std::optional<JudgedEdit::FlatMove> move = _Edit.FlatMoveOf(moved);
    if (!move) continue;
    const int emptied = move->way < 0 ? 1 : -1;  // where the passed faces lie now: in the open, or in the new material
    Faces rounds, beside, besideNow, sides, sidesNow;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({moved}, &_Edit.before, rounds);
    Faces ribbons = rounds;
    ribbons.AppendIfAbsent(GetBevelsBeside({moved}));  // these also close the groove behind them
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbons), &_Edit.before, beside);
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(rounds, &_Edit.before, sides);
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(_Edit.change.ImagesOf(rounds), &_Edit.after, sidesNow);
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(_Edit.change.ImagesOf(rounds)), &_Edit.after, besideNow);
    double deepest = 0;  // what was cut into a round or a bevel may end below it now
    for (const ZavFace* ribbon : ribbons)
      deepest = std::min(deepest, ExtentAlong(move->normal, ribbon, moved->GetInnerPoint()).from);
    for (ZavFace* face : gone.Difference(sides))
      if (!beside.Contains(face) && ExtentAlong(move->normal, face, moved->GetInnerPoint()).from > deepest + move->way)
        beside.Append(face);
    for (ZavFace* face : gone.Intersection(beside.Difference(sides)))
      if (const ZavMathPoint inside = face->GetInnerPoint();
          _Edit.before.Locate(inside - move->normal * move->way) == emptied && _Edit.after.Locate(inside) == emptied)
        passed.AppendIfAbsent(Faces{face});
    for (ZavFace* strip : gone.Intersection(sides))
      if (IsPassedStrip(strip, moved, *move, {rounds, sides, sidesNow, besideNow})) passed.AppendIfAbsent(Faces{strip});
  }
  return passed;
}

// Whether a round goes on past the line where it would run into a wall, into one like it on the other side.
static bool RunsOnPastWall(const ZavFace& round, const ZavMathVector& normal, const ZavMathPoint& onWall) {
  ZavMathAxis axis;
  double radius = 0;
  if (!round.GetSurface()->GetRadius(radius) || !round.GetSurface()->GetAxisSystem(axis)) return false;
  const ZavMathPoint origin = axis.GetOrigin();
  const ZavMathVector along = axis.GetThirdDirection();
  const ZavMathPoint middle = origin + along * along.Dot(round.GetInnerPoint() - origin);
  return std::ranges::any_of(std::array{radius, -radius}, [&](double out) {
    const ZavMathPoint touching = middle + normal * out;
    return std::abs(normal.Dot(touching - onWall)) < ZavResolution && round.Locate(touching) < 0;
  });
}

// Flat walls of which the rounds beside them have left nothing: these end just where the wall did, and are as smooth
// there as before.
VanishedForms::Faces VanishedForms::GetUsedUpByRounds(const Faces& gone) const {
  constexpr double Slack = ZavResolution / 10;  // what got just past the wall ends beside its plane
  Faces usedUp;
  for (ZavFace* wall : gone) {
    const std::optional<ZavMathVector> normal = JudgedEdit::DirectionOf(wall, _Edit.before);
    Faces beside;
    if (normal) ZavRiloShapeUtilities::GetSmoothAdjacentFaces({wall}, &_Edit.before, beside);
    ZavListPtrZavCell corners;
    beside = ZavRiloBoneUtilities::GetRibbons(_Edit.live, beside);
    const Faces rounds = _Edit.change.ImagesOf(beside);
    if (beside.Size() > 1 && std::ranges::any_of(rounds, [&](const ZavFace* round) {
          return RunsOnPastWall(*round, *normal, wall->GetInnerPoint());
        }))
      usedUp.Append(wall);
    for (const ZavFace* round : rounds) round->GetCells(0, corners);
    int touching = 0, beyond = 0;
    for (ZavCell* corner : corners) {
      const ZavMathPoint& point = corner->GetAsVertex()->GetPoint();
      if (std::abs(normal->Dot(point - wall->GetInnerPoint())) > Slack) continue;
      touching++;
      if (wall->Locate(point) > 0) beyond++;
    }
    if (touching > 0 && beyond == 0) usedUp.AppendIfAbsent(wall);
  }
  return usedUp;
}

// Walls of which next to nothing is left beside a round that runs smoothly into them: nobody can tell where it ends, as
// far from there it is still in their plane. They should have gone.
VanishedForms::Faces VanishedForms::GetSliversBesideRounds() const {
  constexpr double Widest = 2 * ZavResolution, Before = 10;  // times as wide
  const auto widthOf = [](ZavFace* face) { return face->GetArea() / face->GetBoundingBox().GetDiagonal(); };
  Faces slivers;
  for (ZavFace* wall : _Edit.change.GetChanged())
    for (ZavFace* now : _Edit.change.ImagesOf(wall)) {
      if (!now->GetSurface()->IsPlane() || now->GetNbLoops() > 1) continue;  // a sliver has no room for a hole
      const double width = widthOf(now);
      if (width > Widest || widthOf(wall) < Before * width) continue;
      Faces beside;
      ZavRiloShapeUtilities::GetSmoothAdjacentFaces({now}, &_Edit.after, beside);
      if (!beside.IsEmpty()) slivers.AppendIfAbsent(Faces{wall});
    }
  return slivers;
}

// Walls that only parted the bevels of an edited face from others: in a plate that gets thinner, these meet.
VanishedForms::Faces VanishedForms::GetUsedUpByBevels(const Faces& gone) const {
  Faces beside, usedUp;
  ZavRiloShapeUtilities::GetConnectedFaces(_Edit.meant, &_Edit.before, beside);
  std::vector<Faces> forms;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(gone, forms);
  for (const Faces& form : forms) {
    Faces around;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(form), &_Edit.before, around);
    around.Remove(form);
    const bool areBevels = std::all_of(around.begin(), around.end(), [&](const ZavFace* face) {
      ZavDeclarativeManifold* feature = _Edit.live->GetDeclarativeManifold(face);
      return feature && feature->GetAsBoneChamfer() && !_Edit.change.ImagesOf({const_cast<ZavFace*>(face)}).IsEmpty();
    });
    if (areBevels && !around.Intersection(beside).IsEmpty()) usedUp.AppendIfAbsent(form);
  }
  return usedUp;
}

// Whether a face that goes along with one which has left the solid would come to lie beyond the other side of the wall
// that this one has passed. Before that, some of it may have been left within the wall.
bool VanishedForms::IsBeyondPassedWall(const ZavFace* along, const EditFaults& faults) const {
  return std::any_of(faults.vanished.begin(), faults.vanished.end(), [&](const ZavFace* moved) {
    const std::optional<JudgedEdit::FlatMove> move = _Edit.FlatMoveOf(moved);
    return move && std::any_of(faults.swept.begin(), faults.swept.end(), [&](const ZavFace* other) {
             constexpr double Opposite = -0.999;
             const std::optional<ZavMathVector> back = JudgedEdit::DirectionOf(other, _Edit.before);
             return back && move->normal.Dot(*back) < Opposite &&
                    ExtentAlong(move->normal, along, other->GetSurface()->EvalPoint({0, 0}) - move->shift).to < 0;
           });
  });
}

// Rounds and bevels that went with one of their two sides, as those around a web that is no longer there.
void VanishedForms::AppendRibbonsWithoutSide(EditFaults& faults) const {
  Faces left = faults.swept;
  left.AppendIfAbsent(faults.vanished);
  for (ZavFace* face : faults.gone.Difference(faults.swept)) {
    ZavDeclarativeManifold* ribbon = _Edit.live->GetDeclarativeManifold(face);
    if (!ZavRiloBoneUtilities::IsRibbon(ribbon) || !IsBeyondPassedWall(face, faults)) continue;
    for (const Faces& side : RibbonChange(*ribbon, _Edit.change).sides)
      if (!side.IsEmpty() && side.Difference(left).IsEmpty()) faults.swept.AppendIfAbsent(face);
  }
}

// A hole, a pocket, a boss, or the top of one: it only sinks into what lies around it, or only stands out and has a
// top.
bool VanishedForms::IsWholeFeature(const Faces& form) const {
  bool sinks = false, stands = false, hasTop = false;
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetEdgesFromFaces(form, edges);
  for (const ZavEdge* edge : edges) {
    Faces sides;
    _Edit.before.GetBnddFaces(edge, sides);
    const short convexity = TopologicalBasic::GetGlobalSharpness(edge, &_Edit.before).GetConvexity();
    if (sides.Difference(form).IsEmpty())
      hasTop |= convexity > 0;
    else
      sinks |= convexity > 0, stands |= convexity < 0;
  }
  return stands ? hasTop && !sinks : sinks;
}

// Features that went because the edit leaves them no room, such as a hole that a side has passed. The sides of a boss
// whose top gets flush are meant to go, but not the top of one whose sides lean until they meet.
VanishedForms::Faces VanishedForms::GetFeaturesWithoutRoom(const Faces& gone) const {
  Faces lost;
  if (_Edit.expected.removes || _Edit.meant.IsEmpty() || gone.IsEmpty()) return lost;
  Faces left = gone;
  for (const ZavFace* face : _Edit.meant)
    if (!_Edit.HasTurned(face)) left.Remove(GetSidesAround(face, _Edit.before));
  std::vector<Faces> forms;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(left, forms);
  for (const Faces& form : forms)
    if (IsWholeFeature(form)) lost.Append(form);
  return lost;
}
