#pragma once
#include "ZavBody.h"

class ZavHoxOutput;

// Compares the result of a repeated run with the recorded one by counts and mass, where exact equality asks too much.
class ZavfynDefeatureDebug {
 public:
  // Which differences are errors; the others are only told.
  struct LooseCheckOptions {
    bool Dim = false, Vtx = false, Edg = false, Fac = false, Vol = false, CoG = false, Mas = false;
  };
  static bool CheckLooseBodies(const ZavBody* computed, const ZavBody* expected, const LooseCheckOptions& options,
                               ZavHoxOutput& trace);
};
