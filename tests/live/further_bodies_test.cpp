// Cells of a further body are edited like those of the first one.

#include <gtest/gtest.h>

#include <cmath>

#include "Solids.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeCircularShapeOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeReplaceFaceOpe.h"
#include "ZavRiloShapeSplitOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavfynBodyUtil.h"

namespace {

// Runs one operator on two separate solids at once and checks the volumes of both results. Each
// test makes an operator for the first solid; the shared helper then adds cells of the second,
// runs the operator and compares the results, that of the first solid in front. Except for the
// caps, expected values start from blocks of 40 * 30 * 20 = 24000 and 50 * 30 * 20 = 30000.
class FurtherBodies : public testing::Test {
 protected:
  // Runs twice: later runs change both as well.
  void ExpectVolumes(ZavRiloShapeModifyFaceOperator& op, const ZavListPtrZavCell& cells, double first, double second) {
    op.SetDRepBehavior(&scene.behavior);
    op.AddSelectedCellsFromBody(cells, other);
    for (int run = 1; run <= 2; ++run) {
      SCOPED_TRACE(run);
      ASSERT_EQ(op.Run(), 0) << op.GetLastErrorText();
      ZavListPtrZavBody results;
      op.GetBodyResults(results);
      // Lists count from 1, and a failed assertion leaves this helper before results[2] is read,
      // though not the test that called it.
      ASSERT_EQ(results.Size(), 2);
      EXPECT_NEAR(Volume(results[1]), first, 0.01);
      EXPECT_NEAR(Volume(results[2]), second, 0.01);
    }
  }
  // Has to stand before the members below, whose initialisers build their solids in it.
  Scene scene;
  ZavBody *body = scene.Block(40, 30, 20), *other = scene.Block({100, 0, 0}, {150, 30, 20});
  ZavFace *side = FaceAt(body, {20, 0, 10}), *otherSide = FaceAt(other, {120, 0, 10});
  // A sheet in the plane y = 5 that crosses both blocks, 5 behind their sides at y = 0.
  ZavBody* wall = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(scene.Block({-50, 5, -50}, {200, 90, 90}), {0, 5, 0})});
};

}  // namespace

TEST_F(FurtherBodies, GetTheSameDrafts) {
  const auto draft = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, body, {side}, std::atan(0.1));
  draft->SetNeutral({FaceAt(body, {20, 15, 0})});
  // At the height of 20 the sides have leant in by 20 * 0.1 = 2, so a triangle of 2 * 20 / 2 = 20
  // is lost along each length.
  ExpectVolumes(*draft, {otherSide}, 24000 - 20 * 40, 30000 - 20 * 50);
}

TEST_F(FurtherBodies, GetTheSameRoundsAndBevels) {
  const ZavListPtrZavEdge edge{EdgeNear(body, {20, 0, 20})};
  const ZavListPtrZavCell otherEdge{EdgeNear(other, {120, 0, 20})};
  ExpectVolumes(
      *ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, body, edge, {}, ZavDynChamfer_TwoLengths, 4, 4),
      otherEdge, 24000 - 8 * 40, 30000 - 8 * 50);
  const auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, body);
  ZavDynFilletRadius radius(4);
  ASSERT_EQ(fillet->AppendRibbon(new ZavDynEdgeFilletRibbon(edge, {&radius})), S_OK);
  // A round takes the square of 4 * 4 less a quarter of a disc, 4 * pi; the bevel above takes the
  // triangle of 8.
  ExpectVolumes(*fillet, otherEdge, 24000 - (16 - 4 * M_PI) * 40, 30000 - (16 - 4 * M_PI) * 50);
}

TEST_F(FurtherBodies, GetTheSameSkinsAndCuts) {
  const auto replace = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, body, {side});
  replace->SetSubstituteSkin(wall);
  ExpectVolumes(*replace, {otherSide}, 24000 - 5 * 800, 30000 - 5 * 1000);
  const auto split = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, body, wall, ZavDynSplit_FirstSide);
  // Starts from the whole blocks again and keeps the slabs between y = 0 and the sheet.
  ExpectVolumes(*split, {otherSide}, 5 * 800, 5 * 1000);
}

TEST_F(FurtherBodies, GetTheSameCaps) {
  body = scene.Cylinder(0, 0, 10, 20), other = scene.Cylinder(100, 0, 8, 20);
  const auto bulge =
      ZavCreateRiloShapeCircularShapeOpe(scene.factory, scene.topData, *body, {FaceAt(body, {0, 0, 20})}, 3, true);
  // Volume of a spherical cap of height 3, where 9 is the height squared.
  const auto cap = [](double radius) { return M_PI * 3 / 6 * (3 * radius * radius + 9); };
  ExpectVolumes(*bulge, {FaceAt(other, {100, 0, 20})}, M_PI * 2000 + cap(10), M_PI * 64 * 20 + cap(8));
}

TEST_F(FurtherBodies, KeepValuesOfTheirOwn) {
  const auto by = [](double way) { return ZavMathTransformation(ZavMathVector(0, -way, 0)); };
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {side}, by(3));
  move->AppendOtherTransformation({otherSide}, by(5));
  // The second side is selected once more here and still moves by its own 5, not by 3.
  ExpectVolumes(*move, {otherSide}, 24000 + 3 * 800, 30000 + 5 * 1000);
  const auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, body);
  ZavDynFilletRadius radius(4), otherRadius(2);
  ZavEdge* otherEdge = EdgeNear(other, {120, 0, 20});
  fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(body, {20, 0, 20})}, {&radius}));
  fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({otherEdge}, {&otherRadius}));
  ExpectVolumes(*fillet, {otherEdge}, 24000 - (16 - 4 * M_PI) * 40, 30000 - (4 - M_PI) * 50);
}
