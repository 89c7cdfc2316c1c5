#pragma once
#include "ZavHoxOutput.h"

// A line on the standard output: how a feature was read, or why there is none.
template <class... Parts>
void WriteRefeatureNotice(const Parts&... parts) {
  (ZavHoxOutput::GetOut() << ... << parts) << "\n";
}
