#pragma once
#include <memory>
#include <vector>

#include "HRESULT.h"
#include "ZavCellManifoldOffsetNavigator.h"
#include "ZavCellManifoldPatternNavigator.h"
#include "ZavLiveBody.h"
#include "ZavTopData.h"

class ZavDRepBehavior;

// Reads the groups of a live body: patterns, offsets, and whatever else holds several manifolds together. Cheap to
// make.
//
//   ZavDRepNavigator navigator(data, body->GetLiveBody());
//   for (const auto& pattern : navigator.GetCellManifoldPatternNavigators()) ...
class ZavDRepNavigator {
 public:
  using Patterns = std::vector<std::unique_ptr<ZavCellManifoldPatternNavigator>>;
  using Offsets = std::vector<std::unique_ptr<ZavCellManifoldOffsetNavigator>>;
  using Layers = ZavListPtr<const ZavCellManifoldGroupLayer>;

  // Throws an internal error without live body.
  ZavDRepNavigator(const ZavTopData& data, ZavLiveBody* liveBody);
  explicit ZavDRepNavigator(ZavLiveBody* liveBody) : ZavDRepNavigator(ZavTopData(nullptr), liveBody) {}
  ZavLiveBody* GetLiveBody() const { return _Live; }

  // --- The whole body -------------------------------------------------------------------------------------------
  Patterns GetCellManifoldPatternNavigators() const;
  Offsets GetCellManifoldOffsetNavigators() const;
  bool LiveBodyHasPatterns() const;
  bool LiveBodyHasOffsets() const;
  const ZavLiveBody::Options* GetDRepOptions() const { return _Live->GetDRepOptions(); }
  // Whether another recognition would find other features. Reason: 2 another application, 3 another industry, 4 another
  // origin.
  bool IsOutdated(const ZavSoftwareConfiguration* configuration, const ZavDRepBehavior* behavior, int& reason) const;
  // Null when the body does not hold it any more.
  std::unique_ptr<ZavCellManifoldPatternNavigator> LocatePatternGroup(const ZavCellManifoldGroup* group) const;
  ZavLiveBody* CreateReferenceLiveBody(const ZavCellManifoldGroup* pattern) const;  // null without reference

  // --- One element ----------------------------------------------------------------------------------------------
  void SetCellManifold(ZavCellManifold* manifold) { _At = manifold; }
  void SetCell(const ZavCell* cell);
  bool BelongsToCellManifoldPattern(std::unique_ptr<ZavCellManifoldPatternNavigator>* pattern = nullptr) const;
  bool BelongsToOffsetGroup() const;
  bool BelongsToInstanceGroup(ZavCellManifoldGroup*& instanceGroup) const;
  bool IsPatternBaseRibbon() const;
  // The other cell manifolds of the same feature, with itself.
  void Navigate(ZavListPtrZavCellManifold& reached) const;
  // Groups that hold it, the largest ones last; of all layers when none is given.
  void GetCellManifoldGroupsFromCellManifold(const Layers& layers, ZavListPtrZavCellManifoldGroup& groups) const;

  // --- One group ------------------------------------------------------------------------------------------------
  static bool IsGroupFullyCoveredByCells(const ZavCellManifoldGroup* group, const ZavListPtrZavCellManifold& selected);
  // Whether it may be changed as a whole when a part of it is selected: a pattern may, what a user grouped may not.
  static bool IsGroupEditable(const ZavCellManifoldGroup* group);
  static bool GetCellManifoldGroupExtendMode(const ZavCellManifoldGroup* group) { return IsGroupEditable(group); }

 private:
  ZavLiveBody* _Live;
  const ZavCellManifold* _At = nullptr;
};
