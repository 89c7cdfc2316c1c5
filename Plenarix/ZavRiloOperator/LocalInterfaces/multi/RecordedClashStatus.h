#pragma once
#include <memory>

#include "ZavHoxOutput.h"
#include "ZavOperatorOutputs.h"

// What a search for clashes found, as it is recorded to compare later runs with it.
template <class Status>
struct RecordedClashStatus {
  static constexpr short Newest = 1;
  std::shared_ptr<Status> status;  // may be null

  void Exchange(ZavOperatorRecord& record) {
    bool isThere = status != nullptr;
    record.Flag(isThere, "");
    if (!isThere) return;
    if (!record.IsReading()) return status->Stream(record.GetStream());
    status = std::make_shared<Status>();
    status->UnStream(record.GetStream(), *record.GetFactory(), nullptr);
  }

  // Writes down what differs.
  static bool IsSame(const Status* now, ZavMathStream& recorded, const ZavGeoFactory& factory,
                     ZavHoxOutput& differences) {
    RecordedClashStatus before;
    if (ZavReadOutputs(recorded, factory, before) < 0) return false;
    if (now && before.status) return now->AreEqual(before.status.get(), differences);
    if (!now && !before.status) return true;
    differences << "  Error : No ClashStatus " << (now ? "Reference" : "Result") << "\n";
    return false;
  }
};
