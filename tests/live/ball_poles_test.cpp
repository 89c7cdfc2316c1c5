// Nobody sees where the poles of a ball lie: they make no difference to what can be done.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <functional>

#include "IsSolid.h"
#include "ShapeQueriesKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

// Each case is edited twice, with the ball made larger and moved aside, and compared with a solid
// built that way from the start. The block or bore stays where it is, as only the face of the ball
// is picked.
TEST(BallPoles, LieWhereTheyWill) {
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(gp_Pnt(-40, -30, -40), gp_Pnt(0, 30, 0)).Shape();
  const TopoDS_Shape quarter = BRepPrimAPI_MakeBox(gp_Pnt(-40, -30, -40), gp_Pnt(0, 0, 0)).Shape();
  const TopoDS_Shape bore = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, -20}, gp::DZ()), 5, 40).Shape();
  const auto on = [](const TopoDS_Shape& body) {
    // The body is captured by copy, as this function is called after the one around it has
    // returned.
    return [=](const TopoDS_Shape& ball) { return BRepAlgoAPI_Fuse(body, ball).Shape(); };
  };
  const struct {
    const char* name;
    std::function<TopoDS_Shape(const TopoDS_Shape& ball)> with;
    gp_Pnt middle;
  } cases[] = {{"on a side", on(block), {-20, 0, 4}},
               {"on another side", on(block), {4, 0, -20}},
               {"at a corner", on(quarter), {0, 0, 0}},
               {"bored", [&](const TopoDS_Shape& ball) { return BRepAlgoAPI_Cut(ball, bore).Shape(); }, {0, 0, 0}}};
  const ZavMathVector aside(1, 0.5, 0);
  for (const auto& [name, with, middle] : cases)
    for (const gp_Dir& poles : {gp_Dir(1, 0, 1), gp_Dir(1, 2, 3)}) {
      // The direction is normalised, so the traces read 0.707107 and 0.801784 rather than 1 and 3.
      SCOPED_TRACE(std::string(name) + ", poles along z " + std::to_string(poles.Z()));
      const auto solid = [&](const gp_Pnt& at, double radius) {
        return with(BRepPrimAPI_MakeSphere(gp_Ax2(at, poles), radius).Solid());
      };
      Scene scene;
      ZavBody* body = ZavBodyOf(scene.factory, solid(middle, 12));
      // The place is on the ball, as 7.2² + 8² + 28.16 = 144 = 12². It is also clear of the
      // blocks, and of the bore, being about 10.8 away from its axis of radius 5.
      const ZavListPtrZavFace ball{FaceAt(body, {middle.X() + 7.2, middle.Y() + 8, middle.Z() + std::sqrt(28.16)})};
      // A failed ASSERT leaves only this lambda, so the second edit is still tried.
      const auto expect = [](auto& edit, const TopoDS_Shape& wanted) {
        ASSERT_EQ(edit.Run(), 0) << edit.GetLastErrorText();
        EXPECT_TRUE(IsValid(edit.GetResult()));
        EXPECT_NEAR(Volume(edit.GetResult()), MeasureVolume(wanted).amount, 0.05);
      };
      // Both edits start from the same body: the second expects radius 12 again, so this one must
      // not change it.
      expect(*ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, ball, 1), solid(middle, 13));
      expect(
          *ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, ball, ZavMathTransformation(aside)),
          solid(middle.Translated({1, 0.5, 0}), 12));
    }
}

// Nothing is edited here: the body is checked just as it comes from the kernel's shape.
TEST(BallPoles, AreTurnedOneBallAfterTheOther) {
  // The middle ball is smaller, and meets both others, as 10 + 9 > 12. The outer ones stay apart,
  // as 10 + 10 < 24.
  const auto ball = [](double x, const gp_Dir& poles) {
    return BRepPrimAPI_MakeSphere(gp_Ax2({x, 0, 0}, poles), x == 12 ? 9 : 10).Solid();
  };
  for (const gp_Dir& poles : {gp_Dir(0, 0, 1), gp_Dir(1, 0, 1)}) {
    Scene scene;
    const TopoDS_Shape two = BRepAlgoAPI_Fuse(ball(0, poles), ball(12, poles)).Shape();
    const TopoDS_Shape three = BRepAlgoAPI_Fuse(two, ball(24, poles)).Shape();
    for (const TopoDS_Shape& solid : {two, three}) {
      const ZavBody* body = ZavBodyOf(scene.factory, solid);
      EXPECT_TRUE(IsValid(body));
      EXPECT_NEAR(Volume(body), MeasureVolume(solid).amount, 0.01);
    }
  }
}

// Those of a round end may lie where the pin begins, beside the edges that run along it.
TEST(BallPoles, OfRoundEndsLieWhereTheyWill) {
  // The first poles lie on the axis of the pin, one of them at its tip. The others lie on the
  // circle where the pin meets its round end, such as (20, 5, 0).
  for (const gp_Dir& poles : {gp_Dir(1, 0, 0), gp_Dir(0, 1, 0), gp_Dir(0, 1, 1)}) {
    SCOPED_TRACE("poles along z " + std::to_string(poles.Z()));
    Scene scene;
    const auto bodyOf = [&](const TopoDS_Shape& shape) { return ZavBodyOf(scene.factory, shape); };
    ZavBody* pin = scene.Joined(bodyOf(BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, 0}, gp::DX()), 5, 20).Solid()),
                                bodyOf(BRepPrimAPI_MakeSphere(gp_Ax2({20, 0, 0}, poles), 5).Solid()));
    // Both places are 5 away from the axis or the centre: 3² + 4² = 25 on the pin, and 3² + 2.4² +
    // 3.2² = 25 on its end.
    const auto op = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, pin,
                                                       {FaceAt(pin, {10, 3, 4}), FaceAt(pin, {23, 2.4, 3.2})}, 1);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    // With radius 6 the pin holds 36π * 20, its flat end staying in place, and the half ball 2/3 *
    // π * 6³ = 144π.
    EXPECT_TRUE(IsSolid(op->GetResult(), 36 * M_PI * 20 + 144 * M_PI, FaceCount(pin)));
  }
}

}  // namespace
