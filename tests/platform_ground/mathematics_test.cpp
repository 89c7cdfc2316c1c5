/*
 * Compares the geometry classes with values worked out by hand, from vectors, lines and planes to
 * transformations, boxes and matrices, and then tries the default tolerance. Lines and planes
 * serve to build transformations, which in turn act on points, vectors, planes and axes.
 * Operations that can fail return an HRESULT, and a plane or transformation that refuses new
 * values keeps its old ones.
 */
#include <gtest/gtest.h>

#include "ZavError.h"
#include "ZavMathBox.h"
#include "ZavMathCircle.h"
#include "ZavMathOBB.h"
#include "ZavMathTransformation.h"
#include "ZavTolerance.h"

namespace {

void ExpectNear(const ZavMathPoint& found, const ZavMathPoint& expected) {
  EXPECT_LT(found.DistanceTo(expected), 1e-9) << found.GetX() << " " << found.GetY() << " " << found.GetZ();
}
// Vectors are compared as the points they reach from the origin, so both overloads share the bound
// of 1e-9.
void ExpectNear(const ZavMathVector& found, const ZavMathVector& expected) {
  ExpectNear(ZavMathPoint() + found, ZavMathPoint() + expected);
}

const ZavMathVector X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

TEST(MathVector, AnglesAndNullVectors) {
  EXPECT_NEAR(X.GetAngleTo(-X), ZavMathPI, 1e-12);
  // The cosine of 1e-8 is 1 - 5e-17, which rounds to 1 in a double, so an arccosine alone would
  // give 0 here.
  EXPECT_NEAR(X.GetAngleTo({1, 1e-8, 0}), 1e-8, 1e-15);
  // A null vector has no direction; its angle is set to 0, whichever way the other one points.
  for (const ZavMathVector& way : {X, -X}) EXPECT_EQ(way.GetAngleTo({0, 0, 0}), 0);
  // The third vector orients the angle: the quarter turn from X to Y about Z is a three-quarter
  // turn about -Z.
  EXPECT_NEAR(X.GetAngleTo(Y, -Z), 1.5 * ZavMathPI, 1e-12);
  EXPECT_TRUE(X.IsParallel(-2 * X));
  EXPECT_FALSE(X.IsParallel({1, 1e-4, 0}));
  EXPECT_TRUE(X.IsOrthogonal(Y + Z));
  // A null vector has nothing to normalize and becomes X instead of a division by zero.
  ExpectNear(ZavMathVector().Normalized(), X);
  // The square of 1e-200 underflows to 0, so a plain sum of squares would take this for a null
  // vector and answer X.
  ExpectNear(ZavMathVector(0, 1e-200, 0).Normalized(), Y);
  ExpectNear(ZavMathDirection(0, 0, 5), Z);
}

TEST(MathLine, ClosestPointsOfTwoLines) {
  const ZavMathLine line(ZavMathPoint(1, 0, 0), 3 * X);
  double at, atOther;
  int diagnosis;
  // The closest points are (5, 0, 0) and (5, 0, 4), hence 4. The parameters are true lengths from
  // the origins, because the direction 3 * X is normalized: 5 - 1 = 4 on the first line and 0 - 2
  // = -2 on the other.
  EXPECT_NEAR(line.DistanceTo(ZavMathLine(ZavMathPoint(5, 2, 4), Y), at, atOther, diagnosis), 4, 1e-12);
  EXPECT_EQ(diagnosis, 1);
  EXPECT_NEAR(at, 4, 1e-12);
  EXPECT_NEAR(atOther, -2, 1e-12);
  EXPECT_NEAR(line.DistanceTo(ZavMathLine(ZavMathPoint(0, 3, 0), -X), at, atOther, diagnosis), 3, 1e-12);
  // The diagnosis is 1 for a single closest pair, 0 for parallel lines that lie apart and 2 for
  // lines that coincide, even when they run in opposite senses.
  EXPECT_EQ(diagnosis, 0);
  line.DistanceTo(ZavMathLine(ZavMathPoint(9, 0, 0), -X), at, atOther, diagnosis);
  EXPECT_EQ(diagnosis, 2);
}

TEST(MathPlane, FramesAndIntersections) {
  const ZavMathPlane slope(ZavMathPoint(0, 0, 7), {0, 1, 1});
  ExpectNear(slope.GetFirstDirection().Cross(slope.GetSecondDirection()), slope.GetNormal());
  // From the plane's origin the point lies at (3, 1, 1). Its part along the normal is (0, 1, 1),
  // of length sqrt(2), and taking that away leaves (3, 0, 7).
  ExpectNear(slope.Project(ZavMathPoint(3, 1, 8)), ZavMathPoint(3, 0, 7));
  EXPECT_NEAR(slope.SignedDistanceTo(ZavMathPoint(3, 1, 8)), std::sqrt(2), 1e-12);

  ZavMathLine common;
  EXPECT_EQ(slope.Intersect(ZavMathPlane(), common), 1);
  EXPECT_TRUE(common.GetDirection().IsParallel(X));
  // The slope is y + z = 7 and the default plane is z = 0, so they meet where y = 7, at any x.
  EXPECT_LT(common.DistanceTo(ZavMathPoint(50, 7, 0)), 1e-9);
  // The answer is 0 for parallel planes apart, 1 for a common line and 2 for the same plane;
  // opposite normals do not matter.
  EXPECT_EQ(ZavMathPlane().Intersect(ZavMathPlane({0, 0, 1}, -Z), common), 0);
  EXPECT_EQ(ZavMathPlane().Intersect(ZavMathPlane({8, 9, 0}, -Z), common), 2);

  ZavMathPlane plane;
  // X and -X span no plane, so the call is refused and the origin stays where it was.
  EXPECT_EQ(plane.Set({1, 2, 3}, X, -X), E_INVALIDARG);
  ExpectNear(plane.GetOrigin(), ZavMathPoint());
  EXPECT_EQ(plane.Set({1, 2, 3}, 2 * X, X + Y), S_OK);
  // The second direction is made orthogonal to the first: X + Y without its part along X is Y.
  ExpectNear(plane.GetSecondDirection(), Y);
}

TEST(MathTransformation, RightOneActsFirst) {
  const ZavMathTransformation move(ZavMathVector(10, 0, 0)), turn(ZavMathLine({0, 0, 0}, Z), ZavMathPI / 2);
  // The turn takes (1, 0, 0) to (0, 1, 0) and the move then adds 10. In the other order the point
  // is first at (11, 0, 0) and the turn brings it to (0, 11, 0).
  ExpectNear(move * turn * ZavMathPoint(1, 0, 0), ZavMathPoint(10, 1, 0));
  ExpectNear(turn * move * ZavMathPoint(1, 0, 0), ZavMathPoint(0, 11, 0));
  // A vector has no place, so a translation leaves it alone.
  ExpectNear(move * X, X);

  ZavMathTransformation back;
  EXPECT_EQ((move * turn).GetInverse(back), S_OK);
  EXPECT_TRUE((back * move * turn).IsIdentity());
  // Scaling by 0 collapses space to a point and cannot be undone.
  EXPECT_EQ(ZavMathTransformation(ZavMathPoint(), 0).GetInverse(back), E_FAIL);

  double coefficients[12];
  EXPECT_EQ((move * turn).GetCoefficients(12, coefficients), S_OK);
  EXPECT_EQ(back.SetCoefficients(12, coefficients), S_OK);
  // Tolerance 0 asks for the very same coefficients, without any rounding on the way.
  EXPECT_TRUE(back.IsSameAs(move * turn, 0));
  coefficients[4] = std::nan("");
  EXPECT_EQ(back.SetCoefficients(12, coefficients), E_INVALIDARG);
  EXPECT_TRUE(back.IsSameAs(move * turn, 0));
}

TEST(MathTransformation, FindsTheAxisOfATurn) {
  for (const ZavMathVector& direction : {X, Y, Z, ZavMathVector(1, -2, 3)})
    for (double degrees : {0.1, 30., 119., 121., 179.99, 180.}) {
      const ZavMathLine axis(ZavMathPoint(3, -4, 5), direction);
      ZavMathLine found;
      double angle = 0;
      ASSERT_TRUE(ZavMathTransformation(axis, degrees * ZavDegreeToRadian).IsRotation(0, angle, found)) << degrees;
      EXPECT_NEAR(angle * ZavRadianToDegree, degrees, 1e-6);
      EXPECT_TRUE(found.GetDirection().IsParallel(direction));
      EXPECT_LT(found.DistanceTo(axis.GetOrigin()), 1e-6) << degrees;
      // IsParallel also accepts the opposite sense, so it takes the rebuilt transformation to show
      // that the sense of the axis and the sign of the angle belong together.
      EXPECT_TRUE(
          ZavMathTransformation(found, angle).IsSameAs(ZavMathTransformation(axis, degrees * ZavDegreeToRadian)));
    }
}

TEST(MathTransformation, TellsKindsApart) {
  const ZavMathLine axis({1, 2, 3}, Z);
  // Kinds overlap: the identity counts as a translation but not as a rotation, and scaling by -1
  // about a point is an isometry too. A screw is neither translation nor rotation, as it turns
  // about its axis and also moves along it. The product is the determinant: 2 * 2 * 2 = 8 for the
  // scaling, -1 where orientation is reversed.
  const struct {
    const char* name;
    ZavMathTransformation transformation;
    bool translation, rotation, scaling, isometry;
    double product;  // of the eigenvalues
  } cases[] = {
      {"identity", {}, true, false, false, true, 1},
      {"translation", ZavMathTransformation(X), true, false, false, true, 1},
      {"turn", {axis, 1}, false, true, false, true, 1},
      {"screw", ZavMathTransformation(Z) * ZavMathTransformation(axis, 1), false, false, false, true, 1},
      {"mirror", ZavMathTransformation(ZavMathPlane({5, 0, 0}, X)), false, false, false, true, -1},
      {"scaling", {ZavMathPoint(1, 1, 1), 2}, false, false, true, false, 8},
      {"through a point", {ZavMathPoint(1, 1, 1), -1}, false, false, true, true, -1},
  };
  for (const auto& [name, transformation, translation, rotation, scaling, isometry, product] : cases) {
    SCOPED_TRACE(name);
    ZavMathLine found;
    double values[3];
    transformation.GetEigenValues(values);
    EXPECT_EQ(transformation.IsTranslation(), translation);
    EXPECT_EQ(transformation.IsRotation(0, found), rotation);
    EXPECT_EQ(transformation.IsScaling(), scaling);
    EXPECT_EQ(transformation.IsIsometry(), isometry);
    EXPECT_NEAR(values[0] * values[1] * values[2], product, 1e-9);
  }
}

TEST(MathTransformation, MirrorsKeepFramesDirect) {
  const ZavMathTransformation mirror(ZavMathPlane({5, 0, 0}, X));
  ExpectNear(mirror * ZavMathPoint(1, 2, 3), ZavMathPoint(9, 2, 3));
  const ZavMathPlane plane = mirror * ZavMathPlane({1, 0, 0}, X);
  ExpectNear(plane.GetNormal(), -X);
  const ZavMathAxis axis = mirror * ZavMathAxis({1, 0, 0}, X + Z);
  EXPECT_TRUE(axis.IsDirect());
  // The third direction X + Z is mirrored to Z - X. A mirror alone would turn the frame
  // left-handed, so another direction has to give way for the axis to stay direct.
  ExpectNear(axis.GetThirdDirection(), (Z - X).Normalized());
}

TEST(MathBox, EmptyBoxesAddNothing) {
  ZavMathBox box({0, 0, 0}, {2, 4, 6});
  box.AddInside(ZavMathBox());
  EXPECT_NEAR(box.Volume(), 48, 1e-12);
  EXPECT_EQ(ZavMathBox().Volume(), 0);
  EXPECT_TRUE(box.IsContaining(ZavMathBox()));
  box.LocalScale(0.5);
  // The scaling keeps the centre (1, 2, 3); the half lengths 1, 2, 3 shrink to 0.5, 1, 1.5.
  ExpectNear(box.GetLowLimit(), ZavMathPoint(0.5, 1, 1.5));
  // The half length along x is 0.5, less than the 0.6 taken off at both ends, so nothing is left.
  box.Inflate(-0.6);
  EXPECT_TRUE(box.IsEmpty());
}

TEST(MathOBB, FitsATurnedPlate) {
  const ZavMathTransformation turn(ZavMathLine({1, 2, 3}, {1, 2, 3}), 0.7);
  ZavListValZavMathPoint points, corners;
  // The three bits of i choose a corner of the plate: i = 5 gives (100, 0, 2).
  for (int i = 0; i < 8; ++i) points.Append(turn * ZavMathPoint(i & 1 ? 100 : 0, i & 2 ? 60 : 0, i & 4 ? 2 : 0));
  points.Append(turn * ZavMathPoint(95, 55, 2));  // more to one side, so that the scatter leans
  points.Append(turn * ZavMathPoint(90, 50, 2));

  ZavMathOBB box;
  EXPECT_EQ(box.DefineElements({}), E_INVALIDARG);
  ASSERT_EQ(box.DefineElements(points), S_OK);
  EXPECT_NEAR(box.Volume(), 12000, 1e-3);
  EXPECT_NEAR(box.GetHalfLengths()[2], 1, 1e-6);
  ExpectNear(box.GetCenter(), turn * ZavMathPoint(50, 30, 1));
  box.GetCorners(corners);
  EXPECT_EQ(corners.Size(), 8);

  // One point is enough for a box, though one without extent; no points at all are refused above.
  ASSERT_EQ(box.DefineElements({ZavMathPoint(1, 1, 1)}), S_OK);
  EXPECT_EQ(box.Volume(), 0);
}

TEST(MathMatrix, MainDirectionsAreRepeatable) {
  ZavMath3x3Matrix inertia({2, 0, 0}, {0, 3, 0}, {0, 0, 1});
  ZavMathVector axes[3];
  int flags[3];
  inertia.EigenVectors(axes, flags);
  // The axes come in order of rising eigenvalue: 1 belongs to Z, 2 to X and 3 to Y.
  ExpectNear(axes[0], Z);
  ExpectNear(axes[1], X);
  ExpectNear(axes[2], Y);
  EXPECT_TRUE(flags[0] && flags[1] && flags[2]);
  // Now 3 occurs twice, and any two orthogonal directions in the XY plane would do. The flags mark
  // just the first axis, that of 1, as determined.
  inertia(0, 0) = 3;
  inertia.EigenVectors(axes, flags);
  EXPECT_TRUE(flags[0] && !flags[1] && !flags[2]);
}

TEST(Tolerance, LongNumbersGetMoreSlack) {
  const ZavTolerance& tolerance = ZavGetDefaultTolerance();
  // The slack is about 0.001 here: 1.0009 still equals 1, while 1.0011 is greater.
  EXPECT_TRUE(tolerance.IsEqual(1, 1.0009));
  EXPECT_TRUE(tolerance.IsGreater(1.0011, 1));
  EXPECT_FALSE(tolerance.IsGreater(1, 1.5));
  EXPECT_EQ(tolerance.GetScale(), 1e6);
  EXPECT_NO_THROW(ZavToleranceError(tolerance));
  EXPECT_THROW(ZavToleranceError(ZavTolerance(-1)), ZavError);
}

}  // namespace
