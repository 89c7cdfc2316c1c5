/*
 * Checks profiles and the extrude, revolve and fillet candidates on shapes small enough to work
 * out by hand. Profiles are tested first, for turning, inside and outside, and extension, because
 * the solid candidates are built on them. Extrudes and revolves are then asked about points,
 * normals, limits and boxes, where the action decides which side counts as material. The last
 * tests write candidates to JSON and back and merge two fillets.
 */
#include "Candidates.h"

#include <limits>
#include <numbers>

#include "Geometry2D.h"
#include "QelDigitizationFillet.h"
#include "QelDigitizationRevolve.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"

using std::numbers::pi;
using testing::ElementsAre;
using testing::FieldsAre;
using testing::Pair;

namespace {

// Stands for no distance at all: an empty profile has no closest segment, and a normal that faces
// no limit has none to measure to.
const double Far = std::numeric_limits<double>::max();

// Opens what candidates only tell each other.
struct Extrude : QelDigitizationExtrude {
  using QelDigitizationExtrude::distanceToLimits;
  using QelDigitizationExtrude::QelDigitizationExtrude;
};
struct Revolve : QelDigitizationRevolve {
  using QelDigitizationRevolve::admitsPointBetweenLimits;
  using QelDigitizationRevolve::distanceToLimits;
  using QelDigitizationRevolve::QelDigitizationRevolve;
};

// Counter-clockwise; tests that need the other sense reverse the profile or list other corners.
const std::vector<Eigen::Vector2d> Square{{0, 0}, {10, 0}, {10, 10}, {0, 10}};

TEST(CandidateProfile, TurnsOnceWhenItIsSimple) {
  struct {
    std::vector<Eigen::Vector2d> corners;
    double turn;
    bool crossing;
  } cases[]{{Square, 2 * pi, false},
            {{{0, 0}, {0, 10}, {10, 10}, {10, 0}}, -2 * pi, false},
            {{{0, 0}, {10, 10}, {10, 0}, {0, 10}}, 0, true}};
  for (const auto& [corners, turn, crossing] : cases) {
    const auto profile = Polygon(corners);
    EXPECT_EQ(profile->isNonManifold(), crossing);
    EXPECT_NEAR(profile->getTotalCurvature(), turn, 1e-9);
  }
  // Each arc turns by -pi, and they join smoothly, so the joints add nothing.
  QelDigitizationProfile halves(true, 0);  // a circle of two arcs, clockwise
  halves.addSegment(
      std::make_shared<QelCADSketchArc>(Eigen::Vector2d(1, 0), Eigen::Vector2d(0, -1), Eigen::Vector2d(-1, 0)));
  halves.addSegment(
      std::make_shared<QelCADSketchArc>(Eigen::Vector2d(-1, 0), Eigen::Vector2d(0, 1), Eigen::Vector2d(1, 0)));
  halves.computeTotalCurvature();
  EXPECT_NEAR(halves.getTotalCurvature(), -2 * pi, 1e-9);

  QelDigitizationProfile circle(true, 0);
  circle.addSegment(std::make_shared<QelCADSketchCircle>(Eigen::Vector2d(3, 0), 2, false));
  circle.computeTotalCurvature();
  EXPECT_DOUBLE_EQ(circle.getTotalCurvature(), -2 * pi);
  // A full circle is closed by itself, so a profile that has another segment beside it has no
  // total turn, and the call throws.
  circle.addSegment(std::make_shared<QelCADSketchLine>(Eigen::Vector2d(0, 0), Eigen::Vector2d(1, 0)));
  EXPECT_THROW(circle.computeTotalCurvature(), std::runtime_error);
}

TEST(CandidateProfile, PointedJointTurnsToTheSideOfItsCurvature) {
  using Profile = QelDigitizationProfile;
  // Arrives in the direction of +x, while the arcs leave along -x. The directions alone allow both
  // pi and -pi, so the sign has to come from the side to which the arc bends.
  const auto arrive = std::make_shared<QelCADSketchLine>(Eigen::Vector2d(0, 0), Eigen::Vector2d(10, 0));
  // Both leave straight back, then bend up or down.
  const auto bends = [](double side) {
    return std::make_shared<QelCADSketchArc>(Eigen::Vector2d(10, 0), Eigen::Vector2d(7, 3 * side),
                                             Eigen::Vector2d(10, 6 * side));
  };
  EXPECT_NEAR(Profile::computeAngleBetweenAdjacentSegments(arrive, bends(1)), pi, 1e-6);
  EXPECT_NEAR(Profile::computeAngleBetweenAdjacentSegments(arrive, bends(-1)), -pi, 1e-6);
}

TEST(CandidateProfile, TellsInsideOnTheSideThatItsActionMeans) {
  const auto profile = Polygon(Square);
  EXPECT_TRUE(profile->pointLiesInside({5, 4}, false));
  EXPECT_FALSE(profile->pointLiesInside({5, 4}, true));
  EXPECT_FALSE(profile->pointLiesInside({15, 4}, false));
  // The square stays reversed for the checks below, which is why the normal expected at its left
  // side is (1, 0), into the square.
  profile->reverseProfile();
  EXPECT_TRUE(profile->pointLiesInside({5, 4}, true));
  // Near a corner both sides are about as near, and their normals do not tell.
  EXPECT_THAT(profile->computeSeveralSegmentsClosestPointAndNormalFromPoint({1, 1}),
              FieldsAre(true, testing::_, testing::_));
  // The left side is 1 away and the lower one 1.02, which is enough of a difference to choose the
  // left one.
  EXPECT_THAT(profile->computeSeveralSegmentsClosestPointAndNormalFromPoint({1, 1.02}),
              FieldsAre(false, At(0, 1.02), At(1, 0)));
  // The point is 0.5 from the left side in both calls; the turned normal alone makes the second
  // one fail.
  EXPECT_TRUE(profile->pointAndNormalLieClose({0.5, 5}, {1, 0}, 1, 0.4));
  EXPECT_FALSE(profile->pointAndNormalLieClose({0.5, 5}, {-1, 0}, 1, 0.4));
  EXPECT_THAT(QelDigitizationProfile().getClosestSegment({0, 0}), Pair(~0u, Far));
}

TEST(CandidateProfile, ReachesOutOfTheBody) {
  const auto line = Polygon({{0, 0}, {1, 0}}, false);
  line->extendProfileToBoundingSphere(10, {0, 0, 0});
  // The ends lie on a radius of 10.5, somewhat beyond the sphere of 10 that was asked for.
  EXPECT_THAT(line->getAllSegmentPoints(false, false), AtPoints(Points{{-10.5, 0}, {10.5, 0}}));

  QelDigitizationProfile arc;
  arc.addSegment(
      std::make_shared<QelCADSketchArc>(Eigen::Vector2d(1, 0), Eigen::Vector2d(0, 1), Eigen::Vector2d(-1, 0)));
  arc.extendProfileToBoundingSphere(10, {0, 0, 0});
  // The arc ends at x = 1 and x = -1 with upright tangents. Straight pieces go down from there to
  // the radius 10.5, where y = -sqrt(10.5 * 10.5 - 1).
  const double reach = std::sqrt(10.5 * 10.5 - 1);
  EXPECT_THAT(arc.getAllSegmentPoints(true, false),
              AtPoints(Points{{1, -reach}, {1, 0}, {0, 1}, {-1, 0}, {-1, -reach}}));
}

TEST(ExtrudeCandidate, KnowsWherePointsLie) {
  const auto pad = Extrusion(QelDigitizationProfileShape::Add, {0, 0}, {10, 10}, 0, 10);
  EXPECT_TRUE(pad->containsPoint({5, 5, 10.05}, 0.1));
  EXPECT_FALSE(pad->containsPoint({5, 5, 10.2}, 0.1));
  EXPECT_TRUE(pad->coversPoint({10.05, 5, 5}, {1, 0, 0}, 0.1));
  EXPECT_FALSE(pad->coversPoint({10.05, 5, 5}, {-1, 0, 0}, 0.1));
  EXPECT_TRUE(pad->isLimitFace({5, 5, 10}, {0, 0, 1}, 0.1));
  EXPECT_FALSE(pad->isLimitFace({5, 5, 10}, {0, 0, -1}, 0.1));
  // The tolerance 0.1 lies between the two depths: 0.2 below the side the first answer is false
  // and the second true, and 0.05 below it they change places.
  EXPECT_THAT(pad->coversOrContainsPoint({9.8, 5, 5}, 0.1, 0.5, 0.5), FieldsAre(false, true, true, true));
  EXPECT_THAT(pad->coversOrContainsPoint({9.95, 5, 5}, 0.1, 0.5, 0.5), FieldsAre(true, false, true, false));
  // The point is 0.3 above the top. Exchanging the last two tolerances changes only the last
  // answer, which needs the 0.5 in the last place.
  EXPECT_THAT(pad->coversOrContainsPoint({5, 5, 10.3}, 0.1, 0.5, 0.2), FieldsAre(false, false, false, false));
  EXPECT_THAT(pad->coversOrContainsPoint({5, 5, 10.3}, 0.1, 0.2, 0.5), FieldsAre(false, false, false, true));
}

TEST(ExtrudeCandidate, LeansWithItsSides) {
  for (const auto action : {QelDigitizationProfileShape::Add, QelDigitizationProfileShape::Remove}) {
    const auto drafted = Extrusion(action, {0, 0}, {10, 10}, -2, 4);
    drafted->setIsDrafted(true);
    // At 45 degrees each side moves inwards by as much as the height: at z = 3 the section runs
    // from 3 to 7, at z = -1 from -1 to 11. The box has to hold the widest section, at z = -2.
    drafted->setDraftAngle(pi / 4);
    EXPECT_TRUE(drafted->coversPoint({3, 3, 3}, 1e-6));  // along the corner
    EXPECT_TRUE(drafted->containsPoint({3.1, 5, 3}, 0));
    EXPECT_FALSE(drafted->containsPoint({2.9, 5, 3}, 0));
    EXPECT_TRUE(drafted->containsPoint({-0.9, 5, -1}, 0));  // wider behind its profile
    EXPECT_EQ(QelOctree::getAxisAlignedBoundingBox(drafted->computeBoundingBox(0)).minimum,
              Eigen::Vector3d(-2, -2, -2));
  }
}

TEST(ExtrudeCandidate, MeasuresToTheLimitThatTheNormalFaces) {
  Extrude candidate(Polygon(Square), false);
  candidate.setActionType(QelDigitizationProfileShape::Add);
  candidate.setLimitValues(0, 10);
  // Measured along the extrusion and not along the slanted normal, which would give 0.5 / 0.8 =
  // 0.625. The normal only chooses the limit: upwards the top, downwards the bottom.
  EXPECT_NEAR(candidate.distanceToLimits({5, 5, 10.5}, {0.6, 0, 0.8}), 0.5, 1e-12);
  EXPECT_NEAR(candidate.distanceToLimits({5, 5, 10.5}, {0, 0, -1}), 10.5, 1e-12);
  EXPECT_EQ(candidate.distanceToLimits({5, 5, 10.5}, {1, 0, 0}), Far);
  candidate.setActionType(QelDigitizationProfileShape::Remove);
  // Where material is removed the walls face into the hole, so a normal that points down now
  // belongs to the upper limit.
  EXPECT_NEAR(candidate.distanceToLimits({5, 5, 10.5}, {0, 0, -1}), 0.5, 1e-12);
}

TEST(ExtrudeCandidate, BoxesItsSolidOrTheMesh) {
  const auto pad = Extrusion(QelDigitizationProfileShape::Add, {0, 0}, {10, 20}, -2, 8);
  // The profile now lies in the plane x = 100, its x along y and its y along z. The limits -2 and
  // 8 put the centre at x = 100 + 3.
  pad->getProfile()->getPlane()->setPlaneParameters({100, 0, 0}, {0, 1, 0}, {0, 0, 1});
  pad->setExtrudeDirection({1, 0, 0});
  const QelOctree::AxisAlignedBoundingBox mesh{{0, 0, 0}, {2, 4, 6}};
  QelOctree::OrientedBoundingBox box = pad->computeBoundingBox(mesh, 0.5);
  EXPECT_THAT(box.center, At(103, 5, 10));
  EXPECT_THAT(box.halfExtents, At(5.5, 10.5, 5.5));
  // A surface has no solid to enclose, so the box of the mesh comes back, here without the margin
  // of 0.5.
  pad->setActionType(QelDigitizationProfileShape::Surface);
  box = pad->computeBoundingBox(mesh, 0.5);
  EXPECT_THAT(box.center, At(1, 2, 3));
  EXPECT_THAT(box.halfExtents, At(1, 2, 3));
}

TEST(RevolveCandidate, AdmitsPointsByTheirArc) {
  Revolve groove(Polygon({{5, 0}, {10, 0}, {10, 4}, {5, 4}}));
  groove.setAxisAndPlane({0, 0, 0}, {0, 0, 1});
  const Eigen::Vector3d from = groove.getAngleOriginAxis(), across = Eigen::Vector3d(0, 0, 1).cross(from);
  // Angles count from the candidate's own origin axis, so the test does not depend on which
  // direction that is. The points lie at half the height of the profile.
  const auto at = [&](double radius, double angle) -> Eigen::Vector3d {
    return radius * (std::cos(angle) * from + std::sin(angle) * across) + Eigen::Vector3d(0, 0, 2);
  };
  groove.setActionType(QelDigitizationProfileShape::Add);
  groove.setRevolveAngles(90, 0);
  // Angles are set in degrees and read in radians; the second one counts backwards and so comes
  // back negated as the lower limit.
  EXPECT_THAT(groove.getLimitValues(), Pair(-0.0, pi / 2));
  EXPECT_TRUE(groove.containsPoint(at(7, 1), 0.01));
  EXPECT_FALSE(groove.containsPoint(at(4, 1), 0.01));
  EXPECT_FALSE(groove.containsPoint(at(7, 2), 0.01));
  EXPECT_TRUE(groove.admitsPointBetweenLimits(at(8, -0.1), 0.9));  // an arc of 0.8
  // The same angle is an arc of 1.0 at radius 10, more than the tolerance of 0.9.
  EXPECT_FALSE(groove.admitsPointBetweenLimits(at(10, -0.1), 0.9));
  // A point on the axis has no angle, so it is admitted even without tolerance and has distance 0.
  EXPECT_TRUE(groove.admitsPointBetweenLimits({0, 0, 1}, 0));
  EXPECT_EQ(groove.distanceToLimits({0, 0, 1}, from), 0);
  // The normal faces backwards and so picks the lower limit: 8 * 0.1 = 0.8 along the arc.
  EXPECT_NEAR(groove.distanceToLimits(at(8, -0.1), -across), 0.8, 1e-9);
  EXPECT_NEAR(groove.distanceToLimits(at(8, pi / 2), -from), 0, 1e-9);

  const QelOctree::OrientedBoundingBox box = groove.computeBoundingBox(1);
  EXPECT_THAT(box.center, At(0, 0, 2));
  // The box holds the full turn although only 90 degrees are set: radius 10 and half height 2,
  // each with the margin of 1.
  EXPECT_THAT(box.halfExtents, At(11, 11, 3));

  groove.setRevolveAngles(180, 180);
  EXPECT_TRUE(groove.isRevolve360());
  EXPECT_TRUE(groove.containsPoint(at(7, 2), 0.01));
  // A full turn has no ends, so there is no limit to measure to.
  EXPECT_EQ(groove.distanceToLimits(at(8, 0), across), Far);
}

TEST(Candidates, ReadBackWhatTheyWrite) {
  const auto pocket = Extrusion(QelDigitizationProfileShape::Remove, {0, 0}, {10, 10}, -5, 2);
  pocket->setInfUpToFaces({3, 1});
  pocket->setSupSketchSupportFaces({7});
  const std::string text = pocket->exportToJson().ToString();
  ZavJexJsonParser json;
  ASSERT_EQ(json.Parse(text), S_OK);
  QelDigitizationExtrude read(json);
  EXPECT_EQ(read.exportToJson().ToString(), text);
  EXPECT_TRUE(read.containsPoint({5, 5, 0}, 0.01));
  read.importFromJson(json);
  // Importing into a candidate that is already filled adds to its face lists instead of replacing
  // them.
  EXPECT_THAT(read.getInfUpToFaces(), ElementsAre(3, 1, 3, 1));

  std::string damaged = text;
  // Relies on the list being written without spaces; if it were not found, replace would throw
  // std::out_of_range and the test would fail here.
  damaged.replace(damaged.find("[3,1]"), 5, "[3,-1]");
  ASSERT_EQ(json.Parse(damaged), S_OK);
  EXPECT_THROW(read.importFromJson(json), std::runtime_error);
  // The refused import has added no face to this list.
  EXPECT_EQ(read.getInfUpToFaces().size(), 4);

  QelDigitizationRevolve shaft(Polygon(Square));
  shaft.setAxisAndPlane({0, 0, 0}, {1, 0, 0});
  ASSERT_EQ(json.Parse(shaft.exportToJson().ToString()), S_OK);
  EXPECT_EQ(QelDigitizationRevolve(json).exportToJson().ToString(), shaft.exportToJson().ToString());
}

TEST(FilletCandidate, MergesWhatTwoCover) {
  QelDigitizationFillet first, second;
  first.setFilletElements({1, 2});
  first.setFilletTangentElements({5});
  second.setFilletElements({2, 3});
  const QelDigitizationFillet merged(first, second);
  // The lists are put one after the other, so element 2, which both have, stays in twice. The
  // tangent element 5 is not taken over.
  EXPECT_THAT(merged.getFilletElements(), ElementsAre(1, 2, 2, 3));
  EXPECT_TRUE(merged.getFilletTangentElements().empty());
}

}  // namespace
