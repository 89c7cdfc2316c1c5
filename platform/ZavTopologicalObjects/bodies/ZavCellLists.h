/*
 * Static helpers that turn mixed lists of objects into plain lists of cells, step from faces to
 * edges and vertices, and compare lists as sets. The getters hand over their result through the
 * last argument, the questions return a bool. No state is kept between calls.
 */
#pragma once
#include "ZavBody.h"
#include "ZavListPtrTypes.h"

// What lists of objects hold.
class ZavCellLists {
 public:
  // Cells among the objects, and those that manifolds and their groups stand for.
  static void GetFaces(const ZavListPtrZavGeometry& objects, ZavListPtrZavFace& faces);
  static void GetEdges(const ZavListPtrZavGeometry& objects, ZavListPtrZavEdge& edges);
  static void GetVertices(const ZavListPtrZavGeometry& objects, ZavListPtrZavVertex& vertices);
  static void GetCells(const ZavListPtrZavGeometry& objects, ZavListPtrZavCell& cells);
  static void GetEdgesFromFaces(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges);
  static void GetVerticesFromEdges(const ZavListPtrZavEdge& edges, ZavListPtrZavVertex& vertices);
  static void GetVerticesFromFace(const ZavFace* face, ZavListPtrZavVertex& vertices);
  static void GetEdgeFromOuterLoop(const ZavFace* face, ZavListPtrZavEdge& edges);

  // The same members, in whatever order.
  template <class T>
  static bool AreSameLists(const ZavListPtr<T>& a, const ZavListPtr<T>& b) {
    // Length counts as well as membership: {a, a, b} and {a, b} are not the same, although they
    // hold the same cells.
    return a.Size() == b.Size() && a.IsSameSet(b);
  }
  template <class T>
  static bool HaveCommonElements(const ZavListPtr<T>& a, const ZavListPtr<T>& b) {
    return !a.Intersection(b).IsEmpty();
  }
  static bool AreAllEdgesContainedInList(const ZavListPtrZavEdge& edges, const ZavListPtrZavEdge& list);
  static bool IsInside(const ZavListPtrZavCell& cells, const ZavBody* body);
  static void SelectFacesFromBody(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavFace& inBody);
};
