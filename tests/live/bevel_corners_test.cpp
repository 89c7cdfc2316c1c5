// Bevels that were cut by others, or begin beside their side: the result is the solid bevelled anew.

#include <gtest/gtest.h>

#include "IsSolid.h"
#include "RecognisedScene.h"
#include "Solids.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

class BevelsThatMeetOthers : public testing::Test {
 protected:
  // Whether a solid whose face moves is the wanted one, with as many faces as before.
  testing::AssertionResult Becomes(ZavBody* body, const ZavMathPoint& face, const ZavMathTransformation& way,
                                   const ZavBody* wanted) {
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, face)}, way);
    move->SetDRepBehavior(&scene.behavior);
    if (move->Run() != 0) return testing::AssertionFailure() << move->GetLastErrorText();
    if (move->GetLastWarning()) return testing::AssertionFailure() << move->GetLastWarningText();
    return IsSolid(move->GetResult(), Volume(wanted), FaceCount(body), 1e-3);
  }
  RecognisedScene scene;
};

// The edges between the bevels of a corner were bevelled, too: the facets there stayed behind.
TEST_F(BevelsThatMeetOthers, TakeTheFacetsBetweenThemAlong) {
  enum Order { RimFirst, UprightsFirst };
  const auto block = [&](Order order, double x, double z) {
    ZavBody* body = scene.Block(x, 30, z);
    const auto bevelRim = [&] {
      body = scene.Chamfered(body, {{x / 2, 0, z}, {x / 2, 30, z}, {x, 15, z}, {0, 15, z}}, 1.5);
    };
    if (order == UprightsFirst) {
      body = scene.Chamfered(body, {{x, 0, 5}, {x, 30, 5}}, 2.5);
      bevelRim();
      return scene.Chamfered(body, {{x - 0.75, 2.81, z - 0.75}, {x - 2.81, 0.75, z - 0.75}}, 0.4);
    }
    bevelRim();
    body = scene.Chamfered(body, {{x, 0, 5}, {x, 30, 5}}, 2.5);
    return scene.Chamfered(body, {{x - 0.62, 1.88, z - 0.88}, {x - 1.88, 0.62, z - 0.88}, {x - 1.4, 1.4, z - 0.1}},
                           0.4);
  };
  for (const Order order : {RimFirst, UprightsFirst}) {
    SCOPED_TRACE(order);
    ZavBody* body = block(order, 40, 20);
    EXPECT_TRUE(Becomes(body, {20, 15, 20}, Up(4), block(order, 40, 24)));
    EXPECT_TRUE(Becomes(body, {40, 15, 9}, By(-0.3, 0), block(order, 39.7, 20)));
  }
}

// A bevel as wide may be the side of a nut, which a taper is not: it was left where it was.
TEST_F(BevelsThatMeetOthers, FollowTheStepAboveATaper) {
  const auto shaft = [&](double step) {
    const double radius = 10.5 - 2.6 * step / 9.8;
    ZavBody* taper = scene.Cone(0, 0, 10.5, radius, step);
    return scene.Chamfered(scene.Joined(taper, scene.Cylinder(0, 0, 14, 21 - step, step)), {{0, radius, step}}, 1.7);
  };
  for (const double shift : {-1., 0.1, 1.})
    EXPECT_TRUE(Becomes(shaft(9.8), {0, 12, 9.8}, Up(shift), shaft(9.8 + shift))) << shift;
}

// Parts were joined whose sides differ by a hair: the bevels begin that much below the side, over ledges that nobody
// sees. They stayed behind, and got narrower.
TEST_F(BevelsThatMeetOthers, GoWithTheSideOverANarrowLedge) {
  const auto block = [&](double x, double z) {
    const double ledge = 0.002;
    ZavBody* bevelled =
        scene.Chamfered(scene.Block(x - ledge, 15, z), {{x - ledge, 8, z}, {x - ledge, 0, 5}, {x - ledge, 15, 5}}, 0.4);
    return scene.Joined(bevelled, scene.Block({10, 0.4, 0}, {x, 14.6, z - 0.4}));
  };
  ZavBody* body = block(20, 10);
  ASSERT_EQ(FaceCount(body), 12);
  for (const double by : {-0.05, -0.3, 0.3})
    EXPECT_TRUE(Becomes(body, {20, 7, 5}, By(by, 0), block(20 + by, 10))) << by;
  EXPECT_TRUE(Becomes(body, {5, 7, 10}, Up(0.3), block(20, 10.3)));
}

// A post that stands across the corner hides one border of the bevel there, or of the rim above it: that stayed behind.
TEST_F(BevelsThatMeetOthers, GoWithASideThatAPostHidesFromThem) {
  const auto belowPost = [&](double x) {
    ZavBody* rim = scene.Chamfered(scene.Block(x, 30, 20), {{x / 2, 0, 20}, {x, 20, 20}}, 1.6);
    return scene.Joined(scene.Chamfered(rim, {{x, 0, 5}}, 2.5), scene.Block({17, 2, -3}, {21, 3.5, 30}));
  };
  EXPECT_TRUE(Becomes(belowPost(20), {20, 15, 9}, By(0.2, 0), belowPost(20.2)));
  const auto besidePost = [&](double z) {
    ZavBody* block = scene.Chamfered(scene.Block(20, 30, z), {{20, 0, 5}}, 2.5);
    block = scene.Chamfered(block, {{8, 0, z}, {20, 20, z}, {18.75, 1.25, z}}, 1.6);
    return scene.Joined(block, scene.Block({16.6, 1.3, 2}, {20.2, 5, 30}));
  };
  EXPECT_TRUE(Becomes(besidePost(20), {8, 15, 20}, Up(0.3), besidePost(20.3)));
}

// Even there the next face is its side, not the hole in that.
TEST_F(BevelsThatMeetOthers, EndAHairBelowAHole) {
  const auto angle = [&](double ground) {
    ZavBody* body = scene.Joined(scene.Block(25, 20, ground), scene.Block(8, 20, 20));
    body = scene.Chamfered(body, {{8, 10, ground}}, 1.5);
    return scene.Cut(body, scene.Block({-1, 6, 9.001}, {9, 12, 12}));
  };
  ZavBody* body = angle(7.5);
  EXPECT_TRUE(Becomes(body, {20, 10, 7.5}, Up(-0.1), angle(7.4)));
}

// The slope below a ridge is none of the floor's bevels, though the ridge ends at a side that the floor ends at, too.
TEST_F(BevelsThatMeetOthers, AreNotTheSlopesOfARidgeAboveTheFloor) {
  for (const double above : {0.4, 3.}) {
    const auto block = [&](double floor) {
      ZavBody* ridge = scene.Chamfered(scene.Block({18, 15, above}, {40, 20.6, 7}), {{30, 20.6, above}}, 0.6);
      return scene.Joined(scene.Block({0, 0, floor}, {40, 20, 12}), ridge);
    };
    for (const double by : {-3., 0.1}) EXPECT_TRUE(Becomes(block(0), {20, 10, 0}, Up(by), block(by))) << above << by;
  }
}

// Nor is a slope above a ledge one of the side far below that it would meet.
TEST_F(BevelsThatMeetOthers, AreNotTheSlopesAboveALedge) {
  const auto block = [&](double top) {
    ZavBody* upper = scene.Chamfered(scene.Block({0, 0, 17}, {27, 12, top}), {{27, 6, top}}, top - 18);
    return scene.Cut(scene.Joined(scene.Block({0, 0, 0}, {30, 12, 18}), upper), scene.Block({28, -1, -1}, {31, 13, 1}));
  };
  for (const double by : {-0.5, 0.1}) EXPECT_TRUE(Becomes(block(20), {10, 6, 20}, Up(by), block(20 + by))) << by;
}

// Nor is that of a groove one of the wall of a notch that it meets at its end.
TEST_F(BevelsThatMeetOthers, AreNotTheSlopesOfAGrooveThatANotchMeets) {
  const auto block = [&](double wall) {
    ZavBody* groove = scene.Chamfered(scene.Block({-1, 6, -3}, {31, 17, 3}), {{15, 17, 3}}, 5);
    return scene.Cut(scene.Cut(scene.Block(30, 24, 12), groove), scene.Block({-1, 8, -1}, {3, wall, 13}));
  };
  for (const double by : {-0.3, 0.3}) EXPECT_TRUE(Becomes(block(13), {1.5, 13, 9}, By(0, by), block(13 + by))) << by;
}

}  // namespace
