/*
 * Checks the plane geometry of sketch segments: lines, arcs, circles, splines and the closed
 * boundary of a solid. The direction of travel ties the operations together: splitting returns
 * pieces in that order, normals point to its right, and inflating by a positive distance moves a
 * segment that way. A shape run counter-clockwise therefore has outward normals and grows, while a
 * clockwise one shrinks. Arcs are given by start, middle and end point, splines by the vertices of
 * a polyline. Expected values come from the unit circle and from axis-parallel sides, so they can
 * be checked by hand.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "Geometry2D.h"
#include "QelCADPlane.h"
#include "QelCADSketchBRep.h"

using std::numbers::pi;
using testing::Pair;

namespace {

// Cosine and sine of 45 degrees, so (r, r) lies on the unit circle halfway along the first
// quarter.
const double r = std::sqrt(0.5);
const QelCADSketchArc Upper({1, 0}, {0, 1}, {-1, 0});  // half of the unit circle, counter-clockwise

std::vector<Points> PointsOf(const QelCADSketchSegment::SegmentList& segments) {
  std::vector<Points> all;
  for (const auto& segment : segments) all.push_back(segment->getPoints());
  return all;
}

// Compares the pieces in order, point by point. For an arc the middle point counts too, which
// fixes the way it runs between its ends.
void ExpectPieces(const QelCADSketchSegment& segment, const Points& cuts, const std::vector<Points>& expected) {
  const std::vector<Points> pieces = PointsOf(segment.splitSegment(cuts));
  // Ends only this helper, not the calling test, and keeps the loop from indexing past the
  // expected pieces.
  ASSERT_EQ(pieces.size(), expected.size());
  for (std::size_t i = 0; i < pieces.size(); ++i) EXPECT_THAT(pieces[i], AtPoints(expected[i])) << "piece " << i;
}

}  // namespace

TEST(Segments, MeetWhereTheyAreTrimmedOrExtended) {
  const QelCADSketchArc quarter({1, 0}, {r, r}, {0, 1});
  const QelCADSketchSpline corner({{0, 0}, {2, 0}, {2, 2}}), zigzag({{0, 1}, {0, -1}, {1, -1}, {1, 1}});
  // Where two points are possible, the end of the first segment matters: the circles of the two
  // arcs in the fourth case also meet at (0, 1), but (-1, 0) is where Upper ends. The line x =
  // 1.05 misses the unit circle by 0.05 and is accepted, while a miss of 0.2 is refused. The
  // spline at height 0.5 is extended from x = -2 to the nearer side of the circle, at -sqrt(1 -
  // 0.25).
  const struct {
    const char* what;
    // References bound to temporaries in a braced aggregate keep these alive as long as the array.
    // Building the entries by a constructor or with parentheses would leave them dangling.
    const QelCADSketchSegment &segment, &next;
    bool found;
    Eigen::Vector2d at;
  } cases[] = {
      {"extended lines", QelCADSketchLine({0, 0}, {1, 0}), QelCADSketchLine({2, -1}, {2, 1}), true, {2, 0}},
      {"a line that would turn round",
       QelCADSketchLine({0, 0}, {1, 0}),
       QelCADSketchLine({-1, -1}, {-1, 1}),
       false,
       {0, 0}},
      {"parallel lines", QelCADSketchLine({0, 0}, {1, 0}), QelCADSketchLine({0, 1}, {1, 1}), false, {0, 0}},
      {"arcs, next to the end of the first", Upper, QelCADSketchArc({-1, 0}, {-2, 1}, {-1, 2}), true, {-1, 0}},
      {"arcs that touch", Upper, QelCADSketchArc({-1, 0}, {-2, 1}, {-3, 0}), true, {-1, 0}},
      {"arcs about one center", Upper, QelCADSketchArc({2, 0}, {0, 2}, {-2, 0}), false, {0, 0}},
      {"a tangent line after an arc", Upper, QelCADSketchLine({-1, -0.5}, {-1, -2}), true, {-1, 0}},
      {"a line that just misses the arc", quarter, QelCADSketchLine({1.05, -0.5}, {1.05, -2}), true, {1.05, 0}},
      {"a line that misses the arc", quarter, QelCADSketchLine({1.2, -0.5}, {1.2, -2}), false, {1.2, 0}},
      {"a line and a straight arc",
       QelCADSketchLine({0, 0}, {1, 0}),
       QelCADSketchArc({2, -1}, {2, 0}, {2, 1}),
       true,
       {2, 0}},
      {"a line and a spline", QelCADSketchLine({1, 1}, {1, -3}), corner, true, {1, 0}},
      {"the first of two crossings", zigzag, QelCADSketchLine({-2, 0}, {3, 0}), true, {0, 0}},
      {"the last of two crossings", QelCADSketchLine({-2, 0}, {3, 0}), zigzag, true, {1, 0}},
      {"an extended spline and an arc",
       QelCADSketchSpline({{-3, 0.5}, {-2, 0.5}}),
       Upper,
       true,
       {-std::sqrt(0.75), 0.5}},
      {"splines", QelCADSketchSpline({{0, 0}, {2, 0}}), QelCADSketchSpline({{1, -1}, {1, 1}}), true, {1, 0}},
      {"extended splines", QelCADSketchSpline({{0, 0}, {1, 0}}), QelCADSketchSpline({{3, 1}, {3, 2}}), true, {3, 0}},
      {"a circle", QelCADSketchLine({0, 0}, {1, 0}), QelCADSketchCircle({1, 0}, 1, true), false, {0, 0}},
  };
  // The point is compared even when nothing is found: the line at 1.2 reports (1.2, 0) together
  // with false.
  for (const auto& test : cases)
    EXPECT_THAT(test.segment.intersectWithSegment(test.next), Pair(test.found, At(test.at.x(), test.at.y())))
        << test.what;
}

TEST(Segments, SplitInTheDirectionOfTravel) {
  // Cuts may lie off the segment and come in any order. Here they drop onto (3, 0) and (1, 0) and
  // are then sorted along the line.
  ExpectPieces(QelCADSketchLine({0, 0}, {4, 0}), {{3, 1}, {1, -1}},
               {{{0, 0}, {1, 0}}, {{1, 0}, {3, 0}}, {{3, 0}, {4, 0}}});
  ExpectPieces(Upper, {{0, 5}}, {{{1, 0}, {r, r}, {0, 1}}, {{0, 1}, {-r, r}, {-1, 0}}});
  const QelCADSketchArc clockWise({-1, 0}, {0, 1}, {1, 0});
  ExpectPieces(clockWise, {{0, 5}}, {{{-1, 0}, {-r, r}, {0, 1}}, {{0, 1}, {r, r}, {1, 0}}});

  const Points cuts{{0, 2}, {2, 0}};
  // The cuts fall at 90 and 0 degrees. Counter-clockwise, the second piece runs 270 degrees from
  // (0, 1) and has its middle at 225, which is (-r, -r); the clockwise circle below takes the same
  // two pieces the other way.
  ExpectPieces(QelCADSketchCircle({0, 0}, 1, true), cuts, {{{1, 0}, {r, r}, {0, 1}}, {{0, 1}, {-r, -r}, {1, 0}}});
  ExpectPieces(QelCADSketchCircle({0, 0}, 1, false), cuts, {{{1, 0}, {-r, -r}, {0, 1}}, {{0, 1}, {r, r}, {1, 0}}});
  // Two cuts at almost the same angle count as one, and one cut leaves the circle whole. With
  // -1e-12 the second angle lies just below zero, a full turn away from the first if angles are
  // counted from 0 to 2 pi.
  for (const double off : {0., 1e-12, -1e-12})  // by rounding, also where the angles start anew
    for (const Points& twice : {Points{{0, 2}, {off, 3}}, Points{{2, 0}, {3, off}}})
      EXPECT_TRUE(QelCADSketchCircle({0, 0}, 1, true).splitSegment(twice).at(0)->isCircle().first);
  // The center has no direction from itself, so it cannot be moved onto the circle.
  EXPECT_THROW(QelCADSketchCircle({0, 0}, 1, true).splitSegment({{0, 0}, {1, 0}}), std::runtime_error);

  const QelCADSketchSpline open({{0, 0}, {1, 0}, {2, 0}});
  ExpectPieces(open, {{1.005, 0}}, {{{0, 0}, {1, 0}}, {{1, 0}, {2, 0}}});  // snaps to the vertex
  // Drops onto the same (1.005, 0) as the cut before but is not snapped: what counts is how far
  // the given point is from the vertex, here about 0.3, not its foot on the spline.
  ExpectPieces(open, {{1.005, 0.3}}, {{{0, 0}, {1, 0}, {1.005, 0}}, {{1.005, 0}, {2, 0}}});
  const QelCADSketchSpline square({{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}});
  // A single cut does not divide a closed spline but moves its start to the cut; the old start (0,
  // 0) becomes an inner vertex.
  ExpectPieces(square, {{0.5, 0}}, {{{0.5, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}, {0.5, 0}}});
  // By length along the square the cuts lie at 2.5 and 0.5, so the piece from 0.5 comes first and
  // the other one runs on across the old start.
  ExpectPieces(square, {{0.5, 1}, {0.5, 0}},
               {{{0.5, 0}, {1, 0}, {1, 1}, {0.5, 1}}, {{0.5, 1}, {0, 1}, {0, 0}, {0.5, 0}}});
}

// Cuts at or beyond an end give pieces without length, not a turn round the whole circle and no read past the points.
TEST(Segments, SplitAtTheirEnds) {
  for (const QelCADSketchArc& arc : {Upper, QelCADSketchArc({-1, 0}, {0, 1}, {1, 0})}) {
    for (const Eigen::Vector2d& end : {arc.getStartPoint(), arc.getEndPoint()}) {
      double length = 0;
      // Half a unit circle has length pi. A piece without length that was taken for a full circle
      // would bring the sum to 3 pi.
      for (const auto& piece : arc.splitSegment({end, {0, 1}})) length += piece->getLength();
      EXPECT_NEAR(length, pi, 1e-9);
    }
  }
  double length = 0;
  // All three cuts drop onto the end, so the sum must stay the length of the one side.
  for (const auto& piece : QelCADSketchSpline({{0, 0}, {1, 0}}).splitSegment({{1, 0}, {2, 0}, {3, 0}}))
    length += piece->getLength();
  EXPECT_NEAR(length, 1, 1e-9);
}

TEST(Segments, FindTheClosestPointAndTheNormalToTheRight) {
  const QelCADSketchArc reversed({-1, 0}, {0, 1}, {1, 0});
  // Beyond an end the closest point is the end itself, but the normal remains that of the segment,
  // not the direction to the point. A line without length has a zero normal. From (0, -2) both
  // ends of Upper are equally far, and the end point is the one returned.
  const struct {
    const QelCADSketchSegment& segment;
    Eigen::Vector2d from, closest, normal;
  } cases[] = {
      {QelCADSketchLine({0, 0}, {2, 0}), {1, 3}, {1, 0}, {0, -1}},
      {QelCADSketchLine({0, 0}, {2, 0}), {5, 3}, {2, 0}, {0, -1}},
      {QelCADSketchLine({1, 1}, {1, 1}), {5, 3}, {1, 1}, {0, 0}},
      {Upper, {0, 2}, {0, 1}, {0, 1}},
      {Upper, {0, -2}, {-1, 0}, {-1, 0}},
      {reversed, {0, 2}, {0, 1}, {0, -1}},
      {QelCADSketchCircle({0, 0}, 1, true), {2, 0}, {1, 0}, {1, 0}},
      {QelCADSketchCircle({0, 0}, 1, false), {2, 0}, {1, 0}, {-1, 0}},
      {QelCADSketchSpline({{0, 0}, {1, 0}, {1, 1}}), {3, 0.5}, {1, 0.5}, {1, 0}},
  };
  for (const auto& test : cases)
    EXPECT_THAT(test.segment.computeClosestPointAndNormalFromPoint(test.from),
                Pair(At(test.closest.x(), test.closest.y()), At(test.normal.x(), test.normal.y())))
        << test.from.transpose();
  EXPECT_THAT(Upper.computeStartTangent(), At(0, 1));
  EXPECT_THAT(Upper.computeEndTangent(), At(0, -1));
  // The tolerance lies between 0.0009 and 0.0011 from the arc.
  EXPECT_TRUE(Upper.isPointInSegment({0, 1.0009}));
  EXPECT_FALSE(Upper.isPointInSegment({0, 1.0011}));
}

// Angles are signed, with counter-clockwise positive. Over a closed outline they add up to 2 pi
// for a point inside and to 0 outside, which is what a test for inside can build on.
TEST(Segments, SweepAFullTurnAboutAPointInside) {
  EXPECT_NEAR(QelCADSketchLine({-1, 0}, {1, 0}).computeAngleFromPoint({0, 1}), pi / 2, 1e-9);
  EXPECT_NEAR(QelCADSketchSpline({{0, 0}, {1, 0}, {1, 1}}).computeAngleFromPoint({0.5, 0.5}), pi, 1e-9);
  const QelCADSketchLine chord({-1, 0}, {1, 0});
  // Only the first entry spells out std::pair; the braced ones after it take their type from it.
  for (const auto& [point, turn] : {std::pair(Eigen::Vector2d(0, 0.5), 2 * pi), {{0, 2}, 0.}, {{0, -0.5}, 0.}})
    EXPECT_NEAR(Upper.computeAngleFromPoint(point) + chord.computeAngleFromPoint(point), turn, 1e-9);
  EXPECT_EQ(QelCADSketchCircle({0, 0}, 1, false).computeAngleFromPoint({0.5, 0}), -2 * pi);
  // A point on the circle itself counts as no turn at all.
  EXPECT_EQ(QelCADSketchCircle({0, 0}, 1, true).computeAngleFromPoint({1, 0}), 0);
}

TEST(Segments, MoveToTheRight) {
  // Works on a clone, because inflate changes the segment and Upper is shared by the tests.
  const auto inflated = [](const QelCADSketchSegment& segment, double distance) {
    const auto copy = segment.clone();
    copy->inflate(distance);
    return copy->getPoints();
  };
  EXPECT_THAT(inflated(QelCADSketchLine({0, 0}, {1, 0}), 1), AtPoints(Points{{0, -1}, {1, -1}}));
  EXPECT_THAT(inflated(Upper, 0.5), AtPoints(Points{{1.5, 0}, {0, 1.5}, {-1.5, 0}}));
  // Three points in a row have no center, so such an arc is moved like a line.
  EXPECT_THAT(inflated(QelCADSketchArc({0, 0}, {1, 0}, {2, 0}), 1), AtPoints(Points{{0, -1}, {1, -1}, {2, -1}}));
  // The vertex (1, 0) moves by the full distance along the mean of its two normals, (r, -r), so
  // the sides themselves move by less than 1.
  EXPECT_THAT(inflated(QelCADSketchSpline({{0, 0}, {1, 0}, {1, 1}}), 1),
              AtPoints(Points{{0, -1}, {1 + r, -r}, {2, 1}}));
  const double s = std::sqrt(2);
  // The repeated first point is treated as a corner between the last and the first side. As an
  // open end it would move along one normal only, and the square would no longer close.
  EXPECT_THAT(inflated(QelCADSketchSpline({{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {-1, -1}}), s),
              AtPoints(Points{{-2, -2}, {2, -2}, {2, 2}, {-2, 2}, {-2, -2}}));
  for (const auto& [outer, radius] : {std::pair(true, 1.5), {false, 0.5}}) {
    QelCADSketchCircle circle({0, 0}, 1, outer);
    circle.inflate(0.5);
    EXPECT_EQ(circle.getRadius(), radius);
  }
}

TEST(Segments, ArcKeepsItsSweepWhereverItsMiddlePointLies) {
  const auto at = [](double degrees) {
    return Eigen::Vector2d(std::cos(degrees * pi / 180), std::sin(degrees * pi / 180));
  };
  // The middle points lie close to either end and on both sides of 180 degrees. The sweep must
  // stay at 300 degrees, not its complement of 60, and reversing changes only the direction.
  for (const double middle : {20, 150, 200, 290}) {
    QelCADSketchArc arc(at(0), at(middle), at(300));
    EXPECT_NEAR(arc.getLength(), 300 * pi / 180, 1e-9) << middle;
    EXPECT_FALSE(arc.isClockWise());
    arc.reverseSegment();
    EXPECT_NEAR(arc.getLength(), 300 * pi / 180, 1e-9) << middle;
    EXPECT_TRUE(arc.isClockWise());
  }
}

TEST(Segments, EqualOnlyTheSameKindAndDirection) {
  const QelCADSketchLine line({0, 0}, {1, 0}), back({1, 0}, {0, 0});
  EXPECT_TRUE(line.isEqualTo(QelCADSketchLine({0, 0.1}, {1, 0}), 0.11));
  // A distance as large as the tolerance is already too much.
  EXPECT_FALSE(line.isEqualTo(QelCADSketchLine({0, 0.1}, {1, 0}), 0.1));
  EXPECT_FALSE(line.isEqualTo(back, 0.1));
  EXPECT_FALSE(line.isEqualTo(QelCADSketchSpline({{0, 0}, {1, 0}}), 0.1));
  EXPECT_FALSE(Upper.isEqualTo(QelCADSketchArc({-1, 0}, {0, 1}, {1, 0}), 0.1));
  // For circles the direction does not count, unlike for lines and arcs.
  EXPECT_TRUE(QelCADSketchCircle({0, 0}, 1, true).isEqualTo(QelCADSketchCircle({0, 0}, 1, false), 0.1));
}

// A circle has no start, which is a logic_error; a spline with too few points gives a
// runtime_error. Splitting or intersecting an empty spline is allowed and gives one piece or no
// hit.
TEST(Segments, RefuseWhatTheyCannotDo) {
  EXPECT_THROW(QelCADSketchCircle({0, 0}, 1, true).getStartPoint(), std::logic_error);
  EXPECT_THROW(QelCADSketchSpline({{0, 0}}).computeStartNormal(), std::runtime_error);
  EXPECT_THROW(QelCADSketchSpline(Points{}).getStartPoint(), std::runtime_error);
  EXPECT_EQ(QelCADSketchSpline(Points{}).splitSegment({{0, 0}}).size(), 1u);
  EXPECT_FALSE(QelCADSketchSpline(Points{}).intersectWithSegment(Upper).first);
}

TEST(Segments, BoundaryOfASolidIsAClosedPolyline) {
  QelCADSketchBRep square(nullptr, std::make_shared<QelCADPlane>(), {{0, 0}, {1, 0}, {1, 1}, {0, 1}}, 4);
  EXPECT_NEAR(square.computeAngleFromPoint({0.5, 0.5}), 2 * pi, 1e-9);
  EXPECT_NEAR(square.computeAngleFromPoint({3, 3}), 0, 1e-9);
  EXPECT_THAT(square.computeClosestPointAndNormalFromPoint({-1, 0.5}), Pair(At(0, 0.5), At(-1, 0)));
  // The four points do not repeat the first one, so the flag alone supplies the side from (0, 1)
  // to (0, 0). Without it the quarter turn of that side is missing from the sum.
  square.setIsClosed(false);
  EXPECT_NEAR(square.computeAngleFromPoint({0.5, 0.5}), 1.5 * pi, 1e-9);
  square.reverseSegment();
  EXPECT_THAT(square.getPoints().front(), At(0, 1));
}

TEST(Segments, BoundaryOfASolidDoesWhatAPolylineCan) {
  const auto plane = std::make_shared<QelCADPlane>();
  QelCADSketchBRep square(nullptr, plane, {{0, 0}, {1, 0}, {1, 1}, {0, 1}}, 4);
  EXPECT_THAT(square.pickStartingPointAndNormal(), Pair(At(0, 0), At(0, -1)));
  EXPECT_THAT(square.getEndPoint(), At(0, 0));
  EXPECT_TRUE(square.isPointInSegment(square.computePointOnSegment()));
  EXPECT_THAT(square.intersectWithLine({{0.5, 0.5}, {3, 0.5}}, true).second, At(1, 0.5));
  // Cloned before the square is inflated, to show later that the clone keeps its own points.
  const auto same = square.clone();
  EXPECT_TRUE(square.isEqualTo(*same, 1e-9));
  // Moving the corner (1, 1) by sqrt(2) along the diagonal gives (2, 2). The sides grow from 1 to
  // 3, and the length to 12.
  square.inflate(std::sqrt(2));  // corners go across their sides
  EXPECT_THAT(square.getPoints()[2], At(2, 2));
  EXPECT_NEAR(square.getLength(), 12, 1e-9);
  EXPECT_FALSE(square.isEqualTo(*same, 0.1));
  // The new plane has its origin at (1, 0, 0) and the same axes, so (2, 2) becomes (1, 2).
  square.projectOnNewPlane(plane, std::make_shared<QelCADPlane>(Eigen::Vector3d(1, 0, 0), Eigen::Vector3d(1, 0, 0),
                                                                Eigen::Vector3d(0, 1, 0)));
  EXPECT_THAT(square.getPoints()[2], At(1, 2));
  EXPECT_THROW(QelCADSketchBRep(nullptr, plane, {}, 0).getStartPoint(), std::runtime_error);
}
