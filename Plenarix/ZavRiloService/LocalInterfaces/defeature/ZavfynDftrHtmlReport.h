#pragma once
#include "ZavDefeatureRunCounts.h"
#include "ZavHoxIsUnderXJW.h"

// A page beside the output of a test, with a table for each of its runs: what went, and what should have gone. The
// output "dir/test." has the page dir/test_Report.html; the first scenario starts a new one, later ones are added.
class ZavfynDftrHtmlReport {
 public:
  // False, and nothing written, without name or output or when the file cannot be opened. A reference may be missing.
  static bool Write(const ZavHoxIsUnderXJW::Test& test, const ZavDefeatureRunCounts& counts,
                    const ZavDefeatureRunCounts* expected);
};
