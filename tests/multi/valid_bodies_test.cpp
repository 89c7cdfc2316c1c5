// Bodies that belong together become one valid body, and systems of them are repaired.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <tuple>

#include "IsSolid.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavGeometricTools.h"
#include "ZavRiloDrawClosureOpe.h"
#include "ZavRiloShapeSolveSystemOpe.h"
#include "ZavRiloShapeValidateOpe.h"
#include "ZavTopCurveOperator.h"
#include "ZavfynBodyUtil.h"

namespace {

// Fixture with sheets and lines to be joined with simple solids. The scene is declared before the
// cube because members are initialised in that order and the cube is built in it.
class ValidBodies : public testing::Test {
 protected:
  ZavBody* FaceOf(ZavBody* solid, const ZavMathPoint& at) {
    return ZavfynBodyUtil::CreateBodyByExtract({FaceAt(solid, at)}, solid);
  }
  ZavBody* Line(const ZavMathPoint& from, const ZavMathPoint& to) {
    const auto line = ZavPJexCreateTopLineOperatorFromPoints(&scene.factory, &scene.topData, from, to);
    EXPECT_EQ(line->Run(), 0);
    return line->GetResult();
  }
  Scene scene;
  ZavBody* cube = scene.Block(10, 10, 10);
};

// The blocks overlap from x = 5 to 10, so x = 0 to 15 falls into three cells of 500, together
// 1500. Four walls across x (at 0, 5, 10 and 15) and four long sides in three pieces give 4 + 12 =
// 16 faces, a shared wall being counted once.
TEST_F(ValidBodies, ThatOverlapShareWalls) {
  const auto validate =
      ZavCreateRiloShapeValidate(&scene.factory, &scene.topData, {cube, scene.Block({5, 0, 0}, {15, 10, 10})});
  ASSERT_EQ(validate->Run(), 0) << validate->GetLastErrorText();
  EXPECT_TRUE(IsSolid(validate->GetResult(), 1500, 16));
  EXPECT_EQ(validate->GetResult()->GetNbCells(3), 3);
  EXPECT_NE(ZavCreateRiloShapeValidate(&scene.factory, &scene.topData, {cube})->Run(), 0);
}

// Floor and wall have 100 each. The line from (10, 0, 0) to (0, 0, 10) forms a triangle with their
// edges at y = 0, whose area of 10 * 10 / 2 = 50 makes the total 250. Without closure it stays a
// line and adds no area.
TEST_F(ValidBodies, GetAFaceWhereALineClosesThem) {
  ZavBody *floor = FaceOf(cube, {5, 5, 0}), *wall = FaceOf(cube, {0, 5, 5});
  ZavBody* line = Line({10, 0, 0}, {0, 0, 10});
  for (const bool closes : {true, false}) {
    const auto validate = ZavCreateRiloShapeValidate(&scene.factory, &scene.topData, {floor, wall, line});
    if (!closes) validate->DisableDrawClosure();
    ZavMathStream record;
    // Written after the closure switch is set and before the run, so the replay has to reach the
    // same area in both passes.
    validate->WriteInput(record);
    ASSERT_EQ(validate->Run(), 0) << validate->GetLastErrorText();
    EXPECT_NEAR(Area(validate->GetResult()), closes ? 250 : 200, 1e-6);
    EXPECT_EQ(FaceCount(validate->GetResult()), closes ? 3 : 2);
    RecordToRead stream(record);
    const auto again = ZavLoadRiloShapeValidate(stream);
    ASSERT_EQ(again->Run(), 0);
    EXPECT_NEAR(Area(again->GetResult()), closes ? 250 : 200, 1e-6);
  }
}

// Wires with branches close way by way; sheets that lie on each other are there once, in whatever order they come.
TEST_F(ValidBodies, GetTheFacesOfCrossingWires) {
  // Four points give a face when closed, otherwise a wire of three edges that is open between the
  // last point and the first.
  const auto rectangle = [&](const gp_Pnt& a, const gp_Pnt& b, const gp_Pnt& c, const gp_Pnt& d, bool isClosed) {
    BRepBuilderAPI_MakePolygon wire(a, b, c, d, isClosed);
    return ZavBodyOf(scene.factory, isClosed ? BRepBuilderAPI_MakeFace(wire.Wire()).Shape() : wire.Shape());
  };
  ZavBody* plate = rectangle({0, 0, 0}, {100, 0, 0}, {100, 60, 0}, {0, 60, 0}, true);
  ZavBody* low = rectangle({20, 0, 0}, {20, -30, 0}, {60, -30, 0}, {60, 0, 0}, false);
  ZavBody* aside = rectangle({40, 0, 0}, {40, -20, 0}, {80, -20, 0}, {80, 0, 0}, false);
  ZavBody* tail = rectangle({40, -30, 0}, {40, -40, 0}, {40, -50, 0}, {50, -50, 0}, false);
  ZavBody* over = rectangle({40, 50, 0}, {40, 80, 0}, {80, 80, 0}, {80, 50, 0}, true);
  ZavBody* standing = rectangle({40, 55, 0}, {40, 90, 0}, {40, 90, 30}, {40, 55, 30}, true);
  ZavBody* solid = scene.Block(100, 60, 10);  // with a top of 6000 and sides of 3200 besides
  ZavBody* high = rectangle({20, 0, 0}, {20, -10, 0}, {40, -10, 0}, {40, 0, 0}, false);
  // Both plates have one corner in common: what closes with their inner sides must not run around one of them.
  ZavBody* beside = rectangle({100, 60, 0}, {150, 60, 0}, {150, 90, 0}, {100, 90, 0}, true);
  ZavBody* angle = ZavBodyOf(scene.factory, BRepBuilderAPI_MakePolygon({0, 60, 0}, {0, 90, 0}, {100, 90, 0}).Shape());
  // In the first case low adds 40 * 30 = 1200 and aside 40 * 20 = 800; they share 20 * 20 = 400,
  // which counts once: 6000 + 1200 + 800 - 400 = 7600 in four faces. The tail ends free and closes
  // nothing. The standing sheet adds 35 * 30 = 1050 to plate and over, whose union is 6800.
  const std::vector<std::tuple<ZavListPtrZavBody, double, int>> cases{{{plate, low, aside}, 7600, 4},
                                                                      {{plate, low, tail}, 7200, 2},
                                                                      {{standing, plate, over}, 7850, 4},
                                                                      {{solid, low, aside}, 15200 + 1600, 9},
                                                                      {{solid, low, high}, 15200 + 1200, 8},
                                                                      {{plate, low, high}, 6000 + 1200, 3},
                                                                      {{plate, beside, angle}, 6000 + 1500 + 3000, 3}};
  for (const auto& [bodies, area, faces] : cases) {
    const auto validate = ZavCreateRiloShapeValidate(&scene.factory, &scene.topData, bodies);
    ASSERT_EQ(validate->Run(), 0) << validate->GetLastErrorText();
    EXPECT_NEAR(Area(validate->GetResult()), area, 1e-6);
    EXPECT_EQ(FaceCount(validate->GetResult()), faces);
  }
}

// The search for the face tells which ways it went.
TEST_F(ValidBodies, TraceHowALineCloses) {
  const auto together = ZavCreateRiloShapeValidate(
      &scene.factory, &scene.topData, {FaceOf(cube, {5, 5, 0}), FaceOf(cube, {0, 5, 5}), Line({10, 0, 0}, {0, 0, 10})});
  // Closure is switched off so that the line is still a wire in the result, to be taken out and
  // closed by the separate operator below.
  together->DisableDrawClosure();
  ASSERT_EQ(together->Run(), 0);
  ZavListPtrZavDomain wires;
  ZavListPtrZavCell edges;
  together->GetResult()->GetDomains(1, 1, wires);
  ASSERT_EQ(wires.Size(), 1);
  wires[1]->GetCells(edges, 1);
  const auto close = ZavCreateRiloDrawClosureOpe(&scene.factory, &scene.topData, together->GetResult(),
                                                 ZavfynBodyUtil::CreateBodyByExtract(edges, together->GetResult()));
  close->SetDebugMode();
  testing::internal::CaptureStdout();
  ASSERT_EQ(close->Run(), 0) << close->GetLastErrorText();
  const std::string told = testing::internal::GetCapturedStdout();
  // The operator returns the closing triangle alone, 10 * 10 / 2, without the floor and the wall.
  EXPECT_NEAR(Area(close->GetResult()), 50, 1e-6);
  EXPECT_NE(told.find(" --> "), std::string::npos);
  EXPECT_NE(told.find(" OK !"), std::string::npos);
}

// The blade at x = 30 parts the block into 72000 and 168000. Three walls across x and four sides
// in two pieces make 11 faces. Nothing of the blade is left outside, so body 3 is null; the system
// without a sheet gets its own cube back.
TEST_F(ValidBodies, OfOneSystemAreCutByEachOther) {
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* blade = FaceOf(scene.Block(30, 60, 40), {30, 30, 20});
  ZavRiloShapeBodySystem part(nullptr, nullptr, blade, block), untouched(nullptr, nullptr, nullptr, cube);
  const auto solve = ZavCreateRiloShapeSolveSystemOpe(&scene.factory, &scene.topData, {&part, &untouched});
  ASSERT_EQ(solve->Run(), 0) << solve->GetLastErrorText();
  ZavBody* volumes = part.GetBody(4);
  EXPECT_TRUE(IsSolid(volumes, 240000, 11));
  ASSERT_EQ(volumes->GetNbCells(3), 2);
  EXPECT_EQ(part.GetBody(3), nullptr);
  EXPECT_EQ(untouched.GetBody(4), cube);
}

TEST_F(ValidBodies, KeepWhatLiesOutsideTheVolumes) {
  ZavBody* through = FaceOf(scene.Block({-5, -5, 0}, {15, 15, 5}), {5, 5, 5});
  ZavBody* into = FaceOf(scene.Block({-5, 2, 0}, {5, 8, 5}), {0, 5, 5});
  ZavBody* apart = FaceOf(scene.Block({0, 0, 20}, {10, 10, 30}), {5, 5, 30});
  // The first sheet is 20 x 20 and cuts the cube in two; 400 - 100 = 300 stays outside. The
  // second, 10 x 6, ends inside the cube and divides nothing, so its full 60 is kept. The third
  // does not touch the cube.
  for (const auto& [sheet, volumes, skins] : {std::tuple(through, 2, 300.), {into, 1, 60.}, {apart, 1, 100.}}) {
    ZavRiloShapeBodySystem part(nullptr, nullptr, sheet, cube);
    const auto validate = ZavCreateRiloShapeValidate(&scene.factory, &scene.topData, {cube, sheet});
    ASSERT_EQ(validate->Run(), 0) << validate->GetLastErrorText();
    EXPECT_EQ(validate->GetResult()->GetNbCells(3), volumes);
    const auto solve = ZavCreateRiloShapeSolveSystemOpe(&scene.factory, &scene.topData, {&part});
    ASSERT_EQ(solve->Run(), 0) << solve->GetLastErrorText();
    EXPECT_NEAR(Volume(part.GetBody(4)), 1000, 1e-6);
    ASSERT_TRUE(part.GetBody(3));
    EXPECT_NEAR(Area(part.GetBody(3)), skins, 1e-6);
  }
}

// None of its faces is left as it was: what the sheet has outside counted against the volume.
TEST_F(ValidBodies, MayBeARodAndASheetAlongIt) {
  // The sheet lies at x = 2 and reaches beyond the rod, of radius 9.5 and height 30, on all sides,
  // so it cuts it into two volumes.
  ZavBody* sheet = FaceOf(scene.Block({-10, -18, -1}, {2, 28, 46}), {2, 0, 15});
  const auto validate =
      ZavCreateRiloShapeValidate(&scene.factory, &scene.topData, {scene.Cylinder(0, 0, 9.5, 30), sheet});
  ASSERT_EQ(validate->Run(), 0) << validate->GetLastErrorText();
  EXPECT_EQ(validate->GetResult()->GetNbCells(3), 2);
}

}  // namespace
