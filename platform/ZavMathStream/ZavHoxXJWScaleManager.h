#pragma once
#include "ZavHoxVirtual.h"
#include "ZavMathTransformation.h"

// By how much a recorded run is enlarged when it is run again. Lengths read from the record are multiplied by it,
// angles are not.
class ZavHoxXJWScaleManager : public ZavHoxVirtual {
 public:
  explicit ZavHoxXJWScaleManager(double ratio = 1) : _Ratio(ratio) {}
  virtual double GetScaleRatio() const { return _Ratio; }
  double GetRatio() const { return GetScaleRatio(); }

 private:
  double _Ratio;
};

// Fits a recorded transformation to the enlarged model: only its translation is a length.
inline void ZavXScale(ZavMathTransformation& transformation, double ratio) {
  transformation = ZavMathTransformation(transformation.GetMatrix(), transformation.GetTranslation() * ratio);
}
