// New values for patterns: all that belongs to an instance goes where that goes.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <numbers>

#include "FeatureValues.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavDRepNavigator.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavMathConstants.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloPatternChecker.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"

using std::numbers::pi;

namespace {

// Three holes of radius 5 stand 30 apart in a plate of 60000. Each goes through the thickness of
// 10 and takes 25 * 10 * pi = 250 * pi, which the volumes expected from this row are counted in.
ZavBody* Row(Scene& scene) {
  return scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}, {50, 30, 5}, {80, 30, 5}});
}

}  // namespace

// One row is edited and the other has to follow through the mirror plane at y = 30, which maps the
// row at y = 15 onto the one at y = 45.
TEST_F(FeatureValues, OfAPatternReachItsMirrorImage) {
  ZavBody* plate = WithRows(scene.Block(100, 60, 10), {{20, 15, 5}, {20, 45, 5}}, 25);
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({0, 30, 0}, {0, 1, 0}));
  // The point lies on the wall of the second hole of the lower row, at x = 45 + 5, so the edit
  // starts from an instance that is not the first.
  const auto editor = Edit(plate, {50, 15, 5}, &services);
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  // The step grows from 25 to 30, so the holes go from x = 20, 45, 70 to 20, 50, 80. The first one
  // stays.
  for (ZavManifoldParameter* each : parameters)
    if (auto* step = each->GetAs<ZavManifoldVector>()) step->SetValue(step->GetValue() * 1.2);
  ASSERT_EQ(editor->Run(), 0);
  const ZavBody* result = editor->GetResult();
  // Six holes at 250 * pi each. The volume alone would not notice a row left at its old places, so
  // the walls are looked up as well.
  EXPECT_NEAR(Volume(result), 60000 - 1500 * pi, 0.01);
  // The points are the tops of the circles, 5 above the centres at y = 15 and 45. A result of
  // Locate above 0 would mean that the nearest face does not reach the point, so that no hole is
  // there.
  for (const double y : {20, 50})
    for (const double x : {20, 50, 80}) EXPECT_LE(FaceAt(result, {x, y, 5})->Locate({x, y, 5}), 0) << x << ", " << y;
}

// Two columns of three holes have two steps, (25, 0, 0) and (0, 15, 0), and both are changed in
// one run.
TEST_F(FeatureValues, OfRowsOfHolesSpreadThemBothWays) {
  ZavBody* body =
      Recognised(scene.Drilled(scene.Block(100, 60, 10),
                               {{20, 10, 4}, {20, 25, 4}, {20, 40, 4}, {45, 10, 4}, {45, 25, 4}, {45, 40, 4}}),
                 ZavDRepBehavior::Patterns);
  const auto editor = Edit(body, {24, 10, 5});
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  // The steps are told apart by their x: the one above 1 becomes 60 and the other becomes 20 along
  // y. This counts on the first step pointing towards +x; one of (-25, 0, 0) would be taken for
  // the step along y.
  for (ZavManifoldParameter* each : parameters)
    if (auto* step = each->GetAs<ZavManifoldVector>())
      step->SetValue(step->GetValue().GetX() > 1 ? ZavMathVector(60, 0, 0) : ZavMathVector(0, 20, 0));
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  // Six holes of radius 4 through a thickness of 10 take 6 * 160 * pi.
  EXPECT_NEAR(Volume(editor->GetResult()), 60000 - 960 * pi, 0.01);
  for (const double x : {20, 80})
    for (const double y : {10, 30, 50})
      EXPECT_LE(FaceAt(editor->GetResult(), {x + 4, y, 5})->Locate({x + 4, y, 5}), 0) << x << ", " << y;
}

// Nearer to each other than their holes are, so that these could be one heap.
TEST_F(FeatureValues, OfRowsSideBySideLetThemHaveStepsOfTheirOwn) {
  // Only the first row takes the step; the second keeps its 22. The rows are 20 apart, less than
  // either step. Comparing with plate(25) therefore also shows that the second row has not been
  // drawn along.
  const auto plate = [&](double step) {
    std::vector<Hole> holes;
    for (int i = 0; i < 4; ++i) holes.push_back({15 + i * step, 15, 4});
    for (int i = 0; i < 5; ++i) holes.push_back({15. + i * 22, 35, 4});
    return scene.Drilled(scene.Block(140, 50, 10), holes);
  };
  const auto editor = Edit(Recognised(plate(30), ZavDRepBehavior::Patterns), {19, 15, 5});
  SetSpacing(*editor, 25);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(plate(25)), 0.01);
  // These are the new centres of the moved holes after the first one at 15. Locate on a body gives
  // 1 for a point outside the material, so each centre has to be empty.
  for (const double x : {40, 65, 90}) EXPECT_EQ(editor->GetResult()->Locate({x, 15, 5}), 1);
}

// Two mirrors ask for another way of each hole than the pattern does; they stay a pattern, with other steps.
TEST_F(FeatureValues, KnowHolesThatMirrorsMovedApart) {
  // The four holes lie symmetrically about x = 50 and y = 30, with steps of 60 and 30.
  ZavBody* body =
      Recognised(scene.Drilled(scene.Block(100, 60, 10), {{20, 15, 4}, {80, 15, 4}, {20, 45, 4}, {80, 45, 4}}),
                 ZavDRepBehavior::Patterns);
  ZavWumBaseServices mirrors;
  mirrors.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  mirrors.AppendMirrorPlane(ZavMathPlane({0, 30, 0}, {0, 1, 0}));
  // Both points lie on the wall of the hole at (80, 45), on opposite sides, because a hole's wall
  // consists of two faces and both have to move. The hole goes to (85, 42), and the mirrors turn
  // that into x = 15 or 85 and y = 18 or 42.
  const auto move = ZavCreateRiloShapeTransformFaceOpe(
      &scene.factory, &scene.topData, body, {FaceAt(body, {80, 49, 5}), FaceAt(body, {80, 41, 5})}, By(5, -3));
  move->SetWumBaseServices(&mirrors);
  move->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  // What follows works on the moved body, so the pattern has to have survived the move with its
  // steps brought up to date.
  body = move->GetResult();
  for (const double x : {15, 85})
    for (const double y : {18, 42}) EXPECT_LE(FaceAt(body, {x + 4, y, 5})->Locate({x + 4, y, 5}), 0) << x << ", " << y;
  // The wall of the hole that was moved directly, at 85 + 4.
  const auto editor = Edit(body, {89, 42, 5});
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  for (ZavManifoldParameter* each : parameters)
    if (auto* step = each->GetAs<ZavManifoldVector>()) {
      // The steps follow from the new places: 85 - 15 = 70 along x and 42 - 18 = 24 along y. Norm
      // leaves the direction of counting open, and so does the absolute value of x.
      EXPECT_NEAR(step->GetValue().Norm(), std::abs(step->GetValue().GetX()) > 1 ? 70 : 24, 1e-6);
    }
  EXPECT_EQ(ValueOf(*editor, Key::CylinderRadius)->SetValue(5), S_OK);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  // Four holes of radius 5 take 4 * 250 * pi, so the new radius has reached all of them.
  EXPECT_NEAR(Volume(editor->GetResult()), 60000 - 1000 * pi, 0.01);
}

// The last row may be incomplete.
TEST_F(FeatureValues, OfGridsLetThemGrowRowByRow) {
  // Integer division fills the grid two holes at a time: i / 2 picks the place along x and i % 2
  // the one along y. The fifth hole, i = 4, stands alone at (70, 15).
  const auto plateOf = [&](int count) {
    ZavBody* plate = scene.Block(100, 60, 10);
    for (int i = 0; i < count; ++i) plate = scene.Cut(plate, scene.Cylinder(20 + i / 2 * 25, 15 + i % 2 * 20, 4, 10));
    return plate;
  };
  ZavBody* body = Recognised(plateOf(4), ZavDRepBehavior::Patterns);
  // Each count starts from the result of the one before, 4 to 5 to 3 to 6 to 4. So an incomplete
  // row is filled up, begun and cut back, and a pattern that has lost its grid on the way would
  // show in the next round.
  for (const int count : {5, 3, 6, 4}) {
    SCOPED_TRACE(count);
    // The first hole at (20, 15) is there with every count, so its wall can be picked in each
    // round.
    const auto editor = Edit(body, {24, 15, 5});
    SetCount(*editor, count);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    body = editor->GetResult();
    EXPECT_NEAR(Volume(body), Volume(plateOf(count)), 0.01);
  }
}

// Between slanted grooves, strips of the top are left that are no bevels, and a rounded edge runs over all of them.
TEST_F(FeatureValues, OfGroovesAcrossARoundedBarSpreadThem) {
  // The edges are rounded before the grooves are cut, so each groove parts the rounding as well.
  // The grooves are about 1.41 wide at the top, which leaves strips of about 0.59 between them at
  // a step of 2.
  const auto barOf = [&](double step) {
    ZavBody* bar = scene.Filleted(scene.Block(10, 60, 8), {{0, 30, 8}, {10, 30, 8}}, 1);
    for (int i = 0; i < 4; ++i) {
      gp_Trsf turn, move;
      // The tool is centred on the x axis and has to be turned there before it is moved. In move *
      // turn the right factor acts first; the other way round the tool would swing about the
      // origin and land elsewhere.
      turn.SetRotation(gp::OX(), pi / 4), move.SetTranslation({0, 20 + i * step, 8});
      const TopoDS_Shape tool = ZavShapeOf(*scene.Block({-1, -0.5, -0.5}, {11, 0.5, 0.5}));
      bar = scene.Cut(bar, ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(tool, move * turn, true).Shape()));
    }
    return bar;
  };
  // The point lies on a slanted side of the first groove: with half a diagonal of 0.707, the
  // offsets 0.3 along y and 0.4 along z add up to about that.
  const auto editor = Edit(Recognised(barOf(2), ZavDRepBehavior::Patterns), {5, 20.3, 7.6});
  SetSpacing(*editor, 3);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(barOf(3)), 0.01);
  // The same volume could also come with leftover slivers or split strips, so the faces are
  // counted against a bar built with the new step.
  EXPECT_EQ(FaceCount(editor->GetResult()), FaceCount(barOf(3)));
}

// Its holes lie on either side of a groove, in faces of their own.
// Whichever of them is asked for its spacing. The holes end in the bosses, on the plate, in it or below.
TEST_F(FeatureValues, OfScrewBossesSpreadThemWithTheirHoles) {
  // The plate's top is at 5 and the bosses reach from 4 to 16, so the floors 8, 5, 2 and -1 are
  // the four endings of the holes in turn. The radius picks what is edited: 6 is the wall of the
  // boss, 3 that of its hole.
  for (const double floor : {8., 5., 2., -1.})
    for (const double radius : {6., 3.}) {
      SCOPED_TRACE(std::to_string(floor) + " " + std::to_string(radius));
      ZavBody* plate = scene.Block(100, 40, 5);
      for (const double x : {15., 40., 65.}) {
        // The boss starts 1 below the top of the plate, so that the two overlap and join into one
        // solid. The hole is cut afterwards, since joining the boss later would fill it where they
        // overlap.
        plate = scene.Joined(plate, scene.Cylinder(x, 20, 6, 12, 4));
        plate = scene.Cut(plate, scene.Cylinder(x, 20, 3, 30, floor));
      }
      ZavBody* body = Recognised(plate, ZavDRepBehavior::Patterns);
      const auto editor = Edit(body, {15 + radius, 20, 12});
      SetSpacing(*editor, 30);
      ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
      // Moving bosses and holes together neither adds nor removes material, so the volume and the
      // faces of the original serve as the expected values.
      EXPECT_NEAR(Volume(editor->GetResult()), Volume(plate), 0.01);
      EXPECT_EQ(FaceCount(editor->GetResult()), FaceCount(plate));
      // The third boss goes from 65 to 75. At 4.5 from its axis the point is between the radii 3
      // and 6, in material, which is -1; the axis itself has to be empty. A boss that left its
      // hole behind would fail one of the two.
      EXPECT_EQ(editor->GetResult()->Locate({75 + 4.5, 20, 12}), -1);
      EXPECT_EQ(editor->GetResult()->Locate({75, 20, 12}), 1);
    }
}

TEST_F(FeatureValues, OfABoreThroughSeveralRibsReachAllAndGoWithThem) {
  // Three ribs, each 5 thick, stand out from a wall, and a bore at x = 40 passes through all of
  // them without touching the wall. With hasTwo, a narrower one at x = 20 does the same.
  const auto ribsOf = [&](double step, double radius, bool hasTwo) {
    ZavBody* wall = scene.Block(5, 100, 100);
    for (int i = 0; i < 3; ++i) wall = scene.Joined(wall, scene.Block({4, 20, 15 + i * step}, {60, 80, 20 + i * step}));
    if (hasTwo) wall = scene.Cut(wall, scene.Cylinder(20, 50, 3, 100));
    return scene.Cut(wall, scene.Cylinder(40, 50, radius, 100));
  };
  for (const bool hasTwo : {false, true}) {
    SCOPED_TRACE(hasTwo);
    ZavBody* body = Recognised(ribsOf(20, 5, hasTwo), ZavDRepBehavior::Patterns);
    // The bore is picked where it crosses the second rib, which spans z from 35 to 40. Its new
    // radius has to appear in the other ribs too.
    const auto bore = Edit(body, {45, 50, 37});
    EXPECT_EQ(ValueOf(*bore, Key::CylinderRadius)->SetValue(8), S_OK);
    ASSERT_EQ(bore->Run(), 0) << bore->GetLastErrorText();
    EXPECT_NEAR(Volume(bore->GetResult()), Volume(ribsOf(20, 8, hasTwo)), 0.01);
    // This edit starts from the original body again, not from the widened one, so the radius
    // expected is still 5. The point is on the end of the first rib, between z = 15 and 20.
    const auto rib = Edit(body, {60, 50, 17});
    SetSpacing(*rib, 30);
    ASSERT_EQ(rib->Run(), 0) << rib->GetLastErrorText();
    EXPECT_NEAR(Volume(rib->GetResult()), Volume(ribsOf(30, 5, hasTwo)), 0.01);
  }
}

// The sides of the plate reach up along ribs, and the floor of a groove passes for a pin.
TEST_F(FeatureValues, OfWhatRunsRightAcrossOrAroundABodySpreadIt) {
  // With end = 40 the ribs run from one side of the plate to the other, and with 30 they touch
  // only the side at y = 0. The inner lambda outlives this call, so it has to hold end by value.
  const auto ribsUpTo = [&](double end) {
    return [=, this](double step) {
      ZavBody* plate = scene.Block(100, 40, 5);
      for (int i = 0; i < 4; ++i)
        plate = scene.Joined(plate, scene.Block({10 + i * step, 0, 4}, {13 + i * step, end, 20}));
      return plate;
    };
  };
  // The ribs reach 1 into the walls and the floor, so they join without a gap, and their ends
  // vanish in the tray. The cavity is cut up to 31, past the rim at 30, to leave it open.
  const auto trayOf = [&](double step) {
    ZavBody* tray = scene.Cut(scene.Block({-4, -4, -4}, {104, 44, 30}), scene.Block({0, 0, 0}, {100, 40, 31}));
    for (int i = 0; i < 4; ++i)
      tray = scene.Joined(tray, scene.Block({10 + i * step, -1, -1}, {13 + i * step, 41, 12}));
    return tray;
  };
  // Cutting a ring of inner radius 8 from a shaft of radius 10 leaves a groove 2 deep and 3 wide,
  // whose floor is a cylinder right around the axis. The point at x = 8 is on that floor.
  const auto shaftOf = [&](double step) {
    ZavBody* shaft = scene.Cylinder(0, 0, 10, 100);
    for (int i = 0; i < 4; ++i) {
      ZavBody* ring = scene.Cut(scene.Cylinder(0, 0, 15, 3, 10 + i * step), scene.Cylinder(0, 0, 8, 100));
      shaft = scene.Cut(shaft, ring);
    }
    return shaft;
  };
  const struct {
    const char* name;
    std::function<ZavBody*(double)> build;
    ZavMathPoint at;
  } cases[] = {{"ribs", ribsUpTo(40), {11.5, 20, 20}},
               {"ribs at one of the sides", ribsUpTo(30), {11.5, 20, 20}},
               {"ribs between the walls of a tray", trayOf, {11.5, 20, 12}},
               {"grooves", shaftOf, {8, 0, 11.5}}};
  for (const auto& [name, build, at] : cases) {
    SCOPED_TRACE(name);
    ExpectSpread(build, at, 20, 25);
  }
}

// The floor of the bore touches all its grooves, and the bars between them are one with it, as the shaft between its
// teeth. Each hole in a hexagonal bar has a flat side of its own.
TEST_F(FeatureValues, OfOneFormAroundAnAxisReachAll) {
  // Turns copies of the form about the z axis in equal parts and cuts or joins them one after
  // another. The copy i = 0 stays where the form was built, so the picked points can be read off
  // the form itself.
  const auto around = [&](ZavBody* body, int count, ZavBody* form, bool isCut) {
    for (int i = 0; i < count; ++i) {
      gp_Trsf turn;
      turn.SetRotation(gp::OZ(), i * 2 * pi / count);
      ZavBody* each = ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(ZavShapeOf(*form), turn, true).Shape());
      body = isCut ? scene.Cut(body, each) : scene.Joined(body, each);
    }
    return body;
  };
  // The bore ends at z = 10, and the grooves start at the same height. Their floors and that of
  // the bore are thus one plane. Reach is the distance of a groove's end from the axis.
  const auto boreOf = [&](double reach) {
    ZavBody* block = scene.Cut(scene.Block({-30, -30, 0}, {30, 30, 40}), scene.Cylinder(0, 0, 10, 40, 10));
    return around(block, 6, scene.Block({0, -1.5, 10}, {reach, 1.5, 50}), true);
  };
  // The teeth start at 5, inside the shaft of radius 10, so that they join with it; reach is where
  // they end.
  const auto wheelOf = [&](double reach) {
    return around(scene.Cylinder(0, 0, 10, 20), 5, scene.Block({5, -1.5, 0}, {reach, 1.5, 20}), false);
  };
  // Six cuts at a distance of 12 from the axis turn the cylinder into a hexagonal bar. The three
  // holes are 120 degrees apart, so they sit in every other side, and run from 8 to beyond the
  // side at 12, which makes them 4 deep.
  const auto barOf = [&](double radius) {
    ZavBody* bar = around(scene.Cylinder(0, 0, 20, 30), 6, scene.Block({12, -30, -1}, {30, 30, 31}), true);
    const TopoDS_Shape hole = BRepPrimAPI_MakeCylinder(gp_Ax2({8, 0, 15}, gp::DX()), radius, 10).Solid();
    return around(bar, 3, ZavBodyOf(scene.factory, hole), true);
  };
  const auto tubeOf = [&](double radius) {  // those on opposite sides are one bore, too
    // The drill starts at the axis, so each turned copy passes through one wall of the tube only.
    // Six of them make three pairs of holes that share an axis.
    const TopoDS_Shape hole = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, 10}, gp::DX()), radius, 60).Solid();
    ZavBody* tube = scene.Cut(scene.Cylinder(0, 0, 50, 20), scene.Cylinder(0, 0, 30, 20));
    return around(tube, 6, ZavBodyOf(scene.factory, hole), true);
  };
  // The offset counts along the normal that points out of the material. The end of a groove faces
  // the axis, so -1 takes it from 12 out to 13, while the tip of a tooth faces away and needs +1
  // to get from 14 to 15.
  const struct {
    const char* name;
    std::function<ZavBody*(double)> build;
    double before, after;
    ZavMathPoint at;
    Key key;
    double value;
  } cases[] = {{"hole in a tube", tubeOf, 4, 6, {40, 4, 10}, Key::CylinderRadius, 6},
               {"groove in a blind bore", boreOf, 12, 13, {12, 0, 20}, Key::PlaneOffset, -1},
               {"tooth on a shaft", wheelOf, 14, 15, {14, 0, 10}, Key::PlaneOffset, 1},
               {"hole in a hexagonal bar", barOf, 2, 3, {11, 2, 15}, Key::CylinderRadius, 3}};
  for (const auto& [name, build, before, after, at, key, value] : cases) {
    SCOPED_TRACE(name);
    const auto editor = Edit(Recognised(build(before), ZavDRepBehavior::Patterns), at);
    ValueOf(*editor, key)->SetValue(value);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    // A body built with the new measure is the yardstick: if only the picked instance had changed,
    // the volume would be off by the others.
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(build(after)), 0.01);
  }
}

// They are one hole with a wavy wall then, and still a pattern.
TEST_F(FeatureValues, OfHolesLetThemOverlap) {
  // The holes are 10 wide, so they are apart at a step of 30 and run into each other at 8.
  const auto plateOf = [&](double step) {
    ZavBody* plate = scene.Block(100, 40, 10);
    for (int i = 0; i < 3; ++i) plate = scene.Cut(plate, scene.Cylinder(15 + i * step, 20, 5, 10));
    return plate;
  };
  const auto closer = Edit(Recognised(plateOf(30), ZavDRepBehavior::Patterns), {20, 20, 5});
  SetSpacing(*closer, 8);
  ASSERT_EQ(closer->Run(), 0) << closer->GetLastErrorText();
  EXPECT_EQ(closer->GetLastWarning(), nullptr);
  // The overlaps are removed once only, so three times the volume of a hole would be too much; the
  // body built with the same step accounts for that.
  EXPECT_NEAR(Volume(closer->GetResult()), Volume(plateOf(8)), 0.01);
  // The left side of the first hole is picked this time. Its right side at x = 20 is gone by now,
  // because the second hole reaches from 18 to 28.
  const auto apart = Edit(closer->GetResult(), {10, 20, 5});
  SetSpacing(*apart, 25);
  ASSERT_EQ(apart->Run(), 0) << apart->GetLastErrorText();
  EXPECT_NEAR(Volume(apart->GetResult()), Volume(plateOf(25)), 0.01);
}

TEST_F(FeatureValues, OfAPatternTellWhenThereIsNoRoomForAll) {
  // From x = 20 with a step of 22, the fourth hole is at 86 and fits. The fifth would be at 108,
  // beyond the plate's end at 100. Both counts therefore give four holes, and only the warning
  // tells them apart.
  for (const int count : {4, 5}) {
    const auto editor = Edit(WithRows(scene.Block(100, 60, 10), {{20, 30, 5}}, 22), {25, 30, 5});
    SetCount(*editor, count);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), 60000 - 4 * 250 * pi, 0.01);
    EXPECT_EQ(editor->GetLastWarning() != nullptr, count > 4);
  }
}

// Any of them, the first one too, whether the others are there or not.
TEST_F(FeatureValues, OfAPatternSwitchInstancesOffAndOn) {
  ZavBody* plate = Recognised(Row(scene), ZavDRepBehavior::Patterns);
  // The pick has to hit a hole that exists: the middle one at 50 + 5 while it is there, otherwise
  // the first one at 20 + 5. The steps below keep the first one whenever the middle one is off.
  const auto pick = [&](bool isThere) { return ZavMathPoint(isThere ? 55 : 25, 30, 5); };
  // Each mode is a pair of instance number and switch, -1 for off and 1 for on. The steps build on
  // each other, so isThere is the state after all steps so far: the third, for example, brings
  // back 0 and drops 1, while 2 is still off from the second.
  const struct {
    std::vector<std::pair<int, int>> modes;
    std::vector<bool> isThere;
  } steps[] = {{{{0, -1}}, {false, true, true}},
               {{{2, -1}}, {false, true, false}},
               {{{0, 1}, {1, -1}}, {true, false, false}},
               {{{1, 1}, {2, 1}}, {true, true, true}}};
  bool isMiddleThere = true;
  for (const auto& [modes, isThere] : steps) {
    SCOPED_TRACE(testing::PrintToString(isThere));
    const auto editor = Edit(plate, pick(isMiddleThere));
    ZavListPtrZavManifoldParameter parameters;
    editor->GetManifoldParameters(parameters);
    // Only the instances named in the step are set; the others have to keep the state that the
    // earlier runs left them in.
    for (ZavManifoldParameter* each : parameters)
      if (auto* instance = each->GetAs<ZavManifoldPatternActivationInstanceValue>())
        for (const auto& [number, mode] : modes)
          if (instance->GetValue().GetInstance() == number) instance->SetValue({short(number), mode});
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    plate = editor->GetResult();
    // At the centre of a hole, Locate is above 0 when the hole is there and not when it has been
    // filled.
    for (int i = 0; i < 3; ++i) EXPECT_EQ(plate->Locate({20. + 30 * i, 30, 5}) > 0, isThere[size_t(i)]) << i;
    isMiddleThere = isThere[1];
  }
}

// The copies are built anew; who has picked the mouth of one finds it again.
TEST_F(FeatureValues, OfAPatternLeaveTheEdgesOfOtherInstances) {
  ZavBody* plate = Recognised(Row(scene), ZavDRepBehavior::Patterns);
  const auto editor = Edit(plate, {25, 30, 5});
  SetCount(*editor, 2);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  ZavListPtrZavGeometry images;
  // The journal is asked for the latest images of an edge of the old body, the upper mouth of the
  // second hole. The edge found at the same place in the result has to be among them.
  editor->GetCMJournal()->FindLasts(EdgeNear(plate, {50, 35, 10}), images);
  EXPECT_TRUE(images.Contains(EdgeNear(editor->GetResult(), {50, 35, 10})));
}

// Those that go need not get the size of those that stay.
TEST_F(FeatureValues, OfAPatternMayChangeTogetherWithItsCount) {
  ZavBody* plate = Recognised(Row(scene), ZavDRepBehavior::Patterns);
  // Both rounds start from the same three holes, one dropping a hole and one adding one, with
  // spacing and radius changed in the same run. Four holes of radius 6 at 20 apart still fit: the
  // last one ends at 86.
  for (const int count : {2, 4}) {
    const auto editor = Edit(plate, {25, 30, 5});
    SetCount(*editor, count), SetSpacing(*editor, 20);
    ValueOf(*editor, Key::CylinderRadius)->SetValue(6);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    // Each hole now takes 36 * 10 * pi.
    EXPECT_NEAR(Volume(editor->GetResult()), 60000 - count * 360 * pi, 0.01);
  }
}

// They alone hold hub and rim together.
TEST_F(FeatureValues, OfSpokesMayChangeTheirNumber) {
  // The hub ends at 12 and the rim begins at 42, so nothing else bridges the gap. The spokes run
  // from 5 to 45 and are rooted in both.
  const auto wheelWith = [&](int count) {
    ZavBody* wheel = scene.Cut(scene.Cylinder(0, 0, 50, 10), scene.Cylinder(0, 0, 42, 12, -1));
    wheel = scene.Joined(wheel, scene.Cylinder(0, 0, 12, 14));
    const TopoDS_Shape spoke = ZavShapeOf(*scene.Block({5, -3, 2}, {45, 3, 8}));
    for (int i = 0; i < count; ++i) {
      gp_Trsf turn;
      turn.SetRotation(gp::OZ(), 2 * pi * i / count);
      wheel = scene.Joined(wheel, ZavBodyOf(scene.factory, spoke.Moved(turn)));
    }
    return wheel;
  };
  ZavBody* wheel = Recognised(wheelWith(5), ZavDRepBehavior::Patterns);
  // Each count starts from the wheel with five spokes. The angle between them has to change too,
  // from 72 degrees to 120 or 60, since the spokes stay evenly spread.
  for (const int count : {3, 6}) {
    const auto editor = Edit(wheel, {30, 3, 5});
    SetCount(*editor, count);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(wheelWith(count)), 0.01);
  }
}

// Nor one that a shorter number would take for 3.
TEST_F(FeatureValues, OfAPatternRefuseCountsBeyondAny) {
  const auto editor = Edit(Recognised(Row(scene), ZavDRepBehavior::Patterns), {25, 30, 5});
  ZavManifoldIntValue* count = Value<ZavManifoldIntValue>(*editor, Key::PatternCount);
  // 65539 is 65536 + 3, so cut to 16 bits it would read as the 3 that is already there and pass
  // unnoticed. Either SetValue refuses it or, if it was taken, the run has to fail.
  EXPECT_TRUE(count->SetValue(65539) != S_OK || editor->Run() != 0);
}

// A step of zero would put all the holes on top of the first one. The run has to fail and hand out
// no body.
TEST_F(FeatureValues, OfAPatternKeepInstancesApart) {
  const auto editor = Edit(Recognised(Row(scene), ZavDRepBehavior::Patterns), {25, 30, 5});
  Value<ZavManifoldVector>(*editor, Key::PatternVector)->SetValue({0, 0, 0});
  EXPECT_NE(editor->Run(), 0);
  EXPECT_EQ(editor->GetResult(), nullptr);
}

// They end on the plate, so that their floors look like a part of it.
TEST_F(FeatureValues, OfOneTubeDeepenAllOfThem) {
  // The holes end at z = 5, level with the top of the plate around the tubes.
  ZavBody* plate = scene.Block(100, 40, 5);
  for (const double x : {15., 40., 65.})
    plate = scene.Cut(scene.Joined(plate, scene.Cylinder(x, 20, 6, 12, 4)), scene.Cylinder(x, 20, 3, 30, 5));
  const auto editor = Edit(Recognised(plate, ZavDRepBehavior::Patterns), {40, 20, 5});
  // The floor of the second tube is picked and goes 2 into the plate, from z = 5 to 3. In three
  // holes of radius 3 that removes 3 * 9 * 2 * pi = 54 * pi.
  ValueOf(*editor, Key::PlaneOffset)->SetValue(-2);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(plate) - 54 * pi, 0.01);
}

TEST_F(FeatureValues, NeverLetASolidFallApart) {
  // Two cubes are held together by a bridge only 4 thick. Lowering its top by 5 would remove it
  // and leave two pieces. The value itself is accepted; it is the run that has to fail, without a
  // result.
  ZavBody* ends = scene.Joined(scene.Block(20, 20, 20), scene.Block({40, 0, 0}, {60, 20, 20}));
  ZavBody* body = Recognised(scene.Joined(ends, scene.Block({10, 0, 0}, {50, 20, 4})));
  const auto editor = Edit(body, {30, 10, 4});
  EXPECT_EQ(ValueOf(*editor, Key::PlaneOffset)->SetValue(-5), S_OK);
  EXPECT_NE(editor->Run(), 0);
  EXPECT_EQ(editor->GetResult(), nullptr);
}

// A rib, a groove or a bore runs along the row, narrower than its holes, and is parted by them.
TEST_F(FeatureValues, OfHolesAcrossWhatRunsAlongThemSpreadThem) {
  ZavBody* plate = scene.Block(160, 60, 12);
  // The bore is 4 wide, as are the rib and the groove, against 8 for the holes, so each hole parts
  // what runs along the row completely.
  const TopoDS_Shape bore = BRepPrimAPI_MakeCylinder(gp_Ax2({-1, 30, 5}, gp::DX()), 2, 162).Solid();
  const struct {
    const char* name;
    ZavBody* ground;
  } cases[] = {{"rib", scene.Joined(plate, scene.Block({0, 28, 12}, {160, 32, 18}))},
               {"groove", scene.Cut(plate, scene.Block({-1, 28, 6}, {161, 32, 13}))},
               {"bore", scene.Cut(plate, ZavBodyOf(scene.factory, bore))}};
  for (const auto& [name, ground] : cases) {
    SCOPED_TRACE(name);
    // The init-capture gives the lambda a pointer of its own to the ground, which each call drills
    // afresh. The holes run from -10 to 30 and so also pass through the rib, whose top is at 18.
    const auto drilled = [&, ground = ground](double step) {
      ZavBody* body = ground;
      for (int i = 0; i < 5; ++i) body = scene.Cut(body, scene.Cylinder(20 + i * step, 30, 4, 40, -10));
      return body;
    };
    // At z = 2 the wall is whole in all three cases: the groove ends at 6 and the bore at 3.
    ExpectSpread(drilled, {20, 34, 2}, 25, 28);
  }
}

// A parting line runs through the plate and its ribs.
TEST_F(FeatureValues, OfRibsThatAPlaneHasCutSpreadThem) {
  const auto ribsOf = [&](double step) {
    ZavBody* plate = scene.Block(160, 60, 4);
    for (int i = 0; i < 4; ++i)
      plate = scene.Joined(plate, scene.Block({20 + i * step, 0, 3}, {26 + i * step, 60, 12}));
    return plate;
  };
  const TopoDS_Shape ribs = ZavShapeOf(*ribsOf(25));
  // Each corner sets one cutting plane and keeps the other two outside the body: z = 6 through the
  // ribs above the plate, y = 30 across them, and x = 45 flush with the side of the second rib.
  for (const ZavMathPoint& from : {ZavMathPoint(-9, -9, 6), ZavMathPoint(-9, 30, -9), ZavMathPoint(45, -9, -9)}) {
    SCOPED_TRACE(testing::Message() << from.GetX() << ", " << from.GetY() << ", " << from.GetZ());
    const TopoDS_Shape half = ZavShapeOf(*scene.Block(from, {200, 99, 99}));
    // Parting the body and fusing the halves gives back the same solid, but faces that the plane
    // crosses stay split along it.
    BRepAlgoAPI_Fuse parted(BRepAlgoAPI_Cut(ribs, half).Shape(), BRepAlgoAPI_Common(ribs, half).Shape());
    ZavBody* body = ZavBodyOf(scene.factory, parted.Shape());
    // Without more faces than the plain ribs have there would be no parting line, and the rest
    // would prove nothing.
    ASSERT_GT(FaceCount(body), FaceCount(ribsOf(25)));
    const auto editor = Edit(Recognised(body, ZavDRepBehavior::Patterns), {23, 20, 12});
    SetSpacing(*editor, 30);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(ribsOf(30)), 0.01);
    EXPECT_TRUE(IsValid(editor->GetResult()));
  }
}

// The holes lie in the lugs, whose ends are those of the plate, go through both walls of a tube, or have a groove for a
// circlip.
TEST_F(FeatureValues, OfPatternsTakeAllThatBelongsToAHoleAlong) {
  // The lug overlaps the plate by 1 and has the same thickness, so their tops and bottoms merge
  // into common faces that no single lug owns.
  const auto lugsOf = [&](double step) {
    ZavBody* plate = scene.Block(160, 60, 12);
    for (int i = 0; i < 4; ++i) {
      const double x = 20 + i * step;
      plate = scene.Joined(scene.Joined(plate, scene.Block({x - 6, -10, 0}, {x + 6, 1, 12})),
                           scene.Cylinder(x, -10, 6, 12));
      plate = scene.Cut(plate, scene.Cylinder(x, -10, 3, 12));
    }
    return plate;
  };
  // The drill reaches from z = -40 to 40, through both walls of the tube, so one instance has
  // walls in two separate places.
  const auto tubeOf = [&](double step) {
    const auto rod = [&](double radius) {
      return ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(gp_Ax2(gp::Origin(), gp::DX()), radius, 160).Solid());
    };
    ZavBody* tube = scene.Cut(rod(30), rod(25));
    for (int i = 0; i < 4; ++i) tube = scene.Cut(tube, scene.Cylinder(20 + i * step, 0, 4, 80, -40));
    return tube;
  };
  // The groove is 1 wider than the hole in radius and lies between z = 5 and 7, so it parts the
  // hole's wall into two pieces.
  const auto grooved = [&](double step) {
    ZavBody* plate = scene.Block(160, 60, 12);
    for (int i = 0; i < 4; ++i)
      plate = scene.Cut(scene.Cut(plate, scene.Cylinder(20 + i * step, 30, 4, 12)),
                        scene.Cylinder(20 + i * step, 30, 5, 2, 5));
    return plate;
  };
  // The lug is picked at its round end, -10 - 6, and the hole in it at -10 + 3, so the same body
  // is spread once from each. The point on the grooved hole is below the groove.
  const struct {
    const char* name;
    std::function<ZavBody*(double)> build;
    ZavMathPoint at;
  } cases[] = {{"lug", lugsOf, {20, -16, 6}},
               {"hole in a lug", lugsOf, {20, -7, 6}},
               {"tube", tubeOf, {20, 4, 28}},
               {"groove", grooved, {20, 34, 2}}};
  for (const auto& [name, build, at] : cases) {
    SCOPED_TRACE(name);
    ExpectSpread(build, at, 30, 35);
  }
}

// The third one would stand inside the higher part of the plate.
TEST_F(FeatureValues, OfBossesTellWhichOnesTheGroundSwallows) {
  // Beyond x = 80 the plate is 30 high, and the bosses end at 20. With a step of 40 they are at
  // 15, 55 and 95, so the last one disappears in the higher part.
  ZavBody* plate = scene.Joined(scene.Block(160, 60, 12), scene.Block({80, 0, 12}, {160, 60, 30}));
  ZavBody* body = plate;
  for (const double x : {15, 40, 65}) body = scene.Joined(body, scene.Cylinder(x, 30, 5, 9, 11));
  const auto editor = Edit(Recognised(body, ZavDRepBehavior::Patterns), {15, 35, 16});
  SetSpacing(*editor, 40);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_TRUE(editor->GetLastWarning());
  // Two bosses stand out, each from 12 to 20: 2 * 25 * 8 * pi. The run succeeds all the same, and
  // the warning tells of the third.
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(plate) + 400 * pi, 0.01);
}

TEST_F(FeatureValues, OfAPatternReachOtherFaces) {
  // The groove from x = 40 to 60 parts the top in two, with one hole on either side. It takes 20 *
  // 60 * 4 = 4800, and the second hole goes from 80 to 75, still beyond it.
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 10), scene.Block({40, -1, 6}, {60, 61, 11}));
  ZavBody* body = Recognised(scene.Drilled(plate, {{20, 30, 5}, {80, 30, 5}}), ZavDRepBehavior::Patterns);
  const auto editor = Edit(body, {25, 30, 5});
  SetSpacing(*editor, 55);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_EQ(editor->GetLastWarning(), nullptr);
  EXPECT_NEAR(Volume(editor->GetResult()), 60000 - 4800 - 500 * pi, 0.01);
}

// The circle below the cap goes up the ball as the pin gets thinner; the new height counts from there.
TEST_F(FeatureValues, OfAPinAndItsCapReachTheNextPin) {
  constexpr double pi = std::numbers::pi;
  ZavBody* pins = scene.Block(60, 30, 10);
  for (const double x : {15, 45}) {
    // The ball's centre is at z = 14. Starting at asin(0.6), the cap begins at 14 + 6 = 20 with a
    // radius of 10 * 0.8 = 8, exactly on top of the pin, and ends at 24.
    const gp_Ax2 centre({x, 15, 14}, gp::DZ());
    ZavBody* cap = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(centre, 10, std::asin(0.6), pi / 2).Shape());
    pins = scene.Joined(scene.Joined(pins, scene.Cylinder(x, 15, 8, 15, 5)), cap);
  }
  pins = Recognised(pins, ZavDRepBehavior::Patterns);
  const auto editor = Edit(pins, {15, 15, 24});
  // Both the cap and the wall of the pin are handed over, so that radius and height can be set for
  // the same run.
  editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(pins, {15, 15, 24}), FaceAt(pins, {23, 15, 15})});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(6);
  ValueOf(*editor, Key::ButtonHeight)->SetValue(3);
  ASSERT_EQ(editor->Run(), 0);
  // At a radius of 6 the ball is at z = 14 + 8 = 22, so each pin stands 12 above the block and
  // takes 36 * 12 * pi. A cap of height 3 over it adds pi * 3 * (3 * 36 + 9) / 6 = 58.5 * pi.
  EXPECT_NEAR(Volume(editor->GetResult()), 18000 + 2 * pi * (36 * 12 + 58.5), 0.01);
}

// Both rows are counted from the left: the mirror image of the first hole is the last one of the other row.
TEST_F(FeatureValues, OfAPatternReachAnImageThatCountsBackwards) {
  ZavBody* plate = WithRows(scene.Block(300, 60, 10), {{20, 30, 5}, {220, 30, 5}}, 30);
  ZavWumBaseServices services;
  // The plane at x = 150 maps the first hole at 20 to 280, the last of the row that starts at 220.
  services.AppendMirrorPlane(ZavMathPlane({150, 0, 0}, {1, 0, 0}));
  const auto editor = Edit(plate, {25, 30, 5}, &services);
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  for (ZavManifoldParameter* each : parameters) {
    if (auto* step = each->GetAs<ZavManifoldVector>()) step->SetValue({25, 0, 0});
    if (each->GetKey() == Key::PatternCount) each->GetAs<ZavManifoldIntValue>()->SetValue(4);
  }
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  const ZavBody* result = editor->GetResult();
  EXPECT_NEAR(Volume(result), 180000 - 2000 * pi, 0.01);
  // The mirrored row has to stay fixed at 280 and grow downwards to 205. Had it kept its own first
  // hole at 220, it would end at 295 and no longer be an image.
  for (const double x : {20, 45, 70, 95, 205, 230, 255, 280})
    EXPECT_LE(FaceAt(result, {x, 35, 5})->Locate({x, 35, 5}), 0) << x;
}

// Both rings are counted from their right: the mirror image of the first hole lies within the other one.
// The middle stays where it is, with or without an instance there.
TEST_F(FeatureValues, OfAPatternAcrossAMirrorKeepItSymmetrical) {
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({70, 0, 0}, {1, 0, 0}));
  // The row is centred on the mirror plane at x = 70. Four holes 25 apart lie at 32.5, 57.5, 82.5
  // and 107.5, while an odd count puts one on the plane itself.
  const auto row = [&](int count, double step, double y) {
    std::vector<Hole> holes;
    for (int i = 0; i < count; ++i) holes.push_back({70 + (i - (count - 1) / 2.0) * step, y, 4});
    return holes;
  };
  // Going from 4 to 5 creates a hole in the middle and going from 3 to 2 removes it, so the others
  // have to shift by half a step.
  const struct {
    int count, newCount;
    double newStep;
  } cases[] = {{4, 4, 20}, {4, 5, 25}, {3, 2, 25}, {3, 3, 32}};
  for (const auto& [count, newCount, newStep] : cases) {
    SCOPED_TRACE(testing::Message() << count << " to " << newCount << ", " << newStep << " apart");
    ZavBody* plate = Recognised(scene.Drilled(scene.Block(140, 60, 10), row(count, 25, 30)), ZavDRepBehavior::Patterns);
    const Hole first = row(count, 25, 30)[0];
    const auto editor = Edit(plate, {first.x + 4, 30, 5});
    editor->SetWumBaseServices(&services);
    // Only one value is set per case. Where the count changes, newStep is the old 25 and serves
    // just for the expected places.
    newCount == count ? SetSpacing(*editor, newStep) : SetCount(*editor, newCount);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), 84000 - newCount * 160 * pi, 0.01);
    for (const Hole& hole : row(newCount, newStep, 30))
      EXPECT_EQ(FaceAt(editor->GetResult(), {hole.x, 34, 5})->Locate({hole.x, 34, 5}) <= 0, true) << hole.x;
  }
}

TEST_F(FeatureValues, OfARingReachAnImageThatBeginsElsewhere) {
  ZavBody* plate = scene.Drilled(scene.Block(260, 100, 10), {{90, 50, 5}, {230, 50, 5}});
  // The rings have their centres at x = 60 and 200 and a radius of 30, and the plane at 130 maps
  // one onto the other. The first hole at 90 has its image at 170, which is not the first but the
  // opposite hole of the other ring.
  for (const double x : {60, 200})
    plate = Repeated(plate, {x + 30, 50, 5}, ZavMathTransformation(ZavMathLine({x, 50, 0}, {0, 0, 1}), pi / 2), 3);
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({130, 0, 0}, {1, 0, 0}));
  const auto editor = Edit(plate, {95, 50, 5}, &services);
  SetCount(*editor, 3);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  const ZavBody* result = editor->GetResult();
  EXPECT_NEAR(Volume(result), 260000 - 1500 * pi, 0.01);
  // With three holes at 120 degrees, the two others lie at -30 / 2 and 30 * sqrt(3) / 2 from the
  // centre. The second ring takes -dx, so its holes are at 170 and twice at 215; counted from its
  // own first hole at 230 they would be at 185.
  const double x = 15, y = 15 * std::sqrt(3);
  for (const auto& [dx, dy] : {std::pair{30.0, 0.0}, {-x, y}, {-x, -y}})
    for (const ZavMathPoint& wall : {ZavMathPoint(60 + dx, 55 + dy, 5), ZavMathPoint(200 - dx, 55 + dy, 5)})
      EXPECT_LE(FaceAt(result, wall)->Locate(wall), 0) << wall.GetX() << ", " << wall.GetY();
}

// Posts with round rims: fewer, and thicker.
TEST_F(FeatureValues, OfAPatternAndItsInstancesChangeTogether) {
  // The rims are rounded after all posts have been joined. Since they are found at 30 + radius,
  // the same builder also gives the expected body with posts of radius 12 and rims still of 1.
  const auto posts = [&](const std::vector<double>& places, double radius) {
    ZavBody* body = scene.Block(160, 60, 10);
    std::vector<EdgeAt> rims;
    for (const double x : places) {
      body = scene.Joined(body, scene.Cylinder(x, 30, radius, 10, 10));
      rims.push_back({x, 30 + radius, 20});
    }
    return scene.Filleted(body, rims, 1);
  };
  const auto editor = Edit(Recognised(posts({30, 80, 130}, 10), ZavDRepBehavior::Patterns), {30, 40, 15});
  SetCount(*editor, 2);
  ValueOf(*editor, Key::CylinderRadius)->SetValue(12);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(posts({30, 80}, 12)), 0.01);
}

TEST_F(FeatureValues, BringInstancesBackThatHadNoPlace) {
  ZavBody* plate = Recognised(Row(scene), ZavDRepBehavior::Patterns);
  // With a step of 39 the third hole would be at 98 and cross the border at 100, so it is left out
  // whole, not cut in part. The second round starts from that result and has to bring it back at
  // 70.
  for (const auto& [spacing, holes] : {std::pair{39, 2}, {25, 3}}) {
    const auto editor = Edit(plate, {25, 30, 5});
    Value<ZavManifoldVector>(*editor, Key::PatternVector)->SetValue({static_cast<double>(spacing), 0, 0});
    ASSERT_EQ(editor->Run(), 0);
    plate = editor->GetResult();
    EXPECT_NEAR(Volume(plate), 60000 - 250 * pi * holes, 0.01);
  }
}

TEST_F(FeatureValues, ACopyThatFoundNoPlaceComesWhenTheOthersMoveCloser) {
  // Two copies are asked for, at 65 and 110, and only the first finds a plate to stand in. With a
  // step of 25 they are at 45 and 70, so the pattern has to remember the one that had no place.
  ZavBody* row = Repeated(scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}}), {20, 30, 5}, By(45, 0), 2);
  ASSERT_NEAR(Volume(row), 60000 - 500 * pi, 0.01) << "the third one would lie beyond the plate";
  const auto editor = Edit(row, {25, 30, 5});
  SetSpacing(*editor, 25);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), 60000 - 750 * pi, 0.01);
}

namespace {

// One edit and what it should lead to. The functions are plain pointers, so the lambdas given for
// change must not capture anything. Each of the walls is a point on one expected instance; an
// empty list skips the checks by place.
struct PatternCase {
  const char* name;
  ZavBody* (*build)(Scene&);
  ZavMathPoint at;
  void (*change)(const ZavManifoldEditor&);
  double volume;
  int faces;
  std::vector<ZavMathPoint> walls;
};
// GoogleTest finds this by the type of its argument, so it has to stay in the namespace of
// PatternCase. Without it, a failing case would be printed as raw bytes.
void PrintTo(const PatternCase& each, std::ostream* out) {
  *out << each.name;
}

class PatternValues : public FeatureValues, public testing::WithParamInterface<PatternCase> {};

ZavBody* Grid(Scene& scene) {
  std::vector<Hole> holes;
  for (const double y : {25, 55})
    for (const double x : {25, 60, 95}) holes.push_back({x, y, 5});
  return scene.Drilled(scene.Block(120, 80, 10), holes);
}
ZavBody* Flange(Scene& scene) {
  return scene.Drilled(scene.Cylinder(0, 0, 40, 10), {{25, 0, 4}, {0, 25, 4}, {-25, 0, 4}, {0, -25, 4}});
}

}  // namespace

TEST_P(PatternValues, ChangeAllInstances) {
  const PatternCase& each = GetParam();
  ZavBody* body = Recognised(each.build(scene), ZavDRepBehavior::Patterns);
  const auto editor = Edit(body, each.at);
  each.change(*editor);
  ASSERT_EQ(editor->Run(), 0);
  ZavBody* result = editor->GetResult();
  EXPECT_TRUE(IsValid(result));
  EXPECT_NEAR(Volume(result), each.volume, 0.01);
  EXPECT_EQ(FaceCount(result), each.faces);
  for (const ZavMathPoint& wall : each.walls) EXPECT_LE(FaceAt(result, wall)->Locate(wall), 0) << wall.GetX();
  const auto patterns = ZavDRepNavigator(result->GetLiveBody()).GetCellManifoldPatternNavigators();
  // The walls below are looked up in patterns[0], so the test stops here unless there is exactly
  // one pattern.
  ASSERT_EQ(patterns.size(), 1u);
  EXPECT_EQ(ZavRiloPatternChecker(*result->GetLiveBody()).Run(), ZavRiloPatternChecker::Valid);
  for (const ZavMathPoint& wall : each.walls) {
    // It is not enough that a hole is in the right place: its wall has to belong to an instance,
    // and picking any of them has to offer the same radius.
    EXPECT_GE(patterns[0]->GetInstanceOf(FaceAt(result, wall)), 0);
    EXPECT_EQ(ValueOf(*Edit(result, wall), Key::CylinderRadius)->GetValue(),
              ValueOf(*Edit(result, each.walls[0]), Key::CylinderRadius)->GetValue());
  }
}

// A hole adds two faces, since its wall is in two halves: three holes in a block give 6 + 3 * 2 =
// 12. The disc counts 4 by itself and has 16 with six holes. The volumes follow the same way, such
// as 96000 - 6 * 360 * pi = 89214.160 for the grid.
INSTANTIATE_TEST_SUITE_P(
    Of, PatternValues,
    testing::Values(PatternCase{"spacing",
                                Row,
                                {55, 30, 5},
                                [](const ZavManifoldEditor& editor) { SetSpacing(editor, 25); },
                                57643.806,
                                12,
                                {{20, 35, 5}, {45, 35, 5}, {70, 35, 5}}},
                    PatternCase{"spacing and count",
                                Row,
                                {55, 30, 5},
                                [](const ZavManifoldEditor& editor) { SetSpacing(editor, 20), SetCount(editor, 4); },
                                56858.407,
                                14,
                                {{20, 35, 5}, {40, 35, 5}, {60, 35, 5}, {80, 35, 5}}},
                    PatternCase{"fewer",
                                Row,
                                {25, 30, 5},
                                [](const ZavManifoldEditor& editor) { SetCount(editor, 2); },
                                60000 - 500 * pi,
                                10,
                                {{20, 35, 5}, {50, 35, 5}}},
                    PatternCase{"beyond the border",
                                Row,
                                {25, 30, 5},
                                [](const ZavManifoldEditor& editor) { SetSpacing(editor, 39); },
                                60000 - 500 * pi,
                                10,
                                {{20, 35, 5}, {59, 35, 5}}},
                    PatternCase{"radius in a grid",
                                Grid,
                                {65, 25, 5},
                                [](const ZavManifoldEditor& editor) {
                                  Value<ZavManifoldValue>(editor, Key::CylinderRadius)->SetValue(6);
                                },
                                89214.160,
                                18,
                                {{25, 31, 5}, {60, 31, 5}, {95, 31, 5}, {25, 61, 5}, {60, 61, 5}, {95, 61, 5}}},
                    PatternCase{"count in a ring",
                                Flange,
                                {29, 0, 5},
                                [](const ZavManifoldEditor& editor) { SetCount(editor, 6); },
                                47249.554,
                                16,
                                {}}),
    [](const auto& info) {
      // GoogleTest allows only letters, digits and underscores in the names of cases, so the
      // spaces have to go.
      std::string name = info.param.name;
      for (char& each : name) each = each == ' ' ? '_' : each;
      return name;
    });
