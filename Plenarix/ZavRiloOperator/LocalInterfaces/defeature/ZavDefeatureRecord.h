#pragma once
#include <memory>
#include <vector>

#include "ZavCell.h"
#include "ZavDefeatureRunCounts.h"
#include "ZavDefeatureRunOptions.h"
#include "ZavDefeatureSelectionFilter.h"
#include "ZavOperatorRecord.h"

// What a record of defeaturing holds. The work area is left out: a run that is repeated has none.
struct ZavDefeatureInputs {
  static constexpr short Newest = 21;
  struct Filter {
    std::shared_ptr<ZavPJexDefeatureSelectionFilter> filter;
    void Exchange(ZavOperatorRecord& record);
  };
  ZavListPtrZavFace faces, stoppingFaces;
  bool recognizeOnly = false;
  std::shared_ptr<ZavDefeatureRunOptions> options = std::make_shared<ZavDefeatureRunOptions>();
  std::vector<Filter> filters;
  ZavListPtrZavFace workArea;
  bool workAreaFrozen = false;
  void Exchange(ZavOperatorRecord& record);
};

// The outcome of a run, to compare a later one with.
struct ZavDefeatureOutputs {
  static constexpr short Newest = 21;
  ZavListPtrZavFace propagatedFaces, unremovableFaces;
  ZavDefeatureRunCounts counts;
  int industry = 0;
  void Exchange(ZavOperatorRecord& record);
};
