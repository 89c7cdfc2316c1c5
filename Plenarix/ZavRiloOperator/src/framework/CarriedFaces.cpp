#include "CarriedFaces.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "RibbonJudge.h"
#include "Same.h"
#include "ZavDRepNavigator.h"
#include "ZavJexTopoUtilities.h"
#include "ZavLiveBody.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTolerance.h"
#include "ZavfynFaceUtil.h"

// Where a fillet runs on past corners, and around them, its ends are round faces of their own.
static ZavListPtrZavFace GetEndsBeyond(ZavBoneFillet& fillet, const ZavBody& body) {
  const auto isAsRound = [&](const ZavFace* face) {
    const ZavSurface& surface = *face->GetSurface();
    double radius = 0, major = 0;
    const bool isPipe =
        surface.GetCanonicalType() == ZavTypeId_Cylinder ? surface.GetRadius(radius) : surface.GetTorus(major, radius);
    return isPipe && IsSameSize(fillet.GetRadius(), radius);
  };
  ZavListPtrZavFace own, ends;
  fillet.GetFaces(own);
  for (ZavListPtrZavFace last = own; !last.IsEmpty(); ends.Append(last)) {
    ZavListPtrZavFace beside;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(last, &body, beside);
    last.RemoveAll();
    for (ZavFace* face : beside)
      if (isAsRound(face) && !own.Contains(face) && !ends.Contains(face)) last.Append(face);
  }
  return ends;
}

// What is no feature and still goes along with ribbons: the corners between them, their ends beyond others, and the
// cone by which a chamfer turns in an inner corner that is as round as it is wide.
CarriedFaces::Faces CarriedFaces::GetFacesWithRibbons() const {
  ZavListPtrZavDeclarativeManifold features, ribbons;
  _Edit.live->GetDeclarativeManifolds(features);
  Faces chamfers, beside, along;
  for (ZavDeclarativeManifold* feature : features) {
    if (ZavRiloBoneUtilities::IsRibbon(feature)) ribbons.Append(feature);
    if (feature->GetAsBoneChamfer()) feature->GetFaces(chamfers);
    if (ZavBoneFillet* fillet = feature->GetAsBoneFillet(); fillet && fillet->IsConstant())
      along.AppendIfAbsent(GetEndsBeyond(*fillet, _Edit.before));
  }
  ZavRiloBoneUtilities::GetPatches(*_Edit.live, ribbons, along);
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(chamfers, &_Edit.before, beside);
  for (ZavFace* face : beside)
    if (face->GetSurface()->GetCanonicalType() == ZavTypeId_Cone) along.AppendIfAbsent(face);
  return along;
}

// Whether the normals of two faces differ by an angle with a cosine between two values somewhere on their border.
static bool Bend(ZavFace* one, ZavFace* other, const ZavBody& body, double least, double most) {
  ZavListPtrZavEdge between;
  ZavRiloShapeUtilities::GetCommonBoundingEdges({one}, {other}, between);
  return std::any_of(between.begin(), between.end(), [&](const ZavEdge* edge) {
    ZavMathVector normals[2];
    for (const int side : {0, 1}) {
      const ZavFace* face = side == 0 ? one : other;
      ZavSurParam at;
      if (!edge->GetParamOnFace(face, edge->GetLimits().GetMiddle(), at) ||
          !body.GetOutwardNormal(face, at, normals[side]))
        return false;
    }
    const double cosine = normals[0].Dot(normals[1]);
    return cosine > least && cosine <= most;
  });
}

// Whether two faces meet at less than six degrees: rough ones run on into each other no better.
static bool NearlyRunOn(ZavFace* one, ZavFace* other, const ZavBody& body) {
  return Bend(one, other, body, 0.9945, 2);
}

// Whether a small face leans along the rim of another: a piece of a bevel that nothing tells for one, as where a bore
// has cut it off.
static bool IsPieceOfRim(ZavFace* face, ZavFace* other, const ZavBody& body) {
  constexpr double Small = 1e-2;
  return face->GetArea() < Small * other->GetArea() && Bend(face, other, body, 0.5, 0.866);
}

// Whether a round would run smoothly into a flat face, had not something, such as a bore, cut away the place where both
// met.
static bool IsCutOffFrom(const ZavFace* side, const ZavFace* round, const ZavBody& body) {
  const std::optional<ZavMathVector> normal = JudgedEdit::DirectionOf(side, body);
  ZavMathAxis frame;
  double radius = 0;
  if (!normal || round->GetSurface()->GetCanonicalType() != ZavTypeId_Cylinder ||
      !round->GetSurface()->GetAxisSystem(frame) || !round->GetSurface()->GetRadius(radius))
    return false;
  const ZavMathVector along = frame.GetThirdDirection();
  const ZavMathPoint centre = frame.GetOrigin() + along * along.Dot(round->GetInnerPoint() - frame.GetOrigin());
  const double off = normal->Dot(side->GetInnerPoint() - centre);
  return std::abs(normal->Dot(along)) < 1e-6 && IsSameSize(std::abs(off), radius) &&
         body.Locate(centre + *normal * off) > 0;
}

// Whether the middle of a border of a face still lies on what has become of that.
static bool HoldsBorder(ZavFace* face, const ZavEdge* edge, const ZavFace* now) {
  ZavSurParam at, next;
  if (!edge->GetParamOnFace(face, edge->GetLimits().GetMiddle(), at)) return false;
  const ZavMathPoint point = face->GetSurface()->EvalPoint(at);
  return now->GetSurface()->GetParamOfPoint(point, next) &&
         now->GetSurface()->EvalPoint(next).DistanceTo(point) < ZavGetDefaultTolerance().GetResolution();
}

// Whether the borders of a wall still lie on it: rough free forms are no longer the same once they got longer.
static bool IsWhereItWas(ZavFace* face, const ZavListPtrZavFace& now) {
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetEdgesFromFaces({face}, borders);
  const auto holds = [&](const ZavFace* image) {
    return std::all_of(borders.begin(), borders.end(),
                       [&](const ZavEdge* edge) { return HoldsBorder(face, edge, image); });
  };
  return !now.IsEmpty() && std::all_of(now.begin(), now.end(), holds);
}

static bool HasKeptABorder(ZavFace* face, const ZavFace* now) {
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetEdgesFromFaces({face}, borders);
  return std::any_of(borders.begin(), borders.end(), [&](const ZavEdge* edge) { return HoldsBorder(face, edge, now); });
}

// What was turned around the end of a nut or a screw goes where that end goes.
static bool IsAroundEnd(const ZavFace* face, const JudgedEdit& edit) {
  ZavMathAxis frame;
  return !face->GetSurface()->IsPlane() && face->GetSurface()->GetAxisSystem(frame) &&
         std::any_of(edit.meant.begin(), edit.meant.end(), [&](ZavFace* end) {
           const std::optional<ZavMathVector> normal = JudgedEdit::DirectionOf(end, edit.before);
           return normal && frame.GetThirdDirection().IsParallel(*normal, NearlySameDirection) &&
                  ZavRiloShapeUtilities::AreConnected(face, ZavListPtrZavFace{end});
         });
}

// Splinters may lie apart from the rim, behind what has followed it: they go where that goes.
static bool IsSplinterBesideMoved(ZavFace* face, const JudgedEdit& edit) {
  constexpr double Splinter = 1e-4;  // of the area of a moved face
  const double area = face->GetArea();
  if (std::ranges::none_of(edit.meant, [&](const ZavFace* moved) { return area < Splinter * moved->GetArea(); }))
    return false;
  ZavListPtrZavFace beside;
  ZavRiloShapeUtilities::GetAdjacentFaces({face}, &edit.before, beside);
  return std::ranges::any_of(beside, [&](ZavFace* other) {
    const ZavListPtrZavFace now = edit.change.ImagesOf({other});
    return !now.IsEmpty() && !IsWhereItWas(other, now);
  });
}

// What a rib or a notch has parted from the round of a moved side is still a piece of that.
static bool IsPieceOf(const ZavListPtrZavFace& rounds, ZavFace* face, const JudgedEdit& edit) {
  return !face->GetSurface()->IsPlane() && std::ranges::any_of(rounds, [&](ZavFace* round) {
    const ZavListPtrZavFace now[] = {edit.change.ImagesOf({face}), edit.change.ImagesOf({round})};
    return round->GetSurface()->IsSameAs(face->GetSurface()) && !now[0].IsEmpty() && !now[1].IsEmpty() &&
           now[0][1]->GetSurface()->IsSameAs(now[1][1]->GetSurface());
  });
}

// A loft leads from the outline that a moved side has changed to another one, which stays.
static bool IsLoftFromMoved(ZavFace* face, const JudgedEdit& edit) {
  const ZavListPtrZavFace now = edit.change.ImagesOf({face});
  if (face->GetSurface()->GetCanonicalType() != 0 || now.Size() != 1) return false;
  ZavListPtrZavFace beside;
  ZavRiloShapeUtilities::GetAdjacentFaces({face}, &edit.before, beside);
  return !beside.Intersection(edit.meant).IsEmpty() && HasKeptABorder(face, now[1]);
}

// A free form that rounds the corner to a wall which stays has no other place. A ring that led there may be none any
// more.
static bool RoundsCornerToWall(ZavFace* face, const ZavListPtrZavFace& displaced, const JudgedEdit& edit) {
  ZavListPtrZavFace walls;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces({face}, &edit.before, walls);
  const ZavListPtrZavFace now = edit.change.ImagesOf(face);
  const bool isFree =
      RibbonJudge::IsFreeForm(face) || (!now.IsEmpty() && std::all_of(now.begin(), now.end(), RibbonJudge::IsFreeForm));
  return isFree && !walls.Difference(displaced).IsEmpty();
}

// Faces that have gone along with moved ones for no reason, as the far side of the solid or a thread. Sides that hardly
// bend away from a moved one, or from what follows it, have no other place. Walls may keep their thickness.
CarriedFaces::Faces CarriedFaces::GetAstray(const Faces& displaced, const Faces& following) const {
  if (displaced.IsEmpty() || !_Edit.expected.MovesFaces() ||
      !ZavDRepNavigator(_Edit.before.GetLiveBody()).GetCellManifoldOffsetNavigators().empty())
    return {};
  Faces carried = _Edit.meant, gone, astray, rounds;
  carried.AppendIfAbsent(following);
  for (ZavFace* face : displaced)
    if (!IsWhereItWas(face, _Edit.change.ImagesOf(face))) gone.Append(face);
  for (ZavFace* face : gone)
    if (!RoundsCornerToWall(face, gone, _Edit)) astray.Append(face);
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(_Edit.meant, &_Edit.before, rounds);
  const auto goesWith = [&](ZavFace* face) {
    return IsAroundEnd(face, _Edit) || IsLoftFromMoved(face, _Edit) || IsSplinterBesideMoved(face, _Edit) ||
           IsPieceOf(rounds, face, _Edit) ||
           std::any_of(_Edit.meant.begin(), _Edit.meant.end(),
                       [&](ZavFace* moved) { return IsPieceOfRim(face, moved, _Edit.before); }) ||
           std::any_of(carried.begin(), carried.end(),
                       [&](ZavFace* other) { return NearlyRunOn(face, other, _Edit.before); });
  };
  for (Faces next; !astray.IsEmpty(); carried.Append(next), astray.Remove(next)) {
    next.RemoveAll();
    for (ZavFace* face : astray)
      if (goesWith(face)) next.Append(face);
    if (next.IsEmpty()) break;
  }
  return astray;
}

// Where a round that leaves a flat side smoothly ends at a sharp edge along it: the cosine of how far it has turned by
// then, the least one. Nothing when it ends smoothly on its other side, too, or where an edited face cuts it off.
static std::optional<double> TurnOf(const ZavListPtrZavFace& round, const ZavBody& body,
                                    const ZavListPtrZavFace& edited) {
  std::optional<double> least;
  const auto turnAt = [&](ZavFace* face, const ZavEdge* edge, const ZavMathVector& side) {
    double nearest = -1;
    const ZavCrvLimits limits = edge->GetLimits();
    for (const double place : {limits.GetLow(), limits.GetMiddle(), limits.GetHigh()}) {
      ZavSurParam at;
      ZavMathVector normal;
      if (!edge->GetParamOnFace(face, place, at) || !body.GetOutwardNormal(face, at, normal)) return 1.;
      nearest = std::max(nearest, normal.Dot(side));
    }
    return nearest;
  };
  constexpr double AtTheSide = 0.999;
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetEdgesFromFaces(edited, borders);
  for (ZavFace* face : round) {
    ZavListPtrZavFace sides;
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({face}, &body, sides);
    ZavRiloShapeUtilities::GetEdgesFromFaces({face}, edges);
    edges.Remove(borders);
    for (const ZavFace* side : sides)
      if (const std::optional<ZavMathVector> normal = JudgedEdit::DirectionOf(side, body))
        for (const ZavEdge* edge : edges)
          if (const double turn = turnAt(face, edge, *normal);
              turn < std::min(AtTheSide, least.value_or(1)) && RibbonJudge::IsSharp(edge, &body))
            least = turn;
  }
  return least;
}

// Whether a round that ended early, at a bevel that had swallowed the wall between them, runs on now until it turns
// back.
bool CarriedFaces::TurnsBack(ZavFace* face, const Faces& now) const {
  constexpr double Back = -0.02;
  double major = 0, radius = 0;
  if (!face->GetSurface()->GetTorus(major, radius) && !face->GetSurface()->GetRadius(radius)) return false;
  Faces smooth;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces({face}, &_Edit.before, smooth);
  if (!smooth.Intersection(_Edit.meant).IsEmpty()) return false;  // it only gets back what a fillet has taken
  const std::optional<double> after = TurnOf(now, _Edit.after, _Edit.change.ImagesOf(_Edit.meant));
  if (!after || *after > Back) return false;
  const std::optional<double> before = TurnOf({face}, _Edit.before, {});
  return before && *before > 0;
}

// Whether a facet is what is left of a bevel where the next ones of its chain meet on the side that they all break.
static bool IsCutOffBevel(ZavFace* side, ZavFace* facet, const ZavBody& body) {
  constexpr double Small = 0.25;
  ZavListPtrZavFace around, besideSide;
  ZavRiloShapeUtilities::GetAdjacentFaces(facet, &body, around);
  ZavRiloShapeUtilities::GetAdjacentFaces(side, &body, besideSide);
  const ZavListPtrZavFace shared = around.Intersection(besideSide);
  return facet->GetSurface()->IsPlane() && !besideSide.Contains(facet) &&
         std::count_if(shared.begin(), shared.end(), [&](ZavFace* next) {
           ZavDeclarativeManifold* feature = body.GetLiveBody()->GetDeclarativeManifold(next);
           return feature && feature->GetAsBoneChamfer() && facet->GetArea() < Small * next->GetArea();
         }) > 1;
}

static double MeanWidthOf(ZavFace* face) {
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetEdgesFromFaces({face}, edges);
  double around = 0;
  for (const ZavEdge* edge : edges) around += edge->GetLength();
  return 2 * face->GetArea() / around;
}

// Whether a bevel begins behind a face that is too narrow to be seen beside it.
static bool IsLedgeBelowBevel(ZavFace* face, const ZavBody& body) {
  constexpr double Narrow = 0.05;
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces(face, &body, around);
  return std::any_of(around.begin(), around.end(), [&](ZavFace* beside) {
    const ZavDeclarativeManifold* feature = body.GetLiveBody()->GetDeclarativeManifold(beside);
    return feature && feature->IsATypeOf(ZavTypeId_BoneChamfer) && MeanWidthOf(face) < Narrow * MeanWidthOf(beside);
  });
}

static bool IsSupportOf(ZavFace* face, const ZavBoneChamfer& chamfer) {
  const ZavBoneChamfer::Definition& definition = chamfer.GetDefinition();
  return std::ranges::any_of(std::array{&definition.firstSupports, &definition.secondSupports}, [&](const auto* side) {
    return std::any_of(side->begin(), side->end(), [&](const ZavCellManifold* support) {
      ZavListPtrZavFace own;
      support->GetFaces(own);
      return own.Contains(face);
    });
  });
}

// Facets that break the edges between bevels: more of their border lies on these, or on each other, than on the sides.
static ZavListPtrZavFace GetFacetsBetweenBevels(const ZavListPtrZavFace& faces, const ZavBody& body) {
  constexpr double Steep = 0.2588;  // the cosine of 75 degrees
  ZavListPtrZavFace next, facets;
  const auto isFacet = [&](ZavFace* face) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(face, &body, around);
    double within = 0, onSides = 0, unknown = 0;
    for (ZavFace* beside : around) {
      ZavDeclarativeManifold* feature = body.GetLiveBody()->GetDeclarativeManifold(beside);
      const ZavBoneChamfer* bevel = feature ? feature->GetAsBoneChamfer() : nullptr;
      if (bevel && (IsSupportOf(face, *bevel) || Bend(face, beside, body, -2, Steep))) return false;
      ZavListPtrZavEdge edges;
      ZavRiloShapeUtilities::GetCommonBoundingEdges({face}, {beside}, edges);
      for (const ZavEdge* edge : edges)
        (bevel || facets.Contains(beside) ? within : faces.Contains(beside) ? unknown : onSides) += edge->GetLength();
    }
    return within > onSides;
  };
  do {
    facets.Append(next);
    next.RemoveAll();
    for (ZavFace* face : faces.Difference(facets))
      if ((face->GetSurface()->IsPlane() || RibbonJudge::IsFreeForm(face)) && isFacet(face)) next.Append(face);
  } while (!next.IsEmpty());
  return facets;
}

// Whether a round has gone elsewhere with one of the others around its axis: they bend one wall.
static bool GoesWithRoundAcross(ZavFace* round, const ZavListPtrZavFace& others, const JudgedEdit& edit) {
  const ZavListPtrZavFace now = edit.change.ImagesOf({round});
  const auto isAcross = [&](ZavFace* other) {
    const ZavListPtrZavFace there = edit.change.ImagesOf({other});
    return other != round && ZavRiloFilletUtilities::TurnAroundOneAxis(*round->GetSurface(), *other->GetSurface()) &&
           !there.IsEmpty() && !IsWhereItWas(other, there) &&
           ZavRiloFilletUtilities::TurnAroundOneAxis(*now[1]->GetSurface(), *there[1]->GetSurface());
  };
  return !now.IsEmpty() && !IsWhereItWas(round, now) && std::any_of(others.begin(), others.end(), isAcross);
}

// Whether a slope has gone elsewhere with the bevel on the other side of its wall, which is as thick as before.
static bool GoesWithBevelAcross(ZavFace* slope, const JudgedEdit& edit) {
  const std::optional<ZavMathVector> out = JudgedEdit::DirectionOf(slope, edit.before);
  const ZavListPtrZavFace now = edit.change.ImagesOf({slope});
  if (!out || now.IsEmpty() || !now[1]->GetSurface()->IsPlane()) return false;
  ZavListPtrZavFace ends, around;
  ZavRiloShapeUtilities::GetAdjacentFaces({slope}, &edit.before, ends);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ends), &edit.before, around);
  return std::any_of(around.begin(), around.end(), [&](ZavFace* bevel) {
    const ZavDeclarativeManifold* feature = edit.live->GetDeclarativeManifold(bevel);
    const ZavListPtrZavFace there = edit.change.ImagesOf({bevel});
    if (!feature || !feature->IsATypeOf(ZavTypeId_BoneChamfer) || there.IsEmpty() || IsWhereItWas(bevel, there))
      return false;
    const std::optional<ZavMathVector> opposite = JudgedEdit::DirectionOf(bevel, edit.before);
    const auto thickness = [&](const ZavFace* one, const ZavFace* other) {
      return out->Dot(other->GetInnerPoint() - one->GetInnerPoint());
    };
    return opposite && opposite->Dot(*out) < -NearlySameDirection &&
           std::abs(thickness(slope, bevel) - thickness(now[1], there[1])) < ZavGetDefaultTolerance().GetResolution();
  });
}

// Whether a flat face ends a wall between an outer and an inner round that have both gone elsewhere: it may border on
// an opening.
static bool IsEndOfBentWall(ZavFace* face, const JudgedEdit& edit) {
  if (!face->GetSurface()->IsPlane()) return false;
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces({face}, &edit.before, around);
  return std::ranges::any_of(around, [&](ZavFace* round) { return GoesWithRoundAcross(round, around, edit); });
}

// Faces that go on smoothly from an edited one follow it, whatever way is taken: the eye of a lever gets wider with the
// flat side of its arm. So do pieces and rounds that others have cut off it.
CarriedFaces::Faces CarriedFaces::GetFollowing(const Faces& displaced) const {
  const auto areOnOne = [](const Faces& faces) {
    return std::all_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
      return face->GetSurface()->IsSameAs((*faces.begin())->GetSurface());
    });
  };
  // A post may hide the other border of a bevel, so that nobody tells it for one: the next piece of its chain does.
  const auto continuesBevel = [&](ZavFace* face) {
    Faces smooth;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({face}, &_Edit.before, smooth);
    return std::ranges::any_of(smooth, [&](ZavFace* next) {
      ZavDeclarativeManifold* feature = _Edit.live->GetDeclarativeManifold(next);
      return feature && feature->GetAsBoneChamfer() && !IsWhereItWas(next, _Edit.change.ImagesOf({next}));
    });
  };
  // Where a wall bends away too far, only the pieces at both its ends tell one for a bevel.
  const auto isBetweenPieces = [&](ZavFace* face) {
    Faces around;
    ZavRiloShapeUtilities::GetAdjacentFaces({face}, &_Edit.before, around);
    return std::ranges::count_if(around, [&](ZavFace* next) {
             ZavDeclarativeManifold* feature = _Edit.live->GetDeclarativeManifold(next);
             return feature && feature->GetAsBoneChamfer() && NearlyRunOn(face, next, _Edit.before) &&
                    !IsWhereItWas(next, _Edit.change.ImagesOf({next}));
           }) > 1;
  };
  // A ball on which two rounds run on into each other goes where they go.
  const auto isBallBetweenRounds = [&](ZavFace* face) {
    if (face->GetSurface()->GetCanonicalType() != ZavTypeId_Sphere) return false;
    Faces smooth;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({face}, &_Edit.before, smooth);
    return std::ranges::count_if(smooth, [&](ZavFace* next) {
             ZavDeclarativeManifold* feature = _Edit.live->GetDeclarativeManifold(next);
             return feature && feature->GetAsBoneFillet() && !IsWhereItWas(next, _Edit.change.ImagesOf({next}));
           }) > 1;
  };
  Faces following = GetFacetsBetweenBevels(displaced, _Edit.before);
  for (ZavFace* face : displaced.Difference(following))
    if (isBetweenPieces(face) || isBallBetweenRounds(face) || IsEndOfBentWall(face, _Edit) ||
        GoesWithRoundAcross(face, _Edit.meant, _Edit) || GoesWithBevelAcross(face, _Edit) ||
        std::any_of(_Edit.meant.begin(), _Edit.meant.end(), [&](ZavFace* moved) {
          const Faces both{face, moved};
          return IsCutOffFrom(moved, face, _Edit.before) || IsCutOffBevel(moved, face, _Edit.before) ||
                 IsLedgeBelowBevel(face, _Edit.before) ||
                 (Bend(face, moved, _Edit.before, 0.5, 0.866) && continuesBevel(face)) ||
                 (areOnOne(both) && areOnOne(_Edit.change.ImagesOf(both)));
        }))
      following.Append(face);
  for (Faces last = _Edit.meant; !last.IsEmpty() && following.Size() < displaced.Size(); following.Append(last)) {
    Faces smooth;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(last, &_Edit.before, smooth);
    last = smooth.Intersection(displaced.Difference(following));
  }
  return following;
}

// Facets that broke the edges between bevels and are gone, though these are still there.
CarriedFaces::Faces CarriedFaces::GetLostFacets(const Faces& gone) const {
  Faces lost;
  for (ZavFace* facet : GetFacetsBetweenBevels(gone, _Edit.before)) {
    Faces around;
    ZavRiloShapeUtilities::GetAdjacentFaces(facet, &_Edit.before, around);
    const Faces bevels = ZavRiloBoneUtilities::GetRibbons(_Edit.live, around);
    if (bevels.Size() > 1 && std::all_of(bevels.begin(), bevels.end(),
                                         [&](ZavFace* bevel) { return !_Edit.change.ImagesOf({bevel}).IsEmpty(); }))
      lost.Append(facet);
  }
  return lost;
}

// Where all around a face has gone elsewhere, as the rounds and bevels at a corner, it has no other place either. What
// all these lean on, as a domed top, stays: they are there for its edges.
CarriedFaces::Faces CarriedFaces::GetEnclosed(const Faces& displaced) const {
  const auto leansOn = [&](const ZavFace* ribbon, const ZavFace* face) {
    const ZavDeclarativeManifold* feature = _Edit.live->GetDeclarativeManifold(ribbon);
    ZavListPtrZavCellManifold supports[2];
    if (ZavRiloBoneUtilities::IsRibbon(feature)) ZavRiloBoneUtilities::GetSupports(feature, supports[0], supports[1]);
    supports[0].Append(supports[1]);
    return ZavfynFaceUtil::FacesOf(supports[0]).Contains(face);
  };
  Faces enclosed;
  for (ZavFace* face : displaced) {
    Faces around;
    ZavRiloShapeUtilities::GetAdjacentFaces(face, &_Edit.before, around);
    if (std::ranges::all_of(around, [&](ZavFace* beside) { return _Edit.HasLeft(beside); }) &&
        !std::all_of(around.begin(), around.end(), [&](const ZavFace* ribbon) { return leansOn(ribbon, face); }))
      enclosed.Append(face);
  }
  return enclosed;
}

// What lies beside ribbons that the edited faces carry along, directly or by others: with the end of a pad go its
// bevels, and with these the pieces of the round at its foot.
CarriedFaces::Faces CarriedFaces::GetBesideCarried(const Faces& ribbons, const Faces& edited) const {
  Faces beside;
  for (Faces last = edited; !last.IsEmpty();) {
    Faces next, carried;
    ZavRiloShapeUtilities::GetConnectedFaces(last, &_Edit.before, next);
    for (ZavFace* face : next.Intersection(ribbons).Difference(beside))
      if (_Edit.HasLeft(face)) carried.Append(face);
    beside.AppendIfAbsent(next);
    last = carried;
  }
  return beside;
}

// The kernel builds equal free-form rounds a little unequal at their ends; in another order they end elsewhere.
static double SlackOf(ZavFace* ribbon) {
  constexpr double Same = 1e-3, Uneven = 1e-2;
  if (!RibbonJudge::IsFreeForm(ribbon)) return Same * ribbon->GetArea();
  const double width = MeanWidthOf(ribbon);
  return std::max(Same * ribbon->GetArea(), Uneven * width * width);
}

static ZavListPtrZavFace RibbonsOf(const ZavListPtrZavFace& faces, const ZavBody& body) {
  return ZavRiloBoneUtilities::GetRibbons(body.GetLiveBody(), faces);
}

// With `further`, a ribbon beside another one that stands on something else now counts, too.
static bool IsOnOtherGround(ZavFace* ribbon, const JudgedEdit& edit, bool further = true) {
  ZavListPtrZavFace beside;
  ZavRiloShapeUtilities::GetAdjacentFaces({ribbon}, &edit.before, beside);
  return std::ranges::any_of(
             beside, [&](ZavFace* ground) { return !ZavFindOtherGround({ribbon}, {ground}, edit.change).IsEmpty(); }) ||
         (further && std::ranges::any_of(RibbonsOf(beside, edit.before),
                                         [&](ZavFace* next) { return IsOnOtherGround(next, edit, false); }));
}

// What touches the faces, and one ribbon further.
static ZavListPtrZavFace GetAround(const ZavListPtrZavFace& faces, const ZavBody& body) {
  ZavListPtrZavFace beside, further;
  ZavRiloShapeUtilities::GetConnectedFaces(faces, &body, beside);
  ZavRiloShapeUtilities::GetConnectedFaces(RibbonsOf(beside, body), &body, further);
  beside.AppendIfAbsent(further);
  return beside;
}

// What lies near the edited faces after the edit. Erased faces leave a corner in their place, which reaches further: a
// bevel around it may get to the next round. Where a moved face has left the solid, the sides of the opening cut
// whatever was there.
CarriedFaces::Faces CarriedFaces::GetNearAfterwards(const Faces& nearBefore) const {
  const Faces edited = _Edit.change.ImagesOf(_Edit.meant);
  if (!edited.IsEmpty()) return _Edit.after.GetLiveBody() ? GetAround(edited, _Edit.after) : Faces();
  Faces there = RibbonsOf(nearBefore, _Edit.before), sides, near;
  if (_Edit.expected.MovesFaces()) ZavRiloShapeUtilities::GetConnectedFaces(_Edit.meant, &_Edit.before, sides);
  there.AppendIfAbsent(sides);
  ZavRiloShapeUtilities::GetConnectedFaces(_Edit.change.ImagesOf(there), &_Edit.after, near);
  return near;
}

// Ribbons that are built again elsewhere come out as they were, if only the order was right. Beside the edited faces,
// what follows them and what they have swept over, and one ribbon further, they may get longer or shorter.
CarriedFaces::Faces CarriedFaces::FindAltered(const Faces& ribbons, const Faces& edited) const {
  if (ribbons.IsEmpty()) return {};
  Faces leading = edited;
  leading.AppendIfAbsent(ZavRiloBoneUtilities::GetRibbonsOn(*_Edit.live, _Edit.meant));
  Faces near = GetAround(leading, _Edit.before);
  near.AppendIfAbsent(leading);  // also what a notch has parted from the rest of its round
  near.AppendIfAbsent(GetBesideCarried(ribbons, edited));
  near.AppendIfAbsent(
      ZavRiloOffsetUtilities::GetOppositeFaces(*_Edit.before.GetLiveBody(), near));  // walls keep their thickness
  const Faces nearNow = GetNearAfterwards(near);
  Faces altered;
  for (ZavFace* face : ribbons) {
    const Faces images = _Edit.change.ImagesOf(face);
    if (near.Contains(face) || images.IsEmpty() || !images.Intersection(nearNow).IsEmpty()) continue;
    double area = 0;
    for (const ZavFace* image : images) area += image->GetArea();
    if (std::abs(area - face->GetArea()) > SlackOf(face) && !IsOnOtherGround(face, _Edit)) altered.Append(face);
  }
  return altered;
}

// What a moved flat side ran smoothly into, at least for a part of their border, and what could not follow it: a step
// is left between them.
CarriedFaces::Faces CarriedFaces::GetLeftBehind() const {
  constexpr double Smooth = 0.996;  // the cosine of five degrees
  Faces left;
  for (ZavFace* moved : _Edit.meant) {
    const std::optional<JudgedEdit::FlatMove> move = _Edit.FlatMoveOf(moved);
    const Faces now = _Edit.change.ImagesOf(moved);
    if (!move || std::abs(move->way) < ZavResolution || now.IsEmpty()) continue;
    const auto runsInto = [&](const ZavFace* beside, const ZavEdge* edge) {
      const ZavCrvLimits limits = edge->GetLimits();
      for (const double place : {limits.GetLow(), limits.GetMiddle(), limits.GetHigh()}) {
        ZavSurParam at;
        ZavMathVector normal;
        if (edge->GetParamOnFace(beside, place, at) && _Edit.before.GetOutwardNormal(beside, at, normal) &&
            normal.Dot(move->normal) > Smooth)
          return true;
      }
      return false;
    };
    ZavListPtrZavEdge borders;
    ZavRiloShapeUtilities::GetEdgesFromFaces({moved}, borders);
    for (const ZavEdge* edge : borders) {
      Faces sides;
      _Edit.before.GetBnddFaces(edge, sides);
      for (ZavFace* beside : sides.Difference(_Edit.meant))
        if (!beside->GetSurface()->IsPlane() && runsInto(beside, edge) && _Edit.HasStayed(beside) &&
            !ZavJexTopoUtilities::AreConnected(_Edit.change.ImagesOf(beside), now))
          left.AppendIfAbsent(Faces{beside});
    }
  }
  return left;
}
