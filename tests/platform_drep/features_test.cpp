/*
 * Checks how features are recognised on a solid and how they live on when the solid is edited. An
 * edit goes through a journal of cells, which says what became of each face; the manifolds manager
 * reads it, carries over what still fits, lets its agents recognise the rest and reports the
 * features that no longer fit. Most tests recognise a solid, edit it through Moved and compare the
 * features before and after. Pointers tell whether a feature was shared or made anew.
 */
#include <gtest/gtest.h>

#include "RecognisedScene.h"
#include "ReintersectKernel.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldsManager.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavManifoldParameter.h"
#include "ZavMathKernel.h"
#include "ZavRecognizers.h"

namespace {

class Features : public testing::Test {
 protected:
  // Moves one face and carries the representation over, with the agents of every edit.
  ZavBody* Moved(ZavBody* before, const ZavMathPoint& face, const ZavMathVector& by,
                 ZavHoxJournalList* manifolds = nullptr) {
    // This journal tells of the cells, while the caller's optional one receives what became of the
    // manifolds.
    ZavHoxJournalList journal;
    gp_Trsf move;
    move.SetTranslation(KernelVector(by));
    const KernelResult moved = MoveFaces(ZavShapeOf(*before), {ZavFaceOf(*FaceAt(before, face))}, move);
    // Must run before the manager is made to work, since it fills the journal by which old faces
    // are matched with new ones.
    ZavBody* after = ZavReportResult(scene.factory, moved, {before}, &journal);
    ZavCellManifoldsManager manager(after, {before}, &journal);
    // Agents are added before CreateImageManifolds, which is where they do their part.
    for (auto& agent : ZavCreateBaseAgents()) manager.AddAgent(std::move(agent));
    EXPECT_EQ(manager.CreateImageManifolds(manifolds), S_OK);
    // A test may move several times, and only the last move's features are to remain here.
    lost.RemoveAll();
    manager.GetNotUpToDateDeclarativeManifolds(lost);
    return after;
  }

  RecognisedScene scene;
  ZavListPtrZavDeclarativeManifold lost;  // features that the last move left unfit
};

TEST_F(Features, AFilletedCornerHasThreeBonesAndTheirJoint) {
  ZavBody* plain =
      scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}, EdgeAt{100, 30, 40}, EdgeAt{100, 0, 20}}, 5);
  ZavBody* body = scene.Recognised(plain);
  // Recognition adds meaning and doesn't copy the solid: the same point finds the same face object
  // in both bodies.
  EXPECT_EQ(FaceAt(body, {50, 30, 0}), FaceAt(plain, {50, 30, 0})) << "the cells stay the same";

  ZavJointFillet* joint = body->GetLiveBody()->GetDeclarativeManifold(FaceAt(body, {98, 2, 38}))->GetAsJointFillet();
  ASSERT_NE(joint, nullptr);
  ZavListPtrZavCellManifold bones;
  std::vector<int> types;
  joint->GetAdjacentBones(bones, types);
  EXPECT_EQ(bones.Size(), 3);
  for (const ZavMathPoint& at : {ZavMathPoint(50, 1, 39), ZavMathPoint(99, 30, 39), ZavMathPoint(99, 1, 20)}) {
    ZavBoneFillet* bone = scene.FilletAt(body, at);
    ASSERT_NE(bone, nullptr);
    EXPECT_NEAR(bone->GetRadius(), 5, 1e-6);
    EXPECT_EQ(bone->GetDefinition().convexity, 1);
    ZavListPtrZavCellManifold first, second;
    bone->GetSupports(first, second);
    // One face on each side carries a ribbon, so both lists together hold two.
    EXPECT_EQ(first.Size() + second.Size(), 2);
    ZavListPtr<ZavJointFillet> joints;
    bone->GetJoints(body->GetLiveBody(), joints);
    EXPECT_TRUE(joints.Contains(joint));
  }
}

TEST_F(Features, TheFilletThatRunsOverAnotherIsTheLaterOne) {
  ZavBody* first = scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5);
  ZavBody* body = scene.Recognised(scene.Filleted(first, {EdgeAt{100, 30, 40}}, 3));
  // The fillet of 5 takes 0.2146 * 25 * 100 = 536.5 off the 240000. The one of 3 runs 55 along the
  // top, around the round of 5 and 35 down the side, and takes another 187.0. The number thus
  // proves that the second really runs over the first.
  EXPECT_NEAR(Volume(body), 239276.532, 0.01);
  ZavBoneFillet* five = scene.FilletAt(body, {50, 1, 39});
  ZavBoneFillet* three = scene.FilletAt(body, {99.5, 30, 39.5});
  ASSERT_TRUE(five && three);
  // The order isn't recorded anywhere in the plain solid; it is read from which ribbon runs across
  // the other.
  EXPECT_TRUE(three->WasBuiltAfter(five));
  EXPECT_FALSE(five->WasBuiltAfter(three));
}

TEST_F(Features, TheRoundBackOfARibIsAFilletButNotTheEndsOfABossOrSlot) {
  // The cylinder of radius 2 is just as wide as the rib of 4, so its round end touches both long
  // sides smoothly.
  ZavBody* rib = scene.Joined(scene.Block(50, 4, 30), scene.Cylinder(50, 2, 2, 30));
  const ZavBoneFillet* back = scene.FilletAt(scene.Recognised(rib), {52, 2, 15});
  ASSERT_NE(back, nullptr);
  EXPECT_EQ(back->GetKind(), 2);
  EXPECT_NEAR(back->GetRadius(), 2, 1e-9);
  // With both ends rounded neither is a fillet any more. The slot is the same shape cut out of a
  // block.
  ZavBody* boss = scene.Joined(rib, scene.Cylinder(0, 2, 2, 30));
  EXPECT_EQ(scene.FilletAt(scene.Recognised(boss), {52, 2, 15}), nullptr);
  ZavBody* slot = scene.Cut(scene.Block({-10, -10, 0}, {60, 20, 30}), boss);
  EXPECT_EQ(scene.FilletAt(scene.Recognised(slot), {52, 2, 15}), nullptr);
}

TEST_F(Features, HalvesOfAHoleAreOneManifold) {
  ZavBody* body = scene.Recognised(scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}}));
  const ZavLiveBody* live = body->GetLiveBody();
  // Both halves of one hole answer with the same object, while the equal hole beside it has its
  // own.
  EXPECT_EQ(live->GetCellManifold(FaceAt(body, {25, 25, 5})), live->GetCellManifold(FaceAt(body, {25, 35, 5})));
  EXPECT_NE(live->GetCellManifold(FaceAt(body, {25, 25, 5})), live->GetCellManifold(FaceAt(body, {75, 25, 5})));
}

TEST_F(Features, AnEditSharesWhatItLeavesAlone) {
  ZavBody* before =
      scene.Recognised(scene.Drilled(scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5), {{30, 30, 8}}));
  ZavHoxJournalList manifolds;
  ZavBody* after = Moved(before, {100, 30, 20}, {10, 0, 0}, &manifolds);
  EXPECT_TRUE(lost.IsEmpty());
  // The hole is far from the moved side, so the new body refers to the same feature object and not
  // to a copy.
  EXPECT_EQ(scene.FeatureAt(after, {30, 22, 20}), scene.FeatureAt(before, {30, 22, 20}));
  ASSERT_NE(scene.FilletAt(after, {50, 1, 39}), nullptr);
  EXPECT_NEAR(scene.FilletAt(after, {50, 1, 39})->GetRadius(), 5, 1e-6);
  // A plane is declared where it stands now.
  const auto* plane = ZavCast<ZavCanonicManifold>(scene.FeatureAt(after, {110, 30, 20}));
  ASSERT_NE(plane, nullptr);
  EXPECT_NEAR(plane->GetAxis().GetOrigin().GetX(), 110, 1e-9);
  ZavListPtrZavGeometry images;
  // The manifold journal links the old side's manifold to exactly one new one, the one at x = 110.
  manifolds.FindLasts(before->GetLiveBody()->GetCellManifold(FaceAt(before, {100, 30, 20})), images);
  ASSERT_EQ(images.Size(), 1);
  EXPECT_EQ(images[1], after->GetLiveBody()->GetCellManifold(FaceAt(after, {110, 30, 20})));
}

TEST_F(Features, AChamferKnowsItsLengths) {
  ZavBody* before = scene.Recognised(scene.Chamfered(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5));
  const ZavBoneChamfer* chamfer = scene.FeatureAt(before, {50, 2.5, 37.5})->GetAsBoneChamfer();
  ASSERT_NE(chamfer, nullptr);
  EXPECT_NEAR(chamfer->GetDefinition().firstValue, 5, 1e-6);
  EXPECT_NEAR(chamfer->GetDefinition().secondValue, 5, 1e-6);
  EXPECT_EQ(chamfer->GetDefinition().convexity, 1);

  // Moved at its end it stays what it is; a support that moves makes it another one.
  ZavBody* longer = Moved(before, {100, 30, 20}, {10, 0, 0});
  EXPECT_TRUE(lost.IsEmpty());
  EXPECT_NE(scene.FeatureAt(longer, {50, 2.5, 37.5})->GetAsBoneChamfer(), nullptr);
  // Lowering the top from 40 to 38 cuts into the slope, which keeps its plane. Of its 5 by 5 there
  // remain 3 by 3, and its middle moves to (1.5, 36.5).
  ZavBody* wider = Moved(before, {50, 30, 40}, {0, 0, -2});
  ASSERT_EQ(lost.Size(), 1);
  // Compared before the pointer is set to the new chamfer below: what was lost is the feature of
  // the body before.
  EXPECT_EQ(lost[1], chamfer);
  chamfer = scene.FeatureAt(wider, {50, 1.5, 36.5})->GetAsBoneChamfer();
  ASSERT_NE(chamfer, nullptr);
  EXPECT_NEAR(chamfer->GetDefinition().firstValue, 3, 1e-6);
}

TEST_F(Features, AFilletThatNoLongerFitsIsReportedAndFoundAnew) {
  ZavBody* before = scene.Recognised(scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5));
  ZavBody* after = scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 7);
  // The solids are built separately, so the journal is written by hand: six sides and the ribbon,
  // each said to have become its counterpart.
  ZavHoxJournalList journal;
  for (const ZavMathPoint& at :
       {ZavMathPoint(50, 30, 40), {50, 0, 20}, {50, 30, 0}, {50, 60, 20}, {0, 30, 20}, {100, 30, 20}, {50, 1.5, 38.5}})
    journal.ReportModification(FaceAt(before, at), FaceAt(after, at));
  ZavCellManifoldsManager manager(after, {before}, &journal);
  // Only the fillet agent is needed, as the other faces are planes that stay in place.
  manager.AddAgent(std::make_unique<ZavFilletRecognizer>());
  ASSERT_EQ(manager.CreateImageManifolds(), S_OK);
  manager.GetNotUpToDateDeclarativeManifolds(lost);
  EXPECT_EQ(lost, (ZavListPtrZavDeclarativeManifold{scene.FilletAt(before, {50, 1.5, 38.5})}));
  // The middle of a round of radius 7 lies at about (2.05, 37.95), that of radius 5 at about
  // (1.46, 38.54); hence the different points.
  ASSERT_NE(scene.FilletAt(after, {50, 2, 38}), nullptr);
  EXPECT_NEAR(scene.FilletAt(after, {50, 2, 38})->GetRadius(), 7, 1e-6);
}

TEST_F(Features, WhatTheUserSaysIsNoFilletStaysNone) {
  ZavBody* before = scene.Recognised(scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5));
  before->GetLiveBody()->RemoveDeclarativeManifold(scene.FilletAt(before, {50, 1, 39}));
  // The agents run in this edit too, and the ribbon still looks like a fillet, but the removal
  // must outlast them.
  EXPECT_EQ(scene.FeatureAt(Moved(before, {100, 30, 20}, {10, 0, 0}), {50, 1, 39}), nullptr);
}

// Two steps levelled to one height: their planes are one now, with one meaning; the bodies before keep theirs.
TEST_F(Features, MergedFacesHaveOneMeaning) {
  ZavBody* steps = scene.Recognised(scene.Cut(scene.Block(90, 30, 30), scene.Block({30, -1, 20}, {60, 31, 31})));
  const ZavDeclarativeManifold* left = scene.FeatureAt(steps, {15, 15, 30});
  ZavBody* level = scene.Block(90, 30, 20);
  ZavHoxJournalList journal;
  ZavListPtrZavFace faces;
  steps->GetAllFaces(faces);
  // The middle is at 20 already, so several old faces are reported to the one top of the level
  // block. That is what makes their meanings compete.
  for (ZavFace* face : faces) journal.ReportModification(face, FaceAt(level, face->GetInnerPoint()));
  ASSERT_EQ(ZavCellManifoldsManager(level, {steps}, &journal).CreateImageManifolds(), S_OK);
  ZavListPtrZavDeclarativeManifold features;
  level->GetLiveBody()->GetDeclarativeManifolds(features);
  // A plain block has six faces and so six features, without leftovers of the merged ones.
  EXPECT_EQ(features.Size(), 6);
  EXPECT_EQ(scene.FeatureAt(level, {15, 15, 20}), scene.FeatureAt(level, {75, 15, 20}));
  EXPECT_EQ(scene.FeatureAt(steps, {15, 15, 30}), left);
}

TEST_F(Features, NamesFollowTheirFeatures) {
  ZavBody* before = scene.Recognised(scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5));
  const ZavJexDRepLabelUtilities labels;
  ZavBoneFillet* fillet = scene.FilletAt(before, {50, 1, 39});
  EXPECT_EQ(labels.PushLabelRequest(before->GetLiveBody(), "Clearance", {fillet}, {ZavManifoldParameter::FilletRadius}),
            S_OK);
  // Two edits in a row, so the name has to survive being carried over from a body that only
  // inherited it.
  ZavBody* after = Moved(Moved(before, {100, 30, 20}, {10, 0, 0}), {0, 30, 20}, {-10, 0, 0});
  ZavBody* holder = nullptr;
  ZavManifold* found = labels.GetManifold("Clearance", {after}, &holder);
  EXPECT_EQ(found, scene.FilletAt(after, {50, 1, 39}));
  EXPECT_EQ(holder, after);
  std::vector<int> keys;
  EXPECT_TRUE(labels.IsPublishedManifold(after->GetLiveBody(), found, &keys));
  EXPECT_EQ(keys, std::vector<int>{ZavManifoldParameter::FilletRadius});
  // Names belong to a body: taking this one away from the last body leaves it on the first.
  EXPECT_EQ(labels.RemoveLabelRequest(after->GetLiveBody(), {found}), S_OK);
  EXPECT_EQ(labels.HasPersistentName(after->GetLiveBody()), S_FALSE);
  EXPECT_EQ(labels.HasPersistentName(before->GetLiveBody()), S_OK);
}

// Fillets of a large part are found again from what lies around them, not from the whole part.
TEST_F(Features, NewFilletsOnAPlateWithManyHoles) {
  std::vector<Hole> holes;
  // Three rows of ten holes with radius 3, at x from 10 to 100 and y from 10 to 30.
  for (int i = 0; i < 30; ++i) holes.push_back({10.0 + 10 * (i % 10), 10.0 + 10 * (i / 10), 3});
  ZavBody* before = scene.Recognised(scene.Drilled(scene.Block(110, 110, 10), holes));
  // Keeps hold of the first body, since before moves on with each step of the loop.
  const ZavBody* sharp = before;
  double radius = 2;
  for (const EdgeAt& edge : {EdgeAt{55, 0, 10}, EdgeAt{110, 55, 10}}) {
    // The decrement acts after use: the first edge is rounded at 2, the second at 1.
    ZavBody* after = scene.Filleted(before, {edge}, radius--);
    // No journal is handed over here, unlike in Moved.
    ZavCellManifoldsManager manager(after, {before});
    for (auto& agent : ZavCreateBaseAgents()) manager.AddAgent(std::move(agent));
    ASSERT_EQ(manager.CreateImageManifolds(), S_OK);
    before = after;
  }
  const ZavBoneFillet* first = scene.FilletAt(before, {55, 0.5, 9.5});
  const ZavBoneFillet* second = scene.FilletAt(before, {109.5, 55, 9.5});
  ASSERT_TRUE(first && second);
  EXPECT_TRUE(second->WasBuiltAfter(first));
  // After two edits the hole still has the feature object of the body without fillets, so it was
  // not recognised again.
  EXPECT_EQ(scene.FeatureAt(before, {10, 7, 5}), scene.FeatureAt(sharp, {10, 7, 5}));
}

}  // namespace
