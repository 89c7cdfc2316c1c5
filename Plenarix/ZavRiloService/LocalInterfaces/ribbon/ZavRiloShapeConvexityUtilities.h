#pragma once
#include "ZavListPtrTypes.h"

class ZavPersistentCellInfra;
class ZavSoftwareConfiguration;

class ZavRiloShapeConvexityUtilities {
 public:
  // On which side of a round face the material lies: 1 around it, as in a hole or a filled corner, -1 inside it, as in
  // a shaft or a rounded outer edge. Chamfers answer like fillets. 0, and a note, when there is no telling: the feature
  // is flat or gone. The feature's first face is looked up in the given bodies, or in the body itself.
  static short ComputeMatterConvexity(ZavSoftwareConfiguration* configuration, ZavDeclarativeManifold* manifold,
                                      ZavPersistentBody* body, ZavPersistentCellInfra* infra,
                                      const ZavListPtrZavPersistentBody* among = nullptr);
};
