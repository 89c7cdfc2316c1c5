#pragma once
#include "ZavfynDftrWorkBody.h"

// Tidies the bodies of a run.
class ZavfynDftrHealingUtil {
 public:
  // Vertices that do nothing but split a smooth edge: they join two of the edges, which continue each other between the
  // same faces. The two halves of a closed edge keep theirs.
  static ZavListPtrZavVertex FindRemovableVertices(const ZavBody& body, const ZavListPtrZavEdge& edges);
  // Merges the edges of these faces across such vertices. Null when there is nothing to merge.
  static ZavfynDftrWorkBody* SimplifyVertices(ZavfynDftrWorkBody& body, const ZavListPtrZavFace& faces);
};
