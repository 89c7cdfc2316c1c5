#include <gtest/gtest.h>

#include <GeomAdaptor_Curve.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_Plane.hxx>

#include "CrossingKernel.h"

TEST(Crossings, EndWhereAPlaneTouchesAConeAtTheLineAtWhichThatBegins) {
  const gp_Pnt middle(95, 5, 39.6);
  const Handle(Geom_Surface) cone = new Geom_ConicalSurface(gp_Ax3(middle, -gp::DZ(), gp::DX()), M_PI / 4, 5);
  const Handle(Geom_Surface) plane = new Geom_Plane(gp_Pnt(99.8, 60, 39.8), gp_Dir(1, 0, 1));
  const auto lines = CrossingsOf(cone, plane, {});
  ASSERT_FALSE(lines.empty());
  for (const auto& line : lines) {
    ASSERT_EQ(GeomAdaptor_Curve(line).GetType(), GeomAbs_Line);
    EXPECT_TRUE(ParameterOn(line, {100, 5, 39.6}, 1e-6));
  }
}
