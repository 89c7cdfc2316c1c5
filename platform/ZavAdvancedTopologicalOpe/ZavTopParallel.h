#pragma once
#include "ZavBodyOperator.h"

// A wire beside the only wire of a body, at a distance on the surface of the support; that goes on beyond its borders.
// Positive distances lie to the left, seen from where the normal of the support's first surface points to. A support
// with several surfaces is refused.
class ZavTopParallel : public ZavBodyOperator {
 public:
  ZavTopParallel(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* wire, const ZavListPtrZavFace& support,
                 double distance)
      : ZavBodyOperator(factory, data), _Wire(wire), _Support(support), _Distance(distance) {}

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
