/*
 * Checks sketches drawn in a plane, the planes that carry them into space and the factory they
 * share. Small builders make closed profiles whose area can be worked out by hand. The tests then
 * inflate, cut or reverse the segments and judge the outcome with two helpers, one summing signed
 * areas, the other comparing the end of a segment with the start of the next. Segments are reached
 * through pointers, so a const sketch can still have them changed.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "Geometry2D.h"
#include "QelCADSketch.h"
#include "QelCADSketchAxis.h"
#include "ZavGeoFactory.h"

using std::numbers::pi;
using testing::Pair;

namespace {

template <class... Segments>
QelCADSketch Closed(const Segments&... segments) {
  QelCADSketch sketch(true, std::make_shared<QelCADPlane>());
  (sketch.addSegment(segments.clone()), ...);
  return sketch;
}

// Runs counterclockwise from a to d, so its area is positive and a positive distance moves the
// sides outwards.
QelCADSketch Rectangle(double width, double height) {
  const Eigen::Vector2d a(0, 0), b(width, 0), c(width, height), d(0, height);
  return Closed(QelCADSketchLine(a, b), QelCADSketchLine(b, c), QelCADSketchLine(c, d), QelCADSketchLine(d, a));
}

// Two straight sides of the length, joined by half circles.
QelCADSketch Slot(double length, double radius) {
  return Closed(QelCADSketchLine({0, -radius}, {length, -radius}),
                QelCADSketchArc({length, -radius}, {length + radius, 0}, {length, radius}),
                QelCADSketchLine({length, radius}, {0, radius}),
                QelCADSketchArc({0, radius}, {-radius, 0}, {0, -radius}));
}

// The shares are signed: those outside the profile cancel out, and a clockwise run gives a
// negative sum. It is the enclosed area as long as the segments join up.
double Area(const QelCADSketch& sketch) {
  double area = 0;
  for (const auto& segment : sketch.getSegments()) area += AreaUnder(*segment);
  return area;
}

// The index wraps around, so the last segment is held against the first, and a circle against
// itself.
void ExpectClosed(const QelCADSketch& sketch) {
  const auto& segments = sketch.getSegments();
  for (std::size_t i = 0; i < segments.size(); ++i) {
    const Eigen::Vector2d next = segments[(i + 1) % segments.size()]->getStartPoint();
    EXPECT_THAT(segments[i]->getEndPoint(), At(next.x(), next.y())) << "after segment " << i;
  }
}

}  // namespace

TEST(Sketch, OffsetProfilesStayClosed) {
  const struct {
    QelCADSketch sketch;
    double distance, area;
  } cases[] = {{Rectangle(4, 2), 1, 6 * 4},
               {Rectangle(4, 2), -0.5, 3 * 1},
               {Slot(10, 2), 1, 10 * 6 + 9 * pi},
               {Slot(10, 2), -1, 10 * 2 + pi}};
  for (const auto& [sketch, distance, area] : cases) {
    const auto& segments = sketch.getSegments();
    for (const auto& segment : segments) segment->inflate(distance);
    // Inflating shifts the segments one by one and pulls their ends apart. Once all are shifted,
    // each corner is found anew where two neighbours meet, and both get it; otherwise the area
    // would be summed over gaps.
    for (std::size_t i = 0; i < segments.size(); ++i) {
      QelCADSketchSegment& next = *segments[(i + 1) % segments.size()];
      const auto [found, corner] = segments[i]->intersectWithSegment(next);
      ASSERT_TRUE(found) << "after segment " << i;
      segments[i]->setEndPoint(corner);
      next.setStartPoint(corner);
    }
    ExpectClosed(sketch);
    EXPECT_NEAR(Area(sketch), area, 1e-6);
  }
}

TEST(Sketch, SplitProfilesStayClosed) {
  const QelCADSketch circle = Closed(QelCADSketchCircle({3, 0}, 2, true));
  const QelCADSketch spline = Closed(QelCADSketchSpline({{0, 0}, {6, 0}, {6, 5}, {0, 5}, {0, 0}}));
  const struct {
    // The rectangle and the slot are temporaries. Bound to a reference in this braced list, they
    // live as long as the array.
    const QelCADSketch& sketch;
    double area;
  } cases[] = {{Rectangle(4, 2), 8}, {Slot(10, 2), 40 + 4 * pi}, {circle, 4 * pi}, {spline, 30}};
  for (const auto& [sketch, area] : cases) {
    QelCADSketch split(true, sketch.getPlane());
    for (const auto& segment : sketch.getSegments()) {
      Points cuts;
      // Segments are cut at their points closest to these three. For the lower side of the
      // rectangle (3, 1) gives (3, 0), which lies inside it, so the number of segments has to
      // grow.
      for (const Eigen::Vector2d& near : Points{{-9, 0.5}, {3, 1}, {20, -0.1}})
        cuts.push_back(segment->computeClosestPointAndNormalFromPoint(near).first);
      for (const auto& piece : segment->splitSegment(cuts)) split.addSegment(piece);
    }
    EXPECT_GT(split.getSegments().size(), sketch.getSegments().size());
    ExpectClosed(split);
    EXPECT_NEAR(Area(split), area, 1e-9);
    // Reversing has to swap the ends of the pieces as well as their order, or the profile would
    // fall apart.
    split.reverseProfile();
    ExpectClosed(split);
    EXPECT_NEAR(Area(split), -area, 1e-9);
  }
}

TEST(Sketch, CountsSharedPointsOnce) {
  // The first line ends at (4, 0), the second starts at (4, 2). With the second flag set they are
  // averaged to (4, 1); without it the start of the second stands for both.
  QelCADSketch triangle =
      Closed(QelCADSketchLine({0, 0}, {4, 0}), QelCADSketchLine({4, 2}, {0, 3}), QelCADSketchLine({0, 3}, {0, 0}));
  EXPECT_THAT(triangle.getAllSegmentPoints(true, true), AtPoints(Points{{0, 0}, {4, 1}, {0, 3}}));
  EXPECT_THAT(triangle.getAllSegmentPoints(true, false), AtPoints(Points{{0, 0}, {4, 2}, {0, 3}}));
  // Three segments have 6 ends. Open, and with shared ones counted once, that leaves 3 + 1 = 4.
  EXPECT_EQ(triangle.getNumberOfSegmentPoints(false), 6u);
  triangle.setClosed(false);
  EXPECT_EQ(triangle.getNumberOfSegmentPoints(true), 4u);

  const QelCADSketch square = Closed(QelCADSketchSpline({{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {-1, -1}}));
  EXPECT_THAT(square.computeBoundingSphere(true), Pair(At(0, 0), testing::DoubleNear(std::sqrt(2), 1e-9)));
  EXPECT_EQ(QelCADSketch().computeBoundingSphere(true).second, 0);
}

TEST(Sketch, OnlyClonesAreIndependent) {
  QelCADSketch sketch(false, std::make_shared<QelCADPlane>(Eigen::Vector3d(0, 0, 5), Eigen::Vector3d(0, 1, 0),
                                                           Eigen::Vector3d(0, 0, 1)));
  EXPECT_THROW(sketch.getStartPoint(), std::runtime_error);
  sketch.addSegment(std::make_shared<QelCADSketchLine>(Eigen::Vector2d(1, 2), Eigen::Vector2d(3, 2)));
  sketch.setAxis({0, 0}, {0, 2});
  // The start (1, 2) is 1 along y and 2 along z from the center (0, 0, 5), hence (0, 1, 7).
  EXPECT_THAT(sketch.pickStartingPointAndNormal(), Pair(At(0, 1, 7), At(0, 0, -1)));

  const QelCADSketch copy = sketch;
  const auto clone = sketch.clone();
  sketch.getSegments().front()->setStartPoint({0, 0});
  sketch.getPlane()->setPlaneParameters({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
  // The copy shares segments and plane with the sketch and shows both changes; the clone has its
  // own.
  EXPECT_THAT(copy.pickStartingPointAndNormal().first, At(0, 0, 0));
  EXPECT_THAT(clone->pickStartingPointAndNormal().first, At(0, 1, 7));
  EXPECT_THAT(clone->getAxis()->getDirection(), At(0, 2));
}

TEST(Sketch, FactoryLivesUntilItIsClosed) {
  ZavGeoFactory* factory = QelCADSketch::CreateOrGetFactory();
  EXPECT_EQ(QelCADSketch::CreateOrGetFactory(), factory);
  EXPECT_EQ(factory->GetResolution(), 0.001);
  QelCADSketch::CloseFactory();
  QelCADSketch::CloseFactory();
}

TEST(Plane, CarriesPointsIntoSpaceAndBack) {
  const QelCADPlane plane({1, 1, 1}, {0, 1, 0}, {0, 0, 1});
  EXPECT_THAT(plane.projectPoint({1, 2, 3}), At(1, 2));
  EXPECT_THAT(plane.unprojectPoint({1, 2}), At(1, 2, 3));
  EXPECT_THAT(plane.getNormal(), At(1, 0, 0));
  // Parallel axes span no plane, and the normal comes out as zero.
  EXPECT_THAT(QelCADPlane({0, 0, 0}, {1, 0, 0}, {2, 0, 0}).getNormal(), At(0, 0, 0));
}

TEST(Plane, TurnsPointsOntoAnotherPlane) {
  const QelCADPlane ground;
  // (3, 4) is (2, 3) away from the center (1, 1). The new x runs along the old y, which gives (3,
  // 2).
  EXPECT_THAT(ground.rotateOntoNewPlane({3, 4}, QelCADPlane({1, 1, 0}, {0, 1, 0}, {1, 0, 0})),
              At(3, 2));  // upside down
  // Tilted by 45 degrees about the axis of y: lengths stay.
  const double r = std::sqrt(0.5);
  // A plain projection would shorten x to 3r, about 2.12.
  EXPECT_THAT(ground.rotateOntoNewPlane({3, 4}, QelCADPlane({0, 0, 0}, {r, 0, -r}, {0, 1, 0})), At(3, 4));
  // One whose center keeps a distance from the other plane does not come to lie in it.
  EXPECT_THROW(ground.rotateOntoNewPlane({3, 4}, QelCADPlane({0, 0, 2}, {1, 0, 0}, {0, 1, 0})), std::runtime_error);

  QelCADSketchAxis axis({1, 0}, {0, 5});
  // The origin turns like a point, the direction without the shift of the center; it comes out
  // with length 1.
  axis.rotateOntoNewPlane(ground.computeRotationOntoNewPlane(QelCADPlane({1, 1, 0}, {0, 1, 0}, {1, 0, 0})));
  EXPECT_THAT(axis.getOrigin(), At(-1, 0));
  EXPECT_THAT(axis.getDirection(), At(1, 0));
}
