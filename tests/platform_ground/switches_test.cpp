/*
 * Tries settings and outputs that code reaches without being handed them: project levels and
 * statuses, named switches, environment variables, output, trace and running transactions.
 * Overrides, captures and trace listeners are objects that work from their construction to the end
 * of their block. Transactions are found in a similar way, by searching for one that is still
 * alive.
 */
#include <gtest/gtest.h>

#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavMathPoint.h"
#include "ZavTransaction.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

namespace {

TEST(Switches, AnswerFromTheTableUntilOverridden) {
  EXPECT_EQ(GetFYNProjectLevel(18), 2);
  // A number without an entry in the table answers 0.
  EXPECT_EQ(GetFYNProjectLevel(12345), 0);
  EXPECT_EQ(GetFYNProjectStatus(84), 1);
  EXPECT_FALSE(GetWeekVersioning("IsoPatternEditor", 12, true));
  EXPECT_TRUE(GetWeekVersioning("InnerEdges"));
  EXPECT_FALSE(GetWeekVersioning("unheard of", 12, false));
  EXPECT_EQ(GetWQXDRepDraft(), 2);
  {
    const ZavScopedSwitch level = ZavScopedSwitch::Level(18, 0), status = ZavScopedSwitch::Status(84, 0);
    const ZavScopedSwitch draft = ZavScopedSwitch::Named("GetWQXDRepDraft", 0);
    EXPECT_EQ(GetFYNProjectLevel(18), 0);
    EXPECT_EQ(GetFYNProjectStatus(84), 0);
    EXPECT_EQ(GetWQXDRepDraft(), 0);
    // The newer override hides the older one for the same number; once the block has ended, the
    // table answers again.
    const ZavScopedSwitch inner = ZavScopedSwitch::Level(18, 1);
    EXPECT_EQ(GetFYNProjectLevel(18), 1);
  }
  EXPECT_EQ(GetFYNProjectLevel(18), 2);
}

TEST(Switches, DebugVariablesNeedTheDebugEnvironment) {
  EXPECT_EQ(ZavMathDebug::stringGetEnv("Refeat_Enabled"), nullptr);
  // Without an override the answer is 2, so a value is at hand even when nobody sets the variable.
  EXPECT_EQ(ZavGetEnvInteger("K3R_RecogMoreBasePads"), 2);
  const ZavScopedSwitch enabled = ZavScopedSwitch::Environment("Refeat_Enabled", "Yes");
  const ZavScopedSwitch pads = ZavScopedSwitch::Environment("K3R_RecogMoreBasePads", "0");
  EXPECT_STREQ(ZavMathDebug::stringGetEnv("Refeat_Enabled"), "Yes");
  EXPECT_EQ(ZavGetEnvInteger("K3R_RecogMoreBasePads"), 0);
  // With debugging switched off the variable reads as unset, although its override is still alive.
  const ZavScopedSwitch debug = ZavScopedSwitch::Named("ZavHoxDebugAvailable", 0);
  EXPECT_EQ(ZavMathDebug::stringGetEnv("Refeat_Enabled"), nullptr);
}

TEST(Hoxnull, NotesAndGoesOn) {
  // The counter is never reset here, so the test looks at the difference.
  const int before = ZavHoxnullCount();
  ZavHoxnull();
  EXPECT_EQ(ZavHoxnullCount(), before + 1);
  // The first 18 characters are the file name and the colon; what follows is left out so that
  // edits above do not break the test.
  EXPECT_EQ(ZavHoxnullPlace().substr(0, 18), "switches_test.cpp:");
}

TEST(HoxOutput, WritesToTheCapturedText) {
  ZavHoxOutputCapture capture;
  short two = 2;
  // A short appears as a number, a bool as TRUE and a point as its three coordinates with blanks
  // between them.
  ZavHoxOutput::GetOut() << "level " << two << " " << true << " " << 0.5 << " " << ZavMathPoint(1, -2, 3) << "\n";
  EXPECT_EQ(capture.GetText(), "level 2 TRUE 0.5 1 -2 3\n");
}

TEST(Trace, IsSilentUnlessSomebodyListens) {
  FYNTraceMessage1Run("lost");
  EXPECT_EQ(GetFYNTraceOuput(), nullptr);
  ZavHoxOutput text;
  {
    // Messages reach the text while this object lives; the same call before and after it leaves no
    // mark.
    const ZavScopedTrace trace(text);
    FYNTraceMessage1Run("#Sweepable domains 100 %");
    FYNTraceLevel1or2(71, 2);
  }
  FYNTraceMessage1Run("lost");
  EXPECT_EQ(text.GetText(), "#Sweepable domains 100 %\noperator 71 point 2\n");
}

TEST(Transaction, InnerWorkFindsTheOuterOne) {
  EXPECT_EQ(ZavTransaction::TrueSearch(ZavTransaction::Run), nullptr);
  // The second transaction is newer but has another identifier, so the search must pass over it.
  ZavTransaction outer(ZavTransaction::Run), other(1);
  ZavTransaction* found = ZavTransaction::TrueSearch(ZavTransaction::Run);
  ASSERT_EQ(found, &outer);
  // The false is no refusal, since the mode is on afterwards.
  EXPECT_FALSE(found->SetNoInterruptMode(true));
  EXPECT_TRUE(outer.GetNoInterruptMode());
  EXPECT_TRUE(outer.LockProgressValue(4));
  EXPECT_FALSE(outer.LockProgressValue(5));
  // The lock belongs to 4, so a release by 5 changes nothing.
  outer.ReleaseProgressValue(5);
  int owner = 0;
  EXPECT_TRUE(outer.IsProgressValueLocked(owner));
  EXPECT_EQ(owner, 4);
}

}  // namespace
