#pragma once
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

 private:
  const double _EndBefore;
};
