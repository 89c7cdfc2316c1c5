// What recognisers find is recorded, and later runs are compared with it.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "LeanedBody.h"
#include "RecognisedScene.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDraftGroupRecognizerOpe.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavJexLocalAdvancedStampRecognizerOpe.h"
#include "ZavMathStream.h"
#include "ZavMinimalRibbonFinderOpe.h"
#include "ZavRecognizerAdvBridges.h"
#include "ZavRecognizers.h"
#include "ZavRiloShapeButtonRecognizerOpe.h"
#include "ZavfynAdvancedStampDetectionOpe.h"

namespace {

// Each test gets a scene of its own, turns a modelled body into a described one and hands it to a
// recogniser. Compare holds what several of them share: two operators of one kind, the second
// started where the finding is not.
class Findings : public testing::Test {
 protected:
  // With fillets, chamfers and the drafts against the vertical.
  ZavBody* Described(ZavBody* body) {
    ZavDeclarativeManifoldAgents agents;
    auto drafts = std::make_unique<ZavDraftAdvancedRecognizer>();
    drafts->SetPullingDirection({0, 0, 1});
    agents.push_back(std::move(drafts));
    const auto op = ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, body,
                                                        ZavDRepBehavior::DirectEditing, nullptr, 0, &agents);
    // Any run code but 0 gives null. The operator is gone once this returns, so the body it hands
    // out has to outlive it.
    return op->Run() == 0 ? op->GetResult() : nullptr;
  }
  // A pad on a block, its four sides leaning.
  ZavBody* Pad() {
    // The pad is 40 by 30 and 10 high, and its sides are picked half way up, at 45. They hinge on
    // the top of the block, picked at {1, 1, 40} beside the pad, so the foot keeps its size and
    // each side is 10 * tan(10°) = 1.76 further in at the top.
    return Leaned(scene, scene.Joined(scene.Block(100, 60, 40), scene.Block({30, 15, 40}, {70, 45, 50})),
                  {{30, 30, 45}, {70, 30, 45}, {50, 15, 45}, {50, 45, 45}}, {1, 1, 40}, 10);
  }
  ZavCellManifold* At(const ZavBody* body, const ZavMathPoint& point) {
    return body->GetLiveBody()->GetCellManifold(FaceAt(body, point));
  }
  ZavListPtrZavDeclarativeManifold FeaturesOf(const ZavBody* body) {
    ZavListPtrZavDeclarativeManifold features;
    body->GetLiveBody()->GetDeclarativeManifolds(features);
    return features;
  }

  // The run agrees with itself and with the same run made from its record, and not with one that looked elsewhere.
  template <class Recogniser>
  void Compare(Recogniser& op, Recogniser& elsewhere, const char* told) {
    ZavMathStream inputs, findings;
    // Saved before the run, so that the record holds what the operator starts from. ASSERT leaves
    // only this function, and the test that called it goes on.
    ASSERT_TRUE(ZavSaveHoxReplay(op, inputs));
    op.Run();
    elsewhere.Run();
    op.WriteOutput(findings);
    ZavHoxOutput text, difference;
    const auto matches = [&](Recogniser& other, ZavHoxOutput& output) {
      // A new stream over the same bytes for each comparison, so that none begins where the last
      // one stopped reading.
      ZavMathStream recorded(findings.GetBytes());
      return other.ValidateOutput(recorded, output);
    };
    EXPECT_TRUE(matches(op, difference));
    // Has to stand before the comparison that fails, which writes into the same output.
    EXPECT_EQ(difference.GetText(), "");
    EXPECT_FALSE(matches(elsewhere, difference));
    ZavMathStream others;
    elsewhere.WriteOutput(others);
    // From here on the operator has a reference of its own. The next check hands it the findings
    // of the other run, which differ, and it must still agree.
    EXPECT_TRUE(op.ReadReferenceOutput(ZavMathStream(findings.GetBytes())));
    EXPECT_TRUE(op.ValidateOutput(others, difference)) << "the kept record counts";
    op.DumpOutput(text);
    EXPECT_THAT(text.GetText(), testing::HasSubstr(told));
    op.Dump(text);

    ZavMathStream in(inputs.GetBytes());
    const auto again = ZavRebindOnLoadHoxReplay(in);
    ASSERT_TRUE(again);
    again->GetReplayDefinition()->Run();
    // The cast is to a reference, so a record that came back as another kind of operator throws
    // instead of passing.
    EXPECT_TRUE(matches(dynamic_cast<Recogniser&>(*again->GetReplayDefinition()), difference)) << difference.GetText();
  }

  RecognisedScene scene;
};

}  // namespace

TEST_F(Findings, OfDraftsAcrossThinWalls) {
  ZavBody* body =
      Described(Leaned(scene, scene.Joined(scene.Block(100, 60, 40), scene.Block({10, 28, 40}, {90, 32, 60})),
                       {{50, 28, 50}, {50, 32, 50}}, {1, 1, 40}, 1));
  const auto recogniser = [&](const ZavListPtrZavDeclarativeManifold& drafts) {
    auto op = ZavCreateDraftGroupRecognizerOpe(&scene.factory, &scene.topData, body, drafts);
    // Several operators start from this one body, so they are told to leave its live body alone.
    op->SetInputLiveBodyIsEditable(false);
    return op;
  };
  // Without drafts to start from there is no group to find, which makes the second run the one
  // that differs. Both operators are temporaries that last until the whole call is over.
  Compare(*recogniser(FeaturesOf(body)), *recogniser({}), "DraftGroup#1\n  Side[0] = tag");

  // Dropping the groups again can be recorded too.
  const auto nbGroups = [&](const ZavBody* on) {
    ZavListPtrZavCellManifoldGroup groups;
    ZavDraftGroupRecognizerOpe::GetDraftGroups(*on->GetLiveBody(), groups);
    return groups.Size();
  };
  const auto find = recogniser(FeaturesOf(body));
  ASSERT_EQ(find->Run(), 0);
  ASSERT_EQ(nbGroups(find->GetResult()), 1);
  ZavListPtrZavCellManifoldGroup groups;
  ZavDraftGroupRecognizerOpe::GetDraftGroups(*find->GetResult()->GetLiveBody(), groups);
  ZavBody* neutral = nullptr;
  // These lists count from 1, so groups[1] is the only group.
  ASSERT_EQ(ZavDraftGroupRecognizerOpe::ComputeNeutralSurface(&scene.factory, &scene.configuration, find->GetResult(),
                                                              groups[1], neutral),
            S_OK);
  EXPECT_NEAR(FaceAt(neutral, {50, 30, 50})->GetInnerPoint().GetZ(), 50, 1e-6);  // half way up the rib
  ZavHoxOutput told;
  const auto neutrals = ZavCreateDraftGroupRecognizerOpe(&scene.factory, &scene.topData, find->GetResult(), {});
  // No drafts are handed over here: the groups are already on the body that the search returned.
  neutrals->SetOperationType(ZavDraftGroupRecognizerOpe::NeutralSurfaceComputation);
  ASSERT_EQ(neutrals->Run(), 0);
  neutrals->DumpOutput(told);
  // The tag has to begin with a digit from 1 to 9, so a surface that was not made and shows as 0
  // would not match.
  EXPECT_THAT(told.GetText(), testing::ContainsRegex("DraftGroup#1\n  Side.*_NeutralSurfaceBody = tag[1-9]"));
  const auto drop = ZavCreateDraftGroupRecognizerOpe(&scene.factory, &scene.topData, find->GetResult(), {});
  drop->SetOperationType(ZavDraftGroupRecognizerOpe::DraftGroupsCleanup);
  ZavMathStream out;
  // The record is made before the cleanup runs, so the replay starts with the group still there
  // and has to drop it itself.
  ASSERT_TRUE(ZavSaveHoxReplay(*drop, out));
  ASSERT_EQ(drop->Run(), 0);
  EXPECT_EQ(nbGroups(drop->GetResult()), 0);
  ZavMathStream in(out.GetBytes());
  const auto again = ZavRebindOnLoadHoxReplay(in);
  ASSERT_TRUE(again);
  ASSERT_EQ(again->GetReplayDefinition()->Run(), 0);
  EXPECT_EQ(nbGroups(again->GetReplayDefinition()->GetResult()), 0);
  // With type 0 the same operator must answer 1, where the cleanup answered 0.
  drop->SetOperationType(0);
  EXPECT_EQ(drop->Run(), 1);
}

TEST_F(Findings, OfRibbonsThatComeOffByThemselves) {
  ZavBody* body = Described(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5));
  const auto finder = [&](const ZavListPtrZavDeclarativeManifold& fillets) {
    return ZavCreateMinimalRibbonFinderOpe(&scene.factory, &scene.topData, body, fillets);
  };
  // One edge was rounded, so one feature is reported as selected. A finder that gets no fillets
  // has nothing to select and gives the differing run.
  Compare(*finder(FeaturesOf(body)), *finder({}), "# Nb DeclarativeManifolds = 1\n  SET SELECTED_DM   tag");
}

TEST_F(Findings, OfDraftsAcrossThinWallsLeavePinsOut) {
  ZavBody* body = Described(scene.Joined(scene.Block(100, 60, 20), scene.Cone(50, 30, 6, 5.5, 14, 20)));
  // The pin narrows from radius 6 to 5.5 over 14, so half way up, at z = 27, its wall is 5.75 from
  // the axis, at y = 35.75. It has to count as a draft first, or finding no group below would
  // prove nothing.
  ASSERT_TRUE(At(body, {50, 35.75, 27})->GetDeclarativeManifold()->GetAsDraftManifold());
  const auto search = ZavCreateDraftGroupRecognizerOpe(&scene.factory, &scene.topData, body, FeaturesOf(body));
  ZavHoxOutput told;
  search->Run();
  search->DumpOutput(told);
  EXPECT_EQ(told.GetText().find("DraftGroup#1"), std::string::npos);
}

TEST_F(Findings, OfStampsFromTheirTop) {
  ZavBody* body = Described(Pad());
  const auto recogniser = [&](double z) {
    return ZavCreateJexLocalAdvancedStampRecognizerOpe(&scene.factory, &scene.topData, body, At(body, {50, 30, z}));
  };
  // z = 50 is the top of the pad and z = 0 the underside of the block, which is no top of a stamp.
  // The pad meets the block in a sharp edge, hence the radius of 0.
  Compare(*recogniser(50), *recogniser(0), "Fillet radius : 0\n");

  const auto bridge = ZavCreateJexLocalAdvancedStampRecognizerAdvBridge(scene.factory, *body, &scene.configuration,
                                                                        At(body, {50, 30, 50}));
  ASSERT_EQ(bridge->Run(), 0);
  EXPECT_EQ(bridge->GetResultAdvancedStampLiveData()->drafts.Size(), 4);
  ZavListPtrZavCellManifold looked;
  bridge->GetAnalyzedCellManifoldList(looked);
  // The top, four sides and the face of the block around the pad.
  EXPECT_EQ(looked.Size(), 6);
  EXPECT_TRUE(looked.Contains(At(body, {5, 5, 40}))) << "what it stands on";
}

TEST_F(Findings, OfTheEndsOfAStamp) {
  const ZavBody* disc = scene.Cone(50, 30, 20, 18, 10, 40);
  ZavBody* body =
      Described(scene.Filleted(scene.Joined(scene.Block(100, 60, 40), disc), {{32, 30, 50}, {68, 30, 50}}, 2));
  const auto detection = [&](const ZavMathPoint& at) {
    return ZavCreateZavfynAdvancedStampDetectionOpe(&scene.factory, scene.topData, body, {At(body, at)});
  };
  // At z = 44 the radius is 20 - 2 * 4 / 10 = 19.2, which puts the wall at x = 30.8. That is close
  // enough for picking, and well below the round of the rim.
  const auto onWall = detection({31, 30, 44});
  Compare(*onWall, *detection({50, 30, 0}), "IsOnTopAdvancedStamp ? TRUE\n\nIsOnBottomAdvancedStamp ? FALSE\n");
  ASSERT_TRUE(onWall->GetTopAdvancedStampData());
  // The search began on the wall, yet the data has to lead to the flat face on top.
  EXPECT_TRUE(onWall->GetTopAdvancedStampData()->GetTopFaces().Contains(FaceAt(body, {50, 30, 50})));
}
