#pragma once
#include <string>

#include "ZavDefeatureRunCounts.h"

// A page with a table for each run of a test: what went, beside what should have gone.
class ZavfynDftrHtmlReport {
 public:
  struct Test {
    std::string output;  // "dir/test." gives dir/test_Report.html
    std::string name;
    int scenario = 1;  // the first one starts a new page, later ones are added
    std::string scenarioName, workspaceLog;
  };
  // False, and nothing written, without name or output or when the file cannot be opened. A reference may be missing.
  static bool Write(const Test& test, const ZavDefeatureRunCounts& counts, const ZavDefeatureRunCounts* expected);
};
