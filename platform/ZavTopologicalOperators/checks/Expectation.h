#pragma once
#include <string>

#include "ChangeReport.h"

// What an operation means to change. All else stays: no face, volume or wall goes that nobody named. A new operation is
// judged by stating this; the defaults are the strictest.
//
//   Expectation expected;
//   expected.mayCut = true;  // a blade goes through
//   if (const std::string fault = expected.FindFault(change); !fault.empty()) …
struct Expectation {
  // --- Volumes ----------------------------------------------------------------------------------------------------
  bool mayEmpty = false;  // some may go
  bool mayCut = false;    // one may become several
  bool mayJoin = false;   // those that share a wall may become one
  bool mayPart = false;   // they may lose the wall

  // Why a result cannot be right, in words; empty when it can.
  std::string FindFault(const ChangeReport& change) const;
};
