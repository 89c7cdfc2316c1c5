#include <gtest/gtest.h>

#include <thread>

#include "CrashGuard.h"
#include "EditEffort.h"
#include "Patience.h"
#include "ResultKernel.h"
#include "ZavHostProcess.h"

namespace {

void Work(double seconds) {
  const double end = EditEffort::Worked() + seconds;
  while (EditEffort::Worked() < end) {
  }
}

TEST(EditEffort, EndsWhatWorksForAnEditAndNothingElse) {
  EXPECT_EQ(EditEffort::Left(60), 60) << "no edit counts";
  {
    const EditEffort edit(0.1);
    Work(0.11);
    EXPECT_TRUE(EditEffort::IsSpent());
    EXPECT_EQ(EditEffort::Left(60), 0);
    EXPECT_THROW(EditEffort::RefuseWhenSpent(), KernelFailure);
    EXPECT_TRUE(Handle(Patience)(new Patience(60))->UserBreak());
    std::thread([] { EXPECT_FALSE(EditEffort::IsSpent()) << "that works for somebody else"; }).join();
  }
  EXPECT_FALSE(EditEffort::IsSpent());
}

TEST(EditEffort, GivesARunInsideOfAnotherOneNoMoreTime) {
  const EditEffort edit(0.1);
  {
    const EditEffort way(0.02);
    Work(0.03);
    EXPECT_TRUE(EditEffort::IsSpent());
  }
  EXPECT_FALSE(EditEffort::IsSpent());
  const EditEffort inner(60);
  EXPECT_LT(EditEffort::Left(60), 0.1);
}

TEST(EditEffort, CountsCopiesOfTheProcess) {
  ZavSurviveKernelCrashes();
  const EditEffort edit(0.3);
  Work(0.1);
  const double before = EditEffort::Worked();
  double left = 0;
  const auto work = [&] {
    left = EditEffort::Left(60);
    Work(0.02);
  };
  EXPECT_TRUE(SurvivesCrash(work, 60, [&] { return left < 0.25; })) << "the copy forgot what had been worked before";
  EXPECT_GE(EditEffort::Worked() - before, 0.035) << "twice 0.02, as the system counts it for a process";
  EXPECT_THROW(SurvivesCrash([] { Work(60); }), KernelFailure);
  EXPECT_TRUE(EditEffort::IsSpent());
  ZavSurviveKernelCrashes(false);
}

}  // namespace
