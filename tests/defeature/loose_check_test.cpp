#include <gmock/gmock.h>

#include "Solids.h"
#include "ZavHoxOutput.h"
#include "ZavfynDefeatureDebug.h"

// A difference fails the check only where it was asked for.
TEST(LooseBodies, DifferAsFarAsAsked) {
  using Options = ZavfynDefeatureDebug::LooseCheckOptions;
  Scene scene;
  const ZavBody *block = scene.Block(100, 60, 20), *longer = scene.Block(101, 60, 20);
  const ZavBody* drilled = scene.Drilled(block, {{50, 30, 5}});
  const struct {
    const ZavBody *computed, *expected;
    Options options;
    bool isSame;
    const char* text;
  } cases[] = {
      {nullptr, nullptr, {}, true, "SUCCEEDED"},
      {block, nullptr, {}, false, "FAILED"},
      {block, scene.Block(100, 60, 20), {true, true, true, true, true, true, true}, true, "SUCCEEDED"},
      {drilled, block, {}, true, "WARNING. NbFaces = 8 / Expected = 6"},
      {drilled, block, {.Fac = true}, false, "ERROR. NbFaces = 8 / Expected = 6"},
      {longer, block, {.CoG = true}, false, "ERROR. Distance between centers"},
      {drilled, block, {.Mas = true}, false, "ERROR. Difference between computed and expected volumes"},
  };
  for (const auto& each : cases) {
    ZavHoxOutput trace;
    EXPECT_EQ(ZavfynDefeatureDebug::CheckLooseBodies(each.computed, each.expected, each.options, trace), each.isSame);
    EXPECT_THAT(trace.GetText(), testing::HasSubstr(each.text));
  }
}
