#pragma once
#include <Standard_ErrorHandler.hxx>
#include <Standard_Failure.hxx>

#include "GuardedKernel.h"
#include "ResultKernel.h"
#include "StopRequest.h"

inline namespace kernel {

// Does a piece of work whose outcome may be missing: what the kernel cannot make is not there. Unless the search is to
// stop.
template <class Work>
auto OrNone(const Work& work) -> decltype(work()) {
  StopRequest::Ask();
  try {
    OCC_CATCH_SIGNALS
    return work();
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  } catch (const KernelFailure&) {
  }
  return decltype(work())();
}

}  // namespace kernel
