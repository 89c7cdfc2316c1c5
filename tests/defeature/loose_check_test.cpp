/*
 * Compares pairs of bodies under different switches, then checks how these switches are read from
 * the environment. The comparison answers in two ways, with its result and with the text in the
 * trace, and both are checked. In the second test the environment decides whether a comparison is
 * wanted at all, by its list of wishes, by conditions on the machine and by the names of the
 * running test.
 */
#include <gmock/gmock.h>

#include "Solids.h"
#include "ZavHoxIsUnderXJW.h"
#include "ZavHoxOutput.h"
#include "ZavfynDefeatureDebug.h"
#include "ZavfynProjectPilot.h"

// A difference fails the check only where it was asked for.
TEST(LooseBodies, DifferAsFarAsAsked) {
  using Options = ZavfynDefeatureDebug::LooseCheckOptions;
  Scene scene;
  const ZavBody *block = scene.Block(100, 60, 20), *longer = scene.Block(101, 60, 20);
  const ZavBody* drilled = scene.Drilled(block, {{50, 30, 5}});
  // Two null bodies count as the same, a single one does not. The same 8 faces against 6 are a
  // warning with a true result by default, and an error once Fac is set.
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

TEST(LooseBodies, AreComparedWhereTheEnvironmentAsksForIt) {
  using Options = ZavfynDefeatureDebug::LooseCheckOptions;
  const auto asks = [](const char* wish, Options& options) {
    const ZavScopedSwitch set = ZavScopedSwitch::Environment("ZavDefeatureOpe_LooseBodiesMappingForHoxReplay", wish);
    ZavHoxOutput trace;
    return ZavfynDefeatureDebug::GetLooseCheckOptions(options, trace);
  };
  // One object serves all calls, so FullCheck also has to turn Stat on again after Stat=off.
  Options options;
  ZavHoxOutput trace;
  EXPECT_FALSE(ZavfynDefeatureDebug::GetLooseCheckOptions(options, trace));
  EXPECT_FALSE(asks("Stat=off", options));
  EXPECT_TRUE(asks("Vtx,Stat=off", options));
  EXPECT_TRUE(options.Vtx && !options.Stat && !options.Fac);
  EXPECT_TRUE(asks("FullCheck", options));
  EXPECT_TRUE(options.Mas && options.Dim && options.Stat);
  // Exactly one of the two holds on a given processor, so the test need not know which.
  EXPECT_NE(asks("Vol,FMA3=enabled", options), asks("Vol,FMA3=disabled", options));
  {
    const ZavScopedSwitch system = ZavScopedSwitch::Environment("QTRB", "linux");
    EXPECT_FALSE(asks("Vol,OS=win", options));
    // One matching system among several is enough.
    EXPECT_TRUE(asks("Vol,OS=win,OS=linux", options));
  }
  const ZavScopedSwitch list = ZavScopedSwitch::Environment("ZavDefeatureOpe_LooseBodiesMappingList", "pump cover");
  const ZavRunUnderTest run({.output = "", .name = "parts", .scenarioName = "bottle", .workspaceLog = ""});
  // Vol alone would ask for the check, but neither parts nor bottle is in the list.
  EXPECT_FALSE(asks("Vol", options));
}
