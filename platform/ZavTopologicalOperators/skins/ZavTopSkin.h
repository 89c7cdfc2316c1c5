/*
 * Keeps a plane and a side length until the operator runs, and only then makes the square from
 * them.
 */
#pragma once
#include "ZavBodyOperator.h"
#include "ZavMathPlane.h"

// Makes a skin on a plane: a square around the plane's origin.
class ZavTopSkin : public ZavBodyOperator {
 public:
  ZavTopSkin(ZavGeoFactory* factory, const ZavTopData* data, const ZavMathPlane& plane, double side)
      : ZavBodyOperator(factory, data), _Plane(plane), _Side(side) {}

 protected:
  ZavBody* Compute() override;

 private:
  // A copy, so the caller's plane may change or go after construction.
  ZavMathPlane _Plane;
  // The full length: 10 reaches from -5 to 5 along both axes of the plane.
  double _Side;
};

inline std::unique_ptr<ZavTopSkin> ZavCreateTopSkin(ZavGeoFactory* factory, const ZavTopData* data,
                                                    const ZavMathPlane& plane, double side) {
  return ZavCreateBodyOperator<ZavTopSkin>(factory, data, plane, side);
}
