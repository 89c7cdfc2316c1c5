#pragma once
#include <memory>

#include "ZavHoxJournalList.h"
#include "ZavRiloContextualFeatureFollower.h"

class ZavCellManifoldGroup;

// Follows a group of cell manifolds that repeats a reference: an instance of a pattern, a skin of an offset.
class ZavRiloHierarchicalGroupFollower : public ZavRiloContextualFeatureFollower {
 public:
  ZavRiloHierarchicalGroupFollower(ZavCellManifoldGroup* group, ZavPersistentBody* withFeature,
                                   ZavPersistentCellInfra* infra);
  ZavRiloHierarchicalGroupFollower(const ZavRiloHierarchicalGroupFollower& other);

  ZavRiloHierarchicalGroupFollower* GetAsGroupFollower() override { return this; }
  ZavRiloHierarchicalGroupFollower* GetAsHierarchicalGroupFollower() override { return this; }
  ZavCellManifoldGroup* GetGroup() const { return _Group; }

  // From cell manifolds of the old reference to those of the new one. Keeps a copy.
  void SetOldRefNewRefJournal(const ZavHoxJournalList* journal);
  const ZavHoxJournalList* GetOldRefNewRefJournal() const { return _Journal.get(); }

  // The rebuilt cells that repeat a cell manifold of the reference.
  void SetCMReferenceLinkedWithCreatedCells(ZavCellManifold* reference, const ZavListPtrZavCell& cells);
  void GetCreatedCells(const ZavCellManifold* reference, ZavListPtrZavCell& cells) const;
  const ZavListPtrZavCellManifold& GetLinkedReferences() const { return _References; }

 private:
  ZavCellManifoldGroup* _Group;
  std::unique_ptr<ZavHoxJournalList> _Journal;
  ZavListPtrZavCellManifold _References;
  std::vector<ZavListPtrZavCell> _CreatedCells;  // parallel to the references
};
