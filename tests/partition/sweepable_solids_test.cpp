// Which solids can be swept, and how well; every answer is compared with the rules.

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRep_Builder.hxx>
#include <Geom_BezierCurve.hxx>
#include <TopoDS.hxx>

#include "SweptVolumes.h"
#include "ZavBodyKernel.h"
#include "ZavHoxDebug.h"
#include "ZavMathTransformation.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"

namespace {

// Builds small solids whose ways to be swept can be told by hand, and compares the counts, grades,
// colours and return codes that the checker gives for them with fixed numbers. A case pairs a body
// with the count of directions expected for each of its volumes; all cases are built in one scene,
// and the first test puts them through five placements. The other tests build a solid of their own
// for one rule each. Bodies are made with the factory of the test's scene, which the checker gets
// as well, and results are read only after a run.
struct Case {
  const char* name;
  ZavBody* body;
  std::vector<int> directions;  // of each volume
};

TopoDS_Shape Pyramid() {
  const gp_Pnt corners[] = {{0, 0, 0}, {40, 0, 0}, {40, 40, 0}, {0, 40, 0}};
  // Makes a solid with ruled sides, so that the four walls are flat triangles. The vertex added
  // last closes them in a point instead of a second end face.
  BRepOffsetAPI_ThruSections faces(true, true);
  faces.AddWire(BRepBuilderAPI_MakePolygon(corners[0], corners[1], corners[2], corners[3], true).Wire());
  faces.AddVertex(BRepBuilderAPI_MakeVertex(gp_Pnt(20, 20, 30)));
  return faces.Shape();
}

// Two of its walls have a bent side when it is swept along x.
TopoDS_Shape Trough() {
  BRepBuilderAPI_MakePolygon outline;
  // The bottom rises from 0 at both ends to 8 in the middle, so that the block is 20 high at its
  // ends but only 12 at x = 20.
  for (const gp_Pnt& corner :
       {gp_Pnt(0, 0, 0), gp_Pnt(20, 0, 8), gp_Pnt(40, 0, 0), gp_Pnt(40, 0, 20), gp_Pnt(0, 0, 20)})
    outline.Add(corner);
  outline.Close();
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire(), true).Face(), gp_Vec(0, 30, 0)).Shape();
}

TopoDS_Shape HalfOfBallRing() {
  // Only the upper half of the ball, from its equator to its pole at z = 20.
  const TopoDS_Shape dome = BRepPrimAPI_MakeSphere(20, 0, ZavMathPI / 2).Solid();
  // The bore takes the pole away: walls of radius 14 and 20 meet at z = sqrt(400 - 196), about
  // 14.3, well below the top of the cylinder.
  const TopoDS_Shape ring = BRepAlgoAPI_Cut(dome, BRepPrimAPI_MakeCylinder(14, 20).Solid()).Shape();
  // The box reaches 1 beyond the ring on its outer sides, so that only its side at x = 0 cuts and
  // the half with x > 0 is left.
  return BRepAlgoAPI_Cut(ring, BRepPrimAPI_MakeBox(gp_Pnt(-21, -21, -1), gp_Pnt(0, 21, 21)).Solid()).Shape();
}

// Counts take both ways along an axis: a free block has 3 x 2 = 6, a plate with a hole through it
// only the 2 along the hole. The number of entries is the number of volumes expected, which may
// exceed the number of bodies glued: the pin half inside a block gives three, as the part they
// share becomes a volume of its own.
std::vector<Case> CasesIn(Scene& scene) {
  // Block, plate and boss go into several cases, so the expected numbers hold only as long as the
  // scene's operations leave their arguments as they were.
  ZavBody* block = scene.Block(100, 60, 20);
  ZavBody* plate = scene.Block(100, 100, 20);
  // Stands exactly on top of the plate, at z = 20. Joined, the two are one volume without any
  // direction; glued, the wall between them stays, and they have 1 and 2.
  ZavBody* boss = scene.Cylinder(50, 50, 20, 30, 20);
  return {
      {"block", block, {6}},
      {"L-bracket", scene.Cut(scene.Block(100, 50, 100), scene.Block({20, -1, 20}, {101, 51, 101})), {2}},
      {"plate with hole", scene.Drilled(block, {{50, 30, 10}}), {2}},
      {"cylinder", scene.Cylinder(0, 0, 10, 30), {2}},
      {"tube", scene.Cut(scene.Cylinder(0, 0, 20, 30), scene.Cylinder(0, 0, 10, 32, -1)), {2}},
      {"hole with two chamfers",
       scene.Chamfered(scene.Drilled(block, {{50, 30, 10}}), {{60, 30, 0}, {60, 30, 20}}, 2),
       {2}},
      {"chamfered rim", scene.Chamfered(block, {{50, 0, 20}, {50, 60, 20}, {0, 30, 20}, {100, 30, 20}}, 3), {2}},
      {"rounded upright edge", scene.Filleted(block, {{0, 0, 10}}, 5), {2}},
      {"plate with boss", scene.Joined(plate, boss), {0}},
      {"notched block with rounds that lead around a corner",
       scene.Filleted(scene.Cut(scene.Block(30, 20, 20), scene.Cylinder(20, 20, 5, 22, -1)),
                      {{15, 0, 20}, {30, 10, 0}, {0, 0, 10}}, 3),
       {0}},
      {"plate that a round beside it touches, with a slit that closes up between them",
       scene.Joined(scene.Joined(scene.Block(30, 10, 10), scene.Cylinder(15, 18, 8, 10)),
                    scene.Block({15, 5, 0}, {30, 18, 10})),
       {2}},
      {"half of a ring cut out of a ball, whose wall has no pole", ZavBodyOf(scene.factory, HalfOfBallRing()), {2}},
      {"stepped shaft", scene.Joined(scene.Cylinder(0, 0, 20, 40), scene.Cylinder(0, 0, 10, 30, 40)), {0}},
      {"sphere", ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(20).Solid()), {0}},
      {"block with a bent bottom", ZavBodyOf(scene.factory, Trough()), {4}},
      {"pyramid", ZavBodyOf(scene.factory, Pyramid()), {0}},
      {"blind hole", scene.Cut(block, scene.Cylinder(50, 30, 10, 20, 10)), {0}},
      {"rounded rim", scene.Filleted(block, {{50, 0, 20}, {50, 60, 20}, {0, 30, 20}, {100, 30, 20}}, 3), {0}},
      {"plate and boss, glued", scene.Glued({plate, boss}), {1, 2}},
      {"shaft in three volumes",
       scene.Glued({scene.Cylinder(0, 0, 10, 30), scene.Cylinder(0, 0, 20, 40, 30), scene.Cylinder(0, 0, 12, 25, 70)}),
       {2, 0, 2}},
      {"pin half inside a block as wide as it",  // which runs out into nothing beside it
       scene.Glued({scene.Block({-20, 0, 0}, {20, 40, 10}), scene.Cylinder(0, 0, 20, 10)}),
       {0, 2, 2}},
      {"block on half of a wall", scene.Glued({block, scene.Block({100, 0, 0}, {120, 60, 10})}), {5, 6}},
      {"block in the middle of a wall", scene.Glued({block, scene.Block({100, 20, 5}, {120, 40, 15})}), {1, 6}},
      {"halves of a block", scene.Glued({scene.Block(50, 60, 20), scene.Block({50, 0, 0}, {100, 60, 20})}), {6, 6}},
  };
}

}  // namespace

TEST(SweepableSolids, HaveTheSameDirectionsWhereverTheyLie) {
  const ZavMathPoint origin;
  const auto turn = [&](const ZavMathVector& axis, double degrees) {
    return ZavMathTransformation(ZavMathLine(origin, axis), degrees * ZavDegreeToRadian);
  };
  // As built, turned about three axes, mirrored, and scaled both ways. Scaling shows whether an
  // answer hangs on absolute lengths: the block of 100 x 60 x 20 becomes 10 x 6 x 2 and then 1000
  // x 600 x 200.
  const ZavMathTransformation placements[] = {
      ZavMathTransformation(),
      turn({1, 0, 0}, 10) * turn({0, 1, 0}, 20) * turn({0, 0, 1}, 30),
      ZavMathTransformation(ZavMathPlane(origin, ZavMathVector(1, 0, 0))),
      ZavMathTransformation(origin, 0.1),
      ZavMathTransformation(origin, 10.0),
  };
  Scene scene;
  for (const Case& each : CasesIn(scene))
    for (const ZavMathTransformation& placement : placements) {
      // The index comes from the address of the element, so the loop variable has to stay a
      // reference into the array. "placed 3" is the scale of 0.1.
      SCOPED_TRACE(each.name + std::string(" placed ") + std::to_string(&placement - placements));
      ZavBody* placed = ZavfynBodyUtil::TransformBody(each.body, placement, &scene.factory);
      // Compares whole lists, so a wrong number of volumes fails here as well as a wrong count for
      // one of them.
      EXPECT_EQ(SweptVolumes(scene, placed).GetDirections(), each.directions);
    }
}

TEST(SweepableSolids, AreGraded) {
  Scene scene;
  const SweptVolumes block(scene, scene.Block(100, 60, 20));
  for (const double grade : block.GetGrades()) EXPECT_NEAR(grade, 1, 1e-9);
  // Volumes and directions are counted from 1. The length expected is that of the shortest edges
  // of the block, its height.
  EXPECT_NEAR(block.checker->GetSweepableBody(1)->GetSweepDirections()[1]->GetSmallestConstraintSuperEdgeLength(), 20,
              1e-9);

  // 100 x 60, 20 high at one end and 30 at the other.
  const SweptVolumes sloping(scene, ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(30, 100, 60, 20).Solid()));
  const std::vector<double> grades = sloping.GetGrades();
  // Stops the test here if the count is off, as the loop below reads six entries.
  ASSERT_EQ(grades.size(), 6);
  // The slope drops 10 over 100, so the sharper corner of the trapezoids has 84.2894 degrees, and
  // 84.2894 / 90 = 0.936549. The other four get the lower end over the higher one, 20 / 30.
  for (int i = 0; i < 6; ++i) EXPECT_NEAR(grades[i], i < 2 ? 0.936549 : 2.0 / 3, 1e-6);
}

TEST(SweepableSolids, AreMarkedForWhoeverWatches) {
  using Color = ZavHoxDebug::Color;
  Scene scene;
  ZavBody* sloping = ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(30, 100, 60, 20).Solid());
  // The trapezoid is the end at z = 0. The wall at x = 0 is a rectangle of 100 x 60 with four
  // right angles.
  const ZavFace *trapezoid = FaceAt(sloping, {10, 50, 0}), *wall = FaceAt(sloping, {0, 50, 30});
  const auto checker = ZavCreatefynPartitionQualityCheckerOpe(&scene.factory, scene.topData, *sloping);
  ASSERT_EQ(checker->Run(), 0);
  // The order of directions is not taken for granted: the search goes on to the one that starts at
  // this trapezoid. It ends because the wedge can be swept both ways between its trapezoids, so
  // that each is the start of one direction.
  int along = 1;
  while (!checker->GetSweepableBody(1)->GetSweepDirections()[along]->GetStartFaces().Contains(trapezoid)) ++along;
  EXPECT_EQ(checker->DisplaySweepDirectionQuality(1, along), 0);
  // Grey goes up to 15 and fits the grade: 15 x 0.936549 is about 14.05, which gives 14, while the
  // right angles of the wall give the full 15.
  EXPECT_EQ(*ZavHoxDebug::GetColor(trapezoid), (Color{14, 14, 14}));  // its corners have 84 degrees
  EXPECT_EQ(*ZavHoxDebug::GetColor(wall), (Color{15, 15, 15}));
  // The wedge has six directions, so that a seventh is refused with 1.
  EXPECT_EQ(checker->DisplaySweepDirectionQuality(1, 7), 1);
  checker->DisplayConstraintEdges();
  // The edge at x = 0, z = 0, where the trapezoid and the wall meet, is marked in full red.
  EXPECT_EQ(*ZavHoxDebug::GetColor(EdgeNear(sloping, {0, 50, 0})), (Color{15, 0, 0}));
}

// A roof with 35 degrees at its ridge. The hole runs through the ridge, so that neither slope is an end of its own.
TEST(SweepableSolids, MayEndOnSidesThatMeetGently) {
  BRepBuilderAPI_MakePolygon outline;
  // The ridge lies 15.765 above eaves that are 50 away, which makes 17.5 degrees for each slope
  // and 35 between them.
  for (const gp_Pnt& corner :
       {gp_Pnt(0, 0, 0), gp_Pnt(100, 0, 0), gp_Pnt(100, 0, 20), gp_Pnt(50, 0, 35.765), gp_Pnt(0, 0, 20)})
    outline.Add(corner);
  outline.Close();
  Scene scene;
  BRepPrimAPI_MakePrism roof(BRepBuilderAPI_MakeFace(outline.Wire(), true).Face(), gp_Vec(0, 60, 0));
  ZavBody* house = scene.Drilled(ZavBodyOf(scene.factory, roof.Shape()), {{50, 30, 10}});
  const auto checker = ZavCreatefynPartitionQualityCheckerOpe(&scene.factory, scene.topData, *house);
  ASSERT_EQ(checker->Run(), 0);
  // Up and down only, as the upright hole is in the way of any other direction.
  ASSERT_EQ(checker->GetSweepDirectionsNumber(1), 2);
  const ZavfynAPSweepDirection& up = *checker->GetSweepableBody(1)->GetSweepDirections()[1];
  // The flat bottom is one end, and both slopes together are the other: 1 + 2 faces.
  EXPECT_EQ(up.GetStartFaces().Size() + up.GetTargetFaces().Size(), 3);
}

// As files have it: an edge leads back for less than a thousandth of a millimetre before it leaves its corner.
TEST(SweepableSolids, MayHaveFreeBordersThatBeginWithInvisibleHooks) {
  // The second pole sets where the curve heads at first: with a positive back it starts towards
  // negative x. For 0.003, x is about -0.009 t + 81 t² near the start, which gets no further back
  // than 0.00000025 before it turns.
  const auto curveAt = [](double z, double back) {
    TColgp_Array1OfPnt poles(1, 4);
    poles(1) = {0, 0, z}, poles(2) = {-back, 0, z}, poles(3) = {27, 9, z}, poles(4) = {40, 0, z};
    return new Geom_BezierCurve(poles);
  };
  // Built with the second pole ahead of the corner, so the plate is extruded and drilled with a
  // border that has no hook yet.
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(curveAt(0, -0.003)).Edge());
  outline.Add(BRepBuilderAPI_MakePolygon({40, 0, 0}, {40, -20, 0}, {0, -20, 0}, {0, 0, 0}).Wire());
  BRepPrimAPI_MakePrism plate(BRepBuilderAPI_MakeFace(outline.Wire(), true).Face(), gp_Vec(0, 0, 5));
  Scene scene;
  ZavBody* drilled = scene.Drilled(ZavBodyOf(scene.factory, plate.Shape()), {{20, -8, 4}});
  // Swaps the hooked curve into the edges at the bottom and the top, in place, as copies of a
  // shape share their geometry. Both curves have the same end points and are at most 0.006 x 4/9,
  // about 0.0027, apart, which the tolerance of 0.005 covers. The point looked for lies just
  // outside the crest of the curve, near (23.9, 4).
  for (const double z : {0., 5.})
    BRep_Builder().UpdateEdge(TopoDS::Edge(ZavShapeOf(*EdgeNear(drilled, {24, 4.8, z}))), curveAt(z, 0.003), 0.005);
  const auto checker = ZavCreatefynPartitionQualityCheckerOpe(&scene.factory, scene.topData, *drilled);
  ASSERT_EQ(checker->Run(), 0);
  // Up and down along the hole, as without the hooks.
  EXPECT_EQ(checker->GetSweepDirectionsNumber(1), 2);
}

TEST(SweepableSolids, AreNotJudgedWhenTheCallerStops) {
  Scene scene;
  const auto checker = ZavCreatefynPartitionQualityCheckerOpe(&scene.factory, scene.topData, *scene.Block(10, 10, 10));
  // Has to be set before the run. This one asks to stop whenever it is called.
  checker->GetPersistentOperatorImpl()->GetPersistentContext()->SetInterruptCallback([](int) { return true; });
  EXPECT_EQ(checker->Run(), 1);
  // An interrupted run answers 1 and leaves no volumes behind, not even for a plain block that
  // would have six directions.
  EXPECT_EQ(checker->GetSweepableBodyNumber(), 0);
}
