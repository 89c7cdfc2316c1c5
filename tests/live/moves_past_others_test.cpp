#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <cmath>
#include <gp_Ax1.hxx>
#include <numbers>

#include "IsSolid.h"
#include "LeanedBody.h"
#include "MovedFaces.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeThicknessFaceOpe.h"

// A flat face gains what it sweeps over; floors and tops that it gets past stay where they are.
TEST_F(MovedFaces, GetPastOthers) {
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* withPocket = scene.Cut(block, scene.Block({20, 10, 25}, {50, 40, 41}));
  ZavBody* withBoss = scene.Joined(block, scene.Block({20, 10, 40}, {50, 40, 44}));
  ZavBody* withRing =
      scene.Joined(block, scene.Cut(scene.Cylinder(35, 30, 12, 4, 40), scene.Cylinder(35, 30, 6, 4, 40)));
  const auto ball = [&](double x, double z) {
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(gp_Pnt(x, 30, z), 7.25).Shape());
  };
  ZavBody* bulging = scene.Cut(scene.Joined(block, ball(30, 34.75)), ball(70, 45.25));  // by 2, out and in
  const double deeper = std::numbers::pi * 49 * (3 * 7.25 - 7) / 3;                     // by 7
  const struct {
    const char* name;
    ZavBody* solid;
    ZavMathPoint face;
    double by, volume;
  } cases[] = {{"the top sinks far below a pocket's floor", withPocket, {80, 50, 40}, -25, 6000 * 15 + 900 * 10},
               {"the top rises far above a boss", withBoss, {80, 50, 40}, 30, 6000 * 70 - 900 * 26},
               {"a boss sinks away", withBoss, {35, 25, 44}, -4, 240000},
               {"a boss sinks until it is a pocket", withBoss, {35, 25, 44}, -9, 240000 - 900 * 5},
               {"a ring sinks until it is a groove", withRing, {35, 39, 44}, -9, 240000 - 108 * std::numbers::pi * 5},
               {"the top rises over a cap beside a dimple", bulging, {50, 5, 40}, 5, 270000 - deeper},
               {"the top sinks below a dimple beside a cap", bulging, {50, 5, 40}, -5, 210000 + deeper}};
  for (const auto& [name, solid, face, by, volume] : cases) {
    const auto op = Move(solid, {face}, Up(by));
    ASSERT_EQ(op->Run(), 0) << name << ": " << op->GetLastErrorText();
    EXPECT_TRUE(IsValid(op->GetResult())) << name;
    EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01) << name;
    const auto offset =
        ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, solid, {FaceAt(solid, face)}, by);
    offset->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(offset->Run(), 0) << name << ": " << offset->GetLastErrorText();
    EXPECT_TRUE(IsSolid(offset->GetResult(), volume, FaceCount(op->GetResult()))) << name << ", offset";
  }
}

// A top with letters on it and in it lies in pieces on one plane. All of them sink as far, also past the ground of the
// letters in it.
TEST_F(MovedFaces, SinkInPiecesPastTheGroundOfLetters) {
  const auto letter = [&](double x, double from, double height) {
    return scene.Cut(scene.Cylinder(x, 10, 3, height, from), scene.Cylinder(x, 10, 1.5, height + 2, from - 1));
  };
  ZavBody* top = scene.Joined(scene.Cut(scene.Block(40, 30, 16), letter(10, 14.3, 5)), letter(28, 15, 2));
  const auto op = Move(top, {{20, 25, 16}, {10, 10, 16}, {28, 10, 16}}, Up(-2.6));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), 1200 * 13.4 + (9 - 2.25) * std::numbers::pi * (0.9 + 3.6), 18));
}

// The top that leans rises over a mark on it, or over one end of that, whose sides run on into round ends: they are no
// rounds that give way.
TEST_F(MovedFaces, GetPastMarksWithRoundEndsWhenTheyLean) {
  const double angle = 0.1, wide = 2;
  const struct { ZavMathPoint from, to; } marks[] = {{{30, 52, 40}, {70, 52, 40}}, {{50, 33, 40}, {50, 53, 40}}};
  for (const auto& [from, to] : marks)
    for (const double height : {0.5, 1., 1.5, 2.1, 4.}) {
      SCOPED_TRACE(testing::Message() << "from " << from.GetX() << ", height " << height);
      const bool alongX = from.GetY() == to.GetY();
      const ZavMathVector aside = alongX ? ZavMathVector(0, wide, 0) : ZavMathVector(wide, 0, 0);
      ZavBody* solid = scene.Joined(scene.Block(100, 60, 40), scene.Block(from - aside - ZavMathVector(0, 0, 1),
                                                                          to + aside + ZavMathVector(0, 0, height)));
      for (const ZavMathPoint& end : {from, to})
        solid = scene.Joined(solid, scene.Cylinder(end.GetX(), end.GetY(), wide, height + 1, 39));
      const auto op = Move(solid, {{5, 30, 40}}, ZavMathTransformation(ZavMathLine({0, 30, 40}, {1, 0, 0}), angle));
      ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
      EXPECT_TRUE(IsValid(op->GetResult()));
      const double base = 2 * wide * (to - from).Norm() + wide * wide * std::numbers::pi,
                   rise = ((from.GetY() + to.GetY()) / 2 - 30) * std::tan(angle);
      EXPECT_NEAR(Volume(op->GetResult()), 240000 - base * (rise - height), 0.01);
    }
}

// A round knob at the end of the shaft reaches up just as high as the flat on that, which cuts into the shaft's rim.
TEST_F(MovedFaces, SinkBesideAKnobAndLeaveItWhole) {
  ZavBody* shaft = scene.Filleted(scene.Cylinder(0, 0, 20, 50), {{0, 20, 0}, {0, -20, 0}}, 2);
  const auto withFlatAt = [&](double x) {
    return scene.Joined(scene.Cut(shaft, scene.Block({x, -30, -1}, {30, 30, 51})), scene.Cylinder(0, 0, 15, 10, 50));
  };
  for (const double by : {-0.5, -3., -9.}) {
    const auto op = Move(withFlatAt(15), {{15, 0, 25}}, By(by, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsValid(op->GetResult()));
    EXPECT_NEAR(Volume(op->GetResult()), Volume(withFlatAt(15 + by)), 0.01);
  }
}

// The wall between the front and a notch turns round when the front gets behind it. Only its own bevel goes.
TEST_F(MovedFaces, AFrontPassesANotchWithItsBevel) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 20), scene.Block({40, -1, -1}, {60, 10, 21}));
  plate = scene.Chamfered(plate, {{20, 0, 20}, {40, 5, 20}}, 2);
  auto op = Move(plate, {{20, 0, 10}}, By(0, 15));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 20 * (6000 - 40 * 15 - 20 * 10) - 40 * 2, 0.01);
}

// Only the tab behind it would be left.
TEST_F(MovedFaces, ASheetIsNotMovedThroughItself) {
  ZavBody* sheet = scene.Joined(scene.Block(40, 1, 20), scene.Block({10, -10, 15}, {30, 0.5, 16}));
  auto op = Move(sheet, {{20, 1, 10}}, By(0, -4));
  EXPECT_NE(op->Run(), 0);
}

// A slot is filled when one of its walls gets behind the other.
TEST_F(MovedFaces, ASlotLeavesBesideItsBlock) {
  const auto slotted = [&](double x) {
    return scene.Cut(scene.Block(80, 40, 20),
                     scene.Joined(scene.Block({x, 16, 10}, {90, 24, 20}), scene.Cylinder(x, 20, 4, 10, 10)));
  };
  for (const double x : {75, 82}) {
    const auto op = Move(slotted(70), {{75, 16, 15}, {75, 24, 15}, {66, 20, 15}, {75, 20, 10}}, By(x - 70, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_NEAR(Volume(op->GetResult()), Volume(slotted(x)), 0.01);
  }
}

TEST_F(MovedFaces, ASlotCloses) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 20), scene.Block({40, -1, 10}, {45, 61, 21}));
  auto op = Move(plate, {{40, 30, 15}}, By(9, 0));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), 120000, 6));
}

// One of them is nearly a whole circle, with both ends far from where the side goes.
TEST_F(MovedFaces, ASideCutsIntoHolesThatRunIntoEachOther) {
  const auto drilled = [&](double width) {
    ZavBody* block = scene.Cut(scene.Block(60, width, 16), scene.Cylinder(20, 11, 6, 9, 12));
    return scene.Cut(block, scene.Cylinder(20, 21, 6, 9, 12));
  };
  auto op = Move(drilled(33), {{30, 33, 5}}, By(0, -8));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(drilled(25)), 10));
}

// The bore is open below, in a tunnel: it goes with the side, and leaves no pin where its floor was.
TEST_F(MovedFaces, ASideGetsPastABoreThatOpensIntoATunnel) {
  const auto drilled = [&](double length) {
    ZavBody* block = scene.Cut(scene.Block(length, 40, 20), scene.Block({51, -1, 7}, {57, 41, 13}));
    const gp_Ax2 along({54, 20, 8}, gp::DX());
    return scene.Cut(block, ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(along, 2, 10).Shape()));
  };
  for (const double by : {-4., -8., -12.}) {
    const auto op = Move(drilled(60), {{60, 5, 5}}, By(by, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(drilled(60 + by)), FaceCount(drilled(60 + by)))) << by;
  }
}

// The groove lies open in the side and in a pocket behind it: nothing sticks out of the side once that is past it.
TEST_F(MovedFaces, ASideGetsPastAGrooveThatAPocketOpensInto) {
  const auto grooved = [&](double length) {
    ZavBody* block = scene.Cut(scene.Block(length, 40, 20), scene.Block({48, 17, 11}, {61, 26, 15}));
    const gp_Ax2 along({59, -1, 10}, gp::DY());
    return scene.Cut(block, ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(along, 2, 42).Shape()));
  };
  const auto op = Move(grooved(60), {{60, 20, 4}, {60, 5, 18}}, By(-10, 0));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(grooved(50)), FaceCount(grooved(50))));
}

// It closes the slot across the shaft and leaves no crack around that.
TEST_F(MovedFaces, ACollarSlidesOverASlot) {
  const auto shaft = [&](double collar) {
    ZavBody* slotted = scene.Cut(scene.Cylinder(0, 0, 10, 40), scene.Block({-20, -1, 22}, {20, 1, 24}));
    return scene.Joined(slotted,
                        scene.Cut(scene.Cylinder(0, 0, 14, 40 - collar, collar), scene.Cylinder(0, 0, 10, 40)));
  };
  auto op = Move(shaft(30), {{12, 0, 30}}, Up(-10));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(shaft(20)), FaceCount(shaft(20))));
}

// The wall beside it gets too low for its round edge, which stays where it is.
TEST_F(MovedFaces, ALedgeRisesUpToARoundEdge) {
  ZavBody* wall = scene.Filleted(scene.Block({10, 0, 0}, {20, 10, 10}), {{10, 5, 10}}, 2);
  auto op = Move(scene.Joined(wall, scene.Block(10, 10, 5)), {{5, 5, 5}}, Up(4));
  ASSERT_EQ(op->Run(), 0);
  ZavBody* wanted = scene.Joined(wall, scene.Block(12, 10, 9));
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted)));
}

// Its bevel does not stay behind, as a slope that the floor has grown out of.
TEST_F(MovedFaces, TheFloorOfANotchComesOutWithItsBevel) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 20), scene.Block({40, -1, -1}, {60, 10, 21}));
  plate = scene.Chamfered(plate, {{50, 10, 20}, {40, 5, 20}, {60, 5, 20}}, 2);
  auto op = Move(plate, {{50, 10, 10}}, By(0, -15));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 20 * (6000 + 20 * 5) - 20 * 2, 0.01);
}

// Beyond the eye of a lever its side runs on straight, a hole in the border of a plate gets whole or goes, and a flat
// stays within its shaft.
TEST_F(MovedFaces, GetPastRoundWallsAcrossTheirWay) {
  const auto lever = [&](double width) {
    return scene.Joined(scene.Block({0, -5, 0}, {60, width, 8}), scene.Cylinder(0, 0, 10, 8));
  };
  const auto plate = [&](double start) {
    return scene.Cut(scene.Block({start, 0, 0}, {40, 30, 8}), scene.Cylinder(2, 15, 5, 8));
  };
  const auto disc = [&](double start) {
    ZavBody* round = scene.Cut(scene.Cylinder(20, 15, 25, 8), scene.Block({-50, -50, -1}, {start, 50, 9}));
    return scene.Cut(round, scene.Cylinder(2, 15, 3, 8));
  };
  const std::vector<ZavMathPoint> side{{30, 5, 4}}, border{{0, 4, 4}, {0, 26, 4}};
  const struct {
    ZavBody *body, *rebuilt;
    std::vector<ZavMathPoint> faces;
    double x, y;
  } cases[] = {
      {lever(5), lever(12), side, 0, 7},  {plate(0), plate(-10), border, -10, 0}, {plate(0), plate(8), border, 8, 0},
      {disc(0), disc(-4), border, -4, 0}, {disc(0), disc(8), border, 8, 0},
  };
  for (const auto& each : cases) {
    auto op = Move(each.body, each.faces, By(each.x, each.y));
    ASSERT_EQ(op->Run(), 0) << each.x << " " << each.y;
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(each.rebuilt), FaceCount(each.rebuilt))) << each.x << " " << each.y;
  }
}

// Exactly: one of them, and the plate beside it, are then in the same place.
TEST_F(MovedFaces, ARibGrowsToTheFarSideOfTheNext) {
  ZavBody* ribs = scene.Joined(scene.Block(100, 40, 5), scene.Block({10, 0, 5}, {16, 40, 25}));
  ribs = scene.Joined(ribs, scene.Block({50, 0, 5}, {56, 40, 25}));
  ribs = scene.Filleted(ribs, {{10, 20, 5}, {16, 20, 5}, {50, 20, 5}, {56, 20, 5}}, 2);
  const auto op = Move(ribs, {{16, 20, 15}}, By(40, 0));
  ASSERT_EQ(op->Run(), 0);
  const double footRounds = 2 * 40 * (4 - std::numbers::pi);
  EXPECT_NEAR(Volume(op->GetResult()), 100 * 40 * 5 + 46 * 40 * 20 + footRounds, 0.01);
}

// They lead outside there; a hole that ends in a pocket stays as long as it was.
TEST_F(MovedFaces, LeaveTheHolesOpenThatTheyGetOver) {
  const auto step = [&](double x) {
    ZavBody* body = scene.Joined(scene.Block(120, 60, 12), scene.Block({x, 0, 12}, {120, 60, 20}));
    return scene.Cut(scene.Drilled(body, {{15, 30, 4}, {35, 30, 4}}), scene.Cylinder(25, 10, 3, 30, 5));
  };
  const auto sunk = [&](double x, double mouth) {
    ZavBody* body = scene.Joined(scene.Block(120, 60, 12), scene.Block({x, 0, 12}, {120, 60, 20}));
    return scene.Cut(scene.Cut(body, scene.Cylinder(35, 30, 4, mouth)), scene.Cone(35, 30, 4, 6, 2, mouth - 2));
  };
  const auto across = [&](double length) {
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(gp_Ax2({-1, 30, 14}, gp::DX()), 4, length).Solid());
  };
  const auto clevis = [&](double floor, double length) {
    return scene.Cut(scene.Cut(scene.Block(120, 60, 30), scene.Block({20, 10, floor}, {100, 50, 31})), across(length));
  };
  const auto collar = [&](double z) {
    ZavBody* body = scene.Joined(scene.Cylinder(60, 30, 15, 40), scene.Cylinder(60, 30, 25, 40 - z, z));
    return scene.Cut(body, across(200));
  };
  const auto pad = [&](double x) {
    ZavBody* body = scene.Joined(scene.Block(100, 60, 10), scene.Block({10, 15, 10}, {x, 45, 25}));
    return scene.Cut(scene.Cut(body, scene.Cylinder(48, 22, 5, 30, -1)), scene.Block({44, 30, 4}, {60, 40, 26}));
  };
  const struct {
    const char* name;
    ZavBody *before, *after;
    ZavMathPoint at;
    ZavMathVector way;
  } cases[] = {{"holes beside a step", step(60), step(5), {60, 30, 16}, {-55, 0, 0}},
               {"half of a hole and a pocket", pad(30), pad(48), {30, 30, 18}, {18, 0, 0}},
               {"up to the side", pad(30), pad(100), {30, 30, 18}, {70, 0, 0}},
               {"half of a hole", step(60), step(35), {60, 30, 16}, {-25, 0, 0}},
               {"bore through a clevis", clevis(5, 200), clevis(22, 200), {60, 30, 5}, {0, 0, 17}},
               {"bore across a shaft", collar(25), collar(13), {60, 10, 25}, {0, 0, -12}},
               {"bevelled mouth", sunk(60, 12), sunk(10, 20), {60, 30, 16}, {-50, 0, 0}},
               {"hole into a pocket", clevis(5, 21), clevis(22, 21), {60, 30, 5}, {0, 0, 17}}};
  for (const auto& [name, before, after, at, way] : cases) {
    SCOPED_TRACE(name);
    const auto op = Move(before, {at}, ZavMathTransformation(way));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(after), FaceCount(after)));
  }
}

// What ends in the round or bevel beside them stays, and still ends there.
TEST_F(MovedFaces, GetPastHolesAndPinsInTheRoundsBesideThem) {
  const auto along = [&](double from, double to, double height) {
    const gp_Ax2 place({30, from, height}, gp::DY());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(place, 3, to - from).Solid());
  };
  const auto channel = [&](double floor) {
    ZavBody* body = scene.Cut(scene.Block(60, 60, 30), scene.Block({-1, 10, floor}, {61, 50, 31}));
    return scene.Filleted(body, {{30, 10, floor}, {30, 50, floor}}, 8);
  };
  const auto trough = [&](double floor, double from) { return scene.Cut(channel(floor), along(from, 57, 10)); };
  const auto port = [&](double floor) { return scene.Cut(channel(floor), along(40, 57, 20)); };  // above the round
  const auto hatch = [&](double floor) {  // a square one on its corner, half above it
    gp_Trsf place, turn;
    place.SetTranslation({30, 40, 14});
    turn.SetRotation(gp_Ax1(gp::Origin(), gp::DY()), std::numbers::pi / 4);
    const TopoDS_Shape hole = BRepPrimAPI_MakeBox(gp_Pnt(-2.5, 0, -2.5), gp_Pnt(2.5, 17, 2.5)).Solid();
    return scene.Cut(channel(floor), ZavBodyOf(scene.factory, hole.Moved(place * turn)));
  };
  const auto bracket = [&](double ground, double from) {  // the bore leads outside before it
    ZavBody* body = scene.Cut(scene.Block(60, 60, 30), scene.Block({-1, -1, ground}, {61, 50, 31}));
    return scene.Cut(scene.Chamfered(body, {{30, 50, ground}}, 5), along(from, 57, 10));
  };
  const auto pinned = [&](double top, double from) {
    return scene.Joined(scene.Filleted(scene.Block(60, 30, top), {{30, 30, top}}, 6), along(from, 40, 9));
  };
  const auto boot = [&](double width, double from) {  // as wide as the block, cut halfway
    ZavBody* body = scene.Filleted(scene.Block(width, 40, 30), {{0, 20, 30}, {width, 20, 30}}, 3);
    body = scene.Joined(body, scene.Cylinder(8, 20, 8, 50 - from, from));
    return scene.Cut(body, scene.Block({-1, 15, 38}, {17, 25, 41}));
  };
  const auto ledge = [&](double top, double to) {  // below a wall with a bore, above one with a pin
    ZavBody* body = scene.Cut(scene.Block(60, 60, 30), scene.Block({-1, -1, top}, {61, 40, 31}));
    body = scene.Filleted(body, {{30, 40, top}, {30, 0, top}}, 6);
    return scene.Joined(scene.Cut(body, along(34, 57, 16)), along(-10, to, 9));
  };
  const struct {
    const char* name;
    ZavBody *before, *after;
    ZavMathPoint at;
    ZavMathVector way;
  } cases[] = {{"touched", trough(7, 40), trough(7.25, 42), {10, 30, 7}, {0, 0, 0.25}},
               {"half covered", trough(6.9, 40), trough(9.9, 42), {10, 30, 6.9}, {0, 0, 3}},
               {"entered by the round", port(7), port(10), {10, 30, 7}, {0, 0, 3}},
               {"corner entered by the round", hatch(7), hatch(10), {10, 30, 7}, {0, 0, 3}},
               {"left by the round", port(10), port(7), {10, 30, 10}, {0, 0, -3}},
               {"sinks", trough(7, 40), trough(6, 35), {10, 30, 7}, {0, 0, -1}},
               {"bore that leads outside", bracket(7, 40), bracket(8, -1), {10, 30, 7}, {0, 0, 1}},
               {"pin", pinned(12, 20), pinned(11, 24), {10, 10, 12}, {0, 0, -1}},
               {"bore and pin", ledge(12, 10), ledge(8, 6), {10, 20, 12}, {0, 0, -4}},
               {"boot", boot(16, 25), boot(15.5, 27), {16, 20, 10}, {-0.5, 0, 0}}};
  for (const auto& [name, before, after, at, way] : cases) {
    SCOPED_TRACE(name);
    const auto op = Move(before, {at}, ZavMathTransformation(way));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(after), FaceCount(after)));
  }
}

// Nobody can take the hollow off with them for the time being.
TEST_F(MovedFaces, GetPastBoresThatLeadIntoAHousing) {
  const auto housing = [&](double width) {
    ZavBody* body = scene.Filleted(scene.Block(width, 40, 30), {{width, 20, 30}}, 6);
    body = scene.Cut(body, scene.Block({5, 5, -1}, {52, 35, 20}));
    return scene.Cut(scene.Cut(body, scene.Cylinder(51, 10, 1.5, 20, 15)), scene.Cylinder(51, 20, 2.5, 20, 15));
  };
  for (const double by : {-3., 4.}) {
    const auto op = Move(housing(56), {{56, 2, 5}}, By(by, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(housing(56 + by)), FaceCount(housing(56 + by))));
    EXPECT_EQ(op->GetLastWarning(), nullptr) << by;
  }
}

// Nothing of the floor is left, nor of the holes in it.
TEST_F(MovedFaces, AFloorWithHolesGetsOutOfTheSolid) {
  ZavBody* box = scene.Cut(scene.Block(60, 60, 20), scene.Block({20, 20, 12}, {40, 40, 21}));
  auto op = Move(scene.Drilled(box, {{25, 30, 2}, {35, 30, 2}}), {{30, 30, 12}}, By(0, 0, -15));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), 20 * (3600 - 400), 10));
}

// As past that of a pocket in its middle: it stays where it is.
TEST_F(MovedFaces, ATopSinksPastTheFloorOfANotch) {
  ZavBody* notched = scene.Cut(scene.Block(100, 60, 40), scene.Block({-1, 20, 35}, {10, 40, 41}));
  for (ZavBody* body : {notched, scene.Drilled(notched, {{5, 30, 4}})}) {
    const auto op = Move(body, {{50, 30, 40}}, By(0, 0, -15));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(body) - 15 * (6000 - 10 * 20), FaceCount(body)));
  }
}

// So does a tab on a side that gets past it: a pocket is left there, as where a boss stood in the middle.
TEST_F(MovedFaces, ASideGetsPastATabAtItsBorder) {
  ZavBody* body = scene.Joined(scene.Block(30, 20, 12), scene.Block({10, 15, 0}, {20, 21, 3}));
  const auto op = Move(body, {{5, 20, 6}}, By(0, 3));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(body) + 3 * (30 * 12 - 10 * 3), FaceCount(body)));
}

// The side of a bolt's head gets within the cone at its end and the round above that.
TEST_F(MovedFaces, AnOutermostSideTakesAwayAllThatLiesBeforeIt) {
  ZavBody* around = scene.Cut(scene.Block({-20, -20, 6}, {20, 20, 9}), scene.Cone(0, 0, 7.8, 4.8, 2, 6));
  ZavBody* sharp = scene.Cut(scene.Block({-5, -5, 0}, {5, 5, 8}), around);
  ZavBody* head = scene.Filleted(sharp, {{0, 4.8, 8}, {0, -4.8, 8}}, 1);
  for (const double way : {0.3, 0.6, 2.}) {
    auto op = Move(head, {{5, 0, 3}}, By(-way, 0));
    ASSERT_EQ(op->Run(), 0) << way;
    EXPECT_NEAR(Volume(op->GetResult()), Volume(scene.Cut(head, scene.Block({5 - way, -9, -1}, {9, 9, 9}))), 1e-3);
  }
}

// A boss on a shaft, turned off at the same slanted end: its top sinks into the shaft, which stays round beside it.
TEST_F(MovedFaces, TheTopOfABossCutsNothingElseOffARoundGround) {
  ZavBody* shaft = scene.Joined(scene.Cylinder(0, 0, 20, 60), scene.Block({0, -2, 40}, {25, 2, 60}));
  ZavBody* around = scene.Cut(scene.Block({-40, -40, 50}, {40, 40, 61}), scene.Cone(0, 0, 30, 15, 10, 50));
  ZavBody* solid = scene.Cut(shaft, around);
  for (const double way : {3., 12.}) {
    auto op = Move(solid, {{25, 0, 45}}, By(-way, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_NEAR(Volume(op->GetResult()), Volume(scene.Cut(solid, scene.Block({25 - way, -2, 40}, {30, 2, 70}))), 1e-3);
  }
}

// The top of a rib gets as high as its leaning walls let it, and the floor of a pocket as deep. A bevel is no such
// wall.
TEST_F(MovedFaces, NeedRoomBetweenLeaningWalls) {
  constexpr double Lean = 10;  // degrees: walls 10 apart meet after 28.36
  const auto rib = [&](double top) {
    ZavBody* upright = scene.Joined(scene.Block(100, 60, 10), scene.Block({20, 25, 10}, {80, 35, top}));
    return Leaned(scene, upright, {{50, 25, 15}, {50, 35, 15}}, {50, 10, 10}, Lean);
  };
  const auto bevelled = [&](double top) {
    const double half = 5 - (top - 10) * std::tan(Lean * std::numbers::pi / 180);
    return scene.Chamfered(rib(top), {{50, 30 - half, top}, {50, 30 + half, top}}, 1);
  };
  const auto bitten = [&](double top) { return scene.Cut(rib(top), scene.Cylinder(80, 27, 4.5, 50, 10)); };
  const auto studded = [&](double top) { return scene.Joined(rib(top), scene.Cylinder(50, 32, 1, 8, top)); };
  const auto covered = [&](double top) {  // by a roof: the walls have met long before
    ZavBody* roof = scene.Joined(scene.Block({0, 0, 10}, {10, 60, 46}), scene.Block({10, 0, 42}, {90, 60, 46}));
    return scene.Joined(rib(top), roof);
  };
  const auto pocket = [&](double height, double floor) {
    ZavBody* hollow = scene.Block({20, 25, floor}, {80, 35, height});
    hollow = Leaned(scene, hollow, {{50, 25, height - 5}, {50, 35, height - 5}}, {50, 30, height}, -Lean);
    return scene.Cut(scene.Block(100, 60, height), hollow);
  };
  const struct {
    ZavBody *body, *wanted;
    double from, way;
  } cases[] = {{rib(20), rib(35), 20, 15},          {rib(20), nullptr, 20, 20},
               {bevelled(20), bevelled(28), 20, 8}, {bevelled(20), nullptr, 20, 20},
               {bitten(20), nullptr, 20, 20},       {studded(20), nullptr, 20, 20},
               {covered(20), nullptr, 20, 24},      {pocket(40, 30), pocket(40, 15), 30, -15},
               {pocket(40, 30), nullptr, 30, -20}};
  for (const auto& [body, wanted, from, way] : cases) {
    SCOPED_TRACE(std::to_string(from) + " by " + std::to_string(way));
    const auto op = Move(body, {{50, 30, from}}, Up(way));
    EXPECT_EQ(op->Run() == 0, wanted != nullptr) << op->GetLastErrorText();
    if (wanted) {
      EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted)));
    } else {
      EXPECT_NE(std::string(op->GetLastErrorText()).find("meet before"), std::string::npos);
    }
  }
}

// A flange on a block that was told to be where nothing of it is left. With both of its sides it just moves.
TEST_F(MovedFaces, AWallThatWouldVanishIsKnownAtOnce) {
  ZavBody* flange = scene.Joined(scene.Block(60, 60, 10), scene.Block({20, 5, 5}, {24, 55, 40}));
  for (ZavBody* solid : {flange, scene.Filleted(flange, {{24, 5, 25}, {24, 55, 25}, {24, 30, 40}}, 1)}) {
    auto op = Move(solid, {{24, 30, 20}}, By(-7, 0));
    EXPECT_NE(op->Run(), 0);
    EXPECT_NE(op->GetLastErrorText().find("through the whole wall"), std::string::npos) << op->GetLastErrorText();
    op = Move(solid, {{24, 30, 20}, {20, 30, 20}}, By(-7, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_NEAR(Volume(op->GetResult()), Volume(solid), 1e-3);
  }
}

// The floor that it leaves has its slope all around. The way that takes it off finds no edge to put it back to.
TEST_F(MovedFaces, ABevelledBossKeepsItsBevelBelowTheFaceThatPassesIt) {
  ZavBody* hub = scene.Chamfered(scene.Joined(scene.Cylinder(0, 0, 20, 10), scene.Cylinder(0, 0, 5, 1, 10)),
                                 {{5, 0, 11}, {-5, 0, 11}}, 0.3);
  auto op = Move(hub, {{12, 0, 10}}, Up(3));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_EQ(op->GetLastWarning(), nullptr);
  EXPECT_NEAR(op->GetResult()->GetVolume() - hub->GetVolume(), M_PI * (400 - 25) * 3, 1e-3);
}

// The bevels around the top get into a slot below them, and the walls of what is engraved there have no part in that.
TEST_F(MovedFaces, AnEngravedTopSinksWithItsBevelsIntoASlot) {
  const Handle(TColgp_HArray1OfPnt) outline = new TColgp_HArray1OfPnt(1, 10);
  for (int i = 0; i < 10; i++) {
    const double angle = i * M_PI / 5, reach = i % 2 ? 2.4 : 1.8;
    outline->SetValue(i + 1, {8 + reach * std::cos(angle), 14 + reach * std::sin(angle), 7.5});
  }
  GeomAPI_Interpolate curve(outline, true, 1e-6);
  curve.Perform();
  const TopoDS_Wire border = BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(curve.Curve()).Edge());
  const TopoDS_Shape letter = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border).Face(), gp_Vec(0, 0, 5));
  const auto plate = [&](double height) {
    ZavBody* bevelled = scene.Chamfered(scene.Block(60, 24, height),
                                        {{30, 0, height}, {30, 24, height}, {0, 12, height}, {60, 12, height}}, 1);
    return scene.Cut(scene.Cut(bevelled, scene.Block({20, -1, 4}, {40, 3, 6.9})), ZavBodyOf(scene.factory, letter));
  };
  const auto move = Move(plate(8), {{30, 20, 8}}, Up(-0.3));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  const ZavBody* wanted = plate(7.7);
  EXPECT_TRUE(IsSolid(move->GetResult(), Volume(wanted), FaceCount(wanted), 1e-3));
}

// One tooth of a comb would cut all of it in two. A plate would have no thickness.
TEST_F(MovedFaces, WhatPassesTheWholeSolidIsKnownAtOnce) {
  ZavBody* comb = scene.Joined(scene.Block(60, 20, 10), scene.Block({10, 20, 0}, {20, 30, 10}));
  ZavBody* plate = scene.Filleted(scene.Block(60, 40, 4), {{30, 0, 4}, {30, 40, 4}, {0, 20, 4}, {60, 20, 4}}, 0.5);
  const std::tuple<ZavBody*, ZavMathPoint, ZavMathTransformation> cases[] = {{comb, {15, 30, 5}, By(0, -40)},
                                                                             {plate, {30, 20, 4}, Up(-4 - 1e-6)}};
  for (const auto& [solid, at, way] : cases) {
    auto op = Move(solid, {at}, way);
    EXPECT_NE(op->Run(), 0);
    EXPECT_NE(op->GetLastErrorText().find("through the whole wall"), std::string::npos) << op->GetLastErrorText();
  }
}

// The floor of a hidden hollow rises through its lid. How wide the box around a turned wall is has no say in that.
TEST_F(MovedFaces, AFloorRisesAlikeInATurnedSolid) {
  BRepBuilderAPI_MakePolygon outline({10, 10, 5}, {50, 10, 5}, {10, 50, 5}, true);
  const TopoDS_Shape hollow =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 0.5)).Shape();
  const ZavBody* upright = scene.Cut(scene.Block(60, 60, 10), ZavBodyOf(scene.factory, hollow));
  for (const double angle : {0., 1.1, 1.9}) {
    SCOPED_TRACE(angle);
    gp_Trsf turn;
    turn.SetRotation(gp_Ax1({3, -7, 2}, gp_Dir(0.3, -0.8, 0.52)), angle);
    ZavBody* body = ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(ZavShapeOf(*upright), turn).Shape());
    const gp_Pnt floor = gp_Pnt(25, 25, 5).Transformed(turn);
    const gp_Vec up = gp_Vec(0, 0, 6).Transformed(turn);
    const auto rise = Move(body, {{floor.X(), floor.Y(), floor.Z()}}, By(up.X(), up.Y(), up.Z()));
    ASSERT_EQ(rise->Run(), 0);
    EXPECT_TRUE(IsSolid(rise->GetResult(), 36000 + 800, 10));
  }
}

// Beside its block nothing is left of the flange.
TEST_F(MovedFaces, AWideFlangeSinksIntoItsBlock) {
  ZavBody* flange = scene.Joined(scene.Block({10, 10, 0}, {50, 50, 30}), scene.Block({0, 0, 30}, {60, 60, 40}));
  ZavBody* tube = scene.Cut(flange, scene.Block({14, 14, -1}, {46, 46, 41}));
  const std::vector<EdgeAt> corners{{0, 0, 35}, {0, 60, 35}, {60, 0, 35}, {60, 60, 35}};
  const std::tuple<ZavBody*, double, int> cases[] = {{flange, 1600, 6}, {tube, 576, 10}};
  for (const auto& [plain, section, faces] : cases)
    for (ZavBody* solid : {plain, scene.Filleted(plain, corners, 8)}) {
      auto op = Move(solid, {{5, 30, 40}}, Up(-14));
      EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
      EXPECT_TRUE(IsSolid(op->GetResult(), 26 * section, faces));
    }
}
