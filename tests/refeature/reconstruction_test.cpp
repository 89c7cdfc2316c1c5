// From a plain solid to its feature tree: what it is made of, and that it rebuilds the solid.

#include "Reconstruction.h"

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <TopExp_Explorer.hxx>
#include <algorithm>
#include <gp_Elips.hxx>
#include <gp_Pln.hxx>
#include <numbers>
#include <sstream>

#include "FeatureTrees.h"
#include "ScrewKernel.h"
#include "SewKernel.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldHoleNavigatorInterface.h"
#include "ZavHoxOutput.h"
#include "ZavHoxRefeatureImpl.h"
#include "ZavMathTransformation.h"
#include "ZavRefeatureRecognition.h"

// For each solid the table gives its faces, volume and tree. Faces and volume are checked first:
// they show that the solid itself is what the case describes before recognition is judged.
TEST_F(Reconstruction, FindsTheShortestWayToBuildASolid) {
  ZavBody* pocketed = Without(Block(), {30, 20, 30}, {70, 40, 50});
  // The tool sticks out by 1 on both sides, so the slot is open at both ends: 20 * 60 * 10 = 12000
  // less than the block.
  ZavBody* slotted = Without(Block(), {40, -1, 30}, {60, 61, 50});
  // What lies around a cone that narrows from radius 30 at height 20 to 15 at height 30. Cutting
  // it from the bar below leaves the turned bevel of a nut.
  ZavBody* aroundEnd = scene.Cut(scene.Block({-30, -30, 20}, {30, 30, 30}), scene.Cone(0, 0, 30, 15, 10, 20));
  // The bevel bites deepest at the corners, about 22.6 from the axis, where it begins near height
  // 24.9. At the middle of a side, 16 from the axis, it begins near 29.3.
  ZavBody* nut = scene.Cut(scene.Block({-16, -16, 0}, {16, 16, 30}), aroundEnd);
  // Lies wholly inside the block and leaves a hollow with no opening: 240000 - 4188.79 =
  // 235811.21.
  ZavBody* ball = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(gp_Pnt(50, 30, 20), 10).Shape());
  // Features are listed in the order in which they are built. Volumes can be checked by hand: the
  // counterbore takes 750 * pi below and 1000 * pi above, which leaves 234502.213.
  const struct {
    const char* name;
    ZavBody* solid;
    int faces;
    double volume;
    const char* features;
  } cases[] = {
      {"block", Block(), 6, 240000, "extrude+"},
      {"pocket", pocketed, 11, 232000, "extrude+ extrude-"},
      {"through hole", scene.Drilled(Block(), {{50, 30, 10}}), 8, 227433.629, "extrude+ hole"},
      {"pocket and hole", scene.Drilled(pocketed, {{15, 30, 5}}), 13, 228858.407, "extrude+ extrude- hole"},
      {"drilled foil", scene.Drilled(scene.Block(200, 120, 0.02), {{50, 30, 20}}), 8, 454.867, "extrude+ hole"},
      {"ball in a block", scene.Cut(Block(), ball), 8, 235811.21, "extrude+ revolve-"},
      {"bracket", scene.Joined(scene.Block(100, 60, 10), scene.Block({0, 0, 10}, {10, 60, 40})), 8, 78000, "extrude+"},
      {"slot", slotted, 10, 228000, "extrude+"},
      {"crossing slots", Without(slotted, {-1, 25, 30}, {101, 35, 50}), 18, 220000, "extrude+ extrude-"},
      {"step at a corner", Without(Block(), {70, 40, 25}, {101, 61, 41}), 9, 231000, "extrude+ extrude-"},
      {"bevelled end of a nut", nut, 8, Volume(nut), "extrude+ revolve-"},
      {"stepped shaft", Shaft({{20, 50}, {10, 30}}), 7, 72256.631, "revolve+"},
      {"cylinder", Shaft({{10, 40}}), 4, 12566.371, "extrude+"},
      {"counterbore", scene.Cut(scene.Drilled(Block(), {{50, 30, 5}}), scene.Cylinder(50, 30, 10, 15, 30)), 11,
       234502.213, "extrude+ hole"},
      {"boss", scene.Joined(scene.Block(100, 60, 10), scene.Cylinder(50, 30, 15, 15, 10)), 9, 70602.875,
       "extrude+ extrude+"},
      {"upright edges rounded", scene.Filleted(Block(), {{0, 0, 20}, {100, 0, 20}, {100, 60, 20}, {0, 60, 20}}, 5), 10,
       239141.593, "extrude+"},
      {"one top edge rounded", scene.Filleted(Block(), {{50, 0, 40}}, 5), 7, 239463.495, "extrude+"},
      {"half shaft", Without(Shaft({{20, 50}}), {-30, -30, -1}, {30, 0, 51}), 4, 31415.927, "extrude+"},
      {"grooved shaft", Shaft({{20, 20}, {15, 10}, {20, 20}}), 10, 57334.066, "revolve+"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    // A solid made wrongly ends the test here, as what is recognized of it would mean nothing.
    ASSERT_EQ(FaceCount(one.solid), one.faces);
    ASSERT_NEAR(Volume(one.solid), one.volume, 0.01);
    const TreeMatch match = MatchTree(scene, one.solid);
    // Kinds, signs and order all have to agree. The error below then shows that the sizes are
    // right as well, which the text does not tell.
    EXPECT_EQ(match.features, one.features);
    EXPECT_LT(match.error, Exact);
    EXPECT_EQ(match.uncovered, 0);
    EXPECT_EQ(match.twice, 0);
  }
}

// Parts that no block was milled into: cut from a shaft, with slanted sides, with bosses around which material was
// taken away.
TEST_F(Reconstruction, BuildsWhatIsNoPlainBlock) {
  // A head of radius 20 and a shank of radius 10. The slot is 4 wide and, though its tool begins
  // at -1, 4 deep.
  ZavBody* slotted = Without(Shaft({{20, 10}, {10, 40}}), {-30, -2, -1}, {30, 2, 4});
  ZavBody* bevelled = scene.Chamfered(Block(), {{50, 0, 40}, {50, 60, 40}, {0, 30, 40}, {100, 30, 40}}, 6);
  ZavBody* board = scene.Joined(scene.Block(100, 60, 2), scene.Block({0, 20, 2}, {15, 40, 12}));  // flush with a side
  // Three more blocks in a row, 10 long with gaps of 10 between them. With the plate and the
  // taller one this makes the five pads expected.
  for (double x : {30, 50, 70}) board = scene.Joined(board, scene.Block({x, 20, 2}, {x + 10, 40, 6}));
  ZavBody* nose = Turned(scene.Joined(scene.Cylinder(0, 0, 10, 30), scene.Cone(0, 0, 10, 5, 10, 30)),
                         {{0, 0, 0}, {0, 1, 0}}, std::numbers::pi / 2);  // along x
  // The tool's lower side turns about the line at x = 0 and height 30, so the top falls from 30
  // there to about 9.7 at x = 100. The post added in the table stands at the high end.
  ZavBody* ramp = scene.Cut(scene.Block(100, 60, 60),
                            Turned(scene.Block({-100, -100, 30}, {200, 100, 200}), {{0, 0, 30}, {0, 1, 0}}, 0.2));
  // The boss begins at height 0, on the axis of the lying shaft, not on its surface. Hence there
  // is no gap where the round side falls away.
  ZavBody* tee = scene.Joined(Lying(18, 90), scene.Cylinder(45, 0, 14, 40));
  ZavBody* corner = scene.Joined(scene.Block(80, 50, 8), scene.Block(8, 50, 60));
  // The same body serves as tool here and as boss in the table, so pocket and boss have the same
  // leaning sides.
  ZavBody* sunk = scene.Cut(scene.Block({-50, -30, 0}, {50, 30, 20}), Drafted());
  // Fits into the corner of the two walls, which are 8 thick. Its top falls from 45 at the wall to
  // about 9.6 at x = 50, so the rib ends with a small face above the plate and not in a sharp
  // edge.
  ZavBody* rib = scene.Cut(scene.Block({8, 22, 8}, {50, 28, 45}),
                           Turned(scene.Block({-100, 0, 45}, {100, 50, 200}), {{8, 0, 45}, {0, 1, 0}}, 0.7));
  // The neck touches the top of each rib and parts it.
  ZavBody* stay = scene.Cut(scene.Block({12, -1.5, 5}, {30, 1.5, 18}),
                            Turned(scene.Block({-99, -50, 18}, {99, 50, 200}), {{14, 0, 18}, {0, 1, 0}}, 0.98));
  // The bore of radius 10 is drilled before the ribs are added. These begin at 12 from the axis,
  // between bore and outside of the neck, and so do not reach into it.
  ZavBody* stayed = scene.Drilled(Shaft({{30, 6}, {14, 24}}), {{0, 0, 10}});
  // The ribs stand a third of a turn apart. They begin inside both flange and neck and so join
  // them without a gap.
  for (int i = 0; i < 3; ++i)
    stayed = scene.Joined(stayed, Turned(stay, {{0, 0, 0}, {0, 0, 1}}, i * 2 * std::numbers::pi / 3));
  // The web is 24 wide at one end and 14 at the other, at heights 5 to 15. The round ends go from
  // 0 to 20, so it meets their sides and not their flat faces.
  const TopoDS_Wire narrowing = BRepBuilderAPI_MakePolygon({0, -12, 5}, {80, -7, 5}, {80, 7, 5}, {0, 12, 5}, true);
  ZavBody* web = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(narrowing), gp_Vec(0, 0, 10)));
  ZavBody* lever = scene.Joined(scene.Joined(scene.Cylinder(0, 0, 18, 20), web), scene.Cylinder(80, 0, 14, 20));
  // Some cases differ from each other in one detail, such as a bore or a notch, to show that the
  // features they share are still told alike.
  const struct {
    const char* name;
    ZavBody* solid;
    const char* features;
  } cases[] = {
      {"lever whose web gets narrower", lever, "extrude+ extrude+ extrude+"},
      {"foot of a lying shaft, flush with its end", scene.Joined(nose, scene.Block({0, -2.5, -10.5}, {15, 2.5, -5})),
       "revolve+ extrude+"},
      {"cross-drilled shaft",
       scene.Cut(Shaft({{20, 60}}), Turned(scene.Cylinder(0, 0, 5, 60), {{0, 0, 30}, {0, 1, 0}}, std::numbers::pi / 2)),
       "extrude+ hole"},
      {"screw", slotted, "revolve+ extrude-"},
      {"flange", scene.Drilled(Shaft({{50, 10}, {20, 30}}), {{0, 0, 12}, {35, 0, 4}, {-35, 0, 4}}),
       "revolve+ hole hole hole"},
      {"flat that goes down to a wider step",
       Without(Shaft({{18, 20}, {27, 20}, {21, 20}}), {10, -30, 20}, {30, 30, 61}), "revolve+ extrude-"},
      {"part of a shaft", Without(Shaft({{20, 50}, {10, 30}}), {0, -30, -1}, {30, 0, 90}), "extrude+ extrude-"},
      {"island in a pocket",
       scene.Joined(Without(Block(), {20, 10, 25}, {80, 50, 41}), scene.Block({40, 25, 25}, {60, 35, 50})),
       "extrude+ extrude- extrude+"},
      {"dimple in a side",
       scene.Cut(Block(), ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(gp_Pnt(104, 30, 20), 10).Shape())),
       "extrude+ revolve-"},
      {"conical hole", scene.Cut(Block(), scene.Cone(50, 30, 5, 10, 40)), "extrude+ hole"},
      {"bevelled block", bevelled, "extrude+ extrude- extrude- extrude- extrude-"},
      {"board", board, "extrude+ extrude+ extrude+ extrude+ extrude+"},
      {"post at the corner of a ramp", scene.Joined(ramp, scene.Block(20, 20, 60)), "extrude+ extrude+"},
      {"post on a slanted block", PostOnSlantedBlock(), "extrude+ split extrude+"},
      {"boss on a shaft", tee, "extrude+ extrude+"},
      {"bored boss on a bored shaft", scene.Cut(scene.Cut(tee, Lying(11, 92, -1)), scene.Cylinder(45, 0, 8, 60)),
       "extrude+ extrude+ hole hole"},
      {"rib in a corner", scene.Joined(corner, rib), "extrude+ extrude+"},
      {"ribs around a neck", stayed, "extrude+ extrude+ hole extrude+ extrude+ extrude+"},
      {"tray with a notch in its wall", Without(Without(Block(), {4, 4, 4}, {96, 56, 41}), {-1, 25, 34}, {5, 35, 41}),
       "extrude+ extrude- extrude-"},
      {"vase", Vase(), "revolve+"},
      {"bored vase that is nearly a ring", scene.Drilled(Vase({{20, 0, 0}, {14, 0, 20}, {10, 0, 40}}), {{0, 0, 4}}),
       "revolve+ hole"},
      {"bored vase", scene.Drilled(Vase(), {{0, 0, 5}}), "revolve+ hole"},
      {"boss with leaning sides", scene.Joined(scene.Block({-50, -30, -20}, {50, 30, 0}), Drafted()),
       "extrude+ drafted+"},
      {"pocket with leaning sides", sunk, "extrude+ drafted-"},
      {"rib across a pocket with leaning sides", scene.Joined(sunk, scene.Block({-22, -1, 5}, {22, 1, 12})),
       "extrude+ drafted- extrude+"},
      {"notch into a pocket with leaning sides", Without(sunk, {5, -31, -1}, {12, 0, 4}), "extrude+ drafted- extrude-"},
      {"boss with leaning sides at the edge", scene.Joined(scene.Block({-50, -15, -20}, {50, 30, 0}), Drafted()),
       "extrude+ drafted+"},
      {"body with leaning sides", Drafted(), "drafted+"},
      {"boss whose sides lean by two angles", scene.Joined(scene.Block({-50, -30, -20}, {50, 30, 0}), Drafted(1)),
       "extrude+ extrude+ extrude- extrude- extrude- extrude-"},
  };
  for (const auto& one : cases) ExpectTree(one.name, one.solid, one.features);
}

// Small steps take off, or put on, what the sides of a solid have left of something turned, and what rounds and bevels
// all around a face have.
TEST_F(Reconstruction, EndsWithSmallSteps) {
  // The sides are 10 from the axis and the edges about 14.1, so a turned cut between these two
  // distances takes something off the edges and leaves the sides.
  ZavBody* bar = scene.Block({-10, -10, 0}, {10, 10, 40});
  // Gives what of a wide box between two heights lies outside a core. Cutting this from a solid
  // turns it down to the core there. The box reaches 30 each way and has to be wider than the
  // solid.
  const auto around = [&](ZavBody* core, double from, double to) {
    return scene.Cut(scene.Block({-30, -30, from}, {30, 30, to}), core);
  };
  // The cone goes from radius 22 at height 30 to 12 at 40. It meets the edges of the bar, at 14.1,
  // near height 37.9 and never reaches the sides at 10, so small pieces of the corners are all
  // that goes.
  ZavBody* pointed = scene.Cut(bar, around(scene.Cone(0, 0, 22, 12, 10, 30), 30, 41));
  ZavBody* plate = scene.Filleted(Block(), {{0, 0, 20}, {100, 0, 20}, {100, 60, 20}, {0, 60, 20}}, 10);
  const ZavBody* ribs = Turned(scene.Block({-29, -2, 14.6}, {29, 2, 15.4}), {{0, 0, 15}, {1, 0, 0}}, 0.85);
  // The leaning ribs reach 29 from the axis. Cutting what is outside radius 28 gives them round
  // ends, which is the "revolve-" that the tree ends with.
  ZavBody* ribbed =
      scene.Joined(scene.Cylinder(0, 0, 14, 36), scene.Cut(ribs, around(scene.Cylinder(0, 0, 28, 36), 0, 36)));
  // Two crossed plates, 4 thick and 50 long, make four ribs around a shaft. In the table their
  // upper ends are turned down by a cone.
  ZavBody* star = scene.Joined(scene.Block({-25, -2, 5}, {25, 2, 35}), scene.Block({-2, -25, 5}, {2, 25, 35}));
  // The square opening is 16 wide and goes from height 10 past the top at 30, so the socket has a
  // floor.
  ZavBody* socket = scene.Cut(scene.Cylinder(0, 0, 20, 30), scene.Block({-8, -8, 10}, {8, 8, 31}));
  // A ring of radius 15 with a conical opening that widens from 6 to 10. The corners of the square
  // socket are about 11.3 from the axis, so the ring fills them and otherwise lies within the
  // wall.
  ZavBody* funnel = scene.Cut(scene.Cylinder(0, 0, 15, 6, 18), scene.Cone(0, 0, 6, 10, 6, 18));
  // Takes a quarter of the block right through, which leaves an L with one inner corner. The
  // bevels and rounds in the table meet there.
  ZavBody* angle = Without(Block(), {50, 30, -1}, {101, 61, 41});
  const gp_Pnt centre(0, 0, -60);
  // Two balls about a centre at height -60: the outer one peaks at height 40, the inner one at 20.
  // Cut one after the other, they leave a plate that is 20 thick in the middle.
  const ZavBody *ball = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(centre, 100).Shape()),
                *within = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(centre, 80).Shape());
  // What is above 10 and outside the ball is taken off. At the corners of the block, about 56.6
  // from the axis, the ball still has a height of about 22.5, so the round top covers the whole
  // block.
  ZavBody* domed =
      scene.Cut(scene.Block({-40, -40, 0}, {40, 40, 60}), scene.Cut(scene.Block({-50, -50, 10}, {50, 50, 70}), ball));
  // Four corners, of which the innermost at 10 and the outermost at 20 both lie at height 4.
  // Turned about the axis, these become the two rims, with slanted faces and no cylinder between
  // them.
  BRepBuilderAPI_MakePolygon section({10, 0, 4}, {14, 0, 0}, {20, 0, 4}, {14, 0, 12}, true);
  const TopoDS_Shape ring = BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(section.Wire()), gp::OZ());
  const auto headWithPocket = [&](double angle) {  // which cuts off more of one half of the ball
    ZavBody* half = scene.Cut(ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(20).Shape()),
                              scene.Block({-30, -30, -30}, {30, 30, 0}));
    return scene.Cut(half, Turned(scene.Block({-4, -3, 10}, {7, 8, 30}), {{0, 0, 0}, {0, 0, 1}}, angle));
  };
  // The turned steps come last in these trees: first the body as its plain faces tell it, then
  // what a revolution takes off or adds.
  const struct {
    const char* name;
    ZavBody* solid;
    const char* features;
  } cases[] = {
      {"ball with a pocket", headWithPocket(3.64), "revolve+ extrude-"},
      {"ball with a pocket elsewhere", headWithPocket(5), "revolve+ extrude-"},
      {"ribbed shaft with a turned end",
       scene.Joined(scene.Cylinder(0, 0, 10, 40), scene.Cut(star, around(scene.Cone(0, 0, 24, 12, 12, 25), 25, 36))),
       "extrude+ extrude+ revolve-"},
      {"socket with a funnel in it", scene.Joined(socket, funnel), "extrude+ extrude- revolve+"},
      {"bar with turned ends", scene.Cut(pointed, around(scene.Cone(0, 0, 9, 19, 10), -1, 10)),
       "extrude+ revolve- revolve-"},
      {"shaft with turned ribs", ribbed, "extrude+ extrude+ extrude+ revolve-"},
      {"ring between two sharp rims", ZavBodyOf(scene.factory, ring), "revolve+"},
      {"ring around a bar", scene.Joined(bar, scene.Cylinder(0, 0, 12, 10, 15)), "extrude+ revolve+"},
      {"rounded top", scene.Filleted(Block(), {{50, 0, 40}, {50, 60, 40}, {0, 30, 40}, {100, 30, 40}}, 5),
       "extrude+ fillet"},
      {"round corners, bevelled top", scene.Chamfered(plate, {{50, 0, 40}}, 3),
       "extrude+ revolve- revolve- revolve- revolve- extrude- extrude- extrude- extrude-"},
      {"bevelled mouth of a socket", scene.Chamfered(socket, {{8, 0, 30}, {-8, 0, 30}, {0, 8, 30}, {0, -8, 30}}, 1),
       "revolve+ drafted- extrude-"},
      {"bevels that meet in an inner corner", scene.Chamfered(angle, {{50, 45, 40}, {75, 30, 40}}, 3),
       "extrude+ extrude- extrude- extrude-"},
      {"rounds that meet in an inner corner", scene.Filleted(angle, {{50, 45, 40}, {75, 30, 40}}, 3),
       "extrude+ fillet"},
      {"domed top", domed, "extrude+ revolve-"},
      {"dished plate with a hole", scene.Cut(scene.Cut(domed, within), scene.Cylinder(0, 0, 8, 60)),
       "extrude+ hole revolve- revolve-"},
  };
  for (const auto& one : cases) ExpectTree(one.name, one.solid, one.features);
}

// Each in one piece, with its depth from where the drill begins, whatever it runs through.
TEST_F(Reconstruction, DrillsHolesInOneGo) {
  // Makes an upright cylinder and lays it down along the given way, at height 20. Its length is
  // the difference of the two limits: from -50 to 50 it is 100 long and sticks out of the block at
  // both ends.
  const auto along = [&](const ZavMathVector& way, double radius, double from, double to) {  // through the middle
    // The axis to turn about is square to both the way and the vertical. The way therefore has to
    // be level, as the cross product of an upright one with z has no direction.
    const ZavMathLine aside({0, 0, 20}, way.Cross(ZavMathVector(0, 0, 1)));
    return Turned(scene.Cylinder(0, 0, radius, to - from, 20 - to), aside, -std::numbers::pi / 2);
  };
  const ZavMathVector x(1, 0, 0), y(0, 1, 0);
  // Measures 80 along x, 50 along y and 40 in height. Holes that run through have one of these as
  // their depth.
  ZavBody* block = scene.Block({-40, -25, 0}, {40, 25, 40});
  ZavBody* bored = scene.Cut(block, along(x, 8, -50, 50));
  ZavBody* shaft = along(x, 20, -50, 50);
  // The gap is 16 wide and open at the top. A hole along y goes through both legs and has to be
  // told once, as 50 deep, with the gap counted in.
  ZavBody* clevis = Without(block, {-41, -8, 10}, {41, 8, 41});
  // A depth runs from where the drill enters to its tip. With the tip at 19 in a block 40 high,
  // the table says 21; a cylinder that ends at 25 with a cone below it does not count as 15.
  const struct {
    const char* name;
    ZavBody* solid;
    const char* holes;  // diameters and depths
  } cases[] = {
      {"blind hole in a shaft with a step", scene.Cut(Shaft({{30, 10}, {15, 30}}), scene.Cylinder(0, 0, 5, 30, 20)),
       "10x20"},
      {"two that cross, as wide", scene.Cut(scene.Cut(block, along(x, 5, -50, 50)), along(y, 5, -50, 50)),
       "10x80 10x50"},
      {"narrower one across another", scene.Cut(bored, along(y, 4, -50, 50)), "16x80 8x50"},
      {"down to the middle of another", scene.Cut(bored, scene.Cylinder(0, 0, 4, 30, 20)), "16x80 8x20"},
      {"touching the side of another", scene.Cut(bored, scene.Cylinder(0, 4, 4, 80, -20)), "16x80 8x40"},
      {"with its tip in another",
       scene.Cut(scene.Cut(block, along(x, 3, -50, 50)),
                 scene.Joined(scene.Cylinder(0, 0, 7, 30, 25), scene.Cone(0, 0, 0, 7, 6, 19))),
       "6x80 14x21"},
      {"its tip in the far wall of another",
       scene.Cut(bored, scene.Joined(scene.Cylinder(0, 0, 4, 40, 13), scene.Cone(0, 0, 0, 4, 3, 10))), "16x80 8x30"},
      {"two that end in each other", scene.Cut(scene.Cut(block, along(x, 5, -50, 7)), scene.Cylinder(0, 0, 5, 30, 13)),
       "10x47 10x27"},
      {"across a shaft", scene.Cut(shaft, scene.Cylinder(0, 0, 4, 80, -20)), "8x40"},
      {"across a shaft, with a step",
       scene.Cut(scene.Cut(shaft, scene.Cylinder(0, 0, 4, 80, -20)), scene.Cylinder(0, 0, 7, 30, 34)), "8x40"},
      {"both legs of a clevis", scene.Cut(clevis, along(y, 5, -50, 50)), "10x50"},
      {"with a groove inside", scene.Cut(bored, scene.Cut(along(x, 9, 10, 13), along(x, 6, 0, 20))), "16x80"},
      {"for a taper pin, which has no one diameter",
       scene.Cut(block,
                 ZavBodyOf(scene.factory, BRepPrimAPI_MakeCone(gp_Ax2({0, 0, 0}, {0, 0, 1}), 5, 5.4, 40).Shape())),
       "0x40"},
      {"beginning on both levels of a step", scene.Drilled(Without(block, {0, -26, 20}, {41, 26, 41}), {{0, 0, 5}}),
       "10x40"},
      {"into the bevel of a border", scene.Drilled(scene.Chamfered(block, {{40, 0, 40}}, 2), {{35, 0, 4}}), "8x40"},
      {"into a ball",
       scene.Cut(ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(20).Shape()), scene.Cylinder(0, 0, 4, 25, 5)), "8x15"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, one.solid));
    ASSERT_EQ(op->Run(), 0);
    // Numbers are written with the stream's usual six digits, so tiny deviations vanish and
    // 9.9999999 reads as 10.
    std::ostringstream holes;
    // Features other than holes give null here and are passed over. The holes keep the order of
    // the tree, which the expected text relies on.
    for (ZavIPJexFeature* feature : FeaturesOf(*op))
      if (auto* hole = feature->GetAsDigitizationHole()) {
        double diameter = 0, depth = 0;
        hole->GetHoleNavigator()->GetDiameterAndDepth(diameter, depth);
        holes << (holes.str().empty() ? "" : " ") << diameter << "x" << depth;
      }
    EXPECT_EQ(holes.str(), one.holes);
    // Compares the tree of the operation that has just run, without running recognition again. The
    // holes listed and the body rebuilt thus come from the same tree.
    const TreeMatch match = Compare(one.solid, *op);
    EXPECT_LT(match.error, Exact);
    EXPECT_FALSE(match.isOther);
  }
}

// First the features as if there were no rounds, which follow as they were made: each over those before it.
TEST_F(Reconstruction, TellsDraftsBetweenRoundedEdges) {
  // Boss and pocket are made with one body, so the corner points below fit the edges of both.
  ZavBody* boss = scene.Joined(scene.Block({-50, -30, -20}, {50, 30, 0}), Drafted());
  ZavBody* pocket = scene.Cut(scene.Block({-50, -30, 0}, {50, 30, 20}), Drafted());
  const std::vector<EdgeAt> corners{{-19, -14, 5}, {19, -14, 5}, {-19, 14, 5}, {19, 14, 5}};
  // The corners are rounded here, the top only in the last case. These two steps are what the
  // expected tree shows as two fillets following each other.
  ZavBody* round = scene.Filleted(Drafted(), corners, 5);
  ExpectTree("corners of a boss", scene.Filleted(boss, corners, 5), "extrude+ drafted+ fillet");
  ExpectTree("corners of a pocket", scene.Filleted(pocket, corners, 5), "extrude+ drafted- fillet");
  ExpectTree("foot of a boss", scene.Filleted(boss, {{-20, 0, 0}, {20, 0, 0}, {0, -15, 0}, {0, 15, 0}}, 1),
             "extrude+ drafted+ fillet");
  ExpectTree("corners and top", scene.Filleted(round, {{0, -13, 10}}, 1.5), "drafted+ fillet fillet");
}

// What features have left of each other is told by further ones.
TEST_F(Reconstruction, BuildsFeaturesThatCross) {
  // The top falls from 53 at x = 30 to about 37.6 at x = 45, just above the floor of the slot at
  // 37. The slot ends at y = 39 and the wedge goes on to 44, so it stands partly in the slot and
  // partly in its wall.
  ZavBody* wedge = scene.Cut(scene.Block({30, 30, 37}, {45, 44, 53}),
                             Turned(scene.Block({-100, 0, 53}, {100, 60, 200}), {{30, 30, 53}, {0, 1, 0}}, 0.8));
  // The cylinder is 80 long with its middle at the given height, so turning it about that point
  // makes it reach 40 to both sides of the axis, past the widest shaft used here, which has 29.
  const auto across = [&](double radius, double z) {  // a hole through a shaft, along x
    return Turned(scene.Cylinder(0, 0, radius, 80, z - 40), {{0, 0, z}, {0, 1, 0}}, std::numbers::pi / 2);
  };
  // The bore has radius 5 and its axis is at height 5. It just touches the bottom plane of the
  // cone at height 0, without cutting through it.
  const TopoDS_Shape bored = BRepAlgoAPI_Cut(BRepPrimAPI_MakeCone(25, 22, 14),
                                             BRepPrimAPI_MakeCylinder(gp_Ax2({-50, 0, 5}, gp::DX()), 5, 100));
  // A bore of radius 2 that widens to 6 at the top. The hole drilled beside it has radius 4 and
  // its axis is about 5.1 away, so it cuts into the widening and also into the narrow bore.
  ZavBody* sunk = scene.Joined(scene.Cylinder(44, 30, 2, 30, 14), scene.Cone(44, 30, 2, 6, 4, 36));
  const auto pipe = [](double radius, double length, const gp_Ax2& along) {
    return BRepPrimAPI_MakeCylinder(along, radius, length).Shape();
  };
  const gp_Ax2 up({0, 0, -50}, gp::DZ()), aside(gp::Origin(), gp::DX());
  // The side pipe begins on the axis of the upright one, so the two overlap well inside the wall.
  const TopoDS_Shape tee = BRepAlgoAPI_Fuse(pipe(20, 100, up), pipe(15, 50, aside));
  // Bored after joining: the upright bore also has to remove the end of the side pipe that reaches
  // to the axis. The result of a cut is a compound, which is why the table takes the first solid
  // out of it.
  const TopoDS_Shape boredTee = BRepAlgoAPI_Cut(BRepAlgoAPI_Cut(tee, pipe(16, 100, up)), pipe(11, 50, aside));
  const struct {
    const char* name;
    ZavBody* solid;
  } cases[] = {
      {"bored pipe tee", ZavBodyOf(scene.factory, TopExp_Explorer(boredTee, TopAbs_SOLID).Current())},
      {"wedge at a slot", scene.Joined(Without(Block(), {-1, 20, 37}, {101, 39, 41}), wedge)},
      {"countersunk hole beside another one", scene.Drilled(scene.Cut(Block(), sunk), {{49, 31, 4}})},
      {"hole that touches a step", scene.Cut(Shaft({{29, 16}, {20, 12}, {28, 6}}), across(4, 20))},
      {"hole that cuts a step", scene.Cut(Shaft({{20, 30}, {29, 20}, {20, 12}}), across(4, 47))},
      {"hole that touches the edge of a cone", ZavBodyOf(scene.factory, bored)},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const TreeMatch match = MatchTree(scene, one.solid);
    // No list of features is given here, as crossing features can be told in more than one way.
    // What counts is that the body comes out exactly.
    EXPECT_LT(match.error, Exact);
    EXPECT_FALSE(match.isOther);
  }
}

// Layer on layer, as if there were no bevels: these follow. A search among all that fits needs twice as many features.
TEST_F(Reconstruction, StacksLayersBelowBevels) {
  ZavBody* plate = scene.Block(50, 60, 10);
  // Makes the same cuts in both halves, but x / 25 is 0 in the first and 1 in the second. Pocket
  // floors lie at 4 and 5 and the cuts from below end at 3 and 4, so the halves do not share their
  // layers.
  for (const double x : {0, 25}) {
    plate = scene.Cut(plate, scene.Block({x + 5, -1, 4 + x / 25}, {x + 15, 20, 11}));
    plate = scene.Cut(plate, scene.Block({x + 8, 40, -1}, {x + 18, 61, 3 + x / 25}));
    // The post stands inside the pocket cut before and begins at 3, below its floor, so that it
    // grows out of the plate.
    plate = scene.Joined(plate, scene.Block({x + 7, 5, 3}, {x + 12, 12, 14}));
  }
  // Edges are picked by their middle. Those at height 10 belong to the top of the plate; the tops
  // of the posts, at 14, stay sharp.
  ZavListPtrZavEdge edges;
  plate->GetAllEdges(edges);
  std::vector<EdgeAt> top;
  for (const ZavEdge* edge : edges)
    if (const ZavMathPoint middle = edge->GetMiddlePoint(); std::abs(middle.GetZ() - 10) < 1e-6)
      top.push_back({middle.GetX(), middle.GetY(), middle.GetZ()});
  ZavBody* bevelled = scene.Chamfered(plate, top, 0.7);
  // A wide bore takes much of what the layers have.
  for (ZavBody* solid : {bevelled, scene.Cut(bevelled, scene.Cylinder(25, 30, 9, 20, -5))}) {
    const TreeMatch match = MatchTree(scene, solid);
    EXPECT_LT(match.error, Exact);
    EXPECT_FALSE(match.isOther);
    // A limit and not an exact number: it fails when the layers are given up for a search that
    // takes far more features, but leaves room for another order of steps.
    EXPECT_LT(match.count, 19) << match.features;
  }
}

// One layer with leaning sides where all edges of an outline are bevelled, also around inner corners: bevels one by one
// would cut into each other's sides there.
TEST_F(Reconstruction, BevelsWholeOutlinesAtOnce) {
  // A plate 8 thick with five teeth, each 10 wide, as the four gaps run out past its side.
  ZavBody* comb = scene.Block(90, 40, 8);
  for (const double x : {10, 30, 50, 70}) comb = scene.Cut(comb, scene.Block({x, 15, -1}, {x + 10, 50, 9}));
  // A closed window in the back of the comb. It leaves 4 to the border and 5 to the gaps, so there
  // are an outer and an inner outline to bevel.
  comb = scene.Cut(comb, scene.Block({20, 4, -1}, {70, 10, 9}));
  ZavListPtrZavEdge edges;
  comb->GetAllEdges(edges);
  std::vector<EdgeAt> ends;
  // Upright edges have their middle at height 4 and are left out. The others lie at 0 or 8 and are
  // bevelled, which takes in both outlines, above and below.
  for (const ZavEdge* edge : edges)
    if (const ZavMathPoint middle = edge->GetMiddlePoint(); std::abs(middle.GetZ() - 4) > 1)
      ends.push_back({middle.GetX(), middle.GetY(), middle.GetZ()});
  const TreeMatch match = MatchTree(scene, scene.Chamfered(comb, ends, 1));
  EXPECT_LT(match.error, Exact);
  EXPECT_FALSE(match.isOther);
  // Bevels told one by one would take far more features than this, as there are dozens of edges.
  EXPECT_LE(match.count, 6) << match.features;
}

// Of rods the straight legs are extruded and the bends turned by their own angle.
TEST_F(Reconstruction, BendsRods) {
  // The ellipse stands 30 from the axis it is turned about, more than its greater radius of 8. The
  // section thus never crosses the axis, which a revolution needs.
  const gp_Elips oval(gp_Ax2({30, 0, 0}, gp::DY()), 8, 5);
  const TopoDS_Face section = BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(oval)));
  // One number is a straight leg by its length; two are a bend by radius and angle in degrees. In
  // the handle the second bend undoes the first, so that both ends point the same way.
  const std::vector<RodLeg> elbow{{30}, {25, 90}, {45}}, handle{{30}, {10, 90}, {100}, {10, -90}, {30}};
  const struct {
    const char* name;
    ZavBody* solid;
    const char* features;
  } cases[] = {
      {"bend", Rod(8, {{30, 90}}), "revolve+"},
      {"three quarters of a ring", Rod(5, {{25, 270}}), "revolve+"},
      {"elbow on a plate", scene.Joined(Rod(6, {{30, 90}}), scene.Block({-18, -15, -8}, {18, 15, 0})),
       "extrude+ revolve+"},
      {"elbow", Rod(8, elbow), "extrude+ revolve+ extrude+"},
      {"swan neck with a long middle", Rod(5, handle), "extrude+ revolve+ extrude+ revolve+ extrude+"},
      {"oval", ZavBodyOf(scene.factory, BRepPrimAPI_MakeRevol(section, gp::OZ(), 1.9).Shape()), "revolve+"},
      {"hexagon key", HexagonKey(), "extrude+ revolve+ extrude+"},
      {"bent pipe", scene.Cut(Rod(8, {{30, 90}}), Rod(6, {{30, 90}})), "revolve+ revolve-"},
  };
  // Each leg is a feature of its own, in the order along the rod. Where a plate is joined, it
  // comes first.
  for (const auto& one : cases) ExpectTree(one.name, one.solid, one.features);
}

// Each flange with its bend, and what is between them.
TEST_F(Reconstruction, BendsSheetMetal) {
  // Bent up along x = 0, between two places along y.
  const auto flange = [&](double from, double to) {
    // The border stands at x = 0 and is 2 high, which is the thickness of the sheet, so the bend
    // carries on from the side of the plate.
    BRepBuilderAPI_MakePolygon border(gp_Pnt(0, from, 0), gp_Pnt(0, to, 0), gp_Pnt(0, to, 2), gp_Pnt(0, from, 2), true);
    const TopoDS_Face section = BRepBuilderAPI_MakeFace(border.Wire());
    // The axis is at height 5, so the two skins of the sheet at 0 and 2 are bent with radii 5 and
    // 3.
    const gp_Ax1 axis({0, 0, 5}, gp::DY());
    ZavBody* bend = ZavBodyOf(scene.factory, BRepPrimAPI_MakeRevol(section, axis, std::numbers::pi / 2).Shape());
    // After a quarter turn the skins stand at x = -5 and -3, from height 5 on. The upright part
    // takes up exactly there.
    return scene.Joined(bend, scene.Block({-5, from, 5}, {-3, to, 25}));
  };
  ZavBody* sheet = scene.Joined(scene.Joined(scene.Block(60, 50, 2), flange(4, 20)), flange(30, 46));
  const TreeMatch match = MatchTree(scene, sheet);
  // The outline of a flange, its bend included, is the same all along y, so bend and upright part
  // are one extrusion. With the plate this makes three features.
  EXPECT_EQ(match.features, "extrude+ extrude+ extrude+");
  EXPECT_LT(match.error, Exact);
  EXPECT_FALSE(match.isOther);
}

// Along its holes, else by its thickness; what stands on it comes later.
TEST_F(Reconstruction, BeginsWithTheBodyAsADesignerWouldDrawIt) {
  // The bore decides against thickness in the second case: the bar is thinnest along y, with 30,
  // but has to begin with 80 along its hole. The wall and the plate with a boss are drawn by their
  // thinnest sides, 60 and 14.
  const struct {
    const char* name;
    ZavBody* solid;
    ZavMathVector direction;
    double height;
  } cases[] = {
      {"plate", scene.Block(100, 60, 20), {0, 0, 1}, 20},
      {"bar with a bore", scene.Drilled(scene.Block(40, 30, 80), {{20, 15, 8}}), {0, 0, 1}, 80},
      {"boss on a wall", scene.Joined(scene.Block({-90, -30, -40}, {0, 30, 40}), Lying(12, 25)), {0, 1, 0}, 60},
      {"boss on a plate", scene.Joined(scene.Block({-14, -30, -40}, {0, 50, 40}), Lying(12, 25)), {1, 0, 0}, 14},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, one.solid));
    ASSERT_EQ(op->Run(), 0);
    const std::vector<ZavIPJexFeature*> features = FeaturesOf(*op);
    ASSERT_FALSE(features.empty());
    const ZavIPJexDigitizationExtrude* body = features[0]->GetAsDigitizationExtrude();
    ASSERT_TRUE(body);
    ZavMathVector direction;
    double along = 0, against = 0;
    body->GetDirection(direction), body->GetHeightLimits(along, against);
    // The sign of the direction is left open, as the same block can be drawn from either end.
    EXPECT_NEAR(std::abs(direction.Dot(one.direction)), 1, 1e-9);
    // An extrusion may reach to both sides of its sketch, so both limits are added to get the
    // height.
    EXPECT_NEAR(along + against, one.height, 1e-6);
  }
}

// Where a pad or shaft ends in something that it does not make, a surface cuts it off.
TEST_F(Reconstruction, SplitsEndsAndPartShafts) {
  // A tool for the upper end; the one below cuts the lower end at another angle. Together they
  // show that one pad can need a split at each end.
  ZavBody* above = Leaning(0.4);
  ZavBody* below = Turned(scene.Block({-100, -100, -200}, {100, 100, -30}), {{0, 0, -30}, {1, 0, 0}}, 0.3);
  // A cylinder of radius 20 with a cone of radius 15 on it. The step between them has to stay part
  // of one revolution when a part of the solid is cut away.
  ZavBody* cone = scene.Joined(Shaft({{20, 10}}), scene.Cone(0, 0, 15, 5, 20, 10));
  ZavBody* half = Without(Shaft({{20, 50}, {10, 30}}), {-30, -30, -1}, {30, 0, 90});
  // The inner cylinder goes 1 past both ends, so that the cut leaves no thin skins there.
  ZavBody* tube = scene.Cut(scene.Cylinder(0, 0, 10, 60), scene.Cylinder(0, 0, 6, 62, -1));
  // The number includes the pad or shaft itself: a bar with one slanted end is a pad and a split.
  // The flat adds nothing, since it goes into the outline of the pad.
  const struct {
    const char* name;
    ZavBody* solid;
    int features;
  } cases[] = {
      {"bar", scene.Cut(scene.Cylinder(0, 0, 10, 60), above), 2},
      {"bar with a flat", Without(scene.Cut(scene.Cylinder(0, 0, 10, 60), above), {7, -20, -1}, {20, 20, 70}), 2},
      {"tube", scene.Cut(tube, above), 3},
      {"both ends", scene.Cut(scene.Cut(scene.Cylinder(0, 0, 10, 100, -50), above), below), 3},
      {"round end", scene.Cut(scene.Cylinder(0, 0, 10, 60), BeyondRound()), 2},
      {"half a shaft on a plate", scene.Joined(half, scene.Block({-40, -40, -5}, {40, 40, 0})), 3},
      {"three quarters of a cone", Without(cone, {-30, -30, -1}, {0, 0, 90}), 2},
      {"a quarter", Without(Without(cone, {-30, -30, -1}, {30, 0, 90}), {-30, -1, -1}, {0, 30, 90}), 2},
  };
  int splits = 0;
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const TreeMatch match = MatchTree(scene, one.solid);
    EXPECT_EQ(match.count, one.features) << match.features;
    EXPECT_LT(match.error, Exact) << match.features;
    EXPECT_EQ(match.uncovered, 0);
    // Adds 1 for a tree that has a split, however many there are in it.
    splits += match.features.find("split") != std::string::npos;
  }
  // One of the eight solids may be told without a split, as long as it keeps to its number of
  // features.
  EXPECT_GE(splits, 7);
}

// The solids are turned about a skew axis far from the origin, so that none of their faces stays
// square to x, y or z. Code that relied on such directions or on small coordinates would show
// here.
TEST_F(Reconstruction, DoesNotDependOnThePlaceOfASolid) {
  for (ZavBody* solid : {Without(Without(Block(), {40, -1, 30}, {60, 61, 50}), {-1, 25, 30}, {101, 35, 50}),
                         scene.Drilled(Without(Block(), {70, 40, 25}, {101, 61, 41}), {{15, 30, 5}}),
                         Without(Shaft({{20, 10}, {10, 40}}), {-30, -2, -1}, {30, 2, 4})}) {
    const TreeMatch here = MatchTree(scene, solid),
                    there = MatchTree(scene, Turned(solid, {{500, -300, 200}, {1, 2, 3}}, 0.7));
    // Only the number of features is compared, as the order or kind may change between ways that
    // are equally short.
    EXPECT_EQ(there.count, here.count);
    EXPECT_LT(there.error, Exact);
    EXPECT_EQ(there.uncovered, 0);
  }
}

// Along the edges, and about the corners.
TEST_F(Reconstruction, RoundsAndBevelsAllAround) {
  // The volume is that of a block of 90 by 50 by 30 grown by 5: 135000 and 87000 for the flat
  // sides, 13351.768 along the edges and 523.599 at the corners, which makes 235875.368.
  ZavBody* rounded = scene.Filleted(Block(), AllEdges(), 5);
  ASSERT_NEAR(Volume(rounded), 235875.368, 0.01);
  // A bar with a half round at each end. Its long edges run on smoothly into the round ones, above
  // and below.
  ZavBody* oblong = scene.Joined(scene.Joined(scene.Block({0, -11, 0}, {80, 11, 4}), scene.Cylinder(0, 0, 11, 4)),
                                 scene.Cylinder(80, 0, 11, 4));
  const struct {
    const char* name;
    ZavBody* solid;
    int features;
  } cases[] = {
      {"block", rounded, 2},
      {"oblong plate", scene.Chamfered(oblong, {{40, 11, 0}, {40, 11, 4}}, 0.5), 3},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const TreeMatch match = MatchTree(scene, one.solid);
    EXPECT_EQ(match.count, one.features);
    EXPECT_LT(match.error, Exact);
    EXPECT_EQ(match.uncovered, 0);
    EXPECT_FALSE(match.isOther);
  }
}

// Files keep what was one plane in pieces at slightly different heights.
TEST_F(Reconstruction, TakesUnevenSidesAsOne) {
  // The outline of a thin sheet with a groove in the middle. To the left of the groove the top
  // lies at 0.5, to the right at 0.500001.
  BRepBuilderAPI_MakePolygon section;
  for (const auto& [x, z] :
       {std::pair(0., 0.), {60., 0.}, {60., 0.500001}, {35., 0.500001}, {35., 0.3}, {25., 0.3}, {25., 0.5}, {0., 0.5}})
    section.Add(gp_Pnt(x, 0, z));
  section.Close();
  const TopoDS_Shape sheet = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(section.Wire()), gp_Vec(0, 40, 0));
  // A second groove goes across the sheet and down to 0.3 as well, so both share one floor and the
  // two uneven tops are each cut in two.
  const TreeMatch match = MatchTree(scene, Without(ZavBodyOf(scene.factory, sheet), {-1, 15, 0.3}, {61, 20, 1}));
  EXPECT_FALSE(match.isOther);
  EXPECT_LT(match.error, Exact);
}

// Pockets that no profile tells alone: their sides or floors are surfaces at which an extrusion ends.
TEST_F(Reconstruction, ExtrudesUpToSurfaces) {
  const ZavBody* block = scene.Block(60, 40, 40);
  // Closes a border through the given corners, which have to be in order and, where a face is made
  // from it, in one plane.
  const auto border = [](const std::vector<gp_Pnt>& corners) {
    BRepBuilderAPI_MakePolygon made;
    for (const gp_Pnt& corner : corners) made.Add(corner);
    made.Close();
    return made.Wire();
  };
  // Sections are joined in the order in which they are added: the triangle in the top of the block
  // first, then the tip 15 below it. All three sides lean, each by another angle.
  BRepOffsetAPI_ThruSections pyramid(true);
  pyramid.AddWire(border({{20, 10, 40}, {45, 12, 40}, {30, 30, 40}}));
  pyramid.AddVertex(BRepBuilderAPI_MakeVertex({33, 18, 25}));
  const TopoDS_Face hexagon =
      BRepBuilderAPI_MakeFace(border({{15, 20, 5}, {22, 8, 5}, {38, 8, 5}, {45, 20, 5}, {38, 32, 5}, {22, 32, 5}}));
  // A cylinder along x whose axis is at height 45, above the block. With radius 20 its lowest line
  // is at 25, which becomes the deepest part of the pocket.
  const TopoDS_Shape shaft = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 20, 45}, gp::DX()), 20, 60).Shape();
  // What the hexagonal prism and the cylinder have in common: upright walls from the hexagon and a
  // round floor. At y = 8 the floor is already up at 29.
  const TopoDS_Shape rounded = BRepAlgoAPI_Common(BRepPrimAPI_MakePrism(hexagon, gp_Vec(0, 0, 50)), shaft).Shape();
  for (const TopoDS_Shape& pocket : {pyramid.Shape(), rounded}) {
    const TreeMatch match = MatchTree(scene, scene.Cut(block, ZavBodyOf(scene.factory, pocket)));
    EXPECT_LT(match.error, Exact);
    EXPECT_FALSE(match.isOther);
    EXPECT_LE(match.count, 4) << match.features;
  }
}

// Many posts whose tops all lean another way, on a plate with a window and a round groove below, and a bridge between
// two of them: each face is a feature, as it is seen from above.
// Grooves that wind through a hole, and from the tip of a screw to its head.
TEST_F(Reconstruction, TellsThreadsAsSweeps) {
  // The first radius is that of the groove's open side, 1 high, and the second that of its bottom,
  // 0.2 high. For a nut the second is the larger one, for a screw the smaller.
  const auto withThread = [&](ZavBody* solid, double inner, double outer, double from, double turns) {
    BRepBuilderAPI_MakePolygon groove;
    for (const gp_Pnt& corner : {gp_Pnt(inner, 0, from), gp_Pnt(outer, 0, from + 0.4), gp_Pnt(outer, 0, from + 0.6),
                                 gp_Pnt(inner, 0, from + 1)})
      groove.Add(corner);
    groove.Close();
    const TopoDS_Shape wound = SweptAlong(BRepBuilderAPI_MakeFace(groove.Wire()), {gp::OZ(), 1.25, turns});
    return ZavBodyOf(scene.factory, BRepAlgoAPI_Cut(ZavShapeOf(*solid), wound));
  };
  ZavBody* plate = scene.Cut(scene.Block({-10, -10, 0}, {10, 10, 5}), scene.Cylinder(0, 0, 4, 5));
  // The open side lies at 3.9, just inside the hole of radius 4, so that the cut breaks cleanly
  // through its wall. The groove begins below the plate and so runs out of it.
  ZavBody* nut = withThread(plate, 3.9, 4.6, -1.2, 6);
  ZavBody* shank = withThread(scene.Cylinder(0, 0, 4, 6), 4.1, 3.4, -1.2, 7);
  // The head is joined after the thread has been cut, so that the groove ends at it and does not
  // run into it.
  ZavBody* screw = scene.Joined(shank, scene.Cylinder(0, 0, 7, 3, 6));
  for (ZavBody* solid : {nut, screw}) {
    const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, solid));
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(op->RequireExtensible()->GetWarnings().empty());
    const auto features = FeaturesOf(*op);
    ASSERT_FALSE(features.empty());
    // The thread has to be the last feature, cut into a body that the features before it have
    // made.
    EXPECT_TRUE(features.back()->GetAsDigitizationSweep());
    ZavBody* built = nullptr;
    ASSERT_EQ(GetZavBodyFromFeatureTree(op->GetFeatureTree(), &scene.factory, built), S_OK);
    // The margin grows with the volume, as a swept groove is rebuilt less exactly than plane and
    // round faces.
    EXPECT_NEAR(Volume(built), Volume(solid), 1e-4 * Volume(solid));
  }
}

// Run with two sizes, so that the limit at the end shows how the number of features grows: by one
// for each post.
TEST_F(Reconstruction, TellsManyLeaningFacesFromOneSide) {
  for (const int posts : {12, 24}) {
    SCOPED_TRACE(posts);
    // Four posts stand in a row, with 15 for each, so the plate is 60 by 45 for 12 posts and 60 by
    // 90 for 24.
    TopoDS_Shape solid = BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 0), gp_Pnt(60, 15 * posts / 4, 6));
    const auto cut = [&](const TopoDS_Shape& tool) { solid = BRepAlgoAPI_Cut(solid, tool).Shape(); };
    for (int i = 0; i < posts; ++i) {
      // The remainder gives the place in the row and the whole division the row: post 5 has its
      // foot at (18, 18).
      const gp_Pnt foot(3 + i % 4 * 15, 3 + i / 4 * 15, 6);
      const TopoDS_Shape post = BRepPrimAPI_MakeBox(foot, 7, 8, 12 + i);
      // The plane goes through a point 4 below the top of the uncut post. At its steepest it rises
      // by a third, which is less than 2 up to the farthest corner, so it cuts all four sides and
      // never reaches the upper end.
      const gp_Ax2 top(foot.Translated({3, 4, 8.0 + i}), gp_Dir(std::cos(i), std::sin(i), 3 + 0.1 * i));
      // A slab 60 wide and 30 thick standing on the plane, large enough to take off all of the
      // post that is above it.
      const TopoDS_Shape above = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(gp_Pln(top), -30, 30, -30, 30).Face(),
                                                       gp_Vec(top.Direction()) * 30);
      solid = BRepAlgoAPI_Fuse(solid, BRepAlgoAPI_Cut(post, above).Shape()).Shape();
    }
    // Goes from the side of the first post at x = 10 to that of the second at 18, and begins 2
    // above the plate. Seen from above it hides a part of the plate.
    solid = BRepAlgoAPI_Fuse(solid, BRepPrimAPI_MakeBox(gp_Pnt(10, 5, 8), gp_Pnt(18, 9, 10)).Shape()).Shape();
    cut(BRepPrimAPI_MakeBox(gp_Pnt(11, 12, -1), gp_Pnt(17, 17, 7)));
    // The axis is 2 below the plate and the radius 4, so the groove is 2 deep and leaves 4 of the
    // 6 above it.
    cut(BRepPrimAPI_MakeCylinder(gp_Ax2({-1, 28, -2}, gp::DX()), 4, 70));
    const TreeMatch match = MatchTree(scene, ZavBodyOf(scene.factory, solid));
    EXPECT_LT(match.error, Exact);
    EXPECT_FALSE(match.isOther);
    EXPECT_EQ(match.uncovered, 0);
    EXPECT_LE(match.count, posts + 8) << match.features;
  }
}

// A relief of many facets around a hole, with a ledge below it: what hangs together is one end, at which a single
// extrusion ends.
TEST_F(Reconstruction, ExtrudesUpToManyFacesAtOnce) {
  constexpr int Fields = 8;  // each way
  // The heights lie between 17 and 23 and follow no plane, but are the same at each call.
  // Neighbouring facets therefore meet in exactly the same points.
  const auto at = [](int x, int y) { return gp_Pnt(5 * x, 5 * y, 20 + 3 * std::sin(2. * x * x + 3. * y)); };
  // The border has to lie in one plane, as the second argument allows no other surface. This is
  // why each field is split into triangles.
  const auto face = [](const std::vector<gp_Pnt>& corners) {
    BRepBuilderAPI_MakePolygon border;
    for (const gp_Pnt& corner : corners) border.Add(corner);
    border.Close();
    return BRepBuilderAPI_MakeFace(border.Wire(), true).Face();
  };
  std::vector<TopoDS_Shape> faces{face({{0, 0, 0}, {40, 0, 0}, {40, 40, 0}, {0, 40, 0}})};
  // Two triangles for each field share the diagonal from its first to its last corner, which makes
  // 128 facets.
  for (int x = 0; x < Fields; ++x)
    for (int y = 0; y < Fields; ++y)
      faces.push_back(face({at(x, y), at(x + 1, y), at(x + 1, y + 1)})),
          faces.push_back(face({at(x, y), at(x + 1, y + 1), at(x, y + 1)}));
  for (const bool isFar : {false, true}) {
    std::vector<gp_Pnt> along{{0, isFar * 40., 0}, {40, isFar * 40., 0}},
        across{{isFar * 40., 0, 0}, {isFar * 40., 40, 0}};
    // Going from the last grid point back to the first closes the border above its lower edge. The
    // sides thus have a corner at each facet they meet, and their edges can be sewn to those of
    // the relief.
    for (int i = Fields; i >= 0; --i) along.push_back(at(i, isFar * Fields)), across.push_back(at(isFar * Fields, i));
    faces.push_back(face(along)), faces.push_back(face(across));
  }
  ZavBody* relief = scene.Drilled(ZavBodyOf(scene.factory, Sew(faces).shape), {{21, 18, 4}});
  // The tool takes a strip off the lower side up to height 10, which leaves the ledge. The relief
  // begins at 17 and is not touched.
  const TreeMatch match = MatchTree(scene, Without(relief, {30, -1, -1}, {41, 41, 10}));
  EXPECT_LT(match.error, Exact);
  EXPECT_FALSE(match.isOther);
  EXPECT_EQ(match.uncovered, 0);
  EXPECT_LE(match.count, 4) << match.features;
}

// The cross recess of a screw, whose walls all lean: cuts along any of these leave shreds.
TEST_F(Reconstruction, TellsARecessWithLeaningWalls) {
  // A wedge that narrows over its depth of 6 from 8 by 2 at the mouth to 6 by 1.4 at the floor, so
  // that all four walls lean.
  const auto arm = [](const gp_Ax2& frame) { return BRepPrimAPI_MakeWedge(frame, 8, 6, 2, 1, 0.3, 7, 1.7).Solid(); };
  // In both frames the second direction, along which the wedge narrows, comes out as straight
  // down. The arms begin at height 8, the top of the head, and cross in its middle.
  const TopoDS_Shape cross = BRepAlgoAPI_Fuse(arm(gp_Ax2({-4, -1, 8}, gp::DY(), gp::DX())),
                                              arm(gp_Ax2({1, -4, 8}, gp::DX().Reversed(), gp::DY())));
  // The head is 8 high and the recess 6 deep, so 2 are left below it.
  const TopoDS_Shape solid = BRepAlgoAPI_Cut(BRepPrimAPI_MakeCylinder(10, 8), cross);
  const TreeMatch match = MatchTree(scene, ZavBodyOf(scene.factory, solid));
  EXPECT_LT(match.error, Exact);
  EXPECT_FALSE(match.isOther);
  EXPECT_EQ(match.uncovered, 0);
  EXPECT_LE(match.count, 14) << match.features;
}

// Also together with a face that runs smoothly on from it, and with round and leaning ones beside it.
TEST_F(Reconstruction, ExtrudesUpToFreeForms) {
  ZavBody* arched = Arched();
  // The step, the hole and the slanted end cut into the arched face, which leaves a border that it
  // no longer fills by itself.
  const struct {
    const char* name;
    ZavBody* solid;
  } cases[] = {
      {"arched", arched},
      {"with a step and a hole", Without(scene.Drilled(arched, {{20, 12, 4}}), {40, 20, 20}, {61, 41, 70})},
      {"with a slanted end", scene.Cut(arched, Leaning(0.4))},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const TreeMatch match = MatchTree(scene, one.solid);
    EXPECT_LT(match.error, Exact);
    EXPECT_FALSE(match.isOther);
    EXPECT_EQ(match.uncovered, 0);
  }
}

// A hole in a round side whose mouth is bevelled, beside a step that keeps it from being turned: the bevel is a free
// form, and a cut of its own.
TEST_F(Reconstruction, CutsBevelsAtMouthsInRoundSides) {
  // The rod has radius 10 and a hole of radius 4 in its side, at height 0. Their mouth is a curve
  // on the round side and not a plane circle.
  ZavBody* rod = scene.Cut(scene.Cylinder(0, 0, 10, 40, -20), Lying(4, 20));
  // The step takes the half with negative y above height 10, after which the rod is no longer a
  // full revolution. The point (10, 0, 4) is the top of the mouth and picks the edge to bevel.
  ZavBody* solid = scene.Chamfered(Without(rod, {-20, -20, 10}, {20, 0, 30}), {{10, 0, 4}}, 1);
  const TreeMatch match = MatchTree(scene, solid);
  EXPECT_LT(match.error, Exact);
  EXPECT_FALSE(match.isOther);
  EXPECT_EQ(match.uncovered, 0);
  // Leaves room for the rod, the step, the hole and the bevel, with one feature for each.
  EXPECT_LE(match.count, 4) << match.features;
}
