// What lies beside a bevel and would be as wide as that is a piece of it only where it breaks the same kind of edge.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom_BezierCurve.hxx>
#include <ShapeUpgrade_UnifySameDomain.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <numbers>

#include "BevelsKernel.h"
#include "ChamferFeaturesKernel.h"
#include "KernelSolids.h"
#include "ReintersectKernel.h"

using namespace kernel_test;

// As in the head of a screw: the arms of a cross with broken corners run out on a cone.
TEST(CutOffBevels, TheFloorOfARecessIsNone) {
  BRepBuilderAPI_MakePolygon cross;
  for (const auto& [x, y] : {std::pair(1.1, .5),
                             {3., .5},
                             {3., -.5},
                             {1.1, -.5},
                             {.5, -1.1},
                             {.5, -3.},
                             {-.5, -3.},
                             {-.5, -1.1},
                             {-1.1, -.5},
                             {-3., -.5},
                             {-3., .5},
                             {-1.1, .5},
                             {-.5, 1.1},
                             {-.5, 3.},
                             {.5, 3.},
                             {.5, 1.1}})
    cross.Add(gp_Pnt(x, y, -2));
  cross.Close();
  const TopoDS_Shape arms = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(cross.Wire()).Face(), gp_Vec(0, 0, 3));
  constexpr double Seam = 80.4 * std::numbers::pi / 180;
  const gp_Ax2 floor({0, 0, -2}, gp::DZ(), gp_Dir(std::cos(Seam), std::sin(Seam), 0));
  const TopoDS_Shape cone = BRepPrimAPI_MakeCone(floor, 1.1, 3.95, 3).Shape();
  const TopoDS_Shape plate = BRepPrimAPI_MakeBox(gp_Pnt(-8, -8, -6), gp_Pnt(8, 8, 0)).Solid();
  const TopoDS_Shape head = ToNormalForm(BRepAlgoAPI_Cut(plate, BRepAlgoAPI_Common(arms, cone))).shape;
  std::vector<BevelToKeep> corners;
  for (const double x : {1, -1})
    for (const double y : {1, -1})
      corners.push_back({{FaceAt(head, {.8 * x, .8 * y, -.3})},
                         {{FaceAt(head, {2.5 * x, .5 * y, -.1})}, {FaceAt(head, {.5 * x, 2.5 * y, -.1})}}});
  EXPECT_EQ(WithPiecesCutOff(head, corners).size(), corners.size());
}

// A bar whose side leans from somewhere on, with a bevel along its top that a ball of radius 1 would just touch.
static TopoDS_Shape BarWithBevel(double height, double lean) {
  BRepOffsetAPI_ThruSections bar(true, true);
  for (const auto& [y, slope] : {std::pair(0., 0.), {20., 0.}, {30., lean}, {50., lean}}) {
    const double width = 1 / std::tan((std::numbers::pi / 2 - std::atan(slope)) / 2), along = std::hypot(1, slope);
    const double x = 20 + slope * height;
    BRepBuilderAPI_MakePolygon section;
    for (const auto& [side, z] : {std::pair(0., 0.),
                                  {20., 0.},
                                  {x - width * slope / along, height - width / along},
                                  {x - width, height},
                                  {0., height}})
      section.Add(gp_Pnt(side, y, z));
    section.Close();
    bar.AddWire(section);
  }
  ShapeUpgrade_UnifySameDomain whole(ToSolid(bar.Shape()).shape);
  whole.Build();
  return ToSolid(whole.Shape()).shape;
}

TEST(CutOffBevels, WhatLeadsFromOneToAWiderOneGoesAlong) {
  for (const double lean : {0.3, -0.3}) {
    const TopoDS_Shape bar = BarWithBevel(10, lean);
    std::vector<BevelToKeep> bevels;
    for (const Bevel& bevel : RecogniseChamfers(FaceGraph(bar)).chamfers)
      bevels.push_back({bevel.faces, {bevel.supports[0], bevel.supports[1]}});
    for (const double way : {0.5, -0.5}) {
      gp_Trsf up;
      up.SetTranslation(gp_Vec(0, 0, way));
      const TopoDS_Shape moved = MoveFaces(bar, {FaceAt(bar, 5, 5, 10)}, up, true, bevels).shape;
      EXPECT_TRUE(IsSolid(moved, Volume(BarWithBevel(10 + way, lean)), FaceCount(bar), 0.1)) << lean << " " << way;
    }
  }
}

// The top of a disc whose rim slopes a little, with a bevel around it that hardly bends. On one side its outline is a
// spline, so that only the cone beside that piece could be told by its widths.
static TopoDS_Shape DiscWithShallowBevel(double height) {
  constexpr double Slope = 0.1;
  const double ridge = 20 + (10 - height) / Slope, along = std::hypot(1, Slope);
  BRepOffsetAPI_ThruSections disc(true, true);
  for (const auto& [radius, z] :
       {std::pair(30., 0.), {30., 10 - 10 * Slope}, {ridge + 1 / along, height - Slope / along}, {ridge - 1, height}}) {
    TColgp_Array1OfPnt bow(1, 4);
    bow(1) = gp_Pnt(0, radius, z), bow(2) = gp_Pnt(-8, radius, z);
    bow(3) = gp_Pnt(-14, radius + 5, z), bow(4) = gp_Pnt(-20, radius + 4, z);
    const double diagonal = radius * std::sqrt(0.5);
    BRepBuilderAPI_MakeWire outline;
    outline.Add(BRepBuilderAPI_MakeEdge(
        GC_MakeArcOfCircle(gp_Pnt(radius, 0, z), gp_Pnt(diagonal, diagonal, z), bow.First()).Value()));
    outline.Add(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(bow)));
    outline.Add(BRepBuilderAPI_MakeEdge(bow.Last(), gp_Pnt(-20, 0, z)));
    outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(-20, 0, z), gp_Pnt(radius, 0, z)));
    disc.AddWire(outline);
  }
  return ToSolid(disc.Shape()).shape;
}

TEST(CutOffBevels, ShallowPiecesOfAChainGoAlong) {
  const TopoDS_Shape disc = DiscWithShallowBevel(10);
  const TopoDS_Face top = FaceAt(disc, 0, 1, 10), rim = FaceAt(disc, -19, 30, 9.4);
  const std::vector<BevelToKeep> known = {{{FaceAt(disc, -19, 24.05, 9.995)}, {{top}, {rim}}}};
  gp_Trsf up;
  up.SetTranslation(gp_Vec(0, 0, 0.05));
  const TopoDS_Shape moved = MoveFaces(disc, {top}, up, true, known).shape;
  EXPECT_TRUE(IsSolid(moved, Volume(DiscWithShallowBevel(10.05)), FaceCount(disc)));
}
