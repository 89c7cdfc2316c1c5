// Whatever a file held, a program gets a sound body or an error that it can catch.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>

#include "DamagedSolids.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavError.h"

TEST(DamagedSolids, EnterSoundOrNotAtAll) {
  int refused = 0;
  for (const DamagedSolid& damaged : GetDamagedSolids()) {
    SCOPED_TRACE(damaged.name);
    ZavGeoFactory factory;
    try {
      const ZavBody* body = ZavSolidBodyOf(factory, damaged.make());
      EXPECT_TRUE(IsValid(body));
      EXPECT_GT(Volume(body), 0);
      EXPECT_NEAR(Volume(body), damaged.volume > 0 ? damaged.volume : Volume(body), 0.1);
    } catch (const ZavError& error) {
      EXPECT_FALSE(error.GetParameters().empty()) << "no reason";
      EXPECT_EQ(damaged.volume, 0) << "is all there";
      ++refused;
    }
  }
  EXPECT_GT(refused, 30);
}

// The kernel cannot cut a slot whose side passes a ball's pole that closely: it leaves the ball whole, with the sides
// of the slot inside, and calls that valid.
TEST(DamagedSolids, NeverLoseFacesInSilence) {
  const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(8).Solid();
  for (const double side : {1e-4, 0.1}) {
    SCOPED_TRACE(side);
    const TopoDS_Shape slot = BRepPrimAPI_MakeBox(gp_Pnt(side, -20, 2.5), gp_Pnt(2, 20, 20)).Solid();
    ZavGeoFactory factory;
    try {
      const ZavBody* body = ZavSolidBodyOf(factory, BRepAlgoAPI_Cut(ball, slot).Shape());
      EXPECT_LT(Volume(body), 2050) << "the ball has 2144.66";
    } catch (const ZavError& error) {
      EXPECT_EQ(side, 1e-4) << "is all there";
    }
  }
}
