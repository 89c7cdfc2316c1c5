#pragma once
#include "ZavPersistentCell.h"

class ZavfynPersistentContext;
class ZavMathOBB;

// Parts of persistent bodies, and how bodies lie to each other.
class ZavfynXTrimUtil {
 public:
  static void FindAdjacentFacesToListOfFaces(const ZavBody* body, const ZavListPtrZavFace& faces,
                                             ZavListPtrZavFace& adjacent);
  // A persistent body of chosen cells, or of all but them; null when nothing is left.
  static ZavPersistentBody* CreatePersistentBodyFromCellPack(ZavPersistentBody* body, const ZavListPtrZavCell& cells);
  static ZavPersistentBody* CreatePersistentBodyByRemovingCells(ZavPersistentBody* body,
                                                                const ZavListPtrZavCell& cells);
  static bool AreBodiesIntersecting(const ZavPersistentBody* a, const ZavPersistentBody* b);
  static bool ComputeOrientedBoundingBox(const ZavPersistentBody* body, ZavMathOBB& box);  // false for an empty body
};
