#pragma once
#include "ZavCellManifoldHoleNavigatorInterface.h"
#include "ZavMathLine.h"
#include "ZavPersistentCell.h"

// A plain hole, as it was when it was recognised.
struct ZavRftHole {
  ZavMathLine axis;  // from the face in which it begins into the material
  double diameter = 0, depth = 0;
  double above = 0, below = 0;  // how far its walls reach beyond that, where it begins or ends in a face that leans
  ZavDeclarativeType type{};
  ZavCellManifoldHoleNavigatorInterface::ZavHoleClogType clog{};
  ZavListPtrZavPersistentFace walls, supports, clogs, exits;
};
