/*
 * Checks how stamps are recognised, how their followers get a new input shape, and how they are
 * edited as a whole. One helper prepares a block with a drafted wall and rounded rims and asks
 * whether the top may be kept during an edit. Another stands for an edit that can offer a
 * companion operator, which is what the followers draw their new shape from. The last test needs a
 * switch set before the library is loaded and therefore runs its edits in a child process.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavCellManifoldsManager.h"
#include "ZavJexAdvancedStampFollower.h"
#include "ZavLiveBody.h"
#include "ZavRecognizers.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeOperator.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavRiloShapeVariationalTransformCellOpe.h"
#include "ZavfynAdvancedStampData.h"
#include "ZavfynKeepTopUtil.h"

namespace {

// A block whose wall x = 100 counts as drafted, with the given edges of it rounded.
class Stamp {
 public:
  // The body is made from scene, so scene has to stay declared before it. The manifolds are
  // created first, as the wall can be looked up and given another declaration only once they
  // exist.
  explicit Stamp(const std::vector<EdgeAt>& rims) : body(scene.Filleted(scene.Block(100, 60, 40), rims, 5)) {
    ZavCellManifoldsManager manager(body, {});
    for (auto& agent : ZavCreateBaseAgents()) manager.AddAgent(std::move(agent));
    manager.CreateImageManifolds();
    ZavLiveBody* live = body->GetLiveBody();
    ZavCellManifold* wall = At({100, 30, 20});
    // The old declaration has to go before the new one is added, so that the wall is not described
    // twice. The new one is a draft along z with an angle of 0, which fits a wall that stands
    // upright.
    live->RemoveDeclarativeManifold(wall->GetDeclarativeManifold());
    live->AddDeclarativeManifold(std::make_shared<ZavDraftManifold>(&scene.factory, 0, ZavListPtrZavCellManifold{wall},
                                                                    ZavListPtrZavCellManifold{},
                                                                    ZavMathDirection(0, 0, 1), 0.0));
  }
  ZavCellManifold* At(const ZavMathPoint& point) const {
    return body->GetLiveBody()->GetCellManifold(FaceAt(body, point));
  }
  // Besides its answer, the call fills data with the stamp that it found, which a test can read
  // afterwards.
  bool IsATopToKeep(const ZavListPtrZavCellManifold& manifolds) {
    return ZavfynKeepTopUtil::IsATopToKeep(&scene.factory, body, manifolds, data);
  }
  Scene scene;
  ZavBody* body;
  std::unique_ptr<ZavfynAdvancedStampData> data;
};

// An edit with a companion that copies its input.
class Copier : public ZavRiloShapeExtTopOperator {
 public:
  using ZavRiloShapeExtTopOperator::ZavRiloShapeExtTopOperator;
  int RunPersistentOperator() override {
    SetPersistentResultBody(GetPersistentCellInfra()->DuplicatePersistentBody(GetInputPersistentBody()));
    return 0;
  }
  void GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>&) override {}
  // Records the cells it was asked about and offers another copier on the same input and
  // infrastructure. That companion has hasBrother at false, so the chain ends with it. Without a
  // companion it returns null and leaves asked untouched.
  std::unique_ptr<ZavRiloShapeOperator> ComputeBrotherOperator(const ZavListPtrZavCell& cells,
                                                               std::unique_ptr<ZavHoxJournalList>&) override {
    if (!hasBrother) return nullptr;
    asked = cells;
    return std::make_unique<ZavRiloShapeOperator>(
        GetFactory(), ZavTopData(),
        std::make_unique<Copier>(GetFactory(), GetInputPersistentBodies(), GetSoftwareConfiguration(), GetLiveInfra()));
  }
  bool hasBrother = false;
  ZavListPtrZavCell asked;
};

}  // namespace

TEST(Stamps, TheTopIsKeptWhenAnEditReachesBeyondOneEnd) {
  Stamp stamp({{100, 30, 40}});
  ZavCellManifold *top = stamp.At({50, 30, 40}), *side = stamp.At({50, 60, 20});
  // The edit takes in the top and a neighbouring wall but not the fillet, and this is the one
  // selection here for which the top is kept.
  EXPECT_TRUE(stamp.IsATopToKeep({top, side}));
  ASSERT_TRUE(stamp.data);
  EXPECT_EQ(stamp.data->GetTopFaces(), ZavListPtrZavFace{FaceAt(stamp.body, {50, 30, 40})});
  EXPECT_EQ(stamp.data->GetRims().size(), 1u);
  EXPECT_FALSE(stamp.IsATopToKeep({top})) << "the top itself moves";
  // The point lies on the fillet of radius 5 around x = 95, z = 35, about halfway along its arc.
  EXPECT_FALSE(stamp.IsATopToKeep({top, stamp.At({98.5, 30, 38.5})})) << "a fillet is edited";
  EXPECT_FALSE(stamp.IsATopToKeep({side})) << "no stamp there";
  Stamp bothEnds({{100, 30, 40}, {100, 30, 0}});
  // With both ends of the wall rounded and both end faces edited, there is no end left to hold on
  // to.
  EXPECT_FALSE(bothEnds.IsATopToKeep({bothEnds.At({50, 30, 40}), bothEnds.At({50, 30, 0})}));
}

TEST(Stamps, TheirShapeFollowsTheEditOfTheirTop) {
  Stamp stamp({{100, 30, 40}});
  ZavRiloInfra infra(stamp.scene.factory, &stamp.scene.configuration);
  ZavPersistentBody* input = infra.AppendInputBody(stamp.body);
  auto made = std::make_unique<Copier>(&stamp.scene.factory, ZavListPtrZavPersistentBody{input},
                                       &stamp.scene.configuration, infra);
  Copier& edit = *made;
  // Never run here. It just owns the edit, which the follower update then asks directly.
  ZavRiloShapeOperator op(&stamp.scene.factory, ZavTopData(), std::move(made));

  auto follower = std::make_unique<ZavJexAdvancedStampFollower>(nullptr, input, &infra);
  ZavJexAdvancedStampFollower& waiting = *follower;
  // The same number is passed to the update below, which is how the follower is matched to the
  // edit.
  waiting.SetNumOperatorIdForFollowers(3);
  waiting.SetAdvancedStampNavigator(std::make_shared<ZavAdvancedStampNavigator>(
      ZavListPtrZavCellManifold{stamp.At({50, 30, 40})}, ZavListPtrZavCellManifold{}, ZavListPtrZavCellManifold{}));
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers;
  followers.push_back(std::move(follower));
  infra.AddContextualFeatureFollowers(std::move(followers));

  infra.InputShapeUpdateInAdvancedStampFollowers(&edit, 3);
  // Without a companion there is nothing to take a new shape from, so the follower stays as it
  // was.
  EXPECT_EQ(waiting.GetNewInputShapePBody(), nullptr);
  edit.hasBrother = true;
  infra.InputShapeUpdateInAdvancedStampFollowers(&edit, 3);
  EXPECT_NE(waiting.GetNewInputShapePBody(), nullptr);
  // The companion was asked for the faces of the stamp's top and not for the whole body.
  EXPECT_EQ(edit.asked, ZavListPtrZavCell{FaceAt(stamp.body, {50, 30, 40})});
}

// The library reads this switch as it is loaded, hence the process of its own.
TEST(StampsDeathTest, AreEditedAsAWholeWhereThatIsSwitchedOn) {
  // In this style GoogleTest starts the test program again for the child instead of just forking
  // it. The library is thus loaded anew, with the variable set below already in the environment.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  setenv("WQX_AdvancedStamp", "3", 1);
  const auto edit = [] {
    Scene scene;
    // The boss measures 20 x 20 x 10, so the body holds 120000 + 4000.
    ZavBody* body = scene.Joined(scene.Block(100, 60, 20), scene.Block({30, 20, 20}, {50, 40, 30}));
    ZavFace *top = FaceAt(body, {40, 30, 30}), *side = FaceAt(body, {50, 30, 25});
    const auto volume = [&](ZavRiloShapeOperator& op) {
      op.SetDRepBehavior(&scene.behavior);
      // A failed run counts as volume 0 and so shows up as a failed comparison.
      return op.Run() == 0 ? Volume(op.GetResult()) : 0;
    };
    auto thicker = ZavCreateRiloShapeThicknessFaceOpe(scene.factory, scene.topData, *body, {top}, 1);
    // Only the top is passed, yet the boss grows by 1 on its four walls too: 22 * 22 * 11. The
    // second value, 24 * 24 * 12, is measured from the original boss and not from the first
    // result.
    EXPECT_NEAR(volume(*thicker), 120000 + 22 * 22 * 11, 1e-3);
    thicker->SetThicknessValue(2);
    EXPECT_NEAR(volume(*thicker), 120000 + 24 * 24 * 12, 1e-3);
    auto moved = ZavCreateRiloShapeTransformFaceOpe(scene.factory, scene.topData, *body, {side}, By(5, 0),
                                                    ZavRiloShapeRevolPrismMode_None);
    // The volume is unchanged, so the whole boss has shifted by 5. Moving the one wall alone would
    // widen it to 25 and give 125000.
    EXPECT_NEAR(volume(*moved), 124000, 1e-3);
    auto along = ZavCreateRiloShapeVariationalTransformCellOpe(&scene.factory, &scene.topData, body, {side}, By(5, 0));
    EXPECT_NEAR(volume(*along), 124000, 1e-3);
    // Failed expectations in the child are not seen by the parent, so they are passed on as exit
    // code 1.
    std::exit(testing::Test::HasFailure());
  };
  EXPECT_EXIT(edit(), testing::ExitedWithCode(0), "");
  // Keeps the switch from reaching processes that later tests start.
  unsetenv("WQX_AdvancedStamp");
}
