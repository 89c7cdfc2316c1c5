#pragma once
#include "ZavBody.h"

// Where a set of faces ends, and how it meets others. A free border is one of the whole body: that of a skin.
class ZavFaceSetBorders {
 public:
  // Edges that bound exactly one face of the set, and that face in a parallel list. One face: in loop order.
  static void GetBorders(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges,
                         ZavListPtrZavFace* faceOfEdge = nullptr);
  static void GetSharpBorders(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges);
  // Edges between faces of the set.
  static void GetInternalEdges(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges);
  static void GetInternalSharpEdges(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges);
  static void GetInternalSmoothEdges(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges);
  // What bounds a face of each set, with those faces in parallel lists.
  static void GetCommonBoundingEdges(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b, ZavListPtrZavEdge& edges,
                                     ZavListPtrZavFace* facesOfA = nullptr, ZavListPtrZavFace* facesOfB = nullptr);
  static void GetCommonEdges(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b, ZavListPtrZavEdge& edges) {
    GetCommonBoundingEdges(a, b, edges);
  }
  static void GetCommonVertices(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b, ZavListPtrZavVertex& vertices);

  // 2 smooth, 1 sharp, 0 when they do not meet: of an edge of a body, and of the border between two sets of faces.
  static int GetEdgeContinuity(const ZavEdge* edge, const ZavBody* body);
  static int GetFrontierContinuity(const ZavListPtrZavFace& a, const ZavListPtrZavFace& b, const ZavBody* body);

  // --- Free borders of a skin -----------------------------------------------------------------------------------
  static bool IsBorderEdge(const ZavEdge* edge, const ZavBody* body);  // bounds one face only
  static bool IsBorderVertex(const ZavVertex* vertex, const ZavBody* body);
  static void GetFreeBorderEdges(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavEdge& edges);
  static void GetFreeBorderEdges(const ZavListPtrZavEdge& among, const ZavBody* body, ZavListPtrZavEdge& edges);
  static void GetBorderEdgeList(const ZavBody* body, ZavListPtrZavEdge& edges);
  static bool IsFreeBorderFaces(const ZavListPtrZavFace& faces, const ZavBody* body);  // one of them has a free border
  static bool IsClosedSkin(const ZavBody* body);
};
