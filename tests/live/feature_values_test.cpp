// New values for features: the solid follows, with all that stands around them.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <TopExp_Explorer.hxx>
#include <gp_Elips.hxx>
#include <numbers>

#include "FeatureSolids.h"
#include "FeatureValues.h"
#include "LeanedBody.h"
#include "RecordToRead.h"
#include "ShapeQueriesKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavMathConstants.h"
#include "ZavRecognizers.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeCircularShapeOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWumBaseServices.h"

using std::numbers::pi;

namespace {

// One row of the table below. The builder makes the solid, the point picks the face to edit, and
// the values go in together before a single run. Both volumes are worked out by hand or known
// beforehand, so the solid before the edit is checked as well as the one after it.
struct Case {
  const char* name;
  ZavBody* (*build)(Scene&);
  ZavMathPoint at;
  std::vector<std::pair<int, double>> values;
  double before, volume;
  int faces;
};
// GoogleTest finds this by the type of its argument and prints the name with a failure; without
// it, it would dump the bytes of the struct.
void PrintTo(const Case& each, std::ostream* out) {
  *out << each.name;
}

// Joins the scene and the helpers of the plain fixture with the table, so that GetParam() and
// Edit() are both at hand.
class SingleFeatures : public FeatureValues, public testing::WithParamInterface<Case> {};

// 5 high over a circle of radius 10.
ZavBody* Capped(Scene& scene) {
  // The ball under the cap has a radius of (10 * 10 + 5 * 5) / (2 * 5) = 12.5. The rod holds 4000
  // pi and the cap 5 * (3 * 100 + 25) / 6 * pi, which makes the 13417.219 of the table.
  ZavBody* rod = scene.Cylinder(0, 0, 10, 40);
  const auto cap =
      ZavCreateRiloShapeCircularShapeOpe(scene.factory, scene.topData, *rod, {FaceAt(rod, {0, 0, 40})}, 5, true);
  cap->SetDRepBehavior(&scene.behavior);
  // Not ASSERT_EQ, which returns without a value and so does not compile in a function that has to
  // return a body.
  EXPECT_EQ(cap->Run(), 0);
  return cap->GetResult();
}

}  // namespace

// One edit goes through all its stages: recognise, pick, set, run, measure, and pick again on the
// result. The last stage matters as much as the volume, since a result that lost its features
// could not be edited a second time.
TEST_P(SingleFeatures, TakeNewValues) {
  const Case& each = GetParam();
  ZavBody* body = Recognised(each.build(scene));
  EXPECT_NEAR(Volume(body), each.before, 0.01);
  const auto editor = Edit(body, each.at);
  for (const auto& [key, value] : each.values) {
    // A feature that was not recognised yields a null pointer here, so the test has to stop before
    // the next line uses it.
    ASSERT_TRUE(ValueOf(*editor, key));
    EXPECT_EQ(ValueOf(*editor, key)->SetValue(value), S_OK);
  }
  ASSERT_EQ(editor->Run(), 0);
  ZavBody* result = editor->GetResult();
  EXPECT_TRUE(IsValid(result));
  EXPECT_NEAR(Volume(result), each.volume, 0.01);
  EXPECT_EQ(FaceCount(result), each.faces);
  // The next edit finds the new values.
  const auto next = Edit(result, each.at);
  // Offsets are left out, as they tell how far to move from where the plane is now. After a move
  // by 5 the top is at 45, and that is where the next offset starts from.
  for (const auto& [key, value] : each.values)
    if (key != Key::PlaneOffset) {
      ASSERT_TRUE(ValueOf(*next, key));
      EXPECT_NEAR(ValueOf(*next, key)->GetValue(), value, 1e-6);
    }
}

// Volumes follow from the sizes where they can. A bevel of 5 by 5 along 100 takes 1250 from
// 240000, one of 8 by 8 takes 3200, and 3 by 8 takes 1200. A round takes (1 - pi / 4) * r * r *
// 100, which is 536.505 for 5 and 1373.452 for 8. A full cylinder wall counts as two faces, hence
// 4 for a shaft and 8 for a plate with a hole.
INSTANTIATE_TEST_SUITE_P(
    Of, SingleFeatures,
    testing::Values(
        Case{"plane", Block, {50, 30, 40}, {{Key::PlaneOffset, 5}}, 240000, 270000, 6},
        Case{"shaft",
             [](Scene& scene) { return scene.Cylinder(0, 0, 10, 50); },
             {10, 0, 25},
             {{Key::CylinderRadius, 12}},
             5000 * pi,
             7200 * pi,
             4},
        Case{"hole", Drilled, {55, 30, 5}, {{Key::CylinderRadius, 6}}, 60000 - 250 * pi, 60000 - 360 * pi, 8},
        Case{"hole with a round rim",
             [](Scene& scene) {
               // The rim consists of two arcs, and a point on either one names it.
               return scene.Filleted(Drilled(scene), {{50, 35, 10}, {50, 25, 10}}, 2);
             },
             {55, 30, 4},
             {{Key::CylinderRadius, 6}},
             59185.225,
             58834.256,
             10},
        Case{"end of a slot",
             [](Scene& scene) {
               // Two holes and the block between them make the slot. Only one end is picked, but
               // the expected volume has both ends at 6 and the flat sides 12 apart: 60000 - 40 *
               // 12 * 10 = 55200, less 360 pi for two half circles. Growing one end alone would
               // fail here.
               ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{30, 30, 5}, {70, 30, 5}});
               return scene.Cut(plate, scene.Block({30, 25, -1}, {70, 35, 11}));
             },
             {25, 30, 5},
             {{Key::CylinderRadius, 6}},
             56000 - 250 * pi,
             55200 - 360 * pi,
             10},
        Case{"fillet", Rounded, {50, 1.4, 38.6}, {{Key::FilletRadius, 8}}, 239463.495, 238626.548, 7},
        Case{
            "chamfer", Bevelled, {50, 2.5, 37.5}, {{Key::ChamferFirst, 8}, {Key::ChamferSecond, 8}}, 238750, 236800, 7},
        Case{"height of a button", Capped, {0, 0, 45}, {{Key::ButtonHeight, 4}}, 13417.219, 13228.200, 4},
        Case{"radius of a button", Capped, {0, 0, 45}, {{Key::ButtonRadius, 14.5}}, 13417.219, 13228.200, 4},
        Case{"uneven chamfer",
             Bevelled,
             {50, 2.5, 37.5},
             {{Key::ChamferFirst, 3}, {Key::ChamferSecond, 8}},
             238750,
             238800,
             7}),
    [](const auto& info) {
      // GoogleTest takes only letters, digits and underscores in such names, so "end of a slot"
      // becomes "end_of_a_slot".
      std::string name = info.param.name;
      for (char& each : name) each = each == ' ' ? '_' : each;
      return name;
    });

// A round of 4 covers x from 0 to 4. The hole at x = 8 ends at 5 with radius 3, at 2 with 6 and at
// 1 with 7, so its rim moves onto the round, further along it, and off it again on the way back to
// 3. In the second case it goes from 3.1 to 0.6, across the border of the round at 2.5.
TEST_F(FeatureValues, OfAHoleMayReachARoundedEdge) {
  const struct {
    double round, x;
    std::vector<double> radii;
  } cases[] = {{4, 8, {3, 6, 7, 3}}, {2.5, 5.9, {2.8, 5.3}}};
  for (const auto& [round, x, radii] : cases) {
    // The structured bindings go in as copies of their own, as not all compilers let a lambda
    // capture them directly.
    const auto drilled = [&, round = round, x = x](double radius) {
      return scene.Drilled(scene.Filleted(scene.Block(60, 40, 20), {{0, 20, 20}}, round), {{x, 20, radius}});
    };
    ZavBody* body = Recognised(drilled(radii[0]));
    for (size_t i = 1; i < radii.size(); ++i) {
      SCOPED_TRACE(testing::Message() << radii[i - 1] << " to " << radii[i]);
      // Picks the wall on the side away from the round, by the radius that the previous step left
      // behind.
      const auto editor = Edit(body, {x + radii[i - 1], 20, 10});
      ValueOf(*editor, Key::CylinderRadius)->SetValue(radii[i]);
      ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
      // The result is the next input without being recognised again, so it has to carry its
      // features along.
      body = editor->GetResult();
      EXPECT_NEAR(Volume(body), Volume(drilled(radii[i])), 1e-3);
      EXPECT_EQ(FaceCount(body), FaceCount(drilled(radii[i])));
    }
  }
}

// One that leads outside never gets a roof, alone or in a row.
TEST_F(FeatureValues, OfAHoleTakeAwayTheStepThatItReaches) {
  // The higher part begins at x = 35. A hole of radius 4 at x = 30 ends at 34, just before it, and
  // one of radius 6 reaches 36. It has to cut through the step up to its top at 20, not just
  // through the lower 12.
  const auto plate = [&](double radius, bool isRow) {
    ZavBody* step = scene.Joined(scene.Block(120, 60, 12), scene.Block({35, 0, 0}, {120, 60, 20}));
    if (!isRow) return scene.Drilled(step, {{30, 30, radius}});
    return scene.Drilled(step, {{30, 10, radius}, {30, 30, radius}, {30, 50, radius}});
  };
  for (const bool isRow : {false, true}) {
    // With patterns recognised, a value set on the middle hole of the row counts for its
    // neighbours too: the plate to compare with has all three at radius 6.
    const auto editor = Edit(Recognised(plate(4, isRow), ZavDRepBehavior::Patterns), {26, 30, 6});
    ValueOf(*editor, Key::CylinderRadius)->SetValue(6);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(plate(6, isRow)), 1e-3);
  }
}

// The small hole covers x from 35 to 37. Radius 4.5 ends at 34.5 and leaves it alone, so no
// warning is due; radius 8 ends at 38 and takes it in whole. The limit of 7 in the check is where
// the large hole would just touch its far side.
TEST_F(FeatureValues, OfAHoleTellWhatItSwallows) {
  ZavBody* body = Recognised(scene.Drilled(scene.Block(60, 40, 12), {{30, 20, 4}, {36, 20, 1}}));
  for (const auto& [before, radius] : {std::pair(4., 4.5), std::pair(4.5, 8.)}) {
    const auto editor = Edit(body, {30 - before, 20, 6});
    ValueOf(*editor, Key::CylinderRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_EQ(editor->GetLastWarning() != nullptr, radius > 7);
    body = editor->GetResult();
  }
  // Only the large hole is left: 60 * 40 less 64 pi, times the thickness of 12.
  EXPECT_NEAR(Volume(body), 12 * (2400 - 64 * pi), 1e-3);
}

// The hole covers x from 36 to 44, well away from a boss that ends at 50. With radius 27 the boss
// starts at 33 and stands over all of it. The plate to compare with is drilled after the boss is
// joined, so the hole has to go up through the boss.
TEST_F(FeatureValues, OfABossLeaveAHoleOpenThatItGetsOver) {
  const auto plate = [&](double radius) {
    return scene.Drilled(scene.Joined(scene.Block(120, 60, 12), scene.Cylinder(60, 30, radius, 9, 11)), {{40, 30, 4}});
  };
  const auto editor = Edit(Recognised(plate(10)), {70, 30, 16});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(27);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(plate(27)), 1e-3);
}

// The flat lies at y = 9 and runs from z = 10 to the end. A shaft of radius 8 stays below it all
// along, so a plain cylinder is left, and the loss of the flat has to be reported.
TEST_F(FeatureValues, OfAShaftTakeItsFlatsAway) {
  ZavBody* shaft = scene.Cut(scene.Cylinder(0, 0, 10, 30), scene.Block({-20, 9, 10}, {20, 20, 20}));
  // On the round side opposite the flat, where the wall runs the whole length.
  const auto editor = Edit(Recognised(shaft), {0, -10, 15});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(8);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), 30 * 64 * pi, 1e-3);
  EXPECT_TRUE(editor->GetLastWarning());
}

// The other hole begins at x = 24. With radius 6 or 5 the edited one ends at 26 or 25 and the two
// overlap; with 3 or 2 it ends at 23 or 22 and a wall has to appear between them. The chain of
// edits crosses that border three times, in both directions.
TEST_F(FeatureValues, OfAHoleMayPartItFromAnotherOne) {
  const auto drilled = [&](double radius) {
    return scene.Drilled(scene.Drilled(scene.Block(60, 40, 12), {{20, 20, radius}}), {{28, 20, 4}});
  };
  ZavBody* body = Recognised(drilled(6));
  for (const auto& [before, radius] : {std::pair(6., 3.), std::pair(3., 5.), std::pair(5., 2.)}) {
    // The side away from the other hole, where there is wall whatever the radius.
    const auto editor = Edit(body, {20 - before, 20, 6});
    ValueOf(*editor, Key::CylinderRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    body = editor->GetResult();
    EXPECT_NEAR(Volume(body), Volume(drilled(radius)), 1e-3);
  }
}

// The wall comes in two pieces, one on each side of the bore across.
TEST_F(FeatureValues, OfABoreReachAllOfItAcrossAnotherOne) {
  // The edited bore runs along x and the one across it has radius 6. At 5.5 the narrower bore is
  // still parted by the other one; at 7 it is the wider one, and it is the wall of the other that
  // gets parted.
  const auto bored = [&](double radius) {
    ZavBody* block = scene.Block(60, 60, 40);
    // Both tools start 40 before the middle of the block and are 80 long, from -10 to 70, so they
    // stick out by 10 at both ends and leave no skin there.
    for (const auto& [along, size] : {std::pair(gp::DX(), radius), std::pair(gp::DY(), 6.)}) {
      const gp_Ax2 axis(gp_Pnt(30, 30, 20).Translated(gp_Vec(along) * -40), along);
      block = scene.Cut(block, ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(axis, size, 80).Solid()));
    }
    return block;
  };
  for (const double radius : {5.5, 7.}) {
    // The point is at one end of the bore only. The volume shows whether the piece beyond the
    // crossing has followed.
    const auto editor = Edit(Recognised(bored(5)), {3, 30, 25});
    ValueOf(*editor, Key::CylinderRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(bored(radius)), 0.01);
  }
}

// The round at the foot reaches from x = 35 to 37. The blind hole at x = 45 starts at 40 with
// radius 5 and at 36 with radius 9, so it takes a part of the round but does not get to the boss
// itself.
TEST_F(FeatureValues, OfAHoleTakeAwayTheFootOfABossBesideIt) {
  ZavBody* boss = scene.Joined(scene.Block(80, 50, 20), scene.Cylinder(25, 25, 10, 15, 20));
  boss = scene.Filleted(boss, {{35, 25, 20}}, 2);
  const auto drilled = [&](double radius) { return scene.Cut(boss, scene.Cylinder(45, 25, radius, 40, 8)); };
  const auto editor = Edit(Recognised(drilled(5)), {45, 30, 12});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(9);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(drilled(9)), 0.01);
}

// Below the neck, the round of the lower mouth takes the whole thickness of the plate.
TEST_F(FeatureValues, OfABoreNeverLeaveAWallOfNoHeight) {
  // The neck has a wall of 0.6, from 6.9 to 7.5, so a bore of radius 10 takes it away altogether.
  // What is left is the plate of 2, with a round of 2 at its lower edge.
  ZavBody* plate = scene.Joined(scene.Block(60, 40, 2), scene.Cylinder(30, 20, 7.5, 5, 2));
  plate = scene.Filleted(scene.Drilled(plate, {{30, 20, 6.9}}), {{36.9, 20, 0}, {23.1, 20, 0}}, 2);
  const auto editor = Edit(Recognised(plate), {36.9, 20, 5});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(10);
  // Refusing the value is a valid outcome. If the run does succeed, no face may be left as a
  // sliver, which a check of the volume alone would not notice.
  if (editor->Run() != 0) return;
  ZavListPtrZavFace faces;
  editor->GetResult()->GetAllFaces(faces);
  for (const ZavFace* face : faces) EXPECT_GT(face->GetArea(), 0.01);
}

// The bevelled end of the neck gets wider than the shaft below it, and reaches the head above.
TEST_F(FeatureValues, OfABossNeverTurnItInsideOut) {
  // The bevel is at the lower end of the neck, at z = 10, on a shaft of radius 6. The head of
  // radius 12 begins at z = 13.
  ZavBody* neck = scene.Chamfered(scene.Cylinder(0, 0, 4, 3, 10), {{0, 4, 10}, {0, -4, 10}}, 1);
  ZavBody* body = scene.Joined(scene.Joined(scene.Cylinder(0, 0, 6, 10), neck), scene.Cylinder(0, 0, 12, 5, 13));
  const auto editor = Edit(Recognised(body), {4, 0, 12});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(9);
  // A larger neck can only add material, so a smaller volume means faces that point the wrong way.
  // A refusal passes as well.
  EXPECT_TRUE(editor->Run() != 0 || Volume(editor->GetResult()) > Volume(body));
}

// Two notches part its side, and end where the bevel does: one piece gets larger, with its share of that.
TEST_F(FeatureValues, OfAPieceOfAShaftTakeItsBevelledEndAlong) {
  const auto shaft = [&](double radius) {
    ZavBody* rod = scene.Chamfered(scene.Cylinder(0, 0, radius, 30), {{0, radius, 30}, {0, -radius, 30}}, 1);
    for (const double angle : {pi / 4, 5 * pi / 4}) {
      gp_Trsf turn, out;
      // The block is first turned by 45 or 225 degrees, so that its corner points at the axis, and
      // then moved out until that corner is at y = 9 or -9. The product applies its right factor
      // first; the other way round the move would be turned, too. The bevel leaves a radius of 9
      // at the end face, which is where the corners of the notches lie.
      turn.SetRotation(gp::OZ(), angle);
      out.SetTranslation(gp_Vec(0, angle < pi ? 9 : -9, 0));
      const ZavBody* notch = scene.Block({0, 0, -1}, {9, 9, 31});
      rod = scene.Cut(rod, ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(ZavShapeOf(*notch), out * turn).Shape()));
    }
    return rod;
  };
  const auto editor = Edit(Recognised(shaft(10)), {10, 0, 15});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(11);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  // Both shafts are symmetric about x = 0. The half that was picked is as on the larger one and
  // the other half as before, which gives the mean of the two volumes.
  EXPECT_NEAR(Volume(editor->GetResult()), (Volume(shaft(10)) + Volume(shaft(11))) / 2, 1e-3);
}

// The faces around them are free forms, too, and end where the smaller shaft did.
TEST_F(FeatureValues, OfAShaftStoredAsFreeFormsMayGrowBeyondItsEnds) {
  // The conversion turns cylinders and planes into spline surfaces, so the radius has to be read
  // off the shape of a face, not its type. The lower disc adds 12 * 12 * 10 = 1440 times pi and
  // the upper shaft 20 * r * r.
  ZavBody* shaft = scene.Joined(scene.Cylinder(0, 0, 12, 10), scene.Cylinder(0, 0, 6, 20, 10));
  ZavBody* body = Recognised(ZavBodyOf(scene.factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*shaft), true).Shape()));
  for (const double radius : {7, 5, 8}) {
    // The point stays at radius 6 while the shaft gets to 7 and 5, so the face is found from as
    // far as 1 away.
    const auto editor = Edit(body, {0, 6, 20});
    ASSERT_TRUE(ValueOf(*editor, Key::CylinderRadius));
    ValueOf(*editor, Key::CylinderRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0);
    body = editor->GetResult();
    EXPECT_NEAR(Volume(body), pi * (1440 + 20 * radius * radius), 0.01);
  }
}

TEST_F(FeatureValues, OfAHoleStoredAsFreeFormsChangeAgainAndAgain) {
  const TopoDS_Shape plate = BRepBuilderAPI_NurbsConvert(ZavShapeOf(*Drilled(scene)), true).Shape();
  ZavBody* body = Recognised(ZavBodyOf(scene.factory, plate));
  double radius = 5;
  for (const double next : {4, 3, 8}) {
    const auto editor = Edit(body, {50 + radius, 30, 5});
    ASSERT_TRUE(ValueOf(*editor, Key::CylinderRadius));
    ValueOf(*editor, Key::CylinderRadius)->SetValue(next);
    ASSERT_EQ(editor->Run(), 0);
    body = editor->GetResult();
    EXPECT_TRUE(IsValid(body));
    // The area of the top tells whether the face around the hole was trimmed anew. It is picked
    // near a corner, out of reach of even the largest hole.
    EXPECT_NEAR(FaceAt(body, {1, 1, 10})->GetArea(), 6000 - pi * next * next, 0.01);
    radius = next;
  }
}

// A round of 45 does not fit a side that is 40 high. The failed edit must leave nothing behind: no
// result, the old radius back in place and the input as it was, so that the same editor can go on
// with another value.
TEST_F(FeatureValues, StayWhenTheNewOneHasNoPlace) {
  ZavBody* body = Recognised(Rounded(scene));
  const auto editor = Edit(body, {50, 1.4, 38.6});
  ZavManifoldValue* radius = ValueOf(*editor, Key::FilletRadius);
  ASSERT_TRUE(radius);
  radius->SetValue(45);
  // Starts out as a failure, since the run may throw instead of returning a status. Both ways
  // count as a refusal.
  int status = 1;
  try {
    status = editor->Run();
  } catch (const ZavError&) {
  }
  EXPECT_NE(status, 0);
  EXPECT_FALSE(editor->GetResult());
  EXPECT_EQ(radius->GetValue(), 5);
  EXPECT_NEAR(Volume(body), 239463.495, 0.01);
  radius->SetValue(8);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), 238626.548, 0.01);
}

// The round end is tangent to both sides of a wall 10 thick, so its radius is tied to half of
// that. It can be read as 5, but a new value alone would no longer fit the sides, and SetValue has
// to say so.
TEST_F(FeatureValues, OfTheRoundBackOfAWallAreShownOnly) {
  ZavBody* wall = Recognised(scene.Joined(scene.Block(50, 10, 20), scene.Cylinder(50, 5, 5, 20)));
  const auto editor = Edit(wall, {55, 5, 10});
  ZavManifoldValue* radius = ValueOf(*editor, Key::FilletRadius);
  ASSERT_TRUE(radius);
  EXPECT_EQ(radius->GetValue(), 5);
  EXPECT_EQ(radius->SetValue(4), E_FAIL);
}

TEST_F(FeatureValues, ThatProgramsHaveNamedAreShownOnly) {
  ZavBody* body = Recognised(Rounded(scene));
  ZavLiveBody* live = body->GetLiveBody();
  const ZavMathPoint round(50, 1.4, 38.6);
  // The label is attached to the declarative manifold of the round, so the body has to be
  // recognised first. It covers the radius alone, by its key.
  ASSERT_EQ(ZavJexDRepLabelUtilities().PushLabelRequest(
                live, "Clearance", {live->GetDeclarativeManifold(FaceAt(body, round))}, {Key::FilletRadius}),
            S_OK);
  const auto editor = Edit(body, round);
  EXPECT_EQ(ValueOf(*editor, Key::FilletRadius)->SetValue(4), E_FAIL);
  ZavManifoldHValue* atEnd = RadiusAt(*editor, 100);
  atEnd->SetActive(true);
  // Switching a radius of its own on at one end would be a way around the label. The refused value
  // has to take that switch back.
  EXPECT_TRUE(atEnd->SetValue(4) == E_FAIL && !atEnd->GetActive()) << "nor may it vary";
}

// A wall along an ellipse has none of its own.
TEST_F(FeatureValues, OfAllThatIsSelectedAreOffered) {
  const TopoDS_Wire ellipse =
      BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Elips(gp_Ax2({50, 40, -5}, {0, 0, 1}), 9, 5)));
  const ZavBody* tool =
      ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(ellipse), gp_Vec(0, 0, 50)));
  ZavBody* body = Recognised(scene.Cut(Rounded(scene), tool));
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
  const ZavLiveBody& live = *body->GetLiveBody();
  ASSERT_FALSE(live.GetDeclarativeManifold(FaceAt(body, {59, 40, 20})));
  EXPECT_EQ(editor->RetrieveManifoldUpdaters({live.GetCellManifold(FaceAt(body, {59, 40, 20})),
                                              live.GetCellManifold(FaceAt(body, {50, 1.4, 38.6}))}),
            S_OK);
  EXPECT_TRUE(ValueOf(*editor, Key::FilletRadius));
}

// Asked for after the values were, as callers do.
TEST_F(FeatureValues, LeaveFeaturesAloneWhenAskedTo) {
  const auto editor = Edit(Recognised(Rounded(scene)), {50, 1.4, 38.6});
  ValueOf(*editor, Key::FilletRadius)->SetValue(8);
  editor->SetNoTopologicalBuild();
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), 238626.548, 0.01);
}

// No face has been picked when the record is written, so the option has to be kept by the editor
// itself and come back on loading. The text searched for has two blanks before the equals sign, as
// the dump aligns it.
TEST_F(FeatureValues, RecordsLeaveFeaturesAloneBeforeAnyIsAskedFor) {
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, Recognised(Rounded(scene)));
  editor->SetNoTopologicalBuild();
  ZavMathStream record;
  editor->WriteInput(record);
  RecordToRead stream(record);
  ZavHoxOutput dump;
  ZavLoadManifoldEditor(stream)->Dump(dump);
  EXPECT_NE(dump.GetText().find("_NoTopologicalBuild  = 1"), std::string::npos);
}

TEST_F(FeatureValues, LeanDraftedSidesAnew) {
  // The side is hinged on its lower edge both times, given once as the edge and once as the bottom
  // face. Both have to be remembered, as the edit turns the side about the same line again.
  for (const bool isWire : {false, true}) {
    SCOPED_TRACE(isWire);
    ZavBody* block = scene.Block(100, 60, 40);
    const auto draft = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block,
                                                      {FaceAt(block, {100, 30, 20})}, 5 * ZavDegreeToRadian);
    if (isWire)
      draft->SetNeutralWire({EdgeNear(block, {100, 30, 0})});
    else
      draft->SetNeutral({FaceAt(block, {50, 30, 0})});
    draft->SetPullDir({0, 0, 1});
    draft->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(draft->Run(), 0);
    ZavBody* leaning = draft->GetResult();
    // Leaning by 10 degrees takes a wedge of 60 * 40 * 40 * tan(10) / 2 = 8463.695 from the block.
    // Both angles start from the same body at 5 degrees, not from each other.
    for (const auto& [angle, volume] : {std::pair{10.0, 231536.305}, {0.0, 240000.0}}) {
      const auto editor = Edit(leaning, {99, 30, 10});
      ZavManifoldValue* value = ValueOf(*editor, Key::DraftAngle);
      ASSERT_TRUE(value);
      EXPECT_NEAR(value->GetValue(), 5 * ZavDegreeToRadian, 1e-9);
      value->SetValue(angle * ZavDegreeToRadian);
      ASSERT_EQ(editor->Run(), 0);
      EXPECT_NEAR(Volume(editor->GetResult()), volume, 0.01);
      EXPECT_EQ(FaceCount(editor->GetResult()), 6);
      const auto next = Edit(editor->GetResult(), {98, 30, 10});
      if (angle > 0)
        EXPECT_NEAR(ValueOf(*next, Key::DraftAngle)->GetValue(), angle * ZavDegreeToRadian, 1e-9);
      else
        EXPECT_TRUE(ValueOf(*next, Key::PlaneOffset)) << "upright, it is a plane like any other";
    }
  }
}

// A leaning side with a round rim: with a larger radius, or leaning more, it gives way when the top is to stay.
TEST_F(FeatureValues, MayLeaveTheTopOfAStampWhereItIs) {
  const double lean = 10 * ZavDegreeToRadian;
  ZavBody* block = scene.Block(100, 60, 40);
  const auto draft =
      ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block, {FaceAt(block, {100, 30, 20})}, lean);
  draft->SetNeutral({FaceAt(block, {50, 30, 0})});
  draft->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(draft->Run(), 0);
  ZavBody* leaning = draft->GetResult();
  ZavDynFilletRadius radius(5);
  const auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, leaning);
  fillet->SetDRepBehavior(&scene.behavior);
  fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(leaning, {100 - 40 * std::tan(lean), 30, 40})}, {&radius}));
  ASSERT_EQ(fillet->Run(), 0);
  ZavBody* stamp = fillet->GetResult();
  // How far the rim of the top is from the sharp edge that the fillet rounds.
  const auto setback = [](double radius, double lean) { return radius * std::tan(pi / 4 - lean / 2); };
  const double end = 100 - 40 * std::tan(lean) - setback(5, lean);
  // The axis of the round is right below the rim of the top, at a height of 35. This is a point of
  // the round 36 degrees from the vertical, within the 80 degrees that it spans.
  const ZavMathPoint onRound(end + 5 * std::sin(pi / 5), 30, 35 + 5 * std::cos(pi / 5));
  for (const bool keeps : {false, true}) {
    SCOPED_TRACE(keeps);
    const auto editor = Edit(stamp, onRound);
    ValueOf(*editor, Key::FilletRadius)->SetValue(8);
    Value<ZavManifoldKeepTopValueImpl>(*editor, Key::KeepStampTop)->SetValue(keeps);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    ZavBody* result = editor->GetResult();
    EXPECT_TRUE(IsValid(result));
    EXPECT_EQ(FaceCount(result), 7);
    // Usually the rim draws back by the difference of the two setbacks, 6.713 - 4.196 = 2.517,
    // from 88.751 to 86.234. When the top is kept, the rim stays and the leaning side moves out by
    // as much.
    const double wanted = keeps ? end : end + setback(5, lean) - setback(8, lean);
    const ZavFace* top = FaceAt(result, {10, 30, 40});
    // Locate gives -1 inside a face and 1 outside it, so the two points pin the rim down to within
    // 0.01.
    EXPECT_EQ(top->Locate({wanted - 0.01, 30, 40}), -1);
    EXPECT_EQ(top->Locate({wanted + 0.01, 30, 40}), 1);
  }
}

// A pad with four leaning sides. Those at the ends of a round only meet it in a corner.
TEST_F(FeatureValues, MoveOnlyTheWallUnderARoundForTheTop) {
  const double in = 10 * std::tan(10 * ZavDegreeToRadian);
  // The height of a wedge runs along the y axis of its frame. This frame has its main direction
  // along -y and its x axis along x, which turns its y axis upwards. The pad thus covers x from 30
  // to 70 and y from 45 down to 15, and narrows by 1.763 on all four sides up to z = 50.
  const gp_Ax2 foot(gp_Pnt(30, 45, 40), gp_Dir(0, -1, 0), gp::DX());
  ZavBody* pad = ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(foot, 40, 10, 30, in, in, 40 - in, 30 - in).Solid());
  const std::vector<EdgeAt> rim{{50, 15 + in, 50}, {50, 45 - in, 50}, {30 + in, 30, 50}, {70 - in, 30, 50}};
  const auto op = ZavCreateAdvancedBRepToDRepOperator(
      &scene.factory, &scene.topData, scene.Filleted(scene.Joined(scene.Block(100, 60, 40), pad), rim, 2),
      ZavDRepBehavior::DirectEditing);
  op->AddDeclarativeManifoldAgent(std::make_unique<ZavDraftAdvancedRecognizer>());
  ASSERT_EQ(op->Run(), 0);
  const auto editor = Edit(op->GetResult(), {70 - in - 0.6, 30, 49.5});
  ValueOf(*editor, Key::FilletRadius)->SetValue(3);
  Value<ZavManifoldKeepTopValueImpl>(*editor, Key::KeepStampTop)->SetValue(true);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  // Halfway up, at z = 45, a side has come in by half of what it does at the top. A wall that
  // still holds its old point there has not moved.
  const auto wallStays = [&](double x, double y) {
    return FaceAt(editor->GetResult(), {x, y, 45})->Locate({x, y, 45}) == -1;
  };
  EXPECT_TRUE(wallStays(30 + in / 2, 30) && wallStays(50, 15 + in / 2) && wallStays(50, 45 - in / 2));
  // This is the wall under the edited round: with the top kept, the larger radius has to push it
  // out.
  EXPECT_FALSE(wallStays(70 - in / 2, 30));
  EXPECT_NEAR(FaceAt(editor->GetResult(), {50, 30, 50})->GetArea(), FaceAt(op->GetResult(), {50, 30, 50})->GetArea(),
              1e-3);
}

// The volumes share the wall, so what one gains the other loses and the sum must not change. The
// filling measures 40 by 20 by 20: an offset of 5 leaves 15 of its height and 12000, one of -5
// makes 25 and 20000. The pin holds 10 * r * r * pi.
TEST_F(FeatureValues, ReachBothSidesOfAWallBetweenVolumes) {
  ZavBody *block = scene.Block(100, 60, 40), *filling = scene.Block({30, 20, 20}, {70, 40, 40});
  ZavBody* filled = Recognised(scene.Glued({scene.Cut(block, filling), filling}));
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 5}});
  ZavBody* pinned = Recognised(scene.Glued({plate, scene.Cylinder(50, 30, 5, 10)}));
  const struct {
    ZavBody* body;
    ZavMathPoint at;
    int key;
    double value, smallVolume;
  } cases[] = {{filled, {50, 30, 20}, Key::PlaneOffset, 5, 12000},
               {filled, {50, 30, 20}, Key::PlaneOffset, -5, 20000},
               {pinned, {55, 30, 5}, Key::CylinderRadius, 7, 490 * pi},
               {pinned, {55, 30, 5}, Key::CylinderRadius, 3, 90 * pi}};
  for (const auto& [body, at, key, value, smallVolume] : cases) {
    SCOPED_TRACE(value);
    const auto editor = Edit(body, at);
    ValueOf(*editor, key)->SetValue(value);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(body), 0.01);
    double smallest = 1e9;
    // The total cannot tell whether the wall moved at all, so the solids are measured one by one.
    // The filling or the pin is the smaller one in all four cases.
    for (TopExp_Explorer solid(ZavShapeOf(*editor->GetResult()), TopAbs_SOLID); solid.More(); solid.Next())
      smallest = std::min(smallest, MeasureVolume(solid.Current()).amount);
    EXPECT_NEAR(smallest, smallVolume, 0.01);
  }
}

// Of features that were not picked as well, on plain bodies and on those that know theirs.
TEST_F(FeatureValues, AreTakenOverFromAnotherEditor) {
  ZavBody* plain = scene.Drilled(scene.Block(100, 60, 20), {{30, 30, 5}, {70, 30, 5}});
  for (ZavBody* body : {plain, Recognised(plain)}) {
    const auto edit = [&](const ZavMathPoint& at) {
      auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
      EXPECT_EQ(editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(body, at)}), S_OK);
      return editor;
    };
    // The second and third editor are never run; they only supply values. They stay alive until
    // the first one has run, since the values handed over are reached through pointers into them.
    const auto editor = edit({35, 30, 10}), hole = edit({75, 30, 10}), top = edit({50, 50, 20});
    ValueOf(*editor, Key::CylinderRadius)->SetValue(4);
    ValueOf(*hole, Key::CylinderRadius)->SetValue(6);
    ValueOf(*top, Key::PlaneOffset)->SetValue(5);
    editor->AppendParameter(ValueOf(*hole, Key::CylinderRadius));
    editor->AppendParameter(ValueOf(*top, Key::PlaneOffset));
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    // Holes of radius 4 and 6 take 16 + 36 = 52 times pi from the area, and the top goes from 20
    // to 25.
    EXPECT_NEAR(Volume(editor->GetResult()), (6000 - 52 * pi) * 25, 0.01);
  }
}

// Neither body was recognised, and this behaviour asks for patterns only. The second body lies
// beside the first, with a gap of 40 between them. The run has to end with an error and a null
// result, not go ahead with the plate alone.
TEST_F(FeatureValues, AreRefusedWithFacesOfABodyThatNobodyDescribed) {
  ZavBody *plate = scene.Block(100, 60, 10), *beside = scene.Block({0, 100, 0}, {100, 160, 10});
  ZavDRepBehavior leavesPlain(nullptr, ZavDRepBehavior::Patterns);
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, plate);
  editor->SetDRepBehavior(&leavesPlain);
  editor->AddSelectedCellsFromBody({FaceAt(beside, {50, 130, 10})}, beside);
  EXPECT_NE(editor->Run(), 0);
  EXPECT_EQ(editor->GetResult(), nullptr);
}

// One that was hinged on a plane, which no face shows; the round beside it leans along.
TEST_F(FeatureValues, OfADraftAboutAPlaneHingeItThereAgain) {
  // The hinge is at z = 10, inside the height of the block, so the side moves in above it and out
  // below it. An edit that hinged it on the bottom edge instead would give another volume.
  const auto leaning = [&](double degrees) {
    ZavBody* block = scene.Filleted(Block(scene), {{100, 0, 20}}, 4);
    const auto draft = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block,
                                                      {FaceAt(block, {100, 30, 20})}, degrees * ZavDegreeToRadian);
    draft->SetDRepBehavior(&scene.behavior);
    draft->SetNeutral(ZavMathPlane({0, 0, 10}, {0, 0, 1}));
    EXPECT_EQ(draft->Run(), 0);
    return draft->GetResult();
  };
  ZavBody* body = leaning(3);
  for (const double degrees : {5., 1.}) {
    // This point is on the hinge itself, which stays in place at any angle, so it serves for both
    // steps.
    const auto editor = Edit(body, {100, 30, 10});
    ValueOf(*editor, Key::DraftAngle)->SetValue(degrees * ZavDegreeToRadian);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    body = editor->GetResult();
    EXPECT_NEAR(Volume(body), Volume(leaning(degrees)), 1e-2);
  }
}

// As moulded parts have them: cones, narrower with each degree.
TEST_F(FeatureValues, OfADraftTakeItsRoundCornersAlong) {
  const auto moulded = [&](double degrees) {
    // All eight faces lean together, the four sides and the four corners. At 5 degrees, the
    // corners go from a radius of 6 at the bottom to 6 - 40 * tan(5) = 2.5 at the top, so they do
    // not run out.
    return Leaned(
        scene, scene.Filleted(Block(scene), {{0, 0, 20}, {100, 0, 20}, {0, 60, 20}, {100, 60, 20}}, 6),
        {{0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}, {1, 1, 20}, {99, 1, 20}, {1, 59, 20}, {99, 59, 20}},
        {50, 30, 0}, degrees);
  };
  const auto known =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, moulded(3), ZavDRepBehavior::DirectEditing);
  known->AddDeclarativeManifoldAgent(std::make_unique<ZavDraftAdvancedRecognizer>());
  ASSERT_EQ(known->Run(), 0);
  // Starts from the body at 3 degrees again for all three angles. At 0 the cones have to become
  // cylinders.
  for (const double degrees : {0., 1., 5.}) {
    const auto editor = Edit(known->GetResult(), {99, 30, 20});
    ValueOf(*editor, Key::DraftAngle)->SetValue(degrees * ZavDegreeToRadian);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(moulded(degrees)), 1e-2) << degrees;
  }
}

// Where the mould parts in the middle of the sides.
TEST_F(FeatureValues, OfADraftLeaveTheOtherHalfAsItIs) {
  // Both halves are hinged at z = 0, which is the bottom of the upper one and the top of the lower
  // one. The sides are picked 2 below the upper end, at z = 8 and z = -2.
  const auto half = [&](double from, double to, double degrees) {
    return Leaned(scene, scene.Block({0, 0, from}, {60, 40, to}),
                  {{0, 20, to - 2}, {60, 20, to - 2}, {30, 0, to - 2}, {30, 40, to - 2}}, {30, 20, 0}, degrees);
  };
  const auto moulded = [&](double degrees) { return scene.Joined(half(0, 10, degrees), half(-5, 0, -2)); };
  const auto known =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, moulded(3), ZavDRepBehavior::DirectEditing);
  known->AddDeclarativeManifoldAgent(std::make_unique<ZavDraftAdvancedRecognizer>());
  ASSERT_EQ(known->Run(), 0);
  const auto editor = Edit(known->GetResult(), {0, 20, 5});
  ZavManifoldValue* angle = ValueOf(*editor, Key::DraftAngle);
  // Scaling keeps the sign that the angle was stored with and turns 3 degrees into 5, whichever
  // way the pull was taken.
  angle->SetValue(angle->GetValue() * 5 / 3);  // one half leans against the pull
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(moulded(5)), 1e-2);
}

// The removal drops what the body knows, not its shape: the volume stays, and the dome is offered
// as a ball with a radius. The input must still know its button, so the two bodies may not share
// that knowledge.
TEST_F(FeatureValues, OfAButtonTellWhenItIsNone) {
  ZavBody* body = Recognised(Capped(scene));
  const auto editor = Edit(body, {0, 0, 45});
  Value<ZavManifoldBooleanValue>(*editor, Key::ButtonRemoval)->SetValue(true);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(body), 1e-6);
  EXPECT_TRUE(ValueOf(*Edit(body, {0, 0, 45}), Key::ButtonRadius)) << "the input has changed";
  // Nor after the next edit.
  const auto widen = Edit(editor->GetResult(), {10, 0, 20});
  ValueOf(*widen, Key::CylinderRadius)->SetValue(10.5);
  ASSERT_EQ(widen->Run(), 0);
  for (ZavBody* each : {editor->GetResult(), widen->GetResult()}) {
    EXPECT_FALSE(ValueOf(*Edit(each, {0, 0, 45}), Key::ButtonRadius));
    EXPECT_TRUE(ValueOf(*Edit(each, {0, 0, 45}), Key::SphereRadius));
  }
}

// The circles in which its sides cut the ball are larger than the dome's rim.
TEST_F(FeatureValues, OfADomeAreFoundBesideASocketOrSlot) {
  const auto flatter = [&](ZavBody* body) {
    // On the ball of radius 12.5 about z = 32.5, the point 6 and 5 off the axis is at 32.5 +
    // sqrt(156.25 - 61) = 42.26. It is clear of both tools, the socket up to 3 and the slot up to
    // 1 from the middle.
    const auto dome = Edit(Recognised(body), {6, 5, 42.26});
    ValueOf(*dome, Key::ButtonHeight)->SetValue(4);
    EXPECT_EQ(dome->Run(), 0) << dome->GetLastErrorText();
    return dome->GetResult();
  };
  const ZavBody* plain = flatter(Capped(scene));
  // Flattening a dome that has been cut must give the same as cutting one that has been flattened.
  // With a height of 4 the top is at 44, so the slot from 43 still leaves a mark.
  for (const ZavBody* tool : {scene.Block({-3, -3, 41}, {3, 3, 50}), scene.Block({-20, -1, 43}, {20, 1, 50})})
    EXPECT_NEAR(Volume(flatter(scene.Cut(Capped(scene), tool))), Volume(scene.Cut(plain, tool)), 0.01);
}

// Each edit of a series changes another one of those that exclude each other, and the last one counts.
TEST_F(FeatureValues, ThatExcludeEachOtherFollowTheLastOne) {
  // One editor serves all three runs, and they start from its input, not from the last result.
  // Over a rim of radius 10, a height of 4 means a ball of (100 + 16) / 8 = 14.5, so the second
  // and third volumes agree. The radius has to push aside the 5.5 set before it.
  const auto cap = Edit(Recognised(Capped(scene)), {0, 0, 45});
  for (const auto& [key, value, volume] :
       {std::tuple(Key::ButtonHeight, 5.5, 13517.422), std::tuple(Key::ButtonRadius, 14.5, 13228.2),
        std::tuple(Key::ButtonHeight, 4.0, 13228.2)}) {
    ValueOf(*cap, key)->SetValue(value);
    ASSERT_EQ(cap->Run(), 0);
    EXPECT_NEAR(Volume(cap->GetResult()), volume, 0.01);
  }
  const auto fillet = Edit(Recognised(Rounded(scene)), {50, 1.4, 38.6});
  ZavManifoldValue* single = ValueOf(*fillet, Key::FilletRadius);
  // There are two ways back from a radius that varies to a single one: switching the single one
  // on, or switching the radius at the start off.
  for (const bool switchesOn : {true, false}) {
    RadiusAt(*fillet, 0)->SetActive(true);
    RadiusAt(*fillet, 0)->SetValue(3);
    ASSERT_EQ(fillet->Run(), 0);
    // With 3 at the start the round takes less off than with 5 all along, so the solid is larger
    // than the input.
    EXPECT_GT(Volume(fillet->GetResult()), 239463.495);
    switchesOn ? single->SetActive(true) : RadiusAt(*fillet, 0)->SetActive(false);
    single->SetValue(8);
    ASSERT_EQ(fillet->Run(), 0);
    EXPECT_NEAR(Volume(fillet->GetResult()), 238626.548, 0.01);
    // Back to the first radius for the next turn. Left at 8, the varying round could take off more
    // than 5 all along does, and the check above would fail.
    single->SetValue(5);
  }
}
