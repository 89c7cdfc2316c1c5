// Offset faces, hollow bodies and thick skins.

#include <gtest/gtest.h>

#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>
#include <cmath>
#include <numbers>

#include "Recognised.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavLiveBody.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeSingleThicknessFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"

using std::numbers::pi;

namespace {

// Test bodies are built from boxes, cylinders, rounds and bevels, an operator moves or thickens
// some of their faces, and the result is compared by volume and face count. The wanted volume is
// either worked out by hand or taken from a second body built directly at the target size. Run,
// Offset and Expect form the usual path; tests that need several offsets, shells, limits or a
// refusal create the operator themselves. gtest makes a new fixture for each test, so every test
// starts with its own scene and block.
class Offsets : public testing::Test {
 protected:
  // Takes any kind of operator, as the tests use thickness, single thickness and chamfer ones. A
  // failure is recorded without stopping the test, so the pointer returned may be null and callers
  // have to pass it to something that copes with that, as Expect does.
  ZavBody* Run(const auto& op) {
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op->Run(), 0);
    ZavBody* result = op->GetResult();
    EXPECT_TRUE(result && IsValid(result));
    return result;
  }
  // A positive value adds material and a negative one removes it, seen from the face. So a hole of
  // radius 5 offset by 1 gets radius 4, and a round on an outer edge likewise loses radius when
  // the value is positive.
  ZavBody* Offset(ZavBody* body, const ZavListPtrZavFace& faces, double value) {
    return Run(ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, faces, value));
  }
  // Volume alone would miss leftover slivers or split faces, so the face count is checked too. The
  // tolerance of 0.01 is absolute, whatever the size of the body. The assertion on null leaves
  // only this method, and the calling test goes on.
  void Expect(const ZavBody* body, double volume, int faces) {
    ASSERT_TRUE(body);
    EXPECT_NEAR(Volume(body), volume, 0.01);
    EXPECT_EQ(FaceCount(body), faces);
  }
  // Reads the radius from the fillet feature recorded for the face, not from its geometry. A face
  // that is round but no longer known as a fillet gives 0, so a test that expects 5 also proves
  // that the feature has survived.
  static double RadiusAt(const ZavBody* body, const ZavMathPoint& at) {
    const ZavDeclarativeManifold* feature = body->GetLiveBody()->GetDeclarativeManifold(FaceAt(body, at));
    const ZavBoneFillet* fillet = feature ? const_cast<ZavDeclarativeManifold*>(feature)->GetAsBoneFillet() : nullptr;
    return fillet ? fillet->GetRadius() : 0;
  }

  // Has to be declared before block, whose initialiser already uses it to build the box.
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
};

}  // namespace

TEST_F(Offsets, AddMaterialWhenPositive) {
  ZavFace* top = FaceAt(block, {50, 30, 40});
  Expect(Offset(block, {top}, 5), 270000, 6);
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 5}});
  // The point lies on one of the two faces that make up the wall of the hole, but the whole hole
  // follows: the radius goes from 5 to 4, which takes 16 * pi * 10 from the plate, and the count
  // stays 6 + 2.
  Expect(Offset(plate, {FaceAt(plate, {50, 35, 5})}, 1), 60000 - 160 * pi, 8);
  Expect(Offset(plate, {FaceAt(plate, {50, 35, 5})}, -1), 60000 - 360 * pi, 8);
  ZavBody* step = scene.Cut(block, scene.Block({50, -1, 30}, {101, 61, 41}));
  // The step of 50 by 60 ends 0.0001 below the top at 40. Left there, it would lack 0.3 of volume
  // and keep extra faces, so 240000 with 6 faces holds only if it is joined to the top.
  Expect(Offset(step, {FaceAt(step, {75, 30, 30})}, 9.9999), 240000, 6);  // it lands on the top
}

// A pocket opens to higher ground that it reaches, a pad or pin gets down to lower ground.
TEST_F(Offsets, OfWallsReachAllGroundThatTheyGetTo) {
  ZavBody* stepped = scene.Joined(scene.Block(100, 60, 20), scene.Block({0, 0, 20}, {50, 60, 35}));
  const auto pocket = [&](double by) {
    return scene.Cut(stepped, scene.Block({60 - by, 20 - by, 10}, {80 + by, 40 + by, 50}));
  };
  const auto pad = [&](double by) {
    return scene.Joined(stepped, scene.Block({20 - by, 20 - by, 10}, {40 + by, 40 + by, 50}));
  };
  const auto pin = [&](double by) { return scene.Joined(stepped, scene.Cylinder(30, 30, 10 + by, 40, 10)); };
  // Builds the shape twice, once as the start and once grown by 15 as the wanted result. The sign
  // of by is only for the offset: the pocket grows by losing material, hence -15, the pad and the
  // pin by gaining it.
  const auto expect = [&](const auto& make, const std::vector<ZavMathPoint>& places, double by) {
    ZavBody *solid = make(0), *right = make(15);
    ZavListPtrZavFace walls;
    for (const ZavMathPoint& place : places) walls.Append(FaceAt(solid, place));
    Expect(Offset(solid, walls, by), Volume(right), FaceCount(right));
  };
  // The grown pocket spans x from 45 to 95 and so crosses the step at x = 50, where the ground
  // rises from 20 to 35. The pad grows to x = 55 and the pin to radius 25, also up to 55, and both
  // have to reach down to 20 beyond the step.
  expect(pocket, {{60, 30, 15}, {80, 30, 15}, {70, 20, 15}, {70, 40, 15}}, -15);
  expect(pad, {{20, 30, 45}, {40, 30, 45}, {30, 20, 45}, {30, 40, 45}}, 15);
  expect(pin, {{40, 30, 45}}, 15);
}

// A hole in the bottom of a lying box gets below the wall beside it. It went on there, through the top of the box.
TEST_F(Offsets, OfAStepLeaveTheNarrowerOneBesideItAsANeck) {
  // Three cylinders, each 10 high, stand on each other with radii 7, 5 and end. When the last one
  // grows from 4 to 6 it overhangs the middle one, which must stay at 5 between them.
  const auto shaft = [&](double end) {
    const ZavBody* neck = scene.Joined(scene.Cylinder(0, 0, 7, 10, 0), scene.Cylinder(0, 0, 5, 10, 10));
    return scene.Joined(neck, scene.Cylinder(0, 0, end, 10, 20));
  };
  ZavBody* thin = shaft(4);
  Expect(Offset(thin, {FaceAt(thin, {4, 0, 25})}, 2), Volume(shaft(6)), FaceCount(shaft(6)));
}

TEST_F(Offsets, OfAHoleEndAtItsWallWhereAnotherOneCoversIt) {
  // Leaves a box with walls of 4 that is open at x = 100. The drill below runs from z = -1 to 4,
  // so it goes just through the floor.
  ZavBody* box = scene.Cut(block, scene.Block({4, 4, 4}, {101, 56, 36}));
  const auto drilled = [&](double radius) { return scene.Cut(box, scene.Cylinder(10, 30, radius, 5, -1)); };
  // At radius 6.5 the hole reaches x = 10 - 6.5 = 3.5, which is under the end wall that begins at
  // x = 4. There it has to stop at z = 4 and not go on up into the wall.
  ZavBody* right = drilled(6.5);
  ZavBody* hole = drilled(5);
  Expect(Offset(hole, {FaceAt(hole, {15, 30, 2})}, -1.5), Volume(right), FaceCount(right));
}

// The arc of the side has its centre beyond the axis. It became a parallel to a free form, and the round one, too,
// which later moves no longer knew.
TEST_F(Offsets, OfABarrelLeaveItAndItsRoundExact) {
  const auto barrel = [&](double radius) {
    // The arc has its centre at x = -14 and z = 10, so its ends at z = 0 and 20 lie at
    // sqrt(radius² - 10²) - 14. For radius 26 that is 24 - 14 = 10, and the widest point is at 26
    // - 14 = 12.
    const double end = std::sqrt(radius * radius - 100) - 14;
    const gp_Pnt top(end, 0, 20), bottom(end, 0, 0), middle(radius - 14, 0, 10);
    // The polygon stays open, with three edges from bottom along the axis to top. The arc added
    // next closes it, so it has to start and end at exactly these two points.
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakePolygon(bottom, {0, 0, 0}, {0, 0, 20}, top).Wire());
    outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(top, middle, bottom).Value()));
    const TopoDS_Face section = BRepBuilderAPI_MakeFace(outline.Wire()).Face();
    ZavBody* sharp = ZavBodyOf(scene.factory, BRepPrimAPI_MakeRevol(section, gp::OZ()).Shape());
    return scene.Filleted(sharp, {{0, end, 20}}, 1.5);
  };
  ZavBody *solid = barrel(26), *right = barrel(27);
  const ZavBody* result = Offset(solid, {FaceAt(solid, {0, 12, 10})}, 1);
  Expect(result, Volume(right), FaceCount(right));
  for (TopExp_Explorer face(ZavShapeOf(*result), TopAbs_FACE); face.More(); face.Next()) {
    // The enumeration lists plane, cylinder, cone, sphere and torus first, so the comparison lets
    // these five pass. A surface of revolution is allowed for the barrel itself, while free forms
    // and offset surfaces fail.
    const GeomAbs_SurfaceType type = BRepAdaptor_Surface(TopoDS::Face(face.Current())).GetType();
    EXPECT_TRUE(type <= GeomAbs_Torus || type == GeomAbs_SurfaceOfRevolution) << type;
  }
}

TEST_F(Offsets, OfTheBallInACornerAreThoseOfItsFillets) {
  const std::vector<EdgeAt> corner{{50, 0, 40}, {0, 30, 40}, {0, 0, 20}};
  ZavBody* round = scene.Filleted(block, corner, 5);
  // The ball of radius 5 has its centre 5 away from each of the three sides. Its point nearest to
  // the corner lies 5 / sqrt(3) from the centre along each axis, so 2.11 from each side.
  const double off = 5 * (1 - 1 / std::sqrt(3));
  ZavBody* result = Offset(round, {FaceAt(round, {off, off, 40 - off})}, 1);
  // Ten faces are the six sides, three rounds and the ball. Offsetting the ball by 1 has to take
  // all of them from radius 5 to 4 together.
  Expect(result, Volume(scene.Filleted(block, corner, 4)), 10);
}

TEST_F(Offsets, KeepFilletsBesideTheFace) {
  ZavBody* round = scene.Filleted(block, {{50, 0, 40}}, 5);
  ZavBody* result = Offset(round, {FaceAt(round, {50, 30, 40})}, 5);
  // The top rises to 45 and the round goes with it: 270000 - 100 * 25 * (1 - pi / 4) = 269463.495.
  Expect(result, 269463.495, 7);
  // The middle of a round of radius 5 lies 5 * (1 - 1 / sqrt(2)) = 1.46 from both sides, here from
  // y = 0 and from the new top at 45.
  EXPECT_NEAR(RadiusAt(result, {50, 1.46, 43.54}), 5, 1e-6);
}

// One of the other two edges is sharp there. As the corner gets farther out, so do both rounds.
TEST_F(Offsets, StretchTwoRoundsThatMeetInAPointedCorner) {
  const auto wedge = [&](double leg) {  // 60, 45 and 75 degrees
    // This puts the third corner at y = x * sqrt(3), for 60 degrees at the origin, and on the line
    // x + y = leg, for 45 degrees at the other end.
    const double x = leg / (1 + std::numbers::sqrt3), y = leg - x;
    BRepBuilderAPI_MakePolygon outline({0, 0, 0}, {leg, 0, 0}, {x, y, 0}, Standard_True);
    ZavBody* sharp = ZavBodyOf(
        scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 15)).Shape());
    return scene.Filleted(sharp, {{leg, 0, 7}, {x, y, 7}, {(leg + x) / 2, y / 2, 15}}, 1.7);
  };
  // The slanted side lies on x + y = leg, so moving it outwards by 4.3 makes leg longer by 4.3 *
  // sqrt(2).
  ZavBody *small = wedge(60), *large = wedge(60 + 4.3 * std::numbers::sqrt2);
  Expect(Offset(small, {FaceAt(small, {41, 19, 7})}, 4.3), Volume(large), FaceCount(large));
}

// As when it moves by as much: it gets past the holes that end in the round beside it.
TEST_F(Offsets, OfAFlatFaceAreMoves) {
  // The pocket ends at x = 52, so a width of 53 leaves a wall of 1. The hole of radius 2.5 at x =
  // 51 then reaches 53.5 and breaks out through the side, while at 56 it is still inside.
  const auto housing = [&](double width) {
    ZavBody* body = scene.Filleted(scene.Block(width, 40, 30), {{width, 20, 30}}, 6);
    body = scene.Cut(body, scene.Block({5, 5, -1}, {52, 35, 20}));
    return scene.Cut(scene.Cut(body, scene.Cylinder(51, 10, 1.5, 20, 15)), scene.Cylinder(51, 20, 2.5, 20, 15));
  };
  ZavBody* wide = housing(56);
  Expect(Offset(wide, {FaceAt(wide, {56, 2, 5})}, -3), Volume(housing(53)), FaceCount(housing(53)));
  ZavBody* round = scene.Filleted(block, {{0, 0, 20}, {100, 0, 20}}, 10);  // and cuts rounds off that lead it nowhere
  // The back goes from y = 60 to 9.99, just below 10, where the two rounds begin. The flat sides
  // at x = 0 and 100 vanish, which leaves front, back, top, bottom and both rounds: 6 faces.
  Expect(Offset(round, {FaceAt(round, {50, 60, 20})}, -50.01), 4000 * 9.99 - 8000 * (1 - pi / 4), 6);
}

// That is what was asked for, and nothing to warn of.
TEST_F(Offsets, GiveRoundsAnotherRadius) {
  ZavBody* round = scene.Filleted(block, {{100, 0, 20}}, 8);
  // The point is the middle of the round, 8 * (1 - 1 / sqrt(2)) = 2.34 from both sides. An offset
  // of -1 makes the radius 9, so the corner loses 81 * (1 - pi / 4) over the height of 40.
  const auto op =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, round, {FaceAt(round, {97.66, 2.34, 20})}, -1);
  Expect(Run(op), 240000 - 81 * (1 - pi / 4) * 40, 7);
  EXPECT_FALSE(op->GetLastWarning());
}

TEST_F(Offsets, GiveRoundsAnotherRadiusWhileOtherFacesMove) {
  ZavBody* round = scene.Filleted(block, {{100, 0, 20}}, 4);
  // The cross-section that a round of 4.5 takes from the corner, since each case widens the radius
  // of 4 by 0.5.
  const double lost = 4.5 * 4.5 * (1 - pi / 4);
  const struct {
    ZavMathPoint face;
    double volume;
  } cases[] = {{{50, 30, 40}, (6000 - lost) * 40.5}, {{100, 30, 20}, 40 * (6030 - lost)}};
  // The first case moves the top, which only ends the round; the second moves a side that the
  // round touches, so the round has to shift and change its radius at once.
  for (const auto& [face, volume] : cases) {
    const auto op = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, round,
                                                       {FaceAt(round, {98.83, 1.17, 20})}, -0.5);
    // Adds a second group of faces with a distance of its own, which runs in the same operation as
    // the first.
    op->AppendThicknessFaceInputData({FaceAt(round, face)}, 0.5);
    Expect(Run(op), volume, 7);
    EXPECT_FALSE(op->GetLastWarning());
  }
}

TEST_F(Offsets, WidenBoresIntoOthersWhileOtherFacesMove) {
  // A slot from y = 15 to 25 runs through the whole length, and a bore of radius 5 at y = 20 just
  // touches both its sides. At radius 9 the bore reaches y = 29 and breaks into the other one,
  // which begins at 27.
  const auto plate = [&](double width, double radius) {
    ZavBody* slotted = scene.Cut(scene.Block(width, 60, 40), scene.Block({-1, 15, 15}, {200, 25, 20}));
    return scene.Drilled(scene.Drilled(slotted, {{40, 20, radius}}), {{40, 32, 5}});
  };
  ZavBody* body = plate(100, 5);
  const auto op =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {35, 20, 30})}, -4);
  op->AppendThicknessFaceInputData({FaceAt(body, {100, 5, 5})}, 2);
  Expect(Run(op), Volume(plate(102, 9)), 18);

  // The outside of a pipe makes room for its bore, also where the drum below it closes on itself.
  const auto drum = [&](double radius) {
    // The main direction makes the drum lie along x. The second one puts the seam of the cylinder,
    // where its surface closes on itself, at the top, right below the pipe.
    const gp_Ax2 axis({0, 0, 0}, gp::DX(), gp::DZ());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(axis, radius, 80).Solid());
  };
  const auto withPipe = [&](double outside, double bore) {
    ZavBody* solid = scene.Joined(drum(30), scene.Cylinder(40, 0, outside, 45));
    return scene.Cut(scene.Cut(solid, drum(27)), scene.Cylinder(40, 0, bore, 60));
  };
  ZavBody* thin = withPipe(6, 4);
  // The bore is named first and goes from radius 4 to 6, which is where the outside was. Taken
  // alone it would leave no wall, so both changes have to be seen together.
  const auto wider =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, thin, {FaceAt(thin, {44, 0, 40})}, -2);
  wider->AppendThicknessFaceInputData({FaceAt(thin, {46, 0, 40})}, 2);
  Expect(Run(wider), Volume(withPipe(8, 6)), FaceCount(thin));
}

// Such a wide one is a bevel for who built it alone: it leaves less of the wall than it took.
TEST_F(Offsets, GiveWideBevelsAnotherLength) {
  ZavBody* boss = scene.Joined(block, scene.Block({40, 20, 40}, {60, 40, 45}));
  ZavBody* wide = Run(ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, boss, {EdgeNear(boss, {50, 20, 45})},
                                                   {}, ZavDynChamfer_TwoLengths, 4, 4));
  // The bevel keeps its angle, and the offset changes its length by as much: 4.5 needs -0.5 and 2
  // needs +2. Each takes length² / 2 over the 20 of the edge, so 10 * length², from 242000.
  for (const double length : {4.5, 2.})
    Expect(Offset(wide, {FaceAt(wide, {50, 22, 43})}, 4 - length), 242000 - 10 * length * length, 12);
}

// Nobody could tell it from a slope any more, with so little of the wall left above it.
TEST_F(Offsets, LeadABevelAtTheFootThatAnotherOneHasLeftLittleWall) {
  const auto stud = [&](double radius) {
    const auto bevel = [&](ZavBody* body, double height, const ZavMathPoint& side, double length, double other) {
      return Run(ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, body,
                                              {EdgeNear(body, {50, 30 + radius, height})}, {FaceAt(body, side)},
                                              ZavDynChamfer_TwoLengths, length, other));
    };
    ZavBody* plain = scene.Joined(block, scene.Cylinder(50, 30, radius, 12, 40));
    // The foot is bevelled first. The second bevel then takes 2 from the top at 52, so the wall of
    // the stud ends at 50.
    return bevel(bevel(plain, 40, {5, 5, 40}, 2, 4), 52, {50, 30, 52}, 2, 2);
  };
  ZavBody* round = stud(10);
  Expect(Offset(round, {FaceAt(round, {50, 40, 46.5})}, 1), Volume(stud(11)), FaceCount(round));
}

// Each border of the larger one may have been broken, too.
TEST_F(Offsets, LeadBevelsOfBevelsAroundAStud) {
  for (const double broken : {58., 60.}) {
    const auto stud = [&](double radius) {
      ZavBody* body = scene.Joined(block, scene.Cylinder(50, 30, radius, 20, 40));
      body = scene.Chamfered(body, {{50, 30 + radius, 60}}, 2);
      // The first bevel runs from z = 58 at the full radius to z = 60 at 2 less. With broken = 58
      // its lower border is bevelled again, with 60 its upper one, as the term in brackets moves
      // the point inwards by 2.
      return scene.Chamfered(body, {{50, 30 + radius - (broken - 58), broken}}, 0.5);
    };
    ZavBody* body = stud(10);
    Expect(Offset(body, {FaceAt(body, {50, 40, 50})}, 1), Volume(stud(11)), FaceCount(body));
  }
}

// A round lies between the neck and the bevel above it. The wider neck stands out of the block.
TEST_F(Offsets, OfANeckKeepItsBevelBehindARound) {
  const auto neck = [&](double radius) {
    ZavBody* body = scene.Chamfered(scene.Cylinder(50, 10.2, radius, 20, 40), {{50, 10.2 + radius, 60}}, 1);
    return scene.Joined(block, scene.Filleted(body, {{50, 10.2 + radius, 59}}, 0.5));
  };
  // The axis is 10.2 from the front of the block. Radii 9.7 and 10 stay inside, while 10.3 stands
  // out by 0.1, so the cases cover growing, shrinking and crossing the border.
  for (const auto& [from, to] : {std::pair(9.7, 10.), {10., 9.7}, {10., 10.3}}) {
    ZavBody *body = neck(from), *wanted = neck(to);
    Expect(Offset(body, {FaceAt(body, {50, 10.2 + from, 50})}, to - from), Volume(wanted), FaceCount(wanted));
  }
}

TEST_F(Offsets, OfOneHoleGoForAllOfItsPattern) {
  std::vector<Hole> holes;
  for (const double x : {20, 60, 100})
    for (const double y : {20, 60}) holes.push_back({x, y, 5});
  ZavBody* plate = scene.Drilled(scene.Block(120, 80, 10), holes);
  plate = Recognised(scene, plate);
  ASSERT_NE(plate, nullptr);
  ZavBody* result = Offset(plate, {FaceAt(plate, {60, 25, 5})}, -1);
  // All six holes go from radius 5 to 6: 96000 - 6 * 36 * pi * 10 = 89214.160. One hole alone
  // would change far less.
  Expect(result, 89214.160, 18);
  // The holes must still be one pattern afterwards, not just have equal radii.
  EXPECT_EQ(ZavDRepNavigator(result->GetLiveBody()).GetCellManifoldPatternNavigators().size(), 1u);
}

TEST_F(Offsets, HollowBetweenTwoDistances) {
  ZavBody* round = scene.Filleted(block, {{100, 0, 20}}, 5);
  ZavBody* rim = scene.Filleted(block, {{50, 0, 40}}, 5);    // the opening runs on smoothly into a wall
  ZavBody* sharp = scene.Filleted(block, {{50, 0, 40}}, 1);  // no room for a fillet inside
  // The cavity with walls of 2 on the sides, from z = 2 to 38. The layer above it, up to the
  // opening at 40, is taken off separately, because its width depends on the round at the rim.
  const double inner = 96 * 56 * 36;
  const struct {
    ZavBody* body;
    double from, to, volume;
    // Shell distances count inwards from the surface, other than offsets, and their order does not
    // matter. For 2 and -1 the outside is 102 * 62 * 41 and the cavity 96 * 56 * 38, which leaves
    // 54996.
    int faces;
  } cases[] = {{block, 0, 2, 35712, 11},
               {block, 2, -1, 54996, 11},
               {block, -2, 0, 39552, 11},
               {round, 0, 2, 35570.792, 13},
               {rim, 0, 2, 240000 - 100 * 25 * (1 - pi / 4) - inner + 96 * 9 * (1 - pi / 4) - 96 * 53 * 2, 14},
               {rim, -1, 2, 55581.398, 14},
               {rim, -4, -2, 45232.274, 14},
               {sharp, 0, 2, 240000 - 100 * (1 - pi / 4) - inner - 96 * 56 * 2, 12}};
  for (const auto& [body, from, to, volume, faces] : cases) {
    SCOPED_TRACE(volume);
    const auto shell =
        ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {50, 30, 40})});
    shell->SetShellValues(from, to);
    ZavBody* result = Run(shell);
    Expect(result, volume, faces);
    if (body != round) continue;
    // The outer round of 5 has one of 5 - 2 = 3 inside. The inner corner is at (98, 2), and the
    // middle of its round lies 0.88 from both walls there.
    EXPECT_NEAR(RadiusAt(result, {97.12, 2.88, 20}), 3, 1e-6);
  }
}

// Its wall would hang in the air.
TEST_F(Offsets, HollowWithoutAPocketInTheOpeningAndSaySo) {
  ZavBody* pocketed = scene.Cut(block, scene.Block({40, 20, 30}, {60, 40, 41}));
  const auto shell =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, pocketed, {FaceAt(pocketed, {5, 5, 40})});
  shell->SetShellValues(0, 2);
  // Volume and count are those of the plain block with the same shell, so nothing of the pocket
  // may remain.
  Expect(Run(shell), 35712, 11);
  EXPECT_EQ(shell->GetLastWarningText(), "Some faces have no room any more and are gone.");
}

TEST_F(Offsets, MakeSolidsOfSkins) {
  ZavBody* rod = scene.Cylinder(0, 0, 10, 40);
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(block, {50, 30, 40})}, block);
  // The wall of a cylinder consists of two faces, so both halves are needed for a closed tube.
  // Thickened by 2 it has 40 * pi * (12² - 10²) = 5529.203 and two faces each outside, inside and
  // at the ends.
  ZavBody* tube = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(rod, {0, 10, 20}), FaceAt(rod, {0, -10, 20})}, rod);
  const struct {
    ZavBody* body;
    double to, volume;
  } cases[] = {{skin, 3, 18000}, {tube, 2, 5529.203}};
  for (const auto& [body, to, volume] : cases) {
    const auto thick = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {});
    thick->SetThickSurfaceValues(0, to);
    Expect(Run(thick), volume, 6);
  }
  // Solids are no skins: beside one they stay as they are, alone they are refused.
  ZavBody* both = ZavfynBodyUtil::CreateBodyWithDomains(
      {skin->GetDomain(1), scene.Block({0, 0, 100}, {10, 10, 110})->GetDomain(1)}, &scene.factory);
  for (ZavBody* body : {both, block}) {
    const auto thick = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {});
    thick->SetThickSurfaceValues(0, 3);
    // Only the body with a skin in it may succeed, so the plain block has to fail here.
    ASSERT_EQ(thick->Run() == 0, body == both) << thick->GetLastErrorText();
    if (body == block) continue;
    // The skin becomes 100 * 60 * 3 and the cube beside it keeps its 1000.
    EXPECT_NEAR(Volume(thick->GetResult()), 18000 + 1000, 0.01);
  }
}

// Two rounds of its floor meet at a sharp corner.
TEST_F(Offsets, MakeTheSameSolidOfASkinWhicheverSideIsNamedFirst) {
  ZavBody* tray = scene.Filleted(block, {{50, 0, 0}, {0, 30, 0}}, 4);
  ZavListPtrZavFace faces;
  tray->GetAllFaces(faces);
  // Removing the top and two sides leaves the floor, two walls and the two rounds between them as
  // an open skin.
  faces.Remove({FaceAt(tray, {50, 30, 40}), FaceAt(tray, {100, 30, 20}), FaceAt(tray, {50, 60, 20})});
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell(faces), tray);
  for (const double to : {1., -1.}) {
    double volumes[2];
    for (const int order : {0, 1}) {
      const auto thick = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, skin, {});
      // Both orders give the same two limits, 0 and to, only swapped, so the solid between them
      // has to be the same.
      thick->SetThickSurfaceValues(order ? to : 0, order ? 0 : to);
      volumes[order] = Volume(Run(thick));
    }
    // Two equal but empty or broken results would pass the comparison below, so the volume must
    // also come close to area times the thickness of 1.
    EXPECT_GT(volumes[0], 0.9 * Area(skin));
    EXPECT_NEAR(volumes[0], volumes[1], 1e-3);
  }
}

TEST_F(Offsets, EndAtASkinThatIsGiven) {
  const ZavBody* over = scene.Block({-10, -10, 0}, {110, 70, 50});
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(over, {50, 30, 50})}, over);
  ZavBody* apart = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(over, {50, 30, 50}), FaceAt(over, {110, 30, 25})}, over);
  for (ZavBody* limit : {skin, apart}) {
    // The distance of 2 would end at z = 42. The limit replaces it, and the top goes up to the
    // skin at 50: 100 * 60 * 50.
    const auto op =
        ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, block, {FaceAt(block, {50, 30, 40})}, 2);
    op->SetUpToSurface(limit);
    Expect(Run(op), 300000, 6);
    EXPECT_TRUE(op->GetUpToSurfaceSuccess());
  }
}

TEST_F(Offsets, KeepBevelsWhenAShellWasAskedForByMistake) {
  const auto recogniser = ZavCreateAdvancedBRepToDRepOperator(
      &scene.factory, &scene.topData, scene.Chamfered(block, {{50, 0, 40}}, 5), ZavDRepBehavior::DirectEditing);
  ASSERT_EQ(recogniser->Run(), 0);
  ZavBody* bevelled = recogniser->GetResult();
  const auto op = ZavCreateRiloShapeSingleThicknessFaceOpe(&scene.factory, &scene.topData, bevelled);
  op->SetDRepBehavior(&scene.behavior);
  op->AppendThicknessFaceInputData({FaceAt(bevelled, {50, 30, 40})}, 5);
  op->SetOptions({.shell = true, .offset2 = 2});
  // Options replace each other as a whole, so the empty set takes back the shell. What remains is
  // the plain offset by 5, with the bevel carried up: 270000 - 100 * 12.5.
  op->SetOptions({});
  Expect(Run(op), 268750, 7);
}

TEST_F(Offsets, CanBeRunAgainWithOtherValuesAndOnBothSidesOfAMirror) {
  ZavWumBaseServices services;
  // The side at x = 100 has its mirror image at x = 0, so both move by 5 and the width becomes
  // 110. The top is its own image and must move just once, to 50.
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  const auto op =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, block, {FaceAt(block, {100, 30, 20})}, 5);
  op->SetWumBaseServices(&services);
  op->AppendThicknessFaceInputData({FaceAt(block, {50, 30, 40})}, 10);
  Expect(Run(op), 110 * 60 * 50, 6);
  // Sets the distance of both groups, not only of the first. The second run starts from the block
  // again and not from the first result, hence 100 - 20 by 60 by 40 - 10.
  op->SetThicknessValue(-10);
  Expect(Run(op), 80 * 60 * 30, 6);
}

// A post that ends with the side of its block works alone, and beside another offset, which has nothing to do with it.
TEST_F(Offsets, ThatWorkAloneWorkTogether) {
  // The post touches the side of the block at x = 5 - 5 = 0. Once its radius is 4, it stands free
  // of that side.
  ZavBody* solid = scene.Joined(block, scene.Cylinder(5, 30, 5, 20, 40));
  const auto op =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, solid, {FaceAt(solid, {10, 30, 50})}, -1);
  op->AppendThicknessFaceInputData({FaceAt(solid, {100, 30, 20})}, 10);
  Expect(Run(op), 264000 + 320 * pi, 9);
}

// A counterbore that gets narrower than its bore is gone, whatever else changes.
TEST_F(Offsets, NarrowACounterboreBelowItsBoreBesideOthers) {
  // The counterbore takes radius 5 from z = 30 upwards. An offset of 2.5 would leave 2.5, less
  // than the 3 of the bore, so the bore alone goes through: 9 * pi * 40 is missing.
  ZavBody* solid = scene.Cut(scene.Drilled(block, {{25, 30, 3}}), scene.Cylinder(25, 30, 5, 20, 30));
  const auto op =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, solid, {FaceAt(solid, {30, 30, 35})}, 2.5);
  op->AppendThicknessFaceInputData({FaceAt(solid, {100, 30, 20})}, 10);
  Expect(Run(op), 264000 - 360 * pi, 8);
}

TEST_F(Offsets, OfAFilletAloneChangeItsRadius) {
  ZavBody* round = scene.Filleted(block, {{50, 0, 40}}, 5);
  const ZavMathPoint on(50, 1.46, 38.54);
  // Radius 4 takes 1600 * (1 - pi / 4) from the block and radius 8 takes 6400 * (1 - pi / 4), so
  // both directions are covered.
  for (const auto& [offset, volume] : {std::pair{1.0, 239656.637}, {-3.0, 238626.548}}) {
    ZavBody* result = Offset(round, {FaceAt(round, on)}, offset);
    Expect(result, volume, 7);
    EXPECT_NEAR(RadiusAt(result, on), 5 - offset, 1e-6);
  }
}

// The round rolled around the foot of the boss, which had only cut it off.
TEST_F(Offsets, LeadARoundOnBelowTheBossThatStandsOnIt) {
  // The boss reaches from y = 2 into the round, which ends at y = 5 or 6, and starts at z = 30,
  // deep enough to fill the gap below it.
  const auto withBoss = [&](double radius) {
    return scene.Joined(scene.Filleted(block, {{50, 0, 40}}, radius), scene.Cylinder(50, 8, 6, 20, 30));
  };
  ZavBody* solid = withBoss(5);
  Expect(Offset(solid, {FaceAt(solid, {20, 1.46, 38.54})}, -1), Volume(withBoss(6)), FaceCount(solid));
}

TEST_F(Offsets, ThatLeaveNoBodyAreRefused) {
  ZavBody* round = scene.Filleted(block, {{50, 0, 40}}, 5);
  ZavBody* wall = scene.Joined(scene.Block(20, 10, 30), scene.Cylinder(20, 5, 5, 30));
  const struct {
    const char* name;
    ZavBody* body;
    ZavMathPoint at;
    // A height of 40 less 40 leaves nothing, and a round of 5 + 40 does not fit the side of 40.
    // The last end has the radius 5 of a wall 10 thick, so it cannot become 6 while the wall
    // stays.
    double value;
  } cases[] = {{"nothing left", block, {50, 30, 40}, -40},
               {"a fillet without place", round, {50, 1.46, 38.54}, -40},
               {"the round back of a wall that keeps its thickness", wall, {25, 5, 15}, 1}};
  for (const auto& [name, body, at, value] : cases) {
    SCOPED_TRACE(name);
    const auto op = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, at)}, value);
    op->SetDRepBehavior(&scene.behavior);
    // Does not go through the helper, which expects success. A refusal has to show in the return
    // value and also leave no result behind.
    EXPECT_NE(op->Run(), 0);
    EXPECT_EQ(op->GetResult(), nullptr);
  }
}
