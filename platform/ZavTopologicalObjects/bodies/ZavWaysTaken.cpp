/*
 * Passes notes about how a body was made to the kernel side, which works on shapes, and prints
 * them to standard error.
 */
#include "ZavWaysTaken.h"

#include <iostream>

#include "EditEffort.h"
#include "WaysTaken.h"
#include "ZavBodyKernel.h"

bool ZavAreWaysWanted() {
  return AreWaysWanted();
}

void ZavNoteWay(const char* way, const ZavBody& body) {
  NoteWay(way, ZavShapeOf(body));
}

void ZavTellWays(const ZavBody& body) {
  for (const std::string& way : WaysTo(ZavShapeOf(body))) std::cerr << "way: " << way << "\n";
}

void ZavTellWork() {
  if (AreWaysWanted()) std::cerr << "work: " << EditEffort::Worked() << "\n";
}
