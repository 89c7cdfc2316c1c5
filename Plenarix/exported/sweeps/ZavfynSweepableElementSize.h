#pragma once
#include "ZavfynSweepableElementCriteria.h"

// Diagonals of the boxes around the element: along the main axes, and in any direction. The second one takes longer,
// and few rules ask for it.
class ZavfynSweepableElementSize : public ZavfynSweepableElementCriteria {
 public:
  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  double GetSize() const { return Require(), _Size; }
  double GetOrientedSize() const;

 private:
  void Compute() override;
  double _Size = 0;
};
