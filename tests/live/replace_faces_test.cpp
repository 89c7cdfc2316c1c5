// Skins that take the place of faces.

#include <gtest/gtest.h>

#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavRiloShapeReplaceFaceOpe.h"

TEST(ReplacedFaces, TakeTheShapeOfASkinAnywhere) {
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* drilled = scene.Drilled(block, {{50, 30, 10}});
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-50, -50, -50}, {150, 110, 100})));
  const auto skin = [&](const TopoDS_Shape& shape) { return ZavBodyOf(scene.factory, shape); };
  ZavBody* slope = skin(PlaneThrough({{0, 0, 50}, {-1, 0, 10}}, around));
  ZavBody* vault = skin(CylinderThrough({{0, 30, 0}, {1, 0, 0}}, 50, around));
  const struct {
    const char* name;
    ZavBody *body, *skin;
    double volume;
    int faces;
  } cases[] = {{"slope", block, slope, 330000, 6},
               {"slope over a hole", drilled, slope, 312721.240, 8},
               {"vault", block, vault, 280875.277, 6}};
  for (const auto& [name, body, with, volume, faces] : cases) {
    SCOPED_TRACE(name);
    const auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {5, 5, 40})});
    op->SetSubstituteSkin(with);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
    EXPECT_EQ(FaceCount(op->GetResult()), faces);
    EXPECT_TRUE(IsValid(op->GetResult()));
  }
}

// The skin is copied along with the faces that it replaces.
TEST(ReplacedFaces, OfOneInstanceAreReplacedOnAll) {
  Scene scene;
  ZavBody* plate = scene.Block(120, 40, 10);
  for (const double x : {20, 55, 90}) plate = scene.Cut(plate, scene.Block({x - 5, 15, 4}, {x + 5, 25, 10}));
  const auto recogniser =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, plate, ZavDRepBehavior::Patterns);
  ASSERT_EQ(recogniser->Run(), 0);
  plate = recogniser->GetResult();
  const Bnd_Box around = BoxOf(ZavShapeOf(*plate));
  ZavBody* slope = ZavBodyOf(scene.factory, PlaneThrough({{55, 0, 3}, {-1, 0, 10}}, around));
  const auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, plate, {FaceAt(plate, {55, 20, 4})});
  op->SetSubstituteSkin(slope);
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 48000 - 3 * 700, 0.01);
  EXPECT_EQ(ZavDRepNavigator(op->GetResult()->GetLiveBody()).GetCellManifoldPatternNavigators().size(), 1u);
}
