/*
 * Answers questions about tables of faces and edges by putting together calls of
 * ZavRiloShapeUtilities. Most methods gather into local lists or tables and then pass on what
 * fits, keeping no state between calls.
 */
#include "ZavJexTopoUtilities.h"

#include "TopologicalBasic.h"

using Utilities = ZavRiloShapeUtilities;

bool ZavJexTopoUtilities::AreConnected(const ZavListPtrZavFace& faces) {
  std::vector<ZavListPtrZavFace> groups;
  Utilities::GetGroupsOfConnexFaces(faces, groups);
  // No group at all gives false as well as several do.
  return groups.size() == 1;
}

// Sets that touch only at a vertex do not count as connected.
bool ZavJexTopoUtilities::AreConnected(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b) {
  ZavListPtrZavEdge edges;
  Utilities::GetCommonEdges(a, b, edges);
  return !edges.IsEmpty();
}

void ZavJexTopoUtilities::FindAdjacentFacesToFaces(const ZavListPtrZavFace& faces, const ZavBody* body,
                                                   ZavListPtrZavFace& adjacent) {
  Utilities::GetAdjacentFaces(ZavListPtrZavCell(faces), body, adjacent);
}

bool ZavJexTopoUtilities::HasFreeBorderEdge(const ZavFace* face, const ZavBody* body) {
  // The list takes pointers to non-const faces, hence the cast; the face is only asked about.
  return Utilities::IsFreeBorderFaces({const_cast<ZavFace*>(face)}, body);
}

void ZavJexTopoUtilities::GetBorderEdges(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges,
                                         ZavHoxHashTableWithAssoc<ZavEdge, ZavFace*>* faceOfEdge,
                                         ZavListPtrZavEdge* innerEdges) {
  // Both lists start empty, so the same index gives an edge and its face even if the caller's
  // `edges` already holds others.
  ZavListPtrZavEdge borders;
  ZavListPtrZavFace bounded;
  Utilities::GetBorders(faces, borders, &bounded);
  edges.Append(borders);
  if (faceOfEdge)
    for (int i = 1; i <= borders.Size(); ++i) faceOfEdge->Insert(borders[i], bounded[i]);
  if (innerEdges) Utilities::GetInternalEdges(faces, *innerEdges);
}

void ZavJexTopoUtilities::GetCommonSmoothEdges(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b,
                                               const ZavBody* body, ZavListPtrZavEdge& edges) {
  ZavListPtrZavEdge common;
  Utilities::GetCommonEdges(a, b, common);
  for (ZavEdge* edge : common)
    if (TopologicalBasic::GetGlobalSharpness(edge, body).IsSmooth()) edges.Append(edge);
}

void ZavJexTopoUtilities::GetConnectedFaceHT(const ZavListPtrZavFace& faces, const ZavListPtrZavEdge& edges,
                                             ZavListPtrZavFace& touching) {
  // A table of the wanted edges spares a search through the list for each edge of each face.
  const ZavEdgeHashTable wanted(edges);
  for (ZavFace* face : faces) {
    ZavListPtrZavEdge own;
    Utilities::GetEdgesFromFaces({face}, own);
    for (const ZavEdge* edge : own)
      if (wanted.Contains(edge)) {
        // One shared edge is enough, so the rest of the face's edges are not looked at.
        touching.AppendIfAbsent(face);
        break;
      }
  }
}

bool ZavJexTopoUtilities::FastEdgeOrdering(const ZavListPtrZavEdge& edges, ZavEdge* first, ZavListPtrZavEdge& ordered) {
  ZavListPtrZavEdge fromFirst;
  // Put in front because the walk is to start from it; AppendIfAbsent then keeps it from entering
  // twice. For edges {p, q, r} and first q the order passed on is q, p, r. A `first` that is not
  // among the edges becomes part of the set to be ordered.
  if (first) fromFirst.Append(first);
  fromFirst.AppendIfAbsent(edges);
  return Utilities::OrderPseudoWireEdges(fromFirst, ordered);
}
