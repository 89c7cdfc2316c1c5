#include "ZavfynDftrHealingUtil.h"

#include "TopologicalBasic.h"

static bool IsOneEdge(const ZavBody& body, const ZavEdge* a, const ZavEdge* b, const ZavVertex* between) {
  ZavListPtrZavCell common;
  TopologicalBasic::GetCommonBorderCells(a, b, common);
  if (common.Size() != 1 || TopologicalBasic::CheckTangencyContinuity(a, b, between) != 2) return false;
  ZavListPtrZavFace besideA, besideB;
  body.GetBnddFaces(a, besideA);
  body.GetBnddFaces(b, besideB);
  if (!besideA.IsSameSet(besideB)) return false;
  if (besideA.Size() != 2) return true;
  const ZavTopSharpness sharpness = TopologicalBasic::GetGlobalSharpness(a, &body);
  return sharpness.GetConvexity() != 0 && sharpness == TopologicalBasic::GetGlobalSharpness(b, &body);
}

ZavListPtrZavVertex ZavfynDftrHealingUtil::FindRemovableVertices(const ZavBody& body, const ZavListPtrZavEdge& edges) {
  ZavListPtrZavVertex vertices, removable;
  for (const ZavEdge* edge : edges) {
    vertices.Append(edge->GetStartVertex());
    vertices.Append(edge->GetEndVertex());
  }
  vertices.RemoveDuplicates();
  for (ZavVertex* vertex : vertices) {
    ZavListPtrZavEdge around;
    body.GetEdgesAround(vertex, around);
    if (around.Size() == 2 && around.Difference(edges).IsEmpty() && IsOneEdge(body, around[1], around[2], vertex))
      removable.Append(vertex);
  }
  return removable;
}

ZavfynDftrWorkBody* ZavfynDftrHealingUtil::SimplifyVertices(ZavfynDftrWorkBody& body, const ZavListPtrZavFace& faces) {
  ZavListPtrZavEdge edges;
  for (const ZavFace* face : faces) {
    ZavListPtrZavCell border;
    face->GetCells(1, border);
    for (ZavCell* edge : border) edges.Append(edge->GetAsEdge());
  }
  edges.RemoveDuplicates();
  return body.MergeAcross(FindRemovableVertices(*body.GetBody(), edges));
}
