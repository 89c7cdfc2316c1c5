#pragma once
#include "ZavListPtrTypes.h"

class ZavPersistentCellInfra;
class ZavSoftwareConfiguration;

class ZavRiloShapeConvexityUtilities {
 public:
  // What adding material does to a feature's size: 1 where the size grows, as of a shaft, a boss, a rounded outer edge
  // or the distance of a plane, -1 where it shrinks, as of a hole, a pocket's corner or a filled one. Chamfers answer
  // like fillets. 0, and a note, when there is no telling: the feature is of free form or gone. The feature's first
  // face is looked up in the given bodies, or in the body itself.
  static short ComputeMatterConvexity(ZavSoftwareConfiguration* configuration, ZavDeclarativeManifold* manifold,
                                      ZavPersistentBody* body, ZavPersistentCellInfra* infra,
                                      const ZavListPtrZavPersistentBody* among = nullptr);
};
