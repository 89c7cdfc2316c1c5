// What bones and joints of the ribbon model know, and what lies across their edges.

#include <gmock/gmock.h>

#include "RibbonModel.h"
#include "ZavTopOpIntError.h"

namespace {

using testing::UnorderedElementsAre;

// Rounds edges of simple solids, builds the ribbon model on them, and asks bones and joints for
// their supports, neighbours and edge labels. Build keeps the model in the fixture and hands out a
// reference, and LabelsAt works on that same model, so Build comes first. A second Build would
// destroy the earlier model and leave its bones and faces dangling.
class RibbonElements : public testing::Test {
 protected:
  RibbonModel& Build(ZavBody* body) {
    model = std::make_unique<RibbonModel>(scene, scene.Recognised(body));
    model->BuildRibbons();
    return *model;
  }
  // Labels of all edges of the bone's face through a point.
  std::multiset<int> LabelsAt(const ZavMathPoint& at) {
    ZavTopRfoFac* face = model->FacAt(at);
    // Labels are read only after this classification. The point has to lie on a bone, as the cast
    // gives null for a joint.
    face->GetRibbon()->CastToBone()->ClassifyFaceEdges(face);
    ZavListPtrZavTopRfoEdg edges;
    face->GetEdges(edges, 0);
    std::multiset<int> labels;
    for (const ZavTopRfoEdg* edge : edges) labels.insert(edge->GetFaceLabel(face));
    return labels;
  }

  // Declared before the model, so it is destroyed after it.
  RecognisedScene scene;
  std::unique_ptr<RibbonModel> model;
};

TEST_F(RibbonElements, AStripBetweenTwoSupports) {
  RibbonModel& block = Build(scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5));
  // The middle of the round: its axis runs at y = 5, z = 35, and 5 / sqrt(2) = 3.54 from there
  // gives y = 1.46, z = 38.54.
  ZavRfoBone* bone = block.BoneAt({50, 1.46, 38.54});
  ASSERT_NE(bone, nullptr);
  EXPECT_NEAR(bone->GetRadius(), 5, 1e-9);
  EXPECT_TRUE(bone->IsConvexBone());
  EXPECT_FALSE(bone->IsTritangent());
  ASSERT_EQ(bone->GetNbSupportRfoFacs1(), 1);
  ASSERT_EQ(bone->GetNbSupportRfoFacs2(), 1);
  // Which support is the first and which the second is left open, so they are compared without
  // order.
  EXPECT_THAT((std::array{bone->GetSupportRfoFac1(1), bone->GetSupportRfoFac2(1)}),
              UnorderedElementsAre(block.FacAt({50, 30, 40}), block.FacAt({50, 0, 20})));
  EXPECT_TRUE(bone->IsSoleSupport(block.FacAt({50, 30, 40})));
  EXPECT_FALSE(bone->IsSupportRfoFac(block.FacAt({100, 30, 20})));
  // The end face touches the strip along an edge without supporting it, so it is a neighbour and
  // no support.
  EXPECT_TRUE(bone->IsEdgeNeighbourFace(block.FacAt({100, 30, 20})));
  EXPECT_FALSE(bone->IsNeighbourFace(block.FacAt({50, 60, 20})));

  // Two long edges on the supports and two short ones at x = 0 and x = 100.
  EXPECT_EQ(LabelsAt({50, 1.46, 38.54}),
            (std::multiset<int>{ZavRfoBone::Support, ZavRfoBone::Support, ZavRfoBone::End, ZavRfoBone::End}));
  EXPECT_FALSE(bone->IsNotchEdge(block.EdgAt({0, 1.46, 38.54})));
  // An edge that is not on the bone has label 0.
  EXPECT_EQ(bone->GetEdgeLabel(block.EdgAt({50, 60, 40})), 0);
  // BuildRibbons has set the bone up already, and a second Init is refused.
  EXPECT_THROW(bone->Init(), ZavTopOpIntError);
}

TEST_F(RibbonElements, ThreeStripsMeetInACorner) {
  RibbonModel& block =
      Build(scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}, EdgeAt{100, 30, 40}, EdgeAt{100, 0, 20}}, 5));
  ASSERT_EQ(block.container.GetNbBones(), 3);
  ASSERT_EQ(block.container.GetNbJoins(), 1);
  ZavRfoJoin* join = block.container.GetJoin(1);
  EXPECT_TRUE(join->IsSphericalCorner());
  EXPECT_FALSE(join->IsComplex());
  EXPECT_EQ(join->GetNbBoneFillets(), 3);
  // At a plain spherical corner no bone ranks below the others.
  EXPECT_EQ(join->GetMainBones(), join->GetBones());
  ZavRfoBone *one = block.container.GetBone(1), *other = block.container.GetBone(2);
  EXPECT_EQ(one->GetCommonJoin(other), join);
  EXPECT_THROW(one->GetCommonJoin(one), ZavTopOpIntError);

  // The end at x = 100 now meets the corner and changes its label; the one at x = 0 stays a free
  // end.
  EXPECT_EQ(LabelsAt({50, 1.46, 38.54}),
            (std::multiset<int>{ZavRfoBone::Support, ZavRfoBone::Support, ZavRfoBone::AtJoint, ZavRfoBone::End}));
}

TEST_F(RibbonElements, AChainOverARoundedEdge) {
  ZavBody* upright = scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{100, 0, 20}}, 10);
  RibbonModel& block = Build(scene.Filleted(upright, {EdgeAt{50, 0, 40}}, 3));
  ASSERT_EQ(block.container.GetNbBones(), 2);
  ZavRfoBone* chain = block.BoneAt({50, 0.88, 39.12});
  // Two straight strips and the bend over the upright round form one bone, and the edges between
  // them are internal.
  EXPECT_EQ(chain->GetNbFaces(), 3);
  EXPECT_THAT(LabelsAt({50, 0.88, 39.12}),
              testing::IsSupersetOf({ZavRfoBone::Internal, ZavRfoBone::Support, ZavRfoBone::Support}));
  // The other ribbon is one of its supports.
  ZavRfoBone* lower = block.BoneAt({97.07, 2.93, 20});
  EXPECT_TRUE(chain->IsSupportRfoFac(lower->GetRfoFacs()[1]));
}

TEST_F(RibbonElements, ARingAroundABoss) {
  ZavBody* boss = scene.Joined(scene.Block(100, 60, 10), scene.Cylinder(50, 30, 15, 30));
  RibbonModel& plate = Build(scene.Filleted(boss, {EdgeAt{50, 45, 10}}, 3));
  ZavRfoBone* ring = plate.container.GetBone(1);
  EXPECT_TRUE(ring->IsConcaveBone());
  // A closed ring has no ends, so its skin is bounded by two separate circles, and neither lies
  // inside the other as a hole.
  EXPECT_EQ(ring->GetSkin()->GetNbWires(), 2);
  EXPECT_TRUE(ring->GetSkin()->HasSeveralOuterWires());
  for (ZavTopRfoFac* face : ring->GetRfoFacs()) {
    ring->ClassifyFaceEdges(face);
    EXPECT_EQ(face->GetSupportSide(), 2);
  }
}

}  // namespace
