#pragma once
#include "ZavManifold.h"

// Features that are to be taken off as if they were of another kind.
struct ZavManifoldForceTypeData {
  enum Type : int { Fillet = 1, Chamfer = 2, Hole = 3, Draft = 4, Logo = 5 };
  ZavListPtrZavManifold manifolds;
  int type;
};
