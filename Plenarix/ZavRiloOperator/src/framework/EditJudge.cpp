#include "EditJudge.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "RibbonJudge.h"
#include "Same.h"
#include "TopologicalBasic.h"
#include "ZavCellLists.h"
#include "ZavDRepNavigator.h"
#include "ZavHashTable.h"
#include "ZavJexTopoUtilities.h"
#include "ZavLiveBody.h"
#include "ZavMathPlane.h"
#include "ZavRefusals.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTolerance.h"

// Flat free forms may fold back beyond their ends: their middle tells.
static std::optional<ZavMathVector> DirectionOf(const ZavFace* face, const ZavBody& body) {
  ZavMathPlane plane;
  ZavMathVector normal;
  if (!face->GetSurface()->GetPlane(plane) ||
      !body.GetOutwardNormal(face, face->GetSurface()->GetLimits().GetMiddle(), normal))
    return {};
  return normal;
}

EditJudge::EditJudge(ZavRiloShapeSingleModifyFaceImpl& op, ZavPersistentBody& result)
    : _Op(op),
      _Result(result),
      _Change(*op.GetInputPersistentBody(), result),
      _Before(_Change.GetBefore()),
      _After(_Change.GetAfter()),
      _Live(_Before.GetLiveBody()),
      _Expected(op.GetExpectation()) {
  _Op.GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(_Op.GetPersistentFacesMeant(),
                                                                       _Op.GetInputPersistentBody(), _Meant);
  _Meant.AppendIfAbsent(_Op.GetFacesToModify());
  if (_Op.EditsZone()) _Expected.mayEmpty = true;  // previews may show the zone alone
}

EditFaults EditJudge::FindFaults(bool compares) const {
  EditFaults faults;
  faults.wrong = FindWhatIsWrong();
  if (faults.IsWrong() || _Op.EditsZone()) return faults;  // a zone lacks the rest
  if (_Live && compares) {
    CompareFaces(faults);
    FindRoundedEdges(faults);
  }
  if (!faults.IsWrong() && !_Op.FollowsInPlace() && !IsRibbonMeant()) {
    if (!_Expected.rounds && !faults.roundedEdges.IsEmpty())
      faults.wrong = "A sharp edge would be rounded or bevelled.";
    if (_Expected.MovesFaces() && !faults.resized.IsEmpty()) faults.wrong = "A round or bevel would get another size.";
  }
  faults.isIncomplete = IsIncomplete(faults.swept);
  _Op.JudgeFurther(_Result, _Change, faults);
  return faults;
}

// Whether what could not return, or the corner that it had to return to, belongs to something that a moved face has
// swept over: that is gone whatever way is taken. Below a face that only passes it, a bevel may stay.
bool EditJudge::WasSwept(ZavCell* lost, const Faces& swept) const {
  Faces sides, beside[2];
  if (lost->GetAsFace()) {
    ZavRiloShapeUtilities::GetAdjacentFaces({lost}, &_Before, sides);
    return swept.Contains(lost->GetAsFace()) && !sides.Intersection(_Meant).IsEmpty();
  }
  const ZavEdge* corner = lost->GetAsEdge();
  if (corner) _After.GetBnddFaces(corner, sides);
  if (sides.Size() != 2) return false;
  for (const int side : {0, 1})
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(_Change.OriginsOf({sides[side + 1]})), &_Before,
                                            beside[side]);
  return !swept.Intersection(beside[0]).Intersection(beside[1]).IsEmpty();
}

// Whether a warning names features that could have returned.
bool EditJudge::IsIncomplete(const Faces& swept) const {
  const ZavRiloInfra& infra = _Op.GetLiveInfra();
  if (!infra.GetLastWarning() || infra.GetLastWarning()->GetKey() != "TopOpInWarningRedoFeatureLost_WNG_8807")
    return false;
  const ZavListPtrZavCell& lost = infra.GetLastWarningCells();
  return lost.IsEmpty() || !std::all_of(lost.begin(), lost.end(), [&](ZavCell* cell) { return WasSwept(cell, swept); });
}

bool EditJudge::IsRibbonMeant() const {
  return !ZavRiloBoneUtilities::GetRibbons(_Live, _Meant).IsEmpty();
}

ZavReason EditJudge::FindWhatIsWrong() const {
  if (ZavReason fault = _Expected.FindFault(_Change); !fault.IsNone()) return fault;
  if (LooksBack()) return "A part of a face would look the other way.";
  const bool isSpoilt = _After.GetNbDomains() > 0 && _Op.MayHaveCrossingRibbons() && _Change.IsSpoilt();
  return isSpoilt ? "The fillets and chamfers that return would cross other faces." : "";
}

// Whether some of a flat face that went elsewhere has the material on its other side now: a bevel that follows the wall
// above a bore may end as the lid of that. A wall that stays may turn, as between steps when the higher gets the lower.
bool EditJudge::LooksBack() const {
  constexpr double Opposite = -0.999;
  const auto turns = [](const Expectation::Move& move) { return !move.way.IsTranslation(); };
  const bool onlyMoves = _Expected.knowsAll && _Expected.replacements.empty() && !_Expected.moves.empty() &&
                         std::ranges::none_of(_Expected.moves, turns);
  const bool onlyOffsets = _Expected.resizes && _Op.MayLeaveFeaturesInPlace();
  if (!onlyMoves && !onlyOffsets)
    return false;  // copies may be taken away as well as added, and a hollow has two sides
  const Faces& changed = _Change.GetChanged();
  return std::any_of(changed.begin(), changed.end(), [&](ZavFace* face) {
    const std::optional<ZavMathVector> before = DirectionOf(face, _Before);
    const Faces& now = _Change.ImagesOf(face);
    return before && std::any_of(now.begin(), now.end(), [&](const ZavFace* image) {
             const std::optional<ZavMathVector> after = DirectionOf(image, _After);
             return after && before->Dot(*after) < Opposite && !image->GetSurface()->IsSameAs(face->GetSurface());
           });
  });
}

bool EditJudge::HaveFacesArrived() const {
  Expectation now = _Expected;
  for (Expectation::Move& move : now.moves) move.faces.Remove(ZavRiloBoneUtilities::GetRibbons(_Live, move.faces));
  return now.HaveArrived(_Change);
}

// --- What was there before --------------------------------------------------------------------------------------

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
EditJudge::Faces EditJudge::GetFacesWithRibbons() const {
  ZavListPtrZavDeclarativeManifold features, ribbons;
  _Live->GetDeclarativeManifolds(features);
  Faces chamfers, beside, along;
  for (ZavDeclarativeManifold* feature : features) {
    if (ZavRiloBoneUtilities::IsRibbon(feature)) ribbons.Append(feature);
    if (feature->GetAsBoneChamfer()) feature->GetFaces(chamfers);
    if (ZavBoneFillet* fillet = feature->GetAsBoneFillet(); fillet && fillet->IsConstant())
      along.AppendIfAbsent(GetEndsBeyond(*fillet, _Before));
  }
  ZavRiloBoneUtilities::GetPatches(*_Live, ribbons, along);
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(chamfers, &_Before, beside);
  for (ZavFace* face : beside)
    if (face->GetSurface()->GetCanonicalType() == ZavTypeId_Cone) along.AppendIfAbsent(face);
  return along;
}

std::optional<EditJudge::FlatMove> EditJudge::FlatMoveOf(const ZavFace* face) const {
  const std::optional<ZavMathVector> normal = DirectionOf(face, _Before), shift = _Expected.ShiftOf(face);
  return normal && shift ? std::optional(FlatMove{*normal, *shift, normal->Dot(*shift)}) : std::nullopt;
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

// Whether two faces meet at less than five degrees: rough ones run on into each other no better.
static bool NearlyRunOn(ZavFace* one, ZavFace* other, const ZavBody& body) {
  return Bend(one, other, body, 0.996, 2);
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
  const std::optional<ZavMathVector> normal = DirectionOf(side, body);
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

// Whether the borders of a wall still lie on it: rough free forms are no longer the same once they got longer.
static bool IsWhereItWas(ZavFace* face, const ZavListPtrZavFace& now) {
  const double near = ZavGetDefaultTolerance().GetResolution();
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetEdgesFromFaces({face}, borders);
  const auto holds = [&](const ZavFace* image) {
    return std::all_of(borders.begin(), borders.end(), [&](const ZavEdge* edge) {
      ZavSurParam at, next;
      if (!edge->GetParamOnFace(face, edge->GetLimits().GetMiddle(), at)) return false;
      const ZavMathPoint point = face->GetSurface()->EvalPoint(at);
      return image->GetSurface()->GetParamOfPoint(point, next) &&
             image->GetSurface()->EvalPoint(next).DistanceTo(point) < near;
    });
  };
  return !now.IsEmpty() && std::all_of(now.begin(), now.end(), holds);
}

// Faces that have gone along with moved ones for no reason, as the far side of the solid or a thread. What was turned
// around the end of a nut or a screw goes where that end goes, and sides that hardly bend away from a moved one, or
// from what follows it, have no other place either; nor has a free form that rounds the corner to a wall which stays.
// Walls may keep their thickness.
EditJudge::Faces EditJudge::GetAstray(const Faces& displaced, const Faces& following) const {
  if (displaced.IsEmpty() || !_Expected.MovesFaces() ||
      !ZavDRepNavigator(_Before.GetLiveBody()).GetCellManifoldOffsetNavigators().empty())
    return {};
  const auto isAroundEnd = [&](const ZavFace* face) {
    ZavMathAxis frame;
    return !face->GetSurface()->IsPlane() && face->GetSurface()->GetAxisSystem(frame) &&
           std::any_of(_Meant.begin(), _Meant.end(), [&](ZavFace* end) {
             const std::optional<ZavMathVector> normal = DirectionOf(end, _Before);
             return normal && frame.GetThirdDirection().IsParallel(*normal, NearlySameDirection) &&
                    ZavRiloShapeUtilities::AreConnected(face, Faces{end});
           });
  };
  Faces carried = _Meant, astray = displaced, around;
  carried.AppendIfAbsent(following);
  for (ZavFace* face : displaced)
    if (IsWhereItWas(face, _Change.ImagesOf(face))) astray.Remove(face);
  for (ZavFace* face : astray) {
    Faces walls;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({face}, &_Before, walls);
    if (face->GetSurface()->GetCanonicalType() == 0 && !walls.Difference(astray).IsEmpty()) around.Append(face);
  }
  astray.Remove(around);
  // Splinters may lie apart from the rim, behind what has followed it: they go where that goes.
  const auto isSplinterBesideMoved = [&](ZavFace* face) {
    constexpr double Splinter = 1e-4;
    const double area = face->GetArea();
    if (std::ranges::none_of(_Meant, [&](const ZavFace* moved) { return area < Splinter * moved->GetArea(); }))
      return false;
    Faces beside;
    ZavRiloShapeUtilities::GetAdjacentFaces({face}, &_Before, beside);
    return std::ranges::any_of(beside, [&](ZavFace* other) {
      const Faces now = _Change.ImagesOf({other});
      return !now.IsEmpty() && !IsWhereItWas(other, now);
    });
  };
  // What a rib or a notch has parted from the round of a moved side is still a piece of that.
  Faces rounds;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(_Meant, &_Before, rounds);
  const auto isPieceOfRound = [&](ZavFace* face) {
    return !face->GetSurface()->IsPlane() && std::ranges::any_of(rounds, [&](ZavFace* round) {
      const Faces now[] = {_Change.ImagesOf({face}), _Change.ImagesOf({round})};
      return round->GetSurface()->IsSameAs(face->GetSurface()) && !now[0].IsEmpty() && !now[1].IsEmpty() &&
             now[0][1]->GetSurface()->IsSameAs(now[1][1]->GetSurface());
    });
  };
  const auto goesWith = [&](ZavFace* face) {
    return isAroundEnd(face) || isSplinterBesideMoved(face) || isPieceOfRound(face) ||
           std::any_of(_Meant.begin(), _Meant.end(),
                       [&](ZavFace* moved) { return IsPieceOfRim(face, moved, _Before); }) ||
           std::any_of(carried.begin(), carried.end(),
                       [&](ZavFace* other) { return NearlyRunOn(face, other, _Before); });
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
      if (const std::optional<ZavMathVector> normal = DirectionOf(side, body))
        for (const ZavEdge* edge : edges)
          if (const double turn = turnAt(face, edge, *normal);
              turn < std::min(AtTheSide, least.value_or(1)) && RibbonJudge::IsSharp(edge, &body))
            least = turn;
  }
  return least;
}

// Whether a round that ended early, at a bevel that had swallowed the wall between them, runs on now until it turns
// back.
bool EditJudge::TurnsBack(ZavFace* face, const Faces& now) const {
  constexpr double Back = -0.02;
  double major = 0, radius = 0;
  if (!face->GetSurface()->GetTorus(major, radius) && !face->GetSurface()->GetRadius(radius)) return false;
  Faces smooth;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces({face}, &_Before, smooth);
  if (!smooth.Intersection(_Meant).IsEmpty()) return false;  // it only gets back what a fillet has taken
  const std::optional<double> after = TurnOf(now, _After, _Change.ImagesOf(_Meant));
  if (!after || *after > Back) return false;
  const std::optional<double> before = TurnOf({face}, _Before, {});
  return before && *before > 0;
}

void EditJudge::CompareFaces(EditFaults& faults) const {
  Faces before, after;
  _Before.GetAllFaces(before);
  _After.GetAllFaces(after);
  const ZavFaceHashTable here(after);
  ZavListPtrZavDeclarativeManifold ribbons, meant;
  Faces changed, corners;  // of ribbons
  for (ZavFace* face : before) {
    ZavDeclarativeManifold* feature = _Live->GetDeclarativeManifold(face);
    if (_Meant.Contains(face)) {
      if (ZavRiloBoneUtilities::IsRibbon(feature)) meant.AppendIfAbsent(feature);
      continue;
    }
    if (here.Contains(face)) continue;
    if (ZavRiloBoneUtilities::IsRibbon(feature)) {
      changed.Append(face);
      if (feature->GetAsJointFillet())
        corners.Append(face);  // these go where their ribbons go
      else
        ribbons.AppendIfAbsent(feature);
      continue;
    }
    const Faces images = _Change.ImagesOf(face);
    if (TurnsBack(face, images))
      faults.wrong = "A wall that a bevel has swallowed would have to come back beside a round.";
    const auto haveAll = [&](const auto& has) { return std::all_of(images.begin(), images.end(), has); };
    if (images.IsEmpty()) {
      faults.gone.Append(face);
    } else if (haveAll([&](const ZavFace* image) { return !image->GetSurface()->IsSameAs(face->GetSurface()); })) {
      faults.displaced.Append(face);
      if (!RibbonJudge::IsFreeForm(face) && haveAll(RibbonJudge::IsFreeForm)) faults.reshaped.Append(face);
    }
  }
  if (!faults.displaced.IsEmpty() || !faults.gone.IsEmpty()) {
    const Faces along = GetFacesWithRibbons();
    faults.displaced.Remove(along), faults.gone.Remove(along);
    Faces between;
    for (ZavFace* face : faults.displaced)
      if (ZavRiloBoneUtilities::LeadsRibbonsOn(*_Live, face)) between.Append(face);
    faults.displaced.Remove(between);
  }
  const Faces following = GetFollowing(faults.displaced);
  faults.displaced.Remove(following);
  const auto leans = [&](ZavFace* face) {
    constexpr double Level = 0.9998;  // the cosine of a degree
    const std::optional<ZavMathVector> before = DirectionOf(face, _Before);
    const Faces now = _Change.ImagesOf(face);
    return before && std::any_of(now.begin(), now.end(), [&](const ZavFace* image) {
             const std::optional<ZavMathVector> after = DirectionOf(image, _After);
             return after && before->Dot(*after) < Level;
           });
  };
  if (_Expected.replacements.empty() && !_Expected.moves.empty() &&
      std::any_of(faults.displaced.begin(), faults.displaced.end(), leans))
    faults.wrong = "A face that nobody touched would lean.";
  if (const Faces astray = GetAstray(faults.displaced, following); !astray.IsEmpty()) {
    faults.wrong = "Something that nobody touched would move along.";
    faults.culprits = ZavListPtrZavCell(astray);
  }
  if (_Expected.MovesFaces() && (HaveWallsVanished(faults.gone) || HaveRoundsOutlivedAWall()))
    faults.wrong = ZavRefusal::NoWallIsLeft;
  if ((_Expected.MovesFaces() || _Expected.resizes) && HaveRoundsMetOverAWall(faults.gone))
    faults.wrong = "Two rounds would cut each other where the wall between them is too low for both.";
  if (HasTurnedHollowsOver()) faults.wrong = "What opens into the face would be turned inside out.";
  Faces passed = GetPassedByRounds(faults.gone.Difference(GetSwept(faults.gone)));
  Faces goneWithRounds = faults.gone;
  for (ZavFace* face : changed)
    if (_Change.ImagesOf(face).IsEmpty()) goneWithRounds.Append(face);
  passed.AppendIfAbsent(GetUsedUpByBevels(goneWithRounds));
  const Faces others = faults.gone.Difference(passed);
  if (AreFarOff(others) || IsBeyondReach(others)) faults.wrong = "Something would vanish that the edit does not reach.";
  if (_Expected.MovesFaces() && HaveBevelsTakenOthers(faults.gone))
    faults.wrong = "What stands on a bevel, or is cut into it, would vanish.";
  const RibbonJudge judge(_Op, _Expected, _Meant, _Change);
  for (ZavDeclarativeManifold* ribbon : ribbons) judge.Compare({*ribbon, _Change}, faults);
  for (ZavFace* corner : corners)
    if (judge.IsCreaseWithout(corner)) faults.lost.Append(corner);
  for (ZavFace* face : _Meant)
    if (_Expected.ShiftOf(face) && _Change.ImagesOf(face).IsEmpty()) faults.vanished.Append(face);
  faults.swept = GetSwept(faults.gone);  // ribbons, too
  faults.swept.Append(passed);
  AppendRibbonsWithoutSide(faults);
  faults.vanished.Append(GetFeaturesWithoutRoom(faults.gone));
  faults.leftBehind.AppendIfAbsent(GetLeftBehind());
  Faces edited = _Meant;
  edited.AppendIfAbsent(following), edited.AppendIfAbsent(faults.swept);
  faults.altered = FindAltered(changed, edited);
  if (_Expected.removes || _Expected.resizes) return;
  for (ZavDeclarativeManifold* feature : meant)
    if (const RibbonChange ribbon(*feature, _Change); !judge.HasItsSize(ribbon)) faults.resized.Append(ribbon.own);
}

// Faces that go on smoothly from an edited one follow it, whatever way is taken: the eye of a lever gets wider with the
// flat side of its arm. So do pieces and rounds that others have cut off it.
EditJudge::Faces EditJudge::GetFollowing(const Faces& displaced) const {
  const auto areOnOne = [](const Faces& faces) {
    return std::all_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
      return face->GetSurface()->IsSameAs((*faces.begin())->GetSurface());
    });
  };
  Faces following;
  for (ZavFace* face : displaced)
    if (std::any_of(_Meant.begin(), _Meant.end(), [&](ZavFace* moved) {
          const Faces both{face, moved};
          return IsCutOffFrom(moved, face, _Before) || (areOnOne(both) && areOnOne(_Change.ImagesOf(both)));
        }))
      following.Append(face);
  for (Faces last = _Meant; !last.IsEmpty() && following.Size() < displaced.Size(); following.Append(last)) {
    Faces smooth;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(last, &_Before, smooth);
    last = smooth.Intersection(displaced.Difference(following));
  }
  return following;
}

// What lies beside ribbons that the edited faces carry along, directly or by others: with the end of a pad go its
// bevels, and with these the pieces of the round at its foot.
EditJudge::Faces EditJudge::GetBesideCarried(const Faces& ribbons, const Faces& edited) const {
  const auto isCarried = [&](ZavFace* ribbon) {
    const Faces images = _Change.ImagesOf(ribbon);
    return !images.IsEmpty() && std::all_of(images.begin(), images.end(), [&](const ZavFace* image) {
      return !image->GetSurface()->IsSameAs(ribbon->GetSurface());
    });
  };
  Faces beside;
  for (Faces last = edited; !last.IsEmpty();) {
    Faces next, carried;
    ZavRiloShapeUtilities::GetConnectedFaces(last, &_Before, next);
    for (ZavFace* face : next.Intersection(ribbons).Difference(beside))
      if (isCarried(face)) carried.Append(face);
    beside.AppendIfAbsent(next);
    last = carried;
  }
  return beside;
}

// Ribbons that are built again elsewhere come out as they were, if only the order was right. Beside the edited faces,
// what follows them and what they have swept over, and one ribbon further, they may get longer or shorter.
EditJudge::Faces EditJudge::FindAltered(const Faces& ribbons, const Faces& edited) const {
  if (ribbons.IsEmpty()) return {};
  const auto areaOf = [](const Faces& faces) {
    double area = 0;
    for (const ZavFace* face : faces) area += face->GetArea();
    return area;
  };
  const auto ribbonsOf = [](const Faces& faces, const ZavBody* body) {
    return ZavRiloBoneUtilities::GetRibbons(body->GetLiveBody(), faces);
  };
  const auto around = [&](const Faces& faces, const ZavBody* body) {
    Faces beside, further;
    ZavRiloShapeUtilities::GetConnectedFaces(faces, body, beside);
    ZavRiloShapeUtilities::GetConnectedFaces(ribbonsOf(beside, body), body, further);
    beside.AppendIfAbsent(further);
    return beside;
  };
  Faces near = around(edited, &_Before);
  near.AppendIfAbsent(GetBesideCarried(ribbons, edited));
  const Faces editedThen = _Change.ImagesOf(_Meant);
  Faces nearThen;
  if (_After.GetLiveBody() && !editedThen.IsEmpty()) nearThen = around(editedThen, &_After);
  // Erased faces leave a corner in their place, which reaches further: a bevel around it may get to the next round.
  // Where a moved face has left the solid, the sides of the opening cut whatever was there.
  if (editedThen.IsEmpty()) {
    Faces there = ribbonsOf(near, &_Before), sides;
    if (_Expected.MovesFaces()) ZavRiloShapeUtilities::GetConnectedFaces(_Meant, &_Before, sides);
    there.AppendIfAbsent(sides);
    ZavRiloShapeUtilities::GetConnectedFaces(_Change.ImagesOf(there), &_After, nearThen);
  }
  // The kernel builds equal free-form rounds a little unequal at their ends; in another order they end elsewhere.
  const auto slackOf = [](ZavFace* face) {
    constexpr double Same = 1e-3, Uneven = 1e-2;
    if (!RibbonJudge::IsFreeForm(face)) return Same * face->GetArea();
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetEdgesFromFaces({face}, edges);
    double around = 0;
    for (const ZavEdge* edge : edges) around += edge->GetLength();
    const double width = 2 * face->GetArea() / around;
    return std::max(Same * face->GetArea(), Uneven * width * width);
  };
  Faces altered;
  for (ZavFace* face : ribbons) {
    const Faces images = _Change.ImagesOf(face);
    if (near.Contains(face) || images.IsEmpty() || !images.Intersection(nearThen).IsEmpty()) continue;
    if (std::abs(areaOf(images) - face->GetArea()) > slackOf(face)) altered.Append(face);
  }
  return altered;
}

EditJudge::Faces EditJudge::GetSidesAround(const ZavFace* face, const ZavBody& body) {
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
bool EditJudge::HaveWallsVanished(const Faces& gone) const {
  return std::any_of(_Meant.begin(), _Meant.end(), [&](ZavFace* moved) {
    const std::optional<ZavMathVector> way = DirectionOf(moved, _Before);
    if (!way) return false;
    const Faces sides = GetSidesAround(moved, _Before).Difference(_Meant);
    const auto hasGone = [&](ZavFace* side) {
      return gone.Contains(side) && ExtentAlong(*way, side, moved->GetInnerPoint()).GetMiddle() < 0;
    };
    if (std::none_of(sides.begin(), sides.end(), hasGone)) return false;
    const auto isWithin = [&](const ZavMathPoint& point) { return _Before.Locate(point) < 0; };
    const std::optional<ZavMathVector> shift = _Expected.ShiftOf(moved);
    if (shift && isWithin(moved->GetInnerPoint() + *shift)) return false;
    const Faces now = _Change.ImagesOf(moved);
    // A flange may be wider than the block that it goes into.
    if (std::any_of(now.begin(), now.end(), [&](ZavFace* image) { return isWithin(image->GetInnerPoint()); }))
      return false;
    return std::all_of(sides.begin(), sides.end(), hasGone) ||
           std::none_of(now.begin(), now.end(), [&](const ZavFace* image) {
             const std::optional<ZavMathVector> arrived = DirectionOf(image, _After);
             return arrived && way->Dot(*arrived) > 0;
           });
  });
}

// Whether an edited face that leans now, or is round, has passed the floor of something that opens into it: a
// counterbore would stand out then. What stands on it may sink in. A flat face that only shifts leaves the floors that
// it passes where they are.
bool EditJudge::HasTurnedHollowsOver() const {
  return std::any_of(_Meant.begin(), _Meant.end(), [&](ZavFace* edited) {
    if (edited->GetSurface()->IsPlane() && !HasTurned(edited)) return false;
    ZavListPtrZavEdge borders, outline;
    ZavRiloShapeUtilities::GetEdgesFromFaces({edited}, borders);
    ZavCellLists::GetEdgeFromOuterLoop(edited, outline);
    Faces walls;
    for (const ZavEdge* edge : borders.Difference(outline))
      if (TopologicalBasic::GetGlobalSharpness(edge, &_Before).GetConvexity() == 1) _Before.GetBnddFaces(edge, walls);
    walls.Remove(_Meant);
    return std::any_of(walls.begin(), walls.end(), [&](ZavFace* wall) {
      const Faces& now = _Change.ImagesOf(wall);
      return !_After.Contains(wall) && std::any_of(now.begin(), now.end(), [&](const ZavFace* image) {
        return RibbonJudge::IsTurnedOver(*wall, _Before, *image, _After);
      });
    });
  });
}

// Whether a flat face has passed the other side of its wall, so that both are gone, but not the rounds around them.
bool EditJudge::HaveRoundsOutlivedAWall() const {
  const ZavBody& body = _Before;
  Faces all;
  body.GetAllFaces(all);
  return std::any_of(_Meant.begin(), _Meant.end(), [&](ZavFace* moved) {
    const std::optional<FlatMove> move = FlatMoveOf(moved);
    if (!move || move->way >= 0 || !_Change.ImagesOf(moved).IsEmpty()) return false;
    const ZavMathPoint from = moved->GetSurface()->EvalPoint({0, 0});
    const auto isPassed = [&](ZavFace* face) {
      constexpr double Opposite = -0.999;
      const std::optional<ZavMathVector> normal = DirectionOf(face, body);
      const double height = move->normal.Dot(face->GetInnerPoint() - from);
      return normal && move->normal.Dot(*normal) < Opposite && height < 0 && height > move->way &&
             _Change.ImagesOf(face).IsEmpty();
    };
    Faces sides{moved}, rounds;
    for (ZavFace* face : all)
      if (isPassed(face)) sides.Append(face);
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(sides, &body, rounds);
    return sides.Size() > 1 && !_Change.ImagesOf(rounds).IsEmpty();
  });
}

// Whether two rounds that ran smoothly into a wall have used it up and cut each other: there is no room for both, and
// the solid would end in a crease further in.
bool EditJudge::HaveRoundsMetOverAWall(const Faces& gone) const {
  const auto isRound = [&](const ZavFace* face) {
    ZavDeclarativeManifold* feature = _Live->GetDeclarativeManifold(face);
    return feature && feature->GetAsBoneFillet();
  };
  return std::any_of(gone.begin(), gone.end(), [&](ZavFace* wall) {
    Faces beside, rounds;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({wall}, &_Before, beside);
    for (ZavFace* face : beside)
      if (isRound(face) && !_Change.ImagesOf(face).IsEmpty()) rounds.Append(face);
    return std::any_of(rounds.begin(), rounds.end(), [&](ZavFace* one) {
      return std::any_of(rounds.begin(), rounds.end(), [&](ZavFace* other) {
        return one != other && !ZavRiloShapeUtilities::AreConnected(one, Faces{other}) &&
               RibbonJudge::IsEdgeThere(_Change.ImagesOf(one), _Change.ImagesOf(other), &_After);
      });
    });
  });
}

EditJudge::Faces EditJudge::GetBevelsBeside(const Faces& faces) const {
  Faces around, bevels;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), &_Before, around);
  for (ZavFace* face : around)
    if (ZavDeclarativeManifold* feature = _Live->GetDeclarativeManifold(face); feature && feature->GetAsBoneChamfer())
      bevels.Append(face);
  return bevels;
}

// Whether forms have vanished that lie apart from all edited faces, before and after. The top of a post goes with its
// wall, however wide the round between them is. What a face has swept over may also lie beside the rounds and bevels in
// which it ends.
bool EditJudge::AreFarOff(const Faces& gone) const {
  Faces edited = _Meant, rounds;
  edited.AppendIfAbsent(_Change.ImagesOf(_Meant));
  if (gone.IsEmpty() || edited.IsEmpty()) return false;
  RoomAround reached(*edited[1]);
  for (const ZavFace* face : edited) reached.Add(*face);
  for (const ZavFace* face : _Meant)  // some run into others where they belong, and vanish
    if (const std::optional<ZavMathTransformation> way = _Expected.WayOf(face)) reached.Add(*face, *way);
  RoomAround withRounds = reached;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(_Meant, &_Before, rounds);
  rounds = ZavRiloBoneUtilities::GetRibbons(_Live, rounds);
  rounds.AppendIfAbsent(GetBevelsBeside(_Meant));
  for (const ZavFace* round : rounds) withRounds.Add(*round);
  const Faces swept = rounds.IsEmpty() ? Faces() : GetSwept(gone);
  Faces beside;
  if (_Expected.removes)
    for (const ZavFace* face : _Meant) beside.AppendIfAbsent(GetSidesAround(face, _Before).Difference(_Meant));
  std::vector<Faces> forms;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(gone, forms);
  return std::any_of(forms.begin(), forms.end(), [&](const Faces& form) {
    return std::all_of(form.begin(), form.end(), [&](const ZavFace* face) {
      return !beside.Contains(face) && !(swept.Contains(face) ? withRounds : reached).IsTouching(*face);
    });
  });
}

// Whether a face has vanished that lies wholly behind where a flat one came to rest, or before where it began: it can
// only have taken away, or covered, what lies between.
bool EditJudge::IsBeyondReach(const Faces& gone) const {
  if (gone.IsEmpty() || _Meant.Size() != 1) return false;
  const std::optional<FlatMove> move = FlatMoveOf(_Meant[1]);
  return move && std::any_of(gone.begin(), gone.end(), [&](const ZavFace* face) {
           const Extent height = ExtentAlong(move->normal, face, _Meant[1]->GetInnerPoint());
           const double slack = 0.05 * std::abs(move->way);
           return height.from > std::max(move->way, 0.) + slack || height.to < std::min(move->way, 0.) - slack;
         });
}

// Whether a face leads on beyond one of its corners, as the wall between two tops that cross there, and is left there.
bool EditJudge::LeadsOnAtCorner(ZavFace* face) const {
  ZavListPtrZavEdge borders, around;
  ZavRiloShapeUtilities::GetEdgesFromFaces({face}, borders);
  for (const ZavEdge* border : borders) _Before.GetEdgesAround(border->GetStartVertex(), around);
  for (const ZavEdge* border : borders) _Before.GetEdgesAround(border->GetEndVertex(), around);
  return std::any_of(around.begin(), around.end(), [&](const ZavEdge* edge) {
    Faces sides;
    _Before.GetBnddFaces(edge, sides);
    return std::any_of(sides.begin(), sides.end(), [&](ZavFace* other) {
      return other != face && other->GetSurface()->IsSameAs(face->GetSurface()) && !_Change.ImagesOf({other}).IsEmpty();
    });
  });
}

// Whether something has vanished that stood on a bevel, or was cut into one, although a flat side took the bevel
// inwards. That only takes material away, and what stands before the bevel was never in its way.
bool EditJudge::HaveBevelsTakenOthers(const Faces& gone) const {
  if (gone.IsEmpty()) return false;
  Faces bevels;
  for (ZavFace* moved : _Meant) {
    const std::optional<FlatMove> move = FlatMoveOf(moved);
    if (!move) continue;
    if (move->way > ZavResolution) return false;  // and fills something, perhaps
    bevels.AppendIfAbsent(GetBevelsBeside({moved}).Difference(_Meant));
  }
  return std::any_of(bevels.begin(), bevels.end(), [&](ZavFace* bevel) {
    Faces around;
    ZavRiloShapeUtilities::GetAdjacentFaces({bevel}, &_Before, around);
    const Faces lost = gone.Intersection(around);
    return std::any_of(lost.begin(), lost.end(), [&](ZavFace* face) {
      ZavListPtrZavEdge edges;
      ZavRiloShapeUtilities::GetCommonBoundingEdges({bevel}, {face}, edges);
      if (edges.IsEmpty() || LeadsOnAtCorner(face)) return false;
      const short bend = TopologicalBasic::GetGlobalSharpness(edges[1], &_Before).GetConvexity();
      if (bend < 0) return _After.Locate(face->GetInnerPoint()) > 0;  // in the open
      ZavListPtrZavEdge borders;
      ZavRiloShapeUtilities::GetEdgesFromFaces({face}, borders);
      return bend > 0 && std::any_of(borders.begin(), borders.end(), [&](const ZavEdge* border) {
               return _After.Locate(border->GetStartVertex()->GetPoint()) < 0 ||
                      _After.Locate(border->GetEndVertex()->GetPoint()) < 0;  // in the material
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
    const std::optional<ZavMathVector> normal = DirectionOf(face, body);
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
EditJudge::Faces EditJudge::GetSwept(const Faces& gone) const {
  Faces swept;
  for (ZavFace* moved : _Meant) {
    const std::optional<Level> before = Level::Of(moved, _Before);
    std::optional<Level> after = before;
    if (const std::optional<FlatMove> move = FlatMoveOf(moved))
      after->height += move->way;
    else if (const Faces now = _Change.ImagesOf(moved); !now.IsEmpty())
      after = Level::Of(now[1], _After);
    if (!before || !after) continue;
    Faces passed[2];  // on its way out, and in
    for (ZavFace* face : gone)
      if (const int side = before->SideOf(face); side != 0 && after->SideOf(face) == -side)
        passed[side < 0].Append(face);
    for (const int inwards : {0, 1}) {
      std::vector<Faces> forms;  // each lies on one side: to ask for every face takes long
      ZavRiloShapeUtilities::GetGroupsOfConnexFaces(passed[inwards], forms);
      for (const Faces& form : forms)
        if (_After.Locate(form[1]->GetInnerPoint()) == (inwards ? 1 : -1)) swept.AppendIfAbsent(form);
    }
  }
  return swept;
}

// The same for what only the rounds beside them have passed, such as the narrow strip between a round and the lead
// below it. What a round rests on is no such thing: without that there is no room for it. But where the wall hardly
// bends below a strip no higher than the way, or the round now runs on smoothly there, it rests on the next part of it.
EditJudge::Faces EditJudge::GetPassedByRounds(const Faces& gone) const {
  Faces passed;
  if (gone.IsEmpty()) return passed;
  for (ZavFace* moved : _Meant) {
    const std::optional<FlatMove> move = FlatMoveOf(moved);
    if (!move) continue;
    const int emptied = move->way < 0 ? 1 : -1;  // where the passed faces lie now: in the open, or in the new material
    Faces rounds, beside, sides, sidesNow;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({moved}, &_Before, rounds);
    Faces ribbons = rounds;
    ribbons.AppendIfAbsent(GetBevelsBeside({moved}));  // these also close the groove behind them
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbons), &_Before, beside);
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(rounds, &_Before, sides);
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(_Change.ImagesOf(rounds), &_After, sidesNow);
    double deepest = 0;  // what was cut into a round or a bevel may end below it now
    for (const ZavFace* ribbon : ribbons)
      deepest = std::min(deepest, ExtentAlong(move->normal, ribbon, moved->GetInnerPoint()).from);
    for (ZavFace* face : gone.Difference(sides))
      if (!beside.Contains(face) && ExtentAlong(move->normal, face, moved->GetInnerPoint()).from > deepest + move->way)
        beside.Append(face);
    for (ZavFace* face : gone.Intersection(beside.Difference(sides)))
      if (const ZavMathPoint inside = face->GetInnerPoint();
          _Before.Locate(inside - move->normal * move->way) == emptied && _After.Locate(inside) == emptied)
        passed.AppendIfAbsent(Faces{face});
    for (ZavFace* strip : gone.Intersection(sides)) {
      constexpr double HardlyBent = 0.9985, ALittle = 0.985;  // cosines
      const Extent height = ExtentAlong(move->normal, strip, moved->GetInnerPoint());
      const std::optional<ZavMathVector> own = DirectionOf(strip, _Before);
      Faces around;
      ZavRiloShapeUtilities::GetAdjacentFaces({strip}, &_Before, around);
      if (own && height.to - height.from <= std::abs(move->way) &&
          std::any_of(around.begin(), around.end(), [&](ZavFace* next) {
            const std::optional<ZavMathVector> below = DirectionOf(next, _Before);
            const Faces now = _Change.ImagesOf(next);
            return below && !now.IsEmpty() &&
                   own->Dot(*below) > (now.Intersection(sidesNow).IsEmpty() ? HardlyBent : ALittle);
          }))
        passed.AppendIfAbsent(Faces{strip});
    }
  }
  return passed;
}

// Walls that only parted the bevels of an edited face from others: in a plate that gets thinner, these meet.
EditJudge::Faces EditJudge::GetUsedUpByBevels(const Faces& gone) const {
  Faces beside, usedUp;
  ZavRiloShapeUtilities::GetConnectedFaces(_Meant, &_Before, beside);
  std::vector<Faces> forms;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(gone, forms);
  for (const Faces& form : forms) {
    Faces around;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(form), &_Before, around);
    around.Remove(form);
    const bool areBevels = std::all_of(around.begin(), around.end(), [&](const ZavFace* face) {
      ZavDeclarativeManifold* feature = _Live->GetDeclarativeManifold(face);
      return feature && feature->GetAsBoneChamfer() && !_Change.ImagesOf({const_cast<ZavFace*>(face)}).IsEmpty();
    });
    if (areBevels && !around.Intersection(beside).IsEmpty()) usedUp.AppendIfAbsent(form);
  }
  return usedUp;
}

// Whether a face that goes along with one which has left the solid would come to lie beyond the other side of the wall
// that this one has passed. Before that, some of it may have been left within the wall.
bool EditJudge::IsBeyondPassedWall(const ZavFace* along, const EditFaults& faults) const {
  return std::any_of(faults.vanished.begin(), faults.vanished.end(), [&](const ZavFace* moved) {
    const std::optional<FlatMove> move = FlatMoveOf(moved);
    return move && std::any_of(faults.swept.begin(), faults.swept.end(), [&](const ZavFace* other) {
             constexpr double Opposite = -0.999;
             const std::optional<ZavMathVector> back = DirectionOf(other, _Before);
             return back && move->normal.Dot(*back) < Opposite &&
                    ExtentAlong(move->normal, along, other->GetSurface()->EvalPoint({0, 0}) - move->shift).to < 0;
           });
  });
}

// Rounds and bevels that went with one of their two sides, as those around a web that is no longer there.
void EditJudge::AppendRibbonsWithoutSide(EditFaults& faults) const {
  Faces left = faults.swept;
  left.AppendIfAbsent(faults.vanished);
  for (ZavFace* face : faults.gone.Difference(faults.swept)) {
    ZavDeclarativeManifold* ribbon = _Live->GetDeclarativeManifold(face);
    if (!ZavRiloBoneUtilities::IsRibbon(ribbon) || !IsBeyondPassedWall(face, faults)) continue;
    for (const Faces& side : RibbonChange(*ribbon, _Change).sides)
      if (!side.IsEmpty() && side.Difference(left).IsEmpty()) faults.swept.AppendIfAbsent(face);
  }
}

// What a moved flat side ran smoothly into, at least for a part of their border, and what could not follow it: a step
// is left between them.
EditJudge::Faces EditJudge::GetLeftBehind() const {
  constexpr double Smooth = 0.996;  // the cosine of five degrees
  const auto hasStayed = [&](ZavFace* face) {
    const Faces& now = _Change.ImagesOf(face);
    return !now.IsEmpty() && std::all_of(now.begin(), now.end(), [&](const ZavFace* image) {
      return image->GetSurface()->IsSameAs(face->GetSurface());
    });
  };
  Faces left;
  for (ZavFace* moved : _Meant) {
    const std::optional<FlatMove> move = FlatMoveOf(moved);
    const Faces now = _Change.ImagesOf(moved);
    if (!move || std::abs(move->way) < ZavResolution || now.IsEmpty()) continue;
    const auto runsInto = [&](const ZavFace* beside, const ZavEdge* edge) {
      const ZavCrvLimits limits = edge->GetLimits();
      for (const double place : {limits.GetLow(), limits.GetMiddle(), limits.GetHigh()}) {
        ZavSurParam at;
        ZavMathVector normal;
        if (edge->GetParamOnFace(beside, place, at) && _Before.GetOutwardNormal(beside, at, normal) &&
            normal.Dot(move->normal) > Smooth)
          return true;
      }
      return false;
    };
    ZavListPtrZavEdge borders;
    ZavRiloShapeUtilities::GetEdgesFromFaces({moved}, borders);
    for (const ZavEdge* edge : borders) {
      Faces sides;
      _Before.GetBnddFaces(edge, sides);
      for (ZavFace* beside : sides.Difference(_Meant))
        if (!beside->GetSurface()->IsPlane() && runsInto(beside, edge) && hasStayed(beside) &&
            !ZavJexTopoUtilities::AreConnected(_Change.ImagesOf(beside), now))
          left.AppendIfAbsent(Faces{beside});
    }
  }
  return left;
}

bool EditJudge::HasTurned(const ZavFace* face) const {
  constexpr double Same = 1 - 1e-9;
  const std::optional<ZavMathVector> before = DirectionOf(face, _Before);
  const Faces now = _Change.ImagesOf(Faces{const_cast<ZavFace*>(face)});
  const std::optional<ZavMathVector> after = before && !now.IsEmpty() ? DirectionOf(now[1], _After) : std::nullopt;
  return after && before->Dot(*after) < Same;
}

// A hole, a pocket, a boss, or the top of one: it only sinks into what lies around it, or only stands out and has a
// top.
bool EditJudge::IsWholeFeature(const Faces& form) const {
  bool sinks = false, stands = false, hasTop = false;
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetEdgesFromFaces(form, edges);
  for (const ZavEdge* edge : edges) {
    Faces sides;
    _Before.GetBnddFaces(edge, sides);
    const short convexity = TopologicalBasic::GetGlobalSharpness(edge, &_Before).GetConvexity();
    if (sides.Difference(form).IsEmpty())
      hasTop |= convexity > 0;
    else
      sinks |= convexity > 0, stands |= convexity < 0;
  }
  return stands ? hasTop && !sinks : sinks;
}

// Features that went because the edit leaves them no room, such as a hole that a side has passed. The sides of a boss
// whose top gets flush are meant to go, but not the top of one whose sides lean until they meet.
EditJudge::Faces EditJudge::GetFeaturesWithoutRoom(const Faces& gone) const {
  Faces lost;
  if (_Expected.removes || _Meant.IsEmpty() || gone.IsEmpty()) return lost;
  Faces left = gone;
  for (const ZavFace* face : _Meant)
    if (!HasTurned(face)) left.Remove(GetSidesAround(face, _Before));
  std::vector<Faces> forms;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(left, forms);
  for (const Faces& form : forms)
    if (IsWholeFeature(form)) lost.Append(form);
  return lost;
}

// --- What was not there before ----------------------------------------------------------------------------------

// Edges that were sharp between plain faces, and have a ribbon now that did not lie between these before.
void EditJudge::FindRoundedEdges(EditFaults& faults) const {
  const ZavLiveBody* live = _After.GetLiveBody();
  ZavListPtrZavDeclarativeManifold features;
  if (live) live->GetDeclarativeManifolds(features);
  if (std::none_of(features.begin(), features.end(), ZavRiloBoneUtilities::IsRibbon)) return;
  // A bevel that lies between its own sides as before has only run into faces that stay, as into a slot.
  const auto isOnlyCut = [&](ZavFace* bevel) {
    const ZavListPtrZavFace origins = ZavRiloBoneUtilities::GetRibbons(_Live, _Change.OriginsOf({bevel}));
    return std::any_of(origins.begin(), origins.end(), [&](ZavFace* origin) {
      const RibbonChange was(*_Live->GetDeclarativeManifold(origin), _Change);
      return RibbonJudge::IsEdgeThere(was.sidesNow[0], {bevel}, &_After) &&
             RibbonJudge::IsEdgeThere(was.sidesNow[1], {bevel}, &_After);
    });
  };
  // What moves may run into a bevel that stays where it is and loses a part, as the side of a socket does at the end of
  // a screw. One that gets longer would bevel more than before.
  const auto isRunInto = [&](ZavFace* bevel) {
    const Faces origins = _Change.OriginsOf({bevel});
    double area = 0;
    for (const ZavFace* origin : origins) {
      if (!origin->GetSurface()->IsSameAs(bevel->GetSurface())) return false;
      area += origin->GetArea();
    }
    return bevel->GetArea() < area;
  };
  ZavListPtrZavEdge before, after;
  _Before.GetAllEdges(before);
  _After.GetAllEdges(after);
  const ZavHashTable<ZavEdge> here(after);
  for (ZavEdge* edge : before) {
    Faces sides, around[2], both;
    if (here.Contains(edge)) continue;
    _Before.GetBnddFaces(edge, sides);
    if (sides.Size() != 2 || !ZavRiloBoneUtilities::GetRibbons(_Live, sides).IsEmpty()) continue;
    const Faces now[2] = {_Change.ImagesOf(sides[1]), _Change.ImagesOf(sides[2])};
    if (now[0].IsEmpty() || now[1].IsEmpty() || RibbonJudge::IsEdgeThere(now[0], now[1], &_After) ||
        !RibbonJudge::IsSharp(edge, &_Before))
      continue;
    for (int side : {0, 1})
      ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(now[side]), &_After, around[side]);
    for (ZavFace* ribbon : ZavRiloBoneUtilities::GetRibbons(live, around[0].Intersection(around[1]))) {
      // A round that is sharp beside one of them leaves the edge sharp: it runs on along it from somewhere else.
      const bool isRound = live->GetDeclarativeManifold(ribbon)->GetAsBoneFillet();
      if (isRound &&
          (RibbonJudge::IsEdgeThere(now[0], {ribbon}, &_After) || RibbonJudge::IsEdgeThere(now[1], {ribbon}, &_After)))
        continue;
      const bool mayBeCut = sides.Intersection(_Meant).IsEmpty() || isRunInto(ribbon);
      if (!isRound && mayBeCut && isOnlyCut(ribbon)) continue;
      Faces beside;
      ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(_Change.OriginsOf({ribbon})), &_Before, beside);
      if (!beside.Contains(sides[1]) || !beside.Contains(sides[2])) faults.roundedEdges.AppendIfAbsent(ribbon);
    }
  }
}

// --- Which result is better -------------------------------------------------------------------------------------

bool EditFaults::AreLessThan(const EditFaults& other) const {
  if (IsWrong() != other.IsWrong()) return !IsWrong();
  const auto changed = [](const EditFaults& faults) { return faults.roundedEdges.Size() + faults.resized.Size(); };
  if (changed(*this) != changed(other)) return changed(*this) < changed(other);
  const auto lacksSome = [](const EditFaults& faults) { return faults.isIncomplete || !faults.lost.IsEmpty(); };
  if (lacksSome(*this) != lacksSome(other)) return !lacksSome(*this);
  if (lost.Size() != other.lost.Size()) return lost.Size() < other.lost.Size();
  if (isIncomplete != other.isIncomplete) return !isIncomplete;
  const auto missing = [](const EditFaults& faults) {
    return faults.lost.Size() + faults.gone.Size() + faults.displaced.Size() + faults.altered.Size();
  };
  if (missing(*this) != missing(other)) return missing(*this) < missing(other);
  return reshaped.Size() < other.reshaped.Size();
}
