/*
 * Asks for changes to the features recognised on a solid and checks that they show in the result
 * while the input keeps its own. The fixture recognises features first, because requests name
 * manifolds that are looked up in the body's live body by a point on a face. Each test then queues
 * requests on an operator, runs it and looks up the same points in the result. Refusals are
 * covered at both stages, when a request is appended and when the operator runs, and a written
 * record must give an operator that runs the same way.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavCellManifoldGroupOperator.h"
#include "ZavCellManifoldsManager.h"
#include "ZavDeclOpFactory.h"
#include "ZavDeclarativeOperator.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRecognizers.h"
#include "ZavRiloInfra.h"

namespace {

class DeclarativeOperator : public testing::Test {
 protected:
  // The agents have to be handed over before CreateImageManifolds, which puts them to work. A
  // failure is only recorded and the body is returned all the same, since a fatal assertion cannot
  // be used in a function that returns a value.
  ZavBody* Described(ZavBody* body) {
    ZavCellManifoldsManager manager(body, {});
    for (auto& agent : ZavCreateBaseAgents()) manager.AddAgent(std::move(agent));
    EXPECT_EQ(manager.CreateImageManifolds(), S_OK);
    return body;
  }
  static ZavDeclarativeManifold* FeatureAt(const ZavBody* body, const ZavMathPoint& point) {
    return body->GetLiveBody()->GetDeclarativeManifold(FaceAt(body, point));
  }
  // The round of radius 5 has its axis at x = 95, y = 5. Halfway round, its surface lies at 95 +
  // 3.54 and 5 - 3.54, which is close to (98.5, 1.5).
  static ZavDeclarativeManifold* Fillet(const ZavBody* body) { return FeatureAt(body, {98.5, 1.5, 20}); }

  Scene scene;
  // Built from scene, so it has to be declared after it.
  ZavBody* round = Described(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5));
};

}  // namespace

TEST_F(DeclarativeOperator, AFilletIsAPlainFaceOnceItIsNamedWrong) {
  ASSERT_TRUE(Fillet(round)->GetAsBoneFillet());
  const auto op = ZavCreateDeclarativeOperator(&scene.factory, scene.topData, round);
  // The list names the fillet twice and also the top, which is no fillet. Neither the duplicate
  // nor the stranger may make the run fail.
  op->IsNotAFillet({Fillet(round), Fillet(round), FeatureAt(round, {50, 30, 40})});
  // This request is refused as it is appended, and the run below still carries out what was queued
  // before it.
  EXPECT_EQ(op->AppendRequest(Fillet(round), ZavJexDeclarativeRequest_DowngradeDRep,
                              {round->GetLiveBody()->GetCellManifold(FaceAt(round, {50, 30, 40}))}),
            E_FAIL);
  ASSERT_EQ(op->Run(), 0);
  const ZavBody* result = op->GetResult();
  EXPECT_NE(result, round);
  // Six sides of the block and the round: only the description changes, not the shape. The result
  // even holds the very same face, which is why faces of the input can be used to look things up
  // in it.
  EXPECT_EQ(FaceCount(result), 7);
  EXPECT_TRUE(result->Contains(FaceAt(round, {98.5, 1.5, 20})));
  EXPECT_FALSE(Fillet(result)->GetAsBoneFillet());
  EXPECT_TRUE(Fillet(round)->GetAsBoneFillet()) << "the input keeps its features";

  ZavHoxOutput text;
  op->Dump(text);
  EXPECT_NE(text.GetText().find("  NotAFillet DM : Manifold#" + std::to_string(Fillet(round)->GetTag()) + "\n"),
            std::string::npos);
}

TEST_F(DeclarativeOperator, ACornerKeepsItsFillets) {
  // The three rounded edges meet in the corner (100, 0, 40). Only the upright one is named below,
  // and taking it out of such a corner is refused.
  ZavBody* corner = Described(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}, {50, 0, 40}, {100, 30, 40}}, 5));
  ZavRiloInfra infra(scene.factory, &scene.configuration);
  // The operator works on the infra's own persistent body, so the reason for a failure can be read
  // from that infra afterwards.
  const auto op = ZavCreateDeclarativeOperator(&scene.factory, scene.topData, infra.AppendInputBody(corner), &infra);
  op->IsNotAFillet({Fillet(corner)});
  EXPECT_EQ(op->Run(), 1);
  EXPECT_TRUE(infra.LastErrorContains("TopOpInDirectEditDeclOpe_ERR_8423"));
  EXPECT_EQ(op->GetResult(), nullptr);
}

TEST_F(DeclarativeOperator, PatternsDissolve) {
  const auto group = ZavCreateCellManifoldGroupOperator(
      &scene.factory, &scene.topData, round, ZavCellManifoldGroupLayerCatalog::GetCellManifoldPatternLayer());
  // Lets the group be added to the live body of round itself. The second operator starts from
  // round and is given this group, so it has to be found there.
  group->InputLiveBodyIsModifiable();
  group->AddGroup({round->GetLiveBody()->GetCellManifold(FaceAt(round, {50, 30, 40}))});
  ASSERT_EQ(group->Run(), 0);
  const auto op = ZavCreateDeclarativeOperator(&scene.factory, scene.topData, round);
  op->IsNotAPattern({group->GetAddedGroup()});
  ASSERT_EQ(op->Run(), 0);
  ZavListPtrZavCellManifoldGroup left;
  op->GetResult()->GetLiveBody()->GetCellManifoldGroups(left);
  EXPECT_TRUE(left.IsEmpty());
  // Dissolving the group must leave other features of the body alone.
  EXPECT_TRUE(Fillet(op->GetResult())->GetAsBoneFillet());
}

TEST_F(DeclarativeOperator, ADraftGetsAnotherHinge) {
  ZavBody* block = Described(scene.Block(100, 60, 40));
  ZavLiveBody* live = block->GetLiveBody();
  const auto at = [&](const ZavMathPoint& point) { return live->GetCellManifold(FaceAt(block, point)); };
  ZavCellManifold *bottom = at({50, 30, 0}), *top = at({50, 30, 40}), *wall = at({100, 30, 20}),
                  *side = at({50, 0, 20});
  // The wall already has a feature from recognition; it is taken off first so that the draft made
  // below becomes the one found for that face.
  live->RemoveDeclarativeManifold(wall->GetDeclarativeManifold());
  const auto draft =
      std::make_shared<ZavDraftManifold>(&scene.factory, 0, ZavListPtrZavCellManifold{wall},
                                         ZavListPtrZavCellManifold{bottom}, ZavMathDirection(0, 0, 1), 0.0);
  live->AddDeclarativeManifold(draft);
  ZavListPtrZavCellManifold candidates;
  ASSERT_EQ(ZavDeclarativeOperator::GetContextCandidates(&scene.configuration, block, draft.get(), candidates), S_OK);
  // Top and bottom can both serve as hinge, the present one included; the order in which they are
  // listed does not matter.
  EXPECT_TRUE(candidates.IsSameSet({bottom, top}));

  const auto refused = ZavCreateDeclarativeOperator(&scene.factory, scene.topData, block);
  // The side is not among the candidates. What appending returns is left open here; the run has to
  // fail in any case.
  refused->AppendRequest(draft.get(), ZavJexDeclarativeRequest_ChangeContext, {side});
  EXPECT_NE(refused->Run(), 0);
  const auto op = ZavCreateDeclarativeOperator(&scene.factory, scene.topData, block);
  ASSERT_EQ(op->AppendRequest(draft.get(), ZavJexDeclarativeRequest_ChangeContext, {top}), S_OK);
  ASSERT_EQ(op->Run(), 0);
  const ZavDraftManifold* changed = FeatureAt(op->GetResult(), {100, 30, 20})->GetAsDraftManifold();
  // The hinge must be the top as the result's own live body knows it, not the manifold of the
  // input that was named in the request.
  EXPECT_EQ(changed->GetNeutralCellManifolds(),
            ZavListPtrZavCellManifold{op->GetResult()->GetLiveBody()->GetCellManifold(FaceAt(block, {50, 30, 40}))});
  EXPECT_EQ(draft->GetNeutralCellManifolds(), ZavListPtrZavCellManifold{bottom});
}

TEST_F(DeclarativeOperator, RunsAgainFromItsRecord) {
  const auto op = ZavCreateDeclarativeOperator(&scene.factory, scene.topData, round);
  op->IsNotAFillet({Fillet(round)});
  ZavMathStream record;
  // Written before any run, so the record holds the request and not its outcome.
  op->WriteInput(record);

  const auto replay = SharedPtr<ZavDeclOpFactory>::Take(new ZavDeclOpFactory);
  ZavMathStream read(record.GetBytes());
  // The factory has to be set before loading, as the operator is built while the stream is read.
  read.SetReplay(replay.get());
  const std::unique_ptr<ZavTopOperator> again(ZavLoadDeclarativeOperator(read));
  ASSERT_TRUE(again);
  ASSERT_EQ(again->Run(), 0);
  EXPECT_NEAR(Volume(again->GetResult()), Volume(round), 1e-6);
  EXPECT_FALSE(Fillet(again->GetResult())->GetAsBoneFillet());

  // With its last 40 bytes gone, the record must raise a ZavError and not yield a half-read
  // operator. The unique_ptr below frees the operator should loading succeed after all.
  std::string cut = record.GetBytes();
  cut.resize(cut.size() - 40);
  EXPECT_THROW(
      {
        ZavMathStream damaged(cut);
        damaged.SetReplay(replay.get());
        std::unique_ptr<ZavTopOperator>(ZavLoadDeclarativeOperator(damaged));
      },
      ZavError);
}
