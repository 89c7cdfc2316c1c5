#include <gtest/gtest.h>

#include "FinWithRoundBacks.h"
#include "ZavMinimalRibbonFinderOpe.h"
#include "ZavfynProjectPilot.h"

// Ribbons (B) and corners (J) in the order in which they are found.
TEST(MinimalRibbons, AreThoseThatComeOffByThemselves) {
  RecognisedScene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* rounded = scene.Filleted(block, {{100, 0, 20}}, 10);
  const struct {
    const char* name;
    ZavBody* body;
    const char* found;
  } cases[] = {
      {"nothing", block, ""},
      {"one edge", scene.Filleted(block, {{50, 0, 40}}, 5), "B"},
      {"a corner", scene.Filleted(block, {{50, 0, 40}, {0, 30, 40}, {0, 0, 20}}, 5), "BJBB"},
      {"one that stops at another one", scene.Filleted(rounded, {{50, 60, 40}}, 5), "BB"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZavBody* body = scene.Recognised(each.body);
    ZavListPtrZavDeclarativeManifold features, found;
    body->GetLiveBody()->GetDeclarativeManifolds(features);
    const auto op = ZavCreateMinimalRibbonFinderOpe(&scene.factory, &scene.topData, body, features);
    for (int run = 1; run <= 2; ++run) {  // a second run starts anew
      ASSERT_EQ(op->Run(), 0);
      op->GetListOfMinimalRibbonDM(found);
      std::string kinds;
      for (ZavDeclarativeManifold* feature : found) kinds += feature->GetAsBoneFillet() ? 'B' : 'J';
      EXPECT_EQ(kinds, each.found);
    }
  }
}

// The two sides of a fin's foot go together with the corners around its backs, unless that is switched off.
TEST(MinimalRibbons, AreCompletedAtTheEndsOfWalls) {
  RecognisedScene scene;
  ZavBody* body = FinWithRoundBacks(scene);
  ZavListPtrZavDeclarativeManifold features, found;
  body->GetLiveBody()->GetDeclarativeManifolds(features);
  const auto op = ZavCreateMinimalRibbonFinderOpe(&scene.factory, &scene.topData, body, features);
  for (const char* value : {"1", "0"}) {
    const auto option = ZavScopedSwitch::Environment("ZavMinimalRibbonFinder_CompleteMinimalRibbons", value);
    ASSERT_EQ(op->Run(), 0);
    op->GetListOfMinimalRibbonDM(found);
    EXPECT_EQ(found.Size(), value[0] == '1' ? 4 : 0);
  }
}
