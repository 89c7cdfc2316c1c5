#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavError.h"

// Null when the operator refuses, or could not be made; the caller tells what is missing.
template <class Operator>
ZavBody* ResultOf(const std::unique_ptr<Operator>& op) {
  try {
    return op && op->Run() == 0 ? op->GetResult() : nullptr;
  } catch (const ZavError&) {
    return nullptr;
  }
}
