#include <gtest/gtest.h>

#include "IsSolid.h"
#include "Solids.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavfynContext.h"
#include "ZavfynModifyFaceUtil.h"

using Util = ZavfynModifyFaceUtil;

namespace {

// Lends its infrastructure to the steps.
struct Edit : ZavPersistentExtTopOperator {
  using ZavPersistentExtTopOperator::ZavPersistentExtTopOperator;
  int RunPersistentOperator() override { return 0; }
};

class PersistentSteps : public testing::Test {
 protected:
  ZavPersistentBody* Take(ZavBody* body) { return infra.CreatePersistentBodyWithNoInfo(body); }
  ZavPersistentBody* Plane(const ZavMathPlane& plane) {
    return Take(Util::CreateBodyFromMathPlane(plane, &scene.factory, block->GetBody()));
  }

  Scene scene;
  ZavPersistentCellInfra infra{&scene.factory, &scene.configuration};
  ZavPersistentBody* block = infra.AppendInputBody(scene.Block(100, 60, 40));
  Edit edit{&scene.factory, {block}, &scene.configuration, &infra};
  ZavfynPersistentContext context{&scene.factory, &edit, &scene.configuration};
};

}  // namespace

TEST_F(PersistentSteps, CutAVolumeBySkinsAndKeepAllPieces) {
  ZavPersistentBody* halves = Util::CallCompatible(&context, block, Plane({{30, 0, 0}, {1, 0, 0}}));
  ASSERT_TRUE(halves);
  EXPECT_EQ(halves->GetBody()->GetNbCells(3), 2);
  EXPECT_TRUE(IsSolid(halves->GetBody(), 240000, 11)) << "the cut is one common face";
  ZavPersistentBody* missed = Util::CallCompatible(&context, block, Plane({{300, 0, 0}, {1, 0, 0}}));
  EXPECT_EQ(missed->GetBody()->GetNbCells(3), 1);

  ZavListPtrZavFace images;
  infra.GetPersistentFaceRepresentation(infra.CreatePersistentFace(FaceAt(block->GetBody(), {50, 30, 40}), block),
                                        halves, images);
  EXPECT_EQ(images.Size(), 2) << "the top is followed into both halves";
}

TEST_F(PersistentSteps, TrimJoinAndCloseSkins) {
  ZavPersistentBody* inside = Util::CallRelimitByVolume(block, Plane({{30, 0, 0}, {1, 0, 0}}), &context);
  EXPECT_NEAR(Area(inside->GetBody()), 2400, 0.01);
  ZavPersistentBody* rim = Util::ComputeBoundingWires(inside, &context);
  EXPECT_EQ(rim->GetBody()->GetNbCells(1), 4);

  ZavPersistentBody* open = Util::CallRemoveFacesInShell(block, {FaceAt(block->GetBody(), {50, 30, 40})}, &context);
  EXPECT_EQ(FaceCount(open->GetBody()), 5);
  EXPECT_EQ(FaceAt(open->GetBody(), {50, 30, 0}), FaceAt(block->GetBody(), {50, 30, 0}));
  EXPECT_NEAR(Volume(Util::CallCloseOperator(open, &context)->GetBody()), 240000, 0.01);

  ZavPersistentBody* pin = Take(Util::CreateBodyCylinder(ZavMathAxis({50, 30, 0}, {0, 0, 1}), 10, block->GetBody()));
  ZavPersistentBody* ring =
      Util::CallSplitShell(Plane({{0, 0, 40}, {0, 0, 1}}), pin, ZavHybSelectionMode::SecondSide, &context);
  EXPECT_NEAR(Area(ring->GetBody()), 314.159, 0.01);
}

TEST_F(PersistentSteps, RefusalsGiveNoBodyAndLeaveTheReason) {
  ZavPersistentBody* line =
      Util::CallIntersect(Plane({{30, 0, 0}, {1, 0, 0}}), Plane({{0, 30, 0}, {0, 1, 0}}), &context);
  EXPECT_EQ(line->GetBody()->GetHighestDimension(), 1);
  EXPECT_EQ(Util::CallCloseOperator(line, &context), nullptr);
  EXPECT_TRUE(infra.GetLastError());
  EXPECT_THROW(Util::CallCloseOperator(nullptr, &context), ZavError);
  EXPECT_THROW(Util::CallCloseOperator(line, nullptr), ZavError);
}

TEST_F(PersistentSteps, NormalsAgainstTheShellPointIntoTheMaterial) {
  ZavFace* top = FaceAt(block->GetBody(), {50, 30, 40});
  EXPECT_NEAR(Util::ComputeNormalVsShell(top, block->GetBody()).GetZ(), -1, 1e-9);
  ZavPersistentBody* skin = Util::CallRemoveFacesInShell(block, {FaceAt(block->GetBody(), {0, 30, 20})}, &context);
  ZavPersistentBody* turned = Util::CallInvertShellOrientation(skin, &context);
  EXPECT_EQ(Util::ComputeOrientationFaceVsShell(top, skin->GetBody()),
            -Util::ComputeOrientationFaceVsShell(top, turned->GetBody()));
  EXPECT_TRUE(Util::CheckResultWithAutoCheck(turned, block));
}
