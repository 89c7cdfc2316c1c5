#pragma once
#include "ZavBody.h"

// What operators that write their journals by hand have to account for.
class ZavCXTools {
 public:
  // Faces, and the edges and vertices that do not follow from two neighbours: free borders, ends of wires.
  static void GetExpectedCellsForReporting(const ZavBody* body, ZavListPtrZavCell& cells, int = 0, int = 0);
};
