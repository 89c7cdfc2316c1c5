// Whatever a file held, a program gets a sound body or an error that it can catch.

#include <gtest/gtest.h>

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
