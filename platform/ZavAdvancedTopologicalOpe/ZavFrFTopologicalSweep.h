#pragma once
#include "ZavBodyOperator.h"

// Sweeps a segment along connected edges, square to the faces that it stands on: a ruled skin that reaches the same
// length to both sides of them. Every edge must lie on one of the faces; of two the first counts.
class ZavFrFTopologicalSweep : public ZavBodyOperator {
 public:
  ZavFrFTopologicalSweep(ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavEdge& edges,
                         const ZavListPtrZavFace& standsOn, double length)
      : ZavBodyOperator(factory, data), _Edges(edges), _StandsOn(standsOn), _Length(length) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavListPtrZavEdge _Edges;
  ZavListPtrZavFace _StandsOn;
  double _Length;
};

inline std::unique_ptr<ZavFrFTopologicalSweep> ZavCreateFrFTopologicalSegmentSweep(ZavGeoFactory* factory,
                                                                                   const ZavTopData* data,
                                                                                   const ZavListPtrZavEdge& edges,
                                                                                   const ZavListPtrZavFace& standsOn,
                                                                                   double length) {
  return ZavCreateBodyOperator<ZavFrFTopologicalSweep>(factory, data, edges, standsOn, length);
}
