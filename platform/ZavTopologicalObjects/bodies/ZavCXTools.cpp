/*
 * Appends every face of a body, then the edges and after them the vertices that have fewer than
 * two neighbours of the next dimension there.
 */
#include "ZavCXTools.h"

void ZavCXTools::GetExpectedCellsForReporting(const ZavBody* body, ZavListPtrZavCell& cells, int, int) {
  if (!body) return;
  body->GetAllCells(2, cells);
  for (const int dimension : {1, 0}) {
    ZavListPtrZavCell candidates;
    body->GetAllCells(dimension, candidates);
    for (ZavCell* cell : candidates) {
      ZavListPtrZavCell around;
      body->GetBoundedCells(cell, around);
      if (around.Size() < 2) cells.Append(cell);
    }
  }
}
