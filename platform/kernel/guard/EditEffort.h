#pragma once
#include <chrono>
#include <functional>

inline namespace kernel {

// The time that all searches of one edit share. An edit tries several ways, each of them several searches and builders;
// with a limit for each of these alone, their times add up to minutes where nothing helps.
//
//   EditEffort effort;                      // for the whole run, its callers' and its own ways included
//   ...
//   if (!result && EditEffort::IsSpent())   // say that it took too long, not that it cannot be done
//
// Counted is the processor time of this thread and of the copies of the process that work for it, so that a busy host
// takes nothing away. Once it is spent, every search below ends soon with a KernelFailure.
class EditEffort {
 public:
  static constexpr double Enough = 10;  // seconds; a sound edit of a large part takes a tenth

  // Counts until the end of the block. Inside of another one, both hold: a run inside of a run gets no more time, and a
  // way that shall leave some for the next one can be given less.
  explicit EditEffort(double seconds = Enough);
  ~EditEffort();
  EditEffort(const EditEffort&) = delete;
  EditEffort& operator=(const EditEffort&) = delete;

  // Never, where no edit counts.
  static bool IsSpent();
  // Throws a KernelFailure that says so.
  static void RefuseWhenSpent();

  // For searches: the seconds that one may take that would give itself `own`; without an edit around it, that many.
  static double Left(double own);
  // For searches: what this thread has worked so far, in seconds. Others may have worked for it.
  static double Worked();
  static void AddWork(double seconds);

  // Somebody who may end the effort before its time, as a user who has seen enough: asked some times a second while
  // searches go on in this thread, until the end of the block or the first yes. An outer one is asked, too.
  class Watch {
   public:
    explicit Watch(std::function<bool()> wantsToStop);
    ~Watch();
    Watch(const Watch&) = delete;
    Watch& operator=(const Watch&) = delete;

   private:
    friend class EditEffort;
    bool IsOver();

    const std::function<bool()> _WantsToStop;
    Watch* const _Outer;
    const int _Process;  // a copy of it has nobody to ask
    std::chrono::steady_clock::time_point _Asked;
    bool _IsOver = false;
  };
  static bool IsStopped();  // by a watch

 private:
  const double _EndBefore;
};

}  // namespace kernel
