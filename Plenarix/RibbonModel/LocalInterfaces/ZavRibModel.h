#pragma once
#include <atomic>
#include <string>

// What one subsystem's ribbon models have for themselves: several subsystems use the classes, and share nothing else.
struct ZavRibModel {
  const char* name;          // of the classes in dumps: ZavTop???Edg
  const char* dumpSetting;   // debug variable for the level of the dump
  const char* photoSetting;  // debug variable: 1 shows notches as bodies
  unsigned types;            // a bit for each type of object that may be made
  unsigned bundle, linker;   // their types
  // Around the dump of a model, and a last line, also in place of a dump of level 10 and more.
  std::string dumpHead, dumpFoot, dumpEnd;
  std::atomic<int> lastTag{0};

  bool HasType(unsigned type) const { return type < 32 && (types >> type & 1) != 0; }

  static ZavRibModel& OfOrder();  // the order in which ribbons were built
};
