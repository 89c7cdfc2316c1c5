#pragma once
#include "ZavMathLine.h"
#include "ZavPersistentCell.h"

// A plain hole, as it was when it was recognised.
struct ZavRftHole {
  ZavMathLine axis;  // from the face in which it begins into the material
  double diameter = 0, depth = 0;
  int type = 0;
  ZavListPtrZavPersistentFace walls, supports, clogs, exits;
};
