// A caller may stop a live edit at every checkpoint that it passes.

#include <gtest/gtest.h>

#include <functional>
#include <numbers>
#include <set>

#include "Recognised.h"
#include "Solids.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavfynContext.h"

namespace {

using Key = ZavManifoldParameter::Key;
using Edit = std::unique_ptr<ZavRiloShapeOperator>;

// Stops edits at each checkpoint they pass and checks that this leaves no stray bodies and no
// half-finished results. An undisturbed run first records the checkpoints through the interrupt
// callback. Fresh copies of the edit are then stopped at one checkpoint after another, with and
// without leave to return less than all, and the number of bodies in the factory is compared. A
// second test stops a change of a pattern at once and looks at its preview.
class InterruptedEdits : public testing::Test {
 protected:
  // Leads to the context that the operator itself runs with, so a callback set here takes part in
  // its next run.
  static ZavfynPersistentContext& ContextOf(const Edit& edit) {
    return *edit->GetPersistentOperatorImpl()->GetPersistentContext();
  }
  // Counts what the factory holds. A body that a stopped run left behind shows up as a difference.
  int BodyCount() const {
    ZavListPtr<ZavBody> bodies;
    scene.factory.GetBodies(bodies);
    return bodies.Size();
  }

  ZavBody* FeaturesOf(ZavBody* body) {
    const auto op =
        ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, body, ZavDRepBehavior::DirectEditing);
    EXPECT_EQ(op->Run(), 0);
    return op->GetResult();
  }
  // Prepares an editor with the new value but does not run it. The body has to come from
  // FeaturesOf, since the feature is looked up through the face at the point.
  Edit NewValue(ZavBody* body, const ZavMathPoint& at, int key, double value) {
    auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
    EXPECT_EQ(editor->RetrieveManifoldUpdaters({body->GetLiveBody()->GetCellManifold(FaceAt(body, at))}), S_OK);
    ZavListPtrZavManifoldParameter parameters;
    editor->GetManifoldParameters(parameters);
    for (ZavManifoldParameter* each : parameters)
      if (each->GetKey() == key) each->GetAsValue()->SetValue(value);
    return editor;
  }

  Scene scene;
};

}  // namespace

TEST_F(InterruptedEdits, LeaveNoHalfEditedBody) {
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* round = scene.Filleted(block, {{50, 0, 40}}, 5);
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}});
  ZavBody* framed = scene.Filleted(scene.Drilled(block, {{30, 30, 8}}), {{100, 0, 20}, {50, 0, 40}, {50, 60, 40}}, 4);
  ZavBody* known = FeaturesOf(round);
  ZavBody* drilled = FeaturesOf(plate);
  const struct {
    const char* name;
    // A function rather than an edit, because each stop needs an operator that has not run yet.
    std::function<Edit()> make;
    // Volume of the finished edit. The erased hole, for one, leaves 60000 - 250 * pi = 59214.602,
    // and a hole of radius 6 beside one of 5 leaves 60000 - (360 + 250) * pi = 58083.628.
    double volume;
    bool hasQuickWay = false;  // gives something wherever it is stopped, to a caller who takes less than all
  } cases[] = {{"move beside a fillet",
                [&] {
                  return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, round,
                                                            ZavListPtrZavFace{FaceAt(round, {50, 0, 10})}, By(0, -10));
                },
                279463.495, true},
               {"draft beside fillets",
                [&] {
                  auto draft =
                      ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, framed,
                                                     {FaceAt(framed, {50, 0, 10})}, 5 * std::numbers::pi / 180);
                  draft->SetNeutral({FaceAt(framed, {50, 30, 0})});
                  return draft;
                },
                224203.146, true},
               {"erased hole",
                [&] {
                  // The wall of a hole consists of two faces, and both have to be selected.
                  return ZavCreateRiloShapeEraseFaceOpe(
                      &scene.factory, &scene.topData, plate,
                      ZavListPtrZavFace{FaceAt(plate, {25, 35, 5}), FaceAt(plate, {25, 25, 5})});
                },
                59214.602},
               {"chamfer",
                [&] {
                  return ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, block,
                                                      ZavListPtrZavEdge{EdgeNear(block, {50, 0, 40})}, {},
                                                      ZavDynChamfer_TwoLengths, 5, 5);
                },
                238750},
               {"radius of a fillet",
                [&] {
                  return NewValue(known, {50, 1.4, 38.6}, Key::FilletRadius, 8);
                },
                238626.548},
               {"radius of a hole",
                [&] {
                  return NewValue(drilled, {30, 30, 5}, Key::CylinderRadius, 6);
                },
                58083.628}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const auto make = [&] {
      Edit edit = it.make();
      edit->SetDRepBehavior(&scene.behavior);
      return edit;
    };
    std::set<int> passed;
    {
      const Edit edit = make();
      // Never stops the run, but notes each checkpoint for the loop below.
      ContextOf(edit).SetInterruptCallback([&](int checkpoint) {
        if (checkpoint >= 0) passed.insert(checkpoint);  // else a search that took long
        return false;
      });
      ASSERT_EQ(edit->Run(), 0);
      EXPECT_NEAR(Volume(edit->GetResult()), it.volume, 0.01);
      // The inputs are used again by later edits, but results have to go, or the counts of bodies
      // would not match.
      scene.factory.Remove(edit->GetResult());
    }
    // With few or no checkpoints the loop below would pass without testing much.
    EXPECT_GE(passed.size(), 6u);
    for (const int stop : passed) {
      SCOPED_TRACE(stop);
      const int before = BodyCount();
      // The second round accepts less than the whole edit and afterwards runs the same operator to
      // its end.
      for (const bool again : {false, true}) {
        ZavRiloShapeRunOptions options;
        options.SetBestResultAsked(again);
        const Edit edit = make();
        edit->SetRunOptions(&options);
        ContextOf(edit).SetInterruptCallback([=](int checkpoint) { return checkpoint == stop; });
        const bool done = edit->Run() == 0;
        // A stopped run may fail, except where a quick way exists and the caller accepts its
        // result.
        EXPECT_TRUE(done || !again || !it.hasQuickWay);
        ZavBody* result = edit->GetResult();
        EXPECT_EQ(done, result != nullptr);
        if (result) {
          EXPECT_TRUE(IsValid(result));
          // Without that leave, a run that succeeds in spite of the stop has to have done the
          // whole edit.
          if (!again) {
            EXPECT_NEAR(Volume(result), it.volume, 0.01) << "less than all is only for callers who take it";
          }
          scene.factory.Remove(result);
        }
        if (!again) continue;
        // The same operator finishes the edit when nobody stops it.
        ContextOf(edit).SetInterruptCallback({});
        // The best result is still asked for here, but a last run that nobody stops has to give
        // the full volume.
        options.SetLastRun(true);
        ASSERT_EQ(edit->Run(), 0);
        EXPECT_NEAR(Volume(edit->GetResult()), it.volume, 0.01);
        scene.factory.Remove(edit->GetResult());
      }
      // Holds for failed and finished runs alike, as each result was removed above.
      EXPECT_EQ(BodyCount(), before);
    }
  }
}

// Of a pattern that gets another number of instances, these are all that a stopped preview has to show.
TEST_F(InterruptedEdits, ShowWhereInstancesWillBe) {
  ZavBody* row = scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}, {50, 30, 5}, {80, 30, 5}});
  row = Recognised(scene, row);
  ASSERT_NE(row, nullptr);
  auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, row);
  editor->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(editor->RetrieveManifoldUpdaters({row->GetLiveBody()->GetCellManifold(FaceAt(row, {25, 30, 5}))}), S_OK);
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  for (ZavManifoldParameter* each : parameters)
    if (each->GetKey() == Key::PatternCount) each->GetAs<ZavManifoldIntValue>()->SetValue(2);
  ZavRiloShapeRunOptions options;
  options.SetBestResultAsked(true);
  editor->SetRunOptions(&options);
  // Asks to stop at the very first call, and the run still has to succeed with a preview.
  editor->GetPersistentOperatorImpl()->GetPersistentContext()->SetInterruptCallback([](int) { return true; });
  ASSERT_EQ(editor->Run(), 0);
  // Two instances with two half walls each, and no face of the plate around them.
  EXPECT_EQ(FaceCount(editor->GetResult()), 4);
  // Points on the walls of the holes at x = 20 and x = 50, each 5 from its axis. These are the two
  // instances that remain of three.
  for (const double x : {25, 55}) EXPECT_LE(FaceAt(editor->GetResult(), {x, 30, 5})->Locate({x, 30, 5}), 0) << x;
}
