#include <gtest/gtest.h>

#include "Solids.h"
#include "SweepRules.h"
#include "ZavfynSweepabilityCheckerOpe.h"

static int NbDirections(Scene& scene, ZavBody* body) {
  const auto checker = ZavCreatefynSweepabilityCheckerOpe(&scene.factory, scene.topData, *body);
  checker->SetComputeSweepDirections(true);
  EXPECT_EQ(checker->Run(), 0);
  const int count = checker->GetSweepableBody()->GetNbSweepDirections();
  EXPECT_EQ(checker->GetSweepability(), count > 0);
  return count;
}

TEST(SweepableSolids, AreToldApart) {
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 20);
  struct {
    const char* name;
    ZavBody* body;
    int directions;
  } const cases[] = {
      {"block", block, 6},
      {"L-bracket", scene.Cut(scene.Block(100, 50, 100), scene.Block({20, -1, 20}, {101, 51, 101})), 2},
      {"plate with hole", scene.Drilled(block, {{50, 30, 10}}), 2},
      {"cylinder", scene.Cylinder(0, 0, 10, 30), 2},
      {"block with a rounded upright edge", scene.Filleted(block, {{0, 0, 10}}, 5), 2},
      {"plate with boss", scene.Joined(scene.Block(100, 100, 20), scene.Cylinder(50, 50, 20, 30, 20)), 0},
      {"stepped shaft", scene.Joined(scene.Cylinder(0, 0, 20, 40), scene.Cylinder(0, 0, 10, 30, 40)), 0},
      {"blind hole", scene.Cut(block, scene.Cylinder(50, 30, 10, 20, 10)), 0},
      {"rounded rim", scene.Filleted(block, {{50, 0, 20}, {50, 60, 20}, {0, 30, 20}, {100, 30, 20}}, 3), 0},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    EXPECT_EQ(NbDirections(scene, each.body), each.directions);
    EXPECT_EQ(SweepsByTheRules(each.body).size(), each.directions);
  }
}
