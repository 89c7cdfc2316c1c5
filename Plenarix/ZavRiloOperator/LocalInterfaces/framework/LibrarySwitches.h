#pragma once

// What the environment of the process asks of this library, read once when it is loaded. Everything is off unless set.
namespace LibrarySwitches {
extern const int K3R_ModeInHoxLiveInfra;
extern const bool NoResultForWumReplay;
extern const int Interrupt_ForceResultMode;
extern const bool ZavLiveForceNeutralBodyInSession;  // on whatever its value
extern const int WQX_AdvancedStamp;                  // 3: direct edits select whole stamps
extern const int WQX_ForceCallJoin;
}  // namespace LibrarySwitches
