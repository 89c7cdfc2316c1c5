// Walls and bends of folded sheets, and the agents that only pass on what others find.

#include <gtest/gtest.h>

#include "RecognisedScene.h"
#include "ZavCellManifoldsManager.h"
#include "ZavDRepCreator.h"
#include "ZavDeclarativeManifoldAgentFactories.h"
#include "ZavError.h"
#include "ZavFormManifoldAttribute.h"
#include "ZavLiveBody.h"
#include "ZavRecognizers.h"
#include "ZavSheetManifoldAttribute.h"
#include "ZavSheetSeeds.h"

namespace {

// Tells what it was asked to declare.
class Creator : public ZavDRepCreator {
 public:
  explicit Creator(int type) : _Type(type) {}
  int GetType() const override { return _Type; }
  // Writes one letter per seed, in the order in which the seeds come, and checks the measures of
  // each on the way.
  HRESULT CreateDRep() override {
    for (const ZavDRepSeed* seed : GetSeeds()) {
      const auto* wall = dynamic_cast<const ZavWallDRepSeed*>(seed);
      const auto* bend = dynamic_cast<const ZavBendDRepSeed*>(seed);
      found += wall ? 'W' : 'B';
      // Walls skip this. On either side of the sheet a bend has one rounded face, with one wall
      // face before it and one after it.
      for (const int side : {0, 1}) {
        if (!bend) continue;
        EXPECT_EQ(bend->sides[side].bend.Size(), 1);
        EXPECT_EQ(bend->sides[side].near.Size(), 1);
        EXPECT_EQ(bend->sides[side].far.Size(), 1);
      }
      EXPECT_NEAR(wall ? wall->thickness : bend->thickness, 2, 0.01);
    }
    return S_OK;
  }
  // Grows with each call and is not cleared, so a test that expects an exact word takes a new
  // creator for each run.
  std::string found;

 private:
  int _Type;
};

class Sheets : public testing::Test {
 protected:
  // A web of 60 with flanges of 40 on one or both sides, 2 thick, bent about 3 inside.
  ZavBody* Folded(bool twice) {
    ZavBody* body = scene.Block({0, 0, 0}, {60, 80, 40});
    // Hollowing the block from 2 to 58 leaves both flanges; going on to 61 takes the right one
    // away. The cutter stands out by 1 at the open sides, so that it cuts clean through them.
    body = scene.Cut(body, scene.Block({2, -1, 2}, {twice ? 58. : 61., 81, 41}));
    // The first entry of either list belongs to the left bend, which is there in both shapes.
    const std::vector<EdgeAt> inner{{2, 40, 2}, {58, 40, 2}}, outer{{0, 40, 0}, {60, 40, 0}};
    const auto some = [&](const std::vector<EdgeAt>& edges) { return twice ? edges : std::vector<EdgeAt>{edges[0]}; };
    // Inner radius 3 and outer radius 5 share the centre line x = 5, z = 5, so the sheet stays 5 -
    // 3 = 2 thick around the bend.
    return scene.Recognised(scene.Filleted(scene.Filleted(body, some(inner), 3), some(outer), 5));
  }
  HRESULT Run(ZavBody* body, std::unique_ptr<ZavDeclarativeManifoldAgent> agent) {
    ZavCellManifoldsManager manager(body, {});
    // The base agents go in first and the agent under test last.
    for (auto& each : ZavCreateBaseAgents()) manager.AddAgent(std::move(each));
    manager.AddAgent(std::move(agent));
    return manager.CreateImageManifolds();
  }
  RecognisedScene scene;
};

}  // namespace

TEST_F(Sheets, AreWallsAndBends) {
  for (const bool twice : {false, true}) {
    SCOPED_TRACE(twice);
    ZavBody* sheet = Folded(twice);
    Creator creator(ZavDRepCreator::WallAndBend);
    ZavDRepSoil soil(FaceAt(sheet, {30, 40, 0}));
    ASSERT_EQ(Run(sheet, ZavCreateDRepSeedAgent(&creator, &soil)), S_OK);
    // The word reads outwards from the web, where the soil face lies: the web, its bends, then the
    // flanges behind them.
    EXPECT_EQ(creator.found, twice ? "WBBWW" : "WBW");

    ASSERT_EQ(Run(sheet, ZavCreateWallAndBendRecognizer()), S_OK);
    ZavListPtrZavCellManifoldGroup groups;
    sheet->GetLiveBody()->GetCellManifoldGroups(ZavSheetManifoldAttribute::GetLayer(), nullptr, groups);
    // One group for each wall and bend: 3 + 2 with two flanges, 2 + 1 with one.
    ASSERT_EQ(groups.Size(), twice ? 5 : 3);
    EXPECT_EQ(groups[1]->GetManifoldAttribute<ZavSheetManifoldAttribute>()->GetKind(), ZavSheetManifoldAttribute::Wall);
    // A wall is held by its two large faces; the narrow borders do not belong to it.
    EXPECT_EQ(groups[1]->GetCellManifolds().Size(), 2);
  }
}

TEST_F(Sheets, MayHaveRoundedBorders) {
  // The edge at x = 60 is the free end of the web. A round of 0.3 there is no bend, so the word
  // must stay the same, whichever side of the sheet the search starts from.
  ZavBody* sheet = scene.Recognised(scene.Filleted(Folded(false), {{60, 40, 0}}, 0.3));
  for (const double side : {0, 2}) {
    Creator creator(ZavDRepCreator::WallAndBend);
    ZavDRepSoil soil(FaceAt(sheet, {30, 40, side}));
    ASSERT_EQ(Run(sheet, ZavCreateDRepSeedAgent(&creator, &soil)), S_OK);
    EXPECT_EQ(creator.found, "WBW");
  }
}

// A strip, 2 thick, that is folded back over itself.
TEST_F(Sheets, MayBeFoldedBack) {
  // The gap between the two legs is narrower than the sheet, as wide as it, and wider. In the
  // first two cases the facing sides of the legs are no further apart than the two sides of a
  // wall, and must still not be paired.
  for (const double gap : {0.5, 2., 7.}) {
    SCOPED_TRACE(gap);
    // The outer radius of the fold: for a gap of 7 it is 5.5 against 3.5 inside, which leaves a
    // thickness of 2.
    const double middle = 2 + gap / 2;
    ZavBody* ring = scene.Cut(scene.Cylinder(0, 0, middle, 30), scene.Cylinder(0, 0, gap / 2, 30));
    // Takes away the half with negative x; the legs are joined to the cut ends at x = 0.
    ZavBody* sheet = scene.Cut(ring, scene.Block({-20, -20, 0}, {0, 20, 30}));
    sheet = scene.Joined(sheet, scene.Block({-50, -middle, 0}, {0, -gap / 2, 30}));
    sheet = scene.Recognised(scene.Joined(sheet, scene.Block({-15, gap / 2, 0}, {0, middle, 30})));
    Creator creator(ZavDRepCreator::WallAndBend);
    ZavDRepSoil soil(FaceAt(sheet, {-30, -middle, 15}));
    ASSERT_EQ(Run(sheet, ZavCreateDRepSeedAgent(&creator, &soil)), S_OK);
    EXPECT_EQ(creator.found, "WBW");
  }
}

TEST_F(Sheets, WhatIsNoneHasNoWalls) {
  ZavBody* block = scene.Recognised(scene.Block(10, 10, 10));
  Creator sheet(ZavDRepCreator::WallAndBend), other(7);
  ZavDRepSoil soil(FaceAt(block, {5, 5, 0})), emptySoil;
  // A solid block has no walls to give, which is a failure for the seed agent. The recogniser at
  // the end finds nothing either but succeeds.
  EXPECT_EQ(Run(block, ZavCreateDRepSeedAgent(&sheet, &soil)), E_FAIL);
  EXPECT_THROW(Run(block, ZavCreateDRepSeedAgent(&sheet, &emptySoil)), ZavInternalError);
  EXPECT_THROW(Run(block, ZavCreateDRepSeedAgent(&other, &soil)), ZavInternalError);  // nobody makes its seeds
  EXPECT_EQ(Run(block, ZavCreateDRepSeedAgent(nullptr, nullptr)), E_FAIL);
  EXPECT_EQ(Run(block, ZavCreateDRepSeedAgent(&sheet, &soil)->Clone()), E_FAIL);  // a copy has no creator
  // In none of these runs did a creator get as far as declaring a seed.
  EXPECT_EQ(sheet.found + other.found, "");
  EXPECT_EQ(Run(block, ZavCreateWallAndBendRecognizer()), S_OK);
}

// A bore that ends in the plate, and one that goes through.
TEST_F(Sheets, CutOutsGoRightThrough) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}});
  // From 5 up to 11 in a plate of 10: a pocket 5 deep whose cutter stands out by 1 above. Only the
  // drilled bore may be reported.
  plate = scene.Cut(plate, scene.Block({60, 20, 5}, {80, 40, 11}));
  ASSERT_EQ(Run(plate, ZavCreateCutoutAdvancedRecognizer()), S_OK);
  ZavListPtrZavCellManifoldGroup groups;
  plate->GetLiveBody()->GetCellManifoldGroups(groups);
  ASSERT_EQ(groups.Size(), 1);
  EXPECT_EQ(groups[1]->GetManifoldAttribute<ZavFormManifoldAttribute>()->GetForm().kind,
            ZavFormManifoldAttribute::Hole);
}

TEST_F(Sheets, CopiedFacesStayWithoutMeaning) {
  ZavBody* body = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}, {50, 60, 40}}, 5);
  ZavFace *copied = FaceAt(body, {50, 1, 39}), *other = FaceAt(body, {50, 59, 39});
  ASSERT_EQ(Run(body, ZavCreateBRepCopyAdvancedRecognizer({copied})), S_OK);
  // Both edges carry the same round of 5. That the other one becomes a fillet shows that the base
  // agents did their work, and that only the copied face was left out.
  EXPECT_FALSE(body->GetLiveBody()->GetDeclarativeManifold(copied));
  ASSERT_TRUE(body->GetLiveBody()->GetDeclarativeManifold(other));
  EXPECT_TRUE(body->GetLiveBody()->GetDeclarativeManifold(other)->GetAsBoneFillet());
}
