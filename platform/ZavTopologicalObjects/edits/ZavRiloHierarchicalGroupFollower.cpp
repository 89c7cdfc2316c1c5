/*
 * Remembers for a group which cells were created for which reference, along with a journal of its
 * own. References and cell lists run in parallel, so an entry in one must have its partner at the
 * same place in the other.
 */
#include "ZavRiloHierarchicalGroupFollower.h"

ZavRiloHierarchicalGroupFollower::ZavRiloHierarchicalGroupFollower(ZavCellManifoldGroup* group,
                                                                   ZavPersistentBody* withFeature,
                                                                   ZavPersistentCellInfra* infra)
    : ZavRiloContextualFeatureFollower(withFeature, infra), _Group(group) {}

ZavRiloHierarchicalGroupFollower::ZavRiloHierarchicalGroupFollower(const ZavRiloHierarchicalGroupFollower& other)
    : ZavRiloContextualFeatureFollower(other),
      _Group(other._Group),
      _References(other._References),
      _CreatedCells(other._CreatedCells) {
  // The journal has a single owner, so a copied follower needs its own duplicate.
  SetOldRefNewRefJournal(other._Journal.get());
}

void ZavRiloHierarchicalGroupFollower::SetOldRefNewRefJournal(const ZavHoxJournalList* journal) {
  // The copy is complete before the old journal is released; null leaves none.
  auto copy = journal ? std::make_unique<ZavHoxJournalList>() : nullptr;
  if (journal) journal->Duplicate(copy.get());
  _Journal = std::move(copy);
}

void ZavRiloHierarchicalGroupFollower::SetCMReferenceLinkedWithCreatedCells(ZavCellManifold* reference,
                                                                            const ZavListPtrZavCell& cells) {
  // A new reference gets its empty list at once. Locate counts from 1, so the third reference has
  // its cells at index 2.
  if (_References.AppendIfAbsent(reference)) _CreatedCells.emplace_back();
  _CreatedCells[_References.Locate(reference) - 1].AppendIfAbsent(cells);
}

void ZavRiloHierarchicalGroupFollower::GetCreatedCells(const ZavCellManifold* reference,
                                                       ZavListPtrZavCell& cells) const {
  // Locate gives 0 for an unknown reference, and nothing is added.
  if (const int at = _References.Locate(reference)) cells.AppendIfAbsent(_CreatedCells[at - 1]);
}
