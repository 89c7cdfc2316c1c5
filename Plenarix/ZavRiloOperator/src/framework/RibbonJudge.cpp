#include "RibbonJudge.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "JudgedEdit.h"
#include "Same.h"
#include "TopologicalBasic.h"
#include "ZavCellLists.h"
#include "ZavLiveBody.h"
#include "ZavMathPlane.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSurface.h"
#include "ZavfynFaceUtil.h"

// Whether faces border on a flat one within its outline, as the walls of a hole or stud do.
static bool StandWithin(const ZavListPtrZavFace& faces, ZavFace* ground) {
  ZavListPtrZavEdge borders, outline;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(faces, {ground}, borders);
  ZavCellLists::GetEdgeFromOuterLoop(ground, outline);
  return !borders.IsEmpty() && borders.Intersection(outline).IsEmpty();
}

// Those beside a wall now that look the same way as some ground that it has left, and did not lie there before.
static ZavListPtrZavFace FindNewGround(const ZavListPtrZavFace& standing, const ZavListPtrZavFace& ground,
                                       const ChangeReport& change) {
  constexpr double SameWay = 0.999;
  const auto up = ground.IsEmpty() ? std::nullopt : JudgedEdit::DirectionOf(ground[1], change.GetBefore());
  if (!up) return {};
  ZavListPtrZavFace around, beside, other;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(change.ImagesOf(standing)), &change.GetAfter(), beside);
  if (!beside.Intersection(change.ImagesOf(ground)).IsEmpty()) return {};
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(standing), &change.GetBefore(), around);
  for (ZavFace* face : beside)
    if (const auto now = JudgedEdit::DirectionOf(face, change.GetAfter());
        now && now->Dot(*up) > SameWay && change.OriginsOf({face}).Intersection(around).IsEmpty())
      other.Append(face);
  return other;
}

ZavListPtrZavFace ZavFindOtherGround(const ZavListPtrZavFace& standing, const ZavListPtrZavFace& ground,
                                     const ChangeReport& change, const ZavListPtrZavFace& foot) {
  const ZavListPtrZavFace other = FindNewGround(standing, ground, change);
  return other.IsEmpty() || StandWithin(foot.IsEmpty() ? standing : foot, ground[1]) ? other : ZavListPtrZavFace();
}

RibbonChange::RibbonChange(ZavDeclarativeManifold& feature, const ChangeReport& change) : feature(feature) {
  feature.GetFaces(own);
  now = change.ImagesOf(own);
  ZavListPtrZavCellManifold supports[2];
  ZavRiloBoneUtilities::GetSupports(&feature, supports[0], supports[1]);
  for (const int side : {0, 1}) {
    sides[side] = ZavfynFaceUtil::FacesOf(supports[side]);
    sidesNow[side] = change.ImagesOf(sides[side]);
    along.AppendIfAbsent(sides[side]);
    if (const Faces ground = now.IsEmpty() ? Faces() : ZavFindOtherGround(own, sides[side], change); !ground.IsEmpty())
      sidesNow[side] = ground;
  }
}

bool RibbonChange::HasLostItsGround(const ChangeReport& change) const {
  return now.IsEmpty() && std::ranges::any_of(std::array{0, 1}, [&](int side) {
           return !ZavFindOtherGround(sides[1 - side], sides[side], change, own).IsEmpty();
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

bool RibbonChange::IsRimOfAStep(const Faces& erased, const ChangeReport& change) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int side) {
    const Faces &floor = sides[side], &wall = sides[1 - side];
    Faces below = wall;
    below.Append(own);
    if (floor.IsEmpty() || wall.IsEmpty() || !floor.Difference(erased).IsEmpty() ||
        !wall.Intersection(erased).IsEmpty())
      return false;
    const Faces above = FindNewGround(below, floor, change);
    const auto up = above.IsEmpty() ? std::nullopt : JudgedEdit::DirectionOf(floor[1], change.GetBefore());
    if (!up) return false;
    Faces rim = own;  // the step may have taken more of it than of those at its ends
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(own), &change.GetBefore(), rim);
    rim = ZavRiloBoneUtilities::GetRibbons(change.GetBefore().GetLiveBody(), rim);
    const auto [low, high] = ReachAlong(*up, rim);
    // A step higher than that has a rim of its own.
    return up->Dot(above[1]->GetInnerPoint() - floor[1]->GetInnerPoint()) < high - low;
  });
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
  if (!now.GetSurface()->IsSameAs(face.GetSurface())) return false;
  ZavMathPlane plane;  // looks the same way everywhere; a point inside a large face takes long
  const ZavMathPoint point = now.GetSurface()->GetPlane(plane) ? plane.GetOrigin() : now.GetInnerPoint();
  ZavSurParam there, here;
  ZavMathVector old, current;
  return face.GetSurface()->GetParamOfPoint(point, there) && now.GetSurface()->GetParamOfPoint(point, here) &&
         before.GetOutwardNormal(&face, there, old) && after.GetOutwardNormal(&now, here, current) &&
         old.Dot(current) < 0;
}

// Whether a side goes that it ran along: without the slot there is no rim to be bevelled.
bool RibbonJudge::OutlivesASide(const Ribbon& ribbon) const {
  return _Expected.removes &&
         std::any_of(std::begin(ribbon.sides), std::end(ribbon.sides),
                     [&](const Faces& faces) {
                       return !faces.IsEmpty() && faces.Difference(_Meant).IsEmpty() &&
                              ZavRiloBoneUtilities::GetRibbons(_Live, faces).IsEmpty() &&
                              ZavFindOtherGround(ribbon.own, faces, _Change).IsEmpty();
                     }) &&
         !ribbon.IsRimOfAStep(_Meant, _Change);
}

RibbonJudge::Faces RibbonJudge::GetSidesUsedUp(const Ribbon& bevel) const {
  Faces usedUp;
  if (!bevel.feature.GetAsBoneChamfer() || bevel.now.IsEmpty()) return usedUp;
  for (const int side : {0, 1})
    for (ZavFace* face : bevel.sides[side].Difference(_Meant))
      if (bevel.sidesNow[side].IsEmpty() && face->GetSurface()->IsPlane()) usedUp.Append(face);
  return usedUp;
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
             const Faces sidesThen = _Change.OriginsOf(sideNow);  // more than one where it has got flush with others
             return std::none_of(sidesThen.begin(), sidesThen.end(),
                                 [&](ZavFace* each) { return ZavRiloShapeUtilities::AreConnected(each, others); }) &&
                    std::any_of(sideNow.begin(), sideNow.end(),
                                [&](const ZavFace* image) { return ZavRiloShapeUtilities::AreConnected(image, now); });
           });
         });
}

bool RibbonJudge::AreConical(const Faces& faces) {
  return std::all_of(faces.begin(), faces.end(),
                     [](const ZavFace* face) { return face->GetSurface()->GetCanonicalType() == ZavTypeId_Cone; });
}

short RibbonJudge::ConvexityOf(const Ribbon& ribbon) const {
  if (ZavBoneFillet* fillet = ribbon.feature.GetAsBoneFillet())
    return ZavRiloFilletUtilities::GetFilletBoneConvexity(fillet, &_Before);
  return ZavRiloChamferUtilities::GetChamferBoneConvexity(ribbon.feature.GetAsBoneChamfer(), &_Before);
}

// Whether an outer edge has become an inner corner or the other way round, as where the top of a boss sinks below its
// ground: that is another edge.
bool RibbonJudge::HasTurnedOver(const Ribbon& ribbon) const {
  const short before = ConvexityOf(ribbon);
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(ribbon.sidesNow[0], ribbon.sidesNow[1], edges);
  return before != 0 && std::all_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
           return TopologicalBasic::GetGlobalSharpness(edge, &_After).GetConvexity() == -before;
         });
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

// Whether a wall reaches as far into the solid all along a flat face.
static bool IsUprightOn(const ZavFace& wall, const ZavMathVector& up) {
  ZavMathAxis frame;
  ZavMathPlane plane;
  if (wall.GetSurface()->GetPlane(plane)) return std::abs(plane.GetNormal().Dot(up)) < NearlySameDirection;
  return wall.GetSurface()->GetCanonicalType() == ZavTypeId_Cylinder && wall.GetSurface()->GetAxisSystem(frame) &&
         frame.GetThirdDirection().IsParallel(up, NearlySameDirection);
}

// Whether some of a ribbon has stayed where it was, or hangs down to there, while the flat face above it moved
// outwards: a dent or a ramp, as over a rib that ended within its height.
bool RibbonJudge::HasLeftAPieceBehind(const Ribbon& ribbon) const {
  const ZavBoneFillet* fillet = ribbon.feature.GetAsBoneFillet();
  if (fillet && ZavRiloFilletUtilities::IsBackOfWall(fillet)) return false;  // it gets as wide as that
  // Along these a ribbon reaches as deep wherever the face above lies.
  const auto isEven = [](const ZavFace* wall, const ZavMathVector& up) {
    return wall->GetSurface()->IsPlane() || IsUprightOn(*wall, up);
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

// Whether a flat face has sunk as far as these walls reach down from it.
bool RibbonJudge::HasPassedAll(const Faces& tops, const Faces& walls) const {
  const auto haveCornerBelow = [&](const ZavMathVector& up, double height) {
    ZavListPtrZavEdge borders;
    ZavRiloShapeUtilities::GetEdgesFromFaces(walls, borders);
    return std::any_of(borders.begin(), borders.end(), [&](const ZavEdge* border) {
      return up.Dot(border->GetStartVertex()->GetPoint() - ZavMathPoint()) < height;
    });
  };
  return std::any_of(tops.begin(), tops.end(), [&](const ZavFace* top) {
    const std::optional<ZavMathVector> shift = _Meant.Contains(top) ? _Expected.ShiftOf(top) : std::nullopt;
    ZavMathVector up;
    if (!shift || !top->GetSurface()->IsPlane() || !_Before.GetOutwardNormal(top, top->GetInnerParam(), up))
      return false;
    const double before = up.Dot(top->GetInnerPoint() - ZavMathPoint()), now = before + up.Dot(*shift);
    if (now >= before || haveCornerBelow(up, now - ZavResolution)) return false;  // to measure walls takes longer
    const auto [low, high] = ReachAlong(up, walls);
    return low < before - ZavResolution && now < low + ZavResolution;
  });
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

// Faces beside some of a ribbon that show the other side of a wall along it.
RibbonJudge::Faces RibbonJudge::GetBacksBeside(const Ribbon& ribbon, const Faces& faces, const ZavBody& body) const {
  Faces beside, backs;
  const Faces walls = ribbon.along.Difference(_Meant);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), &body, beside);
  for (ZavFace* face : beside)
    if ((&body == &_Before || !_Before.Contains(face)) &&
        std::ranges::any_of(walls, [&](const ZavFace* wall) { return IsTurnedOver(*wall, _Before, *face, body); }))
      backs.Append(face);
  return backs;
}

// Whether a ribbon now reaches beyond the face that it stands on, where nothing is below it.
bool RibbonJudge::HangsOver(const Ribbon& ribbon) const {
  return !GetBacksBeside(ribbon, ribbon.now, _After).IsEmpty() && GetBacksBeside(ribbon, ribbon.own, _Before).IsEmpty();
}

// What ran on over a ribbon as far as that let it, as the top of a rib does, and ends at the wall below it now: nothing
// tells where else. Nor does it of a gusset that ended below the ribbon: it stands out behind that now.
RibbonJudge::Faces RibbonJudge::GetCutShort(const Ribbon& ribbon) const {
  Faces ends, cutShort;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbon.own), &_Before, ends);
  ends.Remove(ribbon.along), ends.Remove(_Meant), ends.Remove(ZavRiloBoneUtilities::GetRibbons(_Live, ends));
  Faces besideNow;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbon.now), &_After, besideNow);
  for (ZavFace* end : ends) {
    const Faces now = _Change.ImagesOf(end);
    if (_After.Contains(end) || now.IsEmpty() || !now.Intersection(besideNow).IsEmpty()) continue;
    if (!GetBacksBeside(ribbon, now, _After).IsEmpty()) cutShort.Append(end);
  }
  if (!HangsOver(ribbon)) return cutShort;
  const Faces backs = GetBacksBeside(ribbon, ribbon.now, _After);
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
  const auto onlyEndsThere = [&](ZavFace* face) {
    ZavListPtrZavCellManifold supports[2];
    ZavRiloBoneUtilities::GetSupports(_After.GetLiveBody()->GetDeclarativeManifold(face), supports[0], supports[1]);
    supports[0].Append(supports[1]);
    const Faces along = ZavfynFaceUtil::FacesOf(supports[0]);
    return along.Intersection(ribbon.sidesNow[0]).IsEmpty() || along.Intersection(ribbon.sidesNow[1]).IsEmpty();
  };
  return std::any_of(there.begin(), there.end(), [&](ZavFace* face) {
    const Faces origins = _Change.OriginsOf({face});
    return !origins.IsEmpty() && origins.Intersection(before).IsEmpty() && !onlyEndsThere(face);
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
  // Pieces that a hole has parted are still one round.
  const auto onSurfaceOf = [](const ZavFace* piece, const Faces& pieces) {
    Faces same;
    for (ZavFace* each : pieces)
      if (each->GetSurface()->IsSameAs(piece->GetSurface())) same.Append(each);
    return same;
  };
  const auto areJoined = [&](const Faces& pieces, const Faces& one, const Faces& other, const ZavBody& body) {
    return std::any_of(pieces.begin(), pieces.end(), [&](const ZavFace* piece) {
      const Faces beside = besideOf(onSurfaceOf(piece, pieces), body);
      return !beside.Intersection(one).IsEmpty() && !beside.Intersection(other).IsEmpty();
    });
  };
  if (round.sides[0].IsEmpty() || round.sides[1].IsEmpty()) return false;  // the side that it has used up comes back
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

// Whether a step has grown over the ground around a hole or stud, and left the ribbon at its mouth or foot below that,
// as a ledge: a new wall stands on its border there.
static bool IsLeftAsLedge(const RibbonChange& ribbon, const ChangeReport& change) {
  ZavListPtrZavFace around, beside;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbon.own), &change.GetBefore(), around);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbon.now), &change.GetAfter(), beside);
  return std::ranges::any_of(std::array{0, 1}, [&](int side) {
    const ZavListPtrZavFace ground = ribbon.sides[side].Intersection(around);
    const auto up = ground.IsEmpty() ? std::nullopt : JudgedEdit::DirectionOf(ground[1], change.GetBefore());
    const auto standsThere = [&](ZavFace* wall) {
      return IsUprightOn(*wall, *up) && change.OriginsOf({wall}).Intersection(around).IsEmpty();
    };
    return up && beside.Intersection(ribbon.sidesNow[side]).IsEmpty() && std::ranges::any_of(beside, standsThere) &&
           StandWithin(ribbon.own, ground[1]);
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
// away. Pieces between bevels go with them, and so does the round at the mouth of a countersink, which passes for a
// bevel.
bool RibbonJudge::RanIntoAnErasedOne(const Ribbon& ribbon) const {
  const auto isBevel = [&](const ZavFace* face) {
    ZavDeclarativeManifold* feature = _Live->GetDeclarativeManifold(face);
    return feature && feature->GetAsBoneChamfer();
  };
  return _Expected.removes && ribbon.feature.GetAsBoneFillet() && std::ranges::any_of(std::array{0, 1}, [&](int side) {
           const Faces& beside = ribbon.sides[side];
           return !beside.IsEmpty() && beside.Difference(_Meant).IsEmpty() && !ribbon.sidesNow[1 - side].IsEmpty() &&
                  !IsEdgeThere(ribbon.own, beside, &_Before) &&
                  ZavRiloBoneUtilities::GetRibbons(_Live, beside).Size() == beside.Size() &&
                  std::ranges::none_of(beside, isBevel);
         });
}

void RibbonJudge::Compare(const Ribbon& ribbon, EditFaults& faults) const {
  const Faces &own = ribbon.own, &now = ribbon.now;
  const bool isRimOfAStep =
      _Expected.removes && ribbon.IsRimOfAStep(_Meant, _Change);  // the edge is whole again without the step
  if (now.IsEmpty()) {
    const bool isMissing = (IsEdgeThere(ribbon.sidesNow[0], ribbon.sidesNow[1], &_After) && !HasTurnedOver(ribbon)) ||
                           RanIntoAnErasedOne(ribbon) || isRimOfAStep ||
                           ((_Expected.MovesFaces() || _Expected.resizes) && ribbon.HasLostItsGround(_Change));
    const bool isOther = _Expected.MovesFaces() && HasGivenWayToAnother(ribbon);
    (isMissing ? faults.lost : isOther ? faults.resized : faults.gone).Append(own);
    return;
  }
  const bool isOther = !isRimOfAStep && (!HasItsSize(ribbon) || !HasItsWidths(ribbon) || HasLostAPiece(ribbon));
  if (OutlivesASide(ribbon) || (isOther && !IsCarriedAlong(ribbon))) {
    faults.resized.Append(own);
    const ZavBoneFillet* fillet = ribbon.feature.GetAsBoneFillet();
    if (fillet && !fillet->IsConstant() && ZavRiloFilletUtilities::HasRadiiOf(now, _After, *fillet))
      faults.hardlyResized.Append(own);
  }
  // The cone that bevels the head of a bolt lies across its edges: built along them, it would be a ring of flat ones.
  // That of a bent edge gets flat with its side.
  const auto isFlat = [](const ZavFace* face) { return face->GetSurface()->IsPlane(); };
  const auto areFlat = [&](const Faces& faces) { return std::all_of(faces.begin(), faces.end(), isFlat); };
  const auto getsFlat = [&](int side) { return !areFlat(ribbon.sides[side]) && areFlat(ribbon.sidesNow[side]); };
  if (ribbon.feature.GetAsBoneChamfer() && AreConical(own) && areFlat(now) && !getsFlat(0) && !getsFlat(1))
    faults.wrong = "A conical bevel would get flat.";
  if (_Expected.MovesFaces() && OutlivesAMovedSide(ribbon))
    faults.wrong = "A round or bevel would outlive the face that it runs along.";
  // Another way is better then, if there is one: pieces that lean with their walls look alike.
  if (_Op.FollowsInPlace() && HasLeftAPieceBehind(ribbon)) faults.resized.AppendIfAbsent(own);
  if (_Expected.MovesFaces()) {
    if (IsCutByTheNextWall(ribbon)) faults.resized.AppendIfAbsent(own);
    if (_Expected.replacements.empty() && StandsOutOfASide(ribbon, _Change)) faults.resized.AppendIfAbsent(own);
    if (IsLeftAsLedge(ribbon, _Change)) faults.resized.AppendIfAbsent(own);
    faults.displaced.AppendIfAbsent(GetUndercutWalls(ribbon));
    faults.leftBehind.AppendIfAbsent(GetCutShort(ribbon));
  }
  // Built again, it may have left out a part of its edge. What became one face with its sides has brought its own edge.
  const auto originsOf = [&](int side) { return _Change.OriginsOf(ribbon.sidesNow[side]); };
  const bool isSharpAgain = _Expected.MovesFaces() && !IsEdgeThere(ribbon.sides[0], ribbon.sides[1], &_Before) &&
                            !IsEdgeThere(originsOf(0), originsOf(1), &_Before) &&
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
  CompareResized(ribbon, faults);
}

void RibbonJudge::CompareResized(const Ribbon& ribbon, EditFaults& faults) const {
  if (!ribbon.now.IsEmpty() && ribbon.feature.GetAsBoneFillet() && RunsAroundItsEnd(ribbon))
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

bool RibbonJudge::HasLostTouch(ZavFace* patch) const {
  constexpr double Rough = 0.2;  // radians: patches between rounds of both kinds run on no better
  const auto bendsMore = [](const Faces& one, const Faces& other, const ZavBody& body) {
    ZavListPtrZavEdge common;
    ZavRiloShapeUtilities::GetCommonEdges(one, other, common);
    return std::any_of(common.begin(), common.end(), [&](const ZavEdge* edge) {
      return TopologicalBasic::GetGlobalSharpness(edge, &body, Rough).GetKind() == ZavTopSharpness::Sharp;
    });
  };
  const Faces now = _Change.ImagesOf(patch);
  Faces beside;
  ZavRiloShapeUtilities::GetAdjacentFaces({patch}, &_Before, beside);
  const Faces rounds = ZavRiloBoneUtilities::GetRibbons(_Live, beside);
  return std::any_of(rounds.begin(), rounds.end(), [&](ZavFace* round) {
    return !bendsMore({patch}, {round}, _Before) && bendsMore(now, _Change.ImagesOf(round), _After);
  });
}
