/*
 * Moves single faces of solids and compares what comes out with figures worked out by hand or with
 * a body that was built in the new shape at once. The fixture's scene owns the factory, the data
 * and the journal that an operator works with, and its Move only prepares that operator. A test
 * may still change or record it, then has to run it, and only after that can ask for the result,
 * its features and its warnings. The bodies that go in are used again after a run, for a second
 * edit or as the measure of the first.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRep_Builder.hxx>
#include <TopoDS_Compound.hxx>
#include <numbers>

#include "IsSolid.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeSingleBooleanOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

// The features of a body, as "fillet 5", "corner" or "chamfer", sorted.
std::vector<std::string> FeaturesOf(const ZavBody* body) {
  ZavListPtrZavDeclarativeManifold features;
  body->GetLiveBody()->GetDeclarativeManifolds(features);
  std::vector<std::string> names;
  for (const ZavDeclarativeManifold* feature : features) {
    // Radii are rounded to whole numbers, so that 4.9999999 still reads as "fillet 5".
    if (const auto* fillet = dynamic_cast<const ZavBoneFillet*>(feature))
      names.push_back("fillet " + std::to_string(int(std::lround(fillet->GetDefinition().radius))));
    if (feature->IsATypeOf(ZavTypeId_JointFillet)) names.push_back("corner");
    if (feature->IsATypeOf(ZavTypeId_BoneChamfer)) names.push_back("chamfer");
  }
  // The order in which a body lists its features does not matter then. It is the order of text,
  // not of numbers: "fillet 10" comes before "fillet 3", and lists to compare with must be written
  // that way.
  std::sort(names.begin(), names.end());
  return names;
}

// What users do: pick a face of a solid, move it, look at the result.
class LiveEdits : public testing::Test {
 protected:
  // Picks the face by a point on it and leaves the run to the caller, who can set another way or
  // write the input down first.
  std::unique_ptr<ZavRiloShapeTransformFaceOpe> Move(ZavBody* body, const ZavMathPoint& face,
                                                     const ZavMathTransformation& by) {
    auto op = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                 ZavListPtrZavFace{FaceAt(body, face)}, by);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  // Belongs to the last run, so there must have been one.
  static const ZavPersistentCellInfra& InfraOf(const ZavRiloShapeOperator& op) {
    return *op.GetLastRun()->GetPersistentCellInfra();
  }
  Scene scene;
};

}  // namespace

TEST_F(LiveEdits, TheSameOperatorRunsAgainWithAnotherDistance) {
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5);
  auto op = Move(round, {50, 0, 10}, By(0, -10));
  ASSERT_EQ(op->Run(), 0);
  // The block has 240000, and the fillet takes (1 - pi / 4) * 25 * 100 = 536.505 off it. The front
  // side of 100 by 40 adds 4000 for each unit of its way, here 40000.
  EXPECT_NEAR(Volume(op->GetResult()), 279463.495, 0.01);
  op->SetMathTransformation(By(0, -20));
  ASSERT_EQ(op->Run(), 0);
  // 80000 more than the body that was given, not than the first result: each run begins with the
  // same input, which the last check finds unchanged.
  EXPECT_NEAR(Volume(op->GetResult()), 319463.495, 0.01);
  EXPECT_EQ(FeaturesOf(op->GetResult()), std::vector<std::string>{"fillet 5"});
  EXPECT_NEAR(Volume(round), 239463.495, 0.01);
}

TEST_F(LiveEdits, WhatACutHasPartedMovesAlone) {
  const auto edited = Move(scene.Block(100, 60, 15), {50, 30, 15}, Up(5));
  ASSERT_EQ(edited->Run(), 0);
  // The raised plate has 120000. A groove down to z = 10 takes 10 * 60 * 10 = 6000 from it, a cut
  // right through 12000. Both leave two tops that were one face before, and only the one from x =
  // 50 to 100 may rise.
  const struct {
    const char* name;
    ZavMathPoint from, to;
    double left;
  } cuts[] = {{"a groove", {40, -1, 10}, {50, 61, 21}, 114000}, {"two solids", {40, -1, -1}, {50, 61, 21}, 108000}};
  for (const auto& [name, from, to, left] : cuts) {
    const auto cut = ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &scene.topData, edited->GetResult(),
                                                        scene.Block(from, to), ZavClashSolver_Difference);
    ASSERT_EQ(cut->Run(), 0) << name;
    const auto rise = Move(cut->GetResult(), {80, 30, 20}, Up(5));
    ASSERT_EQ(rise->Run(), 0) << name;
    EXPECT_NEAR(Volume(rise->GetResult()), left + 50 * 60 * 5, 0.01) << name;
  }
}

// The filled corner inside cannot go without the rounded edge outside, although they have no common axis.
TEST_F(LiveEdits, AThinWallKeepsTheRoundsOnBothSides) {
  // The axis of the outer round stands at (10, 10), that of the inner one at (wall + 8, 11), which
  // is (9, 11) for a wall of 1. There are 7 faces outside and 6 inside, 13 together.
  const auto tray = [&](double wall) {
    ZavBody* inner = scene.Filleted(scene.Block({wall, 3, 3}, {97, 57, 50}), {{wall, 3, 20}}, 8);
    return scene.Cut(scene.Filleted(scene.Block(100, 60, 40), {{0, 0, 20}}, 10), inner);
  };
  ZavBody* thin = tray(1);
  for (const double inwards : {1.0, -0.25}) {
    const auto op = Move(thin, {1, 30, 20}, By(inwards, 0));
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(tray(1 + inwards)), 13));
    EXPECT_EQ(InfraOf(*op).GetLastWarning(), nullptr);
  }
}

// On free-form surfaces the fillet cannot come off: it stays and follows.
TEST_F(LiveEdits, AFilletThatCannotComeOffFollows) {
  const auto disc = [&](double height) {
    ZavBody* plain = scene.Drilled(scene.Cylinder(0, 0, 10, height), {{0, 0, 3}});
    return scene.Filleted(plain, {{0, 10, height}, {0, -10, height}}, 1);
  };
  // The conversion turns planes and cylinders into splines, so that nothing is left that tells the
  // radius of the fillet directly.
  ZavBody* splines = ZavBodyOf(scene.factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*disc(5)), true).Shape());
  const auto op = Move(splines, {6, 0, 5}, Up(0.1));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Area(op->GetResult()), Area(disc(5.1)), 0.01);
  EXPECT_EQ(FaceCount(op->GetResult()), FaceCount(splines));
  EXPECT_TRUE(IsValid(op->GetResult()));
}

TEST_F(LiveEdits, ASideStoredAsASplineNeverGoesThroughTheOtherOne) {
  ZavBody* block = ZavBodyOf(scene.factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*scene.Block(100, 60, 40))).Shape());
  // The block is 100 long, and a way of 120 would take this side 20 beyond the opposite one. Such
  // a move has to fail, not to give a solid turned inside out.
  EXPECT_NE(Move(block, {100, 30, 20}, By(-120, 0))->Run(), 0);
}

TEST_F(LiveEdits, OfTwoSeparateBlocksOnlyTheTouchedOneChanges) {
  ZavBody* both = scene.Joined(scene.Block({0, 0, 0}, {10, 10, 10}), scene.Block({20, 0, 0}, {30, 10, 10}));
  auto op = Move(both, {30, 5, 5}, By(5, 0));
  ASSERT_EQ(op->Run(), 0);
  ZavBody* result = op->GetResult();
  EXPECT_NEAR(Volume(result), 2500, 0.01);
  EXPECT_EQ(result->GetNbDomains(), 2);
  EXPECT_EQ(FaceCount(result), 12);
  ZavListPtrZavDomain domains;
  // Finds the block at x = 0 by its own side. The lists count from 1, hence domains[1] below.
  FaceAt(both, {0, 5, 5})->GetBoundedDomains(both, domains);
  ASSERT_EQ(domains.Size(), 1);
  ZavListPtrZavCell untouched;
  domains[1]->GetCells(untouched);
  // Equal looks are not enough for the block that nobody touched: its very cells must be in the
  // result, and the journal may not report on them.
  for (const ZavCell* cell : untouched) {
    ZavListPtr<ZavHoxJournalItem> items;
    scene.journal.SearchReportsAbout(cell, items);
    EXPECT_TRUE(items.IsEmpty());
    EXPECT_TRUE(result->Contains(cell));
  }
}

TEST_F(LiveEdits, SolidsThatOnlyTouchStayApart) {
  TopoDS_Compound stack;
  BRep_Builder().MakeCompound(stack);
  // A compound keeps the two boxes as solids of their own, although they share the plane z = 10. A
  // union would have made one solid of them.
  for (const ZavBody* box : {scene.Block(10, 10, 10), scene.Block({0, 0, 10}, {10, 10, 20})})
    BRep_Builder().Add(stack, ZavShapeOf(*box));
  const auto op = Move(ZavBodyOf(scene.factory, stack), {5, 5, 20}, By(0, 0, 5));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 2500, 0.01);
  EXPECT_EQ(op->GetResult()->GetNbCells(3), 2);
}

// The features around a face live through its move, also when the edit is recorded and runs again, enlarged or not.
TEST_F(LiveEdits, FeaturesAroundTheFaceAreRebuilt) {
  ZavBody* block = scene.Block(100, 60, 40);
  const EdgeAt top{50, 0, 40}, upright{0, 0, 20};
  // The second fillet runs over the first: (3, 3, 40) is near the middle of the arc that the
  // radius of 10 leaves on the top, at 10 - 10 / sqrt(2) = 2.93.
  ZavBody* chain = scene.Filleted(scene.Filleted(block, {upright}, 10), {top, {0, 30, 40}, {3, 3, 40}}, 3);
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}});
  ZavBody* rib = scene.Joined(scene.Block(50, 4, 30), scene.Cylinder(50, 2, 2, 30));
  const ZavMathTransformation out = By(0, -10), up = Up(10);
  // A drilled hole counts as two faces, so the plate has 6 + 2 * 2 = 10, and picking one half must
  // take the other along. The rib gets 6 wide, and its round end has to grow from radius 2 to 3
  // with it: 50 * 6 * 30 + 4.5 * pi * 30 = 9424.115.
  const struct {
    const char* name;
    ZavBody* body;
    ZavMathPoint face;
    ZavMathTransformation move;
    double volume;
    int faces;
    std::vector<std::string> features;
  } cases[] = {
      {"fillet", scene.Filleted(block, {top}, 5), {50, 0, 10}, out, 279463.495, 7, {"fillet 5"}},
      {"chamfer", scene.Chamfered(block, {top}, 5), {50, 0, 10}, out, 278750, 7, {"chamfer"}},
      {"rounded corner",
       scene.Filleted(block, {top, upright, {0, 30, 40}}, 5),
       {50, 30, 40},
       up,
       298894.266,
       10,
       {"corner", "fillet 5", "fillet 5", "fillet 5"}},
      {"chain over a fillet", chain, {50, 0, 10}, out, 278823.575, 10, {"fillet 10", "fillet 3"}},
      {"hole", plate, {30, 30, 5}, By(5, 0), 58429.204, 10, {}},
      {"round back of a rib", rib, {25, 4, 15}, By(0, 2), 9424.115, 6, {"fillet 3"}},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    auto op = Move(it.body, it.face, it.move);
    ZavMathStream record;
    // Written before the first run, so that the record holds the input alone.
    op->WriteInput(record);
    // Lengths grow with the scale and volumes with its cube: 279463.495 becomes 8 times as much at
    // scale 2, and the tolerance grows likewise. A failed ASSERT leaves this lambda only; the loop
    // goes on.
    const auto check = [&](ZavRiloShapeTransformFaceOpe& edit, double scale) {
      ASSERT_EQ(edit.Run(), 0);
      ASSERT_NE(edit.GetResult(), nullptr);
      EXPECT_TRUE(IsSolid(edit.GetResult(), it.volume * std::pow(scale, 3), it.faces, 0.01 * std::pow(scale, 3)));
      EXPECT_EQ(InfraOf(edit).GetLastWarning(), nullptr);
    };
    check(*op, 1);
    EXPECT_EQ(FeaturesOf(op->GetResult()), it.features);
    for (const double scale : {1.0, 2.0}) {
      RecordToRead stream(record);
      const auto loaded = ZavLoadRiloShapeTransformFace(stream, scale);
      ASSERT_NE(loaded, nullptr);
      check(*loaded, scale);
    }
  }
}

TEST_F(LiveEdits, AFeatureWithoutRoomIsLostWithAWarning) {
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 30);
  // The top sinks to 25, but the fillet needs 30. What is left is the plain block of 100 * 60 * 25
  // = 150000 with its 6 faces.
  auto op = Move(round, {50, 50, 40}, Up(-15));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), 150000, 6));
  const ZavError* warning = InfraOf(*op).GetLastWarning();
  ASSERT_NE(warning, nullptr);
  EXPECT_EQ(warning->GetKey(), "TopOpInWarningRedoFeatureLost_WNG_8807");
  ASSERT_EQ(InfraOf(*op).GetLastWarningCells().Size(), 1);
  // The middle of the round lies at y = 30 - 30 / sqrt(2) = 8.8 and z = 10 + 30 / sqrt(2) = 31.2.
  EXPECT_EQ(op->GetLastWarningCells()[1], FaceAt(round, {50, 8.8, 31.2})) << "of the body that was given";
}

// What ends on a face cannot follow it beyond its own other end.
TEST_F(LiveEdits, RibbonsThatAFacePassesGoWithAWarning) {
  ZavBody* step = scene.Cut(scene.Block(100, 60, 40), scene.Block({50, -1, 20}, {101, 61, 41}));
  const std::vector<EdgeAt> upright{{50, 0, 30}, {50, 60, 30}};
  for (ZavBody* body : {scene.Filleted(step, upright, 4), scene.Chamfered(step, upright, 4)}) {
    // From z = 40 to 10, while the tread is at 20. The edges that carried the ribbons are gone
    // then, and 50 * 60 * 10 + 50 * 60 * 20 = 90000 remains.
    const auto op = Move(body, {20, 30, 40}, Up(-30));  // below the tread
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsSolid(op->GetResult(), 90000, 8));
    ASSERT_TRUE(op->GetLastWarning());
    EXPECT_EQ(op->GetLastWarning()->GetKey(), "TopOpInWarningRedoFeatureLost_WNG_8807");
    EXPECT_FALSE(op->GetLastError());
  }
}
