#pragma once
#include <memory>

#include "ZavHoxJournalList.h"

class ZavDRepBehavior;
class ZavSoftwareConfiguration;

// What every operator is made with: the configuration that selects behaviour, the journal into which it writes, and how
// the features of a body are recognised and kept.
//
//   const ZavTopData data;  // all that an edit needs
//   auto op = ZavCreateRiloShapeTransformFaceOpe(&factory, &data, body, {face}, outwards);
//   if (op->Run() == 0) data.GetJournal()->FindLasts(face, images);
//
// Without arguments it brings its own: today's behaviour, a journal, and direct editing, which keeps fillets and
// chamfers. Copies share these, and so do operators, which may outlive it. What is given stays the caller's and must
// outlive the runs; null is none, which many operators refuse.
class ZavTopData {
 public:
  ZavTopData();
  explicit ZavTopData(ZavSoftwareConfiguration* configuration, ZavHoxJournalList* journal = nullptr)
      : _Configuration(configuration), _Journal(journal) {}

  ZavSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration; }
  void SetSoftwareConfiguration(ZavSoftwareConfiguration* configuration) { _Configuration = configuration; }
  ZavHoxJournalList* GetJournal() const { return _Journal; }
  void SetJournal(ZavHoxJournalList* journal) { _Journal = journal; }

  // Operators made with this data begin with it; null for none.
  ZavDRepBehavior* GetDRepBehavior() const { return _Behavior; }
  void SetDRepBehavior(ZavDRepBehavior* behavior) { _Behavior = behavior; }

 private:
  struct Own;
  std::shared_ptr<Own> _Own;
  ZavSoftwareConfiguration* _Configuration;
  ZavHoxJournalList* _Journal;
  ZavDRepBehavior* _Behavior = nullptr;
};
