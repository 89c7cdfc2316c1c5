// Moves by a good part of a solid's size: faces get beyond the ends of what stands beside them. The result is what
// comes out when the solid is built with the new size.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>

#include "IsSolid.h"
#include "LeanedBody.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

class FarMoves : public testing::Test {
 protected:
  // Moves the face at a point of one solid, which then is as the other one.
  void ExpectMove(ZavBody* solid, const ZavMathPoint& face, const ZavMathTransformation& way, const ZavBody* wanted,
                  double within = 0.01) {
    const auto op =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, solid, {FaceAt(solid, face)}, way);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_EQ(op->GetLastWarning(), nullptr) << op->GetLastWarningText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted), within));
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

// The rim is rounded more widely than the uprights are where it runs over them: a free form lies there, which the top
// leaves far behind.
TEST_F(FarMoves, TakeTheCornersOfARimAlongThatRunsOverNarrowerUprights) {
  const auto solid = [&](double height) {
    ZavBody* block = scene.Block(40, 30, height);
    block = scene.Filleted(block, {{0, 0, 5}, {40, 0, 5}, {0, 30, 5}, {40, 30, 5}}, 1.8);
    block = Leaned(scene, block,
                   {{20, 0, 5},
                    {20, 30, 5},
                    {0, 15, 5},
                    {40, 15, 5},
                    {0.5, 0.5, 5},
                    {39.5, 0.5, 5},
                    {0.5, 29.5, 5},
                    {39.5, 29.5, 5}},
                   {20, 15, 0}, 2.5);
    return scene.Filleted(block, {{20, 0, height}}, 1.4);
  };
  for (const double way : {3., 8., -3.}) ExpectMove(solid(18), {20, 15, 18}, Up(way), solid(18 + way), 0.1);
}

// A fin leans on the side of a block, vanishes below the rim and comes out of the top again. A top that sinks gets its
// rim onto the slope, or past it, where the solid hid the fin before.
TEST_F(FarMoves, TakeRimsAcrossAFinThatTheSolidHidThere) {
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [y, z] : {std::pair(-3., 0.1), {-3., 0.}, {4., 0.}, {4., 18.}}) outline.Add(gp_Pnt(20, y, z));
  outline.Close();
  const ZavBody* fin = ZavBodyOf(
      scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(3, 0, 0)).Shape());
  for (const bool isRound : {false, true}) {
    const auto solid = [&](double height) {
      const ZavBody* block = scene.Filleted(scene.Block(40, 30, height), {{20, 0, 0}}, 0.8);
      return scene.Joined(
          isRound ? scene.Filleted(block, {{20, 0, height}}, 0.6) : scene.Chamfered(block, {{20, 0, height}}, 0.6),
          fin);
    };
    for (const double way : {-0.1, -1.8, -3., 1.}) {
      SCOPED_TRACE(testing::Message() << (isRound ? "rounded, by " : "bevelled, by ") << way);
      ExpectMove(solid(10), {5, 20, 10}, Up(way), solid(10 + way));
    }
  }
}

}  // namespace
