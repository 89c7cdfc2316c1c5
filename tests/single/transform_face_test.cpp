#include "Solids.h"
#include "ZavDeclOpFactory.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"

#include <gtest/gtest.h>

namespace {

ZavMathTransformation Up(double z) { return ZavMathTransformation(ZavMathVector(0, 0, z)); }

class SingleTransformFace : public testing::Test {
 protected:
  std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> Move(ZavBody* body, const ZavMathPoint& face, const ZavMathTransformation& by) {
    auto op = ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, body, ZavListPtrZavFace{FaceAt(body, face)}, by);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  Scene scene;
};

}  // namespace

TEST_F(SingleTransformFace, MovesTheTopOfABlock) {
  ZavBody* block = scene.Block(100, 60, 40);
  auto op = Move(block, {50, 30, 40}, Up(10));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 300000, 0.01);
  EXPECT_EQ(FaceCount(op->GetResult()), 6);
  ZavListPtrZavGeometry images;
  scene.journal.FindLasts(FaceAt(block, {50, 30, 40}), images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(op->GetResult(), {50, 30, 50})});

  op->SetMathTransformation(Up(20));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 360000, 0.01);
}

TEST_F(SingleTransformFace, TakesBothHalvesOfAHole) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}});
  auto op = Move(plate, {25, 25, 5}, ZavMathTransformation(ZavMathVector(5, 0, 0)));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 58429.2037, 0.01);
  EXPECT_EQ(FaceCount(op->GetResult()), 10);
  EXPECT_EQ(FaceAt(op->GetResult(), {75, 25, 5}), FaceAt(plate, {75, 25, 5}));
}

TEST_F(SingleTransformFace, ARecordedMoveRunsAgainAlsoEnlarged) {
  auto op = Move(scene.Block(100, 60, 40), {50, 30, 40}, Up(10));
  ZavMathStream record;
  op->WriteInput(record);
  for (const double scale : {1.0, 2.0}) {
    ZavMathStream stream(record.GetBytes());
    const auto replay = SharedPtr<ZavDeclOpFactory>::Take(new ZavDeclOpFactory);
    stream.SetReplay(replay.get());
    auto loaded = ZavLoadRiloShapeSingleTransformFace(stream, scale);
    ASSERT_NE(loaded, nullptr);
    ASSERT_EQ(loaded->Run(), 0);
    EXPECT_NEAR(Volume(loaded->GetResult()), 300000 * scale * scale * scale, 0.01);
  }
}

TEST_F(SingleTransformFace, AMoveThatLeavesNoSolidIsRefused) {
  auto op = Move(scene.Block(100, 60, 40), {50, 30, 40}, Up(-50));
  EXPECT_NE(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), nullptr);
}
