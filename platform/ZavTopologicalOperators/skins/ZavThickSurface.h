/*
 * Holds a skin and two offsets until the operator runs; the offsets are not checked on the way in.
 */
#pragma once
#include "ZavBodyOperator.h"

// The volume between two offsets of a skin along its normals.
class ZavThickSurface : public ZavBodyOperator {
 public:
  ZavThickSurface(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* skin, double from, double to)
      : ZavBodyOperator(factory, data), _Skin(skin), _From(from), _To(to) {}

 protected:
  ZavBody* Compute() override;

 private:
  // Not owned: the skin has to live until the operator has run.
  ZavBody* _Skin;
  // Distances from the skin itself: 1 and 3 give a wall 2 thick that starts 1 away from it.
  double _From, _To;
};

inline std::unique_ptr<ZavThickSurface> ZavCreateThickSurface(ZavGeoFactory* factory, const ZavTopData* data,
                                                              ZavBody* skin, double from, double to) {
  return ZavCreateBodyOperator<ZavThickSurface>(factory, data, skin, from, to);
}
