#pragma once
#include "ZavOperatorInputs.h"
#include "ZavTopRenovateMeshBRep.h"

// What the renovation records. Its shell and the faces to ignore stand before it, after the body.
struct ZavRenovationInputs {
  static constexpr short Newest = 5;
  ZavRmbMode mode = ZavRmbMode_Default;
  double gapTolerance = -1, linearTolerance = -1, angularTolerance = -1;  // negative: not set
  int nbFacesToIgnore = 0;
  ZavRmbAdjustMode adjustMode = ZavRmbAdjustMode_None;
  bool canonicalDirections = false;

  void Exchange(ZavOperatorRecord& record) {
    const auto number = [&](auto& value) {
      int as = value;
      record.Long(as, "");
      value = static_cast<std::decay_t<decltype(value)>>(as);
    };
    number(mode);
    if (record.Since(2)) record.Length(gapTolerance, "");
    if (record.Since(3)) record.Length(linearTolerance, ""), record.Double(angularTolerance, "");
    if (record.Since(4)) record.Long(nbFacesToIgnore, "LFacsToIgnoreSize");
    if (record.Since(5)) number(adjustMode), record.Flag(canonicalDirections, "UseCanDirs");
  }
};
