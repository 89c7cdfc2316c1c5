// Two bevels on one edge, of which each hides a side of the other.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <cmath>
#include <numbers>

#include "IsSolid.h"
#include "RecognisedScene.h"
#include "ZavBodyKernel.h"
#include "ZavMathConstants.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

class DoubleBevels : public testing::Test {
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
  RecognisedScene scene;
};

// A slope begins right at the bevel of a wall, and was bevelled towards the top, too. That bevel has taken the upper
// part of the other one, all along the wall. It stayed behind, or the move was refused.
TEST_F(DoubleBevels, FollowAboveASlopeThatBeginsAtTheLowerOne) {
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
  const auto moved = [&](double by) {
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 10, 10})}, Up(by));
    move->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(move->Run(), 0) << move->GetLastErrorText();
    return move->GetResult();
  };
  for (const double by : {-0.145, 0.02}) EXPECT_TRUE(IsSolid(moved(by), Volume(block(10 + by)), 14)) << by;
  // Farther up, the wall parts the slope from the top: both bevels go on as they are.
  const double top = 40 * 20 - Round * Round * (1 - std::numbers::pi / 4);
  EXPECT_TRUE(IsSolid(moved(0.145), Volume(body) + 0.145 * top, 14));
}

}  // namespace
