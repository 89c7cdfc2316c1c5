#pragma once
#include "ZavBody.h"

class ZavHoxOutput;

// Compares the result of a repeated run with the recorded one by counts and mass, where exact equality asks too much.
class ZavfynDefeatureDebug {
 public:
  // Which differences are errors; the others are only told.
  struct LooseCheckOptions {
    bool Dim = false, Vtx = false, Edg = false, Fac = false, Vol = false, CoG = false, Mas = false;
    bool Stat = true;  // the counts of the run are compared, too
  };
  // Whether the environment asks for such a comparison, and of what. ZavDefeatureOpe_LooseBodiesMappingForHoxReplay
  // holds the names above or FullCheck, Stat=off, and conditions: OS=name (of QTRB), FMA3=enabled or disabled.
  // ZavDefeatureOpe_LooseBodiesMappingList, when set, names the scenarios that it is for.
  static bool GetLooseCheckOptions(LooseCheckOptions& options, ZavHoxOutput& trace);
  static bool CheckLooseBodies(const ZavBody* computed, const ZavBody* expected, const LooseCheckOptions& options,
                               ZavHoxOutput& trace);
};
