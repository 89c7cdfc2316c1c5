#pragma once
#include "ZavfynSweepableElementCriteria.h"

// Whether the band is made of a single side: 1 or 0.
class ZavfynSweepableElementSmooth : public ZavfynSweepableElementCriteria {
 public:
  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  double GetSmoothValue() const { return Require(), _Smooth; }

 private:
  void Compute() override;
  double _Smooth = 0;
};
