/*
 * Makes sure that ZavMakeTemporaryFile replaces a link instead of following it, creates parent
 * folders and refuses a folder that everyone may write to.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "TemporaryFile.h"
#include "ZavTemporaryFile.h"

TEST(TemporaryFile, IsNeverWrittenThroughALinkNorIntoAFolderOfOthers) {
  const TemporaryFolder folder;
  const std::filesystem::path precious = folder / "precious", trace = folder / "trace", open = folder / "open";
  std::ofstream(precious) << "text";
  std::filesystem::create_symlink(precious, trace);
  ASSERT_TRUE(ZavMakeTemporaryFile(trace));
  std::ofstream(trace) << "something else";
  // Still the 4 bytes of "text": the later writing went to a new file.
  EXPECT_EQ(std::filesystem::file_size(precious), 4);
  EXPECT_TRUE(ZavMakeTemporaryFile(folder / "new/trace"));

  std::filesystem::create_directory(open);
  std::filesystem::permissions(open, std::filesystem::perms::all);
  EXPECT_FALSE(ZavMakeTemporaryFile(open / "trace"));
}
