// Where lines run through solids.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <cmath>

#include "KernelSolids.h"
#include "PrismKernel.h"
#include "RaysKernel.h"

using kernel_test::Cylinder;

// Across an upright shaft with a hole along x: beside the hole each line enters and leaves the shaft once. Near its rim
// only the exact border tells.
TEST(Rays, KnowTheBordersOfRoundAndFreeFormFaces) {
  const TopoDS_Shape exact = Minus(Cylinder({0, 0, 0}, 10, 40), Cylinder({-20, 0, 20}, 6, 40, gp::DX()));
  BRepBuilderAPI_NurbsConvert free(exact, true);
  for (const TopoDS_Shape& shaft : {exact, free.Shape()}) {
    Rays rays(shaft);
    for (const double turn : {0.1, 1.3, 2.2, 3.4, 5.1})
      for (const double radius : {0., 3., 5.9, 5.9999, 6.0001, 6.1, 8.}) {
        const double y = radius * std::cos(turn), z = 20 + radius * std::sin(turn), half = std::sqrt(100 - y * y);
        const std::vector<double> places = rays.Cross(gp_Lin({0, y, z}, gp::DX()), -100, 100);
        if (radius < 6) {
          EXPECT_TRUE(places.empty()) << radius << " at " << turn;
          continue;
        }
        ASSERT_EQ(places.size(), 2u) << radius << " at " << turn;
        EXPECT_NEAR(places[0], -half, 1e-5);
        EXPECT_NEAR(places[1], half, 1e-5);
      }
  }
}
