#pragma once
#include <functional>

// Runs a builder of the kernel that may follow a null pointer on a sound but awkward solid, as the one for fillets does
// where an edge lies closer to an opening than the radius. False when it would crash: the caller refuses, and the
// process lives on; but only in a process that allows it (ZavHostProcess.h). `work` is done twice there, first in a
// copy of the process, so that it holds nothing but the call.
//
// Builders that fail take as long as others. With `succeeded`, which is asked after `work`, they are not run twice: the
// answer is false as soon as the copy has failed.
//
// There, builders may also search without end. After so many seconds of work this is given up with a KernelFailure.
bool SurvivesCrash(const std::function<void()>& work, double patience = 60,
                   const std::function<bool()>& succeeded = {});
