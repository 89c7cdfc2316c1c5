#pragma once
// The bevels of a solid, as a move is told of them.

#include <vector>

#include "ChamferFeaturesKernel.h"
#include "ReintersectKernel.h"

inline std::vector<BevelToKeep> BevelsOf(const TopoDS_Shape& solid) {
  std::vector<BevelToKeep> bevels;
  for (const Bevel& bevel : RecogniseChamfers(FaceGraph(solid)).chamfers)
    bevels.push_back({bevel.faces, {bevel.supports[0], bevel.supports[1]}});
  return bevels;
}
