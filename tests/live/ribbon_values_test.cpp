// New sizes for fillets and chamfers.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <TopoDS.hxx>
#include <numbers>

#include "FeatureSolids.h"
#include "FeatureValues.h"
#include "LeanedBody.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavDRepNavigator.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavMathConstants.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeAdvancedStampOpe.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"

using std::numbers::pi;

// Switches a fillet of radius 5 to another cross-section and back. The second step starts from the
// result of the first, so the way back is covered as well.
TEST_F(FeatureValues, OfAFilletSayWhetherItIsRound) {
  ZavBody* body = Recognised(Rounded(scene));
  // The round touches both sides 5 from the corner. A parabola between those points leaves a third
  // of the triangle outside, 12.5 / 3 = 25 / 6, along a length of 100. An arc leaves 25 * (1 - pi
  // / 4) instead, which gives the 239463.495 below.
  constexpr double Parabolic = 240000 - 100 * 25 / 6.;
  const struct {
    int section;
    double volume;
  } steps[] = {{1, Parabolic}, {0, 239463.495}};
  for (const auto& [section, volume] : steps) {
    const auto editor = Edit(body, {50, 1.4, 38.6});
    Value<ZavManifoldIntValue>(*editor, Key::FilletSectionType)->SetValue(section);
    ASSERT_EQ(editor->Run(), 0);
    body = editor->GetResult();
    EXPECT_NEAR(Volume(body), volume, 0.01);
  }
}

// Who keeps colours of faces follows them by the journal: also those of corners, which get another form, and of halves.
TEST_F(FeatureValues, KeepTheNamesOfAllFacesAndEdges) {
  ZavBody* drilled = scene.Drilled(scene.Block(60, 60, 20), {{30, 30, 5}});
  // The places are middles of rounds: for radius 2 the middle lies 2 * (1 - sqrt(0.5)) = 0.586
  // from each side, and for 0.8 it is 0.234. The last number tells how many edges of the result
  // may come from no old edge.
  const struct {
    const char* what;
    ZavBody* body;
    ZavMathPoint at;
    int key;
    double value;
    int newEdges;
  } cases[] = {
      {"one of three rounds that meet",
       scene.Filleted(scene.Block(60, 60, 20), {{30, 0, 20}, {0, 30, 20}, {0, 0, 10}}, 2),
       {30, 0.586, 19.414},
       Key::FilletRadius,
       2.5,
       1},
      {"the round rim of a hole",
       scene.Filleted(drilled, {{30, 35, 20}}, 2),
       {30, 35.586, 19.414},
       Key::FilletRadius,
       2.5,
       0},
      {"the wide part of a hole",
       scene.Cut(drilled, scene.Cylinder(30, 30, 8, 9, 15)),
       {30, 38, 17},
       Key::CylinderRadius,
       9,
       0},
      {"one round of a pocket's rim",
       scene.Filleted(scene.Cut(scene.Block(20, 22, 12), scene.Block({7, 8, 8}, {14, 14, 13})), {{10, 8, 12}}, 0.8),
       {10, 7.766, 11.766},
       Key::FilletRadius,
       0.6,
       0}};
  for (const auto& [what, body, at, key, value, newEdges] : cases) {
    SCOPED_TRACE(what);
    ZavBody* before = Recognised(body);
    // Cleared after the body is built and recognised, so that the journal tells of this edit
    // alone.
    scene.journal.RemoveAll();
    const auto editor = Edit(before, at);
    Value<ZavManifoldValue>(*editor, key)->SetValue(value);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    // Faces first, then edges.
    for (const int dimension : {2, 1}) {
      ZavListPtrZavCell olds, news;
      before->GetAllCells(dimension, olds), editor->GetResult()->GetAllCells(dimension, news);
      for (ZavCell* old : olds) {
        ZavListPtrZavGeometry now;
        scene.journal.FindLasts(old, now);
        // A cell of which the journal says nothing has stayed as it was, and so stands for itself.
        if (now.IsEmpty()) now.Append(old);
        EXPECT_EQ(now.Size(), 1);
        // Each find is taken off the list, so a second old cell that claims the same new one fails
        // here. The list counts from 1.
        EXPECT_TRUE(news.Remove(static_cast<ZavCell*>(now[1]))) << "of dimension " << dimension << " " << old->GetTag();
      }
      // What is left has no predecessor. That is allowed for the stated number of edges and for no
      // face.
      EXPECT_EQ(news.Size(), dimension == 1 ? newEdges : 0);
    }
  }
}

// First one edge is rounded, then a bevel runs over that round's end, then the bevel's border is rounded.
TEST_F(FeatureValues, OfTheRoundBorderOfABevelThatRunsOverAnOlderRound) {
  const auto build = [&](double radius) {
    ZavBody* bevelled = scene.Chamfered(scene.Filleted(scene.Block(29, 31, 10), {{15, 0, 0}}, 1.2), {{0, 16, 0}}, 1);
    return Recognised(scene.Filleted(bevelled, {{1, 16, 0}}, radius));
  };
  // The bevel and the bottom meet at 135 degrees, so the middle of the round lies only 0.6 * (1 /
  // cos(22.5°) - 1) = 0.05 from the former border at x = 1. The place is therefore given very
  // close to it.
  const auto editor = Edit(build(0.6), {1.025, 16, 0.06});
  ValueOf(*editor, Key::FilletRadius)->SetValue(0.4);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  // The edited body is measured against one built with the new radius from the start, as in many
  // tests below, so no formula is needed.
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(build(0.4)), 1e-3);
}

// A shallow groove runs across the round, so that this lies below it, too.
TEST_F(FeatureValues, OfARoundBelowAGrooveLeaveTheGroove) {
  // The floor of the groove is at 9.5. The rounds reach down to 8 at first and then to 8.8 or 7,
  // so each of them goes on below the groove.
  const auto grooved = [&](double radius) {
    return scene.Cut(scene.Filleted(scene.Block(60, 20, 10), {{30, 0, 10}}, radius),
                     scene.Block({27, -1, 9.5}, {33, 21, 11}));
  };
  for (const double radius : {1.2, 3.}) {
    // At x = 10 this is the middle of the round, away from the groove between 27 and 33.
    const auto editor = Edit(Recognised(grooved(2)), {10, 0.5858, 9.4142});
    Value<ZavManifoldValue>(*editor, Key::FilletRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(grooved(radius)), 1e-3);
  }
}

// The upright gets larger than the rounds on top, which both run around its end then, each with its own radius.
TEST_F(FeatureValues, OfARoundInACornerLeaveTheOthersTheirs) {
  const auto rounded = [&](const ZavBody* body, const std::vector<std::pair<ZavMathPoint, double>>& radii) {
    BRepFilletAPI_MakeFillet fillet(ZavShapeOf(*body));
    // All edges go into one call of the library, which then works out the corner between them; one
    // call after the other would round an already rounded body.
    for (const auto& [place, radius] : radii) fillet.Add(radius, TopoDS::Edge(ZavShapeOf(*EdgeNear(body, place))));
    return ZavBodyOf(scene.factory, fillet.Shape());
  };
  // The radii on top are 4 and 3.7. The upright begins with 3.6, smaller than both, and is set to
  // 4.4, larger than both, so the order of sizes in the corner turns round.
  const ZavBody* top = rounded(scene.Block(43.4, 53.5, 47.4), {{{21.7, 53.5, 47.4}, 4}, {{43.4, 26.75, 47.4}, 3.7}});
  const auto editor = Edit(Recognised(rounded(top, {{{43.4, 53.5, 23.7}, 3.6}})), {42.35, 52.45, 23.7});
  Value<ZavManifoldValue>(*editor, Key::FilletRadius)->SetValue(4.4);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_EQ(editor->GetLastWarning(), nullptr);
  // Points on the middles of the three rounds, away from their common corner. For 4.4 the middle
  // is 4.4 * 0.293 = 1.29 from each side, hence 42.1 and 52.2.
  const std::pair<ZavMathPoint, double> radii[] = {
      {{42.1, 52.2, 20}, 4.4}, {{42.3, 20, 46.3}, 3.7}, {{20, 52.3, 46.2}, 4}};
  for (const auto& [place, wanted] : radii) {
    double radius = 0;
    EXPECT_TRUE(FaceAt(editor->GetResult(), place)->GetSurface()->GetRadius(radius));
    EXPECT_NEAR(radius, wanted, 1e-6);
  }
}

TEST_F(FeatureValues, OfABallMayStandAskew) {
  const auto ball = [](double radius) { return BRepPrimAPI_MakeSphere(gp_Pnt(0, 0, 30), radius).Shape(); };
  // The ball, plus the rod below the height at which its wall enters the ball, less the cap of the
  // ball that this piece of rod would count twice. With radius 10 and a rod of radius 6, that
  // height is sqrt(100 - 36) = 8 below the centre, and the cap is 2 high. The radius must be
  // larger than 6.
  const auto volume = [](double radius) {
    const double up = std::sqrt(radius * radius - 36), cap = radius - up;
    return pi * (4 * std::pow(radius, 3) / 3 + 36 * (30 - up) - cap * cap * (3 * radius - cap) / 3);
  };
  gp_Trsf turn;
  // The angle is in radians. The axis is parallel to none of the coordinate axes, so neither is
  // the rod.
  turn.SetRotation(gp_Ax1({3, 5, 7}, {1, 2, 3}), 1);
  const ZavBody* rod = scene.Joined(scene.Cylinder(0, 0, 6, 30), ZavBodyOf(scene.factory, ball(10)));
  ZavBody* body = Recognised(ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(ZavShapeOf(*rod), turn).Shape()));
  const gp_Pnt centre = gp_Pnt(0, 0, 30).Transformed(turn);
  // The body is not replaced within the loop: both new radii start from the ball of radius 10.
  for (const double radius : {7.5, 12.5}) {
    // A point of the ball 10 along x from its turned centre. The rod leaves the ball towards
    // smaller x, so the point is not on it.
    const auto editor = Edit(body, {centre.X() + 10, centre.Y(), centre.Z()});
    Value<ZavManifoldValue>(*editor, Key::SphereRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), volume(radius), 0.01);
  }
}

// A ledge is as high as the rounds at its foot and its head: with a smaller one there is a wall again.
TEST_F(FeatureValues, OfRoundsBringTheWallBetweenThemBack) {
  const auto ledge = [&](double foot, double head, double height) {
    // The cutting block reaches past the body on three sides, so that none of its faces coincides
    // with one of the body there.
    ZavBody* block = scene.Cut(scene.Block(60, 20, 20 + height), scene.Block({30, -1, 20}, {61, 21, 99}));
    return scene.Filleted(scene.Filleted(block, {{30, 10, 20}}, foot), {{30, 10, 20 + height}}, head);
  };
  const struct {
    // In each case just one of the two radii changes, and it gets smaller.
    double foot, head, nextFoot, nextHead;
  } cases[] = {{4, 3, 4, 2}, {4, 3, 2, 3}, {4, 5, 2, 5}, {3.5, 3.5, 3.5, 1}};
  const double inside = 1 - std::sqrt(0.5);
  for (const auto& [foot, head, nextFoot, nextHead] : cases) {
    SCOPED_TRACE(testing::Message() << foot << " and " << head << " to " << nextFoot << " and " << nextHead);
    // The height is the sum of the old radii, so at first the rounds touch and there is no wall.
    // It stays the same for the expected body: from 4 and 3 to 4 and 2, a wall 1 high appears.
    const double height = foot + head, top = 20 + height;
    // If the foot keeps its radius, the head is the one to edit.
    const bool isHead = nextFoot == foot;
    const auto editor =
        Edit(Recognised(ledge(foot, head, height)), isHead ? ZavMathPoint(30 - inside * head, 10, top - inside * head)
                                                           : ZavMathPoint(30 + inside * foot, 10, 20 + inside * foot));
    ASSERT_TRUE(ValueOf(*editor, Key::FilletRadius));
    ValueOf(*editor, Key::FilletRadius)->SetValue(isHead ? nextHead : nextFoot);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(ledge(nextFoot, nextHead, height)), 1e-3);
  }
}

// The outer round of the bend ends in the edge of a longer wall beside it, from where it cannot come off.
TEST_F(FeatureValues, OfABendBesideALongerWall) {
  const auto sheet = [&](double outer, double inner) {
    // Two plates of thickness 1. The wall beside them starts at a height of 1.9, exactly where the
    // outer round of radius 1.9 ends. The inner round has 1.9 - 1 = 0.9, so both have the same
    // centre line at y = 1.1, z = 1.9.
    const ZavBody* bend = scene.Joined(scene.Block({0, -5, 0}, {10, 3, 1}), scene.Block({0, 2, 0}, {10, 3, 10}));
    ZavBody* body = scene.Joined(bend, scene.Block({10, 2, 1.9}, {20, 3, 10}));
    return scene.Filleted(scene.Filleted(body, {{5, 3, 0}}, outer), {{5, 2, 1}}, inner);
  };
  // The middle of an arc of radius r lies r * (1 - sqrt(0.5)) from either side of its corner. The
  // places below use this for the outer edge at y = 3, z = 0 and for the inner one at y = 2, z =
  // 1.
  const double outwards = std::sqrt(0.5);
  const struct {
    ZavMathPoint at;
    double outer, inner;
  } cases[] = {{{5, 3 - 1.9 * (1 - outwards), 1.9 * (1 - outwards)}, 1.7, 0.9},
               {{5, 2 - 0.9 * (1 - outwards), 1 + 0.9 * (1 - outwards)}, 1.9, 1.1},
               {{5, 2 - 0.9 * (1 - outwards), 1 + 0.9 * (1 - outwards)}, 1.9, 0.6}};
  for (const auto& [at, outer, inner] : cases) {
    SCOPED_TRACE(testing::Message() << outer << " and " << inner);
    const auto editor = Edit(Recognised(sheet(1.9, 0.9)), at);
    ASSERT_TRUE(ValueOf(*editor, Key::FilletRadius));
    // An inner radius of still 0.9 marks the case in which the outer round is the one that is
    // edited. The other radius has to stay, as the expected sheet shows.
    ValueOf(*editor, Key::FilletRadius)->SetValue(inner == 0.9 ? outer : inner);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(sheet(outer, inner)), 1e-3);
  }
}

// All around a boss that is as high as its two rounds.
TEST_F(FeatureValues, OfRoundsBringTheWallOfABossBack) {
  const auto boss = [&](double head) {
    // Half the outline of the boss in the plane y = 20: the distance from its axis, and the height
    // above the plate, whose top is at 12.
    const auto at = [](double out, double up) { return gp_Pnt(30 + out, 20, 12 + up); };
    const auto arc = [](const gp_Pnt& from, const gp_Vec& along, const gp_Pnt& to) {
      return BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, along, to).Value()).Edge();
    };
    // The outline begins 1 below the top of the plate, so that the boss and the plate overlap when
    // they are joined. The arc from (10, 0) to (8, 2) is the round at the foot, with radius 2.
    BRepBuilderAPI_MakeWire half(BRepBuilderAPI_MakeEdge(at(0, -1), at(10, -1)),
                                 BRepBuilderAPI_MakeEdge(at(10, -1), at(10, 0)), arc(at(10, 0), -gp::DX(), at(8, 2)));
    // The boss is 5 high, with 2 for the foot and 3 for the head. At a head of 3 both ends of the
    // wall are the same point, from which no edge can be made, so it is left out.
    if (head < 3) half.Add(BRepBuilderAPI_MakeEdge(at(8, 2), at(8, 5 - head)));
    half.Add(arc(at(8, 5 - head), gp::DZ(), at(8 - head, 5)));
    half.Add(BRepBuilderAPI_MakeEdge(at(8 - head, 5), at(0, 5)));
    half.Add(BRepBuilderAPI_MakeEdge(at(0, 5), at(0, -1)));
    BRepPrimAPI_MakeRevol whole(BRepBuilderAPI_MakeFace(half.Wire()).Face(), gp_Ax1(at(0, 0), gp::DZ()));
    return scene.Joined(scene.Block(60, 40, 12), ZavBodyOf(scene.factory, whole.Shape()));
  };
  const double inside = 3 * (1 - std::sqrt(0.5));
  // The wall is at x = 30 + 8 and the top at z = 12 + 5, so this is the middle of the round at the
  // head.
  const auto editor = Edit(Recognised(boss(3)), {38 - inside, 20, 17 - inside});
  ValueOf(*editor, Key::FilletRadius)->SetValue(1);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(boss(1)), 1e-3);
}

// Its arc leaves both sides with a bend of a degree and a half, too much for a fillet.
TEST_F(FeatureValues, OfARoughCornerMakeItARoundProper) {
  // How far the middle of a true round of radius 3 lies from each side.
  const double inside = 3 - 3 * std::sqrt(0.5);
  const gp_Pnt corners[] = {{0, 0, 0}, {17, 0, 0}, {20, 3, 0}, {20, 10, 0}, {0, 10, 0}};
  // Pushed in by 0.02 both ways, so the arc through it is flatter than a true one: it keeps its
  // ends at 17 and at 3, but is not tangent to the sides there.
  const gp_Pnt middle(20 - inside - 0.02, inside + 0.02, 0);
  BRepBuilderAPI_MakeWire outline;
  // Goes around the corners and back to the first one through the remainder. Only the edge from
  // the second to the third corner is an arc.
  for (int i = 0; i < 5; ++i)
    outline.Add(i == 1 ? BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(corners[1], middle, corners[2]).Value())
                       : BRepBuilderAPI_MakeEdge(corners[i], corners[(i + 1) % 5]));
  ZavBody* plate =
      ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()), gp_Vec(0, 0, 2)).Shape());
  const auto editor = Edit(Recognised(plate), {middle.X(), middle.Y(), 1});
  // The corner is offered as a cylinder, not as a fillet, so its radius has another key than in
  // the tests around it.
  ASSERT_TRUE(ValueOf(*editor, Key::CylinderRadius));
  ValueOf(*editor, Key::CylinderRadius)->SetValue(2);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  // The plate is 20 * 10 * 2 = 400 with a sharp corner. A tangent round of radius 2 takes 2 * 2 *
  // 2 * (1 - pi / 4) from it, so the result must have lost its bends.
  EXPECT_NEAR(Volume(editor->GetResult()), 400 - 8 * (1 - pi / 4), 1e-3);
}

// The middle of a much smaller round is far from where it was.
TEST_F(FeatureValues, OfARoundMayChangeALot) {
  const auto rounded = [&](double radius) { return scene.Filleted(scene.Block(60, 40, 10), {{0, 0, 5}}, radius); };
  // From 5.2 to 0.4 the middle moves from 1.52 to 0.12 from each side, and from 1 to 20 it moves
  // from 0.29 to 5.86.
  for (const auto& [before, after] : {std::pair(5.2, 0.4), std::pair(1., 20.)}) {
    const double inside = before * (1 - std::sqrt(0.5));
    const auto editor = Edit(Recognised(rounded(before)), {inside, inside, 5});
    Value<ZavManifoldValue>(*editor, Key::FilletRadius)->SetValue(after);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_TRUE(IsValid(editor->GetResult()));
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(rounded(after)), 1e-3);
  }
}

TEST_F(FeatureValues, OfARoundMayPassTheOneThatItHad) {
  ZavBody* block = scene.Block(60, 40, 10);
  // The place is the corner that the round has cut off, 3 * (sqrt(2) - 1) = 1.24 away from the
  // round.
  const auto editor = Edit(Recognised(scene.Filleted(block, {{0, 0, 5}}, 3)), {0, 0, 5});
  // One editor runs three times. The second value is the radius that the body already has, so this
  // run must undo the first one, and the third goes past it to the other side.
  for (const double radius : {2., 3., 4.}) {
    Value<ZavManifoldValue>(*editor, Key::FilletRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0) << radius;
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(scene.Filleted(block, {{0, 0, 5}}, radius)), 1e-3);
  }
}

// Its pieces meet beyond the corner then, and leave a tip between them.
TEST_F(FeatureValues, OfABevelWiderThanTheRoundBelowReachAllOfIt) {
  struct Case {
    double radius, before, after;
  };
  // Bevels that are wider than the round get even wider or become narrower than it, and one that
  // is narrower becomes wider, so the limit is crossed both ways.
  for (const auto& [radius, before, after] : {Case{2, 3, 3.5}, {2, 3, 1}, {3, 3.5, 2}, {3, 2, 3.5}}) {
    // The upright is rounded first. The bevel is asked for on the long edge only and follows the
    // round, into which that edge runs smoothly.
    const auto bevelled = [&, round = radius](double width) {
      return scene.Chamfered(scene.Filleted(scene.Block(60, 40, 20), {{0, 0, 10}}, round), {{30, 0, 20}}, width);
    };
    const auto editor = Edit(Recognised(bevelled(before)), {30, before / 2, 20 - before / 2});
    // Both widths have to be set; with one alone the bevel would no longer be at 45 degrees, as
    // the expected one is.
    for (const int key : {Key::ChamferFirst, Key::ChamferSecond}) ValueOf(*editor, key)->SetValue(after);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(bevelled(after)), 1e-3) << radius << ": " << before;
  }
}

// It has cut the front off above a pocket, and leaves that again: none of it stands out over the mouth.
TEST_F(FeatureValues, OfABevelInTheMouthOfAPocketLeaveNoLip) {
  const auto bevelled = [&](double width) {
    // The pocket opens in the front between the heights 1 and 4. A bevel of 3 starts at a height
    // of 3 and so cuts into its mouth; one of 1 starts at 5, and a strip of the front must return
    // above the pocket.
    return scene.Cut(scene.Chamfered(scene.Block(12, 10, 6), {{6, 0, 6}}, width), scene.Block({4, -1, 1}, {9, 2, 4}));
  };
  // At x = 2 the bevel is whole, as the pocket begins at 4.
  const auto editor = Edit(Recognised(bevelled(3)), {2, 1.5, 4.5});
  for (const int key : {Key::ChamferFirst, Key::ChamferSecond}) ValueOf(*editor, key)->SetValue(1);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(bevelled(1)), 1e-6);
}

// The small face in which they meet gets as large as they need it.
TEST_F(FeatureValues, OfBevelsThatMeetInACorner) {
  const auto bevelled = [&](double width) {
    // The three edges that meet in the corner (60, 40, 30), bevelled in one step.
    return scene.Chamfered(scene.Block(60, 40, 30), {{60, 40, 15}, {60, 20, 30}, {30, 40, 30}}, width);
  };
  for (const double width : {1., 3.}) {
    ZavBody* block = Recognised(bevelled(2));
    const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, block);
    editor->SetDRepBehavior(&scene.behavior);
    ZavListPtrZavFace all;
    // With every face handed over, the editor offers the widths of all three bevels, and they
    // change in a single run. One after the other, they would pass through corners with unequal
    // widths.
    block->GetAllFaces(all);
    ASSERT_EQ(editor->RetrieveManifoldUpdaters(all), S_OK);
    ZavListPtrZavManifoldParameter parameters;
    editor->GetManifoldParameters(parameters);
    for (ZavManifoldParameter* each : parameters)
      if (each->GetKey() == Key::ChamferFirst || each->GetKey() == Key::ChamferSecond)
        each->GetAsValue()->SetValue(width);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(bevelled(width)), 1e-3);
    // The area is compared as well as the volume, since the corner is a small face that weighs
    // little in either.
    EXPECT_NEAR(Area(editor->GetResult()), Area(bevelled(width)), 1e-3);
  }
}

TEST_F(FeatureValues, OfABevelDontGrowWithTheSideThatMoves) {
  ZavBody* block = scene.Chamfered(scene.Block(100, 60, 40), {{50, 0, 40}}, 4);
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, block);
  editor->SetDRepBehavior(&scene.behavior);
  // The bevel and the top beside it are both taken, so that their values change in the same run.
  editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(block, {50, 2, 38}), FaceAt(block, {50, 30, 40})});
  for (const int key : {Key::ChamferFirst, Key::ChamferSecond}) ValueOf(*editor, key)->SetValue(6);
  ValueOf(*editor, Key::PlaneOffset)->SetValue(5);
  ASSERT_EQ(editor->Run(), 0);
  // The top rises from 40 to 45, which gives 100 * 60 * 45 = 270000. A bevel of 6 takes 100 * 6 *
  // 6 / 2 = 1800 from that; had it grown with the top, it would take more.
  EXPECT_NEAR(Volume(editor->GetResult()), 268200, 0.01);
}

// The edge beside a bevel goes with that when a wider one needs its room: it was a success that changed nothing.
TEST_F(FeatureValues, OfABevelThatLosesItsEdgeAreRefused) {
  ZavBody* block = scene.Cut(scene.Block(100, 60, 40), scene.Block({40, 20, 35}, {60, 40, 41}));
  // The rim of the pocket gets a bevel of 0.4 all around, so its outer border on the top runs at y
  // = 20 - 0.4 = 19.6, which is the edge chosen below.
  block = scene.Chamfered(block, {{50, 20, 40}, {50, 40, 40}, {40, 30, 40}, {60, 30, 40}}, 0.4);
  for (const double width : {0.3, 0.7}) {
    const auto chamfer =
        ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, block, {EdgeNear(block, {50, 19.6, 40})}, {},
                                     ZavDynChamfer_TwoLengths, width, width);
    chamfer->SetDRepBehavior(&scene.behavior);
    // Either outcome is accepted, but each must be whole: a success has to take material away, and
    // a failure must leave no result. Even the width of 0.3 would take about 0.03 * 20 = 0.6, well
    // above the limit of 0.1.
    if (chamfer->Run() == 0)
      EXPECT_LT(Volume(chamfer->GetResult()), Volume(block) - 0.1) << width;
    else
      EXPECT_EQ(chamfer->GetResult(), nullptr) << width;
  }
}

// Whatever was edited before: the length and the angle, not the length on the other side, are what the designer gave.
TEST_F(FeatureValues, OfABevelByLengthAndAngleAreThese) {
  ZavBody* block = Block(scene);
  // Two edges in one chamfer, each with a length of 6 and an angle of 30 degrees; the top is given
  // as the side they refer to.
  const auto chamfer = ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, block,
                                                    {EdgeNear(block, {50, 0, 40}), EdgeNear(block, {50, 60, 40})},
                                                    {FaceAt(block, {50, 30, 40})}, ZavDynChamfer_LengthAngle, 6, 30);
  chamfer->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(chamfer->Run(), 0);
  // The top rises by 5, so the full block is 270000 from here on, and the bevels now end at a
  // height of 45.
  const auto raise = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, chamfer->GetResult(),
                                                        {FaceAt(chamfer->GetResult(), {50, 50, 40})}, Up(5));
  raise->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(raise->Run(), 0);
  ZavBody* body = raise->GetResult();
  // A bevel of length a and angle w takes 100 * a * a * tan(w) / 2. At first 4 and 30 degrees take
  // 461.88, and the other bevel, still with 6, takes 1039.23, which leaves 268498.89. At 45
  // degrees the first one takes 800, and with 8 it takes 3200.
  const struct {
    double y;
    int key;
    double value, volume;
  } steps[] = {{1.5, Key::ChamferFirst, 4, 268498.890},
               {1.5, Key::ChamferSecond, 45, 268160.770},
               {1.5, Key::ChamferFirst, 8, 265760.770},
               {58.5, Key::ChamferFirst, 4, 266338.120}};  // built together with the other one
  for (const auto& [y, key, value, volume] : steps) {
    const auto editor = Edit(body, {50, y, 44});
    ASSERT_TRUE(ValueOf(*editor, key));
    ValueOf(*editor, key)->SetValue(value);
    ASSERT_EQ(editor->Run(), 0);
    // Every step goes on from the last result, so a value that was lost on the way would show in
    // the later volumes.
    body = editor->GetResult();
    EXPECT_NEAR(Volume(body), volume, 0.01);
  }
}

// Also when the chamfer came off for another edit and returned.
TEST_F(FeatureValues, OfAChamferStayOnTheirSides) {
  // The face given to the chamfer decides which side gets the first length: once the top, once the
  // front.
  for (const ZavMathPoint& side : {ZavMathPoint(50, 30, 40), ZavMathPoint(50, 0, 20)}) {
    ZavBody* block = Block(scene);
    const auto chamfer =
        ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, block, {EdgeNear(block, {50, 0, 40})},
                                     {FaceAt(block, side)}, ZavDynChamfer_TwoLengths, 3, 8);
    ASSERT_EQ(chamfer->Run(), 0);
    ZavBody* body = Recognised(chamfer->GetResult());
    const auto raise =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {50, 50, 40})}, Up(5));
    // The top rises with the chamfer on its border, so the chamfer has to be made anew at the
    // height of 45.
    raise->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(raise->Run(), 0);
    const bool onTop = side.GetZ() == 40;
    // With 3 on the top and 8 on the front, the middle is at y = 1.5 and z = 45 - 4 = 41. The
    // other way round it is at y = 4 and z = 45 - 1.5 = 43.5.
    const ZavMathPoint middle = onTop ? ZavMathPoint(50, 1.5, 41) : ZavMathPoint(50, 4, 43.5);
    const auto editor = Edit(raise->GetResult(), middle);
    EXPECT_NEAR(ValueOf(*editor, Key::ChamferFirst)->GetValue(), 3, 1e-6);
    ValueOf(*editor, Key::ChamferFirst)->SetValue(4);
    ASSERT_EQ(editor->Run(), 0);
    // The border of the chamfer on the top. With the first length there, it moves to 4; otherwise
    // that length is on the front and the border on the top stays at 8.
    const ZavMathPoint end = onTop ? ZavMathPoint(50, 4, 45) : ZavMathPoint(50, 8, 45);
    EXPECT_LE(EdgeNear(editor->GetResult(), end)->GetMiddlePoint().DistanceTo(end), 1e-6);
  }
}

// A fillet of one radius offers others along its way.
TEST_F(FeatureValues, LetAFilletVary) {
  ZavBody* body = Recognised(Rounded(scene));
  const auto expected = [&](const auto& radii) { return Volume(Varying(radii)); };
  // The place along the edge and the radius that it gets, then all radii that the result must
  // have. A value at an end leaves two of them, and one in the middle leaves three.
  const struct {
    double x, radius;
    std::vector<std::pair<double, double>> all;
  } cases[] = {{100, 8, {{0, 5}, {100, 8}}}, {50, 3, {{0, 5}, {50, 3}, {100, 5}}}};
  for (const auto& [x, wanted, all] : cases) {
    const auto editor = Edit(body, {50, 1.4, 38.6});
    ZavManifoldHValue* radius = RadiusAt(*editor, x);
    ASSERT_TRUE(radius);
    // The place is only offered so far: it does not count until it is switched on, which has to
    // happen along with setting the value.
    EXPECT_FALSE(radius->GetActive());
    radius->SetValue(wanted);
    radius->SetActive(true);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    ZavBody* result = editor->GetResult();
    EXPECT_NEAR(Volume(result), expected(all), 0.01);
    const auto next = Edit(result, {50, 1.4, 38.6});
    ASSERT_TRUE(RadiusAt(*next, x));
    EXPECT_TRUE(RadiusAt(*next, x)->GetActive());
    EXPECT_NEAR(RadiusAt(*next, x)->GetValue(), wanted, 1e-3);
    // Once the radii differ, there is no single value for the whole fillet any more.
    EXPECT_FALSE(ValueOf(*next, Key::FilletRadius));

    // An offset of the round changes all radii, and none of their places.
    std::vector<std::pair<double, double>> smaller = all;
    // The round is convex, so moving it outwards by 1 makes each radius smaller by 1: 5 and 8
    // become 4 and 7.
    for (auto& each : smaller) each.second -= 1;
    const auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, result,
                                                           {FaceAt(result, {50, 1.4, 38.6})}, 1.0);
    offset->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(offset->Run(), 0) << offset->GetLastErrorText();
    EXPECT_NEAR(Volume(offset->GetResult()), expected(smaller), 0.01);
  }
}

// One that was taken along by a move still has the radii that it was built with, and no more.
TEST_F(FeatureValues, OfAVaryingFilletFollowIt) {
  const auto first = Edit(Recognised(Rounded(scene)), {50, 1.4, 38.6});
  RadiusAt(*first, 100)->SetValue(8);
  RadiusAt(*first, 100)->SetActive(true);
  ASSERT_EQ(first->Run(), 0);
  EXPECT_FALSE(first->GetLastWarning()) << first->GetLastWarningText();
  ZavBody* varying = first->GetResult();
  const auto raise = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, varying,
                                                        {FaceAt(varying, {50, 50, 40})}, Up(5));
  raise->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(raise->Run(), 0);
  // Halfway between the radii 5 and 8 it is 6.5, whose middle is 6.5 * 0.293 = 1.9 from the front
  // and from the top, which is now at 45.
  const ZavMathPoint round(50, 1.9, 43.1);
  const auto next = Edit(raise->GetResult(), round);
  ZavListPtrZavManifoldParameter parameters;
  next->GetManifoldParameters(parameters);
  int active = 0;
  // Counts the radii along the way that are switched on. Places that are merely offered do not
  // count, so the two ends have to be left.
  for (const ZavManifoldParameter* each : parameters)
    if (each->GetAs<ZavManifoldHValue>() && each->GetActive()) ++active;
  EXPECT_EQ(active, 2);
  ZavMathPoint end;
  ASSERT_TRUE(RadiusAt(*next, 100) && RadiusAt(*next, 100)->GetHVertex()->GetPosition(end));
  // Zero means on the border of the face: the place of the radius must have risen with the fillet
  // and not stayed at the old height.
  EXPECT_EQ(FaceAt(raise->GetResult(), round)->Locate(end), 0) << end.GetY() << ", " << end.GetZ();
}

// All around a hole; the radius that it had stays on the far side.
TEST_F(FeatureValues, LetAClosedFilletVary) {
  ZavBody* plate = Recognised(scene.Filleted(Drilled(scene), {{50, 35, 10}, {50, 25, 10}}, 2));
  const ZavMathPoint rim(50 + 7 - std::sqrt(2), 30, 10 - 2 + std::sqrt(2));
  const auto editor = Edit(plate, rim);
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  ZavManifoldHValue* radius = nullptr;
  // Any place around the hole will do, and the last one offered is taken; the checks below follow
  // from where it turns out to be.
  for (ZavManifoldParameter* each : parameters)
    if (each->GetAsHValue()) radius = each->GetAsHValue();
  ASSERT_TRUE(radius);
  ZavMathPoint at;
  radius->GetHVertex()->GetPosition(at);
  radius->SetValue(1);
  radius->SetActive(true);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  const ZavBody* result = editor->GetResult();
  EXPECT_TRUE(IsValid(result));
  EXPECT_GT(Volume(result), Volume(plate));
  // A unit vector from the axis of the hole to that place, taken at its own height so that it
  // stays level.
  const ZavMathVector out = (at - ZavMathPoint(50, 30, at.GetZ())) / at.DistanceTo({50, 30, at.GetZ()});
  const ZavFace* top = FaceAt(result, {1, 1, 10});
  // Towards the place the radius is 1, opposite to it still 2. The top begins 5 plus the radius
  // from the axis, so 0.01 further out is on the face (-1) and 0.01 further in is off it (1).
  for (const auto& [side, wanted] : {std::pair{1, 1.0}, {-1, 2.0}}) {
    EXPECT_EQ(top->Locate(ZavMathPoint(50, 30, 10) + out * (side * (5.01 + wanted))), -1) << wanted;
    EXPECT_EQ(top->Locate(ZavMathPoint(50, 30, 10) + out * (side * (4.99 + wanted))), 1) << wanted;
  }
}

// The loop of edges begins elsewhere than the places are counted from.
TEST_F(FeatureValues, LetTheRimOfABoxVaryWhereItIsAskedTo) {
  const std::vector<EdgeAt> uprights{{0, 0, 15}, {90, 0, 15}, {0, 60, 15}, {90, 60, 15}};
  // The uprights come first. With them round, the rim is one smooth loop, and the fillet asked for
  // at a single edge runs all around.
  ZavBody* box = Recognised(scene.Filleted(scene.Filleted(scene.Block(90, 60, 30), uprights, 8), {{45, 0, 30}}, 3));
  int tried = 0;
  for (int i = 0; i < 6; i++) {
    // A new editor on the unchanged box for each place, so that just one radius differs each time.
    const auto editor = Edit(box, {45, 0.8787, 29.1213});
    ZavListPtrZavManifoldParameter parameters;
    editor->GetManifoldParameters(parameters);
    std::vector<ZavManifoldHValue*> radii;
    for (ZavManifoldParameter* each : parameters)
      if (each->GetAsHValue()) radii.push_back(each->GetAsHValue());
    ASSERT_EQ(radii.size(), 6u);
    ZavMathPoint at;
    radii[i]->GetHVertex()->GetPosition(at);
    if (at.GetX() < 15 || at.GetX() > 75) continue;  // beside the long sides it is easily measured
    SCOPED_TRACE(at.GetX());
    tried++;
    radii[i]->SetValue(5);
    radii[i]->SetActive(true);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    const ZavFace* top = FaceAt(editor->GetResult(), {45, 30, 30});
    // For a place on the far long side the distance is measured from y = 60 instead of y = 0.
    const auto within = [&](double y) { return ZavMathPoint(at.GetX(), at.GetY() < 30 ? y : 60 - y, 30); };
    // Beside a radius of 5 the top begins 5 from the side: at 4.95 the point is still off the
    // face, and at 5.05 it is on it.
    EXPECT_EQ(top->Locate(within(4.95)), 1);
    EXPECT_EQ(top->Locate(within(5.05)), -1);
  }
  // Places near the short sides were skipped, so this makes sure that enough of them were really
  // measured.
  EXPECT_GE(tried, 2);
}

TEST_F(FeatureValues, OfAFilletMayMeanItsWidth) {
  const auto editor = Edit(Recognised(Rounded(scene)), {50, 1.4, 38.6});
  // Only the meaning of the value changes, the number stays 5. As the width across a right angle,
  // this gives a radius of 5 / sqrt(2) = 3.54.
  Value<ZavManifoldIntValue>(*editor, Key::FilletRadiusType)->SetValue(ZavFilletRadiusType_Chord);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  const double radius = 5 / std::sqrt(2);
  EXPECT_NEAR(Volume(editor->GetResult()), 240000 - 100 * radius * radius * (1 - pi / 4), 0.01);

  const auto both = Edit(Recognised(Rounded(scene)), {50, 1.4, 38.6});
  Value<ZavManifoldIntValue>(*both, Key::FilletRadiusType)->SetValue(ZavFilletRadiusType_Chord);
  const auto again = Edit(editor->GetResult(), {50, 1, 39});
  // The first one changes the meaning and the value in one run; the second changes only the value
  // of a fillet that already goes by its width. Both must agree: a width of 8 has a squared radius
  // of 32, and 100 * 32 = 3200.
  for (ZavManifoldEditor* wider : {both.get(), again.get()}) {
    ValueOf(*wider, Key::FilletRadius)->SetValue(8);
    ASSERT_EQ(wider->Run(), 0) << wider->GetLastErrorText();
    EXPECT_NEAR(Volume(wider->GetResult()), 240000 - 3200 * (1 - pi / 4), 0.01);
  }
}

// Rounded and then leaned, a block is the same as leaned and then rounded.
TEST_F(FeatureValues, AFilletKeepsItsWidthAsASideLeans) {
  // Rounds the top edge at the given y with a width of 5 across. The checks here are EXPECT, as a
  // lambda that returns a body cannot use ASSERT.
  const auto rounded = [&](ZavBody* body, double y) {
    ZavDynFilletRadius five(5);
    auto* ribbon = new ZavDynEdgeFilletRibbon({EdgeNear(body, {50, y, 40})}, {&five});
    ribbon->SetFilletRadiusType(ZavFilletRadiusType_Chord);
    const auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, body);
    fillet->AppendRibbon(ribbon);
    fillet->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(fillet->Run(), 0) << fillet->GetLastErrorText();
    return fillet->GetResult();
  };
  const auto leaned = [&](ZavBody* body) {
    const auto draft = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {50, 0, 15})},
                                                      5 * ZavDegreeToRadian);
    // The bottom stays where it is, so the side turns about its lower edge.
    draft->SetNeutral(ZavListPtrZavFace{FaceAt(body, {50, 30, 0})});
    EXPECT_EQ(draft->Run(), 0) << draft->GetLastErrorText();
    return draft->GetResult();
  };
  // How far the upper edge has gone in at a height of 40, about 3.5; there the edge is found again
  // once the side leans. The angle at that edge is no longer a right one, so a fillet that kept
  // its radius would change its width.
  const double top = 40 * std::tan(5 * ZavDegreeToRadian);
  EXPECT_NEAR(Volume(leaned(rounded(scene.Block(100, 60, 40), 0))),
              Volume(rounded(leaned(scene.Block(100, 60, 40)), top)), 0.01);
}

TEST_F(FeatureValues, TheRimOfAPastedStampGetsWiderAlone) {
  ZavBody* plate = scene.Block(100, 60, 10);
  // Only the round top of the cylinder is taken, as a body of a single face at a height of 16.
  ZavBody* disc = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(scene.Cylinder(50, 30, 12, 16), {50, 30, 16})});
  const auto stamp =
      ZavCreateRiloShapeAdvancedStampOpe(&scene.factory, &scene.topData, disc, 1.5, true, {0, 0, 1}, 0, 6);
  ASSERT_EQ(stamp->Run(), 0);
  constexpr int Protrusion = 2;
  const auto paste = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, stamp->GetResult(), plate,
                                                        ZavMathTransformation(), Protrusion);
  ASSERT_EQ(paste->Run(), 0);
  // The middle of the round rim of 1.5 at the top of the pad, whose wall is 12 from the axis.
  const auto editor =
      Edit(paste->GetResult(), {50, 30 + 12 - 1.5 * (1 - std::sqrt(0.5)), 16 - 1.5 * (1 - std::sqrt(0.5))});
  ValueOf(*editor, Key::FilletRadius)->SetValue(2.5);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  ZavBody* pad = scene.Joined(plate, scene.Cylinder(50, 30, 12, 16));
  // The expected pad has the wider round at its top alone and a sharp foot on the plate. The rim
  // is named at two opposite points, so that both halves are covered.
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(scene.Filleted(pad, {{50, 42, 16}, {50, 18, 16}}, 2.5)), 0.01);
}

TEST_F(FeatureValues, OfARoundedCornerTakeTheRimAroundItAlong) {
  const auto cornerOf = [&](double radius) {
    // The upright is rounded first, so that the rim of radius 1 runs on around it. A larger corner
    // must carry that rim along a wider arc.
    return scene.Filleted(scene.Filleted(scene.Block(100, 60, 40), {{0, 0, 20}}, radius), {{50, 0, 40}}, 1);
  };
  const auto editor = Edit(Recognised(cornerOf(5)), {1.464, 1.464, 20});
  EXPECT_EQ(ValueOf(*editor, Key::FilletRadius)->SetValue(8), S_OK);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(cornerOf(8)), 0.01);
  // The same volume could still hide leftover slivers, which the number of faces would show.
  EXPECT_EQ(FaceCount(editor->GetResult()), FaceCount(cornerOf(8)));
}

// The place of a radius may be given as a share of the way or as a length; the other one follows, here and in the
// mirror.
TEST_F(FeatureValues, OfAPlaceAlongAFilletAgree) {
  constexpr double Rough = 0.2;  // its border bends where it varies, and is a little longer than the edge was
  ZavBody* body = Recognised(scene.Filleted(Block(scene), {{50, 0, 40}, {50, 60, 40}}, 5));
  ZavWumBaseServices services;
  // The plane lies halfway between the two rounded edges at y = 0 and y = 60, so each fillet is
  // the mirror image of the other.
  services.AppendMirrorPlane(ZavMathPlane({0, 30, 0}, {0, 1, 0}));
  const auto edit = [&] {
    auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
    editor->SetDRepBehavior(&scene.behavior);
    editor->SetWumBaseServices(&services);
    // Only the fillet at the front is handed over; the one at the back has to follow through the
    // plane.
    editor->RetrieveManifoldUpdaters({body->GetLiveBody()->GetCellManifold(FaceAt(body, {50, 1.4, 38.6}))});
    return editor;
  };
  const auto vary = edit();
  // Gives both fillets a place in the middle, which the second editor then moves.
  RadiusAt(*vary, 50)->SetValue(3);
  RadiusAt(*vary, 50)->SetActive(true);
  ASSERT_EQ(vary->Run(), 0);
  body = vary->GetResult();

  const auto editor = edit();
  ValueOf(*editor, Key::FilletLocalDistance)->SetValue(40);
  // Lets the other value follow at once, without a run. On a length of 100, a distance of 40 is a
  // share of 0.4, so the tolerance for the share is a hundredth of that for the length.
  editor->UpdateParameters();
  EXPECT_NEAR(ValueOf(*editor, Key::FilletLocalRatio)->GetValue(), 0.4, Rough / 100);
  ValueOf(*editor, Key::FilletLocalRatio)->SetValue(0.3);
  editor->UpdateParameters();
  EXPECT_NEAR(ValueOf(*editor, Key::FilletLocalDistance)->GetValue(), 30, Rough);
  // Set last and not updated by hand, so the run itself must take the distance of 20 and not the
  // share of 0.3 from before.
  ValueOf(*editor, Key::FilletLocalDistance)->SetValue(20);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  const double block = Volume(Block(scene)), one = Volume(Varying({{0, 5}, {20, 3}, {100, 5}}));
  // A single varying fillet takes away the difference between the full block and one of them; with
  // the mirror image it is twice that.
  EXPECT_NEAR(Volume(editor->GetResult()), block - 2 * (block - one), Rough);
}
