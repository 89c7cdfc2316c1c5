#pragma once
#include <memory>
#include <vector>

#include "ZavDynChamferRibbon.h"
#include "ZavOperatorRecord.h"

// The fillets, or the chamfers, of a record.
template <class Ribbon>
struct ZavfynRibbonRecord {
  ZavListPtr<const ZavDynFilletRibbon> given;  // to write
  std::vector<std::unique_ptr<Ribbon>> read;   // those of other kinds are passed over

  void Exchange(ZavOperatorRecord& record) {
    int level = ZavDynFilletRibbon::StreamLevel;
    record.Long(level, "RibbonStreamVersion");
    const int count = record.Count(given.Size(), "RibbonsCount");
    for (int i = 1; i <= count; ++i) {
      constexpr short Kind =
          std::is_same_v<Ribbon, ZavDynChamferRibbon> ? ZavDynFilletRibbon::Chamfer : ZavDynFilletRibbon::EdgeFillet;
      short kind = record.IsReading() ? 0 : Kind;
      record.Short(kind, "RibbonType");
      if (!record.IsReading())
        given[i]->Stream(nullptr, record.GetStream(), level);
      else if (kind == Kind)
        read.emplace_back(std::make_unique<Ribbon>())
            ->UnStream(*record.GetFactory(), record.GetStream(), level, record.GetScale());
    }
  }

  // False when the operator refuses one, because its edges are missing.
  template <class Operator>
  bool AppendTo(Operator& op) {
    for (auto& ribbon : read) {
      if (op.AppendRibbon(ribbon.get()) != S_OK) return false;
      ribbon.release();
    }
    return true;
  }
};
