#pragma once
#include "ZavfynSweepableElementCriteria.h"

// How the ends of the element meet each other and the rest of the body.
class ZavfynSweepableElementNeighbourContactType : public ZavfynSweepableElementCriteria {
 public:
  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  bool IsNeighbourBordedByFillet() const { return Require(), _IsBordedByFillet; }
  bool HasConnectedNeighbours() const { return Require(), _AreConnected; }  // also when one end is missing
  bool HasNeighbours() const { return Require(), _HasNeighbours; }
  bool HasOnlyOneLoopOnNeighbours() const { return Require(), _HasOnlyOneLoop; }  // at each end

 private:
  void Compute() override;
  bool _IsBordedByFillet = false, _AreConnected = false, _HasNeighbours = false, _HasOnlyOneLoop = false;
};
