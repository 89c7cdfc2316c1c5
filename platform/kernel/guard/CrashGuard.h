#pragma once
#include <functional>

#include "ResultKernel.h"

inline namespace kernel {

// Runs a builder of the kernel that may follow a null pointer on a sound but awkward solid, as the one for fillets does
// where an edge lies closer to an opening than the radius. False when it would crash, or when `succeeded`, which is
// asked after `work`, says no: the caller refuses, and the process lives on; but only in a process that allows it
// (ZavHostProcess.h). There `work` is done first in a copy of the process, and here only when it went well, so that it
// holds nothing but the call.
//
// Builders may also search without end. There, this is given up after so many seconds of work with a KernelFailure.
bool SurvivesCrash(const std::function<void()>& work, double patience = 60,
                   const std::function<bool()>& succeeded = {});

// What `succeeded` throws where no other builder would do better either. The caller gets it also when a copy found out.
class HopelessWork : public KernelFailure {
 public:
  using KernelFailure::KernelFailure;
};

// What it throws where something else was built than was asked for, which another call may do better. Whoever goes on
// from there must learn it from this alone: the builder is left as it was where a copy has found out.
class WrongWork : public KernelFailure {
 public:
  using KernelFailure::KernelFailure;
};

// Off until the program that the library lives in allows it.
void AllowCopiesOfProcess(bool allowed);
bool AreCopiesOfProcessAllowed();

// One copy of the process for several such builders, as those that are tried one after the other for the same round: it
// goes on from the first of them to the end of the block, and tells how each of them ended. What failed is not done
// here at all. Inside of another stage it is a part of that one.
//
//   const RehearsedStage stage;
//   for (const Form form : forms)
//     if (SurvivesCrash([&] { Build(form); }, 5, isDone)) return result;
class RehearsedStage {
 public:
  RehearsedStage();
  ~RehearsedStage();
  RehearsedStage(const RehearsedStage&) = delete;
  RehearsedStage& operator=(const RehearsedStage&) = delete;

  // Whether this is a copy. Locks that were held when it was made are held there for ever.
  static bool IsCopy();

 private:
  const bool _IsOuter;
};

// For work that nothing counts, as the calls of a program to the kernel itself: where it is done in a copy, that ends
// after so many seconds of processor time.
void EndCopyAfter(double seconds);

}  // namespace kernel
