// Moves by a good part of a solid's size: faces get beyond the ends of what stands beside them. The result is what
// comes out when the solid is built with the new size.

#include <gtest/gtest.h>

#include "IsSolid.h"
#include "LeanedBody.h"
#include "Solids.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

class FarMoves : public testing::Test {
 protected:
  // Moves the face at a point of one solid, which then is as the other one.
  void ExpectMove(ZavBody* solid, const ZavMathPoint& face, const ZavMathTransformation& way, const ZavBody* wanted) {
    const auto op =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, solid, {FaceAt(solid, face)}, way);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_EQ(op->GetLastWarning(), nullptr) << op->GetLastWarningText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted)));
  }
  Scene scene;
};

// The round at the corner gets below a rib on the side, which then reaches down to it.
TEST_F(FarMoves, LeaveARibOnTheRoundThatGetsBelowIt) {
  for (const double lean : {0., 2.}) {
    const auto solid = [&](double length) {
      ZavBody* block = scene.Block(length, 30, 10);
      if (lean > 0) block = Leaned(scene, block, {{5, 0, 5}, {length, 15, 5}}, {5, 15, 0}, lean);
      return scene.Joined(scene.Filleted(block, {{length, 0, 5}}, 4), scene.Block({20, -3, 0}, {22, 4, 8}));
    };
    for (const double length : {24.5, 23.}) {
      SCOPED_TRACE(testing::Message() << lean << " degrees, to " << length);
      ExpectMove(solid(40), {40, 20, 5}, By(length - 40, 0), solid(length));
    }
  }
}

}  // namespace
