/*
 * Pins the exact text of an error message, line breaks included.
 */
#include <gtest/gtest.h>

#include "QelErrorMessage.h"

TEST(ErrorMessage, TellsWhereAndWhatOnTwoLines) {
  EXPECT_EQ(formatErrorMessage("no plane", "project", "a/b.cpp", 17), "project in a/b.cpp:17\nERROR: no plane\n");
}
