// A drilled hole ends in a cone, a rivet in a dome: who picks its side means that end, too.

#include <gtest/gtest.h>

#include <BRepPrimAPI_MakeSphere.hxx>
#include <cmath>
#include <numbers>

#include "CombineKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

using std::numbers::pi;

// Round forms of radius 5 around (30, 30), 20 deep or high without their tip of 3.
class PointedForms : public testing::Test {
 protected:
  Scene scene;
  // A cone has a third of the volume of a cylinder as high, so the tip of 3 counts like 1 more of
  // the side: pi * 25 * 21.
  static constexpr double Tip = 3, Own = pi * 25 * (20 + Tip / 3);
  // A cone that starts below the cylinder has its point at the bottom, any other one at the top.
  // Form(20, 17) points down to z = 17, Form(40, 60) up to z = 63.
  ZavBody* Form(double bottom, double cone) {
    return scene.Joined(scene.Cylinder(30, 30, 5, 20, bottom),
                        cone < bottom ? scene.Cone(30, 30, 0, 5, Tip, cone) : scene.Cone(30, 30, 5, 0, Tip, cone));
  }
  // Members are initialised in the order of their declaration: scene has to come before block, and
  // block before the two bodies made from it.
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* hole = scene.Cut(block, Form(20, 20 - Tip));
  ZavBody* pin = scene.Joined(block, Form(40, 60));

  void ExpectAt(ZavRiloShapeModifyFaceOperator& edit, double volume) {
    ASSERT_EQ(edit.Run(), 0) << edit.GetLastErrorText();
    EXPECT_TRUE(IsValid(edit.GetResult()));
    EXPECT_NEAR(Volume(edit.GetResult()), volume, 0.01);
  }
};

TEST_F(PointedForms, AreTakenByTheirSide) {
  // The height z lies halfway up the side and also tells the hole from the pin; own is what the
  // form adds to the block, hence negative for the hole.
  for (const auto& [body, z, own] : {std::tuple(hole, 30., -Own), {pin, 50., Own}}) {
    SCOPED_TRACE(z);
    const ZavListPtrZavFace side{FaceAt(body, {35, 30, z})};
    const ZavMathTransformation aside(ZavMathVector(40, 5, 0));
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, side, aside);
    // A move keeps the volume even if the tip stays behind in part, so the place of the tip is
    // looked at as well.
    ExpectAt(*move, 240000 + own);
    const double tip = z < 40 ? 20 - Tip : 60 + Tip;
    EXPECT_NEAR(VertexNear(move->GetResult(), {70, 35, tip})->GetPoint().DistanceTo({70, 35, tip}), 0, 1e-6);
    const auto copy = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, side, aside);
    copy->SetNbDuplicatedInstances(1, false);
    ExpectAt(*copy, 240000 + 2 * own);
    ExpectAt(*ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body, side), 240000);
  }
}

TEST_F(PointedForms, GoWithTheirDomes) {
  const double own = pi * (25 * 19 + 38. / 3);  // the ball of 13 ends in a cap of 1
  const auto domed = [&](double from, double to, double centre) {
    // At 12 from its centre the ball of 13 is 5 wide, just like the rod. With the centre at 47 the
    // side therefore ends at z = 59 and the dome at 60, which gives the 19 and the 1 of own.
    const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(gp_Pnt(30, 30, centre), 13).Solid();
    const ZavBody* rod = scene.Cylinder(30, 30, 5, to - from, from);
    return ZavBodyOf(scene.factory, CommonPart(ZavShapeOf(*rod), ball).shape);
  };
  ZavBody* rivet = scene.Joined(block, domed(40, 60, 47));
  ZavBody* bore = scene.Cut(block, domed(20, 40, 33));
  for (const auto& [body, z, volume] : {std::tuple(bore, 30., 240000 - own), {rivet, 50., 240000 + own}}) {
    SCOPED_TRACE(z);
    const ZavListPtrZavFace side{FaceAt(body, {35, 30, z})};
    ExpectAt(*ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, side, By(3, 0)), volume);
    const auto copy = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, side, By(40, 0));
    copy->SetNbDuplicatedInstances(1, false);
    // The original and its copy: 240000 + 2 * own for the rivet, 240000 - 2 * own for the bore.
    ExpectAt(*copy, 2 * volume - 240000);
    ExpectAt(*ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body, side), 240000);
  }
}

TEST_F(PointedForms, GetWiderWithTheirTip) {
  // Moving the slope by 0.5 at right angles shifts its point by 0.5 * 5.831 / 5 = 0.583 along the
  // axis. At radius 5.5 the tip is 3.3 high, of which two thirds are missing from a full cylinder.
  const double out = 0.5, shift = out * std::hypot(5, Tip) / 5, tip = Tip * 5.5 / 5;  // as steep as before
  for (const auto& [body, z, on, way] : {std::tuple(hole, 30., 18.5, -1.), {pin, 50., 61.5, 1.}}) {
    SCOPED_TRACE(z);
    const ZavListPtrZavFace faces{FaceAt(body, {35, 30, z}), FaceAt(body, {32.5, 30, on})};
    const auto wider = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, faces, way * out);
    ExpectAt(*wider, 240000 + way * pi * 5.5 * 5.5 * (20 + Tip + shift - tip * 2 / 3));
  }
}

}  // namespace
