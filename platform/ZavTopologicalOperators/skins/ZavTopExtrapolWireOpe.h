#pragma once
#include <vector>

#include "ZavBodyOperator.h"

// Moves free ends of a wire outwards by a length; a negative one cuts the wire back. Ends are moved in the order in
// which they are appended.
class ZavTopExtrapolWireOpe : public ZavBodyOperator {
 public:
  ZavTopExtrapolWireOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* wire)
      : ZavBodyOperator(factory, data), _Wire(wire) {}
  void Append(ZavVertex* end, double length) { _Steps.push_back({end, length}); }
  // Free-form curves go on tangent (1) or with the same curvature (2, the default).
  void SetContinuityMode(int continuity) { _Continuity = continuity; }

 protected:
  ZavBody* Compute() override;

 private:
  struct Step {
    ZavVertex* end;
    double length;
  };
  ZavBody* _Wire;
  std::vector<Step> _Steps;
  int _Continuity = 2;
};

inline std::unique_ptr<ZavTopExtrapolWireOpe> ZavCreateTopExtrapolWireOpe(ZavGeoFactory* factory,
                                                                          const ZavTopData* data, ZavBody* wire) {
  return ZavCreateBodyOperator<ZavTopExtrapolWireOpe>(factory, data, wire);
}
