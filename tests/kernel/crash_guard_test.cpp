#include <gtest/gtest.h>

#include <Geom_BezierCurve.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <csignal>
#include <stdexcept>

#include "CrashGuard.h"
#include "ResultKernel.h"
#include "ZavHostProcess.h"

namespace {

class CrashGuard : public testing::Test {
 protected:
  void SetUp() override { ZavSurviveKernelCrashes(); }
  void TearDown() override { ZavSurviveKernelCrashes(false); }
};

TEST_F(CrashGuard, LeavesTheSignalsOfTheHostAloneUnlessItIsAllowed) {
  ZavSurviveKernelCrashes(false);
  static int caught = 0;
  struct sigaction own = {}, before;
  own.sa_handler = [](int) { ++caught; };
  sigaction(SIGSEGV, &own, &before);
  EXPECT_TRUE(SurvivesCrash([] { raise(SIGSEGV); }));
  EXPECT_EQ(caught, 1);
  sigaction(SIGSEGV, &before, nullptr);
}

TEST_F(CrashGuard, TurnsACrashIntoAnAnswer) {
  struct sigaction before, after;
  sigaction(SIGSEGV, nullptr, &before);
  EXPECT_TRUE(SurvivesCrash([] {}));
  EXPECT_FALSE(SurvivesCrash([] { raise(SIGSEGV); }));
  EXPECT_FALSE(SurvivesCrash([] {
    EXPECT_FALSE(SurvivesCrash([] { raise(SIGFPE); }));
    raise(SIGSEGV);
  })) << "the outer guard still holds";
  EXPECT_THROW(SurvivesCrash([] { throw std::runtime_error("as usual"); }), std::runtime_error);
  sigaction(SIGSEGV, nullptr, &after);
  EXPECT_EQ(before.sa_handler, after.sa_handler);
}

TEST_F(CrashGuard, LeavesNoOpenTryBlockInTheKernel) {
  Standard_ErrorHandler outer;
  EXPECT_FALSE(SurvivesCrash([] {
    Standard_ErrorHandler skipped, inner;
    raise(SIGSEGV);
  }));
  EXPECT_TRUE(Standard_ErrorHandler::IsInTryBlock());
  outer.Unlink();
  EXPECT_FALSE(Standard_ErrorHandler::IsInTryBlock());
}

TEST_F(CrashGuard, GivesUpWorkWithoutEnd) {
  TColgp_Array1OfPnt poles(1, 20);
  for (int i = 1; i <= 20; i++) poles(i) = gp_Pnt(i, i % 3, i % 5);
  const Handle(Geom_BezierCurve) curve = new Geom_BezierCurve(poles);
  gp_Pnt point;
  const auto endless = [&] {
    for (double t = 0;; t = t < 1 ? t + 1e-6 : 0) curve->D0(t, point);
  };
  for (int i = 0; i < 3; i++) EXPECT_THROW(SurvivesCrash(endless, 0.05), KernelFailure);
  EXPECT_TRUE(SurvivesCrash([&] { curve->D0(0.5, point); }, 0.05));
}

}  // namespace
