#pragma once
#include "ZavRfoObj.h"

// Two ribbons of different bundles that meet at an edge.
struct ZavRfoMeeting {
  ZavRfoBFil *bundleA = nullptr, *bundleB = nullptr;
  ZavTopRfoEdg* edge = nullptr;
  ZavTopRfoFac *faceA = nullptr, *faceB = nullptr;
  ZavRfoBone *a = nullptr, *b = nullptr;

  // Sorts out who lies on which side. False without two ribbons; throws when the edge is no border between the bundles.
  bool Find(ZavRfoBFil* first, ZavRfoBFil* second, ZavTopRfoEdg* at);
};
