// Solids cut into volumes that can be swept.

#include <gmock/gmock.h>

#include <BRepAdaptor_Curve.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <fstream>
#include <functional>
#include <numbers>
#include <sstream>

#include "CompoundKernel.h"
#include "SweptVolumes.h"
#include "TemporaryFile.h"
#include "ThreadsKernel.h"
#include "ZavBodyKernel.h"
#include "ZavHoxDebug.h"
#include "ZavHoxIsUnderXJW.h"
#include "ZavHoxOutput.h"
#include "ZavMathBox.h"
#include "ZavMathStream.h"
#include "ZavTopCheckJournal.h"
#include "ZavfynAPAutoMergerOpe.h"
#include "ZavfynAutoPartitioningOpe.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynSweepableElementsSawyerOpe.h"
#include "ZavfynTrace.h"

using std::numbers::pi;

namespace {

// Collects the cells of dimension 3 and sorts their volumes from small to large. Callers rely on
// that order: they compare lists by position and take the first entry as the smallest, whatever
// order the kernel lists its cells in.
std::vector<double> VolumesOf(const ZavBody* body) {
  std::vector<double> volumes;
  ZavListPtrZavCell cells;
  body->GetAllCells(3, cells);
  for (const ZavCell* cell : cells) volumes.push_back(static_cast<const ZavVolume*>(cell)->GetVolume());
  std::sort(volumes.begin(), volumes.end());
  return volumes;
}

// Every volume can be swept by the rules, the mesh can flow through all of them, and nothing is lost.
void ExpectSweptPartition(Scene& scene, const ZavBody* body, ZavBody* partition, std::vector<double> expected) {
  // The number of sweep directions is checked volume by volume, while CanFlow asks about the
  // partition as a whole; volumes that sweep one by one do not make the second true by themselves.
  const SweptVolumes swept(scene, partition);
  for (const int directions : swept.GetDirections()) EXPECT_GT(directions, 0);
  EXPECT_TRUE(swept.CanFlow());
  // The list was passed by value, so it can be sorted here, and a case may name its volumes in the
  // order that reads best.
  std::sort(expected.begin(), expected.end());
  const std::vector<double> volumes = VolumesOf(partition);
  double sum = 0;
  for (const double volume : volumes) sum += volume;
  // The sum is compared with the body itself and not with the expected list, so that a wrong list
  // and lost material show up apart. The tolerance grows with the body: for one of 240000 it is
  // 0.24.
  EXPECT_NEAR(sum, Volume(body), 1e-6 * Volume(body));
  // This has to end the function before the loop, which indexes both lists by the same number. It
  // only leaves this helper; the calling test goes on.
  ASSERT_EQ(volumes.size(), expected.size()) << testing::PrintToString(volumes);
  for (std::size_t i = 0; i < volumes.size(); ++i)
    EXPECT_NEAR(volumes[i], expected[i], 1e-4 * expected[i]) << testing::PrintToString(volumes);
}

// One solid and what its partition must consist of. The name becomes a part of the test's name, so
// it must be unique in the table and made of letters, digits or underscores. The body is built
// anew in the scene of the test that asks for it.
struct Case {
  const char* name;
  std::function<ZavBody*(Scene&)> make;
  std::vector<double> volumes;
};

// The pocket is 12 deep in a plate of 20, and its tool sticks out above the plate so that no two
// faces coincide there. The expected cut carries the walls down to the bottom: 40 * 20 * 8 = 6400
// lie below the floor, and 120000 - 40 * 20 * 20 = 104000 around it.
ZavBody* PlateWithPocket(Scene& s, bool isRound) {
  ZavBody* pocket = s.Block({30, 20, 8}, {70, 40, 30});
  // Four rounds of radius 5 take (4 - pi) * 25, about 21.46, from the floor's area of 800. What
  // lies below it is then 778.54 * 8, about 6228.32.
  if (isRound) pocket = s.Filleted(pocket, {{30, 20, 20}, {30, 40, 20}, {70, 20, 20}, {70, 40, 20}}, 5);
  return s.Cut(s.Block(100, 60, 20), pocket);
}

// Other tests pick entries by position: the first four by number, and the last through the size of
// the table. New cases belong between these, or those tests would silently work on another solid.
const Case Cases[] = {
    {"PlateWithBoss",
     [](Scene& s) { return s.Joined(s.Block(100, 100, 20), s.Cylinder(50, 50, 20, 30, 20)); },
     {200000, 12000 * pi}},
    {"Shaft",
     [](Scene& s) { return s.Joined(s.Cylinder(0, 0, 20, 40), s.Cylinder(0, 0, 10, 30, 40)); },
     {16000 * pi, 3000 * pi}},
    {"ShaftWithCollar",
     [](Scene& s) {
       // The thin end goes on through the collar: 10 * 10 * (30 + 40) gives 7000 pi, the ring left
       // of the collar (400 - 100) * 40 = 12000 pi, and the other end 144 * 25 = 3600 pi.
       return s.Joined(s.Joined(s.Cylinder(0, 0, 10, 30), s.Cylinder(0, 0, 20, 40, 30)), s.Cylinder(0, 0, 12, 25, 70));
     },
     {7000 * pi, 12000 * pi, 3600 * pi}},
    {"BlindHole",
     [](Scene& s) { return s.Cut(s.Block(100, 60, 20), s.Cylinder(50, 30, 10, 20, 10)); },
     {120000 - 2000 * pi, 1000 * pi}},
    {"Pocket", [](Scene& s) { return PlateWithPocket(s, false); }, {104000, 6400}},
    {"RoundPocket", [](Scene& s) { return PlateWithPocket(s, true); }, {104429.2037, 6228.3185}},
    {"Tray",  // walls that run on into each other round its corners go on below as one
     [](Scene& s) {
       // The outer radius of 6 and the inner one of 4 differ by the wall's thickness of 2, so the
       // wall is equally thick around the corners. The floor inside the walls is 2 * (56 * 36 - (4
       // - pi) * 16), about 4004.53, and the walls reach down beside it over the full height of
       // 15.
       ZavBody* outer = s.Filleted(s.Block(60, 40, 15), {{0, 0, 7}, {60, 0, 7}, {0, 40, 7}, {60, 40, 7}}, 6);
       ZavBody* inner =
           s.Filleted(s.Block({2, 2, 2}, {58, 38, 20}), {{2, 2, 9}, {58, 2, 9}, {2, 38, 9}, {58, 38, 9}}, 4);
       return s.Cut(outer, inner);
     },
     {5502.4778, 4004.5310}},
    {"Table",
     [](Scene& s) {
       // The legs start at 0 and end at 50, where the top begins, so they only touch it. Each has
       // 16 * 50 = 800 pi, and the top keeps its 100 * 60 * 10.
       ZavBody* table = s.Block({0, 0, 50}, {100, 60, 60});
       for (const auto& [x, y] : {std::pair(10, 10), {90, 10}, {10, 50}, {90, 50}})
         table = s.Joined(table, s.Cylinder(x, y, 4, 50));
       return table;
     },
     {60000, 800 * pi, 800 * pi, 800 * pi, 800 * pi}},
    {"NeckWithARoundedFoot",  // a core in the neck, half rings around it, and the plate around these
     [](Scene& s) {
       // The core has half the neck's radius and its full height: 7.5 * 7.5 * 40 * pi is about
       // 7068.58. The plate is cut where the round ends, at 15 + 3 = 18, which leaves 36000 - 3240
       // * pi, about 25821.24.
       ZavBody* neck = s.Joined(s.Block(60, 60, 10), s.Cylinder(30, 30, 15, 40));
       return s.Filleted(neck, {{30, 45, 10}}, 3);
     },
     {25821.238, 12253.017, 12253.017, 7068.583}},
    {"HoleWithARoundedFloor",  // a core under the floor, half rings half way to the sides
     [](Scene& s) {
       // The core stands under the flat part of the floor, with radius 12 - 3 = 9 and height 8:
       // 648 * pi, about 2035.75. The half rings end at radius 21, in the middle between the
       // hole's 12 and the sides at 30.
       return s.Filleted(s.Cut(s.Block(60, 60, 20), s.Cylinder(30, 30, 12, 20, 8)), {{30, 42, 8}}, 3);
     },
     {44291.153, 10190.958, 10190.958, 2035.752}},
    {"NeckThatGetsAHairNarrower",  // no mesh can follow the step, and it stops no cut
     [](Scene& s) {
       // The radii differ by 0.0005 from height 20 upwards. Core and plate must come out as for
       // the neck without that step, and the list has no volume that ends at it.
       ZavBody* neck = s.Joined(s.Cylinder(30, 30, 15, 20), s.Cylinder(30, 30, 14.9995, 40));
       return s.Filleted(s.Joined(s.Block(60, 60, 10), neck), {{30, 45, 10}}, 3);
     },
     {25821.238, 12252.574, 12252.574, 7068.583}},
    {"ShallowHole",
     [](Scene& s) { return s.Cut(s.Block(100, 60, 80), s.Cylinder(50, 30, 10, 20, 70)); },
     {480000 - 8000 * pi, 7000 * pi}},
    {"BossesOnBothSides",
     [](Scene& s) {
       // The last argument is the height at which a cylinder starts, so the second boss hangs from
       // -15 to 0. One boss goes on through the plate, 100 * (20 + 15) = 3500 pi, and the other
       // stays as it is with 1500 pi.
       return s.Joined(s.Joined(s.Block(100, 60, 20), s.Cylinder(30, 30, 10, 15, 20)), s.Cylinder(70, 30, 10, 15, -15));
     },
     {3500 * pi, 120000 - 2000 * pi, 1500 * pi}},
    {"TeeOfTwoPipes",
     [](Scene& s) {
       // The main pipe is joined while it is still solid, and its bore is cut last, which also
       // takes the end of the branch that reaches into it. The bore of the branch thus stops at
       // the outer wall. That wall has (400 - 256) * 100 = 14400 pi and is split into two halves.
       const auto along = [&](double radius) { return Lying(s, s.Cylinder(0, 0, radius, 100), {0, 50, 0}); };
       ZavBody* branch = s.Cut(s.Cylinder(0, 0, 14, 60), s.Cylinder(0, 0, 10, 60));
       return s.Cut(s.Joined(along(20), branch), along(16));  // not drilled through: its walls stay whole
     },
     {12670.3, 7200 * pi, 7200 * pi}},
    {"BossBesideAHoleAcross",  // which leaves its print on the block
     [](Scene& s) {
       // The cut lies in the middle between the hole, which ends at 35 + 3 = 38, and the boss,
       // which begins at 75 - 9 = 66: at x = 52. This gives the factors 52 and 48 of the cross
       // section 60 * 16 = 960.
       ZavBody* drilled = s.Cut(s.Block(100, 60, 16), Lying(s, s.Cylinder(0, 0, 3, 80), {35, 70, 8}));
       return s.Joined(drilled, s.Cylinder(75, 40, 9, 10, 16));
     },
     {52 * 960 - 540 * pi, 48 * 960, 810 * pi}},
    {"SlotBesideAHoleAcross",
     [](Scene& s) {
       // The slot with its round end begins at 55 and the hole ends at 29, so the plane between
       // them is at x = 42. The slot takes (200 + 25 * pi) * 20 from the other piece, which is the
       // 4000 + 500 pi.
       ZavBody* slot = s.Joined(s.Block({60, 25, 0}, {80, 35, 20}), s.Cylinder(60, 30, 5, 20));
       ZavBody* drilled = s.Cut(s.Block(100, 60, 20), Lying(s, s.Cylinder(0, 0, 4, 80), {25, 70, 10}));
       return s.Cut(drilled, s.Joined(slot, s.Cylinder(80, 30, 5, 20)));
     },
     {42 * 1200 - 960 * pi, 58 * 1200 - 4000 - 500 * pi}},
    {"CrossingHoles",
     [](Scene& s) {
       // The tool runs from -5 to 45 to pass both faces of the block. Both axes go through the
       // block's centre, so the solid is its own mirror image, and the pieces come in equal pairs.
       ZavBody* drilled = s.Cut(s.Block(100, 60, 40), s.Cylinder(50, 30, 8, 50, -5));
       return s.Cut(drilled, Lying(s, s.Cylinder(0, 0, 6, 80), {50, 70, 20}));
     },
     {8798.90, 8798.90, 104623., 104623.}},
    {"ShaftWithAHoleAcross",
     [](Scene& s) {
       return s.Cut(s.Cylinder(0, 0, 20, 60), Lying(s, s.Cylinder(0, 0, 5, 60), {0, 30, 30}));
     },
     {13710.1, 13710.1, 44861.2}},
    {"PinOnAShaft",
     [](Scene& s) {
       return s.Joined(s.Cylinder(0, 0, 20, 60), Lying(s, s.Cylinder(0, 0, 6, 50), {0, 50, 30}));
     },
     {3418.66, 12698.2, 12698.2, 50001.8}},
    {"EqualTee",
     [](Scene& s) {
       // With equal radii the two walls cross along curves that meet in a point. The list can be
       // checked by its sum: 6000 pi for the long one, and 4000 pi less 8000 / 3 for what the
       // other adds, about 28749.26.
       return s.Joined(s.Cylinder(0, 0, 10, 60), Lying(s, s.Cylinder(0, 0, 10, 40), {0, 40, 30}));
     },
     {5616.52, 5616.52, 8758.11, 8758.11}},
    {"PlateWithCrossRibs",
     [](Scene& s) {
       // The ribs stay one piece, as their crossing counts once: 6 * 80 * 20 + 6 * 100 * 20 - 36 *
       // 20 = 20880.
       ZavBody* plate = s.Joined(s.Block(100, 80, 8), s.Block({47, 0, 8}, {53, 80, 28}));
       return s.Joined(plate, s.Block({0, 37, 8}, {100, 43, 28}));
     },
     {64000, 20880}},
    {"LinkWithAHoleAcross",  // its ends are round, so that no flat face looks along it
     [](Scene& s) {
       // Planes lie in the middle between the hole across, which begins at 22, and the pin holes,
       // which end at 3 on one side: at 12.5, and likewise at 37.5. An end thus has 12.5 * 144 =
       // 1800 and half a disc of 216 pi, less its hole of 108 pi.
       ZavBody* link = s.Joined(s.Block({0, -6, 0}, {50, 6, 12}), s.Cylinder(0, 0, 6, 12));
       link = s.Drilled(s.Joined(link, s.Cylinder(50, 0, 6, 12)), {{0, 0, 3}, {50, 0, 3}});
       return s.Cut(link, Lying(s, s.Cylinder(0, 0, 3, 20), {25, 10, 6}));
     },
     {3600 - 108 * pi, 1800 + 108 * pi, 1800 + 108 * pi}},
    {"PinsThroughAPlate",  // cut out of it before any plane
     [](Scene& s) {
       ZavBody* plate = s.Block(75, 50, 19);
       // A row holds the pin's place, the height at which it starts and its length. The plate has
       // 75 * 50 * 19 = 71250 and loses 64 * 19 pi to each of six pins, together 7296 pi.
       const double pins[][4] = {{12, 12, -17, 61}, {37, 12, 5, 49},  {63, 12, 1, 17},
                                 {12, 37, 0, 50},   {37, 37, -2, 47}, {63, 37, -3, 50}};
       for (const auto& [x, y, from, high] : pins)
         plate = s.Joined(s.Cut(plate, s.Cylinder(x, y, 8, 40, -10)), s.Cylinder(x, y, 8, high, from));
       // These bores end inside their pins, so a core is left below each. The first begins at 10
       // in a pin from -2 to 45: 4 * 12 = 48 pi lie below it, and 64 * 47 - 4 * 47 = 2820 pi
       // around both. The second gives 350 pi and 1950 pi in the same way.
       return s.Cut(s.Cut(plate, s.Cylinder(37, 37, 2, 40, 10)), s.Cylinder(63, 37, 5, 40, 11));
     },
     {71250 - 7296 * pi, 3904 * pi, 3200 * pi, 3136 * pi, 2820 * pi, 1950 * pi, 1088 * pi, 350 * pi, 48 * pi}},
    {"LidOfSplines",  // its rounds meet in mitres, which stay splines
     [](Scene& s) {
       ZavBody* lid = s.Filleted(s.Block(100, 60, 20), {{50, 0, 20}, {50, 60, 20}, {0, 30, 20}, {100, 30, 20}}, 3);
       // The conversion keeps the form but turns the surfaces into splines, so that planes and
       // cylinders have to be found by their shape instead of by their type.
       return ZavBodyOf(s.factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*lid)).Shape());
     },
     {2322.74, 3306.7, 3306.7, 3306.7, 5629.45, 13600, 14580, 14580, 14580, 44180}},
    {"BlockRoundedAllOver",  // balls at its corners: a core, and half rings around it
     [](Scene& s) {
       std::vector<EdgeAt> edges;
       // A pass names one edge along x, one along y and one along z, each by its middle. Four
       // passes give all twelve edges of the block.
       for (const double i : {0, 1})
         for (const double j : {0, 1})
           edges.insert(edges.end(), {{30, 40 * i, 20 * j}, {60 * i, 20, 20 * j}, {60 * i, 40 * j, 10}});
       return s.Filleted(s.Block(60, 40, 20), edges, 4);
     },
     {38066.5, 4185.56, 4185.56}},
    {"PackageOfAChip",  // its walls lean away from the line where two moulds part, and all other edges are round
     [](Scene& s) {
       // With y as the main direction and x as the second, the wedge's height runs downwards, from
       // its full face at 0 to the smaller one at -10. The mirror at z = 0 then makes the upper
       // half, and both share the full face.
       const gp_Ax2 below({0, 0, 0}, {0, 1, 0}, {1, 0, 0});
       ZavBody* half = ZavBodyOf(s.factory, BRepPrimAPI_MakeWedge(below, 60, 10, 40, 2, 2, 58, 38).Solid());
       const ZavMathTransformation mirror(ZavMathPlane(ZavMathPoint(), ZavMathVector(0, 0, 1)));
       std::vector<EdgeAt> edges;
       for (const double z : {-1, 1}) {
         // A slanted edge runs from a corner such as (0, 0, 0) to (2, 2, -10), so its middle is at
         // (1, 1, -5). The edges at z = 0 are left out of the list and stay sharp.
         for (const double x : {1, 59}) edges.insert(edges.end(), {{x, 1, 5 * z}, {x, 39, 5 * z}});
         edges.insert(edges.end(), {{30, 2, 10 * z}, {30, 38, 10 * z}, {2, 20, 10 * z}, {58, 20, 10 * z}});
       }
       return s.Filleted(s.Joined(half, ZavfynBodyUtil::TransformBody(half, mirror, &s.factory)), edges, 2);
     },
     {36914.3, 3468.82, 3468.82}},
    {"HolesApart",
     [](Scene& s) {
       // The holes end at 38 and begin at 69, which puts the cut at 53.5. The first piece is 53.5
       // * 2400 - 2560 * pi, about 120357.52, and the second 46.5 * 2400 - 2160 * pi.
       ZavBody* drilled = s.Cut(s.Block(100, 60, 40), s.Cylinder(30, 30, 8, 50, -5));
       return s.Cut(drilled, Lying(s, s.Cylinder(0, 0, 6, 80), {75, 70, 20}));
     },
     {120357.5228, 104814.1599}},
};

// Holds no state of its own: the scene is made in each test body, so no geometry passes from one
// case to the next. A test written for it runs once for each entry of the table.
class Partitioning : public testing::TestWithParam<Case> {};

}  // namespace

TEST_P(Partitioning, GivesVolumesThatSweep) {
  Scene scene;
  ZavBody* body = GetParam().make(scene);
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *body);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // A return value of 0 alone would not do, since a finished run could still carry an error; both
  // are asked.
  EXPECT_EQ(op->GetLastError(), nullptr);
  ExpectSweptPartition(scene, body, op->GetResult(), GetParam().volumes);
}

INSTANTIATE_TEST_SUITE_P(Of, Partitioning, testing::ValuesIn(Cases), [](const auto& info) { return info.param.name; });

// Turns and moves no distances within the solid, so the same volumes are expected. A search that
// favours the axes of space would find other cuts here.
TEST_P(Partitioning, DoesNotDependOnHowTheSolidLies) {
  Scene scene;
  const ZavMathPoint origin;
  ZavMathTransformation turn;
  // Three turns of 20 degrees, one after the other about x, y and z, so that the flat faces of the
  // cases, which mostly look along an axis, no longer do.
  for (const ZavMathVector& axis : {ZavMathVector(1, 0, 0), ZavMathVector(0, 1, 0), ZavMathVector(0, 0, 1)})
    turn = turn * ZavMathTransformation(ZavMathLine(origin, axis), pi / 9);
  ZavBody* body = ZavfynBodyUtil::TransformBody(GetParam().make(scene), turn, &scene.factory);
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *body);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  ExpectSweptPartition(scene, body, op->GetResult(), GetParam().volumes);
}

// When there is nothing to cut, the result is the very body that was handed in and not a copy of
// it, with its name unchanged, and the report tells of one partition at depth 0.
TEST(PartitioningOf, SolidsThatSweepCutsNothing) {
  Scene scene;
  ZavBody* bevelled = scene.Joined(scene.Cylinder(0, 0, 32, 4), scene.Cone(0, 0, 32, 26, 5, 4));
  ZavBody* const solids[] = {
      scene.Cut(bevelled, scene.Cylinder(0, 0, 27, 20, -5)),  // two half rings would mesh worse
      scene.Block(100, 60, 20),
      scene.Cylinder(0, 0, 20, 50),
      scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 10}}),
      scene.Cut(scene.Block(100, 50, 100), scene.Block({20, -1, 20}, {101, 51, 101})),
  };
  for (ZavBody* body : solids) {
    // Kept as a copy, since the run works on the same body and the name is compared afterwards.
    const std::string name = body->GetName();
    const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *body);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetResult(), body);
    EXPECT_EQ(op->GetLastError(), nullptr);
    EXPECT_EQ(body->GetName(), name);
    ZavHoxOutput output;
    op->DumpOutput(output);
    for (const char* part : {"##Sweepable domains : 100 %", " nbPart 0 InconsistentDirection 0 QualityGrade A",
                             "| depth | 0 | nbpartitions | 1| FullySweepable |"})
      EXPECT_NE(output.GetText().find(part), std::string::npos) << output.GetText();
  }
}

// What is still being tried out, and off, must not harm what works without it.
TEST(PartitioningOf, SimpleSolidsWorksWithEveryTrialSwitch) {
  for (const char* name : {"AP_AutoMerger_Quality", "AP_IR1230016_2", "AP_IR1230016_3", "AP_Limited",
                           "AP_MaxDiagUsingOBB", "AP_NeighbourImpact", "AP_SmoothModel"})
    for (const Case& each : {Cases[0], Cases[3]}) {  // a plate with a boss, and one with a blind hole
      SCOPED_TRACE(std::string(name) + " " + each.name);
      // Switched on before the scene and the operator are made, and declared inside the loop, so
      // that its scope ends with the one solid it is meant for.
      const ZavScopedSwitch on = ZavScopedSwitch::Named(name, 1);
      Scene scene;
      ZavBody* body = each.make(scene);
      const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *body);
      ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
      ExpectSweptPartition(scene, body, op->GetResult(), each.volumes);
    }
}

TEST(PartitioningOf, SomeVolumesLeavesTheOthers) {
  Scene scene;
  const auto plate = [&](double x) {
    return scene.Joined(scene.Block({x, 0, 0}, {x + 100, 100, 20}), scene.Cylinder(x + 50, 50, 20, 30, 20));
  };
  // The plates meet at x = 100, where gluing leaves a wall between them instead of making them one
  // volume.
  ZavBody* both = scene.Glued({plate(0), plate(100)});
  ZavListPtrZavCell volumes;
  both->GetAllCells(3, volumes);
  // The lists of the kernel count from 1, so this names the second of two volumes. It is to become
  // two, which makes three with the one left alone.
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *both, {volumes[2]});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_EQ(VolumesOf(op->GetResult()).size(), 3);
  ZavListPtrZavCell after;
  op->GetResult()->GetAllCells(3, after);
  // Looks for the same cell object, not for one of equal form: a volume that was not named must
  // come through without being rebuilt.
  EXPECT_TRUE(after.Contains(volumes[1]));
}

TEST(PartitioningOf, SeveralVolumesKeepsTheWallsBetweenThem) {
  Scene scene;
  ZavBody* bolt = scene.Joined(scene.Cylinder(20, 20, 4, 10), scene.Cylinder(20, 20, 8, 5, 10));
  // The block is cut with the bolt before both are glued, so that they share the bolt's wall and
  // do not overlap. Shaft and head of the bolt are then parted into 16 * 10 = 160 pi and 64 * 5 =
  // 320 pi, while the block keeps its 16000 - 160 pi.
  ZavBody* both = scene.Glued({scene.Cut(scene.Block(40, 40, 10), bolt), bolt});
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *both);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  std::vector<double> sizes = VolumesOf(op->GetResult());
  std::ranges::sort(sizes);
  const double pi = std::numbers::pi;
  EXPECT_THAT(sizes, testing::Pointwise(testing::DoubleNear(0.01), {160 * pi, 320 * pi, 16000 - 160 * pi}));
}

// What is not to be cut does not count.
TEST(PartitioningOf, AVolumeThatSweepsBesideOneThatDoesNotCutsNothing) {
  Scene scene;
  ZavBody* peg = scene.Joined(scene.Block(40, 40, 10), scene.Block({10, 10, 10}, {20, 20, 30}));
  ZavBody* both = scene.Glued({peg, scene.Block({40, 0, 0}, {60, 40, 10})});
  ZavListPtrZavCell volumes;
  both->GetAllCells(3, volumes);
  // The block with the peg would need a cut, but it is not in the list. As the named volume sweeps
  // already, the body itself must come back.
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *both, {volumes[2]});
  EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_EQ(op->GetResult(), both);
}

// Nothing but three sides at each corner, and nowhere to cut.
static ZavBody* Pyramid(Scene& scene) {
  // The flags ask for a solid with ruled faces. The single vertex as the last section makes these
  // faces end in one point. The volume is 800 * 30 / 3 = 8000, on which a later test relies.
  BRepOffsetAPI_ThruSections faces(true, true);
  faces.AddWire(BRepBuilderAPI_MakePolygon(gp_Pnt(0, 0, 0), gp_Pnt(40, 0, 0), gp_Pnt(0, 40, 0), true).Wire());
  faces.AddVertex(BRepBuilderAPI_MakeVertex(gp_Pnt(10, 10, 30)));
  return ZavBodyOf(scene.factory, faces.Shape());
}

TEST(PartitioningOf, APyramidOrAnEmptyBodyIsRefused) {
  Scene scene;
  // One has a volume that offers no cut, the other has no volume at all. Both must end with the
  // same error number and without a result.
  for (ZavBody* body : {Pyramid(scene), scene.factory.CreateBody()}) {
    const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *body);
    EXPECT_NE(op->Run(), 0);
    EXPECT_EQ(op->GetResult(), nullptr);
    // Has to stop the test on null, because the next lines read from the error.
    ASSERT_TRUE(op->GetLastError());
    EXPECT_EQ(op->GetLastError()->GetNumber(), 9120);
    EXPECT_FALSE(op->GetLastErrorText().empty());
  }
}

TEST(PartitioningOf, ABlockWithoutACornerGivesASimpleSplit) {
  Scene scene;
  // The missing corner takes 50 * 30 * 20 = 30000 from 480000. Its tool reaches 1 beyond the block
  // on three sides, so that it cuts through them cleanly.
  ZavBody* body = scene.Cut(scene.Block(100, 80, 60), scene.Block({50, 50, 40}, {101, 81, 61}));
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *body);
  ASSERT_EQ(op->Run(), 0);
  const double smaller = VolumesOf(op->GetResult())[0];
  // Three answers are equally good: the notch goes on along x, y or z to the other side, which
  // cuts off 50 * 30 * 20 = 30000, 50 * 50 * 20 = 50000 or 50 * 30 * 40 = 60000. The limits lie
  // between these, so the smaller piece found picks the answer it is then compared with.
  const double expected = smaller < 40000 ? 30000 : smaller < 55000 ? 50000 : 60000;
  ExpectSweptPartition(scene, body, op->GetResult(), {expected, 450000 - expected});
}

TEST(PartitioningOf, WhatCannotBeSweptWarnsAndShowsIt) {
  Scene scene;
  ZavBody* body = scene.Joined(Pyramid(scene), scene.Cylinder(10, 10, 4, 10, -10));
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *body);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // The run counts as a success although a part stays unswept; what is left is told by the warning
  // alone, which must be there before it is read.
  ASSERT_TRUE(op->GetWarning());
  const ZavHoxDiagnosis& warning = *op->GetWarning()->GetDiagnoses().front();
  EXPECT_EQ(warning.GetKey(), "TopOpInAutoPartitioningPartlyUnsweepable");
  ASSERT_EQ(warning.GetLocation().Size(), 1);
  const double share = 100 * Volume(warning.GetLocation()[1]) / Volume(body);
  EXPECT_GT(share, 0.5);
  // The share is rounded up to whole percents, so that even a small rest is not told as 0 %: 3.2
  // becomes "4 %".
  EXPECT_EQ(warning.GetRequest(), std::to_string(static_cast<int>(std::ceil(share))) + " %");
  EXPECT_EQ(op->GetLastWarningText(), "A part of the body still cannot be swept.");
  ASSERT_FALSE(op->GetLastWarningCells().IsEmpty());
  // The cells that are shown belong to the body handed in and not to its partition, so a caller
  // can mark them in what the user already has.
  for (const ZavCell* cell : op->GetLastWarningCells()) EXPECT_TRUE(body->Contains(cell));
}

// The cut between the two holes crosses a face that is 0.005 wide, which leaves an edge as short. Beside something that
// nothing sweeps, that counted as bad quality of the whole partition, which was refused.
TEST(PartitioningOf, WhatIsNarrowInTheSolidItselfIsNoFaultOfItsPartition) {
  Scene scene;
  // The second block adds a step 0.005 high below the bar, over 4 of its width of 10. That is the
  // narrow face which the cut between the two holes has to cross.
  ZavBody* bar = scene.Joined(scene.Block({-10, 5, -20}, {50, 15, -10}), scene.Block({-10, 5, -20.005}, {50, 9, -20}));
  bar = scene.Cut(bar, Lying(scene, scene.Cylinder(0, 0, 2, 30), {35, 20, -15}));
  bar = scene.Cut(bar, scene.Cylinder(5, 10, 2, 30, -25));
  ZavBody* body = ZavBodyOf(scene.factory, CompoundOf({ZavShapeOf(*bar), ZavShapeOf(*Pyramid(scene))}));
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *body);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // Bar and pyramid are two volumes from the start, so more than two means that the bar was really
  // cut. The pyramid then has to stay whole in the warning, with its 8000.
  EXPECT_GT(op->GetResult()->GetNbCells(3), 2);
  ASSERT_TRUE(op->GetWarning());
  EXPECT_NEAR(Volume(op->GetWarning()->GetDiagnoses().front()->GetLocation()[1]), 8000, 1);
}

// Most of them, and the warning tells the same share as who asks for each volume.
TEST(PartitioningOf, WhatNoKnownCutsDoForLeavesLittle) {
  // The solids are made by plain function pointers, so their lambdas must capture nothing. The
  // limit is the share of the whole volume that must be swept, not a share of the number of
  // volumes.
  struct Hard {
    const char* name;
    ZavBody* (*make)(Scene&);
    double least;  // percent
  };
  const Hard solids[] = {
      {"clevis on a stem, with a hole for its pin",
       [](Scene& s) {
         ZavBody* fork = s.Joined(s.Block(30, 30, 30), s.Cylinder(15, 15, 9, 30, -30));
         ZavBody* open = s.Cut(fork, s.Block({-1, 10, 8}, {31, 20, 31}));
         return s.Cut(open, Lying(s, s.Cylinder(0, 0, 4, 32), {15, 31, 20}));
       },
       90},
      {"pins on a bar that stand two ways",
       [](Scene& s) {
         ZavBody* bar = s.Joined(s.Cylinder(0, 0, 15, 120, -60), Lying(s, s.Cylinder(0, 0, 8, 40), {0, 40, -25}));
         // A quarter turn about y lays the upright cylinder along x. The other pin lies along y,
         // so no single direction serves both.
         const ZavMathTransformation turn(ZavMathLine({0, 0, 0}, {0, 1, 0}), pi / 2);
         return s.Joined(bar, ZavfynBodyUtil::TransformBody(s.Cylinder(-25, 0, 8, 40), turn, &s.factory));
       },
       90},
      {"plate with a thread in its hole",
       [](Scene& s) {
         BRepBuilderAPI_MakePolygon groove;
         for (const gp_Pnt& corner :
              {gp_Pnt(3.9, 0, -1.2), gp_Pnt(4.6, 0, -0.8), gp_Pnt(4.6, 0, -0.6), gp_Pnt(3.9, 0, -0.2)})
           groove.Add(corner);
         groove.Close();
         const TopoDS_Shape wound = SweptAlong(BRepBuilderAPI_MakeFace(groove.Wire()), {gp::OZ(), 1.25, 6});
         const ZavBody* plate = s.Cut(s.Block({-12, -12, 0}, {12, 12, 5}), s.Cylinder(0, 0, 4, 5));
         return ZavBodyOf(s.factory, BRepAlgoAPI_Cut(ZavShapeOf(*plate), wound));
       },
       95},
  };
  for (const Hard& solid : solids) {
    SCOPED_TRACE(solid.name);
    Scene scene;
    ZavBody* body = solid.make(scene);
    const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *body);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    // Measures the partition a second time with an operator of its own, so that the warning is not
    // compared with the numbers it was made from.
    const auto checker = ZavCreatefynPartitionQualityCheckerOpe(&scene.factory, scene.topData, *op->GetResult());
    ASSERT_EQ(checker->Run(), 0);
    double swept = 0;
    // The bodies count from 1, and one without a sweep direction adds nothing to the sum.
    for (int i = 1; i <= checker->GetSweepableBodyNumber(); ++i)
      if (checker->GetSweepDirectionsNumber(i) > 0) swept += Volume(checker->GetSweepableBody(i)->GetBody());
    const double share = 100 * swept / Volume(body);
    EXPECT_GT(share, solid.least);
    // The warning must name the rest, rounded up: with 96.3 percent swept, 3.7 are left and the
    // text is "4 %". Without a warning nothing may be left but what rounding explains.
    if (const auto warning = op->GetWarning())
      EXPECT_EQ(warning->GetDiagnoses().front()->GetRequest(),
                std::to_string(static_cast<int>(std::ceil(100 - share))) + " %");
    else
      EXPECT_GT(share, 99.999);
  }
}

TEST(PartitioningOf, AHubWithAnArmCutsTheArmOff) {
  Scene scene;
  ZavBody* body = scene.Joined(scene.Cylinder(0, 0, 25, 20), scene.Block({0, -8, 5}, {100, 8, 15}));
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *body);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  const std::vector<double> volumes = VolumesOf(op->GetResult());
  // The arm ends at the hub's round wall. Of its 16000 about 3930.64 lie inside the radius of 25,
  // which leaves the 12069.36 looked for here. A flat cut at the hub would give another number.
  EXPECT_TRUE(std::any_of(volumes.begin(), volumes.end(), [](double each) {
    return std::abs(each - 12069.356) < 0.01;
  })) << testing::PrintToString(volumes);
  ZavHoxOutput output;
  op->DumpOutput(output);
  EXPECT_NE(output.GetText().find("##Sweepable domains : 100 %"), std::string::npos) << output.GetText();
}

TEST(PartitioningOf, ASphereGivesACoreAndTwoHalfRings) {
  Scene scene;
  ZavBody* ball = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(20).Solid());
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *ball);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // The core is a cylinder of half the ball's radius with caps of the ball on its ends. The ring
  // around it has 4 / 3 * pi * (400 - 100) ^ 1.5, about 21765.59, and is split into two equal
  // halves.
  ExpectSweptPartition(scene, ball, op->GetResult(), {11744.7293, 10882.7962, 10882.7962});
}

namespace {

// The members are made in this order, and each needs those before it; they go in the reverse
// order, so the operator ends before its scene. It has not run yet, which lets a test set modes
// and callbacks first.
struct ShaftWithCollar : testing::Test {
  Scene scene;
  ZavBody* shaft = Cases[2].make(scene);
  std::unique_ptr<ZavfynAutoPartitioningOpe> op =
      ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *shaft);
};

}  // namespace

TEST_F(ShaftWithCollar, IsCutOnceInOnePartitionMode) {
  // Must come before Run. The same shaft gives three volumes without it, so two mean that the
  // search ended after its first cut.
  op->SetOnePartitionMode();
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(VolumesOf(op->GetResult()).size(), 2);
}

TEST_F(ShaftWithCollar, IsLeftAloneWhenTheCallerStops) {
  // Says stop at the first question. The run must then fail and hold no result, not even one that
  // is half cut.
  op->GetPersistentOperatorImpl()->GetPersistentContext()->SetInterruptCallback([](int) { return true; });
  EXPECT_EQ(op->Run(), 1);
  EXPECT_EQ(op->GetResult(), nullptr);
}

// Wherever the caller says so, and be it only once.
TEST(PartitioningOf, ARodWithABallIsWholeOrStopped) {
  Scene scene;
  ZavBody* ball = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(gp_Pnt(0, 0, 60), 10).Solid());
  ZavBody* rod = scene.Joined(scene.Cylinder(0, 0, 5, 60), ball);
  // Runs a fresh operator that is told to stop at one given question, and returns the number of
  // volumes, or 0 if it stopped. How often it asked comes back through the reference, also when it
  // ran to its end.
  const auto stopAt = [&](int question, int& asked) {
    const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *rod);
    asked = 0;
    op->EnableInterrupt([&](int, int) { return ++asked == question; });
    if (op->Run() == 0) return op->GetResult()->GetNbCells(3);
    EXPECT_EQ(op->GetResult(), nullptr);
    EXPECT_TRUE(op->GetLastError() && op->GetLastError()->IsInterruption()) << question;
    return 0;
  };
  int all = 0, asked = 0;
  // The count starts at 1, so question 0 is not reached, and this run gives both the full result
  // and the number of questions.
  const int whole = stopAt(0, all);
  EXPECT_GT(whole, 1);
  // In the first half of the questions a stop must still be obeyed. Later ones may come when the
  // result is already complete, so the loop accepts nothing or the whole, but no number between.
  // It tries each fifth question to save time.
  EXPECT_EQ(stopAt(all / 2, asked), 0);
  for (int question = all / 2 + 5; question <= all; question += 5) {
    const int volumes = stopAt(question, asked);
    EXPECT_TRUE(volumes == 0 || volumes == whole) << question << " of " << all;
  }
}

TEST_F(ShaftWithCollar, TellsHowFarItIs) {
  std::vector<double> progress;
  op->GetPersistentOperatorImpl()->GetPersistentContext()->SetProgressCallback(
      [&](double percent) { progress.push_back(percent); });
  ZavHoxOutput text;
  // The trace has to be there before the run, since it collects what is told on the way.
  const ZavScopedTrace trace(text);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_GT(progress.size(), 1);  // also on the way
  EXPECT_TRUE(std::is_sorted(progress.begin(), progress.end()));
  EXPECT_EQ(progress.back(), 100);
  EXPECT_NE(text.GetText().find("#Sweepable domains 100 %"), std::string::npos);
}

TEST_F(ShaftWithCollar, HasAJournalOfItsFaces) {
  ASSERT_EQ(op->Run(), 0);
  ZavListPtrZavGeometry pieces;
  scene.journal.FindLasts(FaceAt(shaft, {15, 0, 30}), pieces);  // the ring around the thin end
  const ZavFace* ring = FaceAt(op->GetResult(), {15, 0, 30});
  // A face that no cut touched may be missing from the journal, but then it is still the shaft's
  // own. One of the two must hold, or what hangs on the face would be lost.
  EXPECT_TRUE(pieces.Contains(ring) || shaft->Contains(ring));
}

TEST(PartitioningFilm, MovesPiecesApartAndBack) {
  Scene scene;
  ZavBody* shaft = Cases[1].make(scene);  // a thick part below a thin one
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *shaft);
  // Has to be set before Run, which is when the pieces for the frames come about.
  op->SetDemoMode(true);
  ASSERT_EQ(op->Run(), 0);
  ZavListPtrListPOfZavBody lists;
  op->GetDemoBodies(lists);
  std::vector<std::unique_ptr<ZavListPtrZavBody>> frames(lists.begin(), lists.end());  // they are the caller's
  ASSERT_EQ(frames.size(), 9);  // three for each of two levels, and three for the way back
  // Gives the heights of the pieces in one frame, sorted, because the order of the bodies in a
  // frame is not promised.
  const auto heights = [&](int frame) {
    std::vector<double> middles;
    for (const ZavBody* body : *frames[frame]) middles.push_back(body->GetBoundingBox().GetBoxCenter().GetZ());
    std::sort(middles.begin(), middles.end());
    return middles;
  };
  EXPECT_EQ(frames[2]->Size(), 1);
  // Each piece moves away by half the distance between those middles: (55 - 80 / 3) / 2 = 85 / 6,
  // about 14.17. The boxes' centres thus go from 20 and 55 to about 5.83 and 69.17, and the last
  // frame has them back.
  EXPECT_NEAR(heights(5).front(), 20 - 85. / 6, 1e-3);  // by the middles of their vertices, 80 / 3 and 55
  EXPECT_NEAR(heights(5).back(), 55 + 85. / 6, 1e-3);
  EXPECT_NEAR(heights(8).front(), 20, 1e-3);
  EXPECT_NEAR(heights(8).back(), 55, 1e-3);
}

// A disc closes the plate below the boss. It is a part of what cut it off, and belonged to neither before.
TEST(PartitioningOf, APlateWithABossTellsOfAllNewWalls) {
  Scene scene;
  BRepAlgoAPI_Fuse boss(BRepPrimAPI_MakeBox(40, 40, 20).Solid(),
                        BRepPrimAPI_MakeCylinder(gp_Ax2({20, 20, 10}, gp::DZ()), 8, 30).Solid());
  boss.SimplifyResult();
  // Walks the edges until it meets a circle at the given height. It has no end of its own, so the
  // solid must have such a border.
  const auto borderAt = [](const TopoDS_Shape& solid, double z) {
    TopExp_Explorer edge(solid, TopAbs_EDGE);
    const auto isBorder = [&](const BRepAdaptor_Curve& curve) {
      return curve.GetType() == GeomAbs_Circle && std::abs(curve.Circle().Location().Z() - z) < 1e-6;
    };
    while (!isBorder(BRepAdaptor_Curve(TopoDS::Edge(edge.Current())))) edge.Next();
    return TopoDS::Edge(edge.Current());
  };
  BRepFilletAPI_MakeChamfer foot(boss.Shape());
  foot.Add(2, borderAt(boss.Shape(), 20));
  BRepFilletAPI_MakeFillet rim(foot.Shape());
  // The border is looked up again in the chamfered solid, because a fillet takes edges of the
  // shape it was made for.
  rim.Add(2, borderAt(foot.Shape(), 40));
  ZavBody* solid = ZavBodyOf(scene.factory, rim.Shape());
  const auto cut = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *solid);
  ASSERT_EQ(cut->Run(), 0);
  ZavListPtrZavGeometry known;
  cut->GetLastRun()->GetJournalForLastResult()->FindAllLastGeometry(known);
  ZavListPtrZavFace faces;
  cut->GetResult()->GetAllFaces(faces);
  // A new wall must be known to the journal. A face that is in neither list would have come from
  // nowhere for whoever follows the faces.
  for (ZavFace* face : faces) EXPECT_TRUE(known.Contains(face) || solid->Contains(face));
}

TEST(AutoMerger, JoinsHalvesUnlessTheWallIsToStay) {
  Scene scene;
  for (const bool stays : {false, true}) {
    ZavBody* halves = scene.Glued({scene.Block(50, 60, 20), scene.Block({50, 0, 0}, {100, 60, 20})});
    const auto merger = ZavCreatefynAPAutoMergerOpe(&scene.factory, scene.topData, *halves);
    ZavHoxJournalList volumes(&scene.configuration);
    merger->SetVolumeJournalList(&volumes);
    // The wall is named by a point in its middle. It is the one face that both halves share, so
    // keeping it forbids the only merger there is.
    if (stays) merger->SetToKeepFaceHT(ZavListPtrZavFace{FaceAt(halves, {50, 30, 10})});
    ASSERT_EQ(merger->Run(), 0);
    EXPECT_EQ(VolumesOf(merger->GetResult()).size(), stays ? 2 : 1);
    EXPECT_NEAR(Volume(merger->GetResult()), 120000, 0.01);
    EXPECT_EQ(volumes.GetNbItems(), stays ? 0 : 1);
    // Two blocks with a common wall have 6 + 6 - 1 = 11 faces. Once joined, the halves of the long
    // sides must be one face again, which leaves 6.
    EXPECT_EQ(FaceCount(merger->GetResult()), stays ? 11 : 6);
  }
}

// The wall of each bar only touches the other bar beyond the plane between them.
TEST(PartitioningOf, ABentBarCutsAlongItsMitre) {
  for (const double angle : {30, 60}) {
    Scene scene;
    const auto leg = [&](double side) {
      // Half the angle to either side of z, so that the legs mirror each other at x = 0 and that
      // plane is their mitre.
      const gp_Vec way(side * std::sin(angle / 2 * ZavDegreeToRadian), 0, std::cos(angle / 2 * ZavDegreeToRadian));
      // Starts 60 before the bend, so that the whole blunt end lies beyond the mitre and is cut
      // away. At 30 degrees its nearest point is at -60 * sin 15 + 15 * cos 15, about -1, which is
      // just enough.
      const gp_Ax2 from(gp_Pnt((-60 * way).XYZ()), way);
      const TopoDS_Shape beyond = BRepPrimAPI_MakeBox({0, -99, -300}, gp_Pnt(side * -300, 99, 300)).Solid();
      return BRepAlgoAPI_Cut(BRepPrimAPI_MakeCylinder(from, 15, 130).Solid(), beyond).Shape();
    };
    BRepAlgoAPI_Fuse bar(leg(1), leg(-1));
    bar.SimplifyResult();
    const auto cut =
        ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *ZavBodyOf(scene.factory, bar.Shape()));
    ASSERT_EQ(cut->Run(), 0);
    EXPECT_EQ(cut->GetLastWarning(), nullptr) << angle;
    EXPECT_EQ(VolumesOf(cut->GetResult()).size(), 2) << angle;
  }
}

// A bore through one wall: each half of the pipe can be swept, but not both as one.
TEST(AutoMerger, LeavesVolumesThatCannotBeSweptTogether) {
  Scene scene;
  const auto alongX = [&](double from, double radius, double length) {
    return ZavBodyOf(scene.factory,
                     BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(from, 0, 0), gp::DX()), radius, length).Solid());
  };
  const ZavBody* tee = scene.Joined(scene.Cylinder(0, 0, 15, 100, -50), alongX(0, 8, 50));
  // The small bore starts on the axis and so opens one wall, while the large one goes through from
  // end to end.
  ZavBody* pipe = scene.Cut(scene.Cut(tee, scene.Cylinder(0, 0, 10, 120, -60)), alongX(0, 4, 60));
  const auto cut = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *pipe);
  ASSERT_EQ(cut->Run(), 0);
  const auto merger = ZavCreatefynAPAutoMergerOpe(&scene.factory, scene.topData, *cut->GetResult());
  ASSERT_EQ(merger->Run(), 0);
  // The numbers are compared exactly, which holds because volumes that are left alone are not
  // computed from other geometry.
  EXPECT_EQ(VolumesOf(merger->GetResult()), VolumesOf(cut->GetResult()));
}

// A wall does not go on a way around it.
TEST(AutoMerger, LeavesAWallBetweenFourBlocks) {
  Scene scene;
  ZavBody* blocks = scene.Glued({scene.Block(10, 10, 10), scene.Block({10, 0, 0}, {20, 10, 10}),
                                 scene.Block({0, 10, 0}, {10, 20, 10}), scene.Block({10, 10, 0}, {20, 20, 10})});
  const auto merger = ZavCreatefynAPAutoMergerOpe(&scene.factory, scene.topData, *blocks);
  // Only the wall between the first two blocks is kept. Each may still join the block behind it,
  // which gives two bars. Joining these as well would leave the kept wall standing inside a single
  // volume.
  merger->SetToKeepFaceHT(ZavListPtrZavFace{FaceAt(blocks, {10, 5, 5})});
  ASSERT_EQ(merger->Run(), 0);
  EXPECT_EQ(VolumesOf(merger->GetResult()).size(), 2);
}

// --- What developers see ----------------------------------------------------------------------------------------

TEST_F(ShaftWithCollar, IsDrawnWithItsCuts) {
  const TemporaryFolder folder;
  const std::string path = folder / "cuts.dot";
  const ZavScopedSwitch drawn = ZavScopedSwitch::Environment("DebugGraph", path);
  ASSERT_EQ(op->Run(), 0);
  std::stringstream graph;
  // If nothing was written, the text stays empty and each of the parts below is reported as not
  // found.
  graph << std::ifstream(path).rdbuf();
  for (const char* part : {"Element : ", " | Cutting Method : neighbourextrapolation", "CPU Time : ", "R.1 #",
                           "Sweepable Volume", "GlobalCutBody #1", "Number of Volumes : 3", "Sweepability Rate : 100%"})
    EXPECT_NE(graph.str().find(part), std::string::npos) << part << "\n" << graph.str();
}

TEST_F(ShaftWithCollar, IsColouredByHowWellItSweeps) {
  ZavHoxOutput text;
  const ZavScopedTrace trace(text);
  ASSERT_EQ(op->Run(), 0);
  ZavListPtrZavFace faces;
  op->GetResult()->GetAllFaces(faces);
  for (const ZavFace* face : faces) {
    ASSERT_TRUE(ZavHoxDebug::GetColor(face));
    EXPECT_GT(ZavHoxDebug::GetColor(face)->green, 4);
  }
}

// A harness that repeats recorded runs reads at a glance whether other rules made them better.
TEST_F(ShaftWithCollar, TellsWhetherARecordedRunWasBetter) {
  // Gives the values that the recorded ones are held against: a rate of 100 and three volumes.
  ASSERT_EQ(op->Run(), 0);
  const struct {
    double rate;
    int nbVolumes;  // of the recorded partition; 0 when it is not there any more
    const char* change;
  } cases[] = {
      {100, 3, ""},
      {100, 5, " Improvement - Same Result Rate : 100 and less partitions : 2 < 4\n"},
      {100, 2, " Regression - Same Result Rate : 100 but more partitions : 2 > 1\n"},
      {80, 2, " Improvement - Result Rate higher than previous one : 100 > 80 but more partitions : 2 > 1\n"},
      {80, 0, " Improvement - Result Rate higher than previous one : 100 > 80\n"},
  };
  // The texts count cuts and not volumes, one less than these: five recorded volumes are told as
  // 4, and the three of this run as 2.
  for (const auto& [rate, nbVolumes, change] : cases) {
    const ZavRunUnderTest run({.output = "", .name = "shafts", .scenarioName = "collar", .workspaceLog = ""});
    ZavListPtrZavBody volumes;
    for (int i = 0; i < nbVolumes; ++i) volumes.Append(scene.Block({10. * i, 0, 0}, {10. * i + 10, 10, 10}));
    // With three volumes the run is compared with its own result. With none there is no recorded
    // body, and the text then leaves out the comparison of numbers.
    ZavTopCheckJournal recorded(nbVolumes == 3 ? op->GetResult() : nbVolumes > 0 ? scene.Glued(volumes) : nullptr);
    ZavMathStream written;
    written.OpenWriteStreamHeader(1, "");
    written.WriteShort(3, "iVersion");  // without the faces across which volumes disagree
    written.WriteDouble(rate);
    written.CloseWriteStreamHeader();
    ZavMathStream findings(written.GetBytes());
    ZavHoxOutput unused, text;
    // Comes first, because it hands over the recorded body whose volumes the next call counts.
    op->ValidateTopOutput(&recorded, unused);
    // The answer tells whether the rate is the same, not whether the run is good: more cuts at the
    // same rate still pass, and a better rate does not.
    EXPECT_EQ(op->ValidateOutput(findings, text), rate == 100);
    EXPECT_EQ(text.GetText(), change[0] ? std::string("AP_Rate--collar") + change : "");
  }
}

TEST(WatchedCut, LeavesThePlanesThatWereTried) {
  for (const bool isWatched : {false, true}) {
    const ZavScopedSwitch watched = ZavScopedSwitch::Environment("AUTO_PARTITIONING_DEBUG_MODE", isWatched ? "1" : "0");
    Scene scene;
    ZavBody* body = Cases[std::size(Cases) - 1].make(scene);  // two holes across each other
    // The operator is gone at the end of this line. What it left behind is looked for in the
    // factory, which owns the bodies.
    ASSERT_EQ(ZavCreatefynSweepableElementsSawyerOpe(&scene.factory, scene.topData, *body)->Run(), 0);
    ZavListPtrZavBody bodies;
    scene.factory.GetBodies(bodies);
    EXPECT_EQ(std::any_of(bodies.begin(), bodies.end(),
                          [](const ZavBody* each) {
                            // Bodies without a name give null here and have to be passed over.
                            const auto* name = each->FindAttribute<std::string>("Name");
                            return name && *name == "PlaneCutting#1";
                          }),
              isWatched);
  }
}
