#include <gtest/gtest.h>

#include <Standard_ErrorHandler.hxx>
#include <csignal>
#include <stdexcept>

#include "CrashGuard.h"

namespace {

TEST(CrashGuard, TurnsACrashIntoAnAnswer) {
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

TEST(CrashGuard, LeavesNoOpenTryBlockInTheKernel) {
  Standard_ErrorHandler outer;
  EXPECT_FALSE(SurvivesCrash([] {
    Standard_ErrorHandler skipped, inner;
    raise(SIGSEGV);
  }));
  EXPECT_TRUE(Standard_ErrorHandler::IsInTryBlock());
  outer.Unlink();
  EXPECT_FALSE(Standard_ErrorHandler::IsInTryBlock());
}

}  // namespace
