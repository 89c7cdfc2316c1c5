/*
 * Gives the sharp edges on the other skins of a wall a round that matches a fillet whose radius is
 * being changed. FindOpposite works out edges and radii on the body of GetBody(), and ModifyBRep
 * looks up the images of these edges in the body it was given. All rounds are collected in one
 * operator, which runs once at the end.
 */
#include "ZavWallRoundUpdater.h"

#include <cmath>

#include "TopologicalBasic.h"
#include "ZavDRepNavigator.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleFilletOpe.h"
#include "ZavRiloShapeUtilities.h"

static ZavListPtrZavFace FacesAcross(const ZavCellManifoldOffsetNavigator& wall, const ZavListPtrZavCellManifold& side,
                                     short skin) {
  ZavListPtrZavCellManifold references, opposite;
  ZavListPtrZavFace faces;
  // Supports are first traced to their reference faces, because the images on another skin are
  // looked up from these.
  for (const ZavCellManifold* each : side) wall.GetReferenceCellManifold(each, references);
  for (const ZavCellManifold* each : references) wall.GetReferenceCellManifoldImages(each, skin, opposite);
  for (const ZavCellManifold* each : opposite) each->GetFaces(faces);
  return faces;
}

std::vector<ZavWallRoundUpdater::Opposite> ZavWallRoundUpdater::FindOpposite(const ZavBoneFillet& fillet) const {
  const ZavBody* body = GetBody()->GetBody();
  const double resolution = GetInfra().GetFactory()->GetResolution();
  const double radius = ZavRiloFilletUtilities::GetTargetRadius(&fillet, _NumOperatorId, GetInfra().GetSpecInfra());
  std::vector<Opposite> found;
  // A fillet with a varying radius, or one whose target differs by no more than the resolution,
  // yields no entries.
  if (!fillet.IsConstant() || std::abs(radius - fillet.GetRadius()) <= resolution) return found;
  ZavListPtrZavCellManifold sides[2];
  fillet.GetSupports(sides[0], sides[1]);
  for (const auto& wall : ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldOffsetNavigators())
    for (short skin = 0; skin < wall->GetNumberOfSkins(); ++skin) {
      short own = -1;
      if (sides[0].IsEmpty() || !wall->BelongsToOffsetGroup(sides[0][1], &own) || own < 0 || own == skin) continue;
      Opposite opposite;
      ZavRiloShapeUtilities::GetCommonEdges(FacesAcross(*wall, sides[0], skin), FacesAcross(*wall, sides[1], skin),
                                            opposite.edges);
      if (opposite.edges.IsEmpty()) continue;  // there is a round already
      const int convexity = TopologicalBasic::GetGlobalSharpness(opposite.edges[1], body).GetConvexity();
      // Here the convexity is that of the edge across, not of the fillet: a target of 5 and a
      // distance of 2 give 3 for convexity -1, and 7 for 1.
      opposite.radius = radius + convexity * wall->GetDistance(own, skin);
      // With a target of 2, a distance of 3 and convexity -1 the result is -1: no such round
      // exists, and the edge stays sharp.
      if (opposite.radius > resolution) found.push_back(opposite);
    }
  return found;
}

ZavPersistentBody* ZavWallRoundUpdater::ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  ZavRiloInfra& infra = GetInfra();
  const ZavTopData data(infra.GetSoftwareConfiguration());
  std::unique_ptr<ZavRiloShapeSingleFilletOpe> rounds;
  // The features have to be fillets, as the result of GetAsBoneFillet is dereferenced directly.
  for (ZavDeclarativeManifold* feature : GetFeatures())
    for (const Opposite& opposite : FindOpposite(*feature->GetAsBoneFillet())) {
      ZavListPtrZavCell now;
      ZavListPtrZavEdge edges;
      for (ZavEdge* edge : opposite.edges) infra.GetCellImages(edge, GetBody(), body, now);
      for (ZavCell* cell : now)
        if (ZavEdge* edge = cell->GetAsEdge()) edges.AppendIfAbsent(edge);
      if (edges.IsEmpty()) continue;
      // Created with the first round that has edges, so that a null pointer after the loop means
      // there is nothing to build.
      if (!rounds) rounds = ZavCreateRiloShapeSingleFilletOpe(infra.GetFactory(), &data, body, {}, &infra);
      ZavDynFilletRadius radius(opposite.radius);
      auto ribbon = std::make_unique<ZavDynEdgeFilletRibbon>(edges, ZavListPtrZavDynFilletRadius{&radius});
      if (rounds->AppendRibbon(ribbon.get()) != S_OK) return nullptr;
      // Ownership passes to the operator only after a successful append; until then the ribbon is
      // freed here.
      ribbon.release();
    }
  ZavPersistentBody* result = nullptr;
  // This comes before the run, which needs an operator, and returns the body unchanged.
  if (!rounds) return body;
  return infra.RunSameInfraOperator(rounds.get(), result, context) == 0 ? result : nullptr;
}
