/*
 * Spreads from the given faces over the ribbons of a live body and sorts each one reached into
 * those to remove and those to keep. RunOperator first indexes which ribbons name which cell
 * manifold, reaches those at the faces, then works through toRemove while Propagate lengthens it.
 * Reach is the single gate into both lists. The public operator only passes settings to the
 * extension before a run and reads its lists afterwards.
 */
#include "ZavManifoldRibbonPropagationOpe.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "HRESULT.h"
#include "TopologicalBasic.h"
#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"

class ZavExtManifoldRibbonPropagationOpe : public ZavExtTopOperator {
 public:
  ZavExtManifoldRibbonPropagationOpe(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body,
                                     const ZavListPtrZavFace& faces)
      : ZavExtTopOperator(factory, configuration), _Body(body), _Faces(faces) {}

  // Clears the results and indexes of an earlier run but keeps the settings, so the operator can
  // run again with others. The body must not be null; the creating functions see to that.
  int RunOperator() override {
    _Live = _Body->GetLiveBody();
    if (!_Live) return E_FAIL;
    toRemove.RemoveAll(), notToRemove.RemoveAll();
    stoppedOnJoint = false;
    _Seen.clear(), _Naming.clear();
    ZavListPtrZavDeclarativeManifold features;
    _Live->GetDeclarativeManifolds(features);
    for (ZavDeclarativeManifold* feature : features) {
      if (!IsRibbon(*feature)) continue;
      ZavListPtrZavCellManifold context;
      feature->GetContextCellManifolds(context);
      // Turns the context around: from a cell manifold to the ribbons that name it. ReachAllOn
      // then needs one lookup instead of a pass over all features for each manifold.
      for (const ZavCellManifold* manifold : context) _Naming[manifold].push_back(feature);
    }
    ZavListPtrZavCellManifold touched;
    _Live->GetCellManifolds(_Faces, touched);
    for (const ZavCellManifold* manifold : touched) {
      ZavDeclarativeManifold* own = manifold->GetDeclarativeManifold();
      const bool isRibbon = own && IsRibbon(*own);
      // A selected ribbon is itself reached unless keepSelected is set; even then the ribbons that
      // name its manifolds are, and these may lead back to it. In defeature mode a face that
      // belongs to no ribbon starts nothing.
      if (isRibbon && !keepSelected) Reach(own);
      if (!defeature || isRibbon) ReachAllOn(manifold);
    }
    // Propagate appends to toRemove while this runs, so the size is read anew each time and the
    // place is a number from 1. An iterator or a size stored beforehand could miss what was added
    // or break when the list grows. It ends because Reach takes each feature once.
    for (int i = 1; i <= toRemove.Size(); ++i) Propagate(toRemove[i]);
    return 0;
  }

  // Since limited starts as true, restriction faces hold ribbons back unless
  // SetLimitingsUse(false) is called; with no such faces given, nothing is restricted.
  bool keepSelected = false, defeature = false, limited = true, throughWall = false, stoppedOnJoint = false;
  ZavListPtrZavDeclarativeManifold notMandatory, toRemove, notToRemove;
  ZavListPtrZavFace restrictions;

 private:
  static bool IsRibbon(const ZavDeclarativeManifold& feature) {
    return feature.IsATypeOf(ZavTypeId_BoneFillet) || feature.IsATypeOf(ZavTypeId_JointFillet) ||
           feature.IsATypeOf(ZavTypeId_BoneChamfer);
  }

  void ReachAllOn(const ZavCellManifold* manifold) {
    if (const auto found = _Naming.find(manifold); found != _Naming.end())
      for (ZavDeclarativeManifold* feature : found->second) Reach(feature);
  }

  void Reach(ZavDeclarativeManifold* feature) {
    // The insertion marks a feature as seen whichever list it goes to, so it is never in both and
    // rings of ribbons that reach each other come to an end.
    if (ZavRiloFilletUtilities::IsBackOfWall(feature->GetAsBoneFillet()) || !_Seen.insert(feature).second) return;
    ZavListPtrZavFace faces;
    feature->GetFaces(faces);
    // One shared face is enough to restrict the whole ribbon. What lands in notToRemove is not
    // propagated, so the spread stops there, though other ribbons may still carry it around that
    // place.
    const bool restricted = limited && !faces.Intersection(restrictions).IsEmpty();
    if (restricted && feature->GetAsJointFillet()) stoppedOnJoint = true;
    (restricted || notMandatory.Contains(feature) ? notToRemove : toRemove).Append(feature);
  }

  void Propagate(ZavDeclarativeManifold* feature) {
    for (const ZavCellManifold* own : feature->GetCellManifolds()) ReachAllOn(own);  // runs over it, or is its corner
    ZavListPtrZavBoneFillet bones;
    if (const ZavJointFillet* joint = feature->GetAsJointFillet())
      ZavRiloFilletUtilities::GetBones(joint, _Live, bones);
    // The ribbons found opposite go through Reach like the others, so they can be restricted too,
    // and those taken propagate in their turn.
    if (const ZavBoneFillet* bone = feature->GetAsBoneFillet(); bone && throughWall) GetOppositeOnWall(*bone, bones);
    for (ZavBoneFillet* bone : bones) Reach(bone);
    // A joint has already reached its bones through GetBones; the search at ribbon ends is for
    // fillets and chamfers along an edge.
    if (!feature->GetAsJointFillet()) ReachMitred(*feature);
  }

  // Fillets that end on each other, but might have been built in any order: of an inner corner and an outer edge, or
  // without a side in common, as of a boss and the rim of the wall that it stands at. Each ends anywhere else on the
  // other's sides once that is off.
  static bool AreIndependent(const ZavDeclarativeManifold& bone, const ZavDeclarativeManifold& other) {
    const auto *one = ZavCast<ZavBoneFillet>(&bone), *next = ZavCast<ZavBoneFillet>(&other);
    // A chamfer gives null here and so never counts as independent: one that ends sharply on a
    // fillet is taken along.
    if (!one || !next) return false;
    // Opposite signs make the product negative, as 1 and -1 give -1; equal signs, or a zero, go on
    // to the comparison of sides.
    if (one->GetDefinition().convexity * next->GetDefinition().convexity < 0) return true;
    const auto sidesOf = [](const ZavDeclarativeManifold& ribbon) {
      ZavListPtrZavCellManifold sides, second;
      ZavRiloBoneUtilities::GetSupports(&ribbon, sides, second);
      sides.Append(second);
      return sides;
    };
    const ZavListPtrZavCellManifold sides = sidesOf(bone), others = sidesOf(other);
    // Two empty lists would have nothing in common either, so a ribbon whose sides are unknown is
    // treated as dependent, which takes it along.
    return !sides.IsEmpty() && !others.IsEmpty() && sides.Intersection(others).IsEmpty();
  }

  // Ribbons that end on each other in a sharp edge were built in one go, also when a later ribbon runs along that edge
  // now. A chamfer and a fillet that do so cut each other off.
  void ReachMitred(const ZavDeclarativeManifold& bone) {
    std::vector<ZavListPtrZavEdge> ends;
    ZavListPtrZavEdge allEnds;
    ZavRiloBoneUtilities::GetBoneEnds(&bone, ends);
    // Only ends that are sharp count: where a ribbon runs smoothly into the next one, this loop
    // does not reach it. All end edges are gathered nonetheless, because the loop over the faces
    // below has to leave them out.
    for (const ZavListPtrZavEdge& end : ends) {
      allEnds.Append(end);
      for (ZavEdge* edge : end)
        if (!TopologicalBasic::GetGlobalSharpness(edge, _Body).IsSmooth())
          for (ZavDeclarativeManifold* other : GetBonesBeside({edge}, bone))
            if (!AreIndependent(bone, *other)) Reach(other);
    }
    ZavListPtrZavDeclarativeManifold atPatches;
    ZavRiloBoneUtilities::GetRibbonsAtPatches(*_Live, &bone, atPatches);
    // These are reached without asking AreIndependent, unlike the ribbons at sharp ends.
    ReachAll(atPatches);
    ZavListPtrZavFace faces;
    bone.GetFaces(faces);
    for (ZavFace* face : faces) {
      ZavListPtrZavEdge tracks;
      ZavRiloShapeUtilities::GetEdgesFromFaces({face}, tracks);
      // Without the ends, which were judged above, the edges left are those where the face borders
      // on something beside it.
      tracks.Remove(allEnds);
      // One ribbon alongside is no reason to take it; it needs two different ones at the same
      // face. With only A beside the face nothing happens, with A and B both are reached.
      if (const ZavListPtrZavDeclarativeManifold sides = GetBonesBeside(tracks, bone); sides.Size() > 1)
        ReachAll(sides);
    }
  }

  ZavListPtrZavDeclarativeManifold GetBonesBeside(const ZavListPtrZavEdge& edges,
                                                  const ZavDeclarativeManifold& bone) const {
    ZavListPtrZavDeclarativeManifold beside;
    for (const ZavEdge* edge : edges) {
      ZavListPtrZavFace faces;
      _Body->GetBnddFaces(edge, faces);
      for (const ZavFace* face : faces) {
        ZavDeclarativeManifold* other = _Live->GetDeclarativeManifold(face);
        // Joints are left out, as is the ribbon itself, which bounds its own edges. Each neighbour
        // is listed once however many edges it shares, so the size of the list counts ribbons, not
        // edges.
        if (other && other != &bone && (other->GetAsBoneFillet() || other->GetAsBoneChamfer()))
          beside.AppendIfAbsent(other);
      }
    }
    return beside;
  }
  void ReachAll(const ZavListPtrZavDeclarativeManifold& features) {
    for (ZavDeclarativeManifold* feature : features) Reach(feature);
  }

  // One face around an axis, and the edge that was there before.
  struct Round {
    ZavMathLine axis;
    double radius = 0;
    ZavMathPoint edge;
    ZavMathDirection towardsEdge;
    double halfWidth = 0;  // angle
  };
  static std::vector<Round> GetRounds(const ZavBoneFillet& fillet) {
    ZavListPtrZavFace faces;
    fillet.GetFaces(faces);
    std::vector<Round> rounds;
    for (const ZavFace* face : faces)
      if (const auto round = GetRound(*face)) rounds.push_back(*round);
    return rounds;
  }
  static std::optional<Round> GetRound(const ZavFace& face) {
    const ZavSurface& surface = *face.GetSurface();
    ZavMathAxis system;
    Round round;
    // Other surfaces, such as those of a fillet with a changing radius, give no round and take no
    // part in the search through the wall. The last condition also fills in the radius.
    if (surface.GetCanonicalType() != ZavTypeId_Cylinder || !surface.GetAxisSystem(system) ||
        !surface.GetRadius(round.radius))
      return {};
    round.axis = ZavMathLine(system.GetOrigin(), system.GetThirdDirection());
    ZavListPtrZavVertex corners;
    ZavRiloShapeUtilities::GetVerticesFromFace(&face, corners);
    ZavMathVector middle;
    const auto fromAxis = [&](const ZavVertex* corner) {
      return (corner->GetPoint() - round.axis.Project(corner->GetPoint())).Normalized();
    };
    // Adding up the unit directions from the axis to the corners gives the middle of the arc:
    // corners at 0 and 90 degrees, in equal number, give 45.
    for (const ZavVertex* corner : corners) middle += fromAxis(corner);
    round.towardsEdge = middle;
    for (const ZavVertex* corner : corners)
      round.halfWidth = std::max(round.halfWidth, round.towardsEdge.GetAngleTo(fromAxis(corner)));
    // The planes that touch the arc at its two ends meet at radius / cos(halfWidth) from the axis:
    // for radius 10 and a quarter turn, 10 / cos(45 degrees) = 14.14. This needs a half width
    // below a right angle. The point lies at the height of the axis origin, not at the fillet's
    // own, which does no harm as AreOpposite measures only across the axis.
    round.edge = round.axis.GetOrigin() + round.towardsEdge * (round.radius / std::cos(round.halfWidth));
    return round;
  }

  // A wall that bends has a rounded edge outside and a filled corner inside, around one axis when it is equally thick.
  // Without the filled corner, a thin one would be open at its rounded edge.
  bool AreOpposite(const Round& inner, const Round& outer) const {
    if (!inner.axis.GetDirection().IsParallel(outer.axis.GetDirection())) return false;
    if (inner.axis.DistanceTo(outer.axis.GetOrigin()) < GetFactory()->GetTolerance()->GetResolution()) return true;
    // With different axes it asks whether the sharp inner edge would stick out through the outer
    // round. Take an outer radius of 10 over a quarter turn and a wall 2 thick: the inner sides
    // lie 8 from the axis and their edge 8 * 1.414 = 11.3, which is beyond 10, so they belong
    // together. With a wall 4 thick it is 6 * 1.414 = 8.5, and the inner fillet can go alone.
    const ZavMathVector out = inner.edge - outer.axis.Project(inner.edge);
    return out.Norm() > outer.radius && outer.towardsEdge.GetAngleTo(out) < outer.halfWidth;
  }

  void GetOppositeOnWall(const ZavBoneFillet& bone, ZavListPtrZavBoneFillet& bones) const {
    const std::vector<Round> own = GetRounds(bone);
    if (own.empty()) return;
    ZavListPtrZavDeclarativeManifold features;
    _Live->GetDeclarativeManifolds(features);
    const short convexity = bone.GetDefinition().convexity;
    for (ZavDeclarativeManifold* feature : features) {
      ZavBoneFillet* fillet = feature->GetAsBoneFillet();
      // Equal convexity means the same side of a bend, so it cannot be the opposite one. This also
      // keeps the fillet from finding itself.
      if (!fillet || fillet->GetDefinition().convexity == convexity) continue;
      for (const Round& other : GetRounds(*fillet))
        if (std::any_of(own.begin(), own.end(), [&](const Round& round) {
              // AreOpposite is not symmetric: the round with negative convexity has to come first,
              // as the filled corner.
              return convexity < 0 ? AreOpposite(round, other) : AreOpposite(other, round);
            }))
          bones.AppendIfAbsent(fillet);
    }
  }

  ZavBody* _Body;
  ZavListPtrZavFace _Faces;
  // Set by RunOperator before anything else reads it; the helpers use it without a check.
  const ZavLiveBody* _Live = nullptr;
  // Holds borrowed pointers into the live body, and is filled anew in each run.
  std::unordered_map<const ZavCellManifold*, std::vector<ZavDeclarativeManifold*>> _Naming;
  std::unordered_set<const ZavDeclarativeManifold*> _Seen;
};

ZavManifoldRibbonPropagationOpe::ZavManifoldRibbonPropagationOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                                 ZavBody* body, const ZavListPtrZavFace& faces)
    : ZavTopOperator(
          factory, data,
          std::make_unique<ZavExtManifoldRibbonPropagationOpe>(factory, data.GetSoftwareConfiguration(), body, faces)) {
}

ZavExtManifoldRibbonPropagationOpe& ZavManifoldRibbonPropagationOpe::Implementation() const {
  // The cast rests on the constructor, which gives the base class an extension of exactly this
  // type.
  return static_cast<ZavExtManifoldRibbonPropagationOpe&>(*RequireExtensible());
}

void ZavManifoldRibbonPropagationOpe::SetKeepAllSelectedRibbons(bool keep) {
  Implementation().keepSelected = keep;
}
void ZavManifoldRibbonPropagationOpe::SetDefeatureMode(bool on) {
  Implementation().defeature = on;
}
void ZavManifoldRibbonPropagationOpe::SetEraseMode(bool on) {
  // Switching erase mode on clears defeature mode; switching it off changes nothing. So the order
  // of calls counts: a later SetDefeatureMode(true) wins over an earlier SetEraseMode(true).
  Implementation().defeature &= !on;
}
void ZavManifoldRibbonPropagationOpe::SetLimitingsUse(bool use) {
  Implementation().limited = use;
}
void ZavManifoldRibbonPropagationOpe::SetPropagateThroughWall(bool on) {
  Implementation().throughWall = on;
}
void ZavManifoldRibbonPropagationOpe::SetNotMandatoryDeclarativeManifoldsToRemove(
    const ZavListPtrZavDeclarativeManifold& features) {
  Implementation().notMandatory = features;
}
void ZavManifoldRibbonPropagationOpe::SetUserRestrictionFaces(const ZavListPtrZavFace& faces) {
  Implementation().restrictions = faces;
}

// Only bone fillets can be heavy; chamfers and joints never are. The two getters below split
// toRemove by this, so a caller needs both to have every ribbon that comes off.
static bool IsHeavy(ZavDeclarativeManifold* feature) {
  constexpr int Tritangent = 2;
  return feature->GetAsBoneFillet() && feature->GetAsBoneFillet()->GetKind() == Tritangent;
}

void ZavManifoldRibbonPropagationOpe::GetManifoldsToRemove(ZavListPtrZavDeclarativeManifold& features) const {
  for (ZavDeclarativeManifold* each : Implementation().toRemove)
    if (!IsHeavy(each)) features.AppendIfAbsent(each);
}
void ZavManifoldRibbonPropagationOpe::GetHeavyManifoldsToRemove(ZavListPtrZavDeclarativeManifold& features) const {
  for (ZavDeclarativeManifold* each : Implementation().toRemove)
    if (IsHeavy(each)) features.AppendIfAbsent(each);
}
void ZavManifoldRibbonPropagationOpe::GetManifoldsNotToRemove(ZavListPtrZavDeclarativeManifold& features) const {
  features.AppendIfAbsent(Implementation().notToRemove);
}
void ZavManifoldRibbonPropagationOpe::GetPropagatedFacesToRemove(ZavListPtrZavFace& faces) const {
  // Includes the faces of the heavy ribbons, which GetManifoldsToRemove leaves out.
  for (const ZavDeclarativeManifold* each : Implementation().toRemove) each->GetFaces(faces);
}
bool ZavManifoldRibbonPropagationOpe::GetPropagationStoppedOnJoint() const {
  return Implementation().stoppedOnJoint;
}

ZavManifoldRibbonPropagationOpe* ZavCreateManifoldRibbonPropagationOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavBody* body, const ZavListPtrZavFace& faces,
                                                                       int) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  // The caller owns the new operator.
  return new ZavManifoldRibbonPropagationOpe(factory, *data, body, faces);
}

ZavManifoldRibbonPropagationOpe* ZavCreateManifoldRibbonPropagationOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavPersistentBody* body,
                                                                       const ZavListPtrZavPersistentFace& faces,
                                                                       ZavPersistentCellInfra* infra,
                                                                       int numOperatorId) {
  // Both are used here before the other overload can check anything; factory, data and the plain
  // body are left to its check.
  if (!body || !infra) return ZavHoxnull(), nullptr;
  ZavListPtrZavFace plain;
  infra->GetListOfPersistentFacesRepresentation(faces, body, plain);
  return ZavCreateManifoldRibbonPropagationOpe(factory, data, body->GetBody(), plain, numOperatorId);
}
