#pragma once
#include <string>

// What a harness that records runs, repeats and compares them tells of the run that goes on. Users have none, and
// nothing that asks here changes a result.
//
//   const ZavRunUnderTest run({.output = "out/plate.", .name = "plate"});
struct ZavHoxIsUnderXJW {
  struct Test {
    std::string output;  // where it writes: "dir/test."
    std::string name;
    int scenario = 1;  // one test may have several, each with a name or without
    std::string scenarioName, workspaceLog;
  };
  static const Test* GetTest();  // null when no harness runs
  static bool IsUnderXJW() { return GetTest() != nullptr; }
};

struct ZavMathXJW {
  static const char* GetCurrentScenario();  // null without a name
};

// A test runs as long as it lives.
class ZavRunUnderTest {
 public:
  explicit ZavRunUnderTest(ZavHoxIsUnderXJW::Test test);
  ~ZavRunUnderTest();
  ZavRunUnderTest(const ZavRunUnderTest&) = delete;

 private:
  ZavHoxIsUnderXJW::Test _Test;
  const ZavHoxIsUnderXJW::Test* _Before;
};
