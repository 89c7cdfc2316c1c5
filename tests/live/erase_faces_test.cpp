/*
 * Builds small solids and skins from primitives, has picked faces or edges taken away, and
 * measures what has closed behind them. Erase makes an operator from a body and from points that
 * each name a face; options are set on it before Run, which gives 0 on success, and the result,
 * the warning and the faces left over are read afterwards. The wanted volume is either worked out
 * by hand or taken from a second body built without the erased form. Faces are often counted as
 * well, since a volume alone would not show a leftover seam or a face in two pieces.
 */
#include <gtest/gtest.h>

#include <BRepAdaptor_Curve.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <cmath>
#include <gp_Circ.hxx>

#include "CombineKernel.h"
#include "EraseFaces.h"
#include "IsSolid.h"
#include "NormalFormKernel.h"
#include "RecordToRead.h"
#include "ShapeBasics.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCompatibleForHox.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"

TEST_F(EraseFaces, WhatStoodThereIsGoneAndTheRestStays) {
  struct Case {
    const char* what;
    ZavBody* body;
    std::vector<ZavMathPoint> faces;
    double volume;
    int faceCount;
  };
  // The measures that the cases share: the block has 240000 and six faces, the plate 60000, and a
  // hole of radius 5 through the plate takes 250 * Pi. The side of a hole counts as two faces, so
  // a plate with one hole has eight.
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}});
  ZavBody* drilled = scene.Drilled(block, {{25, 30, 5}});
  const double fillet = (1 - Pi / 4) * 25 * 100;
  // Its wall is so thin that inner corners, once sharp, reach through the outer rounds.
  ZavBody* can = scene.Drilled(scene.Cut(scene.Filleted(scene.Block(40, 30, 20), {{0, 0, 10}, {40, 30, 10}}, 2.5),
                                         scene.Filleted(scene.Block({0.6, 0.6, 0.6}, {39.4, 29.4, 19.4}),
                                                        {{0.6, 0.6, 10}, {39.4, 29.4, 10}}, 3)),
                               {{20, 15, 4}});
  ZavBody* pocket = scene.Cut(block, scene.Filleted(scene.Block({20, 20, 30}, {50, 50, 41}),
                                                    {{20, 20, 35}, {50, 20, 35}, {20, 50, 35}, {50, 50, 35}}, 4));
  // Where a hole is picked by one point, that names one half of its side, and the other half, its
  // rounds and its bevels have to follow. The cases that pick a round alone want the opposite: the
  // hole beside it stays.
  for (const Case& each : std::vector<Case>{
           {"one hole of two", plate, {{25, 25, 5}}, 60000 - 250 * Pi, 8},
           {"a pocket with its island",
            scene.Joined(scene.Cut(block, scene.Block({20, 10, 20}, {80, 50, 41})),
                         scene.Block({40, 25, 20}, {60, 35, 30})),
            {{20, 30, 30}, {80, 30, 30}, {50, 10, 30}, {50, 50, 30}, {25, 15, 20}},
            240000,
            6},
           {"a hole beside a fillet", scene.Filleted(drilled, {{50, 0, 40}}, 5), {{25, 25, 20}}, 240000 - fillet, 7},
           {"the fillet beside a hole",
            scene.Filleted(drilled, {{50, 0, 40}}, 5),
            {{50, 1.5, 38.5}},
            240000 - 1000 * Pi,
            8},
           {"a hole with a rounded rim", scene.Filleted(drilled, {{25, 25, 40}}, 2), {{25, 25, 20}}, 240000, 6},
           {"a hole with a bevelled rim", scene.Chamfered(drilled, {{25, 25, 40}}, 2), {{25, 25, 20}}, 240000, 6},
           {"a hole with its rounded rim",
            scene.Filleted(drilled, {{25, 25, 40}}, 2),
            {{25, 25, 20}, {25, 23.6, 39.4}},
            240000,
            6},
           {"a post with a rounded top",
            scene.Filleted(scene.Joined(block, scene.Cylinder(50, 30, 15, 20, 40)), {{50, 15, 60}}, 5),
            {{50, 15, 50}},
            240000,
            6},
           {"the rounded shoulder of a shaft",
            scene.Filleted(scene.Joined(scene.Cylinder(0, 0, 17, 14), scene.Cylinder(0, 0, 9, 39)), {{17, 0, 14}}, 1),
            {{16.7071, 0, 13.7071}},
            Pi * (289 * 14 + 81 * 25),
            7},
           {"a rounded rim alone",
            scene.Filleted(drilled, {{25, 25, 40}}, 2),
            {{25, 23.6, 39.4}},
            240000 - 1000 * Pi,
            8},
           {"one of two fillets that meet",
            scene.Filleted(block, {{50, 0, 40}, {0, 30, 40}}, 5),
            {{1.5, 30, 38.5}},
            240000 - fillet,
            7},
           {"inner rounds that need the outer ones",
            can,
            {{1.48, 1.48, 10}, {38.52, 28.52, 10}},
            24000 - 38.8 * 28.8 * 18.8 - 2 * 16 * Pi * 0.6,
            16},
           {"a pocket with round corners and a bevelled rim",
            scene.Chamfered(pocket, {{35, 20, 40}}, 1),
            {{35, 35, 30}, {20, 35, 35}, {50, 35, 35}, {35, 20, 35}, {35, 50, 35}},
            240000,
            6},
           {"a square boss without its bevelled foot",
            scene.Chamfered(scene.Joined(block, scene.Block({43, 23, 39}, {57, 37, 50})),
                            {{50, 23, 40}, {50, 37, 40}, {43, 30, 40}, {57, 30, 40}}, 1.2),
            {{50, 23, 45}, {50, 37, 45}, {43, 30, 45}, {57, 30, 45}, {50, 30, 50}},
            240000,
            6},
           {"a boss", scene.Joined(block, scene.Cylinder(50, 30, 10, 50)), {{50, 20, 45}, {50, 30, 50}}, 240000, 6},
       }) {
    SCOPED_TRACE(each.what);
    const auto op = Erase(each.body, each.faces);
    EXPECT_EQ(op->Run(), 0);
    // Nothing below can be asked without a result; the next case still gets its turn.
    if (!op->GetResult()) continue;
    EXPECT_TRUE(IsSolid(op->GetResult(), each.volume, each.faceCount));
    // Taking along the rim of a picked hole is no reason for a warning. The can loses outer rounds
    // that nobody picked, and that has to be told.
    EXPECT_EQ(op->GetLastWarning() != nullptr, each.body == can) << "only there others are lost";
    EXPECT_TRUE(op->GetClosureSuccess());
    EXPECT_FALSE(op->GetDimensionChanged());
    ZavListPtrZavFace left;
    op->GetNotErasedFaces(left);
    EXPECT_TRUE(left.IsEmpty());
  }
}

// The rounds at its floor and its rim have left nothing of the wall between them, which must not come back.
TEST_F(EraseFaces, APressedDimpleGoesAsAWhole) {
  const auto arc = [](const gp_Pnt& center, const gp_Dir& axis, double radius, const gp_Pnt& from, const gp_Pnt& to) {
    return BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2(center, axis), radius), from, to).Edge();
  };
  // Half of the section of the dimple, seen from its axis at x = 30. The upper round ends at
  // radius 6 with an upright tangent, and the lower one begins right there, so the wall has a
  // height of zero.
  const gp_Pnt top(30, 20, 20), rim(39, 20, 20), middle(36, 20, 17), floor(34, 20, 15), bottom(30, 20, 15);
  // An arc runs counterclockwise around its axis from the first point to the second. The opposite
  // signs of the axes make each a quarter; with the other sign it would be the remaining three
  // quarters.
  BRepBuilderAPI_MakeWire profile(BRepBuilderAPI_MakeEdge(bottom, top), BRepBuilderAPI_MakeEdge(top, rim),
                                  arc({39, 20, 17}, -gp::DY(), 3, rim, middle),
                                  arc({34, 20, 17}, gp::DY(), 2, middle, floor));
  profile.Add(BRepBuilderAPI_MakeEdge(floor, bottom));
  const TopoDS_Shape form =
      BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(profile.Wire()).Face(), gp_Ax1(top, gp::DZ())).Shape();
  ZavBody* body = scene.Cut(scene.Block(60, 40, 20), ZavBodyOf(scene.factory, ToSolid(form).shape));
  const double half = std::sqrt(0.5);
  std::vector<ZavMathPoint> faces{{30, 20, 15}};
  // Each round is made of two halves, and both are picked, at 45 degrees on either side of the
  // axis. The points are the middles of the arcs: the lower one has radius 4 + 1.414 at z =
  // 15.586.
  for (const double side : {-half, half}) {
    faces.push_back({30 + side * (4 + 2 * half), 20 + side * (4 + 2 * half), 17 - 2 * half});
    faces.push_back({30 + side * (9 - 3 * half), 20 + side * (9 - 3 * half), 17 + 3 * half});
  }
  // Six sides, the floor, and two halves for each of the two rounds. It makes sure that the seven
  // picks below do not miss a face.
  ASSERT_EQ(FaceCount(body), 11);
  const auto op = Erase(body, faces);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), 48000, 6));
}

// It parts the top of a thin wall. Its halves meet somewhere on the rim, so that a round there is in two pieces.
TEST_F(EraseFaces, ADimpleGoesWithItsRoundedRim) {
  ZavBody* wall = scene.Block(60, 8, 40);
  // The tilted axis turns the poles and the seam of the ball, so that the seam meets the rim at
  // other places, or not at all on some parts of it.
  for (const gp_Dir& axis : {gp_Dir(0, 0, 1), gp_Dir(0.5, 0, 0.9), gp_Dir(0.9, 0, 0.5)}) {
    const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(gp_Ax2({30.3, 4, 41}, axis, gp::DY()), 6.5).Shape();
    const TopoDS_Shape dented = BRepAlgoAPI_Cut(ZavShapeOf(*wall), ball).Shape();
    BRepFilletAPI_MakeFillet rounds(dented);
    // The seam of the ball is a circle, too, but of the full radius 6.5. The circles of the rim
    // are smaller: 6.42 at the top and sqrt(6.5 * 6.5 - 4 * 4) = 5.12 on the sides. The limit of
    // 6.45 keeps the seam from being rounded.
    for (const TopoDS_Edge& edge : EachEdge(dented))
      if (const BRepAdaptor_Curve rim(edge); rim.GetType() == GeomAbs_Circle && rim.Circle().Radius() < 6.45)
        rounds.Add(1, edge);
    ZavBody* body = ZavBodyOf(scene.factory, rounds.Shape());
    ZavListPtrZavFace faces;
    body->GetAllFaces(faces);
    std::vector<ZavMathPoint> dimple;
    // The wall itself is flat all over, so whatever is curved belongs to the dimple or its rounds.
    for (const ZavFace* face : faces)
      if (!face->GetSurface()->IsPlane()) dimple.push_back(face->GetInnerPoint());
    const auto op = Erase(body, dimple);
    op->SetStraightRemoval(true);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), 60 * 8 * 40, 6));
  }
}

// The round at its mouth ends at the countersink, which passes for a bevel.
TEST_F(EraseFaces, ACountersunkHoleGoesWithItsRoundedMouthWithoutWarning) {
  ZavBody* block = scene.Block(60, 40, 20);
  ZavBody* body = scene.Cut(scene.Drilled(block, {{30, 20, 3}}), scene.Cone(30, 20, 3, 6, 3, 17));
  body = scene.Filleted(body, {{36, 20, 20}, {24, 20, 20}}, 0.5);
  // Both halves of the hole and of the countersink are picked, which is 4 wide at z = 18. The
  // round of 0.5 is not, and has to go without being asked for.
  const auto op = Erase(body, {{33, 20, 5}, {27, 20, 5}, {34, 20, 18}, {26, 20, 18}});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), 60 * 40 * 20, 6));
  EXPECT_FALSE(op->GetLastWarning()) << op->GetLastWarningText();
}

// Only what cannot go in any way stays. Of the rounds around a hole one half each was picked: they
// have to come off as a whole first.
TEST_F(EraseFaces, WhatMayStayGoesWhereItCan) {
  ZavBody* tube = scene.Cut(scene.Cylinder(0, 0, 18, 40), scene.Cylinder(0, 0, 10, 40));
  const TopoDS_Shape drill = BRepPrimAPI_MakeCylinder(gp_Ax2({0, -30, 20}, gp::DY()), 5, 60).Shape();
  const TopoDS_Shape drilled = BRepAlgoAPI_Cut(ZavShapeOf(*tube), drill).Shape();
  BRepFilletAPI_MakeFillet rounds(drilled);
  // Where two cylinders cross, the edge is a spline. The circles at the ends of the tube and the
  // straight seams are of other kinds and stay sharp.
  for (const TopoDS_Edge& edge : EachEdge(drilled))
    if (BRepAdaptor_Curve(edge).GetType() == GeomAbs_BSplineCurve) rounds.Add(1, edge);
  ZavBody* body = ZavBodyOf(scene.factory, rounds.Shape());
  // The half of the drilled hole with x > 0, once in each wall. The loop below adds a round at
  // each of the four mouths, at 45 degrees on the same half, near the edge that was there before
  // rounding.
  std::vector<ZavMathPoint> faces{{5, 14, 20}, {5, -14, 20}};
  const double half = 5 * std::sqrt(0.5);
  for (const double radius : {10., 18.})
    for (const int side : {-1, 1}) faces.push_back({half, side * std::sqrt(radius * radius - half * half), 20 + half});
  const auto op = Erase(body, faces);
  op->SetAllowPartialErase(true);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(tube), FaceCount(tube)));
  ZavListPtrZavFace left;
  op->GetNotErasedFaces(left);
  // Partial erasing was allowed, so Run would succeed with leftovers as well; only the empty list
  // shows that all of it went.
  EXPECT_TRUE(left.IsEmpty());
}

// Both pieces of its bevel return on one edge, together with those that they meet in a corner.
TEST_F(EraseFaces, ASlotAcrossABevelLeavesTheCornerFarOff) {
  ZavBody* block = scene.Block(90, 70, 30);
  ZavBody* body = scene.Chamfered(scene.Cut(block, scene.Block({20, -1, 20}, {40, 71, 31})),
                                  {{10, 0, 30}, {65, 0, 30}, {90, 35, 30}, {90, 0, 15}}, 2);
  const auto op = Erase(body, {{20, 35, 25}, {40, 35, 25}, {30, 35, 20}});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_EQ(op->GetLastWarning(), nullptr);
  // The pieces of the bevel at x = 10 and x = 65 have to become a single one, so the wanted body
  // gets it from one edge at x = 45. The bevels at x = 90 are the same in both.
  EXPECT_TRUE(
      IsSolid(op->GetResult(), Volume(scene.Chamfered(block, {{45, 0, 30}, {90, 35, 30}, {90, 0, 15}}, 2)), 10));
}

TEST_F(EraseFaces, TheCornerOfABossGoesAboveTheRoundAtItsFoot) {
  ZavBody* boss = scene.Joined(scene.Block(60, 80, 17), scene.Block({18, 24, 10}, {43, 55, 49}));
  // The foot is rounded last in both bodies, so that the wanted one has gone through the same
  // steps except for the round that is erased.
  const auto foot = [&](ZavBody* body) { return scene.Filleted(body, {{18, 39, 17}, {30, 24, 17}}, 2.3); };
  ZavBody* sharp = scene.Filleted(boss, {{43, 39, 17}}, 2.1);
  ZavBody* round = foot(scene.Filleted(sharp, {{18, 24, 32}}, 2));
  const auto op = Erase(round, {{18.5, 24.5, 35}});
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), Volume(foot(sharp)), 0.01);
}

// Its sides lean, and would meet far above the slopes.
TEST_F(EraseFaces, ATipGrowsSharpBetweenItsSlopes) {
  // The wedges grow along y. The lower one goes from 10 by 10 to 6 by 6 over a height of 20; the
  // neck stands exactly on that and goes on to 4 by 4 over a height of 2.
  const gp_Ax2 foot({0, 0, 0}, {0, 0, 1}, {1, 0, 0}), neck({2, 20, 2}, {0, 0, 1}, {1, 0, 0});
  ZavBody* pin =
      scene.Joined(ZavBodyOf(scene.factory, ToSolid(BRepPrimAPI_MakeWedge(foot, 10, 20, 10, 2, 2, 8, 8).Shape()).shape),
                   ZavBodyOf(scene.factory, ToSolid(BRepPrimAPI_MakeWedge(neck, 6, 2, 6, 1, 1, 5, 5).Shape()).shape));
  const auto op = Erase(pin, {{5, 22, 5}});
  ASSERT_EQ(op->Run(), 0);
  // The first term is the lower frustum with its ends of 100 and 36 and their mean of 60. The neck
  // loses 2 of its width over a height of 2, so from a width of 6 it comes to a point at a height
  // of 6.
  EXPECT_TRUE(IsSolid(op->GetResult(), 20 * (100 + 60 + 36) / 3. + 36 * 6 / 3., 9));
  EXPECT_FALSE(op->GetLastWarning());
}

TEST_F(EraseFaces, ASideIsNotReplacedByTheRoundOrBevelBesideIt) {
  ZavBody* block = scene.Block(100, 60, 40);
  // Picked is the whole side next to the blunt edge. Letting the round or bevel run on would close
  // the gap, but with another body than the user has in mind, so Run has to fail.
  for (ZavBody* blunt : {scene.Filleted(block, {{100, 0, 20}}, 4), scene.Chamfered(block, {{100, 0, 20}}, 4)})
    EXPECT_NE(Erase(blunt, {{100, 30, 20}})->Run(), 0);
}

TEST_F(EraseFaces, TheSameOperatorRunsAgain) {
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}, {0, 30, 40}}, 5);
  for (const bool straight : {false, true}) {
    const auto op = Erase(round, {{1.5, 30, 38.5}});
    op->SetStraightRemoval(straight);
    // The same operator runs with closure mode 1, 2 and 1 again: neither an earlier result nor a
    // changed option may leave anything behind that alters the next run.
    for (int run = 1; run <= 3; ++run) {
      SCOPED_TRACE(testing::Message() << "run " << run << (straight ? ", straight" : ""));
      op->SetClosureMode(run == 2 ? 2 : 1);
      ASSERT_EQ(op->Run(), 0);
      EXPECT_TRUE(IsSolid(op->GetResult(), 240000 - (1 - Pi / 4) * 25 * 100, 7));
    }
  }
}

TEST_F(EraseFaces, OnlyTheDomainThatHoldsTheFaceChanges) {
  ZavBody* both = scene.Joined(scene.Drilled(scene.Block({0, 0, 0}, {10, 10, 10}), {{5, 5, 2}}),
                               scene.Block({20, 0, 0}, {30, 10, 10}));
  const auto op = Erase(both, {{5, 3, 5}});
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 2000, 0.01);
  EXPECT_EQ(op->GetResult()->GetNbDomains(), 2);
  // Pointers are compared: the other domain has to keep its very faces, not get equal new ones.
  EXPECT_EQ(FaceAt(op->GetResult(), {30, 5, 5}), FaceAt(both, {30, 5, 5}));

  // All six faces of the second block. Nothing of it could close again, so the domain disappears,
  // and the drilled one is left with its 1000 - 40 * Pi and eight faces.
  const auto all = Erase(both, {{20, 5, 5}, {30, 5, 5}, {25, 0, 5}, {25, 10, 5}, {25, 5, 0}, {25, 5, 10}});
  ASSERT_EQ(all->Run(), 0) << all->GetLastErrorText();
  EXPECT_TRUE(IsSolid(all->GetResult(), 1000 - 40 * Pi, 8)) << "the other domain is gone";
}

TEST_F(EraseFaces, SeveralDomainsMayBeEditedAsOne) {
  ZavBody* both = scene.Joined(scene.Drilled(scene.Block({0, 0, 0}, {10, 10, 10}), {{5, 5, 2}}),
                               scene.Drilled(scene.Block({20, 0, 0}, {30, 10, 10}), {{25, 5, 2}}));
  const auto op = Erase(both, {{5, 3, 5}, {25, 3, 5}});
  op->SetNoSplitInDomains();
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // Both holes are gone, and the two blocks still have six faces each: edited as one, they must
  // not be joined.
  EXPECT_TRUE(IsSolid(op->GetResult(), 2000, 12));
  EXPECT_EQ(op->GetResult()->GetNbDomains(), 2);
}

TEST_F(EraseFaces, VolumesGoOnSharingTheirWall) {
  ZavBody* left = scene.Drilled(scene.Block({0, 0, 0}, {10, 10, 10}), {{5, 5, 2}});
  const auto fuse =
      ZavCreateCompatibleForHox(&scene.factory, &scene.topData, left, scene.Block({10, 0, 0}, {20, 10, 10}));
  ASSERT_EQ(fuse->Run(), 0);
  ZavBody* both = fuse->GetResult();
  const auto hole = Erase(both, {{5, 3, 5}});
  ASSERT_EQ(hole->Run(), 0);
  // Eleven, as the two blocks share the wall at x = 10: twice six less one.
  EXPECT_TRUE(IsSolid(hole->GetResult(), 2000, 11));

  // Without this wall two volumes become one, which the operator refuses until it is allowed. The
  // hole then remains, and the sides that lay flush on both volumes count as one face each: six
  // and the two halves of the hole.
  const auto wall = Erase(both, {{10, 5, 5}});
  EXPECT_NE(wall->Run(), 0);
  EXPECT_EQ(wall->GetResult(), nullptr);
  wall->SetAllowDimensionChange(true);
  ASSERT_EQ(wall->Run(), 0) << wall->GetLastErrorText();
  EXPECT_TRUE(IsSolid(wall->GetResult(), 2000 - 40 * Pi, 8)) << "the volumes are one";
}

// It moves and leans with the side that it is flush with, and goes alone, whichever volume comes first.
TEST_F(EraseFaces, AWallMayBePartOfALargerSide) {
  // The side of the tall block at x = 30 is shared with the low one up to z = 10 and lies free
  // above that. Together they have 24000 + 8000 = 32000.
  ZavBody *tall = scene.Block({0, 0, 0}, {30, 40, 20}), *low = scene.Block({30, 0, 0}, {50, 40, 10});
  for (const ZavListPtrZavBody& volumes : {ZavListPtrZavBody{tall, low}, ZavListPtrZavBody{low, tall}}) {
    SCOPED_TRACE(volumes[1] == tall ? "tall one first" : "low one first");
    ZavBody* both = scene.Glued(volumes);
    const auto erase = Erase(both, {{30, 20, 5}});
    erase->SetAllowDimensionChange(true);
    ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
    EXPECT_TRUE(IsSolid(erase->GetResult(), 32000, 8));

    const ZavListPtrZavFace wall{FaceAt(both, {30, 20, 5})};
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, both, wall,
                                                         ZavMathTransformation(ZavMathVector(5, 0, 0)));
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    // Below z = 10 the move only shifts the border between the two volumes. Above, the free part
    // of the side comes along and adds 5 * 40 * 10.
    EXPECT_NEAR(Volume(move->GetResult()), 32000 + 5 * 40 * 10, 0.01);

    const auto lean = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, both, wall, 0.1);
    lean->SetNeutral({FaceAt(both, {40, 20, 0})});
    lean->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(lean->Run(), 0) << lean->GetLastErrorText();
    // The side turns about its line in the bottom, so at height z it has moved by z * tan(0.1).
    // Only the free part from z = 10 to 20 changes the whole volume. The sign is left open, as it
    // depends on the direction of the lean.
    EXPECT_NEAR(std::abs(Volume(lean->GetResult()) - 32000), std::tan(0.1) * (20 * 20 - 10 * 10) / 2 * 40, 0.01);
  }
}

TEST_F(EraseFaces, AGapThatStaysOpenIsRefusedUntilTheCallerAllowsMore) {
  ZavBody* block = scene.Block(100, 60, 40);
  const auto op = Erase(block, {{100, 30, 20}});
  EXPECT_TRUE(op->GetClosureSuccess()) << "nothing has failed yet";
  EXPECT_NE(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), nullptr);
  // The same pick and the same operator: now Run succeeds, though the face could not go. The body
  // keeps its volume, and the list is what tells the caller about it.
  op->SetAllowPartialErase(true);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 240000, 0.01);
  ZavListPtrZavFace left;
  op->GetNotErasedFaces(left);
  EXPECT_EQ(left, ZavListPtrZavFace{FaceAt(block, {100, 30, 20})});
}

// Its border need not lie in a plane.
TEST_F(EraseFaces, APocketGoesFromAnOpenSkin) {
  ZavBody* solid =
      scene.Cut(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5), scene.Block({40, 20, 30}, {60, 40, 41}));
  ZavListPtrZavFace faces;
  solid->GetAllFaces(faces);
  // Taking away three sides that meet leaves an open skin of nine faces: three sides, the round
  // and the five of the pocket. Without the pocket four are left.
  faces.Remove({FaceAt(solid, {0, 30, 20}), FaceAt(solid, {50, 0, 20}), FaceAt(solid, {50, 30, 0})});
  ZavBody* open = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell(faces));
  const auto op = Erase(open, {{50, 30, 30}, {40, 30, 35}, {60, 30, 35}, {50, 20, 35}, {50, 40, 35}});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(op->GetClosureSuccess());
  EXPECT_EQ(FaceCount(op->GetResult()), 4);
}

// Its neighbours meet 75 beyond it.
TEST_F(EraseFaces, TheShortSideOfASheetGoesFarOut) {
  const ZavBody* wedge = ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(100, 50, 10, 20, 0, 80, 10).Solid());
  ZavBody* sheet = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(wedge, {50, 25, 10})}, wedge);
  // No face is named, as the sheet consists of a single one; what has to go is its edge.
  const auto op = Erase(sheet, {});
  op->SetEdgeToEraseList({EdgeNear(sheet, {50, 50, 10})});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // The width shrinks from 100 to 60 over 50, so the sides meet at a height of 125, and the
  // triangle has 100 * 125 / 2.
  EXPECT_NEAR(Area(op->GetResult()), 6250, 0.01);
}

// Front and back run past each other for ever, which is no crossing.
TEST_F(EraseFaces, NeighbouringSidesMayLeaveASkin) {
  const auto op = Erase(scene.Block(100, 60, 40), {{50, 30, 40}, {100, 30, 20}});
  op->SetAllowDimensionChange(true);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // The block has an area of 24800; without its top of 6000 and its side of 2400 that makes 16400.
  // The other faces must neither grow nor shrink.
  EXPECT_NEAR(Area(op->GetResult()), 16400, 0.01);
}

TEST_F(EraseFaces, OneOfTwoSolidsMayBecomeASkin) {
  ZavBody* two = scene.Joined(scene.Block(10, 10, 10), scene.Block({50, 0, 0}, {60, 10, 20}));
  const auto op = Erase(two, {{5, 5, 10}});
  op->SetAllowDimensionChange(true);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(op->GetDimensionChanged());
  // The open box of five faces adds nothing to the volume, so the 2000 are those of the untouched
  // solid.
  EXPECT_NEAR(Volume(op->GetResult()), 2000, 0.01);
  EXPECT_EQ(FaceCount(op->GetResult()), 5 + 6);
}

// Whatever else is picked that cannot go: the side beside a bevel as well, which the bevel could close as a wedge.
TEST_F(EraseFaces, WhatStandsInASideMayGoWithoutIt) {
  const auto drill = [&](ZavBody* body) { return scene.Drilled(body, {{50, 30, 5}}); };
  ZavBody* block = scene.Block(100, 60, 10);
  ZavBody* bevelled = scene.Chamfered(block, {EdgeAt{100, 60, 5}}, 2);
  ZavBody* sunk = scene.Chamfered(scene.Drilled(block, {{20, 40, 6}}), {EdgeAt{20, 46, 10}, EdgeAt{20, 34, 10}}, 2);
  const ZavMathPoint top(5, 5, 10), foot(5, 5, 0), side(100, 20, 5);
  // Each pair holds a body and the picks that have to stay. The hole at x = 50 is drilled and
  // picked in addition, so that the wanted result is always the body as it was before drilling.
  for (const auto& [body, staying] : {std::pair(block, std::vector{top}),
                                      {block, {top, foot, side}},
                                      {bevelled, {side}},
                                      {bevelled, {top, side}},
                                      {sunk, {top}}}) {
    ZavBody* plate = drill(body);
    std::vector<ZavMathPoint> picked = staying;
    picked.insert(picked.end(), {{55, 30, 5}, {45, 30, 5}});
    const auto op = Erase(plate, picked);
    op->SetAllowPartialErase(true);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(body), FaceCount(body)));
    EXPECT_EQ(op->GetLastWarningText(), "");
    ZavListPtrZavFace left, wanted;
    op->GetNotErasedFaces(left);
    for (const ZavMathPoint& at : staying) wanted.Append(FaceAt(plate, at));
    // Equal in number and without a difference means the same faces in whatever order.
    EXPECT_TRUE(left.Size() == wanted.Size() && left.Difference(wanted).IsEmpty());
  }
}

TEST_F(EraseFaces, WhatGoesBesideAPlaneOfSymmetryGoesOnBothSides) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}, {50, 10, 5}});
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  // The hole at x = 25 has a twin at x = 75, so both go and one is left. The hole at x = 50 lies
  // on the plane itself and is its own twin, so that two are left.
  for (const auto& [hole, left] : {std::pair(ZavMathPoint(25, 25, 5), 1), std::pair(ZavMathPoint(50, 5, 5), 2)}) {
    const auto op = Erase(plate, {hole});
    op->SetWumBaseServices(&services);
    // The second run must find the mirrored faces anew and give the same result.
    for (int run = 1; run <= 2; ++run) {
      ASSERT_EQ(op->Run(), 0);
      EXPECT_NEAR(Volume(op->GetResult()), 60000 - left * 250 * Pi, 0.01);
    }
  }
}

// As parts have them that were measured, or came through another system.
TEST_F(EraseFaces, ASmallStepGoesWhenItsTreadsAreNearlyLevel) {
  ZavBody* stair = scene.Cut(scene.Block(100, 60, 40), scene.Block({70, -1, 39.95}, {101, 61, 41}));
  ZavBody* bore = scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 10}});
  bore = scene.Cut(bore, scene.Cylinder(50, 30, 10.05, 20, 30));
  const struct {
    const char* what;
    ZavBody* body;
    ZavMathPoint face;
    double volume;
    int faces;
  } cases[] = {{"a step on the outside", stair, {70, 30, 39.97}, 240000, 6},
               {"a step in a bore", bore, {50, 40.02, 30}, 240000 - 4000 * Pi, 10}};  // round faces go on as neighbours
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    const auto op = Erase(each.body, {each.face});
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsSolid(op->GetResult(), each.volume, each.faces));
    // The treads are 0.05 apart. A limit of 0.04 is therefore too strict, while 1 would do, so
    // that the last refusal can only come from the other option.
    op->SetMaxDeviationAllowed(0.04);
    EXPECT_NE(op->Run(), 0) << "too far apart";
    op->SetMaxDeviationAllowed(1);
    op->SetAllowLocalRegularization(0);
    EXPECT_NE(op->Run(), 0) << "only exactly";
  }
}

// Without its inner round, the corner of a thin wall would stick out through the outer one.
TEST_F(EraseFaces, NeighboursThatWouldCrossOthersLeaveNoHoleEither) {
  // With both axes at (10, 10), the sharp inner corner at (2, 2) would be 11.3 away from them, but
  // the outer round has a radius of 10.
  ZavBody* inner = scene.Filleted(scene.Block({2, 2, 2}, {98, 58, 50}), {{2, 2, 20}}, 8);
  ZavBody* wall = scene.Cut(scene.Filleted(scene.Block(100, 60, 40), {{0, 0, 20}}, 10), inner);
  const auto op = Erase(wall, {{4.343, 4.343, 20}});
  op->SetDRepBehavior(nullptr);  // as a fillet it would take the outer one along
  op->SetAllowDimensionChange(true);
  EXPECT_NE(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), nullptr);
}

// Its sides meet below the ceiling of the recess on the other side of the plate, which leaves it above them.
TEST_F(EraseFaces, ARoundBottomStaysWhereARecessLiesBehind) {
  BRepBuilderAPI_MakePolygon outline(gp_Pnt(24, 0, 20), gp_Pnt(36, 0, 20), gp_Pnt(30, 0, 8), true);
  const TopoDS_Shape groove = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 40, 0));
  ZavBody* body = scene.Cut(scene.Block(60, 40, 20), ZavBodyOf(scene.factory, groove));
  body = scene.Filleted(body, {{30, 20, 8}}, 3);
  // The groove would come to its edge at z = 8 again, and the round that has to go has its bottom
  // at 11.7. A recess up to 7 leaves 1 of material below that edge; one up to 9 would be broken
  // open.
  EXPECT_EQ(Erase(scene.Cut(body, scene.Block({20, 10, 0}, {40, 30, 7})), {{30, 5, 11.7}})->Run(), 0);
  EXPECT_NE(Erase(scene.Cut(body, scene.Block({20, 10, 0}, {40, 30, 9})), {{30, 5, 11.7}})->Run(), 0);
}

TEST_F(EraseFaces, ARecordRunsAgainAlsoEnlarged) {
  const auto op = Erase(scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}}), {{25, 25, 5}});
  ZavMathStream record;
  // The input is written without running the operator first; the replay has to work from that
  // alone. At twice the size the volume is eight times as large, so 480000.
  op->WriteInput(record);
  for (const double scale : {1.0, 2.0}) {
    EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeEraseFace, scale), 60000 * scale * scale * scale, 0.01);
  }
}

// As files store it whose sketches were not exact.
TEST_F(EraseFaces, AHoleGoesByOneHalfAlsoWhereTheOtherLiesALittleOff) {
  ZavBody* body = scene.Block(100, 60, 40);
  // The first pass cuts the half with x < 50, the second the one with x > 50, whose axis is off by
  // 0.002. The pick at x = 60 names only the second half.
  for (const auto& [x, other] : {std::pair(50., 50.), {50.002, 30.}})
    body = scene.Cut(body,
                     scene.Cut(scene.Cylinder(x, 30, 10, 50, -5), scene.Block({other, 0, -10}, {other + 20, 60, 60})));
  const auto erase = Erase(body, {{60, 30, 20}});
  ASSERT_EQ(erase->Run(), 0);
  EXPECT_NEAR(Volume(erase->GetResult()), 240000, 0.01);
}

TEST_F(EraseFaces, ABossComesDownWithTheOneThatItStandsOn) {
  ZavBody* lower = scene.Joined(scene.Block(100, 60, 40), scene.Block({20, 20, 40}, {60, 40, 55}));
  const auto erase = Erase(scene.Joined(lower, scene.Block({30, 25, 55}, {50, 35, 60})),
                           {{20, 30, 50}, {60, 30, 50}, {40, 20, 50}, {40, 40, 50}});
  ASSERT_EQ(erase->Run(), 0);
  // Only the four walls of the lower boss are picked. The upper one keeps its top at z = 60 and
  // its sides run down to the plate at 40: 20 * 10 * 20 = 4000 on top of 240000, with five faces
  // more than the block.
  EXPECT_TRUE(IsSolid(erase->GetResult(), 244000, 11));
}

// The foot of the stud could close the plate without them, so that only the stud would be left.
TEST_F(EraseFaces, DoNotTakeTheBodyAlong) {
  ZavBody* plate = scene.Joined(scene.Block(100, 60, 20), scene.Cylinder(25, 30, 8, 21, 19));
  ZavBody* shaft =
      scene.Drilled(scene.Joined(scene.Cylinder(0, 0, 30, 20), scene.Cylinder(0, 0, 10, 31, 19)), {{20, 0, 3}});
  for (const auto& [body, picked] : {std::pair(plate, std::vector<ZavMathPoint>{{60, 10, 20}, {100, 30, 10}}),
                                     {shaft, {{23, 0, 10}, {17, 0, 10}, {0, 20, 20}}}}) {
    const auto erase = Erase(body, picked);
    EXPECT_NE(erase->Run(), 0);
    EXPECT_FALSE(erase->GetResult());
  }
}

// A stud by its rim, and a square that is printed on a side by one of its lines.
TEST_F(EraseFaces, ByAnEdgeGoesWhatItBounds) {
  ZavBody* block = scene.Block(100, 60, 40);
  const TopoDS_Wire square =
      BRepBuilderAPI_MakePolygon(gp_Pnt(20, 20, 40), gp_Pnt(40, 20, 40), gp_Pnt(40, 40, 40), gp_Pnt(20, 40, 40), true);
  // The wire parts the top without changing the shape, so the printed body has the same volume and
  // only one face more.
  ZavBody* printed = ZavBodyOf(scene.factory, CutBySkin(ZavShapeOf(*block), square).shape);
  ASSERT_EQ(FaceCount(printed), 7);
  for (const auto& [body, at] :
       {std::pair(scene.Joined(block, scene.Cylinder(50, 30, 10, 10, 40)), ZavMathPoint(60, 30, 50)),
        {printed, {30, 20, 40}}}) {
    const auto erase = Erase(body, {});
    erase->SetEdgeToEraseList({EdgeNear(body, at)});
    ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
    EXPECT_TRUE(IsSolid(erase->GetResult(), 240000, 6));
    EXPECT_EQ(erase->GetLastWarning(), nullptr);
  }
}

// The hole in a hub stays below it, whether the hub is picked by its side alone or with its top; one that ends within
// the hub goes with it.
TEST_F(EraseFaces, AHubGoesAroundItsHole) {
  ZavBody* plate = scene.Block(100, 60, 10);
  ZavBody* hub = scene.Joined(plate, scene.Cylinder(50, 30, 10, 16, 9));
  // The bore goes through everything, ends within the plate at z = 5, or ends within the hub at z
  // = 15, which is above the plate. In the last case cutting the plate with it changes nothing, so
  // that the plain plate is wanted.
  for (const double floor : {-1., 5., 15.})
    for (const bool withTop : {false, true}) {
      const ZavBody* bore = scene.Cylinder(50, 30, 4, 40, floor);
      std::vector<ZavMathPoint> picked{{60, 30, 18}};
      if (withTop) picked.push_back({57, 30, 25});
      const auto erase = Erase(scene.Cut(hub, bore), picked);
      ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
      const ZavBody* drilled = scene.Cut(plate, bore);
      EXPECT_TRUE(IsSolid(erase->GetResult(), Volume(drilled), FaceCount(drilled)));
    }

  const auto thread = BRepPrimAPI_MakeCylinder(gp_Ax2({50, 30, 18}, gp::DX()), 2, 20).Solid();  // for a set screw
  const ZavBody* bore = scene.Cylinder(50, 30, 4, 40, -1);
  // The cross hole starts on the axis and leaves the hub at one side only. It has to disappear
  // with the hub, while the bore below stays.
  const auto erase = Erase(scene.Cut(scene.Cut(hub, bore), ZavBodyOf(scene.factory, thread)), {{50, 40, 18}});
  ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
  EXPECT_NEAR(Volume(erase->GetResult()), Volume(scene.Cut(plate, bore)), 0.01);
}

TEST_F(EraseFaces, WhereNeighboursNeverMeetTheyRunOnUpToTheNextFace) {
  const ZavBody* block = scene.Block(100, 60, 40);
  const ZavBody* lintel = scene.Cut(block, scene.Block({-1, -1, 10}, {80, 61, 30}));
  const ZavBody* drill = scene.Joined(scene.Cylinder(50, 30, 3, 20, 30), scene.Cone(50, 30, 0, 3, 2, 28));
  const ZavBody* hole = scene.Cut(block, scene.Cylinder(50, 30, 3, 42, -1));
  const auto slotFrom = [&](double x) { return scene.Cut(block, scene.Block({x, 27, 20}, {101, 33, 41})); };
  // A result of null means that the operator has to refuse.
  struct Case {
    const char* what;
    ZavBody* body;
    ZavMathPoint face;
    const ZavBody* result;
  };
  // Floor, tip and slot end run on until they leave the block, and the pin grows up to the lintel
  // at z = 30. The cylinders and boxes for the wanted bodies reach farther than that, which
  // changes nothing in the result. The treads beside the riser are at different heights, and no
  // such way out exists there.
  for (const Case& each : std::vector<Case>{
           {"a blind hole's floor", scene.Cut(block, scene.Cylinder(50, 30, 3, 20, 30)), {50, 30, 30}, hole},
           {"the tip that a drill left", scene.Cut(block, drill), {51.5, 30, 29}, hole},
           {"a slot's end", slotFrom(60), {60, 30, 30}, slotFrom(-1)},
           {"the top of a pin below a lintel",
            scene.Joined(lintel, scene.Cylinder(40, 30, 2, 8, 9)),
            {40, 30, 17},
            scene.Joined(lintel, scene.Cylinder(40, 30, 2, 22, 9))},
           {"a step's riser", scene.Cut(block, scene.Block({-1, -1, 30}, {50, 61, 41})), {50, 30, 35}, nullptr}}) {
    SCOPED_TRACE(each.what);
    const auto erase = Erase(each.body, {each.face});
    EXPECT_EQ(erase->Run() == 0, each.result != nullptr) << erase->GetLastErrorText();
    if (!each.result) continue;
    EXPECT_TRUE(IsSolid(erase->GetResult(), Volume(each.result), FaceCount(each.result)));
  }
}

// Only the wall went, and left a hole.
TEST_F(EraseFaces, ASlotInAnOpenSkinRunsOnToo) {
  const ZavBody* block = scene.Block(100, 60, 40);
  const auto slotFrom = [&](double x) { return scene.Cut(block, scene.Block({x, 27, 20}, {101, 33, 41})); };
  const ZavBody* solid = slotFrom(60);
  ZavListPtrZavFace faces;
  solid->GetAllFaces(faces);
  faces.Remove({FaceAt(solid, {50, 30, 0})});
  const auto erase = Erase(ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell(faces)), {{60, 30, 30}});
  ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
  EXPECT_TRUE(erase->GetClosureSuccess());
  // The slot now goes through to x = 0 as in the solid, and the skin lacks just the bottom of 100
  // * 60.
  EXPECT_NEAR(Area(erase->GetResult()), Area(slotFrom(-1)) - 6000, 0.01);
}

TEST_F(EraseFaces, EachOfSeveralEqualPocketsLosesItsFloor) {
  ZavBody* pockets = scene.Block(120, 60, 20);
  for (const double x : {20., 52., 84.}) pockets = scene.Cut(pockets, scene.Block({x, 24, 12}, {x + 16, 36, 21}));
  // The pockets have to be known as a pattern first: only one floor is picked below, and the
  // others follow as its instances.
  const auto recognise =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, pockets, ZavDRepBehavior::Patterns);
  ASSERT_EQ(recognise->Run(), 0);
  const auto erase = Erase(recognise->GetResult(), {{28, 30, 12}});
  ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
  // All three pockets go right through the 20 of height, each with 16 * 12 of the section, and
  // have four walls each: 6 + 12 faces.
  EXPECT_TRUE(IsSolid(erase->GetResult(), 20. * (120 * 60 - 3 * 16 * 12), 18));
}

TEST_F(EraseFaces, TheSidesOfASlitGoTogether) {
  const ZavBody* clamp = scene.Cut(scene.Block(50, 40, 20), scene.Cylinder(25, 16, 9, 22, -1));
  const ZavBody* ring = scene.Cut(scene.Cylinder(25, 16, 14, 20), scene.Cylinder(25, 16, 9, 22, -1));
  for (const ZavBody* whole : {clamp, ring}) {
    // The slit begins on the axis, within the empty hole, and cuts the wall on one side only. Its
    // two sides are parallel and never meet, so the gap closes only when the faces around it join
    // across both of them.
    const auto erase = Erase(scene.Cut(whole, scene.Block({24, 16, -1}, {26, 41, 21})), {{24, 27, 10}, {26, 27, 10}});
    ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
    EXPECT_TRUE(IsSolid(erase->GetResult(), Volume(whole), FaceCount(whole)));
  }
}

TEST_F(EraseFaces, AShallowStepLeavesTheBevelOfItsRimBehind) {
  const ZavBody* bevelled = scene.Chamfered(scene.Block(60, 40, 20), {{30, 0, 20}}, 2);
  // The cut is 0.5 deep and takes the upper quarter of the bevel, which reached from z = 18 to 20.
  // The remaining piece was not picked and has to grow up to the top again.
  const auto erase =
      Erase(scene.Cut(bevelled, scene.Block({-1, -1, 19.5}, {61, 8, 21})), {{30, 5, 19.5}, {30, 8, 19.75}});
  ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
  EXPECT_TRUE(IsSolid(erase->GetResult(), 60. * (40 * 20 - 2), 7));
  EXPECT_EQ(erase->GetLastWarning(), nullptr) << erase->GetLastWarningText();
}

// Its rim is bevelled all around. What the cut has left of the bevel is no higher than the cut is deep, or lies on both
// sides of it.
TEST_F(EraseFaces, CutsIntoABevelLeaveItBehind) {
  const ZavBody* bevelled =
      scene.Chamfered(scene.Block(60, 40, 20), {{30, 0, 20}, {30, 40, 20}, {0, 20, 20}, {60, 20, 20}}, 3);
  // In the section the bevel leads from (0, 17) to (3, 20). The step leaves it up to 18.5, as high
  // as the cut is deep. The groove cuts out the part from 18.2 to 19 and leaves a strip on either
  // side. The notch does the same along 20 only, and so has two small end walls as well.
  const struct {
    const char* what;
    ZavBody* cut;
    std::vector<ZavMathPoint> faces;
  } cases[] = {
      {"a step", scene.Block({-1, -1, 18.5}, {61, 8, 21}), {{30, 5, 18.5}, {30, 8, 19}}},
      {"a groove", scene.Block({-1, -1, 18.2}, {61, 2, 21}), {{30, 1.6, 18.2}, {30, 2, 18.6}}},
      {"a notch",
       scene.Block({20, -1, 18.2}, {40, 2, 21}),
       {{30, 1.6, 18.2}, {30, 2, 18.6}, {20, 1.7, 18.5}, {40, 1.7, 18.5}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto erase = Erase(scene.Cut(bevelled, c.cut), c.faces);
    ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
    // Six sides and four bevels: strips that were parted have to be one face again.
    EXPECT_TRUE(IsSolid(erase->GetResult(), Volume(bevelled), 10));
  }
}

// A small pin stands out of a larger boss, within the corner of the square around that.
TEST_F(EraseFaces, APinThatRanIntoABossIsWholeWithoutIt) {
  const ZavBody* pinned = scene.Joined(scene.Block(20, 20, 8), scene.Cylinder(9.5, 5.5, 1.5, 2, 8));
  ZavBody* body = scene.Joined(pinned, scene.Cylinder(11, 7, 3, 6, 8));
  // The axes of pin and boss are 2.12 apart, so the pin stands out of the boss by 0.62. Its other
  // part was inside the boss and has no faces in this body; they have to come from the part that
  // is visible.
  const auto erase = Erase(body, {{14, 7, 12}, {8, 7, 12}, {11, 10, 12}, {11, 4, 12}, {11, 7, 14}});
  ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
  EXPECT_TRUE(IsSolid(erase->GetResult(), Volume(pinned), FaceCount(pinned)));
}

// It would run on through the solid, or keep the pocket from going.
TEST_F(EraseFaces, WhatMeetsAPocketOrBossEndsAtTheWallThatWasThere) {
  ZavBody* block = scene.Block(100, 60, 20);
  ZavBody* pocket = scene.Block({20, 15, 8}, {50, 45, 21});
  // The wall at x = 50 is named twice, on both sides of the cut that enters there, since a cut
  // down to the floor parts it into two faces.
  const std::vector<ZavMathPoint> walls{{20, 30, 15}, {35, 15, 15}, {35, 45, 15}, {50, 20, 15}, {50, 40, 15}};
  std::vector<ZavMathPoint> all = walls;
  all.push_back({35, 30, 8});
  const struct {
    const char* what;
    ZavBody* other;
    std::vector<ZavMathPoint> faces;
  } cases[] = {
      {"a slot", scene.Block({50, 27, 12}, {101, 33, 21}), all},
      {"a tunnel", scene.Block({50, 27, 11}, {101, 33, 16}), all},
      {"a shallower pocket", scene.Block({50, 25, 12}, {80, 35, 21}), all},
      {"a pocket with the same floor", scene.Block({50, 25, 8}, {80, 35, 21}), walls},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // What is wanted never had the big pocket, and so has an end wall at x = 50 that the body to
    // be edited does not contain.
    const ZavBody* wanted = scene.Cut(block, c.other);
    const auto erase = Erase(scene.Cut(scene.Cut(block, pocket), c.other), c.faces);
    ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
    EXPECT_TRUE(IsSolid(erase->GetResult(), Volume(wanted), FaceCount(wanted)));
  }
  const ZavBody* ribbed = scene.Joined(block, scene.Block({50, 27, 20}, {70, 33, 28}));
  const auto erase = Erase(scene.Joined(ribbed, scene.Block({20, 15, 20}, {50, 45, 35})),
                           {{20, 30, 25}, {35, 15, 25}, {35, 45, 25}, {50, 20, 25}, {35, 30, 35}});
  ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
  // The same the other way round: the rib ended in the wall of the boss, and needs an end face of
  // its own at x = 50.
  EXPECT_TRUE(IsSolid(erase->GetResult(), Volume(ribbed), FaceCount(ribbed)));
}

// Both run along the whole block, the other one less deep.
TEST_F(EraseFaces, ASlotBesideTheErasedOneStays) {
  ZavBody *block = scene.Block(100, 60, 30), *beside = scene.Block({-1, 40, 18}, {101, 51, 31});
  // The slots touch at y = 40, where only the step from z = 13 to 18 is left between them. It is
  // picked, but above it the slot that stays needs a side of its own, which is missing as yet.
  const auto erase = Erase(scene.Cut(scene.Cut(block, scene.Block({-1, 33, 13}, {101, 40, 31})), beside),
                           {{50, 35, 13}, {50, 33, 20}, {50, 40, 15}});
  ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
  const ZavBody* wanted = scene.Cut(block, beside);
  EXPECT_TRUE(IsSolid(erase->GetResult(), Volume(wanted), FaceCount(wanted)));
}

// Only what stands on the plate is cut by the pocket, too: it gets no higher there.
TEST_F(EraseFaces, APocketIsFilledUpToThePlateBesideABoss) {
  const ZavBody* whole = scene.Joined(scene.Block(100, 60, 20), scene.Cylinder(50, 20, 7, 40));
  const auto erase = Erase(scene.Cut(whole, scene.Block({45, 22, 10}, {70, 45, 50})),
                           {{60, 30, 10}, {60, 22, 15}, {60, 45, 15}, {45, 35, 15}, {70, 30, 15}});
  // Refusing is accepted here as well. If it runs, the cut part of the boss may come back or not,
  // but the result must not exceed the body before the pocket.
  if (erase->Run() == 0) {
    EXPECT_LT(Volume(erase->GetResult()), Volume(whole) + 1e-3);
  }
}

TEST_F(EraseFaces, ABlindHoleHalfInAPinLeavesIt) {
  // The axes are 4.68 apart, so the hole of radius 4.5 breaks out through the side of the pin of
  // radius 7. Once it is erased, that side has to close to a full circle again, and the top of the
  // plate beside it as well.
  const ZavBody* whole = scene.Joined(scene.Block(100, 70, 30), scene.Cylinder(39.2, 34.2, 7, 15, 30));
  const auto erase = Erase(scene.Cut(whole, scene.Cylinder(40.5, 38.7, 4.5, 50, 15)),
                           {{40.5, 38.7, 15}, {36, 38.7, 20}, {45, 38.7, 20}, {40.5, 43.2, 20}, {40.5, 34.2, 20}});
  ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
  EXPECT_TRUE(IsSolid(erase->GetResult(), Volume(whole), FaceCount(whole)));
}
