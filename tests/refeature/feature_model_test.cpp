/*
 * Writes CAD feature trees to JSON, reads them back and checks that nothing is lost, then damages
 * the text to see how reading reacts. Profile() and Pad() build the inputs, Written() and Parse()
 * convert in either direction, and Replaced() changes one spot in valid text. Reading either
 * repairs, warns or throws, and the tests fix which of these happens for which damage. The last
 * two tests leave JSON aside and check the geometry that features derive from their profiles.
 */
#include <gtest/gtest.h>

#include "Geometry2D.h"
#include "QelCADEdgeFillet.h"
#include "QelCADExtrude.h"
#include "QelCADFeatureTree.h"
#include "QelCADRevolve.h"
#include "QelCADShell.h"
#include "QelCADSimpleSweep.h"
#include "QelCADSketch.h"
#include "QelCADSplit.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"

using testing::HasSubstr;
using testing::Pair;

namespace {

// One segment of every kind.
std::shared_ptr<QelCADSketch> Profile() {
  // Line, arc and spline join into a loop that starts and ends at (0, 0); the circle lies apart
  // from that chain. The values 1/3 and 1e-20 make the text carry a long fraction and a tiny
  // exponent.
  auto sketch = std::make_shared<QelCADSketch>(true, std::make_shared<QelCADPlane>());
  sketch->addSegment(std::make_shared<QelCADSketchLine>(Eigen::Vector2d(0, 0), Eigen::Vector2d(1, 1. / 3)));
  sketch->addSegment(
      std::make_shared<QelCADSketchArc>(Eigen::Vector2d(1, 1. / 3), Eigen::Vector2d(2, 2), Eigen::Vector2d(0, 3)));
  sketch->addSegment(std::make_shared<QelCADSketchSpline>(Points{{0, 3}, {-1, 1e-20}, {0, 0}}));
  sketch->addSegment(std::make_shared<QelCADSketchCircle>(Eigen::Vector2d(1, 1), 0.1, false));
  sketch->setAxis({0, 0}, {0, 1});
  return sketch;
}

std::shared_ptr<QelCADExtrude> Pad(double first = 10, double second = 2) {
  return std::make_shared<QelCADExtrude>(Profile(), true, Eigen::Vector3d(0, 0, 1), first, false, second);
}

QelCADFeatureTree Parse(const std::string& text) {
  ZavJexJsonParser document;
  // This check does not stop the function, so the tree is still built after a failed parse. The
  // message is cut because some documents here are very long.
  EXPECT_TRUE(SUCCEEDED(document.Parse(text))) << text.substr(0, 200);
  return QelCADFeatureTree(document);
}

std::string Written(const QelCADFeatureTree& tree) {
  return tree.exportToJson().ToString();
}

// What reading the text throws.
std::string ErrorOf(const std::string& text) {
  // Other kinds of exception are not caught and fail the calling test.
  try {
    Parse(text);
  } catch (const std::runtime_error& error) {
    return error.what();
  }
  return "no error";
}

std::string Replaced(std::string text, const std::string& from, const std::string& to) {
  // Only the first match is replaced, so the order of features in the text decides which one is
  // hit. A missing match fails the test instead of letting it pass on unchanged text.
  const std::size_t at = text.find(from);
  EXPECT_NE(at, std::string::npos) << from;
  return at == std::string::npos ? text : text.replace(at, from.size(), to);
}

}  // namespace

TEST(FeatureTree, ReadsBackWhatItWrote) {
  QelCADFeatureTree tree;
  auto pad = Pad();
  pad->setIsDrafted(true);
  pad->setDraftAngle(0.1);
  pad->setNeutralFacePoint({1, 2, 3});
  tree.addProfileSurfaceFeature(pad);
  auto shaft = std::make_shared<QelCADRevolve>(Profile(), true, 90, 30);
  shaft->setAxis({1, 0, 0}, {0, 1, 0});
  shaft->setRemoveVolume(true);
  shaft->setLimitingFeature(pad, QelCADProfileSurface::UpToSurface, true, 0.5);
  shaft->setLimitingFeaturePoint({7, 8, 9}, true);
  // The flag picks the end: true for the first, false for the second. The two ends get different
  // modes and offsets, so mixing them up in reading would change the text.
  shaft->setLimitingModeAndOffset(QelCADProfileSurface::ProfileSupport, false, 1.5);
  tree.addProfileSurfaceFeature(shaft);
  tree.addProfileSurfaceFeature(std::make_shared<QelCADSimpleSweep>(Profile(), Profile(), false));
  tree.addOther3DFeature(std::make_shared<QelCADSplit>(Pad(), true));
  // The second list is empty and has to survive as an empty list.
  tree.addOther3DFeature(std::make_shared<QelCADEdgeFillet>(QelCADEdgeFillet::PointLists{{{1, 2, 3}}, {}}, 5));
  tree.addOther3DFeature(std::make_shared<QelCADShell>(QelCADShell::PointLists{{{1, 2, 3}, {4, 5, 6}}}, 0.7));
  // This split takes place 6 in the tree and limits the next pad, so a reference must also work
  // for a feature that is no profile surface.
  tree.addOther3DFeature(std::make_shared<QelCADSplit>(Pad(), true));
  auto upToSplit = Pad();
  upToSplit->setLimitingFeature(tree.getFeatures().back(), QelCADProfileSurface::UpToSurface, true, 0);
  tree.addProfileSurfaceFeature(upToSplit);

  const std::string text = Written(tree);
  // Pad() passes 10 and then 2, but the text holds 2 first.
  EXPECT_THAT(text, HasSubstr("\"height limits\":[2.0,10.0]"));
  const QelCADFeatureTree read = Parse(text);
  // Equal texts cover all that is written, but not a value that is missing from both. The checks
  // below therefore look at the objects themselves.
  EXPECT_EQ(Written(read), text);
  EXPECT_EQ(read.getProfileSurfaceFeatures().size(), 4u);
  // Compares pointers: the limit has to be the pad in the tree that was read, not a second pad
  // with equal values.
  EXPECT_EQ(read.getProfileSurfaceFeatures().at(1)->getLimitingFeatures().first, read.getFeatures()[0]);
  EXPECT_TRUE(dynamic_cast<QelCADSplit&>(*read.getFeatures()[3]).getSideToKeep());
  EXPECT_EQ(dynamic_cast<QelCADEdgeFillet&>(*read.getFeatures()[4]).getRadius(), 5);
}

TEST(FeatureTree, ReadsFlagsInAllTheirForms) {
  QelCADFeatureTree tree;
  tree.addProfileSurfaceFeature(Pad());
  const std::string text = Written(tree);
  const auto read = [&](const std::string& from, const std::string& to) {
    return Parse(Replaced(text, from, to)).getProfileSurfaceFeatures().at(0);
  };
  EXPECT_TRUE(read("\"solid\":1", "\"solid\":\"true\"")->isSolid());
  // The two flags differ in strictness: upper case is not true for the solid flag, but it is for
  // the remove volume flag below.
  EXPECT_FALSE(read("\"solid\":1", "\"solid\":\"TRUE\"")->isSolid());
  EXPECT_TRUE(read("\"remove volume\":0", "\"remove volume\":\"TRUE\"")->getRemoveVolume());
  EXPECT_FALSE(read("\"remove volume\":0", "\"remove volume\":\"yes\"")->getRemoveVolume());
  for (const char* flags : {"[1,0]", "[true,false]", "[\"true\",\"false\"]"})
    EXPECT_EQ(read("\"up-To-Surface\":[0,0]", std::string("\"up-To-Surface\":") + flags)->getUpToSurfaceModes(),
              std::pair(true, false))
        << flags;
  // A list of the wrong length is no error and leaves both modes false, whereas text in place of a
  // list throws, as the next test shows.
  for (const char* flags : {"[1,0,1]", "[]"})
    EXPECT_EQ(read("\"up-To-Surface\":[0,0]", std::string("\"up-To-Surface\":") + flags)->getUpToSurfaceModes(),
              std::pair(false, false))
        << flags;

  // A missing keyword only prints a warning, so the output must be captured before reading starts.
  testing::internal::CaptureStdout();
  read("\"first limit offset\"", "\"no offset\"");
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "importFromJson - warning: json is missing keyword \"first limit offset\". "
            "Imported profile surface feature is incomplete.\n");
}

TEST(FeatureTree, RefusesDamagedDocumentsAndStaysAsItWas) {
  QelCADFeatureTree tree;
  tree.addProfileSurfaceFeature(Pad());
  tree.addProfileSurfaceFeature(std::make_shared<QelCADRevolve>(Profile(), true, 90, 30));
  tree.addOther3DFeature(std::make_shared<QelCADSplit>(Pad()));
  const std::string text = Written(tree);
  // Each case swaps one piece of the text and names part of the expected message. Where an object
  // is replaced, as in 7,"rest":{, its old content moves under an unused key so that the brackets
  // still match. The last case announces two billion spline points where three are given.
  const struct {
    const char *from, *to, *error;
  } cases[] = {
      {"\"main\"", "\"other\"", "QelCADFeatureTree : main could not be read from JSON."},
      {"\"type\":\"revolve\"", "\"type\":\"shell\"", "Feature type not known."},
      {"\"type\":\"revolve\"", "\"type\":7", "Feature type not known."},
      {"\"type\":\"extrude\"},\"sideToKeep\"", "\"type\":\"split\"},\"sideToKeep\"", "Feature is not handled."},
      {"\"split surface\":{", "\"split surface\":7,\"rest\":{", "QelCADSplit : split surface could not be read"},
      {"\"solid\":1", "\"solid\":[]", "QelCADFeature_3D : solid could not be read"},
      {"\"profile\":{", "\"profile\":[],\"rest\":{", "QelCADProfileSurface : profile could not be read"},
      {"\"up-To-Surface\":[0,0]", "\"up-To-Surface\":\"no\"", "QelCADProfileSurface : up-To-Surface could not be read"},
      {"\"second limit offset\":0.0", "\"second limit offset\":{}", "second limit offset could not be read"},
      {"\"height limits\":[2.0,10.0]", "\"height limits\":[2.0]", "QelCADExtrude : height limits could not be read"},
      {"\"angle limits\":[30.0,90.0]", "\"angle limits\":[30.0,null]",
       "QelCADRevolve : angle limits could not be read"},
      {"\"center\":[0.0,0.0,0.0]", "\"center\":[0.0,0.0]", "QelCADPlane : center could not be read"},
      {"\"axis\":{", "\"axis\":1,\"rest\":{", "QelCADSketch : axis could not be read"},
      {"\"segments\":[", "\"segments\":[{\"type\":\"Line\"},", "QelCADSketch : segments could not be read"},
      {"\"start point\":[0.0,0.0]", "\"start point\":[]", "QelCADSketchLine : start point could not be read"},
      {"\"mid point\":[2.0,2.0]", "\"mid point\":[\"2.0\",2.0]", "QelCADSketchArc : mid point could not be read"},
      {"\"radius\":0.1", "\"radius\":\"0.1\"", "QelCADSketchCircle : radius could not be read"},
      {"\"Number of 2D Points\":3", "\"Number of 2D Points\":2000000000",
       "QelCADSketchSpline : points could not be read"},
  };
  for (const auto& [from, to, error] : cases) {
    ZavJexJsonParser document;
    // The damaged text must still be valid JSON, otherwise the failure would come from the parser
    // and not from reading the features.
    ASSERT_TRUE(SUCCEEDED(document.Parse(Replaced(text, from, to)))) << to;
    try {
      tree.importFromJson(document);
      ADD_FAILURE() << "read " << to;
    } catch (const std::runtime_error& thrown) {
      EXPECT_THAT(thrown.what(),
                  testing::MatchesRegex("(importFromJson|getCADProfileSurfaceFromJson) in .*:[0-9]+\nERROR: .*\n"));
      EXPECT_THAT(thrown.what(), HasSubstr(error));
    }
    // One tree serves all cases, so a failed import must leave its three features in place for the
    // next one.
    EXPECT_EQ(tree.getFeatures().size(), 3u);
  }
}

TEST(FeatureTree, SurvivesDeepDocuments) {
  const auto nested = [](int levels) {
    // Two levels give {"main":[{"type":"split","split surface":{"type":"split","split
    // surface":1}}]}.
    std::string text = "{\"main\":[";
    for (int i = 0; i < levels; ++i) text += "{\"type\":\"split\",\"split surface\":";
    return text + "1" + std::string(levels, '}') + "]}";
  };
  // The parser accepts 400 levels, and reading then refuses a split as the surface of a split. A
  // million levels must already fail in the parser, with a result code and not a crash.
  EXPECT_THAT(ErrorOf(nested(400)), HasSubstr("Feature is not handled."));
  ZavJexJsonParser document;
  EXPECT_TRUE(FAILED(document.Parse(nested(1000000))));
}

// Every feature is limited twice by the one before it.
TEST(FeatureTree, WritesLongChainsOfLimitsInLittleText) {
  // If each limit were written out in full, the text would double with every pad, giving 2^99
  // copies of the first one. The size bound shows that limits are written in a shorter form.
  QelCADFeatureTree tree;
  for (int i = 0; i < 100; ++i) {
    auto pad = std::make_shared<QelCADExtrude>(std::make_shared<QelCADSketch>(), true, false);
    for (const bool first : {true, false})
      if (i > 0) pad->setLimitingFeature(tree.getFeatures().back(), QelCADProfileSurface::UpToSurface, first, 0);
    tree.addProfileSurfaceFeature(pad);
  }
  const std::string text = Written(tree);
  EXPECT_LT(text.size(), 200'000u);
  testing::internal::CaptureStdout();
  // Reading ties the limits to the features of the new tree and prints a line for it. Numbers
  // start at 0, so the last of the 100 pads is #99.
  EXPECT_EQ(Written(Parse(text)), text);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("\nlimiting features have been modified for feature #99 to point to feature #98\n"));
}

TEST(Features, KnowTheirCornerPoint) {
  auto square = std::make_shared<QelCADSketch>(false, std::make_shared<QelCADPlane>());
  square->addSegment(std::make_shared<QelCADSketchLine>(Eigen::Vector2d(1, 0), Eigen::Vector2d(1, 2)));
  // The point is the middle of the segment, (1, 1), raised to the first height, 10.
  EXPECT_THAT(QelCADExtrude(square, true, {0, 0, 1}, 10, false, 2).pickCornerPointAndNormal(),
              Pair(At(1, 1, 10), At(1, 0, 0)));
  // A quarter turn about z carries the segment's start (1, 0, 0) to (0, 1, 0), and its normal
  // turns along with it.
  EXPECT_THAT(QelCADRevolve(square, true, 90, 0).pickCornerPointAndNormal(), Pair(At(0, 1, 0), At(0, 1, 0)));
  EXPECT_THAT(QelCADSimpleSweep(square, square, true).pickCornerPointAndNormal(), Pair(At(1, 0, 0), At(1, 0, 0)));
}

TEST(Features, PutTheirProfileIntoPlace) {
  const auto expectPlane = [](const QelCADSketch& sketch, const QelCADPlane& expected) {
    const auto [center, first, second] = sketch.getPlane()->getPlaneParameters();
    const auto [expectedCenter, expectedFirst, expectedSecond] = expected.getPlaneParameters();
    EXPECT_TRUE(IsNear(center, expectedCenter) && IsNear(first, expectedFirst) && IsNear(second, expectedSecond));
  };
  auto sketch = std::make_shared<QelCADSketch>();
  QelCADExtrude pad(sketch, true, {0, 0, 1}, 1, false, 0);
  pad.buildOrthogonalProjectionPlane({1, 2, 3});
  expectPlane(*sketch, {{1, 2, 3}, {1, 0, 0}, {0, 1, 0}});
  pad.setExtrudeDirection({1, 0, 0});
  pad.buildOrthogonalProjectionPlane({1, 2, 3});
  // The cross product of the two axes, (0, -1, 0) and (0, 0, -1), is again the extrude direction
  // (1, 0, 0).
  expectPlane(*sketch, {{1, 2, 3}, {0, -1, 0}, {0, 0, -1}});
  QelCADRevolve shaft(sketch, true);
  shaft.setAxis({4, 0, 0}, {0, 0, 1});
  // The sketch still has the pad's plane, which is replaced by one through the axis point whose
  // second direction runs along the axis.
  shaft.buildPlaneContainingAxis();
  expectPlane(*sketch, {{4, 0, 0}, {1, 0, 0}, {0, 0, 1}});
}
