#pragma once
#include "ZavListPtrTypes.h"

class ZavfynPersistentContext;

class ZavRiloSplitUtilities {
 public:
  // Adds the faces of a body that a blade cuts or touches: those in which the two cross, and both neighbours of an edge
  // that the blade runs along. Each face stands once in the list. A blade that misses the body adds nothing; errors of
  // the intersection pass. Both bodies belong to the context's infrastructure, which holds no trace of the intersection
  // afterwards.
  static void ComputeFacesCutByBlade(ZavPersistentBody* blade, ZavPersistentBody* bodyToSplit,
                                     ZavfynPersistentContext* context, ZavListPtrZavFace& faces);
};
