/*
 * Goes through the patterns one by one and returns at the first fault it meets, so the answer says
 * nothing about the patterns after it.
 */
#include "ZavRiloPatternChecker.h"

#include <algorithm>

#include "ZavDRepNavigator.h"

int ZavRiloPatternChecker::Run() const {
  for (const auto& pattern : ZavDRepNavigator(&_Live).GetCellManifoldPatternNavigators()) {
    std::vector<short> missing, unexpected;
    if (!pattern->CheckActivationStatus(missing, unexpected)) return WrongNumberOfInstances;
    const ZavLiveBody* reference = pattern->GetReferenceLiveBody();
    if (!reference) return Invalid;
    for (short i = 0; i < pattern->GetNumberOfInstances(); ++i) {
      ZavListPtrZavCellManifold elements;
      pattern->GetInstanceCellManifolds(i, elements);
      const bool holds = std::all_of(elements.begin(), elements.end(), [&](const ZavCellManifold* element) {
        return _Live.Contains(element) && reference->Contains(pattern->GetReferenceCellManifold(element));
      });
      // An inactive instance may be empty, as all_of holds for no elements; an active one without
      // elements is refused here.
      if (!holds || (pattern->IsActive(i) && elements.IsEmpty())) return Invalid;
    }
  }
  return Valid;
}
