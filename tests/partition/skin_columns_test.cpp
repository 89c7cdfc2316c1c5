// Columns between the upper and the lower skin of a solid: the first cut for sweeping.

#include <BRepAlgoAPI_Common.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>

#include "SkinColumnsKernel.h"
#include "SweptVolumes.h"
#include "VolumeMerge.h"
#include "ZavBodyKernel.h"

static TopoDS_Shape Prism(const std::vector<gp_Pnt>& profile, const gp_Vec& along) {
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_Pnt& corner : profile) outline.Add(corner);
  outline.Close();
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), along).Shape();
}

static void ExpectSweptColumns(const TopoDS_Shape& solid) {
  const SweepCells cells(solid, FindColumns(solid, gp::DZ()));
  EXPECT_GT(cells.Count(), 1);
  EXPECT_EQ(VolumeMerge(cells).FindUnswept().size(), 0u);
}

// A start may have such ridges, but not both ends.
TEST(SkinColumnsOf, APlateWithGentleRidgesAboveAndBelowSweep) {
  const TopoDS_Shape above = Prism({{0, 0, 0}, {0, 40, 0}, {0, 40, 20}, {0, 20, 24}, {0, 0, 20}}, {40, 0, 0});
  const TopoDS_Shape below = Prism({{0, 0, 5}, {20, 0, 1}, {40, 0, 5}, {40, 0, 30}, {0, 0, 30}}, {0, 40, 0});
  const TopoDS_Shape plate = BRepAlgoAPI_Common(above, below).Shape();
  ExpectSweptColumns(plate);
  EXPECT_EQ(SweepCells(plate, FindColumns(plate, gp::DZ(), false, ColumnWalls::Few)).Count(), 1);
}

// The lower end of the ridge needs a shorter wall than the upper one, under which the block is hollow.
TEST(SkinColumnsOf, ABlockWithAnOpeningBelowItsSlopingRidgeSweep) {
  Scene scene;
  const TopoDS_Shape roof = Prism({{0, 0, -30}, {0, 20, -30}, {0, 20, 22}, {0, 10, 30}, {0, 0, 22}}, {60, 0, -10});
  const TopoDS_Shape house = BRepAlgoAPI_Common(ZavShapeOf(*scene.Block(60, 20, 40)), roof).Shape();
  ExpectSweptColumns(ZavShapeOf(*scene.Cut(ZavBodyOf(scene.factory, house), scene.Block({2, -1, 10}, {30, 21, 14}))));
}

// Bevels are folds of the sides of a plate only where those that they meet, above and below, are, too.
TEST(SkinColumnsOf, PlatesWithBevelsAtSomeOfTheirEdgesSweep) {
  for (const std::vector<EdgeAt>& edges :
       {std::vector<EdgeAt>{{20, 20, 0}, {0, 10, 0}, {40, 10, 10}, {40, 0, 5}, {40, 20, 5}},
        {{20, 0, 0}, {20, 20, 10}, {0, 10, 10}, {40, 0, 5}}}) {
    Scene scene;
    ExpectSweptColumns(ZavShapeOf(*scene.Chamfered(scene.Block(40, 20, 10), edges, 1)));
  }
}

// The wall below the corner of the bevels ends on the upright one, which leans by a hair.
TEST(SkinColumnsOf, ABevelledBlockWithASideThatHardlyLeansSweep) {
  const TopoDS_Shape along = Prism({{1, 0, 0}, {40, 0, 0}, {40, 0, 10}, {-0.01, 0, 10}, {0, 0, 1}}, {0, 20, 0});
  const TopoDS_Shape across = Prism({{0, 1, 0}, {0, 20, 0}, {0, 20, 10}, {0, 0, 10}, {0, 0, 1}}, {40, 0, 0});
  const TopoDS_Shape down = Prism({{1, 0, 0}, {40, 0, 0}, {40, 20, 0}, {0, 20, 0}, {0, 1, 0}}, {-0.01, 0, 10});
  ExpectSweptColumns(BRepAlgoAPI_Common(BRepAlgoAPI_Common(along, across).Shape(), down).Shape());
}

// Bevels may end in the corner of a pocket, and on a step: what is cut below the floor there goes on below the bevel.
TEST(SkinColumnsOf, PlatesWithBevelsThatEndAtWallsSweep) {
  Scene scene;
  const ZavBody* pocket = scene.Cut(scene.Block(60, 40, 10), scene.Block({23, 7, 8}, {36, 20, 11}));
  ExpectSweptColumns(ZavShapeOf(*scene.Chamfered(pocket, {{29.5, 7, 10}, {36, 13.5, 10}}, 0.5)));
  const ZavBody* step = scene.Cut(scene.Block(60, 40, 10), scene.Block({-1, -1, 6}, {39, 41, 11}));
  ExpectSweptColumns(ZavShapeOf(*scene.Chamfered(step, {{0, 20, 6}, {19.5, 40, 6}, {39, 20, 10}}, 0.5)));
}

// Its round leads from one wall to the other, so that nothing has to part it.
TEST(SkinColumnsOf, ARoundedRimThatWasCutOffAreNone) {
  Scene scene;
  const ZavBody* disc = scene.Filleted(scene.Cylinder(0, 0, 15, 4), {{10.6, 10.6, 4}}, 1);
  const ZavBody* rim = scene.Cut(disc, scene.Cylinder(0, 0, 14, 6, -1));
  const ZavBody* half = scene.Cut(rim, scene.Block({-16, -16, -1}, {0, 16, 5}));
  for (const ZavBody* each : {rim, half}) EXPECT_TRUE(FindColumns(ZavShapeOf(*each), gp::DZ()).empty());
}
