// Offsets, drafts, replacements, cuts and combinations that were recorded give the same body again.

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "RecordToRead.h"
#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavHoxReplay.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeReplaceFaceOpe.h"
#include "ZavRiloShapeSingleBooleanOpe.h"
#include "ZavRiloShapeSingleCompatibleOpe.h"
#include "ZavRiloShapeSingleSplitOpe.h"
#include "ZavRiloShapeSingleThicknessFaceOpe.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeSplitOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"

TEST(RecordedFaceEdits, GiveTheSameBodyAgain) {
  Scene scene;
  ZavBody *block = scene.Block(100, 60, 40), *rod = scene.Cylinder(50, 30, 10, 60);
  const ZavListPtrZavFace top{FaceAt(block, {50, 30, 40})}, side{FaceAt(block, {100, 30, 20})};
  const ZavListPtrZavFace ground{FaceAt(block, {50, 30, 0})};
  // The box is 10 larger than the block on each side, so that the blade, which is bounded by it,
  // sticks out of the block all round.
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-10, -10, -10}, {110, 70, 50})));
  ZavBody* blade = ZavBodyOf(scene.factory, PlaneThrough({{30, 0, 0}, {1, 0, 0}}, around));
  // The plane is z = 50 + x / 10, so it is 50 high at x = 0 and 60 at x = 100. As the new top it
  // gives a mean height of 55, and 100 x 60 x 55 = 330000.
  ZavBody* slope = ZavBodyOf(scene.factory, PlaneThrough({{0, 0, 50}, {-1, 0, 10}}, around));
  ZavGeoFactory* factory = &scene.factory;
  const ZavTopData* data = &scene.topData;

  auto offset = ZavCreateRiloShapeThicknessFaceOpe(factory, data, block, top, 5);
  offset->AppendThicknessFaceInputData(side, -10);
  // The top is left open and the other walls grow by 1 outwards and 2 inwards: 102 x 62 x 41 less
  // 96 x 56 x 38 is 54996.
  auto shell = ZavCreateRiloShapeThicknessFaceOpe(factory, data, block, top);
  shell->SetShellValues(-1, 2);
  // The side leans inwards by 0.1 radians about its edge on the ground. That takes off a wedge of
  // 60 x 40 x 40 x tan(0.1) / 2 = 4816.064.
  auto draft = ZavCreateRiloShapeDraftFaceOpe(factory, data, block, side, 0.1);
  draft->SetNeutral(ground);
  // The same draft by the other way in, with direction, angle and neutral face given for one
  // domain. Its volume therefore has to equal the one above.
  auto drafts = ZavCreateRiloShapeDraftFaceOpe(factory, data, block);
  drafts->AppendInputDomain(side, {0, 0, 1}, 0.1, ground);
  auto replace = ZavCreateRiloShapeReplaceFaceOpe(factory, data, block, top);
  replace->SetSubstituteSkin(slope);
  auto singleOffset = ZavCreateRiloShapeSingleThicknessFaceOpe(factory, data, block);
  singleOffset->AppendThicknessFaceInputData(top, 5);
  auto singleSplit = ZavCreateRiloShapeSingleSplitOpe(factory, data, block);
  // The blade stands at x = 30, and what stays is the part beyond it: 70 x 60 x 40 = 168000.
  singleSplit->AppendSplitInputData(blade, {ZavDynSplit_FirstSide});

  using Edit = std::unique_ptr<ZavRiloShapeOperator>;
  // Each edit is paired with the loader for its own kind of record and with a volume worked out by
  // hand. The rod of radius 10 goes right through, so the boolean takes away 100 x 40 x pi =
  // 12566.371. Making block and blade compatible takes nothing away, hence the full 240000.
  const struct {
    const char* name;
    Edit edit;
    std::function<Edit(ZavMathStream&)> load;
    double volume;
  } cases[] = {
      {"offset", std::move(offset), [](auto& in) { return ZavLoadRiloShapeThicknessFace(in); }, 90 * 60 * 45},
      {"shell", std::move(shell), [](auto& in) { return ZavLoadRiloShapeThicknessFace(in); }, 54996},
      {"draft", std::move(draft), [](auto& in) { return ZavLoadRiloShapeDraftFace(in); }, 235183.936},
      {"drafts", std::move(drafts), [](auto& in) { return ZavLoadRiloShapeDraftFace(in); }, 235183.936},
      {"replace", std::move(replace), [](auto& in) { return ZavLoadRiloShapeReplaceFace(in); }, 330000},
      {"split", ZavCreateRiloShapeSplitOpe(factory, data, block, blade, ZavDynSplit_FirstSide),
       [](auto& in) { return ZavLoadRiloShapeSplit(in); }, 168000},
      {"boolean", ZavCreateRiloShapeSingleBooleanOpe(factory, data, block, rod, ZavClashSolver_Difference),
       [](auto& in) { return ZavLoadRiloShapeSingleBoolean(in); }, 227433.629},
      {"compatible", ZavCreateRiloShapeSingleCompatibleOpe(factory, data, {block, blade}),
       [](auto& in) { return ZavLoadRiloShapeSingleCompatible(in); }, 240000},
      {"single offset", std::move(singleOffset), [](auto& in) { return ZavLoadRiloShapeSingleThicknessFace(in); },
       270000},
      {"single split", std::move(singleSplit), [](auto& in) { return ZavLoadRiloShapeSingleSplit(in); }, 168000},
  };
  for (const auto& [name, edit, load, volume] : cases) {
    SCOPED_TRACE(name);
    // The input is recorded twice, before the edit has run and after. A run must not change what
    // the edit writes about its input, or the second record would give another body.
    for (const bool afterRun : {false, true}) {
      ZavMathStream record;
      edit->WriteInput(record);
      RecordToRead stream(record);
      const Edit loaded = load(stream);
      ASSERT_TRUE(loaded);
      // The loaded edit goes first, so in the first round it works before the original has ever
      // run.
      for (ZavRiloShapeOperator* each : {loaded.get(), edit.get()}) {
        // The original has had its run in the first round; in the second only the loaded one is of
        // interest.
        if (each == edit.get() && afterRun) continue;
        ASSERT_EQ(each->Run(), 0);
        EXPECT_NEAR(Volume(each->GetResult()), volume, 0.01);
      }
    }
  }
}

// Those that the fields of their records have no place for.
TEST(RecordedFaceEdits, KeepTheirOptions) {
  Scene scene;
  // The cube has a volume of 1000 and stands 40 away from the block, so its copies add to the
  // volume without touching anything.
  ZavBody *block = scene.Block(100, 60, 40), *cube = scene.Block({-50, 0, 0}, {-40, 10, 10});
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-10, -10, -10}, {110, 70, 50})));
  ZavGeoFactory* factory = &scene.factory;
  const ZavTopData* data = &scene.topData;
  auto draft = ZavCreateRiloShapeDraftFaceOpe(factory, data, block, {FaceAt(block, {100, 30, 20})}, 0.1);
  draft->SetNeutral({FaceAt(block, {50, 30, 0})});
  // The plane y = 30 stops the draft halfway along the side. The wedge is then 30 long instead of
  // 60, and if the limit were lost in the record the volume would fall by twice as much.
  draft->AddLimiting(ZavBodyOf(scene.factory, PlaneThrough({{0, 30, 0}, {0, 1, 0}}, around)), 1, false);
  // The two copies of the cube add 1000 each, which makes 242000. The cube that they are copied
  // from does not count.
  const struct {
    std::unique_ptr<ZavRiloShapeOperator> edit;
    double volume;
  } cases[] = {
      {std::move(draft), 240000 - 30 * 40 * 40 * std::tan(0.1) / 2},
      {ZavCreateRiloShapeSingleTransformFaceOpe(factory, data, cube, block, {By(-20, 0), By(-40, 0)}, {1, 2}, 3),
       242000},
  };
  for (const auto& [edit, volume] : cases) {
    ZavMathStream record;
    // Saved before the edit has run, so the replay can rest on nothing but what was set.
    ASSERT_TRUE(ZavSaveHoxReplay(*edit, record));
    ZavMathStream in(record.GetBytes());
    const auto again = ZavRebindOnLoadHoxReplay(in);
    // Both have to be of one pointer type to stand in the same braced list, hence the cast. The
    // replay stays in hand during the loop because the definition is reached through it.
    for (ZavTopOperator* each : {again->GetReplayDefinition(), static_cast<ZavTopOperator*>(edit.get())}) {
      ASSERT_EQ(each->Run(), 0);
      EXPECT_NEAR(Volume(each->GetResult()), volume, 0.01);
    }
  }
}

// Not the rounds that joined them in the run.
TEST(RecordedFaceEdits, HoldTheFacesThatWereGiven) {
  Scene scene;
  ZavBody* block = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5);
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-10, -10, -10}, {110, 70, 60})));
  // The side moves from x = 100 to x = 110 while the top is replaced by the plane z = 45, with a
  // round of radius 5 running along the top's front edge.
  const auto op = ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, block,
                                                           {FaceAt(block, {100, 30, 20})}, By(10, 0));
  op->AppendSkinResult({FaceAt(block, {50, 30, 40})},
                       ZavBodyOf(scene.factory, PlaneThrough({{0, 0, 45}, {0, 0, 1}}, around)));
  op->SetNbDuplicatedInstances(0, true);
  // The run comes before the saving here, since it is the run that brings the rounds in. A record
  // that took them for given faces would ask for a different edit.
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  ZavMathStream record;
  ASSERT_TRUE(ZavSaveHoxReplay(*op, record));
  ZavMathStream in(record.GetBytes());
  const auto again = ZavRebindOnLoadHoxReplay(in);
  ASSERT_EQ(again->GetReplayDefinition()->Run(), 0);
  // Measured against the original's result rather than a number: what counts is that both edits do
  // the same.
  EXPECT_NEAR(Volume(again->GetReplayDefinition()->GetResult()), Volume(op->GetResult()), 0.01);
}
