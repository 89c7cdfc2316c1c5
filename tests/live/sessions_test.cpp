// Edits among several bodies that are open at the same time.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDynChamferRibbon.h"
#include "ZavHoxReplay.h"
#include "ZavLiveBodyValidityServices.h"
#include "ZavManifoldEditor.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeCircularShapeOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynContext.h"

namespace {

using Edit = std::unique_ptr<ZavRiloShapeModifyFaceOperator>;

// Fixture with a fresh scene for each test. The two plates are mirror images in the plane x = 50,
// so an edit that is carried across it changes both volumes by the same amount, and the tests can
// measure either result against Volume(left).
class Session : public testing::Test {
 protected:
  // Two plates, each with a hole and a rounded edge, beside a plane of symmetry.
  ZavBody* Plate(double x) {
    // The hole goes through the middle with radius 5, so a point such as {25, 30, 5} lies on the
    // wall of the left one: 20 + 5 = 25. Tests pick the hole by that point.
    ZavBody* plate = scene.Drilled(scene.Block({x, 0, 0}, {x + 40, 60, 10}), {{x + 20, 30, 5}});
    // The rounded edge is the outer one, at x = 0 on the left plate and at x = 100 on the right.
    // Were it on the same side of both, the plates would no longer mirror each other.
    return scene.Filleted(plate, {{x < 50 ? 0. : 100., 30, 10}}, 2);
  }
  // Its left side goes out by 10.
  Edit Widened(ZavBody* plate) {
    // The pick at z = 4 stays below the rounding, which takes up z = 8 to 10. The side measures 60
    // by 10, so going out by 10 adds 6000 to the volume.
    auto edit = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, plate,
                                                   ZavListPtrZavFace{FaceAt(plate, {0, 30, 4})}, By(-10, 0));
    edit->SetDRepBehavior(&scene.behavior);
    return edit;
  }
  // Has to stay ahead of the plates: members are initialized in the order of declaration, and
  // Plate() builds with the scene.
  Scene scene;
  ZavBody *left = Plate(0), *right = Plate(60);
};

}  // namespace

// Only faces of the left plate are picked. The right one is merely named as open, and has to come
// out changed by the same volume because it is the left one's image in the plane.
TEST_F(Session, WhatHappensToOneBodyHappensToItsLikeBeyondAPlaneOfSymmetry) {
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  const auto move = [&](const ZavMathPoint& face, const ZavMathVector& way) -> Edit {
    return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, left,
                                              ZavListPtrZavFace{FaceAt(left, face)}, ZavMathTransformation(way));
  };
  const struct {
    const char* name;
    std::function<Edit()> make;
    // Expected change of volume for each of the two bodies. The side adds 10 * 60 * 10 = 6000, a
    // moved hole leaves the volume as it was, a filled hole gives back 25 * pi * 10 = 785.398, and
    // the chamfer takes 2 * 2 / 2 * 60 = 120 away.
    double change;
    bool recordsSession = true;  // records of ribbons know the body that they are on alone
  } cases[] = {
      {"moved side",
       [&] {
         return move({0, 30, 4}, {-10, 0, 0});
       },
       6000},
      {"moved hole",
       [&] {
         return move({25, 30, 5}, {2, 3, 0});
       },
       0},
      {"erased hole",
       [&]() -> Edit {
         // Two points on opposite sides of the same hole, at 20 + 5 and 20 - 5, so that the whole
         // wall is selected even if it consists of two faces.
         return ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, left,
                                               ZavListPtrZavFace{FaceAt(left, {25, 30, 5}), FaceAt(left, {15, 30, 5})});
       },
       785.398},
      {"chamfer",
       [&]() -> Edit {
         // This is the inner upper edge at x = 40, which the fixture leaves sharp.
         return ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, left,
                                             ZavListPtrZavEdge{EdgeNear(left, {40, 30, 10})}, {},
                                             ZavDynChamfer_TwoLengths, 2, 2);
       },
       -120, false},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    const Edit edit = each.make();
    edit->SetDRepBehavior(&scene.behavior);
    edit->SetWumBaseServices(&services);
    edit->SetBodiesInSession({left, right});
    // Shared by the live edit and the replayed one, hence the general operator type and the cast.
    // An ASSERT in here leaves only the lambda, so a caller that must not go on has to check for
    // fatal failures itself.
    const auto run = [&](ZavTopOperator* op, ZavListPtrZavBody& results) {
      ASSERT_EQ(op->Run(), 0);
      static_cast<ZavRiloShapeModifyFaceOperator*>(op)->GetBodyResults(results);
      ASSERT_EQ(results.Size(), 2);
      for (ZavBody* result : results) {
        EXPECT_TRUE(IsValid(result));
        EXPECT_NEAR(Volume(result), Volume(left) + each.change, 0.01);
      }
    };
    // The second run has to give the same volumes as the first. If it started from the first one's
    // results, the moved side would add 12000 instead of 6000.
    for (int again = 0; again < 2; ++again) {
      ZavListPtrZavBody results;
      ASSERT_NO_FATAL_FAILURE(run(edit.get(), results));
      ZavListPtrZavGeometry images;
      // The journal has to lead from the untouched right plate to its edited successor. Lists
      // count from 1, so results[2] is the second and last result: the picked body comes first,
      // its image after it.
      edit->GetBodyJournal()->FindLasts(right, images);
      EXPECT_EQ(images, ZavListPtrZavGeometry{results[2]});
    }
    if (!each.recordsSession) continue;
    ZavMathStream record;
    ASSERT_TRUE(ZavSaveHoxReplay(*edit, record));
    // A new stream over the saved bytes, so that reading starts at their beginning.
    ZavMathStream read(record.GetBytes());
    ZavListPtrZavBody replayed;
    const auto replay = ZavRebindOnLoadHoxReplay(read);
    run(replay->GetReplayDefinition(), replayed);
    // GetResult() holds the bodies together, so a body that was recorded and then also found again
    // as an image would show up as extra volume.
    EXPECT_NEAR(Volume(replay->GetReplayDefinition()->GetResult()), Volume(edit->GetResult()), 0.01)
        << "no body comes twice";
  }
}

// Each plate has two holes beside the plane; one of them is picked on each.
TEST_F(Session, ImagesGoOnEachBodyThatIsEditedWhateverElseIsOpen) {
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  // The holes at x = 30 and x = 70 are images of each other. A full plate has 100 * 20 * 10 =
  // 20000, and a hole left behind would make it 785.398 less.
  const auto plateAt = [&](double y) {
    return scene.Drilled(scene.Block({0, y, 0}, {100, y + 20, 10}), {{30, y + 10, 5}, {70, y + 10, 5}});
  };
  ZavBody *first = plateAt(0), *second = plateAt(30);
  const auto erase =
      ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, first, {FaceAt(first, {35, 10, 5})});
  erase->AddSelectedCellsFromBody({FaceAt(second, {35, 40, 5})}, second);
  erase->SetWumBaseServices(&services);
  ASSERT_EQ(erase->Run(), 0);
  ZavListPtrZavBody results;
  erase->GetBodyResults(results);
  ASSERT_EQ(results.Size(), 2);
  for (const ZavBody* result : results) EXPECT_NEAR(Volume(result), 20000, 0.01);
}

// Else one hole alone would change there.
TEST_F(Session, PatternsGoAlongBeyondAPlaneOfSymmetryWhereNobodyHasAskedForThem) {
  ZavBody* const row = scene.Drilled(scene.Block({0, 0, 0}, {40, 60, 10}), {{20, 15, 5}, {20, 30, 5}, {20, 45, 5}});
  ZavBody* const plain = scene.Drilled(scene.Block({60, 0, 0}, {100, 60, 10}), {{80, 15, 5}, {80, 30, 5}, {80, 45, 5}});
  // Only this row is searched for patterns. Its like beyond the plane stays plain, so the edit has
  // to find out there by itself that the three holes belong together.
  const auto know = ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, row, ZavDRepBehavior::Patterns);
  ASSERT_EQ(know->Run(), 0);
  ZavBody* const known = know->GetResult();
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  for (const int application : {ZavDRepBehavior::General, ZavDRepBehavior::DirectEditing}) {
    SCOPED_TRACE(application);
    // The edit gets a pointer to this, so it is declared first and outlives the edit.
    ZavDRepBehavior behavior(nullptr, application);
    const auto edit = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, known,
                                                         ZavListPtrZavFace{FaceAt(known, {25, 30, 5})}, 1);
    edit->SetDRepBehavior(&behavior);
    edit->SetWumBaseServices(&services);
    edit->SetBodiesInSession({known, plain});
    ASSERT_EQ(edit->Run(), 0);
    ZavListPtrZavBody results;
    edit->GetBodyResults(results);
    ASSERT_EQ(results.Size(), 2);
    // The offset of 1 narrows the holes from radius 5 to 4, which leaves 16 * pi * 10 = 502.655
    // for each. All three must follow the middle one that was picked, on both bodies.
    for (const ZavBody* result : results) EXPECT_NEAR(Volume(result), 24000 - 3 * 502.655, 0.01);
  }
}

// Whether the plane and the other body were named before the values were found or after, and whether the program keeps
// a value or asks for it anew.
TEST_F(Session, ValuesReachABodyBeyondAPlaneOfSymmetry) {
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  for (const bool early : {true, false}) {
    SCOPED_TRACE(early);
    const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, left);
    editor->SetDRepBehavior(&scene.behavior);
    // Called at one of two moments: before the values are retrieved, or after the caller already
    // holds one. Both must lead to the same results.
    const auto nameTheOther = [&] {
      editor->SetWumBaseServices(&services);
      editor->SetBodiesInSession({left, right});
    };
    if (early) nameTheOther();
    ASSERT_EQ(editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(left, {25, 30, 5})}), S_OK);
    // The pointer that is returned outlives the local list, so the value has to belong to
    // something other than that list.
    const auto findRadius = [&] {
      ZavListPtrZavManifoldParameter values;
      editor->GetManifoldParameters(values);
      const auto radius = std::ranges::find_if(
          values, [](const auto* each) { return each->GetKey() == ZavManifoldParameter::CylinderRadius; });
      return radius == values.end() ? nullptr : (*radius)->GetAsValue();
    };
    ZavManifoldValue* const kept = findRadius();
    ASSERT_TRUE(kept);
    if (!early) nameTheOther();
    // 6 and 7 go through the pointer that was kept from the start, 4 and 3 through one that is
    // looked up anew. Volumes are compared with the original plate of radius 5 after each run: 6
    // takes 10 * pi * (36 - 25) = 345.6 away, 3 adds 10 * pi * (25 - 9) = 502.7. A run that built
    // on the one before would miss them.
    for (const double value : {6, 7, 4, 3}) {
      (value > 5 ? kept : findRadius())->SetValue(value);
      ASSERT_EQ(editor->Run(), 0);
      ZavListPtrZavBody results;
      editor->GetBodyResults(results);
      ASSERT_EQ(results.Size(), 2);
      for (const ZavBody* result : results)
        EXPECT_NEAR(Volume(result), Volume(left) - 10 * std::numbers::pi * (value * value - 25), 0.01);
    }
  }
}

// Each replay describes the plain body beyond the plane again.
TEST_F(Session, RecordsOfValuesKeepTheirSizeWhenTheyAreReplayed) {
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, left);
  editor->SetDRepBehavior(&scene.behavior);
  editor->SetWumBaseServices(&services);
  editor->SetBodiesInSession({left, right});
  ASSERT_EQ(editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(left, {25, 30, 5})}), S_OK);
  ZavListPtrZavManifoldParameter values;
  editor->GetManifoldParameters(values);
  // The value is set but the editor isn't run before it is saved, so the record must carry the 6
  // by itself.
  for (ZavManifoldParameter* value : values)
    if (value->GetKey() == ZavManifoldParameter::CylinderRadius) value->GetAsValue()->SetValue(6);
  ZavMathStream first;
  ASSERT_TRUE(ZavSaveHoxReplay(*editor, first));
  std::string record = first.GetBytes();
  // The second round reads what the first one saved, so anything that a replay adds to its record
  // would pile up and change the size.
  for (int replays = 0; replays < 2; ++replays) {
    ZavMathStream read(record), again;
    const auto replay = ZavRebindOnLoadHoxReplay(read);
    ASSERT_TRUE(replay && replay->GetReplayDefinition());
    // The reference is good only as long as replay lives. The cast relies on the record having
    // been saved from a manifold editor.
    auto& replayed = static_cast<ZavManifoldEditor&>(*replay->GetReplayDefinition());
    // Saved before the run, so the sizes compare what was loaded and not what a run leaves behind.
    ASSERT_TRUE(ZavSaveHoxReplay(replayed, again));
    EXPECT_EQ(again.GetBytes().size(), record.size());
    record = again.GetBytes();
    ASSERT_EQ(replayed.Run(), 0);
    ZavListPtrZavBody results;
    replayed.GetBodyResults(results);
    ASSERT_EQ(results.Size(), 2);
    for (const ZavBody* result : results)
      EXPECT_NEAR(Volume(result), Volume(left) - 10 * std::numbers::pi * (36 - 25), 0.01);
    // The common result is the sum of both bodies; one that came twice would make it larger.
    EXPECT_NEAR(Volume(replayed.GetResult()), Volume(results[1]) + Volume(results[2]), 0.01);
  }
}

// A body with known patterns and a plain block are edited together, and the common result is
// edited further. Picking one hole must still narrow all three.
TEST_F(Session, PatternsOutliveThatTheirBodyIsPutTogetherWithAPlainOne) {
  ZavBody* const holes = scene.Drilled(scene.Block(160, 60, 10), {{20, 30, 5}, {60, 30, 5}, {100, 30, 5}});
  const auto look =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, holes, ZavDRepBehavior::Patterns);
  ASSERT_EQ(look->Run(), 0);
  ZavBody *const plate = look->GetResult(), *const block = scene.Block({0, 100, 0}, {10, 110, 10});
  const auto longer = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, plate,
                                                         {FaceAt(plate, {160, 30, 5})}, By(10, 0));
  // The block's side goes out by 10 as well, so it grows from 1000 to 2000 while the plate becomes
  // 170 long. Taking GetResult() afterwards gives both as one body.
  longer->AddSelectedCellsFromBody({FaceAt(block, {10, 105, 5})}, block);
  ASSERT_EQ(longer->Run(), 0);
  ZavBody* const both = longer->GetResult();
  const auto narrower =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, both, {FaceAt(both, {25, 30, 5})}, 1);
  ASSERT_EQ(narrower->Run(), 0);
  // 102000 for the plate and 2000 for the block, less three holes of radius 4, each 16 * pi * 10.
  // Had the pattern been lost, two holes would still have radius 5.
  EXPECT_NEAR(Volume(narrower->GetResult()), 170 * 600 + 2000 - 3 * 160 * std::numbers::pi, 0.01);
}

// The second block must reach the mirrored skin, not the skin itself. That is tried with both
// operators that can take a face up to a skin.
TEST_F(Session, FacesBeyondAPlaneOfSymmetryGoUpToAnImageOfTheSkin) {
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  ZavBody *const block = scene.Block({0, 0, 0}, {40, 60, 10}), *const other = scene.Block({60, 0, 0}, {100, 60, 10});
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-90, -90, -90}, {190, 190, 190})));
  // The slope makes the image differ from the skin. The plane is 15 high over the middle of the
  // first block, and so is its image over the second, which gives 40 * 60 * 15. The skin itself
  // would be only 15 - 0.1 * 60 = 9 high there and give 21600.
  ZavBody* const roof = ZavBodyOf(scene.factory, PlaneThrough({{20, 30, 15}, {0.1, 0, 1}}, around));
  const ZavListPtrZavFace top{FaceAt(block, {20, 30, 10})};
  // The thickness of 1 must give way to the skin; if it counted, the block would end at 26400.
  auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, block, top, 1);
  offset->SetUpToSurface(roof);
  // The transformation is the identity, so the skin alone says where the face goes.
  auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block, top, ZavMathTransformation());
  move->AppendSkinResult(top, roof);
  // Elements of the braced list are const and an Edit can't be copied, so the loop takes
  // references. Both operators have been moved from after this.
  for (const Edit& edit : {Edit(std::move(offset)), Edit(std::move(move))}) {
    edit->SetDRepBehavior(&scene.behavior);
    edit->SetWumBaseServices(&services);
    edit->SetBodiesInSession({block, other});
    ASSERT_EQ(edit->Run(), 0);
    ZavListPtrZavBody results;
    edit->GetBodyResults(results);
    ASSERT_EQ(results.Size(), 2);
    for (const ZavBody* result : results) EXPECT_NEAR(Volume(result), 40 * 60 * 15, 0.01);
  }
}

TEST_F(Session, WhatIsAskedForAfterAPreviewCounts) {
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  const Edit edit = Widened(left);
  // EXPECT and not ASSERT, since a fatal check can't return from a lambda that yields a value.
  // Rounding allows the lists to be compared exactly.
  const auto volumes = [&] {
    EXPECT_EQ(edit->Run(), 0);
    ZavListPtrZavBody results;
    edit->GetBodyResults(results);
    std::vector<double> grown;
    for (const ZavBody* result : results) grown.push_back(std::round(Volume(result) - Volume(left)));
    return grown;
  };
  EXPECT_EQ(volumes(), std::vector<double>{6000});
  // The same edit has already run for one body; naming the plane and the other plate now must make
  // the next run include it.
  edit->SetWumBaseServices(&services);
  edit->SetBodiesInSession({left, right});
  EXPECT_EQ(volumes(), (std::vector<double>{6000, 6000}));
}

// Images beyond a plane of symmetry and faces of a further body get what was asked for last.
TEST_F(Session, ImagesAndFurtherBodiesForgetWhatAPreviewDid) {
  ZavBody *block = scene.Block(40, 30, 20), *further = scene.Block({100, 0, 0}, {140, 30, 20});
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({20, 0, 0}, {1, 0, 0}));
  const ZavListPtrZavFace side{FaceAt(block, {40, 15, 10})}, top{FaceAt(block, {20, 15, 20})};

  // The bottom is neutral, so a side that leans loses a wedge of 20 * 20 * tan(angle) / 2 * 30 =
  // 6000 * tan(angle). If the image kept the angle of the first run, it would lose only 6000 *
  // tan(0.02).
  const auto lean = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block, side, 0.02);
  lean->SetNeutral({FaceAt(block, {20, 15, 0})});
  lean->SetWumBaseServices(&services);
  ASSERT_EQ(lean->Run(), 0);
  lean->SetAngle(0.05);
  ASSERT_EQ(lean->Run(), 0);
  EXPECT_NEAR(Volume(lean->GetResult()), 24000 - 2 * 6000 * std::tan(0.05), 0.01) << "both sides lean by 0.05";

  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block, side, By(4, 0));
  move->SetWumBaseServices(&services);
  ASSERT_EQ(move->Run(), 0);
  // Each side that goes out by 4 adds 4 * 30 * 20 = 2400: 28800 with the image, 26400 without it.
  EXPECT_NEAR(Volume(move->GetResult()), 28800, 0.01);
  move->SetWumBaseServices(nullptr);
  ASSERT_EQ(move->Run(), 0);
  EXPECT_NEAR(Volume(move->GetResult()), 26400, 0.01) << "nothing is mirrored any more";

  const auto rod = [&](double x) { return scene.Cylinder(x, 15, 6, 18); };
  ZavBody* rods = scene.Joined(scene.Joined(scene.Block(60, 30, 10), rod(10)), rod(50));
  const auto cap =
      ZavCreateRiloShapeCircularShapeOpe(scene.factory, scene.topData, *rods, {FaceAt(rods, {10, 15, 18})}, 3, true);
  ZavWumBaseServices between;
  between.AppendMirrorPlane(ZavMathPlane({30, 0, 0}, {1, 0, 0}));
  cap->SetWumBaseServices(&between);
  ASSERT_EQ(cap->Run(), 0);
  // What both ends add together. The rods are alike and stand at x = 10 and x = 50, images in the
  // plane x = 30, so without the plane exactly half must remain.
  const double both = Volume(cap->GetResult()) - Volume(rods);
  cap->SetWumBaseServices(nullptr);
  ASSERT_EQ(cap->Run(), 0);
  EXPECT_NEAR(Volume(cap->GetResult()) - Volume(rods), both / 2, 0.01) << "one rod keeps its flat end";

  const auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, block, top);
  offset->AddSelectedCellsFromBody({FaceAt(further, {120, 15, 20})}, further);
  // Set after the further body was added, and still meant for both: each top rises by 5, so each
  // block grows from 24000 to 30000.
  offset->SetThicknessValue(5);
  ASSERT_EQ(offset->Run(), 0);
  EXPECT_NEAR(Volume(offset->GetResult()), 60000, 0.01) << "a value that comes after the selection counts for all";
}

TEST_F(Session, CallersLearnHowFarAnEditIs) {
  Edit edit = Widened(left);
  // The face of the right plate is selected outright, so two bodies are edited without any plane
  // of symmetry.
  edit->AddSelectedCellsFromBody({FaceAt(right, {60, 30, 4})}, right);
  std::vector<double> told;
  edit->GetPersistentOperatorImpl()->GetPersistentContext()->SetProgressCallback(
      [&](double percent) { told.push_back(percent); });
  // The second run must report from the start again, in rising order and up to 100. The report of
  // 20 is demanded only of the first run.
  for (int run = 1; run <= 2; ++run) {
    told.clear();
    ASSERT_EQ(edit->Run(), 0);
    ASSERT_GE(told.size(), 4u);
    EXPECT_TRUE(std::is_sorted(told.begin(), told.end()));
    EXPECT_TRUE(std::count(told.begin(), told.end(), 50)) << "one of two bodies is done";
    EXPECT_TRUE(run == 2 || std::count(told.begin(), told.end(), 20)) << "features of the first are off, or stay";
    EXPECT_EQ(told.back(), 100);
  }
}

TEST_F(Session, AStoppedEditLeavesNothingButItsResultsAndMarksThem) {
  const auto count = [&] {
    ZavListPtrZavBody bodies;
    scene.factory.GetBodies(bodies);
    return bodies.Size();
  };
  // Taken after the fixture has built its plates, so these are part of the number.
  const int before = count();
  Edit edit = Widened(left);
  edit->AddSelectedCellsFromBody({FaceAt(right, {60, 30, 4})}, right);
  ZavfynContext& context = *edit->GetPersistentOperatorImpl()->GetPersistentContext();
  int edited = 0;
  // The order of the conditions matters: edited goes up only at checkpoint 7000004, and the edit
  // is asked to stop when that comes up for the second time.
  context.SetInterruptCallback([&](int checkpoint) { return checkpoint == 7000004 && ++edited == 2; });
  // A stopped edit still returns 0. The caller learns of the stop from the interrupt level and
  // from the status of the results, which is nonzero on both, while their volumes are already the
  // full ones.
  ASSERT_EQ(edit->Run(), 0);
  EXPECT_EQ(edit->GetInterruptLevel(), ZavRiloShapeInterruptLevel_StepSkipped);
  ZavListPtrZavBody results;
  edit->GetBodyResults(results);
  ASSERT_EQ(results.Size(), 2);
  for (ZavBody* result : results) {
    EXPECT_NEAR(Volume(result), Volume(left) + 6000, 0.01);
    EXPECT_NE(ZavLiveBodyValidityServices::GetStatus(result), 0);
  }
  // Replaces the stopped edit, whose results have to live on without it.
  edit = Widened(results[1]);
  ASSERT_EQ(edit->Run(), 0);
  EXPECT_EQ(ZavLiveBodyValidityServices::GetStatus(results[1]), 0) << "who goes on with it has accepted it";
  results.Append(edit->GetResult());
  // The edit goes first, then the results are removed one by one. Whatever else the two edits made
  // must be gone by then, or the count would be higher than before.
  edit.reset();
  for (ZavBody* result : results) scene.factory.Remove(result);
  EXPECT_EQ(count(), before);
}
