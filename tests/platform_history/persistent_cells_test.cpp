/*
 * Follows faces and edges by identity while their body is rounded, drilled, cut or rebuilt. An
 * operation yields a new body and a journal of what became of the old cells; the infrastructure
 * takes in both and can then find a persistent cell in earlier and later bodies of the chain.
 * Drill takes the same path from within an operator that runs repeatedly and can be interrupted.
 * The last test looks at chains of algorithm elements by themselves.
 */
#include <gtest/gtest.h>

#include <BRepPrimAPI_MakeBox.hxx>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCompatibleForHox.h"
#include "ZavError.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentOperator.h"
#include "ZavfynContext.h"

namespace {

class History : public testing::Test {
 protected:
  // Takes the outcome of a kernel operation on a body into the infrastructure, with its journal.
  ZavPersistentBody* Take(const KernelResult& result, ZavPersistentBody* from) {
    ZavHoxJournalList journal;
    // This call builds the body and fills the journal, so it has to come before the infrastructure
    // reads either.
    ZavBody* body = ZavReportResult(scene.factory, result, {from->GetBody()}, &journal);
    return infra.CreatePersistentBodyFromJournal(body, {from}, &journal);
  }
  ZavPersistentBody* Rounded(ZavPersistentBody* body) {
    // The point is the middle of the upper front edge of a 100 x 60 x 40 block. With radius 5 the
    // fillet passes close to (50, 1, 39), where the tests look for it.
    const TopoDS_Edge edge = ZavEdgeOf(*EdgeNear(body->GetBody(), {50, 0, 40}));
    return Take(Fillet(ZavShapeOf(*body->GetBody()), {{{edge}, 5}}), body);
  }
  ZavPersistentBody* Drilled(ZavPersistentBody* body) {
    // The tool begins at -1 and ends above 40, so its end faces do not coincide with those of the
    // block.
    const ZavBody* tool = scene.Cylinder(50, 30, 8, 42, -1);
    return Take(Boolean(BooleanKind::Difference, ZavShapeOf(*body->GetBody()), ZavShapeOf(*tool)), body);
  }
  // Despite the name, a face that already has an identity gets the same one again, so tests may
  // compare the pointers.
  ZavPersistentFace* FaceIn(ZavPersistentBody* body, const ZavMathPoint& at) {
    return infra.CreatePersistentFace(FaceAt(body->GetBody(), at), body);
  }
  // The answer is a list because one identity may stand for several faces; it is empty where the
  // body has none of them.
  ZavListPtrZavFace In(ZavPersistentBody* body, ZavPersistentFace* face) {
    ZavListPtrZavFace faces;
    infra.GetPersistentFaceRepresentation(face, body, faces);
    return faces;
  }

  // Must stay before infra, which is built with addresses of its members and is destroyed first.
  Scene scene;
  ZavPersistentCellInfra infra{&scene.factory, &scene.configuration};
};

}  // namespace

TEST_F(History, FacesAreFollowedBothWaysThroughAChain) {
  ZavPersistentBody* block = infra.AppendInputBody(scene.Block(100, 60, 40));
  ZavPersistentBody* round = Rounded(block);
  ZavPersistentBody* drilled = Drilled(round);

  ZavPersistentFace* top = FaceIn(block, {50, 30, 40});
  ASSERT_EQ(In(drilled, top).Size(), 1);
  // The hole has taken the middle of the top, so the face is looked up near its edge, at x = 10.
  EXPECT_EQ(In(drilled, top)[1], FaceAt(drilled->GetBody(), {10, 30, 40}));
  EXPECT_EQ(FaceIn(drilled, {10, 30, 40}), top) << "the same identity, wherever one asks";
  EXPECT_EQ(In(block, top)[1], FaceAt(block->GetBody(), {50, 30, 40}));

  ZavPersistentFace* side = FaceIn(block, {100, 30, 20});
  // This identity is first asked for in the last body and then followed backwards: the rounded
  // body has the face, the block does not.
  ZavPersistentFace* fillet = FaceIn(drilled, {50, 1, 39});
  EXPECT_EQ(In(drilled, side).Size(), 1);
  EXPECT_TRUE(In(block, fillet).IsEmpty()) << "not there yet";
  EXPECT_EQ(In(round, fillet).Size(), 1);
}

TEST_F(History, TheFilletIsFoundAsCreatedFromItsEdge) {
  ZavPersistentBody* block = infra.AppendInputBody(scene.Block(100, 60, 40));
  ZavPersistentEdge* edge = infra.CreatePersistentEdge(EdgeNear(block->GetBody(), {50, 0, 40}), block);
  ZavPersistentBody* round = Rounded(block);

  ZavListPtrZavCell gone, grown;
  // Asks just for the edge itself, which the rounding has used up. The variant with creation below
  // also follows what was made from it, and so reaches the fillet.
  infra.GetListOfPersistentCellsRepresentation({edge}, round, gone);
  EXPECT_TRUE(gone.IsEmpty());
  infra.GetListOfPersistentCellsRepresentationByModificationAndCreation({edge}, round, grown);
  EXPECT_TRUE(grown.Contains(FaceAt(round->GetBody(), {50, 1, 39})));
}

TEST_F(History, OutlivesTheBodiesInBetween) {
  ZavPersistentBody* block = infra.AppendInputBody(scene.Block(100, 60, 40));
  ZavPersistentFace* top = FaceIn(block, {50, 30, 40});
  ZavPersistentBody* round = Rounded(block);
  ZavPersistentBody* drilled = Drilled(round);
  // Takes away the middle link and sets the pointer to null. The top must still be traced from the
  // block to the drilled body, although each operation reported just its own step.
  infra.RemoveBody(round);
  EXPECT_EQ(round, nullptr);
  EXPECT_EQ(In(drilled, top).Size(), 1);

  ZavHoxJournalList journal;
  // Yields one journal straight from the block to the drilled body, as if a single operation had
  // led there.
  infra.FillHoxJournal(drilled, &journal, {block});
  ZavListPtrZavGeometry images;
  journal.FindLasts(FaceAt(block->GetBody(), {50, 30, 40}), images);
  ASSERT_EQ(images.Size(), 1);
  EXPECT_EQ(images[1], FaceAt(drilled->GetBody(), {10, 30, 40}));
}

// The bar's lower end stays as it was within the block: nobody who knows the block alone has seen it.
TEST_F(History, TheJournalNamesWhatAToolLeftBehind) {
  ZavPersistentBody* block = infra.AppendInputBody(scene.Block(40, 40, 20));
  // The bar reaches from z = 8 to 50 and the block ends at 20, so the bar's lower end becomes the
  // floor of a pocket.
  ZavBody* bar = ZavBodyOf(scene.factory, BRepPrimAPI_MakeBox(gp_Pnt(10, 10, 8), gp_Pnt(30, 30, 50)).Solid());
  ZavHoxJournalList own, journal;
  // The operation reports into own, which therefore has to outlive it; the journal under test is
  // filled separately afterwards.
  const ZavTopData data(&scene.configuration, &own);
  const auto cut = ZavCreateCompatibleForHox(&scene.factory, &data, block->GetBody(), bar);
  ZavPersistentBody* parted = infra.RunTopOperator(cut.get(), {block});
  ASSERT_TRUE(parted);
  infra.FillHoxJournal(parted, &journal, {block});
  ZavFace* const end = FaceAt(parted->GetBody(), {20, 20, 8});
  // The result contains the very face object of the bar. It existed before the cut, yet seen from
  // the block alone it has to be reported as created.
  ASSERT_TRUE(bar->Contains(end));
  ZavListPtr<ZavHoxJournalItem> items;
  journal.SearchReportsAbout(end, items);
  ASSERT_EQ(items.Size(), 1);
  EXPECT_EQ(items[1]->GetType(), ZavJournal_Creation);
}

TEST_F(History, ARematchGivesNewFacesTheIdentityOfOldOnes) {
  ZavPersistentBody* block = infra.AppendInputBody(scene.Block(100, 60, 40));
  // Taken in without a journal, this body has no link to the block, however similar its faces are.
  ZavPersistentBody* rebuilt = infra.CreatePersistentBodyWithNoInfo(scene.Block(100, 60, 50));
  ZavPersistentFace* top = FaceIn(block, {50, 30, 40});
  EXPECT_TRUE(In(rebuilt, top).IsEmpty());

  ZavHoxJournalList journal;
  // The link is made by hand: the top at height 40 is said to have become the one at 50.
  // Rematching then gives the new face the identity of the old.
  journal.ReportModification(FaceAt(block->GetBody(), {50, 30, 40}), FaceAt(rebuilt->GetBody(), {50, 30, 50}));
  infra.RematchPersistentCellsInPersistentBody(rebuilt, &journal, {block});
  ASSERT_EQ(In(rebuilt, top).Size(), 1);
  EXPECT_EQ(FaceIn(rebuilt, {50, 30, 50}), top);
}

namespace {

// Drills its input; refuses a second hole.
class Drill : public ZavPersistentExtTopOperator {
 public:
  Drill(Scene& scene, ZavBody* body)
      : ZavPersistentExtTopOperator(&scene.factory, ZavListPtrZavBody{body}, &scene.configuration), _Scene(scene) {
    ReplacePersistentContext(std::make_unique<ZavfynPersistentContext>(body, this));
  }
  int RunPersistentOperator() override {
    // The checkpoint comes before any geometry is built, and the nonzero answer tells the caller
    // that there is no result.
    if (GetPersistentContext()->IsInterrupted(false, 7000001)) return 1;
    // Starts from the input body on every run, not from the previous result, so holes do not add
    // up when the operator runs again.
    ZavBody* drilled = _Scene.Drilled(GetInputBodyWithCheck(), {{50, 30, x}});
    SetPersistentBodyResultAndLastJournalResult(
        GetPersistentCellInfra()->CreatePersistentBodyFromJournal(drilled, GetInputPersistentBodies(), &_Scene.journal),
        &_Scene.journal, true);
    return 0;
  }
  double x = 8;

 private:
  Scene& _Scene;
};

}  // namespace

TEST_F(History, AnOperatorRunsAgainWithOtherValuesAndStopsWhenAsked) {
  auto implementation = std::make_unique<Drill>(scene, scene.Block(100, 60, 40));
  // Taken before the move, which hands ownership to op; the pointer is valid as long as op lives.
  Drill* drill = implementation.get();
  ZavPersistentOperator op(&scene.factory, ZavTopData(&scene.configuration), std::move(implementation));
  ASSERT_EQ(op.Run(), 0);
  // The block has 240000; a hole of radius 8 takes away 64 * 40 * pi, about 8042.48. With radius
  // 10 it is 4000 * pi, and not both together.
  EXPECT_NEAR(Volume(op.GetResult()), 231957.5228, 0.01);
  drill->x = 10;
  ASSERT_EQ(op.Run(), 0);
  EXPECT_NEAR(Volume(op.GetResult()), 240000 - 3.14159265358979 * 4000, 0.01);
  EXPECT_EQ(drill->GetNumberOfRun(), 2);

  drill->GetPersistentContext()->SetInterruptCallback([](int checkpoint) { return checkpoint == 7000001; });
  EXPECT_NE(op.Run(), 0);
  // An interrupted run also drops the result of the run before, so nobody takes the old body for
  // the new one.
  EXPECT_EQ(op.GetResult(), nullptr);
}

TEST_F(History, ChainsKeepTheirOrderWhileElementsComeAndGo) {
  ZavfynContext context(&scene.factory, &scene.configuration);
  ZavfynChainMaster* chain = context.AttachChainMaster("Inputs");
  auto* first = new ZavfynAlgoElt(&context, chain);
  auto* second = new ZavfynAlgoElt(&context, chain);
  auto* third = new ZavfynAlgoElt(&context, chain);
  // Null asks for the start of the chain; the elements joined it in their constructors, in order
  // of creation.
  EXPECT_EQ(ZavfynAlgoElt::NextElt(chain, nullptr), first);
  second->RemoveEltFromChain();
  EXPECT_EQ(ZavfynAlgoElt::NextElt(chain, first), third);
  // Numbers are not closed up after a removal: the third keeps 3, and nothing answers to 2.
  EXPECT_EQ(third->GetNumber(), 3);
  EXPECT_EQ(chain->FindByNumber(2), nullptr);
}
