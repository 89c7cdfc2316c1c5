// Bevels that hide each other's sides, or end at them.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <TopoDS.hxx>
#include <cmath>
#include <numbers>

#include "IsSolid.h"
#include "QuietMove.h"
#include "RecognisedScene.h"
#include "ZavBodyKernel.h"
#include "ZavMathConstants.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

class BevelsBesideEachOther : public testing::Test {
 protected:
  ZavBody* Bar(const std::vector<std::pair<double, double>>& outline, double length) {
    BRepBuilderAPI_MakePolygon wire;
    for (const auto& [y, z] : outline) wire.Add(gp_Pnt(0, y, z));
    wire.Close();
    return ZavBodyOf(scene.factory,
                     BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(wire.Wire()), gp_Vec(length, 0, 0)).Shape());
  }
  // All that lies outside of a plane that leads upwards through a place, and as steeply as told.
  ZavBody* CutBehind(const ZavBody* body, double y, double z, double rise) {
    constexpr double Far = 20;
    return scene.Cut(body, Bar({{y - Far, z - Far * rise}, {y + Far, z + Far * rise}, {y - Far, z + Far * rise}}, 60));
  }
  static TopoDS_Edge EdgeOf(const ZavBody* body, const ZavMathPoint& near) {
    return TopoDS::Edge(ZavShapeOf(*EdgeNear(body, near)));
  }
  // As the kernel does it, with all that runs on smoothly.
  ZavBody* BevelledAlong(const ZavBody* body, const ZavMathPoint& edge, double width) {
    BRepFilletAPI_MakeChamfer bevel(ZavShapeOf(*body));
    bevel.Add(width, EdgeOf(body, edge));
    return ZavBodyOf(scene.factory, bevel.Shape());
  }
  ZavBody* Raised(ZavBody* body, const ZavMathPoint& top, double by) { return Moved(body, top, Up(by)); }
  ZavBody* Moved(ZavBody* body, const ZavMathPoint& face, const ZavMathTransformation& way) {
    return QuietlyMoved(scene, body, face, way);
  }
  RecognisedScene scene;
};

// A slope begins right at the bevel of a wall, and was bevelled towards the top, too. That bevel has taken the upper
// part of the other one, all along the wall. It stayed behind, or the move was refused.
TEST_F(BevelsBesideEachOther, FollowAboveASlopeThatBeginsAtTheLowerOne) {
  constexpr double Width = 0.4, Round = 1.5, Start = 9.6;
  const double out = std::sin(35 * ZavDegreeToRadian), down = std::cos(35 * ZavDegreeToRadian);
  const auto block = [&](double height) {
    const double ridge = (height - Start) * out / down;
    ZavBody* wall = scene.Filleted(scene.Block(40, 20, height), {{40, 0, 5}}, Round);
    wall = scene.Chamfered(wall, {{20, 0, height}}, Width);
    const ZavBody* slope =
        CutBehind(Bar({{1, 0}, {-5 * out, 0}, {-5 * out, Start - 5 * down}, {ridge, height}, {1, height}}, 15), 0,
                  height - Width, 1);
    return CutBehind(scene.Joined(wall, slope), ridge + Width, height, down / (1 + out));
  };
  ZavBody* body = block(10);
  const auto moved = [&](double by) { return Raised(body, {20, 10, 10}, by); };
  for (const double by : {-0.145, 0.02}) EXPECT_TRUE(IsSolid(moved(by), Volume(block(10 + by)), 14)) << by;
  // Farther up, the wall parts the slope from the top: both bevels go on as they are.
  const double top = 40 * 20 - Round * Round * (1 - std::numbers::pi / 4);
  EXPECT_TRUE(IsSolid(moved(0.145), Volume(body) + 0.145 * top, 14));
}

// Around a disc with a slope, a bevel leads over a round corner back to the other end of the slope, which it touches
// below its own end there. The slope was taken for its side.
TEST_F(BevelsBesideEachOther, FollowWhereTheirChainEndsAtItsOwnSide) {
  const double lean = std::tan(35 * ZavDegreeToRadian);
  const auto disc = [&](double height) {
    const ZavBody* body = CutBehind(scene.Cylinder(19, 4, 15, height), 0, 10, 1 / lean);
    BRepFilletAPI_MakeFillet round(ZavShapeOf(*body));
    round.Add(1.2, EdgeOf(body, {5, -3 * lean, 7}));
    return BevelledAlong(ZavBodyOf(scene.factory, round.Shape()), {25, (height - 10) * lean, height}, 0.4);
  };
  EXPECT_TRUE(IsSolid(Raised(disc(10), {20, 10, 10}, 0.145), Volume(disc(10.145)), 8, 0.002));
}

// Where a slot comes out through a rounded edge, its far wall leaves a thin lip there: a piece of its bevelled mouth
// leans farther from both than any bevel on its own.
TEST_F(BevelsBesideEachOther, LeadAroundASlotInARoundEdge) {
  const auto block = [&](double side) {
    const ZavBody* slot = scene.Filleted(scene.Block({30, -5, 6}, {39.5, 8, 14}),
                                         {{30, 2, 6}, {30, 2, 14}, {39.5, 2, 6}, {39.5, 2, 14}}, 2);
    return BevelledAlong(scene.Cut(scene.Filleted(scene.Block(side, 20, 20), {{side, 0, 10}}, 4), slot), {33.5, 0, 14},
                         0.2);
  };
  ZavBody* body = block(40);
  EXPECT_TRUE(IsSolid(Moved(body, {40, 15, 10}, By(0.1, 0)), Volume(block(40.1)), FaceCount(body), 0.002));
}

// A box on another one gets flush with the edge below it, or past it. Bevelled again together, the lower corners took
// the upper ones along; wide bevels could not come off, as the corner above them would have hung out in the air.
TEST_F(BevelsBesideEachOther, StayAsWideWhereOneBoxGetsPastTheOther) {
  const auto box = [&](const ZavMathPoint& from, const ZavMathPoint& to, double width) {
    std::vector<EdgeAt> uprights;
    for (const double x : {from.GetX(), to.GetX()})
      for (const double y : {from.GetY(), to.GetY()}) uprights.push_back({x, y, (from.GetZ() + to.GetZ()) / 2});
    return scene.Chamfered(scene.Block(from, to), uprights, width);
  };
  for (const auto& [upper, lower] : {std::pair(2, 2), {2, 6}, {6, 2}, {6, 6}}) {
    const auto stack = [&, upper = upper, lower = lower](double side) {
      return scene.Joined(box({0, 0, 0}, {40, 40, 20}, lower), box({1, 1, 20}, {side, 39, 50}, upper));
    };
    for (const double side : {40., 41.5}) {
      SCOPED_TRACE(testing::Message() << upper << " above " << lower << ", up to " << side);
      const ZavBody* wanted = stack(side);
      EXPECT_TRUE(IsSolid(Moved(stack(39), {39, 20, 35}, By(side - 39, 0)), Volume(wanted), FaceCount(wanted)));
    }
  }
}

// The side of the block below gets flush with them, and brings its own sharp corner along.
TEST_F(BevelsBesideEachOther, StayWhereTheSideBelowGetsAsFar) {
  const auto stack = [&](double side) {
    ZavBody* pad = scene.Block({8, 4, 6}, {13, 7, 11});
    pad = scene.Chamfered(pad, {{8, 4, 8}, {13, 4, 8}, {8, 7, 8}, {13, 7, 8}}, 1);
    return scene.Joined(scene.Block({0, side, 0}, {13, 9, 6}), pad);
  };
  const ZavBody* wanted = stack(4);
  EXPECT_TRUE(IsSolid(Moved(stack(0), {6, 0, 3}, By(0, 4)), Volume(wanted), FaceCount(wanted)));
}

}  // namespace
