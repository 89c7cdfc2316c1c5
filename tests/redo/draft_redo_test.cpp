/*
 * Takes drafts off bodies and checks that the redo puts them back, also after the body was edited
 * in between. A test describes a body so that its leaning sides are declared as drafts, makes it
 * the input, and takes the picked ones off with Off, which leaves followers on the infra under
 * Number. Redone then brings them back on the bared or edited body. OffForGood leaves no followers
 * and is for drafts that shall not return. The followers outlast one removal, so tests that remove
 * repeatedly clean them before the next round.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "IsSolid.h"
#include "LeanedBody.h"
#include "RedoTest.h"
#include "Roads.h"
#include "ZavHoxOutput.h"
#include "ZavJexSpecInfra.h"
#include "ZavMathConstants.h"
#include "ZavRecognizers.h"
#include "ZavRiloRemoveDraft.h"
#include "ZavRiloRemoveDraftOpe.h"
#include "ZavRiloRemoveFeatureOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavfynContext.h"

namespace {

class DraftRedo : public RedoTest {
 protected:
  // With its drafts against the vertical declared.
  ZavPersistentBody* Described(ZavBody* body) {
    // The infra gets a mere pointer to this recogniser, which therefore has to last until the
    // description is done.
    ZavDraftAdvancedRecognizer drafts;
    drafts.SetPullingDirection({0, 0, 1});
    ZavRiloInfra::ManifoldCreation how;
    how.extraAgents.Append(&drafts);
    return RedoTest::Described(body, how);
  }
  ZavPersistentBody* Off(const std::vector<ZavMathPoint>& picked,
                         ZavfynRemoveFeatureSettings settings = ZavfynRemoveFeatureSettings(Number)) {
    ZavListPtrZavFace faces;
    // The points are looked up on the input, so that has to be set before anything can be picked.
    // They need not be exact: {98, 30, 20} finds a side that is at x = 98.25 there.
    for (const ZavMathPoint& at : picked) faces.Append(FaceAt(input->GetBody(), at));
    // Done on a copy of the settings, so what the caller passed keeps its own value.
    settings.SetStraightRemoval(true);
    return RedoTest::Off(faces, settings);
  }
  ZavPersistentBody* OffForGood(const std::vector<ZavMathPoint>& picked) {
    ZavDRepBehavior simplifying(nullptr, ZavDRepBehavior::Defeaturing);
    // The infra keeps the address of a local behaviour, so the one of the scene has to be put back
    // before this function ends.
    infra.SetDRepBehavior(&simplifying);
    ZavfynRemoveFeatureSettings settings;
    settings.SetFollowersCreation(false);
    ZavPersistentBody* bared = Off(picked, settings);
    infra.SetDRepBehavior(&scene.behavior);
    return bared;
  }
  ZavRiloInfra::Followers Followers() {
    ZavRiloInfra::Followers followers;
    infra.GetAllFollowerList(Number, followers);
    return followers;
  }
  ZavBody* LeaningUpperHalf() {
    // The hinge is the underside of the upper half, at 20. Put on an upright lower half, the side
    // starts to lean half way up.
    return Leaned(scene, scene.Block({0, 0, 20}, {100, 60, 40}), {{100, 30, 30}}, {50, 30, 20}, 5);
  }
  // Steps lead to the upright rest of the side.
  ZavBody* LeaningPart() { return WithLeaningPart(scene.Block(100, 60, 40)); }
  ZavBody* WithLeaningPart(const ZavBody* body) {
    const ZavBody* leaning = Leaned(scene, scene.Block({80, 20, 0}, {100, 40, 60}), {{100, 30, 20}}, {90, 30, 0}, 5);
    // The inner cut leaves the wedge that the leaning side lacks, and the outer one takes it from
    // the body. Between y = 20 and 40 this costs 0.5 * 40 * 40 * tan(5°) * 20 = 1399.8, which
    // leaves 238600.2 of the 240000.
    return scene.Cut(body, scene.Cut(scene.Block({90, 20, 0}, {100, 40, 60}), leaning));
  }
  // Hinged on the underside, the side is 40 * tan(5°) = 3.5 further in at the top. The wedge it
  // loses is 0.5 * 40 * 3.5 * 60 = 4199.5.
  ZavBody* LeaningBlock() { return Leaned(scene, scene.Block(100, 60, 40), {{100, 30, 20}}, {50, 30, 0}, 5); }
};

}  // namespace

TEST_F(DraftRedo, DraftsComeOffAndReturn) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 5}});
  const struct {
    const char* name;
    ZavBody* body;
    std::vector<ZavMathPoint> picked;
    // The volume with the draft, and the one after it came off. The first must also be reached
    // again by the redo.
    double volume, upright;
    // A part between steps goes from 10 faces to 8: the two steps vanish, while the straightened
    // piece stays a face of its own beside the two upright ones. A case that also takes a round
    // off leaves a second follower.
    int faces, uprightFaces, followers = 1;
  } cases[] = {
      {"a side", LeaningBlock(), {{98, 30, 20}}, 235800.544, 240000, 6, 6},
      {"a side above an upright one",
       scene.Joined(scene.Block(100, 60, 20), LeaningUpperHalf()),
       {{99, 30, 30}},
       238950.136,
       240000,
       7,
       7},
      {"a part of a side, between two steps", LeaningPart(), {{98, 30, 20}}, 238600.181, 240000, 10, 8},
      {"a side that cuts into upright rounds",
       scene.Cut(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}, {100, 60, 20}}, 8),
                 scene.Cut(scene.Block({80, -5, 0}, {110, 65, 40}),
                           Leaned(scene, scene.Block({70, -9, 0}, {100, 69, 40}), {{100, 30, 20}}, {90, 30, 0}, 5))),
       {{98, 30, 20}},
       235290.026,
       238901.239,
       8,
       8},
      {"all around, with the round corners",
       Leaned(scene,
              scene.Filleted(scene.Block(100, 60, 40), {{0, 0, 20}, {100, 0, 20}, {0, 60, 20}, {100, 60, 20}}, 8),
              {{100, 30, 20},
               {0, 30, 20},
               {50, 0, 20},
               {50, 60, 20},
               {2.3, 2.3, 20},
               {97.7, 2.3, 20},
               {2.3, 57.7, 20},
               {97.7, 57.7, 20}},
              {50, 30, 0}, 5),
       {{98.25, 30, 20}},
       216879.665,
       237802.477,
       10,
       10},
      {"a part of a side below a slanted face",
       WithLeaningPart(scene.Chamfered(scene.Block(100, 60, 60), {{100, 30, 60}}, 25)),
       {{98, 30, 20}},
       340075.509,
       341250,
       11,
       9},
      {"a hole that widens",
       Leaned(scene, plate, {{50, 35, 5}}, {1, 1, 0}, 5),
       {{50, 35.4, 5}, {50, 24.6, 5}},
       59069.159,
       59214.602,
       8,
       8},
      {"with a round on it",
       scene.Filleted(LeaningBlock(), {{96.5, 30, 40}}, 5),
       {{98, 30, 20}, {95, 30, 39}},
       235538.695,
       240000,
       7,
       6,
       2},
  };
  for (const Road& road : AllRoads()) {
    SCOPED_TRACE(road.name);
    // Holds for all cases of this road, and ends before the next road is taken.
    const RoadTaken taken(road, scene.configuration);
    for (const auto& each : cases) {
      SCOPED_TRACE(each.name);
      // The infra is shared by all cases, so followers of the last one would be counted and redone
      // with this one.
      infra.CleanFollowersForOperator(Number);
      input = Described(each.body);
      // Checks the modelled body itself, so that a wrong number further down is the removal's
      // doing.
      EXPECT_TRUE(IsSolid(each.body, each.volume, each.faces));
      ZavPersistentBody* bared = Off(each.picked);
      ASSERT_TRUE(bared) << Refusal();
      EXPECT_TRUE(IsSolid(bared->GetBody(), each.upright, each.uprightFaces));
      ZavListPtrZavFace straightened;
      bared->GetBody()->GetAllFaces(straightened);
      // Straightening must give back plain surfaces such as planes and cylinders.
      for (const ZavFace* face : straightened) EXPECT_NE(face->GetSurface()->GetCanonicalType(), 0) << "a free form";
      EXPECT_EQ(Followers().Size(), each.followers);
      ZavBody* back = Redone(bared);
      ASSERT_TRUE(back);
      EXPECT_TRUE(IsSolid(back, each.volume, each.faces));
      // The side has to lean again and also be known as a draft again, not only have the right
      // shape.
      EXPECT_TRUE(back->GetLiveBody()->GetDeclarativeManifold(FaceAt(back, each.picked[0]))->GetAsDraftManifold());
    }
  }
}

TEST_F(DraftRedo, ASlopeIsASlopeAgainWhenItsDraftGoes) {
  ZavBody* slope = LeaningBlock();
  // The side already leans by 5 degrees. The draft sets it to 10 against the vertical and does not
  // add to that: 240000 - 0.5 * 40 * 40 * tan(10°) * 60 = 231536.3.
  const auto op = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, slope, {FaceAt(slope, {98, 30, 20})},
                                                 10 * ZavDegreeToRadian);
  op->SetNeutral({FaceAt(slope, {50, 30, 0})});
  // Without a behaviour given here the operator would not be told how to describe its result, and
  // the draft on it is what the removal works from.
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0);
  ZavBody* leaning = op->GetResult();
  for (const char* time : {"first", "after it was put back"}) {
    SCOPED_TRACE(time);
    EXPECT_TRUE(IsSolid(leaning, 231536.305, 6));
    infra.CleanFollowersForOperator(Number);
    // Taken as it is and not through Described, which would look for drafts against the vertical
    // anew. What counts is the draft that the operator, or later the redo, left on the body.
    input = infra.AppendInputBody(leaning);
    ZavPersistentBody* bared = Off({{96, 30, 20}});
    ASSERT_TRUE(bared) << Refusal();
    // Back to the slope of 5 degrees, and not to an upright side of 240000.
    EXPECT_TRUE(IsSolid(bared->GetBody(), 235800.544, 6));
    // The second pass starts from the redone body, so the draft must also have kept what lay
    // beneath it.
    leaning = Redone(bared);
    ASSERT_TRUE(leaning);
  }
}

// Left on the body, the side only gets longer.
TEST_F(DraftRedo, ADraftHingesOnWhereItsNeutralFaceIsNow) {
  input = Described(LeaningBlock());
  ZavPersistentBody* bared = Off({{98, 30, 20}});
  ASSERT_TRUE(bared) << Refusal();
  // With the underside at -10 the block is 50 high and the draft hinges there: 300000 - 0.5 * 50 *
  // 50 * tan(5°) * 60 = 293438.35.
  EXPECT_TRUE(IsSolid(Redone(Moved(bared, {50, 30, 0}, {0, 0, -10})), 293438.350, 6));
  // The leaning side runs on downwards, past x = 100. The slab below adds 60000 + 0.5 * 10 * 10 *
  // tan(5°) * 60 = 60262.5 to the 235800.5.
  EXPECT_TRUE(IsSolid(Moved(input, {50, 30, 0}, {0, 0, -10})->GetBody(), 296063.010, 6));

  infra.CleanFollowersForOperator(Number);
  input = Described(LeaningPart());
  bared = Off({{98, 30, 20}});
  ASSERT_TRUE(bared) << Refusal();
  // The same for a part 20 wide: 300000 - 0.5 * 50 * 50 * tan(5°) * 20 = 297812.8. The count of 10
  // shows that the steps are back as well.
  EXPECT_TRUE(IsSolid(Redone(Moved(bared, {50, 30, 0}, {0, 0, -10})), 297812.783, 10));
}

TEST_F(DraftRedo, NothingLeansWhereTheDraftedFacesAreGone) {
  const ZavBody* post = Leaned(scene, scene.Block({40, 20, 40}, {60, 40, 60}), {{60, 30, 50}}, {50, 30, 40}, 5);
  input = Described(scene.Joined(scene.Block(100, 60, 40), post));
  ZavPersistentBody* bared = Off({{59.5, 30, 50}});
  ASSERT_TRUE(bared) << Refusal();
  ZavHoxJournalList journal;
  const ZavTopData data(&scene.configuration, &journal);
  ZavListPtrZavFace gone;
  // The four sides of the post and its top, which is all that stands above the block. A face hit
  // by two points would go in once only.
  for (const ZavMathPoint& at : {ZavMathPoint(60, 30, 50), ZavMathPoint(40, 30, 50), ZavMathPoint(50, 20, 50),
                                 ZavMathPoint(50, 40, 50), ZavMathPoint(50, 30, 60)})
    gone.AppendIfAbsent(FaceAt(bared->GetBody(), at));
  const auto erase = ZavCreateTopRemoveFaceG1G2OpeBridge(&scene.factory, &data, bared->GetBody(), gone);
  // The redo still holds a follower for the side that went, and must leave the plain block as it
  // is.
  EXPECT_TRUE(IsSolid(Redone(Edited(bared, *erase)), 240000, 6));
  EXPECT_FALSE(infra.GetLastWarning()) << "they went as asked";
}

// Such a draft loses its meaning but not its lean until it returns. Before, it came off like any other.
TEST_F(DraftRedo, ADraftReturnsWithTheAngleThatTheEditAsksFor) {
  const Road newest{"the newest", {}};
  // Pins the removal to an earlier level and turns a switch on. The switch comes as a function, so
  // it is made when the road is taken and not here.
  const Road before{"before", {{"RemoveDeclarativeManifold", ZavHoxVersionLevel_RiloShape}}, {[] {
                      return ZavScopedSwitch::Named("GetWQXDRepDraft", 1);
                    }}};
  for (const Road* road : {&newest, &before}) {
    SCOPED_TRACE(road->name);
    const RoadTaken taken(*road, scene.configuration);
    infra.CleanFollowersForOperator(Number);
    input = Described(LeaningBlock());
    // Read in each pass, because the input was described anew and the angle has to be tied to the
    // draft on that body.
    ZavDeclarativeManifold* draft =
        input->GetBody()->GetLiveBody()->GetDeclarativeManifold(FaceAt(input->GetBody(), {98, 30, 20}));
    const double angle = 8 * ZavMathPI / 180;
    infra.SetSpecInfra(std::make_unique<ZavJexSpecInfra>());
    // Has to be in place before the removal, which already acts on it: on the newest road the side
    // is left leaning.
    infra.GetSpecInfra()->AppendParameter(
        Number,
        SharedPtr<ZavManifoldValue>::Take(new ZavManifoldValue(ZavManifoldParameter::DraftAngle, draft, angle)).get());
    ZavPersistentBody* bared = Off({{98, 30, 20}});
    ASSERT_TRUE(bared) << Refusal();
    // The newest road leaves the 5 degrees on the body, the one before stands the side upright.
    EXPECT_TRUE(IsSolid(bared->GetBody(), road == &newest ? 235800.544 : 240000, 6));
    // Both roads end at 8 degrees: 240000 - 48000 * tan(8°), about 233254.
    EXPECT_TRUE(IsSolid(Redone(bared), 240000 - 0.5 * 40 * 40 * std::tan(angle) * 60, 6));
  }
}

// A rib whose sides lean towards each other stands upright about its middle, where nobody puts the draft back.
TEST_F(DraftRedo, ThinWallsKeepTheirVolume) {
  ZavBody* body = Leaned(scene, scene.Joined(scene.Block(100, 60, 40), scene.Block({10, 28, 40}, {90, 32, 60})),
                         {{50, 28, 50}, {50, 32, 50}}, {1, 1, 40}, 1);
  // The rib would hold 80 * 4 * 20 = 6400 if it were upright. Each side loses 0.5 * 20 * 20 *
  // tan(1°) * 80 = 279.3, which makes 246400 - 558.6.
  ASSERT_TRUE(IsSolid(body, 245841.438, 11));
  input = Described(body);
  ZavPersistentBody* bared = OffForGood({{50, 28.1, 50}, {50, 31.9, 50}});
  ASSERT_TRUE(bared) << Refusal();
  // The volume does not change, because each side turns about its own middle height: what it loses
  // at the foot it gains at the top.
  EXPECT_TRUE(IsSolid(bared->GetBody(), 245841.438, 11));
  const double apart = FaceAt(bared->GetBody(), {50, 32, 41})->GetInnerPoint().GetY() -
                       FaceAt(bared->GetBody(), {50, 28, 41})->GetInnerPoint().GetY();
  // The thickness at half height: 4 - 2 * 10 * tan(1°) = 3.651.
  EXPECT_NEAR(apart, 3.651, 0.001);

  // Lasts to the end of the test. At this level each side is stood up from its foot, so the rib
  // becomes 4 thick again and gets its full 6400.
  const RoadTaken eachOnItsFoot({"", {{"CreateAllRemoveDraftGroups", ZavHoxVersionLevel_Defeature}}},
                                scene.configuration);
  input = Described(body);
  bared = OffForGood({{50, 28.1, 50}, {50, 31.9, 50}});
  ASSERT_TRUE(bared) << Refusal();
  EXPECT_TRUE(IsSolid(bared->GetBody(), 246400, 11));
}

// The foot of the rib runs around a shaft, and its top as well: it is 15 high all along. A plane half way up would cut
// it at its ends, where it would get thicker than in its middle.
TEST_F(DraftRedo, BentThinWallsAreAsThickEverywhere) {
  // A disc of radius 65 and 4 thick, of which only the part beyond x = 45 is kept. With the shaft
  // of radius 50 it makes a rib 65 - 50 = 15 high.
  const ZavBody* rib = scene.Cut(scene.Cylinder(0, 0, 65, 4, 28), scene.Block({-70, -70, 0}, {45, 70, 60}));
  ZavBody* plain = scene.Joined(scene.Cylinder(0, 0, 50, 60), rib);
  const auto lean =
      ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, plain,
                                     {FaceAt(plain, {58, 0, 28}), FaceAt(plain, {58, 0, 32})}, ZavDegreeToRadian);
  // The hinge is the round wall of the shaft, so the foot of the rib is curved.
  lean->SetNeutral({FaceAt(plain, {50, 0, 10})});
  lean->SetPullDir({1, 0, 0});
  ASSERT_EQ(lean->Run(), 0);
  ZavDraftAdvancedRecognizer drafts;
  // The rib points along x, so the recogniser has to pull that way too. The Described of this
  // fixture looks along z and would not do.
  drafts.SetPullingDirection({1, 0, 0});
  ZavRiloInfra::ManifoldCreation how;
  how.extraAgents.Append(&drafts);
  input = RedoTest::Described(lean->GetResult(), how);
  ZavPersistentBody* bared = OffForGood({{58, 0, 28.1}, {58, 0, 31.9}});
  ASSERT_TRUE(bared) << Refusal();
  EXPECT_TRUE(IsValid(bared->GetBody()));
  const ZavFace* side = FaceAt(bared->GetBody(), {58, 0, 28});
  // Half of the 15 times the slope, 0.13: how far a side has come in half way up, and so where the
  // whole upright side should lie.
  const double inwards = 7.5 * std::tan(ZavDegreeToRadian);
  // One point near the foot and one near the top, on the axis and again at y = 20. There (48, 20)
  // is 52 from the centre and (60, 20) is 63.2, so both are still within the rib.
  for (const ZavMathPoint& at : {ZavMathPoint(51, 0, 28 + inwards), ZavMathPoint(64, 0, 28 + inwards),
                                 ZavMathPoint(48, 20, 28 + inwards), ZavMathPoint(60, 20, 28 + inwards)})
    EXPECT_EQ(side->Locate(at), -1) << at.GetX();
}

TEST_F(DraftRedo, RoundsStayWhenADraftGoesForGood) {
  input = Described(scene.Filleted(LeaningBlock(), {{96.5, 30, 40}}, 5));
  ZavPersistentBody* bared = OffForGood({{98, 30, 20}});
  ASSERT_TRUE(bared) << Refusal();
  // Only the draft was picked. The round must be fitted to the upright side, where it takes (1 -
  // pi / 4) * 25 * 60 = 321.9 from a square edge, and it keeps its face as the seventh.
  EXPECT_TRUE(IsSolid(bared->GetBody(), 240000 - (1 - ZavMathPI / 4) * 25 * 60, 7));
}

// The first draft lies across its pull, so that nothing can hinge it.
TEST_F(DraftRedo, WhatCannotStandUprightStaysOrStopsTheRemoval) {
  for (const bool inPart : {true, false}) {
    SCOPED_TRACE(inPart);
    ZavBody* body = LeaningBlock();
    input = Described(body);
    ZavLiveBody* live = body->GetLiveBody();
    const auto at = [&](const ZavMathPoint& point) { return live->GetCellManifold(FaceAt(body, point)); };
    // Whatever the top was declared to be makes room for a draft made by hand. Its face is level,
    // square to the pull along z, and its neutral face is the underside, which it never meets.
    live->RemoveDeclarativeManifold(at({50, 30, 40})->GetDeclarativeManifold());
    live->AddDeclarativeManifold(
        std::make_shared<ZavDraftManifold>(&scene.factory, 0, ZavListPtrZavCellManifold{at({50, 30, 40})},
                                           ZavListPtrZavCellManifold{at({50, 30, 0})}, ZavMathDirection(0, 0, 1), 1.0));
    ZavListPtrZavDeclarativeManifold drafts;
    // The order matters below: the impossible draft is drafts[1], as these lists count from 1, and
    // the sound one on the side comes second.
    for (const ZavMathPoint& point : {ZavMathPoint(50, 30, 40), ZavMathPoint(98, 30, 20)})
      drafts.Append(at(point)->GetDeclarativeManifold());
    const auto op = ZavCreateRiloRemoveDraftOpe(&scene.factory, &scene.topData, input, drafts, &infra, Number);
    op->SetPartialRemoveAllowed(inPart);
    // Stays null when the operator refuses, which is what the last check relies on.
    ZavPersistentBody* result = nullptr;
    infra.RunSameInfraOperator(op.get(), result);
    ZavListPtrZavManifold left;
    op->GetListOfManifoldsFailedToRemove(left);
    EXPECT_TRUE(left.Contains(drafts[1]));
    // One follower for the side that came off. Where no partial removal is allowed the whole
    // request stops, and nothing is left to redo.
    EXPECT_EQ(op->TakeFeatureFollowers().size(), inPart ? 1u : 0u);
    if (inPart)
      EXPECT_TRUE(result && IsSolid(result->GetBody(), 240000, 6));
    else
      EXPECT_FALSE(result);
  }
}

TEST_F(DraftRedo, StatisticsTellWhatWent) {
  ZavBody* bracket = scene.Joined(scene.Block(100, 60, 40), scene.Block({0, 60, 0}, {40, 90, 40}));
  input = Described(bracket);
  // Every group is made against the underside, with the pull along z; only the faces differ.
  const auto sides = [&](const std::vector<ZavMathPoint>& points) {
    ZavfynRemoveDraftGroup::Data data;
    for (const ZavMathPoint& at : points) data.faces.Append(FaceAt(bracket, at));
    data.pullingDirection = {0, 0, 1}, data.neutralFaces = {FaceAt(bracket, {20, 20, 0})}, data.body = input;
    return data;
  };
  // The context keeps a pointer to the remover, which is therefore made first and goes last.
  ZavRiloRemoveDraft remover(scene.topData, input, {}, infra, Number);
  ZavfynRemoveDraftContext context(*bracket, &remover, &scene.configuration);
  // This group is only added and not run, so it counts among the groups but not among the removed
  // ones.
  context.AppendRemoveDraftGroup(sides({{0, 30, 20}, {50, 0, 20}, {100, 30, 20}}), true);
  ASSERT_TRUE(
      context.AppendRemoveDraftGroup(sides({{0, 30, 20}, {50, 0, 20}, {100, 30, 20}, {70, 60, 20}, {20, 90, 20}}), true)
          .Run(input));
  ZavHoxOutput text;
  context.DumpStatistics(text);
  // One of two groups gives 50%. The faces are summed per group, 3 + 5 = 8, although three of them
  // are in both, and the 5 of the second group make 62.5%.
  EXPECT_THAT(text.GetText(), testing::EndsWith("RemoveDraft : 50% , 2 Groups , 1 Removed Groups\n"
                                                "RemoveDraft : 62.5% , 8 Drafted Faces , 5 Removed Faces\n"));
}
