#include <gtest/gtest.h>

#include "GuardedKernel.h"

// Part of each test program: a null handle or an index out of range that the library gave to the kernel is a fault of
// its own, also where a refusal or another way hides it.
[[maybe_unused]] static const bool AreHeard = [] {
  HearOfFaults([](const std::string& fault) { ADD_FAILURE() << "the kernel was called in a wrong way: " << fault; });
  return true;
}();
