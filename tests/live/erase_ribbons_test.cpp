// Rounds and bevels that go, alone or with what they stand around.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <TopoDS.hxx>
#include <cmath>
#include <gp_Circ.hxx>

#include "BlendKernel.h"
#include "BluntPrism.h"
#include "CombineKernel.h"
#include "EraseFaces.h"
#include "IsSolid.h"
#include "RecordToRead.h"
#include "ShapeBasics.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCompatibleForHox.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"

// It can only go as a whole, and whoever picks a part of it asks for that.
TEST_F(EraseFaces, ARoundOverABendGoesWithoutAWarning) {
  ZavBody* bent = scene.Filleted(scene.Block(50, 20, 30), {{50, 10, 30}}, 8);
  ZavBody* round = scene.Filleted(bent, {{20, 0, 30}}, 3);
  for (const ZavMathPoint& part : {ZavMathPoint(20, 0.88, 29.12), ZavMathPoint(49.12, 0.88, 10)}) {
    const auto op = Erase(round, {part});
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(bent), 7));
    EXPECT_EQ(op->GetLastWarning(), nullptr) << op->GetLastWarningText();
  }
}

// With the round, two others come off that share its corner. They were built first, one after the other.
TEST_F(EraseFaces, ARoundDoesNotComeBackAsAPieceOfOthers) {
  BRepBuilderAPI_MakePolygon foot;
  for (const gp_Pnt& at : {gp_Pnt(0, 0, 0), {96, 0, 0}, {77, 68, 0}, {10, 68, 0}}) foot.Add(at);
  foot.Close();
  const gp_Vec lean(0, 3.3, 37.7);
  const TopoDS_Shape shape = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(foot.Wire()), gp_Vec(0, 3.3, 37.7)).Shape();
  ZavBody* wedge = ZavBodyOf(scene.factory, shape);
  const std::vector<EdgeAt> others{{96, 1.65, 18.85}, {48, 3.3, 37.7}};
  ZavBody* before = scene.Filleted(scene.Filleted(wedge, {{86.5, 37.3, 37.7}}, 2.5), others, 1.9);
  const auto op = Erase(before, {{86.5, 37.3, 37.7}});
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), Volume(scene.Filleted(wedge, others, 1.9)), 0.01);
}

// The round at its foot turned the corner with it. Now it turns on the spot.
// They were one round as long as it ran on around the corner.
TEST_F(EraseFaces, RoundsThatMeetInASharpCornerGoOneByOne) {
  ZavBody* block = scene.Block(90, 70, 30);
  ZavBody* body = scene.Filleted(scene.Filleted(block, {{90, 70, 15}}, 6), {{45, 70, 30}}, 3);
  for (const ZavMathPoint& round : {ZavMathPoint(90, 70, 15), ZavMathPoint(90, 35, 30)}) {
    const auto op = Erase(body, {round});
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    body = op->GetResult();
  }
  EXPECT_TRUE(IsSolid(body, Volume(scene.Filleted(block, {{45, 70, 30}}, 3)), 7));
}

// A ball fills the corner of three equal rounds. Without one of them it goes, and the other two meet: none has to come
// off, which a mark that touches them would prevent.
TEST_F(EraseFaces, TheBallAtTheEndOfARoundGoesWithIt) {
  const std::vector<EdgeAt> others{{20, 0, 10}, {20, 50, 10}, {0, 25, 10}, {40, 25, 10},
                                   {0, 50, 5},  {40, 0, 5},   {40, 50, 5}};
  std::vector<EdgeAt> all = others;
  all.push_back({0, 0, 5});
  const auto marked = [&](const std::vector<EdgeAt>& edges) {
    return scene.Cut(scene.Filleted(scene.Block(40, 50, 10), edges, 2), scene.Cylinder(3, 46, 1, 1, 9.5));
  };
  ZavBody *body = marked(all), *wanted = marked(others);
  const auto op = Erase(body, {{0.586, 0.586, 5}});
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted)));
}

// They cross twice where they leave the side that both run into.
TEST_F(EraseFaces, TwoRoundsMeetWhereALedgeKeptThemApart) {
  const auto above = [&](ZavBody* body) { return scene.Filleted(body, {{80, 40, 43}}, 3.4); };
  const auto beside = [&](ZavBody* body) { return scene.Filleted(body, {{0, 40, 14}}, 2.4); };
  ZavBody* block = scene.Block(119, 40, 43);
  const auto op =
      Erase(above(beside(scene.Cut(block, scene.Block({-1, -1, 28}, {50, 41, 44})))), {{20, 20, 28}, {50, 20, 35}});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(scene.Cut(above(block), scene.Cut(block, beside(block)))), 8));
}

// The larger round also stands where the other one would reach it first, if it went on beyond the top.
TEST_F(EraseFaces, UnequalRoundsMeetInTheCornerThatALedgeTook) {
  ZavBody* block = scene.Block(51, 50, 21);
  ZavBody* offBack = scene.Cut(block, scene.Filleted(block, {{25.5, 50, 21}}, 4.7));
  ZavBody* rounded = scene.Cut(scene.Filleted(block, {{0, 25, 21}}, 5.4), offBack);
  const auto op = Erase(scene.Cut(rounded, scene.Block({-1, 44, -1}, {26, 51, 22})), {{10, 44, 5}, {26, 48, 5}});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(rounded), 8));
}

// The kernel sweeps just the arc of its side, which has to go on to where the end was.
TEST_F(EraseFaces, ARoundBesideABulgingSideGoes) {
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakePolygon(gp_Pnt(0, 0, 0), {0, 0, 20}, {10, 0, 20}).Wire());
  outline.Add(
      BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(gp_Pnt(10, 0, 20), gp_Pnt(12, 0, 10), gp_Pnt(10, 0, 0)).Value()));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(10, 0, 0), gp_Pnt(0, 0, 0)));
  const TopoDS_Face section = BRepBuilderAPI_MakeFace(outline.Wire()).Face();
  ZavBody* barrel = ZavBodyOf(scene.factory, BRepPrimAPI_MakeRevol(section, gp::OZ()).Shape());
  const auto op = Erase(scene.Filleted(barrel, {{0, 10, 20}}, 1.5), {{0, 9.7, 19.6}});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(barrel), FaceCount(barrel)));
}

// The tapered side between them is not the tip of a pin, which would go with it.
TEST_F(EraseFaces, BothBevelsOfATaperedPinGoAtOnce) {
  ZavBody* pin = scene.Cone(0, 0, 20, 16, 30);
  const auto op = Erase(scene.Chamfered(pin, {{0, 20, 0}, {0, 16, 30}}, 1), {{0, 19.43, 0.5}, {0, 15.57, 29.5}});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(pin), FaceCount(pin)));
}

// The small facet between three bevels goes with any of them, and the ball between three rounds, on skins too.
TEST_F(EraseFaces, WhatFillsACornerGoesWithItsRibbons) {
  ZavBody* block = scene.Block(100, 60, 40);
  const std::vector<EdgeAt> corner{{100, 60, 20}, {100, 30, 40}, {50, 60, 40}};
  const auto bevel = Erase(scene.Chamfered(block, corner, 5), {{97.5, 57.5, 17}});
  ASSERT_EQ(bevel->Run(), 0);
  EXPECT_TRUE(IsSolid(bevel->GetResult(), Volume(scene.Chamfered(block, {corner[1], corner[2]}, 5)), 8));

  ZavBody* round = scene.Filleted(block, corner, 3);
  ZavListPtrZavFace faces;
  round->GetAllFaces(faces);
  faces.Remove({FaceAt(round, {50, 30, 0})});
  ZavBody* open = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell(faces));
  const double off = 3 * (1 - std::sqrt(0.5));
  const std::vector<ZavMathPoint> rounds{
      {100 - off, 60 - off, 18}, {100 - off, 28, 40 - off}, {48, 60 - off, 40 - off}};
  for (const size_t count : {2, 3}) {
    const auto op = Erase(open, {rounds.begin(), rounds.begin() + static_cast<long>(count)});
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(op->GetClosureSuccess());
    EXPECT_EQ(FaceCount(op->GetResult()), 8 - static_cast<int>(count));
  }
}

// There the facet reaches the top, too, and looks like a bevel over one of the others: it ran on as a sliver.
TEST_F(EraseFaces, FacetsOfBluntCornersGoWithTheirBevels) {
  const BluntPrism prism(scene, 7);
  std::vector<EdgeAt> edges = prism.rim;
  edges.insert(edges.end(), prism.uprights.begin(), prism.uprights.end());
  ZavBody* bevelled = scene.Chamfered(prism.body, edges, 1.5);
  for (const long gone : {0, 7}) {
    std::vector<EdgeAt> rest = edges;
    const EdgeAt at = edges[size_t(gone)];
    rest.erase(rest.begin() + gone);
    const auto op = Erase(bevelled, {{at.x, at.y, at.z}});
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    const ZavBody* wanted = scene.Chamfered(prism.body, rest, 1.5);
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted))) << gone;
  }
}

// The one on the upright edge passes for a side of the outline but for the corner that it shares with the others.
TEST_F(EraseFaces, UnequalBevelsOfABluntCornerGoOneByOne) {
  const BluntPrism prism(scene, 8);
  const std::vector<std::pair<EdgeAt, double>> all{{prism.uprights[0], 3}, {prism.rim[0], 1}, {prism.rim[7], 2}};
  const auto bevelled = [&](const EdgeAt* sharp) {
    BRepFilletAPI_MakeChamfer chamfer(ZavShapeOf(*prism.body));
    for (const auto& [at, width] : all)
      if (&at != sharp) chamfer.Add(width, ZavEdgeOf(*EdgeNear(prism.body, {at.x, at.y, at.z})));
    return ZavBodyOf(scene.factory, chamfer.Shape());
  };
  for (const auto& [at, width] : all) {
    SCOPED_TRACE(width);
    const auto op = Erase(bevelled(nullptr), {{at.x, at.y, at.z}});
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    const ZavBody* wanted = bevelled(&at);
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted)));
  }
}

// Three unequal rounds meet in a corner that no simple surface fills.
TEST_F(EraseFaces, RoundsStoredAsFreeFormsGo) {
  using Rounds = std::vector<std::pair<ZavMathPoint, double>>;
  const auto rounded = [&](const Rounds& rounds) {
    const ZavBody* block = scene.Block(60, 40, 20);
    BRepFilletAPI_MakeFillet fillet(ZavShapeOf(*block));
    for (const auto& [edge, radius] : rounds)
      fillet.Add(radius, TopoDS::Edge(ZavShapeOf(*static_cast<ZavCell*>(EdgeNear(block, edge)))));
    return fillet.Shape();
  };
  const Rounds two = {{{60, 20, 20}, 1.9}, {{60, 0, 10}, 2.5}};
  Rounds three = two;
  three.push_back({{30, 0, 20}, 1.6});
  ZavBody* body = ZavBodyOf(scene.factory, BRepBuilderAPI_NurbsConvert(rounded(three), true).Shape());
  const auto op = Erase(body, {{20, 0.47, 19.53}});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_NEAR(Volume(op->GetResult()), Volume(ZavBodyOf(scene.factory, rounded(two))), 0.01);
}

// Picked with the side that they lead to, or with all around them.
TEST_F(EraseFaces, RoundsMayGoWithoutTheSideBesideThem) {
  ZavBody* block = scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}, EdgeAt{50, 60, 40}}, 5);
  const std::vector<ZavMathPoint> rounds = {{50, 1.4645, 38.5355}, {50, 58.5355, 38.5355}};
  for (const std::vector<ZavMathPoint>& sides :
       {std::vector<ZavMathPoint>{{50, 30, 40}}, {{50, 30, 40}, {100, 30, 20}}}) {
    std::vector<ZavMathPoint> picked = rounds;
    picked.insert(picked.end(), sides.begin(), sides.end());
    const auto op = Erase(block, picked);
    EXPECT_NE(op->Run(), 0) << "nothing would be left of the solid, or a hole in it";
    op->SetAllowPartialErase(true);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), 240000, 6));
    ZavListPtrZavFace left;
    op->GetNotErasedFaces(left);
    EXPECT_EQ(left.Size(), int(sides.size()));
  }
}

// The ledge had kept the first round apart from the last one. Built one after the other, each would run on around the
// corner and take a sharp edge along.
TEST_F(EraseFaces, RoundsThatMeetForTheFirstTimeAreBuiltTogether) {
  const std::vector<std::pair<double, ZavMathPoint>> edges = {
      {3.8, {45, 77, 50}}, {2.45, {0, 0, 9}}, {2.45, {0, 77, 25}}, {3.8, {0, 60, 50}}, {1.5, {45, 42.5, 50}}};
  const auto rounded = [&](const ZavBody* body, size_t count) {
    BRepFilletAPI_MakeFillet rounds(ZavShapeOf(*body));
    for (size_t i = 0; i < count; i++) rounds.Add(edges[i].first, ZavEdgeOf(*EdgeNear(body, edges[i].second)));
    return ZavBodyOf(scene.factory, rounds.Shape());
  };
  ZavBody* block = scene.Block(90, 77, 50);
  const ZavBody* ledge = scene.Cut(block, scene.Block({-1, -1, 17.4}, {91, 42.5, 51}));
  const auto op = Erase(rounded(ledge, 5), {{45, 21, 17.4}, {45, 42.5, 34}});
  ASSERT_EQ(op->Run(), 0);
  EXPECT_FALSE(op->GetLastWarning());
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(rounded(block, 4)), 11, 0.2));
}

// The round eye runs into it, and keeps its slot: the wall between them comes back.
TEST_F(EraseFaces, ARoundAtTheFootOfAnEyeGoesAlone) {
  ZavBody* lever = scene.Joined(scene.Block(40, 4, 10), scene.Block({40, 0, 0}, {60, 14, 10}));
  lever = scene.Joined(lever, scene.Cylinder(40, 6, 8, 10));
  const auto slotted = [&](ZavBody* body) { return scene.Cut(body, scene.Block({30, 9, 3}, {36, 11, 6})); };
  const double foot = 40 - std::sqrt(60);
  ZavBody* rounded = scene.Filleted(slotted(lever), {{foot, 4, 5}}, 2);
  const auto op = Erase(rounded, {{foot - 0.85, 4.59, 1}});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  ZavBody* wanted = slotted(scene.Joined(lever, scene.Block({32, 4, 0}, {40, 6, 10})));
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted)));
}

// The rounds at its foot and its head have left nothing of a wall that leans. It comes back, and the floor stays.
TEST_F(EraseFaces, ARoundGivesALeaningWallBack) {
  const double lean = 5 * Pi / 180, foot = 3, head = 2, height = (foot + head) * (1 - std::sin(lean));
  const gp_Vec out(std::cos(lean), 0, std::sin(lean)), up(0, 0, 1), deep(0, 20, 0);
  const gp_Pnt atHead(30, 0, height - head), atFoot = atHead.Translated(out * (foot + head));
  const gp_Pnt meeting = atHead.Translated(out * head);
  const auto arc = [](const gp_Pnt& centre, double radius, const gp_Dir& axis, const gp_Pnt& from, const gp_Pnt& to) {
    return BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2(centre, axis), radius), from, to).Edge();
  };
  const gp_Pnt top = atHead.Translated(up * head), floor = atFoot.Translated(-up * foot);
  BRepBuilderAPI_MakeWire border(arc(atHead, head, gp::DY(), top, meeting),
                                 arc(atFoot, foot, -gp::DY(), meeting, floor));
  gp_Pnt last = floor;
  for (const gp_Pnt& next : {gp_Pnt(60, 0, 0), gp_Pnt(60, 0, -10), gp_Pnt(0, 0, -10), gp_Pnt(0, 0, height), top}) {
    border.Add(BRepBuilderAPI_MakeEdge(last, next).Edge());
    last = next;
  }
  ZavBody* step =
      ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border.Wire()).Face(), deep).Shape());
  const auto op = Erase(step, {{atFoot.X() - foot * std::sin(0.8), 10, foot * (1 - std::cos(0.8))}});
  ASSERT_EQ(op->Run(), 0);
  const double turn = Pi / 2 - lean;
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(step) - 20 * foot * foot * (std::tan(turn / 2) - turn / 2), 9, 1e-6));
}

// Its rounds meet it nearly squarely to the walls. There is no wall between them: the pillar goes on.
TEST_F(EraseFaces, APillarInACornerLosesTheRoundOnOneSide) {
  ZavBody* corner = scene.Cut(scene.Block(40, 40, 10), scene.Block({-1, -1, -1}, {30, 30, 11}));
  ZavBody* pillar = scene.Joined(corner, scene.Cylinder(31, 31, 4, 10));
  const double beside = 31 - std::sqrt(15.0);  // where it meets the walls
  ZavBody* one = scene.Filleted(pillar, {{30, beside, 5}}, 1.1);
  ZavBody* both = scene.Filleted(pillar, {{30, beside, 5}, {beside, 30, 5}}, 1.1);
  const auto op = Erase(both, {{beside - 0.3, 29.7, 5}});
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(one), FaceCount(one), 1e-6));
}

// A ball has its pole in the middle of the dome, beyond the reach of the gap.
TEST_F(EraseFaces, TheRoundedFootOfADomeComesOffAndFollows) {
  const auto domed = [&](double height) {
    const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(gp_Pnt(20, 20, 5), 11).Shape();
    return scene.Joined(scene.Block(40, 40, height),
                        scene.Cut(ZavBodyOf(scene.factory, ball), scene.Block({0, 0, -9}, {40, 40, 9})));
  };
  const auto footOf = [](double height) { return 20 + std::sqrt(121 - std::pow(height - 5, 2)); };
  ZavBody* rounded = scene.Filleted(domed(10), {{footOf(10), 20, 10}}, 1);
  const auto erased = Erase(rounded, {{footOf(10), 20, 10}});
  ASSERT_EQ(erased->Run(), 0);
  EXPECT_TRUE(IsSolid(erased->GetResult(), Volume(domed(10)), FaceCount(domed(10)), 1e-4));

  ZavListPtrZavFace top;
  top.Append(FaceAt(rounded, {1, 1, 10}));
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, rounded, top,
                                                       ZavMathTransformation(ZavMathVector(0, 0, 1)));
  move->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(move->Run(), 0);
  const ZavBody* higher = scene.Filleted(domed(11), {{footOf(11), 20, 11}}, 1);
  EXPECT_TRUE(IsSolid(move->GetResult(), Volume(higher), FaceCount(higher), 1e-3));
}

// Only ribbons lie around its walls and its floor, and none of these is a corner of them.
// The nearly flat one would meet the other a second time beyond its own tip, nearer to the round.
TEST_F(EraseFaces, ARoundBetweenTwoConesGoes) {
  const ZavBody* foot = scene.Joined(scene.Cone(0, 0, 10.3, 8.6, 5.1), scene.Cone(0, 0, 8.6, 11, 0.2, 5.1));
  const ZavBody* sharp = scene.Joined(foot, scene.Cone(0, 0, 11, 13.4, 13.1, 5.3));
  const auto op = Erase(scene.Filleted(sharp, {{0, 8.6, 5.1}}, 1.2), {{0, 8.9, 4.7}});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(sharp), 8));
}

// Where the side leans outwards, the round turns so far that its middle looks nearly as the side does.
TEST_F(EraseFaces, TheShoulderBehindARoundedSharpRimStays) {
  const ZavBody* sharp = scene.Joined(scene.Cone(0, 0, 4, 6.6, 9), scene.Cylinder(0, 0, 5, 6, 9));
  const auto op = Erase(scene.Filleted(sharp, {{0, 6.6, 9}}, 0.7), {{0, 6.3, 8.6}});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(sharp), 7));
}

TEST_F(EraseFaces, PocketsAndBossesStayWhereSomeOfTheirRoundsGo) {
  struct Ribbons {
    bool uprights, foot, rim;
  };
  constexpr double Upright = 6, Foot = 1.5, Rim = 1;
  const auto form = [&](double bottom, double top, const Ribbons& has) {
    ZavBody* body = scene.Block(100, 60, 40);
    const ZavBody* block = scene.Block({20, 15, bottom}, {80, 45, top});
    body = top > 40 ? scene.Joined(body, block) : scene.Cut(body, block);
    const double middle = (bottom + top) / 2;
    const auto around = [](double z) {
      return std::vector<EdgeAt>{{50, 15, z}, {50, 45, z}, {20, 30, z}, {80, 30, z}};
    };
    if (has.uprights)
      body = scene.Filleted(body, {{20, 15, middle}, {80, 15, middle}, {20, 45, middle}, {80, 45, middle}}, Upright);
    if (has.foot) body = scene.Filleted(body, around(bottom), Foot);
    return has.rim ? scene.Filleted(body, around(top), Rim) : body;
  };
  for (const auto& [bottom, top] : {std::pair(30., 40.), std::pair(40., 46.)})
    for (const Ribbons& off :
         {Ribbons{true, false, false}, {false, true, true}, {true, false, true}, {true, true, false}}) {
      SCOPED_TRACE(testing::Message() << top << off.uprights << off.foot << off.rim);
      const double out = top > 40 ? -1 : 1;  // on a boss the rounds lie on the other side of the walls
      const double corner = Upright * (1 - std::sqrt(0.5)), foot = Foot * (1 - std::sqrt(0.5)),
                   rim = Rim * (1 - std::sqrt(0.5)), middle = (bottom + top) / 2;
      std::vector<ZavMathPoint> picked;
      if (off.uprights)
        for (const double x : {20 + corner, 80 - corner})
          for (const double y : {15 + corner, 45 - corner}) picked.emplace_back(x, y, middle);
      if (off.foot) picked.emplace_back(50, 15 + out * foot, bottom + foot);
      if (off.rim) picked.emplace_back(50, 15 - out * rim, top - rim);
      const auto erase = Erase(form(bottom, top, {true, true, true}), picked);
      ASSERT_EQ(erase->Run(), 0);
      const Ribbons rest{!off.uprights, !off.foot, !off.rim};
      EXPECT_NEAR(Volume(erase->GetResult()), Volume(form(bottom, top, rest)), 0.01);
    }
}

// A bead in a sheet whose walls are nothing but rounds, and that ends close to the edge of the sheet. Where no wall can
// come back between them, it stays as it is.
TEST_F(EraseFaces, ABeadStaysWithoutItsRim) {
  constexpr double Round = 1.8, Length = 20;
  const double middle = Round * std::sqrt(0.5);
  const auto bead = [&](double floor, double top) {  // half as wide as that below, 3.6 deep
    const auto at = [&](double x, double z) { return gp_Pnt(x, 0, top - 2 * Round + z); };
    const double wall = floor + Round, rim = wall + Round;
    BRepBuilderAPI_MakeWire half(BRepBuilderAPI_MakeEdge(at(0, 2 * Round), at(0, 0)),
                                 BRepBuilderAPI_MakeEdge(at(0, 0), at(floor, 0)));
    const gp_Pnt below = at(floor + middle, Round - middle), above = at(rim - middle, Round + middle);
    half.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(at(floor, 0), below, at(wall, Round)).Value()));
    half.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(at(wall, Round), above, at(rim, 2 * Round)).Value()));
    half.Add(BRepBuilderAPI_MakeEdge(at(rim, 2 * Round), at(0, 2 * Round)));
    const TopoDS_Face side = BRepBuilderAPI_MakeFace(half.Wire()).Face();
    const TopoDS_Shape end = BRepPrimAPI_MakeRevol(side, gp_Ax1(gp_Pnt(), gp::DZ())).Shape();
    const TopoDS_Shape straight = BRepPrimAPI_MakePrism(side, gp_Vec(0, Length, 0)).Shape();
    gp_Trsf across, along;
    across.SetMirror(gp_Ax2(gp_Pnt(), gp::DX())), along.SetTranslation(gp_Vec(0, Length, 0));
    TopoDS_Shape whole = Boolean(BooleanKind::Union, straight, BRepBuilderAPI_Transform(straight, across, true)).shape;
    for (const TopoDS_Shape& each : {end, end.Moved(along)}) whole = Boolean(BooleanKind::Union, whole, each).shape;
    return ZavBodyOf(scene.factory, whole);
  };
  ZavBody* sheet = scene.Joined(scene.Block({-20, -20, 0}, {20, Length + 2.6, 1}), bead(1.2, 0));
  ZavBody* body = scene.Cut(sheet, bead(0.7, 1));
  const double rim = 0.7 + 2 * Round - middle, height = 1 - Round + middle;
  const auto erase = Erase(body, {{rim, 10, height},
                                  {-rim, 10, height},
                                  {0, -rim, height},
                                  {rim * std::sqrt(0.5), Length + rim * std::sqrt(0.5), height}});
  const ZavBody* rest = erase->Run() == 0 ? erase->GetResult() : body;
  EXPECT_GT(Area(rest), 0.99 * Area(body));
}

// One corner keeps two of its bevels, the other one just the bevel between both.
TEST_F(EraseFaces, NoFacetStaysWhereBevelsMet) {
  const std::vector<EdgeAt> staying{{0, 30, 40}, {50, 60, 40}};
  std::vector<EdgeAt> all{{0, 0, 10}, {50, 0, 40}, {0, 60, 10}};
  all.insert(all.end(), staying.begin(), staying.end());
  const auto erase =
      Erase(scene.Chamfered(scene.Block(100, 60, 40), all, 3), {{1.5, 1.5, 10}, {50, 1.5, 38.5}, {1.5, 58.5, 10}});
  ASSERT_EQ(erase->Run(), 0);
  const ZavBody* right = scene.Chamfered(scene.Block(100, 60, 40), staying, 3);
  EXPECT_NEAR(Volume(erase->GetResult()), Volume(right), 0.01);
  EXPECT_EQ(FaceCount(erase->GetResult()), FaceCount(right));
}

// What fills their corner reaches a side as well.
TEST_F(EraseFaces, UnequalRoundsGoFromTheCornerOfASkin) {
  const std::vector<ZavMathPoint> edges{{0, 30, 0}, {50, 60, 0}, {0, 60, 20}};
  ZavBody* block = scene.Block(100, 60, 40);
  ZavListPtrZavCell sides;
  for (const ZavMathPoint& at :
       std::vector<ZavMathPoint>{{50, 30, 0}, {0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}})
    sides.Append(FaceAt(block, at));
  ZavBody* open = ZavfynBodyUtil::CreateBodyByExtract(sides, block);
  const auto rounded = [&](unsigned which) {
    std::vector<FilletRibbon> ribbons;
    for (unsigned i = 0; i < 3; ++i)
      if (which >> i & 1) ribbons.push_back({{ZavEdgeOf(*EdgeNear(open, edges[i]))}, 3. + i});
    return which ? ZavBodyOf(scene.factory, Fillet(ZavShapeOf(*open), ribbons).shape) : open;
  };
  for (const unsigned left : {0u, 1u, 6u}) {
    SCOPED_TRACE(left);
    std::vector<ZavMathPoint> picked;
    for (unsigned i = 0; i < 3; ++i)
      if (!(left >> i & 1)) picked.push_back(edges[i]);
    const auto erase = Erase(rounded(7), picked);
    ASSERT_EQ(erase->Run(), 0);
    EXPECT_NEAR(Area(erase->GetResult()), Area(rounded(left)), 0.01);
  }
}

// The rounded uprights beyond the picked side get longer, too: that is meant.
TEST_F(EraseFaces, ARimAroundRoundedUprightsGoesWithoutWarning) {
  const ZavBody* rounded =
      scene.Filleted(scene.Block(100, 60, 12), {{0, 0, 6}, {100, 0, 6}, {0, 60, 6}, {100, 60, 6}}, 8);
  ZavBody* rimmed = scene.Filleted(rounded, {{50, 0, 12}}, 1);
  const auto erase = Erase(rimmed, {{50, 1 - std::sqrt(0.5), 11 + std::sqrt(0.5)}});
  ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
  EXPECT_TRUE(IsSolid(erase->GetResult(), 72000 - (4 - Pi) * 64 * 12, 10));
  EXPECT_EQ(erase->GetLastWarningText(), "");
}

// What the slot has left of the round at the end is no fillet any more. Rounds that come off and return would run on
// along it, down the sharp uprights.
TEST_F(EraseFaces, UprightsStaySharpWhereASlotInTheRimGoes) {
  ZavBody* rimmed = scene.Filleted(scene.Block(80, 60, 20), {{0, 30, 20}, {80, 30, 20}, {40, 0, 20}, {40, 60, 20}}, 3);
  ZavBody* slotted = scene.Cut(rimmed, scene.Block({63, -1, 14}, {78, 61, 30}));
  const auto erase = Erase(slotted, {{63, 30, 17}, {70, 30, 14}, {78, 30, 15}});
  if (erase->Run() == 0) {
    EXPECT_NEAR(Volume(erase->GetResult()), Volume(rimmed), 0.01);
  }
}

// The floor of a dent stays, and the top of a pad: their walls, of which the rounds had left nothing, stand again.
TEST_F(EraseFaces, ADentOutlivesRoundsAsHighAsItsWalls) {
  const std::vector<EdgeAt> around{{30, 10, 20}, {30, 30, 20}, {10, 20, 20}, {50, 20, 20}};
  const auto form = [&](double direction, bool isRound) {  // from z = 20 up or down by 4, and on the other way
    const double end = 20 + 4 * direction, start = 20 - 6 * direction;
    ZavBody* box = scene.Block({10, 10, std::min(start, end)}, {50, 30, std::max(start, end)});
    std::vector<EdgeAt> edges = around;
    for (EdgeAt& edge : edges) edge.z = end;
    return isRound ? scene.Filleted(box, edges, 4) : box;
  };
  const double in = 4 * (1 - std::sqrt(0.5));  // the middle of a round
  for (const bool isDent : {true, false}) {
    SCOPED_TRACE(isDent ? "dent" : "pad");
    const auto solid = [&](bool isRound) {
      ZavBody* block = scene.Block(60, 40, 20);
      return isDent ? scene.Cut(block, form(-1, isRound)) : scene.Joined(block, form(1, isRound));
    };
    const double z = isDent ? 16 + in : 24 - in;
    const auto erase = Erase(solid(true), {{10 + in, 20, z}, {50 - in, 20, z}, {30, 10 + in, z}, {30, 30 - in, z}});
    ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
    EXPECT_TRUE(IsSolid(erase->GetResult(), Volume(solid(false)), FaceCount(solid(false))));
  }
}

// The border of the dent tells its upright corners, also where a larger round around the floor has swallowed these.
TEST_F(EraseFaces, ADentKeepsTheCornersOfItsBorder) {
  for (const double floor : {2., 4.}) {
    SCOPED_TRACE(floor);
    ZavBody* box = scene.Block({10, 10, 20 - floor}, {50, 30, 30});
    box = scene.Filleted(box, {{10, 10, 25}, {50, 10, 25}, {10, 30, 25}, {50, 30, 25}}, 2);
    ZavBody* dented = scene.Cut(scene.Block(60, 40, 20), scene.Filleted(box, {{30, 10, 20 - floor}}, floor));
    ZavListPtrZavFace faces;
    dented->GetAllFaces(faces);
    std::vector<ZavMathPoint> rounds;
    for (const ZavFace* face : faces)
      if (!face->GetSurface()->IsPlane()) rounds.push_back(face->GetInnerPoint());
    const auto erase = Erase(dented, rounds);
    ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
    const ZavBody* wanted = scene.Cut(scene.Block(60, 40, 20), box);
    EXPECT_TRUE(IsSolid(erase->GetResult(), Volume(wanted), FaceCount(wanted)));
  }
}

// The bevel ends right where the floor of a bore does: this has no border on it, and stays with the bore.
TEST_F(EraseFaces, ABevelLeavesTheBoreWhoseFloorItTouches) {
  const auto drilled = [&](const ZavBody* block) { return scene.Cut(block, scene.Cylinder(3, 3, 2, 3, 6)); };
  const ZavBody* block = scene.Block(12, 7, 8);
  const auto op = Erase(drilled(scene.Chamfered(block, {{6, 0, 8}}, 3)), {{8, 1.5, 6.5}});
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(drilled(block)), FaceCount(drilled(block))));
}

// What is left of the side between them is narrower than either, and passed for a bevel of them itself.
TEST_F(EraseFaces, AWideBevelGoesWithoutTheSideBesideIt) {
  ZavBody* block = scene.Block(8, 6, 4);
  ZavBody* before = scene.Chamfered(scene.Chamfered(block, {{8, 6, 2}}, 4), {{0, 6, 2}}, 2);
  for (const auto& [at, left] : {std::pair(ZavMathPoint(1, 5, 2), 4 * 8.), std::pair(ZavMathPoint(6, 4, 2), 4 * 2.)}) {
    const auto erase = Erase(before, {at});
    ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
    EXPECT_TRUE(IsSolid(erase->GetResult(), Volume(block) - left, 7));
  }
}
