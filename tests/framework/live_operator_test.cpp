/*
 * Checks how an operator that is run again and again deals with interruption, previews and
 * recorded input. The fixture puts a small drilling implementation behind an operator front and
 * keeps a reference to it, so a test can change the radius or the interrupt level between runs and
 * count the computations. Control goes from Run on the front to RunPersistentOperator, which makes
 * the drilled body and its journal, and results are read back through the front.
 */
#include <gtest/gtest.h>

#include <numbers>
#include <optional>

#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeOperator.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavfynLiveContext.h"

namespace {

// The smallest live operator: drills a hole of the radius that the test sets.
class DrillImpl : public ZavRiloShapeExtTopOperator {
 public:
  DrillImpl(Scene& scene, ZavBody* body)
      : ZavRiloShapeExtTopOperator(&scene.factory, ZavListPtrZavBody{body}, &scene.configuration), _Scene(scene) {}

  int RunPersistentOperator() override {
    ++computed;
    // The level is set before the body is made, and the method still hands over a result and
    // returns 0; what Run returns then depends on the level.
    if (stopAt) SetInterruptLevel(*stopAt);
    ZavBody* drilled = _Scene.Drilled(GetInputBodyWithCheck(), {{50, 30, radius}});
    ZavHoxJournalList journal;
    journal.Report(ZavJournal_Modification, {FaceAt(GetInputBody(), {5, 5, 40})}, {FaceAt(drilled, {5, 5, 40})});
    SetPersistentBodyResultAndLastJournalResult(
        GetPersistentCellInfra()->CreatePersistentBodyFromJournal(drilled, GetInputPersistentBodies(), &journal),
        &journal, true);
    return 0;
  }
  void GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>&) override {}
  // The radius follows the base class's input, so two records differ even when nothing but the
  // radius was changed.
  void WriteInput(ZavMathStream& stream) override {
    ZavRiloShapeExtTopOperator::WriteInput(stream);
    stream.WriteDouble(radius, "Radius");
  }

  double radius = 8;
  int computed = 0;
  std::optional<ZavRiloShapeInterruptLevel> stopAt;

 private:
  Scene& _Scene;
};

class LiveOperator : public testing::Test {
 protected:
  Scene scene;
  // Members are initialised in this order: the implementation needs the scene, and drill must be
  // bound before op takes the pointer over and leaves made empty.
  std::unique_ptr<DrillImpl> made = std::make_unique<DrillImpl>(scene, scene.Block(100, 60, 40));
  DrillImpl& drill = *made;
  ZavRiloShapeOperator op{&scene.factory, scene.topData, std::move(made)};
};

}  // namespace

TEST_F(LiveOperator, TheHighestInterruptLevelOfARunStays) {
  drill.SetInterruptLevel(ZavRiloShapeInterruptLevel_AllMovingFaces);
  drill.SetInterruptLevel(ZavRiloShapeInterruptLevel_NotChecked);
  EXPECT_EQ(op.GetInterruptLevel(), ZavRiloShapeInterruptLevel_AllMovingFaces);
  EXPECT_TRUE(drill.GetPersistentCellInfra()->GetInvalidBodyDetected());

  drill.SetInterruptLevel(ZavRiloShapeInterruptLevel_None, true);
  ZavHoxOutput text;
  drill.DumpInterruptLevel(text);
  EXPECT_EQ(text.GetText(), "  _InterruptLevel = No interrruption\n");
}

TEST_F(LiveOperator, ARunWithoutBestResultIsReported) {
  drill.stopAt = ZavRiloShapeInterruptLevel_NoBestResult;
  EXPECT_EQ(op.Run(), 1);
  EXPECT_EQ(op.GetInterruptLevel(), ZavRiloShapeInterruptLevel_NoBestResult);
  drill.stopAt.reset();
  EXPECT_EQ(op.Run(), 0) << "the next run starts afresh";
}

TEST_F(LiveOperator, ALastRunTakesOverTheCompletePreviewOfTheSameValues) {
  ZavRiloShapeRunOptions options;
  op.SetRunOptions(&options);
  ASSERT_EQ(op.Run(), 0);
  ZavBody* const preview = op.GetResult();
  ZavListPtrZavGeometry before, after;
  scene.journal.FindAllLastGeometry(before);
  // The operator keeps the address of the options, so this change reaches the next run without a
  // second SetRunOptions.
  options.SetLastRun(true);
  ASSERT_EQ(op.Run(), 0);
  EXPECT_EQ(drill.computed, 1);
  EXPECT_EQ(op.GetResult(), preview);
  // The block holds 100 * 60 * 40 = 240000, and the hole of radius 8 takes pi * 64 * 40 =
  // 8042.4772 of it.
  EXPECT_NEAR(Volume(preview), 231957.5228, 0.01);
  scene.journal.FindAllLastGeometry(after);
  EXPECT_EQ(after, ZavListPtrZavGeometry{FaceAt(preview, {5, 5, 40})});
  EXPECT_EQ(after, before) << "the journal tells of it once";

  options.SetLastRun(false);
  ASSERT_EQ(op.Run(), 0);
  drill.radius = 10;  // the mouse went on
  options.SetLastRun(true);
  ASSERT_EQ(op.Run(), 0);
  // One computation from before, one for the preview with radius 8 and one for the last run, whose
  // radius 10 no longer fits that preview.
  EXPECT_EQ(drill.computed, 3);
  EXPECT_NEAR(Volume(op.GetResult()), 240000 - 100 * std::numbers::pi * 40, 0.01);

  options.SetLastRun(false);
  ASSERT_EQ(op.Run(), 0);
  scene.factory.Remove(op.GetResult());
  options.SetLastRun(true);
  ASSERT_EQ(op.Run(), 0);
  EXPECT_EQ(drill.computed, 5) << "the preview is gone";
}

TEST_F(LiveOperator, ALastRunAfterAnInterruptedPreviewComputes) {
  ZavRiloShapeRunOptions options;
  op.SetRunOptions(&options);
  drill.stopAt = ZavRiloShapeInterruptLevel_NotChecked;
  // Run returns 0 at this level too, so success alone does not make a preview fit to be taken
  // over.
  ASSERT_EQ(op.Run(), 0);
  drill.stopAt.reset();
  options.SetLastRun(true);
  ASSERT_EQ(op.Run(), 0);
  EXPECT_EQ(drill.computed, 2);
}

TEST_F(LiveOperator, SaysThatOptionsWereLeftOnIt) {
  for (const bool left : {true, false}) {
    // The capture stands outside the inner block, so it still listens when the operator is
    // destroyed at the closing brace.
    ZavHoxOutputCapture capture;
    {
      DrillImpl other(scene, scene.Block(10, 10, 10));
      ZavRiloShapeRunOptions options;  // gone before the operator
      options.SetCheckAtDeletion(true);
      other.SetRunOptions(&options);
      if (!left) other.SetRunOptions(nullptr);
    }
    EXPECT_EQ(capture.GetText().find("ERROR : ZavRiloShapeExtTopOperator") == 0, left);
  }
}

TEST_F(LiveOperator, ARecordOfAnUnknownVersionIsRefused) {
  for (const short version : {short{0}, short{9}, short{-3}}) {
    ZavMathStream record;
    record.WriteShort(version, "iVersion");
    ZavMathStream read(record.GetBytes());
    ZavOperatorRecord fields(read, scene.factory);
    EXPECT_THROW(ZavRiloShapeInputs().Exchange(fields), ZavError);
  }
  // A record of version 3 is built by hand: the version, one boolean, then the mode. The order
  // must be the one in which Exchange reads.
  ZavMathStream old;
  old.WriteShort(3, "iVersion");
  old.WriteBoolean(false, "");
  old.WriteBoolean(true, "DirectEditingMode");
  ZavMathStream read(old.GetBytes());
  ZavOperatorRecord fields(read, scene.factory);
  ZavRiloShapeInputs inputs;
  inputs.Exchange(fields);
  inputs.GiveTo(op);
  EXPECT_TRUE(drill.GetDirectEditingMode());
}

TEST(LiveOperatorFront, WithoutImplementationAnswersNeutrally) {
  Scene scene;
  ZavRiloShapeOperator op(&scene.factory, scene.topData, nullptr);
  EXPECT_EQ(op.GetInterruptLevel(), ZavRiloShapeInterruptLevel_Unknown);
  EXPECT_TRUE(op.GetAllowPreviousBodyResult());
  EXPECT_EQ(op.GetResult(), nullptr);
}
