#pragma once
#include <vector>

#include "ZavBody.h"

// What hangs together in a set of faces or edges. Groups come in the order of their first members.
class ZavConnectedCells {
 public:
  // The cells share an edge or a vertex, or one bounds the other.
  static bool AreConnected(const ZavCell* a, const ZavCell* b);
  static bool AreConnected(const ZavFace* face, const ZavListPtrZavFace& faces);  // over an edge
  static void GetGroupsOfConnexFaces(const ZavListPtrZavFace& faces, std::vector<ZavListPtrZavFace>& groups);
  static void GetGroupsOfConnexEdges(const ZavListPtrZavEdge& edges, std::vector<ZavListPtrZavEdge>& groups);
  static bool AreAllEdgesConnected(const ZavListPtrZavEdge& edges);
  // What can be reached from the seeds without leaving the set or crossing a barrier; seeds included.
  static void PropagateFacesAmongFaces(const ZavListPtrZavFace& seeds, const ZavListPtrZavFace& among,
                                       ZavListPtrZavFace& reached, const ZavListPtrZavEdge& barriers = {});
  static void PropagateEdgesAmongEdges(const ZavListPtrZavEdge& seeds, const ZavListPtrZavEdge& among,
                                       ZavListPtrZavEdge& reached);

  // --- Chains of edges ------------------------------------------------------------------------------------------
  // In walking order from one end to the other; a loop keeps its first edge and has no ends. False for a set that
  // branches or has gaps, whose order stays as it was.
  static bool OrderPseudoWireEdges(const ZavListPtrZavEdge& edges, ZavListPtrZavEdge& ordered,
                                   ZavVertex** first = nullptr, ZavVertex** last = nullptr);
  // Vertices that only one edge of the set ends at, and those edges in a parallel list.
  static void GetExtremities(const ZavListPtrZavEdge& edges, ZavListPtrZavVertex& vertices,
                             ZavListPtrZavEdge* endEdges = nullptr);
  // The edges with all sharp edges that continue them without a corner; it stops at the limits.
  static void PropagateEdge(const ZavListPtrZavEdge& edges, const ZavBody* body, ZavListPtrZavEdge& chain,
                            const ZavListPtrZavEdge& limits = {});
};
