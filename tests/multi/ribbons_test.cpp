/*
 * Rounds and breaks edges of simple solids and compares the results with volumes worked out by
 * hand. Helpers in the fixture find edges by a point near them, wrap them into ribbons and hand
 * these to a fillet or chamfer operator; a test then sets its options, runs the operator and looks
 * at the body, the bones or the error. A run starts from the input body, so an operator can get
 * other ribbons and run again. A second fixture adds two bosses declared as a pattern, where a
 * ribbon on one instance has to reach the other. The last tests replay written records, also
 * enlarged and in an older layout. The factor 1 - pi / 4, or 0.2146018, comes back throughout: it
 * is what a round of radius 1 takes off a square corner per unit of length.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "IsSolid.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavDeclOpFactory.h"
#include "ZavDeclarativeContext.h"
#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavMathStream.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeChamferImpl.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeSingleChamferImpl.h"
#include "ZavRiloShapeSingleFilletImpl.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynProjectPilot.h"

namespace {

// The edge is named by a point near it and not by a pointer, so the same round can be asked for on
// different bodies.
struct Round {
  EdgeAt at;
  double radius;
};

// What users do: pick edges of a solid and say how they shall be rounded or broken.
class Ribbons : public testing::Test {
 protected:
  // The radius lives on the stack and ends with this function. The ribbon outlives it, so its
  // constructor has to take what it needs from the pointer at once.
  static std::unique_ptr<ZavDynEdgeFilletRibbon> Ribbon(const ZavBody* body, const Round& round) {
    ZavDynFilletRadius radius(round.radius);
    return std::make_unique<ZavDynEdgeFilletRibbon>(ZavListPtrZavEdge{Edge(body, round.at)},
                                                    ZavListPtrZavDynFilletRadius{&radius});
  }
  static ZavEdge* Edge(const ZavBody* body, const EdgeAt& at) { return EdgeNear(body, {at.x, at.y, at.z}); }

  // Adds one ribbon for each round, in their order, and leaves the run to the caller, who may set
  // further options first. Once a ribbon is accepted it belongs to the operator, hence the
  // release. The checks are EXPECT because ASSERT cannot be used in a function that returns a
  // value.
  std::unique_ptr<ZavRiloShapeFilletOpe> Fillet(ZavBody* body, const std::vector<Round>& rounds) {
    auto op = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, body);
    op->SetDRepBehavior(&scene.behavior);
    for (const Round& round : rounds) EXPECT_EQ(op->AppendRibbon(Ribbon(body, round).release()), S_OK);
    return op;
  }
  // Puts all edges into one ribbon. The left value is measured on the support faces, if there are
  // any. With ZavDynChamfer_LengthAngle the right value is an angle in degrees and no length.
  std::unique_ptr<ZavRiloShapeChamferOpe> Chamfer(ZavBody* body, const ZavListPtrZavEdge& edges, double left,
                                                  double right, const ZavListPtrZavFace& supports = {},
                                                  ZavDynTypeChamfer type = ZavDynChamfer_TwoLengths) {
    auto op = ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, body, edges, supports, type, left, right);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  // Follows the last live run without a check, so it may be called only after the operator has
  // run.
  static const ZavRiloInfra& InfraOf(const ZavRiloShapeOperator& op) { return op.GetLastLiveRun()->GetLiveInfra(); }

  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
};

}  // namespace

// Deeper than the pocket at the ends of its edge, no bevel fits. Without the round corners one would, on this side
// alone.
TEST_F(Ribbons, BevelsGoAroundARoundCornerOrNowhere) {
  ZavBody* plate = scene.Cut(
      scene.Filleted(scene.Block(60, 60, 3), {EdgeAt{0, 0, 1.5}, {60, 0, 1.5}, {60, 60, 1.5}, {0, 60, 1.5}}, 3),
      scene.Block({10, 50, 0}, {20, 60, 0.5}));
  const ZavListPtrZavEdge edge{EdgeNear(plate, {40, 60, 0})};
  // A bevel of 0.3 takes 0.3 x 0.3 / 2 = 0.045 per unit of length and stays below the 0.5 of the
  // pocket. The border is about 235 long with its corners, so more than 200 units must be gone;
  // the picked side alone would give less than 60.
  const auto small = Chamfer(plate, edge, 0.3, 0.3);
  ASSERT_EQ(small->Run(), 0);
  EXPECT_LT(Volume(small->GetResult()), Volume(plate) - 0.045 * 200) << "all around";
  EXPECT_NE(Chamfer(plate, edge, 0.9, 0.9)->Run(), 0);
}

TEST_F(Ribbons, ChamfersNeedACornerEachOfThem) {
  // Hides the block of the fixture. Its round of 4 meets the top at y = 4 without a corner, and
  // that seam is the smooth edge below.
  ZavBody* block = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 4);
  const auto op = Chamfer(block, {Edge(block, {100, 0, 18})}, 3, 3);
  ZavEdge* smooth = Edge(block, {50, 4, 40});
  // The first ribbon could be built by itself. The second one makes the whole run fail, and the
  // error names the edge of the second alone.
  op->AppendRibbon(new ZavDynChamferRibbon({smooth}, {}, ZavDynChamfer_TwoLengths, 1, 1));
  EXPECT_NE(op->Run(), 0);
  EXPECT_EQ(op->GetLastErrorText(), "The faces beside the edge run on smoothly.");
  EXPECT_EQ(op->GetLastErrorCells(), ZavListPtrZavCell{smooth});
}

TEST_F(Ribbons, EdgesAreRounded) {
  // The hole takes 64 pi x 40 off the block and leaves 231957.5228. The boss stands 4 above the
  // top, so rounds of 2 at its foot and rim together use up its wall.
  ZavBody* drilled = scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 8}});
  ZavBody* boss = scene.Joined(block, scene.Cylinder(50, 30, 12, 44));
  // The volume and the faces are those of the result. A circle consists of two halves, each with a
  // round face of its own, yet one ribbon gives one bone: the drilled rim has 6 + 2 + 2 = 10 faces
  // and 1 bone. Where three edges meet, the corner adds a face but no bone. An inner edge gains
  // material instead of losing it, and a radius of zero changes nothing.
  const struct {
    const char* name;
    ZavBody* body;
    std::vector<Round> rounds;
    double volume;
    int faces, bones;
  } cases[] = {
      {"an upright edge", block, {{{100, 0, 20}, 5}}, 239785.398, 7, 1},
      {"the foot and the rim of a boss, by half its height",
       boss,
       {{{50, 18, 40}, 2}, {{50, 18, 44}, 2}},
       241814.376,
       11,
       2},
      {"the rim of a boss, by its height", boss, {{{50, 18, 44}, 4}}, 241569.944, 9, 1},
      {"three edges that meet", block, {{{50, 0, 40}, 5}, {{100, 30, 40}, 5}, {{100, 0, 20}, 5}}, 238947.916, 10, 3},
      {"a rim, picked by one half", drilled, {{{50, 38, 40}, 2}}, 231957.5228 - 45.5577, 10, 1},
      {"an edge of a thin wall",
       scene.Cut(block, scene.Block({2, 2, 2}, {98, 58, 40})),
       {{{100, 0, 20}, 1}},
       240000 - 96 * 56 * 38 - 8.5841,
       12,
       1},
      {"an inner edge between two outer ones",
       scene.Joined(block, scene.Block({20, -10, 0}, {80, 0, 60})),
       {{{50, 0, 40}, 5}},
       240000 + 36000 + 60 * 25 * (1 - M_PI / 4),
       13,
       1},
      {"a radius of zero", block, {{{100, 0, 20}, 0}}, 240000, 6, 0},
  };
  for (const auto& [name, body, rounds, volume, faces, count] : cases) {
    SCOPED_TRACE(name);
    auto op = Fillet(body, rounds);
    ASSERT_EQ(op->Run(), 0);
    ZavBody* result = op->GetResult();
    EXPECT_TRUE(IsSolid(result, volume, faces));
    ZavListPtrZavBoneFillet bones;
    ZavListPtrZavDynFilletRibbon ribbons;
    ASSERT_EQ(op->GetBoneToRibbonMatching(bones, ribbons), S_OK);
    ASSERT_EQ(bones.Size(), count);
    // Bones count from 1 and rounds from 0. They are compared pairwise, so the bones have to come
    // in the order of the ribbons.
    for (int i = 1; i <= count; ++i) {
      EXPECT_NEAR(bones[i]->GetRadius(), rounds[i - 1].radius, 1e-6);
      // The bones must belong to the live body of the result, not to that of the input.
      EXPECT_TRUE(result->GetLiveBody()->Contains(bones[i]));
    }
  }
}

TEST_F(Ribbons, EdgesAreBroken) {
  const ZavListPtrZavFace top{FaceAt(block, {50, 30, 40})};
  // 5 x 5 / 2 over a length of 100 takes 1250. A length of 10 at 45 degrees gives 10 on the other
  // side as well, so 10 x 10 / 2 x 100 = 5000 goes.
  const struct {
    const char* name;
    ZavListPtrZavFace supports;
    ZavDynTypeChamfer type;
    double left, right, volume;
  } cases[] = {
      {"two lengths", {}, ZavDynChamfer_TwoLengths, 5, 5, 238750},
      {"length and angle", top, ZavDynChamfer_LengthAngle, 10, 45, 235000},
  };
  for (const auto& [name, supports, type, left, right, volume] : cases) {
    SCOPED_TRACE(name);
    auto op = Chamfer(block, {EdgeNear(block, {50, 0, 40})}, left, right, supports, type);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsSolid(op->GetResult(), volume, 7));
    ZavListPtrZavBoneChamfer bones;
    ZavListPtrZavDynChamferRibbon ribbons, asked;
    op->GetRibbons(asked);
    ASSERT_EQ(op->GetBoneToRibbonMatching(bones, ribbons), S_OK);
    EXPECT_EQ(bones.Size(), 1);
    // The caller gets back the ribbons that the operator holds, which lets a bone be traced to
    // what was asked for.
    EXPECT_EQ(ribbons, asked);
  }
}

// One ribbon for edges with different sides: the first length is measured on the face that the caller named.
TEST_F(Ribbons, LengthsAreMeasuredOnTheNamedFace) {
  auto op = Chamfer(block, {EdgeNear(block, {50, 0, 40}), EdgeNear(block, {50, 60, 40})}, 2, 10,
                    {FaceAt(block, {50, 30, 40})});
  ASSERT_EQ(op->Run(), 0);
  // The top loses 2 on both sides: 100 x (60 - 4) = 5600. With the lengths swapped it would be 100
  // x 40 = 4000, while the volume would stay the same, so the area is what tells them apart.
  EXPECT_NEAR(FaceAt(op->GetResult(), {50, 30, 40})->GetArea(), 5600, 0.01);
  EXPECT_NEAR(Volume(op->GetResult()), 238000, 0.01);
}

TEST_F(Ribbons, BothSidesOfAPlaneOfSymmetryGetThem) {
  ZavWumBaseServices services;
  // The planes lie in the middle of the block, at x = 50 and y = 30. Together they carry one
  // upright edge to all four.
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  services.AppendMirrorPlane(ZavMathPlane({0, 30, 0}, {0, 1, 0}));
  const double corner = 40 * (1 - M_PI / 4);  // of an upright edge with radius 1
  auto fillet = Fillet(block, {{{0, 0, 20}, 5}});
  fillet->SetWumBaseServices(&services);
  ASSERT_EQ(fillet->Run(), 0);
  EXPECT_NEAR(Volume(fillet->GetResult()), 240000 - 4 * 25 * corner, 0.01);
  auto smaller = Ribbon(block, {{0, 0, 20}, 3});
  // The ribbon for the same edge takes the place of the old one. Its images have to follow on the
  // next run, so 4 x 9 and not 4 x 25 corners of radius 1 are gone.
  ASSERT_EQ(fillet->UpdateRibbon(smaller.release()), S_OK);
  ASSERT_EQ(fillet->Run(), 0);
  EXPECT_NEAR(Volume(fillet->GetResult()), 240000 - 4 * 9 * corner, 0.01);

  {
    // No plane is given here, and yet all four upright edges are rounded: with this level on, a
    // body centred on the origin counts as symmetric. The braces end the switch before the cases
    // below.
    const auto atOrigin = ZavScopedSwitch::Level(54, 1);
    ZavWumBaseServices none;
    ZavBody* centred = scene.Block({-50, -30, -20}, {50, 30, 20});
    auto everywhere = Fillet(centred, {{{50, 30, 0}, 5}});
    everywhere->SetWumBaseServices(&none);
    ASSERT_EQ(everywhere->Run(), 0);
    EXPECT_NEAR(Volume(everywhere->GetResult()), 240000 - 4 * 25 * corner, 0.01);
  }

  ZavEdge* front = EdgeNear(block, {50, 0, 40});
  // The radii are tied to the vertices of the edge. The plane at x = 50 maps this edge onto itself
  // and the one at y = 30 onto the opposite edge, so two edges are rounded and not four.
  ZavDynFilletRadius start(5, front->GetStartVertex()), end(10, front->GetEndVertex());
  auto growing = Fillet(block, {});
  ASSERT_EQ(growing->AppendRibbon(new ZavDynEdgeFilletRibbon({front}, {&start, &end})), S_OK);
  growing->SetWumBaseServices(&services);
  ASSERT_EQ(growing->Run(), 0);
  // The mean of the squared radius from 5 to 10 is (25 + 50 + 100) / 3 = 175 / 3. Two edges of 100
  // lose about 2504 in all; the wide tolerance leaves room for the shape of a varying round.
  EXPECT_NEAR(Volume(growing->GetResult()), 240000 - 2 * 100 * 0.2146018 * 175 / 3, 30);

  // The section is 2 x 6 / 2 = 6 and goes along four edges of 40. The volume cannot show which
  // side got the 6, so the next check looks at the opposite corner.
  auto chamfer = Chamfer(block, {EdgeNear(block, {0, 0, 20})}, 2, 6, {FaceAt(block, {0, 30, 20})});
  chamfer->SetWumBaseServices(&services);
  ASSERT_EQ(chamfer->Run(), 0);
  EXPECT_NEAR(Volume(chamfer->GetResult()), 240000 - 4 * 6 * 40, 0.01);
  // The point is 5 from the corner at x = 100. It is off the front face if 6 were cut there, and
  // would still lie on it if the image had got the 2.
  EXPECT_EQ(FaceAt(chamfer->GetResult(), {95, 60, 20})->Locate({95, 60, 20}), 1) << "6 along the front";
}

// The whole top of a pin goes, down to a point.
TEST_F(Ribbons, EdgesBeyondAPlaneOfSymmetryKeepValuesOfTheirOwn) {
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  ZavDynFilletRadius five(5), two(2);
  const auto edges = Fillet(block, {});
  edges->AppendRibbon(new ZavDynEdgeFilletRibbon({Edge(block, {0, 0, 20}), Edge(block, {0, 60, 20})}, {&five}));
  // This edge is also the image of the one at x = 0, y = 0, which has the radius 5. The value
  // given to it directly wins, and it is not carried back either: three corners of 5 and one of 2
  // make 3 x 25 + 4.
  edges->AppendRibbon(new ZavDynEdgeFilletRibbon({Edge(block, {100, 0, 20})}, {&two}));
  edges->SetWumBaseServices(&services);
  ASSERT_EQ(edges->Run(), 0);
  EXPECT_NEAR(Volume(edges->GetResult()), 240000 - 40 * (1 - std::numbers::pi / 4) * (3 * 25 + 4), 0.01);
}

// The upper border of a plate with rounded corners, whose sides are 44 long between these. With three of them, the edge
// of 52 leads to the sharp one, to which the border comes back.
TEST_F(Ribbons, AChamferEndsWhereItsEdgeRunsOnSmoothlyIfAskedTo) {
  ZavBody* block = scene.Block(60, 40, 10);
  ZavBody* three = scene.Filleted(block, {{60, 0, 5}, {60, 40, 5}, {0, 40, 5}}, 8);
  ZavBody* plate = scene.Filleted(three, {{0, 0, 5}}, 8);
  // Per unit of length 2 x 2 / 2 = 2 goes, so the straight sides give 2 x (88 + 48) = 272. The
  // four corners make one full turn, on which the centre of the triangle runs at the radius 8 - 2
  // / 3: 2 x 2 pi x (8 - 2 / 3).
  const double around = 2 * (2 * 44 + 2 * 24) + 4 * std::numbers::pi * (8 - 2. / 3);
  // Propagation 0 stops where the edge runs on smoothly: 44 x 2 = 88 on the plate and 52 x 2 = 104
  // on the body with a sharp corner. Propagation 1 goes around the whole border.
  for (const auto& [body, propagation, gone] : {std::tuple(plate, 0, 88.), {plate, 1, around}, {three, 0, 104.}}) {
    const auto op = ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, body, {EdgeNear(body, {30, 0, 10})},
                                                 {}, ZavDynChamfer_TwoLengths, 2, 2, propagation);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Volume(op->GetResult()), Volume(body) - gone, 0.01);
  }
}

TEST_F(Ribbons, ChamfersMayFallALittleShort) {
  // The chamfer is as wide as the pin's radius and as high as the pin, so the top shrinks to a
  // point and a cone is left: pi x 100 x 10 / 3, about 1047. Both halves of the rim have to be
  // picked in the same ribbon.
  ZavBody* pin = scene.Cylinder(0, 0, 10, 10);
  auto op = Chamfer(pin, {EdgeNear(pin, {0, 10, 10}), EdgeNear(pin, {0, -10, 10})}, 10, 10);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_NEAR(Volume(op->GetResult()), 1000 * std::numbers::pi / 3, 0.01);
  op = Chamfer(pin, {EdgeNear(pin, {0, 10, 10}), EdgeNear(pin, {0, -10, 10})}, 10, 10);
  // The approximate mode must still succeed in this limiting case, but may miss the exact volume
  // by 32, about three per cent.
  op->SetApproxChamferMode();
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 1000 * std::numbers::pi / 3, 32);
}

TEST_F(Ribbons, ARadiusMayVary) {
  ZavEdge* edge = EdgeNear(block, {50, 0, 40});
  ZavDynFilletRadius start(5, edge->GetStartVertex()), end(10, edge->GetEndVertex());
  auto op = Fillet(block, {});
  ASSERT_EQ(op->AppendRibbon(new ZavDynEdgeFilletRibbon({edge}, {&start, &end})), S_OK);
  ASSERT_EQ(op->Run(), 0);
  // What is cut away grows with the square of the radius, whose mean is 175 / 3 where it grows evenly.
  ZavBody* round = op->GetResult();
  EXPECT_NEAR(Volume(round), 240000 - 100 * 0.2146018 * 175 / 3, 15);

  // The face is picked at y = 50, well away from the round, which reaches 10 into the top at most.
  const auto higher = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, round,
                                                         ZavListPtrZavFace{FaceAt(round, {50, 50, 40})}, Up(10));
  higher->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(higher->Run(), 0);
  // The full 100 x 60 x 10 = 60000 is gained only if the round rides up with the top and keeps
  // both radii.
  EXPECT_NEAR(Volume(higher->GetResult()) - Volume(round), 60000, 0.1) << "it still does after an edit";
  ZavListPtrZavBoneFillet bones;
  ZavListPtrZavDynFilletRibbon ribbons;
  op->GetBoneToRibbonMatching(bones, ribbons);
  ASSERT_EQ(bones.Size(), 1);
  EXPECT_FALSE(bones[1]->IsConstant());
  // For a radius that varies, the bone reports the larger one, which here is also that at the end
  // of the edge.
  EXPECT_NEAR(bones[1]->GetRadius(), 10, 1e-3);
}

// One ribbon on edges that lie apart, also on two volumes, is the same as one for each of them.
TEST_F(Ribbons, RadiiThatVaryAreThoseOfTheirOwnEdge) {
  // First one volume, then two blocks with a gap from x = 40 to 60. Both bodies have the picked
  // edges at the same places, so the rest of the test serves for both.
  for (ZavBody* body :
       {block, scene.Joined(scene.Block({0, 0, 0}, {40, 60, 40}), scene.Block({60, 0, 0}, {100, 60, 40}))}) {
    ZavEdge *left = Edge(body, {0, 0, 20}), *right = Edge(body, {100, 60, 20});
    ZavDynFilletRadius low(5, VertexNear(body, {0, 0, 0})), high(2, VertexNear(body, {0, 0, 40})),
        rightLow(3, VertexNear(body, {100, 60, 0})), rightHigh(9, VertexNear(body, {100, 60, 40}));
    const auto together = Fillet(body, {}), oneByOne = Fillet(body, {});
    // The radii are listed in mixed order on purpose. They must be matched by their vertices: 5
    // and 2 belong to the left edge, 3 and 9 to the right one.
    together->AppendRibbon(new ZavDynEdgeFilletRibbon({left, right}, {&rightHigh, &low, &rightLow, &high}));
    oneByOne->AppendRibbon(new ZavDynEdgeFilletRibbon({left}, {&low, &high}));
    oneByOne->AppendRibbon(new ZavDynEdgeFilletRibbon({right}, {&rightLow, &rightHigh}));
    ASSERT_EQ(together->Run(), 0) << together->GetLastErrorText();
    ASSERT_EQ(oneByOne->Run(), 0) << oneByOne->GetLastErrorText();
    EXPECT_NEAR(Volume(together->GetResult()), Volume(oneByOne->GetResult()), 1e-3);
    ZavListPtrZavBoneFillet bones;
    ZavListPtrZavDynFilletRibbon ribbons;
    together->GetBoneToRibbonMatching(bones, ribbons);
    // One ribbon on two separate edges gives a bone for each edge.
    EXPECT_EQ(bones.Size(), 2);

    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, together->GetResult(),
                                                         {FaceAt(together->GetResult(), {100, 30, 20})}, By(5, 0));
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    // The moved face is 60 x 40, so 5 outwards adds 12000. That holds in full only if the round
    // beside it goes along with its own radii.
    EXPECT_NEAR(Volume(move->GetResult()), Volume(together->GetResult()) + 12000, 0.01);
  }
}

// From 3 to 5 along one side, and on around the round end: when that side goes out, it alone keeps the change.
TEST_F(Ribbons, RadiiOnAChainBelongToItsEdges) {
  // The cylinder has half the width of the block as its radius and continues the long sides
  // smoothly, so a fillet on the picked edge runs on around it.
  ZavBody* body = scene.Joined(scene.Block(100, 60, 40), scene.Cylinder(100, 30, 30, 40));
  ZavEdge* edge = EdgeNear(body, {50, 0, 40});
  // The direction of the edge is not known beforehand. The radii are therefore assigned by
  // position: 3 at x = 0 and 5 where the round end begins.
  const bool forwards = edge->GetStartVertex()->GetPoint().GetX() < 50;
  ZavDynFilletRadius start(forwards ? 3 : 5, edge->GetStartVertex()), end(forwards ? 5 : 3, edge->GetEndVertex());
  const auto fillet = Fillet(body, {});
  ASSERT_EQ(fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({edge}, {&start, &end})), S_OK);
  ASSERT_EQ(fillet->Run(), 0);
  ZavBody* round = fillet->GetResult();
  // The side goes out by 3 and back, twice. Each move starts from the result of the last one, so
  // an error in the radii would add up.
  for (const double way : {-3., 3., -3., 3.}) {
    // Where the side lies before the move: at 0 when it is about to go out, at -3 when it comes
    // back.
    const double y = way < 0 ? 0 : -3;
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, round, {FaceAt(round, {40, y, 10})},
                                           ZavMathTransformation(ZavMathVector(0, way, 0)));
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    round = move->GetResult();
  }
  // Back in its place, the body must have the volume it started with, so the radii may not have
  // drifted.
  EXPECT_NEAR(Volume(round), Volume(fillet->GetResult()), 0.01);
}

// Built last, a fillet runs over the other one and down the edge behind it.
TEST_F(Ribbons, TheCallerSaysWhichFilletComesLast) {
  auto op = Fillet(block, {{{50, 0, 40}, 5}, {{100, 30, 40}, 3}});
  // The order names the corner and the edge whose fillet is built last there. It is passed by
  // address and has to live until the run is over.
  ZavVertexRibbonOrder order(VertexNear(block, {100, 0, 40}), EdgeNear(block, {100, 30, 40}));
  op->SetVertexRibbonOrderList({&order});
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), 239276.532, 10));
}

// The riser of a step stands above the edge; where its plane crosses it, the fillet ends.
TEST_F(Ribbons, FilletsEndAtFacesAcrossTheirWay) {
  // The tool sticks out by 1 at the sides, the end and the top, so none of its faces coincides
  // with one of the block. It takes 30 x 60 x 20 = 36000 and leaves 204000.
  ZavBody* step = scene.Cut(block, scene.Block({70, -1, 20}, {101, 61, 41}));
  // This form of the order names an edge and the faces that end its fillet. The riser is at x =
  // 70, so 70 of the 100 are rounded.
  ZavVertexRibbonOrder order(EdgeNear(step, {50, 0, 0}), {FaceAt(step, {70, 30, 30})});
  auto op = Fillet(step, {{{50, 0, 0}, 5}});
  op->SetVertexRibbonOrderList({&order});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_NEAR(Volume(op->GetResult()), 204000 - 70 * 25 * 0.2146018, 0.01);
  EXPECT_TRUE(IsValid(op->GetResult()));
}

// What is said of a corner or an end holds beyond a plane of symmetry, too, as if it had been picked there.
TEST_F(Ribbons, OrdersOfFilletsHoldForTheirImages) {
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({0, 30, 0}, {0, 1, 0}));
  ZavBody* step = scene.Cut(block, scene.Block({70, -1, 20}, {101, 61, 41}));
  ZavVertexRibbonOrder end(EdgeNear(step, {50, 0, 0}), {FaceAt(step, {70, 30, 30})});
  auto stopped = Fillet(step, {{{50, 0, 0}, 5}});
  stopped->SetVertexRibbonOrderList({&end});
  stopped->SetWumBaseServices(&services);
  ASSERT_EQ(stopped->Run(), 0) << stopped->GetLastErrorText();
  // The order is given once, for the front edge. Twice 70 are gone, so the image at y = 60 stops
  // at the riser as well.
  EXPECT_NEAR(Volume(stopped->GetResult()), 204000 - 2 * 70 * 25 * 0.2146018, 0.01);

  // An order for the top corner at the given y: the upright edge stands in the first group and the
  // long top edge in the second.
  const auto groupAt = [&](double y) {
    return ZavVertexRibbonOrder(VertexNear(block, {100, y, 40}),
                                {{EdgeNear(block, {100, y, 20})}, {EdgeNear(block, {50, y, 40})}});
  };
  ZavVertexRibbonOrder near = groupAt(0), far = groupAt(60);
  auto both = Fillet(block, {{{100, 0, 20}, 4}, {{50, 0, 40}, 2}, {{100, 60, 20}, 4}, {{50, 60, 40}, 2}});
  both->SetVertexRibbonOrderList({&near, &far});
  ASSERT_EQ(both->Run(), 0) << both->GetLastErrorText();
  // Half of the ribbons and one order, with the plane at y = 30 to supply the rest, must give the
  // same body as the four ribbons and two orders picked by hand.
  auto mirrored = Fillet(block, {{{100, 0, 20}, 4}, {{50, 0, 40}, 2}});
  mirrored->SetVertexRibbonOrderList({&near});
  mirrored->SetWumBaseServices(&services);
  ASSERT_EQ(mirrored->Run(), 0) << mirrored->GetLastErrorText();
  EXPECT_NEAR(Volume(mirrored->GetResult()), Volume(both->GetResult()), 1e-3);
}

TEST_F(Ribbons, RibbonsThatReplaceFeaturesAreTakenAsTheyAre) {
  for (const bool redo : {false, true}) {
    auto op = Fillet(block, {});
    ZavDynFilletRadius five(5);
    // ZavDynEdgeFilletRibbon::None keeps the ribbon from running on over smooth edges. The picked
    // edge has none at its ends, and still the run is refused unless the redo mode is on.
    ASSERT_EQ(op->AppendRibbon(
                  new ZavDynEdgeFilletRibbon({EdgeNear(block, {100, 0, 20})}, {&five}, ZavDynEdgeFilletRibbon::None)),
              S_OK);
    op->SetRedoFeatureMode(redo);
    EXPECT_EQ(op->Run() == 0, redo) << "elsewhere every fillet runs on over smooth edges";
  }
}

// What was built live, one over the other, follows the next edit as if the block had always been longer.
TEST_F(Ribbons, NewRibbonsFollowTheNextEdit) {
  // Builds the whole history at a given length: a round of 10, one of 3 that runs over it, and a
  // chamfer at the other corner. Each step works on the result of the one before, so the order
  // matters.
  const auto build = [&](double length) {
    ZavBody* body = scene.Block(length, 60, 40);
    for (const Round& round : {Round{{length, 0, 20}, 10}, Round{{50, 0, 40}, 3}}) {
      auto fillet = Fillet(body, {round});
      EXPECT_EQ(fillet->Run(), 0);
      body = fillet->GetResult();
    }
    auto chamfer = Chamfer(body, {EdgeNear(body, {length, 60, 20})}, 2, 2);
    EXPECT_EQ(chamfer->Run(), 0);
    return chamfer->GetResult();
  };
  ZavBody *shorter = build(100), *longer = build(110);
  ASSERT_TRUE(shorter && longer);
  auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, shorter,
                                                 ZavListPtrZavFace{FaceAt(shorter, {100, 30, 20})}, By(10, 0));
  move->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(move->Run(), 0);
  // The face that moves by 10 touches both the round of 10 and the chamfer. Volume and number of
  // faces must be those of the block built with a length of 110.
  EXPECT_TRUE(IsSolid(move->GetResult(), Volume(longer), FaceCount(longer)));
}

TEST_F(Ribbons, SectionsThatAreNoCirclesComeBackAsTheyWere) {
  // A parabola that touches both faces at 10 from the corner leaves a third of the triangle of 50
  // outside, which is 100 / 6 per unit of length. A circle would take about 21.46, so the volume
  // shows which section was built.
  auto parabola = Ribbon(block, {{50, 0, 40}, 10});
  parabola->SetFilletSectionType(ZavFilletSectionType_Conic, 0.5);
  const auto fillet = Fillet(block, {});
  ASSERT_EQ(fillet->AppendRibbon(parabola.release()), S_OK);
  ASSERT_EQ(fillet->Run(), 0);
  EXPECT_TRUE(IsSolid(fillet->GetResult(), 240000 - 100 * 100. / 6, 7));
  const ZavListPtrZavFace end{FaceAt(fillet->GetResult(), {100, 30, 20})};
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, fillet->GetResult(), end, By(5, 0));
  move->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(move->Run(), 0);
  // With 5 more in length the block is 252000 and the round 105 long. The section has to be a
  // parabola still, and no warning may say that it was replaced.
  EXPECT_TRUE(IsSolid(move->GetResult(), 252000 - 105 * 100. / 6, 7));
  EXPECT_FALSE(move->GetLastWarning());
}

TEST_F(Ribbons, WithoutDirectEditingEdgesAreChangedAllTheSame) {
  auto fillet = Fillet(block, {{{100, 0, 20}, 5}});
  // Takes back the behaviour that the helper has set. The volumes expected are the same as with
  // it.
  fillet->SetDRepBehavior(nullptr);
  ASSERT_EQ(fillet->Run(), 0);
  EXPECT_NEAR(Volume(fillet->GetResult()), 239785.398, 0.01);
  auto chamfer = Chamfer(block, {EdgeNear(block, {50, 0, 40})}, 5, 5);
  chamfer->SetDRepBehavior(nullptr);
  ASSERT_EQ(chamfer->Run(), 0);
  EXPECT_NEAR(Volume(chamfer->GetResult()), 238750, 0.01);
}

TEST_F(Ribbons, TheSameOperatorRunsAgainWithOtherValues) {
  auto op = Fillet(block, {{{100, 0, 20}, 5}});
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(op->UpdateRibbon(Ribbon(block, {{100, 0, 20}, 10}).release()), S_OK);
  EXPECT_EQ(op->AppendRibbon(Ribbon(block, {{0, 0, 20}, 5}).release()), S_OK);
  ASSERT_EQ(op->Run(), 0);
  // A radius of 10 takes four times as much as one of 5, so with the new edge it is 4 + 1 = 5
  // portions of 214.6018. The first run must leave nothing behind.
  EXPECT_TRUE(IsSolid(op->GetResult(), 240000 - 5 * 214.6018, 8));

  // Also when the fillet runs on over smooth edges.
  ZavBody* round = scene.Filleted(block, {{100, 0, 20}}, 10);
  // The edge runs on over the round of 10. Updating a ribbon that names just one edge of the chain
  // has to change the chain as a whole, as a fresh operator with 2 shows.
  auto chain = Fillet(round, {{{50, 0, 40}, 5}}), fresh = Fillet(round, {{{50, 0, 40}, 2}});
  ASSERT_EQ(chain->Run(), 0);
  EXPECT_EQ(chain->UpdateRibbon(Ribbon(round, {{50, 0, 40}, 2}).release()), S_OK);
  ASSERT_EQ(chain->Run(), 0);
  ASSERT_EQ(fresh->Run(), 0);
  EXPECT_NEAR(Volume(chain->GetResult()), Volume(fresh->GetResult()), 1e-6);
}

TEST_F(Ribbons, EachDomainGetsItsOwn) {
  // Two cubes of 1000 with a gap of 10 between them, in one body.
  ZavBody* both = scene.Joined(scene.Block({0, 0, 0}, {10, 10, 10}), scene.Block({20, 0, 0}, {30, 10, 10}));
  ZavEdge *left = EdgeNear(both, {0, 0, 5}), *right = EdgeNear(both, {30, 0, 5});
  auto one = Fillet(both, {{{30, 0, 5}, 2}});
  ASSERT_EQ(one->Run(), 0);
  EXPECT_NEAR(Volume(one->GetResult()), 2000 - 8.58407, 0.001);
  // The cube without a ribbon is taken over as it is, with the very same edge and not a copy.
  EXPECT_TRUE(one->GetResult()->Contains(left));
  // A later run may need a further domain.
  EXPECT_EQ(one->AppendRibbon(Ribbon(both, {{0, 0, 5}, 2}).release()), S_OK);
  ASSERT_EQ(one->Run(), 0);
  EXPECT_NEAR(Volume(one->GetResult()), 2000 - 2 * 8.58407, 0.001);

  // A single ribbon with one edge on each cube. With the two from before, four corners of 8.58407
  // are gone.
  ZavDynFilletRadius two(2);
  EXPECT_EQ(
      one->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(both, {0, 10, 5}), EdgeNear(both, {30, 10, 5})}, {&two})),
      S_OK);
  ASSERT_EQ(one->Run(), 0) << "one that lies on both is two";
  EXPECT_NEAR(Volume(one->GetResult()), 2000 - 4 * 8.58407, 0.001);

  auto chamfer = Chamfer(both, {left, right}, 2, 2);
  ASSERT_EQ(chamfer->Run(), 0);
  EXPECT_NEAR(Volume(chamfer->GetResult()), 1960, 0.001);
  ZavListPtrZavBoneChamfer bones;
  ZavListPtrZavDynChamferRibbon pieces;
  chamfer->GetBoneToRibbonMatching(bones, pieces);
  ASSERT_EQ(pieces.Size(), 2);
  // The ribbon spans two volumes, so the matching returns a piece for each, with just the edge
  // that lies there, and not the ribbon as it was given.
  EXPECT_EQ(pieces[1]->GetEdge(), ZavListPtrZavEdge{left});
  EXPECT_EQ(pieces[2]->GetEdge(), ZavListPtrZavEdge{right});
}

TEST_F(Ribbons, WideOnesGoBelowNarrowOnesThatMeetAtTheirEnds) {
  // The top border gets rounds of 2 first. The upright edges end below these and are then rounded
  // with 5.
  ZavBody* rim = scene.Filleted(block, {{50, 0, 40}, {100, 30, 40}, {50, 60, 40}, {0, 30, 40}}, 2);
  const auto op = Fillet(rim, {{{0, 0, 20}, 5}, {{100, 0, 20}, 5}, {{0, 60, 20}, 5}, {{100, 60, 20}, 5}});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_FALSE(op->GetWarning()) << op->GetLastWarningText();
  const double outline = 280 + 10 * M_PI, area = 6000 - (4 - M_PI) * 25;  // the rim runs on around the corners
  // The rim takes 4 x (1 - pi / 4) per unit of the outline. At the corners it runs on a curve,
  // where the material lies nearer to the centre than the outline; over the full turn this makes
  // up for 2 pi x 8 x (5 / 6 - pi / 4), about 2.4. The 18 faces are the 6 of the block, 4 upright
  // rounds, 4 straight ones on the rim and 4 at its corners.
  const double offRim = outline * 4 * (1 - M_PI / 4) - 2 * M_PI * 8 * (5. / 6 - M_PI / 4);
  EXPECT_TRUE(IsSolid(op->GetResult(), area * 40 - offRim, 18));
}

// --- Refusals ---------------------------------------------------------------------------------------------------

// Nearly what all give in one go: only the corner between them may look a little different.
TEST_F(Ribbons, LaterFilletsKeepThoseBeside) {
  ZavBody* angle = scene.Joined(scene.Block(60, 40, 10), scene.Block({25, 0, 0}, {35, 40, 40}));
  // The first ribbons are built in a run of their own, the others on its result. In the second
  // case the new upright edge ends where rounds of 1 and 3 meet.
  const struct {
    const char* name;
    ZavBody* body;
    std::vector<Round> first, then;
  } cases[] = {
      {"an inner one at the end of an outer one", angle, {{{47, 0, 10}, 2}}, {{{35, 20, 10}, 1}}},
      {"between two of different radii", block, {{{50, 0, 40}, 1}, {{100, 30, 40}, 3}}, {{{100, 0, 20}, 2}}},
  };
  for (const auto& [name, body, first, then] : cases) {
    SCOPED_TRACE(name);
    std::vector<Round> all = first;
    all.insert(all.end(), then.begin(), then.end());
    const auto atOnce = Fillet(body, all), before = Fillet(body, first);
    ASSERT_EQ(atOnce->Run(), 0);
    ASSERT_EQ(before->Run(), 0);
    const auto later = Fillet(before->GetResult(), then);
    for (const double scale : {1., 0.5}) {  // a further run begins anew
      // The second pass halves the radius. It starts from the body with the first fillets again,
      // not from the result of the pass before.
      later->UpdateRibbon(Ribbon(before->GetResult(), {then[0].at, then[0].radius * scale}).release());
      ASSERT_EQ(later->Run(), 0);
      EXPECT_EQ(later->GetLastWarningText(), "");
    }
    // Back to the full radius, since the loop ended with half of it and the body built in one go
    // has the full one.
    later->UpdateRibbon(Ribbon(before->GetResult(), then[0]).release());
    ASSERT_EQ(later->Run(), 0);
    EXPECT_TRUE(IsValid(later->GetResult()));
    EXPECT_NEAR(Volume(later->GetResult()), Volume(atOnce->GetResult()), 0.5);
  }
}

// Its edge runs on along the mitre between two rounds, on one side of the pad or on the other.
TEST_F(Ribbons, BevelsEndBelowRounds) {
  // The upper block stands 20 above the base, and its four top edges get rounds of 1. The mitre of
  // two of these lies above each upright edge.
  ZavBody* pad = scene.Joined(scene.Block(80, 60, 15), scene.Block({20, 15, 0}, {60, 45, 35}));
  pad = scene.Filleted(pad, {EdgeAt{40, 15, 35}, {60, 30, 35}, {40, 45, 35}, {20, 30, 35}}, 1);
  for (const double x : {20., 60.}) {
    const auto op = Chamfer(pad, {EdgeNear(pad, {x, 15, 25})}, 2, 2);
    ASSERT_EQ(op->Run(), 0) << x;
    // A bevel of 2 x 2 / 2 along 20 would take 40. In the top unit of height the rounds have
    // already taken 2 / 3 of that, which leaves 39.333.
    EXPECT_NEAR(Volume(pad) - Volume(op->GetResult()), 39.333, 0.01) << x;
  }
}

TEST_F(Ribbons, OneMayRunAlongSeveralVolumes) {
  // The blocks share the wall at x = 20 and stay two volumes of 24000 and 42000. The two edges
  // form one line of 55 across that wall.
  ZavBody* two = scene.Glued({scene.Block({0, 0, 0}, {20, 30, 40}), scene.Block({20, 0, 0}, {55, 30, 40})});
  const ZavListPtrZavEdge edges{EdgeNear(two, {10, 0, 40}), EdgeNear(two, {40, 0, 40})};
  // The operator keeps each ribbon that it accepts, so each update needs a new one.
  const auto ribbon = [&](double value) {
    ZavDynFilletRadius radius(value);
    return std::make_unique<ZavDynEdgeFilletRibbon>(edges, ZavListPtrZavDynFilletRadius{&radius});
  };
  const auto op = Fillet(two, {});
  ASSERT_EQ(op->AppendRibbon(ribbon(4).release()), S_OK);
  for (const double radius : {4, 2}) {
    ASSERT_EQ(op->UpdateRibbon(ribbon(radius).release()), S_OK);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    // Two cells of dimension 3: the fillet must not merge the volumes into one.
    EXPECT_EQ(op->GetResult()->GetNbCells(3), 2);
    EXPECT_NEAR(Volume(op->GetResult()), 66000 - (1 - M_PI / 4) * radius * radius * 55, 0.01);
  }
}

TEST_F(Ribbons, RefusedRibbonsStayTheCallers) {
  auto op = Fillet(block, {{{100, 0, 20}, 5}});
  // The edge already has a ribbon in the operator, so a second one for it cannot be appended.
  const auto second = Ribbon(block, {{100, 0, 20}, 3});
  EXPECT_EQ(op->AppendRibbon(second.get()), E_FAIL);
  EXPECT_EQ(op->AppendRibbon(nullptr), E_FAIL);
  // This ribbon and the chamfer below live on the stack. An operator that kept or deleted what it
  // refuses would break here, and so would the first ribbon with its owner above.
  ZavDynEdgeFilletRibbon nothing;
  EXPECT_EQ(op->AppendRibbon(&nothing), E_FAIL);
  ZavDynChamferRibbon other({EdgeNear(block, {50, 0, 40})}, {}, ZavDynChamfer_TwoLengths, 5, 5);
  EXPECT_EQ(op->AppendRibbon(&other), E_FAIL);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 239785.398, 0.01);
}

TEST_F(Ribbons, EdgesOfAnotherBodyAreRefused) {
  ZavBody* other = scene.Block(10, 10, 10);
  auto fillet = Fillet(block, {});
  // Appending does not look at the body of the edge. The ribbon is accepted, and the run is what
  // fails.
  ASSERT_EQ(fillet->AppendRibbon(Ribbon(other, {{0, 0, 5}, 2}).release()), S_OK);
  EXPECT_NE(fillet->Run(), 0);
  EXPECT_NE(Chamfer(block, {EdgeNear(other, {0, 0, 5})}, 2, 2)->Run(), 0);
}

TEST_F(Ribbons, LimitsOfAnIndustryAreNamed) {
  const auto limits = SharedPtr<ZavDeclarativeContext>::Take(
      ZavDeclarativeContext::ZavCreateDeclarativeContext(ZavIndustry_Plastic, &scene.configuration, &scene.factory));
  limits->SetFilletRadiusMax(4);
  limits->SetChamferDistMax(4);
  // The behaviour gets a bare pointer to the limits, which are declared before it and so live
  // longer.
  ZavDRepBehavior strict(limits.get(), ZavDRepBehavior::DirectEditing);
  // A limit that is exceeded may come back as a code or as a ZavError. Both count as a failure, so
  // the caller compares with 0 alone.
  const auto run = [&](ZavRiloShapeOperator& op) {
    op.SetDRepBehavior(&strict);
    try {
      return op.Run();
    } catch (const ZavError&) {
      return 1;
    }
  };
  // 4 is the limit itself and 4.0005 exceeds it by so little that it still passes. 5 must be
  // refused.
  for (const double size : {4.0, 4.0005, 5.0}) {
    SCOPED_TRACE(size);
    const bool allowed = size < 5;
    // The size stands beside a smaller value in both operators, as the first of two fillets and as
    // the second length of a chamfer, so each value has to be checked.
    const std::unique_ptr<ZavRiloShapeOperator> ops[] = {Fillet(block, {{{100, 0, 20}, size}, {{0, 0, 20}, 2}}),
                                                         Chamfer(block, {EdgeNear(block, {50, 0, 40})}, 2, size)};
    for (const auto& op : ops) {
      // This check runs the operator, so it must come before those that look at its result and its
      // error.
      EXPECT_EQ(run(*op) == 0, allowed);
      EXPECT_EQ(op->GetResult() != nullptr, allowed);
      EXPECT_EQ(InfraOf(*op).LastErrorContains("TopOpInExceedIndustryContext_ERR_8416"), !allowed);
    }
  }
  // With this level set to 1, the same radius of 5 that was refused above goes through.
  scene.configuration.SetHoxLevel("ForbidRibbonIfInvalid", 1);
  EXPECT_EQ(run(*Fillet(block, {{{100, 0, 20}, 5}})), 0);
}

TEST_F(Ribbons, WhatCannotBeBuiltNamesItsEdge) {
  // A radius of 80 is wider than the side of 60 beside the edge, so there is no place for the
  // round to end.
  auto op = Fillet(block, {{{100, 0, 20}, 80}});
  EXPECT_NE(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), nullptr);
  EXPECT_EQ(InfraOf(*op).GetLastErrorCells(), ZavListPtrZavCell{EdgeNear(block, {100, 0, 20})});
}

// Two bosses in a row, as a pattern.
class RibbonsOnPatterns : public Ribbons {
 protected:
  // Puts two bosses of 10 x 10 x 10 on the block, at x = 10 and x = 50, turns the body into one
  // with live data and declares the bosses as a pattern there. The faces are looked up after that
  // step, on the body that it returns.
  ZavBody* Bosses(ZavPatternBuildingType kind) {
    ZavBody* plain = block;
    for (const double x : {10, 50}) plain = scene.Joined(plain, scene.Block({x, 20, 40}, {x + 10, 30, 50}));
    const std::unique_ptr<ZavBRepToDRepOperator> recogniser(
        ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, plain));
    EXPECT_EQ(recogniser->Run(), 0);
    ZavBody* body = recogniser->GetResult();
    std::vector<ZavListPtrZavFace> bosses;
    // The faces of both bosses are listed in the same order: top, then the sides at low and high
    // x, then at low and high y. The step of 40 carries each face of the first list to the one at
    // the same place in the second.
    for (const double x : {10, 50})
      bosses.push_back({FaceAt(body, {x + 5, 25, 50}), FaceAt(body, {x, 25, 45}), FaceAt(body, {x + 10, 25, 45}),
                        FaceAt(body, {x + 5, 20, 45}), FaceAt(body, {x + 5, 30, 45})});
    const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
        new ZavPatternManifoldSpecificationAttribute(2, ZavMathVector(40, 0, 0), kind));
    EXPECT_NE(ZavRiloPatternUtilities::DeclarePattern(*body->GetLiveBody(), bosses, row), nullptr);
    return body;
  }
};

// One boss must not get rounder than the others.
TEST_F(RibbonsOnPatterns, AllInstancesGetTheSameRibbons) {
  ZavBody* body = Bosses(ZavPatternBuilding_Created);
  const EdgeAt top{15, 20, 50};
  // A radius of 2 on an edge of 10 takes 10 x 4 x (1 - pi / 4) = 10 x (4 - pi), about 8.58.
  const double volume = Volume(body), round = 10 * (4 - M_PI);
  const auto fillet = Fillet(body, {{top, 2}});
  ASSERT_EQ(fillet->Run(), 0);
  EXPECT_NEAR(Volume(fillet->GetResult()), volume - 2 * round, 0.01);
  // The result must still know its pattern, or later edits would change one boss alone.
  EXPECT_FALSE(ZavDRepNavigator(fillet->GetResult()->GetLiveBody()).GetCellManifoldPatternNavigators().empty());
  ZavEdge* edge = Edge(body, top);
  ZavDynFilletRadius start(1, edge->GetStartVertex()), end(3, edge->GetEndVertex());
  const auto growing = Fillet(body, {});
  ASSERT_EQ(growing->AppendRibbon(new ZavDynEdgeFilletRibbon({edge}, {&start, &end})), S_OK);
  ASSERT_EQ(growing->Run(), 0);
  for (const double x : {0, 40}) {  // a radius of 1 just reaches this point, one of 3 takes it off
    const ZavMathPoint thin(x + edge->GetStartVertex()->GetPoint().GetX(), 21, 50);
    // The thin end must be at the same end on both bosses; if one were turned around, the radius
    // of 3 would have taken this point off its top.
    EXPECT_LE(FaceAt(growing->GetResult(), thin)->Locate(thin), 0) << x;
  }
  const auto both = Fillet(body, {{top, 2}, {{55, 20, 50}, 1}});  // the caller knows better
  ASSERT_EQ(both->Run(), 0);
  // The second boss has a ribbon of its own with a radius of 1, a quarter of what 2 takes, and
  // does not get that of the first.
  EXPECT_NEAR(Volume(both->GetResult()), volume - round - round / 4, 0.01);
  const auto chamfer = Chamfer(body, {Edge(body, top)}, 1, 3, {FaceAt(body, {15, 25, 50})});
  ASSERT_EQ(chamfer->Run(), 0);
  EXPECT_NEAR(Volume(chamfer->GetResult()), volume - 2 * 15, 0.01);
  // On the second boss the 3 must go down the side, too, so its face ends at 50 - 3 = 47. With the
  // lengths swapped it would reach 49.
  EXPECT_TRUE(FaceAt(chamfer->GetResult(), {55, 20, 46})->GetBoundingBox().GetHighLimit().GetZ() < 47.001);

  ZavBody* fixed = Bosses(ZavPatternBuilding_Iso);
  const auto all = Fillet(fixed, {{top, 1}});
  ASSERT_EQ(all->Run(), 0);
  // Two rounds of radius 1 take a quarter each, half of one round of 2. The other kind of pattern
  // has to share its ribbons in the same way.
  EXPECT_NEAR(Volume(all->GetResult()), volume - round / 2, 0.01);
  // An edge of the block itself belongs to no boss and can be rounded all the same.
  EXPECT_EQ(Fillet(fixed, {{{100, 0, 20}, 5}})->Run(), 0);
}

// The wall of each boss keeps its thickness.
TEST_F(RibbonsOnPatterns, HollowInstancesGetThemOnBothSides) {
  ZavBody* solid = Bosses(ZavPatternBuilding_Created);
  const auto hollowing = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, solid,
                                                            ZavListPtrZavFace{FaceAt(solid, {50, 30, 0})});
  // The walls are 2 thick and lie inside the old faces; the bottom is the face that opens.
  hollowing->SetShellValues(0, 2);
  ASSERT_EQ(hollowing->Run(), 0);
  ZavBody* hollow = hollowing->GetResult();
  const auto fillet = Fillet(hollow, {{{10, 20, 45}, 3}});
  ASSERT_EQ(fillet->Run(), 0);
  ZavBody* rounded = fillet->GetResult();
  // Outside, the radius of 3 takes 9 portions; inside, 3 - 2 = 1 fills one portion back in. Both
  // edges are 10 long, on each of two bosses, which makes 2 x 8 portions of 10 x (1 - pi / 4).
  EXPECT_NEAR(Volume(rounded), Volume(hollow) - 2 * (1 - M_PI / 4) * (3 * 3 - 1) * 10, 0.01);

  // How far the middle of the arc lies from each of the two former sides, about 0.88. A point on
  // the round is needed to pick its face.
  const double corner = 3 * (1 - M_SQRT1_2);
  const auto erasing = ZavCreateRiloShapeEraseFaceOpe(
      &scene.factory, &scene.topData, rounded, ZavListPtrZavFace{FaceAt(rounded, {10 + corner, 20 + corner, 45})});
  ASSERT_EQ(erasing->Run(), 0);
  // One outer round is picked, but the inner one and those of the other boss have to go with it,
  // or the volume would not be that from before the fillet.
  EXPECT_NEAR(Volume(erasing->GetResult()), Volume(hollow), 0.01);
}

TEST_F(RibbonsOnPatterns, TheReferenceGetsTheSameRibbons) {
  ZavBody* body = Bosses(ZavPatternBuilding_Created);
  const auto pattern = std::move(ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators()[0]);
  ZavEdge* edge = EdgeNear(body, {55, 20, 50});
  // The implementations are used directly here, without an operator around them, to reach the step
  // that makes the new reference. The edge is on the boss at x = 50.
  ZavRiloShapeSingleFilletImpl fillet(&scene.factory, ZavListPtrZavBody{body}, &scene.configuration, {});
  ZavRiloShapeSingleChamferImpl chamfer(&scene.factory, ZavListPtrZavBody{body}, &scene.configuration, {});
  ASSERT_EQ(fillet.AppendRibbon(Ribbon(body, {{55, 20, 50}, 2}).release(), nullptr), S_OK);
  ASSERT_EQ(chamfer.AppendRibbon(new ZavDynChamferRibbon({edge}, {}, ZavDynChamfer_TwoLengths, 2, 2), nullptr), S_OK);
  // A strip of 10 x 2 goes from both sides of the edge, and a corner of its ends from two other faces.
  const struct {
    ZavRiloShapeSingleRibbonsImpl& impl;
    // The five faces of a boss have 500. The round brings in a quarter circle of radius 2 over 10,
    // which is 10 pi, and the bevel a strip 10 long and as wide as the root of 8.
    double area;
  } cases[] = {{fillet, 500 - 40 + 10 * M_PI - 2 * 0.858407}, {chamfer, 500 - 40 + 10 * std::sqrt(8) - 2 * 2}};
  for (const auto& [impl, area] : cases) {
    ZavBody* copy = nullptr;
    ZavHoxJournalList oldToNew(&scene.configuration);
    // Works on a copy, so the reference of the pattern stays as it is for the second case. The
    // journal leads from the old cells to those of the copy.
    ASSERT_EQ(pattern->GetReferenceLiveBody()->Duplicate(&scene.factory, &scene.configuration, copy, &oldToNew), S_OK);
    std::unique_ptr<ZavRiloShapeOperator> op;
    impl.ComputeTheNewReference(impl.GetLiveInfra().AppendInputBody(copy), &oldToNew, *pattern, 1, true, op,
                                scene.topData, 0, {}, 0);
    // The call hands back an operator that has not run yet; the area can be measured only after
    // the run that follows.
    ASSERT_NE(op, nullptr);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Area(op->GetResult()), area, 0.01);
  }
}

// --- Records ----------------------------------------------------------------------------------------------------

TEST_F(Ribbons, RecordsRunAgainAlsoEnlarged) {
  auto fillet = Fillet(block, {{{100, 0, 20}, 5}});
  auto chamfer =
      Chamfer(block, {EdgeNear(block, {50, 0, 40})}, 10, 45, {FaceAt(block, {50, 30, 40})}, ZavDynChamfer_LengthAngle);
  ZavMathStream fillets, chamfers;
  // The operators have not been run: a record needs the inputs only.
  fillet->WriteInput(fillets);
  chamfer->WriteInput(chamfers);
  // Twice the size gives 8 times the volume. For the chamfer this holds only if the length of 10
  // is scaled and the angle of 45 is not.
  for (const double scale : {1.0, 2.0}) {
    EXPECT_NEAR(VolumeOfReplay(fillets, ZavLoadRiloShapeFillet, scale), 239785.398 * scale * scale * scale, 0.01);
    EXPECT_NEAR(VolumeOfReplay(chamfers, ZavLoadRiloShapeChamfer, scale), 235000 * scale * scale * scale, 0.01);
  }
}

// Before ribbons had records of their own, one set of values stood for all edges.
TEST_F(Ribbons, OldRecordsOfChamfersAreRead) {
  // Writes the older layout in place of the current one. The operator calls this when it writes
  // its record, so the reader meets the old fields in the usual surroundings.
  class OldRecord : public ZavRiloShapeChamferImpl {
   public:
    using ZavRiloShapeChamferImpl::ZavRiloShapeChamferImpl;
    short version = 2;
    void WriteInput(ZavMathStream& stream) override {
      // Calls the common part directly and passes over the writing of the chamfer class, which
      // would add the current fields.
      ZavRiloShapeRibbonsImpl::WriteInput(stream);
      stream.OpenWriteStreamHeader(1, "");
      stream.WriteShort(version, "iVersion");
      stream.WriteLong(1, "NbEdgesToChamfer");
      stream.WriteObject(GetInputEdgesToModify()[1], "");
      stream.WriteLong(0, "NbSuportFaces");
      stream.WriteShort(ZavDynChamfer_TwoLengths, "TypeChamfer");
      stream.WriteDouble(5, "LeftValue");
      stream.WriteDouble(5, "RightValue");
      stream.WriteShort(1, "TypePropag");
      ZavOperatorRecord fields(stream);
      // The general inputs come last, through the same exchange that other records use, so they
      // need not be spelled out here.
      ZavRiloShapeInputs(*this).Exchange(fields);
      stream.CloseWriteStreamHeader();
    }
  };
  // The same fields are written behind both numbers. Version 2 is read and takes 5 x 5 / 2 x 100 =
  // 1250 off; with version 4 the replay yields no volume.
  for (const short version : {2, 4}) {
    auto impl = std::make_unique<OldRecord>(&scene.factory, ZavListPtrZavBody{block}, &scene.configuration);
    impl->version = version;
    impl->SetInputEdgesToModify({EdgeNear(block, {50, 0, 40})});
    ZavRiloShapeChamferOpe op(&scene.factory, scene.topData, std::move(impl));
    ZavMathStream record;
    op.WriteInput(record);
    EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeChamfer), version == 2 ? 238750 : 0, 0.01);
  }
}
