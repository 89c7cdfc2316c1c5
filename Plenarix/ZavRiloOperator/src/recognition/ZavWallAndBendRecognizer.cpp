/*
 * Turns the wall and bend seeds of a sheet body into groups on the output live body. The seeds
 * come from ZavWallBendDRepSeedCreator, with the reference as soil, and each group gets an
 * attribute that tells wall from bend and holds the thickness.
 */
#include "ZavWallAndBendRecognizer.h"

#include "ZavBody.h"
#include "ZavCellManifoldsManager.h"
#include "ZavLiveBody.h"
#include "ZavSheetManifoldAttribute.h"
#include "ZavSheetSeeds.h"
#include "ZavWallBendDRepSeedCreator.h"

HRESULT ZavWallAndBendRecognizer::CreateImageManifolds() {
  ZavDRepSoil soil(_Reference);
  ZavWallBendDRepSeedCreator creator;
  creator.SetDRepSoil(&soil);
  creator.SetCellManifoldsManager(GetManager());
  ZavListPtrZavDRepSeed seeds;
  // If the creator fails, seeds stays empty, no group is added and the result is still S_OK.
  if (creator.CreateDRepSeeds() == S_OK) creator.GetCreatedSeeds(seeds);
  ZavLiveBody& live = *GetManager()->GetOutputLiveBody();
  for (const ZavDRepSeed* seed : seeds) {
    const auto* wall = dynamic_cast<const ZavWallDRepSeed*>(seed);
    // Used unchecked below when wall is null, so a third kind of seed must not come out of the
    // creator without a branch here.
    const auto* bend = dynamic_cast<const ZavBendDRepSeed*>(seed);
    ZavListPtrZavCellManifold manifolds;
    // Both sides of the sheet go into one group.
    for (const int side : {0, 1}) manifolds.AppendIfAbsent(wall ? wall->sides[side] : bend->sides[side].bend);
    const auto group = std::make_shared<ZavCellManifoldGroup>(live.GetBody()->GetFactory(), 0,
                                                              ZavSheetManifoldAttribute::GetLayer(), manifolds);
    group->SetManifoldAttribute(
        SharedPtr<ZavSheetManifoldAttribute>::Take(
            wall ? new ZavSheetManifoldAttribute(ZavSheetManifoldAttribute::Wall, wall->thickness)
                 : new ZavSheetManifoldAttribute(ZavSheetManifoldAttribute::Bend, bend->thickness))
            .get());
    live.AddGroup(group);
  }
  return S_OK;
}
