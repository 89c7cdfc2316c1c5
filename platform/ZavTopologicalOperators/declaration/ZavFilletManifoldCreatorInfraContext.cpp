/*
 * Gives the ribbons of the output body their meaning, first by measuring and then by memory. The
 * base classes recognise fillets and chamfers from the shape; followers, which know how features
 * built them, then refine the result. Find ties the two together: asked for declared ribbons it
 * yields those whose measured values may be corrected, asked for the others it yields those to be
 * declared from the feature's own definition. Both CreateImageManifolds methods ask in this order,
 * and the second question has to wait until the corrections are done, because these may take a
 * meaning away.
 */
#include "ZavFilletManifoldCreatorInfraContext.h"

#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "FeaturesKernel.h"
#include "Same.h"
#include "TolerancesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldsManager.h"
#include "ZavChamferManifoldCreatorInfraContext.h"
#include "ZavMathConstants.h"
#include "ZavMathKernel.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"

// An id of 0 takes the followers of every operator, while 7 would take only those whose id is 7.
// Null entries stop here, so Find can use each follower without asking.
void ZavRibbonFollowers::Append(const ZavListPtr<ZavRiloContextualFeatureFollower>& followers, int numOperatorId) {
  for (ZavRiloContextualFeatureFollower* follower : followers)
    if (follower && (numOperatorId == 0 || follower->GetNumOperatorIdForFollowers() == numOperatorId))
      _Followers.AppendIfAbsent(follower);
}

// Manifolds of the earlier body are traced by their cells. A support that was split comes back as
// several manifolds, and one that vanished adds nothing.
static ZavListPtrZavCellManifold ImagesOf(const ZavListPtrZavCellManifold& manifolds, ZavPersistentBody* from,
                                          ZavPersistentBody* to, const ZavPersistentCellInfra& infra,
                                          const ZavLiveBody& live) {
  ZavListPtrZavCell images;
  for (const ZavCellManifold* manifold : manifolds)
    if (manifold)  // records may have lost it
      for (ZavCell* cell : manifold->GetCells()) infra.GetCellImages(cell, from, to, images);
  ZavListPtrZavCellManifold found;
  live.GetCellManifolds(images, found);
  return found;
}

std::vector<ZavRibbonFollowers::Followed> ZavRibbonFollowers::Find(ZavCellManifoldsManager& manager,
                                                                   bool declared) const {
  std::vector<Followed> found;
  ZavPersistentBody* output = manager.GetOutputPersistentBody();
  const ZavLiveBody& live = *manager.GetOutputLiveBody();
  for (ZavRiloContextualFeatureFollower* each : _Followers) {
    ZavRiloBoneFollower* follower = each->GetAsBoneFollower();
    if (!follower || !output || follower->GetFilletedPFaces().IsEmpty()) continue;
    ZavListPtrZavFace faces;
    follower->GetPersistentInfra()->GetListOfPersistentFacesRepresentation(follower->GetFilletedPFaces(), output,
                                                                           faces);
    Followed followed{follower, {}, {}, {}};
    // Splits a ribbon by whether its faces have a meaning yet. If two of its three faces were
    // recognised, Find yields those two when asked for declared ones and the third when asked for
    // the rest.
    for (const ZavFace* face : faces)
      if (ZavCellManifold* manifold = live.GetCellManifold(face);
          manifold && (manifold->GetDeclarativeManifold() != nullptr) == declared)
        followed.own.AppendIfAbsent(manifold);
    // Hence own is never empty for the callers, who take own[1] without asking.
    if (followed.own.IsEmpty()) continue;
    ZavListPtrZavCellManifold first, second;
    // A bone that is neither fillet nor chamfer leaves both sides empty.
    if (const ZavBoneFillet* fillet = follower->GetBoneManifold()->GetAsBoneFillet())
      fillet->GetSupports(first, second);
    if (const ZavBoneChamfer* chamfer = follower->GetBoneManifold()->GetAsBoneChamfer())
      chamfer->GetSupports(first, second);
    // The supports belong to the body that still had the feature, so their images are sought from
    // there.
    ZavPersistentBody* before = follower->GetInitialPersistentBodyWithContextualFeature();
    followed.firstSupports = ImagesOf(first, before, output, *follower->GetPersistentInfra(), live);
    followed.secondSupports = ImagesOf(second, before, output, *follower->GetPersistentInfra(), live);
    found.push_back(std::move(followed));
  }
  return found;
}

using LocalRadii = std::vector<ZavBoneFillet::LocalRadius>;

// The radii that a fillet was built with, at their places on what was measured along it, so that the others follow when
// one of these changes. Empty when it was built with others.
static LocalRadii RadiiAsAsked(const LocalRadii& measured, LocalRadii asked) {
  // The measurement may have begun at the other end. Asked radii 2, 3 and 5 at 0, 0.3 and 1 are
  // then tried as 5, 3 and 2 at 0, 0.7 and 1.
  for (const bool backwards : {false, true}) {
    if (backwards) {
      std::ranges::reverse(asked);
      for (auto& each : asked) each.position = 1 - each.position;
    }
    LocalRadii found;
    for (const auto& radius : measured)
      if (std::ranges::any_of(asked, [&](const auto& each) {
            return std::abs(each.position - radius.position) < 1e-6 && IsSameSize(radius.radius, each.radius);
          }))
        found.push_back(radius);
    // Every asked radius was met. The measured entries are returned, as their points lie on the
    // present body: of five measured from 2 to 4, those at 0 and 1 remain if only these were
    // asked.
    if (found.size() == asked.size()) return found;
    std::vector<std::pair<double, double>> law;
    for (const auto& each : asked) law.emplace_back(each.position, each.radius);
    // The asked places need not be among the measured ones. It is enough that the asked radii,
    // interpolated, give every measured radius. This takes at least two of them. The entries
    // returned still have their former points, which UpdatePlaces corrects later.
    if (law.size() > 1 && std::ranges::all_of(measured, [&](const auto& radius) {
          return IsSameSize(RadiusBetween(law, radius.position), radius.radius);
        }))
      return asked;
  }
  return {};
}

// A fillet that was taken along by a move has its radii at other places now.
static void UpdatePlaces(ZavBoneFillet& fillet) {
  LocalRadii radii = fillet.GetDefinition().localRadii;
  ZavListPtrZavEdge tracks[2];
  ZavListPtrZavVertex ends;
  ZavRiloBoneUtilities::GetBoneTracks(&fillet, tracks[0], tracks[1]);
  ZavRiloShapeUtilities::GetExtremities(tracks[0], ends);
  // Places are counted from the first radius, so it must sit at 0, and the track must be open with
  // two ends.
  if (ends.Size() != 2 || radii.front().position != 0) return;
  const ZavMathPoint start = radii.front().at;
  const auto wayTo = [&](const ZavListPtrZavEdge& track) {
    return ZavRiloFilletUtilities::GetPointAlong(track, start, 0).DistanceTo(start);
  };
  // The radii lie on one of the two tracks, and the one whose end is nearer to the first radius is
  // taken. The first track wins a tie.
  const ZavListPtrZavEdge& track = !tracks[1].IsEmpty() && wayTo(tracks[1]) < wayTo(tracks[0]) ? tracks[1] : tracks[0];
  bool moved = false;
  for (auto& radius : radii) {
    const ZavMathPoint at = ZavRiloFilletUtilities::GetPointAlong(track, start, radius.position);
    // The positions stay and only the points are renewed. If none moved by more than the
    // tolerance, the fillet is left untouched.
    moved |= at.DistanceTo(radius.at) > LengthTolerance;
    radius.at = at;
  }
  if (moved) fillet.SetLocalRadii(std::move(radii));
}

// Measured, a fillet has a radius. One that was built with a chord keeps that, also when its sides turn later.
static bool TakeOverChord(ZavLiveBody& live, ZavBoneFillet& now, ZavRiloContextualFeatureFollower& follower) {
  const ZavBoneFillet& bone = *follower.GetAsBoneFollower()->GetBoneManifold()->GetAsBoneFillet();
  // Only a constant fillet that was measured with type 0 is changed, and only if the feature used
  // another type.
  if (bone.GetDefinition().radiusType == 0 || now.GetDefinition().radiusType != 0 || !now.IsConstant()) return false;
  const double chord = ZavRiloFilletUtilities::GetTargetRadius(&bone, follower.GetNumOperatorIdForFollowers(),
                                                               follower.GetPersistentInfra()->GetSpecInfra());
  ZavListPtrZavEdge tracks[2];
  ZavRiloBoneUtilities::GetBoneTracks(&now, tracks[0], tracks[1]);
  if (tracks[0].IsEmpty()) return false;
  // The chord is the distance across the ribbon, taken from the middle of one track's first edge
  // to the other track. Between two faces at a right angle, a radius of 2 gives about 2.83. One
  // edge at that distance is enough.
  const TopoDS_Vertex from = BRepBuilderAPI_MakeVertex(KernelPoint(tracks[0][1]->GetMiddlePoint()));
  if (std::none_of(tracks[1].begin(), tracks[1].end(), [&](const ZavEdge* edge) {
        const BRepExtrema_DistShapeShape across(from, ZavEdgeOf(*edge));
        return across.IsDone() && std::abs(across.Value() - chord) < LengthTolerance;
      }))
    return false;  // it was built with another one
  // The definition and the cell manifolds are copied before the removal, since the old fillet may
  // be gone after it. For the same reason the caller must not use it once this returns true.
  ZavBoneFillet::Definition definition = now.GetDefinition();
  definition.radiusType = bone.GetDefinition().radiusType, definition.radius = chord;
  const ZavListPtrZavCellManifold own = now.GetCellManifolds();
  live.RemoveDeclarativeManifold(&now);
  live.AddDeclarativeManifold(
      std::make_shared<ZavBoneFillet>(live.GetBody()->GetFactory(), 0, own, std::move(definition)));
  return true;
}

// A ribbon that only its builder knows: whether it breaks an outer edge shows on the body.
template <class Bone>
static void Declare(ZavLiveBody& live, const ZavListPtrZavCellManifold& own, typename Bone::Definition definition,
                    short (*convexityOf)(const Bone*, const ZavBody*)) {
  ZavGeoFactory* factory = live.GetBody()->GetFactory();
  // This one is never added to the live body. It only serves to ask for the convexity, which the
  // definition needs before the lasting one is made.
  const Bone built(factory, 0, own, definition);
  definition.convexity = convexityOf(&built, live.GetBody());
  live.AddDeclarativeManifold(std::make_shared<Bone>(factory, 0, own, std::move(definition)));
}

HRESULT ZavFilletManifoldCreatorInfraContext::CreateImageManifolds() {
  if (ZavFilletRecognizer::CreateImageManifolds() == E_FAIL) return E_FAIL;
  for (const auto& [follower, own, first, second] : _Followers.Find(*GetManager(), true)) {
    // Find made its list before this loop began, so an earlier round may have removed the meaning
    // of a shared face. That is why it can be null here.
    ZavDeclarativeManifold* const feature = own[1]->GetDeclarativeManifold();  // two that meet may be one face
    ZavBoneFillet* now = feature ? feature->GetAsBoneFillet() : nullptr;
    const ZavBoneFillet* bone = follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneFillet();
    if (now && bone && ZavRiloFilletUtilities::IsBackOfWall(now) && !ZavRiloFilletUtilities::IsBackOfWall(bone)) {
      // Its faces are now without a meaning, so the second Find below yields them and they are
      // declared as the feature built them.
      GetManager()->GetOutputLiveBody()->RemoveDeclarativeManifold(now);  // it only has used up the side beside it
      continue;
    }
    if (!now || !bone || TakeOverChord(*GetManager()->GetOutputLiveBody(), *now, *follower)) continue;
    if (now->IsConstant() || bone->IsConstant()) continue;
    // Measured radii stay as they are when the feature's radii do not match them.
    LocalRadii asked = RadiiAsAsked(now->GetDefinition().localRadii, bone->GetDefinition().localRadii);
    if (!asked.empty()) now->SetLocalRadii(std::move(asked));
  }
  // Covers every variable fillet, with or without a follower, and comes after the loop because
  // radii taken over there may still have their former points.
  ZavListPtrZavDeclarativeManifold features;
  GetManager()->GetOutputLiveBody()->GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* feature : features)
    if (ZavBoneFillet* fillet = feature->GetAsBoneFillet(); fillet && !fillet->IsConstant()) UpdatePlaces(*fillet);
  for (const auto& [follower, own, first, second] : _Followers.Find(*GetManager(), false)) {
    const ZavBoneFillet* bone = follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneFillet();
    // An earlier round may have declared a face that two ribbons share.
    if (!bone || own[1]->GetDeclarativeManifold()) continue;
    ZavBoneFillet::Definition definition = bone->GetDefinition();
    // The definition comes from the earlier body, so its supports are exchanged for their images
    // on this one.
    definition.firstSupports = first, definition.secondSupports = second;
    definition.over.RemoveAll();
    // The radius is what the specification asks for now, which may differ from the one in the old
    // definition.
    definition.radius = ZavRiloFilletUtilities::GetTargetRadius(bone, follower->GetNumOperatorIdForFollowers(),
                                                                follower->GetPersistentInfra()->GetSpecInfra());
    Declare<ZavBoneFillet>(*GetManager()->GetOutputLiveBody(), own, std::move(definition),
                           ZavRiloFilletUtilities::GetFilletBoneConvexity);
  }
  return S_OK;
}

// Measuring yields two lengths where the feature had a length and an angle. The angle is restored
// only if the length is found again on one of the sides.
static void TakeOverAngle(ZavLiveBody& live, ZavBoneChamfer& now, ZavRiloContextualFeatureFollower& follower) {
  constexpr int LengthAndAngle = 2;
  const ZavBoneChamfer* bone = follower.GetAsBoneFollower()->GetBoneManifold()->GetAsBoneChamfer();
  if (bone->GetDefinition().type != LengthAndAngle || now.GetDefinition().type == LengthAndAngle) return;
  double length = 0, angle = 0;
  int type = 0;
  bool swapped = false;
  ZavRiloChamferUtilities::GetTargetChamferValues(bone, length, angle, type, swapped,
                                                  follower.GetNumOperatorIdForFollowers(),
                                                  follower.GetPersistentInfra()->GetSpecInfra());
  const auto isLength = [&](double measured) { return std::abs(measured - length) < ZavResolution; };
  // With a length of 2 and 30 degrees between perpendicular faces, the sides measure 2 and about
  // 1.15. If they were measured as 1.15 and 2, they are swapped, and the angle then takes the
  // place of 1.15.
  if (!isLength(now.GetDefinition().firstValue) && isLength(now.GetDefinition().secondValue)) now.SwapSides();
  if (!isLength(now.GetDefinition().firstValue)) return;  // it was built with other values
  ZavBoneChamfer::Definition definition = now.GetDefinition();
  definition.type = LengthAndAngle, definition.firstValue = length, definition.secondValue = angle;
  // Taken before the removal, after which the old chamfer may no longer exist.
  const ZavListPtrZavCellManifold own = now.GetCellManifolds();
  live.RemoveDeclarativeManifold(&now);
  live.AddDeclarativeManifold(
      std::make_shared<ZavBoneChamfer>(live.GetBody()->GetFactory(), 0, own, std::move(definition)));
}

HRESULT ZavChamferManifoldCreatorInfraContext::CreateImageManifolds() {
  if (ZavChamferRecognizer::CreateImageManifolds() == E_FAIL) return E_FAIL;
  // Whoever edits a chamfer twice finds its first length on the same side again, and the angle that it was built with.
  for (const auto& [follower, own, first, second] : _Followers.Find(*GetManager(), true)) {
    if (!follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneChamfer()) continue;
    // Gathered anew for each follower, because TakeOverAngle exchanges manifolds and a list from
    // an earlier round could name one that is gone.
    ZavListPtrZavDeclarativeManifold strips;  // one along each edge
    for (const ZavCellManifold* manifold : own) strips.AppendIfAbsent(manifold->GetDeclarativeManifold());
    for (ZavDeclarativeManifold* strip : strips) {
      ZavBoneChamfer* now = strip->GetAsBoneChamfer();
      if (!now) continue;
      const ZavListPtrZavCellManifold& begins = now->GetDefinition().firstSupports;
      // Swaps only if the first side matches nothing but the former second supports. If both sides
      // match or neither does, the measured order stands.
      if (begins.Intersection(first).IsEmpty() && !begins.Intersection(second).IsEmpty()) now->SwapSides();
      // Has to be the last step for this strip, since now may have been replaced afterwards.
      TakeOverAngle(*GetManager()->GetOutputLiveBody(), *now, *follower);
    }
  }
  for (const auto& [follower, own, first, second] : _Followers.Find(*GetManager(), false)) {
    const ZavBoneChamfer* bone = follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneChamfer();
    if (!bone) continue;
    ZavBoneChamfer::Definition definition = bone->GetDefinition();
    definition.firstSupports = first, definition.secondSupports = second;
    bool swapped = false;
    // Length, angle and type are overwritten with what the specification asks for, so that an
    // edited chamfer is not declared with its old values.
    ZavRiloChamferUtilities::GetTargetChamferValues(bone, definition.firstValue, definition.secondValue,
                                                    definition.type, swapped, follower->GetNumOperatorIdForFollowers(),
                                                    follower->GetPersistentInfra()->GetSpecInfra());
    Declare<ZavBoneChamfer>(*GetManager()->GetOutputLiveBody(), own, std::move(definition),
                            ZavRiloChamferUtilities::GetChamferBoneConvexity);
  }
  return S_OK;
}
