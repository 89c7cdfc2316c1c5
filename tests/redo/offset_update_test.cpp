/*
 * Checks that an offset update moves the inner skin of a hollow box after its outer side, and that
 * it heeds just the followers filed under its own operator number. The box is hollowed from a
 * block, described with a shell offset linked to that block, edited on the outside, and then
 * updated twice with one follower for each skin.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavCellManifoldOffsetCreator.h"
#include "ZavDRepNavigator.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavRiloUpdateOffset.h"
#include "ZavShellOperator.h"
#include "ZavTopMoveFaces.h"

// A box with walls of 4, one side of which was moved outwards by 5 on the outside only.
TEST(OffsetUpdate, GivesWallsTheirThicknessBack) {
  constexpr int Number = 7;
  Scene scene;
  ZavRiloInfra infra(scene.factory, &scene.configuration);
  const auto run = [&](ZavTopOperator& op, ZavPersistentBody* from) { return infra.RunTopOperator(&op, {from}); };
  ZavPersistentBody* block = infra.AppendInputBody(scene.Block(60, 40, 20));
  ASSERT_EQ(infra.CreateManifolds(block, nullptr, nullptr), S_OK);
  ZavShellOperator hollow(&scene.factory, &scene.topData, block->GetBody(), 0, 4);
  hollow.SetOpenings({FaceAt(block->GetBody(), {30, 20, 20})});
  ZavPersistentBody* box = run(hollow, block);
  ZavCellManifoldOffsetCreator agent({0, 4}, &infra);
  agent.SetLinkedObject(block);
  agent.mode = ZavCellManifoldOffsetCreator::Shell;
  ZavRiloInfra::ManifoldCreation how;
  how.references = {block};
  how.extraAgents = {&agent};
  ASSERT_EQ(infra.CreateManifolds(box, nullptr, nullptr, how), S_OK);

  // The shell ran with the same topData, so the journal is emptied to keep its entries apart from
  // those of the move.
  scene.journal.RemoveAll();
  ZavTopMoveFaces move(&scene.factory, &scene.topData, box->GetBody());
  move.Append(ZavListPtrZavFace{FaceAt(box->GetBody(), {60, 20, 10})}, ZavMathTransformation(ZavMathVector(5, 0, 0)));
  ZavPersistentBody* moved = run(move, box);
  ASSERT_TRUE(moved);

  auto offsets = ZavDRepNavigator(box->GetBody()->GetLiveBody()).GetCellManifoldOffsetNavigators();
  ASSERT_EQ(offsets.size(), 1u);
  const std::shared_ptr<ZavCellManifoldOffsetNavigator> offset = std::move(offsets[0]);
  // The foreign number goes first. Nothing in this loop clears followers, so in the other order
  // those under Number could still take effect in the second round.
  for (const int number : {Number + 1, Number}) {
    std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers;
    for (const short skin : {0, 1}) {
      auto follower =
          std::make_unique<ZavRiloOffsetFollower>(offset->GetNetworkGroup(), offset->GetSkin(skin), skin, box, &infra);
      follower->SetOffsetNavigator(offset);
      follower->SetNumOperatorIdForFollowers(number);
      followers.push_back(std::move(follower));
    }
    infra.AddContextualFeatureFollowers(std::move(followers));
    ZavRiloUpdateOffset update(scene.topData, moved, &infra.GetFollowerStructures().offset, infra, Number, nullptr);
    ASSERT_EQ(update.RunOperator(), 0);
    ASSERT_TRUE(update.GetResultPersistentBody());
    // The move makes the outside 65 long. A cavity of 57 leaves a wall of 4 again, while an
    // untouched one of 52 leaves 9. The cavity is 32 wide, and 16 deep because the top is open.
    const double inside = number == Number ? 57 : 52;  // followers of other edits do not count
    EXPECT_NEAR(Volume(update.GetResultPersistentBody()->GetBody()), 65 * 40 * 20 - inside * 32 * 16, 0.01);
  }
}
