/*
 * Moves, offsets, bulges and hollows faces of bodies whose volumes are glued along shared walls,
 * and checks that the neighbour follows when a wall shifts. The tests pick faces by points that
 * lie on them, run one operator and compare the volumes one by one, in places also the number of
 * faces. Looking at single volumes matters because a wall that moves gives to one volume what it
 * takes from the other, so the total would not show it. The last test expects a refusal instead of
 * a result.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "IsSolid.h"
#include "Solids.h"
#include "ZavRiloShapeCircularShapeOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

// Edits of bodies whose volumes share walls.
class CommonWalls : public testing::Test {
 protected:
  ZavListPtrZavFace FacesOf(const ZavBody* body, const std::vector<ZavMathPoint>& at) const {
    ZavListPtrZavFace faces;
    // Several points may lie on the same face, which is then still handed over only once.
    for (const ZavMathPoint& point : at) faces.AppendIfAbsent(FaceAt(body, point));
    return faces;
  }
  // The largest first.
  static std::vector<double> VolumesOf(const ZavBody* body) {
    ZavListPtrZavCell cells;
    body->GetAllCells(3, cells);
    std::vector<double> volumes;
    for (ZavCell* cell : cells) {
      // To measure a volume by itself, its cell is put into a new body with a single domain of
      // dimension 3, which has to be completed before it is measured.
      ZavBody* alone = body->GetFactory()->CreateBody();
      alone->CreateDomain(3)->AddCell(cell);
      alone->Completed();
      // Rounding to two decimals lets the tests compare whole lists for equality with round
      // numbers.
      volumes.push_back(std::round(Volume(alone) * 100) / 100);
    }
    std::ranges::sort(volumes, std::greater());
    return volumes;
  }
  Scene scene;
  ZavBody* plate = scene.Block(40, 40, 10);
  // The plate has 16000 and the bar on it 1000; they share a wall of 10 by 10 at z = 10, inside
  // the plate's top.
  ZavBody* onPlate = scene.Glued({plate, scene.Block({10, 10, 10}, {20, 20, 20})});
  // The bars have 1000 and 1500, the second being 15 high instead of 10.
  ZavBody* twoOnPlate =
      scene.Glued({plate, scene.Block({5, 10, 10}, {15, 20, 20}), scene.Block({25, 10, 10}, {35, 20, 25})});
};

}  // namespace

TEST_F(CommonWalls, MoveWithTheSideThatTheyArePartOf) {
  ZavBody* corner = scene.Glued({scene.Block(20, 40, 10), scene.Block({20, 0, 0}, {40, 20, 10})});
  // The side at x = 20 belongs to the first block from y = 0 to 40 and to the second from -20 to
  // 20. Moved back by 5, it leaves 15 * 400 = 6000 of the first, and the second grows along its
  // full length to 25 * 400 = 10000.
  ZavBody* staggered = scene.Glued({scene.Block(20, 40, 10), scene.Block({20, -20, 0}, {40, 20, 10})});
  ZavBody* bar = scene.Block({10, 10, 5}, {20, 20, 20});
  // The pocket is cut first so that the volumes do not overlap: 16000 - 500 = 15500 around a bar
  // of 1500.
  ZavBody* sunk = scene.Glued({scene.Cut(plate, bar), bar});
  ZavBody* beside = scene.Glued({scene.Block(10, 20, 10), scene.Block({10, 15, 0}, {20, 30, 10})});
  // The wall at x = 30 stands just past the lowest block, which ends at 28. Moved to 25 it comes
  // to stand on that block, with 25 * 480 = 12000 on one side and 15 * 480 = 7200 on the other.
  ZavBody* onStep = scene.Glued(
      {scene.Block(28, 40, 8), scene.Block({0, 0, 8}, {30, 40, 20}), scene.Block({30, 0, 8}, {40, 40, 20})});
  // The sides of the sunk bar are walls below z = 10 and free above, so each needs two points; the
  // bottom and the top add one each.
  const std::vector<ZavMathPoint> whole{{15, 10, 7},  {15, 20, 7},  {10, 15, 7},  {20, 15, 7},  {15, 15, 5},
                                        {15, 10, 15}, {15, 20, 15}, {10, 15, 15}, {20, 15, 15}, {15, 15, 20}};
  struct Case {
    const char* what;
    ZavBody* body;
    std::vector<ZavMathPoint> faces;
    ZavMathTransformation way;
    std::vector<double> volumes;
    int faceCount;
  };
  // Picking a foot moves the whole plane that it lies in: up by 2 the plate gets 12 * 1600 =
  // 19200, and both bars lose 200. In the last case the first bar grows to a length of 23, or
  // 2300, and takes 3 * 10 * 10 = 300 from the 1500 of the second.
  for (const Case& test : std::initializer_list<Case>{
           {"the free half of a side", corner, {{20, 30, 5}}, By(5, 0), {10000, 3000}, 12},
           {"the other half alone", corner, {{20, 10, 5}}, By(5, 0), {10000, 3000}, 12},
           {"a side that goes on along the neighbour", staggered, {{20, 30, 5}}, By(-5, 0), {10000, 6000}, 13},
           {"an end that gets shorter than the neighbour", beside, {{5, 20, 5}}, By(0, -8), {1500, 1200}, 12},
           {"a wall that comes to stand on another volume", onStep, {{30, 20, 15}}, By(-5, 0), {12000, 8960, 7200}, 17},
           {"the top of a plate", onPlate, {{30, 30, 10}}, Up(3), {20800, 700}, 12},
           {"the top of a plate, downwards", onPlate, {{30, 30, 10}}, Up(-3), {11200, 1300}, 12},
           {"one foot of two", twoOnPlate, {{10, 15, 10}}, Up(2), {19200, 1300, 800}, 18},
           {"a bar, on the plate",
            onPlate,
            {{15, 10, 15}, {15, 20, 15}, {10, 15, 15}, {20, 15, 15}},
            By(6, 3),
            {16000, 1000},
            12},
           {"a bar, within the plate", sunk, whole, By(6, 3), {15500, 1500}, 16},
           {"a bar, into the one beside it", twoOnPlate, {{15, 15, 15}}, By(13, 0), {16000, 2300, 1200}, 19}}) {
    SCOPED_TRACE(test.what);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, test.body,
                                                         FacesOf(test.body, test.faces), test.way);
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_EQ(VolumesOf(move->GetResult()), test.volumes);
    EXPECT_EQ(FaceCount(move->GetResult()), test.faceCount);
    EXPECT_TRUE(IsValid(move->GetResult()));
  }
}

// Also when the caller asks for the body as a whole.
TEST_F(CommonWalls, GiveToOneVolumeWhatTheyTakeFromTheOther) {
  // The free top and the foot of the bar lie in one plane, so picking either gives the same: 13 *
  // 1600 = 20800 for the plate and 700 for the bar.
  for (const auto& [face, isWhole] :
       {std::pair(ZavMathPoint(30, 30, 10), false), {{15, 15, 10}, false}, {{30, 30, 10}, true}}) {
    SCOPED_TRACE(face.GetX());
    const auto offset =
        ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, onPlate, FacesOf(onPlate, {face}), 3);
    offset->SetDRepBehavior(&scene.behavior);
    if (isWhole) offset->SetNoSplitInDomains();
    ASSERT_EQ(offset->Run(), 0) << offset->GetLastErrorText();
    EXPECT_EQ(VolumesOf(offset->GetResult()), (std::vector<double>{20800, 700}));
  }
}

TEST_F(CommonWalls, OffsetTogetherChangeTheSameVolume) {
  ZavBody* core = scene.Block({10, 10, 0}, {30, 30, 10});
  ZavBody* nested = scene.Glued({scene.Cut(plate, core), core});
  const auto offset = ZavCreateRiloShapeThicknessFaceOpe(
      &scene.factory, &scene.topData, nested, FacesOf(nested, {{10, 20, 5}, {30, 20, 5}, {20, 10, 5}, {20, 30, 5}}), 1);
  offset->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(offset->Run(), 0) << offset->GetLastErrorText();
  // Which way the walls go is left open, but the four have to go the same way. The core of 20 by
  // 20 becomes 22 * 22 * 10 = 4840 or 18 * 18 * 10 = 3240, and the ring has the rest of 16000.
  EXPECT_THAT(VolumesOf(offset->GetResult()),
              testing::AnyOf(std::vector<double>{16000 - 4840, 4840}, std::vector<double>{16000 - 3240, 3240}));
}

TEST_F(CommonWalls, BulgeFromOneVolumeIntoTheOther) {
  ZavBody* rods = scene.Glued({scene.Cylinder(0, 0, 10, 20), scene.Cylinder(0, 0, 10, 30, 20)});
  for (const double height : {5., -5.}) {
    SCOPED_TRACE(height);
    const auto cap = ZavCreateRiloShapeCircularShapeOpe(scene.factory, scene.topData, *rods,
                                                        FacesOf(rods, {{0, 0, 20}}), height, true);
    cap->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(cap->Run(), 0) << cap->GetLastErrorText();
    const double piece = 850.85;  // pi h (3 r r + h h) / 6
    // A positive height bulges upwards: the lower rod gains the cap and the upper one loses it,
    // and a negative height does the reverse. The longer, upper rod comes first in the list.
    EXPECT_THAT(VolumesOf(cap->GetResult()),
                testing::Pointwise(testing::DoubleNear(0.02), {height > 0 ? 9424.78 - piece : 9424.78 + piece,
                                                               height > 0 ? 6283.19 + piece : 6283.19 - piece}));
  }
}

TEST_F(CommonWalls, MoveInTheMiddleOfManyVolumesThatStayTheSame) {
  ZavListPtrZavBody boxes;
  for (int i = 0; i < 27; ++i) {
    // The divisions are between integers, so i counts through x first, then y, then z.
    const double x = i % 3 * 10, y = i / 3 % 3 * 10, z = i / 9 * 10;
    boxes.Append(scene.Block({x, y, z}, {x + 10, y + 10, z + 10}));
  }
  ZavBody* cube = scene.Glued(boxes);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, cube, FacesOf(cube, {{20, 15, 15}}), By(3, 0));
  move->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  std::vector<double> volumes(27, 1000);
  // The wall at x = 20 moves by 3 over 10 * 10, so the middle box grows to 1300 and its neighbour
  // shrinks to 700. They stand at the ends because the list is sorted.
  volumes.front() = 1300, volumes.back() = 700;
  EXPECT_EQ(VolumesOf(move->GetResult()), volumes);
  ZavListPtrZavCell before;
  cube->GetAllCells(3, before);
  const auto isThere = [&](const ZavCell* volume) { return move->GetResult()->Contains(volume); };
  // Along each of the four edges of the wall lie two more boxes. They keep their volume but have
  // to be rebuilt as the edge moves, so 17 of the 27 are still the same cells.
  EXPECT_EQ(std::ranges::count_if(before, isThere), 27 - 2 - 8) << "the two, and those along the wall";
}

TEST_F(CommonWalls, EndTheBevelsThatRunAlongAllVolumes) {
  const ZavBody* bevelled = scene.Chamfered(scene.Block(40, 20, 20), {EdgeAt{20, 0, 20}}, 2);
  // Each cutter reaches past the block and stops at x = 20, which leaves two halves that meet
  // there with the bevel running through both.
  ZavBody* halves = scene.Glued({scene.Cut(bevelled, scene.Block({20, -1, -1}, {50, 50, 50})),
                                 scene.Cut(bevelled, scene.Block({-1, -1, -1}, {20, 50, 50}))});
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, halves,
                                                       FacesOf(halves, {{10, 10, 20}, {30, 10, 20}}), Up(3));
  move->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  // Raised by 3, each half has 20 * 20 * 23 = 9200. The bevel goes up with the top at its old size
  // and takes 2 * 2 / 2 * 20 = 40 off.
  EXPECT_EQ(VolumesOf(move->GetResult()), (std::vector<double>{9200 - 40, 9200 - 40}));
}

TEST_F(CommonWalls, StayBetweenRooms) {
  ZavBody* two = scene.Glued({scene.Block(20, 20, 20), scene.Block({20, 0, 0}, {50, 20, 20})});
  const auto hollow = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, two, {});
  hollow->SetShellValues(0, 2);
  hollow->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(hollow->Run(), 0) << hollow->GetLastErrorText();
  // Each volume gets a room of its own, 2 away from its sides and from the wall as well: 30 - 4 =
  // 26 long in the larger one and 16 in the smaller.
  EXPECT_EQ(VolumesOf(hollow->GetResult()), (std::vector<double>{12000 - 26 * 16 * 16, 8000 - 16 * 16 * 16}));
  // Outside there are 5 + 5 sides and the wall, inside two rooms with 6 faces each.
  EXPECT_EQ(FaceCount(hollow->GetResult()), 11 + 12);
}

TEST_F(CommonWalls, StayBetweenRoomsThatReachAroundEachOther) {
  ZavBody* bar = scene.Block({10, 10, 5}, {20, 20, 20});
  ZavBody* sunk = scene.Glued({scene.Cut(plate, bar), bar});
  const auto hollow = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, sunk, {});
  hollow->SetShellValues(0, 1);
  hollow->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(hollow->Run(), 0) << hollow->GetLastErrorText();
  // The room of the plate, 38 * 38 * 8, goes around the bar at a distance of 1. It therefore lacks
  // a block of 12 * 12 from z = 4 to 9. The room in the bar is 8 * 8 * 13.
  EXPECT_EQ(VolumesOf(hollow->GetResult()),
            (std::vector<double>{15500 - (38 * 38 * 8 - 12 * 12 * 5), 1500 - 8 * 8 * 13}));
}

TEST_F(CommonWalls, AVolumeWithoutRoomIsRefused) {
  // The top of the second bar would go from z = 25 to 5, below its own foot at 10, so nothing
  // would be left of that volume.
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, twoOnPlate,
                                                       FacesOf(twoOnPlate, {{30, 15, 25}}), Up(-20));
  move->SetDRepBehavior(&scene.behavior);
  EXPECT_NE(move->Run(), 0);
  EXPECT_EQ(move->GetResult(), nullptr);
}
