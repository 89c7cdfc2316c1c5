/*
 * Checks how errors are caught, carried and raised again, and that message keys found in the
 * sources have a sentence. Guards run a callable and keep what it throws for a later rethrow; the
 * loop manager does the same over many runs and raises at the end.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>

#include "HoxTkCompatCtx.h"
#include "ZavMessageCatalogue.h"
#include "ZavReturnManager.h"

TEST(Errors, KeepClassKeyAndNumberOnTheirWayThroughGuards) {
  HoxTkCompatCtx inner, outer;
  // The result of Run tells that an error was caught; it is then kept until Rethrow hands it to
  // the outer guard.
  EXPECT_FALSE(inner.Run([] { throw ZavHoxInputError("TopOpInDirectEditEraseOpe_ERR_8805"); }));
  EXPECT_FALSE(outer.Run([&] { inner.Rethrow(); }));
  EXPECT_TRUE(outer.GetError()->IsAKindOf("ZavHoxInputError"));
  EXPECT_EQ(outer.GetError()->GetKey(), "TopOpInDirectEditEraseOpe_ERR_8805");
  EXPECT_EQ(outer.GetError()->GetNumber(), 8805);
  EXPECT_NO_THROW(inner.Rethrow());  // handed on already
  // An exception of a foreign type passes through the guard uncaught.
  EXPECT_THROW(outer.Run([] { throw 7; }), int);
}

TEST(Errors, TellWhereTheyWereRaised) {
  const auto error = ZavfynCreateInternalOperatorError("/some/where/ZavThing.cpp", 12, "RiloThing");
  EXPECT_STREQ(error->what(), "InternalOperator RiloThing (ZavThing:12)");
  EXPECT_FALSE(error->IsInterruption());
  EXPECT_TRUE(ZavfynCreateInterruptError()->IsInterruption());
}

TEST(Errors, LoopGoesOnAndRaisesItsFirstErrorAtTheEnd) {
  ZavReturnManager manager;
  int done = 0;
  for (int i = 1; i <= 4; ++i)
    manager.Run([&] {
      // Items 2 and 4 fail, 1 and 3 are counted; a failure must not end the loop.
      if (i % 2 == 0) throw ZavError("Item", "ZavTopologicalOperators", i);
      ++done;
    });
  EXPECT_EQ(done, 2);
  try {
    manager.Return();
    FAIL() << "no error raised";
  } catch (const ZavError& error) {
    EXPECT_EQ(error.GetNumber(), 2);
  }
}

// Looks through the sources themselves, so that a new key cannot be forgotten.
TEST(MessageCatalogue, EveryKeyHasASentence) {
  const char* sources = std::getenv("PLENARIX_SOURCES");
  if (!sources) GTEST_SKIP() << "only ctest tells where the sources are";
  const std::regex quoted("\"(\\w+_(?:ERR|WNG)_\\d+|TopOpInt\\w+)\"");
  int found = 0;
  for (const char* part : {"/platform", "/Plenarix"})
    for (const auto& file : std::filesystem::recursive_directory_iterator(std::string(sources) + part)) {
      if (file.path().extension() != ".cpp" && file.path().extension() != ".h") continue;
      std::stringstream text;
      text << std::ifstream(file.path()).rdbuf();
      const std::string all = text.str();
      // A key without a sentence comes back as its own text, which is what the comparison detects.
      for (std::sregex_iterator key(all.begin(), all.end(), quoted), end; key != end; ++key, ++found)
        EXPECT_NE(ZavMessageText(ZavError((*key)[1])), (*key)[1]) << file.path();
    }
  // Fails if the search came up nearly empty, as with a wrong folder or pattern.
  EXPECT_GT(found, 50);
}
