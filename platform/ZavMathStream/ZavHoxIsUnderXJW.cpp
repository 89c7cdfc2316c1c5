/*
 * Holds the current test in one pointer shared by all threads; ZavRunUnderTest points it at its
 * own copy and then restores the previous one, so nested runs must end in reverse order.
 */
#include "ZavHoxIsUnderXJW.h"

#include <utility>

static const ZavHoxIsUnderXJW::Test* Current = nullptr;

const ZavHoxIsUnderXJW::Test* ZavHoxIsUnderXJW::GetTest() {
  return Current;
}

const char* ZavMathXJW::GetCurrentScenario() {
  return Current && !Current->scenarioName.empty() ? Current->scenarioName.c_str() : nullptr;
}

ZavRunUnderTest::ZavRunUnderTest(ZavHoxIsUnderXJW::Test test) : _Test(std::move(test)), _Before(Current) {
  Current = &_Test;
}

ZavRunUnderTest::~ZavRunUnderTest() {
  Current = _Before;
}
