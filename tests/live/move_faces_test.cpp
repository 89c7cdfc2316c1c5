#include <gtest/gtest.h>

#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <Geom_BSplineCurve.hxx>
#include <ShapeUpgrade_UnifySameDomain.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <algorithm>
#include <cmath>
#include <functional>
#include <gp_Ax1.hxx>
#include <gp_Circ.hxx>
#include <numbers>

#include "IsSolid.h"
#include "LeanedBody.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxDebug.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceImpl.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavRiloShapeVariationalTransformCellOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"

namespace {

// What becomes of faces that do more than move: they fill their way, or are copied.
class MovedFaces : public testing::Test {
 protected:
  std::unique_ptr<ZavRiloShapeTransformFaceOpe> Move(
      ZavBody* body, const std::vector<ZavMathPoint>& points, const ZavMathTransformation& by,
      ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None) {
    ZavListPtrZavFace faces;
    for (const ZavMathPoint& point : points) faces.Append(FaceAt(body, point));
    auto op = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, faces, by, mode);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  static double VolumeOfReplay(ZavRiloShapeTransformFaceOpe& op) {  // twice as large
    ZavMathStream record;
    op.WriteInput(record);
    return ::VolumeOfReplay(record, ZavLoadRiloShapeTransformFace, 2);
  }
  Scene scene;
  const std::vector<ZavMathPoint> pocket{{15, 15, 5}, {10, 15, 7}, {20, 15, 7}, {15, 10, 7}, {15, 20, 7}};
};

}  // namespace

// The top rises within its round corners.
TEST_F(MovedFaces, APocketKeepsItsRoundCornersWhereAHumpBegins) {
  ZavBody* hump =
      scene.Cut(ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(gp_Ax2({110, 0, 10}, gp::DY()), 25, 60).Shape()),
                scene.Block({80, -1, -20}, {140, 61, 1}));
  ZavBody* ground = scene.Joined(scene.Block(150, 60, 20), hump);
  const auto with = [&](double x) {
    ZavBody* room = scene.Block({x, 22, 5}, {x + 16, 38, 60});
    return scene.Cut(ground, scene.Filleted(room, {{x, 22, 30}, {x + 16, 22, 30}, {x, 38, 30}, {x + 16, 38, 30}}, 3));
  };
  const double in = 3 - 3 / std::sqrt(2);
  const auto op = Move(with(42),
                       {{50, 30, 5},
                        {42, 30, 12},
                        {58, 30, 12},
                        {50, 22, 12},
                        {50, 38, 12},
                        {42 + in, 22 + in, 12},
                        {58 - in, 22 + in, 12},
                        {42 + in, 38 - in, 12},
                        {58 - in, 38 - in, 12}},
                       By(45, 0));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), Volume(with(87)), 0.01);
}

// Parts drawn in metres have such steps all over.
TEST_F(MovedFaces, GetThereHoweverShortTheirWayIs) {
  const auto op = Move(scene.Block(10, 10, 10), {{10, 5, 5}}, ZavMathTransformation(ZavMathVector(5e-4, 0, 0)));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 1000.05, 1e-4);
}

TEST_F(MovedFaces, APocketIsCopiedTwiceToTheSide) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 10), scene.Block({10, 10, 5}, {20, 20, 15}));
  auto op = Move(plate, pocket, By(25, 0));
  op->SetNbDuplicatedInstances(2, false);
  ASSERT_EQ(op->Run(), 0);
  ZavBody* result = op->GetResult();
  EXPECT_TRUE(IsSolid(result, 60000 - 3 * 500, 6 + 3 * 5));
  // The journal names copies as copies; the copied faces themselves stay.
  ZavFace* floor = FaceAt(plate, {15, 15, 5});
  EXPECT_EQ(FaceAt(result, {15, 15, 5}), floor);
  ZavListPtr<ZavHoxJournalItem> items;
  scene.journal.SearchReportsAbout(floor, items);
  ZavListPtrZavGeometry copies;
  for (const ZavHoxJournalItem* item : items) {
    EXPECT_EQ(item->GetType(), ZavJournal_Creation);
    copies.AppendIfAbsent(item->GetLastObjs());
  }
  EXPECT_TRUE(copies.IsSameSet({FaceAt(result, {40, 15, 5}), FaceAt(result, {65, 15, 5})}));
}

// Whatever stands where they get to: what is cut in stays open to the top, and what stands on the solid reaches down.
TEST_F(MovedFaces, FormsReachTheGroundThatTheyMoveTo) {
  ZavBody* stepped = scene.Joined(scene.Block(100, 60, 20), scene.Block({0, 0, 20}, {40, 60, 35}));
  const auto pocketAt = [&](double x, double length = 25) {
    return scene.Cut(stepped, scene.Block({x, 20, 10}, {x + length, 40, 50}));
  };
  const auto holeAt = [&](double x) { return scene.Cut(stepped, scene.Cylinder(x, 30, 6, 60, -5)); };
  const auto padAt = [&](double x, double length = 15) {
    return scene.Joined(stepped, scene.Block({x, 20, 15}, {x + length, 40, 45}));
  };
  ZavBody* lower = scene.Joined(scene.Joined(scene.Block(100, 60, 20), scene.Block({0, 0, 20}, {15, 60, 35})),
                                scene.Block({10, 20, 15}, {25, 40, 45}));
  const std::vector<ZavMathPoint> walls{{60, 30, 15}, {85, 30, 15}, {72, 20, 15}, {72, 40, 15}, {72, 30, 10}};
  const std::vector<ZavMathPoint> sides{{10, 30, 40}, {25, 30, 40}, {17, 20, 40}, {17, 40, 40}, {17, 30, 45}};
  const struct {
    ZavBody* solid;
    std::vector<ZavMathPoint> faces;
    double by;
    ZavBody* right;
  } cases[] = {{holeAt(75), {{75, 36, 10}}, -70, holeAt(5)},  // partly out of the side
               {pocketAt(60), walls, -30, pocketAt(30)},
               {pocketAt(60), walls, -52, pocketAt(8)},
               {pocketAt(60), {walls[0]}, -30, pocketAt(30, 55)},
               {padAt(10), {sides[1]}, 30, padAt(10, 45)},
               {padAt(10), sides, 22, padAt(32)},
               {padAt(10), sides, 50, padAt(60)},
               {padAt(10), {{40, 10, 30}}, -25, lower}};  // the step goes back below it
  for (const auto& [solid, faces, by, right] : cases) {
    SCOPED_TRACE(by);
    const auto op = Move(solid, faces, By(by, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(right), FaceCount(right)));
  }
}

// A shaft gets thicker at z = 50.
TEST_F(MovedFaces, FormsReachTheSideOfTheShaftThatTheyMoveTo) {
  ZavBody* shaft = scene.Joined(scene.Cylinder(0, 0, 10, 50), scene.Cylinder(0, 0, 16, 50, 50));
  const auto ringAt = [&](double z, double inner) {
    return scene.Cut(scene.Cylinder(0, 0, 20, 5, z), scene.Cylinder(0, 0, inner, 120, -5));
  };
  const auto grooveAt = [&](double z) { return scene.Cut(shaft, ringAt(z, 8)); };
  const auto collarAt = [&](double z) { return scene.Joined(shaft, ringAt(z, 5)); };
  const auto keywayAt = [&](double z) { return scene.Cut(shaft, scene.Block({7, -3, z}, {30, 3, z + 20})); };
  const auto withShoulderAt = [&](double z) {
    return scene.Joined(scene.Cylinder(0, 0, 10, 100), scene.Cylinder(0, 0, 16, 100 - z, z));
  };
  const struct {
    ZavBody* solid;
    std::vector<ZavMathPoint> faces;
    double by;
    ZavBody* right;
  } cases[] = {{grooveAt(20), {{0, 9, 20}, {0, 8, 22}, {0, 9, 25}}, 28, grooveAt(48)},
               {grooveAt(20), {{0, 9, 20}, {0, 8, 22}, {0, 9, 25}}, 50, grooveAt(70)},
               {collarAt(70), {{0, 18, 70}, {0, 20, 72}, {0, 18, 75}}, -50, collarAt(20)},
               {keywayAt(10), {{8, 0, 10}, {7, 0, 20}, {8, 0, 30}, {8, 3, 20}, {8, -3, 20}}, 50, keywayAt(60)},
               {collarAt(70), {{0, 13, 50}}, 40, scene.Joined(withShoulderAt(90), ringAt(70, 5))}};
  for (const auto& [solid, faces, by, right] : cases) {
    SCOPED_TRACE(by);
    const auto op = Move(solid, faces, Up(by));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(right), FaceCount(right)));
  }
}

TEST_F(MovedFaces, ABossWithARoundFootGetsPartlyIntoAWall) {
  ZavBody* angle = scene.Joined(scene.Block(100, 60, 10), scene.Block({0, 0, 5}, {10, 60, 50}));
  const auto bossAt = [&](double x) { return scene.Joined(angle, scene.Cylinder(x, 30, 8, 25, 5)); };
  ZavBody* solid = scene.Filleted(bossAt(60), {{68, 30, 10}}, 1);
  for (const double x : {15., 11.}) {
    SCOPED_TRACE(x);
    const auto op = Move(solid, {{68, 30, 20}, {60, 30, 30}}, By(x - 60, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    const ZavBody* right = scene.Filleted(bossAt(x), {{x + 8, 30, 10}}, 1);
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(right), FaceCount(right)));
  }
}

// Most of the bore goes around with its keyway, half of the rim with its lug.
TEST_F(MovedFaces, WhatIsBesideABoreOrRimTurnsAboutItsAxis) {
  ZavBody* disc = scene.Cut(scene.Cylinder(0, 0, 30, 25), scene.Cylinder(0, 0, 12, 30, -1));
  ZavBody* hub = scene.Cut(disc, scene.Block({0, -4, -1}, {15, 4, 30}));
  ZavBody* lugged = scene.Joined(disc, scene.Block({25, -5, 0}, {40, 5, 25}));
  const ZavMathLine axis(ZavMathPoint(0, 0, 0), ZavMathDirection(0, 0, 1));
  for (const double degrees : {60, 90, 180, -90, -170}) {
    SCOPED_TRACE(degrees);
    const ZavMathTransformation turn(axis, degrees * std::numbers::pi / 180);
    for (const auto& [solid, x, y] : {std::tuple{hub, 15, 4}, {lugged, 40, 5}}) {
      const double side = solid == hub ? 14 : 35;
      const auto op = Move(solid, {{double(x), 0, 10}, {side, double(y), 10}, {side, -double(y), 10}}, turn);
      ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
      EXPECT_TRUE(IsSolid(op->GetResult(), Volume(solid), FaceCount(solid)));
    }
  }
}

TEST_F(MovedFaces, AHoleTurnsOntoHigherGround) {
  ZavBody* disc = scene.Joined(scene.Cylinder(0, 0, 40, 15), scene.Block({-36, -15, 10}, {-16, 15, 22}));
  const auto drilled = [&](double x) { return scene.Cut(disc, scene.Cylinder(x, 0, 4, 30, 5)); };
  const ZavMathLine axis(ZavMathPoint(0, 0, 0), ZavMathDirection(0, 0, 1));
  const auto op =
      Move(drilled(28), {{32, 0, 10}, {24, 0, 10}, {28, 0, 5}}, ZavMathTransformation(axis, std::numbers::pi));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(drilled(-28)), FaceCount(drilled(-28))));
}

// Between the two ends of a lever, the sides lean with these: it takes any distance and any radius.
TEST_F(MovedFaces, LeadTheSidesOfALever) {
  const auto leanOf = [](double small, double distance) { return std::asin((30 - small) / distance); };
  const auto volumeOf = [&](double small, double distance) {
    const double lean = leanOf(small, distance), length = distance * std::cos(lean);
    return 10 * (450 * (std::numbers::pi + 2 * lean) + small * small / 2 * (std::numbers::pi - 2 * lean) +
                 length * (30 + small));
  };
  const double lean = leanOf(20, 50);
  const gp_Circ ends[] = {gp_Circ(gp::XOY(), 30), gp_Circ(gp_Ax2({50, 0, 0}, gp::DZ()), 20)};
  gp_Pnt touches[2][2];
  for (const int end : {0, 1})
    for (const int side : {0, 1})
      touches[end][side] = ends[end].Location().Translated(gp_Vec(std::sin(lean), std::cos(lean) * (side ? -1 : 1), 0) *
                                                           ends[end].Radius());
  BRepBuilderAPI_MakeWire wire;
  wire.Add(BRepBuilderAPI_MakeEdge(ends[0], touches[0][0], touches[0][1]));
  wire.Add(BRepBuilderAPI_MakeEdge(touches[0][1], touches[1][1]));
  wire.Add(BRepBuilderAPI_MakeEdge(ends[1], touches[1][1], touches[1][0]));
  wire.Add(BRepBuilderAPI_MakeEdge(touches[1][0], touches[0][0]));
  ZavBody* lever = ZavBodyOf(
      scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(wire.Wire()).Face(), gp_Vec(0, 0, 10)).Shape());
  for (const double way : {6., -6.}) {
    const auto op = Move(lever, {{70, 0, 5}}, By(way, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), volumeOf(20, 50 + way), 6));
  }
  const auto wider =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, lever, {FaceAt(lever, {70, 0, 5})}, 2);
  ASSERT_EQ(wider->Run(), 0) << wider->GetLastErrorText();
  EXPECT_TRUE(IsSolid(wider->GetResult(), volumeOf(22, 50), 6));
}

// Where they end right at another face, or inside what other faces border, both go.
TEST_F(MovedFaces, MergeWithTheOnesTheyMeet) {
  const auto two = [&](double from, double to, auto add) {
    ZavBody* plate = scene.Block(140, 60, 12);
    for (const double x : {8, 39}) plate = (scene.*add)(plate, scene.Block({x, 15, from}, {x + 14, 40, to}));
    return plate;
  };
  ZavBody *pads = two(12, 20, &Scene::Joined), *pockets = two(6, 13, &Scene::Cut);
  ZavBody* notched = scene.Cut(scene.Block(100, 60, 40), scene.Block({40, -1, 30}, {50, 61, 41}));
  const struct {
    ZavBody* solid;
    std::vector<ZavMathPoint> sides;
    double by, gain;
  } cases[] = {{pads, {{22, 25, 16}}, 17, 17 * 200},
               {pads, {{22, 25, 16}, {53, 25, 16}}, 17, 34 * 200},
               {pads, {{22, 25, 16}, {53, 25, 16}}, 35, 52 * 200},
               {pockets, {{22, 25, 9}}, 17, -17 * 150},
               {pockets, {{22, 25, 9}}, 20, -17 * 150},
               {pockets, {{22, 25, 9}, {53, 25, 9}}, 35, -52 * 150},
               {notched, {{50, 30, 35}}, -10, 6000}};
  for (const auto& [solid, sides, by, gain] : cases) {
    SCOPED_TRACE(testing::Message() << sides.size() << " sides by " << by << ", gain " << gain);
    const auto op = Move(solid, sides, By(by, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsValid(op->GetResult()));
    EXPECT_NEAR(Volume(op->GetResult()) - Volume(solid), gain, 0.01);
  }
}

// A flat face gains what it sweeps over; floors and tops that it gets past stay where they are.
TEST_F(MovedFaces, GetPastOthers) {
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* withPocket = scene.Cut(block, scene.Block({20, 10, 25}, {50, 40, 41}));
  ZavBody* withBoss = scene.Joined(block, scene.Block({20, 10, 40}, {50, 40, 44}));
  const auto ball = [&](double x, double z) {
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(gp_Pnt(x, 30, z), 7.25).Shape());
  };
  ZavBody* bulging = scene.Cut(scene.Joined(block, ball(30, 34.75)), ball(70, 45.25));  // by 2, out and in
  const double deeper = std::numbers::pi * 49 * (3 * 7.25 - 7) / 3;                     // by 7
  const struct {
    const char* name;
    ZavBody* solid;
    ZavMathPoint face;
    double by, volume;
  } cases[] = {{"the top sinks far below a pocket's floor", withPocket, {80, 50, 40}, -25, 6000 * 15 + 900 * 10},
               {"the top rises far above a boss", withBoss, {80, 50, 40}, 30, 6000 * 70 - 900 * 26},
               {"a boss sinks away", withBoss, {35, 25, 44}, -4, 240000},
               {"a boss sinks until it is a pocket", withBoss, {35, 25, 44}, -9, 240000 - 900 * 5},
               {"the top rises over a cap beside a dimple", bulging, {50, 5, 40}, 5, 270000 - deeper},
               {"the top sinks below a dimple beside a cap", bulging, {50, 5, 40}, -5, 210000 + deeper}};
  for (const auto& [name, solid, face, by, volume] : cases) {
    const auto op = Move(solid, {face}, Up(by));
    ASSERT_EQ(op->Run(), 0) << name << ": " << op->GetLastErrorText();
    EXPECT_TRUE(IsValid(op->GetResult())) << name;
    EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01) << name;
    const auto offset =
        ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, solid, {FaceAt(solid, face)}, by);
    offset->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(offset->Run(), 0) << name << ": " << offset->GetLastErrorText();
    EXPECT_TRUE(IsSolid(offset->GetResult(), volume, FaceCount(op->GetResult()))) << name << ", offset";
  }
}

// A top with letters on it and in it lies in pieces on one plane. All of them sink as far, also past the ground of the
// letters in it.
TEST_F(MovedFaces, SinkInPiecesPastTheGroundOfLetters) {
  const auto letter = [&](double x, double from, double height) {
    return scene.Cut(scene.Cylinder(x, 10, 3, height, from), scene.Cylinder(x, 10, 1.5, height + 2, from - 1));
  };
  ZavBody* top = scene.Joined(scene.Cut(scene.Block(40, 30, 16), letter(10, 14.3, 5)), letter(28, 15, 2));
  const auto op = Move(top, {{20, 25, 16}, {10, 10, 16}, {28, 10, 16}}, Up(-2.6));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), 1200 * 13.4 + (9 - 2.25) * std::numbers::pi * (0.9 + 3.6), 18));
}

// The top that leans rises over a mark on it, or over one end of that, whose sides run on into round ends: they are no
// rounds that give way.
TEST_F(MovedFaces, GetPastMarksWithRoundEndsWhenTheyLean) {
  const double angle = 0.1, wide = 2;
  const struct { ZavMathPoint from, to; } marks[] = {{{30, 52, 40}, {70, 52, 40}}, {{50, 33, 40}, {50, 53, 40}}};
  for (const auto& [from, to] : marks)
    for (const double height : {0.5, 1., 1.5, 2.1, 4.}) {
      SCOPED_TRACE(testing::Message() << "from " << from.GetX() << ", height " << height);
      const bool alongX = from.GetY() == to.GetY();
      const ZavMathVector aside = alongX ? ZavMathVector(0, wide, 0) : ZavMathVector(wide, 0, 0);
      ZavBody* solid = scene.Joined(scene.Block(100, 60, 40), scene.Block(from - aside - ZavMathVector(0, 0, 1),
                                                                          to + aside + ZavMathVector(0, 0, height)));
      for (const ZavMathPoint& end : {from, to})
        solid = scene.Joined(solid, scene.Cylinder(end.GetX(), end.GetY(), wide, height + 1, 39));
      const auto op = Move(solid, {{5, 30, 40}}, ZavMathTransformation(ZavMathLine({0, 30, 40}, {1, 0, 0}), angle));
      ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
      EXPECT_TRUE(IsValid(op->GetResult()));
      const double base = 2 * wide * (to - from).Norm() + wide * wide * std::numbers::pi,
                   rise = ((from.GetY() + to.GetY()) / 2 - 30) * std::tan(angle);
      EXPECT_NEAR(Volume(op->GetResult()), 240000 - base * (rise - height), 0.01);
    }
}

// A round knob at the end of the shaft reaches up just as high as the flat on that, which cuts into the shaft's rim.
TEST_F(MovedFaces, SinkBesideAKnobAndLeaveItWhole) {
  ZavBody* shaft = scene.Filleted(scene.Cylinder(0, 0, 20, 50), {{0, 20, 0}, {0, -20, 0}}, 2);
  const auto withFlatAt = [&](double x) {
    return scene.Joined(scene.Cut(shaft, scene.Block({x, -30, -1}, {30, 30, 51})), scene.Cylinder(0, 0, 15, 10, 50));
  };
  for (const double by : {-0.5, -3., -9.}) {
    const auto op = Move(withFlatAt(15), {{15, 0, 25}}, By(by, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsValid(op->GetResult()));
    EXPECT_NEAR(Volume(op->GetResult()), Volume(withFlatAt(15 + by)), 0.01);
  }
}

TEST_F(MovedFaces, CopiesStandInRingsAndAcrossBorders) {
  const double hole = 250 * std::numbers::pi;
  ZavBody* disc = scene.Drilled(scene.Cylinder(0, 0, 50, 10), {{30, 0, 5}});
  auto ring = Move(disc, {{35, 0, 5}}, ZavMathTransformation(ZavMathLine({0, 0, 0}, {0, 0, 1}), std::numbers::pi / 3));
  ring->SetNbDuplicatedInstances(5, false);
  ASSERT_EQ(ring->Run(), 0);
  EXPECT_NEAR(Volume(disc) - Volume(ring->GetResult()), 5 * hole, 0.01);

  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{75, 30, 5}});
  auto border = Move(plate, {{80, 30, 5}}, By(25, 0));
  border->SetNbDuplicatedInstances(1, false);
  ASSERT_EQ(border->Run(), 0);
  EXPECT_NEAR(Volume(plate) - Volume(border->GetResult()), hole / 2, 0.01);
  border->SetNbDuplicatedInstances(2, false);
  ASSERT_EQ(border->Run(), 0) << "the second one lies beyond the plate, and is left out";
  EXPECT_NEAR(Volume(plate) - Volume(border->GetResult()), hole / 2, 0.01);
}

TEST_F(MovedFaces, CopiesBecomeAPatternWhenTheCallerAsks) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{15, 30, 5}});
  auto op = Move(plate, {{15, 35, 5}}, By(25, 0));
  op->SetNbDuplicatedInstances(2, true);
  ZavListPtrZavBody before, after;
  scene.factory.GetBodies(before);
  ASSERT_EQ(op->Run(), 0);
  ZavBody* row = op->GetResult();
  EXPECT_NEAR(Volume(row), 60000 - 3 * 250 * std::numbers::pi, 0.01);
  const auto patterns = ZavDRepNavigator(row->GetLiveBody()).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 1u);
  EXPECT_EQ(patterns[0]->GetNumberOfInstances(), 3);
  EXPECT_EQ(patterns[0]->GetInstanceOf(FaceAt(row, {70, 30, 5})), 2);
  EXPECT_EQ(op->GetDRepPatternLevel(), ZavRiloShapeDRepPatternLevel_Complete);
  op.reset();
  scene.factory.GetBodies(after);
  ASSERT_NE(patterns[0]->GetReferenceLiveBody(), nullptr);
  EXPECT_TRUE(after.Difference(before).IsSameSet({row, patterns[0]->GetReferenceLiveBody()->GetBody()}));

  // Copies of one of them stay copies.
  op = Move(row, {{40, 35, 5}}, By(0, 15));
  op->SetNbDuplicatedInstances(1, true);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NE(op->GetDRepPatternLevel(), ZavRiloShapeDRepPatternLevel_Complete);
  EXPECT_EQ(op->GetLastWarning()->GetNumber(), 8803);

  // Who moves one of them then moves them all.
  op = Move(row, {{40, 35, 5}}, By(0, 10));
  ASSERT_EQ(op->Run(), 0);
  for (double x : {15, 40, 65}) EXPECT_LE(FaceAt(op->GetResult(), {x, 45, 5})->Locate({x, 45, 5}), 0) << x;
  EXPECT_TRUE(ZavDRepNavigator(op->GetResult()->GetLiveBody()).LiveBodyHasPatterns());

  // The last one of four has no room.
  for (const int count : {3, 4}) {
    op = Move(plate, {{15, 35, 5}}, By(25, 0));
    op->SetNbDuplicatedInstances(count, true);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetLastWarning() != nullptr, count > 3);
  }
}

// Each of a row of holes goes to about where the next one was, by a move of its own.
TEST_F(MovedFaces, WaitUntilTheirNewPlaceIsFree) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}, {40, 30, 5}, {60, 30, 5}});
  const auto op = Move(plate, {{20, 35, 5}}, By(20, 0));
  op->AppendOtherTransformation(ZavListPtrZavFace{FaceAt(plate, {40, 35, 5})}, By(20, 1));
  op->AppendOtherTransformation(ZavListPtrZavFace{FaceAt(plate, {60, 35, 5})}, By(20, 2));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 60000 - 3 * 250 * std::numbers::pi, 0.01);
  for (const ZavMathPoint& side : {ZavMathPoint(40, 35, 5), {60, 36, 5}, {80, 37, 5}})
    EXPECT_LE(FaceAt(op->GetResult(), side)->Locate(side), 0) << side.GetX();
}

TEST_F(MovedFaces, ExchangeTheirPlaces) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}});
  const ZavBody *pocketed = scene.Cut(plate, scene.Block({55, 24, 5}, {65, 36, 11})),
                *raised = scene.Joined(plate, scene.Block({55, 24, 5}, {65, 36, 15}));
  for (const auto& [body, floor, volume] : {std::tuple{pocketed, 5., -600.}, std::tuple{raised, 15., 600.}}) {
    const double middle = (10 + floor) / 2;
    const auto op = Move(const_cast<ZavBody*>(body), {{20, 35, 5}}, By(40, 0));
    ZavListPtrZavFace faces;
    for (const ZavMathPoint& at : std::vector<ZavMathPoint>{
             {60, 30, floor}, {55, 30, middle}, {65, 30, middle}, {60, 24, middle}, {60, 36, middle}})
      faces.Append(FaceAt(body, at));
    op->AppendOtherTransformation(faces, By(-40, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_NEAR(Volume(op->GetResult()), 60000 - 250 * std::numbers::pi + volume, 0.01);
    EXPECT_LE(FaceAt(op->GetResult(), {60, 35, 5})->Locate({60, 35, 5}), 0);
    EXPECT_LE(FaceAt(op->GetResult(), {20, 30, floor})->Locate({20, 30, floor}), 0);
  }
}

TEST_F(MovedFaces, CopiesBecomeAPatternAlsoBesideCopiesOfAnInstance) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{15, 30, 5}, {15, 10, 3}});
  auto op = Move(plate, {{15, 35, 5}}, By(25, 0));
  op->SetNbDuplicatedInstances(2, true);
  ASSERT_EQ(op->Run(), 0);
  ZavBody* row = op->GetResult();
  op = Move(row, {{40, 35, 5}}, By(0, 15));
  op->AppendOtherTransformation(ZavListPtrZavFace{FaceAt(row, {15, 13, 5})}, By(12, 0));
  op->SetNbDuplicatedInstances(1, true);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(row) - Volume(op->GetResult()), (250 + 90) * std::numbers::pi, 0.01);
  EXPECT_EQ(op->GetLastWarning()->GetNumber(), 8803);
  std::vector<int> sizes;
  for (const auto& each : ZavDRepNavigator(op->GetResult()->GetLiveBody()).GetCellManifoldPatternNavigators())
    sizes.push_back(each->GetNumberOfInstances());
  std::sort(sizes.begin(), sizes.end());
  EXPECT_EQ(sizes, (std::vector<int>{2, 3}));
}

TEST_F(MovedFaces, ABossPushedThroughItsPlateIsAPocketWithItsRounds) {
  ZavBody* boss = scene.Filleted(scene.Block({40, 20, 10}, {50, 30, 15}),
                                 {{40, 20, 12}, {50, 20, 12}, {40, 30, 12}, {50, 30, 12}}, 4);
  auto op = Move(scene.Joined(scene.Block(100, 60, 10), boss), {{45, 25, 15}}, ZavMathTransformation({0, 0, -9}));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), 60000 - (100 - (4 - std::numbers::pi) * 4 * 4) * 4, 15));
}

TEST_F(MovedFaces, ACopiedHoleIsAPatternWithItsRoundedRim) {
  ZavBody* plate = scene.Filleted(scene.Drilled(scene.Block(100, 60, 10), {{15, 30, 5}}), {{15, 35, 10}}, 1);
  auto op = Move(plate, {{15, 35, 5}}, By(25, 0));
  op->SetNbDuplicatedInstances(2, true);
  ASSERT_EQ(op->Run(), 0);
  ZavBody* row = op->GetResult();
  EXPECT_NEAR(60000 - Volume(row), 3 * (60000 - Volume(plate)), 0.01);
  const auto patterns = ZavDRepNavigator(row->GetLiveBody()).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 1u);
  EXPECT_EQ(patterns[0]->GetInstanceOf(FaceAt(row, {65, 35.3, 9.7})), 2);
}

// Instances of a pattern stay equal, and stay a pattern.
TEST_F(MovedFaces, WhatHappensToOneInstanceHappensToAll) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 10), scene.Block({10, 10, 5}, {20, 20, 15}));
  auto copy = Move(plate, pocket, By(25, 0));
  copy->SetNbDuplicatedInstances(2, true);
  ASSERT_EQ(copy->Run(), 0);
  ZavBody* row = copy->GetResult();
  const auto patterns = [](const ZavBody* body) {
    return ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators().size();
  };
  for (const double x : {15, 40}) {
    auto floor = Move(row, {{x, 15, 5}}, Up(-1));
    for (const double depth : {1, 2}) {
      floor->SetMathTransformation(Up(-depth));
      ASSERT_EQ(floor->Run(), 0);
      EXPECT_NEAR(Volume(row) - Volume(floor->GetResult()), 3 * 100 * depth, 0.01);
      EXPECT_EQ(patterns(floor->GetResult()), 1u);
    }
  }

  // Around an axis each of them goes its own way.
  ZavBody* disc = scene.Drilled(scene.Cylinder(0, 0, 50, 10), {{30, 0, 5}});
  auto ring = Move(disc, {{35, 0, 5}}, ZavMathTransformation(ZavMathLine({0, 0, 0}, {0, 0, 1}), std::numbers::pi / 3));
  ring->SetNbDuplicatedInstances(5, true);
  ASSERT_EQ(ring->Run(), 0);
  auto out = Move(ring->GetResult(), {{35, 0, 5}}, By(6, 0));
  ASSERT_EQ(out->Run(), 0);
  EXPECT_EQ(patterns(out->GetResult()), 1u);
  for (const double x : {-41, -31, 31, 41}) EXPECT_EQ(FaceAt(out->GetResult(), {x, 0, 5})->Locate({x, 0, 5}), 0) << x;
}

TEST_F(MovedFaces, WhatHappensBesideAPlaneOfSymmetryHappensOnBothSides) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}});
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  const struct {
    const char* name;
    ZavMathPoint face;
    ZavMathTransformation move;
    ZavRiloShapeRevolPrismMode mode;
    double volume;
    ZavMathPoint other;
  } cases[] = {
      {"hole", {80, 30, 5}, By(5, 0), ZavRiloShapeRevolPrismMode_None, Volume(plate), {15, 30, 5}},
      {"side", {100, 30, 5}, By(10, 0), ZavRiloShapeRevolPrismMode_None, Volume(plate) + 12000, {-10, 30, 5}},
      {"turned side",
       {100, 30, 5},
       ZavMathTransformation(ZavMathLine({100, 60, 0}, {0, 0, 1}), std::numbers::pi / 2),
       ZavRiloShapeRevolPrismMode_Revolution,
       Volume(plate) + 2 * 600 * 30 * std::numbers::pi / 2,
       {-30, 60, 5}},
  };
  for (const auto& it : cases) {
    auto op = Move(plate, {it.face}, it.move, it.mode);
    op->SetWumBaseServices(&services);
    ASSERT_EQ(op->Run(), 0) << it.name;
    EXPECT_NEAR(Volume(op->GetResult()), it.volume, 0.01) << it.name;
    EXPECT_EQ(FaceAt(op->GetResult(), it.other)->Locate(it.other) == 1, false) << it.name;
  }

  // What stands on the plane goes along it only.
  ZavBody* middle = scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 5}});
  for (const double by : {0, 4}) {
    auto along = Move(middle, {{55, 30, 5}, {45, 30, 5}}, By(by, 7));
    along->SetWumBaseServices(&services);
    EXPECT_EQ(along->Run() == 0, by == 0);
    auto front = Move(middle, {{10, 0, 5}}, By(by, 7));
    front->SetWumBaseServices(&services);
    EXPECT_EQ(front->Run(), 0);
  }

  // Each side gets up to its own wall.
  auto far = Move(plate, {{100, 30, 5}}, By(1, 0), ZavRiloShapeRevolPrismMode_Prism);
  far->SetWumBaseServices(&services);
  far->SetUpToBody(By(1, 0), scene.Block({120, -10, -10}, {130, 70, 20}));
  for (int run = 1; run <= 2; ++run) {
    ASSERT_EQ(far->Run(), 0);
    EXPECT_NEAR(Volume(far->GetResult()), Volume(plate) + 2 * 20 * 600, 0.01);
  }

  // Who looks at a dump sees the two sides in colours.
  auto op = Move(plate, {{80, 30, 5}}, By(5, 0));
  op->SetWumBaseServices(&services);
  ZavHoxOutput text;
  op->Dump(text);
  const ZavHoxDebug::Color *one = ZavHoxDebug::GetColor(FaceAt(plate, {0, 30, 5})),
                           *other = ZavHoxDebug::GetColor(FaceAt(plate, {100, 30, 5}));
  ASSERT_TRUE(one && other);
  EXPECT_NE(*one, *other);
  EXPECT_EQ(ZavHoxDebug::GetColor(FaceAt(plate, {50, 30, 10})), nullptr);
}

// A plain move would let the leaning neighbours run on; these fill the gap straight.
TEST_F(MovedFaces, FillTheGapAndLeaveTheirNeighbours) {
  ZavBody* block = scene.Block(100, 60, 40);
  const struct {
    const char* name;
    ZavRiloShapeRevolPrismMode mode;
    ZavMathTransformation move;
    double volume;
  } cases[] = {
      {"prism", ZavRiloShapeRevolPrismMode_Prism, Up(10), 300000},
      {"prism into the solid", ZavRiloShapeRevolPrismMode_Prism, Up(-10), 180000},
      {"turn about the edge at x = 0", ZavRiloShapeRevolPrismMode_Revolution,
       ZavMathTransformation(ZavMathLine({0, 0, 40}, {0, -1, 0}), std::numbers::pi / 2),
       240000 + 6000 * 50 * std::numbers::pi / 2},
  };
  for (const auto& it : cases) {
    scene.journal.RemoveAll();
    auto op = Move(block, {{50, 30, 40}}, it.move, it.mode);
    ASSERT_EQ(op->Run(), 0) << it.name;
    EXPECT_NEAR(Volume(op->GetResult()), it.volume, 0.01) << it.name;
    ZavListPtrZavGeometry images;
    scene.journal.FindLasts(FaceAt(block, {50, 30, 40}), images);
    EXPECT_EQ(images.Size(), 1) << it.name;
  }
}

TEST_F(MovedFaces, GoUpToABodyToBothSidesAndNarrower) {
  ZavBody* block = scene.Block(100, 60, 40);
  const double t = std::tan(0.1);
  const struct {
    const char* name;
    ZavRiloShapeRevolPrismMode mode;
    std::function<void(ZavRiloShapeTransformFaceOpe&)> option;
    double volume;
  } cases[] = {
      {"up to a body", ZavRiloShapeRevolPrismMode_Prism,
       [&](auto& op) {
         op.SetUpToBody(Up(1), scene.Block({-10, -10, 55}, {200, 200, 60}));
       },
       330000},
      {"both sides of the middle", ZavRiloShapeRevolPrismMode_Prism,
       [&](auto& op) {
         EXPECT_EQ(op.SetBothSideParam(true, ZavMathPlane({0, 0, 20}, {1, 0, 0}, {0, 1, 0})), S_OK);
       },
       360000},
      {"leaning sides", ZavRiloShapeRevolPrismMode_DraftedExtrude,
       [&](auto& op) { op.SetExtrudeDraftParam(0.1, false, false); },
       240000 + 60000 - 160 * 100 * t + 4 * 1000 / 3. * t * t},
  };
  for (const auto& it : cases) {
    auto op = Move(block, {{50, 30, 40}}, Up(10), it.mode);
    it.option(*op);
    ASSERT_EQ(op->Run(), 0) << it.name;
    EXPECT_NEAR(Volume(op->GetResult()), it.volume, 0.01) << it.name;
    EXPECT_NEAR(VolumeOfReplay(*op), it.volume * 8, 0.1) << it.name;
  }
}

TEST_F(MovedFaces, OptionsOfAGapNeedOneToFill) {
  auto op = Move(scene.Block(10, 10, 10), {{5, 5, 10}}, Up(5));
  op->SetRevolModeAngle(0);
  op->SetKeepDanglingFaces(true);
  EXPECT_EQ(op->SetBothSideParam(true, ZavMathPlane()), E_FAIL);
  EXPECT_THROW(op->SetRevolModeAngle(0.5), ZavError);
  EXPECT_THROW(op->SetExtrudeDraftParam(0.1, false, false), ZavError);
  EXPECT_THROW(op->SetKeepInitialFaces(true), ZavError);
  EXPECT_THROW(op->SetRequireVolumicResult(true), ZavError);
  EXPECT_THROW(op->SetUpToBody(Up(5), scene.Block(20, 20, 20)), ZavError);
}

// Features around the face live through it, as through a plain move.
TEST_F(MovedFaces, FilletsAroundThemComeBack) {
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5);
  auto op = Move(round, {{50, 30, 40}}, Up(10), ZavRiloShapeRevolPrismMode_Prism);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 299463.495, 0.01);

  // A rounded floor goes along with the copies of its pocket.
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 10), scene.Block({10, 10, 5}, {20, 20, 15}));
  ZavBody* soft =
      scene.Filleted(plate, {EdgeAt{10, 10, 7}, EdgeAt{20, 10, 7}, EdgeAt{10, 20, 7}, EdgeAt{20, 20, 7}}, 2);
  auto copy = Move(soft, pocket, By(25, 0));
  copy->SetNbDuplicatedInstances(2, false);
  ASSERT_EQ(copy->Run(), 0);
  EXPECT_NEAR(60000 - Volume(copy->GetResult()), 3 * (60000 - Volume(soft)), 0.01);
}

TEST_F(MovedFaces, AWholeBodyIsCopiedOrPasted) {
  ZavBody* plate = scene.Block(100, 60, 10);
  ZavBody* two = scene.Joined(scene.Block({0, 0, 0}, {10, 10, 10}), scene.Block({20, 0, 0}, {30, 10, 10}));
  auto copy = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, two, Up(50));
  ASSERT_EQ(copy->Run(), 0);
  EXPECT_NEAR(Volume(copy->GetResult()), 2000, 0.01);
  EXPECT_EQ(copy->GetResult()->GetNbDomains(), 2);
  for (const ZavHoxJournalItem* item = scene.journal.Next(nullptr); item; item = scene.journal.Next(item))
    EXPECT_EQ(item->GetType(), ZavJournal_Creation);
  EXPECT_NEAR(VolumeOfReplay(*copy), 2000 * 8, 0.1);

  auto paste = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, two, plate, By(20, 20, 5), 0);
  paste->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(paste->Run(), 0);
  EXPECT_NEAR(Volume(paste->GetResult()), 61000, 0.01);
  EXPECT_TRUE(paste->GetResult()->Contains(FaceAt(plate, {0, 30, 5})));
  ZavListPtr<ZavHoxJournalItem> items;
  scene.journal.SearchReportsAbout(FaceAt(plate, {0, 30, 5}), items);
  EXPECT_TRUE(items.IsEmpty());
  EXPECT_NEAR(VolumeOfReplay(*paste), 61000 * 8, 0.1);

  Scene elsewhere;
  ZavBody* foreign = elsewhere.Block(10, 10, 10);
  auto import = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, foreign, plate, By(20, 20, 5), 1);
  ASSERT_EQ(import->Run(), 0);
  EXPECT_NEAR(Volume(import->GetResult()), 59500, 0.01);
  EXPECT_EQ(import->GetResult()->GetFactory(), &scene.factory);
}

// Every further run begins at the input and takes the newest values.
TEST_F(MovedFaces, FurtherRunsBeginAtTheInput) {
  auto prism = Move(scene.Block(100, 60, 40), {{50, 30, 40}}, Up(10), ZavRiloShapeRevolPrismMode_Prism);
  ASSERT_EQ(prism->Run(), 0);
  prism->SetMathTransformation(Up(20));
  ASSERT_EQ(prism->Run(), 0);
  EXPECT_NEAR(Volume(prism->GetResult()), 360000, 0.01);

  // One half of a hole stands for the whole of it.
  auto copy = Move(scene.Drilled(scene.Block(100, 60, 10), {{15, 30, 5}}), {{20, 30, 5}}, By(20, 0));
  for (const int count : {1, 3}) {
    copy->SetNbDuplicatedInstances(count, false);
    ASSERT_EQ(copy->Run(), 0);
    EXPECT_NEAR(Volume(copy->GetResult()), 60000 - (count + 1) * 250 * std::numbers::pi, 0.01);
  }
}

// Also for faces that were named at creation, or for some of them, and for those that come again with others.
TEST_F(MovedFaces, TheNewestValueOfAFaceCounts) {
  ZavBody* block = scene.Block(100, 60, 40);
  ZavFace *right = FaceAt(block, {100, 30, 20}), *back = FaceAt(block, {50, 60, 20}),
          *top = FaceAt(block, {50, 30, 40});
  const auto check = [&](auto op) {
    op->SetDRepBehavior(&scene.behavior);
    const auto expect = [&](double volume) {
      ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
      EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
    };
    op->AppendOtherTransformation({right, back}, By(10, 20));
    expect(110 * 80 * 40);
    op->SetMathTransformation(By(20, 30));
    expect(120 * 90 * 40);
    op->AppendOtherTransformation({back}, By(0, -10));
    expect(120 * 50 * 40);
    op->AppendOtherTransformation({back, top}, By(0, 10, 10));
    expect(120 * 70 * 50);
    op->AppendOtherTransformation({top}, Up(20));
    expect(120 * 70 * 60);
    op->AppendOtherTransformation({right, back}, By(5, 5));
    expect(105 * 65 * 60);
  };
  check(ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block, {right, back}, By(5, 5)));
  check(ZavCreateRiloShapeVariationalTransformCellOpe(&scene.factory, &scene.topData, block, {right, back}, By(5, 5)));
  check(ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, block, {right, back}, By(5, 5)));
}

TEST_F(MovedFaces, SkinsAreMovedExtrudedAndPutInPlace) {
  ZavBody* block = scene.Block(100, 60, 40);
  const auto extract = [](ZavBody* from, const std::vector<ZavMathPoint>& points) {
    ZavListPtrZavCell faces;
    for (const ZavMathPoint& point : points) faces.Append(FaceAt(from, point));
    return ZavfynBodyUtil::CreateBodyByExtract(faces, from);
  };
  ZavBody* box = extract(block, {{50, 30, 0}, {0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}});  // without lid
  auto side = Move(box, {{100, 30, 20}}, By(10, 0));
  ASSERT_EQ(side->Run(), 0);
  EXPECT_NEAR(Area(side->GetResult()), 6600 + 2 * 2400 + 2 * 4400, 0.01);
  auto floor = Move(box, {{50, 30, 0}}, Up(-10), ZavRiloShapeRevolPrismMode_Prism);
  ASSERT_EQ(floor->Run(), 0);
  EXPECT_NEAR(Area(floor->GetResult()), 18800 + 3200, 0.01);
  floor->SetRequireVolumicResult(true);
  ASSERT_EQ(floor->Run(), 0);
  EXPECT_NEAR(Volume(floor->GetResult()), 60000, 0.01);
  for (const bool fromEnd : {false, true}) {
    SCOPED_TRACE(fromEnd);
    auto foot = Move(box, {{50, 30, 0}}, Up(-10), ZavRiloShapeRevolPrismMode_DraftedExtrude);
    foot->SetRequireVolumicResult(true);
    foot->SetExtrudeDraftParam(0.1, false, fromEnd);
    ASSERT_EQ(foot->Run(), 0);
    const double t = (fromEnd ? -1 : 1) * std::tan(0.1);
    EXPECT_NEAR(Volume(foot->GetResult()), 60000 - 160 * 100 * t + 4 * 1000 / 3. * t * t, 0.01);
    const ZavLiveBody* live = foot->GetResult()->GetLiveBody();
    const ZavDeclarativeManifold* side = live->GetDeclarativeManifold(FaceAt(foot->GetResult(), {100, 30, -5}));
    EXPECT_TRUE(side && side->IsATypeOf(ZavTypeId_DraftManifold));
  }

  for (const double height : {20, 50}) {
    ZavBody* slab = scene.Block({-10, -10, height}, {110, 70, height + 5});
    for (const std::vector<ZavMathPoint>& given : {std::vector<ZavMathPoint>(), {{50, 30, 40}}}) {
      auto lid = Move(block, given, {});
      lid->AppendSkinResult({FaceAt(block, {50, 30, 40})}, extract(slab, {{50, 30, height}}));
      ASSERT_EQ(lid->Run(), 0);
      EXPECT_NEAR(Volume(lid->GetResult()), 6000 * height, 0.01);
      EXPECT_NEAR(VolumeOfReplay(*lid), 8 * 6000 * height, 0.1);
      if (given.empty()) continue;
      lid->SetMathTransformation(Up(10));  // the newest change counts
      ASSERT_EQ(lid->Run(), 0);
      EXPECT_NEAR(Volume(lid->GetResult()), 300000, 0.01);
    }
  }
}

TEST_F(MovedFaces, FeaturesThatComeWithSkinsAndPastedBodiesAreKnown) {
  const auto isFillet = [](const ZavBody* body, const ZavMathPoint& at) {
    const ZavLiveBody* live = body->GetLiveBody();
    const ZavDeclarativeManifold* feature = live ? live->GetDeclarativeManifold(FaceAt(body, at)) : nullptr;
    return feature && feature->IsATypeOf(ZavTypeId_BoneFillet);
  };
  ZavBody* steps =
      scene.Filleted(scene.Joined(scene.Block({-10, -10, 0}, {110, 70, 50}), scene.Block({-10, -10, 50}, {50, 70, 60})),
                     {{50, 30, 50}}, 3);
  ZavListPtrZavCell roof;
  for (const ZavMathPoint& at : std::vector<ZavMathPoint>{{20, 30, 60}, {50, 30, 56}, {50.88, 30, 50.88}, {80, 30, 50}})
    roof.Append(FaceAt(steps, at));
  ZavBody* block = scene.Block(100, 60, 70);
  auto lid = Move(block, {{50, 30, 70}}, {});
  lid->AppendSkinResult({FaceAt(block, {50, 30, 70})}, ZavfynBodyUtil::CreateBodyByExtract(roof, steps));
  ASSERT_EQ(lid->Run(), 0) << lid->GetLastErrorText();
  EXPECT_TRUE(IsSolid(lid->GetResult(), 330000 + 60 * 9 * (1 - std::numbers::pi / 4), 9));
  EXPECT_TRUE(isFillet(lid->GetResult(), {50.88, 30, 50.88}));

  ZavBody* boss = scene.Filleted(scene.Block(10, 10, 10), {{0, 0, 5}}, 2);
  ZavGeoFactory coarse(0.01);
  for (ZavBody* pasted : {boss, ZavfynBodyUtil::DuplicateBody(boss, &coarse)}) {
    auto paste = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, pasted, scene.Block(100, 60, 10),
                                                    By(20, 20, 5), 0);
    paste->SetDRepBehavior(&scene.behavior);
    for (int runs = 0; runs < 2; ++runs) {
      ASSERT_EQ(paste->Run(), 0);
      EXPECT_NEAR(Volume(paste->GetResult()), 60500 - 5 * 4 * (1 - std::numbers::pi / 4), 0.01);
      EXPECT_TRUE(isFillet(paste->GetResult(), {20.586, 20.586, 12}));
    }
  }
  Scene far;
  ZavBody* bar = far.Drilled(far.Block(60, 20, 10), {{10, 10, 3}, {30, 10, 3}, {50, 10, 3}});
  const auto describe = ZavCreateAdvancedBRepToDRepOperator(&far.factory, &far.topData, bar, ZavDRepBehavior::Patterns);
  ASSERT_EQ(describe->Run(), 0);
  auto paste = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, describe->GetResult(), block,
                                                  By(20, 20, 70), 2);
  paste->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(paste->Run(), 0);
  EXPECT_TRUE(ZavDRepNavigator(paste->GetResult()->GetLiveBody()).LiveBodyHasPatterns());
}

// What a record did not hold yet has its default.
// They end on borders that no plane holds.
TEST_F(MovedFaces, RibbonsOfOpenSkinsComeBack) {
  ZavBody* block = scene.Block(100, 60, 40);
  const struct {
    ZavBody* solid;
    std::vector<ZavMathPoint> missing;
    double area;
  } cases[] = {
      {scene.Chamfered(block, {{50, 0, 40}}, 5),
       {{0, 30, 20}, {50, 30, 0}},
       3500 + 100 * std::sqrt(50) + 5700 + 4000 + 2467.5},
      {scene.Filleted(block, {{0, 0, 20}}, 5),
       {{50, 30, 40}, {50, 60, 20}},
       3800 + 2280 + 2480 + 6175 + std::numbers::pi * (100 + 25. / 4)},
      // One of the rounds has lost a side.
      {scene.Filleted(block, {{50, 0, 40}, {50, 60, 40}, {0, 30, 40}, {100, 30, 40}}, 4),
       {{0, 30, 18}},
       20728 + 584 * std::numbers::pi},
  };
  for (const auto& [solid, missing, area] : cases) {
    ZavListPtrZavFace faces;
    solid->GetAllFaces(faces);
    for (const ZavMathPoint& point : missing) faces.Remove({FaceAt(solid, point)});
    auto op = Move(ZavfynBodyUtil::CreateBodyByExtract(faces), {{50, 0, 20}}, By(0, -2));
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(FaceCount(op->GetResult()), faces.Size());
    EXPECT_NEAR(Area(op->GetResult()), area, 0.01);
    EXPECT_TRUE(IsValid(op->GetResult()));
  }
}

TEST_F(MovedFaces, OldRecordsAreRead) {
  class OldRecord : public ZavRiloShapeTransformFaceImpl {
   public:
    using ZavRiloShapeTransformFaceImpl::ZavRiloShapeTransformFaceImpl;
    short version = 1;
    void RequireDefinitionOfInputAndOutputObjects() override {
      AddInputBody(GetInputBody());
      AddInputObject(GetInputFacesToModify()[1]);
      ZavRiloShapeModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
    }
    void WriteInput(ZavMathStream& stream) override {
      ZavRiloShapeModifyFaceImpl::WriteInput(stream);
      stream.OpenWriteStreamHeader(1, "");
      stream.WriteShort(version, "iVersion");
      stream.WriteLong(1, "NbFacesToTransform");
      if (version >= 2) stream.WriteObject(GetInputFacesToModify()[1], "");
      stream.Write(Up(10), "FaceTransformation");
      stream.WriteBoolean(false, "DuplicateMode");
      stream.WriteLong(0, "NbInstances");
      if (version >= 2) {
        stream.WriteBoolean(false, "PasteMode");
        stream.WriteULong(0, "");
        stream.WriteLong(0, "");
      }
      if (version >= 3) stream.WriteBoolean(true, "GetTryToCloseForPasteMode");
      if (version >= 4) stream.WriteBoolean(false, "DrepPattern");
      ZavOperatorRecord record(stream);
      if (version >= 8) ZavfynRevolPrismData().Exchange(record);
      if (version == 6 || version == 7) stream.WriteLong(ZavRiloShapeRevolPrismMode_Prism, "RevolPrismMode");
      if (version == 7) stream.WriteDouble(0, "RevolAngle");
      if (version >= 9) stream.WriteBoolean(false, "CloningMode");
      if (version >= 10) stream.WriteULong(0, "");
      if (version >= 5) ZavRiloShapeModifyFaceInputs(*this).Exchange(record);
      stream.CloseWriteStreamHeader();
    }
  };
  ZavBody* block = scene.Block(100, 60, 40);
  for (short version = 1; version <= 10; ++version) {
    auto impl = std::make_unique<OldRecord>(&scene.factory, ZavListPtrZavBody{block}, &scene.configuration,
                                            ZavListPtrZavFace{FaceAt(block, {50, 30, 40})}, Up(10),
                                            ZavRiloShapeRevolPrismMode_None);
    impl->version = version;
    ZavRiloShapeTransformFaceOpe op(&scene.factory, scene.topData, std::move(impl));
    EXPECT_NEAR(VolumeOfReplay(op), 300000 * 8, 0.1) << version;
  }
}

// The sides shift by little to go on touching it; the other end stays where it is.
TEST_F(MovedFaces, TheRoundEndOfACurvedWallMakesItLonger) {
  ZavBody* ring = scene.Cut(scene.Cylinder(50, 30, 32, 20, 10), scene.Cylinder(50, 30, 28, 40));
  ZavBody* half =
      scene.Joined(scene.Cut(ring, scene.Block({0, -10, 0}, {100, 30, 40})), scene.Cylinder(80, 30, 2, 20, 10));
  ZavBody* wall = scene.Joined(scene.Block(100, 70, 10), half);
  auto op = Move(wall, {{80, 28, 20}}, By(0, -3));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()) - Volume(wall), 240, 5);
  EXPECT_LE(FaceAt(op->GetResult(), {20, 30, 20})->Locate({20, 30, 20}), 0);
}

// Its round corners are cut off by the side of the plate.
TEST_F(MovedFaces, AWindowIsOpenedAtTheSide) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 20), scene.Block({60, 20, -1}, {90, 40, 21}));
  plate = scene.Filleted(plate, {{90, 20, 10}, {90, 40, 10}}, 5);
  auto op = Move(plate, {{90, 30, 10}}, By(12, 0));
  ASSERT_EQ(op->Run(), 0);
  const double cornerWithin = 15 - 6 - 12.5 * std::asin(0.6);
  EXPECT_TRUE(IsSolid(op->GetResult(), 20 * (6000 - 800 + 2 * cornerWithin), 12));
}

// The wall between the front and a notch turns round when the front gets behind it. Only its own bevel goes.
TEST_F(MovedFaces, AFrontPassesANotchWithItsBevel) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 20), scene.Block({40, -1, -1}, {60, 10, 21}));
  plate = scene.Chamfered(plate, {{20, 0, 20}, {40, 5, 20}}, 2);
  auto op = Move(plate, {{20, 0, 10}}, By(0, 15));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 20 * (6000 - 40 * 15 - 20 * 10) - 40 * 2, 0.01);
}

// Only the tab behind it would be left.
TEST_F(MovedFaces, ASheetIsNotMovedThroughItself) {
  ZavBody* sheet = scene.Joined(scene.Block(40, 1, 20), scene.Block({10, -10, 15}, {30, 0.5, 16}));
  auto op = Move(sheet, {{20, 1, 10}}, By(0, -4));
  EXPECT_NE(op->Run(), 0);
}

// A slot is filled when one of its walls gets behind the other.
TEST_F(MovedFaces, ASlotLeavesBesideItsBlock) {
  const auto slotted = [&](double x) {
    return scene.Cut(scene.Block(80, 40, 20),
                     scene.Joined(scene.Block({x, 16, 10}, {90, 24, 20}), scene.Cylinder(x, 20, 4, 10, 10)));
  };
  for (const double x : {75, 82}) {
    const auto op = Move(slotted(70), {{75, 16, 15}, {75, 24, 15}, {66, 20, 15}, {75, 20, 10}}, By(x - 70, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_NEAR(Volume(op->GetResult()), Volume(slotted(x)), 0.01);
  }
}

TEST_F(MovedFaces, ASlotCloses) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 20), scene.Block({40, -1, 10}, {45, 61, 21}));
  auto op = Move(plate, {{40, 30, 15}}, By(9, 0));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), 120000, 6));
}

// One of them is nearly a whole circle, with both ends far from where the side goes.
TEST_F(MovedFaces, ASideCutsIntoHolesThatRunIntoEachOther) {
  const auto drilled = [&](double width) {
    ZavBody* block = scene.Cut(scene.Block(60, width, 16), scene.Cylinder(20, 11, 6, 9, 12));
    return scene.Cut(block, scene.Cylinder(20, 21, 6, 9, 12));
  };
  auto op = Move(drilled(33), {{30, 33, 5}}, By(0, -8));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(drilled(25)), 10));
}

// It closes the slot across the shaft and leaves no crack around that.
TEST_F(MovedFaces, ACollarSlidesOverASlot) {
  const auto shaft = [&](double collar) {
    ZavBody* slotted = scene.Cut(scene.Cylinder(0, 0, 10, 40), scene.Block({-20, -1, 22}, {20, 1, 24}));
    return scene.Joined(slotted,
                        scene.Cut(scene.Cylinder(0, 0, 14, 40 - collar, collar), scene.Cylinder(0, 0, 10, 40)));
  };
  auto op = Move(shaft(30), {{12, 0, 30}}, Up(-10));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(shaft(20)), FaceCount(shaft(20))));
}

// The wall beside it gets too low for its round edge, which stays where it is.
TEST_F(MovedFaces, ALedgeRisesUpToARoundEdge) {
  ZavBody* wall = scene.Filleted(scene.Block({10, 0, 0}, {20, 10, 10}), {{10, 5, 10}}, 2);
  auto op = Move(scene.Joined(wall, scene.Block(10, 10, 5)), {{5, 5, 5}}, Up(4));
  ASSERT_EQ(op->Run(), 0);
  ZavBody* wanted = scene.Joined(wall, scene.Block(12, 10, 9));
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted)));
}

// Its bevel does not stay behind, as a slope that the floor has grown out of.
TEST_F(MovedFaces, TheFloorOfANotchComesOutWithItsBevel) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 20), scene.Block({40, -1, -1}, {60, 10, 21}));
  plate = scene.Chamfered(plate, {{50, 10, 20}, {40, 5, 20}, {60, 5, 20}}, 2);
  auto op = Move(plate, {{50, 10, 10}}, By(0, -15));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 20 * (6000 + 20 * 5) - 20 * 2, 0.01);
}

// Beyond the eye of a lever its side runs on straight, a hole in the border of a plate gets whole or goes, and a flat
// stays within its shaft.
TEST_F(MovedFaces, GetPastRoundWallsAcrossTheirWay) {
  const auto lever = [&](double width) {
    return scene.Joined(scene.Block({0, -5, 0}, {60, width, 8}), scene.Cylinder(0, 0, 10, 8));
  };
  const auto plate = [&](double start) {
    return scene.Cut(scene.Block({start, 0, 0}, {40, 30, 8}), scene.Cylinder(2, 15, 5, 8));
  };
  const auto disc = [&](double start) {
    ZavBody* round = scene.Cut(scene.Cylinder(20, 15, 25, 8), scene.Block({-50, -50, -1}, {start, 50, 9}));
    return scene.Cut(round, scene.Cylinder(2, 15, 3, 8));
  };
  const std::vector<ZavMathPoint> side{{30, 5, 4}}, border{{0, 4, 4}, {0, 26, 4}};
  const struct {
    ZavBody *body, *rebuilt;
    std::vector<ZavMathPoint> faces;
    double x, y;
  } cases[] = {
      {lever(5), lever(12), side, 0, 7},  {plate(0), plate(-10), border, -10, 0}, {plate(0), plate(8), border, 8, 0},
      {disc(0), disc(-4), border, -4, 0}, {disc(0), disc(8), border, 8, 0},
  };
  for (const auto& each : cases) {
    auto op = Move(each.body, each.faces, By(each.x, each.y));
    ASSERT_EQ(op->Run(), 0) << each.x << " " << each.y;
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(each.rebuilt), FaceCount(each.rebuilt))) << each.x << " " << each.y;
  }
}

// Exactly: one of them, and the plate beside it, are then in the same place.
TEST_F(MovedFaces, ARibGrowsToTheFarSideOfTheNext) {
  ZavBody* ribs = scene.Joined(scene.Block(100, 40, 5), scene.Block({10, 0, 5}, {16, 40, 25}));
  ribs = scene.Joined(ribs, scene.Block({50, 0, 5}, {56, 40, 25}));
  ribs = scene.Filleted(ribs, {{10, 20, 5}, {16, 20, 5}, {50, 20, 5}, {56, 20, 5}}, 2);
  const auto op = Move(ribs, {{16, 20, 15}}, By(40, 0));
  ASSERT_EQ(op->Run(), 0);
  const double footRounds = 2 * 40 * (4 - std::numbers::pi);
  EXPECT_NEAR(Volume(op->GetResult()), 100 * 40 * 5 + 46 * 40 * 20 + footRounds, 0.01);
}

// Beside a hole in the border of a board, one side comes out alone: as wide as it is, and the hole stays open.
TEST_F(MovedFaces, AStripBesideAHalfHoleKeepsItsWidth) {
  ZavBody* board = scene.Cut(scene.Block(40, 30, 8), scene.Cylinder(0, 15, 5, 8));
  ZavBody* wanted = scene.Joined(board, scene.Block({-8, 0, 0}, {0, 10, 8}));
  auto op = Move(board, {{0, 4, 4}}, By(-8, 0));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted)));
}

// They lead outside there; a hole that ends in a pocket stays as long as it was.
TEST_F(MovedFaces, LeaveTheHolesOpenThatTheyGetOver) {
  const auto step = [&](double x) {
    ZavBody* body = scene.Joined(scene.Block(120, 60, 12), scene.Block({x, 0, 12}, {120, 60, 20}));
    return scene.Cut(scene.Drilled(body, {{15, 30, 4}, {35, 30, 4}}), scene.Cylinder(25, 10, 3, 30, 5));
  };
  const auto sunk = [&](double x, double mouth) {
    ZavBody* body = scene.Joined(scene.Block(120, 60, 12), scene.Block({x, 0, 12}, {120, 60, 20}));
    return scene.Cut(scene.Cut(body, scene.Cylinder(35, 30, 4, mouth)), scene.Cone(35, 30, 4, 6, 2, mouth - 2));
  };
  const auto across = [&](double length) {
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(gp_Ax2({-1, 30, 14}, gp::DX()), 4, length).Solid());
  };
  const auto clevis = [&](double floor, double length) {
    return scene.Cut(scene.Cut(scene.Block(120, 60, 30), scene.Block({20, 10, floor}, {100, 50, 31})), across(length));
  };
  const auto pad = [&](double x) {
    ZavBody* body = scene.Joined(scene.Block(100, 60, 10), scene.Block({10, 15, 10}, {x, 45, 25}));
    return scene.Cut(scene.Cut(body, scene.Cylinder(48, 22, 5, 30, -1)), scene.Block({44, 30, 4}, {60, 40, 26}));
  };
  const struct {
    const char* name;
    ZavBody *before, *after;
    ZavMathPoint at;
    ZavMathVector way;
  } cases[] = {{"holes beside a step", step(60), step(5), {60, 30, 16}, {-55, 0, 0}},
               {"half of a hole and a pocket", pad(30), pad(48), {30, 30, 18}, {18, 0, 0}},
               {"up to the side", pad(30), pad(100), {30, 30, 18}, {70, 0, 0}},
               {"half of a hole", step(60), step(35), {60, 30, 16}, {-25, 0, 0}},
               {"bore through a clevis", clevis(5, 200), clevis(22, 200), {60, 30, 5}, {0, 0, 17}},
               {"bevelled mouth", sunk(60, 12), sunk(10, 20), {60, 30, 16}, {-50, 0, 0}},
               {"hole into a pocket", clevis(5, 21), clevis(22, 21), {60, 30, 5}, {0, 0, 17}}};
  for (const auto& [name, before, after, at, way] : cases) {
    SCOPED_TRACE(name);
    const auto op = Move(before, {at}, ZavMathTransformation(way));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(after), FaceCount(after)));
  }
}

// What ends in the round or bevel beside them stays, and still ends there.
TEST_F(MovedFaces, GetPastHolesAndPinsInTheRoundsBesideThem) {
  const auto along = [&](double from, double to, double height) {
    const gp_Ax2 place({30, from, height}, gp::DY());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(place, 3, to - from).Solid());
  };
  const auto channel = [&](double floor) {
    ZavBody* body = scene.Cut(scene.Block(60, 60, 30), scene.Block({-1, 10, floor}, {61, 50, 31}));
    return scene.Filleted(body, {{30, 10, floor}, {30, 50, floor}}, 8);
  };
  const auto trough = [&](double floor, double from) { return scene.Cut(channel(floor), along(from, 57, 10)); };
  const auto port = [&](double floor) { return scene.Cut(channel(floor), along(40, 57, 20)); };  // above the round
  const auto hatch = [&](double floor) {  // a square one on its corner, half above it
    gp_Trsf place, turn;
    place.SetTranslation({30, 40, 14});
    turn.SetRotation(gp_Ax1(gp::Origin(), gp::DY()), std::numbers::pi / 4);
    const TopoDS_Shape hole = BRepPrimAPI_MakeBox(gp_Pnt(-2.5, 0, -2.5), gp_Pnt(2.5, 17, 2.5)).Solid();
    return scene.Cut(channel(floor), ZavBodyOf(scene.factory, hole.Moved(place * turn)));
  };
  const auto bracket = [&](double ground, double from) {  // the bore leads outside before it
    ZavBody* body = scene.Cut(scene.Block(60, 60, 30), scene.Block({-1, -1, ground}, {61, 50, 31}));
    return scene.Cut(scene.Chamfered(body, {{30, 50, ground}}, 5), along(from, 57, 10));
  };
  const auto pinned = [&](double top, double from) {
    return scene.Joined(scene.Filleted(scene.Block(60, 30, top), {{30, 30, top}}, 6), along(from, 40, 9));
  };
  const auto boot = [&](double width, double from) {  // as wide as the block, cut halfway
    ZavBody* body = scene.Filleted(scene.Block(width, 40, 30), {{0, 20, 30}, {width, 20, 30}}, 3);
    body = scene.Joined(body, scene.Cylinder(8, 20, 8, 50 - from, from));
    return scene.Cut(body, scene.Block({-1, 15, 38}, {17, 25, 41}));
  };
  const auto ledge = [&](double top, double to) {  // below a wall with a bore, above one with a pin
    ZavBody* body = scene.Cut(scene.Block(60, 60, 30), scene.Block({-1, -1, top}, {61, 40, 31}));
    body = scene.Filleted(body, {{30, 40, top}, {30, 0, top}}, 6);
    return scene.Joined(scene.Cut(body, along(34, 57, 16)), along(-10, to, 9));
  };
  const struct {
    const char* name;
    ZavBody *before, *after;
    ZavMathPoint at;
    ZavMathVector way;
  } cases[] = {{"touched", trough(7, 40), trough(7.25, 42), {10, 30, 7}, {0, 0, 0.25}},
               {"half covered", trough(6.9, 40), trough(9.9, 42), {10, 30, 6.9}, {0, 0, 3}},
               {"entered by the round", port(7), port(10), {10, 30, 7}, {0, 0, 3}},
               {"corner entered by the round", hatch(7), hatch(10), {10, 30, 7}, {0, 0, 3}},
               {"left by the round", port(10), port(7), {10, 30, 10}, {0, 0, -3}},
               {"sinks", trough(7, 40), trough(6, 35), {10, 30, 7}, {0, 0, -1}},
               {"bore that leads outside", bracket(7, 40), bracket(8, -1), {10, 30, 7}, {0, 0, 1}},
               {"pin", pinned(12, 20), pinned(11, 24), {10, 10, 12}, {0, 0, -1}},
               {"bore and pin", ledge(12, 10), ledge(8, 6), {10, 20, 12}, {0, 0, -4}},
               {"boot", boot(16, 25), boot(15.5, 27), {16, 20, 10}, {-0.5, 0, 0}}};
  for (const auto& [name, before, after, at, way] : cases) {
    SCOPED_TRACE(name);
    const auto op = Move(before, {at}, ZavMathTransformation(way));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(after), FaceCount(after)));
  }
}

// Nobody can take the hollow off with them for the time being.
TEST_F(MovedFaces, GetPastBoresThatLeadIntoAHousing) {
  const auto housing = [&](double width) {
    ZavBody* body = scene.Filleted(scene.Block(width, 40, 30), {{width, 20, 30}}, 6);
    body = scene.Cut(body, scene.Block({5, 5, -1}, {52, 35, 20}));
    return scene.Cut(scene.Cut(body, scene.Cylinder(51, 10, 1.5, 20, 15)), scene.Cylinder(51, 20, 2.5, 20, 15));
  };
  for (const double by : {-3., 4.}) {
    const auto op = Move(housing(56), {{56, 2, 5}}, By(by, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(housing(56 + by)), FaceCount(housing(56 + by))));
    EXPECT_EQ(op->GetLastWarning(), nullptr) << by;
  }
}

// Its ledge or floor need not be picked: they only slide along themselves.
TEST_F(MovedFaces, TheWallsOfAHoleTakeAllOfItUnderAHigherPart) {
  ZavBody* plate = scene.Joined(scene.Block(120, 60, 12), scene.Block({60, 0, 12}, {120, 60, 20}));
  const auto counterbored = [&](double x) {
    return scene.Cut(scene.Cut(plate, scene.Cylinder(x, 30, 4, 40, -1)), scene.Cylinder(x, 30, 8, 40, 8));
  };
  const auto blind = [&](double x) { return scene.Cut(plate, scene.Cylinder(x, 30, 4, 40, 5)); };
  const struct {
    ZavBody *before, *after;
    std::vector<ZavMathPoint> walls;
  } cases[] = {{counterbored(30), counterbored(90), {{34, 30, 4}, {26, 30, 4}, {38, 30, 10}, {22, 30, 10}}},
               {blind(30), blind(90), {{34, 30, 9}, {26, 30, 9}}}};
  for (const auto& [before, after, walls] : cases) {
    const auto op = Move(before, walls, By(60, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(after), FaceCount(after)));
  }
}

// Nothing of the floor is left, nor of the holes in it.
TEST_F(MovedFaces, AFloorWithHolesGetsOutOfTheSolid) {
  ZavBody* box = scene.Cut(scene.Block(60, 60, 20), scene.Block({20, 20, 12}, {40, 40, 21}));
  auto op = Move(scene.Drilled(box, {{25, 30, 2}, {35, 30, 2}}), {{30, 30, 12}}, By(0, 0, -15));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), 20 * (3600 - 400), 10));
}

// As past that of a pocket in its middle: it stays where it is.
TEST_F(MovedFaces, ATopSinksPastTheFloorOfANotch) {
  ZavBody* notched = scene.Cut(scene.Block(100, 60, 40), scene.Block({-1, 20, 35}, {10, 40, 41}));
  for (ZavBody* body : {notched, scene.Drilled(notched, {{5, 30, 4}})}) {
    const auto op = Move(body, {{50, 30, 40}}, By(0, 0, -15));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(body) - 15 * (6000 - 10 * 20), FaceCount(body)));
  }
}

// So does a tab on a side that gets past it: a pocket is left there, as where a boss stood in the middle.
TEST_F(MovedFaces, ASideGetsPastATabAtItsBorder) {
  ZavBody* body = scene.Joined(scene.Block(30, 20, 12), scene.Block({10, 15, 0}, {20, 21, 3}));
  const auto op = Move(body, {{5, 20, 6}}, By(0, 3));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(body) + 3 * (30 * 12 - 10 * 3), FaceCount(body)));
}

// The side of a bolt's head gets within the cone at its end and the round above that.
TEST_F(MovedFaces, AnOutermostSideTakesAwayAllThatLiesBeforeIt) {
  ZavBody* around = scene.Cut(scene.Block({-20, -20, 6}, {20, 20, 9}), scene.Cone(0, 0, 7.8, 4.8, 2, 6));
  ZavBody* sharp = scene.Cut(scene.Block({-5, -5, 0}, {5, 5, 8}), around);
  ZavBody* head = scene.Filleted(sharp, {{0, 4.8, 8}, {0, -4.8, 8}}, 1);
  for (const double way : {0.3, 0.6, 2.}) {
    auto op = Move(head, {{5, 0, 3}}, By(-way, 0));
    ASSERT_EQ(op->Run(), 0) << way;
    EXPECT_NEAR(Volume(op->GetResult()), Volume(scene.Cut(head, scene.Block({5 - way, -9, -1}, {9, 9, 9}))), 1e-3);
  }
}

// A boss on a shaft, turned off at the same slanted end: its top sinks into the shaft, which stays round beside it.
TEST_F(MovedFaces, TheTopOfABossCutsNothingElseOffARoundGround) {
  ZavBody* shaft = scene.Joined(scene.Cylinder(0, 0, 20, 60), scene.Block({0, -2, 40}, {25, 2, 60}));
  ZavBody* around = scene.Cut(scene.Block({-40, -40, 50}, {40, 40, 61}), scene.Cone(0, 0, 30, 15, 10, 50));
  ZavBody* solid = scene.Cut(shaft, around);
  for (const double way : {3., 12.}) {
    auto op = Move(solid, {{25, 0, 45}}, By(-way, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_NEAR(Volume(op->GetResult()), Volume(scene.Cut(solid, scene.Block({25 - way, -2, 40}, {30, 2, 70}))), 1e-3);
  }
}

// The top of a rib gets as high as its leaning walls let it, and the floor of a pocket as deep. A bevel is no such
// wall.
TEST_F(MovedFaces, NeedRoomBetweenLeaningWalls) {
  constexpr double Lean = 10;  // degrees: walls 10 apart meet after 28.36
  const auto rib = [&](double top) {
    ZavBody* upright = scene.Joined(scene.Block(100, 60, 10), scene.Block({20, 25, 10}, {80, 35, top}));
    return Leaned(scene, upright, {{50, 25, 15}, {50, 35, 15}}, {50, 10, 10}, Lean);
  };
  const auto bevelled = [&](double top) {
    const double half = 5 - (top - 10) * std::tan(Lean * std::numbers::pi / 180);
    return scene.Chamfered(rib(top), {{50, 30 - half, top}, {50, 30 + half, top}}, 1);
  };
  const auto bitten = [&](double top) { return scene.Cut(rib(top), scene.Cylinder(80, 27, 4.5, 50, 10)); };
  const auto studded = [&](double top) { return scene.Joined(rib(top), scene.Cylinder(50, 32, 1, 8, top)); };
  const auto covered = [&](double top) {  // by a roof: the walls have met long before
    ZavBody* roof = scene.Joined(scene.Block({0, 0, 10}, {10, 60, 46}), scene.Block({10, 0, 42}, {90, 60, 46}));
    return scene.Joined(rib(top), roof);
  };
  const auto pocket = [&](double height, double floor) {
    ZavBody* hollow = scene.Block({20, 25, floor}, {80, 35, height});
    hollow = Leaned(scene, hollow, {{50, 25, height - 5}, {50, 35, height - 5}}, {50, 30, height}, -Lean);
    return scene.Cut(scene.Block(100, 60, height), hollow);
  };
  const struct {
    ZavBody *body, *wanted;
    double from, way;
  } cases[] = {{rib(20), rib(35), 20, 15},          {rib(20), nullptr, 20, 20},
               {bevelled(20), bevelled(28), 20, 8}, {bevelled(20), nullptr, 20, 20},
               {bitten(20), nullptr, 20, 20},       {studded(20), nullptr, 20, 20},
               {covered(20), nullptr, 20, 24},      {pocket(40, 30), pocket(40, 15), 30, -15},
               {pocket(40, 30), nullptr, 30, -20}};
  for (const auto& [body, wanted, from, way] : cases) {
    SCOPED_TRACE(std::to_string(from) + " by " + std::to_string(way));
    const auto op = Move(body, {{50, 30, from}}, Up(way));
    EXPECT_EQ(op->Run() == 0, wanted != nullptr) << op->GetLastErrorText();
    if (wanted) {
      EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted)));
    } else {
      EXPECT_NE(std::string(op->GetLastErrorText()).find("meet before"), std::string::npos);
    }
  }
}

// Its neighbours lean away from it: drawn on behind the hole they filled the next one, and left a wide lug outside.
TEST_F(MovedFaces, TheSideOfAHoleComesOutOfAPlateAsWideAsItIs) {
  const auto hole = [&](double x) {  // with six sides, 12 wide
    BRepBuilderAPI_MakePolygon outline;
    const double reach = 6 / std::cos(std::numbers::pi / 6);
    for (int i = 0; i < 6; i++) {
      const double at = i * std::numbers::pi / 3;
      outline.Add({x + reach * std::cos(at), 50 + reach * std::sin(at), -1});
    }
    outline.Close();
    const TopoDS_Face face = BRepBuilderAPI_MakeFace(outline.Wire());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(face, gp_Vec(0, 0, 12)).Shape());
  };
  ZavBody* drilled = scene.Drilled(scene.Block(100, 60, 10), {{62, 56, 2}});
  const auto op = Move(scene.Cut(drilled, hole(50)), {{50, 44, 5}}, By(0, 20));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  const double side = 12 / std::sqrt(3);
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(drilled) + side * 4 * 10, FaceCount(drilled) + 4));
}

// The corner comes out beside the rib, which stands on one of both sides alone then. Their other one went on there, or
// left a notch.
TEST_F(MovedFaces, UncoverACornerBelowARib) {
  for (const double slope : {10., -8.}) {
    const auto ribbed = [&](double front) {
      BRepBuilderAPI_MakePolygon outline;
      for (const gp_Pnt& corner : {gp_Pnt(0, front, 0), gp_Pnt(30 + 30 * front / slope, front, 0), gp_Pnt(60, slope, 0),
                                   gp_Pnt(60, 40, 0), gp_Pnt(0, 40, 0)})
        outline.Add(corner);
      outline.Close();
      const TopoDS_Face plate = BRepBuilderAPI_MakeFace(outline.Wire());
      return scene.Joined(ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(plate, gp_Vec(0, 0, 12)).Shape()),
                          scene.Block({26, -12, 3}, {31, 20, 9}));
    };
    ZavBody *body = ribbed(0), *wanted = ribbed(3);
    const auto op = Move(body, {{5, 0, 6}}, By(0, 3));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted))) << slope;
  }
}

// The wall above it leans so little that a short way leaves but a strip of the face, far from its middle.
TEST_F(MovedFaces, ABeltGetsNarrowBelowAWallThatHardlyLeans) {
  ZavBody* upper = Leaned(scene, scene.Block({0, 0, 10}, {100, 60, 20}), {{50, 0, 15}}, {50, 30, 10}, 1);
  ZavBody* body = scene.Joined(scene.Block(100, 60, 10), upper);
  const auto op = Move(body, {{50, 0, 5}}, By(0, -0.1));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  const double lost = 0.1 / std::tan(std::numbers::pi / 180);  // of its height
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(body) + 100 * 0.1 * (10 - lost / 2), FaceCount(body)));
}

// The round beside it dips a hair below it, and so meets it a little sharply. It is no bevel that has cut off the
// round.
TEST_F(MovedFaces, ASideArrivesWhereItShouldBesideARoundThatIsNearlySmooth) {
  const double radius = 3, high = radius - 0.001, begin = 30 + std::sqrt(radius * radius - high * high);
  const gp_Pnt corners[] = {{0, 0, 0}, {begin, 0, 0}, {33, high, 0}, {33, 20, 0}, {0, 20, 0}};
  BRepBuilderAPI_MakeWire outline;
  for (int i = 0; i < 5; i++) {
    const gp_Pnt &from = corners[i], &to = corners[(i + 1) % 5];
    const gp_Pnt middle(30 + radius * std::sqrt(0.5), high - radius * std::sqrt(0.5), 0);
    outline.Add(i == 1 ? BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, middle, to).Value()).Edge()
                       : BRepBuilderAPI_MakeEdge(from, to).Edge());
  }
  const TopoDS_Face plate = BRepBuilderAPI_MakeFace(outline.Wire());
  ZavBody* body = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(plate, gp_Vec(0, 0, 5)).Shape());
  const auto op = Move(body, {{10, 0, 2.5}}, By(0, -0.5));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(body) + 0.5 * 33 * 5, FaceCount(body)));
}

// Rounds on both sides of a web would stay where it was, as a lip all around.
TEST_F(MovedFaces, AFloorNeverLeavesTheRoundsOfItsWebBehind) {
  ZavBody* rim = scene.Cut(scene.Cut(scene.Block({-20, -20, 0}, {20, 20, 20}), scene.Cylinder(0, 0, 15, 9, 12)),
                           scene.Cylinder(0, 0, 15, 11, -1));
  ZavBody* web = scene.Filleted(rim, {{0, 15, 12}, {0, -15, 12}, {0, 15, 10}, {0, -15, 10}}, 1);
  for (const double way : {2.5, 3.5}) {
    auto op = Move(web, {{0, 0, 12}}, Up(-way));
    if (op->Run() == 0) {
      EXPECT_NEAR(Volume(op->GetResult()), 20 * (1600 - 225 * std::numbers::pi), 1e-3) << way;
    }
  }
}

// A flange on a block that was told to be where nothing of it is left. With both of its sides it just moves.
TEST_F(MovedFaces, AWallThatWouldVanishIsKnownAtOnce) {
  ZavBody* flange = scene.Joined(scene.Block(60, 60, 10), scene.Block({20, 5, 5}, {24, 55, 40}));
  for (ZavBody* solid : {flange, scene.Filleted(flange, {{24, 5, 25}, {24, 55, 25}, {24, 30, 40}}, 1)}) {
    auto op = Move(solid, {{24, 30, 20}}, By(-7, 0));
    EXPECT_NE(op->Run(), 0);
    EXPECT_NE(op->GetLastErrorText().find("through the whole wall"), std::string::npos) << op->GetLastErrorText();
    op = Move(solid, {{24, 30, 20}, {20, 30, 20}}, By(-7, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_NEAR(Volume(op->GetResult()), Volume(solid), 1e-3);
  }
}

// The floor that it leaves has its slope all around. The way that takes it off finds no edge to put it back to.
TEST_F(MovedFaces, ABevelledBossKeepsItsBevelBelowTheFaceThatPassesIt) {
  ZavBody* hub = scene.Chamfered(scene.Joined(scene.Cylinder(0, 0, 20, 10), scene.Cylinder(0, 0, 5, 1, 10)),
                                 {{5, 0, 11}, {-5, 0, 11}}, 0.3);
  auto op = Move(hub, {{12, 0, 10}}, Up(3));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_EQ(op->GetLastWarning(), nullptr);
  EXPECT_NEAR(op->GetResult()->GetVolume() - hub->GetVolume(), M_PI * (400 - 25) * 3, 1e-3);
}

// The bevels around the top get into a slot below them, and the walls of what is engraved there have no part in that.
TEST_F(MovedFaces, AnEngravedTopSinksWithItsBevelsIntoASlot) {
  const Handle(TColgp_HArray1OfPnt) outline = new TColgp_HArray1OfPnt(1, 10);
  for (int i = 0; i < 10; i++) {
    const double angle = i * M_PI / 5, reach = i % 2 ? 2.4 : 1.8;
    outline->SetValue(i + 1, {8 + reach * std::cos(angle), 14 + reach * std::sin(angle), 7.5});
  }
  GeomAPI_Interpolate curve(outline, true, 1e-6);
  curve.Perform();
  const TopoDS_Wire border = BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(curve.Curve()).Edge());
  const TopoDS_Shape letter = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border).Face(), gp_Vec(0, 0, 5));
  const auto plate = [&](double height) {
    ZavBody* bevelled = scene.Chamfered(scene.Block(60, 24, height),
                                        {{30, 0, height}, {30, 24, height}, {0, 12, height}, {60, 12, height}}, 1);
    return scene.Cut(scene.Cut(bevelled, scene.Block({20, -1, 4}, {40, 3, 6.9})), ZavBodyOf(scene.factory, letter));
  };
  const auto move = Move(plate(8), {{30, 20, 8}}, Up(-0.3));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  const ZavBody* wanted = plate(7.7);
  EXPECT_TRUE(IsSolid(move->GetResult(), Volume(wanted), FaceCount(wanted), 1e-3));
}

// Files hold rounds that are free forms and bend only nearly as an arc does: they go along as they are.
TEST_F(MovedFaces, ARoundThatIsNearlyACylinderGoesAlongAsItIs) {
  const auto block = [&](double length) {
    const gp_Pnt from(length, 19, 0), to(length - 1, 20, 0);
    constexpr double Beside = 4. / 7;  // where the curve touches the arc between its ends
    const Handle(TColgp_HArray1OfPnt) points = new TColgp_HArray1OfPnt(1, 3, from);
    points->SetValue(2, {length - 1 + std::cos(Beside * M_PI_2), 19 + std::sin(Beside * M_PI_2), 0});
    points->SetValue(3, to);
    const Handle(TColStd_HArray1OfReal) places = new TColStd_HArray1OfReal(1, 3, 0);
    places->SetValue(2, Beside), places->SetValue(3, 1);
    GeomAPI_Interpolate round(points, places, false, 1e-9);
    round.Load(gp_Vec(0, M_PI_2, 0), gp_Vec(-M_PI_2, 0, 0), false);
    round.Perform();
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(gp_Pnt(), gp_Pnt(length, 0, 0)),
                                    BRepBuilderAPI_MakeEdge(gp_Pnt(length, 0, 0), from),
                                    BRepBuilderAPI_MakeEdge(round.Curve()));
    outline.Add(BRepBuilderAPI_MakeEdge(to, gp_Pnt(0, 20, 0)));
    outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 20, 0), gp_Pnt()));
    const TopoDS_Face ground = BRepBuilderAPI_MakeFace(outline.Wire());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(ground, gp_Vec(0, 0, 12)));
  };
  const auto move = Move(block(30), {{30, 8, 6}}, By(1, 0));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  EXPECT_TRUE(IsSolid(move->GetResult(), Volume(block(31)), 7, 3e-3));
}

// The ramp of a snap fit begins right at the side, which gets over its beginning.
TEST_F(MovedFaces, ASideLeavesTheRampOfItsCatch) {
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_Pnt& corner : {gp_Pnt(10, 20, 0), gp_Pnt(10, 21, 1), gp_Pnt(10, 21, 3), gp_Pnt(10, 20, 3)})
    outline.Add(corner);
  outline.Close();
  const TopoDS_Shape nose = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(10, 0, 0));
  ZavBody* body = scene.Joined(scene.Block(30, 20, 12), ZavBodyOf(scene.factory, nose));
  for (const double way : {0.1, 0.5}) {
    const auto move = Move(body, {{5, 20, 8}}, By(0, way));
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    const double covered = 10 * (3 * way - way * way / 2);
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(body) + 360 * way - covered, FaceCount(body), 1e-3));
  }
}

// A rounded case that runs on into a round neck, which touches its sides in their middle only: the neck stays, and a
// step is left on it, as wide as the side with its rounds.
TEST_F(MovedFaces, ASideLeavesTheRoundNeckBelowIt) {
  constexpr double Radius = 3, Neck = 8;
  const auto wire = [](const std::vector<gp_Pnt>& corners, double radius, const gp_Pnt& centre) {
    BRepBuilderAPI_MakeWire wire;
    for (size_t i = 0; i < corners.size(); i++) {
      const gp_Pnt &from = corners[i], &to = corners[(i + 1) % corners.size()];
      gp_Pnt middle = from.Translated(gp_Vec(from, to) / 2);
      const bool isStraight = radius == 0 && i % 2 == 0;
      const gp_Pnt around = radius > 0 ? centre : gp_Pnt(std::copysign(9, middle.X()), std::copysign(5, middle.Y()), 0);
      middle = around.Translated(gp_Vec(around, middle).Normalized() * (radius > 0 ? radius : Radius));
      wire.Add(isStraight ? BRepBuilderAPI_MakeEdge(from, to).Edge()
                          : BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, middle, to).Value()).Edge());
    }
    return wire.Wire();
  };
  const std::vector<gp_Pnt> top{{-9, -8, 0}, {9, -8, 0}, {12, -5, 0}, {12, 5, 0},
                                {9, 8, 0},   {-9, 8, 0}, {-12, 5, 0}, {-12, -5, 0}};
  std::vector<gp_Pnt> bottom;
  for (const double angle : {-120, -60, -20, 20, 60, 120, 160, 200})
    bottom.emplace_back(Neck * std::cos(angle * M_PI / 180), Neck * std::sin(angle * M_PI / 180), -12);
  BRepOffsetAPI_ThruSections neck(true, true);
  neck.AddWire(wire(top, 0, {})), neck.AddWire(wire(bottom, Neck, {0, 0, -12}));
  const TopoDS_Shape above = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(wire(top, 0, {})).Face(), gp_Vec(0, 0, 20));
  ZavBody* body = ZavBodyOf(scene.factory, BRepAlgoAPI_Fuse(above, neck.Shape()).Shape());
  for (const double way : {0.5, -0.5}) {
    const auto move = Move(body, {{0, -8, 10}}, By(0, -way));
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(body) + 24 * 20 * way, FaceCount(body) + 1, 1e-3));
    ASSERT_TRUE(move->GetLastWarning());
    EXPECT_EQ(move->GetLastWarning()->GetKey(), "TopOpInWarningFacesLeftBehind");
    EXPECT_EQ(move->GetLastWarningCells().Size(), 1);
  }
}

// The middle of a bar that bends twice is as long as its ends: it breaks no corner between these.
TEST_F(MovedFaces, ASideLeavesTheNextOneBesideABendInPlace) {
  const auto bar = [&](double out) {  // by how much one slope lies further out
    const double off = out * std::numbers::sqrt2;
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [x, y] : {std::pair(-58., -8.),
                               {-51., -15.},
                               {-35., -15.},
                               {-20., 0.},
                               {20 + off, 0.},
                               {35 + off, -15.},
                               {51., -15.},
                               {58., -8.},
                               {58., -5.},
                               {39., -5.},
                               {24., 10.},
                               {-24., 10.},
                               {-39., -5.},
                               {-58., -5.}})
      outline.Add(gp_Pnt(x, y, 0));
    outline.Close();
    const TopoDS_Face floor = BRepBuilderAPI_MakeFace(outline.Wire());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(floor, gp_Vec(0, 0, 10)).Shape());
  };
  for (const double out : {-0.1, 0.1}) {
    const auto op = Move(bar(0), {{27.5, -7.5, 5}}, By(-out / std::numbers::sqrt2, -out / std::numbers::sqrt2));
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(bar(-out)), 16)) << out;
  }
}

// It is no round that the side runs on into, though it nearly touches that.
TEST_F(MovedFaces, ASideLeavesTheBossThatJustStandsOutOfIt) {
  const auto plate = [&](double side) {
    return scene.Joined(scene.Block({side, -20, 0}, {40, 20, 5}), scene.Cylinder(0, 0, 10, 8, -8));
  };
  ZavBody* body = plate(-9.99);
  for (const double by : {0.01, -0.2, 0.5}) {
    ZavBody* wanted = plate(-9.99 + by);
    const auto op = Move(body, {{-9.99, 5, 2}}, By(by, 0));
    ASSERT_EQ(op->Run(), 0) << by;
    EXPECT_EQ(op->GetLastWarning(), nullptr) << by;
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted))) << by;
  }
}

// A slot whose round end turns into a wall before it has come round: neither stands below the top that sinks.
TEST_F(MovedFaces, ATopSinksBesideASlotThatIsRoundInOneCorner) {
  const std::vector<gp_Pnt> corners{{10, 10, 0}, {40, 10, 0}, {46, 12, 0}, {53, 35, 0}, {10, 35, 0}};
  BRepBuilderAPI_MakeWire outline;
  for (size_t i = 0; i < corners.size(); i++) {
    const gp_Pnt &from = corners[i], &to = corners[(i + 1) % corners.size()];
    outline.Add(i == 1 ? BRepBuilderAPI_MakeEdge(gp_Circ({{40, 20, 0}, gp::DZ()}, 10), from, to).Edge()
                       : BRepBuilderAPI_MakeEdge(from, to).Edge());
  }
  const TopoDS_Shape slot = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline).Face(), gp_Vec(0, 0, 10)).Shape();
  ZavBody* plate = scene.Cut(scene.Block(60, 40, 10), ZavBodyOf(scene.factory, slot));
  for (const double way : {-1, 1}) {
    const auto move = Move(plate, {{5, 5, 10}}, Up(way));
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(plate) * (10 + way) / 10, FaceCount(plate), 1e-3));
  }
}

// Callers work out how far faces go, and miss the last digits.
TEST_F(MovedFaces, LandOnAFaceThatTheyNearlyReach) {
  ZavBody* plate = scene.Cut(scene.Block(40, 30, 20), scene.Cylinder(20, 15, 5, 5, 16));
  const std::tuple<ZavMathPoint, double, double> cases[] = {{{20, 15, 16}, 4, 24000}, {{2, 2, 20}, -4, 19200}};
  for (const auto& [at, way, volume] : cases)
    for (const double missing : {2e-8, -2e-8, 1e-4, -9e-4}) {
      SCOPED_TRACE(testing::Message() << way << " but for " << missing);
      const auto move = Move(plate, {at}, Up(way - missing));
      ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
      EXPECT_TRUE(IsSolid(move->GetResult(), volume, 6, 1e-3));
    }
}

// As a pocket does. Of two pads, one would vanish.
TEST_F(MovedFaces, OpenANotchOrGrooveBesideIt) {
  const auto plate = [&](const ZavMathPoint& from, const ZavMathPoint& to) {
    return scene.Cut(scene.Block(100, 60, 20), scene.Block(from, to));
  };
  const auto notched = [&](double x) { return plate({40, -1, -1}, {x, 35, 21}); };
  const auto grooved = [&](double x) { return plate({40, -1, 10}, {x, 61, 21}); };
  for (const double x : {100., 105.}) {
    auto op = Move(notched(60), {{60, 20, 10}}, By(x - 60, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(notched(x)), 8));
    op = Move(grooved(60), {{60, 30, 15}}, By(x - 60, 0));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(grooved(x)), 8));
  }
  ZavBody* pads = scene.Joined(scene.Joined(scene.Block(100, 60, 10), scene.Block({0, 10, 5}, {10, 50, 20})),
                               scene.Block({40, 10, 5}, {50, 50, 20}));
  EXPECT_NE(Move(pads, {{10, 30, 15}}, By(-12, 0))->Run(), 0);
}

// One tooth of a comb would cut all of it in two. A plate would have no thickness.
TEST_F(MovedFaces, WhatPassesTheWholeSolidIsKnownAtOnce) {
  ZavBody* comb = scene.Joined(scene.Block(60, 20, 10), scene.Block({10, 20, 0}, {20, 30, 10}));
  ZavBody* plate = scene.Filleted(scene.Block(60, 40, 4), {{30, 0, 4}, {30, 40, 4}, {0, 20, 4}, {60, 20, 4}}, 0.5);
  const std::tuple<ZavBody*, ZavMathPoint, ZavMathTransformation> cases[] = {{comb, {15, 30, 5}, By(0, -40)},
                                                                             {plate, {30, 20, 4}, Up(-4 - 1e-6)}};
  for (const auto& [solid, at, way] : cases) {
    auto op = Move(solid, {at}, way);
    EXPECT_NE(op->Run(), 0);
    EXPECT_NE(op->GetLastErrorText().find("through the whole wall"), std::string::npos) << op->GetLastErrorText();
  }
}

// Beside its block nothing is left of the flange.
// The floor of a hidden hollow rises through its lid. How wide the box around a turned wall is has no say in that.
TEST_F(MovedFaces, AFloorRisesAlikeInATurnedSolid) {
  BRepBuilderAPI_MakePolygon outline({10, 10, 5}, {50, 10, 5}, {10, 50, 5}, true);
  const TopoDS_Shape hollow =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 0.5)).Shape();
  const ZavBody* upright = scene.Cut(scene.Block(60, 60, 10), ZavBodyOf(scene.factory, hollow));
  for (const double angle : {0., 1.1, 1.9}) {
    SCOPED_TRACE(angle);
    gp_Trsf turn;
    turn.SetRotation(gp_Ax1({3, -7, 2}, gp_Dir(0.3, -0.8, 0.52)), angle);
    ZavBody* body = ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(ZavShapeOf(*upright), turn).Shape());
    const gp_Pnt floor = gp_Pnt(25, 25, 5).Transformed(turn);
    const gp_Vec up = gp_Vec(0, 0, 6).Transformed(turn);
    const auto rise = Move(body, {{floor.X(), floor.Y(), floor.Z()}}, By(up.X(), up.Y(), up.Z()));
    ASSERT_EQ(rise->Run(), 0);
    EXPECT_TRUE(IsSolid(rise->GetResult(), 36000 + 800, 10));
  }
}

TEST_F(MovedFaces, AWideFlangeSinksIntoItsBlock) {
  ZavBody* flange = scene.Joined(scene.Block({10, 10, 0}, {50, 50, 30}), scene.Block({0, 0, 30}, {60, 60, 40}));
  ZavBody* tube = scene.Cut(flange, scene.Block({14, 14, -1}, {46, 46, 41}));
  const std::vector<EdgeAt> corners{{0, 0, 35}, {0, 60, 35}, {60, 0, 35}, {60, 60, 35}};
  const std::tuple<ZavBody*, double, int> cases[] = {{flange, 1600, 6}, {tube, 576, 10}};
  for (const auto& [plain, section, faces] : cases)
    for (ZavBody* solid : {plain, scene.Filleted(plain, corners, 8)}) {
      auto op = Move(solid, {{5, 30, 40}}, Up(-14));
      EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
      EXPECT_TRUE(IsSolid(op->GetResult(), 26 * section, faces));
    }
}

// Its mouth keeps to the roof, though it was picked as well.
TEST_F(MovedFaces, AHoleSlidesAlongARoofWithItsRoundedMouth) {
  const auto drilled = [&](double x) {
    BRepBuilderAPI_MakePolygon end;
    for (const auto& [along, height] : {std::pair(0., 0.), {40., 0.}, {40., 14.}, {0., 10.}})
      end.Add(gp_Pnt(along, 0, height));
    end.Close();
    const TopoDS_Face face = BRepBuilderAPI_MakeFace(end.Wire());
    ZavBody* roof = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(face, gp_Vec(0, 30, 0)).Shape());
    return scene.Filleted(scene.Drilled(roof, {{x, 15, 3}}), {{x, 18, 10 + x / 10}, {x, 12, 10 + x / 10}}, 0.8);
  };
  ZavBody* body = drilled(15);
  const auto move = Move(body, {{12, 15, 5}, {18, 15, 5}, {15, 18.2, 11.3}, {15, 11.8, 11.3}}, By(5, 0));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  EXPECT_TRUE(IsSolid(move->GetResult(), Volume(drilled(20)), FaceCount(body)));
}

// Also where one of them gets to where another one was, or they lie on opposite sides of the material.
TEST_F(MovedFaces, SeveralGoTogetherAsIfTheSolidWereBuiltAnew) {
  const auto slotted = [&](double at) {
    ZavBody* plate = scene.Cut(scene.Block(100, 30, 10), scene.Block({at, 10, 5}, {at + 10, 20, 11}));
    return scene.Cut(plate, scene.Block({at + 15, 10, 5}, {at + 25, 20, 11}));
  };
  const auto bar = [&](double floor, double end) {
    ZavBody* body = scene.Joined(scene.Block({0, 0, 0}, {end, 30, 10}), scene.Cylinder(end, 15, 15, 10));
    return scene.Cut(body, scene.Block({-1, 5, 2}, {floor, 25, 8}));
  };
  const auto post = [&](double radius, double height) {
    return scene.Joined(scene.Block({0, 0, -10}, {60, 60, 0}), scene.Cylinder(30, 30, radius, height));
  };
  const auto foot = [&](double size) {
    ZavBody* block =
        scene.Filleted(scene.Block(40 * size, 30 * size, 20 * size), {{40 * size, 0, 10 * size}}, 5 * size);
    return scene.Chamfered(block, {{0, 15 * size, 20 * size}}, 2 * size);
  };
  ZavBody* stepped = scene.Drilled(scene.Cut(scene.Block(60, 60, 10), scene.Cylinder(30, 30, 7, 9, 8)), {{30, 30, 4}});
  std::vector<ZavMathPoint> slots;
  for (const double at : {10., 25.})
    for (const ZavMathPoint& face : {ZavMathPoint(5, 15, 5), {0, 15, 7}, {10, 15, 7}, {5, 10, 7}, {5, 20, 7}})
      slots.push_back(face + ZavMathVector(at, 0, 0));
  const struct {
    const char* name;
    ZavBody *before, *after;
    std::vector<ZavMathPoint> faces;
    ZavMathTransformation way;
  } cases[] = {
      {"pockets in a row", slotted(10), slotted(30), slots, By(20, 0)},
      {"floor and round end", bar(20, 60), bar(25, 65), {{20, 15, 5}, {75, 14, 5}, {75, 16, 5}}, By(5, 0)},
      {"scaled side",
       scene.Block(100, 60, 40),
       scene.Block(150, 60, 40),
       {{100, 30, 20}},
       {ZavMathPoint(0, 0, 0), 1.5}},
      {"scaled post",
       post(8, 20),
       post(12, 30),
       {{30, 38, 10}, {30, 22, 10}, {30, 30, 20}},
       {ZavMathPoint(30, 30, 0), 1.5}},
      {"stepped hole that is its own image",
       stepped,
       stepped,
       {{34, 30, 3}, {26, 30, 3}, {37, 30, 9}, {23, 30, 9}, {35, 30, 8}},
       ZavMathTransformation(ZavMathPlane({30, 30, 0}, {1, 0, 0}))},
      {"scaled solid with its round and its bevel",
       foot(1),
       foot(1.5),
       {{0, 15, 9}, {40, 15, 9}, {20, 0, 9}, {20, 30, 9}, {20, 15, 0}, {20, 15, 20}, {38.5, 1.5, 9}, {1, 15, 19}},
       {ZavMathPoint(0, 0, 0), 1.5}}};
  for (const auto& [name, before, after, faces, way] : cases) {
    SCOPED_TRACE(name);
    const auto move = Move(before, faces, way);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(after), FaceCount(after)));
  }
}

// It gets past the top of the lower eye by a little: the last bit of the way was left out, as a success.
TEST_F(MovedFaces, TheWebOfALeverGetsAboveItsEye) {
  const auto join = [](const TopoDS_Shape& one, const TopoDS_Shape& other) {
    ShapeUpgrade_UnifySameDomain whole(BRepAlgoAPI_Fuse(one, other).Shape());
    whole.Build();
    return TopExp_Explorer(whole.Shape(), TopAbs_SOLID).Current();
  };
  const TopoDS_Shape bar = BRepPrimAPI_MakeBox(gp_Pnt(0, -7, 0), gp_Pnt(90, 7, 8)).Solid();
  const auto eye = BRepPrimAPI_MakeCylinder(gp_Ax2({90, 0, 0}, gp::DZ()), 12, 16).Solid();
  ZavBody* lever = ZavBodyOf(scene.factory, join(join(bar, BRepPrimAPI_MakeCylinder(18, 20).Solid()), eye));
  const double web = FaceAt(lever, {45, 0, 8})->GetArea();
  for (const auto mode : {ZavRiloShapeRevolPrismMode_None, ZavRiloShapeRevolPrismMode_Prism}) {
    const auto move = Move(lever, {{45, 0, 8}}, By(0, 0, 8.1), mode);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_NEAR(Volume(move->GetResult()), Volume(lever) + web * 8.1, 0.1);
  }
}

// The walls of the bore and of its keyway stayed upright, as a success.
TEST_F(MovedFaces, ARingLeansInsideToo) {
  ZavBody* ring = scene.Drilled(scene.Cylinder(0, 0, 30, 20), {{0, 0, 12}});
  ring = scene.Cut(ring, scene.Block({0, -3, -1}, {15, 3, 21}));
  const auto move = Move(ring, {{0, 20, 20}}, By(0, 0, 5), ZavRiloShapeRevolPrismMode_DraftedExtrude);
  move->SetExtrudeDraftParam(10 * std::numbers::pi / 180, false, false);
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  double gained = 0;
  constexpr int Layers = 1000;
  for (int i = 0; i < Layers; i++) {
    const double in = 5 * (i + 0.5) / Layers * std::tan(10 * std::numbers::pi / 180);
    const double outer = 30 - in, bore = 12 + in, key = 3 + in;
    const double beside =
        2 * (15 + in) * key - key * std::sqrt(bore * bore - key * key) - bore * bore * std::asin(key / bore);
    gained += (std::numbers::pi * (outer * outer - bore * bore) - beside) * 5 / Layers;
  }
  EXPECT_NEAR(Volume(move->GetResult()) - Volume(ring), gained, 0.1);
}

// The kernel misses where the ring's slanted inner side crosses the shaft that it begins at.
TEST_F(MovedFaces, AShoulderThatSlantsOutwardsCountsNoSpaceTwice) {
  ZavBody* shaft = scene.Joined(scene.Cylinder(0, 0, 20, 10), scene.Cylinder(0, 0, 12, 40));
  const auto move = Move(shaft, {{0, 16, 10}}, By(-2.4, 1.8, 10), ZavRiloShapeRevolPrismMode_Prism);
  if (move->Run() != 0) return;  // it may be refused
  double shared = 0;             // of ring and shaft, layer by layer
  constexpr int Layers = 1000;
  for (int i = 0; i < Layers; i++) {
    const double aside = 3 * (i + 0.5) / Layers;
    const double lens = 288 * std::acos(aside / 24) - aside / 2 * std::sqrt(576 - aside * aside);
    shared += (144 * std::numbers::pi - lens) * 10 / Layers;
  }
  EXPECT_NEAR(Volume(move->GetResult()), Volume(shaft) + 2560 * std::numbers::pi - shared, 1);
}

// A hole in the plate bites into the ear. Where the ear's own hole touches that one in a line, no solid is better than
// one without it.
TEST_F(MovedFaces, AnEarGoesWithItsHole) {
  const auto plate = [&](double length, double across, double height) {
    ZavBody* ear =
        scene.Joined(scene.Block({0, -15, 0}, {length, 15, 6}), scene.Block({length - 5, -15, 0}, {length, 15, 20}));
    const gp_Ax2 place({length - 7, across, height}, gp::DX());
    return scene.Cut(scene.Cut(ear, scene.Cylinder(31.5, 0, 4, 10, -1)),
                     ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(place, 2, 9).Solid()));
  };
  const std::vector<ZavMathPoint> sides{{40, 12, 3}, {35, 12, 10}, {38, 12, 20}};
  std::vector<ZavMathPoint> all = sides;
  all.push_back({38, 8, 15});
  const auto together = Move(plate(40, 8, 13), all, By(8, 0));
  ASSERT_EQ(together->Run(), 0) << together->GetLastErrorText();
  EXPECT_NEAR(Volume(together->GetResult()), Volume(plate(48, 8, 13)), 0.01);

  const auto touching = Move(plate(40, 0, 11), sides, By(8, 0));
  if (touching->Run() == 0) {
    EXPECT_NEAR(Volume(touching->GetResult()), Volume(plate(48, 0, 11)), 0.01);
  }
}

// Its length counted as an angle: 200 is nearly a whole number of turns.
TEST_F(MovedFaces, AGrooveStaysInOnePieceHoweverLongItIs) {
  ZavBody* bar = scene.Block(200, 50, 6);
  for (const double x : {-8, 200}) bar = scene.Joined(bar, scene.Block({x, -10, -10}, {x + 8, 60, 20}));
  const auto drill = BRepPrimAPI_MakeCylinder(gp_Ax2({-10, 0, 0}, gp::DX()), 4, 220).Solid();
  bar = scene.Cut(bar, ZavBodyOf(scene.factory, drill));
  const auto out = Move(bar, {{100, 0, 5.8}}, By(0, -1));
  ASSERT_EQ(out->Run(), 0) << out->GetLastErrorText();
  const auto back = Move(out->GetResult(), {{100, -1, 5.8}}, By(0, 1));
  ASSERT_EQ(back->Run(), 0) << back->GetLastErrorText();
  EXPECT_TRUE(IsSolid(back->GetResult(), Volume(bar), FaceCount(bar)));
}

// The top comes back between them. The bevel alone would rise above it.
TEST_F(MovedFaces, ASlotLeavesTheRoundOrBevelBesideIt) {
  for (const bool isRound : {false, true}) {
    SCOPED_TRACE(isRound);
    const auto plate = [&](double from) {
      const std::vector<EdgeAt> rim{{0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}};
      ZavBody* body = scene.Block(100, 60, 20);
      body = isRound ? scene.Filleted(body, rim, 2.5) : scene.Chamfered(body, rim, 2);
      return scene.Cut(body, scene.Block({from, -1, 12}, {from + 5, 61, 30}));
    };
    const auto move = Move(plate(2), {{2, 30, 16}, {4, 30, 12}, {7, 30, 16}}, By(1.5, 0.5));
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_NEAR(Volume(move->GetResult()), Volume(plate(3.5)), 0.01);
  }
}

// It goes down below the web's top: then its side stayed in four pieces.
TEST_F(MovedFaces, AnEyeOnAWebComesBackInOnePiece) {
  ZavBody* eye = scene.Joined(scene.Block({0, -5, 0}, {60, 5, 10}), scene.Cylinder(60, 0, 12, 16, -3));
  const auto down = Move(eye, {{68, 5, 13}}, ZavMathTransformation({0, 0, -5}));
  ASSERT_EQ(down->Run(), 0) << down->GetLastErrorText();
  const auto up = Move(down->GetResult(), {{68, 5, 8}}, ZavMathTransformation({0, 0, 5}));
  ASSERT_EQ(up->Run(), 0) << up->GetLastErrorText();
  EXPECT_TRUE(IsSolid(up->GetResult(), Volume(eye), FaceCount(eye)));
}
