// Holes that are repeated stay equal through one edit after the other.

#include <gtest/gtest.h>

#include <numbers>

#include "Recognised.h"
#include "Solids.h"
#include "ZavDRepNavigator.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavDynFilletRadius.h"
#include "ZavRiloPatternChecker.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSingleBooleanOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWumBaseServices.h"

namespace {

// Repeats a hole, pin, pocket or boss, or has such a row recognised, then edits one instance and
// expects the others to follow. The edits go through Run, which passes the scene's behavior, the
// run options and the mirror planes to the operator and then checks that the result is valid and
// still holds a valid pattern. Moved and Erased look their faces up by points on the body they are
// given, so after an edit the points must fit the new place. Equal instances are mostly proved by
// volume: a change made to one of three shows up as a third of the expected difference.
class Patterns : public testing::Test {
 protected:
  template <class Operator>
  ZavBody* Run(const std::unique_ptr<Operator>& op) {
    ZavRiloShapeRunOptions last;
    last.SetLastRun(true);
    op->SetDRepBehavior(&scene.behavior);
    op->SetRunOptions(&last);
    op->SetWumBaseServices(&services);
    EXPECT_EQ(op->Run(), 0);
    // The options are a local of this function, while the operator may live on in the caller, so
    // its pointer to them is taken back.
    op->SetRunOptions(nullptr);
    ZavBody* result = op->GetResult();
    EXPECT_TRUE(IsValid(result));
    EXPECT_TRUE(ZavDRepNavigator(result->GetLiveBody()).LiveBodyHasPatterns());
    EXPECT_EQ(ZavRiloPatternChecker(*result->GetLiveBody()).Run(), ZavRiloPatternChecker::Valid);
    return result;
  }
  ZavBody* Moved(ZavBody* body, const std::vector<ZavMathPoint>& faces, const ZavMathVector& way, int copies = 0) {
    ZavListPtrZavFace picked;
    for (const ZavMathPoint& at : faces) picked.Append(FaceAt(body, at));
    auto op =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, picked, ZavMathTransformation(way));
    // With copies the picked faces stay where they are and are repeated along the way: 2 copies by
    // 25 from x = 20 give 20, 45 and 70.
    if (copies > 0) op->SetNbDuplicatedInstances(copies, true);
    return Run(op);
  }
  ZavBody* Erased(ZavBody* body, const std::vector<ZavMathPoint>& faces) {
    ZavListPtrZavFace picked;
    for (const ZavMathPoint& at : faces) picked.Append(FaceAt(body, at));
    return Run(ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body, picked));
  }
  Scene scene;
  ZavWumBaseServices services;
};

// With the place of the hole that the user picks.
class PatternEdits : public Patterns, public testing::WithParamInterface<double> {};

}  // namespace

TEST_P(PatternEdits, WhatHappensToOneHoleHappensToAll) {
  const double x = GetParam(), hole = 250 * std::numbers::pi;
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}});
  // The wall of a hole consists of two halves, and both are picked.
  ZavBody* row = Moved(plate, {{25, 30, 5}, {15, 30, 5}}, {25, 0, 0}, 2);
  EXPECT_NEAR(Volume(row), 60000 - 3 * hole, 0.01);

  auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, row);
  ZavDynFilletRadius one(1);
  fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(row, {x, 35, 10})}, {&one}));
  ZavBody* round = Run(fillet);
  // A hole now has two halves of wall and two halves of round.
  EXPECT_EQ(FaceCount(round), 6 + 3 * 4);
  const double rim = (Volume(row) - Volume(round)) / 3;
  // A round of radius 1 on a rim of radius 5 takes about 7.04. Had it reached two of the three
  // holes, this average would be about 4.7 and fail.
  EXPECT_GT(rim, 5);

  // One half of one wall is enough to move the three holes with their rounds. The volume stays the
  // same because they remain inside the plate.
  ZavBody* moved = Moved(round, {{x, 35, 5}}, {0, 5, 0});
  EXPECT_NEAR(Volume(moved), Volume(round), 0.01);
  // The centres are now at y = 35, so the walls reach y = 40, where there was solid material
  // before.
  for (const double each : {20, 45, 70}) EXPECT_LE(FaceAt(moved, {each, 40, 5})->Locate({each, 40, 5}), 0);

  // The middle of the round: its centre line has radius 6 at z = 9, and 6 - 0.71 = 5.29, 9 + 0.71
  // = 9.71. Without the hole itself, erasing rounds is an edit of the form and applies to the
  // whole row.
  const std::vector<ZavMathPoint> halves{{x + 5.29, 30, 9.71}, {x - 5.29, 30, 9.71}};
  EXPECT_NEAR(Volume(Erased(round, halves)), Volume(row), 0.01);

  // A whole hole goes alone, with its own round, picked or not.
  std::vector<ZavMathPoint> all{{x + 5, 30, 5}, {x - 5, 30, 5}};
  EXPECT_NEAR(Volume(Erased(round, all)), 60000 - 2 * (hole + rim), 0.01);
  all.insert(all.end(), halves.begin(), halves.end());
  EXPECT_NEAR(Volume(Erased(round, all)), 60000 - 2 * (hole + rim), 0.01);
}

// The hole at 20 is the one that was repeated, the other two are its copies; the outcome must not
// depend on which is picked.
INSTANTIATE_TEST_SUITE_P(FromAnyInstance, PatternEdits, testing::Values(20, 45, 70));

TEST_F(Patterns, OneFloorTakesAllFloorsAlong) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 10), scene.Block({10, 10, 5}, {20, 20, 15}));
  ZavBody* row = Moved(plate, {{15, 15, 5}, {10, 15, 7}, {20, 15, 7}, {15, 10, 7}, {15, 20, 7}}, {25, 0, 0}, 2);
  EXPECT_NEAR(Volume(row), 60000 - 3 * 500, 0.01);
  // A floor measures 10 by 10, so a step changes the volume by 300 in all: -2 deepens the pockets
  // to 57900, 1 makes them shallower, 58800. Both start from the same row.
  for (const double by : {-2, 1}) EXPECT_NEAR(Volume(Moved(row, {{40, 15, 5}}, {0, 0, by})), 58500 + 300 * by, 0.01);
}

// Their walls are still the same ones, and so are the rounds between these.
TEST_F(Patterns, BossesThatSinkIntoThePlateStayEqualAsDents) {
  for (const double height : {4, -4}) {
    SCOPED_TRACE(height);
    const auto form = [&](double x) {
      // A boss stands on the top at z = 10 and reaches 14; a dent reaches down to 6.
      ZavBody* block = scene.Block({x - 5, 20, 10 + std::min(height, 0.)}, {x + 5, 30, 10 + std::max(height, 0.)});
      const double z = 10 + height / 2;
      return scene.Filleted(block, {{x - 5, 20, z}, {x + 5, 20, z}, {x - 5, 30, z}, {x + 5, 30, z}}, 2);
    };
    ZavBody* plate = scene.Block(100, 60, 10);
    for (const double x : {20, 45, 70}) plate = height > 0 ? scene.Joined(plate, form(x)) : scene.Cut(plate, form(x));
    ZavBody* row = Recognised(scene, plate, ZavDRepBehavior::Patterns);
    ASSERT_NE(row, nullptr);
    // The end face, four flat walls and four rounds: the rounds have their centre at 3 and radius
    // 2, so their middle is at 3 + 1.414 = 4.414. With a face left out, the move would no longer
    // be one of the whole form.
    std::vector<ZavMathPoint> all{{45, 25, 10 + height}};  // before that it moves as a whole
    for (const auto& [x, y] : {std::pair{5., 0.},
                               {-5., 0.},
                               {0., 5.},
                               {0., -5.},
                               {4.414, 4.414},
                               {-4.414, 4.414},
                               {4.414, -4.414},
                               {-4.414, -4.414}})
      all.push_back({45 + x, 25 + y, 10 + height / 2});
    // The end goes through the top of the plate to the other side, from 14 to 6 or from 6 to 14,
    // so that bosses become dents and dents bosses.
    ZavBody* turned = Moved(Moved(row, all, {0, 3, 0}), {{45, 28, 10 + height}}, {0, 0, -2 * height});
    const double corners = 4 * (4 - std::numbers::pi);
    EXPECT_NEAR(Volume(turned), 60000 - 3 * height * (100 - corners), 0.01);
    // The wall is looked up on the new side, at z = 8 or 12. Moved out by 1, it makes the forms 11
    // by 10, with unchanged corners.
    const ZavBody* wider = Moved(turned, {{75, 28, 10 - height / 2}}, {1, 0, 0});
    EXPECT_NEAR(Volume(wider), 60000 - 3 * height * (110 - corners), 0.01);
  }
}

TEST_F(Patterns, APinGoesAloneWithItsTopAndTheOthersStayEqual) {
  ZavBody* plate = scene.Joined(scene.Block(100, 60, 10), scene.Cylinder(20, 30, 5, 4, 10));
  ZavBody* row = Moved(plate, {{25, 30, 12}, {15, 30, 12}, {20, 30, 14}}, {25, 0, 0}, 2);
  const double pin = 100 * std::numbers::pi;
  EXPECT_NEAR(Volume(row), 60000 + 3 * pin, 0.01);
  // The top was not picked but has nothing left to stand on, so the middle pin goes completely.
  EXPECT_NEAR(Volume(Erased(row, {{50, 30, 12}, {40, 30, 12}})), 60000 + 2 * pin, 0.01);
  // This time the pin that the others were copied from goes. The two that are left must still
  // follow each other: both double their height, which is worth 4 pins.
  ZavBody* without = Erased(row, {{25, 30, 12}, {15, 30, 12}});
  EXPECT_NEAR(Volume(Moved(without, {{70, 30, 14}}, {0, 0, 4})), 60000 + 4 * pin, 0.01);
}

TEST_F(Patterns, BossesStayEqualWithoutTheirPins) {
  ZavBody* plate = scene.Block(100, 60, 10);
  for (const double x : {20, 45, 70})
    plate = scene.Joined(scene.Joined(plate, scene.Cylinder(x, 30, 6, 4, 10)), scene.Cylinder(x, 30, 2, 3, 14));
  // A pin is just a part of what is repeated here, so it goes from the three bosses, unlike a
  // whole instance, which goes alone.
  ZavBody* without =
      Erased(Recognised(scene, plate, ZavDRepBehavior::Patterns), {{45, 32, 15}, {45, 28, 15}, {45, 30, 17}});
  const double boss = 36 * std::numbers::pi;
  EXPECT_NEAR(Volume(without), 60000 + 12 * boss, 0.01);
  EXPECT_NEAR(Volume(Moved(without, {{70, 30, 14}}, {0, 0, 1})), 60000 + 15 * boss, 0.01);
}

TEST_F(Patterns, HolesLoseTheirWideMouthsTogether) {
  ZavBody* plate = scene.Block(100, 60, 10);
  for (const double x : {20, 45, 70})
    plate = scene.Cut(scene.Cut(plate, scene.Cylinder(x, 30, 6, 5, 7)), scene.Cylinder(x, 30, 3, 9, 3));
  ZavBody* row = Recognised(scene, plate, ZavDRepBehavior::Patterns);
  // The third point lies on the ring between radius 3 and 6. Once the mouth is gone, the narrow
  // hole runs up to the top and is 7 deep, 21 for the three.
  ZavBody* narrow = Erased(row, {{51, 30, 8}, {39, 30, 8}, {45, 34.5, 7}});
  const double area = 9 * std::numbers::pi;
  EXPECT_NEAR(Volume(narrow), 60000 - 21 * area, 0.01);
  EXPECT_NEAR(Volume(Moved(narrow, {{20, 30, 3}}, {0, 0, -1})), 60000 - 24 * area, 0.01);
}

TEST_F(Patterns, ALeaningPinGoesAloneToo) {
  ZavBody* plate = scene.Joined(scene.Block(100, 60, 10), scene.Cylinder(20, 30, 5, 4, 10));
  ZavBody* row = Moved(plate, {{25, 30, 12}, {15, 30, 12}, {20, 30, 14}}, {25, 0, 0}, 2);
  const auto draft =
      ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, row, {FaceAt(row, {50, 30, 12})}, 0.03);
  // The top of the plate is neutral, so the pins keep their foot and get thinner upwards.
  draft->SetNeutral(ZavListPtrZavFace{FaceAt(row, {5, 5, 10})});
  ZavBody* leaning = Run(draft);
  const double pin = (Volume(leaning) - 60000) / 3;
  EXPECT_LT(pin, 100 * std::numbers::pi - 1);
  // One half of the wall is picked, and the whole pin goes.
  EXPECT_NEAR(Volume(Erased(leaning, {{50, 30, 11}})), 60000 + 2 * pin, 0.01);
}

// Whichever was cut, the others go on together, and it takes part as far as it is there.
TEST_F(Patterns, PinsStayEqualBesideOneThatWasCut) {
  for (const double cut : {20, 45}) {
    ZavBody* plate = scene.Joined(scene.Block(100, 60, 10), scene.Cylinder(20, 30, 5, 4, 10));
    ZavBody* row = Moved(plate, {{25, 30, 12}, {15, 30, 12}, {20, 30, 14}}, {25, 0, 0}, 2);
    // The box starts at the axis of the pin and at the top of the plate, so it takes half of this
    // pin and nothing from the plate or the neighbours.
    const ZavMathPoint from(cut - 9, 30, 10), to(cut + 9, 60, 20);
    const auto half = ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &scene.topData, row, scene.Block(from, to),
                                                         ZavClashSolver_Difference);
    ASSERT_EQ(half->Run(), 0);
    ZavBody* body = half->GetResult();
    const double end = 25 * std::numbers::pi;
    for (const double height : {4, 6, 9}) {  // each edit goes on from the last one
      EXPECT_NEAR(Volume(body), 60000 + 2.5 * end * height, 0.01);
      // Heights go 4, 6, 9, as 4 + 2 = 6 and 6 + 3 = 9. The half pin grows as well, hence two and
      // a half pins each time.
      if (height < 9) body = Moved(body, {{70, 30, 10 + height}}, {0, 0, height / 2});
    }
  }
}

// A groove right through leaves two halves.
TEST_F(Patterns, OneOfTwoPinsMayFallApart) {
  for (const double cut : {20, 45}) {
    ZavBody* plate = scene.Joined(scene.Block(100, 60, 10), scene.Cylinder(20, 30, 5, 4, 10));
    ZavBody* pair = Moved(plate, {{25, 30, 12}, {15, 30, 12}, {20, 30, 14}}, {25, 0, 0}, 1);
    const auto groove = ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &scene.topData, pair,
                                                           scene.Block({cut - 9, 28, 10}, {cut + 9, 32, 20}),
                                                           ZavClashSolver_Difference);
    ASSERT_EQ(groove->Run(), 0) << groove->GetLastErrorText();
    // The groove is 4 wide and takes 2 * (2 * sqrt(21) + 25 * asin(0.4)) = 38.906 from the circle,
    // over a height of 4.
    EXPECT_NEAR(Volume(groove->GetResult()), 60000 + 200 * std::numbers::pi - 4 * 38.906, 0.01);
  }
}

// Alone or with its row.
// Turned by a quarter, the middle of an arc at its foot lies where the seam of the next pin begins.
TEST_F(Patterns, FourPinsInARingAreRoundedTogether) {
  ZavBody* plate = scene.Block({-40, -40, 0}, {40, 40, 10});
  // The pins start at z = 9, inside the plate, and end at 19.
  for (const auto& [x, y] : {std::pair(20, 0), {0, 20}, {-20, 0}, {0, -20}})
    plate = scene.Joined(plate, scene.Cylinder(x, y, 4, 10, 9));
  ZavBody* body = Recognised(scene, plate);
  ASSERT_NE(body, nullptr);
  for (const double z : {10, 19}) {  // foot and head
    ZavDynFilletRadius radius(1);
    auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, body);
    fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(body, {20, 4, z})}, {&radius}));
    // The heads are rounded on the body that already has its feet rounded, with one edge picked
    // for the four pins each time.
    body = Run(fillet);
  }
  // For comparison the same edges are rounded directly, two arcs for each circle, without the help
  // of a pattern.
  std::vector<EdgeAt> feet, heads;
  for (const auto& [x, y] : {std::pair(20., 0.), {0., 20.}, {-20., 0.}, {0., -20.}})
    for (const double side : {-4., 4.}) feet.push_back({x, y + side, 10}), heads.push_back({x, y + side, 19});
  EXPECT_NEAR(Volume(body), Volume(scene.Filleted(scene.Filleted(plate, feet, 1), heads, 1)), 0.01);
}

TEST_F(Patterns, HolesGoThroughTheHigherPartThatTheyGetUnder) {
  ZavBody* plate = scene.Joined(scene.Block(100, 60, 10), scene.Block({60, 0, 0}, {100, 60, 17}));
  const double hole = 25 * std::numbers::pi;
  ZavBody* alone = scene.Drilled(plate, {{20, 30, 5}});
  ZavBody* row = Moved(alone, {{25, 30, 5}, {15, 30, 5}}, {15, 0, 0}, 2);
  // The holes go from 20, 35 and 50 to 50, 65 and 80. The last two are now under the part that is
  // 17 high and must be open through its top.
  EXPECT_NEAR(Volume(Moved(row, {{25, 30, 5}}, {30, 0, 0})), Volume(plate) - (10 + 17 + 17) * hole, 0.01);
  const auto op =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, alone, {FaceAt(alone, {25, 30, 5})},
                                         ZavMathTransformation(ZavMathVector(60, 0, 0)));
  // Run() would demand a pattern, and a single hole has none.
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_NEAR(Volume(op->GetResult()), Volume(plate) - 17 * hole, 0.01);
}

// An image beyond the plane belongs to a pattern, too.
TEST_F(Patterns, OnBothSidesOfAMirrorGoAlong) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 15, 4}, {75, 15, 4}});
  for (const double x : {25, 75}) plate = Moved(plate, {{x + 4, 15, 5}, {x - 4, 15, 5}}, {0, 15, 0}, 2);
  // Added after the rows were made, so each row is a pattern of its own and the plane is the one
  // link between them.
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  for (const double y : {15, 45}) {
    ZavBody* moved = Moved(plate, {{29, y, 5}}, {3, 0, 0});
    // The holes on the left move to x = 28 and their images to x = 72, so with radius 4 the walls
    // lie at 24, 32, 68 and 76.
    for (const double x : {24, 32, 68, 76})
      for (const double each : {15, 30, 45}) EXPECT_LE(FaceAt(moved, {x, each, 5})->Locate({x, each, 5}), 0) << x;
  }
}
