#include <gtest/gtest.h>

#include "CuttingEffort.h"

// Its sums decide ties between ways to cut.
TEST(CuttingEffort, CountsAlikeWhateverCameBefore) {
  const auto leftAfter = [](double work) {
    const CuttingEffort effort(900);
    CuttingEffort::Spend(work);
    return CuttingEffort::GetLeft();
  };
  const double left = leftAfter(0.1);
  leftAfter(1234567.891);
  EXPECT_EQ(leftAfter(0.1), left);
}
