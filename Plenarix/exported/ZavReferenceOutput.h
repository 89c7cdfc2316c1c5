#pragma once
#include <optional>

#include "ZavMathStream.h"

// What an earlier run recorded. Once it is kept, all runs are compared with it, whatever else is given.
class ZavReferenceOutput {
 public:
  bool Keep(const ZavMathStream& recorded) {  // false for an empty one
    if (recorded.IsEmpty()) return false;
    _Kept = recorded;
    return true;
  }
  template <class Compare>
  bool CompareWith(ZavMathStream& given, const Compare& compare) const {
    if (!_Kept) return compare(given);
    ZavMathStream kept = *_Kept;  // reading moves on
    return compare(kept);
  }

 private:
  std::optional<ZavMathStream> _Kept;
};
