#pragma once

class ZavDRepBehavior;
class ZavHoxJournalList;
class ZavSoftwareConfiguration;

// What every operator is made with: the configuration that selects behaviour, and the journal into which it writes.
// Owns neither; both must outlive the operator's run.
class ZavTopData {
 public:
  explicit ZavTopData(ZavSoftwareConfiguration* configuration = nullptr, ZavHoxJournalList* journal = nullptr)
      : _Configuration(configuration), _Journal(journal) {}

  ZavSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration; }
  ZavHoxJournalList* GetJournal() const { return _Journal; }
  void SetJournal(ZavHoxJournalList* journal) { _Journal = journal; }

  // Operators made with this data begin with it; null for none.
  ZavDRepBehavior* GetDRepBehavior() const { return _Behavior; }
  void SetDRepBehavior(ZavDRepBehavior* behavior) { _Behavior = behavior; }

 private:
  ZavSoftwareConfiguration* _Configuration;
  ZavHoxJournalList* _Journal;
  ZavDRepBehavior* _Behavior = nullptr;
};
