#pragma once
// Trials that may end the process that makes them.

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdint>
#include <ctime>
#include <functional>
#include <iostream>
#include <new>
#include <stdexcept>
#include <string>

// Numbered trials, made one after the other by a process of their own. One that crashes it, throws or works for ever is
// reported, and another process goes on behind it.
struct Trials {
  std::function<bool(std::uint64_t number)> isOver;
  std::function<void(std::uint64_t number)> make;
  // Answers where to go on.
  std::function<std::uint64_t(std::uint64_t number, const char* how)> report;

  // Answers the number behind the last trial.
  std::uint64_t Run(std::uint64_t first) const {
    void* const shared = mmap(nullptr, sizeof first, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (shared == MAP_FAILED) throw std::runtime_error("no shared memory");
    std::atomic<std::uint64_t>& number = *new (shared) std::atomic<std::uint64_t>(first);
    while (!isOver(number)) {
      const pid_t maker = fork();
      if (maker < 0) throw std::runtime_error("no process");
      if (maker == 0) GoOn(number);
      if (const char* how = WaitFor(maker, number)) number = report(number, how);
    }
    return number;
  }

 private:
  [[noreturn]] void GoOn(std::atomic<std::uint64_t>& number) const {
    for (; !isOver(number); ++number) make(number);  // whatever it throws ends this process
    _exit(0);
  }

  static double WorkOf(pid_t process) {
    clockid_t clock;
    timespec time{};
    if (clock_getcpuclockid(process, &clock) == 0) clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
  }

  // How the process ended before its time; null when it came to its end. One that stays with a trial is stopped.
  static const char* WaitFor(pid_t maker, const std::atomic<std::uint64_t>& number) {
    constexpr double Patience = 10;                // seconds of work
    constexpr std::chrono::minutes LongSleep(10);  // for one that waits for something
    using Clock = std::chrono::steady_clock;
    std::uint64_t last = number;
    double before = 0;
    for (auto since = Clock::now();;) {
      int status = 0;
      if (waitpid(maker, &status, WNOHANG) == maker)
        return WIFEXITED(status)             ? (WEXITSTATUS(status) == 0 ? nullptr : "ends the process")
               : WTERMSIG(status) == SIGKILL ? "has no end"
               : WTERMSIG(status) == SIGABRT ? "throws"
                                             : "crashes";
      if (number != last) last = number, since = Clock::now(), before = WorkOf(maker);
      if (WorkOf(maker) - before > Patience || Clock::now() - since > LongSleep) kill(maker, SIGKILL);
      usleep(10'000);
    }
  }
};

// A program of trials that are known beforehand: PROGRAM [FIRST [LAST]]. Tells those that fail by `nameOf`, and answers
// the exit status.
inline int RunList(
    int count, char** words, std::uint64_t all, const std::function<void(std::uint64_t number)>& make,
    const std::function<std::string(std::uint64_t number)>& nameOf,
    const std::function<std::uint64_t(std::uint64_t number)>& next = [](std::uint64_t number) { return number + 1; }) {
  const std::uint64_t first = count > 1 ? std::stoull(words[1]) : 0, last = count > 2 ? std::stoull(words[2]) : all - 1;
  int findings = 0;
  const Trials trials{[&](std::uint64_t number) { return number > last; }, make,
                      [&](std::uint64_t number, const char* how) {
                        std::cout << number << ": " << nameOf(number) << " " << how << std::endl;
                        ++findings;
                        return next(number);
                      }};
  trials.Run(first);
  std::cout << last + 1 - first << " trials, " << findings << " findings\n";
  return findings > 0;
}
