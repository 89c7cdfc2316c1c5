/*
 * Checks that work which may crash or never end is tried in a forked copy of the process before
 * the host does it. SurvivesCrash answers false if the copy crashes or the check passed along
 * fails, passes exceptions on, and throws KernelFailure when the time is up. A RehearsedStage lets
 * one copy serve several such calls. What the copy does to variables stays in its own memory, so
 * the counters in these tests show what the host did itself.
 */
#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <Standard_DomainError.hxx>
#include <Standard_OutOfRange.hxx>
#include <csignal>
#include <cstdlib>
#include <stdexcept>
#include <thread>
#include <vector>

#include "CrashGuard.h"
#include "GuardedKernel.h"
#include "ResultKernel.h"
#include "ZavHostProcess.h"

namespace {

// The permission to make copies holds for the whole process, so each test begins with it and takes
// it back at its end.
class CrashGuard : public testing::Test {
 protected:
  void SetUp() override { ZavSurviveKernelCrashes(); }
  void TearDown() override { ZavSurviveKernelCrashes(false); }
};

TEST_F(CrashGuard, LeavesTheSignalsOfTheHostAloneUnlessItIsAllowed) {
  ZavSurviveKernelCrashes(false);
  // Static, because a signal handler has to be a lambda without captures.
  static int caught = 0;
  struct sigaction own = {}, before;
  own.sa_handler = [](int) { ++caught; };
  sigaction(SIGSEGV, &own, &before);
  EXPECT_TRUE(SurvivesCrash([] { raise(SIGSEGV); }));
  EXPECT_EQ(caught, 1);
  sigaction(SIGSEGV, &before, nullptr);
}

TEST_F(CrashGuard, TurnsACrashIntoAnAnswer) {
  static int caught = 0;
  struct sigaction own = {}, before, after;
  own.sa_handler = [](int) { ++caught; };
  sigaction(SIGSEGV, &own, &before);
  EXPECT_TRUE(SurvivesCrash([] {}));
  EXPECT_FALSE(SurvivesCrash([] { raise(SIGSEGV); }));
  EXPECT_FALSE(SurvivesCrash([] { std::abort(); })) << "as when the heap is damaged";
  EXPECT_THROW(SurvivesCrash([] { throw std::runtime_error("as usual"); }), std::runtime_error);
  sigaction(SIGSEGV, &before, &after);
  EXPECT_EQ(after.sa_handler, own.sa_handler);
  EXPECT_EQ(caught, 0);
}

// Such threads could not be reached by a signal, and such programs take the news of the child away.
TEST_F(CrashGuard, HoldsWhateverTheHostDoesWithItsSignals) {
  struct sigaction ignored = {}, before;
  ignored.sa_handler = SIG_IGN;
  sigaction(SIGCHLD, &ignored, &before);
  std::thread([] {
    // A forked copy inherits the mask of its thread, under which a raised SIGSEGV would merely
    // stay pending. It has to count as a crash all the same.
    sigset_t all;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, nullptr);
    int done = 0;
    EXPECT_FALSE(SurvivesCrash([] { raise(SIGSEGV); }));
    EXPECT_TRUE(SurvivesCrash([&] { ++done; }));
    EXPECT_EQ(done, 1);
  }).join();
  sigaction(SIGCHLD, &before, nullptr);
}

int Copies = 0;

// What failed there is not done here, a crash holds only the crashed one up, and what they leave behind adds up.
TEST_F(CrashGuard, RehearsesAWholeStageInOneCopy) {
  // The second handler runs in the parent after each fork, so the host sees the count. Handlers
  // cannot be taken back, hence a counter that outlives the test.
  pthread_atfork(
      nullptr, [] { Copies++; }, nullptr);
  std::vector<int> done;
  const auto attempt = [&](int number, bool succeeds) {
    return SurvivesCrash([&, number] { done.push_back(number); }, 60, [=] { return succeeds; });
  };
  {
    const RehearsedStage stage;
    EXPECT_FALSE(attempt(1, false));
    EXPECT_TRUE(attempt(2, true));
    EXPECT_FALSE(attempt(3, false));
    EXPECT_TRUE(SurvivesCrash([&] { EXPECT_TRUE(attempt(4, true)); }));
  }
  EXPECT_EQ(done, (std::vector{2, 4}));
  EXPECT_EQ(Copies, 1);
  {
    const RehearsedStage stage;
    EXPECT_FALSE(attempt(5, false));
    EXPECT_TRUE(SurvivesCrash([&] {
      EXPECT_FALSE(SurvivesCrash([] { raise(SIGSEGV); }));
      EXPECT_TRUE(attempt(6, true));
    }));
    EXPECT_THROW(SurvivesCrash([] { throw std::runtime_error("as usual"); }), std::runtime_error);
    EXPECT_TRUE(attempt(7, true));
  }
  EXPECT_EQ(done, (std::vector{2, 4, 6, 7}));
}

// The copy and the host go on alike.
TEST_F(CrashGuard, TellsWhereNoOtherBuilderWouldDo) {
  const auto isHopeless = []() -> bool { throw HopelessWork("it runs through others"); };
  for (const bool mayCopy : {true, false}) {
    ZavSurviveKernelCrashes(mayCopy);
    const RehearsedStage stage;
    int done = 0;
    EXPECT_THROW(SurvivesCrash([&] { done += 1; }, 1, isHopeless), HopelessWork);
    EXPECT_TRUE(SurvivesCrash([&] { done += 10; }));
    // With a copy, the check throws there and the host never adds its 1. Without one, the host
    // does the work first and then runs into the same exception, which leaves 1 + 10.
    EXPECT_EQ(done, mayCopy ? 10 : 11);
  }
}

void GoOnForEver() {
  // Reads of a volatile count as side effects; without them the compiler may assume that the loop
  // ends.
  const volatile bool isBusy = true;
  while (isBusy) {
  }
}

TEST_F(CrashGuard, GivesUpWorkWithoutEnd) {
  EXPECT_THROW(SurvivesCrash(GoOnForEver, 0.05), KernelFailure);
  EXPECT_TRUE(SurvivesCrash([] {}, 0.05));
}

double SecondsOfCopies() {
  // Only children that have ended and been waited for are counted, so a copy shows up here once it
  // has been collected.
  rusage used = {};
  getrusage(RUSAGE_CHILDREN, &used);
  return used.ru_utime.tv_sec + used.ru_utime.tv_usec / 1e6;
}

// Nothing counts what a program does there, so the time that it allows holds as it stands.
TEST_F(CrashGuard, GivesCallsOfTheProgramNoMoreTimeThanItAllows) {
  const double before = SecondsOfCopies();
  EXPECT_FALSE(ZavSurvives(GoOnForEver, 0.2));
  EXPECT_LT(SecondsOfCopies() - before, 1);
  EXPECT_TRUE(ZavSurvives([] {}, 0.2));
}

// Else it would keep a processor busy for minutes.
TEST_F(CrashGuard, LeavesNoCopyBehindWhenTheProgramIsKilled) {
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  const auto tellAndGoOn = [&] {
    if (write(ends[1], "x", 1) == 1) GoOnForEver();
  };
  const pid_t program = fork();
  if (program == 0) {
    SurvivesCrash(tellAndGoOn);
    _exit(0);
  }
  // The last read sees the end of the pipe only when nobody holds its writing end any more, and
  // that includes this process.
  close(ends[1]);
  char told = 0;
  EXPECT_EQ(read(ends[0], &told, 1), 1);
  kill(program, SIGKILL);
  waitpid(program, nullptr, 0);
  alarm(20);  // it would block
  EXPECT_EQ(read(ends[0], &told, 1), 0) << "the copy holds the other end as long as it lives";
  alarm(0);
  close(ends[0]);
}

// Wherever the library goes on by another way.
TEST(KernelFaults, OfCallersFailTheTest) {
  // Passes only if Heed reports exactly one failure that does not stop the test, with this text in
  // it.
  EXPECT_NONFATAL_FAILURE(Heed(Standard_OutOfRange("third of two")), "third of two");
  Heed(Standard_DomainError("two lines that do not meet"));  // an answer
}

}  // namespace
