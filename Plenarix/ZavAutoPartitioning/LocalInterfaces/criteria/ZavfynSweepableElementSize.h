#pragma once
#include "ZavfynSweepableElementCriteria.h"

// Diagonals of the boxes around the element: along the main axes, and in any direction.
class ZavfynSweepableElementSize : public ZavfynSweepableElementCriteria {
 public:
  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  double GetSize() const { return Require(), _Size; }
  double GetOrientedSize() const { return Require(), _OrientedSize; }

 private:
  void Compute() override;
  double _Size = 0, _OrientedSize = 0;
};
