/*
 * One routine both reads and writes the record, so the order of its calls is the layout, and the
 * same checks hold in both directions.
 */
#pragma once
#include <algorithm>

#include "ZavOperatorInputs.h"
#include "ZavTopRefeaturing.h"

// What refeaturing records. Its shell stands before it, after the body.
struct ZavRefeaturingInputs {
  static constexpr short Newest = 2;
  ZavRawCollint types;
  int mode = ZavRftModeType_Strict;

  void Exchange(ZavOperatorRecord& record) {
    constexpr int NbTypes = 2;
    int count = types.Size();
    record.Long(count, "LFeatTypesSize");
    // Checked before the loop that it drives: 2 passes, 3 or -1 is refused.
    if (count < 0 || count > NbTypes) ZAV_THROW(InvalidInputData);
    for (int i = 1; i <= count; ++i) {
      int type = i <= types.Size() ? types[i] : 0;
      record.Long(type, "");
      if (record.IsReading()) types.Append(type);
    }
    // Older records have no mode; the field then keeps its value, strict by default.
    if (record.Since(2)) record.Long(mode, "");
    const bool areTypesKnown = std::all_of(types.begin(), types.end(), [](int type) {
      return type == ZavRftFeatType_HoleBasic || type == ZavRftFeatType_FilletCst;
    });
    if (!areTypesKnown || mode < ZavRftModeType_Strict || mode > ZavRftModeType_Lenient) ZAV_THROW(InvalidInputData);
  }
};
