#pragma once
// What the geometry kernel raises is no std::exception: a program that calls the library would end by it.

#include <Standard_Failure.hxx>

#include "ResultKernel.h"
#include "ZavError.h"

[[noreturn]] inline void ThrowOwnError(const std::string& reason) {
  ZavHoxInputError error("InvalidInputData");
  error.AddParameter(reason);
  throw error;
}
[[noreturn]] inline void ThrowOwnErrorOf(const Standard_Failure& failure) {
  ThrowOwnError(std::string("the geometry kernel gave up: ") + failure.DynamicType()->Name());
}

// Does work that calls the kernel; what the kernel or our algorithms on it raise becomes the library's error.
template <class Work>
auto WithOwnErrors(const Work& work) {
  try {
    return work();
  } catch (const KernelFailure& failure) {
    ThrowOwnError(failure.what());
  } catch (const Standard_Failure& failure) {
    ThrowOwnErrorOf(failure);
  }
}
