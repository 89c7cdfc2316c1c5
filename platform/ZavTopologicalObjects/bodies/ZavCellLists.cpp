/*
 * Flattens lists of mixed objects into cells of one type, steps from faces and edges to what
 * bounds them, and tests lists against a list or a body. The four getters on geometry lists share
 * one recursive walk, Collect, and differ only in the type that it lets through. Results go into
 * the list that the caller passes in.
 */
#include "ZavCellLists.h"

#include <algorithm>

#include "CellSets.h"
#include "ZavCellManifoldGroup.h"

using namespace CellSets;

namespace {

// Tests each object against T and also opens it when it is a container, so a group leads to its
// manifolds and these to their cells. Boundaries are not followed: for a manifold that holds one
// face, GetFaces finds that face, while GetEdges finds nothing.
template <class T>
void Collect(const ZavListPtrZavGeometry& objects, ZavListPtr<T>& cells) {
  Appender<T> append(cells);
  // The lambda receives itself as an argument, because a lambda declared with auto cannot name
  // itself in its own body.
  const auto take = [&](auto& self, ZavGeometry* object) -> void {
    append(ZavCast<T>(object));
    if (const auto* manifold = ZavCast<ZavCellManifold>(object))
      for (ZavCell* cell : manifold->GetCells()) self(self, cell);
    if (const auto* feature = ZavCast<ZavDeclarativeManifold>(object))
      for (ZavCellManifold* manifold : feature->GetCellManifolds()) self(self, manifold);
    if (const auto* group = ZavCast<ZavCellManifoldGroup>(object))
      for (ZavCellManifold* manifold : group->GetCellManifolds()) self(self, manifold);
  };
  for (ZavGeometry* object : objects) take(take, object);
}

}  // namespace

void ZavCellLists::GetFaces(const ZavListPtrZavGeometry& objects, ZavListPtrZavFace& faces) {
  Collect(objects, faces);
}
void ZavCellLists::GetEdges(const ZavListPtrZavGeometry& objects, ZavListPtrZavEdge& edges) {
  Collect(objects, edges);
}
void ZavCellLists::GetVertices(const ZavListPtrZavGeometry& objects, ZavListPtrZavVertex& vertices) {
  Collect(objects, vertices);
}
void ZavCellLists::GetCells(const ZavListPtrZavGeometry& objects, ZavListPtrZavCell& cells) {
  Collect(objects, cells);
}

void ZavCellLists::GetEdgesFromFaces(const ZavListPtrZavFace& faces, ZavListPtrZavEdge& edges) {
  Appender<ZavEdge> append(edges);
  for (const ZavFace* face : faces) append(EdgesOf(face));
}

void ZavCellLists::GetVerticesFromEdges(const ZavListPtrZavEdge& edges, ZavListPtrZavVertex& vertices) {
  Appender<ZavVertex> append(vertices);
  for (const ZavEdge* edge : edges)
    if (edge) append(edge->GetStartVertex()), append(edge->GetEndVertex());
}

void ZavCellLists::GetVerticesFromFace(const ZavFace* face, ZavListPtrZavVertex& vertices) {
  // Dimension 0 asks for the vertices in the boundary.
  AppendOnce<ZavVertex>(vertices, BoundaryOf<ZavVertex>(face, 0));
}

void ZavCellLists::GetEdgeFromOuterLoop(const ZavFace* face, ZavListPtrZavEdge& edges) {
  // Loops count from 1, and the first is taken as the outer one.
  if (face) face->GetLoopEdges(1, edges);
}

bool ZavCellLists::AreAllEdgesContainedInList(const ZavListPtrZavEdge& edges, const ZavListPtrZavEdge& list) {
  // An empty set of edges is contained in any list.
  return edges.Difference(list).IsEmpty();
}

bool ZavCellLists::IsInside(const ZavListPtrZavCell& cells, const ZavBody* body) {
  // Without a body the answer is false even for an empty list; with one, an empty list counts as
  // inside.
  return body && std::all_of(cells.begin(), cells.end(), [&](const ZavCell* cell) { return body->Contains(cell); });
}

void ZavCellLists::SelectFacesFromBody(const ZavListPtrZavFace& faces, const ZavBody* body, ZavListPtrZavFace& inBody) {
  Appender<ZavFace> append(inBody);
  for (ZavFace* face : faces)
    if (face && body && body->Contains(face)) append(face);
}
