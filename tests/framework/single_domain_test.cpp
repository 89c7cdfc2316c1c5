/*
 * Drives face edits on small solids from start to finish and checks the outcome by volume, area,
 * validity, error state and the number of bodies left in the factory. The fixture supplies a 100 x
 * 60 x 40 block. A test hands an implementation object, often a local subclass that overrides one
 * step, to an operator, runs it and then inspects the result. A reference to the implementation is
 * taken before ownership moves to the operator. The pattern fixture adds three equal bosses to the
 * block, so that an edit of one can be checked on the others.
 */
#include <gtest/gtest.h>

#include "EditEffort.h"
#include "FaceMover.h"
#include "Solids.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavDynFilletRadius.h"
#include "ZavDynFilletRibbon.h"
#include "ZavHoxOutput.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavLiveBody.h"
#include "ZavOffsetManifoldAttribute.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavRiloPatternFollower.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavRiloShapeSingleFilletImpl.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"

namespace {

// Counts what the factory holds at this moment. Tests take the count before and after a run, so
// that intermediate bodies left behind show up as a difference.
int BodyCount(const Scene& scene) {
  ZavListPtrZavBody bodies;
  scene.factory.GetBodies(bodies);
  return bodies.Size();
}

// Member order matters here: block is built from scene, and top is looked up on block, so their
// initializers must run in that order. GoogleTest creates a new fixture for each test, hence no
// edit carries over into another test.
class SingleDomainEdit : public testing::Test {
 protected:
  // Prepares the move without running it, so that a test can still set callbacks or change the
  // vector. With the default vector the block grows from 40 to 50 in height, which gives 100 * 60
  // * 50 = 300000.
  std::unique_ptr<FaceMover> MoveTop(const ZavMathVector& by = {0, 0, 10}) {
    auto op = std::make_unique<FaceMover>(&scene.factory, scene.topData, block, ZavListPtrZavFace{top}, by);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  // Turns a plain body into one with recognised manifolds by running the conversion operator. It
  // returns null when that run fails. The result is used after the operator is gone, so it has to
  // outlive it.
  ZavBody* Recognised(ZavBody* body) {
    const std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, body));
    return op->Run() == 0 ? op->GetResult() : nullptr;
  }
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  ZavFace* top = FaceAt(block, {50, 30, 40});
};

}  // namespace

TEST_F(SingleDomainEdit, MovesAFaceAndTellsWhatBecameOfIt) {
  const int before = BodyCount(scene);
  auto op = MoveTop();
  ASSERT_EQ(op->Run(), 0);
  ZavBody* result = op->GetResult();
  EXPECT_NEAR(Volume(result), 300000, 0.01);
  EXPECT_TRUE(IsValid(result));
  EXPECT_NE(result->GetLiveBody(), nullptr);
  // Both lookups must yield the same pointer: the bottom is not touched by the move, so the result
  // shares that face with the input instead of holding a copy.
  EXPECT_EQ(FaceAt(result, {50, 30, 0}), FaceAt(block, {50, 30, 0}));
  ZavListPtrZavGeometry images;
  // The journal leads from the old top to what it finally became, which must be exactly one face,
  // at z = 40 + 10.
  scene.journal.FindLasts(top, images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(result, {50, 30, 50})});
  // Destroying the operator first makes the count meaningful: whatever it held for its own work
  // must be gone by then, and just the result remains as the one extra body.
  op.reset();
  EXPECT_EQ(BodyCount(scene), before + 1);
}

TEST_F(SingleDomainEdit, StoppedAtACheckpointLeavesNoHalfEditedBody) {
  struct {
    // The number at which the callback asks for a stop. At the first four the run has to fail
    // without a result, while at the last two the edit is far enough along to be delivered.
    int checkpoint;
    bool leavesResult;
  } const cases[] = {{7000012, false}, {7000014, false}, {7000001, false},
                     {7000002, false}, {7000004, true},  {7000005, true}};
  for (const auto& [checkpoint, leavesResult] : cases) {
    SCOPED_TRACE(checkpoint);
    const int before = BodyCount(scene);
    auto op = MoveTop();
    // The callback returns true to request the stop. The init capture copies the number, because
    // not every compiler lets a lambda capture a structured binding directly.
    op->impl.GetPersistentContext()->SetInterruptCallback([&, at = checkpoint](int passed) { return passed == at; });
    EXPECT_EQ(op->Run() == 0, leavesResult);
    EXPECT_EQ(op->GetResult() != nullptr, leavesResult);
    // The bool counts as 0 or 1, so a stopped run may add one body if it delivers a result and
    // none otherwise. The count is taken anew for each case, as results of earlier cases stay in
    // the factory.
    EXPECT_EQ(BodyCount(scene), before + leavesResult);
    if (leavesResult) {
      EXPECT_EQ(op->GetInterruptLevel(), ZavRiloShapeInterruptLevel_StepSkipped);
    }
    // An empty callback lifts the stop. The same operator then runs again, which shows that
    // neither the interrupt level nor partial work of the stopped run is carried over.
    op->impl.GetPersistentContext()->SetInterruptCallback({});
    ASSERT_EQ(op->Run(), 0) << "the next run starts afresh";
    EXPECT_NEAR(Volume(op->GetResult()), 300000, 0.01);
    EXPECT_EQ(op->GetInterruptLevel(), ZavRiloShapeInterruptLevel_None);
  }
}

TEST_F(SingleDomainEdit, ARefusedMoveKeepsItsReason) {
  const int before = BodyCount(scene);
  // The block is 40 high, so lowering its top by 50 would put it at z = -10, below the bottom
  // face.
  auto op = MoveTop({0, 0, -50});
  EXPECT_NE(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), nullptr);
  // The reason has to be readable after the run has ended, while the operator still exists, and
  // the refused run must not leave any body behind.
  EXPECT_NE(op->impl.GetPersistentCellInfra()->GetLastError(), nullptr);
  EXPECT_EQ(BodyCount(scene), before);
}

TEST_F(SingleDomainEdit, RoundsDoNotReturnWhereTheFaceHasNotArrived) {
  class Mover : public FaceMoverImpl {
   public:
    using FaceMoverImpl::FaceMoverImpl;
    // States where the moved faces should end up. The real move is 10, so a stated 10 agrees with
    // the geometry and a stated 12 makes the check after the move fail although the move itself
    // worked.
    Expectation GetExpectation() const override {
      return {.moves = {{GetInputFacesToModify(), ZavMathTransformation({0, 0, arrives ? 10. : 12.})}},
              .knowsAll = true};
    }
    // Merely records that this step was reached. It must not be reached when the faces are not
    // where the expectation puts them.
    void RepeatOnOtherInstances(ZavPersistentBody*&) override { hasRounds = true; }
    bool arrives = true, hasRounds = false;
  };
  // The rounded edge lies along the front of the top face, so moving that face involves the
  // fillet, too.
  ZavBody* body = Recognised(scene.Filleted(block, {{50, 0, 40}}, 5));
  for (const bool arrives : {true, false}) {
    auto impl = std::make_unique<Mover>(&scene.factory, body, ZavListPtrZavFace{FaceAt(body, {50, 30, 40})},
                                        &scene.configuration);
    // The reference stays usable after the pointer is moved into the operator, since the operator
    // keeps the object alive until the end of the loop body.
    Mover& mover = *impl;
    mover.move = {0, 0, 10}, mover.arrives = arrives;
    ZavRiloShapeOperator op(&scene.factory, scene.topData, std::move(impl));
    EXPECT_EQ(op.Run() == 0, arrives);
    EXPECT_EQ(mover.hasRounds, arrives);
    EXPECT_EQ(mover.GetLiveInfra().LastErrorContains("TopOpIntBadTopology"), !arrives);
  }
}

TEST_F(SingleDomainEdit, PreviewsOfOneOperatorFollowTheHand) {
  auto op = MoveTop();
  for (const double height : {1.0, 2.5, 10.0}) {
    op->impl.move = {0, 0, height};
    ASSERT_EQ(op->Run(), 0);
    // The top measures 6000, so the heights give 246000, 255000 and 300000. Each run starts from
    // the original block. If the moves added up, the second volume would be 240000 + 6000 * 3.5 =
    // 261000 instead.
    EXPECT_NEAR(Volume(op->GetResult()), 240000 + 6000 * height, 0.01);
    // Drops the preview before the next one is made, so the operator has to cope with its previous
    // result having been removed from the factory.
    scene.factory.Remove(op->GetResult());
  }
}

TEST_F(SingleDomainEdit, AnEditThatNeedsMoreFeaturesGoneStartsOverOnce) {
  class Demanding : public FaceMoverImpl {
   public:
    using FaceMoverImpl::FaceMoverImpl;
    // Asks on every pass for the wall at x = 0 to be taken off in the next one, and then does the
    // normal move. As the request is repeated in the second pass as well, the test also shows that
    // the operator does not start over endlessly.
    int RunAllPassZavRiloShapeOperator() override {
      ZavListPtrZavPersistentFace sides;
      CreatePersistentFacesList({FaceAt(GetInputBody(), {0, 30, 20})}, sides);
      SetPersistentFacesForNextRemoveFeature(sides);
      return FaceMoverImpl::RunAllPassZavRiloShapeOperator();
    }
    // Called between the two passes of one run. Counting the calls tells a restart inside the run
    // apart from a second call of Run.
    void CleanForInternalSecondRun() override { ++restarts; }
    int restarts = 0;
  };
  // Holds back the output of the runs until the end of the test.
  ZavHoxOutputCapture quiet;
  const auto makeDemanding = [&] {
    auto impl = std::make_unique<Demanding>(&scene.factory, block, ZavListPtrZavFace{top}, &scene.configuration);
    impl->move = {0, 0, 10};
    return impl;
  };
  auto impl = makeDemanding();
  Demanding& demanding = *impl;
  ZavRiloShapeOperator op(&scene.factory, scene.topData, std::move(impl));
  ASSERT_EQ(op.Run(), 0);
  EXPECT_EQ(demanding.restarts, 1);
  EXPECT_EQ(demanding.GetNumOfIterationInThisRun(), 2);
  EXPECT_NEAR(Volume(op.GetResult()), 300000, 0.01);

  // Stopped after it started over, it leaves nothing of the first pass to later runs.
  ZavRiloShapeRunOptions options;
  // With a best result asked for, a stopped run could be tempted to offer something from its first
  // pass. The expectations below rule that out.
  options.SetBestResultAsked(true);
  ZavRiloShapeOperator stopped(&scene.factory, scene.topData, makeDemanding());
  stopped.SetRunOptions(&options);
  ZavfynContext& context = *stopped.GetPersistentOperatorImpl()->GetPersistentContext();
  int edited = 0;
  // The counter goes up only at checkpoint 7000002, because the right side of && is skipped for
  // other numbers. The first time belongs to the first pass and is let through. The second time
  // belongs to the pass after the restart, and there the run is stopped.
  context.SetInterruptCallback([&](int checkpoint) { return checkpoint == 7000002 && ++edited == 2; });
  EXPECT_NE(stopped.Run(), 0);
  context.SetInterruptCallback({});
  // The run that follows has no callback and is marked as the last one. It must do the full edit
  // from the untouched block and reach 300000 again.
  options.SetLastRun(true);
  ASSERT_EQ(stopped.Run(), 0);
  EXPECT_NEAR(Volume(stopped.GetResult()), 300000, 0.01);
  stopped.SetRunOptions(nullptr);
}

TEST_F(SingleDomainEdit, WhatOtherWaysLoseMayStayOnTheBodyHoweverLongTheyTook) {
  class Loser : public FaceMoverImpl {
   public:
    using FaceMoverImpl::FaceMoverImpl;
    // Lists the ways in the order in which they are to be tried. Staying in place comes last, so
    // it gets its turn only after the other two have been judged.
    std::vector<EditWay> GetWays() const override {
      return {&EditWays::TakeFeaturesOff, &EditWays::FollowInPlace, &EditWays::StayInPlace};
    }
    int RunAllPassZavRiloShapeOperator() override {
      // Charges effort to the first two ways, so that the last way is tried with a good deal
      // already spent. The edit must still succeed.
      if (!IsOn(&EditWays::StayInPlace)) EditEffort::Spend(1.5);
      return FaceMoverImpl::RunAllPassZavRiloShapeOperator();
    }
    void JudgeFurther(ZavPersistentBody&, const ChangeReport&, EditFaults& faults) override {
      // Both assignments hang on the one condition through the comma. The first two ways are thus
      // reported as incomplete with the moved faces lost, and the last one gets no such fault.
      if (!IsOn(&EditWays::StayInPlace)) faults.isIncomplete = true, faults.lost = GetFacesToModify();
    }
  };
  auto impl = std::make_unique<Loser>(&scene.factory, block, ZavListPtrZavFace{top}, &scene.configuration);
  impl->move = {0, 0, 10};
  const ZavRiloInfra& infra = impl->GetLiveInfra();
  ZavRiloShapeOperator op(&scene.factory, scene.topData, std::move(impl));
  ASSERT_EQ(op.Run(), 0);
  // The faults of the ways that were given up must not surface as a warning on the edit that
  // finally succeeded.
  EXPECT_EQ(infra.GetLastWarning(), nullptr);
}

// Makes moved copies of faces and leaves it to the pipeline to put them into the body.
class SkinMaker : public ZavRiloShapeSingleModifyFaceImpl {
 public:
  // One replacement: the faces to be replaced, and either the vector for a moved copy of them or a
  // ready body in made. When made is set, move is not used.
  struct Skin {
    ZavListPtrZavFace faces;
    ZavMathVector move;
    ZavBody* made = nullptr;  // in place of a moved copy
  };
  SkinMaker(Scene& scene, ZavBody* body, std::vector<Skin> skins)
      : ZavRiloShapeSingleModifyFaceImpl(&scene.factory, ZavListPtrZavBody{body}, &scene.configuration),
        _Skins(std::move(skins)) {
    // The base class has to know the faces of all skins together as the ones being modified, so
    // the separate lists are joined before they are passed on.
    ZavListPtrZavFace all;
    for (const Skin& skin : _Skins) all.Append(skin.faces);
    SetInputFacesToModify(all);
  }
  int RunFirstPassSpecificPart() override { return 0; }
  // Queues one body for each skin and sews nothing itself. A return of 0 therefore means that the
  // skins were handed over, and the later steps of the pipeline decide whether they fit.
  int RunAllPassZavRiloShapeOperator() override {
    ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
    for (const Skin& skin : _Skins) {
      if (skin.made) {
        // Works on a duplicate, because the same ready skin serves several operators: the table
        // below uses one of them in two cases, and its original must stay intact.
        ZavBody* copy = ZavfynBodyUtil::DuplicateBody(skin.made, GetFactory());
        ZavListPtrZavCell faces;
        copy->GetAllCells(2, faces);
        ZavHoxJournalList journal;
        // A ready skin has no history that ties it to the input. Reporting its faces as
        // modifications of the replaced ones supplies that link, which the body created from the
        // journal then carries.
        journal.Report(ZavJournal_Modification, skin.faces, faces);
        AppendPersistentBodyToSewOnResult(
            infra.CreatePersistentBodyFromJournal(copy, {GetInputPersistentBodyAfterRemove()}, &journal));
        continue;
      }
      // The extract and the transformation both go through the infrastructure, which lets the
      // moved copy be traced back to the faces of the input without a journal written by hand.
      ZavPersistentBody* taken = infra.CreateExtractPersistentBody(GetInputPersistentBodyAfterRemove(), skin.faces);
      const ZavMathTransformation move(skin.move);
      AppendPersistentBodyToSewOnResult(infra.CreatePersistentBodyFromTransfo(taken, move));
    }
    return 0;
  }

 private:
  std::vector<Skin> _Skins;
};

TEST_F(SingleDomainEdit, NewSkinsTakeThePlaceOfTheirFaces) {
  ZavFace* side = FaceAt(block, {100, 30, 20});
  ZavListPtrZavFace all;
  block->GetAllFaces(all);
  // Reaches 10 beyond the block on its sides, so the skin taken from it has to be trimmed. The
  // chamfer of 20 runs from y = 50, z = 30 down to y = 70, z = 10 and passes through y = 60, z =
  // 20.
  const ZavBody* larger = scene.Chamfered(scene.Block({-10, -10, 0}, {110, 70, 30}), {{50, 70, 30}}, 20);
  ZavListPtrZavCell roof{FaceAt(larger, {50, 10, 30})};
  roof.Append(FaceAt(larger, {50, 60, 20}));
  // A skin of two faces with an edge between them that replaces the single top face. The move is
  // left empty, as the body is already in its place.
  SkinMaker::Skin bent{{top}, {}, ZavfynBodyUtil::CreateBodyByExtract(roof, larger)};
  const struct {
    const char* name;
    std::vector<SkinMaker::Skin> skins;
    // With the side at x = 110, the bent roof leaves a profile of 50 * 30 + 10 * (30 + 20) / 2 =
    // 1750, and 1750 * 110 = 192500. Raising the top and moving the side gives 110 * 60 * 50 =
    // 330000. Moving all faces alike just shifts the block, so its 240000 stays.
    double volume;
    // Cases that leave this out get false. The forced cases repeat earlier ones with the same
    // volumes, since the switch may change the way to the result but not the result.
    bool forced = false;
  } cases[] = {
      {"one", {{{top}, {0, 0, 10}}}, 300000},
      {"several", {{{top}, {0, 0, 10}}, {{side}, {10, 0, 0}}}, 330000},
      {"several, one with an edge", {bent, {{side}, {10, 0, 0}}}, 192500},
      {"whole faces only", {{{top}, {0, 0, 10}}}, 300000, true},
      {"whole faces only, with an edge", {bent, {{side}, {10, 0, 0}}}, 192500, true},
      {"all faces", {{all, {5, 5, 5}}}, 240000},
  };
  for (const auto& [name, skins, volume, forced] : cases) {
    SCOPED_TRACE(name);
    const int before = BodyCount(scene);
    auto maker = std::make_unique<SkinMaker>(scene, block, skins);
    maker->SetForceReplaceFaceForSewing(forced);
    auto op = std::make_unique<ZavRiloShapeOperator>(&scene.factory, scene.topData, std::move(maker));
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
    EXPECT_TRUE(IsValid(op->GetResult()));
    // The duplicates, extracts and moved copies must disappear with the operator, leaving one new
    // body per case.
    op.reset();
    EXPECT_EQ(BodyCount(scene), before + 1);
  }
}

TEST_F(SingleDomainEdit, NewSkinsBringTheirImagesBeyondAPlaneOfSymmetryAlong) {
  // Rounds the two upright edges at the front with radius 5. One of them borders the moved side
  // and the other borders its mirror image.
  ZavBody* round = scene.Filleted(block, {{0, 0, 20}, {100, 0, 20}}, 5);
  ZavWumBaseServices services;
  services.AppendMirrorPlane({ZavMathPoint(50, 0, 0), ZavMathVector(1, 0, 0)});
  // The side at x = 100 lies symmetrically across this plane, so it is its own image here and must
  // not be moved twice. Only the plane at x = 50 adds another face, the one at x = 0.
  services.AppendMirrorPlane({ZavMathPoint(0, 0, 20), ZavMathVector(0, 0, 1)});
  ZavRiloShapeOperator op(
      &scene.factory, scene.topData,
      std::make_unique<SkinMaker>(scene, round,
                                  std::vector<SkinMaker::Skin>{{{FaceAt(round, {100, 30, 20})}, {10, 0, 0}}}));
  op.SetDRepBehavior(&scene.behavior);
  op.SetWumBaseServices(&services);
  ASSERT_EQ(op.Run(), 0);
  // Both ends move out by 10, so the length becomes 120. Each of the two rounded edges, 40 long
  // with radius 5, takes 40 * 25 * (1 - pi / 4) away, which shows that the fillets are kept at the
  // new corners.
  EXPECT_NEAR(Volume(op.GetResult()), 120 * 60 * 40 - 2 * 40 * 25 * (1 - M_PI / 4), 0.01);
  EXPECT_TRUE(IsValid(op.GetResult()));
}

TEST_F(SingleDomainEdit, AnOpenSkinIsCutAlongTheBorderOfTheOneThatItReplaces) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{30, 30, 5}});
  // An open body of a single face with a hole, so its border consists of an outer and an inner
  // loop.
  ZavBody* holed = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavFace{FaceAt(plate, {50, 10, 10})}, plate);
  ZavBody* larger = scene.Block({-10, -10, 10}, {110, 70, 20});
  SkinMaker::Skin above{{FaceAt(holed, {50, 10, 10})}, {}};
  // The new skin lies 10 above the old one and is larger, 120 x 80 against 100 x 60. Its surplus
  // has to be cut off along the old border.
  above.made = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavFace{FaceAt(larger, {50, 10, 20})}, larger);
  ZavRiloShapeOperator op(&scene.factory, scene.topData,
                          std::make_unique<SkinMaker>(scene, holed, std::vector<SkinMaker::Skin>{above}));
  ASSERT_EQ(op.Run(), 0);
  // The hole of radius 5 must be cut into the new skin as well: 6000 - 25 * pi. The check after it
  // shows that the skin stays at its own height instead of being drawn to the old one.
  EXPECT_NEAR(Area(op.GetResult()), 6000 - 25 * M_PI, 0.01);
  EXPECT_EQ(FaceAt(op.GetResult(), {50, 10, 20})->GetInnerPoint().GetZ(), 20);

  ZavBody* whole = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavFace{top}, block);
  // Reuses the ready skin for a face without a hole and replaces just the list of faces. This
  // works because the maker sews a duplicate.
  above.faces = {FaceAt(whole, {50, 30, 40})};
  ZavRiloShapeOperator other(&scene.factory, scene.topData,
                             std::make_unique<SkinMaker>(scene, whole, std::vector<SkinMaker::Skin>{above}));
  // Has to exist before the run, whose output it collects. The text shows that the border splits
  // the skin into a part to drop and a part to keep.
  const ZavHoxOutputCapture written;
  ASSERT_EQ(other.Run(), 0);
  EXPECT_NEAR(Area(other.GetResult()), 6000, 0.01);
  EXPECT_NE(written.GetText().find("1 cells to remove , 1 cells to keep \n"), std::string::npos);
}

TEST_F(SingleDomainEdit, SkinsCanBeEditedWithBorderFacesAround) {
  class BorderedMover : public FaceMoverImpl {
   public:
    using FaceMoverImpl::FaceMoverImpl;
    // Turns on the border faces for this edit and names the body that they are to reach.
    void ComputeNeedBorderFacesCreation() override { SetNeedBorderFacesCreation(true, target); }
    ZavBody* target = nullptr;
  };
  ZavListPtrZavFace walls;
  block->GetAllFaces(walls);
  // Without its top the block is an open shell of five faces, and the moved wall ends at a free
  // edge.
  walls.Remove(top);
  ZavBody* open = ZavfynBodyUtil::CreateBodyByExtract(walls, block);
  auto impl = std::make_unique<BorderedMover>(&scene.factory, open, ZavListPtrZavFace{FaceAt(open, {100, 30, 20})},
                                              &scene.configuration);
  impl->move = {10, 0, 0};
  // This block begins at x = 110, exactly where the moved wall arrives.
  impl->target = scene.Block({110, 0, 0}, {120, 60, 40});
  ZavRiloShapeOperator op(&scene.factory, scene.topData, std::move(impl));
  ASSERT_EQ(op.Run(), 0);
  // The border faces are a help during the edit only: the result still has the five faces it
  // started with and is still open.
  EXPECT_EQ(FaceCount(op.GetResult()), 5);
  EXPECT_TRUE(op.GetResult()->IsSurfacic());
  EXPECT_EQ(op.GetResult()->GetNbDomains(), 1);
  // Bottom 6600, two long walls of 4400 each and two end walls of 2400 each, 20200 in all. The
  // long walls and the bottom have grown from 100 to 110.
  EXPECT_NEAR(Area(op.GetResult()), 110 * 60 + 2 * 110 * 40 + 2 * 60 * 40, 0.01);
}

class PatternEdit : public SingleDomainEdit {
 protected:
  // Three bosses in a row on the block.
  ZavBody* Bosses(int buildingType) {
    ZavBody* bosses = block;
    // Each boss measures 10 x 10 x 5 and adds 500, so the body comes to 240000 + 1500 = 241500.
    for (const double x : {10, 40, 70}) bosses = scene.Joined(bosses, scene.Block({x, 20, 40}, {x + 10, 30, 45}));
    ZavBody* body = Recognised(bosses);
    // The faces are listed in the same order for each boss, top first and then the four walls, so
    // that faces at equal positions correspond. The bottom of a boss is no face of the joined body
    // and has no entry.
    std::vector<ZavListPtrZavFace> instances;
    for (const double x : {10, 40, 70})
      instances.push_back({FaceAt(body, {x + 5, 25, 45}), FaceAt(body, {x, 25, 42}), FaceAt(body, {x + 10, 25, 42}),
                           FaceAt(body, {x + 5, 20, 42}), FaceAt(body, {x + 5, 30, 42})});
    // Three instances with a step of 30 along x, which matches the bosses at 10, 40 and 70.
    const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
        new ZavPatternManifoldSpecificationAttribute(3, ZavMathVector(30, 0, 0), buildingType));
    EXPECT_NE(ZavRiloPatternUtilities::DeclarePattern(*body->GetLiveBody(), instances, row), nullptr);
    return body;
  }
};

TEST_F(PatternEdit, OneInstanceBringsTheOthersAlong) {
  ZavBody* body = Bosses(ZavPatternBuilding_Created);
  FaceMover boss(&scene.factory, scene.topData, body, {FaceAt(body, {45, 25, 45})}, {0, 0, 0});
  for (const double height : {1.0, 2.0}) {
    boss.impl.move = {0, 0, height};
    ASSERT_EQ(boss.Run(), 0);
    // Each top measures 100, so three of them add 300 for each unit of height although only the
    // middle one was selected. The second run gives 242100, not 243000, because it starts from the
    // input again.
    EXPECT_NEAR(Volume(boss.GetResult()), 241500 + 300 * height, 0.01);
  }
  EXPECT_TRUE(IsValid(boss.GetResult()));
  EXPECT_TRUE(boss.impl.SomePatternToRedo());
  const auto patterns = ZavDRepNavigator(boss.GetResult()->GetLiveBody()).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 1u);
  // Instances count from 0, so the boss at x = 70 is number 2. The point lies on its top, raised
  // from 45 to 47.
  EXPECT_EQ(patterns[0]->GetInstanceOf(FaceAt(boss.GetResult(), {75, 25, 47})), 2);

  // The bottom face belongs to no instance. Moving it down by 10 adds 60000 and must leave the
  // pattern without any work to redo.
  FaceMover base(&scene.factory, scene.topData, body, {FaceAt(body, {50, 30, 0})}, {0, 0, -10});
  ASSERT_EQ(base.Run(), 0);
  EXPECT_FALSE(base.impl.SomePatternToRedo());
  EXPECT_NEAR(Volume(base.GetResult()), 301500, 0.01);
}

TEST_F(PatternEdit, FilletsOfTheInstancesComeAlong) {
  const struct {
    const char* name;
    std::vector<ZavMathPoint> edges;  // of the first boss
    // Three bosses rise by 2. Fillets at the base leave their section at 100, which gives 3 * 2 *
    // 100 = 600. One rounded upright edge of radius 1 cuts the section to 99 + pi / 4, hence the
    // factor 6.
    double grown;
  } cases[] = {{"around the base", {{15, 20, 40}, {15, 30, 40}, {10, 25, 40}, {20, 25, 40}}, 600},
               {"upright", {{10, 20, 45}}, 6 * (99 + M_PI / 4)}};
  for (const auto& [name, edges, grown] : cases) {
    SCOPED_TRACE(name);
    ZavBody* bosses = block;
    std::vector<EdgeAt> rounded;
    for (const double x : {0, 30, 60}) {
      bosses = scene.Joined(bosses, scene.Block({x + 10, 20, 40}, {x + 20, 30, 50}));
      // Repeats the edges of the first boss for the others by the step along x, so that all bosses
      // carry the same fillets.
      for (const ZavMathPoint& edge : edges) rounded.push_back({edge.GetX() + x, edge.GetY(), edge.GetZ()});
    }
    // Here the pattern is not declared by hand: the recogniser is asked for patterns and has to
    // find the row, fillets included. It stays alive while its result is in use.
    const auto recogniser = ZavCreateAdvancedBRepToDRepOperator(
        &scene.factory, &scene.topData, scene.Filleted(bosses, rounded, 1), ZavDRepBehavior::Patterns);
    ASSERT_EQ(recogniser->Run(), 0);
    ZavBody* body = recogniser->GetResult();
    FaceMover boss(&scene.factory, scene.topData, body, {FaceAt(body, {45, 25, 50})}, {0, 0, 2});
    boss.SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(boss.Run(), 0);
    EXPECT_NEAR(Volume(boss.GetResult()) - Volume(body), grown, 0.01);
    // An equal count of faces shows that no fillet was lost or doubled while the instances were
    // rebuilt, and the pattern itself must survive the edit.
    EXPECT_EQ(FaceCount(boss.GetResult()), FaceCount(body));
    EXPECT_EQ(ZavDRepNavigator(boss.GetResult()->GetLiveBody()).GetCellManifoldPatternNavigators().size(), 1u);
  }
}

TEST_F(PatternEdit, SomeInstancesAloneAreRefused) {
  ZavBody* body = Bosses(ZavPatternBuilding_Created);
  // Two of the three bosses are selected. Such a choice is neither one instance that leads the
  // others nor the whole pattern, so the run must fail with its own error.
  FaceMover two(&scene.factory, scene.topData, body, {FaceAt(body, {45, 25, 45}), FaceAt(body, {75, 25, 45})},
                {0, 0, 2});
  EXPECT_NE(two.Run(), 0);
  EXPECT_TRUE(two.impl.GetLiveInfra().LastErrorContains("TopOpInLivePatternDirectEditOpe_ERR_8809"));
}

TEST_F(PatternEdit, AStoppedPreviewMovesAllInstancesOrNone) {
  class QuickMover : public FaceMoverImpl {
   public:
    using FaceMoverImpl::FaceMoverImpl;
    // Stands in for the quick step behind a preview. It does the normal pass, stores the body from
    // before the features are redone as the best result, and sets the level to say that all moving
    // faces are included.
    void RunOnlyMovingFacesForBestResult() override {
      FaceMoverImpl::RunAllPassZavRiloShapeOperator();
      GetLiveContextWithCheck().SetBestResultPersistentBody(GetResultBeforeRedoFeature(), nullptr);
      SetInterruptLevel(ZavRiloShapeInterruptLevel_AllMovingFaces);
    }
  };
  ZavBody* body = Bosses(ZavPatternBuilding_Created);
  auto impl = std::make_unique<QuickMover>(&scene.factory, body, ZavListPtrZavFace{FaceAt(body, {45, 25, 45})},
                                           &scene.configuration);
  impl->move = {0, 0, 2};
  // In an ordinary run a stop at this number leaves no result. With a best result asked for, the
  // stored body can be delivered instead.
  impl->GetPersistentContext()->SetInterruptCallback([](int checkpoint) { return checkpoint == 7000001; });
  ZavRiloShapeOperator op(&scene.factory, scene.topData, std::move(impl));
  ZavRiloShapeRunOptions options;
  options.SetBestResultAsked(true);
  op.SetRunOptions(&options);
  ASSERT_EQ(op.Run(), 0);
  // 241500 + 3 * 100 * 2: all three bosses have moved. With the selected one alone it would be
  // 241700.
  EXPECT_NEAR(Volume(op.GetResult()), 242100, 0.01);
  // The options are declared after the operator and are destroyed before it, so the operator must
  // let go of the pointer here.
  op.SetRunOptions(nullptr);
}

TEST_F(PatternEdit, WhatRebuildsAPatternLearnsItsNewReference) {
  ZavBody* body = Bosses(ZavPatternBuilding_Iso);
  ZavListPtrZavFace tops;
  ZavListPtrZavEdge edges;
  for (const double x : {15, 45, 75}) tops.Append(FaceAt(body, {x, 25, 45})), edges.Append(EdgeNear(body, {x, 20, 45}));
  // The ribbons below keep using this one object through its address, so it has to live as long as
  // the fillet edit.
  ZavDynFilletRadius radius(1);
  auto fillet = std::make_unique<ZavRiloShapeSingleFilletImpl>(&scene.factory, ZavListPtrZavBody{body},
                                                               &scene.configuration, ZavListPtrZavEdge{});
  for (ZavEdge* edge : edges)
    fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({edge}, ZavListPtrZavDynFilletRadius{&radius}), nullptr);
  auto mover = std::make_unique<FaceMoverImpl>(&scene.factory, body, tops, &scene.configuration);
  mover->move = {0, 0, 2};
  struct {
    const char* name;
    std::unique_ptr<ZavRiloShapeSingleModifyFaceImpl> impl;
    // Area of one rebuilt boss without a bottom. Raised by 2 it has 100 + 4 * 10 * 7 = 380.
    // Rounded, the 300 lose 10 on the top and 10 on the front wall, gain 10 * pi / 2 for the
    // fillet, and each end wall loses a corner of 1 - pi / 4.
    double area;
    ZavMathPoint onSecond;
  } cases[] = {{"moved tops", std::move(mover), 380, {45, 25, 47}},
               {"rounded edges", std::move(fillet), 280 + 5 * M_PI - 2 * (1 - M_PI / 4), {45, 25, 45}}};
  for (auto& [name, impl, area, onSecond] : cases) {
    SCOPED_TRACE(name);
    ZavRiloShapeSingleModifyFaceImpl& edit = *impl;
    ZavRiloInfra& infra = edit.GetLiveInfra();
    ZavRiloShapeOperator op(&scene.factory, scene.topData, std::move(impl));
    // The list of navigators is a temporary, so the one needed is moved out of it before it
    // vanishes.
    const auto pattern = std::move(ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators()[0]);
    std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> waiting;
    // A single follower is registered by hand, for the second instance. The update below has to
    // supply the other two.
    waiting.push_back(std::make_unique<ZavRiloPatternFollower>(pattern->GetNetworkGroup(), pattern->GetInstanceGroup(1),
                                                               1, edit.GetInputPersistentBody(), &infra, 1));
    // The follower is later looked up by the number of the edit, so the number must be set before
    // it is handed to the infrastructure.
    waiting[0]->SetNumOperatorIdForFollowers(edit.GetNumOperatorId());
    infra.AddContextualFeatureFollowers(std::move(waiting));

    edit.UpdatePatternFollower();
    ZavRiloInfra::Followers followers;
    infra.GetListPatternFollowers(edit.GetNumOperatorId(), followers);
    EXPECT_EQ(followers.Size(), 3) << "one for each instance";

    ASSERT_EQ(op.Run(), 0);
    // These lists count from 1, so this is the follower of the second boss.
    const ZavRiloPatternFollower& second = *followers[2]->GetAsPatternFollower();
    ASSERT_NE(second.newReference, nullptr);
    EXPECT_NEAR(Area(second.newReference->GetBody()), area, 0.01);
    ZavListPtrZavCell rebuilt;
    // The new reference must also lead on to the real body: the cells created for its linked
    // references have to include the edited face of the second boss.
    for (const ZavCellManifold* reference : second.GetLinkedReferences()) second.GetCreatedCells(reference, rebuilt);
    EXPECT_TRUE(rebuilt.Contains(FaceAt(op.GetResult(), onSecond)));
  }
}

// A wall of 10 whose lower side is the reference of its upper side.
TEST_F(SingleDomainEdit, TheReferenceOfAWallFollowsTheEdit) {
  // Two separate bodies of the same shape. The edit is given the wall alone, and the other one
  // serves as the reference that has to follow.
  ZavBody *wall = Recognised(scene.Block(100, 60, 10)), *reference = Recognised(scene.Block(100, 60, 10));
  ZavLiveBody* live = wall->GetLiveBody();
  using Attribute = SharedPtr<ZavManifoldAttribute>;
  // Builds a group, gives it its attribute and adds it to the wall. The raw pointer that it
  // returns stays valid because the live body holds the group, and the caller can use it as a
  // child of the next group.
  const auto add = [&](const ZavListPtrZavCellManifold& manifolds, const ZavListPtrZavCellManifoldGroup& children,
                       const Attribute& attribute) {
    const auto group = std::make_shared<ZavCellManifoldGroup>(
        &scene.factory, 0, ZavCellManifoldGroupLayerCatalog::GetCellManifoldOffsetLayer(), manifolds, children);
    group->SetManifoldAttribute(attribute.get());
    live->AddGroup(group);
    return group.get();
  };
  ZavCellManifold* repeated = reference->GetLiveBody()->GetCellManifold(FaceAt(reference, {50, 30, 0}));
  ZavListPtrZavCellManifoldGroup skins;
  // Skin 0 is the lower side and skin 1 the upper one, at distance 10. Both refer to the same
  // manifold of the reference. Groups are built from the inside out, since a parent needs its
  // children when it is created.
  for (const short skin : {0, 1}) {
    auto* part = add({live->GetCellManifold(FaceAt(wall, {50, 30, 10.0 * skin}))}, {},
                     Attribute::Take(new ZavOffsetReferenceManifoldAttribute({repeated}, skin == 0, 10.0 * skin)));
    skins.Append(add({}, {part}, Attribute::Take(new ZavOffsetManifoldAttribute(skin))));
  }
  add({}, skins, Attribute::Take(new ZavOffsetManifoldSpecificationAttribute(2)));

  FaceMover longer(&scene.factory, scene.topData, wall, {FaceAt(wall, {100, 30, 5})}, {10, 0, 0});
  ASSERT_EQ(longer.Run(), 0);
  EXPECT_NEAR(Volume(longer.GetResult()), 66000, 0.01);
  ZavRiloInfra::Followers followers;
  longer.impl.GetLiveInfra().GetOffsetFollowerList(longer.impl.GetNumOperatorId(), followers);
  ASSERT_EQ(followers.Size(), 2);
  const ZavHoxJournalList* oldToNew = followers[1]->GetAsOffsetFollower()->GetOldRefNewRefJournal();
  ZavListPtrZavGeometry now;
  oldToNew->FindLasts(repeated, now);
  // The reference manifold must have exactly one successor. Its area of 110 * 60 = 6600 shows that
  // the separate reference body was lengthened together with the wall.
  ASSERT_EQ(now.Size(), 1);
  ZavListPtrZavFace faces;
  ZavCast<ZavCellManifold>(now[1])->GetFaces(faces);
  EXPECT_NEAR(faces[1]->GetArea(), 6600, 0.01);
}

TEST_F(SingleDomainEdit, NamedFeaturesKeepTheirNamesOrTheEditIsRefused) {
  ZavBody* body = Recognised(scene.Joined(block, scene.Block({10, 20, 40}, {20, 30, 45})));
  const ZavJexDRepLabelUtilities labels(&scene.configuration);
  ZavManifold* roof = body->GetLiveBody()->GetCellManifold(FaceAt(body, {15, 25, 45}));
  ASSERT_EQ(labels.PushLabelRequest(body->GetLiveBody(), "Roof", {roof}), S_OK);

  FaceMover higher(&scene.factory, scene.topData, body, {FaceAt(body, {15, 25, 45})}, {0, 0, 5});
  ASSERT_EQ(higher.Run(), 0);
  // Looks the name up in the result, not in the input. It must lead to the boss top at its new
  // height of 50, so the label has followed the face.
  const ZavManifold* named = labels.GetManifold("Roof", {higher.GetResult()});
  EXPECT_EQ(named, higher.GetResult()->GetLiveBody()->GetCellManifold(FaceAt(higher.GetResult(), {15, 25, 50})));

  // Down to the block's own top: the named face is gone with its boss.
  class Flattening : public FaceMoverImpl {
   public:
    using FaceMoverImpl::FaceMoverImpl;
    // Widens the selected top to its whole protrusion and removes that. The journal and the data
    // are locals whose addresses the operator uses, so it has to run before this method returns. A
    // null result is turned into a failure code.
    int RunAllPassZavRiloShapeOperator() override {
      ZavPersistentBody* from = GetInputPersistentBodyAfterRemove();
      ZavHoxJournalList journal;
      const ZavTopData data(GetSoftwareConfiguration(), &journal);
      ZavListPtrZavFace boss;
      ZavRiloShapeSelectFaces(from->GetBody(), GetFacesToModify(), ZavRiloShapeSelectFacePropagateMode::Protrusion,
                              boss);
      const auto op = ZavCreateTopRemoveFaceG1G2OpeBridge(GetFactory(), &data, from->GetBody(), boss);
      SetResultBeforeRedoFeature(GetPersistentCellInfra()->RunTopOperator(op.get(), {from}));
      return GetResultBeforeRedoFeature() ? 0 : 1;
    }
  };
  const int before = BodyCount(scene);
  auto impl = std::make_unique<Flattening>(&scene.factory, body, ZavListPtrZavFace{FaceAt(body, {15, 25, 45})},
                                           &scene.configuration);
  const ZavRiloInfra& infra = impl->GetLiveInfra();
  ZavRiloShapeOperator flattening(&scene.factory, scene.topData, std::move(impl));
  // The removal itself is a possible edit, but the named face has no successor afterwards. The run
  // must be refused, point to the face in the input that carries the name, and leave no body
  // behind.
  EXPECT_NE(flattening.Run(), 0);
  EXPECT_TRUE(infra.LastErrorContains("TopOpInDirectEditApplicativeKnowledgeCst_ERR_8818"));
  EXPECT_EQ(infra.GetLastErrorCells(), ZavListPtrZavCell{FaceAt(body, {15, 25, 45})});
  EXPECT_EQ(BodyCount(scene), before);
}
