#pragma once
#include "ZavCell.h"
#include "ZavfynSweepableElementCriteria.h"

class ZavHoxOutput;

// How the band meets the faces at its two ends: over outer edges (convex), over inner corners (concave), or both.
// Contact angles are those by which the faces turn: 0 where they are tangent, pi/2 on a block.
class ZavfynSweepableElementContactType : public ZavfynSweepableElementCriteria {
 public:
  enum Kind { NoContact, Convex, Concave, Mixed };
  struct AngleRange {  // all 0 for a kind that does not occur
    double least = 0, greatest = 0, divergenceTo90 = 0;
  };

  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  Kind GetContactType() const { return static_cast<Kind>(GetStartKind() | GetTargetKind()); }  // both ends together
  Kind GetStartKind() const { return Require(), _Ends[0]; }
  Kind GetTargetKind() const { return Require(), _Ends[1]; }
  bool HasBothConvexAndConcaveNeighbour() const { return GetStartKind() == Mixed || GetTargetKind() == Mixed; }
  bool HasSameContactKinds(const ZavfynSweepableElementContactType& other) const {
    return GetStartKind() == other.GetStartKind() && GetTargetKind() == other.GetTargetKind();
  }

  const ZavListPtrZavCell& GetConvexContactCells() const { return Require(), _Cells[Convex]; }
  const ZavListPtrZavCell& GetConcaveContactCells() const { return Require(), _Cells[Concave]; }
  // Edges whose faces are tangent in the middle, though not everywhere.
  const ZavListPtrZavCell& GetPseudoSharpContactCells() const { return Require(), _PseudoSharp; }
  const AngleRange& GetConvexAngles() const { return Require(), _Angles[Convex]; }
  const AngleRange& GetConcaveAngles() const { return Require(), _Angles[Concave]; }
  double GetLargestFilletRadius() const { return Require(), _LargestFilletRadius; }

  void Dump(ZavHoxOutput& output) const;

 private:
  void Compute() override;
  int ClassifyContactEdges(const ZavListPtrZavEdge& edges);
  int ClassifyContactFaces(const ZavListPtrZavFace& faces);
  AngleRange ComputeAngles(const ZavListPtrZavCell& cells) const;

  Kind _Ends[2] = {};
  ZavListPtrZavCell _Cells[3], _PseudoSharp;  // by kind
  AngleRange _Angles[3];
  double _LargestFilletRadius = 0;
};
