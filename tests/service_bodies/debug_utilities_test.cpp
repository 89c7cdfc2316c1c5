/*
 * Checks that feature faces shown for debugging exist as coloured bodies just as long as the
 * helper object does, while the check point text stays in the trace.
 */
#include <gtest/gtest.h>

#include "IsSolid.h"
#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavHoxDebug.h"
#include "ZavLiveBody.h"
#include "ZavRiloShapeDebugUtilities.h"

namespace {

TEST(DebugUtilities, ShowFeaturesOnlyWhileTheyLive) {
  Scene scene;
  std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(
      &scene.factory, &scene.topData, scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5)));
  ASSERT_EQ(op->Run(), 0);
  const ZavLiveBody* live = op->GetResult()->GetLiveBody();
  ZavDeclarativeManifold* fillet = live->GetDeclarativeManifold(FaceAt(op->GetResult(), {50, 1, 39}));

  ZavListPtrZavBody before, during, after;
  scene.factory.GetBodies(before);
  ZavHoxOutput trace;
  {
    const ZavScopedTrace listening(trace);
    ZavRiloShapeDebugUtilities debug(scene.factory);
    debug.ShowCellPacks({fillet, nullptr}, live, 15, 0, 8, true, "AfterRemoval");
    scene.factory.GetBodies(during);
    ASSERT_EQ(during.Size(), before.Size() + 1);
    // The null in the list is passed over, so the fillet face is alone in the new body.
    EXPECT_EQ(FaceCount(during[during.Size()]), 1);
    EXPECT_EQ(*ZavHoxDebug::GetColor(during[during.Size()]), (ZavHoxDebug::Color{15, 0, 8}));
  }
  scene.factory.GetBodies(after);
  EXPECT_EQ(after, before);
  EXPECT_NE(trace.GetText().find("check point AfterRemoval\n"), std::string::npos);
  // Showing left the part unchanged: 240000 less (25 - 25 pi / 4) x 100 is about 239463.495, with
  // 6 + 1 faces.
  EXPECT_TRUE(IsSolid(op->GetResult(), 239463.495, 7));
}

}  // namespace
