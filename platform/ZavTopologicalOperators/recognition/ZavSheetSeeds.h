#pragma once
#include "ZavDRepCreator.h"
#include "ZavManifold.h"

// Walls and bends of a folded sheet. Of each pair the first belongs to the side of the reference face.

class ZavWallDRepSeed : public ZavDRepSeed {
 public:
  ZavWallDRepSeed(const ZavListPtrZavCellManifold& referenceSide, const ZavListPtrZavCellManifold& otherSide,
                  double thickness)
      : sides{referenceSide, otherSide}, thickness(thickness) {}

  const ZavListPtrZavCellManifold sides[2];
  const double thickness;
};

class ZavBendDRepSeed : public ZavDRepSeed {
 public:
  // What a bend lies between on one side: the wall from which it was reached, and the one behind it.
  struct Side {
    ZavListPtrZavCellManifold bend, near, far;
  };
  ZavBendDRepSeed(const Side& referenceSide, const Side& otherSide, double thickness)
      : sides{referenceSide, otherSide}, thickness(thickness) {}

  const Side sides[2];
  const double thickness;
};
