#pragma once
#include "ZavBodyOperator.h"

// A wire beside the only wire of a body, at a distance on the surfaces of the support, which go on beyond their
// borders. Positive distances lie to the left of the first edge, seen from where the normal of its surface points to.
// Where the support has several surfaces, every edge must bound one of its faces, and no two.
class ZavTopParallel : public ZavBodyOperator {
 public:
  ZavTopParallel(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* wire, const ZavListPtrZavFace& support,
                 double distance)
      : ZavBodyOperator(factory, data), _Wire(wire), _Support(support), _Distance(distance) {}

  // The face that an edge's parallel runs on; null when that is not clear.
  static ZavFace* GetSupportOf(const ZavEdge* edge, const ZavListPtrZavFace& support);

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Wire;
  ZavListPtrZavFace _Support;
  double _Distance;
};

inline std::unique_ptr<ZavTopParallel> ZavCreateTopParallel(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavBody* wire, const ZavListPtrZavFace& support,
                                                            double distance) {
  return ZavCreateBodyOperator<ZavTopParallel>(factory, data, wire, support, distance);
}
