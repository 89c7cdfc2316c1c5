// Of what edits warn: of rounds, bevels, holes and bosses that had to go, or that have another size now, and of nothing
// else.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <TopoDS_Wire.hxx>
#include <cmath>
#include <gp_Circ.hxx>
#include <numbers>

#include "IsSolid.h"
#include "QuietMove.h"
#include "RecognisedScene.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

class WhatEditsLose : public testing::Test {
 protected:
  // The result of a move that has nothing to warn of.
  ZavBody* Moved(ZavBody* body, const ZavMathPoint& face, const ZavMathTransformation& way) {
    return QuietlyMoved(scene, body, face, way);
  }
  // Of what a move warns, and on which faces: as many as there are points, and one at each.
  void Loses(ZavBody* body, const ZavMathPoint& face, double up, double volume, const std::string& warning,
             const std::vector<ZavMathPoint>& lost) {
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, face)}, Up(up));
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_NEAR(Volume(move->GetResult()), volume, 0.01);
    EXPECT_TRUE(IsValid(move->GetResult()));
    ASSERT_NE(move->GetLastWarning(), nullptr);
    EXPECT_EQ(move->GetLastWarning()->GetKey(), warning);
    std::vector<ZavCell*> faces, named;
    for (const ZavMathPoint& place : lost) faces.push_back(FaceAt(body, place));
    for (ZavCell* cell : move->GetLastWarningCells()) named.push_back(cell);
    EXPECT_THAT(named, testing::UnorderedElementsAreArray(faces));
  }
  RecognisedScene scene;
};

constexpr char WithoutRoom[] = "TopOpInWarningFacesWithoutRoom", Lost[] = "TopOpInWarningRedoFeatureLost_WNG_8807";

// A square with round corners.
TopoDS_Wire Outline(double width, double radius, double height) {
  const double side = width / 2, straight = side - radius;
  BRepBuilderAPI_MakeWire outline;
  for (int corner = 0; corner < 4; corner++) {
    const gp_Trsf turn = [&] {
      gp_Trsf quarters;
      quarters.SetRotation(gp::OZ(), corner * std::numbers::pi / 2);
      return quarters;
    }();
    const gp_Circ round(gp_Ax2({straight, straight, height}, gp::DZ()), radius);
    outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(side, -straight, height).Transformed(turn),
                                        gp_Pnt(side, straight, height).Transformed(turn)));
    outline.Add(BRepBuilderAPI_MakeEdge(round.Transformed(turn), 0, std::numbers::pi / 2));
  }
  return outline.Wire();
}

}  // namespace

// The rims of the sides beside it get longer.
TEST_F(WhatEditsLose, NothingOfAHousingWhoseSideMovesBelowItsPartingLine) {
  BRepOffsetAPI_ThruSections housing(true, true);
  for (const auto& [width, height] : {std::pair(35.6, 0.), {35.8, 10.}, {35.66, 12.}})
    housing.AddWire(Outline(width, width / 2 - 13.8, height));
  housing.Build();
  ZavBody* solid = scene.Filleted(ZavBodyOf(scene.factory, housing.Shape()), {{0, -17.83, 12}}, 1);
  const double across = 35.7 * 10 + 35.73 * 2 - 2 * (1 - std::numbers::pi / 4);  // of the solid
  EXPECT_TRUE(IsSolid(Moved(solid, {0, -17.85, 5}, By(0, -0.07)), Volume(solid) + 0.07 * across, 26, 0.01));
}

// Beside a pad that is lower than the round at the foot of the post.
TEST_F(WhatEditsLose, NothingWhereTheFloorSinksBelowTheFootOfAPost) {
  const auto post = [&](double floor) {
    const ZavBody* board = scene.Block({0, 0, -10}, {60, 40, floor});
    const ZavBody* solid =
        scene.Filleted(scene.Joined(board, scene.Block({10, 10, floor}, {40, 30, 20})), {{25, 10, floor}}, 2);
    return scene.Joined(solid, scene.Block({38, 9, floor}, {50, 12, 0.3}));
  };
  const ZavBody* expected = post(-0.2);
  EXPECT_TRUE(IsSolid(Moved(post(0), {5, 5, 0}, Up(-0.2)), Volume(expected), FaceCount(expected)));
}

TEST_F(WhatEditsLose, TheMouthOfAPocketBelowAJawThatCloses) {
  const ZavBody* open = scene.Joined(scene.Block({10, 0, 15}, {60, 40, 25}), scene.Block({20, 10, 10}, {50, 30, 20}));
  ZavBody* jaws = scene.Cut(scene.Block(60, 40, 40), open);
  const ZavListPtrZavFace upper{FaceAt(jaws, {55, 5, 25})};
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, jaws, upper, Up(-10));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  EXPECT_NEAR(Volume(move->GetResult()), 96000 - 30 * 20 * 5, 1e-3);
  ASSERT_NE(move->GetLastWarning(), nullptr);
  EXPECT_EQ(move->GetLastWarningText(), "What was open is a closed void inside the solid now.");
}

// The bevel keeps its size and gets through the plate.
TEST_F(WhatEditsLose, TheLandBelowACountersink) {
  const ZavBody* hole = scene.Joined(scene.Cylinder(15, 15, 2.1, 1, -0.5), scene.Cone(15, 15, 2.1, 4.9, 2.8, 0.2));
  ZavBody* plate = scene.Cut(scene.Block(30, 30, 3), hole);
  const double thickness = 2.53, narrow = 4.9 - thickness, pi = std::numbers::pi;
  const double left = (900 - pi / 3 * (4.9 * 4.9 + 4.9 * narrow + narrow * narrow)) * thickness;
  Loses(plate, {2, 2, 3}, -0.47, left, WithoutRoom, {{15, 12.9, 0.1}, {15, 17.1, 0.1}});
  const double least = 2.1 + 0.27;  // where the ground cuts the cone
  const double above = (900 - pi / 3 * (4.9 * 4.9 + 4.9 * least + least * least)) * thickness;
  Loses(plate, {2, 2, 0}, 0.47, above, WithoutRoom, {{15, 12.9, 0.1}, {15, 17.1, 0.1}});
}

TEST_F(WhatEditsLose, TheBevelsOfAPocketThatIsFilled) {
  const std::vector<EdgeAt> rim{{10, 20, 20}, {25, 20, 20}, {17, 10, 20}, {17, 30, 20}};
  ZavBody* block = scene.Chamfered(scene.Cut(scene.Block(60, 40, 20), scene.Block({10, 10, 16}, {25, 30, 30})), rim, 1);
  const std::vector<ZavMathPoint> bevels{{9.5, 20, 19.5}, {25.5, 20, 19.5}, {17, 9.5, 19.5}, {17, 30.5, 19.5}};
  Loses(block, {17, 20, 16}, 4, 48000, WithoutRoom, bevels);
}

// The ground passes the top of a boss, which is a pocket then.
TEST_F(WhatEditsLose, WhatWasAroundABossThatTheGroundPasses) {
  const ZavBody* boss = scene.Joined(scene.Block(60, 40, 20), scene.Cylinder(20, 20, 5, 4, 20));
  const double volume = 62400 - 50 * std::numbers::pi;
  ZavBody* rounded = scene.Filleted(scene.Filleted(boss, {{20, 15, 20}}, 1), {{20, 15, 24}}, 1);
  const double off = 1 - std::sqrt(0.5);
  Loses(rounded, {2, 2, 20}, 6, volume, Lost,
        {{20, 15 + off, 24 - off}, {20, 25 - off, 24 - off}, {20, 15 - off, 20 + off}, {20, 25 + off, 20 + off}});
}

// The plate gets so thin that its bevel takes all of the side. When it gets thicker again, nothing tells of that.
TEST_F(WhatEditsLose, TheSideThatABevelUsesUp) {
  ZavBody* plate = scene.Chamfered(scene.Block(40, 20, 10), {{0, 10, 10}}, 2);
  Loses(plate, {20, 10, 0}, 8, 1600 - 40, WithoutRoom, {{0, 10, 4}});
}

// The untouched one stays. Equal ones that just find room become one half cylinder.
TEST_F(WhatEditsLose, OneOfTwoRoundsThatDoNotFitOnAPlate) {
  struct Plate {
    double above, below, thickness, squares;  // of the radii that stay
  };
  for (const Plate& plate : {Plate{2, 3, 4.5, 9}, {3, 2, 4.5, 4}, {2, 3, 5, 13}, {3, 3, 6, 18}}) {
    SCOPED_TRACE(testing::Message() << plate.above << " " << plate.below);
    ZavBody* body = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, plate.above);
    body = scene.Filleted(body, {{50, 0, 0}}, plate.below);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {50, 30, 40})}, Up(plate.thickness - 40));
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    const double rounds = (1 - std::numbers::pi / 4) * 100 * plate.squares;
    EXPECT_NEAR(Volume(move->GetResult()), 6000 * plate.thickness - rounds, 0.01);
    const ZavError* warning = move->GetLastWarning();
    EXPECT_EQ(warning && warning->GetKey() == Lost, plate.thickness < plate.above + plate.below);
  }
}
