#pragma once
#include "ZavBody.h"

// What lies around cells of a body, without the given ones. "Adjacent" means over an edge, "connected" over an edge or
// a vertex.
class ZavCellsAround {
 public:
  static void GetAdjacentFaces(const ZavListPtrZavCell& cells, const ZavBody* body, ZavListPtrZavFace& faces);
  static void GetAdjacentFaces(const ZavCell* cell, const ZavBody* body, ZavListPtrZavFace& faces);
  static void GetAdjacentEdges(const ZavListPtrZavCell& cells, const ZavBody* body, ZavListPtrZavEdge& edges);
  static void GetAdjacentEdges(const ZavCell* cell, const ZavBody* body, ZavListPtrZavEdge& edges);
  static void GetConnectedFaces(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavFace& connected);
  static void GetCellsEntireNBH(const ZavListPtrZavCell& cells, const ZavBody* body, ZavListPtrZavCell& around);
  // Neighbours over edges that are sharp (1) or smooth (2); the second form goes on from neighbour to neighbour.
  static void GetConnectedFacesProvidedSharpness(const ZavListPtrZavFace& faces, const ZavBody* body, short sharpness,
                                                 ZavListPtrZavFace& connected);
  static void GetAllConnectedFacesProvidedSharpness(const ZavListPtrZavFace& faces, const ZavBody* body,
                                                    short sharpness, ZavListPtrZavFace& connected);
  static void GetSmoothAdjacentFaces(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavFace& adjacent) {
    GetConnectedFacesProvidedSharpness(faces, body, 2, adjacent);
  }
};
