// Edits of hollowed bodies: what is done to one side of a wall reaches the other one.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

#include "LeanedBody.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavMathLine.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeReplaceFaceOpe.h"
#include "ZavRiloShapeSingleBooleanOpe.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavfynBodyUtil.h"

using std::numbers::pi;

namespace {

// Gives the tests a block of 100 by 60 by 40 and short ways to hollow, round and edit it. Most
// tests compare volumes, either with a formula or with a body built directly in the wanted shape.
// Hollowed from the top with a wall of 2, the block keeps 100 * 60 * 40 - 96 * 56 * 38 = 35712, a
// number that returns in many of the formulas.
class Walls : public testing::Test {
 protected:
  // Runs an operator and checks status and body. It takes temporary operators as well, and callers
  // go on using the body after such an operator is gone.
  template <class Ope>
  ZavBody* Run(const std::unique_ptr<Ope>& op) {
    op->SetDRepBehavior(&scene.behavior);
    // ASSERT macros return without a value and cannot stand in a function that returns a body. A
    // failure is noted here and the run goes on, so a caller may get null.
    EXPECT_EQ(op->Run(), 0) << (op->GetLastError() ? op->GetLastError()->what() : "");
    ZavBody* result = op->GetResult();
    EXPECT_TRUE(result && IsValid(result));
    return result;
  }
  ZavBody* Hollow(ZavBody* body, double from, double to, const ZavMathPoint& opening = {50, 30, 40}) {
    const auto op = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, opening)});
    // The walls lie between these two distances from the old surface: 0 and 2 keep the outside and
    // put the inner skin 2 deep. The face at the opening goes.
    op->SetShellValues(from, to);
    return Run(op);
  }
  ZavBody* Rounded(ZavBody* body, const ZavMathPoint& at, double radius) {
    const auto op = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, body);
    ZavDynFilletRadius given(radius);
    EXPECT_EQ(op->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(body, at)}, {&given})), S_OK);
    return Run(op);
  }
  // With a new value for a feature.
  ZavBody* WithValue(ZavBody* body, const ZavMathPoint& at, int key, double value) {
    // Edits the feature that owns the face at a point, then repeats the edit from its record, once
    // as it is and once at twice the size. So each test that sets a value through here tests the
    // replay as well.
    const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
    editor->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(editor->RetrieveManifoldUpdaters({body->GetLiveBody()->GetCellManifold(FaceAt(body, at))}), S_OK);
    ZavListPtrZavManifoldParameter parameters;
    editor->GetManifoldParameters(parameters);
    // If the feature has no parameter with this key, nothing is set and the edit runs with the old
    // values. The caller notices by the volume.
    for (ZavManifoldParameter* parameter : parameters)
      if (parameter->GetKey() == key) parameter->GetAsValue()->SetValue(value);
    // The input is written after the values are set, or the replay would repeat the old ones, and
    // before the run, so that it holds what the run starts from.
    ZavMathStream record;
    editor->WriteInput(record);
    ZavBody* result = Run(editor);
    EXPECT_NEAR(VolumeOfReplay(record, ZavLoadManifoldEditor), Volume(result), 0.01);
    const double larger = 8 * Volume(result);  // but for free forms, which are as exact as in a small solid
    // Twice the size means 2 * 2 * 2 = 8 times the volume. The tolerance grows along: for 35712 it
    // is about 0.29.
    EXPECT_NEAR(VolumeOfReplay(record, ZavLoadManifoldEditor, 2), larger, 1e-6 * larger);
    return result;
  }
  double Edited(ZavBody* body, const ZavMathPoint& at, int key, double value) {
    return Volume(WithValue(body, at, key, value));
  }
  // Counts walls and not pairs of faces: a hollowed box with five inner sides counts as 1. More
  // than one after an edit means that the wall has come apart.
  static size_t CountOffsets(const ZavBody* body) {
    return ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldOffsetNavigators().size();
  }

  // Declared before the block, which is built with it. The framework makes a new fixture for each
  // test, so no test sees the bodies of another.
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
};

}  // namespace

TEST_F(Walls, KeepTheirThicknessWhenOneSideMoves) {
  ZavBody* box = Hollow(block, 0, 2);
  ASSERT_TRUE(box);
  ASSERT_EQ(CountOffsets(box), 1u);
  // Whichever side is named, the other follows to keep the distance of 2. At 95 the outer side has
  // passed the inner one at 98, which has to end at 93 and leaves a hollow 91 long. Naming both
  // moves them by 5 and not by 10.
  const struct {
    const char* name;
    ZavListPtrZavFace faces;
    double by, volume;
  } cases[] = {{"outer side", {FaceAt(box, {100, 30, 20})}, 5, 105 * 60 * 40 - 101 * 56 * 38},
               {"outer side, past the inner one", {FaceAt(box, {100, 30, 20})}, -5, 95 * 60 * 40 - 91 * 56 * 38},
               {"inner side", {FaceAt(box, {98, 30, 20})}, 5, 105 * 60 * 40 - 101 * 56 * 38},
               {"both", {FaceAt(box, {98, 30, 20}), FaceAt(box, {100, 30, 20})}, 5, 105 * 60 * 40 - 101 * 56 * 38}};
  for (const auto& [name, faces, by, volume] : cases) {
    SCOPED_TRACE(name);
    ZavBody* result = Run(ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, box, faces, By(by, 0)));
    ASSERT_TRUE(result);
    EXPECT_NEAR(Volume(result), volume, 0.01);
    EXPECT_EQ(CountOffsets(result), 1u);
  }
}

// Their uprights are cones.
TEST_F(Walls, OfMouldedHousingsMoveOnBothSides) {
  // Rounds the uprights by 6 and leans the four sides together with the four rounds about the
  // ground, which makes cones of the rounds. The hollow comes last, so the inner skin gets its
  // cones from the outer one.
  const auto housing = [&](double x) {
    const ZavBody* rounded = scene.Filleted(
        scene.Block(x, 60, 40), {EdgeAt{0, 0, 20}, EdgeAt{x, 0, 20}, EdgeAt{0, 60, 20}, EdgeAt{x, 60, 20}}, 6);
    return Hollow(Leaned(scene, const_cast<ZavBody*>(rounded),
                         {{0, 30, 20},
                          {x, 30, 20},
                          {50, 0, 20},
                          {50, 60, 20},
                          {1, 1, 20},
                          {x - 1, 1, 20},
                          {1, 59, 20},
                          {x - 1, 59, 20}},
                         {50, 30, 0}, 2),
                  0, 2);
  };
  ZavBody* box = housing(100);
  EXPECT_EQ(CountOffsets(box), 1u);
  // The side leans and is no longer at 100 at this height, so it is looked up at 99. The measure
  // is a housing built 105 long from the start.
  const ZavBody* result = Run(ZavCreateRiloShapeTransformFaceOpe(
      &scene.factory, &scene.topData, box, ZavListPtrZavFace{FaceAt(box, {99, 30, 20})}, By(5, 0)));
  EXPECT_NEAR(Volume(result), Volume(housing(105)), 0.01);
}

TEST_F(Walls, KeepTheirThicknessWhenOneSideIsOffset) {
  ZavBody* box = Hollow(block, 0, 2);
  // The inner side looks into the hollow, towards smaller x. A value of -5 therefore takes it from
  // 98 to 103, the same way as 5 takes the outer one from 100 to 105.
  for (const double at : {100, 98}) {
    SCOPED_TRACE(at);
    ZavBody* result = Run(ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, box,
                                                             {FaceAt(box, {at, 30, 20})}, at == 100 ? 5 : -5));
    ASSERT_TRUE(result);
    EXPECT_NEAR(Volume(result), 105 * 60 * 40 - 101 * 56 * 38, 0.01);
  }
  // The halves of the hole begin elsewhere than those of the tube around it.
  ZavBody* tube = Hollow(scene.Drilled(block, {{40, 30, 8}}), 0, 2, {5, 5, 0});
  // The hole has the radius 8 and the tube around it 10. The hole's face looks towards its axis,
  // so 0.5 narrows it to 7.5, while -0.5 takes the tube's face from 10 to 9.5. Both ways lead to
  // the same body.
  for (const double radius : {8, 10}) {
    SCOPED_TRACE(radius);
    const ZavListPtrZavFace halves{FaceAt(tube, {40, 30 + radius, 20}), FaceAt(tube, {40, 30 - radius, 20})};
    ZavBody* result =
        Run(ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, tube, halves, radius == 8 ? 0.5 : -0.5));
    ASSERT_TRUE(result);
    // The tube takes a cylinder of 9.5 out of the hollow, which is 38 high, and the hole takes one
    // of 7.5 out of the full height of 40.
    EXPECT_NEAR(Volume(result), 35712 + pi * (9.5 * 9.5 * 38 - 7.5 * 7.5 * 40), 0.01);
  }
}

TEST_F(Walls, AreRoundedAndBevelledOnBothSides) {
  ZavBody* box = Hollow(block, 0, 2);
  // A right angle rounded with radius r loses (1 - pi / 4) * r * r of its area. The outer round
  // takes material away over 40, while the inner one adds some over 38, as it makes the hollow
  // smaller.
  const double sharp = 35712, corner = 1 - pi / 4;
  EXPECT_NEAR(Volume(Rounded(box, {100, 0, 20}, 5)), sharp - corner * (25 * 40 - 9 * 38), 0.01);
  // Rounding the inner edge by 3 gives the outer one 3 + 2 = 5, and so the same volume as before.
  EXPECT_NEAR(Volume(Rounded(box, {98, 2, 20}, 3)), sharp - corner * (25 * 40 - 9 * 38), 0.01);
  EXPECT_NEAR(Volume(Rounded(box, {100, 0, 20}, 1.5)), sharp - corner * 2.25 * 40, 0.01);  // nothing is left inside

  const auto op = ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, box, {EdgeNear(box, {100, 0, 20})}, {},
                                               ZavDynChamfer_TwoLengths, 5, 5);
  // The bevel x + y = 5, moved inwards by 2, becomes x + y = 5 + 2 * sqrt(2). Measured from the
  // inner corner at (2, 2) its width is 5 + 2 * sqrt(2) - 4, about 3.83.
  const double inside = 5 - 2 * (2 - std::numbers::sqrt2);
  EXPECT_NEAR(Volume(Run(op)), sharp - 25 * 40 / 2 + inside * inside / 2 * 38, 0.01);
}

// The inner round may run out at one end. It cannot begin on the way: then the inner edge stays sharp, with a warning.
TEST_F(Walls, AreRoundedInsideWhereTheRadiusVaries) {
  ZavBody* box = Hollow(block, 0, 2);
  // The ends are looked up on the body that is given, as the box and the plain block are rounded
  // in the same way.
  const auto round = [&](ZavBody* body, double from, double to) {
    auto op = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, body);
    ZavDynFilletRadius first(from, VertexNear(body, {0, 0, 0})), last(to, VertexNear(body, {100, 0, 0}));
    auto* ribbon = new ZavDynEdgeFilletRibbon({EdgeNear(body, {50, 0, 0})}, {&first, &last});
    ribbon->SetVariable();
    EXPECT_EQ(op->AppendRibbon(ribbon), S_OK);
    return op;
  };
  // Inside, 2 is taken off both radii. From 2 to 6 the inner round starts with 0 right at the end,
  // which is allowed. From 1 to 5 it would start with less than nothing, a quarter of the way
  // along.
  const struct {
    double from, to;
    bool follows;
  } cases[] = {{3, 6, true}, {2, 6, true}, {6, 2, true}, {1, 5, false}};
  for (const auto& [from, to, follows] : cases) {
    SCOPED_TRACE(testing::Message() << from << " to " << to);
    const auto op = round(box, from, to);
    // The block with the same round but without a hollow is the measure. Where the inner round
    // follows, hollowing this block gives the wanted body. Where it does not, a sharp hollow of 96
    // by 56 by 38 is taken off.
    ZavBody *result = Run(op), *solid = Run(round(block, from, to));
    const double expected = follows ? Volume(Hollow(solid, 0, 2)) : Volume(solid) - 96 * 56 * 38;
    EXPECT_NEAR(Volume(result), expected, follows ? 5 : 0.01);  // a sharp edge is 100 off
    EXPECT_EQ(op->GetLastWarning() == nullptr, follows);
    // The warning has to name exactly the inner edge that stayed sharp, and no cells where the
    // round followed.
    const ZavListPtrZavCell sharp = follows ? ZavListPtrZavCell() : ZavListPtrZavCell{EdgeNear(box, {50, 2, 2})};
    EXPECT_TRUE(op->GetLastWarningCells().IsSameSet(sharp));
  }
}

TEST_F(Walls, LoseTheInnerRoundThatAnOffsetLeavesNothingOf) {
  ZavBody* box = Hollow(scene.Filleted(block, {{100, 0, 20}}, 5), 0, 2);
  for (const double radius : {2.5, 1.5}) {
    SCOPED_TRACE(radius);
    // Moving the round outwards by d takes d off its radius. With 2.5 the inner one keeps 0.5,
    // with 1.5 nothing is left of it and the hollow gets a sharp corner.
    const double inside = std::max(radius - 2, 0.0);
    ZavBody* result = Run(ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, box,
                                                             {FaceAt(box, {98.5, 1.5, 20})}, 5 - radius));
    ASSERT_TRUE(result);
    EXPECT_NEAR(Volume(result), 35712 - (1 - pi / 4) * (radius * radius * 40 - inside * inside * 38), 0.01);
  }
}

TEST_F(Walls, FollowTheNewestRadius) {
  ZavBody* box = Hollow(block, 0, 2);
  const auto op = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, box);
  const auto ribbon = [&](double radius) {
    ZavDynFilletRadius given(radius);
    return new ZavDynEdgeFilletRibbon({EdgeNear(box, {100, 0, 20})}, {&given});
  };
  ASSERT_EQ(op->AppendRibbon(ribbon(5)), S_OK);
  for (const double radius : {5.0, 1.5, 8.0}) {  // the second one leaves nothing inside
    SCOPED_TRACE(radius);
    // One operator is run three times. The inner radius goes from 3 to none and then to 6, so the
    // last run must bring back a round that the one before had dropped.
    op->UpdateRibbon(ribbon(radius));
    const double inside = std::max(radius - 2, 0.0);
    EXPECT_NEAR(Volume(Run(op)), 35712 - (1 - pi / 4) * (radius * radius * 40 - inside * inside * 38), 0.01);
  }
}

TEST_F(Walls, KeepTheShapeOfUnevenChamfers) {
  ZavBody* box = Hollow(scene.Chamfered(block, {{100, 0, 20}}, 5), 0, 2);
  // Cut off outside and, at the same distance all around, inside.
  const double first = 8, second = 5, ratio = 1 - 2 * (first + second - std::hypot(first, second)) / (first * second);
  // The second width stays 5. The triangle cut off inside has the shape of the outer one, smaller
  // by the ratio 1 - 2 * (13 - 9.434) / 40, about 0.822. Its area goes with the square of that.
  EXPECT_NEAR(Edited(box, {97.5, 2.5, 20}, ZavManifoldParameter::ChamferFirst, first),
              35712 - first * second / 2 * (40 - ratio * ratio * 38), 0.01);
}

// Rounded before it was hollowed, or afterwards.
TEST_F(Walls, TakeNewValuesAndEraseFilletsOnBothSides) {
  for (ZavBody* box :
       {Hollow(scene.Filleted(block, {{100, 0, 20}}, 5), 0, 2), Rounded(Hollow(block, 0, 2), {100, 0, 20}, 5)}) {
    // The middle of a round lies radius * (1 - sqrt(0.5)) from both sides it joins, here 5 *
    // 0.2929 = 1.464.
    const ZavMathPoint on(98.536, 1.464, 20);
    EXPECT_NEAR(Edited(box, on, ZavManifoldParameter::FilletRadius, 8), 35712 - (1 - pi / 4) * (64 * 40 - 36 * 38),
                0.01);
    // 35570.792 is the box with its rounds of 5 and 3: 35712 - (1 - pi / 4) * (25 * 40 - 9 * 38).
    // Each unit that the side moves out adds a slice of wall and floor.
    EXPECT_NEAR(Edited(box, {0, 30, 20}, ZavManifoldParameter::PlaneOffset, 5), 35570.792 + 5 * (60 * 40 - 56 * 38),
                0.01);
    const auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, box, {FaceAt(box, on)});
    // Erasing only the outer round has to take the inner one along, or the volume would miss the
    // 35712 of the sharp box.
    EXPECT_NEAR(Volume(Run(erase)), 35712, 0.01);
  }
}

// The new round inside meets the one along the ground, which returns: neither could be built after the other.
TEST_F(Walls, GetWiderRoundsBesideARoundGround) {
  const auto cornerOf = [&](double radius) {
    return scene.Filleted(scene.Filleted(block, {{50, 0, 0}}, 4), {{0, 0, 20}}, radius);
  };
  // With a radius of 1 and a wall of 2 this corner is sharp inside. The new 6 makes a round of 4
  // there, next to the ground's inner round of 4 - 2 = 2.
  ZavBody* box = Hollow(cornerOf(1), 0, 2);
  EXPECT_NEAR(Edited(box, {0.293, 0.293, 20}, ZavManifoldParameter::FilletRadius, 6), Volume(Hollow(cornerOf(6), 0, 2)),
              0.1);
}

// The ground's round is wider than what the round of the corner leaves for its way.
TEST_F(Walls, KnowEachOtherAroundNarrowCorners) {
  const auto tray = [&](double radius) {
    ZavBody* corner = scene.Filleted(block, {{0, 0, 20}}, 5.4);
    return Hollow(scene.Filleted(corner, {{50, 0, 0}}, radius), 0, 1);
  };
  // Inside, the ground's round grows from 2.8 to 3.8 while the corner it has to go around has only
  // 4.4.
  EXPECT_NEAR(Edited(tray(3.8), {50, 1.1, 1.1}, ZavManifoldParameter::FilletRadius, 4.8), Volume(tray(4.8)), 0.01);
}

// New corners inside count as rounds that were there, or are fitted in anew, and the round inside may go.
TEST_F(Walls, GetOtherCornersAboveARoundGround) {
  // The block with its sides and ground drawn in by the first value, and its radii smaller by as
  // much. A radius that would not stay above 0 is left out and the edge remains sharp. The
  // ground's round of 3 has no such check, so the first value has to be below 3.
  const auto fullOf = [&](double within, double others, double upright) {  // so far inside of the block
    ZavBody* full = scene.Block({within, within, within}, {100 - within, 60 - within, 40});
    if (others > within)
      full =
          scene.Filleted(full, {{100 - within, within, 20}, {100 - within, 60 - within, 20}, {within, 60 - within, 20}},
                         others - within);
    if (upright > within) full = scene.Filleted(full, {{within, within, 20}}, upright - within);
    return scene.Filleted(
        full, {{50, within, within}, {within, 30, within}, {50, 60 - within, within}, {100 - within, 30, within}},
        3 - within);
  };
  // Inside, the edited corner goes from sharp to 2, from 0.5 to 4, and from 3 to sharp. The other
  // three corners keep their old radius.
  for (const auto& [before, after] : {std::pair(1., 4.), {2.5, 6.}, {5., 0.8}}) {
    SCOPED_TRACE(testing::Message() << before << " to " << after);
    const double on = before * (1 - std::sqrt(0.5));
    // The wanted box is the outer body less the inner one, which is drawn in by the wall of 2.
    EXPECT_NEAR(
        Edited(Hollow(fullOf(0, before, before), 0, 2), {on, on, 20}, ZavManifoldParameter::FilletRadius, after),
        Volume(fullOf(0, before, after)) - Volume(fullOf(2, before, after)), 1);
  }
}

// The side at y = 60 gets past the one at y = 30: the step between them looks the other way, and so does its wall.
TEST_F(Walls, StayClosedWhereAStepTurnsRound) {
  // Cutting one corner away leaves an L of 4800. Its step at x = 60 has the hollow on its left, up
  // to 58.
  ZavBody* box = Hollow(scene.Cut(block, scene.Block({60, 30, -1}, {101, 61, 41})), 0, 2, {30, 20, 40});
  EXPECT_NEAR(Volume(box), 4800 * 40 - (56 * 56 + 40 * 26) * 38, 0.01);
  // The side goes from 60 to 25, below the other one at 30. What was the deeper part is now the
  // shallower one.
  ZavBody* moved = Run(
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, box, {FaceAt(box, {30, 60, 20})}, By(0, -35)));
  // The step's wall now has the hollow on its right, from 62 on. That leaves 60 by 21 from 2 to
  // 62, and 36 by 26 from 62 to 98.
  EXPECT_NEAR(Volume(moved), 2700 * 40 - (60 * 21 + 36 * 26) * 38, 0.01);
  EXPECT_EQ(CountOffsets(moved), 1u);
}

TEST_F(Walls, GetAnotherThickness) {
  ZavBody* round = scene.Filleted(block, {{100, 0, 20}}, 5);
  const double corner = 1 - pi / 4;
  for (const double thickness : {3, 1, 5, 6}) {
    ZavBody* box = Hollow(round, 0, 2);
    const double inside = std::max(0., 5 - thickness);  // a wall as thick as the round has a sharp corner there
    // The outside stays and the inner skin moves, so the hollow changes in length, width and
    // depth. With 3 it is 94 by 54 by 37, with a round of 2 in one corner.
    const double hollow = (100 - 2 * thickness) * (60 - 2 * thickness) - corner * inside * inside;
    EXPECT_NEAR(Edited(box, {50, 30, 0}, ZavManifoldParameter::OffsetThickness, thickness),
                (6000 - corner * 25) * 40 - hollow * (40 - thickness), 0.01);
  }
}

TEST_F(Walls, GetRecessesInsideThatAnotherThicknessHasRoomFor) {
  const ZavMathPoint below(50, 30, 0);
  // The pad is 5 wide. A wall of 3 on both sides leaves no room in it, a wall of 1 leaves a recess
  // 3 wide. So faces have to appear inside or go, depending on the direction.
  const struct {
    const char* name;
    ZavBody* outside;
  } cases[] = {{"thin pad", scene.Joined(block, scene.Block({40, 20, 30}, {45, 40, 45}))},
               {"boss", scene.Joined(block, scene.Cylinder(50, 30, 3, 26, 20))},
               {"groove as deep as the wall grows", scene.Cut(block, scene.Block({40, -1, 38}, {57, 61, 41}))}};
  // Both directions are tried: a recess that opens up is another case than one that closes. The
  // measure is the same outside, hollowed with the new thickness at once.
  for (const auto& [name, outside] : cases)
    for (const auto& [before, after] : {std::pair(3., 1.), {1., 3.}})
      EXPECT_NEAR(Edited(Hollow(outside, 0, before, below), {5, 30, 40}, ZavManifoldParameter::OffsetThickness, after),
                  Volume(Hollow(outside, 0, after, below)), 0.01)
          << name << " " << before;
}

// The inner round is half a percent narrower then, and returns so when its neighbours change.
TEST_F(Walls, KnowTheirRoundsWithALittleMoreThickness) {
  const auto tray = [&](double wall, double radius) {
    return Hollow(scene.Filleted(scene.Filleted(block, {{0, 0, 20}}, 10), {{50, 0, 0}}, radius), 0, wall);
  };
  // The corner's inner round goes from 10 - 1 = 9 to 8.95. The second edit, of the ground's
  // radius, must still know it as the partner of the outer 10.
  ZavBody* thicker = WithValue(tray(1, 4), {99, 30, 20}, ZavManifoldParameter::OffsetThickness, 1.05);
  EXPECT_NEAR(Edited(thicker, {50, 1.2, 1.2}, ZavManifoldParameter::FilletRadius, 5), Volume(tray(1.05, 5)), 0.01);
}

// As while a user drags them.
TEST_F(Walls, GetOneThicknessAfterTheOther) {
  for (const double radius : {0, 5}) {
    SCOPED_TRACE(radius);
    ZavBody* box = Hollow(radius > 0 ? scene.Filleted(block, {{100, 0, 20}}, radius) : block, 0, 2);
    // The area that the rounded corner takes off, at a depth below the outside. The square is
    // right only while the depth is not more than the radius: the thickest wall here is 4, the
    // radius 5.
    const auto cut = [&](double inside) { return radius > 0 ? (1 - pi / 4) * std::pow(radius - inside, 2) : 0; };
    const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, box);
    ASSERT_EQ(editor->RetrieveManifoldUpdaters({box->GetLiveBody()->GetCellManifold(FaceAt(box, {50, 30, 0}))}), S_OK);
    // This vector is replaced before each run, the operator itself is kept.
    const auto mover =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, box, {FaceAt(box, {0, 30, 20})}, By(-1, 0));
    const auto volumeOf = [&](double length, double wall) {
      // The outer block less its hollow, for any length and wall. It serves the new thickness at a
      // length of 100, and the moved side with the old wall of 2.
      return (length * 60 - cut(0)) * 40 - ((length - 2 * wall) * (60 - 2 * wall) - cut(wall)) * (40 - wall);
    };
    for (const double value : {3.0, 2.5, 4.0, 1.0}) {
      SCOPED_TRACE(value);
      ZavListPtrZavManifoldParameter parameters;
      editor->GetManifoldParameters(parameters);
      for (ZavManifoldParameter* parameter : parameters)
        if (parameter->GetKey() == ZavManifoldParameter::OffsetThickness) parameter->GetAsValue()->SetValue(value);
      editor->SetDRepBehavior(&scene.behavior);
      ASSERT_EQ(editor->Run(), 0);
      // The values go up and down, and each result must show its own value alone. A run that
      // started from the last result instead of the box would not fit here.
      EXPECT_NEAR(Volume(editor->GetResult()), volumeOf(100, value), 0.01);
      mover->SetMathTransformation(By(-value, 0));
      mover->SetDRepBehavior(&scene.behavior);
      ASSERT_EQ(mover->Run(), 0);
      // Both operators hold the box as it was, so the mover still finds a wall of 2, whatever
      // thickness the editor has just tried.
      EXPECT_NEAR(Volume(mover->GetResult()), volumeOf(100 + value, 2), 0.01);
    }
  }
}

// All around the ground and up the corners: everything comes off on both sides and returns.
TEST_F(Walls, MoveWithAllTheirFillets) {
  ZavBody* round = scene.Filleted(block, {{0, 0, 20}, {100, 0, 20}, {100, 60, 20}, {0, 60, 20}}, 6);
  ZavBody* box = Hollow(scene.Filleted(round, {{50, 0, 0}}, 4), 0, 2);
  const double before = Volume(box);
  ZavBody* longer = Run(
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, box, {FaceAt(box, {100, 30, 20})}, By(5, 0)));
  // Two sides and a floor, with the quarter rings of their fillets in place of their corners.
  const double ring = pi / 4 * (16 - 4), floor = 60 - 2 * 4, sides = 2 * (40 - 4);
  // The piece put in is 5 long. Its section has 2 * (52 + 72) for the flat parts and two quarter
  // rings of 9.42 between the radii 4 and 2, which makes about 1334 in all.
  EXPECT_NEAR(Volume(longer), before + 5 * (2 * (floor + sides) + 2 * ring), 10);  // corners are built anew
  EXPECT_EQ(CountOffsets(longer), 1u);
}

TEST_F(Walls, KeepARoundedRimWhenASideIsOffset) {
  ZavBody* round = scene.Filleted(block, {{0, 0, 20}, {100, 0, 20}, {100, 60, 20}, {0, 60, 20}}, 6);
  ZavBody* box = Rounded(Hollow(round, 0, 2), {50, 0, 40}, 0.5);
  // The side at y = 0 moves out by 2, and its inner partner must follow. The rim is rounded only
  // outside, by 0.5, and has to come along without gaining or losing a face.
  ZavBody* wider =
      Run(ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, box, {FaceAt(box, {50, 0, 20})}, 2));
  // The floor and two sides grow, with the rim all around.
  EXPECT_NEAR(Volume(wider) - Volume(box), 2 * (100 * 2 + 2 * 2 * 38 - 2 * (1 - pi / 4) * 0.25), 0.01);
  EXPECT_EQ(FaceCount(wider), FaceCount(box));
}

// The round of the rim is wider than what is left of the top beside it: rounded anew, it would run into the inner
// corners.
TEST_F(Walls, OfTraysMoveBelowTheirRoundedRim) {
  const auto uprightsOf = [&](ZavBody* body, double from, double length, double depth, double radius) {
    return scene.Filleted(body, {{from, from, 20}, {from, depth, 20}, {length, from, 20}, {length, depth, 20}}, radius);
  };
  // Built by cutting one rounded block out of another, with walls of 3 on all sides and corners of
  // 8 and 5. The rim's round of 2 leaves a flat strip 1 wide on top. The inner block ends at 30,
  // above the top at 25, so that the cut is open there.
  const auto tray = [&](double length) {
    ZavBody* outside = scene.Filleted(uprightsOf(scene.Block(length, 60, 25), 0, length, 60, 8), {{45, 0, 25}}, 2);
    ZavBody* inside = scene.Block({3, 3, 3}, {length - 3, 57, 30});
    return scene.Cut(outside, uprightsOf(inside, 3, length - 3, 57, 5));
  };
  ZavBody* body = tray(90);
  // Both sides of the wall are named and move together, which keeps its 3.
  const ZavListPtrZavFace both{FaceAt(body, {90, 30, 10}), FaceAt(body, {87, 30, 10})};
  ZavBody* moved = Run(ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, both, By(2, 0)));
  EXPECT_NEAR(Volume(moved), Volume(tray(92)), 0.01);
  EXPECT_EQ(FaceCount(moved), FaceCount(body));
}

// The other side leans about a line of its own. Later runs give both the newest angle.
TEST_F(Walls, LeanOnBothSides) {
  ZavBody* box = Hollow(block, 0, 2);
  const auto draft =
      ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, box, {FaceAt(box, {100, 30, 20})}, 0);
  // The side turns about the line where it meets the ground, which therefore stays 100 long. This
  // is set once and holds for all runs.
  draft->SetNeutral({FaceAt(box, {50, 30, 0})});
  for (const double angle : {0.03, 0.1, -0.05}) {
    SCOPED_TRACE(angle);
    draft->SetAngle(angle);
    // What the outer side loses up to a height, and the inner one from the floor on.
    const double outside = 60 * 40 * 20 * std::tan(angle);
    // The inner side stays parallel at a distance of 2, so along the ground the wall is 2 /
    // cos(angle) thick. The hollow runs from 2 to 40, on average at 21. With 0.1 the outer side
    // loses about 4816 and the inner one gives back 4505, which leaves about 35401.
    const double foot = 2 / std::cos(angle) - 2, inside = 56 * 38 * (foot + 21 * std::tan(angle));
    ZavBody* result = Run(draft);
    EXPECT_NEAR(Volume(result), 35712 - outside + inside, 0.01);
    EXPECT_EQ(CountOffsets(result), 1u);
    const double next = 0.08, nextFoot = 2 / std::cos(next) - 2;
    // The angle counts from the upright and is not added to the old one: from 0.03, 0.1 and -0.05
    // alike, 0.08 leads to the same volume.
    EXPECT_NEAR(Edited(result, {100 - 20 * std::tan(angle), 30, 20}, ZavManifoldParameter::DraftAngle, next),
                35712 - 60 * 40 * 20 * std::tan(next) + 56 * 38 * (nextFoot + 21 * std::tan(next)), 0.01);
  }
}

// A wall stays one where both of its sides are still there.
TEST_F(Walls, MayBeCutAndBuiltOn) {
  ZavBody* box = Hollow(block, 0, 2);
  // The window goes through one wall and takes 2 * 10 * 10. The half leaves the hollow 48 long and
  // open at x = 50. The block beside touches nothing and adds 1000. The last one fills 8 by 10 by
  // 38 of the hollow.
  const struct {
    const char* name;
    int option;
    ZavMathPoint from, to;
    double volume, longer;  // then the side at x = 0 moves out by 5
  } cases[] = {
      {"window", ZavClashSolver_Difference, {95, 20, 10}, {105, 30, 20}, 35712 - 200, 5 * (2400 - 56 * 38)},
      {"half", ZavClashSolver_Difference, {50, -5, -5}, {105, 65, 45}, 50 * 2400 - 48 * 56 * 38, 5 * (2400 - 56 * 38)},
      {"beside", ZavClashSolver_Union, {200, 0, 0}, {210, 10, 10}, 36712, 5 * (2400 - 56 * 38)},
      {"filled corner", ZavClashSolver_Union, {98, 20, 2}, {90, 30, 40}, 35712 + 8 * 10 * 38, 5 * (2400 - 56 * 38)}};
  for (const auto& [name, option, from, to, volume, longer] : cases) {
    SCOPED_TRACE(name);
    // The last case gives its x from the wall inwards, from 98 to 90, and a block needs the
    // smaller corner first.
    ZavBody* tool = scene.Block({std::min(from.GetX(), to.GetX()), from.GetY(), from.GetZ()},
                                {std::max(from.GetX(), to.GetX()), to.GetY(), to.GetZ()});
    ZavBody* result = Run(ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &scene.topData, box, tool, option));
    ASSERT_TRUE(result);
    EXPECT_NEAR(Volume(result), volume, 0.01);
    ASSERT_EQ(CountOffsets(result), 1u);
    // Counting the walls is not enough: the side at x = 0 is moved as well, and its inner partner
    // has to come along after the cut or the union.
    ZavBody* moved = Run(ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, result,
                                                            {FaceAt(result, {0, 30, 20})}, By(-5, 0)));
    EXPECT_NEAR(Volume(moved), volume + longer, 0.01);
  }
}

// Whatever the other side has of a round comes and goes with its radius.
TEST_F(Walls, AreRoundedInsideWhereThereIsRoom) {
  ZavBody* box = Rounded(Hollow(block, 0, 2), {100, 0, 20}, 1);
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, box);
  ASSERT_EQ(editor->RetrieveManifoldUpdaters({box->GetLiveBody()->GetCellManifold(FaceAt(box, {99.7, 0.3, 20}))}),
            S_OK);
  // Asked for once and used for all runs, so the parameters must stay valid and keep working while
  // the editor runs again.
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  const auto volumeOf = [](double radius) {
    const double inside = std::max(radius - 2, 0.0);
    return 35712 - (1 - pi / 4) * (radius * radius * 40 - inside * inside * 38);
  };
  ZavBody* result = nullptr;
  // The box starts sharp inside, as 1 is less than the wall. The runs then want 6, nothing and 3
  // there.
  for (const double radius : {8.0, 1.5, 5.0}) {
    SCOPED_TRACE(radius);
    for (ZavManifoldParameter* parameter : parameters)
      if (parameter->GetKey() == ZavManifoldParameter::FilletRadius) parameter->GetAsValue()->SetValue(radius);
    result = Run(editor);
    ASSERT_TRUE(result);
    EXPECT_NEAR(Volume(result), volumeOf(radius), 0.01);
  }
  const ZavMathPoint on(98.536, 1.464, 20);
  // The last result has 5 and 3. With 2 the inner radius is exactly 0, the limit at which the
  // inner round has to go.
  EXPECT_NEAR(Edited(result, on, ZavManifoldParameter::FilletRadius, 2), volumeOf(2), 0.01);
}

TEST_F(Walls, AreBevelledInsideWhereThereIsRoom) {
  // A bevel loses 2 * (2 - sqrt(2)), about 1.17, on its way through the wall. Of 6 it keeps about
  // 4.83, of 4 about 2.83, and of 1 nothing.
  const auto inside = [](double width) { return std::max(width - 2 * (2 - std::numbers::sqrt2), 0.0); };
  ZavBody* box = Hollow(block, 0, 2);
  const auto bevel = ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, box, {EdgeNear(box, {100, 0, 20})},
                                                  {}, ZavDynChamfer_TwoLengths, 1, 1);
  ZavBody* result = Run(bevel);  // too narrow to leave anything inside
  EXPECT_NEAR(Volume(result), 35712 - 40 / 2, 0.01);
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, result);
  ASSERT_EQ(editor->RetrieveManifoldUpdaters({result->GetLiveBody()->GetCellManifold(FaceAt(result, {99.5, 0.5, 20}))}),
            S_OK);
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  for (const double width : {6.0, 1.0, 4.0}) {
    SCOPED_TRACE(width);
    // Both widths are set, as the formula below holds only for an even bevel.
    for (ZavManifoldParameter* parameter : parameters)
      if (parameter->GetKey() == ZavManifoldParameter::ChamferFirst ||
          parameter->GetKey() == ZavManifoldParameter::ChamferSecond)
        parameter->GetAsValue()->SetValue(width);
    EXPECT_NEAR(Volume(Run(editor)), 35712 - width * width / 2 * 40 + inside(width) * inside(width) / 2 * 38, 0.01);
  }
}

// The holes are a pattern, the tubes around them only stand opposite.
TEST_F(Walls, OfTubesStayAroundTheirHoles) {
  ZavBody* drilled = scene.Drilled(block, {{20, 30, 5}, {45, 30, 5}, {70, 30, 5}});
  // The pattern has to be known before the hollow is made, so that the finished box carries it and
  // its step can be edited.
  const auto recognise = ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, drilled,
                                                             ZavDRepBehavior::Patterns, nullptr, 0, nullptr);
  ASSERT_EQ(recognise->Run(), 0);
  // The opening is picked at (5, 5), since the middle of the top at (50, 30) lies on the rim of
  // the second hole.
  const auto hollow = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, recognise->GetResult(),
                                                         {FaceAt(recognise->GetResult(), {5, 5, 40})});
  hollow->SetShellValues(0, 2);
  ZavBody* box = Run(hollow);
  // Each tube adds a cylinder of radius 7 inside over 38, and its hole takes one of radius 5 away
  // over 40.
  const double volume = 35712 + 3 * pi * (49 * 38 - 25 * 40);
  EXPECT_NEAR(Volume(box), volume, 0.01);

  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, box);
  ASSERT_EQ(editor->RetrieveManifoldUpdaters({box->GetLiveBody()->GetCellManifold(FaceAt(box, {25, 30, 20}))}), S_OK);
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  // The step is the parameter that is a vector. It goes from 25 to 22, which puts the holes at 20,
  // 42 and 64.
  for (ZavManifoldParameter* parameter : parameters)
    if (auto* step = parameter->GetAs<ZavManifoldVector>()) step->SetValue({22, 0, 0});
  ZavBody* closer = Run(editor);
  // Only the first hole is named, but the pattern takes the other two along by (4, 3) and keeps
  // the step of 25.
  ZavBody* aside = Run(
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, box, {FaceAt(box, {25, 30, 20})}, By(4, 3)));
  // The volume is the same wherever the tubes stand, so their places are checked as well. At 6
  // from an axis there must be wall, between 5 and 7, and at 4 there must be none. One number
  // holds both answers: -1 in the wall, 1 in the hole.
  for (const auto& [result, x, y, step] : {std::tuple{closer, 20, 30, 22}, {aside, 24, 33, 25}}) {
    EXPECT_NEAR(Volume(result), volume, 0.01);
    for (int i = 0; i < 3; ++i)  // in the tube's wall, and in its hole
      EXPECT_EQ(result->Locate({x + i * step + 6.0, double(y), 20}) * 10 +
                    result->Locate({x + i * step + 4.0, double(y), 20}),
                -10 + 1);
  }
  // Their other sides are no pattern, but all of them follow.
  EXPECT_NEAR(Edited(box, {27, 30, 20}, ZavManifoldParameter::CylinderRadius, 6), 35712 + 3 * pi * (36 * 38 - 16 * 40),
              0.01);
}

TEST_F(Walls, GetNewSkinsOnBothSides) {
  ZavBody* box = Hollow(block, 0, 2);
  // The new skin replaces the side named, and its partner follows at a distance of 2. The inner
  // side put at 99 brings the outer one to 101, and at 106 to 108.
  const struct { double at, to, length; } cases[] = {{100, 104, 104}, {98, 99, 101}, {98, 106, 108}};
  for (const auto& [at, to, length] : cases) {
    // Larger than the box all around, so that the skin reaches past the edges of the side it
    // replaces.
    const ZavBody* over = scene.Block({-10, -10, -10}, {to, 70, 50});
    const auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, box, {FaceAt(box, {at, 30, 20})});
    op->SetSubstituteSkin(ZavfynBodyUtil::CreateBodyByExtract({FaceAt(over, {to, 30, 20})}, over));
    EXPECT_NEAR(Volume(Run(op)), length * 60 * 40 - (length - 4) * 56 * 38, 0.01);
  }
}

TEST_F(Walls, GoWhenTheirHollowIsFilled) {
  ZavBody* box = Hollow(block, 0, 2);
  // All five sides of the hollow are named. Without them the block is full again with its 100 * 60
  // * 40, and no wall may be recorded any more.
  ZavListPtrZavFace inside;
  for (const ZavMathPoint& at :
       std::vector<ZavMathPoint>{{98, 30, 20}, {2, 30, 20}, {50, 2, 20}, {50, 58, 20}, {50, 30, 2}})
    inside.Append(FaceAt(box, at));
  ZavBody* solid = Run(ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, box, inside));
  EXPECT_NEAR(Volume(solid), 240000, 0.01);
  EXPECT_EQ(CountOffsets(solid), 0u);
}

TEST_F(Walls, AreNotMadeThinnerByEditsOfTheirSides) {
  ZavBody* box = Hollow(scene.Filleted(block, {{100, 0, 20}}, 5), 0, 2);
  ZavFace *outside = FaceAt(box, {0, 30, 20}), *inside = FaceAt(box, {2, 30, 20});
  // A refused edit must report a failure, give no body and name its reason. The same box is used
  // for all three, so a refusal has to leave it as it was.
  const auto refuses = [&](ZavRiloShapeOperator& op) {
    op.SetDRepBehavior(&scene.behavior);
    EXPECT_NE(op.Run(), 0);
    EXPECT_EQ(op.GetResult(), nullptr);
    ASSERT_TRUE(op.GetLastError());
    EXPECT_EQ(op.GetLastError()->GetKey(), "TopOpInDirectEditOpeInvalidPattern_ERR_8430");
  };
  // A positive value moves each side the way it looks: the outer one out, the inner one into the
  // hollow. They would be 4 apart instead of 2.
  const auto apart = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, box, {outside}, 1);
  apart->AppendThicknessFaceInputData({inside}, 1);
  refuses(*apart);
  const auto draft = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, box, {outside, inside}, 0.1);
  draft->SetNeutral({FaceAt(box, {50, 30, 0})});  // both get thinner upwards
  refuses(*draft);
  // Here the thickness itself is asked for, but 0.05 is too little to be accepted for this box.
  const auto thin = ZavCreateManifoldEditor(&scene.factory, &scene.topData, box);
  ASSERT_EQ(thin->RetrieveManifoldUpdaters({box->GetLiveBody()->GetCellManifold(outside)}), S_OK);
  ZavListPtrZavManifoldParameter parameters;
  thin->GetManifoldParameters(parameters);
  for (ZavManifoldParameter* parameter : parameters)
    if (parameter->GetKey() == ZavManifoldParameter::OffsetThickness) parameter->GetAsValue()->SetValue(0.05);
  refuses(*thin);
}

// An operator that edits one domain knows nothing of the other side. It follows afterwards.
TEST_F(Walls, GetTheirThicknessBackWhenOneSideAloneHasMoved) {
  ZavBody* box = Hollow(scene.Filleted(block, {{100, 0, 20}}, 5), 0, 2);
  // Either side alone is moved by -1, and in both cases the box has to end 101 long with its wall
  // of 2. That adds one slice of 60 * 40 - 56 * 38 = 272.
  for (const double x : {0, 2}) {
    SCOPED_TRACE(x);
    ZavBody* result = Run(ZavCreateRiloShapeSingleTransformFaceOpe(
        &scene.factory, &scene.topData, box, ZavListPtrZavFace{FaceAt(box, {x, 30, 20})}, By(-1, 0)));
    EXPECT_NEAR(Volume(result), 35570.792 + 60 * 40 - 56 * 38, 0.01);
  }
}

// Without the rounds inside, the sharp corner there would lie in the way of the side.
TEST_F(Walls, KeepTheRoundsInsideWhenTheirOuterSideLeans) {
  const auto rounded = [&](double half, double depth, double from, double to, double corner, double rim) {
    const double z = (from + to) / 2;
    ZavBody* block = scene.Block({-half, -depth, from}, {half, depth, to});
    block = scene.Filleted(block, {{-half, -depth, z}, {half, -depth, z}, {-half, depth, z}, {half, depth, z}}, corner);
    return scene.Filleted(block, {{0, -depth, to}}, rim);
  };
  const auto lean = [&](ZavBody* body) {
    // The side turns by 3 degrees about an upright line through its middle, so one half goes in
    // and the other out.
    const ZavMathLine upright(ZavMathPoint(0, -14, 30), ZavMathVector(0, 0, 1));
    return Run(ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {0, -14, 30})},
                                                  ZavMathTransformation(upright, 3 * pi / 180)));
  };
  ZavBody* full = rounded(30, 14, 0, 70, 10, 3);
  // The inner body is smaller by 1.2 in its sides, its top and its radii, and starts at -5, so
  // that the lid is open below.
  ZavBody* lid = scene.Cut(full, rounded(28.8, 12.8, -5, 68.8, 8.8, 1.8));
  ZavBody* leaning = lean(lid);
  EXPECT_EQ(FaceCount(leaning), FaceCount(lid));
  // The hollow has to stay as it is, hence the lid changes by as much as the full body. A sharp
  // inner corner at x = 28.8 would not allow that: there the side comes in by 28.8 * tan(3
  // degrees), about 1.51, which is more than the wall.
  EXPECT_NEAR(Volume(leaning) - Volume(lid), Volume(lean(full)) - Volume(full), 0.01);
}

// Nothing is left of the side into which these rounds once led.
TEST_F(Walls, TakeTheRoundsAtTheirOpeningAlong) {
  // The opening is the side at y = 0, to which two of the four rounded uprights led. Their rounds
  // now end at the opening, with no flat side beyond them.
  const auto box = [&](double length, bool hasRoundFoot = false) {
    const std::vector<EdgeAt> uprights{{0, 0, 20}, {length, 0, 20}, {0, 60, 20}, {length, 60, 20}};
    ZavBody* rounded = scene.Filleted(scene.Block(length, 60, 40), uprights, 5);
    return Hollow(hasRoundFoot ? scene.Filleted(rounded, {{50, 0, 0}}, 3) : rounded, 0, 2, {50, 0, 20});
  };
  ZavBody* open = box(100);
  // Moving and offsetting the flat side are the same edit, so both operators have to agree with a
  // box built at the new length.
  for (const double by : {-5, 1, 5}) {  // the last one brings the opening's edge to where the end was
    SCOPED_TRACE(by);
    const double volume = Volume(box(100 + by));
    EXPECT_NEAR(Volume(Run(ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, open,
                                                              {FaceAt(open, {100, 30, 20})}, By(by, 0)))),
                volume, 0.01);
    EXPECT_NEAR(Volume(Run(ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, open,
                                                              {FaceAt(open, {100, 30, 20})}, by))),
                volume, 0.01);
  }
  // With the ground rounded too, the rounds at the opening meet another one that also has to be
  // fitted to the new length.
  ZavBody* footed = box(100, true);
  EXPECT_NEAR(Volume(Run(ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, footed,
                                                            {FaceAt(footed, {100, 30, 20})}, By(4, 0)))),
              Volume(box(104, true)), 0.01);
}

TEST_F(Walls, MayBeRoundedAsFarAsTheyAreThick) {
  // The round along the top is as wide as the wall, so no flat strip is left of the rim there:
  // outside it starts at 38, on top it ends at 98, where the hollow begins.
  ZavBody* tray = scene.Cut(scene.Filleted(block, {{100, 30, 40}}, 2), scene.Block({2, 2, 2}, {98, 58, 50}));
  const double volume = 35712 - (1 - pi / 4) * 4 * 60;
  // The outer side alone leaves the hollow where it is and thickens the wall by 3, a full slice of
  // 60 * 40 each. With both sides the wall stays 2, and each unit adds only 60 * 40 - 56 * 38 =
  // 272.
  const struct {
    const char* name;
    ZavListPtrZavFace faces;
    double by, more;
  } cases[] = {{"a strip is left behind the round", {FaceAt(tray, {100, 30, 20})}, 3, 3 * 60 * 40},
               {"the round goes along", {FaceAt(tray, {100, 30, 20}), FaceAt(tray, {98, 30, 20})}, 3, 3 * 272},
               {"back", {FaceAt(tray, {100, 30, 20}), FaceAt(tray, {98, 30, 20})}, -3, -3 * 272}};
  for (const auto& [name, faces, by, more] : cases) {
    SCOPED_TRACE(name);
    EXPECT_NEAR(Volume(Run(ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, tray, faces, By(by, 0)))),
                volume + more, 0.01);
  }
}

TEST_F(Walls, GiveTheRoundsAtTheirOpeningOtherRadii) {
  // The upright at x = 0 gets the radius under test, the one at x = 100 always has 5. Both end at
  // the opening at y = 0. With 0 the first one stays sharp, which is what erasing its round has to
  // give.
  const auto box = [&](double radius) {
    ZavBody* full = scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5);
    return Hollow(radius > 0 ? scene.Filleted(full, {{0, 0, 20}}, radius) : full, 0, 2, {50, 0, 20});
  };
  ZavBody* open = box(6);
  const ZavMathPoint on{6 * (1 - std::sqrt(0.5)), 6 * (1 - std::sqrt(0.5)), 20};
  // Inside, the radius goes from 4 to 2 or to 6. The edge of the opening shifts with it, as there
  // is no side at y = 0 to end on.
  for (const double radius : {4, 8}) {
    SCOPED_TRACE(radius);
    EXPECT_NEAR(Edited(open, on, ZavManifoldParameter::FilletRadius, radius), Volume(box(radius)), 0.01);
  }
  const auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, open, {FaceAt(open, on)});
  EXPECT_NEAR(Volume(Run(erase)), Volume(box(0)), 0.01);
}

// Around its corners, the round runs on below the slot.
TEST_F(Walls, OfSlotsMayBeginWhereARimIsRound) {
  // The plate is 80 long, so a rim of 3 starts at 77 and one of 1 at 79. A slot that ends at 77
  // just touches the round, one that ends at 78.5 or 79.5 has cut into it.
  const struct {
    const char* name;
    double rim, corner, from, to, depth, by;
    bool hasBlock = false;
  } cases[] = {{"at the round's end", 3, 8, 62, 77, 6, 2},  {"deep, beside the end", 1, 6, 70, 79, 12, 1},
               {"within the round", 1, 6, 70, 79.5, 12, 3}, {"below a block", 1, 6, 70, 79, 12, 1, true},
               {"sharp corners", 3, 0, 70, 78.5, 12, 3},    {"the round goes along", 3, 0, 70, 78.5, 12, 0.2}};
  for (const auto& [name, rim, corner, from, to, depth, by, hasBlock] : cases) {
    SCOPED_TRACE(name);
    // Builds the plate anew for each length while the slot keeps its place. So the wanted body
    // shows where the round has to be after the end has moved.
    const auto plate = [&](double length, bool hasSlot = true) {
      const std::vector<EdgeAt> uprights{{0, 0, 10}, {length, 0, 10}, {0, 60, 10}, {length, 60, 10}};
      ZavBody* body = scene.Block(length, 60, 20);
      if (corner > 0) body = scene.Filleted(body, uprights, corner);
      const std::vector<EdgeAt> edges{{40, 0, 20}, {40, 60, 20}, {0, 30, 20}, {length, 30, 20}};
      // With round uprights the rim is one smooth line and one of its edges stands for it. With
      // sharp corners all four are named.
      body = scene.Filleted(body, corner > 0 ? std::vector{edges.front()} : edges, rim);
      if (hasBlock) body = scene.Joined(body, scene.Block({50, 20, 5}, {65, 40, 30}));
      return hasSlot ? scene.Cut(body, scene.Block({from, -1, 20 - depth}, {to, 61, 40})) : body;
    };
    ZavBody* slotted = plate(80);
    // Moved by 3, the round of the sharp plate starts at 80 and a flat strip appears beside the
    // slot's end at 78.5. Moved by 0.2 it starts at 77.2, and the slot still ends within it.
    EXPECT_NEAR(Volume(Run(ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, slotted,
                                                              {FaceAt(slotted, {80, 30, 5})}, By(by, 0)))),
                Volume(plate(80 + by)), 0.01);
    if (corner == 0) continue;
    // Both sides and the ground of the slot. Without them the top and its round have to close over
    // the gap as if it had never been cut.
    const ZavListPtrZavFace slot{FaceAt(slotted, {from, 30, 19}), FaceAt(slotted, {from + 5, 30, 20 - depth}),
                                 FaceAt(slotted, {to, 30, 19})};
    EXPECT_NEAR(Volume(Run(ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, slotted, slot))),
                Volume(plate(80, false)), 0.01);
  }
}

// Its bevelled rim leans inwards all around.
TEST_F(Walls, TakeTheBevelsAtTheirOpeningAlong) {
  // The bevel of 5 leaves a top of 90 by 50, which becomes the opening. The hollow follows the
  // bevels inside at a distance of 2.
  const auto box = [&](double length) {
    const std::vector<EdgeAt> rim{{50, 0, 40}, {length, 30, 40}, {50, 60, 40}, {0, 30, 40}};
    return Hollow(scene.Chamfered(scene.Block(length, 60, 40), rim, 5), 0, 2);
  };
  ZavBody* open = box(100);
  // The side is moved both ways. The bevel above it, its inner partner and the opening's edge have
  // to move by as much, or the volume differs from that of a box built at the new length.
  for (const double by : {-1, 4}) {
    SCOPED_TRACE(by);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, open,
                                                         {FaceAt(open, {100, 30, 20})}, By(by, 0));
    EXPECT_NEAR(Volume(Run(move)), Volume(box(100 + by)), 0.01);
  }
}
