// Where ribs, posts, steps, slots, holes and pockets meet them.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <cmath>

#include "IsSolid.h"
#include "LeanedBody.h"
#include "Recognised.h"
#include "RecognisedScene.h"
#include "RoundsBesideEdits.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavMathBox.h"
#include "ZavMathConstants.h"
#include "ZavMathLine.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

// The floor of a notch sinks below the round that it ends at.
TEST_F(RoundsBesideEdits, AreCutByANotchThatGetsDeeper) {
  const auto notched = [&](double floor) {
    return scene.Cut(Block({{Front, 5}}), scene.Block({40, -1, floor}, {50, 30, 41}));
  };
  const auto move = Move(notched(37), {45, 20, 37}, By(0, 0, -5));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(notched(32)), FaceCount(notched(32))));
}

// The bevel rises with the top, and its lower border above the floor of a pocket that it ended at.
TEST_F(RoundsBesideEdits, LetAPocketOutWhenTheyMoveBeyondIt) {
  const auto pocketed = [&](double top) {
    return scene.Cut(scene.Chamfered(scene.Block(10, 10, top), {{5, 0, top}}, 3),
                     scene.Block({4, -1, 7.01}, {6, 8, 9}));
  };
  const auto move = Move(pocketed(10), {8, 8, 10}, By(0, 0, 0.02));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(pocketed(10.02)), FaceCount(pocketed(10.02))));
}

// The shallower a bend, the farther it slides along the sheet: here past the ends of the slots beside its tab.
TEST_F(RoundsBesideEdits, GoWithTheTabThatTheyBend) {
  const auto bent = [&](double top, double slope) {
    const double bend = 30.1 + 20 * std::tan(std::atan(slope) / 2) + (top - 10) / slope,
                 end = top + (60 - bend) * slope;
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [x, z] : {std::pair(0., 0.), {60., 0.}, {60., end}, {bend, top}, {0., top}})
      outline.Add(gp_Pnt(x, 20, z));
    outline.Close();
    const ZavBody* tab = ZavBodyOf(
        scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 20, 0)).Shape());
    const ZavBody* sheet = scene.Cut(scene.Block(80, 60, top), scene.Block({30, 15, -1}, {65, 45, 20}));
    return scene.Filleted(scene.Joined(sheet, Rounded(tab, {{{bend, 30, top}, 20}})), {{30, 20, 5}, {30, 40, 5}}, 2);
  };
  for (const auto& [slope, by] : {std::pair(0.3, -0.1), {0.3, -0.6}, {1., -0.3}, {1., -2.}}) {
    SCOPED_TRACE(testing::Message() << slope << " by " << by);
    const auto move = Move(bent(10, slope), {10, 10, 10}, By(0, 0, by));
    ZavBody* right = bent(10 + by, slope);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(right), FaceCount(right)));
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
  }
}

// The bevel of the back is whole again; those along the slot go with it, and nobody misses them.
TEST_F(RoundsBesideEdits, GoWithTheirSlot) {
  ZavBody* whole = scene.Chamfered(scene.Block(100, 60, 40), {Back}, 5);
  ZavBody* slotted = scene.Cut(whole, scene.Block({30, -1, 20}, {60, 61, 41}));
  ZavBody* body = scene.Chamfered(slotted, {{30, 20, 40}, {60, 20, 40}}, 1);
  const auto erase = ZavCreateRiloShapeEraseFaceOpe(
      &scene.factory, &scene.topData, body,
      {FaceAt(body, {30, 20, 30}), FaceAt(body, {60, 20, 30}), FaceAt(body, {45, 20, 20})});
  EXPECT_TRUE(IsSolid(Run(*erase), Volume(whole), FaceCount(whole)));
  EXPECT_EQ(erase->GetLastWarning(), nullptr) << erase->GetLastWarningText();
}

// The strip of wall above a parting line is lower than the way: the round rests on what lies below it then.
TEST_F(RoundsBesideEdits, GetPastAPartingLine) {
  const auto bar = [&](double height, bool isParted, double degrees) {
    const double lean = std::tan(degrees * ZavDegreeToRadian);
    BRepBuilderAPI_MakePolygon section;
    section.Add(gp_Pnt(9 * lean, 0, 0));
    if (isParted) section.Add(gp_Pnt(0, 0, 9));
    section.Add(gp_Pnt((isParted ? height - 9 : 9 - height) * lean, 0, height));
    section.Add(gp_Pnt(30, 0, height)), section.Add(gp_Pnt(30, 0, 0)), section.Close();
    const TopoDS_Face side = BRepBuilderAPI_MakeFace(section.Wire());
    const ZavBody* solid = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(side, gp_Vec(0, 20, 0)).Shape());
    return scene.Filleted(solid, {{0, 10, height}}, 0.98);
  };
  for (const double degrees : {0.5, 2.}) {
    const auto move = Move(bar(10, true, degrees), {15, 10, 10}, By(0, 0, -0.07));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(bar(9.93, false, degrees)), 7, 1e-3)) << degrees;
  }
}

// The boss goes on down to them then.
TEST_F(RoundsBesideEdits, GetUnderWhatStandsBehindThem) {
  const auto solid = [&](double side, bool isRound) {
    const ZavBody* block = scene.Block({0, side, 0}, {30, 20, 10});
    block = isRound ? scene.Filleted(block, {{15, side, 10}}, 1) : scene.Chamfered(block, {{15, side, 10}}, 1);
    return scene.Joined(block, scene.Block({10, 1.5, 9}, {20, 12, 14}));
  };
  for (const bool isRound : {true, false}) {
    const ZavBody* wanted = solid(1, isRound);
    const auto move = Move(solid(0, isRound), {15, 0, 4}, By(0, 1, 0));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted), 1e-6));
  }
}

// A lead sticks in the round edge of its housing, level with that. When the housing gets lower, its round swallows the
// narrow strip that showed of the lead's end.
TEST_F(RoundsBesideEdits, SwallowAStripThatTheyPass) {
  const auto solid = [&](double bottom) {
    const ZavBody* housing = Rounded(scene.Block({0, 0, bottom}, {20, 20, 10}), {{{20, 10, bottom}, 1}});
    return scene.Joined(housing, scene.Block({19.09, 5, 0}, {25, 15, 5}));
  };
  const auto move = Move(solid(0), {5, 10, 0}, By(0, 0, -0.05));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(solid(-0.05)), FaceCount(solid(-0.05))));
  EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
}

// A block whose front edge is rounded or bevelled above a rib and a post.
static ZavBody* AboveRibAndPost(Scene& scene, double height, bool isRound, double size, double rib, double post) {
  const ZavBody* block = scene.Block(60, 40, height);
  block = isRound ? scene.Filleted(block, {{30, 0, height}}, size) : scene.Chamfered(block, {{30, 0, height}}, size);
  return scene.Joined(scene.Joined(block, scene.Block({15, -6, 0}, {19, 4, rib})), scene.Cylinder(40, 0, 4, post));
}

// A rib and a post end within the height of a round or bevel: that goes up as a whole, and the side goes on behind
// them.
TEST_F(RoundsBesideEdits, LeaveNothingBehindAboveARib) {
  const auto solid = [&](double height, bool isRound) { return AboveRibAndPost(scene, height, isRound, 3, 11, 10); };
  for (const bool isRound : {true, false}) {
    const auto move = Move(solid(12, isRound), {30, 20, 12}, Up(4));
    const ZavBody* wanted = solid(16, isRound);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
  }
}

// A rib and a post end below a bevel or round that comes down to them with the top: they go on up to it.
TEST_F(RoundsBesideEdits, LeaveNoGrooveAboveARib) {
  const auto solid = [&](double height, bool isRound) { return AboveRibAndPost(scene, height, isRound, 2, 9, 9); };
  for (const bool isRound : {true, false})
    for (const double way : {-1.4, -2.1}) {
      const auto move = Move(solid(12, isRound), {30, 20, 12}, Up(way));
      const ZavBody* wanted = solid(12 + way, isRound);
      EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
      EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
    }
}

// Nothing tells how far a rib runs into the block whose top sinks past it. Where it ran on over the bevel, it is cut
// short.
TEST_F(RoundsBesideEdits, TellOfARibThatTheyCutShort) {
  const ZavBody* block = scene.Chamfered(scene.Block(60, 40, 12), {{30, 0, 12}}, 3);
  const auto move = Move(scene.Joined(block, scene.Block({15, -6, 0}, {19, 4, 11})), {30, 20, 12}, Up(-3));
  ASSERT_TRUE(Run(*move));
  ASSERT_TRUE(move->GetLastWarning());
  EXPECT_EQ(move->GetLastWarning()->GetKey(), "TopOpInWarningFacesLeftBehind");
}

// The same where the wall below the bevel moves, and where the rib itself gets higher.
TEST_F(RoundsBesideEdits, LeaveNoGrooveBehindARibOrPost) {
  const auto solid = [&](double side, double height) {
    const ZavBody* block = scene.Chamfered(scene.Block(60, side, 12), {{30, side, 12}}, 2);
    return scene.Joined(scene.Joined(block, scene.Block({15, 35, 0}, {19, 50, height})), scene.Cylinder(40, 42, 4, 11));
  };
  struct Row {
    double from[2], to[2];
    ZavMathPoint face;
    ZavMathVector way;
  };
  const Row rows[] = {{{40, 11}, {40.3, 11}, {5, 40, 5}, {0, 0.3, 0}},
                      {{40, 11}, {39.4, 11}, {5, 40, 5}, {0, -0.6, 0}},
                      {{40, 8}, {40, 11}, {17, 45, 8}, {0, 0, 3}}};
  for (const Row& row : rows) {
    const auto move =
        Move(solid(row.from[0], row.from[1]), row.face, By(row.way.GetX(), row.way.GetY(), row.way.GetZ()));
    const ZavBody* wanted = solid(row.to[0], row.to[1]);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
  }
}

// A rib that was drawn on the wall itself has a groove between its end and the bevel above. That stays, wherever top
// and wall go, until the bevel gets past the rib.
TEST_F(RoundsBesideEdits, KeepAGrooveThatWasMeant) {
  const auto solid = [&](double side, double height) {
    const ZavBody* block = scene.Chamfered(scene.Block(60, side, height), {{30, side, height}}, 2);
    return scene.Joined(block, scene.Block({15, side, 0}, {19, 50, 11}));
  };
  for (const auto& [side, height] : {std::pair(40., 12.2), {40., 11.7}, {40., 15.}, {40.5, 12.}, {37., 12.}}) {
    const bool rises = side == 40;
    const auto move =
        Move(solid(40, 12), rises ? ZavMathPoint(30, 20, 12) : ZavMathPoint(5, 40, 5), By(0, side - 40, height - 12));
    const ZavBody* wanted = solid(side, height);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
  }
}

// A rib that ends within the height of the round parts the wall below: both pieces go with it.
TEST_F(RoundsBesideEdits, TakeBothPiecesOfAWallAlong) {
  const auto solid = [&](double side) {
    const ZavBody* block = scene.Filleted(scene.Block(60, side, 12), {{30, side, 12}}, 2);
    return scene.Joined(block, scene.Block({25, 30, 0}, {29, 50, 11}));
  };
  for (const double side : {42., 38.5}) {
    const auto move = Move(solid(40), {10, 40, 5}, By(0, side - 40, 0));
    const ZavBody* wanted = solid(side);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
  }
}

// Both shoulders beside an ear lie on one plane, and their bevels, too: only the one that was picked moves.
TEST_F(RoundsBesideEdits, LeaveTheOtherShoulderOfAnEarAlone) {
  const auto solid = [&](double shoulder) {
    const ZavBody* plate = scene.Joined(scene.Block({0, 0, 0}, {46, 15, 3}), scene.Block({10, -8, 0}, {31, 5, 3}));
    if (shoulder < 0) plate = scene.Joined(plate, scene.Block({0, shoulder, 0}, {20, 2, 3}));
    return scene.Chamfered(plate, {{5, shoulder, 3}, {38, 0, 3}}, 0.5);
  };
  for (const double x : {5., 38.}) {
    const auto move = Move(solid(0), {x, 0, 1.5}, By(0, -0.1, 0));
    const ZavBody* result = Run(*move);
    EXPECT_TRUE(IsSolid(result, Volume(solid(0)) + 0.1 * (x < 10 ? 10 : 15) * 3, FaceCount(solid(0))));
  }
}

TEST_F(RoundsBesideEdits, MeetTheRibOfADisc) {
  const auto solid = [&](double height) {
    const ZavBody* disc = scene.Chamfered(scene.Cylinder(0, 0, 20, 12), {{20, 0, 12}}, 2);
    return scene.Joined(disc, scene.Block({17, -2, 0}, {35, 2, height}));
  };
  for (const auto& [from, to] : {std::pair(8., 11.), std::pair(11., 5.)}) {
    const auto move = Move(solid(from), {30, 0, from}, Up(to - from));
    const ZavBody* wanted = solid(to);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
  }
}

// A riser that gets beyond the bevel at the end of its plate goes on down to it.
TEST_F(RoundsBesideEdits, LeaveNoGrooveBelowARiser) {
  const ZavBody* plate = scene.Chamfered(scene.Block(60, 40, 10), {{60, 20, 10}}, 2);
  const auto move = Move(scene.Joined(plate, scene.Block({0, 0, 0}, {30, 40, 20})), {30, 20, 15}, By(29.5, 0, 0));
  EXPECT_TRUE(IsSolid(Run(*move), (60 + 59.5) * 40 * 10 - (2 * 2 - 1.5 * 1.5) / 2 * 40, 8));
}

// The wall goes on below the bevel where a rib or post sinks out of it.
TEST_F(RoundsBesideEdits, LeaveNoRampWhereARibSinks) {
  const auto solid = [&](double height) {
    const ZavBody* block = scene.Chamfered(scene.Block(60, 40, 12), {{30, 40, 12}}, 2);
    const double end = height > 10 ? 40 - (height - 10) : 40;
    const ZavBody* ribbed = scene.Joined(block, scene.Block({15, end, 0}, {19, 50, height}));
    return scene.Joined(ribbed, scene.Cylinder(40, 42, 4, 11));
  };
  for (const double way : {-1.5, -8.}) {
    const auto move = Move(solid(11), {17, 45, 11}, Up(way));
    const ZavBody* wanted = solid(11 + way);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
  }
}

// The groove parts the top, not the rounds below it: those of the other half stay where they are.
TEST_F(RoundsBesideEdits, GetAStepWhereOnlyHalfOfTheirTopMoves) {
  ZavBody* bar = scene.Cut(scene.Filleted(scene.Block(60, 20, 10), {{30, 0, 10}, {30, 20, 10}}, 2),
                           scene.Block({27, -1, 9.5}, {33, 21, 11}));
  for (const double half : {10., 50.}) {
    const auto move = Move(bar, {half, 10, 10}, By(0, 0, 0.1));
    const double gained = Volume(Run(*move)) - Volume(bar);
    EXPECT_GT(gained, 27 * 20 * 0.1 - 1e-6);
    EXPECT_LT(gained, 27 * 20 * 0.1 + 0.75) << "no more than the rounds within the groove may follow";
  }
}

// A step that passes a hole or a stud, or goes back from it, leaves it on other ground.
TEST_F(RoundsBesideEdits, StandOnTheGroundThatAStepLeaves) {
  const auto make = [&](double x, bool isHole, bool isBevel) {
    const double ground = x < 30 ? 30 : 20;
    ZavBody* step = scene.Joined(scene.Block(100, 60, 20), scene.Block({x, 0, 20}, {100, 60, 30}));
    ZavBody* body = isHole ? scene.Drilled(step, {{30, 30, 6}}) : scene.Joined(step, scene.Cylinder(30, 30, 6, 35, 10));
    const std::vector<EdgeAt> border{{30, 36, ground}, {30, 24, ground}};
    return isBevel ? scene.Chamfered(body, border, 1.5) : scene.Filleted(body, border, 1.5);
  };
  for (const bool isHole : {false, true})
    for (const bool isBevel : {false, true})
      for (const auto& [from, to] : {std::pair{60., 10.}, {10., 60.}}) {
        SCOPED_TRACE(testing::Message() << isHole << isBevel << from);
        const auto op = Move(make(from, isHole, isBevel), {from, 10, 25}, By(to - from, 0));
        const ZavBody* wanted = make(to, isHole, isBevel);
        EXPECT_TRUE(IsSolid(Run(*op), Volume(wanted), FaceCount(wanted)));
        EXPECT_FALSE(op->GetLastWarning());
      }
}

// Several go at once, each to its own place.
TEST_F(RoundsBesideEdits, StandOnTheGroundThatAStepLeavesAroundSeveral) {
  const auto make = [&](double x) {
    const double ground = x < 20 ? 30 : 20;
    ZavBody* body = scene.Joined(scene.Block(100, 60, 20), scene.Block({x, 0, 20}, {100, 60, 30}));
    body = scene.Joined(scene.Drilled(body, {{25, 30, 5}}), scene.Cylinder(45, 30, 5, 35, 10));
    body = scene.Cut(body, scene.Block({57, 25, 10}, {67, 35, 31}));
    body = scene.Filleted(body, {{25, 25, ground}, {25, 35, ground}, {45, 25, ground}, {45, 35, ground}}, 1);
    return scene.Chamfered(body, {{62, 25, ground}, {62, 35, ground}, {57, 30, ground}, {67, 30, ground}}, 1);
  };
  for (const auto& [from, to] : {std::pair{80., 10.}, {10., 80.}}) {
    const auto op = Move(make(from), {from, 10, 25}, By(to - from, 0));
    EXPECT_TRUE(IsSolid(Run(*op), Volume(make(to)), FaceCount(make(to))));
    EXPECT_FALSE(op->GetLastWarning());
  }
}

// Holes that are known as a pattern do not close there, and an offset is as good as a move.
TEST_F(RoundsBesideEdits, StandOnTheGroundThatAStepLeavesAroundAPattern) {
  const auto make = [&](double x) {
    ZavBody* step = scene.Joined(scene.Block(100, 60, 20), scene.Block({x, 0, 20}, {100, 60, 30}));
    std::vector<EdgeAt> rims;
    for (const double hole : {15., 35., 55.})
      for (const double y : {25., 35.}) rims.push_back({hole, y, hole > x ? 30. : 20.});
    return scene.Filleted(scene.Drilled(step, {{15, 30, 5}, {35, 30, 5}, {55, 30, 5}}), rims, 1);
  };
  ZavBody* body = Recognised(scene, make(70));
  ASSERT_NE(body, nullptr);
  EXPECT_TRUE(IsSolid(Run(*Move(body, {70, 10, 25}, By(-45, 0))), Volume(make(25)), FaceCount(make(25))));
  const auto offset =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {70, 10, 25})}, 65);
  EXPECT_TRUE(IsSolid(Run(*offset), Volume(make(5)), FaceCount(make(5))));
}

// As for a round hole, also where they have corners of their own.
TEST_F(RoundsBesideEdits, StandOnTheGroundThatAStepLeavesAroundAPocket) {
  const auto make = [&](double x) {
    ZavBody* step = scene.Joined(scene.Block(100, 60, 20), scene.Block({x, 0, 20}, {100, 60, 30}));
    const ZavBody* pocket = scene.Filleted(scene.Block({20, 20, 10}, {40, 40, 40}),
                                           {{20, 20, 25}, {20, 40, 25}, {40, 20, 25}, {40, 40, 25}}, 3);
    return scene.Filleted(scene.Cut(step, pocket), {{30, 20, x < 20 ? 30. : 20.}}, 1);
  };
  for (const auto& [from, to] : {std::pair{60., 10.}, {10., 60.}}) {
    const auto op = Move(make(from), {from, 10, 25}, By(to - from, 0));
    const ZavBody* wanted = make(to);
    EXPECT_TRUE(IsSolid(Run(*op), Volume(wanted), FaceCount(wanted)));
    EXPECT_FALSE(op->GetLastWarning());
  }

  // Or when the pocket itself moves onto the step; its corners come back before the bevel.
  const auto bevelled = [&](double x) {
    ZavBody* step = scene.Joined(scene.Block(100, 60, 20), scene.Block({50, 0, 20}, {100, 60, 30}));
    const ZavBody* pocket = scene.Filleted(scene.Block({x - 10, 20, 10}, {x + 10, 40, 40}),
                                           {{x - 10, 20, 25}, {x - 10, 40, 25}, {x + 10, 20, 25}, {x + 10, 40, 25}}, 3);
    return scene.Chamfered(scene.Cut(step, pocket), {{x, 20, x < 50 ? 20. : 30.}}, 1);
  };
  ZavBody* body = bevelled(25);
  ZavListPtrZavFace pocket{FaceAt(body, {25, 30, 10})};
  for (const double x : {15., 35.}) pocket.Append(FaceAt(body, {x, 30, 15}));
  for (const double y : {20., 40.}) pocket.Append(FaceAt(body, {25, y, 15}));
  const auto op = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, pocket, By(50, 0));
  EXPECT_TRUE(IsSolid(Run(*op), Volume(bevelled(75)), FaceCount(body)));
}

// The web between two pockets goes with the rounds on both of its sides, and somebody should know.
TEST_F(RoundsBesideEdits, GoWithAWebThatItsFloorPasses) {
  const ZavBody* block = scene.Cut(scene.Block(40, 40, 30), scene.Block({10, 10, 16}, {30, 30, 30}));
  ZavBody* body = scene.Cut(block, scene.Block({10, 10, 0}, {30, 30, 14}));
  for (const double z : {14., 16.})
    body = scene.Filleted(body, {{20, 10, z}, {20, 30, z}, {10, 20, z}, {30, 20, z}}, 2);
  const auto sink = Move(body, {20, 20, 16}, Up(-5));
  EXPECT_NEAR(Volume(Run(*sink)), 40 * 40 * 30 - 20 * 20 * 30, 1e-3);
  ASSERT_TRUE(sink->GetLastWarning());
  EXPECT_EQ(sink->GetLastWarning()->GetKey(), "TopOpInWarningFacesWithoutRoom");
}

// Ears with round corners stand level with the top. When that passes them, they go with all of their rounds: none of
// these jumps to the corner that the top has then.
TEST_F(RoundsBesideEdits, GoWithTheEarsThatTheTopPasses) {
  const ZavBody* plate = scene.Joined(scene.Block({8, 0, 0}, {68, 4, 30}), scene.Block({0, 0, 25}, {76, 4, 30}));
  const auto sink =
      Move(scene.Filleted(plate, {{0, 2, 25}, {0, 2, 30}, {76, 2, 25}, {76, 2, 30}}, 1.5), {38, 2, 30}, Up(-20));
  EXPECT_TRUE(IsSolid(Run(*sink), 60 * 4 * 10, 6));
  ASSERT_TRUE(sink->GetLastWarning());
  EXPECT_EQ(sink->GetLastWarning()->GetKey(), "TopOpInWarningFacesWithoutRoom");
}

// The top of a board passes that of a pad, whose corners are then those of a pocket; or the other way round.
TEST_F(RoundsBesideEdits, TurnWhereAFacePassesTheirBossOrPocket) {
  const auto pad = [&](double from, double to) {
    const ZavBody* block = scene.Block({40, 20, from}, {60, 40, to});
    const double z = (from + to) / 2;
    return scene.Filleted(block, {{40, 20, z}, {40, 40, z}, {60, 20, z}, {60, 40, z}}, 5);
  };
  const auto board = [&](double top) { return scene.Block(100, 60, top); };
  const auto pass = [&](ZavBody* solid, double by, const ZavBody* expected) {
    const auto move = Move(solid, {5, 5, 10}, Up(by));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(expected), FaceCount(expected))) << by;
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
  };
  pass(scene.Joined(board(10), pad(10, 11)), 3, scene.Cut(board(13), pad(11, 13)));
  pass(scene.Cut(board(10), pad(9, 10)), -3, scene.Joined(board(7), pad(7, 9)));
}

// A post that stands in the rounded rim leaves only a part of it, around the corner: that is still one with the rest.
TEST_F(RoundsBesideEdits, GoAlongAroundACornerBelowAPost) {
  const ZavBody* post = scene.Filleted(scene.Block({30, 1, 5}, {59, 40, 40}), {{59, 1, 22.5}}, 7);
  const auto solid = [&](double top) {
    const ZavBody* block = scene.Filleted(scene.Block(60, 40, top), {{60, 0, top / 2}}, 8);
    return scene.Joined(scene.Filleted(block, {{26, 0, top}}, 2), post);
  };
  for (const double way : {0.5, -0.5}) {
    const ZavBody* expected = solid(20 + way);
    const auto move = Move(solid(20), {10, 20, 20}, Up(way));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(expected), FaceCount(expected))) << way;
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
  }
}

// Between a rib and the corner only a tip of the round is left, which touches the front alone: it goes with the others
// and keeps its radius.
TEST_F(RoundsBesideEdits, TakeTheirTipBehindARibAlong) {
  const auto solid = [&](double right) {
    const ZavBody* block = scene.Block(right, 24, 10);
    const ZavBody* rounded =
        Rounded(block, {{{9, 0, 10}, 2.5}, {{9, 24, 10}, 2.5}, {{0, 12, 10}, 2.5}, {{right, 12, 10}, 2.5}});
    return scene.Joined(rounded, scene.Block({26, 20, 2}, {36, 23, 9.6}));
  };
  const ZavBody* expected = solid(28.22);
  const auto move = Move(solid(28), {28, 16, 3}, By(0.22, 0));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(expected), FaceCount(expected)));
  EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
}

// What a slot leaves of it at the corner touches a piece of the front alone, and not the top.
TEST_F(RoundsBesideEdits, TakeTheirTipBehindASlotAlong) {
  const auto solid = [&](double height) {
    const ZavBody* block = scene.Filleted(scene.Block(40, 30, height), {{20, 0, height}, {0, 15, height}}, 2.5);
    return scene.Cut(block, scene.Block({2, -1, -1}, {5, 4, 20}));
  };
  for (const double way : {-0.4, 0.6}) {
    const ZavBody* expected = solid(10 + way);
    const auto move = Move(solid(10), {20, 15, 10}, By(0, 0, way));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(expected), FaceCount(expected), 1e-3)) << way;
  }
}

// A bore near the corner has cut away where the round met the side: it still follows that.
TEST_F(RoundsBesideEdits, FollowASideFromWhichABoreHasPartedThem) {
  const auto solid = [&](double left) {
    const ZavBody* block = scene.Filleted(scene.Block({left, 0, 0}, {40, 30, 10}), {{left, 0, 5}}, 4);
    return scene.Drilled(block, {{1.5, 4, 2.2}});
  };
  for (const double way : {-0.3, 0.2}) {
    const ZavBody* expected = solid(way);
    const auto move = Move(solid(0), {0, 20, 5}, By(way, 0));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(expected), FaceCount(expected), 1e-4)) << way;
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
  }
}

TEST_F(RoundsBesideEdits, ArePartedByABoreThatTheSideGetsTo) {
  const auto solid = [&](double right) {
    const ZavBody* block = scene.Filleted(scene.Block(right, 30, 10), {{right, 0, 5}}, 5);
    return scene.Drilled(block, {{37.8, 5.4, 0.8}});
  };
  const ZavBody* expected = solid(38.1);
  const auto move = Move(solid(40), {40, 20, 5}, By(-1.9, 0));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(expected), FaceCount(expected), 1e-4));
  EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
}

// A notch beside a rib parts the rounded rim above a side: the piece beyond them still belongs to it.
TEST_F(RoundsBesideEdits, FollowASideInPieces) {
  const auto solid = [&](double side) {
    const ZavBody* block =
        Rounded(scene.Block({-20, -12, 0}, {side, 12, 10}),
                {{{side, 0, 10}, 2.5}, {{-20, 0, 10}, 2.5}, {{-6, -12, 10}, 2.5}, {{-6, 12, 10}, 2.5}});
    return scene.Cut(scene.Joined(block, scene.Block({4.5, 8, 2}, {16, 11, 9.6})),
                     scene.Block({5, 7, 6.4}, {30, 8.7, 99}));
  };
  const ZavBody* expected = solid(8.22);
  const auto move = Move(solid(8), {8, 4, 3}, By(0.22, 0));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(expected), FaceCount(expected), 1e-4));
  EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
}

// A letter and a groove were cut into a rounded edge, and a post stands at it. As the edge moves on past them, the
// round runs on below, and closes behind the post.
TEST_F(RoundsBesideEdits, RunOnPastWhatPartsThem) {
  const auto rounded = [&](double front, double top) {
    return scene.Filleted(scene.Block({0, front, 0}, {60, 40, top}), {{30, front, top}}, 2.6);
  };
  const auto passes = [&](const ZavBody* before, const ZavMathPoint& face, const ZavMathTransformation& way,
                          const ZavBody* after) {
    const auto move = Move(const_cast<ZavBody*>(before), face, way);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(after), FaceCount(after)));
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
  };
  const ZavBody* letter =
      scene.Joined(scene.Block({14, 2, 14.6}, {20, 3.5, 20}), scene.Block({14, 2, 14.6}, {15.5, 10, 20}));
  passes(scene.Cut(rounded(0, 15), letter), {5, 0, 5}, ZavMathTransformation(ZavMathVector(0, 2.4, 0)),
         scene.Cut(rounded(2.4, 15), letter));
  const ZavBody* groove = scene.Block({14, -1, 9}, {41, 32, 20});
  passes(scene.Cut(rounded(0, 15), groove), {5, 20, 15}, Up(-5), scene.Cut(rounded(0, 10), groove));
  const ZavBody* post = scene.Cylinder(36, -0.4, 1.04, 11.1, 3);
  passes(scene.Joined(rounded(0, 15), post), {5, 20, 15}, Up(0.3), scene.Joined(rounded(0, 15.3), post));
}

// Put back after the edit, the round in the corner of the pocket rolled over the border of the hole and cut in too
// deep.
TEST_F(RoundsBesideEdits, AreCutByAHoleThatAPocketGetsTo) {
  const auto solid = [&](double y) {
    const ZavBody* pocket = scene.Cut(scene.Block(80, 80, 20), scene.Block({20, y, 12}, {60, y + 24, 21}));
    return scene.Cut(scene.Filleted(pocket, {{40, y, 12}}, 1.5), scene.Cylinder(40, 50, 4, 22, -1));
  };
  for (const double y : {45.25, 45., 44.}) {
    SCOPED_TRACE(y);
    ZavBody* body = solid(10);
    ZavListPtrZavFace all, pocket;
    body->GetAllFaces(all);
    for (ZavFace* face : all) {
      const ZavMathPoint at = face->GetInnerPoint();
      if (at.GetX() > 19 && at.GetX() < 61 && at.GetY() > 9 && at.GetY() < 35 && at.GetZ() > 11 && at.GetZ() < 19.5)
        pocket.Append(face);
    }
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, pocket, By(0, y - 10));
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
    EXPECT_NEAR(Volume(move->GetResult()), Volume(solid(y)), 1e-3);
  }
}

// The feet of both pads get a corner where these touch now: each alone would run up the other's.
TEST_F(RoundsBesideEdits, MeetAtTheFeetOfTwoPadsThatTouchNow) {
  const auto pads = [&](double x) {
    ZavBody* low = scene.Joined(scene.Block(100, 60, 10), scene.Block({15, 20, 5}, {x, 40, 25}));
    ZavBody* both = scene.Joined(low, scene.Block({60, 15, 5}, {85, 45, 35}));
    const bool touch = x == 60;
    std::vector<EdgeAt> feet{{15, 30, 10}, {30, 20, 10}, {30, 40, 10}, {70, 15, 10}, {70, 45, 10}, {85, 30, 10}};
    for (const double y : touch ? std::vector{17., 43.} : std::vector{30.}) feet.push_back({60, y, 10});
    if (!touch) feet.push_back({x, 30, 10});
    return scene.Filleted(both, feet, 1);
  };
  ZavBody *body = pads(40), *wanted = pads(60);
  const ZavBody* result = Run(*Move(body, {40, 30, 18}, By(20, 0)));
  ASSERT_TRUE(result);
  EXPECT_TRUE(IsSolid(result, Volume(wanted), FaceCount(wanted)));
}

// By as much as it is thick behind the round, so that its back gets to where that began.
TEST_F(RoundsBesideEdits, AreThoseOfARibThatMovesAsAWhole) {
  const auto rib = [&](double x) {
    ZavBody* both = scene.Joined(scene.Block(100, 60, 10), scene.Block({x, 0, 5}, {x + 3, 60, 30}));
    return scene.Filleted(both, {{x + 3, 30, 30}}, 1);
  };
  ZavBody *body = rib(40), *wanted = rib(42);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(
      &scene.factory, &scene.topData, body, {FaceAt(body, {40, 30, 20}), FaceAt(body, {43, 30, 20})}, By(2, 0));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
}

// Also where a round surface would be divided that nothing stands on yet.
TEST_F(RoundsBesideEdits, GoAroundAHollowShaftWithTheirCrossHole) {
  const auto rod = [&](const gp_Ax2& axis, double radius, double length) {
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(axis, radius, length).Solid());
  };
  ZavBody* shaft = scene.Cut(scene.Cylinder(0, 0, 20, 80), scene.Cylinder(0, 0, 8, 100, -10));
  ZavBody* drilled = scene.Cut(shaft, rod(gp_Ax2({-50, 0, 40}, gp::DX()), 2, 100));
  const double out = std::sqrt(396);
  ZavBody* body = scene.Filleted(drilled, {{out, 2, 40}, {out, -2, 40}, {-out, 2, 40}, {-out, -2, 40}}, 0.5);
  ZavListPtrZavFace all, own;
  body->GetAllFaces(all);
  for (ZavFace* face : all)
    if (const double height = face->GetInnerPoint().GetZ(); face->GetArea() < 200 && height > 30 && height < 50)
      own.Append(face);
  for (const double degrees : {45, 85}) {
    SCOPED_TRACE(degrees);
    const ZavMathTransformation turn(ZavMathLine({0, 0, 0}, {0, 0, 1}), degrees * ZavDegreeToRadian);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, own, turn);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(body), FaceCount(body), 0.01));
    EXPECT_EQ(move->GetLastWarningText(), "");
  }
}

// The rounds that lead from the ribs into the boss lead on to its foot, and to the plate below.
TEST_F(RoundsBesideEdits, LetAllRibsAroundABossGetHigher) {
  const auto boss = [&](double height) {
    ZavBody* solid = scene.Joined(scene.Block({-50, -50, 0}, {50, 50, 10}), scene.Cone(0, 0, 12, 11, 30, 5));
    solid = scene.Joined(solid, scene.Block({-30, -2.5, 5}, {30, 2.5, height}));
    solid = scene.Joined(solid, scene.Block({-2.5, -30, 5}, {2.5, 30, height}));
    std::vector<EdgeAt> uprights, feet{{30, 0, 10}, {-30, 0, 10}, {0, 30, 10}, {0, -30, 10}};
    for (const double x : {-1, 1})
      for (const double y : {-1, 1}) {
        uprights.insert(uprights.end(), {{11.4 * x, 2.5 * y, 17}, {2.5 * x, 11.4 * y, 17}});
        feet.push_back({8.4 * x, 8.4 * y, 10});
      }
    return scene.Filleted(scene.Filleted(solid, uprights, 1.5), feet, 2);
  };
  ZavBody* body = boss(24);
  const ZavListPtrZavFace tops{FaceAt(body, {24, 0, 24}), FaceAt(body, {-24, 0, 24}), FaceAt(body, {0, 24, 24}),
                               FaceAt(body, {0, -24, 24})};
  const auto up = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, tops, Up(2));
  EXPECT_TRUE(IsSolid(Run(*up), Volume(boss(26)), FaceCount(body), 0.1));
}

// The rounds of the pad are offset with it, so that they get wider, and what stands on the plate is in their way.
TEST_F(RoundsBesideEdits, OfAHoleOrStudGoUpWithAPadThatGrowsAroundIt) {
  const auto pad = [&](bool isStud, double more) {
    const double x = 60 + more, y = 35 + more, top = more > 13 ? 20 : 10;
    ZavBody* block = scene.Block({40 - more, 25 - more, 5}, {x, y, 20});
    ZavBody* round =
        scene.Filleted(block, {{40 - more, 25 - more, 9}, {40 - more, y, 9}, {x, 25 - more, 9}, {x, y, 9}}, 2 + more);
    ZavBody* plate = scene.Joined(scene.Block(100, 60, 10), round);
    ZavBody* whole =
        isStud ? scene.Joined(plate, scene.Cylinder(70, 30, 3, 20, 5)) : scene.Drilled(plate, {{70, 30, 3}});
    return scene.Filleted(whole, {{70, 33, top}, {70, 27, top}}, 1);
  };
  for (const bool isStud : {false, true}) {
    ZavBody *body = pad(isStud, 0), *wanted = pad(isStud, 16);
    ZavListPtrZavFace sides{FaceAt(body, {40, 30, 15}), FaceAt(body, {60, 30, 15}), FaceAt(body, {50, 25, 15}),
                            FaceAt(body, {50, 35, 15})};
    for (const double x : {40.6, 59.4})
      for (const double y : {25.6, 34.4}) sides.Append(FaceAt(body, {x, y, 15}));
    const auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, sides, 16);
    EXPECT_TRUE(IsSolid(Run(*offset), Volume(wanted), FaceCount(wanted))) << (isStud ? "stud" : "hole");
  }
}

// A hole that breaks out of a rounded corner leaves a piece of it at each side.
TEST_F(RoundsBesideEdits, StayOneWhereSomethingPartsThem) {
  const auto plate = [&](double longer, double radius, double hole = 3) {
    ZavBody* body = scene.Block({-longer, 0, 0}, {100, 60, 10});
    if (radius > 0) body = scene.Filleted(body, {{-longer, 0, 5}}, radius);
    return scene.Cut(body, scene.Cylinder(4, 4, hole, 20, -1));
  };
  ZavBody* parted = plate(0, 15);
  const ZavMathPoint piece(15 * (1 - std::cos(0.2)), 15 * (1 - std::sin(0.2)), 5);
  for (const double by : {-1, 1, 3}) {
    SCOPED_TRACE(by);
    const auto move = Move(parted, {0, 45, 5}, By(-by, 0));
    EXPECT_NEAR(Volume(Run(*move)), Volume(plate(by, 15)), 0.01);
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
  }
  const EdgeAt edge{piece.GetX(), piece.GetY(), piece.GetZ()};
  EXPECT_NEAR(Volume(WithRadius(parted, edge, 12)), Volume(plate(0, 12)), 0.01);
  const auto sawn = [&](double radius) { return scene.Cut(plate(0, radius), scene.Block({-1, -1, -1}, {8, 8, 20})); };
  EXPECT_NEAR(Volume(Without(sawn(15), edge)), Volume(sawn(0)), 0.01);
}

// Where a trench and a hole cut an upright round off from its front side, some of that comes to light beside them as
// the end moves, or goes.
TEST_F(RoundsBesideEdits, ReachTheirSidesAgainBesideATrench) {
  const auto block = [&](double length) {
    const ZavBody* round = scene.Filleted(scene.Block(length, 40, 20), {{length, 0, 10}}, 8);
    const ZavBody* open = scene.Cut(round, scene.Block({40, -1, 10}, {52.2, 41, 21}));
    return scene.Cut(open, scene.Cylinder(52, 1, 3, 40, -1));
  };
  for (const double length : {57, 66}) {
    const auto move = Move(block(60), {60, 30, 5}, By(length - 60, 0));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(block(length)), FaceCount(block(length)))) << length;
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
  }
}
