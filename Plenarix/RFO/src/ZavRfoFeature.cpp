#include "ZavRfoFeature.h"

#include <algorithm>

#include "ZavRfoBone.h"

bool ZavRfoFeature::TouchesRibbon(const ZavRfoRibbon* ribbon) const {
  return std::any_of(_Faces.begin(), _Faces.end(),
                     [&](const ZavTopRfoFac* face) { return ribbon->IsNeighbourFace(face); });
}
bool ZavRfoFeature::TouchesBoneSupports(const ZavRfoBone* bone) const {
  return std::any_of(_Faces.begin(), _Faces.end(),
                     [&](const ZavTopRfoFac* face) { return bone->IsSupportRfoFac(face); });
}
