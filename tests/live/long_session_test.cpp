#include <gtest/gtest.h>

#include "RecognisedScene.h"
#include "ZavForgetRemoved.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavRiloShapeTransformFaceOpe.h"

// Whoever tries a face in many places keeps only what is still there.
TEST(LongSession, DoesNotGrowWithEditsThatAreTakenBack) {
  RecognisedScene scene;
  ZavBody* block =
      scene.Recognised(scene.Drilled(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5), {{25, 30, 5}}));
  const double volume = Volume(block);
  const auto tryAt = [&](double distance) {
    ZavHoxJournalList journal(&scene.configuration);
    ZavTopData data(&scene.configuration, &journal);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &data, block, {FaceAt(block, {50, 0, 10})},
                                                         ZavMathTransformation(ZavMathVector(0, -distance, 0)));
    move->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(move->Run(), 0);
    ASSERT_TRUE(move->GetResult());
    EXPECT_NEAR(Volume(move->GetResult()), volume + 4000 * distance, 0.01);
    scene.factory.Remove(move->GetResult());
  };
  tryAt(1);
  EXPECT_GT(ZavForgetRemoved(scene.factory), 0u);
  const size_t before = scene.factory.GetKernel().owned.size();
  for (double distance : {2, 3, 4}) tryAt(distance);
  ZavForgetRemoved(scene.factory);
  EXPECT_EQ(scene.factory.GetKernel().owned.size(), before);
  EXPECT_EQ(ZavForgetRemoved(scene.factory), 0u);
}
