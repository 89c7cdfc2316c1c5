#pragma once
#include "ZavfynSweepableElementCriteria.h"

// How far the two ends of the element are apart where the band meets them.
class ZavfynSweepableElementThickness : public ZavfynSweepableElementCriteria {
 public:
  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  double GetThickness() const { return Require(), _Thickness; }

 private:
  void Compute() override;
  double _Thickness = 0;
};
