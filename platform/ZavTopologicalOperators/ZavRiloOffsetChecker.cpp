/*
 * Checks that the offset records of a live body still hold: the elements of each skin must be in
 * this body and their origins in the reference body. Gives 0 if so and 1 at the first failure.
 */
#include "ZavRiloOffsetChecker.h"

#include <algorithm>

#include "ZavDRepNavigator.h"

int ZavRiloOffsetChecker::Run() const {
  for (const auto& offset : ZavDRepNavigator(&_Live).GetCellManifoldOffsetNavigators()) {
    const ZavLiveBody* reference = offset->GetReferenceLiveBody();
    if (!reference) return 1;
    for (short skin = 0; skin < offset->GetNumberOfSkins(); ++skin) {
      ZavListPtrZavCellManifold elements;
      offset->GetSkinCellManifolds(skin, elements);
      // An element without origins passes, since the inner test holds for an empty list.
      const bool holds = std::all_of(elements.begin(), elements.end(), [&](const ZavCellManifold* element) {
        ZavListPtrZavCellManifold origins;
        offset->GetReferenceCellManifold(element, origins);
        return _Live.Contains(element) && std::all_of(origins.begin(), origins.end(),
                                                      [&](const auto* origin) { return reference->Contains(origin); });
      });
      // An empty skin would pass the test above for the same reason, so it is refused explicitly.
      if (elements.IsEmpty() || !holds) return 1;
    }
  }
  return 0;
}
