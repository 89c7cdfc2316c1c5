// Around the mouth of a hole in a face that leans, rounds and bevels are free forms. They keep their size all the same.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <TopoDS.hxx>
#include <cmath>

#include "IsSolid.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

// A wedge on a ground of 100 by 60 whose top rises from 35 at x = 0 to 40 at x = 100, a slope of
// 0.05. The slope does not depend on y, so at x = 50, where the round holes sit, both ends of a
// mouth are 37.5 high whatever the radius is.
class MouthsInALeaningTop : public testing::Test {
 protected:
  ZavBody* Leaning() {
    BRepBuilderAPI_MakePolygon side({0, 0, 0}, {100, 0, 0}, {100, 0, 40}, {0, 0, 35}, true);
    const TopoDS_Face face = BRepBuilderAPI_MakeFace(side.Wire());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(face, gp_Vec(0, 60, 0)).Shape());
  }
  ZavBody* Drilled(double radius) { return scene.Drilled(Leaning(), {{50, 30, radius}}); }
  ZavBody* WithRim(double radius, bool isRound) {
    const std::vector<EdgeAt> mouth{{50, 30 + radius, 37.5}, {50, 30 - radius, 37.5}};
    return isRound ? scene.Filleted(Drilled(radius), mouth, 2) : scene.Chamfered(Drilled(radius), mouth, 2);
  }
  template <class Operator>
  ZavBody* Run(Operator& op) {
    op.SetDRepBehavior(&scene.behavior);
    // A failed run does not stop here. The result goes back to the caller all the same, whose own
    // checks have to judge it.
    EXPECT_EQ(op.Run(), 0) << op.GetLastErrorText();
    return op.GetResult();
  }
  Scene scene;
};

TEST_F(MouthsInALeaningTop, KeepTheirRimEditAfterEditUntilItIsErased) {
  const struct {
    const char* name;
    bool isRound;
    std::vector<double> radii;  // of the hole, one after the other
  } cases[] = {{"round", true, {8, 8.1, 7}},
               {"bevel", false, {8, 8.1, 7}},
               {"round that is wider than its hole", true, {1, 1.9}}};
  for (const auto& [name, isRound, radii] : cases) {
    SCOPED_TRACE(name);
    ZavBody* body = WithRim(radii.front(), isRound);
    double radius = radii.front();
    for (const double next : std::vector<double>(radii.begin() + 1, radii.end())) {
      const auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body,
                                                             {FaceAt(body, {50, 30 + radius, 20})});
      // The old radius less the new one: from 8 to 8.1 that is -0.1, which widens the hole, and
      // from 8.1 to 7 it is 1.1, which narrows it.
      offset->SetThicknessValue(radius - next);
      // The radius follows after the run, because the pick above needs the old wall and the check
      // below the new one. The result is also the input of the next step, so that what one step
      // loses shows later on.
      body = Run(*offset), radius = next;
      ASSERT_TRUE(IsSolid(body, Volume(WithRim(radius, isRound)), FaceCount(WithRim(radius, isRound)), 0.02));
    }
    // Both points lie on the sharp mouth that the rim has cut away. Without the rim, the hole must
    // be as if it had just been drilled.
    const auto erase =
        ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body,
                                       {FaceAt(body, {50, 30 + radius, 37.5}), FaceAt(body, {50, 30 - radius, 37.5})});
    EXPECT_TRUE(IsSolid(Run(*erase), Volume(Drilled(radius)), FaceCount(Drilled(radius))));
  }
}

TEST_F(MouthsInALeaningTop, HaveABevelAsWideAllAroundWhenTheTopBeginsToLean) {
  ZavBody* block = scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 8}});
  ZavBody* level = scene.Chamfered(block, {{50, 38, 40}, {50, 22, 40}}, 2);
  const auto lean = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, level, {FaceAt(level, {5, 5, 40})},
                                                   std::atan(0.05));
  // The side at x = 100 stays 40 high at its top, and at x = 0 the top sinks to 40 - 100 * 0.05 =
  // 35: the wedge of the fixture.
  lean->SetNeutral({FaceAt(level, {100, 30, 20})});
  const ZavBody* wanted = WithRim(8, false);
  EXPECT_TRUE(IsSolid(Run(*lean), Volume(wanted), FaceCount(wanted), 0.001));
}

// The straight bevels slide along themselves, so that only those around the ends have to go somewhere.
TEST_F(MouthsInALeaningTop, GoAlongWithAnOvalPocket) {
  ZavBody* ends = scene.Joined(scene.Cylinder(50, 18, 8, 40, 26), scene.Cylinder(50, 34, 8, 40, 26));
  ZavBody* pocketed = scene.Cut(Leaning(), scene.Joined(ends, scene.Block({42, 18, 26}, {58, 34, 66})));
  BRepFilletAPI_MakeChamfer bevel(ZavShapeOf(*pocketed));
  // One edge is enough, since the chamfer runs on over edges that meet smoothly, here all around
  // the oval. At x = 58 the top is 35 + 58 * 0.05 = 37.9 high.
  bevel.Add(1.4, TopoDS::Edge(ZavShapeOf(*EdgeNear(pocketed, {58, 26, 37.9}))));
  ZavBody* body = ZavBodyOf(scene.factory, bevel.Shape());
  ZavListPtrZavFace faces;
  for (const ZavMathPoint& at :
       std::vector<ZavMathPoint>{{42, 26, 30}, {58, 26, 30}, {50, 10, 30}, {50, 42, 30}, {50, 26, 26}})
    faces.AppendIfAbsent(FaceAt(body, at));
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, faces, By(0, 9));
  const ZavBody* moved = Run(*move);
  // Along y the top keeps its height, so a way of 9 changes neither volume nor area.
  EXPECT_TRUE(IsSolid(moved, Volume(body), FaceCount(body), 0.02));
  EXPECT_NEAR(Area(moved), Area(body), 0.02) << "with the same bevel";
}

}  // namespace
