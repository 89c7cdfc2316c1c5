// How cuts for partitions are planned: features, layers and columns by themselves, and what they leave.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRep_Builder.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <gp_Elips.hxx>
#include <numbers>

#include "CompoundKernel.h"
#include "CornerWallsKernel.h"
#include "CutSurfacesKernel.h"
#include "FaceGraph.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SolidLayers.h"
#include "SoundWallsKernel.h"
#include "SweepAgreement.h"
#include "SweptVolumes.h"
#include "VolumeMerge.h"
#include "ZavBodyKernel.h"
#include "ZavSweepJudge.h"

using std::numbers::pi;

// Planes along the sides of the blocks would just miss each other, but nobody needs these.
TEST(SweepPlanOf, NearlyFlushBlocksIsPlanned) {
  Scene s;
  ZavBody* body = s.Joined(s.Block(100, 60, 20), s.Block({20, 0, 20}, {40, 20, 30}));
  body = s.Joined(body, s.Block({20.004, 40, 20}, {50, 60, 30}));
  const SweepPlan plan = PlanSweeps(ZavShapeOf(*body), {}, 2000);
  EXPECT_TRUE(plan.isWhole);
}

// The gentle ridges of its ends make free rounds. One plane halves it, which other ways to cut it left no effort for.
TEST(SweepPlanOf, ARingWithFreeRoundsIsFoundWithLittleEffort) {
  Scene s;
  const std::vector<gp_Pnt> corners{{-16, -16, -1.86}, {0, -16, -2}, {16, -16, -1.86},
                                    {16, -16, 1.86},   {0, -16, 2},  {-16, -16, 1.86}};
  BRepBuilderAPI_MakePolygon profile;
  for (const gp_Pnt& corner : corners) profile.Add(corner);
  profile.Close();
  const TopoDS_Shape roofs = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(profile.Wire()), gp_Vec(0, 32, 0)).Shape();
  ZavBody* disc = ZavBodyOf(s.factory, BRepAlgoAPI_Common(ZavShapeOf(*s.Cylinder(0, 0, 15, 6, -3)), roofs).Shape());
  std::vector<EdgeAt> rims;
  for (const double x : {-10.6, 10.6})
    for (const double y : {-10.6, 10.6})
      for (const double z : {-1.9, 1.9}) rims.push_back({x, y, z});
  const ZavBody* ring = s.Cut(s.Filleted(disc, rims, 0.5), s.Cylinder(0, 0, 13, 8, -4));
  EXPECT_TRUE(PlanSweeps(ZavShapeOf(*ring), {}, 400).isWhole);
}

// As files have it: the bevel is parted into hundreds of patches, as a thread is.
TEST(SweepPlanOf, ARingWithABevelledHoleInItsWallIsPlanned) {
  const TopoDS_Shape ring =
      BRepAlgoAPI_Cut(BRepPrimAPI_MakeCylinder(9, 8).Shape(), BRepPrimAPI_MakeCylinder(4, 8).Shape());
  const TopoDS_Shape hole = BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(0, 0, 4), gp::DX()), 1.5, 20).Shape();
  const TopoDS_Shape bored = BRepAlgoAPI_Cut(ring, hole).Shape();
  BRepFilletAPI_MakeChamfer bevelled(bored);
  for (const TopoDS_Shape& edge : CellListOf(bored, TopAbs_EDGE))
    if (const gp_Pnt at = MiddlePoint(TopoDS::Edge(edge)); at.X() > 8 && std::hypot(at.Y(), at.Z() - 4) < 2)
      bevelled.Add(0.5, TopoDS::Edge(edge));
  int nbBevels = 0;
  for (const TopoDS_Face& face : FacesIn(bevelled.Shape())) {
    const auto bevel = Handle(Geom_BSplineSurface)::DownCast(BRep_Tool::Surface(face));
    if (bevel.IsNull()) continue;
    ++nbBevels;
    const double first = bevel->VKnot(1), length = bevel->VKnot(bevel->NbVKnots()) - first;
    for (int i = 1; i < 200; ++i) bevel->InsertVKnot(first + 0.005 * i * length, 1, 1e-9, false);
  }
  EXPECT_EQ(nbBevels, 2);
  EXPECT_TRUE(PlanSweeps(bevelled.Shape(), {}, 1000).isWhole);
}

// Their planes, each for itself, would cut what lies beside them, too.
TEST(SweepPlanOf, WallsOfABlindHoleGoOnTogether) {
  BRepBuilderAPI_MakePolygon outline(gp_Pnt(20, 20, 10), gp_Pnt(30, 20, 10), gp_Pnt(25, 28, 10), true);
  const TopoDS_Shape hole = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 99));
  const TopoDS_Shape block = BRepAlgoAPI_Cut(BRepPrimAPI_MakeBox(60, 50, 40).Shape(), hole).Shape();
  const std::vector<CutSurface> surfaces = FindCutSurfaces(block, CutSurfaces::Pockets);
  EXPECT_EQ(surfaces.size(), FindCutSurfaces(block, CutSurfaces::Plain).size() + 1);
  EXPECT_EQ(FacesThrough(BoxOf(block), surfaces.back()).size(), 3u);
}

// Walls that end where their boxes do leave parts with few faces, also where free forms take long to cross.
TEST(SweepPlanOf, ALargeBlockWithFreePocketsIsPartedIntoBoxesWithFewFaces) {
  Scene scene;
  ZavBody* body = scene.Block(160, 80, 30);
  const auto at = [](double x, double y, double angle, double radius) {
    return gp_Pnt(x + radius * std::cos(angle), y + radius * std::sin(angle), 20);
  };
  for (int pocket = 0; pocket < 24; ++pocket) {
    const double x = 12 + 19.5 * (pocket % 8), y = 15 + 25 * (pocket / 8);
    BRepBuilderAPI_MakeWire outline;
    for (int side = 0; side < 3; ++side) {
      TColgp_Array1OfPnt points(1, 4);
      for (int i = 0; i < 4; ++i) points(i + 1) = at(x, y, (3 * side + i) * 2 * pi / 9, i % 3 == 0 ? 6 : 7.5);
      outline.Add(BRepBuilderAPI_MakeEdge(GeomAPI_PointsToBSpline(points).Curve()));
    }
    const TopoDS_Face floor = BRepBuilderAPI_MakeFace(outline.Wire());
    body = scene.Cut(body, ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(floor, gp_Vec(2, 1, 11)).Shape()));
  }
  const TopoDS_Shape solid = ZavShapeOf(*body);
  EXPECT_EQ(FacesIn(solid).size(), 102u);
  const SweepCells cells(solid, FindHalves(solid, 25));
  EXPECT_GE(cells.Count(), 4);
  EXPECT_LE(cells.Count(), 12);
  for (int cell = 0; cell < cells.Count(); ++cell) EXPECT_LE(FacesIn(cells.ShapeOf(cell)).size(), 30u);
  EXPECT_TRUE(PlanSweeps(solid, {}, 2000).isWhole);
}

// Cut feature by feature, without any search.
static void ExpectSweptLayers(const ZavBody* body, Floors floors = Floors::Flat) {
  const TopoDS_Shape solid = ZavShapeOf(*body);
  const SweepCells cells(solid, FindLayers(solid, floors));
  EXPECT_GT(cells.Count(), 1);
  EXPECT_EQ(VolumeMerge(cells).FindUnswept().size(), 0u);
}

// Bevels along the rim and at the mouths of holes and pockets are walls of the columns beside them.
TEST(SweepPlanOf, ABevelledPlateWithHolesAndAPocketIsCutIntoColumnsBetweenItsSkins) {
  Scene scene;
  ZavBody* body = scene.Cut(scene.Block(80, 50, 8), scene.Block({10, 15, 5}, {30, 35, 9}));
  body = scene.Drilled(body, {{45, 25, 6}, {65, 12, 3}, {65, 38, 3}});
  body = scene.Chamfered(body, {{40, 0, 8}, {40, 50, 8}, {0, 25, 8}, {80, 25, 8}, {51, 25, 8}, {68, 12, 0}}, 1);
  const TopoDS_Shape solid = ZavShapeOf(*body);
  const SweepCells cells(solid, FindSkinColumns(solid));
  EXPECT_GT(cells.Count(), 1);
  EXPECT_EQ(VolumeMerge(cells).SizeOfUnswept(), 0);
}

TEST(SweepPlanOf, ALedgeThatEndsInPointsIsCutAtItsFloor) {  // between two round pockets that touch
  Scene scene;
  ZavBody* body = scene.Cut(scene.Block(50, 40, 10), scene.Cylinder(20, 20, 8, 20, 4));
  body = scene.Cut(scene.Cut(body, scene.Cylinder(22, 20, 10, 20, 7)), scene.Block({24, 15, 4}, {51, 25, 20}));
  const SweepCells cells(ZavShapeOf(*body), FindSkinColumns(ZavShapeOf(*body)));
  EXPECT_EQ(VolumeMerge(cells).FindUnswept().size(), 0u);
}

// The walls below them start in the middle of the rounds, and meet in the corners of the square one.
TEST(SweepPlanOf, APlateWithTwoNecksOnRoundedFeetIsCutIntoThreeColumns) {
  Scene scene;
  ZavBody* body = scene.Joined(scene.Block(80, 40, 13.9), scene.Block({10, 10, 13.9}, {21.5, 21.5, 34.6}));
  body = scene.Joined(body, scene.Cylinder(58, 20, 5.75, 20.7, 12.9));
  const TopoDS_Shape solid = ZavShapeOf(*scene.Filleted(
      body, {{15.75, 10, 13.9}, {15.75, 21.5, 13.9}, {10, 15.75, 13.9}, {21.5, 15.75, 13.9}, {58, 25.75, 13.9}}, 2.6));
  const SweepCells cells(solid, FindSkinColumns(solid));
  EXPECT_EQ(cells.Count(), 3);
  EXPECT_EQ(VolumeMerge(cells).SizeOfUnswept(), 0);
}

// The strips are parted from the columns below the wider round, and end in the corners of the outline; on a rim that
// has none, in two places.
TEST(SweepPlanOf, WhatLiesBelowRoundedRimsIsSweptAlongThem) {
  Scene scene;
  const auto rounded = [&](ZavBody* body, double height, double radius) {
    std::vector<EdgeAt> rim;
    for (const TopoDS_Shape& edge : CellListOf(ZavShapeOf(*body), TopAbs_EDGE))
      if (const gp_Pnt at = MiddlePoint(TopoDS::Edge(edge));
          std::abs(at.Z() - height) < 1e-6 && std::abs(PointAt(TopoDS::Edge(edge), 0).Z() - height) < 1e-6)
        rim.push_back({at.X(), at.Y(), at.Z()});
    return scene.Filleted(body, rim, radius);
  };
  ZavBody* plate = scene.Block(100, 60, 20);
  ZavBody* notched = scene.Cut(plate, scene.Block({40, -1, -1}, {60, 20, 21}));
  ZavBody* softened = scene.Filleted(plate, {{0, 0, 10}, {100, 0, 10}, {0, 60, 10}, {100, 60, 10}}, 12);
  ZavBody* topped = scene.Joined(rounded(plate, 20, 3), scene.Cylinder(50, 30, 12, 30, 10));
  const struct {
    const char* what;
    ZavBody* body;
    int nbVolumes;
  } cases[] = {{"plate", rounded(rounded(plate, 20, 3), 0, 5), 5},
               {"notched plate", rounded(notched, 20, 3), 9},
               {"plate with round uprights", rounded(rounded(softened, 20, 3), 0, 3), 3},
               {"disc", rounded(rounded(scene.Cylinder(0, 0, 30, 10), 10, 3), 0, 3), 3},
               {"boss", rounded(topped, 40, 3), 8}};
  for (const auto& [what, body, nbVolumes] : cases) {
    SCOPED_TRACE(what);
    const TopoDS_Shape solid = ZavShapeOf(*body);
    const SweepCells cells(solid, FindSkinColumns(solid));
    EXPECT_EQ(cells.Count(), nbVolumes);
    EXPECT_EQ(VolumeMerge(cells).FindUnswept().size(), 0u);
  }
}

// What is cut out around the hole goes through the middle, where the centre of the rest lies, too.
TEST(SweepPlanOf, ASteppedBlockWithAHoleThroughItsMiddleSweeps) {
  Scene scene;
  ZavBody* body = scene.Cut(scene.Block(80, 50, 40), scene.Block({-1, -1, 30}, {15, 51, 41}));
  body = scene.Cut(body, Lying(scene, scene.Cylinder(0, 0, 4, 60), {45, 55, 18}));
  ExpectSweptLayers(scene.Cut(body, scene.Cylinder(70, 25, 4, 42, -1)));
}

// Studs go on through a block that is swept along its holes: cut off, they would print circles on its wall.
TEST(SweepPlanOf, ABlockWithHolesAcrossBelowItsStudsSweeps) {
  Scene scene;
  ZavBody* body = scene.Block(100, 40, 20);
  for (const double x : {15., 50., 85.}) body = scene.Cut(body, Lying(scene, scene.Cylinder(0, 0, 4, 60), {x, 50, 10}));
  for (const double x : {32., 67.}) body = scene.Joined(body, scene.Cylinder(x, 18, 6, 20, 10));
  ExpectSweptLayers(body);
}

// The walls of the pocket would do along the hole, too, but not the round uprights.
TEST(SweepPlanOf, ABlockWithRoundUprightsIsSweptAlongThese) {
  Scene scene;
  ZavBody* body = scene.Filleted(scene.Block(100, 40, 20), {{0, 0, 10}, {100, 40, 10}}, 6);
  body = scene.Cut(body, scene.Block({20, 12, 13}, {32, 24, 21}));
  ExpectSweptLayers(scene.Cut(body, Lying(scene, scene.Cylinder(0, 0, 4, 60), {80, 50, 10})));
}

// A box of its own parts the wall that the hole goes through; the cuts above and below it lean along.
TEST(SweepPlanOf, ADraftedHousingWithAHoleInItsWallSweeps) {
  Scene scene;
  const TopoDS_Shape outside = BRepPrimAPI_MakeWedge(60, 20, 40, 1, 1, 59, 39).Shape();
  const TopoDS_Shape inside =
      BRepPrimAPI_MakeWedge(gp_Ax2(gp_Pnt(2, 2, 2), gp::DZ()), 56, 18, 36, 0.9, 0.9, 55.1, 35.1).Shape();
  const ZavBody* housing = scene.Cut(ZavBodyOf(scene.factory, outside), ZavBodyOf(scene.factory, inside));
  ExpectSweptLayers(scene.Cut(housing, scene.Cylinder(30, 10, 3, 10, -5)), Floors::AllSkins);
}

// The strips below the rounds meet in the corners.
TEST(SweepPlanOf, APlateWithARoundedRimAPocketAndHolesSweeps) {
  Scene scene;
  ZavBody* body = scene.Filleted(scene.Block(80, 50, 8), {{40, 0, 8}, {40, 50, 8}, {0, 25, 8}, {80, 25, 8}}, 1);
  body = scene.Cut(body, scene.Block({10, 15, 5}, {30, 35, 9}));
  ExpectSweptLayers(scene.Drilled(body, {{45, 25, 6}, {65, 12, 3}, {65, 38, 3}}), Floors::AllSkins);
}

// Neither the way that most of their faces lead, nor the first one to cut, does for these.
TEST(SweepPlanOf, ShaftsWithHolesAcrossAndLugsOnPlatesAreCutTheWayThatLeavesLeast) {
  Scene scene;
  const auto lying = [&](double radius, double length, const ZavMathPoint& from) {
    return Lying(scene, scene.Cylinder(0, 0, radius, length), from);
  };
  ZavBody* shaft = scene.Cylinder(0, 0, 10, 100);
  for (const double height : {20., 80.}) shaft = scene.Cut(shaft, lying(3, 40, {0, 20, height}));
  ZavBody* lug = scene.Joined(scene.Block({10, 16, 0}, {34, 24, 20}), lying(12, 8, {22, 24, 20}));
  ZavBody* plate = scene.Drilled(scene.Block(60, 40, 8), {{5, 6, 2}, {5, 34, 2}, {50, 6, 2}, {50, 34, 2}});
  plate = scene.Cut(scene.Joined(plate, lug), lying(5, 40, {22, 40, 20}));
  for (const ZavBody* body : {shaft, plate}) {
    const TopoDS_Shape solid = ZavShapeOf(*body);
    EXPECT_GT(VolumeMerge(SweepCells(solid, FindLayers(solid, Floors::AllSkins))).SizeOfUnswept(), 0);
    EXPECT_EQ(VolumeMerge(SweepCells(solid, FindBestLayers(solid))).SizeOfUnswept(), 0);
  }
}

// Each tab goes on through the block in a box, which is no wider for what the second one carries.
TEST(SweepPlanOf, ABlockWithThinTabsOnItsSideSweeps) {
  Scene scene;
  ZavBody* body = scene.Drilled(scene.Block(60, 30, 20), {{15, 15, 3}, {45, 15, 3}});
  body = scene.Joined(body, scene.Block({8, -8, 6}, {9, 1, 14}));
  body =
      scene.Joined(body, scene.Joined(scene.Block({28, -8, 6}, {29, 1, 14}), scene.Block({28, -8, 6}, {52, -7, 14})));
  ExpectSweptLayers(body);
}

// The kernel would take long to tell how free walls go on, so that the whole plane of their floors cuts.
TEST(SweepPlanOf, ABlockWithEngravedOvalsIsCutAtTheirFloors) {
  Scene scene;
  ZavBody* body = scene.Block(60, 30, 10);
  for (const double x : {15., 45.}) {
    const TopoDS_Edge oval = BRepBuilderAPI_MakeEdge(gp_Elips(gp_Ax2(gp_Pnt(x, 15, 9), gp::DZ()), 8, 5));
    const TopoDS_Face floor = BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(oval).Wire());
    body = scene.Cut(body, ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(floor, gp_Vec(0, 0, 2)).Shape()));
  }
  EXPECT_EQ(SweepCells(ZavShapeOf(*body), FindLayers(ZavShapeOf(*body), Floors::Flat)).Count(), 2);
  ExpectSweptLayers(body);
}

// The floor around each bore ends in points between walls that touch.
TEST(SweepPlanOf, ANutAboveABoreThatIsAsWideSweeps) {
  Scene scene;
  BRepBuilderAPI_MakePolygon hexagon;
  for (int corner = 0; corner < 6; ++corner)
    hexagon.Add(
        gp_Pnt(10 / std::sqrt(3) * std::cos(corner * pi / 3), 10 / std::sqrt(3) * std::sin(corner * pi / 3), 7));
  hexagon.Close();
  const TopoDS_Shape nut = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(hexagon.Wire()).Face(), gp_Vec(0, 0, 9));
  ZavBody* block = scene.Cut(scene.Block({-15, -10, 0}, {12, 11, 12}), scene.Cylinder(0, 0, 5, 14, -1));
  ExpectSweptLayers(scene.Cut(block, ZavBodyOf(scene.factory, nut)));
}

// What goes on from the eye would graze them.
TEST(CutSurfacesOf, ALeverWithRoundUprightsLeaveTheseSquareToTheWeb) {
  Scene scene;
  ZavBody* body = scene.Joined(scene.Block({0, -8, 5}, {60, 8, 15}), scene.Cylinder(0, 0, 18, 20));
  body = scene.Filleted(body, {{16.1, 8, 10}, {16.1, -8, 10}}, 3);
  const double end = std::sqrt(21 * 21 - 11 * 11);
  EXPECT_TRUE(std::ranges::any_of(FindCutSurfaces(ZavShapeOf(*body), CutSurfaces::Plain), [&](const CutSurface& each) {
    const gp_Pnt at = each.frame.Location();
    return each.kind == SurfaceKind::Plane && each.frame.Direction().IsParallel(gp::DX(), 1e-6) &&
           std::abs(at.X() - end) < 1e-6;
  }));
}

static CutSurface PlaneAt(const gp_Pnt& point, const gp_Dir& normal) {
  return {{SurfaceKind::Plane, gp_Ax3(point, normal), 0, 0, 0}};
}

// Where others end beside it, that may be the only way that is left.
TEST(SweepPlanOf, ABevelledTopOfAVolumeWithNeighboursIsAStartAlsoWherePlainEndsWouldDo) {
  Scene scene;
  const ZavBody* block = scene.Chamfered(scene.Block(40, 30, 20), {{20, 0, 20}}, 4);
  const auto countDownwards = [&](int neighbour) {
    const ZavFace* side = FaceAt(block, {20, 30, 10});
    const auto ways =
        ZavSweepJudge(*block, [&](const ZavFace* face) { return face == side ? neighbour : -1; }).FindWays();
    return std::count_if(ways.begin(), ways.end(), [&](const ZavSweepJudge::Way& way) {
      return way.target.Contains(FaceAt(block, {20, 15, 0})) && way.start.Size() == 2;
    });
  };
  EXPECT_EQ(countDownwards(-1), 0);
  EXPECT_EQ(countDownwards(0), 1);
}

// The stud needs a column through the plate, which prints a circle on top of it.
TEST(SweepPlanOf, APlateUnderAVolumeThatIsOnlySweptAlongItKeepsItsTopAsItIs) {
  Scene scene;
  const TopoDS_Shape solid = ZavShapeOf(*scene.Joined(scene.Block(40, 30, 10), scene.Cylinder(20, 15, 5, 20, -15)));
  const auto isPlanned = [&](unsigned roles) {
    SweepNeighbours neighbours;
    for (const TopoDS_Face& face : FacesIn(solid))
      neighbours.push_back(BoxOf(face).CornerMin().Z() > 9 ? SweepNeighbour{0, roles} : SweepNeighbour());
    return PlanSweeps(solid, neighbours, 2000).isWhole;
  };
  EXPECT_TRUE(isPlanned(VolumeNet::AnyRole));
  constexpr unsigned StartOrWall = 1U << static_cast<int>(SweepEnd::None) | 1U << static_cast<int>(SweepEnd::Start);
  EXPECT_FALSE(isPlanned(VolumeNet::Settled | StartOrWall));
}

TEST(SweepCellsOf, AFaceThatTheKernelCannotCutWithKeepsNoOtherFromCutting) {
  TopoDS_Face broken;  // it has a border, but no surface
  BRep_Builder().MakeFace(broken);
  BRep_Builder().Add(broken,
                     BRepBuilderAPI_MakePolygon(gp_Pnt(2, 2, 2), gp_Pnt(8, 2, 2), gp_Pnt(8, 8, 2), true).Wire());
  const std::vector<CutSurface> surfaces = {
      PlaneAt({5, 5, 5}, gp::DX()), {SurfaceForm{}, {}, 0, broken}, PlaneAt({5, 5, 5}, gp::DY())};
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(10, 10, 10).Solid();
  const SweepCells cells(block, surfaces);
  EXPECT_EQ(cells.Count(), 4);
  EXPECT_NEAR(cells.SizeOfAll(), 1000, 1e-6);
  EXPECT_EQ(CutApart(block, surfaces).pieces.size(), 4u);
}

TEST(SoundWallsOf, ACutAreThoseThatNeitherCrossOthersNorLeaveSliversOrUnsoundBorders) {
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(10, 10, 10).Solid();
  std::vector<TopoDS_Shape> crossing = CutApart(block, {PlaneAt({5, 5, 5}, gp::DX())}).pieces;
  for (const TopoDS_Shape& half :
       CutApart(BRepPrimAPI_MakeBox({4, 4, 4}, 2, 2, 2).Solid(), {PlaneAt({5, 5, 5}, gp::DY())}).pieces)
    crossing.push_back(half);
  EXPECT_EQ(FindSoundWalls(block, CompoundOf(crossing), crossing).size(), 1u);

  const CutSolid slices = CutApart(block, {PlaneAt({3, 5, 5}, gp::DX()), PlaneAt({7, 5, 5}, gp::DX())});
  EXPECT_TRUE(FindSoundWalls(block, CompoundOf(slices.pieces), slices.pieces).empty());  // nothing is wrong
  ASSERT_EQ(slices.walls.size(), 2u);
  const TopExp_Explorer corner(slices.walls[0], TopAbs_VERTEX);
  BRep_Builder().UpdateVertex(TopoDS::Vertex(corner.Current()), 1);
  const std::vector<TopoDS_Face> sound = FindSoundWalls(block, CompoundOf(slices.pieces), slices.pieces);
  ASSERT_EQ(sound.size(), 1u);
  EXPECT_TRUE(sound[0].IsSame(slices.walls[1]));

  const CutSolid thin = CutApart(block, {PlaneAt({5, 5, 5}, gp::DX()), PlaneAt({5.002, 5, 5}, gp::DX())});
  ASSERT_EQ(thin.pieces.size(), 3u);
  EXPECT_EQ(FindSoundWalls(block, CompoundOf(thin.pieces), thin.pieces).size(), 1u);  // it goes with a neighbour
}

TEST(SweepCellsOf, VolumesStayTogetherButWhereANewWallPartsThem) {
  const SweepCells halves(BRepPrimAPI_MakeBox(10, 10, 10).Solid(), {PlaneAt({5, 5, 5}, gp::DX())});
  const SweepCells quarters(halves, {PlaneAt({5, 5, 5}, gp::DY())});
  const auto countVolumes = [&](const std::vector<int>& before) {
    const std::vector<int> volumes = quarters.FindVolumes(before);
    return std::set(volumes.begin(), volumes.end()).size();
  };
  EXPECT_EQ(countVolumes({0, 0}), 2u);
  EXPECT_EQ(countVolumes({0, 1}), 4u);
}

// No mesh can follow the strip between the step and the plane.
TEST(SweepCellsOf, APlaneThatJustMissesACornerGoesThroughItWhereSmallGapsCountAsNone) {
  const TopoDS_Shape step =
      BRepAlgoAPI_Cut(BRepPrimAPI_MakeBox(10, 10, 10).Solid(), BRepPrimAPI_MakeBox(gp_Pnt(5, -1, 6), 9, 12, 9).Solid());
  const std::vector<CutSurface> planes = {PlaneAt({5.005, 5, 5}, gp::DX())};
  EXPECT_GT(VolumeMerge(SweepCells(step, planes)).SizeOfFlawed(), 100);
  const SweepCells joined(step, planes, {}, 0.012);
  EXPECT_EQ(joined.Count(), 2);
  EXPECT_EQ(VolumeMerge(joined).SizeOfFlawed(), 0);
}

// A sweep has walls: between the two skins of a hollow ball there are none.
TEST(SweepCellsOf, AHollowBallIsNotSwept) {
  const TopoDS_Shape ball =
      BRepAlgoAPI_Cut(BRepPrimAPI_MakeSphere(10).Solid(), BRepPrimAPI_MakeSphere(6).Solid()).Shape();
  EXPECT_EQ(VolumeMerge(SweepCells(ball, {})).FindUnswept().size(), 1u);
}

// Blocks above and ridges below print on the plate between them, so that it has no plain end. What they print is
// carried on through it, and then through the feet below the ridges.
TEST(SweepPlanOf, APartitionIsImprovedAsAWhole) {
  Scene scene;
  ZavBody* body = scene.Block({0, 0, 20}, {60, 40, 30});
  for (const double x : {5., 35.}) body = scene.Joined(body, scene.Block({x, 5, 30}, {x + 20, 35, 45}));
  for (const double y : {8., 24.}) body = scene.Joined(body, scene.Block({0, y, 10}, {60, y + 8, 20}));
  for (const double x : {12., 40.}) body = scene.Joined(body, scene.Block({x, 2, 0}, {x + 9, 38, 10}));
  const auto levelAt = [](double z) {
    return CutSurface{{SurfaceKind::Plane, gp_Ax3(gp_Pnt(0, 0, z), gp::DZ()), 0, 0, 0}};
  };
  const SweepCells cells(ZavShapeOf(*body), {levelAt(10), levelAt(20), levelAt(30)});
  std::vector<TopoDS_Shape> volumes;
  for (int cell = 0; cell < cells.Count(); ++cell) volumes.push_back(cells.ShapeOf(cell));
  EXPECT_EQ(volumes.size(), 7u);
  EXPECT_FALSE(VolumeMerge(SweepCells(volumes)).FindUnswept().empty());
  EXPECT_TRUE(ImproveSweeps(volumes, 2000).isWhole);
}

// Whatever a solid looks like, walls from its middle to its edges leave blocks.
TEST(CornerWallsOf, ASolidWithThreeEdgesInEachCornerLeaveBlocksThatAllSweep) {
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(30, 20, 10).Solid();
  const CutSolid cut = CutApart(block, {PlaneAt({24, 20, 10}, gp_Dir(1, 2, 3))});
  ASSERT_EQ(cut.pieces.size(), 2u);
  for (const TopoDS_Shape& solid : cut.pieces) {
    std::vector<CutSurface> surfaces;
    for (const TopoDS_Face& wall : FindCornerWalls(solid)) surfaces.push_back({FormOf(wall), {}, 0, wall});
    const SweepCells blocks(solid, surfaces);
    EXPECT_EQ(blocks.Count(), static_cast<int>(CellListOf(solid, TopAbs_VERTEX).size()));
    EXPECT_TRUE(VolumeMerge(blocks).FindUnswept().empty());
  }
  EXPECT_TRUE(ImproveSweeps(cut.pieces, 4000).isWhole);
  const TopoDS_Shape pyramid = BRepPrimAPI_MakeWedge(10, 10, 10, 5, 5, 5, 5).Solid();
  EXPECT_TRUE(FindCornerWalls(pyramid).empty());
}

// Most pins ask for the floor that they stand on, but a cut there leaves all of them together. What is too much for one
// plan is better parted between them.
TEST(SweepPlanOf, ALongPlateWithManyPinsBeginsWithTheFloorOrIsHalved) {
  Scene scene;
  ZavBody* body = scene.Block(200, 40, 10);
  for (const double x : {15., 35., 55., 140., 160., 180.})
    body = scene.Joined(body, scene.Block({x, 10, 10}, {x + 8, 30, 20}));
  const TopoDS_Shape solid = ZavShapeOf(*body);
  const auto wallOf = [&](FirstCut cut) { return BoxOf(PlanBeginning(solid, {}, 0, cut).skin); };
  const Bnd_Box floor = wallOf(FirstCut::Helpful), half = wallOf(FirstCut::Halving);
  EXPECT_NEAR(floor.CornerMax().Z() - floor.CornerMin().Z(), 0, 0.01);
  EXPECT_GT(half.CornerMin().X(), 62);
  EXPECT_LT(half.CornerMax().X(), 141);
}
