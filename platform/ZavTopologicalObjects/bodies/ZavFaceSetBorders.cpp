/*
 * Finds the edges and vertices where sets of faces end or meet, mostly from a table of the faces
 * that use each edge. One use within the set makes a border and more make an inner edge; the sharp
 * and smooth variants filter these lists. The free border queries count the faces of the whole
 * body instead, so an edge with a neighbour outside the set is no free border. These all come down
 * to IsBorderEdge.
 */
#include "ZavFaceSetBorders.h"

#include <algorithm>

#include "CellSets.h"
#include "TopologicalBasic.h"
#include "ZavCellLists.h"
#include "ZavTopSharpness.h"

using namespace CellSets;

void ZavFaceSetBorders::GetBorders(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges,
                                   ZavListPtrZavFace* faceOfEdge) {
  for (const auto& [edge, uses] : UsesOf(faces)) {
    if (uses.Size() != 1) continue;
    // The edge and its face are appended in step, so the lists stay parallel only if they had the
    // same length on entry.
    edges.Append(edge);
    if (faceOfEdge) faceOfEdge->Append(uses[1]);
  }
}

void ZavFaceSetBorders::GetSharpBorders(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges) {
  // Collected apart, so that the filter does not see what the caller's list already holds.
  ZavListPtrZavEdge borders;
  GetBorders(faces, borders);
  KeepSharpness(borders, body, ZavTopSharpness::Sharp, edges);
}

// An edge appears once however many faces of the set share it. In a strip of faces P, Q, R, the
// edges P-Q and Q-R are internal, and the others are borders.
void ZavFaceSetBorders::GetInternalEdges(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges) {
  for (const auto& [edge, uses] : UsesOf(faces))
    if (uses.Size() > 1) edges.Append(edge);
}

void ZavFaceSetBorders::GetInternalSharpEdges(const ZavListPtrZavFace& faces, const ZavBody* body,
                                              ZavListPtrZavEdge& edges) {
  ZavListPtrZavEdge internal;
  GetInternalEdges(faces, internal);
  KeepSharpness(internal, body, ZavTopSharpness::Sharp, edges);
}

void ZavFaceSetBorders::GetInternalSmoothEdges(const ZavListPtrZavFace& faces, const ZavBody* body,
                                               ZavListPtrZavEdge& edges) {
  ZavListPtrZavEdge internal;
  GetInternalEdges(faces, internal);
  KeepSharpness(internal, body, ZavTopSharpness::Smooth, edges);
}

void ZavFaceSetBorders::GetCommonBoundingEdges(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b,
                                               ZavListPtrZavEdge& edges, ZavListPtrZavFace* facesOfA,
                                               ZavListPtrZavFace* facesOfB) {
  // The number of loops is a cheap measure for how many edges a set has; null faces count as none.
  const auto countLoops = [](const ZavListPtrZavFace& faces) {
    int count = 0;
    for (const ZavFace* face : faces) count += face ? face->GetNbLoops() : 0;
    return count;
  };
  const bool aIsLess = countLoops(a) < countLoops(b);  // the others' edges matter only where they meet these
  // The table of the smaller set is built first and handed to the second call as a filter. With 2
  // loops in `a` and 50 in `b`, the table of `a` comes first; on a tie it is that of `b`.
  const EdgeUses ofLess = UsesOf(aIsLess ? a : b), ofMore = UsesOf(aIsLess ? b : a, &ofLess);
  // Names the tables by set again, since the loop below must give the faces of `a` and `b` to the
  // right lists whichever was built first.
  const EdgeUses &usesOfA = aIsLess ? ofLess : ofMore, &usesOfB = aIsLess ? ofMore : ofLess;
  for (const auto& [edge, uses] : usesOfA) {
    const ZavListPtrZavFace* others = usesOfB.Find(edge);
    if (!others) continue;
    edges.Append(edge);
    // If P and Q are in both sets and share this edge, with P first in both tables, facesOfA gets
    // P and facesOfB gets Q.
    if (facesOfA) facesOfA->Append(uses[1]);
    // Where the sets overlap, the face on the other side tells more than the same one twice.
    if (facesOfB) facesOfB->Append(others->Size() > 1 && (*others)[1] == uses[1] ? (*others)[2] : (*others)[1]);
  }
}

// Works on vertices, not edges, so it also finds sets that touch at a corner only.
void ZavFaceSetBorders::GetCommonVertices(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b,
                                          ZavListPtrZavVertex& vertices) {
  ZavListPtrZavVertex ofA, ofB;
  for (const ZavFace* face : a) ZavCellLists::GetVerticesFromFace(face, ofA);
  for (const ZavFace* face : b) ZavCellLists::GetVerticesFromFace(face, ofB);
  AppendOnce<ZavVertex>(vertices, ofA.Intersection(ofB));
}

// Returns the number of the sharpness kind as it is, while GetFrontierContinuity writes 1 and 2 by
// hand: renumbering the kinds would set the two apart.
int ZavFaceSetBorders::GetEdgeContinuity(const ZavEdge* edge, const ZavBody* body) {
  return TopologicalBasic::GetGlobalSharpness(edge, body).GetKind();
}

int ZavFaceSetBorders::GetFrontierContinuity(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b,
                                             const ZavBody* body) {
  ZavListPtrZavEdge edges;
  GetCommonBoundingEdges(a, b, edges);
  // Needed before all_of, which is true for an empty list and would call sets that do not meet
  // smooth.
  if (edges.IsEmpty()) return 0;
  // One edge that is not smooth decides: two smooth edges and a sharp one give 1.
  const bool smooth = std::all_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
    return HasSharpness(edge, body, ZavTopSharpness::Smooth);
  });
  return smooth ? 2 : 1;
}

// Without a body the list of faces stays empty, and the answer is false.
bool ZavFaceSetBorders::IsBorderEdge(const ZavEdge* edge, const ZavBody* body) {
  ZavListPtrZavFace faces;
  if (body) body->GetBnddFaces(edge, faces);
  return faces.Size() == 1;
}

bool ZavFaceSetBorders::IsBorderVertex(const ZavVertex* vertex, const ZavBody* body) {
  ZavListPtrZavEdge edges;
  if (body) body->GetEdgesAround(vertex, edges);
  return std::any_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) { return IsBorderEdge(edge, body); });
}

void ZavFaceSetBorders::GetFreeBorderEdges(const ZavListPtrZavEdge& among, const ZavBody* body,
                                           ZavListPtrZavEdge& edges) {
  Appender<ZavEdge> append(edges);
  for (ZavEdge* edge : among)
    if (IsBorderEdge(edge, body)) append(edge);
}

// Takes the edges between the faces too, as only the body can tell which are free. An edge that
// GetBorders reports for these faces is left out here if another face of the body uses it.
void ZavFaceSetBorders::GetFreeBorderEdges(const ZavListPtrZavFace& faces, const ZavBody* body,
                                           ZavListPtrZavEdge& edges) {
  ZavListPtrZavEdge all;
  ZavCellLists::GetEdgesFromFaces(faces, all);
  GetFreeBorderEdges(all, body, edges);
}

void ZavFaceSetBorders::GetBorderEdgeList(const ZavBody* body, ZavListPtrZavEdge& edges) {
  if (!body) return;
  ZavListPtrZavEdge all;
  body->GetAllEdges(all);
  GetFreeBorderEdges(all, body, edges);
}

bool ZavFaceSetBorders::IsFreeBorderFaces(const ZavListPtrZavFace& faces, const ZavBody* body) {
  ZavListPtrZavEdge edges;
  GetFreeBorderEdges(faces, body, edges);
  return !edges.IsEmpty();
}

bool ZavFaceSetBorders::IsClosedSkin(const ZavBody* body) {
  // A solid has no free border either, so without the test for a skin it would pass as a closed
  // one.
  if (!body || !body->IsSurfacic()) return false;
  ZavListPtrZavEdge edges;
  GetBorderEdgeList(body, edges);
  return edges.IsEmpty();
}
