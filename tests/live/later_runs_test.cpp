/*
 * Runs the same operator several times with changed input and checks that each result fits the
 * newest input. The fixture puts a mirror plane at x = 0 into the services, so what is asked of
 * one face or body can reach its mirror image, too. ExpectVolume sets the DRep behaviour, runs and
 * then measures, so changes of the input have to come before it.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavDynFilletRadius.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWumBaseServices.h"

// A run is that of a new operator, whatever earlier ones found out.
class LaterRuns : public testing::Test {
 protected:
  LaterRuns() { services.AppendMirrorPlane(ZavMathPlane(ZavMathPoint(0, 0, 0), ZavMathVector(1, 0, 0))); }
  void ExpectVolume(ZavRiloShapeOperator& op, double volume) {
    op.SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op.Run(), 0) << op.GetLastErrorText();
    EXPECT_NEAR(Volume(op.GetResult()), volume, 0.01);
  }

  Scene scene;
  ZavWumBaseServices services;
};

TEST_F(LaterRuns, TakeANewValueForTheImageOfAFace) {
  ZavBody* block = scene.Block({-50, 0, 0}, {50, 60, 40});
  ZavFace *left = FaceAt(block, {-50, 30, 20}), *right = FaceAt(block, {50, 30, 20});
  const auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, block, {left}, 5);
  offset->SetWumBaseServices(&services);
  ExpectVolume(*offset, 110 * 2400);
  // So far the right face moved as the image of the left one: 100 + 5 + 5 = 110. With a value of
  // its own the length is 100 + 5 + 20 = 125.
  offset->AppendThicknessFaceInputData({right}, 20);
  ExpectVolume(*offset, 125 * 2400);

  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block, {left},
                                                       ZavMathTransformation(ZavMathVector(-5, 0, 0)));
  move->SetWumBaseServices(&services);
  ExpectVolume(*move, 110 * 2400);
  move->AppendOtherTransformation({right}, ZavMathTransformation(ZavMathVector(20, 0, 0)));
  ExpectVolume(*move, 125 * 2400);
  // Both faces are named by now, so the length stays 125 without the plane.
  move->SetWumBaseServices(nullptr);
  ExpectVolume(*move, 125 * 2400);
}

TEST_F(LaterRuns, KnowTheBodiesAndPlanesThatWereNamedLast) {
  ZavBody *left = scene.Block({-110, 0, 0}, {-10, 60, 40}), *right = scene.Block({10, 0, 0}, {110, 60, 40});
  const auto round = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, right);
  ZavDynFilletRadius five(5);
  round->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(right, {60, 0, 40})}, {&five}));
  round->SetDRepBehavior(&scene.behavior);
  const auto expectBodies = [&](int count) {
    ASSERT_EQ(round->Run(), 0) << round->GetLastErrorText();
    ZavListPtrZavBody results;
    round->GetBodyResults(results);
    EXPECT_EQ(results.Size(), count);
  };
  round->SetWumBaseServices(&services);
  round->SetBodiesInSession({right});
  expectBodies(1);
  // The left body is the mirror image of the right one, and counts once it is in the session.
  round->SetBodiesInSession({right, left});
  expectBodies(2);
  round->SetWumBaseServices(nullptr);
  expectBodies(1);
}
