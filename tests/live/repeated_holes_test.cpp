// Rows and rings of holes: whatever is done to one of them happens to all, and they stay a pattern.

#include <gtest/gtest.h>

#include <BRepPrimAPI_MakeWedge.hxx>
#include <cmath>
#include <numbers>

#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavDynFilletRadius.h"
#include "ZavManifoldEditor.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWumBaseServices.h"

using std::numbers::pi;

TEST(RepeatedHoles, FollowTheOneThatIsEdited) {
  Scene scene;
  // The hole has radius 5 and goes from z = 4 to the top at 10, so it takes away 25 x 6 x pi = 150
  // pi.
  ZavBody* plate = scene.Cut(scene.Block(120, 40, 10), scene.Cylinder(20, 20, 5, 10, 4));
  const auto move = [&](ZavBody* body, const ZavListPtrZavFace& faces, const ZavMathTransformation& way) {
    return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, faces, way);
  };
  // The wall consists of two halves, so both are picked together with the floor. The two copies
  // join the original and make a row at x = 20, 55 and 90.
  const auto copy =
      move(plate, {FaceAt(plate, {20, 25, 7}), FaceAt(plate, {20, 15, 7}), FaceAt(plate, {20, 20, 4})}, By(35, 0));
  copy->SetDRepBehavior(&scene.behavior);
  copy->SetNbDuplicatedInstances(2, true);
  ASSERT_EQ(copy->Run(), 0);
  ZavBody* row = copy->GetResult();
  const double hole = 150 * pi;
  ASSERT_NEAR(Volume(row), 48000 - 3 * hole, 0.01);

  // Both belong to the middle hole, and of the wall only one half is taken. The other half and the
  // two outer holes have to come along by themselves.
  ZavFace *side = FaceAt(row, {55, 25, 7}), *floor = FaceAt(row, {55, 20, 4});
  // The height picks the edge: z = 10 is the rim and z = 4 the edge round the floor.
  const auto round = [&](double z) {
    ZavDynFilletRadius one(1);
    auto op = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, row);
    op->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(row, {55, 25, z})}, {&one}));
    return op;
  };
  // A quarter of a square of 1 x 1 is left of a corner; its centroid lies this far from the edge.
  const double corner = 1 - pi / 4, depth = (5.0 / 6 - pi / 4) / corner;
  // The last column is the volume of one hole after the edit. Scaled by 1.2 about its floor the
  // hole has radius 6 and the old depth, 36 x 6 = 216; a floor lowered by 2 makes 25 x 8 = 200.
  // Rounds and bevels are areas swept round the axis at the distance of their centroid. At the rim
  // they add to the hole, while at the floor the round fills it up. The bevel's triangle of 1/2
  // has its centroid 1/3 outside the radius.
  const struct {
    const char* name;
    std::unique_ptr<ZavRiloShapeModifyFaceOperator> edit;
    double hole;
  } cases[] = {
      {"moved", move(row, {side}, By(0, 4)), hole},
      {"larger", move(row, {side}, ZavMathTransformation(ZavMathPoint(55, 20, 4), 1.2)), 216 * pi},
      {"deeper", move(row, {floor}, Up(-2)), 200 * pi},
      {"rim rounded", round(10), hole + corner * 2 * pi * (5 + depth)},
      {"floor rounded", round(4), hole - corner * 2 * pi * (5 - depth)},
      {"rim chamfered",
       ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, row, {EdgeNear(row, {55, 25, 10})}, {side},
                                    ZavDynChamfer_TwoLengths, 1, 1),
       hole + pi * (5 + 1.0 / 3)},
  };
  for (const auto& [name, edit, expected] : cases) {
    SCOPED_TRACE(name);
    // All the edits start from the same row, so the journal would otherwise still know what
    // earlier ones made of its faces, and FindLasts could lead to another result.
    scene.journal.RemoveAll();
    edit->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(edit->Run(), 0);
    ZavBody* result = edit->GetResult();
    EXPECT_TRUE(IsValid(result));
    EXPECT_NEAR(Volume(result), 48000 - 3 * expected, 0.01);
    const auto patterns = ZavDRepNavigator(result->GetLiveBody()).GetCellManifoldPatternNavigators();
    ASSERT_EQ(patterns.size(), 1u);
    for (const double x : {20, 55, 90}) {
      ZavListPtrZavGeometry now;
      ZavFace* before = FaceAt(row, {x, 25, 7});
      scene.journal.FindLasts(before, now);
      // No entry means that the edit left the face as it was, and then it must itself be in the
      // result. Otherwise the first entry, number 1, is the newest form of the face.
      const ZavFace* after = now.IsEmpty() ? before : ZavCast<ZavFace>(now[1]);
      EXPECT_TRUE(result->Contains(after)) << x;
      // The holes keep their places in the pattern: 20, 55 and 90 give 0, 1 and 2.
      EXPECT_EQ(patterns[0]->GetInstanceOf(after), int(x - 20) / 35);
    }
  }
}

// Recognises the rows and rings in a body that was only modelled, so that an edit of one instance
// can be passed on to the others.
static ZavBody* WithPatterns(Scene& scene, ZavBody* body) {
  const auto recogniser =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, body, ZavDRepBehavior::Patterns);
  EXPECT_EQ(recogniser->Run(), 0);
  return recogniser->GetResult();
}

// Turned by sixths, each of them is cut into halves another way.
static ZavBody* Ring(Scene& scene, bool ofHoles, double distance = 30) {
  ZavBody* disc = scene.Cylinder(0, 0, 50, 10);
  for (int i = 0; i < 6; ++i) {
    // One stands every 60 degrees. As holes they are blind, with the floor at z = 4; as bosses
    // they rise to z = 20, which is 10 above the disc.
    const double x = distance * std::cos(i * pi / 3), y = distance * std::sin(i * pi / 3);
    disc = ofHoles ? scene.Cut(disc, scene.Cylinder(x, y, 5, 10, 4)) : scene.Joined(disc, scene.Cylinder(x, y, 5, 20));
  }
  return WithPatterns(scene, disc);
}

static size_t PatternsOf(const ZavBody* body) {
  return ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators().size();
}

TEST(RepeatedHoles, InARingAreRoundedTogether) {
  Scene scene;
  ZavBody* ring = Ring(scene, true);
  // The values are 30 x sin(60) = 25.98 up and down, at x = 15, and 0 for the one at x = -30. The
  // rim is picked 5 beyond the centre in y.
  for (const double y : {25.98, -25.98, 0.0}) {
    ZavDynFilletRadius one(1);
    const auto round = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, ring);
    round->SetDRepBehavior(&scene.behavior);
    round->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(ring, {y == 0 ? -30.0 : 15.0, y + 5, 10})}, {&one}));
    ASSERT_EQ(round->Run(), 0);
    // Each rim consists of two halves, and each half gets a face of its own: 6 holes bring 12
    // faces.
    EXPECT_EQ(FaceCount(round->GetResult()), FaceCount(ring) + 6 * 2);
    EXPECT_EQ(PatternsOf(round->GetResult()), 1u);
  }
}

TEST(RepeatedHoles, InARingOpenAtTheRimTogether) {
  Scene scene;
  ZavBody* ring = Ring(scene, true);
  // Moved by 5 the holes reach 30 + 5 + 5 = 40 and stay inside the disc of 50. Moved by 17 they
  // reach 52 and break through its rim.
  for (const double by : {5, 17})
    for (int picked = 0; picked < 6; ++picked) {
      SCOPED_TRACE(testing::Message() << "hole " << picked << " by " << by);
      // The direction from the centre of the disc to the picked hole. The two points lie on it 4
      // outside and 4 inside the centre of the hole, to get the wall on both sides. The others
      // must move along their own directions.
      const double x = std::cos(picked * pi / 3), y = std::sin(picked * pi / 3);
      const auto move = ZavCreateRiloShapeTransformFaceOpe(
          &scene.factory, &scene.topData, ring, {FaceAt(ring, {34 * x, 34 * y, 5}), FaceAt(ring, {26 * x, 26 * y, 5})},
          By(by * x, by * y));
      move->SetDRepBehavior(&scene.behavior);
      ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
      EXPECT_TRUE(IsValid(move->GetResult()));
      // The measure is a ring built at the new distance from the start.
      EXPECT_NEAR(Volume(move->GetResult()), Volume(Ring(scene, true, 30 + by)), 0.01);
    }
}

// The halves of a rim become one where the border cuts one of them off.
TEST(RepeatedHoles, InARowOpenToTheSideWithTheirBevels) {
  Scene scene;
  // With y = 57 the holes reach 62 and are open towards the side at y = 60. The points for the
  // bevels are on the other side of each hole, at y - 5, where there is still a rim.
  const auto plate = [&](double y) {
    ZavBody* drilled = scene.Drilled(scene.Block(100, 60, 10), {{20, y, 5}, {50, y, 5}, {80, y, 5}});
    return scene.Chamfered(drilled, {{20, y - 5, 10}, {50, y - 5, 10}, {80, y - 5, 10}}, 1);
  };
  ZavBody* row = WithPatterns(scene, plate(25));
  // Only the wall is given; the bevels are not picked and have to follow it. The row goes from 25
  // to 57.
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, row,
                                                       {FaceAt(row, {20, 20, 5}), FaceAt(row, {20, 30, 5})}, By(0, 32));
  move->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  EXPECT_NEAR(Volume(move->GetResult()), Volume(plate(57)), 0.01);
}

TEST(RepeatedHoles, InAGridGoAlongAMirrorTogether) {
  Scene scene;
  ZavWumBaseServices mirror;
  mirror.AppendMirrorPlane(ZavMathPlane({0, 30, 0}, {0, 1, 0}));
  // The holes stand at y = 15 and 45, so the plane y = 30 carries one pair onto the other.
  const auto plate = [&](double x) {
    return scene.Drilled(scene.Block(100, 60, 10), {{x, 15, 5}, {x + 30, 15, 5}, {x, 45, 5}, {x + 30, 45, 5}});
  };
  ZavBody* grid = WithPatterns(scene, plate(20));
  const auto move = ZavCreateRiloShapeTransformFaceOpe(
      &scene.factory, &scene.topData, grid, {FaceAt(grid, {20, 10, 5}), FaceAt(grid, {20, 20, 5})}, By(8, 0));
  move->SetDRepBehavior(&scene.behavior);
  move->SetWumBaseServices(&mirror);
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  // The holes that stood at x = 20 and 50 are now at 28 and 58, and 5 further on is their wall. It
  // is looked for in both rows, although one hole was picked.
  for (const double x : {33, 63})
    for (const double y : {15, 45}) EXPECT_EQ(FaceAt(move->GetResult(), {x, y, 5})->Locate({x, y, 5}), 0) << x;
}

// The one in the middle can follow only one of the others.
TEST(RepeatedHoles, InARowStayWhereAMirrorPullsThemApart) {
  Scene scene;
  ZavWumBaseServices mirror;
  // The mirror at x = 50 exchanges the outer holes and passes through the middle one. Moving the
  // hole at 20 by 3 would send the one at 80 to 83 as part of the row, but to 77 as a mirror
  // image.
  mirror.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  ZavBody* row = WithPatterns(scene, scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}, {50, 30, 5}, {80, 30, 5}}));
  for (const double x : {20, 80}) {
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, row,
                                                         {FaceAt(row, {x, 25, 5}), FaceAt(row, {x, 35, 5})}, By(3, 0));
    move->SetDRepBehavior(&scene.behavior);
    move->SetWumBaseServices(&mirror);
    // Refused from either end, so it does not matter which of the outer holes is picked.
    EXPECT_NE(move->Run(), 0) << x;
  }
}

TEST(RepeatedHoles, AsBossesMayHaveBevelsOnBevels) {
  Scene scene;
  ZavBody* ring = Ring(scene, false);
  // Each edit replaces the ring by its result, so the next one starts from there. On a failure the
  // ASSERT leaves just this function, and the test goes on with the ring as it was.
  const auto run = [&](const std::unique_ptr<ZavRiloShapeModifyFaceOperator>& edit) {
    edit->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(edit->Run(), 0);
    ring = edit->GetResult();
    EXPECT_TRUE(IsValid(ring));
    EXPECT_EQ(PatternsOf(ring), 1u);
  };
  // The edge is looked up in the ring as it is at the time of the call, so a bevel has to be made
  // after the run of the edit before it.
  const auto bevel = [&](double z, double length) {
    return ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, ring, {EdgeNear(ring, {30, 5, z})}, {},
                                        ZavDynChamfer_TwoLengths, length, length);
  };
  // The foot is where the boss comes out of the disc, at z = 10.
  auto foot = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, ring);
  ZavDynFilletRadius radius(0.9);
  foot->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(ring, {30, 5, 10})}, {&radius}));
  run(std::move(foot));
  run(bevel(20, 1));
  // The first bevel took 1 off the height of the wall, so its lower edge is at z = 19. That edge
  // is bevelled now.
  run(bevel(19, 0.5));
  // The wall moves 0.6 towards the middle of the disc and has to take along the round at its foot
  // and both bevels, on all six bosses.
  run(ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, ring, {FaceAt(ring, {30, 5, 14})},
                                         By(-0.6, 0)));
}

TEST(RepeatedHoles, AsPocketsAreRoundedStepByStep) {
  Scene scene;
  ZavBody* plate = scene.Block({-20, -30, 0}, {95, 30, 20});
  // The pockets are 10 x 14 with their floor at z = 12. The tools reach up to 25, above the top at
  // 20, so that the pockets are open.
  for (const double x : {0, 35, 70}) plate = scene.Cut(plate, scene.Block({x - 5, -7, 12}, {x + 5, 7, 25}));
  ZavBody* row = WithPatterns(scene, plate);
  for (const ZavMathPoint& at : {ZavMathPoint(-5, 7, 16), ZavMathPoint(-5, 0, 20)}) {  // an upright edge, then the rim
    ZavDynFilletRadius radius(0.8);
    const auto round = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, row);
    round->SetDRepBehavior(&scene.behavior);
    round->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(row, at)}, {&radius}));
    ASSERT_EQ(round->Run(), 0);
    // The second step looks for its edge in this result. The rim then already runs round the
    // corners that the first step made.
    row = round->GetResult();
    EXPECT_EQ(PatternsOf(row), 1u);
  }
}

// A counterbore that its own bore gets beyond leaves nothing behind.
TEST(RepeatedHoles, OutgrowTheirCounterboresAndSquarePockets) {
  for (const bool isSquare : {false, true}) {
    SCOPED_TRACE(isSquare);
    Scene scene;
    const auto plate = [&](double radius) {
      // Bores of the given radius, each with a counterbore from z = 8 up: round with radius 6.5,
      // or a square of 10 x 10. Building it with the wider bore directly gives the measure for the
      // edit.
      ZavBody* drilled =
          scene.Drilled(scene.Block(100, 60, 12), {{20, 30, radius}, {50, 30, radius}, {80, 30, radius}});
      for (const double x : {20, 50, 80})
        drilled = scene.Cut(
            drilled, isSquare ? scene.Block({x - 5, 25, 8}, {x + 5, 35, 13}) : scene.Cylinder(x, 30, 6.5, 10, 8));
      return drilled;
    };
    ZavBody* row = WithPatterns(scene, plate(4));
    // 6.6 is just beyond the round counterbore. Of the square, whose corners are 7.07 from the
    // axis, it leaves the corners standing, while 9 takes them too.
    for (const double radius : {6.6, 9.}) {
      // A negative offset moves the wall into the material and widens the bore: 4 - 6.6 = -2.6
      // makes a radius of 6.6.
      const auto widen = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, row,
                                                            {FaceAt(row, {20, 34, 4})}, 4 - radius);
      widen->SetDRepBehavior(&scene.behavior);
      ASSERT_EQ(widen->Run(), 0) << widen->GetLastErrorText();
      EXPECT_NEAR(Volume(widen->GetResult()), Volume(plate(radius)), 0.01);
    }
  }
}

// Their walls are longer or shorter there.
TEST(RepeatedHoles, AreEqualUnderALeaningTopAndAcrossAStep) {
  Scene scene;
  // With these axes the wedge's first length points up, its second along x and its third along y.
  // The plate is thus 12 high at x = 0 and 18 at x = 100.
  const gp_Ax2 upright(gp::Origin(), gp::DY(), gp::DZ());
  // The stepped plate is 14 high up to x = 36 and 12 beyond, so the first hole stands in the
  // higher part and the other two in the lower one.
  const struct {
    const char* name;
    ZavBody* plate;
  } cases[] = {{"leaning", ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(upright, 12, 100, 60, 18).Shape())},
               {"stepped", scene.Cut(scene.Block(100, 60, 14), scene.Block({36, -1, 12}, {101, 61, 15}))}};
  for (const auto& [name, plate] : cases) {
    SCOPED_TRACE(name);
    // The first hole stays at x = 20 whatever the step is.
    const auto drilled = [&](double radius, double step) {
      return scene.Drilled(plate, {{20, 30, radius}, {20 + step, 30, radius}, {20 + 2 * step, 30, radius}});
    };
    ZavBody* row = WithPatterns(scene, drilled(4, 30));
    // Besides succeeding, an edit must give no warning, as a warning would mean that something was
    // left behind.
    const auto run = [&](auto& op) {
      op.SetDRepBehavior(&scene.behavior);
      EXPECT_EQ(op.Run(), 0) << op.GetLastErrorText();
      EXPECT_EQ(op.GetLastWarningText(), "");
      return Volume(op.GetResult());
    };
    EXPECT_NEAR(
        run(*ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, row, {FaceAt(row, {50, 34, 6})}, -1)),
        Volume(drilled(5, 30)), 0.01);

    // The middle hole leads to the pattern, and the step is the parameter that is a vector; GetAs
    // gives null for the others. From 30 to 34 the holes come to stand at 20, 54 and 88, where the
    // leaning top is higher and the walls have to grow.
    const auto spread = [&](ZavBody* holes) {
      auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, holes);
      editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(holes, {50, 34, 6})});
      ZavListPtrZavManifoldParameter values;
      editor->GetManifoldParameters(values);
      for (ZavManifoldParameter* value : values)
        if (auto* step = value->GetAs<ZavManifoldVector>()) step->SetValue({34, 0, 0});
      return editor;
    };
    EXPECT_NEAR(run(*spread(row)), Volume(drilled(4, 34)), 0.01);

    ZavDynFilletRadius one(1);
    const auto round = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, row);
    // The point is above both plates, so the rim of the first hole is the nearest edge at either
    // height.
    round->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(row, {20, 34, 20})}, {&one}));
    EXPECT_NEAR(run(*round), Volume(scene.Filleted(row, {{20, 34, 20}, {50, 34, 20}, {80, 34, 20}}, 1)), 0.01);
    // Run is called directly here, since the helper above would count the refusal as a failure.
    EXPECT_NE(spread(round->GetResult())->Run(), 0) << "a rounded mouth cannot get longer";
  }
}

// The rounds in their corners get longer as the walls do.
TEST(RepeatedHoles, MayBePocketsWithRoundCornersUnderALeaningTop) {
  Scene scene;
  const gp_Ax2 upright(gp::Origin(), gp::DY(), gp::DZ());
  // The plate is 12 high at one end and 18 at the other. The tools have their upright edges
  // rounded by 2 before they cut, and reach from z = 6 to well above the top.
  const auto plate = [&](double step) {
    ZavBody* pocketed = ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(upright, 12, 100, 60, 18).Shape());
    for (int i = 0; i < 3; ++i) {
      const double x = 15 + i * step;
      pocketed = scene.Cut(pocketed, scene.Filleted(scene.Block({x, 20, 6}, {x + 10, 40, 30}),
                                                    {{x, 20, 9}, {x + 10, 20, 9}, {x, 40, 9}, {x + 10, 40, 9}}, 2));
    }
    return pocketed;
  };
  ZavBody* row = WithPatterns(scene, plate(25));
  const auto spread = ZavCreateManifoldEditor(&scene.factory, &scene.topData, row);
  spread->SetDRepBehavior(&scene.behavior);
  // The floor of the first pocket is enough to find the pattern.
  spread->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(row, {20, 30, 6})});
  ZavListPtrZavManifoldParameter values;
  spread->GetManifoldParameters(values);
  // The pockets go from 15, 40 and 65 to 15, 43 and 71. The top rises by 0.06 for each 1 in x, so
  // the walls of the last one get 0.36 longer.
  for (ZavManifoldParameter* value : values)
    if (auto* step = value->GetAs<ZavManifoldVector>()) step->SetValue({28, 0, 0});
  ASSERT_EQ(spread->Run(), 0) << spread->GetLastErrorText();
  EXPECT_NEAR(Volume(spread->GetResult()), Volume(plate(28)), 0.01);
}

// Each row is a pattern of its own, though all holes are equal and stand in no order together.
TEST(RepeatedHoles, InRowsThatStandApartFollowTheirOwn) {
  Scene scene;
  // The radius applies to the row at y = 20 with its step of 20. The row at y = 70 has a step of
  // 25 and keeps radius 4, so if it followed the edit the volume would be wrong.
  const auto plate = [&](double radius) {
    return scene.Drilled(scene.Block(120, 100, 8), {{20, 20, radius},
                                                    {40, 20, radius},
                                                    {60, 20, radius},
                                                    {80, 20, radius},
                                                    {30, 70, 4},
                                                    {55, 70, 4},
                                                    {80, 70, 4}});
  };
  ZavBody* rows = WithPatterns(scene, plate(4));
  const auto widen =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, rows, {FaceAt(rows, {40, 24, 4})}, -1);
  widen->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(widen->Run(), 0) << widen->GetLastErrorText();
  EXPECT_NEAR(Volume(widen->GetResult()), Volume(plate(5)), 0.01);
}

// What does not follow an edit or gets lost on its way is named.
TEST(RepeatedHoles, AreNamedWhereTheyAreLeftBehind) {
  Scene scene;
  // The blind hole has the same radius as the others and stands in line with them, 20 before the
  // first, but it ends at z = 6 and they go through.
  ZavBody* blind = scene.Cut(scene.Block(100, 60, 12), scene.Cylinder(10, 30, 4, 10, 6));
  ZavBody* row = WithPatterns(scene, scene.Drilled(blind, {{30, 30, 4}, {50, 30, 4}, {70, 30, 4}, {90, 30, 4}}));
  const auto move = [&](const ZavListPtrZavFace& faces, double x, double y) {
    auto op = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, row, faces, By(x, y));
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
    return op->GetLastWarningText();
  };
  // The row moves sideways and the blind hole stays, which has to be said.
  EXPECT_NE(move({FaceAt(row, {50, 34, 6}), FaceAt(row, {50, 26, 6})}, 0, 5), "");
  // The side moves from 100 to 80 and swallows the hole at 90. Moved outwards instead, it loses
  // nothing, and then there must be no warning.
  EXPECT_NE(move({FaceAt(row, {100, 30, 4})}, -20, 0), "");
  EXPECT_EQ(move({FaceAt(row, {100, 30, 4})}, 20, 0), "");
}

// Their walls are whole again, and so is the side.
TEST(RepeatedHoles, ComeBackFromTheSide) {
  Scene scene;
  const auto plate = [&](double y) {
    ZavBody* drilled = scene.Drilled(scene.Block(100, 60, 12), {{20, y, 4}, {50, y, 4}, {80, y, 4}});
    for (const double x : {20, 50, 80}) drilled = scene.Cut(drilled, scene.Cylinder(x, y, 6, 10, 8));
    return drilled;
  };
  // The faces are picked on the side of lower y. At y = 58 the holes are cut open by the side at
  // 60, and only that part of their walls is left to be picked for the way back.
  const auto move = [&](ZavBody* row, double y, double by) {
    const auto op = ZavCreateRiloShapeTransformFaceOpe(
        &scene.factory, &scene.topData, row,
        {FaceAt(row, {20, y - 4, 4}), FaceAt(row, {20, y - 6, 10}), FaceAt(row, {20, y - 5, 8})}, By(0, by));
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
    return op->GetResult();
  };
  ZavBody* open = move(WithPatterns(scene, plate(25)), 25, 33);
  ASSERT_TRUE(open);
  EXPECT_NEAR(Volume(open), Volume(plate(58)), 0.01);
  // The open row is the input now, without being recognised again. What the border cut off has to
  // be made anew for the volume to match the plate as it was.
  ZavBody* back = move(open, 58, -33);
  ASSERT_TRUE(back);
  EXPECT_NEAR(Volume(back), Volume(plate(25)), 0.01);
}
