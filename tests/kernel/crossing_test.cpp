#include <gtest/gtest.h>

#include <GeomAdaptor_Curve.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <cmath>

#include "CrossingKernel.h"

TEST(Crossings, EndWhereAPlaneRunsAlongTheLineAtWhichARoundSurfaceBegins) {
  const struct {
    Handle(Geom_Surface) round, plane;
    gp_Pnt common;
  } cases[] = {
      {new Geom_ConicalSurface(gp_Ax3({95, 5, 39.6}, -gp::DZ(), gp::DX()), M_PI / 4, 5),
       new Geom_Plane({99.8, 60, 39.8}, gp_Dir(1, 0, 1)),
       {100, 5, 39.6}},
      {new Geom_CylindricalSurface(
           gp_Ax3({9.8, 3 - 0.4 / std::sqrt(5), 10 - 0.2 / std::sqrt(5)}, {0, 1, -2}, {0, 2, 1}), 0.2),
       new Geom_Plane({10, 3, 10}, gp_Dir(0, -2, -1)),
       {9.8, 3, 10}},
  };
  for (const auto& [round, plane, common] : cases) {
    const auto lines = CrossingsOf(round, plane, {});
    ASSERT_FALSE(lines.empty());
    for (const auto& line : lines) {
      ASSERT_EQ(GeomAdaptor_Curve(line).GetType(), GeomAbs_Line);
      EXPECT_TRUE(ParameterOn(line, common, 1e-6));
    }
  }
}
