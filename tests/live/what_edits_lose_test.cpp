// Of what edits warn: of rounds, bevels, holes and bosses that had to go, or that have another size now, and of nothing
// else.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <TColgp_Array1OfPnt2d.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Wire.hxx>
#include <cmath>
#include <gp_Circ.hxx>
#include <numbers>

#include "IsSolid.h"
#include "RecognisedScene.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

class WhatEditsLose : public testing::Test {
 protected:
  // The result of a move that has nothing to warn of.
  ZavBody* Moved(ZavBody* body, const ZavMathPoint& face, const ZavMathTransformation& way) {
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, face)}, way);
    move->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
    return move->GetResult();
  }
  RecognisedScene scene;
};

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

// The mouth of a pocket in a shaft: no one sees that the round has another radius by a five-hundredth.
TEST_F(WhatEditsLose, NothingWhereARoundHardlyChanges) {
  const ZavBody* pocket =
      scene.Filleted(scene.Block({-8, 0, 10}, {8, 30, 50}), {{-8, 15, 10}, {8, 15, 10}, {-8, 15, 50}, {8, 15, 50}}, 5);
  const ZavBody* shaft = scene.Cut(scene.Cylinder(0, 0, 20, 60), pocket);
  BRepFilletAPI_MakeFillet mouth(ZavShapeOf(*shaft));
  mouth.Add(TopoDS::Edge(ZavShapeOf(*EdgeNear(shaft, {8, 18.33, 30}))));
  TColgp_Array1OfPnt2d radii(1, 3);
  radii(1) = {0, 1.5}, radii(2) = {0.5, 1.8}, radii(3) = {1, 1.5};
  mouth.SetRadius(radii, 1, 1);
  ZavBody* solid = ZavBodyOf(scene.factory, mouth.Shape());
  const double way = 0.02, wall = 40 * std::sqrt(20 * 20 - 8 * 8);
  EXPECT_TRUE(IsSolid(Moved(solid, {8, 10, 30}, By(way, 0)), Volume(solid) - way * wall, 21, 0.1));
}
