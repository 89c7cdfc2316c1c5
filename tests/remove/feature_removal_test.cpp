/*
 * Removes features from solids of known size and compares what is left with plain arithmetic or
 * with the sharp body. A test builds a body with the Scene, has its manifolds created, picks faces
 * by a point on them and runs the removal, either through ZavRiloInfra or on an operator of its
 * own. The number in the settings ties a removal to its followers, which tell what came off and
 * are what a redo starts from. Tests that remove several times through one infra therefore count
 * that number up.
 */
#include <gtest/gtest.h>

#include "BossOnARidge.h"
#include "IsSolid.h"
#include "RecordToRead.h"
#include "Roads.h"
#include "ZavError.h"
#include "ZavExtHoxReplay.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloRemoveFeature.h"
#include "ZavRiloRemoveFeatureOpe.h"
#include "ZavfynContext.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

namespace {

// Holds the scene and the infra that a test works with, and the steps that nearly every removal
// needs first.
class FeatureRemoval : public testing::Test {
 protected:
  // Prepares a body for removal: the behavior is set before the manifolds are created. It also
  // puts the behavior of the scene back in force, so a test that wants another one must set it
  // after this call.
  ZavPersistentBody* Described(ZavBody* body) {
    infra.SetDRepBehavior(&scene.behavior);
    ZavPersistentBody* input = infra.AppendInputBody(body);
    EXPECT_EQ(infra.CreateManifolds(input, nullptr, nullptr), S_OK);
    return input;
  }
  // Translates a point on the body into the persistent face that RemoveFeature expects. The point
  // must lie on a face of this very body, so faces have to be picked again for each new input.
  ZavListPtrZavPersistentFace FaceOf(ZavPersistentBody* body, const ZavMathPoint& at) {
    ZavListPtrZavPersistentFace faces;
    infra.GetListOfPersistentFacesInContainer({FaceAt(body->GetBody(), at)}, body, faces);
    return faces;
  }
  // Fetches what the removal with this operator number left behind; the number must be the one
  // given to its settings.
  ZavRiloInfra::Followers Followers(int numOperatorId) {
    ZavRiloInfra::Followers followers;
    infra.GetAllFollowerList(numOperatorId, followers);
    return followers;
  }
  Scene scene;
  // Declared after the scene because it is initialised from the factory and configuration in
  // there; members are built in the order of declaration and destroyed in reverse.
  ZavRiloInfra infra{scene.factory, &scene.configuration};
};

}  // namespace

// Picks one face and expects the ribbons on its borders to come off, those built last before those
// they run over. In the chain, the round of 3 was laid over the one of 10, so it goes first and
// the fillets take two passes. Three equal rounds that meet in one corner go in a single pass.
TEST_F(FeatureRemoval, RibbonsAroundAPickedFaceComeOffInOrder) {
  ZavBody* block = scene.Block(100, 60, 40);
  const struct {
    const char* name;
    ZavBody* body;
    ZavMathPoint picked;
    std::vector<double> radii;  // of the fillets, in the order in which they come off; 0 for a chamfer
    // Counts passes with fillets only: the case with radii 1, 6 and 0 has two, since the chamfer
    // at its end does not count.
    int filletPasses;
  } cases[] = {
      {"one fillet", scene.Filleted(block, {{100, 0, 20}}, 5), {100, 30, 20}, {5}, 1},
      {"the fillet itself", scene.Filleted(block, {{100, 0, 20}}, 5), {98.5355, 1.4645, 20}, {5}, 1},
      {"corner with joint",
       scene.Filleted(block, {{50, 0, 40}, {0, 30, 40}, {0, 0, 20}}, 5),
       {50, 30, 40},
       {5, 5, 5},
       1},
      {"a chain over an earlier fillet",
       scene.Filleted(scene.Filleted(block, {{100, 0, 20}}, 10), {{50, 0, 40}}, 3),
       {50, 0, 20},
       {3, 10},
       2},
      {"chamfer", scene.Chamfered(block, {{50, 0, 40}}, 5), {50, 30, 40}, {0}, 0},
      {"a chamfer that fillets run over",
       scene.Filleted(scene.Filleted(scene.Chamfered(block, {{0, 30, 0}}, 1), {{0, 60, 20}}, 6), {{50, 60, 0}}, 1),
       {0, 30, 20},
       {1, 6, 0},
       2},
      {"a chamfer with a round on its border",
       scene.Filleted(scene.Chamfered(block, {{50, 0, 40}}, 5), {{50, 0, 35}}, 1),
       {50, 0, 20},
       {1, 0},
       1},
      {"a chamfer between two rounds",
       scene.Chamfered(scene.Filleted(block, {{50, 60, 40}, {100, 30, 40}, {100, 30, 0}}, 5), {{100, 60, 20}}, 1),
       {100, 30, 20},
       {5, 5, 5, 0},
       1},
      {"a chamfer that stops midway",
       scene.Joined(scene.Chamfered(scene.Block(50, 60, 40), {{25, 0, 40}}, 5), scene.Block({50, 0, 0}, {100, 60, 40})),
       {50, 30, 40},
       {},
       0},
      {"nothing there", scene.Filleted(block, {{100, 0, 20}}, 5), {0, 30, 20}, {}, 0},
  };
  int number = 0;
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZavPersistentBody* input = Described(each.body);
    ZavHoxOutput trace;
    // Listens from here to the end of the round, so the text holds the messages of this one
    // removal.
    const ZavScopedTrace listen(trace);
    ZavPersistentBody* bared =
        infra.RemoveFeature(input, FaceOf(input, each.picked), ZavfynRemoveFeatureSettings(++number));
    ASSERT_TRUE(bared);
    const ZavRiloInfra::Followers followers = Followers(number);
    std::vector<double> radii;
    for (ZavRiloContextualFeatureFollower* follower : followers) {
      ASSERT_TRUE(follower->GetAsBoneFollower());
      // A chamfer gives null here and is noted as radius 0, the same mark that the table uses.
      const ZavBoneFillet* fillet = follower->GetAsBoneFollower()->GetContextualManifold()->GetAsBoneFillet();
      radii.push_back(fillet ? fillet->GetRadius() : 0);
      EXPECT_FALSE(follower->GetAsBoneFollower()->GetEdgesToFillet().IsEmpty());
    }
    EXPECT_EQ(radii.size(), each.radii.size());
    // A wrong count has been reported above without ending the test, so the loop stops at the
    // shorter list.
    for (size_t i = 0; i < std::min(radii.size(), each.radii.size()); ++i)
      EXPECT_NEAR(radii[i], each.radii[i], 1e-6) << i;
    // When there is nothing to take off, the input itself comes back, not an equal copy, and the
    // checks of volume and trace do not apply.
    if (each.radii.empty()) {
      EXPECT_EQ(bared, input);
      continue;
    }
    // 100 by 60 by 40 makes 240000, and 6 faces mean that no sliver of a ribbon is left.
    EXPECT_TRUE(IsSolid(bared->GetBody(), 240000, 6));
    EXPECT_EQ(infra.GetLastError(), nullptr);
    EXPECT_NE(trace.GetText().find("check point ManifoldsToRemove\n"), std::string::npos);
    EXPECT_NE(trace.GetText().find("RemoveFeature Nb Fillet Pass   : " + std::to_string(each.filletPasses)),
              std::string::npos)
        << trace.GetText();
  }
}

// The ring opens at corners that it shares with the fillets beside it.
TEST_F(FeatureRemoval, TheRingAroundABossComesOffWithWhatMeetsIt) {
  const BossOnARidge boss(scene);
  ZavPersistentBody* input = Described(boss.rounded);
  ZavPersistentBody* bared = infra.RemoveFeature(input, FaceOf(input, {6, 30, 60}), ZavfynRemoveFeatureSettings(1));
  ASSERT_TRUE(bared);
  // The same boss without rounds gives the expected volume and number of faces, so nothing has to
  // be worked out by hand.
  EXPECT_TRUE(IsSolid(bared->GetBody(), Volume(boss.sharp), FaceCount(boss.sharp)));
}

TEST_F(FeatureRemoval, RoundsComeOffWhereFacesBesideThemMislead) {
  ZavBody* corner = scene.Joined(scene.Block(100, 60, 10), scene.Block(12, 60, 70));
  // The cylinder stands on the plate, half sunk into the wall that ends at x 12. Its axis is at x
  // 18, y 30 and its radius 12, so it leaves the wall at y 30 - sqrt(144 - 36), about 19.6. That
  // is where the edge to be rounded is picked below.
  ZavBody* boss = scene.Joined(corner, scene.Cylinder(18, 30, 12, 40, 10));
  // The tool reaches up to 41, one above the block, so that the cut is open at the top and no two
  // faces coincide there.
  ZavBody* pocket = scene.Cut(scene.Block(100, 60, 40), scene.Block({30, 20, 25}, {70, 45, 41}));
  const struct {
    const char* name;
    // The sharp body is the one from which the rounded one was made, and thus the expected result.
    ZavBody *sharp, *rounded;
    ZavMathPoint picked;
  } cases[] = {
      // It is no end of a round that stops midway.
      {"the top of the boss touches nothing but the round and what that leans on",
       boss,
       scene.Filleted(boss, {{12, 19.6, 30}}, 2),
       {30, 30, 30}},
      {"later rounds lean on what is left of a corner",
       pocket,
       scene.Filleted(scene.Filleted(pocket, {{50, 20, 40}}, 2), {{70, 32.5, 40}, {70, 20, 32.5}}, 2),
       {70, 33, 32}},
  };
  int number = 0;
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZavPersistentBody* input = Described(each.rounded);
    ZavPersistentBody* bared =
        infra.RemoveFeature(input, FaceOf(input, each.picked), ZavfynRemoveFeatureSettings(++number));
    ASSERT_TRUE(bared);
    EXPECT_TRUE(IsSolid(bared->GetBody(), Volume(each.sharp), FaceCount(each.sharp)));
  }
}

// Where a ribbon of an outer edge meets one of an inner edge, a face that is no feature fills the corner.
TEST_F(FeatureRemoval, OuterAndInnerRibbonsMeetInCorners) {
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* pocket = scene.Cut(block, scene.Block({30, 20, 25}, {70, 45, 41}));
  ZavBody* boss = scene.Joined(block, scene.Block({30, 20, 40}, {70, 45, 60}));
  const ZavMathPoint inPocket{70, 33, 32}, onBoss{70, 33, 50};
  const struct {
    const char* name;
    ZavBody* body;
    ZavMathPoint wall;
    // Without ribbons. The pocket takes 40 x 25 x 15 = 15000 from the 240000 of the block, the
    // boss adds 40 x 25 x 20 = 20000.
    double volume;
  } cases[] = {
      {"rounds of a pocket", scene.Filleted(pocket, {{70, 32.5, 40}, {70, 20, 32.5}}, 4), inPocket, 225000},
      {"bevels of a pocket", scene.Chamfered(pocket, {{70, 32.5, 40}, {70, 45, 32.5}}, 3), inPocket, 225000},
      {"rounds of a boss", scene.Filleted(boss, {{70, 32.5, 40}, {70, 20, 50}}, 5), onBoss, 260000},
      {"with a later round over one of them",
       scene.Filleted(scene.Filleted(boss, {{70, 45, 50}, {70, 32.5, 40}}, 3), {{70, 32.5, 60}}, 1), onBoss, 260000},
  };
  int number = 0;
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZavPersistentBody* input = Described(each.body);
    // Kept in a variable because the redo further down needs the persistent context of the same
    // settings.
    const ZavfynRemoveFeatureSettings settings(++number);
    ZavPersistentBody* bared = infra.RemoveFeature(input, FaceOf(input, each.wall), settings);
    ASSERT_TRUE(bared);
    // Six faces of the block and five of the pocket or boss make 11; a corner face left behind
    // would raise the count.
    EXPECT_TRUE(IsSolid(bared->GetBody(), each.volume, 11));
    // The same number as in the removal, since the redo finds its followers by it.
    const ZavPersistentBody* back =
        infra.RedoFeature(bared, number, {input}, {}, nullptr, nullptr, settings.GetPersistentContext(), nullptr);
    ASSERT_TRUE(back);
    EXPECT_NEAR(Volume(back->GetBody()), Volume(each.body), 0.01);
  }
}

// The sharp corner of one side would run through the ribbon on the other one.
TEST_F(FeatureRemoval, SimplifiedWallsLoseRibbonsOnBothSides) {
  // The walls are 2 thick, also at the ribbons. The rounds of 10 and 8 share their axis at 10, 10,
  // from which the sharp inner corner at 2, 2 is 8 x sqrt(2) = 11.3 away, beyond the outer round.
  // The bevels lie on x + y = 10 and x + y = 12.828, which are 2 apart as well, while the inner
  // corner has x + y = 4.
  ZavBody *outside = scene.Block(100, 60, 40), *inside = scene.Block({2, 2, 2}, {98, 58, 38});
  const struct {
    const char* name;
    ZavBody* body;
  } cases[] = {
      {"rounds", scene.Cut(scene.Filleted(outside, {{0, 0, 20}}, 10), scene.Filleted(inside, {{2, 2, 20}}, 8))},
      {"bevels", scene.Cut(scene.Chamfered(outside, {{0, 0, 20}}, 10), scene.Chamfered(inside, {{2, 2, 20}}, 8.828))},
  };
  for (const Road& road : AllRoads()) {
    SCOPED_TRACE(road.name);
    const RoadTaken taken(road, scene.configuration);
    for (const auto& each : cases) {
      SCOPED_TRACE(each.name);
      ZavPersistentBody* input = Described(each.body);
      ZavDRepBehavior simplifying(nullptr, ZavDRepBehavior::Defeaturing);
      // Has to follow Described, which sets the behavior of the scene.
      infra.SetDRepBehavior(&simplifying);
      ZavfynRemoveFeatureSettings settings;
      settings.SetFollowersCreation(false);
      const ZavPersistentBody* bared = infra.RemoveFeature(input, FaceOf(input, {2, 30, 20}), settings);
      // Put back before the assertion, which may leave the test, and before the local behavior
      // goes out of scope.
      infra.SetDRepBehavior(&scene.behavior);
      ASSERT_TRUE(bared);
      // Both ribbons are gone, though only the inner wall was picked: 240000 - 193536 = 46464.
      EXPECT_NEAR(Volume(bared->GetBody()), 240000 - 96 * 56 * 36, 0.01);
    }
  }
}

TEST_F(FeatureRemoval, PatternsGoAsAWhole) {
  ZavBody* plate = scene.Cut(scene.Drilled(scene.Block(120, 80, 10), {{20, 20, 5}, {60, 20, 5}, {100, 20, 5}}),
                             scene.Block({50, 50, 5}, {70, 70, 11}));
  ZavPersistentBody* input = Described(plate);
  std::vector<ZavListPtrZavFace> holes;
  ZavListPtrZavFace sides;
  // Each hole consists of two half cylinders, found at y 15 and y 25 around the axis at y 20. The
  // three holes thus put six faces into sides.
  for (const double x : {20, 60, 100}) {
    holes.push_back({FaceAt(plate, {x, 15, 5}), FaceAt(plate, {x, 25, 5})});
    sides.Append(holes.back());
  }
  const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
      new ZavPatternManifoldSpecificationAttribute(3, ZavMathVector(40, 0, 0), ZavPatternBuilding_Created));
  // Needs the live body of the plate, so the manifolds must have been created before.
  ASSERT_TRUE(ZavRiloPatternUtilities::DeclarePattern(*plate->GetLiveBody(), holes, row));
  const ZavListPtrZavPersistentFace one = FaceOf(input, {20, 15, 5});
  ZavfynRemoveFeatureSettings settings;
  settings.SetFollowersCreation(false);
  const ZavPersistentBody* bared = infra.RemoveFeature(input, one, settings);
  ASSERT_TRUE(bared);
  // The plate measures 96000. All three holes are filled, though one half of one hole was picked,
  // while the pocket of 20 x 20 x 5 = 2000 stays.
  EXPECT_NEAR(Volume(bared->GetBody()), 96000 - 2000, 0.01);
  // The same pick once more, now only to be told which faces would go; the order in which they are
  // named does not matter.
  settings.SetSimulationMode(true);
  const auto op = ZavCreateRiloRemoveFeatureOpe(&scene.factory, &scene.topData, input, one, &infra, settings);
  ASSERT_EQ(op->Run(), 0);
  ZavListPtrZavFace faces;
  op->GetListOfPropagatedFacesToRemove(faces);
  EXPECT_TRUE(faces.IsSameSet(sides));
}

// Patterns whose instances all move with an edit stay where they are.
TEST_F(FeatureRemoval, WhatTheEditChangesInPlaceIsFollowedOnly) {
  ZavBody* body = scene.Block(100, 60, 40);
  for (const double x : {10, 40, 70}) body = scene.Joined(body, scene.Block({x, 20, 40}, {x + 10, 30, 45}));
  ZavPersistentBody* input = Described(body);
  std::vector<ZavListPtrZavFace> instances;
  for (const double x : {10, 40, 70})
    instances.push_back({FaceAt(body, {x + 5, 25, 45}), FaceAt(body, {x, 25, 42}), FaceAt(body, {x + 10, 25, 42}),
                         FaceAt(body, {x + 5, 20, 42}), FaceAt(body, {x + 5, 30, 42})});
  const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
      new ZavPatternManifoldSpecificationAttribute(3, ZavMathVector(30, 0, 0), ZavPatternBuilding_Iso));
  ASSERT_TRUE(ZavRiloPatternUtilities::DeclarePattern(*body->GetLiveBody(), instances, row));
  for (const bool repeats : {false, true}) {
    // Turns false into level 0 and true into level 1. The body stays the same at both, but at
    // level 1 the operator reports the pattern for a redo and yields three followers, as many as
    // there are instances.
    const ZavScopedSwitch patterns = ZavScopedSwitch::Level(64, repeats);
    const auto op = ZavCreateRiloRemoveFeatureOpe(&scene.factory, &scene.topData, input, FaceOf(input, {45, 25, 45}),
                                                  &infra, ZavfynRemoveFeatureSettings(1));
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetResultPersistentBody(), input);
    EXPECT_EQ(op->GetEditNoRemoveRedoPattern(), repeats);
    EXPECT_EQ(op->TakeContextualFeatureFollowers().size(), repeats ? 3u : 0u);
  }
}

// A face between parallel ones, declared as a chamfer: no removal can close its gap.
TEST_F(FeatureRemoval, WhatCannotGoIsNamedOrStays) {
  ZavPersistentBody* input = Described(scene.Chamfered(scene.Block(100, 60, 40), {{0, 30, 40}}, 5));
  ZavLiveBody* live = input->GetBody()->GetLiveBody();
  const auto manifoldAt = [&](const ZavMathPoint& at) {
    return ZavListPtrZavCellManifold{live->GetCellManifold(FaceAt(input->GetBody(), at))};
  };
  const ZavMathPoint side{100, 30, 20};
  // The plane at x 100 gives up its own declaration first, so that the false chamfer can take its
  // place.
  live->RemoveDeclarativeManifold(manifoldAt(side)[1]->GetDeclarativeManifold());
  ZavBoneChamfer::Definition parallel;
  // The supports are the sides at y 0 and y 60. Being parallel they never meet, however far they
  // are extended over the gap.
  parallel.firstSupports = manifoldAt({50, 0, 20}), parallel.secondSupports = manifoldAt({50, 60, 10});
  parallel.firstValue = parallel.secondValue = 30;
  live->AddDeclarativeManifold(std::make_shared<ZavBoneChamfer>(&scene.factory, 0, manifoldAt(side), parallel));

  // Picking a support draws the false chamfer in, and the removal fails as a whole: no body, no
  // followers, but an error that points to the face at fault.
  EXPECT_EQ(infra.RemoveFeature(input, FaceOf(input, {50, 60, 10}), ZavfynRemoveFeatureSettings(1)), nullptr);
  ASSERT_TRUE(infra.GetLastError());
  EXPECT_EQ(infra.GetLastError()->GetKey(), "TopOpInRemoveFeatureErrorLiveOpe_ERR_8418");
  EXPECT_TRUE(infra.GetLastErrorCells().Contains(FaceAt(input->GetBody(), side)));
  EXPECT_TRUE(Followers(1).IsEmpty());

  ZavfynRemoveFeatureSettings asFarAsPossible(2);
  // With this setting a face that cannot go no longer stops the others. The real chamfer comes
  // off, which restores the 240000, and the false one is listed in the outcome.
  asFarAsPossible.SetMinimumPropagation(true);
  ZavRemoveFeatureResultData outcome;
  ZavListPtrZavPersistentFace both = FaceOf(input, side);
  // Middle of the real chamfer, which runs from x 0, z 35 to x 5, z 40.
  both.Append(FaceOf(input, {2.5, 30, 37.5}));
  ZavPersistentBody* bared = infra.RemoveFeature(input, both, asFarAsPossible, nullptr, &outcome);
  ASSERT_TRUE(bared);
  EXPECT_NEAR(Volume(bared->GetBody()), 240000, 0.01);
  ZavListPtrZavFace left;
  outcome.GetInputBodyRemovedFailureFaceList(left);
  EXPECT_EQ(left, ZavListPtrZavFace{FaceAt(input->GetBody(), side)});
}

// One fillet runs over the other: they come off one after the other.
TEST_F(FeatureRemoval, TellsHowFarItIs) {
  ZavPersistentBody* input =
      Described(scene.Filleted(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5), {{50, 0, 40}}, 3));
  const auto op = ZavCreateRiloRemoveFeatureOpe(&scene.factory, &scene.topData, input, FaceOf(input, {50, 0, 20}),
                                                &infra, ZavfynRemoveFeatureSettings(1));
  std::vector<double> told;
  // Must be set before the run. Equal values in a row are allowed, steps back are not, and the
  // last one has to be 100.
  op->GetPersistentOperatorImpl()->GetPersistentContext()->SetProgressCallback(
      [&](double percent) { told.push_back(percent); });
  ASSERT_EQ(op->Run(), 0);
  EXPECT_GE(told.size(), 2u);
  EXPECT_TRUE(std::is_sorted(told.begin(), told.end()));
  EXPECT_EQ(told.back(), 100);
}

// Both rounds border the side at y 0, so picking that side takes off two unless a setting holds
// one or both back. The declared fillet is the one at x 100; the other stays subject to the
// default.
TEST_F(FeatureRemoval, SettingsDecideWhatStays) {
  ZavPersistentBody* input =
      Described(scene.Filleted(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5), {{0, 0, 20}}, 5));
  // What a round of radius 5 cuts off: the square of 25 less its quarter circle, times the height
  // of 40, about 214.6.
  const double corner = 25 * (1 - M_PI / 4) * 40;  // of one fillet
  // Middle of the arc around the axis at 95, 5: 5 x cos 45 degrees is 3.5355, which gives 98.5355
  // and 1.4645.
  const ZavMathPoint fillet{98.5355, 1.4645, 20};
  ZavManifold* declared = input->GetBody()->GetLiveBody()->GetDeclarativeManifold(FaceAt(input->GetBody(), fillet));
  const struct {
    const char* name;
    ZavMathPoint picked;
    // A plain function pointer, so the lambdas in the table cannot capture anything and get the
    // fillet handed in.
    void (*choose)(ZavfynRemoveFeatureSettings& settings, ZavManifold* fillet);
    int removed;
  } cases[] = {
      {"default", {50, 0, 20}, [](auto&, auto*) {}, 2},
      {"ignored",
       {50, 0, 20},
       [](auto& settings, auto* fillet) { settings.AppendIgnoredManifoldsToRemove({fillet}); },
       1},
      {"not mandatory",
       {50, 0, 20},
       [](auto& settings, auto* fillet) { settings.AppendNotMandatoryManifoldsToRemove(fillet); },
       1},
      {"no ribbons", {50, 0, 20}, [](auto& settings, auto*) { settings.SetAllowFilletChamferRemoveRedo(false); }, 0},
      {"selected stay", fillet, [](auto& settings, auto*) { settings.SetKeepAllSelectedFeatures(true); }, 0},
      {"straight, a support", {50, 0, 20}, [](auto& settings, auto*) { settings.SetStraightRemoval(true); }, 0},
      {"straight, itself", fillet, [](auto& settings, auto*) { settings.SetStraightRemoval(true); }, 1},
      {"simulation", {50, 0, 20}, [](auto& settings, auto*) { settings.SetSimulationMode(true); }, 0},
  };
  int number = 0;
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZavfynRemoveFeatureSettings settings(++number);
    each.choose(settings, declared);
    const ZavPersistentBody* bared = infra.RemoveFeature(input, FaceOf(input, each.picked), settings);
    ASSERT_TRUE(bared);
    // Each round that stays still lacks its corner: with one removed, 240000 - 214.6 = 239785.4 is
    // left.
    EXPECT_NEAR(Volume(bared->GetBody()), 240000 - (2 - each.removed) * corner, 0.01);
    EXPECT_EQ(Followers(number).Size(), each.removed);
  }
  // Tells whether a removal with default settings did anything, as an unchanged body comes back as
  // the same pointer. It takes a new number each time.
  const auto changes = [&] {
    return infra.RemoveFeature(input, FaceOf(input, {50, 0, 20}), ZavfynRemoveFeatureSettings(++number)) != input;
  };
  {
    const RoadTaken before({"", {{"", 1}}}, scene.configuration);
    ZavfynRemoveFeatureSettings settings(++number);
    settings.AppendNotMandatoryManifoldsToRemove(declared);
    const ZavPersistentBody* bared = infra.RemoveFeature(input, FaceOf(input, {50, 0, 20}), settings);
    ASSERT_TRUE(bared);
    EXPECT_NEAR(Volume(bared->GetBody()), 240000 - corner, 0.01) << "not mandatory, for old models";
  }
  // Holds for one removal only: the first call leaves the rounds alone, the second takes them off
  // again. The order of the two checks matters.
  infra.SetStraightRibbonRemovalForNextRemoveFeature(true);
  EXPECT_FALSE(changes()) << "straight, for whoever comes next";
  EXPECT_TRUE(changes());
}

TEST_F(FeatureRemoval, ASimulationNamesTheFacesOnly) {
  ZavPersistentBody* input = Described(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5));
  ZavfynRemoveFeatureSettings settings;
  settings.SetSimulationMode(true);
  const auto op = ZavCreateRiloRemoveFeatureOpe(&scene.factory, &scene.topData, input->GetBody(),
                                                {FaceAt(input->GetBody(), {100, 30, 20})}, settings);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), input->GetBody());
  ZavListPtrZavFace faces;
  op->GetListOfPropagatedFacesToRemove(faces);
  // The flat side that was picked is not in the list, as only the round next to it would go.
  EXPECT_EQ(faces, ZavListPtrZavFace{FaceAt(input->GetBody(), {98.5355, 1.4645, 20})});
}

TEST_F(FeatureRemoval, AStoppedRunLeavesNothing) {
  // The round of 3 runs over the one of 10, so the removal takes two passes and can be stopped in
  // the second, when the first has already done its work.
  ZavPersistentBody* input =
      Described(scene.Filleted(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 10), {{50, 0, 40}}, 3));
  for (const int checkpoint : {7003001, 7003002, 7002003}) {
    SCOPED_TRACE(checkpoint);
    const auto op = ZavCreateRiloRemoveFeatureOpe(&scene.factory, &scene.topData, input, FaceOf(input, {50, 0, 20}),
                                                  &infra, ZavfynRemoveFeatureSettings(1));
    ZavfynPersistentContext* context = op->GetPersistentOperatorImpl()->GetPersistentContext();
    int passed = 0;  // stops in the second pass
    // The count goes up only at the checkpoint under test, because && skips the right side
    // elsewhere. The answer is true just once, on the second visit.
    context->SetInterruptCallback([&](int at) { return at == checkpoint && ++passed == 2; });
    EXPECT_NE(op->Run(), 0);
    EXPECT_EQ(op->GetResultPersistentBody(), nullptr);
    EXPECT_TRUE(context->GetInterruptionRequested());
    // Without this the callback would go on counting during the next run, which has to finish
    // undisturbed.
    context->SetInterruptCallback({});
    ASSERT_EQ(op->Run(), 0) << "the next run starts afresh";
    EXPECT_NEAR(Volume(op->GetResult()), 240000, 0.01);
  }
}

TEST_F(FeatureRemoval, ARecordRunsAgain) {
  ZavPersistentBody* input = Described(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5));
  const auto op =
      ZavCreateRiloRemoveFeatureOpe(&scene.factory, &scene.topData, input->GetBody(),
                                    {FaceAt(input->GetBody(), {100, 30, 20})}, ZavfynRemoveFeatureSettings(3));
  ZavMathStream out;
  // Written before any run, so the record holds the input alone and the removal has to be done
  // anew by the operator that is read.
  op->WriteInput(out);

  short first = 0, second = 0;
  const auto replay = SharedPtr<ZavExtHoxReplay>::Take(op->IsRecordable(first, second));
  ZavMathStream in(out.GetBytes());
  // The replay must be attached before the operator is loaded from the stream.
  in.SetReplay(replay.get());
  const std::unique_ptr<ZavTopOperator> again(ZavLoadRiloRemoveFeature(in));
  ASSERT_TRUE(again);
  ASSERT_EQ(again->Run(), 0);
  EXPECT_NEAR(Volume(again->GetResult()), 240000, 0.01);
  ZavHoxOutput after;
  // The cast holds because the loader used here builds a remove operator. Its dump shows that the
  // number 3 made it through the record.
  static_cast<ZavRiloRemoveFeatureOpe&>(*again).Dump(after);
  EXPECT_NE(after.GetText().find(" _NumOperatorId                = 3\n"), std::string::npos) << after.GetText();
}

TEST_F(FeatureRemoval, OldRecordsAreRead) {
  // Writes the layouts of versions 1 to 8, which differ in the fields they contain. Version 1 has
  // the faces, five flags and three empty lists; version 5 also has the ribbon flag, two unnamed
  // flags and the operator number.
  class OldRecord : public ZavRiloRemoveFeature {
   public:
    using ZavRiloRemoveFeature::ZavRiloRemoveFeature;
    short version = 1;
    ZavListPtrZavFace faces;
    void WriteInput(ZavMathStream& stream) override {
      const ZavListPtrZavFace none;
      // Calls the writer of the base directly, as the one of ZavRiloRemoveFeature would add its
      // own fields before those written here.
      ZavRiloRemoveRedoOperator::WriteInput(stream);
      stream.OpenWriteStreamHeader(1, "");
      stream.WriteShort(version, "iVersion");
      stream.WriteObjects(faces, "NbFacesToRemove");
      if (version >= 4) stream.WriteBoolean(true, "AllowFilletChamferRemoveRedo");
      for (const char* option : {"AllowPatternRemoveRedo", "MinPropagation", "KeepAllSelectedFeatures",
                                 "HasRemoveFilletStoppedOnJoint", "ParentOperatorWithDuplicationMode"})
        stream.WriteBoolean(false, option);
      if (version >= 7) stream.WriteBoolean(true, "FollowersCreation");
      // Dropped from version 6 on. The reader goes by position, so a field must be left out or
      // written exactly as its version demands.
      if (version <= 5) stream.WriteObjects(none, "NbLeastDMToRemove");
      stream.WriteObjects(none, "NbSensitiveDM");
      stream.WriteObjects(none, "NBPersistentLimitingBodies");
      if (version >= 2) stream.WriteBoolean(true, "");
      if (version >= 3 && version <= 7) stream.WriteBoolean(true, "");
      if (version >= 7) stream.WriteObjects(none, "NbNotMandatoryManifolds");
      if (version >= 5) stream.WriteLong(3, "NumOperatorIDForFollower");
      stream.CloseWriteStreamHeader();
    }
  };
  ZavBody* body = Described(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5))->GetBody();
  for (short version = 1; version <= 8; ++version) {
    SCOPED_TRACE(version);
    const ZavListPtrZavFace side{FaceAt(body, {100, 30, 20})};
    auto old =
        std::make_unique<OldRecord>(&scene.factory, body, side, &scene.configuration, ZavfynRemoveFeatureSettings());
    // Both must be set before the operator is moved away below, since its WriteInput uses them.
    old->version = version, old->faces = side;
    ZavMathStream out;
    ZavRiloRemoveFeatureOpe(&scene.factory, scene.topData, std::move(old)).WriteInput(out);
    RecordToRead in(out);
    const std::unique_ptr<ZavTopOperator> again(ZavLoadRiloRemoveFeature(in));
    ASSERT_TRUE(again);
    ASSERT_EQ(again->Run(), 0);
    EXPECT_NEAR(Volume(again->GetResult()), 240000, 0.01);
  }
}

// Who reads the history of a body out of its features gets a report with each removal.
TEST_F(FeatureRemoval, HistoryModeReportsWhatCameOff) {
  infra.SetMorvanexMode(true);
  ZavPersistentBody* input =
      Described(scene.Chamfered(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5), {{0, 0, 20}}, 2));
  const auto op = ZavCreateRiloRemoveFeatureOpe(&scene.factory, &scene.topData, input, FaceOf(input, {50, 0, 20}),
                                                &infra, ZavfynRemoveFeatureSettings(1));
  // Runs the same operator twice: the counts must not add up, so the second report shows the same
  // two followers, one for the fillet and one for the chamfer.
  for (int run = 1; run <= 2; ++run) {
    SCOPED_TRACE(run);
    ASSERT_EQ(op->Run(), 0);
    ZavHoxOutput report;
    op->DumpOutput(report);
    for (const char* line :
         {"Nb Followers = 2", "Nb Bodies    = 2", "Nb Edges to Fillet  = 1", "Nb Edges to Chamfer = 1"})
      EXPECT_NE(report.GetText().find(line), std::string::npos) << line << "\n" << report.GetText();
  }
}

TEST_F(FeatureRemoval, GoesThereAndBackWithoutAConfiguration) {
  // An infra of its own with a null configuration. Described and FaceOf work on the one of the
  // fixture, so their steps are written out here.
  ZavRiloInfra plain(scene.factory, nullptr);
  plain.SetDRepBehavior(&scene.behavior);
  ZavPersistentBody* input = plain.AppendInputBody(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5));
  ASSERT_EQ(plain.CreateManifolds(input, nullptr, nullptr), S_OK);
  ZavListPtrZavPersistentFace side;
  plain.GetListOfPersistentFacesInContainer({FaceAt(input->GetBody(), {100, 30, 20})}, input, side);
  ZavPersistentBody* bared = plain.RemoveFeature(input, side, ZavfynRemoveFeatureSettings(1));
  ASSERT_NE(bared, nullptr);
  EXPECT_TRUE(IsSolid(bared->GetBody(), 240000, 6));
  const ZavPersistentBody* rounded = plain.RedoFeature(bared, 1, {input});
  ASSERT_NE(rounded, nullptr);
  // The redo brings back the seventh face, the round, and with it the volume of the input.
  EXPECT_TRUE(IsSolid(rounded->GetBody(), Volume(input->GetBody()), 7));
}
