#pragma once
#include "ZavHashTable.h"
#include "ZavHoxHashTableWithAssoc.h"
#include "ZavRiloShapeUtilities.h"

// Questions about tables of faces and edges, beside those of ZavRiloShapeUtilities. Results are appended, each object
// once.
class ZavJexTopoUtilities {
 public:
  static bool AreConnected(const ZavListPtrZavFace& faces);                          // all of them, over edges
  static bool AreConnected(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b);  // the sets share an edge
  static void FindAdjacentFacesToFaces(const ZavListPtrZavFace& faces, const ZavBody* body,
                                       ZavListPtrZavFace& adjacent);
  static bool HasFreeBorderEdge(const ZavFace* face, const ZavBody* body);

  // Edges with exactly one of their faces in the set, that face, and the edges inside the set.
  static void GetBorderEdges(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges,
                             ZavHoxHashTableWithAssoc<ZavEdge, ZavFace*>* faceOfEdge = nullptr,
                             ZavListPtrZavEdge* innerEdges = nullptr);
  static void GetCommonSmoothEdges(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b, const ZavBody* body,
                                   ZavListPtrZavEdge& edges);
  // Those of the faces that one of the edges bounds.
  static void GetConnectedFaceHT(const ZavListPtrZavFace& faces, const ZavListPtrZavEdge& edges,
                                 ZavListPtrZavFace& touching);

  // In chain order, walked from `first`, or from the end on its side. False for a set that is no chain.
  static bool FastEdgeOrdering(const ZavListPtrZavEdge& edges, ZavEdge* first, ZavListPtrZavEdge& ordered);
};
