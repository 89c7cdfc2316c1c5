#pragma once
#include "HRESULT.h"
#include "ZavManifold.h"

// How large fillets and chamfers are.
class ZavRiloAdvancedFilletUtilities {
 public:
  struct Dimensions {
    double leastRadius = 0, greatestRadius = 0;
    double length = 0;
    double leastAngle = 0, greatestAngle = 0;  // by which it turns from side to side, in radians
  };
  static HRESULT EvaluateDimensions(const ZavBoneFillet& fillet, Dimensions& size);
  // Its width from side to side: 1 x 1 gives 1.4142. E_FAIL when it has no two sides.
  static HRESULT EvaluateDimensions(const ZavBoneChamfer& chamfer, double& least, double& greatest);
};
