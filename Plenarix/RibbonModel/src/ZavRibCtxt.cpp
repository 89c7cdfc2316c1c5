/*
 * Fixes a set of modes at construction: most follow from the data level passed in unless a
 * one-digit debug variable overrides them, while two listen to their variable alone.
 */
#include "ZavRibCtxt.h"

#include <string>

#include "ZavRfoLevel.h"
#include "ZavfynProjectPilot.h"

namespace {

// What a debug variable says, from 0 to `most`; without a word of it the level decides.
int DebugOr(const char* variable, int most, int byLevel) {
  const char* text = ZavMathDebug::stringGetEnv(variable);
  const std::string value = text ? text : "";
  // Text that is empty, longer than one character or out of range counts as unset: with most 3,
  // "2" gives 2, while "4" and "02" give byLevel.
  return value.size() == 1 && value[0] >= '0' && value[0] <= '0' + most ? value[0] - '0' : byLevel;
}

// Counts the thresholds reached, so a level past the first two but not the third gives 2.
int BossGeneration(int level) {
  return (level >= ZavRfoLevel_Bosses1) + (level >= ZavRfoLevel_Bosses2) + (level >= ZavRfoLevel_Bosses3);
}

}  // namespace

ZavRibCtxt::ZavRibCtxt(int dataLevel)
    : _DataLevel(dataLevel),
      _BariPointMode(ZavMathDebug::IsEnv("ZavRFO_BariPointMode", "1")),
      _MultiStifMode(DebugOr("ZavRFO_MultiStifMode", 1, dataLevel >= ZavRfoLevel_MultiStiffeners)),
      _PairingMode(DebugOr("ZavRFO_PairingMode", 1, dataLevel >= ZavHoxVersionLevel_RibFilOrder_Pairing)),
      _CneStifMode(ZavMathDebug::IsEnv("ZavRFO_CneStifMode", "1")),
      _IncStifMode(DebugOr("ZavRFO_IncStifMode", 1, dataLevel >= ZavRfoLevel_IncrementalStiffeners)),
      _BossMode(DebugOr("ZavRFO_BossMode", 3, BossGeneration(dataLevel))),
      _BariSupports(DebugOr("ZavRFO_BariSupports", 1, dataLevel >= ZavRfoLevel_BossSupports)),
      _CrossMode(DebugOr("RFO_Cross", 1, dataLevel >= ZavRfoLevel_StiffenerCrossings)),
      _BossMarch(DebugOr("ZavRFO_BossMarch", 1, dataLevel >= ZavRfoLevel_BossMarch)) {}
