#pragma once
class ZavBody;

// For developers: which ways led to a body, see `WaysTaken.h`. Nothing is noted unless the environment asks for it.
bool ZavAreWaysWanted();
void ZavNoteWay(const char* way, const ZavBody& body);
void ZavTellWays(const ZavBody& body);  // on standard error
void ZavTellWork();                     // how much the edit has worked, as `EditEffort` counts it
