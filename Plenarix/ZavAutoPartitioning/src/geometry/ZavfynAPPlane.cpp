#include "ZavfynAPPlane.h"

#include "ZavError.h"

ZavMathDirection ZavfynAPPlane::GetNormal() const {
  ZavMathPlane plane;
  if (!GetSurface() || !GetSurface()->GetPlane(plane)) ZAV_THROW(InvalidInternalData);
  return plane.GetNormal();
}
