// Where their own sides, corners and sizes change.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRepTools.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopoDS.hxx>
#include <array>
#include <cmath>
#include <numbers>

#include "CombineKernel.h"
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

TEST_F(RoundsBesideEdits, KeepTheirSizeWhenOneOfThemGetsAnother) {
  const struct {
    std::vector<RoundedEdge> rounds;
    size_t which;
    double radius;
  } cases[] = {{{{Front, 3}, {Left, 6}}, 1, 2},
               {{{Upright, 8}, {Front, 3}, {Right, 5}}, 2, 7},
               {{{Upright, 8}, {Front, 3}, {Right, 5}}, 0, 4},
               // Those of 3 come off together and would return before the others.
               {{{Upright, 5.4}, {Right, 3}, {Front, 3}, {Back, 3}, {{50, 0, 0}, 3}, {{50, 60, 0}, 3}}, 0, 3.5},
               {{{Upright, 5.4}, {Right, 3}, {Front, 3}, {Back, 3}, {{50, 0, 0}, 3}, {{100, 30, 0}, 3}}, 0, 1.2}};
  for (const auto& [rounds, which, radius] : cases) {
    SCOPED_TRACE(radius);
    std::vector<RoundedEdge> wanted = rounds;
    wanted[which].radius = radius;
    const ZavBody* result = WithRadius(Block(rounds), rounds[which].edge, radius);
    ASSERT_TRUE(result);
    EXPECT_TRUE(IsValid(result));
    EXPECT_NEAR(Volume(result), Volume(Block(wanted)), 1);
  }
}

// A large one runs over a small one, and around the corner there.
// No ball of the new size rolls around the upright: the rim goes on there in another form.
TEST_F(RoundsBesideEdits, GetWiderThanTheUprightThatTheyLeadAround) {
  const auto withRim = [&](double radius) {
    return Rounded(Block({{Upright, 2.9}}), {{Front, radius}, {Right, radius}});
  };
  EXPECT_NEAR(Volume(WithRadius(withRim(2.4), Front, 4.7)), Volume(withRim(4.7)), 1e-3);
}

TEST_F(RoundsBesideEdits, KeepTheirCornerWhereASideMovesFar) {
  const auto blockFrom = [&](double x) {
    return Rounded(Rounded(scene.Block({x, 0, 0}, {55.8, 51.6, 38.2}), {{{x, 51.6, 19}, 1.8}}),
                   {{{30, 51.6, 38.2}, 7}});
  };
  const auto move = Move(blockFrom(0), {0, 25, 15}, ZavMathTransformation(ZavMathVector(6.5, 0, 0)));
  EXPECT_NEAR(Volume(Run(*move)), Volume(blockFrom(6.5)), 0.1);
}

// Where the round of an outer edge ends in that of the step's inner one, the kernel puts a patch that fits roughly.
TEST_F(RoundsBesideEdits, KeepThePatchWhereTheyMeetAtTheFootOfAStep) {
  const auto steppedAt = [&](double z) {
    ZavBody* step = scene.Cut(scene.Block(60, 40, 25), scene.Block({30, 0, z}, {60, 40, 25}));
    return scene.Filleted(step, {{30, 20, z}, {30, 0, 20}}, 2);
  };
  for (const double down : {1., 1.4}) {
    const auto move = Move(steppedAt(12), {45, 20, 12}, Up(-down));
    EXPECT_NEAR(Volume(Run(*move)), Volume(steppedAt(12 - down)), 1e-3) << down;
  }
}

TEST_F(RoundsBesideEdits, LeaveASharpEdgeWhereOneGoes) {
  for (const auto& [rounds, which] :
       {std::pair(std::vector<RoundedEdge>{{Upright, 8}, {Front, 3}, {Right, 5}}, 2),
        std::pair(std::vector<RoundedEdge>{{Front, 3}, {Right, 5}, {Back, 4}, {Left, 6}}, 1)}) {
    std::vector<RoundedEdge> wanted = rounds;
    wanted.erase(wanted.begin() + which);
    const ZavBody* result = Without(Block(rounds), rounds[which].edge);
    ASSERT_TRUE(result);
    EXPECT_NEAR(Volume(result), Volume(Block(wanted)), 0.01);
  }
}

// On both sides of a ledge the same: none of them runs on beyond the flat side that it ends at.
TEST_F(RoundsBesideEdits, MeetAlikeOnBothSidesWhereALedgeGoes) {
  const auto rounded = [&](const ZavBody* solid, double back) {
    return Rounded(solid, {{{0, 0, 20}, 2.6},
                           {{112, 0, 20}, 2.6},
                           {{0, 70, back / 2}, 2.6},
                           {{112, 70, back / 2}, 2.6},
                           {{0, 4, 47}, 1.9},
                           {{112, 4, 47}, 1.9}});
  };
  ZavBody* block = scene.Block(112, 70, 47);
  ZavBody* ledge = rounded(scene.Cut(block, scene.Block({-1, 6, 32}, {113, 71, 48})), 32);
  const auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, ledge,
                                                    {FaceAt(ledge, {56, 40, 32}), FaceAt(ledge, {56, 6, 40})});
  EXPECT_TRUE(IsSolid(Run(*erase), Volume(rounded(block, 47)), 12, 0.5));
}

// The bevel around a pocket turns sharply where the round goes, and its corner gets into the round outside.
TEST_F(RoundsBesideEdits, AreCutByTheCornerThatAnotherLeaves) {
  const ZavBody* block = Rounded(Rounded(scene.Block(100, 60, 40), {{{0, 0, 20}, 10}}), {{Front, 1}});
  const auto pocketed = [&](double round) {
    ZavBody *hole = scene.Block({4.3, 4.3, 20}, {80, 50, 39.5}), *mouth = scene.Block({3.3, 3.3, 39}, {81, 51, 42});
    if (round > 0) hole = scene.Filleted(hole, {{4.3, 4.3, 30}}, round);
    if (round > 0) mouth = scene.Filleted(mouth, {{3.3, 3.3, 40}}, round + 1);
    const std::vector<EdgeAt> bottom{{40, 3.3, 39}, {81, 30, 39}, {40, 51, 39}, {3.3, 30, 39}};
    return scene.Cut(block, scene.Joined(hole, scene.Chamfered(mouth, bottom, 1)));
  };
  const double round = 4.3 + 3 * (1 - std::numbers::sqrt2 / 2);
  EXPECT_TRUE(IsSolid(Without(pocketed(3), {round, round, 30}), Volume(pocketed(0)), FaceCount(pocketed(0))));
}

// The kernel cannot build them again around something that is cut less deep than they are wide.
TEST_F(RoundsBesideEdits, FollowAShaftThatGetsThicker) {
  const auto shaft = [&](double radius) {
    ZavBody* rounded = scene.Filleted(scene.Cylinder(0, 0, radius, 30), {{0, radius, 30}, {0, -radius, 30}}, 4);
    return scene.Cut(rounded, scene.Block({0, -3, 28}, {99, 3, 31}));
  };
  ZavBody* body = shaft(15);
  for (const double by : {1., -2.}) {
    const auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body,
                                                           {FaceAt(body, {0, 15, 9}), FaceAt(body, {0, -15, 9})});
    offset->SetThicknessValue(by);
    EXPECT_NEAR(Volume(Run(*offset)), Volume(shaft(15 + by)), 0.01);
  }
}

// The corner where unequal rounds meet is a free form. It is not as long as the way that it goes.
TEST_F(RoundsBesideEdits, GoFarAlongWithALeaningSide) {
  const auto leaning = [&](double front) {
    ZavBody* block = scene.Block({0, front, 0}, {100, 60, 40});
    return Rounded(Leaned(scene, block, {{50, front, 20}}, {50, 30, 0}, 5),
                   {{{0, 30, 0}, 5.2}, {{0, front + 1.7, 20}, 4.8}, {{50, front, 0}, 4.8}});
  };
  const auto move = Move(leaning(0), {50, 1.7, 20}, By(0, 9));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(leaning(9)), FaceCount(leaning(9))));
}

// Whatever line it turns about, also the one through the only two corners of its border.
TEST_F(RoundsBesideEdits, GoAlongWithTheEndOfAPinThatTurns) {
  ZavBody* pin = scene.Filleted(scene.Cylinder(0, 0, 9, 24), {{0, 9, 24}, {0, -9, 24}}, 0.5);
  for (const ZavMathVector& axis : {ZavMathVector(1, 0, 0), ZavMathVector(0, 1, 0)}) {
    const auto turn =
        Move(pin, {1, 1, 24}, ZavMathTransformation(ZavMathLine({0, 0, 24}, axis), std::numbers::pi / 60));
    EXPECT_TRUE(IsSolid(Run(*turn), 6104.248, FaceCount(pin)));
  }
}

// The one along the hollow side is a free form while the top leans, and that along the other side is none.
TEST_F(RoundsBesideEdits, KeepTheirRadiusWhereTheTopLeansAndComesBack) {
  const TopoDS_Shape hollow = BRepPrimAPI_MakeCylinder(gp_Ax2({-1, -3, 6}, gp::DX()), 5.5, 30).Shape();
  const ZavBody* block = scene.Cut(scene.Block(20, 40, 10), ZavBodyOf(scene.factory, hollow));
  for (const bool hasOther : {false, true}) {
    ZavBody* round = scene.Filleted(block, {{10, 0.775, 10}}, 1);
    if (hasOther) round = scene.Filleted(round, {{10, 40, 10}}, 2);
    ZavBody* body = round;
    for (const double angle : {0.01, -0.01})
      body = Run(*Move(body, {10, 25, 10}, ZavMathTransformation(ZavMathLine({10, 25, 10}, {0, 1, 0}), angle)));
    EXPECT_TRUE(IsSolid(body, Volume(round), FaceCount(round)));
    const gp_Pnt ball(19.5, std::sqrt(6.5 * 6.5 - 3 * 3) - 3, 9);  // near its end
    const gp_Vec out = gp_Vec(ball, gp_Pnt(19.5, -3, 6)).Normalized() + gp_Vec(0, 0, 1);
    const TopoDS_Vertex onRound = BRepBuilderAPI_MakeVertex(ball.Translated(out.Normalized()));
    EXPECT_LT(BRepExtrema_DistShapeShape(onRound, ZavShapeOf(*body)).Value(), 1e-3) << hasOther;
  }
}

// The corners of a lofted post look like rounds whose radius changes; they go on along it, and nothing is lost.
TEST_F(RoundsBesideEdits, EndWhereThePlateOfALoftedPostIs) {
  BRepOffsetAPI_ThruSections loft(true);
  for (const auto& [x, y, z, radius] : {std::array{16., 12., 5., 4.}, {12., 9., 40., 3.}, {14., 10., 80., 3.5}}) {
    const ZavBody* section = scene.Filleted(scene.Block({-x, -y, 0}, {x, y, z}),
                                            {{x, y, z / 2}, {-x, y, z / 2}, {x, -y, z / 2}, {-x, -y, z / 2}}, radius);
    loft.AddWire(BRepTools::OuterWire(TopoDS::Face(ZavShapeOf(*FaceAt(section, {0, 0, z})))));
  }
  const ZavBody* post = ZavBodyOf(scene.factory, loft.Shape());
  ZavBody* solid = scene.Joined(post, scene.Block({-30, -30, 0}, {30, 30, 10}));
  const auto move = Move(solid, {25, 25, 10}, By(0, 0, 0.3));
  EXPECT_TRUE(
      IsSolid(Run(*move), Volume(scene.Joined(post, scene.Block({-30, -30, 0}, {30, 30, 10.3}))), FaceCount(solid)));
  EXPECT_FALSE(move->GetLastWarning());
}

// A plate gets just as thick as its rounds are high together.
TEST_F(RoundsBesideEdits, UseUpTheWallBelowThem) {
  const double corner = 1 - M_PI / 4;
  const struct {
    std::vector<RoundedEdge> rounds;
    double thickness;
    int faces;
  } cases[] = {{{{Front, 10}}, 10, 6}, {{{Front, 3}, {{50, 0, 0}, 2}}, 5, 7}};
  for (const auto& [rounds, thickness, faces] : cases) {
    ZavBody* body = Block(rounds);
    const auto op = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body,
                                                       {FaceAt(body, {50, 31, 40})}, thickness - 40);
    double volume = 6000 * thickness;
    for (const RoundedEdge& round : rounds) volume -= 100 * corner * round.radius * round.radius;
    EXPECT_TRUE(IsSolid(Run(*op), volume, faces)) << thickness;
    EXPECT_EQ(op->GetLastWarning(), nullptr) << op->GetLastWarningText();
    const auto move = Move(body, {50, 31, 40}, By(0, 0, thickness - 40));
    EXPECT_TRUE(IsSolid(Run(*move), volume, faces)) << thickness;
  }
}

// The outer round of a bend ends level with the lower edge of the longer wall above it, and rises beyond that. The wall
// stays as it is: a step is left.
TEST_F(RoundsBesideEdits, PassAnEdgeThatStaysSharp) {
  const ZavBody* bend = scene.Joined(scene.Block({0, -5, 0}, {10, 3, 1}), scene.Block({0, 2, 0}, {10, 3, 10}));
  const ZavBody* sheet = scene.Joined(bend, scene.Block({10, 2, 1.9}, {20, 3, 10}));
  ZavBody* body = Rounded(sheet, {{{5, 3, 0}, 1.9}, {{5, 2, 1}, 0.9}});
  for (const double by : {0.08, 0.6}) {
    const auto move = Move(body, {5, -3, 0}, By(0, 0, by));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(body) - 10 * 8 * by, FaceCount(body) + 1, 1e-9)) << by;
  }
}

TEST_F(RoundsBesideEdits, GetPastAPartingLineAllAround) {
  const double lean = std::atan(0.4 / 6) / ZavDegreeToRadian;
  ZavBody* lower =
      Leaned(scene, scene.Block(30, 20, 6), {{15, 0, 3}, {15, 20, 3}, {0, 10, 3}, {30, 10, 3}}, {15, 10, 6}, -lean);
  ZavBody* part = scene.Joined(lower, scene.Block({0, 0, 6}, {30, 20, 7.05}));
  const std::tuple<std::vector<EdgeAt>, double> cases[] = {
      {{{15, 0, 7.05}}, 4044.6764}, {{{15, 0, 7.05}, {15, 20, 7.05}, {0, 10, 7.05}, {30, 10, 7.05}}, 4029.6611}};
  for (const auto& [edges, volume] : cases) {
    const auto move = Move(scene.Filleted(part, edges, 1), {15, 12, 7.05}, By(0, 0, -0.1));
    EXPECT_TRUE(IsSolid(Run(*move), volume, 10));
  }
}

// The eye follows the side of its lever, and its rim gets longer with it: nothing is lost.
TEST_F(RoundsBesideEdits, GetLongerAroundAnEyeThatFollows) {
  const auto lever = [&](double side) {
    const double middle = (side - 10) / 2, radius = (side + 10) / 2;
    const ZavBody* eye = scene.Cylinder(0, middle, radius, 30);
    return scene.Filleted(scene.Joined(eye, scene.Block({0, -10, 0}, {60, side, 10})), {{0, -10, 30}, {0, side, 30}},
                          2);
  };
  const auto move = Move(lever(10), {30, 10, 5}, By(0, 1));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(lever(11)), FaceCount(lever(11))));
  EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
}

// All of a pocket moves, so that nothing of it has to be built again.
TEST_F(RoundsBesideEdits, GoAlongWithTheirPocketAsTheyAre) {
  ZavBody* pocketed = scene.Cut(scene.Block(100, 60, 40), scene.Cylinder(50, 30, 10, 30, 20));
  ZavBody* body = scene.Recognised(scene.Filleted(pocketed, {{57.07, 37.07, 20}}, 3));
  ZavListPtrZavFace all, pocket;
  body->GetAllFaces(all);
  for (ZavFace* face : all)
    if (face->GetBoundingBox().GetDiagonal() < 40) pocket.Append(face);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, pocket, By(7, 0));
  const ZavBody* result = Run(*move);
  ASSERT_TRUE(IsSolid(result, Volume(body), FaceCount(body)));
  EXPECT_EQ(FaceAt(result, {66.121, 30, 20.879})->GetSurface()->GetCanonicalType(), ZavTypeId_Torus);
}

// Around its mouth the corners are no exact tori, so that these come off and return.
TEST_F(RoundsBesideEdits, ReturnAroundAPocketOfLeaningWalls) {
  const double lean = 20 * std::tan(2.6 * std::numbers::pi / 180);
  const TopoDS_Shape form =
      BRepPrimAPI_MakeWedge(gp_Ax2({30, 20, 25}, gp::DX(), gp::DY()), 20, 20, 40, -lean, -lean, 20 + lean, 40 + lean);
  ZavBody* pocketed = scene.Cut(scene.Block(100, 60, 40), ZavBodyOf(scene.factory, form));
  pocketed = scene.Filleted(pocketed, {{30, 20, 32}, {70, 20, 32}, {30, 40, 32}, {70, 40, 32}}, 3.1);
  ZavBody* body = scene.Filleted(scene.Filleted(pocketed, {{50, 20, 25}}, 2.7), {{50, 19.3, 40}}, 2.4);
  ZavListPtrZavFace all, pocket;
  body->GetAllFaces(all);
  for (ZavFace* face : all)
    if (ZavMathBox({1, 1, 1}, {99, 59, 39.5}).IsContaining(face->GetBoundingBox())) pocket.Append(face);
  ASSERT_EQ(pocket.Size(), 17);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, pocket, By(1.2, 0));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(body), FaceCount(body), 0.5));
}

// The underside of a flange would get above its top.
TEST_F(RoundsBesideEdits, AreNotTakenFromAWallThatAFaceWouldGoThrough) {
  ZavBody* bracket = scene.Joined(scene.Block(40, 26, 2), scene.Block({-2, 0, 1}, {0, 26, 30}));
  const auto move = Move(scene.Filleted(bracket, {{0, 13, 2}}, 1), {20, 13, 0}, By(0, 0, 5));
  move->SetDRepBehavior(&scene.behavior);
  EXPECT_NE(move->Run(), 0);
}

// A boss gets too narrow for some of its rounds; its upright edges stay sharp, and the other boss keeps all.
TEST_F(RoundsBesideEdits, GoWithAWarningWhereTheyHaveNoRoom) {
  const auto withBoss = [&](double x, double width) {
    const double left = x + 20, right = left + width, middle = left + width / 2;
    return Rounded(scene.Joined(scene.Block({x, 0, 0}, {x + 60, 60, 20}), scene.Block({left, 20, 20}, {right, 40, 40})),
                   {{{middle, 20, 40}, 3}, {{right, 30, 40}, 3}, {{middle, 40, 40}, 3}, {{left, 30, 40}, 3}});
  };
  ZavBody* both = scene.Glued({withBoss(0, 20), withBoss(100, 20)});
  const auto move = Move(both, {40, 30, 28}, By(-15, 0));
  move->AppendOtherTransformation({FaceAt(both, {140, 30, 28})}, By(2, 0));
  const ZavBody* result = Run(*move);
  ASSERT_TRUE(result);
  EXPECT_TRUE(move->GetLastWarning() && !move->GetLastWarningCells().IsEmpty());
  for (const double x : {20., 25.})
    for (const double y : {20., 40.}) {
      const ZavMathPoint corner(x, y, 30);
      EXPECT_EQ(result->Locate(corner), 0) << "a sharp edge is rounded";
    }
}

// A plate or disc gets too thin for the rounds on both of its rims. They must not cut each other, further in.
TEST_F(RoundsBesideEdits, LeaveTheRimWhereAPlateGetsTooThinForThem) {
  const auto leavesTheRim = [&](auto edit, double volume, int faces) {
    EXPECT_TRUE(IsSolid(Run(*edit), volume, faces));
    ASSERT_TRUE(edit->GetLastWarning());
    EXPECT_EQ(edit->GetLastWarning()->GetKey(), "TopOpInWarningRedoFeatureLost_WNG_8807");
  };
  ZavBody* plate = scene.Filleted(scene.Block(60, 40, 12), {{30, 0, 0}, {30, 0, 12}}, 5);
  ZavBody* disc = scene.Filleted(scene.Cylinder(0, 20, 10, 12), {{0, 30, 0}, {0, 30, 12}}, 5);
  const ZavMathPoint top(3, 20, 12);
  for (const double by : {-8., -9.}) leavesTheRim(Move(plate, top, Up(by)), 60 * 40 * (12 + by), 6);
  leavesTheRim(Move(disc, top, Up(-9)), std::numbers::pi * 100 * 3, 4);
  leavesTheRim(ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, plate, {FaceAt(plate, top)}, -8),
               60 * 40 * 4, 6);
}

// Rounds at the head and the foot of a step, with nothing of its wall between them: when the ground sinks, they must
// not cut in below the head.
TEST_F(RoundsBesideEdits, LeaveAWallWhereTheirStepGetsHigher) {
  constexpr double Height = 20, Radius = 5;
  ZavBody* step = scene.Joined(scene.Block(60, 10, Height), scene.Block({0, 10, 0}, {25, 20, Height}));
  step = scene.Joined(step, scene.Block({25, 10, 0}, {30, 15, Height}));
  step = scene.Joined(step, scene.Cylinder(25, 15, Radius, Height));
  step =
      scene.Joined(step, scene.Cut(scene.Block({30, 10, 0}, {35, 15, Height}), scene.Cylinder(35, 15, Radius, Height)));
  const auto sink = Move(step, {50, 10, 10}, By(0, -1));
  sink->SetDRepBehavior(&scene.behavior);
  if (sink->Run() != 0) return;  // with a reason
  EXPECT_NEAR(Volume(sink->GetResult()), Volume(step) - 30 * Height, 1e-3);
}

// Who picks a boss may pick some of its rounds as well, also those that touch none of its sides.
TEST_F(RoundsBesideEdits, MayBePickedWithWhatTheyStandAround) {
  const ZavBody* plate = scene.Joined(scene.Block(100, 60, 10), scene.Block({30, 20, 9}, {60, 40, 25}));
  plate = scene.Filleted(plate, {{30, 20, 18}, {60, 20, 18}, {30, 40, 18}, {60, 40, 18}}, 3);
  ZavBody* body = scene.Filleted(plate, {{45, 20, 10}}, 2);
  const ZavListPtrZavFace boss{FaceAt(body, {30, 30, 18}), FaceAt(body, {60, 30, 18}),
                               FaceAt(body, {45, 20, 18}), FaceAt(body, {45, 40, 18}),
                               FaceAt(body, {45, 30, 25}), FaceAt(body, {30.5, 20.5, 10.6})};
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, boss, By(5, 3));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(body), FaceCount(body)));
}

// A pad is narrower than the foot of its boss, so that the round there runs along its borders.
TEST_F(RoundsBesideEdits, RunAlongTheBordersOfANarrowPad) {
  const auto solid = [&](double radius) {
    ZavBody* boss = scene.Joined(scene.Block({-30, -14, 0}, {30, 14, 10}), scene.Cylinder(0, 0, radius, 30));
    return scene.Filleted(boss, {{0, radius, 10}, {0, -radius, 10}}, 2.5);
  };
  ZavBody* body = solid(12);
  const auto op = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body,
                                                     ZavListPtrZavFace{FaceAt(body, {12, 0, 25})}, -1);
  EXPECT_NEAR(Volume(Run(*op)), Volume(solid(11)), 0.01);
}

// A step beside the top is no notch in it: it stays where it is when the top sinks past it, with a bevel or round, too.
TEST_F(RoundsBesideEdits, LeaveTheStepThatTheirTopSinksPast) {
  for (const bool isRound : {true, false})
    for (const auto& [x, y] : {std::pair(20, 21), {30, 8}}) {
      const ZavBody* block = scene.Block(40, 20, 10);
      block = isRound ? scene.Filleted(block, {{20, 0, 10}}, 0.5) : scene.Chamfered(block, {{20, 0, 10}}, 0.5);
      ZavBody* stepped = scene.Cut(block, scene.Block({double(x), -1, 9}, {41, double(y), 11}));
      const auto move = Move(stepped, {5, 12, 10}, Up(-3));
      const double top = 40 * 20 - (40 - x) * std::min(y, 20);
      EXPECT_TRUE(IsSolid(Run(*move), Volume(stepped) - 3 * top, FaceCount(stepped))) << x;
    }
}

// A pad or the side of a notch that gets flush with the side of its plate has no foot or corner there any more; the
// others stay as they are.
TEST_F(RoundsBesideEdits, StayWhereASideGetsFlush) {
  const auto pad = [&](double x) {
    ZavBody* body = scene.Joined(scene.Block(100, 60, 10), scene.Block({30, 20, 10}, {x, 40, 30}));
    std::vector<EdgeAt> foot{{50, 20, 10}, {50, 40, 10}, {30, 30, 10}};
    if (x < 100) foot.push_back({x, 30, 10});
    return scene.Filleted(body, foot, 2);
  };
  const auto notched = [&](double x) {
    ZavBody* body = scene.Block(80, 40, 20);
    if (x < 80) body = scene.Cut(body, scene.Block({x, 20, -1}, {81, 41, 21}));
    std::vector<EdgeAt> uprights{{0, 0, 10}, {0, 40, 10}, {80, 0, 10}, {x, 40, 10}};
    if (x < 80) uprights.insert(uprights.end(), {{x, 20, 10}, {80, 20, 10}});
    return scene.Filleted(scene.Filleted(body, uprights, 4), {{30, 0, 20}}, 2);
  };
  for (const auto& [before, after, at, way] :
       {std::tuple{pad(60), pad(100), ZavMathPoint(60, 30, 20), 40.}, {notched(40), notched(80), {40, 30, 10}, 40.}}) {
    const auto op = Move(before, at, By(way, 0));
    EXPECT_TRUE(IsSolid(Run(*op), Volume(after), FaceCount(after)));
  }
}

// Of a stepped shaft, either part may get thinner than the other. The round stays between its sides, on what is an
// outer edge then, and a warning names it.
TEST_F(RoundsBesideEdits, StayBetweenTheirSidesWhereAStepTurnsOver) {
  const auto shaft = [&](double low, double high) {
    ZavBody* sharp = scene.Joined(scene.Cylinder(0, 0, low, 30), scene.Cylinder(0, 0, high, 25, 30));
    return scene.Filleted(sharp, {{high, 0, 30}, {-high, 0, 30}}, 1);
  };
  for (const auto& [face, by, wanted] :
       {std::tuple{ZavMathPoint(0, 20, 15), -12., shaft(8, 12)}, {ZavMathPoint(0, 12, 45), 12., shaft(20, 24)}}) {
    ZavBody* body = shaft(20, 12);
    const auto op = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, face)}, by);
    EXPECT_TRUE(IsSolid(Run(*op), Volume(wanted), FaceCount(wanted)));
    EXPECT_TRUE(op->GetLastWarning());
  }
}

// The upright round runs on smoothly into the one along the top, and from there the kernel would go on along the front.
TEST_F(RoundsBesideEdits, DoNotRunOnAlongTheEdgeThatALedgeLeaves) {
  const std::vector<RoundedEdge> rounds{{Upright, 2.3}, {Right, 2.3}};
  const ZavBody* ledge = scene.Cut(scene.Block(100, 60, 40), scene.Block({-1, -1, 35}, {101, 10, 41}));
  ZavBody* body = Rounded(Rounded(ledge, {{{100, 35, 40}, 2.3}}), {{{100, 0, 17.5}, 2.3}, {{50, 0, 35}, 1.4}});
  const auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body,
                                                    {FaceAt(body, {50, 6, 35}), FaceAt(body, {50, 10, 38})});
  const ZavBody* result = Run(*erase);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->Locate({50, 0, 40}), 0) << "a sharp edge is rounded";
  EXPECT_NEAR(Volume(result), Volume(Block(rounds)), 0.1);
}

// Two ribs part them. Both lose the wall that they leaned on, and find the wider mouth above it.
TEST_F(RoundsBesideEdits, LeanOnTheMouthThatTheirFloorRisesInto) {
  const auto withFloorAt = [&](double z, double radius) {
    const ZavBody* cup = scene.Cut(scene.Cylinder(0, 0, 20, 30), scene.Cylinder(0, 0, 12, 20, 10));
    cup = scene.Filleted(scene.Cut(cup, scene.Cone(0, 0, 12, 15, 15, 15)), {{0, 12, 15}, {0, -12, 15}}, 5);
    if (z > 10) cup = scene.Joined(cup, scene.Cylinder(0, 0, 17, z));
    for (const double x : {-17., 9.}) cup = scene.Joined(cup, scene.Block({x, -2, 5}, {x + 8, 2, 30}));
    return scene.Filleted(cup, {{0, radius, z}, {0, -radius, z}}, 1);
  };
  const auto raise = Move(withFloorAt(10, 12), {0, 0, 10}, Up(8));
  const ZavBody* result = Run(*raise);
  ASSERT_TRUE(result);
  EXPECT_EQ(raise->GetLastWarning(), nullptr) << raise->GetLastWarningText();
  EXPECT_NEAR(Volume(result), Volume(withFloorAt(18, 12.6)), 1e-2);
}

// A flat top ends in the rounds around it, with a small bevel between: that turns at the corners, and follows as one.
TEST_F(RoundsBesideEdits, StayBelowABevelThatFollowsTheTop) {
  const auto solid = [&](double top) {
    const ZavBody* sides = Rounded(scene.Block({0, 0, 0}, {60, 40, 20.8}),
                                   {{{0, 0, 10}, 5}, {{60, 0, 10}, 5}, {{0, 40, 10}, 5}, {{60, 40, 10}, 5}});
    const ZavBody* cut = scene.Cut(Rounded(sides, {{{30, 0, 20.8}, 3}}), scene.Block({-9, -9, top}, {99, 99, 99}));
    return scene.Chamfered(cut, {{30, 0, top}}, 0.12);
  };
  const ZavBody* expected = solid(20.12);
  const auto move = Move(solid(20), {30, 20, 20}, Up(0.12));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(expected), FaceCount(expected), 1e-2));
  EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
}

// The bent flap of a wider sheet gets thinner and as thick again: its bend stays smooth, and as tight as it was.
TEST_F(RoundsBesideEdits, StaySmoothWhereASheetGetsWiderBesideThem) {
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [x, y] :
       {std::pair(-30., 0.), {2., 0.}, {2 + 20 * std::sqrt(3.), 20.}, {30., 24.}, {0., 5.}, {-30., 5.}})
    outline.Add(gp_Pnt(x, y, 5));
  outline.Close();
  const TopoDS_Face section = BRepBuilderAPI_MakeFace(outline.Wire()).Face();
  const ZavBody* flap = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(section, gp_Vec(0, 0, 10)).Shape());
  const double radius = 2 / std::tan(std::numbers::pi / 12);  // so that the sheet gets wider where its bend begins
  ZavBody* const sheet = scene.Joined(Rounded(flap, {{{2, 0, 10}, radius}}), scene.Block({-30, 0, 0}, {0, 5, 20}));
  ZavBody* body = sheet;
  for (const double by : {0.1, -0.1}) {
    const double x = 20, y = (x - 2) / std::sqrt(3.) + (by < 0 ? 0.1 : 0) * 2 / std::sqrt(3.);
    const auto move = Move(body, {x, y, 10}, By(-by / 2, by * std::sqrt(3.) / 2));
    body = Run(*move);
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
  }
  EXPECT_TRUE(IsSolid(body, Volume(sheet), FaceCount(sheet)));
}

// The thin part of a step gets as thin as both rounds of its end, and as thick again, from below or from above: the
// wall between them, which stands on beside it, comes back, and they keep their radius.
TEST_F(RoundsBesideEdits, GetTheWallBetweenThemBack) {
  const auto step = [&](double bottom, double top) {
    const ZavBody* plates =
        scene.Joined(scene.Block({0, 0, bottom}, {40, 15, top}), scene.Block({0, 15, bottom}, {40, 30, 10}));
    return Rounded(plates, {{{40, 10, bottom}, 2}, {{40, 10, top}, 2}, {{40, 20, 10}, 2}});
  };
  const auto thinned = Move(step(0, 5), {20, 10, 0}, Up(1));
  ZavBody* const thin = Run(*thinned);
  for (const double from : {1., 5.}) {
    SCOPED_TRACE(from);
    const ZavBody* wanted = from == 1 ? step(0, 5) : step(1, 6);
    const auto move = Move(thin, {20, 10, from}, Up(from == 1 ? -1 : 1));
    const ZavBody* thick = Run(*move);
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
    EXPECT_TRUE(IsSolid(thick, Volume(wanted), FaceCount(wanted)));
    const auto offset =
        ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, thin, {FaceAt(thin, {20, 10, from})}, 1);
    EXPECT_TRUE(IsSolid(Run(*offset), Volume(wanted), FaceCount(wanted)));
  }
}

// A side moves to where the wall beside it has no room left between the rounds or bevels, and back. Nothing but these
// tells of that wall then; the round end of a slot and a roof look like two equal ones. Outlines run counterclockwise,
// and the place on the moved side is one that stays there.
TEST_F(RoundsBesideEdits, GetAWallBackOfWhichNothingWasLeft) {
  const auto ground = [&](double top) { return scene.Block(16, top, 4); };
  const auto pad = [&](double top) {
    return scene.Joined(scene.Block({0, -5, 0}, {30, 0, 4}), scene.Block({5, 0, 0}, {20, top, 4}));
  };
  const auto pocket = [&](double floor) {
    return scene.Cut(scene.Block(30, 20, 4), scene.Block({5, floor, -1}, {20, 21, 5}));
  };
  const auto slot = [&](double side) {
    return scene.Cut(scene.Block(30, 20, 4), scene.Block({5, 5, -1}, {20, side, 5}));
  };
  const struct {
    const char* name;
    std::function<ZavBody*(double)> make;
    double from, to, x;
    bool isTold;  // by the solid alone
  } cases[] = {
      {"unlike rounds",
       [&](double y) {
         return Rounded(ground(y), {{{16, 0, 2}, 3}, {{16, y, 2}, 1}});
       },
       6, 4, 8, true},
      {"one round",
       [&](double y) {
         return Rounded(ground(y), {{{16, 0, 2}, 4}});
       },
       6, 4, 8, true},
      {"at a foot",
       [&](double y) {
         return Rounded(pad(y), {{{20, 0, 2}, 3}});
       },
       6, 3, 12, true},
      {"in a pocket",
       [&](double y) {
         return Rounded(pocket(y), {{{20, y, 2}, 4}});
       },
       10, 16, 10, true},
      {"equal rounds",
       [&](double y) {
         return Rounded(ground(y), {{{16, 0, 2}, 2}, {{16, y, 2}, 2}});
       },
       6, 4, 8, false},
      {"equal rounds in a slot",
       [&](double y) {
         return Rounded(slot(y), {{{20, 5, 2}, 3}, {{20, y, 2}, 3}});
       },
       15, 11, 10, false},
      {"equal rounds at the end of a pad",
       [&](double y) {
         return Rounded(scene.Joined(scene.Block({-5, -10, -4}, {30, 20, 0}), scene.Block({5, 0, 0}, {20, y, 4})),
                        {{{20, 0, 2}, 2}, {{20, y, 2}, 2}});
       },
       12, 4, 10, false},
      {"equal rounds all around the top",
       [&](double y) {
         return Rounded(ground(y), {{{8, 0, 4}, 1.7}, {{8, y, 4}, 1.7}, {{0, y / 2, 4}, 1.7}, {{16, y / 2, 4}, 1.7}});
       },
       5.1, 3.4, 8, false},
      {"bevels",
       [&](double y) {
         return scene.Chamfered(scene.Chamfered(ground(y), {{16, 0, 2}}, 3), {{16, y, 2}}, 1);
       },
       6, 4, 8, false},
  };
  for (const auto& [name, make, from, to, x, isTold] : cases) {
    SCOPED_TRACE(name);
    const auto there = Move(make(from), {x, from, 2}, By(0, to - from));
    ZavBody* const narrow = Run(*there);
    ASSERT_TRUE(narrow);
    EXPECT_NEAR(Volume(narrow), Volume(make(to)), 1e-3);
    for (ZavBody* const start : {narrow, isTold ? make(to) : narrow}) {
      const auto back = Move(start, {x, to, 2}, By(0, from - to));
      EXPECT_TRUE(IsSolid(Run(*back), Volume(make(from)), FaceCount(make(from))));
      EXPECT_EQ(back->GetLastWarning(), nullptr) << back->GetLastWarningText();
    }
    if (isTold) continue;
    const double other = std::string(name).ends_with("slot") ? 5 : 0;
    const auto away = Move(narrow, {x, other, 2}, By(0, to - from));  // the wall opposite leaves as far
    EXPECT_TRUE(IsSolid(Run(*away), Volume(make(from)), FaceCount(make(from))));
    ZavListPtrZavFace all;
    narrow->GetAllFaces(all);
    const ZavMathTransformation twice(ZavMathPoint(), 2);
    const auto scaled = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, narrow, all, twice);
    const auto late = Move(Run(*scaled), {2 * x, 2 * to, 4}, By(0, 2 * (from - to)));
    EXPECT_TRUE(IsSolid(Run(*late), 8 * Volume(make(from)), FaceCount(make(from))));
  }
}

// Nothing is left of the end between two of them. One gets smaller, or goes.
TEST_F(RoundsBesideEdits, LeaveTheSideAgainThatTheyHaveUsedUp) {
  const auto ground = [&](double top) { return scene.Block(16, top, 4); };
  const auto narrowed = [&](ZavBody* wide) { return Run(*Move(wide, {8, 6, 2}, By(0, -2))); };
  const EdgeAt onRound{16 - 3 * (1 - std::sqrt(0.5)), 3 * (1 - std::sqrt(0.5)), 2}, onBevel{14.5, 1.5, 2};
  const RoundedEdge other{{16, 4, 2}, 1};
  ZavBody* const rounds = narrowed(Rounded(ground(6), {{{16, 0, 2}, 3}, {{16, 6, 2}, 1}}));
  const ZavBody* const smaller = Rounded(ground(4), {{{16, 0, 2}, 2}, other});
  EXPECT_TRUE(IsSolid(WithRadius(rounds, onRound, 2), Volume(smaller), FaceCount(smaller)));
  EXPECT_TRUE(IsSolid(Without(rounds, onRound), Volume(Rounded(ground(4), {other})), 7));
  ZavBody* const bevels = narrowed(scene.Chamfered(scene.Chamfered(ground(6), {{16, 0, 2}}, 3), {{16, 6, 2}}, 1));
  EXPECT_TRUE(IsSolid(Without(bevels, onBevel), Volume(scene.Chamfered(ground(4), {{16, 4, 2}}, 1)), 7));
}

// The upright of a corner is cut away: the ball of the corner is left between the two rounds of the rim.
TEST_F(RoundsBesideEdits, TakeTheBallAlongOnWhichTwoOfThemMeet) {
  const auto solid = [&](double height) {
    ZavBody* block = Rounded(scene.Block(40, 30, height), {{{20, 0, height}, 3}, {{0, 15, height}, 3}, {{0, 0, 5}, 3}});
    return scene.Cut(block, scene.Block({-1, -1, -1}, {12, 11, 18.5}));
  };
  for (const double way : {0.3, -0.3}) {
    const ZavBody* wanted = solid(20 + way);
    ZavBody* body = solid(20);
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {25, 20, 20})}, Up(way));
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(wanted), FaceCount(wanted)));
  }
}

// The slanted sides look like bevels of the old top.
TEST_F(RoundsBesideEdits, LetABarGoOnAtASlant) {
  ZavBody* bar = Block({{{0, 0, 20}, 4}, {{100, 0, 20}, 4}, {{0, 60, 20}, 4}, {{100, 60, 20}, 4}});
  const auto longer = ZavCreateRiloShapeTransformFaceOpe(
      &scene.factory, &scene.topData, bar, {FaceAt(bar, {50, 30, 40})}, By(5, 0, 10), ZavRiloShapeRevolPrismMode_Prism);
  EXPECT_TRUE(IsSolid(Run(*longer), Volume(bar) * 1.25, 16));
}

// The rounds of the mouth lie on the top, which stays, and get hardly anywhere.
TEST_F(RoundsBesideEdits, StayAtTheMouthOfAPocketThatTiltsALittle) {
  const ZavMathTransformation tilt(ZavMathLine({50, 30, 40}, {0.3, 1, 0}), 0.1 * ZavDegreeToRadian);
  ZavBody* pocket = scene.Cut(scene.Block(100, 60, 40), scene.Block({42, 25, 32}, {58, 35, 50}));
  ZavBody* body = scene.Filleted(pocket, {{50, 25, 40}, {50, 35, 40}, {42, 30, 40}, {58, 30, 40}}, 1);
  ZavListPtrZavFace all, own;
  body->GetAllFaces(all);
  for (ZavFace* face : all)
    if (const ZavMathPoint at = face->GetInnerPoint();
        std::hypot(at.GetX() - 50, at.GetY() - 30) < 12 && at.GetZ() > 31)
      if (face != FaceAt(body, {5, 5, 40})) own.Append(face);
  ASSERT_EQ(own.Size(), 9);
  const auto turn = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, own, tilt);
  EXPECT_TRUE(IsSolid(Run(*turn), Volume(body), FaceCount(body), 0.1));
}

// A domed top of free form reaches beyond its block: with a rounded rim, too, it stays where it is when an end moves.
TEST_F(RoundsBesideEdits, LeaveAFreeFormTopWhereItIs) {
  TColgp_Array2OfPnt points(1, 6, 1, 6);
  for (int i = 1; i <= 6; ++i)
    for (int k = 1; k <= 6; ++k) {
      const double x = 32. * i - 62, y = 24. * k - 54;
      points(i, k) = gp_Pnt(x, y, 20 - 1.2e-3 * (x - 50) * (x - 50) - 3e-3 * (y - 30) * (y - 30));
    }
  const TopoDS_Face top = BRepBuilderAPI_MakeFace(GeomAPI_PointsToBSplineSurface(points).Surface(), 1e-6);
  const auto domed = [&](double length) {
    ZavBody* above = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(top, gp_Vec(0, 0, 60)));
    ZavBody* block = scene.Cut(scene.Block(length, 60, 40), above);
    return Rounded(block,
                   {{{length / 2, 0, 17}, 1}, {{length / 2, 60, 17}, 1}, {{0, 30, 17}, 1}, {{length, 30, 17}, 1}});
  };
  ZavBody* body = domed(100);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {100, 30, 6})},
                                         ZavMathTransformation(ZavMathVector(5, 0, 0)));
  EXPECT_NEAR(Volume(Run(*move)), Volume(domed(105)), 0.5);
}

// The parallels inside that belong to the corners of the rim lead nowhere beyond them: the edit came to no end there.
TEST_F(RoundsBesideEdits, OfADomedHousingFollowAnEndThatIsOffset) {
  const auto housing = [&](double length) {
    const TopoDS_Shape vault = BRepPrimAPI_MakeCylinder(gp_Ax2({-10, 25, -80}, gp::DX()), 105, 200).Shape();
    const TopoDS_Shape block = ZavShapeOf(*scene.Block(length, 50, 60));
    ZavBody* domed = ZavBodyOf(scene.factory, Boolean(BooleanKind::Intersection, block, vault).shape);
    ZavBody* upright = Rounded(domed, {{{0, 0, 9}, 6}, {{length, 0, 9}, 6}, {{0, 50, 9}, 6}, {{length, 50, 9}, 6}});
    ZavBody* whole = Rounded(upright, {{{length / 2, 0, 22}, 3}});
    const auto hollow =
        ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, whole, {FaceAt(whole, {40, 25, 0})});
    hollow->SetShellValues(0, 2);
    return Run(*hollow);
  };
  ZavBody* body = housing(80);
  const auto offset =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {80, 25, 8})}, 5);
  EXPECT_NEAR(Volume(Run(*offset)), Volume(housing(85)), 1);
}
