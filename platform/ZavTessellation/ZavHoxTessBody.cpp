/*
 * Turns the edges of a body into chains of points, as fine as the sag and the step ask, and keeps
 * the chains by edge for later lookup.
 */
#include "ZavHoxTessBody.h"

#include "OperatorKernel.h"
#include "WiresKernel.h"
#include "ZavMathKernel.h"

const std::vector<ZavMathPoint>* ZavPJexTessBody::GetEdgePoints(const ZavEdge* edge) const {
  const auto found = _Edges.find(edge);
  // The pointer leads into the map, so it lasts no longer than this object.
  return found == _Edges.end() ? nullptr : &found->second;
}

ZavHoxTessBody::ZavHoxTessBody(const ZavBody& body, const ZavHoxTessellateParam& parameters) {
  ZavListPtrZavEdge edges;
  body.GetAllEdges(edges);
  for (const ZavEdge* edge : edges)
    for (const gp_Pnt& point : PointsAlong(ZavEdgeOf(*edge), parameters.GetSag(), parameters.GetStep()))
      _Edges[edge].push_back(FromKernel(point));
}

ZavHoxTessBody* ZavHoxCreateTessBody(const ZavBody* body, ZavSoftwareConfiguration*,
                                     const ZavHoxTessellateParam& parameters) {
  if (!body) return nullptr;
  try {
    return new ZavHoxTessBody(*body, parameters);
  } catch (const KernelFailure& failure) {
    // Callers see an error of the body's factory instead of the kernel's own failure.
    throw ZavErrorOf(failure, body->GetFactory(), "TopOpIntBadTopology");
  }
}
