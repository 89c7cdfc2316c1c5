/*
 * Takes hole patterns, stamps and a hand-made logo group off solids and checks volumes and face
 * counts, mostly after a redo has put the features back. A typical test sets input to a described
 * body, lets Off remove the feature so that a follower waits in infra under Number, changes the
 * bared body or the follower, and calls Redone. The order matters, because Off works on input and
 * Redone builds from what Off left waiting. Two tests stop short of a redo: the simulation just
 * lists faces, and the logo test removes the entire body.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "IsSolid.h"
#include "LeanedBody.h"
#include "RedoTest.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavDeclarativeManifoldAgentFactories.h"
#include "ZavJexAdvancedStampFollower.h"
#include "ZavJexSpecInfra.h"
#include "ZavRecognizers.h"
#include "ZavRiloRemoveFeatureOpe.h"
#include "ZavRiloRemoveGroupOpe.h"
#include "ZavTopPaste.h"
#include "ZavfynContext.h"

namespace {

class GroupRedo : public RedoTest {
 protected:
  static ZavListPtrZavCellManifoldGroup StampsOn(const ZavBody* body) {
    ZavListPtrZavCellManifoldGroup stamps;
    body->GetLiveBody()->GetCellManifoldGroups(ZavCellManifoldGroupLayerCatalog::GetCellManifoldAdvancedStampLayer(),
                                               nullptr, stamps);
    return stamps;
  }
  // A pad on a block, recognised as a stamp: its faces.
  ZavListPtrZavFace DescribedPad() {
    // The four points pick the side walls of the pad. They lean inwards by 10 degrees about the
    // plane z = 40, so the foot stays 40 by 30 and the top shrinks to about 36.5 by 26.5.
    ZavBody* body = Leaned(scene, scene.Joined(scene.Block(100, 60, 40), scene.Block({30, 15, 40}, {70, 45, 50})),
                           {{30, 30, 45}, {70, 30, 45}, {50, 15, 45}, {50, 45, 45}}, {1, 1, 40}, 10);
    ZavDraftAdvancedRecognizer drafts;
    drafts.SetPullingDirection({0, 0, 1});
    const auto stamps = ZavCreateStampRecognizer();
    ZavRiloInfra::ManifoldCreation how;
    // The agents are passed by address and live only as long as this function, so Described has to
    // run in here too.
    how.extraAgents = {&drafts, stamps.get()};
    input = Described(body, how);
    ZavListPtrZavFace faces;
    for (const ZavCellManifoldGroup* stamp : StampsOn(body)) stamp->GetFaces(faces);
    return faces;
  }
};

class HoleGrid : public GroupRedo {
 protected:
  void SetUp() override {
    std::vector<Hole> holes;
    for (const double y : {20, 60})
      for (const double x : {20, 60, 100}) holes.push_back({x, y, 5});
    const auto recognition = ZavCreateAdvancedBRepToDRepOperator(
        &scene.factory, &scene.topData, scene.Drilled(scene.Block(120, 80, 10), holes), ZavDRepBehavior::Patterns);
    ASSERT_EQ(recognition->Run(), 0);
    infra.SetDRepBehavior(&scene.behavior);
    input = infra.AppendInputBody(recognition->GetResult());
    // Each hole has two half walls, met at y - 5 and y + 5, so six holes give twelve faces. The
    // lists count from one, which makes walls[1] a wall of the hole at (20, 20).
    for (const Hole& hole : holes)
      for (const double side : {-5, 5}) walls.Append(FaceAt(input->GetBody(), {hole.x, hole.y + side, 5}));
  }
  static size_t NbPatterns(const ZavBody* body) {
    return ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators().size();
  }
  ZavListPtrZavFace walls;
};

}  // namespace

TEST_F(HoleGrid, ComesOffAndReturns) {
  // The plate of 96000 less six bores of pi * 25 * 10 is 91287.611, and 6 outer faces with 12 half
  // walls make 18.
  ASSERT_TRUE(IsSolid(input->GetBody(), 91287.611, 18));
  ZavPersistentBody* bared = Off({walls[1]});
  ASSERT_TRUE(bared) << Refusal();
  // Naming a single wall is enough to take all six holes off, because they form one pattern.
  EXPECT_TRUE(IsSolid(bared->GetBody(), 96000, 6));
  ZavBody* back = Redone(bared);
  EXPECT_TRUE(IsSolid(back, 91287.611, 18));
  EXPECT_EQ(NbPatterns(back), 1);
}

TEST_F(HoleGrid, GoesThroughAThickerPlate) {
  ZavPersistentBody* bared = Off({walls[1]});
  ASSERT_TRUE(bared) << Refusal();
  ZavBody* back = Redone(Moved(bared, {1, 1, 10}, {0, 0, 2}));
  // The holes have to follow the top to a depth of 12: 12 * (9600 - 6 * pi * 25) = 109545.133.
  EXPECT_TRUE(IsSolid(back, 109545.133, 18));
  EXPECT_EQ(NbPatterns(back), 1);
}

TEST_F(HoleGrid, GoesThroughAHigherPartOfThePlate) {
  ZavPersistentBody* bared = Off({walls[1]});
  ASSERT_TRUE(bared) << Refusal();
  ZavHoxJournalList journal;
  const ZavTopData data(&scene.configuration, &journal);
  const auto paste = ZavCreateTopPaste(&scene.factory, &data, bared->GetBody(), scene.Block({0, 0, 10}, {40, 80, 15}),
                                       ZavTopPasteType::Protrusion);
  // The step covers the two holes at x = 20. They become 15 deep and the other four stay at 10, so
  // 112000 - 70 * pi * 25 = 106502.213. A stepped plate has 8 faces, plus the 12 half walls.
  EXPECT_TRUE(IsSolid(Redone(Edited(bared, *paste)), 106502.213, 20));
}

TEST_F(HoleGrid, IsOnlyListedByASimulation) {
  ZavfynRemoveFeatureSettings settings(Number);
  settings.SetSimulationMode(true);
  ZavListPtrZavPersistentFace one;
  infra.GetListOfPersistentFacesInContainer({walls[1]}, input, one);
  const auto op = ZavCreateRiloRemoveFeatureOpe(&scene.factory, &scene.topData, input, one, &infra, settings);
  ASSERT_EQ(op->Run(), 0);
  ZavListPtrZavFace faces;
  op->GetListOfPropagatedFacesToRemove(faces);
  // One wall was named, yet the walls of the whole pattern are listed.
  EXPECT_TRUE(faces.IsSameSet(walls));
  EXPECT_TRUE(op->TakeContextualFeatureFollowers().empty());
}

// A pad with leaning sides on a block whose top rises.
TEST_F(GroupRedo, StampsRiseWithTheirSupportOrKeepTheirTop) {
  for (const bool keepsTop : {false, true}) {
    SCOPED_TRACE(keepsTop);
    // Otherwise the second round would start with the followers of the first still filed under the
    // same number.
    infra.CleanFollowersForOperator(Number);
    const ZavListPtrZavFace faces = DescribedPad();
    ASSERT_EQ(faces.Size(), 5);
    EXPECT_TRUE(IsSolid(input->GetBody(), 250807.166, 11));
    if (keepsTop) {
      infra.SetSpecInfra(std::make_unique<ZavJexSpecInfra>());
      infra.GetSpecInfra()->AppendParameter(
          Number, SharedPtr<ZavManifoldParameter>::Take(
                      new ZavManifoldKeepTopValueImpl(ZavManifoldParameter::KeepStampTop,
                                                      scene.FeatureAt(input->GetBody(), {50, 30, 50}), true))
                      .get());
    }
    ZavPersistentBody* bared = Off(faces);
    ASSERT_TRUE(bared) << Refusal();
    EXPECT_TRUE(IsSolid(bared->GetBody(), 240000, 6));
    ZavBody* back = Redone(Moved(bared, {1, 1, 40}, {0, 0, 5}));
    // The raised block has 270000. A pad that rises keeps its own 10807.166. A pad whose top stays
    // at z = 50 keeps its walls in place too, so what remains is its old upper half above z = 45,
    // which is 5110.556.
    EXPECT_TRUE(IsSolid(back, keepsTop ? 275110.556 : 280807.166, 11));
    EXPECT_EQ(StampsOn(back).Size(), 1);
    EXPECT_TRUE(scene.FeatureAt(back, {31, 30, 47})->GetAsDraftManifold());
  }
}

TEST_F(GroupRedo, AFeatureThatIsTheWholeBodyLeavesNothing) {
  ZavBody* block = scene.Block(100, 60, 40);
  input = Described(block);
  ZavListPtrZavCellManifold manifolds;
  block->GetLiveBody()->GetCellManifolds(2, manifolds);
  // The group is filled by hand instead of by a recogniser, so that the feature covers the
  // complete block. Its removal still has to return a body object, though one without faces.
  const auto group = std::make_shared<ZavCellManifoldGroup>(
      &scene.factory, 0, ZavCellManifoldGroupLayerCatalog::GetCellManifoldLogoLayer(), manifolds);
  block->GetLiveBody()->AddGroup(group);
  const auto op = ZavCreateRiloRemoveLogoOpe(&scene.factory, &scene.topData, input, {group.get()}, &infra, Number);
  ZavPersistentBody* result = nullptr;
  infra.RunSameInfraOperator(op.get(), result);
  ASSERT_TRUE(result);
  EXPECT_EQ(FaceCount(result->GetBody()), 0);
}

// Of the stamp, only the new top is known: the walls lean as they did, and reach down to the old foot.
TEST_F(GroupRedo, AStampWithAnotherTopIsBuiltAnew) {
  const ZavListPtrZavFace faces = DescribedPad();
  ASSERT_EQ(faces.Size(), 5);
  ZavPersistentBody* bared = Off(faces);
  ASSERT_TRUE(bared) << Refusal();
  ZavRiloInfra::Followers followers;
  infra.GetAllFollowerList(Number, followers);
  ASSERT_EQ(followers.Size(), 1);
  ZavPersistentBody* top =
      infra.CreateExtractPersistentBody(input, ZavListPtrZavCell{FaceAt(input->GetBody(), {50, 30, 50})});
  // The follower has to get its new top before the redo, which builds the pad from it.
  followers[1]->GetAsAdvancedStampFollower()->SetNewInputShapePBody(infra.CreatePersistentBodyFromTransfo(top, Up(5)));
  const double slope = std::tan(10 * ZavDegreeToRadian), x = 40 - 20 * slope, y = 30 - 20 * slope;  // of the top
  const auto area = [&](double below) { return (x + 2 * below * slope) * (y + 2 * below * slope); };
  // Simpson's rule is exact here, as the cross-section is quadratic in the depth. The pad is 15
  // high, from the foot at z = 40 to the new top at 55, and its foot widens to 40 + 10 * slope,
  // about 41.8, along x.
  const double pad = 15.0 / 6 * (area(0) + 4 * area(7.5) + area(15));
  EXPECT_TRUE(IsSolid(Redone(bared), 240000 + pad, 11));
}
