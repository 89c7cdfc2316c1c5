// Drafts: sides that lean about what stays where it is.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <Geom_BSplineCurve.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "LeanedBody.h"
#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBodyKernel.h"
#include "ZavDeclarativeOperator.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavMathPlane.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavfynBodyUtil.h"

namespace {

// Gives each test a fresh block of 100 x 60 x 40, volume 240000, and a short way to lean faces of
// a body. Most expected volumes follow from one wedge: a side 60 wide and 40 high that leans by an
// angle a about its lower edge loses 60 * 40 * 40 / 2 * tan(a) = 48000 * tan(a).
class Drafts : public testing::Test {
 protected:
  // Makes one draft with a new operator and returns its body, which may be the input of the next
  // call. The neutral point has to pick a face of the body that is passed, by default the bottom
  // of the block. Without a pull direction none is set on the operator. A failed run is only
  // reported as an expectation, so callers that go on with the result check it for null
  // themselves.
  ZavBody* Lean(ZavBody* body, const ZavListPtrZavFace& faces, double degrees,
                const ZavMathPoint& neutral = {50, 30, 0}, const std::optional<ZavMathDirection>& pull = {}) {
    const auto op = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, body, faces, 0);
    op->SetNeutral({FaceAt(body, neutral)});
    if (pull) op->SetPullDir(*pull);
    // Replaces the angle of 0 given at creation. Callers count in degrees, the operator in
    // radians.
    op->SetAngle(degrees * ZavDegreeToRadian);
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op->Run(), 0);
    EXPECT_TRUE(op->GetResult() && IsValid(op->GetResult()));
    return op->GetResult();
  }
  Scene scene;
  // Has to stay below the scene: members are initialised in the order of their declaration, and
  // this one is built by the scene.
  ZavBody* block = scene.Block(100, 60, 40);
};

}  // namespace

TEST_F(Drafts, GiveALeaningFaceItsNewAngle) {
  ZavBody* body = block;
  // Each turn leans the result of the turn before, so the angles must replace each other and not
  // add up. For 5 degrees the volume is 240000 - 48000 * 0.0874887 = 235800.544, and the last
  // turn, 0, has to bring back the full block.
  for (const auto& [degrees, volume] : {std::pair{5., 235800.544}, {5.3, 235547.175}, {10, 231536.305}, {0, 240000}}) {
    SCOPED_TRACE(degrees);
    body = Lean(body, {FaceAt(body, {98, 30, 20})}, degrees);
    EXPECT_NEAR(Volume(body), volume, 0.01);
    // A face that leans is described by a draft manifold that knows its angle. At 0 degrees the
    // cast has to give null, as the face is upright again.
    const auto* draft =
        ZavCast<ZavDraftManifold>(body->GetLiveBody()->GetDeclarativeManifold(FaceAt(body, {98, 30, 20})));
    EXPECT_EQ(draft != nullptr, degrees > 0);
    EXPECT_NEAR(draft ? draft->GetDraftAngle() : 0, degrees * ZavDegreeToRadian, 1e-9);
    ZavFace* leaning = FaceAt(body, {98, 30, 20});
    // Compares by identity: asking for the angle that is there already must keep the very same
    // face object in the result, not build an equal one.
    EXPECT_TRUE(Lean(body, {leaning}, degrees)->Contains(leaning)) << "it has this angle already";
  }
  // The opposite side must still be the same object after all four drafts, so a draft may not copy
  // the faces that it has no reason to change.
  EXPECT_EQ(FaceAt(body, {0, 30, 20}), FaceAt(block, {0, 30, 20})) << "untouched";
}

// The piece that closes their corner has another form then.
TEST_F(Drafts, KeepTheCornerOfThreeBevels) {
  // Bevels the three edges that meet in the corner (38, 45, 20), each with two different
  // distances. The edges and sides are looked up by points anew on each body, so the same bevels
  // fit the upright and the leaning block.
  const auto bevelled = [&](const ZavBody* body) {
    BRepFilletAPI_MakeChamfer bevels(ZavShapeOf(*body));
    const auto add = [&](const ZavMathPoint& edge, const ZavMathPoint& side, double one, double other) {
      bevels.Add(one, other, ZavEdgeOf(*EdgeNear(body, edge)), ZavFaceOf(*FaceAt(body, side)));
    };
    add({38, 20, 20}, {19, 20, 20}, 3.9, 4), add({19, 45, 20}, {19, 20, 20}, 3.1, 1.4);
    add({38, 45, 10}, {38, 20, 10}, 1.7, 2);
    return ZavBodyOf(scene.factory, bevels.Shape());
  };
  const ZavMathPoint side{19, 45, 10}, ground{19, 20, 0};
  block = scene.Block(38, 45, 20);
  // The reference leans the sharp block first and bevels it afterwards. The body under test is
  // bevelled first and leant then, and both ways must end in the same volume.
  const ZavBody* wanted = bevelled(Lean(block, {FaceAt(block, side)}, 6, ground));
  ZavBody* body = bevelled(block);
  EXPECT_NEAR(Volume(Lean(body, {FaceAt(body, side)}, 6, ground)), Volume(wanted), 0.01);
}

// Drawn as one closed curve: the halves of its wall lean as one.
TEST_F(Drafts, LeanAPostOfFreeForm) {
  // Eight distances from the centre (50, 30), one for every 45 degrees. As they differ, the wall
  // is no cylinder and has to lean as a surface of free form.
  constexpr double Radii[] = {14, 16, 13, 15, 17, 13, 15, 13};
  const Handle(TColgp_HArray1OfPnt) points = new TColgp_HArray1OfPnt(1, 8);
  for (int i = 0; i < 8; ++i) {
    const double angle = i * std::numbers::pi / 4;
    points->SetValue(i + 1, gp_Pnt(50 + Radii[i] * std::cos(angle), 30 + Radii[i] * std::sin(angle), 0));
  }
  // The second argument makes the curve periodic, so it closes smoothly from the last point to the
  // first and leaves no corner in the wall.
  GeomAPI_Interpolate outline(points, true, 1e-7);
  outline.Perform();
  const TopoDS_Edge edge = BRepBuilderAPI_MakeEdge(outline.Curve());
  const TopoDS_Face foot = BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(edge).Wire());
  ZavBody* post = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(foot, gp_Vec(0, 0, 20)));
  ZavListPtrZavFace faces;
  post->GetAllFaces(faces);
  // Takes away the foot and the top, so that only the two halves of the wall are left to lean.
  for (const double z : {0, 20}) faces.Remove(ZavListPtrZavFace{FaceAt(post, {50, 30, z})});
  ASSERT_EQ(faces.Size(), 2);
  double wall = 0;
  for (const ZavFace* face : faces) wall += face->GetArea();
  // Less by a wedge along the wall, and more by what its bends share: these turn once around.
  const double reach = 20 * std::tan(2 * ZavDegreeToRadian);
  EXPECT_NEAR(Volume(Lean(post, faces, 2)), Volume(post) - wall * reach / 2 + 20 * std::numbers::pi * reach * reach / 3,
              0.01);
}

// Runs one operator at four neutral heights and compares it each time with a new one that knows
// the last height only. The heights go from a face to the other, to a plane and back to the first
// face, so each kind of neutral has to displace the other.
TEST_F(Drafts, HingeOnWhatIsNeutralNow) {
  const auto create = [&] {
    auto op =
        ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block, {FaceAt(block, {100, 30, 20})}, 0.1);
    op->SetDRepBehavior(&scene.behavior);
    op->SetPullDir({0, 0, 1});
    return op;
  };
  const auto again = create();
  for (const double height : {0, 40, 20, 0}) {
    SCOPED_TRACE(height);
    const auto once = create();
    for (const auto& op : {again.get(), once.get()}) {
      // No face of the block lies at half its height, so the neutral is given as a plane here. The
      // side then loses above it what it gains below.
      if (height == 20)
        op->SetNeutral(ZavMathPlane({0, 0, height}, {0, 0, 1}));
      else
        op->SetNeutral({FaceAt(block, {50, 30, height})});
      ASSERT_EQ(op->Run(), 0);
    }
    EXPECT_NEAR(Volume(again->GetResult()), Volume(once->GetResult()), 0.01);
  }
}

// Also for the faces named at creation.
TEST_F(Drafts, TakeTheNewestValueOfAFace) {
  // The side is named at creation with 0.3, and none of the runs may show that angle: every later
  // call, whether for the single domain, an appended one or the angle alone, has to win over what
  // was set before it.
  const ZavListPtrZavFace side{FaceAt(block, {100, 30, 20})}, ground{FaceAt(block, {50, 30, 0})};
  const auto op = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block, side, 0.3);
  op->SetNeutral(ground);
  op->SetDRepBehavior(&scene.behavior);
  const auto expect = [&](double angle) {
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    // The wedge that goes is 40 high and 40 * tan(angle) wide at its top, so its section is 800 *
    // tan(angle), along 60 mm.
    EXPECT_NEAR(Volume(op->GetResult()), 240000 - 60 * 800 * std::tan(angle), 0.01);
  };
  op->SetSingleInputDomain({0, 0, 1}, 0.1);
  expect(0.1);
  op->AppendInputDomain(side, {0, 0, 1}, 0.2, ground);
  expect(0.2);
  op->SetAngle(0.15);
  expect(0.15);
  op->SetSingleInputDomain({0, 0, 1}, 0.05);
  expect(0.05);

  // Two opposite sides start with 0.1. Lists count from 1, so side[1] is the one side in that
  // list.
  const auto two =
      ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block, {side[1], FaceAt(block, {0, 30, 20})}, 0.1);
  two->SetNeutral(ground);
  two->AppendInputDomain(side, {0, 0, 1}, 0.2, ground);  // the other one keeps its draft
  ASSERT_EQ(two->Run(), 0) << two->GetLastErrorText();
  EXPECT_NEAR(Volume(two->GetResult()), 240000 - 60 * 800 * (std::tan(0.1) + std::tan(0.2)), 0.01);
}

TEST_F(Drafts, LeanTheSidesAroundANeutralFaceThatIsNamedAlone) {
  // With no side named, all four around the bottom lean. At height z the section is (100 - 2tz) *
  // (60 - 2tz) = 6000 - 320tz + 4ttzz. Summed up from 0 to 40 that makes 240000 - 256000t +
  // 256000tt / 3.
  const double t = std::tan(5 * ZavDegreeToRadian);
  EXPECT_NEAR(Volume(Lean(block, {}, 5)), 240000 - 256000 * t + 256000 * t * t / 3, 0.01);
}

// Of what overlaps the last one wins, whether the sides are named or stand around what is neutral.
TEST_F(Drafts, OfOneSideAndOfAllAroundTakeTheNewestValue) {
  ZavFace *foot = FaceAt(block, {50, 30, 0}), *side = FaceAt(block, {50, 0, 20});
  for (const bool allFirst : {true, false}) {
    // An empty list of faces stands for all sides around the foot, at 3 degrees, and the named
    // side asks for 1. If the named side comes last it keeps its 1 degree, otherwise the 3 degrees
    // for all cover it, too.
    const auto op = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block);
    for (const bool all : {allFirst, !allFirst})
      op->AppendInputDomain(all ? ZavListPtrZavFace() : ZavListPtrZavFace{side}, {0, 0, 1},
                            (all ? 3 : 1) * ZavDegreeToRadian, ZavListPtrZavFace{foot});
    ASSERT_EQ(op->Run(), 0);
    const double wide = std::tan(3 * ZavDegreeToRadian), other = std::tan((allFirst ? 1 : 3) * ZavDegreeToRadian);
    // Both ends of the length lean by 3 degrees, but across the block one side is the named one.
    // The section at height z is (100 - along * z) * (60 - across * z), and its sum over 40 mm is
    // the volume below.
    const double along = 2 * wide, across = wide + other;  // what the section loses with each mm of height
    EXPECT_NEAR(Volume(op->GetResult()), 240000 - 800 * (60 * along + 100 * across) + 64000. / 3 * along * across,
                0.01);
  }
}

// The triangular sides of a wedge get smaller away from its slope, which cuts the boxes around them in halves.
TEST_F(Drafts, LeanAwayFromASlope) {
  const double t = std::tan(5 * ZavDegreeToRadian);
  for (const auto& [wide, high] : {std::pair{30., 20.}, {20., 30.}, {11., 13.}, {7., 3.}})
    for (const double z : {0., 10.}) {
      SCOPED_TRACE(testing::Message() << wide << " x " << high << " at " << z);
      // The last size, 0, lets the top of the wedge shrink to an edge. Its section is a triangle
      // with the corners (0, 0), (wide, 0) and (0, high), and 10 mm lie between its two triangular
      // sides.
      ZavBody* wedge = ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(wide, high, 10, 0).Solid());
      const auto op =
          ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, wedge, {FaceAt(wedge, {1, 1, z})}, 0);
      // The slope is the neutral face here, so a triangular side keeps its place along the slope
      // and moves more the farther a point is from it.
      op->SetNeutral({FaceAt(wedge, {wide / 2, high / 2, 5})});
      op->SetAngle(5 * ZavDegreeToRadian);
      op->SetDRepBehavior(&scene.behavior);
      ASSERT_EQ(op->Run(), 0);
      // The right-angled corner is the farthest from the slope, and the mean distance of a
      // triangle from one of its edges is a third of that. For 30 x 20 the corner is 16.64 away,
      // so on average 5.547 * 0.0875 = 0.485 of the 10 mm are lost.
      const double area = wide * high / 2, farthest = wide * high / std::hypot(wide, high);
      EXPECT_NEAR(Volume(op->GetResult()), area * (10 - farthest / 3 * t), 1e-3);
    }
}

// It may be refused, but what is left of the counterbore never stands out.
TEST_F(Drafts, GetPastTheFloorOfACounterbore) {
  const auto drilled = [&](ZavBody* body) {
    // A hole of radius 5 right through the block, then one of radius 12 and only 2 deep. Both
    // cylinders run on to x = 120, so they stay open at the side whether it leans or not.
    for (const auto& [radius, depth] : {std::pair{5., 110.}, {12., 2.}}) {
      const gp_Ax2 floor({100 - depth, 30, 20}, gp::DX());
      body = scene.Cut(body, ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(floor, radius, 20 + depth).Solid()));
    }
    return body;
  };
  // At 5 degrees the side reaches the floor of the counterbore, x = 98, at a height of 2 / tan(5
  // degrees) = 22.9. The counterbore goes up to 32, so its upper part has to vanish. The reference
  // gets this by drilling after the draft.
  const double wanted = Volume(drilled(Lean(block, {FaceAt(block, {100, 5, 20})}, 5)));
  ZavBody* body = drilled(block);
  const auto op = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {100, 5, 20})}, 0);
  op->SetNeutral({FaceAt(body, {50, 30, 0})});
  op->SetAngle(5 * ZavDegreeToRadian);
  op->SetDRepBehavior(&scene.behavior);
  if (op->Run() == 0) {
    EXPECT_NEAR(Volume(op->GetResult()), wanted, 0.01);
  } else {
    // A refusal must not leave a half-made body behind.
    EXPECT_FALSE(op->GetResult());
  }
}

// The one at the edge of the block is open at its back, too.
TEST_F(Drafts, CutIntoARowOfHoles) {
  const auto withRow = [&](ZavBody* body) {
    ZavBody* boss = scene.Block({58, 15, 40}, {84, 36, 60});
    boss = scene.Filleted(boss, {EdgeAt{58, 15, 50}, {84, 15, 50}, {58, 36, 50}, {84, 36, 50}}, 1.3);
    // The holes reach from x = 94.6 to 98.6, and the last one, at y = 59.2 with radius 2, breaks
    // through the side at y = 60. At 3 degrees the leaning side gets to 98.6 at a height of about
    // 27 and cuts into all of them above that.
    return scene.Drilled(scene.Joined(body, boss), {{96.6, 29.6, 2}, {96.6, 44.4, 2}, {96.6, 59.2, 2}});
  };
  const double wanted = Volume(withRow(Lean(block, {FaceAt(block, {100, 30, 20})}, 3)));
  ZavBody* body = withRow(block);
  EXPECT_NEAR(Volume(Lean(body, {FaceAt(body, {100, 30, 20})}, 3)), wanted, 0.01);
}

// What one volume loses, the other one gains, also from a neutral face that only one of them has.
TEST_F(Drafts, OfAWallBetweenVolumesKeepThemTogether) {
  // Two volumes share the wall at x = 40. The neutral point of Lean, (50, 30, 0), picks the bottom
  // of the right one only.
  ZavBody* two = scene.Glued({scene.Block({0, 0, 0}, {40, 60, 40}), scene.Block({40, 0, 0}, {100, 60, 40})});
  ZavBody* leaning = Lean(two, {FaceAt(two, {40, 30, 20})}, 5);
  EXPECT_NEAR(Volume(leaning), 240000, 0.01);
  EXPECT_EQ(leaning->GetNbCells(3), 2);
  ZavListPtrZavCell volumes;
  leaning->GetAllCells(3, volumes);
  const ZavBody* left = ZavfynBodyUtil::CreateBodyByExtract({volumes[1]}, leaning);
  // Either volume may come first in the list, so only the size of the change is checked: 48000 *
  // tan(5 degrees), about 4199, which one has lost and the other gained.
  EXPECT_NEAR(std::abs(Volume(left) - 40 * 60 * 40), 60 * 40 * 40 * std::tan(5 * ZavDegreeToRadian) / 2, 0.01);
}

// A side in two levels: the lower one is to lean until it lies in one plane with the other, which leans already.
TEST_F(Drafts, SayWhenTheyBecomePartOfAnother) {
  ZavBody* stepped = scene.Cut(block, scene.Block({95, 30, 0}, {100, 60, 40}));
  ZavBody* leaning = Lean(stepped, {FaceAt(stepped, {100, 15, 20})}, 5);
  const double angle = 5 * ZavDegreeToRadian;
  const auto op =
      ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, leaning, {FaceAt(leaning, {95, 45, 20})}, angle);
  // The upper part leans along x = 100 - z * tan(angle). The lower one stands at x = 95, which
  // this plane reaches at z = 5 / tan(angle), about 57 and above the block. Hinged there, both get
  // the same plane, and the volume is that of a block without a step.
  op->SetNeutral(ZavMathPlane({0, 0, 5 / std::tan(angle)}, {0, 0, 1}));
  op->SetPullDir({0, 0, 1});
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 235800.544, 0.01);
  // The run succeeds all the same. That one draft is absorbed by another is told as a warning.
  const ZavError* warning = op->GetLastWarning();
  ASSERT_TRUE(warning);
  EXPECT_EQ(warning->GetKey(), "TopOpInWarningLiveDraftMergedDrafts_WNG_8816");
}

TEST_F(Drafts, OfSeveralSidesMeetInSharpCorners) {
  const ZavListPtrZavFace sides{FaceAt(block, {100, 30, 20}), FaceAt(block, {0, 30, 20}), FaceAt(block, {50, 0, 20}),
                                FaceAt(block, {50, 60, 20})};
  ZavBody* result = Lean(block, sides, 3);
  // The sum for four sides about the bottom, with t = tan(3 degrees): 240000 - 256000t + 256000tt
  // / 3. Six faces mean that nothing was put in between them at the corners.
  EXPECT_NEAR(Volume(result), 226817.983, 0.01);
  EXPECT_EQ(FaceCount(result), 6);
}

TEST_F(Drafts, OfOneWallOfARoundedSlotTakeTheOthersAlong) {
  const double radius = 5, length = 20, height = 40, slope = std::tan(5 * ZavDegreeToRadian), pi = std::numbers::pi;
  ZavBody* slot = scene.Joined(scene.Joined(scene.Block({40, 25, 0}, {60, 35, 40}), scene.Cylinder(40, 30, 5, 40)),
                               scene.Cylinder(60, 30, 5, 40));
  ZavBody* slotted = scene.Cut(block, slot);
  ZavBody* result = Lean(slotted, {FaceAt(slotted, {50, 25, 20})}, 5);
  // The radius of both round ends at the top, about 8.5 instead of 5. The straight part between
  // them takes away length * (radius + top) * height, and the two ends together make one truncated
  // cone.
  const double top = radius + height * slope;  // it widens upwards
  const double gone = length * (radius + top) * height + pi * height * (radius * radius + radius * top + top * top) / 3;
  EXPECT_NEAR(Volume(result), 240000 - gone, 0.01);
  EXPECT_EQ(FaceCount(result), FaceCount(slotted));

  const auto alone = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, slotted,
                                                    {FaceAt(slotted, {50, 25, 20})}, 5 * ZavDegreeToRadian);
  alone->SetNeutral({FaceAt(slotted, {5, 5, 0})});
  // Switches off that the draft spreads to the walls that run on smoothly. One flat wall cannot
  // leave its round neighbours alone, so the run has to fail.
  alone->SetInitialFacePropag(0);
  alone->SetDRepBehavior(&scene.behavior);
  EXPECT_NE(alone->Run(), 0);
}

// Leaning along a slanting direction, a boss has a wall of free form in two halves: each takes the other along.
TEST_F(Drafts, OfABossFollowAnotherDirection) {
  const ZavMathPoint ground{5, 5, 40};
  ZavBody* body = scene.Joined(block, scene.Cylinder(50, 30, 12, 15, 40));
  // Each draft starts from the result before it, first with slanting directions and then straight
  // up. Only the last one, 2 degrees straight up, may be seen in the end: a truncated cone of
  // radius 12 below and 11.48 at the top.
  for (const auto& [degrees, along] : {std::pair{3., 0.05}, {4., -0.03}, {6., 0.}, {2., 0.}}) {
    SCOPED_TRACE(degrees);
    // Scaled to length 1 by hand before it becomes a direction.
    const ZavMathDirection pull(ZavMathVector(along, 0, 1) * (1 / std::hypot(along, 1)));
    body = Lean(body, {FaceAt(body, {50, 42, 41})}, degrees, ground, pull);
    // Ends the test here, as the next turn would look for faces on a null body.
    ASSERT_NE(body, nullptr);
  }
  const double top = 12 - 15 * std::tan(2 * ZavDegreeToRadian);
  EXPECT_NEAR(Volume(body), 240000 + 15 * std::numbers::pi / 3 * (144 + 12 * top + top * top), 0.01);
}

// The rounds at the foot of a pad meet in arcs that begin where both touch the ground: there the way is hard to find.
TEST_F(Drafts, LeanAPadAboveItsRoundFootTheOtherWay) {
  const ZavMathPoint ground{3, 3, 20};
  // The pad starts at z = 10 inside the plate, so that the two overlap when they are joined, and
  // stands out from 20 to 32. The rounds at its foot take up the lowest 2 mm, so the sides are
  // picked above them at 27.
  ZavBody* sharp = scene.Joined(scene.Block(80, 60, 20), scene.Block({20, 15, 10}, {60, 45, 32}));
  ZavBody* pad = scene.Filleted(sharp, {{20, 30, 20}, {60, 30, 20}, {40, 15, 20}, {40, 45, 20}}, 2);
  const auto lean = [&](ZavBody* body, double degrees) {
    const ZavListPtrZavFace sides{FaceAt(body, {20, 30, 27}), FaceAt(body, {60, 30, 27}), FaceAt(body, {40, 15, 27}),
                                  FaceAt(body, {40, 45, 27})};
    return Lean(body, sides, degrees, ground, ZavMathDirection(0, 0, 1));
  };
  // Leans the pad inwards and then beyond upright to the other side. The result must not depend on
  // the way there, so it is compared with a single draft by -2.
  ZavBody* result = lean(lean(pad, 3), -2);
  ASSERT_NE(result, nullptr);
  EXPECT_NEAR(Volume(result), Volume(lean(pad, -2)), 0.001);
  // Six faces of the plate, the top and four sides of the pad, and four rounds.
  EXPECT_EQ(FaceCount(result), 15);
}

// A hole touches a slot: between them there is a wall without thickness.
TEST_F(Drafts, KeepBordersThatTouch) {
  const ZavBody* slotted = scene.Cut(scene.Block(50, 30.7, 53.1), scene.Block({7.8, -1, 16.7}, {33.4, 32, 60}));
  // The slot ends at x = 33.4, and the hole reaches down to 36.1 - 2.7 = 33.4, so the two meet in
  // a line. The draft of the top must neither fail there nor give an invalid body.
  ZavBody* solid = scene.Drilled(slotted, {{36.1, 15.9, 2.7}});
  const ZavMathPoint top{45, 15, 53.1};
  const auto op = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, solid, {FaceAt(solid, top)},
                                                 2 * ZavDegreeToRadian);
  op->SetNeutral({FaceAt(solid, {0, 15, 20})});
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsValid(op->GetResult()));
}

TEST_F(Drafts, EndAtSkins) {
  // The skins are single faces taken from boxes. The wide one at y = 40 and the further one at y =
  // 55 stand out beyond the block on all sides. The small one, also at y = 40, covers only a part
  // of its section.
  const ZavBody* upTo = scene.Block({-1, 20, -1}, {101, 40, 41});
  ZavBody* wide = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(upTo, {50, 40, 20})}, upTo);
  const ZavBody* within = scene.Block({80, 20, 5}, {110, 40, 30});
  ZavBody* small = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(within, {90, 40, 20})}, within);
  const ZavBody* beyond = scene.Block({-1, 20, -1}, {101, 55, 41});
  ZavBody* further = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(beyond, {50, 55, 20})}, beyond);
  const double wedge = 0.5 * 40 * 40 * std::tan(5 * ZavDegreeToRadian);
  // A limit with side 1 lets the part beyond the skin lean, here towards y = 60, and -1 the part
  // before it. With a closed box they mean outside and inside: 20 + 20 = 40 mm or the 20 mm
  // between. Each end of the leaning part adds two faces, an upright remainder and the step to it,
  // so 6 becomes 8 or 10.
  const struct {
    std::vector<std::pair<ZavBody*, short>> limits;
    double length;  // of the part that leans
    int faces;
  } cases[] = {{{{wide, 1}}, 20, 8},
               {{{wide, -1}}, 40, 8},
               {{{wide, 1}, {further, -1}}, 15, 10},
               {{{const_cast<ZavBody*>(upTo), 1}}, 40, 10},
               {{{const_cast<ZavBody*>(upTo), -1}}, 20, 10}};
  for (const auto& [limits, length, faces] : cases) {
    SCOPED_TRACE(length);
    const auto op = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block,
                                                   {FaceAt(block, {100, 30, 20})}, 5 * ZavDegreeToRadian);
    op->SetNeutral({FaceAt(block, {50, 30, 0})});
    for (const auto& [limit, side] : limits) op->AddLimiting(limit, side, 0);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0);
    const ZavBody* result = op->GetResult();
    EXPECT_TRUE(IsValid(result));
    EXPECT_NEAR(Volume(result), 240000 - wedge * length, 0.01);
    EXPECT_EQ(FaceCount(result), faces);
    for (const auto& [y, outwards] : {std::pair{50, true}, {30, false}}) {
      // The first limit lies at y = 40 or is the box from 20 to 40, so y = 50 leans for side 1 and
      // y = 30 for side -1. At half height a leaning face is at 100 - 20 * tan(5 degrees) = 98.25.
      const bool leans = (limits[0].second > 0) == outwards;
      const auto* draft = ZavCast<ZavDraftManifold>(
          result->GetLiveBody()->GetDeclarativeManifold(FaceAt(result, {leans ? 98.25 : 100.0, y * 1.0, 20})));
      EXPECT_EQ(draft != nullptr, leans) << y;
    }
  }
  for (const bool grows : {false, true}) {
    const auto op = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block,
                                                   {FaceAt(block, {100, 30, 20})}, 5 * ZavDegreeToRadian);
    op->SetNeutral({FaceAt(block, {50, 30, 0})});
    // The last argument lets the limit grow until it parts the block. Then the small skin works
    // like the wide one and the 20 mm beyond y = 40 lean. Otherwise the run has to fail.
    op->AddLimiting(small, 1, grows);
    EXPECT_EQ(op->Run() == 0, grows) << "it does not go through the block";
    if (!grows) continue;
    ASSERT_TRUE(op->GetResult());
    EXPECT_NEAR(Volume(op->GetResult()), 240000 - wedge * 20, 0.01);
  }
}

// As in a mould, walls lean above the parting plane only: so does the round between them.
TEST_F(Drafts, RoundsLeanUpToAPartingPlane) {
  ZavBody* rounded = scene.Filleted(block, {{100, 60, 20}}, 5);
  const ZavBody *below = scene.Block({-1, -1, -1}, {110, 70, 25}), *above = scene.Block({-1, -1, 25}, {110, 70, 41});
  ZavBody* parting = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(below, {50, 30, 25})}, below);
  // Leans two walls with the round between them about the plane z = 25. With a null limit they
  // lean over their whole height, which gives the reference.
  const auto lean = [&](ZavBody* limit) {
    const auto op = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, rounded);
    op->AppendInputDomain({FaceAt(rounded, {100, 30, 20}), FaceAt(rounded, {50, 60, 20})}, {0, 0, 1},
                          4 * ZavDegreeToRadian, ZavMathPlane({0, 0, 25}, {0, 0, 1}));
    op->AddLimiting(limit, 1, 0);
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op->Run(), 0);
    EXPECT_FALSE(op->GetLastWarning());
    return op->GetResult();
  };
  const ZavBody *whole = lean(nullptr), *parted = lean(parting);
  ASSERT_TRUE(whole && parted && IsValid(parted));
  // Puts the expected volume together: what leans above z = 25 and what stayed upright below it.
  // At the plane both have the same section, so no step comes in between. The walls and the round
  // are each split in two there, so 7 faces become 10.
  EXPECT_NEAR(Volume(parted), Volume(scene.Cut(whole, below)) + Volume(scene.Cut(rounded, above)), 0.01);
  EXPECT_EQ(FaceCount(parted), 10) << "no slivers where the round bends";
}

// The round between two leaning walls is a cone. It goes along with a wall and runs on when the walls get higher.
TEST_F(Drafts, KeepTheRoundBetweenThemAsItIs) {
  // Builds the wanted body directly: rounded upright first, then leant with the round following
  // its walls. The first call is the body to be changed, the later ones are the references.
  const auto cornered = [&](double x, double z) {
    const ZavBody* solid = scene.Filleted(scene.Block(x, 60, z), {{x, 60, z / 2}}, 10);
    return Leaned(scene, const_cast<ZavBody*>(solid), {{x, 30, z / 2}, {50, 60, z / 2}}, {50, 30, 0}, 5);
  };
  ZavBody* solid = cornered(100, 40);
  for (const auto& [x, z] : {std::pair{100, 50}, {102, 40}}) {
    SCOPED_TRACE(x);
    // Either the top goes up by 10 or the leaning wall moves out by 2. Moved along x, a leaning
    // wall is the same as one that leans on a longer block, so a body built with the new size has
    // to match.
    const ZavMathPoint picked = z > 40 ? ZavMathPoint(50, 30, 40) : ZavMathPoint(98, 30, 20);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, solid, {FaceAt(solid, picked)},
                                                         By(x - 100, 0, z - 40));
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0);
    EXPECT_NEAR(Volume(move->GetResult()), Volume(cornered(x, z)), 1e-3);
    EXPECT_NEAR(Area(move->GetResult()), Area(cornered(x, z)), 1e-3);
  }
}

// Where both sides lean, the rounds at the bottom miss each other by a hair in their corner.
TEST_F(Drafts, LeaveUprightEdgesSharpAboveRounds) {
  const auto rounded = [&](ZavBody* body) {
    return scene.Filleted(body, {{52, 0, 0}, {52, 63.1, 0}, {0, 31, 0}, {103.8, 31, 0}}, 1.4);
  };
  // The left side of the wedge leans by 2 degrees from the start, which takes 1.03 mm off the top.
  // The axes are turned so that the wedge gets thinner towards the top of the body.
  const double inwards = 29.6 * std::tan(2 * ZavDegreeToRadian);
  ZavBody* left = ZavBodyOf(
      scene.factory,
      BRepPrimAPI_MakeWedge(gp_Ax2({0, 0, 0}, gp::DX(), gp::DY()), 63.1, 29.6, 103.8, 0, inwards, 63.1, 103.8).Solid());
  ZavBody* both = Lean(left, {FaceAt(left, {52, 0, 15})}, 1);
  // Made anew from the bare shape, so the draft has to find out by itself that there are rounds at
  // the bottom. The reference is leant first and rounded afterwards.
  ZavBody* before = ZavBodyOf(scene.factory, ZavShapeOf(*rounded(left)));  // without its history
  ZavBody* result = Lean(before, {FaceAt(before, {52, 0, 15})}, 1);
  EXPECT_NEAR(Volume(result), Volume(rounded(both)), 0.01);
  EXPECT_EQ(FaceCount(result), 10);
}

// Also on a body that nobody has described.
TEST_F(Drafts, NameWhatTheyLeaveNoRoom) {
  ZavBody* body = scene.Cut(block, scene.Cylinder(80, 30, 8, 30, 30));
  const auto op =
      ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {100, 30, 20})}, 1.3);
  op->SetNeutral({FaceAt(body, {50, 30, 0})});
  ASSERT_EQ(op->Run(), 0);
  ASSERT_NE(op->GetLastWarning(), nullptr);
  EXPECT_EQ(op->GetLastWarning()->GetKey(), "TopOpInWarningFacesWithoutRoom");
}

TEST_F(Drafts, KeepFilletsBesideTheFace) {
  ZavBody* round = scene.Filleted(block, {{100, 30, 40}}, 5);
  ZavBody* result = Lean(round, {FaceAt(round, {100, 30, 20})}, 5);
  // The round keeps its radius of 5 between the leaning side and the top. They meet at 95 degrees,
  // so it takes 60 * 25 * (tan(42.5 degrees) - 0.7418) = 261.85 off the 235800.544 of the sharp
  // block.
  EXPECT_NEAR(Volume(result), 235538.695, 0.01);
  EXPECT_EQ(FaceCount(result), 7);
}

// At any angle, whether they are picked with their walls or stand beside them. Those that are none lean.
// The round comes off for the draft, and that border with it.
TEST_F(Drafts, HingeOnTheBorderOfARoundFoot) {
  ZavBody* step = scene.Joined(scene.Block(100, 60, 10), scene.Block(50, 60, 40));
  step = scene.Filleted(step, {{50, 30, 10}}, 3);
  const double lean = 10 * ZavDegreeToRadian, turn = std::numbers::pi / 2 - lean;
  const auto op =
      ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, step, {FaceAt(step, {50, 30, 30})}, lean);
  op->SetPullDir({0, 0, 1});
  // The hinge is the upper border of the round, at z = 13, and not the corner at z = 10. It has to
  // be kept in mind from before the round is taken off.
  op->SetNeutralWire({EdgeNear(step, {50, 30, 13})});
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  const double round = 9 * (std::tan(turn / 2) - turn / 2);
  // Above the hinge the wall loses a wedge 27 high, below it gains one 3 high. The round is then
  // put back with radius 3 between wall and floor, which now meet at 100 degrees.
  EXPECT_NEAR(Volume(op->GetResult()), 150000 - 60 * std::tan(lean) * (27 * 27 - 3 * 3) / 2 + 60 * round, 0.01);
}

TEST_F(Drafts, KeepTheRadiusOfUprightRounds) {
  // All walls are given to the draft, the rounds among them. As fillets they keep their radius
  // along the slanting edge and no cone may appear. Once they are declared not to be fillets, they
  // lean like any other wall and become four cones.
  ZavBody* round = scene.Filleted(block, {{0, 0, 20}, {100, 0, 20}, {0, 60, 20}, {100, 60, 20}}, 8);
  const std::unique_ptr<ZavBRepToDRepOperator> described(
      ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, round));
  ASSERT_EQ(described->Run(), 0);
  const auto isRound = [](const ZavFace* face) { return !face->GetSurface()->IsPlane(); };
  for (const bool areFillets : {true, false}) {
    ZavBody* body = described->GetResult();
    ZavListPtrZavFace flat, walls;
    body->GetAllFaces(walls);
    walls.Remove({FaceAt(body, {50, 30, 0}), FaceAt(body, {50, 30, 40})});
    if (!areFillets) {
      // Starts again from the described body and denies that its rounds are fillets, one manifold
      // at a time. The walls are still looked up on the body from before.
      const auto naming = ZavCreateDeclarativeOperator(&scene.factory, scene.topData, body);
      for (const ZavFace* wall : walls)
        if (isRound(wall)) naming->IsNotAFillet(body->GetLiveBody()->GetDeclarativeManifold(wall));
      ASSERT_EQ(naming->Run(), 0);
      body = naming->GetResult();
    }
    for (ZavFace* wall : walls)
      if (!isRound(wall)) flat.Append(wall);
    for (const double degrees : {0.5, 5.}) {
      SCOPED_TRACE(degrees);
      const ZavBody* leaning = Lean(body, walls, degrees);
      ZavListPtrZavFace all;
      leaning->GetAllFaces(all);
      EXPECT_EQ(std::ranges::count_if(
                    all, [](auto* face) { return face->GetSurface()->GetCanonicalType() == ZavTypeId_Cone; }),
                areFillets ? 0 : 4);
      if (!areFillets) continue;
      // Fillets follow the flat sides anyway, so it must not matter whether they were picked with
      // them.
      EXPECT_NEAR(Volume(leaning), Volume(Lean(body, flat, degrees)), 0.01);
    }
  }
}

// A block as moulded parts are: its upright edges were round before all of its sides leant.
static ZavBody* Moulded(Scene& scene, double degrees, double radius = 6) {
  ZavBody* rounded =
      scene.Filleted(scene.Block(100, 60, 40), {{0, 0, 20}, {100, 0, 20}, {0, 60, 20}, {100, 60, 20}}, radius);
  return Leaned(
      scene, rounded,
      {{0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}, {1, 1, 20}, {99, 1, 20}, {1, 59, 20}, {99, 59, 20}},
      {50, 30, 0}, degrees);
}

TEST_F(Drafts, OfLeaningSidesTakeLeaningRoundsAlong) {
  ZavBody* body = Moulded(scene, 5);
  ASSERT_TRUE(body);
  const ZavListPtrZavFace sides{FaceAt(body, {2, 30, 20}), FaceAt(body, {98, 30, 20}), FaceAt(body, {50, 2, 20}),
                                FaceAt(body, {50, 58, 20})};
  // Only the flat sides are picked, and the cones have to follow to the new angle. At 0 degrees
  // they are upright cylinders of radius 6 again, and each corner lacks 36 * (1 - pi / 4) over 40
  // mm.
  EXPECT_NEAR(Volume(Lean(body, sides, 3)), Volume(Moulded(scene, 3)), 0.01);
  EXPECT_NEAR(Volume(Lean(body, sides, 0)), 240000 - 36 * 40 * (4 - std::numbers::pi), 0.01);
}

// They are cones, and stay that with another radius. The rim above them follows.
// A round that is picked alone takes its sides along, whatever else leans.
TEST_F(Drafts, OfARoundAloneStayWhatTheyAreBesideOthers) {
  ZavBody* body = scene.Filleted(scene.Cut(block, scene.Block({60, 20, 20}, {80, 40, 41})), {{0, 0, 20}}, 5);
  const ZavListPtrZavFace round{FaceAt(body, {1.46, 1.46, 20})}, wall{FaceAt(body, {60, 30, 30})};
  // Leans every list of faces as a domain of its own, all by 3 degrees about z = 0, and returns
  // the change in volume. A run without a result counts as 0, which the first check below cannot
  // take for a success.
  const auto leaned = [&](const std::vector<ZavListPtrZavFace>& all) {
    const auto op = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, body);
    for (const ZavListPtrZavFace& faces : all)
      op->AppendInputDomain(faces, {0, 0, 1}, 3 * ZavDegreeToRadian,
                            ZavMathPlane({0, 0, 0}, ZavMathDirection(0, 0, 1)));
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op->Run(), 0);
    return op->GetResult() ? Volume(op->GetResult()) - Volume(body) : 0;
  };
  // The round alone would lose only about 330. With both of its sides along it is around 6600, so
  // the limit of 1000 tells the two apart. The wall of the pocket stands far away, so together
  // they must change the volume by the sum of both.
  EXPECT_LT(leaned({round}), -1000);
  EXPECT_NEAR(leaned({round, wall}), leaned({round}) + leaned({wall}), 0.01);
}

TEST_F(Drafts, LetTheRoundsBetweenThemGrowAndShrink) {
  // The top edge of a side that leans by 5 degrees lies 40 * tan(5 degrees) = 3.5 further inwards,
  // where the rim is picked.
  const auto rimmed = [&](double radius) { return scene.Filleted(Moulded(scene, 5, radius), {{50, 3.5, 40}}, 1); };
  ZavBody* body = rimmed(6);
  ZavListPtrZavFace cones;
  for (const ZavMathPoint& corner : {ZavMathPoint(3, 3, 20), {97, 3, 20}, {3, 57, 20}, {97, 57, 20}})
    cones.Append(FaceAt(body, corner));
  for (const double growth : {1, -1}) {
    // A negative offset takes material away, and that makes the round at an outer corner wider: -1
    // leads from radius 6 to 7, and 1 to 5. The rim has to follow without a warning.
    const auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, cones, -growth);
    offset->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(offset->Run(), 0) << offset->GetLastErrorText();
    EXPECT_EQ(offset->GetLastWarningText(), "");
    EXPECT_NEAR(Volume(offset->GetResult()), Volume(rimmed(6 + growth)), 1e-3);
  }
}

// One that gets narrower than the rim above it is built again, if only nearly as a cone. It does not stay as it was.
TEST_F(Drafts, LetARoundGetNarrowerThanItsRim) {
  ZavBody* body = scene.Filleted(Moulded(scene, 0.5, 3), {{50, 0.349, 40}}, 1);
  // At the top the round has a radius of 3 - 0.349 = 2.651, and the offset leaves 0.451, less than
  // the 1 of the rim.
  const auto narrow =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {1.002, 1.002, 20})}, 2.2);
  narrow->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(narrow->Run(), 0) << narrow->GetLastErrorText();
  const double before = 2.825, after = 0.625;  // halfway up
  // A corner rounded with radius r lacks (1 - pi / 4) * r * r of its section. With the radii
  // halfway up this makes about 65 over the height of 40. The rim is not counted, hence the wide
  // tolerance of 0.5.
  const double gain = (1 - std::numbers::pi / 4) * (before * before - after * after) * 40;
  EXPECT_NEAR(Volume(narrow->GetResult()) - Volume(body), gain, 0.5) << "but for the rim";
}
