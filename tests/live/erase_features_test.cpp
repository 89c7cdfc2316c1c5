/*
 * Recognises features on a body, then erases one and expects the plain block back. The recognising
 * operator yields a new body, whose live body hands out the feature that the erasing operator
 * takes. Both operators share the scene's factory and top data.
 */
#include <gtest/gtest.h>

#include "IsSolid.h"
#include "LeanedBody.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavCellManifoldGroup.h"
#include "ZavFormRecognizers.h"
#include "ZavLiveBody.h"
#include "ZavRecognizers.h"
#include "ZavRiloShapeEraseFaceOpe.h"

namespace {

// Features are named, not picked by their faces.
class EraseFeatures : public testing::Test {
 protected:
  template <class... Agents>
  ZavBody* Recognised(ZavBody* body, std::unique_ptr<Agents>... agents) {
    const std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, body));
    // Base agents go in ahead of the test's own, and all of them before Run.
    for (auto& agent : ZavCreateBaseAgents()) op->AddDeclarativeManifoldAgent(std::move(agent));
    (op->AddDeclarativeManifoldAgent(std::move(agents)), ...);
    // A failed run gives null, so tests assert the body before they ask it for features.
    return op->Run() == 0 ? op->GetResult() : nullptr;
  }
  ZavBody* Without(ZavBody* body, ZavManifold* feature) {
    const auto op =
        ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body, ZavListPtrZavManifold{feature});
    op->SetDRepBehavior(&scene.behavior);
    return op->Run() == 0 ? op->GetResult() : nullptr;
  }
  Scene scene;
};

}  // namespace

TEST_F(EraseFeatures, AHoleGoesWithItsStepsAndItsRoundedRim) {
  // The wide step starts at z = 30 and is 11 high, so it ends at 41, clear of the top at 40.
  ZavBody* bored =
      scene.Cut(scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 5}}), scene.Cylinder(50, 30, 10, 11, 30));
  ZavBody* body = Recognised(scene.Filleted(bored, {{50, 20, 40}}, 1), std::make_unique<ZavHoleManifoldCreator>());
  ASSERT_TRUE(body);
  ZavListPtrZavCellManifoldGroup groups;
  body->GetLiveBody()->GetCellManifoldGroups(groups);
  ASSERT_EQ(groups.Size(), 1);
  // The list counts from 1. The full block has 100 * 60 * 40 = 240000 and 6 sides.
  EXPECT_TRUE(IsSolid(Without(body, groups[1]), 240000, 6));
}

TEST_F(EraseFeatures, ADraftLeavesAnUprightWall) {
  auto drafts = std::make_unique<ZavDraftAdvancedRecognizer>();
  drafts->SetPullingDirection({0, 0, 1});
  ZavBody* body =
      Recognised(Leaned(scene, scene.Block(100, 60, 40), {{100, 30, 20}}, {50, 30, 0}, 5), std::move(drafts));
  ASSERT_TRUE(body);
  // At z = 20 a lean of 5 degrees shifts the wall by about 1.75, hence x = 98.
  ZavDeclarativeManifold* draft = body->GetLiveBody()->GetDeclarativeManifold(FaceAt(body, {98, 30, 20}));
  ASSERT_TRUE(draft->GetAsDraftManifold());
  EXPECT_TRUE(IsSolid(Without(body, draft), 240000, 6));
}
