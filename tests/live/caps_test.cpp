// Faces with a round border, bulged.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <cmath>

#include "Recognised.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavError.h"
#include "ZavMathBox.h"
#include "ZavMathPlane.h"
#include "ZavRiloShapeCircularShapeOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"

namespace {

// Replaces faces with a round border by spherical domes or dents and checks volume, face count and
// validity, or that the operation refuses. On prepares an operation without running it, and Expect
// runs it and compares; tests that look at errors, warnings or area call Run themselves. Positive
// values bulge outwards and negative ones inwards. The wanted volumes come from the formula for a
// cap of height h over a circle of radius a, pi * h * (3a² + h²) / 6, which gives 850.848 for 5
// over 10.
class Caps : public testing::Test {
 protected:
  std::unique_ptr<ZavRiloShapeCircularShapeOpe> On(ZavBody* body, const ZavMathPoint& face, double value,
                                                   bool height = true) {
    auto op =
        ZavCreateRiloShapeCircularShapeOpe(scene.factory, scene.topData, *body, {FaceAt(body, face)}, value, height);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  // A failed run ends only this helper, not the test that called it. The operation may be a
  // temporary, since it lives until the whole call is over.
  void Expect(ZavRiloShapeOperator& op, double volume, int faces) {
    ASSERT_EQ(op.Run(), 0) << op.GetLastErrorText();
    EXPECT_NEAR(Volume(op.GetResult()), volume, 0.01);
    EXPECT_EQ(FaceCount(op.GetResult()), faces);
    EXPECT_TRUE(IsValid(op.GetResult()));
  }
  Scene scene;
  // Has to stand after scene, because members are initialised in the order of their declaration.
  // Its volume is 4000 * pi, or 12566.371.
  ZavBody* rod = scene.Cylinder(0, 0, 10, 40);
};

// A height of 5 and a radius of 12.5 mean the same cap, as (10² + 5²) / (2 * 5) = 12.5, hence the
// same volume. A height of 0 leaves the end flat.
TEST_F(Caps, HaveTheHeightOrTheRadiusThatIsAsked) {
  const struct {
    double value;
    bool height;
    double volume;
  } cases[] = {{5, true, 13417.219}, {-5, true, 11715.523}, {12.5, false, 13417.219}, {0, true, 12566.371}};
  for (const auto& [value, height, volume] : cases) {
    SCOPED_TRACE(value);
    Expect(*On(rod, {0, 0, 40}, value, height), volume, 4);
  }
}

TEST_F(Caps, CanBeEditedAgain) {
  const auto op = On(rod, {0, 0, 40}, 5);
  Expect(*op, 13417.219, 4);
  EXPECT_EQ(op->GetHeightValue(), 5);
  EXPECT_THROW(op->SetRadiusValue(20), ZavError) << "it has a height";
  op->SetHeightValue(4);
  Expect(*op, 13228.200, 4);
  Expect(*On(op->GetResult(), {0, 0, 44}, 0), 12566.371, 4);
}

TEST_F(Caps, ChangeAsAWholeIntoAnyOtherWhenOneHalfIsPicked) {
  const double ball = 12.5;  // with a dome or dent of 5
  const struct {
    double before, now, volume;
  } cases[] = {{5, -5, 11715.523}, {5, 4, 13228.200}, {-5, 5, 13417.219}, {-5, 0, 12566.371}, {-5, 9, 14361.791}};
  for (const auto& [before, now, volume] : cases) {
    SCOPED_TRACE(now);
    const bool isDome = before > 0;
    // For a dome of 5 the centre is at z = 32.5, for a dent at 47.5 with the axis turned down. The
    // sphere begins at the latitude whose sine is 0.6, 7.5 from the centre, where its radius is
    // 10: just the border of the rod at z = 40.
    const gp_Pnt centre(0, 0, 40 + before + (isDome ? -ball : ball));
    const TopoDS_Shape cap =
        BRepPrimAPI_MakeSphere(gp_Ax2(centre, isDome ? gp::DZ() : -gp::DZ()), ball, std::asin(0.6), M_PI / 2).Solid();
    const TopoDS_Shape plain = ZavShapeOf(*rod);
    ZavBody* domed =
        ZavBodyOf(scene.factory, isDome ? BRepAlgoAPI_Fuse(plain, cap).Shape() : BRepAlgoAPI_Cut(plain, cap).Shape());
    // Five faces now and four afterwards, as one cap takes the place of both halves.
    ASSERT_EQ(FaceCount(domed), 5);
    Expect(*On(domed, {0, 5, 40 + 0.8 * before}, now), volume, 4);
    ZavWumBaseServices across;  // the other half is its image, too
    across.AppendMirrorPlane(ZavMathPlane({0, 0, 0}, {0, 1, 0}));
    const auto mirrored = On(domed, {0, 5, 40 + 0.8 * before}, now);
    mirrored->SetWumBaseServices(&across);
    Expect(*mirrored, volume, 4);
  }
}

// Over a circle of radius 10 the height has to stay below 10 either way and the radius above 10;
// the limits themselves are refused, too.
TEST_F(Caps, AreLowerThanHalfASphere) {
  for (const auto& [value, height] : {std::pair{10.5, true}, {10., true}, {-10., true}, {10., false}, {9., false}}) {
    const auto op = On(rod, {0, 0, 40}, value, height);
    EXPECT_NE(op->Run(), 0);
    EXPECT_FALSE(op->GetResult());
    EXPECT_EQ(op->GetLastError()->GetKey(), "TopOpInLiveCircularShapeOpe_ERR_8446");
    EXPECT_EQ(op->GetLastErrorCells(), ZavListPtrZavCell{FaceAt(rod, {0, 0, 40})});
  }
}

TEST_F(Caps, GoThroughWhatIsInTheirWay) {
  ZavBody* disc = scene.Cylinder(0, 0, 20, 5);
  // A dent of 6 would take 1236 * pi from the 2000 * pi of the disc, but the 36 * pi of its lowest
  // 1 lie below the bottom, so 800 * pi remain.
  Expect(*On(disc, {0, 0, 5}, -6), 800 * M_PI, 5);
  const auto both = On(disc, {0, 0, 5}, -3);
  both->AppendCircularShapeInputData({FaceAt(disc, {0, 0, 0})}, -3, true);
  const double dent = M_PI * 3 * (3 * 400 + 9) / 6, ball = (400 + 9) / 6., half = 0.5;
  // Two dents of 3 in a thickness of 5 overlap by 1. What they share is two caps of height 0.5,
  // which was subtracted twice and is added back once.
  const double inCommon = 2 * M_PI * half * half * (3 * ball - half) / 3;
  Expect(*both, 2000 * M_PI - 2 * dent + inCommon, 6);
  ZavBody* underRoof = scene.Joined(rod, scene.Block({-30, -30, 44}, {30, 30, 50}));
  // The wall and the floor connect the roof with the rod, so that all of it is one body.
  underRoof = scene.Joined(underRoof, scene.Block({-30, -30, -5}, {-25, 30, 44}));
  underRoof = scene.Joined(underRoof, scene.Block({-30, -30, -5}, {30, 30, 0}));
  const auto upTo = On(underRoof, {0, 0, 40}, 6);
  ASSERT_EQ(upTo->Run(), 0) << upTo->GetLastErrorText();
  // The dome would rise to 46 but the roof begins at 44, so its uppermost 2 add nothing.
  const double wide = (100 + 36) / 12.;
  EXPECT_NEAR(Volume(upTo->GetResult()) - Volume(underRoof),
              M_PI * 36 * (3 * wide - 6) / 3 - M_PI * 4 * (3 * wide - 2) / 3, 0.01);
}

TEST_F(Caps, NeedACircleAroundTheFaces) {
  const ZavBody* onPlate = scene.Joined(rod, scene.Block({-30, -30, -10}, {30, 30, 0}));
  ZavBody* drilled = scene.Drilled(scene.Block(60, 60, 20), {{30, 30, 10}});
  // A circle inside the face, around a hole or the foot of a rod, does not count as its border.
  const struct {
    const char* name;
    const ZavBody* body;
    ZavMathPoint face;
  } cases[] = {{"square", scene.Block(10, 10, 10), {5, 5, 10}},
               {"square around a hole", drilled, {5, 5, 20}},
               {"square around a rod", onPlate, {-25, -25, 0}},
               {"side of a rod", rod, {0, 10, 20}}};
  for (const auto& [name, body, face] : cases) {
    const auto op = On(const_cast<ZavBody*>(body), face, 5);
    EXPECT_NE(op->Run(), 0) << name;
    EXPECT_FALSE(op->GetResult()) << name;
    EXPECT_TRUE(op->GetLastError()) << name;
  }
}

TEST_F(Caps, AreCutOffWhereTheirFaceIs) {
  ZavBody* half = scene.Cut(rod, scene.Block({0, -20, -1}, {20, 20, 50}));
  Expect(*On(half, {-5, 0, 40}, 5), 13417.219 / 2, 4);
  // The bore of radius 5 goes on through the cap: of its 850.848, about 352.314 would lie above
  // the bore, which leaves 498.534.
  Expect(*On(scene.Drilled(rod, {{0, 0, 5}}), {7.5, 0, 40}, 5), 12566.371 - 1000 * M_PI + 498.534, 6);
}

TEST_F(Caps, CanBeAllThereIs) {
  for (const double height : {5, -5}) {
    // The body is a single sheet without volume, so its area is measured: 2 * pi * 12.5 * 5 =
    // 392.699.
    ZavBody* disc = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell{FaceAt(rod, {0, 0, 40})}, rod);
    const auto op = On(disc, {0, 0, 40}, height);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_NEAR(Area(op->GetResult()), 392.699, 0.01);
    EXPECT_NEAR(op->GetResult()->GetBoundingBox().GetHighLimit().GetZ(), height > 0 ? 45 : 40, 0.01);
    EXPECT_TRUE(IsValid(op->GetResult()));
  }
}

TEST_F(Caps, TakeTheFilletOrChamferOfTheirBorderAlong) {
  for (ZavBody* blunt : {scene.Filleted(rod, {{10, 0, 40}}, 1), scene.Chamfered(rod, {{10, 0, 40}}, 1)}) {
    const auto op = On(blunt, {0, 0, 40}, 5);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_FALSE(op->GetLastWarning());
    EXPECT_EQ(FaceCount(op->GetResult()), FaceCount(blunt));
    // The height counts from the sharp border of radius 10. A cap of 5 over the smaller circle of
    // radius 9 that the blunt edge leaves would add only about 702 and fall below this limit.
    EXPECT_GT(Volume(op->GetResult()), 13417.219 - 60);
    EXPECT_LT(Volume(op->GetResult()), 13417.219);
  }
}

// The rim gets so sharp that its round lies far down in the dent.
TEST_F(Caps, OfDeepDentsKeepTheRoundOfTheirBorder) {
  const auto sharp = On(rod, {0, 0, 40}, -7), round = On(scene.Filleted(rod, {{10, 0, 40}}, 1), {0, 0, 40}, -7);
  ASSERT_EQ(sharp->Run(), 0);
  ASSERT_EQ(round->Run(), 0);
  EXPECT_FALSE(round->GetLastWarning());
  EXPECT_NEAR(Volume(round->GetResult()), Volume(scene.Filleted(sharp->GetResult(), {{10, 0, 40}}, 1)), 0.01);
}

TEST_F(Caps, TakeThePlaceOfTipsWithRoundsAroundThem) {
  ZavBody* pencil = scene.Joined(rod, scene.Cone(0, 0, 10, 0, 6.5, 40));
  const auto sharp = On(rod, {0, 0, 40}, 4);
  ASSERT_EQ(sharp->Run(), 0);
  for (const double radius : {0.5, 1., 1.8, 2.3}) {
    SCOPED_TRACE(radius);
    // The cone must leave no trace: the same cap on the plain rod, rounded afterwards, is the
    // measure.
    const ZavBody* wanted = scene.Filleted(sharp->GetResult(), {{10, 0, 40}}, radius);
    Expect(*On(scene.Filleted(pencil, {{10, 0, 40}}, radius), {0, 0, 46.5}, 4), Volume(wanted), FaceCount(wanted));
  }
}

TEST_F(Caps, AreMadeOverEachCircleOfAList) {
  ZavBody* studs = scene.Block(80, 40, 10);
  for (const double x : {20, 55}) studs = scene.Joined(studs, scene.Cylinder(x, 20, 10, x));
  const struct {
    ZavBody* body;
    ZavMathPoint first, second;
  } cases[] = {{studs, {20, 20, 20}, {55, 20, 55}}, {rod, {0, 0, 40}, {0, 0, 0}}};
  for (const auto& [body, first, second] : cases) {
    // Without the last argument the value is a radius, so 12.5 gives caps of height 5 here.
    const auto op = ZavCreateRiloShapeCircularShapeOpe(scene.factory, scene.topData, *body,
                                                       {FaceAt(body, first), FaceAt(body, second)}, 12.5);
    Expect(*op, Volume(body) + 2 * 850.848, FaceCount(body));
  }
}

TEST_F(Caps, OfOneInstanceAreMadeOnAll) {
  ZavBody* plate = scene.Block(120, 40, 10);
  for (const double x : {20, 55, 90}) plate = scene.Joined(plate, scene.Cylinder(x, 20, 10, 25));
  plate = Recognised(scene, plate);
  ASSERT_NE(plate, nullptr);
  const double before = Volume(plate);
  // Only the middle stud is picked, yet all three gain a cap.
  Expect(*On(plate, {55, 20, 25}, 5), before + 3 * 850.848, FaceCount(plate));
}

TEST_F(Caps, AreRecorded) {
  ZavMathStream record;
  On(rod, {0, 0, 40}, 5)->WriteInput(record);
  EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeCircularShape), 13417.219, 0.01);
  // Eight times the volume means that all lengths have doubled, the height of the cap included.
  EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeCircularShape, 2), 8 * 13417.219, 0.1);
}

}  // namespace
