#pragma once
#include "ZavfynSweepableElementCriteria.h"

// Whether most ribbon faces have their material outside, seen from the middle of the element, like the wall of a hole
// (In), or towards it, like the skin of a boss (Out).
class ZavfynSweepableElementSideType : public ZavfynSweepableElementCriteria {
 public:
  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  bool IsIn() const { return Require(), _IsIn; }
  bool IsOut() const { return !IsIn(); }

 private:
  void Compute() override;
  bool _IsIn = false;
};
