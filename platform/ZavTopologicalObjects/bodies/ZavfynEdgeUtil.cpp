/*
 * Finds an edge's neighbours in a loop and tests whether a transformation carries one circle onto
 * another; the two share no state.
 */
#include "ZavfynEdgeUtil.h"

#include <cmath>

#include "ZavGeoFactory.h"
#include "ZavMathCircle.h"
#include "ZavMathTransformation.h"

bool ZavfynEdgeUtil::GetAdjacentEdgesOnFace(const ZavEdge* edge, const ZavFace* face, ZavEdge*& before,
                                            ZavEdge*& after) {
  before = after = nullptr;
  const int loop = face && edge ? face->GetLoopOf(edge) : 0;
  if (!loop) return false;
  ZavListPtrZavEdge edges;
  face->GetLoopEdges(loop, edges);
  const int at = edges.Locate(edge), count = edges.Size();
  // The list counts from 1 and the loop is closed: of 4 edges, the first has edge 4 before it and
  // the last has edge 1 after it.
  before = edges[at == 1 ? count : at - 1];
  after = edges[at == count ? 1 : at + 1];
  return true;
}

bool ZavfynEdgeUtil::SameCircle(const ZavMathCircle& a, const ZavMathCircle& b,
                                const ZavMathTransformation& transformation, const ZavGeoFactory* factory) {
  const ZavTolerance& tolerance = factory ? *factory->GetTolerance() : ZavGetDefaultTolerance();
  // The length of the transformed direction scales the radius: with a ratio of 2, radius 5 has to
  // match 10.
  const double ratio = (transformation * a.GetPlane().GetFirstDirection()).Norm();
  return tolerance.IsZero((transformation * a.GetCenter()).DistanceTo(b.GetCenter())) &&
         tolerance.IsEqual(a.GetRadius() * ratio, b.GetRadius()) &&
         (transformation * a.GetPlane()).GetNormal().IsParallel(b.GetNormal(), tolerance.GetAngle());
}
