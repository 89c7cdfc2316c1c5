/*
 * Live tests of moving, copying, pasting and replacing faces, on small bodies built in the
 * fixture's scene. Faces are picked by a point on them, the operator gets a transformation and its
 * options, and after Run its result is compared with volumes, areas, face counts, journal entries
 * and patterns worked out by hand. Options have to be set before Run. Several tests change one and
 * run the same operator again, so GetResult has to be asked anew after each run and then tells
 * about the latest one.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "IsSolid.h"
#include "MovedFaces.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavLiveBody.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavfynBodyUtil.h"

TEST_F(MovedFaces, APocketIsCopiedTwiceToTheSide) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 10), scene.Block({10, 10, 5}, {20, 20, 15}));
  auto op = Move(plate, pocket, By(25, 0));
  // The number counts only the copies: the pocket stays, and two more appear at x 35 to 45 and 60
  // to 70. That takes three times 500 from the plate and gives five more faces for each pocket.
  // False asks for plain copies, not for a pattern.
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
  // A report of another type would mean that the floor itself had been changed. The copies are
  // then compared as a set, so that a missing one fails as well as one too many.
  for (const ZavHoxJournalItem* item : items) {
    EXPECT_EQ(item->GetType(), ZavJournal_Creation);
    copies.AppendIfAbsent(item->GetLastObjs());
  }
  EXPECT_TRUE(copies.IsSameSet({FaceAt(result, {40, 15, 5}), FaceAt(result, {65, 15, 5})}));
}

TEST_F(MovedFaces, CopiesStandInRingsAndAcrossBorders) {
  const double hole = 250 * std::numbers::pi;
  // The third number for Drilled is the radius, not a height: {30, 0, 5} is a hole of radius 5
  // around (30, 0), and 250 pi is its volume at a thickness of 10. The point for Move has to lie
  // on the wall, hence 35.
  ZavBody* disc = scene.Drilled(scene.Cylinder(0, 0, 50, 10), {{30, 0, 5}});
  // Turns of 60 degrees about the axis of the disc: five copies close the ring, and a sixth would
  // land on the original.
  auto ring = Move(disc, {{35, 0, 5}}, ZavMathTransformation(ZavMathLine({0, 0, 0}, {0, 0, 1}), std::numbers::pi / 3));
  ring->SetNbDuplicatedInstances(5, false);
  ASSERT_EQ(ring->Run(), 0);
  EXPECT_NEAR(Volume(disc) - Volume(ring->GetResult()), 5 * hole, 0.01);

  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{75, 30, 5}});
  // The copy is centred on x = 100, the border of the plate, so just half of it takes material
  // away.
  auto border = Move(plate, {{80, 30, 5}}, By(25, 0));
  border->SetNbDuplicatedInstances(1, false);
  ASSERT_EQ(border->Run(), 0);
  EXPECT_NEAR(Volume(plate) - Volume(border->GetResult()), hole / 2, 0.01);
  // Centred on x = 125, the new copy has nothing to cut. The count replaces the former one, so the
  // volume is that of the run before.
  border->SetNbDuplicatedInstances(2, false);
  ASSERT_EQ(border->Run(), 0) << "the second one lies beyond the plate, and is left out";
  EXPECT_NEAR(Volume(plate) - Volume(border->GetResult()), hole / 2, 0.01);
}

TEST_F(MovedFaces, CopiesBecomeAPatternWhenTheCallerAsks) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{15, 30, 5}});
  auto op = Move(plate, {{15, 35, 5}}, By(25, 0));
  op->SetNbDuplicatedInstances(2, true);
  ZavListPtrZavBody before, after;
  // Taken before the run, to tell afterwards which bodies it has left in the factory.
  scene.factory.GetBodies(before);
  ASSERT_EQ(op->Run(), 0);
  ZavBody* row = op->GetResult();
  EXPECT_NEAR(Volume(row), 60000 - 3 * 250 * std::numbers::pi, 0.01);
  const auto patterns = ZavDRepNavigator(row->GetLiveBody()).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 1u);
  EXPECT_EQ(patterns[0]->GetNumberOfInstances(), 3);
  // Instances count from 0 along the row at x = 15, 40 and 65, so the wall at x = 70 belongs to
  // number 2.
  EXPECT_EQ(patterns[0]->GetInstanceOf(FaceAt(row, {70, 30, 5})), 2);
  EXPECT_EQ(op->GetDRepPatternLevel(), ZavRiloShapeDRepPatternLevel_Complete);
  // Row and patterns are used further, so they must outlive the operator. The factory is listed
  // only now: of what the run made, just the result and the body that the pattern refers to may
  // remain.
  op.reset();
  scene.factory.GetBodies(after);
  ASSERT_NE(patterns[0]->GetReferenceLiveBody(), nullptr);
  EXPECT_TRUE(after.Difference(before).IsSameSet({row, patterns[0]->GetReferenceLiveBody()->GetBody()}));

  // Copies of one of them stay copies.
  op = Move(row, {{40, 35, 5}}, By(0, 15));
  // True asks for a pattern again, but the hole at (40, 30) already is an instance of one. The run
  // still returns 0, and only the level and the warning tell that the copy at (40, 45) is a plain
  // one.
  op->SetNbDuplicatedInstances(1, true);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NE(op->GetDRepPatternLevel(), ZavRiloShapeDRepPatternLevel_Complete);
  EXPECT_EQ(op->GetLastWarning()->GetNumber(), 8803);

  // Who moves one of them then moves them all.
  op = Move(row, {{40, 35, 5}}, By(0, 10));
  ASSERT_EQ(op->Run(), 0);
  // Just the middle wall was picked. The pattern has to carry the others along to y = 45 as well.
  for (double x : {15, 40, 65}) EXPECT_LE(FaceAt(op->GetResult(), {x, 45, 5})->Locate({x, 45, 5}), 0) << x;
  EXPECT_TRUE(ZavDRepNavigator(op->GetResult()->GetLiveBody()).LiveBodyHasPatterns());

  // The last one of four has no room.
  for (const int count : {3, 4}) {
    op = Move(plate, {{15, 35, 5}}, By(25, 0));
    // Copies go to x = 40, 65, 90 and 115. With radius 5 the third ends at x = 95 on the plate of
    // 100, while the fourth would begin at 110. Leaving it out is a warning, not an error.
    op->SetNbDuplicatedInstances(count, true);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetLastWarning() != nullptr, count > 3);
  }
}

TEST_F(MovedFaces, CopiesBecomeAPatternAlsoBesideCopiesOfAnInstance) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{15, 30, 5}, {15, 10, 3}});
  auto op = Move(plate, {{15, 35, 5}}, By(25, 0));
  op->SetNbDuplicatedInstances(2, true);
  ASSERT_EQ(op->Run(), 0);
  ZavBody* row = op->GetResult();
  op = Move(row, {{40, 35, 5}}, By(0, 15));
  // These faces go their own way, while the count and the wish for a pattern hold for both sets.
  // The wide hole is copied from (40, 30) to (40, 45), the narrow one from (15, 10) to (27, 10).
  op->AppendOtherTransformation(ZavListPtrZavFace{FaceAt(row, {15, 13, 5})}, By(12, 0));
  op->SetNbDuplicatedInstances(1, true);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(row) - Volume(op->GetResult()), (250 + 90) * std::numbers::pi, 0.01);
  EXPECT_EQ(op->GetLastWarning()->GetNumber(), 8803);
  std::vector<int> sizes;
  for (const auto& each : ZavDRepNavigator(op->GetResult()->GetLiveBody()).GetCellManifoldPatternNavigators())
    sizes.push_back(each->GetNumberOfInstances());
  // Sorted, as the order of the navigators does not matter here. Three is the row of wide holes,
  // which the copy of its instance does not join, and two is the narrow hole with its copy.
  std::sort(sizes.begin(), sizes.end());
  EXPECT_EQ(sizes, (std::vector<int>{2, 3}));
}

TEST_F(MovedFaces, ACopiedHoleIsAPatternWithItsRoundedRim) {
  ZavBody* plate = scene.Filleted(scene.Drilled(scene.Block(100, 60, 10), {{15, 30, 5}}), {{15, 35, 10}}, 1);
  auto op = Move(plate, {{15, 35, 5}}, By(25, 0));
  op->SetNbDuplicatedInstances(2, true);
  ASSERT_EQ(op->Run(), 0);
  ZavBody* row = op->GetResult();
  // What one hole takes away with its rim is measured on the plate, so the rounding needs no
  // formula.
  EXPECT_NEAR(60000 - Volume(row), 3 * (60000 - Volume(plate)), 0.01);
  const auto patterns = ZavDRepNavigator(row->GetLiveBody()).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 1u);
  // A point on the last rounding: its profile is centred 6 from the axis of the hole at z = 9, and
  // halfway round it is 0.7 back from there in both directions.
  EXPECT_EQ(patterns[0]->GetInstanceOf(FaceAt(row, {65, 35.3, 9.7})), 2);
}

TEST_F(MovedFaces, AWholeBodyIsCopiedOrPasted) {
  ZavBody* plate = scene.Block(100, 60, 10);
  ZavBody* two = scene.Joined(scene.Block({0, 0, 0}, {10, 10, 10}), scene.Block({20, 0, 0}, {30, 10, 10}));
  // No faces are given, so the body is copied as a whole, with both of its separate lumps.
  auto copy = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, two, Up(50));
  ASSERT_EQ(copy->Run(), 0);
  EXPECT_NEAR(Volume(copy->GetResult()), 2000, 0.01);
  EXPECT_EQ(copy->GetResult()->GetNbDomains(), 2);
  for (const ZavHoxJournalItem* item = scene.journal.Next(nullptr); item; item = scene.journal.Next(item))
    EXPECT_EQ(item->GetType(), ZavJournal_Creation);
  // Eight times the volume is what doubling all lengths gives.
  EXPECT_NEAR(VolumeOfReplay(*copy), 2000 * 8, 0.1);

  // With a plate to paste into and a last argument of 0 the two are joined. The blocks sink in by
  // 5, so each adds just the upper half of its 1000.
  auto paste = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, two, plate, By(20, 20, 5), 0);
  paste->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(paste->Run(), 0);
  EXPECT_NEAR(Volume(paste->GetResult()), 61000, 0.01);
  EXPECT_TRUE(paste->GetResult()->Contains(FaceAt(plate, {0, 30, 5})));
  ZavListPtr<ZavHoxJournalItem> items;
  // A side that the paste does not reach stays the same face, and the journal has nothing to say
  // about it.
  scene.journal.SearchReportsAbout(FaceAt(plate, {0, 30, 5}), items);
  EXPECT_TRUE(items.IsEmpty());
  EXPECT_NEAR(VolumeOfReplay(*paste), 61000 * 8, 0.1);

  Scene elsewhere;
  ZavBody* foreign = elsewhere.Block(10, 10, 10);
  // A last argument of 1 cuts instead: the lower half of the block, z 5 to 10, takes 500 away.
  // Though the block comes from another factory, the result has to belong to that of the plate.
  auto import = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, foreign, plate, By(20, 20, 5), 1);
  ASSERT_EQ(import->Run(), 0);
  EXPECT_NEAR(Volume(import->GetResult()), 59500, 0.01);
  EXPECT_EQ(import->GetResult()->GetFactory(), &scene.factory);
  EXPECT_NEAR(VolumeOfReplay(*import), 59500 * 8, 0.1);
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
  // The open box has 6000 + 2 * 2400 + 2 * 4000 = 18800. Ten more in x bring the floor to 6600 and
  // each long side to 4400.
  EXPECT_NEAR(Area(side->GetResult()), 6600 + 2 * 2400 + 2 * 4400, 0.01);
  auto floor = Move(box, {{50, 30, 0}}, Up(-10), ZavRiloShapeRevolPrismMode_Prism);
  ASSERT_EQ(floor->Run(), 0);
  // As a prism the floor draws walls behind it, 2 * (100 + 60) * 10 = 3200.
  EXPECT_NEAR(Area(floor->GetResult()), 18800 + 3200, 0.01);
  // From here on the swept piece alone is wanted as a solid, 100 by 60 by 10, not the open skin.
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
    // At height h the section is (100 - 2ht) by (60 - 2ht), summed here from 0 to 10. With t =
    // 0.1003 this is about 58408, and with the negative t of fromEnd about 61619.
    EXPECT_NEAR(Volume(foot->GetResult()), 60000 - 160 * 100 * t + 4 * 1000 / 3. * t * t, 0.01);
    const ZavLiveBody* live = foot->GetResult()->GetLiveBody();
    const ZavDeclarativeManifold* side = live->GetDeclarativeManifold(FaceAt(foot->GetResult(), {100, 30, -5}));
    EXPECT_TRUE(side && side->IsATypeOf(ZavTypeId_DraftManifold));
  }

  for (const double height : {20, 50}) {
    // The slab stands out by 10 all around, so its lower face has to be trimmed to the walls of
    // the block. These get shorter at 20 and longer at 50.
    ZavBody* slab = scene.Block({-10, -10, height}, {110, 70, height + 5});
    // The lid may be named with its skin alone, or be among the moved faces too.
    for (const std::vector<ZavMathPoint>& given : {std::vector<ZavMathPoint>(), {{50, 30, 40}}}) {
      auto lid = Move(block, given, {});
      lid->AppendSkinResult({FaceAt(block, {50, 30, 40})}, extract(slab, {{50, 30, height}}));
      ASSERT_EQ(lid->Run(), 0);
      EXPECT_NEAR(Volume(lid->GetResult()), 6000 * height, 0.01);
      EXPECT_NEAR(VolumeOfReplay(*lid), 8 * 6000 * height, 0.1);
      if (given.empty()) continue;
      lid->SetMathTransformation(Up(10));  // the newest change counts
      ASSERT_EQ(lid->Run(), 0);
      // The lid rises from its own 40 to 50, whatever the height of the skin was.
      EXPECT_NEAR(Volume(lid->GetResult()), 300000, 0.01);
    }
  }
}

TEST_F(MovedFaces, FeaturesThatComeWithSkinsAndPastedBodiesAreKnown) {
  // A body or face without a feature counts as no fillet, so a lost one fails the test and does
  // not crash it.
  const auto isFillet = [](const ZavBody* body, const ZavMathPoint& at) {
    const ZavLiveBody* live = body->GetLiveBody();
    const ZavDeclarativeManifold* feature = live ? live->GetDeclarativeManifold(FaceAt(body, at)) : nullptr;
    return feature && feature->IsATypeOf(ZavTypeId_BoneFillet);
  };
  ZavBody* steps =
      scene.Filleted(scene.Joined(scene.Block({-10, -10, 0}, {110, 70, 50}), scene.Block({-10, -10, 50}, {50, 70, 60})),
                     {{50, 30, 50}}, 3);
  ZavListPtrZavCell roof;
  // The rounding of radius 3 is centred on x = 53, z = 53. Halfway round it is 2.12 from there in
  // both, at 50.88.
  for (const ZavMathPoint& at : std::vector<ZavMathPoint>{{20, 30, 60}, {50, 30, 56}, {50.88, 30, 50.88}, {80, 30, 50}})
    roof.Append(FaceAt(steps, at));
  ZavBody* block = scene.Block(100, 60, 70);
  auto lid = Move(block, {{50, 30, 70}}, {});
  lid->AppendSkinResult({FaceAt(block, {50, 30, 70})}, ZavfynBodyUtil::CreateBodyByExtract(roof, steps));
  ASSERT_EQ(lid->Run(), 0) << lid->GetLastErrorText();
  // Half of the block ends at 60 and half at 50, which gives 180000 + 150000, and the rounding
  // fills the corner along a width of 60. Bottom, four walls and four faces of roof make nine.
  EXPECT_TRUE(IsSolid(lid->GetResult(), 330000 + 60 * 9 * (1 - std::numbers::pi / 4), 9));
  EXPECT_TRUE(isFillet(lid->GetResult(), {50.88, 30, 50.88}));

  ZavBody* boss = scene.Filleted(scene.Block(10, 10, 10), {{0, 0, 5}}, 2);
  ZavGeoFactory coarse(0.01);
  for (ZavBody* pasted : {boss, ZavfynBodyUtil::DuplicateBody(boss, &coarse)}) {
    auto paste = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, pasted, scene.Block(100, 60, 10),
                                                    By(20, 20, 5), 0);
    paste->SetDRepBehavior(&scene.behavior);
    // A second run with the same inputs has to recognise the feature again.
    for (int runs = 0; runs < 2; ++runs) {
      ASSERT_EQ(paste->Run(), 0);
      EXPECT_NEAR(Volume(paste->GetResult()), 60500 - 5 * 4 * (1 - std::numbers::pi / 4), 0.01);
      EXPECT_TRUE(isFillet(paste->GetResult(), {20.586, 20.586, 12}));
    }
  }
  Scene far;
  ZavBody* bar = far.Drilled(far.Block(60, 20, 10), {{10, 10, 3}, {30, 10, 3}, {50, 10, 3}});
  // The patterns are found in the bar within its own factory. The paste then has to bring them
  // over with the faces.
  const auto describe = ZavCreateAdvancedBRepToDRepOperator(&far.factory, &far.topData, bar, ZavDRepBehavior::Patterns);
  ASSERT_EQ(describe->Run(), 0);
  auto paste = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, describe->GetResult(), block,
                                                  By(20, 20, 70), 2);
  paste->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(paste->Run(), 0);
  EXPECT_TRUE(ZavDRepNavigator(paste->GetResult()->GetLiveBody()).LiveBodyHasPatterns());
}

// They end on borders that no plane holds.
TEST_F(MovedFaces, RibbonsOfOpenSkinsComeBack) {
  ZavBody* block = scene.Block(100, 60, 40);
  // Areas belong to a depth of 62, once the front has gone out by 2. In the first case the front
  // has 3500, the bevel 100 * sqrt(50), the top 57 * 100 = 5700, the back 4000 and the right side
  // 62 * 40 - 12.5 = 2467.5.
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
    // Just the front is picked. The bevel or round beside it has to follow at its old size, though
    // a missing neighbour leaves it with an open end or side.
    auto op = Move(ZavfynBodyUtil::CreateBodyByExtract(faces), {{50, 0, 20}}, By(0, -2));
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(FaceCount(op->GetResult()), faces.Size());
    EXPECT_NEAR(Area(op->GetResult()), area, 0.01);
    EXPECT_TRUE(IsValid(op->GetResult()));
  }
}
