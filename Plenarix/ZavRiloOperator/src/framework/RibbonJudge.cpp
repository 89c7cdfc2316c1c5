#include "RibbonJudge.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "Expectation.h"
#include "Same.h"
#include "TopologicalBasic.h"
#include "ZavCurve.h"
#include "ZavJexTopoUtilities.h"
#include "ZavLiveBody.h"
#include "ZavMathLine.h"
#include "ZavMathPlane.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSurface.h"
#include "ZavfynFaceUtil.h"

RibbonChange::RibbonChange(ZavDeclarativeManifold& feature, const ChangeReport& change) : feature(feature) {
  feature.GetFaces(own);
  now = change.ImagesOf(own);
  ZavListPtrZavCellManifold supports[2];
  ZavRiloBoneUtilities::GetSupports(&feature, supports[0], supports[1]);
  for (const int side : {0, 1}) {
    sides[side] = ZavfynFaceUtil::FacesOf(supports[side]);
    sidesNow[side] = change.ImagesOf(sides[side]);
    along.AppendIfAbsent(sides[side]);
  }
}

RibbonJudge::RibbonJudge(ZavRiloShapeSingleModifyFaceImpl& op, const Expectation& expected, const Faces& meant,
                         const ChangeReport& change)
    : _Op(op),
      _Expected(expected),
      _Meant(meant),
      _Change(change),
      _Before(change.GetBefore()),
      _After(change.GetAfter()),
      _Live(_Before.GetLiveBody()) {}

bool RibbonJudge::IsSharp(const ZavEdge* edge, const ZavBody* body) {
  return ZavRiloShapeUtilities::GetEdgeContinuity(edge, body) == 1;
}

bool RibbonJudge::IsFreeForm(const ZavFace* face) {
  return face->GetSurface()->GetCanonicalType() == 0;
}

bool RibbonJudge::IsEdgeThere(const Faces& one, const Faces& other, const ZavBody* body) {
  const auto countLoops = [](const ZavListPtrZavFace& faces) {
    int loops = 0;
    for (const ZavFace* face : faces) loops += face->GetNbLoops();
    return loops;
  };
  const bool isOneSmaller = countLoops(one) < countLoops(other);  // a plate may have a thousand holes
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetEdgesFromFaces(isOneSmaller ? one : other, edges);
  return std::any_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
    ZavListPtrZavFace around;
    body->GetBnddFaces(edge, around);
    return !around.Intersection(isOneSmaller ? other : one).IsEmpty() && IsSharp(edge, body);
  });
}

bool RibbonJudge::IsTurnedOver(const ZavFace& face, const ZavBody& before, const ZavFace& now, const ZavBody& after) {
  const ZavMathPoint point = now.GetInnerPoint();
  ZavSurParam there, here;
  ZavMathVector old, current;
  return now.GetSurface()->IsSameAs(face.GetSurface()) && face.GetSurface()->GetParamOfPoint(point, there) &&
         now.GetSurface()->GetParamOfPoint(point, here) && before.GetOutwardNormal(&face, there, old) &&
         after.GetOutwardNormal(&now, here, current) && old.Dot(current) < 0;
}

// Whether a side goes that it ran along: without the slot there is no rim to be bevelled.
bool RibbonJudge::OutlivesASide(const Ribbon& ribbon) const {
  return _Expected.removes && std::any_of(std::begin(ribbon.sides), std::end(ribbon.sides), [&](const Faces& faces) {
           return !faces.IsEmpty() && faces.Difference(_Meant).IsEmpty() &&
                  ZavRiloBoneUtilities::GetRibbons(_Live, faces).IsEmpty();
         });
}

// Whether a piece is still there although the face that it ran along has moved into the opposite side of its slot, and
// is no more. Where it gets out of the solid, what the border leaves of its rounds may stay, but nothing grows after
// it.
bool RibbonJudge::OutlivesAMovedSide(const Ribbon& ribbon) const {
  const auto isWithin = [&](const ZavFace* side) {
    const std::optional<ZavMathVector> shift = _Expected.ShiftOf(side);
    return shift && _Before.Locate(side->GetInnerPoint() + *shift) < 0;
  };
  const auto hasGrown = [](const ZavFace* piece, const Faces& now) {
    double area = 0;
    for (const ZavFace* image : now) area += image->GetArea();
    return area > 1.01 * piece->GetArea();
  };
  const Faces moved = ribbon.along.Intersection(_Meant);
  return std::any_of(moved.begin(), moved.end(), [&](ZavFace* side) {
    return _Change.ImagesOf(side).IsEmpty() && std::any_of(ribbon.own.begin(), ribbon.own.end(), [&](ZavFace* piece) {
             const Faces now = _Change.ImagesOf(piece);
             return ZavRiloShapeUtilities::AreConnected(side, Faces{piece}) && !now.IsEmpty() &&
                    (isWithin(side) || hasGrown(piece, now));
           });
  });
}

// Whether a piece is missing that ran beside a face of its own: another piece, of another form, has taken its place.
// Halves of a rim may have become one.
bool RibbonJudge::HasLostAPiece(const Ribbon& ribbon) const {
  const Faces &own = ribbon.own, &now = ribbon.now;
  return own.Size() > 1 && std::any_of(own.begin(), own.end(), [&](ZavFace* piece) {
           if (!_Change.ImagesOf(piece).IsEmpty()) return false;
           Faces beside, others = own;
           others.Remove(Faces{piece});
           const auto isOtherHalf = [&](const ZavFace* other) {
             return other->GetSurface()->IsSameAs(piece->GetSurface());
           };
           if (std::any_of(others.begin(), others.end(), isOtherHalf)) return false;
           ZavRiloShapeUtilities::GetAdjacentFaces({piece}, &_Before, beside);
           const Faces alongSides = beside.Intersection(ribbon.along);
           return std::any_of(alongSides.begin(), alongSides.end(), [&](ZavFace* side) {
             const Faces sideNow = _Change.ImagesOf(side);
             return !ZavRiloShapeUtilities::AreConnected(side, others) &&
                    std::any_of(sideNow.begin(), sideNow.end(),
                                [&](const ZavFace* image) { return ZavRiloShapeUtilities::AreConnected(image, now); });
           });
         });
}

static bool AreConical(const ZavListPtrZavFace& faces) {
  return std::all_of(faces.begin(), faces.end(),
                     [](const ZavFace* face) { return face->GetSurface()->GetCanonicalType() == ZavTypeId_Cone; });
}

// Whether an outer edge has become an inner corner or the other way round, as where the top of a boss sinks below its
// ground: that is another edge.
bool RibbonJudge::HasTurnedOver(const Ribbon& ribbon) const {
  ZavBoneFillet* const fillet = ribbon.feature.GetAsBoneFillet();
  const short before =
      fillet ? ZavRiloFilletUtilities::GetFilletBoneConvexity(fillet, &_Before)
             : ZavRiloChamferUtilities::GetChamferBoneConvexity(ribbon.feature.GetAsBoneChamfer(), &_Before);
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(ribbon.sidesNow[0], ribbon.sidesNow[1], edges);
  return before != 0 && std::all_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
           return TopologicalBasic::GetGlobalSharpness(edge, &_After).GetConvexity() == -before;
         });
}

// From where to where faces reach along a direction.
static std::pair<double, double> ReachAlong(const ZavMathVector& direction, const ZavListPtrZavFace& faces) {
  std::pair reach{HUGE_VAL, -HUGE_VAL};
  for (const ZavFace* face : faces) {
    double low = 0, high = 0;
    face->GetExtentAlong(direction, low, high);
    reach = {std::min(reach.first, low), std::max(reach.second, high)};
  }
  return reach;
}

// Whether a round has jumped to a wall elsewhere, as a moved face has passed all of its own one, such as the end of an
// ear. It may go on along the next part of its wall.
bool RibbonJudge::HasGoneElsewhere(const Ribbon& round) const {
  const auto liesApart = [&](const ZavFace* wall) {
    ZavMathPlane plane;
    if (!wall->GetSurface()->GetPlane(plane)) return false;
    const auto before = ReachAlong(plane.GetNormal(), round.own), now = ReachAlong(plane.GetNormal(), round.now);
    return now.first > before.second || now.second < before.first;
  };
  Faces beside;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(round.now, &_After, beside);
  const Faces walls = _Change.OriginsOf(beside);
  const auto isLeft = [&](ZavFace* wall) {
    return liesApart(wall) && !ZavRiloShapeUtilities::AreConnected(wall, walls.Difference(_Meant));
  };
  return std::any_of(std::begin(round.sides), std::end(round.sides), [&](const Faces& side) {
    return !side.IsEmpty() && _Change.ImagesOf(side).IsEmpty() && side.Intersection(_Meant).IsEmpty() &&
           std::all_of(side.begin(), side.end(), isLeft);
  });
}

// Whether some of a ribbon has stayed where it was, or hangs down to there, while the flat face above it moved
// outwards: a dent or a ramp, as over a rib that ended within its height.
bool RibbonJudge::HasLeftAPieceBehind(const Ribbon& ribbon) const {
  const ZavBoneFillet* fillet = ribbon.feature.GetAsBoneFillet();
  if (fillet && ZavRiloFilletUtilities::IsBackOfWall(fillet)) return false;  // it gets as wide as that
  // Along these a ribbon reaches as deep wherever the face above lies.
  const auto isEven = [](const ZavFace* wall, const ZavMathVector& up) {
    ZavMathAxis frame;
    return wall->GetSurface()->IsPlane() ||
           (wall->GetSurface()->GetCanonicalType() == ZavTypeId_Cylinder && wall->GetSurface()->GetAxisSystem(frame) &&
            frame.GetThirdDirection().IsParallel(up, NearlySameDirection));
  };
  const auto hasLeft = [&](const Faces& top, const Faces& walls) {
    ZavMathVector up;
    if (top.Size() != 1 || !_Meant.Contains(top[1]) || !top[1]->GetSurface()->IsPlane() || walls.IsEmpty() ||
        !_Before.GetOutwardNormal(top[1], top[1]->GetInnerParam(), up) ||
        !std::all_of(walls.begin(), walls.end(), [&](const ZavFace* wall) { return isEven(wall, up); }))
      return false;
    if (!IsEdgeThere(ribbon.own, walls, &_Before)) return false;  // another bevel tells where it ends
    const std::optional<ZavMathVector> shift = _Expected.ShiftOf(top[1]);
    const double way = shift ? up.Dot(*shift) : 0;
    const auto [low, high] = ReachAlong(up, ribbon.own);
    const double depth = up.Dot(top[1]->GetInnerPoint() - ZavMathPoint()) - low;
    const bool isBelow = depth > (high - low) / 2;  // not around a floor
    constexpr double Slack = 0.01;
    return way > 0 && isBelow && ReachAlong(up, ribbon.now).first < low + way - Slack * depth;
  };
  return hasLeft(ribbon.sides[0], ribbon.sides[1]) || hasLeft(ribbon.sides[1], ribbon.sides[0]);
}

// Walls behind which a ribbon has left a groove on its way past the end of something, as between it and a post that is
// higher than the top now: another way leaves none.
RibbonJudge::Faces RibbonJudge::GetUndercutWalls(const Ribbon& ribbon) const {
  Faces beside, undercut;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbon.now), &_After, beside);
  const auto standsOut = [&](const ZavFace* face) {
    return std::any_of(_Meant.begin(), _Meant.end(), [&](const ZavFace* moved) {
      ZavMathVector up;
      return ribbon.along.Contains(moved) && moved->GetSurface()->IsPlane() &&
             _Before.GetOutwardNormal(moved, moved->GetInnerParam(), up) &&
             ReachAlong(up, {const_cast<ZavFace*>(face)}).second > ReachAlong(up, ribbon.now).second + ZavResolution;
    });
  };
  for (ZavFace* wall : ribbon.along.Difference(_Meant))
    if (std::any_of(beside.begin(), beside.end(), [&](const ZavFace* face) {
          return !_Before.Contains(face) && IsTurnedOver(*wall, _Before, *face, _After) && standsOut(face);
        }))
      undercut.Append(wall);
  return undercut;
}

// What ran on over a ribbon as far as that let it, as the top of a rib does, and ends at the wall below it now: nothing
// tells where else. Nor does it of a gusset that ended below the ribbon: it stands out behind that now.
RibbonJudge::Faces RibbonJudge::GetCutShort(const Ribbon& ribbon) const {
  const Faces walls = ribbon.along.Difference(_Meant);
  const auto isBack = [&](const ZavFace* face, const ZavBody& body) {
    return std::any_of(walls.begin(), walls.end(),
                       [&](const ZavFace* wall) { return IsTurnedOver(*wall, _Before, *face, body); });
  };
  const auto backsBeside = [&](const Faces& faces, const ZavBody& body) {
    Faces beside, backs;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), &body, beside);
    for (ZavFace* face : beside)
      if ((&body == &_Before || !_Before.Contains(face)) && isBack(face, body)) backs.Append(face);
    return backs;
  };
  Faces ends, cutShort;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbon.own), &_Before, ends);
  ends.Remove(ribbon.along), ends.Remove(_Meant), ends.Remove(ZavRiloBoneUtilities::GetRibbons(_Live, ends));
  for (ZavFace* end : ends) {
    const Faces now = _Change.ImagesOf(end);
    if (_After.Contains(end) || now.IsEmpty() || ZavJexTopoUtilities::AreConnected(now, ribbon.now)) continue;
    if (!backsBeside(now, _After).IsEmpty()) cutShort.Append(end);
  }
  const Faces backs = backsBeside(ribbon.now, _After);
  if (backs.IsEmpty() || !backsBeside(ribbon.own, _Before).IsEmpty()) return cutShort;  // a groove that was there
  Faces standing;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(backs), &_After, standing);
  standing.Remove(ribbon.now);
  cutShort.AppendIfAbsent(_Change.OriginsOf(standing).Difference(ribbon.along).Difference(_Meant));
  return cutShort;
}

// Whether another ribbon, which ran elsewhere, lies between the sides of one that is gone: a round along the rim that
// went on down an upright edge, where a smaller one was.
bool RibbonJudge::HasGivenWayToAnother(const Ribbon& ribbon) const {
  const auto besideBoth = [](const Faces(&sides)[2], const ZavBody& body) {
    Faces beside[2];
    for (const int side : {0, 1})
      ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(sides[side]), &body, beside[side]);
    return beside[0].Intersection(beside[1]);
  };
  const Faces there = ZavRiloBoneUtilities::GetRibbons(_After.GetLiveBody(), besideBoth(ribbon.sidesNow, _After));
  if (there.IsEmpty()) return false;
  const Faces before = besideBoth(ribbon.sides, _Before);
  return std::any_of(there.begin(), there.end(), [&](ZavFace* face) {
    const Faces origins = _Change.OriginsOf({face});
    return !origins.IsEmpty() && origins.Intersection(before).IsEmpty();
  });
}

// Whether each piece of a ribbon is as it was and has gone as far as the face that moved, or gets longer along that
// way: then it has its size, however its sides meet.
bool RibbonJudge::IsCarriedAlong(const Ribbon& ribbon) const {
  constexpr double SameArea = 1e-4, Near = 0.001;
  const std::optional<ZavMathVector> shift = _Meant.IsEmpty() ? std::nullopt : _Expected.ShiftOf(_Meant[1]);
  if (!shift) return false;
  return std::all_of(ribbon.own.begin(), ribbon.own.end(), [&](ZavFace* piece) {
    const Faces now = _Change.ImagesOf(piece);
    ZavMathAxis frame;
    if (now.Size() != 1) return false;
    if (now[1]->GetSurface()->GetCanonicalType() == ZavTypeId_Cylinder && now[1]->GetSurface()->GetAxisSystem(frame) &&
        frame.GetThirdDirection().IsParallel(*shift, NearlySameDirection))
      return true;
    const auto isShifted = [&](const ZavMathVector& along) {
      const auto before = ReachAlong(along, {piece}), after = ReachAlong(along, now);
      const double way = along.Dot(*shift);
      return std::abs(after.first - before.first - way) < Near && std::abs(after.second - before.second - way) < Near;
    };
    ZavListPtrZavEdge borders;
    ZavRiloShapeUtilities::GetEdgesFromFaces({piece}, borders);
    double most = SameArea * piece->GetArea();  // rough borders of small pieces lie more exactly afterwards
    for (const ZavEdge* border : borders) most += Near * border->GetLength();
    return std::abs(now[1]->GetArea() - piece->GetArea()) < most && isShifted({1, 0, 0}) && isShifted({0, 1, 0}) &&
           isShifted({0, 0, 1});
  });
}

static std::optional<ZavMathVector> NormalAt(const ZavFace& face, const ZavMathPoint& point, const ZavBody& body) {
  ZavSurParam at;
  ZavMathVector normal;
  if (!face.GetSurface()->GetParamOfPoint(point, at) || !body.GetOutwardNormal(&face, at, normal)) return {};
  return normal;
}

// Whether a round goes on beyond where it runs into its flat sides, and turns farther than these do.
static bool RollsPastItsSides(const ZavListPtrZavFace& round, const ZavListPtrZavFace (&sides)[2],
                              const ZavBody& body) {
  constexpr double SLACK = 0.03;  // files draw some rounds a degree too long
  return std::any_of(round.begin(), round.end(), [&](ZavFace* piece) {
    if (piece->GetSurface()->GetCanonicalType() != ZavTypeId_Cylinder) return false;
    ZavListPtrZavFace beside;
    ZavRiloShapeUtilities::GetAdjacentFaces({piece}, &body, beside);
    std::optional<ZavMathVector> normals[2];
    for (const int side : {0, 1}) {
      const ZavListPtrZavFace own = beside.Intersection(sides[side]);
      if (own.IsEmpty() || !own[1]->GetSurface()->IsPlane()) return false;
      normals[side] = NormalAt(*own[1], own[1]->GetInnerPoint(), body);
    }
    if (!normals[0] || !normals[1] || normals[0]->Dot(*normals[1]) < -0.9) return false;
    const ZavMathVector between = *normals[0] + *normals[1];  // as long as twice the cosine of half the angle
    const double least = between.Dot(between) / 2 - SLACK;
    ZavListPtrZavEdge borders;
    ZavRiloShapeUtilities::GetEdgesFromFaces({piece}, borders);
    return std::any_of(borders.begin(), borders.end(), [&](const ZavEdge* border) {
      const auto normal = NormalAt(*piece, border->GetMiddlePoint(), body);
      return normal && normal->Dot(between) < least;
    });
  });
}

// Whether a round that led from a moved face right to a wall leads to something else now, and the wall ends below that,
// as where a slope beside it has taken its place. A bore may part it from the moved face.
static bool HasLostItsWall(const RibbonChange& round, const ZavListPtrZavFace& meant, const ChangeReport& change) {
  using Faces = ZavListPtrZavFace;
  const auto besideOf = [](const Faces& faces, const ZavBody& body) {
    Faces beside;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(faces, &body, beside);
    return beside;
  };
  const auto areJoined = [&](const Faces& pieces, const Faces& one, const Faces& other, const ZavBody& body) {
    return std::any_of(pieces.begin(), pieces.end(), [&](ZavFace* piece) {
      const Faces beside = besideOf({piece}, body);
      return !beside.Intersection(one).IsEmpty() && !beside.Intersection(other).IsEmpty();
    });
  };
  const Faces beside = besideOf(round.own, change.GetBefore()), moved = beside.Intersection(meant);
  const Faces movedNow = change.ImagesOf(moved);
  if (movedNow.IsEmpty()) return false;
  const Faces walls = beside.Difference(meant).Intersection(round.along);
  if (walls.Size() != 1) return false;  // beside a part of its top that stays, a step is left
  const Faces besideNow = besideOf(round.now, change.GetAfter());
  if (besideNow.Intersection(movedNow).IsEmpty()) return false;
  return std::any_of(walls.begin(), walls.end(), [&](ZavFace* wall) {
    const Faces now = change.ImagesOf(wall);
    return wall->GetSurface()->IsPlane() && !besideNow.Intersection(now).IsEmpty() &&
           areJoined(round.own, {wall}, moved, change.GetBefore()) &&
           !areJoined(round.now, now, movedNow, change.GetAfter());
  });
}

// Whether a ribbon that ended at a flat side gets higher than that now, as at the lip of a pocket, where none of the
// side lay before: this should end it there, too.
static bool StandsOutOfASide(const RibbonChange& ribbon, const ChangeReport& change) {
  using Faces = ZavListPtrZavFace;
  const auto passes = [](const Faces& faces, const Faces& side, const ZavBody& body) {
    ZavMathVector up;
    if (side.IsEmpty() || !side[1]->GetSurface()->IsPlane() ||
        !body.GetOutwardNormal(side[1], side[1]->GetInnerParam(), up))
      return std::optional<bool>();
    const double height = up.Dot(side[1]->GetInnerPoint() - ZavMathPoint());
    return std::optional(ReachAlong(up, faces).second > height + 10 * ZavResolution);
  };
  return std::ranges::any_of(std::array{0, 1}, [&](int side) {
    return ribbon.sides[side].Size() == 1 &&
           RibbonJudge::IsEdgeThere(ribbon.own, ribbon.sides[side], &change.GetBefore()) &&
           passes(ribbon.own, ribbon.sides[side], change.GetBefore()) == false &&
           passes(ribbon.now, ribbon.sidesNow[side], change.GetAfter()) == true;
  });
}

// Whether a round ran on smoothly from one side into another round, which was erased: that takes no more than itself
// away. Pieces between bevels go with them.
bool RibbonJudge::RanIntoAnErasedOne(const Ribbon& ribbon) const {
  return _Expected.removes && ribbon.feature.GetAsBoneFillet() && std::ranges::any_of(std::array{0, 1}, [&](int side) {
           const Faces& beside = ribbon.sides[side];
           return !beside.IsEmpty() && beside.Difference(_Meant).IsEmpty() && !ribbon.sidesNow[1 - side].IsEmpty() &&
                  !IsEdgeThere(ribbon.own, beside, &_Before) &&
                  ZavRiloBoneUtilities::GetRibbons(_Live, beside).Size() == beside.Size();
         });
}

void RibbonJudge::Compare(const Ribbon& ribbon, EditFaults& faults) const {
  const Faces &own = ribbon.own, &now = ribbon.now;
  if (now.IsEmpty()) {
    const bool isMissing = (IsEdgeThere(ribbon.sidesNow[0], ribbon.sidesNow[1], &_After) && !HasTurnedOver(ribbon)) ||
                           RanIntoAnErasedOne(ribbon);
    const bool isOther = _Expected.MovesFaces() && HasGivenWayToAnother(ribbon);
    (isMissing ? faults.lost : isOther ? faults.resized : faults.gone).Append(own);
    return;
  }
  const bool isOther = !HasItsSize(ribbon) || !HasItsWidths(ribbon) || HasLostAPiece(ribbon);
  if (OutlivesASide(ribbon) || (isOther && !IsCarriedAlong(ribbon))) {
    faults.resized.Append(own);
    const ZavBoneFillet* fillet = ribbon.feature.GetAsBoneFillet();
    if (fillet && !fillet->IsConstant() && ZavRiloFilletUtilities::HasRadiiOf(now, _After, *fillet))
      faults.hardlyResized.Append(own);
  }
  // The cone that bevels the head of a bolt lies across its edges: built along them, it would be a ring of flat ones.
  const auto isFlat = [](const ZavFace* face) { return face->GetSurface()->IsPlane(); };
  if (ribbon.feature.GetAsBoneChamfer() && AreConical(own) && std::all_of(now.begin(), now.end(), isFlat))
    faults.wrong = "A conical bevel would get flat.";
  if (_Expected.MovesFaces() && OutlivesAMovedSide(ribbon))
    faults.wrong = "A round or bevel would outlive the face that it runs along.";
  // Another way is better then, if there is one: pieces that lean with their walls look alike.
  if (_Op.FollowsInPlace() && HasLeftAPieceBehind(ribbon)) faults.resized.AppendIfAbsent(own);
  if (_Expected.MovesFaces()) {
    if (IsCutByTheNextWall(ribbon)) faults.resized.AppendIfAbsent(own);
    if (_Expected.replacements.empty() && StandsOutOfASide(ribbon, _Change)) faults.resized.AppendIfAbsent(own);
    faults.displaced.AppendIfAbsent(GetUndercutWalls(ribbon));
    faults.leftBehind.AppendIfAbsent(GetCutShort(ribbon));
  }
  // Built again, it may have left out a part of its edge.
  const bool isSharpAgain = _Expected.MovesFaces() && !IsEdgeThere(ribbon.sides[0], ribbon.sides[1], &_Before) &&
                            IsEdgeThere(ribbon.sidesNow[0], ribbon.sidesNow[1], &_After) && !HasTurnedOver(ribbon);
  if (isSharpAgain || IsPartlyLost(ribbon)) faults.wrong = "An edge that was rounded or bevelled would be sharp.";
  if (_Expected.MovesFaces() && ribbon.feature.GetAsBoneFillet() && HasGoneElsewhere(ribbon))
    faults.wrong = "A round would jump to a wall elsewhere.";
  if (_Expected.MovesFaces() && ribbon.feature.GetAsBoneFillet() && HasLostItsWall(ribbon, _Meant, _Change))
    faults.wrong = "A wall would end below the round that led to it.";
  if (ribbon.feature.GetAsBoneFillet() && HasLeftItsSides(ribbon))
    faults.wrong = "A round would no longer run smoothly into its sides.";
  if (ribbon.feature.GetAsBoneFillet() && !RollsPastItsSides(own, ribbon.sides, _Before) &&
      RollsPastItsSides(now, ribbon.sidesNow, _After))
    faults.wrong = "A round would go on beyond its sides.";
  if (ribbon.feature.GetAsBoneFillet() && RunsAroundItsEnd(ribbon))
    faults.wrong = "A round would run around what only cuts it off.";
}

bool RibbonJudge::IsCreaseWithout(ZavFace* corner) const {
  if (!_Change.ImagesOf(corner).IsEmpty()) return false;
  Faces beside;
  ZavRiloShapeUtilities::GetAdjacentFaces({corner}, &_Before, beside);
  const Faces rounds = ZavRiloBoneUtilities::GetRibbons(_Live, beside);
  const auto isGone = [&](ZavFace* round) { return _Change.ImagesOf(round).IsEmpty(); };
  if (std::any_of(rounds.begin(), rounds.end(), isGone)) return false;  // the others end where it was
  return std::any_of(rounds.begin(), rounds.end(), [&](ZavFace* one) {
    return std::any_of(rounds.begin(), rounds.end(), [&](ZavFace* other) {
      return one != other && !IsEdgeThere({one}, {other}, &_Before) &&
             IsEdgeThere(_Change.ImagesOf(one), _Change.ImagesOf(other), &_After);
    });
  });
}

static std::optional<ZavMathLine> CornerOf(const ZavFace* side, const ZavFace* other) {
  ZavMathPlane first, second;
  ZavMathLine corner;
  if (!side->GetSurface()->GetPlane(first) || !other->GetSurface()->GetPlane(second) ||
      first.Intersect(second, corner) != 1)
    return {};
  return corner;
}

static std::optional<ZavMathLine> CornerOf(const ZavListPtrZavFace& side, const ZavListPtrZavFace& other) {
  return side.IsEmpty() || other.IsEmpty() ? std::nullopt : CornerOf(side[1], other[1]);
}

// From the line or circle where two sides meet: flat ones, or one of them round and square to the other.
static std::optional<double> DistanceToCorner(const ZavListPtrZavFace& side, const ZavListPtrZavFace& other,
                                              const ZavMathPoint& point) {
  if (const std::optional<ZavMathLine> corner = CornerOf(side, other)) return corner->DistanceTo(point);
  if (side.IsEmpty() || other.IsEmpty()) return {};
  const ZavSurface *flat = side[1]->GetSurface(), *round = other[1]->GetSurface();
  if (flat->GetCanonicalType() != ZavTypeId_Plane) std::swap(flat, round);
  ZavMathPlane plane;
  ZavMathAxis frame;
  double radius = 0;
  if (round->GetCanonicalType() != ZavTypeId_Cylinder || !flat->GetPlane(plane) || !round->GetAxisSystem(frame) ||
      !round->GetRadius(radius) || !frame.GetThirdDirection().IsParallel(plane.GetNormal(), NearlySameDirection))
    return {};
  const double out = ZavMathLine(frame.GetOrigin(), frame.GetThirdDirection()).DistanceTo(point) - radius;
  return std::hypot(out, plane.DistanceTo(point));
}

// How far a ribbon reaches from where its sides meet, on the first one. Nothing for those that meet in no simple
// corner.
static std::optional<double> WidthOn(const ZavListPtrZavFace& side, const ZavListPtrZavFace& other,
                                     const ZavListPtrZavFace& ribbon, const ZavBody* body) {
  for (ZavFace* piece : ribbon) {
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetEdgesFromFaces({piece}, edges);
    ZavListPtrZavFace beside[2];
    const ZavEdge* track = nullptr;
    for (ZavEdge* edge : edges) {
      ZavListPtrZavFace around;
      body->GetBnddFaces(edge, around);
      if (!around.Intersection(side).IsEmpty()) track = edge, beside[0] = around.Intersection(side);
      if (!around.Intersection(other).IsEmpty()) beside[1] = around.Intersection(other);
    }
    if (!track) continue;
    if (beside[1].IsEmpty() && other.Size() == 1) beside[1] = other;  // another bevel has cut it off from there
    if (const std::optional<double> width = DistanceToCorner(beside[0], beside[1], track->GetMiddlePoint()))
      return width;
  }
  return {};
}

// Edges that faces share, and that lie outside of the solid as it was.
ZavListPtrZavEdge RibbonJudge::MeetOutside(const Faces& one, const Faces& other) const {
  ZavListPtrZavEdge between, outside;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(one, other, between);
  constexpr int Outside = 1;
  for (ZavEdge* edge : between)
    if (_Before.Locate(edge->GetMiddlePoint()) == Outside) outside.Append(edge);
  return outside;
}

// The largest angle that faces make where they meet.
static double BendBetween(const ZavListPtrZavFace& one, const ZavListPtrZavFace& other, const ZavBody& body) {
  constexpr int Places = 10;
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(one, other, edges);
  double most = 0;
  for (const ZavEdge* edge : edges) {
    ZavListPtrZavFace sides;
    body.GetBnddFaces(edge, sides);
    const ZavCrvLimits limits = edge->GetLimits();
    for (int i = 0; i <= Places; i++) {
      const double place = limits.GetLow() + (limits.GetHigh() - limits.GetLow()) * i / Places;
      double angle = 0;
      if (sides.Size() == 2 &&
          TopologicalBasic::GetAngle(edge, sides[1], sides[2], place, angle, body.GetShell(sides[1])))
        most = std::max(most, angle);
    }
  }
  return most;
}

// Whether a fillet no longer runs smoothly into a side. That may end where it did, at a step as high as the way.
bool RibbonJudge::HasLeftItsSides(const Ribbon& fillet) const {
  const auto bendsAway = [&](ZavFace* face, ZavFace* side) {
    constexpr double Clearly = 1.5;  // times as far as in a rough file
    const Faces now = _Change.ImagesOf(face), sideNow = _Change.ImagesOf(side);
    return IsEdgeThere(now, sideNow, &_After) &&
           BendBetween(now, sideNow, _After) > Clearly * BendBetween({face}, {side}, _Before);
  };
  const auto endsAtStep = [&](ZavFace* face, ZavFace* side) {
    constexpr double There = 1e-5;
    ZavListPtrZavEdge before, after;
    ZavRiloShapeUtilities::GetCommonBoundingEdges({face}, {side}, before);
    ZavRiloShapeUtilities::GetEdgesFromFaces(_Change.ImagesOf(side), after);
    return std::any_of(after.begin(), after.end(), [&](const ZavEdge* edge) {
      const ZavMathPoint middle = edge->GetMiddlePoint();
      return std::any_of(before.begin(), before.end(), [&](const ZavEdge* old) {
        return old->GetMiddlePoint().DistanceTo(middle) < There && IsSharp(edge, &_After);
      });
    });
  };
  return std::any_of(fillet.own.begin(), fillet.own.end(), [&](ZavFace* face) {
    Faces smooth;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({face}, &_Before, smooth);
    const Faces now = _Change.ImagesOf(face);
    const Faces beside = smooth.Intersection(fillet.along);
    return std::any_of(beside.begin(), beside.end(), [&](ZavFace* side) {
      return !IsEdgeThere({face}, {side}, &_Before) &&  // its ends may have been sharp beside it before
             (bendsAway(face, side) || (!now.IsEmpty() && endsAtStep(face, side)));
    });
  });
}

// Whether a fillet rolls over the mouth of a bore that was cut into it: built again, it takes that for its edge. A free
// form that was there before has only gone along.
bool RibbonJudge::RunsAroundItsEnd(const Ribbon& fillet) const {
  if (std::any_of(fillet.own.begin(), fillet.own.end(), IsFreeForm)) return false;
  Faces around;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(fillet.own), &_Before, around);
  around.Remove(fillet.along), around.Remove(ZavRiloBoneUtilities::GetRibbons(_Live, around));
  const auto rollsOver = [&](ZavFace* piece, const Faces& mouth) {
    const Faces origins = _Change.OriginsOf({piece});
    if (std::any_of(origins.begin(), origins.end(), IsFreeForm)) return false;
    Faces smooth;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({piece}, &_After, smooth);
    const auto runsInto = [&](const Faces& faces) { return !smooth.Intersection(faces).IsEmpty(); };
    return IsFreeForm(piece) && runsInto(fillet.now) && runsInto(fillet.sidesNow[0]) != runsInto(fillet.sidesNow[1]) &&
           IsEdgeThere({piece}, mouth, &_After);
  };
  return std::any_of(around.begin(), around.end(), [&](ZavFace* end) {
    const Faces mouth = _Change.ImagesOf(end);
    Faces beside;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(mouth), &_After, beside);
    return IsEdgeThere({end}, fillet.own, &_Before) &&
           std::any_of(beside.begin(), beside.end(), [&](ZavFace* piece) { return rollsOver(piece, mouth); });
  });
}

// Whether a side of a ribbon and a face that cuts it off, which stay where they are, meet now where the ribbon was.
bool RibbonJudge::IsPartlyLost(const Ribbon& ribbon) const {
  Faces around;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbon.own), &_Before, around);
  // Where a side meets something that the ribbon would not reach now, it is not missing.
  const auto reaches = [&](ZavFace* side, const ZavEdge* edge) {
    const Faces& other = ribbon.sides[ribbon.sides[0].Contains(side)];
    const std::optional<double> width = WidthOn({side}, other, ribbon.own, &_Before);
    const std::optional<double> away =
        DistanceToCorner(_Change.ImagesOf(side), _Change.ImagesOf(other), edge->GetMiddlePoint());
    return !width || !away || *away < *width - 1e-6;
  };
  // A step between two of its pieces, as high as one of them moved, is none of its ends.
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetEdgesFromFaces(ribbon.now, borders);
  const auto isOfRibbon = [&](const ZavVertex* corner) {
    return std::any_of(borders.begin(), borders.end(), [&](const ZavEdge* border) {
      return border->GetStartVertex() == corner || border->GetEndVertex() == corner;
    });
  };
  const auto isStep = [&](const ZavEdge* edge) {
    return isOfRibbon(edge->GetStartVertex()) && isOfRibbon(edge->GetEndVertex());
  };
  const auto stays = [&](const Faces& faces) { return faces.Intersection(_Meant).IsEmpty(); };
  const auto wereApart = [&](const ZavFace* one, const ZavFace* other) {  // by nothing that the edit takes away
    return !ZavRiloShapeUtilities::AreConnected(one, Faces{const_cast<ZavFace*>(other)}) &&
           std::none_of(_Meant.begin(), _Meant.end(), [&](ZavFace* face) {
             return ZavRiloShapeUtilities::AreConnected(one, Faces{face}) &&
                    ZavRiloShapeUtilities::AreConnected(other, Faces{face});
           });
  };
  // A wall that moved may meet the floor of something shallow that was cut into a bevel.
  const auto meetWithin = [&](ZavFace* side, ZavFace* end) {
    const Faces &other = ribbon.sides[ribbon.sides[0].Contains(side)], now = _Change.ImagesOf(side);
    const std::optional<double> width = WidthOn({side}, other, ribbon.own, &_Before);
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetCommonBoundingEdges(now, _Change.ImagesOf(end), edges);
    ZavMathPlane floor, top;
    return width && ribbon.feature.GetAsBoneChamfer() && end->GetSurface()->GetPlane(floor) && !other.IsEmpty() &&
           other[1]->GetSurface()->GetPlane(top) &&
           floor.GetNormal().IsParallel(top.GetNormal(), NearlySameDirection) &&
           !IsEdgeThere({side}, {end}, &_Before) && std::any_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
             const std::optional<double> away = DistanceToCorner(now, _Change.ImagesOf(other), edge->GetMiddlePoint());
             return away && *away < *width - 1e-6;
           });
  };
  for (ZavFace* end : around.Difference(ribbon.along)) {
    if (stays({end}) && !ZavRiloBoneUtilities::IsRibbon(_Live->GetDeclarativeManifold(end)))
      for (ZavFace* side : ribbon.along.Intersection(_Meant))
        if (_Expected.MovesFaces() && meetWithin(side, end)) return true;
    if (!stays({end}) || ZavRiloBoneUtilities::IsRibbon(_Live->GetDeclarativeManifold(end))) continue;
    for (ZavFace* side : ribbon.along) {
      if (!stays({side}) || !wereApart(side, end)) continue;
      const ZavListPtrZavEdge edges = MeetOutside(_Change.ImagesOf(side), _Change.ImagesOf(end));
      if (std::any_of(edges.begin(), edges.end(),
                      [&](const ZavEdge* edge) { return reaches(side, edge) && !isStep(edge); }))
        return true;
    }
  }
  return false;
}

// The corner of a lofted arm looks like a round whose radius changes on the way; it belongs to the skin beside it.
static bool RunsAlongSkins(const RibbonChange& fillet) {
  return std::all_of(std::begin(fillet.sides), std::end(fillet.sides), [](const ZavListPtrZavFace& faces) {
    return !faces.IsEmpty() && std::all_of(faces.begin(), faces.end(), RibbonJudge::IsFreeForm);
  });
}

// 1 where a round face is the outside of its material, as that of a pin, and -1 where it is a hole.
static short BendOf(const ZavFace& face, const ZavBody& body) {
  ZavMathAxis axis;
  ZavMathVector outwards;
  if (!face.GetSurface()->GetAxisSystem(axis) || !body.GetOutwardNormal(&face, face.GetInnerParam(), outwards))
    return 0;
  const ZavMathPoint point = face.GetInnerPoint();
  return (point - ZavMathLine(axis.GetOrigin(), axis.GetThirdDirection()).Project(point)).Dot(outwards) > 0 ? 1 : -1;
}

bool RibbonJudge::HasItsSize(const Ribbon& ribbon) const {
  const ZavBoneFillet* fillet = ribbon.feature.GetAsBoneFillet();
  if (!fillet || ZavRiloFilletUtilities::IsBackOfWall(fillet)) return true;  // the back of a wall is as wide as that
  const Faces &own = ribbon.own, &now = ribbon.now;
  const bool isOfLeaningWalls = AreConical(now);  // as they get higher, the rounds of their corners get wider
  if (!fillet->IsConstant()) {
    const bool bulges = AreConical(own) && !isOfLeaningWalls;  // built again, it only has its radii here and there
    return isOfLeaningWalls || RunsAlongSkins(ribbon) || (!bulges && !IsStretched(own));  // or end with another one
  }
  const double wanted = ZavRiloFilletUtilities::GetTargetRadius(fillet, _Op.GetNumOperatorId(),
                                                                _Op.GetPersistentCellInfra()->GetSpecInfra());
  const bool wasRolled = std::all_of(own.begin(), own.end(), [&](const ZavFace* face) {
    return ZavRiloFilletUtilities::IsRolled(*face, fillet->GetRadius());
  });
  // Around a narrower pin or upright no ball of this size rolls along the edge, and a piece of another form leads on.
  Faces tight;
  for (const Faces& side : ribbon.sidesNow)
    for (ZavFace* face : side)
      if (double radius = 0; face->GetSurface()->GetRadius(radius) && radius < wanted &&
                             BendOf(*face, _After) == ZavRiloFilletUtilities::GetFilletBoneConvexity(fillet, &_Before))
        tight.Append(face);
  // Pieces of a rough chain differ a little: each is to stay as it was.
  const bool isKept = wanted == fillet->GetRadius();
  const auto wantedOf = [&](ZavFace* piece) {
    const Faces before = _Change.OriginsOf(Faces{piece}).Intersection(own);
    double major = 0, radius = 0;
    const bool isKnown = before.Size() == 1 && (before[1]->GetSurface()->GetTorus(major, radius) ||
                                                before[1]->GetSurface()->GetRadius(radius));
    return isKnown && isKept ? radius : wanted;
  };
  return std::all_of(now.begin(), now.end(), [&](ZavFace* face) {
    double major = 0, radius = 0;
    const ZavSurface* surface = face->GetSurface();
    if (!surface->GetTorus(major, radius) && !surface->GetRadius(radius))
      return !wasRolled || ZavRiloFilletUtilities::IsRolled(*face, wanted) ||
             (isKept && ZavRiloFilletUtilities::HasArcsOf(*face, wanted)) ||
             ZavRiloShapeUtilities::AreConnected(face, tight);
    // A free form that is nearly round has another radius wherever it is measured.
    const bool isExact = surface->GetType() == surface->GetCanonicalType();
    return IsSameSize(radius, wantedOf(face)) || (!isExact && ZavRiloFilletUtilities::IsRolled(*face, wanted));
  });
}

// How far its borders on the two sides are apart, roughly: along a round edge its pieces lie beside each other.
static std::optional<double> WidthAcross(const ZavListPtrZavFace& side, const ZavListPtrZavFace& other,
                                         const ZavListPtrZavFace& bevel) {
  ZavListPtrZavEdge tracks[2];
  ZavRiloShapeUtilities::GetCommonBoundingEdges(side, bevel, tracks[0]);
  ZavRiloShapeUtilities::GetCommonBoundingEdges(other, bevel, tracks[1]);
  std::optional<double> width;
  for (const ZavEdge* one : tracks[0])
    for (const ZavEdge* two : tracks[1]) {
      ZavMathPoint foot;
      double at = 0;
      if (!two->GetCurve()->GetParamOfPoint(one->GetMiddlePoint(), at)) continue;
      two->GetCurve()->Eval(at, foot);
      if (const double apart = one->GetMiddlePoint().DistanceTo(foot); !width || apart < *width) width = apart;
    }
  return width;
}

// How far from the corner of its flat sides a flat bevel would meet the first one. Nothing for others.
static std::optional<double> ReachOn(const ZavListPtrZavFace& side, const ZavListPtrZavFace& other,
                                     const ZavListPtrZavFace& bevel) {
  ZavMathPlane plane, ground;
  const std::optional<ZavMathLine> corner = CornerOf(side, other);
  if (!corner || bevel.IsEmpty() || !bevel[1]->GetSurface()->GetPlane(plane) ||
      std::abs(corner->GetDirection().Dot(plane.GetNormal())) > NearlySameDirection ||
      !side[1]->GetSurface()->GetPlane(ground))
    return {};
  const double slope = std::abs(corner->GetDirection().Cross(ground.GetNormal()).Dot(plane.GetNormal()));
  if (slope < NearlySameDirection) return {};
  return plane.DistanceTo(corner->GetOrigin()) / slope;
}

// Whether a piece of a bevel stayed behind, or went too far, when one of its sides moved. It may no longer touch both.
bool RibbonJudge::HasLeftItsCorner(const Ribbon& bevel) const {
  return std::any_of(bevel.own.begin(), bevel.own.end(), [&](ZavFace* piece) {
    Faces around;
    ZavRiloShapeUtilities::GetAdjacentFaces({piece}, &_Before, around);
    const Faces first = around.Intersection(bevel.sides[0]), second = around.Intersection(bevel.sides[1]);
    const Faces now = _Change.ImagesOf(piece);  // more than one where its sides have parted
    const auto reachOn = [](const Faces& side, const Faces& other, const Faces& bevel, const ZavBody* body) {
      return AreConical(bevel) ? WidthOn(side, other, bevel, body) : ReachOn(side, other, bevel);
    };
    const auto hasOther = [&](ZavFace* side, ZavFace* other) {
      const std::optional<double> before = reachOn({side}, {other}, {piece}, &_Before);
      return before && !now.IsEmpty() && std::all_of(now.begin(), now.end(), [&](ZavFace* image) {
               const std::optional<double> after =
                   reachOn(_Change.ImagesOf(side), _Change.ImagesOf(other), {image}, &_After);
               return after && !IsSameSize(*after, *before);
             });
    };
    return std::any_of(first.begin(), first.end(), [&](ZavFace* side) {
      return std::any_of(second.begin(), second.end(), [&](ZavFace* other) {
        return hasOther(side, other) && hasOther(other, side);  // some keep an angle and one width
      });
    });
  });
}

// Whether a wall leads on from another one, a step farther in or out.
static bool LeadsOn(const ZavFace& wall, const ZavFace& next) {
  ZavMathPlane plane, other;
  if (wall.GetSurface()->GetPlane(plane))
    return next.GetSurface()->GetPlane(other) && plane.GetNormal().IsParallel(other.GetNormal(), NearlySameDirection);
  ZavMathAxis axis, nextAxis;
  return wall.GetSurface()->GetCanonicalType() == ZavTypeId_Cylinder &&
         next.GetSurface()->GetCanonicalType() == ZavTypeId_Cylinder && wall.GetSurface()->GetAxisSystem(axis) &&
         next.GetSurface()->GetAxisSystem(nextAxis) &&
         axis.GetThirdDirection().IsParallel(nextAxis.GetThirdDirection(), NearlySameDirection) &&
         ZavMathLine(axis.GetOrigin(), axis.GetThirdDirection()).DistanceTo(nextAxis.GetOrigin()) < ZavResolution;
}

// Whether a flat face has sunk as far as these walls reach down from it.
bool RibbonJudge::HasPassedAll(const Faces& tops, const Faces& walls) const {
  return std::any_of(tops.begin(), tops.end(), [&](const ZavFace* top) {
    const std::optional<ZavMathVector> shift = _Meant.Contains(top) ? _Expected.ShiftOf(top) : std::nullopt;
    ZavMathVector up;
    if (!shift || !top->GetSurface()->IsPlane() || !_Before.GetOutwardNormal(top, top->GetInnerParam(), up))
      return false;
    const double before = up.Dot(top->GetInnerPoint() - ZavMathPoint()), now = before + up.Dot(*shift);
    const auto [low, high] = ReachAlong(up, walls);
    return low < before - ZavResolution && now < low + ZavResolution && now < before;
  });
}

// Whether a moved face has passed all of the wall that a ribbon led to, as above a groove, and the next part of the
// wall has cut the ribbon off: built again, it is whole there.
bool RibbonJudge::IsCutByTheNextWall(const Ribbon& ribbon) const {
  Faces around, beside;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbon.own), &_Before, around);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbon.now), &_After, beside);
  return std::ranges::any_of(std::array{0, 1}, [&](int side) {
    const Faces &tops = ribbon.sides[1 - side], &topsNow = ribbon.sidesNow[1 - side];
    const Faces walls = ribbon.sides[side].Intersection(around);  // others may lie on the same surface
    if (walls.IsEmpty() || !HasPassedAll(tops, walls)) return false;
    const std::optional<double> width = WidthOn(tops, walls, ribbon.own, &_Before);
    return std::any_of(beside.begin(), beside.end(), [&](ZavFace* next) {
      if (topsNow.Contains(next) || !LeadsOn(*walls[1], *next)) return false;
      if (ribbon.feature.GetAsBoneFillet()) return IsEdgeThere(ribbon.now, {next}, &_After);
      const std::optional<double> now = WidthOn(topsNow, {next}, ribbon.now, &_After);
      return width && now && !IsSameSize(*now, *width);
    });
  });
}

// Chamfers that were not edited are as wide as before.
bool RibbonJudge::HasItsWidths(const Ribbon& ribbon) const {
  if (!ribbon.feature.GetAsBoneChamfer()) return true;
  if (HasLeftItsCorner(ribbon)) return false;
  const Faces(&sides)[2] = ribbon.sides, (&sidesNow)[2] = ribbon.sidesNow;
  for (int side : {0, 1}) {
    const std::optional<double> before = WidthOn(sides[side], sides[1 - side], ribbon.own, &_Before),
                                after = WidthOn(sidesNow[side], sidesNow[1 - side], ribbon.now, &_After);
    if (before && after) return IsSameSize(*after, *before);
  }
  const std::optional<double> before = WidthAcross(sides[0], sides[1], ribbon.own),
                              after = WidthAcross(sidesNow[0], sidesNow[1], ribbon.now);
  constexpr double Roughly = 0.1;
  return !before || !after || std::abs(*before - *after) < Roughly * *before;
}

// Whether a ribbon has stayed on the body while a face moved that it leans on or ends at.
bool RibbonJudge::IsStretched(const Faces& own) const {
  Faces stayed;
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(own, _Op.GetInputPersistentBody(),
                                                              _Op.GetInputPersistentBodyAfterRemove(), stayed);
  return own.Intersection(_Meant).IsEmpty() && !stayed.IsEmpty() &&
         std::any_of(own.begin(), own.end(),
                     [&](const ZavFace* face) { return ZavRiloShapeUtilities::AreConnected(face, _Meant); });
}
