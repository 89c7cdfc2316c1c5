#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "CrashGuard.h"
#include "EditEffort.h"
#include "Patience.h"
#include "ResultKernel.h"
#include "ZavHostProcess.h"

namespace {

TEST(EditEffort, EndsWhatWorksForAnEditAndNothingElse) {
  EXPECT_EQ(EditEffort::Left(60), 60) << "no edit counts";
  {
    const EditEffort edit(0.1);
    EditEffort::Spend(0.11);
    EXPECT_TRUE(EditEffort::IsSpent());
    EXPECT_EQ(EditEffort::Left(60), 0);
    EXPECT_THROW(EditEffort::RefuseWhenSpent(), KernelFailure);
    EXPECT_TRUE(Handle(Patience)(new Patience(60, TopoDS_Shape()))->UserBreak());
    std::thread([] { EXPECT_FALSE(EditEffort::IsSpent()) << "that works for somebody else"; }).join();
  }
  EXPECT_FALSE(EditEffort::IsSpent());
}

TEST(EditEffort, GivesARunInsideOfAnotherOneNoMore) {
  const EditEffort edit(0.1);
  {
    const EditEffort way(0.02);
    EditEffort::Spend(0.03);
    EXPECT_TRUE(EditEffort::IsSpent());
  }
  EXPECT_FALSE(EditEffort::IsSpent());
  const EditEffort inner(60);
  EXPECT_LT(EditEffort::Left(60), 0.1);
}

TEST(EditEffort, IsTheSameWhateverWasWorkedBefore) {
  const auto left = [] {
    const EditEffort edit(0.3);
    for (const double work : {0.1, 0.01, 0.07}) EditEffort::Spend(work);
    return EditEffort::Left(60);
  };
  const double first = left();
  EditEffort::Spend(1e6 / 3);
  EXPECT_EQ(left(), first) << "to the last bit";
}

// What builders come to, and what they cost, when they are tried in a copy of the process first, and when not.
TEST(EditEffort, IsTheSameWithCopiesOfTheProcess) {
  const auto build = [](double work, double judgement, bool succeeds) {
    const auto judge = [&] { return EditEffort::Spend(judgement), succeeds; };
    try {
      return SurvivesCrash([&] { EditEffort::Spend(work); }, 1, judge) ? "done" : "failed";
    } catch (const KernelFailure&) {
      return "endless";
    }
  };
  const auto run = [&](bool mayCopy) {
    ZavSurviveKernelCrashes(mayCopy);
    const EditEffort edit(10);
    std::vector<std::pair<std::string, double>> steps;
    const auto note = [&](const char* outcome) { steps.emplace_back(outcome, EditEffort::Worked()); };
    note(build(0.1, 0.01, true));
    note(build(0.2, 0.03, false));
    {
      const RehearsedStage stage;
      for (const bool succeeds : {false, false, true}) note(build(0.3, 0.07, succeeds));
    }
    note(build(1.1, 0, false));
    ZavSurviveKernelCrashes(false);
    return steps;
  };
  const auto without = run(false);
  EXPECT_EQ(run(true), without);
  EXPECT_EQ(without.back().first, "endless");
}

}  // namespace
