#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavDeclOpFactory.h"
#include "ZavDeclarativeContext.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeFilletOpe.h"

namespace {

class Ribbons : public testing::Test {
 protected:
  std::unique_ptr<ZavRiloShapeFilletOpe> Fillet(ZavBody* body, const std::vector<std::pair<EdgeAt, double>>& edges) {
    auto op = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, body);
    op->SetDRepBehavior(&scene.behavior);
    for (const auto& [at, radius] : edges) {
      ZavDynFilletRadius given(radius);
      EXPECT_EQ(op->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(body, {at.x, at.y, at.z})}, {&given})), S_OK);
    }
    return op;
  }
  Scene scene;
};

}  // namespace

TEST_F(Ribbons, AnUprightEdgeIsRounded) {
  ZavBody* block = scene.Block(100, 60, 40);
  auto op = Fillet(block, {{{100, 0, 20}, 5}});
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 239785.398, 0.01);
  EXPECT_EQ(FaceCount(op->GetResult()), 7);

  ZavListPtrZavBoneFillet bones;
  ZavListPtrZavDynFilletRibbon ribbons;
  ASSERT_EQ(op->GetBoneToRibbonMatching(bones, ribbons), S_OK);
  ASSERT_EQ(bones.Size(), 1);
  EXPECT_NEAR(bones[1]->GetRadius(), 5, 1e-6);
  EXPECT_TRUE(op->GetResult()->GetLiveBody()->Contains(bones[1]));
}

TEST_F(Ribbons, ALongEdgeIsBroken) {
  ZavBody* block = scene.Block(100, 60, 40);
  auto op = ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, block, {EdgeNear(block, {50, 0, 40})}, {},
                                         ZavDynChamfer_TwoLengths, 5, 5);
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 238750, 0.01);
  EXPECT_EQ(FaceCount(op->GetResult()), 7);

  ZavListPtrZavBoneChamfer bones;
  ZavListPtrZavDynChamferRibbon ribbons, asked;
  op->GetRibbons(asked);
  ASSERT_EQ(op->GetBoneToRibbonMatching(bones, ribbons), S_OK);
  EXPECT_EQ(bones.Size(), 1);
  EXPECT_EQ(ribbons, asked);
}
