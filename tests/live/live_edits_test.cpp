#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavDeclOpFactory.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

ZavMathTransformation By(double x, double y, double z) {
  return ZavMathTransformation(ZavMathVector(x, y, z));
}

// What users do: pick a face of a solid, move it, look at the result.
class LiveEdits : public testing::Test {
 protected:
  std::unique_ptr<ZavRiloShapeTransformFaceOpe> Move(ZavBody* body, const ZavMathPoint& face,
                                                     const ZavMathTransformation& by) {
    auto op = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                 ZavListPtrZavFace{FaceAt(body, face)}, by);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  Scene scene;
};

}  // namespace

TEST_F(LiveEdits, TheSameOperatorRunsAgainWithAnotherDistance) {
  ZavBody* block = scene.Block(100, 60, 40);
  auto op = Move(block, {50, 30, 40}, By(0, 0, 10));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 300000, 0.01);
  op->SetMathTransformation(By(0, 0, 20));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 360000, 0.01);
  EXPECT_NEAR(Volume(block), 240000, 0.01);
}

TEST_F(LiveEdits, OfTwoSeparateBlocksOnlyTheTouchedOneChanges) {
  ZavBody* both = scene.Joined(scene.Block({0, 0, 0}, {10, 10, 10}), scene.Block({20, 0, 0}, {30, 10, 10}));
  auto op = Move(both, {30, 5, 5}, By(5, 0, 0));
  ASSERT_EQ(op->Run(), 0);
  ZavBody* result = op->GetResult();
  EXPECT_NEAR(Volume(result), 2500, 0.01);
  EXPECT_EQ(result->GetNbDomains(), 2);
  EXPECT_EQ(FaceCount(result), 12);
  ZavListPtrZavDomain domains;
  FaceAt(both, {0, 5, 5})->GetBoundedDomains(both, domains);
  ASSERT_EQ(domains.Size(), 1);
  ZavListPtrZavCell untouched;
  domains[1]->GetCells(untouched);
  for (const ZavCell* cell : untouched) {
    ZavListPtr<ZavHoxJournalItem> items;
    scene.journal.SearchReportsAbout(cell, items);
    EXPECT_TRUE(items.IsEmpty());
    EXPECT_TRUE(result->Contains(cell));
  }
}

TEST_F(LiveEdits, ARecordRunsAgainAlsoEnlarged) {
  auto op = Move(scene.Block(100, 60, 40), {50, 30, 40}, By(0, 0, 10));
  ZavMathStream record;
  op->WriteInput(record);
  for (const double scale : {1.0, 2.0}) {
    ZavMathStream stream(record.GetBytes());
    const auto replay = SharedPtr<ZavDeclOpFactory>::Take(new ZavDeclOpFactory);
    stream.SetReplay(replay.get());
    auto loaded = ZavLoadRiloShapeTransformFace(stream, scale);
    ASSERT_NE(loaded, nullptr);
    ASSERT_EQ(loaded->Run(), 0);
    EXPECT_NEAR(Volume(loaded->GetResult()), 300000 * scale * scale * scale, 0.01);
  }
}

// The features around a face live through its move.
TEST_F(LiveEdits, FeaturesAroundTheFaceAreRebuilt) {
  ZavBody* block = scene.Block(100, 60, 40);
  const EdgeAt top{50, 0, 40}, upright{0, 0, 20};
  const struct {
    const char* name;
    ZavBody* body;
    ZavMathPoint face;
    ZavMathTransformation move;
    double volume;
    int faces;
  } cases[] = {
      {"fillet beside the face", scene.Filleted(block, {top}, 5), {50, 0, 10}, By(0, -10, 0), 279463.495, 7},
      {"chamfer beside the face", scene.Chamfered(block, {top}, 5), {50, 0, 10}, By(0, -10, 0), 278750, 7},
      {"rounded corner",
       scene.Filleted(block, {top, upright, {0, 30, 40}}, 5),
       {50, 30, 40},
       By(0, 0, 10),
       298894.266,
       10},
      {"hole moved in a plate",
       scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}}),
       {30, 30, 5},
       By(5, 0, 0),
       58429.204,
       10},
      {"tangent chain over an upright fillet",
       scene.Filleted(scene.Filleted(block, {upright}, 10), {top, {0, 30, 40}, {3, 3, 40}}, 3),
       {50, 0, 10},
       By(0, -10, 0),
       278823.575,
       10},
  };
  for (const auto& it : cases) {
    auto op = Move(it.body, it.face, it.move);
    EXPECT_EQ(op->Run(), 0) << it.name;
    ZavBody* result = op->GetResult();
    if (!result) {
      ADD_FAILURE() << it.name << ": no result";
      continue;
    }
    EXPECT_NEAR(Volume(result), it.volume, 0.01) << it.name;
    EXPECT_EQ(FaceCount(result), it.faces) << it.name;
  }
}
