#pragma once
#include "ZavRiloHierarchicalGroupFollower.h"

class ZavCellManifoldPatternNavigator;

// Follows one instance of a pattern, which is pasted again from the reference when the edit is done.
class ZavRiloPatternFollower : public ZavRiloHierarchicalGroupFollower {
 public:
  // `mode` tells how the instance stands on the body: 1 takes material off, 2 adds some, 3 is a part of its own; 0
  // unknown.
  ZavRiloPatternFollower(ZavCellManifoldGroup* pattern, ZavCellManifoldGroup* instanceGroup, short instance,
                         ZavPersistentBody* withFeature, ZavPersistentCellInfra* infra, int mode)
      : ZavRiloHierarchicalGroupFollower(pattern, withFeature, infra),
        mode(mode),
        _InstanceGroup(instanceGroup),
        _Instance(instance) {}

  ZavRiloPatternFollower* GetAsPatternFollower() override { return this; }
  void RemovePersistentCell(const ZavPersistentCell* cell) override;
  ZavCellManifoldGroup* GetPatternGroup() const { return GetGroup(); }
  ZavCellManifoldGroup* GetInstanceGroup() const { return _InstanceGroup; }
  short GetInstance() const { return _Instance; }  // 0 is the reference
  // Shared with copies of this follower.
  void SetPatternNavigator(std::shared_ptr<ZavCellManifoldPatternNavigator> navigator) {
    _Navigator = std::move(navigator);
  }
  ZavCellManifoldPatternNavigator* GetPatternNavigator() const { return _Navigator.get(); }

  // What the edit found out and the redo needs.
  int mode;
  bool edited = true;               // this instance takes part in the redo
  bool singleDomain = true;         // the new reference is one domain
  bool solveIntersections = false;  // between instances
  int pasteType = -1;               // as of a transformation that pastes; -1 automatic
  ZavPersistentBody* newReference = nullptr;
  ZavPersistentBody* referenceWithoutFeatures = nullptr;
  ZavPersistentBody* bodyToExtrapolate = nullptr;

  // Cells of the reference that were split: what stood for their pieces before they were deleted.
  void StoreRepBeforeDeletePCellView(ZavPersistentCell* cell, const ZavListPtrZavPersistentCell& pieces);
  void GetSubdividedPCellsDatas(ZavListPtrZavPersistentCell& cells,
                                std::vector<ZavListPtrZavPersistentCell>& pieces) const;
  void CleanSubdividedDatas() { _Subdivided.RemoveAll(), _Pieces.clear(); }

 private:
  ZavCellManifoldGroup* _InstanceGroup;
  short _Instance;
  std::shared_ptr<ZavCellManifoldPatternNavigator> _Navigator;
  ZavListPtrZavPersistentCell _Subdivided;
  std::vector<ZavListPtrZavPersistentCell> _Pieces;  // parallel
};
