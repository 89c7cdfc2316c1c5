/*
 * Rounds corners of sheets with RoundCorner and judges the result mainly by the area that it loses
 * or gains. The sheets are cut from solids with FaceAt, sewn from several faces or built straight
 * from a surface, and the corner has to be a vertex of the very sheet that is passed along with
 * it. A right angle between straight edges loses the square of the radius less a quarter disc, r *
 * r * (1 - M_PI / 4), from which many of the expected areas start.
 */
#include <gtest/gtest.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <cmath>

#include "CombineKernel.h"
#include "CornerKernel.h"
#include "KernelSolids.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"

using namespace kernel_test;

// Wherever the surface begins, and whichever way its faces are turned.
TEST(Corners, AreRoundedOnRoundSkinsToo) {
  const TopoDS_Shape pin = Cylinder({0, 0, 0}, 10, 40);
  for (const double side : {10, -10}) {
    const TopoDS_Shape half = FaceAt(pin, 0, side, 20);
    for (const TopoDS_Shape& skin : {half, half.Reversed()})
      for (const double x : {10, -10})
        for (const double z : {0, 40}) {
          const TopoDS_Vertex corner = TopoDS::Vertex(CellAt(skin, {x, 0, z}, TopAbs_VERTEX));
          const TopoDS_Shape rounded = RoundCorner(skin, corner, 3).shape;
          // A cylinder unrolls without stretching, so the loss is that of a flat right angle: 9 *
          // 0.2146, about 1.93.
          EXPECT_NEAR(MeasureArea(skin).amount - MeasureArea(rounded).amount, 9 * (1 - M_PI / 4), 0.02);
          EXPECT_TRUE(IsValid(rounded));
        }
  }
}

// Where that meets a ball, the kernel's curve strays by more than corners may.
TEST(Corners, AreRoundedOnRings) {
  const Handle(Geom_Surface) ring = new Geom_ToroidalSurface(gp_Ax3(), 100, 50);
  // The first range passes 2 pi, about 6.283, so the line at which the torus begins anew runs
  // through the patch. The second one passes pi, the inner side of the ring.
  const TopoDS_Shape skin = BRepBuilderAPI_MakeFace(ring, 5.8, 7.6, 2.5, 4, 1e-6).Face();
  for (TopExp_Explorer corner(skin, TopAbs_VERTEX); corner.More(); corner.Next())
    for (const double radius : {2, 5}) {
      const TopoDS_Shape rounded = RoundCorner(skin, TopoDS::Vertex(corner.Current()), radius).shape;
      const double lost = radius * radius * (1 - M_PI / 4);
      EXPECT_NEAR(MeasureArea(skin).amount - MeasureArea(rounded).amount, lost, 0.1 * lost);
      EXPECT_TRUE(IsValid(rounded));
    }
}

// Both corners of a half disc belong to the same two edges.
TEST(Corners, OfAHalfDiscAreRoundedOneByOne) {
  constexpr double Radius = 20, Small = 4;
  // The small circle touches the diameter and, from inside, the large arc, so its centre lies 4
  // above the diameter and 20 - 4 = 16 from the middle. Its foot is then at sqrt(256 - 16) =
  // sqrt(240), about 15.49. The lost tip is the sector of the large circle over the angle turn,
  // less the triangle between middle, foot and centre, less the sector of the small circle: about
  // 4.96 a corner.
  const double foot = std::sqrt(Radius * Radius - 2 * Radius * Small), turn = std::atan2(Small, foot);
  const double lost = (Radius * Radius * turn - foot * Small - Small * Small * (M_PI / 2 + turn)) / 2;
  const TopoDS_Shape tool = BRepPrimAPI_MakeBox(gp_Pnt(-50, 0, -1), gp_Pnt(50, 50, 50));
  const TopoDS_Shape half = Boolean(BooleanKind::Intersection, Cylinder({0, 0, 0}, Radius, 10), tool).shape;
  const TopoDS_Shape plate = BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, 0), gp_Pnt(50, 50, 10));
  const TopoDS_Shape disc = FaceAt(half, 0, 5, 10);
  const TopoDS_Shape hole = FaceAt(Boolean(BooleanKind::Difference, plate, half).shape, 40, 40, 10);
  // The same outline bounds the disc from inside and the rest of the plate from outside, so
  // rounding takes area from the one and adds as much to the other.
  for (const auto& [sheet, side] : {std::pair(disc, 1), {hole, -1}}) {
    TopoDS_Shape rounded = sheet;
    // The second corner is looked up in the result of the first rounding, not in the sheet that it
    // started from.
    for (const double x : {Radius, -Radius})
      rounded = RoundCorner(rounded, TopoDS::Vertex(CellAt(rounded, {x, 0, 10}, TopAbs_VERTEX)), Small).shape;
    EXPECT_NEAR(MeasureArea(sheet).amount - MeasureArea(rounded).amount, 2 * side * lost, 1e-4);
    EXPECT_TRUE(IsValid(rounded));
  }
}

// The faces that meet there stay apart.
TEST(Corners, MayBelongToSeveralFacesOfOnePlane) {
  const gp_Pnt a(0, 0, 0), b(50, 0, 0), c(50, 40, 0), d(0, 40, 0), above(0, 40, 20);
  const auto sheet = [&](const gp_Pnt& last) {
    return Sew({BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakePolygon(a, b, c, true).Wire()).Face(),
                BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakePolygon(a, c, last, true).Wire()).Face()})
        .shape;
  };
  // Both sheets are two triangles that share the diagonal from a to c. With d they fill a flat
  // rectangle of 50 by 40; the raised point tilts the second triangle, and a corner between faces
  // of different planes is refused with KernelFailure.
  const TopoDS_Shape flat = sheet(d), bent = sheet(above);
  const TopoDS_Vertex corner = TopoDS::Vertex(CellAt(flat, c, TopAbs_VERTEX));
  const KernelResult rounded = RoundCorner(flat, corner, 5);
  EXPECT_NEAR(MeasureArea(rounded.shape).amount, 2000 - 25 * (1 - M_PI / 4), 1e-6);
  EXPECT_EQ(FaceCount(rounded.shape), 2);
  EXPECT_EQ(rounded.history->Generated(corner).Extent(), 2) << "an arc on each";
  EXPECT_TRUE(IsValid(rounded.shape));
  EXPECT_THROW(RoundCorner(bent, TopoDS::Vertex(CellAt(bent, c, TopAbs_VERTEX)), 5), KernelFailure);
}

// An inner one gets larger, and the edge between them runs on to the arc.
TEST(Corners, OfSeveralFacesAreFilledWhereTheyLieInside) {
  const auto sheet = [](std::initializer_list<gp_Pnt> points) {
    BRepBuilderAPI_MakePolygon border;
    for (const gp_Pnt& point : points) border.Add(point);
    border.Close();
    return BRepBuilderAPI_MakeFace(border.Wire()).Face();
  };
  const gp_Pnt notch(40, 40, 0);
  // Two trapezoids of 3200 each form an L, and the edge between them ends in its inner corner.
  // Rounding that fills 100 * 0.2146, about 21.5, instead of taking it away.
  const TopoDS_Shape bracket =
      Sew({sheet({{0, 0, 0}, {100, 0, 0}, {100, 40, 0}, notch}), sheet({{0, 0, 0}, notch, {40, 100, 0}, {0, 100, 0}})})
          .shape;
  const TopoDS_Shape rounded = RoundCorner(bracket, TopoDS::Vertex(CellAt(bracket, notch, TopAbs_VERTEX)), 10).shape;
  EXPECT_NEAR(MeasureArea(rounded).amount, 6400 + 100 * (1 - M_PI / 4), 1e-6);
  EXPECT_EQ(FaceCount(rounded), 2);
}

// The arc crosses the edge between two faces, which a window parts besides.
TEST(Corners, ReachAcrossTheNextFace) {
  const auto sheetFrom = [](double from, double to) {
    const TopoDS_Shape whole = BRepPrimAPI_MakeBox(gp_Pnt(from, 0, 0), gp_Pnt(to, 40, 5));
    const TopoDS_Shape window = BRepPrimAPI_MakeBox(gp_Pnt(42, 15, 0), gp_Pnt(48, 25, 5));
    return FaceAt(Boolean(BooleanKind::Difference, whole, window).shape, (from + to) / 2, 5, 0);
  };
  // The faces meet at x = 45, and the window from 42 to 48 leaves two separate pieces of that
  // edge. From the corner at x = 60 the radius 20 reaches back to x = 40, past the edge but clear
  // of the window.
  const TopoDS_Shape sheet = Sew({sheetFrom(0, 45), sheetFrom(45, 60)}).shape;
  const TopoDS_Vertex corner = TopoDS::Vertex(CellAt(sheet, {60, 0, 0}, TopAbs_VERTEX));
  const TopoDS_Shape rounded = RoundCorner(sheet, corner, 20).shape;
  EXPECT_NEAR(MeasureArea(rounded).amount, 2400 - 60 - 400 * (1 - M_PI / 4), 1e-6);
  EXPECT_EQ(FaceCount(rounded), 2);
}

// The slanted edge below has 3 mm on one half of the round side, and the rest on the other one.
TEST(Corners, MayBeWiderThanTheHalfOfARoundSkinThatTheyAreOn) {
  BRepBuilderAPI_MakePolygon outline({0, -3, 20}, {0, 25, 30}, {0, 20, 70}, {0, -3, 60}, true);
  const TopoDS_Shape tool = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(60, 0, 0));
  const auto half = [&](double from) {
    const gp_Cylinder side(gp_Ax3(), 50);
    return FaceAt(BRepAlgoAPI_Common(BRepBuilderAPI_MakeFace(side, from, from + M_PI, 0, 100).Face(), tool), 50, 0, 40);
  };
  const TopoDS_Shape skin = Sew({half(0), half(-M_PI)}).shape;
  const TopoDS_Vertex corner = TopoDS::Vertex(CellAt(skin, {50, -3, 20}, TopAbs_VERTEX));
  const TopoDS_Shape rounded = RoundCorner(skin, corner, 5).shape;
  // The angle lies between the upright edge and the slanted one, which rises 10 over 28: about 70
  // degrees. Such a corner loses r * r * (cot(angle / 2) - (pi - angle) / 2), here about 11.5. The
  // arc ends 5 * cot(angle / 2), about 7.1, along the slanted edge, beyond the 3 up to the seam.
  const double angle = std::acos(10 / std::hypot(28, 10)), lost = 1 / std::tan(angle / 2) - (M_PI - angle) / 2;
  EXPECT_NEAR(MeasureArea(skin).amount - MeasureArea(rounded).amount, 25 * lost, 0.3);
  EXPECT_TRUE(IsValid(rounded));
}

TEST(Corners, OfFreeFormsLoseNoMoreThanOthers) {
  TColgp_Array2OfPnt points(1, 9, 1, 7);
  // The grid spans 100 by 60 with waves no higher than 2, flat enough for the loss to stay within
  // 1 of the plane value, 144 * 0.2146 or about 30.9.
  for (int i = 1; i <= 9; i++)
    for (int j = 1; j <= 7; j++)
      points(i, j) = gp_Pnt(12.5 * (i - 1), 10 * (j - 1), 2 * std::sin(0.7 * i) * std::cos(0.5 * j));
  const TopoDS_Shape sheet = BRepBuilderAPI_MakeFace(GeomAPI_PointsToBSplineSurface(points).Surface(), 1e-6).Face();
  for (TopExp_Explorer corner(sheet, TopAbs_VERTEX); corner.More(); corner.Next()) {
    const TopoDS_Shape rounded = RoundCorner(sheet, TopoDS::Vertex(corner.Current()), 12).shape;
    EXPECT_NEAR(MeasureArea(sheet).amount - MeasureArea(rounded).amount, 144 * (1 - M_PI / 4), 1);
    EXPECT_TRUE(IsValid(rounded));
  }
}
