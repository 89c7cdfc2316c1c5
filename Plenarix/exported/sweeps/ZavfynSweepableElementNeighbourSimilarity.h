#pragma once
#include "ZavfynSweepableElementCriteria.h"

// Whether the two ends face each other, and are flat enough to be moved through the whole element.
class ZavfynSweepableElementNeighbourSimilarity : public ZavfynSweepableElementCriteria {
 public:
  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  bool HasOpposedNeighbours() const { return Require(), _AreOpposed; }

 private:
  void Compute() override;
  bool _AreOpposed = false;
};
