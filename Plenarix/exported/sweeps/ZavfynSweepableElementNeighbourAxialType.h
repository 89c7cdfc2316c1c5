#pragma once
#include "ZavfynSweepableElementCriteria.h"

// Whether the faces at each end of the element turn around one axis.
class ZavfynSweepableElementNeighbourAxialType : public ZavfynSweepableElementCriteria {
 public:
  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  bool IsRevolution() const { return Require(), _IsRevolution; }

 private:
  void Compute() override;
  bool _IsRevolution = false;
};
