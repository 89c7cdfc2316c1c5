#pragma once
#include <memory>

#include "ZavBody.h"

class ZavHoxJournalList;
class ZavSoftwareConfiguration;

// Tells from which cells of the inputs a cell of a result came. A cell that the journal does not name came from itself.
//
//   auto tracker = ZavCreateCellTracker(configuration);
//   tracker->Init(result, &journal);
//   tracker->GetOrigins(face, cells);
class ZavHoxCellTracker {
 public:
  void Init(const ZavBody* result, const ZavHoxJournalList* journal) { _Result = result, _Journal = journal; }
  void GetOrigins(ZavCell* cell, ZavListPtrZavCell& origins) const;  // none for a cell that the result lacks

 private:
  const ZavBody* _Result = nullptr;
  const ZavHoxJournalList* _Journal = nullptr;
};

std::unique_ptr<ZavHoxCellTracker> ZavCreateCellTracker(const ZavSoftwareConfiguration* configuration);
