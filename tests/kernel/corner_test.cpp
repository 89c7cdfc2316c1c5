#include <gtest/gtest.h>

#include <cmath>

#include "CornerKernel.h"
#include "KernelSolids.h"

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
