/*
 * Checks both forms of CrossingsOf: two surfaces give the curves in which they meet, a curve and a
 * surface give the parameters on the curve. The inputs are mostly ones where surfaces touch, share
 * an axis or begin just where they meet, so a count alone proves little, and points of the results
 * are measured against the shapes again. The last tests limit the search with an EditEffort and
 * expect KernelFailure once that is used up. EditEffort::Worked is a running total, so time is
 * taken as a difference of two readings.
 */
#include <gtest/gtest.h>

#include <GeomAdaptor_Curve.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Cylinder.hxx>
#include <gp_Lin.hxx>

#include "CrossingKernel.h"
#include "EditEffort.h"
#include "ResultKernel.h"

TEST(Crossings, EndWhereAPlaneRunsAlongTheLineAtWhichARoundSurfaceBegins) {
  const struct {
    Handle(Geom_Surface) round, plane;
    // Each plane touches its round surface along the line where the angle is 0, and this point
    // lies on that line. For the cone it is 95 + 5 = 100 in x, and 100 + 39.6 equals the 99.8 +
    // 39.8 of the plane.
    gp_Pnt common;
  } cases[] = {
      {new Geom_ConicalSurface(gp_Ax3({95, 5, 39.6}, -gp::DZ(), gp::DX()), M_PI / 4, 5),
       new Geom_Plane({99.8, 60, 39.8}, gp_Dir(1, 0, 1)),
       {100, 5, 39.6}},
      {new Geom_CylindricalSurface(
           gp_Ax3({9.8, 3 - 0.4 / std::sqrt(5), 10 - 0.2 / std::sqrt(5)}, {0, 1, -2}, {0, 2, 1}), 0.2),
       new Geom_Plane({10, 3, 10}, gp_Dir(0, -2, -1)),
       {9.8, 3, 10}},
  };
  for (const auto& [round, plane, common] : cases) {
    const auto lines = CrossingsOf(round, plane, {});
    ASSERT_FALSE(lines.empty());
    for (const auto& line : lines) {
      ASSERT_EQ(GeomAdaptor_Curve(line).GetType(), GeomAbs_Line);
      EXPECT_TRUE(ParameterOn(line, common, 1e-6));
    }
  }
}

// Along the side of a rib on a tapered boss, a hair aside is as good as a long way up.
TEST(Crossings, OfSteepConesAndPlanesHoldPointsBesideThem) {
  const auto lines = CrossingsOf(new Geom_ConicalSurface(gp_Ax3(), -1.3 * M_PI / 180, 9.6),
                                 new Geom_Plane(gp_Pnt(0, 0.9, 0), gp::DY()), {});
  // At height 0 the crossing has x = sqrt(9.6 * 9.6 - 0.81), and the point lies 5e-8 outside it,
  // within the tolerance of 1e-7. On a side that leans by 1.3 degrees, that much in x corresponds
  // to about 2.2e-6 in height, far more than the tolerance.
  const gp_Pnt beside(std::sqrt(9.6 * 9.6 - 0.9 * 0.9) + 5e-8, 0.9, 0);
  EXPECT_TRUE(
      std::ranges::any_of(lines, [&](const auto& line) { return ParameterOn(line, beside, 1e-7).has_value(); }));
}

// Files round what they hold: the axis of the last cone is off in its last digits.
TEST(Crossings, AreCirclesWhereSurfacesTurnAboutOneAxis) {
  const gp_Ax3 frame({1, 2, 3}, {0, 1, 2}), rounded({1, 2, 3 + 1e-12}, {0, -1, -2 - 1e-11});
  const Handle(Geom_Surface) torus = new Geom_ToroidalSurface(frame, 12, 3.5);
  const struct {
    Handle(Geom_Surface) one, other;
    size_t count;
    // Where the sphere of radius 12 meets the tube, r * r + z * z = 144 and (r - 12) * (r - 12) +
    // z * z = 12.25, which gives r = 12 - 12.25 / 24. The cones open in opposite directions from
    // radii 5 and 7 in one plane, so they meet halfway, at 6.
    double radius;
  } cases[] = {{torus, new Geom_CylindricalSurface(frame, 10), 2, 10},
               {torus, new Geom_SphericalSurface(frame, 12), 2, 12 - 3.5 * 3.5 / 24},
               {new Geom_ConicalSurface(frame, M_PI / 3, 5), new Geom_ConicalSurface(rounded, M_PI / 3, 7), 1, 6}};
  for (const auto& [one, other, count, radius] : cases) {
    const auto rings = CrossingsOf(one, other, {});
    ASSERT_EQ(rings.size(), count);
    for (const auto& ring : rings) {
      ASSERT_EQ(GeomAdaptor_Curve(ring).GetType(), GeomAbs_Circle);
      EXPECT_NEAR(GeomAdaptor_Curve(ring).Circle().Radius(), radius, 1e-9);
    }
  }
}

// As unequal rounds of a corner do. The axes stand at any angle, and the solid in any way.
TEST(Crossings, OfCylindersThatTouchAreTwoLoopsFromThere) {
  const gp_Pnt touching(1, 2, 3);
  for (const double turn : {0., 0.7, 1.6, 2.})
    for (const gp_Dir& axis : {gp_Dir(1, 0, 0), gp_Dir(2, -1, 0)}) {
      const auto cylinder = [&](const gp_Dir& along, double radius) {
        // The axis runs one radius below the touching point, so both cylinders pass through it
        // with the same normal. The shift by 7 only moves the origin along the axis, and the turn
        // is about a line through the point, which therefore stays in place.
        const gp_Ax3 frame(touching.Translated(gp_Vec(0, 0, -radius) + gp_Vec(along) * 7), along);
        return gp_Cylinder(frame.Rotated({touching, {3, -8, 5}}, turn), radius);
      };
      const gp_Cylinder wide = cylinder(axis, 3), narrow = cylinder({0, 1, 0}, 2);
      const auto loops = CrossingsOf(new Geom_CylindricalSurface(wide), new Geom_CylindricalSurface(narrow), {});
      ASSERT_EQ(loops.size(), 2);
      for (const auto& loop : loops) {
        const GeomAdaptor_Curve curve(loop);
        EXPECT_LT(curve.Value(curve.FirstParameter()).Distance(touching), 1e-6);
        EXPECT_LT(curve.Value(curve.LastParameter()).Distance(touching), 1e-6);
        // The ends are checked above; these samples between them must lie on both cylinders, or a
        // loop could leave the surfaces on its way.
        for (double share = 0.01; share < 1; share += 0.07)
          for (const gp_Cylinder& round : {wide, narrow}) {
            const gp_Pnt at = curve.Value(curve.FirstParameter() * (1 - share) + curve.LastParameter() * share);
            EXPECT_NEAR(gp_Lin(round.Axis()).Distance(at), round.Radius(), 1e-6);
          }
      }
    }
}

TEST(Crossings, AreAsLongInEveryTurn) {
  const auto ring = GeomConvert::CurveToBSplineCurve(new Geom_Circle(gp::XOY(), 2));
  const double period = PeriodOf(ring), first = ring->FirstParameter();
  // Without a period the stretches below would be empty. They begin within the curve, before it or
  // turns after it, and each is one full circle of 2 * pi * 2.
  ASSERT_GT(period, 0);
  for (const double turns : {0., 0.3, -0.3, 5.})
    EXPECT_NEAR(LengthBetween(ring, first + turns * period, first + (turns + 1) * period), 4 * M_PI, 1e-6) << turns;
}

// A line of waves, one in each stretch, through a surface of as many pieces.
// In the plane of its greatest circle a torus has the radii 13 and 7; one that gets through its own axis, 5 and 1.
TEST(Crossings, OfCirclesWithATorusAreAllFound) {
  const gp_Ax3 frame(gp_Pnt(5, -2, 3), gp_Dir(1, 2, 3));
  const struct {
    double major, minor, off, radius;
    // A circle covers the distances from |off - radius| to off + radius from the centre. Each of
    // the two radii of the torus strictly between them gives two crossings, and one just reached
    // gives a single one: 16 - 3 = 13 touches the outer circle once. A circle that coincides with
    // the outer one, as with off 0 and radius 13, counts as none.
    size_t count;
  } cases[] = {{10, 3, 10, 5, 4}, {10, 3, 10, 3.5, 4}, {10, 3, 16, 3, 1}, {10, 3, 10, 2.9, 0},
               {10, 3, 0, 13, 0}, {2, 3, 4.5, 1, 2},   {2, 3, 1, 0.5, 2}, {2, 3, 3, 1.9, 0}};
  for (const auto& [major, minor, off, radius, count] : cases) {
    const Handle(Geom_Surface) torus = new Geom_ToroidalSurface(frame, major, minor);
    for (const double turn : {0., 1., 3.}) {
      gp_Ax2 place = frame.Ax2().Translated(off * gp_Vec(frame.XDirection()));
      // The circle turns about its own centre, so it stays where it is and only its starting point
      // moves; the count must not depend on that.
      place.Rotate(place.Axis(), turn);
      const Handle(Geom_Circle) circle = new Geom_Circle(place, radius);
      const Handle(Geom_Curve) spline = GeomConvert::CurveToBSplineCurve(circle);
      for (const Handle(Geom_Curve) & curve : {Handle(Geom_Curve)(circle), spline}) {
        const std::vector<double> places = CrossingsOf(curve, torus);
        EXPECT_EQ(places.size(), count) << major << " " << off << " " << radius << " " << turn;
        for (const double t : places) {
          const double height = curve->Value(t).Distance(frame.Location());
          EXPECT_NEAR(std::min(std::abs(height - major - minor), std::abs(height - std::abs(major - minor))), 0, 1e-6);
        }
      }
    }
  }
}

TEST(Crossings, OfSplinesLeavePiecesOutThatLieApart) {
  constexpr int Stretches = 100;
  constexpr double Height = 0.2, Enough = 0.5;  // seconds; it takes a tenth
  TColStd_Array1OfReal knots(0, Stretches);
  TColStd_Array1OfInteger multiplicities(0, Stretches);
  TColgp_Array1OfPnt line(0, Stretches + 1);
  TColgp_Array2OfPnt ground(0, Stretches + 1, 0, 1);
  // Threefold end knots make the curve of degree 2 begin and end at its outer poles. The
  // multiplicities add up to 3 + 99 + 3 = 105, which has to equal the 102 poles plus the degree
  // plus 1.
  for (int i = 0; i <= Stretches; i++) knots(i) = i, multiplicities(i) = i % Stretches == 0 ? 3 : 1;
  for (int i = 0; i <= Stretches + 1; i++) {
    // Away from the ends a wave peaks at (6 - 1 - 1) / 8 = 0.5, so it does rise through the height
    // of 0.2.
    line(i) = {double(i), 0, i % 2 == 0 ? 1. : -1.};
    for (const int side : {0, 1}) ground(i, side) = {double(i), 2. * side - 1, Height};
  }
  TColStd_Array1OfReal across(0, 1);
  TColStd_Array1OfInteger ends(0, 1);
  across(0) = 0, across(1) = 1, ends.Init(2);
  const Handle(Geom_BSplineCurve) waves = new Geom_BSplineCurve(line, knots, multiplicities, 2);
  const double start = EditEffort::Worked();
  const std::vector<double> found =
      CrossingsOf(waves, new Geom_BSplineSurface(ground, knots, across, multiplicities, ends, 2, 1));
  EXPECT_LT(EditEffort::Worked() - start, Enough);
  size_t expected = 0;
  const auto isAbove = [&](int step) { return waves->Value(step * 0.01).Z() > Height; };
  // Counts the changes of side in steps of a hundredth of a stretch, which gives an expected
  // number that does not rely on the search.
  for (int step = 1; step <= 100 * Stretches; step++) expected += isAbove(step) != isAbove(step - 1);
  EXPECT_EQ(found.size(), expected);
  for (const double at : found) EXPECT_NEAR(waves->Value(at).Z(), Height, 1e-6);
}

namespace {

// A free form of waves, whose poles lie off by this much to either side.
Handle(Geom_BSplineSurface) Waves(int count, double off = 0) {
  TColgp_Array2OfPnt poles(1, count, 1, count);
  for (int i = 1; i <= count; i++)
    for (int j = 1; j <= count; j++)
      poles(i, j) = {0.1 * i, 0.1 * j, std::sin(0.1 * i) * std::sin(0.2 * j) + ((i + j) % 2 == 0 ? off : -off)};
  constexpr int Degree = 5;
  // Knots at both ends count Degree + 1 times and the others once, which adds up to count + Degree
  // + 1 as a spline needs. The count has to be at least 6, or no two different knots are left.
  const int last = count - Degree + 1;
  TColStd_Array1OfReal knots(1, last);
  TColStd_Array1OfInteger multiplicities(1, last);
  for (int i = 1; i <= last; i++) knots(i) = i, multiplicities(i) = i == 1 || i == last ? Degree + 1 : 1;
  return new Geom_BSplineSurface(poles, knots, knots, multiplicities, multiplicities, Degree, Degree);
}

}  // namespace

// The kernel looked for ten seconds where such a line comes from and goes to.
TEST(Crossings, OfALineThatPassesBesideAFreeFormAreNone) {
  const Handle(Geom_BSplineSurface) waves = Waves(66);
  // All but vertical, by less than a millionth. The poles begin at x = 0.1, so the line at -0.4
  // misses the surface, while the one at 3.4 goes through it once.
  const gp_Dir upwards(1.4e-29, -4.7e-7, 1);
  EXPECT_TRUE(CrossingsOf(new Geom_Line({-0.4, 3.3, -5}, upwards), waves).empty());
  EXPECT_EQ(CrossingsOf(new Geom_Line({3.4, 3.3, -5}, upwards), waves).size(), 1);
}

// The kernel follows hundreds of lines between them.
TEST(Crossings, OfCurvesThatRunAlmostOnAFreeFormEndWithTheEffort) {
  const EditEffort effort(0.2);
  // The poles of the first surface lie 1e-6 above and below those of the second in turn, so the
  // curve keeps weaving about the other surface.
  EXPECT_THROW(CrossingsOf(Waves(40, 1e-6)->UIso(20.3), Waves(40)), KernelFailure);
}

TEST(Crossings, OfFreeFormsThatLieAlmostOnEachOtherEndWithTheEffort) {
  const EditEffort effort(0.2);
  const double start = EditEffort::Worked();
  EXPECT_THROW(CrossingsOf(Waves(40), Waves(40, 1e-5), {}), KernelFailure);
  EXPECT_TRUE(EditEffort::IsSpent());
  // Stopping at 0.2 is not enough if it is noticed late: the search may overrun its limit by no
  // more than 0.1.
  EXPECT_LT(EditEffort::Worked() - start, 0.3) << "the next search needs the rest";
}
