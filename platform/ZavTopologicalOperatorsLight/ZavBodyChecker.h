#pragma once
#include "ZavBody.h"

// Tells whether a body can be worked with: every cell sound, no open edge in a volume, no face that crosses another
// one. With a sound body that it was made from, only what is new is looked at.
class ZavBodyChecker {
 public:
  static bool IsValid(const ZavBody* body, const ZavBody* previous = nullptr);
};
