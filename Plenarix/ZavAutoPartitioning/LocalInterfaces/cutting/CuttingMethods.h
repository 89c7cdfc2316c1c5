#pragma once
#include "CutterMaker.h"
#include "ZavfynSweepableElement.h"

class ZavfynSweepableElementContext;

// The ways to cut a volume along one of its elements, by their numbers in the cutting rules. Each gives a finished
// cutter, or null where there is none.
class CuttingMethods {
 public:
  using Element = ZavfynSweepableElement;
  using Faces = ZavListPtrZavFace;
  using Edges = ZavListPtrZavEdge;

  // The partition is the body that the volume is a part of; its other volumes show what is printed on this one.
  CuttingMethods(ZavfynSweepableElementContext& elements, const ZavBody& partition, CutterMaker& maker);
  ZavBody* MakeCutter(const Element& element, int method);
  // Why there was none. Plain words for the trace.
  std::string TakeReason();
  static const char* GetName(int method);  // in the names of what it cuts

 private:
  enum End { Start, Target };
  Faces GetEnd(const Element& element, End end) const;
  Edges GetOpenBorders(const Element& element, End end) const;
  bool IsConcave(const ZavEdge* edge) const;

  // Longer walls
  ZavBody* ExtendRibbon(const Element& element);
  ZavBody* ExtendNeighbours(const Element& element);
  ZavBody* ExtendNeighboursOf(const Element& element);
  ZavListPtrZavfynSweepableElement GetMirroredElements(const Element& element);
  ZavBody* ExtendConvexNeighbours(const Element& element);
  ZavBody* ExtendStartTarget(const Element& element);
  ZavBody* ExtendStartTargetNeighbours(const Element& element);
  ZavBody* ExtendNeighboursOfEnd(const Element& element, End end);

  // Around an axis
  ZavBody* CutAxially(const Element& element);
  ZavBody* MakeAxialPlane(const Element& element);
  ZavBody* MakeAxialCylinder(const Element& element, double radius);
  double FindAxialRadius(const Element& element, bool inner) const;  // 0 when there is no room
  ZavBody* TrimAtRadius(ZavBody* cutter, const Element& element, double radius, bool inner);

  // Beside the ends
  Faces GetConvexEnds(const Element& element) const;
  ZavBody* OffsetNeighbours(const Element& element);
  ZavBody* MakeSliceTowards(const Element& element, const Faces& faces, const ZavBody& of, double distance);
  ZavBody* OffsetRibbon(const Element& element);
  ZavBody* CutInMeetingZone(const Element& element);
  ZavBody* ConnectStartTarget(const Element& element);

  // Square to faces, along edges
  ZavBody* StandAlong(const Element& element, const Edges& edges, const Faces& standsOn, double besides = 0);
  ZavBody* CutFromDrawing(const Element& element);
  Edges GetPrintedEdges(const Element& element, Faces& print) const;
  Edges GetOppositeSidesOfWall(const Element& element, Faces& wall) const;
  ZavBody* CutAlongFillets(const Element& element, bool onlyConcave, double besides = 0);
  ZavBody* CutAlongNeighbourFillets(const Element& element);
  ZavBody* CutAtBorders(const Element& element);

  ZavfynSweepableElementContext& _Elements;
  const ZavBody& _Volume;
  const ZavBody& _Partition;
  CutterMaker& _Maker;
};
