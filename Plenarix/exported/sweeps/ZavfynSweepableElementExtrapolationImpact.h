#pragma once
#include "ZavfynSweepableElementCriteria.h"

// How far the element can go on before it meets the rest of the body: its middle along its axis, and the band along its
// normals. 0 where nothing is in the way.
class ZavfynSweepableElementExtrapolationImpact : public ZavfynSweepableElementCriteria {
 public:
  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  double GetRibbonImpact() const { return Require(), _Ribbon; }
  double GetNeighbourImpact() const { return Require(), _Neighbour; }

 private:
  void Compute() override;
  double _Ribbon = 0, _Neighbour = 0;
};
