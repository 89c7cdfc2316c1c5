// Faces with a round border, bulged.

#include <gtest/gtest.h>

#include <cmath>

#include "RecordToRead.h"
#include "Solids.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavError.h"
#include "ZavRiloShapeCircularShapeOpe.h"

namespace {

class Caps : public testing::Test {
 protected:
  std::unique_ptr<ZavRiloShapeCircularShapeOpe> On(ZavBody* body, const ZavMathPoint& face, double value,
                                                   bool height = true) {
    auto op =
        ZavCreateRiloShapeCircularShapeOpe(scene.factory, scene.topData, *body, {FaceAt(body, face)}, value, height);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  void Expect(ZavRiloShapeOperator& op, double volume, int faces) {
    ASSERT_EQ(op.Run(), 0) << op.GetLastErrorText();
    EXPECT_NEAR(Volume(op.GetResult()), volume, 0.01);
    EXPECT_EQ(FaceCount(op.GetResult()), faces);
    EXPECT_TRUE(IsValid(op.GetResult()));
  }
  Scene scene;
  ZavBody* rod = scene.Cylinder(0, 0, 10, 40);
};

TEST_F(Caps, HaveTheHeightOrTheRadiusThatIsAsked) {
  const struct {
    double value;
    bool height;
    double volume;
  } cases[] = {{5, true, 13417.219}, {-5, true, 11715.523}, {12.5, false, 13417.219}, {0, true, 12566.371}};
  for (const auto& [value, height, volume] : cases) {
    SCOPED_TRACE(value);
    Expect(*On(rod, {0, 0, 40}, value, height), volume, 4);
  }
}

TEST_F(Caps, CanBeEditedAgain) {
  const auto op = On(rod, {0, 0, 40}, 5);
  Expect(*op, 13417.219, 4);
  EXPECT_EQ(op->GetHeightValue(), 5);
  EXPECT_THROW(op->SetRadiusValue(20), ZavError) << "it has a height";
  op->SetHeightValue(4);
  Expect(*op, 13228.200, 4);
  Expect(*On(op->GetResult(), {0, 0, 44}, 0), 12566.371, 4);
}

TEST_F(Caps, AreLowerThanHalfASphere) {
  for (const auto& [value, height] : {std::pair{10.5, true}, {10., true}, {-10., true}, {10., false}, {9., false}}) {
    const auto op = On(rod, {0, 0, 40}, value, height);
    EXPECT_NE(op->Run(), 0);
    EXPECT_FALSE(op->GetResult());
    EXPECT_EQ(op->GetLastError()->GetKey(), "TopOpInLiveCircularShapeOpe_ERR_8446");
    EXPECT_EQ(op->GetLastErrorCells(), ZavListPtrZavCell{FaceAt(rod, {0, 0, 40})});
  }
  ZavBody* block = scene.Block(10, 10, 10);
  EXPECT_NE(On(block, {5, 5, 10}, 1)->Run(), 0) << "no round border";
}

TEST_F(Caps, TakeTheFilletOfTheirBorderAlong) {
  ZavBody* round = scene.Filleted(rod, {{10, 0, 40}}, 1);
  const auto op = On(round, {0, 0, 40}, 5);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_FALSE(op->GetLastWarning());
  EXPECT_EQ(FaceCount(op->GetResult()), FaceCount(round));
  EXPECT_GT(Volume(op->GetResult()), 13417.219 - 60);
  EXPECT_LT(Volume(op->GetResult()), 13417.219);
}

TEST_F(Caps, OfOneInstanceAreMadeOnAll) {
  ZavBody* plate = scene.Block(120, 40, 10);
  for (const double x : {20, 55, 90}) plate = scene.Joined(plate, scene.Cylinder(x, 20, 10, 25));
  const auto recogniser =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, plate, ZavDRepBehavior::Patterns);
  ASSERT_EQ(recogniser->Run(), 0);
  plate = recogniser->GetResult();
  const double before = Volume(plate);
  Expect(*On(plate, {55, 20, 25}, 5), before + 3 * 850.848, FaceCount(plate));
}

TEST_F(Caps, AreRecorded) {
  ZavMathStream record;
  On(rod, {0, 0, 40}, 5)->WriteInput(record);
  EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeCircularShape), 13417.219, 0.01);
  EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeCircularShape, 2), 8 * 13417.219, 0.1);
}

}  // namespace
