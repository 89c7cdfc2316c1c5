// Interactive edits: what a run leaves that was stopped, or that was told to hurry.

#include <gtest/gtest.h>

#include "FaceMover.h"
#include "Solids.h"
#include "ZavRiloShapeRunOptions.h"

namespace {

// Knows a quick way that is good enough while the user still drags: it lifts the face by a rounded distance.
class QuickMover : public FaceMoverImpl {
 public:
  using FaceMoverImpl::FaceMoverImpl;
  // Counts the call and still answers 0, the value these tests take for success.
  int RunFirstPassSpecificPart() override { return ++prepared, 0; }
  int RunAllPassZavRiloShapeOperator() override { return ++computed, FaceMoverImpl::RunAllPassZavRiloShapeOperator(); }
  // Mode 1 below gets here with prepared still 0, so the body and the persistent faces are set up
  // here. Calling the base operator by its qualified name bypasses the override above, so computed
  // stays 0 unless an exact run was begun.
  void RunOnlyMovingFacesForBestResult() override {
    ++quick;
    if (!GetInputPersistentBodyAfterRemove()) SetInputPersistentBodyAfterRemove(GetInputPersistentBody(), nullptr);
    CreatePersistentFacesToModify();
    // The block of 240000 grows by 100 x 60 x 1 to 246000. The exact move must be put back,
    // because a later last run on the same object needs it to reach 300000.
    const ZavMathVector exact = std::exchange(move, {0, 0, 1});
    FaceMoverImpl::RunAllPassZavRiloShapeOperator();
    move = exact;
    GetLiveContextWithCheck().SetBestResultPersistentBody(GetResultBeforeRedoFeature(), nullptr);
    SetInterruptLevel(ZavRiloShapeInterruptLevel_AllMovingFaces);
  }
  int prepared = 0, computed = 0, quick = 0;
};

class BestResult : public testing::Test {
 protected:
  BestResult() { op.SetRunOptions(&options); }
  // The forced mode is set by a free function and outlives the fixture, so it goes back to 0 for
  // the tests that follow.
  ~BestResult() override {
    op.SetRunOptions(nullptr);
    SetForceBestResultMode(0);
  }
  void Run(double volume, ZavRiloShapeInterruptLevel level) {
    ASSERT_EQ(op.Run(), 0);
    EXPECT_NEAR(Volume(op.GetResult()), volume, 0.01);
    EXPECT_EQ(op.GetInterruptLevel(), level);
  }
  Scene scene;
  ZavRiloShapeRunOptions options;
  // Member order matters: mover is bound to the object before op takes it over. Afterwards made is
  // null and the tests reach the object through mover.
  std::unique_ptr<QuickMover> made = [&] {
    ZavBody* block = scene.Block(100, 60, 40);
    auto impl = std::make_unique<QuickMover>(&scene.factory, block, ZavListPtrZavFace{FaceAt(block, {50, 30, 40})},
                                             &scene.configuration);
    impl->move = {0, 0, 10};
    return impl;
  }();
  QuickMover& mover = *made;
  ZavRiloShapeOperator op{&scene.factory, scene.topData, std::move(made)};
};

}  // namespace

TEST_F(BestResult, AStoppedPreviewLeavesOneWhenAskedTo) {
  options.SetBestResultAsked(true);
  mover.GetPersistentContext()->SetInterruptCallback([](int checkpoint) { return checkpoint == 7000001; });
  Run(246000, ZavRiloShapeInterruptLevel_AllMovingFaces);
  EXPECT_EQ(mover.computed, 0);

  // From now on previews go the quick way at once; the last run takes its time.
  mover.GetPersistentContext()->SetInterruptCallback({});
  // Nothing interrupts this run, yet the quick result is expected again: the operator goes by the
  // earlier stop until the last run is announced.
  Run(246000, ZavRiloShapeInterruptLevel_AllMovingFaces);
  EXPECT_EQ(mover.computed, 0);
  options.SetLastRun(true);
  Run(300000, ZavRiloShapeInterruptLevel_None);
}

TEST_F(BestResult, CanBeForced) {
  // Mode 1 goes the quick way before the first pass and mode 2 after it, hence prepared 0 and 1.
  // If no best result is asked for, either mode is ignored and the full 300000 comes out.
  const struct {
    int mode;
    bool asked;
    int prepared, quick;
  } cases[] = {{1, true, 0, 1}, {2, true, 1, 1}, {1, false, 1, 0}, {2, false, 1, 0}};
  for (const auto& [mode, asked, prepared, quick] : cases) {
    SCOPED_TRACE(testing::Message() << "mode " << mode << (asked ? ", asked" : ""));
    SetForceBestResultMode(mode);
    ZavBody* block = scene.Block(100, 60, 40);
    auto impl = std::make_unique<QuickMover>(&scene.factory, block, ZavListPtrZavFace{FaceAt(block, {50, 30, 40})},
                                             &scene.configuration);
    const QuickMover& fresh = *impl;
    impl->move = {0, 0, 10};
    ZavRiloShapeOperator forced(&scene.factory, scene.topData, std::move(impl));
    options.SetBestResultAsked(asked);
    forced.SetRunOptions(&options);
    EXPECT_EQ(forced.Run(), 0);
    EXPECT_EQ(fresh.prepared, prepared);
    EXPECT_EQ(fresh.quick, quick);
    EXPECT_NEAR(Volume(forced.GetResult()), quick ? 246000 : 300000, 0.01);
    forced.SetRunOptions(nullptr);
  }
}

TEST_F(BestResult, WithoutItTheNextPreviewStartsAfresh) {
  for (const int stop : {7000001, 7000005}) {
    SCOPED_TRACE(stop);
    mover.GetPersistentContext()->SetInterruptCallback([=](int checkpoint) { return checkpoint == stop; });
    // A stop at 7000001 makes the run fail, while one at 7000005 still returns 0. In both cases
    // the next run must be complete.
    EXPECT_EQ(op.Run() == 0, stop == 7000005);
    mover.GetPersistentContext()->SetInterruptCallback({});
    Run(300000, ZavRiloShapeInterruptLevel_None);
  }
  EXPECT_EQ(mover.quick, 0);
}
