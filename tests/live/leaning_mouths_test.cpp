// Around the mouth of a hole in a face that leans, rounds and bevels are free forms. They keep their size all the same.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>

#include "IsSolid.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"

namespace {

class MouthsInALeaningTop : public testing::Test {
 protected:
  ZavBody* Drilled(double radius) {
    BRepBuilderAPI_MakePolygon side({0, 0, 0}, {100, 0, 0}, {100, 0, 40}, {0, 0, 35}, true);
    const TopoDS_Face face = BRepBuilderAPI_MakeFace(side.Wire());
    return scene.Drilled(ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(face, gp_Vec(0, 60, 0)).Shape()),
                         {{50, 30, radius}});
  }
  ZavBody* WithRim(double radius, bool isRound) {
    const std::vector<EdgeAt> mouth{{50, 30 + radius, 37.5}, {50, 30 - radius, 37.5}};
    return isRound ? scene.Filleted(Drilled(radius), mouth, 2) : scene.Chamfered(Drilled(radius), mouth, 2);
  }
  template <class Operator>
  ZavBody* Run(Operator& op) {
    op.SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op.Run(), 0) << op.GetLastErrorText();
    return op.GetResult();
  }
  Scene scene;
};

TEST_F(MouthsInALeaningTop, KeepTheirRimEditAfterEditUntilItIsErased) {
  for (const bool isRound : {true, false}) {
    SCOPED_TRACE(isRound ? "round" : "bevel");
    ZavBody* body = WithRim(8, isRound);
    double radius = 8;
    for (const double next : {8.1, 7.}) {
      const auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body,
                                                             {FaceAt(body, {50, 30 + radius, 20})});
      offset->SetThicknessValue(radius - next);
      body = Run(*offset), radius = next;
      ASSERT_TRUE(IsSolid(body, Volume(WithRim(radius, isRound)), FaceCount(WithRim(radius, isRound)), 0.02));
    }
    const auto erase =
        ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body,
                                       {FaceAt(body, {50, 30 + radius, 37.5}), FaceAt(body, {50, 30 - radius, 37.5})});
    EXPECT_TRUE(IsSolid(Run(*erase), Volume(Drilled(radius)), FaceCount(Drilled(radius))));
  }
}

}  // namespace
