#pragma once
#include <memory>

#include "ZavCell.h"

// How a face bends at one place.
class ZavLocalAnalysis2D {
 public:
  // Along a direction within the face: negative where the face bulges outwards.
  double GetNormalCurvature(const ZavMathVector& direction) const;

 private:
  friend std::unique_ptr<ZavLocalAnalysis2D> ZavHoxCreateLocalAnalysis2D(const ZavFace&, const ZavSurParam&);
  ZavMathVector _Directions[2];  // of least and greatest curvature
  double _Curvatures[2] = {0, 0};
};

// Null where the surface has no tangent plane.
std::unique_ptr<ZavLocalAnalysis2D> ZavHoxCreateLocalAnalysis2D(const ZavFace& face, const ZavSurParam& at);
