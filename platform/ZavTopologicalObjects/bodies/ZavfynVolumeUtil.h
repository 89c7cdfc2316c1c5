#pragma once
#include "ZavBody.h"

// Volumes of a body that was cut, or whose volumes were merged. Journals do not name volumes; these are found by place.
class ZavfynVolumeUtil {
 public:
  // A point well inside its material. False for a volume that is nowhere thicker than a few hundredths.
  static bool GetInnerPoint(const ZavCell* volume, ZavMathPoint& point);
  static bool Contains(const ZavCell* volume, const ZavMathPoint& point);
  // Appends those that lie inside the volume.
  static void GetVolumesInside(const ZavCell* volume, const ZavListPtrZavCell& among, ZavListPtrZavCell& inside);
};
