#pragma once
#include <memory>
#include <vector>

#include "ZavSurface.h"

// Where a point meets a surface when it moves along a direction, forwards or back; the nearest place first.
class ZavProjectionPtSur {
 public:
  struct Solution {
    ZavSurParam onSurface;
    double distance;  // negative against the direction
  };

  ZavProjectionPtSur(const ZavMathPoint& point, const ZavSurface& surface, const ZavMathDirection& direction);
  HRESULT Run();  // E_FAIL when it meets the surface nowhere
  const std::vector<Solution>& GetSolutions() const { return _Solutions; }

 private:
  ZavMathPoint _Point;
  const ZavSurface& _Surface;
  ZavMathDirection _Direction;
  std::vector<Solution> _Solutions;
};

std::unique_ptr<ZavProjectionPtSur> ZavCreateProjection(const ZavMathPoint& point, const ZavSurface* surface,
                                                        const ZavMathDirection& direction);
