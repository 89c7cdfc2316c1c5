// Where bevels meet ribs, posts, slots, holes and pockets.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>

#include "BevelsBesideEditedFaces.h"
#include "IsSolid.h"
#include "RecognisedScene.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavManifoldEditor.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

// What stands on a bevel or is cut into it may take up most of its border. It still belongs to the top and the wall,
// and goes on where it gets past a floor.
TEST_F(BevelsBesideEditedFaces, ArePartedByRibsAndGrooves) {
  const struct {
    const char* what;
    bool cuts;
    ZavMathPoint low, high;
    double side, height;  // afterwards; 0 and 15 before
  } rows[] = {{"a wide rib within its height", false, {5, -6, 3}, {45, 10, 14}, 2, 15},
              {"a wide groove within its height", true, {10, -1, 13.5}, {61, 12, 16}, 0, 15.2},
              {"a groove that leaves little of the top", true, {14, -1, 13.3}, {61, 41, 16}, 0, 15.9},
              {"a groove whose floor it gets past", true, {20, -1, 11.5}, {30, 30, 16}, 0, 14},
              {"a slot that it swallows in part", true, {20, 1, 14}, {30, 2.5, 16}, 1, 15}};
  for (const auto& row : rows) {
    const auto solid = [&](double side, double height) {
      ZavBody* block = scene.Chamfered(scene.Block({0, side, 0}, {60, 40, height}), {{30, side, height}}, 3);
      ZavBody* other = scene.Block(row.low, row.high);
      return row.cuts ? scene.Cut(block, other) : scene.Joined(block, other);
    };
    ZavBody* body = solid(0, 15);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(
        &scene.factory, &scene.topData, body,
        {FaceAt(body, row.side == 0 ? ZavMathPoint(5, 35, 15) : ZavMathPoint(58, 0, 5))},
        By(0, row.side, row.height - 15));
    const ZavBody* wanted = solid(row.side, row.height);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted))) << row.what;
  }
}

// A block stands on the straight piece of a chain and hides its upper border: there nobody tells it for a bevel.
TEST_F(BevelsBesideEditedFaces, GoOnBelowABlockOnTheirChain) {
  const auto make = [&](double y) {
    ZavBody* rounded = scene.Filleted(scene.Block({0, y, 0}, {100, 60, 40}), {{100, y, 20}}, 10);
    return scene.Joined(scene.Chamfered(rounded, {{50, y, 40}}, 3), scene.Block({0, 1.5, 35}, {92, 30, 60}));
  };
  for (const double by : {0.3, -0.3}) {
    ZavBody* body = make(0);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {30, 0, 20})}, By(0, by));
    const ZavBody* wanted = make(by);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted))) << by;
  }
}

// A ledge, slot or pocket that is less deep than the bevel leaves one face of it, with a border in steps.
TEST_F(BevelsBesideEditedFaces, FollowWhereSomethingShallowIsCutIntoThem) {
  struct Cut {
    ZavMathPoint from, to;
  };
  const auto plate = [&](double length, const Cut& cut) {
    return scene.Cut(scene.Chamfered(scene.Block(length, 60, 40), {{length, 30, 40}}, 4),
                     scene.Block(cut.from, cut.to));
  };
  const Cut ledge{{-1, -1, 38}, {200, 25, 41}}, slot{{-1, 20, 38}, {200, 30, 41}}, pocket{{80, 20, 38}, {200, 30, 41}};
  for (const Cut& cut : {ledge, slot, pocket}) {
    ZavBody* body = plate(100, cut);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {100, 40, 9})}, By(3, 0));
    const ZavBody* wanted = plate(103, cut);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
  }
  // It would get wider where one half of the top rises, whichever that is.
  ZavBody* pin = scene.Joined(scene.Cylinder(0, 0, 15, 36), scene.Cone(0, 0, 15, 11, 4, 36));
  for (const auto& [body, half] :
       {std::pair(plate(100, slot), ZavMathPoint{50, 45, 40}),
        std::pair(scene.Cut(pin, scene.Block({-99, -3, 38}, {99, 3, 41})), ZavMathPoint{0, -8, 40})}) {
    const auto rise =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, half)}, Up(1));
    rise->SetDRepBehavior(&scene.behavior);
    EXPECT_NE(rise->Run(), 0);
  }
}

// It runs down the round at its end, and further: where the floor rises, its round meets that one.
TEST_F(BevelsBesideEditedFaces, RunAroundASlotWhoseFloorRises) {
  const auto slotted = [&](double floor) {
    ZavBody* body = scene.Cut(scene.Block(60, 40, 26), scene.Block({0, 8, floor}, {60, 30, 26}));
    body = scene.Filleted(body, {{30, 8, floor}, {30, 30, floor}}, 2);
    body = scene.Filleted(body, {{60, 4, 26}, {60, 35, 26}}, 3.2);
    return scene.Chamfered(body, {{30, 8, 26}, {30, 30, 26}}, 1.2);
  };
  ZavBody* body = slotted(18);
  const auto rise =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {30, 19, 18})}, Up(3));
  EXPECT_NEAR(Volume(Run(*rise)), Volume(slotted(21)), 1e-3);
}

// Without the slot there is no mouth to be bevelled, however far its wall gets into the other one.
TEST_F(BevelsBesideEditedFaces, GoWithTheSlotThatAWallCloses) {
  const std::vector<EdgeAt> outside{{10, 0, 20}, {10, 40, 20}, {42, 0, 20}, {42, 40, 20}};
  std::vector<EdgeAt> all = outside;
  all.insert(all.end(), {{20, 20, 20}, {24, 20, 20}});
  ZavBody* plain = scene.Chamfered(scene.Block(60, 40, 20), outside, 1);
  ZavBody* slotted =
      scene.Chamfered(scene.Cut(scene.Block(60, 40, 20), scene.Block({20, -1, 10}, {24, 41, 21})), all, 1);
  for (const double by : {4., 5.}) {
    const auto close = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, slotted,
                                                          {FaceAt(slotted, {20, 20, 15})}, By(by, 0));
    close->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(close->Run(), 0) << close->GetLastErrorText();
    EXPECT_TRUE(IsSolid(close->GetResult(), Volume(plain), FaceCount(plain)));
  }
}

// The bore runs up through the bevel at the foot of a wall and just misses the wall. Once that runs over it, it goes on
// as a groove.
TEST_F(BevelsBesideEditedFaces, LeaveABoreOpenThatTheirWallRunsOver) {
  const auto angle = [&](double wall) {
    ZavBody* sharp = scene.Joined(scene.Block(40, 40, 4), scene.Block(40, wall, 30));
    return scene.Drilled(scene.Chamfered(sharp, {{20, wall, 4}}, 1), {{20, 11.25, 1.2}});
  };
  ZavBody* body = angle(10);
  for (const auto& [way, faces] : {std::pair(0.04, 11), std::pair(0.1, 13)}) {
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {20, 10, 20})}, By(0, way));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(angle(10 + way)), faces));
    const auto offset =
        ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 10, 20})}, way);
    EXPECT_TRUE(IsSolid(Run(*offset), Volume(angle(10 + way)), faces));
  }
}

// The block stays as it is, level or not.
TEST_F(BevelsBesideEditedFaces, GoWithTheBossThatSinksIntoItsBlock) {
  gp_Trsf lean;
  lean.SetRotation(gp_Ax1({0, 0, 20}, gp::DY()), 0.1);
  ZavBody* above = ZavBodyOf(scene.factory, BRepPrimAPI_MakeBox({-9, -9, 20}, {99, 99, 60}).Shape().Moved(lean));
  ZavBody* level = scene.Block(60, 40, 20);
  for (ZavBody* block : {level, scene.Cut(level, above)}) {
    ZavBody* boss = scene.Joined(block, scene.Block({20, 10, 10}, {28, 30, 30}));
    boss = scene.Chamfered(boss, {{24, 10, 30}, {24, 30, 30}, {20, 20, 30}, {28, 20, 30}}, 1);
    const auto sink =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, boss, {FaceAt(boss, {24, 20, 30})}, Up(-17));
    sink->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(sink->Run(), 0) << sink->GetLastErrorText();
    EXPECT_TRUE(IsSolid(sink->GetResult(), Volume(scene.Cut(block, scene.Block({20, 10, 13}, {28, 30, 30}))), 11));
  }
}

// The side of a pocket gets past the edge between the top and its bevel.
TEST_F(BevelsBesideEditedFaces, AreCutByAPocketThatGetsWider) {
  ZavBody* block = scene.Chamfered(scene.Block(40, 40, 20), {{40, 20, 20}}, 3);
  const auto pocketed = [&](double end) { return scene.Cut(block, scene.Block({15, 15, 10}, {end, 25, 30})); };
  ZavBody* narrow = pocketed(30);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, narrow,
                                                       {FaceAt(narrow, {30, 20, 15})}, By(8.5, 0));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(pocketed(38.5)), 12, 0.001));
}

// A slot in a bevel was filled as soon as the bevel got past its front wall.
TEST_F(BevelsBesideEditedFaces, LeaveTheSlotsThatTheyComePast) {
  const auto slotted = [&](double side) {
    ZavBody* block = scene.Chamfered(scene.Block({0, side, 0}, {60, 37, 20}), {EdgeAt{30, side, 20}}, 6);
    return scene.Cut(block, scene.Block({20, 2, 15}, {32, 5, 24}));
  };
  for (const double way : {1.2, 2., 2.8}) {
    SCOPED_TRACE(way);
    ZavBody* body = slotted(0);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {10, 0, 4})}, By(0, way));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(slotted(way)), 11, 0.001));
  }
}

// What stands in a bevel went with it, without a word. A refusal is sound.
TEST_F(BevelsBesideEditedFaces, TakeNoPostsAlong) {
  const auto withPost = [&](double top) {
    ZavBody* block = scene.Chamfered(scene.Block(60, 37, top), {EdgeAt{30, 0, top}}, 5);
    return scene.Joined(block, scene.Block({20, 0.5, 1}, {25, 5.5, 18.5}));
  };
  ZavBody* body = withPost(20);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                       {FaceAt(body, {10, 20, 20})}, By(0, 0, -2));
  move->SetDRepBehavior(&scene.behavior);
  if (move->Run() == 0) {
    EXPECT_NEAR(Volume(move->GetResult()), Volume(withPost(18)), 0.001);
  }
}

// Nothing tells how far a gusset went on inside of the block: it stays as it is, and a warning tells of the step there.
TEST_F(BevelsBesideEditedFaces, TellOfAGussetThatStandsOutBehindThem) {
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [y, z] : {std::pair(0., 0.), {0., 7.}, {-3., 0.}}) outline.Add(gp_Pnt(20, y, z));
  outline.Close();
  const ZavBody* gusset = ZavBodyOf(
      scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(3, 0, 0)).Shape());
  ZavBody* body = scene.Joined(scene.Chamfered(scene.Block(40, 30, 10), {{20, 0, 10}}, 1.5), gusset);
  for (const auto& [by, stands] : {std::pair(-1., false), {-2., true}}) {
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 15, 10})}, Up(by));
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(body) + by * 40 * 30, FaceCount(body) + 2 * stands)) << by;
    EXPECT_EQ(move->GetLastWarning() != nullptr, stands) << by << " " << move->GetLastWarningText();
  }
}

// A pocket begins within the bevel of a rim and ends behind it. As the bevel passes its front, the top goes on there:
// the bevel gets no higher than that.
TEST_F(BevelsBesideEditedFaces, EndAtTheTopBeforeAPocket) {
  const auto solid = [&](double front) {
    const ZavBody* block = scene.Block({0, front, 0}, {60, 37, 20});
    const ZavBody* rounded = scene.Filleted(block, {{0, front, 10}, {60, front, 10}, {0, 37, 10}, {60, 37, 10}}, 4);
    const ZavBody* bevelled = scene.Chamfered(rounded, {{30, front, 20}}, 3);
    return scene.Cut(bevelled, scene.Block({20, 1.4, 15}, {28, 3.5, 21}));
  };
  const ZavBody* expected = solid(-4);
  ZavBody* body = solid(0);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {10, 0, 4})},
                                                       ZavMathTransformation(ZavMathVector(0, -4, 0)));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(expected), FaceCount(expected)));
}

// Its wall begins right at the bevel, which was none then, and rose above the top behind the wall that left it.
TEST_F(BevelsBesideEditedFaces, EndAtTheTopThatAPocketGivesBack) {
  const auto solid = [&](double wall) {
    return scene.Cut(scene.Chamfered(scene.Block(20, 11, 8), {{10, 11, 8}}, 1), scene.Block({10, 4, 2}, {21, wall, 9}));
  };
  ZavBody* body = solid(10);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {15, 10, 5})}, By(0, -2));
  const ZavBody* wanted = solid(8);
  EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
}

// The foot of a stud passes the sides of its plate, where nothing is below it; then the stud itself does.
TEST_F(BevelsBesideEditedFaces, EndAtTheSidesOfTheirPlate) {
  ZavBody* plate = scene.Joined(scene.Block(100, 80, 30), scene.Cylinder(50, 40, 10, 18, 20));
  ZavBody* body = scene.Chamfered(plate, {{50, 50, 30}, {50, 30, 30}}, 2);
  for (const auto& [radius, volume] : {std::pair(38.5, 277743.497), {41., 282677.973}, {45., 291283.844}}) {
    const auto grow = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {60, 40, 35})}, radius - 10);
    ZavBody* result = Run(*grow);
    ASSERT_TRUE(result) << radius;
    EXPECT_NEAR(Volume(result), volume, 0.01);
  }
  for (const auto& [way, volume] : {std::pair(29., 155644.758), {32., 146616.537}}) {  // the side gets below it
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {5, 0, 15})},
                                           ZavMathTransformation(ZavMathVector(0, way, 0)));
    ZavBody* result = Run(*move);
    ASSERT_TRUE(result) << way;
    EXPECT_NEAR(Volume(result), volume, 0.01);
  }
}

// One with a round foot that cannot be built again there is still all there.
TEST_F(BevelsBesideEditedFaces, LetAStudHangOverTheSideOfItsPlate) {
  ZavBody* plate = scene.Joined(scene.Block(100, 80, 20), scene.Cylinder(50, 40, 12.4, 13.7, 10));
  ZavBody* body = scene.Filleted(plate, {{50, 52.4, 20}, {50, 27.6, 20}}, 2.4);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                       {FaceAt(body, {62.4, 40, 23}), FaceAt(body, {50, 40, 23.7})},
                                                       ZavMathTransformation(ZavMathVector(-25.1, -29.3, 0)));
  move->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(move->Run(), 0);
  EXPECT_GT(Volume(move->GetResult()), Volume(plate) - 0.01);
}

// A bore beside a wall cuts the bevel at its foot: when the wall gets there, the bore goes on up along it.
TEST_F(BevelsBesideEditedFaces, LetBoresAtTheFootGoOn) {
  const auto make = [&](double wall) {
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [y, z] :
         {std::pair(0., 0.), {40., 0.}, {40., 4.}, {wall + 1, 4.}, {wall, 5.}, {wall, 30.}, {0., 30.}})
      outline.Add(gp_Pnt(0, y, z));
    outline.Close();
    const TopoDS_Shape angle =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(40, 0, 0)).Shape();
    return scene.Drilled(ZavBodyOf(scene.factory, angle), {{20, 11.2, 1.19}});
  };
  ZavBody* body = make(10);
  for (const double by : {0.07, 0.3}) {
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {20, 10, 15})}, By(0, by));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(make(10 + by)), 13)) << by;
  }
}

// One rim around the top, and a pocket that begins in it: it gets past the pocket's back as the side moves in.
TEST_F(BevelsBesideEditedFaces, GetPastAPocketAsPartOfARim) {
  const auto make = [&](double front) {
    const ZavBody* block = scene.Block({0, front, 0}, {60, 40, 8});
    block = scene.Filleted(block, {{0, front, 4}, {60, front, 4}, {0, 40, 4}, {60, 40, 4}}, 4);
    block = scene.Chamfered(block, {{30, front, 8}, {30, 40, 8}, {0, 20, 8}, {60, 20, 8}}, 2);
    return scene.Cut(block, scene.Block({40, -1, 6}, {44, 3.3, 9}));
  };
  ZavBody* body = make(0);
  const ZavBody* expected = make(1.86);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 0, 3})}, By(0, 1.86));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(expected), FaceCount(expected)));
}

// At the corner a slot leaves a tip of one that touches a piece of the front alone, and not the top.
TEST_F(BevelsBesideEditedFaces, TakeTheirTipBehindASlotAlong) {
  const auto solid = [&](double height) {
    const ZavBody* block = scene.Chamfered(scene.Block(40, 30, height), {{20, 0, height}, {0, 15, height}}, 2.5);
    return scene.Cut(block, scene.Block({2, -1, -1}, {5, 4, 20}));
  };
  for (const double way : {-0.4, 0.6}) {
    ZavBody *body = solid(10), *wanted = solid(10 + way);
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 15, 10})}, Up(way));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted))) << way;
  }
}

// Posts and what is cut into bevels and rounds meet other faces once these have passed their ends.
TEST_F(BevelsBesideEditedFaces, PassTheEndsOfWhatStandsOnThem) {
  struct Row {
    const char* name;
    bool isRound, adds;
    ZavBody* form;
    double side, top;  // how far they go
  };
  const Row rows[] = {
      {"post in front, top sinks", false, true, scene.Cylinder(26, 1.5, 3, 16.5, 1), 0, -2.8},
      {"post on a round, top sinks", true, true, scene.Cylinder(26, 1.5, 3, 17.5, 1), 0, -2.8},
      {"slot in a round, side goes in", true, false, scene.Block({20, 2, 15}, {32, 5, 99}), -2.8, 0},
      {"bore, top sinks", false, false, scene.Cylinder(26, 3.5, 1.5, 90, 14), 0, -2.8},
      {"flat bore in a round, top sinks", true, false, scene.Cylinder(26, 8, 5, 90, 18.2), 0, -1.7},
      {"bore that was open, side comes out", true, false, scene.Cylinder(26, 1.7, 2.4, 90, 12), 1.5, 0},
  };
  for (const Row& row : rows) {
    SCOPED_TRACE(row.name);
    const auto made = [&](double side, double top) {
      const ZavBody* block = scene.Block({0, -side, 0}, {60, 37, 20 + top});
      const std::vector<EdgeAt> edge{{30, -side, 20 + top}};
      const ZavBody* plain = row.isRound ? scene.Filleted(block, edge, 5) : scene.Chamfered(block, edge, 5);
      return row.adds ? scene.Joined(plain, row.form) : scene.Cut(plain, row.form);
    };
    ZavBody *body = made(0, 0), *wanted = made(row.side, row.top);
    const bool isTop = row.top != 0;
    const auto move = ZavCreateRiloShapeTransformFaceOpe(
        &scene.factory, &scene.topData, body, {FaceAt(body, isTop ? ZavMathPoint(10, 20, 20) : ZavMathPoint(10, 0, 4))},
        isTop ? Up(row.top) : By(0, -row.side));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted), 0.001));
  }
}

// The slope of a gusset with a round foot went up with the floor, as a bevel between that and the wall would.
TEST_F(BevelsBesideEditedFaces, AreNoGussets) {
  const auto bracket = [&](double floor) {
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [x, z] : {std::pair(2., 2.), {13., 2.}, {13., 3.}, {3., 11.}, {2., 11.}})
      outline.Add(gp_Pnt(x, 13, z));
    outline.Close();
    const TopoDS_Face side = BRepBuilderAPI_MakeFace(outline.Wire());
    ZavBody* gusset = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(side, gp_Vec(0, 4, 0)).Shape());
    ZavBody* angle = scene.Joined(scene.Block(40, 30, floor), scene.Block(3, 30, 30));
    return scene.Filleted(scene.Joined(angle, gusset), {{8, 13, floor}, {8, 17, floor}, {3, 13, 7}, {3, 17, 7}}, 0.5);
  };
  ZavBody* body = bracket(3);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {30, 15, 3})}, Up(0.5));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(bracket(3.5)), FaceCount(body), 0.001));
}

// The facet where three bevels meet stayed behind, and cut the corner off.
TEST_F(BevelsBesideEditedFaces, TakeTheirCornersAlongOnABossWithARoundFoot) {
  const auto boss = [&](double end) {
    ZavBody* plate = scene.Joined(scene.Block({-10, -10, -5}, {40, 30, 0}), scene.Block({0, 0, -1}, {end, 10, 8}));
    const double middle = end / 2;
    plate = scene.Filleted(plate, {{middle, 0, 0}, {middle, 10, 0}, {0, 5, 0}, {end, 5, 0}}, 1);
    return scene.Chamfered(
        plate,
        {{0, 0, 5}, {0, 10, 5}, {end, 0, 5}, {end, 10, 5}, {middle, 0, 8}, {middle, 10, 8}, {0, 5, 8}, {end, 5, 8}},
        0.4);
  };
  ZavBody* body = boss(20);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 5, 4})}, By(2, 0));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(boss(22)), FaceCount(body), 0.001));
}

// Around the screw in a bevelled corner the material stands up to the end: its round wall is no corner of the bevels.
TEST_F(BevelsBesideEditedFaces, LeaveTheWallAroundAScrewWhereItIs) {
  const auto solid = [&](double length) {
    ZavBody* block = scene.Filleted(scene.Block({0, 0, 0}, {length, 30, 10}), {{length, 0, 5}}, 2);
    block = scene.Chamfered(block, {{length / 2, 0, 10}}, 0.5);
    return scene.Drilled(scene.Joined(block, scene.Cylinder(37.6, 2.2, 2.1, 10)), {{37.6, 2.2, 0.75}});
  };
  ZavBody* body = solid(40);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {40, 15, 5})}, By(0.1, 0));
  const ZavBody* wanted = solid(40.1);
  EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
}
