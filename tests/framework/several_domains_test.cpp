/*
 * Checks edits of bodies that consist of several domains, and edits that span several bodies. An
 * operator splits its input into parts, gives the parts with faces to move to operators of their
 * own, called sons, and puts their results together again with the parts that were left alone. The
 * tests follow this through volumes, domain counts, shared faces and the journals. Most use blocks
 * with simple dimensions, so the expected volumes can be worked out by hand. Selections, moves and
 * options have to be set before Run.
 */
#include <gtest/gtest.h>

#include <BRepPrimAPI_MakeSphere.hxx>
#include <cmath>
#include <numbers>

#include "BodyFaceMover.h"
#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBodyKernel.h"
#include "ZavCompatibleForHox.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeRunnerOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavVariationalUtilities.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynProjectPilot.h"

namespace {

class SeveralDomains : public testing::Test {
 protected:
  // Domains are numbered in the order of the bodies given here. They are put side by side and not
  // fused, and the new body shares their faces with the bodies they came from.
  ZavBody* Together(const std::vector<ZavBody*>& bodies) {
    ZavListPtrZavDomain domains;
    for (const ZavBody* body : bodies) ZavfynBodyUtil::GetAllDomains(body, domains);
    return ZavfynBodyUtil::CreateBodyWithDomains(domains, &scene.factory);
  }
  // Tests compare this count before and after an edit to see whether intermediate bodies stay
  // behind in the factory.
  int BodyCount() const {
    ZavListPtrZavBody bodies;
    scene.factory.GetBodies(bodies);
    return bodies.Size();
  }
  Scene scene;
  // The blocks hold 1000 and 2000, so both starts at 3000. The gap between them runs from x = 10
  // to x = 20.
  ZavBody* first = scene.Block({0, 0, 0}, {10, 10, 10});
  ZavBody* second = scene.Block({20, 0, 0}, {40, 10, 10});
  ZavBody* both = Together({first, second});
  ZavFace* top = FaceAt(both, {5, 5, 10});
};

}  // namespace

TEST_F(SeveralDomains, OnlyTheTouchedDomainChanges) {
  const int before = BodyCount();
  auto op = std::make_unique<BodyFaceMover>(scene, both, ZavListPtrZavFace{top}, ZavMathVector(0, 0, 5));
  ASSERT_EQ(op->Run(), 0);
  ZavBody* result = op->GetResult();
  // Two domains went in, but only the one that holds the top face needed a son.
  EXPECT_EQ(op->impl.sons, 1);
  // The top of 10 * 10 rises by 5: 1000 + 500, and the 2000 of the other block.
  EXPECT_NEAR(Volume(result), 3500, 1e-6);
  ZavHoxOutput sizes;
  EXPECT_EQ(op->CheckInput(sizes) + op->CheckOutput(sizes), 0);
  EXPECT_EQ(sizes.GetText(), "Input's data size = " + std::to_string(both->GetStreamSize()) +
                                 "\nResult's data size = " + std::to_string(result->GetStreamSize()) + "\n");
  EXPECT_GT(result->GetStreamSize(), 1000);
  EXPECT_EQ(result->GetNbDomains(), 2);
  EXPECT_EQ(FaceCount(result), 12);
  EXPECT_TRUE(IsValid(result));
  EXPECT_NE(result->GetLiveBody(), nullptr);

  // The other domain is handed on as the same object and not as a copy, so its faces must stay
  // without any report in the journal.
  EXPECT_EQ(result->GetDomain(2), both->GetDomain(2));
  ZavListPtrZavFace untouched;
  second->GetAllFaces(untouched);
  for (ZavFace* face : untouched) {
    EXPECT_TRUE(result->Contains(face));
    ZavListPtr<ZavHoxJournalItem> reports;
    scene.journal.SearchReportsAbout(face, reports);
    EXPECT_TRUE(reports.IsEmpty());
  }
  ZavListPtrZavGeometry images;
  scene.journal.FindLasts(top, images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(result, {5, 5, 15})});

  // The list still holds the moved top face and is emptied before the body journal is asked.
  images.RemoveAll();
  op->GetBodyJournal()->FindLasts(both, images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{result});
  // The operator is destroyed before counting, since it may hold intermediate bodies until then;
  // only the result may remain.
  op.reset();
  EXPECT_EQ(BodyCount(), before + 1);
}

TEST_F(SeveralDomains, PreviewsFollowTheHand) {
  BodyFaceMover op(scene, both, {top}, {0, 0, 1});
  std::vector<int> bodies;
  for (const double height : {1.0, 7.5, 5.0, 2.0}) {
    // Each run starts from the input body and not from the preview before it: the height 2.0 gives
    // 3200 although 5.0 was shown just before.
    op.impl.move = {0, 0, height};
    ASSERT_EQ(op.Run(), 0);
    EXPECT_NEAR(Volume(op.GetResult()), 3000 + 100 * height, 1e-6);
    bodies.push_back(BodyCount());
  }
  EXPECT_EQ(bodies[3], bodies[2] + 1) << "of a preview only its result stays";
}

TEST_F(SeveralDomains, DomainsThatRunIntoEachOtherBecomeOne) {
  // The face at x = 10 moves to 15, 25 or 45. At 15 the gap is still open: 1500 + 2000. At 25 the
  // first block reaches into the second and both make one block of length 40. At 45 it has
  // swallowed the second: 45 * 100 = 4500.
  const struct {
    double move, volume;
    int domains;
  } cases[] = {{5, 3500, 2}, {15, 4000, 1}, {35, 4500, 1}};
  for (const auto& [move, volume, domains] : cases) {
    SCOPED_TRACE(move);
    // Without this, the faces of the input would also lead to the results of the cases before, and
    // FindLasts would find more than one image.
    scene.journal.RemoveAll();  // back to the first body
    BodyFaceMover op(scene, both, {FaceAt(both, {10, 5, 5})}, {move, 0, 0});
    ASSERT_EQ(op.Run(), 0);
    EXPECT_NEAR(Volume(op.GetResult()), volume, 1e-6);
    EXPECT_EQ(op.GetResult()->GetNbDomains(), domains);
    EXPECT_TRUE(IsValid(op.GetResult()));
    ZavListPtrZavGeometry images;
    scene.journal.FindLasts(FaceAt(both, {5, 5, 0}), images);
    EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(op.GetResult(), {5, 5, 0})});
  }
}

TEST_F(SeveralDomains, SkinsBesideASolidStayAsTheyAre) {
  // A sheet made from a single face encloses nothing, so only the first block counts in the
  // volume: 1000 + 500.
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(second, {30, 5, 10})});
  ZavBody* mixed = Together({first, skin});
  BodyFaceMover op(scene, mixed, {FaceAt(mixed, {5, 5, 10})}, {0, 0, 5});
  ASSERT_EQ(op.Run(), 0);
  EXPECT_NEAR(Volume(op.GetResult()), 1500, 1e-6);
  EXPECT_EQ(op.GetResult()->GetDomain(2), skin->GetDomain(1));
}

TEST_F(SeveralDomains, AnOperatorMayDropPartsThatItLeftAlone) {
  class Dropping : public BodyFaceMoverImpl {
    using BodyFaceMoverImpl::BodyFaceMoverImpl;
    // Naming the inputs as removed keeps the untouched parts from being carried over. What is left
    // is the edited block with 1500, without the 2000 of the second one.
    void GetPersistentBodiesToRemove(const Bodies& inputs, const Bodies&, Bodies& removed) const override {
      removed = inputs;  // the edited one counts no more
    }
    Expectation GetExpectation() const override { return {.mayEmpty = true}; }
  };
  auto impl = std::make_unique<Dropping>(&scene.factory, ZavListPtrZavBody{both}, &scene.configuration);
  // The implementation is used here without the BodyFaceMover front, so faces, move and behaviour
  // are set by hand, the first two before the operator takes the pointer.
  impl->SetInputFacesToModify({top});
  impl->move = {0, 0, 5};
  ZavRiloShapeModifyFaceOperator op(&scene.factory, scene.topData, std::move(impl));
  op.SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op.Run(), 0);
  EXPECT_NEAR(Volume(op.GetResult()), 1500, 1e-6);
}

// A bolt and the thread around it.
TEST_F(SeveralDomains, DomainsThatOverlappedBeforeStayTwo) {
  ZavBody* overlapping = Together({first, scene.Block({2, 2, -5}, {8, 8, 15})});
  BodyFaceMover op(scene, overlapping, {FaceAt(overlapping, {5, 5, 15})}, {0, 0, 5});
  ASSERT_EQ(op.Run(), 0);
  EXPECT_EQ(op.GetResult()->GetNbDomains(), 2);
  // The bolt of 6 * 6 grows from length 20 to 25. The space that it shares with the block counts
  // twice because the domains stay apart; fused they would hold only 1540.
  EXPECT_NEAR(Volume(op.GetResult()), 1000 + 36 * 25, 1e-6);
}

TEST_F(SeveralDomains, EveryInputBodyGetsItsOwnResult) {
  BodyFaceMover op(scene, first, {FaceAt(first, {5, 5, 10})}, {0, 0, 5});
  ZavFace* side = FaceAt(second, {30, 5, 10});
  EXPECT_THROW(op.AddSelectedCellsFromBody({FaceAt(first, {5, 5, 10})}, second), ZavError) << "it is not there";
  op.AddSelectedCellsFromBody({side}, second);
  ASSERT_EQ(op.Run(), 0);
  ZavListPtrZavBody results;
  op.GetBodyResults(results);
  // One result for each input body, in the order in which the bodies were given: the first has
  // 1000 + 500, the second 2000 + 20 * 10 * 5.
  ASSERT_EQ(results.Size(), 2);
  EXPECT_NEAR(Volume(results[1]), 1500, 1e-6);
  EXPECT_NEAR(Volume(results[2]), 3000, 1e-6);
  EXPECT_EQ(op.GetBodyJournal()->GetNbItems(), 2);
  ZavListPtrZavGeometry images;
  // The body journal leads from an input body to its result, while the scene's journal further
  // down leads from face to face.
  op.GetBodyJournal()->FindLasts(second, images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{results[2]});
  images.RemoveAll();
  scene.journal.FindLasts(side, images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(results[2], {30, 5, 15})});
  EXPECT_THROW(op.AddSelectedCellsFromBody({side}, second), ZavError) << "after the first run nobody would see them";
}

TEST_F(SeveralDomains, OneResultForASessionHoldsItsUntouchedBodiesToo) {
  ZavBody* third = scene.Block({50, 0, 0}, {60, 10, 10});
  BodyFaceMover op(scene, first, {FaceAt(first, {5, 5, 10})}, {0, 0, 5});
  op.AddSelectedCellsFromBody({FaceAt(second, {30, 5, 10})}, second);
  // With the session's bodies known, GetResult gives one body for all of them: 1500 + 3000 and the
  // untouched 1000 of the third.
  op.SetBodiesInSession({first, second, third});
  ASSERT_EQ(op.Run(), 0);
  EXPECT_NEAR(Volume(op.GetResult()), 5500, 1e-6);
  EXPECT_TRUE(op.GetResult()->Contains(FaceAt(third, {50, 5, 5})));
}

TEST_F(SeveralDomains, ALargerEditGoesOnWithOneBody) {
  // The surrounding infrastructure is declared first, so it outlives the operator that works in
  // it. Input and result are persistent bodies of this same infrastructure, which lets a larger
  // edit go on with the result.
  ZavRiloInfra infra(scene.factory, &scene.configuration);
  const ZavListPtrZavPersistentBody inputs{infra.AppendInputBody(first), infra.AppendInputBody(second)};
  auto impl = std::make_unique<BodyFaceMoverImpl>(&scene.factory, inputs, &scene.configuration, infra);
  impl->move = {0, 0, 5};
  impl->SetInputFacesToModify({FaceAt(first, {5, 5, 10})});
  impl->AddSelectedCellsFromBody({FaceAt(second, {30, 5, 10})}, second);
  ZavRiloShapeModifyFaceOperator op(&scene.factory, scene.topData, std::move(impl));
  ZavPersistentBody* result = nullptr;
  ASSERT_EQ(infra.RunSameInfraOperator(&op, result), 0);
  ASSERT_NE(result, nullptr);
  EXPECT_NEAR(Volume(result->GetBody()), 4500, 1e-6);
  EXPECT_EQ(result->GetBody()->GetNbDomains(), 2);
}

// Two volumes of one lump with a wall between them.
TEST_F(SeveralDomains, VolumesGoOnSharingTheirWall) {
  ZavBody* left = scene.Block({0, 0, 0}, {10, 10, 10});
  ZavBody* right = scene.Block({10, 0, 0}, {20, 10, 10});
  // The cubes touch at x = 10. Fusing them gives one domain with two cells of dimension 3, and the
  // wall between them is a single face that both use.
  const auto fuse = ZavCreateCompatibleForHox(&scene.factory, &scene.topData, left, right);
  ASSERT_EQ(fuse->Run(), 0);
  ZavBody* cells = fuse->GetResult();
  ASSERT_EQ(cells->GetNbDomains(), 1);
  ASSERT_EQ(cells->GetNbCells(3), 2);
  const struct {
    const char* name;
    ZavMathPoint face;
    ZavMathVector move;
    double volume;
  } cases[] = {{"top of one", {5, 5, 10}, {0, 0, 5}, 2500},
               {"far side", {0, 5, 5}, {-5, 0, 0}, 2500},
               {"wall", {10, 5, 5}, {3, 0, 0}, 2000}};
  for (const auto& [name, face, move, volume] : cases) {
    SCOPED_TRACE(name);
    BodyFaceMover op(scene, cells, {FaceAt(cells, face)}, move);
    ASSERT_EQ(op.Run(), 0);
    ZavBody* result = op.GetResult();
    EXPECT_NEAR(Volume(result), volume, 1e-6);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_EQ(result->GetNbCells(3), 2);
    EXPECT_TRUE(IsValid(result));
    ZavListPtrZavFace walls;
    ZavfynBodyUtil::GetInterfacesFromNonManifoldBody(result, walls);
    ASSERT_EQ(walls.Size(), 1);
    // The wall keeps its 10 * 10 in all three cases: where the left cube grows, the new part lies
    // beyond the neighbour.
    EXPECT_NEAR(walls[1]->GetArea(), 100, 1e-6);
    // The wall must be the very same face object as before unless the case moves it, which is the
    // one case with x = 10.
    EXPECT_EQ(walls[1] == FaceAt(cells, {10, 5, 5}), face.GetX() != 10) << "only its own move changes it";
  }
}

// Whether the kernel alone finds where a ball and a rod meet depends on where the ball lies.
TEST_F(SeveralDomains, BallsThatMoveIntoRodsAreNotLeftInThem) {
  // Picks the faces whose inner point is near the given axis and higher than 25.1, which leaves
  // out the top of the block at height 25 that the button stands on.
  const auto facesAround = [](ZavBody* body, double x, double y) {
    ZavListPtrZavFace faces, around;
    body->GetAllFaces(faces);
    for (ZavFace* face : faces)
      if (const ZavMathPoint at = face->GetInnerPoint();
          at.GetZ() > 25.1 && std::hypot(at.GetX() - x, at.GetY() - y) < 5)
        around.Append(face);
    return around;
  };
  const auto ball = [&](double x, double y, double z, double radius) {
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(gp_Pnt(x, y, z), radius).Solid());
  };
  const auto expectMoved = [&](ZavBody* body, double x, double y, const ZavMathTransformation& move, double volume) {
    const auto op =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, facesAround(body, x, y), move);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
  };
  // A move by this much along x and against y brings the ball from (-20, 20) to about (-14.14,
  // 14.14). That is 20 from the axis, so its centre comes to lie on the upper rim of the rod.
  const double ontoRim = 20 - 20 / std::numbers::sqrt2;
  expectMoved(Together({scene.Cylinder(0, 0, 20, 40), ball(-20, 20, 40, 4)}), -20, 20, By(ontoRim, -ontoRim),
              50469.060);
  // The button is a pin of height 20 that ends in a ball of its own radius. Moved by -10 along y,
  // its axis runs along the side of the thicker rod, which reaches from y = 20 to y = 40.
  ZavBody* button = scene.Joined(scene.Cylinder(40, 50, 2, 20, 25), ball(40, 50, 45, 2));
  expectMoved(scene.Glued({scene.Block(80, 60, 25), scene.Cylinder(40, 30, 10, 40, 25), button}), 40, 50, By(0, -10),
              132706.065);
}

// The first son is done when the caller asks to stop.
TEST_F(SeveralDomains, AStoppedEditLeavesAllPartsOrNone) {
  for (const bool bestResultAsked : {false, true}) {
    SCOPED_TRACE(bestResultAsked);
    const int before = BodyCount();
    // Both domains have a face to move, so there are two sons and a stop after the first leaves
    // the second one undone.
    auto op = std::make_unique<BodyFaceMover>(scene, both, ZavListPtrZavFace{top, FaceAt(both, {30, 5, 10})},
                                              ZavMathVector(0, 0, 5));
    ZavRiloShapeRunOptions options;
    options.SetBestResultAsked(bestResultAsked);
    op->SetRunOptions(&options);
    int sonsDone = 0;
    // The count goes up only for calls with this number, because && skips the increment for the
    // others. So the callback answers true exactly once, at the first such call.
    op->impl.GetPersistentContext()->SetInterruptCallback(
        [&](int passed) { return passed == 7000005 && ++sonsDone == 1; });
    EXPECT_EQ(op->Run() == 0, bestResultAsked);
    EXPECT_EQ(op->GetInterruptLevel(), ZavRiloShapeInterruptLevel_StepSkipped);
    ASSERT_EQ(op->GetResult() != nullptr, bestResultAsked);
    if (bestResultAsked) {
      // The stopped run still gives both blocks with their moved tops: 1500 + 3000.
      EXPECT_NEAR(Volume(op->GetResult()), 4500, 1e-6);
    }
    // This comes before the count so that intermediate bodies are gone. It also ends the operator
    // before the options and the counter that it refers to. The bool then adds 1 if a result was
    // kept and 0 if not.
    op.reset();
    EXPECT_EQ(BodyCount(), before + bestResultAsked);
  }
}

// A pattern that lies in two domains is edited as one.
TEST_F(SeveralDomains, APatternHoldsItsDomainsTogether) {
  const std::unique_ptr<ZavBRepToDRepOperator> recogniser(ZavCreateBRepToDRepOperator(
      &scene.factory, &scene.topData, Together({first, second, scene.Block({50, 0, 0}, {60, 10, 10})})));
  ASSERT_EQ(recogniser->Run(), 0);
  ZavBody* body = recogniser->GetResult();
  std::vector<ZavListPtrZavFace> instances(2);
  for (const int domain : {1, 3}) {
    ZavListPtrZavCell faces;
    body->GetDomain(domain)->GetCells(faces, 2);
    // Integer division turns the domain numbers 1 and 3 into the indices 0 and 1, one list of
    // faces for each instance.
    for (ZavCell* face : faces) instances[domain / 2].Append(face->GetAsFace());
  }
  // Two instances with a step of 50 along x: the block from 0 to 10 and the one from 50 to 60. The
  // block between them is not in the pattern.
  const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
      new ZavPatternManifoldSpecificationAttribute(2, ZavMathVector(50, 0, 0), ZavPatternBuilding_Created));
  ASSERT_NE(ZavRiloPatternUtilities::DeclarePattern(*body->GetLiveBody(), instances, row), nullptr);

  BodyFaceMover op(scene, body, {FaceAt(body, {30, 5, 10})}, {0, 0, 5});
  ASSERT_EQ(op.Run(), 0);
  // Three domains give only two parts: domains 1 and 3 stay in one body because the pattern spans
  // them, and the edited middle block is the other.
  ASSERT_EQ(op.impl.GetNbSingleInputPBodies(), 2);
  EXPECT_EQ(op.impl.GetSingleInputPBodyWithoutLiveCheck(1)->GetBody()->GetNbDomains(), 2);
  EXPECT_NEAR(Volume(op.GetResult()), 5000, 1e-6);
  EXPECT_TRUE(ZavDRepNavigator(op.GetResult()->GetLiveBody()).LiveBodyHasPatterns());

  // A pattern that does not know its own instances is not handed out as the final result.
  row->SetInstanceActivationStatus(1, ZavPatternManifoldSpecificationAttribute::Missing);
  ZavRiloShapeRunOptions options;
  options.SetLastRun(true);
  // The same edit as before, now as a last run on a body whose pattern attribute was changed after
  // it was declared.
  BodyFaceMover wrong(scene, body, {FaceAt(body, {30, 5, 10})}, {0, 0, 5});
  wrong.SetRunOptions(&options);
  EXPECT_NE(wrong.Run(), 0);
  const ZavError* error = wrong.impl.GetPersistentCellInfra()->GetLastError();
  ASSERT_NE(error, nullptr);
  EXPECT_EQ(error->GetNumber(), 8441);
}

TEST_F(SeveralDomains, WhatWouldHaveToBeRepeatedIsRefused) {
  ZavWumBaseServices services;
  // One mirror plane is enough to make the run fail; the same face and move succeed without it.
  services.AppendMirrorPlane(ZavMathPlane());
  BodyFaceMover op(scene, both, {top}, {0, 0, 5});
  op.SetWumBaseServices(&services);
  EXPECT_NE(op.Run(), 0);
}

TEST_F(SeveralDomains, MayFollowConstraints) {
  // The switch is declared before the operator and so is set back only after the operator is gone.
  const ZavScopedSwitch variational = ZavScopedSwitch::Level(51, 1);
  BodyFaceMover op(scene, both, {top}, {0, 0, 5});
  op.SetDRepBehavior(nullptr);
  ASSERT_EQ(op.Run(), 0);
  EXPECT_NEAR(Volume(op.GetResult()), 3500, 1e-6);
}

// Each domain by a runner, which has an infrastructure of its own.
TEST_F(SeveralDomains, RunnersMayBeSons) {
  struct Running : BodyFaceMoverImpl {
    using BodyFaceMoverImpl::BodyFaceMoverImpl;
    // Each part gets an edit, a body system and a runner that drives them. The runner is what is
    // registered as the son, so the edit itself is not run from here.
    void CreateSingleOperators() override {
      for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
        ZavPersistentBody* part = GetSingleInputPBodyWithLiveCheck(i);
        ZavListPtrZavFace faces;
        GetLocalListOfFacesToModify(part, faces);
        const ZavTopData data = CreateTopDataForSon();
        edits.push_back(ZavCreateRiloShapeTransformFaceOpe(GetFactory(), &data, part->GetBody(), faces,
                                                           ZavMathTransformation(move)));
        systems.push_back(std::make_unique<ZavRiloShapeBodySystem>(part->GetBody()));
        const ZavTopData runnerData = CreateTopDataForSon();
        // A part without faces to move is registered with no son at all. It still reaches the
        // result, where the second block gives 2000 of the 3500.
        AppendInteface(faces.IsEmpty() ? nullptr
                                       : ZavCreateRiloShapeRunnerOpe(GetFactory(), &runnerData, {edits.back().get()},
                                                                     {systems.back().get()}, true, false),
                       part);
      }
    }
    // The runners get plain pointers, so these lists must keep the edits and systems alive. A
    // growing vector moves only the owning pointers, and the addresses stay valid.
    std::vector<std::unique_ptr<ZavRiloShapeOperator>> edits;
    std::vector<std::unique_ptr<ZavRiloShapeBodySystem>> systems;
  };
  auto implementation = std::make_unique<Running>(&scene.factory, ZavListPtrZavBody{both}, &scene.configuration);
  implementation->SetInputFacesToModify({top});
  implementation->move = {0, 0, 5};
  ZavRiloShapeModifyFaceOperator op(&scene.factory, scene.topData, std::move(implementation));
  op.SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op.Run(), 0) << op.GetLastErrorText();
  EXPECT_NEAR(Volume(op.GetResult()), 3500, 1e-6);
  ZavListPtrZavGeometry images;
  scene.journal.FindLasts(top, images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(op.GetResult(), {5, 5, 15})});
}

TEST_F(SeveralDomains, RecordsNameTheOtherBodies) {
  // Reads a record as a later session would: the bytes go into a new stream, Exchange fills the
  // inputs from it, and GiveTo passes them to the operator.
  const auto read = [&](const ZavMathStream& record, BodyFaceMover& into) {
    ZavMathStream in(record.GetBytes());
    ZavOperatorRecord fields(in, scene.factory);
    ZavRiloShapeModifyFaceInputs inputs;
    inputs.Exchange(fields);
    inputs.GiveTo(into);
  };
  ZavFace* side = FaceAt(second, {30, 5, 10});
  BodyFaceMover op(scene, first, {FaceAt(first, {5, 5, 10})}, {0, 0, 5});
  op.AddSelectedCellsFromBody({side}, second);
  op.SetDirectEditingMode();
  ZavMathStream record;
  // Made from a stream alone, the fields write; made with a factory as well, as in read above,
  // they read. Exchange serves both directions.
  ZavOperatorRecord fields(record);
  ZavRiloShapeModifyFaceInputs(op.impl).Exchange(fields);
  BodyFaceMover again(scene, first, {}, {0, 0, 5});
  read(record, again);
  EXPECT_TRUE(again.impl.GetDirectEditingMode());
  EXPECT_EQ(again.impl.GetInputBodyFromInputCell(side), second);
  // Only the face of the other body is expected here. The face of the first body, which op got
  // through its constructor, is not in the list.
  EXPECT_EQ(again.impl.GetFacesToModify(), ZavListPtrZavFace{side});

  // Only some of the older versions know the mode, and at different places.
  for (const auto& [version, hasMode] :
       {std::pair<short, bool>{3, false}, {4, true}, {5, true}, {6, false}, {7, true}}) {
    SCOPED_TRACE(version);
    ZavMathStream old;
    old.WriteShort(version, "iVersion");
    old.WriteBoolean(false, "");
    old.WriteBoolean(false, "");
    // Versions 5 and 7 have the mode before the base services and version 4 has it after them; 3
    // and 6 have none. A flag at the wrong place would shift all that is read after it.
    if (version != 4 && hasMode) old.WriteBoolean(true, "DirectEditingMode");
    ZavVariationalUtilities::StreamHoxBaseServices(old, nullptr);
    if (version == 4) old.WriteBoolean(true, "DirectEditingMode");
    BodyFaceMover plain(scene, first, {}, {0, 0, 5});
    read(old, plain);
    EXPECT_EQ(plain.impl.GetDirectEditingMode(), hasMode);
  }
  ZavMathStream future;
  // A version number above those that are known must be refused before its fields are used.
  future.WriteShort(12, "iVersion");
  EXPECT_THROW(read(future, again), ZavError);
}
