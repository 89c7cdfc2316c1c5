/*
 * Checks the budget of work an edit may use up. An EditEffort opens a budget for its scope and its
 * thread, Spend charges it, and Left, IsSpent and RefuseWhenSpent tell how it stands; once the
 * scope ends, the budget around it counts again. Work is mostly charged as plain numbers rather
 * than measured, so the outcomes do not depend on the speed of the machine.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <cmath>
#include <thread>
#include <vector>

#include "CrashGuard.h"
#include "CrossingSearchKernel.h"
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
    // A Patience granted 60 of its own still gives up at once, because the spent edit around it
    // counts first.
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
  // The 0.03 spent within the inner run was charged to the outer one too, so about 0.07 remains,
  // and asking for 60 in a further run does not raise that.
  EXPECT_LT(EditEffort::Left(60), 0.1);
}

// Nobody can stop the kernel while it looks at a single pair.
TEST(EditEffort, EndsBeforeALongFreeFormEdgeIsComparedWithALongFreeFormFace) {
  constexpr int Degree = 3;
  const auto knots = [](int poles) {
    TColStd_Array1OfReal places(1, poles - Degree + 1);
    // Knots and multiplicities must fit the number of poles: 1000 poles of degree 3 take 998
    // knots, 996 of them single and the two at the ends fourfold, which adds up to 1000 + 3 + 1.
    for (int i = 1; i <= places.Length(); i++) places(i) = double(i - 1) / (places.Length() - 1);
    return places;
  };
  const auto ends = [](int poles) {
    TColStd_Array1OfInteger times(1, poles - Degree + 1);
    times.Init(1);
    times.ChangeFirst() = times.ChangeLast() = Degree + 1;
    return times;
  };
  const auto wave = [](double along, double y, double height) {
    return gp_Pnt(100 * along, y, height * std::sin(40 * along));
  };
  constexpr int Wide = 1000, Long = 200;
  TColgp_Array2OfPnt sheet(1, Wide, 1, 2);
  for (int i = 1; i <= Wide; i++)
    for (const int side : {1, 2}) sheet(i, side) = wave(double(i - 1) / (Wide - 1), 10 * side, 1);
  TColgp_Array1OfPnt line(1, Long);
  // The edge runs along the middle of the sheet with waves hardly higher than those of the sheet,
  // so the two stay close together over their whole length.
  for (int i = 1; i <= Long; i++) line(i) = wave(double(i - 1) / (Long - 1), 15, 1.01);
  TColStd_Array1OfReal across(1, 2);
  across(1) = 0, across(2) = 1;
  TColStd_Array1OfInteger twice(1, 2);
  twice.Init(2);
  TopTools_ListOfShape both;
  both.Append(
      BRepBuilderAPI_MakeFace(new Geom_BSplineSurface(sheet, knots(Wide), across, ends(Wide), twice, Degree, 1), 1e-7));
  both.Append(BRepBuilderAPI_MakeEdge(new Geom_BSplineCurve(line, knots(Long), ends(Long), Degree)));

  const EditEffort edit(1);
  CrossingSearch search([](const TopoDS_Shape&, const TopoDS_Shape&) { return false; });
  search.SetArguments(both);
  // Patience alone would allow 60, so it is the budget of 1 that has to end the search.
  const Handle(Patience) patience = new Patience(60, both);
  search.Perform(patience->Start());
  EXPECT_TRUE(search.HasErrors());
  EXPECT_TRUE(EditEffort::IsSpent());
}

TEST(EditEffort, IsTheSameWhateverWasWorkedBefore) {
  const auto left = [] {
    const EditEffort edit(0.3);
    for (const double work : {0.1, 0.01, 0.07}) EditEffort::Spend(work);
    return EditEffort::Left(60);
  };
  const double first = left();
  // Spent outside of an edit, this must leave no trace. Were the rest taken from a running total,
  // a total this large would swallow the last digits of the small amounts, hence the exact
  // comparison below.
  EditEffort::Spend(1e6 / 3);
  EXPECT_EQ(left(), first) << "to the last bit";
}

// What builders come to, and what they cost, when they are tried in a copy of the process first, and when not.
TEST(EditEffort, IsTheSameWithCopiesOfTheProcess) {
  const auto build = [](double work, double judgement, bool succeeds) {
    const auto judge = [&] { return EditEffort::Spend(judgement), succeeds; };
    try {
      // A limit of 1 holds for each build, so only the one that spends 1.1 ends as endless. The
      // judge spends as well, whether it accepts or not.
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
    // The setting outlives this function, so it is switched off again for whatever runs next.
    ZavSurviveKernelCrashes(false);
    return steps;
  };
  const auto without = run(false);
  // Outcomes and running totals have to agree exactly. What a copy spends stays in its own memory
  // unless it is brought back, and a build run again after its trial must not count twice.
  EXPECT_EQ(run(true), without);
  EXPECT_EQ(without.back().first, "endless");
}

}  // namespace
