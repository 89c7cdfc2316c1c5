#include <gtest/gtest.h>

#include <numbers>

#include "Solids.h"
#include "ZavDRepNavigator.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

ZavMathTransformation By(double x, double y, double z) {
  return ZavMathTransformation(ZavMathVector(x, y, z));
}

// What becomes of faces that do more than move: they fill their way, or are copied.
class MovedFaces : public testing::Test {
 protected:
  std::unique_ptr<ZavRiloShapeTransformFaceOpe> Move(
      ZavBody* body, const std::vector<ZavMathPoint>& points, const ZavMathTransformation& by,
      ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None) {
    ZavListPtrZavFace faces;
    for (const ZavMathPoint& point : points) faces.Append(FaceAt(body, point));
    auto op = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, faces, by, mode);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  Scene scene;
};

}  // namespace

TEST_F(MovedFaces, APocketIsCopiedTwiceToTheSide) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 10), scene.Block({10, 10, 5}, {20, 20, 15}));
  const std::vector<ZavMathPoint> pocket{{15, 15, 5}, {10, 15, 7}, {20, 15, 7}, {15, 10, 7}, {15, 20, 7}};
  auto op = Move(plate, pocket, By(25, 0, 0));
  op->SetNbDuplicatedInstances(2, false);
  ASSERT_EQ(op->Run(), 0);
  ZavBody* result = op->GetResult();
  EXPECT_NEAR(Volume(result), 60000 - 3 * 500, 0.01);
  EXPECT_EQ(FaceCount(result), 6 + 3 * 5);
  // The journal names copies as copies; the copied faces themselves stay.
  ZavFace* floor = FaceAt(plate, {15, 15, 5});
  EXPECT_EQ(FaceAt(result, {15, 15, 5}), floor);
  ZavListPtr<ZavHoxJournalItem> items;
  scene.journal.SearchReportsAbout(floor, items);
  ZavListPtrZavGeometry copies;
  for (const ZavHoxJournalItem* item : items) {
    EXPECT_EQ(item->GetType(), ZavJournal_Creation);
    copies.AppendIfAbsent(item->GetLastObjs());
  }
  EXPECT_TRUE(copies.IsSameSet({FaceAt(result, {40, 15, 5}), FaceAt(result, {65, 15, 5})}));
}

TEST_F(MovedFaces, CopiesBecomeAPatternWhenTheCallerAsks) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{15, 30, 5}});
  auto op = Move(plate, {{15, 35, 5}, {15, 25, 5}}, By(25, 0, 0));
  op->SetNbDuplicatedInstances(2, true);
  ZavListPtrZavBody before, after;
  scene.factory.GetBodies(before);
  ASSERT_EQ(op->Run(), 0);
  ZavBody* row = op->GetResult();
  EXPECT_NEAR(Volume(row), 60000 - 3 * 250 * std::numbers::pi, 0.01);
  const auto patterns = ZavDRepNavigator(row->GetLiveBody()).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 1u);
  EXPECT_EQ(patterns[0]->GetNumberOfInstances(), 3);
  EXPECT_EQ(patterns[0]->GetInstanceOf(FaceAt(row, {70, 30, 5})), 2);
  op.reset();
  scene.factory.GetBodies(after);
  ASSERT_NE(patterns[0]->GetReferenceLiveBody(), nullptr);
  EXPECT_TRUE(after.Difference(before).IsSameSet({row, patterns[0]->GetReferenceLiveBody()->GetBody()}));
}

// A plain move would let the leaning neighbours run on; these fill the gap straight.
TEST_F(MovedFaces, FillTheGapAndLeaveTheirNeighbours) {
  ZavBody* block = scene.Block(100, 60, 40);
  const struct {
    const char* name;
    ZavRiloShapeRevolPrismMode mode;
    ZavMathTransformation move;
    double volume;
  } cases[] = {
      {"prism", ZavRiloShapeRevolPrismMode_Prism, By(0, 0, 10), 300000},
      {"prism into the solid", ZavRiloShapeRevolPrismMode_Prism, By(0, 0, -10), 180000},
      {"turn about the edge at x = 0", ZavRiloShapeRevolPrismMode_Revolution,
       ZavMathTransformation(ZavMathLine({0, 0, 40}, {0, -1, 0}), std::numbers::pi / 2),
       240000 + 6000 * 50 * std::numbers::pi / 2},
  };
  for (const auto& it : cases) {
    auto op = Move(block, {{50, 30, 40}}, it.move, it.mode);
    ASSERT_EQ(op->Run(), 0) << it.name;
    EXPECT_NEAR(Volume(op->GetResult()), it.volume, 0.01) << it.name;
    ZavListPtrZavGeometry images;
    scene.journal.FindLasts(FaceAt(block, {50, 30, 40}), images);
    EXPECT_EQ(images.Size(), 1) << it.name;
  }
}
