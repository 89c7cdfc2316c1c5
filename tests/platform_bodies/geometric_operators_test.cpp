/*
 * Checks measuring, distance, intersection, projection and copying against values that can be
 * worked out by hand. The operators share one pattern: create with the inputs, call Run, test its
 * return code, then read the results. The fixture supplies a factory and a cylinder of radius 5
 * about the z axis, which several tests cut, project onto, offset or copy.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "Solids.h"
#include "ZavDistanceBodyBody.h"
#include "ZavGeometricTools.h"
#include "ZavIntersectionCrvSur.h"
#include "ZavMassProperties.h"
#include "ZavProjectionPtSur.h"
#include "ZavTransfoManager.h"

class GeometricOperators : public testing::Test {
 protected:
  Scene scene;
  ZavSurface* cylinder = scene.factory.CreateCylinder(ZavMathAxis(ZavMathPoint(0, 0, 0)), 5);
};

TEST_F(GeometricOperators, Measures) {
  const ZavBody* block = scene.Block(10, 20, 30);
  const auto solid = ZavDynCreateMassProperties3D(&scene.topData, block);
  // 10 * 20 * 30 = 6000 for the volume, and 2 * (200 + 300 + 600) = 2200 for the area.
  EXPECT_NEAR(solid->GetVolume(), 6000, 1e-6);
  EXPECT_NEAR(solid->GetArea(), 2200, 1e-6);
  EXPECT_NEAR(solid->GetCenter().DistanceTo({5, 10, 15}), 0, 1e-9);
  // Taken about the centre of mass at density one: for the x axis the sides 20 and 30 count, which
  // gives 650000.
  EXPECT_NEAR(solid->GetInertia()(0, 0), 6000 * (400 + 900) / 12., 1e-3);
  const auto side = ZavDynCreateMassProperties3D(&scene.topData, FaceAt(block, {10, 10, 15}));
  // A face has an area, here 20 * 30, but its volume is zero.
  EXPECT_NEAR(side->GetArea(), 600, 1e-6);
  EXPECT_EQ(side->GetVolume(), 0);
  EXPECT_EQ(ZavDynCreateMassProperties3D(&scene.topData, static_cast<const ZavBody*>(nullptr)), nullptr);

  const ZavCurve* circle = scene.factory.CreateCircle(ZavMathPlane(), 2);
  const auto length = ZavDynCreateMassProperties1D(nullptr, circle);
  EXPECT_NEAR(length->GetLength(), 4 * std::numbers::pi, 1e-6);
  // An arc of length 2 on a radius of 2 spans an angle of 1, starting from parameter 0.
  EXPECT_NEAR(length->GetParamAtLength(0, 2), 1, 1e-6);
}

TEST_F(GeometricOperators, NearestCells) {
  const ZavBody *a = scene.Block(10, 10, 10), *b = scene.Block({13, 0, 0}, {20, 10, 10});
  ZavListPtrZavCell ofA, ofB;
  a->GetAllCells(2, ofA);
  b->GetAllCells(2, ofB);
  const auto distance = ZavHoxCreateDistanceBodyBodyOp(ofA, ofB);
  ASSERT_EQ(distance->Run(), 0);
  EXPECT_NEAR(distance->GetDistance(), 3, 1e-9);
  // An empty list isn't an exception but a return code other than 0.
  EXPECT_EQ(ZavHoxCreateDistanceBodyBodyOp({}, ofB)->Run(), 1);
}

TEST_F(GeometricOperators, LinesMeetACylinder) {
  const ZavCurve* line = scene.factory.CreateLine({-10, 3, 7}, {10, 3, 7});
  // At y = 3 the radius of 5 leaves x = -4 and x = 4. The line starts at x = -10, so the second
  // point has parameter 14.
  const auto crossing = ZavCreateIntersection(line, cylinder);
  ASSERT_EQ(crossing->Run(), 0);
  ASSERT_EQ(crossing->GetPoints().size(), 2u);
  EXPECT_NEAR(crossing->GetPoints()[0].point.DistanceTo({-4, 3, 7}), 0, 1e-6);
  EXPECT_NEAR(crossing->GetPoints()[1].onCurve, 14, 1e-6);
  // Limits take effect with the next Run. Parameters 0 to 10 end at x = 0 and keep only the point
  // at parameter 6.
  crossing->SetLimits(ZavCrvLimits(0, 10));
  crossing->Run();
  EXPECT_EQ(crossing->GetPoints().size(), 1u);

  // Distances are signed along the direction: from x = 3 it is 2 forward to x = 5 and 8 back to x
  // = -5.
  const auto projection = ZavCreateProjection({3, 0, 7}, cylinder, {1, 0, 0});
  ASSERT_EQ(projection->Run(), S_OK);
  ASSERT_EQ(projection->GetSolutions().size(), 2u);
  EXPECT_NEAR(projection->GetSolutions()[0].distance, 2, 1e-6);
  EXPECT_NEAR(projection->GetSolutions()[1].distance, -8, 1e-6);
  // From outside and parallel to the axis the cylinder is never met, which is a failure and not an
  // empty success.
  EXPECT_EQ(ZavCreateProjection({9, 0, 7}, cylinder, {0, 0, 1})->Run(), E_FAIL);
}

TEST_F(GeometricOperators, SmallQuestions) {
  ZavCurve *line = scene.factory.CreateLine({0, 0, 0}, {5, 0, 0}),
           *circle = scene.factory.CreateCircle(ZavMathPlane(), 2);
  ZavMathPlane plane;
  // The result tells what holds the curves: 1 a line, 2 a plane, 3 neither.
  EXPECT_EQ(ZavCreateCurveAffineSupport({line}, plane), 1);
  EXPECT_EQ(ZavCreateCurveAffineSupport({line, circle}, plane), 2);
  EXPECT_NEAR(std::abs(plane.GetNormal().GetZ()), 1, 1e-9);
  EXPECT_EQ(ZavCreateCurveAffineSupport({circle, scene.factory.CreateLine({0, 0, 0}, {0, 0, 5})}, plane), 3);

  // The offset of a cylinder ends at its axis; outwards it goes on.
  EXPECT_NEAR(ZavLocalMaxOffset(cylinder, {0, 0}, -20), -5, 1e-9);
  EXPECT_NEAR(ZavLocalMaxOffset(cylinder, {0, 0}, 20), 20, 1e-9);

  ZavSurParam at;
  const ZavSurface* floor = scene.factory.CreatePlane(ZavMathPlane());
  // The nearest point of the unbounded plane would be at x = 50; the limits stop it at 10.
  ASSERT_TRUE(ZavHoxCreateDistanceMinLim({50, 3, 9}, floor, {0, 0, 10, 10}, at));
  EXPECT_NEAR(floor->EvalPoint(at).GetX(), 10, 0.2);
}

TEST_F(GeometricOperators, CopiesKnowWhatTheyAreCopiesOf) {
  ZavBody* block = scene.Block(10, 10, 10);
  ZavTransfoManager manager(Up(50), &scene.factory);
  manager.Add(block);
  manager.Add(cylinder);
  ASSERT_EQ(manager.Run(), 0);
  const ZavBody* copy = ZavCast<ZavBody>(manager.ReadImage(block));
  ASSERT_NE(copy, nullptr);
  // Only the body was added, yet its faces have images too: the top goes from z = 10 to 60.
  EXPECT_EQ(manager.ReadImage(FaceAt(block, {5, 5, 10})), FaceAt(copy, {5, 5, 60}));
  EXPECT_EQ(manager.ReadImage(cylinder)->GetType(), ZavTypeId_Cylinder);
  EXPECT_EQ(manager.ReadImage(scene.Block(1, 1, 1)), nullptr);
}
