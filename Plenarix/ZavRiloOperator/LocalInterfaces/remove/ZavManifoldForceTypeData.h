#pragma once
#include "ZavManifold.h"

// Features that are to be taken off as if they were of another kind.
struct ZavManifoldForceTypeData {
  enum Type : int { Fillet = 1, Chamfer = 2, Draft = 4 };
  ZavListPtrZavManifold manifolds;
  int type;
};
