#pragma once
#include "ZavDefeatureRunCounts.h"

class ZavfynDefeatureContext;
class ZavHoxOutput;
class ZavOperatorRecord;

// The account of a run: counts, and the texts that compare them with those of an earlier one.
class ZavfynDftrStatistics {
 public:
  static ZavDefeatureRunCounts Compute(const ZavfynDefeatureContext& context);

  // The result of the last run for a test script. A reference may be missing.
  static void Dump(const ZavfynDefeatureContext& context, const ZavDefeatureRunCounts* reference, ZavHoxOutput& output);
  static void DumpRates(const ZavDefeatureRunCounts& counts, const ZavDefeatureRunCounts* reference,
                        ZavHoxOutput& output);

  static void Exchange(ZavDefeatureRunCounts& counts, ZavOperatorRecord& record);
};
