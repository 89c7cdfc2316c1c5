/*
 * Checks queries on recognised features: which manifolds are fillets, what rests on a face, what
 * lies beyond a ribbon and what a merge of bodies keeps. The fixture builds one solid, runs the
 * recognition operator on it and holds the result with its live body, from which the tests start.
 * Cells and manifolds are compared by pointer, so identity is checked and not mere likeness.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavLiveBody.h"
#include "ZavRiloShapeUtilities.h"

using Utilities = ZavRiloShapeUtilities;

// A block with the three edges of one corner rounded at 5, and a hole.
class FeatureUtilities : public testing::Test {
 protected:
  ZavBody* Recognised(ZavBody* plain) {
    std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, plain));
    // EXPECT and not ASSERT, since a fatal assertion can't be used in a function that returns a
    // value.
    EXPECT_EQ(op->Run(), 0);
    return op->GetResult();
  }
  Scene scene;
  // Members are initialised in order of declaration, so scene must stay above body, and body above
  // live and the faces.
  ZavBody* body = Recognised(scene.Drilled(
      scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}, {100, 30, 40}, {100, 0, 20}}, 5), {{30, 30, 8}}));
  const ZavLiveBody* live = body->GetLiveBody();
  ZavFace *top = FaceAt(body, {5, 50, 40}), *front = FaceAt(body, {50, 0, 20}), *right = FaceAt(body, {100, 50, 20});
};

TEST_F(FeatureUtilities, FindsFeaturesAndWhatRestsOnThem) {
  ZavListPtrZavDeclarativeManifold all, fillets, dependent, contextual;
  live->GetDeclarativeManifolds(all);
  Utilities::GetFilletsManifold(all, fillets);
  EXPECT_EQ(fillets.Size(), 4);  // three ribbons and their corner

  Utilities::GetDependencies({live->GetCellManifold(top)}, live, dependent);
  EXPECT_EQ(dependent.Size(), 2);  // the ribbons along its edges
  ZavListPtrZavFace ribbons;
  Utilities::GetFaces(dependent, ribbons);
  EXPECT_EQ(ribbons.Size(), 2);
  ZavListPtrZavCellManifold manifolds;
  live->GetCellManifolds(ZavListPtrZavCell{top, ribbons[1]}, manifolds);
  Utilities::GetContManifolds(manifolds, contextual);
  EXPECT_EQ(contextual, ZavListPtrZavDeclarativeManifold{live->GetDeclarativeManifold(ribbons[1])});

  ZavListPtrZavFace hole;
  // The hole of radius 8 about (30, 30) passes through y = 22. One half is given and both come
  // back.
  Utilities::ExtendTroughDeclarativeManifolds({FaceAt(body, {30, 22, 20})}, live, hole);
  EXPECT_EQ(hole.Size(), 2);
  std::vector<ZavListPtrZavCellManifold> groups;
  Utilities::GetGroupsOfConnexCellManifolds(
      {live->GetCellManifold(front), live->GetCellManifold(hole[1]), live->GetCellManifold(ribbons[1])}, groups);
  // The ribbon joins the front in one group; the hole's wall touches neither and makes the second.
  EXPECT_EQ(groups.size(), 2u);
}

TEST_F(FeatureUtilities, StepsOverRibbonsToTheRealNeighbours) {
  ZavListPtrZavFace neighbours, ribbons;
  Utilities::GetNeighboorFaceListThrowRibbons({front}, live, neighbours, &ribbons);
  EXPECT_TRUE(neighbours.Contains(top));
  EXPECT_TRUE(neighbours.Contains(right));
  // Top and right lie across ribbons, bottom and left share an edge with the front: 2 + 2 = 4.
  EXPECT_EQ(neighbours.Size(), 4);
  EXPECT_EQ(ribbons.Size(), 2);
}

TEST_F(FeatureUtilities, MergedBodiesKeepTheirFeatures) {
  ZavBody* other = Recognised(scene.Block({200, 0, 0}, {210, 10, 10}));
  const ZavBody* both = Utilities::CreateNewBodyByMergingBodyList({body, other});
  ASSERT_NE(both, nullptr);
  EXPECT_EQ(both->GetNbDomains(), 2);
  ASSERT_NE(both->GetLiveBody(), nullptr);
  EXPECT_EQ(both->GetLiveBody()->GetCellManifold(top), live->GetCellManifold(top));
  ZavListPtrZavDeclarativeManifold before, images;
  live->GetDeclarativeManifolds(before);
  Utilities::FollowDeclarativeManifolds(before, both->GetLiveBody(), nullptr, images);
  EXPECT_EQ(images, before);
}
