/*
 * Replaces faces of a solid by a skin cut from another solid and checks volume and face count of
 * the result, or that the operator throws. The fixture builds the block, the skins and the
 * operator, and the tests run it. The last test projects a circle onto a skin instead.
 */
#include <gtest/gtest.h>

#include "IsSolid.h"
#include "Solids.h"
#include "ZavDynTrimSew.h"
#include "ZavTopCurveOperator.h"
#include "ZavTopOpInError.h"
#include "ZavTopSmartProject.h"
#include "ZavfynBodyUtil.h"

namespace {

class TrimSew : public testing::Test {
 protected:
  std::unique_ptr<ZavDynTrimSew> ReplaceTopBy(ZavBody* skin) {
    auto op = ZavCreateDynTrimSew(&scene.factory, &scene.topData, block);
    op->SetReplacement({top}, skin);
    return op;
  }
  ZavBody* SkinOf(const ZavBody* solid, const std::vector<ZavMathPoint>& at) {
    ZavListPtrZavCell faces;
    for (const ZavMathPoint& point : at) faces.Append(FaceAt(solid, point));
    return ZavfynBodyUtil::CreateBodyByExtract(faces, solid);
  }
  Scene scene;
  // Initialised in this order: the block needs the scene, and the top is looked up on the block.
  ZavBody* block = scene.Block(100, 60, 40);
  ZavFace* top = FaceAt(block, {50, 30, 40});
};

}  // namespace

TEST_F(TrimSew, ASkinTakesThePlaceOfAFace) {
  // The chamfer falls from y 50, z 30 to y 70, z 10. Over the block, which ends at y 60, it takes
  // a wedge of 10 · 10 / 2 · 100 = 5000 off 180000 and adds a seventh face.
  const ZavBody* larger = scene.Chamfered(scene.Block({-10, -10, 0}, {110, 70, 30}), {EdgeAt{50, 70, 30}}, 20);
  // In the last case the skin measures only 10 by 10, but its plane at 50 has to reach over the
  // whole block: 100 · 60 · 50 = 300000.
  const struct {
    const char* name;
    ZavBody* skin;
    double volume;
    int faces;
  } cases[] = {
      {"inside", SkinOf(larger, {{50, 10, 30}}), 180000, 6},
      {"with an edge", SkinOf(larger, {{50, 10, 30}, {50, 60, 20}}), 175000, 7},
      {"beyond", SkinOf(scene.Block({10, 10, 0}, {20, 20, 50}), {{15, 15, 50}}), 300000, 6},
  };
  for (const auto& [name, skin, volume, faces] : cases) {
    SCOPED_TRACE(name);
    // Otherwise FindLasts could also see images of the top from the cases before.
    scene.journal.RemoveAll();
    const auto op = ReplaceTopBy(skin);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsSolid(op->GetResult(), volume, faces));
    ZavListPtrZavGeometry images;
    scene.journal.FindLasts(top, images);
    // The five other faces of the block stay, so the rest must be images of the top.
    EXPECT_EQ(images.Size(), faces - 5);
  }
}

// Whatever the skin meets around the pocket.
TEST_F(TrimSew, TheFloorOfAPocketSinksOrRisesToASkin) {
  ZavBody* const pocket = scene.Cut(block, scene.Block({40, 20, 20}, {60, 40, 41}));
  // Inside the pocket the skin is flat up to y 30, then falls by 10 up to y 40, a wedge of 1000.
  // Moving the floor from 20 to 15 gives -5 · 400 - 1000 = -3000, to 35 gives 15 · 400 - 1000 =
  // 5000.
  for (const auto& [height, gained] : {std::pair{15., -3000.}, {35., 5000.}}) {
    const ZavBody* level = scene.Chamfered(scene.Block({-10, -10, -50}, {110, 50, height}), {{50, 50, height}}, 20);
    const auto op = ZavCreateDynTrimSew(&scene.factory, &scene.topData, pocket);
    op->SetReplacement({FaceAt(pocket, {50, 30, 20})}, SkinOf(level, {{50, 0, height}, {50, 40, height - 10}}));
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsSolid(op->GetResult(), 240000 - 8000 + gained, 12)) << height;
  }
}

TEST_F(TrimSew, ASkinOfSeveralFacesThatMissesTheSolidIsRefused) {
  const ZavBody* above = scene.Block({0, 0, 50}, {50, 50, 60});
  EXPECT_THROW(ReplaceTopBy(SkinOf(above, {{25, 25, 50}, {25, 0, 55}}))->Run(), ZavTopOpInError);
}

// The top and a side cannot both lie in a plane above: all but the end of the boss would go.
TEST_F(TrimSew, WhatStandsOutBeyondTheSkinIsNotTheSolid) {
  ZavBody* const boss = scene.Joined(block, scene.Cylinder(50, 30, 5, 10, 40));
  const auto op = ZavCreateDynTrimSew(&scene.factory, &scene.topData, boss);
  op->SetReplacement({FaceAt(boss, {10, 10, 40}), FaceAt(boss, {100, 30, 20})},
                     SkinOf(scene.Block({-100, -100, 0}, {200, 200, 43}), {{50, 30, 43}}));
  EXPECT_THROW(op->Run(), ZavTopOpInError);
}

TEST_F(TrimSew, WiresFallOnASkin) {
  const auto circle = ZavPJexCreateTopCircleCenterRadius(
      &scene.factory, &scene.topData, ZavMathPlane(ZavMathPoint(50, 30, 70), ZavMathVector(0, 0, 1)), 10);
  ASSERT_EQ(circle->Run(), 0);
  ZavBody* skin = SkinOf(block, {{50, 30, 40}});
  // The circle hangs level over a flat skin, so no direction and straight down must give the same
  // wire.
  for (const std::optional<ZavMathDirection> direction :
       {std::optional<ZavMathDirection>(), {ZavMathDirection(0, 0, -1)}}) {
    const auto op = ZavCreateTopSmartProject(&scene.factory, &scene.topData, circle->GetResult(), skin, direction);
    ASSERT_EQ(op->Run(), 0);
    ASSERT_NE(op->GetResult(), nullptr);
    EXPECT_TRUE(ZavfynBodyUtil::IsLineic(op->GetResult()));
    EXPECT_NEAR(VertexNear(op->GetResult(), {60, 30, 40})->GetPoint().DistanceTo({60, 30, 40}), 0, 1e-3);
  }
}
