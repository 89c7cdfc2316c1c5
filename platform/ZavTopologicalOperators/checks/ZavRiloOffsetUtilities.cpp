/*
 * Finds out how the skins of a wall correspond and carries feature values from one skin to
 * another. The common path leads from a manifold to its reference manifolds and from there to
 * their images on the wanted skin. Where that relation is not recorded yet, geometry decides: a
 * point is moved through the wall and has to meet a surface that looks the other way. Rounds and
 * chamfers change size across the wall according to convexity and distance, and vanish when the
 * result is no larger than the resolution. Skins are numbered from 0, while the pointer lists are
 * indexed from 1.
 */
#include "ZavRiloOffsetUtilities.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>

#include "TopologicalBasic.h"
#include "ZavDRepNavigator.h"
#include "ZavDynChamferRibbon.h"
#include "ZavGeoFactory.h"
#include "ZavManifoldParameter.h"
#include "ZavMathConstants.h"
#include "ZavOffsetManifoldAttribute.h"
#include "ZavPersistentCellInfra.h"
#include "ZavProjectionPtSur.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavRiloShapeUtilities.h"

// Appends one follower for each pair of offset and skin that the given faces touch. A body without
// a live body has no offsets to follow, so that is a success without followers, whereas a missing
// body is a failure.
HRESULT ZavRiloOffsetUtilities::ComputeOffsetFollowersForRemoveFeature(
    ZavPersistentBody* body, const ZavListPtrZavPersistentFace& faces,
    std::vector<std::unique_ptr<ZavRiloOffsetFollower>>& followers) {
  if (!body || !body->GetBody()) return E_FAIL;
  ZavLiveBody* live = body->GetBody()->GetLiveBody();
  if (!live) return S_OK;
  ZavListPtrZavFace touched;
  body->GetInfra()->GetListOfPersistentFacesRepresentation(faces, body, touched);
  for (auto& each : ZavDRepNavigator(live).GetCellManifoldOffsetNavigators()) {
    // Shared, because all followers of this offset keep the same navigator.
    const std::shared_ptr<ZavCellManifoldOffsetNavigator> offset = std::move(each);
    // A set, so that several faces on one skin lead to a single follower. Faces of the group that
    // lie on no skin keep -1 and are left out.
    std::set<short> skins;
    for (const ZavFace* face : touched)
      if (short skin = -1; offset->BelongsToOffsetGroup(face, &skin) && skin >= 0) skins.insert(skin);
    for (const short skin : skins) {
      followers.push_back(std::make_unique<ZavRiloOffsetFollower>(offset->GetNetworkGroup(), offset->GetSkin(skin),
                                                                  skin, body, body->GetInfra()));
      followers.back()->SetOffsetNavigator(offset);
    }
  }
  return S_OK;
}

// Recovers which of the given values produced a group, by measuring how far its faces lie from the
// input faces they came from. The first match decides, and 0 means that none was found.
double ZavRiloOffsetUtilities::GetOffsetValueForShellOperator(const ZavCellManifoldGroup* group,
                                                              const std::vector<double>& values,
                                                              ZavPersistentBody* input, ZavPersistentBody* output,
                                                              const ZavPersistentCellInfra& infra) {
  ZavListPtrZavFace faces;
  if (group) group->GetFaces(faces);
  constexpr double Close = 0.01;
  for (ZavFace* face : faces) {
    ZavListPtrZavCell origins;
    infra.GetCellImages(face, output, input, origins);
    const ZavFace* origin = origins.IsEmpty() ? nullptr : origins[1]->GetAsFace();
    ZavSurParam at;
    const ZavMathPoint point = face->GetInnerPoint();
    if (!origin || !origin->GetSurface()->GetParamOfPoint(point, at)) continue;
    const double distance = origin->GetSurface()->EvalPoint(at).DistanceTo(point);
    // Signs are ignored for the comparison but kept in the result: with the values 2 and -3, a
    // distance of 2.996 returns -3.
    for (const double value : values)
      if (std::abs(std::abs(value) - distance) < Close) return value;
  }
  return 0;
}

// Measures along the outward normal at an inner point of the face, against the whole surface of
// the opposite face and not just the part within its borders. Returns -1 when there is no normal
// or no intersection to measure.
double ZavRiloOffsetUtilities::GetThickness(const ZavBody& body, const ZavFace& face, const ZavFace& opposite,
                                            double expected) {
  const ZavMathPoint point = face.GetInnerPoint();
  ZavSurParam at;
  ZavMathVector outwards;
  if (!face.GetSurface()->GetParamOfPoint(point, at) || !body.GetOutwardNormal(&face, at, outwards)) return -1;
  ZavProjectionPtSur across(point, *opposite.GetSurface(), outwards);
  if (across.Run() != S_OK) return -1;
  // The line can meet a curved surface more than once. From a cylinder of radius 10 to a coaxial
  // one of radius 8 it finds 2 and 18, and an expected 2 picks the near one. Distances are signed,
  // hence the inner absolute value.
  const auto misfit = [&](const auto& place) { return std::abs(std::abs(place.distance) - expected); };
  const auto& places = across.GetSolutions();
  return std::abs(std::ranges::min_element(places, {}, misfit)->distance);
}

// Such a corner between rounds need not keep the exact distance: the checker accepts it
// unmeasured, and IsOpposite grants it a tenth of the distance as play.
bool ZavRiloOffsetUtilities::IsFittedIn(const ZavCellManifold& side) {
  ZavListPtrZavFace faces;
  side.GetFaces(faces);
  ZavDeclarativeManifold* feature = side.GetDeclarativeManifold();
  return feature && feature->GetAsJointFillet() && faces[1]->GetSurface()->GetCanonicalType() == 0;
}

double ZavRiloOffsetUtilities::GetPlay(double thickness) {
  // Five percent within limits: a thickness of 0.1 gives 0.005, anything from 0.2 upwards gives
  // 0.01, and anything up to 0.02 gives 0.001.
  return std::clamp(0.05 * thickness, 0.001, 0.01);
}

// The first child that carries the mark decides. A result of 0 can mean a null offset, a skin
// without a mark or no skin at all, so callers cannot tell these apart.
double ZavRiloOffsetUtilities::GetSkinOffsetValue(const ZavCellManifoldGroup* skin) {
  if (skin)
    for (const ZavCellManifoldGroup* part : skin->GetChildren())
      if (const auto* mark = part->GetManifoldAttribute<ZavOffsetReferenceManifoldAttribute>())
        return mark->IsNullOffset() ? 0 : mark->GetOffsetValue();
  return 0;
}

static void GetImages(const ZavCellManifoldOffsetNavigator& offset, const ZavCellManifold* manifold, short skin,
                      ZavListPtrZavCellManifold& images) {
  ZavListPtrZavCellManifold references;
  // Goes by way of the reference because skins are not linked to each other directly. Asked for
  // the manifold's own skin, this can therefore return the manifold itself. Images are appended to
  // what the list already holds.
  offset.GetReferenceCellManifold(manifold, references);
  for (const ZavCellManifold* reference : references) offset.GetReferenceCellManifoldImages(reference, skin, images);
}

ZavListPtrZavFace ZavRiloOffsetUtilities::GetOppositeFaces(ZavLiveBody& live, const ZavListPtrZavFace& faces) {
  ZavListPtrZavFace opposite;
  for (const auto& offset : ZavDRepNavigator(&live).GetCellManifoldOffsetNavigators())
    for (const ZavFace* face : faces) {
      ZavCellManifold* own = live.GetCellManifold(face);
      ZavListPtrZavCellManifold images;
      for (short skin = 0; skin < offset->GetNumberOfSkins(); ++skin) GetImages(*offset, own, skin, images);
      // The loop also visits the skin that the face lies on, where its own manifold comes back as
      // an image.
      images.Remove(ZavListPtrZavCellManifold{own});
      for (const ZavCellManifold* image : images) image->GetFaces(opposite);
    }
  return opposite;
}

ZavListPtrZavFace ZavRiloOffsetUtilities::GetFacesOnSkin(const ZavCellManifoldOffsetNavigator& offset,
                                                         const ZavListPtrZavCellManifold& elements, short skin) {
  ZavListPtrZavCellManifold references, there;
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* element : elements) offset.GetReferenceCellManifold(element, references);
  for (const ZavCellManifold* reference : references) offset.GetReferenceCellManifoldImages(reference, skin, there);
  for (const ZavCellManifold* manifold : there) manifold->GetFaces(faces);
  return faces;
}

ZavListPtrZavFace ZavRiloOffsetUtilities::GetSingleSides(ZavLiveBody& live, const ZavListPtrZavFace& faces) {
  ZavListPtrZavFace single;
  // A face counts as single when at least one of its opposite faces is not in the list. One that
  // has no opposite face at all is not reported.
  for (ZavFace* face : faces)
    if (!GetOppositeFaces(live, {face}).Difference(faces).IsEmpty()) single.Append(face);
  return single;
}

// An edge has no image of its own, so it is found again as the border between the images of its
// two faces. Nothing is appended for a null edge or one that does not have exactly two faces.
void ZavRiloOffsetUtilities::GetImageEdgesFromEdge(const ZavCellManifoldOffsetNavigator& offset, const ZavEdge* edge,
                                                   short skin, ZavListPtrZavEdge& images) {
  const ZavLiveBody& live = *offset.GetLiveBody();
  ZavListPtrZavFace around;
  if (edge) live.GetBody()->GetBnddFaces(edge, around);
  if (around.Size() != 2) return;
  ZavListPtrZavFace sides[2];
  for (int side : {0, 1}) {
    ZavListPtrZavCellManifold manifolds;
    GetImages(offset, live.GetCellManifold(around[side + 1]), skin, manifolds);
    for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(sides[side]);
  }
  ZavRiloShapeUtilities::GetCommonEdges(sides[0], sides[1], images);
}

// Two features correspond when they have the same type and at least one manifold of the second is
// an image of the first on the given skin. UpdateManifoldParameter relies on the equal types when
// it treats both as chamfers.
bool ZavRiloOffsetUtilities::AreSimilar(const ZavCellManifoldOffsetNavigator& offset, short skin,
                                        const ZavDeclarativeManifold* a, const ZavDeclarativeManifold* b) {
  if (!a || !b || a->GetType() != b->GetType()) return false;
  ZavListPtrZavCellManifold images;
  for (const ZavCellManifold* own : a->GetCellManifolds()) GetImages(offset, own, skin, images);
  return !images.Intersection(b->GetCellManifolds()).IsEmpty();
}

// A chamfer cuts a triangle off the corner. The one that it cuts off on the other side of a wall has its sides at the
// same distance from it all around, so that both have the same angles. How much larger that one is; 0 or less when
// nothing is left of it.
static double RatioAcross(double one, double other, double corner, double inwards) {
  // The sides move into the cut-off triangle and the chamfer moves away from it, which scales the
  // triangle about the centre of the circle that touches the chamfer and both prolonged sides.
  // With lengths 10 and 10, a corner of 90 degrees and 2 inwards, across is 14.142 and the ratio 1
  // - 2 * 5.858 / 100 = 0.883. With -2 it is 1.117.
  const double across = std::sqrt(one * one + other * other - 2 * one * other * std::cos(corner));
  return 1 - inwards * (one + other - across) / (one * other * std::sin(corner));
}

static double OtherLength(double length, double angle, double corner) {
  return length * std::sin(angle) / std::sin(corner + angle);
}

// Between the sides that a chamfer stands on, through the material.
static double CornerOf(const ZavBody& body, const ZavBoneChamfer& chamfer) {
  ZavMathVector out[2];
  ZavListPtrZavCellManifold sides[2];
  chamfer.GetSupports(sides[0], sides[1]);
  for (int side : {0, 1}) {
    ZavListPtrZavFace faces;
    for (const ZavCellManifold* manifold : sides[side]) manifold->GetFaces(faces);
    // 0 stands for an unknown corner; callers have to test for it before they divide by its sine.
    if (faces.IsEmpty() || !body.GetOutwardNormal(faces[1], faces[1]->GetInnerParam(), out[side])) return 0;
  }
  // Perpendicular normals give 90 degrees. Rounding can push the product slightly past 1, where
  // acos would return NaN, hence the clamp.
  return std::numbers::pi - std::acos(std::clamp(out[0].Dot(out[1]), -1.0, 1.0));
}

static ZavManifoldValue* FindValue(const ZavListPtrZavManifoldParameter& all, const ZavDeclarativeManifold& feature,
                                   int key) {
  for (ZavManifoldParameter* each : all)
    if (each->GetDeclaration() == &feature && each->GetKey() == key) return each->GetAsValue();
  return nullptr;
}

// Both lengths are read and overwritten. For a chamfer given by length and angle, otherLength
// comes in as an angle in degrees and goes out as a length. The result is false when the corner is
// unknown, with the lengths as they came, or when the shorter length shrinks to the resolution,
// with the lengths already scaled.
bool ZavRiloOffsetUtilities::GetLengthsAcross(const ZavBody& body, const ZavBoneChamfer& chamfer, double distance,
                                              double& length, double& otherLength) {
  constexpr int LengthAndAngle = 2;
  const double corner = CornerOf(body, chamfer);
  if (corner <= 0) return false;
  if (chamfer.GetDefinition().type == LengthAndAngle)
    otherLength = OtherLength(length, otherLength * ZavDegreeToRadian, corner);
  const double ratio = RatioAcross(length, otherLength, corner, chamfer.GetDefinition().convexity * distance);
  length *= ratio, otherLength *= ratio;
  return std::min(length, otherLength) > body.GetFactory()->GetResolution();
}

// Tells whether a round or chamfer has nothing left of it at the given distance across the wall.
// Null and other kinds of features never end.
bool ZavRiloOffsetUtilities::EndsWithin(const ZavBody& body, ZavDeclarativeManifold* ribbon, double distance) {
  if (const ZavBoneFillet* fillet = ribbon ? ribbon->GetAsBoneFillet() : nullptr)
    return fillet->GetRadius() - ZavRiloFilletUtilities::GetFilletBoneConvexity(fillet, &body) * distance <=
           body.GetFactory()->GetResolution();
  if (const ZavJointFillet* corner = ribbon ? ribbon->GetAsJointFillet() : nullptr) {  // as soon as one of its rounds
    ZavListPtrZavCellManifold rounds;
    std::vector<int> types;
    corner->GetAdjacentBones(rounds, types);
    return std::any_of(rounds.begin(), rounds.end(), [&](const ZavCellManifold* round) {
      return EndsWithin(body, round->GetDeclarativeManifold(), distance);
    });
  }
  const ZavBoneChamfer* chamfer = ribbon ? ribbon->GetAsBoneChamfer() : nullptr;
  if (!chamfer) return false;
  double length = chamfer->GetDefinition().firstValue, other = chamfer->GetDefinition().secondValue;
  return !GetLengthsAcross(body, *chamfer, distance, length, other);
}

// Both lengths of the other chamfer follow, whichever has changed here. It gets a length of 0 when nothing is left.
static bool UpdateChamfer(const ZavCellManifoldOffsetNavigator& offset, short skin, const ZavBoneChamfer& source,
                          const ZavBoneChamfer& target, const ZavListPtrZavManifoldParameter& all) {
  using Key = ZavManifoldParameter::Key;
  const ZavManifoldValue *first = FindValue(all, source, Key::ChamferFirst),
                         *second = FindValue(all, source, Key::ChamferSecond);
  ZavManifoldValue *own = FindValue(all, target, Key::ChamferFirst),
                   *ownSecond = FindValue(all, target, Key::ChamferSecond);
  short here = -1;
  // Both the skin and the corner are taken from the source, since the distance to the target's
  // skin starts there.
  offset.BelongsToOffsetGroup(source.GetCellManifolds()[1], &here);
  const ZavBody& body = *offset.GetLiveBody()->GetBody();
  const double corner = CornerOf(body, source);
  const bool hasAngle = source.GetDefinition().type == ZavDynChamfer_LengthAngle;
  if (!first || !second || !own || !ownSecond || here < 0 || corner <= 0 ||
      source.GetDefinition().type != target.GetDefinition().type)
    return false;
  const auto set = [](ZavManifoldValue& value, double to) {
    return value.GetValue() != to && value.SetValue(to, ZavManifoldParameter::ByReplication) == S_OK;
  };
  // The second value is read twice because GetLengthsAcross turns otherLength into a length, while
  // a chamfer with an angle needs the angle itself, which is the same on both skins.
  double length = first->GetValue(), otherLength = second->GetValue(), angle = second->GetValue();
  if (!ZavRiloOffsetUtilities::GetLengthsAcross(body, source, offset.GetDistance(here, skin), length, otherLength))
    return set(*own, 0);
  ZavListPtrZavCellManifold opposite;
  for (const ZavCellManifold* side : source.GetDefinition().firstSupports) GetImages(offset, side, skin, opposite);
  // If no image of the source's first supports is among the target's first supports, the two
  // chamfers count their sides in opposite order.
  if (opposite.Intersection(target.GetDefinition().firstSupports).IsEmpty()) {  // measured from the other side
    std::swap(length, otherLength);
    // The remaining angle of the triangle: 30 degrees at a corner of 90 becomes 60 when seen from
    // the other side.
    angle = 180 - corner / ZavDegreeToRadian - angle;
  }
  // Kept in a variable so that the second value is set even when the first has already changed.
  const bool changed = set(*own, length);
  return set(*ownSecond, hasAngle ? angle : otherLength) || changed;
}

// Sides that stay parallel change alike: a round side by the same radius, a flat one the other way, as it looks there.
bool ZavRiloOffsetUtilities::UpdateManifoldParameter(const ZavCellManifoldOffsetNavigator& offset, short skin,
                                                     const ZavManifoldParameter* source, ZavManifoldParameter* target,
                                                     const ZavListPtrZavManifoldParameter& all) {
  // Only a parameter that has changed is passed on, and only to one with the same key. The result
  // is true when the target really took a new value.
  if (!source || !target || source->GetKey() != target->GetKey() || !source->GetHasChanged()) return false;
  if (!AreSimilar(offset, skin, source->GetDeclaration(), target->GetDeclaration())) return false;
  const auto* value = source->GetAs<ZavManifoldValue>();
  ZavManifoldValue* own = target->GetAsValue();
  // Parameters that are not plain values have nothing to calculate with and are copied as a whole.
  if (!value || !own) return target->ReplicateValue(*source);
  if (const ZavBoneChamfer* chamfer = source->GetDeclaration()->GetAsBoneChamfer())
    return UpdateChamfer(offset, skin, *chamfer, *target->GetDeclaration()->GetAsBoneChamfer(), all);
  const bool isOpposite =
      source->GetKey() == ZavManifoldParameter::PlaneOffset || own->GetInitialValue() * value->GetInitialValue() < 0;
  // Counted from the initial values and not from the current one, so that repeated calls do not
  // add up. If the source radius goes from 5 to 6, an initial 3 becomes 4; if a plane offset goes
  // from 0 to 2, an initial 0 becomes -2.
  const double change = value->GetValue() - value->GetInitialValue();
  double adapted = own->GetInitialValue() + (isOpposite ? -change : change);
  // Only values that started above 0 are sizes that can run out. A source radius going from 5 to 1
  // would take an initial 3 to -1; a fillet then gets 0, while other parameters stay as they are.
  if (own->GetInitialValue() > 0 && adapted <= offset.GetLiveBody()->GetBody()->GetFactory()->GetResolution()) {
    if (source->GetKey() != ZavManifoldParameter::FilletRadius) return false;  // nothing would be left of it
    adapted = 0;                                                               // the edge there gets sharp
  }
  return adapted != own->GetValue() && own->SetValue(adapted, ZavManifoldParameter::ByReplication) == S_OK;
}

// The skin that all neighbours of a manifold lie on, but for those between the skins; -1 when there is none.
static short SkinBeside(const ZavCellManifoldOffsetNavigator& offset, const ZavCellManifold* manifold) {
  ZavListPtrZavFace own, around;
  manifold->GetFaces(own);
  ZavRiloShapeUtilities::GetConnectedFaces(own, offset.GetLiveBody()->GetBody(), around);
  short beside = -1;
  for (const ZavFace* face : around.Difference(own)) {
    short skin = -1;
    if (!offset.BelongsToOffsetGroup(face, &skin) || skin < 0) continue;
    // Neighbours on two different skins mean that the manifold lies between them and belongs to
    // neither.
    if (beside >= 0 && skin != beside) return -1;
    beside = skin;
  }
  return beside;
}

// Whether a side looks away from another one at a distance, with material between them.
static bool IsOpposite(const ZavBody& body, const ZavCellManifold& side, const ZavCellManifold& other,
                       double distance) {
  ZavListPtrZavFace faces, there;
  side.GetFaces(faces), other.GetFaces(there);
  const ZavSurface& surface = *there[1]->GetSurface();
  ZavSurParam at;
  ZavMathVector out, outThere;
  const ZavMathPoint point = faces[1]->GetInnerPoint();
  if (!faces[1]->GetSurface()->GetParamOfPoint(point, at) || !body.GetOutwardNormal(faces[1], at, out)) return false;
  // Steps from the side through the material to where the other skin should be. Only the surface
  // there is tested, not the borders of its face.
  const ZavMathPoint across = point - out * distance;
  const double play =
      ZavRiloOffsetUtilities::IsFittedIn(side) ? distance / 10 : ZavRiloOffsetUtilities::GetPlay(distance);
  return surface.GetParamOfPoint(across, at) && surface.EvalPoint(at).DistanceTo(across) < play &&
         body.GetOutwardNormal(there[1], at, outThere) && out.Dot(outThere) < -0.99;
}

// The skin of a manifold that has no counterpart on some other skin yet; -1 for all others. A corner that an edit built
// between rounds may count as one of them, with its counterpart elsewhere.
static short SkinOfSingle(const ZavCellManifoldOffsetNavigator& offset, const ZavCellManifold* manifold) {
  short own = -1;
  // What the offset does not know yet is judged by its neighbours alone. A known manifold between
  // the skins keeps -1, so the loop does not run for it.
  if (!offset.BelongsToOffsetGroup(manifold, &own)) return SkinBeside(offset, manifold);
  for (short skin = 0; skin < offset.GetNumberOfSkins() && own >= 0; ++skin) {
    ZavListPtrZavCellManifold images;
    if (skin != own) GetImages(offset, manifold, skin, images);
    // A recorded image is not enough; it also has to lie across the wall at the right distance.
    // One skin without such an image makes the manifold single.
    const bool isThere = std::ranges::any_of(images, [&](const ZavCellManifold* image) {
      return IsOpposite(*offset.GetLiveBody()->GetBody(), *manifold, *image, offset.GetDistance(own, skin));
    });
    if (skin != own && !isThere) return own;
  }
  return -1;
}

// Matches manifolds that lack a counterpart by geometry. An entry of the result holds one manifold
// per skin in the order of the skins, so the one on skin 0 comes first.
std::vector<ZavListPtrZavCellManifold> ZavRiloOffsetUtilities::FindNewCounterparts(
    const ZavCellManifoldOffsetNavigator& offset) {
  const ZavLiveBody& live = *offset.GetLiveBody();
  ZavListPtrZavCellManifold all;
  live.GetCellManifolds(2, all);
  std::vector<ZavListPtrZavCellManifold> added(offset.GetNumberOfSkins()), found;
  for (ZavCellManifold* manifold : all)
    if (const short skin = SkinOfSingle(offset, manifold); skin >= 0) added[skin].Append(manifold);
  for (ZavCellManifold* first : added[0]) {
    ZavListPtrZavCellManifold place{first};
    for (short skin = 1; skin < offset.GetNumberOfSkins(); ++skin)
      for (ZavCellManifold* other : added[skin]) {
        if (!IsOpposite(*live.GetBody(), *first, *other, offset.GetDistance(0, skin))) continue;
        place.Append(other);
        // One partner per skin is enough; a second one would spoil the comparison of the size
        // below.
        break;
      }
    // Places that lack a partner on some skin are dropped, not returned in part.
    if (place.Size() == offset.GetNumberOfSkins()) found.push_back(place);
  }
  return found;
}

// Adapts the values of a chamfer still to be made on an edge, so that it fits the one on the given
// skin. Returns false when no edge of it has a skin around it, the angle cannot be measured, or
// the shorter length would not exceed the resolution; in that last case the values have already
// been scaled.
bool ZavRiloOffsetUtilities::ReplicateChamferValues(const ZavCellManifoldOffsetNavigator& offset, short skin,
                                                    const ZavDynChamferRibbon& chamfer, double& left, double& right) {
  const auto found = std::find_if(chamfer.GetEdge().begin(), chamfer.GetEdge().end(),
                                  [&](const ZavEdge* edge) { return offset.GetSkinAround(edge) >= 0; });
  if (found == chamfer.GetEdge().end()) return false;
  const ZavEdge* edge = *found;
  const ZavBody* body = offset.GetLiveBody()->GetBody();
  ZavListPtrZavFace sides;
  body->GetBnddFaces(edge, sides);
  double bend = 0;
  if (!TopologicalBasic::GetAngle(edge, sides[1], sides[2], edge->GetLimits().GetMiddle(), bend,
                                  body->GetShell(sides[1])))
    return false;
  // The bend is how far the sides turn at the edge, so a bend of 90 degrees leaves a corner of 90
  // and one of 60 leaves 120.
  const double corner = std::numbers::pi - bend;
  const bool hasLeft = ZavDynChamferRibbon::IsLeftLength(chamfer.GetTypeChamfer());
  const bool hasRight = ZavDynChamferRibbon::IsRightLength(chamfer.GetTypeChamfer());
  const double one = hasLeft ? left : right, angle = (hasLeft ? right : left) * ZavDegreeToRadian;
  const double other = hasLeft && hasRight ? right : OtherLength(one, angle, corner);
  const double inwards = TopologicalBasic::GetGlobalSharpness(edge, body).GetConvexity() *
                         offset.GetDistance(offset.GetSkinAround(edge), skin);
  const double ratio = RatioAcross(one, other, corner, inwards);
  // Only lengths are scaled, as angles stay equal across the wall. Left 10 with a right angle
  // value of 45 degrees, at a corner of 90 and 2 inwards, becomes 8.83 and 45.
  if (hasLeft) left *= ratio;
  if (hasRight) right *= ratio;
  return ratio * std::min(one, other) > body->GetFactory()->GetResolution();
}

// Needs no recorded relation for the round itself: it goes to the smooth neighbours, crosses the
// wall from them, and takes the smooth neighbours there that turn around the same axis as the
// round.
ZavListPtrZavFace ZavRiloOffsetUtilities::GetRoundsAcross(const ZavDeclarativeManifold& round, const ZavBody& body) {
  ZavListPtrZavFace own, beside, there, across;
  round.GetFaces(own);
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(own, &body, beside);
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(GetOppositeFaces(*body.GetLiveBody(), beside), &body, there);
  for (ZavFace* face : there)
    if (ZavRiloFilletUtilities::TurnAroundOneAxis(*own[1]->GetSurface(), *face->GetSurface())) across.Append(face);
  return across;
}

// Collects the faces that touch both the round and a round across the wall, together with that
// round across. These are the narrow faces where the wall ends along the round.
ZavListPtrZavFace ZavRiloOffsetUtilities::GetRestAtOpening(const ZavDeclarativeManifold& round, const ZavBody& body) {
  constexpr double Across = 0.1;  // the cosine of an angle
  ZavListPtrZavFace own, around, rest;
  round.GetFaces(own);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(own), &body, around);
  const auto runsAlong = [&](const ZavFace* end) {
    // Flat faces that cut across the axis only close off the ends of the round and are left out:
    // their normal runs along the axis, giving a cosine near 1. Below 0.1 the plane is within
    // about 6 degrees of parallel to the axis. Next to a torus, and for end faces that are not
    // flat, this test is skipped.
    ZavMathPlane plane;
    ZavMathAxis axis;
    return own[1]->GetSurface()->GetCanonicalType() == ZavTypeId_Torus || !end->GetSurface()->GetPlane(plane) ||
           (own[1]->GetSurface()->GetAxisSystem(axis) &&
            std::abs(ZavMathVector(plane.GetNormal()).Dot(ZavMathVector(axis.GetThirdDirection()))) < Across);
  };
  for (ZavFace* there : GetRoundsAcross(round, body)) {
    ZavListPtrZavFace beside;
    ZavRiloShapeUtilities::GetAdjacentFaces(there, &body, beside);
    for (ZavFace* end : around.Intersection(beside))
      if (runsAlong(end)) rest.AppendIfAbsent({there, end});
  }
  return rest;
}
