/*
 * Checks what the loggers write: messages with their prefixes, and features and sketches exported
 * as OBJ text. The loggers keep their output, verbosity and folders in static state, so the
 * fixture points them at a string stream and a temporary folder before each test and puts them
 * back after it. Exports are read back as lines, then counted by their first character or searched
 * for exact text.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <sstream>
#include <thread>

#include "Geometry2D.h"
#include "QelCADExtrude.h"
#include "QelCADFeatureLogger.h"
#include "QelCADRevolve.h"
#include "QelCADShell.h"
#include "QelCADSketch.h"
#include "QelCADSketchLogger.h"
#include "QelCADSplit.h"
#include "TemporaryFile.h"
#include "VopLoggerInterface.h"

using testing::HasSubstr;
using testing::StartsWith;

namespace {

// A file that cannot be opened gives an empty list, which tests use to see that nothing was
// exported.
std::vector<std::string> LinesOf(const std::filesystem::path& path) {
  std::ifstream file(path);
  std::vector<std::string> lines;
  for (std::string line; std::getline(file, line);) lines.push_back(line);
  return lines;
}

long CountOf(const std::vector<std::string>& lines, char kind) {
  return std::count_if(lines.begin(), lines.end(), [&](const std::string& line) { return line.starts_with(kind); });
}

std::shared_ptr<QelCADSketch> UnitSquare() {
  const Eigen::Vector2d a(0, 0), b(1, 0), c(1, 1), d(0, 1);
  auto sketch = std::make_shared<QelCADSketch>(true, std::make_shared<QelCADPlane>());
  // The first pair sets the element type, so the others can be plain braces. Each line starts
  // where the one before it ended, and the last returns to a.
  for (const auto& [from, to] : {std::pair(a, b), {b, c}, {c, d}, {d, a}})
    sketch->addSegment(std::make_shared<QelCADSketchLine>(from, to));
  return sketch;
}

class Logging : public testing::Test {
 protected:
  void SetUp() override {
    VopLoggerInterface::setOutput(log);
    QelCADFeatureLogger::setOutputDirectory(folder / "features");
    QelCADSketchLogger::setOutputDirectory(folder / "sketches");
  }
  // Runs before the members are destroyed, so the static loggers no longer refer to log or folder
  // when those go.
  void TearDown() override {
    VopLoggerInterface::setOutput(std::cout);
    VopLoggerInterface::setVerbosity(-1);
    QelCADFeatureLogger::resetOutputDirectory();
    QelCADSketchLogger::resetOutputDirectory();
  }
  std::vector<std::string> Exported(const QelCADFeature_3D& feature) {
    QelCADFeatureLogger::exportToObj(feature, "f", 0);
    return LinesOf(folder / "features/feature_f.obj");
  }

  TemporaryFolder folder;
  std::ostringstream log;
};

}  // namespace

TEST_F(Logging, ShowsMessagesUpToTheVerbosity) {
  VopLoggerInterface::setVerbosity(1);
  // At verbosity 1, messages of level 1 and below are shown, negative levels included; level 2 is
  // dropped.
  VopLoggerInterface::log_info(1) << "a" << 1 << std::endl;
  VopLoggerInterface::log_error(2) << "hidden" << std::endl;
  VopLoggerInterface::log_warning(-5) << "b" << std::endl;
  EXPECT_EQ(log.str(), " INFO   - a1\nWARNING - b\n");
  EXPECT_FALSE(VopLoggerInterface::checkVerbosity(2));
  EXPECT_THROW(VopLoggerInterface::log(static_cast<VopLoggerInterface::LogLevel>(5), 0), std::out_of_range);
}

TEST_F(Logging, GathersMessagesInABuffer) {
  VopLoggerInterface::setOutput(folder / "late.txt");
  VopLoggerInterface::pushBuffer();
  VopLoggerInterface::log(0) << "kept" << std::endl;
  EXPECT_EQ(VopLoggerInterface::popBuffer(), "kept\n");
  // The buffer took the message, so nothing reached the file and it was never created.
  EXPECT_FALSE(std::filesystem::exists(folder / "late.txt"));
  EXPECT_EQ(log.str(), "");
}

TEST_F(Logging, MessagesWithoutAnEndAreNotLost) {
  VopLoggerInterface::log_info(0) << "first\n";
  VopLoggerInterface::log_error(0) << "second\n";
  // Without std::endl a message is held back until its thread begins another one, so only the
  // first has come out so far.
  EXPECT_EQ(log.str(), " INFO   - first\n") << "the next one has begun";
  // The end of a thread releases what it still held. This comes out ahead of "second", which the
  // main thread is still holding.
  std::thread([] { VopLoggerInterface::log(0) << "last words\n"; }).join();
  // A change of output first delivers the held message to the old one.
  VopLoggerInterface::setOutput(std::cout);
  EXPECT_EQ(log.str(), " INFO   - first\nlast words\n ERROR  - second\n");
}

TEST_F(Logging, KeepsTheMessagesOfThreadsApart) {
  constexpr int Threads = 4, Messages = 500;
  std::vector<std::thread> threads;
  for (int k = 0; k < Threads; ++k)
    threads.emplace_back([k] {
      // A buffer belongs to the thread that pushed it. Thread 0 therefore leaves no line in log,
      // while the others still write there.
      if (k == 0) VopLoggerInterface::pushBuffer();
      for (int i = 0; i < Messages; ++i) {
        VopLoggerInterface::log_info(0) << "thread " << k << " says " << i << std::endl;
        // Writes the shared verbosity while other threads read it; the value stays 0, so the next
        // message must stay hidden.
        VopLoggerInterface::setVerbosity(0);
        VopLoggerInterface::log_info(1) << "hidden" << std::endl;
      }
      if (k > 0) return;
      EXPECT_THAT(VopLoggerInterface::popBuffer(), StartsWith(" INFO   - thread 0 says 0\n"));
    });
  for (std::thread& thread : threads) thread.join();
  std::istringstream lines(log.str());
  std::vector<int> next(Threads, 0);
  for (std::string line; std::getline(lines, line);) {
    int k = -1, i = -1;
    // A line mixed from two messages would not match the pattern.
    ASSERT_EQ(std::sscanf(line.c_str(), " INFO   - thread %d says %d", &k, &i), 2) << line;
    // Threads may alternate, but the numbers of any one of them must rise by one from 0.
    EXPECT_EQ(i, next.at(k)++);
  }
  EXPECT_THAT(next, testing::ElementsAre(0, Messages, Messages, Messages));
}

TEST_F(Logging, OpensItsFileWithTheFirstMessage) {
  VopLoggerInterface::setVerbosity(0);
  VopLoggerInterface::setOutput(folder / "log.txt");
  VopLoggerInterface::log(1) << "hidden" << std::endl;
  // Neither choosing a path nor a hidden message creates the file.
  EXPECT_FALSE(std::filesystem::exists(folder / "log.txt"));
  VopLoggerInterface::log_debug(0) << "shown" << std::endl;
  EXPECT_EQ(LinesOf(folder / "log.txt"), std::vector<std::string>{" DEBUG  - shown"});

  testing::internal::CaptureStderr();
  // The folder does not exist, so the file cannot be opened; the path and the message must go to
  // standard error instead.
  VopLoggerInterface::setOutput(folder / "missing/log.txt");
  VopLoggerInterface::log(0) << "not lost" << std::endl;
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              testing::AllOf(HasSubstr("missing/log.txt"), HasSubstr("not lost\n")));
}

TEST_F(Logging, ExtrusionsBecomeJoinedCopiesOfTheProfile) {
  // The profile has four lines with two ends each, so 8 points a copy: two heights give 16, a
  // second limit 24, and no height at all just 8.
  const struct {
    double first, second;
    long vertices;
    const char* quadrilateral;
  } cases[] = {{10, 0, 16, "f 1 2 10 9"}, {10, 2, 24, "f 9 10 18 17"}, {0, 0, 8, "f 1 2 2 1"}};
  for (const auto& test : cases) {
    const auto lines = Exported(QelCADExtrude(UnitSquare(), true, {0, 0, 1}, test.first, false, test.second));
    EXPECT_EQ(lines.front(), "v 0 0 0   0 255   0");
    EXPECT_EQ(CountOf(lines, 'v'), test.vertices);
    // Eight points in a row have seven neighbouring pairs, each giving one quadrilateral between
    // two copies. With three copies the second and third are joined, as in 9 10 18 17.
    EXPECT_EQ(CountOf(lines, 'f'), 7);
    EXPECT_THAT(lines, testing::Contains(test.quadrilateral));
  }
  EXPECT_THAT(log.str(),
              HasSubstr(" INFO   - feature was exported to \"" + folder / "features/feature_f.obj" + "\"\n"));
}

TEST_F(Logging, RevolutionsBecomeSteps) {
  const auto profile = std::make_shared<QelCADSketch>();
  profile->addSegment(std::make_shared<QelCADSketchLine>(Eigen::Vector2d(1, 0), Eigen::Vector2d(1, 1)));
  QelCADRevolve revolve(profile, true, 90, 0);
  revolve.buildPlaneContainingAxis();
  for (const auto& [angle, last] : {std::pair(90, " 1 0 "), {-90, " -1 0 "}}) {
    revolve.setRevolveAngles(angle, 0);
    const auto lines = Exported(revolve);
    // Fifteen copies of a line with two ends.
    EXPECT_EQ(CountOf(lines, 'v'), 15 * 2);
    EXPECT_EQ(CountOf(lines, 'f'), 13);
    // The iterator runs backwards, so + 2 goes two lines up from the last 'l' line, to a vertex of
    // the last copy. Its sign shows which way the profile was turned.
    const auto lastCopy =
        std::find_if(lines.rbegin(), lines.rend(), [](const std::string& line) { return line[0] == 'l'; }) + 2;
    EXPECT_THAT(*lastCopy, HasSubstr(last)) << angle;
  }
}

TEST_F(Logging, SketchesShowWhatIsReal) {
  QelCADSketch sketch;
  sketch.addSegment(std::make_shared<QelCADSketchLine>(Eigen::Vector2d(0, 0), Eigen::Vector2d(1, 0)));
  sketch.addSegment(
      std::make_shared<QelCADSketchArc>(Eigen::Vector2d(1, 0), Eigen::Vector2d(0, 1), Eigen::Vector2d(-1, 0)));
  sketch.addSegment(std::make_shared<QelCADSketchCircle>(Eigen::Vector2d(0, 0), 2, true));
  QelCADSketchLogger::exportToObj(sketch, -1, 0);
  // The same sketch again gets the next number instead of replacing the first file.
  QelCADSketchLogger::exportToObj(sketch, -1, 0);
  const auto lines = LinesOf(folder / "sketches/sketch_2.obj");
  EXPECT_EQ(lines, LinesOf(folder / "sketches/sketch_1.obj"));
  // An open piece has one point more than it has lines: 2 and 1 for the line, 22 and 21 for the
  // arc, 51 and 50 for the circle. These counts also rule out that both files are merely missing.
  EXPECT_EQ(CountOf(lines, 'v'), 2 + 22 + 51);
  EXPECT_EQ(CountOf(lines, 'l'), 1 + 21 + 50);
  // The circle ends on its starting point, which is written twice.
  EXPECT_THAT(lines, testing::Contains("v 2 0 0 255   0   0").Times(2));
  // The arc starts with a point of its own, 3, although it continues from point 2.
  EXPECT_THAT(lines, testing::Contains("l 3 4"));
}

TEST_F(Logging, TellsWhatItCouldNotExport) {
  EXPECT_TRUE(Exported(QelCADShell({}, 1)).empty());
  EXPECT_EQ(log.str(), " ERROR  - exportToObj cannot export feature: not implemented\n");
  log.str("");
  // A folder in the place of the file makes opening it fail.
  std::filesystem::create_directories(folder / "features/feature_f.obj");
  Exported(QelCADSplit(std::make_shared<QelCADExtrude>(UnitSquare(), false, false)));
  EXPECT_THAT(log.str(), StartsWith(" ERROR  - feature could not be exported to "));
}
