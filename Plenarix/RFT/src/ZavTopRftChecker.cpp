#include "ZavTopRftChecker.h"

#include <algorithm>
#include <cmath>

#include "ZavBody.h"
#include "ZavMassProperties.h"

bool ZavTopRftChecker::Check(const ZavBody* again) const {
  // Fillets that come off together may differ a little in radius.
  constexpr double ShareOfFeature = 0.01, ShareOfBody = 1e-4, Rounding = 1e-9;
  const double before = ZavMassProperties3D(*_Before).GetVolume();
  const double feature = std::abs(ZavMassProperties3D(*_Without).GetVolume() - before);
  const double difference = std::abs(ZavMassProperties3D(*again).GetVolume() - before);
  if (difference > std::min(ShareOfFeature * feature, ShareOfBody * before) + Rounding * before) return false;

  ZavListPtrZavFace wanted, there;
  _Before->GetAllFaces(wanted), again->GetAllFaces(there);
  return wanted.Size() == there.Size();
}
