#pragma once
// What most algorithms begin with.

#include <Standard_ErrorHandler.hxx>
#include <Standard_Failure.hxx>
#include <algorithm>

#include "ResultKernel.h"

inline namespace kernel {

// Runs a kernel algorithm; whatever it raises becomes our refusal.
template <class Work>
auto Guarded(const std::string& cause, const std::vector<TopoDS_Shape>& culprits, const Work& work) {
  try {
    OCC_CATCH_SIGNALS
    return work();
  } catch (const Standard_Failure&) {
    throw KernelFailure(cause, culprits);
  }
}

inline void CheckGiven(const std::vector<TopoDS_Shape>& shapes) {
  if (shapes.empty() || std::any_of(shapes.begin(), shapes.end(), [](auto& s) { return s.IsNull(); }))
    throw KernelFailure("a body is missing");
}

}  // namespace kernel
