#pragma once

// Whether the process runs under a harness that records and compares runs. It never does: there is none, and everything
// that asks behaves as it does for users.
struct ZavHoxIsUnderXJW {
  static bool IsUnderXJW() { return false; }
};

struct ZavMathXJW {
  static const char* GetCurrentScenario() { return nullptr; }
};
