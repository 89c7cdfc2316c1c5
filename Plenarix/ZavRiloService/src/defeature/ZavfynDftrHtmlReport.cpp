/*
 * Writes the outcome of a defeature run as a table in an HTML page that several scenarios of one
 * test share. Write loads what earlier scenarios left, cuts it before the closing part, adds its
 * own section and closes the page again. The strings it writes at the end are therefore also what
 * ReadEarlierRuns looks for in the next run. With reference counts, the table shows them first,
 * and the result rows are coloured by comparison with them.
 */
#include "ZavfynDftrHtmlReport.h"

#include <ctime>
#include <fstream>
#include <iomanip>
#include <sstream>

#include "ZavfynDefeatureContext.h"

using Counts = ZavDefeatureRunCounts;
using Test = ZavHoxIsUnderXJW::Test;

namespace {

constexpr const char* Head = R"(<!DOCTYPE html>
<html>
  <head>
    <style type=text/css>
    body        {background-color: #F9F9F9;}
    #firstRow   {text-align: left; color: white; background-color: #005685;}
    #statsType  {text-align: left; color: black; background-color: #D1D4D4;}
    th          {text-align: left;}
    td          {text-align: right;}
    th,td       {border: 1px solid black; padding: 4}
    #separator  {text-align: left; margin-left: 0; width: 50%;}
    #valuesPROG {text-align: right; background-color: #89FF91;}
    #valuesREG  {text-align: right; background-color: #FF898C;}
    #valuesDIFF {text-align: right; background-color: #F7AC08;}
    </style>
    <title>Defeature operator - Result Report</title>
  </head>
  <!-- BODY START -->
  <body>
    <h1>Defeature operator - Result Report</h1>
)";
constexpr const char* TableHead = R"(    <table>
      <tr id=firstRow>
        <td><b>FEATURE TYPE</b></td>
        <td><b>REMOVED</b></td>
        <td><b>SELECT</b></td>
        <td><b>%</b></td>
        <td><b>COMMENT</b></td>
      </tr>
)";
// Written at the end of the page and searched for by the next scenario, which cuts the page here
// to go on. If the text changes, a page written before is not cut, and new sections land behind
// its closing tags.
constexpr const char* BodyEnd = "  <!-- BODY END -->";

// Pointers to members let one row read the same pair of counters from the result and from the
// reference.
struct Row {
  const char* label;
  int Counts::*removed;
  int Counts::*all;
};
// The first row differs from the others: its first counter holds the faces that stayed, which
// RemovedOf turns into those that went.
constexpr Row Rows[] = {{"DEFEATURED FACES", &Counts::NbUnremovableFaces, &Counts::NbPropagatedFaces},
                        {"FILLET RIBBONS", &Counts::NbRemovedFilletRibbons, &Counts::NbFilletRibbons},
                        {"FILLET FACES", &Counts::NbRemovedFilletFaces, &Counts::NbFilletFaces},
                        {"CHAMFER RIBBONS", &Counts::NbRemovedChamferRibbons, &Counts::NbChamferRibbons},
                        {"CHAMFER FACES", &Counts::NbRemovedChamferFaces, &Counts::NbChamferFaces},
                        {"HOLES", &Counts::NbRemovedHoles, &Counts::NbHoles},
                        {"LOGOS", &Counts::NbRemovedLogos, &Counts::NbLogos},
                        {"DRAFTS", &Counts::NbRemovedDrafts, &Counts::NbDrafts}};

// With 10 propagated faces of which 3 are unremovable, the first row gives 7; other rows give
// their counter as it is.
int RemovedOf(const Counts& counts, const Row& row) {
  const int count = counts.*row.removed;
  return row.removed == &Counts::NbUnremovableFaces ? counts.*row.all - count : count;
}

// Without a reference, the result is compared with itself, so no cell gets a colour. Otherwise
// number, total and ratio are judged separately: 8 of 10 against 9 of 12 is worse in number,
// differs in total, and is better in ratio, 80% against 75%.
void PutRows(std::ostream& page, const Counts& counts, const Counts* expected) {
  for (const Row& row : Rows) {
    const int all = counts.*row.all, removed = RemovedOf(counts, row);
    // Leaves out types that didn't occur, which also keeps the ratio below from dividing by zero.
    // A type that only the reference has thus appears in its band alone.
    if (all <= 0) continue;
    const int allBefore = expected ? expected->*row.all : -1;
    const int removedBefore = allBefore >= 0 ? RemovedOf(*expected, row) : removed;
    const double ratio = static_cast<double>(removed) / all;
    // A reference total of zero has no ratio to compare with, so the percentage stays neutral,
    // though the number removed can still count as better.
    const double change = allBefore > 0 ? ratio - static_cast<double>(removedBefore) / allBefore : 0;
    const auto verdict = [](double difference, const char* same, const char* worse, const char* better) {
      constexpr double Slack = ZavfynDefeatureContext::LengthTolerance;
      return difference < -Slack ? worse : difference > Slack ? better : same;
    };
    // Each string completes the opening cell tag, so it has to end with the bracket, as the
    // neutral one does.
    const char *worse = " id=valuesREG>", *better = " id=valuesPROG>";
    page << "      <tr>\n        <td><b>" << row.label << "</b></td>\n"
         << "        <td" << verdict(removed - removedBefore, ">", worse, better) << removed << "</td>\n"
         << "        <td" << (allBefore >= 0 && allBefore != all ? " id=valuesDIFF>" : ">") << all << "</td>\n"
         << "        <td" << verdict(change, ">", worse, better) << 100 * ratio << "%</td>\n"
         << "        <td" << verdict(change, ">", " id=valuesREG> < REFERENCE ", " id=valuesPROG> > REFERENCE ")
         << "</td>\n      </tr>\n";
  }
}

void PutBand(std::ostream& page, const char* title) {
  page << "      <tr id=statsType>\n        <td><b>" << title
       << "</b></td>\n        <td colspan=4></td>\n      </tr>\n";
}

// The page so far, when this run continues it. One that holds this scenario already is of an earlier test.
std::string ReadEarlierRuns(const std::string& fileName, int scenario) {
  if (scenario < 2) return {};
  std::stringstream text;
  // A file that can't be opened yields an empty text, and Write then begins a new page.
  text << std::ifstream(fileName).rdbuf();
  const std::string page = text.str(), marker = "TEST CASE END";
  int runs = 0;
  for (std::size_t at = page.find(marker); at != std::string::npos; at = page.find(marker, at + 1)) ++runs;
  // Scenario 3 continues a page with up to two finished cases; with three or more it starts
  // afresh.
  return runs >= scenario ? std::string() : page.substr(0, page.find(BodyEnd));
}

// Only a new page gets this part, so the date is that of the run that began it, not of the
// scenarios added later.
void PutHead(std::ostream& page, const Test& test) {
  page << Head << "    <h2>XJW Name: " << test.name << "</h2>\n    <hr>\n";
  if (!test.workspaceLog.empty()) page << "    <p>WORKSPACE LOG : <b>" << test.workspaceLog << "</b></p>\n";
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  page << "    <p>Date : <b>" << std::put_time(&local, "%Y-%m-%d %H:%M:%S") << "</b></p>\n    <hr>\n";
}

}  // namespace

bool ZavfynDftrHtmlReport::Write(const Test& test, const Counts& counts, const Counts* expected) {
  if (test.output.empty() || test.name.empty()) return false;
  std::string fileName = test.output + "html";
  // The name goes in before the last character of the output path, which is expected to be the
  // dot: "run." gives "run.html", then "run_Report.html".
  fileName.insert(test.output.size() - 1, "_Report");
  // Has to come before the stream below is opened, since opening it empties the file.
  const std::string earlier = ReadEarlierRuns(fileName, test.scenario);
  std::ofstream page(fileName);
  if (!page) return false;
  if (earlier.empty())
    PutHead(page, test);
  else
    page << earlier;
  page << "    <!-- TEST CASE START -->\n    <a name=" << test.name << "_" << test.scenario << "></a>\n"
       << "    <p><b>Test case : </b>" << (test.scenarioName.empty() ? test.name : test.scenarioName) << "</p>\n"
       << TableHead;
  if (expected) {
    PutBand(page, "REFERENCE");
    PutRows(page, *expected, nullptr);
  }
  PutBand(page, "RESULT");
  PutRows(page, counts, expected);
  // The end marker is what ReadEarlierRuns counts, so each section must write it exactly once.
  page << "    </table>\n    <hr id=separator>\n    <!-- TEST CASE END -->\n" << BodyEnd << "\n  </body>\n</html>\n";
  return page.good();
}
