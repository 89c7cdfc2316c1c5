/*
 * Gathers super edges over several calls; a call that brings none is refused.
 */
#include "ZavHoxFeatSpecFilletCst.h"

#include "ZavTopOpIntError.h"

void ZavHoxFeatSpecFilletCst::SetSuperEdge(const ZavListPtrZavEdge& edges) {
  if (edges.IsEmpty()) throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  _SuperEdges.Append(edges);
}
