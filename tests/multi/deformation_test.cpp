// Bodies whose points go where a map says.

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "IsSolid.h"
#include "Solids.h"
#include "ZavRiloTopDeformationOpe.h"

namespace {

template <class Function>
struct MapOf : ZavSpaceDeformationTopoMap {
  explicit MapOf(Function given) : function(given) {}
  ZavMathPoint Map(const ZavMathPoint& point) const override {
    return function(point.GetX(), point.GetY(), point.GetZ());
  }
  Function function;
};

class Deformation : public testing::Test {
 protected:
  template <class Function>
  ZavBody* Deform(ZavBody* body, Function function) {
    const MapOf map(function);
    const auto op = ZavCreateRiloTopDeformationOpe(&scene.factory, &scene.topData, body, &map);
    EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
    return op->GetResult();
  }
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
};

TEST_F(Deformation, FollowsTheMap) {
  EXPECT_TRUE(IsSolid(Deform(block,
                             [](double x, double y, double z) {
                               const double wider = 1 + z / 80;
                               return ZavMathPoint(x * wider, y * wider, z);
                             }),
                      380000, 6));
  EXPECT_TRUE(IsSolid(Deform(block, [](double x, double y, double z) { return ZavMathPoint(x, y, z); }), 240000, 6));
  // A turn about z that grows with the height keeps the volume.
  const auto twist = [](double x, double y, double z) {
    const double angle = z / 100, c = std::cos(angle), s = std::sin(angle);
    return ZavMathPoint(c * x - s * y, s * x + c * y, z);
  };
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 10}});
  EXPECT_TRUE(IsSolid(Deform(plate, twist), 240000 - std::numbers::pi * 4000, 8, 1));
}

TEST_F(Deformation, OfAffineMapsIsExact) {
  const auto shear = [](double x, double y, double z) { return ZavMathPoint(2 * x, y + z, z); };
  ZavBody* sheared = Deform(scene.Cylinder(0, 0, 10, 20), shear);
  EXPECT_TRUE(IsValid(sheared));
  ZavListPtrZavFace faces;
  sheared->GetAllFaces(faces);
  EXPECT_EQ(faces.Size(), 4);
  for (double angle = 0.1; angle < 6; angle += 0.7) {
    const ZavMathPoint there = shear(10 * std::cos(angle), 10 * std::sin(angle), 7);
    ZavSurParam at;
    ASSERT_TRUE(FaceAt(sheared, there)->GetSurface()->GetParamOfPoint(there, at));
    EXPECT_NEAR(FaceAt(sheared, there)->GetSurface()->EvalPoint(at).DistanceTo(there), 0, 1e-9);
  }
}

TEST_F(Deformation, IsRefusedWithoutAMap) {
  const auto op = ZavCreateRiloTopDeformationOpe(&scene.factory, &scene.topData, block, nullptr);
  EXPECT_NE(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), nullptr);
  EXPECT_FALSE(op->GetLastErrorText().empty());
}

}  // namespace
