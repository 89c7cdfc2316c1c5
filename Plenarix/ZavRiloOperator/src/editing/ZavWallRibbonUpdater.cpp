/*
 * Carries a changed radius or bevel length over to the other skins of a wall where the bend is
 * still a sharp edge. ModifyBRep goes over the features twice, rounds first, then bevels on the
 * body that the rounds have left. FindOpposite takes the sharp edges from the body of GetBody(),
 * and their images in the body under construction get the ribbons from CreateRound or CreateBevel.
 * Build then runs the ribbons of one pass in a single operator. A round may go to a follower
 * instead, whose list is emptied before the passes.
 */
#include "ZavWallRibbonUpdater.h"

#include <cmath>

#include "ZavDRepNavigator.h"
#include "ZavDynChamferRibbon.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavGeoFactory.h"
#include "ZavJexSpecInfra.h"
#include "ZavLiveBody.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloShapeSingleChamferOpe.h"
#include "ZavRiloShapeSingleFilletOpe.h"
#include "ZavRiloShapeUtilities.h"

using Updater = ZavWallRibbonUpdater;
using Key = ZavManifoldParameter::Key;

std::vector<Updater::Opposite> Updater::FindOpposite(const ZavDeclarativeManifold& ribbon) const {
  ZavListPtrZavCellManifold sides[2];
  ZavRiloBoneUtilities::GetSupports(&ribbon, sides[0], sides[1]);
  std::vector<Opposite> found;
  for (const auto& wall : ZavDRepNavigator(GetBody()->GetBody()->GetLiveBody()).GetCellManifoldOffsetNavigators())
    for (short skin = 0; skin < wall->GetNumberOfSkins(); ++skin) {
      short own = -1;
      // The lists count from 1, so the test for an empty side has to come before sides[0][1]. That
      // first support alone tells on which skin the ribbon lies; this skin is passed over.
      if (sides[0].IsEmpty() || !wall->BelongsToOffsetGroup(sides[0][1], &own) || own < 0 || own == skin) continue;
      Opposite there{wall->GetDistance(own, skin),
                     ZavRiloOffsetUtilities::GetFacesOnSkin(*wall, sides[0], skin),
                     ZavRiloOffsetUtilities::GetFacesOnSkin(*wall, sides[1], skin),
                     {}};
      ZavRiloShapeUtilities::GetCommonEdges(there.first, there.second, there.edges);
      if (!there.edges.IsEmpty()) found.push_back(there);  // else it has its ribbon already
    }
  return found;
}

double Updater::GetWanted(const ZavDeclarativeManifold& ribbon, int key, double now) const {
  // Without an edited value the present one comes back unchanged, so callers can tell "not edited"
  // by an exact comparison.
  const ZavJexSpecInfra* wanted = GetInfra().GetSpecInfra();
  const ZavManifoldParameter* edited = wanted ? wanted->FindParameter(&ribbon, key, _NumOperatorId) : nullptr;
  const auto* value = edited ? edited->GetAs<ZavManifoldValue>() : nullptr;
  return value ? value->GetValue() : now;
}

// What meets in one corner has to be built in one go: a round leaves it to the one across the wall, which came off and
// returns. False when that one stayed.
bool Updater::LeaveToReturningRibbon(const ZavDeclarativeManifold& ribbon, const ZavListPtrZavEdge& edges,
                                     double radius, ZavPersistentBody* body) const {
  ZavRiloInfra::Followers followers;
  GetInfra().GetAllFollowerList(_NumOperatorId, followers);
  for (ZavRiloContextualFeatureFollower* each : followers) {
    ZavRiloBoneFollower* follower = each->GetAsBoneFollower();
    ZavListPtrZavDeclarativeManifold own;
    if (follower) follower->GetDeclarativeManifoldsInInputBody(own);
    // A feature without a bone follower leaves the list empty and is skipped here, so the follower
    // is not null below.
    if (!own.Contains(&ribbon)) continue;
    // The follower gets persistent identities, looked up in the body being built, instead of the
    // edges themselves.
    ZavListPtrZavPersistentEdge identities;
    GetInfra().GetListOfPersistentEdgesInContainer(edges, body, identities);
    follower->AppendRoundAcross({identities, radius});
    return true;
  }
  return false;
}

std::unique_ptr<ZavDynFilletRibbon> Updater::CreateRound(const ZavBoneFillet& fillet, const Opposite& there,
                                                         const ZavListPtrZavEdge& edges,
                                                         ZavPersistentBody* body) const {
  const double wanted = GetWanted(fillet, Key::FilletRadius, fillet.GetRadius());
  const int convexity = ZavRiloFilletUtilities::GetFilletBoneConvexity(&fillet, GetBody()->GetBody());
  // Both rounds turn about one axis, so the radii differ by the distance between the skins: 5
  // wanted at a distance of 2 gives 3 for convexity 1, and 7 for convexity -1.
  ZavDynFilletRadius radius(wanted - convexity * there.distance);
  // LeaveToReturningRibbon has to stay last: it adds the round to a follower, which must not
  // happen for a radius that is unchanged or too small to build.
  if (!fillet.IsConstant() || wanted == fillet.GetRadius() ||
      radius.GetRadius() <= GetInfra().GetFactory()->GetResolution() ||
      LeaveToReturningRibbon(fillet, edges, radius.GetRadius(), body))
    return nullptr;
  return std::make_unique<ZavDynEdgeFilletRibbon>(edges, ZavListPtrZavDynFilletRadius{&radius});
}

std::unique_ptr<ZavDynFilletRibbon> Updater::CreateBevel(const ZavBoneChamfer& chamfer, const Opposite& there,
                                                         const ZavListPtrZavEdge& edges,
                                                         ZavPersistentBody* body) const {
  const ZavBoneChamfer::Definition& now = chamfer.GetDefinition();
  double length = GetWanted(chamfer, Key::ChamferFirst, now.firstValue),
         other = GetWanted(chamfer, Key::ChamferSecond, now.secondValue);
  // A bevel is left alone only if both lengths are as before: with 2 and 2 now, asking for 3 and 2
  // goes on to GetLengthsAcross. When that returns false there is no bevel on this skin.
  if ((length == now.firstValue && other == now.secondValue) ||
      !ZavRiloOffsetUtilities::GetLengthsAcross(*GetBody()->GetBody(), chamfer, there.distance, length, other))
    return nullptr;
  return std::make_unique<ZavDynChamferRibbon>(edges, GetFacesNow(there.first, body), ZavDynChamfer_TwoLengths, length,
                                               other);
}

// Null when they cannot be built.
template <class Ribbon, class Operator>
static ZavPersistentBody* Build(std::vector<std::unique_ptr<ZavDynFilletRibbon>>& ribbons, Operator& op,
                                ZavRiloInfra& infra, ZavfynPersistentContext* context) {
  // The cast is not checked at run time, so every ribbon in the list has to be of the type Ribbon;
  // ModifyBRep keeps rounds and bevels in separate passes for that.
  for (auto& ribbon : ribbons) {
    if (op.AppendRibbon(static_cast<Ribbon*>(ribbon.get())) != S_OK) return nullptr;
    // The operator owns the ribbon once it has accepted it. Releasing it earlier would leak it
    // when the append fails.
    ribbon.release();
  }
  ZavPersistentBody* result = nullptr;
  return infra.RunSameInfraOperator(&op, result, context) == 0 ? result : nullptr;
}

ZavPersistentBody* Updater::ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  ZavRiloInfra& infra = GetInfra();
  const ZavTopData data(infra.GetSoftwareConfiguration());
  ZavRiloInfra::Followers followers;
  infra.GetAllFollowerList(_NumOperatorId, followers);
  // This has to precede the passes, since CreateRound adds to these lists again; otherwise the
  // requests of successive runs would pile up.
  for (ZavRiloContextualFeatureFollower* each : followers)  // they know what the run before asked for
    if (ZavRiloBoneFollower* ribbon = each->GetAsBoneFollower()) ribbon->RemoveRoundsAcross();
  for (const bool areBevels : {false, true}) {
    std::vector<std::unique_ptr<ZavDynFilletRibbon>> ribbons;
    for (ZavDeclarativeManifold* feature : GetFeatures()) {
      const ZavBoneFillet* fillet = feature->GetAsBoneFillet();
      const ZavBoneChamfer* chamfer = feature->GetAsBoneChamfer();
      if (!(areBevels ? chamfer != nullptr : fillet != nullptr)) continue;
      for (const Opposite& there : FindOpposite(*feature)) {
        ZavListPtrZavCell now;
        ZavListPtrZavEdge edges;
        // The edges belong to the body of GetBody(), while the operator works on the current one,
        // which for bevels may already contain the new rounds.
        for (ZavEdge* edge : there.edges) infra.GetCellImages(edge, GetBody(), body, now);
        // Several old edges can have the same image, and an edge must not be put into a ribbon
        // twice.
        for (ZavCell* cell : now)
          if (ZavEdge* edge = cell->GetAsEdge()) edges.AppendIfAbsent(edge);
        if (edges.IsEmpty()) continue;
        auto ribbon = areBevels ? CreateBevel(*chamfer, there, edges, body) : CreateRound(*fillet, there, edges, body);
        if (ribbon) ribbons.push_back(std::move(ribbon));
      }
    }
    // A pass with nothing to build keeps the body as it is, so without any ribbons the caller gets
    // back the body it passed in.
    if (ribbons.empty()) continue;
    if (areBevels)
      body = Build<ZavDynChamferRibbon>(
          ribbons, *ZavCreateRiloShapeSingleChamferOpe(infra.GetFactory(), &data, body, {}, &infra), infra, context);
    else
      body = Build<ZavDynFilletRibbon>(
          ribbons, *ZavCreateRiloShapeSingleFilletOpe(infra.GetFactory(), &data, body, {}, &infra), infra, context);
    // A failed pass ends the whole update, and a body that has only its rounds is not returned.
    if (!body) return nullptr;
  }
  return body;
}
