/*
 * Runs modelling steps on persistent bodies, where faces can be followed from step to step. The
 * fixture ties a scene, an infrastructure, an edit and a context together, and the steps reach the
 * first three through the context. The result of one step often feeds the next, and volumes, areas
 * and cell counts are compared with values worked out by hand.
 */
#include <gtest/gtest.h>

#include "IsSolid.h"
#include "Solids.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavRelimitByVolume.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"
#include "ZavfynModifyFaceUtil.h"

using Util = ZavfynModifyFaceUtil;

namespace {

// Lends its infrastructure to the steps.
struct Edit : ZavPersistentExtTopOperator {
  using ZavPersistentExtTopOperator::ZavPersistentExtTopOperator;
  // The tests call the steps themselves, so the edit has nothing to run and reports success.
  int RunPersistentOperator() override { return 0; }
};

class PersistentSteps : public testing::Test {
 protected:
  ZavPersistentBody* Take(ZavBody* body) { return infra.CreatePersistentBodyWithNoInfo(body); }
  ZavPersistentBody* Plane(const ZavMathPlane& plane) {
    return Take(Util::CreateBodyFromMathPlane(plane, &scene.factory, block->GetBody()));
  }

  // The order of these members counts: they are set up from top to bottom, and each later one uses
  // earlier ones.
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
  // Each half has 5 outer faces, and the cut is counted once: 5 + 5 + 1 = 11.
  EXPECT_TRUE(IsSolid(halves->GetBody(), 240000, 11)) << "the cut is one common face";
  // A plane at x = 300 misses the block, which then comes back with its one volume, not as null.
  ZavPersistentBody* missed = Util::CallCompatible(&context, block, Plane({{300, 0, 0}, {1, 0, 0}}));
  EXPECT_EQ(missed->GetBody()->GetNbCells(3), 1);

  ZavListPtrZavFace images;
  infra.GetPersistentFaceRepresentation(infra.CreatePersistentFace(FaceAt(block->GetBody(), {50, 30, 40}), block),
                                        halves, images);
  EXPECT_EQ(images.Size(), 2) << "the top is followed into both halves";
}

TEST_F(PersistentSteps, CutOneVolumeOfSeveral) {
  ZavPersistentBody* slices = Util::CallCompatible(&context, block, Plane({{30, 0, 0}, {1, 0, 0}}));
  slices = Util::CallCompatible(&context, slices, Plane({{60, 0, 0}, {1, 0, 0}}));
  ZavListPtrZavPersistentBody before, after;
  ZavfynBodyUtil::GetMonoVolumePBodyList(slices, before);
  ASSERT_EQ(before.Size(), 3);
  // The slices are 30, 30 and 40 wide, or 72000, 72000 and 96000. Looking for the largest finds
  // the one beyond x = 60, whatever order the list has.
  ZavPersistentBody* last = before[3];
  for (ZavPersistentBody* each : before)
    if (Volume(each->GetBody()) > Volume(last->GetBody())) last = each;
  // Trimming the plane to that slice gives 40 x 40 = 1600, so the cutter ends at its walls and
  // spares the other slices.
  ZavPersistentBody* cutter = Util::CallRelimitByVolume(last, Plane({{0, 30, 0}, {0, 1, 0}}), &context);
  EXPECT_NEAR(Area(cutter->GetBody()), 1600, 0.01);

  ZavPersistentBody* cut = Util::CallCompatible(&context, slices, cutter);
  ASSERT_TRUE(cut);
  ZavfynBodyUtil::GetMonoVolumePBodyList(cut, after);
  std::vector<double> volumes;
  for (const ZavPersistentBody* each : after) volumes.push_back(Volume(each->GetBody()));
  std::sort(volumes.begin(), volumes.end());
  ASSERT_EQ(volumes.size(), 4);
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(volumes[i], i < 2 ? 48000 : 72000, 0.01);
  ZavListPtrZavCell volumesBefore, volumesAfter;
  slices->GetBody()->GetAllCells(3, volumesBefore), cut->GetBody()->GetAllCells(3, volumesAfter);
  // The middle slice keeps its volume but not its identity, since the cut divides the wall at x =
  // 60 that it shares.
  EXPECT_EQ(volumesBefore.Intersection(volumesAfter).Size(), 1) << "the first slice is still the same object";
}

TEST_F(PersistentSteps, LeaveOutWhatASkinHasOnTheFacesOfAVolume) {
  ZavBody* plate = scene.Joined(scene.Block(100, 100, 20), scene.Cylinder(50, 50, 20, 30, 20));
  // The plane lies on the upper face of the plate, and what runs along that face does not count as
  // inside. The disc under the boss remains, pi * 400 = 1256.637.
  ZavBody* foot = Util::CreateBodyFromMathPlane({{0, 0, 20}, {0, 0, 1}}, &scene.factory, plate);
  const auto trim = ZavCreateRelimitByVolume(&scene.factory, &scene.topData, foot, plate);
  trim->SetMode(ZavRelimitMode::Inside);
  ASSERT_EQ(trim->Run(), 0);
  EXPECT_NEAR(Area(trim->GetResult()), 1256.637, 0.01);
  ASSERT_EQ(trim->GetBorder().Size(), 2);
  for (const auto& [edge, faces] : trim->GetBorder()) EXPECT_EQ(faces.Size(), 2) << "the boss and the plate meet there";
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
  // Of the plane at z = 40 the part within the pin is kept, pi * 100 in area.
  ZavPersistentBody* ring =
      Util::CallSplitShell(Plane({{0, 0, 40}, {0, 0, 1}}), pin, ZavHybSelectionMode::SecondSide, &context);
  EXPECT_NEAR(Area(ring->GetBody()), 314.159, 0.01);
}

TEST_F(PersistentSteps, RefusalsGiveNoBodyAndLeaveTheReason) {
  ZavPersistentBody* line =
      Util::CallIntersect(Plane({{30, 0, 0}, {1, 0, 0}}), Plane({{0, 30, 0}, {0, 1, 0}}), &context);
  EXPECT_EQ(line->GetBody()->GetHighestDimension(), 1);
  // A line cannot be closed to a volume: the step returns null, and the reason is kept by the
  // infrastructure. Missing arguments throw instead.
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
  // The top belongs to both skins. Inverting the shell swaps its sense, so the two answers have
  // opposite signs.
  EXPECT_EQ(Util::ComputeOrientationFaceVsShell(top, skin->GetBody()),
            -Util::ComputeOrientationFaceVsShell(top, turned->GetBody()));
  EXPECT_TRUE(Util::CheckResultWithAutoCheck(turned, block));
}
