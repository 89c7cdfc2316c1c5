/*
 * Moves one face or many by a given way and checks that the solid looks as if it had been built in
 * its new shape from the start. In most tests a lambda builds the body for any position: called
 * with the old position it gives the input, with the new one the measure for volume and number of
 * faces. The fixture's Move picks faces by points, which therefore have to lie on the body before
 * the move, and gives an operator that is then run and asked for its result. Where several
 * outcomes are acceptable, a test lets the run fail but holds a success to the right volume.
 */
#include <gtest/gtest.h>

#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <ShapeUpgrade_UnifySameDomain.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Circ.hxx>
#include <numbers>

#include "IsSolid.h"
#include "LeanedBody.h"
#include "MovedFaces.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavDRepNavigator.h"
#include "ZavRiloShapeThicknessFaceOpe.h"

// The top rises within its round corners.
TEST_F(MovedFaces, APocketKeepsItsRoundCornersWhereAHumpBegins) {
  // A cylinder of radius 25 lies along y with its axis at x = 110 and z = 10. It comes out of the
  // top, at z = 20, where x is 110 - sqrt(625 - 100) = 87.1. The pocket that moves to 87 thus has
  // nearly all of its length below the hump, and its corners need different heights.
  ZavBody* hump =
      scene.Cut(ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(gp_Ax2({110, 0, 10}, gp::DY()), 25, 60).Shape()),
                scene.Block({80, -1, -20}, {140, 61, 1}));
  ZavBody* ground = scene.Joined(scene.Block(150, 60, 20), hump);
  const auto with = [&](double x) {
    ZavBody* room = scene.Block({x, 22, 5}, {x + 16, 38, 60});
    return scene.Cut(ground, scene.Filleted(room, {{x, 22, 30}, {x + 16, 22, 30}, {x, 38, 30}, {x + 16, 38, 30}}, 3));
  };
  // The middle of a round of radius 3 is this far from either side, 0.88. The picks are the floor,
  // four sides and four rounds.
  const double in = 3 - 3 / std::sqrt(2);
  const auto op = Move(with(42),
                       {{50, 30, 5},
                        {42, 30, 12},
                        {58, 30, 12},
                        {50, 22, 12},
                        {50, 38, 12},
                        {42 + in, 22 + in, 12},
                        {58 - in, 22 + in, 12},
                        {42 + in, 38 - in, 12},
                        {58 - in, 38 - in, 12}},
                       By(45, 0));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), Volume(with(87)), 0.01);
}

// Parts drawn in metres have such steps all over.
TEST_F(MovedFaces, GetThereHoweverShortTheirWayIs) {
  const auto op = Move(scene.Block(10, 10, 10), {{10, 5, 5}}, ZavMathTransformation(ZavMathVector(5e-4, 0, 0)));
  ASSERT_EQ(op->Run(), 0);
  // The way adds 10 * 10 * 0.0005 = 0.05, which is 500 times the tolerance: a face that stayed
  // where it was would be noticed.
  EXPECT_NEAR(Volume(op->GetResult()), 1000.05, 1e-4);
}

// Whatever stands where they get to: what is cut in stays open to the top, and what stands on the solid reaches down.
TEST_F(MovedFaces, FormsReachTheGroundThatTheyMoveTo) {
  // The ground is 35 high up to x = 40 and 20 high beyond. Pockets have their floor at z = 10 and
  // pads their top at 45, so both have to get longer or shorter walls when they cross that step.
  ZavBody* stepped = scene.Joined(scene.Block(100, 60, 20), scene.Block({0, 0, 20}, {40, 60, 35}));
  const auto pocketAt = [&](double x, double length = 25) {
    return scene.Cut(stepped, scene.Block({x, 20, 10}, {x + length, 40, 50}));
  };
  const auto holeAt = [&](double x) { return scene.Cut(stepped, scene.Cylinder(x, 30, 6, 60, -5)); };
  const auto padAt = [&](double x, double length = 15) {
    return scene.Joined(stepped, scene.Block({x, 20, 15}, {x + length, 40, 45}));
  };
  // The step has gone back from x = 40 to 15, past the pad from 10 to 25. The pad must then reach
  // down to the lower ground over its last 10.
  ZavBody* lower = scene.Joined(scene.Joined(scene.Block(100, 60, 20), scene.Block({0, 0, 20}, {15, 60, 35})),
                                scene.Block({10, 20, 15}, {25, 40, 45}));
  const std::vector<ZavMathPoint> walls{{60, 30, 15}, {85, 30, 15}, {72, 20, 15}, {72, 40, 15}, {72, 30, 10}};
  const std::vector<ZavMathPoint> sides{{10, 30, 40}, {25, 30, 40}, {17, 20, 40}, {17, 40, 40}, {17, 30, 45}};
  // The hole at x = 5 has a radius of 6 and so breaks through the side at x = 0. By -30 the pocket
  // lies across the step, from 30 to 55, and by -52 wholly in the higher part. A single wall makes
  // the pocket or the pad longer: from 60 to 30 its length grows from 25 to 55.
  const struct {
    ZavBody* solid;
    std::vector<ZavMathPoint> faces;
    double by;
    ZavBody* right;
  } cases[] = {{holeAt(75), {{75, 36, 10}}, -70, holeAt(5)},  // partly out of the side
               {pocketAt(60), walls, -30, pocketAt(30)},
               {pocketAt(60), walls, -52, pocketAt(8)},
               {pocketAt(60), {walls[0]}, -30, pocketAt(30, 55)},
               {padAt(10), {sides[1]}, 30, padAt(10, 45)},
               {padAt(10), sides, 22, padAt(32)},
               {padAt(10), sides, 50, padAt(60)},
               {padAt(10), {{40, 10, 30}}, -25, lower}};  // the step goes back below it
  for (const auto& [solid, faces, by, right] : cases) {
    SCOPED_TRACE(by);
    const auto op = Move(solid, faces, By(by, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(right), FaceCount(right)));
  }
}

// A shaft gets thicker at z = 50.
TEST_F(MovedFaces, FormsReachTheSideOfTheShaftThatTheyMoveTo) {
  // The radius is 10 below z = 50 and 16 above it. Rings that are joined begin inside the shaft,
  // at radius 5, and those that are cut reach out to 20, so that both fit either part.
  ZavBody* shaft = scene.Joined(scene.Cylinder(0, 0, 10, 50), scene.Cylinder(0, 0, 16, 50, 50));
  const auto ringAt = [&](double z, double inner) {
    return scene.Cut(scene.Cylinder(0, 0, 20, 5, z), scene.Cylinder(0, 0, inner, 120, -5));
  };
  const auto grooveAt = [&](double z) { return scene.Cut(shaft, ringAt(z, 8)); };
  const auto collarAt = [&](double z) { return scene.Joined(shaft, ringAt(z, 5)); };
  const auto keywayAt = [&](double z) { return scene.Cut(shaft, scene.Block({7, -3, z}, {30, 3, z + 20})); };
  const auto withShoulderAt = [&](double z) {
    return scene.Joined(scene.Cylinder(0, 0, 10, 100), scene.Cylinder(0, 0, 16, 100 - z, z));
  };
  // The groove from 48 to 53 lies across the shoulder, so its walls differ in height: from radius
  // 8 to 10 below and to 16 above. In the last case the shoulder itself moves, from 50 to 90, and
  // passes under the collar at 70, which has to reach down to radius 10 afterwards.
  const struct {
    ZavBody* solid;
    std::vector<ZavMathPoint> faces;
    double by;
    ZavBody* right;
  } cases[] = {{grooveAt(20), {{0, 9, 20}, {0, 8, 22}, {0, 9, 25}}, 28, grooveAt(48)},
               {grooveAt(20), {{0, 9, 20}, {0, 8, 22}, {0, 9, 25}}, 50, grooveAt(70)},
               {collarAt(70), {{0, 18, 70}, {0, 20, 72}, {0, 18, 75}}, -50, collarAt(20)},
               {keywayAt(10), {{8, 0, 10}, {7, 0, 20}, {8, 0, 30}, {8, 3, 20}, {8, -3, 20}}, 50, keywayAt(60)},
               {collarAt(70), {{0, 13, 50}}, 40, scene.Joined(withShoulderAt(90), ringAt(70, 5))}};
  for (const auto& [solid, faces, by, right] : cases) {
    SCOPED_TRACE(by);
    const auto op = Move(solid, faces, Up(by));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(right), FaceCount(right)));
  }
}

TEST_F(MovedFaces, ABossWithARoundFootGetsPartlyIntoAWall) {
  ZavBody* angle = scene.Joined(scene.Block(100, 60, 10), scene.Block({0, 0, 5}, {10, 60, 50}));
  const auto bossAt = [&](double x) { return scene.Joined(angle, scene.Cylinder(x, 30, 8, 25, 5)); };
  ZavBody* solid = scene.Filleted(bossAt(60), {{68, 30, 10}}, 1);
  // The wall ends at x = 10. With its axis at 15 the boss of radius 8 begins at 7 and is 3 deep in
  // the wall, and at 11 it is 7 deep. The round at its foot is not picked: it has to follow, and
  // to end at the wall.
  for (const double x : {15., 11.}) {
    SCOPED_TRACE(x);
    const auto op = Move(solid, {{68, 30, 20}, {60, 30, 30}}, By(x - 60, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    const ZavBody* right = scene.Filleted(bossAt(x), {{x + 8, 30, 10}}, 1);
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(right), FaceCount(right)));
  }
}

// Most of the bore goes around with its keyway, half of the rim with its lug.
TEST_F(MovedFaces, WhatIsBesideABoreOrRimTurnsAboutItsAxis) {
  ZavBody* disc = scene.Cut(scene.Cylinder(0, 0, 30, 25), scene.Cylinder(0, 0, 12, 30, -1));
  ZavBody* hub = scene.Cut(disc, scene.Block({0, -4, -1}, {15, 4, 30}));
  ZavBody* lugged = scene.Joined(disc, scene.Block({25, -5, 0}, {40, 5, 25}));
  const ZavMathLine axis(ZavMathPoint(0, 0, 0), ZavMathDirection(0, 0, 1));
  for (const double degrees : {60, 90, 180, -90, -170}) {
    SCOPED_TRACE(degrees);
    // A turn about the common axis changes neither volume nor number of faces, so the solid itself
    // is the measure for each angle.
    const ZavMathTransformation turn(axis, degrees * std::numbers::pi / 180);
    for (const auto& [solid, x, y] : {std::tuple{hub, 15, 4}, {lugged, 40, 5}}) {
      // A point on the flanks, between the round and the end: the keyway runs from the bore at 12
      // to 15, the lug from the rim at 30 to 40.
      const double side = solid == hub ? 14 : 35;
      const auto op = Move(solid, {{double(x), 0, 10}, {side, double(y), 10}, {side, -double(y), 10}}, turn);
      ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
      EXPECT_TRUE(IsSolid(op->GetResult(), Volume(solid), FaceCount(solid)));
    }
  }
}

TEST_F(MovedFaces, AHoleTurnsOntoHigherGround) {
  ZavBody* disc = scene.Joined(scene.Cylinder(0, 0, 40, 15), scene.Block({-36, -15, 10}, {-16, 15, 22}));
  const auto drilled = [&](double x) { return scene.Cut(disc, scene.Cylinder(x, 0, 4, 30, 5)); };
  const ZavMathLine axis(ZavMathPoint(0, 0, 0), ZavMathDirection(0, 0, 1));
  // From x = 28, where the disc is 15 high, half a turn takes the hole to -28, into the block that
  // is 22 high there. Its floor stays at z = 5, so it gets 17 deep instead of 10.
  const auto op =
      Move(drilled(28), {{32, 0, 10}, {24, 0, 10}, {28, 0, 5}}, ZavMathTransformation(axis, std::numbers::pi));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(drilled(-28)), FaceCount(drilled(-28))));
}

// Between the two ends of a lever, the sides lean with these: it takes any distance and any radius.
TEST_F(MovedFaces, LeadTheSidesOfALever) {
  // The sides touch both circles, so the radii to the points of contact are parallel, and the sine
  // of their lean is the difference of the radii over the distance: 10 / 50 = 0.2 at first.
  const auto leanOf = [](double small, double distance) { return std::asin((30 - small) / distance); };
  // Ten high, and seen from above made of three parts: a sector of the big circle that spans pi +
  // 2 * lean, one of the small circle that spans pi - 2 * lean, and two trapezoids between the
  // radii, which together have length * (30 + small).
  const auto volumeOf = [&](double small, double distance) {
    const double lean = leanOf(small, distance), length = distance * std::cos(lean);
    return 10 * (450 * (std::numbers::pi + 2 * lean) + small * small / 2 * (std::numbers::pi - 2 * lean) +
                 length * (30 + small));
  };
  const double lean = leanOf(20, 50);
  const gp_Circ ends[] = {gp_Circ(gp::XOY(), 30), gp_Circ(gp_Ax2({50, 0, 0}, gp::DZ()), 20)};
  gp_Pnt touches[2][2];
  for (const int end : {0, 1})
    for (const int side : {0, 1})
      touches[end][side] = ends[end].Location().Translated(gp_Vec(std::sin(lean), std::cos(lean) * (side ? -1 : 1), 0) *
                                                           ends[end].Radius());
  BRepBuilderAPI_MakeWire wire;
  // An arc runs counterclockwise from its first point to its second. The big one therefore begins
  // at the upper contact and goes around the left, and the small one begins at the lower contact
  // and goes around the right. In the other order the arcs would lie within the lever.
  wire.Add(BRepBuilderAPI_MakeEdge(ends[0], touches[0][0], touches[0][1]));
  wire.Add(BRepBuilderAPI_MakeEdge(touches[0][1], touches[1][1]));
  wire.Add(BRepBuilderAPI_MakeEdge(ends[1], touches[1][1], touches[1][0]));
  wire.Add(BRepBuilderAPI_MakeEdge(touches[1][0], touches[0][0]));
  ZavBody* lever = ZavBodyOf(
      scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(wire.Wire()).Face(), gp_Vec(0, 0, 10)).Shape());
  // The distance gets 56 or 44, and with it the lean of both sides changes. Only the round end is
  // picked, so the sides must find their new contacts without being told.
  for (const double way : {6., -6.}) {
    const auto op = Move(lever, {{70, 0, 5}}, By(way, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), volumeOf(20, 50 + way), 6));
  }
  // The radius grows from 20 to 22 in place, so the sides lean by asin(8 / 50) afterwards.
  const auto wider =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, lever, {FaceAt(lever, {70, 0, 5})}, 2);
  ASSERT_EQ(wider->Run(), 0) << wider->GetLastErrorText();
  EXPECT_TRUE(IsSolid(wider->GetResult(), volumeOf(22, 50), 6));
}

// Where they end right at another face, or inside what other faces border, both go.
TEST_F(MovedFaces, MergeWithTheOnesTheyMeet) {
  // Two equal blocks, from x = 8 to 22 and from 39 to 53, are joined to the plate or cut out of
  // it, depending on the member function that is passed. Both are 25 long in y.
  const auto two = [&](double from, double to, auto add) {
    ZavBody* plate = scene.Block(140, 60, 12);
    for (const double x : {8, 39}) plate = (scene.*add)(plate, scene.Block({x, 15, from}, {x + 14, 40, to}));
    return plate;
  };
  ZavBody *pads = two(12, 20, &Scene::Joined), *pockets = two(6, 13, &Scene::Cut);
  ZavBody* notched = scene.Cut(scene.Block(100, 60, 40), scene.Block({40, -1, 30}, {50, 61, 41}));
  // A pad has 25 * 8 = 200 for each unit of x and a pocket 25 * 6 = 150. By 17 the first one ends
  // right at the second, at 39, and by 20 it gets 3 into it, which adds nothing more. Both by 35
  // cover x = 8 to 88, 80 instead of 28, hence 52. The notch closes and gives 10 * 60 * 10 back.
  const struct {
    ZavBody* solid;
    std::vector<ZavMathPoint> sides;
    double by, gain;
  } cases[] = {{pads, {{22, 25, 16}}, 17, 17 * 200},
               {pads, {{22, 25, 16}, {53, 25, 16}}, 17, 34 * 200},
               {pads, {{22, 25, 16}, {53, 25, 16}}, 35, 52 * 200},
               {pockets, {{22, 25, 9}}, 17, -17 * 150},
               {pockets, {{22, 25, 9}}, 20, -17 * 150},
               {pockets, {{22, 25, 9}, {53, 25, 9}}, 35, -52 * 150},
               {notched, {{50, 30, 35}}, -10, 6000}};
  for (const auto& [solid, sides, by, gain] : cases) {
    SCOPED_TRACE(testing::Message() << sides.size() << " sides by " << by << ", gain " << gain);
    const auto op = Move(solid, sides, By(by, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsValid(op->GetResult()));
    EXPECT_NEAR(Volume(op->GetResult()) - Volume(solid), gain, 0.01);
  }
}

// Each of a row of holes goes to about where the next one was, by a move of its own.
TEST_F(MovedFaces, WaitUntilTheirNewPlaceIsFree) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}, {40, 30, 5}, {60, 30, 5}});
  const auto op = Move(plate, {{20, 35, 5}}, By(20, 0));
  // All three moves belong to one run. The first hole goes right to where the second one still is;
  // done one after the other, they would meet there and become one. The small steps aside, by 1
  // and 2, give each way its own direction.
  op->AppendOtherTransformation(ZavListPtrZavFace{FaceAt(plate, {40, 35, 5})}, By(20, 1));
  op->AppendOtherTransformation(ZavListPtrZavFace{FaceAt(plate, {60, 35, 5})}, By(20, 2));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 60000 - 3 * 250 * std::numbers::pi, 0.01);
  // The edge of each hole is looked for at its new place: centre (40, 30), (60, 31) and (80, 32),
  // plus the radius of 5 in y.
  for (const ZavMathPoint& side : {ZavMathPoint(40, 35, 5), {60, 36, 5}, {80, 37, 5}})
    EXPECT_LE(FaceAt(op->GetResult(), side)->Locate(side), 0) << side.GetX();
}

// The boxes around two sides of a turned T meet long before they do.
TEST_F(MovedFaces, DontWaitForThoseThatAreElsewhere) {
  const ZavBody* beam = scene.Joined(scene.Block(60, 18, 20), scene.Block({18, 18, 0}, {42, 40, 20}));
  for (int tenths = 2; tenths < 30; ++tenths) {
    SCOPED_TRACE(tenths);
    gp_Trsf turn;
    turn.SetRotation(gp_Ax1({10, 20, 5}, {0.7, 0.3, 1}), 0.1 * tenths);
    ZavBody* turned = ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(ZavShapeOf(*beam), turn).Shape());
    // A point of the upright beam, halfway up, taken along by the turn. Thus the picks and the
    // ways below can be written as if the beam had never been turned.
    const auto at = [&](double x, double y) {
      const gp_Pnt point = gp_Pnt(x, y, 10).Transformed(turn);
      return ZavMathPoint(point.X(), point.Y(), point.Z());
    };
    // 1.2 along the beam's own y axis, whatever the turn has made of it.
    const ZavMathVector up = (at(0, 1.2) - at(0, 0));
    const auto op = Move(turned, {at(51, 18)}, ZavMathTransformation(up));
    op->AppendOtherTransformation(ZavListPtrZavFace{FaceAt(turned, at(30, 40))}, ZavMathTransformation(up * -1));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    // The shoulder to the right of the stem is 60 - 42 = 18 wide and goes out; the end of the stem
    // is 24 wide and comes back by as much. Over the depth of 20 this makes (18 - 24) * 1.2 * 20 =
    // -144 at any angle.
    EXPECT_NEAR(Volume(op->GetResult()), Volume(beam) + (18 - 24) * 1.2 * 20, 0.01);
  }
}

TEST_F(MovedFaces, ExchangeTheirPlaces) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}});
  const ZavBody *pocketed = scene.Cut(plate, scene.Block({55, 24, 5}, {65, 36, 11})),
                *raised = scene.Joined(plate, scene.Block({55, 24, 5}, {65, 36, 15}));
  // Hole and pocket, or hole and pad, are 40 apart and swap places exactly, so neither could go
  // first with the other still there. The pocket or pad has 10 * 12 * 5 = 600, taken from the
  // plate with its floor at 5 or added with its top at 15.
  for (const auto& [body, floor, volume] : {std::tuple{pocketed, 5., -600.}, std::tuple{raised, 15., 600.}}) {
    // Halfway between the top of the plate at 10 and the floor or the top of the pad: 7.5 or 12.5,
    // on the sides in either case.
    const double middle = (10 + floor) / 2;
    const auto op = Move(const_cast<ZavBody*>(body), {{20, 35, 5}}, By(40, 0));
    ZavListPtrZavFace faces;
    for (const ZavMathPoint& at : std::vector<ZavMathPoint>{
             {60, 30, floor}, {55, 30, middle}, {65, 30, middle}, {60, 24, middle}, {60, 36, middle}})
      faces.Append(FaceAt(body, at));
    op->AppendOtherTransformation(faces, By(-40, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_NEAR(Volume(op->GetResult()), 60000 - 250 * std::numbers::pi + volume, 0.01);
    EXPECT_LE(FaceAt(op->GetResult(), {60, 35, 5})->Locate({60, 35, 5}), 0);
    EXPECT_LE(FaceAt(op->GetResult(), {20, 30, floor})->Locate({20, 30, floor}), 0);
  }
}

TEST_F(MovedFaces, ABossPushedThroughItsPlateIsAPocketWithItsRounds) {
  ZavBody* boss = scene.Filleted(scene.Block({40, 20, 10}, {50, 30, 15}),
                                 {{40, 20, 12}, {50, 20, 12}, {40, 30, 12}, {50, 30, 12}}, 4);
  // The top of the boss goes from 15 to 6, which is 4 below the top of the plate. A square of 10
  // with corners of radius 4 has 100 - (4 - pi) * 16, and this is now missing over that depth. The
  // 15 faces are the plate's 6, four sides, four rounds and the floor.
  auto op = Move(scene.Joined(scene.Block(100, 60, 10), boss), {{45, 25, 15}}, ZavMathTransformation({0, 0, -9}));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), 60000 - (100 - (4 - std::numbers::pi) * 4 * 4) * 4, 15));
}

// Features around the face live through it, as through a plain move.
TEST_F(MovedFaces, FilletsAroundThemComeBack) {
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5);
  auto op = Move(round, {{50, 30, 40}}, Up(10), ZavRiloShapeRevolPrismMode_Prism);
  ASSERT_EQ(op->Run(), 0);
  // The whole top of 100 by 60 rises by 10 and adds 60000 to 239463.495, which is the block less
  // its fillet. The round thus has its full size again, at the new height.
  EXPECT_NEAR(Volume(op->GetResult()), 299463.495, 0.01);

  // A rounded floor goes along with the copies of its pocket.
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 10), scene.Block({10, 10, 5}, {20, 20, 15}));
  ZavBody* soft =
      scene.Filleted(plate, {EdgeAt{10, 10, 7}, EdgeAt{20, 10, 7}, EdgeAt{10, 20, 7}, EdgeAt{20, 20, 7}}, 2);
  auto copy = Move(soft, pocket, By(25, 0));
  // Two copies and the pocket itself make three. They are 10 wide with a step of 25 and do not
  // overlap, so the plate must lack exactly three times what one rounded pocket takes. A copy with
  // sharp corners would take more.
  copy->SetNbDuplicatedInstances(2, false);
  ASSERT_EQ(copy->Run(), 0);
  EXPECT_NEAR(60000 - Volume(copy->GetResult()), 3 * (60000 - Volume(soft)), 0.01);
}

// The sides shift by little to go on touching it; the other end stays where it is.
TEST_F(MovedFaces, TheRoundEndOfACurvedWallMakesItLonger) {
  ZavBody* ring = scene.Cut(scene.Cylinder(50, 30, 32, 20, 10), scene.Cylinder(50, 30, 28, 40));
  // The half ring is 4 wide and stands on the plate from z = 10 to 30. A cylinder of radius 2
  // rounds its end at x = 80; the end at x = 20 is flat.
  ZavBody* half =
      scene.Joined(scene.Cut(ring, scene.Block({0, -10, 0}, {100, 30, 40})), scene.Cylinder(80, 30, 2, 20, 10));
  ZavBody* wall = scene.Joined(scene.Block(100, 70, 10), half);
  auto op = Move(wall, {{80, 28, 20}}, By(0, -3));
  ASSERT_EQ(op->Run(), 0);
  // 4 wide, 20 high and 3 longer makes 240. The wall is curved and the way is straight, so that
  // this holds only nearly and the tolerance is wide.
  EXPECT_NEAR(Volume(op->GetResult()) - Volume(wall), 240, 5);
  EXPECT_LE(FaceAt(op->GetResult(), {20, 30, 20})->Locate({20, 30, 20}), 0);
}

// Its round corners are cut off by the side of the plate.
TEST_F(MovedFaces, AWindowIsOpenedAtTheSide) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 20), scene.Block({60, 20, -1}, {90, 40, 21}));
  plate = scene.Filleted(plate, {{90, 20, 10}, {90, 40, 10}}, 5);
  // The side would come to lie at x = 102, but the plate ends at 100.
  auto op = Move(plate, {{90, 30, 10}}, By(12, 0));
  ASSERT_EQ(op->Run(), 0);
  // The rounds of radius 5 now have their centres at x = 97, so 3 of them is left in the plate.
  // The material in such a corner is 15, the rectangle of 3 by 5, less what lies below the arc: 3
  // * 4 / 2 = 6 and 12.5 * asin(3 / 5) = 8.04. That leaves 0.96 in each of the two corners.
  const double cornerWithin = 15 - 6 - 12.5 * std::asin(0.6);
  EXPECT_TRUE(IsSolid(op->GetResult(), 20 * (6000 - 800 + 2 * cornerWithin), 12));
}

// Beside a hole in the border of a board, one side comes out alone: as wide as it is, and the hole stays open.
TEST_F(MovedFaces, AStripBesideAHalfHoleKeepsItsWidth) {
  ZavBody* board = scene.Cut(scene.Block(40, 30, 8), scene.Cylinder(0, 15, 5, 8));
  // The half hole parts the side at x = 0 into one strip from y = 0 to 10 and one from 20 to 30.
  // Only the first is picked; drawn on to where its neighbour is cut, it would close the hole.
  ZavBody* wanted = scene.Joined(board, scene.Block({-8, 0, 0}, {0, 10, 8}));
  auto op = Move(board, {{0, 4, 4}}, By(-8, 0));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted)));
}

// Its ledge or floor need not be picked: they only slide along themselves.
TEST_F(MovedFaces, TheWallsOfAHoleTakeAllOfItUnderAHigherPart) {
  ZavBody* plate = scene.Joined(scene.Block(120, 60, 12), scene.Block({60, 0, 12}, {120, 60, 20}));
  // The plate is 12 thick up to x = 60 and 20 beyond. The wide part of the hole begins at z = 8,
  // so it is 4 deep at x = 30 and has to be 12 deep at 90. Otherwise the higher part would roof it
  // over.
  const auto counterbored = [&](double x) {
    return scene.Cut(scene.Cut(plate, scene.Cylinder(x, 30, 4, 40, -1)), scene.Cylinder(x, 30, 8, 40, 8));
  };
  const auto blind = [&](double x) { return scene.Cut(plate, scene.Cylinder(x, 30, 4, 40, 5)); };
  const struct {
    ZavBody *before, *after;
    std::vector<ZavMathPoint> walls;
  } cases[] = {{counterbored(30), counterbored(90), {{34, 30, 4}, {26, 30, 4}, {38, 30, 10}, {22, 30, 10}}},
               {blind(30), blind(90), {{34, 30, 9}, {26, 30, 9}}}};
  for (const auto& [before, after, walls] : cases) {
    const auto op = Move(before, walls, By(60, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(after), FaceCount(after)));
  }
}

// Its neighbours lean away from it: drawn on behind the hole they filled the next one, and left a wide lug outside.
TEST_F(MovedFaces, TheSideOfAHoleComesOutOfAPlateAsWideAsItIs) {
  const auto hole = [&](double x) {  // with six sides, 12 wide
    BRepBuilderAPI_MakePolygon outline;
    // The corners lie farther from the centre than the sides do: 6 / cos(30 degrees) = 6.93. The
    // first one points along x, so that two sides are parallel to the border of the plate at y =
    // 60, at 44 and 56.
    const double reach = 6 / std::cos(std::numbers::pi / 6);
    for (int i = 0; i < 6; i++) {
      const double at = i * std::numbers::pi / 3;
      outline.Add({x + reach * std::cos(at), 50 + reach * std::sin(at), -1});
    }
    outline.Close();
    const TopoDS_Face face = BRepBuilderAPI_MakeFace(outline.Wire());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(face, gp_Vec(0, 0, 12)).Shape());
  };
  ZavBody* drilled = scene.Drilled(scene.Block(100, 60, 10), {{62, 56, 2}});
  // The lower side crosses the hole and goes on to y = 64, 4 beyond the border. Material follows
  // it and fills the hole on the way.
  const auto op = Move(scene.Cut(drilled, hole(50)), {{50, 44, 5}}, By(0, 20));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // The length of one side, 6.93. The hole is full and a lug of this width stands out by 4. It
  // adds its front and two flanks and parts the border in two, hence 4 more faces. The small
  // drilled hole nearby must stay.
  const double side = 12 / std::sqrt(3);
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(drilled) + side * 4 * 10, FaceCount(drilled) + 4));
}

// The corner comes out beside the rib, which stands on one of both sides alone then. Their other one went on there, or
// left a notch.
TEST_F(MovedFaces, UncoverACornerBelowARib) {
  for (const double slope : {10., -8.}) {
    // The plate with its front side at any y. The slanted side lies on the line from (30, 0) to
    // (60, slope), and the corner is where that line meets the front: for a front of 3 at x = 39
    // if the slope is 10, at 18.75 if it is -8. The rib spans 26 to 31, so it stands wholly on the
    // front in the first case and wholly on the slanted side in the second.
    const auto ribbed = [&](double front) {
      BRepBuilderAPI_MakePolygon outline;
      for (const gp_Pnt& corner : {gp_Pnt(0, front, 0), gp_Pnt(30 + 30 * front / slope, front, 0), gp_Pnt(60, slope, 0),
                                   gp_Pnt(60, 40, 0), gp_Pnt(0, 40, 0)})
        outline.Add(corner);
      outline.Close();
      const TopoDS_Face plate = BRepBuilderAPI_MakeFace(outline.Wire());
      return scene.Joined(ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(plate, gp_Vec(0, 0, 12)).Shape()),
                          scene.Block({26, -12, 3}, {31, 20, 9}));
    };
    ZavBody *body = ribbed(0), *wanted = ribbed(3);
    const auto op = Move(body, {{5, 0, 6}}, By(0, 3));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted))) << slope;
  }
}

// The wall above it leans so little that a short way leaves but a strip of the face, far from its middle.
TEST_F(MovedFaces, ABeltGetsNarrowBelowAWallThatHardlyLeans) {
  ZavBody* upper = Leaned(scene, scene.Block({0, 0, 10}, {100, 60, 20}), {{50, 0, 15}}, {50, 30, 10}, 1);
  ZavBody* body = scene.Joined(scene.Block(100, 60, 10), upper);
  const auto op = Move(body, {{50, 0, 5}}, By(0, -0.1));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // At one degree, the leaning wall needs 0.1 / tan(1 degree) = 5.73 of height for a way of 0.1.
  // Drawn on downwards it takes that much off the belt and leaves a strip of 4.27, which does not
  // even reach the old middle at z = 5. What is gained is the full 10 less half of the 5.73, as
  // the wall fills a triangle there.
  const double lost = 0.1 / std::tan(std::numbers::pi / 180);  // of its height
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(body) + 100 * 0.1 * (10 - lost / 2), FaceCount(body)));
}

// The round beside it dips a hair below it, and so meets it a little sharply. It is no bevel that has cut off the
// round.
TEST_F(MovedFaces, ASideArrivesWhereItShouldBesideARoundThatIsNearlySmooth) {
  // The arc has its centre at (30, 2.999) and a radius of 3, so its lowest point is at y = -0.001.
  // It meets the side y = 0 at x = 30 + sqrt(9 - 2.999 * 2.999) = 30.077, just after that point,
  // and hence not quite smoothly.
  const double radius = 3, high = radius - 0.001, begin = 30 + std::sqrt(radius * radius - high * high);
  const gp_Pnt corners[] = {{0, 0, 0}, {begin, 0, 0}, {33, high, 0}, {33, 20, 0}, {0, 20, 0}};
  BRepBuilderAPI_MakeWire outline;
  for (int i = 0; i < 5; i++) {
    const gp_Pnt &from = corners[i], &to = corners[(i + 1) % 5];
    // A third point of the arc, at 45 degrees below the centre, decides which of the two arcs
    // between the ends is meant.
    const gp_Pnt middle(30 + radius * std::sqrt(0.5), high - radius * std::sqrt(0.5), 0);
    outline.Add(i == 1 ? BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, middle, to).Value()).Edge()
                       : BRepBuilderAPI_MakeEdge(from, to).Edge());
  }
  const TopoDS_Face plate = BRepBuilderAPI_MakeFace(outline.Wire());
  ZavBody* body = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(plate, gp_Vec(0, 0, 5)).Shape());
  const auto op = Move(body, {{10, 0, 2.5}}, By(0, -0.5));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // The round has to go along in its full size. Then the solid grows by 0.5 over its whole width
  // of 33 and depth of 5, and no face is lost or added.
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(body) + 0.5 * 33 * 5, FaceCount(body)));
}

// Rounds on both sides of a web would stay where it was, as a lip all around.
TEST_F(MovedFaces, AFloorNeverLeavesTheRoundsOfItsWebBehind) {
  ZavBody* rim = scene.Cut(scene.Cut(scene.Block({-20, -20, 0}, {20, 20, 20}), scene.Cylinder(0, 0, 15, 9, 12)),
                           scene.Cylinder(0, 0, 15, 11, -1));
  ZavBody* web = scene.Filleted(rim, {{0, 15, 12}, {0, -15, 12}, {0, 15, 10}, {0, -15, 10}}, 1);
  // The web lies between z = 10 and 12. Down by 2.5 or 3.5 its upper side gets below the lower
  // one, so the web is gone, and what remains is a block of 40 by 40 by 20 with a plain hole of
  // radius 15. The run may fail instead, but a success with anything left of the rounds does not
  // count.
  for (const double way : {2.5, 3.5}) {
    auto op = Move(web, {{0, 0, 12}}, Up(-way));
    if (op->Run() == 0) {
      EXPECT_NEAR(Volume(op->GetResult()), 20 * (1600 - 225 * std::numbers::pi), 1e-3) << way;
    }
  }
}

// Files hold rounds that are free forms and bend only nearly as an arc does: they go along as they are.
TEST_F(MovedFaces, ARoundThatIsNearlyACylinderGoesAlongAsItIs) {
  const auto block = [&](double length) {
    const gp_Pnt from(length, 19, 0), to(length - 1, 20, 0);
    // The curve is made to pass through the arc at this share of its quarter turn, 51.4 degrees,
    // and at both ends. Elsewhere it is off by a little, so that no check for a true arc holds
    // exactly.
    constexpr double Beside = 4. / 7;  // where the curve touches the arc between its ends
    const Handle(TColgp_HArray1OfPnt) points = new TColgp_HArray1OfPnt(1, 3, from);
    points->SetValue(2, {length - 1 + std::cos(Beside * M_PI_2), 19 + std::sin(Beside * M_PI_2), 0});
    points->SetValue(3, to);
    const Handle(TColStd_HArray1OfReal) places = new TColStd_HArray1OfReal(1, 3, 0);
    places->SetValue(2, Beside), places->SetValue(3, 1);
    GeomAPI_Interpolate round(points, places, false, 1e-9);
    // The speed with which an arc of radius 1 covers a quarter turn while the parameter goes from
    // 0 to 1, pi / 2 at both ends. It is loaded before Perform and not scaled, so the curve leaves
    // both straight sides smoothly.
    round.Load(gp_Vec(0, M_PI_2, 0), gp_Vec(-M_PI_2, 0, 0), false);
    round.Perform();
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(gp_Pnt(), gp_Pnt(length, 0, 0)),
                                    BRepBuilderAPI_MakeEdge(gp_Pnt(length, 0, 0), from),
                                    BRepBuilderAPI_MakeEdge(round.Curve()));
    outline.Add(BRepBuilderAPI_MakeEdge(to, gp_Pnt(0, 20, 0)));
    outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 20, 0), gp_Pnt()));
    const TopoDS_Face ground = BRepBuilderAPI_MakeFace(outline.Wire());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(ground, gp_Vec(0, 0, 12)));
  };
  const auto move = Move(block(30), {{30, 8, 6}}, By(1, 0));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  // The same form built 1 longer. The seventh face is the round, which must neither vanish nor
  // come back twice.
  EXPECT_TRUE(IsSolid(move->GetResult(), Volume(block(31)), 7, 3e-3));
}

// The ramp of a snap fit begins right at the side, which gets over its beginning.
TEST_F(MovedFaces, ASideLeavesTheRampOfItsCatch) {
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_Pnt& corner : {gp_Pnt(10, 20, 0), gp_Pnt(10, 21, 1), gp_Pnt(10, 21, 3), gp_Pnt(10, 20, 3)})
    outline.Add(corner);
  outline.Close();
  const TopoDS_Shape nose = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(10, 0, 0));
  ZavBody* body = scene.Joined(scene.Block(30, 20, 12), ZavBodyOf(scene.factory, nose));
  for (const double way : {0.1, 0.5}) {
    const auto move = Move(body, {{5, 20, 8}}, By(0, way));
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    // What the side would gain there is already filled by the nose. At a height of y above the
    // side, the ramp begins at z = y and the nose ends at 3, so its length is 3 - y, and the sum
    // up to the way is 3 * way - way * way / 2 for each of its 10 in x. For a way of 0.1 that is
    // 2.95 of 36.
    const double covered = 10 * (3 * way - way * way / 2);
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(body) + 360 * way - covered, FaceCount(body), 1e-3));
  }
}

// A rounded case that runs on into a round neck, which touches its sides in their middle only: the neck stays, and a
// step is left on it, as wide as the side with its rounds.
TEST_F(MovedFaces, ASideLeavesTheRoundNeckBelowIt) {
  constexpr double Radius = 3, Neck = 8;
  // Joins the corners to a closed outline. Without a radius, every second edge is straight and the
  // others are rounds of 3 about the nearest of (+-9, +-5); with one, all are arcs about the given
  // centre. The middle of an arc comes from the middle of its chord, pushed out from the centre to
  // the radius.
  const auto wire = [](const std::vector<gp_Pnt>& corners, double radius, const gp_Pnt& centre) {
    BRepBuilderAPI_MakeWire wire;
    for (size_t i = 0; i < corners.size(); i++) {
      const gp_Pnt &from = corners[i], &to = corners[(i + 1) % corners.size()];
      gp_Pnt middle = from.Translated(gp_Vec(from, to) / 2);
      const bool isStraight = radius == 0 && i % 2 == 0;
      const gp_Pnt around = radius > 0 ? centre : gp_Pnt(std::copysign(9, middle.X()), std::copysign(5, middle.Y()), 0);
      middle = around.Translated(gp_Vec(around, middle).Normalized() * (radius > 0 ? radius : Radius));
      wire.Add(isStraight ? BRepBuilderAPI_MakeEdge(from, to).Edge()
                          : BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, middle, to).Value()).Edge());
    }
    return wire.Wire();
  };
  const std::vector<gp_Pnt> top{{-9, -8, 0}, {9, -8, 0}, {12, -5, 0}, {12, 5, 0},
                                {9, 8, 0},   {-9, 8, 0}, {-12, 5, 0}, {-12, -5, 0}};
  std::vector<gp_Pnt> bottom;
  // Eight points on the circle, in the same order and with the same start as the eight corners
  // above. The loft joins the two outlines edge by edge, so they need equal numbers.
  for (const double angle : {-120, -60, -20, 20, 60, 120, 160, 200})
    bottom.emplace_back(Neck * std::cos(angle * M_PI / 180), Neck * std::sin(angle * M_PI / 180), -12);
  // A solid with straight rulings between the outlines. Both have y = -8 in the middle of their
  // front, at the top and at the bottom, so the neck touches the plane of the side along one line
  // there.
  BRepOffsetAPI_ThruSections neck(true, true);
  neck.AddWire(wire(top, 0, {})), neck.AddWire(wire(bottom, Neck, {0, 0, -12}));
  const TopoDS_Shape above = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(wire(top, 0, {})).Face(), gp_Vec(0, 0, 20));
  ZavBody* body = ZavBodyOf(scene.factory, BRepAlgoAPI_Fuse(above, neck.Shape()).Shape());
  for (const double way : {0.5, -0.5}) {
    const auto move = Move(body, {{0, -8, 10}}, By(0, -way));
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    // The side with its two rounds is 24 wide and 20 high. It moves in front of the neck or behind
    // it, and the step between them is the one face more.
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(body) + 24 * 20 * way, FaceCount(body) + 1, 1e-3));
    ASSERT_TRUE(move->GetLastWarning());
    // The neck does not follow, which is allowed but must be told, with one cell to point at.
    EXPECT_EQ(move->GetLastWarning()->GetKey(), "TopOpInWarningFacesLeftBehind");
    EXPECT_EQ(move->GetLastWarningCells().Size(), 1);
  }
}

// The middle of a bar that bends twice is as long as its ends: it breaks no corner between these.
TEST_F(MovedFaces, ASideLeavesTheNextOneBesideABendInPlace) {
  const auto bar = [&](double out) {  // by how much one slope lies further out
    // The slope runs at 45 degrees. Shifted by out at right angles to itself, it moves along x by
    // sqrt(2) times as much, and both of its corners slide on the horizontal sides next to it.
    const double off = out * std::numbers::sqrt2;
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [x, y] : {std::pair(-58., -8.),
                               {-51., -15.},
                               {-35., -15.},
                               {-20., 0.},
                               {20 + off, 0.},
                               {35 + off, -15.},
                               {51., -15.},
                               {58., -8.},
                               {58., -5.},
                               {39., -5.},
                               {24., 10.},
                               {-24., 10.},
                               {-39., -5.},
                               {-58., -5.}})
      outline.Add(gp_Pnt(x, y, 0));
    outline.Close();
    const TopoDS_Face floor = BRepBuilderAPI_MakeFace(outline.Wire());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(floor, gp_Vec(0, 0, 10)).Shape());
  };
  for (const double out : {-0.1, 0.1}) {
    // The same shift as a vector: out / sqrt(2) in x and in y. The sign is turned, hence the bar
    // with -out is the measure. Fourteen sides, floor and top make 16 faces.
    const auto op = Move(bar(0), {{27.5, -7.5, 5}}, By(-out / std::numbers::sqrt2, -out / std::numbers::sqrt2));
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(bar(-out)), 16)) << out;
  }
}

// It is no round that the side runs on into, though it nearly touches that.
TEST_F(MovedFaces, ASideLeavesTheBossThatJustStandsOutOfIt) {
  const auto plate = [&](double side) {
    // The plate lies from z = 0 to 5, and the boss of radius 10 hangs below it from -8 to 0.
    return scene.Joined(scene.Block({side, -20, 0}, {40, 20, 5}), scene.Cylinder(0, 0, 10, 8, -8));
  };
  ZavBody* body = plate(-9.99);
  // The boss reaches to x = -10 and stands out of the side at -9.99 by 0.01. The ways take the
  // side right to where it touches the boss, beyond it to -10.19, and back to -9.49. In none of
  // these cases has anything been left behind, so there may be no warning.
  for (const double by : {0.01, -0.2, 0.5}) {
    ZavBody* wanted = plate(-9.99 + by);
    const auto op = Move(body, {{-9.99, 5, 2}}, By(by, 0));
    ASSERT_EQ(op->Run(), 0) << by;
    EXPECT_EQ(op->GetLastWarning(), nullptr) << by;
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted))) << by;
  }
}

// A slot whose round end turns into a wall before it has come round: neither stands below the top that sinks.
TEST_F(MovedFaces, ATopSinksBesideASlotThatIsRoundInOneCorner) {
  // The arc has its centre at (40, 20) and a radius of 10. It begins at (40, 10) and ends at (46,
  // 12), after 37 degrees, where the slot turns sharply into the slanted wall to (53, 35).
  const std::vector<gp_Pnt> corners{{10, 10, 0}, {40, 10, 0}, {46, 12, 0}, {53, 35, 0}, {10, 35, 0}};
  BRepBuilderAPI_MakeWire outline;
  for (size_t i = 0; i < corners.size(); i++) {
    const gp_Pnt &from = corners[i], &to = corners[(i + 1) % corners.size()];
    outline.Add(i == 1 ? BRepBuilderAPI_MakeEdge(gp_Circ({{40, 20, 0}, gp::DZ()}, 10), from, to).Edge()
                       : BRepBuilderAPI_MakeEdge(from, to).Edge());
  }
  const TopoDS_Shape slot = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline).Face(), gp_Vec(0, 0, 10)).Shape();
  ZavBody* plate = scene.Cut(scene.Block(60, 40, 10), ZavBodyOf(scene.factory, slot));
  for (const double way : {-1, 1}) {
    const auto move = Move(plate, {{5, 5, 10}}, Up(way));
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    // The slot goes right through, so the volume is in proportion to the height: 9 / 10 of it
    // after sinking by 1, 11 / 10 after rising.
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(plate) * (10 + way) / 10, FaceCount(plate), 1e-3));
  }
}

// Callers work out how far faces go, and miss the last digits.
TEST_F(MovedFaces, LandOnAFaceThatTheyNearlyReach) {
  ZavBody* plate = scene.Cut(scene.Block(40, 30, 20), scene.Cylinder(20, 15, 5, 5, 16));
  // A plate with a hole of radius 5 from z = 16 up to its top at 20. Either the floor of the hole
  // goes up by 4 and fills it, which gives 40 * 30 * 20 = 24000, or the top comes down by 4 to the
  // floor, which gives 40 * 30 * 16 = 19200.
  const std::tuple<ZavMathPoint, double, double> cases[] = {{{20, 15, 16}, 4, 24000}, {{2, 2, 20}, -4, 19200}};
  for (const auto& [at, way, volume] : cases)
    for (const double missing : {2e-8, -2e-8, 1e-4, -9e-4}) {
      SCOPED_TRACE(testing::Message() << way << " but for " << missing);
      const auto move = Move(plate, {at}, Up(way - missing));
      ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
      EXPECT_TRUE(IsSolid(move->GetResult(), volume, 6, 1e-3));
    }
}

// As a pocket does. Of two pads, one would vanish.
TEST_F(MovedFaces, OpenANotchOrGrooveBesideIt) {
  const auto plate = [&](const ZavMathPoint& from, const ZavMathPoint& to) {
    return scene.Cut(scene.Block(100, 60, 20), scene.Block(from, to));
  };
  const auto notched = [&](double x) { return plate({40, -1, -1}, {x, 35, 21}); };
  const auto grooved = [&](double x) { return plate({40, -1, 10}, {x, 61, 21}); };
  // Right at the side of the plate, and 5 beyond it. Both must give the same solid: the notch
  // takes the corner away, the groove makes a step, and either leaves 8 faces.
  for (const double x : {100., 105.}) {
    auto op = Move(notched(60), {{60, 20, 10}}, By(x - 60, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(notched(x)), 8));
    op = Move(grooved(60), {{60, 30, 15}}, By(x - 60, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(grooved(x)), 8));
  }
  ZavBody* pads = scene.Joined(scene.Joined(scene.Block(100, 60, 10), scene.Block({0, 10, 5}, {10, 50, 20})),
                               scene.Block({40, 10, 5}, {50, 50, 20}));
  // The pad on the border is 10 wide. Its inner side would go 2 beyond its outer one, and the pad
  // with it out of existence, so the move has to fail.
  EXPECT_NE(Move(pads, {{10, 30, 15}}, By(-12, 0))->Run(), 0);
}

// Its mouth keeps to the roof, though it was picked as well.
TEST_F(MovedFaces, AHoleSlidesAlongARoofWithItsRoundedMouth) {
  const auto drilled = [&](double x) {
    BRepBuilderAPI_MakePolygon end;
    for (const auto& [along, height] : {std::pair(0., 0.), {40., 0.}, {40., 14.}, {0., 10.}})
      end.Add(gp_Pnt(along, 0, height));
    end.Close();
    const TopoDS_Face face = BRepBuilderAPI_MakeFace(end.Wire());
    ZavBody* roof = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(face, gp_Vec(0, 30, 0)).Shape());
    // The roof rises by 0.1 for each unit of x, so the mouth of a hole at x is 10 + x / 10 high,
    // 11.5 at 15.
    return scene.Filleted(scene.Drilled(roof, {{x, 15, 3}}), {{x, 18, 10 + x / 10}, {x, 12, 10 + x / 10}}, 0.8);
  };
  ZavBody* body = drilled(15);
  // The way is level, but the mouth at x = 20 has to be at 12. Taken along as it is, it would end
  // up 0.5 below the roof.
  const auto move = Move(body, {{12, 15, 5}, {18, 15, 5}, {15, 18.2, 11.3}, {15, 11.8, 11.3}}, By(5, 0));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  EXPECT_TRUE(IsSolid(move->GetResult(), Volume(drilled(20)), FaceCount(body)));
}

// Also where one of them gets to where another one was, or they lie on opposite sides of the material.
// The round at its foot rolls along both: the rod went along with it.
TEST_F(MovedFaces, APinWithARoundFootSlidesAroundItsRod) {
  const auto at = [&](double y) {
    const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(gp_Ax2({0, y, 50}, gp::DX()), 6, 30).Shape();
    ZavBody* both = scene.Joined(scene.Cylinder(0, 0, 20, 100), ZavBodyOf(scene.factory, pin));
    // The upper edge of the pin, at y + 6, meets the rod where x is sqrt(400 - (y + 6) * (y + 6)),
    // 19.08 at first. One point names the whole foot.
    return scene.Filleted(both, {{std::sqrt(400 - (y + 6) * (y + 6)), y + 6, 50}}, 1);
  };
  ZavBody* body = at(0);
  ZavListPtrZavFace faces, pin;
  body->GetAllFaces(faces);
  for (ZavFace* face : faces)
    if (face->GetInnerPoint().GetX() > 18.5 && face->GetArea() < 1000) pin.Append(face);
  const auto op = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, pin, By(0, 3));
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // The pin gets longer as it slides to y = 3, since the rod curves away below it. A pin with its
  // old foot would leave a gap or overlap on one side.
  EXPECT_NEAR(Volume(op->GetResult()), Volume(at(3)), 0.1);
}

TEST_F(MovedFaces, SeveralGoTogetherAsIfTheSolidWereBuiltAnew) {
  // Two pockets of 10 with a wall of 5 between them. Moved by 20, the first goes to 30 to 40 and
  // so gets to where the second was, at 25 to 35.
  const auto slotted = [&](double at) {
    ZavBody* plate = scene.Cut(scene.Block(100, 30, 10), scene.Block({at, 10, 5}, {at + 10, 20, 11}));
    return scene.Cut(plate, scene.Block({at + 15, 10, 5}, {at + 25, 20, 11}));
  };
  const auto bar = [&](double floor, double end) {
    ZavBody* body = scene.Joined(scene.Block({0, 0, 0}, {end, 30, 10}), scene.Cylinder(end, 15, 15, 10));
    return scene.Cut(body, scene.Block({-1, 5, 2}, {floor, 25, 8}));
  };
  const auto post = [&](double radius, double height) {
    // The post stands on z = 0, which is also the height of the centre that it is scaled about.
    // The plate below is not picked and keeps its size.
    return scene.Joined(scene.Block({0, 0, -10}, {60, 60, 0}), scene.Cylinder(30, 30, radius, height));
  };
  const auto foot = [&](double size) {
    // Everything grows with the size, also the radius of 5 and the bevel of 2. At 1.5 these have
    // to be 7.5 and 3, not what they were.
    ZavBody* block =
        scene.Filleted(scene.Block(40 * size, 30 * size, 20 * size), {{40 * size, 0, 10 * size}}, 5 * size);
    return scene.Chamfered(block, {{0, 15 * size, 20 * size}}, 2 * size);
  };
  ZavBody* stepped = scene.Drilled(scene.Cut(scene.Block(60, 60, 10), scene.Cylinder(30, 30, 7, 9, 8)), {{30, 30, 4}});
  std::vector<ZavMathPoint> slots;
  for (const double at : {10., 25.})
    for (const ZavMathPoint& face : {ZavMathPoint(5, 15, 5), {0, 15, 7}, {10, 15, 7}, {5, 10, 7}, {5, 20, 7}})
      slots.push_back(face + ZavMathVector(at, 0, 0));
  // Only what is picked is scaled: of the block one side, which goes from x = 100 to 150, while
  // the others stay. The hole is mirrored at the plane x = 30 through its own axis, so that each
  // half takes the place of the other and nothing may change.
  const struct {
    const char* name;
    ZavBody *before, *after;
    std::vector<ZavMathPoint> faces;
    ZavMathTransformation way;
  } cases[] = {
      {"pockets in a row", slotted(10), slotted(30), slots, By(20, 0)},
      {"floor and round end", bar(20, 60), bar(25, 65), {{20, 15, 5}, {75, 14, 5}, {75, 16, 5}}, By(5, 0)},
      {"scaled side",
       scene.Block(100, 60, 40),
       scene.Block(150, 60, 40),
       {{100, 30, 20}},
       {ZavMathPoint(0, 0, 0), 1.5}},
      {"scaled post",
       post(8, 20),
       post(12, 30),
       {{30, 38, 10}, {30, 22, 10}, {30, 30, 20}},
       {ZavMathPoint(30, 30, 0), 1.5}},
      {"stepped hole that is its own image",
       stepped,
       stepped,
       {{34, 30, 3}, {26, 30, 3}, {37, 30, 9}, {23, 30, 9}, {35, 30, 8}},
       ZavMathTransformation(ZavMathPlane({30, 30, 0}, {1, 0, 0}))},
      {"scaled solid with its round and its bevel",
       foot(1),
       foot(1.5),
       {{0, 15, 9}, {40, 15, 9}, {20, 0, 9}, {20, 30, 9}, {20, 15, 0}, {20, 15, 20}, {38.5, 1.5, 9}, {1, 15, 19}},
       {ZavMathPoint(0, 0, 0), 1.5}}};
  for (const auto& [name, before, after, faces, way] : cases) {
    SCOPED_TRACE(name);
    const auto move = Move(before, faces, way);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(after), FaceCount(after)));
  }
}

// It gets past the top of the lower eye by a little: the last bit of the way was left out, as a success.
TEST_F(MovedFaces, TheWebOfALeverGetsAboveItsEye) {
  const auto join = [](const TopoDS_Shape& one, const TopoDS_Shape& other) {
    // A union leaves seams between faces that lie in one plane or cylinder. They are merged here,
    // so that the top of the bar is a single face to pick.
    ShapeUpgrade_UnifySameDomain whole(BRepAlgoAPI_Fuse(one, other).Shape());
    whole.Build();
    return TopExp_Explorer(whole.Shape(), TopAbs_SOLID).Current();
  };
  const TopoDS_Shape bar = BRepPrimAPI_MakeBox(gp_Pnt(0, -7, 0), gp_Pnt(90, 7, 8)).Solid();
  const auto eye = BRepPrimAPI_MakeCylinder(gp_Ax2({90, 0, 0}, gp::DZ()), 12, 16).Solid();
  ZavBody* lever = ZavBodyOf(scene.factory, join(join(bar, BRepPrimAPI_MakeCylinder(18, 20).Solid()), eye));
  const double web = FaceAt(lever, {45, 0, 8})->GetArea();
  for (const auto mode : {ZavRiloShapeRevolPrismMode_None, ZavRiloShapeRevolPrismMode_Prism}) {
    const auto move = Move(lever, {{45, 0, 8}}, By(0, 0, 8.1), mode);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    // The top of the eye is at z = 16, and the web goes from 8 to 16.1. The last 0.1 alone has
    // more than 80 in volume, so leaving it out shows clearly. Its area is taken before the move.
    EXPECT_NEAR(Volume(move->GetResult()), Volume(lever) + web * 8.1, 0.1);
  }
}

// The walls of the bore and of its keyway stayed upright, as a success.
TEST_F(MovedFaces, ARingLeansInsideToo) {
  ZavBody* ring = scene.Drilled(scene.Cylinder(0, 0, 30, 20), {{0, 0, 12}});
  ring = scene.Cut(ring, scene.Block({0, -3, -1}, {15, 3, 21}));
  const auto move = Move(ring, {{0, 20, 20}}, By(0, 0, 5), ZavRiloShapeRevolPrismMode_DraftedExtrude);
  move->SetExtrudeDraftParam(10 * std::numbers::pi / 180, false, false);
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  double gained = 0;
  // The outline changes all the way up and is not summed in one formula. Each of the 1000 layers
  // is measured at half its height, where a slice of a slanted wall has its mean width.
  constexpr int Layers = 1000;
  for (int i = 0; i < Layers; i++) {
    // All walls lean towards the material by 10 degrees, so at the top, 5 higher, each is 0.88
    // further in: the rim gets smaller, but the bore, the keyway and its end get larger.
    const double in = 5 * (i + 0.5) / Layers * std::tan(10 * std::numbers::pi / 180);
    const double outer = 30 - in, bore = 12 + in, key = 3 + in;
    // The part of the keyway that lies outside the bore. From the strip between the axis and the
    // end of the keyway, what the bore already covers is taken off: key * sqrt(bore * bore - key *
    // key) + bore * bore * asin(key / bore).
    const double beside =
        2 * (15 + in) * key - key * std::sqrt(bore * bore - key * key) - bore * bore * std::asin(key / bore);
    gained += (std::numbers::pi * (outer * outer - bore * bore) - beside) * 5 / Layers;
  }
  EXPECT_NEAR(Volume(move->GetResult()) - Volume(ring), gained, 0.1);
}

// The kernel misses where the ring's slanted inner side crosses the shaft that it begins at.
TEST_F(MovedFaces, AShoulderThatSlantsOutwardsCountsNoSpaceTwice) {
  ZavBody* shaft = scene.Joined(scene.Cylinder(0, 0, 20, 10), scene.Cylinder(0, 0, 12, 40));
  const auto move = Move(shaft, {{0, 16, 10}}, By(-2.4, 1.8, 10), ZavRiloShapeRevolPrismMode_Prism);
  // Leaving is a pass: a refusal is fine here, a wrong solid is not.
  if (move->Run() != 0) return;  // it may be refused
  double shared = 0;             // of ring and shaft, layer by layer
  constexpr int Layers = 1000;
  for (int i = 0; i < Layers; i++) {
    // The way goes aside by sqrt(2.4 * 2.4 + 1.8 * 1.8) = 3 in all, evenly over its height of 10.
    const double aside = 3 * (i + 0.5) / Layers;
    // What two circles of radius 12 have in common when their centres are this far apart. The
    // shaft less this lens is where the slanted ring runs into it. The outer circle of the ring,
    // with 20, still holds the whole shaft at 3 aside.
    const double lens = 288 * std::acos(aside / 24) - aside / 2 * std::sqrt(576 - aside * aside);
    shared += (144 * std::numbers::pi - lens) * 10 / Layers;
  }
  // The ring has pi * (400 - 144) = 256 * pi, times 10, and leaning does not change that. The part
  // that it shares with the shaft was solid already and counts once.
  EXPECT_NEAR(Volume(move->GetResult()), Volume(shaft) + 2560 * std::numbers::pi - shared, 1);
}

// A hole in the plate bites into the ear. Where the ear's own hole touches that one in a line, no solid is better than
// one without it.
TEST_F(MovedFaces, AnEarGoesWithItsHole) {
  // An ear 5 thick stands at the end of the plate, from x = 35 to 40. The hole in the plate
  // reaches to 31.5 + 4 = 35.5 and up to z = 9, and so takes 0.5 out of the foot of the ear, which
  // has to be filled when the ear leaves.
  const auto plate = [&](double length, double across, double height) {
    ZavBody* ear =
        scene.Joined(scene.Block({0, -15, 0}, {length, 15, 6}), scene.Block({length - 5, -15, 0}, {length, 15, 20}));
    const gp_Ax2 place({length - 7, across, height}, gp::DX());
    return scene.Cut(scene.Cut(ear, scene.Cylinder(31.5, 0, 4, 10, -1)),
                     ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(place, 2, 9).Solid()));
  };
  const std::vector<ZavMathPoint> sides{{40, 12, 3}, {35, 12, 10}, {38, 12, 20}};
  std::vector<ZavMathPoint> all = sides;
  // The wall of the ear's own hole, which has its axis at y = 8 and z = 13 and a radius of 2.
  all.push_back({38, 8, 15});
  const auto together = Move(plate(40, 8, 13), all, By(8, 0));
  ASSERT_EQ(together->Run(), 0) << together->GetLastErrorText();
  EXPECT_NEAR(Volume(together->GetResult()), Volume(plate(48, 8, 13)), 0.01);

  // Here the ear's hole has its axis at z = 11, and its lowest line is at 9, where the other hole
  // ends. Its wall is not picked this time. The run may fail, but if it gives a solid, the hole
  // has to be in it.
  const auto touching = Move(plate(40, 0, 11), sides, By(8, 0));
  if (touching->Run() == 0) {
    EXPECT_NEAR(Volume(touching->GetResult()), Volume(plate(48, 0, 11)), 0.01);
  }
}

// Its length counted as an angle: 200 is nearly a whole number of turns.
TEST_F(MovedFaces, AGrooveStaysInOnePieceHoweverLongItIs) {
  ZavBody* bar = scene.Block(200, 50, 6);
  for (const double x : {-8, 200}) bar = scene.Joined(bar, scene.Block({x, -10, -10}, {x + 8, 60, 20}));
  // Its axis is the lower front edge of the bar, so that it leaves a groove of a quarter circle
  // there and goes as a full hole through the blocks at both ends.
  const auto drill = BRepPrimAPI_MakeCylinder(gp_Ax2({-10, 0, 0}, gp::DX()), 4, 220).Solid();
  bar = scene.Cut(bar, ZavBodyOf(scene.factory, drill));
  // The front is only 2 high above the groove, from z = 4 to 6. Moved out by 1, it meets the
  // cylinder at sqrt(16 - 1) = 3.87, and moved back at 4 again. Nothing of the way may be left,
  // neither in volume nor as an additional seam.
  const auto out = Move(bar, {{100, 0, 5.8}}, By(0, -1));
  ASSERT_EQ(out->Run(), 0) << out->GetLastErrorText();
  const auto back = Move(out->GetResult(), {{100, -1, 5.8}}, By(0, 1));
  ASSERT_EQ(back->Run(), 0) << back->GetLastErrorText();
  EXPECT_TRUE(IsSolid(back->GetResult(), Volume(bar), FaceCount(bar)));
}

// The top comes back between them. The bevel alone would rise above it.
TEST_F(MovedFaces, ASlotLeavesTheRoundOrBevelBesideIt) {
  for (const bool isRound : {false, true}) {
    SCOPED_TRACE(isRound);
    // The slot is 5 wide and begins at from. At 2 it starts right where the bevel ends, and cuts
    // 0.5 off the round of 2.5, so there is no top between them. At 3.5 a strip of it must be
    // back, 1.5 wide beside the bevel and 1 beside the round.
    const auto plate = [&](double from) {
      const std::vector<EdgeAt> rim{{0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}};
      ZavBody* body = scene.Block(100, 60, 20);
      body = isRound ? scene.Filleted(body, rim, 2.5) : scene.Chamfered(body, rim, 2);
      return scene.Cut(body, scene.Block({from, -1, 12}, {from + 5, 61, 30}));
    };
    // The slot is open at both ends, so the 0.5 along y only slides it along itself and must not
    // show.
    const auto move = Move(plate(2), {{2, 30, 16}, {4, 30, 12}, {7, 30, 16}}, By(1.5, 0.5));
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_NEAR(Volume(move->GetResult()), Volume(plate(3.5)), 0.01);
  }
}

// It goes down below the web's top: then its side stayed in four pieces.
TEST_F(MovedFaces, AnEyeOnAWebComesBackInOnePiece) {
  ZavBody* eye = scene.Joined(scene.Block({0, -5, 0}, {60, 5, 10}), scene.Cylinder(60, 0, 12, 16, -3));
  // The eye reaches from z = -3 to 13 and the web up to 10. Lowered to 8, the eye has the end of
  // the web standing above it.
  const auto down = Move(eye, {{68, 5, 13}}, ZavMathTransformation({0, 0, -5}));
  ASSERT_EQ(down->Run(), 0) << down->GetLastErrorText();
  const auto up = Move(down->GetResult(), {{68, 5, 8}}, ZavMathTransformation({0, 0, 5}));
  ASSERT_EQ(up->Run(), 0) << up->GetLastErrorText();
  // The way back ends at 13 again. Volume and number of faces must be those of the first body, so
  // the side may keep no seam at the heights where it was cut in between.
  EXPECT_TRUE(IsSolid(up->GetResult(), Volume(eye), FaceCount(eye)));
}
