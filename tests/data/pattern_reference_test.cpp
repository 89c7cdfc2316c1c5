#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavDynFilletRadius.h"
#include "ZavDynFilletRibbon.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternFollower.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeSingleFilletImpl.h"
#include "ZavfynPatternRefFollower.h"

namespace {

// A block with three bosses of 10 x 10 x 10 in a row, known as a pattern. An edge on top of the second one is rounded.
class PatternReference : public testing::Test {
 protected:
  PatternReference() {
    ZavBody* plain = scene.Block(100, 60, 40);
    for (const double x : {10, 40, 70}) plain = scene.Joined(plain, scene.Block({x, 20, 40}, {x + 10, 30, 50}));
    const std::unique_ptr<ZavBRepToDRepOperator> recogniser(
        ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, plain));
    EXPECT_EQ(recogniser->Run(), 0);
    body = recogniser->GetResult();
    std::vector<ZavListPtrZavFace> bosses;
    for (const double x : {10, 40, 70})
      bosses.push_back({FaceAt(body, {x + 5, 25, 50}), FaceAt(body, {x, 25, 45}), FaceAt(body, {x + 10, 25, 45}),
                        FaceAt(body, {x + 5, 20, 45}), FaceAt(body, {x + 5, 30, 45})});
    const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
        new ZavPatternManifoldSpecificationAttribute(3, ZavMathVector(30, 0, 0), ZavPatternBuilding_Created));
    EXPECT_NE(ZavRiloPatternUtilities::DeclarePattern(*body->GetLiveBody(), bosses, row), nullptr);
    pattern = std::move(ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators()[0]);

    fillet = std::make_unique<ZavRiloShapeSingleFilletImpl>(&scene.factory, ZavListPtrZavBody{body},
                                                            &scene.configuration, ZavListPtrZavEdge{});
    infra = &fillet->GetLiveInfra();
    input = infra->GetInputPersistentBodies()[1];
    context = std::make_unique<ZavfynSingleModifyFaceContext>(*body, fillet.get());
  }

  Scene scene;
  ZavBody* body;
  std::shared_ptr<ZavCellManifoldPatternNavigator> pattern;
  std::unique_ptr<ZavRiloShapeSingleFilletImpl> fillet;
  ZavRiloInfra* infra;
  ZavPersistentBody* input;
  std::unique_ptr<ZavfynSingleModifyFaceContext> context;
};

}  // namespace

TEST_F(PatternReference, TheSameEditRunsThereAndReachesAllInstances) {
  ZavDynFilletRadius radius(2);
  ASSERT_EQ(fillet->AppendRibbon(new ZavDynEdgeFilletRibbon(ZavListPtrZavEdge{EdgeNear(body, {45, 20, 50})},
                                                            ZavListPtrZavDynFilletRadius{&radius}),
                                 nullptr),
            S_OK);
  ZavRiloInfra::Followers instances;
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> made;
  for (const short instance : {0, 1, 2}) {
    auto each = std::make_unique<ZavRiloPatternFollower>(
        pattern->GetNetworkGroup(), pattern->GetInstanceGroup(instance), instance, input, infra, 2);
    each->SetPatternNavigator(pattern);
    each->SetNumOperatorIdForFollowers(fillet->GetNumOperatorId());
    each->edited = instance != 2;
    made.push_back(std::move(each));
  }
  infra->AddContextualFeatureFollowers(std::move(made));

  auto* follower = new ZavfynPatternRefFollower(*pattern, 1, input, fillet.get(), context.get());  // the context's
  EXPECT_THROW(follower->RunOnNewReference(), ZavError) << "nothing lies on the touched instance yet";
  follower->CreateRefOnTouchedArea(false);
  follower->RunOnNewReference();
  ZavPersistentBody* now = follower->GetNewReference();
  ASSERT_NE(now, nullptr);
  EXPECT_NEAR(Area(now->GetBody()), 500 - 40 + 10 * M_PI - 2 * (4 - M_PI), 0.01);
  EXPECT_NEAR(now->GetBody()->GetBoundingBox().GetLowLimit().GetX(), 10, 1e-6) << "back where the reference lies";
  ASSERT_NE(follower->GetReferenceWithoutFeatures(), nullptr);
  EXPECT_NEAR(Area(follower->GetReferenceWithoutFeatures()->GetBody()), 500, 0.01);

  EXPECT_TRUE(follower->UpdatePatternFollowers(nullptr));
  infra->GetListPatternFollowers(fillet->GetNumOperatorId(), instances);
  ASSERT_EQ(instances.Size(), 3);
  const auto* second = instances[2]->GetAsPatternFollower();
  EXPECT_EQ(second->newReference, now);
  EXPECT_TRUE(second->singleDomain);
  EXPECT_EQ(instances[3]->GetAsPatternFollower()->newReference, nullptr) << "takes no part";
  ZavListPtrZavCellManifold olds;
  pattern->GetReferenceCellManifolds(olds);
  int followed = 0;
  for (ZavCellManifold* old : olds) {
    ZavListPtrZavGeometry lasts;
    second->GetOldRefNewRefJournal()->FindLasts(old, lasts);
    followed += lasts.Size() == 1 && now->GetBody()->GetLiveBody()->Contains(ZavCast<ZavManifold>(lasts[1]));
  }
  EXPECT_EQ(followed, 5);
  ZavHoxOutput text;
  follower->DumpObj(text);
  EXPECT_EQ(text.GetText(), "IndexOfTouchedInstance = 1\n");
}

TEST_F(PatternReference, NothingHappensWithoutInstanceOrEdit) {
  auto* iso = new ZavfynPatternRefFollower(*pattern, -1, input, fillet.get(), context.get());
  auto* idle = new ZavfynPatternRefFollower(*pattern, 1, input, fillet.get(), context.get());
  for (ZavfynPatternRefFollower* each : {iso, idle}) {
    each->CreateRefOnTouchedAreaIfMissing();
    each->RunOnNewReference();  // the operator has no ribbon
    EXPECT_FALSE(each->UpdatePatternFollowers(nullptr));
    EXPECT_EQ(each->GetNewReference(), nullptr);
  }
  EXPECT_EQ(iso->GetInterruptLevel(), 0);
}
