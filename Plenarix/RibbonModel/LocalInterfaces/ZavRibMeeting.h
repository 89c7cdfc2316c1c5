#pragma once
#include "ZavRibObj.h"

// Two ribbons of different bundles that meet at an edge.
struct ZavRibMeeting {
  ZavRibBFil *bundleA = nullptr, *bundleB = nullptr;
  ZavTopRibEdg* edge = nullptr;
  ZavTopRibFac *faceA = nullptr, *faceB = nullptr;
  ZavRibBone *a = nullptr, *b = nullptr;

  // Sorts out who lies on which side. False without two ribbons; throws when the edge is no border between the bundles.
  bool Find(ZavRibBFil* first, ZavRibBFil* second, ZavTopRibEdg* at);
};
