// Bosses, stiffeners and cascades: what makes some fillets come off before others.

#include <gmock/gmock.h>

#include "FinWithRoundBacks.h"
#include "RibbonModel.h"
#include "ZavHoxOutput.h"
#include "ZavMathPlane.h"
#include "ZavRfoBFil.h"
#include "ZavRfoBari.h"
#include "ZavRfoBoss.h"
#include "ZavRfoLevel.h"
#include "ZavRfoLists.h"
#include "ZavRfoPairedMarch.h"
#include "ZavRfoRaid.h"
#include "ZavRfoRingMarch.h"
#include "ZavRibFilOrder.h"
#include "ZavRibLnkr.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavTopOpIntError.h"

namespace {

// Fixture that shares one scene and one current model between its helpers and tests. The scene is
// declared first and so outlives the model, which holds pointers into it.
class RibbonFeatures : public testing::Test {
 protected:
  // Gives each bone a bundle of its own, so bundle i starts with bone i alone, and leaves joins
  // unbundled; any larger bundle a test sees was grown afterwards. A second call destroys the
  // previous model, and with it the references taken from it.
  RibbonModel& Build(ZavBody* recognised) {
    model = std::make_unique<RibbonModel>(scene, recognised);
    model->BuildRibbons();
    for (int i = 1; i <= model->container.GetNbBones(); ++i) {
      ZavRfoBFil* bundle = model->container.CreateBFil();
      bundle->AddRibbon(model->container.GetBone(i));
      bundle->CreateSkin();
    }
    return *model;
  }

  // A wall with a thin rib whose back is one full round.
  ZavBody* WallWithRib() {
    // The rib is 4 thick, from y = 28 to 32, so a cylinder of radius 2 centred on y = 30 touches
    // both sides and rounds the back completely. The rib starts at x = 5, inside the wall that
    // reaches to 10, so the two overlap. The fillet of radius 3 sits on a wall edge away from the
    // rib.
    ZavBody* wall = scene.Joined(scene.Block(10, 60, 60), scene.Block({5, 28, 15}, {40, 32, 45}));
    return scene.Recognised(scene.Filleted(scene.Joined(wall, scene.Cylinder(40, 30, 2, 30, 15)), {{5, 0, 60}}, 3));
  }

  RecognisedScene scene;
  std::unique_ptr<RibbonModel> model;
};

TEST_F(RibbonFeatures, TheRingAroundAConicalBossHangsTogether) {
  // The boss stands across a step with round edges.
  ZavBody* step = scene.Joined(scene.Block(100, 60, 10), scene.Block(50, 60, 15));
  // The step is rounded before the boss is joined, so the fillet at the foot of the boss has to
  // cross these round faces.
  step = scene.Filleted(scene.Filleted(step, {{50, 30, 10}}, 2), {{50, 30, 15}}, 2);
  ZavBody* boss = scene.Joined(step, scene.Cone(50, 30, 12, 8, 35, 5));
  RibbonModel& plate = Build(scene.Recognised(scene.Filleted(boss, {{38, 30, 15}}, 2)));

  ZavRfoBari* analysis = plate.container.CreateBari();
  ASSERT_TRUE(analysis->Check());
  analysis->Propagate();
  ASSERT_EQ(plate.container.GetNbBosses(), 1);
  const ZavRfoBoss* found = plate.container.GetBoss(1);
  EXPECT_TRUE(found->IsRecognised());
  EXPECT_THAT(found->GetFaces(), testing::Contains(plate.FacAt({50, 30, 40})));
  EXPECT_EQ(found->GetFaces().Size(), 3);

  // Build put this bone in a bundle by itself; finding two bones and two joins here shows that
  // Propagate gathered the ring across the step.
  ZavRibBFil* ring = plate.BoneAt({38, 30, 15.6})->GetBundle();
  EXPECT_EQ(ring->GetNbBones(), 2);
  EXPECT_EQ(ring->GetNbJoins(), 2);
  EXPECT_TRUE(ring->IsValid() && ring->IsClosed());
  EXPECT_EQ(ring->GetConvexity(), -1);
  // Its border stays below the rim of the boss: nothing tells where it was built last.
  analysis->March();
  EXPECT_FALSE(ring->IsValid());
}

TEST_F(RibbonFeatures, ARingOpensAtItsTwoLowestCorners) {
  // A local model, because Build replaces the one in the fixture and the boss is still needed
  // after that. It needs no ribbons, just faces.
  RibbonModel plate(scene, scene.Recognised(scene.Joined(scene.Block(100, 60, 10), scene.Cone(50, 30, 12, 8, 20, 10))));
  ZavRfoBoss* boss = plate.container.CreateBoss();
  // The cone narrows from radius 12 at z = 10 to 8 at z = 30, so at z = 20 the radius is 10 and
  // the point x = 60 lies on its side.
  boss->SetFirstFace(plate.FacAt({60, 30, 20}));
  boss->Grow();
  // A boss grows once; a second call throws but leaves it recognised.
  EXPECT_THROW(boss->Grow(), ZavTopOpIntError);
  ASSERT_TRUE(boss->IsRecognised());
  // Rounding the four top edges and the four upright ones gives a join at each top corner, which
  // supplies the distinct joints used below.
  ZavBody* rounded = scene.Filleted(
      scene.Block(100, 60, 40),
      {{50, 0, 40}, {100, 30, 40}, {50, 60, 40}, {0, 30, 40}, {0, 0, 20}, {100, 0, 20}, {100, 60, 20}, {0, 60, 20}}, 5);
  RibbonModel& block = Build(scene.Recognised(rounded));
  ASSERT_EQ(block.container.GetNbJoins(), 4);
  ZavRfoJoin *one = block.container.GetJoin(1), *other = block.container.GetJoin(2), *top = block.container.GetJoin(3);

  const ZavTopRfoEdg* edge = block.EdgAt({50, 60, 0});
  ZavRfoBone* bone = block.container.GetBone(1);
  // The strides share one edge and one bone; the march is steered by the variation, the face and
  // the joint. This one runs on the cap, the others on the side of the cone.
  const ZavRfoStride beside{edge, 0, boss->GetCap(), bone, nullptr};
  // The variation is -1 for going down, 0 for level and 1 for going up.
  const auto along = [&](int variation) { return ZavRfoStride{edge, variation, boss->GetFirstFace(), bone, nullptr}; };
  const auto past = [&](ZavRfoJoin* joint, int variation) {
    return ZavRfoStride{edge, variation, boss->GetFirstFace(), nullptr, joint};
  };
  // An empty list of lowest joints means that the strides must be refused. Otherwise it holds the
  // corners where a descent turns into a climb, in the order they are met. In the first case the
  // border falls before "one" and rises after it, crosses "top" while high, then falls to "other"
  // and rises again, which gives {one, other}. Without the corner at the top, the same turn from
  // up to down is refused.
  const struct {
    const char* shape;
    std::vector<ZavRfoStride> strides;
    ZavListPtrZavRfoJoin lowest;
    bool closesInPoint = false;
  } cases[] = {
      {"down, up, over a corner, down, up",
       {beside, along(-1), past(one, -2), along(1), past(top, 0), along(0), along(-1), past(other, -2), along(1)},
       {one, other}},
      {"only down and up", {beside, along(-1), past(one, -2), along(1)}, {one}},
      {"along a flat foot", {beside, along(-1), along(0)}, {}},
      {"two corners in one valley", {beside, along(-1), past(one, -2), past(other, 0)}, {}},
      {"over the top without a corner", {beside, along(-1), past(one, -2), along(1), along(-1)}, {}},
      {"over a corner on the way down",
       {along(-1), past(one, -1), along(-1), past(other, 2), along(1), past(top, 0), along(-1), past(one, 1), along(1)},
       {other, one},
       true},
      {"up again behind a corner", {along(-1), past(one, -1), along(1)}, {one}, true},
      {"level behind a corner", {along(-1), past(one, -1), along(0)}, {}, true},
      {"level on the way down", {along(-1), along(0)}, {}, true},
  };
  for (const auto& each : cases) {
    // Both marches are made afresh for each case, since Accept judges a stride by those before it:
    // a step down is fine at the start but not straight after a climb.
    ZavRfoRingMarch ring(*boss, true, 3, true, 0.001);
    ZavRfoPairedMarch paired(*boss, true);
    ZavRfoMarch& march = each.closesInPoint ? static_cast<ZavRfoMarch&>(paired) : ring;
    // Stops at the first refusal, so a case shows that its strides are refused but not which one
    // caused it.
    const bool accepted = std::all_of(each.strides.begin(), each.strides.end(),
                                      [&](const ZavRfoStride& stride) { return march.Accept(stride); });
    EXPECT_EQ(accepted, !each.lowest.IsEmpty()) << each.shape;
    if (!accepted) continue;
    EXPECT_EQ(march.GetLowestJoints(), each.lowest) << each.shape;
  }
}

// Since then several ribbons may run around one boss, and a border that levels off at a corner still goes down.
TEST_F(RibbonFeatures, BossesOfOldModelsFollowStricterRules) {
  ZavBody* boss = scene.Joined(scene.Block(100, 60, 10), scene.Cone(50, 30, 12, 8, 20, 10));
  // One fillet runs around the foot and one around the rim, where the cone has narrowed to radius
  // 8 and so passes x = 42. That makes two ribbons on the same boss.
  ZavBody* rounded = scene.Recognised(scene.Filleted(scene.Filleted(boss, {{38, 30, 10}}, 2), {{42, 30, 30}}, 1));
  for (const bool old : {false, true}) {
    // The level stays lowered in the scene, so the old round has to come last. It must also be set
    // before Build, because a model reads the level when it is constructed.
    if (old) scene.configuration.SetHoxLevel("", ZavRfoLevel_SharedBosses - 1);
    RibbonModel& plate = Build(rounded);
    ZavRfoBari* analysis = plate.container.CreateBari();
    ASSERT_TRUE(analysis->Check());
    ASSERT_EQ(analysis->GetBundles().Size(), 2);
    analysis->Propagate();
    EXPECT_EQ(analysis->GetBundles()[1]->IsClosed(), true);
    EXPECT_EQ(analysis->GetBundles()[2]->IsValid(), !old);

    ZavRfoBoss& found = *plate.container.GetBoss(1);
    // Two wide fillets that meet where a narrow one ends.
    ZavBody* narrow = scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5);
    // The upright edge has radius 5 and the two top edges 8, and the three fillets meet in a
    // single join.
    RibbonModel corner(scene, scene.Recognised(scene.Filleted(narrow, {{50, 0, 40}, {100, 30, 40}}, 8)));
    corner.BuildRibbons();
    ASSERT_EQ(corner.container.GetNbJoins(), 1);
    const ZavTopRfoEdg* edge = corner.EdgAt({50, 60, 0});
    ZavRfoRingMarch march(found, true, 3, false, 0.001);
    EXPECT_TRUE(march.Accept({edge, -1, found.GetFirstFace(), corner.container.GetBone(1), nullptr}));
    // After the step down, this corner is accepted at the newer level and refused at the older
    // one.
    EXPECT_EQ(march.Accept({edge, 2, found.GetFirstFace(), nullptr, corner.container.GetJoin(1)}), !old);
  }
}

TEST_F(RibbonFeatures, WithoutAConeThereIsNoBoss) {
  RibbonModel& block = Build(scene.Recognised(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5)));
  EXPECT_FALSE(block.container.CreateBari()->Check());
  EXPECT_FALSE(block.container.GetBFil(1)->IsValid());
  // The container takes one such analysis; the first was created for the check above, so a second
  // request throws.
  EXPECT_THROW(block.container.CreateBari(), ZavTopOpIntError);
}

TEST_F(RibbonFeatures, TheTopOfARibLiesBetweenItsSides) {
  RibbonModel& wall = Build(WallWithRib());
  ZavTopRfoFac *one, *other;
  ZavMathPlane middle;
  // The cylinder has its axis at x = 40 and radius 2, so x = 42 is on the round back.
  ASSERT_TRUE(wall.BoneAt({42, 30, 30})->GetTritangentSymmetry(one, other, middle));
  EXPECT_NEAR(middle.DistanceTo({20, 30, 30}), 0, 1e-6);
  // The sides lie at y = 28 and 32, which puts the plane at y = 30. Its normal may point either
  // way, hence the absolute value.
  EXPECT_NEAR(std::abs(middle.GetNormal().GetY()), 1, 1e-6);
  EXPECT_TRUE(wall.container.CreateRaid()->Check());
}

TEST_F(RibbonFeatures, TheFootAroundAStiffenerGoesAsOne) {
  ZavBody* body = FinWithRoundBacks(scene);
  ZavLiveBody& live = *body->GetLiveBody();
  ZavListPtrZavDeclarativeManifold features, fillets;
  live.GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* feature : features)
    if (feature->GetAsBoneFillet() || feature->GetAsJointFillet()) fillets.Append(feature);
  const ZavTopData data(&scene.configuration);
  std::unique_ptr<ZavRibFilOrder> order;
  // The current level comes last on purpose: the order left after the loop is the one examined
  // below. Both levels must yield a single group.
  for (const int level : {ZavRfoLevel_Stiffeners - 1, int{ZavHoxVersionLevel_Current}}) {
    scene.configuration.SetHoxLevel("", level);
    order.reset(ZavCreateRibFilOrder(&scene.factory, &data, body));
    order->SetInputs(fillets);
    order->SetSpec(ZavRibFilOrder::SpecStiffeners);
    ASSERT_EQ(order->Run(), 0);
    EXPECT_EQ(order->GetOrder().size(), 1u);
  }
  // Repeated as an assertion because a failed expectation in the loop does not stop the test, and
  // the first group is indexed next.
  ASSERT_EQ(order->GetOrder().size(), 1u);
  ZavListPtrZavDeclarativeManifold foot;
  for (ZavDeclarativeManifold* fillet : fillets)
    if (!ZavRiloFilletUtilities::IsBackOfWall(fillet->GetAsBoneFillet())) foot.Append(fillet);
  ASSERT_EQ(foot.Size(), 4);
  // The comparison ignores the sequence within the group; what counts is that the foot fillets
  // come off together and the round backs stay out.
  EXPECT_TRUE(order->GetOrder()[0].IsSameSet(foot));
  ZavListPtrZavFace faces;
  order->GetStifPlanarFaces(faces);
  EXPECT_TRUE(faces.IsSameSet({FaceAt(body, {25, 28, 25}), FaceAt(body, {25, 32, 25})}));
  order->GetStifTritangentFaces(faces);
  EXPECT_EQ(faces, ZavListPtrZavFace{FaceAt(body, {42, 30, 25})});
}

TEST_F(RibbonFeatures, TritangentFilletsWaitForTheOthers) {
  ZavBody* body = WallWithRib();
  ZavListPtrZavDeclarativeManifold features, fillets;
  body->GetLiveBody()->GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* feature : features)
    if (feature->GetAsBoneFillet()) fillets.Append(feature);
  // These are the wall edge of radius 3 and the rib's full round of radius 2.
  ASSERT_EQ(fillets.Size(), 2);
  const ZavTopData data(&scene.configuration);
  const std::unique_ptr<ZavRibFilOrder> order(ZavCreateRibFilOrder(&scene.factory, &data, body));
  order->SetInputs(fillets);
  order->SetSpec(ZavRibFilOrder::SpecBifurcations);
  ASSERT_EQ(order->Run(), 0);
  ASSERT_EQ(order->GetOrder().size(), 1u);
  // Groups count from 0, but the fillets inside a group count from 1. The first to come off is the
  // plain one of radius 3, ahead of the full round.
  EXPECT_NEAR(order->GetOrder()[0][1]->GetAsBoneFillet()->GetRadius(), 3, 1e-9);
}

TEST_F(RibbonFeatures, ARibbonCanBeShownWithItsSupports) {
  RibbonModel& block = Build(scene.Recognised(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5)));
  ZavRfoLnkr* photo = block.container.CreateLnkr();
  photo->SetObjects({block.container.GetBone(1)}, 1);
  photo->Extract();
  ASSERT_NE(photo->GetResultBody(), nullptr);
  // The fillet itself and the two block faces it joins.
  EXPECT_EQ(FaceCount(photo->GetResultBody()), 3);
}

TEST_F(RibbonFeatures, ABundleGrowsAsAWholeOrNotAtAll) {
  // The three edges meet in the corner (100, 0, 40), so they give three bones and one join.
  ZavBody* body = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}, {100, 30, 40}, {100, 0, 20}}, 5);
  RibbonModel& block = Build(scene.Recognised(body));
  ZavRfoBFil* first = block.container.GetBFil(1);
  first->Propagate();
  EXPECT_EQ(first->GetNbBones(), 3);
  EXPECT_EQ(first->GetNbJoins(), 1);
  // Propagate takes the bones out of the bundles that held them, so the second is left empty and
  // its bone now points to the first.
  EXPECT_TRUE(block.container.GetBFil(2)->IsEmpty());
  EXPECT_EQ(block.container.GetBone(2)->GetBundle(), first);
  EXPECT_THROW(first->CheckStep(), ZavTopOpIntError);  // comes before growing
  // Bone 3 has to leave this bundle before another can take it below. Adding a bone that is
  // already a member throws.
  first->RemoveRibbon(block.container.GetBone(3));
  EXPECT_EQ(first->GetNbBones(), 2);
  EXPECT_THROW(first->AddRibbon(block.container.GetBone(1)), ZavTopOpIntError);

  ZavRfoBFil* second = block.container.GetBFil(2);
  // Inside a transaction the walk already sees the added bone, while the count stays at 0 until a
  // commit. The refused EndTrans leaves the transaction open, so it can still be rolled back and
  // then ended properly.
  second->BeginTrans();
  second->AddRibbon(block.container.GetBone(3));
  second->ResetBoneIterator();
  EXPECT_EQ(second->NextBone(), block.container.GetBone(3));
  EXPECT_EQ(second->NextBone(), nullptr);
  EXPECT_EQ(second->GetNbBones(), 0);
  EXPECT_ANY_THROW(second->EndTrans());  // neither committed nor rolled back
  second->Rollback();
  second->EndTrans();
  EXPECT_TRUE(second->IsEmpty() && second->IsValid());
  // The earlier walk over bones does not count as one over joins.
  EXPECT_THROW(second->NextJoin(), ZavTopOpIntError);  // no walk was begun
}

TEST_F(RibbonFeatures, LinksThatContradictEachOtherAreTold) {
  RibbonModel& block =
      Build(scene.Recognised(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}, {50, 60, 40}, {50, 0, 0}}, 5)));
  // The three edges do not touch, so each bundle keeps its single bone and the links below are the
  // only relation between them.
  ZavRfoBFil *a = block.container.GetBFil(1), *b = block.container.GetBFil(2), *c = block.container.GetBFil(3);
  // This pair agrees, as each side names the other, and must cause no message.
  a->AddStepLo(b), b->AddStepHi(a);
  b->AddTrtgLo(c);  // c does not know
  // Links are built for all three before any is checked, since a check needs both ends.
  for (ZavRfoBFil* each : {a, b, c}) each->BuildGlobalPriorityLinks();
  // Capturing starts after building, so the text holds just what the checks print: one line, for
  // the one-sided link from b to c.
  ZavHoxOutputCapture output;
  for (ZavRfoBFil* each : {a, b, c}) each->CheckGlobalPriorityLinks();
  EXPECT_EQ(output.GetText(), "CheckGlobalPriorityLinks for Lo/Lo\n");
  // Global links can be built once per bundle; repeating it throws.
  EXPECT_THROW(a->BuildGlobalPriorityLinks(), ZavTopOpIntError);
}

}  // namespace
