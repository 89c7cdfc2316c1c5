/*
 * Collects the border edges of the faces and derives the type from the signs of their convexity on
 * the body.
 */
#include "ZavfynProtrusionUtil.h"

#include "TopologicalBasic.h"
#include "ZavRiloShapeUtilities.h"

int ZavfynProtrusionUtil::ComputeType(const ZavBody* body, const ZavListPtrZavFace& faces, int,
                                      ZavSoftwareConfiguration*) {
  ZavListPtrZavEdge rim;
  if (body) ZavRiloShapeUtilities::GetBorders(faces, rim);
  bool anyConvex = false, anyConcave = false, onBody = false;
  for (const ZavEdge* edge : rim) {
    // Without a body the rim is empty, so this is not reached with null.
    if (!body->Contains(edge)) continue;
    onBody = true;
    const short convexity = TopologicalBasic::GetGlobalSharpness(edge, body).GetConvexity();
    anyConvex |= convexity > 0, anyConcave |= convexity < 0;
  }
  if (!onBody) return None;
  // Equal flags mean both kinds of edges or neither: a border with convexity 0 throughout is Mixed
  // too.
  return anyConvex == anyConcave ? Mixed : anyConvex ? Pocket : Pad;
}
