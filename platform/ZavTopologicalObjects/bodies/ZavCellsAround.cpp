/*
 * Finds the neighbours of cells in a body by going through the edges or vertices that they share.
 * The list forms of GetAdjacentFaces and GetAdjacentEdges do the searching; the single-cell forms,
 * GetConnectedFaces and GetCellsEntireNBH prepare a list of cells and call them. The searches by
 * sharpness step from face to face over edges instead.
 */
#include "ZavCellsAround.h"

#include "CellSets.h"
#include "ZavCellLists.h"

using namespace CellSets;

void ZavCellsAround::GetAdjacentFaces(const ZavListPtrZavCell& cells, const ZavBody* body, ZavListPtrZavFace& faces) {
  if (!body) return;
  Appender<ZavFace> append(faces);
  ZavListPtrZavFace given;
  ZavCellLists::GetFaces(cells, given);
  // Has to come before the search, since the body hands back the given faces too when it is asked
  // about their own edges. For one face of a cube, four edges with two faces each leave the four
  // neighbours.
  append.Ignore(given);
  for (const ZavCell* cell : cells) {
    if (!cell) continue;
    ZavListPtrZavEdge edges;
    // Each kind of cell is reduced to edges: a vertex to those that end at it, an edge to itself,
    // a face to its bounding ones. A volume adds none.
    if (cell->GetDimension() == 0) body->GetEdgesAround(static_cast<const ZavVertex*>(cell), edges);
    if (cell->GetDimension() == 1) edges.Append(const_cast<ZavCell*>(cell)->GetAsEdge());
    if (cell->GetDimension() == 2) edges = EdgesOf(static_cast<const ZavFace*>(cell));
    for (const ZavEdge* edge : edges) {
      ZavListPtrZavFace around;
      body->GetBnddFaces(edge, around);
      append(around);
    }
  }
}

void ZavCellsAround::GetAdjacentFaces(const ZavCell* cell, const ZavBody* body, ZavListPtrZavFace& faces) {
  GetAdjacentFaces(ZavListPtrZavCell{const_cast<ZavCell*>(cell)}, body, faces);
}

void ZavCellsAround::GetAdjacentEdges(const ZavListPtrZavCell& cells, const ZavBody* body, ZavListPtrZavEdge& edges) {
  if (!body) return;
  Appender<ZavEdge> append(edges);
  ZavListPtrZavEdge given;
  ZavCellLists::GetEdges(cells, given);
  // Only edges that are given themselves are left out. For one face of a cube the result has eight
  // edges: the four around the face and the four that leave its corners.
  append.Ignore(given);
  for (ZavCell* cell : cells) {
    ZavListPtrZavVertex vertices = BoundaryOf<ZavVertex>(cell, 0);
    // A vertex is not part of its own boundary, so it is added here.
    if (ZavVertex* vertex = ZavCast<ZavVertex>(cell)) vertices.Append(vertex);
    for (const ZavVertex* vertex : vertices) {
      ZavListPtrZavEdge around;
      body->GetEdgesAround(vertex, around);
      append(around);
    }
  }
}

void ZavCellsAround::GetAdjacentEdges(const ZavCell* cell, const ZavBody* body, ZavListPtrZavEdge& edges) {
  GetAdjacentEdges(ZavListPtrZavCell{const_cast<ZavCell*>(cell)}, body, edges);
}

void ZavCellsAround::GetConnectedFaces(const ZavListPtrZavFace& faces, const ZavBody* body,
                                       ZavListPtrZavFace& connected) {
  ZavListPtrZavCell corners;
  for (const ZavFace* face : faces) corners.Append(BoundaryOf<ZavCell>(face, 0));
  corners.RemoveDuplicates();
  ZavListPtrZavFace around;
  GetAdjacentFaces(corners, body, around);
  Appender<ZavFace> append(connected);
  // The search above was given vertices only and so could not leave out the faces they came from.
  // In a 3 by 3 grid of faces, the middle one gets eight neighbours here, not the four that lie
  // over an edge.
  append.Ignore(faces);
  append(around);
}

void ZavCellsAround::GetCellsEntireNBH(const ZavListPtrZavCell& cells, const ZavBody* body, ZavListPtrZavCell& around) {
  if (!body) return;
  ZavListPtrZavFace faces;
  ZavListPtrZavEdge edges;
  ZavCellLists::GetEdges(cells, edges);
  ZavListPtrZavCell corners;
  ZavCellLists::GetCells(cells, corners);
  // With the vertices next to the cells themselves, the two searches below also find what touches
  // only at a corner.
  for (const ZavCell* cell : cells) corners.Append(BoundaryOf<ZavCell>(cell, 0));
  GetAdjacentFaces(corners, body, faces);
  GetAdjacentEdges(corners, body, edges);
  Appender<ZavCell> append(around);
  append.Ignore(cells);
  append(faces);
  append(edges);
}

void ZavCellsAround::GetConnectedFacesProvidedSharpness(const ZavListPtrZavFace& faces, const ZavBody* body,
                                                        short sharpness, ZavListPtrZavFace& connected) {
  if (!body) return;
  Appender<ZavFace> append(connected);
  append.Ignore(faces);
  for (const ZavFace* face : faces)
    for (const ZavEdge* edge : EdgesOf(face))
      if (HasSharpness(edge, body, sharpness)) append(body->GetAdjacentFace(face, edge));
}

void ZavCellsAround::GetAllConnectedFacesProvidedSharpness(const ZavListPtrZavFace& faces, const ZavBody* body,
                                                           short sharpness, ZavListPtrZavFace& connected) {
  const ZavListPtrZavFace all = Reach<ZavFace>(faces, [&](ZavFace* face, auto& append) {
    ZavListPtrZavFace next;
    // Each step knows one face only and may return other given ones; the difference at the end
    // removes them all.
    GetConnectedFacesProvidedSharpness({face}, body, sharpness, next);
    append(next);
  });
  AppendOnce<ZavFace>(connected, all.Difference(faces));
}
