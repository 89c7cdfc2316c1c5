/*
 * Answers questions about the groups of a live body and about one element in it. NavigatorsOf
 * filters the groups by a predicate and wraps each match in a navigator; the pattern and offset
 * questions build on such lists, which are made anew at each call and not kept. Questions about an
 * element read _At, so SetCell or SetCellManifold has to come first. Group questions are static
 * and need no live body.
 */
#include "ZavDRepNavigator.h"

#include <algorithm>

#include "ZavDRepBehavior.h"
#include "ZavDeclarativeContext.h"
#include "ZavError.h"

ZavDRepNavigator::ZavDRepNavigator(const ZavTopData&, ZavLiveBody* liveBody) : _Live(liveBody) {
  // The other methods use the live body without a test and rely on this one.
  if (!_Live) ZAV_THROW(InvalidInternalData);
}

// The navigators keep the order in which the live body lists its groups, and belong to the caller.
template <class Navigator>
static std::vector<std::unique_ptr<Navigator>> NavigatorsOf(ZavLiveBody* live,
                                                            bool (*isOne)(const ZavCellManifoldGroup*)) {
  ZavListPtrZavCellManifoldGroup groups;
  live->GetCellManifoldGroups(groups);
  std::vector<std::unique_ptr<Navigator>> navigators;
  for (ZavCellManifoldGroup* group : groups)
    if (isOne(group)) navigators.push_back(std::make_unique<Navigator>(live, group));
  return navigators;
}

// Two calls give different navigators for the same pattern, so patterns are to be compared by
// their group, as LocatePatternGroup does.
ZavDRepNavigator::Patterns ZavDRepNavigator::GetCellManifoldPatternNavigators() const {
  return NavigatorsOf<ZavCellManifoldPatternNavigator>(_Live, ZavCellManifoldPatternNavigator::IsPattern);
}
ZavDRepNavigator::Offsets ZavDRepNavigator::GetCellManifoldOffsetNavigators() const {
  return NavigatorsOf<ZavCellManifoldOffsetNavigator>(_Live, ZavCellManifoldOffsetNavigator::IsOffset);
}
bool ZavDRepNavigator::LiveBodyHasPatterns() const {
  return !GetCellManifoldPatternNavigators().empty();
}
bool ZavDRepNavigator::LiveBodyHasOffsets() const {
  return !GetCellManifoldOffsetNavigators().empty();
}

// The first difference wins: when application and industry both differ, the reason is 2. Without
// options or behavior nothing can be compared, which counts as up to date with reason 0; without a
// context only the industry is skipped.
bool ZavDRepNavigator::IsOutdated(const ZavSoftwareConfiguration*, const ZavDRepBehavior* behavior, int& reason) const {
  reason = 0;
  const ZavLiveBody::Options* made = GetDRepOptions();
  if (!made || !behavior) return false;
  const ZavDeclarativeContext* context = behavior->GetDeclarativeContext();
  if (made->application != behavior->GetDeclarativeApplication())
    reason = 2;
  else if (context && made->industry != context->GetIndustry())
    reason = 3;
  else if (made->originModeler != behavior->GetDeclarativeOriginModeler())
    reason = 4;
  return reason != 0;
}

std::unique_ptr<ZavCellManifoldPatternNavigator> ZavDRepNavigator::LocatePatternGroup(
    const ZavCellManifoldGroup* group) const {
  // The loop keeps the temporary list alive, so the match can be moved out of it; the other
  // navigators go with the list.
  for (auto& pattern : GetCellManifoldPatternNavigators())
    if (pattern->GetNetworkGroup() == group) return std::move(pattern);
  return nullptr;
}

ZavLiveBody* ZavDRepNavigator::CreateReferenceLiveBody(const ZavCellManifoldGroup* pattern) const {
  const auto navigator = LocatePatternGroup(pattern);
  return navigator ? navigator->CreateReferenceLiveBody() : nullptr;
}

void ZavDRepNavigator::SetCell(const ZavCell* cell) {
  _At = _Live->GetCellManifold(cell);
}

// The first pattern that holds the element wins. Without a match the caller's pointer is left as
// it was.
bool ZavDRepNavigator::BelongsToCellManifoldPattern(std::unique_ptr<ZavCellManifoldPatternNavigator>* pattern) const {
  for (auto& each : GetCellManifoldPatternNavigators()) {
    if (!each->BelongsToPattern(_At)) continue;
    if (pattern) *pattern = std::move(each);
    return true;
  }
  return false;
}

bool ZavDRepNavigator::BelongsToOffsetGroup() const {
  const Offsets offsets = GetCellManifoldOffsetNavigators();
  return std::any_of(offsets.begin(), offsets.end(), [&](const auto& each) { return each->BelongsToOffsetGroup(_At); });
}

bool ZavDRepNavigator::BelongsToInstanceGroup(ZavCellManifoldGroup*& instanceGroup) const {
  std::unique_ptr<ZavCellManifoldPatternNavigator> pattern;
  // The pattern is filled by the condition before it is used, and the output is set to null when
  // there is none.
  instanceGroup =
      BelongsToCellManifoldPattern(&pattern) ? pattern->GetInstanceGroup(pattern->GetInstanceOf(_At)) : nullptr;
  return instanceGroup != nullptr;
}

bool ZavDRepNavigator::IsPatternBaseRibbon() const {
  std::unique_ptr<ZavCellManifoldPatternNavigator> pattern;
  ZavListPtrZavCellManifold ribbons;
  if (BelongsToCellManifoldPattern(&pattern)) pattern->GetBaseRibbonCellManifolds(ribbons);
  // Outside a pattern the list is still empty, so the answer is false.
  return ribbons.Contains(_At);
}

// Adds to what the caller has reached already, without duplicates. An element without feature
// reaches only itself.
void ZavDRepNavigator::Navigate(ZavListPtrZavCellManifold& reached) const {
  if (!_At) return;
  if (const ZavDeclarativeManifold* feature = _At->GetDeclarativeManifold())
    reached.AppendIfAbsent(feature->GetCellManifolds());
  else
    reached.AppendIfAbsent(const_cast<ZavCellManifold*>(_At));
}

void ZavDRepNavigator::GetCellManifoldGroupsFromCellManifold(const Layers& layers,
                                                             ZavListPtrZavCellManifoldGroup& groups) const {
  ZavListPtrZavCellManifoldGroup all;
  _Live->GetCellManifoldGroups(all);
  // An empty list of layers lets all groups through. Without an element nothing is added, and
  // earlier entries of the caller's list stay.
  for (ZavCellManifoldGroup* group : all)
    if ((layers.IsEmpty() || layers.Contains(group->GetLayer())) && _At && group->Contains(_At))
      groups.AppendIfAbsent(group);
}

bool ZavDRepNavigator::IsGroupFullyCoveredByCells(const ZavCellManifoldGroup* group,
                                                  const ZavListPtrZavCellManifold& selected) {
  ZavListPtrZavCellManifold all;
  if (group) group->GetAllCellManifolds(all);
  // An empty group would leave no difference either, hence the first test. For a group of a and b,
  // selecting a, b and c covers it; selecting a alone leaves b.
  return !all.IsEmpty() && all.Difference(selected).IsEmpty();
}

bool ZavDRepNavigator::IsGroupEditable(const ZavCellManifoldGroup* group) {
  using Catalog = ZavCellManifoldGroupLayerCatalog;
  // Layers are compared by address with those of the catalog; null is not editable.
  return group && (group->GetLayer() == Catalog::GetCellManifoldPatternLayer() ||
                   group->GetLayer() == Catalog::GetCellManifoldAdvancedStampLayer());
}
