#pragma once
#include <vector>

#include "ZavTopEndAtSkins.h"

class ZavOperatorRecord;

// What all drafts of an operator have in common. Edits of whole bodies hand it to those of single domains.
struct ZavRiloShapeDraftOptions {
  std::vector<ZavEditLimit> limits;
  bool propagates = true;
  void Exchange(ZavOperatorRecord& record);  // behind all other fields
};
