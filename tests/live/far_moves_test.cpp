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
                  double within = 0.01, const std::string& warning = {}) {
    const auto op =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, solid, {FaceAt(solid, face)}, way);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_EQ(op->GetLastWarningText(), warning);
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
  const auto fin = [&](double back, double tip) {
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [y, z] : {std::pair(-3., 0.1), {-3., 0.}, {back, 0.}, {back, tip}}) outline.Add(gp_Pnt(20, y, z));
    outline.Close();
    return ZavBodyOf(scene.factory,
                     BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(3, 0, 0)).Shape());
  };
  const ZavBody *low = fin(4, 18), *steep = fin(1.5, 34.7);  // of which little comes out of a high block
  for (const bool isRound : {false, true}) {
    const auto solid = [&](double height) {
      const ZavBody* block = scene.Filleted(scene.Block(40, 30, height), {{0, 0, 5}, {40, 0, 5}}, 3);
      block = scene.Filleted(block, {{20, 0, 0}}, 0.8);
      return scene.Joined(
          isRound ? scene.Filleted(block, {{20, 0, height}}, 0.6) : scene.Chamfered(block, {{20, 0, height}}, 0.6),
          height < 15 ? low : steep);
    };
    for (const auto& [height, way] : {std::pair(10., -0.1), {10., -1.8}, {10., -3.}, {10., 1.}, {30., -5.}}) {
      SCOPED_TRACE(testing::Message() << (isRound ? "rounded, from " : "bevelled, from ") << height << " by " << way);
      ExpectMove(solid(height), {5, 20, height}, Up(way), solid(height + way));
    }
  }
}

// Little is left of the walls of a pad below its bevels or rounds. A top that rises past them ends there: it left a
// ditch around the pad.
TEST_F(FarMoves, EndOnTheBevelsOfAPadWhoseWallsAreUsedUp) {
  const auto onTop = [&](const ZavBody* pad) {
    return [&, pad](double height) { return scene.Joined(scene.Block(40, 22, height), pad); };
  };
  const ZavBody *box = scene.Block({10, 8, 5}, {30, 14, 11}), *disc = scene.Cylinder(20, 11, 4, 6, 5);
  const std::vector<EdgeAt> rim{{20, 8, 11}, {20, 14, 11}, {10, 11, 11}, {30, 11, 11}};
  const std::string gone = "Some faces have no room any more and are gone.";  // a bevel alone does not tell of its wall
  const auto bevelled = onTop(scene.Chamfered(box, rim, 0.8));
  ExpectMove(bevelled(10), {3, 3, 10}, Up(0.3), bevelled(10.3), 0.01, gone);
  for (const auto& solid :
       {onTop(scene.Chamfered(disc, {{16, 11, 11}}, 0.8)), onTop(scene.Filleted(disc, {{16, 11, 11}}, 0.8))})
    ExpectMove(solid(10), {3, 3, 10}, Up(0.3), solid(10.3));
  // The same upside down, beside a bevel that goes with the top.
  const ZavBody* hollow = scene.Chamfered(scene.Block({10, 8, 8.5}, {30, 14, 20}),
                                          {{20, 8, 8.5}, {20, 14, 8.5}, {10, 11, 8.5}, {30, 11, 8.5}}, 1);
  const auto pocket = [&](double height) {
    return scene.Chamfered(scene.Cut(scene.Block(40, 22, height), hollow), {{0, 11, height}}, 0.5);
  };
  ExpectMove(pocket(10), {3, 3, 10}, Up(-0.8), pocket(9.2), 0.01, gone);
}

}  // namespace
