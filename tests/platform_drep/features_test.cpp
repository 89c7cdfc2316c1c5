#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldsManager.h"
#include "ZavLiveBody.h"
#include "ReintersectKernel.h"
#include "ZavRecognizers.h"

#include <gtest/gtest.h>

namespace {

class Features : public testing::Test {
 protected:
  ZavBody* Recognised(ZavBody* body) {
    std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, body));
    EXPECT_EQ(op->Run(), 0);
    return op->GetResult();
  }
  ZavBoneFillet* FilletAt(const ZavBody* body, const ZavMathPoint& at) {
    ZavDeclarativeManifold* feature = body->GetLiveBody()->GetDeclarativeManifold(FaceAt(body, at));
    return feature ? feature->GetAsBoneFillet() : nullptr;
  }
  Scene scene;
};

}  // namespace

TEST_F(Features, AFilletedCornerHasThreeBonesAndTheirJoint) {
  ZavBody* plain = scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}, EdgeAt{100, 30, 40}, EdgeAt{100, 0, 20}}, 5);
  ZavBody* body = Recognised(plain);
  EXPECT_EQ(FaceAt(body, {50, 30, 0}), FaceAt(plain, {50, 30, 0})) << "the cells stay the same";

  ZavJointFillet* joint = body->GetLiveBody()->GetDeclarativeManifold(FaceAt(body, {98, 2, 38}))->GetAsJointFillet();
  ASSERT_NE(joint, nullptr);
  ZavListPtrZavCellManifold bones;
  std::vector<int> types;
  joint->GetAdjacentBones(bones, types);
  EXPECT_EQ(bones.Size(), 3);
  for (const ZavMathPoint& at : {ZavMathPoint(50, 1, 39), ZavMathPoint(99, 30, 39), ZavMathPoint(99, 1, 20)}) {
    ZavBoneFillet* bone = FilletAt(body, at);
    ASSERT_NE(bone, nullptr);
    EXPECT_NEAR(bone->GetRadius(), 5, 1e-6);
    EXPECT_EQ(bone->GetDefinition().convexity, 1);
    ZavListPtrZavCellManifold first, second;
    bone->GetSupports(first, second);
    EXPECT_EQ(first.Size() + second.Size(), 2);
    ZavListPtr<ZavJointFillet> joints;
    bone->GetJoints(body->GetLiveBody(), joints);
    EXPECT_TRUE(joints.Contains(joint));
  }
}

TEST_F(Features, TheFilletThatRunsOverAnotherIsTheLaterOne) {
  ZavBody* first = scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5);
  ZavBody* body = Recognised(scene.Filleted(first, {EdgeAt{100, 30, 40}}, 3));
  EXPECT_NEAR(Volume(body), 239276.532, 0.01);
  ZavBoneFillet* five = FilletAt(body, {50, 1, 39});
  ZavBoneFillet* three = FilletAt(body, {99.5, 30, 39.5});
  ASSERT_TRUE(five && three);
  EXPECT_TRUE(three->WasBuiltAfter(five));
  EXPECT_FALSE(five->WasBuiltAfter(three));
}

TEST_F(Features, HalvesOfAHoleAreOneManifold) {
  ZavBody* body = Recognised(scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}}));
  const ZavLiveBody* live = body->GetLiveBody();
  EXPECT_EQ(live->GetCellManifold(FaceAt(body, {25, 25, 5})), live->GetCellManifold(FaceAt(body, {25, 35, 5})));
  EXPECT_NE(live->GetCellManifold(FaceAt(body, {25, 25, 5})), live->GetCellManifold(FaceAt(body, {75, 25, 5})));
}

TEST_F(Features, AnEditSharesWhatItLeavesAloneAndReportsWhatNoLongerFits) {
  ZavBody* before = Recognised(scene.Drilled(scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5), {{30, 30, 8}}));
  ZavHoxJournalList journal, manifolds;
  gp_Trsf outwards;
  outwards.SetTranslation({10, 0, 0});
  const KernelResult moved = MoveFaces(ZavShapeOf(*before), {ZavFaceOf(*FaceAt(before, {100, 30, 20}))}, outwards);
  ZavBody* after = ZavReportResult(scene.factory, moved, {before}, &journal);
  ZavCellManifoldsManager manager(after, {before}, &journal);
  ASSERT_EQ(manager.CreateImageManifolds(&manifolds), S_OK);

  const ZavMathPoint hole(30, 22, 20);
  EXPECT_EQ(after->GetLiveBody()->GetDeclarativeManifold(FaceAt(after, hole)),
            before->GetLiveBody()->GetDeclarativeManifold(FaceAt(before, hole)));
  ASSERT_NE(FilletAt(after, {50, 1, 39}), nullptr);
  EXPECT_NEAR(FilletAt(after, {50, 1, 39})->GetRadius(), 5, 1e-6);
  ZavListPtrZavGeometry images;
  manifolds.FindLasts(before->GetLiveBody()->GetCellManifold(FaceAt(before, {100, 30, 20})), images);
  ASSERT_EQ(images.Size(), 1);
  EXPECT_EQ(images[1], after->GetLiveBody()->GetCellManifold(FaceAt(after, {110, 30, 20})));
  ZavListPtrZavDeclarativeManifold lost;
  manager.GetNotUpToDateDeclarativeManifolds(lost);
  EXPECT_TRUE(lost.IsEmpty());
}
