#pragma once
#include "ZavBodyOperator.h"
#include "ZavMathDirection.h"

// How a stamp is made from its top.
struct ZavfynAdvancedStampInputSpecificData {
  ZavMathDirection direction{0, 0, 1};  // from the support to the top
  double draftAngle = 0;                // by which the walls lean, in radians: the foot is larger than the top
  double height = 0;
  double filletRadius = 0;  // between top and walls; 0 for a sharp rim
};

// Builds a stamp: a solid below a flat skin, which is its top, with leaning walls and a rounded rim. To be pasted onto
// a body; its foot is open to whatever lies there.
class ZavJexAdvancedStampOpe : public ZavBodyOperator {
 public:
  ZavJexAdvancedStampOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* top,
                         const ZavfynAdvancedStampInputSpecificData& parameters)
      : ZavBodyOperator(factory, data), _Top(top), _Parameters(parameters) {}

 protected:
  ZavBody* Compute() override;  // refused: tops that are not flat, and rims too narrow for their fillet

 private:
  ZavBody* _Top;
  ZavfynAdvancedStampInputSpecificData _Parameters;
};

inline std::unique_ptr<ZavJexAdvancedStampOpe> ZavCreateJexAdvancedStampOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* top,
    const ZavfynAdvancedStampInputSpecificData& parameters) {
  return ZavCreateBodyOperator<ZavJexAdvancedStampOpe>(factory, data, top, parameters);
}
