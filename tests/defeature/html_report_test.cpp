/*
 * Writes the report page of one test several times and counts the runs it holds. The page grows
 * while the scenario number rises from call to call; a number no higher than the last one starts
 * it anew, so the order of the calls matters.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "ZavfynDftrHtmlReport.h"

TEST(HtmlReport, GrowsWithEveryScenarioOfATest) {
  // The final dot of output gives way to _Report.html.
  const std::string output = testing::TempDir() + "defeature_html.",
                    file = testing::TempDir() + "defeature_html_Report.html";
  ZavDefeatureRunCounts counts, expected;
  counts.NbHoles = expected.NbHoles = 4;
  counts.NbRemovedHoles = 1, expected.NbRemovedHoles = 2;
  const auto write = [&](int scenario) {
    EXPECT_TRUE(ZavfynDftrHtmlReport::Write({output, "plate", scenario, "", ""}, counts, &expected));
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
  };
  const auto runsIn = [](const std::string& page) {
    int runs = 0;
    for (std::size_t at = page.find("TEST CASE END"); at != std::string::npos; at = page.find("TEST CASE END", at + 1))
      ++runs;
    return runs;
  };
  EXPECT_THAT(write(1),
              testing::HasSubstr("<td id=valuesREG>1</td>\n        <td>4</td>\n        <td id=valuesREG>25%</td>"));
  EXPECT_EQ(runsIn(write(2)), 2);
  EXPECT_EQ(runsIn(write(3)), 3);
  EXPECT_EQ(runsIn(write(3)), 1) << "of an earlier test";
  EXPECT_EQ(runsIn(write(1)), 1);
  std::filesystem::remove(file);
  // The page has just been removed, so a file found afterwards could only come from this call
  // without a name.
  EXPECT_FALSE(ZavfynDftrHtmlReport::Write({output, "", 1, "", ""}, counts, nullptr));
  EXPECT_FALSE(std::filesystem::exists(file));
}
