/*
 * Checks that a loose chain of segments becomes one closed wire in a geometry factory, and that a
 * sketch read from JSON can rest on such a wire. The first test compares area, length and sense of
 * turning with values worked out by hand, the second feeds chains that give no wire, and the last
 * runs in a child process and matches what it prints. Counting the bodies in the factory shows
 * what a call leaves behind.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <iostream>
#include <numbers>

#include "Geometry2D.h"
#include "QelCADSketch.h"
#include "QelCADSketchBRep.h"
#include "QelWireProfile.h"
#include "Solids.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"

using std::numbers::pi;

namespace {

template <class... Segments>
QelCADSketchSegment::SegmentList Chain(const Segments&... segments) {
  return {segments.clone()...};
}

const Eigen::Vector2d a(0, 0), b(40, 0), c(40, 20), d(0, 20);
const QelCADSketchLine ab(a, b), bc(b, c), cd(c, d), da(d, a), ad(a, d), cb(c, b), dc(d, c), ba(b, a);

int CountBodies(const ZavGeoFactory& factory) {
  ZavListPtr<ZavBody> bodies;
  factory.GetBodies(bodies);
  return bodies.Size();
}

}  // namespace

TEST(WireProfile, RunsTheWayTheSegmentsDo) {
  const struct {
    const char* what;
    QelCADSketchSegment::SegmentList segments;
    double area, length;
  } cases[] = {
      {"rectangle", Chain(ab, bc, cd, da), 800, 120},
      {"clockwise rectangle", Chain(ad, dc, cb, ba), -800, 120},
      {"with a side drawn backwards", Chain(ab, bc, dc, da), 800, 120},
      {"arc and chord", Chain(ab, QelCADSketchArc(b, {20, 20}, a)), 200 * pi, 40 + 20 * pi},
      {"clockwise arc", Chain(QelCADSketchArc(a, {20, 20}, b), ba), -200 * pi, 40 + 20 * pi},
      {"circle", Chain(QelCADSketchCircle({5, 5}, 10, true)), 100 * pi, 20 * pi},
      {"clockwise circle", Chain(QelCADSketchCircle({5, 5}, 10, false)), -100 * pi, 20 * pi},
      {"L, its center next to an inner side",
       Chain(ab, QelCADSketchLine(b, {40, 5}), QelCADSketchLine({40, 5}, {5, 5}), QelCADSketchLine({5, 5}, {5, 20}),
             QelCADSketchLine({5, 20}, d), da),
       275, 120},
  };
  for (const auto& [what, segments, area, length] : cases) {
    Scene scene;
    auto plane =
        std::make_shared<QelCADPlane>(Eigen::Vector3d(0, 0, 7), Eigen::Vector3d(0, 1, 0), Eigen::Vector3d(0, 0, 1));
    const auto profile = QelBuildWireProfile(segments, plane, scene.factory, scene.topData, nullptr);
    ASSERT_TRUE(profile) << what;
    const Points points = profile->getPoints();
    // The line from the last point to the first closes the polygon. Points on an arc are joined by
    // chords, hence the margin of one percent.
    EXPECT_NEAR(AreaUnder(QelCADSketchLine(points.back(), points.front())) + AreaUnder(QelCADSketchSpline(points)),
                area, std::abs(area) / 100)
        << what;
    EXPECT_NEAR(profile->getLength(), length, 1e-6) << what;
    // Points are measured from an origin of the profile's own, and a full turn around it shows
    // that it lies inside. For the L the centroid would not do: at about (15.2, 5.2) it is just
    // beyond the inner side at y = 5.
    EXPECT_NEAR(profile->computeAngleFromPoint({0, 0}), area > 0 ? 2 * pi : -2 * pi, 1e-6)
        << what << ": its origin lies inside";
    EXPECT_EQ(CountBodies(scene.factory), 1) << what;
  }
}

TEST(WireProfile, NeedsOneClosedChain) {
  Scene scene;
  const auto build = [&](const QelCADSketchSegment::SegmentList& segments) {
    return QelBuildWireProfile(segments, std::make_shared<QelCADPlane>(), scene.factory, scene.topData, nullptr);
  };
  // A connected chain that stays open gives null; a gap, a segment without length and an empty
  // list throw.
  EXPECT_FALSE(build(Chain(ab, bc, cd)));
  EXPECT_THROW(build(Chain(ab, cd)), std::runtime_error);
  EXPECT_THROW(build(Chain(ab, QelCADSketchLine(b, b))), std::runtime_error);
  EXPECT_THROW(build({}), std::runtime_error);
  EXPECT_EQ(CountBodies(scene.factory), 0);
}

// The switch is read when the library is loaded, so this needs a process of its own.
TEST(WireProfile, IsWhatSketchesReadWhenAsked) {
  // This style starts the test program anew for the child, which then loads the library with the
  // variable already set.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  setenv("K3R_R7Q_ProfileZavWire", "", 1);
  const auto read = [] {
    QelCADSketch square(true, std::make_shared<QelCADPlane>());
    square.setSegments(Chain(ab, bc, cd, da));
    ZavJexJsonParser json;
    json.Parse(square.exportToJson().ToString());
    try {
      // No factory exists yet, so reading throws. After the call below, the same JSON gives a
      // single segment, 2 * (40 + 20) = 120 long.
      QelCADSketch lost(json);
    } catch (const std::runtime_error& error) {
      std::cerr << error.what();
    }
    QelCADSketch::CreateOrGetFactory();
    const QelCADSketch sketch(json);
    std::cerr << sketch.getSegments().size() << " segment of length " << sketch.getLength();
    // The JSON names no orientation, and reading it replaces the true given to the constructor.
    json.Parse(R"({"type": "circle", "origin": [0, 0], "radius": 5})");
    QelCADSketchCircle circle({0, 0}, 1, true);
    circle.importFromJson(json);
    std::cerr << (circle.getOuterOtientation() ? "" : ", clockwise circle");
    std::_Exit(0);
  };
  // The + belongs to the pattern and stands for one or more line breaks after the message.
  EXPECT_EXIT(read(), testing::ExitedWithCode(0),
              "ZavGeoFactory couldn't be instantiated.\n+1 segment of length 120, clockwise circle");
  unsetenv("K3R_R7Q_ProfileZavWire");
}
