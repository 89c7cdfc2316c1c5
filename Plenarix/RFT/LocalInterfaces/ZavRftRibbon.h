#pragma once
#include "ZavPersistentCell.h"

// One strip of a fillet, as it was when it was recognised.
struct ZavRftRibbon {
  // Only strips between two sides can be made from edges.
  enum Kind : int { BetweenTwoSides = 1, InPlaceOfAFace = 2 };
  int kind = BetweenTwoSides;
  double radius = 0;
  ZavListPtrZavFace faces;  // with those of its corners
  ZavListPtrZavPersistentFace strip, corners, firstSupports, secondSupports;
  ZavListPtrZavPersistentEdge superEdges;  // the sharp edges that it rounds; known once it was off

  ZavListPtrZavPersistentFace GetAllFaces() const {
    ZavListPtrZavPersistentFace all = strip;
    all.AppendIfAbsent(corners);
    return all;
  }
};
