#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <cmath>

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
          EXPECT_NEAR(MeasureArea(skin).amount - MeasureArea(rounded).amount, 9 * (1 - M_PI / 4), 0.02);
          EXPECT_TRUE(IsValid(rounded));
        }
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
  const TopoDS_Shape flat = sheet(d), bent = sheet(above);
  const TopoDS_Vertex corner = TopoDS::Vertex(CellAt(flat, c, TopAbs_VERTEX));
  const KernelResult rounded = RoundCorner(flat, corner, 5);
  EXPECT_NEAR(MeasureArea(rounded.shape).amount, 2000 - 25 * (1 - M_PI / 4), 1e-6);
  EXPECT_EQ(FaceCount(rounded.shape), 2);
  EXPECT_EQ(rounded.history->Generated(corner).Extent(), 2) << "an arc on each";
  EXPECT_TRUE(IsValid(rounded.shape));
  EXPECT_THROW(RoundCorner(bent, TopoDS::Vertex(CellAt(bent, c, TopAbs_VERTEX)), 5), KernelFailure);
}
