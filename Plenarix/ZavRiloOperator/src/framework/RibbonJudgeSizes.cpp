// Whether rounds and bevels still lie between their sides, as wide as they were.
#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "Expectation.h"
#include "JudgedEdit.h"
#include "RibbonJudge.h"
#include "Same.h"
#include "TopologicalBasic.h"
#include "ZavCurve.h"
#include "ZavJexSpecInfra.h"
#include "ZavLiveBody.h"
#include "ZavManifoldParameter.h"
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
    double longest[2] = {0, 0};  // at its end it may touch a side that the ribbon has elsewhere
    for (ZavEdge* edge : edges) {
      ZavListPtrZavFace around;
      body->GetBnddFaces(edge, around);
      const ZavListPtrZavFace found[2] = {around.Intersection(side), around.Intersection(other)};
      for (const int i : {0, 1}) {
        if (found[i].IsEmpty() || edge->GetLength() <= longest[i]) continue;
        longest[i] = edge->GetLength(), beside[i] = found[i];
        if (i == 0) track = edge;
      }
    }
    if (!track) continue;
    const auto isOfOne = [&](const ZavFace* face) { return face->GetSurface()->IsSameAs(other[1]->GetSurface()); };
    if (beside[1].IsEmpty() && std::all_of(other.begin(), other.end(), isOfOne))
      beside[1] = other;  // another bevel has cut it off from there, or a round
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

// The largest angle that faces make where they meet. Where a round bends with its sides, its pieces cross these a
// little.
static double BendBetween(const ZavListPtrZavFace& one, const ZavListPtrZavFace& other, const ZavBody& body) {
  constexpr int Places = 10;
  constexpr double Little = 0.1;  // of the longest edge
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(one, other, edges);
  double most = 0, longest = 0;
  for (const ZavEdge* edge : edges) longest = std::max(longest, edge->GetLength());
  for (const ZavEdge* edge : edges) {
    if (edge->GetLength() < Little * longest) continue;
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
  constexpr double There = 1e-5;
  const auto bendsAway = [&](ZavFace* face, ZavFace* side) {
    constexpr double Clearly = 1.5;  // times as far as in a rough file
    constexpr double Roughly = 0.1;  // as the kernel fits patches into corners where a larger round meets smaller ones
    const Faces now = _Change.ImagesOf(face), sideNow = _Change.ImagesOf(side);
    const double fitted = !IsFreeForm(face) && std::ranges::all_of(now, IsFreeForm) ? Roughly : 0;
    return IsEdgeThere(now, sideNow, &_After) &&
           BendBetween(now, sideNow, _After) > std::max(fitted, Clearly * BendBetween({face}, {side}, _Before));
  };
  // The face at the side's other end may have moved to where the fillet began.
  const auto isOtherEnd = [&](const ZavEdge* edge, ZavFace* face, ZavFace* side) {
    Faces beside;
    _After.GetBnddFaces(edge, beside);
    Faces origins = _Change.OriginsOf(beside);
    origins.Remove(Faces{face, side});
    return std::any_of(origins.begin(), origins.end(), [&](ZavFace* end) {
      const std::optional<ZavMathVector> normal = JudgedEdit::DirectionOf(end, _Before);
      return normal && std::abs(normal->Dot(edge->GetMiddlePoint() - end->GetInnerPoint())) > There &&
             IsEdgeThere({end}, {side}, &_Before);
    });
  };
  const auto endsAtStep = [&](ZavFace* face, ZavFace* side) {
    ZavListPtrZavEdge before, after;
    ZavRiloShapeUtilities::GetCommonBoundingEdges({face}, {side}, before);
    ZavRiloShapeUtilities::GetEdgesFromFaces(_Change.ImagesOf(side), after);
    return std::any_of(after.begin(), after.end(), [&](const ZavEdge* edge) {
      const ZavMathPoint middle = edge->GetMiddlePoint();
      return std::any_of(before.begin(), before.end(), [&](const ZavEdge* old) {
        return old->GetMiddlePoint().DistanceTo(middle) < There && IsSharp(edge, &_After) &&
               !isOtherEnd(edge, face, side);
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
  Faces pieces = fillet.now;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(fillet.now), &_After, pieces);
  const auto rollsOver = [&](ZavFace* piece, const Faces& mouth) {
    if (!IsFreeForm(piece) || mouth.Contains(piece)) return false;
    const Faces origins = _Change.OriginsOf({piece});
    if (std::any_of(origins.begin(), origins.end(), IsFreeForm)) return false;
    Faces smooth;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({piece}, &_After, smooth);
    const auto runsInto = [&](const Faces& faces) { return !smooth.Intersection(faces).IsEmpty(); };
    return runsInto(fillet.now) && runsInto(fillet.sidesNow[0]) != runsInto(fillet.sidesNow[1]) &&
           IsEdgeThere({piece}, mouth, &_After);
  };
  return std::any_of(around.begin(), around.end(), [&](ZavFace* end) {
    const Faces mouth = _Change.ImagesOf(end);
    return std::any_of(pieces.begin(), pieces.end(), [&](ZavFace* piece) { return rollsOver(piece, mouth); }) &&
           IsEdgeThere({end}, fillet.own, &_Before);
  });
}

// Where a side meets something that the ribbon would not reach now, it is not missing.
bool RibbonJudge::ReachesNow(const Ribbon& ribbon, ZavFace* side, const ZavEdge* edge) const {
  const Faces& other = ribbon.sides[ribbon.sides[0].Contains(side)];
  const std::optional<double> width = WidthOn({side}, other, ribbon.own, &_Before);
  const std::optional<double> away =
      DistanceToCorner(_Change.ImagesOf(side), _Change.ImagesOf(other), edge->GetMiddlePoint());
  return !width || !away || *away < *width - 1e-6;
}

// A wall that moved may meet the floor of something shallow that was cut into a bevel.
bool RibbonJudge::MeetsFloorWithin(const Ribbon& ribbon, ZavFace* side, ZavFace* end) const {
  const Faces &other = ribbon.sides[ribbon.sides[0].Contains(side)], now = _Change.ImagesOf(side);
  const std::optional<double> width = WidthOn({side}, other, ribbon.own, &_Before);
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(now, _Change.ImagesOf(end), edges);
  ZavMathPlane floor, top;
  return width && ribbon.feature.GetAsBoneChamfer() && end->GetSurface()->GetPlane(floor) && !other.IsEmpty() &&
         other[1]->GetSurface()->GetPlane(top) && floor.GetNormal().IsParallel(top.GetNormal(), NearlySameDirection) &&
         !IsEdgeThere({side}, {end}, &_Before) && std::any_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
           const std::optional<double> away = DistanceToCorner(now, _Change.ImagesOf(other), edge->GetMiddlePoint());
           return away && *away < *width - 1e-6;
         });
}

// Whether a side of a ribbon and a face that cuts it off, which stay where they are, meet now where the ribbon was.
bool RibbonJudge::IsPartlyLost(const Ribbon& ribbon) const {
  Faces around;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbon.own), &_Before, around);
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
  const auto areOneNow = [&](ZavFace* one, ZavFace* other) {
    return !_Change.ImagesOf(one).Intersection(_Change.ImagesOf(other)).IsEmpty();
  };
  const auto wereApart = [&](ZavFace* one, ZavFace* other) {  // by nothing that the edit takes away or joins to them
    return !ZavRiloShapeUtilities::AreConnected(one, Faces{other}) &&
           std::none_of(_Meant.begin(), _Meant.end(), [&](ZavFace* face) {
             return areOneNow(one, face) || (ZavRiloShapeUtilities::AreConnected(one, Faces{face}) &&
                                             ZavRiloShapeUtilities::AreConnected(other, Faces{face}));
           });
  };
  for (ZavFace* end : around.Difference(ribbon.along)) {
    if (_Meant.Contains(end) || ZavRiloBoneUtilities::IsRibbon(_Live->GetDeclarativeManifold(end))) continue;
    for (ZavFace* side : ribbon.along.Intersection(_Meant))
      if (_Expected.MovesFaces() && MeetsFloorWithin(ribbon, side, end)) return true;
    for (ZavFace* side : ribbon.along.Difference(_Meant)) {
      if (!wereApart(side, end)) continue;
      const ZavListPtrZavEdge edges = MeetOutside(_Change.ImagesOf(side), _Change.ImagesOf(end));
      if (std::any_of(edges.begin(), edges.end(),
                      [&](const ZavEdge* edge) { return ReachesNow(ribbon, side, edge) && !isStep(edge); }))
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

// A ribbon that is enlarged with its sides is so as a whole. Beside one that stays, it keeps its size.
double RibbonJudge::ScaleOf(const Ribbon& ribbon) const {
  std::optional<double> scale;
  Faces faces = ribbon.own;
  faces.Append(ribbon.along);
  for (const ZavFace* face : faces) {
    const std::optional<ZavMathTransformation> way = _Expected.WayOf(face);
    ZavMathPoint centre;
    double ratio = 1;
    if (!way || !way->IsScaling(centre, ratio) || (scale && !IsSameSize(*scale, ratio))) return 1;
    scale = ratio;
  }
  return std::abs(scale.value_or(1));
}

bool RibbonJudge::HasItsSize(const Ribbon& ribbon) const {
  const ZavBoneFillet* fillet = ribbon.feature.GetAsBoneFillet();
  if (!fillet || ZavRiloFilletUtilities::IsBackOfWall(fillet)) return true;  // the back of a wall is as wide as that
  const Faces &own = ribbon.own, &now = ribbon.now;
  const bool isOfLeaningWalls = AreConical(now);  // as they get higher, the rounds of their corners get wider
  if (!fillet->IsConstant()) {
    const bool bulges = AreConical(own) && !isOfLeaningWalls;  // built again, it only has its radii here and there
    double radius = 0;
    const bool isLeaned = own.Difference(_Meant).IsEmpty() && std::all_of(now.begin(), now.end(), [&](ZavFace* face) {
                            return face->GetSurface()->GetRadius(radius);  // upright again
                          });
    return isOfLeaningWalls || isLeaned || RunsAlongSkins(ribbon) ||
           (!bulges && !IsStretched(own));  // or end with another one
  }
  const ZavJexSpecInfra* edited = _Op.GetPersistentCellInfra()->GetSpecInfra();
  if (edited && edited->FindParameter(fillet, ZavManifoldParameter::FilletLocalRadius, _Op.GetNumOperatorId()))
    return true;  // from now on it varies
  const double scale = ScaleOf(ribbon);
  const double wanted = scale * ZavRiloFilletUtilities::GetTargetRadius(fillet, _Op.GetNumOperatorId(), edited);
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
  const bool isKept = wanted == scale * fillet->GetRadius();
  const auto wantedOf = [&](ZavFace* piece) {
    const Faces before = _Change.OriginsOf(Faces{piece}).Intersection(own);
    double major = 0, radius = 0;
    const bool isKnown = before.Size() == 1 && (before[1]->GetSurface()->GetTorus(major, radius) ||
                                                before[1]->GetSurface()->GetRadius(radius));
    return isKnown && isKept ? scale * radius : wanted;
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

// Those of a side that border on a piece: a top that was folded has become several faces. All when none does.
static ZavListPtrZavFace PartBeside(const ZavListPtrZavFace& side, const ZavListPtrZavFace& piece,
                                    const ZavBody& body) {
  if (side.Size() < 2) return side;
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(piece), &body, around);
  const ZavListPtrZavFace beside = side.Intersection(around);
  return beside.IsEmpty() ? side : beside;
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
    const auto sideNow = [&](ZavFace* side) {
      const Faces ground = ZavFindOtherGround({piece}, {side}, _Change);
      return PartBeside(ground.IsEmpty() ? _Change.ImagesOf(side) : ground, now, _After);
    };
    const auto hasOther = [&](ZavFace* side, ZavFace* other) {
      const std::optional<double> before = reachOn({side}, {other}, {piece}, &_Before);
      return before && !now.IsEmpty() && std::all_of(now.begin(), now.end(), [&](ZavFace* image) {
               const std::optional<double> after = reachOn(sideNow(side), sideNow(other), {image}, &_After);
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

// Whether a free-form bevel lies elsewhere between its sides, where it could be measured before.
bool RibbonJudge::HasOtherWidths(const Ribbon& bevel) const {
  constexpr double Exact = 0.02, Other = 0.1;
  using Widths = ZavRiloChamferUtilities::Widths;
  const ZavBoneChamfer::Definition& known = bevel.feature.GetAsBoneChamfer()->GetDefinition();
  const auto areAlike = [](const Widths& one, const Widths& other, double within) {
    return std::abs(one.first - other.first) < within * other.first &&
           std::abs(one.second - other.second) < within * other.second;
  };
  const auto sidesOf = [](ZavFace* piece, const Faces(&sides)[2], const ZavBody& body) {
    Faces around;
    ZavRiloShapeUtilities::GetAdjacentFaces({piece}, &body, around);
    return std::pair(around.Intersection(sides[0]), around.Intersection(sides[1]));
  };
  const auto widthsOf = [&](ZavFace* piece, const Faces(&sides)[2], const ZavBody& body) -> std::optional<Widths> {
    const auto [first, second] = sidesOf(piece, sides, body);
    if (first.Size() != 1 || second.Size() != 1) return {};
    return ZavRiloChamferUtilities::GetWidths(*piece, *first[1], *second[1]);
  };
  if (std::none_of(bevel.own.begin(), bevel.own.end(), IsFreeForm)) return false;
  double same = 0, other = 0;  // of some pieces at corners the measure fails
  for (ZavFace* piece : bevel.own) {
    const Faces now = _Change.ImagesOf(piece);
    if (known.type != 0 || now.Size() != 1) continue;
    const std::optional<Widths> before = widthsOf(piece, bevel.sides, _Before);
    if (!before || !(areAlike(*before, {known.firstValue, known.secondValue}, Exact) ||
                     areAlike(*before, {known.secondValue, known.firstValue}, Exact)))
      continue;
    if (const std::optional<Widths> after = widthsOf(now[1], bevel.sidesNow, _After))
      (areAlike(*after, *before, Other) ? same : other) += piece->GetArea();
  }
  return other > same;
}

// Chamfers that were not edited are as wide as before.
bool RibbonJudge::HasItsWidths(const Ribbon& ribbon) const {
  if (!ribbon.feature.GetAsBoneChamfer()) return true;
  if (HasLeftItsCorner(ribbon) || HasOtherWidths(ribbon)) return false;
  const Faces(&sides)[2] = ribbon.sides, (&sidesNow)[2] = ribbon.sidesNow;
  for (int side : {0, 1}) {
    const std::optional<double> before = WidthOn(sides[side], sides[1 - side], ribbon.own, &_Before),
                                after = WidthOn(sidesNow[side], sidesNow[1 - side], ribbon.now, &_After);
    constexpr double Fitted = 5e-3;  // as the kernel leads free forms around corners
    if (before && after)
      return IsSameSize(*after, *before) || (std::any_of(ribbon.now.begin(), ribbon.now.end(), IsFreeForm) &&
                                             std::abs(*after - *before) < Fitted * *before);
  }
  const std::optional<double> before = WidthAcross(sides[0], sides[1], ribbon.own),
                              after = WidthAcross(sidesNow[0], sidesNow[1], ribbon.now);
  // Beside a flat face that bulges now it lies at another angle: the same lengths on the sides are less far apart the
  // sharper the edge is.
  const auto bulges = [&](int side) {
    return !sides[side].IsEmpty() && !sidesNow[side].IsEmpty() && sides[side][1]->GetSurface()->IsPlane() &&
           !sidesNow[side][1]->GetSurface()->IsPlane();
  };
  const auto wasBent = [&](int side) { return !sides[side].IsEmpty() && !sides[side][1]->GetSurface()->IsPlane(); };
  const bool wasSharp = !_Expected.replacements.empty() && (wasBent(0) || wasBent(1));
  if (before && after && (wasSharp || bulges(0) || bulges(1)))
    return *after > 0.35 * *before && *after < (wasSharp ? 2.8 : 1.45) * *before;
  return !before || !after || std::abs(*before - *after) < 0.1 * *before;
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
