#pragma once
#include "ZavBody.h"

class ZavMathPlane;

// Finds what lies on the other side of a mirror in some bodies.
class ZavRiloMirrorUtilities {
 public:
  explicit ZavRiloMirrorUtilities(const ZavListPtrZavBody& bodies) : _Bodies(bodies) {}

  // Itself for a cell that the mirror maps onto itself; null when there is nothing.
  ZavCell* GetSymmetricCell(const ZavCell* cell, const ZavMathPlane& mirror) const;
  // Appends what there is, each once. False when some cells have no counterpart.
  bool MirrorCells(const ZavListPtrZavCell& cells, const ZavMathPlane& mirror, ZavListPtrZavCell& images) const;
  static bool IsSymmetric(ZavBody* body, const ZavMathPlane& mirror);

 private:
  ZavListPtrZavBody _Bodies;
};
