/*
 * Reads switches from the environment once, while the library's globals are initialised, so later
 * changes to the environment go unnoticed.
 */
#include "LibrarySwitches.h"

#include "ZavfynProjectPilot.h"

namespace LibrarySwitches {
const int K3R_ModeInHoxLiveInfra = ZavMathDebug::_integerGetEnv("K3R_ModeInHoxLiveInfra");
const bool NoResultForWumReplay = ZavMathDebug::_integerGetEnv("NoResultForWumReplay") != 0;
const int Interrupt_ForceResultMode = ZavMathDebug::_integerGetEnv("Interrupt_ForceResultMode");
// Being set is enough here: even a value of 0 turns it on.
const bool ZavLiveForceNeutralBodyInSession = ZavGetEnv("ZavLiveForceNeutralBodyInSession") != nullptr;
const int WQX_AdvancedStamp = ZavGetEnvInteger("WQX_AdvancedStamp");
const int WQX_ForceCallJoin = ZavGetEnvInteger("WQX_ForceCallJoin");
}  // namespace LibrarySwitches
