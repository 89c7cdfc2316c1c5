#pragma once
// What most algorithms begin with.

#include <Standard_ErrorHandler.hxx>
#include <Standard_Failure.hxx>
#include <algorithm>
#include <functional>
#include <string>

#include "ResultKernel.h"

inline namespace kernel {

// The kernel raises failures of geometry, which are answers: two surfaces do not meet, a curve has no direction there.
// It also raises faults of whoever calls it: null handles, indices out of range, cells of a wrong kind. To a program
// all of them are refusals, but tests hear of the latter, so that no handler hides them.
//
//   } catch (const Standard_Failure& failure) {
//     Heed(failure);
void Heed(const Standard_Failure& failure);
void HearOfFaults(std::function<void(const std::string&)> listener);  // for tests, before threads begin

// Runs a kernel algorithm; whatever it raises becomes our refusal.
template <class Work>
auto Guarded(const ZavReason& cause, const std::vector<TopoDS_Shape>& culprits, const Work& work) {
  try {
    OCC_CATCH_SIGNALS
    return work();
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    throw KernelFailure(cause, culprits);
  }
}

inline void CheckGiven(const std::vector<TopoDS_Shape>& shapes) {
  if (shapes.empty() || std::any_of(shapes.begin(), shapes.end(), [](auto& s) { return s.IsNull(); }))
    throw KernelFailure("a body is missing");
}

}  // namespace kernel
