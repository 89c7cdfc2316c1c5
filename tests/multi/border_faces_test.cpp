/*
 * Builds a thin wall on the top skin of a block and checks to which side its thickness goes. The
 * input is recorded before a run, and a second operator is loaded from that record. Both then run
 * and must give the same volume and heights.
 */
#include <gtest/gtest.h>

#include "RecordToRead.h"
#include "Solids.h"
#include "ZavMathBox.h"
#include "ZavRiloCreateBorderFacesOpe.h"
#include "ZavfynBodyUtil.h"

// A thin wall, which turns away from what the skin is edited towards.
TEST(BorderFaces, AreMadeAroundFacesOfASkin) {
  Scene scene;
  const ZavBody* block = scene.Block(100, 60, 40);
  ZavFace* top = FaceAt(block, {50, 30, 40});
  ZavBody* sheet = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell{top}, block);
  const struct {
    ZavBody* towards;
    double low, high;
  } cases[] = {{nullptr, 40, 40.1},
               {scene.Block({0, 0, 80}, {100, 60, 90}), 39.9, 40},
               {scene.Block({0, 0, 0}, {100, 60, 10}), 40, 40.1}};
  for (const auto& [towards, low, high] : cases) {
    auto op = ZavCreateRiloCreateBorderFacesOpe(scene.factory, scene.topData, *sheet, {top}, {});
    op->SetBodyForThickDirection(towards);
    ZavMathStream record;
    op->WriteInput(record);
    RecordToRead stream(record);
    const auto again = ZavLoadRiloCreateBorderFaces(stream);
    ASSERT_TRUE(again);
    for (ZavPersistentOperator* each : {op.get(), again.get()}) {
      ASSERT_EQ(each->Run(), 0);
      const ZavBody* wall = each->GetResult();
      // The skin measures 100 by 60, so 600 stands for a thickness of 0.1, which the heights below
      // place above or under z = 40.
      EXPECT_NEAR(Volume(wall), 600, 0.01);
      EXPECT_NEAR(wall->GetBoundingBox().GetLowLimit().GetZ(), low, 0.01);
      EXPECT_NEAR(wall->GetBoundingBox().GetHighLimit().GetZ(), high, 0.01);
    }
  }
}
