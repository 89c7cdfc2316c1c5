#pragma once
#include "ZavfynSweepableElementGroup.h"

// Whether the elements of a volume can be swept although neighbours print their borders on it. Reasons against it are
// noted on the elements.
class InterfaceTests {
 public:
  InterfaceTests(const ZavListPtrZavFace& interfaces, const ZavListPtrZavBody& neighbours)
      : _Interfaces(interfaces), _Neighbours(neighbours) {}

  // Every face of a printed wall must have four corners.
  bool CheckRibbonSides(const ZavfynSweepableElementGroup& group) const;
  // A target takes the mesh of the start, so it can have no pattern of its own. False when neither end can be one.
  bool CheckStartTarget(const ZavfynSweepableElementGroup& group, bool& mayStartBeTarget,
                        bool& mayTargetBeTarget) const;

 private:
  bool CheckEnd(const ZavListPtrZavFace& end, ZavListPtrZavFace& issues) const;
  ZavListPtrZavFace GetFacesOfOtherNeighbours(const ZavListPtrZavFace& faces) const;

  ZavFaceHashTable _Interfaces;
  const ZavListPtrZavBody& _Neighbours;
};
