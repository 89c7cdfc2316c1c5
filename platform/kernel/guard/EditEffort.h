#pragma once
#include <chrono>
#include <functional>

inline namespace kernel {

// The work that all searches of one edit share. An edit tries several ways, each of them several searches and builders;
// with a limit for each of these alone, their times add up to minutes where nothing helps.
//
//   EditEffort effort;                      // for the whole run, its callers' and its own ways included
//   ...
//   if (!result && EditEffort::IsSpent())   // say that it took too long, not that it cannot be done
//
// Work is counted, never measured, so that an edit gives the same solid on every machine, however busy: whoever calls a
// builder that may take long says what that costs on average (`WorkCosts.h`). The unit is about a second of an ordinary
// machine. Once the effort is spent, every search below ends soon with a KernelFailure.
class EditEffort {
 public:
  static constexpr double Enough = 10;  // a sound edit of a large part takes a tenth

  // Counts until the end of the block. Inside of another one, both hold: a run inside of a run gets no more, and a way
  // that shall leave some for the next one can be given less.
  explicit EditEffort(double work = Enough);
  ~EditEffort();
  EditEffort(const EditEffort&) = delete;
  EditEffort& operator=(const EditEffort&) = delete;

  // Never, where no edit counts.
  static bool IsSpent();
  // Throws a KernelFailure that says so.
  static void RefuseWhenSpent();

  // For searches: the work that one may do that would give itself `own`; without an edit around it, that much.
  static double Left(double own);
  // For searches: what this thread has worked so far.
  static double Worked();
  static void Spend(double work);
  // Where a copy of the process went ahead: goes on with what that had worked.
  static void GoOnFrom(double worked);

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

  // Some work cannot be foreseen, or has no end. Real time stops it, after many times what it should take: then nothing
  // that was found counts, as a faster machine might find more. For whole runs.
  //
  //   const EditEffort::Deadline deadline;
  //   const auto result = Run();
  //   if (deadline.HasPassed()) return Refuse(ZavRefusal::TakesTooLong);
  class Deadline {
   public:
    static constexpr double Longest = 30 * Enough;  // seconds of processor time
    Deadline();
    ~Deadline();
    bool HasPassed() const { return _HasPassed; }
    static void Pass();  // for copies of the process that never came back

   private:
    Deadline* const _Outer;
    bool _HasPassed = false;
    const double _Start;
    const Watch _Watch;
  };

 private:
  const double _EndBefore, _SpentBefore;
};

}  // namespace kernel
